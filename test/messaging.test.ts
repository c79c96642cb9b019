/** Three members of a firm talk to each other from devices of their own, some of it without a network. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Cloud, startCloud } from '../cloud/server/index.ts';
import type { Memo, Role } from '../src/core/types';
import { type Device, layLine, startDevice } from './devices';
import { eventually } from './eventually';
import { USERS } from './fixtures';
import { reload } from './loading';
import { openPage, rowsOn, run, says, takeErrors } from './page';

/**
 * One cloud serves all tests here, so they stay apart only by the workspace code each hands to
 * `openDevice`. A new test needs a code of its own, or it would start with another's messages and
 * unread counts.
 */
let cloud: Cloud;
beforeAll(async () => {
  cloud = await startCloud();
});
afterAll(() => cloud.stop());

interface Alerting {
  alerts: string[];
  speakSecretaryVoiceAlert: { wrap(step: string, wrapper: (inner: unknown, kind: string) => boolean): void };
}

/**
 * Gives one member a page with a line of its own, so a test can cut that device off while the
 * others stay connected. It returns only once the badge is online, so the caller may write at
 * once. Two calls with the same code and role make two devices of one member. The caller closes
 * the line.
 */
async function openDevice(code: string, role: Role, phone = false) {
  const line = await layLine(cloud.url);
  const page = await openPage({
    now: 'real',
    role,
    phone,
    storage: {
      zodaz_sb_url: line.url,
      zodaz_sb_key: cloud.anonKey,
      zodaz_workspace_id: code,
      [`zodaz_calendar_db_${code}`]: JSON.stringify({
        saveCount: 1,
        workspaceId: code,
        users: Object.values(USERS),
      }),
    },
    // An init script runs again at every navigation, so a reload empties `alerts` and sets the
    // wrapper anew. The wrapping waits for `load`, when the function to be wrapped has to be
    // there.
    setUp: (context) =>
      context.addInitScript(() => {
        const page = window as unknown as Alerting;
        page.alerts = [];
        // `push` returns the new length, so the wrapper answers true each time, and `_inner` is
        // never called: the alert is noted by its kind instead of being carried out.
        addEventListener('load', () =>
          page.speakSecretaryVoiceAlert.wrap('test', (_inner, kind) => page.alerts.push(kind) > 0),
        );
      }),
  });
  await page.waitForSelector('#sync-badge.online', { state: 'attached' });
  return { line, page };
}

/**
 * A count of this moment, without waiting. Wait for a sign that the message has arrived before
 * trusting the number.
 */
const alertsOn = (page: Page) => page.evaluate(() => (window as unknown as Alerting).alerts.length);
/** It is heard a moment after the badge shows it. */
const alerted = (page: Page) => page.waitForFunction(() => (window as unknown as Alerting).alerts.length > 0);
/**
 * Reads what is shown now, in the order of the page. Put it in `eventually` where a message still
 * has to come from another device.
 */
const bubbles = (page: Page) => page.locator('#office-chat-messages .chat-bubble').allInnerTexts();
const say = async (page: Page, text: string) => {
  await page.fill('#office-chat-input', text);
  await page.press('#office-chat-input', 'Enter');
};
/**
 * A room of two bears the name of the other member: '김대표' on the manager's page and '박실장' on the
 * boss's are the same room.
 */
const room = (page: Page, name: string) => page.click(`.chat-room-chip:has-text("${name}")`);
/**
 * The same button opens and closes the panel, so a second call closes it again. The test of who
 * was away relies on this.
 */
const open = (page: Page) => page.click('#office-chat-fab');
const messages = async (page: Page): Promise<Memo[]> =>
  (await rowsOn(page, 'memos')).filter(({ scope }) => scope === 'chat');

/**
 * The id is fixed so that both pages can open the same post-it by it; the content comes from the
 * test.
 */
const aPostit: Partial<Memo> = {
  id: '20000000-0000-4000-8000-000000000001',
  scope: 'work',
  owner_id: USERS.admin.id,
  owner_name: USERS.admin.name,
};

