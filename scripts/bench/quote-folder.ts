/** The quote learner's folder: what is learned already costs next to nothing in the next scan. */
import { randomBytes } from 'node:crypto';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { setTimeout as pause } from 'node:timers/promises';
import { scanQuoteFolder } from '../../main/quote-learning/scan';

const FILES = 5000;
const FILES_IN_A_FOLDER = 200;
const FILE_BYTES = 30_000;

function writeOldQuotes(folder: string): void {
  const content = randomBytes(FILE_BYTES);
  for (let n = 0; n < FILES; n++) {
    const year = path.join(folder, `${2000 + Math.floor(n / FILES_IN_A_FOLDER)}`);
    fs.mkdirSync(year, { recursive: true });
    content.writeUInt32LE(n);
    fs.writeFileSync(path.join(year, `견적서 ${n}.xlsx`), content);
  }
}

/** How long a scan takes, and the longest time in it during which the host could do nothing else. */
async function watched<Result>(scan: () => Promise<Result>) {
  const standstills = monitorEventLoopDelay({ resolution: 1 });
  standstills.enable();
  const start = performance.now();
  const result = await scan();
  const ms = performance.now() - start;
  // The standstill is counted when it's over: at the next turn of the timer.
  await pause(5);
  standstills.disable();
  return { result, ms, standstillMs: standstills.max / 1e6 };
}

export default async function quoteFolder() {
  const home = fs.mkdtempSync(path.join(os.tmpdir(), 'quote-bench-'));
  try {
    const folder = path.join(home, 'quotes');
    const historyFile = path.join(home, 'history.json');
    writeOldQuotes(folder);
    const first = await watched(() => scanQuoteFolder(folder, historyFile));
    const learned = first.result.pendingFiles.map((file) => [file.sha256, { ...file, status: 'learned' }]);
    fs.writeFileSync(historyFile, JSON.stringify(Object.fromEntries(learned)));
    const second = await watched(() => scanQuoteFolder(folder, historyFile));
    if (learned.length !== FILES || second.result.skippedCount !== FILES) {
      throw new Error('The scans have not seen all files');
    }
    return [
      {
        what: `second scan of ${FILES} learned quote files ÷ first scan`,
        ratio: second.ms / first.ms,
        goal: 0.1,
      },
      {
        what: 'longest standstill of the host in the first scan ÷ that scan',
        ratio: first.standstillMs / first.ms,
        goal: 0.05,
      },
    ];
  } finally {
    fs.rmSync(home, { recursive: true, force: true });
  }
}
