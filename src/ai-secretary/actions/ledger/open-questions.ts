/** Asks for what an order about money leaves open: how much it is, and what kind of money. */

import { usualVatMode } from '../../../books/documents/carry-over';
import { isSettlement } from '../../../books/documents/directions';
import { isSupplier } from '../../../books/party/directory';
import { NO_CLIENT, NO_SUPPLIER } from '../../../books/party/vendors';
import { isOwed } from '../../../books/rules/claims/instalments';
import { claimOn, computePartyCurrentUnpaid } from '../../../books/rules/ledger/ledgers';
import type { MoneyOption } from '../../../books/titles/money';
import { hasProduct } from '../../../books/titles/priced-parts';
import { formatWon } from '../../../core/values/money';
import { say } from '../../conversation';
import type { IntentOf } from '../../intent';
import { BROUGHT_ALONG } from '../../language/ledger/entry';
import { ENTRY_TYPES } from '../../language/ledger/kinds';
import { checkEntry } from '../../money/booking';
import { bold } from '../../parts';
import type { AiLedgerSpec } from '../../types';
import { askFirst, askWhatMoney } from './entry-card';
import { KINDS } from './entry-facts';
import { noteOnContract } from './hints';
import { withNamedSite } from './site';

/** A question was asked: the next words may be its answer. */
export const LACKS_DETAILS = '거래내역 추가 정보 부족';

/**
 * Only a balance that is open on one side alone can be the one that was settled. Money that was sent to a client settles
 * nothing that he owes.
 */
export function settleParty({ params }: IntentOf<'settle_party'>): string {
  const { vendorName, isAll, amount, date, paymentMethod, role } = params;
  const owed = role === 'payee' ? 0 : computePartyCurrentUnpaid(vendorName, true);
  const owing = role === 'payer' ? 0 : computePartyCurrentUnpaid(vendorName, false);
  if (!owed && !owing) {
    const none = role === 'payee' ? '에 줄 돈은' : role ? '에서 받을 돈은' : '에는 남은 미수·미지급 잔액이';
    say('idle', [
      '📒 ',
      bold(`[${vendorName}]`),
      `${none} 없습니다. 금액을 함께 말씀해 주시면 등록해 드릴게요.`,
    ]);
    return LACKS_DETAILS;
  }
  const entryType = owed ? 'collection' : 'payment';
  const { balance } = KINDS[entryType];
  const isWhole = !amount || amount === (owed || owing);
  const entry =
    (isAll || amount) &&
    !(owed && owing) &&
    checkEntry({
      entryType,
      vendorName,
      amount: amount ?? (owed || owing),
      paymentMethod,
      ...(isWhole && { paysAll: true }),
      ...(date && { date }),
    });
  if (entry && !entry.problem)
    return askFirst(
      entry,
      `📒 ${balance} ${isWhole ? '전액으로' : '일부로'} 적었습니다. 맞는지 확인해 주세요!`,
    );
  say('guide', [
    '💵 얼마인가요? ',
    bold(`[${vendorName}]`),
    ` 현재 ${balance}은 `,
    bold(formatWon(owed || owing!)),
    '입니다. 금액만 말씀하셔도 됩니다.',
  ]);
  return LACKS_DETAILS;
}

/** The entry that it would be, were it known that the money is of this kind. */
function entryFor(
  { kind, sum, party, received, isRest }: MoneyOption,
  request: Partial<AiLedgerSpec>,
): AiLedgerSpec | undefined {
  const { itemName: said = '', vendorName: client = '', paymentStatus, memo: site = '' } = request;
  // 통장 보니까 들어와 있었네: money for what is in the books is for nothing new.
  const itemName = isSettlement(ENTRY_TYPES[kind]) && !hasProduct(said) ? '' : said;
  const isSpent = kind === 'spent';
  const isUntaxed = request.vatMode === 'none' || usualVatMode(party, false, [itemName]) === 'none';
  // What a client's job takes was bought from somebody else.
  const isForJob = isSpent && !party;
  const isOwed =
    ['billed', 'offered', 'carried'].includes(kind) ||
    (isSpent && (received !== undefined || (!isForJob && paymentStatus === 'unpaid')));
  const isOfCarried = kind === 'carried';
  const entry = checkEntry({
    ...request,
    entryType: isOfCarried && isSupplier(party) ? 'purchase' : ENTRY_TYPES[kind],
    vendorName: party || (isSpent ? NO_SUPPLIER : NO_CLIENT),
    itemName: isOfCarried ? BROUGHT_ALONG : isForJob ? `${client} ${itemName}`.trim() : itemName,
    // Only what was bought is for somebody else's job.
    memo: isSpent && party !== site ? site : '',
    amount: sum,
    vatMode: isSpent && isUntaxed ? 'none' : 'inclusive',
    paymentStatus: isOwed ? 'unpaid' : 'paid',
    ...((isSpent || isRest) && received && { paid: received }),
    paymentMethod: isOwed ? '외상' : request.paymentMethod,
    autoExecute: false,
  });
  return entry && withNamedSite(entry);
}

export const waysToBook = (request: Partial<AiLedgerSpec>, options: readonly MoneyOption[]) =>
  options.flatMap((option) => {
    const entry = entryFor(option, request);
    const { kind, received, cost, isRest } = option;
    if (!entry) return [];
    if (isRest) return { entry, kind, isRest };
    return { entry, kind, ...(received && kind !== 'spent' && { received }), ...(cost && { cost }) };
  });

/** 옥상방수 이정호 170만: a press tells what the money is, and books it. */
export function askKind(request: Partial<AiLedgerSpec>, options: readonly MoneyOption[]): string {
  const [{ party, sum }, other] = options as [MoneyOption, MoneyOption?];
  const [certain] = other ? [] : waysToBook(request, options);
  if (certain) return askFirst(certain.entry, '');
  // Just what is owed is no further stage.
  const note = isOwed(claimOn(party), sum) ? '' : noteOnContract(party, request.itemName ?? '', sum);
  return askWhatMoney(waysToBook(request, options), note);
}
