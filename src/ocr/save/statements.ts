/** A captured document as a purchase or sale in the books. */

import { documentTitle } from '../../books/documents/document';
import { UNNAMED_GOODS } from '../../books/documents/item-rows';
import { bookEntry, type LedgerEntry } from '../../books/entries';
import { offerToCard } from '../../books/party/card-offer';
import type { ForCard } from '../../books/party/party-details';
import { resolveParty } from '../../books/party/vendors';
import { getQuoteSupplierConfig } from '../../books/profile';
import { fromTotal, sumOf } from '../../books/rules/amounts';
import { getLedgerData, isBookEntry } from '../../books/rules/classify';
import { findLedgerEvent, findLedgerRow } from '../../books/rules/ledger/ledgers';
import { noteOnRepeatedPayment } from '../../books/rules/repeats';
import { mayWriteInScope } from '../../books/visibility';
import { askAboutCost } from '../../calendar/actions/double-costs';
import { markInvoiced } from '../../calendar/actions/invoice-question';
import { command } from '../../core/command';
import { estimateDataUrlKB, serializeEventImages } from '../../core/device/images';
import { toastWhenSaved } from '../../core/outcome';
import { refuse } from '../../core/refuse';
import type { CalendarEvent, ClientRecord, QuoteItem, VatMode } from '../../core/types';
import { requireFinance } from '../../core/user/rights';
import { formatWon } from '../../core/values/money';
import { methodInVoucher } from '../../korean/money/payment-methods';
import { showParty } from '../../ledger/view-state';
import { openPurchaseStatementManagerModal } from '../../statements/manager';
import { isModalOpen, singleFlight, withPresentAnswers } from '../../ui';
import { breakdownOf, firstItemTitle, isEmptyResult, lineSum, type OcrResult } from '../studio/form';
import { closeStudio, OCR_PURPOSE } from '../studio/open';
import { ocrDraft, readForm } from '../studio/state';
import { askWhatIsBooked, isPartySettled, settledSide } from './booked-before';
import { forCardOfPaper, saveCardOfPaper } from './client';
import { summaryOf } from './memo';
import { payCapturedBill } from './paid-bill';
import { archivedPhoto } from './photo';
import { bookPayment } from './transfer';

/**
 * The words stand in where a paper leaves a party, item or job blank. Both sides share one shape,
 * which bookedItems relies on for its parameter type.
 */
const WORDS = {
  purchase: {
    tag: '[거래명세표]',
    work: UNNAMED_GOODS,
    item: '매입품목',
    note: '매입',
    noParty: '매입거래처',
    theme: 'orange',
    audit: '[매입거래명세표]',
  },
  sales: {
    tag: '[출고·매출]',
    work: '출고·매출 납품',
    item: '납품품목',
    note: '출고매출',
    noParty: '매출거래처',
    theme: 'blue',
    audit: '[출고·매출전표]',
  },
};

/** Whether the rows' prices hold the VAT: on most papers they don't. */
export function vatModeOfPaper(result: OcrResult): VatMode {
  // Rows of 900,000 under a total of 990,000 with 90,000 VAT are exclusive; rows that already
  // reach the total are inclusive. The sum is rounded first, so a fraction of a won doesn't pass
  // for a difference. A VAT of 0 that isn't marked tax-free stays inclusive.
  const { isTaxFree, vat, total } = breakdownOf(result);
  if (isTaxFree) return 'none';
  return vat !== 0 && Math.round(sumOf(result.items, lineSum)) !== total ? 'exclusive' : 'inclusive';
}

/**
 * A paper whose VAT is 0 gives rows without VAT whatever the mode, or the rows would claim a tax
 * that the paper doesn't show.
 */
function bookedItems(result: OcrResult, mode: VatMode, words: typeof WORDS.purchase): QuoteItem[] {
  const isVatFree = !breakdownOf(result).vat;
  return result.items.map((item) => {
    const line = Math.round(lineSum(item));
    // An exclusive row of 15,000 gets 1,500 on top and totals 16,500. An inclusive row of 11,000
    // keeps its total and is split into 10,000 and 1,000; supply is what remains, so rounding
    // can't change the row's total.
    const vat = isVatFree ? 0 : mode === 'exclusive' ? Math.round(line / 10) : fromTotal(line, mode).vat;
    const supply = mode === 'exclusive' ? line : line - vat;
    return {
      ...item,
      name: item.name || words.item,
      spec: item.spec || '1식',
      supply,
      tax: vat,
      total: supply + vat,
      note: words.note,
    };
  });
}

