import { clientNameOf } from '../../books/party/client-record';
import { isOthersParty } from '../../books/party/directory';
import { isNoParty, partyNames } from '../../books/party/vendors';
import { keepSpelling, whoseName } from '../../books/party/whose';
import { isGiroBillEvent } from '../../books/rules/classify';
import { viewerKey } from '../../books/visibility';
import { derived } from '../../core/data/derived';
import { eventsBy } from '../../core/data/event-views';
import { state } from '../../core/state';
import type { PartyNames } from '../../korean/names/parties';
import { conversation } from '../conversation';

const isParty = (name: string) => name !== '' && name !== '미지정 거래처' && !isNoParty(name);

const eventsOfParty = eventsBy((event) => {
  const name = event.client_name?.trim() ?? '';
  return event.is_deleted || !isParty(name) || isGiroBillEvent(event) ? undefined : name;
});

const answeredNames = () => conversation.get().names;

/**
 * Everybody the firm deals with, the longest names first, with what the user has answered about names in this conversation.
 * The same list until a name comes or goes.
 */
export const getKnownVendorList = derived(
  ['cal_clients', () => eventsOfParty.all(), answeredNames],
  buildList,
  viewerKey,
);

function buildList(): PartyNames {
  const names = new Set<string>();
  for (const { written, party } of answeredNames()) if (written === party) names.add(written);
  for (const client of state.clients) {
    const name = clientNameOf(client);
    if (!client.is_deleted && isParty(name)) names.add(name);
  }
  for (const name of eventsOfParty.all().keys()) if (!isOthersParty(name)) names.add(name);
  const spellings = new Map(partyNames().spellings);
  for (const { written, party } of answeredNames()) if (written !== party) spellings.set(written, party);
  const sorted: PartyNames = Object.assign(
    [...names].sort((a, b) => b.length - a.length),
    { spellings },
  );
  return sorted;
}

/** What the user has answered about a party's name is kept once something is booked for it. */
export async function keepAnsweredNames(party: string): Promise<void> {
  for (const answer of answeredNames())
    if (answer.party === party) await keepSpelling(whoseName(answer.written), party);
}
