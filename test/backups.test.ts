/*
 * Exercises making backups, restoring them and taking changes back from the history, against one
 * cloud that is started before the tests and stopped after them. Some tests click through the
 * program's page and ask its host; the others call the code directly on devices from join, in
 * workspaces that no other test here uses. The usual path is to save rows, take a backup, change
 * the rows, restore, and then compare the rows and the messages shown. Programs and devices go
 * into a shared list that is emptied after each test, while the cloud keeps its rows.
 */
import fs from 'node:fs';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { device as member } from '../cloud/server/devices.ts';
import { type Cloud, startCloud } from '../cloud/server/index.ts';
import type { State } from '../src/core/state.ts';
import type { CalendarEvent } from '../src/core/types.ts';
import { askHost } from './bridge';
import { type Device, startDevice } from './devices.ts';
import { anEvent } from './fixtures';
import { reload } from './loading';
import { repeatPin, run } from './page';
import { startProgram } from './program';
import { says } from './toasts';

let cloud: Cloud;
beforeAll(async () => {
  cloud = await startCloud();
});
afterAll(() => cloud.stop());

/**
 * Whatever a test starts is put here at once, so that it is stopped even if the test fails later.
 * splice(0) empties the list as it hands it over, so nothing is stopped again after the next test.
 */
const running: { stop(): Promise<unknown> }[] = [];
afterEach(async () => {
  for (const each of running.splice(0)) await each.stop();
});

/**
 * The parts of a device's global object that the listener uses. `said` lives there because
 * functions given to device.run work inside the device and share no variables with the test.
 */
interface Listening {
  said: string[];
  showToast: { wrap(step: string, wrapper: (inner: unknown, message: string) => void): void };
}

/**
 * Starts a device, records its messages and connects it to the cloud. The listener goes in before
 * the connection, so a message shown while connecting would turn up in the first heard(). The
 * wrapper ignores the inner function: a message is noted in `said` and not passed on. A connection
 * that does not succeed fails the test here.
 */
async function join(workspaceId: string) {
  const device = await startDevice(cloud, workspaceId);
  running.push(device);
  await device.run(() => {
    const page = globalThis as unknown as Listening;
    page.said = [];
    page.showToast.wrap('listen', (_, message) => page.said.push(message));
  });
  expect(await device.run(({ sync }) => sync.initSupabaseConnection())).toBe(true);
  return device;
}
/** What the user has read since the last question. */
const heard = (device: Device) => device.run(() => (globalThis as unknown as Listening).said.splice(0));

/**
 * Pads the number to twelve digits, so id(11) ends in 000000000011. Tests can thus name a row
 * before it exists and find it again on another device.
 */
const id = (n: number) => `00000000-0000-4000-8000-${String(n).padStart(12, '0')}`;
const PHOTO = `data:image/png;base64,${'A'.repeat(5000)}`;

/** Makes or changes an event as the screens do. */
const save = (device: Device, key: string, more: Partial<CalendarEvent>) =>
  device.run(
    ({ state, sync }, eventId, fields) => {
      // An unknown id gets a minimal event at the front of the list; a known one is changed in
      // place, and fields that are not given keep their values. The new updated_at is assigned
      // last and so wins over one in `fields`. The promise of the upload is returned, so awaiting
      // save also waits for that call.
      let event = state.events.find((row) => row.id === eventId);
      if (!event) {
        event = { id: eventId, title: '', start_date: '2026-12-01', end_date: '2026-12-01' };
        state.events.unshift(event);
      }
      Object.assign(event, fields, { updated_at: new Date().toISOString() });
      return sync.upsertEventToCloud(event);
    },
    key,
    more,
  );
/**
 * Sorted, so that the order of rows on a device does not matter. Titles of 20 characters or more
 * are left out, so a test that compares titles has to keep its own shorter than that.
 */
const titles = (device: Device) =>
  device.run(({ state }) =>
    state.events
      .map((event) => event.title)
      .filter((title) => title.length < 20)
      .sort(),
  );

