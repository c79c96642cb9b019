/*
 * Starts `node-version.cjs` in a child process under a pretended Node.js version and checks its
 * exit code and message.
 */
import { spawnSync } from 'node:child_process';
import path from 'node:path';
import { expect, test } from 'vitest';

test.each([
  ['18.20.8', 1],
  ['20.18.3', 1],
  ['20.19.0', 0],
  ['21.7.3', 1],
  ['22.11.0', 1],
  ['22.12.0', 0],
  ['24.0.0', 0],
])('Node.js %s ends with %i', (version, code) => {
  // The version is replaced before the `require`, because the script reads it while loading.
  const script = `Object.defineProperty(process, 'versions', { value: { node: '${version}' } });
    require(${JSON.stringify(path.join(import.meta.dirname, 'node-version.cjs'))});`;
  const { status, stderr } = spawnSync(process.execPath, ['-e', script], { encoding: 'utf8' });
  expect(status).toBe(code);
  expect(stderr.includes('22.12 이상이 필요합니다')).toBe(code === 1);
});
