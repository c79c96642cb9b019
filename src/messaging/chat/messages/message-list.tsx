/*
 * Draws the messages of the open room, oldest first, with a divider before each new day, and
 * decides where the list is scrolled to. `MessageList` takes the room from the `chat` store and
 * asks `useRowCache` for each row, which reuses the old element if nothing in it changed.
 * `useScrolling` keeps the list at its end while it grows, unless the reader has moved away or
 * selected text, and answers `scrollRequested`, which asks for the end or for the focused message.
 */
import type { VNode } from 'preact';
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { userChanged } from '../../../core/app-events';
import type { Memo } from '../../../core/types';
import { formatDateYMD, formatTimeHM, WEEKDAYS } from '../../../core/values/dates';
import { isLoggedOut } from '../../../people/device-user';
import { ContextMenu, useEmitter, useLatest, useObservable } from '../../../ui';
import { isWaiting } from '../../members/delivery';
import { memberKey } from '../../members/identity';
import { ALL, sentAt } from '../../members/message';
import { useChatMessages } from '../../members/use-memos';
import { receiptOf, roomOf } from '../rooms';
import { _matchChatMsgQuery, chatSearch } from '../search/search';
import { chat, scrollRequested } from '../state';
import { contextMenuOf } from './context-menu';
import { Message, type MessageProps } from './message';

function dayLabel(at: number): string {
  const date = new Date(at);
  return `${date.getMonth() + 1}월 ${date.getDate()}일 (${WEEKDAYS[date.getDay()]})`;
}

/** On a 12-hour clock: "오후 3:07". */
function timeLabel(at: number): string {
  // Without this, a message with no usable time would be labelled with an hour of 1970.
  if (!at) return '';
  const [hour, minute] = formatTimeHM(at).split(':');
  // The remainder is 0 at midnight and at noon, and `|| 12` turns both into 12: 00:05 gives "오전
  // 12:05", 15:07 gives "오후 3:07".
  return `${Number(hour) < 12 ? '오전' : '오후'} ${Number(hour) % 12 || 12}:${minute}`;
}

interface Drawn {
  inputs: readonly unknown[];
  row: VNode;
}

/** What hasn't changed keeps its element, and Preact skips it: one more message costs one row. */
function useRowCache() {
  const drawn = useRef(new Map<string, Drawn>());
  return (props: MessageProps): VNode => {
    const { memo, time, unread, readers, query, isFocused } = props;
    // Everything a row is drawn from has to be listed here, or it goes stale. `memberKey()` and
    // `isWaiting` aren't props, but can change what a row shows. `image_data` stands beside `memo`
    // so that a picture set on the same object counts as a change. `readers` is joined, since a
    // new array with the same names would never be equal.
    const inputs = [
      ...[memo, memo.image_data, memberKey(), time, unread, readers.join(), query, isFocused],
      isWaiting(memo),
    ];
    const known = drawn.current.get(memo.id);
    if (known && inputs.every((input, i) => input === known.inputs[i])) return known.row;
    const row = <Message key={memo.id} {...props} />;
    drawn.current.set(memo.id, { inputs, row });
    return row;
  };
}

/** Less than this from its end, the list follows new messages. */
const NEAR_END = 80;
/**
 * From here on, the button to the end is shown. With 100px left, the list neither follows nor
 * shows the button.
 */
const FAR_FROM_END = 160;

/**
 * A collapsed selection is only a caret and doesn't count. Moving the list under a real one would
 * disturb the member who is selecting.
 */
const hasSelectionIn = (list: HTMLElement) => {
  const selection = document.getSelection();
  return Boolean(selection && !selection.isCollapsed && list.contains(selection.anchorNode));
};

