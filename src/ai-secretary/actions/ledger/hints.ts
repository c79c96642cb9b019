/** Says what the ledger's own screen must do, and what was billed already. */

import { isOnlySupplier } from '../../../books/party/directory';
import { contractOf } from '../../../books/titles/contracts';
import { formatWon } from '../../../core/values/money';
import { inBrackets } from '../../../core/values/text';
import { say } from '../../conversation';
import type { IntentOf } from '../../intent';
import { button, buttons, paragraph } from '../../parts';

const VOUCHERS = { sales: '반품', purchase: '반품', collection: '대손', payment: '환불' };
/** What the ledger's own screen must do. */
export function explainLedger({ params, reply }: IntentOf<'explain_ledger'>): string {
  const { vendorName: party, isPurchase, bills = [], voucher } = params;
  say('guide', [
    paragraph(reply),
    buttons(
      ...bills.map(({ id, name }) => button(`✏️ ${name}`, 'openVoucher', { id })),
      voucher !== undefined &&
        button(`✏️ ${VOUCHERS[voucher.direction]} ${formatWon(Math.abs(voucher.sum))} 적기`, 'openVoucher', {
          id: '',
          voucher,
        }),
      button('📒 거래처 원장', 'openScreen', {
        screen: isPurchase || isOnlySupplier(party) ? 'purchase' : 'sales',
        party,
      }),
    ),
  ]);
  return reply;
}

/** For a stage of a contract that was billed as a whole: billed by itself, the client would owe it twice. */
export function noteOnContract(party: string, text: string, amount: number): string {
  const contract = contractOf({ party, text, amount });
  return contract
    ? `📒 [${party}]에는 ${inBrackets(contract.title)} ${formatWon(contract.totalAmount)}이 이미 청구되어 있습니다. 그 일부면 취소하고, 돈이 들어온 날 입금으로 말씀해 주세요.`
    : '';
}
