/** Reads enough of a PDF's text layer to learn from it, or finds that the PDF is a scan. */
import { promisify } from 'node:util';
import zlib from 'node:zlib';

const inflate = promisify(zlib.inflate);

/**
 * "BT" also turns up by chance in binary data; a stretch longer than this is not taken for text.
 */
const LONGEST_TEXT_OBJECT = 12_000;
const LARGEST_STREAM = 4 * 1024 * 1024;
/** Pictures inflate to far more than any page's text. */
const LARGEST_PAGE = 32 * 1024 * 1024;
/**
 * Counts the streams that could be inflated, not those that were tried.
 */
const MOST_STREAMS = 40;
const LONGEST_RESULT = 14_000;

/** The stretches from a "BT" to the nearest "ET", which hold what a page writes. */
function* textObjects(content: string): Generator<string> {
  // After a stretch that is too long, the search resumes at the earliest "BT" that could still
  // fit. With one at 100 and "ET" at 20,000 it goes on from 7,998, exactly 12,000 characters
  // before the end, so a real text object behind a stray "BT" is still found.
  let start = content.indexOf('BT');
  while (start >= 0) {
    const end = content.indexOf('ET', start + 3);
    if (end < 0) return;
    const isTooLong = end - start - 2 > LONGEST_TEXT_OBJECT;
    if (!isTooLong) yield content.slice(start + 2, end);
    start = content.indexOf('BT', isTooLong ? end - 2 - LONGEST_TEXT_OBJECT : end + 2);
  }
}

/**
 * An escape that is not listed, such as an octal code, stays as it is written, backslash included.
 */
const ESCAPES: Record<string, string> = {
  '\\n': '\n',
  '\\r': ' ',
  '\\t': ' ',
  '\\(': '(',
  '\\)': ')',
  '\\\\': '\\',
};

function stringsIn(content: string): string {
  let strings = '';
  for (const object of textObjects(content)) {
    // An escaped pair is matched as a unit, so "\)" doesn't end the string. Of nested unescaped
    // brackets only the innermost are read: (a(b)c) gives "b".
    for (const [, literal] of object.matchAll(/\(((?:\\.|[^\\()])*)\)/gs)) {
      strings += `${literal!.replace(/\\./gs, (pair) => ESCAPES[pair] ?? pair)} `;
    }
  }
  return strings;
}

async function* inflatedStreams(bytes: Buffer): AsyncGenerator<string> {
  let inflated = 0;
  let from = bytes.indexOf('stream');
  while (from >= 0 && inflated < MOST_STREAMS) {
    let start = from + 'stream'.length;
    // Inflating has to begin at the exact first byte, so the line break after the keyword is
    // skipped, be it one byte or two.
    if (bytes[start] === 13 && bytes[start + 1] === 10) start += 2;
    else if (bytes[start] === 13 || bytes[start] === 10) start += 1;
    const end = bytes.indexOf('endstream', start);
    if (end < 0) return;
    if (end - start > 4 && end - start < LARGEST_STREAM) {
      // A stream that is not deflated, is damaged or grows past the limit gives null and is passed
      // over; the rest of the PDF is still read.
      const content = await inflate(bytes.subarray(start, end), { maxOutputLength: LARGEST_PAGE }).catch(
        () => null,
      );
      if (content) {
        inflated++;
        yield content.toString();
      }
    }
    from = bytes.indexOf('stream', end + 'endstream'.length);
  }
}

/**
 * The pattern needs the g flag: without it `match` returns the first match and its groups, not all
 * matches.
 */
const count = (text: string, pattern: RegExp) => text.match(pattern)?.length ?? 0;

/**
 * Ten Hangul syllables and six digits are enough. Other text needs 120 characters, twelve digits
 * and ten letters in a row, which stray characters seldom give.
 */
function isReadable(text: string): boolean {
  const digits = count(text, /[0-9]/g);
  if (count(text, /[가-힣]/g) >= 10 && digits >= 6) return true;
  return text.length >= 120 && digits >= 12 && /[A-Za-z가-힣]{10}/.test(text);
}

export async function extractPdfTextQuick(bytes: Buffer) {
  // latin1 turns each byte into one character, so text objects that are not compressed can be
  // searched directly; the compressed ones follow from the streams.
  const pieces = [stringsIn(bytes.toString('latin1'))];
  for await (const content of inflatedStreams(bytes)) pieces.push(stringsIn(content));
  // All below "!" are spaces and control characters.
  const text = pieces
    .join('\n')
    .replace(/(?:[^!-\uffff]|\s)+/g, ' ')
    .trim();
  return isReadable(text)
    ? { isScannedPdf: false, extractedText: text.slice(0, LONGEST_RESULT) }
    : { isScannedPdf: true, extractedText: '' };
}
