/** The time, the phone number and the tag that the title names. */

import { DIRECTORY } from '../../books/party/party-details';
import { anHourAfter, takeAppointment } from '../../books/titles/appointment';
import { LEADING_TAGS } from '../../books/titles/smart-title';
import { phoneIn } from '../../korean/codes';
import { categoryOfTag, inCategory } from '../event-modal/category';
import { eventDraft } from '../event-modal/draft';
import { SCHEDULE, scheduleOf } from '../event-modal/form';
import { clientDetails, openedForm } from '../event-modal/open';
import { isFromTitle, TITLE } from './title-reading';

/** A tag that is typed says the same as one that is clicked. */
export function followTag(): void {
  const form = eventDraft.get();
  const category = categoryOfTag(form.title);
  const isNew = category !== categoryOfTag(openedForm.get().title);
  if (category && isNew && eventDraft.originOf('category') !== 'user')
    eventDraft.set(inCategory(category, form), TITLE);
}

/** The number in the title is that of the site, whatever the client's own is. */
export function followPhone(): void {
  const phone = phoneIn(eventDraft.get().title);
  const isNew = phone !== phoneIn(openedForm.get().title);
  if (phone && isNew) eventDraft.autofill(TITLE, { phone }, [DIRECTORY]);
  else if (isFromTitle('phone')) {
    eventDraft.set({ phone: openedForm.get().phone }, 'initial');
    clientDetails.follow(eventDraft.get().client, ['phone']);
  }
}

/**
 * "카페 실측 오전 10시" is at ten, as long as nobody has chosen a time. Another day is only offered, and so are hours from one to
 * another, which may be what a sign says.
 */
export function followTime(): void {
  const form = eventDraft.get();
  const opened = openedForm.get();
  if (form.id || SCHEDULE.some((key) => eventDraft.originOf(key) === 'user')) return;
  const { day, time } = takeAppointment(form.title.replace(LEADING_TAGS, ''));
  const isOnDay = !day || (day.from === form.startDate && day.to === form.endDate);
  const isNamed =
    time !== undefined && time.to === anHourAfter(time.from) && isOnDay && form.title !== opened.title;
  if (isNamed || isFromTitle('startTime')) {
    const { startTime, endTime, allDay } = isNamed ? scheduleOf({ title: '', time }, form) : opened;
    eventDraft.set({ startTime, endTime, allDay }, TITLE);
  }
}
