/*
 * Tests the image feature from compression to clipboard and disk, mostly through a real page.
 * Pictures are drawn on a canvas inside the page and described by format and size, so the
 * assertions can tell which picture is shown. The viewer test is one long sequence in which each
 * step relies on the index, zoom and rotation left by the one before. Further tests cover badges,
 * the desktop program and the messages for dropped files.
 */
import fs from 'node:fs';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { askHost } from '../../test/bridge';
import { anEvent } from '../../test/fixtures';
import { openPage, rowsOn, run, says } from '../../test/page';
import { startProgram } from '../../test/program';
import type { compressImageToDataUrl } from '../core/values/compress';
import { getFileIconBadge } from './file-badge';

/** A camera's JPEG of this size, compressed as a picked file is. */
const pickPhoto = (page: Page, size: [number, number], ...args: [number?, number?]) =>
  page.evaluate(
    async ([[width, height], args]) => {
      const canvas = new OffscreenCanvas(width, height);
      const context = canvas.getContext('2d')!;
      // Scatters 3000 coloured squares so that the compressor gets real detail instead of a blank
      // area. The spots are the same on each run: on 4000x3000, i = 1 lands at 3919, 2729.
      for (let i = 0; i < 3000; i++) {
        context.fillStyle = `hsl(${i * 47} 70% ${(i * 31) % 100}%)`;
        context.fillRect((i * 7919) % width, (i * 104_729) % height, 40, 40);
      }
      const file = await canvas.convertToBlob({ type: 'image/jpeg' });
      // The function passed to `evaluate` runs in the browser, so it can't use this module's
      // imports and takes the compressor from the window.
      const page = window as unknown as { compressImageToDataUrl: typeof compressImageToDataUrl };
      return page.compressImageToDataUrl(file, ...args);
    },
    [size, args] as const,
  );

const describe = (page: Page, source: string) =>
  page.evaluate(async (src) => {
    // Until the picture is decoded, its width and height can't be relied on.
    const image = Object.assign(new Image(), { src });
    await image.decode();
    // "data:image/" has 11 characters, so the slice up to the semicolon leaves the format, such as
    // "webp".
    return `${src.slice(11, src.indexOf(';'))} ${image.width}x${image.height}`;
  }, source);

test('a picked photo is stored as a small WebP, and read as a large JPEG', async () => {
  const page = await openPage();
  // The sides come out smaller than the 1440 asked for: both are scaled by 0.31, to 1240x930.
  const stored = await pickPhoto(page, [4000, 3000], 1440, 0.99);
  expect(await describe(page, stored)).toBe('webp 1240x930');
  // Base64 writes three bytes as four characters, so three quarters of the length is about the
  // size in bytes.
  expect(stored.length * 0.75).toBeLessThan(106 * 1024);
  expect(await describe(page, await pickPhoto(page, [1000, 2000], 500))).toBe('webp 250x500');
  // The longer side becomes 1850 and the other 3000 * 1850 / 4000 = 1387.5, rounded to 1388.
  expect(await describe(page, await pickPhoto(page, [4000, 3000], 1850, 0.92))).toBe('jpeg 1850x1388');
});

test('the viewer steps, zooms, turns without changing the record, copies and saves', async () => {
  const event = anEvent({ title: '하늘/카페 시안' });
  const page = await openPage({
    events: [event],
    setUp: (context) => context.grantPermissions(['clipboard-read', 'clipboard-write']),
  });
  // The two sizes differ so that the checks below can tell the pictures apart.
  const image_data = JSON.stringify([await pickPhoto(page, [400, 300]), await pickPhoto(page, [200, 100])]);
  await run(page, 'upsertEventToCloud', { ...event, image_data });
  await run(page, 'openEventModal', event.id);
  // Index 9 is beyond the two pictures and is clamped to the last, hence "2 / 2장".
  await run(page, 'openEventGalleryLightbox', event.id, 9);
  const shown = async () => describe(page, (await page.getAttribute('#lightbox-img', 'src'))!);
  expect(await page.textContent('#lightbox-counter')).toBe('2 / 2장');

  await page.click('#lightbox-img');
  expect(await page.textContent('#lightbox-zoom-btn')).toBe('🔎 기본크기');
  // Stepping right from the last picture wraps to the first, and stepping also takes the zoom
  // back.
  await page.keyboard.press('ArrowRight');
  expect([await shown(), await page.textContent('#lightbox-zoom-btn')]).toEqual([
    'webp 400x300',
    '🔍 크게확대',
  ]);

  await page.getByText('우회전').click();
  // Turning is asynchronous, so the check polls. The sides swap from 400x300 to 300x400, and the
  // result is a JPEG.
  await expect.poll(shown).toBe('jpeg 300x400');
  expect((await rowsOn(page, 'events'))[0]!.image_data).toBe(image_data);

  // Left from the first picture wraps to the second, whose width of 200 is looked for in the
  // clipboard below.
  await page.keyboard.press('ArrowLeft');
  await page.keyboard.press('Control+KeyC');
  await says(page, '이미지가 클립보드에 복사되었습니다');
  const copiedWidth = await page.evaluate(async () => {
    const [item] = await navigator.clipboard.read();
    return (await createImageBitmap(await item!.getType('image/png'))).width;
  });
  expect(copiedWidth).toBe(200);

  // The wait has to start before the click, or a quick download could be missed.
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByTitle('내 PC에 파일로 저장').click(),
  ]);
  // The slash and the space of the title become underscores, and index 1 is written as 2.
  expect(download.suggestedFilename()).toBe('하늘_카페_시안_2.jpg');
  // A JPEG begins with the bytes ff d8, so this checks the content and not just the extension.
  expect(fs.readFileSync(await download.path()).toString('hex', 0, 2)).toBe('ffd8');

  // Escape closes only the viewer; the event's window beneath it stays open.
  await page.keyboard.press('Escape');
  expect([await page.isVisible('#image-lightbox-modal'), await page.isVisible('#event-modal')]).toEqual([
    false,
    true,
  ]);
});

