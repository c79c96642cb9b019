/** The marks of a Korean business paper: labels, dates, phone and business numbers, money. */
import { digitsOf } from './document';

/** Printed with a blank between the letters as often as not. The device's engine takes 납 for 남. */
const LABELS = [
  '거래명세표', '거래명세서', '세금계산서', '공급받는자', '공급자', '사업자등록번호', '등록번호', '공급가액',
  '합계금액', '전미수액', '당기매매액', '총미수액', '계좌정보', '품목명', '대표자', '인수자', '담당자', '납품일',
  '장부명', '부가세', '거래구분', '거래일자', '전표번호', '결제방법', '결제장부', '품목번호', '견적서', '견적금액',
  '거래내역서', '수신', '납부기한', '납기일', '납기내', '납기후', '납부번호', '납부할', '납부금액', '고지금액', '가상계좌',
].map((label) => [new RegExp([...label].join('\\s*').replace('납', '[납남]'), 'g'), label] as const); // biome-ignore format: a list of words

/** The web OCR service writes it into its text when it is asked with its public demo key. */
const DEMO_KEY_NOTE = /\[\s*Note:\s*the\s*'[^']*'[^\]]*\]\s*/gi;
/** A thousands comma that was read as a point. Groups that begin with 0 belong to phone numbers. */
const POINT_FOR_COMMA = /(?<!\d)([1-9]\d{0,2})[.·](\d{3})(?!\d)/g;

export function collapseHangulSpaces(text: string): string {
  let clean = text.replace(DEMO_KEY_NOTE, '');
  for (const [spaced, label] of LABELS) clean = clean.replace(spaced, label);
  return clean.replace(POINT_FOR_COMMA, '$1,$2').replace(POINT_FOR_COMMA, '$1,$2');
}

export const removeDemoKeyNote = (text: string) => text.replace(DEMO_KEY_NOTE, '').trim();

const DATE = /\s*[년./-]\s*(\d{1,2})\s*[월./-]\s*(\d{1,2})/.source;
export const FULL_DATE = `(20\\d{2})${DATE}`;
const SHORT_DATE = /(?:납품일|거래일|일자|작성일)\s*[:：]?\s*(\d{2})\s*[./-]\s*(\d{1,2})\s*[./-]\s*(\d{1,2})/;

export const toDay = (year: string, month: string, day: string) =>
  `${year.length === 2 ? '20' : ''}${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`;

export function findDate(text: string): string {
  const found = text.match(FULL_DATE) ?? text.match(SHORT_DATE);
  return found ? toDay(found[1]!, found[2]!, found[3]!) : '';
}

/** A date as a model writes it. */
export function normalizeOcrDateString(value: unknown): string {
  const text = String(value ?? '').trim();
  const full = text.match(/(20\d{2})\s*[-./년\s]\s*(\d{1,2})\s*[-./월\s]\s*(\d{1,2})/);
  if (full) return toDay(full[1]!, full[2]!, full[3]!);
  const short = text.match(/(?<!\d)(\d{2})\s*[-./]\s*(\d{1,2})\s*[-./]\s*(\d{1,2})(?!\d)/);
  if (short && isWithin(short[2]!, 12) && isWithin(short[3]!, 31))
    return toDay(short[1]!, short[2]!, short[3]!);
  return /^\d{4}-\d{2}-\d{2}$/.test(text) ? text : '';
}

const isWithin = (digits: string, most: number) => Number(digits) >= 1 && Number(digits) <= most;

/** Not the middle of an account's number. */
export const PHONE = '(?<!\\d|\\d-)(0\\d{1,2})\\s*[-–.)]\\s*(\\d{3,4})\\s*[-–.]\\s*(\\d{4})(?!\\d|-\\d)';
const WHOLE_PHONE = new RegExp(`(?<!\\w)\\(?${PHONE}(?!\\w)`, 'g');
const WHOLE_BIZ_NUMBER = /(?<!\w)\d{3}\s*[-–.]\s*\d{2}\s*[-–.]\s*\d{5}(?!\w)/g;

export const holdsPhoneOrBizNumber = (line: string) =>
  line.search(WHOLE_PHONE) >= 0 || line.search(WHOLE_BIZ_NUMBER) >= 0;

