/** Due slots that wait for a person: sent, put off for an hour, or skipped. */

import { rowsChanged } from '../../core/app-events';
import { watchFirm } from '../../core/store';
import { showToast } from '../../core/toast';
import { parseJson } from '../../core/values/json';
import { pause } from '../../core/values/pause';
import { mayHaveArrived } from '../../mail/claim';
import { mailOfKey } from '../../mail/log';
import { closeModal, isModalOpen, observable, showModal } from '../../ui';
import { PAUSE_BETWEEN_MAILS_MS } from '../mail/statement-mail';
import { buildVendorStatementSnapshotForRule, dispatchScheduledStatementRule, wasMailed } from './dispatch';
import { slotDone } from './rule';
import { loadPsmAutoSchedules, rulesChanged, savePsmAutoSchedules } from './store';
import { type DueStatementItem, mailKeyOf, type RuleSlot } from './timetable';

export const DUE_MODAL = 'psm-due-confirm-modal';
/**
 * Kept in `sessionStorage`, so a snooze is known to this window alone and ends with its session.
 */
const SNOOZE_KEY = 'psm_auto_stmt_snooze_v1';
const SNOOZE_MS = 3_600_000;

/**
 * A due slot with what the dialog shows of it. `id` is the rule's id, by which rows are ticked,
 * refreshed and skipped, so the dialog relies on one row for each rule.
 */
export interface DueRow extends DueStatementItem {
  id: string;
  snapshot: ReturnType<typeof buildVendorStatementSnapshotForRule>;
  /** An attempt of it has ended without an answer. */
  mayHaveArrived: boolean;
}

/** `progress` is empty unless the ticked rows are being sent. */
export const dueDialog = observable({
  rows: [] as readonly DueRow[],
  ticked: new Set() as ReadonlySet<string>,
  progress: '',
});

/**
 * The slot is part of the key, so putting off one send doesn't hold back the rule's next one.
 */
const snoozeKeyOf = ({ rule, runSlotKey }: RuleSlot) => `${rule.id}_${runSlotKey}`;

const readSnoozes = () => parseJson<Record<string, number>>(sessionStorage.getItem(SNOOZE_KEY)) ?? {};

/**
 * A slot that was never put off counts as 0, and an entry whose time is past has no effect, so old
 * entries needn't be removed.
 */
export const isSnoozed = (slot: RuleSlot) => (readSnoozes()[snoozeKeyOf(slot)] ?? 0) > Date.now();

/** Its sends go on when it is closed, and no second dialog offers their rows meanwhile. */
export const isDueDialogBusy = () => isModalOpen(DUE_MODAL) || dueDialog.get().progress !== '';

const rowOf = (item: DueStatementItem): DueRow => ({
  ...item,
  id: item.rule.id,
  snapshot: buildVendorStatementSnapshotForRule(item.rule, item.periodInfo),
  mayHaveArrived: mayHaveArrived(mailOfKey(mailKeyOf(item))),
});

/** It may stand open for hours, and sends to the addresses and by the rules that it shows. */
function refreshDueRows(): void {
  const { rows: shown, progress } = dueDialog.get();
  // During a run the rows stay as they are, and closing the dialog is left to `sendDueRows`.
  if (!isModalOpen(DUE_MODAL) || progress) return;
  const rules = loadPsmAutoSchedules().filter(({ enabled }) => enabled);
  // A row goes when its rule is deleted or disabled, its slot is done or its paper has been
  // mailed. The others are built anew from the present rule, but keep their slot and period.
  const rows = shown.flatMap((row) => {
    const rule = rules.find(({ id }) => id === row.id);
    const isDue = rule && rule.lastSentPeriodKey !== row.runSlotKey && !wasMailed({ ...row, rule });
    return isDue ? rowOf({ ...row, rule }) : [];
  });
  // The ticks aren't touched. One that belongs to a vanished row does no harm, as `sendDueRows`
  // goes through the rows and only looks them up among the ticks.
  dueDialog.patch({ rows });
  if (!rows.length) closeModal(DUE_MODAL);
}
rulesChanged.on(refreshDueRows);
rowsChanged.on(refreshDueRows);

