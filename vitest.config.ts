import path from 'node:path';
import { defineConfig } from 'vitest/config';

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
    testTimeout: 90_000,
    hookTimeout: 90_000,
  },
});
