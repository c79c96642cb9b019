/** The production stages that can be laid down together with a job. */

import { withoutMoney } from '../../books/rules/settlement/booking';
import type { WorkItem } from '../../books/work-items';
import { FOLLOW_UPS, type FollowUp } from '../../books/work-kinds';
import { getEventQuoteData } from '../../core/data/quote-data';
import { observable } from '../../core/observable';
import type { CalendarEvent } from '../../core/types';
import { holds } from '../../core/user/desk';
import { addDays, now } from '../../core/values/dates';
import { uuid } from '../../core/values/ids';
import { withTitleTag } from '../title-tag';

/** Not part of the draft: the choice stays as the user left it from one event to the next. */
export const pipelineChoices = observable(
  Object.fromEntries(
    FOLLOW_UPS.map(({ key, daysAfterJob }) => [key, { isOn: true, days: daysAfterJob }]),
  ) as Record<FollowUp, { isOn: boolean; days: number }>,
);
holds([pipelineChoices.keep]);

/** A later stage of the same job. It carries no money, or the job would be sold once for every stage. */
function stageOf(job: CalendarEvent, { name: category, color }: WorkItem, days: number): CalendarEvent {
  const date = addDays(job.start_date, days);
  return structuredClone({
    ...withoutMoney(job),
    id: uuid(),
    title: withTitleTag(category, job.title),
    category,
    color,
    start_date: date,
    end_date: date,
    is_done: false,
    created_at: now(),
  });
}

const withTracking = (event: CalendarEvent, permitAsTrack?: string): CalendarEvent => ({
  ...event,
  quote_data: { ...getEventQuoteData(event), permitAsTrack },
});

/** The job, followed by its stages. Permit and warranty run from the day on which the sign is installed. */
export function withChosenStages(job: CalendarEvent): [CalendarEvent, ...CalendarEvent[]] {
  const { permitAsTrack } = getEventQuoteData(job);
  const choices = pipelineChoices.get();
  const movesTracking = Boolean(permitAsTrack) && choices.install.isOn;
  const stages = FOLLOW_UPS.filter(({ key }) => choices[key].isOn).map((stage) => {
    const event = stageOf(job, stage, choices[stage.key].days);
    return movesTracking && stage.key === 'install' ? withTracking(event, permitAsTrack) : event;
  });
  return [movesTracking ? withTracking(job) : job, ...stages];
}
