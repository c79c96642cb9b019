/** The page has no elements for these boards, so the tests bring them. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { device } from '../../../cloud/server/devices.ts';
import { type Cloud, startCloud } from '../../../cloud/server/index.ts';
import { openPage, run, says } from '../../../test/page';

/**
 * One cloud serves the whole run, so rows that a test leaves behind can be seen by the tests after
 * it.
 */
let cloud: Cloud;
beforeAll(async () => {
  cloud = await startCloud();
});
afterAll(() => cloud.stop());

const PLACES = [
  'dph-lounge-list',
  'dph-lounge-compose-box',
  'dph-gallery-container',
  'dph-gallery-compose-box',
  'dph-trade-list',
  'dph-trade-region-bar',
  'dph-trade-compose-box',
  'dph-jobs-list',
  'dph-jobs-region-bar',
  'dph-jobs-compose-box',
];

/**
 * A test's own storage is spread last, so it can add to or replace the connection settings.
 */
async function openFirm(code: string, storage: Record<string, string> = {}) {
  const page = await openPage({
    now: 'real',
    storage: { zodaz_sb_url: cloud.url, zodaz_sb_key: cloud.anonKey, zodaz_workspace_id: code, ...storage },
  });
  // Waits until the page reports a connection, so later steps don't run into the offline paths.
  // The badge needn't be visible, only present.
  await page.waitForSelector('#sync-badge.online', { state: 'attached' });
  // This function runs inside the browser and can't see the test's variables, so the ids are
  // handed over as an argument.
  await page.evaluate((ids) => {
    const boards = document.createElement('section');
    // Laid over the whole page, so that nothing of the hub lies above the boards when a test
    // clicks.
    boards.style.cssText = 'position:fixed;inset:0;z-index:5000;overflow:auto;background:var(--bg-solid)';
    for (const id of ids) {
      const place = Object.assign(document.createElement('div'), { id });
      if (id.endsWith('compose-box')) place.className = 'hidden';
      boards.append(place);
    }
    document.body.append(boards);
  }, PLACES);
  return page;
}
/**
 * The locator is looked up anew at each use, so it stays good after a board is redrawn. The text
 * matches any part of a card.
 */
const card = (page: Page, text: string) =>
  page.locator('.dph-lounge-card, .dph-gallery-card', { hasText: text });

const PICTURE = `data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==`;

async function attach(page: Page, form: string) {
  // Only the part after the comma is base64; the data URL's prefix must be cut off before
  // decoding.
  const file = {
    name: 'a.png',
    mimeType: 'image/png',
    buffer: Buffer.from(PICTURE.split(',')[1]!, 'base64'),
  };
  await page.locator(`${form} input[type=file]`).setInputFiles(file);
  // The list item appears once the form has taken the picture in; submitting earlier could send
  // the post without it.
  await page.locator(`${form} .dph-compose-images li`).waitFor();
}

test('a trade post is read elsewhere as plain text, commented on, and gone with its picture once it is private', async () => {
  const [hanbit, bada] = [await openFirm('nv-trade-1'), await openFirm('nv-trade-2')];
  // Were any field put into the page as HTML, this would add an img element, which the image count
  // below would notice.
  const markup = '<img src=x onerror=alert(1)>';
  const form = '#dph-trade-compose-box';
  await run(hanbit, 'toggleTradeComposeForm', true);
  for (const field of ['title', 'price', 'contact', 'memo', 'nickname', 'subregion']) {
    await hanbit.fill(`#dph-trade-${field}`, markup);
  }
  await attach(hanbit, form);
  await hanbit.locator(form).getByText('게시글 등록하기').click();
  await says(hanbit, '전체 공유 게시판에 등록되었습니다');

  await run(bada, 'refreshPelmoTradePosts', true);
  await says(bada, '최신 글(5건) 동기화 완료');
  const post = card(bada, markup);
  // Just the attached picture. The markup typed into six fields has added no image.
  expect(await post.locator('img').count()).toBe(1);
  const picture = (await post.locator('img').getAttribute('src'))!;
  // The address is fetched directly, so the 404 further down proves that the file itself is gone
  // and not merely the card.
  expect((await fetch(picture)).status).toBe(200);
  await post.locator('.dph-post-title').click();
  const detail = bada.locator('#dph-post-detail-modal');
  // textContent returns the markup character for character, which it couldn't do if the markup had
  // become an element.
  expect(await detail.locator('#dph-detail-content').textContent()).toBe(
    `💰 희망 단가/조건: ${markup}\n\n📞 연락처/지원문의: ${markup}\n\n${markup}`,
  );
  await bada.fill('#dph-comment-input', '내일 가능합니다');
  await detail.getByText('등록', { exact: true }).click();
  await says(bada, '댓글이 등록되었습니다');

  // The comment was written on the other page; this refresh fetches comments along with posts, and
  // the card then counts 1.
  await run(hanbit, 'refreshPelmoTradePosts');
  await card(hanbit, markup).getByText('댓글 1').waitFor();
  await card(hanbit, markup).getByText('비공개(나만보기) 전환').click();
  await says(hanbit, '[나만보기 비공개 수첩]으로 전환했습니다');
  expect((await fetch(picture)).status).toBe(404);
  // The author's private copy carries the picture inline, so it outlives the uploaded file.
  expect(await card(hanbit, markup).locator('img').getAttribute('src')).toMatch(/^data:image/);
  await run(bada, 'closeModal', 'dph-post-detail-modal');
  await run(bada, 'refreshPelmoTradePosts');
  // The refreshed list replaces this page's cache, and the post that was taken back falls out of
  // it.
  await post.waitFor({ state: 'detached' });
});

