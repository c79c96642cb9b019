/** The sync: laying the cloud's list over the device's, and a change on its way to another screen. */
import { chromium, type Page } from 'playwright-core';
import { startCloud } from '../../cloud/server/index.ts';
import { findChromium } from '../../desktop-standin/browser';
import { mergeList } from '../../src/core/sync/merge/merge';
import type { CalendarEvent } from '../../src/core/types';
import { LOCAL_ONLY } from '../../test/switches';
import { median } from './shared/busy';
import { openDevice, timeTexts, timeWords, watchText } from './shared/two-devices';

// --- The list ---

const ROWS = 20_000;
const ROUNDS = 25;

/** A row with all columns, as the cloud gives it and as the store keeps it. */
const makeRow = (i: number): CalendarEvent => ({
  id: `00000000-0000-4000-8000-${String(i).padStart(12, '0')}`,
  workspace_id: 'nv-123456',
  title: `전면간판 시공 ${i}`,
  description: '',
  scope: 'shared',
  category: '시공/설치',
  color: '#0ea5e9',
  start_date: '2026-12-01',
  end_date: '2026-12-01',
  start_time: '09:00',
  end_time: '10:00',
  all_day: false,
  owner_id: null,
  owner_name: '관리자',
  attendees: [],
  recurrence_type: 'none',
  recurrence_interval: 1,
  recurrence_days: [],
  recurrence_until: null,
  excluded_dates: [],
  alert_minutes_before: [30],
  email_alert_enabled: true,
  pc_alert_enabled: true,
  is_deleted: false,
  created_at: new Date(1.79e12 + i * 60_000).toISOString().replace('Z', '+00:00'),
  updated_at: new Date(1.79e12 + i * 90_000).toISOString().replace('Z', '+00:00'),
  is_done: false,
  is_starred: false,
  show_dday: false,
  location: '서울 마포구 월드컵로 112',
  contact_phone: '',
  client_name: `거래처 ${i % 2000}`,
  amount: 350_000,
  payment_status: 'unpaid',
  work_folder: '',
  subtasks: [{ text: '실측', done: true }],
  image_data: '',
  paid_amount: 0,
  expense_amount: 0,
  tax_invoice_status: 'none',
  payment_method: '',
  vat_included: false,
  paid_at: null,
  quote_data: { items: [], files: [], memo: '' },
});

/**
 * Gives the time of a merge as a multiple of a plain copy of the same rows, which makes the figure
 * largely independent of the machine's speed.
 */
function measureMerge() {
  // Parsing the text twice gives two equal lists that share no objects, as a list from the cloud
  // and one from the store would be.
  const text = JSON.stringify(Array.from({ length: ROWS }, (_, i) => makeRow(i)));
  const cloud: CalendarEvent[] = JSON.parse(text);
  const local: CalendarEvent[] = JSON.parse(text);
  // One row in a hundred was changed elsewhere, one here.
  for (let i = 0; i < ROWS; i += 100) {
    // With i = 0, row 0 is newer in the cloud and row 1 is newer here, which makes 200 rows of
    // each kind. 2030 is later than any time `makeRow` gives. The two stamps name the same instant
    // in different notations.
    cloud[i]!.updated_at = '2030-01-01T00:00:00+00:00';
    local[i + 1]!.updated_at = '2030-01-01T00:00:00.000Z';
  }
  const time = (work: () => unknown[]) => {
    const start = performance.now();
    // Both kinds of work must return every row, so a merge that drops or doubles some cannot pass
    // as a quick one.
    if (work().length !== ROWS) throw new Error('rows are missing');
    return performance.now() - start;
  };
  const copying: number[] = [];
  const merging: number[] = [];
  // Copy and merge alternate, so that a slow stretch affects both medians.
  for (let round = 0; round < ROUNDS; round++) {
    copying.push(time(() => cloud.map((row) => ({ ...row }))));
    merging.push(time(() => mergeList('cal_events', cloud, local)));
  }
  return median(merging) / median(copying);
}

// --- From screen to screen ---

const CHANGES = 40;

/** The page's global scope, as far as it is used here. */
interface OurPage {
  state: { events: CalendarEvent[] };
  upsertEventToCloud(event: CalendarEvent): Promise<boolean>;
}

/** From the change of a record on one device until its text is painted on the other. */
async function timeChanges(near: Page, far: Page): Promise<number[]> {
  // The observer must be in place before the first change is sent, as `timeTexts` waits for what
  // it notes.
  await watchText(far, '.event-pill');
  return timeTexts(far, CHANGES, 100, (title) =>
    near.evaluate((text) => {
      const page = window as unknown as OurPage;
      const event = page.state.events[0]!;
      // Time origin plus `now()` is a time since the epoch, which can be compared with the one the
      // other page notes. It is taken before the change, so this device's own work counts too.
      const at = performance.timeOrigin + performance.now();
      event.title = text;
      event.updated_at = new Date().toISOString();
      // Not awaited, so that `timeTexts` can begin to wait on the other device at once.
      void page.upsertEventToCloud(event);
      return at;
    }, title),
  );
}

async function measureChanges() {
  const cloud = await startCloud();
  const browser = await chromium.launch({ executablePath: findChromium(), args: [LOCAL_ONLY] });
  try {
    // `browser.newPage` gives each page a context of its own. They share no storage, and a change
    // has to travel through the cloud.
    const near = await openDevice(browser, cloud, 'bench');
    const far = await openDevice(browser, cloud, 'bench');
    // The words come first. The observer of `watchText` stays on the far page and reacts to any
    // change in it by noting the pill's text, which could replace a word in `seen` before it is
    // found.
    const word = median(await timeWords(near, far, CHANGES));
    const painted = median(await timeChanges(near, far));
    return { word, painted };
  } finally {
    await browser.close();
    await cloud.stop();
  }
}

export default async function measure() {
  // The merge runs before cloud and browser are started, so that they do not compete with it for
  // the processor.
  const merge = measureMerge();
  const { word, painted } = await measureChanges();
  return [
    {
      what: `merging a cloud list of ${ROWS} events with ${ROWS} local ones, against copying it`,
      ratio: merge,
      goal: 3,
    },
    {
      what: `a change painted on another device (${painted.toFixed(1)} ms), against a single word painted there (${word.toFixed(1)} ms)`,
      ratio: painted / word,
      goal: 2,
    },
  ];
}
