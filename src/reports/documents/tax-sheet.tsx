/** A period's items, ready to be entered as one electronic tax invoice. */
import { nameOnPapers } from '../../books/party/namesakes';
import { sumOf } from '../../books/rules/amounts';
import { lastDayOf, monthOf } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { withOthers } from '../../core/values/text';
import { type ColumnHead, EDITABLE, Frame, ItemsTable, Totals, textCell, WideRow } from './frame';
import { partyPrefix, taxedSales } from './lines';
import { periodOf, type Report, type ReportKind, type SheetProps } from './report';
import { amountCells } from './statement-sheet';

/**
 * The specification has a column of its own here, which makes nine. The last five must stay in the
 * same order as in the statement, because amountCells fills them in both tables.
 */
const COLUMNS: ColumnHead[] = [
  ['No.', 36],
  ['월/일', 58],
  ['품목명'],
  ['규격', 68],
  ['수량', 50],
  ['단가', 82, 'num'],
  ['공급가액', 90, 'num'],
  ['세액', 74, 'num'],
  ['비고', 86],
];

/**
 * The fields a party card prints, in one shape for the firm's profile and the client's details.
 */
type BusinessSide = Record<'bizNumber' | 'name' | 'manager' | 'email' | 'location', string>;

/**
 * Replaces empty values with a dash. It goes through the keys that are present, so a key that is
 * absent stays absent. The cast is needed because Object.fromEntries forgets the key names.
 */
const withDashes = (side: BusinessSide) =>
  Object.fromEntries(Object.entries(side).map(([key, value]) => [key, value || '-'])) as BusinessSide;

/** The month of the last sale belongs to its tax return, whenever the invoice is made out. */
function invoiceDate(lastSale: string | undefined, issueDate: string): string {
  const monthEnd = lastSale && lastDayOf(monthOf(lastSale));
  // Compares the dates as text, which works as long as they are written year first at a fixed
  // width. A last sale on 2024-05-20 with an issue date of 2024-06-03 gives 2024-05-31; issued on
  // 2024-05-25, it keeps that day. Without a sale the issue date stands.
  return monthEnd && monthEnd < issueDate ? monthEnd : issueDate;
}

/**
 * Collects what the tax sheet prints. The firm is the supplier on sales and the buyer on
 * purchases. A correction's own date goes before the computed one. The last line counts as the
 * last sale, so the lines have to come in date order.
 */
export function taxInvoiceOf(report: Report) {
  const { context, profile, company, partyTitle, recipient, toCorrect } = report;
  const { bizNo: bizNumber, ceoName: manager, email, address: location } = profile;
  const firm = withDashes({ bizNumber, name: company, manager, email, location });
  // The name comes after the spread so that it replaces any name in the recipient's details.
  const party = withDashes({ ...recipient, name: nameOnPapers(partyTitle) });
  const { lines, ...sums } = taxedSales(context, toCorrect);
  return {
    ...sums,
    supplier: context.isSales ? firm : party,
    buyer: context.isSales ? party : firm,
    lines,
    date: sums.correctedOn ?? invoiceDate(lines.at(-1)?.date, context.issueDate),
    itemTitle: withOthers(lines[0]?.name ?? '간판제작 및 시공', lines.length),
  };
}

const PartyCard = ({
  title,
  emailLabel,
  side,
}: {
  title: string;
  emailLabel: string;
  side: BusinessSide;
}) => (
  <div class="party-card">
    <h3>{title}</h3>
    <div {...EDITABLE}>
      <b>등록번호:</b> {side.bizNumber}
    </div>
    <div {...EDITABLE}>
      <b>상호(법인명):</b> {side.name} | <b>성명:</b> {side.manager}
    </div>
    <div {...EDITABLE}>
      <b>사업장주소:</b> {side.location}
    </div>
    <div {...EDITABLE}>
      <b>{emailLabel}</b> {side.email}
    </div>
  </div>
);

