/** Work that was done, by the noun that stands for it on paper: 간판 고쳐줬어 is 간판 수리. */

import { endsClause, findVerbs, isPredicate } from '../../korean/verbs';

const DONE = '\\s?(?:줬|주었|주고|드렸|드리고|줌|드림))[가-힣]*(?![가-힣])';
const NOUNS: readonly (readonly [RegExp, string])[] = [
  [new RegExp(`\\s(?:고쳤|고치고(?![가-힣])|고쳐${DONE}`, 'g'), ' 수리'],
  [new RegExp(`\\s(?:달았|달고(?![가-힣])|달아${DONE}`, 'g'), ' 설치'],
  [new RegExp(`\\s(?:깔았|깔고(?![가-힣])|깔아${DONE}`, 'g'), ' 시공'],
  [new RegExp(`\\s(?:갈았|바꿨|(?:갈|바꾸)고(?![가-힣])|(?:갈아|바꿔)${DONE}`, 'g'), ' 교체'],
  [new RegExp(`\\s(?:손봤|(?:손\\s?봐|봐)${DONE}`, 'g'), ' 수리'],
  [new RegExp(`\\s(?:붙였|붙이고(?![가-힣])|붙여${DONE}`, 'g'), ' 부착'],
  [new RegExp(`\\s(?:닦았|닦고(?![가-힣])|닦아${DONE}`, 'g'), ' 청소'],
  // What says no more than that it was made or brought: 배너 해줬어, 명함 뽑아줬어
  [
    new RegExp(
      `(?<=\\S)(?<!\\s[안못])\\s(?:또\\s)?(?:했|끝[냈났]|(?:해|만들어|뽑아|찍어|갖다|가져다)${DONE}`,
      'g',
    ),
    '',
  ],
  [new RegExp(`(?<=수리|보수|교체|설치|시공|철거|청소|제작|작업|점검|AS)\\s?(?:했|해${DONE}`, 'g'), ''],
  // How the price came about: 공사 3300만원 계약했고
  [/(?<=\S)\s+계약(?:했|하고|함|됐|됨)[가-힣]*/g, ''],
];
export const asWork = (title: string) =>
  NOUNS.reduce((named, [told, noun]) => named.replace(told, noun), title);

/** 왔어, 해주기로, 설치하러 갈 거야, 시작하고 */
const tells = (word: string) =>
  /^(?:그중에?|갈|올|[될할]|거\S*|왔\S*|갔\S*|[되돼]\S*)$|(?:기로|[가-힣]러|(?:주|드리)고|달[래라]\S*)$/.test(
    word,
  ) ||
  isPredicate(word) ||
  endsClause(word) ||
  findVerbs(word).some(({ start, mood }) => !start && mood !== 'noun');
/** 간판 | 왔어, 입간판 | 해주기로. 설치하러 갈 거야: how it came about stands on no paper. */
function withoutTelling(title: string): string {
  const words = title.trim().split(/\s+/);
  const last = words.findLastIndex((word) => !tells(word.replace(/[.,!?~]+$/, '')));
  return words.slice(0, last + 1).join(' ') || title;
}

/** What a customer's paper calls it */
export const asItem = (told: string) => withoutTelling(asWork(told));
