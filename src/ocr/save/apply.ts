/** Handing the form to the screen that the studio serves. Nothing is booked here: that screen's own save does. */

import { newAttachmentId } from '../../books/attachment';
import { partyDetails } from '../../books/party/client-record';
import { getPartyMasterConfig } from '../../books/party/master';
import { isSameParty } from '../../books/party/vendors';
import { isFilledItem } from '../../books/quotes/rows';
import { toWon } from '../../books/rules/amounts';
import { getLedgerData } from '../../books/rules/classify';
import { statusOfPayment } from '../../books/rules/settlement/payment';
import type { CostReceipt, LedgerData } from '../../books/rules/types';
import { eventDraft } from '../../calendar/event-modal/draft';
import { type EventForm, taken } from '../../calendar/event-modal/form';
import { openEventModal, openedForm } from '../../calendar/event-modal/open';
import { openQuotePrintPreview } from '../../calendar/quote-panel/outputs';
import { entryDraft } from '../../clients/settlement/quick-entry';
import { command } from '../../core/command';
import { findRow } from '../../core/data/rows';
import { showToast } from '../../core/toast';
import type { VatMode } from '../../core/types';
import { requireFinance } from '../../core/user/rights';
import { safeFileName } from '../../core/values/file-names';
import { formatAmount, splitVat } from '../../core/values/money';
import { studioDraft } from '../../quotes/studio/draft';
import { beginDocument, openQuoteStatementManagerModal, toggleQsmStudioBody } from '../../quotes/studio/open';
import { bringModalToFront, isModalOpen, singleFlight } from '../../ui';
import {
  breakdownOf,
  filled,
  firstItemTitle,
  isEmptyResult,
  type OcrResult,
  toQuoteItem,
} from '../studio/form';
import { closeStudio, OCR_PURPOSE } from '../studio/open';
import { ocrDraft, readForm, studio } from '../studio/state';
import { askWhatIsBooked, isNewCost, isPartySettled, settledSide } from './booked-before';
import { saveCardOfPaper } from './client';
import { summaryOf } from './memo';
import { payCapturedBill } from './paid-bill';
import { archivedPhoto } from './photo';
import {
  saveOcrResultAsSalesStatement,
  saveOcrResultAsStandaloneExpense,
  vatModeOfPaper,
} from './statements';
import { bookPayment } from './transfer';
import { askWayIntoEntryBar, askWayIntoEvent, askWayIntoStudio, withRowsOf } from './typed-before';
import { quoteTermsOf } from './vat-mode';

/**
 * While a form is open, 'quote_sales' makes a sale of any paper. 'full' makes one when the studio
 * was opened from an event, and elsewhere follows the side of the paper. 'expense' from an event
 * is a cost; it is the one mode that adds to an expense already entered and the one that can go
 * into the entry bar.
 */
export type ApplyMode = 'expense' | 'full' | 'quote_sales';

const appended = (text: string, addition: string) =>
  text.trim() ? `${text.trimEnd()}\n\n${addition}` : addition;

/** What the paper doesn't say stays, unless it was said of somebody else. */
const partyFields = <T extends object>(fields: T, result: OcrResult, before: string): Partial<T> =>
  before.trim() && !isSameParty(before, result.vendorName || before) ? fields : filled(fields);

/** The origin of what a paper says about its party: engines misread letters, so it is no edit of the party's card. */
const READ = 'document';

/**
 * The paper's vendor goes under `client`, the key that both the event and the studio draft use for
 * their party, also when the vendor is a supplier.
 */
const partyOf = (result: OcrResult) => ({ client: result.vendorName, ...partyDetails(result) });

/** Where the work is done stays in any case: the paper names the party's office. */
function clientFieldsOf(result: OcrResult, before: string) {
  // The location is split off because the other fields may be passed on whole, blanks included,
  // when the paper names another party. That wipes the former party's details, which must not
  // happen to the place of work.
  const { location, ...party } = partyOf(result);
  return { ...filled({ location }), ...partyFields(party, result, before) };
}

/** Only the rows, at the prices that the quote's own VAT mode needs. */
function addToQuoteStudio(result: OcrResult): void {
  const { items, vatMode } = studioDraft.get();
  studioDraft.set({ items: withRowsOf(result, items, vatMode) });
}

