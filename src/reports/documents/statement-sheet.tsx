/** A period's items as one transaction statement, or as a request for payment. */
import type { VNode } from 'preact';
import { sumOf } from '../../books/rules/amounts';
import { tellTurn } from '../../books/rules/claims/instalments';
import { amountOrDash, formatAmount, formatWon } from '../../core/values/money';
import { type ErpPrintContext, requestedSum } from '../context';
import {
  type Amount,
  accountOn,
  type ColumnHead,
  carryFigure,
  closingFigures,
  type Figure,
  Frame,
  ItemsTable,
  numberCell,
  quantityCell,
  Reconciliation,
  sinceFigures,
  specification,
  Totals,
  textCell,
  WideRow,
} from './frame';
import { billedLines, type ItemLine, partyPrefix, sumsAbove } from './lines';
import { periodOf, type Report, type ReportKind, type SheetProps, titleWithPeriod } from './report';

/**
 * The order is a contract with the rows: each row fills these eight cells, three of its own
 * (number, date, name) and then the five that amountCells returns. A column added here needs a
 * cell in Body, in OnlyRow and perhaps in amountCells, which the tax sheet also uses.
 */
const COLUMNS: ColumnHead[] = [
  ['No.', 36],
  ['거래일자', 82],
  ['품목명 및 규격'],
  ['수량', 52],
  ['단가', 86, 'num'],
  ['공급가액', 92, 'num'],
  ['세액', 74, 'num'],
  ['비고', 92],
];

/** Like a printed form. */
const FEWEST_ROWS = 6;

/** The cells after the name, which the tax-invoice statement shares. */
export const amountCells = (line: ItemLine) => [
  quantityCell(line),
  numberCell(amountOrDash(line.unitPrice)),
  numberCell(line.supply, 'medium'),
  numberCell(line.tax),
  textCell(line.note, 'center note'),
];

const blankCells = (count: number) => Array.from({ length: count }, () => textCell(''));

/**
 * Sales leave a receivable and purchases a payable, so each wording about an open balance goes
 * through here.
 */
const unpaidNoun = ({ isSales }: ErpPrintContext) => (isSales ? '미수' : '미지급');

/**
 * Fills row 1 when there are no lines. Without a carried balance it says so, with three cells and
 * five blank ones making up the eight columns. A negative balance also counts as carried, since
 * only zero is falsy.
 */
function OnlyRow({ context }: { context: ErpPrintContext }) {
  const { carry } = context;
  if (!carry.unpaid) {
    return (
      <tr>
        <td class="index">1</td>
        <td />
        {textCell('해당 기간 내 품목 내역이 없습니다.')}
        {blankCells(5)}
      </tr>
    );
  }
  // The carried balance goes undivided into the supply column with a tax of 0, and the unit price
  // stays empty. A count of 0 shows as 1 in the quantity column, while the text beside it still
  // gives the real count.
  return (
    <tr>
      <td class="index">1</td>
      <td class="date">전기이월</td>
      {textCell(
        `전기이월 ${unpaidNoun(context)}잔액 (이전 기간 누적 ${carry.count}건 — 당기 신규 거래 없음)`,
        'strong carried',
      )}
      {textCell(carry.count || 1, 'center')}
      <td />
      {numberCell(carry.unpaid, 'strong carried')}
      {numberCell(0)}
      {textCell(`이월${unpaidNoun(context)}`, 'center note')}
    </tr>
  );
}

/**
 * Extending the result of billedLines lets both sheets spread that result straight into Body.
 */
interface BodyProps extends ReturnType<typeof billedLines> {
  report: Report;
  between?: readonly Amount[];
  grand: Amount;
  footer: VNode;
}

/**
 * Works backwards from the grand total, so that the figures printed under the table always lead to
 * it. The totals and the reconciliation form one ending and the footer from Frame the other.
 */
