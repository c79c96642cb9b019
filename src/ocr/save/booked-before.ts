/**
 * The same paper is photographed by two people, or once more a week later, and the invoice for what was delivered comes
 * at the month's end.
 */

import { getClientDirectoryMap } from '../../books/party/directory';
import { namesakeOf } from '../../books/party/namesakes';
import { resolveParty } from '../../books/party/vendors';
import { keepSpelling, whoseName } from '../../books/party/whose';
import { sumOf, toWon } from '../../books/rules/amounts';
import { isPayable, isReturn } from '../../books/rules/ledger/details';
import { getPartyLedger, isInBooks } from '../../books/rules/ledger/ledgers';
import { purposesOf } from '../../books/rules/purpose';
import { PAPER_DAYS_APART, sameBillElsewhere } from '../../books/rules/repeats';
import type { CostReceipt, EnrichedStatement } from '../../books/rules/types';
import {
  askAboutDeliveries,
  deliveriesOf,
  type Invoice,
  isNear,
  monthOfSum,
  rowsOfSum,
} from '../../calendar/actions/invoice-question';
import { askWhose, partyQuestion } from '../../calendar/actions/party-question';
import { offerQuestion } from '../../calendar/actions/stage-question';
import type { EventForm } from '../../calendar/event-modal/form';
import { refuse } from '../../core/refuse';
import { addDays, monthOf } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { formatBizNumber, inBrackets } from '../../core/values/text';
import { findEntered } from '../../giro/quick-entry';
import { isValidKoreanBizNoChecksum } from '../../korean/codes';
import { askWhichWay, confirmAction } from '../../ui';
import { onOcrVendorInput, openParty, setOcrDocMode } from '../studio/fill';
import { breakdownOf, lineSum, type OcrResult } from '../studio/form';
import { isSideOpen, ocrDraft, readForm, studio } from '../studio/state';
import { askWhichBill } from './paid-bill';
import { askWhosePayment, type Payment } from './transfer';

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
    choices: { all: `${formatWon(total)} 모두 등록`, rest: `${formatWon(rest)}만 등록` },
  });
  if (answer === 'rest') {
    const { supply, vat } = ocrDraft.get();
    const taxed = vat - before.vatAmount;
    ocrDraft.set({ supply: supply - before.supplyAmount, vat: taxed, total: rest });
  }
  return Boolean(answer);
}

/** Engines misread a name more easily than they misread the whole business number. */
function partyOnPaper({ vendorName, bizNumber }: OcrResult): string {
  const { name } = resolveParty(vendorName);
  const number = formatBizNumber(bizNumber);
  if (isInBooks(name) || number.length < 12) return name;
  const owner = [...getClientDirectoryMap().values()].find(
    (entry) => formatBizNumber(entry.bizNumber) === number,
  );
  return owner?.name ?? name;
}

const findElsewhere = ({ party, isSales, date, total }: Paper) =>
  sameBillElsewhere(party, isSales, { date, sum: total });

const askAboutOther = ({ party, isSales }: Paper, { vendorName, date, totalAmount }: EnrichedStatement) =>
  confirmAction({
    title: '이미 적은 거래인가요?',
    text: `${party ? `[${party}]은(는) 장부에 없는 이름이고,` : '거래처가 비어 있고,'} 장부에 [${vendorName}] ${date} ${isSales ? '매출' : '매입'} ${formatWon(totalAmount)}이 있습니다. 같은 거래면 취소해 주세요.`,
    confirmLabel: '다른 거래로 등록',
  });

function readPaper(isSales: boolean): Paper {
  const result = readForm();
  const party = partyOnPaper(result);
  return {
    party,
    isSales,
    date: result.date,
    taxStatus: result.taxStatus,
    isPaid: result.isPaid,
    ...breakdownOf(result),
    rows: toWon(sumOf(result.items, lineSum)),
    ledger: getPartyLedger(party, isSales).filter(result.totalAmount < 0 ? isReturn : isPayable),
  };
}

