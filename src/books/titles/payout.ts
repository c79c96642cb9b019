/** Money that the firm pays: who gets it, and whether it is paid already. Every way into the books asks here. */

import { today } from '../../core/values/dates';
import { findDays } from '../../korean/days';
import { findAmounts } from '../../korean/money/amounts';
import { isBill, isMeal, PRESENT } from '../../korean/own-costs';
import { findQuantities } from '../../korean/quantities';
import { readText } from '../../korean/read';
import type { Span } from '../../korean/span';
import { wordsLeft } from '../../korean/text';
import {
  HIRED_PERSON,
  isAct,
  isBookWord,
  isCalledByFamily,
  isGoodsWord,
  isHiredForDays,
  isMaterial,
  isOfTrade,
  isPlace,
  isProductOrSpecWord,
  isStock,
  isSupplyShop,
  mayNameMaker,
  PERSON,
  tradesmanIn,
  withNamesJoined,
  withoutEffort,
} from '../../korean/trade-words';
import { endsClause, findVerbs, isOfMoney, type VerbSpan } from '../../korean/verbs';
import { isWordFor, wordsFor } from '../../korean/vocabulary';
import { isWages } from '../documents/carry-over';
import { isOnlySupplier, isSupplier } from '../party/directory';
import { isOwed } from '../rules/claims/instalments';
import { claimOn } from '../rules/ledger/ledgers';
import { appointmentIn, dueDayIn } from './appointment';
import { clauseStarts } from './clauses';
import { guessNewClient, HOUSEHOLD, isAnyShop, namedIn, withoutParticle } from './new-client';
import { hasInvoice, hasNote, ordersBooking, portionsIn } from './payment-note';
import { isOldDebt } from './priced-parts';
import { clientsIn, proposedClientsIn } from './title-client';
import { withoutUnitPrice } from './told-sums';

// ---- whether it is paid

/** "외상값 30만원 갚음" pays what was owed. */
const OWED = new RegExp(`${wordsFor('credit', 'owedByUs', 'unpaid')}(?!값|대금)|달아\\s?[놨놓둠뒀]`);
const OUTSOURCED = new RegExp(wordsFor('outsourced'));

/** "콘센트 20만원 매입", "각재 샀어" */
export const isBuying = (title: string) =>
  findVerbs(title).some(({ verb, mood }) => verb === 'buy' && mood !== 'modifier');
const BY_MEANS = new RegExp(`${wordsFor('means')}|법카`);
/** "산거 9만원 안적었네 카드로 했어", "산거 안적었네 9만원 카드" */
const PAID_SO = new RegExp(
  `(?:${wordsFor('means')}|법카)으?로\\s?(?:했|함|샀|삼|냈|냄)|\\d\\S*\\s(?:${wordsFor('means')}|법카)[.!~]*$`,
);
const IS_PAID = new RegExp(`^(?:입금|${wordsFor('receiveAll')})`);
const paymentsIn = (title: string) =>
  findVerbs(title).filter(({ verb, start }) => verb === 'pay' || IS_PAID.test(title.slice(start)));

/** A 철물점 or 주유소 without a name is paid at once. */
export const keepsAccount = (payee: string) => payee !== '' && !isAnyShop(payee);

/** "박씨 일당 15만원", but neither "일당 15만원 말일 지급" nor "일당 15만원 외상" */
export const saysNothingOfPayment = (title: string) =>
  ![OWED, PAID_SO].some((note) => note.test(title)) && !paymentsIn(title).length;

/**
 * "일당 15만원 외상", "일당 15만원 아직 안 줌", "일당 15만원 말일 지급", but neither "외상 410 송금" nor "현금 주고 샀어". Who was given
 * work is owed its price until somebody says that it is paid: "방수 하청 200만원".
 */
