/** The maker's notes to this member: fetched, shown once, answered. */
import { channelOpened, workspaceEntered } from '../../core/app-events';
import { command } from '../../core/command';
import { readLocalList, writeLocal } from '../../core/device/local-storage';
import { notifyInBrowser } from '../../core/device/notification';
import { hostBridge } from '../../core/host';
import { watchFirm } from '../../core/store';
import { showToast } from '../../core/toast';
import { holds } from '../../core/user/desk';
import { now } from '../../core/values/dates';
import { uuid } from '../../core/values/ids';
import { pause } from '../../core/values/pause';
import { closeModal, observable, showModal } from '../../ui';
import { getIdentity } from '../identity';
import { EDITION, followMaker, type MakerChannel, makerCloud, newRowOf, sharedRead } from '../maker';
import { untilNobodyTypes } from '../while-typing';
import { clearDirectNotice, directNotice, fetchDirectNotice, hideDirectNotice } from './direct-notice';
import {
  type AdminDirectNote,
  isBroadcast,
  isNoteForCurrentUser,
  isNoteRead,
  MAKERS_WORKSPACE,
  NOTE_TYPE,
  type NoteReply,
  withReceipt,
} from './rules';

const READ_NOTES = 'zodaz_read_admin_notes_v1';
const REPLY_TYPE = 'admin_note_reply';
const LISTED = 80;
const KEPT_READ = 200;
const NEXT_AFTER_MS = 250;
export const NOTE_POPUP = 'client-admin-note-popup';
export const NOTE_INBOX = 'client-admin-note-inbox-modal';

/** The member's notes, newest first. */
export const notes = observable<readonly AdminDirectNote[]>([]);
export const openNote = observable<AdminDirectNote | undefined>(undefined);
/** What is being answered, by the note's id: in its popup and in the inbox. */
export const replies = observable<Readonly<Record<string, string>>>({});
export const replyTo = ({ id }: AdminDirectNote) => replies.get()[id] ?? '';
holds([openNote.keep, replies.keep], {
  storedAs: 'answer-to-maker',
  name: '관리자 쪽지 답장',
  isUnsaved: () => Object.values(replies.get()).some((text) => text.trim()),
});

const readHere = () => readLocalList(READ_NOTES).map(String);

const isUnread = (note: AdminDirectNote) => !isNoteRead(note, readHere());
export const unreadNotes = () => {
  const read = readHere();
  return notes.get().filter((note) => !isNoteRead(note, read));
};

const sender = () => {
  const { userName, email, workspaceId } = getIdentity();
  return userName || email || workspaceId || '회원';
};

/** What this device has answered to notes for all: nobody else may read that, so it lies outside the note. */
async function fetchOwnReplies(): Promise<Map<string, NoteReply[]>> {
  const replies = new Map<string, NoteReply[]>();
  const client = makerCloud();
  const { data: signedIn } = (await client?.auth.getSession()) ?? {};
  if (!client || !signedIn?.session) return replies;
  const { data } = await client
    .from('tq_audit_logs')
    .select('target_id, after_data')
    .eq('target_type', REPLY_TYPE)
    .eq('author_id', signedIn.session.user.id)
    .order('created_at', { ascending: false })
    .limit(LISTED);
  for (const { target_id, after_data } of data?.toReversed() ?? []) {
    replies.set(target_id, [...(replies.get(target_id) ?? []), after_data as NoteReply]);
  }
  return replies;
}

/** Of all the notes that this device may read. */
let newestId = '';

/** Reads the list only when there is a note that it lacks. */
async function askForNewNotes(): Promise<void> {
  const { data } =
    (await makerCloud()
      ?.from('tq_audit_logs')
      .select('id')
      .eq('target_type', NOTE_TYPE)
      .order('created_at', { ascending: false })
      .limit(1)) ?? {};
  if (data?.[0] && data[0].id !== newestId) await fetchAdminDirectNotes();
}

const COLUMNS =
  'id, workspace_id, actor_name, action_type, target_type, target_id, target_title, after_data, created_at';

async function fetchNotes(): Promise<AdminDirectNote[] | undefined> {
  const { data, error } =
    (await makerCloud()
      ?.from('tq_audit_logs')
      .select(COLUMNS)
      .eq('target_type', NOTE_TYPE)
      .order('created_at', { ascending: false })
      .limit(LISTED)) ?? {};
  if (error || !data) return undefined;
  newestId = data[0]?.id ?? '';
  const who = getIdentity();
  const own = data
    .map((row) => ({ ...row, after_data: Object(row.after_data) }) as AdminDirectNote)
    .filter((note) => isNoteForCurrentUser(note, who));
  if (!own.some(isBroadcast)) return own;
  const replies = await fetchOwnReplies();
  const withReplies = (note: AdminDirectNote) => ({
    ...note,
    after_data: { ...note.after_data, replies: replies.get(note.id) ?? [] },
  });
  return own.map((note) => (isBroadcast(note) ? withReplies(note) : note));
}

