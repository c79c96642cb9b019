import type { TargetedWheelEvent } from 'preact';

/** For a row of chips that is wider than its place: an ordinary mouse wheel turns only up and down. */
export const scrollSideways = ({ currentTarget, deltaY }: TargetedWheelEvent<HTMLElement>) => {
  currentTarget.scrollLeft += deltaY;
};