function fillQuoteStudio(result: OcrResult): void {
  const form = studioDraft.get();
  // The mode is worked out from the paper with the studio's present mode as the other input. It is
  // used below only if the paper has rows.
  const { vatMode } = quoteTermsOf(result, form.vatMode);
  const items = result.items.map(toQuoteItem);
  // A paper without a vendor name leaves `client` out of the filled fields, so the default keeps
  // the name that the studio had.
  const { client = form.client, ...details } = partyFields(partyOf(result), result, form.client);
  studioDraft.set(details, READ);
  // A date set by the user and a title already typed are kept. Rows, VAT mode and the manual flag
  // go in together or not at all: without rows from the paper, the old rows stay with the mode
  // they were priced in.
  studioDraft.set({
    client,
    ...(studioDraft.originOf('date') !== 'user' && filled({ date: result.date })),
    title:
      form.title.trim() || `${result.vendorName || '거래처'} ${firstItemTitle(result, '견적·매출 내역')}`,
    ...(items.length && { items, vatMode, userManualVat: true }),
  });
}

/** The bar reads the amount as that party's VAT rule says. */
function fillQuickEntry(result: OcrResult, isSales: boolean): string {
  const { exists, vatCalc } = getPartyMasterConfig(result.vendorName);
  const { isTaxFree, total } = breakdownOf(result);
  // A party with a master record is booked by its own rule, even if the paper looks tax-free.
  // Otherwise a tax-free paper gets 'none' and the rest 'inclusive'. For an 'exclusive' party the
  // bar needs the supply: of 110,000 it gets 100,000, in the other modes the full 110,000.
  const vatMode = exists ? vatCalc : isTaxFree ? 'none' : 'inclusive';
  // A purchase is 'expense' whether paid or not; what tells the two apart is `owedTo`, which names
  // the vendor only while the purchase is unpaid.
  entryDraft.set({
    date: result.date,
    kind: isSales ? (result.isPaid ? 'paid' : 'unpaid') : 'expense',
    client: result.vendorName,
    title: `${isSales ? '[매출]' : '[매입]'} ${firstItemTitle(result, isSales ? '견적·매출 내역' : '자재·외주 매입')}`,
    amount: vatMode === 'exclusive' ? splitVat(total).supply : total,
    vatMode,
    proof: result.taxStatus,
    owedTo: isSales || result.isPaid ? '' : result.vendorName,
  });
  return `${isSales ? '💰' : '💸'} 정산소 [빠른 기장] 입력란에 [${result.vendorName} · ${formatAmount(result.totalAmount)}원]이 채워졌습니다! [+ 장부 등록]을 누르면 저장됩니다.`;
}

/**
 * Gives an empty object when the event has a title, so spreading it changes nothing. The separator
 * appears only with a party: '[매입/자재] A - B', or '[매입/자재] B' without one.
 */
const titled = (tag: string, party: string, separator: string, items: string): Partial<EventForm> =>
  eventDraft.get().title.trim() ? {} : { title: `${tag} ${party && party + separator}${items}` };

/** As the paper's rows hold it, whatever is usual for such a proof. */
const vatFieldsOf = (vatMode: VatMode): Partial<EventForm> => ({
  vatMode,
  userManualVat: true,
});

function attachPaper(result: OcrResult, photo: string): void {
  const before = eventDraft.get();
  const { attachmentId, image } = studio.get();
  // The paper counts as attached by its id, by the picture in the studio or by the archived one,
  // since the archived picture need not be the same string as the studio's. This keeps a second
  // pass over the same paper from attaching it twice.
  const isAttached = before.quoteFiles.some(
    ({ id, dataUrl }) => id === attachmentId || dataUrl === image || dataUrl === photo,
  );
  // The size is an estimate: base64 holds three bytes in four characters, so 400,000 characters
  // are listed as 300,000 bytes, the data URL's short header included.
  const picture = {
    id: newAttachmentId(),
    name: `OCR_${safeFileName(result.vendorName || '견적명세')}_${result.date}.jpg`,
    type: 'image',
    ext: '.jpg',
    size: Math.round(photo.length * 0.75),
    dataUrl: photo,
    localPath: '',
  };
  if (photo && !isAttached) eventDraft.set({ quoteFiles: [...before.quoteFiles, picture] });
}

/** The billed amount follows the rows as long as it was their sum. */
function addToSale(result: OcrResult, photo: string): string {
  // The event's own VAT mode is handed over and stays as it is; the added rows have to fit it, not
  // the other way round.
  const { quoteItems, vatMode } = eventDraft.get();
  eventDraft.set({ quoteItems: withRowsOf(result, quoteItems, vatMode) });
  attachPaper(result, photo);
  // The draft is read afresh here, because the amount may have changed with the rows set above.
  return `✅ 문서의 품목 ${result.items.length}건을 일정의 견적에 추가했습니다! 청구금액은 ${formatAmount(eventDraft.get().amount)}원입니다.`;
}

