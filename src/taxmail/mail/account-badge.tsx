import { mailAccountChanged } from '../../mail/account';
import { Badge, useEmitter } from '../../ui';
import { isConfigured, loadBatchSmtpConfig } from './account';

/** The saved account, or the given advice while there is none. */
export function AccountBadge({ missing }: { missing: string }) {
  useEmitter(mailAccountChanged);
  const account = loadBatchSmtpConfig();
  return isConfigured(account) ? (
    <Badge tone="success">
      ✅ 연결됨: {account.user} ({account.host})
    </Badge>
  ) : (
    <Badge tone="warn">{missing}</Badge>
  );
}
