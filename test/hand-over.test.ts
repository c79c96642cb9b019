/** What one firm or person has open is gone when the next one takes over the window, and covered while it is locked. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { PageOptions } from './browser';
import { aClient, anEvent, USERS, WORKSPACE } from './fixtures';
import { openPage, repeatPin, run } from './page';
import { SHOP_FRONT } from './shop-front';

const SECRET = '비밀카페';
/**
 * The job's amount as the page writes it. It has to change together with `amount` below, or the
 * searches for it would find nothing and pass.
 */
const AMOUNT = '7,654,321';
/**
 * Carries the secret as title and client, an unpaid amount and a photo, so that the windows opened
 * from it have something to leave behind.
 */
const job = anEvent({
  title: `${SECRET} 간판`,
  client_name: SECRET,
  amount: 7_654_321,
  payment_status: 'unpaid',
  image_data: SHOP_FRONT,
});
const memo = {
  id: '22222222-2222-4222-8222-222222222222',
  scope: 'work',
  content: `${SECRET} 메모`,
  created_at: job.created_at,
  updated_at: job.updated_at,
};

/**
 * Each row is opened by its command with the arguments after it, and counts as open once its
 * selector is visible. The order matters, because `MONEY` picks rows by their position from the
 * end.
 */
const SCREENS: [selector: string, command: string, ...args: unknown[]][] = [
  ['#office-chat-panel', 'toggleOfficeChatPanel', true],
  ['#ai-secretary-drawer', 'openAiApiKeyWizard'],
  ['#zodaz-boq-modal', 'openZodazBoqStudioModal'],
  ['#memo-detail-modal', 'openMemoDetailModal', memo.id],
  ['#mesuro-modal', 'openMesuroWorkspaceModal', job.id],
  ['#photo-report-modal', 'openPhotoReportModal', job.id],
  ['#design-proof-studio-modal', 'openDesignProofStudioModal', job.id],
  ['#sign-calc-permit-modal', 'openSignCalcPermitModal', 'permit'],
  ['#event-modal', 'openEventModal', job.id],
  ['#client-history-modal', 'openClientHistoryModal', SECRET],
  ['#ocr-receipt-modal', 'openOcrReceiptModal', { source: 'purchase_ledger', party: SECRET }],
  ['#quote-statement-manager-modal', 'openQuoteStatementManagerModal', '', job.id],
  ['#settlement-modal', 'openSettlementModal'],
  ['#purchase-statement-manager-modal', 'openPurchaseStatementManagerModal', SECRET, 'sales'],
  ['#designer-pelmo-hub-modal', 'openDesignerPelmoHubModal'],
];
/**
 * The slice takes the fifth to the second row from the end: the receipt, quote, settlement and
 * purchase windows, without the designer hub. A row added or moved there changes which windows
 * must close when the money is locked away.
 */
const MONEY = ['#zodaz-boq-modal', ...SCREENS.slice(-5, -1).map(([selector]) => selector)];
/** It hides the panels while it is open. */
const PICTURE = 'image-lightbox-modal';

/**
 * Runs inside the page, so the selectors are handed over as an argument. An element that doesn't
 * exist counts as hidden, as does one that is transparent or has its visibility off.
 */
const seen = (page: Page, selectors: readonly string[]) =>
  page.evaluate(
    (selectors) =>
      selectors.filter((selector) =>
        document
          .querySelector(selector)
          ?.checkVisibility({ visibilityProperty: true, opacityProperty: true }),
      ),
    selectors,
  );

/** Elements that show one of the words, as text or in a field. */
const showing = (page: Page, words: readonly string[]) =>
  page.evaluate((words) => {
    // Takes an element's own text nodes only, so that a word is reported where it stands and not
    // again for every ancestor. What is typed into a field is in its value, not in its child
    // nodes.
    const textOf = (element: Element) =>
      element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement
        ? element.value
        : [...element.childNodes].map((node) => (node.nodeType === 3 ? node.nodeValue : '')).join('');
    // Toasts are left out. The result names the element and the start of its text, so that a
    // failed comparison with the empty list tells where the word was found.
    return [...document.querySelectorAll('body :not(script, style, .toast)')]
      .filter((element) => words.some((word) => textOf(element).includes(word)))
      .filter((element) => element.checkVisibility({ visibilityProperty: true, opacityProperty: true }))
      .map(
        (element) => `${element.tagName} ${element.id || element.className}: ${textOf(element).slice(0, 60)}`,
      );
  }, words);

