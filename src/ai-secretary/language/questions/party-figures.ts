/** What one party has bought, paid and still owes. */

import { isShop } from '../../../books/titles/new-client';
import { hasProduct } from '../../../books/titles/priced-parts';
import { isFullName } from '../../../korean/names/residents';
import { isNobody, isProductOrSpecWord, PERSON } from '../../../korean/trade-words';
import { wordsFor } from '../../../korean/vocabulary';
import { intent } from '../../intent';
import { askWhichClient, JOB_MONEY, NO_THING } from '../bought';
import { isToDo } from '../events/titled-job';
import { isWord } from '../facts';
import { isAsking, type Reading } from '../reading';
import { anyOf, OPEN_MONEY } from '../words';
import { askedPeriod, isStillToCome, isThisMonth } from './asked-days';
import { isChange, type Rule, wantsAnswer } from './rule';

export const PARTY_MONEY = new RegExp(`${OPEN_MONEY}|매출`);
const BALANCE = new RegExp(`${OPEN_MONEY}|외상|남았|(?:받을|갚을|밀린|남은)\\s*(?:돈|거|것|금액)`);
/** 하늘카페 배너 얼마야 asks for its price, and not for what is open. */
const asksForPrice = (rest: string) =>
  /얼마(?:야|지|예요|에요|였\S*)?[?.!~]*$/.test(rest) && hasProduct(rest) && !BALANCE.test(rest);

/** With half a name, "아크릴 얼마야" asks for a price and not for what 대한아크릴 owes. */
function asksForFigures(reading: Reading): boolean {
  const { text, rest, party, facts, isAnalyticalOrCreative } = reading;
  if (!party.name || isAnalyticalOrCreative || isChange(reading) || isToDo(reading)) return false;
  if (anyOf('방법, 어떻게, 사용법, 언제, 누가, 왜').test(rest) || asksForPrice(rest)) return false;
  return (
    text === party.said ||
    PARTY_MONEY.test(rest) ||
    // 하늘카페 외상 20만원 정리함 tells of it.
    (BALANCE.test(rest) && !facts.amounts.length) ||
    ASKS_FOR_REST.test(text.replace(party.said, '').trim()) ||
    ((party.isNamed || party.branch !== '') && anyOf('얼마, 현황, 조회, 알려').test(rest))
  );
}

/** 하늘카페랑 미소치과 미수 */
function othersNamed({ text, party, facts }: Reading): string[] {
  const named = facts.parties.filter(({ isCertain }) => isCertain);
  const isJoined = named.every(
    ({ end }, at) =>
      !named[at + 1] || /(?:랑|하고|[와과,])\s*$/.test(text.slice(0, named[at + 1]!.start).slice(end - 2)),
  );
  return isJoined ? named.flatMap(({ name }) => (name === party.name ? [] : [name])) : [];
}

export const partyFigures: Rule = (reading) => {
  const { party } = reading;
  if (!party.name || !(asksForFigures(reading) || asksOfPayments(reading))) return undefined;
  const others = othersNamed(reading);
  return intent(
    'query_vendor',
    { vendorName: party.name, ...(others.length && { others }) },
    `💰 [${party.name}] 거래·미수 현황입니다.`,
  );
};

const MONEY_WORD = new RegExp(
  String.raw`돈|얼마|${wordsFor('receive', 'transfer', 'means')}|[금값당](?=\s|[은는이가을를도])|다\s?[냈줬받]`,
);
/** 하늘카페 언제 돈 줬지, 계약금 들어왔나, 아직 안 줬어, 오늘 누가 입금했어: the figures list what came in. */
export function asksOfPayments(reading: Reading): boolean {
  const { rest, party, facts } = reading;
  const moved = facts.verbs.filter(
    ({ verb, mood }) => (verb === 'receive' || verb === 'pay') && mood !== 'coming' && mood !== 'condition',
  );
  return (
    moved.length > 0 &&
    (!facts.amounts.length || (party.name !== '' && isAsking(reading))) &&
    !isChange(reading) &&
    (wantsAnswer(reading) || moved.some(({ isNegated }) => isNegated)) &&
    MONEY_WORD.test(rest) &&
    !/계산서|명세|견적|매출|매입|팔았|샀/.test(rest)
  );
}

/** 얼마 남았죠?, 잔금 얼마예요? while standing before a customer; but 이번 달 얼마 남았어 asks for the profit. */
const ASKS_FOR_REST = new RegExp(
  '^(?:(?:그럼|그러면|이제|지금|아직|여기|총)\\s*)*(?:' +
    [
      `(?:${wordsFor('rest', 'balance')}|남은\\s*(?:돈|금액))(?:[은는이가]|\\s*얼마\\S*|[은는이가]\\s*얼마\\S*)?`,
      '얼마나?\\s*(?:더\\s*)?남\\S*',
      '얼마\\s*(?:더\\s*)?(?:받|주|드리|내|보내)으?면\\s*(?:되|돼|될|됩)\\S*',
      '얼마\\s*(?:더\\s*)?(?:줘야|받아야|보내야|내야)\\s*(?:되|돼|될|됩|하|해)\\S*',
      `${JOB_MONEY.source}[은는이가도]?\\s*(?:지금까지\\s*)?얼마나?\\s*(?:더\\s*)?(?:남|${wordsFor('came')})\\S*`,
    ].join('|') +
    ')[?.!~]*$',
);

