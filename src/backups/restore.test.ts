/*
 * Opens calendars in a page, backs them up, changes what is there and checks what a restore, a
 * merge or the undoing of a restore leaves. Steps run the app's commands by name, or click through
 * the page where its buttons, confirmations and messages count. Results are read back from the
 * page's rows, client directory or profile, so that a test compares what the app holds and not
 * what was sent in. A payment that is lost or counted twice shows in the balances.
 */
import { expect, test } from 'vitest';
import { aClient, anEvent, aUser } from '../../test/fixtures';
import { aDocument, booksOf } from '../../test/ledger';
import { openPage, rowsOn, run, says } from '../../test/page';
import type { ClientDirectoryEntry } from '../books/party/directory';
import type { SupplierConfig } from '../books/profile';
import type { BackupSnapshot } from './snapshot';

type Page = Awaited<ReturnType<typeof openPage>>;

const backUp = (page: Page) => run<BackupSnapshot>(page, 'buildFullBackupSnapshotPayload');
/**
 * Without `whose` the command finds out itself whose backup it is; `'ours'` settles that for a
 * backup from another workspace id. A backup that isn't the firm's own is merged, whatever `way`
 * says.
 */
const restore = (page: Page, backup: object, way = 'restore', whose?: 'ours') =>
  run(page, 'applyRestoredSnapshotData', backup, 'test', way, whose);
const members = async (page: Page) =>
  (await rowsOn(page, 'users')).map(({ name, role }) => `${name} ${role}`).sort();

test('whoever restores stays, though nobody has named that account yet, and another firm’s people stay out', async () => {
  const owner = { ...aUser({ name: '관리자', role: 'admin' }), _isSeed: true as const };
  const page = await openPage({ users: [owner, aUser({ name: '박기사' })], events: [anEvent()] });
  await run(page, 'switchTab', 'audit');
  await page.click('#btn-create-backup');
  await page.locator('#backup-tbody tr', { hasText: '수동백업_' }).getByText('복원').click();
  await page.click('#app-confirm-ok');
  await says(page, '복원되었습니다');
  expect(await members(page)).toEqual(['관리자 admin', '박기사 staff']);
  // `whose` is left out and the workspace id is another one, so this has to count as foreign: the
  // restore becomes a merge, and the admin in it must not join the staff.
  await restore(page, { workspaceId: 'other', users: [aUser({ name: '이사장', role: 'admin' })] });
  expect(await members(page)).toEqual(['관리자 admin', '박기사 staff']);
  expect(await page.evaluate('state.currentUser.name')).toBe('관리자');
});

const PROFILE = {
  companyName: '한빛광고기획',
  bankAccount: '국민 111',
  stampDataUrl: 'data:image/png;base64,AA',
};
/**
 * Picks three fields, so that whatever else the config holds, such as a time of saving, doesn't
 * upset `toEqual`.
 */
const profileOn = async (page: Page) => {
  const { companyName, bankAccount, stampDataUrl } = await run<SupplierConfig>(
    page,
    'getQuoteSupplierConfig',
  );
  return { companyName, bankAccount, stampDataUrl };
};

test.each(['restore', 'merge'])(
  'in a new calendar, %s brings the firm and leaves nothing twice',
  async (way) => {
    const former = await openPage({ users: [], storage: { zodaz_workspace_id: 'nv-former' } });
    await run(former, 'saveQuoteSupplierConfig', PROFILE);
    const backup = await backUp(former);
    const page = await openPage({ users: [], storage: { zodaz_workspace_id: 'nv-new' } });
    const [seed] = await rowsOn(page, 'users');
    // This job belongs to the account that the new calendar began with. It shows whether rows
    // follow when that account and the one in the backup become one.
    await run(page, 'batchUpsertToCloud', 'cal_events', [anEvent({ title: '간판', owner_id: seed!.id })]);
    await restore(page, backup, way, 'ours');
    expect(await members(page)).toEqual(['관리자 admin']);
    const [owner] = await rowsOn(page, 'users');
    const events = await rowsOn(page, 'events');
    // Seven characters are just the bracketed start of the greeting's title, `[실측/견적]`; the
    // shorter `간판` stays whole. A greeting that came twice would make three entries.
    expect(events.map(({ title }) => title.slice(0, 7)).sort()).toEqual(['[실측/견적]', '간판']);
    // A single owner id, that of the account which is left: otherwise the job or the greeting
    // would belong to an account that is gone.
    expect(new Set(events.map(({ owner_id }) => owner_id))).toEqual(new Set([owner!.id]));
    expect((await rowsOn(page, 'memos')).filter(({ scope }) => scope === 'work')).toHaveLength(1);
    expect(await profileOn(page)).toEqual(PROFILE);
  },
);

