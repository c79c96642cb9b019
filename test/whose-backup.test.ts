/**
 * A backup's way into a calendar, for each thing that a firm stores: out of this calendar, out of the same firm's on another
 * PC and out of another firm's; into a new PC, one whose owner has given his name and PIN, and one at work.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { hashPin } from '../src/people/pin';
import { exportBackup, typeEverything, wordsOn } from './firm-things';
import { anEvent, aUser, USERS } from './fixtures';
import { openPage, repeatPin, rowsOn, run, says } from './page';

/**
 * Fills a calendar with things that carry a marker word, exports it, imports the file on another
 * page and checks which words each thing then holds. An import runs as a dialogue whose order the
 * helpers must follow: whose backup it is, if that is asked, then the PIN, then restore or merge,
 * if that is offered. Most tests also compare a snapshot from everythingOn before the import with
 * one after undoing it. The page clocks are set by hand, because a merge decides by which change
 * is later.
 */
type Way = '백업 시점으로 되돌리기' | '합치기';
const PIN = '1111';
/**
 * Carries the hash of PIN, so enterPin fits any backup whose owner is made from this one.
 */
const OWNER = { ...USERS.admin, name: '김대표', pin_code: hashPin(PIN) };

/** A firm's PC on a day of March. */
const openPc = (code: string, day: number, users = [OWNER, aUser({ name: '박기사' })]) =>
  openPage({
    now: `2026-03-${day}T09:00:00+09:00`,
    storage: {
      zodaz_workspace_id: code,
      zodaz_workspace_name: '내 달력',
      zodaz_current_user_id: users[0]?.id ?? '',
      ...(users.length && {
        [`zodaz_calendar_db_${code}`]: JSON.stringify({ saveCount: 1, workspaceId: code, users, events: [] }),
      }),
    },
  });

/**
 * Gives the new PC's owner the name of the backup's owner but another PIN, 2222. enterPin still
 * types 1111 there, so the PIN that lets the import through is the backup's.
 */
async function nameOwner(page: Page) {
  await run(page, 'openUserModal', await page.evaluate('state.currentUser.id'));
  await page.fill('#usr-name', OWNER.name);
  await page.fill('#usr-pin', '2222');
  await page.click('#btn-save-user');
  await repeatPin(page, '2222');
  await page.waitForSelector('#user-modal', { state: 'hidden' });
}

/**
 * Without exact, a name would also match any button that merely contains it.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const enterPin = async (page: Page) => {
  await page.fill('#custom-prompt-input', PIN);
  await page.click('#custom-prompt-ok');
};

/**
 * Returns as soon as the file is handed over; the caller answers the questions that follow.
 */
async function importFile(page: Page, file: string) {
  await run(page, 'switchTab', 'audit');
  await page.setInputFiles('#import-json-input', file);
}
const isBack = (page: Page, way?: Way) =>
  says(page, way === '합치기' ? '백업을 합쳤습니다' : '복원되었습니다');

const WORDS = ['first', 'second', 'third', 'ours', 'theirs'];
const LISTS = ['users', 'events', 'memos', 'clients'] as const;
/** Empty fields and the time of a row say nothing, and the profile is read by itself. */
async function everythingOn(page: Page) {
  const rows = [];
  for (const list of LISTS)
    for (const { created_at: _, updated_at: __, ...row } of await rowsOn(page, list)) {
      // Skipping deleted rows makes a row in the trash equal to one that never existed, which the
      // comparisons after an undo rely on.
      if (row.is_deleted || ('scope' in row && row.scope === 'supplier_cfg')) continue;
      const fields = Object.entries(row).filter(([key, value]) => !key.startsWith('_') && value);
      // Fields and rows are sorted so that their order can't make two equal calendars differ.
      // Doubles are kept and would show.
      rows.push(JSON.stringify(fields.toSorted(([a], [b]) => a.localeCompare(b))));
    }
  return { words: await wordsOn(page, WORDS), rows: rows.sort() };
}

