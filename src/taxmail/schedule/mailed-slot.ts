/** A party that got its statement with the batch isn't sent the same one by a rule. */

import { formatDateYMD, today } from '../../core/values/dates';
import { getMailLog } from '../../mail/log';
import { statementFileNames } from '../mail/documents';
import { CARD, type StatementScheduleRule, slotDone } from './rule';
import { loadPsmAutoSchedules, savePsmAutoSchedules } from './store';
import { openSlotsUntil, type RuleSlot } from './timetable';

function wasMailed({ rule, periodInfo, triggerYmd }: RuleSlot): boolean {
  const names = statementFileNames(rule.vendorName, rule.ledgerMode, periodInfo.periodLabel);
  return getMailLog().some(
    ({ mail_type, status, recipient_name, recipient_email, sent_at, body_html = '' }) =>
      mail_type === 'statement_batch' &&
      status === 'sent' &&
      recipient_name === rule.vendorName &&
      (rule.recipient === CARD || recipient_email === rule.recipient) &&
      formatDateYMD(sent_at ?? 0) >= triggerYmd &&
      names.some((name) => body_html.replaceAll('&amp;', '&').includes(name)),
  );
}

/** The rule, with the slot marked as done that the batch has made superfluous. */
export function withoutMailedSlot(rule: StatementScheduleRule): StatementScheduleRule {
  const slot = openSlotsUntil(rule, today()).find(wasMailed);
  if (!slot) return rule;
  const result = `✅ ${slot.periodInfo.periodLabel} 일괄 발송으로 이미 보냄`;
  return { ...rule, ...slotDone(rule, slot.runSlotKey, result) };
}

export function skipMailedSlots(): void {
  const rules = loadPsmAutoSchedules();
  const next = rules.map(withoutMailedSlot);
  if (next.some((rule, index) => rule !== rules[index])) savePsmAutoSchedules(next);
}
