/** Puts a backup in the place of what is there now, or adds what is new in it. */

import { replaceName, tellLaterNames } from '../books/party/rename';
import { SUPPLIER_MEMO_SCOPE } from '../books/profile';
import { getLedgerData } from '../books/rules/classify';
import { command } from '../core/command';
import { announceAllRows } from '../core/data/derived';
import { renameWhatCame } from '../core/data/former-names';
import { renderAll } from '../core/data/redraw';
import { withSoundFields } from '../core/data/row-shapes';
import { changeTimes, keepChangeTimes } from '../core/device/changed-at';
import { removeLocal } from '../core/device/local-storage';
import { isSetting } from '../core/device/stored';
import { restoreWorkRecords, withPartyNames } from '../core/device/work-records';
import { isGreeting } from '../core/seed';
import { state } from '../core/state';
import { saveStoreLocally } from '../core/store';
import { batchUpsertToCloud, cloud, messageOf, recordAudit, refreshFromCloud } from '../core/sync';
import { isPending } from '../core/sync/merge/merge';
import { showToast } from '../core/toast';
import type { CalendarEvent, Row, SyncedTable, WorkspaceUser } from '../core/types';
import { finishBeforeLeaving } from '../core/user/work-under-way';
import { instant, now, today } from '../core/values/dates';
import { setCurrentUser } from '../people/device-user';
import { findWhose, isBackup, type Lists, listsIn, rowsForHere, TABLES, type Way } from './arriving';
import { freeSafetyKey } from './browser';
import { countMediaElsewhere, withLostMedia } from './media';
import {
  compareLists,
  doubtsOfMerge,
  lossesOfRestore,
  receivedSince,
  section,
  summaryOfMerge,
  summaryOfRestore,
  withInvoicesOfHere,
  withMoneyOfBoth,
} from './merge';
import { restoreParts } from './parts';
import { laterNames, openSpellings, otherSpellings, withLaterNames, withNamesOfHere } from './party-names';
import { profileOf, restoreProfile } from './profile';
import { laterCopies, restoreList, restoreMails } from './restore-rules';
import { backupsChanged, saveOnDevice } from './save';
import { changedSettings } from './settings';
import {
  type BackupSnapshot,
  buildBackup,
  buildFullBackupSnapshotPayload,
  type RowChanges,
  type Undoes,
  undoneBy,
  workspaceOfLists,
} from './snapshot';
import { changesOf, noteChanges, payAnew, undoRestore } from './undo';
import { hasWork, type Whose } from './whose';

/** Settings name clients in their texts. The profile has a copy on the device, which counts: it comes back apart. */
function withSettings(lists: Lists, names: ReadonlyMap<string, string>): Lists {
  if (!lists.memos) return lists;
  const renamed = (text: string) =>
    [...names].reduce((changed, renaming) => replaceName(changed, ...renaming), text);
  const memos = lists.memos.flatMap((memo) => {
    if (memo.scope === SUPPLIER_MEMO_SCOPE) return [];
    return isSetting(memo) ? { ...memo, content: renamed(memo.content ?? '') } : memo;
  });
  return { ...lists, memos };
}

const NO_BACKUP = '올바른 백업 JSON 파일이 아닙니다.';
const NOT_SAFE =
  '현재 상태를 먼저 백업하지 못해 복원을 중단했습니다. 데이터는 그대로입니다. 저장 공간을 비운 뒤 다시 시도해 주세요.';

