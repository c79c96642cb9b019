/**
 * Devices for tests of what happens between them: each runs the page's core in a thread of its own, with its
 * own memory, on a line to the cloud that can be cut and slowed down.
 */
import net from 'node:net';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { Worker } from 'node:worker_threads';
import * as esbuild from 'esbuild';
import type * as Core from './device-core.ts';

const root = path.resolve(import.meta.dirname, '..');
type DeviceCore = typeof Core;

/** What a browser has and Node lacks. Windows of one device share a broadcast channel; these are devices. */
const BROWSER = `
const { workerData, parentPort } = require('node:worker_threads');
const memory = new Map(workerData.memory);
globalThis.localStorage = {
  get length() { return memory.size; },
  key: (i) => [...memory.keys()][i] ?? null,
  getItem: (key) => memory.get(key) ?? null,
  setItem: (key, text) => void memory.set(key, String(text)),
  removeItem: (key) => void memory.delete(key),
};
globalThis.BroadcastChannel = undefined;
globalThis.WebSocket = require('ws');
globalThis.requestAnimationFrame = (run) => setTimeout(run, 0);
const steps = [];
const ask = fetch;
globalThis.fetch = async (address, init) => {
  const answer = await ask(address, init);
  const step = steps.findIndex(({ part }) => decodeURIComponent(String(address)).includes(part));
  if (step >= 0) await steps.splice(step, 1)[0].run();
  return answer;
};
`;

const ANSWER = `
parentPort.on('message', async ({ id, task, args, part }) => {
  const run = () => (0, eval)('(' + task + ')')(core, ...args);
  try {
    if (part) steps.push({ part, run });
    parentPort.postMessage({ id, value: part ? undefined : task ? await run() : [...memory] });
  } catch (error) {
    parentPort.postMessage({ id, error: String(error?.stack ?? error?.message ?? error) });
  }
});
`;

let program: Promise<string> | undefined;

async function compile(): Promise<string> {
  const { outputFiles } = await esbuild.build({
    entryPoints: [path.join(root, 'test/device-core.ts')],
    bundle: true,
    write: false,
    platform: 'node',
    format: 'iife',
    globalName: 'core',
    alias: { '#settings': path.join(root, 'settings.ts') },
    banner: { js: BROWSER },
    footer: { js: ANSWER },
  });
  return outputFiles[0]!.text;
}

/** A line to the cloud. Cut, it refuses and drops everything; slow, its answers take that long. */
export async function layLine(address: string) {
  const sockets = new Set<net.Socket>();
  const line = { isCut: false, delay: 0, end: new URL(address) };
  const server = net.createServer((near) => {
    if (line.isCut) return near.destroy();
    const far = net.connect(Number(line.end.port), line.end.hostname);
    for (const [from, to] of [
      [near, far],
      [far, near],
    ] as const) {
      sockets.add(from);
      from.on('error', () => to.destroy());
      from.on('close', () => {
        sockets.delete(from);
        to.destroy();
      });
    }
    near.pipe(far);
    let sent = Promise.resolve();
    far.on('data', (data) => {
      const due = Date.now() + line.delay;
      // No part overtakes another when the line gets faster.
      sent = sent
        .then(() => pause(Math.max(0, due - Date.now())))
        .then(() => void (near.writable && near.write(data)));
    });
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return {
    url: `http://127.0.0.1:${(server.address() as net.AddressInfo).port}`,
    slowDown(delay: number) {
      line.delay = delay;
    },
    cut() {
      line.isCut = true;
      for (const socket of sockets) socket.destroy();
    },
    mend() {
      line.isCut = false;
    },
    /** Whoever is at the other end has moved. */
    leadTo(next: string) {
      line.end = new URL(next);
    },
    close() {
      this.cut();
      server.close();
    },
  };
}

export type Device = Awaited<ReturnType<typeof startDevice>>;

/** Starts the page's core with what the device remembers; nothing is connected yet. */
export async function startDevice(
  cloud: { url: string; anonKey: string },
  workspaceId: string,
  memory: [string, string][] = [],
) {
  program ??= compile();
  const line = await layLine(cloud.url);
  const worker = new Worker(await program, { eval: true, workerData: { memory }, stderr: true });
  // As the test's own output, which is shown when it fails.
  worker.stderr.on('data', (text) => console.warn(String(text).trimEnd()));
  const waiting = new Map<number, { resolve(value: never): void; reject(error: Error): void }>();
  let count = 0;
  worker.on('message', ({ id, value, error }) => {
    const { resolve, reject } = waiting.get(id)!;
    waiting.delete(id);
    if (error) reject(new Error(error));
    else resolve(value as never);
  });
  const send = <T>(task: string, args: unknown[] = [], part = '') =>
    new Promise<T>((resolve, reject) => {
      waiting.set(++count, { resolve, reject });
      worker.postMessage({ id: count, task, args, part });
    });
  const device = {
    line,
    /** Runs a function on the device. It sees the core and its arguments, and nothing of the test. */
    run: <A extends unknown[], T>(task: (core: DeviceCore, ...args: A) => T, ...args: A) =>
      send<Awaited<T>>(String(task), args),
    /** Runs it once, when the answer to a request has come whose address has this part, before the page sees it. */
    runWhenAnswered: <A extends unknown[]>(
      part: string,
      task: (core: DeviceCore, ...args: A) => unknown,
      ...args: A
    ) => send<void>(String(task), args, part),
    /** What a restart finds: the device's memory as it is at this moment. */
    memory: () => send<[string, string][]>(''),
    async stop() {
      line.close();
      await worker.terminate();
    },
  };
  await device.run(
    async ({ state, store, sync }, url, key, code) => {
      Object.assign(state.config, { supabaseUrl: url, supabaseAnonKey: key });
      state.workspaceId = code;
      await store.loadStoreLocally();
      sync.learnCloudVersions();
    },
    line.url,
    cloud.anonKey,
    workspaceId,
  );
  return device;
}
