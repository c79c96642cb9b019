/**
 * A firm at work: two PCs and a phone share one cloud, and nothing that goes wrong costs them a row. After each
 * road every device has what the cloud has, and has it still after a restart.
 */

import fs from 'node:fs';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { connect } from '../cloud/server/devices.ts';
import { type Cloud, startCloud } from '../cloud/server/index.ts';
import type { State } from '../src/core/state.ts';
import { isHistory } from '../src/core/sync/merge/tables.ts';
import type { CalendarEvent, Row } from '../src/core/types.ts';
import { askHost } from './bridge';
import { layLine } from './devices';
import { reload } from './loading';
import { PATIENCE } from './patience';
import { openPhone, type Program, startProgram } from './program';
import { says } from './toasts';

/** What the page offers to its console. */
interface Desk {
  state: State;
  batchUpsertToCloud(table: string, rows: readonly Row[]): Promise<unknown>;
  buildFullBackupSnapshotPayload(): unknown;
  manualCloudSyncNow(): Promise<boolean>;
  refreshFromCloud(): Promise<boolean>;
  saveStoreLocally(immediate: boolean): Promise<void>;
  upsertEventToCloud(event: CalendarEvent): Promise<boolean>;
}

/**
 * Taken from what `layLine` returns, so it follows that function. The tests cut, mend and slow
 * down a line, and can lead it to another address.
 */
type Line = Awaited<ReturnType<typeof layLine>>;
/**
 * Each PC has a line of its own, so one can lose the cloud while the others keep it. `program` is
 * replaced at a restart; the line stays.
 */
interface Pc {
  line: Line;
  program: Program;
}

/**
 * Set up once and shared by all tests, which run in order and build on the same firm. Each
 * therefore takes the titles it finds as `before` and expects its own changes on top of them.
 */
let cloud: Cloud;
let office: Pc;
let workshop: Pc;
let phone: Page;
let phoneLine: Line;
/** The phone finds the page at one address, whatever port the office's PC offers it on. */
let wifi: Line;

/**
 * Ask for the page again after a restart: `startAgain` puts a new program into the `Pc`, and a
 * page kept from before belongs to the stopped one.
 */
const pageOf = (pc: Pc) => pc.program.page;
const pages = () => [pageOf(office), pageOf(workshop), phone];

async function newPc(): Promise<Pc> {
  const pc = { line: await layLine(cloud.url), program: await startProgram() };
  // The PC gets the line's address and not the cloud's own; otherwise cutting the line would
  // change nothing for it. The reload below lets the page start with this config.
  await askHost(pageOf(pc), 'saveConfig', { supabaseUrl: pc.line.url, supabaseAnonKey: cloud.anonKey });
  await reload(pageOf(pc));
  await pageOf(pc).waitForSelector('#sync-badge.online');
  return pc;
}

/**
 * The same data directory is used again, so the new program finds what the former one had written
 * to disk.
 */
async function startAgain(pc: Pc): Promise<void> {
  pc.program = await startProgram({ userDataDir: pc.program.userDataDir });
  // The office's PC may offer the phone's page on another port now. Only the line's target
  // changes: the phone keeps its address, and with it its localStorage, which browsers keep apart
  // by host and port.
  if (pc === office) wifi.leadTo(await phonePage());
}

async function phonePage(): Promise<string> {
  const reply = await askHost(pageOf(office), 'getLocalMobileUrl');
  if (!reply.ok) throw new Error(reply.error);
  // Only the port is taken from the reply; the host becomes this machine.
  return `http://127.0.0.1:${new URL(reply.url).port}`;
}

/** A phone's browser that knows the cloud, and has never been in a firm. */
async function newPhone(line: Line): Promise<Page> {
  // An image from the same address gives access to the page's localStorage without running the
  // program, so the cloud's address and key are there before its first start.
  const page = await openPhone(`${wifi.url}/assets/icon.png`);
  await page.evaluate(
    ([url, key]) => {
      localStorage.setItem('zodaz_sb_url', url!);
      localStorage.setItem('zodaz_sb_key', key!);
    },
    [line.url, cloud.anonKey],
  );
  return page;
}

