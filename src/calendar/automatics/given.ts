/** What the user has typed and chosen in the event form. From this alone follows what the form fills in by itself. */

import { getQuoteVatBreakdown, priceDocument } from '../../books/documents/totals';
import { rawQuoteTotal } from '../../books/quotes/event-quote';
import { getLedgerData, hasOwnMoneyForm, ledgerSideOf } from '../../books/rules/classify';
import { withoutCopyMark } from '../../books/rules/ledger/details';
import { parseScheduleSmartTitle, type SmartTitleParse } from '../../books/titles/smart-title';
import type { CalendarEvent, VatMode } from '../../core/types';
import { holds } from '../../core/user/desk';
import { findAmounts } from '../../korean/money/amounts';
import type { PastPriceMatch } from '../../smartinput/history/past-price';
import { observable } from '../../ui';
import { eventDraft } from '../event-modal/draft';
import type { EventForm } from '../event-modal/form';
import { openings } from '../event-modal/open';

/** The origin of a field that the form has filled in by itself. */
export const FILLED = 'filled-in';
/** Taken from an offer, and there until the title names another client or price. */
export const PICKED = 'picked-item';
/** Whom the title named when the user said what its money is. */
export const WITH_MONEY = 'with-money';

/** What stood there when a field was typed or chosen. Only what the title has come to say since is newer. */
export interface Beside {
  price: number;
  vatHint: VatMode | '';
  /** What the rows, or else the memo, came to. */
  quote: number;
  vatMode: VatMode;
}

/** A changed figure in the title is a new question. */
export const figuresOf = (title: string) =>
  findAmounts(title)
    .map(({ value }) => value)
    .join();

const NOTED = ['amount', 'quoteItems', 'vatMode'] as const;

interface Choices {
  beside: Partial<Record<(typeof NOTED)[number], Beside>>;
  /** In which VAT mode the last sum was typed. */
  typedIn?: VatMode;
  /** What had come in, or else was the price, when a proof of payment was chosen. Nobody pays for what is added later. */
  proven?: { sum: number; vatMode: VatMode } | undefined;
  /** The title and the amount beside which the user has said that the title's other money isn't this job's. */
  leftOut?: Pick<EventForm, 'title' | 'amount'>;
  /** The past price that was taken over, and what for. */
  taken?: { past: PastPriceMatch; title: string; client: string };
  /** The past item that was picked for the title, and whose it was the last time. */
  picked?: { name: string; client: string };
}

/** What the fields don't show of what the user did. */
export const choices = observable<Choices>({ beside: {} });
openings.on(() => choices.set({ beside: {} }));
holds([choices.keep]);

/** What stood there when the user said that the title's money isn't this job's, now or before it was stored. */
export const leftOutOf = (title: string, opened: EventForm, { leftOut } = choices.get()) =>
  [leftOut, opened.isMoneyElsewhere ? opened : undefined].find(
    (before) => before && figuresOf(before.title) === figuresOf(title),
  );

export interface Given extends Choices {
  /** Without what was filled in. */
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

type TitleReader = (title: string, client?: string) => SmartTitleParse;

const readTitleText: TitleReader = (title, client) => parseScheduleSmartTitle(workIn(title), client);

export function readOnce(): TitleReader {
  const read = new Map<string, SmartTitleParse>();
  return (title, client = '') => {
    const key = `${client}\n${title}`;
    const parse = read.get(key) ?? readTitleText(title, client);
    read.set(key, parse);
    return parse;
  };
}

/** "3만워" is 3만원 on its way: the form must not empty itself between two keys. The mark of a copy is no work. */
export const workIn = (title: string) => withoutCopyMark(title).replace(/(?<=[\d백천만억])[ㅇ우워]$/, '원');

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

export function besideOf(
  { title, client, quoteItems, quoteMemo, vatMode }: EventForm,
  read = readTitleText,
): Beside {
  const parse = read(title, client);
  const { rawSupplySum: price, vatHint } = parse.hasPrice ? parse : { rawSupplySum: 0, vatHint: '' as const };
  return { price, vatHint, quote: rawQuoteTotal(quoteItems, quoteMemo, vatMode), vatMode };
}

export function noteTyped(keys: readonly (keyof EventForm)[]): void {
  const form = eventDraft.get();
  const isTyped = (key: keyof EventForm) =>
    keys.includes(key) || (key === 'vatMode' && keys.includes('userManualVat'));
  const typed = NOTED.filter(isTyped);
  const beside = typed[0] && besideOf(form);
  if (beside)
    choices.patch({
      beside: { ...choices.get().beside, ...Object.fromEntries(typed.map((key) => [key, beside])) },
    });
  const { amount, paidAmount, vatMode } = form;
  if (isTyped('taxInvoiceStatus')) choices.patch({ proven: { sum: paidAmount || amount, vatMode } });
  else if (isTyped('amount')) choices.patch({ proven: undefined });
  if ((['amount', 'quoteItems', 'paidAmount'] as const).some(isTyped)) choices.patch({ typedIn: vatMode });
}