test('a backup made with one click brings the firm back on every PC, and the way back is open too', async () => {
  const office = await startProgram();
  running.push(office);
  const { page } = office;
  await askHost(page, 'saveConfig', {
    supabaseUrl: cloud.url,
    supabaseAnonKey: cloud.anonKey,
    workspaceId: 'firm-office',
  });
  // Nothing the page kept in localStorage survives this, so after the reload it has to come online
  // with the configuration just given to the host.
  await page.evaluate(() => localStorage.clear());
  await reload(page);
  await page.waitForSelector('#sync-badge.online');
  const site = await join('firm-office');
  await save(site, id(1), {
    title: '간판 시공',
    amount: 100,
    image_data: PHOTO,
    // Too much for localStorage.
    description: '가'.repeat(120_000),
  });

  await page.click('[data-sb-menu=audit]');
  const shows = (text: string) => says(page, text);
  const backups = page.locator('#backup-tbody tr');
  const arrives = (text: string) =>
    page.waitForFunction(
      (title) =>
        (globalThis as unknown as { state: State }).state.events.some((event) => event.title === title),
      text,
    );
  await arrives('간판 시공');
  await page.click('#btn-create-backup');
  await shows('💾 브라우저(날짜별) · 내 PC 백업이 완료되었습니다!');
  await page.waitForSelector('#backup-tbody tr:has-text("수동백업_")');

  const onSite = () => site.run(({ state }, key) => state.events.find((event) => event.id === key), id(1));
  // The photo was saved as a data URL and is now an http address. The backup therefore holds just
  // the address, which is what the message about one photo further down refers to.
  const photo = (await onSite())?.image_data;
  expect(photo).toMatch(/^http/);
  // Two kinds of later work: a change to a row that is in the backup, which the restore has to
  // undo, and a new row the backup does not know, which has to stay.
  await save(site, id(1), { title: '잘못 고침', amount: 5, client_name: '엉뚱한 곳', image_data: '' });
  await save(site, id(2), { title: '그 뒤의 일' });
  // The restore runs on the office page, so the site's changes must have arrived there first.
  // Otherwise there would be nothing to undo and no extra row to count.
  await arrives('그 뒤의 일');
  const restore = async (name: string, action = '⏪ 복원') => {
    await backups.filter({ hasText: name }).getByText(action).click();
    await page.click('#app-confirm-ok');
  };
  await restore('📅 수동백업_');
  // The other device's address of the cloud is another one.
  await shows('시점으로 복원되었습니다!');
  await shows('사진·파일 1개는 백업에 주소만 있어');
  await shows('백업에 없는 일정·전표 1건은 지우지 않고 그대로 두었습니다.');
  await expect.poll(() => titles(site)).toEqual(['간판 시공', '그 뒤의 일']);
  // The backed-up event had no client, so the wrong one is cleared to null and not merely left
  // standing. The photo that was removed comes back with the same address.
  expect(await onSite()).toMatchObject({ amount: 100, client_name: null, image_data: photo });

  // The restore has made its own copy of the state just before it. Restoring that one brings the
  // mistaken title, amount and client back, which shows that the way back is complete.
  await restore('복원직전자동백업_', '복원 취소');
  await expect.poll(() => titles(site)).toEqual(['그 뒤의 일', '잘못 고침']);
  expect(await onSite()).toMatchObject({ amount: 5, client_name: '엉뚱한 곳' });

  // JSON that breaks off in the middle, so parsing it fails. It leaves no entry in the history:
  // the two RESTORE rows counted below are the restore and its cancellation.
  const file = { name: 'x.json', mimeType: 'application/json', buffer: Buffer.from('{"events') };
  await page.setInputFiles('#import-json-input', file);
  await shows('올바른 백업 JSON 파일이 아닙니다.');
  await page.selectOption('#audit-action-filter', 'RESTORE');
  expect(await page.locator('#audit-tbody tr').count()).toBe(2);
});

