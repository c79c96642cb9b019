import { type GiroBillDetails, openBillsOf } from '../../books/documents/giro-bill';
import { toWon } from '../../books/rules/amounts';
import { unpaidBefore } from '../reading/giro';
import type { OcrForm } from './form';

/** The open bill in the centre whose sum this one asks for again: "미납요금 139,180". */
export function carriedBillOf({ rawText, vendorName, total, dueDate }: OcrForm): GiroBillDetails | undefined {
  const issuer = vendorName.trim();
  return unpaidBefore(rawText, toWon(total))
    .flatMap(openBillsOf)
    .find((bill) => bill.issuerName === issuer && bill.dueDate < dueDate);
}
