/*
 * Packages the program for Windows with the real script, then looks into the folder and starts the
 * program from it. A local HTTP server plays the site with Electron's releases; it has nothing to
 * offer until `publishRuntime` fills `files`, which lets the first test see the failure before the
 * success. The second test uses the folder that the first one left in `out`, so the order matters
 * and it cannot run alone.
 */
import { execFile } from 'node:child_process';
import crypto from 'node:crypto';
import fs from 'node:fs';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import os from 'node:os';
import path from 'node:path';
import { promisify } from 'node:util';
import { NtExecutable, NtExecutableResource, Resource } from 'resedit';
import { afterAll, beforeAll, expect, test } from 'vitest';
import bundleStandin, { STANDIN } from '../desktop-standin/bundle.mjs';
import { buildZipStoreBlob } from '../src/boq/workbook/zip';
import { pageIsReady } from './loading';
import { run, says } from './page';
import { startProgram } from './program';

const root = path.resolve(import.meta.dirname, '..');
const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'package-'));
/**
 * Korean letters and a space in the path show that packaging and starting cope with both.
 */
const out = path.join(folder, '새 사무실');
const installed = (...names: string[]) => path.join(out, 'resources/app', ...names);

/** The site with Electron's releases: a runtime with all that matters for the layout, or nothing. */
const files = new Map<string, Buffer>();
/**
 * Looks at the last part of the path, so the folder of the version in a download address does not
 * matter. A name that is not in `files` gets a 404.
 */
const releases = http.createServer((request, response) => {
  const file = files.get(path.basename(request.url!));
  if (file) response.end(file);
  else response.writeHead(404).end();
});

async function publishRuntime(): Promise<void> {
  const { version } = JSON.parse(
    fs.readFileSync(path.join(root, 'node_modules/electron/package.json'), 'utf8'),
  );
  // The executable is empty but well-formed, 64-bit and no DLL, because resources are written into
  // it and read back later. `default_app.asar` is there to be gone after packaging.
  const zip = buildZipStoreBlob([
    { name: 'electron.exe', content: new Uint8Array(NtExecutable.createEmpty(false, false).generate()) },
    { name: 'version', content: version },
    { name: 'resources/default_app.asar', content: 'welcome' },
  ]);
  const name = `electron-v${version}-win32-x64.zip`;
  const content = Buffer.from(await zip.arrayBuffer());
  files.set(name, content);
  const sum = crypto.createHash('sha256').update(content).digest('hex');
  files.set('SHASUMS256.txt', Buffer.from(`${sum} *${name}\n`));
}

/**
 * The port is read at the call, since it is known only once the server listens. The cache of its
 * own keeps a runtime downloaded earlier on this machine from hiding the failure, and the remote
 * checksums make Electron's download compare with SHASUMS256.txt from here.
 */
const packageProgram = () =>
  promisify(execFile)(process.execPath, [path.join(root, 'scripts/package.mjs'), `--out=${out}`], {
    env: {
      ...process.env,
      ELECTRON_MIRROR: `http://127.0.0.1:${(releases.address() as AddressInfo).port}/`,
      electron_config_cache: path.join(folder, 'cache'),
      electron_use_remote_checksums: '1',
    },
  });

beforeAll(async () => {
  await new Promise<void>((resolve) => releases.listen(0, '127.0.0.1', resolve));
});
afterAll(() => {
  releases.close();
  fs.rmSync(folder, { recursive: true, force: true });
});

test('the folder for Windows has the runtime under the name of the program', async () => {
  await expect(packageProgram()).rejects.toMatchObject({
    code: 1,
    stderr: expect.stringContaining(
      'Electron for Windows could not be fetched, so there is no 누브라AI비서.exe',
    ),
  });
  await publishRuntime();
  await packageProgram();
  expect(fs.readdirSync(out).sort()).toEqual(['resources', 'version', '누브라AI비서.exe']);
  expect(fs.readdirSync(path.join(out, 'resources'))).toEqual(['app']);
  const { entries } = NtExecutableResource.from(
    NtExecutable.from(fs.readFileSync(path.join(out, '누브라AI비서.exe'))),
  );
  // The published executable had no icon and no version details, so what is found here was put in
  // by packaging.
  expect(Resource.IconGroupEntry.fromEntries(entries)).toHaveLength(1);
  const [info] = Resource.VersionInfo.fromEntries(entries);
  expect(info!.getStringValues(info!.getAllLanguagesForStringValues()[0]!)).toMatchObject({
    ProductName: '누브라 AI 비서',
  });
});

test('the program in it needs nothing else, and goes on when an update asks for a library that it lacks', async () => {
  // As a user starts it, without a folder of its own for the device.
  await bundleStandin();
  await promisify(execFile)(process.execPath, [STANDIN, installed(), '--make-pdf'], {
    env: { ...process.env, DISPLAY: '', XDG_CONFIG_HOME: path.join(folder, 'user') },
  });
  expect(fs.statSync(installed('누브라AI비서_사용설명서.pdf')).size).toBeGreaterThan(100_000);
  expect(fs.existsSync(installed('nv_data/backups'))).toBe(true);

  const { page, stop } = await startProgram({ appDir: installed() });
  try {
    await run(page, 'openUserManualModal');
    // `naturalWidth` is 0 until the picture has loaded and undefined without one, so the wait ends
    // at a picture that really shows.
    await page.waitForFunction(
      () => document.querySelector<HTMLImageElement>('#user-manual-modal img')?.naturalWidth,
    );
    expect(await run(page, 'ensureHtml2PdfLib')).toBe(true);

    for (const name of fs.readdirSync(installed('assets'))) {
      if (/^(html2pdf|tesseract|onnxruntime)-/.test(name)) fs.rmSync(installed('assets', name));
    }
    // The library loaded above lives on in the page; without the reload the next call could still
    // succeed.
    await page.reload();
    await pageIsReady(page);
    expect(await run(page, 'ensureHtml2PdfLib')).toBe(false);
    await run(page, 'openOcrReceiptModal');
    const picture = `data:image/webp;base64,${fs.readFileSync(path.join(root, 'assets/manual-main.webp'), 'base64')}`;
    await run(page, 'runOcrOnImageDataUrl', picture);
    await says(page, '오프라인 보조 OCR 엔진 로드에 실패했습니다.');
  } finally {
    await stop();
  }
});
