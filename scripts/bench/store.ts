/** What the start, a change, an idle sync and the daily backup cost in a large firm, against a small one. */
import fs from 'node:fs';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { connect } from '../../cloud/server/devices.ts';
import { type Cloud, startCloud } from '../../cloud/server/index.ts';
import type { CalendarEvent } from '../../src/core/types';
import { askHost } from '../../test/bridge';
import { reload } from '../../test/loading';
import { startProgram } from '../../test/program';
import { median } from './shared/busy';

/**
 * The order counts: `measure` takes the first as the small firm. Each size has to be a multiple of
 * 200, the batch in which `openFirm` inserts.
 */
const SIZES = [200, 20_000] as const;
const EDITS = 41;
const STARTS = 5;

/**
 * The globals of the page that the scripts below use. They are reached through a cast, so nothing
 * checks that these types fit the page.
 */
interface OurPage {
  state: { events: CalendarEvent[]; workspaceId: string; lastAutoBackupDate: string };
  upsertEventToCloud(event: CalendarEvent): Promise<boolean>;
  saveChangesNow(): Promise<void>;
  refreshFromCloud(): Promise<boolean>;
  runDailyBackup(): Promise<void>;
  invalidatePsmStatementsCache(): void;
  checkAndRunScheduledStatementEmails(): Promise<void>;
}

/** All 48 columns and five quote items: about 2 KB. Spread over ten years, none in the month on screen. */
function makeEvent(i: number, workspace_id: string) {
  // `Date.UTC` carries surplus days into later months, so the days run from 1 January 2014 to 29
  // December 2023, and row 3650 starts over at the first. Working in UTC keeps `toISOString` from
  // shifting the day.
  const day = new Date(Date.UTC(2014, 0, 1 + (i % 3650))).toISOString().slice(0, 10);
  const item = (n: number) => ({
    id: `item-${i}-${n}`,
    name: `LED 채널 간판 (전면 발광, 알루미늄 프레임) ${n}`,
    spec: '3000 × 600 × 120 mm',
    unit: 'EA',
    qty: n + 1,
    unitPrice: 185_000,
    note: '야간 시공, 고소 작업차 포함',
  });
  return {
    ...{ id: crypto.randomUUID(), workspace_id, title: `전면간판 시공 ${i}`, start_date: day, end_date: day },
    ...{
      description: '현장 실측 후 시안 확정, 전기 인입 위치 확인. '.repeat(6),
      client_name: `거래처 ${i % 2000}`,
    },
    ...{ location: '서울 마포구 월드컵로 112', contact_phone: '010-1234-5678', amount: 2_775_000 },
    subtasks: ['실측', '시안', '제작'].map((text) => ({ text, done: true })),
    quote_data: { items: [0, 1, 2, 3, 4].map(item), files: [], memo: '부가세 별도' },
    created_at: new Date(1.7e12 + i * 60_000).toISOString(),
    updated_at: new Date(1.7e12 + i * 90_000).toISOString(),
  };
}

/** A desktop program that has loaded a firm of this size from the cloud, and has been restarted since. */
async function openFirm(cloud: Cloud, size: number) {
  const program = await startProgram();
  const { page } = program;
  await askHost(page, 'saveConfig', { supabaseUrl: cloud.url, supabaseAnonKey: cloud.anonKey });
  // The page is loaded again after the cloud's address has been saved, and must be online before
  // its workspace is read.
  await reload(page);
  await page.waitForSelector('#sync-badge.online', { state: 'attached' });
  const code = await page.evaluate(() => (window as unknown as OurPage).state.workspaceId);
  // The page is cut off while the cloud is filled, so that it does not take in the rows batch by
  // batch.
  await page.context().setOffline(true);
  const maker = connect({ url: cloud.url, anonKey: cloud.serviceKey });
  // 20,000 rows take 100 requests. A failed one throws, as a firm with fewer rows would falsify
  // the comparison.
  for (let from = 0; from < size; from += 200) {
    const events = Array.from({ length: 200 }, (_, i) => makeEvent(from + i, code));
    await maker.from('tq_events').insert(events).throwOnError();
  }
  await page.context().setOffline(false);
  // One refresh need not bring all rows, so it is repeated until the list is complete. Saving
  // before the reload lets the restarted page find them on the device.
  await page.evaluate(async (count) => {
    const ours = window as unknown as OurPage;
    while (ours.state.events.length < count) await ours.refreshFromCloud();
    await ours.saveChangesNow();
  }, size);
  await reload(page);
  await page.waitForSelector('#sync-badge.online', { state: 'attached' });
  return program;
}

