/** What the user has typed and chosen in the event form. From this alone follows what the form fills in by itself. */

import { getQuoteVatBreakdown, priceDocument } from '../../books/documents/totals';
import { rawQuoteTotal } from '../../books/quotes/event-quote';
import { getLedgerData, hasOwnMoneyForm, ledgerSideOf } from '../../books/rules/classify';
import { withoutCopyMark } from '../../books/rules/ledger/details';
import {
  parseScheduleSmartTitle,
  type SmartTitleParse,
  titleWithSpaces,
} from '../../books/titles/smart-title';
import type { CalendarEvent, VatMode } from '../../core/types';
import { holds } from '../../core/user/desk';
import { findAmounts } from '../../korean/money/amounts';
import { isTooLong } from '../../korean/read-once';
import { asTyped } from '../../korean/spacing';
import type { PastPriceMatch } from '../../smartinput/history/past-price';
import { observable } from '../../ui';
import { eventDraft, PAID_IN_FULL } from '../event-modal/draft';
import type { EventForm } from '../event-modal/form';
import { openings } from '../event-modal/open';

/** The origin of a field that the form has filled in by itself. */
export const FILLED = 'filled-in';
/** Taken from an offer, and there until the title names another client or price. */
export const PICKED = 'picked-item';

/** A changed figure in the title is a new question. */
export const figuresOf = (title: string) =>
  findAmounts(title)
    .map(({ value }) => value)
    .join();

interface Choices {
  /** The form as it was when a field was last typed or chosen. Only what the title has come to say since is newer. */
  at: Partial<Record<keyof EventForm, EventForm | undefined>>;
  /** The past price that was taken over, and what for. */
  taken?: { past: PastPriceMatch; title: string; client: string };
  /** The past item that was picked for the title, and whose it was the last time. */
  picked?: { name: string; client: string };
}

/** What the fields don't show of what the user did. */
export const choices = observable<Choices>({ at: {} });
openings.on(() => choices.set({ at: {} }));
holds([choices.keep]);

/** What stood there when the user said that the title's money isn't this job's, now or before it was stored. */
export const leftOutOf = (title: string, opened: EventForm, { at } = choices.get()) =>
  [at.isMoneyElsewhere, opened.isMoneyElsewhere ? opened : undefined].find(
    (before) => before && figuresOf(before.title) === figuresOf(title),
  );

export interface Given extends Choices {
  /** Without what was filled in, and with its title as `withWork` has it, like the next. */
  form: EventForm;
  opened: EventForm;
  /** The stored event, or the one that is copied. */
  source: CalendarEvent | undefined;
  /** In which VAT mode the rows stand. */
  rowsIn: VatMode;
  originOf(key: keyof EventForm): string;
  /** Reads each title once. */
  read: TitleReader;
}

/** What was received was typed, or filled in by "paid". */
export const isReceivedSet = ({ originOf }: Given) => ['user', PAID_IN_FULL].includes(originOf('paidAmount'));

type TitleReader = (title: string, client?: string) => SmartTitleParse;

const withTypedItems = (parse: SmartTitleParse, typed: string): SmartTitleParse =>
  parse.hasPrice
    ? { ...parse, items: parse.items.map((item) => ({ ...item, name: asTyped(item.name, typed) })) }
    : parse;

/** Its items are called as in `typed`, where no spaces were put in. */
export function readOnce(typed: string): TitleReader {
  const read = new Map<string, SmartTitleParse>();
  return (title, client = '') => {
    const key = `${client}\n${title}`;
    const parse = read.get(key) ?? withTypedItems(parseScheduleSmartTitle(title, client), typed);
    read.set(key, parse);
    return parse;
  };
}

/**
 * "3만워" is 3만원 on its way: the form must not empty itself between two keys. The mark of a copy is no work. A new title is read with
 * the spaces that were left out, and none that is too long.
 */
export function withWork(form: EventForm): EventForm {
  if (isTooLong(form.title)) return { ...form, title: '' };
  const title = withoutCopyMark(form.title).replace(/(?<=[\d백천만억])[ㅇ우워]$/, '원');
  return { ...form, title: form.id ? title : titleWithSpaces(title) };
}

/** A job whose money is typed in this form, unlike that of a purchase, a voucher or a paper. */
export const isJob = (source: CalendarEvent | undefined): source is CalendarEvent =>
  source !== undefined &&
  ledgerSideOf(source) !== 'purchase' &&
  !hasOwnMoneyForm(source) &&
  !getLedgerData(source).sourceRecord;

export const withVat = (sum: number, { vatMode }: Pick<EventForm, 'vatMode'>) =>
  getQuoteVatBreakdown(sum, vatMode).grandTotal;

/** What the rows, or else the memo, come to. */
export const quotedTotal = ({ quoteItems: items, quoteMemo, vatMode }: EventForm) =>
  priceDocument({ items, total: rawQuoteTotal(items, quoteMemo, vatMode), vatMode }).grandTotal;

/** "간판" at its past price is still that job when the title goes on: "간판 오전 방문". */
export function takenFor({ title, client }: EventForm, { taken }: Choices): PastPriceMatch | undefined {
  return taken && title.startsWith(taken.title) && client === taken.client ? taken.past : undefined;
}

/** The price that the form's title names. */
export function pricedIn(form: EventForm, { read }: Pick<Given, 'read'>) {
  const parse = read(withWork(form).title, form.client);
  return parse.hasPrice ? { price: parse.rawSupplySum, vatHint: parse.vatHint } : { price: 0, vatHint: '' };
}

export function noteTyped(keys: readonly (keyof EventForm)[]): void {
  const form = eventDraft.get();
  const typed = keys.includes('userManualVat') ? [...keys, 'vatMode'] : keys;
  // A price that is typed later isn't what a proof of payment was chosen for.
  const before = { ...choices.get().at, ...(keys.includes('amount') && { taxInvoiceStatus: undefined }) };
  choices.patch({ at: { ...before, ...Object.fromEntries(typed.map((key) => [key, form])) } });
}
