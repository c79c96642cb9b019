/** Where the clauses of a text begin, also as a hurried hand writes them: 계약금 50만 입금 | 중도금 30만 입금. */
import { IN_PAST } from '../../korean/looking';
import { ownVerbs } from '../../korean/own-verbs';
import { isOfTrade } from '../../korean/trade-words';
import { likelyNames } from '../../korean/usage/usage';
import { wordsFor } from '../../korean/vocabulary';

export const LINK = /(?:고|는데|지만|[아어해]서)$/;
/** 계약금 100만원, | 입금 / | 220만원이고 | 시공은 6일이고 | */
const SEPARATOR =
  /(?:[.,!]|\s\/|\s(?:그리고|근데|그런데))(?=\s)|(?<=\d[천백만]*원?)\s?\((?=\d\S*\s[가-힣])|(?<=\d[천백만]*원?(?:에|으로)?\s)(?:완료|끝|계약(?=\s\d))(?=\s)|(?<=\d[천백만]*원?|\d일|[요화수목금토일월]일|욜)(?:이고|인데|이야|이에요|예요|입니다|임|이래)(?=\s)/g;
/** 잡아주고 왔어 |, 준다고 하네 | */
export const ENDS = /(?:[\s,.!/(]|\s(?:그리고|근데|그런데))+$/;
const JOINT =
  /^(?:\s(?:[왔갔]|하[네셔]|[했함카캤칸])[가-힣]*(?=\s|$))?[\s,.!/]*(?:(?:그리고|근데|그런데)\s)?/;

/** 실측 있고, 상담 가는데, 120만원 청구했어 */
const TOLD = new RegExp(
  `(?<!\\S)(?:[가-힣]+(?:고|는데|지만)|[가-힣]*${IN_PAST}(?:어요?|다|음|네요?|습니다|데이?))(?=[\\s,])`,
  'g',
);

/** 계약금 50만 입금 | 중도금 30만 입금 */
const NEXT_STAGE = new RegExp(
  `(?<=\\d[천백만]*원?\\s)${wordsFor('transfer', 'receive')}(?=\\s${wordsFor('deposit', 'rest')}\\s\\d)`,
  'g',
);

/** Where the clauses of a text begin. */
export function clauseStarts(text: string): number[] {
  const verbs = ownVerbs(text).filter(
    ({ verb, mood, start, end }) =>
      (['done', 'coming'].includes(mood) && text[end - 1] !== '던') ||
      // 금요일 1시로 잡아줘 | 6만원 받기로 했어
      (mood === 'order' && verb === 'add' && /^\s\d/.test(text.slice(end))) ||
      (mood === 'link' && LINK.test(text.slice(start, end))),
  );
  // 우진광고, 하람고
  const isName = (at: number) =>
    likelyNames(text).some(({ start, likelihood }) => start === at && likelihood > 0.5);
  const told = Array.from(text.matchAll(TOLD)).filter(
    ({ 0: word, index }) =>
      word.length > 1 && !['그리고', '그런데'].includes(word) && !isOfTrade(word) && !isName(index),
  );
  const ends = [
    ...verbs.map(({ end }) => end),
    ...[...told, ...text.matchAll(SEPARATOR), ...text.matchAll(NEXT_STAGE)].map(
      ({ 0: said, index }) => index + said.length,
    ),
  ];
  const starts = ends.map((end) => end + JOINT.exec(text.slice(end))![0].length);
  return [...new Set([0, ...starts])].filter((start) => start < text.length).sort((a, b) => a - b);
}