// A bare extension works if it has its dot; unknown endings and a missing dot get the general
// badge.
test.each([
  ['견적.XLSX', '엑셀'],
  ['.hwpx', '한글HWP'],
  ['도면.dwg', '파일'],
  ['pdf', '파일'],
])('%s gets the badge %s', (name, label) => {
  expect(getFileIconBadge(name).label).toBe(label);
});

test('on the desktop a stored WebP reaches the host’s clipboard, and the disk as a JPEG', async () => {
  const program = await startProgram();
  // Registered right after the start, so that the program is stopped even if a later expectation
  // fails.
  onTestFinished(async () => void (await program.stop()));
  await run(program.page, 'openImageLightbox', await pickPhoto(program.page, [400, 300]));
  await program.page.click('#lightbox-img', { button: 'right' });
  await says(program.page, '일러스트레이터·포토샵·카톡·게시판에서');
  const clipboard = await askHost(program.page, 'readClipboardFiles');
  // Only the size is compared, since the format that comes back from the clipboard isn't what
  // matters here.
  expect(clipboard.ok && (await describe(program.page, clipboard.imageDataUrl))).toContain(' 400x300');

  const filePath = path.join(program.userDataDir, '현장.jpg');
  // The answer to the save dialog must be in place before the click that opens it.
  await program.standin.answerDialog({ filePath });
  await program.page.getByTitle('내 PC에 파일로 저장').click();
  await says(program.page, `이미지가 저장되었습니다: ${filePath}`);
  expect(fs.readFileSync(filePath).toString('hex', 0, 2)).toBe('ffd8');
});

const UNREAD = 'PNG나 JPG 파일인지 확인해 주세요.';
const ONLY_ONE = '나머지 1장은 첨부하지 않았습니다.';
// Each row names the command that opens a panel, its drop target and the expected messages.
// Without a last message, the test ends after the refused PDF.
test.each([
  ['the chat', 'toggleOfficeChatPanel', '#office-chat-input', UNREAD, ONLY_ONE],
  ['a post-it', 'renderAll', '#quick-memo-input', UNREAD, ONLY_ONE],
  ['the assistant', 'toggleAiSecretaryDrawer', '#ais-input', UNREAD, ONLY_ONE],
  [
    'the proof studio',
    'openDesignProofStudioModal',
    '#dps-drop-zone',
    '시안 이미지 1장을 불러오지',
    undefined,
  ],
])('%s says what it doesn’t take of the files dropped on it', async (_, open, target, refusal, onlyOne) => {
  const page = await openPage();
  await run(page, open);
  const drop = (...names: string[]) =>
    page.locator(target).evaluate(async (element, files) => {
      const canvas = new OffscreenCanvas(8, 8);
      // Chromium refuses to convert a canvas that has never had a context, so one is requested
      // though nothing is drawn.
      canvas.getContext('2d');
      const picture = await canvas.convertToBlob();
      const dataTransfer = new DataTransfer();
      for (const name of files) {
        const [content, type] = name.endsWith('.pdf') ? ['%PDF', 'application/pdf'] : [picture, 'image/png'];
        dataTransfer.items.add(new File([content!], name, { type: type as string }));
      }
      // It bubbles so that a handler on an enclosing element gets it too, and is cancelable as a
      // real drop is.
      element.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
    }, names);
  await drop('도면.pdf');
  await says(page, refusal);
  if (!onlyOne) return;
  await drop('a.png', 'b.png');
  await says(page, onlyOne);
  // A mixed drop: the message counts only the file that isn't a picture.
  await drop('c.png', '도면.pdf');
  await says(page, '사진이 아닌 파일 1개는 첨부하지 않았습니다.');
});
