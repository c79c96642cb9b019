/*
 * Runs the cloud engine against a local HTTP server that plays both the receipt function and the
 * web service. Each test fills `replies`, from which the server takes one answer per request, and
 * then compares the engine's result and often `asked`, the log of who was called in which order.
 * Settings and state are shared objects: they are pointed at the server once, while the key, the
 * replies and the log are renewed before each test.
 */
import { once } from 'node:events';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { settings } from '../../../settings.ts';
import { state } from '../../core/state';
import { cloud } from '../../core/sync';
import { runFreeCloudReceiptOcr } from './cloud';

/** What the receipt function and the web service answer, in turn; without an answer they fail. */
let replies: { receipt: unknown[]; web: unknown[] };
let asked: string[];
let lastReceipt = '';

const server = http.createServer(async (request, response) => {
  const body = Buffer.concat(await request.toArray()).toString();
  const isReceipt = request.url === '/functions/v1/receipt-ocr';
  if (!isReceipt && request.url !== '/parse/image') return response.writeHead(404).end();
  if (isReceipt) lastReceipt = body;
  // The version stands in the form's body on its own line after the field's name and a blank line,
  // hence the `\s+`.
  asked.push(isReceipt ? 'receipt' : `web ${/OCREngine"\s+(\d)/.exec(body)?.[1]}`);
  const reply = replies[isReceipt ? 'receipt' : 'web'].shift();
  // A 500 makes the source return undefined, so the engine moves on to the next one.
  return response.writeHead(reply ? 200 : 500).end(JSON.stringify(reply ?? {}));
});

beforeAll(async () => {
  // Each source that isn't there is logged.
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // Port 0 lets the system pick a free port, which is known only once the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  Object.assign(settings, { ocrServiceUrl: url, ocrModelsUrl: url });
  // The server compares paths exactly, so a request that kept this slash and began with
  // `//functions` would get a 404.
  state.config.supabaseUrl = `${url}/`;
  // It need only be truthy: without it the receipt function is never asked.
  cloud.raw = {} as typeof cloud.raw;
});
afterAll(() => server.close());
beforeEach(() => {
  settings.ocrServiceKey = 'key';
  replies = { receipt: [], web: [] };
  asked = [];
});

const read = () =>
  runFreeCloudReceiptOcr({
    image: 'data:image/png;base64,AAAA',
    firm: { companyName: '', bizNo: '' },
    isCurrent: () => true,
    onProgress() {},
  });
/**
 * This `rotationNeeded` is the turn itself, while `TextOrientation` below tells how the text lies:
 * 270 there means a turn of 90.
 */
const parsed = (rotationNeeded: number) => ({ ok: true, parsed: { vendorName: '가나', rotationNeeded } });
const page = (ParsedText: string, TextOrientation = 0) => ({
  ParsedResults: [{ ParsedText, TextOrientation }],
});

// A turn starts a second round from the first source, and the turns add up: 90 and then 180 give
// 270. In that round a text's orientation is ignored, so the second 270 leaves the turn at 90.
// '합계3' fails with three characters where four are needed, '-- abc --' for want of Hangul or a
// digit.
test.each<[string, Partial<typeof replies>, object | undefined, string[]]>([
  ['a document', { receipt: [parsed(0)] }, { answer: { vendorName: '가나' }, turn: 0 }, ['receipt']],
  [
    'a document that is turned further at the second look',
    { receipt: [parsed(90), parsed(180)] },
    { turn: 270 },
    ['receipt', 'receipt'],
  ],
  [
    'a text that is too short, and Latin letters alone',
    { receipt: [{ ok: true, rawText: '합계3' }], web: [page('-- abc --'), page('합계 33,000')] },
    { text: '합계 33,000', engine: 'ocr_space_1' },
    ['receipt', 'web 2', 'web 1'],
  ],
  [
    'a text that lies on its side',
    { web: [page('', 270), page('합계 33,000', 270)] },
    { text: '합계 33,000', turn: 90 },
    ['receipt', 'web 2', 'receipt', 'web 2'],
  ],
  ['nothing', {}, undefined, ['receipt', 'web 2', 'web 1']],
])('the services give %s', async (_, given, expected, order) => {
  Object.assign(replies, given);
  const result = await read();
  if (expected) expect(result).toMatchObject(expected);
  else expect(result).toBeUndefined();
  expect(asked).toEqual(order);
});

test('without a key no picture goes to the web service', async () => {
  settings.ocrServiceKey = '';
  expect(await read()).toBeUndefined();
  expect(asked).toEqual(['receipt']);
});

test('an unencrypted server gets the picture, and no key', async () => {
  // A key has to be set, or the empty `geminiKey` below would prove nothing.
  state.config.ocrGeminiKey = `AIza${'c'.repeat(35)}`;
  replies.receipt = [parsed(0)];
  await read();
  expect(JSON.parse(lastReceipt)).toMatchObject({
    imageDataUrl: 'data:image/png;base64,AAAA',
    geminiKey: '',
  });
});
