/*
 * Builds a toll bill for tests through the app's own `newGiroBill`, so that a test names just the
 * fields that matter to it.
 */
import { type GiroFields, newGiroBill } from '../src/books/documents/giro-bill';
import type { CalendarEvent } from '../src/core/types';
import { TODAY } from './fixtures';

/** An unpaid toll notice that is due today. */
export function aBill(fields: Partial<GiroFields> = {}, isPaid = false): CalendarEvent {
  const notice: GiroFields = {
    giroCategory: 'highway_toll',
    issuerName: '도로공사',
    issueDate: '2026-02-20',
    dueDate: TODAY,
    totalAmount: 14_000,
    afterDueAmount: 0,
    electronicPayNo: '',
    virtualAccount: '',
    vehicleNo: '',
    projectMemo: '',
    showOnCalendar: true,
    ...fields,
  };
  // The workspace is cleared last, whatever `newGiroBill` has put there.
  return { ...newGiroBill(notice, isPaid, ''), workspace_id: undefined };
}
