/** Answers about money: a party, the largest debtors, a month, saved quotes. */

import { _getCachedGiroBills, totalOf } from '../../books/documents/giro-bill';
import { costOfPurchases } from '../../books/double-costs';
import { isOnlySupplier } from '../../books/party/directory';
import { isSameParty } from '../../books/party/vendors';
import { sumOf } from '../../books/rules/amounts';
import { askedNow } from '../../books/rules/claims/instalments';
import { closingsIn, sumOfClosings, tellClosings } from '../../books/rules/ledger/details';
import {
  allClaims,
  claimOn,
  computePartySignedBalance,
  getPartyLedger,
} from '../../books/rules/ledger/ledgers';
import { correctionsToIssue } from '../../books/rules/tax-periods';
import { earnedFrom } from '../../books/site-costs';
import type { CalendarEvent } from '../../core/types';
import { addDays, addMonths, lastDayOf, monthOf, shortDay, today } from '../../core/values/dates';
import { formatAmount, formatWon } from '../../core/values/money';
import { searchWords } from '../../core/values/text';
import { withoutLegalForm } from '../../korean/names/parties';
import { clientOf, savedQuotes, vaultDataOf } from '../../quotes/vault/saved-quote';
import { rememberContext, say } from '../conversation';
import type { IntentOf } from '../intent';
import { COST_KINDS } from '../money/cost-kinds';
import {
  closedBetween,
  costsInJobs,
  figuresOfParty,
  getFinanceSummary,
  getTopUnpaidVendors,
  getVendorUnpaidSummary,
  itemsOf,
  jobsAt,
  likelyDoublesBetween,
  paidByMethod,
  paymentsOfParty,
  receivedBetween,
  salesByParty,
  taxedBetween,
  unpaidByParty,
} from '../money/figures';
import { bold, button, buttons, card, list, paragraph, signedText, toned } from '../parts';
import { monthRange, rangeOf } from '../ranges';
import type { Card, MessageButton } from '../types';

/**
 * The document type that both the statement button and its PDF button send, so the two open and
 * share the same paper.
 */
const STATEMENT = 'combined_ledger_statement';

/**
 * Only the quote's id travels with the button, so whatever handles loadQuote has to look the quote
 * up by it.
 */
const loadButton = (quote: CalendarEvent, label: string): MessageButton =>
  button(label, 'loadQuote', { id: quote.id }, 'confirm');

/** What a saved quote comes to, also when it was stored without its total. */
export function totalOfQuote(quote: CalendarEvent): number {
  // The first figure that isn't zero wins: the stored total, then the event's own amount, then the
  // sum of the items with a tenth added. An item with its own total of 100,000 and one of 3 at
  // 20,000 make 160,000, so 176,000.
  const { totalAmount, items } = vaultDataOf(quote);
  // An item without a total counts as quantity times price; a missing quantity is one, and a
  // missing price makes the item nothing.
  const sum = sumOf(items, ({ total, qty, unitPrice }) => total || Number(qty ?? 1) * Number(unitPrice ?? 0));
  // Multiplying by 1.1 can leave a fraction, which rounding takes away. A stored total of 0 counts
  // as not stored.
  return totalAmount || Number(quote.amount) || Math.round(sum * 1.1);
}

/**
 * The first of the three that is filled in, cut to its first ten characters so that a timestamp
 * shows as a day. With none of them it is an empty string, which callers have to expect.
 */
export const dayOfQuote = ({ start_date, updated_at, created_at }: CalendarEvent) =>
  (start_date || updated_at || created_at || '').slice(0, 10);

/** 하늘카페2호점 is another client than 하늘카페: only a quote for nobody is told by its title. */
function quotesOf(party: string, most: number): CalendarEvent[] {
  // Only the title is compared in lower case here; clients are left to isSameParty.
  const name = party.toLowerCase();
  const found: CalendarEvent[] = [];
  for (const quote of savedQuotes()) {
    // Checked before the next quote is looked at, so the first matches in the order of savedQuotes
    // are kept and no more than asked for.
    if (found.length === most) break;
    const client = clientOf(quote).trim();
    // A client of nothing but spaces counts as none, and only then may the title decide.
    if (client ? isSameParty(client, party) : quote.title.toLowerCase().includes(name)) found.push(quote);
  }
  return found;
}

const MOST_PAYMENTS = 3;
/**
 * Used for the jobs at a place and for ledger items alike; what goes beyond it is told as a count.
 */
