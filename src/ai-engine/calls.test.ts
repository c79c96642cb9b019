import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type ModelReply, type ModelServer, startModelServer } from '../../test/model-server';
import { state } from '../core/state';
import {
  askModels,
  getWorkspaceOcrGeminiKey,
  isValidOcrGeminiKey,
  modelsToTry,
  multiAiProviders,
  noteRateLimit,
  sanitizeOcrGeminiKey,
} from './api';
import { rankModels } from './models/discovery';
import { getPtQuotaDay } from './quota';

const CLASSIC = `AIza${'c'.repeat(35)}`;
const NEW_FORM = `AQ.${'n'.repeat(40)}`;
const GPT = `sk-proj-${'g'.repeat(40)}`;
const CLAUDE = `sk-ant-${'a'.repeat(40)}`;

let server: ModelServer;
beforeAll(async () => {
  server = await startModelServer();
  server.redirectSettings();
});
afterAll(() => server.stop());

beforeEach(() => {
  const memory = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    get length() {
      return memory.size;
    },
    key: (i: number) => [...memory.keys()][i] ?? null,
    getItem: (key: string) => memory.get(key) ?? null,
    setItem: (key: string, text: string) => void memory.set(key, text),
    removeItem: (key: string) => void memory.delete(key),
  });
  state.workspaceId = 'firm';
  server.reset();
});
afterEach(() => vi.useRealTimers());

const { verifyAndSaveAnyKey, clearProviderKey, getKeys, getOrderedConfiguredProviders } = multiAiProviders;
const question = { prompt: '이번 주 일정 알려줘', temperature: 0.25 };
const picture = { base64: 'AAAA', mimeType: 'image/png' };
const NO_CREDIT: ModelReply = {
  status: 429,
  code: 'insufficient_quota',
  message: 'You exceeded your current quota',
};
const BUSY: ModelReply = { status: 429, code: 'rate_limit_exceeded', message: 'Slow down' };

async function connect(...keys: string[]) {
  for (const key of keys) expect(await verifyAndSaveAnyKey(key)).toMatchObject({ ok: true });
  server.reset();
}

test.each([
  [
    'a classic Google key with blanks and quotes',
    ` "${CLASSIC.slice(0, 9)}\n${CLASSIC.slice(9)}" `,
    'gemini',
    CLASSIC,
  ],
  ['a newer Google key', `<${NEW_FORM}>`, 'gemini', NEW_FORM],
  ['an Anthropic key', CLAUDE, 'claude', CLAUDE],
  ['an OpenAI key', GPT, 'openai', GPT],
  ['something else', '견적서 써줘', '', '견적서써줘'],
])('recognises %s', (_, pasted, provider, key) => {
  expect(multiAiProviders.detectProvider(pasted)).toEqual({ provider, key });
});

test.each([
  [`"Bearer ${CLASSIC}"\n`, CLASSIC],
  [`AIza${'c'.repeat(15)}`, ''],
  ['k'.repeat(30), 'k'.repeat(30)],
])('takes %j as the Google key %j', (raw, key) => {
  expect(isValidOcrGeminiKey(raw) ? sanitizeOcrGeminiKey(raw) : '').toBe(key);
});

test.each<[what: string, reply: ModelReply | undefined, told: object]>([
  ['works', undefined, { billingOk: true }],
  ['has no credit', NO_CREDIT, { billingWarning: true, billingUrl: expect.stringContaining('/billing/') }],
])('the answer to a new key that %s says so', async (_, reply, told) => {
  if (reply) server.script('openai', reply);
  expect(await verifyAndSaveAnyKey(GPT)).toMatchObject({ ok: true, provider: 'openai', ...told });
});

test('a refused key is not kept, and the reason never names it', async () => {
  server.script('openai list', { status: 401, message: 'Incorrect API key provided' });
  expect(await verifyAndSaveAnyKey(GPT)).toEqual({
    ok: false,
    error: 'OpenAI 키 인증 실패 (HTTP 401): Incorrect API key provided',
  });
  server.script('gemini list', { status: 400, message: 'API key not valid' });
  expect(await verifyAndSaveAnyKey(CLASSIC)).toMatchObject({ ok: false });
  expect(server.requests.filter(({ provider }) => provider === 'vertex')).toEqual([]);
  expect(getKeys()).toEqual({ gemini: '', openai: '', claude: '' });
});

test('a key that no call gets through with is kept, and is not called connected', async () => {
  server.script('openai', { status: 403, code: 'model_not_found', message: 'Project has no access' });
  const result = await verifyAndSaveAnyKey(GPT);
  expect(result).toMatchObject({ ok: false, error: expect.stringContaining('Project has no access') });
  expect(getKeys().openai).toBe(GPT);
});

