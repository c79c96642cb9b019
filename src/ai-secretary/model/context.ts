/** The firm's present state as text, for a model to answer from. Built anew for each question. */

import { getGiroBillDetails } from '../../books/documents/giro-bill';
import { findDirectoryEntry, getClientDirectoryMap } from '../../books/party/directory';
import { closingsOf, settledAs, tellClosings } from '../../books/rules/ledger/details';
import { getEventLedgerNums } from '../../books/rules/ledger/event-figures';
import { buildLedgersInSlices, getPartyLedger, isOnOtherSideOnly } from '../../books/rules/ledger/ledgers';
import { matchEventSearchQuery } from '../../books/search';
import { command } from '../../core/command';
import { state } from '../../core/state';
import { addDays, today, weekdayOf } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { forEachInSlices, nextTask } from '../../core/values/slices';
import { searchWords } from '../../core/values/text';
import { findParties } from '../../korean/names/parties';
import { openMemos } from '../actions/directory';
import { conversation } from '../conversation';
import { aiSecretaryMemory } from '../memory/memory';
import { openBillEvents } from '../money/bills';
import {
  creditsHeld,
  getTopUnpaidVendors,
  getVendorUnpaidSummary,
  isStatement,
  totalsOfMonth,
} from '../money/figures';
import { canAccessFinanceForAi } from '../money/rights';
import { buildRangeDates, weekRange } from '../ranges';
import { collectEventsForDateRange, tellableEvents, toldEvent } from '../schedule';
import { pastPrices, quoteKnowledge, savedQuoteLines } from './prices';

interface Question {
  text: string;
  parties: readonly string[];
  /**
   * Decides whether amounts, ledger sums, bills and quotes enter the text. Dates, titles, client
   * names, memos and contact details are told either way.
   */
  hasFinance: boolean;
}

/**
 * One block of lines. It may answer at once or with a promise, since the builder awaits both
 * alike.
 */
type Section = () => readonly string[] | Promise<readonly string[]>;

/**
 * Gives a date its weekday, as in 2024-05-10(금), so that the model needn't work it out.
 */
const day = (date: string) => `${date}(${weekdayOf(date)})`;
/**
 * Counts weeks from the present one: 0 is this week, 1 the next.
 */
const span = (weeks: number) => {
  const { startDate, endDate } = weekRange(today(), weeks);
  return `${startDate} ~ ${endDate}`;
};

/**
 * Spells out what relative words such as 내일 or 다음 주 mean today, as dates the model can copy. The
 * empty string at the end becomes a blank line once the sections are joined.
 */
function dateTable(): string[] {
  const now = today();
  // Keyed by date, so the calendar below can look up its label. If today is 2024-05-10, the key
  // 2024-05-12 gives [모레], and a date without a key gets no label.
  const names: Record<string, string> = {
    [addDays(now, -1)]: ' [어제]',
    [now]: ' [오늘]',
    [addDays(now, 1)]: ' [내일]',
    [addDays(now, 2)]: ' [모레]',
  };
  const days = buildRangeDates(addDays(now, -1), addDays(now, 13));
  return [
    '[날짜 기준표]',
    `오늘: ${now} (${weekdayOf(now)}요일)`,
    `이번 주(일~토): ${span(0)}`,
    `다음 주(일~토): ${span(1)}`,
    `달력: ${days.map((date) => day(date) + (names[date] ?? '')).join(', ')}`,
    '',
  ];
}

/**
 * Words that tell what kind of answer is wanted, not which job is meant. As search words they
 * would bring in events that have nothing to do with the question.
 */
const KEYWORD_STOPS = new Set(
  '오늘 내일 모레 이번 다음 지난 일정 스케줄 알려줘 보여줘 있어 어때 언제 전화번호 연락처 미수금 매출 매입'.split(
    ' ',
  ),
);

/**
 * Lists the events from three days back to 21 days ahead whatever the question is, then adds
 * matches from other dates through keywordLines.
 */
