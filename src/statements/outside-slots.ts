/** What the statement manager asks of other features. A button whose slot is empty is not shown. */
import type { ComponentChildren } from 'preact';
import { slot } from '../core/slot';

export const openErpPrintModal =
  slot<(scope?: 'vendor' | 'book' | 'all' | 'selected') => unknown>('openErpPrintModal');
export const exportVendorPurchaseStatementsCsv = slot<() => unknown>('exportVendorPurchaseStatementsCsv');
export const quickSharePsmKakaoPdf = slot<() => unknown>('quickSharePsmKakaoPdf');
export const quickCopyPsmImage = slot<() => unknown>('quickCopyPsmImage');
export const sharePsmMonthDirect =
  slot<(ym: string, as: 'kakao_pdf' | 'image', click: Event) => unknown>('sharePsmMonthDirect');

export const openPsmBatchEmailModal = slot<() => unknown>('openPsmBatchEmailModal');

export const openUnpaidKakaoReminderModal = slot<(party: string) => unknown>('openUnpaidKakaoReminderModal');
export const vendorOverdueBadge = slot<(party: string, isSales: boolean) => ComponentChildren>(
  'renderVendorOverdueBadgeHtml',
);

/** Opens the capture of a document's photo, with the party filled in when there is one. */
export const openOcrForLedger =
  slot<(mode: 'psm' | 'psm_sales', party: string) => unknown>('openOcrReceiptModal');