export const saysOwedByUs = (title: string) => {
  const all = paymentsIn(title);
  // "지난주에 못 준 노임 32만원 오늘 보냄": 못 준 says which wage that is, and 보냄 what became of it.
  const told = all.filter(({ mood }) => mood !== 'modifier');
  const payments = told[0] ? told : all;
  const isOpen = payments.some(
    (verb) => verb.isNegated || !(['done', 'noun', 'link'].includes(verb.mood) || ordersBooking(title, verb)),
  );
  const isDue = () => dueDayIn(title) !== undefined;
  const isToCome = () => isDue() || hasNote(title, 'to-come');
  // "한솔목재 각재 28만원 매입" stands in their books until it is paid, where "각재 28만원 샀어" names nobody who waits for it.
  const isOnAccount = () =>
    (isBuying(title) || hasInvoice(title)) && !BY_MEANS.test(title) && keepsAccount(namedPayee(title));
  return (
    isOpen ||
    (payments[0] ? isToCome() : OWED.test(title) || OUTSOURCED.test(title) || isDue() || isOnAccount())
  );
};

/** Goods have come, or a day leaves open whether it was paid: "합판 5만원 받음", "10일 송금". */
const LEAVES_UNPAID = new RegExp(`${wordsFor('came')}|\\d일(?!당)`);
/** "타일공 최씨 3일 75만원 송금": so long he has worked. */
const withoutLength = (title: string) =>
  isWages(title) || tradesmanIn(title) ? title.replace(/\d{1,2}일(?!당)(?=.*\d)/g, ' ') : title;
/** The firm has paid, and owes nothing for it. In doubt it hasn't: "말일 결제", "송금 예정". */
const GIVEN_BEFORE = new RegExp(wordsFor('advanceOut'));
export const saysPaidByUs = (title: string) =>
  !saysOwedByUs(title) &&
  !LEAVES_UNPAID.test(withoutLength(title)) &&
  (hasNote(title, 'come', 'may-come') || GIVEN_BEFORE.test(title));

/** What is noted on a day to come is paid then, whatever of the title has named that day: "일당 22만원 지급", but not "25만원 지급함". */
export const isPayableLater = (day: string, title: string) =>
  day > today() &&
  (!saysPaidByUs(title) ||
    (paymentsIn(title).length > 0 && paymentsIn(title).every(({ mood }) => mood === 'noun')));

// ---- what it is for

export const wordsIn = (text: string) => text.split(/\s+/).filter(Boolean);

/** What a job takes, whoever pays for it in the end: 합판, 크레인, 인건비. */
const isTakenByJob = isWordFor(
  ...(['material', 'stock', 'materialCost', 'hired', 'rent'] as const),
  ...(['labour', 'wage', 'worker', 'outsourced'] as const),
);
const isCost = (word: string) => isTakenByJob(word) || isMaterial(word) || isGoodsWord(word);
/** "현수막 원단" is what banners are made of, and "간판 화물비" what it costs to bring one. */
const IS_FOR_GOODS = new RegExp(`^(?:원단|천|잉크|토너|용지|${wordsFor('hired')}(?<=비))$`);
/** What is made or done for a customer. */
const isSold = (word: string) => isProductOrSpecWord(word) && !/^\d/.test(word) && !isCost(word);
export const namesSale = (words: string) =>
  wordsIn(words).some(
    (word, at, all) => isSold(word.replace(/[은는]$/, '')) && !IS_FOR_GOODS.test(all[at + 1] ?? ''),
  );
/** "아크릴 5장", "크레인 2일" */
export const namesOnlyCosts = (words: string) => !namesSale(words) && wordsIn(words).some(isCost);

// ---- who gets it

/** Unlike an 상사 or an 유통, it sells nothing but goods. */
const IS_DEALER = /[가-힣A-Z]{2,}(?:대리점|총판|도매상?)$/;
export const sellsGoods = (shop: string) => isSupplyShop(shop) || IS_DEALER.test(shop);
/** "철물점 페인트 3만원" was bought there, as long as the words name no sign and no work: "철물점 간판 교체". */
export const isBoughtAt = (shop: string, words: string) => sellsGoods(shop) && !namesSale(words);

