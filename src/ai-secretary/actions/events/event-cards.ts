/** What the cards about events share: the yes that they wait for, and the lists to choose from. */

import { showDay, showMonthOf } from '../../../calendar/views';
import { findRow } from '../../../core/data/rows';
import { showToast } from '../../../core/toast';
import type { CalendarEvent } from '../../../core/types';
import { isPhoneLayout } from '../../../ui';
import { closeButtons, conversation, say } from '../../conversation';
import { bold, buttons, paragraph } from '../../parts';
import { toldEvent } from '../../schedule';
import type { Message, MessageButton } from '../../types';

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

/** One row for each event that may be meant. */
export function askWhich(
  heading: string,
  events: readonly CalendarEvent[],
  button: (id: string) => MessageButton,
): void {
  say('cal', [
    paragraph([bold(heading)]),
    {
      kind: 'card',
      isList: true,
      rows: events.map(toldEvent).map(({ id, start_date, title }) => ({
        text: [bold(start_date), ` ${title}`],
        buttons: [button(id)],
      })),
    },
  ]);
}

/** One event, or all of a day: listed first, then changed by one press or a yes. */
export function askAll(events: readonly CalendarEvent[], question: string, button: MessageButton): string {
  const { id } = say('cal', [
    paragraph([bold(question)]),
    {
      kind: 'card',
      isList: true,
      rows: events.map(toldEvent).map(({ start_date, title }) => ({ text: [bold(start_date), ` ${title}`] })),
    },
    buttons(button, { label: '취소', look: 'ghost', action: 'cancelCard', args: {} }),
  ]);
  waitForYes(id);
  return question;
}
