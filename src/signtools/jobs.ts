/** The jobs that the sign tools' pickers offer. */
import { canViewEvent } from '../books/event-rules';
import { getEventImages } from '../core/device/images';
import { type EventGroups, eventsBy, perList } from '../core/event-views';
import type { CalendarEvent } from '../core/types';

/** Without reading the pictures' text, which may be long. */
export const hasImages = ({ image_data, images }: CalendarEvent & { images?: unknown }) =>
  Boolean(image_data) || (Array.isArray(images) && images.length > 0);

export const imageCountLabel = (event: CalendarEvent, label: (count: number) => string) => {
  const { length } = getEventImages(event);
  return length > 0 ? label(length) : '';
};

const monthOf = ({ is_deleted, start_date }: CalendarEvent) =>
  is_deleted ? undefined : (start_date ?? '').slice(0, 7);

const latestFirst = perList((events) =>
  events.toSorted((a, b) => {
    const [dayA, dayB] = [a.start_date ?? '', b.start_date ?? ''];
    if (dayA === dayB) return 0;
    return dayA < dayB ? 1 : -1;
  }),
);

/** Month by month, because sorting all jobs would take longer than opening the rest of the window. */
const latestOf =
  (ofMonth: EventGroups<string>) =>
  (most: number, test: (event: CalendarEvent) => boolean = () => true): CalendarEvent[] => {
    const found: CalendarEvent[] = [];
    for (const month of [...ofMonth.all().keys()].sort().reverse()) {
      for (const event of latestFirst(ofMonth(month))) {
        if (found.length >= most) return found;
        if (test(event) && canViewEvent(event)) found.push(event);
      }
    }
    return found;
  };

/** The latest ones that pass the test and that the user may see. */
export const latestJobs = latestOf(eventsBy(monthOf));
export const latestJobsWithImages = latestOf(
  eventsBy((event) => (hasImages(event) ? monthOf(event) : undefined)),
);
