import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest';
import type { AiPopoutPayload, CalendarApp, ChatPopoutPayload, EventMethod } from '../main/channels';
import { simpleHash } from '../src/people/screen-lock/lock';
import { askHost } from './bridge';
import { eventually } from './eventually';
import { clickToClose, rowsOn, run } from './page';
import { type Program, startProgram } from './program';

/**
 * The program gets this as its TMPDIR, so that whatever its windows leave behind can be looked for
 * after each test.
 */
const temporary = fs.mkdtempSync(path.join(os.tmpdir(), 'popouts-'));
let program: Program;
const EVENTS: EventMethod[] = [
  'onAiPopoutCommand',
  'onAiPopoutAction',
  'onAiPopoutClosed',
  'onChatPopoutSend',
  'onChatPopoutRoom',
  'onChatPopoutAction',
  'onChatPopoutClosed',
];

type Listener = { calendarApp: CalendarApp; heard: unknown[][] };
/** The chat's window reports each key and who is looking at it. */
const REPORTS = ['write', 'focus', 'turn'];
/**
 * An entry is the event's name and its payload. A payload may be undefined, as it is when a window
 * closes, and then it is no report.
 */
const isReport = ([, payload]: unknown[]) =>
  REPORTS.includes((payload as { special?: string } | undefined)?.special ?? '');

/** The calendar's page has been told exactly this since the last question. */
async function expectHeard(...expected: unknown[][]) {
  const heard = async () =>
    (await program.page.evaluate(() => (globalThis as unknown as Listener).heard)).filter(
      (each) => !isReport(each),
    );
  // Messages arrive some time after the click that causes them, so the list is polled. It has to
  // match in full and in order: one message too many fails as well.
  await eventually(async () => expect(await heard()).toEqual(expected));
  await forget();
}
const forget = () =>
  program.page.evaluate(() => {
    // The listeners look up `heard` anew at each push, so a fresh array can take the old one's
    // place without registering them again.
    (globalThis as unknown as Listener).heard = [];
  });

beforeAll(async () => {
  program = await startProgram({ env: { TMPDIR: temporary } });
  // The function runs in the page and can't see this module's constants, so the names are handed
  // over as an argument.
  await program.page.evaluate((events) => {
    const page = globalThis as unknown as Listener;
    page.heard = [];
    for (const event of events) {
      page.calendarApp[event]((payload: unknown) => page.heard.push([event, payload]));
    }
  }, EVENTS);
});
afterAll(async () => {
  // The program is stopped before its temporary folder is removed from under it.
  await program?.stop();
  fs.rmSync(temporary, { recursive: true, force: true });
});
/**
 * Displays stand side by side, each starting where the ones before it end: `desk(1920, 1366)` puts
 * them at x 0 and x 1920.
 */
const desk = (...widths: number[]) =>
  program.standin.setDisplays(
    widths.map((width, index) => ({
      bounds: { x: widths.slice(0, index).reduce((sum, each) => sum + each, 0), y: 0, width, height: 1080 },
    })),
  );
// Back to a single display, as a test may have added another.
beforeEach(() => desk(1920));
/** A window that was closed is among the pages for a moment longer. */
const areClosed = () =>
  eventually(() => expect(program.pages().filter((page) => page.url().includes('popout_'))).toEqual([]));
afterEach(async () => {
  await askHost(program.page, 'closeAiPopout');
  await askHost(program.page, 'closeChatPopout');
  await areClosed();
  // Checked only after the windows are gone, since their files need not be gone any earlier.
  expect(fs.readdirSync(temporary).filter((name) => name.includes('popout'))).toEqual([]);
  // Closing the windows is itself reported; without this the next test would find those messages
  // in its list.
  await forget();
});

const windowOf = async (title: string) => {
  const { windows } = await program.standin.records();
  // Despite the `!` this is undefined when no window has the title, and one test waits for exactly
  // that.
  return windows.find((window) => window.title.includes(title))!;
};
const saved = async () => (await askHost(program.page, 'getConfig'))!;

async function openAi(payload: AiPopoutPayload = {}): Promise<Page> {
  // The exact answer also proves that the window is new: one that was already open would answer
  // with `reused: true`.
  expect(await askHost(program.page, 'openAiPopout', payload)).toEqual({ ok: true });
  const page = await program.waitForWindow('ai_sec_popout_');
  await page.waitForSelector('.popout-bar');
  return page;
}
async function openChat(payload: ChatPopoutPayload = {}): Promise<Page> {
  expect(await askHost(program.page, 'openChatPopout', payload)).toEqual({ ok: true });
  const page = await program.waitForWindow('office_chat_popout_');
  await page.waitForSelector('.popout-bar');
  return page;
}