test('a like from an old list neither changes nor revives a post', async () => {
  const author = await device(cloud);
  const id = crypto.randomUUID();
  const row = {
    id,
    workspace_id: '__pelmo_lounge_v1__',
    target_type: 'pelmo_gallery',
    target_id: id,
    action_type: 'GALLERY_POST',
    after_data: { title: '야간 채널', body: '첫 글' },
  };
  // Written straight to the cloud by another device, so the page under test is only a reader of
  // this post.
  await author.from('tq_audit_logs').insert(row);
  const page = await openFirm('nv-like');
  await run(page, 'refreshPelmoGalleryPosts');
  await card(page, '야간 채널').waitFor();
  // The body changes after the page has loaded its list. The page still holds the old text, so a
  // like that sent the whole post would undo the edit.
  await author.from('tq_audit_logs').upsert({ ...row, after_data: { title: '야간 채널', body: '고친 글' } });
  await card(page, '야간 채널').getByText('멋져요').click();
  await says(page, '공감했습니다');
  // The row names no likes, yet one like makes 2: a post without a count starts at 1.
  expect(await card(page, '야간 채널').getByText('멋져요').textContent()).toContain('2');
  const stored = async () =>
    (await author.from('tq_audit_logs').select('action_type, after_data').eq('id', id).single()).data;
  expect(await stored()).toMatchObject({ after_data: { body: '고친 글', likes: 2 } });
  await author.from('tq_audit_logs').upsert({ ...row, action_type: 'GALLERY_DELETE' });
  // The id is already in the liked set, so this click takes the like back, and the cloud answers
  // that the post is gone.
  await card(page, '야간 채널').getByText('멋져요').click();
  await says(page, '작성자가 내린 글입니다');
  // An exact match: the deleted record keeps no title or body, and the late click has added
  // neither text nor count.
  expect(await stored()).toEqual({ action_type: 'GALLERY_DELETE', after_data: { isDeleted: true } });
});

test('a full vault refuses the next post and keeps its form; a refused cloud is not called shared', async () => {
  // The new post has an id of its own, so all 200 count as others in keepPrivate, and that is
  // enough to be refused.
  const posts = Array.from({ length: 200 }, (_, i) => ({
    postId: `p${i}`,
    title: `메모 ${i}`,
    createdAt: '2026-01-01',
    images: [],
  }));
  const page = await openFirm('nv-full', { tekvo_pelmo_jobs_priv_v1: JSON.stringify(posts) });
  const form = page.locator('#dph-jobs-compose-box');
  await run(page, 'toggleJobsComposeForm', true);
  await page.fill('#dph-jobs-title', '시공 기사');
  await page.fill('#dph-jobs-memo', '경력 3년');
  await form.getByText('비공개(나만보기)').click();
  await form.getByText('구인·구직 등록하기').click();
  await says(page, '가득 찼습니다');
  expect(await page.inputValue('#dph-jobs-title')).toBe('시공 기사');
  // Only writes are refused. Reads still reach the cloud, so the page stays connected while the
  // post can't be shared.
  await page.route('**/tq_audit_logs?*', (route) =>
    route.request().method() === 'POST' ? route.fulfill({ status: 403, body: '{}' }) : route.continue(),
  );
  await form.getByText('전체공개').click();
  await form.getByText('구인·구직 등록하기').click();
  await says(page, '아직 공유되지 않았고');
  // The new post passes this filter, while the stored notes, which have no region, must not show.
  await run(page, 'setPelmoJobsRegion', '서울');
  await card(page, '경력 3년').waitFor();
  expect(await card(page, '메모 1').count()).toBe(0);
});

test("the lounge takes the firm's own price without the party, and gives a price to the quote", async () => {
  const page = await openFirm('nv-lounge');
  await run(page, 'renderPelmoLoungeList');
  expect(await page.locator('.dph-lounge-card').count()).toBe(9);
  await run(page, 'sharePurchaseStatementToPelmoLounge', 'nothing');
  await run(page, 'toggleLoungeComposeForm', true);
  await page.fill('#dph-lounge-title', '비 오는 날 작업');
  await page.locator('#dph-lounge-compose-box').getByText('비공개(나만보기)').click();
  await page.locator('#dph-lounge-compose-box').getByText('등록하기').click();
  // The exact text shows that nothing stands beside the title of a post without a price, not even
  // a 0.
  expect(await card(page, '비 오는 날 작업').locator('.dph-post-head').innerText()).toBe('비 오는 날 작업');
  await run(page, 'toggleLoungeComposeForm', true);
  await page.fill('#dph-lounge-title', '국산 모듈');
  await page.fill('#dph-lounge-price', '550원');
  await page.locator('#dph-lounge-compose-box').getByText('등록하기').click();
  await says(page, '[국산 모듈] 항목이 나만 보는 비공개 보관함에 저장되었습니다');
  await card(page, '국산 모듈').getByText('내 단가 사전에 담기').click();
  await card(page, '국산 모듈').getByText('내 단가 사전에 있음').waitFor();
  await run(page, 'openQuoteStatementManagerModal');
  await page.selectOption('#qsm-vat-mode', 'exclusive');
  await run(page, 'closeModal', 'quote-statement-manager-modal');
  await card(page, '국산 모듈').getByText('견적서에 바로 추가').click();
  await says(page, '견적 스튜디오에 즉시 추가되었습니다');
  // qsmItems is a global of the page; the cast only satisfies the type checker. The typed "550원"
  // has arrived as the number 550.
  const rows = await page.evaluate(() => (window as unknown as { qsmItems: object[] }).qsmItems);
  expect(rows).toMatchObject([{ name: '국산 모듈', unitPrice: 550, note: '펠모 참고단가' }]);
});
