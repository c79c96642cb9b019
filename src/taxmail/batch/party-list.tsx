/*
 * Draws the table in which parties are ticked for a batch and their addresses corrected. The
 * caller passes in parties already narrowed by period and filters, and the search here merely
 * hides rows of them. Ticks, search text, typed addresses and send results live in the session's
 * view and are written back there, so the caller has to redraw when it changes. A row shows the
 * result of the current batch first and falls back to the mail log.
 */
import { derived } from '../../core/data/derived';
import type { EmailLog } from '../../core/types';
import { formatDateTimeKR, formatDateYMD } from '../../core/values/dates';
import { detectEmailTypo } from '../../core/values/emails';
import { matchesKoreanChosungSearch } from '../../core/values/hangul';
import { formatAmount, formatWon } from '../../core/values/money';
import { getMailLog, isStatementMail, MAILS } from '../../mail/log';
import { openEmailLogPreviewModal } from '../../reminders/screens/preview';
import { nounsOf } from '../../statements/nouns';
import {
  Badge,
  type Column,
  cx,
  DataTable,
  EmailInput,
  Hint,
  Icon,
  quietEmoji,
  Section,
  SmallButton,
  TextInput,
  Toolbar,
} from '../../ui';
import { hasAddress } from '../mail/address';
import type { PartyFigures } from '../mail/figures';
import { previewStatement } from '../mail/statement-mail';
import { type BatchSession, emailOf, orderFor, type SendStatus, saveTypedEmail, typeEmail } from './session';

const STATUS_TONES = { ok: 'success', err: 'danger', wait: 'warn' } as const;

/**
 * One map for all rows, so that the log isn't filtered again for each of them. A Map keeps the
 * last entry set for a key, so reversing lets the mail that stands first in the log win: B2, A1,
 * B1 is set as B1, A1, B2 and leaves B2. Failed mails are left out and don't hide an earlier
 * success.
 */
const lastMails = derived([MAILS], () => {
  const sent = getMailLog().filter((mail) => isStatementMail(mail) && mail.status === 'sent');
  return new Map<string | undefined, EmailLog>(
    sent.toReversed().map((mail) => [mail.recipient_name?.trim(), mail]),
  );
});

/**
 * A result of this batch outranks the log. narrowBatch empties the results, after which the last
 * sent mail shows again; a party with neither gets no badge.
 */
function Status({ party, status }: { party: string; status?: SendStatus }) {
  if (status) {
    return (
      <Badge tone={STATUS_TONES[status.type]} title={status.detail}>
        {status.text}
      </Badge>
    );
  }
  const mail = lastMails().get(party);
  if (!mail) return null;
  const time = formatDateTimeKR(mail.sent_at || mail.created_at).slice(0, 16);
  return (
    <button
      class="badge tone-info"
      title={`${time} · ${mail.recipient_email} 발송됨 (클릭하여 내용 보기)`}
      onClick={() => openEmailLogPreviewModal(mail.id)}
    >
      <Icon emoji="📨" /> 최근발송 {(mail.target_date || formatDateYMD(mail.created_at ?? 0)).slice(5)}
    </button>
  );
}

/**
 * Stricter than hasAddress, and used for the green mark alone: a suspected typo loses the mark but
 * still counts as reachable, and prepareBatch asks about it.
 */
const isFit = (email: string) => hasAddress(email) && !detectEmailTypo(email);