const vendors = (chosen: string) => `<select data-ais-mirror-id="m_2">
  ${['온누리상사', '미르치과'].map((name) => `<option${name === chosen ? ' selected' : ''}>${name}</option>`)}
</select>`;

it('the assistant outside the calendar sends back commands, clicks and choices', async () => {
  const page = await openAi({
    title: '비서 <b>',
    chipsHtml: '<button class="ais-chip" data-cmd="오늘 일정 알려줘">📅 오늘</button>',
    messagesHtml: `<div class="ais-ev-item" data-ais-mirror-id="m_1"><b>[09:00]</b> 간판 시공</div>
      ${vendors('온누리상사')}<input data-ais-mirror-id="m_3" value="2026-03-10">`,
  });
  // The title is shown as text without its angle brackets, so `<b>` leaves a plain `b`.
  expect(await page.locator('h1').textContent()).toBe('비서 b 독립창');

  const input = page.locator('.popout-composer input');
  await input.fill('쓰다 만 글');
  await page.click('text=📅 오늘');
  // Running a chip's command also drops what was half written.
  expect(await input.inputValue()).toBe('');
  await input.fill('  미수금 보여줘 ');
  await input.press('Enter');
  // The first Enter has emptied the field, so the second sends nothing: the list below has this
  // command once, and trimmed.
  await input.press('Enter');
  await page.selectOption('select', '미르치과');
  await page.fill('[data-ais-mirror-id=m_3]', '2026-04-02');
  await page.click('text=[09:00]');
  await page.click('text=🧹');
  // Each change sends the values of all mirrored fields, not just its own. The first message
  // therefore still has the old date, and the second has the new vendor as well as the new date.
  const chosen = { m_2: '미르치과', m_3: '2026-03-10' };
  const selectVals = { ...chosen, m_3: '2026-04-02' };
  await expectHeard(
    ['onAiPopoutCommand', '오늘 일정 알려줘'],
    ['onAiPopoutCommand', '미수금 보여줘'],
    ['onAiPopoutAction', { selectOnly: true, selectVals: chosen }],
    ['onAiPopoutAction', { selectOnly: true, selectVals }],
    ['onAiPopoutAction', { actId: 'm_1', selectVals }],
    ['onAiPopoutAction', { special: 'clear' }],
  );

  // A change of the conversation keeps the choice; one of the face leaves the conversation alone.
  await askHost(program.page, 'syncAiPopout', { messagesHtml: `<p>새 답</p>${vendors('온누리상사')}` });
  await page.waitForSelector('text=새 답');
  const headerAvatarSrc = 'data:image/gif;base64,R0lGODlhAQABAAAAACw=';
  await askHost(program.page, 'syncAiPopout', { headerAvatarSrc });
  await page.waitForSelector(`img[src="${headerAvatarSrc}"]`);
  // The new markup marks 온누리상사 as selected, yet the user's 미르치과 stays.
  expect(await page.locator('select').inputValue()).toBe('미르치과');
  expect(await page.locator('text=새 답').count()).toBe(1);
});

it('a spoken command is run like a written one', async () => {
  const page = await openAi();
  await page.evaluate(() => {
    class Recognition {
      onresult = (_event: object) => {};
      onend = () => {};
      start() {}
      stop() {
        this.onresult({ results: [[{ transcript: ' 내일 일정 ' }]] });
        this.onend();
      }
    }
    Object.assign(globalThis, { webkitSpeechRecognition: Recognition });
  });
  await page.click('text=🎤');
  await page.click('text=⏹️');
  await page.waitForSelector('text=🎤');
  await expectHeard(['onAiPopoutCommand', '내일 일정']);
});

