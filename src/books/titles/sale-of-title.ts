/** A job with a price is a sale, and is unpaid until somebody says otherwise. */

import { command } from '../../core/command';
import type { CalendarEvent, QuoteItem, VatMode } from '../../core/types';
import { hasFinancePermission } from '../../core/user/rights';
import { withVat } from '../../core/values/money';
import { type Amount, findAmounts } from '../../korean/money/amounts';
import { partNamedIn } from '../../korean/money/breakdowns';
import { isTooLong } from '../../korean/read-once';
import { asTyped } from '../../korean/spacing';
import { collapseSpaces } from '../../korean/text';
import { usualVatMode } from '../documents/carry-over';
import { DEFAULT_SPEC, getQuoteVatBreakdown, priceDocument, sumOfItems } from '../documents/totals';
import { moneyOfJob, withJobMoney } from '../jobs';
import { withNewParty } from '../party/rename';
import { resolveParty } from '../party/vendors';
import { fromTotal, toNumber, vatModeOf } from '../rules/amounts';
import {
  getLedgerData,
  hasOwnMoneyForm,
  isPricedAtZero,
  isPurchaseStatementEvent,
  withLedgerData,
} from '../rules/classify';
import { withoutCopyMark } from '../rules/ledger/details';
import { offerOf, onlyOfferTo } from './contracts';
import { withoutSum } from './named-sums';
import { isOfOpenJob } from './open-job';
import {
  type PricedTitle,
  parseScheduleSmartTitle,
  type SmartTitleParse,
  titleWithSpaces,
  withoutMoneyNotes,
  workInTitle,
} from './smart-title';
import { namesItsCost } from './spending';
import { knownClientIn, withoutClient } from './title-client';
import { atPrice, tidy, withoutProgress, withoutRemarks, workOr } from './title-items';

/** "간판 청구 300만원": that it is billed is said by the paper itself. */
const withoutBilling = (work: string) => work.replace(/(?:^|\s)(?:청구|발행)(?:[함했]\S*)?$/, '');

export const rowsOfTitle = ({ items }: PricedTitle): QuoteItem[] =>
  items.map(({ lineSupply, ...item }) => ({ ...item, name: withoutBilling(item.name) || item.name }));

/** What the title says, else what was chosen in the form, else how the client's prices are meant. */
const vatModeOfTitle = ({ vatHint }: PricedTitle, job: CalendarEvent) =>
  vatHint ||
  vatModeOf(getLedgerData(job)) ||
  usualVatMode(resolveParty(job.client_name ?? '').name, true, [job.title ?? '']);

/** The job with the client, the rows and the price that its title names. */
function withTitlePrice(event: CalendarEvent): CalendarEvent {
  const data = getLedgerData(event);
  const parse = parseScheduleSmartTitle(withoutCopyMark(event.title ?? ''), event.client_name ?? '');
  if (!parse.hasPrice || data.sourceRecord || data.isFollowOn || isPricedAtZero(event)) return event;
  const named = { ...event, client_name: parse.vendorName || event.client_name };
  if (!event.amount && isOfOpenJob(parse)) return withLedgerData(named, { isFollowOn: true });
  const items = data.items.length ? data.items : rowsOfTitle(parse);
  const vatMode = event.amount ? moneyOfJob(event).vatMode : vatModeOfTitle(parse, named);
  const total = getQuoteVatBreakdown(parse.rawSupplySum, vatMode).grandTotal;
  // The whole quote is billed once its work is done, unless the form has asked about its stages.
  const bill = { party: named.client_name ?? '', text: event.title ?? '', amount: total };
  if (!event.amount)
    return offerOf(bill) ? named : withJobMoney(withLedgerData(named, { items }), { total, vatMode });
  // Rows that come to another sum than the agreed one would be printed in its place.
  return total === event.amount ? withLedgerData(named, { items }) : named;
}

/** With a typed amount, the title still says whose job it is. */
function withTitleClient(event: CalendarEvent): CalendarEvent {
  if (!event.amount || event.client_name?.trim()) return event;
  const client = knownClientIn(event.title ?? '');
  return client ? { ...event, client_name: client } : event;
}

/** What the papers call the work, without its client and its price: another one may have been agreed on since. */
const wholeWork = (
  title: string | undefined,
  client: CalendarEvent['client_name'],
  ...sums: (number | null | undefined)[]
): string => asTyped(workOfAll(titleWithSpaces(title ?? ''), client, sums), title ?? '');

