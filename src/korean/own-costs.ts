/** What the firm itself pays for: its meals, its van, its rent. Nobody is billed for it. */

import { CARD_COMPANY } from './codes';
import { readOnce } from './read-once';
import { isProductWord, isWorkWord } from './trade-words';
import { wordsFor } from './vocabulary';

/** 개업 선물 화분, 명절 선물세트: given to a client, while 선물세트 박스 may be printed for one. */
export const PRESENT = String.raw`(?:개업|생일|축하|명절|추석|설날?|연말|새해|승진|돌|결혼식?)\s?(?:축하\s?)?(?:선물\s?)?(?:선물(?:\s?세트)?|화분|난|떡|케이크|부조)(?=\s*(?:\d|$))|(?<![가-힣])(?:선물\s?세트(?=\s*(?:\d|$))|상품권(?=\s*(?:\d+\s?[만천]|$)))`;
const DISH =
  '(?:[가-힣]{0,3}(?:밥|국수|냉면|찌개|백반|탕|짬뽕|순대국?|돈까스|떡볶이)|짜장면?|치킨|피자|햄버거|샌드위치|토스트|빵|떡|라면|고기|삼겹살|갈비|과일|음료수?)';
/** "점심 3만원", "점심 김밥 9천원", "커피 9천원 카드", "국밥 먹음 2만원", "라떼 4잔 2만원"; but neither 점심특선 nor 커피숍 */
const MEALS = String.raw`${wordsFor('meal')}|(?<![가-힣])(?:(?:아침|점심|저녁|간식|야식|새참)(?:\s[가-힣]+(?:이랑|하고))?(?:\s${DISH})?(?:\s(?:[둘셋넷](?:이서)?|(?:[두세네]|\d{1,2})\s?(?:명|인분?|그릇)))?|커피|밥)(?=\s*(?:\d|[일이삼사오육칠팔구십만](?:\d|[십백천만일이삼사오육칠팔구]+원?(?![가-힣]))|$|(?:카드|법카|현금|긁|결제|사|돌[렸림]|[쏨쐈])))|(?<![가-힣])먹(?:[음고은]|었)|\d\s?(?:잔|인분|그릇)(?![가-힣])`;
/** Whoever eats pays before he leaves. */
export const isMeal = (words: string) => new RegExp(MEALS).test(words);
/** Whoever has filled up or parked the van has sold nothing for it. */
export const isOfVan = (words: string) =>
  new RegExp(`${wordsFor('fuel', 'road')}|타이어|엔진오일|세차|딱지`).test(words);
/** What comes each month or year on its day. */
const REGULAR = [
  wordsFor('regular'),
  // No VAT of a price that stands before it.
  String.raw`^\s*(?:\S*(?:\d|요일|달)\S*\s)?부가(?:가치)?세(?!\s*[^\s\d])`,
  // Who only ever sends bills: "신한카드 결제일 140만", "행정사 대행료 22만"
  String.raw`(?<![가-힣])${CARD_COMPANY}카드사?(?:에서)?\s*(?:결제[일액]|출금|청구|이용|자동이체|\d+일)|(?<![가-힣])(?:세무|법무|행정|노무|관세)사\s?(?:대행|수수|기장|신고)[료비]`,
  String.raw`(?<![가-힣])세무사(?=\s*(?:\d|$|카드|현금|긁|결제))`,
].join('|');
const BILL = new RegExp(
  [
    PRESENT,
    MEALS,
    wordsFor('wage', 'ownBill'),
    REGULAR,
    '(?:퀵비|택배비|배송비)(?!\\s*(?:\\d\\S*\\s*)?(?:별도|포함|착불|고객))|(?<![가-힣])(?:식사\\s?)?대접(?![가-힣])|(?<![가-힣])접대비?(?![가-힣])',
    // What the firm's own van and machines cost.
    String.raw`(?<![가-힣])(?:차량|차|트럭|포터|봉고|출력기|커팅기|컷팅기|재단기|인쇄기|제본기|재봉틀|미싱|플로터|프린터|복합기|컴퓨터|컴프레[서셔]|콤프레샤|용접기|발전기)\s*(?:수리|고[치친쳤]|A\/?S|부품|정비|검사|보험|렌트|주유|세차|펑크|타이어|엔진|오일|기름|배터리|잉크)(?:\s?교[환체])?`,
  ].join('|'),
);
const isMade = (word: string) => isProductWord(word) && !isWorkWord(word);
/** 월세, 직원 월급: nobody whom the books know by name. A 공과금 수납함 and a 주차비 안내판 are made for a customer. */
export const billIn = readOnce((words: string): string => {
  const { 0: bill = '', index = 0 } = BILL.exec(words) ?? {};
  const [next = ''] = words
    .slice(index + bill.length)
    .trimStart()
    .split(/\s/);
  return isMade(next) ? '' : bill;
});
export const isBill = (words: string) => billIn(words) !== '';
/** 급여, 카드값: until its day it is still to be paid. */
export const isRegularCost = (words: string) => new RegExp(REGULAR).test(billIn(words));