/** 대한아크릴, but 투명아크릴 and 실크벽지 too: goods, unless the text begins with them. */
export const MAY_BE_GOODS = /(?:타일|벽지|조명|유리|창호|목재|자재|강재|철재|페인트|공구|볼트|스틸|아크릴)$/;
/** 대한아크릴, 대한출력: behind such a name, what is owed or sent is theirs. */
export const maySell = (first: string) =>
  isSupplyShop(first) || mayNameMaker(first) || (first.length > 3 && MAY_BE_GOODS.test(first));

const DEALER = new RegExp(`[가-힣A-Z]{2,}(?:대리점|총판|도매상?|${wordsFor('trader')})$`);
export const isDealer = (word: string) => DEALER.test(word);

/** "미소치과 접대비 15만원", "하늘카페 개업 화환 10만원": whoever is named gets it, and sells nothing. */
export const IS_GIVEN = new RegExp(`(?<![가-힣])(?:접대|대접|화환|${wordsFor('given')})|${PRESENT}`);

/** "전기 외주 삼성전설 180만원" */
const isOutsourced = isWordFor('outsourced');
/** What is owed, sent or given to somebody, so that a name in the title is no goods. */
export const IS_HANDED_OVER = new RegExp(
  String.raw`${wordsFor('outsourced', 'advanceOut')}|외상|달아\s?[놨놓둠뒀]|송금|이체|지급|입금해\s?[줌줬]|맡[기긴겼김]|(?<![가-힣])(?:못\s?)?(?:[줬줌]|보[냈냄])|[챙쏴]\S*\s?[줬줌]|선금|계약금`,
);
export function isHandedOver(title: string): boolean {
  const verbs = findVerbs(title);
  // 현수막 2장 보냈어요: goods, and no money
  const words = wordsLeft(
    title,
    verbs.filter(({ verb }) => verb === 'send'),
  );
  return IS_HANDED_OVER.test(words) || isBuying(title) || verbs.some(({ verb }) => verb === 'pay');
}
/** 법카로 긁음, 주유 5만원 썼음, 크레인 불렀음 */
const IS_SPENT = /(?<![가-힣])(?:썼|씀|긁|법카|불[렀러])/;

/** 입금해줌, 보내줬어: done for somebody else, where 입금해주심 was done for us. Nor does a customer get 선지급. */
const BY_US = new RegExp(
  `(?:해|보내|쏴)\\s?[줌줬]|(?:줄|드릴|보낼) 예정|${wordsFor('advanceOut')}|맡[기긴겼김]`,
);

const RECEIVER = /^([가-힣A-Za-z&][가-힣A-Za-z\d&]+?)님?(한테|에게|께|에)$/;
const NO_RECEIVER =
  /^(?:현장|오늘|내일|이번|다음|지난|나중|월말|말일|주말|아침|점심|저녁|밤|거기|여기|중|장부|통장|계좌|직원)/;
/** 최군한테, 한일금속에: but neither 현장에 nor 하늘카페에, whose job it was for. */
function receiverIn(words: readonly string[]): string {
  for (const word of words) {
    const [, name = '', particle] = RECEIVER.exec(word) ?? [];
    const isSomebody =
      name && ![NO_RECEIVER, HOUSEHOLD].some((no) => no.test(name)) && !isPlace(name) && !isBookWord(name);
    if (isSomebody && (particle !== '에' || !isOfTrade(name) || mayNameMaker(name))) return name;
  }
  return '';
}

