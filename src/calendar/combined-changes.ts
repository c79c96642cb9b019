import { renumberDoubles } from '../books/documents/numbers';
import { findClient } from '../books/party/master';
import { readable } from '../books/readable';
import { ledgerSideOf, partyOf } from '../books/rules/classify';
import { invoiceToCorrect } from '../books/rules/issued-papers';
import { computePartySignedBalance } from '../books/rules/ledger/ledgers';
import { isCounterSale, repeatsOf } from '../books/rules/repeats';
import {
  addedUp,
  countedOnce,
  mayBePaidTwice,
  type Overwritten,
  overwrittenIn,
  overwrittenOnCard,
  overwrittenOnPostit,
  paidByEach,
} from '../books/rules/settlement/overwritten';
import { paymentsLeft } from '../books/rules/settlement/payments-left';
import type { EnrichedStatement } from '../books/rules/types';
import { canViewEvent } from '../books/visibility';
import {
  changesCombined,
  cloudReloaded,
  rowsAccepted,
  rowsChanged,
  workspaceEntered,
} from '../core/app-events';
import { commitRows, findRow } from '../core/data/rows';
import { state } from '../core/state';
import { sameContent } from '../core/sync/merge/merge';
import { showToast } from '../core/toast';
import type { CalendarEvent, ClientRecord, Memo } from '../core/types';
import { hasFinancePermission } from '../core/user/rights';
import { instant } from '../core/values/dates';
import { followMoneyWarnings, type Kinds, warnOfMoney } from './money-warnings';

interface Combined {
  own: CalendarEvent;
  theirs: CalendarEvent;
  before: CalendarEvent;
  merged: CalendarEvent;
}

/** Devices come back online in a pocket, in a car, or behind other windows: the message waits until it has been read. */
function warn(text: string): void {
  const show = () => showToast(text, 'lasting');
  if (globalThis.document?.hidden) document.addEventListener('visibilitychange', show, { once: true });
  else show();
}

/** Changes are combined again when they are sent, if the cloud has changed meanwhile. */
const told = new Set<string>();
function tellOnce(id: string, text: string): void {
  if (told.has(id + text)) return;
  told.add(id + text);
  warn(text);
}

const tellValues = (overwritten: readonly Overwritten[]) =>
  overwritten
    .map(({ label, kept, lost }) => `${label} ${kept || '없음'} (다른 값: ${lost || '없음'})`)
    .join(', ');

/** Only one of two days, names or sums can hold. */
function tellOfLost(id: string, place: string, overwritten: readonly Overwritten[]): void {
  if (!overwritten.length) return;
  const text = `⚠️ ${place} 두 기기에서 다르게 입력했습니다. 저장된 값: ${tellValues(overwritten)}. 맞는 쪽을 확인해 주세요.`;
  tellOnce(id, text);
}

export function tellOfOverwritten({ own, theirs, before, merged }: Combined): void {
  const lost = overwrittenIn(own, theirs, before, merged);
  const hasMoney = lost.some(({ isMoney }) => isMoney);
  if (hasMoney) warnOfMoney({ kind: 'overwritten', id: merged.id, values: tellValues(lost) });
  if (!canViewEvent(merged) || (hasMoney && hasFinancePermission())) return;
  const rest = lost.filter(({ isMoney }) => !isMoney);
  tellOfLost(merged.id, `'${readable(merged).title}' 일정을`, rest);
}

/** For the forms of a client's card: as it was when the form was opened, and just before it was saved. */
export function tellOfOverwrittenCard(
  before: ClientRecord | undefined,
  theirs: ClientRecord | undefined,
): void {
  const merged = findClient(theirs?.client_name ?? '');
  if (!before || !theirs || merged?.id !== theirs.id) return;
  tellOfLost(
    merged.id,
    `[${merged.client_name}] 거래처를`,
    overwrittenOnCard(merged, theirs, before, merged),
  );
}

type Postit = Pick<Memo, 'id' | 'content'>;

/** As `tellOfOverwritten`, for a post-it. */
export const tellOfOverwrittenPostit = (own: Postit, theirs: Postit, before: Postit, merged: Postit) =>
  tellOfLost(
    merged.id,
    '포스트잇을',
    overwrittenOnPostit(own.content, theirs.content, before.content, merged.content),
  );

/** A visit of a series becomes an event of its own where it is moved: here and on the other device to different days. */
function tellOfMovedTwice({ own, theirs, merged }: Omit<Combined, 'before'>): void {
  if (instant(own.created_at) === instant(theirs.created_at) || merged.is_deleted) return;
  tellOfOverwritten({ own, theirs, before: { ...merged, start_date: '', end_date: '' }, merged });
}

