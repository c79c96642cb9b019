/** Sizes, thicknesses and prices in what people write to each other. */

/** Millimetres, the shorter side first. */
export type Size = readonly [short: number, long: number];

const PAPER_SIZE_MAP: Record<string, Size> = {
  a1: [594, 841],
  a2: [420, 594],
  a3: [297, 420],
  a4: [210, 297],
  b2: [515, 728],
  b3: [364, 515],
};

const isSide = (mm: number) => mm >= 30 && mm <= 5000;
const isYear = (number: number) => number >= 2018 && number <= 2030;

export function extractDimensionsFromText(text: string): Size[] {
  const sizes: Size[] = [];
  const add = (a: number, b: number) => {
    const [short, long] = a < b ? [a, b] : [b, a];
    if (isSide(short) && isSide(long) && !sizes.some((size) => size[0] === short && size[1] === long))
      sizes.push([short, long]);
  };
  for (const [, first, second] of text.matchAll(/(\d{2,4})\s*[*xX×-]\s*(\d{2,4})/g)) {
    const isMonth = isYear(Number(first)) && Number(second) <= 12;
    if (!isMonth) add(Number(first), Number(second));
  }
  for (const [, first, second] of text.matchAll(/(\d{3,4})(?:에\s*|\s+)(\d{3,4})/g))
    if (!isYear(Number(first))) add(Number(first), Number(second));
  for (const [, paper] of text.matchAll(/(?<![a-z0-9])(a[1-4]|b[23])(?!\d)/gi))
    add(...(PAPER_SIZE_MAP[paper!.toLowerCase()] as [number, number]));
  return sizes;
}

export function extractThicknessFromText(text: string): string[] {
  const found = Array.from(text.matchAll(/(\d{1,2})\s*(?:[tT티]|mm)/g), ([, digits]) => Number(digits));
  return [...new Set(found.filter((mm) => mm >= 1 && mm <= 50).map((mm) => `${mm}T`))];
}

/** In the order in which they are tried; the first one that is found anywhere counts. */
const PRICE_FORMS: readonly [RegExp, (numbers: readonly number[]) => number][] = [
  [
    /(\d)\s*십\s*(\d)?\s*[만민](?:\s*(\d)\s*[천턴처])?/,
    ([tens = 0, ones = 0, thousands = 0]) => (tens * 10 + ones) * 10_000 + thousands * 1000,
  ],
  [/(\d+\.\d+)\s*[만민]/, ([tenThousands = 0]) => Math.round(tenThousands * 10_000)],
  [
    /(\d+)\s*[만민]\s*(\d)\s*[천턴처]/,
    ([tenThousands = 0, thousands = 0]) => tenThousands * 10_000 + thousands * 1000,
  ],
  [
    /(\d+)\s*[만민]\s*(\d)\s*원/,
    ([tenThousands = 0, thousands = 0]) => tenThousands * 10_000 + thousands * 1000,
  ],
  [/(\d+)\s*[만민]/, ([tenThousands = 0]) => tenThousands * 10_000],
  [/(\d+)\s*[천턴처](?:\s*(\d)\s*백)?/, ([thousands = 0, hundreds = 0]) => thousands * 1000 + hundreds * 100],
  [/(\d{4,7})\s*원/, ([won = 0]) => won],
];

/** A font or a file that is being sent has numbers too. */
export const isAboutFiles = (reply: string) => /글꼴|파일:/.test(reply);

/** What a subcontractor means by "4십7만2천원" or "2민5처"; 0 when no price is read. */
export function parseKoreanSubcontractPrice(reply: string): number {
  if (isAboutFiles(reply)) return 0;
  const text = reply.replaceAll(',', '');
  for (const [form, priceOf] of PRICE_FORMS) {
    const found = form.exec(text);
    if (found) return priceOf(found.slice(1).map((digits) => Number(digits ?? 0)));
  }
  return 0;
}
