/** Learned prices are without VAT, whatever their document's are. */
import { splitVat } from '../../core/values/money';
import type { LearnedQuoteItem } from '../database/types';

/**
 * Adds the amounts as recorded, not quantity times unit price; an empty list gives 0.
 */
export const sumOfAmounts = (items: readonly LearnedQuoteItem[]) =>
  items.reduce((sum, { amount }) => sum + amount, 0);

/**
 * Returns copies. Unit price and amount are split separately, and the amount isn't worked out
 * again from the quantity.
 */
export const withoutVat = (items: readonly LearnedQuoteItem[]): LearnedQuoteItem[] =>
  items.map((item) => ({
    ...item,
    unit_price: splitVat(item.unit_price).supply,
    amount: splitVat(item.amount).supply,
  }));
