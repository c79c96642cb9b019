/** Asks a model what the words mean, and keeps its answer from changing a card unseen. */

import { aiKeysChanged } from '../../ai-engine/api';
import { liveEngine } from '../../ai-engine/screens/status';
import { cardOf } from '../actions/ledger/entry-card';
import { conversation, conversationId, findMessage, say } from '../conversation';
import { tellNoCredit } from '../credit';
import { type ParsedIntent, sayOnly } from '../intent';
import { readWithoutModel } from '../language/last-resort';
import { readSentence, type Surroundings } from '../language/reading';
import { readTold } from '../language/told-clauses';
import { HOW_TO_ORDER, mendAnswer } from '../model/answer';
import { askGeminiCommandParser } from '../model/ask';
import type { AttachedPicture } from '../types';
import { carryOut, isOpen } from './carry-out';
import { engineName, showProgress } from './progress';
import { answerWithoutModel } from './without-model';

const lastSaid = () => conversation.get().messages.findLast(({ role }) => role === 'user')?.id;

/** What was said while the model thought is newer: its answer only proposes. */
function asProposal(order: ParsedIntent): ParsedIntent {
  if (order.action === 'create_ledger_entry') {
    const { ledgerEntry } = order.params;
    return { ...order, params: { ...order.params, ledgerEntry: { ...ledgerEntry, autoExecute: false } } };
  }
  return order.action === 'update_event'
    ? { ...order, params: { ...order.params, isOrdered: false } }
    : order;
}

const CARD_STAYS =
  '☝️ 위 카드는 바뀌지 않았고, 아직 등록하지 않았습니다. 그대로 맞으면 카드의 버튼을 눌러 주세요.';

/**
 * Words that go to a model may correct the card that waits. From then on no typed yes is for that card: neither before
 * the answer is there nor after it. The card's own button still works.
 */
function holdCards() {
  const { waiting, ledgerDraft } = conversation.get();
  const said = lastSaid();
  conversation.patch({ waiting: null, ledgerDraft: null });
  return {
    isHeld: waiting !== null || ledgerDraft !== null,
    isLate: () => lastSaid() !== said,
    /** `order` is what a model made of the words; nothing when none answered. */
    async answerWith(answer: () => Promise<void>, order?: ParsedIntent) {
      const isLate = lastSaid() !== said;
      const card = waiting && findMessage(waiting.messageId);
      const held = {
        waiting: card && isOpen(card) ? waiting : null,
        ledgerDraft: ledgerDraft && cardOf(ledgerDraft) ? ledgerDraft : null,
      };
      // A new card names the one that it replaces.
      if (!isLate) conversation.patch(held);
      const before = conversation.get();
      await answer();
      const now = conversation.get();
      const isSame = now.waiting === before.waiting && now.ledgerDraft === before.ledgerDraft;
      if (isLate) {
        // Of two cards, a yes may be for either.
        if (!isSame) conversation.patch({ waiting: null, ledgerDraft: null });
        if (!now.incomplete) conversation.patch({ incomplete: before.incomplete });
        return;
      }
      // An entry waits on beside a job.
      if (!order || order.action === 'create_event') return;
      if (now.waiting === held.waiting) conversation.patch({ waiting: null });
      if (now.ledgerDraft === held.ledgerDraft) conversation.patch({ ledgerDraft: null });
      if (isSame && (held.waiting || held.ledgerDraft)) say('guide', CARD_STAYS);
    },
  };
}

export async function askModel(
  text: string,
  surroundings: Surroundings,
  picture: AttachedPicture | null,
  talk: number,
): Promise<void> {
  const { parties } = surroundings;
  const reading = readSentence(text, surroundings);
  const cards = holdCards();
  const progress = showProgress(picture !== null);
  const result = await askGeminiCommandParser(text, parties, picture, progress.report).finally(progress.stop);
  // Another firm, another user or a cleared conversation: this answer belongs nowhere any more.
  if (talk !== conversationId()) return;
  if (!result.ok) {
    const order = picture ? undefined : readWithoutModel(readTold(text, surroundings));
    await cards.answerWith(() => answerWithoutModel(text, order));
    return;
  }
  liveEngine.set(engineName(result));
  aiKeysChanged.emit();
  const mended = mendAnswer(reading, result.data, result.known);
  // Beside a card, words that a model only talked about correct it and are no note: 부가세는 빼야지.
  const isNoAnswer = mended.action === 'create_memo' || mended.reply === HOW_TO_ORDER;
  const isAboutCard = cards.isHeld && result.data.action === 'none' && isNoAnswer;
  const order = isAboutCard ? sayOnly('💬 그 말씀은 카드에 넣지 못했습니다.') : mended;
  const answer = cards.isLate() ? asProposal(order) : order;
  await cards.answerWith(() => carryOut(text, answer), answer);
  if (result.fallbackInfo) tellNoCredit(result.fallbackInfo.provider);
}
