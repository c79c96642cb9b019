/*
 * Drives the offline engine through the real studio, in a browser page and in the desktop program,
 * with photographs made from paper documents. A test opens the receipt window, hands over a
 * picture and then checks the fields that the scan has filled. The shared photo serves the
 * ordinary cases, while a sparse page and a blocked model file try the harder ones.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openPage, run, says, takeErrors } from '../../../test/page';
import { paperDocuments, photograph } from '../../../test/paper-documents';
import { startProgram } from '../../../test/program';

const photo = paperDocuments.find(({ name }) => name === 'statement, shadowed photo')!;

/**
 * The amount is compared as the field shows it, with commas between thousands. '18T 4x8' needs
 * Latin letters, which the Korean model lacks, so it also proves that the English model's findings
 * were put in.
 */
async function expectRead(page: Page) {
  expect(await page.inputValue('#ocr-total-amount')).toBe(photo.total.toLocaleString('en-US'));
  expect(await page.inputValue('#ocr-biz-no')).toBe(photo.bizNo);
  expect(await page.inputValue('#ocr-raw-text')).toContain('18T 4x8');
}
async function readPhoto(page: Page) {
  await run(page, 'openOcrReceiptModal');
  await run(page, 'runOcrOnImageDataUrl', await photograph(page.context().browser()!, photo));
  await expectRead(page);
}

test('a phone reads a photographed statement over plain HTTP, whichever way it lies', async () => {
  const page = await openPage({ phone: true, now: 'real' });
  await readPhoto(page);
  // What would be booked is in sight, although the picture fills the screen.
  const total = await page.locator('#ocr-total-amount').boundingBox();
  // The position counts from the top of the viewport, so the field must begin within the first 700
  // pixels without scrolling.
  expect(total!.y).toBeLessThan(700);
  for (const degrees of [90, 180]) {
    await run(page, 'rotateOcrCurrentImage', degrees);
    await expectRead(page);
  }
  // While it reads a page on its head, the engine's image library complains on the console.
  expect(takeErrors(page).filter((text) => !/^Error in (?:box|pix)/.test(text))).toEqual([]);
});

// So few words give little evidence of how the page lies, so this covers the engine's trying of
// other ways up when its confidence stays below 60.
test('a page of few words, far apart, is read upright', async () => {
  const page = await openPage({ now: 'real' });
  const rows = [
    ['품명', '규격', '수량', '비고'],
    ['PVC 바닥재', '3T', '46', ''],
    ['걸레받이', '', '38', ''],
    ['본드', '20kg', '2', ''],
  ];
  const cells = rows.map(
    (row) => `<tr>${row.map((cell) => `<td style="width:270px">${cell}</td>`).join('')}</tr>`,
  );
  const html = `<style>main { width: 1180px; font: 25px 'Noto Sans CJK KR'; padding: 300px 40px }</style>
    <main><h1 style="text-align:center">인 수 증</h1><p>2026-12-17　누리사인 귀하</p><table>${cells.join('')}</table>
    <p>상기 물품을 인수함</p><p style="text-align:right">리빙플로어 138-22-90148</p></main>`;
  // Only the page's content is replaced; everything else about the photograph stays as in the
  // shared one.
  const image = await photograph(page.context().browser()!, { ...photo, html });
  await run(page, 'openOcrReceiptModal');
  await run(page, 'runOcrOnImageDataUrl', image);
  expect(await page.inputValue('#ocr-raw-text')).toContain('138-22-90148');
  // What it reads on its side or head, the engine's image library complains of.
  takeErrors(page);
});

test('the desktop program reads it without any network', async () => {
  const program = await startProgram();
  try {
    // The program must be stopped even when an expectation fails, hence the `finally`.
    await readPhoto(program.page);
  } finally {
    await program.stop();
  }
});

test('a missing engine is said, and loaded again at the next scan', async () => {
  const page = await openPage({ now: 'real' });
  // Only the first request is aborted, so the second scan can succeed, provided that the failed
  // load was not kept.
  await page.route('**/assets/tesseract-kor*', (route) => route.abort(), { times: 1 });
  const image = await photograph(page.context().browser()!, photo);
  await run(page, 'openOcrReceiptModal');
  await run(page, 'runOcrOnImageDataUrl', image);
  await says(page, '오프라인 보조 OCR 엔진 로드에 실패했습니다.');
  await run(page, 'runOcrOnImageDataUrl', image);
  expect(await page.inputValue('#ocr-biz-no')).toBe(photo.bizNo);
});
