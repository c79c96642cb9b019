/** What a backup changes in the data of this PC, and what of it a person should know: before a restore, after a merge. */

import { clientNameOf } from '../books/party/client-record';
import { isSettlementVoucher, ledgerSideOf } from '../books/rules/classify';
import { getStatementDetails } from '../books/rules/ledger/details';
import { withReceived } from '../books/rules/settlement/payment';
import { recordInvoicedSum } from '../core/data/rows';
import { takeMoneyApart } from '../core/sync/merge/combine';
import type { CalendarEvent, ClientRecord, Row, StoreLists } from '../core/types';
import { instant, now } from '../core/values/dates';
import { formatAmount } from '../core/values/money';
import { isSame, restoreRow } from './restore-rules';
import { isPostIt } from './whose';

type Lists = Partial<Pick<StoreLists, 'events' | 'clients' | 'memos'>>;

/** Rows that only the copy has, and those that were changed later there or here. */
function compare(present: readonly Row[] = [], copies: readonly Row[] = []) {
  const here = new Map(present.map((row) => [row.id, row]));
  const counts = { onlyThere: 0, laterThere: 0, laterHere: 0 };
  for (const copy of copies) {
    const own = here.get(copy.id);
    if (!own) counts.onlyThere += copy.is_deleted ? 0 : 1;
    else if (isSame(copy, own)) continue;
    else if (instant(copy.updated_at) > instant(own.updated_at)) counts.laterThere++;
    else counts.laterHere++;
  }
  return counts;
}

export function compareLists(present: Lists, copies: Lists) {
  const cards = new Map(present.clients?.map((client) => [clientNameOf(client), client.id]));
  // A second record of a party only adds to its card.
  const isOwnCard = (copy: ClientRecord) => (cards.get(clientNameOf(copy)) ?? copy.id) === copy.id;
  return {
    events: compare(present.events, copies.events),
    clients: compare(present.clients, copies.clients?.filter(isOwnCard)),
    postIts: compare(present.memos, copies.memos?.filter(isPostIt)),
  };
}
type Comparison = ReturnType<typeof compareLists>;

const countsOf = (events: number, clients: number, postIts: number) =>
  [
    events && `일정·전표 ${events}건`,
    clients && `거래처 ${clients}곳`,
    postIts && `포스트잇 ${postIts}장`,
  ].filter(Boolean);

const tellCounts = (
  { events, clients, postIts }: Comparison,
  counts: Readonly<Record<string, (of: Comparison['events']) => number>>,
): string =>
  Object.entries(counts)
    .flatMap(([label, countIn]) => {
      const counted = countsOf(countIn(events), countIn(clients), countIn(postIts));
      return counted.length ? `${label}: ${counted.join(', ')}` : [];
    })
    .join(' · ');

export function summaryOfMerge(before: Lists, copies: Lists): string {
  const counts = tellCounts(compareLists(before, copies), {
    '새로 들어옴': ({ onlyThere }) => onlyThere,
    '백업이 더 최근이라 바뀜': ({ laterThere }) => laterThere,
    '이 기기가 더 최근이라 그대로 둠': ({ laterHere }) => laterHere,
  });
  return counts
    ? `✅ 백업을 합쳤습니다. ${counts}`
    : '백업에 새로운 일정이나 거래처가 없습니다. 일정과 거래처는 그대로입니다.';
}

/** Empty when jobs, clients and post-its are as they were. */
export const summaryOfRestore = (before: Lists, copies: Lists): string =>
  tellCounts(compareLists(before, copies), {
    '새로 들어옴': ({ onlyThere }) => onlyThere,
    바뀜: ({ laterThere, laterHere }) => laterThere + laterHere,
  });

const receivedByHand = (event: CalendarEvent) =>
  Number(takeMoneyApart({ ...event })?.['money_received']) || 0;

/** The later version, the other one, and what was received by hand only in that. */
function versionsOf(own: CalendarEvent, copy: CalendarEvent) {
  const [kept, replaced] = instant(copy.updated_at) > instant(own.updated_at) ? [copy, own] : [own, copy];
  // The amount of a voucher is what was typed last.
  const isComparable = !isSettlementVoucher(kept) && !isSettlementVoucher(replaced);
  return { kept, replaced, missing: isComparable ? receivedByHand(replaced) - receivedByHand(kept) : 0 };
}

/** A payment that one PC has noted doesn't go because the other has changed something else later. */
export function withMoneyOfBoth(
  copies: readonly CalendarEvent[],
  present: readonly CalendarEvent[],
): CalendarEvent[] {
  const here = new Map(present.map((event) => [event.id, event]));
  return copies.map((copy) => {
    const own = here.get(copy.id);
    if (!own || own.is_deleted || copy.is_deleted) return copy;
    const { kept, replaced, missing } = versionsOf(own, copy);
    const side = ledgerSideOf(kept);
    if (!side || missing <= 0) return copy;
    const received = getStatementDetails(kept, side === 'sales').receivedAmount + missing;
    return { ...withReceived(kept, side === 'sales', received, replaced.paid_at), updated_at: now() };
  });
}

/** Whatever the books go back to, the invoice is written: without its mark the sale would be invoiced once more. */
export function withInvoicesOfHere(
  copies: readonly CalendarEvent[],
  present: readonly CalendarEvent[],
): CalendarEvent[] {
  const invoiced = new Map(
    present.flatMap((event) => (event.tax_invoice_status === 'issued' ? [[event.id, event]] : [])),
  );
  return copies.map((copy) => {
    const own = invoiced.get(copy.id);
    if (!own || copy.tax_invoice_status === 'issued') return copy;
    const marked = { ...copy, tax_invoice_status: 'issued' };
    return recordInvoicedSum(marked, own) ?? marked;
  });
}