test('what is said reaches everybody it is for, once, also after a cut line and a restart', async () => {
  const [boss, manager, staff] = await Promise.all([
    openDevice('firm-talk', 'admin'),
    openDevice('firm-talk', 'manager'),
    openDevice('firm-talk', 'staff', true),
  ]);
  const pages = [boss.page, manager.page, staff.page];
  await open(boss.page);
  await say(boss.page, '8시 반 집결입니다');
  for (const page of pages.slice(1)) await page.waitForSelector('#office-chat-unread-badge:text-is("1")');
  await Promise.all(pages.slice(1).map(alerted));
  // The writer hears nothing and the others hear one alert each. The wait before this is needed
  // because the badge may show up ahead of the alert.
  expect(await Promise.all(pages.map(alertsOn))).toEqual([0, 1, 1]);
  // Only two others have a page here, yet three are counted: a member without a device is unread
  // too. So the number goes 3, 2, 1 as the two open their panels, and does not reach the read
  // mark.
  expect(await boss.page.innerText('.mine .chat-unread-num')).toBe('3');

  await open(manager.page);
  await boss.page.waitForSelector('.mine .chat-unread-num:text-is("2")');
  await open(staff.page);
  await boss.page.waitForSelector('.mine .chat-unread-num:text-is("1")');

  // A room of two
  await room(manager.page, '김대표');
  await say(manager.page, '입금 확인했습니다');
  await boss.page.waitForSelector('.chat-room-chip:has-text("박실장") .chat-chip-unread');
  await room(boss.page, '박실장');
  // No waiting is needed, since the chip has already shown the message as unread. The earlier
  // message to all must not appear in this room.
  expect(await bubbles(boss.page)).toEqual(['입금 확인했습니다']);
  await manager.page.waitForSelector('.chat-read-done');

  // Without a line
  staff.line.cut();
  await say(staff.page, '현장 도착');
  await room(boss.page, '전체 단톡');
  await say(boss.page, '수고하세요');
  // Reloading while the line is cut shows that the unsent message is kept on the device. The
  // boss's '수고하세요' can't be there yet, so two bubbles are expected.
  await reload(staff.page);
  await open(staff.page);
  expect(await bubbles(staff.page)).toEqual(['8시 반 집결입니다', '현장 도착']);
  staff.line.mend();
  await run(staff.page, 'manualCloudSyncNow');
  await room(manager.page, '전체 단톡');
  // '현장 도착' reaches the cloud after '수고하세요' but was said before it, and stands before it on all
  // three pages.
  const all = ['8시 반 집결입니다', '현장 도착', '수고하세요'];
  for (const page of pages) await eventually(async () => expect(await bubbles(page)).toEqual(all));

  // Reduces the messages to what must be equal on all devices. Readers and messages are both
  // sorted, so a different order of arrival doesn't count as a difference.
  const readers = async (page: Page) =>
    (await messages(page))
      .map(({ title, content, _pendingSync }) => ({
        content,
        readBy: [...JSON.parse(title!).readBy].sort(),
        isPending: Boolean(_pendingSync),
      }))
      .sort((a, b) => a.content!.localeCompare(b.content!));
  // Only the first page is asked whether something is pending. As `isPending` is part of the
  // comparison, the others can't be waiting either once they equal it.
  const agree = () =>
    eventually(async () => {
      const [first, ...others] = await Promise.all(pages.map(readers));
      expect(first!.some(({ isPending }) => isPending)).toBe(false);
      for (const other of others) expect(other).toEqual(first);
    });
  await agree();

  // What is deleted is gone everywhere, and the third member has never seen the others' room.
  await boss.page.hover('.mine:has-text("수고하세요")');
  await boss.page.click('[title="메시지 삭제"]');
  await boss.page.click('#app-confirm-ok');
  for (const page of pages) await eventually(async () => expect(await bubbles(page)).toHaveLength(2));
  expect(await staff.page.innerText('body')).not.toContain('입금 확인했습니다');
  await agree();
  takeErrors(staff.page);
  for (const { line } of [boss, manager, staff]) line.close();
});

