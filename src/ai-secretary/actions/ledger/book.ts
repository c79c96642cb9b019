/** Books an entry at once when the words ordered exactly that, and shows its card first otherwise. */

import { visitDepositQuestion } from '../../../calendar/actions/deposit-question';
import { mayChangeMonths } from '../../../calendar/actions/month-question';
import { offerQuestion } from '../../../calendar/actions/stage-question';
import { sameValue } from '../../../core/sync/merge/values';
import { showToast } from '../../../core/toast';
import { closeButtons, conversation, findMessage, say } from '../../conversation';
import type { IntentOf } from '../../intent';
import { checkEntry, correctionBy, createErpLedgerEntryFromAi, totalOf } from '../../money/booking';
import { bold } from '../../parts';
import type { AiLedgerSpec, ButtonActions, Message, ProposedEvent } from '../../types';
import { doCommitEv } from '../events/new-event';
import { renderCommittedCard } from './booked-card';
import {
  askFirst,
  askWhatIsReplaced,
  asSettled,
  cardOf,
  closeCardOf,
  forgetDraft,
  wasBookedMeanwhile,
} from './entry-card';
import { isUnusual } from './entry-facts';
import { noteOnContract } from './hints';
import { askKind, LACKS_DETAILS } from './open-questions';
import { forItsSite, withNamedSite } from './site';

/**
 * Written on the waiting card when its buttons close, both after a typed yes and after a press.
 */
const BOOKED = '✅ 거래내역 반영 완료!';

const EXAMPLE = bold('"OO업체 거래내역에 현수막 50,000원 추가해줘"');

/** Whether the sale is to be booked, though a quote on the calendar may be billed for the same work when it is done. */
async function isBilledOnce(entry: AiLedgerSpec): Promise<boolean> {
  // A correction, or anything that isn't a sale, passes with no question. A new sale is first held
  // against the quotes; a no there ends it before the deposit is asked about.
  const { entryType, editedId, vendorName: party, itemName: text } = entry;
  const isNewSale = entryType === 'sales' && !editedId;
  if (!isNewSale) return true;
  const amount = totalOf(entry);
  const askAboutOffer = offerQuestion({ party, text, amount });
  if (askAboutOffer && !(await askAboutOffer())) return false;
  // A paid sale skips this. For an unpaid one without a deposit question to put, the result is
  // true.
  const askAboutDeposit = entry.paymentStatus === 'unpaid' && visitDepositQuestion(party, amount);
  return !askAboutDeposit || askAboutDeposit();
}

/**
 * Takes a typed order through its gates, from the details it lacks to the site it belongs to. A
 * gate that isn't passed returns its own status text, and nothing has been booked by then.
 */
