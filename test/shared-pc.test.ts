/**
 * Owner and employee share a PC, with two windows of the program: whatever the one has typed is out of the other's sight
 * in both, and there again afterwards.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { askHost } from './bridge';
import { demoFirm } from './demo-firm';
import { pageIsReady } from './loading';
import { run } from './page';
import { type Program, startProgram } from './program';
import { openScreen, SCREENS } from './screens';

const { users = [], memos = [], ...firm } = demoFirm();
const memo = memos.find(({ scope }) => scope === 'work')!;
/** Both may see everything, so no right hides what the other one has left. */
const [owner, partner] = users.map((user) => ({ ...user, role: 'admin' as const }));

let program: Program;
let windows: Page[];

beforeAll(async () => {
  program = await startProgram();
  const { page } = program;
  await run(page, 'batchUpsertToCloud', 'cal_users', [owner, partner]);
  await run(page, 'batchUpsertToCloud', 'cal_events', firm.events);
  await run(page, 'batchUpsertToCloud', 'cal_clients', firm.clients);
  await run(page, 'batchUpsertToCloud', 'cal_memos', [memo]);
  await run(page, 'saveStoreLocally', true);
  const other = await page.context().newPage();
  await other.goto(page.url());
  await pageIsReady(other);
  windows = [page, other];
  await logIn(owner!.name);
});
afterAll(() => program?.stop());

/** In the first window; the other one follows. */
async function logIn(name: string): Promise<void> {
  const [page] = windows as [Page];
  await run(page, 'openLoginModal');
  await page.selectOption('#login-user-select', { label: await labelOf(page, name) });
  await run(page, 'doLogin');
  for (const each of windows) await each.locator('#user-chip', { hasText: name }).waitFor();
}
const labelOf = (page: Page, name: string) =>
  page
    .locator('#login-user-select option', { hasText: name })
    .first()
    .evaluate((option) => (option as HTMLOptionElement).label);

const drawn = (page: Page) =>
  page.evaluate(() => new Promise<void>((done) => requestAnimationFrame(() => setTimeout(done))));

/** What was typed, by the word that stands for it. */
const fields = new Map<string, string>();
let lastWord = 0;

/** Writes a word of its own into each text field in sight that has none yet. */
async function typeEverywhere(page: Page, screen: string): Promise<void> {
  // The other window is written into at the same time.
  lastWord += 1000;
  const first = lastWord;
  const names = await page.evaluate((first) => {
    const empty = [...document.querySelectorAll<HTMLInputElement | HTMLTextAreaElement>('input, textarea')]
      .filter((field) => ['text', 'textarea', 'tel', 'email', 'url'].includes(field.type))
      .filter((field) => field.checkVisibility() && !field.readOnly && !field.disabled && !field.inputMode)
      .filter((field) => !/표식\d+끝/.test(field.value));
    for (const [i, field] of empty.entries()) {
      const { set } = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')!;
      set!.call(field, `표식${first + i}끝`);
      field.dispatchEvent(new Event('input', { bubbles: true }));
    }
    return empty.map(({ id, ariaLabel, placeholder }) => id || ariaLabel || placeholder);
  }, first);
  for (const [i, name] of names.entries()) fields.set(`표식${first + i}끝`, `${screen}: ${name}`);
}

/** In texts, in fields, in frames and in the document that would be printed. */
const seenOn = async (page: Page) => {
  await drawn(page);
  const marks = await page.evaluate(() => {
    const texts = [String(Reflect.get(window, '_currentInAppViewerHtml'))];
    const read = ({ body }: Document) => {
      texts.push(body.innerHTML);
      for (const field of body.querySelectorAll<HTMLInputElement>('input, textarea')) texts.push(field.value);
      for (const { contentDocument } of body.querySelectorAll('iframe'))
        if (contentDocument) read(contentDocument);
    };
    read(document);
    return [...new Set(texts.join('\n').match(/표식\d+끝/g))];
  });
  return marks.map((mark) => fields.get(mark)!).sort();
};

const unsaved = (page: Page) => run<string[]>(page, 'unsavedWork');
const openWindows = (page: Page) => page.evaluate(() => document.body.dataset['modalOpen']?.split(' ') ?? []);

