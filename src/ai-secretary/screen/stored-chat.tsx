/**
 * Keeps the end of the conversation on this device for a week, so that a restart doesn't interrupt it. Messages are
 * stored as the markup that they showed, and come back as such.
 */

import { renderToString } from 'preact-render-to-string';
import { userChanged } from '../../core/app-events';
import {
  localKeys,
  readLocal,
  readLocalJson,
  removeLocal,
  writeLocal,
} from '../../core/device/local-storage';
import type { StoredKey } from '../../core/device/stored';
import { state } from '../../core/state';
import { isStaffDevice } from '../../core/sync';
import { hasOfficeRights } from '../../core/user/rights';
import { activeUsers } from '../../core/user/roles';
import { formatDateYMD, today } from '../../core/values/dates';
import { isRecord } from '../../core/values/json';
import { textOf } from '../../core/values/text';
import { type Conversation, conversation, NO_CONTEXT } from '../conversation';
import { canAccessFinanceForAi } from '../money/rights';
import type { HistoryLine, Message, Mood } from '../types';
import { AI_SEC_AVATARS } from './character';
import { MessageContent } from './messages';

const KEPT_FOR_MS = 7 * 86_400_000;
const MOST_MESSAGES = 24;
const LONGEST_MARKUP = 2600;
const SAVE_AFTER_MS = 250;

interface StoredMessage {
  role: Message['role'];
  html: string;
  mood: Mood;
  wasOpen?: boolean | undefined;
}

interface StoredChat {
  savedAt: number;
  history: Conversation['history'];
  lastContext: Conversation['lastContext'];
  incomplete?: string;
  bubbles: StoredMessage[];
  /** Whose conversation it is, and whether amounts may stand in it. */
  userId?: string;
  withFinance?: boolean;
}

const PREFIX = 'ai_sec_chat_persist_v1_zodaz';
const storageKey = () => `${PREFIX}_${state.workspaceId || 'default'}` as const;

const readRecord = (key: StoredKey): Record<string, unknown> => {
  const stored = readLocalJson<unknown>(key);
  return isRecord(stored) ? stored : {};
};

const isOver = ({ savedAt }: Record<string, unknown>) => !(Date.now() - Number(savedAt) < KEPT_FOR_MS);

/** On a shared PC the conversation of whoever worked there before waits for them, and this user's comes back. */
function takeTurn(key: ReturnType<typeof storageKey>, userId = ''): void {
  const last = textOf(readRecord(key)['userId']);
  if (last === userId) return;
  const put = (from: StoredKey, to: StoredKey) => {
    const text = readLocal(from);
    if (text !== null && writeLocal(to, text)) removeLocal(from);
  };
  if (last) put(key, `${key}_of_${last}`);
  put(`${key}_of_${userId}`, key);
}

// ---- saving

/** By message: a new one doesn't have the others drawn again. */
const markups = new WeakMap<Message, string>();

/** Ends between words, so that no amount loses its last digits. */
function shorten(html: string): string {
  if (html.length <= LONGEST_MARKUP) return html;
  return html.slice(
    0,
    Math.max(html.lastIndexOf('<', LONGEST_MARKUP), html.lastIndexOf(' ', LONGEST_MARKUP)),
  );
}

function markupOf(message: Message): string {
  const [first] = message.blocks;
  if (first?.kind === 'stored') return first.html;
  const known = markups.get(message);
  if (known !== undefined) return known;
  const html = shorten(renderToString(<MessageContent message={{ ...message, isRestored: true }} />));
  markups.set(message, html);
  return html;
}

/** Buttons that have done their work are a `status`. */
const waits = ({ wasOpen, blocks }: Message) => wasOpen || blocks.some(({ kind }) => kind === 'buttons');

const recorded = ({ messages }: Conversation) => messages.filter(({ isPassing }) => !isPassing);

/** Under the key of the workspace in which it was held. */
let unsaved:
  | { key: ReturnType<typeof storageKey>; chat: Conversation; userId?: string; withFinance: boolean }
  | undefined;
let timer: ReturnType<typeof setTimeout> | undefined;

