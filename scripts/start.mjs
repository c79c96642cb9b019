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

/** The toolkit's runtime, fetched at the first start; nothing where it can't be had or doesn't run. */
function findRuntime() {
  const folder = at('node_modules/electron');
  const executable = () => {
    const name = isFile(`${folder}/path.txt`) && fs.readFileSync(`${folder}/path.txt`, 'utf8');
    return name && isFile(path.join(folder, 'dist', name)) && path.join(folder, 'dist', name);
  };
  if (newest(failure) > Date.now() - DAY) return undefined;
  if (!executable()) {
    console.log('Fetching the desktop runtime …');
    spawnSync(process.execPath, [`${folder}/install.js`], { stdio: 'ignore', timeout: 120_000 });
  }
  // A machine may have the file but lack a library that it needs.
  const runtime = executable();
  if (runtime && spawnSync(runtime, ['--no-sandbox', '--version'], { timeout: 20_000 }).status === 0)
    return runtime;
  fs.mkdirSync(path.dirname(failure), { recursive: true });
  fs.writeFileSync(failure, '');
  return undefined;
}

async function findCommand() {
  const switches = process.argv.slice(2);
  const hasScreen = process.platform !== 'linux' || process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
  const runtime = hasScreen ? findRuntime() : undefined;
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
