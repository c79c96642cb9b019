import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import type { ArrivalTarget, CalendarApp, NativeNotifyRequest } from '../main/channels';
import { askHost } from './bridge';
import { eventually } from './eventually';
import { anEvent, USERS } from './fixtures';
import { run } from './page';
import { type Program, startProgram } from './program';

let program: Program;
let calendar: number;

type Listener = { calendarApp: CalendarApp; opened: ArrivalTarget[] };
/**
 * The function runs inside the page and sees no variable of this file, so the list hangs on the
 * page's global object.
 */
const forgetOpened = () =>
  program.page.evaluate(() => {
    (globalThis as unknown as Listener).opened = [];
  });
/** The page is told of it a moment after the click. */
async function expectOpened(target: Partial<ArrivalTarget>) {
  // An array of one target matches only a list of exactly one, so a notice that opens twice fails.
  // Fields that are not named in `target` are not compared.
  await expect
    .poll(() => program.page.evaluate(() => (globalThis as unknown as Listener).opened))
    .toMatchObject([target]);
  await forgetOpened();
}

beforeAll(async () => {
  program = await startProgram();
  // No other window exists yet, so the first one is the calendar. Its id tells it apart from the
  // toast in `look`.
  calendar = await eventually(async () => {
    const [window] = (await program.standin.records()).windows;
    expect(window?.isVisible).toBe(true);
    return window!.id;
  });
  // The list has to exist before the listener is added, which pushes into whatever list is there
  // at the time of the click.
  await forgetOpened();
  await program.page.evaluate(() => {
    const page = globalThis as unknown as Listener;
    page.calendarApp.onArrivalNotificationOpen((target) => page.opened.push(target));
  });
});
afterAll(() => program?.stop());
beforeEach(() => program.standin.focusWindow(calendar));

const notify = async (request: NativeNotifyRequest) =>
  expect(await askHost(program.page, 'notifyNative', request)).toEqual({ ok: true });
const look = async () => {
  const { windows, notifications } = await program.standin.records();
  return {
    calendar: windows.find(({ id }) => id === calendar)!,
    toast: windows.find(({ id }) => id !== calendar),
    notifications,
  };
};

it('a message appears in the corner while the calendar is out of sight, else as a notification', async () => {
  const message = {
    kind: 'dm',
    title: '새 쪽지',
    body: '입금 확인 부탁드립니다',
    sender: '이경리',
    memoId: 'm1',
  };
  await notify(message);
  await notify({ title: '⏰ 일정 10분 전 알림' });
  const inSight = await look();
  expect(inSight.toast).toBeUndefined();
  expect(inSight.notifications.map(({ title }) => title)).toEqual(['새 쪽지', '⏰ 일정 10분 전 알림']);

  // With the focus taken from the calendar, a request with an empty kind still becomes the third
  // notification, while the chat message after it gets the card.
  await program.standin.focusWindow(0);
  await notify({ kind: '', title: '⏰ 일정 5분 전 알림' });
  expect((await look()).notifications).toHaveLength(3);
  await notify({ ...message, kind: 'chat', chatTarget: '이경리' });
  const { toast, calendar: behind } = await look();
  // The card lies above other windows but leaves the focus where it was, so it does not interrupt
  // typing.
  expect(toast).toMatchObject({
    isVisible: true,
    isFocused: false,
    level: 'screen-saver',
    bounds: { x: 1540, y: 896, width: 364, height: 128 },
  });
  expect(behind.isFlashing).toBe(true);

  // Each notification opens what it is about, also when something newer has come.
  await program.standin.clickNotification('새 쪽지');
  // The chat card came last, yet the click opens the older note m1. It also hides the card and
  // ends the flashing.
  const { toast: hidden, calendar: inFront } = await look();
  expect(hidden?.isVisible).toBe(false);
  expect(inFront).toMatchObject({ isFocused: true, isFlashing: false });
  await expectOpened({ kind: 'dm', sender: '이경리', memoId: 'm1' });
});

it('a click on the alert before a job opens that job, also after a message has come', async () => {
  const { page } = program;
  const job = anEvent({ title: '간판나라 현수막 시공' });
  // The job is stored first, since the alert carries only its id.
  await run(page, 'batchUpsertToCloud', 'cal_events', [job]);
  await notify({ title: '⏰ 일정 30분 전 알림', eventId: job.id });
  await notify({ kind: 'chat', title: '새 채팅', chatTarget: '이경리' });
  await program.standin.clickNotification('30분 전');
  await eventually(async () => expect(await page.inputValue('#evt-title')).toBe(job.title));
  await run(page, 'closeModal', 'event-modal');
  // The click also reaches the listener; left in the list, its target would make the next
  // `expectOpened` find two.
  await forgetOpened();
});

it('what came for one user is no longer listed when the next one logs in', async () => {
  const { page } = program;
  await run(page, 'batchUpsertToCloud', 'cal_users', [USERS.staff]);
  await notify({ kind: 'dm', title: '새 쪽지', body: '급여 이야기' });
  await run(page, 'openLoginModal');
  await page.selectOption('#login-user-select', USERS.staff.id);
  await page.click('#btn-do-login');
  // The whole list must be empty, including what the earlier tests left there.
  await eventually(async () => expect((await look()).notifications).toEqual([]));
});

it('the card in the corner shows texts as they are and unlocks the calendar when it is opened', async () => {
  // The calendar is locked first, so that `isMovable: true` further down proves that opening the
  // card has unlocked it.
  await askHost(program.page, 'setClickThrough', true);
  // The emoji takes two UTF-16 units and `slice` removes the second, which leaves half a
  // character. Such a text must not keep the next card from appearing.
  await notify({ kind: 'chat', title: '먼저 온 것', body: '잘린 😀'.slice(0, -1) });
  await notify({ kind: 'chat', title: `<b>"A&B"</b>`, body: `'사진' <img src=x>`, sender: '김현장' });
  const card = await program.waitForWindow('data:');
  await card.waitForSelector('text=실시간 채팅 · 김현장');
  // Had the page read the texts as markup, the tags would be missing from what is read here.
  expect(await card.locator('h1, p').allTextContents()).toEqual([`<b>"A&B"</b>`, `'사진' <img src=x>`]);
  expect(await card.evaluate(() => 'calendarApp' in globalThis)).toBe(false);

  await card.click('text=열기 · 답장 ↗');
  await eventually(async () => {
    const { calendar: window, toast } = await look();
    expect(window).toMatchObject({ isFocused: true, isMovable: true });
    expect(toast).toMatchObject({ isVisible: false });
  });
  // The request named a sender but no chat target, so the chat with everybody is opened.
  await expectOpened({ kind: 'chat', chatTarget: 'ALL' });
});

it('a card goes with its close link; the next one has its full time, and the boss more of it', async () => {
  // The calendar has the focus here, so without `forceCornerToast` this would not come as a card.
  await notify({ forceCornerToast: true, title: '새 소식' });
  const card = await program.waitForWindow('data:');
  await card.waitForSelector('text=새 소식');
  await card.click('text=✕');
  await eventually(async () => expect((await look()).toast?.isVisible).toBe(false));

  // The first card was closed before its time was up. If its timer went on, it would hide this
  // second card too early, before the nine seconds that the boss's card must exceed.
  const started = performance.now();
  await notify({ forceCornerToast: true, isBoss: true, title: '💌 소식' });
  await eventually(async () => expect((await look()).toast?.isVisible).toBe(false));
  expect(performance.now() - started).toBeGreaterThan(9000);
});
