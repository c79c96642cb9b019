/*
 * Checks the board of sites, first its plain functions for merging, filtering and addresses, then
 * the whole path through real pages and a cloud server started for this run. The browser tests
 * open one page per firm, add sites through the form and follow them to another firm's page or
 * straight into the cloud's table. They cover sharing, hiding, deleting and restoring, a cloud
 * that refuses writes, and rows that are old or lost. All of them use the one cloud, so they keep
 * apart by firm codes and site names of their own.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { connect, device } from '../../../cloud/server/devices.ts';
import { type Cloud, startCloud } from '../../../cloud/server/index.ts';
import { openPage, run, says } from '../../../test/page';
import { DESIGNER_CURATED_SITES } from './curated';
import { type DesignerSite, filterSites, mergeSites, webAddress } from './site';

let cloud: Cloud;
beforeAll(async () => {
  cloud = await startCloud();
});
afterAll(() => cloud.stop());

/**
 * The name equals the id unless overridden, so a search can also hit the id given here.
 */
const site = (id: string, url: string, more: Partial<DesignerSite> = {}): DesignerSite => ({
  id,
  url,
  cat: 'ko_font',
  name: id,
  ...more,
});

// The own twins differ only in case, and both stay, since own sites aren't checked against each
// other. The shared address has a slash at the end and counts as a different one.
test('a site hides those further down with the same address, and favourites stand first', () => {
  const all = mergeSites({
    own: [site('own', 'https://NOONNU.cc'), site('twin', 'https://noonnu.cc')],
    shared: [
      site('shared', 'https://noonnu.cc/', { nickname: '부산 Kim' }),
      site('again', 'https://noonnu.cc/'),
    ],
    curated: DESIGNER_CURATED_SITES,
  });
  const show = (category: string, query = '') =>
    filterSites(all, { category, query, favourites: new Set(['shared', 'site_freepik']) }).map(
      ({ id }) => id,
    );
  // Two own sites and one shared site make 3, as the second shared one repeats the first. One
  // curated site drops out because its address is taken by then.
  expect(all).toHaveLength(3 + DESIGNER_CURATED_SITES.length - 1);
  // Favourites keep their merged order among themselves, so the shared one precedes the curated
  // one. The rest follows, beginning with the own sites.
  expect(show('all').slice(0, 4)).toEqual(['shared', 'site_freepik', 'own', 'twin']);
  // Category and search must both match, and the nickname is searched as written: the romanised
  // city name doesn't find the Korean one.
  expect(show('fav', 'busan')).toEqual([]);
  // The search is trimmed and put in lower case, so it becomes kim and hits the nickname.
  expect(show('all', ' KIM ')).toEqual(['shared']);
});

test.each([
  ['sign.kr', 'https://sign.kr'],
  ['HTTP://sign.kr', 'HTTP://sign.kr'],
  ['javascript:alert(1)', 'https://javascript:alert(1)'],
])('%s opens as %s', (typed, opened) => expect(webAddress(typed)).toBe(opened));

/**
 * The firm's code becomes the workspace id, and the cloud's address and key come from the server
 * started above. Two codes give two firms on one cloud.
 */
const openFirm = async (code: string) => {
  const page = await openPage({
    now: 'real',
    storage: { zodaz_sb_url: cloud.url, zodaz_sb_key: cloud.anonKey, zodaz_workspace_id: code },
  });
  // The hub is opened only once the page is connected. The badge needs to exist, not to be
  // visible.
  await page.waitForSelector('#sync-badge.online', { state: 'attached' });
  await run(page, 'openDesignerPelmoHubModal', 'lounge');
  return page;
};
const cards = (page: Page) => page.locator('.dph-site-card');
/**
 * The text may stand anywhere in the card, so a name that is part of another card's text would
 * match both.
 */
const card = (page: Page, name: string) => cards(page).filter({ hasText: name });

async function add(page: Page, name: string, url: string) {
  await page.getByText('디자인소스·사이트 등록', { exact: false }).first().click();
  // The form focuses the name field itself. Typing before that would send the keys elsewhere, and
  // Tab then leads on to the address field.
  await page.locator('#dph-new-site-name:focus').waitFor();
  await page.keyboard.type(name);
  await page.keyboard.press('Tab');
  await page.keyboard.type(url);
  // Nickname and description get the name too, so one text shows up in three places of the card.
  for (const field of ['nick', 'desc']) await page.fill(`#dph-new-site-${field}`, name);
  await page.getByText('전체공개 (모두와 사이트 공유)').click();
  await page.getByText('사이트 등록하기').click();
}

