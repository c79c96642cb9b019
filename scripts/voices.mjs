/** Speaks the program's voice clips anew into `assets/`. It needs Debian's `espeak-ng`. */
import path from 'node:path';
import { loadScript } from './load-script.mjs';

const makeVoices = await loadScript(path.resolve(import.meta.dirname, 'voices/make.ts'));
makeVoices();