const MOST_ITEMS = 12;
const MOST_PARTIES = 5;

/** 최근 입금: 05-18 200,000원 (현금), the newest first. */
function lastPayments(party: string, isSales: boolean): string | false {
  // Nothing is sorted here: the newest come first only because paymentsOfParty hands them over
  // that way.
  const payments = paymentsOfParty(party, isSales).slice(0, MOST_PAYMENTS);
  const list = payments.map(({ date, sum, method }) => {
    // Money that went back has a negative sum; −50,000 is shown as a refund of 50,000 and not with
    // a minus.
    const amount = sum < 0 ? `환불 ${formatWon(-sum)}` : formatWon(sum);
    return `${shortDay(date)} ${amount}${method ? ` (${method})` : ''}`;
  });
  // False when there are no payments, like the other lines of a card that don't apply.
  return list.length > 0 && `• 최근 ${isSales ? '입금' : '지급'}: ${list.join(' · ')}`;
}

/**
 * Decides which answers a question about a party gets. A start day comes first and leaves the
 * place aside; otherwise the place is answered before the parties.
 */
export function showParty({ params }: IntentOf<'query_vendor'>): void {
  const { vendorName, others = [], place, startDate, endDate } = params;
  if (!vendorName) {
    say('idle', '어느 거래처를 조회할까요? 거래처명을 함께 말씀해 주세요!');
    return;
  }
  if (startDate) {
    const days = { startDate, ...(endDate && { endDate }) };
    for (const party of [vendorName, ...others]) showDaysOfParty(party, days);
    return;
  }
  if (place) showPlace(place, [vendorName, ...others]);
  // With a place and several clients, the jobs there are the whole answer. With a place and one
  // client, the summary of that client must follow, because showPlace announces it as shown below.
  if (!place || !others.length) for (const party of [vendorName, ...others]) showOneParty(party);
}

function showDaysOfParty(party: string, days: { startDate: string; endDate?: string }): void {
  // Only a party that is nothing but a supplier is shown from the purchase side; one that both
  // buys and sells is shown as a customer.
  const isSales = !isOnlySupplier(party);
  const { from, to, label } = periodOf(days);
  const { count, billed, paid } = figuresOfParty(party, isSales, from, to);
  // The same three figures are named by the side: sold, received and still to receive, or bought,
  // paid and still to pay. The last one is today's balance and doesn't depend on the days asked
  // for.
  const [sold, moved, open] = isSales ? ['매출', '받은 돈', '미수금'] : ['매입', '준 돈', '미지급금'];
  say('idle', [
    paragraph(['🏢 ', bold(party), ` · ${label}`]),
    card(`• ${sold}: ${formatWon(billed)} (${count}건)`, `• ${moved}: ${formatWon(paid)}`, [
      `• 오늘 남은 ${open}: `,
      bold(signedText(computePartySignedBalance(party, isSales), isSales)),
    ]),
    buttons(button('👁️ 원장', 'openScreen', { screen: isSales ? 'sales' : 'purchase', party })),
  ]);
}

/** The jobs there, each with what it has earned. */
function showPlace(place: string, clients: readonly string[]): void {
  const jobs = jobsAt(place);
  // Zero or less when all the jobs fit, and then the line with the rest is left out.
  const more = jobs.length - MOST_ITEMS;
  // A second client changes the sentence: only for a single client does showParty go on to show
  // the overall figures that are promised here.
  const whose = clients[1]
    ? `거래처가 여럿입니다(${clients.length}곳).`
    : `[${clients[0]}] 거래입니다. 이 거래처의 전체 금액도 아래에 보여드릴게요.`;
  say('idle', [
    paragraph(`🏗️ [${place}] 일은 ${whose}`),
    card(
      ...jobs.slice(0, MOST_ITEMS).map(({ date, vendorName, title, billed, unpaidAmount, cost }) => ({
        text: [bold(shortDay(date)), ` ${title.includes(vendorName) ? '' : `${vendorName} · `}${title}`],
        note: `${earned(billed, cost)} · 남은 미수 ${formatWon(unpaidAmount)}`,
      })),
      more > 0 && [toned('muted', `... 외 ${more}건`)],
    ),
  ]);
}

/**
 * Profit is what was billed less the cost: 1,000,000 billed at a cost of 300,000 is told as
 * 700,000, with both figures behind it. It serves finished jobs and expected ones alike.
 */
