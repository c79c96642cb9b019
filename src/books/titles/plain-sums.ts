/**
 * Each sum of a text has its reason: it is the price, has moved of it, or is still to come. What follows from the others (the price of one
 * piece, a VAT, what is left) is taken out here, and what stands for a sum (반은, 40만원씩 on three days) becomes one, so that all readers see the
 * same plain words.
 */
import { today } from '../../core/values/dates';
import { findDays } from '../../korean/days';
import { findAmounts } from '../../korean/money/amounts';
import { COUNT, readNumeral, SUM } from '../../korean/money/numerals';
import { isBill } from '../../korean/own-costs';
import { ownVerbs } from '../../korean/own-verbs';
import { withUnits } from '../../korean/said-anew';
import type { Span } from '../../korean/span';
import { collapseSpaces } from '../../korean/text';
import { findVerbs, isOfMoney, saidInFull } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { isWages } from '../documents/carry-over';
import { isOwed } from '../rules/claims/instalments';
import { claimOn } from '../rules/ledger/ledgers';
import { clauseStarts, ENDS } from './clauses';
import { namesThingOf } from './payment-note';
import { namesGoods } from './priced-parts';
import { seemsSpent } from './spending';
import { clientsIn } from './title-client';
import { withoutNetPrice, withoutPartsOfSum, withoutUnitPrice, withPriceInUnits } from './told-sums';

export const won = (sum: number) =>
  sum % 10_000 ? `${sum.toLocaleString('ko')}원` : `${(sum / 10_000).toLocaleString('ko')}만원`;

/** What the first party that is named owes, or is owed. */
const claimsOf = (text: string) => {
  const party = clientsIn(text)[0]?.name ?? '';
  return [true, false].map((isSales) => claimOn(party, isSales)).filter(({ total }) => total > 0);
};

/** 간판값 120만원 중에 일부만 들어왔어: so much has not come. */
const WHOLE_OF_SOME = new RegExp(String.raw`${SUM}\s?중(?:에서?)?\s(?=일부|조금)`);

/** 마영철이 50만원 당겨달래서 30만원만 줬어: he gets it, and was owed no more. */
const WAS_ASKED = new RegExp(String.raw`${SUM}\s?(?=(?:(?!더)\S+\s?)?달(?:래서|라길래|라고\s?해서)\s\d)`);
const withoutAskedSum = (text: string) =>
  WAS_ASKED.test(text) ? text.replace(WAS_ASKED, '').replace(/^(\S{2,})[이가](?=\s)/, '$1한테') : text;

/** 56만원 들어와야 되는데 50만원만 들어왔어: a part of it has come. */
function withPartOfOwed(text: string): string {
  const [owed, come] = findAmounts(text);
  const between = owed && come ? text.slice(owed.end, come.start).trim() : '';
  const [verb] = findVerbs(between);
  const isOwed = verb && isOfMoney(verb) && verb.mood === 'coming' && verb.end === between.length;
  return isOwed && between.endsWith('데') && come!.value < owed!.value
    ? `${text.slice(0, owed!.end).trimEnd()} 중에 ${text.slice(come!.start)}`
    : text;
}

const STAYS_OPEN = new RegExp(`${wordsFor('rest')}|나머[지진]|남[은음았]`);
const IS_LOWERED = new RegExp(`${wordsFor('discount')}|깎|빼|떼`, 'i');
const IS_AGREED = /^\S*(?:에|으?로)\s(?:하기로|했|해\s?[줬드]|계약|합의|얘기)/;
/** 180만원에서 20만원 깎아서 160만원에 계약했고, 견적 150만원인데 140만원에 하기로: that is the price, unless the first one has been billed. */
function withAgreedPrice(text: string): string {
  const [price, off, last] = findAmounts(text);
  if (!price || !off || off.value >= price.value) return text;
  const between = text.slice(price.end, off.start);
  const isOffer = IS_AGREED.test(text.slice(off.start)) && !namesThingOf(between);
  const agreed = isOffer ? off : last;
  if (!agreed || (!isOffer && price.value - off.value !== agreed.value)) return text;
  const isBilled = claimsOf(text).some((claim) => isOwed(claim, price.value));
  return (isOffer || IS_LOWERED.test(text.slice(price.end, agreed.start))) && !isBilled
    ? `${text.slice(0, price.start)}${text.slice(agreed.start)}`
    : text;
}

/** 절반은, 반만, 반씩 */
const SHARE = /(?<![가-힣\d])(?:절반|반)([은을만씩]?)(?=\s)/g;
/** 반은 주고 | 반은 16일에 주기로: of the price that is named before, or of what is open. */
export function withSharesAsSums(text: string): string {
  const shares = [...text.matchAll(SHARE)];
  const sums = findAmounts(text);
  // 간판 240만에 달았고 절반만 받았어: whoever reads a title knows that.
  const isOne = !shares[1] && shares[0]?.[1] !== '씩' && !STAYS_OPEN.test(text.slice(shares[0]?.index));
  if (isOne && sums[0] && !seemsSpent(text, '')) return text;
  const isOfMoneyAt = ({ index }: RegExpMatchArray) => {
    const [verb] = ownVerbs(text.slice(index));
    return verb !== undefined && (isOfMoney(verb) || text.slice(index).startsWith('넣', verb.start));
  };
  if (!shares[0] || !shares.every(isOfMoneyAt) || sums.some(({ start }) => start > shares[0]!.index))
    return text;
  const [claim, other] = claimsOf(text);
  const whole = sums.at(-1)?.value ?? (other ? undefined : claim?.total);
  return whole
    ? text
        .replace(SHARE, (_, particle: string) => `${won(whole / 2)}${particle}`)
        .replace(/(?<=\d[천백만]*원?)(?=\s\d[\d,]*만?원[은을만])/, ' 중에')
    : text;
}