/** Joins a firm, or founds one, by the form. */
async function join(page: Page, form: { code: string; name?: string; passcode?: string; username?: string }) {
  await page.click('#workspace-chip');
  // The keys of `form` are the ends of the input ids: `code` fills `#ws-input-code`. A field left
  // out stays as the form shows it, while '' empties it.
  for (const [field, text] of Object.entries(form)) await page.fill(`#ws-input-${field}`, text);
  await page.click('#btn-ws-apply');
}

/** Adds a job today: a phone with the quick line of the day's sheet, a PC in the event modal. */
async function addJob(page: Page, title: string): Promise<void> {
  await page.click('.day-cell.today .day-head');
  if (page === phone) {
    await page.fill('#m-quick-evt-input', title);
    await page.press('#m-quick-evt-input', 'Enter');
  } else {
    await page.click('#btn-add-selected-date');
    await page.fill('#evt-title', title);
    await page.click('#btn-save-event');
  }
  // `attached` asks only that the pill exists, not that it can be seen, since the phone's open
  // sheet may cover the calendar.
  await page.waitForSelector(`.event-pill:has-text("${title}")`, { state: 'attached' });
  if (page === phone) await page.click('#m-sheet-close');
}

/** Changes a job as the screens do: in `state`, then the command. */
const change = (page: Page, title: string, fields: Partial<CalendarEvent>) =>
  page.evaluate(
    ([name, changed]) => {
      const { state, upsertEventToCloud } = globalThis as unknown as Desk;
      const event = state.events.find((row) => row.title === name)!;
      // Changes the row in `state` itself, with a new time that marks it as the later version. A
      // title that no event has makes `Object.assign` throw, so the job must have reached this
      // page before.
      Object.assign(event, changed, { updated_at: new Date().toISOString() });
      return upsertEventToCloud(event);
    },
    [title, fields] as const,
  );
/**
 * Gives a copy from the browser; changing it does nothing to the page. Deleted jobs are found too.
 */
const job = (page: Page, title: string) =>
  page.evaluate(
    (name) => (globalThis as unknown as Desk).state.events.find((event) => event.title === name),
    title,
  );
const refresh = (page: Page) => page.evaluate(() => (globalThis as unknown as Desk).refreshFromCloud());
const syncByHand = (page: Page) => page.evaluate(() => (globalThis as unknown as Desk).manualCloudSyncNow());

/** What of a row has to be the same everywhere. One that a device still has to send is not yet. */
const lineOf = (row: Row) => {
  const { id, title, amount, location, image_data, is_deleted } = row as CalendarEvent;
  // Compared as a number, since the same moment can be written as '…00Z' or '…00.000+00:00'. A
  // missing or unreadable time counts as 0.
  const version = Date.parse(row.updated_at ?? '') || 0;
  // `null`, `undefined`, '', 0 and `false` all become `null`, so a field that one side leaves out
  // equals an empty one on the other. An amount of 0 can't be told from none.
  const content = [title, amount, location, image_data, is_deleted].map((value) => value || null);
  return JSON.stringify([id, version, ...content, row._pendingSync ? 'unsent' : 'sent']);
};

async function rowsOn(page: Page): Promise<string[]> {
  const rows = await page.evaluate(() => {
    const { users, events, memos, clients, auditLogs } = (globalThis as unknown as Desk).state;
    return [users, events, memos, clients, auditLogs].flat();
  });
  return rows.map(lineOf).sort();
}

