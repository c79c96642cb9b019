/** Opening, saving and deleting in the voucher form. */

import { usualVatMode } from '../../books/documents/carry-over';
import {
  isSalesDirection,
  isSettlement,
  settlementDirection,
  type VoucherDirection,
} from '../../books/documents/directions';
import { buildDocument, completeForm, findProblem } from '../../books/documents/document';
import {
  BLANK_FORM,
  type PayMethod,
  type VoucherForm,
  withPaidAmount,
  withPayMethod,
  withTypedAmount,
} from '../../books/documents/form-rules';
import {
  formForDocument,
  formForNewDocument,
  withColleaguesChanges,
} from '../../books/documents/form-values';
import { remindersOfDeleting } from '../../books/kept-money';
import { isSalesStatementEvent } from '../../books/rules/classify';
import { remindOfIssuedPapers } from '../../books/rules/issued-papers';
import { getStatementDetails } from '../../books/rules/ledger/details';
import { findLedgerRow, unspentCredit } from '../../books/rules/ledger/ledgers';
import { deleteWithSettlement } from '../../books/rules/settlement/booking';
import { restoreEvent } from '../../calendar/actions/delete-event';
import { isThereOrRestored } from '../../calendar/actions/deleted-question';
import { askIfBookedTwice } from '../../calendar/actions/double-costs';
import { askAboutDeliveries, deliveriesOf, markInvoiced } from '../../calendar/actions/invoice-question';
import { monthQuestion, otherMonthQuestion } from '../../calendar/actions/month-question';
import { partyMeant, payerOf } from '../../calendar/actions/party-question';
import { tellOfOverwritten } from '../../calendar/combined-changes';
import { mayLeaveForm, openEventModal } from '../../calendar/event-modal/open';
import { rowsChanged } from '../../core/app-events';
import { command } from '../../core/command';
import { commitRows } from '../../core/data/rows';
import { toastWhenSaved } from '../../core/outcome';
import { sameValue } from '../../core/sync/merge/values';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { holds } from '../../core/user/desk';
import { requireFinance } from '../../core/user/rights';
import { formatWon } from '../../core/values/money';
import { printQuoteForEventId } from '../../papers/event-outputs';
import {
  closeModal,
  confirmAction,
  holdsUnreadNumber,
  inBackground,
  isModalOpen,
  observable,
  showModal,
  singleFlight,
  withPresentAnswers,
} from '../../ui';
import { focusAfterRedraw } from '../../ui/dom/focus-after-redraw';
import { bookingDay, isSalesSideShown, ledgerView, showParty } from '../view-state';
import { focusPaidAmount, settleParty, VOUCHER_MODAL, voucherDraft } from './draft';
import {
  invoiceIn,
  isOtherThanColleagues,
  withAnswers,
  withPaymentOfBoth,
  withSideAnswer,
} from './questions';
import { findLiveEvent, saveVoucher } from './save';

/** For a new document. What is left out comes from the statement manager; an empty party stays empty. */
export interface VoucherPresets {
  direction?: VoucherDirection;
  party?: string;
  ledgerBook?: string;
  date?: string;
  memo?: string;
  sum?: number;
  payMethod?: PayMethod | undefined;
  /** The sentence that told of it. It stays with the document, and is on no paper. */
  said?: string;
  /** The bill that the money was given for. */
  paysFor?: string;
  /** The money went back to whom it had come from. */
  isRefund?: boolean;
  /** For whoever has a question open until the document is in the books. */
  whenSaved?: () => void;
}

function storedValues(id: string): VoucherForm | undefined {
  const event = findLiveEvent(id);
  const isSales = isSalesStatementEvent(event);
  return event && formForDocument(findLedgerRow(id) ?? getStatementDetails(event, isSales), isSales);
}

function newValues(presets: VoucherPresets): VoucherForm {
  const { direction, party, date, ledgerBook: book, memo, sum, payMethod } = presets;
  const view = ledgerView.get();
  const blank = formForNewDocument(
    direction ?? view.psmActiveLedgerMode,
    party ?? view.psmSelectedVendor,
    date ?? bookingDay(),
    book || view.psmSelectedBook,
  );
  const paidBy = payMethod ? withPayMethod(blank, payMethod) : blank;
  const form = { ...paidBy, memo: memo ?? blank.memo };
  // A statement's book has to fit its side, and the form has seen to that.
  if (isSettlement(form.direction)) {
    const payment = { ...form, ledgerBook: book || form.ledgerBook };
    return sum === undefined ? payment : withPaidAmount(payment, sum);
  }
  if (memo) form.vatMode = usualVatMode(form.party, form.direction === 'sales', [memo]);
  return sum === undefined ? form : withTypedAmount(form, 'total', sum);
}

