/** Whether a text tells of money for what is in the books already: "하늘카페 5만원 현금 받음", "대성목재 45만원 송금". */

import type { QuoteItem } from '../../core/types';
import { today } from '../../core/values/dates';
import { formatWon, splitVat, type VatBreakdown } from '../../core/values/money';
import { findDays } from '../../korean/days';
import { type Amount, findAmounts } from '../../korean/money/amounts';
import { findVat } from '../../korean/money/vat';
import { isBill } from '../../korean/own-costs';
import { findQuantities } from '../../korean/quantities';
import { newSumIn } from '../../korean/said-anew';
import { collapseSpaces, wordsLeft } from '../../korean/text';
import { isBookWord, isProductOrSpecWord, PERSON } from '../../korean/trade-words';
import { likelihood } from '../../korean/usage/usage';
import { findVerbs, isOfMoney, type VerbSpan } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { isSupplier } from '../party/directory';
import { applyVatMode } from '../rules/amounts';
import { isOwed } from '../rules/claims/instalments';
import { claimOn, getPartyLedger, getPartyLedgers, unspentCredit } from '../rules/ledger/ledgers';
import { guessNewClient } from './new-client';
import { IS_NEW_WORK, namesGoods } from './priced-parts';
import { clientsIn, withoutNames } from './title-client';

const OF_PAYMENT = new RegExp(
  `${wordsFor('receive', 'pay', 'owed', 'owedByUs', 'credit', 'rest', 'deposit', 'stage', 'unpaid', 'means')}|돈|[대금]금|정산|밀린|나머지|남[은음]|[가-힣](?:값|[거것꺼]|분)(?![가-힣])`,
);
/** "삼일철물 못이랑 장갑 12300원", "다온분식 벽메뉴 4만원": where no word is about a payment, they say what the money is for. */
function saysWhatFor(text: string): boolean {
  if (isBill(text)) return true;
  if (OF_PAYMENT.test(text) || findVerbs(text).some(isOfMoney)) return false;
  const words = text.slice(0, findAmounts(text)[0]?.start);
  return wordsLeft(words, findDays(words, { today: today() }))
    .split(/\s+/)
    .some((word) => /[가-힣]{2}/.test(word) && !isBookWord(word) && !PERSON.test(word));
}

/** "하늘카페 5만원 현금 받음" while something is open most likely pays that; with goods, only when just their sum is owed. */
export function tellsOfOpenMoney(text: string, party: string): boolean {
  if (!party) return false;
  const claim = claimOn(party, !isSupplier(party));
  const amounts = findAmounts(text);
  const words = withoutNames(wordsLeft(text, amounts));
  // "하늘카페 목공 추가 50만원 외상" is sold on credit.
  const isOnCredit =
    namesGoods(words) && (findVerbs(text).some(isOfMoney) ? /외상으로/ : /외상(?!값|대금)/).test(text);
  const isRest = !isOnCredit && amounts.some(({ role }) => role === 'balance' || role === 'deposit');
  const isOpen = claim.total > 0 || claim.planned > 0;
  const isSame = amounts.some(({ value }) => isOwed(claim, value));
  // "한길조명 레일등 열개 17만원": whatever that is, it was bought.
  const countsGoods = isSupplier(party) && findQuantities(words).some(({ measure }) => measure === '개');
  // "간판 설치 끝났고 66만원 먼저 들어옴": the rest is still to come.
  const isPart = /(?:먼저|우선|일단)\s?(?:들어|받)/.test(text);
  return (
    isOpen &&
    (isRest ||
      isSame ||
      isPart ||
      !(IS_NEW_WORK.test(words) || namesGoods(words) || countsGoods || saysWhatFor(withoutNames(text))))
  );
}