/** By the safety copy that was made before the last import. */
async function undoImport(page: Page) {
  // Takes the topmost entry that can be undone, so it counts on the newest copy standing first.
  await run(page, 'switchTab', 'audit');
  await page.locator('#backup-tbody').getByText('복원 취소').first().click();
  await page.click('#app-confirm-ok');
  await says(page, '복원을 취소했습니다');
}

const membersOn = async (page: Page) => (await rowsOn(page, 'users')).map(({ name }) => name).sort();

/** For each thing the words that must be there, with the exceptions to it. */
const expectWords = (page: Page, words: string[], expected: string, others: Record<string, string> = {}) =>
  expect
    .poll(async () =>
      Object.entries(await wordsOn(page, words)).filter(
        ([key, found]) => found !== (others[key] ?? expected),
      ),
    )
    .toEqual([]);
/** Prices that were learned and signs that were entered stand beside each other. */
const entered = (words: string) => ({ tekvo_permit_as_tracker_v1: words, quote_learn_db_v1: words });
/** Entries that consist of their text alone. */
const listed = (words: string) => ({ zodaz_subtask_presets: words, zodaz_designer_fav_sites_v1: words });

test.each([
  ['nobody has touched', false],
  ['has its owner’s name and PIN', true],
])(
  'the firm’s own file brings everything to a new PC that %s, and can be taken back there',
  async (_, isNamed) => {
    const former = await openPc('nv-former', 10);
    await typeEverything(former, 'first');
    const file = await exportBackup(former);
    // With no users the length is 0, and spreading 0 adds no key: the page starts without a stored
    // calendar. Days given to openPc need two digits, as they go into the date unpadded.
    const pc = await openPc('nv-new', 12, []);
    if (isNamed) await nameOwner(pc);
    // Taken after the owner is named, so the undo must bring back that name too.
    const before = await everythingOn(pc);
    await importFile(pc, file);
    await enterPin(pc);
    await isBack(pc);
    await says(pc, '메일 계정(서버·보내는 주소·비밀번호)과 AI 키는 백업에 담기지 않으니');
    await expectWords(pc, ['first'], 'first');
    // The owner named on this PC and the one in the backup have to end as one member, not two.
    expect(await membersOn(pc)).toEqual(['김대표', '박기사']);
    await undoImport(pc);
    await expect.poll(() => everythingOn(pc)).toEqual(before);
  },
);

test('where nothing proves whose the backup is, the owner says so, and is one member', async () => {
  const former = await openPc('nv-former', 10);
  await typeEverything(former, 'first');
  const file = await exportBackup(former);
  const pc = await openPc('nv-new', 12, []);
  await nameOwner(pc);
  // This entry sets the PC apart from the named one in the test before: there the import went
  // straight to the PIN, here it first asks whose the backup is.
  await run(pc, 'batchUpsertToCloud', 'cal_events', [anEvent({ title: '새 PC의 일' })]);
  await importFile(pc, file);
  await press(pc, '우리 회사 자료입니다');
  await enterPin(pc);
  await press(pc, '합치기');
  await isBack(pc, '합치기');
  await expectWords(pc, ['first'], 'first');
  expect(await membersOn(pc)).toEqual(['김대표', '박기사']);
});