async function eventLines({ text, hasFinance }: Question): Promise<string[]> {
  const now = today();
  const hits = collectEventsForDateRange(buildRangeDates(addDays(now, -3), addDays(now, 21)));
  // Caps the text at 48 events, while the heading still gives the number of all hits, so the model
  // can tell that there are more.
  const lines = hits.slice(0, 48).map(({ date, event }) => {
    const { title, client_name: client, amount, is_done, id } = event;
    const { status, closings } = getEventLedgerNums(event);
    // Only the status 'paid' counts as settled, and settledAs words it from the closings. Any
    // other status reads 미수. The word is shown only beside an amount, so only with the finance
    // right.
    const paid = status === 'paid' ? settledAs(closings, '완납') : '미수';
    const parts = [
      `${day(date)} ${event.all_day ? '종일' : (event.start_time ?? '')}`,
      title,
      ...(client ? [`거래처:${client}`] : []),
      ...(hasFinance && amount && amount > 0 ? [`${formatWon(amount)}(${paid})`] : []),
    ];
    // Twelve characters of the id are enough to tell events apart in the text at less length. It
    // is a prefix, not the whole id.
    return `- ${parts.join(' | ')}${is_done ? ' [완료]' : ''} [id:${id.slice(0, 12)}]`;
  });
  // Holds the ids of all hits, also of those past the 48th, so the keyword search doesn't return
  // to events of this range.
  const listed = new Set(hits.map(({ event }) => event.id));
  return [
    `[실시간 등록 일정 (-3일~+21일, 총 ${hits.length}건)]`,
    ...(lines.length ? lines : ['(등록된 일정 없음)']),
    ...(await keywordLines(text, listed, hasFinance)),
    '',
  ];
}

/**
 * Finds events outside the listed range that match at least one word of the question. Without
 * search words it returns before reading any event, and without matches it leaves out its heading
 * too.
 */
async function keywordLines(text: string, listed: ReadonlySet<string>, hasFinance: boolean) {
  const tokens = searchWords(text, KEYWORD_STOPS);
  const lines: string[] = [];
  if (!tokens.length) return lines;
  const isTellable = tellableEvents();
  // The callback's answer says whether to go on: true for a skipped event, false once the twelfth
  // line is in. Deleted and already listed events are passed over first, before the dearer text
  // search.
  await forEachInSlices(state.events, (event) => {
    if (event.is_deleted || listed.has(event.id)) return true;
    if (!tokens.some((token) => matchEventSearchQuery(event, token)) || !isTellable(event)) return true;
    // Date, title, client and amount come from toldEvent, not from the stored event, so take any
    // further field that is told from there as well.
    const { start_date, title, client_name: client, amount } = toldEvent(event);
    const parts = [
      `${start_date} ${event.all_day ? '종일' : (event.start_time ?? '')}`,
      title,
      ...(client ? [client] : []),
      ...(hasFinance && amount && amount > 0 ? [formatWon(amount)] : []),
    ];
    return lines.push(`- ${parts.join(' | ')}`) < 12;
  });
  return lines.length ? ['[키워드 관련 기타 일정]', ...lines] : [];
}

function memoLines(): string[] {
  const memos = openMemos().slice(0, 12);
  const lines = memos.map(({ is_pinned, content, title }) => {
    // Falls back to the title when a memo has no content. Line breaks are folded into spaces, so
    // each memo keeps to one line, cut at 90 characters.
    const text = (content || title || '').replace(/\s+/g, ' ').slice(0, 90);
    return `- ${is_pinned ? '[고정] ' : ''}${text}`;
  });
  return [`[공용 포스트잇 메모 (${memos.length}건)]`, ...(lines.length ? lines : ['(없음)'])];
}

function thisMonthLine(): string {
  const month = today().slice(0, 7);
  const [sales, purchase] = [totalsOfMonth(month, true), totalsOfMonth(month, false)];
  return `- 이번 달(${month}): 매출 ${formatWon(sales.total)}(${sales.count}건, 당기미수 ${formatWon(sales.unpaid)}) / 매입 ${formatWon(purchase.total)}(${purchase.count}건, 미지급 ${formatWon(purchase.unpaid)})`;
}

