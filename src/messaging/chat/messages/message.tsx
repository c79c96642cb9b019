/*
 * Draws one message: avatar and sender for those of others, the bubble, its time, and for own
 * messages a receipt. `Message` holds one piece of state, whether the row's tools are shown; the
 * rest comes in as props or is worked out from the memo. `Bubble` picks a form by content,
 * `Receipt` by delivery and reading, and `Tools` passes the message's id to the chat actions. The
 * row carries that id as `data-chatid`, by which the list finds it for scrolling and for the
 * context menu.
 */
import { useRef, useState } from 'preact/hooks';
import type { Memo } from '../../../core/types';
import { Icon, usePressOutside } from '../../../ui';
import { isJumboEmojiOnly, PICTURE_ONLY, parseChatStickerContent } from '../../members/content';
import { isWaiting } from '../../members/delivery';
import { isDmFromMe, isSameNameOtherPcMsg, parseDmMeta } from '../../members/message';
import { Pictures } from '../../members/picture';
import {
  copyOfficeChatMessage,
  deleteOfficeChatMessage,
  mayDelete,
  pinOfficeChatNotice,
  planFromMessage,
  promoteChatToPostit,
  setOfficeChatReplyTarget,
} from '../actions';
import { jumpToOfficeChatMessage, splitAtMatches } from '../search/search';

/**
 * A new prop has to be added to the inputs compared in `useRowCache` too, or a change in it won't
 * redraw the row.
 */
export interface MessageProps {
  memo: Memo;
  /** "오후 3:07" */
  time: string;
  /** Members who haven't read it, and those who have. */
  unread: number;
  readers: readonly string[];
  /**
   * Empty unless this message matches the search.
   */
  query: string;
  isFocused: boolean;
}

/**
 * Matches stand at the odd places: "abcab" searched for "b" comes as "a", "b", "ca", "b" and "". A
 * text without a match is a single piece at place 0 and stays unmarked.
 */
const Marked = ({ text, query }: { text: string; query: string }) => (
  <>
    {splitAtMatches(text, query).map((piece, i) =>
      i % 2 ? (
        <mark key={i} class="chat-search-hl">
          {piece}
        </mark>
      ) : (
        piece
      ),
    )}
  </>
);

/**
 * Tries the forms from the most special to the plainest: sticker, large emoji, then the ordinary
 * bubble, which alone has room for a quote and pictures.
 */
function Bubble({ memo, query }: Pick<MessageProps, 'memo' | 'query'>) {
  const { content = '', image_data } = memo;
  const { replyTo } = parseDmMeta(memo);
  // With a picture attached, the content is treated as text, since the sticker form would leave
  // the picture out.
  const sticker = image_data ? undefined : parseChatStickerContent(content);
  if (sticker) {
    const colors = { '--sticker': sticker.accent, '--sticker-bg': sticker.bg };
    return (
      <div class="chat-bubble chat-sticker" style={colors}>
        <i>{sticker.icon}</i>
        <span>
          <Marked text={sticker.text} query={query} />
        </span>
      </div>
    );
  }
  // A reply or a picture rules out the large form, which shows nothing but the content.
  // `PICTURE_ONLY` is content that stands for having no text, so it's neither enlarged here nor
  // printed below.
  if (!image_data && !replyTo && isJumboEmojiOnly(content) && content !== PICTURE_ONLY) {
    return <div class="chat-bubble chat-jumbo">{content}</div>;
  }
  return (
    <div class="chat-bubble">
      {replyTo && (
        <button
          class="chat-reply-quote"
          title="클릭하면 원본 메시지로 이동합니다"
          onClick={() => jumpToOfficeChatMessage(replyTo.id)}
        >
          <b>
            <Icon emoji="↩" /> {replyTo.sender}님에게 답장
          </b>
          <span>{replyTo.text}</span>
        </button>
      )}
      {content !== PICTURE_ONLY && (
        <div class="chat-text">
          <Marked text={content} query={query} />
        </div>
      )}
      <Pictures memo={memo} class="chat-attached-img" title="채팅 첨부 이미지" />
    </div>
  );
}

/**
 * The order matters: a message still waiting to be sent shows that state, whatever the counts say.
 * After that, any number above 0 is shown as it is, and 0 becomes "읽음", with the readers' names in
 * the tooltip if there are any.
 */
