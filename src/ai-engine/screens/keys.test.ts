import type { BrowserContext } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type ModelServer, startModelServer } from '../../../test/model-server';
import { openPage, run, says } from '../../../test/page';

const GOOGLE = `AIza${'c'.repeat(35)}`;
const GPT = `sk-proj-${'g'.repeat(40)}`;

let server: ModelServer;
beforeAll(async () => {
  server = await startModelServer();
});
afterAll(() => server.stop());
beforeEach(() => server.reset());

const setUp = async (context: BrowserContext) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write']).catch(() => {});
  await server.redirectPage(context);
};

async function openWizard(phone = false) {
  const page = await openPage({ phone, setUp });
  await run(page, 'switchTab', 'settings');
  await page.click('#btn-settings-ai-keys');
  return page;
}

test('a pasted key is recognised and connected, and the wizard closes itself', async () => {
  const page = await openWizard();
  const status = page.locator('#ais-key-status-msg');
  await run(page, 'copyTextSafe', '견적서');
  await page.click('#ais-key-paste-btn');
  await expect
    .poll(() => status.textContent())
    .toContain('⚠️ 클립보드에 API 키(AIza... / AQ.... / sk-... / sk-ant-...)');
  expect(await page.inputValue('#ais-key-inp')).toBe('견적서');

  await run(page, 'copyTextSafe', ` ${GOOGLE}\n`);
  await page.click('#ais-key-paste-btn');
  await expect
    .poll(() => status.textContent())
    .toContain('✅ Google Gemini 연결·실호출 성공! (AIzacccc••••cccc)');
  await page.locator('#ais-key-inp').waitFor({ state: 'detached' });
  await page.locator('#ais-apikey-btn', { hasText: '✨ Gemini 연결됨' }).waitFor();
});

test('a key without credit stays, is tested again, and is released', async () => {
  const page = await openWizard();
  const status = page.locator('#ais-key-status-msg');
  const row = page.locator('.ais-key-row');
  server.script('openai', { status: 402, code: 'insufficient_quota', message: 'Pay' });
  await page.fill('#ais-key-inp', GPT);
  await page.press('#ais-key-inp', 'Enter');
  await expect
    .poll(() => status.textContent())
    .toContain('API 키는 저장됐지만 OpenAI GPT API 크레딧 잔액이 0원');
  expect(await row.getByRole('button').allTextContents()).toEqual(['🔄 테스트', '💳 충전↗', '해제']);

  await page.click('[data-provider="claude"]');
  expect(await status.textContent()).toContain('[Anthropic Claude] 키가 아직 등록되지 않았습니다.');
  expect(await page.locator('.ais-prov-tab.active').textContent()).toBe('🤖 OpenAI GPT');

  server.reset();
  await row.getByText('테스트').click();
  await expect
    .poll(() => status.textContent())
    .toBe('✅ OpenAI GPT 실제 호출 성공! (gpt-4o-mini) — 정상 작동 중입니다.');
  expect(await row.textContent()).toContain('[사용중]');
  await row.getByText('해제').click();
  await row.waitFor({ state: 'detached' });
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain(GPT);
});

test('a provider that hangs ends in a message that says what to do', async () => {
  const page = await openWizard(true);
  server.script('gemini list', 'hang');
  await page.fill('#ais-key-inp', GOOGLE);
  await page.click('#ais-key-save-btn');
  await expect.poll(() => server.requests.length).toBe(1);
  await page.clock.fastForward(9000);
  await page.getByText('네트워크 오류로 키를 확인하지 못했습니다. 인터넷 연결을 확인해 주세요.').waitFor();
  await page.click('#ais-key-paste-btn');
  await page.getByText('입력칸을 클릭하고 Ctrl+V로 붙여넣은 뒤').waitFor();
});

test('the key guide leads to a saved key, folds itself, and opens again without one', async () => {
  const page = await openPage({ setUp });
  await run(page, 'openOcrReceiptModal');
  const press = (name: string) => page.getByRole('button', { name }).click();
  const save = () => press('키 저장');
  const tryOut = () => press('연결 테스트');
  await press('사용방법 열기');
  const steps = [
    ['AIza-short', save, '🔑 올바른 구글 Gemini API 키(AIzaSy... 또는 AQ....)를 입력해 주세요.'],
    ['AIza-short', tryOut, '🔑 테스트할 구글 Gemini API 키(AIzaSy... 또는 AQ....)를 입력해 주세요.'],
    [GOOGLE, tryOut, '✅ 구글 AI 키 연결 성공! 최적 가동 모델: gemini-2.5-flash (총 3개 확인)'],
    [GOOGLE, save, '👑 현재 회사 캘린더(nv-test) 전용 초정밀 AI 비전 키가 저장되었습니다!'],
  ] as const;
  for (const [key, act, toast] of steps) {
    await page.fill('#ocr-gemini-key-input', key);
    await act();
    await says(page, toast);
  }
  await page.locator('#ocr-ai-collapsed-notice').waitFor();
  await press('사용방법 & 키 변경');
  server.script('gemini', { status: 503, message: 'Overloaded' });
  await tryOut();
  await says(page, '⚠️ 키는 맞지만 지금 답하는 모델이 없습니다.');
  await press('키 해제');
  await page.getByText('✨ 초정밀 인식 추천 · 100% 무료').waitFor();
  expect(await page.inputValue('#ocr-gemini-key-input')).toBe('');
});
