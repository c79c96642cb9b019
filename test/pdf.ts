/** Reads a PDF that the browser has printed: its paper, and its text where that is still text. */
import { inflateSync } from 'node:zlib';

/** From the codes of one font to characters: `<12> <AC00>` or a range `<12> <15> <AC00>`. */
function readCharacters(map: string): Map<number, string> {
  // Entries of a font's character map come in pairs for single codes and in triples for ranges.
  // `<12> <15> <AC00>` gives 0x12 to 0x15 the characters U+AC00 to U+AC03.
  const characters = new Map<number, string>();
  const entries = /beginbf(char|range)(.*?)endbf/gs;
  for (const [, kind, body = ''] of map.matchAll(entries)) {
    const numbers = [...body.matchAll(/<(\w+)>/g)].map(([, hex = '']) => hex);
    const step = kind === 'char' ? 2 : 3;
    for (let i = 0; i + step <= numbers.length; i += step) {
      // In a pair, `i + step - 2` is `i` again, so `last` equals `first` and the loop below runs
      // once.
      const [first = 0, last = 0] = [numbers[i], numbers[i + step - 2]].map((hex) =>
        Number.parseInt(hex!, 16),
      );
      // The hex is big-endian UTF-16, while Node decodes only little-endian, so the bytes of each
      // unit are swapped first.
      const text = Buffer.from(numbers[i + step - 1]!, 'hex')
        .swap16()
        .toString('utf16le');
      // One code may stand for several characters; along a range only the last one counts up.
      const before = text.slice(0, -1);
      for (let code = first; code <= last; code++) {
        characters.set(code, before + String.fromCharCode(text.charCodeAt(text.length - 1) + code - first));
      }
    }
  }
  return characters;
}

export function readPdf(bytes: Buffer) {
  // Latin-1 keeps one character per byte, so `stream` can turn its part of the string back into
  // the same bytes.
  const source = bytes.toString('latin1');
  const objects = new Map(
    [...source.matchAll(/^(\d+) 0 obj\n(.*?)\nendobj/gms)].map(([, id = '', body = '']) => [id, body]),
  );
  const stream = (id = '') => {
    const [, content = ''] = /stream\n(.*)\nendstream$/s.exec(objects.get(id) ?? '') ?? [];
    return inflateSync(Buffer.from(content, 'latin1')).toString('latin1');
  };
  const pages = [...objects.values()].filter((body) => /\/Type \/Page\b/.test(body));
  return pages.map((page) => {
    const [, width = 0, height = 0] = (/\/MediaBox \[0 0 ([\d.]+) ([\d.]+)/.exec(page) ?? []).map(Number);
    const fonts = new Map(
      [...page.matchAll(/\/(F\d+) (\d+) 0 R/g)].map(([, name, id = '']) => {
        const [, map] = /\/ToUnicode (\d+)/.exec(objects.get(id) ?? '') ?? [];
        const isWide = /\/Type0/.test(objects.get(id) ?? '');
        return [name, { digits: isWide ? 4 : 2, characters: readCharacters(map ? stream(map) : '') }];
      }),
    );
    // No font has this name: codes before the first `Tf` are skipped.
    let font = fonts.get('');
    let text = '';
    const [, content] = /\/Contents (\d+)/.exec(page) ?? [];
    for (const [, name, codes = ''] of stream(content).matchAll(/\/(F\d+) [\d.]+ Tf|<(\w+)>/g)) {
      if (name) font = fonts.get(name);
      // With four digits, `00120013` is read as 0x12 and 0x13; a code that the map lacks becomes
      // `?`.
      for (let i = 0; font && i < codes.length; i += font.digits) {
        text += font.characters.get(Number.parseInt(codes.slice(i, i + font.digits), 16)) ?? '?';
      }
    }
    return { width: Math.round(width), height: Math.round(height), text };
  });
}
