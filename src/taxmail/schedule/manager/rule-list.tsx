/*
 * Lists the saved rules and carries out what a row offers: switch, repeat, preview, send, edit and
 * delete. The rows come from `useRules`; changes go to the store by the rule's id, so they apply
 * to the rule as stored and not to the copy a row was drawn with. Editing hands the rule to the
 * form, while sending goes through the dispatcher and asks first.
 */
import { useState } from 'preact/hooks';
import { showToast } from '../../../core/toast';
import { now, thisMonth, today } from '../../../core/values/dates';
import {
  Badge,
  Checkbox,
  confirmAction,
  confirmPresent,
  cx,
  EmptyState,
  Icon,
  Section,
  SmallButton,
  showAlert,
} from '../../../ui';
import { docLabelOf, tellPaper } from '../../mail/documents';
import { previewStatement } from '../../mail/statement-mail';
import { sendMoment, useRules } from '../banner';
import { dispatchScheduledStatementRule, earlierMails, NO_ADDRESS, orderOf } from '../dispatch';
import { recipientOf } from '../recipient';
import type { StatementScheduleRule as Rule } from '../rule';
import { SideQuestion } from '../side-question';
import { changeRule, loadPsmAutoSchedules, savePsmAutoSchedules } from '../store';
import { computeNextScheduleSummary, computeStatementTargetPeriod } from '../timetable';
import { editRule } from './form';

/**
 * The keys are the values of `periodMode`, and below those of `weekendRule`. A new mode needs its
 * text here, or the row would show none.
 */
const PERIODS = { current_month: '당월분', prev_month: '전월 마감분', all_unpaid: '전체 미수내역' };
const WEEKENDS = { as_is: '주말포함', prev_weekday: '직전평일', next_weekday: '다음평일' };

/**
 * Preview and immediate sending both take the period as seen from the current month, whatever the
 * rule's next date is.
 */
const periodNow = (rule: Rule) => computeStatementTargetPeriod(rule, thisMonth());

/**
 * Gives for instance `매월 10일 (직전평일) 09:00`, followed by the next date if there is one. A rule for
 * a single date shows no weekend setting.
 */
function scheduleText(rule: Rule): string {
  const day = rule.dayOfMonth === 'last' ? '말일' : `${rule.dayOfMonth}일`;
  const schedule =
    rule.scheduleType === 'once'
      ? `1회 (${rule.onceDate || '-'} ${rule.sendTime})`
      : `매월 ${day} (${WEEKENDS[rule.weekendRule]}) ${rule.sendTime}`;
  // A paused rule has no next date to show, so none is computed.
  const next = rule.enabled && computeNextScheduleSummary(rule);
  return next ? `${schedule} · 다음: ${sendMoment(next)} (${next.periodInfo.periodLabel})` : schedule;
}

function switchRule({ id, vendorName }: Rule, enabled: boolean): void {
  // Without a stored rule to change, as when it was deleted meanwhile, there is no toast that
  // claims success.
  if (!changeRule(id, () => ({ enabled, updatedAt: now() }))) return;
  showToast(
    enabled
      ? `✅ [${vendorName}] 예약 발송이 켜졌습니다.`
      : `⏸️ [${vendorName}] 예약 발송이 일시 중지되었습니다.`,
  );
}

/**
 * Makes the current slot due again by clearing `lastSentPeriodKey`, which also takes the button
 * for this off the row. A rule that was switched off comes on again, since otherwise it would wait
 * for nothing.
 */
function waitAgain({ id, vendorName }: Rule): void {
  // The revision is raised from the stored rule, not from the row's, so 3 becomes 4 even if the
  // row was drawn at 2.
  const isChanged = changeRule(id, ({ rev }) => ({
    rev: rev + 1,
    enabled: true,
    lastSentPeriodKey: '',
    lastResult: '🔄 발송 대기 상태로 초기화됨',
    repeatedAt: now(),
    updatedAt: now(),
  }));
  if (isChanged)
    showToast(`🔄 [${vendorName}] 이번 회차 예약이 발송 대기 상태로 초기화되었습니다!`, 'success');
}

async function deleteRule({ id, vendorName }: Rule): Promise<void> {
  if (!(await confirmAction({ text: `[${vendorName}] 예약 발송 규칙을 삭제할까요?`, danger: true }))) return;
  // Loaded after the confirmation, so that rules added or changed while the question was open
  // survive.
  savePsmAutoSchedules(loadPsmAutoSchedules().filter((rule) => rule.id !== id));
  showToast('🗑️ 예약 규칙이 삭제되었습니다.');
}

/**
 * The form stands above the list and may be out of view, so it is filled and then scrolled to.
 */
function startEditing(rule: Rule): void {
  editRule(rule);
  document.getElementById('pas-form')?.scrollIntoView({ block: 'nearest' });
}

