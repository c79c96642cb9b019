/** The card of an entry that waits to be booked: its party and day can be changed, and it can be dropped. */

import { isSalesDirection } from '../../../books/documents/directions';
import { isNoParty } from '../../../books/party/vendors';
import { computePartyCurrentUnpaid } from '../../../books/rules/ledger/ledgers';
import { sameValue } from '../../../core/sync/merge/values';
import { formatWon } from '../../../core/values/money';
import {
  asToldBefore,
  changeMessage,
  closeButtons,
  conversation,
  findMessage,
  noteOnReplaced,
  rememberContext,
  say,
} from '../../conversation';
import type { Correction } from '../../language/corrections';
import { tellNewParty } from '../../language/ledger/incomplete-orders';
import { COST_OF_NOBODY } from '../../language/ledger/spending';
import { isDay } from '../../language/values';
import { dayInBooks } from '../../money/booking';
import { getKnownVendorList } from '../../money/parties';
import { buttons, paragraph } from '../../parts';
import type { AiLedgerSpec, Block, Message } from '../../types';
import { partyOfCard } from '../../whose-order';
import { factsOf, paysTooMuch } from './entry-facts';

const DROPPED = '취소되었습니다.';

export function askFirst(entry: AiLedgerSpec, reply: string): string {
  const { vendorName, date, amount } = entry;
  const confirmed = { ...entry, autoExecute: true };
  const draft = conversation.get().ledgerDraft;
  // Told twice, it is one entry.
  if (draft && sameValue(draft, confirmed)) dropWaitingEntry();
  rememberContext({ lastVendor: vendorName });
  const note = noteOnReplaced(true);
  const isKnown = getKnownVendorList().includes(vendorName);
  // "등록해줘" means this card now, and not an older one.
  conversation.patch({ ledgerDraft: confirmed, waiting: null });
  const blocks: Block[] = [
    ...note,
    paragraph(
      reply ||
        (isNoParty(vendorName)
          ? isSalesDirection(entry.entryType)
            ? '📒 거래처 없이 적습니다. 누구의 일인지 남기시려면 거래처 칸을 고치고 등록해 주세요.'
            : COST_OF_NOBODY
          : isKnown
            ? '📒 아래 내용으로 거래내역(장부)에 등록할까요?'
            : tellNewParty(vendorName)),
    ),
    {
      kind: 'fields',
      fields: [
        { name: 'party', type: 'text', label: '거래처' },
        { name: 'date', type: 'date', label: '일자' },
      ],
      rows: factsOf(entry),
    },
    buttons(
      {
        label: entry.editedId ? '✅ 이대로 고치기' : '✅ 거래내역에 바로 등록',
        look: 'confirm',
        busyLabel: '⏳ 등록 중...',
        action: 'bookEntry',
        args: { entry: confirmed },
      },
      { label: '취소', look: 'ghost', action: 'dropEntry', args: { entry: confirmed } },
    ),
  ];
  say('guide', blocks, { values: { party: vendorName, date } });
  return `거래내역 추가 확인 대기 [${vendorName} / ${entry.itemName} / ${formatWon(amount)}]`;
}

/** The card of a draft that was confirmed or dropped by a typed word. */
export const cardOf = (draft: AiLedgerSpec) =>
  conversation
    .get()
    .messages.find(({ blocks }) =>
      blocks.some(
        (block) =>
          block.kind === 'buttons' &&
          block.buttons.some((button) => button.action === 'bookEntry' && button.args.entry === draft),
      ),
    );
export function closeCardOf(draft: AiLedgerSpec, text: string): void {
  const card = cardOf(draft);
  if (card) closeButtons(card.id, text);
}

/** With the party and the day that the user has typed into the card. */
function asTyped(entry: AiLedgerSpec, card: Pick<Message, 'values'> | undefined): AiLedgerSpec {
  const { party, date } = card?.values ?? {};
  const vendorName = party?.trim() || entry.vendorName;
  const amount = entry.paysAll
    ? computePartyCurrentUnpaid(vendorName, isSalesDirection(entry.entryType))
    : entry.amount;
  return { ...entry, vendorName, amount, date: isDay(date) ? date : entry.date };
}

/** The same, once it is settled whose the typed name is. */
export async function asSettled(
  entry: AiLedgerSpec,
  card: Pick<Message, 'values'> | undefined,
): Promise<AiLedgerSpec | undefined> {
  const typed = asTyped(entry, card);
  const party = await partyOfCard(typed.vendorName, entry.vendorName);
  return party === undefined ? undefined : asTyped(entry, { values: { ...card?.values, party } });
}

/** As if the way of paying had been said with the order. */
const paidBy = (paymentMethod: string, { vatMode }: AiLedgerSpec): Partial<AiLedgerSpec> => ({
  paymentMethod,
  paymentStatus: 'paid',
  vatMode: vatMode === 'auto' ? 'inclusive' : vatMode,
});

/** The entry as the user has corrected it, for another card. */
export function withCorrection(
  entry: AiLedgerSpec,
  { amount, party = '', date = '', method, vatMode }: Correction,
): AiLedgerSpec {
  const corrected: AiLedgerSpec = {
    ...entry,
    ...(amount && { amount: asToldBefore(amount), paysAll: false }),
    ...(method && paidBy(method, entry)),
    ...(vatMode && { vatMode }),
  };
  return { ...asTyped(corrected, { values: { party, date } }), autoExecute: false };
}

/** Another party has another balance, and may have its VAT on top. */
export const followTypedParty = (messageId: string): void =>
  changeMessage(messageId, (message) => {
    const buttons = message.blocks.flatMap((block) => (block.kind === 'buttons' ? block.buttons : []));
    const booking = buttons.find((button) => button.action === 'bookEntry');
    if (!booking) return {};
    const rows = factsOf(asTyped(booking.args.entry, message));
    return { blocks: message.blocks.map((block) => (block.kind === 'fields' ? { ...block, rows } : block)) };
  });

/**
 * Whether a colleague has booked the same since the card was shown, or changed the balance that it pays. The card says
 * so now, and waits for another yes.
 */
export function wasBookedMeanwhile(messageId: string, entry: AiLedgerSpec): boolean {
  const facts = () => findMessage(messageId)?.blocks.find((block) => block.kind === 'fields')?.rows;
  const shown = facts();
  followTypedParty(messageId);
  const isRepeated = dayInBooks(entry) !== undefined;
  if (!(isRepeated || entry.paysAll || paysTooMuch(entry)) || sameValue(shown, facts())) return false;
  say('guide', [
    isRepeated
      ? '📒 그 사이 같은 금액이 장부에 등록되어 아직 반영하지 않았습니다. 다른 거래가 맞으면 위 카드의 버튼을 한 번 더 눌러 주세요.'
      : '📒 그 사이 잔액이 바뀌어 아직 반영하지 않았습니다. 위 카드의 금액이 맞으면 버튼을 한 번 더 눌러 주세요.',
  ]);
  return true;
}

export const forgetDraft = (entry: AiLedgerSpec) => {
  if (conversation.get().ledgerDraft === entry) conversation.patch({ ledgerDraft: null });
};

export function dropEntry({ entry }: { entry: AiLedgerSpec }, { id }: Message): void {
  forgetDraft(entry);
  closeButtons(id, DROPPED);
}

/** The user has typed a no. */
export function dropWaitingEntry(): void {
  const { ledgerDraft } = conversation.get();
  if (!ledgerDraft) return;
  forgetDraft(ledgerDraft);
  closeCardOf(ledgerDraft, DROPPED);
}
