/** The marks of a Korean business paper: labels, dates, phone and business numbers, money. */

import {
  looksLike,
  titleIn,
  titleOnTop,
  withHonorific,
  withPrintedWords,
} from '../../books/party/printed-words';
import { addDays, formatDateYMD, parseDay } from '../../core/values/dates';
import { formatAmount } from '../../core/values/money';
import { digitsOf } from '../../core/values/text';
import { isValidKoreanBizNoChecksum } from '../../korean/codes';
import { parseKoreanMoneyValue } from '../../korean/money/money';

/** Printed with a space between the letters as often as not. */
const LABELS = [
  '거래명세표', '거래명세서', '세금계산서', '공급받는자', '공급자', '사업자등록번호', '등록번호', '공급가액',
  '합계금액', '전미수액', '당기매매액', '총미수액', '계좌정보', '품목명', '대표자', '인수자', '담당자', '납품일',
  '장부명', '부가세', '발주서', '거래구분', '거래일자', '전표번호', '결제방법', '결제장부', '품목번호', '견적서', '견적금액',
  '거래내역서', '영수증', '주문서', '청구서', '납품서', '입금확인증', '이체확인증', '송금확인증', '수신', '발신', '납부기한', '납기일', '납기내', '납기후', '납부번호', '납부할', '납부금액', '고지금액', '가상계좌',
].map((label) => [new RegExp([...label].join('\\s*'), 'g'), label] as const); // biome-ignore format: a list of words

/** Short labels are a part of other words, so they stand alone: 상 호. */
const SHORT_LABEL =
  /(?<![가-힣])(?:상 +호|성 +명|주 +소|금 +액|합 +계|전 +화|업 +태|종 +목|품 +명|규 +격|수 +량|단 +가|비 +고|적 +요)(?![가-힣])/g;

/** The web OCR service writes it into its text when it is asked with its public demo key. */
const DEMO_KEY_NOTE = /\[\s*Note:\s*the\s*'[^']*'[^\]]*\]\s*/gi;
/** A thousands comma that was read as a point. Groups that begin with 0 belong to phone numbers, and fuel has 57.968L. */
const POINT_FOR_COMMA = /(?<!\d)([1-9]\d{0,2})[.·](\d{3})(?!\d|\s?[LℓＬ](?![A-Za-z]))/g;

/** "50,OOO원", "2O26-12-18" */
const NUMBER_WITH_O = /(?<![\w.,-])\d[\d,.-]*[Oo][\dOo,.-]*(?![A-Za-z])/g;

/** "245 000" on a page whose thousands are all printed, or read, with a space. */
const SPACED_SUM = /^([^\d\n]*[가-힣][^\d\n]*)(\d{1,3}(?: \d{3})+)(?=[ \t]*원?[ \t]*$)/gm;
function joinThousands(text: string): string {
  if (/\d,\d{3}/.test(text) || (text.match(SPACED_SUM)?.length ?? 0) < 2) return text;
  return text
    .replace(SPACED_SUM, (_, label: string, sum: string) => label + sum.replaceAll(' ', ','))
    .replace(/(?<![\d,]|\d[.-])(\d{1,3}) (\d{3})(?![\d,.-])/g, '$1,$2');
}

/** Forms have a cell for each digit of a business number. */
const DIGITS_APART = /(?<=등록번호[ \t:：|]*)\d(?:[ \t]+-?[ \t]*\d){9}(?!\d)/g;

/** People write "35만원" and "1,200만원" in messages. */
const IN_TEN_THOUSANDS = /\d[\d,.]*[ \t]*[십백천]?[ \t]*[만억][\d, \t십백천만]*원/g;

/** "일금 삼십이만원정" holds also where the figures beside it weren't read. */
const IN_WORDS =
  /(?<![가-힣])일?금[ \t:]*([일이삼사오육칠팔구십백천만억][일이삼사오육칠팔구십백천만억 ]*원)/g;