it('Enter ends a Korean syllable before it sends anything', async () => {
  // Both windows are open before the loop starts, so that one list at the end covers the two of
  // them.
  for (const [page, field] of [
    [await openAi(), 'input:not([hidden])'],
    [await openChat(), 'textarea'],
  ] as const) {
    // Composing a syllable can't be done with ordinary key presses, so the protocol of the
    // browser's developer tools is used.
    const keyboard = await page.context().newCDPSession(page);
    await page.focus(field);
    await keyboard.send('Input.imeSetComposition', { text: '간판', selectionStart: 2, selectionEnd: 2 });
    // The system's input method keeps the key: the page sees that it went down, and no character.
    await keyboard.send('Input.dispatchKeyEvent', {
      type: 'rawKeyDown',
      key: 'Enter',
      windowsVirtualKeyCode: 229,
    });
    // The Enter that belonged to the composition has sent nothing: the text is still there.
    expect(await page.inputValue(field)).toBe('간판');
    // Commits the composed text in place of the composition, so it stands there once. Only the
    // next Enter is a real one.
    await keyboard.send('Input.insertText', { text: '간판' });
    await page.keyboard.press('Enter');
    expect(await page.inputValue(field)).toBe('');
  }
  const sent = { room: 'ALL', text: '간판', edit: expect.any(Number) };
  await expectHeard(['onAiPopoutCommand', '간판'], ['onChatPopoutSend', sent]);
});

it('no code and no link in mirrored markup gets anywhere', async () => {
  // If any of the markup below ran, this command would reach the calendar and break the exact list
  // at the end. Inside this test the name hides the imported `run`.
  const run = "calendarApp.sendAiPopoutCommand('잡았다')";
  const messagesHtml = `<img src="x" onerror="${run}"><button onclick="${run}">누르기</button>
    <svg onload="${run}"></svg><script>${run}</script><iframe srcdoc="<script>top.${run}</script>"></iframe>
    <a href="https://example.invalid/">바깥</a><a href="javascript:${run}">코드</a>
    <a href="https://example.invalid/" target="_blank">새 창</a>`;
  // Not awaited yet, so that the markup arrives by way of the sync during the opening.
  const opening = openAi();
  // The conversation goes on while the window is still being made.
  await askHost(program.page, 'syncAiPopout', { messagesHtml });
  const page = await opening;
  const address = page.url();
  for (const name of ['누르기', '코드', '새 창', '바깥']) await page.click(`text=${name}`);
  expect(page.url()).toBe(address);
  await page.fill('input', '끝');
  await page.click('text="실행"');
  await expectHeard(['onAiPopoutCommand', '끝']);
  const { windows, shell } = await program.standin.records();
  // The calendar and the assistant: the link with `_blank` has opened no third window, and none
  // was passed on to the system's browser.
  expect(windows).toHaveLength(2);
  expect(shell.filter(({ call }) => call === 'openExternal')).toEqual([]);
});

it("the assistant's window comes back on the screen when it is let go or its display is gone", async () => {
  await desk(1920, 1366);
  let page = await openAi({ title: '명령 비서' });
  const { id, bounds } = await windowOf('명령 비서');
  await program.standin.moveWindow(id, { x: 1700, y: 900 });
  // Let go at y 900, the window is moved up until its lower edge is at 1040. Its x stays at 1700,
  // though it may reach over the seam at 1920 onto the second display.
  const onTheSeam = { ...bounds, x: 1700, y: 1040 - bounds.height };
  expect((await windowOf('명령 비서')).bounds).toEqual(onTheSeam);
  expect((await saved()).aiPopoutBounds).toEqual(onTheSeam);

  await program.standin.moveWindow(id, { x: 2600, y: 100 });
  await desk(1920);
  // The window stood at x 2600, on the display that is now gone. It is moved left just far enough
  // to end at 1920, and y 100 remains.
  const pulledBack = { ...bounds, x: 1920 - bounds.width, y: 100 };
  expect((await windowOf('명령 비서')).bounds).toEqual(pulledBack);

  // Asked for again, it is the same window; closed and opened, it stands where it stood, pinned anew.
  expect(await askHost(program.page, 'openAiPopout', {})).toEqual({ ok: true, reused: true });
  await page.click('text=📌 고정');
  await page.waitForSelector('text=📌 해제');
  // Unpinned, the window no longer floats above others. The pin is not remembered: opened again
  // below, it is `floating` once more, while its place is kept.
  await eventually(async () => expect((await windowOf('명령 비서')).level).toBe('normal'));
  await page.click('text=✕');
  await expectHeard(['onAiPopoutClosed', undefined]);
  page = await openAi({ title: '명령 비서' });
  expect(await windowOf('명령 비서')).toMatchObject({ bounds: pulledBack, level: 'floating', frame: false });
  await page.click('text=🎯 복구');
  await eventually(async () =>
    expect((await windowOf('명령 비서')).bounds).toEqual({ ...bounds, x: 728, y: 180 }),
  );
  // Drops whatever was heard since the window was reopened, so that the next check is about Escape
  // alone.
  await forget();
  // The window closes before the key is released.
  await page.keyboard.press('Escape').catch(() => {});
  await expectHeard(['onAiPopoutClosed', undefined]);
});

