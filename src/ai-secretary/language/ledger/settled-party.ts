/** Money that has settled what is open: 하늘카페 입금됨. */
import type { Span } from '../../../korean/span';
import { wordsFor } from '../../../korean/vocabulary';
import { intent, type ParsedIntent } from '../../intent';
import { isWord, type Sense } from '../facts';
import { isAsking, type Reading } from '../reading';
import { methodOf } from './entry';
import { isTradeWord } from './goods';
import { MOVES_MONEY } from './refusals';

const IS_ALL = new RegExp(`${wordsFor('receiveAll', 'rest')}|전액|나머지|남은`);
/** What stands for all that is open: 나머지 입금됐어, 남은 돈 다 받았어, 김씨 일당 줬어, 물품대금 다 보냈어. */
const REST = new RegExp(
  `^(?:(?:물품|거래|외상|자재)?대금|전액|나머지|남은|남은\\S|돈|거|것|금액|${wordsFor('labour', 'wage', 'materialCost')})(?:[은는도을를])?$`,
);

/** 12월분 결제함: more may be open than that. */
const isOfMonth = (span: Span) => isWord(span) && /^\d{1,2}월[분치]$/.test(span.text);

const OF_MONEY: readonly (Sense | undefined)[] = ['partial', 'debt', 'credit', 'paid', 'payable'];

/** 하늘카페 입금됨, 삼거리식당 다 갚았어: the sum is the open balance, or is asked for. */
export function readSettledParty(reading: Reading): ParsedIntent | undefined {
  const { facts, party, text, lastVendor = '' } = reading;
  const { verbs, senses, spans, amounts } = facts;
  const last = verbs.at(-1);
  // 돈 받았어, after the job of somebody who owes it; 방금 다 보냈어, after the question what the firm owes
  const isLastOwed =
    last?.verb === 'pay' && !reading.isCustomer?.(lastVendor) && reading.isOwed?.(lastVendor);
  const isLast =
    !party.name &&
    lastVendor !== '' &&
    ((last?.verb === 'receive' && reading.hasOpenSale?.(lastVendor) === true) || isLastOwed === true);
  const vendorName = party.isCertain ? party.name : isLast ? lastVendor : '';
  const isMoved =
    last !== undefined &&
    (last.verb === 'receive' || last.verb === 'pay') &&
    !last.isNegated &&
    (last.mood === 'done' || (last.mood === 'noun' && last === spans.at(-1)));
  if (!isMoved || !vendorName || facts.parties.length > 1 || amounts.length || isAsking(reading))
    return undefined;
  const day =
    facts.days.length === 1 && facts.days[0]!.from === facts.days[0]!.to ? facts.days[0] : undefined;
  const hasBeen = ({ kind, start }: Span) =>
    kind === 'day' && day !== undefined && day.start === start && day.to <= reading.today;
  // 이번 달 대금 다 보냈어: more may be open than that.
  const month = facts.days.length === 1 && !day ? facts.days[0] : undefined;
  const isPrice = (span?: Span) => span !== undefined && isWord(span) && /값(?:을|으로)?$/.test(span.text);
  // What the money was for changes nothing: 현수막 값 받았어, 간판값 받음.
  const isPaidFor = (span: Span) =>
    isWord(span) && (isPrice(span) || isPrice(spans[spans.indexOf(span) + 1])) && isTradeWord(span.text);
  const isOfMoney = (span: Span) =>
    isPaidFor(span) || (isWord(span) && (REST.test(span.text) || OF_MONEY.includes(span.sense)));
  const isUnderstood = (span: Span) =>
    span.kind === 'party' ||
    span === last ||
    isOfMoney(span) ||
    hasBeen(span) ||
    span === month ||
    isOfMonth(span) ||
    // A word that points to the last job: 그거 오늘 다 받았어.
    (isLast && isWord(span) && span.sense === 'just') ||
    (isWord(span) && ['filler', 'all'].includes(span.sense ?? ''));
  // 시안 보냈어 is about no money; 대한아크릴에 바로 보냈어 is, where something is owed.
  const isOwed = last.verb === 'pay' ? reading.isOwed : reading.hasOpenSale;
  const isMoney =
    MOVES_MONEY.test(text.slice(last.start, last.end)) ||
    spans.some(isOfMoney) ||
    isOwed?.(vendorName) === true;
  if (!spans.every(isUnderstood) || !isMoney) return undefined;
  // 전액 is also the answer to how much of that month's.
  const isMonthOnly = (month !== undefined || spans.some(isOfMonth)) && !text.startsWith('전액 ');
  const isAll = !isMonthOnly && (senses.has('all') || IS_ALL.test(text));
  const paymentMethod = methodOf(text, facts);
  return intent('settle_party', {
    vendorName,
    isAll,
    ...(day && { date: day.from }),
    ...(paymentMethod && { paymentMethod }),
  });
}