const earned = (billed: number, cost: number) =>
  `이익 ${formatWon(billed - cost)} (매출 ${formatWon(billed)} − 비용 ${formatWon(cost)})`;

/**
 * A mere supplier gets a short card of purchases and returns early; everyone else gets the sales
 * summary with quotes and documents, and also what the firm owes them if anything was ever bought
 * there.
 */
function showOneParty(party: string): void {
  const isVendor = isOnlySupplier(party);
  const { curYm, curTotal, curCount, carryUnpaid, received, closings, balance, planned } =
    getVendorUnpaidSummary(party, !isVendor);
  // Worked out for both kinds of party, since a customer can be a supplier too.
  const owed = computePartySignedBalance(party, false);
  const purchases = getPartyLedger(party, false);
  if (isVendor) {
    // What has been paid is not added up from payments but follows from this sum: less what is
    // still owed and less what was closed without money. Of 1,000,000 bought, with 300,000 owed
    // and 50,000 closed, 650,000 was paid.
    const bought = sumOf(purchases, (row) => row.totalAmount);
    say('idle', [
      paragraph(['🏢 ', bold(party), ` 매입·미지급 요약 (${curYm} 기준)`]),
      card(
        `• 당기 매입: ${formatWon(curTotal)} (${curCount}건)`,
        `• 전기이월 미지급금: ${signedText(carryUnpaid, false)}`,
        received !== 0 && `• 당기 지급: ${formatWon(received)}`,
        ...tellClosings(closings).map((text) => `• 당기 ${text}`),
        ['• 매입 미지급잔액: ', bold(signedText(owed, false), 'danger')],
        `• 지금까지 매입 ${formatWon(bought)} · 지급 ${formatWon(bought - owed - sumOfClosings(closingsIn(purchases)))}`,
        lastPayments(party, false),
      ),
      buttons(button('👁️ 원장', 'openScreen', { screen: 'purchase', party })),
    ]);
    return;
  }
  // All payments ever received from the party, whereas `received` from the summary belongs to the
  // current period only.
  const paid = sumOf(paymentsOfParty(party, true), ({ sum }) => sum);
  // Finished work and work still to come are kept apart, so that expected profit is never mixed
  // into what has been earned.
  const { billed, cost, toCome, spentAhead } = earnedFrom(party);
  const quotes = quotesOf(party, 3);
  // Built even without quotes, but put into the message only when there are some.
  const quoteCard: Card = {
    ...card(
      ...quotes.map((quote) => {
        // A quote without a number is shown under a general word, so its line doesn't start empty.
        const { quoteNo, quoteStage } = vaultDataOf(quote);
        return {
          text: ['• ', bold(quoteNo || '견적'), ` (${quoteStage}) ${formatWon(totalOfQuote(quote))}`],
          buttons: [loadButton(quote, '불러오기')],
        };
      }),
    ),
    title: `🧾 저장된 견적 (${quotes.length}건)`,
  };
  // The balance leaves out work that is only planned; that has a line of its own which says so.
  say('idle', [
    paragraph(['🏢 ', bold(party), ` 거래·미수 요약 (${curYm} 기준)`]),
    card(
      `• 당기 신규 발생: ${formatWon(curTotal)} (${curCount}건)`,
      `• 전기이월 미수금: ${signedText(carryUnpaid, true)}`,
      received !== 0 && `• 당기 수금: ${formatWon(received)}`,
      ...tellClosings(closings).map((text) => `• 당기 ${text}`),
      ['• 최종 미수잔액: ', bold(signedText(balance, true), 'danger')],
      ...askedNow(claimOn(party)).map((text) => `• ${text}`),
      paid !== 0 && `• 지금까지 받은 돈: ${formatWon(paid)}`,
      lastPayments(party, true),
      billed > 0 && `• 지금까지 ${earned(billed, cost)}`,
      toCome > 0 && `• 끝나지 않은 일의 예상 ${earned(toCome, spentAhead)}`,
      planned > 0 && `• 이후 예정된 작업으로 더 받을 돈: ${formatWon(planned)} (미수잔액에 없음)`,
      // Also when it is nothing: who asks what the firm owes would take the balance above for the answer.
      purchases.length > 0 && ['• 매입 미지급잔액: ', bold(signedText(owed, false), 'danger')],
    ),
    ...(quotes.length ? [quoteCard] : []),
    buttons(
      button('🧾 거래명세표', 'openDocument', { party, docType: STATEMENT }),
      button('💬 카톡 PDF', 'shareDocument', { party, docType: STATEMENT, as: 'pdf' }, 'kakao'),
      button('💳 대금청구서', 'openDocument', { party, docType: 'payment_request' }, 'ghost'),
      button('👁️ 원장', 'openScreen', { screen: 'sales', party }, 'ghost'),
      button('🗓️ 예약발송', 'openScreen', { screen: 'auto_schedule', party }, 'ghost'),
    ),
  ]);
}