const PRICED = new RegExp(
  String.raw`(?:(\S+)\s)?([가-힣A-Za-z]+?)\s?(?:값|비|대금?|${wordsFor('rest')})(?=[은는을를도]?\s)`,
);
const TOGETHER = /절반|중에|[두세네]\s?건|합쳐/;
/** "보일러 값 절반 95만원 부쳤어", "네온 잔금 60 받음": it pays what that party has been billed, or has billed, for the same. */
export function paysOpenBill(text: string, party: string, sums: readonly number[]): boolean {
  const claim = claimOn(party, !isSupplier(party));
  const hasMoved = findVerbs(text).some(
    (verb) => isOfMoney(verb) && verb.mood !== 'coming' && !verb.isNegated,
  );
  if (!party || !claim.open[0] || !hasMoved) return false;
  if (isSupplier(party) && TOGETHER.test(text) && sums.some((sum) => isOwed(claim, sum))) return true;
  const [, ...what] =
    PRICED.exec(withoutNames(text).replace(/^\s*(?:에서|한테서?|에게서?|께서)\s/, ' ')) ?? [];
  const words = what.filter((word) => /^\D{2,}$/.test(word ?? ''));
  return (
    words[0] !== undefined &&
    sums.some((sum) => sum <= claim.total) &&
    claim.open.some(({ row }) => words.every((word) => withoutNames(row.title).includes(word)))
  );
}

const GIVES = '(?:[줌줬주준]|드[리렸려림])';
const TAKEN_OFF = new RegExp(
  String.raw`(?<![가-힣])(?:${wordsFor('discount')}|깎|(?:빼|떼)\s?${GIVES}|(?:덜|빼고)\s?받|안\s?받기로)[가-힣]*(?:\s?(?:해\s?)?(?:[줌줬주드]\S*|함|했\S*))?[\s)\]]*$`,
  'i',
);
/** "현수막 5만원 할인" may name what it costs then, where nothing but a bill gets smaller by these words. */
const LOWERS_BILL = new RegExp(
  String.raw`^\s*(?:차감|공제|감액|깎|(?:빼|떼)\s?${GIVES}|(?:덜|빼고)\s?받|${wordsFor('discount')}\s?해\s?${GIVES})`,
  'i',
);
/** 하자로, 오타 때문에, 늦게 설치해서: why something is taken off. */
const WHY =
  /(?:하자|불량|오타|파손|지연|실수|고장|오염|누락|클레임)(?:\s?(?:보수|수리))?(?:비|금)?(?:으?로|\s?때문에|\s?땜에)|[가-힣][어아해여나]서(?=\s+\d)/;
/** "38만원 대손", "38만원 떼였어. 장부에서 털어줘", "38만원은 못 받는 걸로 처리": why it is lost may follow. */
const IS_LOST = String.raw`(?<![가-힣])(?:${wordsFor('lost')}|떼[이임인였]|날[렸린림]|못\s?받(?:게|[는을]\s?[거걸것셈]))[가-힣]*(?=$|[\s.!~)\],])`;
const LOST = new RegExp(IS_LOST);
/** "미수금 대손처리", but not "전기요금 감면 안내문" */
const ALL_LOST = new RegExp(`(?:${wordsFor('owed', 'rest')}|남은\\s?돈|나머지).*${IS_LOST}`);

/** "시트 반품 4만원 돌려줌", "입간판 반품 18만원", but not "환불받음" */
export const gaveBack = (text: string) =>
  findVerbs(text).some(
    ({ verb, mood, start, end }) =>
      verb === 'refund' &&
      (mood === 'done' ||
        (mood === 'noun' && /^[\s)\]]*(?:$|\d|[가-힣]{1,2}당\s?\d)/.test(text.slice(end)))) &&
      !/받/.test(text.slice(start, end)),
  );

/** "배너 안맞아서 반품들어옴 5만", "도로 갖다주고 9천원 받아왔어": nothing new was sold, whatever verb tells it. */
export const goesBack = (text: string): boolean => likelihood('back', text) > 0.9 && !newSumIn(text);

