/*
 * Runs the Gemini reading against a local model server that gives scripted replies, and checks
 * which models were asked, in what order and with which settings. Storage is a Map behind a
 * stubbed localStorage, so what the chain remembers about models lasts within a test and is wiped
 * before the next. Each test scripts its replies first, then reads, then looks at the server's
 * request log. The last test skips the server and times the rate slot on a fake clock.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { settings } from '../../../settings.ts';
import { type ModelReply, type ModelServer, startModelServer } from '../../../test/model-server';
import { getWorkspaceOcrKeyStorageName } from '../../ai-engine/keys/google-key';
import type { ScanInput } from '../engine';
import { waitSmartGeminiRateSlot } from './rate-slot';
import { runGeminiVisionOcr } from './vision';

const KEY = `AIza${'c'.repeat(35)}`;
/**
 * The first test expects AAAA to arrive unchanged, which rests on prepare handing back an image
 * that can't be encoded.
 */
const PICTURE = 'data:image/png;base64,AAAA';

let server: ModelServer;
beforeAll(async () => {
  // Each source that isn't there is logged.
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  server = await startModelServer();
  server.redirectSettings();
  settings.ocrModelsUrl = server.url;
});
afterAll(() => server.stop());

const memory = new Map<string, string>();
beforeEach(() => {
  memory.clear();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => memory.get(key) ?? null,
    setItem: (key: string, text: string) => void memory.set(key, text),
    removeItem: (key: string) => void memory.delete(key),
  });
  // Without a stored key the engine returns undefined before it asks any model.
  memory.set(getWorkspaceOcrKeyStorageName(), KEY);
  server.reset();
});
afterEach(() => vi.useRealTimers());

const read = (scan: Partial<ScanInput> = {}) =>
  runGeminiVisionOcr({
    image: PICTURE,
    firm: { companyName: '한빛광고기획', bizNo: '214-87-30519' },
    isCurrent: () => true,
    onProgress() {},
    ...scan,
  });
const document = (rotationNeeded = 0): ModelReply => ({ json: { vendorName: '가나자재', rotationNeeded } });
/**
 * The message doesn't match KEY_REFUSED, so this 400 counts as a refused setting and not as a
 * refused key.
 */
const badRequest: ModelReply = { status: 400, message: 'Unknown field' };

test('a model that refuses a setting is asked more simply, and the one that answered comes first next time', async () => {
  server.script('gemini-2.5-flash', badRequest);
  server.script('gemini-3.5-flash-lite', badRequest, document());
  expect(await read()).toMatchObject({ answer: { vendorName: '가나자재' }, engine: 'gemini-3.5-flash-lite' });
  const asked = server.requests.filter(({ model }) => model);
  // slice(1) drops temperature, which comes first in every generationConfig. The second model
  // never gets a thinkingConfig, so it has one step fewer to fall back.
  expect(asked.map(({ model, body }) => [model, Object.keys(body.generationConfig).slice(1)])).toEqual([
    ['gemini-2.5-flash', ['responseMimeType', 'thinkingConfig']],
    ['gemini-2.5-flash', ['responseMimeType']],
    ['gemini-2.5-flash', []],
    ['gemini-3.5-flash-lite', ['responseMimeType']],
    ['gemini-3.5-flash-lite', []],
  ]);
  const [{ text }, { inline_data }] = asked[0]!.body.contents[0].parts;
  expect(text).toContain("'한빛광고기획', 사업자번호 '214-87-30519'");
  expect(inline_data).toEqual({ mime_type: 'image/png', data: 'AAAA' });

  // The server forgets its requests here but the Map keeps the good model, which is why that one
  // is asked first and alone.
  server.reset();
  server.script('gemini', document());
  await read();
  expect(server.asked()).toEqual(['gemini:gemini-3.5-flash-lite']);
});

// Turns add up: 90 from the first reading and 180 from the second make 270. When the second fails,
// the first answer stays with its own 180.
test.each([
  ['answers upright', [document(270), document()], 270],
  ['still asks for a turn', [document(90), document(180)], 270],
  ['fails', [document(180), { status: 500 }], 180],
])('a turned page is read twice, and the second reading %s', async (_, replies, turn) => {
  server.script('gemini-2.5-flash', ...replies);
  expect(await read()).toMatchObject({ turn, answer: { vendorName: '가나자재', rotationNeeded: 0 } });
  expect(server.asked()).toHaveLength(2);
});

test('a refused key ends the chain, a used-up model only its own day', async () => {
  server.script('gemini-2.5-flash', { status: 429, message: 'Quota' });
  server.script('gemini', document());
  await read();
  // With the remembered good model gone, only the note about the used-up quota can keep the second
  // read from starting with gemini-2.5-flash.
  memory.delete([...memory.keys()].find((key) => key.startsWith('ocr_last_ok'))!);
  await read();
  expect(server.asked()).toEqual([
    'gemini:gemini-2.5-flash',
    'gemini:gemini-3.5-flash-lite',
    'gemini:gemini-3.5-flash-lite',
  ]);

  server.reset();
  server.script('gemini', { status: 400, message: 'API key not valid.' });
  await expect(read()).rejects.toThrow('유효하지 않거나 만료되었습니다');
  expect(server.asked()).toHaveLength(1);
});

test('nothing more is asked for a scan that was replaced', async () => {
  server.script('gemini', { status: 500 });
  // The scan stops being current as soon as one request is logged, so the loop ends before the
  // second model, without an error.
  expect(await read({ isCurrent: () => !server.asked().length })).toBeUndefined();
  expect(server.asked()).toHaveLength(1);
});

test('eleven requests a minute go out at once, the next ones in a row', async () => {
  vi.useFakeTimers();
  const start = Date.now();
  const sent: number[] = [];
  const ask = () => waitSmartGeminiRateSlot(KEY, 'paced').then(() => sent.push(Date.now() - start));
  await Promise.all(Array.from({ length: 11 }, ask));
  await vi.advanceTimersByTimeAsync(1000);
  const late = [ask(), ask()];
  await vi.advanceTimersByTimeAsync(10_000);
  await Promise.all(late);
  // Both late calls are made at 1000 ms, yet go out at 4100 and 8200: the spacing counts from the
  // burst at 0, not from the call.
  expect(sent).toEqual([...Array(11).fill(0), 4100, 8200]);
});
