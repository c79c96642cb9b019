/** Makes the database of which each cloud in the tests gets a copy, unless it is there. */
import path from 'node:path';
import { loadScript } from './load-script.mjs';

const makeCopy = await loadScript(path.resolve(import.meta.dirname, '../cloud/server/database.ts'));
await makeCopy();
process.exit();
