/** What the directory knows of a party, field by field as the forms have them. */
import { findDirectoryEntry } from './directory';

/** Who the party is to the tax office. The others may be those of a job's site. */
export const BUSINESS_DETAILS = ['manager', 'bizNumber', 'email', 'bizType'] as const;
export const DETAILS = [...BUSINESS_DETAILS, 'phone', 'location', 'workFolder'] as const;
export type Detail = (typeof DETAILS)[number];

/** An address may be stored packed with the business type. */
export const addressOf = (email?: string | null) => (email ?? '').split('||')[0]!.trim();

export function knownDetails(name: string): Record<Detail, string> {
  const known = findDirectoryEntry(name);
  return {
    manager: known?.manager_name ?? '',
    bizNumber: known?.biz_number ?? '',
    email: addressOf(known?.email),
    bizType: known?.biz_type ?? '',
    phone: known?.phone ?? '',
    location: known?.location ?? '',
    workFolder: known?.work_folder ?? '',
  };
}
