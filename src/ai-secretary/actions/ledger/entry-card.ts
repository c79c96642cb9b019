/** The card of an entry that waits to be booked: its party and day can be changed, and it can be dropped. */

import { isSalesDirection } from '../../../books/documents/directions';
import { isNoParty } from '../../../books/party/vendors';
import { isOwed } from '../../../books/rules/claims/instalments';
import { getLedgerData } from '../../../books/rules/classify';
import { claimOn, computePartyCurrentUnpaid } from '../../../books/rules/ledger/ledgers';
import { purposesOf } from '../../../books/rules/purpose';
import { hasToPay } from '../../../books/titles/settled-debt';
import { payerOf } from '../../../calendar/actions/party-question';
import { labelsOf } from '../../../calendar/automatics/money-choice';
import { sameValue } from '../../../core/sync/merge/values';
import { formatWon } from '../../../core/values/money';
import { inBrackets } from '../../../core/values/text';
import { payOpenBill } from '../../../giro/operations';
import {
  asToldBefore,
  buttonsOn,
  changeMessage,
  closeButtons,
  conversation,
  findMessage,
  noteOnReplaced,
  rememberContext,
  say,
} from '../../conversation';
import type { Correction } from '../../language/corrections';
import { DEFAULT_ITEMS } from '../../language/ledger/kinds';
import { isDay } from '../../language/values';
import { dayInBooks, totalOf } from '../../money/booking';
import { getKnownVendorList } from '../../money/parties';
import { button, buttons, paragraph } from '../../parts';
import type { AiLedgerSpec, Block, ButtonActions, Message, MessageButton } from '../../types';
import { partyOfCard } from '../../whose-order';
import { billOf, factsOf, paysTooMuch } from './entry-facts';

const DROPPED = '취소되었습니다.';

/** A way in which a card's money can be booked. */
type Choice = ButtonActions['bookEntry'];

const choicesOn = (card: Pick<Message, 'blocks'> | undefined): Choice[] =>
  buttonsOn(card).flatMap((each) => (each.action === 'bookEntry' ? each.args : []));

const BOOKS = { action: 'bookEntry', busyLabel: '⏳ 등록 중...' } as const;

/**
 * One button books a certain entry. Where only the user knows what the money is, each kind has its own. `shown` are the
 * entries as the card tells them.
 */
function buttonsFor(choices: readonly Choice[], shown = choices.map(({ entry }) => entry)): Block {
  const [first, other] = choices as [Choice, Choice?];
  const bill = shown.map(billOf).find(Boolean);
  const others: MessageButton[] = [
    ...(bill ? [button('납부완료로 바꾸기', 'payBill', { id: bill.id, entry: first.entry }, 'confirm')] : []),
    button(other ? '적지 않음' : '취소', 'dropEntry', { entry: first.entry }, 'ghost'),
  ];
  if (!other) {
    const label = first.entry.editedId ? '✅ 이대로 고치기' : '✅ 거래내역에 바로 등록';
    return buttons({ ...BOOKS, label, look: 'confirm', args: first }, ...others);
  }
  if (first.entry.editedId)
    return buttons(
      { ...BOOKS, label: '✅ 이 문서로 바꾸기', look: 'confirm', args: first },
      { ...BOOKS, label: '다른 거래로 등록', args: other },
      ...others,
    );
  const options = choices.map(({ entry: _, ...way }, at) => ({
    ...way,
    kind: way.kind!,
    sum: totalOf(shown[at]!),
    party: shown[at]!.vendorName,
  }));
  const labels = labelsOf(options);
  // 계약금 10만원 보내옴: by two ways it is the same advance.
  const ways = labels.flatMap((label, at): MessageButton | [] =>
    labels.indexOf(label) === at ? { ...BOOKS, label, args: choices[at]! } : [],
  );
  return buttons(...ways, ...others);
}

/** For whose job it was bought. */
const siteOf = ({ entryType, memo }: AiLedgerSpec) => (entryType === 'purchase' ? memo : '');

function showCard(ways: readonly Choice[], reply: string): string {
  const choices = ways.map((way) => ({ ...way, entry: { ...way.entry, autoExecute: true } }));
  const [{ entry }, other] = choices as [Choice, Choice?];
  const { vendorName, date, amount } = entry;
  const draft = conversation.get().ledgerDraft;
  // Told twice, it is one entry.
  if (draft && sameValue(draft, entry)) dropWaitingEntry();
  rememberContext({ lastVendor: vendorName });
  const note = noteOnReplaced(true);
  // "등록해줘" means this card now, and not an older one.
  conversation.patch({ ledgerDraft: entry, waiting: null });
  const site = choices.map((choice) => siteOf(choice.entry)).find(Boolean);
  const blocks: Block[] = [
    ...note,
    paragraph(reply),
    {
      kind: 'fields',
      fields: [
        { name: 'party', type: 'text', label: '거래처' },
        { name: 'date', type: 'date', label: '일자' },
        ...(site ? [{ name: 'site', type: 'text', label: '연결 현장' } as const] : []),
      ],
      rows: factsOf(choices.map((choice) => choice.entry)),
    },
    buttonsFor(choices),
  ];
  const party = other && isNoParty(vendorName) ? '' : vendorName;
  say('guide', blocks, { values: { party, date, ...(site && { site }) } });
  return `거래내역 추가 확인 대기 [${vendorName} / ${entry.itemName} / ${formatWon(amount)}]`;
}

