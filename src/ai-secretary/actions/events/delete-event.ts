/** Deletes events, which always asks, and restores them. */

import { isRecurring } from '../../../books/recurrence';
import { isLedgerDocument } from '../../../books/rules/classify';
import { deleteEvent } from '../../../calendar/actions/delete-event';
import { textOfDeleting } from '../../../calendar/actions/month-question';
import { mayDelete } from '../../../calendar/actions/quick-actions';
import { eventsFallingOn } from '../../../calendar/date-index';
import { showToast } from '../../../core/toast';
import { closeButtons, say } from '../../conversation';
import { type IntentOf, intent } from '../../intent';
import { billsOffered } from '../../language/ledger/refusals';
import { isDay } from '../../language/values';
import { bold, button, buttons, card, paragraph, toned } from '../../parts';
import { isMoneyDocument, toldEvent } from '../../schedule';
import type { Message, MessageButton } from '../../types';
import { explainLedger } from '../ledger/hints';
import { askAll, askWhich, eventOfCard, waitForYes } from './event-cards';
import { findCalendarEventsForAiAction } from './find-events';
import { proposeEvent, standsAlready } from './new-event';
import { timeOf } from './times';

/**
 * Turns a request to delete into a card that asks, and moves nothing to the trash until that card
 * is answered. chooseDelete narrows the sentence down to events and ends in a list, a question or
 * a refusal; a single match goes straight to the confirming card. The cards' buttons carry ids and
 * no events, so each step looks its event up again and stops with a toast when it has gone in the
 * meantime. After a deletion the card offers the way back with the same ids.
 */
export function renderDeleteConfirm({ id }: { id: string }): string | undefined {
  const event = eventOfCard(id);
  if (!event) return undefined;
  const isEntry = isLedgerDocument(event);
  const { title } = toldEvent(event);
  const ofMonths = textOfDeleting(event);
  const { id: messageId } = say('cal', [
    paragraph([
      bold(
        isEntry ? '🗑️ 장부의 아래 거래를 삭제(휴지통 이동)할까요?' : '🗑️ 아래 일정을 삭제(휴지통 이동)할까요?',
      ),
    ]),
    card(
      ['• 날짜: ', bold(isEntry ? event.start_date : `${event.start_date} (${timeOf(event)})`)],
      ['• 제목: ', bold(title)],
      isRecurring(event) && [toned('danger', '🔁 반복 일정이라 모든 회차가 함께 삭제됩니다.')],
      ofMonths !== '' && [toned('danger', `📒 ${ofMonths}`)],
    ),
    buttons(
      button(isEntry ? '🗑️ 거래 삭제' : '🗑️ 일정 삭제', 'deleteEvent', { id }, 'danger'),
      button('취소', 'cancelCard', {}, 'ghost'),
    ),
  ]);
  // The message id exists only once the card has been said. The conversation waits for a single
  // card, so this one takes the place of any earlier card that a typed yes would have answered.
  waitForYes(messageId);
  return `일정 삭제 확인: ${title}`;
}

