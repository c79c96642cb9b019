/**
 * What the money in a typed text is: the one answer for the job form, the phone's line and the assistant. Either it is
 * certain and fills in by itself, or the user picks one of the options with a tap. Nothing in between.
 */

import type { CalendarEvent } from '../../core/types';
import { today } from '../../core/values/dates';
import { withVat } from '../../core/values/money';
import { BANK } from '../../korean/codes';
import { findAmounts } from '../../korean/money/amounts';
import { findVat } from '../../korean/money/vat';
import { isBill } from '../../korean/own-costs';
import { readText } from '../../korean/read';
import { isTooLong } from '../../korean/read-once';
import { collapseSpaces, wordsLeft } from '../../korean/text';
import { likelihood } from '../../korean/usage/usage';
import { findVerbs, isOfMoney } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { isWages, usualVatMode } from '../documents/carry-over';
import { getQuoteVatBreakdown } from '../documents/totals';
import { isSupplier } from '../party/directory';
import { isNoParty } from '../party/vendors';
import { askedOn, isOwed } from '../rules/claims/instalments';
import { claimOn, getPartyLedgers } from '../rules/ledger/ledgers';
import { type MoneyFact, type Purpose, purposesOf } from '../rules/purpose';
import { appointmentIn } from './appointment';
import { paysNextStage } from './contracts';
import { orderOf } from './message-order';
import { NAMES_AHEAD, nameOfMoney, namesAdvance } from './money-name';
import { remindsOfMoney } from './money-to-come';
import {
  isPriceLast,
  NAMES_DEPOSIT,
  NAMES_PAID_PART,
  NAMES_REST,
  pricePaidInPart,
  sumsIn,
  withoutRest,
} from './named-sums';
import { claimMeant, isOfOpenJob, paysPlannedJob, workClaimed } from './open-job';
import { askedPart, hasNote, paymentNotesIn, portionsIn, shareOf } from './payment-note';
import {
  isByClient,
  isHandedOver,
  isOwnBill,
  mayBePaid,
  namesOnlyCosts,
  payoutIn,
  roleInPayment,
  saysPaidByUs,
} from './payout';
import { isPlannedWork } from './planned';
import {
  CHANGES_PRICE,
  EARLIER,
  hasProduct,
  isOldDebt,
  namesGoods,
  namesOffer,
  namesThing,
  ownCostsIn,
  sumOfOwnCosts,
  tellsOfWork,
} from './priced-parts';
import {
  gaveBack,
  goesBack,
  gotBack,
  hasToPay,
  lessOwedIn,
  nameOfBill,
  paysOpenBill,
  tellsOfOpenMoney,
} from './settled-debt';
import { tellsOfSeveral } from './several-matters';
import {
  depositsIn,
  LEADING_TAGS,
  type PricedTitle,
  parseScheduleSmartTitle,
  receivedOf,
  saysCalledOff,
} from './smart-title';
import {
  isClaimed,
  isMovedBefore,
  isPaidOut,
  isUnlikely,
  likelierFirst,
  paidFor,
  seemsSpent,
} from './spending';
import { clientOfTitle, knownClientIn, namesSeveralClients, withoutNames } from './title-client';
import { withoutUnitPrice, withoutWithheldTax, withSumsOfDeal } from './told-sums';
import { IS_SOME, unsaidSum } from './unsaid-sum';

export type MoneyKind =
  /** New work, which the client owes. */
  | 'billed'
  /** The price of work that nobody has ordered yet. */
  | 'offered'
  /** New work that is paid. */
  | 'paid'
  /** A client has paid for what is in the books. */
  | 'received'
  /** The firm has paid for what is in the books. */
  | 'repaid'
  /** A client has paid for what is still to be billed. */
  | 'prepaid_in'
  /** The firm has paid for what is still to be bought. */
  | 'prepaid_out'
  /** The firm has bought something, or hired somebody. */
  | 'spent'
  /** A debt from earlier books. */
  | 'carried';

export interface MoneyOption {
  kind: MoneyKind;
  /** With its VAT. */
  sum: number;
  /** Empty when the text names nobody for it. */
  party: string;
  /** What has come in of it already, or was paid of what is spent. */
  received?: number;
  /** What the firm itself pays for the work, where the text names that beside its price. */
  cost?: number;
  /** It is a deposit or an advance. */
  isAhead?: true;
  /** The sum is that of the whole deal: an advance has paid the other part. */
  isRest?: true;
  /** The text names neither a party nor what it was for, so that any choice is a guess. */
  isAnybodys?: boolean;
  /** It comes first only because such texts are usually meant so. */
  isGuess?: true;
  /** The open bill that a deposit was for, where the party has several. */
  bill?: { id: string; name: string };
}

