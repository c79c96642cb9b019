/*
 * Plugs the reports into the shell: the print modal, the calendar's menu entry and the listeners
 * that `wrap` sets up. Printing a purchase goes to its statement instead of the quote, while other
 * events pass through to the inner function.
 */
import { isPurchaseStatementEvent } from '../books/rules/classify';
import { dayChanged, rowsChanged } from '../core/app-events';
import { debounceCall } from '../core/data/redraw';
import { findRow } from '../core/data/rows';
import { requireFinance } from '../core/user/rights';
import { printQuoteForEventId } from '../papers/event-outputs';
import { PRINT_PURPOSE } from '../papers/print';
import { supplierFormSaved } from '../profile/supplier-form';
import type { Feature } from '../shell/feature';
import { isModalOpen } from '../ui';
import { shareMonthlyCalendarKakaoPdf } from './calendar/sheet';
import { rebuildShownReport, showPurchase, tellOfChangedBooks } from './dispatch';
import { applyErpPrintPeriodPreset, PRINT_MODAL_ID } from './modal/commands';
import { PrintModal } from './modal/print-modal';
import { printForm } from './options';

export const reports: Feature = {
  name: 'reports',
  layers: [PrintModal],
  moneyModals: [PRINT_MODAL_ID],
  menu: { calendar_pdf: () => shareMonthlyCalendarKakaoPdf() },
  wrap() {
    printQuoteForEventId.wrap('purchases', async (inner, id, docType) => {
      const event = findRow('cal_events', id);
      if (!event || !isPurchaseStatementEvent(event)) return inner(id, docType);
      // The callback goes through the wrapped function again, so the event is looked up and
      // checked afresh.
      if (requireFinance(PRINT_PURPOSE, () => printQuoteForEventId(id, docType))) showPurchase(event);
    });
    supplierFormSaved.on(rebuildShownReport);
    rowsChanged.on(({ source }) => {
      // One key for all remote changes, so a burst of them isn't told row by row.
      if (source === 'remote') debounceCall('shown-report', tellOfChangedBooks);
    });
    dayChanged.on(() => {
      const { preset } = printForm.get();
      // A button such as `today` means other dates after midnight. Typed dates have cleared
      // `preset`, so they stay.
      if (preset && isModalOpen(PRINT_MODAL_ID)) applyErpPrintPeriodPreset(preset);
    });
  },
};
