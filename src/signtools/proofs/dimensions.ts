/** Reads the size of a sign from what people type, and from how they name their files. */
import { findSizes } from '../../korean/sizes';

export interface ProofSpecDimensions {
  /** A width and a height were found. */
  hasWH: boolean;
  /** The numbers alone; 0 for a side that wasn't named. */
  rawW: number;
  rawH: number;
  rawD: number;
  /** With their units; without a size, `wText` is what was typed. */
  wText: string;
  hText: string;
  dText: string;
  /** The whole size in one form. */
  cleanSpec: string;
}

const SIDE = /(\d{1,3}(?:,\d{3})+|\d+(?:\.\d+)?)\s?(mm|cm|m|미리|센치|센티|미터)?/gi;
const UNITS: Record<string, string> = { 미리: 'mm', 센치: 'cm', 센티: 'cm', 미터: 'm' };

interface Side {
  length: number;
  unit: string | undefined;
}

const TIMES = /^\s*[*x×]\s*$/i;
/** A width with a height, and not the volts and watts of a lamp. */
const HAS_TWO_SIDES = /\d\D*(?:[*x×]|세로|H(?=\s?\d))\s*\D*\d/i;

/** The sides of the first size that has a width and a height. A single length is none: 4,200mm. */
function sidesIn(typed: string): Side[] {
  // "600,1800" can be no single number.
  const text = typed.replace(/\s+by\s+|(?<=\d),(?=\d{4}(?!\d))/gi, 'x');
  const sizes: { start: number; end: number }[] = [];
  for (const { start, end } of findSizes(text)) {
    const before = sizes.at(-1);
    if (before && TIMES.test(text.slice(before.end, start))) before.end = end;
    else sizes.push({ start, end });
  }
  const found = sizes
    .map(({ start, end }) => text.slice(start, end))
    .find((size) => HAS_TWO_SIDES.test(size));
  return Array.from(found?.matchAll(SIDE) ?? [], ([, length, unit = '']) => ({
    length: Number(length!.replaceAll(',', '')),
    unit: UNITS[unit] ?? (unit.toLowerCase() || undefined),
  }));
}

/** A whole number with separators, a fraction as it was typed. */
const shown = (value: number) => (Number.isInteger(value) ? value.toLocaleString('ko-KR') : String(value));

/** Units stay as typed: nothing is converted. */
export function parseDpsSpecDimensions(typed: string): ProofSpecDimensions {
  const text = typed.trim();
  const [width, height, depth] = sidesIn(text);
  if (!(width && height && width.length > 0 && height.length > 0))
    return { hasWH: false, rawW: 0, rawH: 0, rawD: 0, wText: text, hText: '', dText: '', cleanSpec: text };
  const [w, h, d] = [width.length, height.length, depth?.length ?? 0];
  const unitOfHeight = height.unit ?? depth?.unit ?? width.unit ?? 'mm';
  const unitOfWidth = width.unit ?? height.unit ?? depth?.unit ?? 'mm';
  const unitOfDepth = depth?.unit ?? unitOfHeight;
  const wText = `${shown(w)} ${unitOfWidth}`;
  const hText = `${shown(h)} ${unitOfHeight}`;
  const dText = d > 0 ? `${shown(d)} ${unitOfDepth}` : '';
  // A unit that all sides share stands once, behind the last one.
  const isShared = unitOfWidth === unitOfHeight && (!dText || unitOfDepth === unitOfHeight);
  const sides = isShared ? [shown(w), dText ? shown(h) : hText, dText] : [wText, hText, dText];
  const cleanSpec = sides.filter(Boolean).join(' × ');
  return { hasWH: true, rawW: w, rawH: h, rawD: d, wText, hText, dText, cleanSpec };
}

const MILLIMETRES: Record<string, number> = { mm: 1, cm: 10, m: 1000 };
/** A photo that was taken a little aslant still shows the sign alone. */
const MOST_ASKEW = 1.25;

/** Whether a picture can show a sign of this size from edge to edge, and not the house that it hangs on. */
export function isFilledBy(picture: { width: number; height: number }, typed: string): boolean {
  const [width, height] = sidesIn(typed.trim());
  if (!width?.length || !height?.length) return true;
  const lengthOf = (side: Side) => side.length * MILLIMETRES[side.unit ?? height.unit ?? width.unit ?? 'mm']!;
  const ratio = lengthOf(width) / lengthOf(height) / (picture.width / picture.height);
  return ratio < MOST_ASKEW && ratio > 1 / MOST_ASKEW;
}

/** Banners are named in centimetres, everything else in millimetres. */
export function extractAutoSpecFromFilename(name: string): string {
  const [, first, second, unit] = /(?<!\d)(\d{2,5})\s*[*x×]\s*(\d{2,5})(?!\d)\s*(mm|cm)?/i.exec(name) ?? [];
  const [a, b] = [Number(first), Number(second)];
  if (!a || !b) return '';
  const isBanner = /banner|배너|현수막|족자/i.test(name) && (a < 100 || b <= 240) && a >= 30 && b >= 50;
  if (unit?.toLowerCase() === 'cm' || isBanner) return `${a * 10}*${b * 10}`;
  return a >= 100 && b >= 100 ? `${a}*${b}` : '';
}
