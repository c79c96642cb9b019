/** Keeping a document's party up to date in the client records. */
import { readClient } from '../../books/party/client-record';
import { buildClientRecord } from '../../books/party/clients';
import { DEFAULT_CATEGORY, findClient, getPartyMasterConfig, realBizType } from '../../books/party/master';
import { type PartyRole, readMemoTags, withoutMemoTags, writeMemoTags } from '../../books/party/memo-tags';
import { isNoParty, resolveParty } from '../../books/party/vendors';
import { commitRows, type SaveOutcome } from '../../core/data/rows';
import type { ClientRecord } from '../../core/types';
import type { OcrForm, OcrResult } from '../studio/form';
import { ocrDraft } from '../studio/state';

function gradeOf(stored: ClientRecord | undefined, isSales: boolean): string {
  if (!isSales) return 'partner';
  const { grade } = readClient(stored);
  return grade === 'partner' ? 'normal' : grade;
}

/** Engines misread letters: only what the user wrote replaces what is stored. */
const newest = (field: keyof OcrForm, read: string, stored: string) =>
  (ocrDraft.originOf(field) === 'user' && read) || stored || read;

export function clientRecordsOf(result: OcrResult, isSales: boolean): ClientRecord[] {
  if (isNoParty(result.vendorName)) return [];
  const { name } = resolveParty(result.vendorName);
  const stored = findClient(name);
  const client = readClient(stored);
  const tags = readMemoTags(client.memo);
  const role: PartyRole = stored ? getPartyMasterConfig(name).role : isSales ? 'sales' : 'purchase';
  const category = newest('bizType', result.bizType, realBizType(tags.category));
  const settings = isSales
    ? { ...tags, ...(category && { category }) }
    : {
        ...tags,
        category: category || DEFAULT_CATEGORY,
        // On a sale, the account that the paper names is the firm's own.
        ...(result.bankAccount && {
          bankAccount: newest('bankAccount', result.bankAccount, tags.bankAccount ?? ''),
        }),
      };
  return [
    buildClientRecord({
      name,
      memo: writeMemoTags(settings, role, withoutMemoTags(client.memo)),
      grade: gradeOf(stored, isSales),
      bizNumber: newest('bizNo', result.bizNumber, client.bizNumber),
      manager: newest('ceoName', result.ceoName, client.manager),
      phone: newest('phone', result.phone, client.phone),
      email: newest('email', result.email, client.email),
      location: newest('address', result.address, client.location),
      bizType: newest('bizType', result.bizType, client.bizType),
    }),
  ];
}

export const upsertOcrClientRecord = (result: OcrResult, isSales: boolean): Promise<SaveOutcome> =>
  commitRows({ cal_clients: clientRecordsOf(result, isSales) });
