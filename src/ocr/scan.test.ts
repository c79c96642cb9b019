/*
 * Runs whole scans with scripted engines and checks what ends up in the form. Each picture goes
 * through startScan and runScan, the text or answer of an engine passes the real parsers, and the
 * result is read back from the shared `ocrDraft` and `studio`. As both outlive a test, they are
 * cleared before each one. The cases cover engines that fail, scans that are overtaken or ended,
 * and typing during a scan.
 */
import { h } from 'preact';
import { render } from 'preact-render-to-string';
import { beforeEach, expect, test } from 'vitest';
import { aClient } from '../../test/fixtures';
import { announceAllRows } from '../core/data/derived';
import { state } from '../core/state';
import type { Engine, Engines } from './engine';
import { endScan, runScan, startScan } from './scan';
import { DocumentForm } from './screen/form';
import { openParty } from './studio/fill';
import { ocrDraft, studio } from './studio/state';

/**
 * The two papers differ in name and sum, so the form tells which one was read.
 */
const STATEMENT = '거래명세표\n상호: 가나자재\n합계금액 110,000';
const OTHER = '거래명세표\n상호: 다라상사\n합계금액 220,000';
const silent: Engine = async () => undefined;
const says =
  (text: string): Engine =>
  async () => ({ text, engine: 'scripted' });
/**
 * An engine that a test doesn't name reports nothing, so the scan moves on to the next.
 */
const withEngines = (given: Partial<Engines>): Engines => ({
  vision: silent,
  paddle: silent,
  cloud: silent,
  offline: silent,
  warmUp() {},
  ...given,
});
/**
 * startScan runs as an argument, before any waiting, so a second read() replaces the first scan at
 * once.
 */
const read = (given: Partial<Engines>) => runScan(startScan(), 'data:,', withEngines(given));
const shown = () => ({ vendor: ocrDraft.get().vendorName, total: ocrDraft.get().total });

beforeEach(() => {
  // The old scan ends first, so that it can't write into the form that is reset next.
  endScan();
  ocrDraft.reset();
});

test.each<[string, Partial<Engines>]>([
  ['one of two engines fails', { paddle: () => Promise.reject(new Error('x')), cloud: says(STATEMENT) }],
  ['both fail and the offline engine reads', { paddle: silent, cloud: silent, offline: says(STATEMENT) }],
  [
    'the cloud answers with a document, and the device is still reading',
    {
      // This never settles: the test would hang if the cloud's answer had to wait for the device.
      paddle: () => new Promise(() => {}),
      cloud: async () => ({
        text: '',
        answer: { vendorName: '가나자재', totalAmount: '110,000원' },
        engine: 'cloud',
      }),
    },
  ],
  [
    'a model answers with an empty form, and the device reads',
    {
      // No sum and no rows count as no answer, so the device's text is used.
      cloud: async () => ({
        text: '',
        answer: { vendorName: '', items: [], totalAmount: 0 },
        engine: 'cloud',
      }),
      paddle: says(STATEMENT),
    },
  ],
])('the form is filled when %s', async (_, given) => {
  await read(given);
  expect(shown()).toEqual({ vendor: '가나자재', total: 110_000 });
  expect(studio.get().progress).toBeUndefined();
});

test('a second picture wins over a slower first one, whose engine goes on reporting', async () => {
  let finishFirst = () => {};
  const slow: Engine = async ({ onProgress }) => {
    await new Promise<void>((resolve) => {
      finishFirst = resolve;
    });
    onProgress(72, 'late');
    return { text: STATEMENT, turn: 90, engine: 'slow' };
  };
  const first = read({ paddle: slow });
  const second = read({ paddle: says(OTHER) });
  await expect.poll(() => shown().vendor).toBe('다라상사');
  finishFirst();
  await Promise.all([first, second]);
  expect(shown()).toEqual({ vendor: '다라상사', total: 220_000 });
  expect(studio.get().progress).toBeUndefined();
});

test('after the form was cleared, a scan in progress fills nothing', async () => {
  const scan = read({
    paddle: async () => {
      // Ending the scan inside the engine puts it between the start of the reading and its result,
      // which is then dropped.
      endScan();
      return { text: STATEMENT, engine: 'x' };
    },
  });
  await scan;
  expect(shown()).toEqual({ vendor: '', total: 0 });
});

test.each([
  ['says nothing', '가나다 라마바', 33_000],
  ['names another sum', STATEMENT, 33_000],
  ['names the same sum', STATEMENT, 110_000],
])('what is typed while a picture is read stays, when the picture %s', async (_, text, total) => {
  await read({
    paddle: async () => {
      // It has to happen inside the engine: runScan has taken its copy of the form by then, and
      // only a change since that copy counts as typed.
      ocrDraft.set({ vendorName: '을지철물', total });
      return { text, engine: 'x' };
    },
  });
  expect(shown()).toEqual({ vendor: '을지철물', total });
  // A typed 33,000 against the 110,000 read keeps the user's amounts, and supply stays 0. A typed
  // 110,000 agrees, so the picture's supply of 100,000 is let in.
  expect(ocrDraft.get().supply).toBe(total === 110_000 ? 100_000 : 0);
});

test('a picture without letters leaves the form as it was', async () => {
  ocrDraft.set({ vendorName: '손으로 쓴 이름' });
  // Blank text is trimmed to nothing, and the offline step throws before the form is touched.
  await read({ offline: says('  ') });
  expect(shown().vendor).toBe('손으로 쓴 이름');
  expect(studio.get().progress).toBeUndefined();
});

test.each([
  ['거래명세표\n2026-03-02\n상호: 동아절강\n합계금액 110,000', '동아철강', false],
  ['거래명세표\n2O26-O3-8Z\n상호: 아철강\n합계금액 110,000', '동아철강', true],
  ['거래명세표\n2026-03-02\n상호: 한솔목재\n합계금액 110,000', undefined, false],
])('a misread name and a day that wasn’t read are asked about: %s', async (text, known, isDayOpen) => {
  state.clients = [aClient({ client_name: '동아철강' })];
  announceAllRows();
  await read({ paddle: says(text) });
  expect(openParty()?.whose.choices[0]?.name).toBe(known);
  // The date note needs a picture in `studio`, which the finished scan has put there.
  expect(render(h(DocumentForm, {})).includes('날짜를 읽지 못해 오늘로')).toBe(isDayOpen);
});
