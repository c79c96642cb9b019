/** The tab with every mail that the workspace has queued or sent. */

import { useMemo } from 'preact/hooks';
import { userChanged } from '../../core/app-events';
import { callCommand } from '../../core/command';
import { isDesktop } from '../../core/host';
import { state } from '../../core/state';
import type { EmailLog } from '../../core/types';
import { formatDateTimeKR } from '../../core/values/dates';
import { hasMailAccount, mailAccountChanged } from '../../mail/account';
import { attemptsOf, MAILS, mailTypeLabel, maxAttemptsOf } from '../../mail/log';
import { Region } from '../../shell/contributions';
import { switchTab } from '../../shell/navigation';
import {
  Badge,
  Button,
  type Column,
  cx,
  DataTable,
  Hint,
  Kpi,
  KpiRow,
  Notice,
  quietEmoji,
  SmallButton,
  Spacer,
  Stack,
  TextInput,
  Toolbar,
  useEmitter,
  useObservable,
  useRows,
} from '../../ui';
import { sendAllMorningBriefings } from '../briefing';
import {
  emailCenterView,
  listedMails,
  type MailFilter,
  refreshEmailLogsFromCloud,
  setEmailCenterFilter,
  setEmailCenterSearch,
} from '../listing';
import { canRetry, retryAllEmails, retrySingleEmail } from '../queue';
import { visibleSubject } from '../rules';
import { openEmailLogPreviewModal, statusTone } from './preview';

/**
 * In the order of the buttons. The first item of each pair is what setEmailCenterFilter receives,
 * the second is only its label.
 */
const PILLS: [MailFilter, string][] = [
  ['all', '전체'],
  ['statement', '🧾 거래명세표만'],
  ['briefing', '🌅 브리핑·일정만'],
  ['failed', '❌ 실패만'],
];

function Result({ mail }: { mail: EmailLog }) {
  // An error text outranks the status: a mail that waits for another attempt shows why the last
  // one failed, in the colour of its status. Without an error, a sent mail gets the all-clear and
  // any other an empty note.
  const note = mail.last_error || (mail.status === 'sent' ? '정상 처리됨' : '');
  return (
    <div class="mail-result">
      <small class={`tone-${mail.last_error ? statusTone(mail) : 'success'}`} title={mail.last_error}>
        {note}
      </small>
      <SmallButton onClick={() => openEmailLogPreviewModal(mail.id)}>👁️ 내용</SmallButton>
      {canRetry(mail) && <SmallButton onClick={() => retrySingleEmail(mail.id)}>🔄 재전송</SmallButton>}
    </div>
  );
}

/**
 * The status column looks its label up here by the stored status, so a new status needs an entry
 * too.
 */
const STATUS_NAMES = { pending: '대기', sending: '발송중', sent: '발송완료', failed: '실패' };

/**
 * The subject is the one column without a width of its own. It goes through visibleSubject,
 * because the list also holds mails to colleagues about events that the reader may not see.
 */
const COLUMNS: Column<EmailLog>[] = [
  {
    header: '생성/발송 시각',
    width: 98,
    wrap: true,
    card: 'plain',
    class: 'quiet',
    // A mail that has not gone out yet shows when it was created.
    cell: (mail) => formatDateTimeKR(mail.sent_at || mail.created_at),
  },
  {
    header: '종류',
    width: 112,
    wrap: true,
    card: 'plain',
    class: 'quiet',
    cell: (mail) => quietEmoji(mailTypeLabel(mail)),
  },
  {
    header: '수신 직원 (이메일)',
    width: 140,
    card: 'title',
    cell: (mail) => (
      <>
        <b>{mail.recipient_name || '-'}</b>
        <small>{mail.recipient_email}</small>
      </>
    ),
  },
  { header: '제목', wrap: true, card: 'plain', class: 'subject', cell: visibleSubject },
  {
    header: '상태 (시도 횟수)',
    width: 104,
    card: 'amount',
    // A row without a status reads as pending, which agrees with the warning tone that statusTone
    // gives it. One attempt of three allowed shows as "(1/3)" after the label.
    cell: (mail) => (
      <Badge tone={statusTone(mail)}>
        {STATUS_NAMES[mail.status ?? 'pending']} ({attemptsOf(mail)}/{maxAttemptsOf(mail)})
      </Badge>
    ),
  },
  { header: '오류 메시지 / 작업', width: 172, card: 'actions', cell: (mail) => <Result mail={mail} /> },
];

/**
 * Counts all logged mails, not the filtered list, so pills and search leave the figures alone. It
 * subscribes to nothing itself and is redrawn along with EmailCenter.
 */