export function openPsmDueConfirmModal(items: readonly DueStatementItem[]): void {
  if (!items.length || isDueDialogBusy()) return;
  const rows = items.map(rowOf);
  // Rows with nothing to bill, or whose mail may have arrived already, start without a tick: a
  // person has to choose them. Of three rows with one at zero, two are ticked.
  const isUnticked = (row: DueRow) => row.snapshot.isZero || row.mayHaveArrived;
  dueDialog.patch({ rows, ticked: new Set(rows.flatMap((row) => (isUnticked(row) ? [] : row.id))) });
  showModal(DUE_MODAL);
}

/**
 * Puts off all rows, ticked or not. New times are spread over the old ones, so a second snooze
 * replaces the first: one at 14:00 and another at 14:30 keep the slot quiet until 15:30.
 */
export function snoozeDueRows(): void {
  closeModal(DUE_MODAL);
  const entries = dueDialog.get().rows.map((row) => [snoozeKeyOf(row), Date.now() + SNOOZE_MS]);
  sessionStorage.setItem(SNOOZE_KEY, JSON.stringify({ ...readSnoozes(), ...Object.fromEntries(entries) }));
}

/** Every row, ticked or not. */
export function skipDueRows(): void {
  const rows = new Map(dueDialog.get().rows.map((row) => [row.id, row]));
  // The rules are loaded afresh and saved once for all rows. Only the fields from `slotDone` are
  // laid over them, so other changes made since the dialog opened are kept.
  savePsmAutoSchedules(
    loadPsmAutoSchedules().map((rule) => {
      const row = rows.get(rule.id);
      if (!row) return rule;
      return { ...rule, ...slotDone(rule, row.runSlotKey, `⏭️ ${row.periodInfo.periodLabel} 사용자 건너뜀`) };
    }),
  );
  showToast('⏭️ 이번 회차 예약 발송을 건너뛰었습니다.', 'info');
  closeModal(DUE_MODAL);
}

/**
 * Sends the ticked rows one after the other, with rows and ticks as they were at the click. A
 * failed row is noted and doesn't stop the rest.
 */
export async function sendDueRows(): Promise<void> {
  const { rows, ticked } = dueDialog.get();
  const isHere = watchFirm();
  const chosen = rows.filter(({ id }) => ticked.has(id));
  if (!chosen.length) return showToast('발송할 거래처를 1곳 이상 체크해 주세요.', 'warn');
  const errors: string[] = [];
  let sent = 0;
  let skipped = 0;
  let known = 0;
  try {
    for (const [index, row] of chosen.entries()) {
      if (index > 0) await pause(PAUSE_BETWEEN_MAILS_MS);
      // Looked at after each pause, in which the user can switch to another firm. The remaining
      // rows belong to the former one.
      if (!isHere()) break;
      dueDialog.patch({
        progress: `⏳ (${index + 1}/${chosen.length}) [${row.rule.vendorName}] PDF 생성 및 발송 중...`,
      });
      const result = await dispatchScheduledStatementRule(row, 'user');
      // Results that carry an error count as failures, even those that are held or tried again
      // later. What is left for `known` is `deduplicated`. Two sent, one at zero and one held read
      // as 2 sent, 1 skipped and 1 failed.
      if ('error' in result) errors.push(result.error);
      else if (result.status === 'skippedZero') skipped++;
      else if (result.status === 'sent') sent++;
      else known++;
    }
  } finally {
    // Must also happen after an exception: with text left in `progress`, `isDueDialogBusy` would
    // stay true and no further dialog could open.
    dueDialog.patch({ progress: '' });
  }
  closeModal(DUE_MODAL);
  const done = [
    `🗓️ 예약 거래명세표 발송 완료 — 성공 ${sent}건`,
    skipped && `0원 건너뜀 ${skipped}건`,
    known && `이미 보냄 ${known}건`,
    errors.length && `실패 ${errors.length}건`,
  ]
    .filter(Boolean)
    .join(' / ');
  showToast(done, errors.length ? 'warn' : 'success');
  if (errors[0]) showToast(errors[0], 'warn');
}
