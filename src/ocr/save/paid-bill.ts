/** Money that was sent for a bill that waits in the centre: entered anew, it would count twice. */
import { _getCachedGiroBills, findPaidBill } from '../../books/documents/giro-bill';
import { isMisread } from '../../books/party/whose-paper';
import { formatWon } from '../../core/values/money';
import { withoutSpaces } from '../../core/values/text';
import { openGiroBillManagerModal, setGbmCategoryFilter } from '../../giro/centre';
import { payOpenBill } from '../../giro/operations';
import { askWhichWay } from '../../ui';
import { overlap } from '../reading/document';
import { closeStudio } from '../studio/open';
import { readForm } from '../studio/state';

/** The id of the bill that was paid; empty for other money, and undefined when the user doesn't go on. */
export async function askWhichBill(): Promise<string | undefined> {
  const { vendorName, totalAmount } = readForm();
  const read = withoutSpaces(vendorName);
  const bill = findPaidBill(totalAmount, ({ issuerName }) => {
    const issuer = withoutSpaces(issuerName);
    return overlap(read, issuer) || isMisread(read, issuer);
  });
  if (!bill) return '';
  const answer = await askWhichWay({
    title: '고지서를 납부한 돈인가요?',
    text: `[${bill.issuerName}] 납기 ${bill.dueDate} ${formatWon(totalAmount)} 고지서가 미납으로 있습니다. 그 돈이면 새로 적지 않고 납부완료로 바꿉니다.`,
    choices: { other: '다른 돈으로 등록', paid: '납부완료로 바꾸기' },
  });
  return answer && (answer === 'paid' ? bill.id : '');
}

export function payCapturedBill(id: string, photo: string): void {
  const issuer = _getCachedGiroBills().find((bill) => bill.id === id)?.issuerName;
  if (!payOpenBill(id, readForm().date, photo)) return;
  closeStudio();
  setGbmCategoryFilter('all');
  openGiroBillManagerModal(issuer);
}
