/** Writes what its own checkout makes of one part of the texts into a file. */
import fs from 'node:fs';
import path from 'node:path';
import { loadScript } from '../load-script.mjs';

const readAll = await loadScript(path.join(import.meta.dirname, 'read.ts'));
const [file, part, parts] = process.argv.slice(2);
fs.writeFileSync(file, JSON.stringify(readAll(Number(part), Number(parts))));
process.exit();
