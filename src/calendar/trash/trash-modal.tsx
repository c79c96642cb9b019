/*
 * Shows the trash as one list of deleted events and memos, with buttons to restore a row, delete
 * it for good or empty everything. The rows are derived from trashItems, which has already left
 * out what the present user may not bring back; here the two kinds are merged by time of deletion.
 * Opening the modal also starts the purge of expired memos without waiting for it. The buttons
 * hand kind and id to the commands in trash.ts, and the list draws itself again when events, memos
 * or the user change.
 */
import './trash.css';
import { DELETED_CARD_SCOPE } from '../../books/party/deleted-cards';
import { SUPPLIER_MEMO_SCOPE } from '../../books/profile';
import { readable } from '../../books/readable';
import { userChanged } from '../../core/app-events';
import { command } from '../../core/command';
import { derived } from '../../core/data/derived';
import { perRecord } from '../../core/data/event-views';
import type { CalendarEvent, Memo } from '../../core/types';
import { instant } from '../../core/values/dates';
import {
  Badge,
  Button,
  type Column,
  closeModal,
  DataTable,
  EmptyState,
  Hint,
  Modal,
  SmallButton,
  Spacer,
  showModal,
  useEmitter,
  useRows,
} from '../../ui';
import { getMemoArchiveRemainInfo, memoDeletedAt, purgeExpiredArchivedMemos } from './memo-archive';
import { emptyAllTrash, permanentDeleteTrashItem, restoreTrashItem, trashItems } from './trash';

const ID = 'trash-modal';
export const openTrashModal = command('openTrashModal', () => {
  void purgeExpiredArchivedMemos();
  showModal(ID);
});

/**
 * The kind tells which of the two fields is there, and goes with the id to the trash commands,
 * which look the item up again by both.
 */
type Row = { kind: 'event'; id: string; event: CalendarEvent } | { kind: 'memo'; id: string; memo: Memo };

const eventRow = perRecord((event: CalendarEvent): Row => ({ kind: 'event', id: event.id, event }));
const memoRow = perRecord((memo: Memo): Row => ({ kind: 'memo', id: memo.id, memo }));

/** Deleted events never expire, so the list can be years long: what was deleted last comes first, of either kind. */
const trashRows = derived([trashItems], (): Row[] => {
  // The events arrive newest first from trashItems and the memos are sorted to match below; the
  // merge relies on both orders. toSorted makes a copy, so the splice further down never touches
  // the shared memo list.
  const { event: events, memo } = trashItems();
  const memos = memo.toSorted((a, b) => memoDeletedAt(b) - memoDeletedAt(a));
  const rows = events.flatMap((event): Row[] => {
    // The first memo that is not newer than this event. Those before it were deleted later and go
    // above; at an equal time the event comes first.
    const next = memos.findIndex((memo) => memoDeletedAt(memo) <= instant(event.updated_at));
    // With -1 all memos left are newer, so all are taken. For events at 18 and 8 o'clock and memos
    // at 20 and 12, the first event takes the memo of 20, the second that of 12: 20, 18, 12, 8.
    const later = memos.splice(0, next < 0 ? memos.length : next);
    return [...later.map(memoRow), eventRow(event)];
  });
  // What is still in the list is no newer than the last event, or there was no event at all.
  return [...rows, ...memos.map(memoRow)];
});

/** Of what the present user may bring back. */
export function lastDeletedAt(): number {
  const [last] = trashRows();
  if (!last) return 0;
  return last.kind === 'event' ? instant(last.event.updated_at) : memoDeletedAt(last.memo);
}

function EventText({ event }: { event: CalendarEvent }) {
  const { title, description } = readable(event);
  return (
    <div>
      <h3>
        📅 [일정 · {event.start_date}] {title}
      </h3>
      <p class="hint truncate">
        {event.client_name ? `🏢 ${event.client_name} · ` : ''}
        {description || '상세메모 없음'}
      </p>
    </div>
  );
}

/**
 * A reset supplier profile and a deleted client card lie in the trash as memos too, told apart by
 * scope alone. A real memo shows at most 40 characters of its content.
 */
function memoCaption({ scope, title, content }: Memo): string {
  if (scope === SUPPLIER_MEMO_SCOPE) return '🏢 [설정] 초기화한 업체정보·로고·도장';
  if (scope === DELETED_CARD_SCOPE) return `🏢 [거래처 카드] ${title}`;
  return `📌 [포스트잇 · ${scope === 'work' ? '공용' : '개인'}] ${content?.slice(0, 40) ?? ''}`;
}

function MemoText({ memo }: { memo: Memo }) {
  const { badgeText, remainDays, delDateStr } = getMemoArchiveRemainInfo(memo);
  return (
    <div>
      <h3>
        {memoCaption(memo)} <Badge tone={remainDays <= 1 && 'danger'}>{badgeText}</Badge>
      </h3>
      <p class="hint truncate">
        {memo.scope === DELETED_CARD_SCOPE ? '삭제한 사람' : '작성자'}: {memo.owner_name || '관리자'} ·
        삭제일: {delDateStr} (30일 경과 시 자동삭제)
      </p>
    </div>
  );
}

const COLUMNS: Column<Row>[] = [
  {
    header: '삭제한 항목',
    cell: (row) => (
      <div class="trash-row">
        {row.kind === 'event' ? <EventText event={row.event} /> : <MemoText memo={row.memo} />}
        <SmallButton onClick={() => restoreTrashItem(row.kind, row.id)}>♻️ 1초 복구</SmallButton>
        {/* The second half of a double click would land on the row that has moved up. */}
        <SmallButton
          variant="danger"
          onClick={({ detail }) => detail < 2 && permanentDeleteTrashItem(row.kind, row.id)}
        >
          ✕ 영구삭제
        </SmallButton>
      </div>
    ),
  },
];

function TrashList() {
  useRows('cal_events', 'cal_memos');
  useEmitter(userChanged);
  return (
    <DataTable
      grow
      id="trash-list-container"
      class="card-list"
      cards={false}
      rows={trashRows()}
      columns={COLUMNS}
      empty={<EmptyState icon="🗑️">휴지통이 비어 있습니다.</EmptyState>}
    />
  );
}

export const TrashModal = () => (
  <Modal
    id={ID}
    class="trash"
    width="720px"
    closesUnasked
    title="🗑️ 휴지통 (실수로 삭제한 일정 · 포스트잇 1초 복구)"
    footer={
      <>
        <Button id="btn-empty-trash" variant="danger" onClick={() => emptyAllTrash()}>
          🧹 휴지통 완전히 비우기
        </Button>
        <Spacer />
        <Button onClick={() => closeModal(ID)}>닫기</Button>
      </>
    }
  >
    <Hint>
      삭제된 일정 및 포스트잇(삭제 후 30일간 임시보관 후 자동 영구삭제)이 보관되어 있습니다. <b>[♻️ 복구]</b>{' '}
      버튼을 누르면 원래 자리로 즉시 되살아납니다.
    </Hint>
    <TrashList />
  </Modal>
);
