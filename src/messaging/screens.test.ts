/*
 * Exercises post-its, notes and the chat as a user meets them, in a page opened on prepared memos,
 * users and stored settings. Most tests click and type, then compare what the screen shows with
 * the rows the page has stored; `run` calls a function of the page by name where a click would be
 * a detour or where another device has to be imitated. aMessage builds the rows, aNote turns them
 * into notes, and `arrive` feeds one in as incoming data. The rows' ids and default times depend
 * on one counter that all tests share.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { USERS, WORKSPACE } from '../../test/fixtures';
import { reload } from '../../test/loading';
import { openPage, rowsOn, run, runAgreed } from '../../test/page';
import { says } from '../../test/toasts';
import type { Memo } from '../core/types';
import { hashPin } from '../people/pin';

/**
 * A fixed device id for the page. aMessage puts the same id on the boss's messages, so they look
 * as if they were sent from this very device.
 */
const MY_PC = { zodaz_chat_client_dev_id_v1: 'dev_mypc_abc12345' };
const [BOSS, MANAGER, STAFF] = [USERS.admin, USERS.manager, USERS.staff];
/**
 * Runs on through the whole file, so ids stay unique across tests. The default age is 600 minus
 * this count: the first message is 600 minutes old, the next 599, and rows built later are newer.
 * Past 600 the default would lie after the page's start.
 */
let count = 0;

/** Minutes before the page's clock starts. */
function aMessage(from: typeof BOSS, content: string, to = 'ALL', minutesAgo = 600 - count): Memo {
  // The fixed start and its offset make the time independent of the machine and its zone. With 0
  // minutes the message is as new as the page itself, which the tests of arrivals need.
  const at = new Date(Date.parse('2026-03-10T07:00:00+09:00') - minutesAgo * 60_000).toISOString();
  // Sorting the two names gives both directions of a conversation the same room.
  const room = to === 'ALL' ? 'ALL' : [from.name, to].sort().join('::');
  // Compared by identity: a spread copy of BOSS would get a device id made from its user id
  // instead.
  const devId = from === BOSS ? MY_PC.zodaz_chat_client_dev_id_v1 : `dev_${from.id}`;
  const toName = to === 'ALL' ? '전체 멤버' : to;
  return {
    id: `10000000-0000-4000-8000-${String(++count).padStart(12, '0')}`,
    scope: 'chat',
    title: JSON.stringify({ toId: to, toName, readBy: [from.name], room, devId }),
    content,
    owner_id: from.id,
    owner_name: from.name,
    created_at: at,
    updated_at: at,
  };
}
/**
 * A note differs from a chat message here just in its scope; the title, with recipient and read
 * marks, has the same shape.
 */
const aNote = (from: typeof BOSS, content: string, to: string, minutesAgo?: number): Memo => ({
  ...aMessage(from, content, to, minutesAgo),
  scope: 'dm',
});

/**
 * Stands for a row coming from another device: it enters through the page's own handler, so
 * popups, merging and read marks react as they would in use.
 */
const arrive = (page: Page, memo: Memo) => run(page, 'applyIncomingMemoDelta', memo);
const open = (page: Page) => page.click('#office-chat-fab');
const texts = (page: Page, selector: string) => page.locator(selector).allInnerTexts();
/**
 * Reads the rows the page has stored, not the screen. New rows stand at the front, which is why
 * later tests take `[0]` for the latest message.
 */
const memos = async (page: Page, scope: string) =>
  (await rowsOn(page, 'memos')).filter((memo) => memo.scope === scope);

// Goes through the whole life of one post-it. The manager's personal memo lies in the data from
// the start and must not show up on this member's personal board.
test('post-its are written, coloured, put away and brought back; personal ones are for their owner', async () => {
  const hers = { ...aMessage(MANAGER, '연봉 협상 메모'), scope: 'personal', title: '' };
  const page = await openPage({ memos: [hers] });
  // Over an open form the keys leave the board behind it alone.
  await run(page, 'openEventModal');
  // The shortcut is refused with a hint and must not move the focus either: the next keys still
  // have to land in the form's title.
  await page.press('#evt-title', 'Alt+m');
  await says(page, '열려 있는 창을 닫은 뒤에');
  await page.keyboard.type('간판');
  expect(await page.inputValue('#evt-title')).toBe('간판');
  await run(page, 'closeModal', 'event-modal');
  await page.press('body', 'Alt+m');
  await page.click('.p-dot[title="하늘색"]');
  await page.fill('#quick-memo-input', '자재 주문');
  await page.press('#quick-memo-input', 'Control+Enter');
  await says(page, '공용 포스트잇이 등록되었습니다.');
  expect(await memos(page, 'work')).toMatchObject([{ content: '자재 주문', color: '#bae6fd' }]);

  // The empty text is the check on privacy, since a personal memo of somebody else is stored.
  await page.click('[data-memoscope="personal"]');
  await page.getByText('등록된 개인 포스트잇이 없습니다.').waitFor();
  await page.click('[data-memoscope="work"]');
  await page.hover('.postit');
  await page.click('.postit [title="삭제"]');
  await page.click('[data-memoscope="trash"]');
  await page.click('.postit >> text=복구');
  await says(page, '[공용 포스트잇] 보드로 복구되었습니다!');
  await page.click('[data-memoscope="work"]');

  await page.click('.postit-text');
  await page.fill('#memo-modal-content', '자재 주문 완료');
  await page.check('#memo-modal-done');
  // Somebody else pins it meanwhile.
  const [memo] = await memos(page, 'work');
  await run(page, 'toggleMemoPin', memo!.id);
  // The form was opened before the pin was set, so saving must not write its old picture of the
  // row back. Both `done` from here and `pinned` from outside have to survive.
  await page.click('#btn-memo-modal-save');
  await page.locator('.postit.done.pinned', { hasText: '자재 주문 완료' }).waitFor();

  // A colleague adds a line while this member writes another.
  await page.click('.postit-text');
  await page.fill('#memo-modal-content', '자재 주문 완료\n실리콘');
  // The stamp lies 1e9 ms, about eleven and a half days, ahead of the clock of the test process,
  // which is not the page's fixed clock.
  const theirs = { ...memo!, content: '자재 주문 완료\n아크릴', updated_at: new Date(Date.now() + 1e9) };
  await arrive(page, { ...theirs, updated_at: theirs.updated_at.toISOString() });
  await page.click('#btn-memo-modal-save');
  // Both started from the same first line, so the two added lines are merged instead of one
  // replacing the other. The pattern also fixes the order: the line written here comes first.
  await page.locator('.postit-text', { hasText: /실리콘\s+아크릴/ }).click();
  await page.fill('#memo-modal-content', '자재 픽업');
  await page.click('#btn-memo-to-event');
  await expect.poll(() => page.inputValue('#evt-title')).toBe('자재 픽업');
  await run(page, 'closeModal', 'event-modal');

  // Another device deletes it while it is being changed here: into the archive, then for good.
  await page.click('.postit-text');
  await page.fill('#memo-modal-content', '자재 도착');
  await run(page, 'deleteMemoItem', memo!.id);
  await page.click('#btn-memo-modal-save');
  // Saving brought the archived post-it back to the board with the new text, otherwise there would
  // be nothing to click here.
  await page.locator('.postit-text', { hasText: '자재 도착' }).click();
  await run(page, 'deleteRowsForGood', 'cal_memos', [memo!.id]);
  // Now the row itself is gone, so there is nothing left to update, and the member is told so
  // instead of losing the text silently.
  await page.click('#btn-memo-modal-save');
  await says(page, '저장할 수 없습니다');
});

