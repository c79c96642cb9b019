/*
 * Drives the running program through its calendar page, and once through a phone's page, to check
 * that jobs are added, moved and kept. The tests share one variable for the program in use:
 * `start` fills it and waits for the first pill, and the hook after each test stops it. Two tests
 * end the program and start it anew on the same data folder, which shows what had reached the
 * disk.
 */
import { afterEach, expect, test } from 'vitest';
import { askHost } from './bridge';
import { openPhone, type Program, startProgram } from './program';
import { says } from './toasts';

let program: Program | undefined;
afterEach(() => program?.stop());

const start = async (userDataDir?: string) => {
  program = await startProgram({ userDataDir });
  await program.page.waitForSelector('.event-pill');
  return program.page;
};
const SEED = '누브라 AI 비서 시작하기';

test('an event dragged to another day is there at the next start', async () => {
  let page = await start();
  // Kept before the restart, because `start` puts another program into the shared variable.
  const device = program!.userDataDir;
  const pill = page.locator('.event-pill', { hasText: SEED });
  const from = await pill.locator('xpath=ancestor::*[@data-date]').getAttribute('data-date');
  const target = page.locator('.day-cell:not(.today)').nth(16);
  const to = await target.getAttribute('data-date');
  expect(from).not.toBe(to);
  await pill.dragTo(target);
  await target.locator('.event-pill', { hasText: SEED }).waitFor();
  // The day goes along with it.
  expect(await page.locator('#selected-day-events').innerText()).toContain(SEED);
  await program!.stop();

  page = await start(device);
  const found = page.locator(`.day-cell[data-date="${to}"] .event-pill`);
  expect(await found.innerText()).toContain(SEED);
  expect(await page.locator('.event-pill').count()).toBe(1);
});

test('a job of the very first minute outlives a power cut as soon as it is said to be saved', async () => {
  const page = await start();
  await page.click('#btn-new-event');
  await page.fill('#evt-title', '전면간판 실측');
  await page.click('#btn-save-event');
  await says(page, '새 일정이 등록되었습니다');
  // Killed right after the notice, without an orderly stop, so only what was written by then can
  // be found again.
  await program!.kill();
  const next = await start(program!.userDataDir);
  await next.locator('.event-pill', { hasText: '전면간판 실측' }).waitFor();
});

test('a phone adds a job to the day that it shows', async () => {
  const page = await start();
  const reply = await askHost(page, 'getLocalMobileUrl');
  if (!reply.ok) throw new Error(reply.error);
  const phone = await openPhone(reply.url);
  await phone.locator('.day-cell').nth(10).tap();
  await phone.locator('.m-cat-circle', { hasText: '시공/설치' }).tap();
  // Spaces around the text and a tag inside it: the list must show the tag as plain characters,
  // not as bold type.
  await phone.locator('#m-quick-evt-input').fill(' <b>채널간판</b> ');
  await phone.locator('#m-btn-quick-save').tap();
  await phone.locator('#m-sheet-checklist li', { hasText: '<b>채널간판</b>' }).waitFor();
  await phone.locator('#m-sheet-close').tap();
  expect(await phone.locator('.day-cell').nth(10).innerText()).toContain('<b>채널간판</b>');
  await phone.close();
});

test('a double click on a day and one line of text make a new job', async () => {
  const page = await start();
  const day = page.locator('.day-cell:not(.today)').nth(16);
  await day.dblclick();
  // Keys go to whatever has the focus, so typing waits until the title has it.
  await page.waitForFunction(() => document.activeElement?.id === 'evt-title');
  await page.keyboard.type('전면간판 실측');
  await page.click('#btn-save-event');
  await day.locator('.event-pill', { hasText: '전면간판 실측' }).waitFor();
});
