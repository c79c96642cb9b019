/** Mends what a model answered before it is carried out. */
import type { ModelData } from '../../ai-engine/api';
import { today } from '../../core/values/dates';
import { conversation } from '../conversation';
import { type ActionName, type ParsedIntent, readModelIntent } from '../intent';
import { checkEntry } from '../money/booking';
import { claimOf, extractLedgerEntryFromAiFallback, isOrdered, isQuestion } from '../money/rescue';
import { extractQuoteDraftFromAiFallback, normalizeAiQuoteDraft } from '../quotes/draft';
import { isQuoteDraftIntent } from './prompt';

const HOW_TO_BOOK =
  '⚠️ 실제 장부 자동 저장을 위해 [거래처명 + 품목명 + 금액]을 한 번에 말씀해 주세요! 예: "OO업체 거래내역에 현수막 50,000원 추가해줘"';

/** A quote was asked for, and the model wrote it into its words. */
function withQuote(text: string, answer: ParsedIntent, parties: readonly string[]): ParsedIntent {
  const { action, params, reply } = answer;
  if (action === 'draft_quote' || !isQuoteDraftIntent(text)) return answer;
  const draft =
    normalizeAiQuoteDraft(params.quoteDraft) ??
    normalizeAiQuoteDraft(extractQuoteDraftFromAiFallback(text, reply, params.copyText ?? '', parties));
  return draft
    ? { ...answer, action: 'draft_quote', params: { ...params, quoteDraft: { ...draft } } }
    : answer;
}

/** An entry that the model asks for, or claims to have made. Only the user's own order books it without a card. */
function withEntry(text: string, answer: ParsedIntent, parties: readonly string[]): ParsedIntent {
  const { action, params, reply } = answer;
  const { history, lastContext } = conversation.get();
  const book = (request: unknown): ParsedIntent | undefined => {
    const entry = checkEntry(request);
    if (!entry || entry.problem) return undefined;
    const autoExecute = entry.autoExecute && isOrdered(text, entry, history, today());
    return {
      action: 'create_ledger_entry',
      params: { ...params, ledgerEntry: { ...entry, autoExecute } },
      reply,
    };
  };
  if (action === 'create_ledger_entry') return book(params.ledgerEntry ?? params) ?? answer;
  if (action === 'draft_quote' || action === 'create_event' || isQuestion(text)) return answer;
  const asked = params.ledgerEntry && book(params.ledgerEntry);
  if (asked) return asked;
  // An answer that does something else may well say that it was added.
  const claim = action === 'none' ? claimOf(text, reply) : undefined;
  if (!claim) return answer;
  const request = extractLedgerEntryFromAiFallback({
    text,
    reply,
    history,
    lastVendor: lastContext.lastVendor,
    parties,
    today: today(),
  });
  const rescued = request && book(claim === 'offered' ? { ...request, autoExecute: false } : request);
  if (rescued) return rescued;
  return claim === 'booked' ? { ...answer, reply: `${reply}\n\n${HOW_TO_BOOK}` } : answer;
}

/** These ask with a card, or may find nothing to change. */
const NOT_DONE_YET = new Set<ActionName>([
  'create_ledger_entry',
  'create_event',
  'create_memo',
  'update_event',
  'delete_event',
  'delete_memory',
]);

/** A model likes to say that it is done before anything is. It may only ask back; the program tells the rest. */
function withoutClaims(answer: ParsedIntent): ParsedIntent {
  const { action, params, reply } = answer;
  const isOpen =
    NOT_DONE_YET.has(action) ||
    (action === 'draft_quote' && !normalizeAiQuoteDraft(params.quoteDraft ?? params));
  return isOpen && !reply.includes('?') ? { ...answer, reply: '' } : answer;
}

export function mendAnswer(text: string, data: ModelData, parties: readonly string[]): ParsedIntent {
  const answer = withQuote(text, readModelIntent(data), parties);
  return withoutClaims(withEntry(text, answer, parties));
}
