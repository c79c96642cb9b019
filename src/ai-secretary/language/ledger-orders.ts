/** Orders to book something in the ledger. A question or a complaint about the ledger is none. */
import { isProductWord } from '../../korean/trade-words';
import { intent, type ParsedIntent } from '../intent';
import type { EntryType } from '../types';
import { AMOUNT_WORDS, countAmounts, nameBareSum, parseKoreanAmountFromText } from './amounts';
import { BOOKED_DAY, DATE_WORDS, parseKoreanDateFromText } from './dates';
import { findParty, isFullName } from './parties';
import { parseSpan } from './ranges';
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
      '거래 내역, 거내 내역, 거래 장부, 장부, 원장, 외상, 매출, 매입, 수금, 선수금, 선급금, 선금, 미수, 선입, 선지급, ' +
        '입금, 지급, 출금, 송금, 완납',
    ).source,
    '(?:납품|출고|입고)\\s*(?:했|함|완료)',
  ].join('|'),
);
const ADDS = anyOf('추가, 등록, 반영, 기장, 입력, 넣어, 올려, 달아, 처리해, 기록해, 적어줘, 잡아줘');
/**
 * What only the rest of the sentence, or the ledger, could tell: money that hasn't come, comes back or is still to come,
 * and a debt of either side.
 */
const UNREADABLE =
  /(?<![가-힣])(?:안|못|덜)\s*(?:들어[왔옴]|받|줬|보냈|냈)|반품|환불|차감|갚|깎|할인\s*(?:처리|적용|해|등록)|예정|(?<![\d가-힣])-\s*\d|\d\s*[~-]\s*\d+\s*[만천]/;
const ASKS = new RegExp(
  `${anyOf('알려, 얼마, 보여, 조회, 열어, 띄워, 안 한, 안 됐, 안 됨, 없는데, 확인, 목록, 리스트, 견적').source}|왜\\s`,
);

const OFF_CALENDAR_PHRASE = /달력\s*에?\s*(?:일정\s*(?:으로)?)?\s*(?:등록하지|넣지|올리지|추가하지)\s*말고/g;

/** The last word of an order to book: what stands before it is what to book. */
const ORDERS = endsWith(
  '추가, 등록, 반영, 기장, 입력, 넣어, 올려, 달아, 처리, 기록, 적어, 잡아',
  '해 주세요, 해 줘, 해, 주세요, 줘',
);
export const endsInBookingOrder = (text: string) => ORDERS.test(text.trim());
const CHANGES = endsWith(
  '취소, 삭제, 지워, 빼, 수정, 변경, 바꿔, 고쳐, 정정, 되돌려',
  '해 주세요, 해 줘, 해, 주세요, 줘',
);
/** An answer to a question would look as if the order had been carried out. */
export const isLedgerOrder = (text: string) => endsInBookingOrder(text) || CHANGES.test(text);

/** Undoing, changing, or asking about something that stands in the books already. */
const NO_NEW_ENTRY = new RegExp(
  [
    CHANGES.source,
    '(?:하|넣|올리|되)지\\s*(?:마|말)',
    '(?:했|됐|되었)(?:어|지|나|니|을까|나요|어요|습니까)\\S*\\s*[.!?]*$',
    '(?:는지|나요|습니까|까요?)\\s*[.!?]*$',
    '\\?\\s*$',
  ].join('|'),
);
const isAboutOldEntry = (text: string) => NO_NEW_ENTRY.test(text.replace(OFF_CALENDAR_PHRASE, ' '));

/** Money that came or went, or a sale, told without an order: 20만원 입금됐어, 현수막 5만원 매출. */
const TELLS =
  /(?:(?:입금|수금|송금|지급|이체|완납)\s*(?:(?:됐|되었|했|받았)(?:어요?|음|다|대|네|습니다)|완료|됨|함)?|(?:들어왔|받았|보냈|샀)(?:어요?|음|다|대|네|습니다)|들어옴|받음|보냄|(?:매출|매입|외상|입고|출고|납품)(?:으로|로)?)[.!]*$/;
