import { execFileSync } from 'node:child_process';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { BrowserContext } from 'playwright-core';

/** Builds a sample page. The result is a page's `setUp`, which serves it in place of the program's own files. */
export function buildSample(page = 'test/kit/sample.tsx'): (context: BrowserContext) => Promise<void> {
  const out = fs.mkdtempSync(path.join(os.tmpdir(), 'kit-sample-'));
  const build = path.resolve(import.meta.dirname, '../../scripts/build.mjs');
  try {
    execFileSync(process.execPath, [build, `--out=${out}`, `--page=${page}`]);
    const files = Object.entries({ 'app.js': 'text/javascript', 'styles.css': 'text/css' }).map(
      ([name, contentType]) => ({ name, contentType, body: fs.readFileSync(path.join(out, 'src', name)) }),
    );
    return async (context) => {
      for (const { name, ...file } of files)
        await context.route(`**/src/${name}`, (route) => route.fulfill(file));
    };
  } finally {
    fs.rmSync(out, { recursive: true });
  }
}
