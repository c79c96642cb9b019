/*
 * Checks which way short Korean notes about money are read: spent, sent ahead, billed, paid or
 * offered. The texts go through readMoney or moneyOptions, and only the first option is compared,
 * so later ones may change unnoticed.
 */
import { beforeEach, expect, test } from 'vitest';
import { openFirm } from '../../../test/no-page';
import { moneyOptions, readMoney } from './money';

beforeEach(() => openFirm([]));

const THINGS = [
  '김밥',
  '볼펜 테이프',
  '폐기물봉투',
  '간판 화물비',
  '폐간판 처리비',
  '현수막 원단',
  '오일뱅크',
  '청소기',
];
const SUMS = ['8400', '28,000원', '7만'];
/**
 * The empty end leaves a trailing space, which trim takes off below.
 */
const ENDS = ['', '카드', '현금', '결제했어'];

test('what names neither a client nor anything that such a firm sells was bought', () => {
  const said = THINGS.flatMap((thing) =>
    SUMS.flatMap((sum) => ENDS.map((end) => `${thing} ${sum} ${end}`.trim())),
  );
  const first = (text: string) => readMoney(text).options?.[0];
  // What is left are the misread texts, so a failure names them. No option at all counts as
  // misread, before any sum is looked at. 7만 is 70,000, the largest of SUMS.
  expect(said.filter((text) => first(text)?.kind !== 'spent' || first(text)!.sum > 70_000)).toEqual([]);
});

test.each([
  ['폐목재 처리비 22만 늘푸른환경 이체함', '늘푸른환경'],
  ['만능철물에서 실리콘이랑 피스 47,500원어치 가져왔어 외상장부에 달아놨고', '만능철물'],
])('"%s" went to whom one would call so', (text, party) =>
  expect(moneyOptions(text)[0]).toMatchObject({ kind: 'spent', party }),
);

// The prefix contains 견적, which makes an offer of "견적 120" below, but must not do so here.
test('a firm’s kind of job before it changes nothing of what a line means', () => {
  for (const [line, sum] of [
    ['김치찌개 둘 1만9천', 19_000],
    ['아이스커피 4잔 1만4천', 14_000],
    ['저녁 배달 3만6천', 36_000],
    ['타카핀 6천', 6_000],
  ])
    expect(readMoney(`[실측/견적] ${line}`).options?.[0]).toMatchObject({ kind: 'spent', sum });
});

test.each(['태양샷시 계약금 100만 보냄', '누리인쇄 선금 100만 송금함', '우진금속 선금 100만 이체함'])(
  '"%s" went to them',
  (text) => expect(moneyOptions(text)[0]).toMatchObject({ kind: 'prepaid_out', sum: 1_000_000 }),
);

test.each([
  ['물탱크 청소비 17만원 냄', 'spent'],
  ['직원들 줄 추석 선물세트 6개 21만원 카드결제', 'spent'],
  ['보람빌라 301호 욕실 실리콘 7만 미수', 'billed'],
  ['솔향부동산 유리문에 필름 붙여드렸어요. 17만원인데 그 자리에서 계좌로 쏴주셨어요', 'paid'],
  ['지난주 화요일에 서광어판장 전등 갈아준 거 빠졌네 14만원', 'billed'],
  // Nobody is named.
  ['30만원 팔았어', 'billed'],
  ['20만원 들어왔어', 'paid'],
  ['견적 120', 'offered'],
  ['계약금 1000만 잔금 1300만', 'billed'],
  ['영수증 받음 4만3천원', 'spent'],
])('"%s" is usually meant as %s', (text, kind) => {
  const { price, options } = readMoney(text);
  // A price counts as billed, and options are looked at only without one.
  expect(price ? 'billed' : options[0]?.kind).toBe(kind);
});