function saveNow(): void {
  clearTimeout(timer);
  if (!unsaved) return;
  const { key, chat, userId, withFinance } = unsaved;
  unsaved = undefined;
  takeTurn(key, userId);
  const bubbles = recorded(chat)
    .slice(-MOST_MESSAGES)
    .map((message): StoredMessage => {
      const { role, mood } = message;
      return { role, html: markupOf(message), mood, wasOpen: waits(message) || undefined };
    });
  const { history, lastContext, incomplete } = chat;
  const talk = { history, lastContext, incomplete, bubbles };
  const record: StoredChat = { savedAt: Date.now(), ...talk, withFinance };
  writeLocal(key, JSON.stringify({ ...record, userId }));
}

let last: readonly unknown[] = [];
/** The progress of a model at work, for one, is no news. */
function isNews({ history, lastContext }: Conversation, messages: readonly Message[]): boolean {
  const now = [history, lastContext, ...messages];
  const isSame = now.length === last.length && now.every((each, index) => each === last[index]);
  last = now;
  return !isSame;
}

function saveSoon(chat: Conversation): void {
  const messages = recorded(chat);
  if (!isNews(chat, messages)) return;
  // A conversation that was cleared for another workspace or user stays stored as it was.
  if (messages.every(({ isRestored }) => isRestored)) {
    saveNow();
    return;
  }
  unsaved = {
    key: storageKey(),
    chat,
    userId: state.currentUser?.id,
    withFinance: canAccessFinanceForAi(),
  };
  clearTimeout(timer);
  timer = setTimeout(saveNow, SAVE_AFTER_MS);
}

/** An employee's device keeps nothing of what the owner has said there. */
function forgetOwnersChat(): void {
  const { currentUser } = state;
  const last = textOf(readRecord(storageKey())['userId']);
  if (!isStaffDevice() || !currentUser || !last || last === currentUser.id) return;
  const isEmployees = activeUsers().some((user) => user.id === last && !hasOfficeRights(user));
  if (!isEmployees) removeLocal(storageKey());
}

export function keepChat(): void {
  userChanged.on(forgetOwnersChat);
  for (const key of localKeys(PREFIX)) if (isOver(readRecord(key))) removeLocal(key);
  conversation.on(saveSoon);
  globalThis.addEventListener?.('pagehide', saveNow);
}

export function forgetStoredChat(): void {
  clearTimeout(timer);
  unsaved = undefined;
  removeLocal(storageKey());
}

// ---- reading

const listOf = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : []);
const roleOf = (value: unknown) => (value === 'user' ? 'user' : 'bot');

/** The conversation to go on with: this user's, not older than a week. */
export function readStoredChat():
  | Pick<Conversation, 'messages' | 'history' | 'lastContext' | 'incomplete'>
  | undefined {
  saveNow();
  takeTurn(storageKey(), state.currentUser?.id);
  const stored = readRecord(storageKey());
  if (isOver(stored)) {
    forgetStoredChat();
    return undefined;
  }
  const { userId, withFinance } = stored;
  if (userId && userId !== state.currentUser?.id) return undefined;
  if (withFinance !== false && !canAccessFinanceForAi()) return undefined;
  const messages = listOf(stored['bubbles'])
    .slice(-MOST_MESSAGES)
    .map(
      ({ role, html, mood, wasOpen }, index): Message => ({
        id: `stored-${index}`,
        role: roleOf(role),
        mood: Object.hasOwn(AI_SEC_AVATARS, textOf(mood)) ? (mood as Mood) : 'idle',
        blocks: [{ kind: 'stored', html: textOf(html) }],
        values: {},
        isRestored: true,
        wasOpen: wasOpen === true,
      }),
    );
  if (!messages.length) return undefined;
  const context = isRecord(stored['lastContext']) ? stored['lastContext'] : {};
  // 어제 받았어 means another day tomorrow.
  const isOfToday = formatDateYMD(Number(stored['savedAt'])) === today();
  return {
    messages,
    incomplete: isOfToday ? textOf(stored['incomplete']) : '',
    history: listOf(stored['history'])
      .slice(-MOST_MESSAGES)
      .map(({ role, text }): HistoryLine => ({ role: roleOf(role), text: textOf(text) })),
    lastContext: {
      ...NO_CONTEXT,
      lastVendor: textOf(context['lastVendor']),
      lastDate: textOf(context['lastDate']),
    },
  };
}