/** The same in the cloud, past all rules. What else lies beside the history stays there. */
async function rowsInCloud(code: string, { url, serviceKey } = cloud): Promise<string[]> {
  // The service key passes the rules that would hide rows from a device. The cloud is a parameter
  // because the last test counts in a second one.
  const maker = connect({ url, anonKey: serviceKey });
  const rows: Row[] = [];
  for (const table of ['tq_users', 'tq_events', 'tq_memos', 'tq_clients', 'tq_audit_logs']) {
    // Both ends of `range` count, so the pages are 0 to 999, 1000 to 1999 and so on. A table of
    // 2,300 rows takes three requests; one of exactly 1,000 takes a second, empty one.
    for (let from = 0, isLast = false; !isLast; from += 1000) {
      // Without a fixed order, rows could appear on two pages or on none.
      const all = maker.from(table).select().eq('workspace_id', code).order('id');
      const { data, error } = await all.range(from, from + 999);
      if (error) throw error;
      rows.push(...data.filter(isHistory));
      // Counts the rows as they came, before `isHistory` filters them. The filtered number could
      // fall below 1,000 on a full page and end the loop too early.
      isLast = data.length < 1000;
    }
  }
  return rows.map(lineOf).sort();
}

/** Rows that only one side has, or has in another version. */
function differences(here: string[], there: string[]): string[] {
  // A row in two versions appears twice, once from each side. Ten lines are enough to read in a
  // failed test, and an empty result still means that both sides agree.
  const [own, others] = [new Set(here), new Set(there)];
  return [...here.filter((row) => !others.has(row)), ...there.filter((row) => !own.has(row))].slice(0, 10);
}

async function expectSameEverywhere(): Promise<void> {
  for (const page of pages()) {
    // Both sides are read again at each try, because devices may still be sending and receiving
    // meanwhile.
    const look = async () => differences(await rowsOn(page), await rowsInCloud('hanbit'));
    await expect.poll(look).toEqual([]);
  }
}

async function restartAll(): Promise<void> {
  for (const pc of [office, workshop]) {
    // The program must have stopped before its storage is deleted, or it could write the files
    // again. What it shows afterwards has to come from its other files or the cloud.
    await pc.program.stop();
    // The browser writes localStorage to disk late: after a power cut there may be none.
    fs.rmSync(path.join(pc.program.userDataDir, 'Default/Local Storage'), { recursive: true });
  }
  await Promise.all([office, workshop].map(startAgain));
  // Last, because `startAgain` must first have led the wifi line to the office's new port.
  await reload(phone);
}

/** The firm's jobs, which all devices agree on, before and after a restart. */
async function jobsEverywhere(): Promise<string[]> {
  await expectSameEverywhere();
  await restartAll();
  await expectSameEverywhere();
  // The page is looked up only here, after the restart has replaced it.
  return titlesOn(pageOf(office));
}
const titlesOn = (page: Page) =>
  page.evaluate(() => {
    const { events } = (globalThis as unknown as Desk).state;
    // Plain `sort()` by character codes; expected lists must be sorted the same way to be equal.
    return events.flatMap((event) => (event.is_deleted ? [] : [event.title])).sort();
  });

beforeAll(async () => {
  cloud = await startCloud();
  [office, workshop] = await Promise.all([newPc(), newPc()]);
  // The office founds the firm, so it has to come before the others, who join it by its code and
  // passcode.
  await join(pageOf(office), { code: 'hanbit', name: '한빛', passcode: '1111', username: '김대표' });
  await pageOf(office).click('#app-confirm-ok');
  await says(pageOf(office), "'한빛' (코드: hanbit) 회사 캘린더에 연결되었습니다!");

  await join(pageOf(workshop), { code: 'hanbit', passcode: '1112', username: '이과장' });
  await says(pageOf(workshop), '이 방은 비밀번호가 설정되어 있습니다');
  // A wrong passcode must leave the PC with a single job in its list. The form stays open, so only
  // the passcode is typed again.
  expect(await titlesOn(pageOf(workshop))).toHaveLength(1);
  await pageOf(workshop).fill('#ws-input-passcode', '1111');
  await pageOf(workshop).click('#btn-ws-apply');
  await says(pageOf(workshop), '회사 캘린더에 연결되었습니다!');

  // The phone's address has to exist before the phone opens its first page there.
  wifi = await layLine(await phonePage());
  phoneLine = await layLine(cloud.url);
  phone = await newPhone(phoneLine);
  // The link brings the code, name, role and passcode, so the phone joins without the form.
  await phone.goto(`${wifi.url}/?ws=hanbit&user=${encodeURIComponent('박기사')}&role=staff&pass=1111`);
  await says(phone, '회사 캘린더에 연결되었습니다!');
});
afterAll(async () => {
  await phone?.close();
  for (const pc of [office, workshop]) await pc?.program.stop();
  // With `?.` because a failed `beforeAll` leaves some of these unset, and the rest still have to
  // be closed.
  for (const line of [office?.line, workshop?.line, phoneLine, wifi]) line?.close();
  await cloud.stop();
});

