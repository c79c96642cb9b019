/** What all kinds of report share: header, summary card, tables, totals and footer. */

import { type ComponentChildren, toChildArray, type VNode } from 'preact';
import { nameOnPapers } from '../../books/party/namesakes';
import { letterheadOf } from '../../books/profile';
import { splitSpec } from '../../books/quotes/spec-unit';
import { sumOf } from '../../books/rules/amounts';
import { closingsForCustomer, closingsSince, moneyIn } from '../../books/rules/ledger/details';
import { greetingFor } from '../../books/titles/new-client';
import { formatAmount } from '../../core/values/money';
import { cx, EndingRow, RowsWithEnding } from '../../ui';
import type { ErpPrintContext } from '../context';
import { periodOf, type Report, type SheetProps } from './report';
import { fmtErpPrintQty, won } from './texts';

/** Edits stay in the shown document; nothing is written back. */
export const EDITABLE = { contentEditable: true } as const;

export type Figure = readonly [label: string, value: number | string, tone?: 'paid' | 'due'];
type MetaLine = readonly [label: string, value: ComponentChildren];
type Optional<T> = T | false | '';

const present = <T,>(list: readonly Optional<T>[]) => list.filter(Boolean) as T[];
const figureText = (value: Figure[1]) => (typeof value === 'number' ? won(value) : value);

interface Heading {
  title: string;
  badge: string;
  subtitle: string;
}

function Header({ report, title, badge, subtitle }: Heading & { report: Report }) {
  const { profile, company, context } = report;
  return (
    <div class="header-row">
      <div class="title-block">
        <div class="title-line">
          <h1 {...EDITABLE}>{title}</h1>
          <span class="doc-badge" {...EDITABLE}>
            {badge}
          </span>
        </div>
        <div class="sub-en" {...EDITABLE}>
          {subtitle}
        </div>
        <div class="title-bar" />
      </div>
      <div class="supplier-block">
        {profile.logoDataUrl && (
          <div id="erp-sheet-logo-wrap" hidden={!report.showsLogo}>
            <img src={profile.logoDataUrl} alt="회사 로고" />
          </div>
        )}
        <div class="supplier-company-name" {...EDITABLE}>
          {company.replace(/\+$/, '')}
          {company.endsWith('+') && <span class="comp-plus">+</span>}
        </div>
        {context.includeStamp &&
          letterheadOf(profile).map((line) => (
            <div>
              {line.map((fact) => (
                <span class="fact" {...EDITABLE}>
                  {fact}
                </span>
              ))}
            </div>
          ))}
      </div>
    </div>
  );
}

function recipientLines({ context, partyTitle, recipient }: Report): MetaLine[] {
  const { bizNumber, manager, phone, bizType, location } = recipient;
  const addressee = (
    <>
      <b>{nameOnPapers(partyTitle)}</b>
      {context.resolvedParty && ' 귀하'}
    </>
  );
  return present<MetaLine>([
    ['거래기간', periodOf(context)],
    [context.isSales ? '수 신 처' : '거 래 처', addressee],
    bizNumber
      ? ['사업자번호', manager ? `${bizNumber} (대표/담당: ${manager})` : bizNumber]
      : manager && ['담 당 자', manager],
    phone && ['연 락 처', phone],
    bizType ? ['업태/종목', bizType] : location && ['주 소', location],
  ]);
}

const MetaAndSummary = ({ meta, summary }: { meta: MetaLine[]; summary: Figure[] }) => (
  <div class="meta-sum-row">
    <div class="meta-list">
      {meta.map(([label, value]) => (
        <div key={label}>
          <b>{label}</b>
          <span {...EDITABLE}>{value}</span>
        </div>
      ))}
    </div>
    <div class="summary-card">
      {summary.map(([label, value, tone], index) => (
        <div key={label} class={index ? 'sum-row' : 'sum-head'}>
          <span {...EDITABLE}>{label}</span>
          <b class={tone} {...EDITABLE}>
            {figureText(value)}
          </b>
        </div>
      ))}
    </div>
  </div>
);

export const SectionHeading = ({ children }: { children: string }) => <h2 {...EDITABLE}>{children}</h2>;

/** The account that the paper asks to pay to, if it names one. */
export const accountOn = ({ context, profile }: Report) =>
  context.isSales && context.includeStamp ? profile.bankAccount : '';