/**
 * Puts the paper in place of the sale that the event holds. Title and quote memo are kept if they
 * have text, and the old rows stay when the paper has none.
 */
function fillSale(result: OcrResult, photo: string): string {
  const before = eventDraft.get();
  const { vatMode, billed } = quoteTermsOf(result, before.vatMode);
  const quoteItems = result.items.length ? result.items.map(toQuoteItem) : before.quoteItems;
  const note = [result.projectMemo, result.bankAccount && `계좌: ${result.bankAccount}`]
    .filter(Boolean)
    .join(' / ');
  eventDraft.set(clientFieldsOf(result, before.client), READ);
  // Clearing `extraQuoteData` drops any purchase statement or cost receipts that the draft held,
  // so the event reads as a sale. A billed amount of 0 leaves the draft's amount alone, and
  // `paidAmount` is touched only for a paid paper.
  eventDraft.set({
    ...titled('[견적/시공]', result.vendorName, ' · ', firstItemTitle(result, '견적·매출 내역')),
    extraQuoteData: null,
    quoteItems,
    ...vatFieldsOf(vatMode),
    ...(billed && { amount: billed }),
    taxInvoiceStatus: result.taxStatus,
    paymentStatus: result.isPaid ? 'paid' : 'unpaid',
    ...(result.isPaid && { paidAmount: billed }),
    ...(!before.quoteMemo.trim() && { quoteMemo: note }),
  });
  attachPaper(result, photo);
  return `✅ [${result.vendorName || '견적·명세서'}] 거래처${quoteItems.length ? `·품목(${quoteItems.length}건)` : ''}·총 청구금액(${formatAmount(billed)}원)이 일정에 전체 반영되었습니다! 바로 견적서·거래명세서 인쇄가 가능합니다.`;
}

/** What earlier receipts have brought into this purchase; an amount without its VAT holds 10 %. */
function boughtBefore({ id, expenseAmount: total, paidAmount, extraQuoteData }: EventForm) {
  // The unsaved draft goes before the saved row, so a receipt taken over a moment ago is counted
  // even though the event hasn't been saved since.
  const { supplyAmount, vatAmount } = extraQuoteData ?? getLedgerData(findRow('cal_events', id));
  const [supply, vat] = [toWon(supplyAmount), toWon(vatAmount)];
  const paid = toWon(extraQuoteData?.['paidAmount'] ?? paidAmount);
  // The stored split is trusted only while it still adds up to the expense. 100,000 + 10,000 stays
  // for a total of 110,000; if the user has since typed 220,000, it is split anew into 200,000 and
  // 20,000.
  return { ...(supply + vat === total ? { supply, vat } : splitVat(total)), total, paid };
}

function fillSupplier(result: OcrResult, replaces: boolean): void {
  const before = eventDraft.get();
  const client = clientFieldsOf(result, before.client);
  // Unless the paper replaces the supplier, only the fields that are blank in the event are
  // filled, so a second receipt doesn't overwrite what is there.
  const blank = Object.entries(client).filter(([field]) => !String(before[field as keyof EventForm]).trim());
  eventDraft.set(replaces ? client : Object.fromEntries(blank), READ);
}

/** A new purchase is booked on the day of its paper, not on the one that the calendar showed, unless the user set one. */
function dayOfPaper({ id, client, startDate, endDate }: EventForm, result: OcrResult): Partial<EventForm> {
  const { date, vendorName } = result;
  const opened = openedForm.get();
  // Compares with the dates the form was opened with. Opened on the 3rd and not moved, a paper of
  // the 1st moves both dates to the 1st; if the user has moved either date, both stay.
  const isUntouched = startDate === opened.startDate && endDate === opened.endDate;
  const isSuppliers = !client.trim() || isSameParty(client, vendorName);
  return !id && date && isUntouched && isSuppliers ? taken({ startDate: date, endDate: date }) : {};
}

