/** A new PC or phone begins with what the firm has chosen, and what somebody changes for his own device stays his. */
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { foundFirm, logIn, openDevice, startFirmCloud } from './firm-devices';
import { USERS } from './fixtures';
import { reload } from './loading';
import { run, says } from './page';

// The tests share one cloud, so each founds a firm under its own code and sees nothing of the
// others' lists.
beforeAll(startFirmCloud);

const INTERIOR = {
  kinds: [
    '방문실측/견적',
    '설계/자재선정',
    '제작/가공진행',
    '설치/시공작업',
    'A/S·사후점검',
    '수금/정산완료',
  ],
  button: '+기본제작/작업',
  step: '방문 실측 및 견적서 발송',
};

/**
 * The names keep the order of the list, so a comparison also fails when the same kinds stand in
 * another order.
 */
const kindsOn = async (page: Page) =>
  (await run<{ name: string }[]>(page, 'getWorkItems')).map(({ name }) => name);
const chosenOn = async (page: Page) => ({
  kinds: await kindsOn(page),
  button: (await run<{ label: string }[]>(page, 'getQuotePresets'))[0]!.label,
  step: (await run<string[]>(page, 'getSubtaskPresets'))[0],
});
const listOf = (...names: string[]) =>
  names.map((name) => ({ id: name, icon: '📌', name, color: '#112233' }));

/** A device that was never in the firm, with what else lies on it. */
async function enter(code: string, user: { id: string }, pin: string, more = {}) {
  // The empty user id means that nobody is logged in yet. What is passed as `more` is spread last
  // and would replace an entry of the same name.
  const page = await openDevice({ zodaz_workspace_id: code, zodaz_current_user_id: '', ...more });
  await page.waitForSelector('#sync-badge.online', { state: 'attached' });
  await logIn(page, user.id, pin);
  await says(page, '환영합니다');
  return page;
}

/**
 * Waiting for the message makes sure that the kind has been added before the caller goes on to the
 * next device.
 */
async function addKind(page: Page, name: string) {
  await run(page, 'openWorkItemsModal');
  await page.fill('#new-wi-name', name);
  await page.click('#btn-add-work-item');
  await says(page, `${name}' 업무항목이 추가되었습니다`);
}

test('who has lost his phone finds the firm’s kinds of work, buttons and fixed prices on the new one', async () => {
  const owner = await foundFirm('interior-1');
  await run(owner, 'applyFullIndustryPack', 'field');
  await owner.evaluate("saveFavQuoteItemsMap(new Map([['도배', { name: '도배', unitPrice: 9000 }]]))");
  expect(await chosenOn(owner)).toEqual(INTERIOR);
  const phone = await enter('interior-1', USERS.admin, '1111');
  // The choices come from the cloud some time after the login, so they are polled for. After the
  // reload they are read once: by then they must be there as soon as the page has loaded.
  await expect.poll(() => chosenOn(phone)).toEqual(INTERIOR);
  await reload(phone);
  expect(await chosenOn(phone)).toEqual(INTERIOR);
  expect(await phone.evaluate("getFavQuoteItemsMap().get('도배')?.unitPrice")).toBe(9000);
});

test('what is changed for the firm is on all devices, and what for one device stays there', async () => {
  const owner = await foundFirm('interior-2');
  await run(owner, 'saveWorkItems', listOf('도배'));
  const manager = await enter('interior-2', USERS.manager, '2222');
  const staff = await enter('interior-2', USERS.staff, '');
  const devices = [owner, manager, staff];
  // The lists are expected in the order of `devices`: owner, manager, staff. All three are read
  // anew at each try until they agree at the same moment.
  const expectKinds = (...kinds: string[][]) =>
    expect.poll(() => Promise.all(devices.map(kindsOn))).toEqual(kinds);
  await expectKinds(['도배'], ['도배'], ['도배']);

  await addKind(manager, '타일');
  await expectKinds(['도배', '타일'], ['도배', '타일'], ['도배', '타일']);
  // An addition by the staff stays on his device without any choice, while the manager's goes to
  // the firm until he presses the button for this device alone. From then on neither follows the
  // firm's list: 목공, added by the owner, reaches neither of them.
  await addKind(staff, '내 일');
  await manager.getByText('이 기기만 따로 쓰기').click();
  await addKind(manager, '경리');
  await addKind(owner, '목공');
  const firms = ['도배', '타일', '목공'];
  await expectKinds(firms, ['도배', '타일', '경리'], ['도배', '타일', '내 일']);

  // Going back to the firm's list drops what was added on this device, so the question first
  // counts and names it: one item, 내 일. Afterwards the staff also has 목공, which he had missed.
  await staff.getByText('회사 목록 쓰기').click();
  await staff.getByText('직접 만든 항목 1개가 지워집니다: 내 일').waitFor();
  await staff.click('#app-confirm-ok');
  await expectKinds(firms, ['도배', '타일', '경리'], firms);
  // The manager's own list replaces the firm's as a whole: 목공 goes and 경리 comes, also for the
  // staff, who follows the firm again since the step before.
  await manager.getByText('이 목록을 회사 목록으로').click();
  const managers = ['도배', '타일', '경리'];
  await expectKinds(managers, managers, managers);
});

test('what the devices had chosen before the firm had a list stays on each, and the first becomes the firm’s', async () => {
  // The key of the prices ends in the firm's code and that of the kinds does not, so these entries
  // fit 'interior-3' alone.
  const chosen = (name: string) => ({
    zodaz_work_items: JSON.stringify(listOf(name)),
    'zodaz_fav_quote_items_interior-3': JSON.stringify({ [name]: { name, unitPrice: 9000 } }),
  });
  const owner = await foundFirm('interior-3');
  // Written past the page's own functions, as if chosen earlier; the reload makes the page start
  // from these entries.
  await owner.evaluate((entries) => Object.assign(localStorage, entries), chosen('목공'));
  await reload(owner);
  await owner.waitForSelector('#sync-badge.online');
  const fresh = await enter('interior-3', USERS.admin, '1111');
  await expect.poll(() => kindsOn(fresh)).toEqual(['목공']);
  // By now the owner's 목공 is the firm's list. The manager brings a list of his own, so he keeps 도배
  // and does not get 타일 either, whereas the pinned prices of both are joined on every device.
  const manager = await enter('interior-3', USERS.manager, '2222', chosen('도배'));
  await addKind(fresh, '타일');
  await expect.poll(() => kindsOn(owner)).toEqual(['목공', '타일']);
  expect(await kindsOn(manager)).toEqual(['도배']);
  // A price that one has pinned replaces none of another.
  for (const page of [owner, fresh, manager])
    await expect
      .poll(() => page.evaluate('[...getFavQuoteItemsMap().keys()].sort()'))
      .toEqual(['도배', '목공']);
});
