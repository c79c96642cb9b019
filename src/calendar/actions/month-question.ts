/**
 * What was billed, paid or spent in a month that is over may be reported already. Whatever would change such a month says
 * which sums, and asks first.
 */

import { isRecurring, lastDayOfWork } from '../../books/recurrence';
import { isGiroBillEvent } from '../../books/rules/classify';
import {
  type BookedKind,
  changesOfMonths,
  type EventChange,
  type MonthChange,
} from '../../books/rules/ledger/booked-months';
import { continuedOn } from '../../books/rules/unfinished';
import { findRow } from '../../core/data/rows';
import { refuse } from '../../core/refuse';
import type { CalendarEvent } from '../../core/types';
import { hasFinancePermission } from '../../core/user/rights';
import { monthOf, today } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { askWhichWay, confirmAction } from '../../ui';

const NAMES: Record<BookedKind, string> = {
  sale: '매출',
  cost: '매입·비용',
  received: '수금',
  paid: '지급',
  closed: '상계·대손',
};

const nameOfMonth = (month: string) => {
  const name = `${Number(month.slice(5))}월`;
  return month.slice(0, 4) === today().slice(0, 4) ? name : `${month.slice(0, 4)}년 ${name}`;
};

const sumOfMonth = ({ month, kind, sum }: MonthChange) =>
  `${nameOfMonth(month)} ${NAMES[kind]} ${formatWon(Math.abs(sum))}`;
const lineOf = (change: MonthChange) => `• ${sumOfMonth(change)} ${change.sum < 0 ? '줄어듦' : '늘어남'}`;

/** "11월 매출 330,000원 줄어듦", a line for each sum. From whom money is hidden, the sums are hidden too. */
const textOf = (changes: readonly MonthChange[]): string =>
  hasFinancePermission() ? changes.map(lineOf).join('\n') : '지난 달 장부에 적힌 금액이 바뀝니다.';

/** What deleting the events takes from months that are over; empty when nothing. */
export function textOfDeleting(...events: readonly CalendarEvent[]): string {
  const changes = changesOfMonths(events.map((before) => ({ before })));
  return changes.length ? `지난 달 장부가 바뀝니다.\n${textOf(changes)}` : '';
}

/** What follows the word of success when something new was written down on a day of a month that is over. */
export function noteOnFormerMonth(event: CalendarEvent): string {
  // As it was saved: what was paid of it has its days since.
  const after = findRow('cal_events', event.id) ?? event;
  const changes = changesOfMonths([{ before: undefined, after }]);
  return changes.length && hasFinancePermission()
    ? ` 지난 달 장부에 적었습니다: ${changes.map(sumOfMonth).join(', ')}.`
    : '';
}

/** The calendar shows the job or the rent in each month, and the books hold it once. */
export function noteOnRepeats(event: CalendarEvent): string {
  const sale = Number(event.amount) || 0;
  const sum = sale || Number(event.expense_amount) || 0;
  if (!isRecurring(event) || isGiroBillEvent(event) || sum <= 0 || !hasFinancePermission()) return '';
  return `🔁 ${formatWon(sum)}은 첫 회(${event.start_date})에 한 번만 장부에 기입됩니다. 다음 회의 ${sale ? '매출' : '지출'}은 그때마다 따로 등록해 주세요.`;
}

const leavesMonth = ({ before, after }: EventChange) =>
  before !== undefined && after !== undefined && monthOf(before.start_date) !== monthOf(after.start_date);

/** Nobody moves money that he may not see. */
const refuseMove = async () =>
  refuse(
    '장부에 금액이 적힌 일정이라 대표/관리자만 다른 달로 옮길 수 있습니다. 일만 계속하는 것이면 시작일은 그대로 두고 종료일을 늘려 주세요.',
  );

/** Nothing when the change leaves the months alone that are over. `advice` says how else it could be done. */
export function monthQuestion(
  changes: readonly EventChange[],
  advice = '',
): (() => Promise<boolean>) | undefined {
  const found = changesOfMonths(changes);
  if (!found.length) return undefined;
  if (!hasFinancePermission() && changes.some(leavesMonth)) return refuseMove;
  const isOver = found.some(({ month }) => month < monthOf(today()));
  return () =>
    confirmAction({
      title: isOver ? '지난 달 장부가 바뀝니다' : '금액이 다른 달로 넘어갑니다',
      text: [textOf(found), advice].filter(Boolean).join('\n\n'),
      confirmLabel: '그래도 바꾸기',
    });
}

/** Whether the user goes on, where there is something to ask. */
export const mayChangeMonths = async (changes: readonly EventChange[], advice = ''): Promise<boolean> =>
  (await monthQuestion(changes, advice)?.()) ?? true;

/** For the ledger's own form, whose user corrects what stands in the books: asks only when the day's month changes. */
export const otherMonthQuestion = (before: CalendarEvent | undefined, after: CalendarEvent) =>
  leavesMonth({ before, after }) ? monthQuestion([{ before, after }]) : undefined;

interface Move {
  event: CalendarEvent;
  change: Partial<CalendarEvent>;
}

const asChange = ({ event, change }: Move): EventChange => ({
  before: event,
  after: { ...event, ...change },
});
const lastDayAfter = ({ event, change }: Move) => lastDayOfWork({ ...event, ...change });

/** What is to take place later can do so without leaving the day on which it was billed. */
const mayExtend = (move: Move) => !isRecurring(move.event) && lastDayAfter(move) > lastDayOfWork(move.event);

function extended({ event, change }: Move): Partial<CalendarEvent> {
  const { start_date = event.start_date, end_date, excluded_dates, ...others } = change;
  return { ...others, ...continuedOn(event, start_date, lastDayAfter({ event, change })) };
}

/**
 * Changes that give events other days, as they are to be made: with the money, or with the days in between, so that it
 * stays where it was. Nothing when the user doesn't go on.
 */
export async function withMoneyInPlace<M extends Move>(
  moves: readonly M[],
): Promise<readonly M[] | undefined> {
  const withMoney = new Set(moves.filter((move) => changesOfMonths([asChange(move)]).length));
  if (!withMoney.size) return moves;
  const changes = Array.from(withMoney, asChange);
  if (![...withMoney].every(mayExtend)) return (await monthQuestion(changes)?.()) ? moves : undefined;
  const isFinancePermitted = hasFinancePermission();
  const answer = await askWhichWay({
    title: '금액이 다른 달로 넘어갑니다',
    text: isFinancePermitted
      ? `날짜를 옮기면 장부도 바뀝니다.\n${textOf(changesOfMonths(changes))}\n\n일만 그날 이어서 하면 [일만 옮기기]를 눌러 주세요. 금액은 원래 날짜에 그대로 있습니다.`
      : '장부에 금액이 적힌 일정입니다. 일만 옮기면 금액은 원래 날짜에 그대로 있습니다.',
    choices: { ...(isFinancePermitted && { move: '금액도 옮기기' }), extend: '일만 옮기기' },
  });
  if (!answer) return undefined;
  return answer === 'move'
    ? moves
    : moves.map((move) => (withMoney.has(move) ? { ...move, change: extended(move) } : move));
}
