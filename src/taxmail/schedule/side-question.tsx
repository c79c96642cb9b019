/*
 * Asks, for a rule whose ledger side is in doubt, which statement it is to mail, and stores the
 * answer so that the question goes away.
 */
import { now } from '../../core/values/dates';
import { Notice, SmallButton, Toolbar } from '../../ui';
import { isSideInDoubt, withSide } from './recipient';
import type { StatementScheduleRule } from './rule';
import { changeRule } from './store';

export function SideQuestion({ rule }: { rule: StatementScheduleRule }) {
  if (!isSideInDoubt(rule)) return null;
  // The change works on the stored rule, not on the one rendered here, so `rev` is raised from its
  // current value.
  const choose = (side: 'sales' | 'purchase') =>
    changeRule(rule.id, (stored) => ({ ...withSide(stored, side), updatedAt: now() }));
  return (
    <Notice tone="warn">
      [{rule.vendorName}]은(는) 매출거래처인데 매입명세서를 보내도록 저장되어 있습니다. 어느 쪽을 보낼까요?
      <Toolbar>
        <SmallButton onClick={() => choose('sales')}>매출 거래명세서로 바꾸기</SmallButton>
        <SmallButton onClick={() => choose('purchase')}>매입명세서 그대로</SmallButton>
      </Toolbar>
    </Notice>
  );
}