function SendNowButton({ rule }: { rule: Rule }) {
  const [isSending, setSending] = useState(false);
  async function send() {
    // Looks the rule up again at each call, as it may change while the question is open. If it is
    // gone, the row's copy is used.
    const present = () => loadPsmAutoSchedules().find(({ id }) => id === rule.id) ?? rule;
    // Fixed at the click, so that the question, the mail and the message afterwards name the same
    // period.
    const periodInfo = periodNow(rule);
    const { periodLabel } = periodInfo;
    // A function rather than a string: each call builds the text from the rule as stored at that
    // moment, with its present address and the warning about an earlier identical mail.
    const text = () => {
      const { vendorName, docType, ledgerMode } = present();
      return `[${vendorName}] (${recipientOf(present())})에게 ${periodLabel} ${docLabelOf(docType, ledgerMode)} PDF를 지금 바로 발송할까요?${earlierMails(present(), periodInfo).length ? '\n\n⚠️ 똑같은 메일을 이미 보냈습니다.' : ''}`;
    };
    if (!(await confirmPresent(text))) return;
    setSending(true);
    // Takes the rule as it is after the answer, so that a change of address or paper made
    // meanwhile is what goes out.
    const slot = { rule: present(), periodInfo, runSlotKey: thisMonth(), triggerYmd: today() };
    // `finally` restores the button's label even when the dispatch throws. Any status other than
    // `sent` is told in an alert, with the error if the result carries one.
    const result = await dispatchScheduledStatementRule(slot, 'extra').finally(() => setSending(false));
    if (result.status === 'sent')
      showToast(
        `✅ [${rule.vendorName}] ${periodLabel} PDF 메일 발송 완료 (${result.pdfSizeKB}KB)!`,
        'success',
      );
    else await showAlert(`❌ 즉시 발송 실패\n\n${'error' in result ? result.error : '알 수 없는 오류'}`);
  }
  return (
    <SmallButton title="날짜를 기다리지 않고 지금 바로 테스트/즉시 발송" onClick={send}>
      {isSending ? '⏳ 발송중...' : '🚀 즉시발송'}
    </SmallButton>
  );
}

/**
 * The address is looked up at drawing time, so a `CARD` rule shows what the party's card holds
 * now, and a notice in red if that is empty. A last result that starts with ❌ is red as well, so
 * failed results must keep that prefix.
 */
const RuleRow = ({ rule }: { rule: Rule }) => (
  <li class={cx(!rule.enabled && 'is-off')}>
    <Checkbox
      title="예약 켜기/끄기"
      aria-label={`${rule.vendorName} 예약 켜기/끄기`}
      value={rule.enabled}
      onChange={(enabled) => switchRule(rule, enabled)}
    />
    <div class="rule-text">
      <p>
        <b>{rule.vendorName}</b>{' '}
        {rule.ledgerMode === 'purchase' ? (
          <Badge tone="warn">매입</Badge>
        ) : (
          <Badge tone="success">매출</Badge>
        )}{' '}
        {rule.sendMode === 'auto' ? (
          <Badge tone="success">🤖 완전 자동</Badge>
        ) : (
          <Badge tone="warn">🔔 확인 후 발송</Badge>
        )}{' '}
        {tellPaper(rule.docType, rule.ledgerMode)} · {PERIODS[rule.periodMode]}
      </p>
      <p class="hint">
        <Icon emoji="✉️" /> {recipientOf(rule) || <span class="tone-danger">{NO_ADDRESS}</span>} · 🗓️{' '}
        {scheduleText(rule)}
      </p>
      {rule.lastResult && (
        <p class={cx('hint', rule.lastResult.startsWith('❌') && 'tone-danger')}>
          최근 기록: {rule.lastResult}
        </p>
      )}
      <SideQuestion rule={rule} />
    </div>
    <div class="toolbar-row">
      {rule.lastSentPeriodKey && (
        <SmallButton
          title="이번 회차 완료 상태를 지우고 지정 시각에 다시 자동 발송되도록 초기화"
          onClick={() => waitAgain(rule)}
        >
          🔄 재대기
        </SmallButton>
      )}
      <SmallButton
        title="첨부될 PDF 미리보기"
        onClick={() => previewStatement(orderOf(rule, periodNow(rule)))}
      >
        👁️ 미리보기
      </SmallButton>
      <SendNowButton rule={rule} />
      <SmallButton onClick={() => startEditing(rule)}>✏️ 수정</SmallButton>
      <SmallButton title="예약 규칙 삭제" aria-label="예약 규칙 삭제" onClick={() => deleteRule(rule)}>
        🗑️
      </SmallButton>
    </div>
  </li>
);

/**
 * The heading counts the rules that are switched on next to the total; paused ones stay in the
 * list, marked `is-off`.
 */
export function RuleList() {
  const rules = useRules();
  const active = rules.filter(({ enabled }) => enabled).length;
  return (
    <Section
      title={`📋 등록된 거래처 예약 목록 (활성 ${active}건 / 전체 ${rules.length}건)`}
      hint="같은 내용의 명세서는 한 번만 보냅니다. 금액이 달라지면 새로 보냅니다."
    >
      {rules.length ? (
        <ul id="pas-rules-list" class="rule-list">
          {rules.map((rule) => (
            <RuleRow key={rule.id} rule={rule} />
          ))}
        </ul>
      ) : (
        <EmptyState icon="🗓️">
          아직 등록된 예약 규칙이 없습니다. 위에서 거래처와 날짜를 지정해 저장해 보세요!
        </EmptyState>
      )}
    </Section>
  );
}
