/** The period ledger: a row for every item, or a row for every statement. */

import type { ComponentChildren } from 'preact';
import { tellTurn } from '../../books/rules/claims/instalments';
import {
  asCustomerReads,
  closedBy,
  isRefundRow,
  isVoucherRow,
  settledBy,
  sumOfClosings,
} from '../../books/rules/ledger/details';
import type { StatementDetails } from '../../books/rules/types';
import { amountOrDash, formatAmount } from '../../core/values/money';
import { cx } from '../../ui';
import { type ErpPrintContext, type ReportRow, requestedSum } from '../context';
import {
  accountOn,
  type ColumnHead,
  carryFigure,
  closingFigures,
  Frame,
  ItemsTable,
  numberCell,
  periodBalanceFigure,
  quantityCell,
  Reconciliation,
  SectionHeading,
  sinceFigures,
  specification,
  textCell,
  WideRow,
} from './frame';
import { itemLinesOf, memoForParty, partyPrefix, summaryName } from './lines';
import { periodOf, type ReportKind, type SheetProps, titleWithPeriod } from './report';

/**
 * A row must give a cell for every one of these, also for those its report doesn't print. A name
 * added here therefore fails to compile until each row has a cell for it.
 */
type Column = 'date' | 'kind' | 'name' | 'qty' | 'price' | 'supply' | 'tax' | 'total' | 'paid' | 'balance';
/**
 * A report drops a column by having no key for it. The order of the keys is the order of printing,
 * for the heads as well as for the cells.
 */
type Columns = Readonly<Partial<Record<Column, ColumnHead>>>;

/**
 * Two places count on this order: a note row leaves the first two columns blank and spans the
 * rest, and the foot folds everything before the supply into one label.
 */
const DETAIL_COLUMNS: Columns = {
  date: ['거래일자', 66],
  kind: ['구분', 36],
  name: ['품목명 및 적요'],
  qty: ['수량', 32],
  price: ['단가', 66, 'num'],
  supply: ['공급가액', 68, 'num'],
  tax: ['세액', 58, 'num'],
  total: ['거래합계', 70, 'num'],
  paid: ['결제액', 64, 'num'],
  balance: ['누적잔액', 74, 'num'],
};

/**
 * Without quantity and price, so the cells that rows still make for those two are never picked.
 * Payments after the period use these columns under the detailed ledger too.
 */
const SIMPLE_COLUMNS: Columns = {
  date: ['거래일자', 78],
  kind: ['구분', 48],
  name: ['품목명 및 적요'],
  supply: ['공급가액', 80, 'num'],
  tax: ['세액', 66, 'num'],
  total: ['거래합계', 84, 'num'],
  paid: ['결제액', 80, 'num'],
  balance: ['누적잔액', 88, 'num'],
};

const columnsOf = (isDetailed: boolean) => (isDetailed ? DETAIL_COLUMNS : SIMPLE_COLUMNS);
/**
 * Object.keys is typed as plain strings, hence the cast. Keys like these come back in the order
 * they were written, which keeps cells under their heads.
 */
const keysOf = (columns: Columns) => Object.keys(columns) as Column[];
const widthOf = (columns: Columns) => keysOf(columns).length;

/** A cell belongs to its column: every row has one for each column of either report. */
const inColumns = (columns: Columns, cells: Readonly<Record<Column, ComponentChildren>>) =>
  keysOf(columns).map((column) => cells[column]);

const tagCell = (text: string, type: string) => (
  <td class="tag-cell">
    <span class={`tag type-${type}`}>{text}</span>
  </td>
);

/**
 * The first match wins: a refund, then a closing, then the type of the voucher. Whatever is left
 * counts as goods going out for sales, or coming in for purchases.
 */
function typeCell(row: ReportRow, isSales: boolean) {
  const { voucherType, isPrepaid } = row;
  if (isRefundRow(row)) return tagCell('환불', 'settle');
  // Only rows of the settlement history are asked what closed them. If that gives nothing, the row
  // goes on to be named as an ordinary collection or payment.
  const closing = row.isSettlementHistory && closedBy(row);
  if (closing) return tagCell(asCustomerReads(closing), 'settle');
  if (voucherType === 'collection') return tagCell(isPrepaid ? '선입' : '수금', 'settle');
  if (voucherType === 'payment') return tagCell(isPrepaid ? '선지급' : '지급', 'settle');
  return isSales ? tagCell('출고', 'out') : tagCell('입고', 'in');
}

const dash = numberCell('-');
/**
 * Spread into a row's cells, this replaces all three amounts together, so that a row never shows a
 * dash beside a zero.
 */
const NO_AMOUNTS = { supply: dash, tax: dash, total: dash };

