/** What the settlement dashboard lists and adds up. */

import { type LikelyDouble, likelyDoubles } from '../../books/double-costs';
import { keepShowing } from '../../books/party/rename';
import { sumOf, toNumber, vatModeOf } from '../../books/rules/amounts';
import { isGiroBillEvent, isSavedQuoteVaultEvent } from '../../books/rules/classify';
import { costsCountedTwice, type Scope } from '../../books/rules/job-costs';
import { closingsIn, moneyIn, sumOfClosings } from '../../books/rules/ledger/details';
import {
  collectedAmount,
  type EventLedgerNums,
  getEventLedgerNums,
  openEvents,
  stillToCome,
} from '../../books/rules/ledger/event-figures';
import { type ListPeriod, listPeriodTest, namesOfShownPeriods } from '../../books/rules/ledger/filters';
import { getDatedLedger, getDatedLedgers, type Ledger } from '../../books/rules/ledger/ledgers';
import { boughtForClient } from '../../books/site-costs';
import { shownMonth } from '../../calendar/views';
import { command } from '../../core/command';
import { derived } from '../../core/data/derived';
import { eventsBy, eventsWhere, perInputs } from '../../core/data/event-views';
import { getEventQuoteData } from '../../core/data/quote-data';
import { observable } from '../../core/observable';
import { state } from '../../core/state';
import type { CalendarEvent } from '../../core/types';
import { holds } from '../../core/user/desk';
import { financeCommands } from '../../core/user/rights';
import { formatDateYMD, today } from '../../core/values/dates';
import { compareNames, holdsWords, hyphenatedPhone } from '../../core/values/text';
import { shownMethod } from '../../korean/money/payment-methods';
import { clientOf, newestFirst } from '../combined-document';

export const SETTLEMENT_MODAL = 'settlement-modal';
export const SETTLEMENT_PURPOSE = '매출·미수금 통합 정산소 열람';
export const settlementCommand = financeCommands(SETTLEMENT_PURPOSE);

export const periods = (): { value: ListPeriod; label: string }[] => [
  { value: 'current_month', label: '📅 현재 선택 월만' },
  { value: 'recent_3m', label: '🗓️ 최근 3개월' },
  { value: 'current_year', label: `📆 ${namesOfShownPeriods(state).year}` },
  { value: 'all', label: '🌐 전체 기간 누적' },
];

export const STATUS_FILTERS: {
  value: string;
  label: string;
  keeps: (nums: EventLedgerNums, event: CalendarEvent) => boolean;
}[] = [
  { value: 'all', label: '전체 장부 내역 보기', keeps: () => true },
  {
    value: 'unpaid_or_billed',
    label: '🚨 받을 돈 (미수금·잔금 남음)',
    keeps: (_nums, event) => openEvents([event]).length > 0,
  },
  { value: 'partial', label: '🌓 부분입금 (선금만 받은 건)', keeps: ({ status }) => status === 'partial' },
  {
    value: 'tax_unissued',
    label: '⏳ 세금계산서 미발행 건',
    keeps: ({ taxStatus }) => taxStatus === 'unissued',
  },
  { value: 'paid', label: '✅ 정산완료 (완납) 건', keeps: ({ status }) => status === 'paid' },
  { value: 'expense', label: '💸 지출 / 외주·원가 내역', keeps: ({ expense }) => expense !== 0 },
];

export const INITIAL_FILTERS = {
  period: 'current_month' as ListPeriod,
  status: 'all',
  client: 'all',
  search: '',
};

export const settlementFilters = observable(INITIAL_FILTERS);
holds([settlementFilters.keep]);
keepShowing(settlementFilters, 'client');

const eventsOfClient = eventsBy((event) =>
  event.is_deleted || isGiroBillEvent(event) || isSavedQuoteVaultEvent(event)
    ? undefined
    : clientOf(event) || undefined,
);

const sortedNames = perInputs<'', readonly string[]>();

