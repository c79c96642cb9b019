/*
 * Shows the pinned message of the chosen room above the list, folded or in full, with buttons to
 * jump to it and to take it down. The notice is worked out from the room's messages on each
 * drawing, while `chat` holds the room and whether the notice is unfolded.
 */
import type { Memo } from '../../../core/types';
import { instant } from '../../../core/values/dates';
import { cx, Icon, quietEmoji, useObservable } from '../../../ui';
import { formatChatHumanPreview } from '../../members/content';
import { useChatMessages } from '../../members/use-memos';
import { pinOfficeChatNotice } from '../actions';
import { roomOf } from '../rooms';
import { jumpToOfficeChatMessage } from '../search/search';
import { chat } from '../state';

/** Two devices may have pinned one each. */
const lastChanged = (memos: readonly Memo[]) =>
  [...memos].sort((a, b) => instant(b.updated_at) - instant(a.updated_at))[0];

export function NoticeBar() {
  useChatMessages();
  const { target, isNoticeOpen } = useObservable(chat);
  // With nothing pinned, the first element of the empty array is undefined. Of two pinned
  // messages, changed at 10:00 and 10:05, the second is shown.
  const notice = lastChanged(roomOf(target).messages.filter((memo) => memo.is_pinned));
  // The outer element is drawn even without a notice, merely hidden. The popped-out window copies
  // its inner markup by id and then gets an empty string.
  return (
    <div id="office-chat-notice-bar" class={cx(!notice && 'hidden', isNoticeOpen && 'expanded')}>
      {notice && (
        <>
          <button
            class="chat-notice-text"
            title="클릭하여 공지 전문 펼치기/접기"
            aria-expanded={isNoticeOpen}
            onClick={() => chat.patch({ isNoticeOpen: !isNoticeOpen })}
          >
            <Icon emoji="📢" /> <b>[공지]</b>{' '}
            {notice.content ? formatChatHumanPreview(notice.content) : quietEmoji('📷 사진 공지')}
          </button>
          <button title="원본 대화 위치로 이동" onClick={() => jumpToOfficeChatMessage(notice.id)}>
            이동
          </button>
          <button title="상단 공지 내리기" onClick={() => pinOfficeChatNotice(notice.id)}>
            내리기
          </button>
        </>
      )}
    </div>
  );
}
