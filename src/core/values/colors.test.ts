/*
 * Checks the ink choice of `inkClasses` against a contrast computed here on its own, so a mistake
 * in the formulas of `colors.ts` isn't repeated in the expectation. The 216 colours of a six-step
 * grid are tried in both themes, and the worst must exceed 4.5.
 */
import { expect, test } from 'vitest';
import { inkClasses } from './colors';

const linear = (value: number) => {
  const share = value / 255;
  return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
};
const brightness = (rgb: number[]) =>
  0.2126 * linear(rgb[0]!) + 0.7152 * linear(rgb[1]!) + 0.0722 * linear(rgb[2]!);

/** White stands on #ffffff, dark on #000000, as in the style sheet. */
function contrastOn(theme: 'light' | 'dark', rgb: number[]): number {
  const surface = theme === 'light' ? [255, 255, 255] : [15, 23, 42];
  // Blended before linearising, as in `inkOn`: black on the light surface becomes 38.25 per
  // channel.
  const shown = brightness(rgb.map((value, i) => value * 0.85 + surface[i]! * 0.15));
  const hex = `#${rgb.map((value) => value.toString(16).padStart(2, '0')).join('')}`;
  return inkClasses(hex).includes(`dark-on-${theme}`) ? (shown + 0.05) / 0.05 : 1.05 / (shown + 0.05);
}

test('text on a job is readable in whatever colour the user gives it', () => {
  const steps = [0, 51, 102, 153, 204, 255];
  const colors = steps.flatMap((r) => steps.flatMap((g) => steps.map((b) => [r, g, b])));
  const worst = Math.min(...colors.flatMap((rgb) => [contrastOn('light', rgb), contrastOn('dark', rgb)]));
  expect(worst).toBeGreaterThan(4.5);
});