const MOST_SUMS = 4;
/** Whose new work it may be. A new name has to look like one: nobody owes money as 옥상방수. */
function buyerIn(text: string, chosen: string): string {
  if (!isNoParty(chosen)) return chosen;
  if (namesSeveralClients(text)) return '';
  const spans = readText(text);
  const client = clientOfTitle(text, '');
  // "시청 주차 9천원", "알바 일당 13만원": nobody is billed for what the firm itself pays.
  const ofMoney = wordsLeft(
    text,
    spans.filter(({ kind }) => kind !== 'amount'),
  );
  return client.exists || !isBill(ofMoney) ? client.name : '';
}

/** "이월 만복상회", "옛날장부 진미식당": that word is nobody's name. */
const STARTS_EARLIER = new RegExp(`^\\S*(?:${EARLIER})\\S*\\s+`);

/** "메뉴판 받았어 30만원" */
const endsInReceivedSum = (text: string) =>
  findAmounts(text).some(
    ({ start, end }) =>
      !text.slice(end).trim() && /(?:받[았음]|계산했)[가-힣]*\s*$/.test(text.slice(0, start)),
  );
/** Also "계약금 50 받음" and "도배 120에 끝냈고 다 받았어", where the sum has no unit. */
const saysCome = (text: string) =>
  endsInReceivedSum(text) ||
  hasNote(
    findAmounts(text)[0] ? text : text.replace(/\d(?=(?:에\s.*)?\s+(?:다\s+)?[가-힣]+$)/, '$&만'),
    'come',
  );

/** Whatever it was for, it is in the books. */
const NAMES_DEBT = /밀린|외상[값대]/;
/** What it may be, the likeliest first. */
function kindsOf(text: string, party: string): MoneyKind[] {
  const payout = payoutIn(text);
  const sums = sumsIn(text);
  const isOfBill = paysOpenBill(text, party, sums);
  const kinds = kindsByBooks(text, party, sums, isOfBill);
  // "대한아크릴 50만원 중에 30만원 보냄"
  const isPart = !!pricePaidInPart(text)[0] && owesNamedSum(text, party);
  if (!payout || isOfBill || isPart) return kinds;
  // "이반장 일당 25만원 하늘카페": no customer pays him.
  const isWage = payout.payee !== '' && isWages(text);
  return [...new Set<MoneyKind>(['spent', ...kinds.filter((kind) => !isWage || kind === 'repaid')])];
}

function kindsByBooks(text: string, party: string, sums: readonly number[], isOfBill: boolean): MoneyKind[] {
  const isSpent = seemsSpent(text, party);
  const hasCome = saysCome(text);
  const isOffer = !hasCome && namesOffer(text);
  const claim = claimOn(party);
  const isOwedSum = sums.some((sum) => isOwed(claim, sum));
  // What is more than all that is owed
  const isOfNextStage = paysNextStage(text, party) && (sums[0] ?? 0) > claim.total + claim.planned;
  // "3월분 기성 500만원 청구" while other sums are open
  const isAskedNow = isClaimed(text, party);
  const isOfBooks =
    isOfBill ||
    (![isOffer, isOfNextStage, isAskedNow, !hasCome && tellsOfWork(text)].some(Boolean) &&
      askedPart(text) === 1 &&
      tellsOfOpenMoney(text, party));
  // "무료견적 현수막 9만원" may be ordered.
  const isOrder = !isOffer || namesThing(/견적\S*\s+(\S+)/.exec(text)?.[1] ?? '');
  const asked: MoneyKind[] = [
    ...(isOffer ? (['offered'] as const) : []),
    ...(isOrder ? (['billed'] as const) : []),
  ];
  const sold: MoneyKind[] = hasCome ? ['paid', 'billed'] : [...asked, 'paid'];
  const role = roleInPayment(text, party);
  const isOfGoods = namesGoods(withoutNames(text));
  const mayBeSent = !isOfGoods && role !== 'payer' && hasToPay(party) && HAS_SENT.test(text);
  // A supplier who owes nothing has sent nothing back.
  const owes = claim.total > 0 || findVerbs(text).some(({ verb }) => verb === 'refund');
  const isFromSupplier = role === 'payer' && HAS_SENT.test(text);
  const settled: MoneyKind[] = isSupplier(party)
    ? isFromSupplier
      ? ['received', 'repaid']
      : ['repaid', ...(owes ? (['received'] as const) : [])]
    : party
      ? ['received', ...(mayBeSent ? (['repaid'] as const) : [])]
      : [];
  if (role === 'payee' && !isOfGoods)
    return [...new Set<MoneyKind>(['repaid', 'spent', ...settled, ...sold])];
  if (isOldDebt(text)) {
    if (hasCome && isOfBooks) return [...settled, 'carried', 'billed'];
    // "대한아크릴 지난달 외상 50만원 정리" pays what is open with them.
    if (isSupplier(party) && owesNamedSum(text, party)) return [...settled, 'carried', 'billed'];
    // "지난주 목수 1명 28만 아직 못 줌", "작년 12/31 대성목재 각재 38만 외상"
    const namesCost = !/이월|미수|못\s?받/.test(text) && seemsSpent(withoutNames(text), '');
    if (namesCost) return ['spent', ...settled, 'carried', 'billed'];
    // "작년 12월 공구렌탈 11만원 냄"
    return ['carried', ...settled, 'billed', ...(/이월|미수/.test(text) ? [] : (['spent'] as const))];
  }
  // "대한아크릴 자재 34만원 들어옴"
  if (isSupplier(party) && !gotBack(text) && HAS_ARRIVED.test(text) && namesOnlyCosts(withoutNames(text)))
    return ['spent', ...sold];
  if (isSupplier(party) && gotBack(text)) return ['received', 'spent', ...sold];
  // "하늘카페 크레인 25만원": what a job takes is a cost, whatever its client owes.
  // But "베란다 페인트 45만원 입금" pays for that job, where just so much is owed.
  const isPaidBack = isOfBill || (isOwedSum && IS_RECEIVED.test(text));
  if (isOfBooks && (!isSpent || isSupplier(party) || isPaidBack)) return [...settled, ...sold, 'spent'];
  return isSpent ? ['spent', ...sold, ...settled] : [...sold, ...settled, 'spent'];
}

