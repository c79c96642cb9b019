import { useState } from 'preact/hooks';
import { Button } from '../../ui';
import { toggleEventDone } from '../actions/quick-actions';
import { openEventModal } from '../event-modal/open';
import { carryOverAllOverdueToToday, carryOverEventToToday, getOverdueIncompleteEvents } from './overdue';

const SHOWN_ROWS = 6;
/** Today's jobs stand below, and must stay in sight. */
const FOLDED_ROWS = 2;

export function OverdueBanner() {
  const [isOpen, setOpen] = useState(false);
  const overdue = getOverdueIncompleteEvents();
  if (!overdue.length) return null;
  return (
    <section id="overdue-banner">
      <header>
        <strong>⚠️ 미완료 이월 대상 일정 {overdue.length}건</strong>
        <Button size="sm" onClick={() => carryOverAllOverdueToToday()}>
          📅 모두 오늘로 이월
        </Button>
      </header>
      <ul>
        {overdue.slice(0, isOpen ? SHOWN_ROWS : FOLDED_ROWS).map(({ id, title, end_date }) => (
          <li key={id}>
            <button type="button" class="truncate" title={title} onClick={() => openEventModal(id)}>
              [{end_date?.slice(5)}] {title}
            </button>
            <Button
              variant="ghost"
              size="sm"
              title="오늘 날짜로 이동"
              onClick={() => carryOverEventToToday(id)}
            >
              ➡오늘로
            </Button>
            <Button variant="ghost" size="sm" title="완료 처리" onClick={() => toggleEventDone(id)}>
              ✅완료
            </Button>
          </li>
        ))}
      </ul>
      {overdue.length > FOLDED_ROWS && (
        <Button variant="ghost" size="sm" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          {isOpen ? '▲ 접기' : `▼ ${Math.min(SHOWN_ROWS, overdue.length) - FOLDED_ROWS}건 더 보기`}
        </Button>
      )}
    </section>
  );
}
