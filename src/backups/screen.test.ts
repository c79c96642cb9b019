/*
 * Drives the backup tab, the restore and the merge in an opened page that is given its own rows.
 * The tests start the app's functions by name through `run` or by real clicks, then read what is
 * left in the page's rows, its messages or its globals. A fake `calendarApp` on `window` stands in
 * for the PC host where one is needed. Work in the page goes on after a call returns, so results
 * that arrive later are polled or awaited through a visible text before they are compared.
 */
import { expect, test } from 'vitest';
import { aClient, anEvent, USERS } from '../../test/fixtures';
import { aDocument, applyRows, booksOf } from '../../test/ledger';
import { openPage, rowsOn, run, says } from '../../test/page';
import { findLedgerRow } from '../books/rules/ledger/ledgers';
import type { AuditLog } from '../core/types';

test('the backups are listed when the tab opens and after a backup, not by a redraw', async () => {
  const page = await openPage({ events: [anEvent()] });
  // The comma expression counts the call and then answers with an empty list, so `listings` tells
  // how often the host was asked.
  await page.evaluate(
    `window.listings = 0; window.calendarApp = { listBackups: async () => (listings++, []) }`,
  );
  await run(page, 'switchTab', 'audit');
  const listed = await page.evaluate<number>('listings');
  // With today's date still in `lastAutoBackupDate`, `runDailyBackup` would return at once and
  // store nothing, so the date is emptied first.
  await page.evaluate(`state.lastAutoBackupDate = ''; runDailyBackup()`);
  await expect.poll(() => page.evaluate('listings')).toBeGreaterThan(listed);
  await page.click('#btn-create-backup');
  await page.locator('#backup-tbody tr', { hasText: '수동백업_' }).waitFor();
  // The count below is the baseline for the redraws. It is read only once the button is no longer
  // busy, so that the manual backup's own listing isn't taken for one of theirs.
  await page.waitForSelector('#btn-create-backup:not([aria-busy])');

  const listings = await page.evaluate('listings');
  await run(page, 'batchUpsertToCloud', 'cal_events', [anEvent()]);
  await run(page, 'renderAll');
  await page.selectOption('#audit-action-filter', 'DELETE');
  // No entry is a deletion, so this text appears only when the filter has been applied. Without
  // the wait the count could be compared before the redraw.
  await page.getByText('변경 기록이 없습니다.').waitFor();
  expect(await page.evaluate('listings')).toBe(listings);
});

test('the history is in the order of the changes, also when one arrived late', async () => {
  // The rows are given out of order, and one time has microseconds and `+00:00` where the others
  // end in `Z`, so both spellings must be read as times.
  const page = await openPage({
    auditLogs: [
      ['arrived late', '2026-03-10T01:00:00Z'],
      ['last', '2026-03-10T03:00:00.123456+00:00'],
      ['first', '2026-03-10T00:00:00Z'],
    ].map(([target_title, created_at], i) => ({
      ...{ id: `log-${i}`, actor_id: USERS.admin.id, actor_name: '김대표', action_type: 'CREATE' },
      ...{ target_type: 'event', target_id: `${i}`, target_title: target_title!, created_at: created_at! },
    })),
  });
  await run(page, 'switchTab', 'audit');
  const titles = page.locator('#audit-tbody tr').getByText(/first|late|last/);
  await expect.poll(() => titles.allInnerTexts()).toEqual(['last', 'arrived late', 'first']);
});

test('without a cloud, too, the history is short: a long one of an earlier version is cut at the start', async () => {
  // Well over 2000 characters, so that a copy left in the history is found by searching its JSON.
  const photo = `data:image/jpeg;base64,${'A'.repeat(2000)}`;
  const job = anEvent({ id: 'job', image_data: photo });
  const entry = (id: string, more: Partial<AuditLog>): AuditLog => ({
    ...{
      id,
      actor_id: null,
      actor_name: '김대표',
      action_type: 'UPDATE',
      target_type: 'event',
      target_id: 'job',
    },
    ...{ target_title: '간판', created_at: '2026-03-09T00:00:00Z', _pendingSync: 1, ...more },
  });
  const setting = { action_type: 'RULES', target_type: 'system_setting' };
  const page = await openPage({
    events: [job],
    auditLogs: [
      ...Array.from({ length: 600 }, (_, n) =>
        entry(`${n}`, { before_data: { ...job, title: `${n}` }, after_data: job }),
      ),
      entry('newest of its setting', setting),
      entry('older', setting),
    ],
  });
  const history = () => rowsOn(page, 'auditLogs');
  // 602 entries go in and 501 stay. The newest one of the setting stands behind 600 entries of the
  // job, so a plain cut by position would have lost it.
  await expect.poll(async () => (await history()).length).toBe(501);
  // The new entry brings the photo in both of its versions, so the check further down also covers
  // entries that are recorded after the cut.
  await run(page, 'recordAudit', 'UPDATE', 'event', 'job', 'new', job, job);
  await run(page, 'saveStoreLocally', true);
  await page.reload();
  await page.waitForSelector('#app-root:not([aria-busy])');
  const entries = await history();
  expect([entries.length, entries[0]!.target_title, entries.at(-1)!.id]).toEqual([
    501,
    'new',
    'newest of its setting',
  ]);
  expect(JSON.stringify(entries)).not.toContain(photo);

  // The title comes from the entry, but the photo can't, since the history no longer holds it. The
  // revert has to leave the job with the picture that it has.
  await run(page, 'revertAuditChange', '0');
  expect(await rowsOn(page, 'events')).toMatchObject([{ title: '0', image_data: photo }]);
});

