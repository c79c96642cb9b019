/*
 * Shows what the reading of a table left open, and lets the user settle it. There are three such
 * notices: rows whose sum can be read in two ways, columns that went into no row, and lines that
 * became no row. Each disappears when it has nothing to offer. They hand the chosen or changed
 * rows to callbacks, so any form whose rows have the needed fields can show them. For a quote, the
 * last component connects them to the editor's items and left-out rows.
 */
import './left-out-rows.css';
import {
  confirmReading,
  inEachReading,
  otherReadingOf,
  takeTextBeside,
  textsBeside,
  withoutTextsBeside,
} from '../../books/documents/row-readings';
import { pricedInMode } from '../../books/documents/supply-price';
import { DEFAULT_SPEC } from '../../books/documents/totals';
import { isFilledItem } from '../../books/quotes/rows';
import type { QuoteItem } from '../../core/types';
import { formatWon } from '../../core/values/money';
import { withOthers } from '../../core/values/text';
import { Notice, SmallButton, useObservable } from '../../ui';
import type { QuoteEditor } from './quote-editor';

type Row = Pick<QuoteItem, 'name' | 'spec' | 'note' | 'qty' | 'unitPrice'>;

/**
 * The default size says nothing about a line, so it is left out, as are an empty size and note.
 */
const textOf = ({ name, spec, note }: Row) =>
  [name || '품목명 없음', spec !== DEFAULT_SPEC && spec, note].filter(Boolean).join(' · ');

/**
 * The fields may hold text, so both are made numbers first: "3" and "50000" give 150,000, and an
 * empty field counts as 0.
 */
const sumOfRow = ({ qty, unitPrice }: Row) => formatWon(Number(qty) * Number(unitPrice));

interface RowChoicesProps<R extends Row> {
  rows: readonly R[];
  title: string;
  /** The buttons for all rows, and for one. */
  labels: { all: string; one(row: R): string };
  /**
   * Gets the same row objects that were passed in, never copies, since the callers find the chosen
   * ones by identity.
   */
  onChoose(rows: readonly R[]): unknown;
  onClose(): void;
}

function RowChoices<R extends Row>({ rows, title, labels, onChoose, onClose }: RowChoicesProps<R>) {
  if (!rows.length) return null;
  return (
    <Notice tone="warn" class="left-out-rows">
      <header>
        <b>{`${title} ${rows.length}개`}</b>
        {rows.length > 1 && <SmallButton onClick={() => onChoose(rows)}>{labels.all}</SmallButton>}
        <SmallButton variant="ghost" onClick={onClose}>
          닫기
        </SmallButton>
      </header>
      <ul>
        {rows.map((row, at) => (
          <li key={at}>
            <span>{textOf(row)}</span>
            <b>{Number(row.unitPrice) ? sumOfRow(row) : '금액 없음'}</b>
            <SmallButton onClick={() => onChoose([row])}>{labels.one(row)}</SmallButton>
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

interface ReadingsProps<R extends Row> {
  /** All rows of the form. */
  rows: readonly R[];
  /**
   * Takes the whole list, with the rows that weren't touched in their places.
   */
  onChange(rows: R[]): unknown;
}

/** What a pasted table says besides: one tap puts a column of it into the rows. */
function TextsBeside<R extends Row>({ rows, onChange }: ReadingsProps<R>) {
  const texts = rows.flatMap(textsBeside);
  if (!texts.length) return null;
  // One button for each column, in the order in which the rows first mention it.
  const columns = [...new Set(texts.map(({ column }) => column))];
  // Each row takes its own texts of this column, one after the other. A row that has none comes
  // back as the same object, so it needn't be drawn again.
  const take = (column: string) =>
    onChange(
      rows.map((row) =>
        textsBeside(row)
          .filter((text) => text.column === column)
          .reduce(takeTextBeside, row),
      ),
    );
  // One text that can be a name is enough for the heading to speak of names.
  const mayName = texts.some(({ isName }) => isName);
  return (
    <Notice class="left-out-rows">
      <header>
        <span>{mayName ? '품목명으로 넣을 수 있는 칸' : '표에서 넣지 않은 칸 (누르면 비고에 넣습니다)'}</span>
        {columns.map((column) => {
          const own = texts.filter((text) => text.column === column);
          // Repeated texts are listed once in the tooltip. A column without a heading is labelled
          // by the first of them and their number.
          const said = [...new Set(own.map(({ text }) => text))];
          return (
            <SmallButton key={column} title={said.join(', ')} onClick={() => take(column)}>
              {column || withOthers(said[0]!, said.length)}
            </SmallButton>
          );
        })}
        <SmallButton variant="ghost" onClick={() => onChange(rows.map(withoutTextsBeside))}>
          닫기
        </SmallButton>
      </header>
    </Notice>
  );
}

/** Rows whose one sum may be the price of a piece or of all. */
const OtherReadings = <R extends Row>({ rows, onChange }: ReadingsProps<R>) => (
  <RowChoices
    rows={rows.filter(otherReadingOf)}
    title="금액을 두 가지로 읽을 수 있는 줄"
    labels={{ all: '모두 바꾸기', one: (row) => `${sumOfRow(otherReadingOf(row)!)}으로 바꾸기` }}
    onChoose={(chosen) => onChange(rows.map((row) => (chosen.includes(row) && otherReadingOf(row)) || row))}
    onClose={() => {
      // The rows are confirmed first and then handed on in a new array, as the same array wouldn't
      // count as a change.
      confirmReading(rows);
      onChange([...rows]);
    }}
  />
);

/** What the user may choose of rows that were read from a table. */
export const ReadingChoices = <R extends Row>(props: ReadingsProps<R>) => (
  <>
    <OtherReadings {...props} />
    <TextsBeside {...props} />
  </>
);

export function LeftOutRows({ editor }: { editor: QuoteEditor }) {
  const rows = useObservable(editor, (quote) => quote.leftOut);
  function add(added: readonly QuoteItem[]) {
    // Read when the button is pressed, so that rows typed since the last drawing aren't lost.
    const { items, vatMode } = editor.get();
    // The VAT mode may be another one since they were pasted.
    const priced = added.map((row) => inEachReading(row, (item) => pricedInMode(item, vatMode)));
    // Blank rows give way to the added ones: two filled rows, a blank one and one added line make
    // three rows. Both lists change in one patch, so no line is ever in both or in neither. The
    // left-out rows are compared with the lines as they were chosen, because the priced ones may
    // be new objects.
    editor.patch({
      items: [...items.filter(isFilledItem), ...priced],
      leftOut: rows.filter((row) => !added.includes(row)),
    });
  }
  const items = useObservable(editor, (quote) => quote.items);
  return (
    <>
      <ReadingChoices rows={items} onChange={(changed) => editor.patch({ items: changed })} />
      <LeftOutList rows={rows} from="표에서" onAdd={add} onClose={() => editor.patch({ leftOut: [] })} />
    </>
  );
}