/** Replaces the lists of `state`, notes in `changes` what becomes of them, and starts sending it. */
function replaceLists(lists: Lists, lacksMedia: boolean, way: Way, changes: RowChanges) {
  const at = now();
  const isNew = !hasWork(state);
  const sending: ReturnType<typeof batchUpsertToCloud>[] = [];
  for (const [name, table] of Object.entries(TABLES) as [keyof typeof TABLES, SyncedTable][]) {
    const copies = (lists[name] as readonly Row[] | undefined)?.map((row) => withSoundFields(name, row));
    // Somebody has to be able to log in.
    if (!copies || (name === 'users' && !copies.length)) continue;
    const present = state[name] as Row[];
    const taken = way === 'merge' ? laterCopies(copies, present) : copies;
    // What was deleted elsewhere goes with the next answer of the cloud.
    const stays = (row: Row) => isPending(row) || !row._isSeed || !isNew || name === 'users';
    const { rows, changed } = restoreList(taken, present, { at, stays, lacksMedia });
    (state as unknown as Record<string, Row[]>)[name] = rows;
    sending.push(batchUpsertToCloud(table, changed));
    const left = new Set(rows.map(({ id }) => id));
    const gone = present.flatMap(({ id }) => (left.has(id) ? [] : [[id, null]]));
    changes[name] = { ...changesOf(present, changed), ...Object.fromEntries(gone) };
  }
  if (lists.emailLogs) {
    const present = new Set(state.emailLogs);
    state.emailLogs = restoreMails(lists.emailLogs, state.emailLogs);
    const restored = state.emailLogs.filter((mail) => !present.has(mail));
    changes.emailLogs = changesOf([], restored);
  }
  const user = state.users.find(({ id }) => id === state.currentUser?.id);
  if (user) setCurrentUser(user);
  return sending;
}

function redraw(): void {
  announceAllRows();
  renderAll();
  backupsChanged.emit();
}

/**
 * Backs up the current state, so that a mistaken restore can be undone. Undefined when there is no room for it. Written
 * again with what the restore has changed, it takes back exactly that.
 */
async function saveSafetyCopy() {
  const place = { label: `복원직전자동백업_${today()}`, dateKey: freeSafetyKey() };
  const copy = await buildBackup();
  const { browser, fileName } = await saveOnDevice(copy, place);
  return browser || fileName ? { copy, place: { ...place, fileName } } : undefined;
}

async function reportUnsent(sending: ReturnType<typeof replaceLists>): Promise<void> {
  const counts = await Promise.all(sending);
  if (cloud.scoped) {
    const isInSync = await refreshFromCloud();
    if (!isInSync || counts.some(({ failCount }) => failCount)) {
      showToast('☁️ 클라우드에는 아직 모두 올리지 못했습니다. 연결되면 자동으로 올라갑니다.', 'warn');
    }
  }
}

/** The rows that the restore didn't delete. */
async function settleOthers(lists: Lists): Promise<readonly CalendarEvent[]> {
  const restored = new Set(lists.events?.map((event) => event.id));
  const others = lists.events
    ? state.events.filter((event) => !event.is_deleted && !restored.has(event.id) && !isGreeting(event))
    : [];
  // The restored jobs don't know that these have paid them.
  const settled = await payAnew(others);
  if (others.length) {
    showToast(`백업에 없는 일정·전표 ${others.length}건은 지우지 않고 그대로 두었습니다.`, 'info');
  }
  return settled;
}

/** Vouchers that are new, and those that had paid a job whose other version has come. */
function settleMerged(before: readonly CalendarEvent[]): Promise<readonly CalendarEvent[]> {
  const former = new Set(before);
  const changed = new Set(state.events.filter((event) => !former.has(event)).map(({ id }) => id));
  const isTouched = (event: CalendarEvent) =>
    changed.has(event.id) || getLedgerData(event).settledAllocations?.some(({ id }) => changed.has(id));
  return payAnew(state.events.filter(isTouched).sort((a, b) => a.start_date.localeCompare(b.start_date)));
}

/** What the end says: on a new PC whoever restores expects that it is as the former one was. */
function missingAfter(
  snapshot: Partial<BackupSnapshot>,
  removed: readonly WorkspaceUser[],
  isNew: boolean,
): string[] {
  const count = countMediaElsewhere(snapshot);
  const names = removed.map(({ name }) => name).join(', ');
  return [
    names &&
      `지금 직원 목록에 없는 직원(${names})은 들이지 않았습니다. 함께 일하는 분이면 [직원]에서 등록해 주세요.`,
    count && `사진·파일 ${count}개는 백업에 주소만 있어, 예전 클라우드가 꺼져 있으면 보이지 않습니다.`,
    isNew && snapshot.lightweight && '사진과 첨부파일은 이 백업에 없습니다.',
    isNew && '메일 계정(서버·보내는 주소·비밀번호)과 AI 키는 백업에 담기지 않으니 다시 넣어 주세요.',
  ].filter((text) => typeof text === 'string' && text) as string[];
}

