/**
 * Notes and chat messages are rows of the post-its' table. To whom they go and who has read them stands as JSON
 * in their title, which no screen shows.
 */
import { isOwner } from '../../books/visibility';
import { findRow } from '../../core/data/rows';
import { state } from '../../core/state';
import type { Memo, WorkspaceUser } from '../../core/types';
import { instant, now } from '../../core/values/dates';
import { isValidUuidStr, uuid } from '../../core/values/ids';
import { parseRecord } from '../../core/values/json';
import { beginningOf } from './content';
import { getMyMemberIdentity } from './identity';

/** Stands for everybody, as a recipient's id and as a room. */
export const ALL = 'ALL';
export const ALL_MEMBERS = '전체 멤버';

/** The message that another one answers. */
export interface Quote {
  id: string;
  sender: string;
  text: string;
}

export interface ChatMeta {
  toId: string;
  toName: string;
  /** Names of members. In old rows, a member's second device has added `@` and a part of its id. */
  readBy: readonly string[];
  room: string;
  /** The device that sent it. */
  devId: string;
  replyTo?: Quote;
}

const QUOTE_LENGTH = 90;
const textOf = (value: unknown) => (value ? String(value) : '');
const namesIn = (value: unknown) =>
  Array.isArray(value) ? [...new Set(value.map(textOf).filter(Boolean))] : [];

function readQuote(value: unknown): Quote | undefined {
  const { id, sender, text } = (value ?? {}) as Record<string, unknown>;
  return text
    ? { id: textOf(id), sender: textOf(sender), text: beginningOf(textOf(text), QUOTE_LENGTH) }
    : undefined;
}

function readMeta(title: string | undefined): ChatMeta {
  const record = parseRecord(title);
  return {
    toId: textOf(record['toId']) || ALL,
    toName: textOf(record['toName']) || ALL_MEMBERS,
    readBy: namesIn(record['readBy']),
    room: textOf(record['room']) || ALL,
    devId: textOf(record['devId']),
    replyTo: readQuote(record['replyTo']),
  };
}

const metas = new WeakMap<Memo, { title: string | undefined; meta: ChatMeta }>();

/** Read once for each version of the row. Callers must not change it. */
export function parseDmMeta(memo: Memo): ChatMeta {
  let known = metas.get(memo);
  if (!known || known.title !== memo.title) {
    known = { title: memo.title, meta: readMeta(memo.title) };
    metas.set(memo, known);
  }
  return known.meta;
}

export function serializeDmMeta({ toId, toName, readBy, room, devId, replyTo }: Partial<ChatMeta>): string {
  return JSON.stringify({
    toId: toId || ALL,
    toName: toName || ALL_MEMBERS,
    readBy: namesIn(readBy),
    room: room || undefined,
    devId: devId || undefined,
    replyTo: readQuote(replyTo),
  });
}

/** Sent by this member, from whichever device. At a shared PC, what another member sent from it is not. */
export const isDmFromMe = (memo: Memo): boolean => isOwner(memo, getMyMemberIdentity());

/** Sent under this name from another device: by this member, or by one who uses the name by mistake. */
export function isSameNameOtherPcMsg(memo: Memo): boolean {
  const { devId } = parseDmMeta(memo);
  return isDmFromMe(memo) && devId !== '' && devId !== getMyMemberIdentity().devId;
}

/** Of a member who has left the id stays. Some write without an account, and have none. */
export const hasLeft = (id: string | null | undefined) => isValidUuidStr(id) && !findRow('cal_users', id);

/** Whether it went to this member alone, and not to one who had the name before and has left. */
export function isAddressedTo(memo: Memo, { name }: Pick<WorkspaceUser, 'name'>): boolean {
  const { toId, toName } = parseDmMeta(memo);
  return toName === name && !hasLeft(toId);
}

/** Who may read what went to one member alone: its sender and that member. */
export const isBetweenMeAndAnother = (memo: Memo) =>
  isAddressedTo(memo, getMyMemberIdentity()) || isDmFromMe(memo);

/** The clocks of two devices differ, and what was written while a member came in is meant for them too. */
const JUST_BEFORE_MS = 5 * 60_000;

/** What went to everybody before a member joined the firm. Nobody waits for them to read it. */
export const isBeforeMember = (
  memo: Memo,
  member: WorkspaceUser | null | undefined,
  justBefore: number = 0,
): boolean => parseDmMeta(memo).toId === ALL && sentAt(memo) < instant(member?.created_at) - justBefore;

export function isReadByMe(memo: Memo): boolean {
  const { id, name } = getMyMemberIdentity();
  const { readBy } = parseDmMeta(memo);
  const isReader = readBy.includes(name) || (id !== '' && readBy.includes(id));
  return isReader || isDmFromMe(memo) || isBeforeMember(memo, state.currentUser, JUST_BEFORE_MS);
}

/** Its title when a member gets another name; undefined when it doesn't name that member. */
export function withNewName(memo: Memo, before: string, name: string): string | undefined {
  if (memo.scope !== 'chat' && memo.scope !== 'dm') return undefined;
  const { toName, readBy, room, ...meta } = parseDmMeta(memo);
  const isTheirs = (token: string) => token === before || token.startsWith(`${before}@`);
  const tokens = readBy.filter(isTheirs).map((token) => name + token.slice(before.length));
  if (toName !== before && !tokens.length) return undefined;
  return serializeDmMeta({
    ...meta,
    toName: toName === before ? name : toName,
    // Who is listed as a reader stays it, under the old name too.
    readBy: [...readBy, ...tokens],
    room: memo.scope === 'chat' ? room : undefined,
  });
}

export const sentAt = (memo: Memo) => instant(memo.created_at);
export const byTime = (a: Memo, b: Memo) => sentAt(a) - sentAt(b);

/** The fields that make a row this member's. */
export function ownership(): Pick<Memo, 'owner_id' | 'owner_name'> {
  const { id, name } = getMyMemberIdentity();
  return { owner_id: isValidUuidStr(id) ? id : null, owner_name: name };
}

/** A row of this member's, complete but for what `fields` says. */
export function newMemo(fields: Partial<Memo> & Pick<Memo, 'scope'>): Memo {
  const at = now();
  return {
    id: uuid(),
    workspace_id: state.workspaceId,
    title: '',
    content: '',
    ...ownership(),
    color: '#e0f2fe',
    image_data: '',
    is_pinned: false,
    is_done: false,
    is_deleted: false,
    custom_height: null,
    created_at: at,
    updated_at: at,
    ...fields,
  };
}

/** A note or chat message from this device. */
export function newMessage(
  fields: Partial<Memo> & { scope: 'dm' | 'chat' },
  to: Pick<ChatMeta, 'toId' | 'toName'> & Partial<ChatMeta>,
): Memo {
  const { name, devId } = getMyMemberIdentity();
  return newMemo({ ...fields, title: serializeDmMeta({ ...to, devId, readBy: [name] }) });
}