test('a shared post-it stays on everybody’s board while its writer is in the firm', async () => {
  // Same name as the manager but an id that belongs to no user, so the test fails if membership is
  // judged by name.
  const former = { ...MANAGER, id: '20000000-0000-4000-8000-000000000009' };
  const page = await openPage({
    memos: [
      { ...aMessage(MANAGER, '월요일 안전교육'), scope: 'work' },
      { ...aMessage(former, '거래처 연락처'), scope: 'work' },
    ],
  });
  // Tries to make a shared post-it personal, which would take it off everybody's board.
  const keep = async (text: string) => {
    await page.locator('.postit-text', { hasText: text }).click();
    await page.selectOption('#memo-modal-scope', 'personal');
    await page.click('#btn-memo-modal-save');
  };
  await keep('안전교육');
  await says(page, `${MANAGER.name}님이 쓴 공용 포스트잇은`);
  // A refused save leaves the form open; it has to be closed before the next post-it can be
  // clicked.
  await run(page, 'closeModal', 'memo-detail-modal');
  await keep('연락처');
  await page.click('[data-memoscope="personal"]');
  await page.locator('.postit', { hasText: '거래처 연락처' }).waitFor();
  // The colleague's post-it must still be in the shared scope, and the other one must have left
  // it.
  expect(await memos(page, 'work')).toMatchObject([{ content: '월요일 안전교육' }]);
});

// Pinning a colleague's message is refused to a viewer, yet the read mark changes that same
// colleague's row. The two rights must stay separate.
test('a viewer pins a message of his own and no colleague’s, and leaves his read mark in both', async () => {
  const memos = [aMessage(MANAGER, '내일 휴무'), aMessage(USERS.viewer, '도착했습니다')];
  const page = await openPage({ role: 'viewer', memos });
  await open(page);
  // The message is hovered first because its tools are reached from the row under the pointer.
  const pin = async (text: string) => {
    const message = page.locator('.chat-msg-row', { hasText: text });
    await message.hover();
    await message.getByTitle('채팅방 상단 공지로 고정').click();
  };
  await pin('내일 휴무');
  await says(page, '뷰어(Viewer) 권한은 다른 분이 쓴');
  await pin('도착했습니다');
  await says(page, '상단 공지로 등록되었습니다');
  const stored = await rowsOn(page, 'memos');
  expect(stored.filter(({ is_pinned }) => is_pinned).map(({ content }) => content)).toEqual(['도착했습니다']);
  // The title was built with the manager as sole reader and the room as recipient, so the viewer's
  // name can have come in just through his read mark.
  expect(stored.find(({ content }) => content === '내일 휴무')!.title).toContain(USERS.viewer.name);
});

test('a post-it that is made taller is so for everybody, a wider one only here', async () => {
  const page = await openPage({ memos: [{ ...aMessage(BOSS, '치수'), scope: 'work' }] });
  // Drags from the middle of a grip. The three steps send moves between press and release, as a
  // real drag does.
  const drag = async (grip: string, dx: number, dy: number) => {
    const { x, y, width, height } = (await page.locator(`.postit-grip.along-${grip}`).boundingBox())!;
    await page.mouse.move(x + width / 2, y + height / 2);
    await page.mouse.down();
    await page.mouse.move(x + width / 2 + dx, y + height / 2 + dy, { steps: 3 });
    await page.mouse.up();
  };
  await drag('y', 0, 60);
  await drag('x', -80, 0);
  const [memo] = await memos(page, 'work');
  expect(memo!.custom_height).toBeGreaterThan(120);
  // The height is part of the shared row, while the width must stay out of it and is looked for in
  // this browser's storage below.
  expect(memo).not.toHaveProperty('custom_width');
  const width = () => page.evaluate(() => localStorage.getItem('zodaz_postit_custom_widths_v1'));
  // Matches a last entry of 100 to 199 pixels, such as `:180}`. A double click on the corner then
  // has to replace the number by the full width.
  expect(await width()).toMatch(/:1\d\d}$/);
  await page.locator('.postit-grip.along-xy').dblclick();
  await expect.poll(width).toMatch(/:"100%"}$/);
});

// Two notes are stored, but one is between the manager and somebody else. Neither the number on
// the tab nor the list may give it away.
test('a note goes to one member, and an answer to its sender', async () => {
  const page = await openPage({
    memos: [aNote(MANAGER, '도면 보냈어요', BOSS.name), aNote(MANAGER, '비밀', STAFF.name)],
  });
  await page.click('[data-memoscope="dm"]:has-text("1")');
  expect(await texts(page, '.dm-card-body')).toEqual(['도면 보냈어요']);
  await page.click('text=↩ 답장');
  await expect.poll(() => page.inputValue('#dm-recipient-select')).toBe(MANAGER.name);
  // `keyboard.type` writes into whatever has the focus, so the test waits until the answer button
  // has moved it to the field.
  await page.locator('#quick-memo-input:focus').waitFor();
  await page.keyboard.type('확인했습니다');
  await page.click('#btn-add-memo');
  await says(page, `[${MANAGER.name}]에게 쪽지를 보냈습니다.`);
  // Unread notes are listed first. The answer can stand above the received note because answering
  // has marked that one as read; the last check confirms it in the row.
  expect(await texts(page, '.dm-card-body')).toEqual(['확인했습니다', '도면 보냈어요']);
  const [sent, received] = (await memos(page, 'dm')).map(({ title }) => JSON.parse(title!));
  expect(sent).toMatchObject({ toId: MANAGER.id, toName: MANAGER.name, readBy: [BOSS.name] });
  expect(received.readBy).toEqual([MANAGER.name, BOSS.name]);
});

