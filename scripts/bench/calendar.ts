/** The calendar: redrawing the month after one change, and starting with a firm's years in the store. */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import * as esbuild from 'esbuild';
import { type Browser, type ConsoleMessage, chromium, type Page } from 'playwright-core';
import { findChromium } from '../../desktop-standin/browser';
import type { CalendarEvent } from '../../src/core/types';
import { LOCAL_ONLY } from '../../test/switches';
import { median } from './shared/busy';
import { FEW, MANY, withFullWeight } from './shared/firm';
import { inTurns } from './shared/two-firms';

const root = path.resolve(import.meta.dirname, '../..');
const builtPage = pathToFileURL(path.join(root, 'build/src/index.html')).href;

export const THREE_YEARS = 1095;
/** The days that a month's view shows: a small workspace fills them as a large one does. */
export const ONE_VIEW = 42;
const REDRAWS = 80;
const STARTS = 9;
const COLORS = ['#0ea5e9', '#8b5cf6', '#f59e0b', '#10b981', '#ef4444'];

const isoDay = new Intl.DateTimeFormat('sv');

/** Jobs spread evenly over the days around this month; some take three days, a few come back every week. */
export const makeJobs = (count: number, days: number) => lightJobs(count, days).map(withFullWeight);

function lightJobs(count: number, days: number): CalendarEvent[] {
  const now = new Date();
  const dayAt = (offset: number) =>
    isoDay.format(new Date(now.getFullYear(), now.getMonth(), 16 - (days >> 1) + offset));
  return Array.from({ length: count }, (_, i) => {
    const day = (i * 11) % days;
    const hour = 8 + (i % 10);
    return {
      id: `job-${i}`,
      title: `전면간판 시공 ${i}`,
      description: i % 3 ? '' : '크레인 예약, 전기 배선 확인',
      scope: 'shared',
      category: '시공/설치',
      color: COLORS[i % COLORS.length],
      start_date: dayAt(day),
      end_date: dayAt(i % 20 ? day : day + 2),
      start_time: `${String(hour).padStart(2, '0')}:00`,
      end_time: `${String(hour + 1).padStart(2, '0')}:00`,
      all_day: false,
      owner_name: '관리자',
      recurrence_type: i % 1000 === 1 ? 'weekly' : 'none',
      recurrence_days: [],
      excluded_dates: [],
      is_done: i % 9 === 0,
      client_name: `거래처 ${i % 300}`,
      location: '서울 마포구 월드컵로 112',
      amount: 350_000,
      payment_status: 'unpaid',
      is_deleted: false,
      created_at: '2026-01-02T00:00:00.000Z',
      updated_at: '2026-01-02T00:00:00.000Z',
    };
  });
}

/** What both calendars offer here: `redraw` moves a visible job to the next day or back, and times it. */
interface MeasuredPage {
  redraw(round: number): number;
  state: { events: CalendarEvent[] };
  renderAll(): void;
  upsertEventToCloud(event: CalendarEvent): Promise<boolean>;
  saveStoreLocally(immediate: boolean): Promise<void>;
}

/** A device of its own: windows of one device would take in each other's changes. */
const newDevice = (browser: Browser) => browser.newPage({ viewport: { width: 1180, height: 820 } });

async function openOurs(browser: Browser, jobs: CalendarEvent[]): Promise<Page> {
  const page = await newDevice(browser);
  await page.goto(builtPage);
  await page.waitForSelector('.event-pill');
  // As text, for that's how the page gets its records from the store.
  await page.evaluate(async (text) => {
    const ours = window as unknown as MeasuredPage;
    const given: CalendarEvent[] = JSON.parse(text);
    ours.state.events = given;
    ours.renderAll();
    await ours.saveStoreLocally(true);
    const month = [...document.querySelectorAll<HTMLElement>('.day-cell')];
    // Jobs of several days stand before these and what is done behind them, where a full day may not show it.
    const shownJob = (cell?: HTMLElement) =>
      given.find(
        ({ id, start_date, end_date, is_done }) =>
          start_date === cell?.dataset.date &&
          start_date === end_date &&
          !is_done &&
          cell.querySelector(`[data-event-id="${id}"]`),
      );
    const first = month.findIndex((cell, index) => shownJob(cell) && shownJob(month[index + 1]));
    const cells = month.slice(first, first + 2);
    const days = cells.map((cell) => cell.dataset.date!);
    const { id } = shownJob(cells[0])!;
    ours.redraw = (round) => {
      const start = performance.now();
      const job = ours.state.events.find((each) => each.id === id)!;
      const day = days[(round + 1) % 2]!;
      void ours.upsertEventToCloud({ ...job, start_time: '00:00', start_date: day, end_date: day });
      ours.renderAll();
      cells[0]!.parentElement!.getBoundingClientRect();
      const ms = performance.now() - start;
      if (!cells[(round + 1) % 2]!.querySelector(`[data-event-id="${id}"]`)) throw new Error('not redrawn');
      return ms;
    };
  }, JSON.stringify(jobs));
  return page;
}

