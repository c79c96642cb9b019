/*
 * Checks which reported sums of money end in action 'none' and which are still taken up. Sentences
 * go through the whole command parser, so rules that run beside the hearsay rule count as well.
 */
import { expect, test } from 'vitest';
import { aDocument, booksOf } from '../../../test/ledger';
import { parseLocalKoreanCommand } from './rules';

const read = (text: string) =>
  parseLocalKoreanCommand(text, {
    ...{ today: '2025-03-05', parties: ['하늘카페'] },
    hasOpenSale: () => true,
    isCustomer: () => true,
  });

/**
 * A topic in 은/는 or 그러 counts even beside a known party, one in 이/가 only where no party is named;
 * 다른 and 옆 before a space are enough by themselves.
 */
const OTHERS = [
  '친구네는',
  '친구가',
  '옆집은',
  '다른 데는',
  '경쟁업체는',
  '박사장은',
  '누가 그러는데',
  '하늘카페 옆 가게는',
];
const TELLS = [
  '간판 300만에 했대',
  '간판 300만원 줬대',
  '300만원 들었대요',
  '간판 300만원이래',
  '300만원 받는다더라',
];

test('what others have paid or asked is neither booked nor proposed', () => {
  for (const who of OTHERS)
    for (const told of TELLS)
      expect(read(`${who} ${told}`), `${who} ${told}`).toMatchObject({ action: 'none' });
  // Nobody is quoted in the first of these: 300만원이면 before a space marks the price as not settled.
  for (const supposed of ['간판 300만원이면 싼거지', '하늘카페 300만원이면 하겠대'])
    expect(read(supposed), supposed).toMatchObject({ action: 'none' });
});

test('a payment that somebody reports is one', () => {
  booksOf(aDocument('sales', 300_000));
  // 보냈대 is exempt as money sent here, and 직원이 is no foreign topic once 하늘카페 is named.
  for (const told of [
    '하늘카페 20만원 입금했대',
    '하늘카페에서 20만원 보냈대',
    '직원이 하늘카페에서 20만원 받았대',
  ])
    expect(read(told), told).toMatchObject({
      action: 'create_ledger_entry',
      params: { ledgerEntry: { entryType: 'collection', vendorName: '하늘카페', amount: 200_000 } },
    });
});

test("what colleagues report of the firm's own matters is no hearsay", () => {
  for (const told of [
    '남편이 어제 두레철물에서 피스랑 경첩 사면서 카드로 47,300원 썼대요',
    '저번 주 화요일에 박기사님이 통행료 8천원 내셨대요',
  ])
    expect(read(told)?.action, told).not.toBe('none');
});
