/** Books an entry at once when the words ordered exactly that, and shows its card first otherwise. */

import { isUntaxedCost, isWages } from '../../books/documents/carry-over';
import {
  isAdvance,
  isSalesDirection,
  isSettlement,
  SETTLEMENT_KINDS,
} from '../../books/documents/directions';
import { getGiroBillDetails } from '../../books/documents/giro-bill';
import { getClientDirectoryMap, isOnlySupplier } from '../../books/party/directory';
import { ownVatMode } from '../../books/party/master';
import { isNoParty, NO_SUPPLIER, resolveParty } from '../../books/party/vendors';
import { bookForMethod } from '../../books/rules/books';
import { debtorsFor } from '../../books/rules/claims/debtors';
import { claimOn, computePartyCurrentUnpaid, isOnOtherSideOnly } from '../../books/rules/ledger/ledgers';
import { noteOnOpenBill, sameBillElsewhere } from '../../books/rules/repeats';
import { contractOf } from '../../books/titles/contracts';
import type { MoneyOption } from '../../books/titles/money';
import { namesJobCost } from '../../books/titles/own-spending';
import { askIfBookedTwice } from '../../calendar/actions/double-costs';
import { offerQuestion } from '../../calendar/actions/stage-question';
import { labelsOf } from '../../calendar/automatics/money-choice';
import { sameValue } from '../../core/sync/merge/values';
import { showToast } from '../../core/toast';
import { formatWon } from '../../core/values/money';
import { inBrackets } from '../../core/values/text';
import {
  asToldBefore,
  changeMessage,
  closeButtons,
  conversation,
  findMessage,
  noteOnReplaced,
  rememberContext,
  say,
} from '../conversation';
import type { IntentOf } from '../intent';
import type { Correction } from '../language/corrections';
import { BROUGHT_ALONG } from '../language/ledger/entry';
import { tellNewParty } from '../language/ledger/incomplete-orders';
import { DEFAULT_ITEMS } from '../language/ledger/kinds';
import { COST_OF_NOBODY } from '../language/ledger/spending';
import { ENTRY_TYPES } from '../language/notes';
import { isDay } from '../language/values';
import { openBillEvents } from '../money/bills';
import {
  type AiLedgerEntryResult,
  checkEntry,
  createErpLedgerEntryFromAi,
  dayInBooks,
  deleteErpLedgerEntryFromAi,
  toggleErpLedgerCalendarVisibilityFromAi,
  totalOf,
} from '../money/booking';
import { getKnownVendorList } from '../money/parties';
import { bold, buttons, card, paragraph, signedText } from '../parts';
import type { AiLedgerSpec, Block, EntryType, Message, MessageButton, Pill, ScreenKey, Span } from '../types';
import { partyOfCard } from '../whose-order';

interface Kind {
  badge: string;
  balance: string;
  screen: ScreenKey;
}

/**
 * Money that settles a side shares the screen of that side: a collection opens the sales ledger, a
 * payment the purchase ledger. The advances call their balance just 잔액.
 */
const KINDS: Record<EntryType, Kind> = {
  sales: { badge: '📒 출고·매출', balance: '미수잔액', screen: 'sales' },
  purchase: { badge: '📦 입고·매입', balance: '미지급잔액', screen: 'purchase' },
  collection: { badge: '💵 수금·입금', balance: '미수잔액', screen: 'sales' },
  payment: { badge: '💸 지급·출금', balance: '미지급잔액', screen: 'purchase' },
  prepaid_in: { badge: '💰 선입·선수금', balance: '잔액', screen: 'sales' },
  prepaid_out: { badge: '💸 선지급·선급금', balance: '잔액', screen: 'purchase' },
};

const BOOKED = '✅ 거래내역 반영 완료!';
const DROPPED = '취소되었습니다.';

/**
 * The quantity is told from two pieces on: three banners read "현수막 (3EA)", a single one "현수막".
 */
const itemText = ({ itemName, qty }: AiLedgerSpec) => `${itemName}${qty > 1 ? ` (${qty}EA)` : ''}`;

/**
 * Advances are asked about first, so that they keep their own word even where isSettlement holds
 * for them too. What is left are sales and purchases, where the payment status decides.
 */
function paymentWord({ entryType, paymentStatus }: AiLedgerSpec): string {
  if (isAdvance(entryType)) return '향후 자동차감';
  if (isSettlement(entryType)) return '정산완료';
  if (paymentStatus !== 'unpaid') return '완납';
  return entryType === 'sales' ? '미수(외상)' : '미지급(외상)';
}

/**
 * A settlement has one sum and no VAT to split. A sale or purchase shows supply, VAT and total,
 * and names the credit from earlier advances when some was used up.
 */
function amountText({ entry, amounts, creditUsed }: AiLedgerEntryResult) {
  const { entryType, amount } = entry;
  if (isSettlement(entryType))
    return [`• 금액: ${SETTLEMENT_KINDS[entryType].bookedAs}액 `, bold(formatWon(amount))];
  const { supply, vat, total } = amounts;
  return [
    `• 금액: 공급가 ${formatWon(supply)} + 부가세 ${formatWon(vat)} = `,
    bold(formatWon(total)),
    ...(creditUsed ? [` (기존 선입 ${formatWon(creditUsed)} 자동충당!)`] : []),
  ];
}

