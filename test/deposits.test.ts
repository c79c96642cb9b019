/**
 * A deposit in November for a job of December: every reader tells of it as of an advance that was booked in the ledger, and
 * as a book of a few lines does.
 */
import { expect, test, vi } from 'vitest';
import {
  getVendorUnpaidSummary,
  paidByMethod,
  paymentsOfParty,
  receivedBetween,
} from '../src/ai-secretary/money/figures';
import { getClientDirectoryMap } from '../src/books/party/directory';
import { sumOf } from '../src/books/rules/amounts';
import { getLedgerData } from '../src/books/rules/classify';
import { carryOver } from '../src/books/rules/ledger/chronology';
import { moneyIn } from '../src/books/rules/ledger/details';
import { claimOn, getDatedLedger, getDatedRows } from '../src/books/rules/ledger/ledgers';
import { bookDocument, settleParty } from '../src/books/rules/settlement/booking';
import { eventNoticeText } from '../src/calendar/actions/messenger-texts';
import { moveEventToDate } from '../src/calendar/actions/move-event';
import { toggleEventPaymentPaid } from '../src/calendar/actions/quick-actions';
import { amountBadgeOf } from '../src/calendar/day-panel/amount-badge';
import { eventDraft } from '../src/calendar/event-modal/draft';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import { describeVoucher } from '../src/calendar/phone/quick-collection';
import { announceRows } from '../src/core/data/derived';
import { commitRows, findRow } from '../src/core/data/rows';
import { state } from '../src/core/state';
import { lastDayOf, today } from '../src/core/values/dates';
import { buildPrintContext } from '../src/reports/context';
import { sumUpBalances } from '../src/reports/documents/balances';
import { completeOptions } from '../src/reports/options';
import { partyFigures } from '../src/statements/model/party-figures';
import { figuresOf, periodOf } from '../src/taxmail/mail/figures';
import { openJob } from './job-form';
import { aDocument } from './ledger';

/**
 * Begins each typed title; typeJob checks that the form has recognised it as the client.
 */
const CHURCH = '안양교회';
/**
 * The day on which the money comes. DECEMBER, the day of the work, lies in the next month, so a
 * reader that dates the deposit by its job puts it in the wrong month.
 */
const NOVEMBER = '2026-11-23';
const DECEMBER = '2026-12-04';
/**
 * Ten in the morning in Korea is 01:00 UTC, so both have the same calendar day.
 */
const setDay = (day: string) => vi.setSystemTime(new Date(`${day}T10:00:00+09:00`));

/**
 * Enters a job as a user would: the title alone carries client, price and deposit. "200만 계약금 50만
 * 받음" stands for a price of 2,000,000 with 500,000 of it received.
 */
async function typeJob(title: string, day: string) {
  openJob('', day);
  eventDraft.set({ title });
  // Stops here if the client wasn't recognised; otherwise the later sums would fail for a reason
  // hard to see.
  expect(eventDraft.get().client).toBe(CHURCH);
  await saveEventFromModal();
}

/** The deposit noted with the job, or booked with [선입금 등록] before it. */
const WAYS: Record<string, () => Promise<unknown>> = {
  // The clock stands at November while the job is dated December, so the deposit has to take the
  // day of typing.
  async 'typed with the job'() {
    await typeJob(`${CHURCH} 십자가간판 200만 계약금 50만 받음`, DECEMBER);
  },
  async 'marked on the job, as by an older program'() {
    await typeJob(`${CHURCH} 십자가간판 200만 계약금 50만 받음`, DECEMBER);
    // Takes away the record of part payments, so that readers must manage with what else the job
    // says.
    state.events = state.events.map((event) => ({
      ...event,
      quote_data: { ...getLedgerData(event), partPayments: undefined },
    }));
    // The rows were replaced directly in the state and not through commitRows, so the change is
    // announced by hand.
    announceRows('cal_events', 'remote');
  },
  async 'on a job that is put off'() {
    // Job and deposit begin on the same day; the move may take only the job along.
    await typeJob(`${CHURCH} 십자가간판 200만 계약금 50만 받음`, NOVEMBER);
    await moveEventToDate(state.events[0]!.id, DECEMBER);
  },
  async 'booked as an advance'() {
    // Here the money is a voucher of its own and the title names no deposit, yet the same book
    // must result.
    const advance = aDocument('prepaid_in', 500_000, { party: CHURCH, date: NOVEMBER, payMethod: '은행' });
    await commitRows({ cal_events: bookDocument(advance).rows });
    await typeJob(`${CHURCH} 십자가간판 200만`, DECEMBER);
  },
};