/** 래미안 1204호 and 래미안1204호, for 연수동 래미안 103동 1204호 */
const DOOR = /[가-힣A-Za-z\d]*[가-힣A-Za-z] ?(?:\d+동 ?)?B?\d+호(?=현장|[^가-힣]|$)/g;
interface Named extends Span {
  name: string;
}
/** Also those who are called by a part of their name, or by their door. */
export const partiesIn = (title: string): Named[] => [
  ...clientsIn(title),
  ...proposedClientsIn(title),
  ...Array.from(title.matchAll(DOOR), ({ 0: name, index: start }) => ({
    kind: 'party',
    start,
    end: start + name.length,
    name,
  })),
];

/** What may be a name: neither the customers, nor how much, when and what was done. */
function wordsBeside(title: string, parties: readonly Span[]): string[] {
  const others = readText(title).filter(({ kind }) => kind !== 'code');
  const { days, times } = appointmentIn(title);
  const past = findDays(title, { today: today() });
  // 철거 is done by 철거 박사장.
  const verbs = findVerbs(title).filter(({ verb }) => verb !== 'work');
  const hidden = [...parties, ...others, ...days, ...times, ...past, ...verbs];
  // 대한전기 한테
  const words = wordsIn(
    withNamesJoined(wordsLeft(title, hidden)).replace(/(?<=[가-힣]) (?=(?:한테|에게)(?![가-힣]))/g, ''),
  );
  return words.filter((word) => !endsClause(word));
}

/** "하늘카페 한일금속 난간 270만원", "성우창호 욕실 설비": who is called by what he works with, and stands before what he did. */
const CALLED_BY_GOODS = new RegExp(`^[가-힣A-Z]{2,}(?:유리|${wordsFor('craft', 'laid', 'thing')})$`);
/** Who is called so works or sells for other firms. */
export const mayBePaid = (name: string) => maySell(name) || isDealer(name) || CALLED_BY_GOODS.test(name);
const isBeforeWork = (word: string, next = '') =>
  CALLED_BY_GOODS.test(word) && !isOfTrade(word) && next !== '' && isOfTrade(next) && !isAct(next);

const CALLED_BY_CRAFT = new RegExp(`^([가-힣A-Z]{2,})${wordsFor('craft')}$`);
/** "세진설비 배관 250만 도담식당": with its client behind the sum, whoever is called by his craft has done the work for the firm. */
export function subcontractorIn(title: string): string {
  const [sum] = findAmounts(title);
  const [client] = clientsIn(title);
  if (!sum || !client || client.start < sum.end) return '';
  const name = guessNewClient(title.slice(0, sum.start).trim());
  const called = CALLED_BY_CRAFT.exec(name)?.[1];
  return called && !isPlace(called) && !isOfTrade(called) ? name : '';
}

/** Somebody whom the books don't know. */
function strangerIn(title: string, parties: readonly Named[], isPaidOut: boolean): string {
  const typed = wordsBeside(title, parties).filter((word) => !/^현장에?$/.test(word));
  const words = typed.map(withoutParticle);
  // "목수 이씨 김씨 28만원씩", "박씨랑 김씨": one of them didn't get it all.
  if (words.filter((word) => /^[가-힣]씨(?:이?랑|하고|[와과])?$/.test(word)).length > 1) return '';
  const isName = (word: string) => /[가-힣A-Za-z]/.test(word) && !isOfTrade(word);
  const isNamed = namedIn(title);
  // Only who has sold something sends an invoice, be it a client: "대성도장에서 청구서 왔어 한빛학원 현장꺼 180만원".
  const sender = hasInvoice(title) ? typed.find((word) => /(?:에서|한테서?)$/.test(word)) : undefined;
  const hasSold = hasInvoice(title) && parties.length === 1 && !words.some(isName);
  const isHired = (word: string, at: number) =>
    (isOutsourced(words[at - 1] ?? '') && isNamed(word)) ||
    // "하청 시공 정사장"
    (PERSON.test(word) && words.slice(0, at).some(isOutsourced));
  const isSeller = (word: string, at: number) => isNamed(word) && ((!at && maySell(word)) || isDealer(word));
  const isBeside = (word: string, at: number) =>
    (parties[0] || BY_US.test(title)) && isBeforeWork(word, words[at + 1]);
  return (
    (sender && withoutParticle(sender)) ||
    subcontractorIn(title) ||
    tradesmanIn(words.join(' ')) ||
    words.find((word) => HIRED_PERSON.test(word)) ||
    (isPaidOut && receiverIn(typed.filter((_, at) => isNamed(words[at]!)))) ||
    words.find((word) => sellsGoods(word) && isNamed(word)) ||
    (hasSold && parties[0]!.name) ||
    words.find(isHired) ||
    // "대한아크릴 27만원 외상", "동해방수 베란다 방수 380만원에 맡김", "판교 상부장 발주 한샘대리점 410만원 외상"
    (isPaidOut && (words.find(isSeller) ?? words.find(isCalledByFamily) ?? words.find(isBeside))) ||
    ''
  );
}

