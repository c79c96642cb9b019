/** What the key guide of the OCR studio can do with the workspace's Google key. */
import { settings } from '#settings';
import { command } from '../../core/command';
import { fetchWithTimeout } from '../../core/fetch';
import { observable } from '../../core/observable';
import { refuse } from '../../core/refuse';
import { showToast } from '../../core/toast';
import { copyWithFeedback } from '../../ui/files/clipboard';
import { openLink } from '../../ui/files/open-link';
import { geminiAddress, generatingModels } from '../models/gemini';
import { apiErrorOf, postJson } from '../models/http';
import { CLASSIC_GOOGLE_PREFIX, NEW_GOOGLE_PREFIX, USUAL_GOOGLE_START } from '../models/providers';
import { isValidOcrGeminiKey, keptGoogleKey, sanitizeOcrGeminiKey, typedGoogleKey } from './google-key';
import { workspaceName } from './key-marks';
import { clearPersonalGeminiKey, NO_ROOM, saveGoogleKey } from './verify';

/** While the user hasn't chosen, the guide is one line, so that the paper has the room; a key to be saved opens it. */
export const ocrAiGuideManualState = observable<'' | 'open' | 'closed'>('');
export const keyIsVisible = observable(false);

/**
 * An explicit choice wins over the typed key. Without one, even an emptied box counts as typed,
 * since only undefined means that nothing was entered for this workspace.
 */
export function isGuideOpen(): boolean {
  const chosen = ocrAiGuideManualState.get();
  return chosen ? chosen === 'open' : typedGoogleKey.get() !== undefined;
}

const KEY_STARTS = `${USUAL_GOOGLE_START}... 또는 ${NEW_GOOGLE_PREFIX}...`;

/**
 * Anything but a boolean, such as an event, flips what is shown now. The result is stored as an
 * explicit choice, so typing no longer opens a guide that was closed here.
 */
export const toggleOcrAiConfigBar = command('toggleOcrAiConfigBar', (show?: boolean): void =>
  ocrAiGuideManualState.set((typeof show === 'boolean' ? show : !isGuideOpen()) ? 'open' : 'closed'),
);

export const openGoogleAiStudioKeyPage = command('openGoogleAiStudioKeyPage', (event?: Event): false => {
  // Keeps a clicked link from navigating by itself as well, since openLink opens the page.
  event?.preventDefault();
  void openLink(settings.googleKeyPageUrl);
  return refuse(
    '🌐 구글 AI 무료 API 키 발급 페이지를 열었습니다! 로그인 후 우측 상단 [API 키 만들기]를 눌러주세요.',
    'info',
  );
});

export const copyGoogleAiStudioUrl = command('copyGoogleAiStudioUrl', () =>
  copyWithFeedback(settings.googleKeyPageUrl, {
    toast: `📋 구글 API 무료 발급 주소(${settings.googleKeyPageUrl})가 복사되었습니다!`,
    failure: `발급 사이트 주소: ${settings.googleKeyPageUrl}`,
  }),
);

export const toggleOcrGeminiKeyVisibility = command('toggleOcrGeminiKeyVisibility', () =>
  keyIsVisible.set(!keyIsVisible.get()),
);

const focusKeyBox = () => document.getElementById('ocr-gemini-key-input')?.focus();

export const pasteOcrGeminiKeyFromClipboard = command('pasteOcrGeminiKeyFromClipboard', async () => {
  // Undefined stands for both a browser without clipboard access and a refused read; an empty
  // clipboard gives an empty text and gets the other hint below.
  const text = await navigator.clipboard?.readText().catch(() => undefined);
  if (text === undefined) {
    focusKeyBox();
    showToast(
      '⌨️ 입력칸을 클릭한 상태에서 키보드 [Ctrl + V] (휴대폰은 길게 눌러 붙여넣기)를 눌러주세요!',
      'info',
    );
    return;
  }
  const key = sanitizeOcrGeminiKey(text);
  if (!key) {
    focusKeyBox();
    showToast(
      '📋 복사된 내용이 없습니다. 구글 사이트에서 API 키 [복사] 후 다시 누르거나 입력칸에 Ctrl+V 해주세요.',
      'warn',
    );
    return;
  }
  // Stored even when its form is wrong, and made visible, so that the user can see and correct
  // what was pasted. Nothing is saved yet.
  typedGoogleKey.set(key);
  keyIsVisible.set(true);
  if (isValidOcrGeminiKey(key)) {
    showToast(
      '✅ 복사한 구글 API 키가 입력칸에 붙여넣어졌습니다! 우측 [💾 키 저장 및 즉시 적용]을 눌러주세요.',
      'success',
    );
  } else {
    showToast(
      `⚠️ 붙여넣은 텍스트가 구글 API 키 형식(${CLASSIC_GOOGLE_PREFIX}... 등)과 다릅니다. 생성된 API 키를 복사했는지 확인해 주세요.`,
      'warn',
    );
  }
});

