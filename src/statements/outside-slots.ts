/** What the statement manager asks of other features. A button whose slot is empty is not shown. */
import { slot } from '../core/slot';

/** Opens the capture of a document's photo, with the party filled in when there is one. */
export const openOcrForLedger =
  slot<(mode: 'psm' | 'psm_sales', party: string) => unknown>('openOcrReceiptModal');
