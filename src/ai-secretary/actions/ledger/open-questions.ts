/** Asks for what an order about money leaves open: whose it is, how much, and whether it has moved. */

import { isUntaxedCost, isWages } from '../../../books/documents/carry-over';
import { isSalesDirection, isSettlement } from '../../../books/documents/directions';
import { NO_SUPPLIER } from '../../../books/party/vendors';
import { computePartyCurrentUnpaid } from '../../../books/rules/ledger/ledgers';
import type { MoneyOption } from '../../../books/titles/money';
import { namesJobCost } from '../../../books/titles/own-spending';
import { labelsOf } from '../../../calendar/automatics/money-choice';
import { formatWon } from '../../../core/values/money';
import { closeButtons, conversation, say } from '../../conversation';
import type { IntentOf } from '../../intent';
import { BROUGHT_ALONG } from '../../language/ledger/entry';
import { DEFAULT_ITEMS } from '../../language/ledger/kinds';
import { ENTRY_TYPES } from '../../language/notes';
import { checkEntry } from '../../money/booking';
import { bold, buttons, paragraph } from '../../parts';
import type { AiLedgerSpec, Message } from '../../types';
import { askFirst } from './entry-card';
import { KINDS, whoseMoney } from './entry-facts';
import { noteOnContract } from './hints';

/** A question was asked: the next words may be its answer. */
export const LACKS_DETAILS = '거래내역 추가 정보 부족';

/** Only a balance that is open on one side alone can be the one that was settled. */
export function settleParty({ params }: IntentOf<'settle_party'>): string {
  const { vendorName, isAll, date, paymentMethod } = params;
  const [owed, owing] = [true, false].map((isSales) => computePartyCurrentUnpaid(vendorName, isSales));
  if (!owed && !owing) {
    say('idle', [
      '📒 ',
      bold(`[${vendorName}]`),
      '에는 남은 미수·미지급 잔액이 없습니다. 금액을 함께 말씀해 주시면 등록해 드릴게요.',
    ]);
    return LACKS_DETAILS;
  }
  const entryType = owed ? 'collection' : 'payment';
  const { balance } = KINDS[entryType];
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
export function askDirection(income: AiLedgerSpec): string {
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
export function askStatus(open: AiLedgerSpec, paysOpen: boolean): string {
  const isSales = isSalesDirection(open.entryType);
  const entryType = isSales ? 'collection' : 'payment';
  const settled: AiLedgerSpec = paysOpen
    ? { ...open, entryType, itemName: DEFAULT_ITEMS[entryType], paymentStatus: 'paid' }
    : { ...open, paymentStatus: 'paid', vatMode: open.vatMode === 'auto' ? 'inclusive' : open.vatMode };
  const paymentMethod = open.paymentMethod === '외상' ? '계좌이체' : open.paymentMethod;
  return askWhich([
    { ...settled, paymentMethod },
    { ...open, paymentMethod: '외상' },
    ...(isSales && namesJobCost(open.itemName) ? [asCost({ ...open, paymentMethod })] : []),
  ]);
}

/** 주유소에서 8만원 넣음: of money that came, somebody would be named. */
export function askIfSpent(entry: AiLedgerSpec): string {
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
export function askWhatMoney(
  { date, itemName, paymentMethod }: Partial<AiLedgerSpec>,
  options: readonly MoneyOption[],
): string {
  const labels = labelsOf(options);
  const [{ party: client, sum: amount }] = options as [MoneyOption];
  const contract = noteOnContract(client, itemName ?? '', amount);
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
        const entry = entryOf(option);
        return entry ? { label: labels[at]!, action: 'proposeEntry' as const, args: { entry } } : [];
      }),
    ),
  ]);
  return LACKS_DETAILS;
}

function askWhich(entries: readonly AiLedgerSpec[]): string {
  const { vendorName, amount } = entries[0]!;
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

export function proposeChosen({ entry }: { entry: AiLedgerSpec }, { id }: Message): void {
  closeButtons(id, whoseMoney(entry).text);
  askFirst(entry, '');
  conversation.patch({ incomplete: '', isAtCard: true, told: null });
}
