import './left-out-rows.css';
import { DEFAULT_SPEC } from '../../books/documents/totals';
import { isFilledItem } from '../../books/quotes/rows';
import type { QuoteItem } from '../../core/types';
import { formatWon } from '../../core/values/money';
import { Button, Notice, useObservable } from '../../ui';
import type { QuoteEditor } from './quote-editor';

type Row = Pick<QuoteItem, 'name' | 'spec' | 'note' | 'qty' | 'unitPrice'>;

const textOf = ({ name, spec, note }: Row) =>
  [name || '품목명 없음', spec !== DEFAULT_SPEC && spec, note].filter(Boolean).join(' · ');

interface LeftOutListProps<R extends Row> {
  rows: readonly R[];
  /** "표에서", "문서에서" */
  from: string;
  onAdd(rows: readonly R[]): unknown;
  onClose(): void;
}

/** Lines of a table that no row was made of: the user says whether they are some. */
export function LeftOutList<R extends Row>({ rows, from, onAdd, onClose }: LeftOutListProps<R>) {
  if (!rows.length) return null;
  return (
    <Notice tone="warn" class="left-out-rows">
      <header>
        <b>{`${from} 품목으로 넣지 않은 줄 ${rows.length}개`}</b>
        {rows.length > 1 && (
          <Button size="sm" onClick={() => onAdd(rows)}>
            모두 추가
          </Button>
        )}
        <Button size="sm" variant="ghost" onClick={onClose}>
          닫기
        </Button>
      </header>
      <ul>
        {rows.map((row, at) => (
          <li key={at}>
            <span>{textOf(row)}</span>
            <b>{Number(row.unitPrice) ? formatWon(Number(row.qty) * Number(row.unitPrice)) : '금액 없음'}</b>
            <Button size="sm" onClick={() => onAdd([row])}>
              품목으로 추가
            </Button>
          </li>
        ))}
      </ul>
    </Notice>
  );
}

export function LeftOutRows({ editor }: { editor: QuoteEditor }) {
  const rows = useObservable(editor, (quote) => quote.leftOut);
  const add = (added: readonly QuoteItem[]) =>
    editor.patch({
      items: [...editor.get().items.filter(isFilledItem), ...added],
      leftOut: rows.filter((row) => !added.includes(row)),
    });
  return <LeftOutList rows={rows} from="표에서" onAdd={add} onClose={() => editor.patch({ leftOut: [] })} />;
}