test('a note that comes while another is written leaves that one free', async () => {
  const page = await openPage({ storage: MY_PC });
  await page.click('[data-memoscope="dm"]');
  await page.fill('#quick-memo-input', '안전모 챙겨 주세요');
  await arrive(page, aNote(MANAGER, '입금됐나요?', BOSS.name, 0));
  await page.waitForSelector('#dm-arrival-popup');
  // Playwright clicks once the button itself would receive the click. A popup lying over it would
  // let this step time out.
  await page.click('#btn-add-memo');
  await says(page, '쪽지를 보냈습니다');
  expect(await page.isVisible('#dm-arrival-popup')).toBe(true);
});

test('Korean is written while messages come in, and Enter sends only whole syllables', async () => {
  const page = await openPage({ storage: MY_PC });
  await open(page);
  await page.focus('#office-chat-input');
  // Composed input can't be made with ordinary key presses, so the test talks to the browser's
  // input method through a DevTools session.
  const keyboard = await page.context().newCDPSession(page);
  const compose = (text: string) =>
    keyboard.send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    });
  await compose('가');
  // The message redraws the chat in the middle of a syllable. Replacing or rewriting the input at
  // that moment would break off the composition.
  await arrive(page, aMessage(STAFF, '도착했습니다', 'ALL', 0));
  await page.getByText('도착했습니다').first().waitFor();
  await compose('간');
  // 229 is the code a browser reports for a key that the input method is still handling. Such an
  // Enter finishes the syllable and must not send.
  const enter = { key: 'Enter', code: 'Enter', windowsVirtualKeyCode: 229 };
  await keyboard.send('Input.dispatchKeyEvent', { type: 'keyDown', ...enter });
  // Inserting text commits the composition in place of the open syllable, so it isn't doubled.
  await keyboard.send('Input.insertText', { text: '간' });
  await keyboard.send('Input.insertText', { text: '판' });
  expect(await page.inputValue('#office-chat-input')).toBe('간판');
  // A sticker goes out at once and must leave the half-written message alone.
  await page.click('#btn-chat-emoji');
  await page.click('text=처리 완료!');
  expect(await page.inputValue('#office-chat-input')).toBe('간판');
  await page.press('#office-chat-input', 'Enter');
  // Newest first, and exactly three rows: a fourth would be a syllable sent too early.
  expect((await memos(page, 'chat')).map(({ content }) => content)).toEqual([
    '간판',
    '[STICKER:w_done]',
    '도착했습니다',
  ]);
  expect(await page.inputValue('#office-chat-input')).toBe('');
});

// The messages are created from oldest to newest and then reversed, because stored rows have the
// newest first.
test('messages are found by words and initials, in this room or in all', async () => {
  const page = await openPage({
    storage: MY_PC,
    memos: [
      aMessage(STAFF, '견적 문의 왔어요'),
      aMessage(MANAGER, 'A < B & C'),
      aMessage(MANAGER, '견적서 고쳤습니다', BOSS.name),
    ].reverse(),
  });
  await open(page);
  await page.press('#office-chat-input', 'Control+f');
  const found = async (query: string) => {
    await page.fill('#office-chat-search-input', query);
    return page.innerText('#office-chat-search-count');
  };
  // The awaits inside the array run one after another, so the searches don't overwrite each
  // other's field. The initials match with their space and fail without it; `lt` finds nothing, as
  // the search must see the sign `<` and not its HTML escape.
  expect(await Promise.all([await found('ㄱㅈ ㅁㅇ'), await found('ㄱㅈㅁㅇ'), await found('lt')])).toEqual([
    '1/1',
    '0/0',
    '0/0',
  ]);
  // Case is ignored in the query, but the marked text keeps the capital of the message.
  expect(await found('< b')).toBe('1/1');
  expect(await texts(page, 'mark')).toEqual(['< B']);
  await page.click('#office-chat-search-scope');
  // One hit lies in the common room and one in the manager's. The counter starts at 2 of 2, on the
  // newest, and so the manager's room is opened.
  expect(await found('견적')).toBe('2/2');
  // Asked for again, the search takes the next word.
  await page.press('#office-chat-input', 'Control+f');
  // Without the old word being selected, typing would add to it and the field would hold it twice.
  await page.keyboard.type('견적');
  expect(await page.inputValue('#office-chat-search-input')).toBe('견적');
  expect(await page.innerText('.chat-room-chip.active')).toContain(MANAGER.name);
  // From the newest on to the oldest
  await page.press('#office-chat-search-input', 'Enter');
  await page.waitForSelector('.chat-room-chip.active:has-text("전체 단톡")');
  expect(await page.innerText('.is-search-focus')).toContain('견적 문의');
});

// Three things are opened in turn: the quote, the search and the drawer. Each Escape must close
// the uppermost one and no more.
test('Escape closes one thing at a time, and an answer carries its quote', async () => {
  const page = await openPage({ storage: MY_PC, memos: [aMessage(STAFF, '몇 시에 시작하나요?')] });
  await open(page);
  await page.click('.theirs', { button: 'right' });
  await page.click('text=↩ 이 대화에 답장하기');
  await page.click('#office-chat-search-btn');
  await page.click('#office-chat-drawer-btn');
  // Presses Escape once and then tells which of the three parts are still visible, in the order
  // drawer, search, quote.
  const shown = async () => {
    await page.press('#office-chat-panel', 'Escape');
    const parts = ['#office-chat-media-drawer', '#office-chat-search-bar', '#office-chat-reply-bar'];
    return Promise.all(parts.map((part) => page.isVisible(part)));
  };
  await page.focus('#office-chat-input');
  expect([await shown(), await shown()]).toEqual([
    [false, true, true],
    [false, false, true],
  ]);
  await page.fill('#office-chat-input', '9시입니다');
  await page.click('#btn-chat-send');
  // A click on the quote in the sent answer leads back to the message it was taken from.
  await page.click('.mine .chat-reply-quote:has-text("몇 시에 시작하나요?")');
  await page.waitForSelector('.theirs.is-search-focus');
  expect(await shown()).toEqual([false, false, false]);
});

