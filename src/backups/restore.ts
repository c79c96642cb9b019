/** Puts a backup in the place of what is there now, or adds what is new in it. */

import { clientNameOf } from '../books/party/client-record';
import { tellLaterNames } from '../books/party/rename';
import { readSettings, withSettings } from '../books/party/vendor-meta';
import { getLedgerData } from '../books/rules/classify';
import { settleVouchersAgain } from '../books/rules/settlement/booking';
import { command } from '../core/command';
import { announceAllRows } from '../core/data/derived';
import { renameWhatCame } from '../core/data/former-names';
import { renderAll } from '../core/data/redraw';
import { withSoundFields } from '../core/data/row-shapes';
import { commitRows } from '../core/data/rows';
import { restoreWorkRecords, withPartyNames } from '../core/device/work-records';
import { state } from '../core/state';
import { currentSession, saveStoreLocally } from '../core/store';
import { batchUpsertToCloud, cloud, messageOf, recordAudit, refreshFromCloud } from '../core/sync';
import { isPending } from '../core/sync/merge/merge';
import { showToast } from '../core/toast';
import type { CalendarEvent, Row, StoreLists, SyncedTable, WorkspaceUser } from '../core/types';
import { now, today } from '../core/values/dates';
import { setCurrentUser } from '../people/device-user';
import { freeSafetyKey } from './browser';
import { countMediaElsewhere, withLostMedia } from './media';
import { restoreMembers, rowsOfSuccessor, type Successor, successorOfSeed, withoutSeeds } from './members';
import {
  compareLists,
  doubtsOfMerge,
  lossesOfRestore,
  summaryOfMerge,
  withInvoicesOfHere,
  withMoneyOfBoth,
} from './merge';
import { restoreParts } from './parts';
import { laterNames, openSpellings, otherSpellings, withLaterNames, withNamesOfHere } from './party-names';
import { restoreProfile, withoutSettings } from './profile';
import { laterCopies, moveToWorkspace, restoreList, restoreMails } from './restore-rules';
import { backupsChanged, saveOnDevice } from './save';
import { type BackupSnapshot, buildBackup, workspaceOfBackup, workspaceOfLists } from './snapshot';

const NO_BACKUP = '올바른 백업 JSON 파일이 아닙니다.';
const NOT_SAFE =
  '현재 상태를 먼저 백업하지 못해 복원을 중단했습니다. 데이터는 그대로입니다. 저장 공간을 비운 뒤 다시 시도해 주세요.';

/** The lists that a restore sends to the cloud, in this order. */
const TABLES = {
  users: 'cal_users',
  events: 'cal_events',
  memos: 'cal_memos',
  clients: 'cal_clients',
} as const;
type Lists = Partial<Pick<StoreLists, keyof typeof TABLES | 'emailLogs'>>;

const isRow = (value: unknown): value is Row =>
  typeof value === 'object' && value !== null && typeof (value as Row).id === 'string';

/** The lists that a file holds, of whatever origin it is. */
function listsIn(snapshot: Partial<BackupSnapshot>): Lists {
  const lists: Record<string, Row[]> = {};
  for (const name of [...Object.keys(TABLES), 'emailLogs'] as (keyof Lists)[]) {
    const list: unknown = snapshot[name];
    if (!Array.isArray(list)) continue;
    const rows = list.filter(isRow);
    if (rows.length || !list.length) lists[name] = rows;
  }
  return lists as Lists;
}

function listsForHere(snapshot: Partial<BackupSnapshot>): Lists {
  const lists = listsIn(snapshot);
  const here = workspaceOfLists();
  const from = workspaceOfBackup(snapshot) ?? here;
  // Earlier versions kept a part of the clients' cards beside the rows.
  const settings = readSettings(snapshot.vendorMeta);
  const clients = lists.clients?.map((card) => withSettings(card, settings.get(clientNameOf(card)) ?? {}));
  const complete = clients ? { ...lists, clients } : lists;
  return from === here ? complete : (moveToWorkspace(complete as Record<string, Row[]>, from, here) as Lists);
}

const isNewHere = () => state.users.every(({ _isSeed }) => _isSeed);

function listsToMerge(snapshot: Partial<BackupSnapshot>): Lists {
  const lists = listsForHere(snapshot);
  return isNewHere() ? lists : withoutSeeds(lists, state.users, state.currentUser);
}

function followCurrentUser(before: WorkspaceUser | null, successor?: Successor): void {
  if (!before) return;
  const { users } = state;
  const user =
    users.find((each) => each.id === before.id) ??
    users.find((each) => each.id === successor?.user.id) ??
    users.find((each) => each.name === before.name) ??
    users.find((each) => each.role === 'admin');
  if (user) setCurrentUser(user);
}