/** What each reader says of a month on the present day. */
function told(ym: string) {
  // Asks each reader for the same month in its own way and returns the answers by name, so that a
  // failure shows which one differs.
  const [startDate, endDate] = [`${ym}-01`, lastDayOf(ym)];
  const ledger = getDatedLedger(CHURCH, true);
  const window = { startDate, endDate, monthOnly: '' };
  const inMonth = ledger.filter(({ date }) => date.startsWith(ym));
  // Issued later, a report also lists what has come in since.
  const issueDate = [endDate, today()].sort()[0]!;
  // The issue date above is the earlier of month end and today, as ISO days sort as text. On 4
  // December the report for December is issued that day, the one for November on 30 November.
  const request = { mode: 'sales', startDate, endDate, issueDate } as const;
  const report = buildPrintContext(completeOptions({ ...request, scope: 'vendor', party: CHURCH }), ledger);
  const all = buildPrintContext(completeOptions({ ...request, scope: 'all', party: '' }), getDatedRows(true));
  // The data hold a single party, so the first entry is the one wanted; without any entry the
  // printed sum counts as 0.
  const balances = sumUpBalances(all).parties[0];
  const figures = partyFigures(ledger, { window });
  // A month without rows has no running balance, so the sum carried into it is taken. The day 32
  // sorts after every real day of the month and before the next month, so that carrying over to it
  // takes in the whole month.
  return {
    received: {
      ledger: sumOf(inMonth, moneyIn),
      manager: figures.paidAmount,
      report: report.paidSum,
      printed: balances?.paid ?? 0,
      assistant: receivedBetween(startDate, endDate)[0]?.sum ?? 0,
      byMethod: sumOf(paidByMethod(startDate, endDate, true), ({ sum }) => sum),
      payments: sumOf(
        paymentsOfParty(CHURCH, true).filter(({ date }) => date.startsWith(ym)),
        ({ sum }) => sum,
      ),
    },
    balanceAtEnd: {
      ledger: inMonth.at(-1)?._vendorRunningBalance ?? carryOver(ledger, startDate).rawUnpaid,
      carried: carryOver(ledger, `${ym}-32`).rawUnpaid,
      claim: claimOn(CHURCH, true, endDate).balance,
    },
  };
}

/**
 * Three questions about the present day: the balance, negative while an advance is held; what is
 * owed; and what is planned for later. The mail keeps unpaid and credit apart, so their difference
 * is compared with the balance.
 */
function toldToday() {
  const { balance, total, planned } = claimOn(CHURCH);
  const ledger = getDatedLedger(CHURCH, true);
  const figures = partyFigures(ledger, { window: { startDate: '', endDate: '', monthOnly: '' } });
  const mail = figuresOf({
    party: CHURCH,
    side: 'sales',
    period: periodOf(today().slice(0, 7)),
    unpaidOnly: false,
  });
  return {
    balance: [
      balance,
      figures.rawNetBalance,
      getVendorUnpaidSummary(CHURCH).balance,
      mail.unpaid - mail.credit,
    ],
    total: [total, figures.unpaidAmount, getClientDirectoryMap().get(CHURCH)?.totalUnpaid, mail.unpaid],
    planned: [planned, figures.planned],
  };
}

/**
 * Expects one sum under each key of the answer, so the diff names the reader that is wrong.
 */
const all = (place: object, sum: number) => Object.fromEntries(Object.keys(place).map((key) => [key, sum]));

// The clock walks from November to February, and on each day the readers must agree with the
// little book below. The clock has to be set before the entry is made, since that day dates the
// deposit.
test.each(Object.keys(WAYS))('a deposit that came the month before, %s', async (way) => {
  setDay(NOVEMBER);
  await WAYS[way]!();
  /** What was sold and received up to the day. */
  const book = [
    { date: NOVEMBER, received: 500_000 },
    { date: DECEMBER, billed: 2_000_000 },
    { date: '2027-01-05', received: 1_500_000 },
  ];
  // Up to and including the day: -500,000 on 30 November, 1,500,000 on 4 December, 0 from 5
  // January.
  const balanceOn = (day: string) =>
    sumOf(book, ({ date, billed = 0, received = 0 }) => (date <= day ? billed - received : 0));
  for (const day of ['2026-11-30', '2026-12-01', DECEMBER, '2026-12-31', '2027-01-05', '2027-02-01']) {
    setDay(day);
    // The rest is paid in the middle of the walk, to match the last line of the book. The job is
    // found by its amount, because a booked advance adds rows of its own.
    if (day === '2027-01-05') await toggleEventPaymentPaid(state.events.find(({ amount }) => amount)!.id);
    for (const ym of ['2026-11', '2026-12', '2027-01']) {
      // Months that haven't begun are left out.
      if (`${ym}-01` > day) continue;
      const { received, balanceAtEnd } = told(ym);
      const came = sumOf(book, (line) =>
        line.date.startsWith(ym) && line.date <= day ? (line.received ?? 0) : 0,
      );
      expect(received, `${ym} on ${day}`).toEqual(all(received, came));
      // The balance at month end is compared once the month is over: December's is passed over on
      // 4 December and checked on the 31st.
      if (lastDayOf(ym) <= day)
        expect(balanceAtEnd, `${ym} on ${day}`).toEqual(all(balanceAtEnd, balanceOn(lastDayOf(ym))));
    }
    const { balance, total, planned } = toldToday();
    const owed = balanceOn(day);
    // A set of equal answers has one member; a reader that differs adds a second.
    expect(new Set(balance), `balance on ${day}`).toEqual(new Set([owed]));
    // An advance is no debt: at a balance of -500,000 the sum owed is 0.
    expect(new Set(total), `owed on ${day}`).toEqual(new Set([Math.max(0, owed)]));
    // Before its day the job is planned with 2,000,000 - 500,000; from that day on it is part of
    // the balance.
    expect(new Set(planned), `planned on ${day}`).toEqual(new Set([day < DECEMBER ? 1_500_000 : 0]));
  }
});