/** Whoever is named may have sent it, or got it. But 보냈대 is said of somebody else. */
const HAS_SENT = /(?<![가-힣])(?:(?:송금|이체)(?:\s?완료)?[함했]|보[냄냈])(?!대)/;
const HAS_ARRIVED = new RegExp(wordsFor('came'));

/** "대성전기 18만원 월요일에 보내야 돼": the debt stands in the books, so nothing new is bought, and nothing is paid yet. */
const owesNamedSum = (text: string, party: string) =>
  findAmounts(text).some(({ value }) => isOwed(claimOn(party, false), value));

const PAID_WHOLE = new RegExp(wordsFor('receiveAll'));
const IS_RECEIVED = new RegExp(`입금|${wordsFor('receiveAll', 'came')}`);
/** Of "간판 220만원 완납" a part may have come before. */
function openSum(text: string, client: string, sum: number): number {
  const { total, planned } = claimOn(client);
  return PAID_WHOLE.test(text) && total + planned > 0 ? Math.min(sum, total + planned) : sum;
}

/** What has come of the money that a client has to pay, where the words name no sum: "잔금 받음", "선금 50% 입금". */
function sumsWithoutFigure(text: string, client: string): number[] {
  const claim = claimOn(client);
  const { open, later } = claim;
  const whole = claim.total || claim.planned;
  const share = shareOf(portionsIn(text));
  // Of a contract that is paid in parts, the part that is asked for now
  if (!share || share > 1) return [...new Set([askedOn(claim) || whole, whole])];
  const ofJobs = [...open, ...later].map(({ row, amount }) =>
    Math.min(amount, Math.round(row.totalAmount * share)),
  );
  return [...new Set(ofJobs)].slice(0, MOST_SUMS);
}

const saysDebtPaid = (text: string) =>
  (NAMES_REST.test(text) || /대금|밀린/.test(text)) &&
  findVerbs(text).some(({ verb, mood, isNegated }) => verb === 'pay' && mood === 'done' && !isNegated);

/** What a text's money may be, also where one kind seems certain. */
export const moneyOptions = (title: string, client = ''): MoneyOption[] =>
  likelierFirst(title.replace(LEADING_TAGS, ''), optionsWithCosts(title, client));

function optionsWithCosts(title: string, client: string): MoneyOption[] {
  const options = optionsFor(title, client);
  const cost = payoutIn(title) ? 0 : sumOfOwnCosts(title);
  if (!cost) return options;
  const [price] = optionsFor(collapseSpaces(wordsLeft(title, ownCostsIn(title))), client);
  if (!price || !isOfSale(price) || price.sum <= cost) return options;
  // "간판 150만원 재료비 60만원" is paid out of the price, "도배 60만원 인건비 40만원" rather charged on top.
  const others = NAMES_LABOUR.test(title) ? options.splice(0, 1) : [];
  return [...others, { ...price, cost }, ...options];
}

const NAMES_LABOUR = new RegExp(`${wordsFor('labour')}|(?:시공|설치|작업|철거)비|공임`);

const isOfSale = ({ kind }: MoneyOption) => kind === 'billed' || kind === 'paid' || kind === 'offered';

/** "아크릴 단가 올랐어요 24만원", "LED바 4천원에서 4천5백원으로 인상": what things cost from now on, and none was bought yet. */
const IS_RAISED =
  /(?<![가-힣])오(?:릅니다|를\s?예정)|(?<![가-힣])인[상하](?:[됐되된됨될함했한합]|\s?예정|\s|$)/;
const IS_LOWERED = /(?<![가-힣])(?:내[리린림렸려]|낮[추춘춤췄]|인하)/;
export function tellsOfPrices(text: string, party: string): boolean {
  const verbs = findVerbs(text);
  const hasRisen =
    IS_RAISED.test(text) ||
    CHANGES_PRICE.test(text) ||
    verbs.some(({ start }) => /^(?:오[르른름를]|올[라랐랏])/.test(text.slice(start)));
  const isMoved = verbs.some(({ verb }) => verb === 'pay' || verb === 'receive' || verb === 'buy');
  // "하늘카페 간판 가격 5만원 올림" may be billed on top.
  const isOfCustomer = party !== '' && !isSupplier(party) && !IS_LOWERED.test(text);
  return hasRisen && !isMoved && !isBill(text) && !isOfCustomer;
}

