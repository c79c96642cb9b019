/*
 * Checks the firm's profile from the wording of its seal to its exchange between devices. The
 * seal's letters are tested as a plain function; the other tests open a page with prepared
 * storage, memos or role, run commands by name or use the form, and then read the stored profile,
 * the rows and the toasts. The test with two devices starts a cloud server of its own and polls,
 * since changes arrive there with a delay.
 */
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { startCloud } from '../../cloud/server/index.ts';
import { reload } from '../../test/loading';
import { openPage, rowsOn, run, says, toastsOn } from '../../test/page';
import { QUOTE_SUPPLIER_STORAGE_KEY as KEY, type SupplierConfig } from '../books/profile';
import type { Memo } from '../core/types';
import { sealCells } from './seal';

// At most four cells are filled. Three letters leave room for one 인, and two letters give only
// three cells. One letter is filled up with 인직인, and an empty name becomes 직인 plus 인. Six letters
// are cut to four, which drops the 인.
test.each([
  ['대표자 김한빛', '김한빛인'],
  ['가나 대표', '가나인'],
  ['빛', '빛인직인'],
  [' 대표 ', '직인인'],
  ['한빛광고기획', '한빛광고'],
])('the seal of "%s" reads %s', (name, cells) => {
  expect(sealCells(name).join('')).toBe(cells);
});

const profileOn = (page: Page) => run<SupplierConfig>(page, 'getQuoteSupplierConfig');
/**
 * Months 1 to 3 give ISO times that sort in the order of their names.
 */
const [EARLY, LATE, LATEST] = [1, 2, 3].map((month) => `2026-0${month}-01T00:00:00.000Z`) as [
  string,
  string,
  string,
];
/**
 * The two sides carry different company names, so the name that is left tells which side won.
 */
const here = (updatedAt: string) => ({ companyName: '이 기기', updatedAt });
/**
 * The time stands both inside the content and on the row; fields can replace the row's time alone.
 */
const shared = (updatedAt: string, fields: Partial<Memo> = {}): Memo => ({
  id: '00000000-0000-4000-8000-0000000000aa',
  scope: 'supplier_cfg',
  content: JSON.stringify({ companyName: '사무실', updatedAt }),
  updated_at: updatedAt,
  ...fields,
});

// Each case gives the local profile, the workspace's memos, the name that must win and, if needed,
// the workspace that the local copy belongs to. In the third case the content still says EARLY,
// but the row's LATEST beats the local LATE, so the row's own time counts as well.
test.each<[string, object, Memo[], string, string?]>([
  ['a tie goes to the workspace', here(EARLY), [shared(EARLY)], '사무실'],
  ['the newer local copy is shared', here(LATE), [shared(EARLY)], '이 기기'],
  ['what was brought back elsewhere holds', here(LATE), [shared(EARLY, { updated_at: LATEST })], '사무실'],
  ['an empty workspace gets the local copy', here(EARLY), [], '이 기기'],
  [
    'an e-mail alone replaces nothing',
    { email: 'a@example.com', updatedAt: LATE },
    [shared(EARLY)],
    '사무실',
  ],
  ["another firm's newer profile replaces nothing", here(LATE), [shared(EARLY)], '사무실', 'other-firm'],
  ['a reset on another device empties this one', here(EARLY), [shared(LATE, { is_deleted: true })], ''],
])('%s', async (_, local, memos, name, workspace) => {
  // Spreading an undefined workspace adds nothing, so the other cases store no workspace key at
  // all.
  const storage = {
    [KEY]: JSON.stringify(local),
    ...(workspace && { zodaz_quote_supplier_workspace: workspace }),
  };
  const page = await openPage({ memos, storage });
  await run(page, 'syncQuoteSupplierConfigWithCloud');
  expect((await profileOn(page)).companyName).toBe(name);
  // Both sides must agree: the workspace ends with exactly one living profile row of the winning
  // name, or with none after a reset.
  const rows = (await rowsOn(page, 'memos')).filter(
    (memo) => memo.scope === 'supplier_cfg' && !memo.is_deleted,
  );
  expect(rows.map((memo) => JSON.parse(memo.content!).companyName)).toEqual(name ? [name] : []);
});

/**
 * The command waits for the answer, so its promise is kept aside until the button has been
 * clicked. Awaiting it first would never end.
 */
async function resetProfile(page: Page, answer: 'ok' | 'cancel' = 'ok') {
  const resetting = run(page, 'resetQuoteSupplierConfigToDefault');
  await page.click(`#app-confirm-${answer}`);
  await resetting;
}

// The staff run is awaited directly: the right is checked before the question, so there is no
// confirmation to answer.
test('a reset needs the finance right and a yes', async () => {
  const staff = await openPage({ memos: [shared(EARLY)], role: 'staff' });
  await run(staff, 'resetQuoteSupplierConfigToDefault');
  expect((await profileOn(staff)).companyName).toBe('사무실');
  const owner = await openPage({ memos: [shared(EARLY)] });
  await resetProfile(owner, 'cancel');
  expect((await profileOn(owner)).companyName).toBe('사무실');
});