// The staff member is put into the representative's department, which must not be enough to delete
// what the boss has written.
test('links, accounts and numbers are collected; others’ messages are only the boss’s to delete', async () => {
  const page = await openPage({
    role: 'staff',
    users: [BOSS, { ...STAFF, department: '대표실' }],
    memos: [aMessage(BOSS, '국민은행 302-1234-5678-91 또는 010-2468-1357 (www.hanbit.kr/map)')],
  });
  await open(page);
  await page.click('#office-chat-drawer-btn');
  await page.click('#chat-drawer-tab-links');
  // The link comes without its brackets, the account with the name of its bank, and the phone
  // number isn't taken for an account.
  expect(await texts(page, '#office-chat-drawer-body li p')).toEqual([
    'www.hanbit.kr/map',
    '국민은행 302-1234-5678-91',
    '010-2468-1357',
  ]);
  const [{ id }] = (await memos(page, 'chat')) as [Memo];
  // Calls the deletion directly, so the right is tested in the function itself and not just by a
  // hidden button.
  await run(page, 'deleteOfficeChatMessage', id);
  expect(await memos(page, 'chat')).toHaveLength(1);
});

test('a message is deleted for everybody only after a question that says so', async () => {
  const page = await openPage({ storage: MY_PC, memos: [aMessage(STAFF, '자재 도착했습니다')] });
  await open(page);
  // Ends with the question open, so that each caller decides how it is answered.
  const press = async () => {
    await page.hover('.theirs');
    await page.click('[title="메시지 삭제"]');
    await page.getByText(`${STAFF.name}님의 메시지를 삭제할까요?`).waitFor();
  };
  await press();
  await page.click('#app-confirm-cancel');
  expect(await memos(page, 'chat')).toHaveLength(1);
  await press();
  await page.click('#app-confirm-ok');
  // Polled, because the row may still be there for a moment after the click.
  await expect.poll(() => memos(page, 'chat')).toEqual([]);
});

test('an answer says beforehand whom it reaches, and what was taken back is read no more', async () => {
  const page = await openPage({ storage: MY_PC });
  // Field hint and button text are read together; both have to name the same audience. A reply in
  // the common room goes to all, one to a note goes to its sender.
  const reached = async () => [
    await page.getAttribute('#dm-arrival-quick-input', 'placeholder'),
    await page.textContent('#dm-arrival-reply-btn'),
  ];
  await arrive(page, aMessage(STAFF, '이번 달 가불 되나요?', 'ALL', 0));
  expect(await reached()).toEqual(['단톡방 모두에게 답장...', '모두에게 전송']);
  await page.click('#dm-arrival-popup [title="닫기"]');
  const note = aNote(STAFF, '잘못 보낸 쪽지', BOSS.name, 0);
  await arrive(page, note);
  expect(await reached()).toEqual([`${STAFF.name}님에게 바로 답장 (Enter)...`, '전송']);
  // The begun answer keeps the popup in place when the note is withdrawn; its text is then
  // replaced by a notice.
  await page.fill('#dm-arrival-quick-input', '네');
  await run(page, 'deleteRowsForGood', 'cal_memos', [note.id]);
  await page.locator('#dm-arrival-body', { hasText: '회수된 메시지입니다.' }).waitFor();
  // Emptied first, so that no half-typed answer is left when the popup is closed.
  await page.fill('#dm-arrival-quick-input', '');
  await page.click('#dm-arrival-popup [title="닫기"]');
  const other = aNote(STAFF, '또 잘못 보낸 쪽지', BOSS.name, 0);
  await arrive(page, other);
  await run(page, 'deleteRowsForGood', 'cal_memos', [other.id]);
  // Nothing was typed this time, so the popup has no reason to stay and goes away with the note.
  await page.waitForSelector('#dm-arrival-popup', { state: 'detached' });
});

test('a room has one notice, which stays; so do its newest 400 messages, and what a member has not read', async () => {
  // Exactly 400 messages, 1000 down to 601 minutes old. Number 0 is the oldest and would be the
  // first to go.
  const old = Array.from({ length: 400 }, (_, i) => aMessage(STAFF, `옛말 ${i}`, 'ALL', 1000 - i));
  // Forty days, in minutes.
  const lastMonth = 40 * 24 * 60;
  const unread = aMessage(STAFF, '국민 123-45', MANAGER.name, lastMonth);
  // Four private messages for the clearing: an unread and a read one of last month, and an old and
  // a recent one to a former colleague. In the replacement `$&` puts the matched text back, so the
  // manager's name lands in front of the readers already there.
  const toOthers = [
    unread,
    {
      ...unread,
      id: 'read',
      content: '읽은 말',
      title: unread.title!.replace('readBy":[', `$&"${MANAGER.name}",`),
    },
    aMessage(STAFF, '나간 분께', '옛직원', lastMonth),
    aMessage(STAFF, '어제 말', '옛직원', 1500),
  ];
  const page = await openPage({ storage: MY_PC, memos: [...old.toReversed(), ...toOthers] });
  await open(page);
  // Pins number 1 and then number 0. The second pin has to take the place of the first, as a room
  // has one notice.
  for (const n of [1, 0]) await run(page, 'pinOfficeChatNotice', old[n]!.id);
  expect(await page.innerText('#office-chat-notice-bar')).toContain('옛말 0');
  await page.fill('#office-chat-input', '새 말');
  await page.press('#office-chat-input', 'Enter');
  await page.getByText('새 말').waitFor();
  const inAll = async () =>
    (await memos(page, 'chat')).filter(({ title }) => title!.includes('"room":"ALL"'));
  // The new message and numbers 1 to 399 are the newest 400; number 0 stays as the notice, which
  // makes 401.
  await expect.poll(async () => (await inAll()).length).toBe(401);
  const others = (await memos(page, 'chat')).filter(({ title }) => !title!.includes('"room":"ALL"'));
  // The read message and the old one to the former colleague are gone. Age alone doesn't decide:
  // the unread one is just as old and stays.
  expect(others.map(({ content }) => content)).toEqual(['국민 123-45', '어제 말']);
  await page.fill('#office-chat-input', '또 한 마디');
  await page.press('#office-chat-input', 'Enter');
  // With a second new message the newest 400 begin at number 2. Number 1 drops out, while the
  // older number 0 is still held by its pin.
  await expect
    .poll(async () => (await memos(page, 'chat')).some(({ content }) => content === '옛말 1'))
    .toBe(false);
  expect((await memos(page, 'chat')).filter(({ is_pinned }) => is_pinned)).toMatchObject([
    { content: '옛말 0' },
  ]);
});

