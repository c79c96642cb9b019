/** What a client record says of its party, in today's columns or in the shapes that older versions stored, and what a job does. */
import { getEventQuoteData } from '../../core/data/quote-data';
import type { CalendarEvent, ClientRecord } from '../../core/types';

interface BizProfile {
  bizNumber: string;
  email: string;
  bizType: string;
}

const text = (value: unknown) => String(value ?? '').trim();
const split = (value: string, separator: string) => value.split(separator).map(text);
const looksLikeBizNumber = (value: string) => /\d{3}-?\d{2}-?\d{5}/.test(value);
const isAddress = (value: string) => value.includes('@');

/** Old records kept number and e-mail as one value, in both fields. */
function splitSharedValue(value: string): [bizNumber: string, email: string] {
  if (value.includes('/')) {
    const parts = split(value, '/');
    return [
      parts.find((part) => looksLikeBizNumber(part) || !isAddress(part)) ?? parts[0]!,
      parts.find(isAddress) ?? '',
    ];
  }
  if (!isAddress(value)) return [value, ''];
  return [looksLikeBizNumber(value) ? value : '', value];
}

export const DEFAULT_CATEGORY = '자재/도매';
const DEFAULT_SALES_CATEGORY = '발주/매출 고객사';

/** A party whose business type is unknown reads as one of the default categories, which is nothing to print. */
export const realBizType = (text = '') =>
  text === DEFAULT_CATEGORY || text === DEFAULT_SALES_CATEGORY ? '' : text;

/** The table has no column for the business type: it is packed behind the e-mail as "e-mail || type". */
function parseClientBizProfile(rawNumber: unknown, rawEmail: unknown, rawType?: unknown): BizProfile {
  let bizNumber = text(rawNumber);
  let [email = '', packedType = ''] = split(text(rawEmail), '||');
  if (bizNumber && bizNumber === email) [bizNumber, email] = splitSharedValue(bizNumber);
  else if (bizNumber.includes('/') && !email) {
    const [first = '', second = ''] = split(bizNumber, '/');
    [bizNumber, email] = [first, isAddress(second) ? second : ''];
  }
  return { bizNumber, email, bizType: text(rawType) || packedType };
}

export const packEmail = (email: string, bizType: string) => (bizType ? `${email} || ${bizType}` : email);

/** What the firm knows of a party beside its name. Forms, papers and the client's card all name it so. */
export interface PartyDetails extends BizProfile {
  /** Whom to ask for, or who runs it. */
  manager: string;
  phone: string;
  location: string;
}

export const PARTY_DETAILS = ['manager', 'bizNumber', 'email', 'bizType', 'phone', 'location'] as const;

/** Each detail as the first of these has it that has any. The rest of a client's card is the firm's own. */
export const partyDetails = (...sources: readonly (Partial<PartyDetails> | undefined)[]): PartyDetails =>
  Object.fromEntries(
    PARTY_DETAILS.map((field) => {
      const texts = sources.map((each) => each?.[field]?.trim());
      return [field, texts.find((text) => realBizType(text)) ?? ''];
    }),
  ) as Record<keyof PartyDetails, string>;

export interface ClientProfile extends PartyDetails {
  name: string;
  workFolder: string;
  /** "vip", "normal", "partner" (a supplier) or "caution". */
  grade: string;
  /** With the ledger's tags. */
  memo: string;
}

/** An address may be stored packed with the business type. */
export const addressOf = (email?: string | null) => (email ?? '').split('||')[0]!.trim();

/** What a job itself says about its client. */
export function detailsOfEvent(event: CalendarEvent): PartyDetails {
  const quote = getEventQuoteData(event);
  return {
    manager: quote.clientManager || event.client_manager || '',
    bizNumber: quote.clientBizNo || event.client_biz_no || '',
    email: addressOf(quote.clientEmail || event.client_email),
    bizType: realBizType(quote.clientBizType || event.client_biz_type || ''),
    phone: event.contact_phone ?? '',
    location: event.location ?? '',
  };
}

export const clientNameOf = (record: ClientRecord) => text(record.client_name) || text(record.name);

export function readClient(record: Partial<ClientRecord> = {}): ClientProfile {
  const [oldNumber, oldEmail, oldType] = split(text(record.biz_no), '||');
  const profile = parseClientBizProfile(
    record.biz_number || oldNumber,
    record.email || oldEmail,
    record.biz_type,
  );
  return {
    ...profile,
    bizType: realBizType(profile.bizType || text(oldType)),
    name: text(record.client_name) || text(record.name),
    manager: text(record.manager_name),
    phone: text(record.contact_phone || record.phone),
    location: text(record.location || record.address),
    grade: text(record.grade) || 'normal',
    memo: text(record.memo || record['notes']),
    workFolder: text(record.work_folder),
  };
}