/** "신화아크릴 반품 2만원 환불받음" */
export const gotBack = (text: string) => GOT_BACK.test(text);
const GOT_BACK = new RegExp(`${wordsFor('refund')}[가-힣]*\\s?받|(?:돌려|도로)\\s?받`);
/** "유리 한 장 돌려보냄 8만원짜리", "몰딩 도로 갖다줬어 11만원 빼준대" */
const GOODS_BACK = /반[품납]|돌려\s?보[내냈냄]|도로\s?(?:갖다|가져다|보[내냈냄])/;
/** "시트지 2롤 반품 44,000", "포맥스 반품 5만원 환불받음". So is "모듈값 4만원 돌려받음", which says what for. */
const sentBack = (text: string, party: string) =>
  isSupplier(party)
    ? (GOODS_BACK.test(text) || (gotBack(text) && /[가-힣]{2}.*\d/.test(withoutNames(text)))) &&
      !findVerbs(text).some(isRefundToCome)
    : text.includes('반품') && (gaveBack(text) || gotBack(text));
const isRefundToCome = ({ verb, mood }: VerbSpan) => verb === 'refund' && mood === 'coming';

type LedgerRow = ReturnType<typeof getPartyLedger>[number];

/** The sales to a client, or purchases from a supplier, of which so much may have been given back, the latest last. */
const dealsWith = (party: string, sum: number) =>
  party ? getPartyLedger(party, !isSupplier(party)).filter(({ totalAmount }) => totalAmount >= sum) : [];

const countIn = (text: string) => findQuantities(text).find(({ measure }) => measure === '개')?.value ?? 1;
/** 6만원 of "배너 2개 반품 개당 3만원" */
const sumOfAll = (text: string, { value, per }: Amount) => (per === '개' ? value * countIn(text) : value);

/** What a line comes to. Of one that the ledger has booked the unit price may hold the VAT or not, whatever the bill's mode is. */
function priceOfLine(
  { unitPrice, qty, supply, tax = 0 }: QuoteItem,
  mode: LedgerRow['vatMode'],
): VatBreakdown {
  if (supply === undefined) return applyVatMode(Number(unitPrice || 0) * Number(qty || 1), mode);
  return { supply, vat: tax, total: supply + tax };
}

/** What a bill, each of its lines, so many of them, and what is open of it come to without and with the VAT. */
function pricesIn(
  { items, vatMode, supplyAmount, totalAmount, unpaidAmount }: LedgerRow,
  count: number,
): VatBreakdown[] {
  const lines = items.flatMap((item) => {
    const line = priceOfLine(item, vatMode);
    const qty = Number(item.qty || 1);
    return [1, count, qty].map((pieces) => {
      const [supply, total] = [line.supply, line.total].map((sum) => Math.round((sum * pieces) / qty));
      return { supply: supply!, vat: total! - supply!, total: total! };
    });
  });
  return [
    { supply: supplyAmount, vat: totalAmount - supplyAmount, total: totalAmount },
    splitVat(unpaidAmount),
    ...lines,
  ];
}

/**
 * "안내판 6만 반품" where 66,000 were billed: a price is easily called without its VAT. Any other figure is the whole sum, as
 * in "4천원 네고".
 */
function asBilled(figure: number, party: string, isSales: boolean, count = 1): number {
  const prices = getPartyLedger(party, isSales)
    .filter((row) => row.totalAmount > 0 && row.vatAmount > 0)
    .flatMap((row) => pricesIn(row, count));
  if (prices.some(({ total }) => total === figure)) return figure;
  return prices.findLast(({ supply }) => supply === figure)?.total ?? figure;
}

/** What the voucher form begins with for goods that "안정기 3개 반품 6만원" sends back, or a client. */
export function returnIn(text: string, party: string) {
  const amounts = findAmounts(text);
  const words = collapseSpaces(wordsLeft(text, [...amounts, ...clientsIn(text)]));
  const isSales = !isSupplier(party);
  const figure = amounts[0] ? sumOfAll(text, amounts[0]) : 0;
  const vat = findVat(text)[0];
  return {
    direction: isSales ? 'sales' : 'purchase',
    party,
    sum: -(vat ? applyVatMode(figure, vat.mode).total : asBilled(figure, party, isSales, countIn(text))),
    // The client's paper names it, and none of what else was said.
    memo: /^.*?(?:반품|환불)/.exec(words)?.[0] ?? '환불',
  } as const;
}

