/** Import this before any part of the host: what it saves then lies in a folder of the test's own. */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll } from 'vitest';

const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'nv-device-'));
process.argv.push(`--user-data-dir=${folder}`);
afterAll(() => fs.rmSync(folder, { recursive: true, force: true }));
