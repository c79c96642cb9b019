/**
 * A stage of a contract that was billed as a whole, such as its 중도금, is money to collect. Billed by itself, the
 * client would owe it twice; and so would whoever is billed by stages for a quote that counts once the work is done.
 */
import { resolveParty } from '../../books/party/vendors';
import { toWon } from '../../books/rules/amounts';
import {
  getLedgerData,
  isMeasuringVisit,
  isOffer,
  partyOf,
  withLedgerData,
} from '../../books/rules/classify';
import { isPayable } from '../../books/rules/details';
import { getPartyLedger } from '../../books/rules/ledgers';
import { billsStage, isStageBill, namesStage } from '../../books/rules/stages';
import { parseScheduleSmartTitle } from '../../books/titles/smart-title';
import { eventsBy } from '../../core/event-views';
import { changeRows, findRow } from '../../core/rows';
import type { CalendarEvent } from '../../core/types';
import { daysBetween, today } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { inBrackets } from '../../core/values/text';
import {
  isAct,
  isCovering,
  isLaid,
  isMaterial,
  isNobody,
  isProductOrSpecWord,
  isWorkWord,
} from '../../korean/trade-words';
import { askWhichWay, confirmAction } from '../../ui';

interface NewBill {
  party: string;
  /** Its title or memo. */
  text: string;
  amount: number;
}

const isStageOf = ({ party, text, amount }: NewBill) =>
  amount > 0 && party.trim() !== '' && billsStage(text, amount);

/** The contract that this bill seems to be a part of. Who bills each stage by itself has none. */
export const contractOf = (bill: NewBill) =>
  isStageOf(bill)
    ? getPartyLedger(resolveParty(bill.party).name, true).find(
        (row) => isPayable(row) && row.unpaidAmount >= bill.amount && !isStageBill(row),
      )
    : undefined;

/** Where a contract goes on, people write about its money as freely as about new work. */
const UNDER_WAY = { total: 3_000_000, days: 120 };
const IS_NEW_WORK = /추가|(?<!(?:VAT|부가세)\s?)별도|따로/i;
const isAboutWork = (word: string) =>
  /^[\dA-Za-z]/.test(word) ||
  [isNobody, isProductOrSpecWord, isAct, isWorkWord, isCovering].some((isKind) => isKind(word));

/** The words of each item that the title prices. */
function pricedItemsOf({ party, text, amount }: NewBill): string[][] {
  const parse = amount > 0 && party.trim() ? parseScheduleSmartTitle(text, party) : undefined;
  return parse?.hasPrice ? parse.items.map(({ name }) => name.split(' ')) : [];
}

/** "석고보드 40장 28만원": sold to the client, or bought for his work? */
function namesMaterialAlone(bill: NewBill): boolean {
  const words = pricedItemsOf(bill)
    .flat()
    .filter((word) => !/^\d/.test(word));
  return words.length > 0 && words.every((word) => isCovering(word) || (isMaterial(word) && !isLaid(word)));
}

/** What the client was billed for lately, and hasn't paid. */
const openBillsOf = (party: string) =>
  getPartyLedger(resolveParty(party).name, true).filter(
    (row) =>
      isPayable(row) && row.unpaidAmount > 0 && Math.abs(daysBetween(row.date, today())) <= UNDER_WAY.days,
  );

const SETTLES_PRICE =
  /(?:으로|에)\s?(?:해\s?[주줌드]|하기로|합의|확정|끝내|마무리)|네고|(?<![가-힣])(?:최종|합쳐서?|합해서?|총(?:액|금액|공사비)?(?=\s*\d))/;

/** "간판 300만원에 해주기로" while a 채널간판 for 330만원 is open: the bill whose new sum it may be. */
export function billToChange(bill: NewBill) {
  const { party, text, amount } = bill;
  if (amount <= 0 || !party.trim() || IS_NEW_WORK.test(text) || !SETTLES_PRICE.test(text)) return undefined;
  const works = pricedItemsOf(bill).flat().filter(isProductOrSpecWord);
  const isOfSameWork = (title: string) =>
    !works[0] ||
    works.some((work) => title.includes(work)) ||
    title.split(' ').some((word) => isProductOrSpecWord(word) && text.includes(word));
  return openBillsOf(party).find(
    ({ title, totalAmount }) => totalAmount <= amount * 2 && amount <= totalAmount * 2 && isOfSameWork(title),
  );
}

/**
 * The contract whose money a priced title may be about: "마루 변경으로 30만원", "화장실 최종 450만원". What ends in work, as "오픈
 * 이벤트 현수막" does, is billed, unless it is material that the contract may have taken.
 */
export function contractUnderWay(bill: NewBill) {
  const { party, text, amount } = bill;
  if (
    IS_NEW_WORK.test(text) ||
    (pricedItemsOf(bill).every((words) => isAboutWork(words.at(-1)!)) && !namesMaterialAlone(bill))
  )
    return undefined;
  return openBillsOf(party).find(({ totalAmount }) => totalAmount >= Math.max(amount, UNDER_WAY.total));
}

