import path from 'node:path';
import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';
import { runsInNodeAlone } from './scripts/test-kinds.mjs';
import { PATIENCE } from './test/patience.ts';

const here = import.meta.dirname;

/**
 * A clean checkout doesn't know how long a file takes, and a few lines can lead through every screen. So what starts a
 * browser comes first, and the many short files fill up the workers at the end.
 */
class BrowsersFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const sorted = await super.sort(files);
    const isShort = ({ moduleId }: TestSpecification) => runsInNodeAlone(path.relative(here, moduleId));
    return [...sorted.filter((file) => !isShort(file)), ...sorted.filter(isShort)];
  }
}

export default defineConfig({
  oxc: { jsx: { runtime: 'automatic', importSource: 'preact' } },
  resolve: {
    alias: {
      '#settings': path.join(here, 'settings.ts'),
      electron: path.join(here, 'desktop-standin/electron.ts'),
    },
  },
  test: {
    include: ['{main,src,cloud,desktop-standin,scripts,test}/**/*.test.{ts,tsx}'],
    sequence: { sequencer: BrowsersFirst },
    setupFiles: ['test/failure-report.ts'],
    // A test file runs up to three browsers and a database beside itself, and mostly waits for them.
    maxWorkers: '75%',
    // No background threads, and WebAssembly compiled once: a file ends before more of either pays.
    execArgv: ['--single-threaded', '--liftoff-only'],
    // What a test prints is shown when it fails.
    silent: 'passed-only',
    testTimeout: 300_000,
    hookTimeout: 300_000,
    expect: { poll: { timeout: PATIENCE } },
  },
});
