/** When somebody comes, as the two sides of a chat have agreed: "내일 오전에 와주실 수 있나요?" – "네 10시에 갈게요". */
import { today } from '../core/values/dates';
import { findDays } from './days';
import { findAmounts } from './money/amounts';
import { type Deal, SAYS_YES, sendersOf, type Turn, turnsIn } from './negotiation';
import { isAppointment } from './own-verbs';
import { RULES_OUT } from './said-anew';
import { collapseSpaces } from './text';
import { findTimes } from './times';
import { isPlace, isProductOrSpecWord } from './trade-words';
import { wordsFor } from './vocabulary';

/** Somebody is on his way: 갈게요, 들르겠습니다, 와주세요, 실측 가능할까요. */
const COMES = new RegExp(
  `(?<![가-힣])(?:[가와]\\s?(?:주[세실]|도\\s?[되될돼])|갈게|갈께|가겠|가도록|[가오]면\\s?(?:되|될|돼)|들어[가갈]|도착|출발|오세요|오시|오실|올\\s?수|들[르를러]|찾아|(?:갖다|가져다)\\s?[드놓]|[뵙뵐봬]|${wordsFor('appointment')})`,
);
/** 잔금은 금요일에 드릴게요, 계산서는 말일로 */
const OF_MONEY = new RegExp(
  `${wordsFor('receive', 'transfer', 'pay', 'deposit', 'rest', 'stage')}|보[내냈]|계산서|영수증`,
);

interface Visit {
  by: string;
  day: string;
  time: string;
}

const lastSaid = (text: string, found: readonly { start: number; end: number }[]): string => {
  const held = found.findLast(({ end }) => !RULES_OUT.test(text.slice(end).trimStart()));
  return held ? text.slice(held.start, held.end).replace(/(?:까지|쯤|경|에|으?로)+$/, '') : '';
};

/** What the visit is for: 간판, 실측. */
function workIn(turns: readonly Turn[]): string {
  const words = turns
    .flatMap(({ text }) => text.split(/[^가-힣A-Za-z]+/))
    .map((word) => word.replace(/(?:하러|차|[은는이가을를도에])$/, ''))
    .filter((word) => word && (isAppointment(word) || (isProductOrSpecWord(word) && !isPlace(word))));
  const named = [...new Set(words)].filter((word) => !isAppointment(word));
  return [...named, words.findLast(isAppointment) ?? '방문'].join(' ');
}

/** The day and hour that were named last and that nobody has refused. `isAgreed`: the other side has said yes to them. */
function timeIn(turns: readonly Turn[]): { visit: Visit | undefined; isAgreed: boolean } {
  let visit: Visit | undefined;
  let isAgreed = false;
  for (const { sender, text } of turns) {
    const days = findDays(text, { today: today() });
    const day = lastSaid(text, days);
    const times = findTimes(text);
    const exact = times.filter(({ isRough }) => !isRough);
    const time = lastSaid(text, exact[0] ? exact : times);
    const isAnswer = visit !== undefined && visit.by !== sender && SAYS_YES.test(text);
    // Of "내일 오전이요?" and "네 10시에 갈게요" both hold, of "금요일 2시" and "토요일은요?" the later day.
    if (day || time)
      visit = { by: sender, day: day || (visit?.day ?? ''), time: time || (visit?.time ?? '') };
    else if (days[0]) visit = undefined;
    isAgreed = isAnswer || (day || time ? /(?<=[가-힣])게요|겠|도착|출발/.test(text) : isAgreed);
  }
  return { visit, isAgreed };
}

/** "내일 10시 방문", as one would write it in a title. Nothing where a price is spoken of, or nobody has said when. */
export function visitIn(text: string): Deal | undefined {
  const turns = turnsIn(text);
  const isVisit = turns.some(({ text }) => COMES.test(text));
  if (!turns[1] || !isVisit || turns.some(({ text }) => findAmounts(text)[0])) return undefined;
  const { visit, isAgreed } = timeIn(turns);
  const said = collapseSpaces(`${visit?.day} ${visit?.time} ${workIn(turns)}`);
  return visit && isAgreed ? { senders: sendersOf(turns), said } : undefined;
}

/** When the work is to be done or brought whose price was agreed on: "네 해주세요 수요일까지요". Not when it will be paid. */
export function dueIn(text: string): string {
  const { visit } = timeIn(turnsIn(text).filter(({ text }) => !OF_MONEY.test(text)));
  return visit?.day ? collapseSpaces(`${visit.day} ${visit.time}`) : '';
}