const idleSyncBytes = (page: Page) =>
  page.evaluate(async () => {
    const ours = window as unknown as OurPage;
    // This first refresh fetches what is still outstanding. Only the second one, behind the
    // counting `fetch`, is idle.
    await ours.refreshFromCloud();
    const plainFetch = window.fetch;
    let bytes = 0;
    // Counts the bodies of request and answer, without headers. A body can be read only once, so
    // the count reads a clone and the page gets the answer itself.
    window.fetch = async (address, init) => {
      const answer = await plainFetch(address, init);
      bytes += String(init?.body ?? '').length + (await answer.clone().arrayBuffer()).byteLength;
      return answer;
    };
    // A failed sync may transfer next to nothing and would pass for a cheap one.
    if (!(await ours.refreshFromCloud())) throw new Error('the sync failed');
    window.fetch = plainFetch;
    return bytes;
  });

/** From the edit until IndexedDB and the host have it, and the characters that the browser stored for it. */
const editOnce = (page: Page, round: number) =>
  page.evaluate(async (n) => {
    const ours = window as unknown as OurPage;
    let characters = 0;
    // The original methods are kept for two uses: the counting ones call them, and they are put
    // back at the end. The replacements are plain functions because they need the store as `this`.
    const [{ put }, { setItem }] = [IDBObjectStore.prototype, Storage.prototype];
    IDBObjectStore.prototype.put = function (value, key) {
      characters += String(value).length;
      return put.call(this, value, key);
    };
    Storage.prototype.setItem = function (key, value) {
      characters += value.length;
      setItem.call(this, key, value);
    };
    const { events } = ours.state;
    const start = performance.now();
    // Each round takes another place, counted from the end of the list: with 200 events, round 0
    // edits index 199 and round 40 index 159. The call is not awaited, since the time until
    // `saveChangesNow` is done is what counts.
    void ours.upsertEventToCloud({ ...events[events.length - 1 - n]!, title: `고친 제목 ${n}` });
    await ours.saveChangesNow();
    const ms = performance.now() - start;
    // Without this the next round would wrap the counting methods again and count every character
    // twice.
    Object.assign(IDBObjectStore.prototype, { put });
    Object.assign(Storage.prototype, { setItem });
    return { ms, characters };
  }, round);

/** The bytes of the host's files that were written since the last call. */
function watchHostFiles(dataDir: string) {
  // The state of each file at the last call. It starts empty, so the first call returns the full
  // size of all files and serves only as a baseline.
  const last = new Map<string, fs.Stats>();
  return () => {
    const names = fs.readdirSync(dataDir).filter((name) => name.startsWith('zodaz_store_'));
    return names.reduce((sum, name) => {
      const [before, now] = [last.get(name), fs.statSync(path.join(dataDir, name))];
      last.set(name, now);
      // A file with the same inode counts by its growth, a replaced one by its whole size. From
      // 5,000 to 5,300 bytes that is 300 for an append, but 5,300 for a new file under the old
      // name.
      return sum + now.size - (before?.ino === now.ino ? before.size : 0);
    }, 0);
  };
}

/** The longest time for which the page took no input during the daily backup, and how long that took. */
const backupPause = (page: Page) =>
  page.evaluate(async () => {
    const ours = window as unknown as OurPage;
    const start = performance.now();
    let [last, longest] = [start, 0];
    // A timer can fire only when the main thread is free, so the gap between two beats shows how
    // long it was blocked. Beats at 0, 4 and 104 ms give 100.
    const beat = () => {
      longest = Math.max(longest, performance.now() - last);
      last = performance.now();
    };
    const timer = setInterval(beat, 1);
    ours.state.lastAutoBackupDate = '';
    await ours.runDailyBackup();
    // A last beat by hand, for the stretch between the timer's last one and the end of the backup.
    beat();
    clearInterval(timer);
    return { longest, total: performance.now() - start };
  });

