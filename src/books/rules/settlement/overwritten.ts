/** What two people have entered differently into one event or client card, neither of them seeing the other's. */

import { getEventQuoteData } from '../../../core/data/quote-data';
import type { CalendarEvent, ClientRecord } from '../../../core/types';
import { formatWon } from '../../../core/values/money';
import { type ClientProfile, readClient } from '../../party/client-record';
import { readMemoTags, type TaggedSettings, withoutMemoTags } from '../../party/memo-tags';
import { toWon } from '../amounts';
import { isBookEntry, isPurchaseStatementEvent } from '../classify';
import { getStatementDetails, isPayable, paidByVouchers } from '../ledger/details';

export interface Overwritten {
  label: string;
  kept: string;
  lost: string;
  isMoney: boolean;
}

/** Its days and times hold or go together. */
function scheduleOf({ start_date, end_date, start_time, end_time, all_day }: CalendarEvent): string {
  const until = [end_date !== start_date && end_date, !all_day && end_time].filter(Boolean).join(' ');
  const from = [start_date, !all_day && start_time].filter(Boolean).join(' ');
  return until ? `${from} ~ ${until}` : from;
}

const MONEY = new Set(['금액', '받은 금액', '지출', '품목', '견적 메모']);

function receivedByHand(event: CalendarEvent): number {
  const row = getStatementDetails(event, !isPurchaseStatementEvent(event));
  return row.receivedAmount - paidByVouchers(event);
}

function entriesOf(event: CalendarEvent): Record<string, string> {
  const buys = isPurchaseStatementEvent(event);
  const row = getStatementDetails(event, !buys);
  return {
    // That of a voucher follows from its sum and party.
    제목: isBookEntry(event) ? '' : event.title,
    날짜: scheduleOf(event),
    거래처: event.client_name ?? '',
    주소: event.location ?? '',
    연락처: event.contact_phone ?? '',
    적요: row.projectMemo ?? '',
    '결제 예정일': row.dueDate ?? '',
    금액: formatWon(row.totalAmount),
    '받은 금액': formatWon(receivedByHand(event)),
    지출: formatWon(buys ? 0 : toWon(event.expense_amount)),
  };
}

/** Each field of a client's card, by the name that users know. Nobody is told of those without one. */
const CARD_LABELS: Record<Exclude<keyof (ClientProfile & TaggedSettings), 'memo'>, string> = {
  phone: '연락처',
  manager: '담당자',
  location: '주소',
  email: '이메일',
  bizNumber: '사업자번호',
  bizType: '업태/종목',
  workFolder: '작업 폴더',
  bankAccount: '계좌',
  ceo: '대표자',
  bizItem: '종목',
  mobile: '핸드폰',
  fax: '팩스',
  ...{ name: '', grade: '', code: '', bookName: '', role: '', category: '', spellings: '', ofSite: '' },
  ...{ vatCalc: '', tradeMethod: '', ledgerBook: '', balanceReport: '' },
};

function detailsOf(record: ClientRecord): Record<string, string> {
  const { memo, ...profile } = readClient(record);
  const card = { ...profile, ...readMemoTags(memo) };
  const told = (Object.keys(CARD_LABELS) as (keyof typeof CARD_LABELS)[]).filter(
    (field) => CARD_LABELS[field],
  );
  return {
    ...Object.fromEntries(told.map((field) => [CARD_LABELS[field], card[field] ?? ''])),
    메모: withoutMemoTags(memo),
  };
}

/** The versions of one row: this device's, the other one, the one that both were made from, and what became of them. */
type Versions<T> = readonly [own: T, theirs: T, before: T, merged: T];

function lostAmong(versions: Versions<Record<string, string>>): Overwritten[] {
  const [mine, other, base, result] = versions;
  return Object.entries(result).flatMap(([label, kept]) => {
    const [a, b] = [mine[label]!, other[label]!];
    const isConflict = a !== b && a !== base[label] && b !== base[label];
    // A sum of both has lost nothing.
    if (!isConflict || (kept !== a && kept !== b)) return [];
    return { label, kept, lost: kept === a ? b : a, isMoney: MONEY.has(label) };
  });
}

const linesIn = (text: string | null | undefined) => (text ?? '').split('\n').map((line) => line.trim());