const calendarPill = (isShown: boolean): Pill =>
  isShown
    ? { text: '📅 달력 함께 표시', tone: 'info' }
    : { text: '📒 장부 전용 · 달력 미표시', tone: 'muted' };

/**
 * The label says what a press will do, while calendarPill says how things stand now, so the two
 * read as opposites for the same isShown.
 */
const calendarButton = (id: string, isShown: boolean): MessageButton => ({
  label: isShown ? '🙈 달력 숨김' : '📅 달력에도 표시',
  look: 'ghost',
  action: 'switchCalendar',
  args: { id },
});

/**
 * Runs after a booking has succeeded, from a typed order as well as from a card's button. It shows
 * the result in the chat and as a toast, and returns one line of summary, which bookOrder hands
 * on.
 */
function renderCommittedCard(booked: AiLedgerEntryResult): string {
  const { entry, event, party, isSales, amounts, balanceBefore, balanceAfter, waits } = booked;
  const { entryType, date, showOnCalendar } = entry;
  const { badge, balance, screen } = KINDS[entryType];
  const tone = isAdvance(entryType) ? 'primary' : 'success';
  // For a sale or purchase the total counts, which is higher than entry.amount when VAT comes on
  // top; a settlement has moved just its amount.
  const sum = isSettlement(entryType) ? entry.amount : amounts.total;
  // An edited entry is not compared with open bills; the empty string leaves that row out of the
  // card below.
  const openBill = entry.editedId ? '' : noteOnOpenBill(event);
  say('hero', [
    paragraph([
      bold(`✅ [${party}] ${entry.editedId ? '거래를 고쳤습니다!' : '거래내역에 실제 반영했습니다!'}`),
    ]),
    {
      ...card(
        `• 일자 / 거래처: ${date} · ${party}`,
        `• 품목 / 적요: ${itemText(entry)}`,
        amountText(booked),
        [
          `• 실제 ${balance}: ${signedText(balanceBefore, isSales)} → `,
          bold(signedText(balanceAfter, isSales), balanceAfter < 0 ? 'primary' : 'danger'),
        ],
        openBill !== '' && ['•', openBill],
      ),
      pills: [{ text: `${badge} · ${paymentWord(entry)}`, tone }, calendarPill(showOnCalendar)],
    },
    buttons(
      { label: '📒 거래처 원장', action: 'openScreen', args: { screen, party } },
      isSales && {
        label: '🧾 거래명세표 PDF',
        look: 'confirm',
        action: 'openDocument',
        args: { party, docType: 'combined_ledger_statement' },
      },
      { label: '✏️ 전표 수정', look: 'ghost', action: 'openVoucher', args: { id: event.id } },
      calendarButton(event.id, showOnCalendar),
      {
        label: '🗑️ 방금 등록 취소',
        look: 'ghost',
        busyLabel: '⏳ 취소 중...',
        action: 'cancelEntry',
        args: { id: event.id, entry },
      },
    ),
  ]);
  const done = entry.editedId ? '(으)로 고쳤습니다!' : ' 실제 반영 완료!';
  showToast(`✅ [${party}] ${badge} ${formatWon(sum)}${done}${waits}`, 'success');
  // Not awaited: the question about a double cost may come later and doesn't hold back the
  // summary.
  void askIfBookedTwice(event);
  return `거래내역 실제 반영 완료 [${party} / ${date} / ${entry.itemName} / ${formatWon(sum)} / 변경 후 ${balance} ${formatWon(balanceAfter)}]`;
}

/** The client's deals tell that VAT comes on top: nobody has set it, and nobody has said it now. */
const raisesSumUnasked = (entry: AiLedgerSpec) =>
  entry.vatMode === 'auto' &&
  totalOf(entry) !== entry.amount &&
  !ownVatMode(resolveParty(entry.vendorName).name);

/**
 * Somebody whom the books don't know, what stands there already, more money than was said or is open, or a sale to
 * somebody who only ever sold to us: one word or digit may be wrong.
 */
function isUnusual(entry: AiLedgerSpec): boolean {
  const { entryType, vendorName, amount } = entry;
  // These three tests hold for advances and settlements too, so they stand before the types part
  // ways.
  if (!getKnownVendorList().includes(vendorName) || dayInBooks(entry) || billOf(entry)) return true;
  const isSales = isSalesDirection(entryType);
  // An advance is paid ahead of what is owed, so there is no open balance to measure it against.
  if (isAdvance(entryType)) return false;
  // Paying exactly what is open is usual: with 100,000 open, 100,000 passes and 100,001 gets a
  // card first.
  if (isSettlement(entryType)) return amount > computePartyCurrentUnpaid(vendorName, isSales);
  return (
    raisesSumUnasked(entry) || (isSales ? isOnlySupplier(vendorName) : isOnOtherSideOnly(vendorName, false))
  );
}

