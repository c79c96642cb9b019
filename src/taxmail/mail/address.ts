/** The parties' e-mail addresses. One text may hold several, separated by commas. */

import { buildClientRecord, recordsForNewParty } from '../../books/party/clients';
import { findDirectoryEntry } from '../../books/party/directory';
import { findClient } from '../../books/party/master';
import type { LedgerSide } from '../../books/rules/types';
import { addRow } from '../../core/data/rows';

const addressesIn = (text: string) =>
  text
    .split(/[,;]/)
    .map((piece) => piece.trim())
    .filter(Boolean);

/** Alone, or behind a name: "김하늘 <sky@cafe.kr>". */
const isAddress = (piece: string) =>
  /^(?:[^<>@]*<[^\s<>@]+@[^\s<>@.]+(?:\.[^\s<>@.]+)+>|[^\s<>@]+@[^\s<>@.]+(?:\.[^\s<>@.]+)+)$/.test(piece);

/** The first address that no mail can reach. */
export const malformedAddressIn = (text: string) => addressesIn(text).find((piece) => !isAddress(piece));

/** One address or several, all of them usable. */
export const hasAddress = (text: string) => addressesIn(text).length > 0 && !malformedAddressIn(text);

export const storedEmailOf = (party: string) => findDirectoryEntry(party)?.email.split('||')[0]?.trim() ?? '';

/**
 * Keeps the rest of the client record, and its address until there is another one: a field may be left half typed or empty.
 * The store reports a failure itself.
 */
export async function saveVendorEmailToCrm(party: string, typed: string, side: LedgerSide): Promise<void> {
  const name = party.trim();
  const email = typed.trim();
  const record = findClient(name);
  if (!name || email === storedEmailOf(name) || !hasAddress(email)) return;
  const base = record ?? recordsForNewParty(name, side === 'sales')[0];
  await addRow('cal_clients', buildClientRecord({ name, email }, base));
}

const TYPOS = Object.entries({
  '.coim': '.com',
  '.con': '.com',
  '.cmo': '.com',
  '.cm': '.com',
  '@navr.com': '@naver.com',
  '@nvaer.com': '@naver.com',
  '@naevr.com': '@naver.com',
  '@gmial.com': '@gmail.com',
  '@gamil.com': '@gmail.com',
  '@gmal.com': '@gmail.com',
  '@duam.net': '@daum.net',
  '@hanmial.net': '@hanmail.net',
});

export function detectEmailTypo(text: string): { bad: string; fixed: string } | undefined {
  for (const bad of text.split(/[,;\s]+/)) {
    const typo = TYPOS.find(([ending]) => bad.toLowerCase().endsWith(ending));
    if (typo) return { bad, fixed: bad.slice(0, -typo[0].length) + typo[1] };
  }
  return undefined;
}

export function withoutTypo(text: string): string {
  const typo = detectEmailTypo(text);
  return typo ? text.replace(typo.bad, () => typo.fixed) : text;
}