/** A purchase with no sale in the same event is a statement of its supplier. */
function asPurchaseStatement(result: OcrResult, replaces: boolean, addsUp: boolean): Partial<EventForm> {
  const before = eventDraft.get();
  // This must run before the new expense is written to the draft, or the receipt would be counted
  // twice. With 110,000 bought and paid before, an unpaid receipt of 55,000 gives a total of
  // 165,000 with 110,000 paid, and the payment status follows from those two sums.
  const earlier = addsUp ? boughtBefore(before) : { supply: 0, vat: 0, total: 0, paid: 0 };
  const receipt = breakdownOf(result);
  const total = earlier.total + receipt.total;
  const paid = earlier.paid + (result.isPaid ? receipt.total : 0);
  // When receipts add up, the rows of the first one stay and only the sums grow. Blank rows don't
  // count as rows, so they give way to the paper's.
  const takesItems = result.items.length > 0 && (replaces || !before.quoteItems.some(isFilledItem));
  return {
    ...(takesItems && {
      quoteItems: result.items.map(toQuoteItem),
      ...vatFieldsOf(vatModeOfPaper(result)),
    }),
    taxInvoiceStatus: result.taxStatus,
    extraQuoteData: {
      isPurchaseStatement: true,
      vendorPayStatus: statusOfPayment(paid, total),
      paidAmount: paid,
      paymentMethod: result.paymentMethod,
      bankAccount: result.bankAccount,
      projectMemo: result.projectMemo,
      supplyAmount: earlier.supply + receipt.supply,
      vatAmount: earlier.vat + receipt.vat,
      totalAmount: total,
    },
  };
}

/** What is bought for a customer's job is owed to the shop, and not to the customer. */
function isCustomersJob({ id, client, extraQuoteData }: EventForm, vendor: string): boolean {
  // The draft's flag decides if it is set, even to false; otherwise the saved row is asked. A
  // purchase is ruled out first because its client is the supplier.
  const isPurchase =
    extraQuoteData?.isPurchaseStatement ?? getLedgerData(findRow('cal_events', id)).isPurchaseStatement;
  if (isPurchase || !client.trim() || isSameParty(client, vendor)) return false;
  return getPartyMasterConfig(client, 'sales').role === 'sales';
}

/**
 * The list in the draft goes first because it may hold receipts that aren't saved yet.
 */
const costReceiptsOf = ({ id, extraQuoteData }: EventForm) =>
  (extraQuoteData as LedgerData | null)?.costReceipts ??
  getLedgerData(findRow('cal_events', id)).costReceipts ??
  [];

/**
 * Chooses between two ways to hold a purchase. Without a sale the event becomes the supplier's
 * statement; with a price, or for a customer's job still without one, the receipt joins
 * `costReceipts` and the sale's client, rows and proof stay untouched.
 */
function fillPurchase(result: OcrResult, photo: string, mode: ApplyMode): string {
  const before = eventDraft.get();
  const { totalAmount: total } = result;
  const addsUp = mode === 'expense' && before.expenseAmount > 0;
  // There the receipt is a cost: customer, rows and proof belong to the sale, also while that has no price yet.
  const isUnpricedJob = !before.amount && mode !== 'full' && isCustomersJob(before, result.vendorName);
  // A priced event is never a statement here. An unpriced one is, unless it is a customer's job
  // and the mode isn't 'full'.
  const isStatement = !before.amount && !isUnpricedJob;
  const receipt: CostReceipt = { party: result.vendorName, date: result.date, total };
  if (isStatement) fillSupplier(result, mode === 'full');
  // The whole argument is built before `set` runs, so `asPurchaseStatement` still finds the old
  // expense in the draft, while `before` shows `dayOfPaper` the client as it was ahead of
  // `fillSupplier`. With 30,000 entered, a receipt of 20,000 in 'expense' mode makes 50,000; in
  // another mode it replaces the 30,000. A total of 0 leaves the expense alone.
  eventDraft.set({
    ...titled('[매입/자재]', result.vendorName, ' - ', firstItemTitle(result, '자재·외주 매입')),
    ...(total && { expenseAmount: total + (addsUp ? before.expenseAmount : 0) }),
    ...(isStatement && asPurchaseStatement(result, mode === 'full', addsUp)),
    ...(isStatement && !addsUp && dayOfPaper(before, result)),
    ...(!isStatement && {
      extraQuoteData: {
        ...before.extraQuoteData,
        ...(isUnpricedJob && { isSalesStatement: true }),
        costReceipts: [...(addsUp ? costReceiptsOf(before) : []), receipt],
      },
    }),
    ...(ocrDraft.get().attachesPhoto && {
      description: appended(before.description, summaryOf(result, false)),
    }),
    ...(photo && !before.images.includes(photo) && { images: [...before.images, photo] }),
  });
  const isOwed = !isStatement && !result.isPaid;
  return [
    `💸 [${result.vendorName || '매입전표'}] 매입·원가 ${formatAmount(total)}원이 일정에 반영되었습니다! (일정 하단 [저장]을 눌러 확정하세요)`,
    ...(isOwed ? ['이 일의 원가로만 적히며, 매입처 원장의 줄 돈에는 더해지지 않습니다.'] : []),
  ].join(' ');
}

