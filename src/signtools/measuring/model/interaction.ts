/** What the pointer is doing on the stage. None of it is kept by undo. */
import { observable } from '../../../core/observable';
import type { AxisLock, Point } from './geometry';
import { settings } from './workspace';

/** A point that can be dragged: of the reference, or of a shape. */
export type Handle =
  | { kind: 'ref_corner'; index: number }
  | { kind: 'rect_vertex'; shape: number; index: number; opposite: Point }
  | { kind: 'shape_pt'; shape: number; index: number };

/** What begins at a corner that is in its place, and either corrects it or draws from there. */
interface Pull {
  corner: Handle;
  from: Point;
}

export type DragState =
  | Handle
  | { kind: 'pan'; from: Point; pan: Point }
  | { kind: 'shape_move'; shape: number; last: Point }
  | { kind: 'draw_drag'; from: Point };

export const interaction = observable({
  hoverScreenPt: null as Point | null,
  hoverImgPt: null as Point | null,
  hoverHandle: null as Handle | null,
  /** The id of the shape that was selected by a click, and not by being drawn. */
  clickedShape: '',
  dragState: null as DragState | null,
  pull: null as Pull | null,
  /** Draws along the wall, whatever the setting says. */
  ctrlOrShift: false,
  altPressed: false,
  spacePressed: false,
  /** Degrees by which the photo is shown turned while the rotation bar is open. */
  freeRotDeg: 0,
});

export const axisLock = (): AxisLock => (interaction.get().ctrlOrShift ? 'auto' : settings.get().axis);

export const isSameHandle = (a: Handle, b: DragState | null) =>
  b !== null &&
  a.kind === b.kind &&
  a.index === b.index &&
  (a.kind === 'ref_corner' || a.shape === (b as { shape: number }).shape);