test('each arrival is announced once, and a half-typed answer keeps its popup open', async () => {
  const page = await openPage({ storage: MY_PC });
  const first = aMessage(STAFF, '스카이차 도착', BOSS.name, 0);
  await arrive(page, first);
  await page.click('#dm-arrival-popup [title="닫기"]');
  // The same id with a new pin and a later stamp is a change of a known message, not an arrival.
  await arrive(page, { ...first, is_pinned: true, updated_at: new Date(Date.now() + 1e9).toISOString() });
  // Three more that must stay silent: one a day old, one in a room of two other members and one of
  // the boss's own.
  await arrive(page, aMessage(STAFF, '어제 말', 'ALL', 24 * 60));
  await arrive(page, aMessage(MANAGER, '다른 방', STAFF.name, 0));
  await arrive(page, aMessage(BOSS, '내가 한 말', 'ALL', 0));
  expect(await page.isVisible('#dm-arrival-popup')).toBe(false);

  await arrive(page, aNote(MANAGER, '입금됐나요?', BOSS.name, 0));
  await page.fill('#dm-arrival-quick-input', '네');
  // What comes meanwhile waits: the answer is for whom it was begun.
  await arrive(page, aNote(STAFF, '열쇠 어디 있어요?', BOSS.name, 0));
  // Lets a minute of the page's clock pass, so that any timer closing or exchanging the popup
  // would have run.
  await page.clock.runFor(60_000);
  await page.press('#dm-arrival-quick-input', 'Enter');
  await says(page, `${MANAGER.name}님에게 바로 답장 쪽지를 보냈습니다.`);
  expect((await memos(page, 'dm'))[0]).toMatchObject({ content: '네' });
  // The answer must have gone to the sender it was begun for, although a later note was waiting by
  // then.
  expect(JSON.parse((await memos(page, 'dm'))[0]!.title!).toName).toBe(MANAGER.name);
  await page.click('#dm-arrival-popup:has-text("열쇠") [title="닫기"]');

  // Behind an open form nobody would see the note.
  await run(page, 'openEventModal');
  await page.fill('#evt-title', '반쯤 쓴 일정');
  // The note has to open above the form, and the half-written event must still be there when the
  // note is closed.
  await arrive(page, aNote(STAFF, '결재 부탁드립니다', BOSS.name, 0));
  await page.click('#dm-arrival-popup >> text=대화창 열기');
  await expect.poll(() => page.inputValue('#memo-modal-content')).toBe('결재 부탁드립니다');
  await page.click('#memo-detail-modal >> text=닫기');
  expect(await page.inputValue('#evt-title')).toBe('반쯤 쓴 일정');
  await run(page, 'closeModal', 'event-modal');

  // In the room that is being read a message is marked at once; while the user types, no popup covers it.
  await open(page);
  await page.fill('#office-chat-input', '모두에게');
  await page.click(`.chat-room-chip:has-text("${STAFF.name}")`);
  // Not what was begun for everybody
  expect(await page.inputValue('#office-chat-input')).toBe('');
  await page.focus('#office-chat-input');
  // The room is open and its input has the focus, so the message is marked as read by both without
  // a popup.
  await arrive(page, aMessage(STAFF, '시작합니다', BOSS.name, 0));
  await page.waitForSelector('.theirs:has-text("시작합니다")');
  expect(await page.isVisible('#dm-arrival-popup')).toBe(false);
  await expect
    .poll(async () => JSON.parse((await memos(page, 'chat'))[0]!.title!).readBy)
    .toEqual([STAFF.name, BOSS.name]);
});

// A message that arrives while the page is covered has been seen by nobody, so its read mark must
// wait for the unlocking.
test('behind the lock screen nothing is read, and on a phone a tap shows what can be done with a message', async () => {
  const page = await openPage({ storage: MY_PC, phone: true });
  await open(page);
  await page.evaluate(() =>
    localStorage.setItem('zodaz_personal_cal_lock_v1', '{"enabled":true,"hash":"x","hint":""}'),
  );
  await run(page, 'lockPersonalCalendarNow');
  await arrive(page, aMessage(STAFF, '시공 끝났습니다', 'ALL', 0));
  const readers = async () => JSON.parse((await memos(page, 'chat'))[0]!.title!).readBy;
  // Announced, but not read
  await page.waitForSelector('#dm-arrival-popup', { state: 'attached' });
  expect(await readers()).toEqual([STAFF.name]);
  // Takes the stored lock away, so the following Enter needs no matching PIN.
  await page.evaluate(() => localStorage.removeItem('zodaz_personal_cal_lock_v1'));
  await page.press('.page-cover input', 'Enter');
  await expect.poll(readers).toEqual([STAFF.name, BOSS.name]);
  await page.tap('.theirs .chat-bubble');
  await page.tap('.chat-quick-tools >> text=메모');
  await says(page, '📌 대화 내용을 공용 포스트잇에 붙였습니다.');
  await page.click('[title="채팅창 닫기"]');
  await page.click('nav >> text=포스트잇');
  await page.getByText('시공 끝났습니다').waitFor();
  // Leaving the chat for the post-it tab must give the board most of the phone's height, not a
  // leftover strip.
  expect((await page.locator('.memo-board').boundingBox())!.height).toBeGreaterThan(500);
});

