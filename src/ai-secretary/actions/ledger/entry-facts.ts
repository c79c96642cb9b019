/** What is told of an entry before it is booked, and what makes it doubtful. */

import { isAdvance, isSalesDirection, isSettlement } from '../../../books/documents/directions';
import { findPaidBill } from '../../../books/documents/giro-bill';
import { getClientDirectoryMap, isOnlySupplier } from '../../../books/party/directory';
import { findClient, ownVatMode } from '../../../books/party/master';
import { isNoParty, resolveParty } from '../../../books/party/vendors';
import { bookForMethod } from '../../../books/rules/books';
import { debtorsFor } from '../../../books/rules/claims/debtors';
import { claimOn, computePartyCurrentUnpaid, isOnOtherSideOnly } from '../../../books/rules/ledger/ledgers';
import { sameBillElsewhere } from '../../../books/rules/repeats';
import { formatWon } from '../../../core/values/money';
import { DEFAULT_ITEMS } from '../../language/ledger/kinds';
import { dayInBooks, totalOf } from '../../money/booking';
import { getKnownVendorList } from '../../money/parties';
import { bold, card } from '../../parts';
import type { AiLedgerSpec, EntryType, ScreenKey, Span } from '../../types';

interface Kind {
  badge: string;
  balance: string;
  screen: ScreenKey;
}

export const KINDS: Record<EntryType, Kind> = {
  sales: { badge: '📒 출고·매출', balance: '미수잔액', screen: 'sales' },
  purchase: { badge: '📦 입고·매입', balance: '미지급잔액', screen: 'purchase' },
  collection: { badge: '💵 수금·입금', balance: '미수잔액', screen: 'sales' },
  payment: { badge: '💸 지급·출금', balance: '미지급잔액', screen: 'purchase' },
  prepaid_in: { badge: '💰 선입·선수금', balance: '잔액', screen: 'sales' },
  prepaid_out: { badge: '💸 선지급·선급금', balance: '잔액', screen: 'purchase' },
};

export const itemText = ({ itemName, qty, spec }: AiLedgerSpec) =>
  `${itemName}${qty > 1 ? ` (${qty}${spec === '명' ? spec : 'EA'})` : ''}`;

export function paymentWord({ entryType, paymentStatus, paid }: AiLedgerSpec): string {
  if (isAdvance(entryType)) return '향후 자동차감';
  if (isSettlement(entryType)) return '정산완료';
  if (paymentStatus !== 'unpaid') return '완납';
  if (paid) return `${formatWon(paid)} 지급`;
  return entryType === 'sales' ? '미수(외상)' : '미지급(외상)';
}

/** The client's deals tell that VAT comes on top: nobody has set it, and nobody has said it now. */
const raisesSumUnasked = (entry: AiLedgerSpec) =>
  entry.vatMode === 'auto' &&
  totalOf(entry) !== entry.amount &&
  !ownVatMode(resolveParty(entry.vendorName).name);

/**
 * Somebody whom the books don't know, what stands there already, more money than was said or is open, or a sale to
 * somebody who only ever sold to us: one word or digit may be wrong.
 */
export function isUnusual(entry: AiLedgerSpec): boolean {
  const { entryType, vendorName, amount } = entry;
  if (!getKnownVendorList().includes(vendorName) || dayInBooks(entry) || billOf(entry)) return true;
  const isSales = isSalesDirection(entryType);
  if (isAdvance(entryType)) return false;
  if (isSettlement(entryType)) return amount > computePartyCurrentUnpaid(vendorName, isSales);
  return (
    raisesSumUnasked(entry) || (isSales ? isOnlySupplier(vendorName) : isOnOtherSideOnly(vendorName, false))
  );
}

/** 자동차보험 834,000원 납부했어: the bill that waits for just this sum is paid in its own place. */
export const billOf = ({ entryType, vendorName, itemName, amount, paymentStatus }: AiLedgerSpec) =>
  entryType === 'purchase' && paymentStatus === 'paid'
    ? findPaidBill(
        amount,
        ({ issuerName, projectMemo }) => issuerName === vendorName || projectMemo.includes(itemName),
      )
    : undefined;

/** A bank names who has paid, which is no new client but the person behind one or two. */
function clientsOf(person: string): string[] {
  const directory = getClientDirectoryMap();
  if (directory.has(person)) return [];
  return [...directory.values()].filter((entry) => entry.manager === person).map(({ name }) => name);
}

/** A payment under a name that the books don't know: who owes just this sum. */
const othersWhoOwe = ({ entryType, vendorName, amount }: AiLedgerSpec): string[] =>
  !isSettlement(entryType) || isAdvance(entryType) || resolveParty(vendorName).exists
    ? []
    : debtorsFor(amount, isSalesDirection(entryType))
        .filter(({ isExact }) => isExact)
        .map(({ party }) => party);

/** Somebody on the list of clients, or who has paid at the counter and needs no name. */
const isCertainParty = ({ vendorName, entryType, paymentStatus }: AiLedgerSpec) =>
  isNoParty(vendorName)
    ? entryType === 'sales' && paymentStatus === 'paid'
    : findClient(resolveParty(vendorName).name) !== undefined;

