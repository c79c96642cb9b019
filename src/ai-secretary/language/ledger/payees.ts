/** Who was paid, where the books don't know him yet. */

import { isWages } from '../../../books/documents/carry-over';
import { guessNewClient, isShop } from '../../../books/titles/new-client';
import { hasProduct } from '../../../books/titles/priced-parts';
import { shopIn } from '../../../books/titles/spending';
import type { Code } from '../../../korean/codes';
import { withNewName } from '../../../korean/names/parties';
import { isFullName } from '../../../korean/names/residents';
import type { Span } from '../../../korean/span';
import { wordsLeft } from '../../../korean/text';
import {
  HIRED_PERSON,
  isByTradesman,
  isNobody,
  isProductWord,
  isSupplyShop,
  PERSON,
} from '../../../korean/trade-words';
import { isPredicate } from '../../../korean/verbs';
import { wordsFor } from '../../../korean/vocabulary';
import { type Facts, isWord, type Word } from '../facts';
import { type Reading, readSentence } from '../reading';
import { PAYS_TRADE } from '../words';
import { optionsFor } from './entry';
import { goodsOf, isOwnCost, isThing, isTradeWord, isWorkerName, MATERIAL, SAID_AT_PARTY } from './goods';
import { ARRIVES, PAID_IN_SHOP } from './kinds';

/** 거기 장부에, 10만원 더 받았어: it points to somebody who was named before, or to nobody. */
export const POINTS_BACK =
  /^(?:거기|그쪽|그|이|저|같은|해당|우리|현장|더|또|다시|추가로|방금|아까|이번[에엔]?도?|그\s?중에?|나머지[는도]?)$/;
/** Words that name a cost by their end, and nobody: 간식비, 대여료, 야간수당. 대성설비 is a firm. */
const NAMES_COST = new RegExp(`[가-힣]{2}(?:(?<!설)비|값|료|수당)$|^${wordsFor('labour', 'hired')}$`);
/** Words for somebody whose name isn't said: 옆집 미용실, 아는 형님, 누군지 모르겠어. */
const DESCRIBES =
  /^(?:새|새로|처음|신규|[옆앞뒷윗]집|동네|근처|아는|단골|지나가던|손님이?|고객이?|온라인\S*|누가|누구\S*|누군\S*|직원\S*|알바\S*|인부\S*)$/;
const isNoName = (word: string) =>
  isNobody(word) ||
  // 줄 돈 30만원 있어, 남음
  isPredicate(word) ||
  word === '남음' ||
  DESCRIBES.test(word) ||
  POINTS_BACK.test(word) ||
  /(?:보증|예치)금$/.test(word) ||
  NAMES_COST.test(word);

/**
 * The word where a party stands: 대한아크릴 거래내역에, 대한아크릴에서, 대한아크릴에 줄 돈. A name that isn't known yet
 * may end in a word of the trade there.
 */
function unknownParty({ spans }: Facts): string {
  const found = spans.find((span, index) => {
    const next = spans[index + 1];
    const sense = next && isWord(next) ? next.sense : undefined;
    if (!isWord(span) || span.sense) return false;
    const isOwed = sense === 'payable' && /..에$/.test(span.text);
    return sense === 'book' || isOwed || SAID_AT_PARTY.test(span.text);
  });
  const word = found && isWord(found) ? found.text : '';
  return isProductWord(word) || MATERIAL.test(word) || isNoName(word) ? '' : word;
}

/** 1203호 잔금: whoever lives there, and not the last party. */
export const namesDoor = ({ spans }: Facts): boolean =>
  spans.some((span) => span.kind === 'code' && (span as Code).code === 'address');

const isWorker = (span: Span): span is Word => isWord(span) && isWorkerName(span.text);

/** 정하윤 1월 급여, 정하윤한테 월급: an employee is called by his name. */
const isEmployee = (text: string) => (span: Span) =>
  isWages(text) && isWord(span) && isFullName(span.text.replace(/(?:한테|에게)$/, ''));

/** 일당 18만원, 3일치 54만원, 시공한 김기사 30만원 */
const isForWork = (text: string) =>
  isWages(text) ||
  isByTradesman(text) ||
  PAYS_TRADE.test(text) ||
  /(?:\d일|이틀|하루)\s?치|(?<![가-힣])(?:시공|작업|설치|철거|일)한\s/.test(text);

