/** Which verbs of a sentence are its own, and which are work on goods: 현수막 취소해줘, but 예약 취소 안내판 and 간판 글씨 지우기. */
import { findAmounts } from './money/amounts';
import { FIRM_KIND, isBookWord, isOfTrade, isProductOrSpecWord } from './trade-words';
import { findVerbs, isOfMoney, type VerbSpan } from './verbs';
import { isWordFor } from './vocabulary';

const ENDS_AS_NOUN = /\u11b7$/;
/** 취소, 입금 완료, 알림: no ending says that it is ordered or told. */
function isBare(text: string, verb: VerbSpan): boolean {
  const said = text.slice(verb.start, verb.end);
  return (
    verb.mood === 'noun' ||
    /(?:완료|완|끝|확인)$/.test(said) ||
    (!isOfMoney(verb) && ENDS_AS_NOUN.test(said.normalize('NFD')))
  );
}

/** Any word but one of the books, and none that only joins others: 취소 좀, 입금 건. */
const isName = (word: string) => word.length > 1 && !isBookWord(word);

/** Goods that say something, be it that a bill is paid: 취소 안내문, 입금 완료 도장, 준공 기념 배너. */
const SAYS_SO = /^(?:안내|알림|공지|접수|문구|기념|축하|감사|도장|스탬프|표시|표지|팻말)/;
const IS_PARTY = new RegExp(`${FIRM_KIND}$`);

/**
 * Before goods or work, a bare noun is a part of their name where they say it, or where it has a thing of its own: 입금 완료 도장, 영업시간 변경
 * 스티커. Else it is a state: 입금완료 현수막, 취소 현수막. What was understood before stands between: 취소 | 금강건설 | 현수막.
 */
function isInName(text: string, verb: VerbSpan, verbs: readonly VerbSpan[]): boolean {
  if (verb.verb === 'work' || verb.isNegated || !isBare(text, verb)) return false;
  const [, gap = '', next = ''] = /^(\s?)([가-힣A-Za-z]+)/.exec(text.slice(verb.end)) ?? [];
  if (!next) return false;
  const [before = ''] = /[가-힣]+(?=\s$)/.exec(text.slice(0, verb.start)) ?? [];
  // 견적서 발송 | 간판 300만원
  if (/[서표]$/.test(before) && isBookWord(before)) return false;
  const goods = text.slice(verb.end).trim().split(/\s+/, 2);
  const isSaid = goods.some((word) => SAYS_SO.test(word));
  const isAlone = !before || IS_PARTY.test(before);
  const isState = isOfMoney(verb) || (isAlone && (verb.verb === 'cancel' || verb.verb === 'refund'));
  if (isState && !isSaid) return false;
  // 통행료 납부 안내 is a bill, and 금 매입 배너 a banner.
  const isOfBooks = isOfMoney(verb) || verb.verb === 'sell' || verb.verb === 'buy';
  if (isOfBooks && !(goods.some(isProductOrSpecWord) && (before || isSaid))) return false;
  const other = verbs.find(({ start }) => start === verb.end + gap.length);
  if (!other) return isName(next);
  return other.verb === 'work' ? other.mood === 'noun' : isInName(text, other, verbs);
}

/** What is done to goods as well as to an entry of the calendar. */
const MAY_BE_WORK = /^(?:제거|삭제|수정|변경|이동|지[우워]|빼|없애|고[치쳤쳐]|바[꾸꿔꿨]|옮[기겨])/;
export const isAppointment = isWordFor('appointment');

/** 기존 간판 제거, 전등 바꿨어, 문 여는 방향 변경 35만원: where 금액 고쳤어 and 실측 변경 are about what the program keeps. */
export function isOnGoods(text: string, verb: VerbSpan): boolean {
  if (!MAY_BE_WORK.test(text.slice(verb.start))) return false;
  const [, thing = ''] = /([^\s\d]+?)[을를도]?\s*$/.exec(text.slice(0, verb.start)) ?? [];
  if (!thing || isAppointment(thing) || isBookWord(thing) || /^[그이저]?[거꺼것건]$/.test(thing))
    return false;
  if (isOfTrade(thing)) return true;
  // 전화선 빼고 새로 설치, but not 하늘카페 빼고, whose name is out of sight.
  const isStep = verb.mood === 'link' && /[가-힣]/.test(thing);
  return (verb.mood === 'noun' || isStep) && findAmounts(text.slice(verb.end)).length > 0;
}

export const verbsInNames = (text: string): VerbSpan[] =>
  findVerbs(text).filter((verb, _, verbs) => isInName(text, verb, verbs));

export const ownVerbs = (text: string): VerbSpan[] =>
  findVerbs(text)
    .filter((verb, _, verbs) => !isInName(text, verb, verbs))
    .map((verb) =>
      isOnGoods(text, verb) && !(verb.verb === 'cancel' && verb.mood === 'order')
        ? { ...verb, verb: 'work' }
        : verb,
    );
