/*
 * Exercises merging, sealing, loading and saving of this PC's settings, comparing what loadConfig
 * and saveConfig return with the raw text of CONFIG_FILE. mergeConfig and leaveRetiredBackend are
 * also called directly on plain objects. The tests share that one file, which is deleted before
 * each of them, and the memory of ./config, which isn't reset: a credential held there outlasts
 * its test unless the test clears it.
 */
import '../test/own-device';

import fs from 'node:fs';
import path from 'node:path';
import { safeStorage } from 'electron';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { leaveRetiredBackend, loadConfig, mergeConfig, saveConfig } from './config';
import { CONFIG_FILE } from './store/data-folder';

const onDisk = () => fs.readFileSync(CONFIG_FILE, 'utf8');

beforeEach(() => fs.rmSync(CONFIG_FILE, { force: true }));
afterEach(() => vi.restoreAllMocks());

test('a PC takes the mail and cloud connection from the shared file until it has its own', () => {
  const shared = {
    smtpUser: 'office@example.com',
    smtpPass: '',
    smtpPort: 0,
    smtpHost: 'a.example',
    theme: 'x',
  };
  const first = mergeConfig(shared, {});
  // The empty password and port 0 are falsy, so mergeConfig skips them in the shared settings and
  // the port falls back to 465.
  expect(first).toMatchObject({ smtpUser: 'office@example.com', smtpPass: '', smtpPort: 465 });
  expect(first).toMatchObject({ smtpHost: 'a.example', bounds: { width: 1180, height: 820 } });
  expect(first['theme']).toBeUndefined();
  // The first result now serves as the PC's own settings, which are spread after the shared ones:
  // a.example beats b.example.
  expect(mergeConfig({ ...shared, smtpHost: 'b.example' }, { ...first }).smtpHost).toBe('a.example');

  const cloud = { supabaseUrl: 'http://a.example', supabaseAnonKey: 'a' };
  // An empty own address counts as no cloud, so the empty key is dropped with it and both come
  // from the shared settings.
  const found = mergeConfig(cloud, { ...first, supabaseUrl: '', supabaseAnonKey: '' });
  expect(found).toMatchObject(cloud);
  expect(mergeConfig({ ...cloud, supabaseUrl: 'http://b.example' }, found)).toMatchObject(cloud);
  expect(mergeConfig(cloud, { supabaseUrl: 'http://moved.example' }).supabaseAnonKey).toBe('a');
});

test('an address of the retired cloud gives way to the present one', () => {
  const stored = { supabaseUrl: 'https://old.example/x', supabaseAnonKey: 'old', theme: 'night' };
  expect(leaveRetiredBackend(stored, 'old.example')).toEqual({ ...loadConnection(), theme: 'night' });
  // The very same object must come back, as loadConfig compares identity to decide whether to
  // write the file again.
  expect(leaveRetiredBackend(stored, '')).toBe(stored);
});
const loadConnection = () => {
  const { supabaseUrl, supabaseAnonKey } = loadConfig();
  return { supabaseUrl, supabaseAnonKey };
};

test('saved keys are merged at the top level, and null is a value', () => {
  saveConfig({ aiPopoutBounds: { x: 1, y: 2, width: 3, height: 4 }, subtaskPresets: ['실측', '시안'] });
  saveConfig({ aiPopoutBounds: null, subtaskPresets: ['시공'] });
  expect(loadConfig()).toMatchObject({ aiPopoutBounds: null, subtaskPresets: ['시공'], smtpPort: 465 });
});

test('passwords and service keys are opened for the page and never lie on disk in clear', () => {
  fs.writeFileSync(CONFIG_FILE, JSON.stringify({ smtpPass: 'old-secret' }));
  expect(loadConfig().smtpPass).toBe('old-secret');
  const keys = {
    ocrGeminiKey: 'ocr-secret',
    ppsServiceKey: 'price-secret',
    cloudSession: 'key secret',
    multiAiCfg: { openaiKey: 'ai-secret', activeProvider: 'openai' },
  };
  expect(saveConfig(keys)).toMatchObject({ ...keys, smtpPass: 'old-secret' });
  expect(onDisk()).not.toContain('secret');
  // Credentials read back from disk are already sealed, and seal passes them on unchanged instead
  // of encrypting them twice.
  saveConfig({ isPinned: true });
  expect(loadConfig()).toMatchObject({ ...keys, smtpPass: 'old-secret' });
});

test('the mail account stays with its firm, closed while another one is open', () => {
  const accountIn = (workspaceId: string) => {
    const { smtpUser, smtpPass, smtpHost } = saveConfig({ workspaceId })!;
    return [smtpUser, smtpPass, smtpHost];
  };
  const none = accountIn('nv-first');
  const first = ['first@a.example', 'first-secret', 'a.example'];
  saveConfig({ smtpUser: first[0], smtpPass: first[1], smtpHost: first[2] });
  expect(accountIn('nv-second')).toEqual(none);
  // The account put away lies in mailAccounts under nv-first, and opened drops that whole record
  // from the result.
  expect(JSON.stringify(loadConfig())).not.toContain('first');
  saveConfig({ smtpUser: 'second@b.example', smtpPass: 'second-secret' });
  expect(onDisk()).not.toContain('secret"');
  expect(accountIn('nv-first')).toEqual(first);
  expect(accountIn('nv-second').slice(0, 2)).toEqual(['second@b.example', 'second-secret']);
});

test('without data protection a password lasts as long as the program runs', () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(safeStorage, 'isEncryptionAvailable').mockReturnValue(false);
  saveConfig({ smtpPass: 'secret' });
  // The file holds no password at this point, so this save has to recall it from memory or it
  // would be lost.
  saveConfig({ isPinned: true });
  expect(loadConfig().smtpPass).toBe('secret');
  expect(onDisk()).not.toContain('secret');
  // An empty password also forgets the remembered one, since seal deletes its entry before
  // anything else.
  saveConfig({ smtpPass: '' });
  expect(loadConfig().smtpPass).toBe('');
});

test('a damaged configuration is kept aside, and its text stays out of the log', () => {
  const log = vi.spyOn(console, 'error').mockReturnValue();
  fs.writeFileSync(CONFIG_FILE, '{"smtpPass":"secret" "theme"');
  expect(loadConfig().opacity).toBe(0.92);
  saveConfig({ theme: 'night' });
  expect(loadConfig()['theme']).toBe('night');
  expect(fs.readFileSync(`${CONFIG_FILE}.damaged`, 'utf8')).toContain('secret');
  // JSON.parse errors can quote the text they failed on.
  expect(log.mock.calls.map(String).join()).not.toContain('secret');
});

test('settings that another program holds are not written over', () => {
  vi.spyOn(console, 'error').mockReturnValue();
  saveConfig({ theme: 'night' });
  const read = fs.readFileSync;
  vi.spyOn(fs, 'readFileSync').mockImplementation((file, options) => {
    if (path.resolve(String(file)) === CONFIG_FILE) throw Object.assign(new Error('held'), { code: 'EBUSY' });
    return read(file, options);
  });
  expect(saveConfig({ isPinned: true })).toBeNull();
  // With the mock still in place loadConfig would fall back to defaults and couldn't show that the
  // theme survived.
  vi.restoreAllMocks();
  expect(loadConfig()).toMatchObject({ theme: 'night', isPinned: false });
});
