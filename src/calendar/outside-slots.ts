/** What the calendar's screens ask of other features. A button whose slot is empty is not shown. */
import { slot } from '../core/slot';
import type { Memo } from '../core/types';

export const openQuoteCentre = slot<() => unknown>('openQuoteStatementManagerModal');

export const openPhotoReport = slot<() => unknown>('openPhotoReportFromCurrentEvent');
export const measurePhoto = slot<(index: number) => unknown>('openPendingEventImageInMesuro');
export const openDesignHub = slot<(panel: 'sites') => unknown>('openDesignerPelmoHubModal');
export const chatPreview = slot<(content: Memo['content']) => string>('formatChatHumanPreview');

declare module '../shell/feature' {
  interface Regions {
    /** The last of the event modal's details. Bind what stands there to `eventDraft`. */
    'event-details': object;
  }
}