function lastMonthLine(): string {
  // Steps back one day from the first of this month, which also works across a year: in 2024-01
  // the day before 2024-01-01 is 2023-12-31, which gives 2023-12.
  const month = addDays(`${today().slice(0, 7)}-01`, -1).slice(0, 7);
  const [sales, purchase] = [totalsOfMonth(month, true), totalsOfMonth(month, false)];
  return `- 지난 달(${month}): 매출 ${formatWon(sales.total)}(${sales.count}건) / 매입 ${formatWon(purchase.total)}(${purchase.count}건)`;
}

/**
 * Up to twelve parties on one line, each with its unpaid sum and count. An empty list joins to an
 * empty string, which becomes 없음, so the model reads that there are none.
 */
const mostUnpaid = (isSales: boolean) =>
  getTopUnpaidVendors(12, isSales)
    .map(({ name, unpaid, count }, index) => `${index + 1}.${name}(${formatWon(unpaid)}/${count}건)`)
    .join(', ') || '없음';

/** Each reads all ledgers, so each is a section of its own. */
const MONEY_SECTIONS: Section[] = [
  () => ['[실시간 매출·매입·미수 요약]', thisMonthLine()],
  () => [lastMonthLine()],
  () => [`- 미수금(받을 돈) 상위 거래처: ${mostUnpaid(true)}`],
  () => [`- 미지급(줄 돈) 상위 매입처: ${mostUnpaid(false)}`],
];

/**
 * Adds no lines when neither side holds a credit. The heading appears as soon as one side does.
 */
function creditLines(): string[] {
  const listOf = (isSales: boolean) =>
    creditsHeld(isSales)
      .map(({ name, credit }) => `${name}(${formatWon(credit)})`)
      .join(', ');
  const [received, paid] = [listOf(true), listOf(false)];
  return [
    ...(received || paid ? ['[거래처 보유 선입금·선지급 잔액]'] : []),
    ...(received ? [`- 매출처 선입금(선수금): ${received}`] : []),
    ...(paid ? [`- 매입처 선지급(선급금): ${paid}`] : []),
  ];
}

function billLines(): string[] {
  const bills = openBillEvents(tellableEvents());
  if (!bills.length) return [];
  return [
    `[미납 지로·공과금 납기 현황 (총 ${bills.length}건)]`,
    ...bills.slice(0, 12).map((event) => {
      // The due date and the days left come from getGiroBillDetails. A bill without a date reads
      // 기한미정, and an empty day label is dropped.
      const { dueDate, ddayLabel, issuerName, totalAmount, projectMemo } = getGiroBillDetails(event);
      const due = [dueDate || '기한미정', ddayLabel].filter(Boolean).join(' ');
      return `- [${due}] ${issuerName} | ${formatWon(totalAmount)}${projectMemo && ` (${projectMemo})`}`;
    }),
  ];
}

const ASKS_FOR_CONTACT = /전화|연락처|번호|이메일|메일|주소|담당자|사업자/;

function sumsOfParty(party: string, isSales: boolean): string {
  // The labels for turnover, open balance and money settled, in that order; the lines below pick
  // them by index. The two sides of the books use different words for the same figures.
  const words = isSales ? ['매출', '미수', '수금'] : ['매입', '미지급', '지급'];
  const { curTotal, carryUnpaid, received, closings, balance, planned } = getVendorUnpaidSummary(
    party,
    isSales,
  );
  return [
    `당기${words[0]}:${formatWon(curTotal)}`,
    `전기이월${words[1]}:${formatWon(carryUnpaid)}`,
    `당기${words[2]}:${formatWon(received)}`,
    ...tellClosings(closings),
    `총${words[1]}잔액:${formatWon(balance)}`,
    ...(isSales ? [`이후 예정된 작업으로 더 받을 돈:${formatWon(planned)}`] : []),
  ].join(' | ');
}

const LATEST = 6;
const INVOICED: Record<string, string> = {
  issued: '계산서 있음',
  card: '카드전표',
  cash_receipt: '현금영수증',
};

