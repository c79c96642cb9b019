/** For test files that share a process: none finds modules or globals as the one before has left them. */
import { vi } from 'vitest';

const FIRST = Symbol.for('the names of the first file’s globals');
const globals = globalThis as Record<string | symbol, unknown>;

globals[FIRST] ??= new Set(Object.keys(globals));
for (const name of Object.keys(globals)) if (!(globals[FIRST] as Set<string>).has(name)) delete globals[name];
vi.resetModules();
