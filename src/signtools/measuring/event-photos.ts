/** The jobs whose photos can be measured, and those that only take the result. */
import { isGiroBillEvent, isSavedQuoteVaultEvent } from '../../books/rules/classify';
import { titleWithoutTag } from '../../books/rules/details';
import { getEventImages } from '../../core/device/images';
import type { CalendarEvent } from '../../core/types';
import { hasImages, latestJobs, latestJobsWithImages } from '../jobs';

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

const isJob = (event: CalendarEvent) => !isGiroBillEvent(event) && !isSavedQuoteVaultEvent(event);

/** The latest jobs first. */
export function eventPhotoChoices(): { photos: PhotoChoice[]; without: PhotoChoice[] } {
  const photos = latestJobsWithImages(MOST_PHOTOS, isJob).flatMap((event) =>
    getEventImages(event).map((_, i, { length }) => ({
      value: photoValue(event.id, i),
      text: `📷 ${describeJob(event)}${length > 1 ? ` #${i + 1}` : ''}`,
    })),
  );
  const without = latestJobs(MOST_WITHOUT, (event) => !hasImages(event) && isJob(event));
  return {
    photos: photos.slice(0, MOST_PHOTOS),
    without: without.map((event) => ({
      value: photoValue(event.id, 'none'),
      text: `📌 ${describeJob(event)} (실측저장 대상)`,
    })),
  };
}
