/**
 * `npm run package [-- --out=FOLDER] [--settings=settings.ts]`: the program as a folder for Windows PCs, which
 * needs no installation. It is Electron's runtime with the built program in `resources/app`.
 */
import { spawnSync } from 'node:child_process';
import fs from 'node:fs';
import path from 'node:path';
import { parseArgs } from 'node:util';
import { installPackages } from './setup.mjs';

const root = path.resolve(import.meta.dirname, '..');
const { values } = parseArgs({
  options: {
    out: { type: 'string', default: path.join(root, 'dist/누브라AI비서') },
    settings: { type: 'string', default: path.join(root, 'settings.ts') },
  },
});
const out = path.resolve(values.out);
const program = path.join(out, 'resources/app');

function build() {
  const script = path.join(root, 'scripts/build.mjs');
  const args = [script, `--out=${program}`, `--settings=${path.resolve(values.settings)}`];
  const { status } = spawnSync(process.execPath, args, { cwd: root, stdio: 'inherit' });
  if (status !== 0) process.exit(1);
}

/**
 * Electron's own installer unpacks the runtime beside itself, where the one for this machine may lie already.
 * So a copy of it does that, for Windows. Gives what it said when there is no runtime.
 */
function fetchRuntime(folder) {
  for (const file of ['install.js', 'package.json', 'checksums.json']) {
    fs.copyFileSync(path.join(root, 'node_modules/electron', file), path.join(folder, file));
  }
  console.log('Fetching Electron for Windows (over 100 MB, unless an earlier download is still there) …');
  const { stderr, error } = spawnSync(process.execPath, [path.join(folder, 'install.js')], {
    env: { ...process.env, ELECTRON_INSTALL_PLATFORM: 'win32', ELECTRON_INSTALL_ARCH: 'x64' },
    stdio: ['ignore', 'inherit', 'pipe'],
    encoding: 'utf8',
  });
  return fs.existsSync(path.join(folder, 'dist/electron.exe'))
    ? undefined
    : (error?.message ?? stderr).trim();
}

/** Gives the runtime this program's name and icon, which Windows shows in the Explorer and the Task Manager. */
async function nameProgram(runtime) {
  const { Data, NtExecutable, NtExecutableResource, Resource } = await import('resedit');
  const { productName, version, description } = JSON.parse(
    fs.readFileSync(path.join(root, 'package.json'), 'utf8'),
  );
  const executable = NtExecutable.from(fs.readFileSync(runtime), { ignoreCert: true });
  const resources = NtExecutableResource.from(executable);

  const [group] = Resource.IconGroupEntry.fromEntries(resources.entries);
  const { icons } = Data.IconFile.from(fs.readFileSync(path.join(root, 'main/window/icon.ico')));
  Resource.IconGroupEntry.replaceIconsForResource(
    resources.entries,
    group?.id ?? 1,
    group?.lang ?? 1033,
    icons.map(({ data }) => data),
  );
  const [info = Resource.VersionInfo.createEmpty()] = Resource.VersionInfo.fromEntries(resources.entries);
  const [language = { lang: 1033, codepage: 1200 }] = info.getAllLanguagesForStringValues();
  info.setStringValues(language, {
    FileDescription: productName,
    ProductName: productName,
    InternalName: productName,
    OriginalFilename: PROGRAM_NAME,
    Comments: description,
  });
  info.setFileVersion(version, language.lang);
  info.setProductVersion(version, language.lang);
  info.outputToResourceEntries(resources.entries);
  resources.outputResource(executable);
  return Buffer.from(executable.generate());
}

const PROGRAM_NAME = '누브라AI비서.exe';

installPackages();
build();
const cache = path.join(root, 'node_modules/.cache');
fs.mkdirSync(cache, { recursive: true });
const folder = fs.mkdtempSync(path.join(cache, 'electron-windows-'));
try {
  const problem = fetchRuntime(folder);
  if (problem === undefined) {
    const runtime = path.join(folder, 'dist');
    const named = await nameProgram(path.join(runtime, 'electron.exe'));
    fs.rmSync(path.join(runtime, 'electron.exe'));
    // What Electron shows when it is started without a program.
    fs.rmSync(path.join(runtime, 'resources/default_app.asar'), { force: true });
    fs.cpSync(runtime, out, { recursive: true });
    fs.writeFileSync(path.join(out, PROGRAM_NAME), named);
    console.log(`Copy this folder to a PC or a network drive and start ${PROGRAM_NAME} in it:\n${out}`);
  } else {
    console.error(problem);
    console.error(
      [
        '',
        `Electron for Windows could not be fetched, so there is no ${PROGRAM_NAME} yet.`,
        `The program itself is ready in ${program}`,
        'Run this again with a connection to the internet.',
      ].join('\n'),
    );
    process.exitCode = 1;
  }
} finally {
  fs.rmSync(folder, { recursive: true, force: true });
}