/**
 * What the entry needs besides the paper itself. The records in cards travel with the entry, so
 * they are booked with it and not in a save of their own.
 */
interface Choices {
  /** The party's, to be stored along with it. */
  cards: readonly ClientRecord[];
  /**
   * Counts for sales only: a purchase is put on the calendar whatever stands here.
   */
  showOnCalendar: boolean;
  /**
   * A data URL, or empty for none.
   */
  photo: string;
  /** What was noted from words, and gets the paper's sums. */
  note?: CalendarEvent | undefined;
}

/** The entry that the books take. A document without a party stands under the ledger's word for nobody. */
export function entryOf(result: OcrResult, isSales: boolean, choices: Choices): LedgerEntry {
  const words = WORDS[isSales ? 'sales' : 'purchase'];
  const { note } = choices;
  // A job keeps its day and its words.
  const job = note && isSales && !isBookEntry(note) ? note : undefined;
  const { vendorName, isPaid, paymentMethod } = result;
  // A sale that replaces a noted job takes the job's day, even if the paper bears another.
  const date = job?.start_date ?? result.date;
  // For which job it was bought may stand in the note alone.
  const projectMemo = result.projectMemo || getLedgerData(note).projectMemo || '';
  const { supply, vat, total } = breakdownOf(result);
  const memo = summaryOf(result, isSales);
  const vatMode = vatModeOfPaper(result);
  // The resolved name serves the title alone, and is empty for a paper without a party, which then
  // gets the tag form. The entry itself is given the name as read.
  const party = resolveParty(vendorName).name;
  const goods = firstItemTitle(result, words.work);
  const title = party
    ? documentTitle(isSales, party, goods, projectMemo)
    : `${words.tag} ${goods}${projectMemo && ` (${projectMemo})`}`;
  // The printed sums go along apart from the rows, because rows rounded one by one needn't add up
  // to them. A job's title stays even when empty, but an empty description gives way to the
  // summary, which data.memo holds in either case. Only a paid paper names its day as proven.
  return {
    direction: isSales ? 'sales' : 'purchase',
    party: vendorName || words.noParty,
    date,
    printed: { supply, vat, total },
    vatMode,
    items: bookedItems(result, vatMode, words),
    memo: projectMemo,
    payStatus: isPaid ? 'paid' : 'unpaid',
    payMethod: isPaid ? methodInVoucher(paymentMethod) : '외상',
    showOnCalendar: !isSales || choices.showOnCalendar,
    clientRecords: choices.cards,
    auditTag: words.audit,
    columns: {
      title: job?.title ?? title,
      description: job?.description || memo,
      contact_phone: result.phone,
      location: result.location,
      tax_invoice_status: result.taxStatus || 'unissued',
      payment_method: paymentMethod,
      image_data: serializeEventImages(choices.photo ? [choices.photo] : []),
    },
    data: {
      memo,
      paymentMethod,
      bankAccount: result.bankAccount,
      theme: getQuoteSupplierConfig().defaultTheme || words.theme,
      clientManager: result.manager,
      clientBizNo: result.bizNumber,
      clientBizType: result.bizType,
      hasPaper: true,
      ...(isPaid && { provenDays: [date] }),
    },
  };
}

function successText(result: OcrResult, isSales: boolean, photo: string, creditUsed: number): string {
  const { vendorName, totalAmount, items, isPaid } = result;
  // A negative total is called a return before payment is looked at, so a paid return doesn't read
  // as money received. Credit, rows and photo are mentioned only when there are some.
  const facts = [
    formatWon(totalAmount),
    ...(items.length ? [`품목 ${items.length}건`] : []),
    totalAmount < 0
      ? '반품'
      : isSales
        ? isPaid
          ? '수금완료'
          : '미수금 외상매출'
        : isPaid
          ? '지급완료'
          : '미지급 외상',
    ...(creditUsed ? [`기존 ${isSales ? '선입금' : '선지급'} ${formatWon(creditUsed)} 차감`] : []),
    ...(photo ? [`사진 ${estimateDataUrlKB(photo)}KB 압축보관`] : []),
  ].join(' · ');
  return isSales
    ? `💰 [${vendorName || '매출처'}] 출고·매출전표(${facts})가 매출처 원장에 따로 등록되었습니다!`
    : `🚀 [${vendorName || '매입처'}] 거래명세표(${facts})가 매입처 원장에 등록되었습니다!`;
}