/** Whether it is to be billed besides the contract. */
export function isBilledBesides(bill: NewBill, contract: NonNullable<ReturnType<typeof contractOf>>) {
  const [amount, whole] = [formatWon(bill.amount), formatWon(contract.totalAmount)];
  // What is left of the contract would be claimed and invoiced along with its stages.
  const otherwise = /유보금|잔금/.test(bill.text)
    ? `한참 뒤에 받을 돈이면, 그 공사의 청구액을 ${amount} 줄인 뒤 따로 청구해 주세요.`
    : namesMaterialAlone(bill)
      ? '그 공사에 쓰려고 산 자재면, 청구액을 지우고 지출에 적어 주세요.'
      : '단계마다 세금계산서를 발행하면, 그 공사의 청구액을 비우고 단계마다 따로 청구해 주세요.';
  return confirmAction({
    title: '이미 청구한 공사의 일부인가요?',
    text: `${bill.party.trim()}에는 ${inBrackets(contract.title)} ${whole}이 이미 청구되어 있습니다.\n이 ${amount}이 그 일부면 여기에는 금액을 적지 말고, 돈이 들어온 날 수금으로 적어 주세요. ${otherwise}`,
    confirmLabel: '따로 더 청구',
  });
}

/** Whether it is to be billed besides what may only have another price now. */
export function isBilledAnew({ party, amount }: NewBill, bill: NonNullable<ReturnType<typeof billToChange>>) {
  const [sum, former] = [formatWon(amount), formatWon(bill.totalAmount)];
  return confirmAction({
    title: '이미 청구한 일의 바뀐 금액인가요?',
    text: `${party.trim()}에는 ${inBrackets(bill.title)} ${former}이 이미 청구되어 있습니다.\n이 ${sum}이 그 일의 새 금액이면, 그 일정의 청구액을 고쳐 주세요. 그대로 저장하면 ${sum}을 한 번 더 청구합니다.`,
    confirmLabel: '따로 더 청구',
  });
}

const offersTo = eventsBy((event) =>
  isOffer(event) && !getLedgerData(event).hasStageBills ? partyOf(event, true) : undefined,
);

/** The quote in the calendar whose first stage this bill seems to be: the one with a word of it, or the only one. */
export function offerOf(bill: NewBill): CalendarEvent | undefined {
  if (!isStageOf(bill)) return undefined;
  const offers = offersTo(resolveParty(bill.party).name).filter(({ amount }) => toWon(amount) >= bill.amount);
  const words = bill.text.split(/\s+/).filter((word) => word.length > 1 && !namesStage(word));
  return offers.find(({ title = '' }) => words.some((word) => title.includes(word))) ?? offers[0];
}

/** The quote in the calendar whose work this job of the same price seems to be. */
export const offerAsWhole = ({ party, amount }: NewBill): CalendarEvent | undefined =>
  amount > 0 && party.trim()
    ? offersTo(resolveParty(party).name).find(
        (offer) => toWon(offer.amount) === amount && !isMeasuringVisit(offer.title),
      )
    : undefined;

/** Nothing when no quote on the calendar waits to be billed for the same work. */
export function offerQuestion(bill: NewBill): (() => Promise<boolean>) | undefined {
  const offer = offerOf(bill) ?? offerAsWhole(bill);
  return offer && (() => isBilledBeforeOffer(bill, offer));
}

/** Whether the bill is to be booked. The quote to which it belongs won't be billed by itself any more. */
async function isBilledBeforeOffer(bill: NewBill, offer: CalendarEvent): Promise<boolean> {
  const isWhole = toWon(offer.amount) === bill.amount;
  const ifSame = isWhole
    ? '이 일정이 그 견적의 일이면 견적 일정을 완료해도 또 청구하지 않습니다.'
    : `이 ${formatWon(bill.amount)}이 그 일부면 완료해도 전체를 또 청구하지 않습니다. 남은 단계도 이렇게 따로 적어 주세요.`;
  const answer = await askWhichWay({
    title: isWhole ? '견적을 낸 그 일인가요?' : '이 공사의 일부인가요?',
    text: `달력의 ${inBrackets(offer.title)} ${formatWon(toWon(offer.amount))}은 일정을 완료하면 청구됩니다.\n${ifSame}`,
    choices: [
      { value: 'other', label: '다른 일' },
      { value: 'part', label: isWhole ? '견적을 낸 그 일' : '이 공사의 일부' },
    ],
  });
  const current = findRow('cal_events', offer.id);
  if (answer === 'part' && current)
    void changeRows('cal_events', offer.id, {
      quote_data: withLedgerData(current, { hasStageBills: true }).quote_data,
    });
  return answer !== undefined;
}
