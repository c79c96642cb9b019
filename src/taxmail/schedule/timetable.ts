/**
 * When a rule sends, and about which period. A slot is one occurrence: the nominal month of a monthly rule, whose
 * send date a weekend can move into another month, or the date of a once rule.
 */
import {
  addDays,
  addMonths,
  daysBetween,
  formatDateYMD,
  formatTimeHM,
  lastDayOf,
  monthOf,
  parseDay,
} from '../../core/values/dates';
import { clamp } from '../../core/values/numbers';
import { ALL_MONTHS, periodOf, type StatementPeriod } from '../mail/figures';

import type { RuleSettings, StatementScheduleRule } from './rule';

const CATCH_UP_DAYS = 7;
const FALLBACK_DAY = 25;
const WEEKEND_STEPS = { as_is: 0, prev_weekday: -1, next_weekday: 1 };

export const isDay = (text: string) => /^\d{4}-\d{2}-\d{2}$/.test(text);

function computeEffectiveSendDateForMonth(rule: RuleSettings, ym: string): string {
  const lastDay = Number(lastDayOf(ym).slice(8));
  const day = rule.dayOfMonth === 'last' ? lastDay : Number.parseInt(rule.dayOfMonth, 10) || FALLBACK_DAY;
  const step = WEEKEND_STEPS[rule.weekendRule];
  let date = addDays(`${ym}-01`, clamp(day, 1, lastDay) - 1);
  while (step && [0, 6].includes(parseDay(date).getDay())) date = addDays(date, step);
  return date;
}

/** By the slot's nominal month, whenever it is sent. */
export const computeStatementTargetPeriod = ({ periodMode }: RuleSettings, ym: string): StatementPeriod =>
  periodMode === 'all_unpaid'
    ? { ...periodOf(ALL_MONTHS), periodLabel: '전체 미수기간' }
    : periodOf(periodMode === 'prev_month' ? addMonths(ym, -1) : ym);

export interface RuleSlot {
  rule: StatementScheduleRule;
  runSlotKey: string;
  /** The send date. */
  triggerYmd: string;
  periodInfo: StatementPeriod;
}

export interface DueStatementItem extends RuleSlot {
  isMissed: boolean;
}

/** A once rule's slot, or a monthly rule's slots of the months at these distances from the day's. */
function slotsAround(rule: StatementScheduleRule, day: string, distances: number[]): RuleSlot[] {
  const slot = (runSlotKey: string, triggerYmd: string) => ({
    rule,
    runSlotKey,
    triggerYmd,
    periodInfo: computeStatementTargetPeriod(rule, monthOf(runSlotKey)),
  });
  if (rule.scheduleType === 'once') return isDay(rule.onceDate) ? [slot(rule.onceDate, rule.onceDate)] : [];
  const months = distances.map((distance) => addMonths(monthOf(day), distance));
  return months.map((ym) => slot(ym, computeEffectiveSendDateForMonth(rule, ym)));
}

const isOpen = ({ rule, runSlotKey }: RuleSlot) => runSlotKey !== rule.lastSentPeriodKey;

/** The next send. A once rule has its date, also when that has passed; one without a date has none. */
export function computeNextScheduleSummary(
  rule: StatementScheduleRule,
  at = new Date(),
): RuleSlot | undefined {
  const day = formatDateYMD(at);
  const slots = slotsAround(rule, day, [0, 1, 2]);
  if (rule.scheduleType === 'once') return slots[0];
  const moment = `${day} ${formatTimeHM(at)}`;
  return slots.find((slot) => isOpen(slot) && `${slot.triggerYmd} ${rule.sendTime}` >= moment) ?? slots[1];
}

function dueSlotOf(rule: StatementScheduleRule, at: Date): DueStatementItem | undefined {
  const day = formatDateYMD(at);
  const origin = rule.createdAt || rule.updatedAt;
  // Whoever makes a monthly rule in the afternoon of its day expects no mail to go out at once.
  const isMadeTooLate =
    rule.scheduleType === 'monthly' &&
    Boolean(origin) &&
    formatDateYMD(origin) === day &&
    formatTimeHM(new Date(origin)) > rule.sendTime;
  for (const slot of slotsAround(rule, day, [-1, 0, 1]).filter(isOpen)) {
    const daysLate = daysBetween(slot.triggerYmd, day);
    const isMissed =
      daysLate > 0 && daysLate <= CATCH_UP_DAYS && (!origin || slot.triggerYmd >= formatDateYMD(origin));
    if (isMissed) return { ...slot, isMissed };
    if (daysLate === 0 && formatTimeHM(at) >= rule.sendTime) return { ...slot, isMissed: isMadeTooLate };
  }
  return undefined;
}

/** At most one slot of each rule. */
export const findDueScheduledStatementItems = (rules: readonly StatementScheduleRule[], at = new Date()) =>
  rules.flatMap((rule) => (rule.enabled && dueSlotOf(rule, at)) || []);

export const mailKeyOf = ({ rule, runSlotKey }: RuleSlot) =>
  `STMT_AUTO_${rule.id}_R${rule.rev}_${runSlotKey}`;
