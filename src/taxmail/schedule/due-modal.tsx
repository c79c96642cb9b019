/*
 * Draws the dialog in which due statements wait for a decision. Rows, ticks and progress come from
 * the shared `dueDialog`, so the table follows when a rule or a ledger row changes while it is
 * open. The only thing written from here is the set of ticks. The buttons hand over to the
 * functions that send, skip or put off the rows, and these read the same state and close the
 * dialog themselves.
 */
import { showToast } from '../../core/toast';
import { formatWon } from '../../core/values/money';
import { nounsOf } from '../../statements/nouns';
import {
  Badge,
  Button,
  type Column,
  DataTable,
  Icon,
  Modal,
  ModalContent,
  Notice,
  SmallButton,
  Spacer,
  useObservable,
} from '../../ui';
import { tellPaper } from '../mail/documents';
import { previewStatement } from '../mail/statement-mail';
import { DUE_MODAL, type DueRow, dueDialog, sendDueRows, skipDueRows, snoozeDueRows } from './confirmation';
import { orderOf } from './dispatch';
import { SideQuestion } from './side-question';

const COLUMNS: Column<DueRow>[] = [
  {
    header: '거래처 · 보낼 문서',
    card: 'title',
    wrap: true,
    // Names and documents come from the rule, the address and figures from the snapshot, which was
    // taken when the row was last built. The notes on a zero balance and on a broken connection
    // tell why such a row came up without a tick.
    cell: ({ rule, periodInfo, isMissed, triggerYmd, snapshot, mayHaveArrived }) => (
      <>
        <b>{rule.vendorName}</b>{' '}
        <Badge tone={isMissed ? 'warn' : 'success'}>
          {isMissed ? `⏰ 보충 (예정 ${triggerYmd})` : `📅 오늘 ${rule.sendTime}`}
        </Badge>{' '}
        {periodInfo.periodLabel} · {tellPaper(rule.docType, rule.ledgerMode)}
        <small>
          <Icon emoji="✉️" /> {snapshot.email || <b class="tone-danger">이메일 미등록</b>} · 당기{' '}
          {snapshot.count}건 ({formatWon(snapshot.total)})
          {snapshot.unpaid > 0 && (
            <b class="tone-danger">
              {` · 총${nounsOf(rule.ledgerMode === 'sales').open} ${formatWon(snapshot.unpaid)}`}
            </b>
          )}
          {snapshot.isZero && <b class="tone-warn"> · (거래/잔액 0원)</b>}
        </small>
        {mayHaveArrived && (
          <small class="tone-warn">
            보내는 중에 연결이 끊겨 이미 전달되었을 수 있습니다. 거래처가 받지 못했으면 체크해 주세요.
          </small>
        )}
        <SideQuestion rule={rule} />
      </>
    ),
  },
  {
    header: '',
    width: 92,
    align: 'right',
    card: 'actions',
    // Takes its order from `orderOf`, as the dispatch does, so the preview covers the same party,
    // period and document as the mail.
    cell: ({ rule, periodInfo }) => (
      <SmallButton onClick={() => previewStatement(orderOf(rule, periodInfo))}>👁️ 보기</SmallButton>
    ),
  },
];

/**
 * The ✕ button puts the rows off just the same, but without this message.
 */
function remindLater(): void {
  snoozeDueRows();
  showToast('⏰ 1시간 뒤에 다시 알려드립니다.', 'info');
}

function DueConfirmation() {
  const { rows, ticked, progress } = useObservable(dueDialog);
  // One missed slot is enough to change the badge for the whole dialog. Which rows are late is
  // told in each row.
  const hasMissed = rows.some(({ isMissed }) => isMissed);
  return (
    <ModalContent
      title={
        <>
          🗓️ 예약된 거래명세표 발송 확인 ({rows.length}건){' '}
          <Badge tone={hasMissed ? 'warn' : 'success'}>
            {hasMissed ? '미발송 보충 포함' : '오늘 예약 도착'}
          </Badge>
        </>
      }
      close={{ label: '✕ 나중에', onClick: snoozeDueRows }}
      footer={
        <>
          <Button onClick={remindLater}>⏰ 1시간 뒤 알림</Button>
          <Button onClick={skipDueRows}>⏭️ 이번 회차 건너뛰기</Button>
          <Spacer />
          <Button variant="primary" onClick={sendDueRows}>
            🚀 선택 항목 지금 발송
          </Button>
        </>
      }
    >
      <p>
        아래 거래처의 예약된 거래명세표 발송 시점이 되었습니다. 내용을 확인(미리보기)한 뒤{' '}
        <b>[🚀 선택 항목 지금 발송]</b>을 누르면 PDF가 자동 첨부되어 네이버/구글 메일로 전송됩니다.
      </p>
      <DataTable
        rows={rows}
        columns={COLUMNS}
        maxHeight={380}
        selection={{ keys: ticked, onChange: (ticked) => dueDialog.patch({ ticked }) }}
        empty=""
      />
      {progress && <Notice role="status">{progress}</Notice>}
    </ModalContent>
  );
}

/**
 * The id has to be `DUE_MODAL`, by which the dialog is opened, closed and found to be open.
 */
export const DueConfirmModal = () => (
  <Modal id={DUE_MODAL} size="lg" class="taxmail">
    <DueConfirmation />
  </Modal>
);
