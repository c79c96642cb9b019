/**
 * What the money in a typed text is: the one answer for the job form, the phone's line and the assistant. Either it is
 * certain and fills in by itself, or the user picks one of the options with a tap. Nothing in between.
 */

import { findAmounts, findFigures } from '../../korean/money/amounts';
import { findVat } from '../../korean/money/vat';
import { findQuantities } from '../../korean/quantities';
import { readText } from '../../korean/read';
import { withoutSpans, wordsLeft } from '../../korean/text';
import { isNobody, isWorkWord } from '../../korean/trade-words';
import { findVerbs } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { isWages, usualVatMode } from '../documents/carry-over';
import { getQuoteVatBreakdown } from '../documents/totals';
import { isSupplier } from '../party/directory';
import { isNoParty } from '../party/vendors';
import { sumOf } from '../rules/amounts';
import { claimOn } from '../rules/ledger/ledgers';
import { appointmentIn } from './appointment';
import { isOfOpenJob, paysPlannedJob } from './open-job';
import { partPaidIn, paymentNotesIn } from './payment-note';
import { changesContract, isShortened, namesOffer } from './priced-parts';
import { hasToPay, lacksReceivedSum, tellsOfOpenMoney } from './settled-debt';
import {
  LEADING_TAGS,
  type PricedTitle,
  parseScheduleSmartTitle,
  priceToConfirm,
  saysCalledOff,
} from './smart-title';
import { isEarlierDebt, paidFor, seemsSpent } from './spending';
import { clientOfTitle, knownClientIn, namesSeveralClients } from './title-client';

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
}

export type MoneyReading =
  | { price: PricedTitle; options?: undefined }
  /** The likeliest first; empty when the text names no sum. */
  | { price?: undefined; options: MoneyOption[] };

const RANGE = /[~∼〜]/g;
const MOST_SUMS = 4;
/** "창고 4500" costs no 4,500원. */
const LEAST_BARE = 9999;

const MONEY_WORD = new RegExp(
  `추가|${wordsFor('receive', 'transfer', 'means', 'came', 'credit', 'owed', 'rest', 'deposit')}`,
);
/** "총공사비 2600으로 증액", "간판 330에서 300으로": what is agreed on. */
const AGREEMENT =
  /증액|감액|네고|깎|청구|기성|공사비|합쳐|계약(?!서)|\d(?:에서|\s?(?:→|->))\s?\d|\d으?로\s?(?:해|하|바|올|내)/;
const UNITS: Record<string, number> = { 백: 1_000_000, 천: 10_000_000, 만: 10_000 };
const FIGURE = /(?<![\d,.-])([1-9][\d,]*)(?:([백천만])|(?=(?:으?로|에서?)?(?![\d가-힣,.%-]))|(?=[가-힣]))/g;

/** "간판 3백", "창고 4500 중 1500 입금", "12만우언": money as people write it among themselves, or in a hurry. */
function figuresIn(text: string): number[] {
  const { days, times } = appointmentIn(text);
  const others = readText(text).spans.filter(({ kind }) => kind !== 'amount');
  const words = withoutSpans(text, [...others, ...days, ...times]);
  // "잔금 5 받음"
  const called = findFigures(text);
  const isOfMoney = MONEY_WORD.test(text) || AGREEMENT.test(text) || isWages(text);
  return Array.from(words.matchAll(FIGURE)).flatMap(({ 1: digits = '', 2: unit, index }) => {
    const value = Number(digits.replaceAll(',', ''));
    if (unit) return value * UNITS[unit]!;
    if (value > LEAST_BARE) return value;
    const isCalled = called.some(({ start, end }) => index >= start && index < end);
    return isCalled || (isOfMoney && value > 9) ? value * 10_000 : [];
  });
}

/** What the text's money may come to, the likeliest first. */
function sumsIn(text: string, client: string): number[] {
  const amounts = findAmounts(text.replace(RANGE, '/')).filter(
    ({ role, value, isBare }) => value > (isBare ? LEAST_BARE : 0) && role !== 'vat',
  );
  const prices = amounts.filter(({ role }) => role !== 'discount');
  const [count, other] = findQuantities(text);
  const inAll = (prices[0] ? prices : amounts).map((amount) => {
    const { start, end, per, value } = amount;
    // "간판 1천5백" is no 1,500원.
    if (isShortened(text.slice(start, end), amount)) return value * 10_000;
    return per && count && !other ? value * count.value : value;
  });
  const offer = priceToConfirm(text, client)?.value;
  const totals = amounts.flatMap(({ role, value }) => (role === 'total' ? value : []));
  // "잔금 520만원 중 300만원 입금"
  const part = partPaidIn(text, readText(text).spans)?.part;
  const all = totals[0] ? [] : [sumOf(inAll, (sum) => sum)];
  const paid = part && !part.isBare ? [part.value] : [];
  const sums = [...(offer ? [offer] : []), ...paid, ...totals, ...inAll, ...all].filter((sum) => sum > 0);
  return [...new Set(sums.length ? sums : figuresIn(text))].slice(0, MOST_SUMS);
}

