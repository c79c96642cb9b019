/**
 * Makes the manual's pictures, which the README shows too, and the printable book again.
 * `npm run manual -- ledger giro` takes only these pictures.
 */
import path from 'node:path';
import { buildProgram, loadScript } from './load-script.mjs';

buildProgram();
const makeManual = await loadScript(path.join(import.meta.dirname, 'manual/make.ts'));
await makeManual(process.argv.slice(2));