/** "(주세종유통", "주)세종유통": in a narrow bracket nothing was seen. */
const CUT_FORM =
  /(?<![가-힣])\(주(?=[가-힣A-Za-z0-9]+[ \t]*(?:[\t\n]|$))|(?<![가-힣(])주\)(?=[가-힣A-Za-z0-9])/g;
/** "50 ,000", "87 , 500", "396, 000원", "14,.800" */
const SPACE_IN_SUM =
  /(?<=\d) +, ?(?=\d{3}(?!\d))|(?<=\d),\.(?=\d{3}(?!\d))|(?<=(?<![\d,])\d{1,3}), +(?=\d{3}\s?원)/g;
/** "2226-12-16": the engine sees a 2 in a small 0. */
const YEAR_22 = /(?<!\d)22(?=2\d\s?[-./년]\s?\d)/g;
/** "20226-12-05": one of its digits was seen twice. */
const LONG_YEAR = /(?<!\d)(20)\d(2\d)(?=\s?([-./])\s?\d{1,2}\s?\3)/g;
/** "12윌 02일", "12원 1]일": between a month and a day stands 월, and a day has only figures. */
const MONTH_AND_DAY =
  /(?<![\d,])(?<year>20\d{2} ?년 ?)?(?<month>1?\d) ?(?<letter>[가-힣]) ?(?<day>[0-3\]|lI!(]?[\d\]|lI!(]) ?일(?![가-힣])/g;
const withDays = (text: string) =>
  text.replace(MONTH_AND_DAY, (found, ...groups) => {
    const { year = '', month, letter, day } = groups.at(-1) as Record<string, string>;
    const isMonth = year || letter === '월' || (letter !== '일' && looksLike(letter!, '월'));
    return isMonth ? `${year}${month}월 ${day!.replace(/\D/g, '1')}일` : found;
  });
/** "2026, 12, 4", "2027 1. 5", "2027. 1 5": written by hand, or its points weren't read. */
const LOOSE_DAY =
  /(?<![\d,.-])(20[2-4]\d)(?: ?[.,] ?| +)(1[0-2]|0?[1-9])(?: ?[.,] ?| +)(3[01]|[12]\d|0?[1-9])(?![\d,*A-Za-z]|\.\d|(?!일)[가-힣])/g;
/** Many firms are called after light, and none after a debt, which an engine often sees. */
const MISREAD_LIGHT = /(?<=[가-힣])빚|빚(?=[가-힣])/g;
/** "ｌ 미송합판": the first row's number. */
const MISREAD_FIRST = /^[ｌlI|](?= +[가-힣])/gm;
/** "합계금액 VAT 포함) 470,000" */
const LOST_BRACKET = /(?<!\([^()\n]*)((?:VAT|부가세) ?(?:별도|포함))\)/g;
/** "자진납부 (2096감경)" */
const MISREAD_PERCENT = /(?<=\([1-9]0)9?6(?=\s?(?:감경|경감|감면|할인))/g;
/** "공급자 402,000" is a sum, and nobody's name. */
const MISREAD_SUPPLY = /^공급자(?=[ \t:：]+₩?\d{1,3}(?:,\d{3})+\s*원?$)/gm;
/** The first line with a word in it is a page's title. */
function withTitle(text: string): string {
  const top = text.split('\n').find((line) => /(?:[가-힣] ?){3}/.test(line));
  const title = top && titleOnTop(top);
  return title ? text.replace(top, title) : text;
}

/** "2090 000": no number is written 000. */
const ZEROS_APART =
  /(?<=(?<![\d,.-])\d{1,3}(?:,\d{3})*) 000(?![\d,.-])|(?<=(?<![\d,.-])\d{4}) 000(?![\d,.-])/g;
/** "2717,000" */
const FIRST_COMMA = /(?<![\d,.-])([1-9])(\d{3}),(\d{3})(?![\d,])/g;
/** "스피커\t+\t+7,000\t188,000": a 4 with serifs. */
const MISREAD_FOUR = /(?<=\t)\+(?=\t|\d{1,2}[.,]\d{3})/g;
/** "발신 ; 평촌아카데미" */
const MISREAD_COLON = /^([가-힣][가-힣 ]{1,7}?) ?;(?= )/gm;
/** "상후 .정다운유리": on a crease, the label of a name is a letter off. */
const MISREAD_NAME_LABEL = /(?<=^(?:\[공급(?:받는)?자\] )?)상([가-힣]) ?[.,](?=[가-힣(])/gm;
/** What the engine sees in a wide space. */
const WIDE_SPACE = /(?<=[ \t])_+(?=\S)|(?<=\S)_+(?=[ \t]|$)/gm;
/** "2_16,000" */
const BEFORE_SUM = / ?_(?=\d{1,3},\d{3}(?!\d))/g;
/** "2026.12.8 한빛광고 귀하" are two cells, however close they stand. */
const DAY_BEFORE_NAME =
  /(20\d{2}\s?[-./년]\s?\d{1,2}\s?[-./월]\s?\d{1,2}(?:\s?일|\.)?)[ _]*(?=[가-힣(㈜][^\t\n]{1,24}귀\s?[하중])/g;
/** "2026-12-2807:55" */
const DAY_AND_TIME = /20\d{2}([-./])\d{2}\1\d{2}(?=\d{2}:\d{2})/g;

export function collapseHangulSpaces(text: string): string {
  let clean = text
    .replace(DEMO_KEY_NOTE, '')
    .replace(NUMBER_WITH_O, (number) => number.replace(/o/gi, '0'))
    .replace(IN_TEN_THOUSANDS, (amount) => `${formatAmount(parseKoreanMoneyValue(amount))}원`)
    .replace(IN_WORDS, (found, words: string) => {
      const amount = parseKoreanMoneyValue(words);
      return amount ? `일금 ${formatAmount(amount)}원` : found;
    });
  for (const [spaced, label] of LABELS) clean = clean.replace(spaced, label);
  clean = withHonorific(clean)
    .replace(SHORT_LABEL, (label) => label.replaceAll(' ', ''))
    .replace(DIGITS_APART, (digits) => digitsOf(digits).replace(/^(\d{3})(\d{2})/, '$1-$2-'));
  clean = clean
    .replace(CUT_FORM, '(주)')
    .replace(SPACE_IN_SUM, ',')
    .replace(DAY_AND_TIME, '$& ')
    .replace(DAY_BEFORE_NAME, '$1\t')
    .replace(YEAR_22, '20')
    .replace(LONG_YEAR, '$1$2')
    .replace(LOOSE_DAY, '$1. $2. $3')
    .replace(MISREAD_LIGHT, '빛')
    .replace(MISREAD_PERCENT, '%')
    .replace(LOST_BRACKET, '($1)')
    .replace(MISREAD_FIRST, '1')
    .replace(MISREAD_SUPPLY, '공급가')
    .replace(BEFORE_SUM, ' ')
    .replace(MISREAD_FOUR, '4')
    .replace(MISREAD_COLON, '$1 :')
    .replace(MISREAD_NAME_LABEL, (read, letter: string) => (looksLike(letter, '호') ? '상호 ' : read))
    .replace(WIDE_SPACE, '')
    .replace(ZEROS_APART, '000')
    .replace(FIRST_COMMA, '$1,$2,$3')
    .replace(/^[가-힣 ]{3,20}$/gm, (line) => titleIn(line) ?? line);
  return joinThousands(
    withTitle(withPrintedWords(withDays(clean)))
      .replace(POINT_FOR_COMMA, '$1,$2')
      .replace(POINT_FOR_COMMA, '$1,$2'),
  );
}

export const removeDemoKeyNote = (text: string) => text.replace(DEMO_KEY_NOTE, '').trim();

const DATE = /\s*[년./-]\s*(\d{1,2})\s*[월./-]\s*(\d{1,2})/.source;
/** Of "2026-03-8Z" a digit was misread, and the 8th is a guess. So is the 12th in "2026.12. 12.10". */
const FULL_DATE = new RegExp(`(20\\d{2})${DATE}(?![\\dA-SU-Za-z|\\]]|\\.\\d)`, 'g');
/** On a till's receipt: 26/12/30 17:20. */
const SHORT_DATE = new RegExp(`(?<![\\d./-])(2\\d)${DATE}(?![\\d/-]|\\.\\d)`, 'g');
/** "20261212" in a cell of its own. */
const DATE_TOGETHER = /(?<![^\t\n])(20\d{2})(0[1-9]|1[0-2])([0-3]\d)(?![^\t\n])/g;
/** The year, month and day in cells of their own, as on a handwritten invoice. */
const DATE_IN_CELLS =
  /(?<=년\s*월\s*일[^\n]*\n\s*|^|작성(?:일자?)?[ \t]+)(20\d{2}|(?<=\n\s*)2\d)[ \t]+(1[0-2]|0?[1-9])[ \t]+([12]\d|3[01]|0?[1-9])(?=[ \t]|$)/gm;
/** In a message: 12월 24일, 12/30 14:02, "가나자재 12/29 납품". Elsewhere 3/4 is a size or a page. */
const DAYS_OF_YEAR = [
  /(?<!\d)(\d{1,2})\s*월\s*(\d{1,2})\s*일(?!간|\s*까지)/g,
  /^(\d{1,2})[/-](\d{1,2})(?=[ \t]+\S)/gm,
  // Below 월 and 일, each in a cell of its own.
  /(?<=^월[ \t]+일[ \t][^\n]*\n)(\d{1,2})[ \t]+(\d{1,2})(?=[ \t])/gm,
  /(?<=[ \t)\]])(\d{1,2})\/(\d{1,2})(?=\s+\d{1,2}:\d{2}|\([월화수목금토일]\)|\s*(?:납품|입고|출고|거래|작업|시공|사용|결제|입금|출금|이체|승인)|[ \t]*$)/gm,
];
const DUE_DATE =
  /(?:납부기한|납부기간|납입\s?기[한일]|의견\s?제출\s?기한|납기(?:일|내)?|마감일)\s*[:：~]?\s*(?:(20\d{2}|2\d)\s*[년./-]\s*)?(\d{1,2})\s*[월./-]\s*(\d{1,2})(?![\d,])/;
/** "12/15까지 사전납부시" */
const DAY_UNTIL = /(?<![\d./-])(\d{1,2})\s*[월./-]\s*(\d{1,2})\s*일?\s*까지/;
/** A document that names no year is at most this old, and a bill at most this long overdue. */
const DAYS_BACK = 92;

/** Empty for a day that no month has: a digit was misread. */
function toDay(year: string | number, month: string, day: string): string {
  const text = [`${year}`.padStart(4, '20'), month.padStart(2, '0'), day.padStart(2, '0')].join('-');
  return formatDateYMD(parseDay(text)) === text ? text : '';
}

function dayWithoutYear(month: string, day: string, today: string): string {
  const first = addDays(today, -DAYS_BACK);
  const year = Number(first.slice(0, 4));
  const found = toDay(year, month, day);
  return found >= first ? found : toDay(year + 1, month, day);
}

const ANY_DAY = String.raw`(?:(?:20\d{2}|2\d)\s*[년./-]\s*)?\d{1,2}\s*[월./-]\s*\d{1,2}(?:\s*일)?(?!\d)`;
/** "2026.10.15 ~ 11.14", "검침일 11월 14일": what a bill is for, and not when it was written. */
const BILLED_DAYS = new RegExp(
  [
    `${ANY_DAY}(?:\\s*(?:[~∼～]|부터|에서)\\s*|\\s+[-–]\\s+)${ANY_DAY}`,
    `기간[ \\t:：|]*${ANY_DAY}(?:[^\\d\\n]{0,6}${ANY_DAY})?`,
    `기간\\s*${ANY_DAY}\\s*\\n\\s*${ANY_DAY}`,
    `(?:검침|납기|납부|마감|자동이체|출금)[가-힣]{0,4}[\\s:：|]*${ANY_DAY}`,
  ].join('|'),
  'g',
);

/** "고지일 2027.01.02", "발행일자: 1월 2일" */
const DAY_OF_ISSUE = new RegExp(
  `(?:고지|발행|발급|작성|청구|통지)\\s?(?:년월)?일[자시]?[ \\t:：|]*${ANY_DAY}`,
);

/** The day on which a bill was written; empty where it names only the days that it is for, and when it is due. */
export const findDateOfBill = (text: string, today: string) =>
  findDate(DAY_OF_ISSUE.exec(text)?.[0] ?? '', today) || findDate(text.replace(BILLED_DAYS, ' '), today);

/** "납기 2026-12-24", "유효기간 2026-12-31": when something is to happen. */
const DAY_TO_COME = new RegExp(
  `(?:납기|납품\\s?(?:희망|예정|요청|기한)|유효\\s?기[간한]|입금\\s?기한|결제\\s?기한|만기)[일자]{0,2}[\\s:：|]*${ANY_DAY}`,
  'g',
);

/** "출력: 2026-12-04 09:11", "발급일자 2026-12-05": what was done with the paper later. */
const DAY_OF_COPY = new RegExp(
  `(?:출력|인쇄|조회|발급|전송|재발행)(?:일[자시]?|시[각간])?[\\s:：|]*${ANY_DAY}`,
  'g',
);
/** "거래일자 2026-12-03" beats a day without a label. */
const DAY_OF_TRADE = new RegExp(
  `(?:거래|작성|납품|출고|판매|매출|청구|견적|발주|주문)\\s?(?:년월)?일[자시]?[ \\t:：|]*(20\\d{2})${DATE}(?![\\dA-SU-Za-z|\\]])`,
  'g',
);

/** The day of the document; without a year the latest that has come, for a statement's rows have days too. */
export function findDate(text: string, today: string): string {
  for (const part of [text.replace(DAY_TO_COME, ' ').replace(DAY_OF_COPY, ' '), text]) {
    for (const pattern of [DAY_OF_TRADE, FULL_DATE, SHORT_DATE, DATE_TOGETHER, DATE_IN_CELLS]) {
      for (const [, year, month, day] of part.matchAll(pattern)) {
        const found = toDay(year!, month!, day!);
        if (found) return found;
      }
    }
  }
  const days = DAYS_OF_YEAR.flatMap((pattern) =>
    Array.from(text.matchAll(pattern), ([, month, day]) => dayWithoutYear(month!, day!, today)),
  );
  return (
    days
      .filter((day) => day <= today)
      .toSorted()
      .at(-1) ?? ''
  );
}

export function findDueDate(text: string, today: string): string {
  const labelled = text.match(DUE_DATE);
  const [, year, month = '', day = ''] = labelled ?? [];
  if (!labelled) {
    const until = text.match(DAY_UNTIL);
    return until ? dayWithoutYear(until[1]!, until[2]!, today) : '';
  }
  return year ? toDay(year, month, day) : dayWithoutYear(month, day, today);
}

/** A date as a model writes it. */
export function normalizeOcrDateString(value: unknown): string {
  const text = String(value ?? '').trim();
  const full = text.match(/(20\d{2})\s*[-./년\s]\s*(\d{1,2})\s*[-./월\s]\s*(\d{1,2})/);
  if (full) return toDay(full[1]!, full[2]!, full[3]!);
  const short = text.match(/(?<!\d)(\d{2})\s*[-./]\s*(\d{1,2})\s*[-./]\s*(\d{1,2})(?!\d)/);
  return short ? toDay(short[1]!, short[2]!, short[3]!) : '';
}

export const COMPANY_FORM = /\(주\)|\(유\)|㈜|주식회사|유한회사/g;

/** Not the middle of an account's number. */
export const PHONE = '(?<!\\d|\\d-)(0\\d{1,2})\\s*[-–.)]\\s*(\\d{3,4})\\s*[-–.]\\s*(\\d{4})(?!\\d|-\\d)';
const WHOLE_PHONE = new RegExp(`(?<!\\w)\\(?${PHONE}(?!\\w)`, 'g');
const WHOLE_BIZ_NUMBER = /(?<!\w)\d{3}\s*[-–.]\s*\d{2}\s*[-–.]\s*\d{5}(?!\w)/g;

export const holdsPhoneOrBizNumber = (line: string) =>
  line.search(WHOLE_PHONE) >= 0 || line.search(WHOLE_BIZ_NUMBER) >= 0;

/**
 * Business numbers in the order of the text. Groups with only spaces between them are as often a row's size,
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
export function findAccount(text: string, labels: string): string {
  const pattern = `(?:${labels})\\s*[:：|\\t]?\\s*((?:${BANKS})[가-힣A-Za-z\\s]*[\\d-]{9,22})`;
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
  /(?<!\d)1[568]\d{2}-\d{4}(?!\d)/g,
  // An account, or a phone number without its dashes.
  /(?<![\d,.-])(?:0\d{7,}|\d{11,})(?![\d,])/g,
  /(?<!\d[.,]?)\d[\d.,]*\s?%/g,
  /오[전후]\s?\d{1,2}:?\d{2}(?!\d)/g,
  /(?:전미수액|전잔액|이월잔액|총미수액|현미수액|미수잔액)\s*(?:\([^)]*\))?\s*[:：]?[\d,.\s]*/g,
  /(?:(?:(?<![가-힣])[가-힣]{1,2})?잔액|전[일월]미수[금액]?|전월이월|누적(?:금액)?)[ \t]*[:：]?[ \t]*[\d,]+/g,
  /계좌(?!이체)(?:정보|번호)?\s*[:：]?[가-힣A-Za-z\s]*[\d-]{8,22}/g,
  /카드\s*(?:\(\d{4}\)|\d{4}(?=\s*승인))|(?<=카드[^\n]*[가-힣]카드 ?)\d{4}(?![\d,]|\s?원)/g,
  /(?<=카드\]?\s?)승인\s?\d{4}(?![\d,]|\s?원)/g,
  /(?:(?<![A-Za-z])(?:TEL|FAX)|(?<!안)전화|팩스)\s*[:：.=]?[ \t]*[\d()][\d() \t.-]{6,17}/gi,
  // A single letter is a phone's only as a word of its own before a 0: "3T 10 12000" is 3 mm thick.
  /(?<![A-Za-z0-9])[TFH]\s*[:：.=]?[ \t]*\(?0[\d() \t.-]{6,17}/gi,
  WHOLE_PHONE,
  WHOLE_BIZ_NUMBER,
  /(?<!\w)20\d{2}\s*[년./-]\s*\d{1,2}\s*[월./-]\s*\d{1,2}\s*일?(?!\w)/g,
  /(?<!\w)\d+(?:\s*[-–~]\s*\d+){2,}(?!\w)/g,
];

const withoutCodes = (text: string, gap: string) =>
  NOT_MONEY.reduce(
    (rest, pattern) => rest.replace(pattern, (found) => (found.includes('\n') ? '\n' : gap)),
    text,
  );
/** The text without the numbers that are no amounts of this document: balances, accounts, phones, dates. */
export const stripNonMoneyCodes = (text: string) => withoutCodes(text, ' ');
/** The same numbers as ends of cells: what stands on either side of one isn't one text. */
export const splitAtCodes = (text: string) => withoutCodes(text, '\t');