/** The project of the quantity studio is the firm's, and stored with every key. */
const isStored = (field: string) => field.includes('nb-project');
/** What was looked for is no work; and a panel that the other one has closed stays closed. */
const isElsewhere = (field: string) => /search|select|ais-input|office-chat-input/.test(field);

test('words in the windows outside the calendar go and come with their writer', async () => {
  const [page] = windows as [Page];
  await run(page, 'openOfficeChatPopout');
  await run(page, 'toggleAiSecretaryDrawer');
  await page.locator('#ai-secretary-drawer').getByText('창 분리').click();
  const fields = [
    (await program.waitForWindow('office_chat_popout_')).locator('#office-chat-input'),
    (await program.waitForWindow('ai_sec_popout_')).locator('.popout-composer input'),
  ];
  for (const field of fields) await field.fill('둘만의 이야기');
  const values = () => Promise.all(fields.map((field) => field.inputValue()));
  await expect.poll(() => unsaved(page)).toEqual(expect.arrayContaining(['채팅 글', 'AI 비서에게 쓰던 글']));
  await logIn(partner!.name);
  await expect.poll(values).toEqual(['', '']);
  await logIn(owner!.name);
  await expect.poll(values).toEqual(['둘만의 이야기', '둘만의 이야기']);
  for (const close of ['closeChatPopout', 'closeAiPopout'] as const) await askHost(page, close);
});

/** Windows that open from others. */
const FURTHER: typeof SCREENS = {
  party: [['openErpPartyModal']],
  item: [['openErpVoucherModal'], ['openErpItemPopup']],
  reminder: [['openUnpaidKakaoReminderModal', '금강건설']],
  report: [['openErpPrintModal']],
  'scheduled-mail': [['openPsmAutoScheduleModal']],
  memo: [['openMemoDetailModal', memo.id]],
  scanner: [['quoteAutoLearner.openLearningOcrModal']],
};
/** Nobody types more than a PIN or an answer to the maker into these, or they only show something. */
const NOT_WRITTEN_IN = [
  'opening-firm-modal',
  'finance-pin-modal',
  'personal-lock-quick-modal',
  'image-lightbox-modal',
  'psm-email-preview-modal',
  'psm-due-confirm-modal',
  'pbe-smtp-help-modal',
  'client-admin-note-popup',
  'app-update-notice-modal',
];

test('what one of them is typing is hidden from the other, and comes back', {
  timeout: 600_000,
}, async () => {
  const screens = Object.entries({ ...SCREENS, ...FURTHER });
  const half = Math.ceil(screens.length / 2);
  const parts = [screens.slice(0, half), screens.slice(half)];
  const written = new Set(NOT_WRITTEN_IN);
  await Promise.all(
    windows.map(async (page, i) => {
      for (const [name, steps] of parts[i]!) {
        await openScreen(page, steps);
        await drawn(page);
        await typeEverywhere(page, name);
        for (const id of await openWindows(page)) written.add(id);
      }
    }),
  );
  // A new one has to be opened here too.
  const all = await windows[0]!.locator('.modal-backdrop').evaluateAll((list) => list.map(({ id }) => id));
  expect(all.filter((id) => !written.has(id))).toEqual([]);

  const state = () =>
    Promise.all(windows.map(async (page) => ({ seen: await seenOn(page), unsaved: await unsaved(page) })));
  const before = await state();

  await logIn(partner!.name);
  const found = await Promise.all(
    windows.map(async (page, i) => {
      const left = new Set(await seenOn(page));
      for (const [, steps] of parts[i]!) {
        await openScreen(page, steps);
        for (const field of await seenOn(page)) left.add(field);
      }
      return [...left].filter((field) => !isStored(field));
    }),
  );
  expect(found).toEqual([[], []]);

  await logIn(owner!.name);
  const after = await state();
  for (const [i, { seen, unsaved }] of before.entries()) {
    const lost = seen.filter((field) => !after[i]!.seen.includes(field));
    expect(lost.filter((field) => !isStored(field) && !isElsewhere(field))).toEqual([]);
    expect(after[i]!.unsaved).toEqual(expect.arrayContaining(unsaved));
  }
});
