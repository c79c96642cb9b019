/*
 * Runs the price handler against a real HTTPS server on a free local port. A new server is started
 * before each test and `settings.priceServiceHost` is pointed at it; it notes each request's URL
 * in `asked` and then lets the current `answer` reply. A test sets `answer` first, calls the
 * handler next, and compares the reply and, where it matters, what was asked.
 */
import https from 'node:https';
import type { AddressInfo } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { settings } from '#settings';
import { trustedServer } from '../test/trusted-server';
import { priceHandlers } from './price-proxy';

const { fetchPpsPriceApi } = priceHandlers;
const operation = 'getStdMarkUprcinfoList';

let certificate: { key: string; cert: string };
let service: https.Server;
let asked: (string | undefined)[];
let answer: Parameters<typeof https.createServer>[1];

beforeAll(async () => {
  certificate = await trustedServer('localhost');
});
beforeEach(async () => {
  asked = [];
  answer = (_request, response) => response.end('{"가격":1}');
  service = https.createServer(certificate, (request, response) => {
    asked.push(request.url);
    // Looked up at each request, so a test can replace `answer` while the server is already
    // listening.
    answer!(request, response as never);
  });
  await new Promise<void>((resolve) => service.listen(0, resolve));
  settings.priceServiceHost = `localhost:${(service.address() as AddressInfo).port}`;
});
afterEach(() => {
  vi.restoreAllMocks();
  // `close()` alone only stops new connections, so those still open are ended first.
  service.closeAllConnections();
  service.close();
});

// The first key has no %XX in it and gets encoded; the second has, so it is only trimmed. In the
// second case page 0 becomes 1, the `type` of the caller gives way to json, and blank or null
// values are left out.
test.each([
  ['plain+key/==', undefined, 'ServiceKey=plain%2Bkey%2F%3D%3D&type=json&pageNo=1&numOfRows=30'],
  [
    ' done%2Bkey%3d ',
    {
      krnPrdctNm: ' 철판 2t ',
      numOfRows: 100,
      pageNo: 0,
      type: 'xml',
      inqryDiv: '1',
      blank: ' ',
      none: null,
    },
    `ServiceKey=done%2Bkey%3d&type=json&pageNo=1&numOfRows=100&krnPrdctNm=${encodeURIComponent('철판 2t')}&inqryDiv=1`,
  ],
])('the key "%s" and its parameters reach the service', async (serviceKey, params, query) => {
  const reply = await fetchPpsPriceApi({ operation: ` ${operation} `, serviceKey, params });
  expect(reply).toEqual({ ok: true, status: 200, raw: '{"가격":1}' });
  expect(asked).toEqual([`/1230000/ao/PriceInfoService/${operation}?${query}`]);
});

test('what must not be asked never leaves the PC', async () => {
  const ask = async (name: string, serviceKey: string) =>
    (await fetchPpsPriceApi({ operation: name, serviceKey })).error;
  expect(await ask('../BidPublicInfoService/getList', 'key')).toBe('허용되지 않은 조달청 오퍼레이션입니다.');
  expect(await ask(operation, ' ')).toBe('공공데이터포털 인증키가 비어 있습니다.');
  // The host is checked after the operation and the key, so both have to be valid from here on.
  settings.priceServiceHost = '';
  expect(await ask(operation, 'key')).toMatch('설정되지 않았습니다');
  expect(asked).toEqual([]);
});

// The redirect is not followed: 302 is returned like any other status, after a single request.
test.each([
  [302, { Location: '/elsewhere' }],
  [401, {}],
])('an answer with the status %i comes back as it is', async (status, headers) => {
  answer = (_request, response) => response.writeHead(status, headers).end('등록되지 않은 키');
  const reply = await fetchPpsPriceApi({ operation, serviceKey: 'key' });
  expect(reply).toEqual({ ok: false, status, raw: '등록되지 않은 키' });
  expect(asked).toHaveLength(1);
});

test('an answer that breaks off is an error, not a short answer', async () => {
  answer = (_request, response) => {
    // The header promises 100 bytes and 10 are sent. The 20 ms let them go out, so that the
    // connection breaks while the body is being read.
    response.writeHead(200, { 'Content-Length': 100 }).write('{"items":[');
    setTimeout(() => response.destroy(), 20);
  };
  expect(await fetchPpsPriceApi({ operation, serviceKey: 'key' })).toEqual({ ok: false, error: 'aborted' });
});

test('a slow service is waited for, a silent one given up', async () => {
  const { get } = https;
  // Cuts the 15,000 ms to 1,500 ms. The real `get` was taken before the spy, or the mock would
  // call itself.
  vi.spyOn(https, 'get').mockImplementation(((address: string, options: https.RequestOptions, use: never) =>
    get(address, { ...options, timeout: options.timeout! / 10 }, use)) as typeof get);
  answer = async (_request, response) => {
    // Seven characters at 300 ms each take 2,100 ms, longer than the limit, but no single gap
    // reaches it: the limit is on silence, not on the whole answer.
    for (const part of '느린 답입니다') {
      response.write(part);
      await pause(300);
    }
    response.end();
  };
  expect(await fetchPpsPriceApi({ operation, serviceKey: 'key' })).toMatchObject({ raw: '느린 답입니다' });

  const silent = { ok: false, error: '조달청 서버 응답 시간 초과 (15초)' };
  answer = () => {};
  expect(await fetchPpsPriceApi({ operation, serviceKey: 'key' })).toEqual(silent);
  // Here the answer has begun before the silence, so the limit must hold while the body is read
  // too.
  answer = (_request, response) => response.write('{');
  expect(await fetchPpsPriceApi({ operation, serviceKey: 'key' })).toEqual(silent);
});
