/** The same paper is photographed by two people, or once more a week later. */
import { _getCachedGiroBills } from '../../books/documents/giro-bill';
import { resolveParty } from '../../books/party/vendors';
import { toWon } from '../../books/rules/amounts';
import { isPayable } from '../../books/rules/details';
import { getPartyLedger } from '../../books/rules/ledgers';
import { formatWon } from '../../core/values/money';
import { confirmAction } from '../../ui';
import { breakdownOf } from '../studio/form';
import { ocrDraft, readForm } from '../studio/state';

const ask = (party: string, day: string, total: number, paper: string) =>
  confirmAction({
    title: '이미 등록된 문서입니다',
    text: `[${party}] ${day} ${formatWon(total)} ${paper}가 장부에 있습니다. 한 장 더 등록할까요?`,
    confirmLabel: '한 장 더 등록',
  });

/** False when the user takes a paper with the party, day and sum of an earlier one for the same. */
export async function isNewStatement(isSales: boolean): Promise<boolean> {
  const result = readForm();
  const { name } = resolveParty(result.vendorName);
  const { total } = breakdownOf(result);
  const isSame = (row: ReturnType<typeof getPartyLedger>[number]) =>
    isPayable(row) && row.date === result.date && row.totalAmount === total;
  if (!name || !total || !getPartyLedger(name, isSales).some(isSame)) return true;
  return ask(name, result.date, total, isSales ? '매출전표' : '명세표');
}

export async function isNewBill(): Promise<boolean> {
  const { vendorName, date } = readForm();
  const form = ocrDraft.get();
  const [dueDate, total] = [form.dueDate || date, toWon(form.total)];
  const isBooked = _getCachedGiroBills().some(
    (bill) => bill.issuerName === vendorName && bill.dueDate === dueDate && bill.totalAmount === total,
  );
  return !isBooked || !total || ask(vendorName, dueDate, total, '고지서');
}