/** A price that is typed after a receipt makes the event a sale again, with the receipt as its cost. */
export const keepPricedJobsSales = () =>
  eventDraft.on(() => {
    const { amount, extraQuoteData } = eventDraft.get();
    // Once the data is cleared this condition no longer holds, so the change made here doesn't set
    // off another one.
    if (amount > 0 && extraQuoteData?.isPurchaseStatement)
      eventDraft.set({ extraQuoteData: null }, 'amounts');
  });

function fillStudio(result: OcrResult, isAdded: boolean, isSales: boolean): string {
  if (isAdded) addToQuoteStudio(result);
  else fillQuoteStudio(result);
  // Runs after the rows or the party are filled in, and adds below any memo the studio has, in
  // both ways of filling.
  studioDraft.set({ memo: appended(studioDraft.get().memo, summaryOf(result, isSales)) });
  toggleQsmStudioBody(true);
  const goods = result.items.length ? `품목 ${result.items.length}건` : '';
  const filledIn = isAdded ? `${goods}이` : `${goods && `${goods} 및 `}사업자정보가`;
  return `📸 [${result.vendorName || '거래명세서'}] ${filledIn} 명세서 스튜디오에 자동 입력되었습니다!`;
}

/**
 * Asks every question first and fills a form only when all are answered. It gives true only if a
 * form was filled; a document booked as a payment or as a paid bill gives false too, so callers
 * don't go on as though a form held it.
 */
const apply = singleFlight(async (mode: ApplyMode): Promise<boolean> => {
  // This may put another name into the studio's form, and `settledSide` below may switch its side.
  // So `result` is read after both; reading it earlier would carry the old name or side into the
  // target.
  if (!(await isPartySettled())) return false;
  const isForEntryBar =
    studio.get().source === 'settlement' && mode === 'expense' && isModalOpen('settlement-modal');
  // The other forms are of one side, or their buttons name it.
  if (isForEntryBar && (await settledSide(readForm().mode === 'sales')) === undefined) return false;
  const photo = await archivedPhoto();
  const result = readForm();
  const isSalesDocument = result.mode === 'sales';
  if (isEmptyResult(result)) {
    const asked = isSalesDocument ? '매출 거래처명 또는 매출' : '거래처명 또는 매입';
    showToast(`${asked} 합계금액을 확인해 주세요!`, 'warn');
    return false;
  }
  const { source, doubts } = studio.get();
  const isFromEvent = source === 'event' || source === 'event_quote';
  // From an event, the button decides: 'full' is the sale and 'expense' the cost. From elsewhere
  // the paper's own side counts, apart from 'quote_sales'.
  const isSales = mode === 'quote_sales' || (isFromEvent ? mode === 'full' : isSalesDocument);
  const addsCost = !isSales && mode === 'expense' && isModalOpen('event-modal');
  // A receipt is taken for a repeat when its date and total match one in the job's costs, even
  // under another name.
  if (addsCost && !(await isNewCost(costReceiptsOf(eventDraft.get()), result))) return false;
  // Money that has come in is no cost, whichever button was pressed, and what was sent no sale.
  const isMoney = doubts?.isTransfer === true;
  // A cost for an open event has had its own question above and skips this one, except for money
  // received. The quote studio skips it altogether.
  if ((!addsCost || (isMoney && isSalesDocument)) && source !== 'qsm') {
    const side = isMoney ? isSalesDocument : isSales;
    const job = isModalOpen('event-modal') ? eventDraft.get() : undefined;
    // Passing a form, even one with no job, leaves out the questions that can lower the studio's
    // sums to the rest of a page. The `result` read above therefore still matches the paper.
    const booking = await askWhatIsBooked(side, { job });
    if (!booking) return false;
    const { payer, purpose, bill } = booking;
    if (bill) {
      payCapturedBill(bill, photo);
      return false;
    }
    if (payer) {
      // The studio closes only if the payment was booked; otherwise it stays open with what was
      // entered.
      if (bookPayment({ payer, purpose }, side, photo)) closeStudio();
      return false;
    }
  }
  const isForStudio = source === 'qsm' && isModalOpen('quote-statement-manager-modal');
  // Each target asks about its own contents. No answer ends the whole run with nothing filled;
  // 'add' keeps what is there, and another answer fills the form from the paper.
  const way = isForStudio
    ? await askWayIntoStudio(result)
    : isForEntryBar
      ? await askWayIntoEntryBar()
      : await askWayIntoEvent(result, isSales, mode === 'expense');
  if (!way) return false;
  // Not awaited, so the form is filled without waiting for the card. A sale taken into an event
  // saves the card even when the user hasn't ticked that option.
  if (ocrDraft.get().savesClient || (isSales && isFromEvent)) void saveCardOfPaper(result, isSales);

  const isAdded = way === 'add';
  let message: string;
  if (isForStudio) message = fillStudio(result, isAdded, isSales);
  else if (isForEntryBar) message = fillQuickEntry(result, isSalesDocument);
  else {
    // The event has to be open before it is filled, since the fillers read and write its draft. A
    // new one starts on the paper's date.
    if (!isModalOpen('event-modal')) openEventModal(null, result.date);
    const fillEvent = isAdded ? addToSale : fillSale;
    message = isSales ? fillEvent(result, photo) : fillPurchase(result, photo, mode);
    bringModalToFront('event-modal');
  }
  // Comes after the fillers, because they still read the studio's picture and its options.
  closeStudio();
  showToast(message, 'success');
  return true;
});

