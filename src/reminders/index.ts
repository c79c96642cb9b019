/*
 * Plugs the reminder mails into the shell: a tab with its counter, the preview layer, a menu pill
 * that reads ON once a mail account exists, a settings card and a status card. Alert clicks and
 * the typed account are handled from the start, the scheduler joins after the connection.
 */
import './screens/reminders.css';
import { hasMailAccount } from '../mail/account';
import type { Feature } from '../shell/feature';
import { followAlertClicks } from './alerts';
import { startScheduler } from './scheduler';
import { keepTypedAccount, MailAccountCard } from './screens/account-card';
import { EmailCenter } from './screens/email-center';
import { MailPreviewModal } from './screens/preview';
import { MailQueueBadge, StatusCard } from './screens/status-card';

export const reminders: Feature = {
  name: 'reminders',
  tabs: [{ key: 'email', label: '✉️ 메일·발송큐', Screen: EmailCenter, Counter: MailQueueBadge }],
  layers: [MailPreviewModal],
  menuPills: { email: () => (hasMailAccount() ? 'ON' : '') },
  settings: [{ order: 40, Card: MailAccountCard }],
  regions: { 'below-day': StatusCard },
  start: [followAlertClicks, keepTypedAccount],
  // Not earlier: until then this copy knows neither what the others have sent nor whether it must claim.
  afterConnect: [startScheduler],
};