const COST_OF_NOBODY =
  '💸 쓴 돈으로 적습니다. 어디에 쓰셨나요? 가게나 받는 분의 이름을 말씀하시거나 거래처 칸에 적어 주세요. 없으면 그대로 등록하셔도 됩니다.';
const tellNewParty = (name: string) =>
  `📒 처음 보는 거래처라 [${name}]을(를) 새로 등록하면서 기장합니다. 이름이 맞는지 확인해 주세요!`;

export function askFirst(entry: AiLedgerSpec, reply: string): string {
  const { vendorName, entryType } = entry;
  const ofNobody = isSalesDirection(entryType)
    ? '📒 거래처 없이 적습니다. 누구의 일인지 남기시려면 거래처 칸을 고치고 등록해 주세요.'
    : COST_OF_NOBODY;
  const isKnown = getKnownVendorList().includes(vendorName);
  const question = isKnown ? '📒 아래 내용으로 거래내역(장부)에 등록할까요?' : tellNewParty(vendorName);
  return showCard([{ entry }], reply || (isNoParty(vendorName) ? ofNobody : question));
}

/** A pasted bill may be that of a purchase which was noted from words. */
export function askWhatIsReplaced(entry: AiLedgerSpec): string | undefined {
  const { vendorName: party, date, itemName: work, entryType } = entry;
  if (!entry.hasPaper || entryType !== 'purchase') return undefined;
  const bill = {
    party,
    date,
    work,
    sum: totalOf(entry),
    isSales: false,
    isMoved: false,
    isPaper: true,
  } as const;
  const [purpose] = purposesOf({ ...bill, names: 'goods' });
  if (purpose?.is !== 'replaces' && purpose?.is !== 'noted') return undefined;
  const { id, date: day, title, totalAmount, unpaidAmount, rawEvent } = purpose.row;
  if (unpaidAmount !== totalAmount) return undefined;
  const memo = entry.memo || (getLedgerData(rawEvent).projectMemo ?? '');
  return showCard(
    [{ entry: { ...entry, memo, editedId: id } }, { entry }],
    `📒 ${day} ${inBrackets(title)} ${formatWon(totalAmount)}이 외상으로 적혀 있습니다. 같은 일이면 이 문서로 바꿔 주세요.`,
  );
}

/** Only the user knows what the money is: the likeliest comes first. */
export function askWhatMoney(choices: readonly Choice[], note = ''): string {
  const { vendorName } = choices[0]!.entry;
  const isOfNobody = isNoParty(vendorName);
  const isNew = !isOfNobody && !getKnownVendorList().includes(vendorName);
  const lines = [
    note,
    '💰 금액을 어떻게 적을까요?',
    isNew && `처음 보는 거래처라 [${vendorName}]을(를) 새로 등록합니다.`,
    isOfNobody && '누구의 돈인지는 거래처 칸에 적어 주세요.',
  ];
  return showCard(choices, lines.filter(Boolean).join('\n'));
}

/** The card of a draft that was confirmed or dropped by a typed word. */
export const cardOf = (draft: AiLedgerSpec) =>
  conversation.get().messages.find((message) => choicesOn(message).some(({ entry }) => entry === draft));
/** More than one where the card leaves open what the money is. */
export const choicesFor = (draft: AiLedgerSpec | null) => (draft ? choicesOn(cardOf(draft)) : []);
export function closeCardOf(draft: AiLedgerSpec, text: string): void {
  const card = cardOf(draft);
  if (card) closeButtons(card.id, text);
}

/** All that is open with another party is another sum. */
const forParty = (entry: AiLedgerSpec, vendorName: string): AiLedgerSpec => ({
  ...entry,
  vendorName,
  amount: entry.paysAll
    ? computePartyCurrentUnpaid(vendorName, isSalesDirection(entry.entryType))
    : entry.amount,
});

/**
 * With the party, the day and the site that the user has typed into the card. Until then each kind has the party that it
 * is likely for, and a new name, which the card says it will add, is whoever the money is from or for.
 */