test.each([CLASSIC, GPT])(
  'the key %s that this device has no room for is not called connected',
  async (key) => {
    vi.stubGlobal('localStorage', {
      ...localStorage,
      setItem() {
        throw new Error('QuotaExceededError');
      },
    });
    expect(await verifyAndSaveAnyKey(key)).toEqual({
      ok: false,
      error: expect.stringContaining('저장 공간'),
    });
  },
);

test('a newer Google key that works on Vertex AI only is asked there', async () => {
  server.script('gemini list', { status: 401, message: 'no' });
  server.script('vertex', BUSY);
  expect(await verifyAndSaveAnyKey(NEW_FORM)).toMatchObject({ ok: true, provider: 'gemini' });
  server.reset();
  expect(await askModels(question)).toMatchObject({ ok: true, provider: 'gemini_key' });
  expect(server.requests.at(-1)).toMatchObject({ provider: 'vertex', key: NEW_FORM, keyInAddress: false });
});

test('the chosen provider is asked first, then the others; with a picture Gemini is', async () => {
  await connect(CLASSIC, GPT, CLAUDE);
  const order = () => getOrderedConfiguredProviders().map(({ provider }) => provider);
  expect(order()).toEqual(['claude', 'gemini', 'openai']);
  multiAiProviders.setActiveProvider('openai');
  expect(order()).toEqual(['openai', 'gemini', 'claude']);

  expect(await askModels(question)).toMatchObject({ provider: 'openai', modelName: 'gpt-4o-mini' });
  expect(await askModels({ ...question, picture })).toMatchObject({
    provider: 'gemini_key',
    modelName: 'gemini-2.5-flash',
    usedLedgerOcrEngine: true,
  });
  await clearProviderKey('openai');
  expect(order()).toEqual(['claude', 'gemini']);
});

test('a provider without credit hands over to the next, and is left alone for ten minutes', async () => {
  await connect(CLASSIC, GPT);
  server.script('openai', NO_CREDIT);
  const fallbackInfo = { provider: 'openai', reason: 'quota_exhausted', code: 'insufficient_quota' };
  for (const asked of [1, 0]) {
    expect(await askModels(question)).toMatchObject({ provider: 'gemini_key', fallbackInfo });
    expect(server.asked().filter((model) => model.startsWith('openai'))).toHaveLength(asked);
    server.requests.length = 0;
  }
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 10 * 60_000 });
  server.reset();
  expect(multiAiProviders.getProviderHealth('openai').status).toBe('quota_exhausted');
  expect(await askModels(question)).toMatchObject({ provider: 'openai' });
  expect(multiAiProviders.getProviderHealth('openai').status).toBe('ok');
});

test.each([
  ['openai 402', GPT, { status: 402, message: 'Pay' }, 1, true],
  ['openai 429 without billing words', GPT, BUSY, 3, false],
  ['claude 400 about credit', CLAUDE, { status: 400, message: 'Your credit balance is too low' }, 1, true],
  ['claude 400 about the request', CLAUDE, { status: 400, message: 'bad field' }, 3, false],
] as const)('%s', async (_, key, reply, tries, isExhausted) => {
  await connect(key);
  const provider = key === GPT ? 'openai' : 'claude';
  server.script(provider, reply);
  const call = provider === 'openai' ? multiAiProviders.callOpenAi : multiAiProviders.callClaude;
  expect(await call({ apiKey: key, promptText: 'x' })).toBeNull();
  expect(server.asked()).toHaveLength(tries);
  expect(multiAiProviders.getProviderHealth(provider).isCooldownActive).toBe(isExhausted);
});

test('a model at its limit is parked for two minutes, and for the day at the second time', async () => {
  await connect(CLASSIC);
  const start = Date.parse('2026-12-01T18:00:00Z');
  vi.useFakeTimers({ toFake: ['Date'], now: start });
  server.script('gemini-3.8-flash', BUSY);
  const answering = async () => {
    server.requests.length = 0;
    await askModels(question);
    return server.asked();
  };
  const [best, next] = ['gemini:gemini-3.8-flash', 'gemini:gemini-3.5-flash-lite'];
  expect(await answering()).toEqual([best, next]);
  expect(await answering()).toEqual([next]);
  vi.setSystemTime(start + 121_000);
  expect(await answering()).toEqual([best, next]);
  vi.setSystemTime(start + 600_000);
  expect(await answering()).toEqual([next]);
  noteRateLimit('gemini-3.5-flash-lite', 'GenerateRequestsPerDay');
  expect(await answering()).toEqual([best, next]);
  vi.setSystemTime(start + 25 * 3_600_000);
  expect(modelsToTry(['gemini-3.8-flash'])).toEqual(['gemini-3.8-flash']);
});

