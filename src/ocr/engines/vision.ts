/** An AI vision model reads the picture, when the workspace has a Google key. */
import { getWorkspaceOcrGeminiKey } from '../../ai-engine/keys/google-key';
import { askGeminiModel, isKeyRefused } from '../../ai-engine/models/gemini-question';
import { newPatience } from '../../ai-engine/models/http';
import { modelsFor, noteGoodModel } from '../../ai-engine/models/model-memory';
import { encodeSharp } from '../../core/values/compress';
import { rotateDataUrlByDegrees } from '../../images/convert';
import { asTurn, type Engine, type EngineResult, type Turn, type VisionAnswer } from '../engine';
import { autoOrientDocumentDataUrl } from './paddle';
import { waitSmartGeminiRateSlot } from './rate-slot';
import { buildKoreanReceiptVisionPrompt } from './vision-prompt';

const ORIENTATION_MS = 450;
const LONGEST_SIDE = 1650;
const KEY_INVALID =
  '등록된 Gemini API 키가 유효하지 않거나 만료되었습니다. [🔑 구글 AI 키]에서 새 키를 저장해 주세요.';

/** The image itself when it can't be decoded. */
const prepare = (image: string) => encodeSharp(image, LONGEST_SIDE, 0.88).catch(() => image);

interface Reading {
  key: string;
  prompt: string;
  /** The scan's picture, upright as far as the device can tell, and how it was turned for that. */
  image: string;
  turn: Turn;
}

async function askAbout(image: string, { key, prompt }: Reading, model: string) {
  await waitSmartGeminiRateSlot(key, model);
  const picture = await prepare(image);
  const said = await askGeminiModel(key, model, {
    prompt,
    picture: {
      base64: picture.slice(picture.indexOf(',') + 1),
      mimeType: /^data:([^;,]+);base64/.exec(picture)?.[1] ?? '',
    },
    temperature: 0.05,
    source: 'receipt_ocr',
  });
  // It only talks.
  return 'data' in said && 'reply' in said.data ? { problem: 'AI 응답 JSON 파싱 실패' } : said;
}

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
  const second = await askAbout(await rotateDataUrlByDegrees(reading.image, turn), reading, model);
  if (!('data' in second)) return toResult(first, model, reading.turn + turn);
  return toResult(second.data, model, reading.turn + turn + asTurn(second.data['rotationNeeded']));
}

/** The answer of the first model that gives one. */
export const runGeminiVisionOcr: Engine = async (scan) => {
  const key = getWorkspaceOcrGeminiKey();
  if (!key) return undefined;
  const prompt = buildKoreanReceiptVisionPrompt(scan.firm);
  const reading = { key, prompt, ...(await autoOrientDocumentDataUrl(scan.image, ORIENTATION_MS)) };
  const patience = newPatience();
  let problem = '';
  for (const model of await modelsFor(key, true)) {
    if (!scan.isCurrent()) return undefined;
    if (patience.isSpent()) break;
    const said = await askAbout(reading.image, reading, model);
    if ('data' in said) {
      noteGoodModel(key, model);
      return scan.isCurrent() ? readUpright(reading, model, said.data) : undefined;
    }
    if (isKeyRefused(said)) throw new Error(KEY_INVALID);
    problem = said.problem;
    patience.spend(said.error);
  }
  if (!scan.isCurrent()) return undefined;
  throw new Error(problem || 'Gemini AI 비전 응답 실패');
};
