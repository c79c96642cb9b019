/*
 * Starts the program once, asks it for the address at which it serves phones, and checks what is
 * handed out there. One test opens the calendar in a phone's browser and gathers page errors and
 * failed requests; the other sends bare requests for other paths and compares each answer with
 * that of `/`. Both rely on `address`, which is set before them.
 */
import http from 'node:http';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { settings } from '#settings';
import { askHost } from './bridge';
import { openPhone, type Program, startProgram } from './program';

let program: Program;
let address: string;

beforeAll(async () => {
  program = await startProgram();
  const reply = await askHost(program.page, 'getLocalMobileUrl');
  if (!reply.ok) throw new Error(reply.error);
  address = reply.url;
});
afterAll(() => program?.stop());

test('a phone in the office opens the calendar from the PC', async () => {
  const phone = await openPhone('about:blank');
  const problems: string[] = [];
  phone.on('pageerror', (error) => problems.push(error.message));
  phone.on('requestfailed', (request) => {
    // The weather comes from outside, so its failure says nothing about this server.
    if (!request.url().startsWith(settings.weatherForecastUrl)) problems.push(request.url());
  });
  await phone.goto(address);
  await phone.waitForSelector('.mobile-top-header', { state: 'visible' });
  expect(await phone.evaluate(() => 'calendarApp' in globalThis)).toBe(false);
  expect(problems).toEqual([]);
  await phone.close();
});

test('whatever else is asked for, the PC hands out the page', async () => {
  const read = (target: string) =>
    new Promise<string>((resolve, reject) => {
      // The path goes to `http.get` apart from the address, since a parsed URL would resolve `..`
      // before it is sent.
      const { hostname, port } = new URL(address);
      http
        .get({ hostname, port, path: target }, async (response) =>
          resolve((await response.toArray()).join('')),
        )
        .on('error', reject);
    });
  const page = await read('/');
  expect(page).toContain('<title>누브라 AI 비서</title>');
  const own = path.join(program.dataDir, 'zodaz_config.json');
  for (const target of [
    '/main.js',
    '/../main.js',
    '/src/%2e%2e/package.json',
    '/nv_data/',
    own,
    `/..${own}`,
  ]) {
    expect(await read(target), target).toBe(page);
  }
});