/** What is written line by line, or in the rows of a quote. A new title has written its own row. */
function linesOf(event: CalendarEvent, { title }: CalendarEvent): Record<string, readonly string[]> {
  const { items, memo } = getEventQuoteData(event);
  const rows = items.filter(({ name }) => event.title === title || !event.title?.includes(name));
  return {
    메모: linesIn(event.description),
    품목: rows.flatMap(({ name, qty, spec = '', note = '' }) => [`${name} ×${qty || 1}`, spec, note]),
    '견적 메모': linesIn(memo),
  };
}

/** Both may have added lines, which are all kept; of one that both have rewritten, only one is. */
function lostLines([mine, other, base, result]: Versions<Record<string, readonly string[]>>): Overwritten[] {
  return Object.entries(result).flatMap(([label, kept]) => {
    const newIn = (lines: readonly string[]) => lines.filter((line) => line && !base[label]!.includes(line));
    const [own, theirs] = [newIn(mine[label]!), newIn(other[label]!)];
    const lost = [...own, ...theirs].filter((line) => !kept.includes(line));
    if (!lost.length) return [];
    return { label, kept: newIn(kept).join(' / '), lost: lost.join(' / '), isMoney: MONEY.has(label) };
  });
}

export const overwrittenIn = (...versions: Versions<CalendarEvent>) => {
  const [own, theirs, before, merged] = versions;
  const lines = (event: CalendarEvent) => linesOf(event, before);
  return [
    ...lostAmong([entriesOf(own), entriesOf(theirs), entriesOf(before), entriesOf(merged)]),
    ...lostLines([lines(own), lines(theirs), lines(before), lines(merged)]),
  ];
};

export const overwrittenOnCard = (...[own, theirs, before, merged]: Versions<ClientRecord>) =>
  lostAmong([detailsOf(own), detailsOf(theirs), detailsOf(before), detailsOf(merged)]);

export const overwrittenOnPostit = (...[own, theirs, before, merged]: Versions<string | undefined>) =>
  lostLines([
    { 내용: linesIn(own) },
    { 내용: linesIn(theirs) },
    { 내용: linesIn(before) },
    { 내용: linesIn(merged) },
  ]);

/** Whether both have booked money for the event, together more than it costs: perhaps one payment, noted twice. */
export function mayBePaidTwice(own: CalendarEvent, theirs: CalendarEvent, before: CalendarEvent): boolean {
  const [mine, other, base] = [own, theirs, before].map((event) => getStatementDetails(event, true));
  const [first, second] = [mine!, other!].map((row) => row.receivedAmount - base!.receivedAmount);
  return first! > 0 && second! > 0 && base!.receivedAmount + first! + second! > mine!.totalAmount;
}

/** The sum that each of them has booked for the event: easily one payment, noted twice. 0 when there is none. */
export function paidByEach(...versions: Versions<CalendarEvent>): number {
  const [mine, other, base, result] = versions.map(
    (event) => getStatementDetails(event, true).receivedAmount,
  );
  const sum = mine! - base!;
  return sum > 0 && other! - base! === sum && result! - base! === 2 * sum ? sum : 0;
}

/** What came in for the event in all, where each of them has noted another payment by hand and all of them count. */
export function addedUp(...versions: Versions<CalendarEvent>): number {
  const [mine, other, base, result] = versions.map(receivedByHand);
  const isSum = Math.min(mine!, other!) > base! && result! > Math.max(mine!, other!);
  return isSum ? getStatementDetails(versions[3], !isPurchaseStatementEvent(versions[3])).receivedAmount : 0;
}

/**
 * The sum that each of them has noted by hand and that counts once, although the event has room for two such payments, and
 * what came in for it in all.
 */
export function countedOnce(
  ...versions: Versions<CalendarEvent>
): { sum: number; received: number } | undefined {
  const [mine, other, base, result] = versions.map(receivedByHand);
  const row = getStatementDetails(versions[3], !isPurchaseStatementEvent(versions[3]));
  const { receivedAmount: received, totalAmount } = row;
  const sum = mine! - base!;
  const isAlike = sum > 0 && other === mine && result === mine;
  return isAlike && isPayable(row) && received + sum <= totalAmount ? { sum, received } : undefined;
}
