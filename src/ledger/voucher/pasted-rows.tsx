/** The rows of a copied table in the voucher. */
import { rowFromItem } from '../../books/documents/item-rows';
import { pastedInQuote, readPastedItems, saysLeftOut } from '../../books/quotes/pasted-rows';
import { isScattered, SAYS_SCATTERED } from '../../books/quotes/scattered-cells';
import { observable } from '../../core/observable';
import { showToast } from '../../core/toast';
import type { QuoteItem } from '../../core/types';
import { LeftOutList } from '../../smartinput/lists/left-out-rows';
import { pastedText, useObservable } from '../../ui';
import { setErpVoucherRows, voucherDraft } from './draft';

const leftOut = observable<readonly QuoteItem[]>([]);
voucherDraft.on(({ origin, keys }) => {
  if (origin === 'initial' && keys.includes('direction')) leftOut.set([]);
});

function add(rows: readonly QuoteItem[]): void {
  const { items, vatMode } = voucherDraft.get();
  const filled = items.filter(({ name, total }) => name.trim() || total);
  setErpVoucherRows([...filled, ...rows.map((row) => rowFromItem(row, vatMode))]);
}

export function pasteRows(event: ClipboardEvent): void {
  const text = pastedText(event);
  const items = /[\t\n]/.test(text) ? readPastedItems(text) : [];
  const isLost = !items.length && isScattered(text);
  if (items.length || isLost) event.preventDefault();
  if (isLost) showToast(SAYS_SCATTERED, 'warn');
  if (!items.length) return;
  const pasted = pastedInQuote(items, text, voucherDraft.get().vatMode);
  add(pasted.rows);
  leftOut.set([...leftOut.get(), ...pasted.leftOut]);
  showToast(`📊 복사한 표의 품목 ${items.length}건이 전표에 추가되었습니다!`, 'success');
  if (pasted.doubt) showToast(pasted.doubt, 'warn');
  if (pasted.leftOut.length) showToast(saysLeftOut(pasted.leftOut), 'warn');
}

export const RowsLeftOut = () => {
  const rows = useObservable(leftOut);
  function take(added: readonly QuoteItem[]) {
    add(added);
    leftOut.set(rows.filter((row) => !added.includes(row)));
  }
  return <LeftOutList rows={rows} from="표에서" onAdd={take} onClose={() => leftOut.set([])} />;
};
