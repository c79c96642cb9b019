/** One logged mail as it was sent. */

import type { ComponentChildren } from 'preact';
import { renderToString } from 'preact-render-to-string';
import { userChanged } from '../../core/app-events';
import { command } from '../../core/command';
import { findRow } from '../../core/data/rows';
import { showToast } from '../../core/toast';
import type { EmailLog } from '../../core/types';
import { holds } from '../../core/user/desk';
import { hasFinancePermission, requireFinance } from '../../core/user/rights';
import { formatDateTimeKR } from '../../core/values/dates';
import { isStatementMail, MAILS, mailTypeLabel, maxAttemptsOf } from '../../mail/log';
import {
  Badge,
  Button,
  closeModal,
  Hint,
  Modal,
  ModalContent,
  Notice,
  observable,
  quietEmoji,
  Section,
  Spacer,
  showModal,
  useEmitter,
  useObservable,
  useRows,
} from '../../ui';
import { holdsHiddenWords, visibleSubject } from '../rules';

const MODAL = 'psm-email-preview-modal';

/** The row as it was opened: a reload may cut it off the list meanwhile. */
const opened = observable<EmailLog | undefined>(undefined);
holds([opened.keep]);

/**
 * Ids may come as numbers, while the rows are looked up by string. A statement mail needs the
 * finance right before it opens; the callback starts over with the id and so looks the row up
 * afresh.
 */
export const openEmailLogPreviewModal = command('openEmailLogPreviewModal', (id: string | number) => {
  const mail = findRow(MAILS, String(id));
  if (!mail) return showToast('해당 메일 발송 기록을 찾을 수 없습니다.', 'warn');
  if (isStatementMail(mail) && !requireFinance('거래명세표 메일 내용', () => openEmailLogPreviewModal(id)))
    return;
  // Set before the modal is shown, because Preview draws nothing while no mail is opened.
  opened.set(mail);
  showModal(MODAL);
});

/**
 * Anything neither sent nor failed is a warning, a missing status included. The three results are
 * also the keys of STATUS_TEXTS.
 */
export const statusTone = ({ status }: EmailLog) =>
  status === 'sent' ? 'success' : status === 'failed' ? 'danger' : 'warn';

const STATUS_TEXTS = {
  success: '✅ 발송 완료 (SMTP 접수됨)',
  danger: '❌ 발송 실패',
  warn: '⏳ 대기 / 재시도 중',
};

/**
 * Empty content shows as a dash, so a mail without a recipient name still keeps its line.
 */
const Fact = (props: { label: string; class?: string; children: ComponentChildren }) => (
  <div class={props.class}>
    <dt>{quietEmoji(props.label)}</dt>
    <dd>{props.children || '-'}</dd>
  </div>
);

function Body({ mail }: { mail: EmailLog }) {
  // Statement mails hang on the finance right alone, all others on what their events hide from the
  // reader. Tested at each drawing and not just on opening, so a change of user while the preview
  // is open can still hide the body.
  if (isStatementMail(mail) ? !hasFinancePermission() : holdsHiddenWords(mail)) {
    return <Notice>🔒 열람 권한이 없는 내용이 들어 있어 본문을 표시하지 않습니다.</Notice>;
  }
  // The frame takes its document as text, hence the fallback is rendered to a string too.
  const html =
    mail.body_html ||
    renderToString(
      <p style={{ color: '#64748b', fontFamily: 'sans-serif' }}>저장된 본문 내용이 없습니다.</p>,
    );
  // Any member can write a row, so the body is untrusted.
  return <iframe key={mail.id} title="보낸 메일 본문" sandbox="" srcdoc={html} />;
}

function Preview() {
  useRows(MAILS);
  useEmitter(userChanged);
  const first = useObservable(opened);
  // The current row comes first, so a status or error that changes while the preview is open shows
  // up. If the row has left the list, the one kept at opening stands in.
  const mail = findRow(MAILS, first?.id) ?? first;
  if (!mail) return null;
  // Also decides how an error is worded: for a waiting mail it is the reason for the delay,
  // otherwise an error.
  const tone = statusTone(mail);
  return (
    <ModalContent
      title={
        <>
          📧 발송된 메일 상세 내역 <Badge tone="info">{mailTypeLabel(mail) || '이메일'}</Badge>
        </>
      }
      footer={
        <>
          {isStatementMail(mail) && <Hint>※ 실제 PDF 파일은 발송 당시 메일에 첨부되어 전송되었습니다.</Hint>}
          <Spacer />
          <Button onClick={() => closeModal(MODAL)}>닫기</Button>
        </>
      }
    >
      <dl>
        <Fact label="발송 상태">
          <Badge tone={tone}>{STATUS_TEXTS[tone]}</Badge>
        </Fact>
        <Fact label="발송 시각">{formatDateTimeKR(mail.sent_at || mail.created_at)}</Fact>
        <Fact label="수신 거래처 / 직원">{mail.recipient_name}</Fact>
        <Fact label="수신 이메일 주소" class="address">
          {mail.recipient_email}
        </Fact>
        <Fact label="메일 제목" class="wide">
          {visibleSubject(mail)}
        </Fact>
      </dl>
      {mail.last_error && (
        <Notice tone={tone === 'warn' ? 'warn' : 'danger'}>
          {tone === 'warn' ? '⏳ 대기 사유' : '❌ 오류 내용'}: {mail.last_error}
        </Notice>
      )}
      <Hint>
        시도 {mail.attempt_count || 1}/{maxAttemptsOf(mail)}회
      </Hint>
      <Section title="📄 보낸 메일 본문 미리보기">
        <Body mail={mail} />
      </Section>
    </ModalContent>
  );
}

export const MailPreviewModal = () => (
  <Modal id={MODAL} width="720px" class="mail-preview" closesUnasked closeOnBackdrop>
    <Preview />
  </Modal>
);