/** Whoever asks for all of them finds the others in the ledger. */
const MOST_LISTED = 50;

export function showTopUnpaid({ params }: Pick<IntentOf<'query_top_unpaid'>, 'params'>): void {
  const { isOldestFirst = false, isPayable, isAll } = params;
  // Asking for all still has an upper end; without that, five parties are listed.
  const limit = isAll ? MOST_LISTED : 5;
  if (isPayable) {
    showPayables(limit);
    return;
  }
  // Here `true` asks for the sales side; the flag after it ranks by age instead of by amount.
  const parties = getTopUnpaidVendors(limit, true, isOldestFirst);
  if (!parties.length) {
    say('idle', '🎉 현재 남아 있는 미수금 거래처가 없습니다!');
    return;
  }
  // The bracket after the name tells what the ranking goes by: the day the claim dates from, or
  // the number of open entries.
  const rows = parties.map(({ name, unpaid, count, since }, index) => ({
    text: [bold(`${index + 1}. ${name}`), isOldestFirst ? ` (${since}부터)` : ` (${count}건)`],
    aside: [bold(formatWon(unpaid), 'danger')],
    buttons: [
      button('💬카톡', 'remindUnpaid', { party: name }, 'kakao'),
      button('원장', 'openScreen', { screen: 'sales', party: name }, 'ghost'),
    ] satisfies MessageButton[],
  }));
  // The total covers every party with a claim, not just those listed, so it can be larger than the
  // rows add up to.
  const all = allClaims();
  const { startDate, endDate, label } = monthRange(today(), 0);
  // The share of the current month is told only when it is smaller than the whole; if all the
  // claims are from this month, the line would repeat the total.
  const { unpaid } = getFinanceSummary(startDate, endDate).sales;
  say('memo', [
    paragraph([
      '🚨 ',
      bold(isOldestFirst ? '가장 오래된 미수금 거래처' : `미수금 상위 TOP ${parties.length} 거래처`),
    ]),
    list(rows),
    paragraph(['받을 돈 합계: ', bold(formatWon(all.sum), 'danger'), ` (${all.parties}곳)`]),
    ...(unpaid < all.sum
      ? [paragraph([toned('muted', `그중 ${label.replace(' 전체 일정', '')} 거래분 ${formatWon(unpaid)}`)])]
      : []),
  ]);
}

/** What the firm owes, and the bills that have a day of their own. */
function showPayables(limit: number): void {
  const vendors = getTopUnpaidVendors(limit, false);
  // Unpaid bills are totalled apart and named in a sentence of their own, because the sum owed to
  // suppliers doesn't hold them.
  const bills = _getCachedGiroBills().filter(({ isPaid }) => !isPaid);
  // `false` asks for the purchase side. The sum and the number of suppliers include those that the
  // limit leaves off the list.
  const { sum, parties } = allClaims(false);
  const rows = vendors.map(({ name, unpaid, count }) => ({
    text: [bold(name), ` (${count}건)`],
    aside: [bold(formatWon(unpaid), 'danger')],
    buttons: [
      button('원장', 'openScreen', { screen: 'purchase', party: name }, 'ghost'),
    ] satisfies MessageButton[],
  }));
  say('idle', [
    paragraph(['📦 줄 돈 합계: ', bold(formatWon(sum), 'danger'), ` (매입처 ${parties}곳)`]),
    ...(rows.length ? [list(rows)] : []),
    ...(bills.length
      ? [paragraph(`🏛️ 지로·공과금 미납 ${formatWon(totalOf(bills))} (${bills.length}건)은 따로 있습니다.`)]
      : []),
    buttons(button('📦 매입원장', 'openScreen', { screen: 'purchase' })),
  ]);
}

