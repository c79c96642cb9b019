/*
 * Drives the assistant's drawer in a browser page: a test opens the app with chosen rows, storage
 * or layout, types and clicks as a user would, and then checks bubbles, table rows or
 * localStorage. The helpers open, say and message carry most of that traffic, and run calls
 * functions of the page directly where no control is at hand. Answers and saves come later than
 * the key press, so a test first waits for a bubble or polls, and only then reads counts and
 * texts. Before a reload the conversation has to have reached localStorage, which is why some
 * tests wait for its text there.
 */
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { demoFirm } from '../../../test/demo-firm';
import { aClient, anEvent, USERS, WORKSPACE } from '../../../test/fixtures';
import { reload } from '../../../test/loading';
import { startModelServer } from '../../../test/model-server';
import { clickToClose, openPage, rowsOn, run, toastsOn } from '../../../test/page';
import { hashPin } from '../../people/pin';

/**
 * The workspace code is part of the key and the user isn't: who a conversation belongs to stands
 * in the stored value, as userId.
 */
const CHAT = `ai_sec_chat_persist_v1_zodaz_${WORKSPACE}`;

const open = (page: Page) => page.click('#ai-secretary-fab');
/**
 * Returns once Enter is pressed, not once the answer is there, so callers wait for a bubble before
 * they check anything.
 */
async function say(page: Page, text: string) {
  await page.fill('#ais-input', text);
  await page.press('#ais-input', 'Enter');
}
/**
 * The words looked for can stand in the user's own bubble as well as in the answer; last() takes
 * the newest. A locator is resolved at each use, so it moves on when more bubbles arrive.
 */
const message = (page: Page, hasText: string) => page.locator('.ais-msg', { hasText }).last();

test('what the user corrects on a card is what gets booked', async () => {
  const page = await openPage();
  await open(page);
  await say(page, '내일 오후 2시 시공 일정 잡아줘');
  // Found by the grid and not by its inputs, because the grid stays when the inputs have given way
  // to plain text.
  const card = page.locator('.ais-inline-edit-grid');
  await card.getByLabel('제목').fill('어닝 교체');
  await card.getByLabel('날짜').fill('2026-04-02');
  await page.getByRole('button', { name: '✅ 달력에 바로 등록' }).click();
  await message(page, '캘린더에 등록 완료').waitFor();
  // An array in toMatchObject has to have the same length too, so a second booking would fail
  // here.
  expect(await rowsOn(page, 'events')).toMatchObject([{ title: '어닝 교체', start_date: '2026-04-02' }]);
  // What is typed there from now on would change nothing.
  expect(await card.locator('input, select').count()).toBe(0);
  expect(await card.innerText()).toContain('어닝 교체');
});

test('what a viewer may not change or enter is answered in the conversation', async () => {
  // The event exists beforehand, so that the first refusal is about changing a row and the second
  // about adding one.
  const page = await openPage({ role: 'viewer', events: [anEvent({ title: '어닝 교체' })] });
  await open(page);
  await say(page, '어닝 교체 일정 완료 처리해줘');
  await message(page, '이 일정을 수정할 권한이 없습니다.').waitFor();
  await say(page, '내일 오후 2시 시공 일정 잡아줘');
  await page.getByRole('button', { name: '✅ 달력에 바로 등록' }).click();
  await message(page, '공용 일정을 등록하거나 수정할 수 없습니다').waitFor();
  // One row that is still not done shows that neither command has written anything, whatever the
  // conversation said.
  expect(await rowsOn(page, 'events')).toMatchObject([{ title: '어닝 교체', is_done: false }]);
});

test('a drafted quote has one total, also for a customer whose card brings the VAT mode', async () => {
  const page = await openPage({ clients: [aClient({ biz_number: '123-45-67890' })] });
  await open(page);
  const quoteDraft = { client: '하늘카페', items: [{ name: '간판', qty: 1, unitPrice: 700_000 }] };
  // The parsed intent is handed over directly, so the test depends on no sentence being
  // understood.
  await run(page, 'executeParsedIntent', { action: 'draft_quote', reply: '', params: { quoteDraft } });
  // No expected sum is written down: the total is read from the quote screen, as the digits,
  // commas and 원 after 총, and the card has to show the same one. The check therefore holds for
  // either way of counting VAT.
  const total = /총 ([\d,]+원)/.exec(await page.locator('#qsm-total-summary').innerText())![1]!;
  expect(await page.locator('.ais-quote-total').innerText()).toContain(`합계 ${total}`);
});