test('whoever founds a calendar at the firm’s PC finds no backup and no mail account of the firm there, and opens none without a PIN of the firm', async () => {
  const office = await startProgram();
  running.push(office);
  const { page } = office;
  await run(page, 'onFinanceHeaderChipClick');
  await page.fill('#finance-new-pin', '7319');
  await page.press('#finance-new-pin', 'Enter');
  await repeatPin(page, '7319');
  await says(page, '[직원 공유 모드]로 전환되었습니다!');
  // Setting the PIN ends in the staff sharing mode, as the message says. The PIN is entered once
  // more before the audit menu is opened.
  await run(page, 'onFinanceHeaderChipClick');
  await page.fill('#finance-pin-input', '7319');
  await page.press('#finance-pin-input', 'Enter');
  await page.click('[data-sb-menu=audit]');
  await page.click('#btn-create-backup');
  await says(page, '내 PC 백업이 완료되었습니다!');
  const folder = path.join(office.dataDir, 'backups');
  const [file] = fs.readdirSync(folder).filter((name) => name.includes('수동백업'));

  const account = { smtpUser: 'boss@firm.kr', smtpPass: 'secret' };
  await askHost(page, 'saveConfig', account);
  const sender = () => page.evaluate('state.config.smtpUser');
  const firm = await page.evaluate<string>('state.workspaceId');

  await run(page, 'openWorkspaceModal');
  await page.click('#btn-ws-solo-quick');
  await page.click('#app-confirm-ok');
  await says(page, '회사 캘린더에 연결되었습니다!');
  expect(await sender()).toBe('');
  await run(page, 'closeModal', 'workspace-modal');
  // The new calendar makes a backup of its own first. Once its row is in the table, the list has
  // been filled, and the absence of the firm's file means something.
  await page.click('#btn-create-backup');
  await page.waitForSelector('#backup-tbody tr:has-text("내 PC 로컬 백업폴더")');
  expect(await page.textContent('#backup-tbody')).not.toContain(file);
  // Leaving the file out of the list is not enough: the host must also refuse it when it is asked
  // for by name.
  expect(await askHost(page, 'readBackup', file!)).toMatchObject({ ok: false });

  // Takes the file straight from the folder, as somebody could who has access to the disk. The PIN
  // asked for is the one of the firm that made the backup, 7319, although another calendar is open
  // now.
  const open = async (pin: string) => {
    await page.setInputFiles('#import-json-input', path.join(folder, file!));
    await page.fill('#custom-prompt-input', pin);
    await page.click('#custom-prompt-ok');
  };
  await open('1111');
  await says(page, 'PIN 번호가 일치하지 않아 백업을 열지 않았습니다.');
  await open('7319');
  await says(page, '복원되었습니다');
  // The right PIN brings the rows but not the mail account. That was set aside and not deleted:
  // switching back to the firm below finds it again.
  expect(await sender()).toBe('');
  await run(page, 'applyWorkspaceSwitch', firm);
  expect(await askHost(page, 'getConfig')).toMatchObject(account);
  expect(await sender()).toBe(account.smtpUser);
});

test('a calendar that has lost its data mentions the backups of this PC', async () => {
  const former = await startProgram();
  await run(former.page, 'batchUpsertToCloud', 'cal_events', [anEvent({ title: '간판 시공' })]);
  await run(former.page, 'backUpNow');
  // Stopped by hand, because its data folder is copied next. That is why it is not in the list of
  // running programs.
  await former.stop();
  // The browser's copy is gone with the profile.
  const office = await startProgram({
    init(userDataDir) {
      const folder = path.join(userDataDir, 'nv_data');
      // The new program gets the old data folder with the backups in it, but without the entries
      // that begin with zodaz_store or late_rows. So it starts with its rows gone and the backup
      // still at hand.
      fs.cpSync(former.dataDir, folder, { recursive: true });
      for (const name of fs.readdirSync(folder))
        if (/^(zodaz_store|late_rows)/.test(name)) fs.rmSync(path.join(folder, name), { recursive: true });
    },
  });
  running.push(office);
  await office.page.getByText('이 PC에 백업이 있습니다').waitFor();
  await office.page.click('#app-confirm-ok');
  await office.page.locator('#backup-tbody tr', { hasText: '수동백업' }).getByText('복원').click();
  await office.page.click('#app-confirm-ok');
  await says(office.page, '복원되었습니다');
  expect(await office.page.evaluate('state.events.map(({ title }) => title)')).toContain('간판 시공');
});

/**
 * Restores without the page's buttons and returns the messages shown since the last heard(). The
 * label 'test' is the name of the point in time that appears in the success message.
 */
