/** A typed yes or no to the card that waits, and the answer to a question that has buttons. */

import type { MoneyKind } from '../../books/titles/money';
import { stopWaiting } from '../actions/events/event-cards';
import { bookFromCard, isForCalendar } from '../actions/ledger/book';
import { askFirst, cardOf, choicesFor, closeCardOf, dropWaitingEntry } from '../actions/ledger/entry-card';
import { isUnusual, whoseMoney } from '../actions/ledger/entry-facts';
import { pressButton } from '../button-actions';
import { buttonsOn, conversation, findMessage, recordAiHistory, repeatStatus, say } from '../conversation';
import { intent } from '../intent';
import { CORRECTS } from '../language/corrections';
import { ALL, BARE_YES, isYes, NO, YES } from '../language/yes-and-no';
import { bold } from '../parts';
import { carryOut } from './carry-out';
import { callsOffCard } from './take-back';

/** True when the text was the answer to a card. */
export async function answerCard(said: string): Promise<boolean> {
  const { waiting, ledgerDraft } = conversation.get();
  const text = (waiting || ledgerDraft) && callsOffCard(said) ? '취소' : said;
  if ((waiting || ledgerDraft) && CORRECTS.test(text) && !NO.test(text)) {
    // A later yes would mean what was corrected. The card's own fields and button still work.
    conversation.patch({ waiting: null, ledgerDraft: null });
    return false;
  }
  if (!waiting) {
    if (!ledgerDraft) {
      if (!NO.test(text)) return false;
      if (!text.startsWith('취소')) {
        say('idle', '네, 그대로 두었습니다.');
        return true;
      }
      say(
        'guide',
        '↩️ 기다리는 등록이 없습니다. 이미 등록한 것은 그 카드의 [방금 등록 취소]나 [되돌리기] 버튼으로 취소하실 수 있어요.',
      );
      return true;
    }
    if (NO.test(text)) {
      dropWaitingEntry();
      say('idle', '↩️ 방금 등록 대기를 취소했습니다.');
      return true;
    }
    if (choicesFor(ledgerDraft)[1] && isYes(text)) {
      say('guide', '💰 어떤 돈인지 몰라 아직 등록하지 않았습니다. 위 카드에서 맞는 버튼을 눌러 주세요.');
      conversation.patch({ isAtCard: true });
      return true;
    }
    // 전부 is a yes where all of what is open stands on the card.
    if (!BARE_YES.test(text) && !(ledgerDraft.paysAll && ALL.test(text))) return false;
    if (isUnusual(ledgerDraft)) {
      say('guide', [
        '📒 평소와 다른 거래라 한 번 더 여쭙니다. 장부에 등록하시려면 ',
        bold('"반영해"'),
        '라고 말씀하시거나 위 카드의 버튼을 눌러 주세요.',
      ]);
      conversation.patch({ isAtCard: true });
      return true;
    }
    await carryOut(
      text,
      intent('create_ledger_entry', { ledgerEntry: { ...ledgerDraft, autoExecute: true } }),
    );
    return true;
  }
  // What stands in the calendar is changed by the very next words only.
  if (waiting.type === 'change') stopWaiting(waiting.messageId);
  const isAgreed = YES.test(text);
  if (!isAgreed && !NO.test(text)) return false;
  const [commit, cancel] = buttonsOn(findMessage(waiting.messageId));
  if (!commit || !cancel) return false;
  if (!isAgreed) {
    await pressButton(waiting.messageId, cancel);
    say('idle', waiting.type === 'change' ? '네, 그대로 두었습니다.' : '↩️ 방금 등록 대기를 취소했습니다.');
    return true;
  }
  const isSaved = await pressButton(waiting.messageId, commit);
  if (waiting.type === 'change') {
    repeatStatus(waiting.messageId);
    return true;
  }
  // A refusal or an error has told its reason already.
  if (isSaved !== true) return true;
  const what = waiting.type === 'memo' ? '포스트잇' : '캘린더 일정';
  say('wink', `✅ 말씀하신 대로 바로 ${what}을 등록 완료했습니다!`);
  recordAiHistory(text, '핸즈프리 즉시 등록 완료');
  return true;
}

// ---- 받을 돈이요, 줄 거야, 매입: what is typed at a card that leaves open what the money is

const END = '(?:\\s?(?:돈|거|것|건))?(?:이?[요야]|이?에요|예요|입니다|이지|죠|임)?[.!~]*$';
const MUST = '\\s?(?:[할될]|[돼되해]요?|합니다|됩니다)';
const answer = (words: string) =>
  new RegExp(`^(?:(?:우리|저희|내|제)가\\s|그거\\s|외상으로\\s)?(?:${words})${END}`);
const ANSWERS: readonly (readonly [said: RegExp, kinds: readonly MoneyKind[]])[] = [
  [answer(`받(?:을|아야${MUST})|매출|판|팔았어요?|청구|외상|미수`), ['billed', 'carried']],
  [answer('견적'), ['offered']],
  [answer('받(?:은|았어요?|음)|들어[올온]|입금(?:된|됐어요?|됨)?|수금'), ['received', 'paid']],
  [
    answer(`줄|준|줘야${MUST}|줬어요?|쓴|썼어요?|보[낼낸]|보냈어요?|나[갈간]|매입|산|샀어요?|지출`),
    ['spent', 'repaid'],
  ],
];
const kindsAnswered = (text: string): readonly MoneyKind[] =>
  ANSWERS.find(([said]) => said.test(text))?.[1] ?? [];

/** 줄 돈이야, 외상, at a card that leaves open what the money is: with its one kind the card waits for a yes. */
export async function answerKind(text: string): Promise<boolean> {
  const { ledgerDraft } = conversation.get();
  const choices = choicesFor(ledgerDraft);
  const kinds = choices[1] ? kindsAnswered(text) : [];
  const chosen = choices.find(({ kind }) => kind && kinds.includes(kind));
  if (!ledgerDraft || !chosen) return false;
  if (isForCalendar(chosen)) {
    await bookFromCard(chosen, cardOf(ledgerDraft)!);
    return true;
  }
  closeCardOf(ledgerDraft, whoseMoney(chosen.entry).text);
  askFirst(chosen.entry, '');
  conversation.patch({ isAtCard: true, told: null });
  return true;
}
