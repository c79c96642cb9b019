import type { Engine, Engines } from '../engine';
import { offline } from './offline';
import { getPaddleDocOriClassifier, paddle } from './paddle';

const none: Engine = async () => undefined;

/** In the order in which a scan tries them. */
export const engines: Engines = {
  vision: none,
  paddle,
  cloud: none,
  offline,
  warmUp: () => void getPaddleDocOriClassifier().catch(() => {}),
};
