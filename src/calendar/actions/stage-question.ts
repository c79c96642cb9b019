/**
 * A stage of a contract that was billed as a whole, such as its 중도금, is money to collect. Billed by itself, the
 * client would owe it twice.
 */
import { resolveParty } from '../../books/party/vendors';
import { isPayable } from '../../books/rules/details';
import { getPartyLedger } from '../../books/rules/ledgers';
import { isStageBill, namesStage } from '../../books/rules/stages';
import { formatWon } from '../../core/values/money';
import { inBrackets } from '../../core/values/text';
import { confirmAction } from '../../ui';

interface NewBill {
  party: string;
  /** Its title or memo. */
  text: string;
  amount: number;
}

/** The contract that this bill seems to be a part of. Who bills each stage by itself has none. */
export const contractOf = ({ party, text, amount }: NewBill) =>
  amount > 0 && party.trim() && namesStage(text)
    ? getPartyLedger(resolveParty(party).name, true).find(
        (row) => isPayable(row) && row.unpaidAmount >= amount && !isStageBill(row),
      )
    : undefined;

/** Whether it is to be billed besides the contract. */
export function isBilledBesides(bill: NewBill, contract: NonNullable<ReturnType<typeof contractOf>>) {
  const [amount, whole] = [formatWon(bill.amount), formatWon(contract.totalAmount)];
  // What is left of the contract would be claimed and invoiced along with its stages.
  const otherwise = /유보금|잔금/.test(bill.text)
    ? `한참 뒤에 받을 돈이면, 그 공사의 청구액을 ${amount} 줄인 뒤 따로 청구해 주세요.`
    : '단계마다 세금계산서를 발행하면, 그 공사의 청구액을 비우고 단계마다 따로 청구해 주세요.';
  return confirmAction({
    title: '이미 청구한 공사의 일부인가요?',
    text: `${bill.party.trim()}에는 ${inBrackets(contract.title)} ${whole}이 이미 청구되어 있습니다.\n이 ${amount}이 그 일부면 청구액으로 적지 말고, 돈이 들어온 날 수금으로 적어 주세요. ${otherwise}`,
    confirmLabel: '따로 더 청구',
  });
}