test('the firm gets another name from its administrator', async () => {
  // A known code with another name renames the firm. Later tests expect the new name when a PC
  // comes back.
  await join(pageOf(office), { code: 'hanbit', name: '한빛광고' });
  await says(pageOf(office), "'한빛광고' (코드: hanbit) 회사 캘린더에 연결되었습니다!");
});

test('what three devices change while the line is cut holds on all of them, through a power cut too', async () => {
  const [desk, bench] = [pageOf(office), pageOf(workshop)];
  const before = await titlesOn(desk);
  await addJob(desk, '전면간판');
  await addJob(desk, '취소된 일');
  // Both have to know the jobs before their lines are cut, or `change` would find nothing. The job
  // added last is the one waited for.
  for (const page of [bench, phone]) await page.waitForSelector('.event-pill:has-text("취소된 일")');

  // The office stays connected, so its changes reach the cloud first and the other two have to be
  // merged with them.
  for (const line of [workshop.line, phoneLine]) line.cut();
  const photo = await phone.evaluate(() => {
    const canvas = document.createElement('canvas');
    canvas.getContext('2d')!.fillRect(0, 0, 50, 50);
    return canvas.toDataURL('image/png');
  });
  // The phone, the office and the workshop each change another field of the same job: photo,
  // amount and location. Taking the newest row whole would lose two of the three.
  await change(phone, '전면간판', { image_data: photo });
  await addJob(phone, '현장에서 추가');
  await change(desk, '전면간판', { amount: 2_500_000 });
  await addJob(desk, '사무실에서 추가');
  await change(bench, '전면간판', { location: '작업장' });
  await change(bench, '취소된 일', { is_deleted: true });
  await addJob(bench, '작업장에서 추가');
  await says(bench, '새 일정이 등록되었습니다. (온라인 복구 시 자동 동기화)');
  await bench.evaluate(() => (globalThis as unknown as Desk).saveStoreLocally(true));
  // `void` keeps `evaluate` from waiting, so this second save may still be writing when the
  // program is killed. The awaited save before it has put the workshop's changes on disk.
  await bench.evaluate(() => void (globalThis as unknown as Desk).saveStoreLocally(true));
  await workshop.program.kill();
  // Started while the line is still cut: what the workshop hasn't sent can only come from its own
  // disk.
  await startAgain(workshop);
  for (const line of [workshop.line, phoneLine]) line.mend();
  for (const page of pages()) await expect.poll(() => syncByHand(page)).toBe(true);

  // The cancelled job isn't expected, as the workshop deleted it offline.
  const added = ['전면간판', '현장에서 추가', '사무실에서 추가', '작업장에서 추가'];
  expect(await jobsEverywhere()).toEqual([...before, ...added].sort());
  const sign = await job(pageOf(office), '전면간판');
  expect(sign).toMatchObject({ amount: 2_500_000, location: '작업장' });
  // `fetch` reads a data URL as well as a web address, so the photo may be kept either way; it
  // only has to be an image still.
  expect((await fetch(sign!.image_data!)).headers.get('content-type')).toMatch(/^image/);
});

