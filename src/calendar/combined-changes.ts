import { readable } from '../books/readable';
import { ledgerSideOf, partyOf } from '../books/rules/classify';
import { computePartySignedBalance } from '../books/rules/ledgers';
import { mayBePaidTwice, overwrittenIn } from '../books/rules/overwritten';
import { canViewEvent } from '../books/visibility';
import { changesCombined, cloudReloaded } from '../core/app-events';
import { hasFinancePermission } from '../core/rights';
import { showToast } from '../core/toast';
import type { CalendarEvent } from '../core/types';
import { formatWon } from '../core/values/money';
import { onWorkspaceSwitch } from '../core/workspace-switch';

interface Combined {
  own: CalendarEvent;
  theirs: CalendarEvent;
  before: CalendarEvent;
  merged: CalendarEvent;
}

/** Only one of two days or sums can hold. */
function tellOfOverwritten({ own, theirs, before, merged }: Combined, told: Set<string>): void {
  for (const { label, kept, lost, isMoney } of overwrittenIn(own, theirs, before, merged)) {
    const text = `⚠️ '${readable(merged).title}' 일정의 ${label} 두 기기에서 다르게 입력했습니다. 저장된 값: ${kept} / 다른 값: ${lost}. 맞는 쪽을 확인해 주세요.`;
    // Combined again when it is sent, if the cloud has changed meanwhile.
    if (told.has(merged.id + text) || (isMoney && !hasFinancePermission())) continue;
    told.add(merged.id + text);
    showToast(text, 'warn');
  }
}

/** One payment that two people have noted looks like two, and the client seems to have paid too much. */
function tellOfDoublePayments(clients: ReadonlySet<string>): void {
  if (!hasFinancePermission()) return;
  for (const client of clients) {
    const surplus = -computePartySignedBalance(client, true);
    if (surplus <= 0) continue;
    const text = `⚠️ [${client}] 수금을 두 기기에서 각각 기록해 받은 돈이 ${formatWon(surplus)} 더 많습니다. 같은 입금을 두 번 적었다면 하나를 취소해 주세요.`;
    showToast(text, 'warn');
  }
}

/** Whoever comes back online hears what doesn't fit a colleague's work, and can ask them. */
export function tellOfCombinedChanges(): void {
  const told = new Set<string>();
  const paidByBoth = new Set<string>();
  changesCombined.on(({ table, own, theirs, merged }) => {
    const event = merged as CalendarEvent;
    if (table !== 'cal_events' || !own._base || !canViewEvent(event)) return;
    const versions = { own, theirs, before: own._base, merged } as Combined;
    tellOfOverwritten(versions, told);
    if (ledgerSideOf(event) === 'sales' && mayBePaidTwice(versions.own, versions.theirs, versions.before))
      paidByBoth.add(partyOf(event, true));
  });
  // Only then the payments are here, too.
  cloudReloaded.on(() => {
    tellOfDoublePayments(paidByBoth);
    paidByBoth.clear();
  });
  onWorkspaceSwitch(() => paidByBoth.clear());
}
