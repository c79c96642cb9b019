/** Reading a client record, in today's columns or in the shapes that older versions stored. */
import type { ClientRecord } from '../../core/types';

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

export interface ClientProfile extends PartyDetails {
  name: string;
  workFolder: string;
  /** "vip", "normal", "partner" (a supplier) or "caution". */
  grade: string;
  /** With the ledger's tags. */
  memo: string;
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
    bizType: profile.bizType || text(oldType),
    name: text(record.client_name) || text(record.name),
    manager: text(record.manager_name),
    phone: text(record.contact_phone || record.phone),
    location: text(record.location || record.address),
    grade: text(record.grade) || 'normal',
    memo: text(record.memo || record['notes']),
    workFolder: text(record.work_folder),
  };
}

/** A business registration number as far as it is typed: "000-00-00000". */
export function formatBizNumber(typed: string): string {
  const digits = typed.replace(/\D/g, '');
  return [digits.slice(0, 3), digits.slice(3, 5), digits.slice(5, 10)].filter(Boolean).join('-');
}
