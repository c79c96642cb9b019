/** The sites board: the firm's private bookmarks, the sites that members share, favourites. */

import { closeMobileDaySheet } from '../../calendar/phone/day-sheet';
import { command } from '../../core/command';
import { firmListKey, writeFirmList } from '../../core/device/firm-lists';
import { readLocal, readLocalJson, readLocalList } from '../../core/device/local-storage';
import { showToast } from '../../core/toast';
import { holds } from '../../core/user/desk';
import { now } from '../../core/values/dates';
import { isValidUuidStr, uuid } from '../../core/values/ids';
import { createDraft, keepFields, observable, openLink, showModal } from '../../ui';
import { getOrCreateDeviceId, isOwn } from '../records/author';
import { refreshPublic, upsertPublicAuditRecord } from '../records/cloud';
import { NOT_STORED, saySharing, sayTakenBack } from '../records/messages';
import { savedNickname, writeJsonArr } from '../records/stores';
import { type DesignerSite, isOtherAddress, sharedSiteOf, webAddress } from './site';

/**
 * Also used outside this module to name the same modal, so opening and any other use must keep to
 * one value.
 */
export const HUB_MODAL = 'designer-pelmo-hub-modal';
/**
 * Bookmarks and favourites are read under `firmListKey` of these names, while the shared sites use
 * their key as it stands.
 */
const OWN_SITES = 'zodaz_designer_custom_sites_v1';
const FAVOURITES = 'zodaz_designer_fav_sites_v1';
/** For every workspace of the device. */
const SHARED_SITES = 'tekvo_pelmo_sites_pub_v1';
/**
 * These ids count as favourites until a set is stored. Their order matters: the first alone is the
 * fallback for a stored text that yields no value.
 */
const FIRST_FAVOURITES = ['site_noonnu', 'site_pngwing', 'site_freepik', 'site_removebg'];

/**
 * What `restoreDeletedSite` needs for one undo. `at` is -1 when the site came from the shared list
 * alone, since it is looked up among the bookmarks.
 */
interface DeletedSite {
  site: DesignerSite;
  /** Its place among the private bookmarks. */
  at: number;
}
const MOST_DELETED = 20;

/** `revision` changes with every store that the board reads. The last deleted site comes last. */
export const board = observable({
  category: 'all',
  query: '',
  isFormOpen: false,
  revision: 0,
  deleted: [] as readonly DeletedSite[],
  shared: readLocalList<DesignerSite>(SHARED_SITES),
});

/**
 * Bookmarks and favourites live in the device's storage, so saving them leaves the board's value
 * as it was. Call this after the save, or the board has no sign that they changed.
 */
export const renderDesignerSitesGrid = command('renderDesignerSitesGrid', () =>
  board.patch({ revision: board.get().revision + 1 }),
);

const asOwn = (site: DesignerSite): DesignerSite => ({ ...site, visibility: 'private', isCustom: true });
/**
 * The filter comes before `asOwn`, which would turn a null entry into an object without an
 * address. A record stored as public comes out private all the same.
 */
export const getCustomDesignerSites = (): DesignerSite[] =>
  readLocalList<DesignerSite>(firmListKey(OWN_SITES))
    .filter((site) => typeof site?.url === 'string')
    .map(asOwn);
export const saveCustomDesignerSites = (sites: readonly DesignerSite[]) => writeFirmList(OWN_SITES, sites);

/**
 * Builds a new set at each call, so callers may add and delete in it; the change counts only once
 * `saveFavDesignerSitesSet` has stored it.
 */
export function getFavDesignerSitesSet(): Set<string> {
  const text = readLocal(firmListKey(FAVOURITES));
  // Nothing stored is not the same as an empty list: after the last favourite is removed, `[]`
  // gives an empty set and the four don't come back.
  if (text === null) return new Set(FIRST_FAVOURITES);
  const stored = readLocalJson(firmListKey(FAVOURITES));
  if (stored === undefined) return new Set(FIRST_FAVOURITES.slice(0, 1));
  return new Set(Array.isArray(stored) ? stored : []);
}
export const saveFavDesignerSitesSet = (ids: ReadonlySet<string>) => writeFirmList(FAVOURITES, [...ids]);

