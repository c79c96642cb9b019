/** The firm's own overview: every party's balance, and the payment books. */

import type { PartyDetails } from '../../books/party/client-record';
import { sumOf } from '../../books/rules/amounts';
import { mergedClosings } from '../../books/rules/ledger/details';
import type { Closing } from '../../books/rules/types';
import { formatAmount } from '../../core/values/money';
import { cx } from '../../ui';
import { type BookTotal, balanceDay, type PartyBalance, sumUpBalances } from './balances';
import { type ColumnHead, Frame, ItemsTable, numberCell, SectionHeading, textCell, WideRow } from './frame';
import { periodOf, type ReportKind, type SheetProps } from './report';

/**
 * The order must match the cells that partyRow writes, one per head. The total row counts on nine
 * columns too: its cells span 3 + 4 + 2. The row for an empty list takes its span from this
 * array's length, so a new column needs changes in partyRow and foot, but not there.
 */
const COLUMNS: ColumnHead[] = [
  ['No.', 34],
  ['거래처명'],
  ['사업자번호 / 연락처', 100],
  ['전기이월', 76, 'num'],
  ['당기발생액', 80, 'num'],
  ['당기결제액', 80, 'num'],
  ['현 잔액', 88, 'num'],
  ['최근거래일', 72],
  ['경과일', 54],
];

/**
 * The limit is inclusive: at 29 days the cell stays a plain note, at 30 it turns strong and due.
 * The closing notice spells out the 30 in its own text, so both have to change together.
 */
const LONG_OVERDUE_DAYS = 30;

/** "1,100,000", and below it "대손 300,000" */
const settledText = (paid: number, closings: readonly Closing[]) =>
  [
    ...(paid || !closings.length ? [formatAmount(paid)] : []),
    ...closings.map(({ name, sum }) => `${name} ${formatAmount(sum)}`),
  ].join('\n');

/**
 * The comparison is strict, so equal amounts add nothing to the sheet. With 200,000 remaining and
 * 500,000 asked, the row gets a second line for the 500,000. The summary figure and the extra
 * notice hang on the same test, so they appear when at least one row has that line.
 */
const isAskedForMore = ({ asked, remaining }: PartyBalance) => asked > remaining;

/**
 * Remaining and credit come from one balance cut at zero on either side, so at most one of them is
 * above 0. A balance of -50,000 gives remaining 0 and credit 50,000, and the cell then reads as a
 * deposit in the "paid" look instead of showing 0. Zero elapsed days and missing contact details
 * become a dash. The name can serve as key because sumUpBalances groups by it.
 */
const partyRow = (
  party: PartyBalance,
  { bizNumber, phone }: PartyDetails,
  index: number,
  isSales: boolean,
) => (
  <tr key={party.name}>
    <td class="index">{index + 1}</td>
    {textCell(party.name, 'strong')}
    {textCell([bizNumber, phone].filter(Boolean).join(' /\n') || '-', 'center note lines')}
    {numberCell(party.carry)}
    {numberCell(party.total)}
    {numberCell(settledText(party.paid, party.closings), 'paid lines')}
    <td class={cx('num heavy', party.remaining > 0 ? 'due' : 'paid')} contentEditable>
      {party.credit > 0 ? `선금 ${formatAmount(party.credit)}` : formatAmount(party.remaining)}
      {isAskedForMore(party) && (
        <small class="asked">{`${isSales ? '받을' : '줄'} 돈 ${formatAmount(party.asked)}`}</small>
      )}
    </td>
    <td class="date">{party.lastDate || '-'}</td>
    <td class={party.elapsedDays >= LONG_OVERDUE_DAYS ? 'center strong due' : 'center note'}>
      {party.elapsedDays > 0 ? `D+${party.elapsedDays}일` : '-'}
    </td>
  </tr>
);

/**
 * A statement whose money went into another book counts once in each. If 100,000 is billed in one
 * book and paid through a second, the first shows 100,000 billed and 0 settled, the second 0
 * billed and 100,000 settled. Billed less settled in one line therefore need not equal its unpaid
 * amount, which stays with the statement's own book.
 */
const Books = ({ books, isSales }: { books: BookTotal[]; isSales: boolean }) => (
  <div class="book-totals">
    <SectionHeading>입출금 결제장부별 집계 현황</SectionHeading>
    <ItemsTable
      columns={[
        ['결제장부명'],
        ['전표수', 70],
        ['전표 발생합계', 120, 'num'],
        [isSales ? '당기 입금(수금)액' : '당기 출금(지급)액', 120, 'num'],
        ['미정산 잔액', 120, 'num'],
      ]}
    >
      {books.map(({ name, count, billed, settled, unpaid }) => (
        <tr key={name}>
          {textCell(`💳 ${name}`, 'strong')}
          {textCell(`${formatAmount(count)}건`, 'center')}
          {numberCell(billed)}
          {numberCell(settled, 'strong paid')}
          {numberCell(unpaid, 'strong')}
        </tr>
      ))}
    </ItemsTable>
  </div>
);

/**
 * The figures come from one call of sumUpBalances, so rows, total row, summary card and book table
 * agree with each other. Frame hands the finished footer to its child function, which passes it on
 * as the table's ending, after the book table, to keep both with the last rows.
 */