let isPopupWanted = false;

const readNotes = sharedRead(async () => {
  const mayShow = isPopupWanted;
  isPopupWanted = false;
  const isHere = watchFirm();
  const fetched = await fetchNotes();
  if (!fetched || !isHere()) return;
  notes.set(fetched);
  closeIfRead();
  const unread = fetched.find(isUnread);
  if (!mayShow || openNote.get() || !unread) return;
  fireDesktopAlertForAdminNote(unread);
  await showNextNote();
});

const fetchAdminDirectNotes = command('checkClientAdminNotes', (triggerPopup = true) => {
  isPopupWanted ||= triggerPopup;
  return readNotes();
});

export const titleOf = (note: AdminDirectNote, otherwise: string) =>
  note.after_data.title || note.target_title || otherwise;

function fireDesktopAlertForAdminNote(note: AdminDirectNote): void {
  const title = titleOf(note, '관리자 쪽지 도착');
  const body = String(note.after_data.body ?? '')
    .replace(/\s+/g, ' ')
    .slice(0, 110);
  const host = hostBridge();
  if (host?.notifyNative) {
    const look = { kind: 'dm', sender: '관리자', isBoss: true, forceCornerToast: true };
    host.notifyNative({ title: `💌 ${title}`, body, ...look }).catch(() => {});
  } else notifyInBrowser(`💌 ${title}`, body);
}

let isWaiting = false;

function showClientAdminNotePopup(note: AdminDirectNote): void {
  openNote.set(note);
  showModal(NOTE_POPUP);
}

/** Shows the newest unread note. Until nobody is typing, it waits in the title bar. */
export async function showNextNote(): Promise<void> {
  if (isWaiting) return;
  isWaiting = true;
  await pause(NEXT_AFTER_MS);
  await untilNobodyTypes();
  isWaiting = false;
  const [next] = unreadNotes();
  if (next && !openNote.get()) showClientAdminNotePopup(next);
}

/** The note that is being answered in this window. */
let answering = '';

/** It was read or answered in another window, or by a colleague. */
function closeIfRead(): void {
  const shown = openNote.get();
  if (!shown || shown.id === answering || isUnread(notes.get().find(({ id }) => id === shown.id) ?? shown))
    return;
  if (replyTo(shown).trim())
    showToast('💌 이 쪽지는 다른 창이나 기기에서 확인했습니다. 쓰시던 답장은 쪽지함에 있습니다.');
  closeModal(NOTE_POPUP);
}

function noteRead(id: string): void {
  writeLocal(READ_NOTES, JSON.stringify([...readHere().filter((each) => each !== id), id].slice(-KEPT_READ)));
}

let channel: MakerChannel | undefined;

/** Adds a reply to a note for all as a row of the firm, which only the firm and the maker can read. */
async function replyToBroadcast(note: AdminDirectNote, text: string): Promise<boolean> {
  const reply = { text, at: now(), sender: sender() };
  const row = {
    id: uuid(),
    workspace_id: getIdentity().workspaceId,
    actor_name: reply.sender,
    action_type: 'replied',
    target_type: REPLY_TYPE,
    target_id: note.id,
    target_title: titleOf(note, ''),
    after_data: reply,
  };
  const { error } = (await makerCloud()?.from('tq_audit_logs').insert(row)) ?? { error: 'no cloud' };
  return !error;
}

/** True when the maker has it. The note counts as read on this device in any case. */
export async function markNoteAsReadOnServer(note: AdminDirectNote, replyText = ''): Promise<boolean> {
  const reply = replyText.trim();
  noteRead(note.id);
  // Behind the popup the notice hasn't been seen yet.
  if (!openNote.get()) hideDirectNotice();
  // The list shows what is read.
  notes.set([...notes.get()]);
  if (isBroadcast(note)) {
    if (!reply) return true;
    if (!(await replyToBroadcast(note, reply))) return false;
  } else if (!(await writeReceipt(note, reply))) return false;
  // Whoever listens on this channel may be anybody: the receipt says nothing of the reader.
  channel?.send('note_ack', { id: note.id, read: true, replied: reply !== '' });
  if (reply) await fetchAdminDirectNotes(false);
  return true;
}

