/** What the calendar's screens ask of other features. A button whose slot is empty is not shown. */
import { slot } from '../core/slot';
import type { CalendarEvent, Memo } from '../core/types';

interface GiroBill {
  totalAmount: number;
  isPaid: boolean;
  isOverdue: boolean;
  isDueSoon: boolean;
}

export const giroBills = slot<() => readonly GiroBill[]>('_getCachedGiroBills');
export const giroBillDetails = slot<(event: CalendarEvent) => GiroBill>('getGiroBillDetails');
export const toggleGiroBill = slot<(id: string) => unknown>('toggleGiroBillPaidStatus');
export const openGiroBills = slot<(issuer?: string) => unknown>('openGiroBillManagerModal');

export const openClientHistory = slot<(client?: string) => unknown>('openClientHistoryModal');
export const openSettlement = slot<(client?: string) => unknown>('openSettlementModal');
export const copyTaxInvoiceInfo = slot<() => unknown>('copyCurrentEventTaxInvoiceInfo');
export const openQuoteCentre = slot<() => unknown>('openQuoteStatementManagerModal');

/** Returns the event as it is to be stored. */
export const bookAsSale = slot<
  (event: CalendarEvent, isNew: boolean, isPaidByChoice: boolean) => CalendarEvent
>('applyAutoSalesLedgerAndStrictUnpaid');

export const openOcrStudio = slot<(mode: 'event') => unknown>('openOcrReceiptModal');
export const openPhotoReport = slot<() => unknown>('openPhotoReportFromCurrentEvent');
export const measurePhoto = slot<(index: number) => unknown>('openPendingEventImageInMesuro');
export const openDesignHub = slot<(panel: 'sites') => unknown>('openDesignerPelmoHubModal');
export const chatPreview = slot<(content: Memo['content']) => string>('formatChatHumanPreview');
