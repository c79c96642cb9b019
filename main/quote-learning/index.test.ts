/*
 * Drives the quote learner's handlers on real files in the data folder and a temporary folder of
 * quotes. Messages to the main window are collected in `news`, and the dialog's answer is mocked.
 * The database's folder is removed after each test, so each starts without an owner, learned
 * prices or a journal. Several tests write the files themselves to bring about a state that a
 * failed write, a power cut or an older database leaves.
 */
import '../../test/own-device';

import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { dialog } from 'electron';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { loadConfig, saveConfig } from '../config';
import { host } from '../host';
import { DATA_DIR } from '../store/data-folder';
import { quoteLearnHandlers as learner, startQuoteLearnWatcher, stopQuoteLearnWatcher } from '.';
import { watchedFolder } from './watch';

const store = path.join(DATA_DIR, 'quote_learning');
let folder: string;
let news: unknown[][];

beforeEach(() => {
  folder = fs.mkdtempSync(path.join(os.tmpdir(), 'quotes-'));
  news = [];
  const webContents = { send: (...message: unknown[]) => news.push(message) };
  host.mainWindow = { isDestroyed: () => false, webContents } as never;
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  // Stopped before the folder is removed, so that the removal is not reported to the watcher.
  stopQuoteLearnWatcher();
  fs.rmSync(folder, { recursive: true, force: true });
  fs.rmSync(store, { recursive: true, force: true });
  // The configuration outlives a test, so the next one would otherwise begin with this one's
  // folder.
  saveConfig({ quoteLearnFolder: '', quoteLearnWatchEnabled: true });
});

/** What the file system has reported to the watcher. */
const reported: string[] = [];

/**
 * Wraps `fs.watch`, so it has to be called before a watcher is started.
 */
function recordReports() {
  const { watch } = fs;
  type Listener = (change: string, name: string) => void;
  vi.spyOn(fs, 'watch').mockImplementation(((folder: string, options: object, listener: Listener) =>
    watch(folder, options, (change, name) => {
      // The watcher's own listener runs first: once a name is in `reported`, the watcher has
      // already dealt with it.
      listener(change, name!);
      reported.push(name!);
    })) as never);
}

/** Writes the files and waits until each has been reported, the last of them after the others. */
async function write(...names: string[]) {
  // Emptied first, or a report of an earlier call would end the wait at once.
  reported.length = 0;
  for (const name of names) fs.appendFileSync(path.join(folder, name), 'x');
  while (!reported.includes(names.at(-1)!)) await pause(5);
}

test('a burst of changes in the chosen folder is one piece of news', async () => {
  // Made before the watch begins, so that only changes to files are reported later.
  fs.mkdirSync(path.join(folder, '2024'));
  recordReports();
  vi.spyOn(dialog, 'showOpenDialog').mockResolvedValue({ canceled: false, filePaths: [folder] });
  expect(await learner.pickQuoteLearnFolder()).toEqual({ ok: true, folderPath: folder, watchEnabled: true });
  expect(loadConfig()).toMatchObject({ quoteLearnFolder: folder, quoteLearnWatchEnabled: true });

  // Only these two functions are faked: the delay before the news moves by hand, while the file
  // system's reports still arrive in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const quote = path.join('2024', '견적.xlsx');
  await write(...Array(10).fill(quote), 'end.gif');
  // The news is due 1,800 ms after the last change that counts, so at 1,799 ms there must be none.
  await vi.advanceTimersByTimeAsync(1799);
  // An office program's lock file and a picture don't count. If either restarted the delay, the
  // single millisecond below would not bring the news.
  await write(path.join('2024', '~$견적.xlsx'), 'logo.gif');
  expect(news).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  const payload = { folderPath: folder, fileName: quote, ts: expect.any(Number) };
  expect(news).toEqual([['quote-learn:folder-changed', payload]]);

  learner.setQuoteLearnWatch(false);
  expect(watchedFolder()).toBe('');
});

test('a vanished folder is not watched or scanned; closing the dialog changes nothing', async () => {
  const gone = path.join(folder, 'gone');
  saveConfig({ quoteLearnFolder: gone });
  // The configuration keeps the vanished folder's path, as the next check shows; only the watching
  // is refused.
  expect(startQuoteLearnWatcher(gone)).toBe(false);
  expect(learner.getQuoteLearnConfig()).toMatchObject({ ok: true, folderPath: gone, watchEnabled: true });
  expect(await learner.scanQuoteLearnFolder()).toEqual({
    ok: false,
    error: '학습 폴더가 지정되지 않았거나 폴더를 찾을 수 없습니다.',
  });
  vi.spyOn(dialog, 'showOpenDialog').mockResolvedValue({ canceled: true, filePaths: [] });
  expect(await learner.pickQuoteLearnFolder()).toEqual({ ok: false, canceled: true });
  expect(loadConfig().quoteLearnFolder).toBe(gone);
});

