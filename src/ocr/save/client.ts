/** Keeping a document's party up to date in the client records. */
import { readClient } from '../../books/party/client-record';
import { buildClientRecord } from '../../books/party/clients';
import { DEFAULT_CATEGORY, findClient, getPartyMasterConfig } from '../../books/party/master';
import { type PartyRole, readMemoTags, withoutMemoTags, writeMemoTags } from '../../books/party/memo-tags';
import { isNoParty, resolveParty } from '../../books/party/vendors';
import { commitRows, type SaveOutcome } from '../../core/rows';
import type { ClientRecord } from '../../core/types';
import type { OcrResult } from '../studio/form';

function gradeOf(stored: ClientRecord | undefined, isSales: boolean): string {
  if (!isSales) return 'partner';
  const { grade } = readClient(stored);
  return grade === 'partner' ? 'normal' : grade;
}

/** What the document says goes over the stored record; what it doesn't say stays. */
export function clientRecordsOf(result: OcrResult, isSales: boolean): ClientRecord[] {
  if (isNoParty(result.vendorName)) return [];
  const { name } = resolveParty(result.vendorName);
  const stored = findClient(name);
  const { memo } = readClient(stored);
  const tags = readMemoTags(memo);
  const role: PartyRole = stored ? getPartyMasterConfig(name).role : isSales ? 'sales' : 'purchase';
  const settings = isSales
    ? { ...tags, ...(result.bizType && { category: result.bizType }) }
    : {
        ...tags,
        category: result.bizType || tags.category || DEFAULT_CATEGORY,
        // On a sale, the account that the paper names is the firm's own.
        ...(result.bankAccount && { bankAccount: result.bankAccount }),
      };
  return [
    buildClientRecord({
      name,
      memo: writeMemoTags(settings, role, withoutMemoTags(memo)),
      grade: gradeOf(stored, isSales),
      bizNumber: result.bizNumber || undefined,
      manager: result.ceoName || undefined,
      phone: result.phone || undefined,
      email: result.email || undefined,
      location: result.address || undefined,
      bizType: result.bizType || undefined,
    }),
  ];
}

export const upsertOcrClientRecord = (result: OcrResult, isSales: boolean): Promise<SaveOutcome> =>
  commitRows({ cal_clients: clientRecordsOf(result, isSales) });