/** The tiler, the shop or the firm that a title calls by name: of "목수 이씨 노임 56만원 하늘카페" 이씨, and never the customer. */
export function namedPayee(title: string): string {
  if (IS_GIVEN.test(title)) return '';
  const parties = partiesIn(title);
  const names = parties.map(({ name }) => name);
  const isPaidOut = isHandedOver(title) || hasInvoice(title);
  // "한일전기 하늘카페 콘센트 20만원 매입": one of two customers sells as well.
  // Of "대한아크릴 포맥스 11만원 외상" alone nobody can tell who owes it, until something was bought.
  const isSeller = names[1] ? !names.every(mayBePaid) : isBuying(title);
  const seller = isPaidOut && isSeller && names.find(mayBePaid);
  return names.find((name) => isSupplier(name)) ?? (seller || strangerIn(title, parties, isPaidOut));
}

// ---- whether it is surely such a payment

/** 고객이, 사모님께서, 보내주심, 결제하셨어, 내일 준대, but not 점심: of himself nobody speaks like that. */
const IS_BY_CLIENT =
  /(?:님|고객|손님|주인|세입자|건물주|사장|대표|원장|사모)(?:이|가|께서)(?![가-힣])|(?<=[가-힣])(?:(?<!점)심|셨[가-힣]*|시고|시네요?)(?![가-힣])|준(?:대|다고|다네)(?:요|\s?[함했]\S*)?(?![가-힣])/;
export const isByClient = (text: string) => IS_BY_CLIENT.test(text);

const BY_PARTY = /(?:에서|에게서|한테서|가|이|께서)$/;
const TO_PARTY = /(?:에게|한테|에)$/;
/** Whom the particle behind a name makes the one who pays, or is paid. 하늘스카이: the 이 of a name is no particle. */
export function roleOf(said: string, name: string): 'payer' | 'payee' | undefined {
  if (name.replace(/\s/g, '').includes(said.replace(/\s/g, ''))) return undefined;
  if (BY_PARTY.test(said)) return 'payer';
  return TO_PARTY.test(said) ? 'payee' : undefined;
}
/** 결제했어, 카드 긁음: said of who buys. Money that is owed is sent or given as well. */
export const PAID_IN_SHOP = /결[제재]|긁|카드/;
/** "하늘카페에서 20만원 보냄", "하늘카페 사장님한테 10만원 주고 옴"; but of "한길옵셋에서 전단 찾아왔고 | 14만원 이체했어" it was the firm. */
export function roleInPayment(typed: string, client: string) {
  const verb = findVerbs(typed).findLast(isOfMoney);
  if (!client || verb?.verb !== 'pay' || PAID_IN_SHOP.test(typed)) return undefined;
  const text = typed.slice(clauseStarts(typed).findLast((start) => start <= verb.start));
  const span = clientsIn(text).find(({ name }) => name === client);
  const said = span
    ? text.slice(span.start, span.end)
    : wordsIn(text).find((word) => word.startsWith(client));
  return said && roleOf(said.trim(), client);
}
/** 받음, 들어옴, 입금됨; but 입금해줌 is said of both directions, and 영수증 받음 of no money. */
const hasCome = (text: string, { verb, isNegated, start, end }: VerbSpan) =>
  verb === 'receive' &&
  !isNegated &&
  !/^입금(?!\s?(?:됨|됐|되었|확인))/.test(text.slice(start, end)) &&
  !/(?:영수증|계산서|명세[서표])[은는을도]?\s*$/.test(text.slice(0, start));