function columnsOf(session: BatchSession): Column<PartyFigures>[] {
  const { view } = session;
  const { open } = nounsOf(view.get().side === 'sales');
  return [
    {
      header: '거래처',
      card: 'title',
      cell: ({ name, count, total }) => (
        <>
          <b>{name}</b>
          <small>
            {count}건 · {formatWon(total)}
          </small>
        </>
      ),
    },
    {
      header: `${open} 잔액`,
      width: 140,
      align: 'right',
      card: 'amount',
      // With 500,000 unpaid and 300,000 requested both amounts show; when they are equal the
      // second line would repeat the first and is left out.
      cell: ({ carried, unpaid, requested }) => (
        <>
          {unpaid > 0 && <b class="tone-danger">{`총${open} ${formatAmount(unpaid)}`}</b>}
          {requested < unpaid && <small>이번 청구 {formatAmount(requested)}</small>}
          {carried > 0 && <small>이월 {formatAmount(carried)}</small>}
        </>
      ),
    },
    {
      header: '발송 상태',
      width: 130,
      card: 'plain',
      cell: ({ name }) => <Status party={name} status={view.get().vendorStatus.get(name)} />,
    },
    {
      header: '수신 이메일',
      width: 290,
      card: 'actions',
      // Typing keeps the text in the view and marks it unsaved; leaving the field tries to save it
      // to the client's card. The preview uses orderFor like the batch, so it follows the chosen
      // period, document and filter.
      cell: ({ name }) => (
        <div class="recipient">
          <EmailInput
            class={cx(isFit(emailOf(view.get(), name)) && 'is-valid')}
            aria-label={`${name} 이메일`}
            placeholder="거래처 이메일 입력 (abc@naver.com)"
            value={emailOf(view.get(), name)}
            onChange={(text) => typeEmail(session, name, text)}
            onBlur={() => saveTypedEmail(session, name)}
          />
          <SmallButton
            title="이 거래처 PDF 미리보기"
            onClick={() => previewStatement(orderFor(view.get(), name))}
          >
            👁️ 보기
          </SmallButton>
        </div>
      ),
    },
  ];
}

export function PartyList({ session, parties }: { session: BatchSession; parties: readonly PartyFigures[] }) {
  const view = session.view.get();
  const query = view.search.trim().toLowerCase();
  const found = query
    ? parties.filter(
        ({ name }) =>
          matchesKoreanChosungSearch(name, query) || emailOf(view, name).toLowerCase().includes(query),
      )
    : parties;
  const isReachable = ({ name }: PartyFigures) => hasAddress(emailOf(view, name));
  // Replaces the whole selection instead of adding to it, and picks from all listed parties, not
  // from the rows found: with 40 parties and a search that leaves 3, selecting all ticks 40.
  const choice = (label: string, isWanted: (party: PartyFigures) => boolean) => (
    <SmallButton
      onClick={() =>
        session.view.patch({ selectedVendors: new Set(parties.filter(isWanted).map(({ name }) => name)) })
      }
    >
      {quietEmoji(label)}
    </SmallButton>
  );
  return (
    <Section grow class="party-choice">
      <Toolbar>
        <h3>
          <Icon emoji="🏢" /> 발송 거래처 선택
        </h3>
        <TextInput
          id="pbe-search"
          type="search"
          aria-label="거래처 검색"
          placeholder="🔍 거래처·이메일 검색..."
          value={view.search}
          onChange={(search) => session.view.patch({ search })}
        />
        {choice('✉️ 이메일OK만', isReachable)}
        {choice(
          `🚨 ${nounsOf(view.side === 'sales').unpaidLong}만`,
          (party) => party.unpaid > 0 && isReachable(party),
        )}
        {view.currentParty && choice(`📌 ${view.currentParty}만`, ({ name }) => name === view.currentParty)}
        {choice('전체선택', () => true)}
        {choice('전체해제', () => false)}
      </Toolbar>
      <DataTable
        grow
        id="pbe-vendor-list"
        rows={found}
        rowKey={({ name }) => name}
        columns={columnsOf(session)}
        scrollKey={view.ym + query}
        selection={{
          keys: view.selectedVendors,
          onChange: (selectedVendors) => session.view.patch({ selectedVendors }),
        }}
        empty="해당 조건의 거래처가 없습니다."
      />
      <Hint>
        💡 이메일이 비어 있거나 변경된 거래처는 오른쪽 입력칸에 바로 입력하시면 거래처 장부(CRM)에도 자동
        저장됩니다. (쉼표로 여러 메일 동시 발송 가능)
      </Hint>
    </Section>
  );
}