const ACCOUNT = `${BANK}(?:통장|계좌)?`;
/** "대표 가수금 200만원", "통장이체 국민에서 신한 300만", "대출 5천만원 들어옴": the firm has neither earned nor spent it. */
const STAYS_OURS = new RegExp(
  [
    '가(?:수|지급)금',
    String.raw`(?<![가-힣])${ACCOUNT}에서\s(?:\S+\s)?${ACCOUNT}(?:으?로|에)?(?![가-힣])`,
    String.raw`(?<![가-힣])대출(?:금|\s?(?:실행|받))?\s*(?:\d\S*\s*)?(?:실행|입금|받[음았]|들어[왔옴])`,
    String.raw`(?<![가-힣])(?:시재|(?:ATM|현금)(?:에서)?\s?(?:인출|출금)(?!기))`,
  ].join('|'),
);
/** But "국민은행에서 신한은행으로 간판 교체 300만원" is sold. */
export const staysOurs = (text: string) => STAYS_OURS.test(withoutNames(text)) && !hasProduct(text);

const ASKS_FOR_REST = new RegExp(`${wordsFor('rest')}|나머지|남은`);
/** "12월분 23만원 청구", "잔금 10만원 청구", "현수막 22만원 계산서 발행" while that is open: the books hold it. */
export function asksForOpenMoney(text: string, party: string): boolean {
  if (!isClaimed(text, party)) return false;
  const claim = claimMeant(text, party);
  const isOpen = (sum: number) =>
    [sum, withVat(sum)].some((total) => isOwed(claim, total)) ||
    (ASKS_FOR_REST.test(text) && sum < claim.total);
  return sumsIn(text).some(isOpen);
}

/** A debt that goes on or gets smaller, an order that was called off, new prices, a reminder: there is nothing to book. */
const booksNothing = (text: string, known: string): boolean =>
  // "미수 50만원 다음달로 이월"
  /[달월년]로\s?(?:이월|넘[김어겨기])/.test(text) ||
  ((gaveBack(text) || goesBack(text)) && !isSupplier(known)) ||
  lessOwedIn(text, known) !== undefined ||
  saysCalledOff(text) ||
  staysOurs(text) ||
  tellsOfPrices(text, known) ||
  // 현수막 may have been ordered again: whoever saves it is told of the open one.
  (asksForOpenMoney(text, known) && (ASKS_FOR_REST.test(text) || !workClaimed(text, known)[0])) ||
  remindsOfMoney(text);

/** 모듈값 보냄, 이번달 거 결제했어, but not 시안 보냄 */
const NAMES_MONEY = new RegExp(
  `${wordsFor('pay', 'owed')}|갚|(?:[가-힣][값비금]|돈|[거꺼것])(?:[을를은는도])?(?![가-힣])`,
);
/** What the firm has paid of its debt: all of it, one bill, or a share as in "밀린 거 반만 우선 보냈어". */
function debtPaid(text: string, party: string): number {
  const { total } = claimOn(party, false);
  const share = shareOf(portionsIn(text, true));
  if (share) return Math.round(total * Math.min(share, 1));
  return unsaidSum(text, party, false) ?? (saysDebtPaid(text) ? total : 0);
}

/** Where no sum is named, it is what the words name of a debt, or only the user knows: "하늘카페 잔금 완납", "한길조명 모듈값 보냄". */
function optionsWithoutSum(text: string, party: string): MoneyOption[] {
  if (IS_SOME.test(text)) return [];
  const last = findVerbs(text).findLast(({ mood }) => mood !== 'modifier');
  const isMoved =
    last !== undefined &&
    last.mood === 'done' &&
    !last.isNegated &&
    isOfMoney(last) &&
    NAMES_MONEY.test(text);
  const owedByUs = isMoved && isSupplier(party) ? debtPaid(text, party) : 0;
  if (owedByUs) return [{ kind: 'repaid', sum: owedByUs, party }];
  const isPaidByThem = isMoved && (last.verb === 'receive' || isByClient(text));
  if (!party || !hasToPay(party) || !(isPaidByThem || hasNote(text, 'come', 'part', 'may-come'))) return [];
  const named = unsaidSum(text, party, true);
  const sums = named ? [named] : sumsWithoutFigure(text, party);
  return sums.map((sum) => ({ kind: 'received', sum, party }));
}

