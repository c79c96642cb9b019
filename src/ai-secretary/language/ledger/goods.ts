/** What was sold or bought: the words that name nothing else. */
import { isUntaxedCost, isWages } from '../../../books/documents/carry-over';
import { hasProduct } from '../../../books/titles/priced-parts';
import { billIn, isBill } from '../../../korean/own-costs';
import type { Quantity } from '../../../korean/quantities';
import type { Span } from '../../../korean/span';
import {
  ANY_FAMILY,
  BRANCH_SUFFIX_REGEX,
  HIRED_PERSON,
  isProductOrSpecWord,
  isSupply,
  PERSON,
} from '../../../korean/trade-words';
import { endsClause, isPredicate } from '../../../korean/verbs';
import { isWordFor, wordsFor } from '../../../korean/vocabulary';
import { type Facts, isUnread, isVerb, isWord } from '../facts';

/** The particle of whoever was paid or has paid: 대박철물에서, 최사장한테서; but in "120에서 10 빼고" stands a sum. */
export const SAID_AT_PARTY = /(?<=\S{2})(?<!^[\d.,]+)(?:에게서?|에서|한테서?|께)$/;

/** 박군, 김영수씨, but neither 아저씨 nor 글씨 */
const CALLED_BY_NAME = new RegExp(`^${ANY_FAMILY}[가-힣]{0,2}[군씨]님?$`);
/** 윤반장, 박씨: who works is named by his trade, known or not. */
export const isWorkerName = (said: string) => {
  const name = said.replace(SAID_AT_PARTY, '');
  return PERSON.test(name) || HIRED_PERSON.test(name) || CALLED_BY_NAME.test(name);
};

/** 내가, 우리가; 같이 names nobody, and 제일스카이 ends so by itself. */
const NOT_OF_PARTY = /^(?:(?:내|제|우리|저희|같|많|없|높|길|넓|깊)[이가]|\S*스카이)$/;
/** 간호사가, 김과장이; 오셔서, 주고 가셨어: nobody speaks like that of himself. */
export const isSomebody = (span: Span) =>
  isUnread(span) &&
  (/[가-힣](?:셔서|셨\S*|시고|시면서)$/.test(span.text) ||
    (/[가-힣][이가]$/.test(span.text) &&
      !NOT_OF_PARTY.test(span.text) &&
      !isTradeWord(span.text) &&
      !isTradeWord(span.text.slice(0, -1))));

/** 가져왔음, 합해서, 더: what became of the goods is no part of their name. */
const isTold = (span: Span) =>
  isUnread(span) &&
  (isPredicate(span.text) || endsClause(span.text) || /^(?:더|또|새로|다시)$/.test(span.text));
const isModifier = (span: Span) => isVerb(span) && span.mood === 'modifier';
/** What may be a part of the name of goods: 현수막, 600x900, 3장, 시공, 불 안 들어오는. */
const isGoods = (span: Span) =>
  (isUnread(span) && !isTold(span)) ||
  ['size', 'quantity'].includes(span.kind) ||
  isModifier(span) ||
  (isVerb(span) && span.mood === 'noun' && span.verb === 'work');

const MATERIAL = new RegExp(
  `^(?:자재|재료|원단|부자재|시공|수리|작업|설치|제작|디자인|설비|전기|${wordsFor('outsourced')})(?:비|대|비용)?$`,
);
/** Also 현수막값 and 간판값을, which are paid. */
export function isTradeWord(word: string): boolean {
  const what = word.replace(/(?<=..)값(?:을|으로)?$/, '');
  return isProductOrSpecWord(what) || isSupply(what) || MATERIAL.test(what);
}

export interface Goods {
  name: string;
  /** The first word, which may as well be the name of somebody new. */
  first: string;
  /** Words that may be goods as well as anything else. */
  unread: string[];
  /** 5월 행사 현수막: the month is part of the name, and no day of the books. */
  hasDay: boolean;
}

/** Words that stand together and end in one of the trade are goods, whatever they are: 불 안 들어오는 간판 수리. */
export function goodsOf(text: string, { spans, days }: Facts, counted?: Quantity): Goods {
  const isLabel = (span: Span, next?: Span) =>
    isUnread(next) &&
    !text.slice(span.start, span.end).trimEnd().endsWith('에') &&
    days.some((day) => day === span && day.from !== day.to);
  const runs: Span[][] = [[]];
  spans.forEach((span, index) => {
    // 진료시간 수정해서 | 새로 붙여줌, but not 50만원 빼고
    const isStep = isVerb(span) && span.mood === 'link' && text.endsWith('서', span.end) && runs.at(-1)![0];
    if (isGoods(span) || isStep || isLabel(span, spans[index + 1])) runs.at(-1)!.push(span);
    // 번호판 싹 갈았음
    else if (!isWord(span) || span.sense !== 'all') runs.push([]);
  });
  // 받은 거 적어줘, 변기 막힌 거 뚫어줬어: nothing is named behind it, where 불 안 들어오는 간판 is a sign.
  const isOfIt = (span: Span) => isModifier(span) || /^\s?[거것](?:\s|$)/.test(text.slice(span.end));
  for (const run of runs) while (run[0] && isOfIt(run.at(-1)!)) run.pop();
  const slice = ({ start, end }: Span) => text.slice(start, end);
  const wordsOf = (run: readonly Span[]) => run.filter((span) => isWord(span) || isVerb(span));
  const isKnown = (run: readonly Span[]) => {
    const last = wordsOf(run).at(-1);
    return !last || isVerb(last) || isTradeWord(slice(last));
  };
  const unread = runs.flatMap((run) => (isKnown(run) ? [] : wordsOf(run).map(slice)));
  const all = runs.flat();
  // Where goods stand: before their price, with at most what is done with them between: 아크릴판 매입 44만원.
  const isPriced = (run: readonly Span[]) => {
    const last = run.at(-1)!;
    const next = spans
      .slice(spans.indexOf(last) + 1)
      .find(
        (span) =>
          !isVerb(span) &&
          span.kind !== 'day' &&
          !(isWord(span) && span.sense) &&
          !isTold(span) &&
          !isOfIt(span),
      );
    return next?.kind === 'amount' && !BRANCH_SUFFIX_REGEX.test(slice(last));
  };
  const named = runs
    .filter((run) => isKnown(run) || isPriced(run))
    .flat()
    // The 3 of "5만원*3" is no name.
    .filter((span) => span !== counted && (span.kind !== 'quantity' || /\D/.test(slice(span))));
  // The 일당 of "일당 18만원" was read as a part of the sum, and still says what was paid for.
  const isWage = (span: Span) => span.kind === 'amount' && slice(span).startsWith('일당');
  const wage = spans.some(isWage) ? ['일당'] : [];
  const [start] = all;
  return {
    name: [...named.map(slice), ...wage].join(' '),
    first: start && isWord(start) ? slice(start) : '',
    unread,
    hasDay: all.some((span) => span.kind === 'day'),
  };
}

const isForHire = isWordFor('hired', 'rent');
const withoutBill = (words: string) => words.replace(billIn(words), '').split(/\s+/);
/** Nobody keeps accounts with the place where he had lunch, or with who drove the crane. */
export const isOwnCost = (words: string) =>
  // 철거 인부 2명 일당 18만원: whoever is paid by the day works for the firm.
  isWages(words) ||
  ((isBill(words) || isUntaxedCost(words) || words.split(/\s+/).some(isForHire)) &&
    !withoutBill(words).some((word) => hasProduct(word) && !isForHire(word)));