function tellForeign(snapshot: Partial<BackupSnapshot>): void {
  const { companyName } = profileOf(listsIn(snapshot).memos ?? []) ?? {};
  const name = companyName ? `'${companyName}'의 ` : '';
  showToast(`다른 회사의 백업이라 ${name}직원과 업체정보·계좌·도장, 설정은 가져오지 않았습니다.`, 'info');
}

/** What the firm has beside its rows. */
async function restoreOthers(
  snapshot: Partial<BackupSnapshot>,
  way: Way,
  names: ReadonlyMap<string, string>,
) {
  const here = workspaceOfLists();
  const nameOf = (party: string) => names.get(party) ?? party;
  const [present, there] = [changeTimes(here), Object(snapshot.changedAt) as Record<string, string>];
  const isLater = (name: string) => way === 'restore' || instant(there[name]) > instant(present[name]);
  const isMerge = way === 'merge';
  const records = withPartyNames(snapshot.workRecords, nameOf);
  await restoreWorkRecords(here, records, isMerge ? isLater : undefined);
  await restoreParts(snapshot.parts, { isMerge, isLater, nameOf });
  const taken = Object.entries(there).filter(([name]) => isLater(name));
  keepChangeTimes(here, { ...present, ...Object.fromEntries(taken) });
}

/** Returns what somebody should look at after a merge, and undefined when it was refused. */
async function restore(
  copy: Partial<BackupSnapshot>,
  title: string,
  wish: Way,
  isOurs: boolean,
): Promise<string | undefined> {
  if (!isBackup(copy)) return void showToast(NO_BACKUP, 'error');
  const safety = await saveSafetyCopy();
  if (!safety) return void showToast(NOT_SAFE, 'error');
  const snapshot = await withLostMedia(copy);
  const isNew = !hasWork(state);
  // Nothing on a new PC is later than the firm's own work, and nothing here gives way to another firm's.
  const way = !isOurs ? 'merge' : isNew ? 'restore' : wish;
  const { lists: all, removed } = rowsForHere(snapshot, isOurs, way);
  const names = laterNames(all);
  const copies = withSettings(way === 'restore' ? withLaterNames(all) : all, names);
  const { events, clients, memos } = state;
  const spellings = way === 'merge' ? otherSpellings(copies) : new Map<string, string>();
  const open = openSpellings(copies);
  const lists = way === 'merge' ? withNamesOfHere(copies, spellings, clients) : copies;
  const withFactsOfHere = way === 'merge' ? withMoneyOfBoth : withInvoicesOfHere;
  const taken = lists.events ? { ...lists, events: withFactsOfHere(lists.events, events) } : lists;
  // Colleagues have worked on while the copy was written.
  const before = { ...safety.copy, ...buildFullBackupSnapshotPayload() };
  const changes: RowChanges = {};
  const sending = replaceLists(taken, snapshot.lightweight === true, way, changes);
  if (isOurs) restoreProfile(all.memos ?? [], way);
  // The assistant's copy on the device would hold over the row, with what it was told since.
  if (isOurs && way === 'restore') removeLocal(`ai_sec_memories_v1_${workspaceOfLists()}`);
  renameWhatCame();
  await recordAudit('RESTORE', 'system', 'snapshot', title);
  redraw();
  tellLaterNames(names);
  await saveStoreLocally(true).catch(() => {
    throw new Error('이 기기의 저장 공간이 가득 차 복원한 데이터를 저장하지 못했습니다.');
  });
  if (isOurs) await restoreOthers(snapshot, way, names);
  const after = await buildBackup();
  const kept = taken.events?.filter((event, at) => event !== lists.events?.[at]).length;
  const missing = missingAfter(snapshot, removed, isNew && isOurs);
  if (way === 'restore') {
    const parts = [
      `✅ '${title}' 시점으로 ${missing.length ? '' : '모든 데이터가 '}복원되었습니다!`,
      summaryOfRestore({ events, clients, memos }, lists),
      kept ? `그 뒤에 [계산서 완료]로 표시한 ${kept}건은 그 표시만 그대로 두었습니다.` : '',
    ];
    showToast(parts.filter(Boolean).join(' '), 'success');
  } else showToast(summaryOfMerge({ events, clients, memos }, lists), 'success');
  const [settings] = section('함께 바뀐 설정:', changedSettings(before, after));
  if (settings) showToast(settings, 'info');
  if (missing.length) showToast(missing.join('\n'), 'warn');
  if (!isOurs) tellForeign(snapshot);
  await reportUnsent(sending);
  const settled = await (way === 'merge' ? settleMerged(events) : settleOthers(lists));
  changes.events = { ...changes.events, ...changesOf(before.events, settled) };
  const undoes = { ...noteChanges(before, after, title, changes), place: safety.place };
  await saveOnDevice({ ...before, undoes }, safety.place);
  backupsChanged.emit();
  return way === 'merge' ? doubtsOfMerge(events, lists.events ?? [], spellings, open) : '';
}

