/*
 * Reads a day and time out of the title while it is typed, and offers to put them into the draft
 * with one click. Nothing changes in the form until the user accepts.
 */
import { WEEKDAYS } from '../../books/recurrence';
import { type Appointment, takeAppointment } from '../../books/titles/appointment';
import { LEADING_TAGS } from '../../books/titles/smart-title';
import { parseDay, spokenDay } from '../../core/values/dates';
import { Button, Icon, Notice, useObservable } from '../../ui';
import { eventDraft } from '../event-modal/draft';
import { SCHEDULE, scheduleOf } from '../event-modal/form';
import { openedForm } from '../event-modal/open';

/**
 * The set merges equal days, so a one-day appointment names its day once; a title with only a time
 * shows just that.
 */
function inWords({ day, time }: Appointment): string {
  const wordsOf = (date: string) => `${spokenDay(date)}(${WEEKDAYS[parseDay(date).getDay()]})`;
  const days = day && [...new Set([day.from, day.to])].map(wordsOf).join('~');
  return [days, time?.from].filter(Boolean).join(' ');
}

/** Offers the day and time that a new job's title names, as long as nobody has chosen any in the form. */
export function AppointmentHint() {
  const form = useObservable(eventDraft);
  const { id, title } = form;
  // The leading tag is cut off before the title is read, and put back in front of what remains
  // when the offer is accepted.
  const tag = LEADING_TAGS.exec(title)?.[0] ?? '';
  const read = takeAppointment(title.slice(tag.length));
  const when = scheduleOf(read, form);
  const isChosen = SCHEDULE.some((key) => eventDraft.originOf(key) === 'user');
  const isSame = SCHEDULE.every((key) => when[key] === form[key]);
  // Stays silent for a stored event, a schedule set by hand, one that matches already, and a title
  // unchanged since the form opened.
  if (id || isChosen || isSame || title === openedForm.get().title) return null;
  return (
    <Notice id="evt-title-when">
      <span>
        <Icon emoji="⏰" /> 제목에 적은 일시: {inWords(read)}
      </span>
      <Button size="sm" onClick={() => eventDraft.set({ ...when, title: tag + read.title })}>
        이 일시로 잡기
      </Button>
    </Notice>
  );
}
