/*
 * Checks who sees, has read and can be sent a note or chat message, by running the rules on rows
 * held in memory. A test builds rows with `message`, puts them in place with `show`, and asks
 * rooms, notes, receipts or recipients what the current member gets. The users, the current member
 * and the memos in `state` are set anew before each test, while `minute` and the stored texts run
 * on through the file. Switching `state.currentUser` shows the same rows through another member's
 * eyes.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { USERS } from '../../../test/fixtures';
import {
  canCurrentUserSeeArchivedMemo,
  isMyNote as isMyNoteOf,
  takeOutOfArchive,
} from '../../calendar/trash/memo-archive';
import { cloudReloaded } from '../../core/app-events';
import { announceAllRows, announceRows } from '../../core/data/derived';
import { state } from '../../core/state';
import type { Memo } from '../../core/types';
import { uuid } from '../../core/values/ids';
import { withNewName as renameInMessage } from '../../people/accounts';
import { NOBODY } from '../../people/device-user';
import { moveRowsOfRenamedMembers } from '../../people/renames';
import {
  addressOfRoom,
  buildDirectChatRoomKey,
  getChatPeerTargetForMsg,
  isChatMsgVisibleToMe,
  receiptOf,
  roomOf,
} from '../chat/rooms';
import { replyToDmSender } from '../notes/actions';
import { isDmUnreadForMe, isDmVisibleToMe, isMyNote, notes } from '../notes/rules';
import { isJumboEmojiOnly, parseChatStickerContent } from './content';
import { getMyClientDeviceId, isBossMember } from './identity';
import {
  ALL,
  type ChatMeta,
  isReadByMe,
  newMemo,
  parseDmMeta,
  serializeDmMeta,
  withNewName,
} from './message';
import { readersOf } from './receipts';
import { addressOf, collectOfficeRecipientCandidates, noteRecipients } from './recipients';

/**
 * Imports are evaluated before the stub is in place, so it serves calls made by the tests, not the
 * loading of modules. Nothing empties it between tests.
 */
const memory = new Map<string, string>();
vi.stubGlobal('localStorage', {
  getItem: (key: string) => memory.get(key) ?? null,
  setItem: (key: string, text: string) => void memory.set(key, text),
});

/**
 * These have to be the names of the staff, admin and manager fixtures, since messages are
 * addressed by name.
 */
const [ME, BOSS, MANAGER] = ['이직원', '김대표', '박실장'];
/**
 * Goes up with each message and is not reset, so messages built later are also later in time.
 */
let minute = 0;

/** A message from a member's PC; one of mine comes from another PC unless `devId` says otherwise. */
function message(from: string, to: string, meta: Partial<ChatMeta> = {}, more: Partial<Memo> = {}): Memo {
  // Months count from 0, so 2 is March: the first message is from 00:01 UTC on 10 March, and
  // minutes above 59 run over into hours.
  const created_at = new Date(Date.UTC(2026, 2, 10, 0, ++minute)).toISOString();
  const room = to === ALL ? ALL : buildDirectChatRoomKey(from, to);
  // For everybody the serializer fills in the address itself. Otherwise the name serves as the id
  // too; as it is no UUID, the recipient doesn't count as somebody who has left.
  const address = to === ALL ? {} : { toId: to, toName: to };
  // `meta` is spread last into the title and `more` last into the row, so a test can override any
  // default, even the room and address that follow from `to`.
  return newMemo({
    scope: 'chat',
    title: serializeDmMeta({ room, ...address, readBy: [from], devId: `dev_${from}_12345`, ...meta }),
    content: '안녕하세요',
    owner_name: from,
    owner_id: null,
    created_at,
    ...more,
  });
}

const show = (...memos: Memo[]) => {
  // Tests list their messages oldest first, while the rows lie newest first.
  state.memos = [...memos].reverse();
  announceAllRows();
};

// The users have to stand before `show` announces the rows, so that lists derived from both tables
// start from the fixtures.
beforeEach(() => {
  state.users = Object.values(USERS);
  state.currentUser = USERS.staff;
  show();
});

