/** The device's own neural engine: PaddleOCR's models for Korean, downloaded once. */
import { pause } from '../../core/values/pause';
import { rotateDataUrlByDegrees } from '../../images/convert';
import { libraryUrl, readLibraryFile } from '../../ui';
import { asTurn, type Engine, type ScanInput, type Turn } from '../engine';
import { type OcrTextBox, reconstructTableTextFromPaddleBoxes } from '../reading/table-text';
import { inBackground } from './background';
import { fetchPaddleAssetWithCache, forgetModels, type ModelKey } from './model-cache';
import { once } from './once';
import { isUpsideDown } from './paddle-text';
import type { RgbaImage } from './page-cleaning';
import { readPixels } from './pixels';

const LONGEST_SIDE = 1360;
const ORIENTATION_SIDE = 800;
/** A first scan doesn't wait longer for the models. Their download goes on, for the next one. */
const LOAD_MS = 20_000;

const runtime = once(async () => {
  const wasm = await readLibraryFile('onnxruntime', 'wasm');
  if (!wasm) throw new Error('A file of the inference runtime is missing.');
  await inBackground('startInference', [libraryUrl('onnxruntime', 'module'), wasm], [wasm]);
});

/** Models that can't be opened are damaged, whatever the check of the download said. */
async function openModels(
  keys: readonly ModelKey[],
  open: (files: unknown[]) => Promise<void>,
): Promise<void> {
  const files = await Promise.all(keys.map(fetchPaddleAssetWithCache));
  await runtime.get();
  try {
    await open(files);
  } catch (error) {
    await forgetModels(keys);
    throw error;
  }
}

const orientationModel = once(() =>
  openModels(['doc_ori_v1'], ([model]) =>
    inBackground('openOrientationModel', [model as ArrayBuffer], [model as ArrayBuffer]),
  ),
);
export const getPaddleDocOriClassifier = orientationModel.get;

const READING_MODELS = ['det_v3', 'rec_ko_v1', 'dict_ko_v1'] as const;
const readingModels = once(() =>
  openModels(READING_MODELS, (files) => {
    const [detection, recognition, dictionary] = files as [ArrayBuffer, ArrayBuffer, string];
    return inBackground('openReadingModels', [detection, recognition, dictionary], [detection, recognition]);
  }),
);

const shrinkTo = (side: number) => (width: number, height: number) =>
  Math.min(1, side / Math.max(width, height));

let lastTurn: { image: string; turn: Promise<Turn> } | undefined;

/** How the page must be turned clockwise to be upright; 0 when that can't be told. Asked once for each picture. */
function findTurn(image: string): Promise<Turn> {
  if (lastTurn?.image === image) return lastTurn.turn;
  const turn = getPaddleDocOriClassifier()
    .then(() => readPixels(image, shrinkTo(ORIENTATION_SIDE)))
    .then((pixels) => inBackground('classifyOrientation', [pixels], [pixels.data.buffer]))
    .then((angle) => asTurn(360 - angle))
    .catch((error) => {
      console.warn('The orientation of the page could not be found:', error);
      lastTurn = undefined;
      return 0 as const;
    });
  lastTurn = { image, turn };
  return turn;
}

/** An upright copy for a service that reads it elsewhere, or the picture itself when the answer takes too long. */
export async function autoOrientDocumentDataUrl(
  image: string,
  limitMs: number,
): Promise<{ image: string; turn: Turn }> {
  const turn = await Promise.race([findTurn(image), pause(limitMs).then(() => 0 as const)]);
  return { image: await rotateDataUrlByDegrees(image, turn), turn };
}

/** The lines one by one, so that a scan that was replaced ends soon. */
async function readBoxes(scan: ScanInput, image: RgbaImage, turn: Turn): Promise<OcrTextBox[]> {
  const boxes: OcrTextBox[] = [];
  for (const line of await inBackground('detectLines', [image, turn])) {
    if (!scan.isCurrent()) break;
    boxes.push(await inBackground('recogniseLine', [line], [line.data.buffer]));
  }
  return boxes;
}

async function read(
  scan: ScanInput,
  image: RgbaImage,
  firstTurn: Turn,
): Promise<{ text: string; turn: Turn }> {
  const height = firstTurn % 180 ? image.width : image.height;
  let turn = firstTurn;
  let boxes = await readBoxes(scan, image, turn);
  if (isUpsideDown(boxes, height)) {
    turn = asTurn((turn + 180) % 360);
    boxes = await readBoxes(scan, image, turn);
  }
  return { text: reconstructTableTextFromPaddleBoxes(boxes), turn };
}

export const runPaddleOcrKorean: Engine = async (scan) => {
  scan.onProgress(48, '🐼 내장 한국어 신경망(PaddleOCR) 초고속 판독 중...');
  const turn = findTurn(scan.image);
  const isReady = await Promise.race([
    readingModels.get().then(() => true),
    pause(LOAD_MS).then(() => false),
  ]);
  if (!isReady || !scan.isCurrent()) return undefined;
  const image = await readPixels(scan.image, shrinkTo(LONGEST_SIDE));
  const upright = await turn;
  if (!scan.isCurrent()) return undefined;
  scan.onProgress(72, '🐼 한국어 표·글자·숫자 정밀 추출 중...');
  try {
    return { ...(await read(scan, image, upright)), engine: 'paddleocr' };
  } catch (error) {
    // The next scan begins with a fresh engine.
    for (const loaded of [runtime, orientationModel, readingModels]) loaded.forget();
    await inBackground('closeReadingModels', []);
    throw error;
  }
};