/** The published check of the Korean business registration number. */
export function isValidKoreanBizNoChecksum(value: unknown): boolean {
  const digits = [...digitsOf(value)].map(Number);
  if (digits.length !== 10) return false;
  const sum = [1, 3, 7, 1, 3, 7, 1, 3, 5].reduce((total, weight, at) => total + weight * digits[at]!, 0);
  return (10 - ((sum + Math.floor((digits[8]! * 5) / 10)) % 10)) % 10 === digits[9];
}

/**
 * Business numbers in the order of the text. Groups with only blanks between them are as often a row's size,
 * quantity and price, so those must pass the check.
 */
export function findBizNumbers(text: string): string[] {
  const found = text.matchAll(/(?<!\d)(\d{3})(\s*[-–~.]\s*|\s+)(\d{2})(\s*[-–~.]\s*|\s+)(\d{5})(?!\d)/g);
  return [...found].flatMap(([, first, gap1, second, gap2, third]) => {
    const number = `${first}-${second}-${third}`;
    const isMarked = Boolean(gap1!.trim() && gap2!.trim());
    return isMarked || isValidKoreanBizNoChecksum(number) ? [number] : [];
  });
}

const BANKS =
  '농협|국민|신한|우리|하나|기업|IBK|KB|NH|SC|씨티|대구|부산|경남|광주|전북|제주|수협|신협|새마을|우체국|카카오|토스|케이뱅크';

/** An account is a bank's name and a number after one of the labels. */
export function findAccount(text: string, labels: string, leastDigits = 9): string {
  const pattern = `(?:${labels})\\s*[:：|\\t]?\\s*((?:${BANKS})[가-힣A-Za-z\\s]*[\\d-]{${leastDigits},22})`;
  return text.match(pattern)?.[1]?.trim() ?? '';
}

/** 2,345,000 or 2345000. */
export const MONEY = '(\\d{1,3}(?:,\\d{3})+|[1-9]\\d{2,9})';
/** What may stand between a label and its amount. */
export const FILLER = '[ \\t:：₩\\\\원]*';

export const parseMoney = (text: string | undefined) => Number(digitsOf(text)) || 0;

export function parseCleanOcrNumber(value: unknown): number {
  if (typeof value === 'number') return Number.isFinite(value) ? Math.round(value) : 0;
  return Math.round(Number(String(value ?? '').replace(/[^\d.-]/g, ''))) || 0;
}

const NOT_MONEY = [
  /(?:전미수액|전잔액|이월잔액|총미수액|현미수액|미수잔액)\s*(?:\([^)]*\))?\s*[:：]?[\d,.\s]*/g,
  /(?:[가-힣]{0,2}잔액|전일미수[금액]?|누적(?:금액)?)[ \t]*[:：]?[ \t]*[\d,]+/g,
  /계좌(?!이체)(?:정보|번호)?\s*[:：]?[가-힣A-Za-z\s]*[\d-]{8,22}/g,
  /(?:(?<![A-Za-z])(?:TEL|FAX)|전화|팩스)\s*[:：.=]?[ \t]*[\d()][\d() \t.-]{6,17}/gi,
  // A single letter is a phone's only as a word of its own before a 0: "3T 10 12000" is 3 mm thick.
  /(?<![A-Za-z0-9])[TFH]\s*[:：.=]?[ \t]*\(?0[\d() \t.-]{6,17}/gi,
  WHOLE_PHONE,
  WHOLE_BIZ_NUMBER,
  /(?<!\w)20\d{2}\s*[년./-]\s*\d{1,2}\s*[월./-]\s*\d{1,2}\s*일?(?!\w)/g,
  /(?<!\w)\d+(?:\s*[-–~]\s*\d+){2,}(?!\w)/g,
];

/** The text without the numbers that are no amounts of this document: balances, accounts, phones, dates. */
export const stripNonMoneyCodes = (text: string) =>
  NOT_MONEY.reduce(
    (rest, pattern) => rest.replace(pattern, (found) => (found.includes('\n') ? '\n' : ' ')),
    text,
  );