const cacheShared = (shared: readonly DesignerSite[]) => writeJsonArr(SHARED_SITES, shared);
/**
 * The board changes first and a failed write is ignored, unlike in `addShared`: the list from the
 * cloud, or one without a removed site, holds in this window either way.
 */
function keepShared(shared: DesignerSite[]): void {
  board.patch({ shared });
  cacheShared(shared);
}
/** False when the device refuses: then the site isn't shared either. */
function addShared(site: DesignerSite): boolean {
  // An older copy with the same id gives way, so sharing a site again leaves one entry, now in
  // front.
  const shared = [site, ...without(board.get().shared, site.id)];
  if (!cacheShared(shared)) return false;
  board.patch({ shared });
  return true;
}
const without = (sites: readonly DesignerSite[], id: string) => sites.filter((site) => site.id !== id);

// --- Opening ---

/** Whether the cloud has been asked since the page was loaded. */
let isLoaded = false;

export const openDesignerPelmoHubModal = command('openDesignerPelmoHubModal', () => {
  closeMobileDaySheet();
  // A nickname already in the draft wins over the saved one, so reopening the hub doesn't
  // overwrite what was typed.
  const nickname = siteDraft.get().nickname || savedNickname('zodaz_lounge_nickname', 'zodaz_member_name');
  siteDraft.set({ nickname });
  showModal(HUB_MODAL);
  // The modal doesn't wait for the cloud and shows the cached list meanwhile. `isLoaded` stays
  // false after a load without a result, so the next opening asks again.
  if (!isLoaded) void refreshSharedDesignerSitesFromCloud();
});

/** The hub has one board, whatever is asked for. */
command('switchDesignerHubTab', () => renderDesignerSitesGrid());

/** Called by older menus. The community has no web site of its own to open. */
command('openPelmoCommunity', () => {});

export const setDesignerSiteCategory = command('setDesignerSiteCategory', (category?: string) =>
  board.patch({ category: category || 'all' }),
);

/**
 * Without an argument the form flips; an explicit `false` closes it even when it is closed
 * already.
 */
export const toggleAddCustomDesignerSiteForm = command('toggleAddCustomDesignerSiteForm', (show?: boolean) =>
  board.patch({ isFormOpen: show ?? !board.get().isFormOpen }),
);

export const refreshSharedDesignerSitesFromCloud = command(
  'refreshSharedDesignerSitesFromCloud',
  async (showFeedback = false) => {
    // The list is handed over as a function, so whoever calls it gets the board's list of that
    // moment, with a site that was added in the meantime.
    const sites = await refreshPublic('pelmo_site', () => board.get().shared, sharedSiteOf);
    // `[]` counts as an answer and empties the list. Without an answer the cached sites stay.
    if (sites) {
      isLoaded = true;
      keepShared(sites.filter(({ url }) => url));
    }
    if (!showFeedback) return;
    if (sites) showToast(`☁️ 펠모 회원 공유 사이트(${board.get().shared.length}곳) 동기화 완료!`, 'success');
    else showToast('🎨 사이트 목록을 새로고침했습니다.');
  },
);

export const openDesignerSiteExternal = command(
  'openDesignerSiteExternal',
  async (address: string, name = '사이트') => {
    const url = webAddress(address ?? '');
    // An address that `webAddress` turns into an empty text, or a link that didn't open, ends here
    // without the message of success.
    if (!url || !(await openLink(url))) return;
    showToast(`🌐 [${name}] 사이트를 새 창으로 열었습니다!`);
  },
);

// --- Changing ---

export const siteDraft = createDraft({
  name: '',
  url: '',
  cat: 'ko_font',
  nickname: '',
  desc: '',
  // All firms of the cloud see a public one, and the address may lead to a customer's files.
  visibility: 'private' as 'public' | 'private',
});
// `shared` and `revision` are left out: the first has its own store on the device, the second is a
// mere counter.
holds([siteDraft.keep, keepFields(board, 'category', 'query', 'isFormOpen', 'deleted')], {
  storedAs: 'design-site',
});

/**
 * Only typed text counts. The nickname is filled in when the hub opens, so counting it would make
 * an untouched form look begun.
 */
export const isSiteBegun = () =>
  [siteDraft.get().name, siteDraft.get().url, siteDraft.get().desc].some((text) => text.trim() !== '');

