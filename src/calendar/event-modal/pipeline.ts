/** The production stages that can be laid down together with a job. */

import { getEventQuoteData } from '../../core/quote-data';
import type { CalendarEvent } from '../../core/types';
import { addDays, now } from '../../core/values/dates';
import { uuid } from '../../core/values/ids';
import { observable } from '../../ui/observable';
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

/** A later stage of the same job. It carries no money, or the job would be sold once for every stage. */
function stageOf(job: CalendarEvent, { category, color }: Stage, days: number): CalendarEvent {
  const date = addDays(job.start_date, days);
  const { files, clientManager, clientBizNo, clientEmail, clientBizType } = getEventQuoteData(job);
  return structuredClone({
    ...job,
    id: uuid(),
    title: withTitleTag(category, job.title),
    category,
    color,
    start_date: date,
    end_date: date,
    is_done: false,
    amount: 0,
    paid_amount: 0,
    expense_amount: 0,
    payment_status: 'none',
    tax_invoice_status: 'none',
    payment_method: '',
    vat_included: false,
    paid_at: null,
    quote_data: {
      items: [],
      memo: '',
      isFollowOn: true,
      files,
      clientManager,
      clientBizNo,
      clientEmail,
      clientBizType,
    },
    created_at: now(),
  });
}

export const chosenStagesOf = (job: CalendarEvent) =>
  PIPELINE_STAGES.flatMap((stage) => {
    const { isOn, days } = pipelineChoices.get()[stage.key];
    return isOn ? [stageOf(job, stage, days)] : [];
  });