/** The paper's own number may tell that it is from another firm of the same name, unless the user has chosen that one. */
function namesakeQuestion(): (() => Promise<string | undefined>) | undefined {
  const { vendorName, bizNumber } = readForm();
  if (ocrDraft.originOf('vendorName') === 'user') return undefined;
  const namesake = isValidKoreanBizNoChecksum(bizNumber) && namesakeOf(vendorName, { bizNumber });
  const whose = namesake && whoseName(namesake.distinctName);
  if (!whose || whose.isKnown) return undefined;
  const { name, known, distinctName } = namesake;
  return async () => {
    const meant = await askWhichWay({
      title: '같은 거래처인가요?',
      text: `문서의 사업자번호는 ${bizNumber}인데, 장부의 [${name}]은(는) ${known}입니다.`,
      choices: [
        { value: name, label: `🏢 ${name}` },
        { value: distinctName, label: `🆕 ${distinctName} (새 거래처)` },
      ],
    });
    if (meant) await keepSpelling(whose, meant);
    return meant;
  };
}

/** A name that was typed or read may be a known one, written otherwise, or that of two firms. */
export async function isPartySettled(): Promise<boolean> {
  const { named } = studio.get();
  if (named && named.party === readForm().vendorName) {
    await keepSpelling(named.whose, named.party);
    return true;
  }
  const open = openParty()?.whose;
  const ask = open ? () => askWhose(open) : (partyQuestion(readForm().vendorName) ?? namesakeQuestion());
  const meant = ask ? await ask() : '';
  if (meant) {
    ocrDraft.set({ vendorName: meant });
    onOcrVendorInput(meant);
  }
  return meant !== undefined;
}

/** Whether it is a sale, asked where neither the paper nor its party says it; undefined when the user doesn't go on. */
export async function settledSide(isSales: boolean): Promise<boolean | undefined> {
  if (!isSideOpen()) return isSales;
  const isMoney = studio.get().doubts?.isTransfer;
  const { vendorName, totalAmount } = readForm();
  const side = await askWhichWay({
    title: isMoney ? '받은 돈인가요, 보낸 돈인가요?' : '판 것인가요, 산 것인가요?',
    text: `${vendorName && `[${vendorName}] `}${formatWon(totalAmount)}이 어느 쪽인지 문서만으로는 확실하지 않습니다.`,
    choices: { sales: isMoney ? '받은 돈' : '판 것 (매출)', purchase: isMoney ? '보낸 돈' : '산 것 (매입)' },
    isEven: true,
  });
  if (side) setOcrDocMode(side);
  return side && side === 'sales';
}

/** A payment that was called off can only take back what stands in the books. */
function isBought({ party, isSales, total, date }: Paper): boolean {
  const bought = getPartyLedger(party, isSales).filter((row) => isPayable(row) && row.date <= date);
  return (
    bought.some((row) => row.totalAmount >= -total) ||
    refuse(
      `장부에 ${party && `[${party}] `}${formatWon(-total)} 매입이 없어 취소할 것이 없습니다. 다른 이름으로 적었으면 거래처를 고쳐 주세요.`,
    )
  );
}

/** What becomes of a document that is no new entry. */
export interface Booking extends Partial<Payment> {
  /** The statements that it is only the invoice for. */
  invoiced?: readonly string[];
  /** What was noted from words, and is now booked as the paper says. */
  replaced?: string;
  /** The public bill that it has paid. */
  bill?: string;
}

/**
 * Asks about a paper that the books seem to hold already; undefined when the user doesn't go on. The form of a job that it goes
 * into asks by itself about whatever has a known name.
 */
export async function askWhatIsBooked(
  isSales: boolean,
  form?: { job: EventForm | undefined },
): Promise<Booking | undefined> {
  const paper = readPaper(isSales);
  if (!paper.total) return {};
  if (studio.get().doubts?.isCancelled && !isBought(paper)) return undefined;
  const isMoney = studio.get().doubts?.isTransfer === true;
  const bill = !isSales && (isMoney || (paper.isPaid && !form)) ? await askWhichBill() : '';
  if (bill !== '') return bill === undefined ? undefined : { bill };
  if (isMoney) {
    const party = paper.party || resolveParty(form?.job?.client ?? '').name;
    return askWhosePayment({ ...paper, party });
  }
  if (!form) {
    const invoiced = await askWhatPaperRepeats(paper);
    if (!invoiced || invoiced.length || paper.total < 0) return invoiced && { invoiced };
    const replaced = await askWhatIsReplaced(paper);
    return replaced === undefined ? undefined : { replaced };
  }
  const other = form.job?.id ? undefined : findElsewhere(paper);
  return !other || (await askAboutOther(paper, other)) ? {} : undefined;
}