/** A merge takes from a backup only what is missing here or was changed later there. */
type Way = 'restore' | 'merge';

/** Replaces the lists of `state` and starts sending what changes by it. */
function replaceLists(lists: Lists, lacksMedia: boolean, way: Way) {
  const at = now();
  const before = state.currentUser;
  const members = lists.users && restoreMembers(lists.users, state.users);
  const successor = members && successorOfSeed(members, state.users);
  const sending: ReturnType<typeof batchUpsertToCloud>[] = [];
  for (const [name, table] of Object.entries(TABLES) as [keyof typeof TABLES, SyncedTable][]) {
    const copies = ({ ...lists, users: members }[name] as readonly Row[] | undefined)?.map((row) =>
      withSoundFields(name, row),
    );
    // Somebody has to be able to log in.
    if (!copies || (name === 'users' && !copies.length)) continue;
    const present = state[name] as Row[];
    const taken = way === 'merge' ? laterCopies(copies, present) : copies;
    const welcomes = new Set(copies.map((copy) => (copy as Partial<CalendarEvent>).title));
    // What was deleted elsewhere goes with the next answer of the cloud.
    const stays = (row: Row) => {
      if (isPending(row) || !row._isSeed) return true;
      if (name === 'users') return row !== successor?.seed;
      return way === 'merge' && !welcomes.has((row as Partial<CalendarEvent>).title);
    };
    const { rows, changed } = restoreList(taken, present, { at, stays, lacksMedia });
    (state as unknown as Record<string, Row[]>)[name] = rows;
    sending.push(batchUpsertToCloud(table, changed));
  }
  if (lists.emailLogs) state.emailLogs = restoreMails(lists.emailLogs, state.emailLogs);
  followCurrentUser(before, successor);
  if (successor) {
    const events = rowsOfSuccessor(state.events, successor);
    const memos = rowsOfSuccessor(state.memos, successor);
    if (events.length || memos.length) void commitRows({ cal_events: events, cal_memos: memos });
  }
  return sending;
}

function redraw(): void {
  announceAllRows();
  renderAll();
  backupsChanged.emit();
}

