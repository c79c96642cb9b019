import './left-out-rows.css';
import { DEFAULT_SPEC } from '../../books/documents/totals';
import { confirmReading, isFilledItem, otherReadingOf } from '../../books/quotes/rows';
import type { QuoteItem } from '../../core/types';
import { formatWon } from '../../core/values/money';
import { Button, Notice, useObservable } from '../../ui';
import type { QuoteEditor } from './quote-editor';

type Row = Pick<QuoteItem, 'name' | 'spec' | 'note' | 'qty' | 'unitPrice'>;

const textOf = ({ name, spec, note }: Row) =>
  [name || '품목명 없음', spec !== DEFAULT_SPEC && spec, note].filter(Boolean).join(' · ');

const sumOfRow = ({ qty, unitPrice }: Row) => formatWon(Number(qty) * Number(unitPrice));

interface RowChoicesProps<R extends Row> {
  rows: readonly R[];
  title: string;
  /** The buttons for all rows, and for one. */
  labels: { all: string; one(row: R): string };
  onChoose(rows: readonly R[]): unknown;
  onClose(): void;
}

function RowChoices<R extends Row>({ rows, title, labels, onChoose, onClose }: RowChoicesProps<R>) {
  if (!rows.length) return null;
  return (
    <Notice tone="warn" class="left-out-rows">
      <header>
        <b>{`${title} ${rows.length}개`}</b>
        {rows.length > 1 && (
          <Button size="sm" onClick={() => onChoose(rows)}>
            {labels.all}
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
            <b>{Number(row.unitPrice) ? sumOfRow(row) : '금액 없음'}</b>
            <Button size="sm" onClick={() => onChoose([row])}>
              {labels.one(row)}
            </Button>
          </li>
        ))}
      </ul>
    </Notice>
  );
}

interface LeftOutListProps<R extends Row> {
  rows: readonly R[];
  /** "표에서", "문서에서" */
  from: string;
  onAdd(rows: readonly R[]): unknown;
  onClose(): void;
}

/** Lines of a table that no row was made of: the user says whether they are some. */
export const LeftOutList = <R extends Row>({ rows, from, onAdd, onClose }: LeftOutListProps<R>) => (
  <RowChoices
    rows={rows}
    title={`${from} 품목으로 넣지 않은 줄`}
    labels={{ all: '모두 추가', one: () => '품목으로 추가' }}
    onChoose={onAdd}
    onClose={onClose}
  />
);

interface OtherReadingsProps<R extends Row> {
  /** All rows of the form. */
  rows: readonly R[];
  onChange(rows: R[]): unknown;
}

/** Rows whose one sum may be the price of a piece or of all. */
export const OtherReadings = <R extends Row>({ rows, onChange }: OtherReadingsProps<R>) => (
  <RowChoices
    rows={rows.filter(otherReadingOf)}
    title="금액을 두 가지로 읽을 수 있는 줄"
    labels={{ all: '모두 바꾸기', one: (row) => `${sumOfRow(otherReadingOf(row)!)}으로 바꾸기` }}
    onChoose={(chosen) => onChange(rows.map((row) => (chosen.includes(row) && otherReadingOf(row)) || row))}
    onClose={() => {
      confirmReading(rows);
      onChange([...rows]);
    }}
  />
);

export function LeftOutRows({ editor }: { editor: QuoteEditor }) {
  const rows = useObservable(editor, (quote) => quote.leftOut);
  const add = (added: readonly QuoteItem[]) =>
    editor.patch({
      items: [...editor.get().items.filter(isFilledItem), ...added],
      leftOut: rows.filter((row) => !added.includes(row)),
    });
  const items = useObservable(editor, (quote) => quote.items);
  return (
    <>
      <OtherReadings rows={items} onChange={(changed) => editor.patch({ items: changed })} />
      <LeftOutList rows={rows} from="표에서" onAdd={add} onClose={() => editor.patch({ leftOut: [] })} />
    </>
  );
}
