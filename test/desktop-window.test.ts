/*
 * Runs the desktop program as a whole and checks its window, tray, shortcuts and saved files.
 * Through program.standin the tests move the cursor, click menus and read back what the program
 * did to its windows; through program.page and askHost they act as the page. All tests share one
 * data folder and one running program, so they depend on their order and must leave the window fit
 * for the next. A test that ends the program starts it again on the same folder, which is also how
 * they see what was remembered.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { channels } from '../main/channels';
import { askHost } from './bridge';
import { eventually } from './eventually';
import { run } from './page';
import { type Program, startProgram } from './program';

/**
 * Kept for the whole run, across restarts, and removed at the end.
 */
let folder: string;
/**
 * Replaced by each start. The helpers read it when called, so they speak to the latest process.
 */
let program: Program;

/**
 * Resolves once the main window is visible, so a test can use it at once. The init function lets a
 * test change the files on disk for the coming start.
 */
const start = async (init?: () => void) => {
  program = await startProgram({ userDataDir: folder, init });
  await eventually(async () => expect(await mainWindow()).toMatchObject({ isVisible: true }));
};
/**
 * Each call fetches new records, so a result is a snapshot and must be asked for again after an
 * action. The address tells the calendar from the windows of documents.
 */
const mainWindow = async () => {
  const { windows } = await program.standin.records();
  return windows.find((window) => window.url.includes('src/index.html'))!;
};
const menuLabels = async () => (await program.standin.records()).tray?.menu.map((item) => item.label);
/**
 * The rest of the file name after the kind isn't fixed here, so the file is looked up by its
 * beginning. It must exist already; otherwise path.join throws.
 */
const dataFile = (kind: string) => {
  const dataDir = path.join(folder, 'nv_data');
  return path.join(dataDir, fs.readdirSync(dataDir).find((name) => name.startsWith(`zodaz_${kind}_`))!);
};
const savedConfig = () => JSON.parse(fs.readFileSync(dataFile('config'), 'utf8'));

/** What the page hears from the host, in order. */
const listen = () =>
  program.page.evaluate(() => {
    // This function runs inside the page and can't reach variables of the test, so what is heard
    // is kept on the page's global object. A reload wipes it, and listen must then be called
    // again.
    const page = globalThis as unknown as {
      heard: unknown[];
      calendarApp: Record<string, (f: unknown) => void>;
    };
    page.heard = [];
    for (const event of ['onClickThroughChanged', 'onGlobalShortcut']) {
      page.calendarApp[event]?.((payload: unknown) => page.heard.push(payload));
    }
  });
const heard = () => program.page.evaluate(() => (globalThis as unknown as { heard: unknown[] }).heard);

