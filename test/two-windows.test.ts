/** Two windows of one browser work on the same stored data. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { simpleHash } from '../src/people/screen-lock/lock';
import { anEvent, USERS } from './fixtures';
import { pageIsReady, reload } from './loading';
import { openPage, run, says } from './page';

/**
 * A page of the same context shares its localStorage, as a second window of one browser does. The
 * first page has to be loaded already, since its address is reused.
 */
async function openOther(page: Page): Promise<Page> {
  const other = await page.context().newPage();
  await other.goto(page.url());
  await pageIsReady(other);
  return other;
}

test('both are locked, and change their user, with the one in which that was done', async () => {
  const lock = { enabled: true, hash: simpleHash('secret') };
  const page = await openPage({
    events: [anEvent({ payment_status: 'unpaid', amount: 770_000 })],
    storage: { zodaz_personal_cal_lock_v1: JSON.stringify(lock) },
  });
  const other = await openOther(page);
  const [overlay, password] = ['#personal-cal-lock-overlay', '#personal-cal-lock-overlay input'];
  // Each window is given the password itself, and its overlay must be gone before the next one's
  // turn.
  const unlock = async () => {
    for (const each of [page, other]) {
      await each.fill(password, 'secret');
      await each.press(password, 'Enter');
      await each.waitForSelector(overlay, { state: 'detached' });
    }
  };
  await unlock();
  // The other window is left on the ledger with the sum in sight, so that the lock and the change
  // of user have something to cover there.
  await other.getByText('매출 · 미수금 원장').click();
  await other.getByText('770,000').first().waitFor();
  await page.keyboard.press('Control+Shift+KeyL');
  await other.waitForSelector(overlay);
  await unlock();

  await page.click('#user-chip');
  await page.selectOption('#login-user-select', USERS.staff.id);
  await page.click('#btn-do-login');
  await other.locator('#user-chip', { hasText: USERS.staff.name }).waitFor();
  // The staff member may not see money, so the sum has to leave a window in which nobody has
  // clicked.
  await expect.poll(() => other.getByText('770,000').count()).toBe(0);
  expect(await run(other, 'hasFinancePermission')).toBe(false);
  // The new user must also be stored, and not only be shown.
  await reload(page);
  expect(await page.textContent('#user-chip')).toContain(USERS.staff.name);
});

test('neither writes over what the other has saved of a party or a bill of quantities', async () => {
  const page = await openPage();
  const windows = [page, await openOther(page)];
  // Both forms are open before either is saved, so the second save comes from a window opened
  // before the first party existed. Writing back its old list would lose 거래처0.
  for (const each of windows) await run(each, 'openErpPartyModal');
  for (const [i, each] of windows.entries()) {
    await each.fill('#erp-p-name', `거래처${i}`);
    await each.fill('#erp-p-fax', `02-000-000${i}`);
    await each.getByText('✅ 확인 (장부 저장)').click();
    await says(each, '장부 설정 저장 완료');
  }
  // A party that is not there yet gives undefined, and the poll goes on.
  const faxes = async () => {
    const parties = await run<Record<string, { fax: string }>>(page, 'getVendorMetaMap');
    return [0, 1].map((i) => parties[`거래처${i}`]?.fax);
  };
  await expect.poll(faxes).toEqual(['02-000-0000', '02-000-0001']);

  for (const each of windows) await run(each, 'openZodazBoqStudioModal', 'io');
  await windows[0]!.fill('#nb-project-title', '시청 별관');
  // The title has to arrive before the client is typed in the other window. Its save then contains
  // both, and the last check shows that the title was not overwritten.
  await expect.poll(() => windows[1]!.inputValue('#nb-project-title')).toBe('시청 별관');
  await windows[1]!.fill('#nb-project-client', '안산시청');
  await expect.poll(() => page.inputValue('#nb-project-client')).toBe('안산시청');
  expect(await page.inputValue('#nb-project-title')).toBe('시청 별관');
});

test('both show the same firm, so that no paper bears the name of the other one', async () => {
  const page = await openPage({ workspaceName: '한빛광고기획' });
  const other = await openOther(page);
  await run(page, 'saveQuoteSupplierConfig', { companyName: '한빛광고기획', bankAccount: '국민 111' });
  // The question that follows is left unanswered on purpose: until somebody agrees, both windows
  // must have an empty company name and account.
  await run(page, 'applyWorkspaceSwitch', 'nv-second', '누브라인테리어', '', USERS.admin.name);
  await page
    .getByText("이전 캘린더에서 쓰던 '한빛광고기획'의 상호·계좌·도장을 이 캘린더에서도 쓸까요?")
    .waitFor();
  await other.locator('#workspace-chip', { hasText: '누브라인테리어' }).waitFor();
  for (const each of [page, other])
    expect(await run(each, 'getQuoteSupplierConfig')).toMatchObject({ companyName: '', bankAccount: '' });
});

test('another firm is entered only after a question about what the other window would lose', async () => {
  const page = await openPage({ events: [anEvent()] });
  const other = await openOther(page);
  // The unsaved title exists only in the other window, yet the question has to appear in this one
  // and name the form. Cancelling must leave the typed text as it was.
  await run(other, 'openEventModal');
  await other.fill('#evt-title', '쓰던 일정');
  await run(page, 'openWorkspaceModal');
  await page.fill('#ws-input-code', 'nv-second');
  await page.click('#btn-ws-apply');
  await page.getByText('다른 창에 저장하지 않은 내용이 있습니다: 새 일정 등록').waitFor();
  await page.click('#app-confirm-cancel');
  expect(await other.inputValue('#evt-title')).toBe('쓰던 일정');
});
