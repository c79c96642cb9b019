/** The rows of a copied table in the voucher. */
import { rowFromItem } from '../../books/documents/item-rows';
import { inEachReading } from '../../books/documents/row-readings';
import { pricedInMode } from '../../books/documents/supply-price';
import { saysUnread } from '../../books/quotes/talk';
import { observable } from '../../core/observable';
import { showToast } from '../../core/toast';
import type { QuoteItem } from '../../core/types';
import { LeftOutList, ReadingChoices } from '../../smartinput/lists/left-out-rows';
import { takePastedTable } from '../../smartinput/lists/pasted-table';
import { pastedText, useObservable } from '../../ui';
import { setErpVoucherRows, voucherDraft } from './draft';

const leftOut = observable<readonly QuoteItem[]>([]);
voucherDraft.on(({ origin, keys }) => {
  // Only a change of origin 'initial' that includes the direction clears the leftovers; other
  // changes to the form keep them.
  if (origin === 'initial' && keys.includes('direction')) leftOut.set([]);
});

function add(rows: readonly QuoteItem[]): void {
  const { items, vatMode } = voucherDraft.get();
  // Rows with neither name nor total are dropped, so the new rows follow the filled ones without
  // gaps.
  const filled = items.filter(({ name, total }) => name.trim() || total);
  const added = rows.map((row) =>
    inEachReading(row, (item) => rowFromItem(pricedInMode(item, vatMode), vatMode)),
  );
  setErpVoucherRows([...filled, ...added]);
}

export function pasteRows(event: ClipboardEvent): void {
  const text = pastedText(event);
  // Text without a tab or line break is a single value and is left to the field it is pasted into.
  if (!/[\t\n]/.test(text)) return;
  const { vatMode, direction } = voucherDraft.get();
  const take: Parameters<typeof takePastedTable>[2] = (pasted) => {
    add(pasted.rows);
    // Appended, so a second paste does not wipe rows still waiting from the first.
    leftOut.set([...leftOut.get(), ...pasted.leftOut]);
    showToast(`📊 복사한 표의 품목 ${pasted.rows.length}건이 전표에 추가되었습니다!`, 'success');
  };
  const count = takePastedTable(text, vatMode, take, direction === 'purchase');
  const unread = count ? '' : saysUnread(text);
  // The browser's own paste is stopped only when rows were taken or there is a message to show;
  // otherwise the text lands in the field.
  if (count || unread) event.preventDefault();
  if (unread) showToast(unread, 'warn');
}

export const RowsLeftOut = () => {
  const rows = useObservable(leftOut);
  function take(added: readonly QuoteItem[]) {
    add(added);
    // Compared by identity: onAdd must hand back the same objects, or the rows stay in the list.
    leftOut.set(rows.filter((row) => !added.includes(row)));
  }
  const items = useObservable(voucherDraft, (form) => form.items);
  return (
    <>
      <ReadingChoices rows={items} onChange={setErpVoucherRows} />
      <LeftOutList rows={rows} from="표에서" onAdd={take} onClose={() => leftOut.set([])} />
    </>
  );
};
