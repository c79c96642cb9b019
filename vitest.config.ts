import path from 'node:path';
import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';
import { isTour, kindOf, sharesProcess, testFiles } from './scripts/test-kinds.mjs';
import { PATIENCE } from './test/patience.ts';

const here = import.meta.dirname;
const ORDER = ['machines', 'tours', 'pages', 'node'];
const tests = testFiles().map((file) => {
  const kind = kindOf(file);
  const rank = ORDER.indexOf(kind !== 'machines' && isTour(file) ? 'tours' : kind);
  return { file, rank, isShared: sharesProcess(file) };
});
const filesThat = (areShared: boolean) =>
  tests.filter(({ isShared }) => isShared === areShared).map(({ file }) => file);

/**
 * A clean checkout doesn't know how long a file takes. So what starts a browser or is a tour comes first, and the many
 * short files fill up the workers at the end.
 */
class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const sorted = await super.sort(files);
    const ranks = new Map(tests.map(({ file, rank }) => [path.resolve(here, file), rank]));
    const rankOf = ({ moduleId }: TestSpecification) => ranks.get(path.resolve(moduleId)) ?? 0;
    return sorted.sort((a, b) => rankOf(a) - rankOf(b));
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
    sequence: { sequencer: LongestFirst },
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
    projects: [
      { extends: true, test: { name: 'alone', include: filesThat(false) } },
      // A process for each of these files would start a browser, and compile the page anew, for each.
      {
        extends: true,
        test: {
          name: 'shared',
          include: filesThat(true),
          isolate: false,
          setupFiles: ['test/fresh-start.ts', 'test/failure-report.ts'],
          sequence: { setupFiles: 'list' },
        },
      },
    ],
  },
});
