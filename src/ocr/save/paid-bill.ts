/** Money that was sent for a bill that waits in the centre: entered anew, it would count twice. */
import { findPaidBill, getGiroBillDetails, totalOf } from '../../books/documents/giro-bill';
import { isMisread } from '../../books/party/whose-paper';
import { payBill } from '../../books/rules/settlement/payment-badge';
import { auditOfMark } from '../../books/rules/settlement/replaced-payment';
import { commitRows, findRow } from '../../core/data/rows';
import { getEventImages, serializeEventImages } from '../../core/device/images';
import { toastWhenSaved } from '../../core/outcome';
import { formatWon } from '../../core/values/money';
import { withoutSpaces } from '../../core/values/text';
import { openGiroBillManagerModal, setGbmCategoryFilter } from '../../giro/centre';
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

/** Marks it on the day of the payment, whose proof it keeps. */
export async function payCapturedBill(id: string, photo: string): Promise<void> {
  const bill = findRow('cal_events', id);
  if (!bill) return;
  const { date } = readForm();
  const images = photo ? serializeEventImages([...getEventImages(bill), photo]) : bill.image_data;
  const paid = payBill({ ...bill, image_data: images ?? '' }, date);
  const saved = commitRows({ cal_events: paid }, { audit: auditOfMark });
  const issuer = getGiroBillDetails(bill).issuerName;
  closeStudio();
  setGbmCategoryFilter('all');
  openGiroBillManagerModal(issuer);
  const sum = formatWon(totalOf(paid.map((event) => getGiroBillDetails(event))));
  await toastWhenSaved(saved, `✅ [${issuer}] ${sum} 고지서 ${paid.length}건을 납부완료로 바꿨습니다!`);
}
