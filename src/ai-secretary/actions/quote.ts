/** A drafted quote: in the studio's form, and as a card with what can be done with it. */
import { getQuoteVatBreakdown } from '../../books/documents/totals';
import { getQuoteSupplierConfig } from '../../books/profile';
import { buildQuoteShareText } from '../../books/quotes/share-text';
import { splitSpec } from '../../books/quotes/spec-unit';
import { sumOf } from '../../books/rules/amounts';
import { today } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { offersPrice } from '../../papers/price';
import { studioDraft } from '../../quotes/studio/draft';
import { openQuoteStatementManagerModal } from '../../quotes/studio/open';
import { loadSavedQuoteFromVault } from '../../quotes/vault/commands';
import { copyWithFeedback } from '../../ui';
import { say } from '../conversation';
import type { IntentOf } from '../intent';
import { bold, button, buttons, card, paragraph } from '../parts';
import { type AiQuoteDraft, normalizeAiQuoteDraft } from '../quotes/draft';
import { applyAiDraftToQuoteStudio } from '../quotes/studio';

/** How the history tells of a draft. */
export const QUOTE_DRAFTED = 'AI 견적서 초안';

/**
 * The draft's own mode comes first, then the default of the supplier's profile, then 'inclusive'.
 * The `||` also passes over an empty string.
 */
const vatModeOf = ({ vatMode }: AiQuoteDraft) =>
  vatMode || getQuoteSupplierConfig().defaultVatMode || 'inclusive';
/**
 * The plain sum of the lines, before any VAT split: 2 × 50,000 and 1 × 30,000 give 130,000.
 * Whether VAT is inside that sum or comes on top is left to the mode passed along with it.
 */
const sumOfDraft = ({ items }: AiQuoteDraft) => sumOf(items, ({ qty, unitPrice }) => qty * unitPrice);

export async function draftQuote({ params, reply }: IntentOf<'draft_quote'>): Promise<string | undefined> {
  // The model may nest the quote under `quoteDraft` or spread its fields over `params`; both
  // shapes are accepted. When no draft comes of it, the user is asked for more and undefined is
  // returned.
  const draft = normalizeAiQuoteDraft(params.quoteDraft ?? params);
  if (!draft) {
    say('guide', reply || '✍️ 견적서를 작성할 거래처와 품목(규격/수량)을 조금 더 구체적으로 말씀해 주세요!');
    return undefined;
  }
  const { client, items, basis, memo } = draft;
  const title = draft.title || '견적서 초안';
  // An offer never touches the studio. Otherwise the result of filling it decides which badge, VAT
  // mode and buttons the card gets, so it must be awaited before the card is built.
  const isInStudio =
    !params.isOffer && (await applyAiDraftToQuoteStudio(draft, { keepExistingClient: true }));
  // A customer may bring a VAT mode: card, text and paper name the same total.
  const vatMode = isInStudio ? studioDraft.get().vatMode : vatModeOf(draft);
  // One breakdown feeds both the card and the returned line, so the two can't name different
  // totals.
  const { supply, vat, grandTotal, label } = getQuoteVatBreakdown(sumOfDraft(draft), vatMode);
  // The mode is fixed in this copy, so `copyQuote` later finds it in `vatModeOf` and doesn't fall
  // back to the profile's default, which may differ from what the studio used. The button that
  // first fills the studio gets the plain draft instead.
  const shown = { ...draft, vatMode };
  say('hero', [
    ...(reply ? [paragraph(reply)] : []),
    {
      ...card([`📋 ${title}`]),
      pills: [
        isInStudio
          ? { text: '✅ 견적서 자동입력 완료', tone: 'success' }
          : { text: '🤖 AI 견적 초안', tone: 'info' },
      ],
      title: [bold(client || '거래처 미지정')],
      aside: label,
    },
    {
      kind: 'quoteItems',
      items: items.map(({ name, spec, note, qty, unitPrice }) => ({
        ...{ name, note, qty, unitPrice },
        spec: splitSpec(spec).size,
        sum: qty * unitPrice,
      })),
      total: [
        `공급가 ${formatWon(supply)} · 부가세 ${formatWon(vat)} `,
        bold(`합계 ${formatWon(grandTotal)}`),
      ],
    },
    ...(basis ? [paragraph(['📊 ', bold('기존 데이터 근거:'), ` ${basis}`])] : []),
    ...(memo ? [paragraph(['📝 ', bold('특기사항:'), ` ${memo}`])] : []),
    // Saving, printing and undoing mean what stands in the studio.
    isInStudio
      ? buttons(
          button('📥 보관함 저장', 'saveQuote', {}, 'confirm'),
          button('🖨️ A4 인쇄/PDF', 'printQuote', {}),
          button('💬 카톡 복사', 'copyQuote', { draft: shown }, 'kakao'),
          button('🔄 다시 채우기', 'refillQuote', { draft: shown }, 'ghost'),
          button('↩️ 되돌리기', 'undoQuote', {}, 'ghost'),
        )
      : buttons(
          button('📝 견적서에 채우기', 'refillQuote', { draft }, 'confirm'),
          button('💬 카톡 복사', 'copyQuote', { draft: shown }, 'kakao'),
        ),
  ]);
  // Here the whole `spec` is written out, while the card shows only the size that `splitSpec`
  // takes from it.
  const lines = items.map(
    ({ name, spec, qty, unitPrice }) => `${name}(${spec}) ${qty}×${formatWon(unitPrice)}`,
  );
  // Starts with `QUOTE_DRAFTED`, the exported mark by which other code can know a drafted quote;
  // keep it at the front.
  return `${QUOTE_DRAFTED} 작성 완료 [${client || '미지정'} / ${title} / 합계 ${formatWon(grandTotal)}]: ${lines.join(', ')}`;
}

export async function copyQuote({ draft }: { draft: AiQuoteDraft }): Promise<boolean> {
  const { title, client, date, items, memo } = draft;
  // Notes on the items are blanked before the text is built, so they don't reach the customer,
  // whereas the memo goes along. A missing date becomes today's, and a missing title a general
  // one.
  const request = {
    title: title || '견적 안내',
    client,
    dateStr: date || today(),
    items: items.map((item) => ({ ...item, note: '' })),
    memo,
    total: sumOfDraft(draft),
    vatMode: vatModeOf(draft),
  };
  // Without consent to the price nothing is copied, and false tells the caller so. The check sees
  // the same request that the text is built from.
  if (!(await offersPrice(request))) return false;
  return copyWithFeedback(buildQuoteShareText(request), {
    toast: '💬 AI 작성 견적서 안내문이 카톡용으로 복사되었습니다!',
  });
}

export function loadQuote({ id }: { id: string }): void {
  // The studio is opened first, without a party, and the stored quote is loaded after it.
  openQuoteStatementManagerModal();
  loadSavedQuoteFromVault(id);
}