export async function bookOrder({ params, reply }: IntentOf<'create_ledger_entry'>): Promise<string> {
  const { missing, options } = params;
  if (options) return askKind(params.ledgerEntry, options);
  const checked = checkEntry(params.ledgerEntry);
  // A lack named with the order comes before one found by the check, and an entry that can't be
  // checked at all counts as lacking its party.
  const problem = missing ?? (checked ? checked.problem : 'party');
  if (!checked || problem) {
    const question =
      problem === 'amount'
        ? '추가할 금액을 함께 말씀해 주세요! 예: '
        : '어느 거래처의 거래내역에 추가할까요? 예: ';
    say('guide', reply && missing ? reply : [question, EXAMPLE]);
    return LACKS_DETAILS;
  }
  const draft = conversation.get().ledgerDraft;
  // showCard keeps its draft with autoExecute set, so an equal entry is a yes to the card already
  // shown. It skips the contract, replacement and doubt questions below, which would otherwise
  // show that card again instead of booking.
  const isDraft = draft !== null && sameValue(draft, checked);
  const entry = isDraft ? checked : withNamedSite(checked);
  const { entryType, vendorName, itemName, amount } = entry;
  const contract = entryType === 'sales' && !isDraft && noteOnContract(vendorName, itemName, amount);
  if (contract) return askFirst(entry, contract);
  const replacing = isDraft ? undefined : askWhatIsReplaced(entry);
  if (replacing) return replacing;
  // Two ways lead to a card here: the words didn't order the booking outright, or the entry is new
  // and looks doubtful, such as one for a party that isn't known yet.
  if (!entry.autoExecute || (!isDraft && isUnusual(entry))) return askFirst(entry, reply);
  // cardOf finds a card by the identity of its entry, so it needs the draft itself; the checked
  // entry is only equal to it.
  const shown = isDraft ? cardOf(draft) : undefined;
  const typed = await asSettled(entry, shown);
  if (!typed) return '거래내역 추가 확인 대기';
  // The waiting card may have gone stale since it was shown. It is then redrawn, and the order
  // waits for another yes.
  if (shown && wasBookedMeanwhile(shown.id, typed)) return '거래내역 추가 확인 대기';
  if (!(await isBilledOnce(typed)) || !(await mayChangeMonths(correctionBy(typed))))
    return '거래내역 추가 취소';
  const withSite = await forItsSite(typed);
  if (!withSite) return '거래내역 추가 취소';
  // Cleared before the booking is awaited, so that another yes typed meanwhile finds no draft to
  // confirm.
  conversation.patch({ ledgerDraft: null });
  const booked = await createErpLedgerEntryFromAi(withSite);
  if (booked.ok) {
    // Its card would book it a second time.
    if (isDraft) closeCardOf(draft, BOOKED);
    return renderCommittedCard(booked);
  }
  say('think', `❌ 거래내역 등록 중 오류가 발생했습니다: ${booked.error}`);
  return '거래내역 등록 실패';
}

/**
 * What is only offered, has come in part or has its own cost is a job with its price: the ledger's own entries are none of
 * these.
 */
export const isForCalendar = ({ kind, received, cost }: ButtonActions['bookEntry']) =>
  kind === 'offered' || received !== undefined || cost !== undefined;

/**
 * The whole entry becomes one all-day job with the total as its price. With 100,000 received, the
 * job is unpaid and carries a receipt of 100,000; a received or cost of 0 still makes it a job but
 * adds no such part.
 */
const jobOf = ({ entry, kind, received, cost }: ButtonActions['bookEntry']): ProposedEvent => ({
  date: entry.date,
  time: '09:00',
  isAllDay: true,
  title: entry.itemName,
  party: entry.vendorName,
  amount: totalOf(entry),
  hasVat: true,
  paymentStatus: kind === 'offered' ? 'offer' : 'unpaid',
  ...(received && { receipt: { sum: received } }),
  ...(cost && { cost }),
});

/**
 * Books the way whose button was pressed, with the party, day and site as they now stand on the
 * card. A stop on the way leaves the buttons open for another press.
 */
export async function bookFromCard(way: ButtonActions['bookEntry'], message: Message): Promise<void> {
  const { entry } = way;
  const { id } = message;
  // The draft is the card's first kind of money, whichever is pressed.
  const { ledgerDraft } = conversation.get();
  // forgetDraft compares by identity. When the second kind is pressed, its own entry would not
  // match and the draft would go on waiting; a draft of some other card is left alone.
  const draft = ledgerDraft && cardOf(ledgerDraft)?.id === id ? ledgerDraft : entry;
  if (isForCalendar(way)) {
    if (await doCommitEv({ event: jobOf(way) }, message)) forgetDraft(draft);
    return;
  }
  const typed = await asSettled(entry, findMessage(id));
  // The order counts: the name is settled first, because the repeat check and the questions about
  // quotes and deposits depend on whose entry it is.
  if (!typed || wasBookedMeanwhile(id, typed) || !(await isBilledOnce(typed))) return;
  const withSite = (await mayChangeMonths(correctionBy(typed))) && (await forItsSite(typed));
  if (!withSite) return;
  forgetDraft(draft);
  const booked = await createErpLedgerEntryFromAi(withSite);
  if (!booked.ok) return showToast(`거래내역 등록 실패: ${booked.error}`, 'error');
  // Reached only after success: a failed booking leaves the card's buttons, though the draft is
  // already forgotten.
  closeButtons(id, BOOKED);
  renderCommittedCard(booked);
}
