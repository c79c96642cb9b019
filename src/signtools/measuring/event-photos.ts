/** The jobs whose photos can be measured, and those that only take the result. */
import { canViewEvent } from '../../books/event-rules';
import { isGiroBillEvent, isSavedQuoteVaultEvent } from '../../books/rules/classify';
import { titleWithoutTag } from '../../books/rules/details';
import { getEventImages } from '../../core/device/images';
import { state } from '../../core/state';
import type { CalendarEvent } from '../../core/types';

const MOST_PHOTOS = 40;
const MOST_WITHOUT = 20;
const TITLE_LENGTH = 18;

export interface PhotoChoice {
  /** The event's id and the photo's index, or "none". */
  value: string;
  text: string;
}

export const photoValue = (eventId: string, index: number | 'none') => `${eventId}::${index}`;

/** The client's name, unless it stands for a missing one. */
export const clientOf = ({ client_name: name }: CalendarEvent) =>
  name && name !== '미지정 고객' ? name.trim() : '';

export function describeJob(event: CalendarEvent): string {
  const client = clientOf(event);
  const title = (titleWithoutTag(event.title ?? '') || '일정').slice(0, TITLE_LENGTH);
  return `(${event.start_date?.slice(5) || '일정'}) ${client && `[${client}] `}${title}`;
}

/** The latest jobs first. */
export function eventPhotoChoices(events: readonly CalendarEvent[] = state.events) {
  const photos: PhotoChoice[] = [];
  const without: PhotoChoice[] = [];
  const latestFirst = events.toSorted((a, b) => ((a.start_date ?? '') < (b.start_date ?? '') ? 1 : -1));
  for (const event of latestFirst) {
    if (photos.length >= MOST_PHOTOS && without.length >= MOST_WITHOUT) break;
    const { length } = getEventImages(event);
    if (length ? photos.length >= MOST_PHOTOS : without.length >= MOST_WITHOUT) continue;
    if (!canViewEvent(event) || isGiroBillEvent(event) || isSavedQuoteVaultEvent(event)) continue;
    const text = describeJob(event);
    if (!length) without.push({ value: photoValue(event.id, 'none'), text: `📌 ${text} (실측저장 대상)` });
    for (let i = 0; i < length && photos.length < MOST_PHOTOS; i++)
      photos.push({ value: photoValue(event.id, i), text: `📷 ${text}${length > 1 ? ` #${i + 1}` : ''}` });
  }
  return { photos, without };
}
