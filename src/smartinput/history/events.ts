/** What the indexes over the firm's events have in common. */

import { isNoParty } from '../../books/party/vendors';
import { getLedgerData, isGiroBillEvent, isSettlementVoucher } from '../../books/rules/classify';
import { withoutCopyMark } from '../../books/rules/ledger/details';
import { LEADING_TAGS } from '../../books/titles/smart-title';
import { eventsBy, perEvent } from '../../core/data/event-views';
import type { CalendarEvent } from '../../core/types';
import { orderInMessage, withoutTalk } from '../../korean/chat';
import { beginsWithParty, findParties } from '../../korean/names/parties';

export const isPartyName = (name: string) => !isNoParty(name) && !name.startsWith('미지정 ');

/** Empty when the event has no party. */
export const partyNameOf = perEvent((event) => {
  const name = (event.client_name || getLedgerData(event).vendorName || '').trim();
  return isPartyName(name) ? name : '';
});

export const dateOf = (event: CalendarEvent) => event.start_date || event.created_at?.slice(0, 10) || '';

/** Something was sold, bought or quoted: no bill of a utility, and no payment. */
export const isTrade = (event: CalendarEvent) =>
  !event.is_deleted && !isGiroBillEvent(event) && !isSettlementVoucher(event);

/** Each party's events, in their stored order. */
export const eventsOfParty = eventsBy((event) =>
  event.is_deleted ? undefined : partyNameOf(event) || undefined,
);

/** "[시공/설치] 하늘카페 · 간판" gives "간판". A title that is only the party's name stays. */
export function cleanScheduleTitleToItemName(title: string | null | undefined, party: string): string {
  const text = withoutTalk(orderInMessage(withoutCopyMark(String(title ?? '')).replace(LEADING_TAGS, '')));
  if (!party || !beginsWithParty(text, party)) return text;
  // 미소치과 is 미소치과의원 in a title.
  const end = /^\p{L}/u.test(text.slice(party.length)) ? findParties(text, [party])[0]?.end : undefined;
  return text.slice(end ?? party.length).replace(/^[\s·:_/|-]+/, '') || text;
}

/** What an event's title calls the work, without its party. */
export const workInTitle = perEvent((event) => cleanScheduleTitleToItemName(event.title, partyNameOf(event)));
