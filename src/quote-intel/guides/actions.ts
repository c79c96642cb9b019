/** What the guides put into the quote that is being written. */
import { askAiSecretary } from '../../ai-secretary/screen/window';
import { priceInQuote, supplyInQuote } from '../../books/documents/supply-price';
import { newQuoteItem, withItemField } from '../../books/quotes/rows';
import { command } from '../../core/command';
import { showToast } from '../../core/toast';
import type { QuoteItem } from '../../core/types';
import { requireFinance } from '../../core/user/rights';
import { pickedToast } from '../../core/values/picked-toast';
import { quoteEditors } from '../../quotes/editors';
import type { ItemEditor } from '../../smartinput/lists/quote-editor';
import { getCleanHistoricalQuotes } from '../memory/quotes';

const isNamed = ({ name }: QuoteItem) => Boolean(name?.trim());

/**
 * The row is looked up only after the rights check, from the editor's rows as they are then. An
 * index that no longer has a row changes nothing.
 */
export const applyQhiSuggestedPrice = command(
  'applyQhiSuggestedPrice',
  (mode: ItemEditor, index: number, price: number): void => {
    if (!requireFinance('견적 단가 입력', () => applyQhiSuggestedPrice(mode, index, price))) return;
    const { items, vatMode } = quoteEditors[mode].get();
    const row = items[index];
    if (!row) return;
    const priced = withItemField(row, 'unitPrice', price);
    const supplyPrice = supplyInQuote(price, vatMode);
    // `with` returns a new array and leaves the editor's own untouched. supplyPrice follows the
    // spread, so it overrides whatever supply price the row had before.
    quoteEditors[mode].patch({ items: items.with(index, { ...priced, supplyPrice }) });
  },
);

const sayAdded = pickedToast(showToast, (count) => `✅ 항목 ${count}건이 견적서에 추가되었습니다!`);

/**
 * The repeat passed to requireFinance carries isRecorded along; without it a recorded price would
 * come back as a plain one.
 */
export const addQhiMissingCostRow = command(
  'addQhiMissingCostRow',
  (mode: ItemEditor, name: string, price: number, isRecorded: boolean = false): void => {
    const again = () => addQhiMissingCostRow(mode, name, price, isRecorded);
    if (!requireFinance('견적 품목 추가', again)) return;
    const { items, vatMode } = quoteEditors[mode].get();
    // A price that is no number becomes 0, so the row is still added and can be priced by hand.
    const row = newQuoteItem(name, 1, Number(price) || 0, '부대비용 자동추가');
    // Spreading `false` adds nothing, so only a recorded price sets supplyPrice here; any other
    // row keeps what newQuoteItem gave it.
    const recorded = isRecorded && { supplyPrice: supplyInQuote(price, vatMode) };
    quoteEditors[mode].patch({ items: [...items, { ...row, ...recorded }] });
    sayAdded(`✅ [${name}] 항목이 견적서에 추가되었습니다!`);
  },
);

/** `idx`: the past quote's place among the published ones. */
export const loadHistoricalQuoteItemsIntoEditor = command(
  'loadHistoricalQuoteItemsIntoEditor',
  (mode: ItemEditor, idx: number): void => {
    if (!requireFinance('과거 견적 불러오기', () => loadHistoricalQuoteItemsIntoEditor(mode, idx))) return;
    // The index is resolved when the command runs, so it must come from the same published list
    // that is current now. A missing quote, or one without items, leaves the editor as it is.
    const quote = getCleanHistoricalQuotes()[idx];
    if (!quote?.items.length) return;
    const { items, vatMode } = quoteEditors[mode].get();
    // The learned unit price is taken as the supply price: it is kept unchanged beside the price
    // converted to the editor's VAT mode. Specs are cut to 30 characters.
    const rows = quote.items.map(({ name, specs, qty, unit_price: supplyPrice }) => ({
      ...newQuoteItem(name, qty, priceInQuote(supplyPrice, vatMode), '', specs.slice(0, 30)),
      supplyPrice,
    }));
    // While no row has a name, the past items replace the blank rows. One named row is enough for
    // all existing rows, blank ones included, to stay in front.
    quoteEditors[mode].patch({ items: items.some(isNamed) ? [...items, ...rows] : rows });
    showToast(`📥 [${quote.client}] 과거 견적 ${rows.length}개 품목을 불러왔습니다!`, 'success');
  },
);

export const askAiAboutCurrentDraftQuote = command('askAiAboutCurrentDraftQuote', () =>
  askAiSecretary('지금 작성 중인 견적 단가 적정한지 과거 평균이랑 비교해서 검수해줘'),
);
