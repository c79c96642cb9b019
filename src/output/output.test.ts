/*
 * Drives the output commands in a real browser page and checks the files, toasts and host calls
 * that come out. Documents are built from plain coloured boxes, so a PDF can be read back as runs
 * of colour and compared with the heights in the style sheet. Phone tests replace the system's
 * share function, and desktop tests put a recording host on the window. Both replacements must be
 * in place before the command runs.
 */
import fs from 'node:fs';
import type { Page } from 'playwright-core';
import { PNG } from 'pngjs';
import { expect, test } from 'vitest';
import { USERS } from '../../test/fixtures';
import { openPage, run, toastsOn } from '../../test/page';

/**
 * The tall bar is marked as not for paper. If it were kept, it would add 900 px of blank space
 * wherever the body is what gets measured.
 */
const documentOf = (body: string, css = '') =>
  `<!DOCTYPE html><html><head><style>${css}</style></head><body><div class="no-print" style="height:900px">닫기</div>${body}</body></html>`;
const SHEET = documentOf(
  '<div class="a4-sheet"></div>',
  '.a4-sheet{width:794px;height:300px;background:#ff0000}',
);

const lastToast = async (page: Page) => (await toastsOn(page)).at(-1);
const hasConverter = (page: Page) => page.evaluate(() => 'html2pdf' in window);

async function downloadOf(page: Page, start: () => Promise<unknown>): Promise<Buffer> {
  // The wait is registered before the action starts; the other way round, a quick download could
  // be missed.
  const [download] = await Promise.all([page.waitForEvent('download'), start()]);
  return fs.readFileSync(await download.path());
}

/** A host whose methods give these answers and record their calls. */
const setHost = (page: Page, answers: Record<string, unknown>) =>
  page.evaluate((answers) => {
    // Each call of `setHost` installs a new list, so a later check sees only the calls made since
    // then.
    const calls: string[] = [];
    const methods = Object.entries(answers).map(([name, answer]) => [
      name,
      async () => calls.push(name) && answer,
    ]);
    // `push` returns the new length, which is at least 1, so the method goes on to give its
    // answer, even an undefined one.
    Object.assign(window, { calls, calendarApp: Object.fromEntries(methods) });
  }, answers);

/** The colours down the middle of each page's picture, as runs of [colour, CSS pixels]. */
function stripesOf(page: Page, pdf: Buffer) {
  // Latin-1 turns each byte into one character, so the pattern can look for the JPEG start bytes
  // and `btoa` accepts the match. The `s` flag lets the dot pass over newline bytes.
  const pictures = [...pdf.toString('latin1').matchAll(/stream\n(\xff\xd8.*?)\nendstream/gs)].map(
    ([, jpeg]) => btoa(jpeg!),
  );
  return page.evaluate(async (pictures) => {
    const pages: [string, number][][] = [];
    for (const picture of pictures) {
      const image = Object.assign(new Image(), { src: `data:image/jpeg;base64,${picture}` });
      await image.decode();
      // The canvas is one pixel wide and the picture is shifted left by half its width, so only
      // its middle column is drawn.
      const context = new OffscreenCanvas(1, image.height).getContext('2d')!;
      context.drawImage(image, -Math.round(image.width / 2), 0);
      const { data } = context.getImageData(0, 0, 1, image.height);
      const runs: [string, number][] = [];
      // Four bytes are one row of the column. The picture has two rows per CSS pixel, so each adds
      // 0.5: a 300 px cell gives 600 rows.
      for (let at = 0; at < data.length; at += 4) {
        // Names the strong channels: red gives 'r', white 'rgb'. The threshold absorbs JPEG noise.
        const colour = [...'rgb'].filter((_, channel) => data[at + channel]! > 128).join('');
        if (runs.at(-1)?.[0] === colour) runs.at(-1)![1] += 0.5;
        else runs.push([colour, 0.5]);
      }
      // Drops white paper and the thin mixed colours at edges, then rounds to tens, so 299.5
      // becomes 300.
      pages.push(
        runs
          .filter(([colour, height]) => colour !== 'rgb' && height > 3)
          .map(([colour, height]) => [colour, Math.round(height / 10) * 10]),
      );
    }
    return pages;
  }, pictures);
}

