/** Where a floating panel may stand. All figures are pixels of the page's viewport. */
import { clamp } from '../../core/values/numbers';
import { type Direction, signsOf } from '../modal/resize-grips';

export interface Size {
  width: number;
  height: number;
}

export interface Bounds extends Size {
  left: number;
  top: number;
}

export interface PanelLimits {
  least: Size;
  most: Size;
  /** It may hang below the window's foot as long as this much of it shows. Otherwise it stays inside. */
  showsAtFoot?: number;
}

/** Between a panel and the edges of the page's window. */
const MARGIN = 8;
/** A panel that was never moved stands in the lower right corner, above the floating buttons. */
const CORNER = { right: 18, bottom: 62 };

export const viewport = (): Size => ({
  width: Math.max(300, innerWidth),
  height: Math.max(320, innerHeight),
});

function limitSize({ width, height }: Size, { least, most }: PanelLimits, view: Size): Size {
  const room = { width: view.width - 2 * MARGIN, height: view.height - 2 * MARGIN };
  return {
    width: Math.round(Math.min(clamp(width, least.width, most.width), room.width)),
    height: Math.round(Math.min(clamp(height, least.height, most.height), room.height)),
  };
}

/** Brings the bounds into the window; without a place, into its lower right corner. */
export function fitBounds(wanted: Size & Partial<Bounds>, limits: PanelLimits, view: Size): Bounds {
  const { width, height } = limitSize(wanted, limits, view);
  const { left = view.width - width - CORNER.right, top = view.height - height - CORNER.bottom } = wanted;
  const lowest = view.height - (limits.showsAtFoot ?? height + MARGIN);
  return {
    width,
    height,
    left: Math.round(clamp(left, MARGIN, Math.max(MARGIN, view.width - width - MARGIN))),
    top: Math.round(clamp(top, MARGIN, Math.max(MARGIN, lowest))),
  };
}

/** In its corner a panel grows upwards, and leaves the floating buttons under it free. */
export const besideButtons = ({ width, height }: Size, view: Size): Size => ({
  width,
  height: Math.min(height, view.height - MARGIN - CORNER.bottom),
});

export const centred = (size: Size, limits: PanelLimits, view: Size): Bounds => {
  const { width, height } = limitSize(size, limits, view);
  return fitBounds(
    { width, height, left: (view.width - width) / 2, top: (view.height - height) / 2 },
    limits,
    view,
  );
};

/** The edge opposite to the pulled one stays where it is, also at the limits. */
export function resizeBounds(
  start: Bounds,
  direction: Direction,
  [dx, dy]: readonly [number, number],
  limits: PanelLimits,
  view: Size,
): Bounds {
  const sign = signsOf(direction);
  const [right, bottom] = [start.left + start.width, start.top + start.height];
  const room = {
    width: sign.x < 0 ? right - MARGIN : view.width - MARGIN - start.left,
    height: sign.y < 0 ? bottom - MARGIN : view.height - MARGIN - start.top,
  };
  const { width, height } = limitSize(
    {
      width: sign.x ? Math.min(start.width + sign.x * dx, room.width) : start.width,
      height: sign.y ? Math.min(start.height + sign.y * dy, room.height) : start.height,
    },
    limits,
    view,
  );
  const left = sign.x < 0 ? right - width : start.left;
  const top = sign.y < 0 ? bottom - height : start.top;
  return fitBounds({ width, height, left, top }, limits, view);
}
