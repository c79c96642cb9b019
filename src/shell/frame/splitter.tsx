import { trackPointer } from '../../ui';

export interface Point {
  x: number;
  y: number;
}

export interface Drag {
  move: (to: Point) => void;
  end?: () => void;
}

interface SplitterProps {
  id: string;
  title: string;
  /** The direction in which it moves. */
  axis: 'x' | 'y';
  /** The size that it sets, for screen readers. */
  value: number;
  begin: (from: Point, handle: HTMLElement) => Drag;
  reset: () => void;
}

const KEY_STEP = 16;
const ARROWS = { x: ['ArrowLeft', 'ArrowRight'], y: ['ArrowUp', 'ArrowDown'] };

/** A border that is dragged or moved with the arrow keys; a double click or Enter resets it. */
export function Splitter({ id, title, axis, value, begin, reset }: SplitterProps) {
  function onPointerDown(event: PointerEvent) {
    if (event.button !== 0) return;
    const drag = begin(event, event.currentTarget as HTMLElement);
    trackPointer(event, (_dx, _dy, move) => drag.move(move), drag.end);
  }

  function onKeyDown(event: KeyboardEvent) {
    if (event.key === 'Enter') reset();
    const arrow = ARROWS[axis].indexOf(event.key);
    if (arrow < 0) return;
    event.preventDefault();
    const handle = event.currentTarget as HTMLElement;
    const box = handle.getBoundingClientRect();
    const from = { x: box.x + box.width / 2, y: box.y + box.height / 2 };
    const drag = begin(from, handle);
    drag.move({ ...from, [axis]: from[axis] + (arrow ? KEY_STEP : -KEY_STEP) });
    drag.end?.();
  }

  return (
    <hr
      id={id}
      class={`splitter along-${axis}`}
      title={title}
      tabIndex={0}
      aria-orientation={axis === 'x' ? 'vertical' : 'horizontal'}
      aria-valuenow={value}
      onPointerDown={onPointerDown}
      onKeyDown={onKeyDown}
      onDblClick={reset}
    />
  );
}
