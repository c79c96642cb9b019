/** Sends one rule's statement. The mail log's claim keeps two PCs from sending the same slot. */

import { formatDateYMD, instant, now, today } from '../../core/values/dates';
import { fetchStateOfKey, sendOnce } from '../../mail/send-once';
import { canSendPdfMail, isConfigured, loadBatchSmtpConfig } from '../mail/account';
import { hasAddress, malformedAddressIn } from '../mail/address';
import { isPaymentRequest } from '../mail/documents';
import { figuresOf, type StatementOrder, type StatementPeriod } from '../mail/figures';
import { composeStatementMail, sentAlready } from '../mail/statement-mail';
import { loadBatchEmailTemplate } from '../mail/template';
import { isSideInDoubt, recipientOf } from './recipient';
import { type RuleSettings, slotDone } from './rule';
import { changeRule, loadPsmAutoSchedules, refreshRules } from './store';
import { mailKeyOf, type RuleSlot } from './timetable';

export const orderOf = (rule: RuleSettings, period: StatementPeriod): StatementOrder => ({
  party: rule.vendorName,
  side: rule.ledgerMode,
  docType: rule.docType,
  period,
  unpaidOnly: rule.unpaidOnly || rule.periodMode === 'all_unpaid',
});

export function buildVendorStatementSnapshotForRule(rule: RuleSettings, period: StatementPeriod) {
  const order = orderOf(rule, period);
  const figures = figuresOf(order);
  const isRequest = isPaymentRequest(order.docType, order.side);
  const owesNothing = !(isRequest ? figures.requested : figures.unpaid);
  const asksOnlyDebtors = order.unpaidOnly || isRequest;
  return {
    ...figures,
    email: recipientOf(rule),
    isZero: owesNothing ? asksOnlyDebtors || !figures.count : !figures.count && !rule.includeCarryOnly,
  };
}

/** The rule's own wish for a party without deals or debts, which no person needs to be asked about. */
export function skipWhenZero({ rule, runSlotKey, periodInfo }: RuleSlot): boolean {
  if (
    !rule.skipIfZero ||
    isSideInDoubt(rule) ||
    !buildVendorStatementSnapshotForRule(rule, periodInfo).isZero
  )
    return false;
  const result = `⏭️ ${periodInfo.periodLabel} 거래/미수 0원 자동 건너뜀`;
  changeRule(rule.id, (stored) => ({ ...slotDone(stored, runSlotKey, result), lastSentAt: now() }));
  return true;
}

export const earlierMails = (rule: RuleSettings, period: StatementPeriod) =>
  sentAlready(orderOf(rule, period), recipientOf(rule), loadBatchEmailTemplate(rule.ledgerMode));

/**
 * The party has had this very paper, whoever sent it. Another one, or the same with other figures, is still to be sent. Who
 * is asked for money is reminded of it on each slot's day.
 */
export function wasMailed({ rule, triggerYmd, periodInfo }: RuleSlot): boolean {
  const { docType, side, unpaidOnly } = orderOf(rule, periodInfo);
  const isReminder = unpaidOnly || isPaymentRequest(docType, side);
  return earlierMails(rule, periodInfo).some(
    ({ status, sent_at }) =>
      status === 'sent' &&
      (!rule.repeatedAt || instant(sent_at) > instant(rule.repeatedAt)) &&
      (!isReminder || formatDateYMD(sent_at ?? 0) >= triggerYmd),
  );
}

export function skipWhenMailed(slot: RuleSlot): boolean {
  const result = `✅ ${slot.periodInfo.periodLabel} 명세서는 이미 보냄`;
  return wasMailed(slot) && changeRule(slot.rule.id, (stored) => slotDone(stored, slot.runSlotKey, result));
}

export type ScheduledDispatchResult =
  | { status: 'sent'; party: string; pdfSizeKB: number }
  /** `deduplicated`: the slot or its paper had been sent already. */
  | { status: 'deduplicated' | 'skippedZero' }
  /**
   * `not-here`: this PC can't send, another one may. `not-ready`: no mail could be made. `held`: the log allows no attempt
   * now. `retrying`: another one follows within minutes.
   */
  | { status: 'not-here' | 'not-ready' | 'held' | 'retrying' | 'failed'; error: string };

/**
 * `schedule` keeps to the log's delays and its limit of attempts, `user` doesn't. `extra` is a mail beside the
 * schedule: it goes out whatever the slot's state and the figures, and marks no slot.
 */