const tells = (rest: string) => {
  const words = squeeze(blankOut(withoutName(rest), ...AMOUNT_WORDS));
  return TELLS.test(words) || (/^(?:매출|매입|외상)\s\S+$/.test(words) && !CHANGES.test(words));
};

/** A sentence that ends so tells of money and not of a sale, unless it names one. */
const endsInMoney = (verbs: string) => `^(?!.*(?:매출|출고|납품)).*(?:${verbs})\\S*[.!]*$`;
const RECEIVED = new RegExp(
  `(?<!미)수금|입금|들어(?:왔|옴)|(?:미수|외상|잔금|계약금).*받(?:았|음)|${endsInMoney('받았|받음')}|` +
    // 하늘카페에서 송금했어
    '\uE000(?:에서|가|이|께서)\\s.*(?:송금|이체|보냈|보냄)',
);
const SENT = new RegExp(
  `지급|송금|출금|(?:외상값|대금).*(?:줬|보냈|냈)|${endsInMoney('보냈|보냄|이체했|이체함')}`,
);
/** 미수금 30만원 처리해줘: it was paid, most likely. */
const SETTLED = /미수금?\s*\d.*(?:처리|정리|완료)|^(?!.*(?:매출|매입|출고|입고|납품)).*완납/;

export function entryTypeOf(text: string): EntryType {
  if (/선지급|선급금/.test(text)) return 'prepaid_out';
  if (/선입|선금|선수금/.test(text)) return /매입|외주|자재/.test(text) ? 'prepaid_out' : 'prepaid_in';
  const told = text.replace(ORDERS, '').trim();
  const isReceived = RECEIVED.test(told) || SETTLED.test(text);
  if (isReceived && !/매입|지급|출금/.test(text)) return 'collection';
  if (SENT.test(told)) return 'payment';
  return /매입|입고|샀[어음다]/.test(text) ? 'purchase' : 'sales';
}

/** To a vendor money goes, and goods come from there: 대한아크릴에 30만원 입금했어. */
function typeForVendor(type: EntryType, text: string): EntryType {
  if (type === 'collection' && !/수금|받/.test(text)) return /들어/.test(text) ? 'purchase' : 'payment';
  if (type === 'sales' && /이체|결제|줬/.test(text)) return 'payment';
  return type === 'sales' && !/매출|출고|납품/.test(text) ? 'purchase' : type;
}

export function vatModeOf(text: string): string {
  if (/(?:부가세|vat|세)\s*(?:별도|따로)|\+\s*(?:부가세|vat)|공급가/i.test(text)) return 'exclusive';
  if (/부가세\s*없|면세|세액\s*0|노부가세/.test(text)) return 'none';
  return /(?:부가세|vat)\s*포함/i.test(text) ? 'inclusive' : 'auto';
}

const PAID = anyOf(
  '완납, 결제 완료, 현금 결제, 카드 결제, 현금 받, 현금으로 받, 카드로 받, 입금 완료, 수금 완료, 지급 완료',
);
/** Money has moved, though the sentence doesn't say whether for this sale. */
const MOVED = /받(?:았|음|고)|줬|냈|보냈|들어왔|결제|입금|송금|현금|카드|이체/;

function paymentStatusOf(type: EntryType, text: string): string {
  if (type.startsWith('prepaid')) return 'prepaid';
  return type === 'collection' || type === 'payment' || PAID.test(text) ? 'paid' : 'unpaid';
}

const ON_CALENDAR = /달력\s*에?\s*도?\s*(?:함께|같이|표시|넣어|등록해)(?!\s*지?\s*말)/;

const LEDGER_WORDS =
  '착수금, 미지급금, 미지급, 선입금, 선수금, 선입, 선금, 선지급금, 선지급, 선급금, ' +
  '거래 내역, 거내 내역, 매출 내역, 매입 내역, 거래 장부, 매출 장부, 매입 장부, 장부, 원장, 미수금, 미수잔액, 미수, 외상값, 외상대금, ' +
  '외상매출, 외상매입, 외상, 매출, 매입, 입고, 출고, 수금, 지급, 입금, 출금';