/** 팔았어; but a supplier's goods come by 납품, too. */
const hasSold = (text: string, { verb, isNegated, start }: VerbSpan) =>
  verb === 'sell' && !isNegated && text.startsWith('팔', start);

/** "하늘카페에서 현수막을 주문했어": a customer has ordered it from the firm. */
const isOrderedBy = (text: string, { name, start, end }: Named) =>
  /주문/.test(text) &&
  !isSupplier(name) &&
  namesSale(text.replace(/[을를](?![가-힣])/g, '')) &&
  roleOf(text.slice(start, end).trim(), name) === 'payer';

const tellsOfIncome = (text: string) =>
  isByClient(text) ||
  clientsIn(text).some((client) => isOrderedBy(text, client)) ||
  findVerbs(text).some((verb) => hasCome(text, verb) || hasSold(text, verb));

/** What is open with a supplier already, or was asked for by him: 외상값, 미수금 30만원 입금 부탁드립니다 */
const OF_DEBT = new RegExp(`${wordsFor('owed', 'rest')}|외상대금|밀린|나머지|남[은음았아]|부탁|바랍`);

const isPaymentMeans = isWordFor('means');
const isMeans = (word: string) => word === '법카' || isPaymentMeans(word);
/** Material comes so from the dealer. */
export const LOTS =
  /(?:\d|(?<![가-힣])[한두세네])\s?(?:롤|박스|통|포대?|단|말|톤|파레트|팔레트|묶음)(?![가-힣])|^(?:[한두세네]|롤|박스|통|포대?|단|말|톤)$/;

export interface Payout {
  /** Empty when nobody is named. */
  payee: string;
}

const isMaterialCost = isWordFor('materialCost');
const ENDS_AS_GOODS = new RegExp(`${wordsFor('material', 'stock')}값?$`);
/** "종로타일 백시멘트 8만원 카드긁음": what a dealer's goods cost, unless just so much was open with him. */
function isPaidForGoods(text: string, payee: string, parties: readonly Named[]): boolean {
  const words = wordsBeside(text, parties).map(withoutParticle);
  return (
    (BY_MEANS.test(text) || paymentsIn(text).length > 0) &&
    !namesSale(words.join(' ')) &&
    words.some((word) => ENDS_AS_GOODS.test(word) && !isMaterialCost(word)) &&
    !findAmounts(text).some(({ value }) => isOwed(claimOn(payee, false), value))
  );
}

/** A supplier gets money for something new, where "외상값 30만원 송금" pays what is open with him. */
function isNewPurchase(text: string, payee: string, parties: readonly Named[]): boolean {
  // "대림도기 타일 64만원인데 20만원 선지급", "김반장 40만원 보냄 하늘카페"
  const isForSite = isHandedOver(text) && parties.some(({ name }) => !isSupplier(name));
  const isPart = findAmounts(withoutUnitPrice(text)).length > 1 || portionsIn(text, true).length > 0;
  // "현수막 2장 6만원 삼원아크릴 외상": they may have bought them.
  const isSale = !isOnlySupplier(payee) && namesSale(wordsLeft(text, parties));
  const isNew =
    (saysOwedByUs(text) && !isSale) ||
    isWages(text) ||
    isHiredForDays(text) ||
    isForSite ||
    isPart ||
    isPaidForGoods(text, payee, parties);
  return isNew && !OF_DEBT.test(text);
}

