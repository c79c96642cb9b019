/*
 * Checks how an entry is recovered from a talk in which the model only claims to have booked
 * something, and when the user's words are enough to book it without a card. The user's text goes
 * before the reply, and the reply before older lines.
 */
import { expect, test } from 'vitest';
import { claimOf, extractLedgerEntryFromAiFallback, isOrdered, isQuestion } from './rescue';

const parties = ['한빛상사', '하늘카페'];
const today = '2025-03-05';
const rescue = (text: string, reply: string, more = {}) =>
  extractLedgerEntryFromAiFallback({ text, reply, history: [], lastVendor: '', parties, today, ...more });

// The user names no amount, so the reply is searched once its balance of 1,250,000 is blanked out.
// The day comes from the reply too, not from today.
test('the balance that a reply quotes is not the amount', () => {
  const reply =
    '한빛상사 거래내역에 2025-03-04 기준 현수막 50,000원을 추가해 드렸습니다. 총 미수 잔액 1,250,000원입니다.';
  expect(rescue('한빛상사에 아까 그거 넣어줘', reply)).toMatchObject({
    vendorName: '한빛상사',
    amount: 50_000,
    date: '2025-03-04',
    itemName: '현수막',
    entryType: 'sales',
  });
});

test("the kind of entry follows the user's words before the reply's", () => {
  const reply = '한빛상사 매출 대금 300,000원 입금 처리해 드렸습니다.';
  expect(rescue('한빛상사 매입 자재 30만원 추가해줘', reply)?.['entryType']).toBe('purchase');
  expect(rescue('그거 추가해줘', reply)?.['entryType']).toBe('collection');
  expect(rescue('그거 추가해줘', '추가해 드렸습니다.')).toBeUndefined();
});

// Only a bare approval such as the last borrows the bot's proposal; any other text must name party
// and amount itself.
test.each([
  ['한빛상사 현수막 5만원 추가해줘', true],
  ['한빛상사 현수막 5만원 등록해 주세요.', true],
  ['한빛상사 현수막 6만원 추가해줘', false],
  ['현수막 5만원 추가해줘', false],
  ['한빛상사 현수막 5만원 중 2만원만 추가해줘', false],
  ['한빛상사 현수막 5만원 언제 등록했지?', false],
  ['한빛상사 현수막값 5만원 보냈어 처리해줘', false],
  ['한빛상사 5만원 입금 처리해줘', false],
  ['응 반영해', true],
])('"%s" orders 50,000 won for the party: %s', (text, expected) => {
  const history = [{ role: 'bot', text: '한빛상사 현수막 50,000원을 추가할까요?' }] as const;
  const entry = {
    vendorName: '한빛상사',
    amount: 50_000,
    entryType: 'sales',
    date: today,
    vatMode: 'auto',
    paymentStatus: 'unpaid',
  } as const;
  expect(isOrdered(text, entry, history, today)).toBe(expected);
  // Nobody said it was paid, so even the exact orders fail.
  expect(isOrdered(text, { ...entry, paymentStatus: 'paid' }, history, today)).toBe(false);
});

test('a question is told from an order, and a claim from a fact', () => {
  expect(isQuestion('현수막 매출 언제 등록했지?')).toBe(true);
  // 확인 alone would make a question, but the closing order outweighs it.
  expect(isQuestion('한빛상사 현수막 5만원 확인하고 추가해줘')).toBe(false);
  expect(claimOf('', '현수막 매출 50,000원은 3월 4일에 등록되었습니다')).toBe('booked');
  expect(claimOf('한빛상사 매출', '지금 바로 반영할까요?')).toBe('offered');
  expect(claimOf('날씨', '일정이 등록되었습니다')).toBeUndefined();
});
