/** The windows inside the page that aren't modal, such as a chat: which are open, where, and in what order. */
import { readLocalJson, writeLocal } from '../../core/device/local-storage';
import type { StoredKey } from '../../core/device/stored';
import { observable } from '../../core/observable';
import {
  type Bounds,
  besideButtons,
  centred,
  fitBounds,
  type PanelLimits,
  type Size,
  viewport,
} from './geometry';

export interface PanelSpec extends PanelLimits {
  /** The id of its element. */
  id: string;
  /** The localStorage key of its bounds, and their names for width and height where they differ. */
  boundsKey: StoredKey;
  sizeNames?: readonly [width: string, height: string];
  size: Size;
  enlarged: Size;
  /** Whether it grows into the middle of the window, or stays in its corner. */
  enlargesTo: 'centre' | 'corner';
  /** So wide it counts as enlarged, also when that was before a restart. */
  largeFrom?: number;
}

interface PanelState {
  /** While it is popped out, its content is drawn but hidden: the pop-out mirrors it. */
  view: 'closed' | 'open' | 'popped-out';
  /** None as long as it was never moved. */
  bounds?: Bounds;
  /** What it returns to. There is one while it is enlarged. */
  beforeEnlarging?: Bounds;
  /** Where the buttons of the modal behind it begin, which stay free until the user moves the panel. */
  foot?: number | undefined;
}

/** A window that is wide enough for a screen and a panel beside it. */
const ROOM_FOR_BOTH = 1500;

/** The ids of the panels, from back to front. */
export const panelOrder = observable<readonly string[]>([]);

export function floatingPanel(spec: PanelSpec) {
  const [widthName, heightName] = spec.sizeNames ?? ['width', 'height'];
  const state = observable<PanelState>({ view: 'closed', bounds: storedBounds() });

  function storedBounds(): Bounds | undefined {
    const stored = readLocalJson<Record<string, unknown>>(spec.boundsKey);
    const [width, height, left, top] = [widthName, heightName, 'left', 'top'].map((name) =>
      Number(stored?.[name] ?? Number.NaN),
    ) as [number, number, number, number];
    const isUsable = width >= spec.least.width && height >= spec.least.height;
    return isUsable && Number.isFinite(left + top) ? { width, height, left, top } : undefined;
  }

  function store({ width, height, left, top }: Bounds) {
    writeLocal(spec.boundsKey, JSON.stringify({ [widthName]: width, [heightName]: height, left, top }));
  }

  const isOpen = () => state.get().view === 'open';
  const setView = (view: PanelState['view']) => void (view !== state.get().view && state.patch({ view }));
  const close = () => setView('closed');

  function bringToFront() {
    const others = panelOrder.get().filter((id) => id !== spec.id);
    if (panelOrder.get().at(-1) !== spec.id) panelOrder.set([...others, spec.id]);
  }

  /** Its bounds in the window as it is now. */
  function shownBounds() {
    const { bounds, foot = Infinity } = state.get();
    const { width, height } = viewport();
    return fitBounds(bounds ?? spec.size, spec, { width, height: Math.min(height, foot) });
  }

  /** `end` is how a gesture ended; until then, nothing is stored. */
  function place(wanted: Bounds, end?: 'moved' | 'resized') {
    const bounds = fitBounds(wanted, spec, viewport());
    state.patch({ bounds, foot: undefined, ...(end === 'resized' && { beforeEnlarging: undefined }) });
    if (end) store(bounds);
  }

  return {
    spec,
    get: state.get,
    on: state.on,
    isOpen,
    setView,
    close,
    bringToFront,
    shownBounds,
    place,
    open() {
      setView('open');
      bringToFront();
    },
    /** It lies above every screen, so it gives way to one that it has opened, unless the window has room for both. */
    makeRoom: () => void (isOpen() && window.innerWidth < ROOM_FOR_BOTH && close()),
    /** Keeps clear of what begins at `foot`. */
    stayAbove: (foot: number | undefined) => void (foot !== state.get().foot && state.patch({ foot })),
    toggleEnlarged() {
      const { beforeEnlarging } = state.get();
      const shown = shownBounds();
      const isLarge = beforeEnlarging !== undefined || shown.width >= (spec.largeFrom ?? Infinity);
      const enlarged =
        spec.enlargesTo === 'corner' ? besideButtons(spec.enlarged, viewport()) : spec.enlarged;
      const wanted = isLarge ? (beforeEnlarging ?? spec.size) : enlarged;
      const { width, height } = fitBounds(wanted, spec, viewport());
      const inCorner = { left: shown.left + shown.width - width, top: shown.top + shown.height - height };
      const inCentre = beforeEnlarging ?? centred(spec.enlarged, spec, viewport());
      place({ ...(spec.enlargesTo === 'centre' ? inCentre : inCorner), width, height }, 'resized');
      if (!isLarge) state.patch({ beforeEnlarging: shown });
    },
    /** Into the middle, in its first size. */
    centre: () => place(centred(spec.size, spec, viewport()), 'resized'),
  };
}
export type FloatingPanel = ReturnType<typeof floatingPanel>;
