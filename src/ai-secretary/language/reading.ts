/** What a sentence is about, worked out once for all rules. */
import type { AiLedgerSpec } from '../types';
import { findParty, isFullName, type NamedParty } from './parties';
import { anyOf, hideName } from './words';

/** What the assistant knows besides the sentence. */
export interface Surroundings {
  today: string;
  /** Known party names, longest first. */
  parties: readonly string[];
  /** The entry whose card waits for a yes. */
  ledgerDraft?: AiLedgerSpec | null;
  /** The party of the last command. */
  lastVendor?: string;
  /** Whether a party has only ever sold to the firm. */
  isVendor?: (party: string) => boolean;
}

export interface Reading extends Surroundings {
  text: string;
  /** The text with the party's name hidden: for dates, and for the words that make a title. */
  rest: string;
  party: NamedParty;
  /** A question that a model answers better: analysis, advice, writing, prices, corrections, memory. */
  isAnalyticalOrCreative: boolean;
  /** For the books and not for the calendar. */
  isLedgerOnlyRequest: boolean;
  isExplicitScheduleCreate: boolean;
  isQuoteDraftRequest: boolean;
}

const ANALYTICAL = anyOf(
  '비교, 분석, 추천, 조언, 바쁜, 중요한, 문구, 써줘, 작성해, 초안, 어때, 어떨까, 설명해, 요약해서, 정중하게, 독촉, 아니라, ' +
    '아니고, 틀렸, 잘못, 수정해, 바로잡, 기억해, 기억하, 외워, 학습, 앞으로, 잊어, 기억 삭제, 기억 지워, 적정, 봐줘, 보통, ' +
    '평균, 시세, 과거 견적, 견적 내역, 단가, 얼마에, 얼마였, 얼마쯤, 하청, 원가, 마진',
);
/** "Don't put it on the calendar." */
const OFF_CALENDAR = /달력\s*에?\s*(?:일정\s*(?:으로)?)?\s*(?:등록하지|넣지|올리지)\s*말/;
const LEDGER = anyOf('거래 내역, 거내 내역, 매출 내역, 매입 내역, 장부, 원장');
/** "On the calendar too" belongs to an order for something else. */
const CALENDAR = /일정|스케줄|달력(?!에?도)|캘린더/;
const ADDS_TO_CALENDAR = anyOf('잡아, 등록, 추가, 넣어, 올려, 기록, 만들어');
export const EVENT_WINDOW =
  /(?:새\s*일정|일정\s*등록\s*창|일정\s*창).*(?:열어|띄워|보여)|일정\s*(?:등록\s*)?창$/;
export const OPENS_WINDOW = /창\s*(?:만\s*)?열어/;
const QUOTE_WORK = anyOf('써 줘, 작성, 만들어, 뽑아, 짜 줘, 초안, 대신, 생성, 채워');
const QUOTE_WINDOW = anyOf('관리 창, 관리 열어');

export const isOffCalendar = (text: string) => OFF_CALENDAR.test(text);
export const isForLedgerOnly = (text: string) => LEDGER.test(text) || isOffCalendar(text);
export const isCalendarOrder = (text: string) =>
  !isForLedgerOnly(text) && CALENDAR.test(text) && ADDS_TO_CALENDAR.test(text);

/** 해줘~ ㅋㅋ */
const DECORATION = /(?<=\S)[\s~^ㅋㅎㅠㅜㅇ]+$/;
const COUNTS = ['한', '두', '세', '네', '다섯', '여섯', '일곱', '여덟', '아홉', '열', '열한', '열두'];
/** Standing alone, so that 네 시안 and 한시적 keep their letters, and 한 장에 its "each". */
const COUNT = new RegExp(
  `(?<![가-힣])(${COUNTS.toReversed().join('|')})\\s*` +
    '(?=시(?:\\s|$|에|로|반|까지|부터|쯤)|(?:개|장|매|대|벌|세트|박스|롤)(?:\\s|$))',
  'g',
);
const NUMERALS = '영일이삼사오육칠팔구';
const POWERS: Record<string, number> = { 십: 10, 백: 100, 천: 1000 };
const NUMERAL = `[${NUMERALS.slice(1)}십백천]`;
/** 이백오십 → 250 */
function numberOf(words: string): number {
  let [sum, digit] = [0, 0];
  for (const sign of words) {
    const power = POWERS[sign];
    sum += power ? (digit || 1) * power : 0;
    digit = power ? 0 : NUMERALS.indexOf(sign);
  }
  return sum + digit;
}

const NOUN_ORDERS = '등록|추가|반영|기장|입력|처리|기록|변경|삭제|취소|이동|연기|완료';
/** The many ways to ask for something end in 해줘: 잡아놔, 넣어줄래?, 등록 부탁드려요, 처리좀. */
const plainOrder = (text: string) =>
  text
    .replace(/(?<=[가-힣])\s*좀(?:\s+(?=\S+$)|$)/, ' ')
    .trimEnd()
    .replace(new RegExp(`(${NOUN_ORDERS})\\s*(?:부탁|바람|바랍)\\S*$`), '$1해줘')
    .replace(
      /(?<=[해아어여려워겨뤄꿔써])\s*(?:놔(?:\s*줘)?|놓아\s*줘|둬|줄래요?|줘[요라]|주라|주실래요|주시겠어요|주십시오)[.!?]*$/,
      '줘',
    );

/** Korean keyboards can be left typing full-width figures: １월 ５일. */
const halfWidth = (text: string) =>
  text.replace(/[０-９，．：／]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) - 0xfee0));

