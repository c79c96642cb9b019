/** A PC without a screen: the browser that opens the printed address is its window. */
import { once } from 'node:events';
import fs from 'node:fs';
import http from 'node:http';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { HOST_ID } from '../main/host';
import { pageIsReady } from './loading';
import { newDevice, openPhone, startWithoutScreen } from './program';

/** It had this port the last time. Other programs take the first that is free, also between two starts of this one. */
function deviceWithPort(userDataDir = newDevice(), config = {}): string {
  // Files that are already in `nv_data` stay, but a config of the same name is replaced whole. A
  // later call on the same device therefore gives it a new port and keeps its store.
  const data = path.join(userDataDir, 'nv_data');
  // The port lies between 20000 and 29999: a random 0.5 gives 25000. Drawing it makes it unlikely
  // that two test devices want the same one.
  const address = `http://127.0.0.1:${Math.floor(20_000 + 10_000 * Math.random())}/`;
  fs.mkdirSync(data, { recursive: true });
  const content = { ...config, withoutScreen: { key: '', browser: '', address } };
  fs.writeFileSync(path.join(data, `zodaz_config_${HOST_ID}.json`), JSON.stringify(content));
  return userDataDir;
}

const TITLE = '하늘카페 간판 시공';

test('the printed address opens the calendar of the PC, in one browser at a time', async () => {
  const program = await startWithoutScreen(deviceWithPort());
  const first = await openPhone(program.address);
  await pageIsReady(first);
  // Gets the save of the whole store out of the way, so that the job entered next travels by
  // itself through `appendLocalDb`, the request held up below.
  await first.evaluate('saveChangesNow()');
  // A slow line: the job is still on its way to the PC when another browser opens the calendar.
  const isTaken = () => first.getByText('다른 브라우저에서 열었습니다').waitFor();
  // The request goes on only when the first page reads that another browser has taken over. The
  // job thus reaches the PC after the change of browsers, and the second page must still show it.
  await first.route('**/host/appendLocalDb*', (route) => isTaken().then(() => route.continue()));
  await first.evaluate('openEventModal()');
  await first.fill('#evt-title', TITLE);
  await first.getByRole('button', { name: /저장/ }).last().click();
  const second = await openPhone(program.address);
  await pageIsReady(second);
  await second.getByText(TITLE).first().waitFor();
  await isTaken();

  // Keeps the host and port of the printed address and drops its path and query. What is left must
  // open no calendar, and a direct call to the host must be refused as well.
  const stranger = await openPhone(new URL('/', program.address).href);
  await stranger.getByText('프로그램을 켤 때 나온 주소').waitFor();
  expect(
    await stranger.evaluate(() => fetch('/host/getConfig', { method: 'POST' }).then((r) => r.status)),
  ).toBe(403);

  // The first program still runs on this folder, so the second start ends by itself. Its log is
  // read after `ended`, when nothing more is added to it.
  const again = await startWithoutScreen(program.userDataDir);
  await again.ended;
  expect(again.log()).toContain('이미 실행 중입니다');
  expect(again.address).toBe(program.address);
  await program.stop();

  // What the page knew may no longer be what the PC has: it loads anew.
  const back = await startWithoutScreen(program.userDataDir);
  expect(back.address).toBe(program.address);
  // The test never touches the second page after the restart. Its navigation entry turns to
  // `reload` only when the page has loaded itself anew, which works because the address stayed the
  // same.
  await second.waitForFunction(() => {
    const [start] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
    return start?.type === 'reload';
  });
  await second.getByText(TITLE).first().waitFor();
  await back.stop();

  // Another program has taken the port.
  const { port } = new URL(program.address);
  // The port is free since `back` has stopped. Without the wait for `listening` the program could
  // start first and get its old port again.
  const other = http.createServer().listen(Number(port), '0.0.0.0');
  await once(other, 'listening');
  const moved = await startWithoutScreen(program.userDataDir);
  expect(moved.address).not.toBe(program.address);
  await first.goto(moved.address);
  await pageIsReady(first);
  await first.getByText(TITLE).first().waitFor();
  other.close();
  await moved.stop();
});