test('the quota day changes at midnight in California', () => {
  expect(getPtQuotaDay(new Date('2026-03-10T06:59:00Z'))).toBe('2026-03-09');
  expect(getPtQuotaDay(new Date('2026-03-10T07:00:00Z'))).toBe('2026-03-10');
});

test('a model that refuses a setting is asked again without it, and a missing one is remembered', async () => {
  await connect(CLASSIC);
  server.script(
    'gemini-3.8-flash',
    { status: 400, message: 'thinking' },
    { json: '다시' },
    '```json\n{"reply":"됐어요"}\n```',
  );
  expect(await askModels(question)).toMatchObject({ data: { reply: '됐어요' } });
  expect(server.requests.filter(({ model }) => model).map(({ body }) => body.generationConfig)).toEqual([
    { temperature: 0.25, responseMimeType: 'application/json', thinkingConfig: { thinkingBudget: 512 } },
    { temperature: 0.25, responseMimeType: 'application/json' },
    { temperature: 0.25 },
  ]);

  server.reset();
  server.script('gemini-2.5-flash', { status: 404 });
  await askModels({ ...question, picture });
  await askModels({ ...question, picture });
  const lite = 'gemini:gemini-3.5-flash-lite';
  expect(server.asked()).toEqual(['gemini:gemini-2.5-flash', lite, lite]);
});

test('a model that hangs after its headers is given up, and the next one answers', async () => {
  await connect(CLASSIC);
  server.script('gemini-3.8-flash', 'hang');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const answer = askModels(question);
  await expect.poll(() => server.asked()).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(24_000);
  expect(await answer).toMatchObject({ modelName: 'gemini-3.5-flash-lite' });
});

test('a service that hangs is given up after two models', async () => {
  await connect(CLASSIC);
  server.script('gemini list', { status: 500 });
  server.script('gemini', 'hang');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const answer = askModels(question);
  for (const count of [1, 2]) {
    await expect.poll(() => server.asked()).toHaveLength(count);
    await vi.advanceTimersByTimeAsync(24_000);
  }
  expect(await answer).toEqual({ ok: false });
  expect(server.asked()).toHaveLength(2);
});

test('prose is an answer without an action, and nobody to ask is no answer', async () => {
  expect(await askModels(question)).toEqual({ ok: false });
  expect(server.requests).toEqual([]);
  await connect(CLAUDE);
  server.script('claude', '화요일이 가장 바쁩니다.');
  expect(await askModels(question)).toMatchObject({
    data: { reply: '화요일이 가장 바쁩니다.', action: 'none', params: {} },
  });
});

test('an answer that broke off is asked for again with more room, and never shown as JSON', async () => {
  await connect(CLAUDE);
  const cut = '{"reply":"현수막 견적입니다. 첫째';
  server.script('claude', cut, { json: { reply: '현수막 견적입니다.', action: 'none' } });
  expect(await askModels(question)).toMatchObject({ data: { reply: '현수막 견적입니다.' } });
  const [first, second] = server.requests.map(({ body }) => body.max_tokens);
  expect(second).toBeGreaterThan(first);
  server.script('claude', cut);
  expect(await askModels(question)).toEqual({ ok: false });
});

test('a key serves other workspaces of the device until one of them lets it go', async () => {
  await connect(CLASSIC, GPT);
  state.workspaceId = 'other';
  expect(getKeys()).toEqual({ gemini: CLASSIC, openai: GPT, claude: '' });
  await clearProviderKey('openai');
  await clearProviderKey('gemini');
  expect(getKeys()).toEqual({ gemini: '', openai: '', claude: '' });
  state.workspaceId = 'firm';
  expect(getWorkspaceOcrGeminiKey()).toBe(CLASSIC);
});

test('the newest full text model ranks first', () => {
  const listed = [
    'gemini-flash-latest',
    'gemini-3.5-flash-lite',
    'gemini-2.5-flash',
    'gemini-3-flash-preview',
    'gemini-3.1-flash-image-preview',
    'gemini-3-pro',
    'gemini-3.5-flash',
  ];
  expect(rankModels(listed)).toEqual([
    'gemini-3.5-flash',
    'gemini-3.5-flash-lite',
    'gemini-3-flash-preview',
    'gemini-flash-latest',
  ]);
});
