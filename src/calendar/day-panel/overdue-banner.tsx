/*
 * Lists what waits for an answer: overdue work, work that only lacks its tick, finished quotes not
 * yet billed, and events whose amount is not in the books. Each list passes through Group, which
 * folds it, hides it when empty and places the buttons. DoneOffers and Unbooked wrap Group so that
 * the banner and the phone section share them. The lists are read from their getters on each
 * render and not kept here; the buttons call actions by id. OverdueBanner redraws through its own
 * hooks, while PhoneMoneyOffers has none and is drawn anew with its parent.
 */
import type { ComponentChildren } from 'preact';
import { useState } from 'preact/hooks';
import { readable } from '../../books/readable';
import type { CalendarEvent } from '../../core/types';
import { formatWon } from '../../core/values/money';
import { useFrame } from '../../shell/frame/use-frame';
import { isLowWindow } from '../../shell/look/layout';
import { quietEmoji, SmallButton, useObservable } from '../../ui';
import { getDoneOffers, settleDoneOffer } from '../actions/done-offer';
import { toggleEventDone } from '../actions/quick-actions';
import { lastStep, steps } from '../actions/taken-back';
import { openEventModal } from '../event-modal/open';
import {
  carryOverAllOverdueToToday,
  carryOverEventToToday,
  finishSettledEvents,
  getOverdueIncompleteEvents,
  getSettledOpenEvents,
  undoCarryOver,
} from './overdue';
import { getUnbookedEvents } from './unbooked';

/** Today's jobs stand below, and must stay in sight. */
const foldedRows = () => (isLowWindow() ? 0 : 2);

interface GroupProps {
  heading: string;
  /**
   * The complete list, not the visible part: Group does the slicing and needs the full length to
   * know whether there is anything to unfold.
   */
  events: readonly CalendarEvent[];
  /** How many are shown while the group is closed. */
  folded: number;
  /** What can be done with one of them, besides opening it. */
  actions?: (id: string) => ComponentChildren;
  /** What stands behind its title. */
  detail?: (event: CalendarEvent) => string;
  /** What can be done with all of them at once. */
  children?: ComponentChildren;
}

/**
 * Shared by the overdue and the settled group, so a job that only lacks its tick can also be moved
 * to today instead.
 */
const workActions = (id: string) => (
  <>
    <SmallButton variant="ghost" title="오늘 날짜로 이동" onClick={() => carryOverEventToToday(id)}>
      ➡오늘로
    </SmallButton>
    <SmallButton variant="ghost" title="완료 처리" onClick={() => toggleEventDone(id)}>
      ✅완료
    </SmallButton>
  </>
);

/**
 * Both buttons answer the same question through settleDoneOffer; only the flag differs, true to
 * bill the quoted amount and false to leave it a quote.
 */
const billingActions = (id: string) => (
  <>
    <SmallButton variant="ghost" title="견적 금액을 장부에 청구" onClick={() => settleDoneOffer(id, true)}>
      💰청구
    </SmallButton>
    <SmallButton variant="ghost" title="아직 청구하지 않음" onClick={() => settleDoneOffer(id, false)}>
      견적으로 두기
    </SmallButton>
  </>
);

/**
 * With 5 events and folded at 2, the closed group shows 2 rows and the open one 5. With exactly 2
 * events nothing is hidden, so the heading is plain text and not a button. With folded at 0 only
 * the heading stands until it is opened.
 */
function Group({ heading, events, folded, actions, detail, children }: GroupProps) {
  // Must come before the return for an empty list, so that the hook runs on each render. A group
  // that empties and fills again while mounted keeps its open state.
  const [isOpen, setOpen] = useState(false);
  if (!events.length) return null;
  // An end of undefined makes slice return the whole list.
  const shown = events.slice(0, isOpen ? undefined : folded).map((event) => readable(event));
  // The button for all events at once is held back in a low window until at least one row is
  // visible, so there the group has to be unfolded first. In a higher window it stands beside the
  // heading even when no row is shown.
  return (
    <>
      <header>
        {events.length > folded ? (
          <button aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
            <strong>{quietEmoji(heading)}</strong> {isOpen ? '▲' : '▼'}
          </button>
        ) : (
          <strong>{quietEmoji(heading)}</strong>
        )}
        {(shown.length > 0 || !isLowWindow()) && children}
      </header>
      <ul>
        {shown.map((event) => {
          // Cutting the first five characters drops the year: 2026-12-29 is shown as 12-29. A
          // missing date leaves the brackets empty.
          const { id, title, end_date } = event;
          return (
            <li key={id}>
              <button class="truncate" title={title} onClick={() => openEventModal(id)}>
                {detail && `${detail(event)} `}[{end_date?.slice(5)}] {title}
              </button>
              {actions?.(id)}
            </li>
          );
        })}
      </ul>
    </>
  );
}

/** Asked on every device until somebody has answered on one. */
const DoneOffers = ({ folded }: Pick<GroupProps, 'folded'>) => (
  <Group
    heading={`일이 끝난 견적 ${getDoneOffers().length}건, 청구할까요?`}
    events={getDoneOffers()}
    folded={folded}
    actions={billingActions}
    detail={({ amount }) => formatWon(Number(amount))}
  />
);

/** What employees have noted in titles, for the owner to book. */
const Unbooked = () => (
  <Group
    heading={`금액이 장부에 없는 일정 ${getUnbookedEvents().length}건`}
    events={getUnbookedEvents()}
    folded={0}
  />
);

/** On a phone, above the jobs of the day: the money that waits for an answer. */
export const PhoneMoneyOffers = () =>
  getDoneOffers().length || getUnbookedEvents().length ? (
    <section id="m-done-offers">
      <DoneOffers folded={1} />
      <Unbooked />
    </section>
  ) : null;

/**
 * SelectedDay reuses this element while its lists are unchanged, so the redraws for a new window
 * height or a new undo step have to come from the two hooks here.
 */
export function OverdueBanner() {
  useFrame();
  useObservable(steps);
  const [overdue, settled, step] = [getOverdueIncompleteEvents(), getSettledOpenEvents(), lastStep()];
  // A step alone keeps the section up. After all overdue work has been carried over the lists may
  // be empty, and the button that takes it back would otherwise vanish with them.
  if (![overdue, settled, getUnbookedEvents(), getDoneOffers()].some((events) => events.length) && !step)
    return null;
  // The undo button names the last step and counts its rows, so a carry-over of 3 jobs reads 3건.
  // Each press takes back one step, and the button stays as long as lastStep still returns one.
  return (
    <section id="overdue-banner">
      <Group
        heading={`⚠️ 미완료 이월 대상 일정 ${overdue.length}건`}
        events={overdue}
        folded={foldedRows()}
        actions={workActions}
      >
        <SmallButton onClick={() => carryOverAllOverdueToToday()}>📅 모두 오늘로 이월</SmallButton>
      </Group>
      <Group
        heading={`완료 표시만 남은 일정 ${settled.length}건`}
        events={settled}
        folded={0}
        actions={workActions}
      >
        <SmallButton onClick={finishSettledEvents}>✅ 모두 완료</SmallButton>
      </Group>
      <DoneOffers folded={foldedRows()} />
      <Unbooked />
      {step && (
        <SmallButton onClick={() => undoCarryOver()}>
          ↩️ {step.name} {step.rows.length}건 되돌리기
        </SmallButton>
      )}
    </section>
  );
}