function Receipt({ memo, unread, readers }: Pick<MessageProps, 'memo' | 'unread' | 'readers'>) {
  if (isWaiting(memo)) {
    return (
      <span class="chat-unread-num" title="인터넷에 연결되면 전송됩니다">
        전송 대기
      </span>
    );
  }
  if (unread) {
    return (
      <span class="chat-unread-num" title="아직 읽지 않은 멤버 수">
        {unread}
      </span>
    );
  }
  const names = readers.join(', ');
  return (
    <span class="chat-read-done" title={names ? `읽은 멤버: ${names}` : '읽음'}>
      읽음
    </span>
  );
}

/**
 * The buttons rely on the row for being shown and hidden; only the one for deleting depends on the
 * memo, through `mayDelete`.
 */
const Tools = ({ memo: { id, is_pinned }, memo }: Pick<MessageProps, 'memo'>) => (
  <div class="chat-quick-tools">
    <button title="이 말풍선에 답장(인용)" onClick={() => setOfficeChatReplyTarget(id)}>
      <Icon emoji="↩" /> 답장
    </button>
    <button
      title="내용 복사 (드래그 선택 시 선택 영역만 복사)"
      // The press would clear the selection.
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => copyOfficeChatMessage(id)}
    >
      <Icon emoji="📋" /> 복사
    </button>
    <button
      title={is_pinned ? '상단 공지 내리기' : '채팅방 상단 공지로 고정'}
      onClick={() => pinOfficeChatNotice(id)}
    >
      <Icon emoji="📢" /> {is_pinned ? '해제' : '공지'}
    </button>
    <button title="이 대화를 달력 일정으로 등록" onClick={() => planFromMessage(id)}>
      <Icon emoji="📅" /> 일정
    </button>
    <button title="이 대화를 공용 포스트잇에 붙이기" onClick={() => promoteChatToPostit(id)}>
      <Icon emoji="📌" /> 메모
    </button>
    {mayDelete(memo) && (
      <button title="메시지 삭제" onClick={() => deleteOfficeChatMessage(id)}>
        <Icon emoji="🗑️" />
      </button>
    )}
  </div>
);

export function Message({ memo, time, unread, readers, query, isFocused }: MessageProps) {
  const row = useRef<HTMLDivElement>(null);
  const [hasTools, setTools] = useState(false);
  // This is what closes the tools after a touch, because `onPointerLeave` heeds only the mouse.
  // The callback can use `row.current!`, as the row is in the page for as long as its tools are
  // open.
  usePressOutside(
    (pressed) => row.current!.contains(pressed),
    () => setTools(false),
    hasTools,
  );
  const isMine = isDmFromMe(memo);
  // An empty name becomes "관리자". One made of spaces passes here, and the avatar then falls back to
  // "멤". The avatar spreads the name into code points, so that an emoji in first place isn't cut
  // in half.
  const sender = memo.owner_name || '관리자';
  const reply = () => setOfficeChatReplyTarget(memo.id);
  // Built once and placed on the inner side of the bubble: before it in own messages, after it in
  // those of others.
  const meta = (
    <div class="chat-meta-col" onDblClick={reply}>
      {isMine && <Receipt memo={memo} unread={unread} readers={readers} />}
      <span
        class="chat-time"
        title={isSameNameOtherPcMsg(memo) ? '같은 이름의 다른 기기에서 보낸 메시지입니다' : undefined}
      >
        {time}
      </span>
    </div>
  );
  return (
    <div
      class={`chat-msg-row ${isMine ? 'mine' : 'theirs'}${isFocused ? ' is-search-focus' : ''}`}
      data-chatid={memo.id}
      ref={row}
      onPointerEnter={({ pointerType }) => void (pointerType === 'mouse' && setTools(true))}
      onPointerLeave={({ pointerType }) => void (pointerType === 'mouse' && setTools(false))}
      // A finger has no way to stay above it.
      onClick={() => setTools(true)}
    >
      {!isMine && (
        <span class="chat-avatar" title={sender} onDblClick={reply}>
          {[...sender.trim()][0] ?? '멤'}
        </span>
      )}
      <div class="chat-bubble-col">
        {!isMine && <div class="chat-sender-name">{sender}</div>}
        <div class="chat-bubble-line">
          {isMine && meta}
          <Bubble memo={memo} query={query} />
          {!isMine && meta}
        </div>
      </div>
      {hasTools && <Tools memo={memo} />}
    </div>
  );
}
