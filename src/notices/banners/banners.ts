/** The banners above the sidebar's footer: the list, which one is shown, what is counted. */
import { command } from '../../core/command';
import { readLocalList, writeLocal } from '../../core/device/local-storage';
import { today } from '../../core/values/dates';
import { observable, openLink } from '../../ui';
import { EDITION, followMaker, makerCloud, sharedRead } from '../maker';
import { eligibleBanners, linkOf, type SidebarBanner } from './rules';

/**
 * The edition is part of the key, so editions sharing a browser's storage keep separate lists.
 */
const CACHE = `cal_sidebar_ads_cache_${EDITION}`;

/** `turn` changes whenever the present banner begins its time anew. */
export const slide = observable({ rows: [] as SidebarBanner[], index: 0, turn: 0, isFading: false });

/**
 * Filtered again on each call, so a banner can come or go with the date without a new read. The
 * index in slide counts within this list, not within rows.
 */
export const shownBanners = () => eligibleBanners(slide.get().rows, today());

/** Draws anew, for whoever has changed what is around the banner. */
command('renderSidebarAdSlotNow', (animateFade = false) => slide.patch({ isFading: animateFade }));

export const stepSidebarAdSlide = command('stepSidebarAdSlide', (index: number, event?: Event) => {
  // The dots lie inside the clickable card. Without this, a click on one would also count as a
  // click on the banner and open its link.
  event?.stopPropagation();
  slide.patch({ index, turn: slide.get().turn + 1, isFading: true });
});

export function showNextBanner(): void {
  const { length } = shownBanners();
  // Wraps around: from index 2 of 3, (2 + 1) % 3 gives 0. The check for an empty list avoids a
  // remainder by zero, which would store NaN.
  slide.patch({ index: length ? (slide.get().index + 1) % length : 0, isFading: true });
}

function count(bannerId: string, metric: 'impression' | 'click'): void {
  // The request is sent when then is called, so the empty handler is needed even though the answer
  // is ignored.
  void makerCloud()
    ?.rpc('increment_tq_ad_metric', { p_id: bannerId, p_metric: metric })
    .then(() => {});
}

/**
 * Kept outside the component, so drawing the slot anew does not count a banner twice.
 */
const seen = new Set<string>();

/** Once for each banner and page load. */
export function countImpression({ id }: SidebarBanner): void {
  // Without a cloud it returns before marking the banner, so a later call can still count it.
  if (seen.has(id) || !makerCloud()) return;
  seen.add(id);
  count(id, 'impression');
}

export const onSidebarAdBannerClick = command('onSidebarAdBannerClick', (bannerId: string) => {
  // The eligible banners are searched first, then all rows, so one that expired after it was drawn
  // still reacts to the click.
  const banner = [...shownBanners(), ...slide.get().rows].find(({ id }) => id === bannerId);
  if (!banner) return;
  count(bannerId, 'click');
  const link = linkOf(banner);
  // Web links go through openLink; a link of another kind is handed to the browser in a new
  // window.
  if (/^https?:/i.test(link)) void openLink(link);
  else if (link) window.open(link, '_blank', 'noopener,noreferrer');
});

const fetchBanners = sharedRead(async () => {
  const { data } =
    (await makerCloud()
      ?.from('tq_ad_banners')
      .select('*')
      .in('target_product', ['all', EDITION])
      .order('sort_order', { ascending: true })) ?? {};
  // No cloud or a failed read leaves the shown list and the cache as they are. An empty list is a
  // real answer and replaces both.
  if (!data) return;
  writeLocal(CACHE, JSON.stringify(data));
  // The index stays as it was, and the raised turn lets the slot try its count again.
  slide.patch({ rows: data, turn: slide.get().turn + 1, isFading: false });
});

export function startBanners(): void {
  // The cached list fills the slot at once, while the read below is under way. Empty entries in
  // the cache are dropped.
  slide.patch({ rows: readLocalList<SidebarBanner>(CACHE).filter(Boolean) });
  void fetchBanners();
  // A change in the table leads to a full read instead of patching single rows, so order and
  // filter stay those of the query.
  followMaker(
    `sidebar_ad_live_${EDITION}`,
    (channel) =>
      channel.on('postgres_changes', { event: '*', schema: 'public', table: 'tq_ad_banners' }, fetchBanners),
    fetchBanners,
  );
}