test('"all paid" leaves a deposit with the planned work for which it came', async () => {
  setDay(NOVEMBER);
  await typeJob(`${CHURCH} 현수막 80만원`, NOVEMBER);
  await typeJob(`${CHURCH} 십자가간판 200만 계약금 50만 받음`, DECEMBER);
  setDay('2026-12-01');
  // The deposit doesn't lessen the 800,000 now due, but is already taken off the planned job.
  expect(claimOn(CHURCH)).toMatchObject({ total: 800_000, planned: 1_500_000 });
  await commitRows({ cal_events: settleParty(CHURCH, true) });
  // The 800,000 is settled, so what remains is the 500,000 held for December.
  expect(claimOn(CHURCH)).toMatchObject({ balance: -500_000, total: 0, planned: 1_500_000 });
  expect(paymentsOfParty(CHURCH, true).map(({ date, sum }) => [date, sum])).toEqual([
    ['2026-12-01', 800_000],
    [NOVEMBER, 500_000],
  ]);
});

// The job of 2,000,000 is paid in full and then raised to 3,000,000, which opens a rest of
// 1,000,000. The voucher pays 400,000 of it, and the two payments must stay separate instead of
// becoming one of 2,400,000.
test('what came in stays on its day when a voucher of the same day pays a part of the rest', async () => {
  setDay('2026-12-01');
  await typeJob(`${CHURCH} 십자가간판 200만`, '2026-12-01');
  const { id } = state.events[0]!;
  setDay(DECEMBER);
  await toggleEventPaymentPaid(id);
  openJob(id);
  eventDraft.set({ amount: 3_000_000 });
  await saveEventFromModal();
  const collection = aDocument('collection', 400_000, { party: CHURCH, date: DECEMBER });
  await commitRows({ cal_events: bookDocument(collection).rows });
  expect(paymentsOfParty(CHURCH, true).map(({ date, sum }) => [date, sum])).toEqual([
    [DECEMBER, 400_000],
    [DECEMBER, 2_000_000],
  ]);
});

// The rest is the same in both cases, but the message calls it outstanding for a job of the
// present day and planned for a later one.
test.each([
  [NOVEMBER, '남은 미수 1,800,000원'],
  [DECEMBER, '이후 예정 1,800,000원'],
])('card, notice, list and message of a job on %s name the same rest after an advance', async (day, left) => {
  setDay(NOVEMBER);
  await typeJob(`${CHURCH} 십자가간판 330만`, day);
  const { id } = state.events[0]!;
  // Looks the row up afresh at each call, as booking may have put a new one in its place. The
  // pattern takes what the notice says in brackets about the rest.
  const shown = () => {
    const event = findRow('cal_events', id)!;
    return [amountBadgeOf(event)!.text, eventNoticeText(event, true).match(/\((.*잔금.*)\)/)?.[1]];
  };
  const pay = (direction: 'prepaid_in' | 'collection', amount: number) =>
    commitRows({
      cal_events: bookDocument(aDocument(direction, amount, { party: CHURCH, date: NOVEMBER })).rows,
    });
  await pay('prepaid_in', 1_000_000);
  expect(shown()).toEqual(['🌓 선금 100만원 · 잔금 230만원', '선금 1,000,000원 받음 · 잔금 2,300,000원']);
  // Describes a voucher that isn't booked yet, so the message must work out 2,300,000 - 500,000 in
  // advance. The booking below then has to bring card and notice to the same 1,800,000.
  const message = describeVoucher({
    direction: 'collection',
    party: CHURCH,
    sum: 500_000,
    date: NOVEMBER,
  });
  expect(message).toContain(left);
  await pay('collection', 500_000);
  expect(shown()).toEqual(['🌓 선금 150만원 · 잔금 180만원', '선금 1,500,000원 받음 · 잔금 1,800,000원']);
});