/** 자동차보험 834,000원 납부했어: the bill that waits for just this sum is paid in its own place. */
const billOf = ({ entryType, vendorName, itemName, amount, paymentStatus }: AiLedgerSpec) =>
  entryType === 'purchase' && paymentStatus === 'paid'
    ? openBillEvents(() => true)
        .map((event) => getGiroBillDetails(event))
        .find(
          ({ totalAmount, issuerName, projectMemo }) =>
            totalAmount === amount &&
            // A lunch may cost as much as a fine, but hardly 187,430.
            (amount % 1000 !== 0 || issuerName === vendorName || projectMemo.includes(itemName)),
        )
    : undefined;

/** A bank names who has paid, which is no new client but the person behind one or two. */
function clientsOf(person: string): string[] {
  const directory = getClientDirectoryMap();
  // A name that is itself a client means that client, even if somebody of the same name is the
  // manager of another.
  if (directory.has(person)) return [];
  return [...directory.values()].filter((entry) => entry.manager_name === person).map(({ name }) => name);
}

/** A payment under a name that the books don't know: who owes just this sum. */
const othersWhoOwe = ({ entryType, vendorName, amount }: AiLedgerSpec): string[] =>
  !isSettlement(entryType) || isAdvance(entryType) || resolveParty(vendorName).exists
    ? []
    : debtorsFor(amount, isSalesDirection(entryType))
        .filter(({ isExact }) => isExact)
        .map(({ party }) => party);

/** The same sum under another name, some days before or after: a name on a picture is easily misread. */
const sameElsewhere = (entry: AiLedgerSpec) =>
  isSettlement(entry.entryType) || entry.editedId
    ? undefined
    : sameBillElsewhere(entry.vendorName, isSalesDirection(entry.entryType), {
        date: entry.date,
        sum: totalOf(entry),
      });

/** In an owner's words, so that what was read the wrong way round is seen at a glance. */
export function whoseMoney({ entryType, paymentStatus }: AiLedgerSpec): Span {
  // A settlement is money that has moved, whatever its payment status says. An unpaid sale thus
  // reads 받을 돈 and a collection 받은 돈; an unpaid purchase reads 줄 돈 and a payment 쓴 돈.
  const isOpen = !isSettlement(entryType) && paymentStatus === 'unpaid';
  return isSalesDirection(entryType)
    ? bold(isOpen ? '받을 돈' : '받은 돈', 'success')
    : bold(isOpen ? '줄 돈' : '쓴 돈', 'danger');
}

function claimOf({ vendorName, entryType }: AiLedgerSpec) {
  const { total: open, planned } = claimOn(vendorName, isSalesDirection(entryType));
  // What is planned for later counts as still to be paid: 300,000 open and 200,000 planned leave
  // 500,000.
  return { open, planned, left: open + planned };
}

/** More than is still open: some of it may have been noted before. */
function paysTooMuch(entry: AiLedgerSpec): boolean {
  const { entryType, editedId, amount } = entry;
  const { left } = claimOf(entry);
  // Paying exactly what is left passes, and where nothing is left there is no remainder to compare
  // with. With 500,000 left, a payment of 600,000 is too much, and the card tells the 100,000
  // above it. An edited entry is exempt.
  return isSettlement(entryType) && !isAdvance(entryType) && !editedId && left > 0 && amount > left;
}

