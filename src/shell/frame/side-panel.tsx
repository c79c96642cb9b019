/** The panel beside or below the calendar: the selected day and the post-it board, with their splitters. */
import type { ComponentChildren } from 'preact';
import { command } from '../../core/command';
import { readLocal, readLocalNumber, removeLocal, writeLocal } from '../../core/device/local-storage';
import type { StoredKey } from '../../core/device/stored';
import { saveHostConfig } from '../../core/host';
import { observable } from '../../core/observable';
import { showToast } from '../../core/toast';
import { clamp } from '../../core/values/numbers';
import { cx, useObservable } from '../../ui';
import { isRegionFilled, Region } from '../contributions';
import { numberSetting } from '../device-settings';
import { areCardsSideBySide, isFlatWindow, isLowWindow, isPortrait } from '../look/layout';
import { zoomFactor } from '../look/themes';
import { type Drag, type Point, Splitter } from './splitter';
import { frameChanged, useFrame } from './use-frame';

/**
 * Each size has its key on the device, its field in the host's configuration and its normal value.
 * Width and height are pixels before the zoom, the ratio is a percentage.
 */
const WIDTH = { key: 'zodaz_side_width', field: 'sideWidth', normal: 360 } as const;
const HEIGHT = { key: 'zodaz_portrait_side_height', field: 'portraitSideHeight', normal: 440 } as const;
const RATIO = { key: 'zodaz_top_ratio', field: 'topRatio', normal: 48 } as const;
/**
 * This height and the swap are kept on the device only; they have no field in the configuration.
 */
const BOARD_HEIGHT = 'zodaz_memo_board_custom_h_v1';
const SWAPPED = 'zodaz_portrait_swapped';

type Size = typeof WIDTH | typeof HEIGHT | typeof RATIO;

const sizeOf = ({ key, field, normal }: Size) => numberSetting(key, field, normal);

/**
 * Runs at every move of a drag, so it writes to the device only. The event makes the panel read
 * the size again.
 */
function setSize(key: StoredKey, size: number) {
  writeLocal(key, String(size));
  frameChanged.emit();
}

/**
 * Reads the sizes back instead of taking them as arguments, so it has to come after `setSize`. One
 * that was never set is sent as its normal value.
 */
const saveInConfig = (...sizes: Size[]) =>
  void saveHostConfig(Object.fromEntries(sizes.map((size) => [size.field, sizeOf(size)])));

/**
 * The area and the zoom are measured once, when the drag begins. With a right edge at 1600, the
 * pointer at 1094 and a zoom of 1.25, the width is (1600 - 1094 - 6) / 1.25 = 400.
 */
function resizePanel(_from: Point, handle: HTMLElement): Drag {
  const area = handle.parentElement!.getBoundingClientRect();
  const zoom = zoomFactor();
  // The upper limit never falls below 260, so in a very small area it still lies above the lower
  // limit of 200.
  const keepWithin = (size: number, most: number) => Math.round(clamp(size, 200, Math.max(260, most)));
  return {
    // Upright, the panel takes at most 78% of the height; otherwise 300 pixels of the width stay
    // free for the calendar.
    move: ({ x, y }) =>
      isPortrait()
        ? setSize(HEIGHT.key, keepWithin((area.bottom - y - 6) / zoom, (area.height / zoom) * 0.78))
        : setSize(WIDTH.key, keepWithin((area.right - x - 6) / zoom, area.width / zoom - 300)),
    end: () => saveInConfig(WIDTH, HEIGHT),
  };
}

/**
 * Resets only the size that counts in the present orientation; the other one stays.
 */
function resetPanel() {
  if (isPortrait()) {
    setSize(HEIGHT.key, HEIGHT.normal);
    showToast('↺ 세로 모니터 하단 패널 높이를 기본값으로 초기화했습니다.');
  } else {
    setSize(WIDTH.key, WIDTH.normal);
    showToast('↺ 우측 패널 너비를 기본값으로 초기화했습니다.');
  }
}