test('a shared site appears at the other firm as plain text, and is gone there once it is private', async () => {
  const [hanbit, bada] = [await openFirm('nv-hanbit'), await openFirm('nv-bada')];
  expect(await cards(hanbit).locator('.dph-site-title').first().textContent()).toBe('눈누 (Noonnu)');
  await hanbit.fill('#dph-site-search', '');
  const markup = '<img src=x onerror=alert(1)>';
  await add(hanbit, markup, 'fonts.example');
  await says(hanbit, '실시간 공유되었습니다');

  await bada.getByText('공유사이트 새로고침').click();
  await says(bada, '공유 사이트(1곳) 동기화 완료');
  expect(await card(bada, markup).count()).toBe(1);
  // The hint to open stands where the author would have the buttons, so the reader's card offers
  // no deletion.
  expect(await card(bada, markup).getByText('열기 ↗').count()).toBe(1);
  // The three hits are the badge with the nickname, the title and the description. Had the markup
  // been taken as HTML, there would be no such text to find.
  expect(await card(bada, markup).getByText(markup).count()).toBe(3);
  const id = await card(bada, markup).getAttribute('data-site');
  // The function is called directly, since the card has no button for it. A member's site must
  // stay even then.
  await run(bada, 'deleteCloudOrCustomDesignerSite', id);
  expect(await card(bada, markup).count()).toBe(1);

  await card(hanbit, markup).getByText('비공개').click();
  await says(hanbit, '비공개 북마크로 전환했습니다');
  await bada.getByText('공유사이트 새로고침').click();
  await says(bada, '공유 사이트(0곳) 동기화 완료');
  // The message can come before the grid has been drawn again, hence the polling.
  await expect.poll(() => card(bada, markup).count()).toBe(0);
  expect(await card(hanbit, markup).getByText('나만보기').count()).toBe(1);
  // All that was typed is saved, so nothing is asked.
  await hanbit.keyboard.press('Escape');
  await hanbit.waitForSelector('#designer-pelmo-hub-modal > *', { state: 'detached' });
});

test('a deleted site comes back as it was, a shared one also at the other firm', async () => {
  const [author, reader] = [await openFirm('nv-eraser'), await openFirm('nv-neighbour')];
  await add(author, '바람글꼴', 'wind.example');
  await says(author, '실시간 공유되었습니다');
  await add(author, '구름글꼴', 'cloud.example');
  await card(author, '구름글꼴').getByText('비공개').click();
  await says(author, '비공개 북마크로 전환했습니다');
  const titles = () => cards(author).locator('.dph-site-title').allTextContents();
  // Both sides are sorted, so the comparison is about which sites are there, not where they stand.
  const before = (await titles()).sort();
  for (const name of ['바람글꼴', '구름글꼴']) await card(author, name).getByTitle('삭제').click();
  await says(author, '사이트가 삭제되었습니다');
  expect(await titles()).not.toEqual(expect.arrayContaining(['바람글꼴']));

  // The undo button names the latest deletion, so the sites come back in reverse order: the second
  // deleted is the first offered.
  await author.getByText('[구름글꼴] 삭제 되돌리기').click();
  await author.getByText('[바람글꼴] 삭제 되돌리기').click();
  await says(author, '[바람글꼴] 사이트를 되살렸습니다');
  expect((await titles()).sort()).toEqual(before);
  expect(await author.getByText('삭제 되돌리기').count()).toBe(0);
  expect(await card(author, '구름글꼴').getByText('나만보기').count()).toBe(1);
  await reader.getByText('공유사이트 새로고침').click();
  // Waiting for the shared site proves that the refresh has arrived. Only then does the missing
  // private one in the next step mean anything.
  await card(reader, '바람글꼴').waitFor();
  expect(await card(reader, '구름글꼴').count()).toBe(0);
});