async function restore(device: Device, snapshot: unknown) {
  await device.run(({ backups }, data) => backups.applyRestoredSnapshotData(data, 'test'), snapshot);
  return heard(device);
}
const backUp = (device: Device, stripImages = false) =>
  device.run(
    ({ backups }, strip) => backups.buildFullBackupSnapshotPayload({ stripImages: strip }),
    stripImages,
  );

test('another firm’s backup comes in as rows of this firm, without its people, once, and leaves the other’s alone', async () => {
  const [other, own] = [await join('firm-other'), await join('firm-own')];
  const owner = await other.run(({ state }) => state.users[0]!.id);
  await save(other, id(11), { title: '매출', owner_id: owner, attendees: [owner] });
  // The receipt refers to the sale by its id. When the sale gets a new id in the other firm, this
  // reference has to be changed along with it.
  const settled = { items: [], files: [], memo: '', settledAllocations: [{ id: id(11), appliedAmt: 10 }] };
  await save(other, id(12), { title: '수금', quote_data: settled });
  await save(own, id(13), { title: '우리 일' });
  const backup = await backUp(other);

  // The second round must find the rows of the first and not add them again. Three titles both
  // times, not five, show that a foreign id leads to the same new id each time.
  for (let times = 0; times < 2; times++) {
    expect(await restore(own, backup)).toContain(
      '다른 회사의 백업이라 직원과 업체정보·계좌·도장, 설정은 가져오지 않았습니다.',
    );
    expect(await titles(own)).toEqual(['매출', '수금', '우리 일']);
  }
  const rows = await own.run(({ state }) => ({
    users: state.users.map((user) => user.id),
    sale: state.events.find((event) => event.title === '매출')!,
    receipt: state.events.find((event) => event.title === '수금')!,
    unsent: state.events.filter((event) => event._pendingSync).length,
  }));
  expect(rows.unsent).toBe(0);
  expect(rows.sale.id).not.toBe(id(11));
  // People of the other firm do not exist here, so neither the owner nor the attendees may point
  // to them.
  expect(rows.users).not.toContain(rows.sale.owner_id);
  expect(rows.sale.attendees).toEqual([]);
  expect(rows.receipt.quote_data).toMatchObject({ settledAllocations: [{ id: rows.sale.id }] });

  const reader = await member(cloud, 'firm-other');
  const { data } = await reader
    .from('tq_events')
    .select('id')
    .in('id', [id(11), id(12)]);
  expect(data).toHaveLength(2);
  // Carried back, the rows are the old ones again.
  await restore(other, await backUp(own));
  expect(await titles(other)).toEqual(['매출', '수금', '우리 일']);

  // Taken back, it is gone for the colleagues too, and what they have done since stays.
  const colleague = await join('firm-other');
  await save(colleague, id(12), { location: '본점' });
  await save(colleague, id(14), { title: '그 뒤의 일' });
  await expect.poll(() => titles(other)).toEqual(['그 뒤의 일', '매출', '수금', '우리 일']);
  await other.run(async ({ backups }) => {
    // The first entry is the copy made just before the last restore. Going back to it removes '우리
    // 일', which that restore brought in, but keeps the colleague's new row and the location '본점',
    // both later than the copy.
    const [entry] = backups.getBrowserDailyBackups();
    await backups.applyRestoredSnapshotData(await backups.readBrowserBackup(entry!), 'test');
  });
  await expect.poll(() => titles(colleague)).toEqual(['그 뒤의 일', '매출', '수금']);
  const receipt = await other.run(({ state }) => state.events.find((event) => event.title === '수금'));
  expect(receipt).toMatchObject({ location: '본점' });
});

test('a copy without pictures and files leaves those that are there now', async () => {
  const device = await join('firm-light');
  // Offline, the photo and the file stay data URLs, so they can be compared as they are at the
  // end. It also leads to the message that not everything has been uploaded.
  device.line.cut();
  const files = [{ id: 'f', name: '견적서.pdf', dataUrl: 'data:application/pdf;base64,AAAA' }];
  await save(device, id(21), {
    title: '사진',
    image_data: PHOTO,
    quote_data: { items: [], memo: 'old', files },
  });
  const light = await backUp(device, true);
  // The photo and the file both contain AAAA, so one search covers the two. The emptied image_data
  // below means "not included" and must not be taken for "no picture" by the restore.
  expect(JSON.stringify(light)).not.toContain('AAAA');
  expect(light.events.find((row) => row.id === id(21))?.image_data).toBe('');
  await save(device, id(21), { title: '고침', quote_data: { items: [], memo: 'new', files } });
  expect(await restore(device, light)).toEqual([
    "✅ 'test' 시점으로 모든 데이터가 복원되었습니다! 바뀜: 일정·전표 1건",
    '☁️ 클라우드에는 아직 모두 올리지 못했습니다. 연결되면 자동으로 올라갑니다.',
  ]);
  const event = await device.run(({ state }, key) => state.events.find((row) => row.id === key), id(21));
  expect(event).toMatchObject({
    title: '사진',
    image_data: PHOTO,
    quote_data: { memo: 'old', files },
  });
});

