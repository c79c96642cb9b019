/** What the owner should know this morning. */
import { getGiroBillDetails, isDayText } from '../../books/documents/giro-bill';
import { awaitedSince, claimOfLedger } from '../../books/rules/claims/claims';
import { isGiroBillEvent } from '../../books/rules/classify';
import { getPartyLedgers } from '../../books/rules/ledger/ledgers';
import { comparePsmStatementChrono } from '../../books/rules/ledger/order';
import type { EnrichedStatement } from '../../books/rules/types';
import { isWork } from '../../books/visibility';
import { getOverdueIncompleteEvents } from '../../calendar/day-panel/overdue';
import { addDays, today, weekdayOf } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { say } from '../conversation';
import { openBillEvents } from '../money/bills';
import { creditsHeld, isStatement } from '../money/figures';
import { canAccessFinanceForAi } from '../money/rights';
import { bold, button, buttons, paragraph, toned } from '../parts';
import { collectEventsForDateRange, tellableEvents } from '../schedule';
import type { Card } from '../types';

/**
 * An unpaid bill due within this many days counts as urgent. The fixed text billsCard shows when
 * none is urgent writes the 7 out, so the two must change together.
 */
const URGENT_DAYS = 7;
/**
 * Age from which awaited money counts as long overdue. The badge in moneyCard spells out the 30
 * itself and has to follow a change here.
 */
const LONG_OVERDUE_DAYS = 30;

function todaysEvents(day: string) {
  return collectEventsForDateRange([day])
    .map(({ event }) => event)
    .filter((event) => isWork(event));
}

/** As the calendar's banner counts them: a long job that still goes on isn't late. */
const countCarriedOver = () => getOverdueIncompleteEvents().filter((event) => !isGiroBillEvent(event)).length;

function openBills() {
  const bills = openBillEvents(tellableEvents()).map((event) => getGiroBillDetails(event));
  // A due date that isn't a real day makes the bill urgent, so that it doesn't drop out unseen.
  // Otherwise ddayDiff decides: 7 is urgent, 8 isn't, and a missing one counts as 0. There is no
  // lower bound, so negative values stay in.
  const urgent = bills.filter(
    ({ dueDate, ddayDiff }) => !isDayText(dueDate) || (ddayDiff ?? 0) <= URGENT_DAYS,
  );
  return { bills, urgent };
}

function moneyFigures(day: string) {
  // The last day that counts as long ago: on the 31st of a month this is the 1st of the same
  // month. Days are compared as text, which works because year, month and day stand in that order.
  const longAgo = addDays(day, -LONG_OVERDUE_DAYS);
  const owing: { name: string; owed: number; isLong: boolean; first: EnrichedStatement }[] = [];
  let withoutInvoice = 0;
  for (const [name, ledger] of getPartyLedgers(true)) {
    const statements = ledger.filter(isStatement);
    // Counts sales that still lack a tax invoice. Those dated after the day, those of zero or less
    // and those marked as without VAT don't count.
    withoutInvoice += statements.filter(
      ({ date, totalAmount, taxStatus, isNoVat }) =>
        date <= day && totalAmount > 0 && !isNoVat && (taxStatus === 'unissued' || taxStatus === 'none'),
    ).length;
    const { total: owed, open } = claimOfLedger(ledger);
    const since = awaitedSince(open.map(({ row }) => row));
    // The test for an empty text is needed: '' sorts before every day, so a party with no awaited
    // row would otherwise pass as long overdue.
    const isLong = since !== '' && since <= longAgo;
    // Parties that owe nothing, or have paid too much, stay out of the ranking. The first ledger
    // row is kept just to break ties between equal debts.
    if (owed > 0) owing.push({ name, owed, isLong, first: ledger[0]! });
  }
  // The ranking is cut to three, while longOverdue counts the whole list, so the badge can name
  // more parties than the card has rows.
  return {
    withoutInvoice,
    top: owing.sort((a, b) => b.owed - a.owed || comparePsmStatementChrono(a.first, b.first)).slice(0, 3),
    longOverdue: owing.filter(({ isLong }) => isLong).length,
    credits: creditsHeld(true).sort((a, b) => b.credit - a.credit),
  };
}

/**
 * Draws five events at most and sums up the rest in one line: 8 events give five rows and "… 외
 * 3건". An empty day gets a row that says so.
 */