function workOfAll(
  title: string,
  client: CalendarEvent['client_name'],
  sums: readonly (number | null | undefined)[],
): string {
  const typed = collapseSpaces(withoutCopyMark(title));
  const all = workInTitle(typed);
  const own = tidy(withoutClient(all, client ?? ''));
  const unpriced = withoutSum(withoutMoneyNotes(own || all), sums.map(toNumber));
  const work = workOr(withoutRemarks(withoutProgress(tidy(unpriced))), '매출 내역');
  // "계약금 30%" says how the price is paid.
  const isBilled = ({ value, role, start, end }: Amount) =>
    (role === 'deposit' || role === 'balance') &&
    !typed.slice(start, end).includes('%') &&
    sums.some((sum) => sum === value || sum === withVat(value));
  const stage = findAmounts(typed).some(isBilled) ? partNamedIn(typed) : '';
  if (!stage || work.includes(stage)) return work;
  // "미소치과 계약금 660만 세금계산서 발행" names no work: that is the contract's.
  const named = own && withoutBilling(work);
  const contract = named ? undefined : onlyOfferTo(client ?? '');
  return [named || (contract && wholeWork(contract.title, client, contract.amount)), stage]
    .filter(Boolean)
    .join(' ');
}

/** A job without rows gets one, for all of its work; its amounts follow the job's. */
function withLumpSum(event: CalendarEvent): CalendarEvent {
  if (getLedgerData(event).items.length) return event;
  const name = wholeWork(event.title, event.client_name, event.amount);
  const line = { name, spec: DEFAULT_SPEC, qty: 1, note: '', total: 1 };
  return withLedgerData(event, { items: [line] });
}

/** The form as it was opened. */
interface Opened {
  title: string;
  client: string;
  amount?: number;
  vatMode?: VatMode;
  quoteItems?: readonly QuoteItem[];
}

const ROW_FIELDS = ['name', 'spec', 'qty', 'unitPrice', 'note'] as const;
export const sameRows = (rows: readonly QuoteItem[], others: readonly QuoteItem[]) =>
  rows.length === others.length &&
  rows.every((row, i) => ROW_FIELDS.every((field) => (row[field] ?? '') === (others[i]![field] ?? '')));

/** What a title with a price sells, at the amount that was agreed on. Nothing for several things at other prices. */
function rowsAt(
  parse: SmartTitleParse,
  amount: number,
  vatMode: VatMode = 'inclusive',
): QuoteItem[] | undefined {
  if (!parse.hasPrice || !amount) return undefined;
  const rows = rowsOfTitle(parse);
  if (getQuoteVatBreakdown(parse.rawSupplySum, vatMode).grandTotal === amount) return rows;
  const [row, other] = rows;
  if (!row || other) return undefined;
  const priced = atPrice(row, fromTotal(amount, vatMode)[vatMode === 'exclusive' ? 'supply' : 'total']);
  return [priced.qty === 1 ? { ...priced, total: amount } : priced];
}

/** The one row for all of the work, or those that the title priced. */
function areOfTitle(
  items: readonly QuoteItem[],
  { title, client, amount = 0, vatMode, quoteItems = [] }: Opened,
): boolean {
  const parse = parseScheduleSmartTitle(withoutCopyMark(title), client);
  if (
    parse.hasPrice &&
    [rowsOfTitle(parse), rowsAt(parse, amount, vatMode)].some((rows) => rows && sameRows(items, rows))
  )
    return true;
  const [row, other] = items;
  const isWhole = !amount || priceDocument({ items: quoteItems, vatMode }).grandTotal === amount;
  // A size was typed for a row of its own.
  const isLumpSum = row?.qty === 1 && !other && (row.spec || DEFAULT_SPEC) === DEFAULT_SPEC;
  return isLumpSum && isWhole && row.name === wholeWork(title, client, amount);
}

