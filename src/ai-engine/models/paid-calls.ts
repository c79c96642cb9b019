/** OpenAI and Claude: a prompt with an optional picture or PDF in, one JSON object out. */
import { settings } from '#settings';
import {
  clearLastFallback,
  clearProviderHealth,
  getProviderHealth,
  isBillingError,
  noteFallback,
  noteNoCredit,
  type ProviderFallbackInfo,
} from '../health';
import { loadRawConfig, type PaidProvider } from '../keys/config';
import { logGeminiAiUsageTelemetry, type UsageSource } from '../usage';
import { type ModelData, parseJsonFromAiText } from './answer';
import { type ApiError, apiErrorOf, newPatience, postJson } from './http';

export interface AiCallRequest {
  apiKey: string;
  promptText: string;
  mimeType?: string;
  /** Without the head of a data URL. */
  base64?: string;
  fileName?: string;
  source?: UsageSource;
}

export interface AiAnswer {
  ok: true;
  provider: 'gemini_key' | 'openai' | 'claude' | 'firebase_ai';
  modelName: string;
  data: ModelData;
  /** A picture was read with the workspace's Google key. */
  usedLedgerOcrEngine?: true;
  /** A provider before this one had no credit left. */
  fallbackInfo?: ProviderFallbackInfo;
}
export type AiCallResult = AiAnswer | { ok: false };

const PDF = 'application/pdf';

/**
 * Both header builders are also used by the key check, through `PAID_APIS`.
 */
const openAiHeaders = (key: string) => ({ Authorization: `Bearer ${key}` });
const claudeHeaders = (key: string) => ({
  'x-api-key': key,
  'anthropic-version': '2023-06-01',
  'anthropic-dangerous-direct-browser-access': 'true',
});

/**
 * Holds what differs between the two providers, so that `askModel` and `callPaidProvider` run the
 * same steps for both. A new provider needs every field.
 */
interface PaidApi {
  models: () => string;
  generate: () => string;
  headers: (key: string) => Record<string, string>;
  /** Tried after the models found with the key, and without such. */
  lastModels: readonly string[];
  usualModels: readonly string[];
  body: (model: string, request: AiCallRequest, room: number) => unknown;
  /** The statuses at which the provider may be reporting missing credit. */
  refusals: readonly number[];
  codeOf: (error: ApiError) => string;
  noCreditCode: string;
  /** The answer ended because it had no more room. */
  isCut: (answer: unknown) => boolean;
  textOf: (answer: unknown) => string;
  tokensOf: (answer: unknown) => number;
}

/**
 * Both parts are needed: a picture without its type is left out, and the question goes out as text
 * alone.
 */
const hasAttachment = ({ mimeType, base64 }: AiCallRequest) => Boolean(mimeType && base64);

function openAiContent(request: AiCallRequest): unknown {
  // The default covers only a missing name. An empty one gets past it and becomes 'quote.pdf'
  // below.
  const { promptText, mimeType, base64, fileName = 'document' } = request;
  if (!hasAttachment(request)) return promptText;
  const url = `data:${mimeType};base64,${base64}`;
  const attachment =
    mimeType === PDF
      ? { type: 'file', file: { filename: fileName || 'quote.pdf', file_data: url } }
      : { type: 'image_url', image_url: { url, detail: 'high' } };
  return [{ type: 'text', text: promptText }, attachment];
}

function claudeContent(request: AiCallRequest): unknown {
  const { promptText, mimeType, base64 } = request;
  // Claude's request body has no field that demands JSON, unlike OpenAI's `response_format`, so
  // the demand is added to the prompt.
  const text = { type: 'text', text: `${promptText}\n\n반드시 순수 JSON 객체 하나만 출력하세요.` };
  if (!hasAttachment(request)) return [text];
  const type = mimeType === PDF ? 'document' : 'image';
  return [{ type, source: { type: 'base64', media_type: mimeType, data: base64 } }, text];
}

export const PAID_APIS: Readonly<Record<PaidProvider, PaidApi>> = {
  openai: {
    models: () => `${settings.openAiApiUrl}/v1/models`,
    generate: () => `${settings.openAiApiUrl}/v1/chat/completions`,
    headers: openAiHeaders,
    lastModels: ['gpt-4.1-mini', 'gpt-4o-mini'],
    usualModels: ['gpt-4.1-mini', 'gpt-4o-mini', 'gpt-4.1', 'gpt-4o'],
    body: (model, request) => ({
      model,
      temperature: 0.2,
      response_format: { type: 'json_object' },
      messages: [{ role: 'user', content: openAiContent(request) }],
    }),
    refusals: [429, 402],
    codeOf: ({ code }) => code,
    noCreditCode: 'insufficient_quota',
    // The OpenAI body sets no token limit and ignores `room`, so asking again with more room would
    // change nothing.
    isCut: () => false,
    textOf: (answer) => String(Object(Object(Object(Object(answer).choices)[0]).message).content ?? ''),
    tokensOf: (answer) => Number(Object(Object(answer).usage).total_tokens) || 0,
  },
  claude: {
    models: () => `${settings.anthropicApiUrl}/v1/models`,
    generate: () => `${settings.anthropicApiUrl}/v1/messages`,
    headers: claudeHeaders,
    lastModels: ['claude-sonnet-4-5', 'claude-sonnet-4-20250514', 'claude-3-5-haiku-latest'],
    usualModels: [
      'claude-sonnet-4-5',
      'claude-sonnet-4-20250514',
      'claude-3-5-sonnet-latest',
      'claude-3-5-haiku-latest',
    ],
    // Anthropic's API requires `max_tokens`, so each request has to choose a limit; `isCut` tells
    // when it was too small.
    body: (model, request, room) => ({
      model,
      max_tokens: room,
      temperature: 0.2,
      messages: [{ role: 'user', content: claudeContent(request) }],
    }),
    refusals: [429, 402, 400],
    // Falls back to the error's type when there is no code.
    codeOf: ({ code, type }) => code || type,
    noCreditCode: 'credit_exhausted',
    isCut: (answer) => Object(answer).stop_reason === 'max_tokens',
    // An answer can consist of several blocks. Those that aren't text count as empty, and the rest
    // are joined without a separator.
    textOf(answer) {
      const { content } = Object(answer);
      const blocks: { type?: string; text?: string }[] = Array.isArray(content) ? content : [];
      return blocks.map((block) => (block?.type === 'text' ? (block.text ?? '') : '')).join('');
    },
    // Usage comes as two counts without a total: 1200 in and 300 out give 1500. A missing count is
    // taken as 0.
    tokensOf(answer) {
      const usage = Object(Object(answer).usage);
      return (Number(usage.input_tokens) || 0) + (Number(usage.output_tokens) || 0);
    },
  },
};

