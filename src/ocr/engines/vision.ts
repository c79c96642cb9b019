/** An AI vision model reads the picture, when the workspace has a Google key. */

import {
  answerParts,
  apiErrorOf,
  forgetGoodModel,
  generateContent,
  getWorkspaceOcrGeminiKey,
  lastGoodModel,
  listGeminiModels,
  logGeminiAiUsageTelemetry,
  newPatience,
  noteGoodModel,
  noteLimitedModel,
  noteMissingModel,
  parseModelJson,
  pictureModels,
  tokensOf,
} from '../../ai-engine/api';
import { encodeSharp } from '../../core/values/compress';
import { isRecord } from '../../core/values/json';
import { rotateDataUrlByDegrees } from '../../images/convert';
import {
  asTurn,
  type Engine,
  type EngineResult,
  type ScanInput,
  type Turn,
  type VisionAnswer,
} from '../engine';
import { autoOrientDocumentDataUrl } from './paddle';
import { waitSmartGeminiRateSlot } from './rate-slot';
import { buildKoreanReceiptVisionPrompt } from './vision-prompt';

/**
 * Limits a single request. A retry with simpler settings gets the full time again.
 */
const ANSWER_MS = 28_000;
const ORIENTATION_MS = 450;
const DISCOVERY_MS = 6000;
const LONGEST_SIDE = 1650;
/**
 * Tells a 400 about the key from a 400 about a setting: the first ends the whole chain, the second
 * is asked again more simply.
 */
const KEY_REFUSED = /API_KEY_INVALID|API key not valid|UNAUTHENTICATED/i;
const KEY_INVALID =
  '등록된 Gemini API 키가 유효하지 않거나 만료되었습니다. [🔑 구글 AI 키]에서 새 키를 저장해 주세요.';
/**
 * Applied to discovered names only. It drops gemini-2.0-flash-lite, for example, which would pass
 * the other two name tests.
 */
const OTHER_PURPOSE =
  /gemini-1\.5|gemini-2\.0|tts|image|embedding|aqa|robotics|computer-use|transcribe|lyria|banana|deep-research|antigravity/i;

/** The image itself when it can't be decoded. */
const prepare = (image: string) => encodeSharp(image, LONGEST_SIDE, 0.88).catch(() => image);

/** Not every model takes every setting: one that refuses is asked again more simply. */
type RequestMode = 'auto' | 'json_only' | 'plain_text';

/**
 * In auto mode gemini-2.5-flash gets both settings, gemini-3.5-flash-lite only the JSON one and a
 * gemma model neither. The flags also tell the caller what is left to drop after a 400.
 */
const settingsFor = (model: string, mode: RequestMode) => ({
  asksForJson: mode !== 'plain_text' && !/^gemma/i.test(model),
  stopsThinking: mode === 'auto' && /^gemini-2\.5|^gemini-flash-lite-latest$/i.test(model),
});

/**
 * A status is there only when the server replied with a failure, an error only when the request
 * threw. An unreadable answer has neither, so nothing is noted against its model.
 */
type Attempt = { answer: VisionAnswer } | { problem: string; status?: number; error?: unknown };

/**
 * Parts marked as thought are set aside. The last remaining part with a brace wins, then the first
 * that isn't blank, and only then the very last part, even if it is a thought.
 */
function readAnswer(body: unknown): Attempt {
  const parts = answerParts(body);
  const said = parts.filter(({ thought }) => !thought);
  const chosen =
    said.findLast(({ text }) => text?.includes('{')) ?? said.find(({ text }) => text?.trim()) ?? parts.at(-1);
  const answer = parseModelJson(chosen?.text ?? '');
  return isRecord(answer) ? { answer } : { problem: 'AI 응답 JSON 파싱 실패' };
}

async function callSingleGeminiVisionModel(
  model: string,
  key: string,
  prompt: string,
  picture: string,
  mode: RequestMode = 'auto',
): Promise<Attempt> {
  // Only the first request to a model waits for a slot; its simpler repeats go out at once.
  if (mode === 'auto') await waitSmartGeminiRateSlot(key, model);
  const { asksForJson, stopsThinking } = settingsFor(model, mode);
  const body = {
    contents: [
      {
        parts: [
          { text: prompt },
          {
            inline_data: {
              mime_type: /^data:([^;,]+);base64/.exec(picture)?.[1] ?? 'image/jpeg',
              data: picture.slice(picture.indexOf(',') + 1),
            },
          },
        ],
      },
    ],
    generationConfig: {
      temperature: 0.05,
      ...(asksForJson && { responseMimeType: 'application/json' }),
      ...(stopsThinking && { thinkingConfig: { thinkingBudget: 0 } }),
    },
  };
  try {
    const response = await generateContent(key, model, body, { timeoutMs: ANSWER_MS });
    const { status } = response;
    if (response.ok) {
      const said: unknown = await response.json();
      logGeminiAiUsageTelemetry({ source: 'receipt_ocr', model, status: 'ok', tokens: tokensOf(said) });
      return readAnswer(said);
    }
    const problem = (await apiErrorOf(response, key)).message || `HTTP ${status}`;
    // Every repeat drops a setting, so this ends after three requests at most: auto, json_only,
    // plain_text. In plain_text both flags are false and the 400 is returned as the model's
    // problem.
    if (status === 400 && !KEY_REFUSED.test(problem) && (stopsThinking || asksForJson)) {
      return callSingleGeminiVisionModel(
        model,
        key,
        prompt,
        picture,
        stopsThinking ? 'json_only' : 'plain_text',
      );
    }
    // The status goes along with the problem because learnFromFailure decides by it what to note
    // about the model.
    if (status !== 429) return { problem, status };
    logGeminiAiUsageTelemetry({ source: 'receipt_ocr', model, status: 'rate_limited' });
    return { problem: '무료 사용량을 다 씀', status };
  } catch (error) {
    // A timeout arrives as an AbortError. The error itself is passed on so that the caller can
    // charge it to its patience.
    const isLate = (error as Error).name === 'AbortError';
    return { problem: isLate ? 'AI 응답 시간 초과' : '인터넷 연결 실패', error };
  }
}

