/*
 * Draws the message board: a row of tabs with counts, a composer, and the list that belongs to the
 * open tab. The open tab lives outside the component, so a press on a tab changes that state and
 * an emitter has the board drawn again. The lists read their memos while rendering, which is why
 * the board subscribes on their behalf. What is done on a post-it goes by its id to functions
 * elsewhere, and the result comes back through the same subscriptions.
 */
import './board.css';
import type { ComponentChildren } from 'preact';
import { convertMemoToEvent } from '../../calendar/event-modal/open';
import { userChanged } from '../../core/app-events';
import type { Memo } from '../../core/types';
import { formatDateYMD } from '../../core/values/dates';
import { cx, EmptyState, Icon, quietEmoji, useEmitter, useObservable } from '../../ui';
import { toggleOfficeChatPanel } from '../chat/actions';
import { chatPanel } from '../chat/state';
import { countLabel, useUnreadChats } from '../chat/window/launcher';
import { sentAt } from '../members/message';
import { Pictures } from '../members/picture';
import { usePostits } from '../members/use-memos';
import { noteFilter } from '../notes/actions';
import { NoteList, shownNotes } from '../notes/note-list';
import { notes } from '../notes/rules';
import { Archive, archivedMemos } from './archive';
import { Composer } from './composer';
import { openMemoDetailModal } from './detail-modal';
import {
  cycleMemoColor,
  deleteMemoItem,
  normalizePostitColor,
  postits,
  toggleMemoDone,
  toggleMemoPin,
} from './postits';
import { heightOf, postitWidths, resizePostit, togglePostitFullWidth, widthOf } from './sizes';
import { type BoardTab, boardChanged, openTab, showBoardTab } from './state';

/**
 * The value of axes serves twice: it completes the CSS class of the grip and tells resizePostit
 * which directions the drag may change.
 */
const GRIPS = [
  { axes: 'x', title: '좌우 드래그 가로 조절 (더블클릭: 전체폭)' },
  { axes: 'y', title: '상하 드래그 높이 조절' },
  { axes: 'xy', title: '드래그 크기 조절' },
] as const;

function Postit({ memo, index, isAlone }: { memo: Memo; index: number; isAlone: boolean }) {
  const { id, is_pinned, is_done, owner_name, content } = memo;
  // The returned value is not needed. The call has this card drawn again when its own entry in the
  // widths changes, since widthOf below is a plain function that subscribes to nothing.
  useObservable(postitWidths, (widths) => widths[id]);
  // Where isOn is left out, aria-pressed is not rendered at all, so the pin is announced as a
  // toggle and the other tools as plain buttons. An unpinned memo passes false, which is rendered.
  const action = (title: string, icon: string, run: (id: string) => unknown, isOn?: boolean) => (
    <button title={title} aria-label={title} aria-pressed={isOn} onClick={() => run(id)}>
      {quietEmoji(icon)}
    </button>
  );
  return (
    <article
      class={cx('postit', is_done && 'done', is_pinned && 'pinned')}
      data-id={id}
      style={{
        backgroundColor: normalizePostitColor(memo.color, index),
        width: widthOf(memo, isAlone),
        height: heightOf(memo),
      }}
    >
      <p class="postit-text" title="클릭하여 전체 내용 보기 / 수정" onClick={() => openMemoDetailModal(id)}>
        {content}
      </p>
      <Pictures memo={memo} title="포스트잇 첨부 이미지" class="postit-picture" />
      <footer>
        <input
          type="checkbox"
          title="완료 체크"
          aria-label="완료 체크"
          checked={Boolean(is_done)}
          onChange={() => toggleMemoDone(id)}
        />
        <span class="postit-meta">
          {owner_name || '관리자'}
          {sentAt(memo) > 0 && ` · ${formatDateYMD(sentAt(memo)).slice(5)}`}
        </span>
      </footer>
      <div class="postit-tools">
        {action('가로 폭 전환', '↔', togglePostitFullWidth)}
        {action('일정으로 변환', '📅', convertMemoToEvent)}
        {action('상세 보기', '🔍', openMemoDetailModal)}
        {action('색상 변경', '🎨', cycleMemoColor)}
        {action('상단 고정', '📌', toggleMemoPin, Boolean(is_pinned))}
        {action('삭제', '✕', deleteMemoItem)}
      </div>
      {GRIPS.map(({ axes, title }) => (
        <span
          key={axes}
          class={`postit-grip along-${axes}`}
          title={title}
          onPointerDown={(press) => resizePostit(press, id, axes)}
          onDblClick={() => togglePostitFullWidth(id)}
        />
      ))}
    </article>
  );
}

