/** What every scheduler tick does for the rules. Without a slot to act on, it only reads the list and the clock. */
import { command } from '../../core/command';
import { hostBridge } from '../../core/host';
import { watchFirm } from '../../core/store';
import { cloud, refreshFromCloud } from '../../core/sync';
import { isClockWrong } from '../../core/sync/transfer/clock';
import { showNews, showToast } from '../../core/toast';
import { hasFinancePermission, requireFinance } from '../../core/user/rights';
import { formatDateYMD } from '../../core/values/dates';
import { pause } from '../../core/values/pause';
import { fetchStateOfKey, stateOfKey } from '../../mail/send-once';
import { canSendPdfMail } from '../mail/account';
import { isDueDialogBusy, isSnoozed, openPsmDueConfirmModal } from './confirmation';
import {
  dispatchScheduledStatementRule,
  markSentElsewhere,
  type ScheduledDispatchResult,
  skipWhenMailed,
  skipWhenZero,
} from './dispatch';
import { isSideInDoubt } from './recipient';
import { slotDone } from './rule';
import { changeRule, loadPsmAutoSchedules, refreshRules } from './store';
import { type DueStatementItem, findDueScheduledStatementItems, mailKeyOf } from './timetable';

const PAUSE_MS = 1200;
const NOT_READY_WAIT_MS = 15 * 60_000;

/** By mail key: when a mail that couldn't be made is tried again. The log knows nothing of those. */
const notReadyUntil = new Map<string, number>();
/** The failures among them that the user has been told of. */
const told = new Set<string>();
export function forgetNotReady(): void {
  notReadyUntil.clear();
  told.clear();
}

/**
 * Whether a mail that couldn't be made is news. The mail account is often set up on one PC only: the others give that one
 * time to send.
 */
function isNewFailure(key: string, status: 'not-here' | 'not-ready'): boolean {
  const isFirst = !notReadyUntil.has(key);
  notReadyUntil.set(key, Date.now() + NOT_READY_WAIT_MS);
  if (told.has(key) || (isFirst && status === 'not-here' && cloud.scoped)) return false;
  told.add(key);
  return true;
}

function routeOf({ rule, isMissed, triggerYmd }: DueStatementItem): 'send' | 'ask' | 'skip' {
  if (isSideInDoubt(rule)) return 'ask';
  if (rule.restoredAt && triggerYmd <= formatDateYMD(rule.restoredAt)) return 'ask';
  if (isMissed && rule.missedPolicy === 'skip') return 'skip';
  return rule.sendMode === 'auto' && (!isMissed || rule.missedPolicy === 'auto_catchup') ? 'send' : 'ask';
}

/** Whether a tick has anything to do for the slot, by what this device knows. */
function needsAction(item: DueStatementItem): boolean {
  const key = mailKeyOf(item);
  const route = routeOf(item);
  if (route === 'skip' || stateOfKey(key) === 'sent') return true;
  if (route === 'ask') return hasFinancePermission() && !isDueDialogBusy() && !isSnoozed(item);
  return stateOfKey(key) === 'due' && (notReadyUntil.get(key) ?? 0) <= Date.now();
}

/** What is due by a wrong clock alone, nobody gets by itself. */
const dueItems = (isManual: boolean) =>
  findDueScheduledStatementItems(loadPsmAutoSchedules()).filter(
    (item) => isManual || (!isClockWrong() && needsAction(item)),
  );

/** A PC that was off or asleep must neither run old rules nor mail an old ledger. */
const catchUpWithCloud = async () => (!cloud.scoped || (await refreshFromCloud())) && (await refreshRules());

function summaryOf(results: readonly ScheduledDispatchResult[]) {
  const count = (wanted: string) => results.filter(({ status }) => status === wanted).length;
  const errors = results.flatMap((result) => ('error' in result ? result.error : []));
  if (!count('sent') && !errors.length) return undefined;
  const message = [
    `🗓️ 예약 거래명세표 자동 발송: 성공 ${count('sent')}건`,
    count('skippedZero') && `0원 건너뜀 ${count('skippedZero')}건`,
    errors.length && `실패 ${errors.length}건`,
  ]
    .filter(Boolean)
    .join(', ');
  const reason = errors.length ? ` — ${errors[0]}` : '';
  return { message, text: message + reason, kind: errors.length ? 'warn' : 'success' } as const;
}

