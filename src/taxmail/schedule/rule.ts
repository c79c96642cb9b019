/** A rule that mails a party's statement on a fixed day, and how an edit changes it. */

import type { LedgerSide } from '../../books/rules/types';
import { instant, now } from '../../core/values/dates';
import type { DocType } from '../mail/documents';

/** The recipient of a rule that mails to the address on the party's card, whatever it is by then. */
export const CARD = 'card';

/** What the user chooses, and what a new rule begins with. */
export const DEFAULT_SETTINGS = {
  vendorName: '',
  /** As the form showed it. */
  email: '',
  /** The address that was typed for this rule alone, or `CARD`. */
  recipient: CARD as string,
  ledgerMode: 'sales' as LedgerSide,
  /** False for the rules of versions whose form began with purchases, whoever the party was. */
  isSideMeant: true,
  docType: 'combined_ledger_statement' as DocType,
  scheduleType: 'monthly' as 'monthly' | 'once',
  /** "last", or a day's digits. */
  dayOfMonth: 'last',
  onceDate: '',
  sendTime: '09:00',
  periodMode: 'current_month' as 'current_month' | 'prev_month' | 'all_unpaid',
  sendMode: 'auto' as 'auto' | 'confirm',
  weekendRule: 'as_is' as 'as_is' | 'prev_weekday' | 'next_weekday',
  missedPolicy: 'catchup_prompt' as 'catchup_prompt' | 'auto_catchup' | 'skip',
  skipIfZero: true,
  includeCarryOnly: true,
  unpaidOnly: false,
};
export type RuleSettings = typeof DEFAULT_SETTINGS;

export interface StatementScheduleRule extends RuleSettings {
  id: string;
  /** Part of a slot's mail key: raising it lets the rule send that slot again. */
  rev: number;
  enabled: boolean;
  /** The last slot that was sent or skipped. */
  lastSentPeriodKey: string;
  lastSentAt: string;
  lastResult: string;
  /** When the schedule was last changed. Slots before that day are not caught up. */
  createdAt: string;
  updatedAt: string;
  /** When it came out of a backup: nobody knows whether another PC has sent what was due until then. */
  restoredAt?: string;
  /** When the user had it wait once more: what was mailed before then doesn't count. */
  repeatedAt?: string;
}

/** One client may get a statement on one day and a payment request on another. */
export const isSameMailing = (a: RuleSettings, b: RuleSettings) =>
  (['vendorName', 'ledgerMode', 'docType'] as const).every((field) => a[field] === b[field]);

const NO_HISTORY = { lastSentPeriodKey: '', lastSentAt: '', lastResult: '', createdAt: '', updatedAt: '' };

/**
 * Earlier versions wrote each rule's address into the party's card, and mailed to that. Where the party's rules name
 * different ones, they were typed for their rules.
 */
export function withRecipient(
  rule: Partial<StatementScheduleRule>,
  all: readonly Partial<StatementScheduleRule>[],
): Partial<StatementScheduleRule> {
  const { vendorName, email, recipient } = rule;
  const isTyped = all.some(
    (other) => other.vendorName === vendorName && other.email && other.email !== email,
  );
  return recipient || !email || !isTyped ? rule : { ...rule, recipient: email };
}

/** A stored rule with every field; the empty ones take their defaults. */
export function readRule(stored: Partial<StatementScheduleRule>): StatementScheduleRule {
  const given = Object.entries(stored).filter(([, value]) => value !== null && value !== '');
  return {
    ...DEFAULT_SETTINGS,
    ...NO_HISTORY,
    ...Object.fromEntries(given),
    id: String(stored.id),
    rev: Number(stored.rev) || 1,
    enabled: stored.enabled !== false,
    vendorName: String(stored.vendorName ?? '').trim(),
    ledgerMode: stored.ledgerMode === 'purchase' ? 'purchase' : 'sales',
    isSideMeant: stored.isSideMeant === true,
    dayOfMonth: String(stored.dayOfMonth ?? '') || 'last',
    // Nothing goes out unasked unless the rule says so.
    sendMode: stored.sendMode === 'auto' ? 'auto' : 'confirm',
  };
}

export const newRule = (settings: RuleSettings): StatementScheduleRule => ({
  id: `sch_${Date.now()}_${Math.random().toString(36).slice(2, 6).padEnd(4, '0')}`,
  rev: 1,
  enabled: true,
  ...settings,
  ...NO_HISTORY,
  createdAt: now(),
  updatedAt: now(),
});