export function chooseDelete({ params }: IntentOf<'delete_event'>): string | undefined {
  // 하늘카페 취소됐어: the job that is still to come, and not what was sold or paid before.
  const isOnlyParty = !params.sum && params.vendorName && (params.keyword ?? '') === params.vendorName;
  // A party named with anything more lets the search reach events that aren't shown on the
  // calendar: 하늘카페 with the keyword 배너 does, 하늘카페 alone without a sum doesn't. This overrides the
  // flag for the search alone; the filters below still read params.isInBooks.
  const isInBooks = Boolean(params.vendorName) && !isOnlyParty && !params.isOnCalendar;
  const { events, isExact } = findCalendarEventsForAiAction({ ...params, isInBooks });
  const [job] = events;
  // The sentence may just as well be a new job, so that is what the card proposes. The job found
  // becomes its doubt only on an exact match; with undefined, proposeEvent looks for doubts of its
  // own.
  if (params.otherwise)
    return proposeEvent(
      params.otherwise,
      isExact && job && !isMoneyDocument(job)
        ? standsAlready(
            job,
            '그 일정을 지울까요, 아니면 새로 하실 일인가요?',
            button('🗑️ 그 일정 삭제', 'askDelete', { id: job.id }, 'danger'),
          )
        : undefined,
    );
  const jobs = events.filter((event) => !isMoneyDocument(event));
  // Finished jobs give way while one is still open: of two done and one planned, the planned one
  // is left. If all are done, they all stay.
  const planned = jobs.filter((event) => !event.is_done);
  const ofParty = planned[0] ? planned : jobs;
  // 하늘카페 입금 취소해줘: a payment that isn't there takes no job with it.
  const found = params.isInBooks
    ? events.filter(isMoneyDocument)
    : isOnlyParty && !params.isAll
      ? ofParty
      : events;
  const { vendorName = '' } = params;
  // The ledger is asked only when the calendar gave nothing, a party was named and the user didn't
  // already mean the books.
  const bills = found.length || !vendorName || params.isInBooks ? [] : billsOffered('', vendorName);
  if (bills[0]) {
    const reply = '🔍 달력에는 그런 일정이 없습니다. 장부의 거래이면 아래에서 열어 지우거나 고쳐 주세요.';
    return explainLedger(intent('explain_ledger', { vendorName, isPurchase: false, bills }, reply));
  }
  if (!found.length) {
    const { enteredOn = '' } = params;
    say(
      'think',
      enteredOn
        ? `🔍 ${enteredOn.slice(5)}에 입력하신 것이 없습니다. 거래처나 제목을 함께 말씀해 주세요!`
        : params.isInBooks
          ? '🔍 장부에서 그 거래를 찾지 못했습니다. 거래처 원장에서 확인해 주세요!'
          : '🔍 삭제할 일정을 찾지 못했습니다. 날짜와 일정 제목을 함께 말씀해 주세요!',
    );
    return '삭제할 일정 없음';
  }
  if (params.isAll) {
    // The ids are fixed in the button here, so a job entered after the question was put isn't
    // deleted with the listed ones.
    const ofMonths = textOfDeleting(...found);
    const question = `🗑️ 아래 일정 ${found.length}건을 모두 삭제(휴지통 이동)할까요?`;
    return askAll(
      found,
      ofMonths ? `${question}\n📒 ${ofMonths}` : question,
      button(`🗑️ ${found.length}건 모두 삭제`, 'deleteEvents', { ids: found.map(({ id }) => id) }, 'danger'),
    );
  }
  const { date, enteredOn } = params;
  const choose = (id: string): MessageButton => button('삭제 선택', 'askDelete', { id }, 'danger');
  if (enteredOn && found.length > 1) {
    askWhich(
      `🗑️ ${enteredOn.slice(5)}에 입력하신 ${found.length}건입니다. 취소할 것을 선택해 주세요.`,
      found,
      choose,
    );
    return '취소할 입력 선택 대기';
  }
  // With a day of 03-14 and a single match on 03-15 this is true, so even that one match is listed
  // with a choice instead of being confirmed directly. One match falling on the day is enough to
  // make it false.
  const isOtherDay =
    isDay(date) && !found.some(({ id }) => eventsFallingOn(date).some((event) => event.id === id));
  if (found.length === 1 && !isOtherDay) return renderDeleteConfirm({ id: found[0]!.id });
  const where = isOtherDay ? `${date.slice(5)}에는 없고, 다른 날에 ` : '';
  askWhich(
    `🗑️ ${where}일치하는 일정이 ${found.length}건 있습니다. 삭제할 일정을 선택해 주세요.`,
    found,
    choose,
  );
  return '삭제 대상 일정 선택 대기';
}

export async function deleteChosen({ id }: { id: string }, message: Message): Promise<void> {
  const event = eventOfCard(id);
  // A refused or failed deletion returns before the card is closed, so its buttons stay for
  // another try.
  if (!event || !mayDelete(event) || (await deleteEvent(id)) === 'failed') return;
  closeButtons(message.id, '🗑️ 삭제 완료', [button('↩️ 복구', 'restoreEvents', { ids: [id] }, 'ghost')]);
  showToast(`🗑️ ${toldEvent(event).title}: 휴지통으로 옮겼습니다.`, 'info');
}