function Counters() {
  const count = (...statuses: EmailLog['status'][]) =>
    state.emailLogs.filter(({ status }) => statuses.includes(status)).length;
  // Mails being sent right now count as pending. A count of zero yields false as its tone, so that
  // figure stays uncoloured.
  const [sent, pending, failed] = [count('sent'), count('pending', 'sending'), count('failed')];
  return (
    <KpiRow>
      <Kpi id="stat-mail-total" label="총 발송 기록" value={state.emailLogs.length} />
      <Kpi id="stat-mail-sent" label="발송 성공" value={sent} tone={sent > 0 && 'success'} />
      <Kpi id="stat-mail-pending" label="대기/재시도 중" value={pending} tone={pending > 0 && 'warn'} />
      <Kpi id="stat-mail-failed" label="발송 실패" value={failed} tone={failed > 0 && 'danger'} />
    </KpiRow>
  );
}

/**
 * The schedule dialog is opened through its command name, which spares this tab an import of the
 * feature behind it.
 */
const Header = () => (
  <>
    <header>
      <h1>{quietEmoji('✉️ 스마트 이메일 발송 센터 (중복 방지 & 실패 자동 재전송)')}</h1>
      <Hint>
        <b>같은 메일이 두 번 발송되지 않게</b> 막고, 일시적 오류 시 1분, 5분, 15분 뒤에 최대 3회까지 자동으로
        다시 보냅니다.
      </Hint>
    </header>
    <Toolbar>
      <Button onClick={() => switchTab('users')}>👤 + 수신 이메일 추가/관리</Button>
      <Button onClick={() => callCommand('openPsmAutoScheduleModal')}>🗓️ 거래명세서 예약·자동발송</Button>
      <Spacer />
      <Button id="btn-retry-failed-all" onClick={retryAllEmails}>
        🔄 실패 메일 즉시 재전송
      </Button>
      <Button id="btn-trigger-all-morning" variant="primary" onClick={sendAllMorningBriefings}>
        🌅 전 직원 오늘 일정 브리핑 일괄 발송
      </Button>
    </Toolbar>
  </>
);

export function EmailCenter() {
  // The sum serves only as a sign that something changed. Events are watched besides the mails
  // because visibleSubject looks up the event a mail tells of; the user matters for the same
  // check, and the account for the notice below.
  const revision = useRows(MAILS, 'cal_events') + useEmitter(userChanged, mailAccountChanged);
  // Filter and search text travel in one object, which is also the table's scrollKey.
  const view = useObservable(emailCenterView);
  // listedMails takes no arguments, so these dependencies are all that tells the memo when to run
  // it again. Without the revision, the list would stay as it was while mails arrive or change
  // their status.
  const mails = useMemo(listedMails, [revision, view]);
  // The empty table has two texts: one for a filter or search that matches nothing, one for a log
  // without a single mail. That is why it asks state.emailLogs and not the filtered list.
  return (
    <Stack grow class="email-center">
      <Header />
      {isDesktop() && !hasMailAccount() && (
        <Notice tone="warn">
          이 PC에는 발신 메일 계정이 없습니다. 계정을 저장한 PC가 켜져 있을 때 메일이 발송됩니다.{' '}
          <SmallButton onClick={() => switchTab('settings')}>⚙️ 환경·메일 설정</SmallButton>
        </Notice>
      )}
      <Counters />
      <Region name="email-center" />
      <Toolbar id="email-center-filter-bar">
        <div class="choice-chips">
          {PILLS.map(([filter, label]) => (
            <button
              key={filter}
              class={cx('ec-filter-pill', filter === view.filter && 'active')}
              data-filter={filter}
              aria-pressed={filter === view.filter}
              onClick={() => setEmailCenterFilter(filter)}
            >
              {quietEmoji(label)}
            </button>
          ))}
        </div>
        <Spacer />
        <TextInput
          id="email-center-search"
          type="search"
          aria-label="메일 검색"
          placeholder="🔍 거래처 · 이메일 · 제목 검색..."
          value={view.search}
          onChange={setEmailCenterSearch}
        />
        <Button onClick={() => refreshEmailLogsFromCloud(false)}>🔄 서버 최신화</Button>
      </Toolbar>
      <DataTable
        grow
        bodyId="email-logs-tbody"
        rows={mails}
        columns={COLUMNS}
        scrollKey={view}
        onRowOpen={({ id }) => openEmailLogPreviewModal(id)}
        empty={
          state.emailLogs.length ? '조건에 맞는 발송 기록이 없습니다.' : '아직 발송된 이메일 기록이 없습니다.'
        }
      />
    </Stack>
  );
}

/**
 * Declaration merging makes the name known to Region, so that other features can be type-checked
 * against it. The region passes them no particular props.
 */
declare module '../../shell/feature' {
  interface Regions {
    /** Above the list of mails. */
    'email-center': object;
  }
}
