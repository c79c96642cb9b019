/*
 * Checks the photo card studio on two levels. Tables of inputs pin down how defaultPair picks two
 * photos and what publicFacts lets through, without a page. The last test then drives a real page
 * through its commands and fields, and its steps build on each other: photos, texts and choices
 * made early decide the sizes, file names and headline expected later.
 */
import { expect, test } from 'vitest';
import { openPage, run, toastsOn } from '../../../test/page';
import { defaultPair, publicFacts } from './studio';

// The third row has neither a before nor a finished stage, so the first two photos are taken. In
// the fourth the before photo is second, which leaves the first as its partner.
test.each([
  [['시공 전', '시공 완료'], 0, 1],
  [['시공 완료', '시공 전', '세부 마감확인'], 1, 0],
  [['시공 중', '철거 · 기초작업'], 0, 1],
  [['시공 중', '시공 전'], 1, 0],
])('of %j the pair is %i and %i', (stages, before, after) => {
  expect(defaultPair(stages)).toEqual({ before, after });
});

// The last row has no flat number: the client alone makes the job private, and the house number
// goes.
test.each([
  ['하늘카페', '수원시 매탄로 12 1층', '하늘카페', '수원시 매탄로 12 1층'],
  ['현대아파트 101동 1203호 이영희', '수원시 매탄동 현대아파트 101동 1203호', '', '수원시 매탄동 현대아파트'],
  ['김사장님', '매탄동 현대아파트 101동 1203호', '', '매탄동 현대아파트'],
  ['이영희', '매탄로 12', '', '매탄로'],
])('of %s at %s a card names "%s" at "%s"', (client, location, name, place) => {
  expect(publicFacts({ client, location })).toEqual({ client: name, location: place });
});

/**
 * Encoded because a bare # in the colour would end the data URL's content.
 */
const photo = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="400" height="300"><rect width="100%" height="100%" fill="#a16207"/></svg>',
)}`;

test('a card follows the choices, and each pair of photos becomes a file', async () => {
  const page = await openPage();
  await run(page, 'openPhotoReportModal');
  await run(page, 'appendExternalPhotoToReport', photo, '시공 전', '');
  await run(page, 'openPhotoCardStudioModal');
  expect(await toastsOn(page)).toContainEqual(expect.stringContaining('최소 2장 이상의 사진'));
  // Makes five photos with the first one, which form two pairs; the fifth stays over.
  for (let i = 1; i < 5; i++)
    await run(page, 'appendExternalPhotoToReport', photo, i % 2 ? '시공 완료' : '시공 전', '');
  await page.fill('#pr-client', '하늘카페');
  await run(page, 'openPhotoCardStudioModal');
  expect(await page.inputValue('#pcs-headline')).toBe('[하늘카페] 고품격 맞춤 시공 전 · 후 비교');

  const label = page.locator('#pcs-canvas-spec-label');
  // Polls, since the card is drawn after its pictures and fonts have loaded.
  const expectSize = (size: string) => expect.poll(() => label.innerText()).toContain(size);
  await expectSize('1600 × 1060 px');
  await page.getByText('전체 스토리보드').click();
  await expectSize('1280 × 1866 px');
  expect(await page.locator('#pcs-before-idx').count()).toBe(0);
  await page.uncheck('#pcs-show-footer');
  await expectSize('1280 × 1774 px');

  await page.fill('#pcs-headline', '간판/어닝: "새 단장"');
  const names: string[] = [];
  // Listens before the click, so that the first download isn't missed.
  page.on('download', (download) => names.push(download.suggestedFilename()));
  await page.getByText('전체 사진 2세트').click();
  await expect
    .poll(() => names)
    .toEqual(['간판_어닝_ _새 단장__onyx_gold_세트1.png', '간판_어닝_ _새 단장__onyx_gold_세트2.png']);
  await run(page, 'closePhotoCardStudioModal');
  await page.fill('#pr-client', '금강건설');
  await run(page, 'openPhotoCardStudioModal');
  // The client has changed, but a headline typed by the user stays.
  expect(await page.inputValue('#pcs-headline')).toBe('간판/어닝: "새 단장"');
});
