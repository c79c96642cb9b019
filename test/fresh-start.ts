/**
 * For test files that share a process: none finds modules, globals or the clock as the one before has left them. A global
 * that isn't `configurable` can't be removed, and fails all that follow.
 */
import { vi } from 'vitest';

const FIRST = Symbol.for('the names of the first file’s globals');
const globals = globalThis as Record<string | symbol, unknown>;

vi.useRealTimers();
vi.unstubAllGlobals();
globals[FIRST] ??= new Set(Object.getOwnPropertyNames(globals));
for (const name of Object.getOwnPropertyNames(globals))
  if (!(globals[FIRST] as Set<string>).has(name)) delete globals[name];
vi.resetModules();