const DAY_COUNTS: Record<string, number> = {
  하루: 1,
  이틀: 2,
  사흘: 3,
  나흘: 4,
  닷새: 5,
  열흘: 10,
  보름: 15,
};
const DAY_COUNT = new RegExp(
  `(?<![가-힣])(${Object.keys(DAY_COUNTS).join('|')})(?=\\s*(?:뒤|후|전)(?:\\s|에|로))`,
  'g',
);

/** Dates as people write them: 27.1.8, 27-01-08, 20270108, 1/11(월), 1월 11일 월요일, 차주 월요일. */
const plainDates = (text: string) =>
  text
    .replace(DAY_COUNT, (_, word: string) => `${DAY_COUNTS[word]}일`)
    .replace(/\((\d{1,2}\/\d{1,2})\)/g, ' $1 ')
    .replace(/(?<![\d.,])(20\d\d)(0[1-9]|1[0-2])(0[1-9]|[12]\d|3[01])(?!\d|,\d|\s*원)/g, '$1-$2-$3')
    .replace(
      /(?<![\d.,/])'?(2\d)\s?[./년]\s?(0?[1-9]|1[0-2])\s?[./월]\s?(0?[1-9]|[12]\d|3[01])(?![\d/])/g,
      '20$1.$2.$3',
    )
    .replace(/(?<![\d-])(2\d-(?:0\d|1[0-2])-[0-3]\d)(?![\d-])/g, '20$1')
    .replace(/(?<![가-힣])(?:차주|내주)(?=\s*[일월화수목금토]요일|에)/g, '다음 주')
    .replace(/(?<![가-힣])(?:돌아오는|오는|다음)\s+(?=[일월화수목금토]요일)/g, '')
    .replace(/(\d일|\d[./]\d{1,2})\s*(?:\([일월화수목금토](?:요일)?\)|[일월화수목금토]요일)/g, '$1');

/** 천원마트 is a shop. */
const WON = '\\s*원(?:$|[^가-힣]|[정씩에을이]|짜리|어치|으로)';
const BARE_TEN_THOUSAND = new RegExp(
  `(?<=^|[가-힣]\\s)만(?=${WON}|\\s*(?:\\d\\s*천|${NUMERAL}+${WON}))`,
  'g',
);
const TEN_THOUSANDS = new RegExp(
  `(?<![가-힣\\d])(?:${NUMERAL}+(?=\\s*만(?:${WON}|\\s*(?:\\d|${NUMERAL}+${WON})))|${NUMERAL}*[십백천]${NUMERAL}*(?=\\s*만(?:\\s|$)))`,
  'g',
);
const THOUSANDS = new RegExp(`(?:(?<=\\d만)|(?<![가-힣\\d]))${NUMERAL}*[십백천](?=${WON})`, 'g');
/** The 삼사십 of 30 or 40 is no number. */
const digitsOf = (words: string) =>
  new RegExp(`[${NUMERALS}]{2}`).test(words) ? words : String(numberOf(words));

/** 만 5천원, 삼십만 오천원, 3십만원 */
const spellOutSums = (text: string) =>
  text
    .replace(/(?<=[\d백천만])\s*우너/g, '원')
    .replace(/(?<=\d),(?=\d{3}\s*[만천])/g, '')
    .replace(/(?<!\d)(\d)십(\d?)(?=\s*만)/g, (_, tens: string, ones: string) => tens + (ones || '0'))
    .replace(BARE_TEN_THOUSAND, '1만')
    .replace(TEN_THOUSANDS, digitsOf)
    .replace(THOUSANDS, digitsOf);

/** Days, hours and sums as people type them: 낼 두시, 담주 화욜, 삼십만원어치. */
const spellOut = (text: string) =>
  spellOutSums(text)
    .replace(/(?<=[만원])\s*어치/g, '')
    .replace(/(?<![가-힣])정오(?=에|\s)/g, '12시')
    .replace(/(?:내일|낼)\s*모레/g, '모레')
    .replace(/(?<![가-힣])낼(?=[\s까])/g, '내일')
    .replace(/(?<![가-힣])[다담]담\s?(?=[주달])/g, '다다음')
    .replace(/(?<![가-힣])담\s?(?=[주달])/g, '다음')
    .replace(/(?<=[일월화수목금토])욜/g, '요일')
    .replace(COUNT, (_, word: string) => String(COUNTS.indexOf(word) + 1));

/** A party may be named as in the list that opens while one types: @하늘카페. */
const MENTION_SIGN = /(?<!\S)@(?=[^\s@])/g;

export function readSentence(said: string, surroundings: Surroundings): Reading {
  const typed = halfWidth(said).trim().replace(MENTION_SIGN, '').replace(DECORATION, '');
  const order = plainOrder(typed);
  // A note stays as it was typed.
  const text = /포스트잇|메모(?![지리])/.test(order) ? order : plainDates(spellOut(order));
  const party = findParty(text, surroundings.parties);
  const rest = hideName(text, party.said);
  // 한솔문구 asks for no 문구, but a piece of a name may as well be the order's own word.
  const words = isFullName(party) ? rest : text;
  const isExplicitScheduleCreate =
    isCalendarOrder(words) && !EVENT_WINDOW.test(text) && !OPENS_WINDOW.test(text);
  return {
    ...surroundings,
    text,
    party,
    rest,
    isAnalyticalOrCreative: ANALYTICAL.test(words),
    isLedgerOnlyRequest: isForLedgerOnly(words),
    isExplicitScheduleCreate,
    isQuoteDraftRequest:
      !isExplicitScheduleCreate &&
      words.includes('견적') &&
      QUOTE_WORK.test(words) &&
      !OPENS_WINDOW.test(text) &&
      !QUOTE_WINDOW.test(text),
  };
}