test('a job that the line has kept back reaches the browser that has taken over, also after a restart', async () => {
  const program = await startWithoutScreen(deviceWithPort());
  const first = await openPhone(program.address);
  await pageIsReady(first);
  /** The first job after a start is saved with the whole store, the next one by itself. */
  const titles = [TITLE, `${TITLE} 2`];
  // The form is filled before the requests are cut, and the cut outlasts this function: the caller
  // ends it with `unroute` and the same pattern. The message at the end tells that the page has
  // noticed the break.
  const writeOffline = async (page: Page, title: string) => {
    await page.evaluate('openEventModal()');
    await page.fill('#evt-title', title);
    await page.route('**/host/*LocalDb*', (route) => route.abort());
    // The page may find the line broken, and cover its buttons, before the click.
    await page.evaluate('void saveEventFromModal()');
    await page.getByText('프로그램과 연결이 끊겼습니다').waitFor();
  };
  await writeOffline(first, titles[0]!);
  const second = await openPhone(program.address);
  await pageIsReady(second);
  // `count` doesn't wait, so it means something only after `pageIsReady`. Zero shows that the job
  // has not reached the PC yet.
  expect(await second.getByText(TITLE).count()).toBe(0);
  await second.close();
  // The wait begins before the line is mended, as the answer could otherwise be over before anyone
  // listens. The program stops only after that answer.
  const isSent = first.waitForResponse('**/host/late');
  await first.unroute('**/host/*LocalDb*');
  await isSent;
  await program.stop();

  const again = await startWithoutScreen(program.userDataDir);
  const third = await openPhone(again.address);
  await pageIsReady(third);
  await third.getByText(titles[0]!).first().waitFor();
  // Again the whole store is saved first, so that the second title is kept back as a single job.
  await third.evaluate('saveChangesNow()');
  await writeOffline(third, titles[1]!);
  const fourth = await openPhone(again.address);
  await pageIsReady(fourth);
  await again.stop();
  const last = await startWithoutScreen(program.userDataDir);
  await third.unroute('**/host/*LocalDb*');
  // `exact` is needed because the first title is contained in the second: a page with the second
  // alone would otherwise pass for both.
  for (const title of titles) await third.getByText(title, { exact: true }).first().waitFor();
  await last.stop();
});

test('a new PC that goes on with the data of the former one is shown by the same browser', async () => {
  const program = await startWithoutScreen(deviceWithPort());
  const page = await openPhone(program.address);
  await pageIsReady(page);
  await page.evaluate('openEventModal()');
  await page.fill('#evt-title', TITLE);
  await page.getByRole('button', { name: /저장/ }).last().click();
  await page.getByText(TITLE).first().waitFor();
  await page.evaluate('saveChangesNow()');
  await program.stop();

  const data = path.join(program.userDataDir, 'nv_data');
  // The names are joined by line breaks and the `m` flag lets `^` and `$` match at each of them,
  // so `mark` is what stands between `zodaz_store_` and `.json`.
  const [, mark] = /^zodaz_store_(.+)\.json$/m.exec(fs.readdirSync(data).join('\n'))!;
  for (const name of fs.readdirSync(data).filter((file) => file.includes(mark!)))
    fs.renameSync(path.join(data, name), path.join(data, name.replace(mark!, 'OFFICE')));
  // The renamed files now look like those of a PC called OFFICE, while the config written here
  // belongs to this PC and has a new port.
  const copied = await startWithoutScreen(deviceWithPort(program.userDataDir, { asksForFormerPc: true }));
  const browser = await openPhone(copied.address);
  await browser.getByText('OFFICE 이어서 쓰기').click();
  // The choice ends the program. Starting again before that would meet one that is still running,
  // as in the first test.
  await copied.ended;
  const again = await startWithoutScreen(program.userDataDir);
  expect(again.address).toBe(copied.address);
  await browser.getByText(TITLE).first().waitFor();
  await again.stop();
});