interface Closing {
  noticeTitle: string;
  notices: string[];
  signTitle: string;
  /** The author, unless given. Empty for whoever signs by hand. */
  signedBy?: string;
  /** The firm's name follows it. */
  greeting: string;
}

function Footer({
  report,
  noticeTitle,
  notices,
  signTitle,
  signedBy,
  greeting,
}: Closing & { report: Report }) {
  const { context, seal } = report;
  const account = accountOn(report);
  const wishes = greetingFor(context.resolvedParty, greeting);
  return (
    <div class="footer-block">
      <div class="bottom-grid">
        <div class="notice-col">
          <SectionHeading>{account ? noticeTitle : noticeTitle.replace(' 및 입금', '')}</SectionHeading>
          <div class="notice-box" {...EDITABLE}>
            {notices.map((line, index) => (
              <div key={line}>{`${index + 1}. ${line}`}</div>
            ))}
          </div>
          {account && <div class="bank-line" {...EDITABLE}>{`입금계좌 : ${account}`}</div>}
        </div>
        <div class="sign-col">
          <table class="sign-table">
            <thead>
              <tr>
                <th {...EDITABLE}>{signTitle}</th>
                <th {...EDITABLE}>확인 / 도장</th>
              </tr>
            </thead>
            <tbody>
              <tr>
                <td {...EDITABLE}>{signedBy ?? report.author}</td>
                <td>
                  {seal && (
                    <img
                      id="erp-sheet-stamp-img"
                      class="stamp-img"
                      src={seal}
                      alt="직인"
                      hidden={!context.includeStamp}
                    />
                  )}
                </td>
              </tr>
            </tbody>
          </table>
        </div>
      </div>
      <div class="footer-greeting" {...EDITABLE}>{`${wishes} · ${report.company}`}</div>
    </div>
  );
}

interface FrameProps extends SheetProps {
  class?: string;
  heading: Heading;
  /** After number and date; the recipient's lines, unless given. */
  meta?: MetaLine[];
  summary: Optional<Figure>[];
  closing: Closing;
  /** The last table takes the footer along as its ending. */
  children: (footer: VNode) => ComponentChildren;
}

export function Frame({
  report,
  number,
  heading,
  meta = recipientLines(report),
  summary,
  closing,
  ...sheet
}: FrameProps) {
  const identity: MetaLine[] = [
    ['문서번호', number],
    ['발행일자', report.context.issueDate],
  ];
  return (
    <div id="erp-sheet-root" class={cx('erp-lux-sheet', sheet.class, `theme-${report.theme}`)}>
      <Header report={report} {...heading} />
      <MetaAndSummary meta={[...identity, ...meta]} summary={present(summary)} />
      {sheet.children(<Footer report={report} {...closing} />)}
    </div>
  );
}

/** A column without a width takes the rest. */
export type ColumnHead = readonly [text: string, width?: number, look?: 'num'];

interface TableProps {
  class?: string;
  columns: readonly ColumnHead[];
  foot?: ComponentChildren;
  /** What stays on one page with the last rows. */
  ending?: readonly ComponentChildren[];
  children: ComponentChildren;
}

export const ItemsTable = ({ columns, foot, ending, children, ...table }: TableProps) => (
  <table class={cx('items-table', ending && 'last-table', table.class)}>
    <thead>
      <tr>
        {columns.map(([text, width, look]) => (
          <th key={text} class={look} style={width ? { width } : undefined}>
            {text}
          </th>
        ))}
      </tr>
    </thead>
    <RowsWithEnding rows={toChildArray(children).filter(Boolean)}>
      {foot && <tr class="sum-of-rows">{foot}</tr>}
      {ending?.map((part) => (
        <EndingRow span={columns.length}>{part}</EndingRow>
      ))}
    </RowsWithEnding>
  </table>
);

/** Cells are plain functions: a ledger has tens of thousands of them. */
export function numberCell(value: number | string, look?: string) {
  const text = typeof value === 'number' ? formatAmount(value) : value;
  // Smaller type, where a cut figure would be a wrong one.
  return (
    <td class={cx('num', look, text.length > 9 && 'long')} contentEditable>
      {text}
    </td>
  );
}

export const textCell = (content: ComponentChildren, look?: string) => (
  <td class={look} contentEditable>
    {content}
  </td>
);

/** What the quantity counts stands behind it, and is no size. */
export function specification(spec: string) {
  const { size } = splitSpec(spec);
  return size && <small>{` [${size}]`}</small>;
}

