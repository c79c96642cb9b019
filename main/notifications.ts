/** Desktop notifications. A click on one opens the conversation or the job that it is about. */
import { Notification } from 'electron';
import type { ArrivalTarget } from './channels';
import { emit, type Handlers } from './handlers';
import { host } from './host';
import { _showDesktopCornerToast, hideCornerToast } from './window/corner-toast';
import { createTrayIcon } from './window/icon';
import { setClickThroughMode, showMainWindow } from './window/window';

/** What the card in the corner opens. */
let cardTarget: ArrivalTarget;

const stopFlashing = () => host.mainWindow?.flashFrame(false);

function _focusMainWindowAndOpenTarget(target: ArrivalTarget): void {
  hideCornerToast();
  if (!host.mainWindow) return;
  if (host.isClickThrough) setClickThroughMode(false);
  showMainWindow();
  stopFlashing();
  emit(host.mainWindow, 'onArrivalNotificationOpen', target);
}

/** The runtime forgets the click on a notification that nobody holds, also one in the system's list. */
let held: Notification[] = [];

function showNotification(title: string, body: string, target: ArrivalTarget): void {
  if (!Notification.isSupported()) return;
  const notification = new Notification({ title, body, icon: createTrayIcon() });
  held = [notification, ...held].slice(0, 20);
  notification.on('click', () => _focusMainWindowAndOpenTarget(target));
  notification.show();
}

function alertMainWindow(): void {
  const window = host.mainWindow;
  if (!window) return;
  if (!window.listeners('focus').includes(stopFlashing)) window.on('focus', stopFlashing);
  if (!window.isFocused()) window.flashFrame(true);
  window.webContents.setAudioMuted(false);
}

/** A window that was hidden may keep the focus until the user clicks elsewhere. */
function isOutOfSight(): boolean {
  const window = host.mainWindow;
  return host.isClickThrough || !window?.isVisible() || window.isMinimized() || !window.isFocused();
}

export const notificationHandlers = {
  /** The system would go on listing them, with their words, for whoever is logged in next. */
  forgetNotifications() {
    hideCornerToast();
    for (const notification of held) notification.close();
    held = [];
  },
  notifyNative(request) {
    const { title, body = '', kind = '', sender = '', chatTarget, memoId = '', eventId = '' } = request;
    const target = { kind, sender, chatTarget: chatTarget || 'ALL', memoId, eventId };
    alertMainWindow();
    const isMessage = kind === 'chat' || kind === 'dm';
    if (request.forceCornerToast || (isMessage && isOutOfSight())) {
      cardTarget = target;
      _showDesktopCornerToast(request, () => _focusMainWindowAndOpenTarget(cardTarget));
    } else {
      showNotification(title || '알림', body, target);
    }
    return { ok: true };
  },
} satisfies Partial<Handlers>;