beforeAll(async () => {
  folder = fs.mkdtempSync(path.join(os.tmpdir(), 'desktop-window-'));
  await start();
  await listen();
});
// Puts the cursor back to the origin, so that in the next drag the position set is also the
// distance moved.
afterEach(() => program.standin.setCursor(0, 0));
// The program is stopped first, as it may still hold files in the folder. The question mark covers
// a first start that failed.
afterAll(async () => {
  await program?.stop();
  fs.rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

test('the first start shows the calendar in the middle of the screen, with its bridge', async () => {
  // In the middle of the area without the task bar, 1920 × 1040: (1920 - 1180) / 2 = 370 and (1040
  // - 820) / 2 = 110.
  expect(await mainWindow()).toMatchObject({
    bounds: { x: 370, y: 110, width: 1180, height: 820 },
    frame: false,
    transparent: true,
    opacity: 0.92,
    level: 'normal',
  });
  // Functions can't be handed over from the page, so it returns a count and a flag.
  const bridge = await program.page.evaluate(() => ({
    methods: Object.keys((globalThis as unknown as { calendarApp: object }).calendarApp).length,
    reachesNode: ['require', 'process', 'module'].some((name) => name in globalThis),
  }));
  // Each message to the host, and where a chosen file lies.
  expect(bridge).toEqual({ methods: Object.keys(channels).length + 1, reachesNode: false });
  expect((await program.standin.records()).hasDefaultMenu).toBe(false);
  // Called without arguments, each of these must answer with a refusal instead of throwing.
  for (const method of [
    'saveLocalDb',
    'appendLocalDb',
    'saveBackupSnapshot',
    'fetchPpsPriceApi',
    'saveImageFile',
  ]) {
    const reply = await program.page.evaluate(
      (name) => Reflect.get(globalThis, 'calendarApp')[name](),
      method,
    );
    // The error may hold nothing but Hangul, spaces and full stops, so a raw system message in
    // English would fail.
    expect(reply, method).toEqual({ ok: false, error: expect.stringMatching(/^[가-힣 .]+$/) });
  }
});

test('the window follows the cursor until the button is released, and remembers the place', async () => {
  // The drag starts with the cursor at 0, 0. Moving it by -120 and 35 takes the window from 370,
  // 110 to 250, 145.
  await askHost(program.page, 'startDrag');
  await program.standin.setCursor(-120, 35);
  await eventually(async () => expect((await mainWindow()).bounds).toMatchObject({ x: 250, y: 145 }));
  await askHost(program.page, 'stopDrag');
  // Moves the cursor after the release, to show that the window no longer follows.
  await program.standin.setCursor(500, 500);
  expect(savedConfig().bounds).toEqual({ x: 250, y: 145, width: 1180, height: 820 });
  expect((await mainWindow()).bounds).toMatchObject({ x: 250, y: 145 });
});

test('maximising fills what the task bar leaves free; a short drag keeps it, a longer one ends it', async () => {
  const before = (await mainWindow()).bounds;
  // Both calls are sent without waiting. If the second counted as a press of its own, it would end
  // the maximising and give false.
  const twice = [askHost(program.page, 'maximize'), askHost(program.page, 'maximize')];
  expect(await Promise.all(twice)).toEqual([true, true]);
  expect((await mainWindow()).bounds).toEqual({ x: 0, y: 0, width: 1920, height: 1040 });

  // The border lies between these two distances: 6 pixels still keep the window maximised, 7 end
  // it.
  for (const [distance, stays] of [
    [6, true],
    [7, false],
  ] as const) {
    // The cursor must be back at the origin before the drag starts, or the second round would move
    // by one pixel instead of seven.
    await program.standin.setCursor(0, 0);
    await askHost(program.page, 'startDrag');
    await program.standin.setCursor(distance, 0);
    // Waits until the window has followed; a release sent sooner could come before the movement
    // was noticed.
    await eventually(async () => expect((await mainWindow()).bounds.x).toBeGreaterThanOrEqual(distance));
    await askHost(program.page, 'stopDrag');
    await eventually(() => expect(savedConfig().isWorkAreaMaximized).toBe(stays));
  }
  // Two presses in quick succession count as one.
  await eventually(async () => {
    // The drag has ended the maximised state, so a first press brings it back and gives true. The
    // loop presses on until one counts as the next press, gives false and restores the bounds from
    // before.
    expect(await askHost(program.page, 'maximize')).toBe(false);
    expect((await mainWindow()).bounds).toEqual(before);
  });
});

test('the lock holds the place until a new event is called for from anywhere', async () => {
  const { bounds } = await mainWindow();
  await program.standin.clickMenu('고정 잠금 (Alt+L)');
  expect(await menuLabels()).toContain('🔓 창 위치·크기 잠금 해제 (Alt+L)');
  // Locked means fixed in place and size, yet the window still takes clicks.
  expect(await mainWindow()).toMatchObject({ isMovable: false, isResizable: false, ignoresMouse: false });
  // Dragging, a demand for more width and maximising are tried in turn, and none may change the
  // bounds.
  await askHost(program.page, 'startDrag');
  await program.standin.setCursor(300, 300);
  expect(await askHost(program.page, 'ensureMinWindowSize', { width: 1900 })).toBe(false);
  expect(await askHost(program.page, 'maximize')).toBe(false);
  expect((await mainWindow()).bounds).toEqual(bounds);

  await program.standin.pressShortcut('Alt+N');
  // The page heard of the lock, then of its release, then of the shortcut. The order matters: the
  // window is free again before the new event is asked for.
  await eventually(async () => expect(await heard()).toEqual([true, false, 'new-event']));
  expect((await mainWindow()).isMovable).toBe(true);
});

test('the mini widget goes to the right edge and back', async () => {
  const { bounds } = await mainWindow();
  expect(await askHost(program.page, 'setMiniWidgetMode', true)).toBe(true);
  // With a width of 430 on a screen of 1920, the place 1474 leaves 16 pixels to the right edge.
  // The smallest size shrinks as well, since the usual 540 is wider than the widget.
  expect(await mainWindow()).toMatchObject({
    bounds: { x: 1474, width: 430, height: 820 },
    minimumSize: [360, 480],
  });
  expect(await askHost(program.page, 'setMiniWidgetMode', false)).toBe(false);
  expect(await mainWindow()).toMatchObject({ bounds, minimumSize: [540, 560] });
});

test('a document opened from the mini widget leaves it as small as it was', async () => {
  const widget = { x: 1474, width: 430 };
  const isAt = (bounds: object) =>
    eventually(async () => expect((await mainWindow()).bounds).toMatchObject(bounds));
  // Uses the page's own function and not the message to the host, because the page has to remember
  // that it was a widget when the document closes.
  await program.page.evaluate('toggleMiniWidgetMode(true)');
  await isAt(widget);
  await program.page.evaluate(`closeModal('event-modal'); openInAppPrintWindow()`);
  await isAt({ width: 1020 });
  await program.page.evaluate(`closeModal('inapp-a4-viewer-modal')`);
  await isAt(widget);
  // Returns to the full calendar for the tests that follow.
  await program.page.evaluate('toggleMiniWidgetMode(false)');
});

test('links leave for the browser, documents get a window without the bridge, the page stays', async () => {
  // The wait for the popup is set up together with the opening, so the event can't slip past.
  const [paper] = await Promise.all([
    program.page.waitForEvent('popup'),
    program.page.evaluate(() => window.open('')?.document.write('<title>견적서</title>')),
  ]);
  // The new window shows the document but has no calendarApp, so it can't send messages to the
  // host.
  expect(await paper.evaluate(() => [document.title, 'calendarApp' in globalThis])).toEqual([
    '견적서',
    false,
  ]);
  const { windows } = await program.standin.records();
  expect(windows.find((window) => window.title === '견적서')).toMatchObject({
    frame: true,
    bounds: { width: 980, height: 920 },
  });
  await paper.close();

  // The void keeps the window handle from becoming the result, which would have to be carried over
  // to the test.
  await program.page.evaluate(() => void window.open('https://example.com/map'));
  await program.page.evaluate(() => void window.open('tel:0212345678'));
  // A scheme that isn't let through is answered with ok: false; the web address after it passes,
  // and the spaces around it are gone in the record below.
  expect(await askHost(program.page, 'openExternalUrl', 'ftp://example.com')).toMatchObject({ ok: false });
  expect(await askHost(program.page, 'openExternalUrl', ' https://example.com/shop ')).toEqual({ ok: true });
  for (const address of ['file:///etc/hostname', 'https://example.com/away']) {
    // Tries to leave the page and then waits 300 ms. Had the page really gone, its script would
    // have ended with it and no answer would come.
    const page = program.page.evaluate((url) => {
      location.href = url;
      return new Promise((resolve) => setTimeout(resolve, 300, 'still here'));
    }, address);
    expect(await page).toBe('still here');
  }
  const left = async () => (await program.standin.records()).shell.map(({ target }) => target);
  // The complete list in order: neither the ftp nor the file address was handed to the system,
  // while the web page the calendar refused to go to was.
  await expect
    .poll(left)
    .toEqual([
      'https://example.com/map',
      'tel:0212345678',
      'https://example.com/shop',
      'https://example.com/away',
    ]);

  // The reload is put off by a timer, so that evaluate can return before its page is replaced.
  await Promise.all([
    program.page.waitForEvent('load'),
    program.page.evaluate(() => setTimeout(() => location.reload())),
  ]);
  // The reload has removed the list and the listeners.
  await listen();
});

test('closing hides the calendar; the tray and a second start bring it back', async () => {
  // Closing the window leaves the process running, which is why the tray can still bring it back.
  await program.standin.closeWindow((await mainWindow()).id);
  expect((await mainWindow()).isVisible).toBe(false);
  await program.standin.clickTray();
  expect(await mainWindow()).toMatchObject({ isVisible: true, isFocused: true });
  await program.standin.pressShortcut('Alt+C');
  expect((await mainWindow()).isVisible).toBe(false);

  // A second start on the same folder ends itself, and the program already running shows its
  // window instead.
  await expect(startProgram({ userDataDir: folder })).rejects.toThrow('ended at its start');
  await expect.poll(mainWindow).toMatchObject({ isVisible: true, isFocused: true });
});

test('place, pin, lock and opacity are there again after a real end', async () => {
  await program.standin.clickMenu('자동 실행');
  const { tray, loginItems } = await program.standin.records();
  expect(tray?.menu.find((item) => item.type === 'checkbox')).toMatchObject({ checked: true });
  expect(loginItems).toHaveLength(1);
  await program.standin.clickMenu('항상 위 고정 켜기');
  // The level for a pinned window without the lock; after the restart, with the lock on too,
  // 'floating' is expected.
  expect((await mainWindow()).level).toBe('screen-saver');
  expect(await askHost(program.page, 'setOpacity', 0.5)).toBe(0.5);
  await askHost(program.page, 'setClickThrough', true);
  const { bounds } = await mainWindow();
  // The program may be gone before it can answer the click, so a rejected call is no failure here.
  await program.standin.clickMenu('달력 완전 종료').catch(() => {});
  await program.stop();

  await start();
  await eventually(async () =>
    expect(await mainWindow()).toMatchObject({ bounds, level: 'floating', opacity: 0.5, isMovable: false }),
  );
  expect(await menuLabels()).toContain('📌 항상 위 고정 해제');
});

test('quitting asks first while a form or a note holds what was typed', async () => {
  // The count grows with each question asked, which is why one is expected first and two later.
  const asked = async () =>
    (await program.standin.records()).dialogs.filter(({ kind }) => kind === 'message');
  await program.page.getByRole('button', { name: '+ 새 일정' }).click();
  await program.page.fill('#evt-title', '반쯤 쓴 일정');
  // The answer must be laid ready before the click that brings up the question. Answer 1 stays in
  // the program, answer 0 quits.
  await program.standin.answerDialog({ response: 1 });
  await program.standin.clickMenu('달력 완전 종료');
  await eventually(async () => expect(await asked()).toHaveLength(1));
  expect(await program.page.inputValue('#evt-title')).toBe('반쯤 쓴 일정');
  // Drops the half-written event, so the next question can come from the note alone.
  await program.page.keyboard.press('Escape');
  await program.page.click('#app-confirm-ok');
  await program.page.fill('#quick-memo-input', '열쇠 받아오기');
  await program.standin.answerDialog({ response: 1 });
  await program.standin.clickMenu('달력 완전 종료');
  await eventually(async () => expect(await asked()).toHaveLength(2));
  await program.standin.answerDialog({ response: 0 });
  await program.standin.clickMenu('달력 완전 종료').catch(() => {});
  // An exit code of 0 shows an orderly end and not a crash.
  expect(await program.exitCode()).toBe(0);
  await start();
});

/**
 * The few globals of the page that the helpers below use.
 */
interface Page {
  state: { events: { title: string; updated_at?: string }[] };
  saveStoreLocally(): void;
}
const titles = () =>
  program.page.evaluate(() => (globalThis as unknown as Page).state.events.map((event) => event.title));
/**
 * Changes the first event in place, stamps it with the present time and saves. The title is passed
 * as an argument, because the function runs in the page.
 */
const rename = (title: string) =>
  program.page.evaluate((text) => {
    const { state, saveStoreLocally } = globalThis as unknown as Page;
    Object.assign(state.events[0]!, { title: text, updated_at: new Date().toISOString() });
    saveStoreLocally();
  }, title);

test('a power cut as soon as a change is saved loses nothing, damaged files neither', async () => {
  // Waits for the data to load after the restart; rename needs a first event to work on.
  await eventually(async () => expect(await titles()).toHaveLength(1));
  await rename('간판 실측 10시');
  // Waits for the save and then kills the process, so nothing can be written at an orderly close.
  await run(program.page, 'saveStoreLocally', true);
  await program.kill();

  // Leaves a config that breaks off in the middle and removes the browser's own storage, so the
  // event has to be found without either.
  await start(() => {
    fs.writeFileSync(dataFile('config'), '{"bounds":');
    // Nor had the browser written the workspace's code to disk yet.
    fs.rmSync(path.join(folder, 'Default/Local Storage'), { recursive: true });
  });
  await eventually(async () => expect(await titles()).toEqual(['간판 실측 10시']));
  await askHost(program.page, 'saveConfig', { theme: 'night' });
  // The unreadable file is kept under another name with its content unchanged, although a new
  // config has been saved.
  expect(fs.readFileSync(`${dataFile('config')}.damaged`, 'utf8')).toBe('{"bounds":');
  await program.stop();

  const store = dataFile('store');
  await start(() => {
    // Now the store itself breaks off in the middle of an event, and the title must still come
    // back.
    fs.writeFileSync(store, '{"events":[{"ti');
    // This config is valid JSON, but its bounds are null. The start must cope with that, since it
    // waits for a visible window.
    fs.writeFileSync(dataFile('config'), JSON.stringify({ ...savedConfig(), bounds: null }));
  });
  await eventually(async () => expect(await titles()).toEqual(['간판 실측 10시']));
  await eventually(() => expect(fs.readFileSync(`${store}.damaged`, 'utf8')).toBe('{"events":[{"ti'));
});

test('a shutdown of Windows waits until the last change is in the store file', async () => {
  // The end of the session is asked for right after the change, without waiting for the store
  // file.
  await rename('퇴근 직전의 일');
  expect(await program.standin.askToEndSession((await mainWindow()).id)).toBe(true);
  await program.exitCode();
  // Read after the process has ended, so it shows what really reached the disk.
  expect(JSON.parse(fs.readFileSync(dataFile('store'), 'utf8')).events).toMatchObject([
    { title: '퇴근 직전의 일' },
  ]);
  // The hook after each test still needs a running program.
  await start();
});
