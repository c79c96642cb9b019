const ITEMS_PER_PIECE = 50;

interface Options {
  indent?: number;
  /** Applied to each item of a list, and to every other value, before it is written. */
  map?: (value: unknown) => unknown;
}

/**
 * The text of `JSON.stringify(record, null, indent)` in pieces, for a record of long lists: its consumer can
 * pause between them.
 */
export function* jsonPieces(record: object, { indent = 0, map = (value) => value }: Options = {}) {
  const newline = (depth: number) => (indent ? `\n${' '.repeat(indent * depth)}` : '');
  const textOf = (value: unknown, depth: number) => {
    const text = JSON.stringify(map(value), null, indent) ?? 'null';
    return indent ? text.replaceAll('\n', newline(depth)) : text;
  };
  const fields = Object.entries(record).filter(([, value]) => value !== undefined);
  for (const [i, [name, value]] of fields.entries()) {
    yield `${i ? ',' : '{'}${newline(1)}${JSON.stringify(name)}:${indent ? ' ' : ''}`;
    if (!Array.isArray(value) || !value.length) {
      yield textOf(value, 1);
      continue;
    }
    for (let from = 0; from < value.length; from += ITEMS_PER_PIECE) {
      const items = value.slice(from, from + ITEMS_PER_PIECE).map((item) => newline(2) + textOf(item, 2));
      yield (from ? ',' : '[') + items.join(',');
    }
    yield `${newline(1)}]`;
  }
  yield fields.length ? `${newline(0)}}` : '{}';
}
