/** The schedule of a day or a week as a message for the messenger. */

import { scheduleSender } from '../../books/profile';
import { copyable } from '../../books/readable';
import { byStartTime } from '../../books/recurrence';
import { isDaysWork, memoWithoutCosts } from '../../books/visibility';
import { naverMapUrl } from '../../calendar/maps';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { addDays, today, weekdayOf } from '../../core/values/dates';
import { groupBy } from '../../core/values/groups';
import { copyTextSafe } from '../../ui';
import { say } from '../conversation';
import type { IntentOf } from '../intent';
import { bold, button, buttons, paragraph } from '../parts';
import { rangeOf, type ScheduleRange, weekRange } from '../ranges';
import { collectEventsForDateRange, type Hit } from '../schedule';
import type { ButtonActions, RichText } from '../types';

/**
 * Writes the schedule of a day or a range as plain text, puts it on the clipboard and shows it in
 * the chat. Every event passes through `crewEvents` first, so the counts that are shown and the
 * text that is copied rest on the same selection. A single day becomes a detailed list of stops, a
 * range a shorter list grouped by day, and both end in `copyAndShow`. An empty day copies nothing
 * but leads to `offerOthers`, whose buttons carry a new day or week for another copy.
 */
const NOT_COPIED = '클립보드에 복사하지 못했습니다. 아래 상자의 글을 직접 선택해 복사해 주세요.';

/** What the crew needs: prices, payments and wages are none of its business. */
const crewEvents = (dates: readonly string[]) =>
  collectEventsForDateRange(dates)
    .filter(({ event }) => isDaysWork(event))
    .map(({ date, event }) => ({ date, event: copyable(event, () => false) }));

/** Events without a time stand first. */
const byTime = (a: CalendarEvent, b: CalendarEvent) => byStartTime(a, b, '');

const dayName = (date: string) => `${date} (${weekdayOf(date)}요일)`;

function stopLines(event: CalendarEvent, index: number): string[] {
  // `index` counts from zero and is printed plus one. Lines without content are left out, and the
  // empty string at the front separates the stops.
  const { client_name: client, contact_phone: phone, location } = event;
  // Costs are taken out of the description here. Below, runs of spaces and line breaks become one
  // space before the cut at 80 characters, so a long memo stays on one line.
  const memo = memoWithoutCosts(event.description);
  // All-day wins even when a start time is stored.
  const time = event.all_day ? '종일' : event.start_time || '시간미정';
  // Without a location this stays empty, so the map line falls away together with the address.
  const map = location && naverMapUrl(location);
  return [
    '',
    `${index + 1}. [${time}] ${event.title}`,
    ...(client || phone ? [`   • 거래처/연락처: ${client || '-'}${phone ? ` (${phone})` : ''}`] : []),
    ...(location ? [`   • 주소: ${location}`] : []),
    ...(map ? [`   • 지도: ${map}`] : []),
    ...(memo ? [`   • 메모: ${memo.replace(/\s+/g, ' ').trim().slice(0, 80)}`] : []),
  ];
}

/**
 * `flatMap` hands each event's position to `stopLines` as its second argument, so the numbers
 * follow the order given. The events have to be sorted before they come in.
 */
const formatDayEventsKakaoText = (date: string, events: readonly CalendarEvent[]) =>
  [
    `🚗 [${scheduleSender()} ${dayName(date)} 일정·이동 동선 (${events.length}건)]`,
    ...events.flatMap(stopLines),
  ].join('\n');

function rangeText({ name, startDate, endDate }: NamedRange, hits: readonly Hit[]) {
  // `slice(5)` drops the year and its hyphen from a YYYY-MM-DD date and leaves month and day.
  const span = [startDate, endDate].map((day) => `${day.slice(5)} ${weekdayOf(day)}`).join(' ~ ');
  const lines = [`📅 [${scheduleSender()} ${name}일정표 (${span} · 총 ${hits.length}건)]`];
  // The days are not sorted here: they appear in the order in which `groupBy` yields them. Only
  // the events within a day are put in order.
  for (const [date, ofDay] of groupBy(hits, ({ date }) => date)) {
    lines.push('', `📌 ${date.slice(5)} (${weekdayOf(date)}요일) · ${ofDay.length}건`);
    // `map` makes a new array, so sorting it leaves the group's own order alone.
    const events = ofDay.map(({ event }) => event).sort(byTime);
    events.forEach((event, index) => {
      // Unlike the list for one day, an event without a start time is shown here as all-day and
      // not as undecided.
      const time = event.all_day || !event.start_time ? '종일' : event.start_time;
      const client = event.client_name ? ` (${event.client_name})` : '';
      lines.push(`  ${index + 1}) [${time}] ${event.title}${client}`);
      if (event.location) lines.push(`     📍 ${event.location}`);
    });
  }
  return lines.join('\n');
}