test('a member’s second device shows what the first has written, and what waits is called waiting', async () => {
  // Desk and phone are the same member, so what is written at the desk must be `.mine` on the
  // phone, and neither of the two may be alerted by it.
  const [desk, phone, manager] = await Promise.all([
    openDevice('firm-devices', 'admin'),
    openDevice('firm-devices', 'admin', true),
    openDevice('firm-devices', 'manager'),
  ]);
  await open(desk.page);
  await room(desk.page, '박실장');
  await say(desk.page, '오후에 은행 좀 부탁해요');
  await manager.page.waitForSelector('#office-chat-unread-badge:text-is("1")');
  await open(phone.page);
  await room(phone.page, '박실장');
  await phone.page.waitForSelector('.mine:has-text("은행") .chat-unread-num:text-is("1")');
  await open(manager.page);
  await room(manager.page, '김대표');
  await phone.page.waitForSelector('.mine:has-text("은행") .chat-read-done');
  expect(await Promise.all([desk, phone, manager].map(({ page }) => alertsOn(page)))).toEqual([0, 0, 1]);

  // Without a line, a note waits.
  desk.line.cut();
  // Closes the panel outright instead of pressing its button, so that the later `open` does open
  // it.
  await run(desk.page, 'toggleOfficeChatPanel', false);
  await desk.page.click('[data-memoscope="dm"]');
  await desk.page.focus('#quick-memo-input');
  await desk.page.selectOption('#dm-recipient-select', '박실장');
  await desk.page.fill('#quick-memo-input', '통장은 금고에');
  await desk.page.click('#btn-add-memo');
  await says(desk.page, '아직 보내지 못했습니다');
  await desk.page.waitForSelector('.dm-card:has-text("통장은 금고에") >> text=전송 대기');
  desk.line.mend();
  await run(desk.page, 'manualCloudSyncNow');
  await desk.page.waitForSelector('.dm-card:has-text("통장은 금고에") >> text=전송됨');
  await manager.page.waitForSelector('#memo-dm-unread-badge:text-is("1")');

  // Who is removed is offline at once.
  await open(desk.page);
  // Seeing `.on` first shows that the mark changes. The manager's line stays up until the end, so
  // `.off` comes from the removal and not from a lost connection.
  await desk.page.waitForSelector('.chat-room-chip:has-text("박실장") .on');
  await run(desk.page, 'deleteRowsForGood', 'cal_users', [USERS.manager.id]);
  await desk.page.waitForSelector('.chat-room-chip:has-text("박실장") .off');
  takeErrors(desk.page);
  for (const { line } of [desk, phone, manager]) line.close();
});

test('a note is put away by each for themselves, and taken back by its sender alone', async () => {
  const code = 'firm-notes';
  // Four devices for three members: the last two are both the staff member's.
  const devices = await Promise.all([
    openDevice(code, 'admin'),
    openDevice(code, 'viewer'),
    openDevice(code, 'staff'),
    openDevice(code, 'staff'),
  ]);
  const [boss, viewer, staff, second] = devices.map(({ page }) => page) as [Page, Page, Page, Page];
  const pages = [boss, viewer, staff, second];
  const send = async (text: string) => {
    await boss.fill('#quick-memo-input', text);
    await boss.click('#btn-add-memo');
  };
  const notesOn = (page: Page) => page.locator('.dm-card-body').allInnerTexts();
  // Finds a card by part of its text, so the words used must occur in one note only: '집결' in the
  // first, '안전모' in the second.
  const card = (page: Page, text: string) => page.locator(`.dm-card:has-text("${text}")`);
  const putAway = (page: Page, text: string) => card(page, text).locator('[title="보관함으로 이동"]').click();
  for (const page of pages) await page.click('[data-memoscope="dm"]');
  await send('내일 8시 집결');
  await send('안전모 지참');
  for (const page of pages) await eventually(async () => expect(await notesOn(page)).toHaveLength(2));

  await putAway(viewer, '집결');
  await viewer.click('[data-memoscope="trash"]');
  await viewer.click('text=비우기');
  await viewer.click('#app-confirm-ok');
  await viewer.waitForSelector('text=임시보관함이 비어 있습니다');
  // Two devices of one member, neither seeing what the other does.
  devices[2]!.line.cut();
  // Each device puts away a different note while one is cut off. Both must end up with an empty
  // list, so neither device's change may overwrite the other's.
  await putAway(staff, '집결');
  await putAway(second, '안전모');
  devices[2]!.line.mend();
  for (const page of [staff, second]) {
    await eventually(async () => {
      // Asked for anew at each try, because one device may have to fetch what the other has only
      // just sent.
      await run(page, 'manualCloudSyncNow');
      expect(await notesOn(page)).toEqual([]);
    });
  }
  // What the others put away, or even emptied from the trash, leaves the sender's list whole. The
  // newest note comes first.
  expect(await notesOn(boss)).toEqual(['안전모 지참', '내일 8시 집결']);
  await viewer.click('[data-memoscope="dm"]');
  expect(await notesOn(viewer)).toEqual(['안전모 지참']);

  // Nobody has read what it says now.
  await card(viewer, '안전모').locator('text=✓ 확인').click();
  await card(boss, '안전모').locator('text=✓ 읽음 1').waitFor();
  await card(boss, '안전모').locator('.dm-card-body').click();
  await boss.fill('#memo-modal-content', '안전모·안전화 지참');
  // A new text makes the note new again: the viewer's confirmation no longer counts, and the staff
  // member, who had put it away, gets it back. Looking for '안전화' finds only the changed card.
  await boss.click('#btn-memo-modal-save');
  await card(boss, '안전화').locator('text=전송됨').waitFor();
  for (const page of [viewer, staff]) {
    await card(page, '안전화').locator('.dm-new').waitFor();
    await eventually(async () => expect(await notesOn(page)).toEqual(['안전모·안전화 지참']));
  }
  await card(boss, '안전화').locator('text=회수').click();
  await boss.click('#app-confirm-ok');
  for (const page of [viewer, staff]) await eventually(async () => expect(await notesOn(page)).toEqual([]));
  takeErrors(staff);
  for (const { line } of devices) line.close();
});