/** And for the money that "해동상회 90만원 대손" gives up, or "해동상회 미수금 대손처리": all that he owes. */
export function lossIn(text: string, party: string) {
  const [sum] = findAmounts(text);
  return {
    direction: 'collection',
    party,
    sum: sum ? asBilled(sum.value, party, true) : claimOn(party).total,
    ledgerBook: '대손',
    said: text,
  } as const;
}

/** And for money on account that goes back to the client: "해동상회 계약금 40만원 돌려줌". */
export const refundIn = (text: string, party: string) =>
  ({ direction: 'payment', party, sum: findAmounts(text)[0]!.value, isRefund: true }) as const;
export type LessOwedVoucher = ReturnType<typeof returnIn | typeof lossIn | typeof refundIn>;

/**
 * "해동상회 3만원 깎아줌", "해동상회 90만원 대손" of a client who owes, "해동상회 4만원 환불": nothing new was sold and no money came.
 * The bill becomes smaller, or is written off. "대성목재 합판 반품 6만원" is a bill of its own, below 0.
 */
export function lessOwedIn(text: string, client: string) {
  const [sum, other] = findAmounts(text);
  if (!sum && ALL_LOST.test(text) && claimOn(client).total > 0) return 'lost';
  if (newSumIn(text) && !isSupplier(client) && hasToPay(client)) return 'changed';
  if (!sum || other) return undefined;
  const all = sumOfAll(text, sum);
  const behind = text.slice(sum.end);
  const isTakenOff = TAKEN_OFF.test(behind);
  const isOff = isTakenOff && (LOWERS_BILL.test(behind) || WHY.test(text.slice(0, sum.start)));
  if (sentBack(text, client) && dealsWith(client, all)[0]) return 'sent-back';
  if (isSupplier(client)) {
    const isAllowed = isOff ? dealsWith(client, all)[0] : isTakenOff && claimOn(client, false).total > 0;
    return isAllowed ? 'allowed' : undefined;
  }
  if (isOff) return 'taken-off';
  if (gaveBack(text) || goesBack(text)) {
    const isSold = dealsWith(client, all).length > 0;
    const hasCredit = unspentCredit(client) >= all;
    const isOfGoods = text.includes('반품') || namesGoods(withoutNames(text));
    const isDeposit = sum.role === 'deposit' ? hasCredit || isSold : hasCredit && !isOfGoods;
    // What is paid to a client to whom the firm owes money pays that.
    if (isDeposit && claimOn(client, false).total <= 0) return 'credit';
    return isSold ? 'returned' : undefined;
  }
  if (claimOn(client).total <= 0) return undefined;
  if (LOST.test(behind)) return 'lost';
  return isTakenOff ? 'taken-off' : undefined;
}

/**
 * The bills from which a sum may be taken off, the latest last: what the client owes, or has paid. Where nobody is named, it is
 * whoever owes for such work.
 */
export function billsToLower(text: string, client: string, sum: number) {
  const isOfWork = ({ title, items }: LedgerRow) =>
    [title, ...items.map(({ name }) => name)].some((work) =>
      work.split(' ').some((word) => isProductOrSpecWord(word) && text.includes(word)),
    );
  if (!client && guessNewClient(text)) return [];
  if (!client)
    return [...getPartyLedgers(true).values()]
      .flat()
      .filter((row) => row.unpaidAmount >= sum && isOfWork(row))
      .toSorted((a, b) => a.date.localeCompare(b.date));
  const open = claimOn(client, !isSupplier(client)).open.flatMap(({ row }) =>
    row.totalAmount >= sum ? row : [],
  );
  return open[0] ? open : dealsWith(client, sum);
}

/** "간판 700,000원", with its client where the user hasn't named him. */
export const nameOfBill = ({ title, vendorName, totalAmount }: LedgerRow, client: string): string =>
  [!client && !title.includes(vendorName) && vendorName, title, formatWon(totalAmount)]
    .filter(Boolean)
    .join(' ');

/** The client has something to pay, be it for work that is planned for later: most pay a part of it before. */
export function hasToPay(client: string): boolean {
  const { balance, planned } = claimOn(client);
  return balance > 0 || planned > 0;
}