/**
 * The table puts this row first and leaves it out when the carried balance is exactly zero. A
 * negative balance is still shown.
 */
const carryRow = ({ startDate, carry }: ErpPrintContext, isDetailed: boolean) => (
  <tr class="carry-row">
    {inColumns(columnsOf(isDetailed), {
      date: (
        <td class="date">
          {startDate}
          <div class="second-line">이전 이월</div>
        </td>
      ),
      kind: tagCell('이월', 'carry'),
      name: textCell(`전기이월 기초잔액 (${formatAmount(carry.count)}건 누적)`),
      ...{ qty: dash, price: dash, ...NO_AMOUNTS, paid: dash },
      balance: numberCell(carry.rawUnpaid),
    })}
  </tr>
);

const amountCells = (row: StatementDetails) => ({
  supply: numberCell(row.supplyAmount),
  tax: numberCell(row.vatAmount),
  total: numberCell(row.totalAmount, 'strong'),
});

/** In a period without statements, the customer still learns what the balance is made of. */
function carriedRows(context: ErpPrintContext, isDetailed: boolean) {
  const { carry, carryUnpaidRows } = context;
  const unpaid = context.isSales ? '미수' : '미지급';
  // Starts from zero and not from the carried balance, because these rows are what that balance is
  // made of. The sum grows while the rows are mapped, so each shows the balance up to and
  // including itself: 30,000 and 50,000 give 30,000 and 80,000. Sorting the rows has to happen
  // before this.
  let balance = 0;
  const rows = carryUnpaidRows.map((row) => {
    balance += row.unpaidAmount;
    return (
      <tr key={row.id} class="carried-row">
        {inColumns(columnsOf(isDetailed), {
          date: <td class="date">{row.date}</td>,
          kind: tagCell(`이월${unpaid}`, 'carry'),
          name: textCell(partyPrefix(context, row.vendorName) + summaryName(row, `${unpaid}내역`)),
          qty: textCell(row.items.length, 'center'),
          price: dash,
          ...amountCells(row),
          paid: numberCell(amountOrDash(row.paidAmount), 'paid'),
          balance: numberCell(balance, 'strong carried'),
        })}
      </tr>
    );
  });
  // The amount in the notice is the context's unpaid carry, not the running sum of the rows, while
  // the count is that of the rows listed below it.
  return [
    <WideRow class="notice-row" span={widthOf(columnsOf(isDetailed))}>
      {`📌 당기(${periodOf(context)}) 신규 거래 없음 — 아래는 현재 ${unpaid}잔액 ₩${formatAmount(carry.unpaid)} 의 상세 ${unpaid}내역 (${rows.length}건) 입니다.`}
    </WideRow>,
    rows,
  ];
}

/**
 * An empty string stands for no memo, whether it is switched off or there is none. Callers test it
 * before they add brackets or a label.
 */
const memoOf = (row: ReportRow, { includeMemo }: ErpPrintContext) => (includeMemo ? memoForParty(row) : '');

/**
 * One table row per statement. It serves the whole summary, the vouchers of the detailed ledger
 * and the payments after the period; the flag must match the columns of the table that the row
 * goes into.
 */
function statementRow(row: ReportRow, context: ErpPrintContext, isDetailed: boolean) {
  // Decides the row's style, and the dashes: a voucher with a total of zero shows no amounts,
  // while one that has a total keeps its figures, and so does any other statement, even at zero.
  const isVoucher = isVoucherRow(row);
  const memo = memoOf(row, context);
  return (
    <tr class={cx('voucher-group-start', isVoucher && 'settle-row')}>
      {inColumns(columnsOf(isDetailed), {
        date: <td class="date">{row.date}</td>,
        kind: typeCell(row, context.isSales),
        name: textCell(
          <>
            {partyPrefix(context, row.vendorName) + summaryName(row)}
            {memo && <small>{` (${memo})`}</small>}
          </>,
        ),
        ...{ qty: dash, price: dash },
        ...(isVoucher && !row.totalAmount ? NO_AMOUNTS : amountCells(row)),
        paid: numberCell(amountOrDash(settledBy(row)), 'strong paid'),
        balance: numberCell(row._runBal, 'strong'),
      })}
    </tr>
  );
}

/**
 * For the detailed table only: two blank cells and a span of 8 fill its 10 columns. The text can
 * be changed on the sheet itself, and nothing here reads the change back.
 */
const noteRow = (text: string) => (
  <tr class="note-row">
    <td />
    <td />
    <td colSpan={widthOf(DETAIL_COLUMNS) - 2} contentEditable>{`└ ${text}`}</td>
  </tr>
);

/**
 * One table row per item line. Date, kind, total, payment and balance belong to the statement, so
 * they stand on its first line only; repeated on each of three items, the total would read as
 * three sales.
 */
