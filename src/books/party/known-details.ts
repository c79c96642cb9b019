/** What the directory knows of a party, field by field as the forms have them. */
import { branchOf } from '../../korean/names/parties';
import { PARTY_DETAILS, type PartyDetails, partyDetails } from './client-record';
import { eventsOfClient, findDirectoryEntry } from './directory';

/** Who the party is to the tax office. The others may be those of a job's site. */
export const BUSINESS_DETAILS = ['manager', 'bizNumber', 'email', 'bizType'] as const;
export type Detail = keyof PartyDetails | 'workFolder';

/** In the order of the forms. */
export const DETAILS: readonly Detail[] = [...PARTY_DETAILS, 'workFolder'];

export function knownDetails(name: string): Record<Detail, string> {
  const known = findDirectoryEntry(name);
  return { ...partyDetails(known), workFolder: known?.workFolder ?? '' };
}

export type SiteDetail = 'location' | 'phone';

/** What a job that was given to another client still says as the former one's card does. */
export function detailsOfFormer(site: Record<SiteDetail, string>, former: string, client: string) {
  if (!former || !client || former === client) return [];
  const known = knownDetails(former);
  return (['location', 'phone'] as const).filter((field) => site[field] && site[field] === known[field]);
}

/** Whoever pays, the work may still be done at the former client's. */
export function noteOnFormerSite(site: Record<SiteDetail, string>, former: string, client: string): string {
  const kept = detailsOfFormer(site, former, client).map((field) => (field === 'phone' ? '연락처' : '주소'));
  if (!kept.length) return '';
  return `📍 현장 ${kept.join('·')}는 [${former}]의 것 그대로입니다. 현장이 다르거나 그 거래처 카드에 잘못 적힌 것이면 고쳐 주세요.`;
}

/** Where a job of this title is done: where the branch that it names was before, or at the client's own address. */
export function addressOfSite(client: string, title: string): string {
  const branch = branchOf(client, title);
  if (!branch) return knownDetails(client).location;
  return eventsOfClient(client).reduce(
    (latest, { title, location, start_date }) =>
      location && branchOf(client, title) === branch && start_date >= latest.day
        ? { day: start_date, location }
        : latest,
    { day: '', location: '' },
  ).location;
}
