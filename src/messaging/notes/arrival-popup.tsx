/*
 * Draws the popup for the latest arrival and offers ways to answer it. What it shows lives in
 * `arrivals`, including the half-typed answer; the component itself keeps only the hide timer and
 * the edge of the board's composer. Buttons and the Enter key call the arrival actions, which
 * send, open or dismiss and thereby change `arrivals` again.
 */
import './arrival-popup.css';
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { Button, cx, SmallButton, TextInput, useObservable } from '../../ui';
import { selectedText } from '../chat/actions';
import { chatPanel } from '../chat/state';
import { isBossMember } from '../members/identity';
import { type Arrival, arrivals, headlineOf, isAnswerForAll } from './arrival';
import {
  dismissDmArrivalPopup,
  openDmFromArrivalPopup,
  sendQuickReplyFromArrivalPopup,
} from './arrival-actions';

/**
 * Each pair is the label on the button and the words sent. Those words take precedence over a
 * half-typed answer, which is cleared once they are sent.
 */
const QUICK_REPLIES = [
  ['🙆‍♂️ 넵! 확인', '🙆‍♂️ 넵! 확인했습니다'],
  ['⚡ 바로 처리', '⚡ 바로 처리할게요'],
  ['👌 알겠습니다', '👌 알겠습니다!'],
] as const;

const WIDTH = 300;
const GAP = 8;
const SHOWN_MS = { boss: 14_000, staff: 11_000, afterHover: 6_000 };

/** The left edge of the note or post-it that is being written on the board, which the popup must not cover. */
function useWritingOnBoard(): number | undefined {
  // Undefined unless the focus is inside the composer.
  const edge = () => document.activeElement?.closest('#memo-composer-wrap')?.getBoundingClientRect().left;
  const [left, setLeft] = useState(edge);
  useLayoutEffect(() => {
    const look = ({ target }: FocusEvent) => {
      // An answer in the popup is written where it is.
      if (!(target as Element).closest('#dm-arrival-popup')) setLeft(edge());
    };
    // `focusin` bubbles, unlike `focus`, so one listener on the document hears every field.
    document.addEventListener('focusin', look);
    return () => document.removeEventListener('focusin', look);
  }, []);
  return left;
}

function Popup({ arrival, text }: { arrival: Arrival; text: string }) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const isBoss = isBossMember();
  const isForAll = isAnswerForAll(arrival);

  const stay = () => clearTimeout(timer.current);
  function hideAfter(ms: number) {
    stay();
    timer.current = setTimeout(() => {
      // Reads the answer when the time is up, not when the timer was set, so text typed meanwhile
      // keeps the popup open.
      if (!arrivals.get().reply.trim()) dismissDmArrivalPopup();
    }, ms);
  }
  useLayoutEffect(() => {
    // An arrival that takes the place of another under the pointer gets no timer; leaving the
    // popup starts one. Depending on `arrival` alone keeps typing from restarting the countdown.
    if (!arrivals.get().isHeld) hideAfter(isBoss ? SHOWN_MS.boss : SHOWN_MS.staff);
    return stay;
  }, [arrival]);

  // Beside the chat or the board, whose composers stand in the same corner.
  useObservable(chatPanel);
  const board = useWritingOnBoard();
  // An open chat takes precedence over the composer on the board.
  const left = chatPanel.isOpen() ? chatPanel.shownBounds().left : board;
  // Needs more than 316 pixels to the left of that edge: the popup and a gap on both sides. With a
  // window 1280 wide and the edge at 900, `right` becomes 388px, which ends the popup 8 pixels
  // before the edge.
  const isBeside = left !== undefined && left > WIDTH + 2 * GAP;

  return (
    <aside
      id="dm-arrival-popup"
      class={cx(isBoss && 'is-boss-alert', board !== undefined && !isBeside && 'on-top')}
      style={{ right: isBeside ? `${innerWidth - left + GAP}px` : undefined }}
      aria-live="polite"
      onPointerEnter={() => {
        stay();
        // While held, a further arrival waits in `next` instead of replacing this one under the
        // pointer.
        arrivals.patch({ isHeld: true });
      }}
      onPointerLeave={() => {
        hideAfter(SHOWN_MS.afterHover);
        arrivals.patch({ isHeld: false });
      }}
      // The second half of a double click would answer the arrival that has taken this one's place.
      onClickCapture={(event) => void (event.detail > 1 && event.stopPropagation())}
    >
      <header>
        <h3 id="dm-arrival-sender">{headlineOf(arrival)}</h3>
        <SmallButton id="dm-arrival-open-btn" variant="ghost" onClick={() => openDmFromArrivalPopup()}>
          대화창 열기 ↗
        </SmallButton>
        <SmallButton icon="✕" title="닫기" onClick={() => dismissDmArrivalPopup()} />
      </header>
      <p id="dm-arrival-from">
        보낸이: {arrival.sender} · {arrival.isForAll ? '전체 단톡방' : '1:1 개인 메시지'}
      </p>
      <p
        id="dm-arrival-body"
        title="클릭하면 대화창으로 이동 (드래그하여 부분 복사 가능)"
        onClick={() => void (selectedText() || openDmFromArrivalPopup())}
      >
        {arrival.preview}
      </p>
      <div class="dm-arrival-replies">
        {QUICK_REPLIES.map(([label, words]) => (
          <SmallButton key={label} onClick={() => void sendQuickReplyFromArrivalPopup(words)}>
            {label}
          </SmallButton>
        ))}
      </div>
      <footer>
        <TextInput
          id="dm-arrival-quick-input"
          value={text}
          placeholder={isForAll ? '단톡방 모두에게 답장...' : `${arrival.sender}님에게 바로 답장 (Enter)...`}
          onChange={(reply) => arrivals.patch({ reply })}
          onEnter={() => void sendQuickReplyFromArrivalPopup(text)}
        />
        <Button
          id="dm-arrival-reply-btn"
          variant="primary"
          onClick={() => void sendQuickReplyFromArrivalPopup(text)}
        >
          {isForAll ? '모두에게 전송' : '전송'}
        </Button>
      </footer>
    </aside>
  );
}

export function ArrivalPopup() {
  const { last, isShown, reply } = useObservable(arrivals);
  // `last` outlives its popup, so `isShown` has to be tested too. Hiding unmounts the popup, which
  // also clears its timer.
  return isShown && last ? <Popup arrival={last} text={reply} /> : null;
}
