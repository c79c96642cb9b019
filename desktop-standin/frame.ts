/** The browser's own window around a page: it follows the program's window, and on a screen the person's hand. */
import { hasScreen } from './app';
import { getBrowser } from './browser';
import type { Target } from './pages';

type Rectangle = Electron.Rectangle;

export interface Place {
  bounds: Rectangle;
  isHidden: boolean;
}

/** Height of what the browser itself draws above a page; the same for all windows. */
let barHeight: number | undefined;

export function makeFrame(
  page: Promise<Target>,
  place: () => Place,
  changedByHand: (change: { bounds?: Partial<Rectangle>; isHidden?: boolean }) => void,
) {
  let isHidden = false;
  let isFollowing = false;
  let isGone = false;
  let watch: NodeJS.Timeout | undefined;
  /** Where the system has really put it, once it rests there: window managers keep their own counsel. */
  let resting: Rectangle | undefined;
  // JSON of the bounds seen by the latest look; two equal looks in a row mean that the window is
  // at rest.
  let last = '';

  async function find(): Promise<number> {
    const { targetId, sessionId } = await page;
    const browser = await getBrowser();
    const { windowId, bounds } = await browser.send('Browser.getWindowForTarget', { targetId });
    if (barHeight === undefined) {
      const { cssLayoutViewport } = await browser.send('Page.getLayoutMetrics', {}, sessionId);
      // The window's outer height less the page's own: a window of 785 with a page of 700 gives
      // 85.
      barHeight = bounds.height - cssLayoutViewport.clientHeight;
    }
    if (hasScreen() && !isGone) watch = setInterval(() => look(windowId).catch(() => {}), 250);
    return windowId;
  }
  const found = find();
  // Keeps a failure from counting as an unhandled rejection; follow() still meets it when it
  // awaits found.
  found.catch(() => {});

  /** Once for all changes of a moment. */
  async function follow(): Promise<void> {
    if (isFollowing) return;
    isFollowing = true;
    try {
      const windowId = await found;
      const browser = await getBrowser();
      const set = (bounds: object) => browser.send('Browser.setWindowBounds', { windowId, bounds });
      // Cleared before place() is read: a change made from here on starts its own run, while those
      // made earlier are in the place read next.
      isFollowing = false;
      const wanted = place();
      // The next rest becomes the new base, so where the system puts the window after this isn't
      // taken for the person's doing.
      resting = undefined;
      if (wanted.isHidden !== isHidden) {
        isHidden = wanted.isHidden;
        await set({ windowState: isHidden ? 'minimized' : 'normal' });
      }
      const { x, y, width, height } = wanted.bounds;
      if (!isHidden) await set({ left: x, top: y, width, height: height + barHeight! });
    } catch (error) {
      isFollowing = false;
      if (!isGone) console.error('The window did not follow:', error);
    }
  }

  async function look(windowId: number): Promise<void> {
    const { bounds } = await (await getBrowser()).send('Browser.getWindowBounds', { windowId });
    // The answer may be out of date once a new place is on its way.
    if (isFollowing || isGone) return;
    if ((bounds.windowState === 'minimized') !== isHidden) {
      isHidden = !isHidden;
      changedByHand({ isHidden });
      return;
    }
    const isAtRest = JSON.stringify(bounds) === last;
    last = JSON.stringify(bounds);
    if (!isAtRest || isHidden) return;
    const now = { x: bounds.left, y: bounds.top, width: bounds.width, height: bounds.height };
    const before = resting ?? now;
    resting = now;
    const ours = place().bounds;
    const sides = (['x', 'y', 'width', 'height'] as const).filter((side) => now[side] !== before[side]);
    if (!sides.length) return;
    // Differences are passed on, so the system's own shift and the bar's height cancel out: with x
    // asked as 100 and resting at 110, a drag to 160 reports 100 + 160 - 110 = 150.
    changedByHand({
      bounds: Object.fromEntries(sides.map((side) => [side, ours[side] + now[side] - before[side]])),
    });
  }

  return {
    follow,
    stop() {
      isGone = true;
      clearInterval(watch);
    },
  };
}
