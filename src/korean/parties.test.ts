/*
 * Checks which known party findParties proposes for a short note, and whether it is certain,
 * running each row against the same list.
 */
import { expect, test } from 'vitest';
import { findParties } from './parties';

/**
 * The rows depend on the whole list: 청담 proposes 청담시공 only while no second name begins with 청담,
 * and 현 has too few letters to be indexed.
 */
const NAMES = [
  '하늘카페광고', '법무법인 정도', '청담시공', '하늘카페', '매출상사', '현', '(주)한빛상사', '대한아크릴', '간판나라', '현수막', '하늘', '내일디자인', 'ABC마트', '대성간판', '대성',
]; // biome-ignore format: a list of names

test.each<[string, string, boolean?]>([
  ['하늘카페광고 미수', '하늘카페광고', true],
  ['하늘카페에서 전화', '하늘카페', true],
  ['오늘 @하늘카페 시공', '하늘카페', true],
  ['한빛상사 매출 5만원', '(주)한빛상사', true],
  ['주식회사 한빛상사에 입금', '(주)한빛상사', true],
  ['한빛상사(주) 매출', '(주)한빛상사', true],
  ['하늘 카페 전화', '하늘카페', true],
  ['하늘카페50만원', '하늘카페', true],
  ['하늘카페현수막 5만원', '하늘카페', true],
  ['법무법인정도 전화', '법무법인 정도', true],
  ['abc마트 매출', 'ABC마트', true],
  ['청담시공 매출', '청담시공', true],
  ['하늘카페 사장님한테 전화', '하늘카페', true],
  ['하늘카페 사장님댁 도배', '하늘카페', true],
  ['청담 시공 매출', '청담시공', false],
  ['청담 매출', '청담시공', false],
  ['하늘까페 현수막 3만원', '하늘카페', true],
  ['하늘카패 현수막 3만원', '하늘카페', true],
  ['대성 간판 30만원', '대성', true],
  ['대성간판 시트 30만원', '대성간판', true],
  ['하늘카페 강남점 매출', '하늘카페', false],
  ['대한 매출', '대한아크릴', false],
  ['하늘나라 현수막', ''],
  ['시공 매출 5만원', ''],
  ['아크릴 매출', ''],
  ['간판 5장', ''],
  ['달빛카페 현수막 5만원', ''],
  ['카페 매출', ''],
  ['현 매출', ''],
  ['30만원 정도 입금', ''],
])('%s names "%s"', (text, name, isCertain) => {
  // Spans come sorted by start, so this is the leftmost; with none, isCertain is undefined, like
  // the third value those rows omit.
  const [party] = findParties(text, NAMES);
  expect(party?.name ?? '').toBe(name);
  expect(party?.isCertain).toBe(isCertain);
});
