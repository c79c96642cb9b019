/** The item rows of the event modal and of the studio. */
import './item-rows.css';
import type { VNode } from 'preact';
import { useRef } from 'preact/hooks';
import { DEFAULT_SPEC, lacksPrice, lineAmount, toLine } from '../../books/documents/totals';
import { type ItemField, isFilledItem, newQuoteItem } from '../../books/quotes/rows';
import { specCountedIn } from '../../books/quotes/spec-unit';
import type { QuoteItem, VatMode } from '../../core/types';
import { formatWon } from '../../core/values/money';
import { Region } from '../../shell/contributions';
import {
  Button,
  confirmAction,
  goToField,
  goToNextCell,
  MoneyInput,
  NumberInput,
  TextInput,
  useLatest,
} from '../../ui';
import type { ItemChoice } from './item-forms';
import { ItemInput } from './item-list';
import { LeftOutRows } from './left-out-rows';
import type { ItemEditor, QuoteEditor } from './quote-editor';

const EDITORS = {
  evt: {
    listId: 'evt-quote-items-list',
    rowClass: 'quote-item-row',
    prefix: 'q',
    namePlaceholder: '품목명 입력 (초성 예: ㅊㄴ, ㅅㅋㅇ)',
    remove: { label: '🗑️ 삭제', title: '이 품목 줄 삭제' },
  },
  qsm: {
    listId: 'qsm-items-list',
    rowClass: 'qsm-item-row',
    prefix: 'qsm',
    namePlaceholder: '품목명 입력 (초성 예: ㅊㄴ, ㅎㅅㅁ, ㅅㅋㅇ)',
    remove: { label: '✕ 삭제', title: '이 줄 삭제' },
  },
};

interface Callbacks {
  /** Store it with `withItemField`. */
  onChange(index: number, field: ItemField, value: string | number): void;
  onRemove(index: number): void;
  onPick(index: number, choice: ItemChoice): void;
}

interface RowProps {
  editor: QuoteEditor;
  item: QuoteItem;
  index: number;
  vatMode: VatMode;
  callbacks: { current: Callbacks };
}

function ItemRow({ editor, item, index, vatMode, callbacks }: RowProps) {
  const { rowClass, prefix, namePlaceholder, remove } = EDITORS[editor.key];
  const shownSpec = item.spec ?? DEFAULT_SPEC;
  const change = (field: ItemField, value: string | number) =>
    callbacks.current.onChange(index, field, value);
  return (
    <div class={`item-wrap ${editor.key}-item-wrap`} data-qhi-idx={index}>
      <div class={`item-row ${rowClass}`}>
        <ItemInput
          mode={editor.key}
          class={`item-name ${prefix}-inp-name`}
          placeholder={namePlaceholder}
          aria-label="품목명"
          value={item.name}
          onChange={(name) => change('name', name)}
          onPick={(choice) => callbacks.current.onPick(index, choice)}
        />
        <TextInput
          class={`item-spec ${prefix}-inp-spec`}
          placeholder="규격/사양"
          title="규격 / 사양 (예: 1식, 월납)"
          aria-label="규격 / 사양"
          value={shownSpec}
          onChange={(spec) => change('spec', spec)}
        />
        <NumberInput
          class={`item-qty ${prefix}-inp-qty`}
          placeholder="수량"
          aria-label="수량"
          keepEmpty
          value={item.qty ?? 1}
          onChange={(qty) => change('qty', qty)}
          onBlur={({ currentTarget }) => {
            const spec = specCountedIn(currentTarget.value, shownSpec);
            if (spec !== shownSpec) change('spec', spec);
          }}
        />
        <MoneyInput
          class={`item-price ${prefix}-inp-price`}
          placeholder="단가(원)"
          aria-label="단가(원)"
          allowNegative
          keepEmpty
          value={item.unitPrice}
          onChange={(price) => change('unitPrice', price)}
        />
        <span class={`item-subtotal ${prefix}-row-subtotal`}>{formatWon(lineAmount(item, vatMode))}</span>
        <TextInput
          class={`item-note ${prefix}-inp-note`}
          placeholder="비고"
          aria-label="비고"
          value={item.note}
          onChange={(note) => change('note', note)}
        />
        <Button
          class="item-remove"
          variant="ghost"
          size="sm"
          title={remove.title}
          onClick={() => callbacks.current.onRemove(index)}
        >
          {remove.label}
        </Button>
      </div>
      <Region name="quote-item" editor={editor} index={index} item={item} />
    </div>
  );
}