function TaxSheet(sheet: SheetProps) {
  const { context } = sheet.report;
  // The toCorrect in the rest holds amounts from taxedSales, not the events of the same name in
  // the report.
  const { supplier, buyer, lines, date, itemTitle, supply, vat, total, ...rest } = taxInvoiceOf(sheet.report);
  const { correctedOn, toCorrect, withSlip, withInvoice, withoutVat } = rest;
  const difference = sumOf(toCorrect, (sum) => sum);
  // Compares the line taxes with the tax of the whole: 11, 11 and 11 beside a total of 32 bring up
  // the notice about rounding.
  const isRounded = sumOf(lines, (line) => line.tax) !== vat;
  // Notices about amounts left out appear only when the amount isn't zero. The one about
  // corrections goes by their number instead, since differences of 500 and -500 add up to 0 and
  // still need two corrections. A correction date also decides the badge before the side does.
  return (
    <Frame
      {...sheet}
      heading={{
        title: '세금계산서 명세표',
        badge: correctedOn ? '수정발행' : context.isSales ? '매출합산' : '매입확인',
        subtitle: 'T A X   I N V O I C E   S U M M A R Y',
      }}
      summary={[
        ['총 합계금액 (공급가+세액)', total],
        ['공급가액 합계', supply],
        ['부 가 세 (세액) 합계', vat],
        ['작성연월일 (발행일)', date],
      ]}
      closing={{
        noticeTitle: '전자세금계산서 발행 안내',
        notices: [
          correctedOn
            ? '세금계산서를 발행한 뒤 바뀌거나 취소된 거래의 차액입니다. 수정세금계산서로 발행해 주세요.'
            : '본 명세표는 월합계(기간합산) 전자세금계산서 발행을 위한 세부 품목 내역서입니다.',
          '사업자등록번호 및 수신 이메일 주소를 확인해 주시기 바랍니다.',
          ...(isRounded
            ? ['세액은 합계에서 계산하므로 품목별 세액을 더한 값과 몇 원 다를 수 있습니다.']
            : []),
          ...(withoutVat ? [`부가세가 없는 거래 ${formatWon(withoutVat)}은 넣지 않았습니다.`] : []),
          ...(withSlip
            ? [`카드전표·현금영수증으로 증빙된 거래 ${formatWon(withSlip)}은 넣지 않았습니다.`]
            : []),
          ...(toCorrect.length
            ? [
                `발행한 뒤 바뀌거나 취소된 거래 ${toCorrect.length}건의 차액 ${formatWon(difference)}은 수정세금계산서로 따로 발행해 주세요.`,
              ]
            : []),
          ...(withInvoice
            ? [
                `세금계산서를 이미 ${context.isSales ? '발행한' : '받은'} 거래 ${formatWon(withInvoice)}은 넣지 않았습니다.`,
              ]
            : []),
        ],
        signTitle: '세무 / 발행담당',
        greeting: '전자세금계산서 합산 발행 명세표',
      }}
    >
      {(footer) => (
        <>
          <div class="party-dual-grid">
            <PartyCard title="[공급자 사업자 정보]" emailLabel="이메일:" side={supplier} />
            <PartyCard title="[공급받는자 사업자 정보]" emailLabel="세금계산서 이메일:" side={buyer} />
          </div>
          <div class="summary-banner" {...EDITABLE}>
            {`📌 홈택스 전자세금계산서 1줄 요약 품목명: ${itemTitle} `}
            <span class="period">{`(대상기간: ${periodOf(context)})`}</span>
          </div>
          <ItemsTable
            class="many-columns"
            columns={COLUMNS}
            ending={[
              <Totals
                supply={['공 급 가 액 합 계', supply]}
                vat={['세 액 (부가세) 합 계', vat]}
                grand={['총 합 계 금 액', total]}
              />,
              footer,
            ]}
          >
            {lines.map((line, index) => (
              <tr key={index}>
                <td class="index">{index + 1}</td>
                <td class="date">{line.date.slice(5)}</td>
                {textCell(partyPrefix(context, line.party) + line.name, 'medium')}
                {textCell(line.spec, 'center note')}
                {amountCells(line)}
              </tr>
            ))}
            {!lines.length && (
              <WideRow class="empty-row" span={COLUMNS.length}>
                세금계산서 발행 대상 품목이 없습니다.
              </WideRow>
            )}
          </ItemsTable>
        </>
      )}
    </Frame>
  );
}

export const taxInvoiceSummary: ReportKind = {
  prefix: 'TX',
  label: '🏛️ 합산 세금계산서 명세표',
  viewerTitle: () => '합산 전자세금계산서 발행 명세표',
  // Ends in the issue date instead of the period, and that can differ from the date printed on the
  // sheet, which may be a month's end.
  documentTitle: ({ partyTitle, context }) => `합산세금계산서명세표_${partyTitle}_${context.issueDate}`,
  Sheet: TaxSheet,
};
