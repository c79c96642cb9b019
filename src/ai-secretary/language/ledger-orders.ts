/** Orders to book something in the ledger. A question or a complaint about the ledger is none. */
import { intent, type ParsedIntent } from '../intent';
import type { EntryType } from '../types';
import { AMOUNT_WORDS, countAmounts, parseKoreanAmountFromText } from './amounts';
import { DATE_WORDS, parseKoreanDateFromText } from './dates';
import { isOffCalendar, type Reading } from './reading';
import { anyOf, blankOut, endsWith, squeeze, withoutName } from './words';

export const DEFAULT_ITEMS: Record<EntryType, string> = {
  sales: '출고·납품',
  purchase: '자재·외주 매입',
  collection: '외상매출 대금 입금',
  payment: '외상매입 대금 지급',
  prepaid_in: '선입금 (선수금)',
  prepaid_out: '선지급금 (선급금)',
};

const CONFIRMS =
  /^(?:(?:응|네|예|그래|좋아|오케이|ok)\s*)?(?:바로\s*)?(?:반영|등록|추가|처리|기장|진행|실행)(?:해주세요|해줘|해|하자|할게)?[.!?]*$/i;
/** A short approval of what was proposed, and nothing else. */
export const isBareApproval = (text: string) => CONFIRMS.test(text.trim());

const CUE = new RegExp(
  [
    anyOf(
      '거래 내역, 거내 내역, 거래 장부, 장부, 원장, 외상, 매출, 매입, 수금, 선수금, 선급금, 선금, 미수, 선입, 선지급',
    ).source,
    '입금\\s*(?:처리|반영|등록|추가|됐|되었|받았)',
    '(?:지급|출금)\\s*(?:처리|반영|등록|추가|했)',
  ].join('|'),
);
const ADDS = anyOf('추가, 등록, 반영, 기장, 입력, 넣어, 올려, 처리해, 기록해, 적어줘, 잡아줘');
const ASKS = new RegExp(
  `${anyOf('알려, 얼마, 보여, 조회, 열어, 띄워, 안 한, 안 됐, 없는데, 확인, 목록, 리스트, 견적').source}|왜\\s`,
);

const OFF_CALENDAR_PHRASE = /달력\s*에?\s*(?:일정\s*(?:으로)?)?\s*(?:등록하지|넣지|올리지|추가하지)\s*말고/g;

/** The last word of an order to book: what stands before it is what to book. */
const ORDERS = endsWith(
  '추가, 등록, 반영, 기장, 입력, 넣어, 올려, 처리, 기록, 적어, 잡아',
  '해 주세요, 해 줘, 해, 주세요, 줘',
);
export const endsInBookingOrder = (text: string) => ORDERS.test(text.trim());

/** Undoing, changing, or asking about something that stands in the books already. */
const NO_NEW_ENTRY = new RegExp(
  [
    endsWith('취소, 삭제, 지워, 빼, 수정, 변경, 바꿔, 고쳐, 정정, 되돌려', '해 주세요, 해 줘, 해, 주세요, 줘')
      .source,
    '(?:하|넣|올리|되)지\\s*(?:마|말)',
    '(?:했|됐|되었)(?:어|지|나|니|을까|나요|어요|습니까)\\S*\\s*[.!?]*$',
    '(?:는지|나요|습니까|까요?)\\s*[.!?]*$',
    '\\?\\s*$',
  ].join('|'),
);
const isAboutOldEntry = (text: string) => NO_NEW_ENTRY.test(text.replace(OFF_CALENDAR_PHRASE, ' '));

const RECEIVED = anyOf('처리, 반영, 등록, 추가, 됐, 되었, 받았, 완납');
const PAID_OUT = anyOf('처리, 반영, 등록, 추가, 했, 완료');

export function entryTypeOf(text: string): EntryType {
  if (/선지급|선급금/.test(text)) return 'prepaid_out';
  if (/선입|선금|선수금/.test(text)) return /매입|외주|자재/.test(text) ? 'prepaid_out' : 'prepaid_in';
  const isReceived = /수금|입금|(?:미수|외상).*받(?:았|음)/.test(text);
  if (isReceived && !/매입|지급|출금/.test(text) && RECEIVED.test(text)) return 'collection';
  if (/지급|송금|출금/.test(text) && PAID_OUT.test(text)) return 'payment';
  return /매입|입고/.test(text) ? 'purchase' : 'sales';
}

export function vatModeOf(text: string): string {
  if (/(?:부가세|vat|세)\s*별도/i.test(text)) return 'exclusive';
  if (/부가세\s*없|면세|세액\s*0|노부가세/.test(text)) return 'no_vat';
  return /(?:부가세|vat)\s*포함/i.test(text) ? 'inclusive' : 'auto';
}

const PAID = anyOf('완납, 결제 완료, 현금 결제, 카드 결제, 입금 완료, 수금 완료, 지급 완료');

