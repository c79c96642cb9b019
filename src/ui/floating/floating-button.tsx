import './floating.css';
import type { ButtonHTMLAttributes, TargetedPointerEvent } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { readLocalJson, writeLocal } from '../../core/device/local-storage';
import type { StoredKey } from '../../core/device/stored';
import { clamp } from '../../core/values/numbers';
import { cx } from '../classes';
import { trackPointer } from '../dom/track-pointer';
import { useEmitter, windowResized } from '../hooks';

const MARGIN = 8;
/** A finger slips a little during a tap. */
const SLIP = 5;

interface Place {
  left: number;
  top: number;
}

function storedPlace(key: StoredKey): Place | undefined {
  const stored = readLocalJson<Partial<Place>>(key);
  const [left, top] = [Number(stored?.left ?? Number.NaN), Number(stored?.top ?? Number.NaN)];
  return Number.isFinite(left + top) ? { left, top } : undefined;
}

function put(button: HTMLElement, { left, top }: Place): Place {
  const place = {
    left: Math.round(clamp(left, MARGIN, Math.max(MARGIN, innerWidth - button.offsetWidth - MARGIN))),
    top: Math.round(clamp(top, MARGIN, Math.max(MARGIN, innerHeight - button.offsetHeight - MARGIN))),
  };
  Object.assign(button.style, {
    left: `${place.left}px`,
    top: `${place.top}px`,
    right: 'auto',
    bottom: 'auto',
  });
  return place;
}

interface FloatingButtonProps extends Omit<ButtonHTMLAttributes, 'class' | 'style'> {
  /** The localStorage key of the place to which the user has moved it. Until then its CSS places it. */
  placeKey: StoredKey;
  class?: string;
}

/** A round button above the page that can be dragged out of the way. */
export function FloatingButton({ placeKey, class: name, ...props }: FloatingButtonProps) {
  const ref = useRef<HTMLButtonElement>(null);
  const wasDragged = useRef(false);
  useEmitter(windowResized);
  useLayoutEffect(() => {
    const place = storedPlace(placeKey);
    if (place) put(ref.current!, place);
  });

  function drag(press: TargetedPointerEvent<HTMLButtonElement>) {
    wasDragged.current = false;
    if (press.button !== 0) return;
    const button = press.currentTarget;
    const { left, top } = button.getBoundingClientRect();
    let place: Place | undefined;
    trackPointer(
      press,
      (dx, dy) => {
        if (!place && Math.hypot(dx, dy) < SLIP) return;
        wasDragged.current = true;
        place = put(button, { left: left + dx, top: top + dy });
      },
      () => place && writeLocal(placeKey, JSON.stringify(place)),
    );
  }
  return (
    <button
      {...props}
      ref={ref}
      class={cx('floating-button', name)}
      onPointerDown={drag}
      onClickCapture={(click) => {
        // The click that ends a drag isn't meant. One by keyboard has no press before it.
        if (wasDragged.current) click.stopImmediatePropagation();
        wasDragged.current = false;
      }}
    />
  );
}
