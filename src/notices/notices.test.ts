/** Two firms on one cloud, and the program's maker who writes to them. */
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { connect } from '../../cloud/server/devices.ts';
import { type Cloud, startCloud } from '../../cloud/server/index.ts';
import { openPage, rowsOn, run, says } from '../../test/page';

let cloud: Cloud;
let maker: ReturnType<typeof connect>;
beforeAll(async () => {
  cloud = await startCloud();
  // The service key stands where the pages pass the anon key, since the maker writes to firms that
  // are not his own.
  maker = connect({ url: cloud.url, anonKey: cloud.serviceKey });
});
afterAll(() => cloud.stop());
// What is meant for all firms would reach those of the next test.
afterEach(() => maker.from('tq_audit_logs').delete().eq('workspace_id', 'direct_note'));

/** A firm that the cloud knows: before that it has no row to write a notice into. */
async function openFirm(code: string) {
  const page = await openPage({
    now: 'real',
    storage: { zodaz_sb_url: cloud.url, zodaz_sb_key: cloud.anonKey, zodaz_workspace_id: code },
  });
  // The badge need only be in the document, not visible, hence "attached". Without this wait a
  // test could update the firm's row before the firm has one.
  await page.waitForSelector('#sync-badge.online', { state: 'attached' });
  return page;
}

const write = async (row: object) => {
  const { error } = await maker.from('tq_audit_logs').insert(row);
  expect(error).toBeNull();
};
/**
 * Notes share one workspace_id whichever firm they are for, and the clean-up after each test
 * deletes by it. The addressee stands in target_id ("broadcast:all") or in
 * after_data.target_workspace_id.
 */
const noteRow = (id: string, target_id: string, after_data: object) => ({
  id,
  workspace_id: 'direct_note',
  target_type: 'admin_direct_note',
  target_id,
  after_data,
});
const popup = (page: Page) => page.locator('#client-admin-note-popup .modal-box');
const stored = async (id: string) =>
  (await maker.from('tq_audit_logs').select('action_type, after_data').eq('id', id).single()).data!;

test('a note to one firm is shown there once, is answered, and reaches no other; one to all reaches both', async () => {
  const [hanbit, bada] = [await openFirm('nv-hanbit'), await openFirm('nv-bada')];
  // With markup and a link in one body, the popup's text can equal it to the letter only if the
  // tags are shown as text and the link adds or drops nothing.
  const body = '입금 <b>확인</b> https://pay.example/1 보세요';
  await write(noteRow('one', 'ws', { title: '<i>입금</i>', body, target_workspace_id: 'nv-hanbit' }));
  await popup(hanbit).getByText('<i>입금</i>').waitFor();
  expect(await popup(hanbit).locator('.note-text').textContent()).toBe(body);
  expect(await popup(hanbit).getByRole('link').getAttribute('href')).toBe('https://pay.example/1');

  await hanbit.fill('#client-admin-note-reply', '네, 보냈습니다');
  await hanbit.getByText('확인했습니다').click();
  await says(hanbit, '답장을 전송했습니다');
  await popup(hanbit).waitFor({ state: 'detached' });
  // The reply is put into the note's own after_data and must leave the title there.
  expect(await stored('one')).toMatchObject({
    action_type: 'replied',
    after_data: { title: '<i>입금</i>', reply_text: '네, 보냈습니다' },
  });

  await write(noteRow('all', 'broadcast:all', { title: '점검 안내', body: '오늘 밤 점검합니다' }));
  await popup(bada).getByText('점검 안내').waitFor();
  await popup(hanbit).getByText('점검 안내').waitFor();
  await bada.fill('#client-admin-note-reply', '몇 시인가요?');
  await bada.getByText('답장 전송').click();
  await popup(bada).waitFor({ state: 'detached' });
  await bada.click('#client-admin-note-chip');
  const inbox = '#client-admin-note-inbox-modal';
  await bada.locator(inbox).getByText('몇 시인가요?').waitFor();
  expect(await bada.locator(`${inbox} .note-item`).count()).toBe(1);

  await hanbit.getByText('전체 쪽지함').click();
  await hanbit.locator(inbox).getByText('관리자 쪽지함 (2건)').waitFor();
  expect(await hanbit.locator(inbox).textContent()).not.toContain('몇 시인가요?');
  // A note to all is one row that the firms share, so an answer must leave it as it was. The
  // answer becomes a row of type admin_note_reply, and the list below must hold just that one,
  // because the first firm's answer lies inside its own note.
  expect((await stored('all')).after_data).toEqual({ title: '점검 안내', body: '오늘 밤 점검합니다' });
  const { data } = await maker
    .from('tq_audit_logs')
    .select('after_data')
    .eq('target_type', 'admin_note_reply');
  expect(data).toMatchObject([{ after_data: { text: '몇 시인가요?' } }]);

  await hanbit.reload();
  // The chip proves that both notes are loaded again. Without this wait the count of 0 below would
  // also pass on a page that has read nothing yet, as count() doesn't wait.
  await hanbit.getByText('쪽지(2)').waitFor();
  expect(await popup(hanbit).count()).toBe(0);
});

