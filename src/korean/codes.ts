import { digitsOf } from '../core/values/text';
import { findOnce } from './read-once';
import { findForms, type Span } from './span';
import { oneOf, UNDERSTOOD, withPlainSigns } from './text';
import { FIRM_KIND } from './trade-words';

export type CodeKind =
  | 'phone'
  | 'account'
  /** Of a card, a business, a payment or a door: on no paper for others. */
  | 'private'
  | 'address'
  /** 천원마트: the sum is a part of a shop's name. */
  | 'name'
  /** Of a colour, a car or a document. */
  | 'other';

/** A number that is never money. */
export interface Code extends Span<'code'> {
  code: CodeKind;
}

const LABEL_END = String.raw`(?:\s*(?:번호|NO\.?))?(?:\s*[:：.=#*])?`;
const LABEL_GAP = String.raw`${LABEL_END}\s*`;
/** 천원마트, 5,000원국밥. Apart from its shop only at the beginning, where a price rarely stands: 만원 김밥집 간판. */
const SHOP = `(?:${FIRM_KIND}|할인점|샵|숍|뷔페)집?(?![가-힣]*[값비])`;
const SMALL_SUM = String.raw`(?:[일이삼사오육칠팔구\d]?[백천]|만|\d{3,4}|\d,\d{3}|10,?000)원`;
export const BANK = `${oneOf(`
  농협 국민 신한 우리 하나 기업 산업 IBK KB NH SC SC제일 씨티 대구 iM 부산 경남 광주 전북 제주 수협 신협 새마을 새마을금고 우체국
  카카오 카카오뱅크 토스 토스뱅크 케이뱅크`)}(?:은행|뱅크)?`;

/** Of credit cards. */
export const CARD_COMPANY =
  '(?:신한|KB국민|KB|국민|삼성|현대|롯데|하나|우리|BC|비씨|NH농협|NH|농협|씨티|카카오페이)';

/** Each form with the numbers that stand by themselves. The first that fits has the place. */
const FORMS: [CodeKind, string][] = [
  // 1234-5678-1234-5678, 5361-****-****-1234
  ['private', String.raw`\d{4}-[\d*]{4}-[\d*]{4}-[\d*]{3,4}`],
  ['private', String.raw`카드\s*(?:번호\s*[:：]?\s*)?(?:\(\d{4}\)|\d{4}(?=\s*승인))`],
  // 123-45-67890, 사업자 1234567890, 승인번호 12345678
  ['private', String.raw`\d{3}\s*[-–.]\s*\d{2}\s*[-–.]\s*\d{5}`],
  ['private', String.raw`(?:사업자|승인)${LABEL_GAP}\d{6,}`],
  // 비번 1004, 현관 #1234*
  [
    'private',
    String.raw`(?:비번|비밀번호|암호|패스워드|PW|도어락|출입문|현관|공동현관)${LABEL_GAP}[#*]?\d{3,8}[#*]*`,
  ],
  ['private', String.raw`[#*]\d{3,8}[#*]?|\d{3,8}[#*]`],
  // 010-1234-5678, 02)123-4567, +82 10-1234-5678, 010 1234 5678, 01012345678
  ['phone', String.raw`(?:\((?=0\d{1,3}\)))?(?:0|\+82[\s-]*)\d{1,3}[\s.)–-]*\d{3,4}[\s.–-]*\d{4}`],
  ['phone', String.raw`1[568]\d\d-\d{4}`],
  // 국민 123456-78-901234, 계좌 123456789012
  ['account', String.raw`(?:${BANK}|계좌${LABEL_END})(?:\s*[:：])?\s*(?:\d+(?:-\d+){1,4}|\d{10,16})`],
  // RAL 9016, 팬톤 186C, 5000K
  ['other', String.raw`(?:RAL|PANTONE|팬톤|DIC|NCS|먼셀|색상|컬러)${LABEL_GAP}[\w-]*\d[\w-]*`],
  ['other', String.raw`\d,?\d{3}\s?(?:K|켈빈)`],
  ['other', String.raw`(?:3M\s*)?\d{4}-\d{2,3}`],
  // 101동 1203호, 3층
  ['address', String.raw`(?:\d+동\s?)?\d+\s?(?:동|호(?!점)|번지|층|호실|호선)`],
  ['name', String.raw`(?<![가-힣])${SMALL_SUM}(?:(?<=^[\s${UNDERSTOOD}]*\S+)\s)?${SHOP}`],
  // 20만3500 is money.
  // Of a car: 12가 3456, but not 봉투 10장 8400
  [
    'other',
    String.raw`\d{2,3}[가나다라마거너더러머버서어저고노도로모보소오조구누두루무부수우주바사아자배하허호]\s?\d{4}`,
  ],
  // 우편번호 06236, PO-20261224-003, GS25
  ['other', String.raw`[가-힣]+번호\s*[:：]?\s*\d[\d,-]*`],
  ['other', String.raw`[A-Z]+(?:-\d+)+|[A-Z]{2,}\d+|\d+(?:-\d+){2,}`],
];

/** What a number is called belongs to it. */
const LABEL = new RegExp(
  String.raw`(?:사업자(?:\s?등록)?|등록|전화|연락처|핸드폰|휴대폰|팩스|계좌|카드|우편|차량|TEL|FAX|HP|H\.P)${LABEL_GAP}$`,
  'i',
);

const CODES = FORMS.map(([code, form]) => ({
  code,
  pattern: new RegExp(String.raw`(?<![\w.,-])(?:${form})(?![\w-]|[.,]\d|\s?[만천억원])`, 'gi'),
}));

export const findCodes = findOnce((typed: string): readonly Code[] => {
  if (!/\d|[백천만]원/.test(typed)) return [];
  const text = withPlainSigns(typed);
  return findForms<Code, (typeof CODES)[number]>(text, CODES, ({ index }, { code }) => ({
    kind: 'code',
    start: LABEL.exec(text.slice(0, index))?.index ?? index,
    code,
  }));
});

/** The first number at which somebody can be called, without what it is called. */
export function phoneIn(text: string): string {
  const phones = findCodes(text).filter(({ code }) => code === 'phone');
  const called = phones
    .map(({ start, end }) => text.slice(start, end))
    .find((each) => !/^(?:팩스|FAX)/i.test(each));
  return called?.replace(/^[^\d+(]+/, '') ?? '';
}

/**
 * The published check of the Korean business registration number: its last digit follows from the others, so that most typing
 * errors show.
 */
export function isValidKoreanBizNoChecksum(value: unknown): boolean {
  const digits = [...digitsOf(value)].map(Number);
  if (digits.length !== 10) return false;
  const sum = [1, 3, 7, 1, 3, 7, 1, 3, 5].reduce((total, weight, at) => total + weight * digits[at]!, 0);
  return (10 - ((sum + Math.floor((digits[8]! * 5) / 10)) % 10)) % 10 === digits[9];
}