/** What the money may come to, and how much of it was paid: "45만원 중 20만원 입금", "9만원 반은 현금 반은 외상". */
function sumsAndPart(text: string, isSpent: boolean): { sums: number[]; part: number; isAlone: boolean } {
  const told = withoutUnitPrice(text);
  const [price, paid = 0] = pricePaidInPart(told);
  const isOnePrice = isPriceLast(told) || NAMES_DEPOSIT.test(told) || NAMES_PAID_PART.test(told);
  const named = price && (isOnePrice || payoutIn(text)) ? [] : sumsIn(told);
  const asked = named.slice(0, 1).map((sum) => Math.round(sum * askedPart(text)));
  const sums = [...new Set([...(price ? [price] : []), ...asked, ...named])].slice(0, MOST_SUMS);
  const share = shareOf(portionsIn(text, isSpent));
  return {
    sums,
    part: paid || (share < 1 ? Math.round((sums[0] ?? 0) * share) : 0),
    isAlone: !price && !sums[1],
  };
}

/** "35만 받음 반" while 70만 are open: the sum is that half already. */
function isShareOfOpen(text: string, party: string, sum: number): boolean {
  const share = shareOf(portionsIn(text, isSupplier(party)));
  return share > 0 && share < 1 && isOwed(claimOn(party, !isSupplier(party)), Math.round(sum / share));
}

interface Deal {
  text: string;
  /** The party whom the books know. */
  known: string;
  /** Who would be billed. */
  customer: string;
  /** What was paid of the sum. */
  part: number;
}

/** What the sum is as money of this kind. */
function optionOf(kind: MoneyKind, sum: number, { text, known, customer, part }: Deal): MoneyOption {
  const vat = findVat(text);
  const isNet = vat.some(({ mode }) => mode === 'exclusive');
  const inAll = getQuoteVatBreakdown(sum, isNet ? 'exclusive' : 'inclusive').grandTotal;
  if (kind === 'spent') {
    // "대진유리 옥상 방수 380만원 아직 못 보냄": if it is no sale to them, they are owed it.
    const payee =
      paidFor(text, known) ||
      (isHandedOver(text) && !known && (mayBePaid(customer) || (namesAdvance(text) && seemsSpent(text, '')))
        ? customer
        : '');
    // "대성금속 하청 600만 계약금 200 이체": they are owed the rest.
    return { kind, sum: inAll, party: payee, ...(part > 0 && part < inAll && { received: part }) };
  }
  if (kind === 'carried') return { kind, sum, party: known || customer };
  if (kind === 'received') return { kind, sum: openSum(text, known, part || sum), party: known };
  if (kind === 'repaid') return { kind, sum: part || sum, party: known };
  if (vat[0] || kind === 'paid') return { kind, sum: inAll, party: customer };
  const { grandTotal } = getQuoteVatBreakdown(sum, usualVatMode(customer, true, [text]));
  return { kind, sum: grandTotal, party: customer };
}

function optionsFor(title: string, client: string): MoneyOption[] {
  const parse = parseScheduleSmartTitle(title, client);
  const [tags = ''] = LEADING_TAGS.exec(title) ?? [];
  const said = orderOf(title.slice(tags.length)).text;
  const text = withSumsOfDeal(payoutIn(said) ? withoutWithheldTax(said) : said);
  const known = client || knownClientIn(text);
  if (booksNothing(text, known) || tellsOfSeveral(text)) return [];
  const {
    sums,
    part: paid,
    isAlone,
  } = parse.hasPrice
    ? {
        sums: [parse.rawSupplySum],
        // "선금 30만원 주고 감 간판 90만원"
        part:
          receivedOf(parse.receipt, parse.rawSupplySum) ||
          (isPriceLast(text) && pricePaidInPart(text)[1]) ||
          0,
        // "입간판 만들기로 하고 30만원 먼저 받음"
        isAlone: isMovedBefore(text) && !parse.isPart && !findAmounts(text)[1],
      }
    : sumsAndPart(text, seemsSpent(text, known));
  const [price] = sums;
  if (!price) return optionsWithoutSum(text, known);
  const part = isShareOfOpen(text, known, price) ? 0 : paid;
  const customer = parse.hasPrice ? parse.vendorName : buyerIn(text.replace(STARTS_EARLIER, ''), client);
  const deal = { text, known, customer, part };
  const isCollected = tags.includes('수금');
  const isOfBooks =
    (isCollected && known !== '') ||
    (parse.hasPrice && !parse.changesOrder && !parse.isClaimed && isOfJobInBooks(parse));
  const kinds = kindsOf(text, known);
  const told: MoneyKind[] = isOfBooks ? ['received'] : isCollected ? ['paid'] : [];
  const [likeliest, ...others] = new Set([...told, ...kinds]);
  // Which of several sums is the price is chosen along with the likeliest kind.
  const first = sums
    .map((sum) => optionOf(likeliest!, sum, deal))
    .filter((option, at, all) => all.findIndex(({ sum }) => sum === option.sum) === at);
  const inPart = part && part < price ? [{ ...optionOf('billed', price, deal), received: part }] : [];
  const options = [
    ...(isOfSale(first[0]!) ? [...inPart, ...first] : [...first, ...inPart]),
    ...others.map((kind) => optionOf(kind, price, deal)),
  ];
  // "대명전기 하늘카페 전기공사 100만원 보냄": of two who are named, one is owed that for his part.
  const spent = options.findIndex(({ kind, party }) => kind === 'spent' && party !== known);
  const payee = options[spent]?.party ?? '';
  if (!kinds.includes('repaid') && claimOn(payee, false).total >= price)
    options.splice(spent + 1, 0, { kind: 'repaid', sum: price, party: payee });
  // "계약금 440만 청구": nothing has come yet.
  const isAhead =
    isAlone &&
    !isClaimed(text, customer) &&
    tellsOfAdvance(text, isPaidOut(options[0]!.kind)) &&
    !paysNextStage(text, known);
  if (isAhead) return placesOfAdvance(text, options);
  // "하청비 250만원" says what it was for.
  const isCalled = findAmounts(text).some(({ role }) => role && role !== 'balance');
  const isAnybodys =
    !isCalled &&
    !isBill(text) &&
    !options.some(({ party }) => party) &&
    !/지출/.test(text) &&
    !isBill(text) &&
    !hasOpenWords(wordsLeft(text, findVerbs(text).filter(isOfMoney)), 0);
  return isAnybodys
    ? [...openWithAnybody(text, price), ...options].map((option) => ({ ...option, isAnybodys }))
    : asOpen(text, options);
}

