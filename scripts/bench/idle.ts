/** What an open program moves over the network while nobody touches it. */
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { chromium, type Page } from 'playwright-core';
import { connect } from '../../cloud/server/devices.ts';
import { startCloud } from '../../cloud/server/index.ts';
import { findChromium } from '../../desktop-standin/browser';
import { LOCAL_ONLY } from '../../test/switches';

const root = path.resolve(import.meta.dirname, '../..');
const MINUTES = 10;
const OLD_NOTES = 80;

const lengthOf = (headers: Record<string, string>) =>
  Object.entries(headers).reduce((sum, [name, value]) => sum + name.length + value.length + 4, 0);

/** Counts headers and bodies, there and back, and the frames of the realtime connection. */
async function countTraffic(page: Page): Promise<() => number> {
  // The listeners are in place before the network events are switched on, so none is missed. The
  // result is a function and not a number, because the sum keeps growing while the page runs.
  const devtools = await page.context().newCDPSession(page);
  let bytes = 0;
  devtools.on('Network.requestWillBeSent', ({ request }) => {
    bytes += request.url.length + (request.postData?.length ?? 0);
  });
  // The headers arrive in this separate event, so the one above adds just the address and the
  // body.
  devtools.on('Network.requestWillBeSentExtraInfo', ({ headers }) => {
    bytes += lengthOf(headers);
  });
  // What came over the wire for a finished request, still compressed if it was sent that way.
  devtools.on('Network.loadingFinished', ({ encodedDataLength }) => {
    bytes += encodedDataLength;
  });
  for (const event of ['Network.webSocketFrameSent', 'Network.webSocketFrameReceived'] as const) {
    devtools.on(event, ({ response }) => {
      bytes += response.payloadData.length;
    });
  }
  await devtools.send('Network.enable');
  return () => bytes;
}

/**
 * Starts a cloud and a browser of its own, lets the page settle, and then plays ten minutes in
 * fast motion while the traffic is counted.
 */
export default async function measure() {
  const cloud = await startCloud();
  const browser = await chromium.launch({ executablePath: findChromium(), args: [LOCAL_ONLY] });
  try {
    const maker = connect({ url: cloud.url, anonKey: cloud.serviceKey });
    // The notes are written before the page opens, so it finds them there and does not receive
    // them as news during the count.
    await maker.from('tq_audit_logs').insert(
      Array.from({ length: OLD_NOTES }, (_, i) => ({
        id: `note-${i}`,
        workspace_id: 'direct_note',
        target_type: 'admin_direct_note',
        target_id: 'broadcast:all',
        after_data: { title: `지난 안내 ${i}`, body: '점검은 예정대로 끝났습니다. '.repeat(10) },
      })),
    );
    const page = await browser.newPage();
    // Has to come before the page is loaded, so that its timers follow the clock that runFor moves
    // on.
    await page.clock.install();
    // Runs before the page's own scripts, so the settings are already in the storage when the
    // program first reads it.
    await page.addInitScript(
      ([url, key]) => {
        localStorage.setItem('zodaz_sb_url', url!);
        localStorage.setItem('zodaz_sb_key', key!);
        localStorage.setItem('zodaz_workspace_id', 'bench-idle');
      },
      [cloud.url, cloud.anonKey],
    );
    await page.goto(pathToFileURL(path.join(root, 'build/src/index.html')).href);
    await page.waitForSelector('#sync-badge.online', { state: 'attached' });
    await page.waitForSelector('#client-admin-note-chip');
    // Gives the traffic of the start five seconds of page time and two real ones to pass, since
    // counting begins just after.
    await page.clock.runFor(5000);
    await page.waitForTimeout(2000);
    const bytes = await countTraffic(page);
    // The page's time runs fast, in steps that leave each answer the time to arrive.
    for (let second = 0; second < MINUTES * 60; second += 5) {
      await page.clock.runFor(5000);
      await page.waitForTimeout(50);
    }
    // The ratio is an absolute figure here, KB per minute: 102,400 bytes in the ten minutes give
    // 10, exactly the goal.
    return {
      what: `KB that an open program moves in an idle minute, with ${OLD_NOTES} old notes in the cloud`,
      ratio: bytes() / 1024 / MINUTES,
      goal: 10,
    };
  } finally {
    // Runs after a failed wait as well, so neither the browser nor the cloud is left behind.
    await browser.close();
    await cloud.stop();
  }
}
