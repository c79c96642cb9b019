/** While a phone's keyboard takes half of the screen, the field that is typed into stays in sight. */
import { isTouchScreen } from '../../core/device/touch';

const FIELD = 'input, textarea, [contenteditable]';

/** On the body: what isn't needed to type makes way (`.keyboard-open` in the style sheets). */
const KEYBOARD_OPEN = 'keyboard-open';

/** A keyboard takes this long to leave, and says so then. In a split screen the page stays as low without one. */
const UNTIL_IT_HAS_LEFT = 700;

export function followPhoneKeyboard() {
  const view = window.visualViewport;
  let width = 0;
  let fullHeight = 0;
  let covered = 0;
  const isTyping = () => Boolean(document.activeElement?.matches(FIELD));
  const follow = () => {
    // A pinch makes the visible part smaller too.
    const height = view ? view.height * view.scale : window.innerHeight;
    // Turned while somebody types, the page is as high as it was wide, less what the browser takes. A window that is made
    // narrower has a height of its own.
    const isTurned =
      document.body.classList.contains(KEYBOARD_OPEN) &&
      window.innerWidth > 0.9 * fullHeight &&
      window.innerWidth < 1.5 * fullHeight;
    if (window.innerWidth !== width) fullHeight = isTurned ? 0.85 * width : 0;
    width = window.innerWidth;
    fullHeight = Math.max(fullHeight, height);
    const isOpen = isTouchScreen() && height < 0.8 * fullHeight && isTyping();
    document.body.classList.toggle(KEYBOARD_OPEN, isOpen);
    // Some browsers lay the page out behind the keyboard. What ends at the bottom has to end above it.
    const nowCovered = isOpen ? Math.max(0, Math.round(window.innerHeight - height)) : 0;
    if (nowCovered !== covered) document.body.style.setProperty('--keyboard-height', `${nowCovered}px`);
    covered = nowCovered;
    if (isOpen) document.activeElement!.scrollIntoView({ block: 'nearest' });
  };
  // Before the keyboard comes, and not at the start, which needn't lay the page out once more.
  document.addEventListener('focusin', () => {
    // A tap on a button takes the focus from the field before its click. Nothing may move until then.
    if (isTyping()) follow();
    else if (document.body.classList.contains(KEYBOARD_OPEN)) setTimeout(follow, UNTIL_IT_HAS_LEFT);
  });
  (view ?? window).addEventListener('resize', follow);
}
