/** The text of the firm's statement mails, which all its devices send. */

import type { LedgerSide } from '../../books/rules/types';
import { sharedRecord } from '../../core/data/settings-row';
import { ownsPlainKeys, readLocalJson, removeLocal } from '../../core/device/local-storage';
import { state } from '../../core/state';
import { hasProvenFinance } from '../../core/sync/transfer/owner';

/** Earlier versions kept the text on the device, for whichever firm was open there. */
const FORMER_KEYS = { sales: 'psm_batch_email_tpl_v1', purchase: 'psm_batch_email_tpl_purchase_v1' } as const;

export interface StatementMailTemplate {
  subject: string;
  body: string;
}
type Letters = Partial<Record<`${LedgerSide}_${keyof StatementMailTemplate}`, string>>;

const letters = sharedRecord<Letters>({
  scope: 'statement_letter',
  title: '__STATEMENT_LETTER__',
  color: '#bfdbfe',
});

export const firmLetter = (side: LedgerSide): Partial<StatementMailTemplate> => ({
  subject: letters.read()[`${side}_subject`],
  body: letters.read()[`${side}_body`],
});

/** It goes to customers: from whoever hasn't proven the right to change it, a text holds for the mails at hand alone. */
export function saveBatchEmailTemplate(side: LedgerSide, { subject, body }: StatementMailTemplate): void {
  if (!hasProvenFinance()) return;
  const known = firmLetter(side);
  if (known.subject === subject && known.body === body) return;
  void letters.save({ ...letters.read(), [`${side}_subject`]: subject, [`${side}_body`]: body });
}

/** Once, for the firm that the device's text belongs to. A text that the firm has already holds. */
export function moveLetterToFirm(): void {
  if (!ownsPlainKeys(state.workspaceId) || !hasProvenFinance()) return;
  for (const side of ['sales', 'purchase'] as const) {
    const key = FORMER_KEYS[side];
    const { subject = '', body = '' } = readLocalJson<Partial<StatementMailTemplate>>(key) ?? {};
    if ((subject || body) && !firmLetter(side).body) saveBatchEmailTemplate(side, { subject, body });
    removeLocal(key);
  }
}
