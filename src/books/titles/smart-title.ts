import { command } from '../../core/command';
import type { VatMode } from '../../core/types';
import { today } from '../../core/values/dates';
import { orderInMessage, withoutTalk } from '../../korean/chat';
import { TITLE_TAG } from '../../korean/chat-message';
import type { CodeKind } from '../../korean/codes';
import { findDays } from '../../korean/days';
import { type Amount, findAmounts } from '../../korean/money/amounts';
import { PRICE_PART, withoutBreakdown } from '../../korean/money/breakdowns';
import { withoutSums } from '../../korean/money/hidden-sums';
import { billIn } from '../../korean/own-costs';
import { ownVerbs } from '../../korean/own-verbs';
import { type Found, readText } from '../../korean/read';
import { isTooLong } from '../../korean/read-once';
import { asTyped, withSpaces } from '../../korean/spacing';
import type { Span } from '../../korean/span';
import { wordsLeft } from '../../korean/text';
import { isMaterial } from '../../korean/trade-words';
import { wordsFor } from '../../korean/vocabulary';
import { vatModeOfWhole } from '../party/master';
import { isNoParty, partyNames } from '../party/vendors';
import type { Whose } from '../party/whose';
import { sumOf } from '../rules/amounts';
import { titleWithoutTag } from '../rules/ledger/details';
import { isHeadLine } from '../tables/headings';
import { appointmentIn } from './appointment';
import { unreadBehind } from './behind-price';
import { orderOf } from './message-order';
import { remindsOfMoney } from './money-to-come';
import { withoutIntroduction } from './new-client';
import {
  askedPart,
  ISSUER,
  notesOn,
  PROOF,
  paymentNotesIn,
  portionsIn,
  shareOf,
  unpaidNotesIn,
  withPaidSums,
} from './payment-note';
import { payoutIn, subcontractorIn } from './payout';
import {
  asksForWork,
  changesOrder,
  hasProduct,
  namesThing,
  ownCostsIn,
  type PricedPart,
  pricedParts,
} from './priced-parts';
import { tellsOfSeveral } from './several-matters';
import { isClaimed, isSpentByFirm, type TitleOfSum } from './spending';
import {
  clientOfTitle,
  clientOfVisit,
  knownClientIn,
  namesSeveralClients,
  proposedClientsIn,
  type TitleClient,
  withoutClient,
  withoutNames,
} from './title-client';
import { itemOf, type SmartTitleItem, tidy, workAround } from './title-items';
import { withPriceInUnits } from './told-sums';

/** A part of the whole price with its VAT, or a sum. */
export type Receipt = { share: number } | { sum: number };

export const receivedOf = (receipt: Receipt | undefined, total: number): number => {
  if (!receipt) return 0;
  return 'share' in receipt ? Math.round(total * receipt.share) : Math.min(receipt.sum, total);
};

/** What has come in for a job on this day. Of one that is still to come, "15만원 현금" says how it will be paid. */
export const receivedFor = ({ receipt, isMeansAlone }: PricedTitle, total: number, day: string): number =>
  isMeansAlone && day > today() ? 0 : receivedOf(receipt, total);

export interface PricedTitle {
  hasPrice: true;
  /** Empty when the title names no client; both flags are false then. */
  vendorName: string;
  isExistingVendor: boolean;
  isNewVendor: boolean;
  /** The title has a name, but nobody has said whose it is; `vendorName` is empty until then. */
  openClient?: Whose;
  vatHint: VatMode | '';
  /** The typed money, before any VAT mode is applied. */
  rawSupplySum: number;
  items: SmartTitleItem[];
  /** What has come in by the title's words; `receivedOf` says how much that is. */
  receipt?: Receipt;
  /** That it came in is told by nothing but the means: "현금", "카드", "계좌이체". */
  isMeansAlone?: true;
  /** They tell of a payment, of which it may be open whether it has come, or how much: "9만원 완료", "일부 입금". */
  isPayment: boolean;
  /** Less than the price has come in: "절반 입금", "일부 입금". */
  isPart: boolean;
  /** The money is for all of a job, not a part of a larger price: "완납", "전액 입금", "설치 완료". */
  isWhole: boolean;
  /** "박사장 30만" names no work: the money may be anything. */
  isNameAlone?: true;
  /** Money for a contract is asked for, or it has come to another sum: "공사대금 500만원 청구", "공사 중단 정산 700만원". */
  isOfContract?: true;
  /** "12월분 77만원 청구" */
  isClaimed?: true;
  /** It says what an earlier order has become. */
  changesOrder?: true;
}

