/** Every screen of the program with the demo firm's data, and the commands that lead there. */
import type { Page } from 'playwright-core';
import { demoFirm } from './demo-firm';

/** A command of the page, or what is clicked. */
type Step = [command: string, ...args: unknown[]] | string;

/**
 * Steps run in order, and a later one may need what an earlier one opened. A string is a selector:
 * the click waits until such an element is attached, visible or not. A command's promise is
 * dropped, so a caller that needs the finished screen must wait for it; only an error thrown at
 * once ends the call here.
 */
export async function openScreen(page: Page, steps: readonly Step[]) {
  for (const step of steps) {
    // Also when an earlier screen lies above it.
    if (typeof step === 'string') await page.dispatchEvent(step, 'click');
    // Not waited for: some end when their window is closed.
    else
      await page.evaluate(([command, ...args]) => {
        // A name with dots is walked from window: 'quoteAutoLearner.openLearningOcrModal' gives
        // window.quoteAutoLearner, then its function. That function is called apart from its
        // owner, so it can't count on "this".
        const run = command.split('.').reduce((owner: object, name) => Reflect.get(owner, name), window);
        (run as (...args: unknown[]) => unknown)(...args);
      }, step);
  }
}

/**
 * A picture that needs no server. The encoding is necessary because a bare # in the fill colour
 * would start the URL's fragment and cut the picture off.
 */
const photo = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="400" height="300"><rect width="100%" height="100%" fill="#a16207"/></svg>',
)}`;

/**
 * Taken from the demo data when the module loads, which fails if no job there is starred. A page
 * finds this job only if it was filled with the same demo events.
 */
const job = demoFirm().events.find(({ is_starred }) => is_starred)!.id;
/**
 * Shared first step: the windows that use it are opened with the sales ledger already there.
 */
const sales: Step = ['openPurchaseStatementManagerModal', '', 'sales'];

/**
 * Screens that desktop and phone have in common. The key is only a label for the caller. An empty
 * list, as for month, runs nothing and leaves the page as it is.
 */
const EVERYWHERE: Record<string, Step[]> = {
  month: [],
  briefing: [['openDailyBriefingModal']],
  job: [['openEventModal', job]],
  'new-job': [['openEventModal']],
  route: [['openRouteModal']],
  'work-items': [['openWorkItemsModal']],
  trash: [['openTrashModal']],
  quote: [['openQuoteStatementManagerModal'], ['loadEventIntoQsmStudio', job]],
  'price-memory': [['openQuoteStatementManagerModal'], 'text=AI 견적학습'],
  'quote-sheet': [['openEventQuotePrintById', job]],
  supplier: [['openQuoteSupplierModal']],
  ledger: [sales],
  purchases: [['openPurchaseStatementManagerModal', '', 'purchase']],
  unpaid: [sales, ['openPsmUnpaidVendorsModal']],
  hometax: [sales, ['openPsmHometaxExcelModal']],
  'statement-mails': [sales, ['openPsmBatchEmailModal']],
  'new-statement': [sales, ['toggleQuickPurchaseStatementForm']],
  voucher: [['openErpVoucherModal']],
  settlement: [['openSettlementModal']],
  client: [['openClientHistoryModal', '금강건설']],
  bills: [['openGiroBillManagerModal']],
  'new-bill': [['openGiroBillManagerModal'], ['toggleQuickGiroBillForm']],
  capture: [['openOcrReceiptModal']],
  assistant: [['toggleAiSecretaryDrawer']],
  'key-wizard': [['openAiApiKeyWizard']],
  chat: [['toggleOfficeChatPanel', true]],
  measuring: [['openMesuroWorkspaceModal']],
  photos: [['openPhotoReportModal', job]],
  'photo-cards': [
    ['openPhotoReportModal', job],
    ['appendExternalPhotoToReport', photo, '시공 전', ''],
    ['appendExternalPhotoToReport', photo, '시공 완료', ''],
    ['openPhotoCardStudioModal'],
  ],
  proof: [['openDesignProofStudioModal', job]],
  calculators: [['openSignCalcPermitModal']],
  permits: [['openSignCalcPermitModal'], 'text=허가·A/S 만기'],
  'quantity-studio': [['openZodazBoqStudioModal']],
  sites: [['openDesignerPelmoHubModal']],
  notices: [['openClientAdminNoteInbox']],
  manual: [['openUserManualModal']],
  workspace: [['openWorkspaceModal']],
  share: [['openWorkspaceShareCenter']],
  login: [['openLoginModal']],
  member: [['openUserModal']],
  agenda: [['switchTab', 'agenda']],
  mails: [['switchTab', 'email']],
  users: [['switchTab', 'users']],
  backups: [['switchTab', 'audit']],
  settings: [['switchTab', 'settings']],
};

/**
 * The tab is switched before the view's button is clicked.
 */
export const SCREENS: Record<string, Step[]> = {
  ...EVERYWHERE,
  'two-weeks': [['switchTab', 'calendar'], '[data-view="2weeks"]'],
  week: [['switchTab', 'calendar'], '[data-view="week"]'],
  day: [['switchTab', 'calendar'], '[data-view="day"]'],
};

/**
 * The key day exists here and in SCREENS with different steps, so it can't move into the shared
 * list.
 */
export const PHONE_SCREENS: Record<string, Step[]> = {
  ...EVERYWHERE,
  day: [['openMobileDaySheet']],
  themes: [['openMobileThemeSheet']],
};