/** Rows that the title wrote follow it: "현수막 2장 6만원" has become "현수막 3장 9만원", and the paper lists three. */
export function withRenamedWork(record: CalendarEvent, opened: Opened): CalendarEvent {
  const event = withNewParty(record, opened.client.trim(), resolveParty(record.client_name ?? '').name);
  if (isTooLong(event.title)) return event;
  const { items } = getLedgerData(event);
  const work = wholeWork(event.title, event.client_name, opened.amount, event.amount);
  // "거실 도배·욕실" was copied for "작은방 도배" at its own price: the rows tell of what was done before.
  const isSameWork = work === wholeWork(opened.title, opened.client, opened.amount, event.amount);
  const isOfOtherJob =
    withoutCopyMark(opened.title) !== opened.title.trim() &&
    event.amount !== opened.amount &&
    !isSameWork &&
    sameRows(items, opened.quoteItems ?? []);
  if (!event.amount || hasOwnMoneyForm(event) || !(isOfOtherJob || areOfTitle(items, opened))) return event;
  // The paper leads from what each of several things costs to the amount that was agreed on.
  if (items.length > 1 && event.title === opened.title && event.client_name === opened.client) return event;
  const parse = parseScheduleSmartTitle(withoutCopyMark(event.title ?? ''), event.client_name ?? '');
  const { vatMode } = moneyOfJob(event);
  // "현수막, 하늘카페 옆" was given to another client, who needn't read of 하늘카페.
  const nameFor = (name: string) => withoutClient(name, opened.client) || name;
  const unitPrice = fromTotal(event.amount, vatMode)[vatMode === 'exclusive' ? 'supply' : 'total'];
  const lumpSum = { spec: DEFAULT_SPEC, qty: 1, unitPrice, note: items[0]?.note ?? '', total: event.amount };
  const named = rowsAt(parse, event.amount, vatMode);
  // With a remark behind it, a price may be a question again, and the same is sold.
  if (!named && isSameWork && event.amount === opened.amount) return event;
  const rows = named?.map((row) => ({ ...row, name: nameFor(row.name) })) ?? [
    { ...lumpSum, name: nameFor(work) },
  ];
  return sameRows(rows, items) ? event : withJobMoney(withLedgerData(event, { items: rows }), {});
}

/** A change of a stored job that was made outside its form: a new title names the work on its papers, too. */
export function withWorkOfTitle(job: CalendarEvent, stored: CalendarEvent): CalendarEvent {
  if (job.title === stored.title) return job;
  const { vatMode, total: amount } = moneyOfJob(stored);
  const quoteItems = getLedgerData(stored).items;
  const opened = { title: stored.title ?? '', client: stored.client_name ?? '' };
  return withRenamedWork(job, { ...opened, amount, vatMode, quoteItems });
}

/**
 * A job whose form showed no amount, though its title or its rows name one: it was deleted there, so it doesn't come back
 * when the job is opened again. Or the title is about the money for another job.
 */
export function withoutPriceOfTitle(job: CalendarEvent): CalendarEvent {
  const data = getLedgerData(job);
  const hasOtherMoney = isPurchaseStatementEvent(job) || hasOwnMoneyForm(job) || data.sourceRecord;
  if (!hasFinancePermission() || hasOtherMoney || data.isFollowOn) return job;
  // The title's sum is what the firm has spent, so that the work was no gift, which papers would name.
  const title = isTooLong(job.title) ? '' : withoutCopyMark(job.title);
  if (namesItsCost({ ...job, title })) return withLedgerData(job, { isMoneyElsewhere: true });
  const parse = parseScheduleSmartTitle(title, job.client_name ?? '');
  if (parse.hasPrice && isOfOpenJob(parse)) return withLedgerData(job, { isFollowOn: true });
  const isPriced = parse.hasPrice || sumOfItems(data.items, moneyOfJob(job).vatMode) > 0;
  return isPriced ? withJobMoney(withLedgerData(job, { totalAmount: 0 }), { total: 0 }) : job;
}

/** Returns the event as it is to be stored. Who may not see a price books none by the words of a title. */
export const applyAutoSalesLedgerAndStrictUnpaid = command(
  'applyAutoSalesLedgerAndStrictUnpaid',
  (record: CalendarEvent): CalendarEvent => {
    if (!hasFinancePermission() || record.is_deleted || isPurchaseStatementEvent(record)) return record;
    if (hasOwnMoneyForm(record) || toNumber(record.amount) < 0) return record;
    const event = withTitleClient(withTitlePrice(record));
    const { total, status } = moneyOfJob(event);
    return total ? withJobMoney(withLumpSum(event), { status }) : event;
  },
);