/** Takes back what a restore did, by the safety copy that was made before it. */
async function undo(copy: BackupSnapshot, undoes: Undoes): Promise<void> {
  if (!(await saveSafetyCopy())) return showToast(NOT_SAFE, 'error');
  const trash = await undoRestore(copy, undoes);
  await recordAudit('RESTORE', 'system', 'snapshot', `복원 취소 (${undoes.title})`);
  const { undoes: _, ...backup } = copy;
  if (undoes.place) await saveOnDevice(backup, undoes.place);
  redraw();
  await saveStoreLocally(true);
  showToast(
    '↩️ 복원을 취소했습니다. 복원으로 들어온 것은 지우고, 바뀐 것은 복원 전으로 돌려놓았습니다.',
    'success',
  );
  const kept = receivedSince(copy.events, state.events, undoes.rows.events);
  if (kept) showToast(kept, 'warn');
  if (trash.length)
    showToast(
      `들어온 뒤에 고친 일정·전표 ${trash.length}건은 휴지통에 두었습니다: ${trash.map(({ title }) => title).join(', ')}`,
      'warn',
    );
}

/** Never rejects: it says itself what happened. Unless it is known whose the backup is, only the firm's own counts as that. */
export const applyRestoredSnapshotData = command(
  'applyRestoredSnapshotData',
  async (
    snapshot: unknown,
    title: string,
    way: Way = 'restore',
    whose?: Whose,
  ): Promise<string | undefined> => {
    const copy = Object(snapshot) as BackupSnapshot;
    try {
      const isOurs = (whose ?? findWhose(copy)) === 'ours';
      const undoes = isOurs && way === 'restore' ? undoneBy(copy) : undefined;
      if (!undoes) return await finishBeforeLeaving(restore(copy, title, way, isOurs));
      await finishBeforeLeaving(undo(copy, undoes));
      return '';
    } catch (error) {
      return void showToast(`복원 오류: ${messageOf(error)}`, 'error');
    }
  },
);

/** What a merge of the firm's own backup would bring in; undefined for what is no backup. */
export function compareBackup(snapshot: unknown) {
  if (!isBackup(snapshot)) return undefined;
  const { lists } = rowsForHere(Object(snapshot), true, 'merge');
  return compareLists(state, withNamesOfHere(lists, otherSpellings(lists), state.clients));
}

/** Says what was changed since the backup; empty when a restore takes nothing of it back. `present` has what lies outside the rows. */
export function lossesByBackup(snapshot: Partial<BackupSnapshot>, present: BackupSnapshot): string {
  const copies = withLaterNames(rowsForHere(snapshot, true, 'restore').lists);
  const events = withInvoicesOfHere(copies.events ?? [], state.events);
  const settings = changedSettings({ ...present, ...buildFullBackupSnapshotPayload() }, snapshot);
  return [
    lossesOfRestore(state, { ...copies, events }, snapshot.lightweight === true),
    ...section('함께 옛 내용이 되는 설정:', settings),
  ]
    .filter(Boolean)
    .join('\n');
}
