/** What a sheet is a function of, and what each kind of sheet supplies. */
import type { ComponentType } from 'preact';
import type { PartyDetails } from '../../books/party/client-record';
import type { SupplierConfig } from '../../books/profile';
import type { CalendarEvent } from '../../core/types';
import type { ErpPrintContext } from '../context';

export interface Report {
  context: ErpPrintContext;
  theme: string;
  showsLogo: boolean;
  profile: SupplierConfig;
  company: string;
  seal: string;
  author: string;
  partyTitle: string;
  /** All empty when the report covers several parties. */
  recipient: PartyDetails;
  detailsOf: (party: string) => PartyDetails;
  /** Sales that have another price or client than their invoice, or were deleted. */
  toCorrect: readonly CalendarEvent[];
}

export interface SheetProps {
  report: Report;
  number: string;
}

export interface ReportKind {
  /** Of the document number. */
  prefix: string;
  /** In the top bar's selector. */
  label: string;
  viewerTitle: (report: Report) => string;
  documentTitle: (report: Report) => string;
  Sheet: ComponentType<SheetProps>;
}

export const titleWithPeriod =
  (name: string) =>
  ({ partyTitle, context }: Report) =>
    [name, partyTitle, context.startDate, context.endDate].join('_');

export const periodOf = ({ startDate, endDate }: ErpPrintContext) => `${startDate} ~ ${endDate}`;

/** A supplier isn't asked to pay the firm, so among purchases the statement stands in for the payment request. */
export const kindOnSide = (kind: string, isSales: boolean) =>
  kind === 'payment_request' && !isSales ? 'consolidated_statement' : kind;