test('a picture is seen by all, and a new device announces only what has just been said', async () => {
  const boss = await openDevice('firm-picture', 'admin');
  // Written straight into the table, because the page can't say something an hour ago.
  await run(boss.page, 'batchUpsertToCloud', 'cal_memos', [
    {
      id: '10000000-0000-4000-8000-000000000001',
      scope: 'chat',
      content: '한 시간 전 말',
      owner_name: '박실장',
      created_at: new Date(Date.now() - 3_600_000).toISOString(),
    },
  ]);
  await open(boss.page);
  await boss.page.setInputFiles('#office-chat-file-input', 'assets/manual-chat.webp');
  await boss.page.waitForSelector('#office-chat-img-preview');
  await boss.page.click('#btn-chat-send');
  // Once it has been uploaded, the row holds its address.
  await boss.page.waitForSelector('.chat-attached-img[src^="http"]');

  // Started only now, so that both messages exist before it. Both count as unread, but only the
  // picture is recent enough for an alert: 2 on the badge, 1 in `alerts`.
  const staff = await openDevice('firm-picture', 'staff');
  await staff.page.waitForSelector('#office-chat-unread-badge:text-is("2")');
  await staff.page.waitForSelector('#dm-arrival-popup:has-text("사진 메시지")');
  expect(await alertsOn(staff.page)).toBe(1);
  await open(staff.page);
  // `naturalWidth` is 0 until the picture has loaded, and stays 0 if loading fails, so a positive
  // width proves more than the element's presence.
  const width = () =>
    staff.page.locator('.chat-attached-img').evaluate((image) => (image as HTMLImageElement).naturalWidth);
  await eventually(async () => expect(await width()).toBeGreaterThan(0));
  for (const { line } of [boss, staff]) line.close();
});

