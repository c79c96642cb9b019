/** Statements for many parties at once, each with its own PDF. */
import { useMemo } from 'preact/hooks';
import { sumOf } from '../../books/rules/amounts';
import { buildAllEnrichedPsmStatements, type Ledger } from '../../books/rules/ledger/ledgers';
import { formatWon } from '../../core/values/money';
import { withOthers } from '../../core/values/text';
import { getMailLog, isStatementMail, MAILS } from '../../mail/log';
import { kindOnSide } from '../../reports/documents/report';
import { nounsOf } from '../../statements/nouns';
import {
  Button,
  Checkbox,
  Disclosure,
  Field,
  Modal,
  ModalContent,
  type Option,
  quietEmoji,
  Select,
  SmallButton,
  Spacer,
  Stack,
  TextArea,
  TextInput,
  useEmitter,
  useObservable,
  useRows,
} from '../../ui';
import { hasAddress } from '../mail/address';
import type { DocType } from '../mail/documents';
import { ALL_MONTHS, type PartyFigures, periodOf } from '../mail/figures';
import { listTurnover } from '../months';
import { openPsmAutoScheduleModal } from '../schedule/manager/form';
import { loadPsmAutoSchedules, rulesChanged } from '../schedule/store';
import { AccountCard, HostNotice } from './account-card';
import { PartyList } from './party-list';
import { closeBatchModal, sendBatch, stopBatch } from './send';
import {
  BATCH_MODAL,
  type BatchSession,
  type BatchState,
  batchSession,
  emailOf,
  endBatchSession,
  listParties,
  narrowBatch,
  tickedRecipients,
} from './session';

const DOCUMENTS: Option<DocType>[] = [
  { value: 'combined_ledger_statement', label: '📑 거래원장 + 합산 거래명세표 합본 PDF (추천)' },
  { value: 'consolidated_statement', label: '🧾 합산 거래명세표 PDF' },
  { value: 'ledger_detail', label: '📄 기간별 거래원장 (상세) PDF' },
  { value: 'payment_request', label: '💳 대금청구서 PDF' },
];

/**
 * Starting values for the schedule form, which calls the side ledgerMode.
 */
const ruleDefaults = ({ side, docType, unpaidOnly, includeCarryOnly }: BatchState) => ({
  ledgerMode: side,
  docType,
  unpaidOnly,
  includeCarryOnly,
});

function ScheduleButtons({ view }: { view: BatchState }) {
  // The number of enabled rules is read while drawing, so a change to the rules has to redraw this
  // row; otherwise the button would keep the old count.
  useEmitter(rulesChanged);
  // Gives false for zero, which JSX draws as nothing: 3 becomes " (3)", 0 leaves the bare label.
  const counted = (count: number) => count > 0 && ` (${count})`;
  return (
    <div class="toolbar-row">
      <SmallButton onClick={() => openPsmAutoScheduleModal({ initialTab: 'history', ledgerMode: view.side })}>
        📊 발송 내역{counted(getMailLog().filter(isStatementMail).length)}
      </SmallButton>
      <SmallButton onClick={() => openPsmAutoScheduleModal(ruleDefaults(view))}>
        🗓️ 예약·자동발송 관리{counted(loadPsmAutoSchedules().filter(({ enabled }) => enabled).length)}
      </SmallButton>
    </div>
  );
}

/**
 * The fields write through narrowBatch rather than patching the view, because a changed period or
 * filter must also clear the send results and untick parties that drop out of the list.
 */
function PeriodFields({ session, statements }: { session: BatchSession; statements: Ledger }) {
  const view = session.view.get();
  const { open, unpaidLong } = nounsOf(view.side === 'sales');
  // The months come from all statements of the side, whatever the filters say. Counts and amounts
  // stand in the labels, so the options are rebuilt when statements is another object.
  const periods = useMemo(
    () => [
      ...listTurnover(statements).map(({ ym, count, total }) => ({
        value: ym,
        label: `${periodOf(ym).periodLabel} (${count}건 · ${formatWon(total)})`,
      })),
      { value: ALL_MONTHS, label: '🌐 전체 기간 (모든 월 · 모든 거래처)' },
    ],
    [statements],
  );
  return (
    <div class="period-fields">
      <Field id="pbe-month" label="📅 발송 대상 기간">
        <Select value={view.ym} options={periods} onChange={(ym) => narrowBatch(session, { ym })} />
      </Field>
      <Field id="pbe-doc-type" label="📎 첨부할 PDF 문서 종류 (로고·도장 포함)">
        <Select
          value={view.docType}
          options={DOCUMENTS.filter(({ value }) => kindOnSide(value, view.side === 'sales') === value)}
          onChange={(docType) => narrowBatch(session, { docType })}
        />
      </Field>
      <Stack gap={1}>
        <Checkbox value={view.unpaidOnly} onChange={(unpaidOnly) => narrowBatch(session, { unpaidOnly })}>
          {quietEmoji(`🚨 ${unpaidLong}만 추리기`)}
        </Checkbox>
        <Checkbox
          value={view.includeCarryOnly}
          onChange={(includeCarryOnly) => narrowBatch(session, { includeCarryOnly })}
        >
          {quietEmoji(`📌 이월${open}만 남은곳 포함`)}
        </Checkbox>
      </Stack>
    </div>
  );
}

/**
 * The letter is a draft apart from session.view, so it needs a subscription of its own. A subject
 * or body left empty is replaced by the stored text when the batch is prepared.
 */
