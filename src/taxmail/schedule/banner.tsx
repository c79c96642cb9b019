/** The rules at a glance, in the e-mail centre. */
import { schedulerTicked, workspaceChanged } from '../../core/app-events';
import { weekdayOf } from '../../core/values/dates';
import { Badge, Card, Icon, SmallButton, useEmitter } from '../../ui';
import { checkAndRunScheduledStatementEmails } from './check';
import { openPsmAutoScheduleModal } from './manager/form';
import { loadPsmAutoSchedules, rulesChanged } from './store';
import { computeNextScheduleSummary, type RuleSlot } from './timetable';

/** Redraws with the list, and with the clock, which moves the next send. */
export function useRules() {
  useEmitter(rulesChanged, workspaceChanged, schedulerTicked);
  return loadPsmAutoSchedules();
}

/**
 * Starts with the date and ends with the time, so that comparing two of these as text puts the
 * earlier send first. The weekday between them is equal for equal dates and can't disturb the
 * order. That holds as long as dates and times are padded: "9:00" would sort after "10:00".
 */
export const sendMoment = ({ triggerYmd, rule }: RuleSlot) =>
  `${triggerYmd}(${weekdayOf(triggerYmd)}) ${rule.sendTime}`;

/**
 * The `true` makes it a manual check, which answers with a toast even when nothing is due, where a
 * tick would stay silent.
 */
export const CheckNowButton = () => (
  <SmallButton onClick={() => checkAndRunScheduledStatementEmails(true)}>⚡ 지금 예약 점검</SmallButton>
);

export function ScheduleBanner() {
  const rules = useRules();
  const active = rules.filter(({ enabled }) => enabled);
  // A rule without a coming slot drops out through `?? []`. With nothing left, `next` is undefined
  // and the hint falls back to its plain text.
  const [next] = active
    .flatMap((rule) => computeNextScheduleSummary(rule) ?? [])
    .sort((a, b) => sendMoment(a).localeCompare(sendMoment(b)));
  return (
    <Card
      id="pbe-auto-schedule-banner"
      title={
        <>
          <Icon emoji="🗓️" /> 거래처 거래명세서 예약·자동발송{' '}
          <Badge tone={active.length > 0 && 'success'}>
            활성 {active.length}건 / 전체 {rules.length}건
          </Badge>
        </>
      }
      hint={
        next ? (
          <>
            가장 가까운 예약: <b>{next.rule.vendorName}</b> ({sendMoment(next)} ·{' '}
            {next.periodInfo.periodLabel}분 · {next.rule.sendMode === 'auto' ? '🤖 완전자동' : '🔔 확인후'})
          </>
        ) : (
          '등록된 거래처 예약 규칙이 아직 없습니다.'
        )
      }
      actions={
        <>
          <CheckNowButton />
          <SmallButton onClick={() => openPsmAutoScheduleModal({ initialTab: 'history' })}>
            📊 명세표 발송내역
          </SmallButton>
          <SmallButton onClick={() => openPsmAutoScheduleModal()}>🗓️ 예약 규칙 추가 · 관리</SmallButton>
        </>
      }
    />
  );
}
