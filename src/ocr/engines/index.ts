import type { Engine, Engines } from '../engine';
import { offline } from './offline';

const none: Engine = async () => undefined;

/** In the order in which a scan tries them. */
export const engines: Engines = { vision: none, paddle: none, cloud: none, offline, warmUp() {} };
