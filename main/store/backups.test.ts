/*
 * Exercises saving, listing and reading of backups in a real backup folder. The tests share that
 * folder and the config file and run in order, so a test finds what earlier ones left unless it
 * clears it. The workspace set with saveConfig decides which backups are listed and readable,
 * which is why most tests set it first. File times are set by hand where the age of a backup
 * matters.
 */
import '../../test/own-device';

import fs from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { saveConfig } from '../config';
import { HOST_ID } from '../host';
import { backupHandlers } from './backups';
import { BACKUP_DIR, CONFIG_FILE, LOCAL_DB_FILE } from './data-folder';

const { saveBackupSnapshot, listBackups, readBackup } = backupHandlers;

test('a backup is written under its label, listed and read back', async () => {
  saveConfig({ workspaceId: 'nv-123456' });
  const data = { workspaceId: 'nv-123456', events: [{ title: '간판 시공' }] };
  const saved = await saveBackupSnapshot({ label: '수동백업_김 대리_2026-01-05', data });
  expect(saved).toMatchObject({ ok: true });
  // Colons and the dot of the time become hyphens and the spaces of the label underscores, so the
  // name is valid on Windows too.
  expect(saved.fileName).toMatch(
    /^backup_\d{4}-\d\d-\d\dT\d\d-\d\d-\d\d-\d{3}Z_수동백업_김_대리_2026-01-05\.json$/,
  );
  expect(listBackups()).toMatchObject([{ fileName: saved.fileName, filePath: saved.filePath }]);
  expect(readBackup(saved.fileName ?? '')).toEqual({ ok: true, data });
  const whole = { ...data, undoes: { title: '되돌리기' } };
  // With replaces the data goes into the existing file: the list keeps its length and the old name
  // gives the new content.
  await saveBackupSnapshot({ label: '', data: whole, replaces: saved.fileName });
  expect(listBackups()).toHaveLength(1);
  expect(readBackup(saved.fileName ?? '')).toEqual({ ok: true, data: whole });
  expect(await saveBackupSnapshot({ label: '빈 백업', data: undefined })).toMatchObject({ ok: false });
});

test('the thirty newest stay, whatever their names; other files are never touched', async () => {
  saveConfig({ workspaceId: 'nv-2' });
  fs.writeFileSync(path.join(BACKUP_DIR, '메모.txt'), '지우지 마세요');
  for (let day = 1; day <= 31; day++) {
    // The oldest file gets the name that sorts last, so going by name instead of time would keep
    // it.
    const file = path.join(BACKUP_DIR, `${day === 1 ? 'zz' : 'aa'}-${day}.json`);
    fs.writeFileSync(file, '{}');
    fs.utimesSync(file, new Date(2020, 0, day), new Date(2020, 0, day));
  }
  // This makes 32 backups for a limit of 30, so the files of day 1 and day 2 go. An empty label
  // gives a name that ends in _auto.
  await saveBackupSnapshot({ label: '', data: {} });
  const names = listBackups().map((backup) => backup.fileName);
  expect(names).toHaveLength(30);
  expect(names[0]).toContain('_auto.json');
  expect(names).not.toContain('zz-1.json');
  expect(fs.existsSync(path.join(BACKUP_DIR, '메모.txt'))).toBe(true);
  // A year older than the others, yet it has to outlast the next save.
  const daily = path.join(BACKUP_DIR, 'backup_일일자동백업_2019-01-01.json');
  fs.writeFileSync(daily, '{}');
  fs.utimesSync(daily, new Date(2019, 0, 1), new Date(2019, 0, 1));
  await saveBackupSnapshot({ label: '복원직전자동백업_2026-01-05', data: {} });
  expect(fs.existsSync(daily)).toBe(true);
  fs.unlinkSync(daily);

  // The clock was a few years fast until now.
  const future = new Date(2030, 0, 1);
  for (const { filePath } of listBackups()) fs.utimesSync(filePath, future, future);
  // Beside files dated 2030 the new backup looks like the oldest, but a save must not remove what
  // it has just written.
  const { filePath = '' } = await saveBackupSnapshot({ label: '시계를 맞춘 뒤', data: {} });
  expect(fs.existsSync(filePath)).toBe(true);
  expect(listBackups()).toHaveLength(30);
});

test('only files of the backups folder can be read', () => {
  // The content is valid JSON and names no workspace, so it can only be the path that gets it
  // refused.
  fs.writeFileSync(CONFIG_FILE, '{"smtpPass":"x"}');
  const error = '백업 파일을 찾을 수 없습니다.';
  expect(readBackup(`../${path.basename(CONFIG_FILE)}`)).toEqual({ ok: false, error });
});

test('a workspace finds and pushes out only its own backups, also those that name it in their rows alone', async () => {
  for (const { filePath } of listBackups()) fs.unlinkSync(filePath);
  // The title holds a workspace id as text inside a string, which must not be taken for that of
  // the backup. Without an argument, JSON.stringify leaves workspace_id out.
  const jobs = (workspace_id?: string) => [{ id: 'a', title: '{"workspaceId":"own"}', workspace_id }];
  const files = {
    firm: { version: 2, savedAt: '2026-01-05', workspaceId: 'firm', events: jobs('own') },
    'firm-by-rows': { users: [], events: jobs('firm') },
    'firm-at-the-end': { events: jobs(), workspaceId: 'firm' },
    own: { version: 2, workspaceId: 'own "사무실"', events: [] },
    unnamed: { events: jobs() },
  };
  for (const [name, data] of Object.entries(files))
    fs.writeFileSync(path.join(BACKUP_DIR, `${name}.json`), JSON.stringify(data, null, 2));
  const found = () => listBackups().map(({ fileName }) => path.basename(fileName, '.json'));

  saveConfig({ workspaceId: 'own "사무실"' });
  // A backup that names no workspace is shown to each of them.
  expect(found().sort()).toEqual(['own', 'unnamed']);
  expect(readBackup('own.json')).toMatchObject({ ok: true });
  expect(readBackup('firm.json')).toMatchObject({ ok: false });
  for (let count = 0; count < 31; count++)
    await saveBackupSnapshot({ label: `${count}`, data: { workspaceId: 'own "사무실"' } });
  // These are 30 of the 32 backups of this workspace, and the unnamed one, which is not pushed
  // out.
  expect(found()).toHaveLength(31);

  saveConfig({ workspaceId: 'firm' });
  // The many saves of the other workspace have removed none of these.
  expect(found().sort()).toEqual(['firm', 'firm-at-the-end', 'firm-by-rows', 'unnamed']);

  // The folder was copied here from the firm's former PC.
  saveConfig({ workspaceId: 'new' });
  expect(found()).toEqual(['unnamed']);
  // The same names with another host id stand for the store and the config of another PC.
  const [store, config] = [LOCAL_DB_FILE, CONFIG_FILE].map((file) => file.replace(HOST_ID, 'OFFICE'));
  fs.writeFileSync(store!, '{}');
  fs.writeFileSync(config!, '{"workspaceId":"firm"}');
  // The other config names firm, so its backups can be found here although this PC's workspace is
  // new. Those of the third workspace stay hidden.
  expect(found().sort()).toEqual(['firm', 'firm-at-the-end', 'firm-by-rows', 'unnamed']);
});
