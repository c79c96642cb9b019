/** Whether a text tells of money for what is in the books already: "하늘카페 5만원 현금 받음", "대성목재 45만원 송금". */

import { hasFinancePermission } from '../../core/rights';
import { formatWon } from '../../core/values/money';
import { findAmounts, hasSum } from '../../korean/amounts';
import { readText } from '../../korean/read';
import { wordsLeft } from '../../korean/text';
import { isTrade } from '../../korean/trade-words';
import { findVerbs } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { isSupplier } from '../party/directory';
import type { Claim } from '../rules/claims';
import { claimOn } from '../rules/ledgers';
import { namesCost } from './own-costs';
import { namesJobCost, shopFor } from './own-spending';
import { paymentNotesIn } from './payment-note';
import { namesGoods } from './priced-parts';
import { withoutNames } from './title-client';

/** What the firm owes to whom it buys from. */
export const debtTo = (client: string) => (isSupplier(client) ? claimOn(client, false) : undefined);

/** Just as much is owed, in all or for one purchase. */
export const isBilled = ({ total, open }: Claim, sum: number) =>
  [total, ...open.map(({ amount }) => amount)].includes(sum);

/** "대성목재 세금계산서 45만원 받음": no money has moved. */
export const INVOICE_CAME = new RegExp(
  String.raw`계산서\S*(?:\s\d[\d,.천백십만억원]*)?\s${wordsFor('came')}\S*`,
);

/** "대성목재 45만원 송금" to a supplier who is owed money. Goods that are named are new ones, unless their sum is owed. */
export function tellsOfDebt(title: string, client: string): boolean {
  const [debt, [sum]] = [debtTo(client), findAmounts(title)];
  const isPaid = findVerbs(title.replace(INVOICE_CAME, ' ')).some(
    ({ verb }) => verb === 'pay' || verb === 'receive',
  );
  if (!debt?.total || !sum || !isPaid) return false;
  return isBilled(debt, sum.value) || !namesGoods(withoutNames(wordsLeft(title, [sum])));
}

/** The client has something to pay, be it for work that is planned for later: most pay a part of it before. */
export function hasToPay(client: string): boolean {
  const { balance, planned } = claimOn(client);
  return balance > 0 || planned > 0;
}

/** "하늘카페 목수 2품 56만원 송금": of whom or what a job takes, the firm may have paid it. */
export const mayBePaidByUs = (title: string) =>
  !/받|입금|들어|잔금|대금|외상/.test(title) &&
  (namesCost(title) ||
    withoutNames(wordsLeft(title, findAmounts(title)))
      .split(/\s+/)
      .some((word) => namesJobCost(word) || isTrade(word)));

/** "하늘카페 5만원 현금 받음", while the client has something to pay: it is a payment, and no job's. A deposit always is. */
export const tellsOfCollection = (title: string, client: string) =>
  !mayBePaidByUs(title) &&
  !shopFor(client, wordsLeft(title, findAmounts(title))) &&
  paymentNotesIn(title, readText(title).spans).some(({ says }) => says === 'come') &&
  (hasToPay(client) || findAmounts(title).some(({ role }) => role === 'deposit'));

/** What the client has to pay, be it for work that is still to come. */
function openClaimOf(client: string): string {
  const { total, planned } = claimOn(client);
  return total ? `미수 ${formatWon(total)}` : planned > 0 ? `이후 예정 ${formatWon(planned)}` : '';
}

/** "김사장 잔금 받음", "최영수 썬팅값 들어옴": only money is called so, where "시안 받음" tells of none. */
const REST_HAS_COME = new RegExp(
  String.raw`(?:나머지|${wordsFor('rest', 'interim')}|남은\s?[돈거것]|[가-힣]값)[은을]?\s?(?:(?:다|전부|모두|현금)\s?)?(?:${wordsFor('came')}|받아)`,
);

/** "하늘카페 잔금 완납" books nothing, though a debt is open: how much has come in only the user knows. */
export const lacksReceivedSum = (line: string, client: string): boolean =>
  client !== '' &&
  !hasSum(line) &&
  hasFinancePermission() &&
  openClaimOf(client) !== '' &&
  (REST_HAS_COME.test(line) ||
    paymentNotesIn(line, readText(line).spans).some(({ says }) => says !== 'to-come'));
