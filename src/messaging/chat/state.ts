/** What the chat shows. Nothing of it is stored but the theme and the panel's place. */

import { readLocal, writeLocal } from '../../core/device/local-storage';
import { emitter } from '../../core/emitter';
import { holds } from '../../core/user/desk';
import { isPageCovered } from '../../people/page-cover';
import { floatingPanel, isPhoneLayout, keepFields, observable } from '../../ui';
import { draftsByPlace } from '../members/drafts';
import { ALL, type Quote } from '../members/message';

export const CHAT_THEMES = {
  auto: '자동',
  kakao: '카톡블루',
  snow: '화이트',
  midnight: '다크',
  sage: '민트',
  rose: '라떼핑크',
} as const;
export type ChatTheme = keyof typeof CHAT_THEMES;

const THEME = 'zodaz_chat_theme_v1';
const storedTheme = readLocal(THEME) ?? '';

/** What lies over the messages, one at a time. */
export type Sheet = 'themes' | 'members' | 'voices' | 'emoji' | 'media';

export const chat = observable({
  /** The room that is shown: `ALL`, or the other member's name. */
  target: ALL as string,
  isNoticeOpen: false,
  /** The message that was found or jumped to. */
  focusedId: '',
  sheet: undefined as Sheet | undefined,
  /** Whether the user is in the chat's own window. */
  isPopoutFocused: false,
  theme: (Object.hasOwn(CHAT_THEMES, storedTheme) ? storedTheme : 'auto') as ChatTheme,
});

holds([keepFields(chat, 'target', 'isNoticeOpen', 'focusedId', 'sheet')]);

/** What is being written in one room, with its picture and the message that it answers. */
export interface ChatDraft {
  text: string;
  picture: string;
  reply?: Quote;
}

const chatDrafts = draftsByPlace<ChatDraft>('채팅 글', { text: '', picture: '', reply: undefined });
export const draftOf = chatDrafts.of;

/** The room of a member who has another name now, with what was begun there. */
export function renameRoom(former: string, name: string): void {
  chatDrafts.rename(former, name);
  if (chat.get().target === former) chat.patch({ target: name });
}

export const chatPanel = floatingPanel({
  id: 'office-chat-panel',
  boundsKey: 'zodaz_chat_panel_rect_v1',
  sizeNames: ['w', 'h'],
  size: { width: 348, height: 476 },
  least: { width: 290, height: 340 },
  most: { width: 900, height: 920 },
  enlarged: { width: 520, height: 680 },
  enlargesTo: 'corner',
  largeFrom: 460,
  showsAtFoot: 80,
});

/** The list goes to its newest message, or to the focused one. */
export const scrollRequested = emitter<'end' | 'focused'>();

export const toggleSheet = (sheet: Sheet) =>
  chat.patch({ sheet: chat.get().sheet === sheet ? undefined : sheet });

export function setOfficeChatTheme(theme: ChatTheme): void {
  writeLocal(THEME, theme);
  chat.patch({ theme, sheet: undefined });
}

/** On a phone the keyboard would cover what was just opened. */
export function focusChatInput(): void {
  if (!isPhoneLayout()) setTimeout(() => document.getElementById('office-chat-input')?.focus());
}

/** Whether the user is looking at the program. */
export const _isAppActivelyFocused = () =>
  document.visibilityState === 'visible' && document.hasFocus() && !isPageCovered();

/** Whether the user is reading the chat in its own window. */
export const isInPopout = () =>
  chatPanel.get().view === 'popped-out' && chat.get().isPopoutFocused && !isPageCovered();

/** Whether the user is reading this room now. */
export const isWatching = (target: string) =>
  chat.get().target === target && (isInPopout() || (chatPanel.isOpen() && _isAppActivelyFocused()));
