/*
 * Types, taps and pastes into the sample form as a user would, then compares what the fields show
 * with what the draft holds. Most tests start with openForm, act on the page and read the draft
 * back through the sampleState command. Korean input is imitated through the browser's debugging
 * protocol, because ordinary key presses don't produce half-finished syllables. The sample is
 * built once for all tests.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { anEvent } from '../fixtures';
import { openPage, run } from '../page';
import { buildSample } from './build';

const setUp = buildSample();

async function openForm(phone = false) {
  const page = await openPage({ setUp, phone });
  await run(page, 'openModal', 'sample-form');
  const session = await page.context().newCDPSession(page);
  // Shows text as a syllable still being composed, with the caret at its end, in whichever field
  // has the focus. Calling keyboard.insertText afterwards commits it.
  const compose = (text: string) =>
    session.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
  return { page, compose };
}

const form = (page: Page) => run<Record<string, unknown>>(page, 'sampleState');
const focusedId = (page: Page) => page.evaluate(() => document.activeElement?.id);

test('a syllable survives a colleague’s change and an automatic, and its Enter submits nothing', async () => {
  const { page, compose } = await openForm();
  await compose('ㄱ');
  await compose('가');
  await run(page, 'batchUpsertToCloud', 'cal_events', [anEvent()]);
  // The new event changes the form's subtitle, which proves that the form was redrawn in the
  // middle of the syllable.
  await page.getByText('일정 1건', { exact: true }).waitFor();
  // The automatic's title arrives while the user is composing and must not replace what is being
  // typed.
  await run(page, 'sampleSet', { title: '다른 값' }, 'automatic');
  await compose('간');
  // This Enter belongs to the input method and ends the syllable; counting it would save a
  // half-typed form. The plain Enter further down is the one that counts.
  await page.dispatchEvent('#sample-title', 'keydown', { key: 'Enter', isComposing: true });
  await page.keyboard.insertText('간');
  await compose('파');
  await page.keyboard.insertText('판');
  expect(await page.inputValue('#sample-title')).toBe('간판');
  expect(await form(page)).toMatchObject({ title: '간판', submits: 0 });
  await page.keyboard.press('Enter');
  expect(await form(page)).toMatchObject({ submits: 1 });
});

test('money is grouped as it is typed, keeps the caret, reads words and follows the draft', async () => {
  const { page } = await openForm();
  const amount = page.locator('#sample-amount');
  await amount.pressSequentially('125000');
  // Five steps left in 125,000 put the caret behind 12, so typing 34 gives 12345000. A caret that
  // jumped to the end after regrouping would give another number.
  for (let n = 0; n < 5; n++) await amount.press('ArrowLeft');
  await page.keyboard.type('34');
  expect(await amount.inputValue()).toBe('12,345,000');
  for (const [typed, won] of [
    ['3만 5천', 35_000],
    ['-2만', -20_000],
    ['₩1,200원', 1200],
    ['약 5만원', 50_000],
    ['30,000 (현금)', 30_000],
    ['', 0],
  ] as const) {
    await amount.fill(typed);
    expect(await form(page)).toMatchObject({ amount: won });
  }
  // What can't be read is neither booked nor lost.
  await amount.fill('10000+5000');
  await amount.blur();
  // The draft gets 0, while the field keeps the text and marks it invalid, so the user can still
  // correct it.
  expect(await form(page)).toMatchObject({ amount: 0 });
  expect([await amount.inputValue(), await amount.getAttribute('aria-invalid')]).toEqual([
    '10000+5000',
    'true',
  ]);
  // A refund must not become a debt.
  const quantity = page.locator('#sample-quantity');
  await quantity.fill('-3');
  expect(await form(page)).toMatchObject({ quantity: 0 });
  await quantity.fill('');
  await run(page, 'sampleSet', { amount: 77_000 });
  expect(await amount.inputValue()).toBe('77,000');
  // Typed key by key, the text passes through "1." and "1.0". Rewriting either as 1 would turn the
  // result into 15 or 105.
  await page.locator('#sample-quantity').pressSequentially('1.05');
  expect(await form(page)).toMatchObject({ quantity: 1.05 });
});

test('a second press does nothing until the first has ended', async () => {
  const { page } = await openForm();
  // The save stays pending until sampleFinishSave, so the second click of the pair falls into a
  // running save.
  await page.dblclick('#sample-save');
  expect(await form(page)).toMatchObject({ saves: 1 });
  await run(page, 'sampleFinishSave');
  await page.click('#sample-save');
  expect(await form(page)).toMatchObject({ saves: 2 });
});

test('the combo box works by keyboard, and a click in mid-syllable picks the whole name', async () => {
  const { page, compose } = await openForm();
  const party = page.locator('#sample-party');
  const options = page.getByRole('listbox').getByRole('option');
  await party.focus();
  await page.getByText('거래처 2004곳').waitFor();
  // Of the 2004 names just a part is drawn, though the header counts them all.
  expect(await options.count()).toBeLessThan(100);
  await party.fill('하늘');
  // Two names contain 하늘, and ArrowUp lands on the later one, 하늘카페.
  await party.press('ArrowUp');
  await party.press('Enter');
  expect([await party.inputValue(), await options.count()]).toEqual(['하늘카페', 0]);

  await party.fill('바다');
  // Without an arrow key Enter keeps the text as typed, although 바다식당 would match. A new party can
  // thus be entered.
  await party.press('Enter');
  expect(await party.inputValue()).toBe('바다');

  await party.fill('');
  // 푸 is still uncommitted when the option is clicked. Neither the click nor the later blur may
  // leave that syllable in the name.
  await compose('푸');
  await options.filter({ hasText: '푸른호텔' }).click();
  expect([await party.inputValue(), await focusedId(page)]).toEqual(['푸른호텔', 'sample-party']);
  await party.blur();
  expect(await form(page)).toMatchObject({ party: '푸른호텔' });

  await party.click();
  await page.locator('#sample-menu').press('Enter');
  // The party's list has closed, so the one popover is the menu. ArrowUp goes to its last item,
  // which empties the draft.
  expect(await page.locator('.popover').count()).toBe(1);
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('Enter');
  expect([await party.inputValue(), await focusedId(page)]).toEqual(['', 'sample-menu']);
});

test('a phone picks by touch and copies without the asynchronous clipboard', async () => {
  const { page } = await openForm(true);
  await page.tap('#sample-form .erp-combo-chevron-btn');
  // The keyboard takes half of the screen.
  await page.setViewportSize({ width: 390, height: 500 });
  await page.getByRole('option', { name: '바다식당' }).tap();
  expect(await form(page)).toMatchObject({ party: '바다식당' });

  await page.fill('#sample-title', '어닝');
  await page.tap('#sample-copy');
  // The second tap comes while the button still shows its success text, which must not become its
  // lasting label.
  await page.tap('#sample-copy');
  expect(await page.textContent('#sample-copy')).toBe('✅ 완료!');
  await page.focus('#sample-title');
  await page.keyboard.press('End');
  await page.keyboard.press('Control+V');
  await page.clock.runFor(1800);
  // The label returns with the title as it is now, after the paste, and not as it was when copied.
  expect(await page.textContent('#sample-copy')).toBe('복사 어닝어닝');
});

test('the prompt answers with the text as typed, or with null', async () => {
  const { page } = await openForm();
  // The answer is wrapped in an object because an async function would otherwise wait for the
  // returned promise, which settles only once the dialog is answered.
  const ask = async (title: string) => {
    const answer = run(page, 'showCustomInputModal', title, '첫 줄\n<b>둘째</b>', '기본');
    await page.getByRole('heading', { name: title }).waitFor();
    return { answer };
  };
  const replaced = await ask('첫 질문');
  const second = await ask('둘째 질문');
  // A new question takes the place of an open one, whose caller gets null instead of waiting
  // forever.
  expect(await replaced.answer).toBeNull();
  await page.getByText('<b>둘째</b>').click();
  await page.locator('#custom-prompt-ok').click();
  expect(await second.answer).toBe('기본');

  const typed = await ask('셋째 질문');
  // Typing replaces the suggested 기본, and the spaces around 5 are kept.
  await page.keyboard.type(' 5 ');
  await page.keyboard.press('Enter');
  expect([await typed.answer, await focusedId(page)]).toEqual([' 5 ', 'sample-title']);

  for (const cancel of [
    () => page.keyboard.press('Escape'),
    () => page.mouse.click(5, 5),
    () => page.click('#custom-prompt-cancel'),
  ]) {
    const { answer } = await ask('다음 질문');
    await cancel();
    expect(await answer).toBeNull();
  }
});
