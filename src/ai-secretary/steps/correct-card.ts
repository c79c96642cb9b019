/** Takes what was corrected into the card that waits. */

import { isNoParty } from '../../books/party/vendors';
import { today } from '../../core/values/dates';
import { hasSum } from '../../korean/money/amounts';
import { withNewName } from '../../korean/names/parties';
import { findVerbs, isOfMoney } from '../../korean/verbs';
import { cancelCard } from '../actions/events/event-cards';
import { eventIn, proposeAgain } from '../actions/events/new-event';
import {
  askWhatMoney,
  choicesFor,
  dropWaitingEntry,
  waysOfParty,
  withCorrection,
} from '../actions/ledger/entry-card';
import { asToldBefore, conversation, findMessage, say, setValue } from '../conversation';
import { executeParsedIntent } from '../dispatch';
import { intent } from '../intent';
import { mayCorrect, readCorrection, withCount } from '../language/corrections';
import { isSmallTalk } from '../language/last-resort';
import { SAID_AT_PARTY } from '../language/ledger/goods';
import { isNoAnswer, isShortAnswer, readSentence, type Surroundings } from '../language/reading';
import { BARE_YES, isBareApproval, NO } from '../language/yes-and-no';
import { getKnownVendorList } from '../money/parties';
import { bold } from '../parts';
import { askWhose, openNameAlone } from '../whose-order';

/** The job's card again, with another price. */
function correctPrice(messageId: string, amount: number, qty?: number): boolean {
  const card = findMessage(messageId);
  const event = eventIn(card);
  const { title = '', party = '', date = '', time = '' } = card?.values ?? {};
  if (!card || !event || hasSum(title)) return false;
  cancelCard({}, card);
  const job = { ...event, title: withCount(title, qty), party, date, time, isAllDay: !time, amount };
  return proposeAgain(job, '📅 고쳐서 다시 적었습니다. 등록할까요?');
}

/** 미소치과 완납, but not 미소치과가 입금한 거야 */
const tellsOfMoney = (text: string) =>
  findVerbs(text).some((verb) => isOfMoney(verb) && verb.mood !== 'modifier');

/** 한솥도시락, said at the card of a cost that has no shop yet. */
function newNameIn(text: string, known: Surroundings): string {
  const answer = readSentence(text, known);
  const isName =
    isShortAnswer(answer) &&
    !answer.facts.amounts.length &&
    !isBareApproval(text) &&
    !isSmallTalk(text) &&
    !BARE_YES.test(text) &&
    !NO.test(text) &&
    !isNoAnswer(text);
  return isName ? answer.text.replace(SAID_AT_PARTY, '') : '';
}

/** Takes what was corrected into the card that waits. A sum needs no 아니: it can mean nothing else. */
export async function correctCard(text: string, isAtCard: boolean): Promise<boolean> {
  const { waiting, ...older } = conversation.get();
  // A job's card that waits beside an entry is the newer one.
  const ledgerDraft = waiting ? null : older.ledgerDraft;
  if (!waiting && !ledgerDraft) return false;
  const known = { parties: getKnownVendorList(), today: today() };
  const isPartyOpen = ledgerDraft && (isNoParty(ledgerDraft.vendorName) || choicesFor(ledgerDraft)[1]);
  const shop = isAtCard && isPartyOpen ? newNameIn(text, known) : '';
  const entry = waiting
    ? {
        party: findMessage(waiting.messageId)?.values['party'] ?? '',
        sums: [eventIn(findMessage(waiting.messageId))?.amount, conversation.get().told?.sum],
        work: findMessage(waiting.messageId)?.values['title'] ?? '',
      }
    : {
        party: ledgerDraft!.vendorName,
        sums: [ledgerDraft!.amount, conversation.get().told?.sum],
        work: ledgerDraft!.itemName,
      };
  const isCorrection = mayCorrect(text, entry);
  const correction = readCorrection(text, {
    ...known,
    entry,
    ...(shop && { parties: withNewName(shop, known.parties) }),
    isEach: conversation.get().told?.isEach ?? false,
  });
  // 미소치과도 and 미소치과 완납: one more, and no other name for this one.
  const isOneMore = /도[\s.!~]*$/.test(text) || (!isCorrection && tellsOfMoney(text));
  if (!correction || correction.isOwed || (correction.party && isOneMore)) return false;
  const { party, date, time, method } = correction;
  const whose = party && (isCorrection || isAtCard || !entry.party) ? openNameAlone(party) : undefined;
  if (whose) {
    askWhose(text, whose, true);
    return true;
  }
  if (ledgerDraft) {
    // Nothing was received tomorrow: that asks for the day.
    const isMeant = isCorrection || correction.amount || method || (isAtCard && !(date && date > today()));
    if (time || !isMeant) return false;
    const offered = choicesFor(ledgerDraft);
    // 40만원, at a card that offers the wages of one day and of both
    const ofSum = offered.filter(({ entry }) => entry.amount === correction.amount);
    const choices = (ofSum[0] ? ofSum : offered).map((way) => ({
      ...way,
      entry: withCorrection(way.entry, correction),
    }));
    // How it was paid says of which kind it is.
    if (choices[1] && method) return false;
    dropWaitingEntry();
    if (choices[1]) askWhatMoney(party ? waysOfParty(choices, party) : choices);
    else
      await executeParsedIntent(
        intent(
          'create_ledger_entry',
          { ledgerEntry: { ...choices[0]!.entry } },
          '📒 고쳐서 다시 적었습니다. 맞는지 확인해 주세요!',
        ),
      );
    conversation.patch({ isAtCard: true });
    return true;
  }
  if (waiting?.type !== 'event' || method || correction.vatMode) return false;
  const { amount, qty } = correction;
  if (amount) return correctPrice(waiting.messageId, asToldBefore(amount, qty), qty);
  const lacksParty = !findMessage(waiting.messageId)?.values['party'];
  if (!isCorrection && !isAtCard && !(party && lacksParty)) return false;
  const { party: former, title = '' } = findMessage(waiting.messageId)?.values ?? {};
  const corrected = { party, date, time, title: party && former && title.replace(former, party) };
  for (const [name, value] of Object.entries(corrected)) if (value) setValue(waiting.messageId, name, value);
  say('cal', [
    '📅 위 카드를 ',
    bold(party ?? date ?? time ?? ''),
    '(으)로 적었습니다. "응"이라고 하시면 등록합니다.',
  ]);
  conversation.patch({ isAtCard: true });
  return true;
}