function Body({ report, lines, isCarried, between = [], grand, footer }: BodyProps) {
  const { context } = report;
  // Takes the steps in between off the grand total to get what the listed lines account for. With
  // a grand total of 90 and steps of 50, -20 and -40, the steps add up to -10 and 100 is billed.
  // Without steps the grand total itself is billed.
  const billed = grand[1] - sumOf(between, ([, amount]) => amount);
  // The defaults print 0 where sumsAbove gives no figure.
  const [supply = 0, vat = 0] = sumsAbove(context, lines, billed);
  const sums = (
    <>
      <Totals
        supply={['공 급 가 액 (VAT 별도)', supply]}
        vat={['부 가 세 (세액)', vat]}
        between={between}
        grand={grand}
      />
      <Reconciliation
        report={report}
        carry={`전기이월 ${unpaidNoun(context)}잔액`}
        paid={context.isSales ? '당기 입금 / 결제액' : '당기 지급 / 결제액'}
        balance={
          context.turn.later ? '잔액 (전체)' : context.isSales ? '최종 청구(미수) 잔액' : '최종 미지급 잔액'
        }
      />
    </>
  );
  // Blank rows fill the table up to six. Four lines get two blank rows; no lines get five, because
  // OnlyRow takes one. With eight lines the length is -2, which Array.from treats as 0.
  return (
    <ItemsTable columns={COLUMNS} ending={[sums, footer]}>
      {isCarried && (
        <WideRow class="notice-row" span={COLUMNS.length}>
          {`📌 당기(${periodOf(context)}) 신규 거래 없음 — 현재 ${unpaidNoun(context)}잔액 ₩${formatAmount(context.finalBalance)} 의 상세 ${unpaidNoun(context)}내역 (${context.carryUnpaidRows.length}건)`}
        </WideRow>
      )}
      {lines.map((line, index) => (
        <tr key={index}>
          <td class="index">{index + 1}</td>
          <td class="date">{line.date}</td>
          {textCell([partyPrefix(context, line.party) + line.name, specification(line.spec)])}
          {amountCells(line)}
        </tr>
      ))}
      {!lines.length && <OnlyRow context={context} />}
      {Array.from({ length: FEWEST_ROWS - (lines.length || 1) }, (_, index) => (
        <tr key={index} class="blank-row">
          {blankCells(COLUMNS.length)}
        </tr>
      ))}
    </ItemsTable>
  );
}

/** The supplier confirms a delivery, the buyer that it has received it. */
const closingOf = (report: Report, count: number) => {
  const { context, recipient } = report;
  // Work that is still going on can't have been delivered.
  const isDelivered = !context.turn.later;
  // The request to transfer money appears only if there is an account to show and something above
  // zero is requested. Only the sales side names a signer, the recipient's manager.
  return context.isSales
    ? {
        noticeTitle: '거래 안내사항',
        notices: [
          isDelivered
            ? `상기 품목(총 ${count}건)을 정히 납품·시공하였음을 명세합니다.`
            : `상기 품목(총 ${count}건)의 거래 내역을 명세합니다.`,
          '품목 및 수량·금액에 이상이 있을 경우 상단 연락처로 문의 부탁드립니다.',
          ...(accountOn(report) && requestedSum(context) > 0
            ? ['대금은 아래 지정 입금계좌로 송금 부탁드립니다.']
            : []),
          ...tellTurn(context.turn, context.finalBalance),
        ],
        signTitle: '인수 / 담당자',
        signedBy: recipient.manager,
        greeting: isDelivered
          ? '위와 같이 정히 거래(납품·시공)하였음을 명세합니다.'
          : '위와 같이 거래 내역을 명세합니다.',
      }
    : {
        noticeTitle: '매입 확인 안내',
        notices: [
          `상기 품목(총 ${count}건)을 귀사에서 매입하였음을 확인합니다.`,
          '귀사 장부와 다른 내역이 있으면 상단 연락처로 알려 주시기 바랍니다.',
        ],
        signTitle: '매입 / 담당자',
        greeting: '위와 같이 매입하였음을 확인합니다.',
      };
};

function ConsolidatedStatement(sheet: SheetProps) {
  const { context } = sheet.report;
  // The open balance joins the summary only when it is positive and differs from the total: with a
  // total of 110, a balance of 110 is left out and one of 160 is shown.
  const { totalSum, finalBalance } = context;
  const billed = billedLines(context);
  return (
    <Frame
      {...sheet}
      heading={{
        title: context.isSales ? '거래명세표' : '매입명세표',
        badge: '기간합산',
        subtitle: 'T R A N S A C T I O N   S T A T E M E N T',
      }}
      summary={[
        ['합계금액 (VAT 포함)', totalSum],
        ['공급가액 (VAT 별도)', context.supplySum],
        ['부 가 세 (10%)', context.vatSum],
        finalBalance > 0 && finalBalance !== totalSum && ['현재 미정산 잔액 (이월포함)', finalBalance, 'due'],
        ...context.turn.waiting,
      ]}
      closing={closingOf(sheet.report, billed.lines.length)}
    >
      {(footer) => (
        <Body
          report={sheet.report}
          {...billed}
          grand={['당 기 합 계 금 액 (VAT 포함)', totalSum]}
          footer={footer}
        />
      )}
    </Frame>
  );
}