test('the bank account takes the finance right, and its change is told in the history', async () => {
  const account = (bankAccount: string) => ({
    [KEY]: JSON.stringify({ companyName: '한빛광고', bankAccount }),
  });
  const viewer = await openPage({ role: 'viewer', storage: account('국민 1-1') });
  await run(viewer, 'openQuoteSupplierModal');
  // Declining the prompt keeps the viewer's role, so the checks below run without the finance
  // right.
  await viewer.getByText('취소 (직원모드 유지)').click();
  await run(viewer, 'switchTab', 'settings');
  expect(await viewer.isEditable('#cfg-sup-bank')).toBe(false);
  // A direct call is refused too, so the rule doesn't rest on the read-only field alone.
  expect(await run(viewer, 'saveQuoteSupplierConfig', { bankAccount: '가짜 9-9' })).toBe(false);
  expect((await profileOn(viewer)).bankAccount).toBe('국민 1-1');

  const owner = await openPage({ storage: account('국민 1-1') });
  await run(owner, 'switchTab', 'settings');
  await owner.fill('#cfg-sup-bank', '신한 2-2');
  await owner.getByText('기본정보 즉시 저장').click();
  expect((await rowsOn(owner, 'auditLogs'))[0]).toMatchObject({
    actor_name: '김대표',
    target_title: "업체정보 변경: 입금계좌 '국민 1-1' → '신한 2-2'",
  });
});

test('what was typed on the settings tab stays until it is saved, and leaving the tab says so', async () => {
  const page = await openPage();
  await run(page, 'switchTab', 'settings');
  await page.fill('#cfg-sup-company', '한빛광고');
  await page.fill('#cfg-sup-bank', '국민 1-1');
  // Leaving the tab must warn and keep the typed text, not save it.
  await run(page, 'switchTab', 'calendar');
  await says(page, '기본정보에 입력한 내용이 아직 저장되지 않았습니다');
  expect(await run(page, 'hasUnsavedWork')).toBe(true);

  await run(page, 'openQuoteSupplierModal');
  await page.fill('#qs-company-name', '한빛간판');
  await page.getByText('업체정보·로고·도장 저장').click();
  await run(page, 'switchTab', 'settings');
  await page.getByText('기본정보 즉시 저장').click();
  // Both fields were typed on the card, but the modal then changed the company name. So the card
  // gives up its own 한빛광고 and saves only the account over the modal's 한빛간판.
  expect(await profileOn(page)).toMatchObject({ companyName: '한빛간판', bankAccount: '국민 1-1' });
  expect(await run(page, 'hasUnsavedWork')).toBe(false);
});

test('the modal stores nothing but a first seal before it is saved, and a reset leaves nothing', async () => {
  const page = await openPage({ storage: { [KEY]: JSON.stringify({ defaultTheme: 'emerald_trust' }) } });
  await run(page, 'openQuoteSupplierModal');
  await page.fill('#qs-company-name', ' 한빛광고 ');
  await page.fill('#qs-ceo-name', '대표 김한빛');
  await page.fill('#qs-quote-prefix', '');
  await page.getByText('전자도장 자동생성').click();
  const seal = () => page.getAttribute('#qs-stamp-preview-box img', 'src');
  // There was no seal yet, so this one is stored at once, while the typed names stay in the form.
  const first = await seal();
  expect(first).toMatch(/^data:image\/png/);

  // The name in the form is unchanged since the first press, so this press asks for the wording.
  await page.getByText('전자도장 자동생성').click();
  await page.fill('#custom-prompt-input', '한빛광고');
  await page.click('#custom-prompt-ok');
  await expect.poll(seal).not.toBe(first);
  // The second seal is stored as well, because it replaces one drawn in this same form, not one
  // the firm had before.
  expect(await profileOn(page)).toMatchObject({ companyName: '', ceoName: '', stampDataUrl: await seal() });

  // The typed names are unsaved, so closing asks first; cancelling keeps the form open for the
  // next steps.
  await page.getByRole('button', { name: '닫기', exact: true }).last().click();
  await page.click('#app-confirm-cancel');

  // These bytes are no picture in spite of the name and type, so reading fails and the logo must
  // stay empty.
  await page.setInputFiles('#qs-logo-file-input', {
    name: 'a.png',
    mimeType: 'image/png',
    buffer: Buffer.from('no'),
  });
  await says(page, '사진 1장을 읽지 못했습니다');
  await page.getByText('업체정보·로고·도장 저장').click();
  // The spaces around the name are gone, the emptied prefix has fallen back to its default, and
  // the theme that was stored before is kept.
  expect(await profileOn(page)).toMatchObject({
    companyName: '한빛광고',
    quotePrefix: 'QT-2026',
    defaultTheme: 'emerald_trust',
    logoDataUrl: '',
    stampDataUrl: expect.stringMatching(/^data:image\/png/),
  });

  // Now the firm has a saved seal, so a newly drawn one may change only the preview, and the
  // stored profile must stay equal.
  const saved = await profileOn(page);
  await run(page, 'openQuoteSupplierModal');
  await page.getByText('전자도장 자동생성').click();
  await expect.poll(seal).not.toBe(saved.stampDataUrl);
  expect(await profileOn(page)).toEqual(saved);

  await resetProfile(page);
  // A sync after the reset must not bring the old profile back.
  await run(page, 'syncQuoteSupplierConfigWithCloud');
  expect(await page.inputValue('#qs-company-name')).toBe('');
  expect((await profileOn(page)).stampDataUrl).toBe('');
});

