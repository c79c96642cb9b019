/** One client of a firm with all kinds of rows: whoever tells what it owes, tells the same on every day. */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { showParty } from '../src/ai-secretary/actions/figures';
import { conversation } from '../src/ai-secretary/conversation';
import { sumOf } from '../src/books/rules/amounts';
import { claimOfLedger } from '../src/books/rules/claims/claims';
import { getEventLedgerNums } from '../src/books/rules/ledger/event-figures';
import { buildAllEnrichedPsmStatements, getPartyLedger } from '../src/books/rules/ledger/ledgers';
import { bookDocument, saveWithSettlement } from '../src/books/rules/settlement/booking';
import { tallyOf } from '../src/clients/settlement/query';
import { state } from '../src/core/state';
import type { CalendarEvent } from '../src/core/types';
import { buildErpReportHtmlSmart } from '../src/reports/documents/build';
import { partyFigures } from '../src/statements/model/party-figures';
import { buildUnpaidKakaoMessage } from '../src/statements/unpaid/reminder-message';
import { buildInvoices } from '../src/taxmail/hometax/invoices';
import { ALL_MONTHS, periodOf } from '../src/taxmail/mail/figures';
import { composeStatementMail } from '../src/taxmail/mail/statement-mail';
import { loadBatchEmailTemplate } from '../src/taxmail/mail/template';
import { isBillable } from '../src/taxmail/months';
import { anEvent } from './fixtures';
import { aDocument, applyRows, booksOf, PARTY } from './ledger';

// There is no canvas in this process.
vi.mock('../src/profile/seal', () => ({ generateAutoStampDataUrl: () => '' }));

const job = (start_date: string, amount: number, fields: Partial<CalendarEvent> = {}) =>
  anEvent({
    client_name: PARTY,
    payment_status: 'unpaid',
    start_date,
    end_date: start_date,
    amount,
    ...fields,
  });

beforeAll(() => {
  vi.useFakeTimers({ now: new Date('2026-02-01T09:00:00+09:00') });
  booksOf(aDocument('purchase', 90_000, { date: '2026-02-10' }));
  const jobs = [
    job('2026-02-20', 330_000),
    job('2026-03-02', 200_000, { payment_status: 'partial', paid_amount: 90_000 }),
    job('2026-03-05', 50_000, { recurrence_type: 'weekly' }),
    job('2026-03-20', 100_000, { payment_status: 'paid', paid_amount: 150_000 }),
    job('2026-05-11', 7_700_000),
  ];
  for (const each of jobs) applyRows(saveWithSettlement(each));
  const items = [{ name: '간판', qty: 1, unitPrice: 4_000_000 }];
  applyRows([
    job('2026-02-15', 4_000_000, { payment_status: 'none', quote_data: { items, files: [], memo: '' } }),
  ]);
  applyRows(bookDocument(aDocument('collection', 400_000, { date: '2026-04-02' })).rows);
  applyRows(bookDocument(aDocument('prepaid_in', 500_000, { date: '2026-06-15' })).rows);
});
afterAll(() => void vi.useRealTimers());

const account = { host: '', port: 465, user: 'office@firm.kr', pass: '', fromName: '한빛' };

const ALWAYS = { startDate: '', endDate: '', monthOnly: '' };

function toldSums() {
  const order = {
    party: PARTY,
    side: 'sales',
    docType: 'ledger_detail',
    period: periodOf(ALL_MONTHS),
    unpaidOnly: false,
  } as const;
  const template = loadBatchEmailTemplate('sales');
  const mail = (unpaidOnly: boolean) =>
    composeStatementMail({ ...order, unpaidOnly }, 'client@example.com', account, template);
  const textOf = (unpaidOnly: boolean) => mail(unpaidOnly).logEntry('statement_batch', '').html;
  const request = { mode: 'sales', scope: 'vendor', party: PARTY, startDate: '', endDate: '' } as const;
  showParty({ params: { vendorName: PARTY } } as Parameters<typeof showParty>[0]);
  const read = (text: string, label: RegExp) =>
    Number(new RegExp(`${label.source}.*?([\\d,]{4,})`, 's').exec(text)?.[1]?.replaceAll(',', ''));
  return {
    settlement: tallyOf(state.events).remaining.sum,
    ledger: partyFigures(getPartyLedger(PARTY, true), { window: ALWAYS }).unpaidAmount,
    reminder: read(buildUnpaidKakaoMessage(PARTY, 'polite'), /정산 요청 금액/),
    mail: read(textOf(false), /최종 청구\(미수\) 잔액/),
    mailOfOpenItems: read(textOf(true), /최종 청구\(미수\) 잔액/),
    pdf: read(mail(false).pdfHtml, /최종 미수\(청구\) 잔액/),
    paymentRequest: read(buildErpReportHtmlSmart('payment_request', request), /최종 청구금액 \(VAT 포함\)/),
    assistant: read(JSON.stringify(conversation.get().messages.at(-1)), /최종 미수잔액/),
  };
}

test.each([
  // What the planned jobs were paid with is there already.
  ['2026-02-28', 90_000],
  ['2026-03-10', 340_000],
  ['2026-04-01', 440_000],
  ['2026-04-05', 40_000],
  ['2026-05-11', 7_740_000],
  ['2026-12-31', 7_240_000],
])('on %s the client owes %i', (day, sum) => {
  vi.setSystemTime(new Date(`${day}T12:00:00+09:00`));
  const told = toldSums();
  expect(told).toEqual(Object.fromEntries(Object.keys(told).map((name) => [name, sum])));
  // What a payment that counts today has paid of planned work is still to come.
  const ledger = getPartyLedger(PARTY, true);
  expect(partyFigures(ledger, { window: ALWAYS }).planned).toBe(claimOfLedger(ledger).planned);
});

test("the year's invoices add up to the year's sales", () => {
  vi.setSystemTime(new Date('2026-12-31T12:00:00+09:00'));
  const sales = buildAllEnrichedPsmStatements(true).filter(isBillable);
  const invoiced = [true, false].map((groupByVendor) =>
    sumOf(
      buildInvoices(sales, { month: '', groupByVendor, mergeAllMonths: false }),
      ({ supply, vat }) => supply + vat,
    ),
  );
  const sold = sumOf(state.events, (event) => getEventLedgerNums(event).revenue);
  expect([sold, ...invoiced]).toEqual([8_380_000, 8_380_000, 8_380_000]);
});

test('to a supplier the firm writes as the buyer, and asks for no money', () => {
  const order = { party: PARTY, side: 'purchase', period: periodOf(ALL_MONTHS), unpaidOnly: false } as const;
  const { pdfHtml, logEntry } = composeStatementMail(
    { ...order, docType: 'payment_request' },
    'supplier@example.com',
    account,
    loadBatchEmailTemplate('purchase'),
  );
  expect(pdfHtml).toContain('매입하였음을 확인합니다');
  expect(pdfHtml + logEntry('statement_batch', '').html).not.toMatch(/청구|미수|납품|송금|입금계좌/);
});