test('on a phone a long table becomes pages that repeat the head and cut no row, nor rows that belong together', async () => {
  const page = await openPage({ phone: true });
  expect(await hasConverter(page)).toBe(false);
  const row = '<tr><td></td></tr>';
  const tableOf = (rows: string) => `<table><thead><tr><th></th></tr></thead>${rows}</table>`;
  const table = tableOf(`<tbody>${row.repeat(5)}</tbody>`);
  // Alternating red and green keep neighbouring rows from merging into one run.
  const css = `.a4-sheet{width:794px} table{width:100%;border-spacing:0} th{height:50px;padding:0;background:#0000ff}
    td{height:300px;padding:0;background:#ff0000} tr:nth-child(even) td{background:#00ff00}`;
  expect(
    await run(page, 'shareHtmlAsKakaoPdf', documentOf(`<div class="a4-sheet">${table}</div>`, css), '원장'),
  ).toBe(true);
  // The head and three rows take 950 px. A fourth would need 1250, more than an A4 page of this
  // width holds, so it moves on below a repeated head.
  const pdf = await downloadOf(page, () => page.getByRole('button', { name: '📥 파일 저장' }).tap());
  expect(await stripesOf(page, pdf)).toEqual([
    [
      ['b', 50],
      ['r', 300],
      ['g', 300],
      ['r', 300],
    ],
    [
      ['b', 50],
      ['g', 300],
      ['r', 300],
    ],
  ]);

  await page.getByRole('button', { name: '🖼️ 이미지로 보내기' }).tap();
  await page.locator('#mobile-kakao-share-sheet img').waitFor();
  const png = PNG.sync.read(
    await downloadOf(page, () => page.getByRole('button', { name: '📥 파일 저장' }).tap()),
  );
  // The image is one piece at double scale: 794 × 2 wide and (50 + 5 × 300) × 2 high. Byte 400
  // starts pixel 100 of the top row, which lies in the blue head.
  expect([png.width, png.height, ...png.data.subarray(400, 403)]).toEqual([1588, 3100, 0, 0, 255]);
  // A third row would still fit at 950 px, but its group must stay whole, so both of its rows go
  // to the second page. Row colours start again with red in each group.
  const whole = tableOf(
    `<tbody>${row.repeat(2)}</tbody><tbody style="break-inside:avoid">${row.repeat(2)}</tbody>`,
  );
  const statement = await downloadOf(page, () => run(page, 'exportErpHtmlToPdf', documentOf(whole, css)));
  const halfOfIt = [
    ['b', 50],
    ['r', 300],
    ['g', 300],
  ];
  expect(await stripesOf(page, statement)).toEqual([halfOfIt, halfOfIt]);
  // The heading alone would fit below the 800 px paragraph, but not together with the table's head
  // and first row, so it moves on with them.
  const section = `<p style="height:800px;margin:0;background:#ff0000">글</p><h2 style="break-after:avoid;height:50px;background:#0000ff">집계</h2>${table}`;
  const report = await downloadOf(page, () => run(page, 'exportErpHtmlToPdf', documentOf(section, css)));
  expect((await stripesOf(page, report))[0]).toEqual([['r', 800]]);
  expect(await page.locator('#a4-export-sandbox-iframe, .html2pdf__overlay').count()).toBe(0);
});

test("the system's share dialog: cancelled is silent, refused offers the sheet, which tries without the text", async () => {
  const page = await openPage({ phone: true });
  // Each share call records its text, then fails with the next problem in the queue; the fourth
  // finds the queue empty and succeeds.
  await page.evaluate(`window.texts = []; window.problems = ['AbortError', 'NotAllowedError', 'TypeError'];
    navigator.share = async ({ text }) => { texts.push(text); if (problems.length) throw new DOMException('', problems.shift()); }`);
  expect(await run(page, 'shareHtmlAsKakaoPdf', SHEET, '원장', { coverMsg: '안내' })).toBe(false);
  expect(await page.locator('#mobile-kakao-share-sheet, .toast-success').count()).toBe(0);
  expect(await run(page, 'shareHtmlAsKakaoPdf', SHEET, '원장', { coverMsg: '안내' })).toBe(true);
  // This tap causes two calls: the third fails with the text, and the fourth goes through without
  // it, which closes the sheet.
  await page.tap('.send-now');
  await page.locator('#mobile-kakao-share-sheet').waitFor({ state: 'detached' });
  expect(await page.evaluate('texts')).toEqual(['안내', '안내', '안내', undefined]);
});