test('the settings card keeps the other fields, and reports a save that the device refuses', async () => {
  const page = await openPage({
    storage: { [KEY]: JSON.stringify({ companyName: '한빛광고', authorName: '박실장' }) },
  });
  await run(page, 'switchTab', 'settings');
  await page.fill('#cfg-sup-bizno', '1234567890');
  // Replacing the method on the prototype makes each later write to storage fail as if the device
  // were full.
  await page.evaluate(() => {
    Storage.prototype.setItem = () => {
      throw new DOMException('full', 'QuotaExceededError');
    };
  });
  await page.getByText('기본정보 즉시 저장').click();
  await says(page, '저장하지 못했습니다');
  expect((await toastsOn(page)).join()).not.toContain('저장되었습니다');

  // Loading the page again brings back the browser's own setItem, so the same save can now
  // succeed.
  await reload(page);
  await run(page, 'switchTab', 'settings');
  await page.fill('#cfg-sup-bizno', '1234567890');
  await page.getByText('기본정보 즉시 저장').click();
  // Ten typed digits are stored as 123-45-67890, and the author's name, which the card doesn't
  // show, survives.
  expect(await profileOn(page)).toMatchObject({
    companyName: '한빛광고',
    authorName: '박실장',
    bizNo: '123-45-67890',
  });
});

test('logo and seal reach a second device, and so does a reset', async () => {
  const cloud = await startCloud();
  onTestFinished(() => cloud.stop());
  async function openDevice() {
    const page = await openPage({
      now: 'real',
      storage: { zodaz_sb_url: cloud.url, zodaz_sb_key: cloud.anonKey },
    });
    // Each device must be online before the first save, as the test is about live exchange.
    await page.waitForSelector('#sync-badge.online', { state: 'attached' });
    return page;
  }
  const office = await openDevice();
  const workshop = await openDevice();
  await run(workshop, 'saveQuoteSupplierConfig', { companyName: '옛 상호' });
  // A first small change shows that the link works before pictures are sent the other way.
  await expect.poll(() => profileOn(office)).toMatchObject({ companyName: '옛 상호' });

  await run(office, 'openQuoteSupplierModal');
  await office.fill('#qs-company-name', '한빛광고');
  await office.setInputFiles('#qs-logo-file-input', {
    name: 'logo.png',
    mimeType: 'image/png',
    buffer: await office.screenshot(),
  });
  await office.waitForSelector('#qs-logo-preview-box img');
  await office.getByText('전자도장 자동생성').click();
  await office.getByText('업체정보·로고·도장 저장').click();
  const saved = await profileOn(office);
  expect(saved.logoDataUrl).toMatch(/^data:image\//);
  await expect.poll(() => profileOn(workshop)).toEqual(saved);

  await resetProfile(office);
  await expect
    .poll(() => profileOn(workshop))
    .toMatchObject({ companyName: '', logoDataUrl: '', stampDataUrl: '' });
});

// dispatchEvent returns false when a listener has called preventDefault. True therefore means that
// the paste was left to the field, and false that the picture was taken.
test('a pasted picture becomes the logo, or the seal while the focus is there; text stays in its field', async () => {
  const page = await openPage();
  await run(page, 'openQuoteSupplierModal');
  const paste = (selector: string, text = '') =>
    page.evaluate(
      async ([selector, text]) => {
        const canvas = Object.assign(document.createElement('canvas'), { width: 8, height: 8 });
        const picture = await new Promise<Blob | null>((done) => canvas.toBlob(done));
        const clipboardData = new DataTransfer();
        clipboardData.items.add(new File([picture!], 'a.png', { type: 'image/png' }));
        if (text) clipboardData.setData('text', text);
        const target = document.querySelector<HTMLElement>(selector)!;
        target.focus();
        const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
        return target.dispatchEvent(event);
      },
      [selector, text] as const,
    );
  expect(await paste('#qs-company-name', '한빛광고')).toBe(true);
  expect(await paste('#qs-stamp-preview-box')).toBe(false);
  await page.locator('#qs-stamp-preview-box img').waitFor();
  // This also shows that the first paste, which carried text beside its picture, set no logo.
  expect(await page.locator('#qs-logo-preview-box img').count()).toBe(0);
  expect(await paste('#qs-company-name')).toBe(false);
  await page.locator('#qs-logo-preview-box img').waitFor();
});
