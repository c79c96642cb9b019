/** Services in the cloud: the firm's own receipt function, and a public web service that recognises text. */
import { settings } from '#settings';
import { getWorkspaceOcrGeminiKey } from '../../ai-engine/api';
import { fetchWithTimeout } from '../../core/fetch';
import { cloud } from '../../core/sync';
import { chooseBackend } from '../../core/sync/transfer/client';
import { encodeSharp } from '../../core/values/compress';
import { rotateDataUrlByDegrees } from '../../images/convert';
import {
  asTurn,
  type Engine,
  type EngineResult,
  type ScanInput,
  type Turn,
  type VisionAnswer,
} from '../engine';
import { removeDemoKeyNote } from '../reading/text';
import { autoOrientDocumentDataUrl } from './paddle';

const FUNCTION_MS = 9500;
const WEB_SERVICE_MS = 7000;
const ORIENTATION_MS = 2000;
const LEAST_TEXT = 4;

/** The web OCR service takes at most 1 MB. */
const MAX_UPLOAD_LENGTH = 920_000;

/** The image itself when it can't be decoded. */
async function compressed(image: string, longestSide: number, quality: number): Promise<string> {
  const jpeg = await encodeSharp(image, longestSide, quality).catch(() => image);
  return jpeg.length > MAX_UPLOAD_LENGTH && quality > 0.65 ? compressed(image, longestSide, 0.65) : jpeg;
}

/** What one source says. `turn` is the one that the page still needs to be upright. */
type Said = Pick<EngineResult, 'text' | 'answer' | 'engine'> & { turn: Turn };

/** Text services tell how the text lies, not how to turn it. */
const turnFor = (orientation: unknown) => asTurn(360 - asTurn(orientation));

async function askReceiptFunction(
  image: string,
  { firm }: ScanInput,
  mayTurn: boolean,
): Promise<Said | undefined> {
  if (!cloud.raw) return undefined;
  const address = chooseBackend().url.replace(/\/+$/, '');
  // An office server without a certificate would carry the key readably through the office network.
  const isEncrypted = address.startsWith('https:');
  const response = await fetchWithTimeout(
    `${address}/functions/v1/receipt-ocr`,
    {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({
        imageDataUrl: await compressed(image, 1400, 0.84),
        myCompany: firm.companyName.trim(),
        myBizNo: firm.bizNo.trim(),
        geminiKey: isEncrypted ? getWorkspaceOcrGeminiKey() : '',
      }),
    },
    FUNCTION_MS,
  );
  if (!response.ok) return undefined;
  const { ok, parsed, rawText, engine, rotationNeeded } = Object(await response.json());
  if (ok !== true) return undefined;
  if (parsed && typeof parsed === 'object') {
    const answer = parsed as VisionAnswer;
    return { text: '', answer, engine: engine || 'cloud_ai', turn: asTurn(answer['rotationNeeded']) };
  }
  const text = removeDemoKeyNote(String(rawText ?? ''));
  const turn = mayTurn ? turnFor(rotationNeeded) : 0;
  return turn || text.length >= LEAST_TEXT ? { text, engine: engine || 'ocr_space', turn } : undefined;
}

async function askWebService(image: string, version: string, mayTurn: boolean): Promise<Said | undefined> {
  const form = new FormData();
  form.set('apikey', settings.ocrServiceKey);
  form.set('base64Image', await compressed(image, 1280, 0.82));
  form.set('language', 'kor');
  form.set('isTable', 'true');
  form.set('scale', 'true');
  form.set('detectOrientation', 'true');
  form.set('OCREngine', version);
  const response = await fetchWithTimeout(
    `${settings.ocrServiceUrl}/parse/image`,
    { method: 'POST', body: form },
    WEB_SERVICE_MS,
  );
  if (!response.ok) return undefined;
  const { IsErroredOnProcessing: isFailed, ParsedResults: pages } = Object(await response.json());
  if (isFailed === true || !Array.isArray(pages)) return undefined;
  const text = removeDemoKeyNote(pages.map((page) => String(Object(page).ParsedText ?? '')).join('\n'));
  const turn = mayTurn ? turnFor(Object(pages[0]).TextOrientation) : 0;
  const isText = text.length >= LEAST_TEXT && /[가-힣\d]/.test(text);
  return turn || isText ? { text, engine: `ocr_space_${version}`, turn } : undefined;
}

/**
 * The first source that has something to say; a failure leads to the next one. A text that lies turned counts only
 * while the page may still be turned.
 */
async function askInTurn(image: string, scan: ScanInput, mayTurn: boolean): Promise<Said | undefined> {
  const sources = [() => askReceiptFunction(image, scan, mayTurn)];
  if (settings.ocrServiceKey) {
    for (const version of ['2', '1']) sources.push(() => askWebService(image, version, mayTurn));
  }
  for (const ask of sources) {
    if (!scan.isCurrent()) return undefined;
    const said = await ask().catch((error) => {
      console.warn('A cloud OCR service did not answer:', (error as Error).message);
      return undefined;
    });
    if (said) return said;
  }
  return undefined;
}

export const runFreeCloudReceiptOcr: Engine = async (scan) => {
  if (!cloud.raw && !settings.ocrServiceKey) return undefined;
  const { image, turn } = await autoOrientDocumentDataUrl(scan.image, ORIENTATION_MS);
  const first = await askInTurn(image, scan, true);
  if (!first?.turn) return first && { ...first, turn };
  // The page lies on its side or upside down: it is read once more, upright.
  const uprightTurn = asTurn((turn + first.turn) % 360);
  const second = await askInTurn(await rotateDataUrlByDegrees(image, first.turn), scan, false);
  if (!second) return { text: '', turn: uprightTurn, engine: first.engine };
  return { ...second, turn: asTurn((uprightTurn + second.turn) % 360) };
};