test('each part of the learned prices is saved by itself and counted', () => {
  expect(learner.loadQuoteLearnDb()).toEqual({
    ok: true,
    history: {},
    quotesMaster: [],
    pricingSummary: {},
    subcontract: { vendor: '하청/카톡학습', total_quote_cases: 0, all_records: [] },
  });
  // Neither call gives a whole database. In the second, `history` is a list instead of an object
  // and `subcontract` is undefined, so both are passed over and the entry `ab12` stays: the counts
  // are 1, 2 and 0.
  learner.saveQuoteLearnDb({ history: { ab12: { status: 'learned' } }, pricingSummary: { 간판: 1 } });
  learner.saveQuoteLearnDb({ quotesMaster: [1, 2], history: [] as never, subcontract: undefined });
  expect(learner.getQuoteLearnConfig()).toMatchObject({
    historyCount: 1,
    learnedQuotesCount: 2,
    learnedSubcontractCount: 0,
  });
  // Without a mode only the history is emptied, so the files can be learned again; 'all' empties
  // the prices too.
  learner.resetQuoteLearnDb(undefined);
  expect(learner.loadQuoteLearnDb()).toMatchObject({ history: {}, quotesMaster: [1, 2] });
  learner.resetQuoteLearnDb('all');
  expect(learner.loadQuoteLearnDb()).toMatchObject({ quotesMaster: [], pricingSummary: {} });
});

test('a file counts as learned only when its prices are on disk', () => {
  vi.spyOn(console, 'error').mockReturnValue();
  // A folder in the place of the file makes both writing and reading it fail with EISDIR.
  fs.mkdirSync(path.join(store, 'learned_quotes_master.json'), { recursive: true });
  const saved = learner.saveQuoteLearnDb({ history: { ab12: {} }, quotesMaster: [1] });
  expect(saved).toEqual({ ok: false, error: expect.stringContaining('EISDIR') });
  // The history is written after the quotes, so their failure keeps it from being written at all.
  expect(fs.existsSync(path.join(store, 'quote_learning_history.json'))).toBe(false);
  // A failed read is thrown and not taken for an empty database.
  expect(() => learner.loadQuoteLearnDb()).toThrow('EISDIR');
});

test('what is added while files are learned survives a power cut, and is there once', () => {
  const quote = (name: string) => ({ source_hash: name });
  const add = (name: string, parsedAt: string) =>
    learner.addToQuoteLearnDb({
      history: { [name]: { status: 'learned', parsedAt } },
      quotesMaster: [quote(name)],
      pricingSummary: { last: name },
      subcontract: { vendor: '', total_quote_cases: 1, all_records: [name] },
    });
  learner.saveQuoteLearnDb({ quotesMaster: [quote('old')], history: { old: { status: 'learned' } } });
  expect(add('a', '1')).toEqual({ ok: true });
  const journal = path.join(store, 'unmerged.jsonl');
  // Holds the line of 'a' alone, to be put back after it has been merged.
  const first = fs.readFileSync(journal);
  // Half a line, as a cut write leaves it. The next addition begins with a line break, so 'b' is
  // still readable.
  fs.appendFileSync(journal, '\n{"history":{"cut');
  add('b', '2');

  const whole = {
    history: { old: {}, a: {}, b: {} },
    quotesMaster: ['old', 'a', 'b'].map(quote),
    pricingSummary: { last: 'b' },
    subcontract: { total_quote_cases: 2, all_records: ['a', 'b'] },
  };
  // Quotes and records are appended in order, the summary of the last addition replaces the one
  // before, and the number of cases is the number of records, 2.
  expect(learner.loadQuoteLearnDb()).toMatchObject(whole);
  expect(fs.existsSync(journal)).toBe(false);
  // The power went off after the files were written and before the journal was removed.
  fs.writeFileSync(journal, first);
  expect(learner.loadQuoteLearnDb()).toMatchObject({ quotesMaster: whole.quotesMaster });
  // The reset reads the journal again and skips 'a', whose `parsedAt` is in the history already.
  // It must also remove the journal: once the history is empty, that line would look new and add
  // 'a' a second time.
  learner.resetQuoteLearnDb(undefined);
  expect(learner.loadQuoteLearnDb()).toMatchObject({ history: {}, quotesMaster: whole.quotesMaster });
});

test('each calendar of a PC has its own prices and folder; those of before stay with all that had them', () => {
  // Moves the PC into a workspace and loads as its page would. Asking for the configuration also
  // makes the watcher follow to that workspace's folder.
  const load = (workspaceId: string, others: string[] = []) => {
    saveConfig({ workspaceId });
    const loaded = learner.loadQuoteLearnDb({ workspaceId, others });
    return [loaded.quotesMaster, learner.getQuoteLearnConfig().folderPath];
  };
  const learn = (workspaceId: string, price: string) =>
    learner.addToQuoteLearnDb({ workspaceId, quotesMaster: [price] });
  // As an earlier version left it.
  fs.mkdirSync(store, { recursive: true });
  // Written straight into the store with no owner beside it, so the first workspace to load with
  // `others` claims it.
  fs.writeFileSync(path.join(store, 'learned_quotes_master.json'), '["old"]');
  saveConfig({ quoteLearnFolder: folder });

  // 'firm' becomes the owner, and 'Second' gets a copy of the files and of the folder setting at
  // this moment.
  expect(load('firm', ['firm', 'Second'])).toEqual([['old'], folder]);
  learn('firm', 'own');
  // There is an owner by now, so `others` has no effect and a workspace that was not among them
  // starts empty.
  expect(load('founded later', ['firm', 'Second'])).toEqual([[], '']);
  expect(watchedFolder()).toBe('');
  learn('founded later', 'other');
  // Switches off only the workspace that is present; the firm's folder is watched again below.
  learner.setQuoteLearnWatch(false);
  // The copy was taken before 'own' was learned, so that price is not in it.
  expect(load('Second')).toEqual([['old'], folder]);
  expect(load('firm')).toEqual([['old', 'own'], folder]);
  expect(watchedFolder()).toBe(folder);
  expect(load('founded later')).toEqual([['other'], '']);
  // `afterEach` doesn't reset these two settings.
  saveConfig({ workspaceId: '', quoteLearnFolders: {} });
});
