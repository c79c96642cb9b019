/** Checks a key with its provider before it is kept, and lets keys go again. */
import { settings } from '#settings';
import { command } from '../../core/command';
import { fetchWithTimeout } from '../../core/fetch';
import { finishBeforeLeaving } from '../../core/user/work-under-way';
import { aiKeysChanged, clearProviderHealth, isBillingError, noteNoCredit } from '../health';
import { geminiAddress, keyHeader } from '../models/gemini';
import { apiErrorOf, postJson } from '../models/http';
import { PAID_APIS } from '../models/paid-calls';
import {
  detectProvider,
  GOOGLE_KEY_HINT,
  KEY_FORM_HINT,
  maskKey,
  PROV_META,
  type ProviderId,
} from '../models/providers';
import { getKeys, setActiveProvider } from '../registry';
import { forgetReleased, loadRawConfig, noteReleased, type PaidProvider, saveRawConfig } from './config';
import {
  forgetGoogleKey,
  isNewGoogleKey,
  keepGoogleKey,
  keepOnHost,
  noteKeyMode,
  typedGoogleKey,
} from './google-key';
import { shareKeyChange } from './key-entries';
import { markChanged } from './key-marks';

/**
 * With `ok` true, `rateLimitedOnly` marks a key that was accepted but is over its limit for now.
 * With `ok` false, at most one of `billingExhausted` and `networkError` is set. The text is in
 * `message` when a request was tried, and in `error` when there was no key to try.
 */
export interface LiveProbeResult {
  ok: boolean;
  model?: string;
  rateLimitedOnly?: true;
  billingExhausted?: true;
  networkError?: true;
  httpStatus?: number;
  code?: string;
  message?: string;
  error?: string;
}

export type KeySaveResult =
  | { ok: false; error: string }
  | {
      ok: true;
      provider: ProviderId;
      label: string;
      masked: string;
      billingOk?: true;
      billingWarning?: true;
      billingUrl?: string;
      warningMessage?: string;
    };

/**
 * Used when the caller passes no model, or passes undefined because the provider's list held no
 * usable one.
 */
const PROBE_MODELS = { openai: 'gpt-4o-mini', claude: 'claude-3-5-haiku-latest' };
const TEST_MODELS = { openai: 'gpt-4.1-mini', claude: 'claude-3-5-haiku-latest' };

/** A real request of a few tokens: the model list answers for an account without credit too. */
async function runLiveInferenceProbe(
  provider: PaidProvider,
  key: string,
  model = PROBE_MODELS[provider],
): Promise<LiveProbeResult> {
  const api = PAID_APIS[provider];
  // The two APIs name the cap on the answer's length differently, so it can't be one shared field.
  const limit = provider === 'openai' ? { max_completion_tokens: 5 } : { max_tokens: 4 };
  const body = { model, ...limit, messages: [{ role: 'user', content: 'ok' }] };
  try {
    const answer = await postJson(api.generate(), api.headers(key), body, 12_000);
    if (answer.ok) {
      clearProviderHealth(provider);
      return { ok: true, model };
    }
    const { status } = answer;
    const error = await apiErrorOf(answer, key);
    // OpenAI's 402 counts as missing credit whatever the text says; the other statuses in
    // `refusals` count only when the error itself speaks of billing. A 429 can therefore mean
    // either: with a billing error it ends here, without one it goes on to the rate-limit case
    // below.
    const isBilling =
      (provider === 'openai' && status === 402) || (api.refusals.includes(status) && isBillingError(error));
    const code = api.codeOf(error);
    if (isBilling) {
      noteNoCredit(provider, code || api.noCreditCode, error.message);
      return {
        ok: false,
        billingExhausted: true,
        httpStatus: status,
        code: code || api.noCreditCode,
        message: error.message,
      };
    }
    // Must stay after the billing check, since both can come as 429. A mere rate limit still shows
    // that the key is accepted, so the result is ok.
    if (status === 429) {
      clearProviderHealth(provider);
      return { ok: true, model, rateLimitedOnly: true };
    }
    return { ok: false, httpStatus: status, code, message: error.message || `HTTP ${status}` };
  } catch {
    // Reached when the request itself fails, not when the provider refuses. The provider's noted
    // health stays as it was.
    return {
      ok: false,
      networkError: true,
      message: '네트워크 오류로 실시간 호출 테스트에 실패했습니다.',
    };
  }
}

