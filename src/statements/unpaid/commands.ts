/** What the list of unpaid parties does. Copy and print take the whole list, whatever is searched or sorted. */
import { command } from '../../core/command';
import { showToast } from '../../core/toast';
import { today } from '../../core/values/dates';
import { isSalesSideShown, ledgerView } from '../../ledger/view-state';
import { openErpQuickSettlementVoucher } from '../../ledger/voucher/commands';
import { closeModal, copyWithFeedback, showDocument, showModal } from '../../ui';
import { managerCommand, selectPsmVendor } from '../manager';
import { getOverview } from '../model/listing';
import { nounsOf } from '../nouns';
import { UNPAID_MODAL_ID } from '../state';
import { unpaidListText } from './list';
import { unpaidSheet } from './sheet';

/**
 * A function and not a constant, because the user can switch between sales and purchases while the
 * program runs.
 */
const unpaidNoun = () => nounsOf(isSalesSideShown()).unpaidLong;

export const openPsmUnpaidVendorsModal = managerCommand('openPsmUnpaidVendorsModal', () =>
  showModal(UNPAID_MODAL_ID),
);

export const closePsmUnpaidVendorsModal = command('closePsmUnpaidVendorsModal', () =>
  closeModal(UNPAID_MODAL_ID),
);

/** Lifts the filters that would hide what the party owes. */
export const jumpToUnpaidVendorFromModal = command('jumpToUnpaidVendorFromModal', (party: string) => {
  // Of the payment filters only `paid` is lifted, since it would leave out the open rows. Any
  // other choice, such as `unpaid`, stays as the user set it, while the tax filter is reset in
  // every case.
  const { payFilter } = ledgerView.get();
  ledgerView.patch({ taxFilter: 'all', payFilter: payFilter === 'paid' ? 'all' : payFilter });
  closePsmUnpaidVendorsModal();
  selectPsmVendor(party);
});

/**
 * Goes to the party's ledger first, which also closes the list, and then opens the voucher for the
 * same party.
 */
export const openUnpaidVendorSettleModal = command('openUnpaidVendorSettleModal', (party: string) => {
  jumpToUnpaidVendorFromModal(party);
  openErpQuickSettlementVoucher(party);
});

export const showAllUnpaidRowsInPsmTable = command('showAllUnpaidRowsInPsmTable', () => {
  // Party, book and tree node are cleared along with the filters, because any of them left
  // standing would narrow the table to a part of the unpaid rows.
  ledgerView.patch({
    psmSelectedVendor: '',
    psmSelectedBook: '',
    psmTreeNode: 'all',
    payFilter: 'unpaid',
    taxFilter: 'all',
  });
  closePsmUnpaidVendorsModal();
});

export const copyPsmUnpaidVendorsList = managerCommand('copyPsmUnpaidVendorsList', async () => {
  // The overview is read when the button is pressed, so the count in the toast and the copied
  // lines come from the same figures.
  const overview = getOverview();
  const noun = unpaidNoun();
  const count = overview.unpaidParties.length;
  if (!count) return showToast(`복사할 ${noun} 내역이 없습니다.`);
  await copyWithFeedback(unpaidListText(overview, noun, today()), {
    toast: `📋 ${noun} 거래처 ${count}곳 목록이 복사되었습니다.`,
    failure: '복사에 실패했습니다.',
  });
});

export const printPsmUnpaidVendorsList = managerCommand('printPsmUnpaidVendorsList', () => {
  // With nothing unpaid, a toast is shown and no document is opened. The side is passed on, as the
  // sheet takes its wording from it.
  const overview = getOverview();
  if (!overview.unpaidParties.length) return showToast(`인쇄할 ${unpaidNoun()} 내역이 없습니다.`);
  showDocument({ ...unpaidSheet(overview, isSalesSideShown(), today()), showsMoney: true });
});