export type SmartTitleParse = PricedTitle | { hasPrice: false };

export const LEADING_TAGS = new RegExp(`^(?:${TITLE_TAG})+`);
/** "금욜에준대", "계약금30 받았어" with the spaces that were left out */
export function titleWithSpaces(title: string): string {
  if (isTooLong(title)) return title;
  const [tags = ''] = LEADING_TAGS.exec(title) ?? [];
  return tags + withSpaces(title.slice(tags.length), today(), partyNames());
}

/** "선금 50%" is part of the price, and the 40% of "계약금 40%(200만원)" or "계약금 200만원(40%)" only explains its sum. */
const SHARE = new RegExp(
  String.raw`(?<=${PRICE_PART}\s*[\d,.]+\s?[백천만억]*원?)\s?\(\d+\s*%\)|[\s,(/]*(?:${PRICE_PART}\s*:?\s*\d+\s*%(?![\s(]+(?!\d\s?[차회]\s?기성)\d)|\d+\s*%\s*${PRICE_PART})\)?`,
  'g',
);
/** "300만원 3회 분납", "세금계산서 발행", "12/28 입금", "월말정산" */
const TERMS = new RegExp(
  String.raw`(?:[\s,(/]*(?<![가-힣])(?:${[
    String.raw`(?:\d+\s?[회번]\s?)?(?:분납|분할|할부)|\d+\/\d+에?\s?입금`,
    String.raw`(?:월말|말일|익월|(?:이번|다음)\s?달)에?\s?(?:정산|합산|청구|${wordsFor('transfer')})`,
    String.raw`${PROOF}(?:\s?(?:발행|완료|요청|끊[가-힣]*|함))*`,
  ].join('|')})(?![가-힣]))+[\s)]*$`,
);
const CALL_OFF = new RegExp(`^${wordsFor('callOff')}`);
/** "간판 15만원 안하기로 함", but not "간판 15만원 설치 안하기로" */
const DECLINED = /(?<=[만천백\d]원?\s)안\s?(?:하기로|하겠[대다]|한[대다]|하신[대다])/;
/** "명함 2만원 (취소됨)", "간판 80만원 계약 해지", "어닝 계약금 60만원 환불", but neither "공연취소 현수막" nor "환불 안내판" */
export function saysCalledOff(title: string): boolean {
  const words = withoutNames(title);
  return (
    DECLINED.test(title) ||
    ownVerbs(words).some(({ start }) => CALL_OFF.test(words.slice(start))) ||
    /(?<![가-힣])환불(?:[됨함]|[했해]\s?\S*|완료|처리)?[\s)\]]*$/.test(title)
  );
}

/** "공사 지연 위약금 10만원": either side may have to pay it. */
const IS_PENALTY = /(?:위약|배상|변상|합의)금|지체\s?상금/;

/** Personal and payment numbers belong in no item's name, which is printed on quotes and statements. */
const PRIVATE_CODES: readonly CodeKind[] = ['phone', 'account', 'private'];

/** What a title says besides its items. The 4500 of "간판 4500 80만원" is how large or which it is. */
function besidesItems(spans: readonly Found[]): Found[] {
  const price = spans.find((span) => span.kind === 'amount' && !span.isBare);
  return spans.filter((span) => {
    if (span.kind === 'code') return PRIVATE_CODES.includes(span.code);
    if (span.kind === 'amount') return !span.isBare || span.role || !price || span.start > price.start;
    return span.kind === 'vat';
  });
}

/** How and when the price is paid, and what of it isn't. */
function moneyNotesIn(title: string, spans: readonly Found[]): Span[] {
  const sums = spans.filter(({ kind }) => kind === 'amount');
  return [
    ...paymentNotesIn(title, spans),
    ...unpaidNotesIn(title, sums),
    { kind: 'terms', start: TERMS.exec(title)?.index ?? title.length, end: title.length },
  ];
}

/** "간판 수리 미수", "배너 (완납) 계산서 발행": the customer's papers must not call that work. */
export const withoutMoneyNotes = (work: string) => tidy(wordsLeft(work, moneyNotesIn(work, [])));

