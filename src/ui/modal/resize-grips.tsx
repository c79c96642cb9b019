import type { TargetedPointerEvent } from 'preact';

const DIRECTIONS = ['n', 's', 'e', 'w', 'ne', 'nw', 'se', 'sw'] as const;
export type Direction = (typeof DIRECTIONS)[number];

/** How far a pull in a direction widens and heightens the box: 1, 0 or -1 times the pointer's way. */
export const signsOf = (direction: Direction) => ({
  x: Number(direction.includes('e')) - Number(direction.includes('w')),
  y: Number(direction.includes('s')) - Number(direction.includes('n')),
});

interface ResizeGripsProps {
  onPress: (event: TargetedPointerEvent<HTMLElement>, direction: Direction) => void;
}

/** The edges and corners by which a window is resized. */
export const ResizeGrips = ({ onPress }: ResizeGripsProps) => (
  <>
    {DIRECTIONS.map((direction) => (
      <div
        key={direction}
        class={`modal-resize-handle dir-${direction}`}
        title={direction === 'se' ? '마우스로 끌어서 창 가로·세로 크기를 조절하세요' : undefined}
        onPointerDown={(event) => onPress(event, direction)}
      />
    ))}
  </>
);