/** The same sum under another name, some days before or after: a name on a picture is easily misread. */
const sameElsewhere = (entry: AiLedgerSpec) =>
  isSettlement(entry.entryType) || entry.editedId || isCertainParty(entry)
    ? undefined
    : sameBillElsewhere(entry.vendorName, isSalesDirection(entry.entryType), {
        date: entry.date,
        sum: totalOf(entry),
      });

/** In an owner's words, so that what was read the wrong way round is seen at a glance. */
export function whoseMoney({ entryType, paymentStatus }: AiLedgerSpec): Span {
  const isOpen = !isSettlement(entryType) && paymentStatus === 'unpaid';
  return isSalesDirection(entryType)
    ? bold(isOpen ? '받을 돈' : '받은 돈', 'success')
    : bold(isOpen ? '줄 돈' : '쓴 돈', 'danger');
}

function claimOf({ vendorName, entryType }: AiLedgerSpec) {
  const { total: open, planned } = claimOn(vendorName, isSalesDirection(entryType));
  return { open, planned, left: open + planned };
}

/** More than is still open: some of it may have been noted before. */
export function paysTooMuch(entry: AiLedgerSpec): boolean {
  const { entryType, editedId, amount } = entry;
  const { left } = claimOf(entry);
  return isSettlement(entryType) && !isAdvance(entryType) && !editedId && left > 0 && amount > left;
}

/** 220만원 완납, of which 120만원 came before */
function noteOnSurplus(entry: AiLedgerSpec): string[] {
  if (!paysTooMuch(entry)) return [];
  const { left } = claimOf(entry);
  const surplus = formatWon(entry.amount - left);
  return [
    `남은 금액 ${formatWon(left)}보다 ${surplus} 많습니다. 전에 적은 돈이 들어 있으면 남은 금액만 적어 주세요.`,
  ];
}

/** What makes a typing error or a second entry of the same likely. */
function doubtsAbout(entry: AiLedgerSpec): string[] {
  const { entryType, vendorName, amount } = entry;
  const clients = clientsOf(vendorName);
  const others = clients.length ? [] : othersWhoOwe(entry);
  const [bill, day, elsewhere] = [billOf(entry), dayInBooks(entry), sameElsewhere(entry)];
  return [
    clients.length > 0 &&
      `${vendorName} 님은 ${clients.join(', ')}의 담당자입니다. 그 거래처의 돈이면 거래처를 고쳐 주세요.`,
    others.length > 0 &&
      `${others.join(', ')}에 ${isSalesDirection(entryType) ? '받을' : '줄'} 돈 ${formatWon(amount)}이 남아 있습니다. 그 거래처의 돈이면 거래처를 고쳐 주세요.`,
    bill &&
      `[${bill.issuerName}] ${formatWon(amount)} 고지서가 미납으로 있습니다. 그 돈이면 새로 등록하지 말고 납부완료로 바꿔 주세요.`,
    elsewhere &&
      `장부에 [${elsewhere.vendorName}] ${elsewhere.date} ${formatWon(elsewhere.totalAmount)}이 있습니다. 같은 거래면 등록하지 마세요.`,
    day && `${day}에 같은 금액이 장부에 이미 있습니다. 등록하면 한 번 더 더해집니다.`,
  ].filter((doubt) => typeof doubt === 'string');
}

/**
 * The facts of an entry that waits to be booked, or of the ways in which one may be. Balance and VAT are those of its party,
 * which the card can change.
 */
export function factsOf(entries: readonly AiLedgerSpec[]) {
  const [entry, other] = entries as [AiLedgerSpec, AiLedgerSpec?];
  const { entryType, amount, showOnCalendar, paymentMethod } = entry;
  const { badge, balance } = KINDS[entryType];
  const { open, planned } = claimOf(entry);
  const when = entry.editedId ? '고치기 전' : '현재';
  const isPaidBy = bookForMethod(paymentMethod, true) !== undefined && `• 결제: ${paymentMethod}`;
  const doubts = new Set([...noteOnSurplus(entry), ...entries.flatMap(doubtsAbout)]);
  // What each kind is called says nothing before one is chosen.
  const hasItem = !other || entry.itemName !== DEFAULT_ITEMS[entryType];
  return card(
    !other && [
      '• 구분: ',
      bold(badge),
      ` (${showOnCalendar ? '달력 함께 표시' : '달력 미표시 · 장부 전용'})`,
    ],
    hasItem && `• 품목 / 적요: ${itemText(entry)}`,
    [
      '• 금액: ',
      bold(formatWon(amount)),
      ' ',
      other ? '' : whoseMoney(entry),
      ` (${when} ${balance}: ${formatWon(open)}${planned ? ` · 이후 예정 ${formatWon(planned)}` : ''})`,
    ],
    !isSettlement(entryType) &&
      totalOf(entry) !== amount && ['• 부가세 별도: 합계 ', bold(formatWon(totalOf(entry)))],
    other || isSettlement(entryType) ? isPaidBy : `• 결제: ${paymentWord(entry)}`,
    ...[...doubts].map((doubt) => ['• ', bold(doubt, 'danger')]),
  ).rows;
}
