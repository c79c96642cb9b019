/** Asks what a new document can't tell by itself, and would be booked wrongly by a guess. */
import { SETTLEMENT_KINDS } from '../../books/documents/directions';
import type { VoucherForm } from '../../books/documents/form-rules';
import { computePartyCurrentUnpaid } from '../../books/rules/ledgers';
import { statusOfPayment } from '../../books/rules/payment';
import { askAboutDeposit, mayHoldDeposit } from '../../calendar/actions/deposit-question';
import { contractOf, isBilledBesides } from '../../calendar/actions/stage-question';
import { formatWon } from '../../core/values/money';
import { askWhichWay } from '../../ui';

async function withSaleAnswers(form: VoucherForm): Promise<VoucherForm | undefined> {
  const { party, memo, total, paid } = form;
  const bill = { party, text: memo, amount: total };
  const contract = contractOf(bill);
  if (contract && !(await isBilledBesides(bill, contract))) return undefined;
  const money = { party, before: 0, typed: paid };
  if (!mayHoldDeposit(money)) return form;
  const answered = await askAboutDeposit(money);
  if (!answered?.usesCredit) return answered ? form : undefined;
  return { ...form, paid: answered.received, payStatus: statusOfPayment(answered.received, total) };
}

/** The cost of work or goods for which there is no statement, such as a day's wages. */
const asPaidCost = (form: VoucherForm): VoucherForm => ({
  ...form,
  ...{ direction: 'purchase', payStatus: 'paid', vatMode: 'none' },
  ...{ supply: form.paid, vat: 0, total: form.paid, items: [] },
  memo: form.memo === SETTLEMENT_KINDS.payment.memo ? '인건비·경비' : form.memo,
});

/** Money that went to somebody to whom nothing was owed: as a mere payment, no profit would know of it. */
async function withPaymentAnswer(form: VoucherForm): Promise<VoucherForm | undefined> {
  if (computePartyCurrentUnpaid(form.party, false)) return form;
  const answer = await askWhichWay({
    title: '무엇에 준 돈인가요?',
    text: `장부에 ${form.party} 앞으로 줄 돈이 없습니다. 지금 준 ${formatWon(form.paid)}은 어느 쪽인가요?\n인건비나 경비로 적어야 순수익에서 빠집니다.`,
    choices: [
      { value: 'advance', label: '미리 준 돈' },
      { value: 'cost', label: '인건비·경비' },
    ],
  });
  if (!answer) return undefined;
  return answer === 'cost' ? asPaidCost(form) : form;
}

/** The form to book; nothing when the user goes back to it. A stored document has been answered for. */
export async function withAnswers(form: VoucherForm): Promise<VoucherForm | undefined> {
  if (form.id) return form;
  if (form.direction === 'sales') return withSaleAnswers(form);
  return form.direction === 'payment' ? withPaymentAnswer(form) : form;
}
