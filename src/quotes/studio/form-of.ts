/** A stored job or saved quote as the studio's form. */

import { pricedByRows, withAddedRows } from '../../books/documents/added-rows';
import { DEFAULT_SPEC, priceDocument, quantityOf, sumOfItems } from '../../books/documents/totals';
import { PARTY_DETAILS } from '../../books/party/client-record';
import { titleForParty } from '../../books/party/rename';
import { resolveParty } from '../../books/party/vendors';
import { getQuoteSupplierConfig } from '../../books/profile';
import { eventDocumentSource } from '../../books/quotes/event-quote';
import { isFilledItem, newQuoteItem, toEditableItems } from '../../books/quotes/rows';
import { asThemeKey } from '../../books/quotes/themes';
import { titleWithoutTag } from '../../books/rules/ledger/details';
import { getEventLedgerNums } from '../../books/rules/ledger/event-figures';
import { canViewEvent, memoWithoutCosts } from '../../books/visibility';
import { getEventQuoteData } from '../../core/data/quote-data';
import { findRow } from '../../core/data/rows';
import { emitter } from '../../core/emitter';
import { observable } from '../../core/observable';
import { combineTexts } from '../../core/sync/merge/combine';
import { showToast } from '../../core/toast';
import type { CalendarEvent, QuoteItem, VatMode } from '../../core/types';
import { holds, together } from '../../core/user/desk';
import { today } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { confirmAction } from '../../ui';
import { recipientOf } from './client';
import {
  BLANK_FORM,
  DEFAULT_CATEGORY,
  formerAgreedTotal,
  isEmptyDocument,
  JOB_TITLE,
  propose,
  QUOTE_TITLE,
  readStudio,
  type StudioDocument,
  type StudioForm,
  type StudioPayment,
  studioDraft,
  TEXTS,
  titleOfItems,
} from './draft';

/** The job of the studio's saved quote, and what the studio said, when the job was last saved here. */
const lastBooked = observable<{ id: string; job: StudioForm; doc: StudioDocument } | undefined>(undefined);

/** The studio's job as it was when it was loaded or last saved here. */
export const jobAsLoaded = observable<CalendarEvent | undefined>(undefined);
const noteJob = () => jobAsLoaded.set(findRow('cal_events', studioDraft.get().eventId));

/** The studio holds another document now, and should be brought into view. */
export const studioLoaded = emitter();

export function showInStudio(form: StudioForm): void {
  lastBooked.set(undefined);
  studioDraft.reset(form);
  noteJob();
  studioLoaded.emit();
}

/** An event in the trash, or one that the user may not see, counts as missing. */
export function findLiveEvent(id: string | undefined): CalendarEvent | undefined {
  const event = id ? findRow('cal_events', id) : undefined;
  return canViewEvent(event) ? event : undefined;
}

export const editableRows = (items: readonly QuoteItem[], vatMode: VatMode): QuoteItem[] =>
  toEditableItems(items, vatMode).map((item) => ({
    ...item,
    name: String(item.name ?? ''),
    spec: String(item.spec ?? DEFAULT_SPEC),
    qty: quantityOf(item),
    unitPrice: Number(item.unitPrice) || 0,
    note: String(item.note ?? ''),
  }));

/** Rows that only name the work, and the amount that was billed for it. Saving them alone would bill nothing. */
function withBilledAmount(items: readonly QuoteItem[], billed: QuoteItem): QuoteItem[] {
  const [first] = items;
  const isOnly = first && items.length === 1 && quantityOf(first) === 1;
  return isOnly
    ? [{ ...billed, name: first.name || billed.name, spec: first.spec, note: first.note }]
    : [...items, billed];
}

/** The status select for that job. It can't show a partial payment, and reads "none" then. */
export function paymentFieldsOf(job: CalendarEvent | undefined) {
  const stored = getEventLedgerNums(job).status;
  const status: StudioPayment =
    stored === 'unpaid' || stored === 'billed' || stored === 'paid' ? stored : 'none';
  return { paymentStatus: status, loadedPaymentStatus: status };
}

