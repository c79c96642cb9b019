import { state } from '../core/state';
import { isModalOpen, showModal } from '../ui';
import { EVENT_MODAL, eventDraft } from './event-modal/draft';
import { openEventModal } from './event-modal/open';

/** The host needs a moment to bring the window forward before a field can take the focus. */
const FOCUS_DELAY_MS = 60;

/** The shortcut works everywhere, so it must not throw away a form that is being filled. */
export function startNewEvent() {
  if (isModalOpen(EVENT_MODAL) && eventDraft.isDirty()) showModal(EVENT_MODAL);
  else openEventModal(null, state.selectedDate);
  setTimeout(() => document.getElementById('evt-title')?.focus(), FOCUS_DELAY_MS);
}