/** Who got the money, where the books don't know him yet: 동네철물점에서 하늘카페 본드 3만원 샀어, 하늘카페 박씨 일당 18만원 입금했어. */
function newPayee({ facts, party, text, isVendor }: Reading): string {
  if (!facts.amounts.length || isVendor?.(party.name)) return '';
  const shop = party.name ? shopIn(wordsLeft(text, facts.amounts), party.name) : '';
  if (shop && !ARRIVES.test(text)) return shop;
  const said = unknownParty(facts);
  const person = facts.spans.find(isWorker) ?? facts.spans.find(isEmployee(text));
  // 김씨 일당 18만원 is no money of the 김씨네 whom the books know.
  const partOfName = !party.isCertain && isWorkerName(party.said) ? party.said : '';
  // 하늘카페 김목수 28만원 줌: whoever is hired by the day gets the money.
  const isHired = facts.spans.some(
    (span) => isWord(span) && HIRED_PERSON.test(span.text.replace(SAID_AT_PARTY, '')),
  );
  const isPaid = isForWork(text) || (isHired && facts.verbs.some(({ verb }) => verb === 'pay'));
  const worker = isPaid ? (person && isWord(person) ? person.text : partOfName) : '';
  if (worker && !ARRIVES.test(text)) return worker.replace(/(?<=..)님?(?:한테|에게|께)?$/, '');
  const { name, unread } = goodsOf(text, facts);
  const thing = [...name.split(' '), ...unread].findLast((word) => isThing(word) && word !== said);
  const isBought =
    facts.verbs.some(({ verb }) => verb === 'buy' || verb === 'write') ||
    (PAID_IN_SHOP.test(text) && thing !== undefined) ||
    (facts.senses.has('credit') && thing !== undefined && !hasProduct(thing));
  return isBought && said.endsWith('에서') && !SAID_AT_PARTY.test(party.said)
    ? said.replace(SAID_AT_PARTY, '')
    : '';
}

const SHORTEST_FIRM = 4;
/** Whether a word may be a shop's name: 대박철물, but not 하이패스 or 방진마스크랑. */
const mayBeShop = (word: string) =>
  isSupplyShop(word) || (word.length >= SHORTEST_FIRM && !/랑$/.test(word) && !isOwnCost(word));

/** 온기네일이, 박사장님이; but 이 may end a name as well. */
function withoutParticle(said: string): string {
  const name = said.replace(/[이가]$/, '');
  return isShop(name) || PERSON.test(name) ? name : said;
}

/** 래미안 405호, 새봄분식: whoever the sentence names, and the books don't know yet. */
function newNameIn(reading: Reading): string {
  const { text, facts } = reading;
  const said = unknownParty(facts).replace(/(?:에게서?|에서|한테서?|에|께)$/, '');
  const worker = facts.spans.find(isWorker)?.text ?? '';
  const { first } = goodsOf(text, facts);
  const mayBeName = (first.length >= SHORTEST_FIRM || isFullName(first)) && !isTradeWord(first);
  const atDoor = namesDoor(facts) ? guessNewClient(text) : '';
  const guessed =
    (atDoor || optionsFor(reading, '').find(({ party }) => party)?.party) ?? (mayBeName ? first : '');
  // 각목 합판 27만원 썼어, 하이패스 충전: what was paid for, and not where.
  const isThing = isOwnCost(text) || facts.verbs.some(({ verb }) => verb === 'buy' || verb === 'write');
  const name = withoutParticle(said || worker || (isThing && !mayBeShop(guessed) ? '' : guessed));
  // 1203호 alone is nobody.
  return isNoName(name) || /^\d+[동호층]/.test(name) || reading.parties.includes(name)
    ? ''
    : name.replace(/(?<=..)님$/, '');
}

const withName = (reading: Reading, newName: string, isVendor = reading.isVendor): Reading => ({
  ...readSentence(reading.text, {
    ...reading,
    parties: withNewName(newName, reading.parties),
    ...(isVendor && { isVendor }),
  }),
  newName,
});

/** The sentence as it is read once the books know whom it names: else its client would be the one who was paid. */
export function withNewPayee(reading: Reading): Reading {
  const name = newPayee(reading);
  if (!name || isNoName(name)) return reading;
  return withName(reading, name, (party) => party === name || reading.isVendor?.(party) === true);
}
export function withNewParty(reading: Reading): Reading {
  const name = reading.party.name ? '' : newNameIn(reading);
  return name ? withName(reading, name) : reading;
}
