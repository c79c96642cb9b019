/** A party has no id: renaming it rewrites every event that carries its name. */

import { rowsChanged } from '../../core/app-events';
import { moveWhatIsLeft } from '../../core/data/former-names';
import { newEvent } from '../../core/data/new-event';
import { commitRows, findRow } from '../../core/data/rows';
import { emitter } from '../../core/emitter';
import type { Observable } from '../../core/observable';
import { state } from '../../core/state';
import type { CalendarEvent } from '../../core/types';
import { compactName } from '../../core/values/text';
import {
  getLedgerData,
  hasOwnMoneyForm,
  isLedgerDocument,
  isPurchaseStatementEvent,
  withLedgerData,
} from '../rules/classify';
import { titleWithoutTag } from '../rules/ledger/details';
import { canEditEvent } from '../visibility';
import { _getFastClientByNameMap } from './client-index';
import { clientNameOf } from './client-record';

const escaped = (name: string) => name.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

const wholeWords = (names: readonly string[]) =>
  new RegExp(`(?<![\\p{L}\\p{N}])(?:${names.map(escaped).join('|')})(?![\\p{L}\\p{N}])`, 'gu');

/**
 * Replaces the name where it isn't part of a longer word: "간판" leaves "전면간판" alone. Where the new name stands
 * already, it stays: it often is the former one with the next word, as "하늘아파트 관리사무소".
 */
export function replaceName(text: string, former: string, name: string): string {
  const names = [name, former].toSorted((a, b) => b.length - a.length);
  return text.replace(wholeWords(names), () => name);
}

/** For what is kept under a party's name elsewhere. */
export const partyRenamed = emitter<{ former: string; name: string }>();

const isVendor = (event: CalendarEvent, name: string) => getLedgerData(event).vendorName?.trim() === name;

/**
 * Of "한솔관리 신정빌라 302호 수전 교체" the place stays when [한솔관리 신정빌라 302호] turns out to be 한솔관리: the customer
 * asks where the work was done. So does the 시청 of "시청 앞 커피나무 간판", which names 커피나무 already. The ledger's own
 * texts name the party alone.
 */
function keepsPlace(event: CalendarEvent, former: string, name: string): boolean {
  if (hasOwnMoneyForm(event) || isLedgerDocument(event)) return false;
  const isOther = !name.includes(former) && !former.includes(name);
  return former.startsWith(`${name} `) || (isOther && wholeWords([name]).test(event.title ?? ''));
}

export function renamedEvent(event: CalendarEvent, former: string, name: string): CalendarEvent {
  const renamed = {
    ...(isVendor(event, former) ? withLedgerData(event, { vendorName: name }) : event),
    client_name: name,
  };
  if (keepsPlace(event, former, name)) return renamed;
  return {
    ...renamed,
    title: replaceName(event.title ?? '', former, name),
    description: replaceName(event.description ?? '', former, name),
  };
}

/** The title of a job that was given to another party, on whose papers it would be read. */
export function titleForParty(title: string, former: string, name: string): string {
  // "하늘 카페 스티커" names 하늘카페, though 하늘 was read from it.
  const isNamed =
    former !== '' &&
    name !== '' &&
    titleWithoutTag(title).startsWith(former) &&
    !compactName(title).includes(compactName(name));
  return isNamed ? replaceName(title, former, name) : title;
}

/** An event that was given to another party. What the ledger has written itself names the party throughout. */
export function withNewParty(event: CalendarEvent, former: string, name: string): CalendarEvent {
  const { title = '' } = event;
  if (!former || !name || former === name) return event;
  if (hasOwnMoneyForm(event) || isLedgerDocument(event)) return renamedEvent(event, former, name);
  return { ...event, title: titleForParty(title, former, name) };
}

/** A purchase with another text in its field 연결 현장. */
export function withSite(purchase: CalendarEvent, memo: string): CalendarEvent {
  const { projectMemo, siteJob } = getLedgerData(purchase);
  // The ledger's title repeats it.
  const title = purchase.title?.replace(`(${projectMemo})`, () => `(${memo})`) ?? '';
  return withLedgerData(
    { ...purchase, title },
    { projectMemo: memo, ...(siteJob?.memo === projectMemo && siteJob && { siteJob: { ...siteJob, memo } }) },
  );
}

/** What was bought for the party names it as the site, in its title when it was typed into the calendar. */
function withRenamedSite(event: CalendarEvent, former: string, name: string): CalendarEvent {
  const { projectMemo } = getLedgerData(event);
  const { title = '' } = event;
  if (projectMemo === undefined && title.includes(former) && isPurchaseStatementEvent(event)) {
    const renamed = replaceName(title, former, name);
    return renamed === title || keepsPlace(event, former, name) ? event : { ...event, title: renamed };
  }
  if (!projectMemo?.includes(former)) return event;
  const memo = replaceName(projectMemo, former, name);
  return memo === projectMemo ? event : withSite(event, memo);
}