async function writeReceipt({ id }: AdminDirectNote, reply: string): Promise<boolean> {
  const table = () => makerCloud()?.from('tq_audit_logs');
  // The copy here may be older than a colleague's reply.
  const { data: present } = (await table()?.select(COLUMNS).eq('id', id).maybeSingle()) ?? {};
  if (!present) return false;
  const { action_type, after_data } = withReceipt(present as AdminDirectNote, reply, sender(), now());
  const { data } =
    (await table()
      ?.update({ action_type, after_data })
      .eq('id', id)
      .eq('target_type', NOTE_TYPE)
      .select(COLUMNS)) ?? {};
  const answered = data?.[0] as AdminDirectNote | undefined;
  if (!answered) return false;
  notes.set(notes.get().map((each) => (each.id === id ? answered : each)));
  if (getIdentity().workspaceId !== MAKERS_WORKSPACE) void clearDirectNotice();
  return true;
}

const NOT_SENT =
  '답장을 보내지 못했습니다. 글은 그대로 두었으니 잠시 후 다시 눌러 주세요. (답장 없이 닫으려면 글을 지우세요)';

export const typeReply = ({ id }: AdminDirectNote, text: string) => replies.patch({ [id]: text });

/** Sends the reply and says how it went. */
export async function sendReply(note: AdminDirectNote, success: string): Promise<boolean> {
  answering = note.id;
  const isSent = await markNoteAsReadOnServer(note, replyTo(note));
  answering = '';
  if (isSent) typeReply(note, '');
  showToast(isSent ? success : NOT_SENT, isSent ? 'success' : 'warn');
  return isSent;
}

/** The notes that were new when the inbox was opened: opening it reads them. */
export const newInInbox = observable<readonly string[]>([]);

export const openClientAdminNoteInbox = command('openClientAdminNoteInbox', () => {
  const unread = unreadNotes();
  newInInbox.set(unread.map(({ id }) => id));
  showModal(NOTE_INBOX);
  for (const note of unread) void markNoteAsReadOnServer(note);
});

const POLL_MS = 10_000;

/** What was for one firm is gone in the next; its own comes as soon as the cloud has let the device in. */
function followWorkspace(): void {
  let isStale = false;
  workspaceEntered.on(() => {
    isStale = true;
    closeModal(NOTE_POPUP);
    closeModal(NOTE_INBOX);
    notes.set([]);
    directNotice.set(undefined);
  });
  channelOpened.on(() => {
    if (!isStale) return;
    isStale = false;
    void fetchAdminDirectNotes();
    void fetchDirectNotice();
  });
}

export function startNotes(): void {
  void fetchDirectNotice();
  const filter = `target_type=eq.${NOTE_TYPE}`;
  const announced = { event: 'INSERT', schema: 'public', table: 'tq_audit_logs', filter } as const;
  channel = followMaker(
    'admin_direct_note_rt',
    (opened) =>
      opened
        .on('broadcast', { event: 'new_note' }, ({ payload }) => {
          if (isForMe(payload)) void heed();
        })
        .on('postgres_changes', announced, () => {
          void fetchAdminDirectNotes();
        })
        // A colleague has read or answered one.
        .on('postgres_changes', { ...announced, event: 'UPDATE' }, () => void fetchAdminDirectNotes(false)),
    fetchAdminDirectNotes,
  );
  followMaker(
    `client_admin_notes_ws_${EDITION}_${Math.random().toString(36).slice(2, 6)}`,
    (opened) =>
      opened.on(
        'postgres_changes',
        { event: 'UPDATE', schema: 'public', table: 'tq_workspaces' },
        (change) => {
          const row = newRowOf(change);
          if (!row || row['workspace_id'] !== getIdentity().workspaceId) return;
          void fetchDirectNotice();
          if (row['direct_notice']) void fetchAdminDirectNotes();
        },
      ),
    fetchDirectNotice,
  );
  followWorkspace();
  addEventListener('storage', ({ key }) => void (key === READ_NOTES && closeIfRead()));
  // New notes are announced. Only where that doesn't work does the program have to ask.
  setInterval(() => {
    if (navigator.onLine && !channel!.isLive()) void askForNewNotes();
  }, POLL_MS);
}

let heededAt = Number.NEGATIVE_INFINITY;

/**
 * Anybody can announce a note on the open channel, again and again. Only what the cloud hands out is shown, and
 * it isn't asked for each time: the feed of the rows tells of real notes anyway.
 */
function heed(): Promise<void> | undefined {
  if (performance.now() - heededAt < POLL_MS) return undefined;
  heededAt = performance.now();
  return askForNewNotes();
}

function isForMe(announcement: unknown): boolean {
  const note = Object(announcement) as Partial<AdminDirectNote>;
  if (!note.id) return true;
  return isNoteForCurrentUser({ ...note, id: note.id, after_data: Object(note.after_data) }, getIdentity());
}