test('eight members who read the same fifty messages at once all stay their readers', async () => {
  const members = await Promise.all(
    Array.from({ length: 8 }, async (_, i) => {
      const device = await startDevice(cloud, 'firm-eight');
      await device.run(async ({ state, sync, receipts }, name) => {
        receipts.followReceipts();
        await sync.initSupabaseConnection();
        state.currentUser = { id: name, name, role: 'staff' };
      }, `member ${i}`);
      return device;
    }),
  );
  const look = (device: Device) =>
    device.run(({ state }) => {
      const messages = state.memos.filter(({ scope }) => scope === 'chat');
      return {
        readers: messages.map(({ title }) => JSON.parse(title!).readBy.length),
        pending: messages.filter(({ _pendingSync }) => _pendingSync).length,
      };
    });
  // The sender is none of the eight and is already in `readBy`. Padding makes each id end in
  // twelve digits: message 7 ends in 000000000007.
  await members[0]!.run(({ sync }) => {
    const created_at = new Date().toISOString();
    const title = JSON.stringify({ toId: 'ALL', readBy: ['sender'], devId: 'dev_other' });
    const rows = Array.from({ length: 50 }, (_, i) => ({
      id: `10000000-0000-4000-8000-${String(i).padStart(12, '0')}`,
      ...{
        scope: 'chat',
        content: `message ${i}`,
        owner_name: 'sender',
        title,
        created_at,
        updated_at: created_at,
      },
    }));
    return sync.batchUpsertToCloud('cal_memos', rows);
  });
  // All must hold the fifty messages before anyone marks them, as `markRead` is given only what is
  // in a device's own state.
  for (const device of members)
    await eventually(async () => expect((await look(device)).readers).toHaveLength(50));

  await Promise.all(
    members.map((device) =>
      device.run(({ state, receipts }) =>
        receipts.markRead(
          state.memos.filter(({ scope }) => scope === 'chat'),
          'ALL',
        ),
      ),
    ),
  );
  // The sender and eight members make 9 readers for each message. If one device's write replaced
  // another's, some count would stay below 9.
  const settled = { readers: Array(50).fill(9), pending: 0 };
  for (const device of members) await eventually(async () => expect(await look(device)).toEqual(settled));
  for (const device of members) await device.stop();
});

test('whoever was away has not read what came meanwhile, and two texts on one post-it are both named', async () => {
  const [boss, manager] = await Promise.all([
    openDevice('firm-away', 'admin'),
    openDevice('firm-away', 'manager'),
  ]);
  const pages = [boss.page, manager.page];
  await run(boss.page, 'batchUpsertToCloud', 'cal_memos', [
    { ...aPostit, content: '월요일 8시 집결\n안전모 지참' },
  ]);
  await manager.page.getByText('안전모 지참').waitFor();
  const write = async ({ page }: typeof boss, text: string) => {
    await page.fill('#memo-modal-content', text);
    await page.click('#btn-memo-modal-save');
  };
  // Both forms are opened before either is saved, so both texts start from the same content.
  const openPostit = () => Promise.all(pages.map((page) => run(page, 'openMemoDetailModal', aPostit.id)));
  await openPostit();
  await write(boss, '월요일 7시 집결\n안전모 지참');
  await manager.page.getByText('월요일 7시 집결').waitFor();
  await write(manager, '월요일 9시 집결\n안전모 지참\n장갑도');
  // The first line was changed by both, so the kept and the other value are named. '장갑도' is new
  // from the manager alone, and the unchanged '안전모 지참' isn't mentioned.
  await says(manager.page, '저장된 값: 내용 월요일 9시 집결 / 장갑도 (다른 값: 월요일 7시 집결)');

  // Without a line
  await boss.page.getByText('월요일 9시 집결').waitFor();
  await openPostit();
  manager.line.cut();
  await write(boss, '수요일 9시 집결');
  await open(boss.page);
  await say(boss.page, '내일은 휴무입니다');
  await write(manager, '화요일 9시 집결');
  await open(manager.page);
  await say(manager.page, '자재 실었습니다');
  // Closes the manager's panel before the line is mended. The boss's message then arrives unseen,
  // so his count must still be 3 after the sync and fall to 2 only when the panel is opened.
  await open(manager.page);
  manager.line.mend();
  await run(manager.page, 'manualCloudSyncNow');
  await says(manager.page, '포스트잇을 두 기기에서 다르게 입력했습니다');
  await eventually(async () => expect(await bubbles(boss.page)).toHaveLength(2));
  const unread = boss.page.locator('.mine .chat-unread-num');
  expect(await unread.innerText()).toBe('3');
  await open(manager.page);
  await boss.page.waitForSelector('.mine .chat-unread-num:text-is("2")');
  takeErrors(manager.page);
  for (const { line } of [boss, manager]) line.close();
});