test('a note that one PC answers closes on the others, and what was being written there is sent besides', async () => {
  const [first, second] = [await openFirm('nv-two'), await openFirm('nv-two')];
  await write(noteRow('both', 'ws', { title: '입금 문의', target_workspace_id: 'nv-two' }));
  for (const page of [first, second]) await popup(page).getByText('입금 문의').waitFor();
  // This comes before the first PC answers, or the second would hear of it and close its popup
  // before anything is written there. It cuts off a whole browser context, so the two pages need
  // separate ones.
  await second.context().setOffline(true);
  await second.fill('#client-admin-note-reply', '직원 답장');
  await first.fill('#client-admin-note-reply', '대표 답장');
  await first.getByText('답장 전송').click();
  await says(first, '답장을 전송했습니다');

  await second.getByText('답장 전송').click();
  await says(second, '답장을 보내지 못했습니다');
  await second.context().setOffline(false);
  await popup(second).waitFor({ state: 'detached' });
  await second.click('#client-admin-note-chip');
  // The unsent text has moved from the closed popup to the inbox's field for a further reply. Sent
  // from there, it is appended: the stored replies keep the order in which they arrived.
  expect(await second.getByLabel('추가 답장').inputValue()).toBe('직원 답장');
  await second.locator('.note-reply').getByRole('button').click();
  await says(second, '답장을 보냈습니다');
  const { replies } = (await stored('both')).after_data as { replies: { text: string }[] };
  expect(replies.map(({ text }) => text)).toEqual(['대표 답장', '직원 답장']);
});

test("a note waits until the job that is being written is closed, and its keys stay in the job's title", async () => {
  const page = await openFirm('nv-busy');
  await run(page, 'openEventModal');
  await page.locator('#evt-title').pressSequentially('하늘카페 ');
  await write(noteRow('later', 'ws', { title: '점검 안내', target_workspace_id: 'nv-busy' }));
  // The chip shows that the note has arrived, so the missing popup below means that it is held
  // back and not merely late.
  await page.locator('#client-admin-note-chip').waitFor();
  // These keys go to whatever has the focus, unlike fill, which picks its field. Had the note
  // taken the focus, the title would still be '하늘카페 '.
  await page.keyboard.type('간판');
  expect(await page.inputValue('#evt-title')).toBe('하늘카페 간판');
  expect(await popup(page).count()).toBe(0);
  await run(page, 'closeModal', 'event-modal');
  await popup(page).getByText('점검 안내').waitFor();
});

test('a reply that the cloud refuses stays in its field, and in that of the inbox', async () => {
  const page = await openFirm('nv-refused');
  await write(noteRow('kept', 'ws', { title: '문의 답변', target_workspace_id: 'nv-refused' }));
  await popup(page).getByText('문의 답변').waitFor();
  // A PATCH is answered with 204 here and never reaches the cloud, while other requests pass. The
  // status looks like success although nothing was stored, and the program must still report the
  // reply as unsent and keep its text.
  await page.route('**/tq_audit_logs?*', (route) =>
    route.request().method() === 'PATCH' ? route.fulfill({ status: 204 }) : route.continue(),
  );
  await page.fill('#client-admin-note-reply', '고맙습니다');
  await page.getByText('답장 전송').click();
  await says(page, '답장을 보내지 못했습니다');
  expect(await page.inputValue('#client-admin-note-reply')).toBe('고맙습니다');
  await page.getByText('전체 쪽지함').click();
  await expect.poll(() => page.getByLabel('추가 답장').inputValue()).toBe('고맙습니다');
});

