/** What the very goods of a quote's row cost the firm. A price for anything else tells nothing of its margin. */

import { perRecord } from '../../core/data/event-views';
import { hasFinancePermission } from '../../core/user/rights';
import { splitVat } from '../../core/values/money';
import { compactName } from '../../core/values/text';
import { readText } from '../../korean/read';
import { wordsLeft } from '../../korean/text';
import { isOnlyFigures, withUnits } from './measures';
import { type CleanSubcontractRecord, getCleanSubcontractRecords, hasRequestText } from './subcontract';

/** What people say around a thing when they ask for its price or tell it. Any other word may be part of its name. */
const TALK =
  /^(?:안녕|사장|대표|실장|과장|부장|얼마|단가|가격|견적|비용|원가|문의|부탁|요청|알려|주세요|주실|가능|혹시|이거|이건|그건|제작|가공|재단|규격|사이즈|수량|두께|[은는이가요]$|나[와오옵]|이요|입니다|이에요|예요|네$|넵|넹|예$|감사|각각|씩|당$|정도)/;

interface Goods {
  words: string[];
  /** Lengths in millimetres, areas, volts, in one order. */
  measures: string;
  /** For one of them, without VAT; 0 where more than one price is named, or one for several or by the metre. */
  cost: number;
}

function goodsIn(text: string): Goods {
  const spans = readText(text);
  const measures: string[] = [];
  const costs: number[] = [];
  let pieces = 1;
  let isEach = false;
  for (const span of spans) {
    if (span.kind === 'size')
      measures.push(
        ...(span.sides.length ? span.sides.map(String) : [compactName(text.slice(span.start, span.end))]),
      );
    if (span.kind === 'quantity' && span.measure === '개') pieces = Math.max(pieces, span.value);
    else if (span.kind === 'quantity')
      measures.push(span.measure === 'm' ? `${span.value * 1000}` : `${span.value}${span.measure}`);
    if (span.kind !== 'amount' || span.isBare) continue;
    isEach ||= span.per === '개';
    costs.push(span.per && span.per !== '개' ? 0 : span.value);
  }
  const isWithVat = spans.some((span) => span.kind === 'vat' && span.mode === 'inclusive');
  const cost = costs.length === 1 && (pieces === 1 || isEach) ? costs[0]! : 0;
  return {
    words: (wordsLeft(text, spans).match(/[가-힣A-Za-z0-9㎡]+/g) ?? [])
      .filter((word) => !TALK.test(word))
      .map((word) => word.toLowerCase()),
    measures: measures.sort().join(' '),
    cost: isWithVat ? splitVat(cost).supply : cost,
  };
}

/** A price list has the number of pieces behind the name, and the price of one. */
const PIECES_OF_LIST = /\s*\(수량 [^)]*\)$/;

/** An answer that names a thing or a size of its own speaks of that, and not of what was asked. */
function offered(record: CleanSubcontractRecord): Goods {
  const { cleanReply, cleanReq, sizes, thickness } = record;
  const answer = goodsIn(withUnits(cleanReply));
  const asked = hasRequestText(record) ? cleanReq : [...sizes, ...thickness].join(' ');
  const isListed = PIECES_OF_LIST.test(asked);
  const question = goodsIn(asked.replace(PIECES_OF_LIST, ''));
  const both = goodsIn(`${asked} / ${withUnits(cleanReply)}`);
  return {
    words: answer.words.length ? answer.words : question.words,
    measures: answer.measures || question.measures,
    cost: isOnlyFigures(cleanReply) ? 0 : isListed ? answer.cost : both.cost,
  };
}

const offerOf = perRecord(offered);

/** 아크릴 of 투명아크릴, and 투명아크릴 of 아크릴 and 투명. */
const isAmong = (word: string, others: readonly string[]) =>
  others.join('').includes(word) || others.reduce((rest, other) => rest.replace(other, ''), word) === '';

const areSame = (some: readonly string[], others: readonly string[]) =>
  some.length > 0 &&
  some.every((word) => isAmong(word, others)) &&
  others.every((word) => isAmong(word, some));

export interface KnownCost {
  cost: number;
  record: CleanSubcontractRecord;
}

/** The latest cost of the same goods in the same size. */
export function costOf(text: string): KnownCost | undefined {
  if (!hasFinancePermission()) return undefined;
  const goods = goodsIn(text);
  const [first] = goods.words;
  if (!first) return undefined;
  let latest: KnownCost | undefined;
  for (const record of getCleanSubcontractRecords()) {
    if (latest && latest.record.date >= record.date) continue;
    // Most are of other goods, and needn't be read.
    if (!compactName(record.searchText).includes(first.slice(0, 2))) continue;
    const { words, measures, cost } = offerOf(record);
    if (cost > 0 && measures === goods.measures && areSame(words, goods.words)) latest = { cost, record };
  }
  return latest;
}