function itemRows(row: ReportRow, context: ErpPrintContext) {
  const memo = memoOf(row, context);
  // A payment of zero leaves the cell blank here, where the one-row form passes it through
  // amountOrDash.
  const paid = settledBy(row);
  const rows = itemLinesOf(row).map((line, index) => {
    const isFirst = index === 0;
    const name = (isFirst ? partyPrefix(context, line.party) : '') + (line.name || '-');
    // Takes this phrase out of the specification with or without spaces between its words, and
    // then trims what is left.
    const spec = line.spec.replace(/원장\s*통합\s*전표/g, '').trim();
    // An item's own note follows directly under it, so a statement with two items and two notes
    // takes four rows before its memo.
    return [
      <tr key={index} class={isFirst ? 'voucher-group-start' : undefined}>
        {inColumns(DETAIL_COLUMNS, {
          date: isFirst ? <td class="date">{row.date}</td> : <td />,
          kind: isFirst ? typeCell(row, context.isSales) : <td />,
          name: textCell([name, specification(spec)], isFirst ? 'medium' : undefined),
          qty: quantityCell(line),
          price: numberCell(amountOrDash(line.unitPrice)),
          supply: numberCell(line.supply),
          tax: numberCell(line.tax),
          total: isFirst ? numberCell(row.totalAmount, 'strong') : <td />,
          paid: isFirst ? numberCell(paid || '', 'strong paid') : <td />,
          balance: isFirst ? numberCell(row._runBal, 'strong') : <td />,
        })}
      </tr>,
      context.includeMemo && line.note && noteRow(line.note),
    ];
  });
  // The memo is about the whole statement and comes after its last item, not after the first.
  return [rows, memo && noteRow(`메모: ${memo}`)];
}

interface TableProps {
  context: ErpPrintContext;
  isDetailed: boolean;
  /**
   * Left out when another table follows, because the closing part belongs under the last one.
   */
  ending?: readonly ComponentChildren[] | undefined;
}

function LedgerTable({ context, isDetailed, ending }: TableProps) {
  const { rows, since, carry, carryUnpaidRows, finalBalance, credit, periodBalance } = context;
  // Payments listed below are in none of these sums, so with them the foot takes the period's
  // balance. Otherwise the credit is taken off the final one: 500,000 with a credit of 20,000
  // prints 480,000.
  const balance = since.length ? periodBalance : finalBalance - credit;
  // Later payments count as content too. Without them, an empty period lists the open statements
  // from before it, or says that there is nothing if no carry is unpaid.
  const isEmpty = !rows.length && !since.length;
  const columns = columnsOf(isDetailed);
  // The label spans 5 columns in the detailed ledger and 3 in the summary. The cells it covers are
  // null below, so the foot still fills 10 or 8 columns.
  const beforeSums = keysOf(columns).indexOf('supply');
  // The payments here include the closings, whereas the figure above the table is the paid sum
  // alone: 100,000 paid and 10,000 closed print 110,000.
  const foot = inColumns(columns, {
    date: <td class="center" colSpan={beforeSums}>{`당 기 합 계 (총 ${formatAmount(rows.length)}건)`}</td>,
    ...{ kind: null, name: null, qty: null, price: null },
    supply: numberCell(context.supplySum),
    tax: numberCell(context.vatSum),
    total: numberCell(context.totalSum),
    paid: numberCell(context.paidSum + sumOfClosings(context.closings), 'paid'),
    balance: numberCell(`₩${formatAmount(balance)}`, 'grand'),
  });
  return (
    <ItemsTable
      class={isDetailed ? 'ledger-detail-table' : undefined}
      columns={Object.values(columns)}
      foot={foot}
      ending={ending}
    >
      {carry.rawUnpaid !== 0 && carryRow(context, isDetailed)}
      {isEmpty && carryUnpaidRows.length > 0 && carriedRows(context, isDetailed)}
      {rows.map((row) =>
        isDetailed && !isVoucherRow(row) ? itemRows(row, context) : statementRow(row, context, isDetailed),
      )}
      {isEmpty && !carry.unpaid && (
        <WideRow class="empty-row" span={widthOf(columns)}>
          선택한 기간에 거래 내역이 없습니다.
        </WideRow>
      )}
    </ItemsTable>
  );
}

/** Below the period's sums, and in none of them. */
function PaymentsSince({ context, ending }: Omit<TableProps, 'isDetailed'>) {
  const { since, isSales } = context;
  // The heads are those of the summary, and so the rows are asked for without detail, whichever
  // ledger is printed. Changing one without the other would shift the cells.
  return (
    <>
      <SectionHeading>{`기간 이후 ${isSales ? '입금' : '지급'} (위 합계에 넣지 않음)`}</SectionHeading>
      <ItemsTable columns={Object.values(SIMPLE_COLUMNS)} ending={ending}>
        {since.map((row) => statementRow(row, context, false))}
      </ItemsTable>
    </>
  );
}

