/** One order, from the photo on site to the month's statement and tax workbook, over a phone and two PCs. */
import fs from 'node:fs';
import { read, utils } from '@e965/xlsx';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { today } from '../src/core/values/dates';
import { uuid } from '../src/core/values/ids';
import { aClient, anEvent } from './fixtures';
import { type Office, startOffice } from './office';
import { rowsOn, run, says } from './page';
import { OWN_FIRM, paperDocuments, photograph } from './paper-documents';
import { readPdf } from './pdf';
import { DOOR, dragFinger, onScreen, SHOP_FRONT, SIGN } from './shop-front';

/** The printed documents and the reading of a photo take their time on a busy machine. */
const SLOW = { timeout: 120_000 };

/**
 * All four are filled once in beforeAll and shared. The tests are steps of one story: each needs
 * the rows that the earlier ones left behind, so they must run in this order and none can run
 * alone.
 */
let firm: Office;
let office: Page;
let workshop: Page;
let phone: Page;

const client = aClient({ client_name: '하늘카페', biz_number: '123-45-67890', email: 'cafe@shop.kr' });
const visit = anEvent({ title: '하늘카페 2호점 실측', client_name: '하늘카페', start_date: today() });
/**
 * The job's id is made by the app, so the tests find it by its price: 2,400,000 plus 10% tax of
 * 240,000 is 2,640,000. The result is undefined until the row has reached that page, hence the
 * polling.
 */
const jobOn = async (page: Page) =>
  (await rowsOn(page, 'events')).find(({ amount, is_deleted }) => amount === 2_640_000 && !is_deleted);

beforeAll(async () => {
  firm = await startOffice();
  [office, workshop, phone] = [firm.pcs[0].page, firm.pcs[1].page, firm.phone];
  const ofFirm = (row: object) => ({ ...row, workspace_id: 'hanbit' });
  const { created_at, updated_at } = visit;
  // The firm's own details are stored as a memo whose content is JSON. It borrows the time stamps
  // of the visit.
  const profile = { id: uuid(), scope: 'supplier_cfg', content: JSON.stringify(OWN_FIRM) };
  await run(office, 'batchUpsertToCloud', 'cal_clients', [ofFirm(client)]);
  await run(office, 'batchUpsertToCloud', 'cal_events', [ofFirm(visit)]);
  await run(office, 'batchUpsertToCloud', 'cal_memos', [ofFirm({ ...profile, created_at, updated_at })]);
});
// The firm is still undefined here if its start failed.
afterAll(() => firm?.stop());

test('a sign is measured on a photo of the site and becomes a quote', async () => {
  // This function runs inside the phone's page, where the picture can be drawn and turned into a
  // JPEG. Only the base64 after the comma of the data URL comes back.
  const picture = await phone.evaluate(async (source) => {
    const image = new Image();
    image.src = source;
    await image.decode();
    const canvas = Object.assign(document.createElement('canvas'), { width: 1600, height: 1000 });
    canvas.getContext('2d')!.drawImage(image, 0, 0);
    return canvas.toDataURL('image/jpeg').split(',')[1]!;
  }, SHOP_FRONT);
  const photo = { name: '현장.jpg', mimeType: 'image/jpeg', buffer: Buffer.from(picture, 'base64') };
  // The visit was written by the office PC. It must have reached the phone before it can be opened
  // there by its id.
  await expect.poll(() => rowsOn(phone, 'events')).toContainEqual(expect.objectContaining({ id: visit.id }));
  await run(phone, 'openEventModal', visit.id);
  await phone.setInputFiles('#evt-img-file-input', photo);
  await phone.getByText('📐실측').tap();

  const editor = phone.frameLocator('#mesuro-iframe');
  await editor.getByText('4점 기준점 측정').click();
  await editor.getByText('4점 직접 찍기').click();
  await editor.locator('.mesuro-canvas').scrollIntoViewIfNeeded();
  for (const { x, y } of await onScreen(editor, DOOR)) await phone.touchscreen.tap(x, y);
  await editor.getByText('🪟유리문/창 1000×2100').click();
  await editor.getByText('4점 원근 보정됨').waitFor();
  // Taps and drags go to points of the visible page, so the canvas is brought into view again
  // before the sign's corners are worked out.
  await editor.locator('.mesuro-canvas').scrollIntoViewIfNeeded();
  // Two opposite corners are enough: the finger is dragged along the diagonal.
  const [topLeft, , bottomRight] = await onScreen(editor, SIGN);
  await dragFinger(phone, [topLeft!, bottomRight!]);
  await phone.locator('#zrw-live-advisor', { hasText: '실측 1건 완료' }).waitFor({ state: 'attached' });
  // On a busy machine Chromium sometimes makes no click of a scripted tap that follows a drag.
  await phone.getByText('🧾 실측치수 → 견적작성').click();

  expect(await phone.inputValue('#qsm-client')).toBe('하늘카페');
  await phone.selectOption('#qsm-vat-mode', 'exclusive');
  // An earlier quote of another client supplies the unit price of 2,400,000. The tax is set to be
  // added on top, which gives the total that jobOn looks for.
  const earlier = Buffer.from('수신,미소치과\n견적일,2025-03-05\n품목,단가\n사각간판,2400000');
  await phone.setInputFiles('#qhi-web-file-inp', { name: '견적.csv', mimeType: 'text/csv', buffer: earlier });
  await phone.getByRole('button', { name: '참고단가 2,400,000원 적용' }).click();
  await phone.click('#btn-qsm-save-vault');
  await says(phone, '견적서가 [저장된 견적 보관함]에 저장되었습니다');
});