export type Sender = 'schedule' | 'user' | 'extra';

export const NO_ADDRESS = '거래처에 이메일 주소가 없어 발송을 기다립니다. 거래처 정보에 주소를 적어 주세요.';
const HELD =
  '다른 PC에서 발송 중이거나 클라우드에 연결되어 있지 않습니다. 잠시 후 발송 내역을 확인해 주세요.';

export async function markSentElsewhere({ rule: { id }, runSlotKey, periodInfo }: RuleSlot): Promise<void> {
  await refreshRules();
  if (loadPsmAutoSchedules().find((rule) => rule.id === id)?.lastSentPeriodKey === runSlotKey) return;
  changeRule(id, ({ lastResult }) => ({
    lastSentPeriodKey: runSlotKey,
    lastResult: lastResult || `✅ 다른 PC에서 ${periodInfo.periodLabel} 발송됨`,
  }));
}

function obstacleOnThisPc(): string | undefined {
  if (!canSendPdfMail()) return 'PC 설치 버전 앱에서만 자동 PDF 메일 발송이 가능합니다.';
  if (isConfigured(loadBatchSmtpConfig())) return undefined;
  return '발신 메일(SMTP) 계정이 설정되지 않았습니다. 거래명세표 메일 발송 창에서 계정을 먼저 저장해 주세요.';
}

function composeFor({ rule, periodInfo }: RuleSlot, to: string) {
  try {
    return composeStatementMail(
      orderOf(rule, periodInfo),
      to,
      loadBatchSmtpConfig(),
      loadBatchEmailTemplate(rule.ledgerMode),
    );
  } catch (error) {
    console.error('[statement mail]', error);
    return undefined;
  }
}

export async function dispatchScheduledStatementRule(
  slot: RuleSlot,
  sender: Sender,
): Promise<ScheduledDispatchResult> {
  const { rule, runSlotKey, periodInfo } = slot;
  const { periodLabel } = periodInfo;
  const isExtra = sender === 'extra';
  const notReady = (error: string) => ({ status: 'not-ready', error }) as const;
  const deduplicated = () => markSentElsewhere(slot).then(() => ({ status: 'deduplicated' }) as const);

  const obstacle = obstacleOnThisPc();
  if (obstacle) return { status: 'not-here', error: obstacle };
  const key = isExtra ? `STMT_AUTO_MANUAL_${rule.id}_${Date.now()}` : mailKeyOf(slot);
  if (!isExtra && (await fetchStateOfKey(key)) === 'sent') return deduplicated();

  const email = recipientOf(rule);
  if (!hasAddress(email)) {
    const bad = malformedAddressIn(email);
    return notReady(
      email
        ? `[${rule.vendorName}] 수신 이메일 주소가 올바르지 않습니다${bad ? `: ${bad}` : '.'}`
        : `[${rule.vendorName}] ${NO_ADDRESS}`,
    );
  }
  if (!isExtra && skipWhenZero(slot)) return { status: 'skippedZero' };
  if (!isExtra && skipWhenMailed(slot)) return { status: 'deduplicated' };
  const isUnderWay = earlierMails(rule, periodInfo).some(({ status }) => status === 'sending');
  if (isUnderWay) return { status: 'held', error: HELD };
  const mail = composeFor(slot, email);
  if (!mail) return notReady(`[${rule.vendorName}] PDF 문서 HTML 생성 실패`);

  const outcome = await sendOnce(mail.logEntry('statement_auto', key), mail.deliver, {
    byHand: sender !== 'schedule',
  });
  if (outcome.status === 'sent') {
    const pdfSizeKB = outcome.answer.pdfSizeKB ?? 0;
    const lastResult = `✅ ${today()} ${periodLabel} 발송완료 (${pdfSizeKB}KB)`;
    changeRule(rule.id, (stored) => ({
      ...(isExtra ? { lastResult } : slotDone(stored, runSlotKey, lastResult)),
      lastSentAt: now(),
    }));
    return { status: 'sent', party: rule.vendorName, pdfSizeKB };
  }
  if (outcome.status === 'refused') {
    changeRule(rule.id, () => ({ lastResult: `❌ 실패: ${outcome.error.slice(0, 50)}` }));
    const error = `[${rule.vendorName}] ${outcome.error}`;
    return { status: outcome.isFinal ? 'failed' : 'retrying', error };
  }
  return outcome.status === 'already-sent' ? deduplicated() : { status: 'held', error: HELD };
}