test('while the cloud refuses writes nothing is called shared or hidden, and it is sent later', async () => {
  const page = await openFirm('nv-refused');
  // A separate connection looks into the table, so the refusal set up for the page doesn't touch
  // these reads.
  const reader = await device(cloud);
  const inCloud = async (title: string) => {
    const rows = reader.from('tq_audit_logs').select('action_type').eq('target_type', 'pelmo_site');
    return (await rows.eq('target_title', title)).data;
  };
  // Only POST is answered with 403. Reading still works, so a refresh succeeds while the writes
  // keep waiting.
  const writes = (isRefused: boolean) =>
    isRefused
      ? page.route('**/tq_audit_logs?*', (route) =>
          route.request().method() === 'POST' ? route.fulfill({ status: 403, body: '{}' }) : route.continue(),
        )
      : page.unroute('**/tq_audit_logs?*');
  await writes(true);
  await add(page, '산돌구름', 'sandoll.example');
  await says(page, '아직 공유되지 않았고');
  expect(await inCloud('산돌구름')).toEqual([]);
  await writes(false);
  // The refresh also sends what was held back; the site isn't typed or saved again.
  await page.getByText('공유사이트 새로고침').click();
  await expect.poll(() => inCloud('산돌구름')).toEqual([{ action_type: 'SITE_POST' }]);
  await says(page, '동기화 완료');

  await writes(true);
  await card(page, '산돌구름').getByText('비공개').click();
  await says(page, '다른 회원에게는 아직 보입니다');
  // The row is still in the cloud, so the message must not claim that the site is hidden.
  expect(await inCloud('산돌구름')).toHaveLength(1);
  await page.getByText('공유사이트 새로고침').click();
  // The site is now in the private list and still among the shared rows, yet it may show only
  // once.
  await expect.poll(() => card(page, '산돌구름').count()).toBe(1);
  // Nobody else has seen these.
  await add(page, '노을', 'dusk.example');
  // This site never reached the cloud, so the page can say at once that it is private. The
  // deletion below is likewise reported without a reservation.
  await card(page, '노을').getByText('비공개').click();
  await says(page, '[노을] 사이트를 나만 보는 비공개 북마크로 전환했습니다.');
  await add(page, '새벽', 'dawn.example');
  await card(page, '새벽').getByTitle('삭제').click();
  await says(page, '🗑️ 사이트가 삭제되었습니다.');
  // The line is back, and nobody does anything.
  await writes(false);
  // The scheduler's tick alone has to deliver the withdrawal, without a click on refresh.
  await run(page, 'runSchedulerTick');
  await expect.poll(() => inCloud('산돌구름')).toEqual([]);
  // The sites withdrawn before they were ever sent must not turn up now that writing works again.
  expect([await inCloud('노을'), await inCloud('새벽')]).toEqual([[], []]);
});

test('a removed site goes from the caches also when it is too old to be listed', async () => {
  const author = await device(cloud);
  // The date is part of the name, so the cards can be told apart by their year.
  const row = (id: string, created_at: string) => ({
    id,
    workspace_id: '__pelmo_lounge_v1__',
    target_type: 'pelmo_site',
    target_id: id,
    action_type: 'SITE_POST',
    after_data: { name: `site ${created_at}`, url: `https://${id}.example` },
    created_at,
  });
  const old = row(crypto.randomUUID(), '2020-01-01T00:00:00Z');
  // Nor does a row without an action or with an odd date keep the others from the list.
  const odd = { ...row(crypto.randomUUID(), '-infinity'), action_type: null };
  expect((await author.from('tq_audit_logs').insert([old, odd])).error).toBeNull();
  const page = await openFirm('nv-old');
  await card(page, 'site 2020').waitFor();
  // The newer rows push the one of 2020 out of the list that is read. Its card must stay, because
  // missing from the list doesn't mean removed.
  const newer = Array.from({ length: 140 }, () => row(crypto.randomUUID(), '2021-01-01T00:00:00Z'));
  await author.from('tq_audit_logs').insert(newer);
  await page.getByText('공유사이트 새로고침').click();
  await says(page, '동기화 완료');
  await card(page, 'site 2021').first().waitFor();
  expect(await card(page, 'site 2020').count()).toBe(1);
  // The same row is overwritten and keeps its date of 2020, so the removal is as old as the site
  // and has to be noticed all the same.
  await author.from('tq_audit_logs').upsert({ ...old, action_type: 'SITE_DELETE' });
  await page.getByText('공유사이트 새로고침').click();
  await card(page, 'site 2020').waitFor({ state: 'detached' });
});

test('a cloud that has lost the sites gets them again from the device that shared them', async () => {
  const [author, reader] = [await openFirm('nv-author'), await openFirm('nv-reader')];
  await add(author, '달빛글꼴', 'moon.example');
  await says(author, '실시간 공유되었습니다');
  await reader.getByText('공유사이트 새로고침').click();
  await card(reader, '달빛글꼴').waitFor();
  // The service key deletes the row outright. No SITE_DELETE remains, so the devices see a loss
  // and not a removal.
  const maker = connect({ url: cloud.url, anonKey: cloud.serviceKey }).from('tq_audit_logs');
  expect((await maker.delete().eq('target_title', '달빛글꼴')).error).toBeNull();

  // The reader refreshes first, while the cloud has no such row, and must still show the card.
  for (const page of [reader, author]) {
    await page.getByText('공유사이트 새로고침').click();
    await says(page, '동기화 완료');
    expect(await card(page, '달빛글꼴').count()).toBe(1);
  }
  // Exactly one row is expected: the site is sent again, but not twice.
  await expect
    .poll(async () => (await maker.select('id').eq('target_title', '달빛글꼴')).data)
    .toHaveLength(1);
});
