/** One row in the cloud for each answer and each refusal by a limit. The maker's dashboard reads them. */
import { command } from '../core/command';
import { state } from '../core/state';
import { cloud, connectedSession } from '../core/sync';
import { now } from '../core/values/dates';
import { uuid } from '../core/values/ids';

export type UsageSource = 'ai_secretary' | 'receipt_ocr';

export interface AiUsage {
  source?: UsageSource;
  model?: string;
  status?: 'ok' | 'rate_limited';
  tokens?: unknown;
  reason?: string;
  errorCode?: string;
}

/** Never waited for, and never in the way of an answer: a row that can't be written is lost. */
export const logGeminiAiUsageTelemetry = command('logGeminiAiUsageTelemetry', (usage: AiUsage = {}): void => {
  const { source = 'ai_secretary', model = '', status = 'ok', tokens, reason, errorCode } = usage;
  const session = connectedSession();
  if (!session || !cloud.raw) return;
  const row = {
    id: uuid(),
    workspace_id: session.id,
    actor_id: null,
    actor_name: state.currentUser?.name || '사용자',
    action_type: status === 'rate_limited' ? 'ai_quota_429' : 'ai_call',
    target_type: 'gemini_ai_usage',
    target_id: source || 'ai_secretary',
    target_title: model,
    before_data: null,
    after_data: {
      source,
      model,
      status,
      tokens: Number(tokens) || 0,
      product: 'zodaz',
      ...(reason && { reason }),
      ...(errorCode && { errorCode }),
    },
    created_at: now(),
  };
  cloud.raw
    .from('tq_audit_logs')
    .insert(row)
    .then(undefined, () => {});
});
