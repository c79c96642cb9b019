/** The statement mails of the mail log. */

import type { EmailLog } from '../../../core/types';
import { formatDateTimeKR, formatDateYMD, today } from '../../../core/values/dates';
import { refreshEmailLogsFromCloud } from '../../../reminders/listing';
import { openEmailLogPreviewModal, statusTone } from '../../../reminders/screens/preview';
import {
  Badge,
  type Column,
  DataTable,
  Icon,
  Select,
  SmallButton,
  Spacer,
  TextInput,
  Toolbar,
  useDraft,
} from '../../../ui';

const STATUS_TEXTS = { success: '✅ 발송완료', danger: '❌ 실패', warn: '⏳ 대기' };

/**
 * Apart from `all`, the keys here and in `KINDS` are compared as they stand with `status` and
 * `mail_type` of a mail. Renaming one would leave its filter without matches.
 */
const STATUSES = { all: '전체 상태', sent: '✅ 발송 성공만', failed: '❌ 발송 실패만' };
const KINDS = {
  all: '전체 발송구분',
  statement_auto: '🗓️ 예약·자동발송',
  statement_batch: '🚀 수동 일괄발송',
};

/**
 * A mail without a sending time, such as one that failed, is shown with the time it was created.
 */
const momentOf = (mail: EmailLog) => mail.sent_at || mail.created_at;
/**
 * The target date goes first: a mail meant for one day and sent on another counts for the day it
 * was meant for.
 */
const dayOf = (mail: EmailLog) => mail.target_date || formatDateYMD(momentOf(mail) ?? 0);

const COLUMNS: Column<EmailLog>[] = [
  {
    header: '상태',
    width: 190,
    card: 'plain',
    // Any type other than `statement_auto` gets the manual label, so a further mail type would
    // need its own case here.
    cell: (mail) => (
      <>
        <Badge tone={statusTone(mail)}>{STATUS_TEXTS[statusTone(mail)]}</Badge>{' '}
        <Badge>{mail.mail_type === 'statement_auto' ? '🗓️ 예약자동' : '🚀 수동일괄'}</Badge>
        <small>🕒 {formatDateTimeKR(momentOf(mail))}</small>
      </>
    ),
  },
  {
    header: '거래처',
    width: 200,
    card: 'title',
    cell: (mail) => (
      <>
        <b>{mail.recipient_name || '-'}</b>
        <small>
          <Icon emoji="✉️" /> {mail.recipient_email || '-'}
        </small>
      </>
    ),
  },
  {
    header: '제목',
    wrap: true,
    card: 'plain',
    // The last error stands below the subject, and a mail without one has no second line.
    cell: (mail) => (
      <>
        {mail.subject || '-'}
        {mail.last_error && (
          <small>
            <span class="tone-danger">
              <Icon emoji="❌" /> {mail.last_error}
            </span>
          </small>
        )}
      </>
    ),
  },
  {
    header: '',
    width: 116,
    align: 'right',
    card: 'actions',
    cell: ({ id }) => <SmallButton onClick={() => openEmailLogPreviewModal(id)}>👁️ 보낸 내용</SmallButton>,
  },
];

export function History({ mails }: { mails: readonly EmailLog[] }) {
  const filter = useDraft(() => ({ status: 'all', kind: 'all', search: '' }));
  const { status, kind, search } = filter.get();
  // An empty search matches each mail, because every string includes the empty one.
  const query = search.trim().toLowerCase();
  // The three conditions must all hold. `join` turns a missing name, address or subject into an
  // empty string, so such a mail is still searchable by its other fields. The parts are joined by
  // a space, so a search with a space in it can match across the end of the name and the start of
  // the address.
  const listed = mails.filter(
    (mail) =>
      (status === 'all' || mail.status === status) &&
      (kind === 'all' || mail.mail_type === kind) &&
      [mail.recipient_name, mail.recipient_email, mail.subject].join(' ').toLowerCase().includes(query),
  );
  // Counts over all the mails handed in, not the listed ones: the badges stay the same while the
  // user filters.
  const count = (wanted: string) => mails.filter((mail) => mail.status === wanted).length;
  return (
    <>
      <Toolbar>
        <Badge>전체 {mails.length}건</Badge>
        <Badge tone="success">✅ 성공 {count('sent')}건</Badge>
        <Badge tone={count('failed') ? 'danger' : 'success'}>❌ 실패 {count('failed')}건</Badge>
        <Badge>📅 오늘 {mails.filter((mail) => dayOf(mail) === today()).length}건</Badge>
        <Spacer />
        <SmallButton onClick={() => refreshEmailLogsFromCloud(false)}>🔄 서버 최신화</SmallButton>
      </Toolbar>
      <Toolbar>
        <Select aria-label="발송 상태" {...filter.bind('status')} options={STATUSES} />
        <Select aria-label="발송 구분" {...filter.bind('kind')} options={KINDS} />
        <TextInput
          type="search"
          aria-label="발송 내역 검색"
          placeholder="🔍 거래처명 · 이메일 · 제목 검색..."
          {...filter.bind('search')}
        />
      </Toolbar>
      <DataTable
        grow
        id="pas-history-list"
        rows={listed}
        columns={COLUMNS}
        scrollKey={status + kind + query}
        onRowOpen={({ id }) => openEmailLogPreviewModal(id)}
        empty="표시할 거래명세표 발송 내역이 없습니다."
      />
    </>
  );
}
