/** A party has no id: renaming it rewrites every event that carries its name. */
import { state } from '../../core/state';
import type { CalendarEvent } from '../../core/types';
import { getLedgerData, withLedgerData } from '../rules/classify';

/** Replaces the name where it isn't part of a longer word: "간판" leaves "전면간판" alone. */
export function replaceName(text: string, former: string, name: string): string {
  const escaped = former.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
  return text.replace(new RegExp(`(?<![\\p{L}\\p{N}])${escaped}(?![\\p{L}\\p{N}])`, 'gu'), () => name);
}

/** Events in the trash are renamed too: restored, they must find their party. */
export function renamedEvents(former: string, name: string): CalendarEvent[] {
  return state.events.flatMap((event) => {
    const isVendor = getLedgerData(event).vendorName?.trim() === former;
    if (!isVendor && event.client_name?.trim() !== former) return [];
    return {
      ...(isVendor ? withLedgerData(event, { vendorName: name }) : event),
      client_name: name,
      title: replaceName(event.title ?? '', former, name),
      description: replaceName(event.description ?? '', former, name),
    };
  });
}
