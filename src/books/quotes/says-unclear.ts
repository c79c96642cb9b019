/** What a pasted table leaves open, in the user's words. */
import { readText } from '../../korean/read';
import type { ReadTable } from '../tables/read-tables';
import type { TableRow } from './table-row';

export const saysMarked = (mark: string) =>
  `⚠️ [${mark}] 표시가 없는 줄도 넣었습니다. 주문하지 않은 품목이면 지워 주세요.`;

/**
 * Each check yields its sentence or a falsy value such as 0 or false, which the closing flatMap
 * drops, so a table with nothing open gives an empty list.
 */
export function saysUnclear(table: ReadTable, hasCells: boolean): string[] {
  const { unexplained, pricedBy, isNamed, markedBy, beside } = table;
  // The price column is named in the sentence itself; when it is the only unexplained one, this is
  // empty and the bracket falls away.
  const others = unexplained.filter((text) => text !== pricedBy).join(', ');
  const source = pricedBy ? `가격은 [${pricedBy}] 열에서 가져왔습니다` : '가격이 적힌 열을 찾지 못했습니다';
  return [
    unexplained.length &&
      `⚠️ ${source}. 수량과 단가를 확인해 주세요.${others && ` (쓰지 않은 열: ${others})`}`,
    !hasCells &&
      beside.length &&
      '⚠️ 칸 구분 없이 복사된 표라 품목명과 규격을 어림으로 나누었습니다. 확인해 주세요.',
    !isNamed && '⚠️ 품목명이 다른 칸에 있을 수 있습니다. 품목 아래에서 고르거나 직접 고쳐 주세요.',
    markedBy && saysMarked(markedBy),
  ].flatMap((text) => text || []);
}

/** How many pieces a message names, and no row has. */
export function piecesLost(copied: string, rows: readonly Pick<TableRow, 'qty' | 'texts'>[]): string[] {
  // Figures within a row's texts count as kept too: "3000x600" adds 3000 and 600.
  const said = rows.flatMap(({ qty, texts }) => [qty, ...(texts.join(' ').match(/\d[\d,]*/g) ?? [])]);
  // Without its commas, "1,000" equals a quantity of 1000.
  const known = new Set(said.map((figure) => Number(String(figure).replaceAll(',', ''))));
  // Values alone are compared, so one row with 2 answers for each "2개" in the message.
  return copied
    .split('\n')
    .flatMap((line) =>
      readText(line).flatMap((span) =>
        span.kind === 'quantity' &&
        span.measure === '개' &&
        span.unit &&
        span.value > 1 &&
        !known.has(span.value)
          ? line.slice(span.start, span.end).trim()
          : [],
      ),
    );
}
