/** Installs what a fresh machine lacks; quick when nothing is missing. Uses nothing but Node.js itself. */
import { spawnSync } from 'node:child_process';
import fs from 'node:fs';
import path from 'node:path';

const root = path.resolve(import.meta.dirname, '..');
const readJson = (file) => JSON.parse(fs.readFileSync(path.join(root, file), 'utf8'));

/** Runs quietly; what a failed command has said is shown. */
function run(command, args) {
  // A command that can't be started, or is killed, has a null status and so counts as not done;
  // `error` then holds the reason. On Windows npm is a .cmd script, which needs the shell.
  const { status, stdout, stderr, error } = spawnSync(command, args, {
    cwd: root,
    encoding: 'utf8',
    stdio: ['ignore', 'pipe', 'pipe'],
    maxBuffer: 2 ** 28,
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    shell: process.platform === 'win32',
  });
  return { isDone: status === 0, said: `${stdout ?? ''}${stderr ?? ''}${error ?? ''}` };
}

/**
 * Compares the lock file with the record npm keeps of what it has installed. If the lock asks for
 * 1.2.0 of a package and 1.1.0 is there, or none, the answer is true. The entry with an empty path
 * is the project itself, and optional packages may rightly be absent on this system, so neither
 * counts.
 */
function lacksPackages() {
  const installed = path.join(root, 'node_modules/.package-lock.json');
  if (!fs.existsSync(installed)) return true;
  const there = readJson('node_modules/.package-lock.json').packages;
  return Object.entries(readJson('package-lock.json').packages).some(
    ([place, { version, optional }]) => place && !optional && there[place]?.version !== version,
  );
}

/**
 * Error codes of Node.js for a failed name lookup, an unreachable host and a refused or timed-out
 * connection, searched for in npm's output.
 */
const NO_NETWORK = /\b(?:EAI_AGAIN|ENOTFOUND|ENETUNREACH|EHOSTUNREACH|ECONNREFUSED|ETIMEDOUT)\b/;

export function installPackages() {
  if (!lacksPackages()) return;
  console.log('Installing packages: this needs the internet, and takes a minute or two …');
  // Without a network npm would go on trying for minutes.
  const quiet = [
    '--no-audit',
    '--no-fund',
    '--loglevel=error',
    '--fetch-retry-mintimeout=1000',
    '--fetch-retry-maxtimeout=5000',
  ];
  // `npm ci` installs exactly what the lock file says, and fails if that doesn't match
  // package.json.
  const locked = run('npm', ['ci', ...quiet]);
  if (locked.isDone) return;
  // Without a connection the second attempt below would fail as well, so it ends here with advice
  // instead of a stack trace.
  if (NO_NETWORK.test(locked.said)) {
    console.error(
      `인터넷에 연결되지 않아 필요한 것을 받지 못했습니다. 연결한 뒤 다시 실행하세요.\nThere is no connection to the internet. Connect, and run it again.\n${locked.said}`,
    );
    process.exit(1);
  }
  // Unlike `ci`, this may rewrite the lock file to get a working set. If it fails too, the error
  // shows what both attempts said.
  const { isDone, said } = run('npm', ['install', ...quiet]);
  if (!isDone) throw new Error(`The packages could not be installed.\n${locked.said}\n${said}`);
}

const FONTS = ['fonts-noto-cjk', 'fonts-noto-color-emoji'];

const browsers = readJson('desktop-standin/chromium.json');
/**
 * One hit is enough, since the names are alternatives for the same browser. An absolute path is
 * checked as it stands, any other name in each folder of PATH.
 */
function isInstalled(names) {
  const folders = (process.env.PATH ?? '').split(path.delimiter);
  return names.some((name) =>
    path.isAbsolute(name)
      ? fs.existsSync(name)
      : folders.some((folder) => fs.existsSync(path.join(folder, name))),
  );
}

function installWithApt(names) {
  console.log(`Installing ${names.join(', ')} …`);
  // The result is ignored: with older package lists the installation may still succeed, and its
  // own result decides.
  run('apt-get', ['update']);
  return run('apt-get', ['install', '-y', '--no-install-recommends', ...names]);
}

/**
 * Installs by itself only on Debian and its relatives, and only as root; elsewhere it prints what
 * to install and returns, so a caller can't take its return as proof of a browser.
 */
export function installBrowser() {
  const isDebian = fs.existsSync('/etc/debian_version');
  const missing = isInstalled(browsers.complete) ? [] : ['chromium'];
  // dpkg keeps a .list file for an installed package, so looking for it saves starting a command
  // for each font.
  if (isDebian) missing.push(...FONTS.filter((name) => !fs.existsSync(`/var/lib/dpkg/info/${name}.list`)));
  if (!missing.length) return;

  if (!isDebian) {
    console.log('Please install Chromium or Google Chrome, and a Korean font if the system has none.');
    return;
  }
  if (process.getuid() !== 0) {
    console.log(`Please install what is missing: sudo apt-get install ${missing.join(' ')}`);
    return;
  }
  const { isDone, said } = installWithApt(missing);
  if (!isDone) throw new Error(`${missing.join(', ')} could not be installed.\n${said}`);
}

/** The tests run in the complete browser too, only slower. */
export function installHeadlessBrowser() {
  // The Debian check comes first because Windows has no `process.getuid`.
  const canInstall = fs.existsSync('/etc/debian_version') && process.getuid() === 0;
  if (!canInstall || isInstalled(browsers.headless)) return;
  // A failure is only reported here, not thrown as in installBrowser, because the tests can do
  // without it.
  if (!installWithApt(browsers.headless).isDone) console.log('There is none: the tests will take longer.');
}
