/** A captured notice as a bill on its due date. */
import { newGiroBill } from '../../books/documents/giro-bill';
import { GIRO_CATEGORY_META, toGiroCategory } from '../../books/documents/giro-categories';
import { toWon } from '../../books/rules/amounts';
import { mayWriteInScope } from '../../books/visibility';
import { command } from '../../core/command';
import { addRow } from '../../core/data/rows';
import { serializeEventImages } from '../../core/device/images';
import { toastWhenSaved } from '../../core/outcome';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { requireFinance } from '../../core/user/rights';
import { formatWon } from '../../core/values/money';
import { openGiroBillManagerModal, setGbmCategoryFilter } from '../../giro/centre';
import { singleFlight } from '../../ui';
import type { OcrForm, OcrResult } from '../studio/form';
import { closeStudio, OCR_PURPOSE } from '../studio/open';
import { ocrDraft, readForm } from '../studio/state';
import { isNewBill } from './booked-before';
import { archivedPhoto } from './photo';

export function billOf(form: OcrForm, result: OcrResult, photo: string): CalendarEvent {
  const giroCategory = toGiroCategory(form.giroCategory);
  const { label, shortLabel } = GIRO_CATEGORY_META[giroCategory];
  const issuerName = result.vendorName || shortLabel;
  const fields = {
    giroCategory,
    issuerName,
    issueDate: result.date,
    dueDate: form.dueDate || result.date,
    totalAmount: toWon(form.total),
    afterDueAmount: toWon(form.afterDueAmount),
    electronicPayNo: form.payNo.trim(),
    virtualAccount: form.virtualAccount.trim() || result.bankAccount,
    vehicleNo: form.vehicleNo.trim(),
    projectMemo: result.projectMemo,
    showOnCalendar: form.showsDueDate,
  };
  const late = fields.afterDueAmount > fields.totalAmount && ` (납기후 ${formatWon(fields.afterDueAmount)})`;
  const memo = [
    '[🏛️ 지로·공과금 고지서 전용 내역 — 매입원장 분리]',
    `• 청구기관(상호): ${issuerName} (${label})`,
    `• 납부기한: ${fields.dueDate} (고지일: ${fields.issueDate})`,
    `• 납기내 금액: ${formatWon(fields.totalAmount)}${late || ''}`,
    fields.electronicPayNo && `• 전자납부번호/지로번호: ${fields.electronicPayNo}`,
    fields.virtualAccount && `• 입금전용 가상계좌: ${fields.virtualAccount}`,
    fields.vehicleNo && `• 대상 차량번호: ${fields.vehicleNo}`,
    fields.projectMemo && `• 고지내용/메모: ${fields.projectMemo}`,
  ]
    .filter(Boolean)
    .join('\n');
  const { paymentMethod } = result;
  const bill = newGiroBill(fields, result.isPaid, memo);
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
    if (!(await isNewBill())) return;
    const photo = await archivedPhoto();
    const [form, result] = [ocrDraft.get(), readForm()];
    if (!result.vendorName && !toWon(form.total))
      return showToast('🏛️ 청구기관(상호명)과 납부금액을 확인해 주세요!', 'warn');
    const bill = billOf(form, result, photo);
    const issuer = bill.client_name!;
    const saved = addRow('cal_events', bill, { audit: `[지로·공과금 등록] ${bill.title}` });
    closeStudio();
    setGbmCategoryFilter('all');
    openGiroBillManagerModal(issuer);
    const amount = formatWon(toWon(form.total));
    await toastWhenSaved(
      saved,
      form.showsDueDate
        ? `🏛️ [${issuer}] ${amount} 고지서가 [지로·공과금 센터] 분리 보관 및 📅 [${bill.start_date} 스케줄 달력]에 자동 등록되었습니다!`
        : `🏛️ [${issuer}] 지로 고지서(${amount} · 납기 ${bill.start_date})가 [지로·공과금 센터]에 등록되었습니다!`,
    );
  }),
);
