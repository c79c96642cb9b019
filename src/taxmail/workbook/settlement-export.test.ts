/*
 * Runs the dashboard's export in a real page and checks what the user gets: the dialogs, the
 * downloaded workbook and the closing toast. Each test opens a page with its own events, starts
 * the export by button or by command, and answers the dialogs in the order in which they appear.
 * The first test reads the saved file back with a separate spreadsheet library, so the written
 * bytes are tested along with the choice of sales.
 */
import fs from 'node:fs';
import { read, utils } from '@e965/xlsx';
import { expect, test } from 'vitest';
import { aClient, anEvent, TODAY } from '../../../test/fixtures';
import { openPage, run, toastsOn } from '../../../test/page';
import type { CalendarEvent } from '../../core/types';

/**
 * `fields` is spread last, so a test can replace even the client's name.
 */
const sale = (title: string, amount: number, quote: object, fields?: Partial<CalendarEvent>) =>
  anEvent({ title, amount, client_name: '하늘카페', quote_data: JSON.stringify(quote), ...fields });

// Of eleven events four become invoices. The return of 5,500 is taken off the banner's 55,000,
// which leaves 49,500, or 45,000 plus 4,500 tax; the 5,000 already paid changes nothing.
test("the dashboard's sales become a workbook with the amounts that the customers owe", async () => {
  const page = await openPage({
    clients: [aClient({ biz_number: '987-65-43210', email: 'a@sky.example || 음식점/카페' })],
    events: [
      sale(
        '[시공/설치] 하늘카페 간판',
        110_000,
        { vatMode: 'exclusive' },
        { vat_included: true, payment_status: 'paid', location: '현장 주소' },
      ),
      sale('발행한 일', 60_000, {}, { tax_invoice_status: 'issued' }),
      sale('다음 주 일', 90_000, {}, { start_date: '2026-03-20', end_date: '2026-03-20' }),
      sale('도서', 100_000, { vatMode: 'none', clientBizNo: '111-22-33333' }, { start_date: '2026-02-07' }),
      sale('배너', 55_000, {}, { client_name: '다온상사', payment_status: 'partial', paid_amount: 5000 }),
      sale('배너 반품', -5500, {}, { client_name: '다온상사' }),
      sale('교재', 30_000, { taxMode: 'no_vat' }),
      sale('전기이월', 900_000, { voucherType: 'opening_balance' }),
      sale('작년 일', 80_000, {}, { start_date: '2025-12-30', end_date: '2025-12-30' }),
      sale('취소된 일', 70_000, {}, { is_deleted: true }),
      sale('자재', 20_000, {}, { payment_status: 'expense' }),
    ],
  });
  await run(page, 'openSettlementModal');
  await page.selectOption('#settle-period-filter', 'current_year');
  const button = page.getByRole('button', { name: '🏛️ 홈택스 엑셀' });
  await button.click();
  // The one sale already marked as issued brings up this question before the items are shown.
  expect(await page.textContent('#app-confirm-modal')).toContain('처리가 끝난 1건이 목록에 있습니다');
  await page.click('#app-confirm-ok');
  await page.waitForSelector('#app-confirm-modal >> text=계산서에 적힐 품목 (4건)');
  // The wait for the download has to begin before the click, or the event could pass unnoticed.
  const [download] = await Promise.all([page.waitForEvent('download'), page.click('#app-confirm-ok')]);

  expect(download.suggestedFilename()).toBe(`홈택스_전자세금계산서_일괄발급_${TODAY}.xls`);
  const sheet = read(fs.readFileSync(await download.path())).Sheets['엑셀업로드양식']!;
  // A range of 6 counts from zero, so reading starts at row 7, below the headers, and the keys are
  // column letters.
  const rows = utils.sheet_to_json<Record<string, unknown>>(sheet, { header: 'A', range: 6 });
  expect(rows.map(({ X, B, W, K, P, T, U, BG }) => [X, B, W, K, P, T, U, BG])).toEqual([
    ['간판', '20260310', '10', '9876543210', '음식점', 100_000, 10_000, '01'],
    ['배너', '20260310', '10', '', undefined, 45_000, 4500, '02'],
    ['교재', '20260310', '10', '9876543210', '음식점', 30_000, 0, '02'],
    ['도서', '20260207', '07', '1112233333', '음식점', 100_000, 0, '02'],
  ]);
  // The event's location is where the work was done, so it must not appear as the buyer's address.
  expect(rows.map(({ O }) => O).filter(Boolean)).toEqual([]);
  // Two invoices carry 987-65-43210, yet the toast names it once.
  expect(await toastsOn(page)).toContain(
    '🏛️ 정식 BIFF8 홈택스 엑셀(4건 · 59열) 저장 완료! (공급자 사업자번호 미등록 · 잘못 적힌 사업자번호: 하늘카페 987-65-43210, 하늘카페 111-22-33333 · 거래처 사업자번호 미등록 1건 노란색 표시 · 거래처 대표자명 미등록 3건, 채워서 올리세요 · 거래처 사업장 주소 미등록 3건)',
  );
});

test('a period without sales exports nothing, not the sales of other periods', async () => {
  const page = await openPage({
    events: [sale('작년 일', 80_000, {}, { start_date: '2025-12-30', end_date: '2025-12-30' })],
  });
  await run(page, 'exportHometaxBulkExcel');
  expect(await toastsOn(page)).toEqual([expect.stringContaining('내보낼 매출(청구) 내역이 없습니다')]);
});

test.each([
  [0, '내보낼 매출(청구) 내역이 없습니다'],
  [101, '101건 노란색 표시 · 홈택스 1회 최대 100건 제한 주의)'],
])('with %i sales it says "%s"', async (count, text) => {
  const page = await openPage({
    events: [anEvent(), ...Array.from({ length: count }, () => sale('간판', 1100, {}))],
  });
  // Not awaited yet: with sales present, the command stays pending until the dialog below is
  // answered.
  const exporting = run(page, 'exportHometaxBulkExcel');
  if (count) await page.click('#app-confirm-ok');
  await exporting;
  expect(await toastsOn(page)).toContainEqual(expect.stringContaining(text));
});
