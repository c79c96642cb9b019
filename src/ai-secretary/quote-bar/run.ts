/** Has a model draft the quote that one line in the studio asks for. */

import type { AiAnswer } from '../../ai-engine/api';
import { clientNameOf } from '../../books/party/client-record';
import { command } from '../../core/command';
import { state } from '../../core/state';
import { messageOf } from '../../core/sync';
import { showToast } from '../../core/toast';
import { holds, watchDesk } from '../../core/user/desk';
import { isRecord } from '../../core/values/json';
import { textOf } from '../../core/values/text';
import { studioDraft } from '../../quotes/studio/draft';
import { studioLoaded } from '../../quotes/studio/form-of';
import { createDraft, singleFlight } from '../../ui';
import { askAiSecretaryRaw } from '../model/ask';
import { bold, toned } from '../parts';
import { type AiQuoteDraft, extractQuoteDraftFromAiFallback, normalizeAiQuoteDraft } from '../quotes/draft';
import { aiBar, applyAiDraftToQuoteStudio } from '../quotes/studio';
import type { RichText } from '../types';

export const quoteOrder = createDraft({ text: '' });
holds([quoteOrder.keep], { storedAs: 'quote-order' });

/** These words make the model answer with a drafted quote. */
const TASK =
  ' — 기존 회사 견적·단가·거래이력·영구기억 데이터를 기준으로 실제 견적서 초안(draft_quote)을 품목별로 정확히 작성해줘';

/** The order with what already stands in the studio; empty when nothing says what to quote. */
export function requestText(order: string, client: string, title: string): string {
  if (!order && !client && !title) return '';
  const hints = [
    client && !order.includes(client) && `거래처: ${client}`,
    title && !order.includes(title) && `건명: ${title}`,
  ].filter(Boolean);
  return `${hints.length ? `[${hints.join(' / ')}] ` : ''}${order || `${client} ${title}`.trim()}${TASK}`;
}

function engineLabel({ provider, modelName }: AiAnswer): string {
  if (provider === 'openai') return `🤖 GPT(${modelName || 'GPT'})`;
  if (provider === 'claude') return `🟣 Claude(${modelName || 'Claude'})`;
  return `✨ Gemini(${modelName || 'Flash'})`;
}

function draftOf(request: string, data: Record<string, unknown>): AiQuoteDraft | null {
  const params = isRecord(data['params']) ? data['params'] : {};
  const clients = state.clients.map(clientNameOf).filter(Boolean);
  return (
    normalizeAiQuoteDraft(params['quoteDraft'] ?? data['quoteDraft']) ??
    normalizeAiQuoteDraft(
      extractQuoteDraftFromAiFallback(request, textOf(data['reply']), textOf(params['copyText']), clients),
    )
  );
}

const say = (status: RichText) => aiBar.patch({ status });

async function draftQuote(order?: string): Promise<void> {
  const { client, title } = studioDraft.get();
  const request = requestText((order ?? quoteOrder.get().text).trim(), client.trim(), title.trim());
  if (!request) {
    showToast(
      '✍️ 작성할 견적 내용을 한 줄로 입력해 주세요! (예: OO카페 LED 채널간판 4m 시공 견적서 써줘)',
      'warn',
    );
    document.getElementById('qsm-ai-draft-input')?.focus();
    return;
  }
  const isSameDesk = watchDesk();
  say([
    '⏳ ',
    bold('기존 견적·거래이력·학습단가·영구기억'),
    '을 분석해 견적서 품목과 단가를 자동 작성 중입니다...',
  ]);
  const answer = await askAiSecretaryRaw(request);
  // Another firm's prices have no place in this one's quote, nor has what another user has ordered.
  if (!isSameDesk()) return;
  if (!answer.ok) {
    say('❌ AI 호출에 실패했습니다. AI 비서 상단 [🔑 API키] 상태를 확인해 주세요.');
    showToast('❌ AI 견적서 자동작성에 실패했습니다. API 키 연결을 확인해 주세요.', 'error');
    return;
  }
  const draft = draftOf(request, answer.data);
  if (draft) {
    const options = { keepExistingClient: true, engineLabel: engineLabel(answer) };
    if (!(await applyAiDraftToQuoteStudio(draft, options)) && isSameDesk()) say('');
    return;
  }
  say([
    '⚠️ AI가 품목 표를 생성하지 못했습니다. 조금 더 구체적인 품목/규격을 적어 다시 눌러주세요.\n',
    toned('muted', textOf(answer.data['reply']).slice(0, 220)),
  ]);
  showToast('⚠️ 품목과 규격을 조금 더 구체적으로 입력해 주세요!', 'warn');
}

/** `order` takes the place of what stands in the input. */
export const runInlineAiQuoteDraft = command(
  'runInlineAiQuoteDraft',
  singleFlight((order?: string) =>
    draftQuote(order).catch((error) => {
      console.error('[quote draft]', error);
      say(`❌ 오류: ${messageOf(error)}`);
    }),
  ),
);

/** Once another document is in the studio, an undo would overwrite that. */
export const followStudio = () => studioLoaded.on(() => aiBar.set({ bringBack: null, status: '' }));