/** "통장에 200만원 들어왔네", "15만 보냄": money from or to nobody named is for whoever has just that open. */
function openWithAnybody(text: string, sum: number): MoneyOption[] {
  const moved = findVerbs(text).findLast(isOfMoney);
  if (!moved) return [];
  const isSales = moved.verb === 'receive' || isByClient(text);
  return [...getPartyLedgers(isSales).keys()]
    .filter((party) => !isNoParty(party) && isOwed(claimOn(party, isSales), sum))
    .slice(0, MOST_SUMS)
    .map((party) => ({ kind: isSales ? 'received' : 'repaid', sum, party }));
}

// ---- money on account: "서가람 계약금 200만 받음", "한목수 선금 100만 지급". It pays the party's open bill, and where there is none it waits
// for the next one. By itself it is no sale and no cost.

/** "계약금 30만" of a client may only be agreed; the firm's own advance was given, and "타일 잡아두려고 20만원 걸어놨어" says so. */
const tellsOfAdvance = (text: string, isOut: boolean) =>
  !portionsIn(text)[0] &&
  (isMovedBefore(text) || (namesAdvance(text) && (isOut || saysCome(text) || saysPaidByUs(text))));

const workIn = (text: string) =>
  withoutNames(wordsLeft(text, findAmounts(text)))
    .split(/\s+/)
    .filter(namesGoods)
    .join(' ');

/** The money of this option, had it moved. */
const factOf = (text: string, option: MoneyOption): MoneyFact => ({
  ...{ party: option.party, isSales: !isPaidOut(option.kind), sum: option.sum, date: today() },
  ...{ isMoved: true, names: nameOfMoney(text), work: workIn(text) },
});

/** Money for what is in the books, or that waits for its bill. Nothing where it is a new sale or purchase. */
function optionFor(purpose: Purpose, { party, isSales, sum }: MoneyFact): MoneyOption | undefined {
  const settled = isSales ? 'received' : 'repaid';
  if (purpose.is === 'settles') return { kind: settled, sum, party };
  if (purpose.is === 'rest') {
    const kind = isSales ? 'billed' : 'spent';
    return { kind, sum: sum + purpose.advance, party, received: sum, isRest: true };
  }
  if (purpose.is !== 'onAccount') return undefined;
  const { bill } = purpose;
  if (!bill) return { kind: isSales ? 'prepaid_in' : 'prepaid_out', sum, party };
  return { kind: settled, sum, party, bill: { id: bill.id, name: nameOfBill(bill, party) } };
}

/** Of money whose direction and sum a field has told. Where it may be the rest of a deal or something new, the form is right. */
export function likeliestFor(fact: MoneyFact): MoneyOption | undefined {
  const [purpose, other] = purposesOf(fact).filter(({ is }) => is !== 'noted');
  return purpose && !(other && purpose.is === 'rest') ? optionFor(purpose, fact) : undefined;
}

/**
 * What came in for a job without a price is its deposit, unless the title says that it pays what was open: "수금 방문", "간판
 * 잔금".
 */
export function paysWhatIsOpen(
  job: Pick<CalendarEvent, 'title' | 'client_name' | 'paid_amount' | 'start_date'>,
) {
  const { title, client_name: party = '', paid_amount: sum, start_date: date } = job;
  const names = nameOfMoney(title);
  const fact = { party: party ?? '', isSales: true, sum: Number(sum), date, isMoved: true, names };
  return names === 'nothing' || (names !== 'deposit' && purposesOf(fact)[0]?.is === 'settles');
}

/** The open bills that an advance may pay, or the next one; behind them the same for money that went the other way. */
function placesOfAdvance(text: string, options: readonly MoneyOption[]): MoneyOption[] {
  // Money on account is what was said, where the price of a bill may get its VAT on top.
  const isBill = options[0]!.kind === 'billed';
  const likeliest = (isBill && options.find(({ kind }) => kind === 'paid')) || options[0]!;
  const opposite = options.find((option) => isPaidOut(option.kind) !== isPaidOut(likeliest.kind));
  return [likeliest, ...(opposite ? [opposite] : [])].flatMap((option) => {
    const fact: MoneyFact = { ...factOf(text, option), names: 'deposit' };
    return purposesOf(fact).flatMap((purpose) => {
      const place = optionFor(purpose, fact);
      return place ? { ...place, isAhead: true } : [];
    });
  });
}

