/** What the calendar's screens ask of other features. */
import { slot } from '../core/slot';
import type { Memo } from '../core/types';

export const chatPreview = slot<(content: Memo['content']) => string>('formatChatHumanPreview');

declare module '../shell/feature' {
  interface Regions {
    /** The last of the event modal's details. Bind what stands there to `eventDraft`. */
    'event-details': object;
  }
}
