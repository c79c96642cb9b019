/*
 * Drives the photo report through a browser page, from adding photos to the printed sheets.
 * Commands are called by name with `run`, clicks and typing go through the page itself, and the
 * results are read from the form, the stage pills and the viewer's iframe. The tests hold that
 * order, stages, captions and remarks reach the paper, that a person's own work on the photos
 * isn't replaced without a question, and that the draft survives a reload. Each test opens its own
 * page, but the steps inside a test build on one another, so their order matters.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { anEvent, TODAY } from '../../../test/fixtures';
import { reload } from '../../../test/loading';
import { openPage, run, says, toastsOn } from '../../../test/page';
import { pickJob } from '../../../test/pick-job';

/**
 * One plain rectangle of a known size, so that a test can check what scaling has made of it.
 */
const svg = (width: number, height: number) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><rect width="100%" height="100%" fill="#a16207"/></svg>`;
/**
 * The escaping is needed: the `#` of the fill colour would otherwise start a fragment and cut the
 * picture off.
 */
const dataUrl = (width: number, height: number) =>
  `data:image/svg+xml,${encodeURIComponent(svg(width, height))}`;
/**
 * A file as the file input takes it. The default is larger than the report keeps, and other
 * content stands in for a small or a broken picture.
 */
const photo = (name: string, content = svg(4000, 3000)) => ({
  name: `${name}.svg`,
  mimeType: 'image/svg+xml',
  buffer: Buffer.from(content),
});

const stagesOn = (page: Page) => page.locator('.report-photo .stage-pill').allTextContents();
/**
 * Adds photos with a stage that is given outright, so it doesn't count as guessed. They go in one
 * after the other, as each call appends to the list that the one before has left.
 */
const addPhotos = async (page: Page, count: number) => {
  for (let i = 0; i < count; i++)
    await run(page, 'appendExternalPhotoToReport', dataUrl(40, 30), '시공 전', '');
};

test('photos are added, put in order and printed as pages of a ledger', async () => {
  const page = await openPage();
  await run(page, 'openPhotoReportModal');
  // The broken file has an image type, so it passes the filter by type and fails only when it is
  // read. The other three must still arrive.
  await page.setInputFiles('#pr-file-input', [photo('a'), photo('b'), photo('broken', '<svg'), photo('c')]);
  await says(page, '📸 사진 3장이 사진대지에 추가되었습니다!');
  expect(await toastsOn(page)).toContainEqual(expect.stringContaining('사진 1장을 읽지 못했습니다'));
  const size = await page
    .locator('.report-photo img')
    .first()
    .evaluate((image: HTMLImageElement) => [image.naturalWidth, image.naturalHeight]);
  // The longer side is brought down to 1600, a factor of 0.4 for 4000 × 3000, which makes 1600 ×
  // 1200.
  expect(size).toEqual([1600, 1200]);

  // Another layout changes the stages that are handed out from now on, not those that photos
  // already have. The first three therefore keep the alternating stages of the pair layout.
  await page.selectOption('#pr-layout-mode', 'grid4');
  await addPhotos(page, 2);
  expect(await stagesOn(page)).toEqual([
    '#1 시공 전',
    '#2 시공 완료',
    '#3 시공 전',
    '#4 시공 전',
    '#5 시공 전',
  ]);
  // The four steps of the grid repeat, so the fifth photo, at position 4, starts again with the
  // first step. This also clears the mark of a guess, so printing below asks no question.
  await page.getByText('전·후 자동짝맞춤').click();
  expect(await stagesOn(page)).toEqual([
    '#1 시공 전',
    '#2 철거 · 기초작업',
    '#3 시공 중',
    '#4 시공 완료',
    '#5 시공 전',
  ]);
  // Moves the fourth photo behind the fifth. The caption then goes to the photo that has taken the
  // fourth place, and its angle brackets must come out on paper as text, not as markup.
  await page.getByTitle('뒤로 이동').nth(3).click();
  await page.getByLabel('사진 설명').nth(3).fill('정면 <채널간판>');
  await page.fill('#pr-note', '야간 점등 이상 없음');
  await page.getByText('A4 사진대지 보고서 미리보기').click();

  const sheets = page.frameLocator('#inapp-a4-viewer-iframe').locator('.a4-sheet');
  await sheets.nth(1).waitFor();
  // Five photos at four a sheet make two sheets. The remark belongs to the last one, where the
  // single photo also leaves a blank cell beside it.
  expect(await sheets.count()).toBe(2);
  expect(await sheets.first().innerText()).not.toContain('야간 점등');
  expect(await sheets.first().innerText()).toContain('정면 <채널간판>');
  const last = await sheets.last().innerText();
  for (const text of ['사진 #5', '비고 / 여백', '야간 점등 이상 없음', 'Page 2 / 2'])
    expect(last).toContain(text);

  // No update waits for it any more, but a phone may end the page while the paper is being sent.
  expect(await run(page, 'unsavedWork')).toEqual([]);
  await reload(page);
  await run(page, 'openPhotoReportModal');
  // Polls because the draft may come back a moment after the page has loaded.
  await expect.poll(() => stagesOn(page)).toHaveLength(5);
  expect(await page.inputValue('#pr-note')).toBe('야간 점등 이상 없음');
  expect(await run(page, 'unsavedWork')).toEqual([]);
});