const SCHEDULE_FIELDS = [
  'vendorName',
  'email',
  'sendTime',
  'dayOfMonth',
  'onceDate',
  'scheduleType',
  'periodMode',
  'docType',
  'weekendRule',
  'sendMode',
] as const;

/** The rule with a new schedule, which starts today with no slot handled. */
export const rescheduled = (rule: StatementScheduleRule, settings: RuleSettings): StatementScheduleRule => ({
  ...rule,
  ...settings,
  rev: rule.rev + 1,
  lastSentPeriodKey: '',
  lastResult: '',
  createdAt: now(),
  updatedAt: now(),
  restoredAt: '',
});

export function edited(rule: StatementScheduleRule, settings: RuleSettings): StatementScheduleRule {
  // The form shows today for a missing date; that must not make a sent rule send again.
  const before = { ...rule, onceDate: rule.onceDate || settings.onceDate };
  const changed = SCHEDULE_FIELDS.filter((field) => before[field] !== settings[field]);
  if (!changed.length) return { ...rule, ...settings, updatedAt: now() };
  const next = rescheduled(rule, settings);
  // A corrected address is to get what came back from the wrong one, also a few days later.
  return changed.every((field) => field === 'email') ? { ...next, createdAt: rule.createdAt } : next;
}

/** The fields of a rule whose slot was sent or skipped. */
export const slotDone = (rule: StatementScheduleRule, slot: string, lastResult: string) => ({
  lastSentPeriodKey: slot,
  lastResult,
  enabled: rule.enabled && rule.scheduleType !== 'once',
});

/** The rule as the backup has it. What it has sent here, and whether it sends at all, stays. */
function withSettingsOf(rule: StatementScheduleRule, copy: StatementScheduleRule): StatementScheduleRule {
  const fields = Object.keys(DEFAULT_SETTINGS) as (keyof RuleSettings)[];
  if (fields.every((field) => copy[field] === rule[field])) return rule;
  const settings = Object.fromEntries(fields.map((field) => [field, copy[field]]));
  return { ...rule, ...settings, updatedAt: copy.updatedAt, restoredAt: now() };
}

/**
 * The rules after a restore or a merge. A PC that was used in parallel goes on sending its own, so what only that one has
 * comes in switched off.
 */
export function restoredRules(
  copies: readonly StatementScheduleRule[],
  present: readonly StatementScheduleRule[],
  isMerge: boolean,
): StatementScheduleRule[] {
  const findIn = (rules: readonly StatementScheduleRule[], rule: StatementScheduleRule) =>
    rules.find(({ id }) => id === rule.id) ?? rules.find((other) => isSameMailing(other, rule));
  const kept = present.map((rule) => {
    const copy = findIn(copies, rule);
    const isWanted = copy && (!isMerge || instant(copy.updatedAt) > instant(rule.updatedAt));
    return isWanted ? withSettingsOf(rule, copy) : rule;
  });
  const missing = copies
    .filter((copy) => !findIn(present, copy))
    .map((copy) => ({
      ...copy,
      restoredAt: now(),
      ...(isMerge &&
        copy.enabled && {
          enabled: false,
          lastResult: '⏸️ 다른 PC의 예약이라 꺼 두었습니다. 이 PC에서 보내려면 켜 주세요',
        }),
    }));
  return [...kept, ...missing];
}

const changedFields = (from: StatementScheduleRule, to: StatementScheduleRule) =>
  Object.fromEntries(Object.entries(to).filter(([key, value]) => from[key as keyof typeof from] !== value));

/**
 * A three-way merge of two lists that both began as `base`. A rule that either side deleted stays deleted. Where
 * both changed the same field theirs holds, so that a slot which they have sent meanwhile stays marked.
 */
export function mergeRules(
  base: readonly StatementScheduleRule[],
  mine: readonly StatementScheduleRule[],
  theirs: readonly StatementScheduleRule[],
): StatementScheduleRule[] {
  const find = (rules: readonly StatementScheduleRule[], id: string) => rules.find((rule) => rule.id === id);
  const added = mine.filter(({ id }) => !find(base, id) && !find(theirs, id));
  const kept = theirs.flatMap((rule) => {
    const before = find(base, rule.id);
    if (!before) return rule;
    const own = find(mine, rule.id);
    return own ? { ...own, ...changedFields(before, rule) } : [];
  });
  return [...added, ...kept];
}
