import { beforeEach, expect, test, vi } from 'vitest';
import { aDocument, booksOf, PARTY } from '../../../test/ledger';
import { type BatchState, listParties } from '../batch/session';
import type { DocType } from './documents';
import { periodOf } from './figures';
import { composeStatementMail } from './statement-mail';
import { loadBatchEmailTemplate } from './template';

// There is no canvas in this process.
vi.mock('../../profile/seal', () => ({ generateAutoStampDataUrl: () => '' }));

const account = { host: '', port: 465, user: 'office@firm.kr', pass: '', fromName: '한빛' };
const compose = (ym: string) =>
  composeStatementMail(
    { party: PARTY, side: 'sales', docType: 'ledger_detail', period: periodOf(ym), unpaidOnly: false },
    'client@example.com',
    account,
    loadBatchEmailTemplate('sales'),
  );
const mailOf = (ym: string) => compose(ym).logEntry('statement_batch', '').html;

beforeEach(() => {
  booksOf(
    aDocument('sales', 220_000, { date: '2026-02-10' }),
    aDocument('sales', 110_000, { date: '2026-03-02' }),
    aDocument('collection', 220_000, { date: '2026-03-05' }),
  );
});

test.each([
  ['2026-02', '잔액: 0원'],
  ['2026-03', '전기이월 미수금: 220,000원'],
  ['__ALL__', '잔액: 110,000원'],
])('the mail of %s says "%s"', (ym, text) => {
  expect(mailOf(ym)).toContain(text);
});

test('a payment request goes only to whoever owes something', () => {
  const view = { side: 'sales', unpaidOnly: false, includeCarryOnly: true } as BatchState;
  const listed = (docType: DocType, ym: string) => listParties({ ...view, docType, ym }).length;
  expect(listed('consolidated_statement', '2026-02')).toBe(1);
  expect(listed('payment_request', '2026-02')).toBe(0);
  expect(listed('payment_request', '__ALL__')).toBe(1);
});

test('whoever has paid too much reads all that came in, and what is left of it', () => {
  booksOf(
    aDocument('sales', 110_000, { date: '2026-03-02' }),
    aDocument('collection', 150_000, { date: '2026-03-05' }),
    aDocument('sales', 30_000, { date: '2026-04-02' }),
  );
  expect(mailOf('2026-03')).toMatch(/입금하신 금액: 150,000원.*잔액: 0원 \(차기이월 선금 40,000원\)/);
  expect(mailOf('2026-04')).toMatch(
    /미수금: -40,000원 \(선금\).*입금하신 금액: 0원.*잔액: 0원 \(차기이월 선금 10,000원\)/,
  );
});

test('a ledger asks only whoever owes something to pay', () => {
  const asks = (ym: string) => compose(ym).pdfHtml.includes('입금해 주시면');
  expect([asks('2026-02'), asks('2026-03')]).toEqual([false, true]);
});