test('the conversation survives a restart, and a card that waited says why it no longer does', async () => {
  const page = await openPage();
  await open(page);
  await say(page, '포스트잇에 간판 청소 적어줘');
  await page.getByRole('button', { name: '📌 공용 포스트잇으로 등록' }).click();
  await message(page, '간판 청소').locator('.ais-status').waitFor();
  // This card is left unanswered on purpose. The memo before it was confirmed, so after the
  // restart only the payment has something to explain.
  await say(page, '하늘카페 30만원 받음');
  await message(page, '300,000').waitFor();
  // The bubble can be there before the conversation is stored; a reload in between would lose the
  // card.
  await page.waitForFunction((key) => localStorage.getItem(key)?.includes('300,000'), CHAT);
  const explained = page.locator('.ais-msg', { hasText: '지난 대화의 카드' });
  // What is stored again is still explained after the second start.
  for (const count of [1, 2]) {
    // First pass: the waiting card explains itself (1), and the yes to it is answered with the
    // same explanation (2). Second pass: both come back from storage, so the count is 2 from the
    // beginning and nothing more is said.
    await reload(page);
    await open(page);
    await page.getByText('💾 이전 대화 맥락이 자동 복원되었습니다').waitFor();
    expect(await explained.first().innerText()).toContain('300,000');
    expect(await explained.count()).toBe(count);
    if (count === 1) await say(page, '등록해');
    await expect.poll(() => explained.count()).toBe(2);
  }
  // A yes to what was said since isn't for that card.
  await say(page, '포스트잇에 아크릴 주문 적어줘');
  // The confirmed memo from before the restart may show a button of the same name, so the newest
  // one is pressed.
  await page.getByRole('button', { name: '📌 공용 포스트잇으로 등록' }).last().click();
  await message(page, '아크릴 주문').locator('.ais-status').waitFor();
  await say(page, '응');
  // The new memo is already booked, so the yes has nothing to confirm. It gets the polite reply
  // and not the explanation about the old card.
  await message(page, '언제든 편하게').waitFor();
  await page.click('#ais-clear-btn');
  await page.getByText('💡 이렇게 말씀해 보세요!').waitFor();
  // Clearing removes the entry itself and doesn't leave an empty conversation under the key.
  expect(await page.evaluate((key) => localStorage.getItem(key), CHAT)).toBeNull();
});

test('a question that was asked before a restart can be answered after it', async () => {
  const page = await openPage({ clients: [aClient({ client_name: '하늘카페' })] });
  await open(page);
  // The sentence names the customer but no amount, which makes the assistant ask.
  await say(page, '하늘카페한테 돈 받음');
  await message(page, '금액을 함께 말씀해 주시면').waitFor();
  await reload(page);
  await open(page);
  // Only the amount is given now, so the customer on the card can only come from what was said
  // before the restart.
  await say(page, '30만원');
  await message(page, '300,000').waitFor();
  expect(await message(page, '300,000').getByLabel('거래처').inputValue()).toBe('하늘카페');
});

// The fields of a case are laid over the same stored value, and the last column says whether its
// text may appear. A savedAt of 0 is the beginning of 1970, so that conversation is far older than
// a week.
test.each([
  ['its user', { userId: USERS.admin.id }, true],
  ['another user', { userId: USERS.staff.id }, false],
  ['everybody once it is a week old', { savedAt: 0 }, false],
])('a stored conversation: %s', async (_, fields, isShown) => {
  // Harmless bold text is mixed with a foreign class, a picture and a script: the text has to come
  // through while the other three must not.
  const html = '<b class="ais-x modal">미수 30만원</b><img src="x"><script>fail()</script>';
  // The null in history checks that an entry which is no object doesn't keep the bubbles from
  // being restored.
  const stored = { savedAt: Date.parse('2026-03-09'), history: [null], bubbles: [{ role: 'bot', html }] };
  const page = await openPage({ storage: { [CHAT]: JSON.stringify({ ...stored, ...fields }) } });
  await open(page);
  // Some bubble appears in all three cases, restored or welcoming. Without this wait a count of 0
  // could simply mean that nothing was drawn yet.
  await page.locator('.ais-msg').first().waitFor();
  expect(await page.getByText('미수 30만원').count()).toBe(Number(isShown));
  // The assistant's avatar stands beside the bubble and not in it, so an img found here could only
  // come from the stored markup.
  expect(await page.locator('.ais-msg :is(img, script, .modal)').count()).toBe(0);
});