function asTyped(entry: AiLedgerSpec, card: Pick<Message, 'values' | 'blocks'> | undefined): AiLedgerSpec {
  const { party = '', date, site } = card?.values ?? {};
  const isNewName = isNoParty(entry.vendorName) && !getKnownVendorList().includes(party.trim());
  const isTyped = party.trim() && (isNewName || party.trim() !== choicesOn(card)[0]?.entry.vendorName);
  return forParty(
    {
      ...entry,
      date: isDay(date) ? date : entry.date,
      ...(site !== undefined && siteOf(entry) && { memo: site.trim() }),
    },
    isTyped ? party.trim() : entry.vendorName,
  );
}

/** The same, once it is settled whose the typed name is. */
export async function asSettled(
  entry: AiLedgerSpec,
  card: Pick<Message, 'values' | 'blocks'> | undefined,
): Promise<AiLedgerSpec | undefined> {
  const typed = asTyped(entry, card);
  const party = await partyOfCard(typed.vendorName, entry.vendorName);
  if (party === undefined) return undefined;
  const isNewCollection = entry.entryType === 'collection' && !entry.editedId && !entry.paysAll;
  const payer = isNewCollection ? await payerOf(party, entry.amount) : party;
  return payer === undefined ? undefined : forParty(typed, payer);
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
  { amount, qty, party = '', date = '', method, vatMode, isOwed, hasMoved }: Correction,
): AiLedgerSpec {
  const corrected: AiLedgerSpec = {
    ...entry,
    ...(amount && { amount: asToldBefore(amount, qty), paysAll: false }),
    ...(qty && { qty }),
    ...((method || (hasMoved && entry.paymentStatus === 'unpaid')) && paidBy(method ?? '', entry)),
    ...(vatMode && { vatMode }),
    ...(isOwed && { paymentStatus: 'unpaid', paymentMethod: '외상' }),
  };
  return { ...asTyped(corrected, { values: { party, date }, blocks: [] }), autoExecute: false };
}

/** Money that has come from whoever owes just that, or that was for no certain work, most likely pays the debt. */
function paysDebt({ itemName, amount }: AiLedgerSpec, party: string): boolean {
  const isOfGoods = itemName !== '' && !Object.values(DEFAULT_ITEMS).includes(itemName);
  return isOwed(claimOn(party), amount) || (!isOfGoods && hasToPay(party));
}

/** What the money may be, now that it has come from another party than was read. */
export function waysOfParty(choices: readonly Choice[], party: string): Choice[] {
  const made = choices.filter(({ isForDebt }) => !isForDebt);
  const sale = made.find(
    ({ entry, kind }) =>
      entry.entryType === 'sales' && entry.paymentStatus === 'paid' && (!kind || kind === 'paid'),
  );
  if (!sale || sale.entry.editedId || !paysDebt(sale.entry, party)) return made;
  const entry = { ...sale.entry, entryType: 'collection', itemName: DEFAULT_ITEMS.collection } as const;
  const received = made.find(({ kind }) => kind === 'received') ?? {
    entry,
    kind: 'received',
    isForDebt: true,
  };
  return [
    received,
    ...made.filter((way) => way !== received).map((way) => ({ kind: 'paid' as const, ...way })),
  ];
}

/** Another party has another balance, may have its VAT on top, and may have paid what it owes. */
export function followTypedParty(messageId: string): void {
  const before = choicesOn(findMessage(messageId));
  const [first] = before;
  if (!first) return;
  changeMessage(messageId, (message) => {
    const party = asTyped(first.entry, message).vendorName;
    const choices = party === first.entry.vendorName ? before : waysOfParty(before, party);
    const shown = choices.map(({ entry }) => asTyped(entry, message));
    const rows = factsOf(shown);
    return {
      blocks: message.blocks.map((block) => {
        if (block.kind === 'fields') return { ...block, rows };
        return block.kind === 'buttons' && choicesOn({ blocks: [block] })[0]
          ? buttonsFor(choices, shown)
          : block;
      }),
    };
  });
  // "등록해줘" means the likeliest.
  const { ledgerDraft } = conversation.get();
  const [likeliest] = choicesOn(findMessage(messageId));
  if (before.some(({ entry }) => entry === ledgerDraft))
    conversation.patch({ ledgerDraft: likeliest!.entry });
}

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

/** The money was for a bill that waits in the centre: booked as well, it would count twice. */
export async function payWaitingBill({ id, entry }: ButtonActions['payBill'], card: Message): Promise<void> {
  const { date } = asTyped(entry, findMessage(card.id));
  const outcome = await payOpenBill(id, date);
  if (!outcome || outcome === 'failed') return;
  forgetDraft(entry);
  closeButtons(card.id, '✅ 고지서를 납부완료로 바꿨습니다.');
}

/** The user has typed a no. */
export function dropWaitingEntry(): void {
  const { ledgerDraft } = conversation.get();
  if (!ledgerDraft) return;
  forgetDraft(ledgerDraft);
  closeCardOf(ledgerDraft, DROPPED);
}
