/** The manual's pictures, each taken from the built page with the demo firm's data. */
import type { Page } from 'playwright-core';
import type { PageOptions } from '../../test/browser';
import { demoFirm } from '../../test/demo-firm';

export interface Picture {
  /** Commands with their arguments, run in order. While the program lacks one, the picture is skipped. */
  run?: [name: string, ...args: unknown[]][];
  /** Whatever else brings the screen about. */
  prepare?: (page: Page) => Promise<unknown>;
  /** The element to show, in place of the whole window. */
  of?: string;
  options?: PageOptions;
}

const bigJob = demoFirm().events.find(({ is_starred }) => is_starred)!.id;
const openSales = ['openPurchaseStatementManagerModal', '', 'sales'] as [string, ...unknown[]];

export const PICTURES: Record<string, Picture> = {
  main: {},
  'display-menu': { prepare: (page) => page.click('#btn-titlebar-menu') },
  command: { options: { storage: { zodaz_theme: 'studio_command' } } },
  event: { run: [['openEventModal', bigJob]], of: '#event-modal .modal-box' },
  route: {
    run: [['openRouteModal']],
    of: '#route-modal .modal-box',
    options: { viewport: { width: 1180, height: 520 } },
  },
  'quote-studio': { run: [['openQuoteStatementManagerModal'], ['loadEventIntoQsmStudio', bigJob]] },
  'quote-sheet': {
    run: [['openEventQuotePrintById', bigJob]],
    options: { viewport: { width: 1180, height: 1000 } },
    of: '#inapp-a4-viewer-modal .modal-box',
  },
  assistant: {
    run: [
      ['toggleAiSecretaryDrawer'],
      ['handleUserCommand', '금강건설 미수금 얼마야?'],
      ['handleUserCommand', '내일 오후 2시 하늘카페 시공 50만원 일정 잡아줘'],
    ],
  },
  ocr: { run: [['openOcrReceiptModal'], ['runSampleOcrReceiptDemo']], of: '#ocr-receipt-modal .modal-box' },
  measuring: {
    run: [['openMesuroWorkspaceModal']],
    async prepare(page) {
      const editor = page.frameLocator('#mesuro-iframe');
      await editor.getByText('원근 샘플 사진 테스트').click();
      await editor.getByText('01 · 측면 원근 상가').click();
      await editor.getByText('4점 원근 보정됨').waitFor();
      const { x, y, width, height } = (await editor.locator('.mesuro-canvas').boundingBox())!;
      // The sign above the door, on the sample as it fits into the stage.
      const zoom = Math.min((width - 72) / 1280, (height - 72) / 900);
      const place = (left: number, top: number) =>
        [x + width / 2 + (left - 640) * zoom, y + height / 2 + (top - 450) * zoom] as const;
      await page.mouse.move(...place(332, 208));
      await page.mouse.down();
      await page.mouse.move(...place(908, 430), { steps: 3 });
      await page.mouse.up();
      await page.mouse.move(0, 0);
      // Its message has been read by then.
      await page.clock.runFor(3000);
    },
    of: '#mesuro-modal .modal-box',
  },
  proof: {
    run: [['openDesignProofStudioModal'], ['loadSampleDraftsIntoProofStudio']],
    // The fonts come before the first drawing.
    prepare: (page) => page.getByText('× 1848px').waitFor(),
    of: '#design-proof-studio-modal .modal-box',
  },
  ledger: { run: [openSales] },
  clients: { run: [['openClientHistoryModal', '금강건설']] },
  giro: { run: [['openGiroBillManagerModal']] },
  hometax: {
    run: [openSales, ['openPsmHometaxExcelModal'], ['_bulkSelectHtxVendors', 'all']],
    of: '#psm-hometax-excel-modal .modal-box',
  },
  mail: {
    run: [openSales, ['openPsmBatchEmailModal']],
    async prepare(page) {
      // As on a PC, which can send.
      await page.evaluate('window.calendarApp = { sendHtmlPdfEmail() {} }');
      await page.click('text=⚙️ 계정 설정 펼치기');
      await page.click('text=✉️ 이메일OK만');
    },
    of: '#psm-batch-email-modal .modal-box',
  },
  chat: { run: [['toggleOfficeChatPanel']] },
  'design-hub': {
    run: [['openDesignerPelmoHubModal']],
    of: '#designer-pelmo-hub-modal .modal-box',
    options: { viewport: { width: 1180, height: 640 } },
  },
  backups: {
    run: [['switchTab', 'audit']],
    prepare: (page) => page.getByText('일일자동백업').first().waitFor(),
  },
  phone: { options: { phone: true } },
  'phone-day': { run: [['openMobileDaySheet']], options: { phone: true } },
};