test('a merge takes neither the greetings of another PC nor its account that nobody has named', async () => {
  const former = await openPage({ users: [], storage: { zodaz_workspace_id: 'nv-former' } });
  const [seed] = await rowsOn(former, 'users');
  await run(former, 'batchUpsertToCloud', 'cal_events', [anEvent({ title: '간판', owner_id: seed!.id })]);
  const backup = await backUp(former);
  const page = await openPage({ events: [] });
  const before = await members(page);
  await restore(page, backup, 'merge', 'ours');
  expect(await members(page)).toEqual(before);
  const { id } = (await page.evaluate('state.currentUser')) as { id: string };
  // `toMatchObject` also compares the length of the list, so a greeting that came along would fail
  // here. The job's owner has to be the user of this page, as the account that owned it in the
  // backup stays out.
  expect(await rowsOn(page, 'events')).toMatchObject([{ title: '간판', owner_id: id }]);
});

test('a restore brings the account and the seal back, a merge only adds to them, and another firm’s stay away', async () => {
  const page = await openPage({ events: [anEvent()] });
  await run(page, 'saveQuoteSupplierConfig', PROFILE);
  const backup = await backUp(page);
  // Makes a copy of the backup in which every memo has the given fields and a time far ahead, so
  // that a field which stays can't have stayed for being newer. `JSON.parse` throws on an empty
  // text: each memo in the backup has to hold JSON.
  const changed = (workspaceId: string, fields: Partial<SupplierConfig>) => ({
    ...backup,
    workspaceId,
    memos: backup.memos.map((memo) => {
      const content = { ...JSON.parse(memo.content ?? ''), ...fields, updatedAt: '2030-01-01T00:00:00.000Z' };
      return {
        ...memo,
        workspace_id: workspaceId,
        updated_at: content.updatedAt,
        content: JSON.stringify(content),
      };
    }),
  });
  // One field gets another value and one is emptied, since a restore has to bring back both kinds.
  await run(page, 'saveQuoteSupplierConfig', { ...PROFILE, bankAccount: '신한 222', stampDataUrl: '' });
  await restore(page, backup);
  expect(await profileOn(page)).toEqual(PROFILE);
  await restore(
    page,
    changed(backup.workspaceId, { companyName: '한빛', bankAccount: '', stampDataUrl: '' }),
    'merge',
  );
  // The later copy's name wins, but its empty account and seal erase nothing: a merge fills in and
  // never clears these fields.
  const merged = { ...PROFILE, companyName: '한빛' };
  expect(await profileOn(page)).toEqual(merged);
  // Both ways have to end alike, because a foreign backup is merged even when a restore was asked
  // for. The name in the message is read from the backup's own profile memo.
  for (const way of ['merge', 'restore']) {
    await restore(page, changed('other', { companyName: '남의 회사', bankAccount: '남의 계좌' }), way);
    await says(page, "'남의 회사'의 직원과 업체정보·계좌·도장, 설정은 가져오지 않았습니다.");
    expect(await profileOn(page)).toEqual(merged);
  }
});

test.each(['restore', 'merge'])(
  'after a %s of what is older, renamed and merged clients are what they are now',
  async (way) => {
    const clients = ['하늘카페', '구름카페'].map((client_name) => aClient({ client_name }));
    const sales = ['하늘카페', '구름카페'].map((party) => aDocument('sales', 500_000, { party }));
    const page = await openPage({ events: booksOf(...sales), clients });
    const backup = await backUp(page);
    // A name that another client already has joins the two, which the page asks to confirm; a
    // plain renaming has no such question.
    const rename = async (former: string, name: string, isMerge = false) => {
      await run(page, 'openErpPartyModal', former);
      await page.fill('#erp-p-name', name);
      await page.click('#erp-party-modal .btn-primary');
      if (isMerge) await page.click('#app-confirm-ok');
      await says(page, `→ [${name}] 거래처명 수정 완료`);
    };
    const unpaid = async () => {
      const found = await page.evaluate('[...getClientDirectoryMap().values()]');
      return (found as ClientDirectoryEntry[])
        .map(({ name, totalUnpaid }) => `${name} ${totalUnpaid}`)
        .sort();
    };
    await rename('하늘카페', '바다카페');
    const paid = booksOf(
      ...(await rowsOn(page, 'events')),
      aDocument('collection', 500_000, { party: '바다카페' }),
    );
    await run(page, 'batchUpsertToCloud', 'cal_events', paid);
    await restore(page, backup, way);
    // The backup still says 하늘카페, whose sale has to come back under the present name. The payment
    // isn't in the backup, so it stays and pays the returned sale again: 500,000 − 500,000 = 0.
    expect(await unpaid()).toEqual(['구름카페 500000', '바다카페 0']);
    await rename('바다카페', '구름카페', true);
    await restore(page, backup, way);
    // Both former names now lead to 구름카페: two sales of 500,000 less the one payment of 500,000
    // leave 500,000.
    expect(await unpaid()).toEqual(['구름카페 500000']);
  },
);

