import path from 'node:path';
import { defineConfig } from 'vitest/config';
import { PATIENCE } from './test/patience.ts';

const here = import.meta.dirname;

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
    setupFiles: ['test/failure-report.ts'],
    // A test file runs up to three browsers and a database beside itself, and mostly waits for them.
    maxWorkers: '75%',
    // What a test prints is shown when it fails.
    silent: 'passed-only',
    testTimeout: 300_000,
    hookTimeout: 300_000,
    expect: { poll: { timeout: PATIENCE } },
  },
});
