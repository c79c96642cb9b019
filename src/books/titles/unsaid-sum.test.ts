/*
 * Checks how a text about money, often without a sum, is matched with the bills open in the books.
 * A firm with one client and one supplier is opened before each test, which then books its own
 * bills before it asks for options. Money coming in is expected as `received` against sales, money
 * going out as `repaid` against purchases.
 */
import { beforeEach, expect, test } from 'vitest';
import { aClient } from '../../../test/fixtures';
import { aDocument, booksOf } from '../../../test/ledger';
import { openFirm } from '../../../test/no-page';
import { certainMoney, moneyOptions } from './money';
import { remindsOfMoney } from './money-to-come';

const WORKS = ['간판', '메뉴판', '네온사인', '자동문 수리', '현수막'];
const GOODS = ['모듈', '포맥스', '시트지', '각관', '실사출력'];
const [CLIENT, SUPPLIER] = ['은하수카페', '대운상사'];

/**
 * The title stands after the spread, so it wins over one that `aDocument` sets. Thing and sum form
 * the id, which keeps the two bills of a test apart.
 */
const bill = (side: 'sales' | 'purchase', what: string, sum: number, date: string) => {
  const party = side === 'sales' ? CLIENT : SUPPLIER;
  return { ...aDocument(side, sum, { party, date, id: `${what}${sum}` }), title: `${party} ${what}` };
};
/** On a Tuesday. */
beforeEach(() =>
  openFirm([
    aClient({ client_name: CLIENT }),
    aClient({ id: 'c2', client_name: SUPPLIER, memo: '[매입거래처]' }),
  ]),
);

/**
 * A text without options leaves a row of the text alone.
 */
const sumsOf = (texts: readonly string[]) =>
  texts.map((text) => [text, ...moneyOptions(text).map(({ kind, sum }) => `${kind} ${sum}`)]);

test('money without its sum pays the bill that its words name', () => {
  for (const [at, work] of WORKS.entries()) {
    // The modulo pairs the last kind with the first, so a second bill is open in every round and
    // paying both, 370,000, would fail.
    const other = WORKS[(at + 1) % WORKS.length]!;
    booksOf(bill('sales', work, 280_000, '2026-03-02'), bill('sales', other, 90_000, '2026-03-04'));
    const called = work.endsWith('수리') ? `${work}비` : `${work}값`;
    const said = ['들어왔어', '들어왓다', '오늘 다 주셨어', '방금 입금됨'].map(
      (end) => `${CLIENT} ${called} ${end}`,
    );
    expect(sumsOf(said)).toEqual(said.map((text) => [text, 'received 280000']));
  }
  for (const [at, thing] of GOODS.entries()) {
    const other = GOODS[(at + 1) % GOODS.length]!;
    // 이번달 거 names no thing: with the other bill in February, the month alone has to lead to
    // 145,000 and not to 205,000 for both.
    booksOf(bill('purchase', thing, 145_000, '2026-03-02'), bill('purchase', other, 60_000, '2026-02-04'));
    const said = [`${thing}값 방금 보냈음`, `${thing}값 송금함`, '이번달 거 다 결제했어'].map(
      (words) => `${SUPPLIER} ${words}`,
    );
    expect(sumsOf(said)).toEqual(said.map((text) => [text, 'repaid 145000']));
  }
});

test('what is no money, or may be for either of two bills, pays none', () => {
  booksOf(bill('purchase', '모듈', 145_000, '2026-03-02'), bill('purchase', '시트지', 60_000, '2026-02-04'));
  // A draft is no money, 결제했어 fits both bills, and 선금 is an advance of unknown size.
  const said = ['시안 보냈어', '결제했어', '선금 보냈어'].map((words) => `${SUPPLIER} ${words}`);
  expect(sumsOf(said)).toEqual(said.map((text) => [text]));
});

test('on a day to come, a bill is still to be paid', () => {
  booksOf(bill('purchase', '시트지', 270_000, '2026-02-02'));
  const said = ['결제 27만', '27만원 송금', '27만 이체'].map((words) => `20일 ${SUPPLIER} ${words}`);
  expect(said.filter((text) => !remindsOfMoney(text))).toEqual([]);
});

test('a share that is told behind its own sum is no share of that sum', () => {
  booksOf(bill('sales', '복도 시트', 700_000, '2026-03-02'));
  // 35만 is already half of 700,000, so 반 must not halve it again to 175,000; in 70만 반 it does
  // count.
  const said = ['35만 받음 반', '35만 입금 절반', '70만 반 받음', '반 35만원 들어옴'].map(
    (words) => `${CLIENT} ${words}`,
  );
  expect(said.map((text) => moneyOptions(text)[0])).toMatchObject(
    said.map(() => ({ kind: 'received', sum: 350_000 })),
  );
});

test('money of nobody named is for whoever has just that open, and never certain', () => {
  booksOf(bill('sales', '간판', 200_000, '2026-03-02'), bill('purchase', '모듈', 150_000, '2026-03-02'));
  const likeliest = (text: string) => {
    const options = moneyOptions(text);
    const { kind, party, isAnybodys } = options[0]!;
    // `certainMoney` stays undefined even where a bill fits exactly, because only the sum points
    // to the party.
    return [kind, party, isAnybodys, certainMoney(text, options)];
  };
  for (const text of ['20만원 들어왔어', '아까 통장에 20만원 들어왔던데', '20만 입금됨'])
    expect([text, ...likeliest(text)]).toEqual([text, 'received', CLIENT, true, undefined]);
  for (const text of ['15만 보냄', '15만원 송금함'])
    expect([text, ...likeliest(text)]).toEqual([text, 'repaid', SUPPLIER, true, undefined]);
  // 70,000 equals neither bill, so no party may be proposed.
  for (const text of ['현금 7만', '7만원 보냄', '7만 들어옴'])
    expect(moneyOptions(text).every(({ isAnybodys, party }) => isAnybodys && !party)).toBe(true);
});