/** The site is in the list of this device; says whether the members have it too. */
const share = async (site: DesignerSite, success: string) =>
  saySharing(await upsertPublicAuditRecord('pelmo_site', 'SITE_POST', site), site.name, success);

/** Until the cloud has heard of it, the members still see the site. */
const takeBack = (site: DesignerSite) =>
  upsertPublicAuditRecord('pelmo_site', 'SITE_DELETE', { ...site, isDeleted: true });

/**
 * Checks the draft, stores the site on the device, then clears the form and, for a public site,
 * tells the cloud. Each failed check returns before anything is changed.
 */
export const saveCustomDesignerSite = command('saveCustomDesignerSite', async (): Promise<void> => {
  const given = siteDraft.get();
  const name = given.name.trim();
  if (!name) return showToast('🏷️ 사이트·소스 이름을 입력해 주세요!', 'warn');
  if (!given.url.trim()) return showToast('🌐 인터넷 주소(URL)를 입력해 주세요!', 'warn');
  if (isOtherAddress(given.url))
    return showToast('🌐 http:// 또는 https://로 시작하는 웹사이트 주소만 저장할 수 있습니다.', 'warn');
  const nickname = given.nickname.trim() || savedNickname('tekvo_lounge_nickname') || '간판 디자이너';
  const isPrivate = given.visibility === 'private';
  // One id serves as `id`, `postId` and `rowUuid`, so `makePublic` can later keep it.
  const id = uuid();
  const site: DesignerSite = {
    id,
    postId: id,
    rowUuid: id,
    cat: given.cat,
    name,
    title: name,
    url: webAddress(given.url),
    nickname,
    badge: isPrivate ? '🔒 나만보기' : `🌐 ${nickname}`,
    desc: given.desc.trim() || '간판·광고 디자이너 추천 실무 사이트',
    visibility: given.visibility,
    authorDeviceId: getOrCreateDeviceId(),
    isCustom: true,
    isSharedPublic: !isPrivate,
    createdAt: now(),
  };
  // A private site goes only into the bookmarks and never reaches `share`; a public one goes only
  // into the shared list.
  const isStored = isPrivate
    ? saveCustomDesignerSites([site, ...getCustomDesignerSites()])
    : addShared({ ...site, isCustom: false });
  // Leaves before the draft is cleared, so the user can try again without typing it anew.
  if (!isStored) return showToast(NOT_STORED, 'error');
  saveFavDesignerSitesSet(getFavDesignerSitesSet().add(id));
  // Category and nickname stay for the next site, but visibility returns to private: each sharing
  // has to be chosen afresh.
  siteDraft.set({ name: '', url: '', desc: '', visibility: 'private' });
  board.patch({ isFormOpen: false });
  renderDesignerSitesGrid();
  if (isPrivate) {
    showToast(`🔒 [${name}] 사이트가 나만 보는 비공개 북마크로 저장되었습니다!`, 'success');
  } else {
    await share(
      site,
      `🌐 [${name}] 사이트가 모든 펠모 회원의 [디자인소스·필수사이트]에 실시간 공유되었습니다!`,
    );
  }
});

async function makePublic(site: DesignerSite): Promise<void> {
  // Keeps the row's id if there is one. A bookmark whose id is no UUID gets a new one, which is
  // why the bookmark is removed below by the old `site.id`.
  const id = site.rowUuid || (isValidUuidStr(site.id) ? site.id : uuid());
  const shared: DesignerSite = {
    ...site,
    id,
    postId: id,
    rowUuid: id,
    nickname: site.nickname || '',
    badge: `🌐 ${site.nickname || '회원공유'}`,
    visibility: 'public',
    isSharedPublic: true,
    isCustom: false,
    isDeleted: false,
    authorDeviceId: site.authorDeviceId || getOrCreateDeviceId(),
  };
  // The bookmark is removed only after the shared copy is stored. In the other order a refusal by
  // the device would lose the site.
  if (!addShared(shared)) return showToast(NOT_STORED, 'error');
  saveCustomDesignerSites(without(getCustomDesignerSites(), site.id));
  renderDesignerSitesGrid();
  await share(shared, `🌐 [${site.name}] 사이트를 전체공개 공유 상태로 전환했습니다!`);
}

