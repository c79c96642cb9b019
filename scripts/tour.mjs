/**
 * Opens every screen as a window, as a small window and as a phone, in a light and a dark theme, takes its
 * picture, and fails on an error of the page, a serious barrier or an amount that isn't wholly in sight.
 * `npm run tour -- month ledger` opens only these.
 */
import path from 'node:path';
import { buildProgram, loadScript } from './load-script.mjs';

buildProgram();
const takeTour = await loadScript(path.join(import.meta.dirname, 'tour/tour.ts'));
process.exit((await takeTour(process.argv.slice(2))) ? 1 : 0);
