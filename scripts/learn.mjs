/** Learns anew how people write, after `scripts/learn/sentences.tsv` or what is looked at has changed. */
import path from 'node:path';
import { loadScript } from './load-script.mjs';

const inRoot = (file) => path.resolve(import.meta.dirname, '..', file);
const [from = 'scripts/learn/sentences.tsv', to = 'src/korean/usage/weights.json'] = process.argv.slice(2);
const learn = await loadScript(inRoot('scripts/learn/learn.ts'));
learn(inRoot(from), inRoot(to));
