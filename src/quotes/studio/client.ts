/** The recipient block: filled from the client directory, and saved to it. */

import { readClient } from '../../books/party/client-record';
import { buildClientRecord } from '../../books/party/clients';
import { getClientDirectoryMap } from '../../books/party/directory';
import { findClient } from '../../books/party/master';
import { resolveParty } from '../../books/party/vendors';
import { command } from '../../core/command';
import { getEventQuoteData } from '../../core/quote-data';
import { commitRows } from '../../core/rows';
import { sameValue } from '../../core/sync/merge/values';
import { showToast } from '../../core/toast';
import type { CalendarEvent, ClientRecord } from '../../core/types';
import { type Recipient, readStudio, studioDraft } from './draft';
import { mayUseStudio } from './rights';

type Details = Omit<Recipient, 'client'>;

const DETAILS = [
  'clientBizNo',
  'contactPerson',
  'clientEmail',
  'clientBizType',
  'phone',
  'location',
] as const;
const DIRECTORY = 'client-directory';

export const hasDetails = (recipient: Recipient) => DETAILS.some((key) => recipient[key]);

/** An address may be stored packed with the business type. */
const addressOf = (email?: string | null) => (email ?? '').split('||')[0]!.trim();

function knownDetails(name: string): Details {
  const known = getClientDirectoryMap().get(name);
  return {
    clientBizNo: known?.biz_number ?? '',
    contactPerson: known?.manager_name ?? '',
    clientEmail: addressOf(known?.email),
    clientBizType: known?.biz_type ?? '',
    phone: known?.phone ?? '',
    location: known?.location ?? '',
  };
}

/** What an event says about its client; the directory fills the gaps. */
export function recipientOf(event: CalendarEvent, client = event.client_name?.trim() ?? ''): Recipient {
  const quote = getEventQuoteData(event);
  const known = knownDetails(client);
  return {
    client,
    clientBizNo: quote.clientBizNo || event.client_biz_no || known.clientBizNo,
    contactPerson: quote.clientManager || event.client_manager || known.contactPerson,
    clientEmail: addressOf(quote.clientEmail || event.client_email) || known.clientEmail,
    clientBizType: quote.clientBizType || event.client_biz_type || known.clientBizType,
    phone: event.contact_phone || known.phone,
    location: event.location || known.location,
  };
}

/** The document with the client that it was loaded with. */
let loaded = studioDraft.get();
studioDraft.on(({ keys, origin }) => {
  if (origin === 'initial' && keys.includes('client')) loaded = studioDraft.get();
});

/** A job's address is where the work is done, whoever pays for it. */
const isSiteOfJob = (key: keyof Details) => key === 'location' && studioDraft.get().eventId !== '';

export const onQsmClientInput = command(
  'onQsmClientInput',
  (typed: string, forceOverwrite: boolean = false): void => {
    const { name } = resolveParty(typed ?? '');
    if (!name) return;
    const form = studioDraft.get();
    const isOther = name !== loaded.client;
    const known = knownDetails(name);
    if (!isOther) for (const key of DETAILS) known[key] = loaded[key] || known[key];
    // What was filled in for another client, such as one whose name this one begins with, must not stay.
    const isOfOther = (key: keyof Details) => {
      const origin = studioDraft.originOf(key);
      return origin === DIRECTORY || (isOther && origin === 'initial' && !isSiteOfJob(key));
    };
    const keys = DETAILS.filter(
      (key) =>
        known[key] !== form[key] && (isOfOther(key) || (known[key] && (forceOverwrite || !form[key].trim()))),
    );
    studioDraft.set(Object.fromEntries(keys.map((key) => [key, known[key]])), DIRECTORY);
    if (keys.some((key) => known[key]))
      showToast(`🏢 [${name}] 거래처의 사업자번호·담당자·이메일·주소가 자동 완성되었습니다!`, 'info');
  },
);

/** The client's record with the filled fields of the block; none when it says nothing new. */
export function clientRecordsOf(recipient: Recipient): ClientRecord[] {
  if (!recipient.client) return [];
  const stored = findClient(recipient.client);
  const isOfFirstClient =
    isSiteOfJob('location') &&
    studioDraft.originOf('location') === 'initial' &&
    recipient.client !== loaded.client;
  const record = buildClientRecord({
    name: recipient.client,
    bizNumber: recipient.clientBizNo || undefined,
    manager: recipient.contactPerson || undefined,
    email: recipient.clientEmail || undefined,
    bizType: recipient.clientBizType || undefined,
    phone: recipient.phone || undefined,
    location: isOfFirstClient ? undefined : recipient.location || undefined,
  });
  return stored && sameValue(readClient(stored), readClient(record)) ? [] : [record];
}

export const saveQsmClientToCrm = command(
  'saveQsmClientToCrm',
  async (showFeedback: boolean = false): Promise<boolean> => {
    if (!mayUseStudio(() => saveQsmClientToCrm(showFeedback))) return false;
    const doc = readStudio();
    if (!doc.client) {
      if (showFeedback) showToast('🏢 거래처/수신처 이름을 먼저 입력해 주세요.', 'warn');
      return false;
    }
    if ((await commitRows({ cal_clients: clientRecordsOf(doc) })) === 'failed') return false;
    if (showFeedback)
      showToast(
        `🏢 [${doc.client}] 거래처 사업자번호·담당자·이메일 정보가 원장에 저장되었습니다!`,
        'success',
      );
    return true;
  },
);