test('a PC that changes the firm during a slow reload mixes nothing, and a backup of the other firm comes in as new rows', async () => {
  const [desk, bench] = [pageOf(office), pageOf(workshop)];
  const before = await titlesOn(desk);
  workshop.line.cut();
  await addJob(desk, '못 들은 일');
  await addJob(bench, '못 보낸 일');
  // Slowed before it is mended, so that even the first answers after the cut take long.
  workshop.line.slowDown(300);
  workshop.line.mend();
  // Not awaited: the refresh of the old firm has to be under way while the next line changes the
  // firm. Its late answers must not end up in the new one.
  await bench.evaluate(() => void (globalThis as unknown as Desk).refreshFromCloud());
  await join(bench, { code: 'own', name: '내 것', passcode: '', username: '이과장' });
  // Nobody has this code yet, so the program asks before it leaves the firm.
  await bench.click('#app-confirm-ok');
  await says(bench, "'내 것' (코드: own) 회사 캘린더에 연결되었습니다!");
  workshop.line.slowDown(0);
  await addJob(bench, '내 일');
  const [welcome] = await titlesOn(bench);
  // A new firm starts with one job of its own. Neither the job that the workshop missed nor the
  // one it couldn't send may appear here.
  expect(await titlesOn(bench)).toEqual([welcome, '내 일']);
  await expect.poll(async () => differences(await rowsOn(bench), await rowsInCloud('own'))).toEqual([]);
  // Kept for the last check: importing this firm's backup into the other one must leave its own
  // rows in the cloud untouched.
  const own = await rowsInCloud('own');
  const backup = await bench.evaluate(() =>
    JSON.stringify((globalThis as unknown as Desk).buildFullBackupSnapshotPayload()),
  );
  // Coming back needs only the code. The job that couldn't be sent must go out now, which the
  // comparison with the cloud checks.
  await join(bench, { code: 'hanbit' });
  await says(bench, "'한빛광고' (코드: hanbit) 회사 캘린더에 연결되었습니다!");
  await expectSameEverywhere();

  await desk.click('[data-sb-menu=audit]');
  const file = { name: 'own.json', mimeType: 'application/json', buffer: Buffer.from(backup) };
  await desk.setInputFiles('#import-json-input', file);
  await desk.getByText('다른 회사 자료로 가져오기').click();
  // The backup holds two jobs, the first one of every new firm and '내 일', but only one counts as
  // new. So `restored` has no second welcome job.
  await says(desk, '새로 들어옴: 일정·전표 1건');
  const restored = [...before, '못 들은 일', '못 보낸 일', '내 일'].sort();
  expect(await jobsEverywhere()).toEqual(restored);
  expect(await rowsInCloud('own')).toEqual(own);
});

test('whom a new passcode shuts out hears nothing until it is entered, and a stranger never does', async () => {
  const desk = pageOf(office);
  const before = await titlesOn(desk);
  // Has the cloud's public key and an anonymous login, but belongs to no firm.
  const stranger = connect(cloud);
  await stranger.auth.signInAnonymously();
  const heard: unknown[] = [];
  const listen = (name: string, isPrivate: boolean) =>
    new Promise<string>((resolve) => {
      // Resolves with the first status that the channel reports. The handlers stay on after that
      // and collect whatever arrives until the end of the test.
      stranger
        .channel(name, { config: { private: isPrivate } })
        .on('broadcast', { event: '*' }, (message) => heard.push(message))
        .on('postgres_changes', { event: '*', schema: 'public' }, (row) => heard.push(row))
        .subscribe(resolve);
    });
  expect(await listen('tq-realtime-hanbit', true)).toBe('CHANNEL_ERROR');
  // An open channel is listened to as well, as changes of the database could arrive there. It is
  // awaited so that listening starts before the first change below.
  await listen('anything', false);

  // The phone is offline when the passcode changes, so it adds its job without knowing that it is
  // shut out.
  phoneLine.cut();
  await addJob(phone, '잠기기 전의 일');
  await desk.click('#workspace-chip');
  await desk.fill('#ws-cur-passcode-edit', '2222');
  await desk.click('#btn-save-cur-ws-passcode');
  await says(desk, '비밀번호가 저장되었습니다');
  await desk.click('#workspace-modal .modal-close');
  await addJob(desk, '그 뒤의 일');
  phoneLine.mend();
  await reload(phone);
  const lock = phone.locator('#staff-pass-lock');
  await lock.waitFor();
  await refresh(phone);
  // The phone keeps its own job, but the one added after the change must be absent even after a
  // refresh that was asked for.
  expect(await titlesOn(phone)).toEqual([...before, '잠기기 전의 일'].sort());
  // The workshop's PC came in by the old passcode alone, too.
  for (const page of [phone, pageOf(workshop)]) {
    await page.fill('#lock-staff-pass-input', '2222');
    await page.press('#lock-staff-pass-input', 'Enter');
    await page.waitForSelector('#staff-pass-lock', { state: 'hidden' });
  }
  // Once the new passcode is entered, the job that waited on the phone goes out, and the later one
  // comes in.
  expect(await jobsEverywhere()).toEqual([...before, '잠기기 전의 일', '그 뒤의 일'].sort());

  const link = await newPhone(phoneLine);
  // A link that asks for the admin role but has no passcode must not get in.
  await link.goto(`${wifi.url}/?ws=hanbit&role=admin`);
  await says(link, '이 방은 비밀번호가 설정되어 있습니다');
  expect(await titlesOn(link)).toHaveLength(1);
  await link.close();
  for (const table of ['tq_workspaces', 'tq_users', 'tq_events', 'tq_memos', 'tq_clients', 'tq_audit_logs']) {
    // Row rules hide rows without an error, so a stranger gets an empty list and not a refusal.
    expect(await stranger.from(table).select(), table).toMatchObject({ data: [], error: null });
  }
  const files = await stranger.storage.from('cal-attachments').list('velmar/hanbit');
  expect(files.data ?? []).toEqual([]);
  // Checked at the end, when all the changes above have had their chance to be heard.
  expect(heard).toEqual([]);
  await stranger.removeAllChannels();
});

