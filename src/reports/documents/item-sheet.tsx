/** Totals per item, with each one's share. */
import { sumOf } from '../../books/rules/amounts';
import { type ColumnHead, Frame, ItemsTable, numberCell, Totals, textCell, WideRow } from './frame';
import { groupItems } from './lines';
import { periodOf, type ReportKind, type SheetProps, titleWithPeriod } from './report';
import { fmtErpPrintQty } from './texts';

/**
 * The cells in the rows below are written by hand in this order, so moving, adding or dropping a
 * column means changing both places. The row for an empty list takes its span from the length of
 * this list.
 */
const COLUMNS: ColumnHead[] = [
  ['No.', 30],
  ['품목명'],
  ['규격', 62],
  ['건수', 42],
  ['총수량', 48],
  ['평균단가', 68, 'num'],
  ['공급가액계', 80, 'num'],
  ['세액계', 66, 'num'],
  ['합계금액', 82, 'num'],
  ['비중', 48, 'num'],
];

/**
 * The groups arrive sorted by total, largest first, so the printed number is also a rank by
 * amount. The average price is supply over quantity, without the VAT: 300,000 for 7 pieces prints
 * 42,857, and a quantity of zero or less prints a dash.
 */
function ItemSheet(sheet: SheetProps) {
  const { context } = sheet.report;
  const { supplySum, vatSum, totalSum } = context;
  const groups = groupItems(context);
  // The shares are measured against the groups' own sum, not against the context's total.
  // Discounts are among the groups with negative amounts, so shares can pass 100%: 330,000 and
  // -33,000 come to 297,000 and print 111.1% and -11.1%. A sum of zero becomes 1, so that nothing
  // is divided by zero.
  const grandTotal = sumOf(groups, (group) => group.total) || 1;
  return (
    <Frame
      {...sheet}
      heading={{
        title: '품목별 거래집계표',
        badge: '비중분석',
        subtitle: 'I T E M   S A L E S   A N A L Y S I S',
      }}
      summary={[
        ['총 합계금액 (VAT 포함)', totalSum],
        ['총 공급가액 합계', supplySum],
        ['총 부가세(세액) 합계', vatSum],
        ['집계 품목 종류', `총 ${groups.length}종`],
      ]}
      closing={{
        noticeTitle: '품목 집계 기준 안내',
        notices: [
          `${periodOf(context)} 기간 동안 거래된 품목별 수량·단가 및 금액 비중 집계표입니다.`,
          '입금/출금 단독 전표는 품목 집계에서 제외되며 순수 출고·입고 품목 기준으로 산출됩니다.',
        ],
        signTitle: '작성자',
        greeting: '품목별 거래집계 리포트',
      }}
    >
      {(footer) => (
        <ItemsTable
          class="many-columns"
          columns={COLUMNS}
          ending={[
            <Totals
              supply={['총 공 급 가 액', supplySum]}
              vat={['총 부 가 세 액', vatSum]}
              grand={['총 거 래 합 계 금 액', totalSum]}
            />,
            footer,
          ]}
        >
          {groups.map(({ name, spec, count, qty, supply, tax, total }, index) => (
            <tr key={index}>
              <td class="index">{index + 1}</td>
              {textCell(name, 'strong')}
              {textCell(spec, 'center note')}
              {textCell(`${count}건`, 'center')}
              {textCell(fmtErpPrintQty(qty), 'center')}
              {numberCell(qty > 0 ? Math.round(supply / qty) : '-')}
              {numberCell(supply)}
              {numberCell(tax)}
              {numberCell(total, 'strong')}
              {numberCell(`${((total / grandTotal) * 100).toFixed(1)}%`, 'strong accent')}
            </tr>
          ))}
          {!groups.length && (
            <WideRow class="empty-row" span={COLUMNS.length}>
              집계할 품목 내역이 없습니다.
            </WideRow>
          )}
        </ItemsTable>
      )}
    </Frame>
  );
}

export const itemSummary: ReportKind = {
  prefix: 'IS',
  label: '📦 품목별 거래집계표',
  viewerTitle: () => '품목별 거래집계 및 비중 분석표',
  documentTitle: titleWithPeriod('품목별거래집계표'),
  Sheet: ItemSheet,
};
