/** One client of a firm with all kinds of rows: whoever tells what it owes, tells the same on every day. */

import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { showParty } from '../src/ai-secretary/actions/figures';
import { conversation } from '../src/ai-secretary/conversation';
import { receivedBetween, salesByParty } from '../src/ai-secretary/money/figures';
import type { VoucherDirection } from '../src/books/documents/directions';
import type { VoucherForm } from '../src/books/documents/form-rules';
import { buildQuoteShareText, settledOf } from '../src/books/quotes/share-text';
import { sumOf } from '../src/books/rules/amounts';
import { claimOfLedger } from '../src/books/rules/claims/claims';
import { isOffer } from '../src/books/rules/classify';
import { isReturn, turnoverOf } from '../src/books/rules/ledger/details';
import { getEventLedgerNums } from '../src/books/rules/ledger/event-figures';
import { filterStatements, isInWindow } from '../src/books/rules/ledger/filters';
import {
  buildAllEnrichedPsmStatements,
  getDatedLedger,
  getPartyLedger,
} from '../src/books/rules/ledger/ledgers';
import { withoutReductions } from '../src/books/rules/reductions';
import { bookDocument, saveWithSettlement } from '../src/books/rules/settlement/booking';
import { eventNoticeText } from '../src/calendar/actions/messenger-texts';
import { amountBadgeOf } from '../src/calendar/day-panel/amount-badge';
import { combineEvents, hasLines, isCustomerWork, isReadyFor } from '../src/clients/combined-document';
import { INITIAL_FILTERS, periodTally, settlementFilters, tallyOf } from '../src/clients/settlement/query';
import { clientStatementText } from '../src/clients/texts';
import { findRow } from '../src/core/data/rows';
import { state } from '../src/core/state';
import type { CalendarEvent } from '../src/core/types';
import { lastDayOf, today } from '../src/core/values/dates';
import { completePartyForm, formForParty, saveParty } from '../src/ledger/party/party-form';
import { sumUpBalances } from '../src/reports/documents/balances';
import { buildErpReportHtmlSmart } from '../src/reports/documents/build';
import { collectErpPrintContext } from '../src/reports/options';
import { partyFigures } from '../src/statements/model/party-figures';
import { cardPayLabel, payLabel } from '../src/statements/model/row-labels';
import { sumRows } from '../src/statements/model/sums';
import { buildUnpaidKakaoMessage } from '../src/statements/unpaid/reminder-message';
import { buildInvoices } from '../src/taxmail/hometax/invoices';
import { ALL_MONTHS, figuresOf, periodOf } from '../src/taxmail/mail/figures';
import { composeStatementMail } from '../src/taxmail/mail/statement-mail';
import { loadBatchEmailTemplate } from '../src/taxmail/mail/template';
import { isBillable } from '../src/taxmail/months';
import { anEvent } from './fixtures';
import { aDocument, anOpeningBalance, applyRows, booksOf, PARTY } from './ledger';
import { toldOf } from './payment-places';

// There is no canvas in this process.
vi.mock('../src/profile/seal', () => ({ generateAutoStampDataUrl: () => '' }));

/**
 * A job of one day, unpaid unless `fields` says otherwise; they come last and so win over the
 * defaults.
 */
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
  // The clock stands before the date of every job below, so all of them are booked as planned work
  // and fall due as the tests move the day on.
  vi.useFakeTimers({ now: new Date('2026-02-01T09:00:00+09:00') });
  booksOf(
    aDocument('purchase', 90_000, { date: '2026-02-10' }),
    // Typed in the ledger, it has a line on papers; imported, it has none.
    aDocument('sales', 40_000, { memo: '전기이월', date: '2025-12-31' }),
    anOpeningBalance('sales', 20_000),
    aDocument('collection', 60_000, { date: '2026-01-10' }),
  );
  // The fourth job took in 150,000 for a price of 100,000, so 50,000 of it is free for other
  // sales. The weekly one counts once, with 50,000.
  const jobs = [
    job('2026-02-20', 330_000),
    job('2026-03-02', 200_000, { payment_status: 'partial', paid_amount: 90_000 }),
    job('2026-03-05', 50_000, { recurrence_type: 'weekly' }),
    job('2026-03-20', 100_000, { payment_status: 'paid', paid_amount: 150_000 }),
    job('2026-05-11', 7_700_000),
  ];
  // One by one, so that each job is settled against the rows that were already applied before it.
  for (const each of jobs) applyRows(saveWithSettlement(each));
  const items = [{ name: '간판', qty: 1, unitPrice: 4_000_000 }];
  // Priced, but with no payment status, this counts as an offer: its 4,000,000 is in none of the
  // sums expected below.
  applyRows([
    job('2026-02-15', 4_000_000, { payment_status: 'none', quote_data: { items, files: [], memo: '' } }),
  ]);
  applyRows(bookDocument(aDocument('collection', 400_000, { date: '2026-04-02' })).rows);
  applyRows(bookDocument(aDocument('prepaid_in', 500_000, { date: '2026-06-15' })).rows);
});
afterAll(() => void vi.useRealTimers());

