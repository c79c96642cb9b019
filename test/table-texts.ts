/** The Korean texts of the tables of cases in these test files. */
import fs from 'node:fs';
import path from 'node:path';

const root = path.resolve(import.meta.dirname, '..');

export function textsOfTables(tables: readonly string[]): string[] {
  const texts = tables.flatMap((table) =>
    Array.from(
      fs.readFileSync(path.join(root, `${table}.test.ts`), 'utf8').matchAll(/'([^'\n]*[가-힣][^'\n]*)'/g),
      ([, text = '']) => text,
    ),
  );
  return [...new Set(texts)];
}