/** From the start of the page until it has its rows and takes input. */
async function startOnce(page: Page): Promise<number> {
  // Waiting only for the commit lets the polling begin while the page is still loading.
  await page.reload({ waitUntil: 'commit' });
  // `performance.now()` counts from the start of the navigation, so its value is the whole time of
  // the start and needs nothing subtracted. Polling can make it about 10 ms too long.
  const ready = await page.waitForFunction(
    () => document.querySelector('#app-root:not([aria-busy])') && performance.now(),
    undefined,
    { polling: 10 },
  );
  return Number(await ready.jsonValue());
}

const TICKS = 50;

/** A tick of the statement mails with twenty rules and none due, which must need neither the books nor the cloud. */
const idleTick = (page: Page) =>
  page.evaluate(async (ticks) => {
    const ours = window as unknown as OurPage;
    const rules = Array.from({ length: 20 }, (_, n) => ({
      id: `r${n}`,
      vendorName: `거래처 ${n}`,
      sendMode: 'auto',
    }));
    // The rules are stored under the page's own workspace.
    const key = `psm_auto_stmt_schedules_v1_${ours.state.workspaceId}`;
    localStorage.setItem(key, JSON.stringify({ updatedAt: new Date().toISOString(), rules }));
    const times: number[] = [];
    for (let tick = 0; tick < ticks; tick++) {
      // A tick that needed a ledger would pay for building it.
      ours.invalidatePsmStatementsCache();
      const start = performance.now();
      await ours.checkAndRunScheduledStatementEmails();
      times.push(performance.now() - start);
    }
    return times;
  }, TICKS);

/**
 * Idle sync and tick are measured online, right after a firm has been opened. Then its page goes
 * offline, and the backup, the edits and the starts follow. Edits and starts alternate between the
 * firms, so that a slow moment of the machine falls on both.
 */
export default async function measure() {
  const cloud = await startCloud();
  const firms = [];
  try {
    for (const size of SIZES) {
      const program = await openFirm(cloud, size);
      const idle = await idleSyncBytes(program.page);
      const tick = median(await idleTick(program.page));
      // The cloud's time is no part of a save.
      await program.page.context().setOffline(true);
      // The zeros only give the arrays their type; round 0 overwrites them.
      firms.push({
        program,
        idle,
        tick,
        hostBytes: watchHostFiles(program.dataDir),
        ms: [0],
        bytes: [0],
        starts: [0],
      });
    }
    const [small, large] = [firms[0]!, firms[1]!];
    const backup = await backupPause(large.program.page);
    for (let round = 0; round < EDITS; round++) {
      for (const firm of firms) {
        // Discards what the host has written since the last call, so that the call after the edit
        // counts this edit alone.
        firm.hostBytes();
        const { ms, characters } = await editOnce(firm.program.page, round);
        firm.ms[round] = ms;
        firm.bytes[round] = characters + firm.hostBytes();
      }
    }
    for (let round = 0; round < STARTS; round++) {
      for (const firm of firms) firm.starts[round] = await startOnce(firm.program.page);
    }
    // Both values must be in the same unit, which cancels out in the ratio.
    const line = (what: string, unit: string, ofLarge: number, ofSmall: number) => ({
      what: `${what}, 20,000 events against 200 (${ofLarge.toFixed(1)} ${unit}, ${ofSmall.toFixed(1)} ${unit})`,
      ratio: ofLarge / ofSmall,
      goal: 2,
    });
    return [
      line('start with rows of full weight', 'ms', median(large.starts), median(small.starts)),
      line('time to save one edit', 'ms', median(large.ms), median(small.ms)),
      line('written for one edit', 'KB', median(large.bytes) / 1000, median(small.bytes) / 1000),
      line('transferred by an idle sync', 'bytes', large.idle, small.idle),
      line('an idle tick of the statement mails, with a cloud', 'ms', large.tick, small.tick),
      {
        what: `longest pause of the page in the daily backup of 20,000 events (${backup.longest.toFixed(0)} ms), against the whole backup (${backup.total.toFixed(0)} ms)`,
        ratio: backup.longest / backup.total,
        goal: 0.05,
      },
    ];
  } finally {
    // The programs are stopped before the cloud they are connected to, also when a measurement has
    // thrown.
    for (const { program } of firms) await program.stop();
    await cloud.stop();
  }
}
