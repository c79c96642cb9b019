/** Work that was done, by the noun that stands for it on paper: 간판 고쳐줬어 is 간판 수리. */

import { hasProduct } from '../../books/titles/priced-parts';
import type { Looking } from '../../korean/days';
import { withoutSpans } from '../../korean/text';
import { PAST, type Reading } from './reading';

const DONE = '\\s?(?:줬|주었|드렸|줌|드림))[가-힣]*(?![가-힣])';
const NOUNS: readonly (readonly [RegExp, string])[] = [
  [new RegExp(`\\s(?:고쳤|고쳐${DONE}`, 'g'), ' 수리'],
  [new RegExp(`\\s(?:달았|달아${DONE}`, 'g'), ' 설치'],
  [new RegExp(`\\s(?:갈았|바꿨|(?:갈아|바꿔)${DONE}`, 'g'), ' 교체'],
  [new RegExp(`\\s(?:손봤|(?:손\\s?봐|봐)${DONE}`, 'g'), ' 수리'],
  [new RegExp(`\\s(?:붙였|붙여${DONE}`, 'g'), ' 부착'],
  [new RegExp(`\\s(?:닦았|닦아${DONE}`, 'g'), ' 청소'],
  // What says no more than that it was made or brought: 배너 해줬어, 명함 뽑아줬어
  [new RegExp(`(?<=\\S)\\s(?:또\\s)?(?:했|(?:해|만들어|뽑아|찍어|갖다|가져다)${DONE}`, 'g'), ''],
  [new RegExp(`(?<=수리|보수|교체|설치|시공|철거|청소|제작|작업|점검|AS)\\s?(?:했|해${DONE}`, 'g'), ''],
];
export const asWork = (title: string) =>
  NOUNS.reduce((named, [told, noun]) => named.replace(told, noun), title);

/** 18일로 잡았어, 20일 시공 확정됨, 25일 시공 있음: told as done, and the day is still to come. */
const ARRANGED =
  /잡[았혔힘음]|정[했해함]|예약|약속|주문|의뢰|확정|미[뤘룸]|옮[겼김]|변경|[있없]음|기로|야\s?[했함]/;
const TOLD_AS_DONE = new RegExp(`(?:[${PAST}앗엇햇]\\S*|[줌음됨킴]|아직|(?:미수|외상)(?:으?로)?)[.!~]*$`);
/** 25일 납품함: as notes are written, of what was done and of what is to be done. */
const NOTED = /(?:옴|(?<![포명])함|나감)[.!~]*$/;

/** Where the days of a job are: 18일 배너 해줬어 is behind, 18일 배너 시공 ahead. */
export function lookingOf({ text, facts: { days, times, amounts } }: Reading): Looking {
  const words = withoutSpans(text, [...days, ...times, ...amounts])
    .replace(/[\uE000\s]+/g, ' ')
    .trim();
  if (ARRANGED.test(words)) return 'ahead';
  if (NOTED.test(words)) return 'around';
  return asWork(words) !== words || TOLD_AS_DONE.test(words) ? 'back' : 'ahead';
}

/** 간판 and 공사 may stand for any job, and a 채널 for a 간판. */
const ANY_JOB = /간판|사인|공사|시공|작업|제작/;

/** Whether an open job may be the one that money was received for. One that doesn't say what it was for may be. */
export function mayBeFor(title: string, product: string): boolean {
  if (!hasProduct(title) || / 외 \d+건/.test(title)) return true;
  return (
    ANY_JOB.test(product) ||
    // The end of a word names the thing: the 현수막 of 행사 현수막 and 현수막값.
    product.split(' ').some((word) => title.includes(word.replace(/[값비대]$/, '').slice(-2)))
  );
}
