/** The register, with the form for signs that are no job in the calendar. */
import { useMemo } from 'preact/hooks';
import { canEditEvent } from '../../books/visibility';
import { userChanged } from '../../core/app-events';
import { findRow } from '../../core/data/rows';
import { PartyInput } from '../../smartinput/lists/party-list';
import {
  Button,
  type Column,
  confirmAction,
  cx,
  DataTable,
  DateInput,
  EmptyState,
  Field,
  FoldedOnPhone,
  FormGrid,
  Icon,
  Kpi,
  KpiRow,
  Select,
  SmallButton,
  Stack,
  TextInput,
  type Tone,
  toneClass,
  useEmitter,
  useObservable,
  useRows,
} from '../../ui';
import {
  addSignPermitTrackerRecord,
  collectAllPermitAndAsRecords,
  copyPermitRenewalKakaoMsg,
  countPermits,
  DUE_WITHIN,
  daysUntil,
  deleteSignPermitRecord,
  nextNotice,
  type PermitTrackerRecord,
  permitForm,
  stopTracking,
  TRACKED_KINDS,
} from './register';

/** The rows as they stand today, for what is shown beside the register too. */
export function usePermitRows(): readonly PermitTrackerRecord[] {
  // The sum serves only as a key for the memo below. The user is part of it because job rows are
  // filtered by what that user may view, so the same tables can give another list after a change
  // of user.
  const revision = useRows('cal_events', 'cal_memos') + useEmitter(userChanged);
  return useMemo(collectAllPermitAndAsRecords, [revision]);
}

/** The day on a line of its own, so that it is never cut. */
const Day = ({ tone, text, day }: { tone?: Tone; text: string; day: string }) => (
  <>
    <span class={cx(toneClass(tone), tone && tone !== 'muted' && 'strong')}>{text}</span>
    <small>({day})</small>
  </>
);

/**
 * The last day still counts as covered: a warranty that ends today gives 0 and shows D-0, and from
 * the next day on the number is negative. An empty expiry has to leave first, as daysUntil would
 * turn it into 9999.
 */
function Warranty({ asExpiry }: PermitTrackerRecord) {
  if (!asExpiry) return <>-</>;
  const days = daysUntil(asExpiry);
  if (days < 0) return <Day tone="muted" text="보증종료" day={`유상전환 · ${asExpiry}`} />;
  return <Day tone="success" text={`보증중 D-${days}`} day={asExpiry} />;
}

/**
 * The tests run from the past to the far future, and the rest is due soon. A permit that ended
 * yesterday gives -1 and shows D+1, 60 days left is still a warning, 61 is normal. The limit is
 * the one countPermits uses, so the red and yellow rows add up to the number of due permits above
 * the table.
 */
function Permit({ permitExpiry }: PermitTrackerRecord) {
  if (!permitExpiry) return <span class="tone-muted">해당없음</span>;
  const days = daysUntil(permitExpiry);
  if (days < 0) return <Day tone="danger" text={`🚨 만기경과 D+${-days}`} day={permitExpiry} />;
  if (days > DUE_WITHIN) return <Day text={`정상 D-${days}`} day={permitExpiry} />;
  return <Day tone="warn" text={`⚠️ 연장임박 D-${days}`} day={permitExpiry} />;
}

/**
 * A row from a job only loses its mark, and the question says that the job stays. A typed row is
 * removed from the memo table. The two must not be mixed up: the id of a job's row is made up for
 * the register and names no memo.
 */
async function remove({ id, eventId, client, title }: PermitTrackerRecord): Promise<void> {
  const note = eventId ? '\n일정과 장부는 그대로 남습니다.' : '';
  const text = `[${client}] ${title} 항목을 대장에서 삭제할까요?${note}`;
  if (await confirmAction({ text, danger: true }))
    await (eventId ? stopTracking(eventId) : deleteSignPermitRecord(id));
}

/**
 * The right to edit is asked for job rows only. A typed row has no eventId, so event is undefined
 * and the button shows; it shows as well when the job can't be found.
 */
function mayRemove({ eventId }: PermitTrackerRecord): boolean {
  const event = eventId && findRow('cal_events', eventId);
  return !event || canEditEvent(event);
}

/**
 * The date and the kind of message are chosen together by nextNotice, so that the text can't speak
 * of a permit while it names the day of the warranty.
 */