const openedForm = observable(BLANK_FORM);
/** The document as it was when the form was opened. */
const openedEvent = observable<CalendarEvent | undefined>(undefined);
holds([openedForm.keep, openedEvent.keep], { storedAs: 'voucher-as-opened' });
/** What the form was opened with, of which some is in none of its fields. */
const openedWith = observable<VoucherPresets>({});
holds([openedWith.keep]);

/** The rows that colleagues have changed since the form was opened. */
const changedMeanwhile = new Set<string>();

rowsChanged.on(({ table, source, ids = [] }) => {
  if (table !== 'cal_events' || source !== 'remote' || !isModalOpen(VOUCHER_MODAL)) return;
  for (const id of ids) changedMeanwhile.add(id);
  // A form that is only being read shows what a colleague has changed in its document.
  const [opened, { id }] = [openedForm.get(), voucherDraft.get()];
  const stored = id && voucherDraft.get() === opened ? storedValues(id) : undefined;
  if (!stored || sameValue(stored, opened)) return;
  openedForm.set(stored);
  openedEvent.set(findLiveEvent(id));
  voucherDraft.reset(stored);
});

/** Edits the document of this id; without one, starts a new document. */
export const openErpVoucherModal = command(
  'openErpVoucherModal',
  (id: string = '', presets?: VoucherPresets | null): void => {
    if (!requireFinance('거래전표 입력 · 수정', () => openErpVoucherModal(id, presets))) return;
    const opened = storedValues(id) ?? newValues(presets ?? {});
    openedForm.set(opened);
    openedEvent.set(findLiveEvent(id));
    openedWith.set(presets ?? {});
    voucherDraft.reset(opened);
    changedMeanwhile.clear();
    showModal(VOUCHER_MODAL);
    if (!opened.id && opened.party && isSettlement(opened.direction)) focusPaidAmount();
  },
);

const openSettlement =
  (inAdvance: boolean) =>
  (party: string = '') =>
    openErpVoucherModal('', {
      direction: settlementDirection(isSalesSideShown(), inAdvance),
      party: party || undefined,
    });

export const openErpQuickSettlementVoucher = command('openErpQuickSettlementVoucher', openSettlement(false));
export const openErpQuickPrepaidVoucher = command('openErpQuickPrepaidVoucher', openSettlement(true));

export const openLinkedEventFromErpVoucher = command('openLinkedEventFromErpVoucher', async () => {
  const { id } = voucherDraft.get();
  if (!id || !(await mayLeaveForm())) return;
  closeModal(VOUCHER_MODAL);
  openEventModal(id);
});

/** Of a deposit that went back in part the firm may keep the rest, which is income only when the owner says so. */
function offerToKeepRest({ direction, party, paid: sum }: VoucherForm): void {
  if (direction !== 'collection' && direction !== 'prepaid_in') return;
  if (!sum || unspentCredit(party) < sum) return;
  const memo = '계약 해지 위약금';
  showToast(
    `[${party}]의 선입금 ${formatWon(sum)}이 남아 있습니다. 돌려주지 않을 돈이면 매출로 적어 주세요.`,
    'info',
    {
      label: '매출로 적기',
      run: () => openErpVoucherModal('', { direction: 'sales', party, sum, memo }),
    },
  );
}

const FIELD_IDS = { party: 'erp-v-party', paid: 'erp-v-paid-amount', total: 'erp-v-total-sum' };

/**
 * The form as it is to be booked, or the deliveries that stand in the books already and that it is the invoice of. Nothing
 * when the user goes back to it.
 */