test('the office makes the quote a job, and a supplier’s statement its cost', async () => {
  await run(office, 'openQuoteStatementManagerModal');
  await office.locator('#qsm-vault-list').getByText('달력반영').click();
  await expect.poll(() => jobOn(workshop)).toMatchObject({ client_name: '하늘카페' });

  const { id } = (await jobOn(office))!;
  await run(office, 'openEventModal', id);
  await office.getByText('견적·명세서·영수증 OCR 자동입력').click();
  const [statement] = paperDocuments;
  const paper = await photograph(phone.context().browser()!, statement!);
  const buffer = Buffer.from(paper.split(',')[1]!, 'base64');
  await office.setInputFiles('#ocr-file-input', { name: '명세표.jpg', mimeType: 'image/jpeg', buffer });
  // The button appears only after the paper has been read, so the click gets the long timeout.
  await office.getByText('현재 일정 [매입·지출원가]로 자동 반영').click(SLOW);
  await office.click('#btn-save-event');
  await expect.poll(() => jobOn(workshop)).toMatchObject({ expense_amount: statement!.total });
});

test('a sentence to the assistant is its payment', async () => {
  await workshop.click('#ai-secretary-fab');
  await workshop.fill('#ais-input', '하늘카페 100만원 입금 처리해줘');
  await workshop.press('#ais-input', 'Enter');
  await workshop.locator('.ais-msg', { hasText: '2,640,000원 → 1,640,000원' }).waitFor();
  // 1,000,000 of 2,640,000 leaves 1,640,000 open, so the job is partly paid. The other PC is
  // asked, which shows that the payment has travelled.
  await expect.poll(() => jobOn(office)).toMatchObject({ payment_status: 'partial', paid_amount: 1_000_000 });
});

test('the month’s mail and tax workbook have these figures, and not what the firm has paid', async () => {
  await firm.saveMailAccount(firm.pcs[0]);
  await run(office, 'openPurchaseStatementManagerModal', '', 'sales');
  await run(office, 'openPsmBatchEmailModal');
  await office.click('text=✉️ 이메일OK만');
  await office.click('#pbe-send-btn');
  await office.click('#app-confirm-ok');
  await office.waitForSelector('#pbe-progress:has-text("일괄 발송 완료")', SLOW);
  // The address is the one given to the client at the top; it picks his mail out of those
  // received.
  const mail = firm.mailServer.received.find(({ recipients }) => recipients.includes('cafe@shop.kr'))!.mail;
  const text = readPdf(mail.attachments[0]!.content)
    .map((page) => page.text)
    .join('');
  expect(text).toMatch(/최종 미수\(청구\) 잔액₩ 1,640,000당기 발생 합계 \(VAT 포함\)₩ 2,640,000/);
  expect(text).toContain('4,000×900mm');
  // The cost was booked on this same job, so it could slip into the client's paper.
  expect(text).not.toMatch(/매입|427,900/);
  await run(office, 'closeModal', 'psm-batch-email-modal');

  await run(office, 'openPsmHometaxExcelModal');
  await office.click('text=☑️ 전체선택');
  await office.click('#htx-download-btn');
  // The wait for the download begins before the click, otherwise a quick download could be missed.
  const [file] = await Promise.all([office.waitForEvent('download'), office.click('#app-confirm-ok')]);
  await file.saveAs(`${firm.folder}/tax.xls`);
  const sheet = read(fs.readFileSync(`${firm.folder}/tax.xls`)).Sheets['엑셀업로드양식']!;
  // Rows are keyed by column letter, and reading starts at the seventh row, below the head of the
  // form.
  const invoices = utils.sheet_to_json<Record<string, unknown>>(sheet, { header: 'A', range: 6 });
  // Exactly one invoice is expected. It carries the client's number without hyphens and the full
  // price, 2,400,000 and 240,000, though part of it is paid.
  expect(invoices).toMatchObject([{ C: '2148730519', K: '1234567890', T: 2_400_000, U: 240_000 }]);
});
