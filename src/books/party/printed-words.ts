/** What papers call themselves, their two sides and their sums, also with a letter that an engine took for one that looks like it. */
import { FIRST_SYLLABLE, isHangulSyllable } from '../../core/values/hangul';
import { withoutSpaces } from '../../core/values/text';

const TITLES = (
  '거래명세서 거래명세표 세금계산서 전자세금계산서 견적서 발주서 주문서 납품서 청구서 대금청구서 영수증 매출전표 카드매출전표 ' +
  '입금확인증 이체확인증 송금확인증 단가표 가격표 요금표 가격안내'
).split(' ');
const SIDES = ['공급자', '공급받는자', '발주처', '발주자', '수주처', '수주자'];
const SUMS = [
  '합계',
  '총액',
  '총계',
  '세액',
  '금액',
  '부가세',
  '부가가치세',
  '공급가액',
  '합계금액',
  '총합계',
  '결제금액',
  '승인금액',
  '판매금액',
  '청구금액',
];
const FIELDS = (
  '사업자등록번호 등록번호 사업장소재지 납품장소 납품일자 납품일 거래일자 작성일자 승인번호 납부기한 납부기간 납부번호 전자납부번호 납부금액 납부세액 고지금액 ' +
  '납부하실 납부할 납기일 납기내 납기후 대표자 담당자'
).split(' ');
/** One letter off from one of these, and a word of its own. */
const OTHERS = ['주문처', '납품처', '청구처', '견적처', '주문자', '공급가', '단가', '통계', '소계', '금일'];
const PRINTED = [...TITLES, ...SIDES, ...SUMS, ...FIELDS];
const WORDS = new Set([...PRINTED, ...OTHERS]);

const partsOf = (syllable: string) => {
  const code = syllable.charCodeAt(0) - FIRST_SYLLABLE;
  return [Math.floor(code / 588), Math.floor((code % 588) / 28), code % 28];
};
/** Of a syllable's two or three parts, one differs. */
export const looksLike = (read: string, letter: string) =>
  isHangulSyllable(read) && partsOf(read).filter((part, at) => part !== partsOf(letter)[at]).length === 1;

function printed(text: string, words: readonly string[]): string | undefined {
  const read = withoutSpaces(text);
  if (WORDS.has(read)) return words.find((word) => word === read);
  return words.find((word) => {
    const [wrong, ...more] = [...word].flatMap((letter, at) => (letter === read[at] ? [] : [at]));
    return (
      word.length === read.length &&
      wrong !== undefined &&
      !more.length &&
      looksLike(read[wrong]!, word[wrong]!)
    );
  });
}

/** The title that a whole line or cell is. */
export const titleIn = (text: string) => printed(text, TITLES);
/**
 * The title that the first line of a page ends with: "도시가스 요금 청구시". There "발주자" labels nobody, and was read of
 * "발주서".
 */
export function titleOnTop(line: string): string | undefined {
  const [, order] = /^(발주|주문)[가-힣]$/.exec(withoutSpaces(line)) ?? [];
  if (order) return `${order}서`;
  const [, before = '', last = '', next = ''] = /^([^\t]*\s)?([^\s]+)(\t.*)?$/.exec(line.trim()) ?? [];
  const title = titleIn(last);
  return titleIn(line) ?? (title && before + title + next);
}
/** The label of a side that a whole cell is. */
export const sideLabelIn = (text: string) => printed(text, SIDES);
/** The label of a sum that a whole cell is. */
export const sumLabelIn = (text: string) => printed(text, SUMS);

/** Longer words are like no others. A short one is a label where its figure follows: "함계 160,000", "남기내 금액 82,600". */
const PRINTED_WORD =
  /(?<![가-힣])(?:[가-힣]{4,8}(?![가-힣])|[가-힣]{2,3}(?=(?:[ \t:：]|금액|\([^)\n]*\))*[₩\\]?[1-9]))/g;
/** What papers print, as they print it. An engine takes one letter for another that looks like it. */
export const withPrintedWords = (text: string) =>
  text.replace(PRINTED_WORD, (word) => printed(word, PRINTED) ?? word);

/** "한빛광고기획 귀히" */
export const withHonorific = (text: string) =>
  text.replace(/(?<=[가-힣)]{2} *)귀([가-힣])(?= *(?:\t|$))/gm, (read, last: string) => {
    const letter = [...'하중'].find((each) => each === last || looksLike(last, each));
    return letter ? `귀${letter}` : read;
  });
