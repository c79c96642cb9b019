/** Users choose the colours of their jobs; whatever they choose must stay readable, in every theme. */

const HEX = /^#(?:[0-9a-f]{3}|[0-9a-f]{6})$/i;

/** A stored colour as `#` and hex digits; anything else gives the fallback. */
export const safeColor = (color: string | undefined | null, fallback = '#3b82f6') =>
  color && HEX.test(color) ? color : fallback;

function channels(hex: string): number[] {
  const digits = hex.length === 4 ? hex.replace(/[0-9a-f]/gi, '$&$&') : hex;
  return [1, 3, 5].map((i) => Number.parseInt(digits.slice(i, i + 2), 16));
}

const toLinear = (value: number) => (value <= 10.3 ? value / 3294.6 : ((value / 255 + 0.055) / 1.055) ** 2.4);
const luminance = ([r = 0, g = 0, b = 0]: number[]) =>
  0.2126 * toLinear(r) + 0.7152 * toLinear(g) + 0.0722 * toLinear(b);

/** A pill shows its colour at 85 % over the surface: white in the light theme, slate in the dark ones. */
const SHARE = 0xd9 / 0xff;
const SURFACES = { light: channels('#ffffff'), dark: channels('#0f172a') };

type Ink = 'dark' | 'white';

function inkOn(color: string, surface: number[]): Ink {
  const shown = channels(color).map((value, i) => value * SHARE + surface[i]! * (1 - SHARE));
  return (luminance(shown) + 0.05) ** 2 > 1.05 * 0.05 ? 'dark' : 'white';
}

const inks = new Map<string, string>();

/** The classes of the text that reads better on a pill of this colour, in the light and the dark themes. */
export function inkClasses(color: string): string {
  let classes = inks.get(color);
  if (!classes) {
    classes = `${inkOn(color, SURFACES.light)}-on-light ${inkOn(color, SURFACES.dark)}-on-dark`;
    inks.set(color, classes);
  }
  return classes;
}