test('a message keeps its particulars, and whatever else stands in a title means: to everybody', () => {
  const meta = {
    toId: 'a',
    toName: 'A',
    readBy: ['A', '', 'A', 'B'],
    replyTo: { id: '1', sender: 'B', text: '' },
  };
  // The empty name and the second A are dropped, and so is a quote without text. A room or device
  // that isn't given leaves no key in the JSON.
  expect(serializeDmMeta(meta)).toBe('{"toId":"a","toName":"A","readBy":["A","B"]}');
  const quote = { id: '1', sender: 'B', text: '가'.repeat(120) };
  expect(JSON.parse(serializeDmMeta({ replyTo: quote })).replyTo.text).toHaveLength(90);
  // Plain text, broken JSON, an array, null, nothing, and fields of the wrong type: each has to
  // end in the same defaults instead of an error.
  for (const title of ['업무포스트잇', '{"toId":', '[1]', 'null', '', '{"readBy":"x","toId":null}']) {
    expect(parseDmMeta({ id: title, scope: 'chat', title })).toEqual({
      toId: ALL,
      toName: '전체 멤버',
      readBy: [],
      room: ALL,
      devId: '',
      replyTo: undefined,
    });
  }
});

test('a room is the same from either side, and a third member sees nothing of it', () => {
  const sent = message(BOSS!, ME!);
  // The key was built from sender and recipient, the other side of it from this member and the
  // boss; both must give the same text, or each would have a room of their own.
  expect(parseDmMeta(sent).room).toBe(addressOfRoom(BOSS!).room);
  expect(getChatPeerTargetForMsg(sent)).toBe(BOSS);
  const theirs = message(BOSS!, MANAGER!);
  expect(isChatMsgVisibleToMe(theirs)).toBe(false);
  show(sent, theirs, message(MANAGER!, ALL));
  expect(roomOf(BOSS!).messages).toEqual([sent]);
  expect(roomOf(ALL).messages).toHaveLength(1);
  expect(roomOf(MANAGER!).messages).toEqual([]);
});

test('at a shared PC, a member doesn’t see what another has written to one person', () => {
  // The message carries this very device's id, so only the member's name can keep it hidden.
  const sent = message(BOSS!, MANAGER!, { devId: getMyClientDeviceId() });
  expect([isChatMsgVisibleToMe(sent), isDmVisibleToMe({ ...sent, scope: 'dm' })]).toEqual([false, false]);
  state.currentUser = USERS.admin;
  expect([isChatMsgVisibleToMe(sent), isDmVisibleToMe({ ...sent, scope: 'dm' })]).toEqual([true, true]);
});

test('members who take turns at one PC get each other’s messages', () => {
  const devId = getMyClientDeviceId();
  const sent = message(BOSS!, ME!, { devId });
  show(sent, message(MANAGER!, ALL, { devId }));
  // Unread, although it was sent from this device: what counts is the member, not the PC.
  expect(roomOf(BOSS!)).toEqual({ messages: [sent], unread: [sent] });
  expect(roomOf(ALL).unread).toHaveLength(1);
  expect(isDmUnreadForMe({ ...sent, scope: 'dm' })).toBe(true);
  // No rows are announced here, so the rooms have to follow the change of member by themselves.
  state.currentUser = USERS.admin;
  expect(roomOf(ME!)).toEqual({ messages: [sent], unread: [] });
});

test('a member who gets another name keeps their rooms', () => {
  const received = message(BOSS!, ME!, { readBy: [BOSS!, ME!] });
  state.currentUser = { ...USERS.staff, name: '이과장' };
  // The recipient's name is replaced, while the new name is added to the readers: boss and old
  // name become boss, old name and new name. That is why the message stays read.
  const renamed = { ...received, title: withNewName(received, ME!, '이과장') };
  expect([received, renamed].map(isChatMsgVisibleToMe)).toEqual([false, true]);
  expect(isReadByMe(renamed)).toBe(true);
  // The title names neither a recipient nor a reader called so, and undefined says that the row
  // needs no change.
  expect(withNewName(message(BOSS!, ALL), ME!, '이과장')).toBeUndefined();

  // What they have written is no more read than before.
  const sent = message('이과장', BOSS!, { readBy: [ME!, '이과장'] });
  expect(receiptOf(sent).unread).toBe(1);
});

