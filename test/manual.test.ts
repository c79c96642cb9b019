/*
 * Runs a copy of the built program beside an outdated PDF and a short HTML manual, and waits until
 * the start has printed the manual anew. A second start with `--make-pdf` on the same data folder
 * then has to print the changed text and end, while the first program's page stays open.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { readPdf } from './pdf';
import { type Program, startProgram } from './program';

const appDir = fs.mkdtempSync(path.join(os.tmpdir(), 'manual-'));
const file = (ending: string) => path.join(appDir, `누브라AI비서_사용설명서.${ending}`);
let program: Program | undefined;

afterAll(async () => {
  await program?.stop();
  fs.rmSync(appDir, { recursive: true, force: true });
});

test('the manual is printed after an update, and on request while the calendar goes on', async () => {
  const isProgram = (name: string) => !/nv_data|\.pdf/.test(name);
  fs.cpSync(process.env['PROGRAM_DIR'] ?? 'build', appDir, { recursive: true, filter: isProgram });
  fs.writeFileSync(file('pdf'), Buffer.alloc(20_000));
  // Time 0 is 1970, so the HTML written next is newer than the PDF.
  fs.utimesSync(file('pdf'), 0, 0);
  fs.writeFileSync(file('html'), '<h1>사용설명서</h1>');
  program = await startProgram({ appDir });
  const printed = () => readPdf(fs.readFileSync(file('pdf')))[0]?.text;
  await expect.poll(printed).toBe('사용설명서');

  fs.writeFileSync(file('html'), '<h1>새 사용설명서</h1>');
  const { userDataDir } = program;
  await expect(startProgram({ appDir, userDataDir, args: ['--make-pdf'] })).rejects.toThrow('ended');
  expect(printed()).toBe('새 사용설명서');
  expect(await program.page.title()).toBe('누브라 AI 비서');
});