const OTHER_CALENDAR = `
  import { Calendar } from 'fullcalendar';
  import dayGrid from 'fullcalendar/daygrid';
  import theme from 'fullcalendar/themes/classic';
  import 'fullcalendar/skeleton.css';
  import 'fullcalendar/themes/classic/theme.css';
  import 'fullcalendar/themes/classic/palette.css';
  window.draw = (element, events) => {
    const plugins = [dayGrid, theme];
    const calendar = new Calendar(element, { plugins, initialView: 'dayGridMonth', height: 700, dayMaxEvents: 4, eventClass: 'their-event', events });
    calendar.render();
    return calendar;
  };
`;

interface OtherCalendar {
  getEvents(): { start: Date; setProp(name: string, value: string): void; moveDates(by: object): void }[];
}

const theirEvents = (jobs: CalendarEvent[]) =>
  jobs.map((job) => ({
    id: job.id,
    title: job.title,
    color: job.color,
    start: `${job.start_date}T${job.start_time}`,
    end: `${job.end_date}T${job.end_time}`,
  }));

/** Writes a page with nothing but the other calendar and this script, and returns its address. */
async function writeTheirPage(folder: string, script = ''): Promise<string> {
  await esbuild.build({
    stdin: { contents: OTHER_CALENDAR, resolveDir: root },
    bundle: true,
    minify: true,
    outfile: path.join(folder, 'other.js'),
    logLevel: 'error',
  });
  const file = path.join(folder, 'other.html');
  fs.writeFileSync(
    file,
    '<!doctype html><meta charset="utf-8"><link rel="stylesheet" href="other.css">' +
      `<div id="calendar" style="width: 790px"></div><script src="other.js"></script><script>${script}</script>`,
  );
  return pathToFileURL(file).href;
}

async function openTheirs(browser: Browser, folder: string, jobs: CalendarEvent[]): Promise<Page> {
  const page = await newDevice(browser);
  await page.goto(await writeTheirPage(folder));
  const events = theirEvents(jobs);
  await page.evaluate((given) => {
    const theirs = window as unknown as MeasuredPage & { draw(at: Element, list: unknown): OtherCalendar };
    const element = document.getElementById('calendar')!;
    const calendar = theirs.draw(element, given);
    const now = new Date();
    const middle = new Date(now.getFullYear(), now.getMonth(), 16).toDateString();
    const job = calendar.getEvents().find(({ start }) => start.toDateString() === middle)!;
    job.moveDates({ hours: -job.start.getHours() });
    theirs.redraw = (round) => {
      const before = element.innerHTML;
      const start = performance.now();
      job.moveDates({ days: round % 2 ? -1 : 1 });
      element.getBoundingClientRect();
      const ms = performance.now() - start;
      if (element.innerHTML === before) throw new Error('not redrawn');
      return ms;
    };
  }, events);
  return page;
}

async function measureRedraws(folder: string) {
  const browser = await chromium.launch({ executablePath: findChromium(), args: [LOCAL_ONLY] });
  try {
    const many = makeJobs(MANY, THREE_YEARS);
    const pages = [
      await openOurs(browser, many),
      await openOurs(browser, makeJobs(FEW, ONE_VIEW)),
      await openTheirs(browser, folder, many),
    ];
    // Nothing left over from the preparation may run into the measurement.
    for (const page of pages) await page.requestGC();
    const times = await inTurns(pages, REDRAWS, (page, round) =>
      page.evaluate((n) => (window as unknown as MeasuredPage).redraw(n), round),
    );
    const [ours = 0, ofFew = 0, theirs = 0] = times.map(median);
    return { ours, ofFew, theirs };
  } finally {
    await browser.close();
  }
}

// --- Starting ---

const PAINTED = 'painted after';

/**
 * Says when the month with its jobs has reached the screen and takes input: our picture of it comes sooner. It says so
 * in the console, because a function that Playwright waits for brings a large script into the page that is starting.
 */
