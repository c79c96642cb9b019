/** Work that was done, by the noun that stands for it on paper: 간판 고쳐줬어 is 간판 수리. */

const DONE = '\\s?(?:줬|주었|드렸))[가-힣]*(?![가-힣])';
const NOUNS: readonly (readonly [RegExp, string])[] = [
  [new RegExp(`\\s(?:고쳤|고쳐${DONE}`, 'g'), ' 수리'],
  [new RegExp(`\\s(?:달았|달아${DONE}`, 'g'), ' 설치'],
  [new RegExp(`\\s(?:갈았|바꿨|(?:갈아|바꿔)${DONE}`, 'g'), ' 교체'],
  [new RegExp(`(?<=수리|보수|교체|설치|시공|철거|청소|제작|작업)\\s?(?:했|해${DONE}`, 'g'), ''],
];
export const asWork = (title: string) =>
  NOUNS.reduce((named, [told, noun]) => named.replace(told, noun), title);

const LINKS: readonly (readonly [RegExp, string])[] = [
  [/(?<=[해아쳐꿔])\s?(?:주|드리)고(?=\s)/, '줬어'],
  [/하고(?=\s)/, '했어'],
  [/고치고(?=\s)/, '고쳤어'],
  [/달고(?=\s)/, '달았어'],
];
/** What was done before money is named: the 전등 교체 of "전등 교체해주고". Empty where only money is told of. */
export function workDoneIn(words: string): string {
  const told = ` ${LINKS.reduce((text, [link, past]) => text.replace(link, past), `${words} `).trim()}`;
  const work = asWork(told);
  return work === told ? '' : work.replace(/\s+/g, ' ').trim();
}