/** Backs up the current state, so that a mistaken restore can be undone. */
async function saveSafetyCopy(): Promise<boolean> {
  if (!state.events.length && !state.clients.length) return true;
  const label = `복원직전자동백업_${today()}`;
  const { browser, fileName } = await saveOnDevice(label, await buildBackup(), freeSafetyKey());
  return Boolean(browser || fileName);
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
async function settleOthers(lists: Lists): Promise<void> {
  const restored = new Set(lists.events?.map((event) => event.id));
  const others = lists.events
    ? state.events.filter(({ id, is_deleted }) => !is_deleted && !restored.has(id))
    : [];
  // The restored jobs don't know that these have paid them.
  const settled = settleVouchersAgain(others.map(({ id }) => id));
  if (settled.length) await commitRows({ cal_events: settled });
  if (others.length) {
    showToast(`백업에 없는 일정·전표 ${others.length}건은 지우지 않고 그대로 두었습니다.`, 'info');
  }
}

/** Vouchers that are new, and those that had paid a job whose other version has come. */
async function settleMerged(before: readonly CalendarEvent[]): Promise<void> {
  const former = new Set(before);
  const changed = new Set(state.events.filter((event) => !former.has(event)).map(({ id }) => id));
  const isTouched = (event: CalendarEvent) =>
    changed.has(event.id) || getLedgerData(event).settledAllocations?.some(({ id }) => changed.has(id));
  const vouchers = state.events.filter((event) => !event.is_deleted && isTouched(event));
  vouchers.sort((a, b) => a.start_date.localeCompare(b.start_date));
  const settled = settleVouchersAgain(vouchers.map(({ id }) => id));
  if (settled.length) await commitRows({ cal_events: settled });
}

/** On a PC that has nothing yet, whoever restores expects that it is as the former one was. */
function tellWhatIsMissing(snapshot: Partial<BackupSnapshot>, isNewCalendar: boolean): void {
  const count = countMediaElsewhere(snapshot);
  const missing = [
    ...(count
      ? [`사진·파일 ${count}개는 백업에 주소만 있어, 예전 클라우드가 꺼져 있으면 보이지 않습니다.`]
      : []),
    ...(isNewCalendar && snapshot.lightweight ? ['사진과 첨부파일은 이 백업에 없습니다.'] : []),
    ...(isNewCalendar ? ['메일 비밀번호와 AI 키는 백업에 담기지 않으니 다시 넣어 주세요.'] : []),
  ];
  if (missing.length) showToast(missing.join('\n'), count || snapshot.lightweight ? 'warn' : 'info');
}

/** Returns what somebody should look at after a merge. */
async function restore(copy: Partial<BackupSnapshot>, title: string, way: Way): Promise<string> {
  const session = currentSession();
  if (!Object.keys(listsIn(copy)).length) {
    showToast(NO_BACKUP, 'error');
    return '';
  }
  if (!(await saveSafetyCopy())) {
    showToast(NOT_SAFE, 'error');
    return '';
  }
  const snapshot = await withLostMedia(copy);
  if (session !== currentSession()) throw new Error('그사이 다른 회사 캘린더로 바뀌었습니다.');
  const isNewCalendar = isNewHere();
  const all = way === 'merge' ? listsToMerge(snapshot) : listsForHere(snapshot);
  const names = laterNames(all);
  const isOwnFirm = (workspaceOfBackup(snapshot) ?? workspaceOfLists()) === workspaceOfLists();
  const copies = withoutSettings(way === 'restore' ? withLaterNames(all) : all, isOwnFirm || isNewCalendar);
  const { events, clients } = state;
  const spellings = way === 'merge' ? otherSpellings(copies) : new Map<string, string>();
  const open = openSpellings(copies);
  const lists = way === 'merge' ? withNamesOfHere(copies, spellings, clients) : copies;
  const withFactsOfHere = way === 'merge' ? withMoneyOfBoth : withInvoicesOfHere;
  const taken = lists.events ? { ...lists, events: withFactsOfHere(lists.events, events) } : lists;
  const sending = replaceLists(taken, snapshot.lightweight === true, way);
  restoreProfile(all.memos ?? [], { isOwnFirm, isNewCalendar, isMerge: way === 'merge' });
  renameWhatCame();
  await recordAudit('RESTORE', 'system', 'snapshot', title);
  redraw();
  tellLaterNames(names);
  await saveStoreLocally(true).catch(() => {
    throw new Error('이 기기의 저장 공간이 가득 차 복원한 데이터를 저장하지 못했습니다.');
  });
  const nameOf = (party: string) => names.get(party) ?? party;
  const workRecords = withPartyNames(snapshot.workRecords, nameOf);
  await restoreWorkRecords(workspaceOfLists(), workRecords, way === 'merge');
  if (isOwnFirm || isNewCalendar) {
    await restoreParts(snapshot.parts, { isMerge: way === 'merge', nameOf });
  }
  const kept = taken.events?.filter((event, at) => event !== lists.events?.[at]).length;
  if (way === 'restore')
    showToast(
      `✅ '${title}' 시점으로 모든 데이터가 복원되었습니다!${kept ? ` 그 뒤에 [계산서 완료]로 표시한 ${kept}건은 그 표시만 그대로 두었습니다.` : ''}`,
      'success',
    );
  else showToast(summaryOfMerge({ events, clients }, lists), 'success');
  tellWhatIsMissing(snapshot, isNewCalendar);
  await reportUnsent(sending);
  // Another workspace's payments are none of this restore's business.
  if (session !== currentSession()) return '';
  if (way === 'merge') {
    await settleMerged(events);
    return doubtsOfMerge(events, lists.events ?? [], spellings, open);
  }
  await settleOthers(lists);
  return '';
}

/** Never rejects: it says itself what happened. */
export const applyRestoredSnapshotData = command(
  'applyRestoredSnapshotData',
  (snapshot: unknown, title: string, way: Way = 'restore'): Promise<string> =>
    restore(Object(snapshot), title, way).catch((error) => {
      showToast(`복원 오류: ${messageOf(error)}`, 'error');
      return '';
    }),
);

/** What a backup would change here; undefined for what is none. */
export function compareBackup(snapshot: unknown) {
  if (!Object.keys(listsIn(Object(snapshot))).length) return undefined;
  const lists = listsToMerge(Object(snapshot));
  return compareLists(state, withNamesOfHere(lists, otherSpellings(lists), state.clients));
}

/** What was changed since the backup, as a sentence; empty when a restore takes nothing of it back. */
export function lossesByBackup(snapshot: Partial<BackupSnapshot>): string {
  const copies = withLaterNames(listsForHere(snapshot));
  const events = withInvoicesOfHere(copies.events ?? [], state.events);
  return lossesOfRestore(state, { ...copies, events }, snapshot.lightweight === true);
}