/** From the last row's price there always is a row to go to. */
function goOn(event: KeyboardEvent, editor: QuoteEditor): void {
  if (!goToNextCell(event, '.item-wrap', '.item-price, .item-note')) return;
  const { items } = editor.get();
  if (!isFilledItem(items.at(-1)!)) return;
  editor.patch({ items: [...items, newQuoteItem()] });
  focusItemRow(editor.key, items.length, false);
}

interface ItemRowsProps extends Callbacks {
  editor: QuoteEditor;
  /** A row is redrawn only when its record is another one, so never change a record in place. */
  items: readonly QuoteItem[];
  vatMode: VatMode;
  /** Shown in place of an empty list. */
  empty?: string;
}

export function ItemRows({ editor, items, vatMode, empty, ...rest }: ItemRowsProps) {
  const callbacks = useLatest(rest);
  // Preact skips an element that it has drawn before, so a keystroke costs one row.
  const drawn = useRef<VNode<RowProps>[]>([]);
  drawn.current = items.map((item, index) => {
    const row = drawn.current[index];
    if (row?.props.item === item && row.props.vatMode === vatMode) return row;
    return <ItemRow key={index} {...{ editor, item, index, vatMode, callbacks }} />;
  });
  return (
    <div class="item-rows">
      {items.length > 0 && (
        <div class="item-row item-heads" aria-hidden="true">
          <span class="item-name">품목명 (내역)</span>
          <span class="item-spec">규격 / 사양</span>
          <span class="item-qty">수량</span>
          <span class="item-price">단가(원)</span>
          <span class="item-subtotal">{vatMode === 'inclusive' ? '소계' : '공급가 소계'}</span>
          <span class="item-note">비고</span>
        </div>
      )}
      <div id={EDITORS[editor.key].listId} onKeyDown={(event) => goOn(event, editor)}>
        {items.length ? drawn.current : <p class="hint item-hint">{empty}</p>}
      </div>
      <LeftOutRows editor={editor} />
      <Region name="quote-items" editor={editor} />
    </div>
  );
}

/** Puts the cursor into a row that was just added or filled, once it is drawn: at its price if it has a name. */
export function focusItemRow(editor: ItemEditor, index: number, hasName: boolean): void {
  setTimeout(() => {
    const row = document.getElementById(EDITORS[editor].listId)?.children[index] as HTMLElement | undefined;
    if (!row) return;
    // A list that nobody has asked for would cover the buttons below the row.
    row.dataset['opening'] = '';
    goToField(row.querySelector<HTMLElement>(hasName ? '.item-price' : '.item-name'));
    delete row.dataset['opening'];
  });
}

/** The next price is entered in the first row without one. */
export function focusUnpricedRow(editor: QuoteEditor): void {
  const { items, vatMode } = editor.get();
  const at = Math.max(
    0,
    items.findIndex((item) => lacksPrice(toLine(item, vatMode))),
  );
  focusItemRow(editor.key, at, Boolean(items[at]?.name));
}

/** A single row is deleted by its own button, which asks nothing either. */
export async function mayClearRows(rows: readonly QuoteItem[]): Promise<boolean> {
  const { length } = rows.filter(isFilledItem);
  const text = `입력한 품목 ${length}줄을 모두 지울까요?`;
  return length < 2 || confirmAction({ text, danger: true, confirmLabel: '모두 지우기' });
}