export const listedClients = derived([eventsOfClient.all], () => {
  const names = [...eventsOfClient.all().keys()];
  // A change seldom brings a new client, and sorting them takes longer than all the rest.
  return sortedNames('', names, () => names.toSorted(compareNames));
});

/** Empty for all clients, also when the chosen one has no events any more. */
export function chosenClient(): string {
  const { client } = settlementFilters.get();
  return listedClients().includes(client) ? client : '';
}

/** An event's figures, such that a column of them adds up: a voucher has collected only its unspent credit. */
export function rowFigures(event: CalendarEvent, nums = getEventLedgerNums(event)): EventLedgerNums {
  return { ...nums, collected: collectedAmount(event, nums) };
}

/** What was sold, less returns, is open today, or `planned`: still to come for work of later days. */
const TALLIED = ['revenue', 'remaining', 'planned', 'expense'] as const;
interface Tally {
  sum: number;
  count: number;
}
type Tallies = Record<(typeof TALLIED)[number], Tally>;

const talliesBy = (read: (key: (typeof TALLIED)[number]) => Tally) =>
  Object.fromEntries(TALLIED.map((key) => [key, read(key)])) as Tallies;

/** What is open of each: together less by the clients' unspent credit. */
export const openAmounts = (events: readonly CalendarEvent[]) =>
  new Map(openEvents(events).map(({ event, unpaid }) => [event, unpaid]));

/** The sums, and the counts of the amounts above 0. */
export function tallyOf(events: readonly CalendarEvent[]): Tallies {
  const tallies = talliesBy(() => ({ sum: 0, count: 0 }));
  const open = openAmounts(events);
  for (const event of events) {
    const nums = getEventLedgerNums(event);
    const add = (key: keyof Tallies, amount: number) => {
      tallies[key].sum += amount;
      if (amount > 0) tallies[key].count++;
    };
    add('revenue', nums.revenue);
    add('remaining', open.get(event) ?? 0);
    add('planned', stillToCome(event));
    add('expense', nums.expense);
  }
  return tallies;
}

/** A first payment has a day too. */
export function isPaidUp(event: CalendarEvent): boolean {
  const { status, expense } = getEventLedgerNums(event);
  return status === 'paid' || (status === 'expense' && toNumber(event.paid_amount) >= expense);
}

/** Older rows set `vat_included` for any VAT at all, so it counts only where no mode is stored. */
export function isVatOnTop(event: CalendarEvent): boolean {
  const vatMode = vatModeOf(getEventQuoteData(event));
  return vatMode ? vatMode === 'exclusive' : Boolean(event.vat_included);
}

/** Newest first. */
export const ledgerEvents = eventsWhere((event) => getEventLedgerNums(event).hasLedger, {
  compare: newestFirst,
});

/** By client, or an empty text, so that a change adds up one client's events anew. */
const ledgerOfClient = eventsBy((event) =>
  getEventLedgerNums(event).hasLedger ? clientOf(event) : undefined,
);
const knownTallies = perInputs<string, Tallies>();

function tallyOfAll(): Tallies {
  const day = today();
  const tallies = Array.from(ledgerOfClient.all(), ([client, events]) =>
    knownTallies(client, [events, day], () => tallyOf(events)),
  );
  return talliesBy((key) => ({
    sum: sumOf(tallies, (tally) => tally[key].sum),
    count: sumOf(tallies, (tally) => tally[key].count),
  }));
}

interface PeriodTally extends Tallies, Receipts {
  /** Costs of jobs that are purchases too. The expenses hold them once. */
  costsTwice: number;
}

/** `client`: what was bought for it is its cost, and stands with the supplier in the list of all. */
function tallyOfPeriod(tally: Tallies, receipts: Receipts, scope: Scope, client: string): PeriodTally {
  const costsTwice = costsCountedTwice(scope);
  const bought = client ? boughtForClient(client, scope.isInPeriod) : 0;
  const { expense } = tally;
  return {
    ...tally,
    ...receipts,
    expense: { ...expense, sum: expense.sum + bought - costsTwice },
    costsTwice,
  };
}

