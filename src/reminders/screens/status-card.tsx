/** Below the selected day: the user's briefing time and how today's mails stand. */
import { schedulerTicked, userChanged } from '../../core/app-events';
import { state } from '../../core/state';
import { formatDateTimeKR, formatDateYMD, now, today } from '../../core/values/dates';
import { MAILS } from '../../mail/log';
import { switchTab } from '../../shell/navigation';
import { Badge, cx, quietEmoji, SmallButton, useEmitter, useRows } from '../../ui';
import { sendMorningBriefingForUser } from '../briefing';
import { isOutdated } from '../queue';
import { morningTimeOf } from '../rules';

/** What nobody needs any more doesn't wait: the briefing of a weekend on which all PCs were off. */
const countUnsent = () =>
  state.emailLogs.filter(
    (mail) => (mail.status === 'pending' || mail.status === 'failed') && !isOutdated(mail),
  ).length;

/**
 * Goes by `created_at` and not by a time of sending. A row without one falls back to time 0, so it
 * isn't taken for one of today's.
 */
const countSentToday = () =>
  state.emailLogs.filter(
    ({ status, created_at }) => status === 'sent' && formatDateYMD(created_at ?? 0) === today(),
  ).length;

export function MailQueueBadge() {
  // `countUnsent` reads the shared state directly, so this subscription is what draws the badge
  // again when mail rows change. At 0 the badge stays in the page and is only hidden by its class.
  useRows(MAILS);
  const count = countUnsent();
  return (
    <Badge id="mail-queue-badge" tone="warn" class={cx(count === 0 && 'hidden')}>
      {count}
    </Badge>
  );
}

function Clock() {
  // The tick carries no value that is used here. `now()` is read while rendering, so the new
  // render is what moves the time on.
  useEmitter(schedulerTicked);
  return (
    <span id="scheduler-clock" title="알림을 마지막으로 점검한 시각">
      {formatDateTimeKR(now()).slice(11)}
    </span>
  );
}

function briefingTime(): string {
  const user = state.currentUser;
  // With nobody signed in there is no setting to read, so a fixed text stands in.
  if (!user?.id) return '08:30 (활성)';
  // Only an explicit `false` means off. A user whose setting was never stored counts as switched
  // on.
  return user.morning_mail_enabled === false ? '비활성' : `${morningTimeOf(user)} (자동발송 켜짐)`;
}

export function StatusCard() {
  // The mail rows feed both counts, the user rows the briefing time.
  useRows(MAILS, 'cal_users');
  useEmitter(userChanged);
  // Counted once, because the number and its warning tone must agree. Failed mails are in it as
  // well as pending ones.
  const unsent = countUnsent();
  return (
    <section class="mail-status">
      <header>
        <h3>{quietEmoji('🔔 알림 & 아침 브리핑')}</h3>
        <Clock />
      </header>
      <p class="my-briefing">
        내 아침 브리핑 <b id="my-morning-time-Text">{briefingTime()}</b>
      </p>
      <p>
        <span class="status-word">오늘 발송 / 대기</span>
        <button title="메일·발송큐 열기 (오늘 발송 / 대기)" onClick={() => switchTab('email')}>
          <b id="today-sent-count">{countSentToday()}건</b>
          {' / '}
          <b id="today-retry-count" class={cx(unsent > 0 && 'tone-warn')}>
            {unsent}건
          </b>
        </button>
      </p>
      <SmallButton
        id="btn-send-my-morning-now"
        aria-label="오늘 아침 일정 브리핑 지금 즉시 발송"
        title="오늘 아침 일정 브리핑 지금 즉시 발송"
        onClick={() => sendMorningBriefingForUser(state.currentUser?.id, true)}
      >
        📨<span class="status-word"> 오늘 아침 일정 브리핑 지금 즉시 발송</span>
      </SmallButton>
    </section>
  );
}
