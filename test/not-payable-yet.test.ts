/** On 30 November a job runs until 4 December: whatever leaves the office names that day, and asks for finished work alone. */
import { beforeEach, expect, test, vi } from 'vitest';
import { askedOn } from '../src/books/rules/claims/instalments';
import { claimOn } from '../src/books/rules/ledger/ledgers';
import { saveWithSettlement } from '../src/books/rules/settlement/booking';
import { clientStatementText } from '../src/clients/texts';
import { findRow } from '../src/core/data/rows';
import { state } from '../src/core/state';
import type { CalendarEvent } from '../src/core/types';
import { collectErpPrintContext } from '../src/reports/options';
import { buildUnpaidKakaoMessage } from '../src/statements/unpaid/reminder-message';
import type { DocType } from '../src/taxmail/mail/documents';
import { figuresOf, periodOf } from '../src/taxmail/mail/figures';
import { composeStatementMail } from '../src/taxmail/mail/statement-mail';
import { loadBatchEmailTemplate } from '../src/taxmail/mail/template';
import { anEvent } from './fixtures';
import { applyRows, PARTY } from './ledger';
import { openFirm } from './no-page';

// There is no canvas in this process.
vi.mock('../src/profile/seal', () => ({ generateAutoStampDataUrl: () => '' }));

const DOCUMENTS: DocType[] = [
  'payment_request',
  'combined_ledger_statement',
  'consolidated_statement',
  'ledger_detail',
];
const NOVEMBER = periodOf('2026-11');
const order = { party: PARTY, side: 'sales', period: NOVEMBER, unpaidOnly: false } as const;

/**
 * Rows pass through the same settlement step as a real booking before they are applied. `fields`
 * comes last, so a test can override the client or the payment status.
 */
const book = (fields: Partial<CalendarEvent>) =>
  applyRows(saveWithSettlement(anEvent({ client_name: PARTY, payment_status: 'unpaid', ...fields })));

// The clock stands at 17:00 on 30 November in Korea, four days before the job ends. The returned
// function runs after each test and gives back the real clock.
beforeEach(() => {
  openFirm([], '2026-11-30T17:00:00+09:00');
  book({ id: 'running', start_date: '2026-11-24', end_date: '2026-12-04', amount: 12_100_000 });
  return () => void vi.useRealTimers();
});

/** Without markup, as its reader sees it. */
const asRead = (html: string) => html.replace(/<style.*?<\/style>|<[^>]*>/gs, ' ').replace(/\s+/g, ' ');

/**
 * Seven texts under their names: a reminder, a statement, the body of one mail, and the paper
 * attached for each of the four document types. The name is passed to `expect`, so a failure says
 * which text is wrong.
 */
function textsForClient(): Record<string, string> {
  const account = { host: '', port: 465, user: 'office@firm.kr', pass: '', fromName: '한빛' };
  const mailOf = (docType: DocType) =>
    composeStatementMail({ ...order, docType }, 'a@b.kr', account, loadBatchEmailTemplate('sales'));
  return {
    reminder: buildUnpaidKakaoMessage(PARTY, 'polite'),
    statement: clientStatementText(PARTY, state.events),
    mail: asRead(mailOf('ledger_detail').logEntry('statement_batch', '').html),
    ...Object.fromEntries(DOCUMENTS.map((docType) => [docType, asRead(mailOf(docType).pdfHtml)])),
  };
}

test('finished work is asked for, and the rest is named with its day', () => {
  book({ start_date: '2026-11-10', amount: 1_000_000 });
  expect(askedOn(claimOn(PARTY))).toBe(1_000_000);
  for (const [name, text] of Object.entries(textsForClient())) {
    // `\D+` lets no digit stand between the label and the sum, so the first number after the label
    // has to be this one. A total of 13,100,000 printed there would fail.
    expect(text, name).toMatch(/12월 4일부터 청구할 금액\D+12,100,000/);
    expect(text, name).toMatch(
      /(?:청구하는 금액: 미수금|미수금 청구금액 \(VAT 포함\)|💰 미수금:)\D+1,000,000/,
    );
  }
});

test('nothing is asked for while the work goes on, and all of it once it is done', () => {
  // The first figure is what is asked for now, the second what is named for later. The one job
  // moves as a whole from the second to the first.
  const isAsked = () => [
    askedOn(claimOn(PARTY)),
    collectErpPrintContext({ scope: 'vendor', party: PARTY, mode: 'sales' }).turn.later,
  ];
  expect(isAsked()).toEqual([0, 12_100_000]);
  // The debt itself stays in the books in full; only the request for it is zero.
  expect(figuresOf(order)).toMatchObject({ unpaid: 12_100_000, requested: 0, unfinished: 1 });
  for (const [name, text] of Object.entries(textsForClient()))
    expect(text, name).not.toMatch(/송금 부탁|입금해 주시면/);
  // Ticked off before its last day.
  applyRows([{ ...findRow('cal_events', 'running')!, is_done: true }]);
  // The tick alone is enough: the date is still 30 November, and the whole sum is asked for.
  expect(isAsked()).toEqual([12_100_000, 0]);
  // The tick is taken back, so that the next result rests on the date alone. It also shows that
  // the last day itself already counts as finished.
  applyRows([{ ...findRow('cal_events', 'running')!, is_done: false }]);
  vi.setSystemTime(new Date('2026-12-04T17:00:00+09:00'));
  expect(isAsked()).toEqual([12_100_000, 0]);
});

test('a period that leaves out an older debt asks for no unfinished work either', () => {
  book({ start_date: '2026-10-10', amount: 3_000_000 });
  const request = { scope: 'vendor', party: PARTY, mode: 'sales', startDate: '2026-11-01' } as const;
  // The 3,000,000 from October lies before the start date and is not carried over, so the balance
  // is 12,100,000 and not 15,100,000. All of that belongs to the running job and is therefore
  // named for later.
  const { finalBalance, turn } = collectErpPrintContext({ ...request, includeCarry: false });
  expect([finalBalance, turn.later]).toEqual([12_100_000, 12_100_000]);
});
