import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { type Cloud, startCloud } from '../../cloud/server/index.ts';
import { type Device, startDevice } from '../../test/devices.ts';
import { type ModelServer, startModelServer } from '../../test/model-server.ts';
import { openPage, run } from '../../test/page.ts';

const googleKey = (letter: string) => `AIza${letter.repeat(35)}`;
const GPT = `sk-proj-${'g'.repeat(40)}`;

let cloud: Cloud;
let server: ModelServer;
beforeAll(async () => {
  [cloud, server] = await Promise.all([startCloud(), startModelServer()]);
});
afterAll(() => Promise.all([cloud.stop(), server.stop()]));
beforeEach(() => server.reset());

const running: Device[] = [];
afterEach(async () => {
  for (const device of running.splice(0)) await device.stop();
});

async function join(workspaceId: string) {
  const device = await startDevice(cloud, workspaceId);
  running.push(device);
  await device.run(({ settings }, url) => {
    const names = ['geminiApiUrl', 'openAiApiUrl', 'anthropicApiUrl'] as const;
    for (const name of names) settings[name] = url;
  }, server.url);
  expect(await device.run(({ sync }) => sync.initSupabaseConnection())).toBe(true);
  return device;
}
const save = (device: Device, key: string) =>
  device.run(({ ai }, key) => ai.multiAiProviders.verifyAndSaveAnyKey(key), key);
const release = (device: Device, provider: 'gemini' | 'openai') =>
  device.run(({ ai }, provider) => ai.multiAiProviders.clearProviderKey(provider), provider);
const keysOn = (device: Device) =>
  device.run(async ({ ai, syncKeyEntries }) => {
    await syncKeyEntries();
    return ai.multiAiProviders.getKeys();
  });
/** The rows of the audit table as the cloud has them. */
const entries = (device: Device, type: string) =>
  device.run(async ({ sync }, type) => {
    const table = sync.cloud.scoped!.from('cal_audit_logs');
    const { data } = await table.select('*').eq('target_type', type).order('created_at');
    return data as unknown as {
      actor_name: string;
      target_id: string;
      after_data: Record<string, unknown>;
    }[];
  }, type);

test('a key is typed once for all devices, renewed once, and gone from the cloud when it is released', async () => {
  const [office, site] = [await join('firm-keys'), await join('firm-keys')];
  expect(await save(office, googleKey('a'))).toMatchObject({ ok: true });
  expect(await save(office, GPT)).toMatchObject({ ok: true });
  expect(await keysOn(site)).toEqual({ gemini: googleKey('a'), openai: GPT, claude: '' });

  // The firm's keys go with nobody into a calendar of his own.
  const goTo = (code: string) =>
    site.run(({ workspaces }, code) => workspaces.applyWorkspaceSwitch(code, '', '', '이기사'), code);
  await goTo('own-calendar');
  expect(await keysOn(site)).toEqual({ gemini: '', openai: '', claude: '' });
  await goTo('firm-keys');
  expect(await keysOn(site)).toMatchObject({ gemini: googleKey('a'), openai: GPT });

  await save(site, googleKey('b'));
  expect(await keysOn(office)).toMatchObject({ gemini: googleKey('b') });

  site.line.cut();
  await release(site, 'gemini');
  await release(site, 'openai');
  site.line.mend();
  expect(await keysOn(site)).toEqual({ gemini: '', openai: '', claude: '' });
  const left = [...(await entries(office, 'ocr_ai_key')), ...(await entries(office, 'multi_ai_key'))];
  expect(left.map(({ after_data }) => after_data['key'])).toEqual(['', '', '', '', '']);
  // Whoever has the key goes on with it.
  expect(await keysOn(office)).toMatchObject({ gemini: googleKey('b'), openai: GPT });
});

test('keys and usage records are in no history and no backup', async () => {
  const [office, site] = [await join('firm-history'), await join('firm-history')];
  await save(office, googleKey('a'));
  await save(office, GPT);
  server.script('openai', { status: 429, code: 'insufficient_quota', message: 'no credit' });
  const answer = await office.run(({ ai }) => ai.askModels({ prompt: '안녕', temperature: 0.25 }));
  expect(answer).toMatchObject({ ok: true, provider: 'gemini_key' });

  await expect.poll(async () => (await entries(office, 'gemini_ai_usage')).length).toBe(2);
  expect(await entries(office, 'gemini_ai_usage')).toMatchObject([
    {
      action_type: 'ai_quota_429',
      target_id: 'ai_secretary',
      target_title: 'openai:gpt-4o-mini',
      after_data: { status: 'rate_limited', tokens: 0, reason: 'insufficient_quota' },
    },
    { action_type: 'ai_call', after_data: { status: 'ok', tokens: 42, product: 'zodaz' } },
  ]);
  for (const device of [office, site]) {
    await device.run(({ sync }) => sync.refreshFromCloud());
    const [history, backup] = await device.run(({ state, backups }) => [
      state.auditLogs.map((entry) => entry.target_type),
      JSON.stringify(backups.buildFullBackupSnapshotPayload()),
    ]);
    expect(history).not.toContain('gemini_ai_usage');
    expect(history).not.toContain('ocr_ai_key');
    expect(backup).not.toContain(googleKey('a'));
    expect(backup).not.toContain(GPT);
  }
});

test('a key that is saved on the PC is connected on the phone at once', async () => {
  const open = async (phone: boolean) => {
    const storage = { zodaz_sb_url: cloud.url, zodaz_sb_key: cloud.anonKey };
    const page = await openPage({ now: 'real', phone, storage, setUp: server.redirectPage });
    await page.waitForSelector('#sync-badge.online', { state: 'attached' });
    await run(page, 'switchTab', 'settings');
    return page;
  };
  const [pc, phone] = [await open(false), await open(true)];
  await phone.getByText('API 키 연결하기').waitFor();
  await pc.click('#btn-settings-ai-keys');
  await pc.fill('#ais-key-inp', googleKey('p'));
  await pc.press('#ais-key-inp', 'Enter');
  await phone.getByText('✨ Gemini 연결됨').waitFor();
});
