/** Writes what its own checkout makes of the texts into a file. */
import fs from 'node:fs';
import path from 'node:path';
import { loadScript } from '../load-script.mjs';

const readAll = await loadScript(path.join(import.meta.dirname, 'read.ts'));
fs.writeFileSync(process.argv[2], JSON.stringify(readAll()));
process.exit();
