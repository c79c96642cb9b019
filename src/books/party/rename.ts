/** A party has no id: renaming it rewrites every event that carries its name. */
import { emitter } from '../../core/emitter';
import { state } from '../../core/state';
import type { CalendarEvent } from '../../core/types';
import { getLedgerData, withLedgerData } from '../rules/classify';

/** Replaces the name where it isn't part of a longer word: "간판" leaves "전면간판" alone. */
export function replaceName(text: string, former: string, name: string): string {
  const escaped = former.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
  return text.replace(new RegExp(`(?<![\\p{L}\\p{N}])${escaped}(?![\\p{L}\\p{N}])`, 'gu'), () => name);
}

/** For what is kept under a party's name elsewhere. */
export const partyRenamed = emitter<{ former: string; name: string }>();

const isVendor = (event: CalendarEvent, name: string) => getLedgerData(event).vendorName?.trim() === name;

export const renamedEvent = (event: CalendarEvent, former: string, name: string): CalendarEvent => ({
  ...(isVendor(event, former) ? withLedgerData(event, { vendorName: name }) : event),
  client_name: name,
  title: replaceName(event.title ?? '', former, name),
  description: replaceName(event.description ?? '', former, name),
});

/** Events in the trash are renamed too: restored, they must find their party. */
export const renamedEvents = (former: string, name: string): CalendarEvent[] =>
  state.events
    .filter((event) => event.client_name?.trim() === former || isVendor(event, former))
    .map((event) => renamedEvent(event, former, name));
