/** The one road of every command: typed, spoken, chosen from a chip or sent from the pop-out. */

import { command } from '../core/command';
import { findRow } from '../core/data/rows';
import { today } from '../core/values/dates';
import { bankMovesIn } from '../korean/bank-message';
import { orderInMessage } from '../korean/chat';
import { isTooLong } from '../korean/read-once';
import { withSpaces } from '../korean/spacing';
import { withoutLaughter } from '../korean/text';
import {
  attachPicture,
  closeButtons,
  conversation,
  conversationId,
  lastAnswer,
  rememberContext,
  say,
  showUserMessage,
} from './conversation';
import { askOfLastParty, completeQuestion, onDayOf } from './language/follow-up';
import { isSmallTalk } from './language/last-resort';
import { asksProgram } from './language/last-thing';
import { isNoAnswer } from './language/reading';
import { parseLocalKoreanCommand } from './language/rules';
import { ordersIn } from './language/told-clauses';
import { isYes, NO, YES } from './language/yes-and-no';
import { getKnownVendorList } from './money/parties';
import { OF_EARLIER_TALK, paragraph } from './parts';
import { answerCard, answerKind } from './steps/answer-card';
import { answerCommand, answerEach, proven } from './steps/answer-each';
import { newMovesOf } from './steps/bank-moves';
import { carryOut, showsOpenCard } from './steps/carry-out';
import { addToOrder, forAnother, joinAnswer } from './steps/complete-order';
import { correctCard } from './steps/correct-card';
import { tickOffPaidJob } from './steps/finished-job';
import { connectPastedKey, maskKeys, pastedKey } from './steps/pasted-keys';
import { orderOfPaper } from './steps/pasted-paper';
import { moveLastJob, takeBack, withLastParty } from './steps/take-back';
import { askModel } from './steps/with-model';
import { surroundingsNow } from './surroundings';
import type { AttachedPicture } from './types';
import { orderWithName } from './whose-order';

/**
 * Stands in for the text when a picture is sent without words, so the steps below have something
 * to show and to pass on.
 */
const READ_PICTURE = '첨부한 사진의 글자·숫자·내용을 OCR로 빠짐없이 읽고 정리해줘';

/** 그럼 대박은 토요일로, 근데 미소치과는? */
const SO = /^(?:(?:그럼|그러면|그리고|그런데)[\s,]+|근데(?!요)[\s,]*)(?=\S)/;

const ASKED_FOR_MORE = '💬 아직 등록한 것은 없습니다. 여쭤본 것을 말씀해 주시면 이어서 적어 드릴게요.';
const CARD_NEEDS_BUTTON = '☝️ 위 카드는 아직 등록하지 않았습니다. 맞으면 카드의 버튼을 눌러 주세요.';

/** What was typed, as all readers take it. */
const asSaid = (typed: string) => withSpaces(withoutLaughter(typed), today(), getKnownVendorList());

/**
 * Splits twice only when the first pass finds a second order: then the whole text goes through
 * `withLastParty` and is split anew. A single order keeps its wording, which the steps for one
 * command go by.
 */
function ordersOf(said: string): string[] {
  const orders = ordersIn(said, surroundingsNow());
  return orders[1] ? ordersIn(withLastParty(said), surroundingsNow()) : orders;
}