/** Whether a paper is paid and has its invoice, which a model would otherwise make up. */
function papersOfParty(party: string, isSales: boolean): string[] {
  // Drops statements dated after today, then keeps the last six in the ledger's order.
  const rows = getPartyLedger(party, isSales)
    .filter((row) => isStatement(row) && row.date <= today())
    .slice(-LATEST);
  return rows.map((row) => {
    const { date, title, totalAmount, isPaid, isPartial, taxStatus } = row;
    // Full payment is tested before part payment. Only a paper with neither is called open, in the
    // word for its side.
    const paid = isPaid
      ? settledAs(closingsOf(row), '완납')
      : isPartial
        ? '일부 결제'
        : isSales
          ? '미수'
          : '미지급';
    return `- [${date}] ${isSales ? '매출' : '매입'} ${formatWon(totalAmount)} | ${paid} | ${INVOICED[taxStatus] ?? '계산서 없음'} | ${title}`;
  });
}

/**
 * Gives full details when the party has a directory entry. Otherwise it gives a contact list, and
 * only if the question asks for contact data.
 */
function partyLines({ text, parties, hasFinance }: Question): string[] {
  // A party named in the question wins over the last one talked about, so a follow-up such as
  // "전화번호는?" still finds its party.
  const party = findParties(text, parties)[0]?.name || conversation.get().lastContext.lastVendor;
  const entry = party ? findDirectoryEntry(party) : undefined;
  if (entry) {
    const { manager, phone, email, location, bizNumber } = entry;
    // Leaves out a side when the party is only on the other one, so a pure supplier gets no line
    // of empty sales figures.
    const sides = [true, false].filter((isSales) => !isOnOtherSideOnly(party, isSales));
    const money = hasFinance ? sides.map((isSales) => ` | ${sumsOfParty(party, isSales)}`).join('') : '';
    return [
      `[주목 거래처 상세: ${party}] 담당자:${manager || '-'} | 전화:${phone || '-'} | 이메일:${email || '-'} | 주소:${location || '-'} | 사업자:${bizNumber || '-'}${money}`,
      ...(hasFinance ? sides.flatMap((isSales) => papersOfParty(party, isSales)) : []),
    ];
  }
  if (!ASKS_FOR_CONTACT.test(text)) return [];
  const known = [...getClientDirectoryMap().values()].filter(({ phone, email }) => phone || email);
  if (!known.length) return [];
  return [
    '[등록 거래처 연락처 목록]',
    ...known
      .slice(0, 25)
      .map(
        ({ name, phone, email, manager }) =>
          `- ${name}: 전화 ${phone || '-'} / 이메일 ${email || '-'} / 담당 ${manager || '-'}`,
      ),
  ];
}

/** In slices, so that the page takes input while a large workspace is read. */
export const buildLiveWorkspaceContext = command(
  'buildLiveWorkspaceContext',
  async (text: string, parties: readonly string[]): Promise<string> => {
    // Read once, so all sections of one answer go by the same right.
    const hasFinance = canAccessFinanceForAi();
    const question = { text, parties, hasFinance };
    // The order here is the order in the text. Money sections, creditLines and billLines don't
    // check the finance right themselves, so they must stay inside the conditional spreads.
    const sections: Section[] = [
      dateTable,
      () => eventLines(question),
      memoLines,
      ...(hasFinance ? [...MONEY_SECTIONS, creditLines, billLines] : []),
      () => partyLines(question),
      ...(hasFinance ? [() => savedQuoteLines(text), () => pastPrices(text)] : []),
    ];
    // Builds the ledgers in slices before any section reads them, and skips that work when no sums
    // may be told.
    if (hasFinance) await buildLedgersInSlices();
    await nextTask();
    const lines: string[] = [];
    for (const build of sections) {
      // An answer without one section beats none.
      try {
        // Lines are added only after a section has finished, so one that fails leaves no half
        // block behind.
        lines.push(...(await build()));
      } catch (error) {
        console.error('[ai context]', error);
      }
      await nextTask();
    }
    const knowledge = hasFinance ? (quoteKnowledge(text) ?? '') : '';
    // Memory comes first and quote knowledge last. Nothing is put between the three parts, so line
    // breaks at the seams must come from the strings themselves.
    return aiSecretaryMemory.formatForPrompt(text) + lines.join('\n') + knowledge;
  },
);
