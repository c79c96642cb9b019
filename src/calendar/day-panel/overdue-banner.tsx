import { useState } from 'preact/hooks';
import { readable } from '../../books/readable';
import { today } from '../../core/values/dates';
import { useFrame } from '../../shell/frame/use-frame';
import { isLowWindow } from '../../shell/look/layout';
import { Button, quietEmoji, useObservable } from '../../ui';
import { toggleEventDone } from '../actions/quick-actions';
import { openEventModal } from '../event-modal/open';
import {
  carryOverAllOverdueToToday,
  carryOverEventToToday,
  getOverdueIncompleteEvents,
  lastCarryOver,
  undoCarryOver,
} from './overdue';

const SHOWN_ROWS = 6;
/** Today's jobs stand below, and must stay in sight. */
const foldedRows = () => (isLowWindow() ? 0 : 2);

export function OverdueBanner() {
  useFrame();
  const [isOpen, setOpen] = useState(false);
  const overdue = getOverdueIncompleteEvents();
  const carried = useObservable(lastCarryOver);
  const undo = carried?.day === today() && (
    <Button size="sm" onClick={() => undoCarryOver()}>
      ↩️ 이월 {carried.dates.size}건 되돌리기
    </Button>
  );
  if (!overdue.length) return undo ? <section id="overdue-banner">{undo}</section> : null;
  const folded = foldedRows();
  const shown = overdue.slice(0, isOpen ? SHOWN_ROWS : folded).map((event) => readable(event));
  const heading = `⚠️ 미완료 이월 대상 일정 ${overdue.length}건`;
  return (
    <section id="overdue-banner">
      <header>
        {overdue.length > folded ? (
          <button type="button" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
            <strong>{quietEmoji(heading)}</strong> {isOpen ? '▲' : '▼'}
          </button>
        ) : (
          <strong>{quietEmoji(heading)}</strong>
        )}
        {shown.length > 0 && (
          <Button size="sm" onClick={() => carryOverAllOverdueToToday()}>
            📅 모두 오늘로 이월
          </Button>
        )}
        {undo}
      </header>
      <ul>
        {shown.map(({ id, title, end_date }) => (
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
    </section>
  );
}