it('the chat outside the calendar shows its rooms, and enlarges its pictures', async () => {
  const picture = 'data:image/gif;base64,R0lGODlhAQABAAAAACw=';
  const page = await openChat({
    roomsHtml: '<button data-pop-room="김현장">김현장</button><button data-pop-room="">＋</button>',
    noticeHtml: '📢 월요일 집합',
    messagesHtml: `<img class="chat-attached-img" src="${picture}" width="50" height="50">`,
  });
  await page.click('text=김현장');
  // A slow calendar takes its time to open the room: until then, nothing that is typed goes to the last one.
  const input = page.locator('#office-chat-input');
  expect(await input.isEditable()).toBe(false);
  const draft = { text: '쓰다 만 말', picture: '' };
  // This sync still belongs to the room that was left. It must not unlock the field or show its
  // label, which is why 옛 화면 is counted below.
  await askHost(program.page, 'syncChatPopout', { room: 'ALL', draft, edit: 0, onlineLabel: '옛 화면' });
  // The sync for the chosen room unlocks the field and brings that room's draft.
  await askHost(program.page, 'syncChatPopout', { room: '김현장', draft, edit: 1 });
  await eventually(async () => expect(await input.isEditable()).toBe(true));
  expect([await input.inputValue(), await page.getByText('옛 화면').count()]).toEqual(['쓰다 만 말', 0]);
  // With the field emptied, the click on 전송 further down sends nothing, and no `onChatPopoutSend`
  // is expected.
  await input.fill('');
  await page.click('text=＋');
  await page.click('.chat-attached-img');
  await page.click('img[alt="확대"]');
  expect(await page.locator('img[alt="확대"]').count()).toBe(0);
  await page.click('text=전송');
  await clickToClose(page, 'text=↩️ 달력으로');
  await eventually(async () => expect(await windowOf('멤버 채팅')).toBeUndefined());
  await expectHeard(
    ['onChatPopoutRoom', '김현장'],
    ['onChatPopoutRoom', 'ALL'],
    ['onChatPopoutAction', { special: 'dock' }],
    ['onChatPopoutClosed', undefined],
  );
  // Docking brings the chat back as a panel in the calendar, which would otherwise stay open for
  // the next tests.
  await run(program.page, 'toggleOfficeChatPanel', false);
});

