import { findDays } from './days';
import { findAmounts } from './money/amounts';
import { readText } from './read';
import type { Span } from './span';
import { collapseSpaces, wordsLeft } from './text';
import { findTimes } from './times';
import { isProductOrSpecWord, isWorkWord } from './trade-words';
import { likelihood } from './usage/usage';

const TAKES_BACK = /^[\s,.~!]*이?\s?(?:아니(?:[고라요다야네]|지)?|아뇨|아님|앗|참)[\s,.~!]*$/;

/** 이번달은 어렵고 다음달에, 삼일절은 쉬고 화요일에, 수요일 말고 목요일에 */
export const RULES_OUT =
  /^(?:(?:은|는|에는|엔|이|가)?\s?(?:안\s?[되돼될]|어[려렵]|힘들|곤란|쉬[고는니어]|바[쁘빠]|못\s?[가간갈와오온올하한할해])[가-힣]*|말고)[\s,.]*/;

/** 내일은 신정이라, 월요일은 삼일절이니까: why it is another day. */
const SAYS_WHY = /^([가-힣]+)(?:이라서?|이니까)(?![가-힣])[\s,.]*/;
const saysWhy = (day: string, behind: string) => {
  const [said, reason = ''] = (/[은는이]\s*$/.test(day) && SAYS_WHY.exec(behind)) || [];
  return isProductOrSpecWord(reason) || isWorkWord(reason) ? undefined : said;
};

/** "시트 15만원 아니 12만원", "내일 3시 아니 4시 실측": who corrects himself means the later one of two sums, numbers, days or times. */
export function withoutTakenBack(text: string, today: string): string {
  if (!/아[니뇨]|앗|참|[안못]|어[려렵]|힘들|곤란|쉬|바[쁘빠]|말고|이라|이니까/.test(text)) return text;
  const found: Span[] = [...readText(text), ...findDays(text, { today }), ...findTimes(text)];
  const wrong = found.flatMap((span) => {
    const next = found.find(
      ({ kind, start, end }) =>
        kind === span.kind &&
        start >= span.end &&
        end > start &&
        TAKES_BACK.test(text.slice(span.end, start)),
    );
    return next ? { ...span, end: next.start } : [];
  });
  const ruledOut = found.flatMap((span) => {
    const isWhen = span.kind === 'day' || span.kind === 'time';
    const behind = text.slice(span.end).trimStart();
    const why = isWhen ? saysWhy(text.slice(span.start, span.end), behind) : undefined;
    const [said] = why ? [why] : (isWhen && RULES_OUT.exec(behind)) || [];
    const isOther = found.some(
      ({ kind, start, end }) => kind === span.kind && (start >= span.end || (why && end <= span.start)),
    );
    return said && isOther ? { ...span, end: text.indexOf(said, span.end) + said.length } : [];
  });
  wrong.push(...ruledOut);
  return wrong[0] ? collapseSpaces(wordsLeft(text, wrong)) : text;
}

/** 60 아니고 65만원, 90에서 85로: whoever tells both sums may leave out the unit. */
const SHORT_FORMER = /(?<![\d.,])(\d{2,4})(?=[이가]?\s?(?:아니[라고]|말고|에서)\s?\d{2,4}(?:만|으?로|에\s))/;
const SHORT_SUM = /(?<=\d만원(?:에서|[이가]?\s?(?:아니[라고]|말고))\s?)(\d{2,4})(?=으?로|에\s)/;
/** 깎아줬어 150으로 */
const SET_BEHIND = /((?:깎|내[려렸]|올[려렸])[가-힣]*)\s(\d[\d,.]*[천백만]*원?으?로)(?=[.!~]*$)/;
const SHORT_SET = /(?<![\d.,])(\d{2,4})(?=으로\s?(?:깎|내[려렸]|올[려렸]))/;
export const withUnits = (text: string) =>
  text
    .replace(SET_BEHIND, '$2 $1')
    .replace(SHORT_SET, '$1만원')
    .replace(SHORT_FORMER, '$1만원')
    .replace(SHORT_SUM, '$1만원');

const SETS =
  '변경|수정|정정|조정|고[쳐치]|바[꿔꾸뀌뀜]|증액|감액|인[상하]|올[라랐려렸리린림]|내[려렸리린림]|낮[추춰췄춤]|깎';
const IS_SET = new RegExp(String.raw`^\S*로\s?(?:${SETS})`);
/** 27만원으로 적었는데 | 24만원이 맞아, 27만원으로 적은 거 | 24만원이야, where 27만원으로 하기로 했는데 | 24만원 받았어 changes nothing */
const WAS_NOTED = /^\S+(?:으?로|이?라고?)\s(?:\S+\s){0,2}\S+(?:[은는던]데|[은던]\s?[거것걸][은는]?),?$/;
/** How much it counts, beside how such sentences are usually meant. */
const NOTED = 2;
const IS_AGREED = /^\S*로\s?(?:해\s?[주드]|하기로|합의)/;

/**
 * A new sum for what stands in the books or the calendar: "간판 320 아니고 340만원이야", "거울 90에서 85로 해주기로 했음", "책장 280만원으로 올랐어".
 * `about` says which one it is, and perhaps why.
 */
export function newSumIn(typed: string): { about: string; former?: number; sum: number } | undefined {
  const text = withUnits(typed);
  // 받은 돈 | 20만원: what it was called says which one it is.
  const sums = findAmounts(text).map(({ start, end, value }) => ({
    start: start + Math.max(text.slice(start, end).search(/\d/), 0),
    value,
  }));
  for (const [at, { start, value }] of sums.entries()) {
    const former = sums[at - 1];
    const between = former && text.slice(former.start, start).trimEnd();
    const isInstead =
      between !== undefined &&
      (/^\S+\s?(?:아니|아니[라고]|말고)$/.test(between) ||
        (WAS_NOTED.test(between) && likelihood('change', text, NOTED) > 0.5));
    const isFrom = between !== undefined && /^\S+에서$/.test(between);
    const behind = text.slice(start);
    if (!isInstead && !IS_SET.test(behind) && !(isFrom && IS_AGREED.test(behind))) continue;
    const isFormer = isInstead || isFrom;
    return {
      about: text.slice(0, isFormer ? former!.start : start).trim(),
      ...(isFormer && { former: former!.value }),
      sum: value,
    };
  }
  return undefined;
}
