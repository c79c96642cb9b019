/** The item rows of the event modal and of the studio. */
import './item-rows.css';
import type { VNode } from 'preact';
import { useRef } from 'preact/hooks';
import { DEFAULT_SPEC, lineAmount } from '../../books/documents/totals';
import { type ItemField, isFilledItem, newQuoteItem } from '../../books/quotes/rows';
import { specCountedIn } from '../../books/quotes/spec-unit';
import type { QuoteItem, VatMode } from '../../core/types';
import { formatWon } from '../../core/values/money';
import { Region } from '../../shell/contributions';
import { goToNextCell, MoneyInput, NumberInput, SmallButton, TextInput, useObservable } from '../../ui';
import { ItemInput } from './item-list';
import { LeftOutRows } from './left-out-rows';
import type { QuoteEditor } from './quote-editor';
import { focusItemRow, ROWS_OF, rowActions } from './row-actions';

/**
 * Looked up by the editor's key, as are the prefix and the list's id in ROWS_OF, so a new kind of
 * editor needs an entry in both.
 */
const TEXTS = {
  evt: {
    rowClass: 'quote-item-row',
    namePlaceholder: '품목명 입력 (초성 예: ㅊㄴ, ㅅㅋㅇ)',
    remove: { label: '🗑️ 삭제', title: '이 품목 줄 삭제' },
  },
  qsm: {
    rowClass: 'qsm-item-row',
    namePlaceholder: '품목명 입력 (초성 예: ㅊㄴ, ㅎㅅㅁ, ㅅㅋㅇ)',
    remove: { label: '✕ 삭제', title: '이 줄 삭제' },
  },
};

interface RowProps {
  editor: QuoteEditor;
  item: QuoteItem;
  index: number;
  vatMode: VatMode;
}

/**
 * One row of the quote. It holds no state: each field shows the record, and each change goes
 * through the row actions by the row's index. The index must therefore be the row's present place
 * in the list.
 */
function ItemRow({ editor, item, index, vatMode }: RowProps) {
  const { rowClass, namePlaceholder, remove } = TEXTS[editor.key];
  const { prefix } = ROWS_OF[editor.key];
  const actions = rowActions(editor);
  // Only a missing size shows the default one. An empty string stays empty, so that the user can
  // clear the field.
  const shownSpec = item.spec ?? DEFAULT_SPEC;
  const change = (field: ItemField, value: string | number) => actions.change(index, field, value);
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
          onPick={(choice) => actions.pick(index, choice)}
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
            // Waits until the field is left, since a quantity that is half typed would settle the
            // size too early. It reads the field's own text, and compares with the size as shown,
            // so leaving the field without an effect on the size writes nothing, not even the
            // default.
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
        <SmallButton
          class="item-remove"
          variant="ghost"
          title={remove.title}
          onClick={() => actions.remove(index)}
        >
          {remove.label}
        </SmallButton>
      </div>
      <Region name="quote-item" editor={editor} index={index} item={item} />
    </div>
  );
}

/** From the last row's price there always is a row to go to. */
function goOn(event: KeyboardEvent, editor: QuoteEditor): void {
  // Goes on only when the cell helper returns true; for other keys and moves nothing is added
  // here.
  if (!goToNextCell(event, '.item-wrap', '.item-price, .item-note')) return;
  const { items } = editor.get();
  // The key was pressed in a row's field, so the list has a last row. While that one is still
  // blank no other is added, or repeated presses would pile up blank rows.
  if (!isFilledItem(items.at(-1)!)) return;
  editor.patch({ items: [...items, newQuoteItem()] });
  // The old length is the new row's index: after 3 rows, the added one is at 3.
  focusItemRow(editor.key, items.length, false);
}

interface ItemRowsProps {
  editor: QuoteEditor;
  /** Shown in place of an empty list. */
  empty?: string;
}

/** A row is redrawn only when its record is another one, so never change a record in place. */
export function ItemRows({ editor, empty }: ItemRowsProps) {
  // Rows and VAT mode are observed apart from the rest of the quote, as nothing else in it is
  // drawn here.
  const items = useObservable(editor, (quote) => quote.items);
  const vatMode = useObservable(editor, (quote) => quote.vatMode);
  // Preact skips an element that it has drawn before, so a keystroke costs one row.
  const drawn = useRef<VNode<RowProps>[]>([]);
  // Takes the element of the last drawing where the record and the VAT mode are the same; the mode
  // counts because the subtotal depends on it. The comparison goes by place. When the second of
  // four rows is removed, the first is kept, and the two that moved up are drawn anew, which also
  // gives their handlers the new index.
  drawn.current = items.map((item, index) => {
    const row = drawn.current[index];
    if (row?.props.item === item && row.props.vatMode === vatMode) return row;
    // The key is the place and not the record, because each keystroke brings a new record. A key
    // that changed with it would replace the input and lose the focus while typing.
    return <ItemRow key={index} {...{ editor, item, index, vatMode }} />;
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
      <div id={ROWS_OF[editor.key].listId} onKeyDown={(event) => goOn(event, editor)}>
        {items.length ? drawn.current : <p class="hint item-hint">{empty}</p>}
      </div>
      <LeftOutRows editor={editor} />
      <Region name="quote-items" editor={editor} />
    </div>
  );
}
