import { statusOfPayment } from '../../books/rules/settlement/payment';
import { formatWon, splitVat } from '../../core/values/money';

export interface LedgerFields {
  title?: string;
  /** What the customer owes, VAT inside. */
  amount: number;
  paidAmount: number;
  expenseAmount: number;
  paymentStatus: string;
}

const positive = (value: number) => Math.max(0, Number(value) || 0);

export function statusByAmounts({ paymentStatus: status, ...fields }: LedgerFields): string {
  const amount = positive(fields.amount);
  const paid = positive(fields.paidAmount);
  if (status === 'offer') return paid ? statusOfPayment(paid, amount) : amount ? status : 'none';
  if (!amount || !['none', 'unpaid', 'partial', 'paid'].includes(status)) return status;
  const implied = statusOfPayment(paid, amount);
  return implied === 'unpaid' && status !== 'none' ? status : implied;
}

/** What the firm buys is paid or owed, and nobody owes the firm anything for it. */
export const costLine = (cost: number, paid: number) =>
  `💸 지출 ${formatWon(cost)} · 지급 ${formatWon(paid)} · 🚨 줄 돈 ${formatWon(Math.max(0, cost - paid))}`;

/** `bought`: purchases of the ledger that were made for the job. `discount`: what was let off of its price. */
export function ledgerLine(fields: LedgerFields, isVatOnTop: boolean, bought = 0, discount = 0): string {
  const amount = positive(fields.amount);
  const paid = positive(fields.paidAmount);
  const expense = positive(fields.expenseAmount);
  if (!amount && !expense) return '';
  const isPaid = fields.paymentStatus === 'paid';
  const received = isPaid ? paid || amount : Math.min(amount, paid);
  const billed =
    isVatOnTop && amount
      ? `${formatWon(splitVat(amount).supply)} (VAT포함 ${formatWon(amount)})`
      : formatWon(amount);
  if (fields.paymentStatus === 'offer') return `📐 견적 ${billed} · 아직 청구하지 않습니다`;
  return [
    `📊 청구 ${billed}`,
    `입금 ${formatWon(received)}`,
    `🚨 미수잔금 ${formatWon(isPaid ? 0 : amount - received)}`,
    ...(amount && received > amount ? [`💰 초과 입금 ${formatWon(received - amount)}`] : []),
    ...(expense || bought ? [`💎 순이익 ${formatWon(amount - discount - expense - bought)}`] : []),
    ...(bought ? [`📦 연결 현장 매입 ${formatWon(bought)}`] : []),
  ].join(' · ');
}