const isOnlyOnCredit = (text: string) => OWED.test(text) && !isBuying(text) && !paymentsIn(text)[0];

/** Somebody new surely gets the money: he is hired, or is named as its receiver. */
function isSurelyPaid(payee: string, text: string, parties: readonly Named[]): boolean {
  const typed = wordsBeside(text, parties);
  const words = typed.map(withoutParticle).filter((word) => word !== payee);
  const isTradesman = HIRED_PERSON.test(payee) || tradesmanIn(typed.join(' ')) === payee;
  // "김씨 전등 5만원 보냄" may be a sale.
  const isHired =
    isTradesman || (isCalledByFamily(payee) && !words.some((word) => isSold(word) || isCost(word)));
  if (isHired && (isWages(text) || isHiredForDays(text))) return true;
  // "한양크레인 반나절 38만원 보냄"
  const isForTime = sellsGoods(payee) && withoutEffort(words.join(' ')).length < words.length;
  return (
    isHandedOver(text) &&
    (isHired ||
      receiverIn(typed) === payee ||
      (BY_US.test(text) && mayBePaid(payee)) ||
      isForTime ||
      parties.length > 0 ||
      // "대림LED 모듈 27만원 외상" says nothing of who owes it.
      (namesOnlyCosts(words.join(' ')) && !isOnlyOnCredit(text)))
  );
}

/** Nobody is named, and all of the words are understood as what a job takes. */
function isSurelyBought(text: string, parties: readonly Named[]): boolean {
  const words = wordsBeside(text, parties).map(withoutParticle);
  const isBought =
    IS_SPENT.test(text) ||
    // Who is owed something has a name.
    (isBuying(text) && !OWED.test(text)) ||
    findVerbs(text).some(({ verb, mood }) => verb === 'pay' && mood !== 'modifier');
  // "푸른환경 폐기물 35만원 결제" names somebody, whoever that is.
  const isUnderstood = withoutEffort(words.join(' ')).every(
    (word) =>
      [isOfTrade, isCost, isMeans].some((isKind) => isKind(word.replace(/(?:으?로|이?랑|하고)$/, ''))) ||
      LOTS.test(word),
  );
  // "하늘카페 시트지 5m 12만원 결제" may have been paid by them, but nobody sells "두 롤".
  const isForFirm =
    !parties[0] ||
    LOTS.test(text) ||
    (!words.some(isStock) && (IS_SPENT.test(text) || findQuantities(text).length > 0));
  return isBought && isUnderstood && namesOnlyCosts(words.join(' ')) && isForFirm;
}

/**
 * What a text surely tells to be paid by the firm, or owed by it. Whoever only ever gets money is paid, unless it is said to have
 * come. In doubt there is nothing, and the user is asked.
 */
export function payoutIn(text: string): Payout | undefined {
  if (tellsOfIncome(text) || isOldDebt(text)) return undefined;
  const payee = namedPayee(text);
  const parties = partiesIn(text);
  const isSure = !payee
    ? isSurelyBought(text, parties)
    : isSupplier(payee)
      ? isNewPurchase(text, payee, parties)
      : isSurelyPaid(payee, text, parties);
  return isSure ? { payee } : undefined;
}

/** Whether whoever has worked or sold for the firm still waits for the money. Where nobody is named, it can't be owed to anybody. */
export const isCostOwed = (text: string, payee: string): boolean =>
  saysOwedByUs(text) ||
  (keepsAccount(payee) && !payoutIn(text) && !saysPaidByUs(text) && saysNothingOfPayment(text));

/** What the firm has eaten or used up is nobody's order. "하늘카페 관리비 10만원" may be theirs to pay. */
export const isOwnBill = (text: string): boolean =>
  isBill(text) && (isMeal(text) || !partiesIn(text)[0]) && !tellsOfIncome(text);