function todayCard(events: ReturnType<typeof todaysEvents>, carriedOver: number): Card {
  return {
    kind: 'card',
    title: [
      `📅 오늘 일정 (${events.length}건)`,
      ...(carriedOver ? [' · ', toned('warn', `미완료 이월 ${carriedOver}건`)] : []),
    ],
    rows: [
      ...events.slice(0, 5).map((event) => ({
        text: [
          '• ',
          bold(event.all_day ? '종일' : event.start_time || '09:00'),
          ...(event.is_done ? [' ', toned('success', '[완료]')] : []),
          ` ${event.title}`,
        ],
      })),
      ...(events.length > 5 ? [{ text: [toned('muted', `… 외 ${events.length - 5}건`)] }] : []),
      ...(events.length ? [] : [{ text: [toned('muted', '오늘 등록된 일정이 없습니다.')] }]),
    ],
  };
}

function billsCard({ bills, urgent }: ReturnType<typeof openBills>): Card {
  // The title counts every open bill, but the rows show urgent ones, four at most. With 6 open and
  // 5 urgent the title says 6 and 5 above four rows.
  return {
    kind: 'card',
    tone: urgent.length ? 'danger' : 'muted',
    title: [
      `🏛️ 지로·공과금 미납 (${bills.length}건`,
      ...(urgent.length ? [' · ', toned('danger', `임박/경과 ${urgent.length}건`)] : []),
      ')',
    ],
    rows: urgent.length
      ? urgent.slice(0, 4).map(({ issuerName, totalAmount, ddayLabel, dueDate }) => ({
          text: [
            '• ',
            bold(issuerName),
            ` ${formatWon(totalAmount)} `,
            toned('warn', `(${ddayLabel || dueDate})`),
          ],
        }))
      : [{ text: [toned('muted', '7일 내 마감 임박 지로가 없습니다 ✅')] }],
  };
}

function moneyCard({ withoutInvoice, top, longOverdue, credits }: ReturnType<typeof moneyFigures>): Card {
  // Flattens names and sums into one run of text pieces. Index 0 is falsy, so the comma stands
  // between holders and not before the first.
  const holders = credits.slice(0, 4).flatMap(({ name, credit }, index) => {
    return [...(index ? [', '] : []), bold(name), `(${formatWon(credit)})`];
  });
  return {
    kind: 'card',
    title: [
      '💰 정산·세무 체크',
      ...(longOverdue ? [' · ', toned('danger', `30일+ 장기미수 ${longOverdue}곳`)] : []),
    ],
    rows: [
      { text: ['• 세금계산서 미발행: ', bold(`${withoutInvoice}건`)] },
      ...top.map(({ name, owed }, index) => ({
        text: [`• 미수 ${index + 1}위 `, bold(name), ': ', bold(formatWon(owed), 'danger')],
      })),
      ...(top.length ? [] : [{ text: '• 미수금 없음 🎉' }]),
      ...(holders.length ? [{ text: [toned('primary', '• 💰 선입금 보유: '), ...holders] }] : []),
    ],
  };
}

export function showBriefing(): string {
  const day = today();
  const events = todaysEvents(day);
  const hasFinance = canAccessFinanceForAi();
  // Without finance rights no bill or ledger is read. The empty lists keep the counts below at 0,
  // and the undefined money leaves out both finance cards.
  const bills = hasFinance ? openBills() : { bills: [], urgent: [] };
  const money = hasFinance ? moneyFigures(day) : undefined;
  // Undefined without the rights and also when nobody owes anything. In both cases the reminder
  // button for the top debtor is left out.
  const first = money?.top[0];
  say('hero', [
    paragraph([bold(`☀️ ${day} (${weekdayOf(day)}요일) ${hasFinance ? '사장님 통합' : '오늘'} 브리핑`)]),
    {
      kind: 'grid',
      cards: [todayCard(events, countCarriedOver()), ...(money ? [billsCard(bills), moneyCard(money)] : [])],
    },
    buttons(
      button('🚗 오늘 동선 카톡복사', 'copySchedule', { mode: 'day', date: day }, 'kakao'),
      hasFinance && button('📒 매출원장', 'openScreen', { screen: 'sales' }),
      bills.bills.length > 0 && button('🏛️ 지로관리', 'openScreen', { screen: 'giro' }),
      first !== undefined && button('💬 1위 미수안내', 'remindUnpaid', { party: first.name }, 'kakao'),
    ),
  ]);
  // A short summary for the caller; the cards themselves have already been posted by say.
  return `오늘 통합 브리핑 완료 (일정 ${events.length}건, 미납지로 ${bills.bills.length}건, 장기미수 ${money?.longOverdue ?? 0}곳)`;
}