/**
 * Leaves the page with everything open and drafts typed in. An option replaces the whole list of
 * that name: a test that passes its own events and memos still gets the client from here.
 */
async function openAll(options: PageOptions = {}) {
  const page = await openPage({
    events: [job],
    memos: [memo],
    clients: [aClient({ client_name: SECRET })],
    ...options,
  });
  await page.fill('#quick-memo-input', `${SECRET}에 전화`);
  await page.click('#ai-secretary-fab');
  await page.fill('#ais-input', `${SECRET} 미수금`);
  // Each window is awaited before the next command, and none is closed, so they all lie open
  // together at the end.
  for (const [selector, command, ...args] of SCREENS) {
    await run(page, command, ...args);
    await page.locator(selector).waitFor();
  }
  // This form and the chat field belong to windows from the loop, so they can be filled only after
  // it.
  await run(page, 'toggleAddCustomDesignerSiteForm');
  await page.fill('#dph-new-site-name', `${SECRET} 시안`);
  await page.fill('#office-chat-input', `${SECRET} 얼마?`);
  // The picture comes last, because the fields above have to be visible to be filled.
  await run(page, 'openEventGalleryLightbox', job.id, 0);
  await page.locator(`#${PICTURE}`).waitFor();
  return page;
}

const screens = [`#${PICTURE}`, ...SCREENS.map(([selector]) => selector)];
/**
 * These two may stay open when the firm or user changes, so the tests of that leave them out of
 * the list of windows. Their contents are still searched by `showing`.
 */
const panels = ['#office-chat-panel', '#ai-secretary-drawer'];

test('another firm finds nothing of the last one', async () => {
  const page = await openAll();
  await run(page, 'applyWorkspaceSwitch', 'nv-other', '다른 회사', '', '박다른');
  // Polled until the words are gone, as the page may still be redrawing after the command; the
  // windows are looked at only after that.
  await expect.poll(() => showing(page, [SECRET, AMOUNT])).toEqual([]);
  expect((await seen(page, screens)).filter((selector) => !panels.includes(selector))).toEqual([]);
});

test('what a device keeps outside of the workspace stays the firm’s own', async () => {
  const permit = { id: 'pmt_1', client: SECRET, title: '간판', installDate: '2026-01-01', type: 'as_1y' };
  const bill = { id: 'np_1', title: `${SECRET} 별관`, sections: [], rates: {} };
  const page = await openPage({
    storage: {
      tekvo_permit_as_tracker_v1: JSON.stringify([permit]),
      zodaz_boq_active_project_v1: JSON.stringify(bill),
      zodaz_boq_projects_v1: JSON.stringify([bill]),
    },
  });
  // Opens both windows anew at each call, so that the figures belong to the firm of that moment.
  // Only number and unit are cut from the texts, such as `1곳`; a text without them gives undefined
  // and fails the comparison.
  const kept = async () => {
    await run(page, 'openSignCalcPermitModal', 'permit');
    const signs = await page.locator('#scp-permit-kpi-row').innerText();
    await run(page, 'openZodazBoqStudioModal', 'io');
    const vault = await page.locator('h3', { hasText: '보관함' }).innerText();
    return [/\d+곳/.exec(signs)?.[0], await page.inputValue('#nb-project-title'), /\d+건/.exec(vault)?.[0]];
  };
  expect(await kept()).toEqual(['1곳', bill.title, '1건']);
  await run(page, 'applyWorkspaceSwitch', 'nv-other', '다른 회사', '', '박다른');
  // The other firm starts with no permit, no title and no stored bill, although the same device
  // still holds the first firm's records.
  expect(await kept()).toEqual(['0곳', '', '0건']);
  await run(page, 'applyWorkspaceSwitch', WORKSPACE);
  // The device's records are read from the disk.
  await expect.poll(kept).toEqual(['1곳', bill.title, '1건']);
});

test('the next user finds no window, draft or private job of the last one', async () => {
  // Job and memo are private here, so the next user may not see them even though the firm stays
  // the same.
  const page = await openAll({
    events: [{ ...job, scope: 'personal' }],
    memos: [{ ...memo, scope: 'personal' }],
  });
  await run(page, 'openLoginModal');
  await page.selectOption('#login-user-select', USERS.staff.id);
  await run(page, 'doLogin');
  await expect.poll(() => showing(page, [SECRET, AMOUNT])).toEqual([]);
  expect((await seen(page, screens)).filter((selector) => !panels.includes(selector))).toEqual([]);
  // A draft in a closed window would escape the search for visible words, so the window and its
  // form are opened again to look into the field.
  await run(page, 'openDesignerPelmoHubModal');
  await run(page, 'toggleAddCustomDesignerSiteForm');
  expect(await page.inputValue('#dph-new-site-name')).toBe('');
});

