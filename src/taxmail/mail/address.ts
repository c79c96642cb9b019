/** The parties' e-mail addresses. One text may hold several, separated by commas. */

import { readClient } from '../../books/party/client-record';
import { buildClientRecord, recordsForNewParty } from '../../books/party/clients';
import { findDirectoryEntry } from '../../books/party/directory';
import { findClient } from '../../books/party/master';
import type { LedgerSide } from '../../books/rules/types';
import { addRow } from '../../core/data/rows';
import { detectEmailTypo } from '../../core/values/emails';
import { confirmAction } from '../../ui';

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

/** One question for all of them. Whoever declines finds what was probably meant below each field. */
export async function acceptsTypos(texts: readonly string[], act: '저장' | '발송'): Promise<boolean> {
  const typos = texts.flatMap((text) => detectEmailTypo(text) ?? []);
  if (!typos.length) return true;
  const list = typos.map(({ bad, fixed }) => `현재 입력: ${bad}\n추천 수정: ${fixed}`).join('\n\n');
  return confirmAction({
    text: `⚠️ 이메일 주소에 오타가 있는 것 같습니다.\n\n${list}\n\n[확인]을 누르면 오타를 무시하고 ${act}, [취소]를 누르면 수정할 수 있습니다.`,
  });
}

export const storedEmailOf = (party: string) => findDirectoryEntry(party)?.email ?? '';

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

/** Of the card alone: a party's jobs may name another. */
export const cardEmailOf = (party: string) => readClient(findClient(party)).email;

/** For an address that was typed for the wrong party. What the card says by now, if that is another, stays. */
export async function takeBackEmail(party: string, typed: string, former: string): Promise<void> {
  if (cardEmailOf(party) === typed)
    await addRow('cal_clients', buildClientRecord({ name: party, email: former }));
}
