/** Puts a drafted quote into the studio's form, and takes it out again. */

import { DEFAULT_SPEC } from '../../books/documents/totals';
import { isFilledItem, newQuoteItem } from '../../books/quotes/rows';
import { command } from '../../core/command';
import { observable } from '../../core/observable';
import { refuse } from '../../core/refuse';
import { showToast } from '../../core/toast';
import { holds } from '../../core/user/desk';
import { onQsmClientInput } from '../../quotes/studio/client';
import { STUDIO_MODAL, type StudioForm, studioDraft } from '../../quotes/studio/draft';
import { keepDocument, replaceDocument } from '../../quotes/studio/form-of';
import { openQuoteStatementManagerModal, resetQsmStudio } from '../../quotes/studio/open';
import { isModalOpen } from '../../ui';
import { bold } from '../parts';
import type { RichText } from '../types';
import { type AiQuoteDraft, normalizeAiQuoteDraft } from './draft';

/** The studio's AI bar: how to undo, and the line below the input. */
interface Bar {
  bringBack: (() => void) | null;
  status: RichText;
  /** The form as the draft left it. */
  drafted?: StudioForm;
}
const EMPTY_BAR: Bar = { bringBack: null, status: '' };
export const aiBar = observable(EMPTY_BAR);
holds([aiBar.keep]);

interface ApplyOptions {
  /** The client in the studio stays when the draft names none. */
  keepExistingClient?: boolean;
  /** Who drafted it, for the status line. */
  engineLabel?: string;
}

function titleOf({ title, items }: AiQuoteDraft, client: string): string {
  const item = items[0]?.name ?? '견적서';
  return title || (client ? `${client} ${item}` : item || 'AI 자동작성 견적서');
}

function fillStudio(draft: AiQuoteDraft, { keepExistingClient, engineLabel }: ApplyOptions): true {
  const { client: shown } = studioDraft.get();
  const [bringFormBack, barBefore] = [keepDocument(), aiBar.get()];
  resetQsmStudio();
  const client = draft.client || (keepExistingClient ? shown.trim() : '');
  const count = draft.items.length;
  // The client may bring a VAT mode, over which the draft's own holds: its prices mean that one.
  studioDraft.set({ client });
  if (client) onQsmClientInput(client);
  studioDraft.set({
    title: titleOf(draft, client),
    ...(draft.date && { date: draft.date }),
    ...(draft.memo && { memo: draft.memo }),
    ...(draft.vatMode && { vatMode: draft.vatMode, userManualVat: true }),
    // A model's notes give its reasons for the prices, costs and margins among them: the customer reads the items.
    items: draft.items.map(({ name, qty, unitPrice, spec }) =>
      newQuoteItem(name, qty, unitPrice, '', spec || DEFAULT_SPEC),
    ),
    isCollapsed: false,
    badge: {
      mode: 'ai_draft',
      text: `🤖 AI 자동작성 초안 적용됨 (${count}품목) — 금액·품목 확인 후 저장/인쇄하세요!`,
      tone: 'primary',
    },
  });
  aiBar.set({
    drafted: studioDraft.get(),
    // An earlier draft can be taken back, too.
    bringBack() {
      bringFormBack();
      aiBar.set({ ...barBefore, status: '' });
    },
    status: [
      '✅ ',
      bold('AI 견적서 초안 적용 완료!'),
      ` (${count}개 품목${engineLabel ? ` · ${engineLabel}` : ''})`,
      ...(draft.basis ? ['\n📊 ', bold('기존 데이터 근거:'), ` ${draft.basis}`] : []),
    ],
  });
  showToast(`🤖 AI가 기존 데이터 기준으로 견적서(${count}개 품목)를 자동 작성했습니다!`, 'success');
  return true;
}

/** Client and title only told the model what to quote, and a draft that nobody has touched can be drafted anew. */
function holdsWrittenQuote(): boolean {
  const form = studioDraft.get();
  return form !== aiBar.get().drafted && (form.items.some(isFilledItem) || Boolean(form.memo.trim()));
}

/** False when the draft has no item, the studio could not be opened, or the user keeps what was written there. */
export const applyAiDraftToQuoteStudio = command(
  'applyAiDraftToQuoteStudio',
  async (raw: unknown, options: ApplyOptions = {}): Promise<boolean> => {
    const draft = normalizeAiQuoteDraft(raw);
    if (!draft) return refuse('⚠️ 적용할 견적 품목이 없습니다.');
    if (!isModalOpen(STUDIO_MODAL)) openQuoteStatementManagerModal();
    if (!isModalOpen(STUDIO_MODAL)) return false;
    const fill = () => fillStudio(draft, options);
    return (await (holdsWrittenQuote() ? replaceDocument(fill) : fill())) ?? false;
  },
);

export const undoInlineAiQuoteDraft = command('undoInlineAiQuoteDraft', (): void => {
  const { bringBack } = aiBar.get();
  if (!bringBack) return;
  bringBack();
  showToast('↩️ AI 자동작성 이전 상태로 되돌렸습니다.', 'info');
});