/**
 * Keeps both cards visible: 10.4 becomes 22, and 95 becomes 78.
 */
const applySplitRatio = command('applySplitRatio', (percent: number) =>
  setSize(RATIO.key, clamp(Math.round(percent), 22, 78)),
);

/**
 * In pixels before the zoom, like the stored sizes.
 */
const heightOf = (card: Element | null) => card!.getBoundingClientRect().height / zoomFactor();

/**
 * A board with a height of its own would not follow the ratio, so that height is dropped as soon
 * as the drag begins.
 */
function shareCards(from: Point, handle: HTMLElement): Drag {
  removeLocal(BOARD_HEIGHT);
  const panel = handle.parentElement!.getBoundingClientRect();
  const top = heightOf(handle.previousElementSibling);
  // At least 200, so that the limits 85 and total - 95 below can't cross.
  const total = Math.max(200, top + heightOf(handle.nextElementSibling));
  // Side by side, the pointer's place in the panel is the share. Above each other, the distance
  // moved is added to the first height: 300 of 600, pulled down by 60 without zoom, gives 360 /
  // 600, or 60%.
  const shareAt = ({ x, y }: Point) =>
    areCardsSideBySide()
      ? (x - panel.left) / Math.max(300, panel.width)
      : clamp(top + (y - from.y) / zoomFactor(), 85, total - 95) / total;
  return { move: (to) => applySplitRatio(shareAt(to) * 100), end: () => saveInConfig(RATIO) };
}

function resetShare() {
  applySplitRatio(50);
  showToast('↺ 일정 창과 포스트잇 메모장 비율을 50:50으로 초기화했습니다.');
}

/**
 * A start of 200 and a pull of 100 down at a zoom of 1.25 give 280. There is no `end`, since
 * nothing goes to the host.
 */
function resizeBoard(from: Point, handle: HTMLElement): Drag {
  const start = heightOf(handle.previousElementSibling);
  return {
    move: ({ y }) => setSize(BOARD_HEIGHT, clamp(Math.round(start + (y - from.y) / zoomFactor()), 110, 680)),
  };
}

function resetBoard() {
  removeLocal(BOARD_HEIGHT);
  frameChanged.emit();
  showToast('↺ 포스트잇 메모장 높이를 기본값으로 초기화했습니다.');
}

const isSwapped = () => readLocal(SWAPPED) === '1';
/**
 * The order hangs on a class of the body, so swapping needs no redraw of the cards.
 */
export const restorePanelSwap = () => document.body.classList.toggle('portrait-swapped', isSwapped());

/**
 * The new state is written first; the class and the message both read it back.
 */
const togglePortraitBottomSwap = command('togglePortraitBottomSwap', () => {
  writeLocal(SWAPPED, isSwapped() ? '0' : '1');
  restorePanelSwap();
  showToast(
    isSwapped()
      ? '⇄ 포스트잇 메모장을 왼쪽, 일정을 오른쪽으로 옮겼습니다.'
      : '⇄ 일정을 왼쪽, 포스트잇 메모장을 오른쪽으로 복원했습니다.',
  );
});

/** Made once, so that a drag doesn't redraw what is inside. */
const REGIONS = {
  above: <Region name="above-day" />,
  board: <Region name="postit-board" />,
  below: <Region name="below-day" />,
};

/** Matters in a low window, where the board is folded until somebody wants it. */
const isBoardOpen = observable(false);
export const unfoldPostits = () => isBoardOpen.set(true);

