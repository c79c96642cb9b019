/*
 * Sorts the voucher form's directions by side (sales or purchase) and by whether money settles a
 * debt or comes ahead of one, and holds the wording and colour for each settlement. A direction
 * picked by settlementDirection is the key into SETTLEMENT_KINDS, from which memoOfSettlement
 * derives the default memo. The same function fills the list behind isAutomaticMemo, so a memo
 * that was filled in can be told from a typed one and replaced when the book changes.
 */
import { BOOKS_WITHOUT_MONEY, bookWithoutMoney } from '../rules/books';

/** The six kinds of document that the voucher form writes. */
export type VoucherDirection = 'sales' | 'collection' | 'prepaid_in' | 'purchase' | 'payment' | 'prepaid_out';
export type SettlementDirection = Exclude<VoucherDirection, 'sales' | 'purchase'>;

export const DIRECTION_LABELS: Record<VoucherDirection, string> = {
  sales: '출고 (매출전표 · 받을 돈 발생)',
  collection: '수금 (입금전표 · 미수금 회수/차감)',
  prepaid_in: '💰 선입 (선입금·선수금 · 매출 전 미리 입금)',
  purchase: '입고 (매입전표 · 줄 돈 발생)',
  payment: '지급 (출금전표 · 외상매입 결제/차감)',
  prepaid_out: '💸 선지급 (선급금 · 매입 전 미리 출금)',
};

interface SettlementKind {
  formTitle: string;
  /** The memo when none is typed, for money that moves. */
  memo: string;
  titleTag: string;
  voucherTag: string;
  itemSpec: string;
  color: string;
  /** What the messages call it, when asking for the amount and when it is booked. */
  askedAs: string;
  bookedAs: string;
}

export const SETTLEMENT_KINDS: Record<SettlementDirection, SettlementKind> = {
  collection: {
    formTitle: '💵 외상매출 미수금 수금(입금) 전표 등록',
    memo: '외상매출 대금 입금',
    titleTag: '수금·입금',
    voucherTag: '수금전표',
    itemSpec: '입금',
    color: '#0284c7',
    askedAs: '수금(입금)',
    bookedAs: '수금(입금)',
  },
  payment: {
    formTitle: '💸 외상매입 대금 지급(출금) 전표 등록',
    memo: '외상매입 대금 지급',
    titleTag: '지급·출금',
    voucherTag: '지급전표',
    itemSpec: '출금',
    color: '#7c3aed',
    askedAs: '지급(출금)',
    bookedAs: '지급(출금)',
  },
  prepaid_in: {
    formTitle: '💰 선입금 (선수금 · 매출 전 미리 입금) 전표 등록',
    memo: '선입금 (선수금)',
    titleTag: '선입·선수금',
    voucherTag: '선입전표',
    itemSpec: '선입',
    color: '#9333ea',
    askedAs: '선입(선수금)',
    bookedAs: '선입금(선수금)',
  },
  prepaid_out: {
    formTitle: '💸 선지급 (선급금 · 매입 전 미리 출금) 전표 등록',
    memo: '선지급금 (선급금)',
    titleTag: '선지급·선급금',
    voucherTag: '선지급전표',
    itemSpec: '선지급',
    color: '#c026d3',
    askedAs: '선지급(선급금)',
    bookedAs: '선지급금(선급금)',
  },
};

/**
 * The type guard lets callers index SETTLEMENT_KINDS, which has no entry for sales or purchase.
 */
export const isSettlement = (direction: VoucherDirection): direction is SettlementDirection =>
  direction !== 'sales' && direction !== 'purchase';

export const isAdvance = (direction: VoucherDirection) =>
  direction === 'prepaid_in' || direction === 'prepaid_out';

export const isSalesDirection = (direction: VoucherDirection) =>
  direction === 'sales' || direction === 'collection' || direction === 'prepaid_in';

export function settlementDirection(isSales: boolean, inAdvance: boolean): SettlementDirection {
  if (isSales) return inAdvance ? 'prepaid_in' : 'collection';
  return inAdvance ? 'prepaid_out' : 'payment';
}

/** The memo when none is typed. The party reads it, and must not be told of a transfer that never came. */
export function memoOfSettlement(direction: SettlementDirection, book: string): string {
  const { memo } = SETTLEMENT_KINDS[direction];
  // An advance keeps its memo whatever the book, as it closes no debt.
  const settledBy = isAdvance(direction) ? undefined : bookWithoutMoney(book);
  // Swaps the last word alone: "외상매출 대금 입금" keeps "외상매출 대금" and ends in the book's word instead of
  // "입금". A reworded memo must therefore still end in the word for the transfer.
  return settledBy ? memo.replace(/\S+$/, settledBy) : memo;
}

/**
 * Built from the current wording, so after a memo is reworded, stored ones with the old text count
 * as typed.
 */
const AUTOMATIC_MEMOS = (Object.keys(SETTLEMENT_KINDS) as SettlementDirection[]).flatMap((direction) =>
  ['', ...BOOKS_WITHOUT_MONEY].map((book) => memoOfSettlement(direction, book)),
);
export const isAutomaticMemo = (memo: string) => !memo || AUTOMATIC_MEMOS.includes(memo);