const account = { host: '', port: 465, user: 'office@firm.kr', pass: '', fromName: '한빛' };

const BY_CLIENT = { month: '', groupByVendor: true, mergeAllMonths: false };
const ALWAYS = { startDate: '', endDate: '', monthOnly: '' };

/**
 * Asks nine places for what the client owes on the faked day: some give a number, the others a
 * text from which it is read. The keys name the places, so a failed comparison shows which of them
 * disagrees.
 */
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
  // Its answer goes into the conversation, where the last line of the result picks it up as the
  // newest message.
  showParty({ params: { vendorName: PARTY } } as Parameters<typeof showParty>[0]);
  const works = state.events.filter(
    (event) => isCustomerWork(event) && isReadyFor('statement')(event) && !isOffer(event),
  );
  const statement = buildQuoteShareText({ ...combineEvents(works), ...settledOf(...works.filter(hasLines)) });
  // Takes the first run of at least four digits or commas behind the label, even lines further
  // down: "40,000" gives 40000, and a shorter number such as a count is passed over. Without the
  // label the result is NaN, which equals no expected sum.
  const read = (text: string, label: RegExp) =>
    Number(new RegExp(`${label.source}.*?([\\d,]{4,})`, 's').exec(text)?.[1]?.replaceAll(',', ''));
  return {
    settlement: tallyOf(state.events).remaining.sum,
    ledger: partyFigures(getPartyLedger(PARTY, true), { window: ALWAYS }).unpaidAmount,
    reminder: read(buildUnpaidKakaoMessage(PARTY, 'polite'), /정산 요청 금액/),
    mail: read(textOf(false), /최종 청구\(미수\) 잔액/),
    mailOfOpenItems: read(textOf(true), /최종 청구\(미수\) 잔액/),
    statement: read(statement, /남은 금액/),
    pdf: read(mail(false).pdfHtml, /최종 미수\(청구\) 잔액/),
    paymentRequest: read(buildErpReportHtmlSmart('payment_request', request), /최종 청구금액 \(VAT 포함\)/),
    assistant: read(JSON.stringify(conversation.get().messages.at(-1)), /최종 미수잔액/),
  };
}

// In February the job of 330,000 is due, less the 50,000 that a later job has too much: 280,000.
// The opening 60,000 was paid in January. On 10 March 110,000 and 50,000 have joined, which makes
// 440,000; the payment of 400,000 leaves 40,000, the big job adds 7,700,000, and the prepayment
// takes off 500,000.
test.each([
  // What came in for a planned job stays with it; only what is above its price pays others.
  ['2026-02-28', 280_000],
  ['2026-03-10', 440_000],
  ['2026-04-01', 440_000],
  ['2026-04-05', 40_000],
  ['2026-05-11', 7_740_000],
  ['2026-12-31', 7_240_000],
])('on %s the client owes %i', (day, sum) => {
  // Noon in Korea is three in the morning in UTC, so the date is the same in both.
  vi.setSystemTime(new Date(`${day}T12:00:00+09:00`));
  const told = toldSums();
  expect(told).toEqual(Object.fromEntries(Object.keys(told).map((name) => [name, sum])));
  // What a payment that counts today has paid of planned work is still to come.
  const ledger = getPartyLedger(PARTY, true);
  expect(partyFigures(ledger, { window: ALWAYS }).planned).toBe(claimOfLedger(ledger).planned);
});

