import { readable } from '../books/readable';
import { overwrittenIn } from '../books/rules/overwritten';
import { canViewEvent } from '../books/visibility';
import { changesCombined } from '../core/app-events';
import { hasFinancePermission } from '../core/rights';
import { showToast } from '../core/toast';
import type { CalendarEvent } from '../core/types';

/** Only one of two days or sums can hold. Whoever comes back online hears which, and can ask the colleague. */
export function tellOfOverwrittenEntries(): void {
  const told = new Set<string>();
  changesCombined.on(({ table, own, theirs, merged }) => {
    if (table !== 'cal_events' || !own._base) return;
    const event = merged as CalendarEvent;
    if (!canViewEvent(event)) return;
    const found = overwrittenIn(
      own as CalendarEvent,
      theirs as CalendarEvent,
      own._base as CalendarEvent,
      event,
    );
    for (const { label, kept, lost, isMoney } of found) {
      const text = `⚠️ '${readable(event).title}' 일정의 ${label} 두 기기에서 다르게 입력했습니다. 저장된 값: ${kept} / 다른 값: ${lost}. 맞는 쪽을 확인해 주세요.`;
      // Combined again when it is sent, if the cloud has changed meanwhile.
      if (told.has(event.id + text) || (isMoney && !hasFinancePermission())) continue;
      told.add(event.id + text);
      showToast(text, 'warn');
    }
  });
}
