import { vi } from 'vitest';
import { PATIENCE } from './patience.ts';

/** Repeats a check until it passes. */
export const eventually = <T>(check: () => T | Promise<T>) => vi.waitFor(check, PATIENCE);