test('a restore without the cloud holds over a change that was still unsent at the last start', async () => {
  const [before, colleague] = [await join('firm-unsent'), await join('firm-unsent')];
  await save(before, id(25), { title: 'right' });
  const backup = await backUp(before);
  // Three versions of the title are in play: 'right' in the backup, 'wrong' in the cloud, and
  // 'worse' stored on the PC but not sent.
  await save(before, id(25), { title: 'wrong' });
  before.line.cut();
  await save(before, id(25), { title: 'worse' });
  await before.run(({ store }) => store.saveStoreLocally(true));
  // Started from the stored memory and not through join, so it is still offline while it restores.
  // When it connects, 'right' has to win over the older unsent change and the cloud, yet the
  // colleague's later location must get through.
  const device = await startDevice(cloud, 'firm-unsent', await before.memory());
  running.push(device);
  await device.run(({ backups }, data) => backups.applyRestoredSnapshotData(data, 'test'), backup);
  await colleague.run(({ sync }) => sync.refreshFromCloud());
  await save(colleague, id(25), { location: 'later' });
  await device.run(({ sync }) => sync.initSupabaseConnection());
  await expect.poll(() => titles(colleague)).toEqual(['right']);
  expect(await device.run(({ state }) => state.events.map((event) => event.location))).toContain('later');
});

test('without room for a safety copy nothing is restored, and what is no backup is refused', async () => {
  const device = await join('firm-full');
  await save(device, id(31), { title: 'before' });
  const backup = await backUp(device);
  await save(device, id(31), { title: 'after' });
  // An object without events, an event that is no object, an array, a number and null: all get the
  // same single message.
  for (const file of [{ settings: 1 }, { events: ['x'] }, [1], 5, null]) {
    expect(await restore(device, file)).toEqual(['올바른 백업 JSON 파일이 아닙니다.']);
  }
  // Refuses just the keys of the daily backups and lets other writes through, as if the room had
  // run out at the safety copy. The restore must stop before it touches a row, so the title stays
  // 'after'.
  await device.run(() => {
    const { setItem } = localStorage;
    localStorage.setItem = (key, text) => {
      if (key.startsWith('zodaz_daily_backups')) throw new Error('full');
      setItem(key, text);
    };
  });
  expect(await restore(device, backup)).toEqual([expect.stringContaining('복원을 중단했습니다')]);
  expect(await titles(device)).toEqual(['after']);
});

test('the page names the places that took a backup, and no others', async () => {
  const device = await join('firm-places');
  const backUpIn = async (hasPc: boolean, hasCloud: boolean) => {
    const entry = await device.run(
      async ({ backups, state }, pc, inCloud) => {
        localStorage.setItem('zodaz_cloud_image_sync', String(inCloud));
        const host = { saveBackupSnapshot: async () => ({ ok: true, fileName: 'file.json' }) };
        (globalThis as { calendarApp?: object }).calendarApp = pc ? host : undefined;
        await backups.backUpNow();
        // The newest entry of the history comes first. What follows the colon differs from backup
        // to backup and is cut off for the comparison.
        return state.auditLogs[0]?.target_title?.replace(/: .*/, '');
      },
      hasPc,
      hasCloud,
    );
    return [...(await heard(device)), entry];
  };
  expect(await backUpIn(false, false)).toEqual([
    '💾 브라우저(날짜별) 백업이 완료되었습니다!',
    '수동 백업 생성 (브라우저)',
  ]);
  for (let times = 0; times < 17; times++) {
    expect(await backUpIn(true, true)).toEqual([
      '💾 브라우저(날짜별) · 내 PC · ☁️ 클라우드 3중 백업이 완료되었습니다!',
      '수동 백업 생성 (브라우저+PC+클라우드)',
    ]);
  }
  const inCloud = await device.run(async ({ backups }) => {
    const rows = await backups.listCloudBackups();
    return [rows.length, (await backups.readCloudBackup(rows[0]!.id))?.snapshot_data.events.length];
  });
  // Of the 17 backups sent, 15 remain. The table is also read directly as a member of the firm,
  // which shows that the surplus is deleted and not just left out of the list.
  expect(inCloud).toEqual([15, 1]);
  const reader = await member(cloud, 'firm-places');
  expect((await reader.from('tq_backups').select('id')).data).toHaveLength(15);
});