/**
 * Shared by the pass over the listed models and the one over the discovered models: problem keeps
 * the latest failure for the final message, and patience runs on from one pass to the next.
 */
interface Reading {
  scan: ScanInput;
  key: string;
  prompt: string;
  /** The scan's picture, upright as far as the device can tell, and how it was turned for that. */
  image: string;
  /**
   * Already applied to the image. Turns that the model asks for are added to it.
   */
  turn: Turn;
  problem: string;
  patience: ReturnType<typeof newPatience>;
}

/**
 * The turn carries the whole rotation, so rotationNeeded is reset, or the page could be turned
 * twice. The sum may pass a full circle: 270 + 180 = 450 becomes 90.
 */
const toResult = (answer: VisionAnswer, model: string, turn: number): EngineResult => ({
  text: '',
  answer: { ...answer, rotationNeeded: 0 },
  turn: asTurn(turn % 360),
  engine: model,
});

/** What the model says about a page that it found turned is read once more from an upright one. */
async function readUpright(reading: Reading, model: string, first: VisionAnswer): Promise<EngineResult> {
  const turn = asTurn(first['rotationNeeded']);
  if (!turn) return toResult(first, model, reading.turn);
  // Turns the image from the reading, not the picture already sent, which has been scaled and
  // encoded once.
  const upright = await prepare(await rotateDataUrlByDegrees(reading.image, turn));
  const second = await callSingleGeminiVisionModel(model, reading.key, reading.prompt, upright);
  // A failed second reading costs nothing but accuracy: the first answer is kept, with the turn it
  // asked for. If the second asks for another turn, that is added without a third reading.
  if (!('answer' in second)) return toResult(first, model, reading.turn + turn);
  return toResult(second.answer, model, reading.turn + turn + asTurn(second.answer['rotationNeeded']));
}

/**
 * A 500 or a timeout changes nothing here, so a good model keeps its place after a passing
 * failure. A 400 only takes that place away, while 404 and 429 are also noted against the model.
 */
function learnFromFailure(key: string, model: string, status?: number): void {
  if (status === 404) noteMissingModel(key, model);
  if (status === 429) noteLimitedModel(key, model);
  if (status && [400, 404, 429].includes(status) && model === lastGoodModel(key)) forgetGoodModel(key);
}

/** The answer of the first model that gives one. It rejects only when the key itself is refused. */
async function tryModelsList(reading: Reading, models: readonly string[]): Promise<EngineResult | undefined> {
  const { key, scan } = reading;
  const picture = await prepare(reading.image);
  for (const model of models) {
    // Undefined stands for a replaced scan, spent patience or an exhausted list; the caller finds
    // out which by asking again.
    if (!scan.isCurrent() || reading.patience.isSpent()) return undefined;
    const attempt = await callSingleGeminiVisionModel(model, key, reading.prompt, picture);
    if ('answer' in attempt) {
      // Noted before the scan is checked, so even a replaced scan teaches which model works.
      noteGoodModel(key, model);
      return scan.isCurrent() ? readUpright(reading, model, attempt.answer) : undefined;
    }
    const { problem, status, error } = attempt;
    reading.problem = problem;
    reading.patience.spend(error);
    learnFromFailure(key, model, status);
    // Another model would be refused with the same key, so the loop ends with a message that asks
    // for a new one.
    if ((status === 400 || status === 401) && KEY_REFUSED.test(problem)) throw new Error(KEY_INVALID);
  }
  return undefined;
}

/** Models that came out after this program. */
async function discoverModels(key: string, tried: readonly string[]): Promise<string[]> {
  // A failed listing counts as an empty one, so the error shown in the end is still the one from
  // the models that were asked.
  const models = await listGeminiModels(key, DISCOVERY_MS).catch(() => []);
  return models.filter(
    (model) =>
      /gemini/.test(model) &&
      /flash-lite/.test(model) &&
      !OTHER_PURPOSE.test(model) &&
      !tried.includes(model),
  );
}

/**
 * Resolves to undefined when there is no key or the scan was replaced, and throws when the models
 * were asked in vain. Discovery is a second round, reached only if the first list gave no answer
 * and patience is left.
 */
export const runGeminiVisionOcr: Engine = async (scan) => {
  const key = getWorkspaceOcrGeminiKey();
  if (!key) return undefined;
  const reading: Reading = {
    scan,
    key,
    prompt: buildKoreanReceiptVisionPrompt(scan.firm),
    problem: '',
    patience: newPatience(),
    ...(await autoOrientDocumentDataUrl(scan.image, ORIENTATION_MS)),
  };
  const { fresh, existing, known } = await pictureModels(key);
  // Only the first list that isn't empty is tried; the others are not appended to it.
  const models = [fresh, existing, known].find((list) => list.length) ?? [];
  const result = await tryModelsList(reading, models);
  if (result || !scan.isCurrent()) return result;
  if (reading.patience.isSpent()) throw new Error(reading.problem);
  const discovered = await discoverModels(key, models);
  // A key refused in this round is caught, but tryModelsList stored its problem before throwing,
  // so the last line still reports it.
  const late = await tryModelsList(reading, discovered).catch(() => undefined);
  if (late || !scan.isCurrent()) return late;
  throw new Error(reading.problem || 'Gemini AI 비전 응답 실패');
};
