/**
 * The same paper is photographed by two people, or once more a week later, and the invoice for what was delivered comes
 * at the month's end.
 */
import { resolveParty } from '../../books/party/vendors';
import { sumOf, toWon } from '../../books/rules/amounts';
import { isPayable } from '../../books/rules/details';
import { getPartyLedger } from '../../books/rules/ledgers';
import { PAPER_DAYS_APART } from '../../books/rules/repeats';
import type { CostReceipt, EnrichedStatement } from '../../books/rules/types';
import {
  askAboutDeliveries,
  deliveriesOf,
  type Invoice,
  isNear,
  monthOfSum,
  rowsOfSum,
} from '../../calendar/actions/invoice-question';
import { offerQuestion } from '../../calendar/actions/stage-question';
import { addDays, monthOf } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { isEnteredAlready } from '../../giro/quick-entry';
import { askWhichWay, confirmAction } from '../../ui';
import { breakdownOf, lineSum, type OcrResult } from '../studio/form';
import { ocrDraft, readForm, studio } from '../studio/state';

const ask = (party: string, day: string, total: number, paper: string, place = '장부에') =>
  confirmAction({
    title: '이미 등록된 문서입니다',
    text: `[${party}] ${day} ${formatWon(total)} ${paper}가 ${place} 있습니다. 한 장 더 등록할까요?`,
    confirmLabel: '한 장 더 등록',
  });

interface Paper extends Invoice {
  taxStatus: string;
  supply: number;
  vat: number;
  /** What its rows come to. */
  rows: number;
  ledger: readonly EnrichedStatement[];
}

/** A job is planned long before its paper. */
const daysApart = (row: EnrichedStatement, isSales: boolean) =>
  isSales ? 31 : row.images.length ? 0 : PAPER_DAYS_APART;

/**
 * The paper with the party, day and sum of an earlier one, the slip of a delivery whose invoice was entered first, an
 * invoice that its deliveries have already, or a customer's written order for a job that stands in the calendar.
 */
export function findSame(paper: Omit<Paper, 'supply' | 'vat' | 'rows'>): EnrichedStatement | undefined {
  const { ledger, date, total, taxStatus, isSales } = paper;
  const isNearDay = (row: EnrichedStatement) => {
    const days = daysApart(row, isSales);
    return row.date >= addDays(date, -days) && row.date <= addDays(date, days);
  };
  const invoiced = ledger.filter((row) => row.taxStatus === 'issued' && monthOf(row.date) === monthOf(date));
  const isInvoice = taxStatus === 'issued';
  return (
    ledger.find((row) => row.totalAmount === total && isNearDay(row)) ??
    (isInvoice
      ? rowsOfSum(invoiced, paper)[0]
      : taxStatus === 'unissued'
        ? invoiced.find((row) => row.totalAmount === total && row.date >= date)
        : undefined)
  );
}

/** A statement of the whole month, whose deliveries were entered one by one, or some of them. */
const askAboutMonth = ({ party, isSales, date, total }: Paper, listed: readonly EnrichedStatement[]) => {
  const sum = sumOf(listed, (row) => row.totalAmount);
  const rows = `장부의 [${party}] ${monthOf(date)} ${isSales ? '매출' : '매입'} ${listed.length}건`;
  return confirmAction({
    title: '이미 등록한 거래를 모은 문서인가요?',
    text: isNear(sum, total)
      ? `${rows}을 더하면 똑같이 ${formatWon(total)}입니다. 따로 더 등록할까요?`
      : `${rows} ${formatWon(sum)}이 이 문서에도 들어 있으면 두 번 적힙니다. 그러면 취소하고 빠진 거래만 적어 주세요.\n따로 더 등록할까요?`,
    confirmLabel: '따로 더 등록',
  });
};

/** Money that was sent or received is mostly for what stands in the ledger. */
const askAboutPayment = (party: string, isSales: boolean, owed: number) =>
  confirmAction({
    title: '이미 적은 거래의 돈인가요?',
    text: `장부에 [${party}] ${isSales ? '받을' : '줄'} 돈 ${formatWon(owed)}이 남아 있습니다. 그 돈이면 취소하고 원장의 [${isSales ? '수금' : '지급'} 등록]으로 적어 주세요.\n새 거래로 등록할까요?`,
    confirmLabel: '새 거래로 등록',
  });

