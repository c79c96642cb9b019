/**
 * The engine that needs neither key nor network: Tesseract, from the program's own files. Its Korean model knows no
 * letters, so an English one reads the same page at the same time.
 */
import type * as Tesseract from 'tesseract.js';
import { libraryUrl, loadLibrary, readLibraryFile } from '../../ui';
import { asTurn, type Engine, type Turn } from '../engine';
import { reconstructTableTextFromPaddleBoxes } from '../reading/table-text';
import { inBackground } from './background';
import { type Letter, putLetters } from './latin';
import { once } from './once';
import { type CleanPage, type GreyImage, turnQuarter } from './page-cleaning';
import { readPixels } from './pixels';
import { cellsOf, confidenceOf, readTsv, type TextLine } from './tesseract-cells';
import { onPage } from './text-rows';

const LOAD_FAILED = '오프라인 보조 OCR 엔진 로드에 실패했습니다.';
const LSTM_ONLY = 1;

let onProgress: (fraction: number) => void = () => {};

const LANGUAGES = { korean: 'kor', english: 'eng' } as const;

async function load(language: keyof typeof LANGUAGES): Promise<Tesseract.Worker> {
  const [library, model] = await Promise.all([
    loadLibrary<typeof Tesseract>('Tesseract'),
    readLibraryFile('Tesseract', language),
  ]);
  if (!library || !model) throw new Error('A file of the engine is missing.');
  const data = URL.createObjectURL(new Blob([model]));
  try {
    const engine = await library.createWorker(LANGUAGES[language], LSTM_ONLY, {
      workerPath: libraryUrl('Tesseract', 'worker'),
      corePath: libraryUrl('Tesseract', 'core'),
      workerBlobURL: false,
      cacheMethod: 'none',
      // It appends the file's name to this address; after the # that changes nothing.
      langPath: `${data}#`,
      logger: ({ status, progress }) =>
        language === 'korean' && status === 'recognizing text' && onProgress(progress),
    });
    // The page's cells are set in rows. Where the engine looks for columns of its own, it leaves some of their figures out.
    await engine.setParameters({
      tessedit_pageseg_mode: '6' as Tesseract.PSM,
      debug_file: '/dev/null',
    });
    return engine;
  } finally {
    URL.revokeObjectURL(data);
  }
}

interface Readers {
  korean: Tesseract.Worker;
  english: Tesseract.Worker;
}

async function loadBoth(): Promise<Readers> {
  const [korean, english] = await Promise.all([load('korean'), load('english')]);
  return { korean, english };
}

const loaded = once(() =>
  loadBoth().catch((error) => {
    console.warn('The offline OCR engine could not be loaded:', error);
    throw new Error(LOAD_FAILED);
  }),
);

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
  const { korean, english } = await loaded.get();
  loaded.forget();
  await Promise.all([korean.terminate(), english.terminate()]);
}

const lettersOf = ({ blocks }: Tesseract.Page): Letter[][] =>
  (blocks ?? [])
    .flatMap(({ paragraphs }) => paragraphs.flatMap(({ lines }) => lines.flatMap(({ words }) => words)))
    .map(({ symbols }) => symbols.map(({ text, confidence, bbox: box }) => ({ text, confidence, box })));

async function readPage({ korean, english }: Readers, page: GreyImage): Promise<TextLine[]> {
  const { rows, ...sheet } = await inBackground('setInRows', [page]);
  const picture = toPgm(sheet);
  const [{ data }, latin] = await Promise.all([
    korean.recognize(picture, {}, { text: true, tsv: true }),
    english.recognize(picture, {}, { text: false, blocks: true }),
  ]);
  const lines = readTsv(data.tsv ?? '', data.text);
  putLetters(lines, lettersOf(latin.data));
  return lines.map(({ height, words }) => ({
    height,
    words: words.map((word) => ({ ...word, box: onPage(word.box, rows) })),
  }));
}

/** Undefined when another picture came meanwhile. */
async function recognise(readers: Readers, page: GreyImage): Promise<TextLine[] | undefined> {
  const stopped = new Promise<undefined>((resolve) => {
    stopReading = () => resolve(undefined);
  });
  const stop = stopReading;
  try {
    return await Promise.race([readPage(readers, page), stopped]);
  } finally {
    if (stopReading === stop) stopReading = undefined;
  }
}

/** Upright pages are read with a mean confidence of 60 to 90, those that lie otherwise with 25 to 50. */
const UPRIGHT_CONFIDENCE = 60;

/** A page of few words may have been laid on its side, too. */
async function readUpright(readers: Readers, page: CleanPage) {
  const onItsHead = { ...page, data: page.data.toReversed() };
  const ways = [
    { turn: 0, lay: () => page },
    { turn: 180, lay: () => onItsHead },
    { turn: 270, lay: () => turnQuarter(onItsHead) },
    { turn: 90, lay: () => turnQuarter(page) },
  ];
  let best: { lines: TextLine[]; turn: Turn; confidence: number } | undefined;
  for (const { turn, lay } of ways) {
    const lines = await recognise(readers, lay());
    if (!lines) return undefined;
    const confidence = confidenceOf(lines);
    if (!best || confidence > best.confidence) best = { lines, turn: asTurn(page.turn + turn), confidence };
    if (confidence >= UPRIGHT_CONFIDENCE) break;
  }
  return best;
}

export const offline: Engine = async (scan) => {
  await stopFormerReading();
  const [readers, page] = await Promise.all([loaded.get(), preprocessImageForOfflineOcr(scan.image)]);
  if (!scan.isCurrent()) return undefined;
  scan.onProgress(55, '🔍 문서 한글·숫자·금액 읽는 중...');
  onProgress = (fraction) =>
    scan.onProgress(
      Math.round(55 + fraction * 42),
      `🔍 한글·숫자 자동 판독 중... (${Math.round(fraction * 100)}%)`,
    );
  const result = await readUpright(readers, page);
  if (!result) return undefined;
  const text = reconstructTableTextFromPaddleBoxes(cellsOf(result.lines));
  return { text, turn: result.turn, engine: 'tesseract' };
};
