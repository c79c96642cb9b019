/** The office chat in a window of its own; it stays where the user puts it. */
import type { ChatPopoutPayload } from '../channels';
import { loadConfig, saveConfig } from '../config';
import { emit, type Handlers } from '../handlers';
import { host } from '../host';
import { bringForward } from '../window/window';
import style from './chat.css?inline';
import script from './chat-page.tsx?inline';
import { placeChatPopout } from './placement';
import { buildPage, makePopout, readDesk } from './popout';

const popout = makePopout({
  prefix: 'office_chat_popout_',
  saveAfterMs: 300,
  // Stored as they are, unlike the assistant's bounds. Whether the window can still be reached is
  // checked by `placeChatPopout` when it is next opened.
  saveBounds: (chatPopoutBounds) => saveConfig({ chatPopoutBounds }),
  onClosed: () => emit(host.mainWindow, 'onChatPopoutClosed'),
});

const sync = (payload: ChatPopoutPayload) =>
  popout.whenDrawn((window) => emit(window, 'onChatPopoutSync', payload));

const buildChatPopoutWindowHtml = (payload: ChatPopoutPayload) => buildPage({ script, style, payload });

export const chatPopoutHandlers = {
  // An open window is brought forward and gets the payload as a sync, with `forceScroll` so that
  // the list jumps to its end; no new place is worked out for it. A new window has the payload
  // built into its page instead and needs no sync to show its first contents.
  openChatPopout(payload) {
    const window = popout.window();
    if (window) {
      bringForward(window);
      sync({ ...payload, forceScroll: true });
      return { ok: true, reused: true };
    }
    popout.create(
      payload.title || '멤버 채팅',
      buildChatPopoutWindowHtml(payload),
      placeChatPopout(loadConfig().chatPopoutBounds, readDesk()),
      payload.isLight,
    );
    return { ok: true };
  },
  closeChatPopout: popout.close,
  toggleChatPopoutPin: popout.togglePin,
  syncChatPopout: sync,
  // Message, room and action come from the pop-out's page and are handed to the calendar's page in
  // the main window, each under its own event.
  sendChatPopoutMsg: (message) => emit(host.mainWindow, 'onChatPopoutSend', message),
  selectChatPopoutRoom: (room) => emit(host.mainWindow, 'onChatPopoutRoom', room),
  sendChatPopoutAction: (action) => emit(host.mainWindow, 'onChatPopoutAction', action),
} satisfies Partial<Handlers>;
