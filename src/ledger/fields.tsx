/** The two fields with a list that the ledger's forms share. */
import type { ComponentProps } from 'preact';
import { matchesKoreanChosungSearch } from '../core/hangul';
import { ComboBox, ComboRow } from '../ui';
import { partySuggestions } from './party/directory';
import { SUGGESTED_BOOKS } from './rules/books';

type FieldProps = Pick<ComponentProps<typeof ComboBox>, 'value' | 'placeholder' | 'comboRef'> & {
  onChange: (value: string) => void;
};

/**
 * Until the user types, the whole list is offered, so a value already in the field doesn't hide
 * the other parties. Typed text is matched against name and label together.
 */
const findParties = (text: string, isTyping: boolean) =>
  partySuggestions().filter(
    ({ value, label }) => !isTyping || matchesKoreanChosungSearch(`${value} ${label}`, text),
  );

/**
 * A pick hands on the party's value alone; the label is only shown beside it and searched.
 */
export const PartyInput = (props: FieldProps) => (
  <ComboBox
    {...props}
    chevron
    listId="erp-party-datalist"
    items={findParties}
    renderItem={({ value, label }) => <ComboRow title={value} aside={label} />}
    isSelected={({ value }) => value === props.value}
    onPick={({ value }) => props.onChange(value)}
  />
);

/**
 * Unlike the parties, which are looked up at each call, these choices come from a fixed list.
 */
const findBooks = (text: string, isTyping: boolean) =>
  SUGGESTED_BOOKS.filter((book) => !isTyping || matchesKoreanChosungSearch(book, text));

export const BookInput = (props: FieldProps) => (
  <ComboBox
    {...props}
    chevron
    listId="erp-ledger-book-datalist"
    items={findBooks}
    renderItem={(book) => book}
    isSelected={(book) => book === props.value}
    onPick={props.onChange}
  />
);