test('photos of a private job leave the sign tools with its owner, and come back with the form that waits for them', async () => {
  const page = await openPage({ events: [{ ...job, scope: 'personal' }] });
  // Waits until the chip shows the new name, so that what follows is asked as that user.
  const logIn = async ({ id, name }: { id: string; name: string }) => {
    await run(page, 'openLoginModal');
    await page.selectOption('#login-user-select', id);
    await run(page, 'doLogin');
    await page.locator('#user-chip', { hasText: name }).waitFor();
  };
  const measured = async () =>
    ((await page.evaluate('getMesuroBridge().getSummary()')) as { hasImage: boolean }).hasImage;
  // Opens both tools without a job, so what is counted is what they have kept. It closes the
  // design board again and can therefore be polled.
  const photos = async () => {
    await run(page, 'openPhotoReportModal');
    const inReport = await page.locator('.report-photo').count();
    await run(page, 'openDesignProofStudioModal');
    const onBoard = await page.locator('#dps-items-list img').count();
    await run(page, 'closeDesignProofStudioModal');
    return [inReport, onBoard];
  };
  await run(page, 'openPhotoReportModal', job.id);
  await run(page, 'openDesignProofStudioModal', job.id);
  await expect.poll(photos).toEqual([1, 1]);
  await run(page, 'openEventModal');
  await page.fill('#evt-title', SECRET);
  // The photo is put where the form keeps its pending images, without a file dialog. The button
  // clicked next takes it into the measuring tool, while the half-filled form waits behind it.
  await page.evaluate((photo) => Object.assign(window, { pendingEventImages: [photo] }), SHOP_FRONT);
  await page.click('text=📐실측');
  await expect.poll(measured).toBe(true);

  await logIn(USERS.staff);
  expect([await measured(), await photos()]).toEqual([false, [0, 0]]);
  await run(page, 'openMesuroWorkspaceModal');
  await run(page, 'closeMesuroWorkspaceModal');
  // Closing the tool is the way back to the waiting form, but for another user no form may appear.
  expect(await page.locator('#evt-title').count()).toBe(0);

  await logIn(USERS.admin);
  // The owner gets the same way back, now with the title typed before, the measured photo and one
  // photo in each of the other tools.
  await page.getByText('달력으로 ✕').click();
  expect(await page.inputValue('#evt-title')).toBe(SECRET);
  expect([await measured(), await photos()]).toEqual([true, [1, 1]]);
});

test('whoever locks the money away sees none in what stays open', async () => {
  const page = await openAll();
  await run(page, 'onFinanceHeaderChipClick');
  await page.fill('#finance-new-pin', '9753');
  await page.keyboard.press('Enter');
  await repeatPin(page, '9753');
  await page.getByText('직원모드(매출숨김)').waitFor();
  // Only the amount is searched for: the client's name may stay in what remains open.
  await expect.poll(() => showing(page, [AMOUNT])).toEqual([]);
  expect(await seen(page, MONEY)).toEqual([]);
});

test('the lock screen covers every window, and takes those on the desktop back', async () => {
  const lock = JSON.stringify({ enabled: true, hash: 'unknown' });
  const page = await openAll({
    storage: { zodaz_personal_cal_lock_v1: lock },
    // Set before the page's own scripts run, so that it opens unlocked although the lock is
    // enabled, and the windows can be filled first.
    setUp: (context) =>
      context.addInitScript(() => sessionStorage.setItem('zodaz_personal_cal_lock_unlocked_v1', '1')),
  });
  // The picture hides the panels, and the next steps need a button in one of them.
  await run(page, 'closeModal', PICTURE);
  const windows = () => page.context().pages().length;
  await run(page, 'openOfficeChatPopout');
  await page.locator('#ai-secretary-drawer').getByText('창 분리').click();
  // The page itself and two panels on the desktop make three windows; after the lock only the page
  // is left.
  await expect.poll(windows).toBe(3);
  await run(page, 'lockPersonalCalendarNow');
  await expect.poll(windows).toBe(1);
  await expect.poll(() => showing(page, [SECRET, AMOUNT])).toEqual([]);
  // The panels are no exception here: the lock has to cover them too.
  expect(await seen(page, screens)).toEqual([]);
});