/**
 * The order is the preference: testKey asks them in turn and reports the first that answers.
 */
const PROBES = [
  'gemini-2.5-flash',
  'gemini-2.5-flash-lite',
  'gemini-3.5-flash-lite',
  'gemini-3.1-flash-lite-preview',
  'gemini-flash-lite-latest',
];

/** How many models a key lists, and the best one that answers, if any does. */
async function testKey(key: string): Promise<{ model?: string; count: number }> {
  // A refused list means that the key itself failed, so it throws the provider's own words, with
  // the key masked, or the HTTP status. Later failures only rule out single models.
  const list = await fetchWithTimeout(geminiAddress(key, '/v1beta/models', true));
  if (!list.ok) throw new Error((await apiErrorOf(list, key)).message || `HTTP ${list.status}`);
  const listed = generatingModels(await list.json()).filter((name) => /gemini/i.test(name));
  // Four tokens are enough to learn whether a model answers, and keep the trial small.
  const body = { contents: [{ parts: [{ text: 'OK' }] }], generationConfig: { maxOutputTokens: 4 } };
  // An empty list rules nothing out, so all five names are tried. If it holds only
  // "gemini-2.5-flash-lite", that one alone is asked.
  const known = PROBES.filter((name) => !listed.length || listed.includes(name));
  // With an empty list this is undefined despite the assertion, but then `known` has all the
  // probes and it isn't used.
  const newer = listed.find((name) => /flash-lite/i.test(name)) ?? listed[0]!;
  for (const model of known.length ? known : [newer]) {
    const address = geminiAddress(key, `/v1beta/models/${model}:generateContent`, true);
    // A time-out or network failure counts as no answer, so the loop goes on to the next model
    // instead of failing the whole test.
    const answer = await postJson(address, {}, body, 15_000).catch(() => undefined);
    if (answer?.ok) return { model, count: listed.length };
  }
  return { count: listed.length };
}

export const testOcrGeminiKeyConnection = command('testOcrGeminiKeyConnection', async (): Promise<void> => {
  // An empty box falls through to the kept key here, so a saved key can be tested without typing
  // it again. Testing stores nothing.
  const key = sanitizeOcrGeminiKey(typedGoogleKey.get()) || keptGoogleKey();
  if (!isValidOcrGeminiKey(key))
    return showToast(`🔑 테스트할 구글 Gemini API 키(${KEY_STARTS})를 입력해 주세요.`, 'warn');
  showToast('⚡ 구글 Gemini AI 서버와 키 연결 및 사용 가능 모델을 검증 중...', 'info');
  try {
    const { model, count } = await testKey(key);
    if (model) showToast(`✅ 구글 AI 키 연결 성공! 최적 가동 모델: ${model} (총 ${count}개 확인)`, 'success');
    else showToast('⚠️ 키는 맞지만 지금 답하는 모델이 없습니다. 잠시 뒤 다시 테스트해 주세요.', 'warn');
  } catch (error) {
    // A network failure and a time-out have English messages of the browser's.
    const isNetwork = error instanceof TypeError || error instanceof DOMException;
    const reason = isNetwork
      ? '서버에 연결하지 못했습니다. 인터넷 연결을 확인한 뒤 다시 시도해 주세요.'
      : (error as Error).message;
    showToast(`❌ 구글 AI 키 확인 실패: ${reason}`, 'error');
  }
});

/** True when a key was saved. */
export const saveOcrGeminiKeyForWorkspace = command(
  'saveOcrGeminiKeyForWorkspace',
  async (): Promise<boolean> => {
    // Unlike in the test, an emptied box isn't replaced by the kept key: the empty text fails the
    // check below, and the user is told instead of seeing the old key saved again.
    const key = sanitizeOcrGeminiKey(typedGoogleKey.get() ?? keptGoogleKey());
    if (!isValidOcrGeminiKey(key))
      return refuse(`🔑 올바른 구글 Gemini API 키(${KEY_STARTS})를 입력해 주세요.`);
    // On failure the guide's state stays as it was, so the user can try again from the same place.
    if (!(await saveGoogleKey(key))) return refuse(NO_ROOM.error, 'error');
    // Drops the explicit choice, so the guide is open again only while a typed key is waiting.
    ocrAiGuideManualState.set('');
    showToast(`👑 현재 회사 캘린더(${workspaceName()}) 전용 초정밀 AI 비전 키가 저장되었습니다!`, 'success');
    return true;
  },
);

export const clearOcrGeminiKeyForWorkspace = command('clearOcrGeminiKeyForWorkspace', async () => {
  await clearPersonalGeminiKey();
  // Set explicitly, because with no choice and nothing typed the guide would shrink to one line
  // just when a new key may be wanted.
  ocrAiGuideManualState.set('open');
  showToast(
    '🟢 구글 키가 해제되어 기본 [PaddleOCR 한국어 신경망 & 클라우드 표 OCR] 모드로 작동합니다.',
    'info',
  );
});