const PAYMENT = new RegExp(String.raw`(?:${PRICE_PART}\s*)?$`);
/** "어닝 80만원 12/28 선금 30만원 입금 잔금 1/5": a day behind the price is one of its payments. */
const findPaydays = (title: string, price: Span | undefined): Span[] =>
  findDays(title, { today: today() })
    .filter(({ start }) => price && start >= price.end)
    .map((day) => ({ ...day, start: PAYMENT.exec(title.slice(0, day.start))!.index }));

/** What papers for a customer call the work: of "간판 설치 850,000원 부가세 별도", 간판 설치. */
export function workInTitle(typed: string): string {
  const order = orderInMessage(titleWithoutTag(typed), partyNames());
  const title = withoutBreakdown(withoutIntroduction(order));
  const nameless = withoutNames(title);
  const spans = readText(nameless);
  const price = spans.find(({ kind }) => kind === 'amount');
  const costs = ownCostsIn(title);
  const others = [
    ...besidesItems(spans),
    ...moneyNotesIn(nameless, spans),
    ...findPaydays(nameless, price),
    ...costs,
  ];
  const words = wordsLeft(title, others);
  const isPrice = ({ kind, start }: Found) =>
    kind === 'amount' && !costs.some((cost) => start >= cost.start && start < cost.end);
  const { end = words.length } = spans.findLast(isPrice) ?? {};
  return withoutTalk(withoutSums(workAround(words, end)));
}

