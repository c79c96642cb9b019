/** Carries out an order, and keeps what the next words may refer to. */

import { today } from '../../core/values/dates';
import { phoneIn } from '../../korean/codes';
import { findAmounts } from '../../korean/money/amounts';
import { messagesIn } from '../../korean/negotiation';
import { eventIn } from '../actions/events/new-event';
import { cardOf } from '../actions/ledger/entry-card';
import { LACKS_DETAILS } from '../actions/ledger/open-questions';
import { buttonsOn, type Conversation, conversation, findMessage, recordAiHistory } from '../conversation';
import { executeParsedIntent } from '../dispatch';
import type { ParsedIntent } from '../intent';
import { readFacts } from '../language/facts';
import { sumIn } from '../language/ledger/entry';
import { isYes } from '../language/yes-and-no';
import { getKnownVendorList } from '../money/parties';
import type { Message, MessageButton } from '../types';
import { askWhose, openNameIn } from '../whose-order';

const COMMITS: readonly MessageButton['action'][] = ['bookEntry', 'commitEvent', 'commitMemo'];
export const isOpen = (message: Message) => buttonsOn(message).some(({ action }) => COMMITS.includes(action));

/** The messages whose cards a typed yes would answer. */
function waitingCards(): string[] {
  const { waiting, ledgerDraft } = conversation.get();
  return [waiting?.messageId, ledgerDraft && cardOf(ledgerDraft)?.id].filter((id) => typeof id === 'string');
}

function toldFor(text: string): Conversation['told'] {
  const { waiting, ledgerDraft } = conversation.get();
  const amount = waiting ? eventIn(findMessage(waiting.messageId))?.amount : ledgerDraft?.amount;
  const [sum, ...others] = findAmounts(text);
  if (!sum || !amount || others.length) return null;
  // A model's misreading is no way of telling: 아니 20만원 after its 2,000,000 means 200,000.
  const facts = readFacts(text, { today: today(), parties: getKnownVendorList(), looking: 'back' });
  const own = sumIn(text, facts)?.amount ?? amount;
  if (amount !== own && amount !== Math.round(own * 1.1)) return null;
  return { sum: sum.value, isEach: sum.per !== undefined, times: amount / sum.value };
}

export async function carryOut(text: string, order: ParsedIntent): Promise<void> {
  const whose = openNameIn(text, order);
  if (whose) {
    askWhose(text, whose);
    recordAiHistory(text, `[${whose.written}] 거래처 확인 대기`);
    return;
  }
  const former = waitingCards();
  // Of a customer's messages the title holds the order alone.
  if (order.action === 'create_event' && (messagesIn(text)[0] || phoneIn(text))) order.params.note = text;
  const summary = await executeParsedIntent(order);
  // A yes after a question of the assistant's own isn't for an older card.
  // Nor is one after money that was told and couldn't be booked.
  const isRefused = order.action === 'explain_ledger' && findAmounts(text).length > 0;
  if (summary === LACKS_DETAILS || isRefused) conversation.patch({ waiting: null, ledgerDraft: null });
  // 간판 달았어, 등록해: the second is for what was just done, and not for the lunch of an hour ago.
  if (/^(?:update|delete)_/.test(order.action)) conversation.patch({ ledgerDraft: null });
  const isAtCard = waitingCards().some((id) => !former.includes(id));
  if (isAtCard) conversation.patch({ told: toldFor(text) });
  conversation.patch({
    incomplete: summary === LACKS_DETAILS ? text : '',
    // Behind a yes, the next words may say the same of another: 이반장도 똑같이.
    ordered: isAtCard ? text : isYes(text) ? conversation.get().ordered : '',
    asked: /^(?:query_|open_modal$)/.test(order.action) ? text : '',
    isAtCard,
  });
  recordAiHistory(text, summary || order.reply || order.action);
}

export function showsOpenCard(): boolean {
  const answers = conversation.get().messages.filter(({ role }) => role === 'bot');
  return answers.slice(-2).some(isOpen);
}
