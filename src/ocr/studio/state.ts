/** What the studio holds. It outlives the modal, so that a document is still there at the next opening. */

import type { CaptureRequest } from '../../books/capture';
import { followProof } from '../../books/documents/proof';
import { followRenames } from '../../books/party/rename';
import type { Whose } from '../../books/party/whose';
import { holds } from '../../core/user/desk';
import { today } from '../../core/values/dates';
import { followIssuer } from '../../giro/issuer-category';
import { isModalOpen, observable } from '../../ui';
import { createDraft } from '../../ui/forms/draft';
import { readingContext } from '../context';
import {
  type DocMode,
  hasCustomerSold,
  type KnownPurchaseVendor,
  type OcrParsedDocument,
  type OcrPartyProfile,
} from '../reading/document';
import { BLANK_DOCUMENT, BLANK_FORM, collectCurrentOcrFormResult } from './form';

export const OCR_MODAL = 'ocr-receipt-modal';

/** The sources that name a side. */
export const MODE_OF: Partial<Record<CaptureRequest['source'], DocMode>> = {
  purchase_ledger: 'purchase',
  psm: 'purchase',
  psm_sales: 'sales',
  giro: 'giro',
};

export interface Chip {
  kind: 'vendor' | 'bizno' | 'amount' | 'item';
  value: string;
  label: string;
  isMatch?: boolean;
}

export type ModeSetter = 'opener' | 'user' | 'document' | 'plain document';

interface PerDocument {
  /** The parties that the document may mean. */
  profiles: readonly OcrPartyProfile[];
  chips: readonly Chip[];
  /** The known supplier that the party field names. */
  supplier?: KnownPurchaseVendor;
  /** Whom the user has chosen for a name that may be several parties'. */
  named?: { whose: Whose; party: string } | undefined;
  /** A printed total that the amounts in the form don't explain. */
  otherTotal?: number;
  /** The user has closed the list of lines that no row was made of. */
  hidesLeftOut?: boolean;
  /** What the reader wasn't sure of. */
  doubts?: Pick<
    OcrParsedDocument,
    | 'date'
    | 'dueDate'
    | 'isPartyInDoubt'
    | 'isSideInDoubt'
    | 'isSumAssumed'
    | 'isReturn'
    | 'isCancelled'
    | 'isQuote'
    | 'isBankPage'
    | 'isTransfer'
    | 'isMonths'
    | 'isAccount'
    | 'isPriceList'
  >;
}

const NO_DOCUMENT: PerDocument = {
  profiles: [],
  chips: [],
  supplier: undefined,
  named: undefined,
  otherTotal: undefined,
  doubts: undefined,
  hidesLeftOut: false,
};

export const studio = observable({
  source: 'purchase_ledger' as CaptureRequest['source'],
  mode: 'purchase' as DocMode,
  /** Who set the mode. What the user chose, or the paper says plainly, isn't changed by a name that is typed. */
  modeBy: 'opener' as ModeSetter,
  /** A data URL, or the address of a stored attachment. */
  image: '',
  /** The attachment of the open event that the image came from: it isn't attached a second time. */
  attachmentId: '',
  progress: undefined as { percent: number; text: string } | undefined,
  ...NO_DOCUMENT,
});

export const ocrDraft = createDraft(BLANK_FORM);

/** The paper doesn't say who has sold, or it is somebody who has only ever bought, and the user hasn't said it either. */
export function isSideOpen(): boolean {
  const { doubts, mode, modeBy } = studio.get();
  if (modeBy === 'user' || mode === 'giro') return false;
  return (
    doubts?.isSideInDoubt === true ||
    hasCustomerSold({ ...ocrDraft.get(), docCategory: mode }, readingContext())
  );
}

holds([studio.keep, ocrDraft.keep], { storedAs: 'captured-paper' });
followRenames(ocrDraft, 'vendorName');
followIssuer(ocrDraft, 'vendorName', 'giroCategory');
followProof(ocrDraft, ['taxStatus', 'payStatus'], {
  open: 'unpaid',
  paid: ({ taxStatus }) => (taxStatus === 'card' ? 'paid_card' : 'paid_cash'),
});

/** The next paper may be of the other side. */
export function forgetModeOfDocument(): void {
  const { modeBy, source } = studio.get();
  const expected = MODE_OF[source] ?? (servesOpenEvent({ source }) ? 'sales' : 'purchase');
  if (modeBy === 'document' || modeBy === 'plain document')
    studio.patch({ mode: expected, modeBy: 'opener' });
}

/** Everything that belongs to one document, before the next one is read. The image stays. */
export function clearOcrExtractedFieldsOnly(): void {
  ocrDraft.reset({
    ...ocrDraft.get(),
    ...BLANK_DOCUMENT,
    date: today(),
    showsDueDate: true,
  });
  studio.patch(NO_DOCUMENT);
  forgetModeOfDocument();
}

export function forgetDocument(): void {
  const { showsDueDate } = ocrDraft.get();
  clearOcrExtractedFieldsOnly();
  ocrDraft.set({ showsDueDate }, 'initial');
  studio.patch({ image: '', attachmentId: '', progress: undefined });
}

/** Where a job or a quote takes the paper over, an offer is what is expected. */
export const isBookedAtOnce = ({ source }: Pick<CaptureRequest, 'source'> = studio.get()) =>
  ['purchase_ledger', 'psm', 'psm_sales'].includes(source);

export const readForm = () => collectCurrentOcrFormResult(ocrDraft.get(), studio.get().mode, today());

/** The document goes into the event that is being edited. */
export const servesOpenEvent = ({ source }: Pick<CaptureRequest, 'source'>) =>
  (source === 'event' || source === 'event_quote') && isModalOpen('event-modal');