function paymentStatusOf(type: EntryType, text: string): string {
  if (type.startsWith('prepaid')) return 'prepaid';
  return type === 'collection' || type === 'payment' || PAID.test(text) ? 'paid' : 'unpaid';
}

const ON_CALENDAR = /달력\s*에?\s*도?\s*(?:함께|같이|표시|넣어|등록해)(?!\s*지?\s*말)/;

const LEDGER_WORDS =
  '거래 내역, 거내 내역, 매출 내역, 매입 내역, 거래 장부, 매출 장부, 매입 장부, 장부, 원장, 미수금, 미수잔액, 미수, 외상값, 외상대금, ' +
  '외상매출, 외상매입, 외상, 매출, 매입, 수금, 지급, 입금, 출금';
const NOT_THE_ITEM = [
  OFF_CALENDAR_PHRASE,
  /일정\s*(?:으로)?\s*(?:등록하지|넣지)\s*말고/g,
  new RegExp(`(?:${DATE_WORDS.source})\\s*(?:날짜로|자로|기준)?`, 'g'),
  ...AMOUNT_WORDS,
  /(?:부가세|vat)\s*(?:별도|포함|없음)|세\s*별도|면세|세액\s*0/gi,
  /달력\s*에?\s*도?\s*(?:함께|같이)?\s*(?:표시|넣어|등록해)(?:해서|서|하고)?/g,
  new RegExp(`(?:${anyOf(LEDGER_WORDS).source})(?:에만|에|으로|로|을|를|도)?`, 'g'),
  /(?:완납|결제완료|입금완료|수금완료|지급완료)(?:으로|로)?/g,
];
const LAST_VERB =
  /(?:(?:추가|등록|반영|처리|기장)(?:해줘|해)?|(?:입력|기록)해줘|(?:넣어|올려|적어|잡아)(?:줘)?|해줘)\s*[.!?]*$/;
/** How the money moved says nothing about what it was for. */
const TOLD =
  /(?<=^|\s)(?:돈\s*)?(?:받았|받음|송금했|송금함|송금|보냈|보냄|들어왔|됐|되었|했)(?:어요|어|음|다|습니다)?(?=\s|$)/g;
const FILLERS = /(?<=^|\s)(?:의|에|에만|을|를|이|가|으로|로|좀|바로|그냥|만)(?=\s|$)/g;

function itemOf(rest: string): string {
  const left = squeeze(blankOut(withoutName(rest), ...NOT_THE_ITEM));
  return squeeze(blankOut(left, LAST_VERB, TOLD, FILLERS));
}

function quantityOf(item: string): number {
  const count = Number(/(\d+)\s*(?:개|장|매|식|ea|세트|건|대|벌)/i.exec(item)?.[1] ?? 1);
  return count >= 1 && count <= 9999 ? count : 1;
}

/**
 * Whether the words order exactly this entry. A piece of a name may mean somebody else, and so may the party of the
 * last command; of two amounts only one can be booked; a sale that was paid may be meant as a sale or as its payment.
 */
const isClear = ({ text, rest, party }: Reading, type: EntryType) =>
  endsInBookingOrder(text) &&
  party.name !== '' &&
  party.said === party.name &&
  countAmounts(rest) === 1 &&
  !(type === 'collection' && /매출|출고|납품/.test(rest) && PAID.test(rest));

/** A short yes books the draft that waits. A clear order books by itself, any other shows its card first. */
export function parseLocalLedgerEntryCommand(reading: Reading): ParsedIntent | undefined {
  const { text, rest, party, today, ledgerDraft, lastVendor = '' } = reading;
  if (ledgerDraft && isBareApproval(text)) {
    return intent('create_ledger_entry', { ledgerEntry: { ...ledgerDraft, autoExecute: true } });
  }
  const isCue = CUE.test(text) || isOffCalendar(text);
  if (!isCue || !ADDS.test(text) || ASKS.test(text) || isAboutOldEntry(text)) return undefined;
  const amount = parseKoreanAmountFromText(rest);
  const vendorName = party.name || lastVendor;
  if (!amount || !vendorName) return undefined;

  const entryType = entryTypeOf(rest);
  const item = itemOf(rest);
  const qty = quantityOf(item);
  return intent('create_ledger_entry', {
    ledgerEntry: {
      entryType,
      vendorName,
      date: parseKoreanDateFromText(rest, today),
      itemName: item || DEFAULT_ITEMS[entryType],
      spec: qty > 1 ? `${qty}EA` : '1식',
      qty,
      amount,
      vatMode: vatModeOf(text),
      paymentStatus: paymentStatusOf(entryType, rest),
      showOnCalendar: ON_CALENDAR.test(text) && !isOffCalendar(text),
      memo: '',
      autoExecute: isClear(reading, entryType),
    },
  });
}
