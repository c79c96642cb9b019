/** A captured document in plain text, for the event's description. */
import { RECEIPT_HEADING, SALE_HEADING } from '../../books/visibility';
import { formatAmount } from '../../core/values/money';
import { breakdownOf, type OcrResult } from '../studio/form';

/**
 * Both sides need the same keys, since summaryOf picks one and reads it blindly. In paid, the
 * first word is the state and the second stands in for a missing payment method.
 */
const WORDS = {
  purchase: {
    heading: RECEIPT_HEADING,
    party: '매입거래처',
    date: '거래일',
    status: '결제상태',
    paid: ['지급완료', '결제'],
    unpaid: '🚨 미지급 (외상매입)',
    account: '계좌',
    memo: '현장/메모',
    items: '품목내역',
    total: '매입합계',
  },
  sales: {
    heading: SALE_HEADING,
    party: '매출거래처(고객사)',
    date: '출고/거래일',
    status: '수금상태',
    paid: ['수금완료', '입금'],
    unpaid: '🚨 미수금 (외상매출)',
    account: '입금/결제메모',
    memo: '적요/현장',
    items: '출고·납품 품목',
    total: '매출합계',
  },
};

export function summaryOf(result: OcrResult, isSales: boolean): string {
  const words = WORDS[isSales ? 'sales' : 'purchase'];
  const {
    vendorName,
    bizNumber,
    date,
    manager,
    phone,
    isPaid,
    paymentMethod,
    bankAccount,
    projectMemo,
    items,
  } = result;
  // The sums come from the paper's breakdown and not from adding up the lines below, so the two
  // may differ.
  const { supply, vat, total } = breakdownOf(result);
  const [paid, method] = words.paid as [string, string];
  // Drops the label together with an empty value, so no bare brackets or separators are left.
  const when = (value: string, text: string) => (value ? text : '');
  // Two pieces at 15,000 end in 30,000; a nameless row is called 품목, and numbering starts at 1.
  const lines = items.map(({ name, spec, qty, unitPrice }, at) =>
    [
      `  ${at + 1}) ${name || '품목'}${when(spec, ` [${spec}]`)} : ${qty} × ${formatAmount(unitPrice)}원`,
      `${formatAmount(qty * unitPrice)}원`,
    ].join(' = '),
  );
  // Without rows the items heading goes too. A paid paper without a method reads 결제 for a purchase
  // and 입금 for a sale.
  return [
    words.heading,
    `• ${words.party}: ${vendorName || '-'}${when(bizNumber, ` (사업자번호: ${bizNumber})`)}`,
    `• ${words.date}: ${date}${when(manager, ` · 대표/담당: ${manager}`)}${when(phone, ` (${phone})`)}`,
    [
      `• ${words.status}: ${isPaid ? `✅ ${paid} (${paymentMethod || method})` : words.unpaid}`,
      when(bankAccount, ` · ${words.account}: ${bankAccount}`),
      when(projectMemo, ` · ${words.memo}: ${projectMemo}`),
    ].join(''),
    ...(lines.length ? [`• ${words.items}:`, ...lines] : []),
    `• ${words.total}: ${formatAmount(total)}원 (공급가 ${formatAmount(supply)}원 / 부가세 ${formatAmount(vat)}원)`,
  ].join('\n');
}