test('another firm’s sales and payments for a client of the same name leave the books with it, and what was paid since stays', async () => {
  // The other firm received 100,000 more than it sold, so its rows lower what the client owes
  // here. An undo that only removed them, without settling anew, could leave an own sale paid by
  // money that is gone.
  const other = booksOf(aDocument('sales', 300_000), aDocument('collection', 400_000));
  const own = booksOf(aDocument('sales', 500_000), aDocument('collection', 200_000));
  const page = await openPage({ events: own, clients: [aClient()] });
  const balances = async () => {
    const found = await page.evaluate('[...getClientDirectoryMap().values()]');
    return (found as ClientDirectoryEntry[]).map(({ name, totalRevenue, totalUnpaid }) => [
      name,
      totalRevenue,
      totalUnpaid,
    ]);
  };
  expect(await balances()).toEqual([['하늘카페', 500_000, 300_000]]);
  await restore(page, { workspaceId: 'nv-other', events: other, clients: [aClient()] });
  await says(page, '다른 회사의 백업이라');
  // Revenue is 500,000 + 300,000; unpaid is 800,000 − 200,000 − 400,000 = 200,000.
  expect(await balances()).toEqual([['하늘카페', 800_000, 200_000]]);
  // Typed after the restore, so it is in neither the backup nor the safety copy, and the undo has
  // to leave it: 500,000 − 200,000 − 50,000 = 250,000.
  await run(page, 'batchUpsertToCloud', 'cal_events', [aDocument('collection', 50_000)]);
  await run(page, 'switchTab', 'audit');
  await page.getByText('복원 취소').click();
  await page.click('#app-confirm-ok');
  await says(page, '복원을 취소했습니다');
  await expect.poll(balances).toEqual([['하늘카페', 500_000, 250_000]]);
});

test('a restore names the account and prices that become old, and is taken back once, without a payment that was typed since', async () => {
  const job = anEvent({ client_name: '하늘카페', amount: 2_000_000 });
  const page = await openPage({ events: [job] });
  const priceAt = (price: number) => run(page, 'saveQuotePresets', [{ label: '+벽화', name: '벽화', price }]);
  // Waits until the modal is hidden, so that the next step doesn't start while the form is still
  // open.
  const receive = async (sum: string) => {
    await run(page, 'openEventModal', job.id);
    await page.fill('#evt-paid-amount', sum);
    await page.click('#btn-save-event');
    await page.waitForSelector('#event-modal', { state: 'hidden' });
  };
  await run(page, 'saveQuoteSupplierConfig', PROFILE);
  await priceAt(500_000);
  await run(page, 'backUpNow');
  await run(page, 'saveQuoteSupplierConfig', { ...PROFILE, bankAccount: '신한 222' });
  await priceAt(600_000);
  await receive('300000');

  await run(page, 'switchTab', 'audit');
  const backups = page.locator('#backup-tbody');
  await backups.locator('tr', { hasText: '수동백업_' }).getByText('복원').click();
  // Each text reads from the present value to the backup's. The same words have to stand in the
  // question before the restore and in the message after it.
  const settings = [
    "업체정보: 입금계좌 '신한 222' → '국민 111'",
    '견적 품목 버튼: 벽화 600,000원 → 500,000원',
  ];
  for (const text of settings) await page.locator('#app-confirm-modal').getByText(text).waitFor();
  await page.click('#app-confirm-ok');
  for (const text of settings) await says(page, text);
  // The safety copy holds 300,000 for this job. As 500,000 was typed after the restore, the undo
  // must keep it and say so, while the bank account does go back.
  await receive('500000');
  await run(page, 'switchTab', 'audit');
  await backups.getByText('복원 취소').click();
  await page.click('#app-confirm-ok');
  await says(page, '하늘카페 간판 시공: 300,000원 → 500,000원');
  // The undo writes the safety copy again without its `undoes`, so it can't be taken back a second
  // time.
  await backups.getByText('복원 취소').waitFor({ state: 'detached' });
  expect(await rowsOn(page, 'events')).toMatchObject([{ paid_amount: 500_000 }]);
  expect(await profileOn(page)).toMatchObject({ bankAccount: '신한 222' });
});
