import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openPage, run } from '../../../test/page';
import { paperDocuments, photograph } from '../../../test/paper-documents';
import { startProgram } from '../../../test/program';

const photo = paperDocuments.find(({ name }) => name === 'statement, shadowed photo')!;

async function readPhoto(page: Page) {
  await run(page, 'openOcrReceiptModal');
  await run(page, 'runOcrOnImageDataUrl', await photograph(page.context().browser()!, photo));
  expect(await page.inputValue('#ocr-total-amount')).toBe(photo.total.toLocaleString('en-US'));
  expect(await page.inputValue('#ocr-biz-no')).toBe(photo.bizNo);
}

test('a phone reads a photographed statement over plain HTTP', async () => {
  await readPhoto(await openPage({ phone: true, now: 'real' }));
});

test('the desktop program reads it without any network', async () => {
  const program = await startProgram();
  try {
    await readPhoto(program.page);
  } finally {
    await program.stop();
  }
});

test('a missing engine is said, and loaded again at the next scan', async () => {
  const page = await openPage({ now: 'real' });
  await page.route('**/assets/tesseract-kor*', (route) => route.abort(), { times: 1 });
  const image = await photograph(page.context().browser()!, photo);
  await run(page, 'openOcrReceiptModal');
  await run(page, 'runOcrOnImageDataUrl', image);
  await page.getByText('오프라인 보조 OCR 엔진 로드에 실패했습니다.').waitFor();
  await run(page, 'runOcrOnImageDataUrl', image);
  expect(await page.inputValue('#ocr-biz-no')).toBe(photo.bizNo);
});