test.each(['shareHtmlAsKakaoPdf', 'copyHtmlAsKakaoImage'])(
  'a paper that %s has ready when somebody else has the phone is shown to nobody',
  async (share) => {
    const page = await openPage({ phone: true });
    await page.evaluate('window.shared = 0; navigator.share = async () => void shared++;');
    await run(page, 'openLoginModal');
    await page.selectOption('#login-user-select', USERS.staff.id);
    await page.evaluate(
      ([name, html]) => {
        const commands = window as unknown as Record<string, (html: string) => Promise<unknown>>;
        // The promise is not awaited before the login click, so the user changes while the paper
        // is still being made.
        const sharing = commands[name!]!(html!);
        document.getElementById('btn-do-login')!.click();
        return sharing;
      },
      [share, SHEET],
    );
    // Shows that the login took effect, without which the zeros below would prove nothing about a
    // change of user.
    expect(await page.textContent('#m-user-short-name')).toBe(USERS.staff.name);
    expect(await page.evaluate('shared')).toBe(0);
    expect(await page.locator('#mobile-kakao-share-sheet').count()).toBe(0);
  },
);

test('without the converter the print dialog is offered; when the frame fails, the page converts', async () => {
  const page = await openPage();
  await page.route('**/html2pdf*', (route) => route.abort());
  // A caller that wants the blob gets null and no dialog in its place.
  expect(await run(page, 'exportErpHtmlToPdf', SHEET, '원장', { returnBlob: true })).toBeNull();
  expect(await run(page, 'exportErpHtmlToPdf', SHEET, '원장')).toBe(true);
  expect(await lastToast(page)).toContain('[PDF로 저장]');
  await page.frameLocator('#inapp-a4-viewer-iframe').locator('.a4-sheet').waitFor();

  // The script can be fetched again, so the next export also shows that one failed load is not
  // final.
  await page.unroute('**/html2pdf*');
  // Makes the frame fail, while the viewer opened above still holds the document to download.
  await page.evaluate(`renderInIsolatedA4Iframe.wrap('test', () => Promise.reject(new Error('no frame')))`);
  const pdf = await downloadOf(page, () => run(page, 'downloadCurrentInAppViewerPdf'));
  expect(await lastToast(page)).toBe('📥 [원장.pdf] 다운로드가 완료되었습니다!');
  expect(await stripesOf(page, pdf)).toEqual([[['r', 300]]]);
});

test('on the desktop the host does the work, and its failures are told', async () => {
  const page = await openPage();
  await setHost(page, { saveHtmlAsPdf: { ok: false, error: '디스크 부족' } });
  expect(await run(page, 'exportErpHtmlToPdf', SHEET)).toBe(false);
  expect(await lastToast(page)).toBe('PDF 저장 오류: 디스크 부족');

  await setHost(page, {
    shareHtmlAsPdfClipboard: { ok: false, error: '멈춤' },
    saveHtmlAsPdf: { ok: true, filePath: 'a.pdf' },
  });
  // With copying made to fail, no toast may claim that something was copied.
  await page.evaluate(`copyTextSafe.wrap('test', async () => false)`);
  expect(await run(page, 'shareHtmlAsKakaoPdf', SHEET)).toBe(true);
  expect(await page.evaluate('calls')).toEqual(['shareHtmlAsPdfClipboard', 'saveHtmlAsPdf']);
  expect(await lastToast(page)).not.toContain('복사 완료');

  await setHost(page, {
    shareHtmlAsPdfClipboard: { ok: true, filePath: 'a.pdf', fileName: '원장.pdf' },
    startFileDrag: undefined,
    revealFileInFolder: { ok: false, error: '파일을 찾을 수 없습니다.' },
    copyHtmlAsImageClipboard: { ok: true, width: 840, height: 4200 },
  });
  await run(page, 'openErpPrintModal');
  await run(page, 'shareHtmlAsKakaoPdf', SHEET);
  const card = page.locator('#kakao-pdf-drag-card');
  // This sets the card's drag flag. The real click after it begins with a pointer press, which
  // clears the flag, so the folder is still asked for.
  await card.locator('.drag-handle').dispatchEvent('dragstart');
  await card.locator('.drag-handle').click();
  await card.getByText('⚠️ 파일을 찾을 수 없습니다.').waitFor();
  await card.getByRole('button', { name: '🖼️ 이미지 Ctrl+V' }).click();
  await card.getByText('✅ 이미지 복사 완료!').waitFor();
  expect(await page.evaluate('calls')).toEqual([
    'shareHtmlAsPdfClipboard',
    'startFileDrag',
    'revealFileInFolder',
    'copyHtmlAsImageClipboard',
  ]);
  expect((await toastsOn(page)).join()).toContain('앞부분만 담겼습니다');
  // The host made both the PDF and the picture, so the converter was never loaded.
  expect(await hasConverter(page)).toBe(false);
});