export function showItems({ params }: IntentOf<'query_items'>): void {
  const { isSales, startDate, endDate, thing = '', vendorName = '', site = '', method } = params;
  const side = isSales ? '매출' : '매입';
  const found = itemsOf(params);
  // Without a start day the answer covers everything up to now, and the heading says so.
  const days = startDate ? periodOf({ startDate, ...(endDate && { endDate }) }).label : '지금까지';
  // Whatever wasn't asked for is empty and drops out, so the heading holds only the given parts,
  // in this order.
  const what = [vendorName, site, days, method, thing].filter(Boolean).join(' · ');
  const ledger = buttons(
    button(isSales ? '💰 매출원장' : '📦 매입원장', 'openScreen', {
      screen: isSales ? 'sales' : 'purchase',
      ...(vendorName && { party: vendorName }),
    }),
  );
  // Costs typed into jobs are looked up for a site, or for purchases without a named party. Sales
  // without a site, and purchases from one party, get 0 and so no sentence.
  const typed = site || !(isSales || vendorName) ? costsInJobs(params, startDate, endDate) : 0;
  // Told beside the total and not added to it. It also appears when no ledger entry was found.
  const inJobs = typed ? [paragraph(`💸 일정의 지출 칸에 적은 돈은 따로 ${formatWon(typed)}입니다.`)] : [];
  if (!found.length) {
    // The particle 에 follows a period such as 2026년 12월 but not 지금까지, so it is dropped when the
    // heading ends with that word.
    const none = `${what.endsWith('지금까지') ? '' : '에'} 적힌 ${side}이 없습니다.`;
    say('idle', [paragraph(['📦 ', bold(what), none]), ...inJobs, ledger]);
    return;
  }
  // For a cost kind that isn't marked as booked, the sum stands for all purchases outside the
  // kinds listed in the sentence, and the reader is told that.
  const isMixed = COST_KINDS.some(({ name, booked }) => name === thing && !booked);
  // Only the rows are cut; the sum and the count in the heading are taken from everything found.
  const more = found.length - MOST_ITEMS;
  say('idle', [
    paragraph([
      '📦 ',
      bold(`${what} ${side}: ${formatWon(sumOf(found, ({ sum }) => sum))}`),
      ` (${found.length}건)`,
    ]),
    ...(isMixed ? [paragraph('기름값·식대·인건비·외주비·통행료가 아닌 매입을 모두 더했습니다.')] : []),
    list([
      ...found.slice(0, MOST_ITEMS).map(({ date, vendorName: shop, names, sum }) => ({
        text: [
          bold(shortDay(date)),
          ` ${names.some((name) => name.includes(shop)) ? names.join(', ') : [shop, ...names].join(' · ')}`,
        ],
        aside: [bold(formatWon(sum))],
      })),
      ...(more > 0 ? [{ text: [toned('muted', `... 외 ${more}건`)] }] : []),
    ]),
    ...inJobs,
    ledger,
  ]);
}

/** "2026년 12월", or the days themselves. */
function periodOf({ period = '', startDate, endDate }: IntentOf<'query_monthly_summary'>['params']) {
  // A period written as year and month is taken as that month, prev_month as the one before, and
  // anything else as the current month.
  const month = /^\d{4}-\d\d$/.test(period)
    ? rangeOf(`${period}-01`, lastDayOf(period), today())
    : monthRange(today(), period === 'prev_month' ? -1 : 0);
  // Given days win over the period. A start day without an end day means that single day.
  const { startDate: from, endDate: to } = startDate ? { startDate, endDate: endDate ?? startDate } : month;
  const ym = monthOf(from);
  // Days that happen to cover a whole month get the month's name too: 2026-05-01 to 2026-05-31
  // becomes 2026년 5월, where Number drops the leading zero.
  const isMonth = from === `${ym}-01` && to === lastDayOf(ym);
  const label = isMonth ? `${ym.slice(0, 4)}년 ${Number(ym.slice(5))}월` : rangeOf(from, to, today()).label;
  return { from, to, label };
}

/** The largest first. */
function largestOf(parties: readonly { name: string; sum: number }[]): string {
  // Of seven parties, five are named and the other two are told as 외 2곳.
  const others = parties.length - MOST_PARTIES;
  const named = parties
    .toSorted((a, b) => b.sum - a.sum)
    .slice(0, MOST_PARTIES)
    .map(({ name, sum }) => `${name} ${formatWon(sum)}`);
  return `${named.join(', ')}${others > 0 ? ` 외 ${others}곳` : ''}`;
}

