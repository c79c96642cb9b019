/** `npm start [-- switches]`: sets up what is missing, builds what has changed, and runs the program. */
import { spawn, spawnSync } from 'node:child_process';
import fs from 'node:fs';
import path from 'node:path';
import { installBrowser, installPackages } from './setup.mjs';

const root = path.resolve(import.meta.dirname, '..');
const at = (...parts) => path.join(root, ...parts);
const isFile = (file) => fs.existsSync(file);

function newest(file) {
  const { mtimeMs } = fs.statSync(file, { throwIfNoEntry: false }) ?? { mtimeMs: 0 };
  if (!mtimeMs || !fs.statSync(file).isDirectory()) return mtimeMs;
  return Math.max(mtimeMs, ...fs.readdirSync(file).map((name) => newest(path.join(file, name))));
}

function buildWhatChanged() {
  const sources = ['main', 'src', 'assets', 'docs', 'settings.ts', 'package.json', 'scripts/build.mjs'];
  if (Math.max(...sources.map((name) => newest(at(name)))) < newest(at('build/package.json'))) return;
  console.log('Building …');
  const { status } = spawnSync(process.execPath, [at('scripts/build.mjs')], { cwd: root, stdio: 'inherit' });
  if (status !== 0) process.exit(1);
}

const DAY = 86_400_000;
const failure = at('node_modules/.cache/desktop-runtime-failed');
const STANDIN_SWITCH = '--standin';

function installedRuntime() {
  const folder = at('node_modules/electron');
  const name = isFile(`${folder}/path.txt`) && fs.readFileSync(`${folder}/path.txt`, 'utf8');
  return name && isFile(path.join(folder, 'dist', name)) && path.join(folder, 'dist', name);
}

/** Electron's runtime, downloaded at the first start, or the reason why there is none. */
function fetchRuntime() {
  if (!installedRuntime()) {
    console.log('Downloading Electron (over 100 MB; a slow line takes a while, Ctrl+C cancels) …');
    const { stderr, error } = spawnSync(process.execPath, [at('node_modules/electron/install.js')], {
      stdio: ['ignore', 'inherit', 'pipe'],
      encoding: 'utf8',
    });
    if (!installedRuntime()) {
      const advice = [
        'Check the internet connection, the proxy and the firewall.',
        `Its installer is made for Node.js 22.12 or later; this is ${process.version}.`,
      ].join('\n');
      return { problem: `Electron could not be downloaded. ${advice}\n${(error?.message ?? stderr).trim()}` };
    }
  }
  const runtime = installedRuntime();
  // A Linux machine may have the file but lack a library that it needs.
  if (process.platform !== 'linux') return { runtime };
  const trial = spawnSync(runtime, ['--no-sandbox', '--version'], { timeout: 20_000, encoding: 'utf8' });
  if (trial.status === 0) return { runtime };
  return {
    problem: `Electron does not run on this machine.\n${(trial.error?.message ?? trial.stderr).trim()}`,
  };
}

/** Without it Windows stops, since the stand-in is no program for daily work; other systems fall back. */
function findRuntime() {
  const hasFailedToday = process.platform !== 'win32' && newest(failure) > Date.now() - DAY;
  const { runtime, problem } = hasFailedToday
    ? { problem: fs.readFileSync(failure, 'utf8') }
    : fetchRuntime();
  if (runtime) return runtime;
  console.error(problem);
  if (process.platform === 'win32') {
    console.error(
      `Run "npm start" again, or "npm start -- ${STANDIN_SWITCH}" to try the program in Chromium.`,
    );
    process.exit(1);
  }
  console.error(
    `Starting in Chromium instead. Electron is tried again in a day, or when you delete ${failure}`,
  );
  fs.mkdirSync(path.dirname(failure), { recursive: true });
  if (!hasFailedToday) fs.writeFileSync(failure, problem);
  return undefined;
}

async function findCommand() {
  const switches = process.argv.slice(2).filter((name) => name !== STANDIN_SWITCH);
  const hasScreen = process.platform !== 'linux' || process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
  const runtime = hasScreen && !process.argv.includes(STANDIN_SWITCH) ? findRuntime() : undefined;
  if (process.platform === 'linux' || !runtime) installBrowser();
  if (runtime) {
    // The program runs without the sandbox, which on Linux must be known before its first line.
    return [runtime, at('build'), ...(process.platform === 'linux' ? ['--no-sandbox'] : []), ...switches];
  }
  const { default: bundleStandin, STANDIN } = await import('../desktop-standin/bundle.mjs');
  await bundleStandin();
  if (!hasScreen && !switches.includes('--headless')) switches.push('--headless');
  return [process.execPath, STANDIN, at('build'), ...switches];
}

/** With this code the program asks to be started again, after an update of its own files. */
const START_AGAIN = 75;

function run([command, ...args]) {
  const program = spawn(command, args, { stdio: 'inherit' });
  const pass = (signal) => program.kill(signal);
  const signals = ['SIGINT', 'SIGTERM', 'SIGHUP'];
  for (const signal of signals) process.on(signal, pass);
  program.on('exit', (code) => {
    for (const signal of signals) process.off(signal, pass);
    if (code === START_AGAIN) run([command, ...args]);
    else process.exitCode = code ?? 1;
  });
}

installPackages();
buildWhatChanged();
run(await findCommand());