test('what was paid after the backup has paid the restored job too', async () => {
  // The payment is in the page but not in the backup, and is marked as pending. The restore must
  // keep it instead of removing it as a row that the backup lacks.
  const collection = { id: 'v', _pendingSync: 1 };
  const before = booksOf(aDocument('sales', 500_000, { id: 's' }));
  const events = booksOf(...before, { ...aDocument('collection', 200_000), ...collection });
  const page = await openPage({ events });
  await run(page, 'applyRestoredSnapshotData', { events: before }, '어제');
  await says(page, '지우지 않고 그대로 두었습니다');
  // The page's rows are loaded into the test's own process and run through the ledger rules there,
  // so the sums don't depend on what a screen shows.
  const openSums = async () => {
    booksOf();
    applyRows(await rowsOn(page, 'events'));
    return ['s', 'v']
      .map((id) => findLedgerRow(id))
      .map((row) => row && [row.unpaidAmount, row.unallocatedCredit]);
  };
  // Of the sale's 500,000 the kept payment covers 200,000, which leaves 300,000 unpaid. The
  // payment itself has no credit left over.
  await expect.poll(openSums).toEqual([
    [300_000, 0],
    [0, 0],
  ]);
});

test('the backup of a PC that was used in parallel is merged: nothing newer gives way, nothing comes in twice', async () => {
  const at = (day: number) => `2026-03-0${day}T00:00:00.000Z`;
  const shared = (more: object) => anEvent({ id: 'shared', title: '간판', client_name: '하늘카페', ...more });
  const only = (id: string, client_name: string, amount: number) =>
    anEvent({ id, title: id, client_name, amount });
  const page = await openPage({
    events: [shared({ amount: 500_000, updated_at: at(5) }), only('here', '(주)금강건설', 70_000)],
    clients: [
      aClient({ id: 'c', phone: 'new', updated_at: at(5) }),
      aClient({ id: 'g', client_name: '(주)금강건설', phone: 'new' }),
    ],
  });
  await run(page, 'switchTab', 'audit');
  // Every row has its own case: `shared` and `c` are older than those here, `there` and `a` spell
  // a known firm differently, and `twice` equals `here` in firm and amount under another id.
  const backup = {
    events: [
      shared({ amount: 400_000, updated_at: at(3) }),
      only('there', '금강건설', 55_000),
      only('twice', '(주)금강건설', 70_000),
    ],
    clients: [
      aClient({ id: 'c', phone: 'old', updated_at: at(3) }),
      aClient({ id: 'a', client_name: '금강건설', phone: 'old', email: 'a@b.kr' }),
    ],
  };
  const merge = async () => {
    const buffer = Buffer.from(JSON.stringify(backup));
    await page.setInputFiles('#import-json-input', { name: 'b.json', mimeType: 'application/json', buffer });
    await page.getByRole('button', { name: '합치기' }).click();
  };
  await merge();
  // The two new ones are `there` and `twice`. `shared` and the card `c` stay, being of day 5 here
  // and of day 3 in the backup.
  await says(page, '새로 들어옴: 일정·전표 2건 · 이 기기가 더 최근이라 그대로 둠: 일정·전표 1건, 거래처 1곳');
  const doubts = await page.textContent('#app-alert-modal');
  expect(doubts).toContain('금강건설 → (주)금강건설');
  // A job that looks like one already here still comes in, but the user is told of it.
  expect(doubts).toContain('(주)금강건설 twice');
  await page.click('#app-alert-ok');
  const sums = async () => (await rowsOn(page, 'events')).map(({ id, amount }) => `${id} ${amount}`).sort();
  const merged = ['here 70000', 'shared 500000', 'there 55000', 'twice 70000'];
  expect(await sums()).toEqual(merged);
  // One firm under two spellings is one party, whose card keeps what it said here.
  const parties = async () => [...new Set((await rowsOn(page, 'events')).map((event) => event.client_name))];
  expect((await parties()).sort()).toEqual(['(주)금강건설', '하늘카페']);
  const cards = await rowsOn(page, 'clients');
  // Cards without a phone drop out of the list. Two times `new` means that neither `c` nor `g`
  // took the old number and that `a` didn't become a card of its own.
  expect(cards.flatMap(({ phone }) => phone || [])).toEqual(['new', 'new']);
  expect(cards.map(({ email }) => email)).toContain('a@b.kr');

  await merge();
  // The message goes straight on to what was kept, with no part about new rows: the second merge
  // finds them by then.
  await says(page, '✅ 백업을 합쳤습니다. 이 기기가 더 최근이라 그대로 둠');
  expect(await sums()).toEqual(merged);
});

// The host's backup is empty in the first case and holds a job in the second. Only the second may
// clear the note of the file that was brought along.
test.each([
  ['stays among the backups until that succeeds', {}, false],
  ['is done with then', { events: [anEvent({ title: '새 PC의 일' })] }, true],
])('what was typed on a new PC before it went on with the old one’s data %s', async (_, data, isIn) => {
  const page = await openPage({ events: [anEvent()] });
  // This function runs in the page and can't see the test's variables, so the backup is handed
  // over as an argument.
  await page.evaluate((backup) => {
    const saved: object[] = [];
    const host = {
      readBackup: async () => ({ ok: true, data: backup }),
      saveConfig: async (change: object) => void saved.push(change),
    };
    Object.assign(window, { saved, calendarApp: host });
    (window as unknown as { state: { config: object } }).state.config = { broughtAlong: 'a.json' };
  }, data);
  await run(page, 'openLoginModal');
  await page.click('#btn-do-login');
  await says(page, isIn ? '백업을 합쳤습니다' : '백업');
  const forgets = () => page.evaluate<boolean>(`saved.some(({ broughtAlong }) => broughtAlong === '')`);
  // Where `false` is expected, the poll is content with its first reading, so the message has to
  // be awaited before it.
  await expect.poll(forgets).toBe(isIn);
});