/** The same work was noted at another price before its paper came; empty when it wasn't. */
async function askWhatIsReplaced({ party, isSales, date, total }: Paper): Promise<string | undefined> {
  const work = readForm()
    .items.map(({ name }) => name)
    .join(' ');
  const bill = {
    party,
    isSales,
    date,
    sum: total,
    work,
    names: 'goods',
    isMoved: false,
    isPaper: true,
  } as const;
  const [purpose] = purposesOf(bill);
  if (purpose?.is !== 'replaces') return '';
  const { id, title, date: day, totalAmount } = purpose.row;
  const answer = await askWhichWay({
    title: '적어 둔 거래의 문서인가요?',
    text: `장부에 ${day} ${inBrackets(title)} ${formatWon(totalAmount)}이 ${isSales ? '미수로' : '외상으로'} 적혀 있습니다. 같은 일이면 문서의 ${formatWon(total)}으로 바꿉니다.`,
    choices: { new: '다른 거래로 등록', replace: '이 문서로 바꾸기' },
  });
  return answer && (answer === 'replace' ? id : '');
}

/** The statements that it is only the invoice for, mostly none. */
async function askWhatPaperRepeats(paper: Paper): Promise<readonly string[] | undefined> {
  const { party, isSales, total } = paper;
  const billed = total > 0 && paper.taxStatus === 'issued' ? deliveriesOf(paper) : [];
  if (billed.length) return askAboutDeliveries(paper, billed);
  const pageBefore = findPageBefore(paper);
  if (pageBefore) return (await askAboutPages(paper, pageBefore)) ? [] : undefined;
  const same = findSame(paper);
  const listed = !same && paper.taxStatus === 'unissued' ? monthOfSum(paper.ledger, paper) : [];
  const ofMonth = paper.ledger.filter((row) => monthOf(row.date) === monthOf(paper.date));
  const isPartOfMonth = !same && studio.get().doubts?.isMonths && ofMonth.length > 0;
  if (listed.length > 1 || isPartOfMonth)
    return (await askAboutMonth(paper, isPartOfMonth ? ofMonth : listed)) ? [] : undefined;
  if (same) return (await ask(party, same.date, total, isSales ? '매출전표' : '명세표')) ? [] : undefined;
  const other = findElsewhere(paper);
  if (other) return (await askAboutOther(paper, other)) ? [] : undefined;
  const text = readForm()
    .items.map(({ name }) => name)
    .join(' ');
  const askAboutOffer = isSales ? offerQuestion({ party, text, amount: total }) : undefined;
  return !askAboutOffer || (await askAboutOffer()) ? [] : undefined;
}

/** A receipt that the job has as a cost already, whatever name was read on it then. */
export async function isNewCost(
  receipts: readonly CostReceipt[],
  { vendorName, date, totalAmount }: Pick<OcrResult, 'vendorName' | 'date' | 'totalAmount'>,
): Promise<boolean> {
  const same = receipts.find((receipt) => receipt.date === date && receipt.total === totalAmount);
  const party = same?.party || vendorName || '매입처 미상';
  return !same || ask(party, date, totalAmount, '명세표', '이 일정의 원가에');
}

export async function isNewBill(): Promise<boolean> {
  const { date } = readForm();
  const form = ocrDraft.get();
  const [dueDate, total] = [form.dueDate || date, toWon(form.total)];
  const { vehicleNo, payNo: electronicPayNo } = form;
  const same = findEntered({ dueDate, totalAmount: total, vehicleNo, electronicPayNo });
  return !same || !total || ask(same.issuerName, dueDate, total, '고지서');
}
