import { useLayoutEffect, useRef, useState } from 'preact/hooks';

/** Draws once `isWanted` still holds after it has waited for pictures and fonts. */
export type CardRenderer<C> = (
  canvas: HTMLCanvasElement,
  card: C,
  isWanted?: () => boolean,
) => Promise<unknown>;

/**
 * A canvas that follows the card. It is drawn at most once a frame, and a drawing that had to wait for a picture
 * never replaces a newer one.
 */
export function useCardCanvas<C>(card: C, render: CardRenderer<C>) {
  const ref = useRef<HTMLCanvasElement>(null);
  const [size, setSize] = useState({ width: 0, height: 0 });
  useLayoutEffect(() => {
    let isWanted = true;
    const frame = requestAnimationFrame(async () => {
      const canvas = ref.current!;
      await render(canvas, card, () => isWanted);
      if (isWanted && (canvas.width !== size.width || canvas.height !== size.height))
        setSize({ width: canvas.width, height: canvas.height });
    });
    return () => {
      isWanted = false;
      cancelAnimationFrame(frame);
    };
  }, [card]);
  return { ref, size };
}
