/*
 * Runs the real request listener of the phone server against a throwaway program folder and checks
 * what a client gets back. Before each test the folder is filled with servable files and with
 * others marked SECRET, and a server is started on it; afterwards both are removed. Requests go
 * through `get`, which leaves odd paths untouched, except in the caching test, where `fetch` does
 * the job. The choice of the network address needs no request and is tested with invented
 * adapters.
 */
import fs from 'node:fs';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getFallbackLanIp, servePage } from './phone-server';

let appDir: string;
let server: http.Server;

beforeEach(async () => {
  appDir = fs.mkdtempSync(path.join(os.tmpdir(), 'phone-'));
  // Each text names its file, so a body shows which one was served. The SECRET files lie beside
  // `src`, and one in a folder below it, where only a single file name directly in `src` or
  // `assets` may be reached.
  const files = {
    'src/index.html': 'the page',
    'src/app.js': 'the logic',
    'src/zodaz-seed-db.js': 'the prices',
    'assets/icon-192.png': 'the icon',
    'main.js': 'SECRET host',
    'package.json': 'SECRET manifest',
    'nv_data/zodaz_config.json': 'SECRET configuration',
    'src/nv_data/store.json': 'SECRET store',
  };
  for (const [name, text] of Object.entries(files)) {
    fs.mkdirSync(path.dirname(path.join(appDir, name)), { recursive: true });
    fs.writeFileSync(path.join(appDir, name), text);
  }
  // Port 0 lets the system pick a free one, which `get` reads from the server. It is known only
  // after the `listening` event, hence the wait.
  server = http.createServer(servePage(appDir)).listen(0, '127.0.0.1');
  await new Promise((resolve) => server.once('listening', resolve));
});

afterEach(() => {
  vi.restoreAllMocks();
  server.close();
  fs.rmSync(appDir, { recursive: true });
});

/** Sends the path as it stands: `fetch` would tidy it up first. */
const get = (target: string, headers = {}) =>
  new Promise<{ status?: number; type?: string; body: string; part?: string }>((resolve, reject) => {
    const { port } = server.address() as AddressInfo;
    http
      .get({ port, host: '127.0.0.1', path: target, headers }, async (response) => {
        const chunks = await response.toArray();
        const body = Buffer.concat(chunks).toString();
        const part = response.headers['content-range'];
        resolve({ status: response.statusCode, type: response.headers['content-type'], body, part });
      })
      .on('error', reject);
  });

test.each([
  ['/?ws=nv-123456', 'text/html; charset=utf-8', 'the page'],
  ['/index.html', 'text/html; charset=utf-8', 'the page'],
  ['/app.js?v=2', 'text/javascript; charset=utf-8', 'the logic'],
  ['/src/app.js', 'text/javascript; charset=utf-8', 'the logic'],
  ['/zodaz-seed-db.js', 'text/javascript; charset=utf-8', 'the prices'],
  ['/assets/icon-192.png', 'image/png', 'the icon'],
])('%s is served', async (target, type, body) => {
  // `toEqual` ignores keys that are undefined, so `part` may be missing from the expected answer.
  expect(await get(target)).toEqual({ status: 200, type, body });
});

// The paths fail at different steps. `/../main.js` is reduced to `/main.js` by the URL parser and
// then looked up in `src`, where there is none. `/src/..%2fmain.js` keeps its slash until it is
// decoded, and then no longer fits the pattern of one file name. Both end at the page with status
// 200, not at an error.
test.each([
  '/missing.js',
  '/assets',
  '/main.js',
  '/../main.js',
  '/src/../../main.js',
  '/src/..%2fmain.js',
  '/assets/%2e%2e/main.js',
  '/assets/..\\main.js',
  '/..%5cmain.js',
  '/....//main.js',
  '/package.json',
  '/nv_data/zodaz_config.json',
  '/src/nv_data/store.json',
  '/src/../nv_data/zodaz_config.json',
  '/%6ev_data/zodaz_config.json',
  '/etc/passwd',
  'file:///etc/passwd',
])('%s gives the page and nothing else', async (target) => {
  expect(await get(target)).toMatchObject({ status: 200, body: 'the page' });
});

// The page's text has 8 bytes, numbered 0 to 7. `-4` means the last four, so it starts at 8 - 4 =
// 4; an end of 99 is cut to 7; a start at 8 lies past the end and gives 416. Two ranges at once
// get the whole file.
test.each([
  ['bytes=0-1', 206, 'th', 'bytes 0-1/8'],
  ['bytes=4-', 206, 'page', 'bytes 4-7/8'],
  ['bytes=-4', 206, 'page', 'bytes 4-7/8'],
  ['bytes=4-99', 206, 'page', 'bytes 4-7/8'],
  ['bytes=8-', 416, '', 'bytes */8'],
  ['bytes=0-1,4-5', 200, 'the page', undefined],
])('a player that asks for %s gets that part', async (range, status, body, part) => {
  expect(await get('/', { range })).toMatchObject({ status, body, part });
});

test('without a page there is nothing to serve', async () => {
  fs.rmSync(path.join(appDir, 'src/index.html'));
  expect(await get('/')).toMatchObject({ status: 404, body: 'Not found' });
});

/**
 * Holds only the fields that `getFallbackLanIp` reads, hence the cast.
 */
const adapter = (address: string, internal = false) =>
  [{ family: 'IPv4', address, internal }] as os.NetworkInterfaceInfo[];

// In the first case the virtual adapter has the 192.168 address that would win if its name weren't
// filtered out. In the last, the internal and the 169.254 address both drop out, which leaves the
// loopback default.
test.each([
  [
    'the only real adapter',
    { 'vEthernet (WSL)': adapter('192.168.99.1'), LAN: adapter('10.0.0.7') },
    '10.0.0.7',
  ],
  ['a home network first', { VPN: adapter('10.0.0.7'), WLAN: adapter('192.168.0.5') }, '192.168.0.5'],
  ['no network', { lo: adapter('127.0.0.1', true), LAN: adapter('169.254.3.4') }, '127.0.0.1'],
])('the address on the office network: %s', (_, interfaces, address) => {
  vi.spyOn(os, 'networkInterfaces').mockReturnValue(interfaces);
  expect(getFallbackLanIp()).toBe(address);
});

test('a file is sent again only when it has changed', async () => {
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/app.js`;
  const headers = { 'If-None-Match': (await fetch(address)).headers.get('etag')! };
  expect((await fetch(address, { headers })).status).toBe(304);
  // The new text is longer, 13 bytes instead of 9, so the tag differs even if both writes get the
  // same time stamp.
  fs.writeFileSync(path.join(appDir, 'src/app.js'), 'the new logic');
  expect(await (await fetch(address, { headers })).text()).toBe('the new logic');
});