/** Whose new work it may be. A new name has to look like one: nobody owes money as 옥상방수. */
function customerIn(text: string, client: string): string {
  if (!isNoParty(client)) return client;
  if (namesSeveralClients(text)) return '';
  const { spans } = readText(text);
  const [sum] = spans.filter(({ kind }) => kind === 'amount');
  const words = wordsLeft(text, spans).trim();
  const { name, exists } = clientOfTitle(words, '', wordsLeft(text, spans).slice(0, sum?.start).trim());
  return exists || !(isNobody(name) || isWorkWord(name)) ? name : '';
}

/** What it may be, the likeliest first. */
function kindsOf(text: string, party: string): MoneyKind[] {
  const isSpent = seemsSpent(text, party);
  const hasCome = paymentNotesIn(text, readText(text).spans).some(({ says }) => says === 'come');
  const isOfBooks = tellsOfOpenMoney(text, party) || changesContract(text);
  const sold: MoneyKind[] = hasCome ? ['paid', 'billed'] : [namesOffer(text) ? 'offered' : 'billed', 'paid'];
  const settled: MoneyKind[] = !party ? [] : isSupplier(party) ? ['repaid', 'received'] : ['received'];
  if (isEarlierDebt(text, party)) return ['carried', ...settled, 'billed'];
  // What a job takes is a cost, whatever its client owes.
  if (isOfBooks && (!isSpent || isSupplier(party))) return [...settled, ...sold, 'spent'];
  return isSpent ? ['spent', ...sold, ...settled] : [...sold, ...settled, 'spent'];
}

/** "50만원 받으러 가기", "잔금 50만원 입금 예정": a reminder of what is in the books. */
const isStillToCome = (text: string) =>
  findVerbs(text).some(({ verb, mood }) => (verb === 'receive' || verb === 'pay') && mood === 'coming') ||
  paymentNotesIn(text, readText(text).spans).some(({ says }) => says === 'to-come');

const PAID_WHOLE = new RegExp(wordsFor('receiveAll'));
/** Of "간판 220만원 완납" a part may have come before. */
function openSum(text: string, client: string, sum: number): number {
  const { total, planned } = claimOn(client);
  return PAID_WHOLE.test(text) && total + planned > 0 ? Math.min(sum, total + planned) : sum;
}

/** What a text's money may be, also where one kind seems certain. */
export function moneyOptions(title: string, client = ''): MoneyOption[] {
  const parse = parseScheduleSmartTitle(title, client);
  const [tags = ''] = LEADING_TAGS.exec(title) ?? [];
  const text = title.slice(tags.length);
  const known = client || knownClientIn(text);
  if (saysCalledOff(text) || (isStillToCome(text) && hasToPay(known))) return [];
  const sums = parse.hasPrice ? [parse.rawSupplySum] : sumsIn(text, client);
  if (!sums[0]) {
    const { total, planned } = claimOn(known);
    const isRest = lacksReceivedSum(text, known);
    return isRest ? [{ kind: 'received', sum: total || planned, party: known }] : [];
  }
  const kinds = kindsOf(text, known);
  const customer = parse.hasPrice ? parse.vendorName : customerIn(text, client);
  const isNet = findVat(text).some(({ mode }) => mode === 'exclusive');
  const optionsOf = (kind: MoneyKind, at: number): MoneyOption[] => {
    const isSold = ['billed', 'offered', 'paid'].includes(kind);
    // Which of several sums is the price is chosen along with the likeliest kind.
    return (at === 0 ? sums : sums.slice(0, 1)).map((sum) => {
      const inAll = getQuoteVatBreakdown(sum, isNet ? 'exclusive' : 'inclusive').grandTotal;
      if (kind === 'spent') return { kind, sum: inAll, party: paidFor(text, known) };
      if (kind === 'carried') return { kind, sum, party: known || customer };
      if (!isSold) return { kind, sum: kind === 'received' ? openSum(text, known, sum) : sum, party: known };
      const vatMode = isNet
        ? 'exclusive'
        : kind === 'paid'
          ? 'inclusive'
          : usualVatMode(customer, true, [text]);
      return { kind, sum: getQuoteVatBreakdown(sum, vatMode).grandTotal, party: customer };
    });
  };
  const isOfBooks = /수금/.test(tags) || (parse.hasPrice && isOfJobInBooks(parse));
  return [...new Set(isOfBooks ? ['received' as const, ...kinds] : kinds)].flatMap(optionsOf);
}

const isOfJobInBooks = (parse: PricedTitle) => isOfOpenJob(parse) || paysPlannedJob(parse);

/** `isNewWork`: whatever is open for that client, this is a job of its own. */
export function readMoney(title: string, client = '', isNewWork = false): MoneyReading {
  const parse = parseScheduleSmartTitle(title, client);
  const isCertain = parse.hasPrice && (isNewWork || !isOfJobInBooks(parse));
  return isCertain ? { price: parse } : { options: moneyOptions(title, client) };
}
