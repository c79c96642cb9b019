/** Opening the giro centre, choosing what it shows, and its ways out. */

import { captureDocument } from '../books/capture';
import { isDayText } from '../books/documents/giro-bill';
import { GIRO_CATEGORY_META, toGiroCategory } from '../books/documents/giro-categories';
import { showDay } from '../calendar/views';
import { command } from '../core/command';
import { emitter } from '../core/emitter';
import { showToast } from '../core/toast';
import { HOME_TAB, switchTab } from '../shell/navigation';
import { copyWithFeedback, showModal } from '../ui';
import { GIRO_MODAL, getFilteredGbmBills, giroView, NO_TICKS } from './listing';
import { giroCommand, giroDraft, startGiroVisit } from './quick-entry';

/**
 * An omitted issuer clears the issuer filter. startGiroVisit runs before showModal, so the entry
 * form is already prepared for the new visit when the modal appears.
 */
export const openGiroBillManagerModal = giroCommand('openGiroBillManagerModal', (issuer: string = '') => {
  giroView.patch({ gbmSelectedIssuer: issuer.trim() });
  startGiroVisit();
  showModal(GIRO_MODAL);
});

export const giroRedrawRequested = emitter();

/** The centre follows the rows and its filters by itself; this is for whoever changed something else. */
command('renderGiroBillManager', () => giroRedrawRequested.emit());

export const selectGbmIssuer = command('selectGbmIssuer', (name: string = '') => {
  const issuer = name.trim();
  // Ticks are dropped together with the filter change, so a batch action starts from rows ticked
  // in the new list.
  giroView.patch({ gbmSelectedIssuer: issuer, ...NO_TICKS });
  // An empty name lifts the issuer filter, and the draft then keeps the issuer it has.
  if (issuer) giroDraft.set({ issuer });
});

export const setGbmCategoryFilter = command('setGbmCategoryFilter', (category: string = '') =>
  giroView.patch({ gbmSelectedCategory: category || 'all', ...NO_TICKS }),
);

export const onGbmRowCheckChange = command('onGbmRowCheckChange', (id: string, isTicked: boolean) => {
  // The view's set is copied because NO_TICKS holds one Set that the resets share: adding to it in
  // place would leave the tick there after a reset.
  const ticked = new Set(giroView.get().gbmSelectedBillIds);
  ticked[isTicked ? 'add' : 'delete'](id);
  giroView.patch({ gbmSelectedBillIds: ticked });
});

export const toggleGbmSelectAll = command('toggleGbmSelectAll', (isTicked: boolean) => {
  // Selecting takes the rows that pass the filters now; clearing empties the whole set, ticks on
  // hidden rows included.
  const ids = isTicked ? getFilteredGbmBills().map(({ id }) => id) : [];
  giroView.patch({ gbmSelectedBillIds: new Set(ids) });
});

export const openGiroPaymentPortal = command('openGiroPaymentPortal', (category?: string): void => {
  const { portalUrl } = GIRO_CATEGORY_META[toGiroCategory(category)];
  // The window features keep the payment site from reaching this page through window.opener and
  // leave out the referrer.
  if (portalUrl) window.open(portalUrl, '_blank', 'noopener,noreferrer');
  else showToast('납부 사이트 주소가 설정되어 있지 않습니다.', 'warn');
});

export const openOcrForGiroBill = command('openOcrForGiroBill', () => {
  // 'all' is a filter value and no bill category, so giroCategory is left out of the capture
  // request for it.
  const { gbmSelectedIssuer: party, gbmSelectedCategory: category } = giroView.get();
  return captureDocument({ source: 'giro', party, ...(category !== 'all' && { giroCategory: category }) });
});

export const jumpToGiroCalendarDate = command('jumpToGiroCalendarDate', (date: string = '') => {
  const day = date.trim();
  // Checked before anything moves, so a missing or malformed day leaves the centre open with a
  // warning.
  if (!isDayText(day)) return showToast('이동할 납부기한 날짜 정보를 확인해 주세요.', 'warn');
  showDay(day);
  // This closes the centre too.
  switchTab(HOME_TAB);
  showToast(`📅 스케줄 달력 [${day}] 납부기한 날짜로 이동했습니다!`);
});

export const copyGiroFieldText = command(
  'copyGiroFieldText',
  async (text: string, label: string = '정보') => {
    if (!text) return;
    await copyWithFeedback(text, {
      toast: `📋 ${label}(${text})가 복사되었습니다! 은행 앱이나 납부창에 바로 붙여넣으세요.`,
      failure: '복사에 실패했습니다.',
    });
  },
);