export const VAT_WORDS =
  /\+?\s*(?:부가세|vat)\s*(?:별도|따로|포함|없음)?|세\s*별도|면세|세액\s*0|공급가액?/gi;
const NOT_THE_ITEM = [
  OFF_CALENDAR_PHRASE,
  /일정\s*(?:으로)?\s*(?:등록하지|넣지)\s*말고/g,
  new RegExp(`(?:${DATE_WORDS.source})\\s*(?:날짜로|날짜에|날로|날에|일?자로|기준|[날자에](?=\\s))?`, 'g'),
  ...AMOUNT_WORDS,
  VAT_WORDS,
  /(?:개|장|매|대|벌|세트|건|평|미터|m)당(?=\s)|(?<=\s)(?:씩|짜리)|(?<=\s{2})[*×x]\s*\d+|\(\s*\)|[*×x](?=\s{2}|\s*$)/gi,
  /달력\s*에?\s*도?\s*(?:함께|같이)?\s*(?:표시|넣어|등록해)(?:해서|서|하고|줘)?/g,
  new RegExp(`(?:${anyOf(LEDGER_WORDS).source})(?:에만|에|으로|로|을|를|도)?`, 'g'),
  new RegExp(`(?:${PAID.source})(?:으로|로|았\\S*|음)?`, 'g'),
];
const LAST_VERB = new RegExp(`${ORDERS.source}|해줘\\s*[.!?]*$`);
/** How the money moved says nothing about what it was for. */
const TOLD =
  /(?<=^|\s)(?:돈\s*)?(?:받았|받음|송금했|송금함|송금|이체했|이체함|이체|보냈|보냄|들어왔|들어옴|샀|납품했|출고했|입고했|됐|되었|했)(?:어요|어|음|다|대|네|습니다)?(?=\s|$)/g;
const FILLERS =
  /(?<=^|\s)(?:의|에|에서|에만|한테|에게|꺼|을|를|이|가|으로|로|통장으로|좀|또|더|바로|그냥|만|님|사장님|대표님|각각?|완료|됨|함|등록:?|,|\(주\))(?=\s|$)/g;

