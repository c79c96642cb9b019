/** What the statement manager asks of other features. A button whose slot is empty is not shown. */
import type { ComponentChildren } from 'preact';
import { slot } from '../core/slot';

export const openUnpaidKakaoReminderModal = slot<(party: string) => unknown>('openUnpaidKakaoReminderModal');
export const vendorOverdueBadge = slot<(party: string, isSales: boolean) => ComponentChildren>(
  'renderVendorOverdueBadgeHtml',
);

/** Opens the capture of a document's photo, with the party filled in when there is one. */
export const openOcrForLedger =
  slot<(mode: 'psm' | 'psm_sales', party: string) => unknown>('openOcrReceiptModal');