export function formOf(event: CalendarEvent): StudioForm {
  const quote = getEventQuoteData(event);
  const source = eventDocumentSource(event);
  const { vatMode, booked } = source;
  const lineSum = sumOfItems(quote.items, vatMode);
  const priced = priceDocument(source);
  const rawSum = lineSum > 0 ? lineSum : priced.rawSum;
  // A lone discount on a billed amount: without a row for the rest, saving would bill nothing.
  const rows = lineSum < 0 ? priced.lines.map(({ amount, ...line }): QuoteItem => line) : quote.items;
  const lumpName = titleWithoutTag(event.title) || event.title || '시공/작업 내역';
  const isBilled = Number(event.amount) > 0;
  const onlyRow = isBilled ? newQuoteItem(lumpName, 1, rawSum) : newQuoteItem();
  const items = isBilled && !lineSum ? withBilledAmount(rows, onlyRow) : rows;
  return {
    ...BLANK_FORM,
    ...recipientOf(event),
    title: event.title,
    date: event.start_date || today(),
    category: event.category || DEFAULT_CATEGORY,
    // The job's own notes are the firm's: only what was typed as the document's memo is printed.
    memo: memoWithoutCosts(quote.memo),
    items: items.length ? editableRows(items, vatMode) : [onlyRow],
    vatMode,
    theme: asThemeKey(quote.theme || getQuoteSupplierConfig().defaultTheme),
    booked: booked && { rawSum, vatMode, totals: booked },
  };
}

/** Fields that only make sense together. */
const GROUPS: readonly (readonly (keyof StudioForm)[])[] = [
  ['items', 'vatMode', 'booked'],
  ['client', ...PARTY_DETAILS],
  ['title'],
  ['date'],
  ['category'],
  ['memo'],
  ['theme'],
];

/** As the job or saved quote was when it was loaded or last saved here. */
const loadedForm = observable(studioDraft.get());
studioDraft.on(({ keys, origin }) => {
  const form = studioDraft.get();
  if (origin === 'initial') loadedForm.patch(Object.fromEntries(keys.map((key) => [key, form[key]])));
});

/** The total that was on screen when the user pressed the button isn't the one that is stored and printed any more. */
function tellOfOtherTotal(shown: number): void {
  const total = readStudio().priced.grandTotal;
  if (total !== shown)
    showToast(
      `⚠️ 이 견적을 여신 뒤 다른 곳에서 고친 내용을 합쳐, 합계가 ${formatWon(shown)}에서 ${formatWon(total)}으로 바뀌었습니다. 금액을 확인해 주세요.`,
      'warn',
    );
}

function takeAddedRows(before: StudioForm, present: StudioForm): void {
  const [was, typed, other] = [before, studioDraft.get(), present].map(pricedByRows);
  studioDraft.set({ items: [...withAddedRows(was!, typed!, other!).items] });
}

/**
 * What a colleague has changed in the document since it was loaded, where nothing was typed or filled in here; and the
 * rows and notes that they have added to what was.
 */
export function takeColleaguesChanges(present: StudioForm): void {
  const shown = readStudio().priced.grandTotal;
  const [loaded, form] = [loadedForm.get(), studioDraft.get()];
  if (studioDraft.originOf('items') !== 'initial') {
    takeAddedRows(loaded, present);
  }
  if (studioDraft.originOf('memo') === 'user' && present.memo !== loaded.memo)
    studioDraft.set({ memo: combineTexts(loaded.memo, form.memo, present.memo) });
  const keys = GROUPS.filter((group) => group.every((key) => studioDraft.originOf(key) === 'initial')).flat();
  studioDraft.set(Object.fromEntries(keys.map((key) => [key, present[key]])), 'initial');
  tellOfOtherTotal(shown);
}

/** A saved quote renews the offer of its job, not the day and the work stage that the job has reached since. */
export function keepPlaceOnCalendar(job: CalendarEvent): void {
  const { date, category } = formOf(job);
  propose({ date, category });
}

