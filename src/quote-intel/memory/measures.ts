/** Sizes, thicknesses and prices in what people write to each other. */
import { findAmounts } from '../../korean/money/amounts';
import { type Size as FoundSize, findSizes } from '../../korean/sizes';

/** Millimetres, the shorter side first. */
export type Size = readonly [short: number, long: number];

const isSide = (mm: number) => mm >= 30 && mm <= 5000;

export function extractDimensionsFromText(text: string): Size[] {
  const sizes = new Map<string, Size>();
  for (const { sides } of findSizes(text)) {
    const [short = 0, long = 0] = sides.slice(0, 2).sort((a, b) => a - b);
    if (isSide(short) && isSide(long)) sizes.set(`${short}x${long}`, [short, long]);
  }
  return [...sizes.values()];
}

export const isThickness = ({ sides: [mm = 0, other] }: FoundSize) => !other && mm >= 1 && mm <= 50;
export const extractThicknessFromText = (text: string) => [
  ...new Set(findSizes(text).flatMap((size) => (isThickness(size) ? `${size.sides[0]}T` : []))),
];

/** A font or a file that is being sent has numbers too. */
export const isAboutFiles = (reply: string) => /글꼴|파일:/.test(reply);

/** On a phone 만 and 천 are mistyped as often as not, and the space behind them is left out: 12만나와요. */
export const withUnits = (reply: string) =>
  reply
    .replace(/(?<=\d\s*|십\s*)민/g, '만')
    .replace(/(?<=\d\s*)[턴처](?!리)/g, '천')
    .replace(/(?<=\d만)(?=나[와오옵])/g, ' ');

/** "4,000" or "1,200 1,500" may as well be a length. */
export const isOnlyFigures = (reply: string) => /^[\d,.\s]+$/.test(reply);

/** What a subcontractor means by "4십7만2천원" or "2민5처"; 0 when no price is read. */
export function parseKoreanSubcontractPrice(reply: string): number {
  if (isAboutFiles(reply) || isOnlyFigures(reply)) return 0;
  return findAmounts(withUnits(reply)).find(({ isBare, value }) => !isBare && value > 0)?.value ?? 0;
}