function copyNotice(row: PermitTrackerRecord) {
  const { expiry, isPermit, isSafetyCheck } = nextNotice(row);
  return copyPermitRenewalKakaoMsg(row.client, row.title, expiry, isPermit, isSafetyCheck);
}

const Actions = ({ row }: { row: PermitTrackerRecord }) => (
  <>
    <SmallButton onClick={() => copyNotice(row)}>💬 안내문 카톡복사</SmallButton>
    {mayRemove(row) && <SmallButton icon="✕" title="삭제" onClick={() => remove(row)} />}
  </>
);

/**
 * Warranty and Permit take the record itself as their argument, which is why they can stand as
 * cell functions without a wrapper.
 */
const COLUMNS: Column<PermitTrackerRecord>[] = [
  {
    header: '거래처 / 점포명',
    width: 128,
    card: 'title',
    cell: ({ client }) => (
      <b>
        <Icon emoji="🏢" /> {client}
      </b>
    ),
  },
  {
    header: '간판 종류 · 규격',
    card: 'plain',
    // Empty parts are dropped before joining, so a sign without a memo shows its date alone, with
    // no dot after it.
    cell: ({ title, installDate, memo }) => (
      <>
        {title}
        <small title="시공/허가일 · 비고">{[installDate, memo].filter(Boolean).join(' · ')}</small>
      </>
    ),
  },
  { header: '🛠️ 무상 A/S (1년)', width: 158, card: 'plain', cell: Warranty },
  { header: '🏛️ 허가·점검 만기 (3년)', width: 158, card: 'plain', cell: Permit },
  {
    header: '고객 영업·안내',
    width: 166,
    align: 'right',
    card: 'actions',
    cell: (row) => <Actions row={row} />,
  },
];

const EMPTY = (
  <EmptyState>
    <p>등록된 허가·A/S 만기 현장이 없습니다.</p>
    <p>
      상단 입력란에서 등록하거나 <b>일정 등록창의 [🏛️ 허가 · A/S 만기]</b>를 선택하면 자동으로 이 대장에
      쌓입니다!
    </p>
  </EmptyState>
);

/**
 * The result of useObservable isn't needed here: the call ties this form to the draft, so that the
 * fields are drawn again when the draft is cleared after a successful entry. Enter in the title or
 * the memo runs the same command as the button.
 */
function NewRecord() {
  useObservable(permitForm);
  return (
    <FoldedOnPhone title="➕ 시공 현장 등록">
      <FormGrid columns={5} class="permit-form">
        <Field id="pmt-client" label="거래처 / 점포명" required>
          <PartyInput side="any" {...permitForm.bind('client')} />
        </Field>
        <Field id="pmt-title" label="간판 종류 · 규격" required>
          <TextInput
            {...permitForm.bind('title')}
            placeholder="예: 전면 채널간판 4,200×950"
            onEnter={addSignPermitTrackerRecord}
          />
        </Field>
        <Field id="pmt-install-date" label="시공/허가일">
          <DateInput {...permitForm.bind('installDate')} />
        </Field>
        <Field id="pmt-type" label="관리 종류">
          <Select {...permitForm.bind('type')} options={TRACKED_KINDS} />
        </Field>
        <Field id="pmt-memo" label="비고">
          <TextInput {...permitForm.bind('memo')} onEnter={addSignPermitTrackerRecord} />
          <Button onClick={() => addSignPermitTrackerRecord()}>등록</Button>
        </Field>
      </FormGrid>
    </FoldedOnPhone>
  );
}

export function PermitPane() {
  const rows = usePermitRows();
  // Counted from the same rows that the table shows, and again at every render, since the results
  // depend on today as well as on the rows.
  const { permits, due, underWarranty } = countPermits(rows);
  return (
    <Stack id="scp-pane-permit" grow>
      <NewRecord />
      <KpiRow id="scp-permit-kpi-row">
        <Kpi label="총 사후관리 현장" value={`${rows.length}곳`} />
        <Kpi label="옥외광고물 3년 허가/점검" value={`${permits}건`} />
        <Kpi label="연장안내 필요 (D-60 이내)" value={`${due}건`} tone={due > 0 && 'warn'} />
        <Kpi label="무상 A/S 보증기간 내" value={`${underWarranty}건`} />
      </KpiRow>
      <DataTable id="scp-permit-table-wrap" grow rows={rows} columns={COLUMNS} empty={EMPTY} />
    </Stack>
  );
}
