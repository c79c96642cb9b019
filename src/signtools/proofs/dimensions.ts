/** Reads the size of a sign from what people type, and from how they name their files. */

export interface ProofSpecDimensions {
  /** A width and a height were found. */
  hasWH: boolean;
  /** With their units; without a size, `wText` is what was typed. */
  wText: string;
  hText: string;
  dText: string;
  /** The whole size in one form. */
  cleanSpec: string;
}

const NUMBER = String.raw`(\d+(?:,\d{3}(?!\d))*(?:\.\d+)?)`;
const UNIT = '(mm|MM|cm|CM|m|M)?';
const TIMES = '[*xX×]';
const SIZE = new RegExp(
  [
    String.raw`(?:가로|[Ww])?\s*${NUMBER}\s*${UNIT}\s*`,
    String.raw`(?:${TIMES}|by|,|(?<=\s)(?=세로|[Hh]))\s*`,
    String.raw`(?:세로|[Hh])?\s*${NUMBER}\s*${UNIT}`,
    String.raw`(?:\s*${TIMES}\s*(?:두께|폭|[DdTt])?\s*${NUMBER}\s*${UNIT})?`,
  ].join(''),
);

const toNumber = (text = '') => Number(text.replaceAll(',', ''));
/** A whole number with separators, a fraction as it was typed. */
const shown = (value: number) => (Number.isInteger(value) ? value.toLocaleString('ko-KR') : String(value));

/** Units stay as typed: nothing is converted. */
export function parseDpsSpecDimensions(typed: string): ProofSpecDimensions {
  const text = typed.trim();
  const [, width, widthUnit, height, heightUnit, depth, depthUnit] = SIZE.exec(text) ?? [];
  const [w, h, d] = [toNumber(width), toNumber(height), toNumber(depth)];
  if (!(w > 0 && h > 0)) return { hasWH: false, wText: text, hText: '', dText: '', cleanSpec: text };
  const unitOfHeight = (heightUnit ?? widthUnit ?? 'mm').toLowerCase();
  const unitOfWidth = (widthUnit ?? heightUnit ?? 'mm').toLowerCase();
  const unitOfDepth = (depthUnit ?? unitOfHeight).toLowerCase();
  const wText = `${shown(w)} ${unitOfWidth}`;
  const hText = `${shown(h)} ${unitOfHeight}`;
  const dText = d > 0 ? `${shown(d)} ${unitOfDepth}` : '';
  // A unit that all sides share stands once, behind the last one.
  const isShared = unitOfWidth === unitOfHeight && (!dText || unitOfDepth === unitOfHeight);
  const sides = isShared ? [shown(w), dText ? shown(h) : hText, dText] : [wText, hText, dText];
  return { hasWH: true, wText, hText, dText, cleanSpec: sides.filter(Boolean).join(' × ') };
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