test('which photos show the finished work is printed only when somebody says so', async () => {
  const page = await openPage();
  await run(page, 'openPhotoReportModal');
  await page.setInputFiles('#pr-file-input', [photo('a'), photo('b')]);
  await page.locator('.report-photo').nth(1).waitFor();
  // A stage chosen by hand is no longer a guess, so the answer below changes the second photo
  // alone.
  await page.getByLabel('공정 구분').first().selectOption('시공 중');
  await page.getByText('A4 사진대지 보고서 미리보기').click();
  await page.getByText('구분 없이 출력').click();
  const sheet = page.frameLocator('#inapp-a4-viewer-iframe').locator('.photos');
  // Each photo matches twice, once in its tag and once in the caption made from its stage. The
  // unsorted one has the bare stage as its caption.
  expect((await sheet.innerText()).match(/시공 전|시공 중|시공 완료|현장 사진/g)).toEqual([
    '시공 중',
    '시공 중',
    '현장 사진',
    '현장 사진',
  ]);
});

test('a job fills the report, and takes what came from it along when another one is chosen', async () => {
  const withPhotos = anEvent({
    title: '간판 교체',
    client_name: '하늘카페',
    image_data: JSON.stringify([dataUrl(40, 30), dataUrl(30, 40)]),
  });
  const without = anEvent({ title: '실측', client_name: '금강건설', location: '고양시' });
  // It falls on the same day as the jobs at the top of the list, so it would show among the first
  // three options if the staff member could see it.
  const secret = anEvent({ title: '비밀 작업', scope: 'personal', owner_id: 'x', owner_name: '다른 직원' });
  const old = anEvent({ title: '작년 간판', start_date: '2025-01-07' });
  const planned = Array.from({ length: 120 }, (_, n) =>
    anEvent({ title: `정기 점검 ${n}`, start_date: '2026-09-01', image_data: dataUrl(4, 3) }),
  );
  const page = await openPage({ role: 'staff', events: [...planned, old, without, withPhotos, secret] });
  await run(page, 'openPhotoReportModal');
  await page.click('#pr-event-select');
  expect((await page.locator('.combo-option').allTextContents()).slice(0, 3)).toEqual([
    `(${TODAY}) [금강건설] 실측`,
    `(${TODAY}) [하늘카페] 간판 교체 [📷사진 2장]`,
    '(2025-01-07) 작년 간판',
  ]);
  await pickJob(page, '#pr-event-select', '점검 119');
  expect(await page.inputValue('#pr-project')).toBe('정기 점검 119');
  // The photos of the job chosen before came from that job and nobody has touched them, so they
  // are replaced without a question.
  await pickJob(page, '#pr-event-select', '하늘카페 교체');
  expect(await stagesOn(page)).toEqual(['#1 시공 전', '#2 시공 완료']);
  await page.fill('#pr-note', '야간 점등 이상 없음');
  await pickJob(page, '#pr-event-select', '금강건설');
  expect(await stagesOn(page)).toEqual([]);
  expect(await page.inputValue('#pr-client')).toBe('금강건설');
  // A remark about one customer's job must not stay when the report turns to another's.
  expect(await page.inputValue('#pr-note')).toBe('');

  // Whoever closes the report to look something up finds it as it was.
  await run(page, 'openPhotoReportModal', withPhotos.id);
  await page.getByLabel('사진 설명').first().fill('낡은 어닝');
  await page.fill('#pr-location', '후문');
  await run(page, 'closePhotoReportModal');
  // A phone may have ended the page meanwhile.
  await reload(page);
  // Writing a caption has made the photos the user's own, and they haven't been printed, so they
  // count as unsaved work.
  await expect.poll(() => run(page, 'unsavedWork')).toEqual(['사진대지']);
  await run(page, 'openPhotoReportModal', withPhotos.id);
  expect(await page.getByLabel('사진 설명').first().inputValue()).toBe('낡은 어닝');
  expect(await page.inputValue('#pr-location')).toBe('후문');
  // A photo that the job has exchanged meanwhile is offered, though their number is the same.
  const exchanged = { ...withPhotos, image_data: JSON.stringify([dataUrl(40, 30), dataUrl(50, 40)]) };
  await run(page, 'upsertEventToCloud', exchanged);
  await run(page, 'closePhotoReportModal');
  // Not awaited yet: the command waits for the answer to its question, so awaiting it before the
  // click would never end.
  const reopened = run(page, 'openPhotoReportModal', withPhotos.id);
  await page.getByText('지금 사진 유지').click();
  await reopened;
  // Takes off the link alone. The report still knows whose photos it holds, so choosing the same
  // job again asks about the kept ones.
  await run(page, 'onSelectPhotoReportEvent', '');
  await pickJob(page, '#pr-event-select', '하늘카페');
  await page.getByText('지금 사진 유지').click();
  expect(await page.getByLabel('사진 설명').first().inputValue()).toBe('낡은 어닝');
  // Photos that are kept stay with their customer.
  for (const other of ['금강건설', '점검 119']) {
    await pickJob(page, '#pr-event-select', other);
    await page.getByText('지금 사진 유지').click();
    expect(await page.inputValue('#pr-client')).toBe('하늘카페');
    expect(await page.inputValue('#pr-event-select')).toContain('하늘카페');
  }
});

test('the form of a new job hands its photos to the report', async () => {
  const page = await openPage();
  await run(page, 'openEventModal', null, TODAY);
  await page.fill('#evt-title', '[시공/설치] 어닝 교체');
  await page.setInputFiles('#evt-img-file-input', photo('현장', svg(400, 300)));
  // The picture is read after the file is chosen, and the report can take over only what the form
  // already holds.
  await page.locator('#event-modal .image-strip img').waitFor();
  await page.click('#btn-output-menu');
  await page.getByRole('menuitem', { name: '사진대지' }).click();
  // The bracketed tag in front of the title isn't part of the project's name.
  expect(await page.inputValue('#pr-project')).toBe('어닝 교체');
  expect(await stagesOn(page)).toEqual(['#1 시공 전']);
});