/** The quarters of a half-year or a year: VAT is declared by them. */
function quartersOf(from: string, to: string): string[] {
  // Only quarters of the year in which the range starts are considered, so a range running into
  // the next year gets no breakdown.
  const starts = [1, 4, 7, 10].map((month) => `${from.slice(0, 4)}-${String(month).padStart(2, '0')}-01`);
  const within = starts.filter((start) => start >= from && start <= to);
  // Needs at least two quarters, a start on the first day of one and an end on the last day of
  // one. For 2026-01-01 to 2026-06-30, the last start is 04-01, two months on is June, and its
  // last day matches. A single quarter returns nothing, as its figures would only repeat the card
  // above.
  return within[1] && within[0] === from && to === lastDayOf(addMonths(monthOf(within.at(-1)!), 2))
    ? within
    : [];
}

function vatOfQuarter(start: string): string[] {
  // A quarter is its first month and the two after it: from 2026-04-01 the end is 2026-06-30.
  const end = lastDayOf(addMonths(monthOf(start), 2));
  // Month 4 divided by 3 and rounded up is quarter 2, and month 10 gives quarter 4.
  const quarter = `${Math.ceil(Number(start.slice(5, 7)) / 3)}분기`;
  return Object.entries({ 매출: true, 매입: false }).map(([side, isSales]) => {
    const { supply, vat } = taxedBetween(start, end, isSales);
    return `• ${quarter} ${side}: 공급가 ${formatWon(supply)} · 세액 ${formatWon(vat)}`;
  });
}

/** What the VAT of these days holds of corrections that the tax office hasn't got yet. */
function vatToCorrect(from: string, to: string): string | false {
  // Both ends of the range count. Days are compared as text, which works because year, month and
  // day stand in that order.
  const { count, vat } = correctionsToIssue((day) => day >= from && day <= to);
  return (
    count > 0 && `• 그중 수정세금계산서를 발행할 매출 ${count}건: 세액 ${vat > 0 ? '+' : ''}${formatWon(vat)}`
  );
}

/**
 * Answers for a period in one of two ways: the VAT held in the books, or the summary of sales,
 * purchases, money moved and what is left. The VAT answer returns early and so never adds a
 * comparison.
 */