/** The facts of an entry that waits to be booked. Balance and VAT are those of its party, which the card can change. */
function factsOf(entry: AiLedgerSpec) {
  const { entryType, vendorName, amount, showOnCalendar, paymentMethod } = entry;
  const { badge, balance } = KINDS[entryType];
  const { open, planned, left } = claimOf(entry);
  // The balance of an edited entry is the one before the change, and the label says so.
  const when = entry.editedId ? '고치기 전' : '현재';
  const clients = clientsOf(vendorName);
  // If the name is a client's manager, that already explains whose money it may be, so the search
  // for others who owe the same sum is left out.
  const others = clients.length ? [] : othersWhoOwe(entry);
  // A bill or a day found here is also what makes isUnusual ask for a card, so the reason for the
  // question stands in its rows.
  const [bill, day, elsewhere] = [billOf(entry), dayInBooks(entry), sameElsewhere(entry)];
  // Rows whose condition fails are false or undefined. Just the rows of the card are returned,
  // because askFirst and followTypedParty put them into a block that has input fields as well.
  return card(
    ['• 구분: ', bold(badge), ` (${showOnCalendar ? '달력 함께 표시' : '달력 미표시 · 장부 전용'})`],
    `• 품목 / 적요: ${itemText(entry)}`,
    [
      '• 금액: ',
      bold(formatWon(amount)),
      ' ',
      whoseMoney(entry),
      ` (${when} ${balance}: ${formatWon(open)}${planned ? ` · 이후 예정 ${formatWon(planned)}` : ''})`,
    ],
    // 220만원 완납, of which 120만원 came before
    paysTooMuch(entry) && [
      '• ',
      bold(
        `남은 금액 ${formatWon(left)}보다 ${formatWon(amount - left)} 많습니다. 전에 적은 돈이 들어 있으면 남은 금액만 적어 주세요.`,
        'danger',
      ),
    ],
    !isSettlement(entryType) &&
      totalOf(entry) !== amount && ['• 부가세 별도: 합계 ', bold(formatWon(totalOf(entry)))],
    isSettlement(entryType)
      ? bookForMethod(paymentMethod, true) !== undefined && `• 결제: ${paymentMethod}`
      : `• 결제: ${paymentWord(entry)}`,
    clients.length > 0 && [
      '• ',
      bold(
        `${vendorName} 님은 ${clients.join(', ')}의 담당자입니다. 그 거래처의 돈이면 거래처를 고쳐 주세요.`,
        'danger',
      ),
    ],
    others.length > 0 && [
      '• ',
      bold(
        `${others.join(', ')}에 ${isSalesDirection(entryType) ? '받을' : '줄'} 돈 ${formatWon(amount)}이 남아 있습니다. 그 거래처의 돈이면 거래처를 고쳐 주세요.`,
        'danger',
      ),
    ],
    bill !== undefined && [
      '• ',
      bold(
        `[${bill.issuerName}] ${formatWon(bill.totalAmount)} 고지서가 미납으로 있습니다. 그 돈이면 등록하지 마시고 지로·공과금 센터에서 납부완료로 바꿔 주세요.`,
        'danger',
      ),
    ],
    elsewhere !== undefined && [
      '• ',
      bold(
        `장부에 [${elsewhere.vendorName}] ${elsewhere.date} ${formatWon(elsewhere.totalAmount)}이 있습니다. 같은 거래면 등록하지 마세요.`,
        'danger',
      ),
    ],
    day !== undefined && [
      '• ',
      bold(`${day}에 같은 금액이 장부에 이미 있습니다. 등록하면 한 번 더 더해집니다.`, 'danger'),
    ],
  ).rows;
}

function askFirst(entry: AiLedgerSpec, reply: string): string {
  const { vendorName, date, amount } = entry;
  // The flag lets a typed yes through the autoExecute test in bookOrder. This one object goes into
  // the draft and into both buttons: cardOf and forgetDraft compare by identity, and a copy would
  // no longer match.
  const confirmed = { ...entry, autoExecute: true };
  const draft = conversation.get().ledgerDraft;
  // Told twice, it is one entry.
  if (draft && sameValue(draft, confirmed)) dropWaitingEntry();
  rememberContext({ lastVendor: vendorName });
  // Asked before the patch below, while an older draft that still waits is in the conversation.
  const note = noteOnReplaced(true);
  const isKnown = getKnownVendorList().includes(vendorName);
  // "등록해줘" means this card now, and not an older one.
  conversation.patch({ ledgerDraft: confirmed, waiting: null });
  // The reply that came with the order goes first. Without one, the text depends on the party:
  // none at all, one that the books know, or a new one.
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
  // The values fill the two input fields. What the user changes there is read back by asTyped,
  // while the entry in the button stays as it was.
  say('guide', blocks, { values: { party: vendorName, date } });
  return `거래내역 추가 확인 대기 [${vendorName} / ${entry.itemName} / ${formatWon(amount)}]`;
}

/** What the ledger's own screen must do. */
export function explainLedger({ params, reply }: IntentOf<'explain_ledger'>): string {
  // The purchase side opens when the order says so, and also for a party that has only ever sold
  // to us, whose sales ledger would be empty.
  const { vendorName: party, isPurchase } = params;
  say('guide', [
    paragraph(reply),
    buttons({
      label: '📒 거래처 원장',
      action: 'openScreen',
      args: { screen: isPurchase || isOnlySupplier(party) ? 'purchase' : 'sales', party },
    }),
  ]);
  return reply;
}

const EXAMPLE = bold('"OO업체 거래내역에 현수막 50,000원 추가해줘"');
/** A question was asked: the next words may be its answer. */
export const LACKS_DETAILS = '거래내역 추가 정보 부족';