/** What one has written into a job that the other has deleted is in the trash with it. */
function tellOfDeleted({ own, theirs, before, merged }: Combined): void {
  const who = own.is_deleted
    ? '이 기기에서 삭제한 일정을 다른 기기에서 수정했습니다'
    : '이 기기에서 수정한 일정이 다른 기기에서 삭제되었습니다';
  if (Boolean(own.is_deleted) === Boolean(theirs.is_deleted)) return;
  // A payment is saved again, as it was, with each job that it pays. The cloud writes times in another form.
  const kept = own.is_deleted ? theirs : own;
  if (sameContent(kept, { ...before, created_at: kept.created_at })) return;
  tellOnce(
    merged.id,
    `🗑️ '${readable(merged).title}': ${who}. 수정한 내용까지 휴지통에 있으니, 필요하면 그곳에서 복원해 주세요.`,
  );
}

/** What two people have noted as received for one event, and the event. */
interface PaidByBoth {
  id: string;
  sum: number;
}

/**
 * One payment that two people have noted looks like two: the client seems to have paid too much, or a part of another
 * job. Returns the clients who were named.
 */
function warnOfDoublePayments(paidByBoth: ReadonlyMap<string, PaidByBoth>): Set<string> {
  const named = [...paidByBoth].filter(
    ([client, { sum }]) => sum || computePartySignedBalance(client, true) < 0,
  );
  for (const [client, paid] of named) warnOfMoney({ kind: 'paidByBoth', client, ...paid });
  return new Set(named.map(([client]) => client));
}

/** An entry that reaches the cloud only after this time was made without a colleague's entries in sight. */
const LATE = 10_000;

const isLate = (id: string) => Date.now() - instant(findRow('cal_events', id)?.updated_at) > LATE;

/**
 * What two people have entered while they couldn't see each other's entries counts twice. Each event comes with whether
 * it is new: of one that was there before, only the payment is.
 */
function warnOfRepeated(entered: ReadonlyMap<string, boolean>, payersNamed: ReadonlySet<string>): void {
  const entries = Array.from(entered, ([id, isNew]) => {
    const event = findRow('cal_events', id);
    if (!event || event.is_deleted || isCounterSale(event)) return [];
    return [true, false].flatMap((isBill) => {
      const other = (!isBill || isNew) && repeatsOf(event, isBill).find((row) => !entered.has(row.id));
      if (!other || (!isBill && payersNamed.has(other.vendorName))) return [];
      return { id, otherId: other.id, isBill };
    });
  }).flat();
  if (entries.length) warnOfMoney({ kind: 'enteredTwice', entries });
}

/** Of two entries that are made within this time, neither person has seen the other's. */
const SAME_MOMENT = 3000;

/**
 * Whoever is online hears of a colleague's entry of the same moment as soon as it is here. Returns the clients whose payment
 * is named.
 */
function warnOfSameMoment(justEntered: ReadonlyMap<string, { at: number; isNew: boolean }>): string[] {
  return [...justEntered].flatMap(([id, { at, isNew }]) => {
    const event = findRow('cal_events', id);
    if (!event || event.is_deleted || isCounterSale(event)) return [];
    const since = instant(event.updated_at) - SAME_MOMENT;
    // On a slow line, the colleague's may be made some seconds later.
    const until = Math.max(at, instant(event.updated_at) + SAME_MOMENT);
    const isOfTheMoment = ({ id: otherId, rawEvent }: EnrichedStatement) => {
      const entered = instant(rawEvent.updated_at);
      return !justEntered.has(otherId) && !rawEvent._pendingSync && entered > since && entered < until;
    };
    return [true, false].flatMap((isBill) => {
      const other = (!isBill || isNew) && repeatsOf(event, isBill).find(isOfTheMoment);
      if (!other) return [];
      // Both devices find the same two.
      const [first, second] = [id, other.id].sort();
      warnOfMoney({ kind: 'enteredTwice', entries: [{ id: first!, otherId: second!, isBill }] });
      return isBill ? [] : other.vendorName;
    });
  });
}

/** Whoever changed the event some time after this device had sent its payment has that one in it, and noted none. */
const isBuiltOnOwn = ({ own, theirs }: Combined) =>
  own._sent?.some((sent) => instant(theirs.updated_at) - instant(sent.updated_at) > SAME_MOMENT) ?? false;

/** One has lowered the price, the other has noted the former one as paid: neither of them saw that it is too much. */
function surplusOfBoth({ own, theirs, before, merged }: Combined): number {
  const received = Math.max(...[own, theirs].map(({ paid_amount }) => Number(paid_amount) || 0));
  const wasSeen = [own, theirs, before].some(
    ({ amount, paid_amount }) => Number(paid_amount) > Number(amount),
  );
  return !wasSeen && received > Number(merged.amount) ? received : 0;
}

/** One has noted a payment while the other gave the job to another client. A renamed client keeps its money. */
function warnOfPaymentsLeft(formerClients: ReadonlyMap<string, string>): void {
  for (const [id, former] of formerClients) {
    const job = findRow('cal_events', id);
    if (job && findClient(former) && paymentsLeft(job, job.client_name ?? ''))
      warnOfMoney({ kind: 'paymentsLeft', id, former });
  }
}