test('the conversation stays with its workspace and its user', async () => {
  const page = await openPage();
  await open(page);
  await say(page, '미르치과 현수막 메모 적어줘');
  const own = page.locator('.ais-msg.user', { hasText: '미르치과' });
  await own.waitFor();
  // The user's name stays the same, so what changes here is the workspace alone.
  const enter = (code: string) => run(page, 'applyWorkspaceSwitch', code, '', '', USERS.admin.name);
  await enter('nv-other');
  await own.waitFor({ state: 'detached' });
  await say(page, '온누리 메모 적어줘');
  await enter(WORKSPACE);
  await own.waitFor();
  // The count rules out a mixture: what was said in the other workspace must not have followed the
  // user back.
  expect(await page.locator('.ais-msg.user').count()).toBe(1);

  const logIn = async (id: string) => {
    await run(page, 'openLoginModal');
    await page.selectOption('#login-user-select', id);
    await run(page, 'doLogin');
  };
  await logIn(USERS.staff.id);
  await own.waitFor({ state: 'detached' });
  await say(page, '오늘 일정 알려줘');
  // The employee's words land under the key that held the admin's conversation before. That the
  // admin's bubble returns after the reload shows that it wasn't overwritten by them.
  await page.waitForFunction((key) => localStorage.getItem(key)?.includes('오늘 일정 알려줘'), CHAT);
  await reload(page);
  await logIn(USERS.admin.id);
  await open(page);
  await own.waitFor();
  expect(await page.locator('.ais-msg.user').count()).toBe(1);
});

test('what the owner says on an employee’s device leaves it with him, and the employee’s conversation waits', async () => {
  // Only the owner gets a PIN; the employee logs in with the field left empty.
  const owner = { ...USERS.admin, pin_code: hashPin('1111') };
  // The stored role and user id make the device the employee's before anybody logs in.
  const page = await openPage({
    users: [owner, USERS.staff],
    storage: { zodaz_member_role: 'staff', zodaz_current_user_id: USERS.staff.id },
  });
  // Takes the whole of localStorage and not one key, so a remainder of the owner's words is found
  // wherever it was put.
  const stored = () => page.evaluate(() => JSON.stringify(localStorage));
  await open(page);
  // The order matters: the employee's conversation has to exist before the owner speaks on the
  // same device, so that it is there to wait.
  for (const [id, pin, text] of [
    [USERS.staff.id, '', '온누리 메모 적어줘'],
    [owner.id, '1111', '미르치과 메모 적어줘'],
  ] as const) {
    await run(page, 'openLoginModal');
    await page.selectOption('#login-user-select', id);
    await page.fill('#login-pin-input', pin);
    await run(page, 'doLogin');
    await say(page, text);
    // The next login comes only after the words were stored; otherwise their later absence would
    // prove nothing.
    await expect.poll(stored).toContain(text);
  }
  await run(page, 'openLoginModal');
  await page.selectOption('#login-user-select', USERS.staff.id);
  await run(page, 'doLogin');
  // The owner's words have to be gone from the device as soon as the employee is back, before any
  // reload.
  await expect.poll(stored).not.toContain('미르치과');
  await reload(page);
  await open(page);
  await page.locator('.ais-msg.user', { hasText: '온누리' }).waitFor();
});

test('Enter picks the suggested party before it sends the command', async () => {
  const page = await openPage({ clients: [aClient({ client_name: '미르치과' })] });
  await open(page);
  // Typed key by key, as a person would, so that the suggestions can react to the @. The two
  // letters ㅁㄹ are the initial consonants of 미르, the beginning of the customer's name.
  await page.locator('#ais-input').pressSequentially('내일 @ㅁㄹ');
  await page.locator('.ais-vendor-ac-item.active').waitFor();
  await page.press('#ais-input', 'Enter');
  await expect.poll(() => page.inputValue('#ais-input')).toBe('내일 미르치과 ');
  // No bubble means that this Enter was used up by the suggestion and sent nothing.
  expect(await page.locator('.ais-msg.user').count()).toBe(0);
});

