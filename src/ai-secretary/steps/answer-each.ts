/** Answers an order as if it had just been typed, and several of one line each by itself. */
import { conversation, conversationId } from '../conversation';
import type { ParsedIntent } from '../intent';
import { parseLocalKoreanCommand } from '../language/rules';
import { surroundingsNow } from '../surroundings';
import { carryOut } from './carry-out';
import { orderOfPaper } from './pasted-paper';
import { askModel } from './with-model';

const NO_CARD = { waiting: null, ledgerDraft: null, isAtCard: false };

/** An order whose money a bank has told of. */
export function proven(order: ParsedIntent | undefined): ParsedIntent | undefined {
  if (order?.action === 'create_ledger_entry') order.params.ledgerEntry['isProven'] = true;
  return order;
}

/** The order once more, with what the user has answered about its name. */
export async function answerCommand(text: string, talk: number, isFromBank = false): Promise<void> {
  const surroundings = surroundingsNow();
  const order = orderOfPaper(text) ?? parseLocalKoreanCommand(text, surroundings);
  const found = isFromBank ? proven(order) : order;
  if (found) await carryOut(text, found);
  else await askModel(text, surroundings, null, talk);
}

/** Each has its card, or its question, with buttons of its own. Of several, a typed yes or name would have to say which it is for. */
export async function answerEach(
  commands: readonly string[],
  talk: number,
  isFromBank = false,
): Promise<void> {
  const questions = [];
  const cards = [];
  for (const text of commands) {
    const before = conversation.get();
    conversation.patch({ openName: null, incomplete: '' });
    await answerCommand(text, talk, isFromBank);
    if (talk !== conversationId()) return;
    const { openName, waiting, ledgerDraft, isAtCard } = conversation.get();
    questions.push(openName ?? []);
    const card = {
      waiting: waiting === before.waiting ? null : waiting,
      ledgerDraft: ledgerDraft === before.ledgerDraft ? null : ledgerDraft,
      isAtCard,
    };
    if (card.waiting || card.ledgerDraft) cards.push(card);
  }
  const [openName = null, other] = questions.flat();
  // 70만원 입금됐어 | 나머지는 다음주에 준대: a yes books the money, and what is to be remembered has its own button.
  const [card, another] = cards[1] ? cards.filter(({ ledgerDraft }) => ledgerDraft) : cards;
  conversation.patch({
    ...(card && !another && !openName ? card : NO_CARD),
    openName: other ? null : openName,
  });
}
