/** A job is one party's. What else its title tells waits, and has the next form. */
import { mattersIn } from '../../books/titles/several-matters';
import { LEADING_TAGS, titleWithSpaces } from '../../books/titles/smart-title';
import { isTooLong } from '../../korean/read-once';
import { asTyped } from '../../korean/spacing';
import { closeModal } from '../../ui';
import { EVENT_MODAL, eventDraft } from './draft';
import { openEventModal, openedForm } from './open';

/** True when a new job's title told of several matters, and now has the first one alone. */
export function leaveRestToNextForm(): boolean {
  const { id, title: typed, nextTitle } = eventDraft.get();
  if (id || typed === openedForm.get().title || isTooLong(typed)) return false;
  const title = titleWithSpaces(typed);
  const [tags = ''] = LEADING_TAGS.exec(title) ?? [];
  const [first, ...others] = mattersIn(title.slice(tags.length)).map((matter) => asTyped(matter, typed));
  if (!others[0]) return false;
  eventDraft.set({ title: `${tags}${first}` });
  eventDraft.set({ nextTitle: [...others, ...(nextTitle ? [nextTitle] : [])].join(', ') }, 'title');
  return true;
}

export function closeSavedForm(): void {
  const { nextTitle } = eventDraft.get();
  closeModal(EVENT_MODAL);
  if (!nextTitle) return;
  openEventModal(null, openedForm.get().startDate);
  eventDraft.set({ title: nextTitle });
  leaveRestToNextForm();
}