test("the year's invoices add up to the year's sales", () => {
  // By now every job is due. Their prices, 330,000, 200,000, 50,000, 100,000 and 7,700,000, make
  // 8,380,000; opening balances and the offer are no sales of the year.
  vi.setSystemTime(new Date('2026-12-31T12:00:00+09:00'));
  const sales = buildAllEnrichedPsmStatements(true).filter(isBillable);
  const invoiced = [true, false].map((groupByVendor) =>
    sumOf(buildInvoices(sales, { ...BY_CLIENT, groupByVendor }), ({ supply, vat }) => supply + vat),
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
  // The paper must confirm a purchase, and none of the words for claim, receivable, delivery,
  // remittance or deposit account may slip in from the sales side.
  expect(pdfHtml).toContain('매입하였음을 확인합니다');
  expect(pdfHtml + logEntry('statement_batch', '').html).not.toMatch(/청구|미수|납품|송금|입금계좌/);
});

/** One entry of a book on paper, which knows nothing of this program. */
interface Entry {
  party: string;
  date: string;
  /**
   * With VAT; a return has a negative sum here.
   */
  billed?: number;
  money?: number;
  /** Set off or written off. */
  closed?: number;
}

/**
 * `SECOND` is later merged into `PARTY`, and `OTHER` takes over one of the sales of `PARTY`.
 */
const [OTHER, SECOND] = ['누리상사', '하늘카페 2호점'];
const MONTHS = ['2026-10', '2026-11', '2026-12'];
const QUARTER = ['2026-10-01', '2026-12-31'] as const;

/**
 * By the document's id, so that a later change in the program can be repeated on the same entry.
 */
const onPaper = new Map<string, Entry>();
/**
 * Both days count. Dates are compared as text, which works for year-month-day, and `to` falls back
 * to today when it is missing or undefined, so entries after the faked day are left out.
 */
const sumOnPaper = (party: string, field: 'billed' | 'money' | 'closed', from = '', to = today()) =>
  sumOf(
    [...onPaper.values()].filter((one) => one.party === party && one.date >= from && one.date <= to),
    (one) => one[field] ?? 0,
  );
const balanceOnPaper = (party: string, to?: string) =>
  sumOnPaper(party, 'billed', '', to) -
  sumOnPaper(party, 'money', '', to) -
  sumOnPaper(party, 'closed', '', to);

interface PeriodFigures {
  billed?: number;
  received?: number;
  closed?: number;
  /** On the period's last day. */
  balance?: number;
  /** What of that is open today: money pays the oldest sales first. */
  owed?: number;
}

/**
 * Works out by hand what each place should say. Example for `PARTY` in October, as first closed:
 * 1,100,000 from September plus 2,200,000 less 1,500,000 is a balance of 1,800,000. November's
 * payment of 900,000 goes to these oldest sales, so 900,000 of it is still owed.
 */
function figuresOnPaper(party: string, from: string, to: string): Required<PeriodFigures> {
  const balance = balanceOnPaper(party, to);
  // What came back had been sold in the same month.
  const soldLater = [...onPaper.values()].filter(
    ({ party: name, date }) => name === party && date > to && date <= today(),
  );
  // Minus the money and closings after the period: the change of the balance since then, without
  // what was sold since. In the example 4,860,000 - 1,800,000 - 3,960,000 = -900,000.
  const later = balanceOnPaper(party) - balance - sumOf(soldLater, ({ billed }) => billed ?? 0);
  return {
    billed: sumOnPaper(party, 'billed', from, to),
    received: sumOnPaper(party, 'money', from, to),
    closed: sumOnPaper(party, 'closed', from, to),
    balance,
    owed: Math.max(0, balance + later),
  };
}

/** As a client reads them. */
const CLOSINGS = ['조정', '상계'];
/**
 * Styles and head go first, with all they contain; if the tags went first, their text would stay
 * behind and could be read as figures.
 */
const textOfPaper = (html: string) =>
  html
    .replace(/<(style|head)\b.*?<\/\1>/gs, ' ')
    .replace(/<[^>]+>/g, ' ')
    .replace(/\s+/g, ' ');
/** The sum behind the label, or 0 where the paper has none. */
const sumBehind = (text: string, label: string) =>
  Number(new RegExp(`${label}:? ₩? ?(-?[\\d,]+)`).exec(text)?.[1]?.replaceAll(',', '') ?? 0);

/** Whatever speaks of one client's period, with the figures that it names. */
function toldOfPeriod(party: string, startDate: string, endDate: string): Record<string, PeriodFigures> {
  const request = { mode: 'sales', scope: 'vendor', party, startDate, endDate } as const;
  const paper = (kind: string) => textOfPaper(buildErpReportHtmlSmart(kind, request));
  const closedIn = (text: string) => sumOf(CLOSINGS, (name) => sumBehind(text, `당기 ${name}`));
  const lastDay = `${Number(endDate.slice(5, 7))}월 ${Number(endDate.slice(8))}일 잔액`;
  // The balance of the last day is read from a line of its own where the paper has one; otherwise
  // the final balance has to serve for both. In October, with 1,800,000 then and 900,000 today,
  // one figure for both would fail.
  const balanceIn = (text: string, label: string) =>
    sumBehind(text, text.includes(lastDay) ? lastDay : label);
  const figuresIn = (kind: string, received: string, balance: string): PeriodFigures => {
    const text = paper(kind);
    return {
      billed: sumBehind(text, '당기 발생 합계 \\(VAT ?포함\\)'),
      received: sumBehind(text, received),
      closed: closedIn(text),
      balance: balanceIn(text, balance),
      owed: sumBehind(text, balance),
    };
  };
  const ledgerPaper = (kind: string) =>
    figuresIn(kind, '당기 수금\\(입금\\) 합계', '최종 미수\\(청구\\) 잔액');
  const itemPaper = (kind: string) => figuresIn(kind, '당기 입금 / 결제액', '최종 청구\\(미수\\) 잔액');
  const window = { startDate, endDate, monthOnly: '' };
  const listed = sumRows(filterStatements(getDatedLedger(party, true), { window }));
  // The paper on all clients is asked, then this one is looked up; a client without a row there
  // counts as zero in each figure.
  const overview = sumUpBalances(
    collectErpPrintContext({ ...request, scope: 'all', party: '' }),
  ).parties.find(({ name }) => name === party);
  const nameIs = ({ name }: { name: string }) => name === party;
  const ym = startDate.slice(0, 7);
  // The quarter ends on 2026-12-31, which doesn't start with "2026-10". The settlement and the
  // text of the mail are asked for one month here, so they are left out for it.
  const isMonth = endDate.startsWith(ym);
  const mail = figuresOf({ party, side: 'sales', period: { ...periodOf(ym), endDate }, unpaidOnly: false });
  const mailText = textOfPaper(
    composeStatementMail(
      { party, side: 'sales', docType: 'ledger_detail', period: periodOf(ym), unpaidOnly: false },
      'client@example.com',
      account,
      loadBatchEmailTemplate('sales'),
    ).logEntry('statement_batch', '').html,
  );
  // The settlement's `current_month` follows the month kept in the state, not the clock, so both
  // values are set before the tally. Months count from 0: "2026-10" becomes 9.
  state.currentYear = Number(ym.slice(0, 4));
  state.currentMonth = Number(ym.slice(5)) - 1;
  settlementFilters.set({ ...INITIAL_FILTERS, period: 'current_month', client: party });
  const { revenue, collected, closed } = periodTally();
  const ledger = getPartyLedger(party, true).filter((row) => isInWindow(row.date, window));
  return {
    'ledger in detail': ledgerPaper('ledger_detail'),
    'ledger in short': ledgerPaper('ledger_simple'),
    statement: itemPaper('consolidated_statement'),
    'payment request': itemPaper('payment_request'),
    'items of the period': { billed: sumBehind(paper('item_summary'), '총 합계금액 \\(VAT 포함\\)') },
    'balances of all': {
      billed: overview?.total ?? 0,
      received: overview?.paid ?? 0,
      closed: sumOf(overview?.closings ?? [], ({ sum }) => sum),
      balance: overview ? overview.remaining - overview.credit : 0,
    },
    'ledger on the screen': {
      billed: listed.total,
      received: listed.paid,
      closed: sumOf(listed.closings, ({ sum }) => sum),
    },
    'figures of a mail': {
      billed: mail.total,
      received: mail.paid,
      closed: sumOf(mail.closings, ({ sum }) => sum),
      owed: mail.unpaid,
    },
    ...(isMonth && {
      settlement: { billed: revenue.sum, received: collected.sum, closed: closed.sum },
      mail: {
        billed: sumBehind(mailText, '발생'),
        received: sumBehind(mailText, '입금하신 금액'),
        owed: sumBehind(mailText, '최종 청구\\(미수\\) 잔액'),
      },
    }),
    assistant: {
      billed: salesByParty(startDate, endDate).find(nameIs)?.sum ?? 0,
      received: receivedBetween(startDate, endDate).find(nameIs)?.sum ?? 0,
    },
    // Beside them, a return has a correction of its own.
    'invoices of sales': {
      billed:
        sumOf(buildInvoices(ledger.filter(isBillable), BY_CLIENT), ({ supply, vat }) => supply + vat) +
        sumOf(ledger.filter(isReturn), turnoverOf),
    },
  };
}

/** `isMerged`: what a payment has paid before its client was merged it still pays, so money no longer pays the oldest first. */
function expectAllToAgree(when: string, isMerged = false): void {
  for (const party of [PARTY, OTHER, SECOND]) {
    // After the merge `SECOND` has no rows left, and no place needs to speak of it.
    if (!getPartyLedger(party, true).length) continue;
    const periods = [...MONTHS.map((ym) => [`${ym}-01`, lastDayOf(ym)] as const), QUARTER];
    for (const [from, to] of periods) {
      const told = toldOfPeriod(party, from, to);
      // After a merge the paper book can't tell which sale a payment belongs to, so the open sum
      // is taken from the detailed ledger; the other places then have to agree with that one.
      const known = {
        ...figuresOnPaper(party, from, to),
        ...(isMerged && { owed: told['ledger in detail']!.owed }),
      };
      // Only the figures that a place names are compared, so the expected object is cut to the
      // same keys.
      const expected = Object.entries(told).map(([place, figures]) => [
        place,
        Object.fromEntries(Object.keys(figures).map((key) => [key, known[key as keyof PeriodFigures]])),
      ]);
      expect(told, `${when}: ${party} from ${from} to ${to}`).toEqual(Object.fromEntries(expected));
    }
    const { owed, billed, received } = toldOf(party);
    // These places speak of the whole account up to today, not of a period. A credit counts as
    // nothing owed.
    const all = [
      ...Object.values(owed).map((sum) => [sum, Math.max(0, balanceOnPaper(party))]),
      ...Object.values(billed).map((sum) => [sum, sumOnPaper(party, 'billed')]),
      ...Object.values(received).map((sum) => [sum, sumOnPaper(party, 'money')]),
    ];
    for (const [told, known] of all) expect(told, `${when}: ${party} in all`).toBe(known);
  }
}

// Each step changes the program's books through their own functions and the paper book by hand,
// then compares everything again. The steps build on each other, so their order matters.
test('a quarter is closed twice, and whatever speaks of it agrees with a book on paper', async () => {
  vi.setSystemTime(new Date('2027-01-20T09:00:00+09:00'));
  booksOf();
  // Enters the same sum in both books under one id. It is the first of billed, money and closed
  // that is given, so an entry should name just one of them.
  const put = (entry: Entry, direction: VoucherDirection, fields: Partial<VoucherForm> = {}) => {
    const { party, date, billed, money, closed = 0 } = entry;
    const sum = billed ?? money ?? closed;
    const document = aDocument(direction, sum, { party, date, ...fields });
    applyRows(bookDocument(document).rows);
    onPaper.set(document.id, entry);
    return document.id;
  };
  const sale = (party: string, date: string, billed: number) => put({ party, date, billed }, 'sales');
  const payment = (party: string, date: string, money: number) => put({ party, date, money }, 'collection');

  sale(PARTY, '2026-09-10', 1_100_000);
  const october = sale(PARTY, '2026-10-05', 2_200_000);
  payment(PARTY, '2026-10-20', 1_500_000);
  sale(PARTY, '2026-11-12', 660_000);
  payment(PARTY, '2026-11-30', 900_000);
  const december = sale(PARTY, '2026-12-10', 3_300_000);
  sale(OTHER, '2026-11-02', 440_000);
  payment(OTHER, '2026-12-20', 100_000);
  sale(SECOND, '2026-12-03', 550_000);
  payment(SECOND, '2026-12-04', 50_000);
  expectAllToAgree('as it was closed first');

  // Paid after the quarter, this leaves all figures of its months as they were except what is
  // still owed: October's falls from 900,000 to 200,000.
  payment(PARTY, '2027-01-08', 700_000);
  expectAllToAgree('after a late payment');

  const edited = findRow('cal_events', october)!;
  const cheaper = { party: PARTY, date: '2026-10-05', id: october };
  applyRows(bookDocument(aDocument('sales', 1_980_000, cheaper, edited)).rows);
  // October's balance falls to 1,580,000, but 1,600,000 has come in since: it owes 0, and the
  // 20,000 left over goes on to November's sales.
  onPaper.get(october)!.billed = 1_980_000;
  expectAllToAgree('after a changed price');

  put({ party: PARTY, date: '2026-12-15', billed: -110_000 }, 'sales');
  expectAllToAgree('after a return');

  // Closed, not paid: of 440,000 with 100,000 received, 250,000 remains, and the received sum
  // stays at 100,000.
  put({ party: OTHER, date: '2026-12-30', closed: 90_000 }, 'collection', { ledgerBook: '대손' });
  expectAllToAgree('after a bad debt');

  put({ party: PARTY, date: '2026-12-28', closed: 220_000 }, 'collection', { ledgerBook: '상계' });
  expectAllToAgree('after a set-off');

  const merged = saveParty(completePartyForm({ ...formForParty(SECOND), formerName: SECOND, name: PARTY }));
  // The books are compared only after all outcomes of the merge have come in.
  await Promise.all(merged.outcomes);
  for (const entry of onPaper.values()) if (entry.party === SECOND) entry.party = PARTY;
  expectAllToAgree('after a merge', true);

  // The sale of 3,300,000 leaves `PARTY` with 810,000 and brings `OTHER` from 250,000 to
  // 3,550,000.
  applyRows(saveWithSettlement({ ...findRow('cal_events', december)!, client_name: OTHER }));
  onPaper.get(december)!.party = OTHER;
  expectAllToAgree('after a sale was moved to its client', true);
});

test.each(['대손', '할인', '상계'])('what was settled by %s alone is called so, and nowhere paid', (how) => {
  const fields = { date: '2026-12-10' };
  const sign = aDocument('sales', 110_000, fields);
  // The closing covers the whole price, so the sale is settled although no money came in.
  booksOf(sign, aDocument('collection', 110_000, { ...fields, ledgerBook: how }));
  const event = findRow('cal_events', sign.id)!;
  const row = getPartyLedger(PARTY, true).find(({ id }) => id === sign.id)!;
  const order = {
    party: PARTY,
    side: 'sales',
    docType: 'ledger_detail',
    period: periodOf('2026-12'),
  } as const;
  const mail = composeStatementMail(
    { ...order, unpaidOnly: false },
    'client@example.com',
    account,
    loadBatchEmailTemplate('sales'),
  );
  const forClient = {
    // What was let off is not in what it calls sold.
    ...(how !== '할인' && { mail: mail.logEntry('statement_batch', '').html }),
    message: clientStatementText(PARTY, [event]),
    quote: buildQuoteShareText({ total: 110_000, ...settledOf(event) }),
    paper: buildErpReportHtmlSmart('ledger_simple', { mode: 'sales', party: PARTY }),
  };
  const forFirm = {
    'day panel': amountBadgeOf(event)!.text,
    crew: eventNoticeText(event, true),
    ledger: payLabel(row, true).text,
    card: cardPayLabel(row, true).text,
  };
  for (const [place, text] of Object.entries({ ...forClient, ...forFirm })) {
    // No client reads that his debt was given up as lost.
    expect(text, place).toContain(place in forClient && how === '대손' ? '조정' : how);
    expect(text, place).not.toMatch(/완납|수금완료|입금하신 금액: 110,000/);
  }
  expect(Object.values(forClient).join()).not.toContain('대손');
  // A claim, not a receipt. Of what was taken off there is no invoice.
  const invoices = buildInvoices(
    withoutReductions(getPartyLedger(PARTY, true)).filter(isBillable),
    BY_CLIENT,
  );
  // An array must match in length too: a discount of the whole price leaves no invoice, the other
  // two exactly one.
  expect(invoices).toMatchObject(how === '할인' ? [] : [{ receiptOrClaim: '02' }]);
});