/**
 * The first model of the result is the one probed after saving, so the order matters. OpenAI's
 * follows the fixed preference here and not the provider's list: ['gpt-4o', 'gpt-4.1-mini']
 * becomes ['gpt-4.1-mini', 'gpt-4o']. Claude's keeps the provider's order and stops at four.
 */
const USABLE_MODELS: Record<PaidProvider, (listed: readonly string[]) => string[]> = {
  openai: (listed) =>
    ['gpt-4.1-mini', 'gpt-4o-mini', 'gpt-4.1', 'gpt-4o'].filter((id) => listed.includes(id)),
  claude: (listed) => listed.filter((id) => /claude-(sonnet|haiku|3-5)/i.test(id)).slice(0, 4),
};

export const NO_ROOM = {
  ok: false,
  error: '이 기기의 저장 공간이 부족해 API 키를 저장하지 못했습니다.',
} as const;

/**
 * At most 70 characters of the provider's message are shown; without a message the colon goes too.
 */
const refusal = (name: string, status: number, message: string) =>
  `${name} 키 인증 실패 (HTTP ${status})${message ? `: ${message.slice(0, 70)}` : ''}`;

async function verifyAndSaveOpenAiOrClaude(provider: PaidProvider, key: string): Promise<KeySaveResult> {
  const api = PAID_APIS[provider];
  const { label, billingUrl } = PROV_META[provider];
  let models: string[];
  try {
    // The model list is asked for before anything is written, so a refused key or a network
    // failure leaves the stored key untouched.
    const answer = await fetchWithTimeout(api.models(), { headers: api.headers(key) }, 10_000);
    if (!answer.ok) {
      const name = provider === 'openai' ? 'OpenAI' : 'Claude';
      return { ok: false, error: refusal(name, answer.status, (await apiErrorOf(answer, key)).message) };
    }
    // An accepted key with an unreadable list is still saved. `listed` is then empty, no model
    // list is written, and the probe falls back to its default model.
    const { data } = Object(await answer.json().catch(() => undefined));
    const listed: string[] = Array.isArray(data) ? data.map((model) => String(Object(model).id ?? '')) : [];
    models = USABLE_MODELS[provider](listed);
  } catch {
    return { ok: false, error: '네트워크 오류로 API 키를 확인하지 못했습니다.' };
  }
  forgetReleased(provider);
  // From here on it is this device's own.
  markChanged(provider, true);
  // The stored config is spread first, so that the other provider's entries survive the write. An
  // empty model list adds no entry, because spreading 0 adds nothing.
  saveRawConfig({
    ...loadRawConfig(),
    [`${provider}Key`]: key,
    ...(models.length && { [`${provider}Models`]: models }),
    activeProvider: provider,
  });
  // The write gives no result here, so the key is read back to see whether it was kept. This comes
  // before sharing, so that a key this device couldn't store isn't announced.
  if (getKeys()[provider] !== key) return NO_ROOM;
  await shareKeyChange(provider);
  const probe = await runLiveInferenceProbe(provider, key, models[0]);
  const saved = { ok: true, provider, label, masked: maskKey(key, 10) } as const;
  if (probe.ok) return { ...saved, billingOk: true };
  // The key stays saved even when this reports failure; the text tells the user so. Missing credit
  // is instead a success with a warning, because the key itself is valid.
  if (!probe.billingExhausted)
    return { ok: false, error: `API 키는 저장했지만 실제 호출에 실패했습니다: ${probe.message}` };
  const subscription = provider === 'openai' ? 'ChatGPT Plus 웹 구독' : 'Claude Pro 웹 구독';
  return {
    ...saved,
    billingWarning: true,
    billingUrl,
    warningMessage: `API 키는 저장됐지만 ${label} API 크레딧 잔액이 0원(insufficient_quota)입니다. (${subscription}과 별도로 Billing 크레딧 충전 필요 · 충전 전까지 무료 Gemini로 자동 답변합니다)`,
  };
}

/** Some keys of the newer form are refused by the Gemini API and work on Vertex AI. */
async function worksOnVertex(key: string): Promise<boolean> {
  const body = {
    contents: [{ role: 'user', parts: [{ text: 'ok' }] }],
    generationConfig: { maxOutputTokens: 2 },
  };
  const path = '/v1/publishers/google/models/gemini-2.5-flash:generateContent';
  try {
    // A 429 counts as working: the service knows the key and only limits its use.
    const { ok, status } = await postJson(`${settings.vertexApiUrl}${path}`, keyHeader(key), body, 9000);
    return ok || status === 429;
  } catch {
    return false;
  }
}

type GoogleKeyResult = { ok: true; masked: string } | { ok: false; error: string };

