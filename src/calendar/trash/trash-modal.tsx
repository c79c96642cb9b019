import './trash.css';
import type { ComponentChildren } from 'preact';
import { useState } from 'preact/hooks';
import { readableMemo } from '../../books/visibility';
import { userChanged } from '../../core/app-events';
import { command } from '../../core/command';
import type { CalendarEvent, Memo } from '../../core/types';
import {
  Badge,
  Button,
  closeModal,
  EmptyState,
  Hint,
  Modal,
  Spacer,
  showModal,
  useEmitter,
  useRows,
} from '../../ui';
import { getMemoArchiveRemainInfo, purgeExpiredArchivedMemos } from './memo-archive';
import {
  emptyAllTrash,
  permanentDeleteTrashItem,
  restoreTrashItem,
  type TrashKind,
  trashItems,
} from './trash';

const ID = 'trash-modal';
/** Deleted events never expire, so the list can be years long. */
const PAGE_SIZE = 200;

export const openTrashModal = command('openTrashModal', () => {
  void purgeExpiredArchivedMemos();
  showModal(ID);
});

interface RowProps {
  kind: TrashKind;
  id: string;
  detail: string;
  children: ComponentChildren;
}

const Row = ({ kind, id, detail, children }: RowProps) => (
  <li data-id={id}>
    <div>
      <h3>{children}</h3>
      <p class="hint truncate">{detail}</p>
    </div>
    <Button size="sm" onClick={() => restoreTrashItem(kind, id)}>
      ♻️ 1초 복구
    </Button>
    {/* The second half of a double click would land on the row that has moved up. */}
    <Button
      size="sm"
      variant="danger"
      onClick={({ detail }) => detail < 2 && permanentDeleteTrashItem(kind, id)}
    >
      ✕ 영구삭제
    </Button>
  </li>
);

const eventRow = (event: CalendarEvent) => (
  <Row
    key={event.id}
    kind="event"
    id={event.id}
    detail={`${event.client_name ? `🏢 ${event.client_name} · ` : ''}${readableMemo(event) || '상세메모 없음'}`}
  >
    📅 [일정 · {event.start_date}] {event.title}
  </Row>
);

const memoCaption = ({ scope, content }: Memo) =>
  scope === 'supplier_cfg'
    ? '🏢 [설정] 초기화한 업체정보·로고·도장'
    : `📌 [포스트잇 · ${scope === 'work' ? '공용' : '개인'}] ${content?.slice(0, 40) ?? ''}`;

function memoRow(memo: Memo) {
  const { badgeText, remainDays, delDateStr } = getMemoArchiveRemainInfo(memo);
  const detail = `작성자: ${memo.owner_name || '관리자'} · 삭제일: ${delDateStr} (30일 경과 시 자동삭제)`;
  return (
    <Row key={memo.id} kind="memo" id={memo.id} detail={detail}>
      {memoCaption(memo)} <Badge tone={remainDays <= 1 && 'danger'}>{badgeText}</Badge>
    </Row>
  );
}

function TrashList() {
  useRows('cal_events', 'cal_memos');
  useEmitter(userChanged);
  const [limit, setLimit] = useState(PAGE_SIZE);
  const { event: events, memo: memos } = trashItems();
  return (
    <div id="trash-list-container">
      <ul>
        {events.slice(0, limit).map(eventRow)}
        {memos.map(memoRow)}
      </ul>
      {events.length > limit && (
        <Button onClick={() => setLimit(limit + PAGE_SIZE)}>일정 {events.length - limit}건 더 보기</Button>
      )}
      {!events.length && !memos.length && <EmptyState icon="🗑️">휴지통이 비어 있습니다.</EmptyState>}
    </div>
  );
}

export const TrashModal = () => (
  <Modal
    id={ID}
    class="trash"
    width="720px"
    closeOnEscape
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
