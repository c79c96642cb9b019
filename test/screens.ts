/** Every screen of the program with the demo firm's data, and the commands that lead there. */
import { demoFirm } from './demo-firm';

export type Step = [command: string, ...args: unknown[]];

const job = demoFirm().events.find(({ is_starred }) => is_starred)!.id;
const sales: Step = ['openPurchaseStatementManagerModal', '', 'sales'];

export const SCREENS: Record<string, Step[]> = {
  month: [],
  briefing: [['openDailyBriefingModal']],
  job: [['openEventModal', job]],
  'new-job': [['openEventModal']],
  route: [['openRouteModal']],
  'work-items': [['openWorkItemsModal']],
  trash: [['openTrashModal']],
  quote: [['openQuoteStatementManagerModal'], ['loadEventIntoQsmStudio', job]],
  'quote-sheet': [['openEventQuotePrintById', job]],
  supplier: [['openQuoteSupplierModal']],
  ledger: [sales],
  purchases: [['openPurchaseStatementManagerModal', '', 'purchase']],
  unpaid: [sales, ['openPsmUnpaidVendorsModal']],
  hometax: [sales, ['openPsmHometaxExcelModal']],
  'statement-mails': [sales, ['openPsmBatchEmailModal']],
  voucher: [['openErpVoucherModal']],
  settlement: [['openSettlementModal']],
  client: [['openClientHistoryModal', '금강건설']],
  bills: [['openGiroBillManagerModal']],
  capture: [['openOcrReceiptModal']],
  assistant: [['toggleAiSecretaryDrawer']],
  'key-wizard': [['openAiApiKeyWizard']],
  chat: [['toggleOfficeChatPanel', true]],
  measuring: [['openMesuroWorkspaceModal']],
  photos: [['openPhotoReportModal', job]],
  'photo-cards': [['openPhotoCardStudioModal', job]],
  proof: [['openDesignProofStudioModal', job]],
  calculators: [['openSignCalcPermitModal']],
  'quantity-studio': [['openZodazBoqStudioModal']],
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

export const PHONE_SCREENS: Record<string, Step[]> = {
  ...SCREENS,
  day: [['openMobileDaySheet']],
  themes: [['openMobileThemeSheet']],
};