const FALLS_SHORT = /(?<!\S)(?:덜|모자|부족)/;
/** 56만원 중에 50만원 들어왔네 | 6만원 덜 왔어, 총 180만원에 계약금 60만원 받았고 | 잔금 120만원은 설치하고 받기로 했어: what is left follows. */
function withoutRestToldAgain(text: string): string {
  const [price, paid, rest, more] = findAmounts(text).filter(({ role }) => role !== 'vat');
  if (!price || !paid || !rest || more || price.value - paid.value !== rest.value) return text;
  const start = clauseStarts(text).findLast((clause) => clause <= rest.start && clause > paid.end);
  const said = text.slice(start);
  const isRest =
    STAYS_OPEN.test(said) || FALLS_SHORT.test(said) || ownVerbs(said).some(({ mood }) => mood === 'coming');
  return start && isRest && !findDays(said, { today: today() })[0]
    ? saidInFull(text.slice(0, start).replace(ENDS, ''))
    : text;
}

const OF_SEVERAL = new RegExp(`(?<!\\S)(${COUNT}|\\d)\\s?(?:군데|곳|건)(?:에?서)?\\s`);
/** 어제 두 군데서 30만원, 45만원 들어왔어; 명함 세 건 2만5천원 3만원 2만원: nothing makes them one. */
export function paymentsIn(text: string): string[] {
  const sums = findAmounts(text);
  const [several = '', count = ''] = OF_SEVERAL.exec(text) ?? [];
  const isCounted = readNumeral(count) === sums.length;
  const verb = ownVerbs(text).find(({ start }) => start >= (sums.at(-1)?.end ?? 0));
  const isMoved = verb && isOfMoney(verb) && verb.mood === 'done' && !verb.isNegated;
  const isOfGoods = namesGoods(text);
  if (!sums[1] || !(isCounted || (isMoved && !isOfGoods && !isBill(text)))) return [];
  // 배너 두 건 80만원 40만원 받음: the second one may have come of the first.
  const isRow = isCounted && !(isMoved && isOfGoods && !sums[2]);
  const joint = isRow ? IN_A_ROW : /^(?:,|이?랑|하고|[와과])\s$/;
  const isJoined = ({ start }: Span, at: number) => !at || joint.test(text.slice(sums[at - 1]!.end, start));
  if (!sums.every((sum, at) => !sum.role && !sum.per && isJoined(sum, at))) return [];
  const [before, behind] = [text.slice(0, sums[0]!.start).replace(several, ''), text.slice(sums.at(-1)!.end)];
  return sums.map(({ value }) => collapseSpaces(`${before} ${won(value)} ${behind}`));
}

const IN_A_ROW = /^[\s,·/]*(?:(?:이?랑|하고|[와과])\s)?$/;
/** 20일, 30일, 다음달 10일에 40만원씩, 15만원씩 10일 20일에: so much on each of them. */
export function withSumOfEachDay(text: string): string {
  const days = findDays(text, { today: today() });
  const sum = findAmounts(text).find(({ per }) => per === '개');
  const spans: Span[] = sum ? [...days, sum].sort((a, b) => a.start - b.start) : [];
  const isBeside = (at: number) => IN_A_ROW.test(text.slice(spans[at - 1]!.end, spans[at]!.start));
  let [first, last] = [spans.indexOf(sum!), spans.indexOf(sum!)];
  while (first > 0 && isBeside(first)) first--;
  while (last < spans.length - 1 && isBeside(last + 1)) last++;
  const row = spans.slice(first, last + 1).filter((span) => span !== sum);
  if (!row[1]) return text;
  const parts = row.map(({ start, end }) => `${text.slice(start, end).trim()} ${won(sum!.value)}`);
  return `${text.slice(0, spans[first]!.start)}${parts.join(', ')} ${text.slice(spans[last]!.end).trim()}`;
}

/** 320만원에 해주고 부가세 32만원 따로 받았어 */
function withVatOnTop(text: string): string {
  const [price, vat, more] = findAmounts(text);
  if (
    !price ||
    more ||
    vat?.role !== 'vat' ||
    price.value !== vat.value * 10 ||
    !/따로|더\s/.test(text.slice(vat.end))
  )
    return text;
  const sum = `부가세 포함 ${won(price.value + vat.value)}`;
  return collapseSpaces(
    `${text.slice(0, price.start)}${sum} ${text.slice(price.end, vat.start)} ${text.slice(vat.end)}`,
  );
}

/** 380만원에 계약했고 | 15일에 달기로 했어: that is its price, and the work is still to come. */
const IS_AGREED_FIRST = /(?<=\d[천백만]*원?(?:에|으로)\s)(?:계약|합의|하기로)\s?했고\s(?=.*기로)/;

/** At most a price, what has moved of it, and what is still to come. */
export function withPlainSums(text: string): string {
  const told = withPriceInUnits(
    withUnits(withoutAskedSum(text.replace(WHOLE_OF_SOME, '').replace(IS_AGREED_FIRST, ''))),
  );
  const sums = withAgreedPrice(withoutPartsOfSum(withoutNetPrice(withVatOnTop(withPartOfOwed(told)))));
  return withoutRestToldAgain(isWages(sums) ? sums : withoutUnitPrice(sums));
}