/** Nothing when the title's words or figures about VAT contradict each other. */
function vatHintOf(
  title: string,
  spans: readonly Found[],
  parts: readonly PricedPart[],
): VatMode | '' | undefined {
  const modes = new Set(spans.flatMap((span) => (span.kind === 'vat' ? [span.mode] : [])));
  const sum = sumOf(parts, ({ price }) => price.value);
  for (const span of spans) {
    if (span.kind !== 'amount') continue;
    if (span.role === 'supply' && span.value === sum) modes.add('exclusive');
    if (span.role !== 'vat') continue;
    if (Math.abs(span.value - sum / 10) <= 1) modes.add('exclusive');
    else if (Math.abs(span.value - sum / 11) <= 1) modes.add('inclusive');
    else return undefined;
  }
  const [mode = '', other] = modes;
  if (other) return undefined;
  const vat = spans.find(({ kind }) => kind === 'vat');
  // "간판 275만원(250+VAT)"
  if (vat && /\(\s*\d+\s*$/.test(title.slice(0, vat.start))) return undefined;
  return mode;
}

// ---- the steps of a title, in their order. Where one finds nothing, the title has no price that is certain.

/** What was ordered, without tags and greeting. */
function orderIn(title: string): { tags: string; order: string } | undefined {
  const [tags = ''] = LEADING_TAGS.exec(title.trim()) ?? [];
  // "[수금] 하늘카페 30만원" is money that the firm has already earned.
  if (/수금/.test(tags) || saysCalledOff(title) || IS_PENALTY.test(title) || askedPart(title) < 1)
    return undefined;
  if (remindsOfMoney(title)) return undefined;
  const { text, isOpen } = orderOf(title.trim().slice(tags.length));
  // Of a pasted table only its reader knows which figure is whose, and no job is two clients'.
  if (isOpen || isHeadLine(text) || tellsOfSeveral(text)) return undefined;
  // "하늘카페 - 간판 - 30만원" is no discount.
  const order = withoutIntroduction(text)
    .replaceAll('_', ' ')
    .replace(/(?<= - .*) - (?=\d)/, '   ');
  return { tags, order };
}

/** The job without its day and time. */
function withoutAppointment(order: string): string {
  const { days, times } = appointmentIn(withoutNames(order));
  // "점심 3만원" and "점심 두 명 만팔천" are meals.
  const isMeal = ({ start }: Span) => {
    const bill = billIn(order.slice(start));
    return bill !== '' && order.startsWith(bill, start);
  };
  // "주말에 신라약국 간판"; but a "3월 메뉴판" is called so.
  // And "배너 5만원 월말에 결제" says when it will be paid.
  const [firstSum] = findAmounts(order);
  const about = findDays(order, { today: today() }).filter(
    ({ end }) => order[end - 1] === '에' && end <= (firstSum?.start ?? end),
  );
  return wordsLeft(order, [...days, ...about, ...times.filter((time) => !isMeal(time))]);
}

/** The prices of a job, and what else of it was understood. */
function pricesIn(job: string) {
  const portions = portionsIn(withoutNames(job));
  const text = withoutBreakdown(wordsLeft(job, portions)).replace(SHARE, ' ').trim();
  const nameless = withoutNames(text);
  const spans = withPaidSums(nameless, readText(nameless));
  const sums = spans.filter((span) => span.kind === 'amount');
  // "하늘카페 에어컨 8만원 카드"
  const isSold = wordsLeft(nameless, sums).split(/\s+/).some(isMaterial);
  const parts = pricedParts(nameless, spans, isSold);
  const vatHint = parts[0] && vatHintOf(nameless, spans, parts);
  if (!parts[0] || vatHint === undefined) return undefined;
  const [first, last] = [parts[0].price, parts.at(-1)!.price];
  const notes = paymentNotesIn(nameless, spans);
  const hidden = [...besidesItems(spans), ...moneyNotesIn(nameless, spans)];
  const rest = wordsLeft(text, hidden);
  const words = tidy(rest);
  const before = tidy(rest.slice(0, first.start));
  const behind = tidy(rest.slice(last.end));
  return {
    ...{ portions, text, nameless, spans, sums, isSold, parts, vatHint, first, last },
    ...{ notes, hidden, words, before, behind },
  };
}
type Prices = NonNullable<ReturnType<typeof pricesIn>>;

/** Who is billed. Nothing when several are named: whose price it is can't be told. */
function vendorIn({ words, text }: Prices, tags: string, chosen: string): TitleClient | undefined {
  if (namesSeveralClients(`${tags} ${words}`)) return undefined;
  // "[하늘카페] 현수막 5만원"
  return clientOfTitle(`${tags}${text}`, isNoParty(chosen) ? knownClientIn(tags) : chosen);
}
/** As the title calls him. */
const calledIn = ({ name, open }: TitleClient) => name || (open?.written ?? '');

const workBeside = ({ text, hidden, spans }: Prices, client: string) =>
  withoutClient(tidy(wordsLeft(text, [...hidden, ...spans])), client);
const isNameAlone = (prices: Prices, client: string) =>
  client !== '' && prices.spans.every(({ kind }) => kind === 'amount') && !workBeside(prices, client);

/** Whether the firm itself may have spent the money. */
function mayBeSpent(
  typed: string,
  job: string,
  prices: Prices,
  vendor: TitleClient,
  isClientChosen: boolean,
): boolean {
  const { nameless, words, behind } = prices;
  const client = calledIn(vendor);
  if (asksForWork(nameless)) return false;
  const priced: TitleOfSum = {
    ...{ words, behind, client, typed, text: nameless },
    work: workBeside(prices, client),
    isClientKnown: vendor.exists,
  };
  // "수원 카페 폐기물 70만원" is no sale to somebody new, when it may be what the job of 김영희(수원) takes.
  const mayBeFor = isClientChosen ? [] : proposedClientsIn(words);
  const isCostFor = ({ name }: Pick<TitleClient, 'name'>) =>
    isSpentByFirm({ ...priced, client: name, isClientKnown: true });
  return (
    payoutIn(job) !== undefined ||
    subcontractorIn(job) !== '' ||
    isSpentByFirm(priced) ||
    mayBeFor.some(isCostFor)
  );
}

/** The rows of the customer's paper. Nothing when what stands beside a price isn't what it is for. */
function itemsIn(prices: Prices, vendor: TitleClient): SmartTitleItem[] | undefined {
  const { text, nameless, spans, isSold, parts, first, last, notes, hidden, behind } = prices;
  const called = calledIn(vendor);
  const withoutVendor = (name: string) => tidy(withoutClient(name, called));
  // "아메리카노 2,500원 메뉴판 교체" names what will be printed.
  const goodsBefore = withoutVendor(wordsLeft(text, [...spans, ...notes]).slice(0, first.start));
  if (!parts[1] && goodsBefore && !hasProduct(goodsBefore) && namesThing(behind)) return undefined;
  if (unreadBehind(nameless, last, [...spans, ...hidden], called)[0]) return undefined;
  const itemsOf = (priced: readonly PricedPart[]) =>
    priced.map((part) => itemOf(text, part, spans, hidden, withoutVendor));
  // "간판 12만원 배너 5만원 합계 17만원"
  const besides = first.role === 'total' ? spans.filter((span) => span !== first) : [];
  const inTotal = itemsOf(pricedParts(wordsLeft(nameless, [first]), besides, isSold));
  const isAddedUp = inTotal.length > 1 && sumOf(inTotal, (item) => item?.lineSupply ?? 0) === first.value;
  const items = isAddedUp ? inTotal : itemsOf(parts);
  return items.every((item) => item !== undefined) ? items : undefined;
}

/** What has come in of the price. Nothing when the words tell of a sale that was booked before. */
function paymentIn(title: string, tags: string, job: string, prices: Prices, price: number) {
  const { portions, nameless, sums, parts, first, last, notes } = prices;
  const notesOnPrice = notesOn(last, notes, sums);
  const said = [...paymentNotesIn(tags, []), ...notesOnPrice].flatMap(({ says }) =>
    says === 'to-come' ? [] : says,
  );
  // "현수막 외상 9만원 받음" tells of a sale that was booked when it was made.
  if (said.includes('come') && parts.some((part) => part.price.role === 'balance')) return undefined;
  const deposits = depositsIn(withPriceInUnits(title));
  // "계약금 100만원 잔금 200만원 입금완료": with the last of its parts, all of the price has come.
  const namesAllParts = deposits.agreed + deposits.rest === price;
  const isSettled = namesAllParts && deposits.isSettled;
  // "현수막 9만원, 배너 5만원 입금완료" may tell of one or of both.
  const isPaid = isSettled || (!parts[1] && !portions[0] && said.includes('come'));
  // "간판 120만원 잔금 40만원 남음"
  const hasRest = !namesAllParts && parts.length < sums.length && deposits.rest > 0;
  // "간판 50만원 받음 나머지 30만원 다음주": what has come is a part of the price, and no price of its own.
  if (hasRest && isPaid) return undefined;
  // "절반은 카드, 절반은 현금"
  const share = shareOf(portions);
  const receipt: Receipt | false = isPaid
    ? PAID_WITHOUT_VAT.test(title)
      ? { sum: price }
      : { share: 1 }
    : deposits.received
      ? { sum: deposits.received }
      : share > 0 && share <= 1 && { share };
  const isMeansAlone = portions[0]
    ? portions.every(({ start, end }) => PORTION_BY_MEANS.test(withoutNames(job).slice(start, end)))
    : isPaid &&
      !isSettled &&
      notesOnPrice.every(({ start, end }) => MEANS_ALONE.test(nameless.slice(start, end)));
  const isPart = portions.length > 0 || hasRest || said.includes('part');
  // "배너 8만원 완료" says so of the work.
  const isOfWork = ({ start, end }: Span) => nameless.slice(start, end) === '완료';
  const isOfMoney = said.length > notesOnPrice.filter(isOfWork).length;
  return {
    ...(receipt && { receipt }),
    ...(isMeansAlone && { isMeansAlone }),
    isPart,
    isPayment: said.length > 0 || isPart || !!receipt,
    isWhole: said.length > 0 && IS_WHOLE.test(title),
    // "현수막 총 55,000원", "현판 60만원 입금": no VAT comes on top.
    isWholePrice: first.role === 'total' || ((isOfMoney || isSettled) && !isPart && !parts[1]),
  };
}

/** Reads client, items and VAT mode from a title such as "하늘카페 현수막 600x900 2개 3만원 부가세별도". */
export const parseScheduleSmartTitle = command(
  'parseScheduleSmartTitle',
  (typed: string, explicitClient = '', { ignoreExplicitClient = false } = {}): SmartTitleParse => {
    const NO_PRICE = { hasPrice: false } as const;
    const title = titleWithSpaces(typed);
    const chosen = ignoreExplicitClient ? '' : explicitClient;
    const { tags, order } = orderIn(title) ?? { tags: '', order: '' };
    const job = withoutAppointment(order);
    const prices = pricesIn(job);
    const vendor = prices && vendorIn(prices, tags, chosen);
    if (!vendor || mayBeSpent(order, job, prices, vendor, !isNoParty(chosen))) return NO_PRICE;
    const items = itemsIn(prices, vendor);
    const rawSupplySum = sumOf(items ?? [], ({ lineSupply }) => lineSupply);
    const payment = items && paymentIn(title, tags, job, prices, rawSupplySum);
    if (!payment) return NO_PRICE;
    const { isWholePrice, ...paid } = payment;
    return {
      hasPrice: true,
      vendorName: vendor.name,
      isExistingVendor: vendor.exists,
      isNewVendor: !!vendor.name && !vendor.exists,
      ...(vendor.open && { openClient: vendor.open }),
      vatHint: prices.vatHint || (isWholePrice ? vatModeOfWhole(vendor.name) : ''),
      rawSupplySum,
      items: items.map((item) => ({ ...item, name: asTyped(item.name, typed) })),
      ...paid,
      ...(!paid.isPayment && isNameAlone(prices, calledIn(vendor)) && { isNameAlone: true }),
      ...(isClaimed(order, vendor.name) && { isClaimed: true }),
      ...(changesOrder(title) && { changesOrder: true }),
      ...((IS_DEMAND.test(title) || settlesContract(title)) && { isOfContract: true }),
    };
  },
);

/** Whom a title is for, with or without a price. `open`: the name of which nobody has said whose it is. */
export function customerIn(title: string): { name: string; open?: Whose | undefined } {
  const parse = parseScheduleSmartTitle(title);
  return parse.hasPrice ? { name: parse.vendorName, open: parse.openClient } : clientOfVisit(title);
}
export const openClientIn = (title: string): Whose | undefined => customerIn(title).open;

/** "공사 타절 700만원", "900만원으로 최종 정산", "최종 450만원". But "간판 30만원 정산완료" is sold and paid. */
const SETTLES = new RegExp(
  [
    String.raw`타절(?!단)|(?:(?<![가-힣])(?:중단|중지).*|최종\s?|[만원]으로\s?)정산(?!\s?완료)`,
    String.raw`(?<![가-힣])최종(?:\s?(?:금액|가격?))?\s*[₩\d]`,
  ].join('|'),
);
export const settlesContract = (text: string) => SETTLES.test(text);

const IS_DEMAND = /(?:대금|공사비)[은는을를]?\s.*청구(?!서)/;

/** "입금 완료" says so of a payment, and "설치 완료" of the job. */
const IS_WHOLE = new RegExp(String.raw`${wordsFor('receiveAll')}|전액|(?<![금체제재산]\s?)완료`);

const MEANS_ALONE = new RegExp(`^${ISSUER}(?:${wordsFor('means')}|이체)(?:으?로)?$`);

/** "반은 카드", "절반 현금": by what a part is paid. */
const PORTION_BY_MEANS = new RegExp(`(?:반|%)[은는]?\\s*${ISSUER}${wordsFor('means')}(?:으?로)?$`);

/** "60만원 부가세 빼고 받음": the VAT is still owed. */
const PAID_WITHOUT_VAT =
  /(?:부가세?|부가\s?가치세|세금|VAT)[은는를을만]?\s?(?:빼고|뺀|제외|빠진|미포함|불포함)/i;

/** The parts of its price that a title names, and which of them have come in. `isSettled`: the rest has come too. */
export function depositsIn(title: string) {
  const spans = withPaidSums(title, readText(title));
  const sums = spans.filter((span) => span.kind === 'amount');
  const notes = paymentNotesIn(title, spans);
  const hasCome = (sum: Amount) => notesOn(sum, notes, sums).some(({ says }) => says === 'come');
  const deposits = sums.filter(({ role }) => role === 'deposit');
  const rests = sums.filter(({ role }) => role === 'balance');
  const last = deposits.findLastIndex(hasCome);
  // Of "계약금 300만원 중도금 200만원 받음" both, unless the first is called 미입금.
  const came = deposits.filter(
    (sum, at) =>
      hasCome(sum) || (at < last && !/[가-힣]/.test(title.slice(sum.end, deposits[at + 1]!.start))),
  );
  const [agreed, received, rest] = [deposits, came, rests].map((all) => sumOf(all, ({ value }) => value));
  return {
    notes,
    came,
    rests,
    agreed: agreed!,
    received: received!,
    rest: rest!,
    isSettled: rests.some(hasCome),
  };
}

/** What a title says besides the money that has come in: a copy of "간판 85만원 계약금 30만원 받음" is 간판 85만원. */
export function withoutReceipts(title: string): string {
  const { notes, came, rests } = depositsIn(title);
  const said = [...portionsIn(title), ...notes].filter(({ says }) => says !== 'to-come');
  // With a deposit goes what was left to pay: "잔금 55만원 남음".
  const words = wordsLeft(title, [...said, ...came, ...(came[0] ? rests : [])]).replace(/ 남음$/, '');
  return words === title ? title : tidy(words) || title;
}