async function askBeforeSaving() {
  if (!isModalOpen(VOUCHER_MODAL) || holdsUnreadNumber(`#${VOUCHER_MODAL}`)) return undefined;
  const { id: edited } = voucherDraft.get();
  if (!(await isThereOrRestored(edited, '전표'))) return undefined;
  void restoreEvent(edited);
  settleParty();
  const [typed, opened] = [voucherDraft.get(), openedForm.get()];
  const stored = storedValues(typed.id);
  const merged = completeForm(stored ? withColleaguesChanges(typed, opened, stored) : typed);
  const completed = stored
    ? await withPaymentOfBoth(merged, opened, () => storedValues(typed.id) ?? stored)
    : merged;
  if (!completed) return undefined;
  const problem = findProblem(completed);
  if (problem) {
    showToast(problem.message, 'warn');
    return void focusAfterRedraw(`#${FIELD_IDS[problem.field]}`);
  }
  const meant = await partyMeant(completed.party);
  if (!meant) return undefined;
  const named = { ...completed, party: meant };
  const isMoved =
    !typed.id && typed.direction !== opened.direction && voucherDraft.originOf('direction') !== 'user';
  const answered = isMoved ? await withSideAnswer(named) : named;
  if (!answered) return undefined;
  const isNewCollection = !typed.id && answered.direction === 'collection';
  const payer = isNewCollection ? await payerOf(answered.party, answered.paid) : answered.party;
  const sided = payer && { ...answered, party: payer };
  if (!sided || !(await isOtherThanColleagues(sided, changedMeanwhile))) return undefined;
  const invoice = invoiceIn(sided);
  const deliveries = invoice ? deliveriesOf(invoice) : [];
  const invoiced = invoice && deliveries.length ? await askAboutDeliveries(invoice, deliveries) : [];
  if (!invoiced) return undefined;
  if (invoiced.length) return { sided, invoiced };
  const { isRefund } = openedWith.get();
  const [form, ...others] = (await withAnswers(sided, deliveries.length > 0, isRefund)) ?? [];
  if (!form) return undefined;
  const changes = [form, ...others].map((each) => {
    const before = findLiveEvent(each.id);
    return { before, after: buildDocument(each, before) };
  });
  const { before, after } = changes[0]!;
  // A refund changes the payments that it is taken from, which the user hasn't opened.
  const isTakenBack = form.id !== sided.id;
  const askAboutMonth = isTakenBack ? monthQuestion(changes) : otherMonthQuestion(before, after);
  if (askAboutMonth && !(await askAboutMonth())) return undefined;
  return { sided, form, others, before, isTakenBack };
}

async function save(keepOpen: boolean = false): Promise<void> {
  const answered = await withPresentAnswers(askBeforeSaving);
  if (!answered) return;
  const { sided, invoiced, form, others, before, isTakenBack } = answered;
  const { direction, party, ledgerBook } = sided;
  // The document is in the books by then, so the form must not offer it a second time.
  const next = isSettlement(direction) ? { direction, party } : { direction, party, ledgerBook };
  const leave = () => (keepOpen ? openErpVoucherModal('', next) : closeModal(VOUCHER_MODAL));
  if (invoiced) {
    leave();
    const isSales = isSalesDirection(direction);
    showParty(party, isSales ? 'sales' : 'purchase', invoiced[0]);
    return markInvoiced(invoiced, isSales);
  }
  const openedAs = openedEvent.get();
  const { said, paysFor, whenSaved } = openedWith.get();
  const { id, message, outcome } = saveVoucher(form, direction, form.id ? { others } : { said, paysFor });
  whenSaved?.();
  leave();
  inBackground(async () => {
    if (form.printAfterSave && !isSettlement(direction)) await printQuoteForEventId(id, 'statement');
    await toastWhenSaved(outcome, message);
    const event = findLiveEvent(id);
    remindOfIssuedPapers(before, event);
    if (event && before && openedAs?.id === id)
      tellOfOverwritten({ own: event, theirs: before, before: openedAs, merged: event });
    if (isTakenBack) offerToKeepRest(form);
    if (event) await askIfBookedTwice(event);
  });
}

/** `keepOpen` starts the next document with the same direction, party and book. */
export const saveErpVoucher = command('saveErpVoucher', singleFlight(save));

export const deleteErpVoucherFromModal = command(
  'deleteErpVoucherFromModal',
  singleFlight(async () => {
    const { id } = voucherDraft.get();
    const title = findLiveEvent(id)?.title;
    if (title === undefined) return;
    const text = `정말 [${title || '이 전표'}] 내역을 삭제하시겠습니까?`;
    if (!(await confirmAction({ text, danger: true }))) return;
    const remind = remindersOfDeleting([id]);
    const saving = commitRows({ cal_events: deleteWithSettlement([id]) }, { audit: `[전표삭제] ${title}` });
    closeModal(VOUCHER_MODAL);
    await toastWhenSaved(saving, '🗑️ 거래 전표가 삭제되었습니다.', 'info');
    await remind(saving);
  }),
);