function notePaint() {
  const look = () => {
    if (!document.querySelector('#app-root:not([aria-busy]) .event-pill, .their-event'))
      return requestAnimationFrame(look);
    setTimeout(() => console.debug('painted after', performance.now()));
  };
  requestAnimationFrame(look);
}

async function openProfile(folder: string, address: string) {
  const device = await chromium.launchPersistentContext(folder, {
    executablePath: findChromium(),
    args: [LOCAL_ONLY],
  });
  const page = device.pages()[0]!;
  await device.addInitScript(notePaint);
  await page.goto(address);
  return { device, page };
}

/**
 * A large workspace starts from a checkpoint, which the page writes when it has been idle. A start that ends before
 * that leaves the next one to read the rows one by one, which takes more than twice as long and is no usual morning.
 */
const hasCheckpoint = () =>
  new Promise<boolean>((resolve, reject) => {
    const request = indexedDB.open('zodaz_device_store');
    request.onerror = () => reject(request.error);
    request.onsuccess = () => {
      const database = request.result;
      const { workspaceId } = (window as unknown as { state: { workspaceId: string } }).state;
      const found = database.transaction('stores').objectStore('stores').getKey(`checkpoint ${workspaceId}`);
      found.onsuccess = () => {
        database.close();
        resolve(found.result !== undefined);
      };
    };
  });

async function openDevice(folder: string, jobs: CalendarEvent[]) {
  const { device, page } = await openProfile(folder, builtPage);
  await page.waitForSelector('.event-pill');
  await page.evaluate(async (given) => {
    const ours = window as unknown as MeasuredPage;
    ours.state.events.push(...given);
    await ours.saveStoreLocally(true);
  }, jobs);
  // Not `waitForFunction`, which takes the promise itself for a yes.
  while (jobs.length === MANY && !(await page.evaluate(hasCheckpoint))) await page.waitForTimeout(200);
  return { device, page };
}

async function startOnce(page: Page, jobs: number): Promise<number> {
  const isNote = (message: ConsoleMessage) => message.text().startsWith(PAINTED);
  const [painted] = await Promise.all([page.waitForEvent('console', isNote), page.reload()]);
  await page.waitForFunction(
    (count) => !count || (window as unknown as MeasuredPage).state.events.length >= count,
    jobs,
  );
  return Number(painted.text().slice(PAINTED.length));
}

async function measureStarts(folder: string) {
  const full = await openDevice(path.join(folder, 'full'), makeJobs(MANY, THREE_YEARS));
  const jobs = makeJobs(FEW, ONE_VIEW);
  const few = await openDevice(path.join(folder, 'few'), jobs);
  const draw = `draw(document.getElementById('calendar'), ${JSON.stringify(theirEvents(jobs))})`;
  const theirs = await openProfile(path.join(folder, 'theirs'), await writeTheirPage(folder, draw));
  try {
    const times: Record<'full' | 'few' | 'theirs', number[]> = { full: [], few: [], theirs: [] };
    for (let i = 0; i < STARTS; i++) {
      times.full.push(await startOnce(full.page, MANY));
      times.few.push(await startOnce(few.page, FEW));
      times.theirs.push(await startOnce(theirs.page, 0));
    }
    return {
      full: median(times.full),
      few: median(times.few),
      theirs: median(times.theirs),
    };
  } finally {
    await Promise.all([full, few, theirs].map(({ device }) => device.close()));
  }
}

export default async function calendar() {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'calendar-bench-'));
  try {
    const { ours, ofFew, theirs } = await measureRedraws(folder);
    const starts = await measureStarts(folder);
    const ms = (time: number) => `${time.toFixed(1)} ms`;
    return [
      {
        what: `month redrawn after one of 20,000 events moved, against FullCalendar (${ms(ours)}, ${ms(theirs)})`,
        ratio: theirs / ours,
        goal: 10,
        atLeast: true,
      },
      {
        what: `the same redraw, 20,000 events against 200 (${ms(ours)}, ${ms(ofFew)})`,
        ratio: ours / ofFew,
        goal: 2,
      },
      {
        what: `start until input is taken, 20,000 stored events against 200 (${ms(starts.full)}, ${ms(starts.few)})`,
        ratio: starts.full / starts.few,
        goal: 2,
      },
      {
        what: `start until input is taken, the whole page against FullCalendar alone, 200 events (${ms(starts.few)}, ${ms(starts.theirs)})`,
        ratio: starts.few / starts.theirs,
        goal: 1.5,
      },
    ];
  } finally {
    // A browser that has closed its windows may still be writing.
    fs.rmSync(folder, { recursive: true, force: true, maxRetries: 10 });
  }
}
