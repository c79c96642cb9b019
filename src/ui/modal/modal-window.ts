/**
 * A modal's box as a window: moved, resized, maximised. The backdrop centres the box, so its position is
 * an offset from the centre. Only the size outlives the page.
 */
import { command } from '../../core/command';
import { readLocalJson, removeLocal, writeLocal } from '../../core/device/local-storage';
import type { StoredKey } from '../../core/device/stored';
import { hostBridge } from '../../core/host';
import { type Observable, observable } from '../../core/observable';
import { showToast } from '../../core/toast';
import { clamp } from '../../core/values/numbers';
import { trackPointer } from '../dom/track-pointer';
import { isPhoneLayout } from '../hooks';
import { type Direction, signsOf } from './resize-grips';

interface ModalSizePref {
  width?: number;
  height?: number;
}

export interface BoxLayout extends ModalSizePref {
  tx: number;
  ty: number;
  /** Hides the size and the offset, which are there again when it ends. */
  isMaximized?: boolean;
}

const prefKey = (id: string): StoredKey => `cal_modal_pref_v1_${id}`;
const loadModalPref = (id: string) => readLocalJson<ModalSizePref>(prefKey(id)) ?? {};
const saveModalPref = (id: string, size: ModalSizePref) =>
  writeLocal(prefKey(id), JSON.stringify({ ...loadModalPref(id), ...size }));

function storedSize(id: string): ModalSizePref {
  if (isPhoneLayout()) return {};
  const { width = 0, height = 0 } = loadModalPref(id);
  return {
    width: width >= 360 ? Math.min(width, Math.round(innerWidth * 0.96)) : undefined,
    height: height >= 260 ? Math.min(height, Math.round(innerHeight * 0.95)) : undefined,
  };
}

const layouts = new Map<string, Observable<BoxLayout>>();

export function layoutOf(id: string): Observable<BoxLayout> {
  if (!layouts.has(id)) layouts.set(id, observable<BoxLayout>({ tx: 0, ty: 0, ...storedSize(id) }));
  return layouts.get(id)!;
}

const idOf = (box: HTMLElement) => box.dataset.modalId ?? '';

export const growHostWindow = (width: number, height: number) =>
  void hostBridge()?.ensureMinWindowSize?.({ width, height });

export const toggleMaximizeModalBox = command('toggleMaximizeModalBox', (box: HTMLElement) => {
  const layout = layoutOf(idOf(box));
  const isMaximized = !layout.get().isMaximized;
  layout.patch({ isMaximized });
  if (isMaximized) growHostWindow(1080, 860);
});

export const resetModalBoxLayout = command('resetModalBoxLayout', (box: HTMLElement) => {
  removeLocal(prefKey(idOf(box)));
  layoutOf(idOf(box)).set({ tx: 0, ty: 0 });
  showToast('↺ 창 위치와 크기가 기본 상태로 초기화되었습니다.');
});

/** A gesture starts from what is shown, and a maximised box is shown in the centre. */
const offsetOf = ({ tx, ty, isMaximized }: BoxLayout) => (isMaximized ? { tx: 0, ty: 0 } : { tx, ty });

export function startMove(press: PointerEvent, box: HTMLElement) {
  const isOnControl = (press.target as Element).closest('button, input, select, textarea, a, label');
  if (press.button !== 0 || isOnControl || isPhoneLayout()) return;
  // The gesture suppresses the browser's own change of focus.
  if (!box.contains(document.activeElement)) box.focus({ preventScroll: true });
  const host = hostBridge();
  if (host?.startDrag && box.offsetWidth >= innerWidth - 70 && box.offsetHeight >= innerHeight - 90) {
    void host.startDrag();
    trackPointer(
      press,
      () => {},
      () => void host.stopDrag?.(),
    );
    return;
  }
  const layout = layoutOf(idOf(box));
  if (layout.get().isMaximized) return;
  const { tx, ty } = layout.get();
  trackPointer(press, (dx, dy) => {
    const reachX = Math.max(40, Math.round((innerWidth - 120) / 2));
    const reachY = Math.max(30, Math.round((innerHeight - 80) / 2));
    // The header must stay in the window: it is the only handle by which the box can come back.
    const reachUp = clamp(box.offsetTop + (box.parentElement?.offsetTop ?? 0), 0, reachY);
    layout.patch({ tx: clamp(tx + dx, -reachX, reachX), ty: clamp(ty + dy, -reachUp, reachY) });
  });
}

/** The size that the window allows; the desktop's window is asked to grow first. */
function fitToWindow(width: number, height: number): ModalSizePref {
  const canGrow = Boolean(hostBridge()?.ensureMinWindowSize);
  const wantedWidth = width + 80 > innerWidth ? width + 160 : innerWidth;
  const wantedHeight = height + 80 > innerHeight ? height + 140 : innerHeight;
  if (wantedWidth > innerWidth || wantedHeight > innerHeight) {
    growHostWindow(Math.round(wantedWidth), Math.round(wantedHeight));
  }
  return {
    width: Math.round(Math.min(width, Math.max(420, innerWidth + (canGrow ? 140 : -16)))),
    height: Math.round(Math.min(height, Math.max(320, innerHeight + (canGrow ? 120 : -16)))),
  };
}

export function startResize(press: PointerEvent, box: HTMLElement, direction: Direction) {
  if (press.button !== 0 || isPhoneLayout()) return;
  press.stopPropagation();
  const layout = layoutOf(idOf(box));
  const { offsetWidth, offsetHeight } = box;
  const { tx, ty } = offsetOf(layout.get());
  const sign = signsOf(direction);
  // The box stays centred, so moving it by half the travel keeps the opposite edge in place.
  const resize = (dx: number, dy: number) =>
    layout.set({
      ...fitToWindow(
        sign.x ? Math.max(380, offsetWidth + sign.x * dx) : offsetWidth,
        sign.y ? Math.max(280, offsetHeight + sign.y * dy) : offsetHeight,
      ),
      tx: Math.round(sign.x ? tx + dx / 2 : tx),
      ty: Math.round(sign.y ? ty + dy / 2 : ty),
    });
  trackPointer(press, resize, () =>
    saveModalPref(idOf(box), { width: box.offsetWidth, height: box.offsetHeight }),
  );
}
