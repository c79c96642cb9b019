/**
 * Jobs keep a copy of what their client's card says. When the card is corrected, the copies of what stood on it
 * follow, or the next paper and the tax invoice would repeat the mistake. What a job says otherwise is its own.
 */
import { state } from '../../core/state';
import type { CalendarEvent } from '../../core/types';
import { today } from '../../core/values/dates';
import { withLedgerData } from '../rules/classify';
import { canEditEvent } from '../visibility';
import { detailsOfEvent, type PartyDetails, readClient } from './client-record';
import { BUSINESS_DETAILS, knownDetails } from './known-details';
import { findClient } from './master';
import { storedDetails } from './party-details';

/** A client that has moved leaves its old address to the work that was done and paid there. */
const isOpen = ({ start_date, end_date, amount, paid_amount }: CalendarEvent) =>
  (end_date || start_date) >= today() || Number(amount ?? 0) > Number(paid_amount ?? 0);

interface Former {
  known: PartyDetails;
  card: PartyDetails;
}

function withCorrected(event: CalendarEvent, former: Former, card: PartyDetails): CalendarEvent {
  const own = detailsOfEvent(event);
  const isOutdated = (field: keyof PartyDetails) => {
    // What the card never said can't have been removed from it.
    const before = (card[field] ? former.known : former.card)[field];
    return Boolean(own[field]) && own[field] === before && card[field] !== before;
  };
  const business = BUSINESS_DETAILS.filter(isOutdated);
  const corrected = { ...own, ...Object.fromEntries(business.map((field) => [field, card[field]])) };
  const contact = {
    ...(isOutdated('phone') && { contact_phone: card.phone }),
    ...(card.location && isOutdated('location') && isOpen(event) && { location: card.location }),
  };
  if (!business.length && !Object.keys(contact).length) return event;
  return { ...(business.length ? withLedgerData(event, storedDetails(corrected)) : event), ...contact };
}

/** What the party is known by. An address or number that only its jobs name is that of a site. */
function detailsBefore(party: string): Former {
  const card = readClient(findClient(party));
  const { phone, location } = card;
  return { known: { ...knownDetails(party), phone, location }, card };
}

/** Call it before the card is stored: the party's events that change with it. `events`: as a new name leaves them. */
export function eventsCorrectedBy(
  card: PartyDetails & { name: string },
  formerName = card.name,
  events: readonly CalendarEvent[] = state.events,
): CalendarEvent[] {
  const former = detailsBefore(formerName);
  return events.flatMap((event) => {
    if (event.client_name?.trim() !== card.name || !canEditEvent(event)) return [];
    const corrected = withCorrected(event, former, card);
    return corrected === event ? [] : [corrected];
  });
}
