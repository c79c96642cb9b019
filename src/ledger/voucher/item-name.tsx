import { slot } from '../../core/slot';
import { ComboBox, type ComboList, TextInput, type TextInputProps } from '../../ui';

/** A row of the item table, or the search field of the item popup. */
export type ItemFieldContext = 'erp_voucher' | 'erp_item';

/**
 * Past items for an item field. A pick writes through `recalcErpVoucherRow` or `recalcErpItemPopup`; the party
 * and the VAT mode are in `voucherDraft`.
 */
export const itemSuggestions =
  // biome-ignore lint/suspicious/noExplicitAny: only the list's owner knows the type of its items
  slot<(context: ItemFieldContext, rowIndex: number) => ComboList<any>>('erpItemSuggestions');

interface Props extends Omit<TextInputProps, 'type' | 'list'> {
  context: ItemFieldContext;
  rowIndex?: number;
}

export function ItemNameInput({ context, rowIndex = 0, ...field }: Props) {
  const list = itemSuggestions(context, rowIndex);
  return list ? <ComboBox {...field} {...list} /> : <TextInput {...field} />;
}