test('what was begun before the program closed is sent once, and leaves an empty field', async () => {
  const page = await openPage({ storage: MY_PC });
  await open(page);
  // Maps each field to the key that sends from it; a plain Enter does so in the chat, but not in
  // the post-it field.
  const fields = { '#office-chat-input': 'Enter', '#quick-memo-input': 'Control+Enter' };
  for (const field of Object.keys(fields)) await page.fill(field, '8시 집결');
  await reload(page);
  await open(page);
  for (const [field, key] of Object.entries(fields)) {
    await expect.poll(() => page.inputValue(field)).toBe('8시 집결');
    await page.press(field, key);
    // If the saved draft weren't cleared with the sending, the text would come back here and could
    // be sent again.
    await expect.poll(() => page.inputValue(field)).toBe('');
  }
  // One row from the chat and one from the post-it field. A third would be a text sent twice.
  expect((await rowsOn(page, 'memos')).filter(({ content }) => content === '8시 집결')).toHaveLength(2);
});

// A phone shows one tab at a time, so the popup has to change the tab as well as find the note.
test('on a phone the popup of a note leads to the note', async () => {
  const page = await openPage({ phone: true });
  await arrive(page, aNote(MANAGER, '열쇠는 경비실에', BOSS.name, 0));
  await page.tap('#dm-arrival-popup >> text=대화창 열기');
  // What is written there is an answer, and not for everybody.
  await page.waitForSelector(`#quick-memo-input[placeholder^="${MANAGER.name}"]`);
  await page.tap('.dm-card:has-text("열쇠는 경비실에") >> text=↩ 답장');
  await page.tap('#m-btn-tools');
  await page.tap('.m-tools >> text=설정');
  // Opening the settings must take the active mark off the post-it tab, and the calendar tab must
  // then hide the cards.
  await page.waitForSelector('[data-mtab="postit"]:not(.active)');
  await page.tap('[data-mtab="calendar"]');
  await page.waitForSelector('.dm-card', { state: 'hidden' });
});

test('on a phone the chat’s button stays in the header while a modal is open', async () => {
  const page = await openPage({ phone: true });
  // Measures the button's left edge, before and after a modal opens, to notice when it slips out
  // of the header.
  const left = async () => (await page.locator('#office-chat-fab').boundingBox())!.x;
  expect(await left()).toBeLessThan(350);
  await run(page, 'openDailyBriefingModal');
  await page.getByText('오늘 예정 일정').waitFor();
  expect(await left()).toBeLessThan(350);
});

// The stored place ends at 600 + 520 = 1120 and 60 + 680 = 740. Both sizes must keep this lower
// right corner, so the panel grows and shrinks towards the upper left.
test('a chat that was left large gets small again', async () => {
  const place = JSON.stringify({ w: 520, h: 680, left: 600, top: 60 });
  const page = await openPage({ storage: { zodaz_chat_panel_rect_v1: place } });
  await open(page);
  // Presses the size button first and measures after it: the first call sees the small panel, the
  // second the large one again.
  const box = async () => {
    await page.click('#office-chat-expand-btn');
    const { x, y, width, height } = (await page.locator('#office-chat-panel').boundingBox())!;
    return { width, height, right: x + width, bottom: y + height };
  };
  expect(await box()).toEqual({ width: 348, height: 476, right: 1120, bottom: 740 });
  expect(await box()).toEqual({ width: 520, height: 680, right: 1120, bottom: 740 });
});

test('writing as another member takes that member’s PIN', async () => {
  const users = [
    { ...STAFF, pin_code: hashPin('1111') },
    { ...BOSS, pin_code: hashPin('2222') },
  ];
  const page = await openPage({ role: 'staff', users });
  await open(page);
  // Chooses the boss in the profile menu and answers the PIN question with the given text.
  const choose = async (pin: string) => {
    await page.click('#office-chat-me-btn');
    await page.click(`#office-chat-me-menu >> text=${BOSS.name}`);
    await page.fill('#custom-app-prompt-modal input', pin);
    await page.click('#custom-prompt-ok');
  };
  // The own PIN of the member at the device must not open somebody else's profile.
  await choose('1111');
  await says(page, 'PIN 번호가 일치하지 않습니다.');
  expect(await page.innerText('#office-chat-me-btn')).toContain(STAFF.name);
  // The boss's room is opened on purpose: after the change it would be a room with oneself, so the
  // chat has to fall back to the common one.
  await page.click(`.chat-room-chip:has-text("${BOSS.name}")`);
  await choose('2222');
  await says(page, `이 PC의 프로필이 [${BOSS.name}]님으로 설정되었습니다!`);
  // The rights must follow the profile, not just the name on the button.
  expect(await run(page, 'hasFinancePermission')).toBe(true);
  // Nobody has a room with themselves.
  await page.waitForSelector('.chat-room-chip.active:has-text("전체 단톡")');
});

// Rooms are built from the names of both members, so each renaming could cut a conversation in two
// or lose the draft.
test('a conversation goes on when either member gets another name', async () => {
  const page = await openPage({ storage: MY_PC, memos: [aMessage(STAFF, '사다리 있나요?', BOSS.name)] });
  await open(page);
  await page.click(`.chat-room-chip:has-text("${STAFF.name}")`);
  await page.fill('#office-chat-input', '창고에 있어요');
  await run(page, 'openUserModal', STAFF.id);
  await page.fill('#usr-name', '이대리');
  await run(page, 'saveUserFromModal');
  // The room stays active under the new name and the text begun before the renaming is still there
  // to be sent.
  await page.click('.chat-room-chip.active:has-text("이대리")');
  await page.press('#office-chat-input', 'Enter');
  // The form for the firm's code takes the own name too.
  await runAgreed(page, 'applyWorkspaceSwitch', WORKSPACE, '', '', '김사장');
  await page.waitForSelector('#office-chat-me-btn:has-text("김사장")');
  // The first message was stored under both old names and the second between the two renamings;
  // they must still share one room.
  expect(await texts(page, '#office-chat-messages .chat-text')).toEqual(['사다리 있나요?', '창고에 있어요']);
  const names = (await texts(page, '.chat-room-chip')).map((name) => name.trim());
  expect(names).toEqual(['전체 단톡', MANAGER.name, '이대리', USERS.viewer.name, '＋']);
});

// Drafts outlive a closed program, so changing the firm has to clear them explicitly, in the chat
// as well as in the post-it field.
test('nothing written for one firm is there in the next', async () => {
  const page = await openPage({ storage: MY_PC });
  await page.fill('#quick-memo-input', '비밀 메모');
  await open(page);
  await page.fill('#office-chat-input', '비밀');
  await run(page, 'applyWorkspaceSwitch', 'other-firm', '다른 회사', '', '');
  expect(await page.isVisible('#office-chat-panel')).toBe(false);
  await open(page);
  expect([await page.inputValue('#office-chat-input'), await page.inputValue('#quick-memo-input')]).toEqual([
    '',
    '',
  ]);
});

