/** The jobs whose photos can be measured, and those that only take the result. */

import { isSavedQuoteVaultEvent } from '../../books/rules/classify';
import type { CalendarEvent } from '../../core/types';
import { shortDay } from '../../core/values/dates';
import type { JobChoice } from '../job-picker';
import { sitePhotosOf, workOf } from '../jobs';

const TITLE_LENGTH = 18;

/** The event's id and the photo's index, or "none". */
export const photoValue = (eventId: string, index: number | 'none') => `${eventId}::${index}`;

/** The client's name, unless it stands for a missing one. */
export const clientOf = ({ client_name: name }: CalendarEvent) =>
  name && name !== '미지정 고객' ? name.trim() : '';

export function describeJob(event: CalendarEvent): string {
  const client = clientOf(event);
  const title = (workOf(event) || '일정').slice(0, TITLE_LENGTH);
  return `(${shortDay(event.start_date ?? '') || '일정'}) ${client && `[${client}] `}${title}`;
}

export const isMeasured = (event: CalendarEvent) => !isSavedQuoteVaultEvent(event);

/** Each photo of a job; of one without photos, the job itself takes the result. */
export function photoChoicesOf(event: CalendarEvent): JobChoice[] {
  const job = describeJob(event);
  const photos = sitePhotosOf(event).map((_, i, { length }) => ({
    value: photoValue(event.id, i),
    label: `📷 ${job}${length > 1 ? ` #${i + 1}` : ''}`,
  }));
  return photos.length
    ? photos
    : [{ value: photoValue(event.id, 'none'), label: `📌 ${job} (실측저장 대상)` }];
}