function servesNoForm(): boolean {
  const { source } = studio.get();
  const isEventOpen = isModalOpen('event-modal');
  // True for a studio opened from the purchase or sales statements, whatever else is open. An open
  // event otherwise goes before the purchase manager behind it, and with none of the three usable
  // forms open there is nothing to fill.
  return (
    source === 'psm' ||
    source === 'psm_sales' ||
    (isModalOpen('purchase-statement-manager-modal') && !isEventOpen) ||
    !(isEventOpen || isModalOpen('quote-statement-manager-modal') || isModalOpen('settlement-modal'))
  );
}

/** False when there is nothing to take over. Without a form to fill, the document is booked as a statement. */
export const applyOcrResultToTarget = command(
  'applyOcrResultToTarget',
  async (mode: ApplyMode = 'expense'): Promise<boolean> => {
    // The callback starts the same request again with the same mode, so the user's choice of
    // button isn't lost.
    if (!requireFinance(OCR_PURPOSE, () => applyOcrResultToTarget(mode))) return false;
    if (!servesNoForm()) return apply(mode);
    // The mode of the button has no say here; the side set in the studio decides what kind of
    // statement is booked.
    return studio.get().mode === 'sales'
      ? saveOcrResultAsSalesStatement()
      : saveOcrResultAsStandaloneExpense();
  },
);

export const applyOcrResultAndPrint = command(
  'applyOcrResultAndPrint',
  async (docType: 'statement' | 'quote' = 'statement'): Promise<void> => {
    // Printing waits for the true result. A cancelled question, an empty form or a booking as
    // payment opens no preview.
    if (await applyOcrResultToTarget('quote_sales')) openQuotePrintPreview(docType);
  },
);

/** The sale as a formal paper, in a studio that holds nobody else's job. */
export const openQsmStudioFromOcrSales = command('openQsmStudioFromOcrSales', async (): Promise<void> => {
  if (!requireFinance(OCR_PURPOSE, openQsmStudioFromOcrSales)) return;
  const result = readForm();
  if (isEmptyResult(result))
    return showToast('먼저 매출전표 사진을 판독하거나 거래처·품목을 입력해 주세요!', 'warn');
  // Asked before the OCR studio is closed, so whoever declines still has the paper in front of
  // them.
  if (!(await beginDocument())) return;
  if (ocrDraft.get().savesClient) void saveCardOfPaper(result, true);
  closeStudio();
  openQuoteStatementManagerModal();
  fillQuoteStudio(result);
  // Overwrites what `fillQuoteStudio` has just set: that one keeps an existing title, while here
  // the title is always made from the paper. The memo is replaced as well, not added to.
  studioDraft.set({
    title: `${result.vendorName || '매출처'} ${firstItemTitle(result, '간판·실사출력 납품')}`,
    memo: result.projectMemo,
  });
  toggleQsmStudioBody(true);
  showToast(
    `🧾 [${result.vendorName || '매출처'}] 내용${result.items.length ? `(품목 ${result.items.length}건)` : ''}을 정식 거래명세서·견적서 스튜디오로 불러왔습니다! 직인 포함 A4 인쇄/PDF 발행이 가능합니다.`,
    'success',
  );
});