async function makePrivate(site: DesignerSite): Promise<void> {
  const kept = { ...asOwn(site), isSharedPublic: false, badge: '🔒 나만보기' };
  // The bookmark is stored first, so a refusal leaves the site shared as before. An earlier
  // bookmark with this id is replaced, not doubled.
  if (!saveCustomDesignerSites([kept, ...without(getCustomDesignerSites(), site.id)])) {
    return showToast(NOT_STORED, 'error');
  }
  keepShared(without(board.get().shared, site.id));
  renderDesignerSitesGrid();
  sayTakenBack(
    await takeBack(site),
    `🔒 [${site.name}] 사이트를 나만 보는 비공개 북마크로 전환했습니다.`,
    `🔒 [${site.name}] 사이트를 내 북마크에 담았습니다.`,
  );
}

/**
 * Sites of other members give undefined, so the commands below can't change or delete them in the
 * shared list.
 */
const ownShared = (id: string) => board.get().shared.find((site) => site.id === id && isOwn(site));

export const toggleCustomSiteVisibility = command(
  'toggleCustomSiteVisibility',
  async (id: string, click?: Event) => {
    click?.stopPropagation();
    const bookmark = getCustomDesignerSites().find((site) => site.id === id);
    const shared = ownShared(id);
    // A bookmark goes first when both lists have the id.
    if (bookmark) await makePublic(bookmark);
    else if (shared) await makePrivate(shared);
  },
);

export const deleteCloudOrCustomDesignerSite = command(
  'deleteCloudOrCustomDesignerSite',
  async (id: string, click?: Event) => {
    click?.stopPropagation();
    const bookmarks = getCustomDesignerSites();
    const shared = ownShared(id);
    const at = bookmarks.findIndex((site) => site.id === id);
    // With no bookmark found, `at` is -1 and `bookmarks[-1]` is undefined, so the shared site is
    // taken.
    const site = bookmarks[at] ?? shared;
    if (!site) return;
    if (bookmarks[at]) saveCustomDesignerSites(without(bookmarks, id));
    if (shared) keepShared(without(board.get().shared, id));
    // The oldest entries fall out: with 20 deleted sites kept, the 21st pushes out the first.
    board.patch({ deleted: [...board.get().deleted, { site, at }].slice(-MOST_DELETED) });
    renderDesignerSitesGrid();
    // A mere bookmark was never in the shared list here, so it counts as gone without asking the
    // cloud.
    const isGone = !shared || (await takeBack(shared));
    sayTakenBack(isGone, '🗑️ 사이트가 삭제되었습니다.', '🗑️ 내 목록에서 삭제했습니다.');
  },
);

/** Puts the site back that was deleted last: a shared one is seen by the members again. */
export async function restoreDeletedSite(): Promise<void> {
  const { deleted } = board.get();
  const last = deleted.at(-1);
  if (!last) return;
  const { site, at } = last;
  // `asOwn` marks bookmarks as custom, which brings them back to their old place. If the list has
  // become shorter than `at`, `toSpliced` puts the site at the end.
  const isStored = site.isCustom
    ? saveCustomDesignerSites(getCustomDesignerSites().toSpliced(at, 0, site))
    : addShared(site);
  if (!isStored) return showToast(NOT_STORED, 'error');
  // The entry is dropped only once the site is stored again, so a refused restore can be repeated.
  board.patch({ deleted: deleted.slice(0, -1) });
  renderDesignerSitesGrid();
  const success = `♻️ [${site.name}] 사이트를 되살렸습니다.`;
  if (site.isCustom) showToast(success, 'success');
  else await share(site, success);
}

export const toggleDesignerSiteFav = command('toggleDesignerSiteFav', (id: string, click?: Event) => {
  click?.stopPropagation();
  const favourites = getFavDesignerSitesSet();
  // `delete` tells whether the id was there, so one call both removes it and decides the direction
  // of the toggle.
  const wasFavourite = favourites.delete(id);
  if (!wasFavourite) favourites.add(id);
  if (!saveFavDesignerSitesSet(favourites)) return showToast(NOT_STORED, 'error');
  renderDesignerSitesGrid();
  if (wasFavourite) showToast('☆ 즐겨찾기 고정이 해제되었습니다.');
  else showToast('⭐ 상단 즐겨찾기 사이트로 고정되었습니다!', 'success');
});