test('what is said is run like what is written, and no microphone is no dead button', async () => {
  const page = await openPage();
  await open(page);
  // Chromium knows speech recognition under the prefixed name, so both names are emptied to get a
  // browser without it.
  await page.evaluate(() =>
    Object.assign(window, { SpeechRecognition: null, webkitSpeechRecognition: null }),
  );
  await page.click('#ais-mic-btn');
  await expect.poll(() => toastsOn(page)).toContainEqual(expect.stringContaining('키보드로 입력해 주세요'));
  await page.evaluate(() => {
    // Reports its result only when it is stopped, first onresult and then onend. The empty
    // handlers are there for the page to replace, and results[0][0].transcript follows the shape
    // of the browser's own event.
    class Recognition {
      onresult = (_event: object) => {};
      onend = () => {};
      start() {}
      stop() {
        this.onresult({ results: [[{ transcript: ' 오늘 일정 알려줘 ' }]] });
        this.onend();
      }
    }
    Object.assign(window, { SpeechRecognition: Recognition });
  });
  await page.click('#ais-mic-btn');
  // The class in the selector makes the second click wait until recording has begun; this click
  // stops it and so delivers the sentence.
  await page.locator('#ais-mic-btn.recording').click();
  await page.locator('.ais-msg.user', { hasText: '오늘 일정 알려줘' }).waitFor();
  expect(await page.locator('#ais-mic-btn.recording').count()).toBe(0);
});

test('a large picture is shrunk, goes along with one command, and is no part of what is stored', async () => {
  const server = await startModelServer();
  // Registered at once, so the server is also stopped when a later step fails.
  onTestFinished(server.stop);
  const page = await openPage({ setUp: server.redirectPage });
  // Passed as a string, the expression may use a global of the page that the types here don't
  // know. The empty then drops the result, so that it needn't be carried out of the page, while
  // evaluate still waits for the promise.
  await page.evaluate(`multiAiProviders.verifyAndSaveAnyKey('sk-proj-${'g'.repeat(40)}').then(() => {})`);
  await open(page);
  const picture = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 3300, height: 1100 });
    // Behind the comma of a data URL stands the bare base64, which Buffer.from can turn back into
    // the bytes of a file.
    return canvas.toDataURL('image/png').split(',')[1]!;
  });
  const file = { name: '캡처.png', mimeType: 'image/png', buffer: Buffer.from(picture, 'base64') };
  await page.setInputFiles('#ais-img-file', file);
  await page.locator('#ais-img-preview-thumb').waitFor();
  // Counting starts here, so that what checking the key may have asked isn't taken for the
  // command.
  server.reset();
  // The input is empty: a picture alone is enough to be sent.
  await page.press('#ais-input', 'Enter');
  await expect.poll(() => server.asked()).toHaveLength(1);
  // The chosen file was a PNG and the pattern accepts JPEG only, so the conversion is checked
  // along the way. The match ends at the quote that closes the JSON string.
  const sent = /data:image\/jpeg;base64,[^"]+/.exec(JSON.stringify(server.requests.at(-1)!.body))![0];
  const size = await page.evaluate(async (url) => {
    const image = Object.assign(new Image(), { src: url });
    await image.decode();
    return [image.naturalWidth, image.naturalHeight];
  }, sent);
  // Both sides are halved, 3300 to 1650 and 1100 to 550, so the ratio of 3:1 is kept.
  expect(size).toEqual([1650, 550]);
  await page.locator('.ais-user-img-thumb').waitFor();
  // With the preview gone, the next command would go without the picture.
  expect(await page.locator('#ais-img-preview-bar').count()).toBe(0);
  await page.waitForFunction((key) => localStorage.getItem(key)?.includes('[첨부 이미지]'), CHAT);
  expect(await page.evaluate((key) => localStorage.getItem(key), CHAT)).not.toContain('data:image');

  // Name and type still claim a PNG, so the file gets past a check of these and fails only when
  // its bytes are read.
  await page.setInputFiles('#ais-img-file', { ...file, buffer: Buffer.from('no picture') });
  await expect.poll(() => toastsOn(page)).toContainEqual(expect.stringContaining('사진을 읽지 못했습니다'));
});