/**
 * Drops the last entry of sinceFigures, so it depends on the order of that list. The summary and
 * the steps to the requested sum both use it and so list the same payments.
 */
const paidSince = (context: ErpPrintContext) => sinceFigures(context, '').slice(0, -1);

/** What leads from the listed sales to what is requested. Those carried over stand there with what is open of them. */
function towardsRequested(context: ErpPrintContext, isCarried: boolean): readonly Amount[] {
  const paid: Figure[] = [
    ['당기 기입금 차감액', context.paidSum],
    ...closingFigures(context),
    ...paidSince(context),
  ];
  // For carried lines the payments are skipped, as subtracting them again would count them twice.
  // What the turn leaves waiting is taken off in both cases.
  const taken = [...(isCarried ? [] : paid), ...context.turn.waiting];
  // The carried balance keeps its sign and the others are negated: 50 carried, 20 paid and 40
  // waiting become 50, -20 and -40. Steps of zero drop out, including the -0 that negating a zero
  // gives.
  return [
    ...(isCarried ? [] : [carryFigure(context, '전기이월')]),
    ...taken.map(([label, amount]): Amount => [label, -amount]),
  ].filter(([, amount]) => amount !== 0);
}

function PaymentRequest(sheet: SheetProps) {
  const { context } = sheet.report;
  const billed = billedLines(context);
  const { turn } = context;
  // The summary, the notice and the grand total share this one sum, so they can't disagree.
  const requested = requestedSum(context);
  return (
    <Frame
      {...sheet}
      heading={{ title: '청구서', badge: '대금청구', subtitle: 'P A Y M E N T   R E Q U E S T' }}
      summary={[
        [turn.later ? `${turn.name} 청구금액 (VAT 포함)` : '최종 청구금액 (VAT 포함)', requested],
        ...turn.waiting,
        context.carry.rawUnpaid !== 0 && carryFigure(context, '전기이월 미수잔액'),
        ['당기 청구 합계 (공급가+세액)', context.totalSum],
        ['당기 기입금 차감액', context.paidSum, 'paid'],
        ...closingFigures(context),
        ...paidSince(context),
      ]}
      closing={{
        noticeTitle: '대금 청구 및 입금 안내',
        notices: [
          `${turn.later ? `${turn.name} ${formatWon(requested)}` : `상기 금액(총 ${billed.lines.length}품목)`}을 정히 청구하오니 확인 후 ${accountOn(sheet.report) ? '아래 계좌로 ' : ''}입금 부탁드립니다.`,
          '세금계산서 발행 및 내역 관련 문의사항은 상단 연락처로 연락 주시기 바랍니다.',
          '늘 믿고 맡겨주셔서 진심으로 감사드립니다.',
        ],
        signTitle: '작성 / 청구담당',
        greeting: '위 금액을 정히 청구합니다. 귀사의 무궁한 발전을 기원합니다.',
      }}
    >
      {(footer) => (
        <Body
          report={sheet.report}
          footer={footer}
          {...billed}
          between={towardsRequested(context, billed.isCarried)}
          grand={['청 구 합 계 금 액 (VAT 포함)', requested]}
        />
      )}
    </Frame>
  );
}

export const consolidatedStatement: ReportKind = {
  prefix: 'TS',
  label: '🧾 합산 거래명세표',
  viewerTitle: () => '거래명세표 (기간합산)',
  documentTitle: titleWithPeriod('합산거래명세표'),
  Sheet: ConsolidatedStatement,
};

export const paymentRequest: ReportKind = {
  prefix: 'PR',
  label: '💳 공식 대금 청구서',
  viewerTitle: () => '청구서 (대금청구)',
  documentTitle: titleWithPeriod('청구서'),
  Sheet: PaymentRequest,
};