/** The last page names the sum of all pages: what its own rows lack was entered with the page before. */
const findPageBefore = ({ ledger, date, supply, rows }: Paper) =>
  rows > 0 && rows < supply
    ? ledger.find(
        (row) =>
          row.date === date && [row.supplyAmount, row.totalAmount].some((sum) => isNear(sum, supply - rows)),
      )
    : undefined;

/** False when the user doesn't go on. */
async function askAboutPages({ party, total }: Paper, before: EnrichedStatement): Promise<boolean> {
  const rest = total - before.totalAmount;
  const answer = await askWhichWay({
    title: '앞 장을 이미 등록했나요?',
    text: `장부에 [${party}] ${before.date} ${formatWon(before.totalAmount)}이 있습니다. 이 문서의 합계 ${formatWon(total)}에서 품목이 빠진 만큼입니다.\n앞 장이라면 이 장의 ${formatWon(rest)}만 등록합니다.`,
    choices: [
      { value: 'all', label: `${formatWon(total)} 모두 등록` },
      { value: 'rest', label: `${formatWon(rest)}만 등록` },
    ],
  });
  if (answer === 'rest') {
    const { supply, vat } = ocrDraft.get();
    const taxed = vat - before.vatAmount;
    ocrDraft.set({ supply: supply - before.supplyAmount, vat: taxed, total: rest });
  }
  return Boolean(answer);
}

/**
 * Asks about a paper that the books seem to hold already. The answer is the statements that it is only the invoice for,
 * mostly none; undefined when the user doesn't go on.
 */
export async function askWhatIsBooked(isSales: boolean): Promise<readonly string[] | undefined> {
  const result = readForm();
  const { name: party } = resolveParty(result.vendorName);
  const sums = breakdownOf(result);
  if (!party || !sums.total) return [];
  const paper: Paper = {
    party,
    isSales,
    date: result.date,
    taxStatus: result.taxStatus,
    isPaid: result.isPaid,
    ...sums,
    rows: toWon(sumOf(result.items, lineSum)),
    ledger: getPartyLedger(party, isSales).filter(isPayable),
  };
  const owed = sumOf(paper.ledger, (row) => Math.max(0, row.totalAmount - row.receivedAmount));
  if (studio.get().doubts?.isTransfer && owed > 0)
    return (await askAboutPayment(party, isSales, owed)) ? [] : undefined;
  const billed = paper.taxStatus === 'issued' ? deliveriesOf(paper) : [];
  if (billed.length) return askAboutDeliveries(paper, billed);
  const pageBefore = findPageBefore(paper);
  if (pageBefore) return (await askAboutPages(paper, pageBefore)) ? [] : undefined;
  const same = findSame(paper);
  const listed = !same && paper.taxStatus === 'unissued' ? monthOfSum(paper.ledger, paper) : [];
  const ofMonth = paper.ledger.filter((row) => monthOf(row.date) === monthOf(paper.date));
  const isPartOfMonth = !same && studio.get().doubts?.isMonths && ofMonth.length > 0;
  if (listed.length > 1 || isPartOfMonth)
    return (await askAboutMonth(paper, isPartOfMonth ? ofMonth : listed)) ? [] : undefined;
  if (!same) {
    const text = result.items.map(({ name }) => name).join(' ');
    const askAboutOffer = isSales ? offerQuestion({ party, text, amount: sums.total }) : undefined;
    return !askAboutOffer || (await askAboutOffer()) ? [] : undefined;
  }
  return (await ask(party, same.date, sums.total, isSales ? '매출전표' : '명세표')) ? [] : undefined;
}

/** A receipt that the job has as a cost already. */
export async function isNewCost(
  receipts: readonly CostReceipt[],
  { vendorName, date, totalAmount }: Pick<OcrResult, 'vendorName' | 'date' | 'totalAmount'>,
): Promise<boolean> {
  const isThere = receipts.some(
    ({ party, date: day, total }) => party === vendorName && day === date && total === totalAmount,
  );
  return !isThere || ask(vendorName || '매입처 미상', date, totalAmount, '명세표', '이 일정의 원가에');
}

export async function isNewBill(): Promise<boolean> {
  const { vendorName, date } = readForm();
  const form = ocrDraft.get();
  const [dueDate, total] = [form.dueDate || date, toWon(form.total)];
  const paper = { issuerName: vendorName, dueDate, totalAmount: total, vehicleNo: form.vehicleNo };
  const isBooked = isEnteredAlready(paper);
  return !isBooked || !total || ask(vendorName, dueDate, total, '고지서');
}
