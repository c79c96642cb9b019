/*
 * Registers a start step that hands the history's reading to the read-ahead.
 */
import { readsAhead } from '../core/data/read-ahead';
import type { Feature } from '../shell/feature';
import { readHistory } from './history/prepare';

export const smartInput: Feature = { name: 'smartinput', start: [() => readsAhead(readHistory)] };