test.each([
  { viewport: { width: 1180, height: 820 } },
  { viewport: { width: 1024, height: 700 } },
  { phone: true },
])('the button covers no control of the calendar: %j', async (options) => {
  const page = await openPage({ ...demoFirm(), ...options });
  const covered = await page.locator('#ai-secretary-fab').evaluate((button) => {
    const { left, right, top, bottom } = button.getBoundingClientRect();
    // Nine points, three by three, 2 px inside the edges: a button from x = 100 to 156 is probed
    // at 102, 128 and 154.
    const points = [left + 2, (left + right) / 2, right - 2].flatMap((x) =>
      [top + 2, (top + bottom) / 2, bottom - 2].map((y) => [x, y] as const),
    );
    // elementsFromPoint returns the whole stack under a point and not just the top, so it also
    // sees what the button hides. closest turns an icon or text inside a control into that
    // control.
    const controls = points.flatMap(([x, y]) =>
      document
        .elementsFromPoint(x, y)
        .map((element) => element.closest('button, a, input, select, [role="gridcell"], .day-cell'))
        .filter((control) => control && control !== button),
    );
    // The beginning of the markup is enough to recognise the covered control in a failed
    // comparison with the empty list.
    return controls.map((control) => control!.outerHTML.slice(0, 80));
  });
  expect(covered).toEqual([]);
});

test.each([true, false])(
  'the drawer makes way for the screen that it has opened (phone: %s)',
  async (phone) => {
    const page = await openPage({ phone });
    await open(page);
    await say(page, '새 일정 등록 창 열어줘');
    // The screen has to be there before the drawer's absence counts: it is to give way, not just
    // to close.
    await page.locator('#evt-title').waitFor();
    await page.locator('#ai-secretary-drawer').waitFor({ state: 'detached' });
  },
);

test('what a button of an answer opens is not covered by the drawer', async () => {
  const page = await openPage(demoFirm());
  await open(page);
  await say(page, '오늘 일정');
  await page.locator('.ais-ev-item').first().click();
  await page.locator('#evt-title').waitFor();
  await page.locator('#ai-secretary-drawer').waitFor({ state: 'detached' });
});

test('the drawer leaves the buttons free that save what is open behind it, and returns to its place', async () => {
  const page = await openPage({ viewport: { width: 1024, height: 700 } });
  await open(page);
  const drawer = page.locator('#ai-secretary-drawer');
  const before = await drawer.boundingBox();
  await run(page, 'openErpVoucherModal');
  // A trial click waits until the button could be hit at that place, with nothing lying over it,
  // but doesn't press it, so no voucher is saved.
  await page.getByRole('button', { name: '확인 (저장)' }).click({ trial: true });
  await run(page, 'closeModal', 'erp-voucher-modal');
  await expect.poll(() => drawer.boundingBox()).toEqual(before);
});

test('a pop-out of the browser sends back what is typed into a card', async () => {
  const page = await openPage();
  await open(page);
  await say(page, '포스트잇에 아크릴 주문 적어줘');
  // Waiting for the popup starts before the click; the other way round the event could pass
  // unnoticed.
  const [popout] = await Promise.all([page.waitForEvent('popup'), page.click('#ais-popout-btn')]);
  await popout.locator('.ais-inline-edit-grid input').fill('아크릴 5T 주문');
  await popout.getByRole('button', { name: '📌 공용 포스트잇으로 등록' }).click();
  // The text was typed in the pop-out but is looked for in the rows of the main page: that is the
  // way back that is tested.
  await expect.poll(() => rowsOn(page, 'memos')).toMatchObject([{ content: '아크릴 5T 주문' }]);
  // The state has to travel the other way too: once the memo is booked, its button disappears from
  // the copy.
  await popout.getByRole('button', { name: '📌 공용 포스트잇으로 등록' }).waitFor({ state: 'detached' });
  await clickToClose(popout, '#wp-dock');
  await page.locator('#ai-secretary-drawer').waitFor();
});

test('the memory panel keeps, corrects and finds what the assistant is to remember', async () => {
  const page = await openPage();
  await open(page);
  await page.click('#ais-memory-btn');
  await page.fill('#ais-mem-add-inp', '현판 하청은 4만원');
  await page.press('#ais-mem-add-inp', 'Enter');
  await page.getByTitle('인라인 수정').click();
  await page.locator('.ais-mem-row input').fill('현판 하청은 5만원');
  await page.getByRole('button', { name: '✅ 저장' }).click();
  await page.fill('#ais-mem-search-inp', '5만원');
  // The category was never chosen, so it is the one the form starts with. The whole list is
  // compared, so the corrected fact has replaced the old one and doesn't stand beside it.
  expect(await page.locator('.ais-mem-row p').allTextContents()).toEqual(['단가/견적 현판 하청은 5만원']);
  expect(await page.textContent('#ais-mem-cnt')).toBe(' (1)');
  await page.locator('.ais-mem-row [title="삭제"]').click();
  // The search text is still in its field, yet the message is the one for no memories at all and
  // not the one for no match.
  await page.getByText('아직 저장된 기억이 없습니다.').waitFor();
});