/** Only a balance that is open on one side alone can be the one that was settled. */
export function settleParty({ params }: IntentOf<'settle_party'>): string {
  const { vendorName, isAll, date, paymentMethod } = params;
  // The same balance from both sides: first what the party owes the firm, then what the firm owes
  // the party.
  const [owed, owing] = [true, false].map((isSales) => computePartyCurrentUnpaid(vendorName, isSales));
  if (!owed && !owing) {
    say('idle', [
      '📒 ',
      bold(`[${vendorName}]`),
      '에는 남은 미수·미지급 잔액이 없습니다. 금액을 함께 말씀해 주시면 등록해 드릴게요.',
    ]);
    return LACKS_DETAILS;
  }
  // With both sides open, what the client owes goes first, and the question further down names
  // that balance.
  const entryType = owed ? 'collection' : 'payment';
  const { balance } = KINDS[entryType];
  // An entry is made when everything was paid and one side alone is open: 300,000 owed and nothing
  // owing gives a collection of 300,000. With 200,000 owing besides, this is false and the amount
  // is asked for. paysAll lets asTyped take the balance anew when the party changes.
  const entry =
    isAll &&
    !(owed && owing) &&
    checkEntry({
      entryType,
      vendorName,
      amount: owed || owing,
      paymentMethod,
      paysAll: true,
      ...(date && { date }),
    });
  // Even a clear case gets a card, since the amount comes from the books and was not said by the
  // user.
  if (entry && !entry.problem)
    return askFirst(entry, `📒 ${balance} 전액으로 적었습니다. 맞는지 확인해 주세요!`);
  say('guide', [
    '💵 얼마인가요? ',
    bold(`[${vendorName}]`),
    ` 현재 ${balance}은 `,
    bold(formatWon(owed || owing!)),
    '입니다. 금액만 말씀하셔도 됩니다.',
  ]);
  return LACKS_DETAILS;
}

/** 대림LED 모듈 27만원 외상: as a sale, and as what the firm has bought. */
function askDirection(income: AiLedgerSpec): string {
  // The second choice is the same entry as a purchase. An item name that was just the default of
  // the first type becomes the default for purchases, while words the user has said stay. Where a
  // settlement left VAT open, the cost takes the sum with VAT in it.
  const { entryType, itemName, vatMode } = income;
  const cost: AiLedgerSpec = {
    ...income,
    entryType: 'purchase',
    itemName: itemName === DEFAULT_ITEMS[entryType] ? DEFAULT_ITEMS.purchase : itemName,
    vatMode: isSettlement(entryType) && vatMode === 'auto' ? 'inclusive' : vatMode,
  };
  return askWhich([income, cost]);
}

/** 하늘카페 썬팅 자재 12만원: as what the firm has spent on the client's job. */
const asCost = ({ vendorName: client, itemName, ...entry }: AiLedgerSpec): AiLedgerSpec => ({
  ...entry,
  entryType: 'purchase',
  vendorName: NO_SUPPLIER,
  itemName: `${client} ${itemName}`,
  vatMode: isWages(itemName) || isUntaxedCost(itemName) ? 'none' : 'inclusive',
  paymentStatus: 'paid',
});

/** 하늘카페 50만원: as money that has moved, and as what is open now. */
function askStatus(open: AiLedgerSpec, paysOpen: boolean): string {
  // The side stays as it is; what is asked is whether the money has moved.
  const isSales = isSalesDirection(open.entryType);
  const entryType = isSales ? 'collection' : 'payment';
  // Either the money settles what is already open, as a collection or payment under its default
  // item name, or it pays this very sale or purchase at once. In the second case an undecided VAT
  // mode becomes inclusive, since the sum that has moved is the whole sum.
  const settled: AiLedgerSpec = paysOpen
    ? { ...open, entryType, itemName: DEFAULT_ITEMS[entryType], paymentStatus: 'paid' }
    : { ...open, paymentStatus: 'paid', vatMode: open.vatMode === 'auto' ? 'inclusive' : open.vatMode };
  // 외상 can't be the way in which money has moved, so the paid choices fall back to a bank
  // transfer. The open choice below gets 외상 in turn.
  const paymentMethod = open.paymentMethod === '외상' ? '계좌이체' : open.paymentMethod;
  // The third choice, a cost of the client's job, is offered for a sale whose item names such a
  // cost.
  return askWhich([
    { ...settled, paymentMethod },
    { ...open, paymentMethod: '외상' },
    ...(isSales && namesJobCost(open.itemName) ? [asCost({ ...open, paymentMethod })] : []),
  ]);
}

/** 주유소에서 8만원 넣음: of money that came, somebody would be named. */
function askIfSpent(entry: AiLedgerSpec): string {
  // The question and its single button share this word. There is no button for the other
  // direction, because income needs a party that hasn't been named.
  const { text: label } = whoseMoney(entry);
  say('guide', [
    paragraph([
      '📒 ',
      bold(`${entry.itemName} ${formatWon(entry.amount)}`),
      `, ${label}인가요? 받은 돈이면 거래처 이름과 함께 다시 말씀해 주세요.`,
    ]),
    buttons({ label, action: 'proposeEntry', args: { entry } }),
  ]);
  return LACKS_DETAILS;
}

