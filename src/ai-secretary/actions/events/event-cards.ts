/** What the cards about events share: the yes that they wait for, and the lists to choose from. */

import { showDay, showMonthOf } from '../../../calendar/views';
import { findRow } from '../../../core/data/rows';
import { showToast } from '../../../core/toast';
import type { CalendarEvent } from '../../../core/types';
import { isPhoneLayout } from '../../../ui';
import { closeButtons, conversation, say } from '../../conversation';
import { bold, button, buttons, list, paragraph } from '../../parts';
import { toldEvent } from '../../schedule';
import type { CardRow, Message, MessageButton } from '../../types';

/** Shows the day of a job that was entered or moved. */
export function jumpToDate(date: string): void {
  // A phone shows no list of the selected day: the next job would be entered there unseen.
  if (isPhoneLayout()) showMonthOf(date);
  else showDay(date);
}

/** The card no longer answers to a typed yes. An older one never did. */
export function stopWaiting(messageId: string): void {
  if (conversation.get().waiting?.messageId === messageId) conversation.patch({ waiting: null });
}

export const waitForYes = (messageId: string) =>
  conversation.patch({ waiting: { type: 'change', messageId } });

export const cancelCard = (_args: object, { id }: Message): void => closeButtons(id, '취소되었습니다.');

/** A card's event may be gone by the time its button is pressed: another device has deleted it. */
export function eventOfCard(id: string): CalendarEvent | undefined {
  const event = findRow('cal_events', id);
  if (event && !event.is_deleted) return event;
  showToast('그사이 삭제된 일정입니다.', 'warn');
  return undefined;
}

const rowOf = (event: CalendarEvent): CardRow => ({
  text: [bold(event.start_date), ` ${toldEvent(event).title}`],
});

/** One row for each event that may be meant. */
export function askWhich(
  heading: string,
  events: readonly CalendarEvent[],
  choose: (id: string) => MessageButton,
): void {
  say('cal', [
    paragraph([bold(heading)]),
    list(events.map((event) => ({ ...rowOf(event), buttons: [choose(event.id)] }))),
  ]);
}

/** One event, or all of a day: listed first, then changed by one press or a yes. */
export function askAll(events: readonly CalendarEvent[], question: string, agree: MessageButton): string {
  const { id } = say('cal', [
    paragraph([bold(question)]),
    list(events.map(rowOf)),
    buttons(agree, button('취소', 'cancelCard', {}, 'ghost')),
  ]);
  waitForYes(id);
  return question;
}