/**
 * With what the books have open of the party. "최미장 잔금 68만 줌" where an advance waits for its bill closes the whole deal, unless
 * it may be for other work.
 */
function asOpen(text: string, options: MoneyOption[]): MoneyOption[] {
  const [likeliest, ...others] = options;
  if (!likeliest?.party || !(isPaidOut(likeliest.kind) ? saysPaidByUs(text) : saysCome(text))) return options;
  const fact = factOf(text, likeliest);
  const purposes = purposesOf(fact);
  // Where nothing is open, the money is for something new.
  const { total, planned } = claimOn(likeliest.party, fact.isSales);
  const isNew = !total && !planned && purposes.every(({ is }) => is === 'new');
  const isPayment = likeliest.kind === 'received' || likeliest.kind === 'repaid';
  const sold =
    isNew && isPayment ? others.find(({ kind }) => kind === (fact.isSales ? 'paid' : 'spent')) : undefined;
  if (sold) return [sold, likeliest, ...others.filter((other) => other !== sold)];
  const at = purposes.findIndex(({ is }) => is === 'rest');
  const deal = at >= 0 && optionFor(purposes[at]!, fact);
  if (!deal) return options;
  if (!purposes[1]) return [deal];
  return at ? [likeliest, deal, ...others] : [deal, ...options];
}

/** "10만원만 받음 나머지 다음달": it says itself that more is owed. */
const IS_PART = /원만\s?(?:받|입금|들어|보내|주[셨심]|줌|줬)|\d.*\s나머지/;

const HOW_PAID = new RegExp(
  `${wordsFor('receive', 'receiveAll', 'pay', 'transfer', 'means', 'cash', 'came', 'deposit', 'rest', 'pointer')}|법카|신용|체크|계좌|통장|아까|방금|금방|오늘|[가-힣]{2,3}은행|농협|(?:계산서|영수증)[은는도]?\\s?(?:발행|끊)\\S*|(?:세금|현금)(?=계산서|영수증)|뱅킹|토스|페이|일시불|할부|전액|모두|다|완료|처리|정산|확인|받[음았]\\S*|들어\\S*|보[냈냄]\\S*|[줬줌]\\S*|갚\\S*|긁\\S*|[됨됐함했]\\S*|해\\s?[주줘달]\\S*|청구\\S*(?:\\s[돼되됨]\\S*)?`,
  'g',
);
/** What nobody has understood behind the sum may say that it is still to come: "50만원 카드로 하자고 함". */
function hasOpenWords(text: string, from?: number): boolean {
  const [sum] = findAmounts(text);
  const end = from ?? sum?.end ?? text.search(/\d\D*$/) + 1;
  const { days, times } = appointmentIn(text);
  const known = [...readText(text), ...paymentNotesIn(text), ...days, ...times];
  // "10만원만 받음 나머지 다음달": the sum itself has come.
  const behind = wordsLeft(text, known)
    .slice(end)
    .replace(/(?:나머지|남[은음았아]).*$/, '');
  const left = withoutNames(behind).replace(HOW_PAID, ' ');
  return /[가-힣]{2}/.test(left);
}

/** "서울식당 잔금 70만원 받음" while just that is owed: words and books agree, so nobody is asked. */
export function certainPayment(text: string, options: readonly MoneyOption[]): MoneyOption | undefined {
  const [likeliest, other] = options;
  const { kind, sum = 0, party = '' } = likeliest ?? {};
  if (likeliest?.isAnybodys) return undefined;
  if (likeliest?.isRest || other?.isRest) return other ? undefined : likeliest;
  if (likeliest?.isAhead) {
    const mayPayOther = other && isPaidOut(other.kind) === isPaidOut(likeliest.kind);
    return party && !mayPayOther ? likeliest : undefined;
  }
  const isReceived = kind === 'received';
  if (!party || (!isReceived && kind !== 'repaid')) return undefined;
  // "하늘카페 30만원 송금했어"
  if (isReceived && options.some((option) => option.kind === 'repaid')) return undefined;
  if (!(isReceived ? saysCome(text) : saysPaidByUs(text))) return undefined;
  const claim = claimOn(party, isReceived);
  const [told, rest] = withoutRest(text);
  if (hasOpenWords(told)) return undefined;
  // "간판 50만원 받음 나머지 30만원" pays the 80만원 that are owed, and may be new work beside another debt.
  if (rest) return isOwed(claim, sum + rest) ? likeliest : undefined;
  const amounts = findAmounts(text);
  // "어닝 잔금 20만원 받음" says itself that it pays a part of what is owed.
  const isPart = amounts.some(({ role, value }) => role === 'balance' && value === sum) || IS_PART.test(text);
  const isOfGoods = !NAMES_DEBT.test(text) && namesGoods(withoutNames(wordsLeft(text, amounts)));
  const isRestOfPlanned = isPart && claim.later.some(({ amount }) => amount === sum);
  // "하늘카페 20만 입금됨" names nothing else that it may be for, unless money is open both ways.
  const isAlone = amounts.length === 1 && !hasOpenWords(told, 0) && !claimOn(party, !isReceived).total;
  const isAgreed =
    isPart || isAlone ? sum <= claim.total || isRestOfPlanned : !isOfGoods && isOwed(claim, sum);
  return isAgreed ? likeliest : undefined;
}

