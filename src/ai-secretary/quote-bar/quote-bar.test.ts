/*
 * Checks the one-line quote order at two levels. The wording of the request and the handling of a
 * fault run in the test process, where the model call is mocked. The other tests drive a real page
 * whose model requests are answered by a scripted server. That server is started once and shared,
 * with a reset before each test, so a test scripts its answer before it sends the order that needs
 * it.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { aClient } from '../../../test/fixtures';
import { type ModelServer, startModelServer } from '../../../test/model-server';
import { openPage, run } from '../../../test/page';
import { askAiSecretaryRaw } from '../model/ask';
import { aiBar } from '../quotes/studio';
import { requestText, runInlineAiQuoteDraft } from './run';

/** For the rules that run here; the page has its own. */
vi.mock('../model/ask', () => ({ askAiSecretaryRaw: vi.fn() }));

let server: ModelServer;
beforeAll(async () => {
  server = await startModelServer();
});
afterAll(() => server.stop());
beforeEach(() => server.reset());

async function openStudio() {
  const clients = [aClient({ client_name: '하늘카페', biz_number: '123-45-67890' })];
  const page = await openPage({ setUp: server.redirectPage, clients });
  // Saved before the studio opens, because the tests below script their answers for `openai`.
  await page.evaluate(
    (key) =>
      (
        window as unknown as {
          multiAiProviders: { verifyAndSaveAnyKey: (key: string) => Promise<unknown> };
        }
      ).multiAiProviders.verifyAndSaveAnyKey(key),
    `sk-proj-${'g'.repeat(40)}`,
  );
  await run(page, 'openQuoteStatementManagerModal');
  // This title stands for work done by hand: later tests look for it after an undo and after a
  // failed call.
  await page.fill('#qsm-title', '간판 교체');
  // Resolves once Enter is pressed, not once the answer is in, so callers wait for a text on the
  // page before they read fields.
  const order = async (text: string) => {
    await page.fill('#qsm-ai-draft-input', text);
    await page.press('#qsm-ai-draft-input', 'Enter');
  };
  return { page, order };
}

test('the order names what stands in the studio, once', () => {
  expect(requestText('', '', '')).toBe('');
  // The order already holds the client's name, so the title alone becomes a hint.
  expect(requestText('하늘카페 현판', '하늘카페', '교체')).toMatch(/^\[건명: 교체\] 하늘카페 현판 — /);
  expect(requestText('', '하늘카페', '교체')).toMatch(/하늘카페 교체 — .*draft_quote/);
});

test('a fault ends the wait and is said', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.mocked(askAiSecretaryRaw).mockRejectedValueOnce(new Error('저장소를 읽지 못했습니다'));
  // The call resolves although the model call rejects: the command catches the error and turns it
  // into the status.
  await runInlineAiQuoteDraft('하늘카페 현판');
  expect(aiBar.get().status).toBe('❌ 오류: 저장소를 읽지 못했습니다');
  expect(log).toHaveBeenCalled();
  log.mockRestore();
});

test('one line becomes a quote in the studio, and an undo brings back what stood there', async () => {
  const { page, order } = await openStudio();
  server.script('openai', {
    json: {
      action: 'draft_quote',
      reply: '작성했습니다',
      params: {
        quoteDraft: {
          client: '하늘카페',
          title: '채널간판 시공',
          vatMode: 'inclusive',
          basis: '2026-11 견적',
          items: [
            { name: 'LED 채널간판', spec: '4m', qty: 2, unitPrice: '900,000원', note: '하청가 + 마진 40%' },
            { name: '스카이차', amount: 300000 },
          ],
        },
      },
    },
  });
  await order('하늘카페 채널간판 견적서 써줘');
  await page.getByText('기존 데이터 근거:').waitFor();
  expect(await page.inputValue('#qsm-client')).toBe('하늘카페');
  // VAT comes on top for a client with a business number, but not on prices that hold it.
  expect(await page.inputValue('#qsm-vat-mode')).toBe('inclusive');
  // 2 × 900,000 + 300,000 = 2,100,000, with no VAT added on top.
  await page.getByText('2,100,000원').first().waitFor();
  // The customer reads the items.
  expect(await page.evaluate('qsmItems.map(({ note }) => note)')).toEqual(['', '']);

  await page.click('#btn-qsm-ai-draft-undo');
  expect(await page.inputValue('#qsm-title')).toBe('간판 교체');
  expect(await page.inputValue('#qsm-client')).toBe('');
  // The button is drawn while `bringBack` is set, so its absence shows that no further step is
  // left.
  expect(await page.locator('#btn-qsm-ai-draft-undo').count()).toBe(0);
});

test('a drafted quote takes no typed row away without a question, and can itself be drafted anew', async () => {
  const { page } = await openStudio();
  const draft = (name: string) =>
    run<boolean>(page, 'applyAiDraftToQuoteStudio', { items: [{ name, qty: 1, unitPrice: 1000 }] });
  const names = () => page.evaluate('qsmItems.map(({ name }) => name).join()');
  await run(page, 'updateQsmItemField', 0, 'name', '전면간판');
  // Not awaited here: the promise settles after the dialog is answered, so waiting first would
  // hang.
  const refused = draft('첫 초안');
  await page.click('#app-confirm-cancel');
  expect([await refused, await names()]).toEqual([false, '전면간판']);
  const agreed = draft('첫 초안');
  await page.click('#app-confirm-ok');
  await agreed;
  // No click follows, as rows that came from a draft are replaced without a question.
  await draft('새 초안');
  // Each undo goes back one draft, and the last one reaches the typed row.
  for (const before of ['새 초안', '첫 초안', '전면간판']) {
    expect(await names()).toBe(before);
    if (before !== '전면간판') await page.click('#btn-qsm-ai-draft-undo');
  }
});

test('an answer without items, or none at all, leaves the studio as it was', async () => {
  const { page, order } = await openStudio();
  const status = page.locator('#qsm-ai-draft-status');
  // Neither a `quoteDraft` nor a price in the reply, so both ways to a draft give null and the
  // reply itself is shown.
  server.script('openai', { json: { action: 'none', reply: '어떤 간판인가요?', params: {} } });
  await order('간판 견적서');
  await status.getByText('어떤 간판인가요?').waitFor();
  server.script('openai', { status: 500 });
  await order('간판 견적서');
  await status.getByText('❌ AI 호출에 실패했습니다.').waitFor();
  expect(await page.inputValue('#qsm-title')).toBe('간판 교체');
});