function PostitBoard({ ratio }: { ratio: number }) {
  // 0 stands for no height of its own.
  const height = readLocalNumber(BOARD_HEIGHT) ?? 0;
  // The same lowest height as in `resizeBoard`; anything smaller in the store is ignored.
  const isFixed = height >= 110;
  const isOpen = useObservable(isBoardOpen);
  // Side by side, folding the board would give the day no more height.
  const canFold = isFlatWindow() && !areCardsSideBySide();
  const isFolded = canFold && !isOpen;
  /** A tab opens the board, and closes it when it is pressed again. */
  const onPress = (press: MouseEvent) => {
    // Presses elsewhere in the board pass through untouched.
    const tab = (press.target as Element).closest('header [aria-pressed]');
    if (!tab) return;
    // The press goes on to the tab, so one press opens the board and also chooses that tab.
    if (isFolded) unfoldPostits();
    else if (tab.ariaPressed === 'true') {
      // This handler runs in the capture phase, before the tab's own, so stopping the press here
      // keeps the tab as it is while the board folds.
      press.stopPropagation();
      isBoardOpen.set(false);
    }
  };
  return (
    <>
      <Splitter
        id="row-resizer"
        title={
          isPortrait()
            ? '좌우로 드래그하여 일정 창과 포스트잇 창 비율을 조절하세요'
            : '위아래로 드래그하여 일정 창과 메모 창 높이를 조절하세요'
        }
        axis={areCardsSideBySide() ? 'x' : 'y'}
        value={ratio}
        begin={shareCards}
        reset={resetShare}
      />
      <section
        id="bottom-memo-card"
        class={cx(isFolded ? 'folded' : isFixed && 'has-fixed-height')}
        style={{ '--memo-board-height': `${height}px` }}
        onClickCapture={canFold ? onPress : undefined}
      >
        {areCardsSideBySide() && (
          <button
            id="btn-portrait-swap-panels"
            class="chip"
            title="일정과 포스트잇의 자리를 바꿉니다"
            onClick={() => togglePortraitBottomSwap()}
          >
            ⇄<span class="swap-word"> 좌우전환</span>
          </button>
        )}
        {REGIONS.board}
      </section>
      {!areCardsSideBySide() && (
        <Splitter
          id="row-resizer-2"
          title="위아래로 드래그하여 포스트잇 메모장 높이를 조절하세요"
          axis="y"
          value={height}
          begin={resizeBoard}
          reset={resetBoard}
        />
      )}
    </>
  );
}

/** Until somebody has dragged it, the style sheet fits the panel to the window. */
function chosenSize({ key, field }: Size) {
  // A fallback of 0 tells an unset size from a chosen one. Undefined then leaves the CSS property
  // out.
  const size = numberSetting(key, field, 0);
  return size ? `${size}px` : undefined;
}

/**
 * Draws the day card it is given and adds the board only if a feature fills that region.
 */
export function SidePanel({ children: dayCard }: { children: ComponentChildren }) {
  useFrame();
  // Above each other in a low window, the day's jobs need their room more than the board does.
  const isLow = !areCardsSideBySide() && isLowWindow();
  // 0 means that nobody has divided the cards yet, which also sets the class `undivided`.
  const chosenRatio = numberSetting(RATIO.key, RATIO.field, 0);
  // Clamped again because a stored value may lie outside the limits: 90 becomes 78, and the second
  // card gets 22.
  const ratio = clamp(chosenRatio || (isLow ? 68 : RATIO.normal), 22, 78);
  return (
    <>
      <Splitter
        id="col-resizer"
        title={
          isPortrait()
            ? '위아래로 드래그하여 달력과 하단 패널 높이를 조절하세요'
            : '좌우로 드래그하여 우측 창 너비를 조절하세요'
        }
        axis={isPortrait() ? 'y' : 'x'}
        value={sizeOf(isPortrait() ? HEIGHT : WIDTH)}
        begin={resizePanel}
        reset={resetPanel}
      />
      <aside
        id="right-side-panel"
        style={{
          '--side-panel-width': chosenSize(WIDTH),
          '--portrait-side-height': chosenSize(HEIGHT),
          '--portrait-left-pct': `${ratio}%`,
          '--top-card-flex': ratio,
          '--bottom-card-flex': 100 - ratio,
        }}
      >
        {REGIONS.above}
        <div class={cx('side-cards', areCardsSideBySide() && 'side-by-side', !chosenRatio && 'undivided')}>
          {dayCard}
          {isRegionFilled('postit-board') && <PostitBoard ratio={ratio} />}
        </div>
        {REGIONS.below}
      </aside>
    </>
  );
}
