/** The engine that needs neither key nor network: Tesseract with its Korean model, from the program's own files. */
import type * as Tesseract from 'tesseract.js';
import { libraryUrl, loadLibrary, readLibraryFile } from '../../ui';
import { asTurn, type Engine } from '../engine';
import { reconstructTableTextFromPaddleBoxes } from '../reading/table-text';
import { inBackground } from './background';
import { once } from './once';
import type { CleanPage, GreyImage } from './page-cleaning';
import { readPixels } from './pixels';
import { cellsOf, confidenceOf, readTsv, type TextLine } from './tesseract-cells';

const LOAD_FAILED = '오프라인 보조 OCR 엔진 로드에 실패했습니다.';
const LSTM_ONLY = 1;

let onProgress: (fraction: number) => void = () => {};

async function load(): Promise<Tesseract.Worker> {
  const [library, korean] = await Promise.all([
    loadLibrary<typeof Tesseract>('Tesseract'),
    readLibraryFile('Tesseract', 'korean'),
  ]);
  if (!library || !korean) throw new Error('A file of the engine is missing.');
  const data = URL.createObjectURL(new Blob([korean]));
  try {
    const engine = await library.createWorker('kor', LSTM_ONLY, {
      workerPath: libraryUrl('Tesseract', 'worker'),
      corePath: libraryUrl('Tesseract', 'core'),
      workerBlobURL: false,
      cacheMethod: 'none',
      // It appends the file's name to this address; after the # that changes nothing.
      langPath: `${data}#`,
      logger: ({ status, progress }) => status === 'recognizing text' && onProgress(progress),
    });
    // One column of lines of different sizes, which is what a statement without its table lines is.
    await engine.setParameters({
      tessedit_pageseg_mode: '4' as Tesseract.PSM,
      debug_file: '/dev/null',
    });
    return engine;
  } finally {
    URL.revokeObjectURL(data);
  }
}

const loaded = once(() =>
  load().catch((error) => {
    console.warn('The offline OCR engine could not be loaded:', error);
    throw new Error(LOAD_FAILED);
  }),
);
const loadOfflineOcrEngineOnce = loaded.get;

/** Small lettering is enlarged, since the engine was trained on larger. */
const LEAST_WIDTH = 1400;

async function preprocessImageForOfflineOcr(dataUrl: string): Promise<CleanPage> {
  const image = await readPixels(dataUrl, (width) =>
    width < LEAST_WIDTH ? Math.min(2, LEAST_WIDTH / width) : 1,
  );
  return inBackground('cleanPage', [image], [image.data.buffer]);
}

/** The simplest lossless format that the engine reads. */
const toPgm = ({ width, height, data }: GreyImage) =>
  new Blob([`P5\n${width} ${height}\n255\n`, data as Uint8Array<ArrayBuffer>]);

let stopReading: (() => void) | undefined;

/** Ends the recognition of a picture that nobody waits for any more: the engine itself can't be interrupted. */
async function stopFormerReading(): Promise<void> {
  if (!stopReading) return;
  stopReading();
  stopReading = undefined;
  const engine = await loadOfflineOcrEngineOnce();
  loaded.forget();
  await engine.terminate();
}

/** Undefined when another picture came meanwhile. */
async function recognise(engine: Tesseract.Worker, page: GreyImage): Promise<TextLine[] | undefined> {
  const stopped = new Promise<undefined>((resolve) => {
    stopReading = () => resolve(undefined);
  });
  const stop = stopReading;
  try {
    const reading = engine.recognize(toPgm(page), {}, { text: true, tsv: true });
    const result = await Promise.race([reading, stopped]);
    return result && readTsv(result.data.tsv ?? '', result.data.text);
  } finally {
    if (stopReading === stop) stopReading = undefined;
  }
}

/** Upright pages are read with a mean confidence of 60 to 90, those that stand on their heads with 25 to 40. */
const UPRIGHT_CONFIDENCE = 50;

async function readEitherWay(engine: Tesseract.Worker, page: CleanPage) {
  const lines = await recognise(engine, page);
  if (!lines || confidenceOf(lines) >= UPRIGHT_CONFIDENCE) return lines && { lines, turn: page.turn };
  const onItsHead = await recognise(engine, { ...page, data: page.data.toReversed() });
  if (!onItsHead || confidenceOf(onItsHead) > confidenceOf(lines)) {
    return onItsHead && { lines: onItsHead, turn: asTurn(page.turn + 180) };
  }
  return { lines, turn: page.turn };
}

export const offline: Engine = async (scan) => {
  await stopFormerReading();
  const [engine, page] = await Promise.all([
    loadOfflineOcrEngineOnce(),
    preprocessImageForOfflineOcr(scan.image),
  ]);
  if (!scan.isCurrent()) return undefined;
  scan.onProgress(55, '🔍 문서 한글·숫자·금액 읽는 중...');
  onProgress = (fraction) =>
    scan.onProgress(
      Math.round(55 + fraction * 42),
      `🔍 한글·숫자 자동 판독 중... (${Math.round(fraction * 100)}%)`,
    );
  const result = await readEitherWay(engine, page);
  if (!result) return undefined;
  const text = reconstructTableTextFromPaddleBoxes(cellsOf(result.lines), page.width);
  return { text, turn: result.turn, engine: 'tesseract' };
};