function announce(results: readonly ScheduledDispatchResult[], isManual: boolean): void {
  const summary = summaryOf(results);
  if (!summary) return;
  if (isManual) showToast(summary.text, summary.kind);
  // One for each rule, as the next success would hide a failure. What keeps all from sending is told once.
  else
    for (const result of results) {
      const { text = '', kind } = summaryOf([result]) ?? {};
      const party = 'party' in result ? ` — ${result.party}` : '';
      if (text) showNews(text + party, text + party, kind);
    }
  void hostBridge()?.notifyNative?.({ title: '🗓️ 거래명세표 예약 자동 발송 완료', body: summary.message });
}

/** A tick tells of a slot's failure once: when it gives up for that day, or first finds that no mail can be made. */
async function sendAutomatically(items: readonly DueStatementItem[], isManual: boolean): Promise<void> {
  const news: ScheduledDispatchResult[] = [];
  if (isManual && items.length)
    showToast(`⏳ 예약 거래명세표 ${items.length}건을 보내고 있습니다...`, 'info');
  for (const [index, queued] of items.entries()) {
    if (index > 0) await pause(PAUSE_MS);
    const key = mailKeyOf(queued);
    // A long queue takes minutes, in which a rule can be changed or deleted.
    const item = dueItems(isManual).find((each) => mailKeyOf(each) === key);
    if (!item) continue;
    const result = await dispatchScheduledStatementRule(item, isManual ? 'user' : 'schedule');
    const { status } = result;
    const isUnmade = status === 'not-here' || status === 'not-ready';
    const isNews = isUnmade ? isNewFailure(key, status) : status !== 'held' && status !== 'retrying';
    if (isManual || isNews) news.push(result);
  }
  announce(news, isManual);
}

async function check(isManual: boolean): Promise<void> {
  const tell = (message: string) => void (isManual && showToast(message, 'info'));
  if (!canSendPdfMail())
    return tell('💻 거래명세서 예약 자동 발송은 PC 설치 버전 앱이 켜져 있을 때 실행됩니다.');
  if (!isManual && !dueItems(false).length) return;
  const isHere = watchFirm();
  if (!(await catchUpWithCloud()))
    return tell('클라우드에 연결되지 않아 최신 예약을 확인할 수 없습니다. 연결되면 자동으로 점검합니다.');
  const items = dueItems(isManual);
  if (!items.length) return tell('✅ 현재 발송 대기 중인 예약 거래명세표가 없습니다.');

  const queues = { send: [] as DueStatementItem[], ask: [] as DueStatementItem[] };
  for (const item of items) {
    const route = routeOf(item);
    if ((await fetchStateOfKey(mailKeyOf(item))) === 'sent') await markSentElsewhere(item);
    else if (route === 'ask' && (skipWhenZero(item) || skipWhenMailed(item))) continue;
    else if (route !== 'skip') queues[route].push(item);
    else
      changeRule(item.rule.id, (rule) =>
        slotDone(rule, item.runSlotKey, `⏭️ 미발송(${item.triggerYmd}) 건너뜀`),
      );
  }
  await sendAutomatically(queues.send, isManual);
  if (!isHere()) return;
  if (!queues.ask.length) {
    if (!queues.send.length) tell('✅ 예약 점검 완료 — 추가 대기 건이 없습니다.');
    return;
  }
  const mayAsk = isManual
    ? requireFinance('', () => checkAndRunScheduledStatementEmails(true))
    : hasFinancePermission();
  if (mayAsk) openPsmDueConfirmModal(queues.ask);
}

let isRunning = false;

/** A manual check ignores snoozes and the wait after a failure, and says what it found. */
export const checkAndRunScheduledStatementEmails = command(
  'checkAndRunScheduledStatementEmails',
  async (isManualCheck: boolean = false): Promise<void> => {
    if (isRunning) {
      if (isManualCheck)
        showToast('⏳ 예약 발송을 이미 점검하고 있습니다. 끝나면 결과를 알려드립니다.', 'info');
      return;
    }
    isRunning = true;
    try {
      await check(isManualCheck);
    } finally {
      isRunning = false;
    }
  },
);