test('2,300 jobs of which the cloud has a part when the power fails are all on every device afterwards', async () => {
  const before = await titlesOn(pageOf(office));
  await pageOf(office).evaluate(async () => {
    const { state, batchUpsertToCloud, saveStoreLocally } = globalThis as unknown as Desk;
    // No month that a screen shows.
    const day = { start_date: '2020-12-01', end_date: '2020-12-01' };
    const jobs = Array.from({ length: 2300 }, (_, i) => ({
      id: crypto.randomUUID(),
      title: `일 ${i}`,
      ...day,
    }));
    state.events.push(...jobs);
    // The upload is left running, while the save after it is awaited: all 2,300 jobs are on the
    // disk before the power fails, but only a part is in the cloud.
    void batchUpsertToCloud('cal_events', jobs);
    await saveStoreLocally(true);
  });
  const inCloud = async () => (await rowsInCloud('hanbit')).length;
  // Asked every 5 ms to catch the upload midway. The count covers all the firm's rows, so 300
  // leaves room for those that were there before.
  await expect.poll(inCloud, { interval: 5 }).toBeGreaterThan(300);
  await office.program.kill();
  // Shows that the upload was really interrupted; otherwise the restart would have nothing left to
  // send.
  expect(await inCloud()).toBeLessThan(2300);
  await startAgain(office);
  // Some eighty requests, and the test's own reads queue in the same database.
  await expect.poll(inCloud, { interval: 3000, timeout: 3 * PATIENCE }).toBeGreaterThan(2300);
  // More than 2,300 rows doesn't prove that every job is there, as users and logs count too. This
  // compares the devices with the cloud row by row and counts the jobs.
  expect(await jobsEverywhere()).toHaveLength(before.length + 2300);
});

test('the firm moves to a new cloud, which gets everything from the first PC that comes', async () => {
  // Everything has to be in the old cloud first, or `before` would be too short for the number
  // expected in the new one.
  await expectSameEverywhere();
  const before = await rowsInCloud('hanbit');
  const next = await startCloud();
  // Only the office moves, so whatever the new cloud gets comes from this PC. `cloud` stays the
  // old one, which `afterAll` stops.
  await askHost(pageOf(office), 'saveConfig', { supabaseUrl: next.url, supabaseAnonKey: next.anonKey });
  await reload(pageOf(office));
  const count = async () => (await rowsInCloud('hanbit', next)).length;
  await expect.poll(count, { timeout: 120_000 }).toBe(before.length);
  await next.stop();
});