/** What has been noticed since the cloud's rows were here. */
const nothingNoticed = () => ({
  paidByBoth: new Map<string, PaidByBoth>(),
  enteredApart: new Map<string, boolean>(),
  formerClients: new Map<string, string>(),
  paidTooMuch: new Map<string, Kinds['surplus']>(),
  invoicedBefore: new Set<string>(),
  payersNamed: new Set<string>(),
});

/** Whoever comes back online hears what doesn't fit a colleague's work, and can ask them. */
export function tellOfCombinedChanges(): void {
  let noticed = nothingNoticed();
  const justEntered = new Map<string, { at: number; isNew: boolean }>();
  const compareJustEntered = () => {
    for (const [id, { at }] of justEntered) if (Date.now() - at > LATE) justEntered.delete(id);
    for (const party of warnOfSameMoment(justEntered)) noticed.payersNamed.add(party);
  };
  changesCombined.on(({ table, own, theirs, merged }) => {
    if (!own._base) {
      if (table === 'cal_events') tellOfMovedTwice({ own, theirs, merged } as Omit<Combined, 'before'>);
      return;
    }
    if (table === 'cal_clients') {
      const versions = [own, theirs, own._base, merged] as ClientRecord[];
      const [, , , card] = versions;
      const lost = overwrittenOnCard(...(versions as Parameters<typeof overwrittenOnCard>));
      return tellOfLost(merged.id, `[${card!.client_name}] 거래처를`, lost);
    }
    // Other rows of the table are messages and settings.
    if (table === 'cal_memos' && ['work', 'personal'].includes((merged as Memo).scope))
      return tellOfOverwrittenPostit(own as Memo, theirs as Memo, own._base as Memo, merged as Memo);
    if (table !== 'cal_events') return;
    const event = merged as CalendarEvent;
    const versions = { own, theirs, before: own._base, merged } as Combined;
    if (event.is_deleted) {
      if (canViewEvent({ ...event, is_deleted: false })) tellOfDeleted(versions);
      return;
    }
    tellOfOverwritten(versions);
    const { id } = event;
    const received = addedUp(versions.own, versions.theirs, versions.before, event);
    if (received) warnOfMoney({ kind: 'addedUp', id, received });
    const once = countedOnce(versions.own, versions.theirs, versions.before, event);
    if (once && !isBuiltOnOwn(versions)) warnOfMoney({ kind: 'countedOnce', id, ...once });
    const former = versions.before.client_name?.trim();
    if (former && former !== event.client_name?.trim()) noticed.formerClients.set(id, former);
    if (ledgerSideOf(event) !== 'sales') return;
    if (invoiceToCorrect(event) && ![versions.own, versions.theirs].some(invoiceToCorrect))
      noticed.invoicedBefore.add(id);
    const tooMuch = surplusOfBoth(versions);
    if (tooMuch)
      noticed.paidTooMuch.set(id, { id, amountBefore: Number(versions.before.amount), received: tooMuch });
    const sum = paidByEach(versions.own, versions.theirs, versions.before, event);
    if (sum || mayBePaidTwice(versions.own, versions.theirs, versions.before))
      noticed.paidByBoth.set(partyOf(event, true), { id, sum });
  });
  rowsAccepted.on(({ table, ids, added }) => {
    if (table !== 'cal_events') return;
    for (const id of ids)
      if (isLate(id)) noticed.enteredApart.set(id, noticed.enteredApart.get(id) || added.includes(id));
      else justEntered.set(id, { at: Date.now(), isNew: added.includes(id) });
    compareJustEntered();
  });
  rowsChanged.on(({ table, source }) => {
    if (table === 'cal_events' && source === 'remote' && justEntered.size) compareJustEntered();
  });
  const forget = () => {
    noticed = nothingNoticed();
  };
  // Only then the others' entries are here, too.
  cloudReloaded.on(() => {
    const { paidByBoth, enteredApart, formerClients, paidTooMuch, invoicedBefore, payersNamed } = noticed;
    // A viewer who has the PC now may change nothing that all share.
    if (state.currentUser?.role !== 'viewer')
      void commitRows({ cal_events: renumberDoubles(enteredApart.keys()) });
    warnOfPaymentsLeft(formerClients);
    for (const surplus of paidTooMuch.values()) warnOfMoney({ kind: 'surplus', ...surplus });
    for (const id of invoicedBefore) warnOfMoney({ kind: 'invoiced', id });
    for (const party of payersNamed) paidByBoth.delete(party);
    warnOfRepeated(enteredApart, warnOfDoublePayments(paidByBoth));
    forget();
  });
  workspaceEntered.on(forget);
  followMoneyWarnings();
}