export function showMonth({ params }: Pick<IntentOf<'query_monthly_summary'>, 'params'>): void {
  // 얼마 남았어? after this asks about the firm, and not about the party spoken of before.
  rememberContext({ lastVendor: '' });
  const { from, to, label } = periodOf(params);
  const tomorrow = addDays(today(), 1);
  // True only when the range reaches from today or earlier into tomorrow or later. Past ranges
  // have no planned part, and in one wholly ahead everything is planned, so neither gets the extra
  // line.
  const goesOn = from < tomorrow && to >= tomorrow;
  if (params.isVat) {
    const quarters = quartersOf(from, to);
    const { vat: sold } = taxedBetween(from, to, true);
    const { vat: bought } = taxedBetween(from, to, false);
    // The part from tomorrow on is already inside the sales VAT above; it is told as a share of it
    // and not added.
    const planned = goesOn ? taxedBetween(tomorrow, to, true).vat : 0;
    say('idle', [
      paragraph(['🧾 ', bold(`${label} 장부의 부가세`)]),
      card(
        `• 매출 세액: ${formatWon(sold)}`,
        planned > 0 && `• 🗓️ 그중 앞으로 할 일: ${formatWon(planned)}`,
        vatToCorrect(from, to),
        `• 매입 세액: ${formatWon(bought)}`,
        ['• 매출 − 매입 세액: ', bold(formatWon(sold - bought))],
      ),
      ...(quarters[0] ? [card(...quarters.flatMap(vatOfQuarter))] : []),
      paragraph(
        '장부에 적힌 세액을 더한 금액입니다. 매입은 세금계산서나 카드 같은 증빙이 있어야 빠지므로, 실제 신고액은 다를 수 있습니다.',
      ),
      buttons(
        button('💰 매출원장', 'openScreen', { screen: 'sales' }),
        button('📦 매입원장', 'openScreen', { screen: 'purchase' }, 'ghost'),
      ),
    ]);
    return;
  }
  const { sales, purchase, jobCosts, twice } = getFinanceSummary(from, to);
  const planned = goesOn ? getFinanceSummary(tomorrow, to).sales.total : 0;
  // Costs found both in jobs and in purchases are subtracted twice, so they are added back once.
  // Sales of 5,000,000 less 2,000,000 purchases and 500,000 job costs, with 100,000 in both, leave
  // 2,600,000.
  const difference = sales.total - purchase.total - jobCosts + twice;
  const received = receivedBetween(from, to);
  const closings = closedBetween(from, to);
  const buyers = salesByParty(from, to);
  // The line by method appears only if the first entry names a method; otherwise it would merely
  // repeat the money received.
  const methods = paidByMethod(from, to, true);
  const spent = paidByMethod(from, to, false);
  const listOf = (sums: typeof methods) =>
    sums.map(({ method = '결제수단 미기재', sum }) => `${method} ${formatWon(sum)}`).join(' · ');
  // These are only likely doubles. They bring a warning and a button to check them, but leave the
  // difference above untouched.
  const unsure = sumOf(likelyDoublesBetween(from, to), ({ purchases }) => costOfPurchases(purchases));
  const bills = totalOf(
    _getCachedGiroBills().filter(({ isPaid, paidAt, dueDate }) => {
      // A paid bill without a day of payment is counted on its due date.
      const day = paidAt.slice(0, 10) || dueDate;
      return isPaid && day >= from && day <= to;
    }),
  );
  // What was still open at the end is told only for a range that ended before today, as of its
  // last day.
  say('idle', [
    paragraph(['💰 ', bold(`${label} 매출 · 매입 요약`)]),
    card(
      `• 💰 매출 합계: ${formatWon(sales.total)} (${sales.count}건 / 당기미수 ${formatWon(sales.unpaid)})`,
      planned > 0 && `• 🗓️ 그중 앞으로 할 일: ${formatWon(planned)}`,
      buyers.length > 1 && `• 🏢 거래처별 매출: ${largestOf(buyers)}`,
      sales.unpaid > 0 && `• 🚨 아직 못 받은 곳: ${largestOf(unpaidByParty(from, to))}`,
      `• 💵 받은 돈: ${formatWon(sumOf(received, ({ sum }) => sum))}${received.length ? ` (${largestOf(received)})` : ''}`,
      closings.length > 0 && `• 📒 입금 없이 정리: ${tellClosings(closings).join(' · ')}`,
      methods[0]?.method !== undefined && `• 🏦 받은 돈 결제수단별: ${listOf(methods)}`,
      `• 📦 매입 합계: ${formatWon(purchase.total)} (${purchase.count}건 / 미지급 ${formatWon(purchase.unpaid)})`,
      spent.length > 0 && `• 💳 나간 돈: ${formatWon(sumOf(spent, ({ sum }) => sum))} (${listOf(spent)})`,
      jobCosts > 0 && `• 💸 일정에 적은 원가: ${formatWon(jobCosts)}`,
      twice > 0 && `• 🔁 원가와 매입에 함께 들어 한 번만 뺀 금액: ${formatWon(twice)}`,
      [
        `• 📊 매출 − 매입${jobCosts > 0 ? ' − 원가' : ''} 차액: `,
        bold(formatWon(difference), difference < 0 ? 'danger' : 'success'),
      ],
      to < today() &&
        `• 🗓️ ${to} 기준 남아 있던 돈: 받을 돈 ${formatWon(allClaims(true, to).sum)} · 줄 돈 ${formatWon(allClaims(false, to).sum)}`,
      bills > 0 && `• 🏛️ 납부한 지로·공과금: ${formatWon(bills)} (위 매입과 차액에 들어 있지 않음)`,
      unsure > 0 && `• ⚠️ 원가 중 ${formatWon(unsure)}은 매입에도 있는 비용일 수 있습니다.`,
    ),
    buttons(
      unsure > 0 && button('🔎 중복 확인', 'checkDoubleCosts', { from, to }),
      button('💰 매출원장', 'openScreen', { screen: 'sales' }),
      button('📦 매입원장', 'openScreen', { screen: 'purchase' }, 'ghost'),
    ),
  ]);
  // The empty params ask for the current month and carry no wish to compare, so this sends one
  // more message and then stops.
  if (params.isCompared) showMonth({ params: {} });
}

function quoteCardOf(quote: CalendarEvent): Card {
  const { quoteNo, quoteStage, version, items } = vaultDataOf(quote);
  // Four items at most are shown, while the total on the card still comes from all of them. A
  // price that isn't a number shows as 0.
  const lines = items.slice(0, 4).map(({ name, spec, qty, unitPrice }) => {
    return `• ${name || '품목'}${spec ? ` (${spec})` : ''} — ${qty ?? 1}개 · ${formatWon(Number(unitPrice) || 0)}`;
  });
  return {
    ...card(
      `${quote.title || '-'} (${dayOfQuote(quote)} · v${version})`,
      ...lines,
      items.length > 4 && [toned('muted', `… 외 ${items.length - 4}개 품목`)],
      { text: '', buttons: [loadButton(quote, '📂 견적서 바로 불러오기')] },
    ),
    pills: [{ text: quoteStage, tone: 'primary' }],
    title: [bold(`${quoteNo || '견적'} · ${quote.client_name || '거래처 미지정'}`)],
    aside: [bold(formatWon(totalOfQuote(quote)))],
  };
}