test('the chat lives on in a window of its own, with what was begun in the panel', async () => {
  const page = await openPage({ storage: MY_PC, memos: [aMessage(STAFF, '안녕하세요')] });
  await open(page);
  await page.fill('#office-chat-input', '쓰다 만 말');
  // The wait is set up before the click, since the event of the new window could otherwise pass
  // unnoticed.
  const [popup] = await Promise.all([page.waitForEvent('popup'), page.click('#office-chat-popout-btn')]);
  await popup.getByText('안녕하세요').waitFor();
  expect(await page.isVisible('#office-chat-panel')).toBe(false);
  await expect.poll(() => popup.inputValue('#office-chat-input')).toBe('쓰다 만 말');
  await popup.click(`.chat-room-chip:has-text("${STAFF.name}")`);
  // The hint names the new recipient, which shows that the room has changed before the field is
  // looked at.
  await popup.waitForSelector(`#office-chat-input[placeholder^="${STAFF.name}"]`);
  expect(await popup.inputValue('#office-chat-input')).toBe('');
  await popup.fill('#office-chat-input', '네, 반갑습니다');
  await popup.press('#office-chat-input', 'Enter');
  await popup.locator('.mine', { hasText: '네, 반갑습니다' }).waitFor();

  // What is read there is read, and no popup says that it has come.
  await popup.evaluate(() => window.dispatchEvent(new Event('focus')));
  // Fed into the main page, yet shown in the other window: both have to work on the same data.
  await arrive(page, aMessage(STAFF, '내일 봬요', BOSS.name, 0));
  await popup.locator('.theirs', { hasText: '내일 봬요' }).waitFor();
  const readers = async () => JSON.parse((await memos(page, 'chat'))[0]!.title!).readBy;
  await expect.poll(readers).toEqual([STAFF.name, BOSS.name]);
  expect(await page.isVisible('#dm-arrival-popup')).toBe(false);
  await popup.click('#wcp-dock');
  // The boss's message lies in the private room, so seeing it also shows that the docked panel
  // took over the window's room.
  await page.locator('#office-chat-messages .mine').waitFor();
  await page.click('.chat-room-chip:has-text("전체 단톡")');
  expect(await page.inputValue('#office-chat-input')).toBe('쓰다 만 말');
});

// A quote that went along would show words of a private conversation to everybody.
test('a quote stays in its room when the search or a place in the drawer opens another', async () => {
  const page = await openPage({
    storage: MY_PC,
    memos: [aMessage(MANAGER, '마진은 40%', BOSS.name), aMessage(STAFF, 'www.hanbit.kr')],
  });
  await open(page);
  await page.click(`.chat-room-chip:has-text("${MANAGER.name}")`);
  await page.click('.theirs', { button: 'right' });
  await page.click('text=↩ 이 대화에 답장하기');
  await page.waitForSelector('#office-chat-reply-bar:has-text("마진은 40%")');
  await page.click('#office-chat-search-btn');
  await page.click('#office-chat-search-scope');
  await page.fill('#office-chat-search-input', 'hanbit');
  await page.waitForSelector('.chat-room-chip.active:has-text("전체 단톡")');
  // The search has moved to the common room; the quote is hidden there and must not be attached to
  // what is sent.
  expect(await page.isVisible('#office-chat-reply-bar')).toBe(false);
  await page.fill('#office-chat-input', '확인했습니다');
  await page.press('#office-chat-input', 'Enter');
  await page.getByText('확인했습니다').waitFor();
  expect(JSON.parse((await memos(page, 'chat'))[0]!.title!).replyTo).toBeUndefined();
  await page.click(`.chat-room-chip:has-text("${MANAGER.name}")`);
  // Back in its own room the quote is waiting, as it was put aside and not dropped.
  await page.waitForSelector('#office-chat-reply-bar:has-text("마진은 40%")');
});

test('a message waits for its picture, which a slow machine is still reading', async () => {
  const page = await openPage({ storage: MY_PC });
  await open(page);
  await page.fill('#office-chat-input', '현장 사진입니다');
  // Makes a small PNG and pastes it. Paste and Enter are sent in one go, so the page has no chance
  // to finish reading the file between them; the message must still come with its picture.
  await page.evaluate(async () => {
    const canvas = document.createElement('canvas');
    const blob = await new Promise<Blob>((done) => canvas.toBlob((made) => done(made!)));
    const clipboardData = new DataTransfer();
    clipboardData.items.add(new File([blob], 'a.png', { type: 'image/png' }));
    const input = document.getElementById('office-chat-input')!;
    const options = { bubbles: true, cancelable: true };
    input.dispatchEvent(new ClipboardEvent('paste', { clipboardData, ...options }));
    input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', ...options }));
  });
  await page.waitForSelector('.mine:has-text("현장 사진입니다") .chat-attached-img');
  expect(await page.inputValue('#office-chat-input')).toBe('');
});

// A draft belongs to a board and a recipient. Otherwise words meant for one member could go to
// another or onto the shared board.
test('what is begun for one board or member doesn’t follow to another', async () => {
  const page = await openPage({ memos: [aNote(STAFF, '열쇠 있어요?', BOSS.name)] });
  const written = () => page.inputValue('#quick-memo-input');
  await page.click('[data-memoscope="dm"]');
  await page.focus('#quick-memo-input');
  await page.selectOption('#dm-recipient-select', MANAGER.name);
  await page.fill('#quick-memo-input', '이번 달 급여는');
  await page.press('body', 'Alt+m');
  await expect.poll(written).toBe('');
  await page.click('[data-memoscope="dm"]');
  await expect.poll(written).toBe('이번 달 급여는');
  // The answer button changes the recipient by itself, so the manager's draft must make way for an
  // empty field.
  await page.click('text=↩ 답장');
  await expect.poll(() => page.inputValue('#dm-recipient-select')).toBe(STAFF.name);
  expect(await written()).toBe('');
  // The field is empty at this moment, so choosing the manager brings his saved draft back. Below,
  // text is shown and goes along with the choice.
  await page.selectOption('#dm-recipient-select', MANAGER.name);
  await expect.poll(written).toBe('이번 달 급여는');
  // Chosen by hand, another recipient gets the note that is shown.
  await page.selectOption('#dm-recipient-select', 'ALL');
  expect(await written()).toBe('이번 달 급여는');
});

