/** What the neural engine's numbers and boxes say. */
import type { OcrTextBox } from '../reading/table-text';

/** A blank between two words is faint beside the certainty that no letter stands there. */
const LEAST_BLANK = 0.001;

/** What each output of the recogniser stands for: no letter, the dictionary's, and the blank if it has none. */
export function symbolsOf(letters: readonly string[], count: number): string[] {
  const symbols = ['', ...letters, ' '].slice(0, count);
  if (symbols.length < count || symbols.length < letters.length + 1) {
    throw new Error(`The dictionary has ${letters.length} letters, the model ${count} symbols`);
  }
  return symbols;
}

/** The recogniser's certainty for each symbol at each position, as text. */
export function decode(
  scores: Float32Array,
  positions: number,
  symbols: readonly string[],
): Pick<OcrTextBox, 'text' | 'mean'> {
  let text = '';
  let sum = 0;
  let letters = 0;
  let previous = 0;
  for (let position = 0; position < positions; position++) {
    const start = position * symbols.length;
    let best = 0;
    let second = -1;
    for (let symbol = 1; symbol < symbols.length; symbol++) {
      const score = scores[start + symbol]!;
      if (score > scores[start + best]!) {
        second = best;
        best = symbol;
      } else if (second < 0 || score > scores[start + second]!) second = symbol;
    }
    if (best === 0) {
      const isBlank = symbols[second] === ' ' && scores[start + second]! > LEAST_BLANK;
      if (isBlank && !text.endsWith(' ')) text += ' ';
    } else if (best !== previous) {
      text += symbols[best];
      sum += scores[start + best]!;
      letters++;
    }
    previous = best;
  }
  return { text: text.normalize('NFC').trim(), mean: letters ? sum / letters : 0 };
}

/** The title stands low on the page, and what belongs to its foot doesn't. */
export function isUpsideDown(boxes: readonly OcrTextBox[], height: number): boolean {
  const topOf = (words: RegExp) => boxes.find(({ text }) => words.test(text.replace(/\s/g, '')))?.box[0]?.[1];
  const title = topOf(/거래명세표|거래명세서|세금계산서/);
  const foot = topOf(/인수자|계좌정보|전미수액|당기매매액/);
  return title !== undefined && title > 0.6 * height && (foot === undefined || foot < 0.45 * height);
}
