/*
 * Tests how an installed program takes a new release, from the update host or from a cloud, by
 * running real builds against local servers. `beforeAll` makes a key, builds the program with
 * settings that name this host and key, and signs a release. Most tests then copy the build under
 * an older version number, publish something newer and watch the toasts, the page title and the
 * files on disk. `asked`, `isCutOff`, `download` and `program` are shared by the tests, and
 * `afterEach` resets them, so the tests can't run side by side.
 */
import { execFileSync } from 'node:child_process';
import fs from 'node:fs';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import os from 'node:os';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { connect } from '../cloud/server/devices.ts';
import { startCloud } from '../cloud/server/index.ts';
import type { FileMap, OtaRelease } from '../main/channels';
import { servePage } from '../main/phone-server';
import { signRelease } from '../main/update/release';
import { openPhone, type Program, startProgram } from './program';
import { says, toastsOn } from './toasts';

const root = path.resolve(import.meta.dirname, '..');
const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'update-'));
const at = (...names: string[]) => path.join(folder, ...names);
const run = (script: string, ...args: string[]) =>
  execFileSync(process.execPath, [path.join(root, 'scripts', script), ...args], { encoding: 'utf8' });

/** The update host: what lies in its folder, or half of it. */
const asked: string[] = [];
let isCutOff = false;
/**
 * While this is pending, the host keeps back the bundle but still answers for other files.
 * Undefined means that nothing is held.
 */
let download: Promise<void> | undefined;
const updateHost = http.createServer(async (request, response) => {
  const name = path.basename(new URL(request.url!, 'http://localhost').pathname);
  // Noted before the file is looked up, so requests that end in a 404 count as well.
  asked.push(name);
  if (name === 'ota-bundle.json') await download;
  response.setHeader('Access-Control-Allow-Origin', '*');
  if (!fs.existsSync(at('host', name))) return response.writeHead(404).end();
  const text = fs.readFileSync(at('host', name));
  if (!isCutOff || name !== 'ota-bundle.json') return response.end(text);
  // The full length is announced, but half of the bytes are sent before the socket is destroyed:
  // of 1,000 bytes, 500 are written. The client sees a broken transfer rather than a short file.
  response.setHeader('Content-Length', text.length);
  return response.write(text.subarray(0, text.length / 2), () => response.destroy());
});

/** Keeps the program in the middle of its update until the test has had its look. Gives the way on. */
function holdDownload(): () => void {
  // The promise runs its function at once, so `letGo` is already the real `resolve` when it is
  // returned.
  let letGo = () => {};
  download = new Promise((resolve) => (letGo = resolve));
  return letGo;
}

