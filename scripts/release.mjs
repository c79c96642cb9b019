/**
 * Makes a release: `ota-meta.json` and `ota-bundle.json` for the folder that `updateBaseUrl` names. That web
 * host must answer with `Access-Control-Allow-Origin: *`. The version is the one in `package.json`.
 *
 *   npm run release -- --new-key --key=private.pem            once: makes the key that signs all releases
 *   npm run release -- --key=private.pem --out=FOLDER --notes="…" [--settings=settings.ts]
 */
import { execFileSync } from 'node:child_process';
import crypto from 'node:crypto';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { parseArgs } from 'node:util';
import { runnerImport } from 'vite';

const root = path.resolve(import.meta.dirname, '..');
/**
 * parseArgs throws on a switch that isn't listed here, so a mistyped one stops the run before
 * anything is built or written.
 */
const { values } = parseArgs({
  options: {
    'new-key': { type: 'boolean' },
    key: { type: 'string' },
    out: { type: 'string' },
    notes: { type: 'string', default: '' },
    settings: { type: 'string', default: path.join(root, 'settings.ts') },
  },
});

/**
 * Ends the process at once, so the code behind a call needs no return or else.
 */
function fail(message) {
  console.error(message);
  process.exit(1);
}

/**
 * The settings and the release module are TypeScript, so both go through Vite's runner;
 * `configFile: false` keeps the project's own Vite configuration out of it.
 */
const load = async (file) =>
  (await runnerImport(file, { root, configFile: false, logLevel: 'error' })).module;
/**
 * Either argument may be a private key: createPublicKey derives the public half from it. Comparing
 * key objects instead of PEM text keeps a differing line break from counting as another key.
 */
const samePublicKey = (a, b) => crypto.createPublicKey(a).equals(crypto.createPublicKey(b));

function makeKey(file) {
  if (file.startsWith(root + path.sep)) fail('The private key must lie outside the project.');
  const { publicKey, privateKey } = crypto.generateKeyPairSync('ed25519', {
    publicKeyEncoding: { type: 'spki', format: 'pem' },
    privateKeyEncoding: { type: 'pkcs8', format: 'pem' },
  });
  // With `wx` the write throws if the file exists, so a key already in use is never overwritten.
  // Mode 0o600 lets only the owner read it.
  fs.writeFileSync(file, privateKey, { flag: 'wx', mode: 0o600 });
  console.log(
    `${file} signs your releases: keep it safe and secret.\nPut the public key into the settings:\n`,
  );
  // JSON.stringify turns the line breaks of the PEM text into \n, so the printed line can be
  // pasted into the settings as one string.
  console.log(`  updatePublicKey: ${JSON.stringify(publicKey)},`);
}

async function makeRelease(keyFile, out) {
  const privateKey = fs.readFileSync(keyFile, 'utf8');
  const settingsFile = path.resolve(values.settings);
  const { settings } = await load(settingsFile);
  // A program built with another key would install this release and then refuse every later one.
  if (!settings.updatePublicKey || !samePublicKey(settings.updatePublicKey, privateKey)) {
    fail('`updatePublicKey` in the settings does not belong to this private key.');
  }
  // Loaded from the program's own update code, so the list of files and the way of signing are the
  // ones defined there.
  const { RELEASE_FILES, readFiles, signRelease } = await load(path.join(root, 'main/update/release.ts'));
  const { version } = JSON.parse(fs.readFileSync(path.join(root, 'package.json'), 'utf8'));
  // The build goes into a fresh temporary folder, so no file of an earlier build can get into the
  // release.
  const built = fs.mkdtempSync(path.join(os.tmpdir(), 'release-'));
  try {
    const build = [path.join(root, 'scripts/build.mjs'), `--out=${built}`, `--settings=${settingsFile}`];
    // Throws when the build fails: `out` is then left untouched, and the temporary folder is still
    // removed.
    execFileSync(process.execPath, build, { stdio: 'inherit' });
    const files_json = readFiles(built, RELEASE_FILES);
    // The signature is made from this version and the same `files_json` that is written below;
    // changing either afterwards would make it invalid.
    const release = {
      version,
      release_notes: values.notes,
      is_mandatory: false,
      published_at: new Date().toISOString(),
      signature: signRelease(version, files_json, privateKey),
    };
    fs.mkdirSync(out, { recursive: true });
    fs.writeFileSync(path.join(out, 'ota-bundle.json'), JSON.stringify({ files_json }));
    fs.writeFileSync(path.join(out, 'ota-meta.json'), `${JSON.stringify(release, null, 2)}\n`);
    console.log(`${version}: ${Object.keys(files_json).join(', ')}`);
  } finally {
    fs.rmSync(built, { recursive: true });
  }
}

if (!values.key) fail('--key=FILE names the private key.');
// `--new-key` wins over `--out`: with both given, a key is made and no release.
if (values['new-key']) makeKey(path.resolve(values.key));
else if (!values.out) fail('--out=FOLDER names the folder for the two files.');
else await makeRelease(path.resolve(values.key), path.resolve(values.out));
