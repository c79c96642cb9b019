/** The jobs that the sign tools' pickers offer. */
import { canViewEvent } from '../books/visibility';
import { datedMonths, eventsDatedIn } from '../calendar/date-index';
import { getEventImages } from '../core/device/images';
import { type EventList, eventsBy, perList } from '../core/event-views';
import type { CalendarEvent } from '../core/types';

/** Without reading the pictures' text, which may be long. */
export const hasImages = ({ image_data, images }: CalendarEvent & { images?: unknown }) =>
  Boolean(image_data) || (Array.isArray(images) && images.length > 0);

export const imageCountLabel = (event: CalendarEvent, label: (count: number) => string) => {
  const { length } = getEventImages(event);
  return length > 0 ? label(length) : '';
};

const latestFirst = perList((events) =>
  events.toSorted((a, b) => {
    if (a.start_date === b.start_date) return 0;
    return a.start_date < b.start_date ? 1 : -1;
  }),
);

/** The latest ones that pass the test and that the user may see. */
function latestOf(
  months: readonly string[],
  ofMonth: (month: string) => EventList,
  most: number,
  test: (event: CalendarEvent) => boolean = () => true,
): CalendarEvent[] {
  const found: CalendarEvent[] = [];
  for (const month of months) {
    for (const event of latestFirst(ofMonth(month))) {
      if (found.length >= most) return found;
      const startsHere = event.start_date.startsWith(month);
      if (startsHere && !event.is_deleted && test(event) && canViewEvent(event)) found.push(event);
    }
  }
  return found;
}

/** By the calendar's own index: sorting all jobs would take longer than opening the rest of the window. */
export const latestJobs = (most: number, test?: (event: CalendarEvent) => boolean) =>
  latestOf(datedMonths(), eventsDatedIn, most, test);

/** Few jobs have photos, and they may lie far back. */
const withImages = eventsBy((event) =>
  event.start_date && hasImages(event) ? event.start_date.slice(0, 7) : undefined,
);
export const latestJobsWithImages = (most: number, test?: (event: CalendarEvent) => boolean) =>
  latestOf([...withImages.keys()].sort().reverse(), withImages, most, test);