test('a member who has read a note is one reader, whatever they are called', () => {
  state.users = [USERS.admin, { ...USERS.staff, name: '이과장' }, USERS.manager];
  // The boss is the sender and drops out. The unknown name and the old name, with or without a
  // device, belong to no present member. The new name and the id both lead to the same person,
  // which leaves one reader.
  const readBy = [BOSS!, '옛대표', ME!, `${ME}@12345`, '이과장', USERS.staff.id];
  expect(readersOf(message(BOSS!, ALL, { readBy }))).toEqual(['이과장']);
  // No longer a member, but the message was addressed to this name, so it still counts as a
  // reader.
  expect(readersOf(message(BOSS!, '나간직원', { readBy: [BOSS!, '나간직원'] }))).toEqual(['나간직원']);
});

test('a message that was sent to a former name, before its sender heard of the new one, reaches the member', () => {
  renameInMessage.fill(withNewName);
  moveRowsOfRenamedMembers();
  // Announced while the member still has the former name, so that the next announcement has
  // something to differ from.
  announceRows('cal_users', 'remote');
  const renamed = { ...USERS.staff, name: '이과장' };
  state.currentUser = renamed;
  state.users = [USERS.admin, renamed];
  announceRows('cal_users', 'remote', [renamed.id]);
  show(message(BOSS!, ME!), message(ME!, BOSS!, {}, { owner_id: renamed.id }));
  // Only the member's own message is found so far, by its owner id. The boss's is still addressed
  // to the former name.
  expect(roomOf(BOSS!).messages).toHaveLength(1);
  // The rows came after the rename was announced, so it takes the reload to move them to the new
  // name.
  cloudReloaded.emit({ mayHaveMissed: true });
  expect(roomOf(BOSS!).messages.map(({ owner_name }) => owner_name)).toEqual([BOSS, '이과장']);
});

test('what I wrote on another device is mine here too, with whoever has read it', () => {
  // The default device id differs from this device's, so the message counts as mine by its owner's
  // name.
  const sent = message(ME!, BOSS!);
  const answer = message(BOSS!, ME!, { readBy: [BOSS!, ME!] });
  show(sent, answer, message(ME!, ALL));
  expect(roomOf(BOSS!)).toEqual({ messages: [sent, answer], unread: [] });
  expect(roomOf(ALL).unread).toEqual([]);
  expect(receiptOf(sent).unread).toBe(1);
  expect(isDmUnreadForMe({ ...sent, scope: 'dm' })).toBe(false);
  // A namesake's messages are the namesake's.
  expect(isReadByMe(message(ME!, ALL, { readBy: [] }, { owner_id: USERS.viewer.id }))).toBe(false);
  // Old rows name their readers by id.
  expect(isReadByMe(message(BOSS!, ALL, { readBy: [USERS.staff.id] }))).toBe(true);
});

test('whoever comes under the name of somebody who has left reads none of his messages', () => {
  // A valid UUID without a row among the users is what marks somebody as having left. The names in
  // both messages match the present members.
  const former = uuid();
  const sent = message(ME!, BOSS!, {}, { owner_id: former });
  const received = message(BOSS!, ME!, { toId: former });
  show(sent, received, { ...received, id: 'note', scope: 'dm' });
  expect(roomOf(BOSS!).messages).toEqual([]);
  expect(notes().all).toEqual([]);
});

