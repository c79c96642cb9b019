import { clientNameOf } from '../../books/party/client-record';
import { isNoParty } from '../../books/party/vendors';
import { isGiroBillEvent } from '../../books/rules/classify';
import { derived } from '../../core/derived';
import { eventsBy } from '../../core/event-views';
import { state } from '../../core/state';

const isParty = (name: string) => name !== '' && name !== '미지정 거래처' && !isNoParty(name);

const eventsOfParty = eventsBy((event) => {
  const name = event.client_name?.trim() ?? '';
  return event.is_deleted || !isParty(name) || isGiroBillEvent(event) ? undefined : name;
});

/** Everybody the firm deals with, the longest names first. The same list until a name comes or goes. */
export const getKnownVendorList = derived(['cal_clients', () => eventsOfParty.all()], () => {
  const names = new Set<string>();
  for (const client of state.clients) {
    const name = clientNameOf(client);
    if (!client.is_deleted && isParty(name)) names.add(name);
  }
  for (const name of eventsOfParty.all().keys()) names.add(name);
  return [...names].sort((a, b) => b.length - a.length);
});