/** A quote of earlier years that was learned from a file. */
interface LearnedQuote {
  client?: string;
  file_name?: string;
  date?: string;
  total_supply_amount?: number;
  items?: readonly { name?: string; specs?: string | readonly string[] }[];
}
/**
 * Looked up anew at each call, so a list that is set later is still found; until then it is empty.
 */
const learnedQuotes = () =>
  (globalThis as { __TEKVO_QUOTE_MASTER__?: readonly LearnedQuote[] }).__TEKVO_QUOTE_MASTER__ ?? [];

/**
 * Only the text is put in lower case, so the tokens have to come in lower case already. One that
 * occurs is enough.
 */
const holdsAny = (text: string, tokens: readonly string[]) => {
  const lower = text.toLowerCase();
  return tokens.some((token) => lower.includes(token));
};

export function showSavedQuotes({ params }: IntentOf<'query_saved_quotes'>): void {
  // The keyword goes before the party's name; with neither, every saved quote is listed.
  const asked = (params.keyword || params.vendorName || '').trim();
  const tokens = searchWords(asked);
  // 이수진 도배 견적: another customer's quote isn't meant, though there is 도배 in it.
  const { vendorName: party = '' } = params;
  // The party becomes a condition only if the words asked for contain its name. Otherwise this
  // stays empty, and an empty string is found in any text.
  const client = asked.includes(party) ? withoutLegalForm(party).trim() : '';
  const isWanted = (texts: readonly (string | null | undefined)[]) => {
    // Missing fields become empty pieces when joined, so they can't match by accident as the word
    // null.
    const text = texts.join(' ');
    return !tokens.length || (text.includes(client) && holdsAny(text, tokens));
  };
  const all = savedQuotes();
  const found = all.filter((quote) => {
    const { quoteNo, quoteStage, items } = vaultDataOf(quote);
    const texts = [quoteNo, quote.client_name, quote.title, quoteStage];
    // Names and specifications of the items are searched as well, so a quote can be found by a
    // material that its title doesn't mention.
    for (const { name, spec } of items) texts.push(name, spec);
    return isWanted(texts);
  });
  // Learned quotes come up only in a search, five at most; a plain request for the list shows
  // saved ones alone.
  const learned = !tokens.length
    ? []
    : learnedQuotes()
        .filter(({ client, file_name, items = [] }) =>
          isWanted([client, file_name, ...items.flatMap(({ name, specs }) => [name, String(specs ?? '')])]),
        )
        .slice(0, 5);
  // Says that nothing was found only if both sources are empty, and gives the number of all stored
  // quotes so that a failed search isn't taken for an empty store.
  if (!found.length && !learned.length) {
    say('cal', [
      paragraph([
        '🧾 ',
        ...(asked ? [bold(`[${asked}]`), '에 해당하는 '] : []),
        `저장된 견적이 아직 없습니다. (전체 보관함 ${all.length}건)`,
      ]),
      buttons(button('🧾 견적서 관리 열기', 'openScreen', { screen: 'quote' })),
    ]);
    return;
  }
  const learnedCard: Card = {
    ...card(
      ...learned.map(({ client, file_name, date, total_supply_amount }) => ({
        text: [
          '• ',
          bold(client || file_name || '-'),
          ` (${date || '-'}) — `,
          bold(`${formatAmount(total_supply_amount ?? 0)}원`),
        ],
      })),
    ),
    title: `📚 과거 학습 견적서 일치 (${learned.length}건)`,
  };
  // The heading counts all matches, though only the first eight get a card; the button leads to
  // the rest.
  say('guide', [
    paragraph([bold(`🧾 ${asked ? `[${asked}] ` : ''}저장된 견적 목록 (총 ${found.length}건)`)]),
    ...found.slice(0, 8).map(quoteCardOf),
    ...(learned.length ? [learnedCard] : []),
    buttons(button('🧾 전체 견적 보관함 열기', 'openScreen', { screen: 'quote' })),
  ]);
}