test('who has left and the colleague who has his name now have a room each', () => {
  const former = uuid();
  const [sent, received] = [
    message(BOSS!, ME!, { toId: former }),
    message(ME!, BOSS!, {}, { owner_id: former }),
  ];
  const present = message(ME!, BOSS!, {}, { owner_id: USERS.staff.id });
  state.currentUser = USERS.admin;
  show(sent, received, present);
  // The suffix appears only while an active member has the same name.
  const room = `${ME} (퇴사)`;
  expect(roomOf(ME!).messages).toEqual([present]);
  expect(roomOf(room).messages).toEqual([sent, received]);
  expect(collectOfficeRecipientCandidates().map(({ name }) => name)).toEqual(
    expect.arrayContaining([ME, room]),
  );
  expect(noteRecipients().map(({ name }) => name)).not.toContain(room);
  // Nor does an answer to his last note go to his successor.
  replyToDmSender(ME!, received.id);
  expect(state.lastDmRecipient).not.toBe(ME);
  // An answer goes to him who has left.
  show(message(BOSS!, room, addressOfRoom(room)));
  // The address of the room overrides what `message` made of `to`, so the answer carries the id of
  // the one who has left.
  expect(getChatPeerTargetForMsg(state.memos[0]!)).toBe(room);
  // Once the namesake is gone too, nobody can be confused with the former member, and the plain
  // name is enough.
  state.users = [USERS.admin];
  announceRows('cal_users', 'remote');
  expect(getChatPeerTargetForMsg(received)).toBe(ME);
});

test('members who have read a message are no longer counted', () => {
  // The sender's phone, a member's earlier name, and somebody who has left
  const others = message(BOSS!, ALL, { readBy: [BOSS!, `${BOSS}@12345`, '박대리', MANAGER!, '옛직원'] });
  // Four members less the sender are three; only the manager among the listed readers is one of
  // them, so two are left.
  expect(receiptOf(others).unread).toBe(2);
  const direct = message(BOSS!, ME!);
  expect(receiptOf(direct).unread).toBe(1);
  const read = message(BOSS!, ME!, { readBy: [BOSS!, ME!] });
  expect(receiptOf(read)).toEqual({ readers: [ME], unread: 0 });
});

test('what went to everybody before a member came is no news to them, and nobody waits for them to read it', () => {
  // Both are older than the newcomer. The second stays unread all the same, because it names them
  // and the rule is only for what went to everybody.
  const [old, private_] = [message(BOSS!, ALL), message(BOSS!, ME!)];
  const newcomer = {
    ...USERS.staff,
    created_at: new Date(Date.parse(old.created_at!) + 3_600_000).toISOString(),
  };
  state.users = [USERS.admin, newcomer];
  state.currentUser = newcomer;
  // The next message is 62 minutes after `old`, so two minutes after the newcomer joined. `old`
  // lies a full hour before, well outside the five minutes of allowance.
  minute += 60;
  const fresh = message(BOSS!, ALL);
  const note: Memo = { ...old, id: 'note', scope: 'dm' };
  show(old, private_, fresh, note);
  expect(roomOf(ALL)).toEqual({ messages: [old, fresh], unread: [fresh] });
  expect(roomOf(BOSS!).unread).toEqual([private_]);
  expect(notes().unread).toEqual([]);
  // The newcomer is the only possible reader besides the sender: not awaited for the old message,
  // awaited for the fresh one.
  expect([old, fresh].map((memo) => receiptOf(memo).unread)).toEqual([0, 1]);
});

test('without a login a device shows no conversation', () => {
  const [chat, note] = [message(BOSS!, ALL), message(BOSS!, ALL, {}, { scope: 'dm' })];
  state.currentUser = NOBODY;
  show(chat, note);
  expect([roomOf(ALL).messages, notes().all]).toEqual([[], []]);
  // The rows were there throughout; logging in is enough to bring them back.
  state.currentUser = USERS.staff;
  expect([roomOf(ALL).messages, notes().all]).toEqual([[chat], [note]]);
});