export const VAT = /부가(?:가치)?세|[출입]\s?세액/;

/** 래미안 공사비 얼마 받았지, 래미안 공사 얼마 남았어: a job is called by its place, which is no party's name. */
export const placeFigures: Rule = ({ text, party, facts, partiesAt, seesMoney }) => {
  const [place] = facts.spans;
  if (party.name || facts.amounts.length || seesMoney === false || !place || !isWord(place)) return undefined;
  if (place.start > 0 || place.sense || isNobody(place.text)) return undefined;
  if (NO_THING.test(place.text) || VAT.test(place.text)) return undefined;
  const asked = text.slice(place.end).trim();
  if (isProductOrSpecWord(place.text) || !ASKS_FOR_REST.test(asked)) return undefined;
  const [name, ...others] = partiesAt?.(place.text) ?? [];
  // 통장에 얼마 남았어 is about no job.
  if (!name && !JOB_MONEY.test(asked)) return undefined;
  if (name && !others.length) return intent('query_vendor', { vendorName: name, place: place.text });
  if (name) return askWhichClient(place.text, others.length + 1);
  const reply = `🔍 [${place.text}] 거래처나 공사를 장부에서 찾지 못했습니다. 등록된 이름으로 다시 말씀해 주세요.`;
  return intent('none', {}, reply);
};

/** Without a name it is the one just spoken of. The firm's figures would show the customer what others paid. */
export const lastPartyFigures: Rule = (reading) => {
  const { text, party, facts, lastVendor } = reading;
  return (
    !party.name &&
    Boolean(lastVendor) &&
    (ASKS_FOR_REST.test(text) || (!facts.days.length && asksOfPayments(reading))) &&
    intent('query_vendor', { vendorName: lastVendor }, `💰 [${lastVendor}] 거래·미수 현황입니다.`)
  );
};

/** The party's card tells of this month and of what is open today. In the ledger stands every day. */
export const partyOtherSpan: Rule = (reading) => {
  const { rest, party, facts, isAnalyticalOrCreative, isVendor } = reading;
  if (!party.name || isAnalyticalOrCreative || isChange(reading)) return undefined;
  // 어제 대한아크릴에서 아크릴 33만원 매입했어 tells of it.
  if (facts.amounts.length && !isAsking(reading)) return undefined;
  const isOfGoods = /매출|매입|팔았|샀|구[매입]/.test(rest);
  if (!isOfGoods && !asksForFigures(reading) && !asksOfPayments(reading)) return undefined;
  // 지금까지 얼마 팔았어
  const isSoFar = isOfGoods && /지금까지|여태|그동안|이제까지/.test(rest);
  if ((isThisMonth(reading) && !isSoFar) || (isStillToCome(reading) && !isOfGoods)) return undefined;
  const isPurchase = /매입|샀|구[매입]/.test(rest) || isVendor?.(party.name) === true;
  const period = askedPeriod(reading);
  // 작년에 하늘카페에 얼마 팔았어: the ledger would open with the sum of all years.
  if (period && isOfGoods) {
    const { startDate, endDate } = period;
    return intent('query_items', { isSales: !isPurchase, vendorName: party.name, startDate, endDate });
  }
  return intent(
    'open_modal',
    { modalKey: isPurchase ? 'purchase' : 'sales', vendorName: party.name },
    `📒 [${party.name}]의 기간별 내역은 원장에서 보실 수 있어요. 바로 열어드립니다.`,
  );
};

/** 새봄분식 얼마 남았어: the firm's own figures are no answer for somebody who isn't in the books. */
export const unknownParty: Rule = (reading) => {
  const { text, party, facts } = reading;
  const [said = ''] = text.split(' ');
  const name = said.replace(/(?:한테서?|에게서?|에서|[은는이가])$/, '').replace(/[님씨]$/, '');
  return (
    !party.name &&
    !facts.amounts.length &&
    isAsking(reading) &&
    !isNobody(name) &&
    (PERSON.test(name) || isShop(name) || isFullName(name)) &&
    (PARTY_MONEY.test(text) || BALANCE.test(text)) &&
    intent('none', {}, `🔍 [${name}] 거래처를 장부에서 찾지 못했습니다. 등록된 이름으로 다시 말씀해 주세요.`)
  );
};
