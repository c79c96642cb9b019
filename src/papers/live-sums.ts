/** The sums of a paper whose figures are edited in place: they follow its rows. */

import { type PricedDocument, withLineSum } from '../books/documents/totals';
import { textsOfAmounts } from '../books/quotes/document';
import { sumOf } from '../books/rules/amounts';
import { amountOrDash, formatWon, wholeWon } from '../core/values/money';
import { readMoneyField } from '../korean/money/money';
import { askWhichWay, type Observable } from '../ui';

// The user may have deleted any of these elements while editing.
export function writeTexts(page: Document, texts: Record<string, string>) {
  for (const [id, text] of Object.entries(texts)) page.getElementById(id)?.replaceChildren(text);
}

const cellOf = (row: Element, column: string) => row.querySelector(`.${column}`);
/** Words such as "별도" are no amount. */
const moneyIn = (cell: Element | null) => readMoneyField(cell?.textContent ?? '') ?? 0;
/** The number of "7 식"; a row that was typed into an empty one may have none. */
const countIn = (cell: Element | null) =>
  Number(/\d[\d,]*(?:\.\d+)?/.exec(cell?.textContent ?? '')?.[0].replaceAll(',', '') ?? 1);

/** Quantity, price and amount of a row agree again; the cell that is being edited stays as it is typed. */
function completeRow(row: Element, edited: Element): void {
  const [qty, price, amount] = ['qty', 'price', 'amount'].map((column) => cellOf(row, column));
  const count = countIn(qty!);
  if (edited !== amount) amount?.replaceChildren(amountOrDash(wholeWon(count * moneyIn(price!))));
  else if (count) price?.replaceChildren(amountOrDash(wholeWon(moneyIn(amount) / count)));
}

/** `onLeave` hears of the new total once the user has left the figures. */
export function followFigures(
  page: Document,
  built: PricedDocument,
  priced: Observable<PricedDocument>,
  onLeave: (total: number) => void,
): void {
  const table = page.querySelector('.items');
  let told = priced.get().grandTotal;
  table?.addEventListener('input', ({ target }) => {
    const cell = (target as Element).closest('.qty, .price, .amount');
    const row = cell?.closest('.line');
    if (!row) return;
    completeRow(row, cell!);
    const sum = sumOf([...table.querySelectorAll('.line .amount')], moneyIn);
    priced.set(withLineSum(built, sum, priced.get().vatMode));
    writeTexts(page, textsOfAmounts(priced.get()));
  });
  table?.addEventListener('focusout', () => {
    const { grandTotal } = priced.get();
    if (grandTotal !== told) onLeave(grandTotal);
    told = grandTotal;
  });
}

/** The sums can be edited as well. Where they no longer come from the rows, the user is asked before the paper goes out. */
export async function haveSumsAgreed(page: Document, priced: PricedDocument): Promise<boolean> {
  const texts = textsOfAmounts(priced);
  const isOther = ([id, text]: [string, string]) => {
    const figure = page.getElementById(id);
    return id.endsWith('-val') && !!figure && moneyIn(figure) !== (readMoneyField(text) ?? 0);
  };
  if (!Object.entries(texts).some(isOther)) return true;
  const answer = await askWhichWay({
    title: '합계가 품목과 맞지 않습니다',
    text: `품목 금액으로 계산한 합계는 ${formatWon(priced.grandTotal)}입니다.`,
    choices: { send: '이대로 내보내기', mend: '합계 맞추기' },
  });
  if (answer === 'mend') writeTexts(page, texts);
  return answer !== undefined;
}