/** 옥상방수 이정호 170만: a press tells what the money is, and nothing is guessed. */
function askWhatMoney(
  { date, itemName, paymentMethod }: Partial<AiLedgerSpec>,
  options: readonly MoneyOption[],
): string {
  const labels = labelsOf(options);
  // The first option gives the client and the sum for the contract note. The list must hold at
  // least one, or this destructuring throws.
  const [{ party: client, sum: amount }] = options as [MoneyOption];
  const contract = noteOnContract(client, itemName ?? '', amount);
  // Turns an option into an entry that is ready for a card. Billed, offered and carried sums are
  // still owed, so they become unpaid and 외상; the others count as paid, in the way that was said.
  // Money received or repaid takes the default item name of its type, and a carried balance its
  // own fixed one.
  const entryOf = ({ kind, sum, party }: MoneyOption) => {
    const entryType = ENTRY_TYPES[kind];
    const isOwed = kind === 'billed' || kind === 'offered' || kind === 'carried';
    const isOfBooks = kind === 'received' || kind === 'repaid';
    return checkEntry({
      entryType,
      vendorName: party || (kind === 'spent' ? NO_SUPPLIER : '미지정 매출처'),
      date,
      itemName: kind === 'carried' ? BROUGHT_ALONG : isOfBooks ? DEFAULT_ITEMS[entryType] : itemName,
      amount: sum,
      vatMode: 'inclusive',
      paymentStatus: isOwed ? 'unpaid' : 'paid',
      paymentMethod: isOwed ? '외상' : paymentMethod,
      autoExecute: false,
    });
  };
  say('guide', [
    ...(contract ? [paragraph(contract)] : []),
    paragraph('💰 금액을 어떻게 적을까요?'),
    buttons(
      ...options.flatMap((option, at) => {
        // checkEntry may give no entry, and such an option gets no button. The labels are looked
        // up by the place in the full list, so those that follow keep their own.
        const entry = entryOf(option);
        return entry ? { label: labels[at]!, action: 'proposeEntry' as const, args: { entry } } : [];
      }),
    ),
  ]);
  return LACKS_DETAILS;
}

function askWhich(entries: readonly AiLedgerSpec[]): string {
  // The heading takes party and amount from the first entry, so the list may not be empty. The
  // first must also be the one that names the client: a choice made by asCost has NO_SUPPLIER as
  // its party.
  const { vendorName, amount } = entries[0]!;
  // The same words serve the question and the buttons: a paid and an unpaid sale ask "받은 돈인가요, 받을
  // 돈인가요?".
  const choices = entries.map((entry) => ({ entry, label: whoseMoney(entry).text }));
  say('guide', [
    paragraph([
      '📒 ',
      bold(`[${vendorName}] ${formatWon(amount)}`),
      `, ${choices.map(({ label }) => `${label}인가요`).join(', ')}?`,
    ]),
    buttons(
      ...choices.map(({ entry, label }) => ({ label, action: 'proposeEntry', args: { entry } }) as const),
    ),
  ]);
  return LACKS_DETAILS;
}

/**
 * The answer to one of the questions above. It still leads to a card and books nothing; the empty
 * reply lets askFirst choose the text by the party.
 */
export function proposeChosen({ entry }: { entry: AiLedgerSpec }, { id }: Message): void {
  closeButtons(id, whoseMoney(entry).text);
  askFirst(entry, '');
  // The press has completed the order, so what was kept of the unfinished one is cleared and the
  // conversation now stands at the card.
  conversation.patch({ incomplete: '', isAtCard: true, told: null });
}

/** For a stage of a contract that was billed as a whole: billed by itself, the client would owe it twice. */
export function noteOnContract(party: string, text: string, amount: number): string {
  // Without a contract the result is an empty string, which callers can test as false.
  const contract = contractOf({ party, text, amount });
  return contract
    ? `📒 [${party}]에는 ${inBrackets(contract.title)} ${formatWon(contract.totalAmount)}이 이미 청구되어 있습니다. 그 일부면 취소하고, 돈이 들어온 날 입금으로 말씀해 주세요.`
    : '';
}

/** Whether the sale is to be booked, though a quote on the calendar may be billed for the same work when it is done. */
async function isBilledOnce(entry: AiLedgerSpec): Promise<boolean> {
  const { entryType, editedId, vendorName: party, itemName: text } = entry;
  // Edits, purchases and settlements pass without a question.
  const isNewSale = entryType === 'sales' && !editedId;
  const ask = isNewSale ? offerQuestion({ party, text, amount: totalOf(entry) }) : undefined;
  // offerQuestion gives a function when there is something to ask. It is called here, and its
  // answer decides whether the booking goes on.
  return !ask || ask();
}