test('a colleague’s change is put back from the history, and the photo that the history lacks stays', async () => {
  const [office, site] = [await join('firm-history'), await join('firm-history')];
  await save(office, id(41), { title: 'before', image_data: PHOTO });
  await office.run(
    ({ state, sync }, key, photo) => {
      const event = state.events.find((row) => row.id === key)!;
      // Copied before the event is changed in place; otherwise both sides of the history entry
      // would be the same object. The copy has a picture over 320,000 characters long, while the
      // event keeps its own small one, which has to be there after the change is taken back.
      const before = { ...event, image_data: photo };
      Object.assign(event, { title: 'after', location: 'new', is_deleted: true });
      void sync.upsertEventToCloud(event);
      return sync.recordAudit('DELETE', 'event', key, 'before', before, event);
    },
    id(41),
    `${PHOTO}${'A'.repeat(320_000)}`,
  );
  const entry = () =>
    site.run(({ state }, key) => state.auditLogs.find((log) => log.target_id === key)?.id ?? '', id(41));
  await expect.poll(entry).not.toBe('');
  await site.run(({ backups }, key) => backups.revertAuditChange(key), await entry());
  expect(await heard(site)).toEqual(["'before' 일정이 이전 상태로 복원되었습니다."]);
  for (const device of [office, site]) {
    await expect
      .poll(() => device.run(({ state }, key) => state.events.find((row) => row.id === key), id(41)))
      .toMatchObject({
        title: 'before',
        location: null,
        is_deleted: false,
        image_data: expect.stringMatching(/^http/),
      });
  }
});

/**
 * The title is handed on as the audit option, and without one that option is left out. Tests use
 * this to make a later change that revertLast does not pick up.
 */
const change = (device: Device, key: string, patch: Partial<CalendarEvent>, audit?: string) =>
  device.run(
    async ({ rows }, eventId, fields, title) => {
      await rows.changeRows('cal_events', eventId, fields, title ? { audit: title } : {});
    },
    key,
    patch,
    audit,
  );
/**
 * Takes the first match, which is the newest. Taking a change back is itself recorded as RESTORE,
 * so calling this with 'RESTORE' undoes the undoing.
 */
const revertLast = (device: Device, action: string) =>
  device.run(({ state, backups }, type) => {
    const entry = state.auditLogs.find((log) => log.action_type === type && log.target_type === 'event');
    return backups.revertAuditChange(entry!.id);
  }, action);
const eventOn = (device: Device, key: string) =>
  device.run(({ state }, eventId) => state.events.find((row) => row.id === eventId), key);

test('taking a change back leaves what came later, and can be taken back itself', async () => {
  const device = await join('firm-revert');
  const key = id(51);
  await save(device, key, { title: '간판', location: '1층', description: '메모' });
  await change(device, key, { title: '간반', location: '' }, '간반');
  // Touches other fields than the change before it. Taking back '간반' may reset title and location
  // only; the longer description, the amount and the photo have to stay.
  const later = { image_data: PHOTO, description: '메모\n\n실측 3000×900', amount: 500_000 };
  device.line.cut();
  await change(device, key, later);

  await revertLast(device, 'UPDATE');
  expect(await eventOn(device, key)).toMatchObject({ ...later, title: '간판', location: '1층' });
  await revertLast(device, 'RESTORE');
  expect(await eventOn(device, key)).toMatchObject({ ...later, title: '간반', location: '' });

  await change(device, key, { is_deleted: true }, '간반');
  await revertLast(device, 'DELETE');
  expect(await eventOn(device, key)).toMatchObject({ ...later, is_deleted: false });
  await revertLast(device, 'RESTORE');
  expect(await eventOn(device, key)).toMatchObject({ is_deleted: true });
});

