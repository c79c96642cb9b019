/** A note of the maker: for whom it is, and whether it has been read. */
import { digitsOf } from '../../core/values/text';
import { type Identity, plainId } from '../identity';
import { EDITION } from '../maker';

export interface NoteReply {
  text: string;
  at: string;
  sender?: string;
}

/**
 * The target fields say whom the note is for; the read and reply fields are the receipt that
 * `withReceipt` fills in.
 */
export interface NoteContent {
  title?: string;
  body?: string;
  category?: string;
  sent_at?: string;
  target_email?: string;
  target_phone_digits?: string;
  target_pelmo_id?: string;
  target_workspace_id?: string;
  read_at?: string | null;
  read_by?: string;
  reply_text?: string;
  replied_at?: string | null;
  replies?: NoteReply[];
}

/**
 * So much is optional because an announcement on the channel is tested in this shape too, and may
 * carry only part of a row.
 */
export interface AdminDirectNote {
  id: string;
  workspace_id?: string;
  action_type?: string | null;
  target_type?: string;
  target_id?: string | null;
  target_title?: string | null;
  after_data: NoteContent;
  created_at?: string;
}

export const NOTE_TYPE = 'admin_direct_note';

/** The maker files notes under these for want of a firm. */
export const MAKERS_WORKSPACE = 'pv_mesuro';
const NO_FIRM = [MAKERS_WORKSPACE, 'direct_note'];

export const isBroadcast = ({ target_id }: AdminDirectNote) => Boolean(target_id?.startsWith('broadcast:'));

/**
 * The first test that can decide ends the matter, so their order counts: when both sides have an
 * email and these differ, a matching phone no longer helps.
 */
export function isNoteForCurrentUser(note: AdminDirectNote, who: Identity): boolean {
  if (note.target_type && note.target_type !== NOTE_TYPE) return false;
  if (note.target_id === 'broadcast:all' || note.target_id === `broadcast:${EDITION}`) return true;
  const target = note.after_data;
  const email = plainId(target.target_email);
  const phone = digitsOf(target.target_phone_digits);
  const communityId = plainId(target.target_pelmo_id);
  const workspace = String(target.target_workspace_id || note.workspace_id || '').trim();
  const isSameFirm = workspace !== '' && workspace === who.workspaceId;
  // For a real firm the workspace is enough, even if the note names a person in it.
  if (isSameFirm && !NO_FIRM.includes(workspace)) return true;
  if (who.email && email) return who.email === email;
  if (who.communityId && communityId) return who.communityId === communityId;
  // The phone counts only where no email is known here. The minimum of nine digits keeps two empty
  // numbers from matching.
  if (!who.email && phone.length >= 9 && phone === who.phoneDigits) return true;
  return isSameFirm && !email && !phone && !communityId;
}

/** A note for all is read on each device, a personal one by whoever of the firm is first. */
export function isNoteRead(note: AdminDirectNote, readHere: readonly string[]): boolean {
  // The local list comes first, so a note stays read here even when its receipt never reached the
  // cloud.
  if (readHere.includes(note.id)) return true;
  if (isBroadcast(note)) return false;
  return Boolean(note.after_data.read_at) || note.action_type === 'read' || note.action_type === 'replied';
}

/**
 * A note with only `reply_text` gives a list of one, with an empty time if none was stored.
 */
export const repliesTo = ({
  after_data: { replies, reply_text, replied_at },
}: AdminDirectNote): NoteReply[] =>
  Array.isArray(replies) && replies.length
    ? replies
    : reply_text
      ? [{ text: reply_text, at: replied_at ?? '' }]
      : [];

/**
 * Returns a new note and leaves the given one alone. The first reader stays on record, while the
 * latest reply wins: read by A at 9:00 and answered by B at 10:00, it keeps A and 9:00 in the read
 * fields, takes B's text and 10:00 as the reply, and adds that to `replies`. A later reading
 * without a reply leaves it 'replied'.
 */
export function withReceipt(
  note: AdminDirectNote,
  reply: string,
  sender: string,
  at: string,
): AdminDirectNote {
  const data = note.after_data;
  const earlier = Array.isArray(data.replies) ? data.replies : [];
  const replies = reply ? [...earlier, { text: reply, at, sender }] : earlier;
  return {
    ...note,
    action_type: replies.length ? 'replied' : 'read',
    after_data: {
      ...data,
      read_at: data.read_at || at,
      read_by: data.read_by || sender,
      reply_text: reply || data.reply_text || '',
      replied_at: reply ? at : (data.replied_at ?? null),
      replies,
    },
  };
}
