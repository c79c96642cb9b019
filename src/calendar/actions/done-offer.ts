/** Whether a quote is billed once its work is done. Only somebody who may see money is asked. */
import {
  awaitsBill,
  billedOffer,
  isBillingOpen,
  unbilledOffer,
  wasBilledByTick,
} from '../../books/done-offers';
import { withLedgerData } from '../../books/rules/classify';
import { noteOnBilledOffer } from '../../books/rules/repeats';
import { canViewEvent, viewerKey } from '../../books/visibility';
import { eventsWhere } from '../../core/data/event-views';
import { commitRows, findRow } from '../../core/data/rows';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { hasFinancePermission, requireFinance } from '../../core/user/rights';
import { formatWon } from '../../core/values/money';
import { inBrackets } from '../../core/values/text';
import { askWhichWay } from '../../ui';
import { mayChangeMonths } from './month-question';

/** A quote is billed on the day of its event. */
const BILLED_TODAY = '이번 달에 끝낸 일이면 취소하고, 일정을 그날로 옮긴 뒤 청구해 주세요.';

/** Ticked off by somebody who may not see money, or where nobody was asked. */
export const getDoneOffers = eventsWhere(
  (event) => isBillingOpen(event) && hasFinancePermission() && canViewEvent(event),
  { key: viewerKey },
);

const asKept = (event: CalendarEvent) => withLedgerData(event, { doneOffer: 'kept' });

const mayBill = (event: CalendarEvent, rows: readonly CalendarEvent[]) =>
  mayChangeMonths([{ before: event, after: rows.find(({ id }) => id === event.id)! }], BILLED_TODAY);

/**
 * The rows to store when the work is ticked off or taken up again, where that raises a question about money: the event
 * first. `null` when the user doesn't go on, nothing when there is no question.
 */
export async function rowsOfTick(event: CalendarEvent): Promise<CalendarEvent[] | null | undefined> {
  if (!hasFinancePermission()) return undefined;
  const ticked = { ...event, is_done: !event.is_done };
  const price = formatWon(Number(event.amount));
  if (event.is_done) {
    if (!wasBilledByTick(event)) return undefined;
    const answer = await askWhichWay({
      title: '청구도 되돌릴까요?',
      text: `${inBrackets(event.title)} 견적 ${price}은 완료하면서 청구했습니다.`,
      choices: { stay: '청구 그대로', back: '견적으로 되돌리기' },
    });
    if (!answer) return null;
    if (answer === 'stay') return undefined;
    const rows = unbilledOffer(event);
    return (await mayBill(event, rows)) ? rows : null;
  }
  if (!awaitsBill(event)) return undefined;
  const answer = await askWhichWay({
    title: '견적 금액을 청구할까요?',
    text: `${inBrackets(event.title)} 일을 완료로 표시합니다.\n견적 ${price}은 청구해야 미수금에 들어갑니다.`,
    choices: { keep: '아직 견적으로 두기', bill: '청구하기' },
  });
  if (!answer) return null;
  if (answer === 'keep') return [asKept(ticked)];
  const rows = billedOffer(ticked);
  return (await mayBill(event, rows)) ? rows : null;
}

/** The answer to the question that a colleague's tick has left open. */
export async function settleDoneOffer(id: string, isBilled: boolean): Promise<void> {
  const event = findRow('cal_events', id);
  if (!event || !isBillingOpen(event) || !requireFinance('견적 청구')) return;
  const rows = isBilled ? billedOffer(event) : [asKept(event)];
  if (isBilled && !(await mayBill(event, rows))) return;
  if ((await commitRows({ cal_events: rows }, { audit: event.title })) === 'failed') return;
  const name = inBrackets(event.title);
  showToast(
    isBilled
      ? `✅ ${name}${noteOnBilledOffer(event, rows.find((row) => row.id === id)!)}`
      : `📋 ${name}은 견적으로 두었습니다. 청구하려면 정산 상태를 [미정산]으로 바꿔 주세요.`,
    'success',
  );
}
