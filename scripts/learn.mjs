/** Learns anew how people write, after `scripts/learn/sentences.tsv` or what is looked at has changed. */
import fs from 'node:fs';
import path from 'node:path';
import { isMainThread, parentPort, Worker, workerData } from 'node:worker_threads';
import { loadScript } from './load-script.mjs';

const inRoot = (file) => path.resolve(import.meta.dirname, '..', file);
const [from = 'scripts/learn/sentences.tsv', to = 'src/korean/usage/weights.json'] = process.argv.slice(2);
const { learn, questions } = await loadScript(inRoot('scripts/learn/learn.ts'));

/**
 * Runs this same file in a thread of its own for one question, and resolves with the single
 * message it posts.
 */
const learnBeside = (question) =>
  new Promise((resolve, reject) => {
    // The paths are handed on so that the thread's `process.argv` yields the same `from`.
    const worker = new Worker(new URL(import.meta.url), { argv: [from, to], workerData: question });
    worker.once('message', resolve).once('error', reject);
  });
if (isMainThread) {
  // `Promise.all` keeps the order of the questions, so `weights[at]` belongs to `questions[at]`.
  // If one thread fails, nothing is written.
  const weights = await Promise.all(questions.map(learnBeside));
  const learned = Object.fromEntries(questions.map((question, at) => [question, weights[at]]));
  fs.writeFileSync(inRoot(to), `${JSON.stringify(learned)}\n`);
  for (const question of questions)
    console.log(`${question}: ${Object.keys(learned[question]).length} features`);
} else parentPort.postMessage(learn(workerData, inRoot(from)));