/**
 * Symbols can't be mistaken for a model's data, so the caller tells outcomes from answers with a
 * `typeof` check.
 */
const NEXT_MODEL = Symbol('next model');
const NO_CREDIT = Symbol('no credit');

/** In tokens. A long quote needs more than most answers. */
const ROOM = 2048;
const MORE_ROOM = 8192;

async function askModel(provider: PaidProvider, model: string, request: AiCallRequest, room = ROOM) {
  const api = PAID_APIS[provider];
  const usage = { source: request.source, model: `${provider}:${model}` };
  const timeoutMs = request.base64 ? 45_000 : 28_000;
  const answer = await postJson(
    api.generate(),
    api.headers(request.apiKey),
    api.body(model, request, room),
    timeoutMs,
  );
  // Three outcomes are possible. A billing error is logged and gives `NO_CREDIT`, a plain 429 is
  // logged and moves on to the next model, and any other refusal, such as Claude's 400 for a bad
  // request, moves on without a log entry.
  if (api.refusals.includes(answer.status)) {
    const error = await apiErrorOf(answer, request.apiKey);
    const isBilling = answer.status === 402 || isBillingError(error);
    if (!isBilling && answer.status !== 429) return NEXT_MODEL;
    const code = api.codeOf(error);
    logGeminiAiUsageTelemetry({
      ...usage,
      status: 'rate_limited',
      reason: isBilling ? 'insufficient_quota' : 'rate_limit',
      errorCode: code || String(answer.status),
    });
    if (!isBilling) return NEXT_MODEL;
    // Credit belongs to the account and not to a model, so the caller gives up on the whole
    // provider after this.
    noteNoCredit(provider, code || api.noCreditCode, error.message);
    noteFallback(provider, code || api.noCreditCode, error.message);
    return NO_CREDIT;
  }
  // Covers the statuses outside `refusals`, for example a 404 for a model the key doesn't have.
  if (!answer.ok) return NEXT_MODEL;
  const body = await answer.json();
  // A successful status is enough to clear the noted trouble, even if the text turns out to be
  // unusable further down.
  clearProviderHealth(provider);
  clearLastFallback();
  logGeminiAiUsageTelemetry({ ...usage, tokens: api.tokensOf(body) });
  // Happens at most once: 2048 is below 8192, but on the second round 8192 is not, so a text that
  // is still cut goes to the parser as it is. JSON that breaks off gives null there, and the next
  // model is tried. The tokens of both rounds are logged.
  if (api.isCut(body) && room < MORE_ROOM) return askModel(provider, model, request, MORE_ROOM);
  return parseJsonFromAiText(api.textOf(body)) ?? NEXT_MODEL;
}

/** Null when no model answered. Never rejects. */
async function callPaidProvider(provider: PaidProvider, request: AiCallRequest): Promise<AiAnswer | null> {
  const health = getProviderHealth(provider);
  // During a cooldown no request is sent. The fallback is noted again with the stored reason, so
  // that it is known for this call too.
  if (health.isCooldownActive) {
    noteFallback(provider, health.code, health.message);
    return null;
  }
  const found = loadRawConfig()[`${provider}Models`];
  const { lastModels, usualModels } = PAID_APIS[provider];
  const patience = newPatience();
  // Models found with the key come first, then the general ones; the set drops repeats and keeps
  // the first position. Found ['gpt-4.1-mini', 'gpt-4o'] gives gpt-4.1-mini, gpt-4o, gpt-4o-mini.
  for (const modelName of new Set(found?.length ? [...found, ...lastModels] : usualModels)) {
    // `spend` counts the time-outs and returns undefined, so each rejection, late or not, becomes
    // `NEXT_MODEL`. The count runs across all models of this call.
    const data = await askModel(provider, modelName, request).catch(
      (error) => patience.spend(error) ?? NEXT_MODEL,
    );
    // The second model that times out ends the search, so the user doesn't wait for the rest of
    // the list.
    if (data === NO_CREDIT || patience.isSpent()) return null;
    if (typeof data !== 'symbol') return { ok: true, provider, modelName, data };
  }
  return null;
}

export const callOpenAi = (request: AiCallRequest) => callPaidProvider('openai', request);
export const callClaude = (request: AiCallRequest) => callPaidProvider('claude', request);