function useScrolling(focusedId: string) {
  const list = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const isAtEnd = useRef(true);
  const [isFar, setFar] = useState(false);
  // The effect below runs once and would otherwise see the first `focusedId` for good.
  const focused = useLatest(focusedId);

  // Pixels still hidden below: 1000 high, scrolled by 300 and 500 visible leaves 200.
  const restBelow = () => {
    const { scrollHeight, scrollTop, clientHeight } = list.current!;
    return scrollHeight - scrollTop - clientHeight;
  };
  const toEnd = (behavior: ScrollBehavior = 'instant') => {
    // Set here because a list already at its end sends no scroll event that would do it.
    isAtEnd.current = true;
    list.current?.scrollTo({ top: list.current.scrollHeight, behavior });
  };

  useLayoutEffect(() => {
    // Growing content sends no scroll event of its own, so `isAtEnd` still tells where the reader
    // was before a row was added or a picture loaded. The list is watched too, since its own
    // height changes what fits.
    const observer = new ResizeObserver(() => {
      if (isAtEnd.current && !hasSelectionIn(list.current!)) toEnd();
      // A room that fits into the list doesn't scroll.
      setFar(restBelow() >= FAR_FROM_END);
    });
    observer.observe(list.current!);
    observer.observe(content.current!);
    toEnd();
    const follow = (to: 'end' | 'focused') =>
      // After the room has been drawn.
      requestAnimationFrame(() => {
        if (to === 'end') return toEnd();
        // Otherwise the next change of size would pull the list back to its end, away from the
        // message.
        isAtEnd.current = false;
        const box = list.current;
        if (!box) return;
        const row = box.querySelector<HTMLElement>(`[data-chatid="${CSS.escape(focused.current)}"]`);
        // Not `scrollIntoView`, which would move the panel's content too.
        const top = row && row.offsetTop + (row.offsetHeight - box.clientHeight) / 2;
        // This centres the row: 60px high at 1000, in a list 500px high, it gives 1000 + (60 −
        // 500) / 2 = 780. If the room has no such row, the list stays where it is.
        if (top) box.scrollTo({ top, behavior: 'smooth' });
      });
    const stop = scrollRequested.on(follow);
    return () => {
      observer.disconnect();
      stop();
    };
  }, []);

  function onScroll() {
    // The last scroll event may come after the list has closed.
    if (!list.current) return;
    isAtEnd.current = restBelow() < NEAR_END;
    setFar(restBelow() >= FAR_FROM_END);
  }
  return { list, content, isFar, onScroll, toEnd };
}

export function MessageList() {
  useChatMessages();
  useEmitter(userChanged);
  const { target, focusedId } = useObservable(chat);
  const { query } = useObservable(chatSearch);
  const { list, content, isFar, onScroll, toEnd } = useScrolling(focusedId);
  const rowOf = useRowCache();
  const [menu, setMenu] = useState<{ memo: Memo; at: { x: number; y: number } }>();
  const { messages } = roomOf(target);
  let day = '';

  function openMenu(event: MouseEvent) {
    const id = (event.target as Element).closest<HTMLElement>('[data-chatid]')?.dataset.chatid;
    const memo = messages.find((each) => each.id === id);
    // Where there's no message, the browser's own menu opens; an event already handled further
    // inside is left alone.
    if (!memo || event.defaultPrevented) return;
    event.preventDefault();
    setMenu({ memo, at: { x: event.clientX, y: event.clientY } });
  }

  const rows = messages.flatMap((memo) => {
    // A message without `created_at` counts as sent now. If `sentAt` gives 0, it stays under the
    // day before it and shows no time.
    const at = memo.created_at ? sentAt(memo) : Date.now();
    const ownDay = at ? formatDateYMD(at) : day;
    // Rows that don't match get an empty query, so typing leaves their cached elements valid.
    const isMatch = query !== '' && _matchChatMsgQuery(memo, query);
    const row = rowOf({
      memo,
      time: timeLabel(at),
      ...receiptOf(memo),
      query: isMatch ? query : '',
      isFocused: memo.id === focusedId,
    });
    if (ownDay === day) return row;
    // `day` carries over from row to row, so the divider appears once per day only because the
    // messages are sorted by time.
    day = ownDay;
    return [
      <div key={ownDay} class="chat-date-divider">
        {dayLabel(at)}
      </div>,
      row,
    ];
  });

  return (
    <div class="chat-list-frame">
      <div
        ref={list}
        id="office-chat-messages"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling region must be reachable by keyboard
        tabIndex={0}
        onScroll={onScroll}
        onContextMenu={openMenu}
      >
        <div ref={content}>
          {isLoggedOut() ? (
            <div class="chat-empty-state">
              <h3>로그인이 필요합니다</h3>
              대화는 로그인한 직원에게만 보입니다.
            </div>
          ) : rows.length ? (
            rows
          ) : (
            <div class="chat-empty-state">
              <h3>{target === ALL ? '사무실 전체 단톡방' : `${target}님과의 1:1 대화방`}</h3>
              {
                '첫 인사나 업무 캡처를 보내 대화를 시작해 보세요.\n말풍선에서 바로 일정·포스트잇 등록도 가능합니다.'
              }
            </div>
          )}
        </div>
      </div>
      {isFar && (
        <button id="office-chat-scroll-bot-btn" onClick={() => toEnd('smooth')}>
          ↓ 맨 아래로
        </button>
      )}
      {menu && (
        <ContextMenu
          id="chat-bubble-ctx-menu"
          at={menu.at}
          items={contextMenuOf(menu.memo)}
          onClose={() => setMenu(undefined)}
        />
      )}
    </div>
  );
}
