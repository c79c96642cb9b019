/** What is copied about one client or one job, for the messenger or the tax accountant. */

import { customerViewOf, workTitle } from '../books/customer-view';
import { type PartyDetails, partyDetails } from '../books/party/client-record';
import { nameOnPapers } from '../books/party/namesakes';
import { firmName, getQuoteSupplierConfig } from '../books/profile';
import { sumOf } from '../books/rules/amounts';
import { type Claim, sumOfShares } from '../books/rules/claims/claims';
import { askedNow, askedOn } from '../books/rules/claims/instalments';
import { correctionOf, isInvoicedToOther } from '../books/rules/issued-papers';
import {
  closingsForCustomer,
  closingsIn,
  settledAs,
  sumOfClosings,
  tellClosings,
} from '../books/rules/ledger/details';
import { type EventLedgerNums, getEventLedgerNums } from '../books/rules/ledger/event-figures';
import { claimOn, getPartyLedger, oldDebtOf } from '../books/rules/ledger/ledgers';
import { provesPayment } from '../books/rules/settlement/payment';
import type { StatementDetails } from '../books/rules/types';
import type { EventForm } from '../calendar/event-modal/form';
import type { CalendarEvent } from '../core/types';
import { today } from '../core/values/dates';
import { formatWon, splitVat, type VatBreakdown } from '../core/values/money';

const RULE = '-'.repeat(32);

const fact = (label: string, value: string | undefined) => `• ${label}: ${value || '(미입력)'}`;

const factLines = (facts: Partial<PartyDetails>) => [
  fact('사업자등록번호', facts.bizNumber),
  fact('대표자/담당자', facts.manager),
  fact('세금계산서 이메일', facts.email),
  fact('업태 / 종목', facts.bizType),
  fact('사업장 주소', facts.location),
  fact('연락처', facts.phone),
];

function paymentText({ collected: paid, remaining: unpaid, ...nums }: EventLedgerNums): string {
  const closings = closingsForCustomer(nums.closings);
  if (!unpaid && !sumOfClosings(closings)) return settledAs(closings, '✅완납');
  return [
    paid > 0 && `입금 ${formatWon(paid)}`,
    ...tellClosings(closings),
    unpaid > 0 && `잔금 ${formatWon(unpaid)}`,
  ]
    .filter(Boolean)
    .join(' / ');
}

/** What is asked for, where it is to be paid, and who asks for it. */
export function senderLines(claim: Claim): string[] {
  const { bankAccount, telFax } = getQuoteSupplierConfig();
  return [
    ...askedNow(claim).map((line) => `👉 ${line}`),
    ...(askedOn(claim) > 0 && bankAccount.trim() ? [`🏦 입금계좌: ${bankAccount.trim()}`] : []),
    `🏢 ${firmName()}${telFax.trim() && ` (${telFax.trim()})`}`,
  ];
}

/** `sales` are all of the client's up to today, listed in their order. */
export function clientStatementText(
  client: string,
  sales: readonly CalendarEvent[],
  entry: Partial<PartyDetails> = {},
) {
  const rows = sales.map((event) => ({ event, ...getEventLedgerNums(event) }));
  const { manager, phone } = entry;
  const claim = claimOn(client);
  const { balance, total: owed, credits } = claim;
  // It is part of what was received, and of no line above.
  const advance = sumOfShares(credits);
  const oldDebt = oldDebtOf(client);
  const billed = sumOf(rows, (row) => row.revenue);
  const closings = closingsForCustomer(
    closingsIn(getPartyLedger(client, true).filter(({ date }) => date <= claim.day)),
  );
  // What was paid for work that is planned for later would be missing from what is owed for these.
  const received = oldDebt + billed - balance - sumOfClosings(closings);
  return [
    `📑 [${nameOnPapers(client)} 거래명세 및 정산 내역 안내]`,
    ...(manager || phone
      ? [`• 담당자/연락처: ${manager && phone ? `${manager} (${phone})` : manager || phone}`]
      : []),
    RULE,
    ...rows.flatMap((row, index) => [
      `${index + 1}. [${row.event.start_date}] ${customerViewOf(row.event).title}`,
      `   청구액: ${formatWon(row.revenue)} (${paymentText(row)})`,
    ]),
    ...(rows.length ? [RULE] : []),
    ...(oldDebt > 0 ? [`📒 전기이월 미수금: ${formatWon(oldDebt)}`] : []),
    `💰 총 청구 합계: ${formatWon(billed)}`,
    `💵 기입금 합계: ${formatWon(received)}`,
    ...tellClosings(closings).map((line) => `📒 ${line}`),
    ...(advance > 0 ? [`   (그중 미리 받은 금액: ${formatWon(advance)})`] : []),
    `📌 잔여 미수금: ${formatWon(owed)}`,
    ...senderLines(claim),
  ].join('\n');
}

function taxSum(label: string, sales: readonly StatementDetails[]): string {
  const total = sumOf(sales, (sale) => sale.totalAmount);
  // What was sold without VAT holds none.
  const { vat } = splitVat(sumOf(sales, (sale) => (sale.vatAmount ? sale.totalAmount : 0)));
  return `• ${label}: ${formatWon(total)} (공급가 ${formatWon(total - vat)} + 세액 ${formatWon(vat)})`;
}

const lacksProof = ({ taxStatus }: StatementDetails) => taxStatus !== 'issued' && !provesPayment(taxStatus);

/** Of sales that have another price or client than their invoice, or were deleted. */
function correctionLines(toCorrect: readonly CalendarEvent[]): string[] {
  const differences = toCorrect.flatMap((event) => correctionOf(event) ?? []);
  const [supply, vat] = [sumOf(differences, (each) => each.supply), sumOf(differences, (each) => each.vat)];
  const sum = `${formatWon(supply + vat)} (공급가 ${formatWon(supply)} + 세액 ${formatWon(vat)})`;
  return differences.length ? [`• 수정세금계산서로 발행할 차액: ${sum}`] : [];
}

/** Whoever makes out the next invoice needs what the ones before leave open. `sales` are `withoutReductions`. */
export function clientTaxText(
  client: string,
  sales: readonly StatementDetails[],
  facts: Partial<PartyDetails> = {},
  toCorrect: readonly CalendarEvent[] = [],
) {
  const open = sales.filter(
    (sale) => sale.totalAmount > 0 && (lacksProof(sale) || isInvoicedToOther(sale.rawEvent)),
  );
  return [
    `🧾 [${client} 세금계산서 발행 정보]`,
    fact('상호(법인명)', nameOnPapers(client)),
    ...factLines(facts),
    ...(sales.length ? [RULE, taxSum('누적 합계금액', sales)] : []),
    ...(open.length < sales.length ? [taxSum('그중 발행할 금액', open)] : []),
    ...correctionLines(toCorrect),
  ].join('\n');
}

/** What the form leaves empty is taken from `known`. */
export const taxRequestText = (
  form: EventForm,
  money: VatBreakdown & { note?: string },
  known: Partial<PartyDetails> = {},
) =>
  [
    '🧾 [세금계산서 발행 요청 정보]',
    fact('작성일자', form.startDate || today()),
    fact('상호(공급받는자)', nameOnPapers(form.client.trim())),
    ...factLines(partyDetails(form, known)),
    RULE,
    fact('품목(건명)', workTitle(form.title, form.quoteItems, form.client) || '간판·시공 내역'),
    fact('공급가액', formatWon(money.supply)),
    fact('부가세액(10%)', formatWon(money.vat)),
    fact('합계금액', formatWon(money.total) + (money.note ? ` (${money.note})` : '')),
  ].join('\n');
