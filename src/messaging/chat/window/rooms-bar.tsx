/*
 * Draws the row of chips for choosing a room: one for everybody, one for each possible recipient,
 * and a last one for adding a member. Rooms are known by the member's name, which serves as the
 * chip's key, its target and the way to look up who is online. A press changes `target` in `chat`,
 * and the row then redraws and scrolls so that the chosen chip can be seen.
 */
import { useLayoutEffect, useRef } from 'preact/hooks';
import { presenceChanged, userChanged } from '../../../core/app-events';
import { clamp } from '../../../core/values/numbers';
import { cx, scrollSideways, useEmitter, useObservable } from '../../../ui';
import { ALL } from '../../members/message';
import { onlineMembers } from '../../members/presence';
import { collectOfficeRecipientCandidates } from '../../members/recipients';
import { useChatMessages } from '../../members/use-memos';
import { addMember, selectOfficeChatTarget } from '../actions';
import { roomOf } from '../rooms';
import { chat } from '../state';

/**
 * Pixels kept free between the chip and the edge of the bar.
 */
const EDGE = 8;

/** Brings the chosen room's chip into sight when another part of the program has chosen it. */
function useActiveInSight(current: string) {
  const bar = useRef<HTMLDivElement>(null);
  // Tied to the room alone: if it ran at every drawing, a new message would undo the user's own
  // scrolling.
  useLayoutEffect(() => {
    const chip = bar.current!.querySelector<HTMLElement>('.active');
    // The chosen room may have no chip, when its member is not among the recipients.
    if (!chip) return;
    const { offsetLeft: left, offsetWidth: width } = chip;
    const { clientWidth, scrollLeft } = bar.current!;
    // Moves no further than needed. In a bar 300 wide, a chip at 400 with a width of 80 allows
    // positions from 188 to 392: from 0 the bar goes to 188, from 250 it stays.
    bar.current!.scrollLeft = clamp(scrollLeft, left + width + EDGE - clientWidth, left - EDGE);
  }, [current]);
  return bar;
}

/** The chips name their room in `data-pop-room`, by which the chat's own window reports a press on its copy. */
export function RoomsBar() {
  useChatMessages();
  useEmitter(userChanged, presenceChanged);
  const current = useObservable(chat, ({ target }) => target);
  const bar = useActiveInSight(current);
  const online = onlineMembers();
  const unreadIn = (target: string) => {
    // The comparison matters: `length && …` would draw a "0" on rooms with nothing unread, whereas
    // false draws nothing.
    const { length } = roomOf(target).unread;
    return length > 0 && <span class="count-pill chat-chip-unread">{length}</span>;
  };
  // The shared attributes of a room's chip. The class `active` is also what `useActiveInSight`
  // searches for.
  const chip = (target: string) => ({
    class: cx('chat-room-chip', target === current && 'active'),
    'data-pop-room': target,
    'aria-pressed': target === current,
    onClick: () => selectOfficeChatTarget(target),
  });
  return (
    <div ref={bar} id="office-chat-rooms-bar" onWheel={scrollSideways}>
      <button {...chip(ALL)}>전체 단톡 {unreadIn(ALL)}</button>
      {collectOfficeRecipientCandidates().map(({ name }) => (
        <button key={name} {...chip(name)}>
          <i
            class={cx('chat-presence-dot', online.has(name) ? 'on' : 'off')}
            title={online.has(name) ? '현재 접속 중' : '오프라인'}
          />
          {name} {unreadIn(name)}
        </button>
      ))}
      <button
        class="chat-room-chip"
        title="사무실 멤버 추가"
        aria-label="사무실 멤버 추가"
        onClick={addMember}
      >
        ＋
      </button>
    </div>
  );
}
