/** The party names that the firm already uses, so that one party keeps one spelling. */
import { command } from '../../core/command';
import { derived } from '../../core/derived';
import { state } from '../../core/state';
import { clientNameOf } from './client-record';
import { getVendorMetaMap } from './vendor-meta';

const NO_PARTY = new Set(['', '미지정 고객', '미지정 매출처', '미지정 매입처', '매출거래처', '매입거래처']);
const LEADING_SEPARATORS = /^[\s·:_/|-]+/;

/** An empty name, or one of those that are stored in place of a party. */
export const isNoParty = (name: string) => NO_PARTY.has(name.trim());

/** Names that differ only in blanks and letter case are the same party. */
export const vendorKey = (name: string) => name.replace(/\s+/g, '').toLowerCase();

/** The first spelling of each vendor key: client records come before events, and those before settings. */
const knownVendors = derived(
  ['cal_clients', 'cal_events'],
  (): ReadonlyMap<string, string> => {
    const names = new Set([
      ...state.clients.map((client) => (client.is_deleted ? '' : clientNameOf(client))),
      ...state.events.map((event) => (event.is_deleted ? '' : event.client_name)),
      ...Object.entries(getVendorMetaMap()).flatMap(([name, entry]) => [name, entry?.bookName]),
    ]);
    const byKey = new Map<string, string>();
    for (const name of names) {
      if (!name || isNoParty(name)) continue;
      const key = vendorKey(name);
      if (!byKey.has(key)) byKey.set(key, name.trim());
    }
    return byKey;
  },
  getVendorMetaMap,
);

/** The stored spelling of a typed name; the typed one when the party is new. */
export const resolveCanonicalVendorName = command('resolveCanonicalVendorName', (typed: string) => {
  const known = knownVendors().get(vendorKey(typed));
  return { name: known ?? typed.trim(), exists: known !== undefined };
});

/** Where the vendor's name ends when the text begins with it; otherwise 0. */
function endOfVendor(text: string, vendor: string): number {
  // In its stored spelling the name may run into the item: "하늘카페현수막".
  if (text.toLowerCase().startsWith(vendor.toLowerCase())) return vendor.length;
  const key = vendorKey(vendor);
  const start = new RegExp(String.raw`^(?:\s*\S){${key.length}}`).exec(text)?.[0] ?? '';
  const rest = text.slice(start.length);
  return vendorKey(start) === key && (!rest || LEADING_SEPARATORS.test(rest)) ? start.length : 0;
}

export function stripLeadingVendorText(typed: string, vendor: string): string {
  const text = typed.trim();
  const end = endOfVendor(text, vendor.trim());
  return end ? text.slice(end).replace(LEADING_SEPARATORS, '') : text;
}

/** The longest known name that the text begins with. It runs at every keystroke, so it scans no list. */
export function findLeadingVendor(text: string): string | undefined {
  const vendors = knownVendors();
  for (let key = vendorKey(text); key; key = key.slice(0, -1)) {
    const vendor = vendors.get(key);
    if (vendor && endOfVendor(text, vendor)) return vendor;
  }
  return undefined;
}
