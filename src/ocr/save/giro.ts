/** A captured notice as a bill on its due date. */
import { getGiroBillDetails, newGiroBill, sumToPay } from '../../books/documents/giro-bill';
import { GIRO_CATEGORY_META, toGiroCategory } from '../../books/documents/giro-categories';
import { toWon } from '../../books/rules/amounts';
import { payBill } from '../../books/rules/settlement/payment-badge';
import { auditOfMark } from '../../books/rules/settlement/replaced-payment';
import { mayWriteInScope } from '../../books/visibility';
import { command } from '../../core/command';
import { commitRows, findRow } from '../../core/data/rows';
import { serializeEventImages } from '../../core/device/images';
import { toastWhenSaved } from '../../core/outcome';
import { showToast } from '../../core/toast';
import type { CalendarEvent, Row } from '../../core/types';
import { requireFinance } from '../../core/user/rights';
import { formatWon } from '../../core/values/money';
import { openGiroBillManagerModal, setGbmCategoryFilter } from '../../giro/centre';
import { singleFlight } from '../../ui';
import { carriedBillOf } from '../studio/carried-bill';
import type { OcrForm, OcrResult } from '../studio/form';
import { closeStudio, OCR_PURPOSE } from '../studio/open';
import { ocrDraft, readForm } from '../studio/state';
import { isNewBill } from './booked-before';
import { askWhichBill, payCapturedBill } from './paid-bill';
import { archivedPhoto } from './photo';

/**
 * The form gives the raw fields and the result the tidied ones, so both must come from the same
 * reading. An empty photo stores an empty picture list.
 */
export function billOf(form: OcrForm, result: OcrResult, photo: string): CalendarEvent {
  const giroCategory = toGiroCategory(form.giroCategory);
  const { label, shortLabel } = GIRO_CATEGORY_META[giroCategory];
  // A notice without a readable issuer goes under its category's short word, so a highway toll
  // gets 통행료.
  const issuerName = result.vendorName || shortLabel;
  // Arrears that already stand as a bill of their own are taken off both sums, or they would be
  // owed twice. A paper of 50,000 that carries 20,000 becomes a bill of 30,000, and 51,500 after
  // the due date becomes 31,500. A blank late sum would fall to -20,000, so it is held at 0.
  const earlier = carriedBillOf(form);
  const carried = earlier ? sumToPay(earlier) : 0;
  const fields = {
    giroCategory,
    issuerName,
    issueDate: result.date,
    dueDate: form.dueDate || result.date,
    totalAmount: toWon(form.total) - carried,
    afterDueAmount: Math.max(0, toWon(form.afterDueAmount) - carried),
    electronicPayNo: form.payNo.trim(),
    virtualAccount: form.virtualAccount.trim() || result.bankAccount,
    vehicleNo: form.vehicleNo.trim(),
    projectMemo: result.projectMemo,
    showOnCalendar: form.showsDueDate,
    ...(earlier && { carriedBill: earlier.id }),
  };
  // False when the late sum is no higher, which is also the case for a blank one; the memo turns
  // that false into an empty text.
  const late = fields.afterDueAmount > fields.totalAmount && ` (납기후 ${formatWon(fields.afterDueAmount)})`;
  // Parts without a value are falsy and are filtered out before joining, so no label stands
  // without its value.
  const memo = [
    '[🏛️ 지로·공과금 고지서 전용 내역 — 매입원장 분리]',
    `• 청구기관(상호): ${issuerName} (${label})`,
    `• 납부기한: ${fields.dueDate} (고지일: ${fields.issueDate})`,
    `• 납기내 금액: ${formatWon(fields.totalAmount)}${late || ''}`,
    earlier &&
      `• 고지서 금액 ${formatWon(toWon(form.total))}에서 따로 등록된 지난 미납 ${formatWon(carried)} 제외`,
    fields.electronicPayNo && `• 전자납부번호/지로번호: ${fields.electronicPayNo}`,
    fields.virtualAccount && `• 입금전용 가상계좌: ${fields.virtualAccount}`,
    fields.vehicleNo && `• 대상 차량번호: ${fields.vehicleNo}`,
    fields.projectMemo && `• 고지내용/메모: ${fields.projectMemo}`,
  ]
    .filter(Boolean)
    .join('\n');
  const { paymentMethod } = result;
  const bill = newGiroBill(fields, result.isPaid, memo);
  // The details that newGiroBill put into quote_data are spread first: replacing the object
  // outright would lose the sums and the link to the carried bill.
  return {
    ...bill,
    payment_method: paymentMethod,
    image_data: serializeEventImages(photo ? [photo] : []),
    quote_data: { ...(bill.quote_data as object), items: [], files: [], memo, paymentMethod },
  };
}

export const saveOcrResultAsGiroBill = command(
  'saveOcrResultAsGiroBill',
  singleFlight(async (): Promise<void> => {
    if (!requireFinance(OCR_PURPOSE, saveOcrResultAsGiroBill) || !mayWriteInScope('shared')) return;
    // Three answers are told apart: undefined stops, an id settles the waiting bill, and an empty
    // text goes on to a new one. An unpaid notice skips the question.
    const paid = readForm().isPaid ? await askWhichBill() : '';
    if (paid === undefined) return;
    if (paid) return payCapturedBill(paid, await archivedPhoto());
    if (!(await isNewBill())) return;
    const photo = await archivedPhoto();
    // Form and result are read together after the last wait, so billOf gets a matching pair.
    const [form, result] = [ocrDraft.get(), readForm()];
    // Either an issuer or a sum is enough to go on; only a notice with neither is turned back.
    if (!result.vendorName && !toWon(form.total))
      return showToast('🏛️ 청구기관(상호명)과 납부금액을 확인해 주세요!', 'warn');
    const bill = billOf(form, result, photo);
    const issuer = bill.client_name!;
    // Paying a notice that carries an earlier bill pays that one too, on the same day. Both go
    // into one commit.
    const earlier = result.isPaid && findRow('cal_events', getGiroBillDetails(bill).carriedBill ?? '');
    const rows = [bill, ...(earlier ? payBill(earlier, result.date) : [])];
    // The new bill is recognised by object identity, so rows must hold that very object and not a
    // copy.
    const audit = (row: Row) => (row === bill ? `[지로·공과금 등록] ${bill.title}` : auditOfMark(row));
    const saved = commitRows({ cal_events: rows }, { audit });
    closeStudio();
    setGbmCategoryFilter('all');
    openGiroBillManagerModal(issuer);
    // The message names the paper's whole sum, arrears included, so it can be higher than the new
    // bill's.
    const amount = formatWon(toWon(form.total));
    await toastWhenSaved(
      saved,
      form.showsDueDate
        ? `🏛️ [${issuer}] ${amount} 고지서가 [지로·공과금 센터] 분리 보관 및 📅 [${bill.start_date} 스케줄 달력]에 자동 등록되었습니다!`
        : `🏛️ [${issuer}] 지로 고지서(${amount} · 납기 ${bill.start_date})가 [지로·공과금 센터]에 등록되었습니다!`,
    );
  }),
);