it('words, pictures and quotes stay in the room in which they were begun, in the panel and outside', async () => {
  const { page } = program;
  const said = async () => (await rowsOn(page, 'memos')).filter(({ scope }) => scope === 'chat');
  // Earlier tests may have left chat messages in the shared program, so only those added from here
  // on are compared.
  const earlier = (await said()).length;
  const messages = async () =>
    (await said())
      .slice(0, -earlier || undefined)
      .map(({ title, content, image_data }) => [
        JSON.parse(title!).toName,
        content,
        Boolean(image_data),
        JSON.parse(title!).replyTo?.text,
      ]);
  await run(page, 'openOfficeChatToTarget', '김현장');
  await page.fill('#office-chat-input', '단가는 우리끼리');
  await run(page, 'openOfficeChatPopout');
  const chat = await program.waitForWindow('office_chat_popout_');
  const input = chat.locator('#office-chat-input');
  // The draft begun in the panel has moved to the window, and the words typed next are added to
  // it.
  await eventually(async () => expect(await input.inputValue()).toBe('단가는 우리끼리'));
  await input.press('End');
  await chat.keyboard.type(' 압시다');

  // The picture is being read while the rooms change.
  await chat.setInputFiles('input[type=file]', 'assets/manual-chat.webp');
  await run(page, 'selectOfficeChatTarget', 'ALL');
  // An empty field shows that the other room is in place; writing sooner would add to the wrong
  // draft.
  await eventually(async () => expect(await input.inputValue()).toBe(''));
  await input.fill('모두 수고하셨습니다');
  await input.press('Enter');
  await eventually(async () => expect(await messages()).toHaveLength(1));
  // The newest message is first, so this quotes the one just sent to everyone.
  await run(page, 'setOfficeChatReplyTarget', (await said())[0]!.id);
  await chat.waitForSelector('#office-chat-reply-bar');

  await run(page, 'selectOfficeChatTarget', '김현장');
  // The picture was chosen in this room and has to turn up here, although another room was open
  // while it was read.
  await chat.waitForSelector('#office-chat-img-preview');
  expect(await input.inputValue()).toBe('단가는 우리끼리 압시다');
  // The quote was begun in the room for all and must not follow into this one.
  expect(await chat.locator('#office-chat-reply-bar').count()).toBe(0);
  await input.press('Enter');
  await eventually(async () => expect(await input.inputValue()).toBe(''));
  await chat.click('[data-pop-room="ALL"]');
  await eventually(async () => expect(await input.isEditable()).toBe(true));
  await clickToClose(chat, 'text=↩️ 달력으로');
  await page.waitForSelector('#office-chat-panel:not([hidden])');
  // Nothing is quoted anew here: the first row expected below has a `replyTo` because the quote
  // waited in this room, even from the window to the panel.
  await page.fill('#office-chat-input', '내일 봬요');
  await page.press('#office-chat-input', 'Enter');
  await eventually(async () =>
    expect(await messages()).toEqual([
      ['전체 멤버', '내일 봬요', false, '모두 수고하셨습니다'],
      ['김현장', '단가는 우리끼리 압시다', true, undefined],
      ['전체 멤버', '모두 수고하셨습니다', false, undefined],
    ]),
  );
  await run(page, 'toggleOfficeChatPanel', false);
});

it('what is read in the chat outside the calendar is read', async () => {
  const { page } = program;
  await run(page, 'openOfficeChatToTarget', 'ALL');
  await run(page, 'openOfficeChatPopout');
  const chat = await program.waitForWindow('office_chat_popout_');
  // Sets what the page is told about its focus and fires the matching event, so the test decides
  // whether somebody is looking.
  const look = (isLooking: boolean) =>
    chat.evaluate((isLooking) => {
      document.hasFocus = () => isLooking;
      dispatchEvent(new Event(isLooking ? 'focus' : 'blur'));
    }, isLooking);
  const readers = async () => {
    const memo = (await rowsOn(page, 'memos')).find(({ id }) => id === message.id);
    return JSON.parse(memo!.title!).readBy;
  };
  const created_at = new Date().toISOString();
  const message = { id: crypto.randomUUID(), scope: 'chat', owner_name: '김현장', created_at };
  await look(false);
  // The calendar has to know that nobody is looking before the message arrives, or it could count
  // as read at once. This searches the raw list, as `expectHeard` leaves focus reports out.
  await page.waitForFunction(() =>
    (globalThis as unknown as Listener).heard.some(([, report]) => Object(report).isFocused === false),
  );
  await run(page, 'applyIncomingMemoDelta', { ...message, content: '도착', title: '{"readBy":["김현장"]}' });
  await chat.getByText('도착').waitFor();
  // Shown but not looked at, the message has only its sender as a reader; focus then adds the
  // second.
  expect(await readers()).toEqual(['김현장']);
  await look(true);
  await eventually(async () => expect(await readers()).toHaveLength(2));
});

it('cells that are pasted into the chat outside the calendar come as text', async () => {
  const page = await openChat({});
  // Copied cells offer both text and a picture of themselves. If the window took the picture, the
  // message sent at the end would differ from the plain text expected.
  await page.locator('#office-chat-input').evaluate((input, png) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', '아크릴\t30,000');
    clipboardData.items.add(new File([png], 'cells.png', { type: 'image/png' }));
    input.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  }, 'png');
  // The browser's own paste follows an event that nobody has taken.
  await page.locator('#office-chat-input').fill('그대로');
  await page.press('#office-chat-input', 'Enter');
  await expectHeard(['onChatPopoutSend', { room: 'ALL', text: '그대로', edit: expect.any(Number) }]);
});