test('of a firm that works on two PCs a restore brings the backup’s version of everything, and a merge the later one', async () => {
  const former = await openPc('nv-former', 10);
  await typeEverything(former, 'first');
  const first = await exportBackup(former);
  const pc = await openPc('nv-new', 12, []);
  await importFile(pc, first);
  await enterPin(pc);
  await isBack(pc);
  // Later than the first export on the 10th, yet earlier than the new PC's clock, which stands at
  // the 12th.
  await former.clock.setSystemTime('2026-03-11T09:00:00+09:00');
  await typeEverything(former, 'second');
  const second = await exportBackup(former);

  // Changed before the first import, which is no change itself.
  const words = ['first', 'second', 'third'];
  await importFile(pc, second);
  await enterPin(pc);
  await press(pc, '합치기');
  await isBack(pc, '합치기');
  await expectWords(pc, words, 'second', { ...entered('first second'), ...listed('first second') });

  // Now this PC has the later change, the 14th against the 11th, so merging the same file must
  // leave 'third' in place.
  await pc.clock.setSystemTime('2026-03-14T09:00:00+09:00');
  await typeEverything(pc, 'third');
  const before = await everythingOn(pc);
  await importFile(pc, second);
  await enterPin(pc);
  await press(pc, '합치기');
  await isBack(pc, '합치기');
  await expectWords(pc, words, 'third', { ...entered(words.join(' ')), ...listed('second third') });
  // Undone so that the restore below starts from the same state as the merge did.
  await undoImport(pc);
  await expect.poll(() => everythingOn(pc)).toEqual(before);
  await importFile(pc, second);
  await enterPin(pc);
  await press(pc, '백업 시점으로 되돌리기');
  await isBack(pc);
  // Going back brings 'second' although 'third' is later. The entered and listed things are the
  // exception: they keep the PC's words beside the backup's, just as in the merge.
  await expectWords(pc, words, 'second', { ...entered(words.join(' ')), ...listed('second third') });
  await undoImport(pc);
  await expect.poll(() => everythingOn(pc)).toEqual(before);
});

test.each([
  ['says by its number that it is another firm’s', '222-22-22222', '다른 회사의 백업입니다'],
  ['doesn’t say whose it is', '', '우리 회사의 백업인가요?'],
])('at a PC in use a backup that %s is asked about, and brings work alone', async (_, bizNo, question) => {
  // Keeps OWNER's PIN hash but takes another id and name, so the backup comes from a different
  // person who has the same PIN.
  const other = await openPc('nv-other', 10, [{ ...OWNER, id: aUser().id, name: '이사장' }]);
  await typeEverything(other, 'theirs');
  await run(other, 'saveQuoteSupplierConfig', { companyName: '남의간판', bankAccount: 'theirs', bizNo });
  const file = await exportBackup(other);
  const pc = await openPc('nv-own', 12);
  await typeEverything(pc, 'ours');
  await run(pc, 'saveQuoteSupplierConfig', {
    companyName: '한빛',
    bankAccount: 'ours',
    bizNo: '111-11-11111',
  });
  const [members, before] = [await membersOn(pc), await everythingOn(pc)];
  await importFile(pc, file);
  await pc.getByText(question).waitFor();
  await pc.getByText('남의간판').waitFor();
  await press(pc, '다른 회사 자료로 가져오기');
  await enterPin(pc);
  await says(pc, "다른 회사의 백업이라 '남의간판'의 직원과 업체정보·계좌·도장, 설정은 가져오지 않았습니다.");
  // Only the calendar and the entered signs hold both firms' words. Learned prices, joined in a
  // merge within one firm, stay 'ours' here.
  await expectWords(pc, ['ours', 'theirs'], 'ours', {
    zodaz_calendar_db: 'ours theirs',
    tekvo_permit_as_tracker_v1: 'ours theirs',
  });
  expect(await membersOn(pc)).toEqual(members);

  // Meanwhile work goes on, also with what has come.
  const later = anEvent({ title: '그 뒤의 일' });
  const foreign = (await rowsOn(pc, 'events')).find(({ title }) => title.includes('theirs'))!;
  // One new entry of the firm's own and one change to an entry that came with the backup: the undo
  // has to treat them differently.
  await run(pc, 'batchUpsertToCloud', 'cal_events', [later, { ...foreign, amount: 70_000, updated_at: '' }]);
  await undoImport(pc);
  await says(pc, '들어온 뒤에 고친 일정·전표 1건은 휴지통에 두었습니다: 벽화 theirs');
  // The firm's own entry outlives the undo, so it is removed here; otherwise the calendar would
  // have one row more than the snapshot. The changed foreign one is in the trash, which
  // everythingOn skips.
  await run(pc, 'deleteRowsForGood', 'cal_events', [later.id]);
  await expect.poll(() => everythingOn(pc)).toEqual(before);
});
