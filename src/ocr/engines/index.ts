/*
 * Binds each role of `Engines` to the function that fills it.
 */
import type { Engines } from '../engine';
import { runFreeCloudReceiptOcr } from './cloud';
import { offline } from './offline';
import { getPaddleDocOriClassifier, runPaddleOcrKorean } from './paddle';
import { runGeminiVisionOcr } from './vision';

/** In the order in which a scan tries them. */
export const engines: Engines = {
  vision: runGeminiVisionOcr,
  paddle: runPaddleOcrKorean,
  cloud: runFreeCloudReceiptOcr,
  offline,
  // Nobody awaits this, so an uncaught failure would become an unhandled rejection.
  warmUp: () => void getPaddleDocOriClassifier().catch(() => {}),
};