/** What nobody would take for anything else. A figure without its unit may be no money at all. */
export function certainMoney(text: string, options: readonly MoneyOption[]): MoneyOption | undefined {
  const [likeliest] = options;
  if (likeliest?.isGuess) return undefined;
  if (options.some(({ isRest }) => isRest)) return certainPayment(text, options);
  const order = options.find(({ kind }) => kind === 'billed');
  const isOrdered = order && likelihood('income', text) > 0.5;
  if (isOrdered && isPlannedWork(text)) return order;
  if (likeliest?.kind === 'spent') {
    const isCost = payoutIn(text) !== undefined || isOwnBill(text);
    return isCost && findAmounts(text).every(({ isBare }) => !isBare) ? likeliest : undefined;
  }
  return certainPayment(text, options);
}

const isOfJobInBooks = (parse: PricedTitle) => isOfOpenJob(parse) || paysPlannedJob(parse);

/** So people write whose money it is for work of their own, whatever a rule makes of 저녁 7시. */
const seemsPlain = (text: string) =>
  likelihood('income', text) > 0.4 &&
  likelihood('settles', text) < 0.9 &&
  // "선금 없음" and "선입금" are understood with the price.
  (NAMES_AHEAD.test(text) || !isMovedBefore(text));

/** "네온 공사비 40만원 입금" while that work is open, "임채운 미장 이틀 44만 송금": what else the price of a job may be. */
const meantInstead = (party: string, sum: number) =>
  (['received', 'prepaid_in', 'spent'] as const).map((kind) => ({ kind, party, sum }));

/** The price that a title names, for new work or for what is in the books, unless hardly anybody would have meant one. */
export function priceIn(title: string, client = '') {
  const price = parseScheduleSmartTitle(title, client);
  if (!price.hasPrice || isOfJobInBooks(price)) return price;
  const { vendorName: party, rawSupplySum: sum, isPayment, receipt } = price;
  const said = title.replace(LEADING_TAGS, '');
  // "간판 250만원 계약금 50만원 입금", "벽화 240만 했는데 반 먼저 받았어"
  const isInPart = receivedOf(receipt, sum) % sum > 0;
  const isMeant =
    isInPart ||
    (seemsPlain(said) && !paysOpenBill(said, party, [sum])) ||
    !isUnlikely(said, { kind: isPayment ? 'paid' : 'billed', party, sum }, meantInstead(party, sum), 0.4);
  return isMeant && !goesBack(said) ? price : ({ hasPrice: false } as const);
}

/** What is certain, or else the options: the likeliest first, and none when the text names no sum. */
export function readMoney(title: string, client = '') {
  if (isTooLong(title)) return { options: [] };
  const price = priceIn(title, client);
  return price.hasPrice && !isOfJobInBooks(price) ? { price } : { options: moneyOptions(title, client) };
}

/** What may have come in for a job of that price; 0 when only the user knows how much. A deposit needn't have come yet. */
function receivedIn(title: string, client: string, price: number): number | undefined {
  const parse = parseScheduleSmartTitle(title, client);
  if (!parse.hasPrice) return undefined;
  const { agreed, rest } = depositsIn(title);
  // "110만원 계약금 50만원 잔금 60만원" says how all of it will be paid, and of nothing that it has been.
  if (!parse.receipt && rest && agreed + rest === parse.rawSupplySum) return undefined;
  // "계약금 30만원 다음주 입금"
  if (!parse.receipt && hasNote(title, 'to-come')) return undefined;
  const sum = receivedOf(parse.receipt, price) || agreed || (parse.isPart && pricePaidInPart(title)[1]);
  if (sum) return Math.min(sum, price);
  return parse.isPayment ? (parse.isPart ? 0 : price) : undefined;
}

interface PricedJob {
  title: string;
  client: string;
  amount: number;
  paidAmount: number;
  expenseAmount: number;
}

export function moneyBeside({ title, client, amount, paidAmount, expenseAmount }: PricedJob): MoneyOption[] {
  const received = paidAmount ? undefined : receivedIn(title, client, amount);
  const cost = expenseAmount ? 0 : sumOfOwnCosts(title);
  return [
    ...(received === undefined ? [] : [{ kind: 'paid' as const, sum: received, party: client }]),
    ...(cost ? [{ kind: 'spent' as const, sum: cost, party: client }] : []),
  ];
}