/** `picture` goes along with the text; by default it is the one attached to the conversation. */
export const handleUserCommand = command(
  'handleUserCommand',
  async (input: string, { picture }: { picture?: AttachedPicture } = {}): Promise<void> => {
    const attached = picture ?? conversation.get().picture;
    // Blank input without a picture ends here, before any state is touched or message shown.
    const typed = String(input ?? '').trim() || (attached ? READ_PICTURE : '');
    if (!typed) return;
    // `attached` already holds the picture; taking it off the conversation keeps it from going
    // along with the next command too.
    attachPicture(null);
    // Noted before the first await, so that later steps can tell whether the user has switched
    // conversations meanwhile.
    const talk = conversationId();
    // Must come before `showUserMessage` and the model call: a text with a key in it returns here
    // without reaching either.
    const key = pastedKey(typed);
    if (key) {
      await connectPastedKey(key);
      return;
    }
    const shown = maskKeys(typed);
    const moves = attached ? [] : bankMovesIn(shown);
    showUserMessage([
      ...(attached ? [{ kind: 'picture', dataUrl: attached.dataUrl } as const] : []),
      paragraph(shown),
    ]);
    const isFromBank = moves[0] !== undefined;
    // Length is measured on what `orderInMessage` returns, not on the whole text. Pictures and
    // bank messages never count as long.
    const isLong = !attached && !isFromBank && isTooLong(orderInMessage(shown, getKnownVendorList()));
    const orders = attached || isLong ? [shown] : isFromBank ? newMovesOf(moves) : ordersOf(asSaid(shown));
    // An empty list goes this way too, as do two bank moves of which only one is new. Below this
    // point there is exactly one order.
    if (moves[1] || orders.length !== 1) {
      await answerEach(orders, talk, isFromBank);
      return;
    }
    // "그럼 대박은 토요일로" becomes "대박은 토요일로", while "근데요" and a lone "그럼" stay whole.
    const said = attached || isFromBank ? orders[0]! : orders[0]!.replace(SO, '');
    // Read before the patches below clear these fields; the later steps work with these copies.
    const { openName, asked, isAtCard, ordered, changedEvent, shownEvent } = conversation.get();
    const incomplete = openName?.text ?? conversation.get().incomplete;
    const isAskedAgain = { incomplete: openName ? '' : incomplete, openName };
    // An open question waits for one command only. Branches that ask again put it back with
    // `isAskedAgain`; `ordered` outlives only a yes.
    conversation.patch({
      ...{ incomplete: '', openName: null, asked: '' },
      ...{ isAtCard: false, ordered: isYes(said) ? ordered : '' },
    });
    // 응 and 고마워 change no subject.
    if (!isSmallTalk(said)) conversation.patch({ changedEvent: '', shownEvent: '' });
    // Tried before the check for long texts, so a long paper that can be read here doesn't go to
    // the model.
    const paper = attached || moves[0] ? undefined : orderOfPaper(shown);
    if (paper) {
      await carryOut(shown, paper);
      return;
    }
    if (isLong) {
      await askModel(shown, surroundingsNow(), null, talk);
      return;
    }
    const named = openName && !attached && orderWithName(said, openName, surroundingsNow());
    if (named) {
      // The cards kept with the open name go back first, since `correctCard` works on the
      // conversation. If it corrects nothing, the completed order is answered as a new command.
      if (openName.cards) conversation.patch(openName.cards);
      if (!openName.cards || !(await correctCard(named, true))) await answerCommand(named, talk);
      return;
    }
    if (!attached && (await answerKind(said))) return;
    const mayChange = !attached && !asksProgram(said, surroundingsNow());
    if (mayChange && (await moveLastJob(said, changedEvent))) return;
    // After a question of its own, a sum or a name answers that.
    if (mayChange && !incomplete && (await correctCard(said, isAtCard))) return;
    if (!attached && incomplete && NO.test(said)) {
      if (openName?.messageId) closeButtons(openName.messageId, '취소되었습니다.');
      say('idle', '↩️ 네, 아무것도 등록하지 않았습니다.');
      return;
    }
    // `takeBack` gets the words without the pass through `ordersIn` that `said` has had.
    const asTyped = isFromBank ? said : asSaid(shown).replace(SO, '');
    if (!attached && (await takeBack(asTyped, { changedEvent, shownEvent }))) return;
    if (!attached && (await answerCard(said))) return;
    // The steps above were awaited. If another conversation is open by now, going on would write
    // this answer into it.
    if (talk !== conversationId()) return;

    const { ledgerDraft } = conversation.get();
    const surroundings = surroundingsNow();
    // The first reader that returns something wins. Below, `joined === said` means that nothing
    // was joined.
    const joined = attached
      ? said
      : (addToOrder(said, ordered, surroundings) ??
        forAnother(said, ordered, surroundings) ??
        joinAnswer(said, openName ? '' : incomplete, surroundings));
    // A yes that nothing waits for must not sound as if it had registered what was spoken of.
    if (!attached && !ledgerDraft && joined === said && isYes(said) && (incomplete || showsOpenCard())) {
      say('guide', incomplete ? ASKED_FOR_MORE : CARD_NEEDS_BUTTON);
      conversation.patch(isAskedAgain);
      return;
    }
    if (!attached && !ledgerDraft && lastAnswer()?.wasOpen && (YES.test(said) || isYes(said))) {
      say('guide', OF_EARLIER_TALK);
      return;
    }
    // The question stays open, unless the words are an order or a question of their own.
    const isOpenStill =
      !attached && incomplete && joined === said && isNoAnswer(said) && said.split(/\s+/).length <= 3;
    // A reply of up to three words keeps the question open, unless the rules read it as a command;
    // four words go on as something new.
    if (isOpenStill && !parseLocalKoreanCommand(said, surroundings)) {
      say('guide', ASKED_FOR_MORE);
      conversation.patch(isAskedAgain);
      return;
    }
    // With the last changed job on record, its date is passed to `onDayOf`; otherwise the words
    // stay as they are.
    const job = findRow('cal_events', changedEvent)?.start_date;
    const text =
      attached || joined !== said
        ? joined
        : await tickOffPaidJob(
            completeQuestion(job ? onDayOf(job, said) : said, asked, surroundings),
            surroundings,
          );
    // A picture skips the local rules, so `found` is undefined and the model gets it.
    const found = attached
      ? undefined
      : (parseLocalKoreanCommand(text, surroundings) ?? askOfLastParty(text, surroundings));
    if (!found) {
      await askModel(text, surroundings, attached, talk);
      return;
    }
    // Not every intent has a `vendorName`, and an empty one must not replace the party remembered
    // for follow-up questions.
    const vendorName = 'vendorName' in found.params && found.params.vendorName;
    if (vendorName) rememberContext({ lastVendor: vendorName });
    await carryOut(text, moves[0] ? proven(found)! : found);
  },
);