/** Closes the studio, and shows the party's ledger behind it. */
function showBooked(party: string, isSales: boolean, id: string): void {
  closeStudio();
  const side = isSales ? 'sales' : 'purchase';
  showParty(party, side, id);
  // The ledger isn't opened over an event or a manager that is already up; showParty has set the
  // party, side and entry by then.
  if (!isModalOpen('purchase-statement-manager-modal') && !isModalOpen('event-modal'))
    openPurchaseStatementManagerModal(party, side);
}

/**
 * Gives true once one of the four ways is taken to its end, and false when the user stops or the
 * books refuse. The answers choose the way in a fixed order: a waiting bill, a payment, an invoice
 * for booked deliveries, and last a new entry.
 */
const save = singleFlight(async (isSaleByForm: boolean, retry: () => unknown): Promise<boolean> => {
  if (!requireFinance(OCR_PURPOSE, retry) || !mayWriteInScope('shared')) return false;
  // The answers may turn a purchase into a sale or back, so what follows must use this and not the
  // command's own side.
  let isSales = isSaleByForm;
  const booking = await withPresentAnswers(async () => {
    // Who it is may leave open who has sold.
    const side = (await isPartySettled()) ? await settledSide(isSales) : undefined;
    if (side === undefined) return undefined;
    isSales = side;
    return askWhatIsBooked(side);
  });
  // No answer at all ends it with the studio still open; a new entry needs an answer too, though
  // it names no bill, payer or delivery.
  if (!booking) return false;
  const { invoiced = [], payer, purpose, replaced = '', bill } = booking;
  // Fetched before any way closes the studio, since the picture is read from the studio's state.
  const photo = await archivedPhoto();
  if (bill) {
    payCapturedBill(bill, photo);
    return true;
  }
  if (payer) {
    // A payment that wasn't booked leaves the studio open. Otherwise the ledger is shown first,
    // and the wait for its message comes after.
    const payment = bookPayment({ payer, purpose }, isSales, photo);
    if (!payment) return false;
    showBooked(payer, isSales, payment.id);
    await payment.told;
    return true;
  }
  if (invoiced.length) {
    // The first delivery that still has a ledger row is the one shown; with none left, nothing is
    // marked.
    const delivery = invoiced.map(findLedgerRow).find(Boolean);
    if (!delivery) return false;
    // The supplier's business number stands on the invoice, and seldom on its slips.
    if (ocrDraft.get().savesClient) void saveCardOfPaper(readForm(), isSales);
    showBooked(delivery.vendorName, isSales, delivery.id);
    await markInvoiced(invoiced, isSales, photo);
    return true;
  }
  // Read after the wait: another workspace, entered meanwhile, has emptied the form.
  const result = readForm();
  if (isEmptyResult(result)) {
    const asked = isSales
      ? '💰 매출 거래처명(장부명) 또는 매출 합계금액을 확인해 주세요!'
      : '매입 거래처명 또는 합계금액을 입력해 주세요!';
    return refuse(asked);
  }
  const { savesClient, showsSale: showOnCalendar } = ocrDraft.get();
  // With the card switched off there are no records to store and no offer to make.
  const { cards, offer }: ForCard = savesClient ? forCardOfPaper(result, isSales) : { cards: [] };
  const note = findLedgerEvent(replaced);
  // The note goes in twice: entryOf takes its words and job from it, and bookEntry is told which
  // event the entry belongs to.
  const booked = bookEntry(entryOf(result, isSales, { cards, showOnCalendar, photo, note }), note);
  if ('problem' in booked) return refuse(booked.problem);
  showBooked(result.vendorName && booked.party, isSales, booked.event.id);
  // Whether it is the paper of a booked bill has been asked.
  const repeated = noteOnRepeatedPayment(undefined, booked.event);
  // The offer and the cost question wait for this message, so the user isn't asked about an entry
  // before hearing how it was saved.
  await toastWhenSaved(booked.outcome, successText(result, isSales, photo, booked.creditUsed) + repeated);
  offerToCard(offer);
  await askAboutCost(booked.event);
  return true;
});

/**
 * Hands itself over as the retry, so a repeat runs the whole command again, questions included.
 * Both commands share the one save and its single flight.
 */
export const saveOcrResultAsStandaloneExpense = command(
  'saveOcrResultAsStandaloneExpense',
  (): Promise<boolean> => save(false, saveOcrResultAsStandaloneExpense),
);

export const saveOcrResultAsSalesStatement = command(
  'saveOcrResultAsSalesStatement',
  (): Promise<boolean> => save(true, saveOcrResultAsSalesStatement),
);
