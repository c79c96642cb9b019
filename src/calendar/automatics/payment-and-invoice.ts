/** What has been received, and the card slip, cash receipt or invoice that goes with it. */

import { getLedgerData, hasOwnMoneyForm, ledgerSideOf } from '../../books/rules/classify';
import { provesPayment } from '../../books/rules/settlement/payment';
import { paperSaidIssued, saysCardSlip } from '../../books/titles/payment-method';
import { parseScheduleSmartTitle, receivedFor } from '../../books/titles/smart-title';
import { hasFinancePermission } from '../../core/user/rights';
import { eventDraft } from '../event-modal/draft';
import { openedForm, sourceOfForm } from '../event-modal/open';
import { isFromTitle, recognized, TITLE, withVat, workIn } from './title-reading';

const CARD_SLIP = 'card-slip';
const RETURNED = 'returned';

/** The card slip proves a sale: with an invoice besides, its VAT would be paid twice. */
export function followCard(): void {
  const { title, paymentMethod, paymentStatus, taxInvoiceStatus } = eventDraft.get();
  const isByCard = paymentMethod
    ? paymentMethod === '카드결제'
    : isFromTitle('paidAmount') && saysCardSlip(title);
  const isPaidByCard = isByCard && paymentStatus === 'paid';
  const origin = eventDraft.originOf('taxInvoiceStatus');
  if (isPaidByCard && origin !== 'user' && ['none', 'unissued'].includes(taxInvoiceStatus))
    eventDraft.set({ taxInvoiceStatus: 'card' }, CARD_SLIP);
  else if (!isPaidByCard && origin === CARD_SLIP)
    eventDraft.set({ taxInvoiceStatus: openedForm.get().taxInvoiceStatus }, 'initial');
}

/** A payment that was called off, "카드 취소", takes its slip along: a transfer afterwards needs an invoice. */
export function followReturnedPayment(): void {
  const { paymentStatus, taxInvoiceStatus } = eventDraft.get();
  const opened = openedForm.get();
  const isByUser = (['paidAmount', 'paymentStatus'] as const).some(
    (key) => eventDraft.originOf(key) === 'user',
  );
  const isReturned = isByUser && opened.paidAmount > 0 && paymentStatus === 'unpaid';
  const origin = eventDraft.originOf('taxInvoiceStatus');
  if (isReturned && origin === 'initial' && provesPayment(taxInvoiceStatus))
    eventDraft.set({ taxInvoiceStatus: 'none' }, RETURNED);
  else if (!isReturned && origin === RETURNED)
    eventDraft.set({ taxInvoiceStatus: opened.taxInvoiceStatus }, 'initial');
}

/** "계산서 발행 완료" or "현금영수증 발행함" that is typed into the title of a sale. A copy has no invoice yet. */
export function followInvoice(): void {
  const { title, amount, paymentStatus, taxInvoiceStatus } = eventDraft.get();
  const opened = openedForm.get();
  const [before, paper] = [opened.title, title].map((said) =>
    paperSaidIssued(said, paymentStatus === 'paid'),
  );
  const isIssued = paper && paper !== before && amount > 0 && paymentStatus !== 'expense';
  const origin = eventDraft.originOf('taxInvoiceStatus');
  if (isIssued && origin !== 'user' && ['none', 'unissued'].includes(taxInvoiceStatus))
    eventDraft.set({ taxInvoiceStatus: paper }, TITLE);
  else if (!isIssued && origin === TITLE)
    eventDraft.set({ taxInvoiceStatus: opened.taxInvoiceStatus }, 'initial');
}

/** "카드결제 완료" and a cash receipt say of the whole price that it came in, unless somebody typed what did. */
export function followProofOfPayment(): void {
  const { amount, paidAmount, paymentStatus, taxInvoiceStatus } = eventDraft.get();
  const isSaid = provesPayment(taxInvoiceStatus) && eventDraft.originOf('taxInvoiceStatus') === 'user';
  const origin = eventDraft.originOf('paidAmount');
  const isPaidByIt = origin === CARD_SLIP || (!paidAmount && origin !== 'user');
  if (isSaid && isPaidByIt && paymentStatus !== 'expense') eventDraft.set({ paidAmount: amount }, CARD_SLIP);
  else if (!isSaid && origin === CARD_SLIP) eventDraft.set({ paidAmount: 0 }, 'initial');
  else return;
  // A cash receipt is also written for a transfer.
  eventDraft.autofill(CARD_SLIP, { paymentMethod: taxInvoiceStatus === 'card' ? '카드결제' : '' });
}

/**
 * Who adds "입금" to the title of a stored job, or of a copy, has been paid. What it said when it was opened is in the books
 * already, or was taken back there; and of a job that has a payment, only the words for the whole price are clear.
 */
function followReceivedOfStored(): void {
  const { title, client, amount, paidAmount, paymentStatus, startDate } = eventDraft.get();
  const [opened, stored] = [openedForm.get(), sourceOfForm()!];
  if (paymentStatus === 'expense' || ledgerSideOf(stored) === 'purchase') return;
  if (hasOwnMoneyForm(stored) || getLedgerData(stored).sourceRecord) return;
  const receivedBy = (text: string, amount: number) => {
    const parse = parseScheduleSmartTitle(workIn(text), client);
    if (!parse.hasPrice || ![parse.rawSupplySum, withVat(parse.rawSupplySum)].includes(amount))
      return { sum: 0 };
    return { sum: receivedFor(parse, amount, startDate), isMeansAlone: parse.isMeansAlone };
  };
  const [was, is] = [receivedBy(opened.title, opened.amount), receivedBy(title, amount)];
  // "15만원 현금" was the plan, and "15만원 현금 받음" is news.
  const [before, now] = [was.isMeansAlone && !is.isMeansAlone ? 0 : was.sum, is.sum];
  const isNew = !before && !opened.paidAmount;
  const isRest = now === amount && (!opened.amount || before < opened.amount);
  const isNews = title !== opened.title && now > 0 && (isNew || isRest);
  const received = isNews ? now : opened.paidAmount;
  if (received !== paidAmount && (isNews || isFromTitle('paidAmount')))
    eventDraft.set({ paidAmount: received }, TITLE);
}

/** "현수막 6만원 현금 완납" says what has come in, as long as nobody has typed another sum. */
export function followReceived(): void {
  const { amount, startDate } = eventDraft.get();
  const { title: parse } = recognized.get();
  const isChosen = (['paidAmount', 'paymentStatus'] as const).some(
    (key) => eventDraft.originOf(key) === 'user',
  );
  if (isChosen || !hasFinancePermission()) return;
  if (sourceOfForm()) followReceivedOfStored();
  else eventDraft.autofill(TITLE, { paidAmount: parse ? receivedFor(parse, amount, startDate) : 0 });
}
