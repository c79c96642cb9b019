/**
 * A model may say that it booked something without asking for it. These tell what it meant, and whether the user has
 * ordered exactly that: only then is money booked without a card.
 */
import { sameValue } from '../../core/sync/merge/values';
import type { LedgerRequest } from '../intent';
import { AMOUNT_WORDS, parseKoreanAmountFromText } from '../language/amounts';
import { BOOKED_DAY, parseKoreanDateFromText } from '../language/dates';
import {
  DEFAULT_ITEMS,
  endsInBookingOrder,
  entryTypeOf,
  factsIn,
  isBareApproval,
  isPlainEntry,
  vatModeOf,
} from '../language/ledger-orders';
import { findParty } from '../language/parties';
import { anyOf, blankOut, hideName } from '../language/words';
import type { AiLedgerSpec, EntryType, HistoryLine } from '../types';

const QUESTION = new RegExp(
  `${anyOf('언제, 얼마, 어디, 누구, 무슨, 몇, 알려, 보여, 조회, 확인, 했지, 됐지, 했나, 됐나, 있나, 있어').source}|왜\\s|\\?\\s*$`,
);

export const isQuestion = (text: string) => QUESTION.test(text) && !endsInBookingOrder(text);

/**
 * Whether the user's own words order exactly this entry, or approve the answer that named it. What a model adds to
 * them, such as another day, "paid" or VAT on top, is for a card.
 */
export function isOrdered(
  text: string,
  entry: Pick<AiLedgerSpec, 'vendorName' | keyof ReturnType<typeof factsIn>>,
  history: readonly HistoryLine[],
  today: string,
): boolean {
  const proposal = history.findLast(({ role }) => role === 'bot')?.text ?? '';
  const words = isBareApproval(text) ? proposal : endsInBookingOrder(text) ? text : '';
  const rest = hideName(words, entry.vendorName);
  const isNamed = entry.vendorName !== '' && words.includes(entry.vendorName);
  return (
    isNamed && isPlainEntry(rest, entry.entryType) && sameValue({ ...entry, ...factsIn(rest, today) }, entry)
  );
}

const BOOKED = anyOf(
  '반영해 드렸, 추가해 드렸, 등록해 드렸, 기장해 드렸, 처리해 드렸, 반영되었, 추가되었, 등록되었',
);
const OFFERED = anyOf('지금 바로 반영할까요, 반영해 드릴까요, 추가해 드릴까요, 등록해 드릴까요');
const LEDGER = anyOf('거래 내역, 거내 내역, 미수, 잔액, 매출, 매입, 수금, 지급');

/** Whether a reply says that it booked something, or offers to. */
export function claimOf(text: string, reply: string): 'booked' | 'offered' | undefined {
  const isAboutLedger = LEDGER.test(text + reply);
  if (BOOKED.test(reply) && (isAboutLedger || /원장|장부/.test(text + reply))) return 'booked';
  return OFFERED.test(reply) && isAboutLedger ? 'offered' : undefined;
}

/** What the party owes in all is not what is to be booked. */
const BALANCE = /(?:총\s*미수\s*잔액|미수\s*잔액|기존\s*잔액|잔액)[^\n,.]{0,20}?[\d,]+\s*원/g;

const typeIn = (text: string): EntryType | undefined =>
  /매출|출고|매입|입고|수금|입금|지급|출금|송금|선입|선금|선지급|선급/.test(text)
    ? entryTypeOf(text)
    : undefined;

const ITEM = '[가-힣A-Za-z0-9_()·\\s]{1,24}?';
const ITEM_IN_REPLY = new RegExp(`(?:기준|날짜로|자로)\\s*(${ITEM})\\s+[\\d,]+\\s*원`);
const ITEM_IN_HISTORY = new RegExp(
  `(?:거래\\s*내역|거내\\s*내역|매출|매입)(?:에만|에)?\\s*(${ITEM})\\s+[\\d,]+\\s*만?\\s*원`,
);

interface Talk {
  text: string;
  reply: string;
  history: readonly HistoryLine[];
  lastVendor: string;
  parties: readonly string[];
  today: string;
}

/** The entry that the talk is about; nothing without a party or an amount. */
export function extractLedgerEntryFromAiFallback(talk: Talk): LedgerRequest | undefined {
  const { text, reply, history, lastVendor, parties, today } = talk;
  const recent = history
    .slice(-6)
    .map((line) => line.text)
    .join(' ');
  const party = [text, reply, recent].map((part) => findParty(part, parties)).find(({ name }) => name);
  const vendorName = party?.name ?? lastVendor;
  const without = (part: string) => hideName(part, party?.said ?? vendorName);
  const amount =
    parseKoreanAmountFromText(without(text)) ||
    parseKoreanAmountFromText(without(blankOut(reply, BALANCE))) ||
    history
      .filter(({ role }) => role === 'user')
      .reduceRight((found, line) => found || parseKoreanAmountFromText(without(line.text)), 0);
  if (!vendorName || !amount) return undefined;

  const entryType = typeIn(without(text)) ?? typeIn(without(reply)) ?? typeIn(without(recent)) ?? 'sales';
  const all = `${text} ${reply} ${recent}`;
  const item = (ITEM_IN_REPLY.exec(reply) ?? ITEM_IN_HISTORY.exec(recent))?.[1];
  return {
    entryType,
    vendorName,
    date:
      /20\d\d-\d\d-\d\d/.exec(reply)?.[0] ??
      parseKoreanDateFromText(without(text || recent), today, BOOKED_DAY),
    itemName: item && blankOut(item, ...AMOUNT_WORDS).trim() ? item.trim() : DEFAULT_ITEMS[entryType],
    qty: 1,
    amount,
    vatMode: vatModeOf(all),
    paymentStatus: entryType === 'collection' || entryType === 'payment' ? 'paid' : 'unpaid',
    showOnCalendar: false,
  };
}
