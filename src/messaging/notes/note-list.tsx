/*
 * Draws the board of notes: a bar with the direction filter, then one card for each note. The
 * lists come from `notes()` and the chosen direction from the shared `noteFilter`; shownNotes
 * joins the two, and NoteList passes each memo on to Note, which asks Receipt for the state of a
 * sent one. The components keep no state of their own, so the buttons hand the memo's id to
 * actions that change the shared data.
 */
import { convertMemoToEvent } from '../../calendar/event-modal/open';
import type { Memo } from '../../core/types';
import { fmtDt } from '../../core/values/dates';
import { cx, EmptyState, Segmented, SmallButton, useObservable } from '../../ui';
import { openMemoDetailModal } from '../board/detail-modal';
import { deleteMemoItem } from '../board/postits';
import { selectedText } from '../chat/actions';
import { isWaiting } from '../members/delivery';
import { isDmFromMe, isReadByMe, parseDmMeta } from '../members/message';
import { Pictures } from '../members/picture';
import { readersOf } from '../members/receipts';
import { previewSecretaryVoice } from '../voices/play';
import { markAllDmsRead, markDmAsRead, noteFilter, replyToDmSender, takeBackNote } from './actions';
import { isForAll, notes } from './rules';

/**
 * Waiting is tested before the readers are counted, because a queued note without readers would
 * otherwise be shown as sent.
 */
function Receipt({ memo }: { memo: Memo }) {
  if (isWaiting(memo)) {
    return (
      <span class="dm-receipt" title="인터넷에 연결되면 전송됩니다">
        전송 대기
      </span>
    );
  }
  const readers = readersOf(memo);
  if (!readers.length) return <span class="dm-receipt">전송됨</span>;
  // The number is added for notes to everybody: three readers give "✓ 읽음 3" there, but a plain "✓
  // 읽음" on a note to one member.
  return (
    <span class="dm-receipt read" title={`읽은 멤버: ${readers.join(', ')}`}>
      ✓ 읽음{isForAll(memo) && ` ${readers.length}`}
    </span>
  );
}

function Note({ memo }: { memo: Memo }) {
  const isMine = isDmFromMe(memo);
  const isUnread = !isReadByMe(memo);
  const to = isForAll(memo) ? '전체' : parseDmMeta(memo).toName;
  const sender = memo.owner_name || '관리자';
  // Where `fmtDt` begins like 2026-03-10, `slice(5)` drops the year and the one hyphen left
  // becomes a slash: 03/10. A click on the text that ends a selection opens nothing, so words can
  // be copied from a card.
  return (
    <article class={cx('dm-card', isMine ? 'sent' : 'received', isUnread && 'unread')} data-id={memo.id}>
      <header>
        <span class="dm-direction">{isMine ? '보냄' : '받음'}</span>
        <b class="truncate">{isMine ? to : sender}</b>
        <small class="truncate">
          ({isMine ? `나 → ${to}` : `${sender} → ${isForAll(memo) ? '전체' : '나'}`})
        </small>
        {isMine ? <Receipt memo={memo} /> : isUnread && <span class="dm-new">새 쪽지</span>}
        <time>{fmtDt(memo.created_at).slice(5).replace('-', '/')}</time>
      </header>
      <p class="dm-card-body" onClick={() => void (selectedText() || openMemoDetailModal(memo.id))}>
        {memo.content}
      </p>
      <Pictures memo={memo} title="쪽지 첨부 이미지" class="postit-picture" />
      <footer>
        {isUnread && <SmallButton onClick={() => markDmAsRead(memo.id)}>✓ 확인</SmallButton>}
        {!isMine && <SmallButton onClick={() => replyToDmSender(sender, memo.id)}>↩ 답장</SmallButton>}
        <SmallButton variant="ghost" onClick={() => convertMemoToEvent(memo.id)}>
          일정등록
        </SmallButton>
        <span class="spacer" />
        {isMine && (
          <SmallButton variant="ghost" title="받은 분에게서도 지우기" onClick={() => takeBackNote(memo.id)}>
            회수
          </SmallButton>
        )}
        <SmallButton icon="✕" title="보관함으로 이동" onClick={() => deleteMemoItem(memo.id)} />
      </footer>
    </article>
  );
}

/**
 * For `in` and `out` two booleans are compared: `out` keeps notes where "from me" is true, `in`
 * those where it is false. The order of `notes()`, unread first, is kept.
 */
export function shownNotes(): readonly Memo[] {
  const filter = noteFilter.get();
  return notes().all.filter((memo) => filter === 'all' || isDmFromMe(memo) === (filter === 'out'));
}

export function NoteList() {
  // This subscription redraws the list when the filter changes; the plain `get` in shownNotes does
  // not subscribe.
  const filter = useObservable(noteFilter);
  const { all, unread } = notes();
  const shown = shownNotes();
  return (
    <>
      <div class="board-bar">
        <Segmented
          variant="chips"
          value={filter}
          onChange={noteFilter.set}
          options={{
            all: `전체 ${all.length}`,
            in: unread.length ? `받은쪽지 (${unread.length})` : '받은쪽지',
            out: '보낸쪽지',
          }}
        />
        <span class="spacer" />
        {unread.length > 0 && (
          <SmallButton variant="ghost" title="모두 읽음" onClick={() => markAllDmsRead()}>
            ✓<span class="board-wide"> 모두 읽음</span>
          </SmallButton>
        )}
        <SmallButton
          icon="🔊"
          title="클릭하여 현재 내 직급 알림 음성 미리듣기"
          aria-label="음성미리듣기"
          onClick={() => previewSecretaryVoice()}
        />
      </div>
      {shown.length ? (
        shown.map((memo) => <Note key={memo.id} memo={memo} />)
      ) : (
        <EmptyState>
          주고받은 쪽지가 없습니다.
          <p class="hint">위에서 받는 멤버를 선택해 간단한 업무 전달이나 이미지 쪽지를 보내보세요.</p>
        </EmptyState>
      )}
    </>
  );
}
