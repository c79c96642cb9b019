/** What only the lounge does: prices from the firm's own papers, and posts that become items or bookmarks. */

import { isGiroBillEvent, isPurchaseStatementEvent } from '../../books/rules/classify';
import { getPurchaseStatementDetails } from '../../books/rules/ledger/details';
import { getEventQuoteData } from '../../core/data/quote-data';
import { findRow } from '../../core/data/rows';
import { readFirmList, writeFirmList } from '../../core/device/firm-lists';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import { hasFinancePermission } from '../../core/user/rights';
import { now } from '../../core/values/dates';
import { formatAmount, formatWon } from '../../core/values/money';
import { mayUseStudio } from '../../quotes/studio/rights';
import { putIntoQuote } from '../../signtools/calculators/calculator';
import { closeModal, copyWithFeedback } from '../../ui';
import { NOT_STORED } from '../records/messages';
import {
  getCustomDesignerSites,
  getFavDesignerSitesSet,
  HUB_MODAL,
  openDesignerPelmoHubModal,
  renderDesignerSitesGrid,
  saveCustomDesignerSites,
  saveFavDesignerSitesSet,
} from '../sites/sites';
import type { Compose } from './compose';
import { DETAIL_MODAL } from './detail';
import { type CommunityPost, contentOf } from './post';

// --- From the firm's papers, without the party's name ---

export interface OwnItem {
  name: string;
  spec: string;
  unitPrice: number;
  isPurchase: boolean;
}

/**
 * Counts different name and price pairs, not papers.
 */
const MOST_ITEMS = 30;
/**
 * Tested against an item's name to choose the category: '채널 간판' becomes `price_outsource`, a name
 * without any of these words `price_material`.
 */
const OUTSOURCED = /스카이|크레인|채널|출력|시트|실사|철거|프레임|갈바/;
/**
 * The list for purchase statements isn't the same: it has 시공 but neither 시트 nor 프레임, so '시트' is a
 * material here and outsourced work above.
 */
const BOUGHT_OUTSOURCED = /스카이|크레인|채널|출력|실사|철거|갈바|시공/;

/** Items that the firm has quoted or bought last, each price once. */
export function ownItems(): OwnItem[] {
  const items = new Map<string, OwnItem>();
  // Without the right to see finances the list is empty, and `LedgerItems` then shows nothing.
  if (!hasFinancePermission()) return [];
  for (const event of state.events) {
    if (event.is_deleted || !event.quote_data || isGiroBillEvent(event)) continue;
    for (const item of getEventQuoteData(event).items) {
      const name = String(item?.name ?? '').trim();
      // What isn't a number, such as '1,200' with its comma, becomes 0 and is skipped below.
      const unitPrice = Number(item?.unitPrice) || 0;
      // The spec isn't part of the key. 'LED' and 'led' at 1200 are one item, with the spelling
      // and spec of the first; the same name at 1300 is a second item.
      const key = `${name.toLowerCase()} ${unitPrice}`;
      if (!name || unitPrice <= 0 || items.has(key)) continue;
      const spec = String(item.spec ?? '').trim() || '1식';
      items.set(key, { name, spec, unitPrice, isPurchase: isPurchaseStatementEvent(event) });
      // Stops reading events as soon as the list is full, so the order of `state.events` decides
      // which items get in.
      if (items.size === MOST_ITEMS) return [...items.values()];
    }
  }
  return [...items.values()];
}

export function prefillFrom({ draft }: Compose, item: OwnItem | undefined): void {
  // The select's placeholder ends up here with no item, and the draft stays as it was.
  if (!item) return;
  draft.set({
    title: item.name,
    spec: item.spec,
    price: String(item.unitPrice),
    category: OUTSOURCED.test(item.name) ? 'price_outsource' : 'price_material',
  });
  showToast(`📋 [${item.name}] 품목·단가만 안전하게 불러왔습니다! (거래처명·장부내역 제외)`);
}

/** Needs the form: without it nothing could be checked before it is shared. */
export function prefillFromPurchase(compose: Compose, eventId: string): void {
  const event = findRow('cal_events', eventId);
  // All conditions are checked before the first modal is closed, so a refused call leaves the
  // screen as it was.
  if (!event || event.is_deleted || !compose.hasBox() || !hasFinancePermission()) return;
  const { items, supplyAmount, totalAmount } = getPurchaseStatementDetails(event);
  // Only the first line of the statement is used. Without any line the name is empty and the price
  // comes from the statement's sums.
  const { name = '', spec, unitPrice } = items[0] ?? {};
  closeModal('purchase-statement-manager-modal');
  openDesignerPelmoHubModal();
  compose.toggle(true);
  // The first amount that isn't 0 becomes the price: unit price 0, supply 50000 and total 55000
  // give '50000'. With no amount at all the field stays empty instead of showing 0.
  compose.draft.set({
    category: BOUGHT_OUTSOURCED.test(name) ? 'price_outsource' : 'price_material',
    title: name.trim(),
    spec: spec || '1식',
    price: String(unitPrice || supplyAmount || totalAmount || ''),
    text: '실매입 거래명세표 기준 참고 단가 공유 (거래처명 비공개)',
  });
  showToast(
    '🔒 매입처 상호·연락처는 자동 제외하고 [품목·규격·단가]만 안전하게 채웠습니다! 확인 후 [🚀 공유게시판 등록]을 눌러주세요.',
  );
}