it('the chat follows new messages unless older ones are being read', async () => {
  // Each count stands for 60 pixels, so 40 gives a box of 2400 that is far taller than the window.
  // The count is also the text by which `sync` knows that the new markup is shown.
  const messages = (count: number) => `<div style="height: ${count * 60}px">${count}</div>`;
  const page = await openChat({ messagesHtml: messages(40), noticeHtml: '📢 공지' });
  const list = page.locator('.popout-list');
  // The pixels still hidden below; under 1 counts as the end, since scroll positions can be
  // fractions.
  const toEnd = () => list.evaluate((box) => box.scrollHeight - box.scrollTop - box.clientHeight);
  const sync = async (payload: ChatPopoutPayload) => {
    await askHost(program.page, 'syncChatPopout', payload);
    if (payload.messagesHtml)
      await page.waitForSelector(`text="${/>(\d+)</.exec(payload.messagesHtml)![1]}"`);
  };
  await eventually(async () => expect(await toEnd()).toBeLessThan(1));
  // A blank notice removes the bar, which changes the list's height along with its content, and
  // the end has to stay in view.
  await sync({ messagesHtml: messages(44), noticeHtml: ' ' });
  await eventually(async () => expect(await toEnd()).toBeLessThan(1));
  expect(await page.locator('text=📢 공지').count()).toBe(0);
  // A lower window shows less of the list, and this must not leave the newest messages out of
  // sight.
  await program.standin.moveWindow((await windowOf('멤버 채팅')).id, { height: 450 });
  await page.waitForFunction(() => innerHeight === 450);
  await eventually(async () => expect(await toEnd()).toBeLessThan(1));

  // Away from the end, somebody is reading older messages: the next sync has to leave the position
  // at 300.
  await list.evaluate((box) => box.scrollTo(0, 300));
  await sync({ messagesHtml: messages(48) });
  expect(await list.evaluate((box) => box.scrollTop)).toBe(300);
  // Asking for the chat again is a wish to see the newest, so it jumps to the end even from there.
  expect(await askHost(program.page, 'openChatPopout', {})).toEqual({ ok: true, reused: true });
  await eventually(async () => expect(await toEnd()).toBeLessThan(1));
});

it('a window whose page has died goes away and can be opened anew', async () => {
  await openChat();
  await program.standin.crashPage((await windowOf('멤버 채팅')).id);
  // A page that dies can't say goodbye itself, yet the calendar hears the same message as after an
  // ordinary close.
  await expectHeard(['onChatPopoutClosed', undefined]);
  await areClosed();
  await openChat();
});

it('the chat stays where it is put', async () => {
  await openChat();
  const { id } = await windowOf('멤버 채팅');
  // The right edge is at 2100 and the lower one at 1500, both beyond the display of 1920 by 1080.
  // Unlike the assistant's window, this one is not pulled back.
  const halfOut = { x: 1600, y: 900, width: 500, height: 600 };
  await program.standin.moveWindow(id, halfOut);
  // Polled, as the bounds may be saved a little after the move.
  await eventually(async () => expect((await saved()).chatPopoutBounds).toEqual(halfOut));
  await askHost(program.page, 'closeChatPopout');
  await areClosed();
  await openChat();
  expect((await windowOf('멤버 채팅')).bounds).toEqual(halfOut);
});

it('both are gone while the screen is locked, and back once it is unlocked', async () => {
  const { page } = program;
  // The lock is switched on with a known password, but this session counts as unlocked, so the
  // page stays usable until it is locked below.
  await page.evaluate(
    (lock) => {
      localStorage.setItem('zodaz_personal_cal_lock_v1', lock);
      sessionStorage.setItem('zodaz_personal_cal_lock_unlocked_v1', '1');
    },
    JSON.stringify({ enabled: true, hash: simpleHash('secret') }),
  );
  for (const [open, popOut, name] of [
    ['toggleAiSecretaryDrawer', '#ais-popout-btn', 'ai_sec_popout_'],
    ['toggleOfficeChatPanel', '#office-chat-popout-btn', 'office_chat_popout_'],
  ] as const) {
    await run(page, open);
    await page.click(popOut);
    await program.waitForWindow(name);
  }
  await run(page, 'lockPersonalCalendarNow');
  await areClosed();
  await page.fill('#personal-cal-lock-overlay input', 'secret');
  await page.keyboard.press('Enter');
  // Nothing asks for the windows here: unlocking alone has to bring both back.
  for (const name of ['ai_sec_popout_', 'office_chat_popout_'])
    await (await program.waitForWindow(name)).waitForSelector('.popout-bar');
  // The setting would outlive this test in the shared page's storage.
  await page.evaluate(() => localStorage.removeItem('zodaz_personal_cal_lock_v1'));
});