function TemplateFields({ session: { template } }: { session: BatchSession }) {
  useObservable(template);
  return (
    <Disclosure title="✍️ 메일 제목 · 본문 문구 편집 (자동 치환: {회사명}, {거래처명}, {기간}, {문서명}, {전기이월}, {합계금액}, {미수잔액}, {입금계좌})">
      <TextInput id="pbe-subject" aria-label="메일 제목" {...template.bind('subject')} />
      <TextArea id="pbe-body" aria-label="메일 본문" rows={6} {...template.bind('body')} />
    </Disclosure>
  );
}

/**
 * Sums up the ticked parties among those listed for the period and filters, including rows that a
 * search hides, so the amounts cover the same parties that tickedRecipients returns.
 */
function Footer({ session, parties }: { session: BatchSession; parties: readonly PartyFigures[] }) {
  const view = session.view.get();
  const ticked = parties.filter(({ name }) => view.selectedVendors.has(name));
  const ready = ticked.filter(({ name }) => hasAddress(emailOf(view, name))).length;
  const unpaid = sumOf(ticked, (party) => party.unpaid);
  // Owed but not asked for yet: 500,000 unpaid with 300,000 requested leaves 200,000. At 0 the
  // note is left out.
  const later = unpaid - sumOf(ticked, (party) => party.requested);
  const unfinished = sumOf(ticked, (party) => party.unfinished);
  const unpriced = ticked.flatMap((party) => party.unpriced);
  const { open } = nounsOf(view.side === 'sales');
  // Distinct keys make Preact swap the schedule button for the stop button instead of reusing one
  // element for both. The send button stays during a run, as sendBatch returns at once while
  // isSending is set.
  return (
    <>
      {view.progress && (
        <div id="pbe-progress" class="send-progress" role="status">
          <span>{view.progress.text}</span>
          <b>{view.progress.percent}%</b>
          <progress max={100} value={view.progress.percent} />
        </div>
      )}
      <span id="pbe-summary">
        선택 <b>{ticked.length}곳</b> (이메일 발송가능 <b>{ready}곳</b>) · 당기{' '}
        {formatWon(sumOf(ticked, ({ total }) => total))}
        {unpaid > 0 && <span class="tone-danger">{` · 총${open} ${formatWon(unpaid)}`}</span>}
        {unfinished > 0 && ` · ⚠️아직 끝나지 않은 작업 ${unfinished}건 포함`}
        {unpriced.length > 0 && ` · ⚠️금액이 없는 품목 포함: ${withOthers(unpriced[0]!, unpriced.length)}`}
        {later > 0 && ` · 아직 청구하지 않는 금액 ${formatWon(later)}`}
      </span>
      <Spacer />
      {view.isSending ? (
        <Button key="stop" id="pbe-stop-btn" variant="danger" onClick={() => stopBatch(session)}>
          ⏹️ 발송 중지
        </Button>
      ) : (
        <Button
          key="schedule"
          title="체크한 거래처들을 지정한 날짜에 자동/확인 발송되도록 예약합니다"
          onClick={() =>
            openPsmAutoScheduleModal({ ...ruleDefaults(view), prefillVendors: tickedRecipients(view) })
          }
        >
          🗓️ 선택 거래처 예약 등록
        </Button>
      )}
      <Button key="send" id="pbe-send-btn" variant="primary" onClick={() => sendBatch(session)}>
        🚀 선택한 {ready}곳 메일 일괄 발송
      </Button>
    </>
  );
}

/**
 * Subscribes for the whole content: the footer, the period fields and the party list read
 * session.view.get() without a subscription of their own and redraw with this component.
 */
function BatchMail({ session }: { session: BatchSession }) {
  useRows('cal_events', 'cal_clients', MAILS);
  const view = useObservable(session.view);
  const statements = buildAllEnrichedPsmStatements(view.side === 'sales');
  // Search text, ticks and progress are left out of the dependencies, so typing or a running batch
  // doesn't compute the figures again. listParties doesn't take statements, but that object stands
  // for the ledger data and the side it reads.
  const parties = useMemo(
    () => listParties(view),
    [statements, view.ym, view.docType, view.unpaidOnly, view.includeCarryOnly],
  );
  return (
    <ModalContent
      title="📧 거래명세표 · 원장 네이버 메일 일괄 발송"
      subtitle="PDF 자동 첨부 · 무료 SMTP"
      actions={<ScheduleButtons view={view} />}
      close={{ onClick: () => closeBatchModal(session) }}
      footer={<Footer session={session} parties={parties} />}
    >
      <HostNotice />
      <AccountCard session={session} />
      <PeriodFields session={session} statements={statements} />
      <PartyList session={session} parties={parties} />
      <TemplateFields session={session} />
    </ModalContent>
  );
}

export function BatchMailModal() {
  const session = useObservable(batchSession);
  // Whether the backdrop may close the modal depends on isSending, so the view is watched too.
  // Hooks can't be skipped, hence batchSession is passed while no session is open.
  useEmitter(session?.view ?? batchSession);
  // Unsaved changes to the account or the letter keep the modal from closing unasked. Typed
  // addresses don't count here, because endBatchSession goes through the unsaved ones itself.
  return (
    <Modal
      id={BATCH_MODAL}
      size="xl"
      width="1020px"
      class="taxmail"
      closeOnBackdrop={!session?.view.get().isSending}
      closesUnasked={() => !(session?.account.isDirty() || session?.template.isDirty())}
      onClose={endBatchSession}
    >
      {session && <BatchMail session={session} />}
    </Modal>
  );
}
