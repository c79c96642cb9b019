/**
 * Types something into everything that a firm can fill in, and looks for it wherever the declaration of what is stored
 * says that it must be.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { hostIdOf } from '../main/host';
import { hashPin } from '../src/people/pin';
import { askHost } from './bridge';
import { logIn, openDevice, startFirmCloud, stopFirmCloud } from './firm-devices';
import { exportBackup, hasAll, notFollowing, typeEverything } from './firm-things';
import { anEvent, USERS } from './fixtures';
import { goTo, reload } from './loading';
import { openPage, rowsOn, run, says } from './page';
import { startProgram } from './program';

const FIRM = 'firm-stored';
const WORD = '직접적은것';
const storage = { zodaz_workspace_id: FIRM };

/**
 * Without `way` no button is clicked: the import is expected to go straight through, as it does
 * below on PCs that have just been opened. That case and going back to the backup end with the
 * same message; merging has one of its own.
 */
async function importBackup(page: Page, file: string, way?: '합치기' | '백업 시점으로 되돌리기') {
  await run(page, 'switchTab', 'audit');
  await page.setInputFiles('#import-json-input', file);
  if (way) await page.getByRole('button', { name: way }).click();
  await says(page, way === '합치기' ? '백업을 합쳤습니다' : '복원되었습니다');
}

const openPc = () => openPage({ users: [USERS.admin], storage: { zodaz_workspace_id: FIRM } });

test('without a cloud all of it comes back on the same PC, on a new one and on one that was used beside it', async () => {
  const secret = '아무도 모를 암호';
  // Both entries lie in storage before anything is typed, so the export has had its chance to pick
  // them up. They share one text, which makes a single search of the backup enough.
  const secrets = {
    zodaz_workspace_passcode: secret,
    psm_batch_smtp_cfg_v1: JSON.stringify({ pass: secret }),
  };
  const page = await openPage({ users: [USERS.admin], storage: { ...storage, ...secrets } });
  await typeEverything(page, WORD);
  await hasAll(page, WORD);
  const backup = await exportBackup(page);
  expect(fs.readFileSync(backup, 'utf8')).not.toContain(secret);
  // Given as a string, the expression is evaluated among the page's own globals, and TypeScript
  // asks for no declaration of them here.
  const counts = () => page.evaluate('[state.events.length, state.clients.length, getWorkItems().length]');
  const before = await counts();
  await importBackup(page, backup, '백업 시점으로 되돌리기');
  await hasAll(page, WORD);
  // Going back replaces and doesn't add. Were the rows taken in a second time, the words would
  // still be found, but these counts would have grown.
  expect(await counts()).toEqual(before);

  const beside = await openPc();
  // This PC has a job and a kind of work of its own, so merging has to bring in what was typed
  // without pushing these out.
  await run(beside, 'batchUpsertToCloud', 'cal_events', [anEvent({ title: '다른 일' })]);
  await run(beside, 'saveWorkItems', [{ id: 'x', icon: '', name: '다른 업무', color: '#112233' }]);
  await importBackup(beside, backup, '합치기');
  await hasAll(beside, WORD);
  const kinds = await run<{ name: string }[]>(beside, 'getWorkItems');
  expect(kinds.map(({ name }) => name).sort()).toEqual(['다른 업무', `벽화 ${WORD}`]);

  const fresh = await openPc();
  await importBackup(fresh, backup);
  await hasAll(fresh, WORD);
  // A customer is renamed after the import, to see whether what came out of the backup still hangs
  // together: the list of what doesn't follow the new name has to become empty. The same must hold
  // when the backup is laid over the renamed customer.
  await run(fresh, 'openErpPartyModal', '하늘카페');
  await fresh.fill('#erp-p-name', '바다식당');
  await run(fresh, 'saveErpPartyModal');
  await expect.poll(() => notFollowing(fresh, '바다식당')).toEqual([]);
  await importBackup(fresh, backup, '백업 시점으로 되돌리기');
  await expect.poll(() => notFollowing(fresh, '바다식당')).toEqual([]);
});

