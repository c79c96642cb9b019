import './screens/reminders.css';
import { rowsChanged } from '../core/app-events';
import { hasMailAccount, mailAccountChanged } from '../mail/account';
import { MAILS } from '../mail/log';
import { rememberUsedKeys } from '../mail/used-keys';
import type { Feature } from '../shell/feature';
import { frameChanged } from '../shell/frame/use-frame';
import { startScheduler } from './scheduler';
import { MailAccountCard } from './screens/account-card';
import { EmailCenter } from './screens/email-center';
import { MailPreviewModal } from './screens/preview';
import { MailQueueBadge, StatusCard } from './screens/status-card';

export const reminders: Feature = {
  name: 'reminders',
  tabs: [{ key: 'email', label: '✉️ 메일·발송큐', Screen: EmailCenter, Counter: MailQueueBadge }],
  layers: [MailPreviewModal],
  menuPills: { email: () => (hasMailAccount() ? 'ON' : '') },
  regions: { 'below-day': StatusCard },
  settings: [{ order: 40, Card: MailAccountCard }],
  wrap() {
    mailAccountChanged.on(() => frameChanged.emit());
    rowsChanged.on(({ table }) => table === MAILS && rememberUsedKeys());
  },
  start: [rememberUsedKeys],
  // Not earlier: until then this copy knows neither what the others have sent nor whether it must claim.
  afterConnect: [startScheduler],
};