const nameOf = ({ start_date, client_name, title }: CalendarEvent) =>
  `• ${start_date} ${client_name && !title.includes(client_name) ? `${client_name} ` : ''}${title}`;

/** The same work or payment, as two people enter it. */
const factsOf = (event: CalendarEvent) =>
  [event.start_date, event.client_name?.trim(), event.amount || '', event.expense_amount || ''].join('|') +
  `|${receivedByHand(event)}`;

const hasMoney = (event: CalendarEvent) =>
  Boolean(event.client_name && (event.amount || event.expense_amount || receivedByHand(event)));

const MOST_NAMED = 12;
/** A heading with its lines; nothing without any. */
export function section(heading: string, lines: readonly string[]): string[] {
  if (!lines.length) return [];
  const more = lines.length > MOST_NAMED ? [`… 외 ${lines.length - MOST_NAMED}건`] : [];
  return [[heading, ...lines.slice(0, MOST_NAMED), ...more].join('\n')];
}

/** What was changed here after the copy was made, with what a restore would make of it. */
function changedSince<T extends Row>(
  present: readonly T[] = [],
  copies: readonly T[] = [],
  lacksMedia = false,
) {
  const there = new Map(copies.map((copy) => [copy.id, copy]));
  return present.flatMap((own) => {
    const copy = there.get(own.id);
    if (!copy || own.is_deleted || instant(own.updated_at) <= instant(copy.updated_at)) return [];
    const restored = restoreRow(copy, own, lacksMedia);
    return isSame(restored, own) ? [] : [{ own, restored }];
  });
}

/** Jobs on which another sum was received after a change than before it. */
const changedPayments = (changes: readonly { from: CalendarEvent; to: CalendarEvent }[]) =>
  changes.flatMap(({ from, to }) => {
    const sums = [from, to].map((event) => formatAmount(event.is_deleted ? 0 : receivedByHand(event)));
    return sums[0] === sums[1] ? [] : `${nameOf(from)}: ${sums[0]}원 → ${sums[1]}원`;
  });

/** What a restore takes back besides the mistake that it is meant for: a colleague's work, and payments they noted. */
export function lossesOfRestore(present: Lists, copies: Lists, lacksMedia: boolean): string {
  const events = changedSince(present.events, copies.events, lacksMedia);
  const clients = changedSince(present.clients, copies.clients, lacksMedia);
  const postIts = changedSince(present.memos?.filter(isPostIt), copies.memos, lacksMedia);
  const counted = countsOf(events.length, clients.length, postIts.length);
  if (!counted.length) return '';
  const payments = changedPayments(events.map(({ own, restored }) => ({ from: own, to: restored })));
  return [
    `백업 뒤에 이 기기나 다른 기기에서 고친 ${counted.join(' · ')}도 옛 내용이 됩니다.`,
    ...section('그중 받거나 지급한 돈이 달라지는 것:', payments),
  ].join('\n');
}

/** Where money was noted after a restore that is taken back: that sum stays, and what had been received before may be missing in it. */
export function receivedSince(
  before: readonly CalendarEvent[],
  present: readonly CalendarEvent[],
  restored: object = {},
): string {
  const here = new Map(present.map((event) => [event.id, event]));
  const changes = before.flatMap((from) => {
    const to = from.id in restored && here.get(from.id);
    return to ? [{ from, to }] : [];
  });
  return section(
    '복원한 뒤에 입력한 금액은 그대로 두었습니다. 복원 전에 받거나 지급한 돈이 빠졌는지 확인해 주세요 (복원 전 → 지금):',
    changedPayments(changes),
  ).join('');
}

/** What only a person can decide: which PC is right about money, and whether both have entered the same work. */
export function doubtsOfMerge(
  before: readonly CalendarEvent[],
  copies: readonly CalendarEvent[],
  spellings: ReadonlyMap<string, string>,
  open: ReadonlyMap<string, string>,
): string {
  const live = (events: readonly CalendarEvent[]) => events.filter(({ is_deleted }) => !is_deleted);
  const here = new Map(live(before).map((event) => [event.id, event]));
  const there = new Set(copies.map(({ id }) => id));
  const onlyHere = new Set(
    live(before)
      .filter((event) => !there.has(event.id) && hasMoney(event))
      .map(factsOf),
  );
  const differentlyPaid: string[] = [];
  const doubles: string[] = [];
  for (const copy of live(copies)) {
    const own = here.get(copy.id);
    if (!own) {
      if (hasMoney(copy) && onlyHere.has(factsOf(copy))) doubles.push(nameOf(copy));
      continue;
    }
    const { kept, replaced, missing } = versionsOf(own, copy);
    const [less, more] = [kept, replaced].map((event) => formatAmount(receivedByHand(event)));
    if (missing > 0) differentlyPaid.push(`${nameOf(kept)}: ${more}원 (다른 쪽은 ${less}원)`);
  }
  const renamed = Array.from(spellings, ([there, here]) => `• ${there} → ${here}`);
  const alike = Array.from(open, ([there, here]) => `• ${there} / ${here}`);
  return [
    ...section('이름이 비슷해 따로 두었습니다. 같은 거래처면 [거래처/동선]에서 합쳐 주세요:', alike),
    ...section('같은 거래처로 보고 이 기기의 상호로 합쳤습니다:', renamed),
    ...section('수금·지급액이 서로 달라, 많은 쪽을 두었습니다:', differentlyPaid),
    ...section('날짜·거래처·금액이 같은 것이 양쪽에 따로 있습니다. 같은 일이면 하나를 지워 주세요:', doubles),
  ].join('\n\n');
}
