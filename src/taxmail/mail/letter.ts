/** The text of the firm's statement mails, which all its devices send. */

import type { LedgerSide } from '../../books/rules/types';
import { derived } from '../../core/data/derived';
import { saveSettingsRow } from '../../core/data/settings-row';
import { ownsPlainKeys, readLocalJson, removeLocal } from '../../core/device/local-storage';
import { state } from '../../core/state';
import { currentSession } from '../../core/store';
import { hasProvenFinance } from '../../core/sync/transfer/owner';
import { instant, now } from '../../core/values/dates';
import { sharedId } from '../../core/values/ids';
import { parseRecord } from '../../core/values/json';

const SCOPE = 'statement_letter';
/** Earlier versions kept the text on the device, for whichever firm was open there. */
const FORMER_KEYS = { sales: 'psm_batch_email_tpl_v1', purchase: 'psm_batch_email_tpl_purchase_v1' } as const;

export interface StatementMailTemplate {
  subject: string;
  body: string;
}
type Letters = Partial<Record<`${LedgerSide}_${keyof StatementMailTemplate}`, string>>;

const storedLetters = derived(['cal_memos'], (): Letters => {
  const [latest] = state.memos
    .filter(({ scope, is_deleted }) => scope === SCOPE && !is_deleted)
    .sort((a, b) => instant(b.updated_at) - instant(a.updated_at));
  return parseRecord(latest?.content);
});

export const firmLetter = (side: LedgerSide): Partial<StatementMailTemplate> => ({
  subject: storedLetters()[`${side}_subject`],
  body: storedLetters()[`${side}_body`],
});

/** It goes to customers: from whoever hasn't proven the right to change it, a text holds for the mails at hand alone. */
export function saveBatchEmailTemplate(side: LedgerSide, { subject, body }: StatementMailTemplate): void {
  if (!hasProvenFinance()) return;
  const known = firmLetter(side);
  if (known.subject === subject && known.body === body) return;
  const letters: Letters = { ...storedLetters(), [`${side}_subject`]: subject, [`${side}_body`]: body };
  void saveSettingsRow({
    id: sharedId(`${state.workspaceId}::${SCOPE}`),
    scope: SCOPE,
    title: '__STATEMENT_LETTER__',
    content: JSON.stringify(letters),
    color: '#bfdbfe',
    at: now(),
  });
}

/** Once, for the firm that the device's text belongs to. A text that the firm has already holds. */
export function moveLetterToFirm(): void {
  const workspaceId = currentSession()?.id;
  if (workspaceId !== state.workspaceId || !ownsPlainKeys(workspaceId) || !hasProvenFinance()) return;
  for (const side of ['sales', 'purchase'] as const) {
    const key = FORMER_KEYS[side];
    const { subject = '', body = '' } = readLocalJson<Partial<StatementMailTemplate>>(key) ?? {};
    if ((subject || body) && !firmLetter(side).body) saveBatchEmailTemplate(side, { subject, body });
    removeLocal(key);
  }
}
