import { useLayoutEffect, useRef, useState } from 'preact/hooks';

/** Draws once `isWanted` still holds after it has waited for pictures and fonts. */
export type CardRenderer<C> = (
  canvas: HTMLCanvasElement,
  card: C,
  isWanted?: () => boolean,
) => Promise<unknown>;

/** Drawing a picture of more pixels than this holds up the typing, so it waits for a pause. */
const MOST_PIXELS = 5_000_000;
const PAUSE_MS = 250;

/**
 * A canvas that follows the card. It is drawn at most once a frame, and a drawing that had to wait for a picture
 * never replaces a newer one.
 */
export function useCardCanvas<C>(card: C, render: CardRenderer<C>) {
  const ref = useRef<HTMLCanvasElement>(null);
  const [size, setSize] = useState({ width: 0, height: 0 });
  useLayoutEffect(() => {
    let isWanted = true;
    let frame = 0;
    async function draw() {
      const canvas = ref.current!;
      await render(canvas, card, () => isWanted);
      if (isWanted && (canvas.width !== size.width || canvas.height !== size.height))
        setSize({ width: canvas.width, height: canvas.height });
    }
    const drawInFrame = () => {
      frame = requestAnimationFrame(() => void draw());
    };
    const isLarge = size.width * size.height > MOST_PIXELS;
    const timer = isLarge ? setTimeout(drawInFrame, PAUSE_MS) : undefined;
    if (!isLarge) drawInFrame();
    return () => {
      isWanted = false;
      clearTimeout(timer);
      cancelAnimationFrame(frame);
    };
  }, [card]);
  return { ref, size };
}