function BalanceSheet(sheet: SheetProps) {
  const { context, detailsOf } = sheet.report;
  const { isSales } = context;
  const { parties, books } = sumUpBalances(context);
  // Adds up one column over the listed parties, so the totals match the rows above them. In the
  // summary's list of closings a number of the same name hides this function.
  const sum = (key: 'carry' | 'total' | 'paid' | 'remaining' | 'credit' | 'asked') =>
    sumOf(parties, (party) => party[key]);
  // Less this, what remains is what the other columns come to.
  const credit = sum('credit');
  // Brings the parties' closings together for the whole sheet. The total row prints them below the
  // paid sum, and the summary gives each its own line.
  const closings = mergedClosings(parties.map((party) => party.closings));
  // Given to Frame as part of meta, which replaces the recipient's lines it would otherwise print.
  // That suits a sheet that covers the whole side even while the context names one party. The
  // count is of the parties left after sumUpBalances has dropped those without figures.
  const coverage = (
    <b>{`${isSales ? '전체 매출거래처 미수현황' : '전체 매입거래처 미지급현황'} (총 ${parties.length}곳)`}</b>
  );
  // Holds bare cells, because ItemsTable wraps them in the row itself. Deposits get their own line
  // and are not netted: one party owing 300,000 and another 50,000 ahead read as 300,000 and a
  // deposit of 50,000, not as 250,000.
  const foot = (
    <>
      <td class="center" colSpan={3}>{`총 합 계 (${parties.length}개 거래처)`}</td>
      {numberCell(sum('carry'))}
      {numberCell(sum('total'))}
      {numberCell(settledText(sum('paid'), closings), 'paid lines')}
      {numberCell(
        [`₩${formatAmount(sum('remaining'))}`, ...(credit ? [`선금 ${formatAmount(credit)}`] : [])].join(
          '\n',
        ),
        'grand lines',
      )}
      <td colSpan={2} />
    </>
  );
  // The first summary entry becomes the head of the card, so the remaining sum has to stay in
  // front. Labels serve as keys in the card and must differ from each other.
  return (
    <Frame
      {...sheet}
      heading={{
        title: isSales ? '미수금 총괄 현황표' : '미지급금 총괄 현황표',
        badge: '경영리포트',
        subtitle: 'B A L A N C E   &   T R E A S U R Y   R E P O R T',
      }}
      meta={[
        ['집계기간', periodOf(context)],
        ['집계대상', coverage],
      ]}
      summary={[
        [isSales ? '총 미수금 잔액 합계' : '총 미지급금 잔액 합계', sum('remaining')],
        ...(credit ? [[isSales ? '받아 둔 선금 합계' : '미리 준 선금 합계', credit] as const] : []),
        ...(parties.some(isAskedForMore)
          ? [[isSales ? '지금 받을 돈' : '지금 줄 돈', sum('asked')] as const]
          : []),
        [`당기 총 발생액 (${parties.length}곳)`, sum('total')],
        [isSales ? '당기 총 수금액' : '당기 총 지급액', sum('paid'), 'paid'],
        ...closings.map(({ name, sum }) => [`당기 ${name}`, sum, 'paid'] as const),
        ['전기이월 합계', sum('carry')],
      ]}
      closing={{
        noticeTitle: '경영 리포트 요약 비고',
        notices: [
          `기준일(${balanceDay(context)}) 현재 미정산 잔액이 큰 순서로 정렬된 경영 관리용 리포트입니다.`,
          ...(parties.some(isAskedForMore)
            ? [
                `현 잔액은 아직 하지 않았거나 금액이 정해지지 않은 일의 선금까지 뺀 장부 금액입니다. 지금 ${isSales ? '받을' : '줄'} 돈이 그와 다르면 아래에 함께 적었습니다.`,
              ]
            : []),
          '경과일(D+일)이 30일 이상인 장기 미수·미지급 거래처는 강조 표시됩니다.',
        ],
        signTitle: '검토 / 작성자',
        greeting: '내부 경영관리용 재무 리포트',
      }}
    >
      {(footer) => (
        <ItemsTable
          class="many-columns"
          columns={COLUMNS}
          foot={foot}
          ending={[books.length > 0 && <Books books={books} isSales={isSales} />, footer]}
        >
          {parties.map((party, index) => partyRow(party, detailsOf(party.name), index, isSales))}
          {!parties.length && (
            <WideRow class="empty-row" span={COLUMNS.length}>
              집계할 거래처 잔액 내역이 없습니다.
            </WideRow>
          )}
        </ItemsTable>
      )}
    </Frame>
  );
}

/**
 * Registered in REPORT_KINDS, and also what kindOf falls back on for an unknown key, there with
 * another prefix. The prefix opens the document number.
 */
export const balanceOverview: ReportKind = {
  prefix: 'BR',
  label: '📊 미수·시재 총괄 리포트',
  // The top bar shows this while the kind is open on its own; a combined report has a fixed title
  // instead.
  viewerTitle: ({ context }) =>
    context.isSales ? '매출처 미수금 총괄 및 시재 리포트' : '매입처 미지급 총괄 및 시재 리포트',
  // Becomes the title of the HTML document when this kind is the first one rendered. Both ends of
  // the period are in it, which tells papers of different periods apart.
  documentTitle: ({ context: { isSales, startDate, endDate } }) =>
    `${isSales ? '매출처미수금총괄잔액표' : '매입처미지급총괄잔액표'}_${startDate}_${endDate}`,
  Sheet: BalanceSheet,
};