test('the history holds the addresses of photos and files, and brings a removed one back by it', async () => {
  const [office, site] = [await join('firm-media'), await join('firm-media')];
  const key = id(61);
  const files = [{ id: 'f', name: '견적서.pdf', dataUrl: 'data:application/pdf;base64,QUJDRA==' }];
  await save(office, key, { title: '사진', image_data: PHOTO, quote_data: { items: [], memo: '', files } });
  await change(office, key, { image_data: '', quote_data: { items: [], memo: '', files: [] } }, '사진');
  const history = () => site.run(({ state }) => JSON.stringify(state.auditLogs));
  await expect.poll(history).toContain('견적서.pdf');
  // The entries hold no file contents, just addresses. So the site, which joined as a separate
  // device, can bring the removed photo and file back from the history alone.
  expect(await history()).not.toContain('data:');
  await revertLast(site, 'UPDATE');
  const back = await eventOn(site, key);
  expect([back?.image_data, back?.quote_data]).toMatchObject([
    expect.stringMatching(/^http/),
    { files: [{ id: 'f', dataUrl: expect.stringMatching(/^http/) }] },
  ]);
});

test('a restore lets nobody in who was removed, and keeps PINs and roles; each has its own safety copy', async () => {
  const device = await join('firm-members');
  const member = (n: number, name: string, more = {}) => ({
    id: id(n),
    name,
    role: 'staff' as const,
    ...more,
  });
  await device.run(
    ({ rows }, users) => rows.commitRows({ cal_users: users }),
    [member(71, '김대표', { role: 'admin', pin_code: 'old' }), member(72, '퇴사자', { pin_code: 'his' })],
  );
  await save(device, id(73), { title: '처음' });
  const backup = await backUp(device);
  // Since the backup, one member has been removed, one has a new PIN and one has joined. A restore
  // must not bring back the first, nor the old PIN of the second, nor drop the third.
  await device.run(
    async ({ rows }, [owner, gone], joined) => {
      await rows.removeRows('cal_users', [gone!]);
      await rows.changeRows('cal_users', owner!, { pin_code: 'new' });
      await rows.addRow('cal_users', joined);
    },
    [id(71), id(72)],
    member(74, '신입'),
  );
  await save(device, id(73), { title: '나중' });
  await restore(device, backup);
  await restore(device, backup);
  const found = await device.run(({ state, backups }) => ({
    members: state.users.map((user) => `${user.name} ${user.pin_code ?? ''}`.trim()),
    safe: backups.getBrowserDailyBackups().filter((entry) => entry.dateKey.startsWith('pre-restore-')),
  }));
  expect(found.members).toEqual(expect.arrayContaining(['김대표 new', '신입']));
  expect(found.members.join()).not.toContain('퇴사자');
  // Newest first. The second restore copied a state in which the first had already put '처음' back,
  // hence false; the first one's copy still has '나중', hence true. Had they shared one place, the
  // second would have overwritten the state worth returning to.
  expect(found.safe.map((entry) => entry.data?.events.some((event) => event.title === '나중'))).toEqual([
    false,
    true,
  ]);
});

test('the daily backup is made once a day, after a restart too', async () => {
  const device = await join('firm-daily');
  // Writes the store as well, so that a device started from this one's memory knows about the
  // backup. Comparing the savedAt times shows more than a count: a backup replaced by a new one
  // would be noticed too.
  const backUpDaily = (pc: Device) =>
    pc.run(async ({ backups, store }) => {
      await backups.runDailyBackup();
      await store.saveStoreLocally(true);
      return backups.getBrowserDailyBackups().map((entry) => entry.savedAt);
    });
  const made = await backUpDaily(device);
  expect(made).toHaveLength(1);
  expect(await backUpDaily(device)).toEqual(made);
  const restarted = await startDevice(cloud, 'firm-daily', await device.memory());
  running.push(restarted);
  expect(await backUpDaily(restarted)).toEqual(made);
});