/** Copies, and shows the text beside what came of it. */
async function copyAndShow(text: string, toast: string, done: RichText): Promise<void> {
  // The text is shown whether or not copying worked: after a failure the box is where the user can
  // select it by hand, and the button tries again.
  const isCopied = await copyTextSafe(text);
  showToast(isCopied ? toast : NOT_COPIED, isCopied ? 'success' : 'warn');
  say(isCopied ? 'wink' : 'think', [
    paragraph(isCopied ? done : `⚠️ ${NOT_COPIED}`),
    { kind: 'copy', text },
    buttons(button('📋 다시 복사', 'copyText', { text, toast: '📋 복사 완료!' }, 'confirm')),
  ]);
}

/** `name` ends in a space, or is empty for days that are no week of ours. */
interface NamedRange extends Pick<ScheduleRange, 'startDate' | 'endDate' | 'dates'> {
  name: string;
}
/**
 * A function and not a constant, so the week is worked out anew on each call, also when the
 * program stays open past midnight.
 */
const thisWeek = (): NamedRange => ({ ...weekRange(today(), 0), name: '이번 주 ' });

async function copyRange(range: NamedRange): Promise<void> {
  const { name, startDate, endDate } = range;
  const hits = crewEvents(range.dates);
  const span = `${startDate.slice(5)} ~ ${endDate.slice(5)}`;
  // Leaves before the clipboard is touched, so whatever the user copied earlier is still there.
  if (!hits.length) {
    say('cal', `📅 ${name ? `${name}(${span})` : span}에 등록된 일정이 아직 없습니다!`);
    return;
  }
  // Ends in a space either way, because the sentences below put the next word directly after it.
  const what = name || `${span} `;
  await copyAndShow(
    rangeText(range, hits),
    `📋 ${what}전체 일정이 카톡 공유 양식으로 복사되었습니다! 카톡방에서 Ctrl+V 하세요.`,
    [
      '✅ ',
      bold(`${what}전체 일정(${hits.length}건)`),
      '이 클립보드에 복사되었습니다! 카톡 채팅방에서 ',
      bold('Ctrl+V'),
      '로 바로 붙여넣으세요.',
    ],
  );
}

/** The days that a sentence names: 내일 일정 카톡으로 복사해줘. */
export async function copyDays({ params }: IntentOf<'copy_schedule'>): Promise<string> {
  const { startDate, endDate } = params;
  const week = thisWeek();
  // One day gets the detailed list. A range that matches this week at both ends is treated as the
  // week and gets its name; any other is headed by its dates alone, since the empty `name` is
  // spread in last.
  if (startDate === endDate) await copyScheduleForKakaoInAi({ mode: 'day', date: startDate });
  else if (startDate === week.startDate && endDate === week.endDate) await copyRange(week);
  else await copyRange({ ...rangeOf(startDate, endDate, today()), name: '' });
  return `${startDate} ~ ${endDate} 일정 복사`;
}

/** The day is empty: the next one that isn't, or the week, may serve. */
function offerOthers(date: string): void {
  // The 14 days after today, from tomorrow on. They count from today and not from the empty
  // `date`, so a day asked for in the past still leads to coming work.
  const coming = Array.from({ length: 14 }, (_, i) => addDays(today(), i + 1));
  // `find` stops at the first day that has events for the crew; a day with only hidden events
  // counts as empty. With none in two weeks, `next` stays undefined and its button is left out.
  const next = coming.find((day) => crewEvents([day]).length);
  const nextCount = next ? crewEvents([next]).length : 0;
  // Counts the whole current week, days already past included, just as the week's button will copy
  // it.
  const weekCount = crewEvents(weekRange(today(), 0).dates).length;
  say('cal', [
    paragraph([
      '📅 ',
      bold(dayName(date)),
      '에는 등록된 일정이 0건이라 복사할 동선이 없습니다.\n대신 아래 버튼으로 ',
      bold('다가오는 일정·이번 주 일정'),
      '을 바로 카톡 양식으로 복사하실 수 있어요!',
    ]),
    buttons(
      next !== undefined &&
        button(
          `🚗 다음 일정 (${next.slice(5)} ${weekdayOf(next)} · ${nextCount}건) 복사`,
          'copySchedule',
          { mode: 'day', date: next },
          'kakao',
        ),
      weekCount > 0 &&
        button(`🗓️ 이번 주 전체 일정 (${weekCount}건) 복사`, 'copySchedule', { mode: 'week' }, 'confirm'),
    ),
  ]);
}

/** `today` means the day that is selected in the calendar. */
export async function copyScheduleForKakaoInAi({ mode, date }: ButtonActions['copySchedule']): Promise<void> {
  // The week ignores `date` and the selected day.
  if (mode === 'week') return copyRange(thisWeek());
  // A date that was named wins over the selected day, and today serves when neither is there.
  const day = date || state.selectedDate || today();
  const events = crewEvents([day])
    .map(({ event }) => event)
    .sort(byTime);
  if (!events.length) {
    offerOthers(day);
    return;
  }
  await copyAndShow(
    formatDayEventsKakaoText(day, events),
    `🚗 [${day}] 일정·동선 ${events.length}건이 카톡 양식으로 복사되었습니다!`,
    [
      '✅ ',
      bold(`${day} 일정·이동 동선 (${events.length}건)`),
      '이 복사되었습니다! 카톡에서 ',
      bold('Ctrl+V'),
      '로 바로 붙여넣으세요.',
    ],
  );
}