async function listen(server: http.Server): Promise<string> {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

const read = (file: string) => JSON.parse(fs.readFileSync(file, 'utf8'));
/** In one step, as an update does: a running program may be reading the file. */
function change(file: string, edit: (text: string) => string) {
  fs.writeFileSync(`${file}.new`, edit(fs.readFileSync(file, 'utf8')));
  fs.renameSync(`${file}.new`, file);
}
const version: string = read(path.join(root, 'package.json')).version;

let updateBaseUrl = '';
beforeAll(async () => {
  // The host has to listen first, because its port goes into the settings that are built into the
  // program.
  updateBaseUrl = await listen(updateHost);
  // The quotes are captured with the key, so it goes into the generated settings as a ready string
  // literal.
  const [, publicKey] = /updatePublicKey: (".*")/.exec(
    run('release.mjs', '--new-key', `--key=${at('key.pem')}`),
  )!;
  fs.writeFileSync(
    at('settings.ts'),
    `import { settings as own } from ${JSON.stringify(path.join(root, 'settings.ts'))};
    export const settings = { ...own, updateBaseUrl: '${updateBaseUrl}', updatePublicKey: ${publicKey} };`,
  );
  const settings = `--settings=${at('settings.ts')}`;
  run('build.mjs', `--out=${at('built')}`, settings);
  // Signed with the key whose public half stands in the settings above; another key would make the
  // program refuse the release.
  run(
    'release.mjs',
    `--key=${at('key.pem')}`,
    `--out=${at('release')}`,
    settings,
    '--notes=견적서가 빨라졌습니다',
  );
});
let program: Program | undefined;
afterEach(async () => {
  await program?.stop();
  program = undefined;
  asked.length = 0;
  isCutOff = false;
  download = undefined;
  // Without this folder the host answers 404, so each test begins with nothing published.
  fs.rmSync(at('host'), { recursive: true, force: true });
});
afterAll(() => {
  updateHost.close();
  fs.rmSync(folder, { recursive: true, force: true });
});

/** An older program on another PC, recognisable by the title of its page. */
function installOldProgram(name: string): string {
  const appDir = at(name);
  fs.cpSync(at('built'), appDir, { recursive: true });
  change(path.join(appDir, 'package.json'), (text) => text.replace(version, '0.9.0'));
  change(path.join(appDir, 'src/index.html'), (text) =>
    text.replace(/<title>.*<\/title>/, '<title>old</title>'),
  );
  // Printing the manual would keep a test waiting while the program's toasts come and go.
  const manual = path.join(appDir, '누브라AI비서_사용설명서.pdf');
  fs.writeFileSync(manual, Buffer.alloc(20_000));
  fs.utimesSync(manual, new Date(), new Date(Date.now() + 86_400_000));
  return appDir;
}
const publishRelease = () => fs.cpSync(at('release'), at('host'), { recursive: true });
const celebration = `✨ 최신 버전(v${version})으로 자동 업데이트가 완료되었습니다! (견적서가 빨라졌습니다)`;

async function pressUpdateButton(page: Page) {
  await page.click('#btn-titlebar-menu');
  await page.click('#btn-check-update');
}

test('a running program takes a new release by itself and shows the new page', async () => {
  const appDir = installOldProgram('page-only');
  publishRelease();
  // Held before the program starts, or the update could be over before the notes are looked at.
  const letGo = holdDownload();
  program = await startProgram({ appDir });
  const { page } = program;
  await page.waitForSelector('#ota-update-notes:text("견적서가 빨라졌습니다")');
  letGo();
  await says(page, celebration);
  expect(await page.title()).toBe('누브라 AI 비서');

  await pressUpdateButton(page);
  await says(page, `✅ 이미 최신 버전(v${version})을 사용 중입니다!`);
  expect(asked.filter((name) => name === 'ota-bundle.json')).toHaveLength(1);

  // Another PC has updated the shared folder: nothing is left to download.
  change(path.join(appDir, 'package.json'), (text) => text.replace(version, '99.0.0'));
  // The regular check may find it first, and then the page is reloading already.
  await page.evaluate('checkAndAutoApplyOtaUpdate(true)').catch(() => {});
  await says(page, '✨ 최신 버전(v99.0.0)');
  expect(asked.filter((name) => name === 'ota-bundle.json')).toHaveLength(1);

  // The network drive with the program is away for a moment: that is no change.
  fs.renameSync(appDir, at('away'));
  // The moved `package.json` can't be read at its old place now, yet the page must go on naming
  // 99.0.0, the version it last knew.
  await pressUpdateButton(page);
  await says(page, '✅ 이미 최신 버전(v99.0.0)을 사용 중입니다!');
});

test('an update waits until the form that somebody fills in is closed', async () => {
  program = await startProgram({ appDir: installOldProgram('in-use') });
  const { page } = program;
  await page.keyboard.press('Alt+n');
  await page.fill('#evt-title', '하늘카페 간판');
  publishRelease();
  await page.evaluate('checkAndAutoApplyOtaUpdate(true)');
  await says(page, '[새 일정 등록] 창을 닫으면 자동으로 업데이트합니다');
  expect(asked).not.toContain('ota-bundle.json');
  expect(await page.inputValue('#evt-title')).toBe('하늘카페 간판');
  // A quote in a window that is closed for the moment would go with the page, too.
  await page.evaluate(`closeModal('event-modal'); openQuoteStatementManagerModal()`);
  await page.fill('#qsm-client', '하늘카페');
  await page.evaluate(`closeModal('quote-statement-manager-modal')`);
  await page.evaluate('checkAndAutoApplyOtaUpdate(true)');
  await says(page, '[견적서·명세서]을(를) 마치거나 지우면 자동으로 업데이트합니다');
  // Nothing marks an update that doesn't come, so an automatic try gets 1.5 seconds to show
  // itself.
  await page.waitForTimeout(1500);
  expect(asked).not.toContain('ota-bundle.json');
  // No check is asked for after this: the waiting update has to start by itself.
  await page.evaluate('resetQsmStudio()');
  await says(page, celebration);
});

test('a release with another host starts the whole program anew', async () => {
  const appDir = installOldProgram('with-host');
  // The extra line makes this file differ from the one in the release, so reloading the page isn't
  // enough.
  change(path.join(appDir, 'main.js'), (text) => `${text}\n// old`);
  publishRelease();
  // Both starts share this folder, so what the first run stored on the device is there for the
  // second.
  const userDataDir = at('device');
  fs.mkdirSync(userDataDir);
  const letGo = holdDownload();
  program = await startProgram({ appDir, userDataDir });
  letGo();
  expect(await program.exitCode()).toBe(75);
  await program.stop();
  program = await startProgram({ appDir, userDataDir });
  await says(program.page, celebration);
  expect(fs.readFileSync(path.join(appDir, 'main.js'))).toEqual(fs.readFileSync(at('built/main.js')));
});

test.each([
  ['away', '✅ 현재 최신 버전을 사용 중입니다!'],
  ['not set', '이 프로그램에는 업데이트 서버가 설정되어 있지 않습니다.'],
])(
  'with the update host %s, the release in the cloud is taken as soon as it is there',
  async (host, without) => {
    const cloud = await startCloud();
    try {
      const appDir = installOldProgram(`in-the-cloud-${host}`);
      // With its address cut out of the script, the host isn't asked at all. In the `away` case it
      // is asked and answers 404, since nothing is published there.
      if (host === 'not set')
        change(path.join(appDir, 'src/app.js'), (text) => text.replaceAll(updateBaseUrl, ''));
      const connection = { supabaseUrl: cloud.url, supabaseAnonKey: cloud.anonKey };
      fs.mkdirSync(path.join(appDir, 'nv_data'));
      fs.writeFileSync(path.join(appDir, 'nv_data/zodaz_config.json'), JSON.stringify(connection));
      program = await startProgram({ appDir });
      await pressUpdateButton(program.page);
      await says(program.page, without);
      expect(asked.includes('ota-meta.json')).toBe(host === 'away');

      const release = { ...read(at('release/ota-meta.json')), ...read(at('release/ota-bundle.json')) };
      const maker = connect({ url: cloud.url, anonKey: cloud.serviceKey });
      const { error } = await maker.from('tq_app_releases').insert({ id: 'zodaz_latest', ...release });
      expect(error).toBeNull();
      // No button is pressed again: the program must find the new row by itself.
      await says(program.page, celebration);
      expect(await program.page.title()).toBe('누브라 AI 비서');
    } finally {
      // The program is stopped before the cloud it is connected to. `afterEach` calls `stop` once
      // more, so a second call has to do no harm.
      await program?.stop();
      await cloud.stop();
    }
  },
);

test('the release feed follows a cloud that is changed while the program runs', async () => {
  const [first, next] = await Promise.all([startCloud(), startCloud()]);
  try {
    program = await startProgram({ appDir: installOldProgram('moved') });
    const { page } = program;
    // Waits until the program has looked at the host, which has nothing published, before the
    // cloud is set.
    await expect.poll(() => asked).toContain('ota-meta.json');
    // Connects to one cloud after the other without a restart, so the feed has to leave the first
    // for the second.
    for (const { url, anonKey } of [first, next]) {
      await page.evaluate(
        `calendarApp.saveConfig(${JSON.stringify({ supabaseUrl: url, supabaseAnonKey: anonKey })})
          .then((saved) => { state.config = saved; return initSupabaseConnection(); })`,
      );
    }
    const feedState = `rawSupabaseClient.getChannels().find(({ topic }) => topic.endsWith('app-releases'))?.state`;
    // A row inserted before the channel has joined might not be announced.
    await expect.poll(() => page.evaluate(feedState)).toBe('joined');
    const release = { ...read(at('release/ota-meta.json')), ...read(at('release/ota-bundle.json')) };
    const maker = connect({ url: next.url, anonKey: next.serviceKey });
    // Inserted only in the second cloud: a feed still bound to the first would miss it.
    await maker
      .from('tq_app_releases')
      .insert({ id: 'zodaz_latest', ...release })
      .throwOnError();
    await says(page, celebration);
  } finally {
    await program?.stop();
    await Promise.all([first.stop(), next.stop()]);
  }
});

function publish(files_json: FileMap, signed = files_json): void {
  // The signature covers `signed`, while the bundle carries `files_json`. Passing two different
  // maps gives a release whose files don't match their signature.
  const signature = signRelease('2.0.0', signed, fs.readFileSync(at('key.pem'), 'utf8'));
  const release: OtaRelease = { version: '2.0.0', signature };
  // Throws if the folder exists, so `publish` can be called once per test.
  fs.mkdirSync(at('host'));
  fs.writeFileSync(at('host/ota-meta.json'), JSON.stringify(release));
  fs.writeFileSync(at('host/ota-bundle.json'), JSON.stringify({ files_json }));
}
const files = { 'src/index.html': '<!doctype html><title>2.0.0</title>' };

test.each([
  [
    'tampered with',
    () => publish({ 'src/index.html': `${files['src/index.html']}evil` }, files),
    '서명이 맞지 않아',
  ],
  ['without files', () => publish({}), '내려받지 못했습니다'],
  [
    'cut off on the way',
    () => {
      publish(files);
      isCutOff = true;
    },
    '내려받지 못했습니다',
  ],
])('a release %s changes nothing, and the page goes on', async (name, prepare, reason) => {
  const appDir = installOldProgram(name);
  program = await startProgram({ appDir });
  const { page } = program;
  await pressUpdateButton(page);
  await says(page, '✅ 현재 최신 버전을 사용 중입니다!');
  // This global is lost on a reload, so finding it below proves that the page stayed.
  await page.evaluate(() => Object.assign(globalThis, { isSamePage: true }));

  prepare();
  // Awaited, unlike the button's: a try that is still at its beginning would cover the page later.
  await page.evaluate('checkAndAutoApplyOtaUpdate(true)');
  await says(page, `업데이트 적용 중 오류: `);
  const reports = async () => (await toastsOn(page)).filter((text) => text.includes('업데이트 적용 중 오류'));
  const before = await reports();
  expect(before.join()).toContain(reason);
  // The regular check may be the one that tries.
  await page.waitForSelector('#ota-update-overlay', { state: 'hidden' });
  expect(await page.evaluate(() => 'isSamePage' in globalThis)).toBe(true);
  expect(await page.evaluate(() => localStorage.getItem('zodaz_ota_version'))).not.toBe('2.0.0');
  expect(read(path.join(appDir, 'package.json')).version).toBe('0.9.0');
  expect(fs.readFileSync(path.join(appDir, 'src/index.html'), 'utf8')).toContain('<title>old</title>');

  // What the program tries again by itself interrupts nobody a second time.
  await page.evaluate(() => {
    const overlay = document.getElementById('ota-update-overlay')!;
    // A class change that leaves the overlay without `hidden` means that it covered the page, if
    // only for a moment.
    const note = () =>
      overlay.classList.contains('hidden') || Object.assign(globalThis, { wasCovered: true });
    new MutationObserver(note).observe(overlay, { attributeFilter: ['class'] });
  });
  asked.length = 0;
  // The regular check may be at the same release, and of two only one downloads it.
  const tryAgain = async () => {
    // The comma hands the promise of the check to `evaluate`, which waits for it. The session
    // storage is emptied before each try, so nothing kept there can hold it back.
    await page.evaluate('sessionStorage.clear(), checkAndAutoApplyOtaUpdate(false)');
    return asked;
  };
  await expect.poll(tryAgain).toContain('ota-bundle.json');
  expect([await reports(), await page.evaluate(() => 'wasCovered' in globalThis)]).toEqual([before, false]);
});

test('a phone reloads its page once for a new release', async () => {
  publish(files);
  const phoneServer = http.createServer(servePage(at('built')));
  const phone = await openPhone(await listen(phoneServer));
  await says(phone, '✨ 최신 버전(v2.0.0)');
  await phone.evaluate('checkAndAutoApplyOtaUpdate(true)');
  await says(phone, '✅ 이미 최신 버전(v2.0.0)을 사용 중입니다!');
  // The page is closed first, since a closing server waits for open connections.
  await phone.close();
  phoneServer.close();
});