export const quantityCell = ({ qty, spec }: { qty: number; spec: string }) =>
  textCell(fmtErpPrintQty(qty) + (qty ? splitSpec(spec).unit : ''), 'center quantity');

export const WideRow = (props: { class: 'empty-row' | 'notice-row'; span: number; children: string }) => (
  <tr class={props.class}>
    <td colSpan={props.span}>{props.children}</td>
  </tr>
);

export type Amount = readonly [label: string, amount: number];

interface TotalsProps extends Record<'supply' | 'vat' | 'grand', Amount> {
  /** What leads from supply and VAT to the large sum, where they don't add up to it. */
  between?: readonly Amount[];
}

export const Totals = ({ supply, vat, between = [], grand }: TotalsProps) => (
  <div class="bottom-totals-wrap">
    {[supply, vat, ...between].map(([label, amount]) => (
      <div key={label}>
        <span>{label}</span>
        <b {...EDITABLE}>{formatAmount(amount)}</b>
      </div>
    ))}
    <div class="grand-line">
      <span>{grand[0]}</span>
      <b {...EDITABLE}>{won(grand[1])}</b>
    </div>
  </div>
);

/** Whoever has paid more than was billed reads what goes over to the next period, not a balance of 0. */
export const balanceFigure = (
  { credit, creditInBalance, finalBalance }: ErpPrintContext,
  label: string,
): Amount => {
  if (credit > 0) return ['차기이월 선금', credit];
  // Short enough for a large sum beside it.
  return [creditInBalance > 0 ? `선금 ${formatAmount(creditInBalance)} 뺀 잔액` : label, finalBalance];
};

/** What the party had paid ahead is no debt, and is taken off what follows. */
export const carryFigure = ({ carry }: ErpPrintContext, label: string): Amount => [
  carry.rawUnpaid < 0 ? '전기이월 선금' : label,
  carry.rawUnpaid,
];

/** "조정", "상계": what was closed in the period without money. */
export const closingFigures = ({ closings }: ErpPrintContext): Figure[] =>
  closingsForCustomer(closings).map(({ name, sum }) => [`당기 ${name}`, sum, 'paid']);

const dayText = (day: string) => `${Number(day.slice(5, 7))}월 ${Number(day.slice(8))}일`;

/** A period's balance is that of its last day, and is called so where money has come since. */
export function periodBalanceFigure(context: ErpPrintContext, label: string): Amount {
  const { since, periodBalance, rawEndDate } = context;
  if (!since.length) return balanceFigure(context, label);
  const day = dayText(rawEndDate);
  return periodBalance < 0 ? [`${day} 선금`, -periodBalance] : [`${day} 잔액`, periodBalance];
}

/** What came after the period, and what is left now; nothing where nothing came. */
export function sinceFigures(context: ErpPrintContext, label: string): Figure[] {
  const { since, isSales } = context;
  if (!since.length) return [];
  const day = dayText(since.at(-1)!.date);
  const money = sumOf(since, moneyIn);
  return [
    ...(money ? [[`기간 이후 ${isSales ? '입금' : '지급'} (~${day})`, money, 'paid'] as const] : []),
    ...closingsForCustomer(closingsSince(since)).map(
      ({ name, sum }): Figure => [`기간 이후 ${name} (~${day})`, sum, 'paid'],
    ),
    balanceFigure(context, label),
  ];
}

const Strip = ({ cells }: { cells: readonly Figure[] }) => (
  <div class="recon-strip">
    {cells.map(([label, value, tone]) => (
      <div key={label}>
        <span>{label}</span>
        <b class={tone} {...EDITABLE}>
          {figureText(value)}
        </b>
      </div>
    ))}
  </div>
);

/** Carry-over plus turnover less payments is the balance. */
export function Reconciliation({
  report,
  ...labels
}: { report: Report } & Record<'carry' | 'paid' | 'balance', string>) {
  const { context } = report;
  const since = sinceFigures(context, labels.balance);
  return (
    <>
      <Strip
        cells={[
          carryFigure(context, labels.carry),
          ['당기 발생 합계 (VAT포함)', context.totalSum],
          [labels.paid, context.paidSum, 'paid'],
          ...closingFigures(context),
          periodBalanceFigure(context, labels.balance),
        ]}
      />
      {since.length > 0 && <Strip cells={since} />}
    </>
  );
}