export function noteBooked(job: CalendarEvent, doc: StudioDocument): void {
  lastBooked.set({ id: job.id, job: formOf(job), doc });
}

const rowsOf = ({ items, vatMode }: Pick<StudioForm, 'items' | 'vatMode'>) =>
  JSON.stringify([vatMode, editableRows(items.filter(isFilledItem), vatMode)]);

/** What a colleague has changed in the job's rows and price since it was booked here: its saved quote has none of it. */
export function takePriceOfJob(job: CalendarEvent): void {
  const booked = lastBooked.get();
  if (booked?.id !== job.id) return;
  const shown = readStudio().priced.grandTotal;
  const [form, before, present] = [studioDraft.get(), booked.job, formOf(job)];
  if (rowsOf(form) !== rowsOf(booked.doc)) {
    takeAddedRows(before, present);
  } else if (
    rowsOf(present) !== rowsOf(before) ||
    present.booked?.totals.total !== before.booked?.totals.total
  )
    studioDraft.set({ items: present.items, vatMode: present.vatMode, booked: present.booked });
  tellOfOtherTotal(shown);
}

/** The job's own title, site and contact hold where the studio says what it said when the job was booked here. */
export function withTextsOfJob(doc: StudioDocument, job: CalendarEvent): StudioDocument {
  const { id, doc: known } = lastBooked.get() ?? {};
  if (id !== job.id || known?.client !== doc.client) return doc;
  const present = formOf(job);
  const kept = TEXTS.filter((key) => doc[key] === known[key]).map((key) => [key, present[key]]);
  return { ...doc, ...Object.fromEntries(kept) };
}

/**
 * The title, unless it was made of a client and rows that are others now: then it is to be made anew. The job that was
 * loaded may be the model for another client's.
 */
export function titleThatHolds(): string {
  const [doc, loaded] = [readStudio(), loadedForm.get()];
  const before = {
    client: resolveParty(loaded.client).name,
    items: loaded.items.filter(isFilledItem),
    memo: loaded.memo,
  };
  const isOutdated = [QUOTE_TITLE, JOB_TITLE].some((fallback) => {
    const made = titleOfItems(before, fallback);
    return titleWithoutTag(doc.title) === made && titleOfItems(doc, fallback) !== made;
  });
  if (isOutdated) return '';
  return doc.title === loaded.title.trim() ? titleForParty(doc.title, before.client, doc.client) : doc.title;
}

/** Every start asks this, and pricing an untouched studio would read all clients' names first. */
export const hasUnsavedText = () =>
  GROUPS.flat().some((key) => studioDraft.originOf(key) === 'user') && !isEmptyDocument(readStudio());

/** What stands in the studio, and what it was made of. */
export const keepDocument = together(
  studioDraft.keep,
  together(loadedForm.keep, lastBooked.keep, jobAsLoaded.keep),
);
holds([keepDocument], { storedAs: 'quote', name: '견적서·명세서', isUnsaved: hasUnsavedText });

/** Puts another document into the studio: at once, or when the user agrees to lose what isn't stored. */
export function replaceDocument<T>(load: () => T): T | Promise<T | undefined> {
  if (!hasUnsavedText()) return load();
  // Its job may be saved already.
  const unsaved = studioDraft.get().vaultId
    ? '수정한 내용이 보관함의 견적에는 아직 저장되지 않았습니다.'
    : '작성 중인 견적이 아직 저장되지 않았습니다.';
  return confirmAction({ text: `${unsaved}\n지우고 다른 문서를 열까요?`, confirmLabel: '지우고 열기' }).then(
    (isAgreed) => (isAgreed ? load() : undefined),
  );
}

/** What stands in the studio is stored: from here on, nothing of it counts as typed. */
export function noteSaved(): void {
  if (formerAgreedTotal()) studioDraft.set({ booked: undefined }, 'initial');
  const form = studioDraft.get();
  studioDraft.set(Object.fromEntries(GROUPS.flat().map((key) => [key, form[key]])), 'initial');
  loadedForm.set(form);
  noteJob();
}