test('with a cloud the firm’s own is on every PC and phone, and what each PC keeps stays there', async () => {
  await startFirmCloud();
  // The stored user carries the hash, while the devices below log in with the plain digits.
  const owner = { ...USERS.admin, pin_code: hashPin('1111') };
  const store = { saveCount: 1, workspaceId: FIRM, users: [owner], events: [] };
  const ofOwner = { ...storage, zodaz_current_user_id: owner.id };
  const page = await openDevice({ ...ofOwner, [`zodaz_calendar_db_${FIRM}`]: JSON.stringify(store) });
  // `attached` asks that the badge exists with this class, not that it can be seen.
  const isOnline = (device: Page) => device.waitForSelector('#sync-badge.online', { state: 'attached' });
  await isOnline(page);
  await typeEverything(page, WORD);
  await isOnline(page);
  await hasAll(page, WORD);
  for (const isPhone of [false, true]) {
    const other = await openDevice({ zodaz_workspace_id: FIRM, zodaz_current_user_id: '' }, '', isPhone);
    await isOnline(other);
    await logIn(other, owner.id, '1111');
    await says(other, '환영합니다');
    // Only what belongs to the firm is looked for here, since the things that a PC keeps for
    // itself must not be expected on another device.
    await hasAll(other, WORD, ['firm']);
    await goTo(other, 'about:blank');
  }

  // The server's disk breaks.
  const photoOn = async (device: Page) =>
    (await rowsOn(device, 'events')).find(({ title }) => title === `벽화 ${WORD}`)?.image_data;
  expect(await photoOn(page)).toMatch(/^http/);
  // The export is made while the cloud still runs. The photo is an address there, which leads
  // nowhere once the server is gone, so the backup has to hold the picture itself; that is why the
  // fresh PC shows a data URL.
  const backup = await exportBackup(page);
  await goTo(page, 'about:blank');
  await stopFirmCloud();
  const fresh = await openPc();
  await importBackup(fresh, backup);
  await hasAll(fresh, WORD);
  expect(await photoOn(fresh)).toMatch(/^data:image/);
});

test('all of it is there on a new PC to which the data folder was copied, beside what was typed there before', async () => {
  const former = await startProgram();
  await askHost(former.page, 'saveConfig', { workspaceId: FIRM });
  await former.page.evaluate((entries) => Object.assign(localStorage, entries), {
    ...storage,
    zodaz_plain_keys_workspace: FIRM,
  });
  await reload(former.page);
  await typeEverything(former.page, WORD);
  await hasAll(former.page, WORD);
  // The program ends before its folder is copied, so that no file changes halfway through.
  await former.stop();

  // Names in the data folder contain a mark made from the computer's name. Both programs run on
  // this machine, so the mark becomes `OFFICE` in the copy, which then passes for another PC's
  // data and doesn't collide with the new PC's own.
  const mark = hostIdOf(os.hostname());
  const fresh = await startProgram();
  await run(fresh.page, 'batchUpsertToCloud', 'cal_events', [anEvent({ title: '새 PC의 일' })]);
  await fresh.stop();
  for (const name of fs.readdirSync(former.dataDir)) {
    const copy = path.join(fresh.dataDir, name.replace(mark, 'OFFICE'));
    fs.cpSync(path.join(former.dataDir, name), copy, { recursive: true });
  }
  const copied = await startProgram({ userDataDir: fresh.userDataDir });
  await copied.page.getByText('새로 시작', { exact: true }).click();
  // It stays on offer.
  await run(copied.page, 'switchTab', 'audit');
  await copied.page.getByText('OFFICE에서 쓰던 자료 전체').waitFor();
  await copied.page.getByRole('button', { name: '이어서 쓰기' }).click();
  await copied.page.click('#app-confirm-ok');
  // It wants to be started again.
  expect(await copied.exitCode()).toBe(75);
  // The merge is finished by this next start on the same folder, and its message appears here and
  // not before the exit.
  const pc = await startProgram({ userDataDir: copied.userDataDir });
  onTestFinished(() => pc.stop());
  await says(pc.page, '백업을 합쳤습니다');
  await hasAll(pc.page, WORD);
  // The job typed before the copying has to outlast the merge.
  expect((await rowsOn(pc.page, 'events')).map(({ title }) => title)).toContain('새 PC의 일');
});
