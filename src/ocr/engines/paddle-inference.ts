/** The PaddleOCR models, run in the worker on ONNX Runtime. */
import type * as Runtime from 'onnxruntime-web';
import {
  DetectionService,
  getImageClassificationPresetOptions,
  Image,
  ImageClassificationService,
  normalizeInputToRgb,
  type OrtInferenceSession,
  type OrtModule,
} from 'paddleocr';
import { asTurn, type Turn } from '../engine';
import type { OcrTextBox } from '../reading/table-text';
import { decode, symbolsOf } from './paddle-text';
import type { RgbaImage } from './page-cleaning';

/** The picture of one line of text, and where it stands on the page. */
export interface FoundLine {
  corners: OcrTextBox['box'];
  width: number;
  height: number;
  data: Uint8Array;
}

interface Reader {
  detection: DetectionService;
  recognition: Runtime.InferenceSession;
  /** What each output of the recogniser stands for. The first one means "no letter here". */
  symbols: string[];
}

/** The page isn't made smaller than it comes. */
const LONGEST_SIDE = 1360;
const LINE_HEIGHT = 48;
/** Narrower lines are filled up, as they were when the model was trained. */
const LEAST_LINE_WIDTH = 320;
let runtime: typeof Runtime | undefined;
let classifier: ImageClassificationService | undefined;
let reader: Reader | undefined;

const open = (model: ArrayBuffer) => runtime!.InferenceSession.create(new Uint8Array(model));

export async function startInference(address: string, wasmBinary: ArrayBuffer): Promise<void> {
  const loaded: typeof Runtime = await import(/* @vite-ignore */ address);
  loaded.env.wasm.wasmBinary = wasmBinary;
  // More would need a page that is isolated from all others.
  loaded.env.wasm.numThreads = 1;
  runtime = loaded;
}

export async function openOrientationModel(model: ArrayBuffer): Promise<void> {
  classifier = new ImageClassificationService(
    runtime as unknown as OrtModule,
    (await open(model)) as unknown as OrtInferenceSession,
    getImageClassificationPresetOptions('PP-LCNet_x1_0_doc_ori'),
  );
}

/** By how many degrees the page is turned clockwise. */
export async function classifyOrientation(image: RgbaImage): Promise<Turn> {
  const [best] = await classifier!.run(toRgb(image));
  return asTurn(best?.label);
}

async function runRecogniser(
  recogniser: Runtime.InferenceSession,
  pixels: Float32Array,
  width: number,
): Promise<Runtime.Tensor> {
  const input = new runtime!.Tensor('float32', pixels, [1, 3, LINE_HEIGHT, width]);
  const output = await recogniser.run({ [recogniser.inputNames[0]!]: input });
  return output[recogniser.outputNames[0]!]!;
}

export async function openReadingModels(
  detection: ArrayBuffer,
  recognition: ArrayBuffer,
  dictionary: string,
): Promise<void> {
  const recogniser = await open(recognition);
  const blankLine = new Float32Array(3 * LINE_HEIGHT * LEAST_LINE_WIDTH);
  const { dims } = await runRecogniser(recogniser, blankLine, LEAST_LINE_WIDTH);
  reader = {
    detection: new DetectionService(
      runtime as unknown as OrtModule,
      (await open(detection)) as unknown as OrtInferenceSession,
      { channelOrder: 'bgr', maxSideLength: LONGEST_SIDE },
    ),
    recognition: recogniser,
    symbols: symbolsOf(dictionary.replace(/\r?\n$/, '').split(/\r?\n/), dims[2]!),
  };
}

const toRgb = ({ width, height, data }: RgbaImage): Image =>
  normalizeInputToRgb({ width, height, data: new Uint8Array(data.buffer) });

function turnClockwise(image: Image, turn: Turn): Image {
  if (turn === 90) return image.rotateClockwise();
  if (turn === 180) return image.rotate180();
  return turn === 270 ? image.rotateCounterClockwise() : image;
}

/** The lines of text on a page that is turned clockwise first. */
export async function detectLines(image: RgbaImage, turn: Turn): Promise<FoundLine[]> {
  const page = turnClockwise(toRgb(image), turn);
  const boxes = await reader!.detection.run(page);
  return boxes.flatMap(({ points }) => {
    if (!points) return [];
    const line = page.cropRotated(points);
    const width = Math.max(1, Math.ceil((LINE_HEIGHT * line.width) / line.height));
    const { data } = line.resize({ width, height: LINE_HEIGHT });
    return [{ corners: points.map(({ x, y }) => [x, y] as const), width, height: LINE_HEIGHT, data }];
  });
}

export async function recogniseLine({ corners, width, height, data }: FoundLine): Promise<OcrTextBox> {
  const { recognition, symbols } = reader!;
  const line = new Image(width, height, 3, data).tensor({
    mean_values: [127.5, 127.5, 127.5],
    norm_values: [1 / 127.5, 1 / 127.5, 1 / 127.5],
    channel_order: 'bgr',
  });
  const fullWidth = Math.max(LEAST_LINE_WIDTH, width);
  const input = new Float32Array(3 * height * fullWidth);
  for (let row = 0; row < 3 * height; row++) {
    input.set(line.subarray(row * width, (row + 1) * width), row * fullWidth);
  }
  const { data: scores, dims } = await runRecogniser(recognition, input, fullWidth);
  return { ...decode(scores as Float32Array, dims[1]!, symbols), box: corners };
}

/** After a failure: what is loaded next starts afresh. */
export function closeReadingModels(): void {
  void reader?.recognition.release();
  reader = undefined;
}