type Receipts = Record<'collected' | 'closed', Tally>;
const knownReceipts = perInputs<string, Receipts>();

const tallyOfRows = (rows: Ledger, read: (row: Ledger[number]) => number) => {
  const sums = rows.map(read);
  return { sum: sumOf(sums, Number), count: sums.filter((sum) => sum > 0).length };
};

/** What came in on the period's days, or was closed without money, as the ledger has it: also for work of other months. */
function receiptsIn(holds: (day: string) => boolean, key: string, client: string): Receipts {
  const ledgers = client ? [[client, getDatedLedger(client, true)] as const] : getDatedLedgers(true);
  const receipts = Array.from(ledgers, ([party, ledger]) =>
    knownReceipts(party, [ledger, key], () => {
      const rows = ledger.filter(({ date, voucherType }) => holds(date) && voucherType !== 'opening_balance');
      return {
        collected: tallyOfRows(rows, moneyIn),
        closed: tallyOfRows(rows, (row) => sumOfClosings(closingsIn([row]))),
      };
    }),
  );
  const addUp = (key: keyof Receipts) => ({
    sum: sumOf(receipts, (each) => each[key].sum),
    count: sumOf(receipts, (each) => each[key].count),
  });
  return { collected: addUp('collected'), closed: addUp('closed') };
}

/** Status and search don't narrow these, so the figures stay while the table is filtered. */
const inPeriod = derived(
  [ledgerEvents],
  () => {
    const from = formatDateYMD(new Date(state.currentYear, state.currentMonth - 2));
    const { period } = settlementFilters.get();
    const client = chosenClient();
    const holds = listPeriodTest(period, state, from);
    const scope: Scope = {
      isInPeriod: ({ start_date }) => holds(start_date ?? ''),
      isIncluded: (event) => !client || clientOf(event) === client,
    };
    const receipts = receiptsIn(holds, period + shownMonth(), client);
    if (period === 'all' && !client)
      return { events: ledgerEvents(), tally: tallyOfPeriod(tallyOfAll(), receipts, scope, client), scope };
    const events = ledgerEvents().filter((event) => scope.isInPeriod(event) && scope.isIncluded!(event));
    return { events, tally: tallyOfPeriod(tallyOf(events), receipts, scope, client), scope };
  },
  () => [settlementFilters.get().period, shownMonth(), chosenClient(), today()].join(),
);

export const periodTally = () => inPeriod().tally;

/** Typed costs that may be purchases too. The expenses hold them twice until the user has answered. */
export const likelyDoublesInPeriod = derived([inPeriod], (): readonly LikelyDouble[] =>
  likelyDoubles(inPeriod().scope),
);

const searchTextOf = (event: CalendarEvent) =>
  [event.client_name, event.title, event.description, event.contact_phone, shownMethod(event.payment_method)]
    .join(' ')
    .toLowerCase();

export const getFilteredSettlementEvents = command('getFilteredSettlementEvents', () => {
  const { period, status, search } = settlementFilters.get();
  const { keeps } = STATUS_FILTERS.find(({ value }) => value === status)!;
  const query = search.trim().toLowerCase();
  const phone = hyphenatedPhone(query);
  const isFound = (text: string) => holdsWords(text, query) || (phone !== '' && text.includes(phone));
  const { events } = inPeriod();
  const isFiltered = query !== '' || status !== 'all';
  const isListed = (event: CalendarEvent) =>
    (!query || isFound(searchTextOf(event))) && keeps(getEventLedgerNums(event), event);
  return {
    periodEvents: events,
    filteredRows: isFiltered ? events.filter(isListed) : events,
    curYear: state.currentYear,
    curMonthNum: state.currentMonth + 1,
    periodFilter: period,
  };
});
