/** The jobs that the sign tools' pickers offer. */
import { canViewEvent } from '../books/event-rules';
import { getEventImages } from '../core/device/images';
import { eventsWhere } from '../core/event-views';
import type { CalendarEvent } from '../core/types';

const latestFirst = eventsWhere(({ is_deleted }) => !is_deleted, {
  compare: (a, b) => {
    const [dayA, dayB] = [a.start_date ?? '', b.start_date ?? ''];
    if (dayA === dayB) return 0;
    return dayA < dayB ? 1 : -1;
  },
});

/** The latest ones that pass the test and that the user may see. */
export function latestJobs(most: number, test: (event: CalendarEvent) => boolean = () => true) {
  const found: CalendarEvent[] = [];
  for (const event of latestFirst()) {
    if (found.length >= most) break;
    if (test(event) && canViewEvent(event)) found.push(event);
  }
  return found;
}

/** Without reading the pictures' text, which may be long. */
export const hasImages = ({ image_data, images }: CalendarEvent & { images?: unknown }) =>
  Boolean(image_data) || (Array.isArray(images) && images.length > 0);

export const imageCountLabel = (event: CalendarEvent, label: (count: number) => string) => {
  const { length } = getEventImages(event);
  return length > 0 ? label(length) : '';
};