test('a received note is read, not rewritten', async () => {
  const page = await openPage({ memos: [aNote(MANAGER, '견적 300만원으로', BOSS.name)] });
  await page.click('[data-memoscope="dm"]');
  await page.click('.dm-card-body');
  // Waiting for the read-only field makes sure the form is open before the missing controls are
  // checked; a check too early would pass for nothing.
  await page.waitForSelector('#memo-modal-content[readonly]');
  expect(await page.isVisible('#btn-memo-modal-save, #memo-modal-scope')).toBe(false);
});

test('an arrival doesn’t take another’s place under the pointer, and a sample is answered by nobody', async () => {
  const page = await openPage({ storage: MY_PC });
  await arrive(page, aMessage(STAFF, '점심 뭐 먹을까요?', BOSS.name, 0));
  // The pointer rests on the quick answer, so the second message has to wait instead of slipping
  // in beneath it.
  await page.hover('#dm-arrival-popup >> text=바로 처리');
  await arrive(page, aMessage(MANAGER, '계약 해지할까요?', BOSS.name, 0));
  await page.waitForSelector('#office-chat-unread-badge:text-is("2")');
  // The first click answers the staff member and makes room for the manager's message. The second
  // lands where that popup may already be and must not answer it too.
  await page.dblclick('#dm-arrival-popup >> text=바로 처리');
  await page.waitForSelector('#dm-arrival-popup:has-text("계약 해지")');
  const sent = async () =>
    (await memos(page, 'chat'))
      .filter(({ owner_name }) => owner_name === BOSS.name)
      .map(({ title }) => JSON.parse(title!).toName);
  expect(await sent()).toEqual([STAFF.name]);
  await page.click('#dm-arrival-popup [title="닫기"]');

  await open(page);
  await page.click('#office-chat-sound-test-btn');
  // The sound test shows a sample popup. Its quick answer has no recipient, so a hint appears and
  // the list of sent messages stays as it was.
  await page.click('#dm-arrival-popup >> text=바로 처리');
  await says(page, '답장은 보내지 않았습니다');
  expect(await sent()).toEqual([STAFF.name]);
});

test('whoever writes a post-it without a login is asked for one, and goes on writing', async () => {
  // The stored user id belongs to no member, so the page starts without a login and its first
  // login window has to be closed.
  const page = await openPage({ storage: { zodaz_current_user_id: 'gone' } });
  await run(page, 'closeModal', 'login-modal');
  await page.fill('#quick-memo-input', '자재 주문');
  await page.click('#btn-add-memo');
  // The label has to equal the option's whole text, with department and role.
  await page.selectOption('#login-modal select', { label: `${STAFF.name} (시공팀 · 👷일반직원(일정전용))` });
  expect(await memos(page, 'work')).toEqual([]);
  await page.click('#login-modal .btn-primary');
  await says(page, `환영합니다, ${STAFF.name}님!`);
  // The text was kept during the login, so a second click is enough; the row then belongs to the
  // member who logged in.
  await page.click('#btn-add-memo');
  await expect
    .poll(() => memos(page, 'work'))
    .toMatchObject([{ content: '자재 주문', owner_name: STAFF.name }]);
});

// The query may be private, so a change of profile must close the search and forget its words.
test('what another member looked for is gone with them', async () => {
  const page = await openPage({ storage: MY_PC, memos: [aMessage(STAFF, '연봉 이야기')] });
  await open(page);
  await page.press('#office-chat-input', 'Control+f');
  await page.fill('#office-chat-search-input', '연봉');
  await run(page, 'quickSwitchChatMemberProfile', STAFF.id);
  await page.waitForSelector('#office-chat-search-bar', { state: 'detached' });
  await page.click('#office-chat-search-btn');
  expect(await page.inputValue('#office-chat-search-input')).toBe('');
});

test('the archive counts from the last deletion, whichever device it was on', async () => {
  const day = (date: string) => `2026-${date}T00:00:00.000Z`;
  const memo = { ...aMessage(BOSS, '현수막 시안'), scope: 'work', title: '', is_deleted: true };
  // Two stamps disagree: first deleted on 10 February, changed last on 5 March. Counting from the
  // former would give 23 days less, 3 instead of 26, and the date shown must be the later one as
  // well.
  const page = await openPage({ memos: [{ ...memo, deleted_at: day('02-10'), updated_at: day('03-05') }] });
  await page.click('[data-memoscope="trash"]');
  await page.getByText('⏳ 26일 남음').waitFor();
  await page.getByText('삭제 03-05').waitFor();
});

test('an enlarged chat leaves the buttons under it free in a low window', async () => {
  const page = await openPage({ viewport: { width: 1024, height: 640 } });
  await open(page);
  // The free space between the panel's lower edge and that of the window, which is 640 pixels
  // high.
  const foot = async () => {
    const { y, height } = (await page.locator('#office-chat-panel').boundingBox())!;
    return 640 - y - height;
  };
  const before = await foot();
  await page.click('#office-chat-expand-btn');
  // The space must be 62 pixels at both sizes, so a panel too tall for the window has to give way
  // at the top.
  expect([before, await foot()]).toEqual([62, 62]);
});

// The modal is placed while both panels are open. Closing the assistant frees space, and the modal
// must not slide over the chat when it moves.
test('a window stays beside the open chat when the assistant next to it is closed', async () => {
  const page = await openPage();
  await page.setViewportSize({ width: 1700, height: 1000 });
  await run(page, 'toggleOfficeChatPanel', true);
  await run(page, 'toggleAiSecretaryDrawer');
  await page.evaluate('openEventModal()');
  await run(page, 'toggleAiSecretaryDrawer');
  const [modal, chat] = await Promise.all(
    ['#event-modal .modal-box', '#office-chat-panel'].map((part) => page.locator(part).boundingBox()),
  );
  // The modal's right edge may touch the chat's left edge, but not pass it.
  expect(modal!.x + modal!.width).toBeLessThanOrEqual(chat!.x);
});