test('a notice to the firm is a bar that one click takes down for good', async () => {
  const page = await openFirm('nv-notice');
  const firm = () => maker.from('tq_workspaces');
  // This notice is a column of the firm's own row, not an audit entry, so the page that creates
  // the row has to be opened first.
  await firm()
    .update({ direct_notice: '계약 갱신일입니다', direct_notice_at: '2026-12-26' })
    .eq('workspace_id', 'nv-notice');
  await page.locator('#direct-member-banner').getByText('계약 갱신일입니다').waitFor();
  await page.click('#btn-dismiss-direct-notice');
  await expect
    .poll(async () => (await firm().select('direct_notice').eq('workspace_id', 'nv-notice').single()).data)
    .toEqual({ direct_notice: '' });
});

test('the latest update notice is shown until it is confirmed', async () => {
  const notice = (id: string, target_id: string, updated_at: string, more = {}) => ({
    id,
    workspace_id: 'direct_note',
    target_type: 'app_update_popup_config',
    target_id,
    after_data: { enabled: true, title: id, body: '첫째 <b>\n\n 둘째 ', updated_at, ...more },
  });
  // Both rows are stored before the page opens, so it finds them at its start. The later
  // updated_at wins, 2026-03-02 over 2026-03-01, although the other row is written last.
  await write(notice('all-editions', 'all', '2026-03-02'));
  await write(notice('this-edition', 'velmar', '2026-03-01'));
  const page = await openFirm('nv-update');
  const modal = page.locator('#app-update-notice-modal .modal-box');
  await modal.getByText('all-editions').waitFor();
  expect(await modal.locator('li').allTextContents()).toEqual(['첫째 <b>', '둘째']);
  await modal.getByText('확인했어요').click();
  await modal.waitFor({ state: 'detached' });
  // It is changed while the program runs: the same notice stays confirmed, a new one is shown.
  await write(notice('same', 'all', '2026-03-02'));
  // The row above has a new id and title but the updated_at that was confirmed, by which a notice
  // without notice_id is known. This one overwrites the first row, and its 2026-03-03 makes it a
  // new notice.
  const changed = notice('all-editions', 'all', '2026-03-03', { title: 'newer' });
  expect((await maker.from('tq_audit_logs').upsert(changed)).error).toBeNull();
  await modal.getByText('newer').waitFor();
});

test('banners rotate and are counted once each', async () => {
  const { error } = await maker.from('tq_ad_banners').insert([
    { id: 'led', title: 'LED 특가', sort_order: 1, rotate_seconds: 5, link_url: 'led.example' },
    { id: 'vip', title: '<img src=x>', subtitle: '협력사', ad_tier: 'vip', rotate_seconds: 5, sort_order: 2 },
  ]);
  expect(error).toBeNull();
  const page = await openFirm('nv-banner');
  const slot = page.locator('#studio-sb-ad-slot');
  // The vip banner comes first despite its higher sort_order, and its title appears as text.
  // Seeing it, the other one and then it again covers a full round, after which both must still
  // have one impression.
  await slot.getByText('<img src=x>').waitFor();
  await slot.getByText('LED 특가').waitFor();
  await slot.getByText('<img src=x>').waitFor();
  const counts = async () =>
    (await maker.from('tq_ad_metrics').select('banner_id, impressions, clicks').order('banner_id')).data;
  await expect.poll(counts).toEqual([
    { banner_id: 'led', impressions: 1, clicks: 0 },
    { banner_id: 'vip', impressions: 1, clicks: 0 },
  ]);
});

test('the minutes of use are one row of the firm and no entry of its history', async () => {
  const page = await openFirm('nv-usage');
  const rows = async () =>
    (await maker.from('tq_audit_logs').select('target_id, after_data').eq('target_id', 'ws:nv-usage')).data;
  await expect.poll(rows).toMatchObject([{ after_data: { today_minutes: 1 } }]);
  await page.reload();
  // The page starts from the stored minute and adds one for its own start: 2 minutes, still one
  // day. The expected array has one element, so a second row for the firm would fail here.
  await expect.poll(rows).toMatchObject([{ after_data: { today_minutes: 2, active_days_count: 1 } }]);
  const history = await rowsOn(page, 'auditLogs');
  expect(history.map(({ target_type }) => target_type)).toEqual(['system']);
});
