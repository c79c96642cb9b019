/** The production stages that can be laid down together with a job. */

import { withoutMoney } from '../../books/rules/settlement/booking';
import { getEventQuoteData } from '../../core/data/quote-data';
import { observable } from '../../core/observable';
import type { CalendarEvent } from '../../core/types';
import { holds } from '../../core/user/desk';
import { addDays, now } from '../../core/values/dates';
import { uuid } from '../../core/values/ids';
import { withTitleTag } from '../title-tag';

export const PIPELINE_STAGES = [
  { key: 'design', icon: '🎨', category: '디자인/시안', color: '#8b5cf6' },
  { key: 'prod', icon: '🖨️', category: '출력/제작', color: '#f59e0b' },
  { key: 'install', icon: '🏗️', category: '시공/설치', color: '#10b981' },
] as const;

type Stage = (typeof PIPELINE_STAGES)[number];

/** Not part of the draft: the choice stays as the user left it from one event to the next. */
export const pipelineChoices = observable<Record<Stage['key'], { isOn: boolean; days: number }>>({
  design: { isOn: true, days: 2 },
  prod: { isOn: true, days: 4 },
  install: { isOn: true, days: 6 },
});
holds([pipelineChoices.keep]);

/** A later stage of the same job. It carries no money, or the job would be sold once for every stage. */
function stageOf(job: CalendarEvent, { category, color }: Stage, days: number): CalendarEvent {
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
  const stages = PIPELINE_STAGES.filter(({ key }) => choices[key].isOn).map((stage) => {
    const event = stageOf(job, stage, choices[stage.key].days);
    return movesTracking && stage.key === 'install' ? withTracking(event, permitAsTrack) : event;
  });
  return [movesTracking ? withTracking(job) : job, ...stages];
}