/** Whoever owes nothing yet is asked for nothing. */
const paymentNotice = (report: SheetProps['report']) => {
  const { turn, finalBalance } = report.context;
  // Both wordings end in a consonant, which the particle written after them in the sentence relies
  // on.
  const asked = turn.later ? '이번에 청구하는 금액' : '미수 잔액';
  // What there is to tell about the turn comes first and doesn't depend on the sum. The request
  // needs a sum above zero, and it mentions the account below only if the report shows one.
  return [
    ...tellTurn(turn, finalBalance),
    ...(requestedSum(report.context) > 0
      ? [`${asked}은 ${accountOn(report) ? '아래 계좌로 ' : ''}입금해 주시면 확인 후 정산 반영됩니다.`]
      : []),
  ];
};

/**
 * The flag is taken out of the props here, so that spreading the rest doesn't hand it on to the
 * frame.
 */
function LedgerSheet({ isDetailed, ...sheet }: SheetProps & { isDetailed: boolean }) {
  const { context } = sheet.report;
  const { isSales, carry } = context;
  // The summary, the figures on later payments and the reconciliation share this label, so that
  // the reader finds one balance under one name. Only a sale distinguishes a part that is due
  // later.
  const balanceLabel = isSales
    ? context.turn.later
      ? '미수 잔액 (전체)'
      : '최종 미수(청구) 잔액'
    : '최종 미지급 잔액';
  // The carried balance enters the summary under the same condition as the carry row in the table,
  // so that both appear or neither does.
  return (
    <Frame
      {...sheet}
      class={isDetailed ? 'sheet-ledger-detail' : undefined}
      heading={
        isDetailed
          ? { title: '기간별 거래원장', badge: '상세내역', subtitle: 'STATEMENT OF ACCOUNT' }
          : { title: '거래처 원장 보고서', badge: '요약본', subtitle: 'ACCOUNT LEDGER SUMMARY' }
      }
      summary={[
        periodBalanceFigure(context, balanceLabel),
        ...context.turn.waiting,
        carry.rawUnpaid !== 0 && carryFigure(context, '전기이월 기초잔액'),
        ['당기 발생 합계 (VAT 포함)', context.totalSum],
        [isSales ? '당기 수금(입금) 합계' : '당기 지급(출금) 합계', context.paidSum, 'paid'],
        ...closingFigures(context),
        ...sinceFigures(context, balanceLabel),
      ]}
      closing={{
        noticeTitle: '거래원장 확인 및 입금 안내',
        notices: [
          `본 원장은 ${periodOf(context)} 기간의 거래 및 입출금 내역입니다.`,
          '누락되거나 상이한 내역이 있으시면 상단 연락처로 말씀 부탁드립니다.',
          ...(isSales ? paymentNotice(sheet.report) : ['항상 원활한 자재 공급과 협력에 깊이 감사드립니다.']),
        ],
        signTitle: '담당 / 작성자',
        greeting: '귀사의 무궁한 발전을 기원합니다.',
      }}
    >
      {(footer) => {
        // Goes to exactly one table, the last. Given to both, the reconciliation and the footer
        // would be printed twice.
        const ending = [
          <Reconciliation
            report={sheet.report}
            carry="전기이월 잔액"
            paid={isSales ? '당기 수금·입금액' : '당기 지급·출금액'}
            balance={balanceLabel}
          />,
          footer,
        ];
        if (!context.since.length)
          return <LedgerTable context={context} isDetailed={isDetailed} ending={ending} />;
        return (
          <>
            <LedgerTable context={context} isDetailed={isDetailed} />
            <PaymentsSince context={context} ending={ending} />
          </>
        );
      }}
    </Frame>
  );
}

export const ledgerDetail: ReportKind = {
  prefix: 'LD',
  label: '📄 기간별 거래원장 (상세)',
  viewerTitle: () => '기간별 거래원장 (상세)',
  documentTitle: titleWithPeriod('기간별거래원장'),
  // Both kinds draw the same sheet, so a change there reaches the two of them; this flag alone
  // sets the columns, the heading and the rows per item.
  Sheet: (props) => <LedgerSheet {...props} isDetailed />,
};

export const ledgerSimple: ReportKind = {
  prefix: 'LS',
  label: '📋 거래처 장부 인쇄 (요약)',
  viewerTitle: () => '거래처 원장 보고서 (요약)',
  documentTitle: titleWithPeriod('거래처원장요약'),
  Sheet: (props) => <LedgerSheet {...props} isDetailed={false} />,
};