export async function bookOrder({ params, reply }: IntentOf<'create_ledger_entry'>): Promise<string> {
  const entry = checkEntry(params.ledgerEntry);
  const { missing } = params;
  // Comes before the tests of the entry, because askWhatMoney builds its own entries from the
  // options and needs none from here.
  if (missing === 'money') return askWhatMoney(params.ledgerEntry, params.options!);
  // The questions that follow put the entry itself into their buttons, so it has to be free of
  // problems. Otherwise the flow falls through to the request for an amount or a party.
  if (missing === 'cost' && entry && !entry.problem) return askIfSpent(entry);
  if (missing === 'direction' && entry && !entry.problem) return askDirection(entry);
  if ((missing === 'status' || missing === 'payment') && entry && !entry.problem)
    return askStatus(entry, missing === 'payment');
  // What the order is known to lack goes before what checkEntry has found, and no entry at all
  // counts as a missing party.
  const problem = missing ?? (entry ? entry.problem : 'party');
  if (!entry || problem) {
    const question =
      problem === 'amount'
        ? '추가할 금액을 함께 말씀해 주세요! 예: '
        : '어느 거래처의 거래내역에 추가할까요? 예: ';
    // A reply is used when it was written for something missing; for a problem found by
    // checkEntry, the fixed question with its example is shown.
    say('guide', reply && missing ? reply : [question, EXAMPLE]);
    return LACKS_DETAILS;
  }
  const draft = conversation.get().ledgerDraft;
  // Compared by value: a typed yes brings the entry in again through checkEntry, so it can't be
  // counted on to be the draft object itself.
  const isDraft = draft !== null && sameValue(draft, entry);
  const { entryType, vendorName, itemName, amount } = entry;
  // For the confirmed draft the note is left out, or each yes would bring up the same card again.
  const contract = entryType === 'sales' && !isDraft && noteOnContract(vendorName, itemName, amount);
  if (contract) return askFirst(entry, contract);
  // A draft that was confirmed is not tested for being unusual a second time, as the user has seen
  // the reasons on its card. Without autoExecute, though, even an ordinary entry gets a card.
  if (!entry.autoExecute || (!isDraft && isUnusual(entry))) return askFirst(entry, reply);
  // Looked up with the draft and not with the entry, since cardOf matches the object in the
  // button. An order without a card has nothing typed to take over.
  const shown = isDraft ? cardOf(draft) : undefined;
  // From here on the typed party and day count. The three checks stand before the booking because
  // each of them can still stop it.
  const typed = await asSettled(entry, shown);
  if (!typed) return '거래내역 추가 확인 대기';
  if (shown && wasBookedMeanwhile(shown.id, typed)) return '거래내역 추가 확인 대기';
  if (!(await isBilledOnce(typed))) return '거래내역 추가 취소';
  // Cleared before the booking is awaited, so that words typed meanwhile find no draft to confirm.
  conversation.patch({ ledgerDraft: null });
  const booked = await createErpLedgerEntryFromAi(typed);
  if (booked.ok) {
    // Its card would book it a second time.
    if (isDraft) closeCardOf(draft, BOOKED);
    return renderCommittedCard(booked);
  }
  say('think', `❌ 거래내역 등록 중 오류가 발생했습니다: ${booked.error}`);
  return '거래내역 등록 실패';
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
function closeCardOf(draft: AiLedgerSpec, text: string): void {
  // The card is found through its booking button. If there is none with this draft, nothing is
  // closed.
  const card = cardOf(draft);
  if (card) closeButtons(card.id, text);
}

/** With the party and the day that the user has typed into the card. */
function asTyped(entry: AiLedgerSpec, card: Pick<Message, 'values'> | undefined): AiLedgerSpec {
  const { party, date } = card?.values ?? {};
  // A field left blank or with just spaces keeps the party of the entry.
  const vendorName = party?.trim() || entry.vendorName;
  // An entry that pays everything follows the party: 300,000 for one client becomes 120,000 if
  // that is what the newly typed one has open. Other amounts stay as said.
  const amount = entry.paysAll
    ? computePartyCurrentUnpaid(vendorName, isSalesDirection(entry.entryType))
    : entry.amount;
  // A text that isn't a day is passed over in favour of the entry's own date.
  return { ...entry, vendorName, amount, date: isDay(date) ? date : entry.date };
}

/** The same, once it is settled whose the typed name is. */
async function asSettled(
  entry: AiLedgerSpec,
  card: Pick<Message, 'values'> | undefined,
): Promise<AiLedgerSpec | undefined> {
  const typed = asTyped(entry, card);
  // Undefined means that the party wasn't settled, and the callers then stop without booking.
  const party = await partyOfCard(typed.vendorName, entry.vendorName);
  // Applied anew to the original entry, so that the amount of one that pays everything is the
  // balance of the settled party and not of the name as typed. The day from the card is kept.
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
  // Later lines win: a VAT mode that was said replaces the one that paidBy derives from the way of
  // paying. A new amount must switch paysAll off, or asTyped would put the balance back in its
  // place.
  const corrected: AiLedgerSpec = {
    ...entry,
    ...(amount && { amount: asToldBefore(amount), paysAll: false }),
    ...(method && paidBy(method, entry)),
    ...(vatMode && { vatMode }),
  };
  // The correction goes through asTyped like the fields of a card, so blank values change nothing.
  // Without autoExecute it can't be booked before another yes.
  return { ...asTyped(corrected, { values: { party, date } }), autoExecute: false };
}

/** Another party has another balance, and may have its VAT on top. */
export const followTypedParty = (messageId: string): void =>
  changeMessage(messageId, (message) => {
    const buttons = message.blocks.flatMap((block) => (block.kind === 'buttons' ? block.buttons : []));
    const booking = buttons.find((button) => button.action === 'bookEntry');
    // Once the booking button is gone, the card is done with and its facts stay as they were.
    if (!booking) return {};
    // Just the rows are worked out again. The button keeps its entry, because the typed values are
    // laid over it when it is pressed.
    const rows = factsOf(asTyped(booking.args.entry, message));
    return { blocks: message.blocks.map((block) => (block.kind === 'fields' ? { ...block, rows } : block)) };
  });

/**
 * Whether a colleague has booked the same since the card was shown, or changed the balance that it pays. The card says
 * so now, and waits for another yes.
 */
function wasBookedMeanwhile(messageId: string, entry: AiLedgerSpec): boolean {
  // A function, because the rows are read twice: as the user saw them, and after followTypedParty
  // has renewed them.
  const facts = () => findMessage(messageId)?.blocks.find((block) => block.kind === 'fields')?.rows;
  const shown = facts();
  followTypedParty(messageId);
  const isRepeated = dayInBooks(entry) !== undefined;
  // Lets the booking go on when nothing here could have changed, or when the card already shows
  // the present state. If a balance of 300,000 has dropped to 200,000, the first press renews the
  // card and stops; at the second the rows are equal and 200,000 is booked.
  if (!(isRepeated || entry.paysAll || paysTooMuch(entry)) || sameValue(shown, facts())) return false;
  say('guide', [
    isRepeated
      ? '📒 그 사이 같은 금액이 장부에 등록되어 아직 반영하지 않았습니다. 다른 거래가 맞으면 위 카드의 버튼을 한 번 더 눌러 주세요.'
      : '📒 그 사이 잔액이 바뀌어 아직 반영하지 않았습니다. 위 카드의 금액이 맞으면 버튼을 한 번 더 눌러 주세요.',
  ]);
  return true;
}

const forgetDraft = (entry: AiLedgerSpec) => {
  // By identity, so that dealing with an older card leaves a newer draft waiting.
  if (conversation.get().ledgerDraft === entry) conversation.patch({ ledgerDraft: null });
};

export async function bookFromCard({ entry }: { entry: AiLedgerSpec }, { id }: Message): Promise<void> {
  // The message is fetched anew for the values that its fields hold now.
  const typed = await asSettled(entry, findMessage(id));
  // The checks run from left to right and the question about a quote comes last, so it isn't put
  // to the user for an entry that stops earlier.
  if (!typed || wasBookedMeanwhile(id, typed) || !(await isBilledOnce(typed))) return;
  forgetDraft(entry);
  const booked = await createErpLedgerEntryFromAi(typed);
  // After a failure the buttons stay open, and the same card can be pressed again.
  if (!booked.ok) {
    showToast(`거래내역 등록 실패: ${booked.error}`, 'error');
    return;
  }
  closeButtons(id, BOOKED);
  renderCommittedCard(booked);
}

export function dropEntry({ entry }: { entry: AiLedgerSpec }, { id }: Message): void {
  forgetDraft(entry);
  closeButtons(id, DROPPED);
}

/** The user has typed a no. */
export function dropWaitingEntry(): void {
  const { ledgerDraft } = conversation.get();
  if (!ledgerDraft) return;
  // The reference taken above is still needed after the draft is cleared, to find the card whose
  // buttons are to be closed.
  forgetDraft(ledgerDraft);
  closeCardOf(ledgerDraft, DROPPED);
}

export async function cancelBooked(
  { id, entry }: { id: string; entry: AiLedgerSpec },
  message: Message,
): Promise<void> {
  const cancelled = await deleteErpLedgerEntryFromAi(id);
  // If the deletion fails, the entry is still booked, so the card keeps its buttons and just a
  // toast tells of it.
  if (!cancelled.ok) {
    showToast(`취소 실패: ${cancelled.error}`, 'error');
    return;
  }
  const { vendorName, afterBalance } = cancelled;
  // The entry from the button serves to name the right balance; the figure itself comes from the
  // deletion.
  closeButtons(
    message.id,
    `↩️ 방금 등록을 취소(삭제)했습니다. 현재 ${KINDS[entry.entryType].balance}: ${formatWon(afterBalance)}`,
  );
  showToast(`↩️ [${vendorName}] 방금 등록한 거래내역을 취소했습니다.`, 'info');
}

export async function switchCalendar({ id }: { id: string }, message: Message): Promise<void> {
  const isShown = await toggleErpLedgerCalendarVisibilityFromAi(id);
  // Without a new state there is nothing to show, and the card stays as it is.
  if (isShown === undefined) return;
  changeMessage(message.id, ({ blocks }) => ({
    blocks: blocks.map((block) => {
      // The first pill, with badge and payment, is kept and the second is replaced. This relies on
      // the order in which renderCommittedCard sets them.
      if (block.kind === 'card' && block.pills)
        return { ...block, pills: [block.pills[0]!, calendarPill(isShown)] };
      if (block.kind !== 'buttons') return block;
      return {
        ...block,
        buttons: block.buttons.map((button) =>
          button.action === 'switchCalendar' ? calendarButton(id, isShown) : button,
        ),
      };
    }),
  }));
  showToast(
    isShown
      ? '📅 달력 화면에도 함께 표시되도록 변경했습니다.'
      : '🙈 달력에서는 숨기고 거래내역(장부) 전용으로 변경했습니다.',
    'info',
  );
}