function Postits({ scope }: { scope: 'work' | 'personal' }) {
  // Taken anew at each rendering. A card is told whether it is the sole one in its list, because
  // its width depends on that.
  const memos = postits()[scope];
  if (!memos.length) {
    return <EmptyState>등록된 {scope === 'work' ? '공용' : '개인'} 포스트잇이 없습니다.</EmptyState>;
  }
  return (
    <>
      {memos.map((memo, index) => (
        <Postit key={memo.id} memo={memo} index={index} isAlone={memos.length === 1} />
      ))}
    </>
  );
}

/**
 * After the two early returns the tab can only be 'work' or 'personal', which are also the keys of
 * postits(). For notes this counts what the list shows, while the pill on the tab counts the
 * unread ones.
 */
function countOf(tab: BoardTab): string {
  if (tab === 'dm') return `${shownNotes().length}통`;
  if (tab === 'trash') return `${archivedMemos().length}건`;
  return `${postits()[tab].length}장`;
}

/**
 * Nothing is rendered at zero, so an element with this id exists only while there is something to
 * count.
 */
const Pill = ({ id, count }: { id: string; count: number }) =>
  count > 0 ? (
    <b id={id} class="count-pill">
      {countLabel(count)}
    </b>
  ) : null;

/**
 * A component of its own, so that a new chat message redraws this button and not the whole board.
 */
function ChatButton() {
  const unread = useUnreadChats();
  // Reduced to a boolean: a change from one open view of the panel to another makes no difference
  // here.
  const isOpen = useObservable(chatPanel, ({ view }) => view !== 'closed');
  return (
    <button
      id="btn-inline-open-chat"
      class={cx(isOpen && 'active', unread > 0 && 'has-unread')}
      title="사무실 멤버 실시간 채팅창 열기"
      aria-label={unread > 0 ? `채팅 ${countLabel(unread)}` : '채팅'}
      onClick={() => toggleOfficeChatPanel()}
    >
      <Icon emoji="💬" />
      <span class="board-wide"> 채팅</span> <Pill id="memo-chat-inline-unread" count={unread} />
    </button>
  );
}

/**
 * The components must be created outside Board. Made while it renders, they would be new types
 * each time, and Preact would unmount and rebuild the list. The wrappers for 'work' and 'personal'
 * are two different types, so a change between these tabs starts with fresh cards.
 */
const LISTS: Record<BoardTab, () => ReturnType<typeof NoteList>> = {
  work: () => <Postits scope="work" />,
  personal: () => <Postits scope="personal" />,
  dm: NoteList,
  trash: Archive,
};

export function Board() {
  usePostits();
  // The open tab, the current user and the note filter are read by plain calls during rendering.
  // Without these emitters, a press on a tab would change the state but not the screen.
  useEmitter(boardChanged, userChanged, noteFilter);
  const current = openTab();
  // Called as a function, not used as a component: it closes over the open tab and would otherwise
  // be a new type at each rendering.
  const tab = (key: BoardTab, label: string, title?: string, pill?: ComponentChildren) => (
    <button
      class={cx('memo-tab-btn', key === current && 'active')}
      data-memoscope={key}
      title={title}
      aria-pressed={key === current}
      onClick={() => showBoardTab(key)}
    >
      {quietEmoji(label)} {pill}
    </button>
  );
  // The capital letter matters: JSX would take a lowercase name for an HTML element.
  const List = LISTS[current];
  // The composer is keyed by the tab, so another tab gets a new instance, at rest, instead of one
  // that still belongs to the previous draft. The archive has none, as nothing is written there.
  return (
    <div class="memo-board">
      <header class="memo-board-head">
        {tab('work', '공용')}
        {tab('personal', '개인')}
        {tab('dm', '쪽지', undefined, <Pill id="memo-dm-unread-badge" count={notes().unread.length} />)}
        {tab(
          'trash',
          '보관',
          '삭제한 포스트잇·쪽지 30일 임시보관',
          <Pill id="memo-trash-tab-badge" count={archivedMemos().length} />,
        )}
        <span class="spacer" />
        <span id="memo-count-badge">{countOf(current)}</span>
        <ChatButton />
      </header>
      {current !== 'trash' && <Composer key={current} tab={current} />}
      <div id="memo-list-container" class={`board-${current}`}>
        <List />
      </div>
    </div>
  );
}