async function verifyAndSaveGoogleKey(pasted: string): Promise<GoogleKeyResult> {
  const { provider, key } = detectProvider(pasted);
  if (provider !== 'gemini') {
    return {
      ok: false,
      error: `올바른 Google AI API 키 형식이 아닙니다. (${GOOGLE_KEY_HINT} 로 시작하는 전체 키를 복사해 주세요)`,
    };
  }
  const isNewForm = isNewGoogleKey(key);
  try {
    const answer = await fetchWithTimeout(
      geminiAddress(key, '/v1beta/models'),
      { headers: keyHeader(key) },
      9000,
    );
    // Vertex AI is asked only when the first service refused and the key has the newer form. A
    // refused classic key goes straight to the error, which quotes the first service's answer.
    if (!answer.ok && !(isNewForm && (await worksOnVertex(key)))) {
      return { ok: false, error: refusal('구글', answer.status, (await apiErrorOf(answer, key)).message) };
    }
    // Notes which service accepted the key: 'gla' if the model list answered, 'vertex' if only the
    // second try did. A classic key gets no note.
    if (isNewForm) noteKeyMode(key, answer.ok ? 'gla' : 'vertex');
  } catch {
    return { ok: false, error: '네트워크 오류로 키를 확인하지 못했습니다. 인터넷 연결을 확인해 주세요.' };
  }
  return (await saveGoogleKey(key)) ? { ok: true, masked: maskKey(key) } : NO_ROOM;
}

export const verifyAndSavePersonalGeminiKey = command(
  'verifyAndSavePersonalGeminiKey',
  verifyAndSaveGoogleKey,
);

/** Keeps a key here, on the host and for the firm's other devices. False when there is no room for it. */
export async function saveGoogleKey(key: string): Promise<boolean> {
  typedGoogleKey.set(undefined);
  keepGoogleKey(key);
  await keepOnHost(key);
  await shareKeyChange('gemini');
  aiKeysChanged.emit();
  // Success is judged by reading the key back, as the results of the steps above aren't looked at.
  return getKeys().gemini === key;
}

export const clearPersonalGeminiKey = command('clearPersonalGeminiKey', async (): Promise<void> => {
  forgetGoogleKey();
  await keepOnHost('');
  await shareKeyChange('gemini');
  aiKeysChanged.emit();
});

/** For the firm in which it was entered, whose members get it. */
export const verifyAndSaveAnyKey = (pasted: string) => finishBeforeLeaving(verifyAndSave(pasted));

async function verifyAndSave(pasted: string): Promise<KeySaveResult> {
  const { provider, key } = detectProvider(pasted);
  if (!provider) return { ok: false, error: `지원되는 API 키 형식이 아닙니다. (${KEY_FORM_HINT})` };
  if (provider !== 'gemini') return verifyAndSaveOpenAiOrClaude(provider, key);
  // `detectProvider` runs a second time inside this call, on the key it has already extracted, so
  // its own output must be recognised again.
  const saved = await verifyAndSavePersonalGeminiKey(key);
  if (!saved.ok) return saved;
  // Only after a successful save. The paid providers become active in the same config write that
  // stores their key.
  setActiveProvider('gemini');
  return { ...saved, provider, label: PROV_META.gemini.label };
}

export async function testProviderLive(provider: ProviderId): Promise<LiveProbeResult> {
  const key = getKeys()[provider];
  if (!key) return { ok: false, error: '등록된 API 키가 없습니다.' };
  if (provider === 'gemini') return { ok: true, model: 'gemini' };
  // The probe doesn't consult the noted health, but it notes missing credit again if the provider
  // still reports it.
  clearProviderHealth(provider);
  // The first model stored with the key is tried. A missing or an empty list leaves the slot
  // undefined, and the default from `TEST_MODELS` steps in.
  const [model = TEST_MODELS[provider]] = loadRawConfig()[`${provider}Models`] ?? [];
  return runLiveInferenceProbe(provider, key, model);
}

export async function clearProviderKey(provider: ProviderId): Promise<void> {
  if (provider === 'gemini') return clearPersonalGeminiKey();
  const config = loadRawConfig();
  noteReleased(provider);
  clearProviderHealth(provider);
  // The key is emptied rather than removed. The active provider is reset only if it was this one,
  // so clearing OpenAI while Claude is active leaves Claude active.
  saveRawConfig({
    ...config,
    [`${provider}Key`]: '',
    activeProvider: config.activeProvider === provider ? '' : config.activeProvider,
  });
  await shareKeyChange(provider);
}