/** Its invoices were issued to the same party, which is called otherwise now. */
function withRenamedInvoice(event: CalendarEvent, former: string, name: string): CalendarEvent {
  const { invoicedTo = event.client_name?.trim() } = getLedgerData(event);
  const isIssued = event.tax_invoice_status === 'issued';
  return isIssued && invoicedTo === former ? withLedgerData(event, { invoicedTo: name }) : event;
}

/** Events in the trash are renamed too: restored, they must find their party. */
export const renamedEvents = (
  former: string,
  name: string,
  events: readonly CalendarEvent[] = state.events,
): CalendarEvent[] =>
  events.flatMap((stored) => {
    const event = withRenamedInvoice(stored, former, name);
    if (event.client_name?.trim() === former || isVendor(event, former))
      return renamedEvent(event, former, name);
    const renamed = withRenamedSite(event, former, name);
    return renamed === stored ? [] : renamed;
  });

const nameById = new Map<string, string>();
/** By the client records: also when another device has renamed the party. */
const recordRenamed = emitter<{ former: string; name: string }>();

rowsChanged.on(({ table, ids }) => {
  if (table !== 'cal_clients') return;
  for (const record of ids ? ids.map((id) => findRow('cal_clients', id)) : state.clients) {
    if (!record || record.is_deleted) continue;
    const [former, name] = [nameById.get(record.id), clientNameOf(record)];
    nameById.set(record.id, name);
    if (former && name && former !== name) recordRenamed.emit({ former, name });
  }
});

const renames = moveWhatIsLeft(
  (name) => _getFastClientByNameMap().has(name),
  (former, name) => {
    const events = renamedEvents(former, name).filter(canEditEvent);
    if (events.length) void commitRows({ cal_events: events });
  },
);
recordRenamed.on(({ former, name }) => renames.note(former, name));

/** For a question about a party, which a colleague may rename before it is answered. */
export const partyNameNow = renames.nameNow;

/** A form's draft, as the rules of the books fill it in. */
export interface Form<T> {
  get(): T;
  set(fields: Partial<T>, origin: string): void;
  originOf(field: keyof T): string;
  on(listener: (change: { keys: (keyof T)[]; origin: string }) => void): unknown;
}

const renamesSoFar: { former: string; name: string }[] = [];
const renameTold = emitter<{ former: string; name: string }>();
recordRenamed.on((renamed) => {
  renamesSoFar.push(renamed);
  renameTold.emit(renamed);
});

/** For forms that are out of reach for a while. Returns how to tell them of the parties renamed since. */
export function watchRenames(): () => void {
  const { length } = renamesSoFar;
  return () => renamesSoFar.slice(length).forEach(renameTold.emit);
}

/** For forms that wait on the disk, while the program may be off and colleagues go on. */
export const presentNames = (): ReadonlyMap<string, string> =>
  new Map(state.clients.map((record) => [record.id, clientNameOf(record)]));
export function tellRenamesSince(names: ReadonlyMap<string, string>): void {
  for (const record of state.clients) {
    const [former, name] = [names.get(record.id), clientNameOf(record)];
    if (former && name && former !== name) renameTold.emit({ former, name });
  }
}

/** For rows that a backup has brought under names which their parties no longer have. */
export function tellLaterNames(names: ReadonlyMap<string, string>): void {
  for (const [former, name] of names) renameTold.emit({ former, name });
}

/** Tells every party's new name, also when a colleague has renamed it or merged it with another. */
export function onPartyRenamed(take: (former: string, name: string) => void): void {
  renameTold.on(({ former, name }) => {
    if (!_getFastClientByNameMap().has(former)) take(former, name);
  });
}

/** Tells the new name of the party that is shown. */
export const whenRenamed = (shown: () => string, take: (name: string) => void): void =>
  onPartyRenamed((former, name) => {
    if (compactName(shown()) === compactName(former)) take(name);
  });

/** A view goes on showing the party under its new name. */
export const keepShowing = <T extends Record<F, string>, F extends string>(view: Observable<T>, party: F) =>
  whenRenamed(
    () => view.get()[party],
    (name) => view.patch({ [party]: name } as Partial<T>),
  );

/** A title that isn't stored yet, once its party has another name. */
export const renamedTitle = (title: string, former: string, name: string): string =>
  renamedEvent(newEvent({ title }), former, name).title;

/**
 * A form that is open while its party is renamed takes the new name, in its title too: saved or printed under the old
 * one, it would make a second party or address the former one.
 */
export const followRenames = <T extends Record<F, string>, F extends string>(
  form: Form<T>,
  party: F,
  title?: F,
): void =>
  whenRenamed(
    () => form.get()[party],
    (name) => {
      const fields = form.get();
      form.set({ [party]: name } as Partial<T>, form.originOf(party));
      if (!title) return;
      const changed = renamedTitle(fields[title], fields[party], name);
      if (changed !== fields[title]) form.set({ [title]: changed } as Partial<T>, form.originOf(title));
    },
  );
