/** "해동상회 5만원 깎아줌": no sum of this job, so the user is led to the bill that becomes smaller. */

import { claimOn } from '../../books/rules/ledger/ledgers';
import { lessOwedIn, salesOf } from '../../books/titles/settled-debt';
import { knownClientIn } from '../../books/titles/title-client';
import { callCommand } from '../../core/command';
import { hasFinancePermission } from '../../core/user/rights';
import { formatWon } from '../../core/values/money';
import { findAmounts } from '../../korean/money/amounts';
import { Button, Choices, useObservable } from '../../ui';
import { eventDraft } from '../event-modal/draft';
import { voucherOf } from './open-money';
import { leaveToVoucher } from './take-money';

/**
 * Applied as a negative slice, so it keeps the end of the list: of five fitting bills, the last
 * three get a button, in the order they came.
 */
const MOST_BILLS = 3;

export function LessOwed() {
  const { title, client, amount, startDate } = useObservable(eventDraft);
  // The client field goes before the title, which is asked only while that field is empty.
  const party = client || knownClientIn(title);
  // Once the form has an amount, or the user may not see finances, the title isn't examined and
  // nothing is shown.
  const less = !amount && hasFinancePermission() ? lessOwedIn(title, party) : undefined;
  if (!less) return null;
  // The first amount in the title counts, which relies on `lessOwedIn` answering only where there
  // is one.
  const sum = findAmounts(title)[0]!.value;
  const whenSaved = leaveToVoucher;
  // A lost debt gets a new voucher, hence the empty id; the other cases below open an existing row
  // by its id.
  if (less === 'lost')
    return (
      <Choices id="evt-title-less-owed" question={`[${party}]에게 못 받게 된 돈이면 미수금에서 지웁니다.`}>
        <Button
          size="sm"
          onClick={() =>
            callCommand('openErpVoucherModal', '', {
              ...voucherOf({ kind: 'received', party, sum }, startDate),
              ...{ ledgerBook: '대손', memo: title, whenSaved },
            })
          }
        >
          {formatWon(sum)} 대손
        </Button>
      </Choices>
    );
  const isReturned = less === 'returned';
  const open = claimOn(party).open.map(({ row }) => row);
  // A reduction must fit into an open bill: for 50,000 won, one of 30,000 is left out and one of
  // exactly 50,000 stays.
  const bills = isReturned ? salesOf(party, sum) : open.filter(({ totalAmount }) => totalAmount >= sum);
  return (
    <Choices
      id="evt-title-less-owed"
      question={`${isReturned ? '돌려준' : '깎아 준'} 돈이면 [${party}]에 청구한 거래를 열어 금액을 ${formatWon(sum)} 줄여 주세요.`}
    >
      {bills.slice(-MOST_BILLS).map((row) => (
        <Button
          key={row.id}
          size="sm"
          onClick={() => callCommand('openErpVoucherModal', row.id, { whenSaved })}
        >
          {row.title} {formatWon(row.totalAmount)}
        </Button>
      ))}
    </Choices>
  );
}