function itemOf(rest: string): string {
  const left = squeeze(blankOut(withoutName(rest), ...NOT_THE_ITEM));
  return squeeze(blankOut(left, LAST_VERB, TOLD, FILLERS)).replace(/^[\s,:/|"'[\]-]+|[\s,:/|"'[\]-]+$/g, '');
}

/** The sum is that of one piece: 3개 12만원씩, 12만원*3, 3장x12만원. */
const PER_PIECE =
  /(\d+)\s*(?:개|장|매|대|벌|세트)?\s*[*×x]\s*(?=[\d,.]+\s*[만천]?\s*원)|(?:개|장|매|대|벌|세트|건|평|미터|m)\s*당|각각?\s*\d|한\s*(?:개|장|대)에|(?:원|만)\s*(?:씩|짜리|[*×x]\s*(\d+))/i;

const PIECES = /(\d+)\s*(?:개|장|매|식|ea|세트|건|대|벌)/i;
const LENGTHS = /(\d+)\s*(?:미터|평|m(?![a-z]))/i;

/** How many there are, and what they come to: three of 5m 3장 장당 4만원, five of 5미터 미터당 2만원. */
export function countAndSum(rest: string, item: string): { qty: number; amount: number } {
  const amount = parseKoreanAmountFromText(rest);
  const perPiece = PER_PIECE.exec(rest);
  const isByLength = /(?:평|미터|m)\s*당/i.test(rest);
  const counted = (isByLength && LENGTHS.exec(item)) || PIECES.exec(item) || (perPiece && LENGTHS.exec(item));
  const count = Number(perPiece?.[1] ?? perPiece?.[2] ?? counted?.[1] ?? 1);
  const qty = count >= 1 && count <= 9999 ? count : 1;
  return { qty, amount: perPiece ? amount * qty : amount };
}

/** 12만원 3장 may be the price of one or of all. */
const COUNTED_AFTER = /(?:원|만)에?\s*(?!1\D)\d+\s*(?:개|장|매|ea|세트|대|벌|건)/i;

/** 1 50만원, 1,50,000원, 150,000만원 */
const MISTYPED = /(?<!\S)\d+\s+\d[\d,.]*\s*[만천원]|\d,\d{1,2}(?!\d)|\d{5,}\s*만/;

/** It may stand in the books already, or be about something else than money that has moved. */
const DOUBTFUL =
  /엊그제|빼고|절반|(?<!\S)반(?!\S)|잘못|중복|이미|다시|누가|말고|대신|제외|요청|매[달월주]|계약금|세금계산서|(?<![가-힣])(?:두|세|\d)\s*번/;

/**
 * Whether a text leaves no doubt about the sum and the kind of an entry. The sum may be that of one piece, and a sale
 * for which money has come may be meant as a sale or as its payment.
 */
export function isPlainEntry(text: string, type: EntryType): boolean {
  if (countAmounts(text) !== 1) return false;
  const words = blankOut(text, OFF_CALENDAR_PHRASE);
  if ([PER_PIECE, COUNTED_AFTER, UNREADABLE, DOUBTFUL, MISTYPED].some((doubt) => doubt.test(words)))
    return false;
  if (type === 'collection') return RECEIVED.test(text) && !/(?<!외상\s*)매출|출고|납품/.test(text);
  if (type === 'payment') return !/(?<!외상\s*)매입|입고/.test(text);
  if (type.startsWith('prepaid')) return true;
  // 외상 30만원 처리해줘 may as well be its payment.
  const isNamed = /매출|매입|출고|입고|납품/.test(text) || !/처리(?:해\S*)?\s*[.!]*$/.test(text);
  return isNamed && (!MOVED.test(text) || PAID.test(text));
}

/** The name may only begin a longer one, such as that of a branch: 하늘카페인테리어, 하늘카페 강남점. */
const LONGER_NAME =
  /\uE000(?:(?=[가-힣A-Za-z0-9])(?!에|의(?!원)|한테|은|는|이|가|꺼|거|건|님|로|도|매출|매입|미수|외상|입금|수금|선|지급|장부|원장)|\s?\S{1,4}점(?=\s|$))/;

/** What may be left of a day that couldn't be read: 12.24, 1224, 12월 현수막, 12월 이십사일 */
const UNREAD_DAY =
  /(?<!\S)(?:\d{1,2}[./]\d{1,2}|\d{1,2}월(?=\s)|(?:0[1-9]|1[0-2])(?:0[1-9]|[12]\d|3[01]))(?!\S)|작년|내년|월\s*[일이삼사오육칠팔구십]+일/;

/** A piece of a name, or a second name, may mean somebody else, and a coming day is rarely one of the books. */
const isClear = ({ rest, party, parties, today }: Reading, type: EntryType, date: string, item: string) =>
  !UNREAD_DAY.test(item) &&
  !isFullName(findParty(item, parties)) &&
  endsInBookingOrder(rest) &&
  isFullName(party) &&
  !LONGER_NAME.test(rest) &&
  isPlainEntry(rest, type) &&
  (date === today || (date < today && rest.search(DATE_WORDS) >= 0));

/** A booking that goes on with something else, or two of them. */
const GOES_ON =
  /(?:추가|등록|반영|기장|처리|입력|기록|수금|입금|지급|송금)\s*(?:해\s*주)?(?:하|했|됐|되었)?고(?=[\s,])/;

const AND = '(?:이?랑|하고|와|과|및|,)\\s';
const JOINED_NAME = new RegExp(`\uE000\\s*${AND}|${AND}\\s*\uE000`);

const ONE_BY_ONE = intent(
  'none',
  {},
  '📒 장부는 틀리지 않도록 한 번에 한 건씩 등록해 드려요. 아직 아무것도 등록하지 않았으니, 한 건씩 나누어 말씀해 주세요!',
);

/** Carrying out half of such a sentence would leave the user to believe that all was done. */
export function refuseSeveralBookings({ rest, parties, isExplicitScheduleCreate }: Reading) {
  const count = countAmounts(rest);
  if (!count || isExplicitScheduleCreate || !CUE.test(rest)) return undefined;
  const isForSeveral = count > 1 || JOINED_NAME.test(rest);
  const hasSecond = isForSeveral && isFullName(findParty(withoutName(rest), parties));
  if (!hasSecond && !GOES_ON.test(rest)) return undefined;
  return ONE_BY_ONE;
}

/** 5월 행사 현수막 */
const MONTH_OF_GOODS = /\d\s*월\s+(?!매출|매입|외상|납품|출고|입고|거래)[가-힣]/;

/** 11월 매출 30만원: of a month or week without its day the nearest one. 11월 미수 입금 names the debt's month only. */
function bookedDay(rest: string, today: string, type: EntryType): string {
  const isSale = type === 'sales' || type === 'purchase';
  const namesSpan = isSale && rest.search(DATE_WORDS) < 0 && !MONTH_OF_GOODS.test(rest);
  const span = namesSpan && parseSpan(rest, today);
  if (!span) return parseKoreanDateFromText(rest, today, BOOKED_DAY);
  if (span.endDate < today) return span.endDate;
  return span.startDate > today ? span.startDate : today;
}

/** Whatever a wrong guess would book wrongly. */
export function factsIn(rest: string, today: string, isVendor = false) {
  const said = entryTypeOf(rest);
  const entryType = isVendor ? typeForVendor(said, rest) : said;
  return {
    entryType,
    date: bookedDay(rest, today, entryType),
    amount: parseKoreanAmountFromText(rest),
    vatMode: vatModeOf(rest),
    paymentStatus: paymentStatusOf(entryType, rest),
  };
}

function entryFrom(reading: Reading, rest: string, vendorName: string, item: string) {
  const { text, today, isVendor } = reading;
  const facts = factsIn(rest, today, isVendor?.(vendorName));
  const { entryType, date } = facts;
  const { qty, amount } = countAndSum(rest, item);
  return {
    ...facts,
    vendorName,
    itemName: item || DEFAULT_ITEMS[entryType],
    spec: qty > 1 ? `${qty}EA` : '1식',
    qty,
    amount,
    showOnCalendar: ON_CALENDAR.test(text) && !isOffCalendar(text),
    memo: '',
    autoExecute: entryType === entryTypeOf(rest) && isClear(reading, entryType, date, item),
  };
}

const KINDS_OF_FIRM =
  '식당|카페|커피|상사|상회|건설|치과|병원|의원|약국|학원|교회|마트|부동산|미용실|헤어|네일|산업|기업|전자|인테리어|호텔|' +
  '펜션|유통|물산|개발|테크|학교|유치원|어린이집|센터|업체|점|포차|분식|치킨|피자|호프|횟집|갈비|김밥|국밥|베이커리|' +
  '노래방|세탁소|꽃집|공방|스튜디오|빌딩|아파트|철강|목재|공업|기획|정비|모터스|주유소|모텔|성당|은행|조합|협회';
/** 별빛식당 간판: a name that isn't known yet, so the last party isn't meant. */
const NEW_PARTY = new RegExp(`^\\S+(?:${KINDS_OF_FIRM})(?:\\s|$)`);

/** A short yes books the draft that waits. A clear order books by itself, any other shows its card first. */
export function parseLocalLedgerEntryCommand(reading: Reading): ParsedIntent | undefined {
  const { text, party, today, ledgerDraft, lastVendor = '' } = reading;
  if (ledgerDraft && isBareApproval(text)) {
    return intent('create_ledger_entry', { ledgerEntry: { ...ledgerDraft, autoExecute: true } });
  }
  const rest = nameBareSum(reading.rest);
  if (ASKS.test(text) || UNREADABLE.test(rest)) return undefined;
  const isCue = CUE.test(text) || isOffCalendar(text);
  const isOrder = isCue && (ADDS.test(text) || endsInBookingOrder(text)) && !isAboutOldEntry(text);
  const { amount, date } = factsIn(rest, today);
  const isTold = !isOrder && party.name !== '' && date <= today && tells(rest);
  if (!isOrder && !isTold) return undefined;
  // 현수막 10만원, 배너 5만원: any one of them would be the wrong sum.
  if (countAmounts(rest) > 1) return undefined;
  const item = itemOf(rest);
  const vendorName = party.name || (NEW_PARTY.test(item) ? '' : lastVendor);
  if (!amount || !vendorName) return undefined;
  const reply = party.name ? '' : forLastVendor(vendorName);
  return intent('create_ledger_entry', { ledgerEntry: entryFrom(reading, rest, vendorName, item) }, reply);
}

const forLastVendor = (name: string) =>
  `📒 거래처 이름을 찾지 못해 방금 말씀하신 [${name}]의 거래로 적었습니다. 맞는지 확인해 주세요!`;

const JUST_BOOKED = /(?:방금|아까)(?!.*(?:메모|포스트잇|일정))/;

/**
 * What a model would find out: who the party is, or which entry is meant. Without one, the assistant asks, or takes the
 * first word for a party that isn't known yet.
 */
export function readIncompleteLedgerOrder(reading: Reading): ParsedIntent | undefined {
  const { text, party, lastVendor } = reading;
  const rest = nameBareSum(reading.rest);
  const isPartysSum = party.name !== '' && countAmounts(rest) === 1;
  if (ASKS.test(text) || !(CUE.test(text) || isPartysSum || tells(rest) || JUST_BOOKED.test(text)))
    return undefined;
  if (CHANGES.test(text)) {
    return intent(
      'none',
      {},
      '📒 방금 등록한 거래는 위 등록 카드의 [🗑️ 방금 등록 취소]로, 지난 거래는 거래처 원장에서 고치거나 지우실 수 있어요.',
    );
  }
  const amounts = countAmounts(rest);
  // 올해 매출 asks for a figure.
  if (!endsInBookingOrder(text) && !(tells(rest) && (amounts || party.name))) return undefined;
  if (UNREADABLE.test(rest) || isAboutOldEntry(text)) return undefined;
  if (amounts > 1) return ONE_BY_ONE;
  // 하늘카페 미수 얼마야? 20만원 들어왔어
  const isLastVendors = party.name === '' && amounts === 1 && itemOf(rest) === '';
  const vendorName = party.name || (isLastVendors && lastVendor);
  if (vendorName && amounts) {
    const ledgerEntry = { ...entryFrom(reading, rest, vendorName, itemOf(rest)), autoExecute: false };
    return intent('create_ledger_entry', { ledgerEntry }, party.name ? '' : forLastVendor(vendorName));
  }
  const [first = '', ...item] = itemOf(rest.replace(/^(?:신규|새)\s*(?:거래처|업체)?\s+/, '')).split(' ');
  // 갈바 5장 names no party; 김사장님한테 names 김사장.
  const name = isProductWord(first) ? '' : first.replace(/(?<=\S{2})(?:님)?(?:에게|에서|한테|에)?$/, '');
  // A payment needs no item: 별빛식당 10만원 들어왔어.
  const isMoney = !['sales', 'purchase'].includes(entryTypeOf(rest));
  if (party.name || !(name && (item.length || isMoney)) || !amounts) {
    return intent('create_ledger_entry', { ledgerEntry: { vendorName: party.name } });
  }
  return intent(
    'create_ledger_entry',
    { ledgerEntry: { ...entryFrom(reading, rest, name, item.join(' ')), autoExecute: false } },
    `📒 처음 보는 거래처라 [${name}]을(를) 새로 등록하면서 기장합니다. 이름이 맞는지 확인해 주세요!`,
  );
}