test('a note is for whom it names, whatever id it carries', () => {
  const note = (toName: string, toId: string) =>
    message(BOSS!, ALL, { toName, toId, room: '' }, { scope: 'dm' });
  // The first has my name with a foreign id, the second my id with another's name. The name
  // decides.
  const [mine, other, everybody] = [note(ME!, 'x'), note(MANAGER!, USERS.staff.id), note('전체 멤버', ALL)];
  expect([mine, other, everybody].map(isDmVisibleToMe)).toEqual([true, false, true]);
  const read = message(BOSS!, ALL, { readBy: [ME!] }, { scope: 'dm' });
  show(mine, other, everybody, read);
  // Unread notes come first, the newest of them on top; `read` was written last and still stands
  // at the end.
  expect(notes().all).toEqual([everybody, mine, read]);
  expect(isDmUnreadForMe({ ...mine, is_deleted: true })).toBe(false);
});

test('a note that an earlier version has put away lies in the archive of all its people, and comes back for all', () => {
  isMyNoteOf.fill(isMyNote);
  show(message(BOSS!, ALL, {}, { scope: 'dm', is_deleted: true, deleted_at: new Date().toISOString() }));
  // For each of the two members, how many notes are shown and how many memos the archive shows
  // them.
  const places = () =>
    [USERS.staff, USERS.admin].map((user) => {
      state.currentUser = user;
      return [notes().all.length, state.memos.filter(canCurrentUserSeeArchivedMemo).length];
    });
  expect(places()).toEqual([
    [0, 1],
    [0, 1],
  ]);
  // Not awaited, so the note has to be back in `state` before the call first gives way.
  void takeOutOfArchive(state.memos[0]!.id);
  expect(places()).toEqual([
    [1, 0],
    [1, 0],
  ]);
});

test('one can write to the other members and to whoever has written, but not to a setting or to oneself', () => {
  show(
    message('옛직원', ALL),
    message(ME!, '협력사', { toId: 'partner' }),
    newMemo({ scope: 'supplier_cfg', owner_name: '관리자' }),
    newMemo({ scope: 'work', owner_name: '로그인 필요' }),
    message('퇴사자', ALL, {}, { owner_id: '00000000-0000-4000-8000-0000000000ff' }),
  );
  expect(noteRecipients().map(({ name }) => name)).not.toContain('퇴사자');
  // Members come first, then names from the memos, newest row first. The setting and the name of
  // the logged-out user are left out.
  expect(collectOfficeRecipientCandidates().map(({ name }) => name)).toEqual([
    BOSS,
    MANAGER,
    '최손님',
    '퇴사자',
    '협력사',
    '옛직원',
  ]);
  // The id is the one that the earlier message to this partner carried.
  expect(addressOf('협력사')).toEqual({ toId: 'partner', toName: '협력사' });
});

// Case and outer spaces don't matter for the tag, but the code itself is looked up as written, and
// any text beside it makes the message an ordinary one.
test.each([
  ['[STICKER:w_best]', '최고예요! 굿!'],
  [' [sticker:w_best] ', '최고예요! 굿!'],
  ['[STICKER:W_BEST]', undefined],
  ['[STICKER:w_best] 네', undefined],
])('%s is the sticker %s', (content, text) => {
  expect(parseChatStickerContent(content)?.text).toBe(text);
});

// The limit of 14 counts UTF-16 units, and a thumb takes two: three make 6, eight make 16 and are
// too long. Letters rule a text out, and without a pictograph it isn't emoji.
test.each([
  ['👍👍👍', true],
  ['👍 ok', false],
  ['👍ㅋㅋ', false],
  ['👍'.repeat(8), false],
  ['!!', false],
])('%s is shown large: %s', (content, isLarge) => {
  expect(isJumboEmojiOnly(content)).toBe(isLarge);
});

test('the boss is known by role, name or department', () => {
  const is = (fields: object) => {
    // Starts from the plain staff member each time, so the one field given decides the answer.
    state.currentUser = { ...USERS.staff, ...fields };
    return isBossMember();
  };
  expect([is({}), is({ role: 'admin' }), is({ name: '박사장' }), is({ department: '경영총괄' })]).toEqual([
    false,
    true,
    true,
    true,
  ]);
});