// --- What a reader does with a post ---

export const copySummary = (post: CommunityPost) =>
  copyWithFeedback(summaryOf(post), {
    toast: '📋 공유게시글 내용이 클립보드에 복사되었습니다! 카톡이나 메모장에 붙여넣으세요.',
  });

/**
 * Empty fields and a price of 0 are falsy and drop out, so a post with only a title and a price
 * gives two lines. The content starts with a line break of its own, which leaves a blank line
 * before it.
 */
const summaryOf = (post: CommunityPost) =>
  [
    `📌 ${post.title}`,
    post.spec && `• 규격/단위: ${post.spec}`,
    post.unitPrice && `• 공유 단가: ${formatAmount(post.unitPrice)}원 (VAT별도)`,
    post.region && `• 지역: ${post.region}`,
    post.url && `• 참고 링크: ${post.url}`,
    contentOf(post) && `\n${contentOf(post)}`,
  ]
    .filter(Boolean)
    .join('\n');

const DICTIONARY = 'zodaz_shared_price_dict_v1';
/**
 * The title alone identifies an entry, without spaces and case: 'LED 모듈' and 'led모듈' share one.
 */
const keyOf = ({ title }: CommunityPost) => title.replace(/\s+/g, '').toLowerCase();

/**
 * `Object()` turns a missing list into an empty object, which `Object.entries` can read. In a Map
 * a title such as 'constructor' isn't found unless it was stored.
 */
const getPelmoSharedPriceDictMap = () =>
  new Map(Object.entries(Object(readFirmList(DICTIONARY)) as Record<string, unknown>));

/**
 * Also true when the entry came from another post with the same title, even at another price.
 */
export const isImported = (post: CommunityPost) => getPelmoSharedPriceDictMap().has(keyOf(post));

/** Adds the price to the firm's dictionary of shared prices, or takes it out. */
export function togglePrice(post: CommunityPost): void {
  // A post without a price can neither be added nor taken out.
  if (!post.unitPrice) return;
  const { postId, title, spec, unitPrice } = post;
  const prices = getPelmoSharedPriceDictMap();
  // `delete` tells whether the entry was there, so one call both removes it and decides the
  // direction of the toggle.
  const wasThere = prices.delete(keyOf(post));
  if (!wasThere)
    prices.set(keyOf(post), { postId, name: title, spec: spec || '1식', unitPrice, savedAt: now() });
  // The whole dictionary is written back, and success is reported only after the write has
  // succeeded.
  if (!writeFirmList(DICTIONARY, Object.fromEntries(prices))) {
    showToast(NOT_STORED, 'error');
  } else if (wasThere) showToast(`↩️ [${title}] 항목을 내 단가 사전에서 뺐습니다.`);
  else showToast(`⚡ [${title} · ${formatWon(unitPrice)}]을 내 단가 사전에 담았습니다.`, 'success');
}

export function sendToQuoteStudio(post: CommunityPost): void {
  // A refusal returns before either modal closes. The check also gets a callback that repeats this
  // call with the same post.
  if (!mayUseStudio(() => sendToQuoteStudio(post))) return;
  closeModal(DETAIL_MODAL);
  closeModal(HUB_MODAL);
  const { title, spec, unitPrice = 0 } = post;
  void putIntoQuote(
    { name: title, spec: spec || '1식', qty: 1, unitPrice, isAsTyped: true, note: '펠모 참고단가' },
    `🧾 [${title}] (${formatWon(unitPrice)}) 품목이 견적 스튜디오에 즉시 추가되었습니다!`,
  );
}

export function bookmark({ url, title, spec, memo }: CommunityPost) {
  if (!url) return;
  const sites = getCustomDesignerSites();
  // Addresses are compared letter by letter, so one with a slash added at its end counts as
  // another site.
  if (sites.some((site) => site.url === url))
    return showToast('이미 내 디자이너 사이트 모음에 저장된 주소입니다!');
  // The same id goes into the site and into the set of favourites, which is what ties the two
  // together.
  const id = `custom_lounge_${Date.now()}`;
  const site = {
    id,
    cat: 'ko_font',
    name: title,
    url,
    badge: '펠모 추천',
    desc: memo || spec || '디자인소스 북마크 추천 사이트',
    isCustom: true,
  };
  // The site is stored before its id becomes a favourite; otherwise a failed write would leave a
  // favourite that points to no site.
  if (!saveCustomDesignerSites([site, ...sites])) return showToast(NOT_STORED, 'error');
  saveFavDesignerSitesSet(getFavDesignerSitesSet().add(id));
  renderDesignerSitesGrid();
  showToast(`⭐ [${title}] 사이트가 내 [디자이너 필수 사이트 모음]에 즐겨찾기로 저장되었습니다!`, 'success');
}
