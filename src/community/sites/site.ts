/** A site of the board: which are shown, and in what order. */
import type { CommunityRecord } from '../records/cloud';
import { textOf } from '../records/stores';

export interface DesignerSite extends CommunityRecord {
  id: string;
  cat: string;
  name: string;
  url: string;
  badge?: string;
  desc?: string;
  /** An entry of the firm's private list. */
  isCustom?: boolean;
  /** A member's site from the cloud. */
  isSharedPublic?: boolean;
}

const HAS_SCHEME = /^https?:\/\//i;
/** Only web addresses are opened: whatever else stands there becomes part of one. */
export const webAddress = (address: string) => {
  const text = address.trim();
  return !text || HAS_SCHEME.test(text) ? text : `https://${text}`;
};
/** Neither a browser nor the members could open it: ftp://192.168.0.10 */
export const isOtherAddress = (address: string) => /^(?!https?:)[a-z][a-z\d+.-]*:\/\//i.test(address.trim());
export const domainOf = (url: string) => url.replace(/^https?:\/\/(www\.)?/i, '').split('/')[0]!;

/** What the form takes, and what is kept of a stranger's site. */
export const LONGEST = { name: 100, url: 2000, nickname: 40, desc: 300 } as const;

/** A shared site as it comes from a stranger. */
export function sharedSiteOf(item: CommunityRecord & Record<string, unknown>): DesignerSite {
  const id = item.postId!;
  const name = textOf(item['name'] || item['title'], LONGEST.name);
  return {
    id,
    postId: id,
    rowUuid: id,
    cat: textOf(item['cat'], 20),
    name,
    title: name,
    url: textOf(item['url'], LONGEST.url),
    nickname: textOf(item.nickname, LONGEST.nickname),
    desc: textOf(item['desc'], LONGEST.desc),
    authorDeviceId: textOf(item.authorDeviceId),
    createdAt: textOf(item.createdAt),
    visibility: 'public',
    isSharedPublic: true,
  };
}

interface Lists {
  own: readonly DesignerSite[];
  shared: readonly DesignerSite[];
  curated: readonly DesignerSite[];
}

/** All sites. One whose address stands further up already is hidden, except among the firm's own. */
export function mergeSites({ own, shared, curated }: Lists): DesignerSite[] {
  const seen = new Set(own.map(({ url }) => url.toLowerCase()));
  const unseen = ({ url }: DesignerSite) =>
    !seen.has(url.toLowerCase()) && Boolean(seen.add(url.toLowerCase()));
  return [...own, ...shared.filter(unseen), ...curated.filter(unseen)];
}

export interface SiteFilter {
  category: string;
  query: string;
  favourites: ReadonlySet<string>;
}

export function filterSites(sites: readonly DesignerSite[], { category, query, favourites }: SiteFilter) {
  const isFavourite = ({ id }: DesignerSite) => favourites.has(id);
  const inCategory = (site: DesignerSite) => {
    if (category === 'fav') return isFavourite(site);
    if (category === 'my_private') return Boolean(site.isCustom);
    if (category === 'shared_public') return Boolean(site.isSharedPublic);
    return category === 'all' || site.cat === category;
  };
  const wanted = query.trim().toLowerCase();
  const matches = ({ name, desc, badge, url, nickname }: DesignerSite) =>
    [name, desc, badge, url, nickname].join(' ').toLowerCase().includes(wanted);
  const found = sites.filter((site) => inCategory(site) && matches(site));
  return [...found.filter(isFavourite), ...found.filter((site) => !isFavourite(site))];
}
