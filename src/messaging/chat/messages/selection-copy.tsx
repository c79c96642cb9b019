/** A button above text that was selected in a message. */
import { useLayoutEffect, useState } from 'preact/hooks';
import { showToast } from '../../../core/toast';
import { clamp } from '../../../core/values/numbers';
import { Icon } from '../../../ui';
import { copySelectedChatSubstringNow, keepSelection, selectedText } from '../actions';

/**
 * Where a selection has to start for the button to appear.
 */
const AREAS = `#office-chat-messages, .dm-card-body, #dm-arrival-popup, #office-chat-notice-bar,
  #office-chat-media-drawer`;
/**
 * Width in pixels reckoned for the button, which has to be placed before it's drawn.
 */
const WIDTH = 124;

/**
 * A selection mostly starts in a text node, which has no `closest`, so its parent element is
 * taken.
 */
const startOfSelection = () => {
  const node = document.getSelection()?.anchorNode;
  return node instanceof Element ? node : node?.parentElement;
};

function placeOfSelection(): { left: number; top: number } | undefined {
  if (!selectedText() || !startOfSelection()?.closest(AREAS)) return undefined;
  keepSelection(selectedText());
  const box = document.getSelection()!.getRangeAt(0).getBoundingClientRect();
  // A box without any size gives the button nothing to stand above.
  if (!box.width && !box.height) return undefined;
  // A selection 100px wide at 200 puts the left edge at 200 + 50 − 62 = 188. Near the window's
  // edges 8px stay free: a selection at 20 from the top gives 8, not −16.
  return {
    left: Math.round(clamp(box.left + box.width / 2 - WIDTH / 2, 8, innerWidth - WIDTH - 8)),
    top: Math.round(Math.max(8, box.top - 36)),
  };
}

export function SelectionCopyButton() {
  const [place, setPlace] = useState<{ left: number; top: number }>();
  useLayoutEffect(() => {
    const listeners = new AbortController();
    const { signal } = listeners;
    // The target can be the document itself, which has no `closest`.
    const isOwn = ({ target }: Event) => Boolean((target as Element).closest?.('#chat-selection-copy-pop'));
    // A press on the button must not remove it, or its click would never come.
    document.addEventListener('mousedown', (press) => void (isOwn(press) || setPlace(undefined)), { signal });
    document.addEventListener(
      'mouseup',
      (release) => {
        // A click into a selection clears it only after this event.
        if (!isOwn(release) && release.button === 0) setTimeout(() => setPlace(placeOfSelection()));
      },
      { signal },
    );
    // The browser does the copying; this only confirms it, and in fewer places than the button
    // serves.
    document.addEventListener(
      'copy',
      () => {
        if (selectedText() && startOfSelection()?.closest('#office-chat-messages, .dm-card-body'))
          showToast('📋 선택한 대화 내용이 복사되었습니다.');
      },
      { signal },
    );
    // One signal ends all three listeners.
    return () => listeners.abort();
  }, []);
  if (!place) return null;
  return (
    <button
      id="chat-selection-copy-pop"
      style={{ left: `${place.left}px`, top: `${place.top}px` }}
      onMouseDown={(press) => press.preventDefault()}
      onClick={() => {
        setPlace(undefined);
        void copySelectedChatSubstringNow();
      }}
    >
      <Icon emoji="📋" /> 선택 부분 복사
    </button>
  );
}
