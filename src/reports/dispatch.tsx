/** Sends a report to the viewer, a PDF file or the messenger. */

import { jobsWithDepositDue, tellTurn } from '../books/rules/claims/instalments';
import { salesToCorrect } from '../books/rules/issued-papers';
import { claimOn } from '../books/rules/ledger/ledgers';
import { showToast } from '../core/toast';
import type { CalendarEvent } from '../core/types';
import { holds } from '../core/user/desk';
import { today } from '../core/values/dates';
import { exportErpHtmlToPdf } from '../output/pdf';
import { shareHtmlAsKakaoPdf } from '../output/share-pdf';
import { openInAppPrintableViewer } from '../output/viewer';
import { sayPaperIsOutdated } from '../papers/print';
import { confirmAction, lastDocument, observable, renderDocumentControls, shownDocument } from '../ui';
import { type ErpPrintContext, hasNothingToReport, type ReportRequest, requestedSum } from './context';
import { buildErpReportHtmlSmart, prepareReport } from './documents/build';
import { ReportControls } from './documents/controls';
import { billedLines, correctedIn } from './documents/lines';
import { kindOnSide } from './documents/report';
import { type Outlet, reportFileName } from './file-names';
import {
  collectErpPrintContext,
  completeOptions,
  type ErpReportOptions,
  printForm,
  reportCommand,
} from './options';

/** Whoever has paid all is asked for nothing. To a supplier the same kind is a statement. */
const isEmptyRequest = (kind: string, context: ErpPrintContext) =>
  kind === 'payment_request' && context.isSales && requestedSum(context) <= 0;

/** The invoice of a sale that was deleted is still to be cancelled, whatever else its client has bought. */
const hasCorrections = (kind: string, context: ErpPrintContext) =>
  kind === TAX_INVOICE && correctedIn(context, salesToCorrect()).length > 0;

/** A statement lists work, and tells of no delivery in a period in which only money came. */
export const isEmptyReport = (kind: string, context: ErpPrintContext) =>
  hasNothingToReport(context) || (kind === 'consolidated_statement' && !billedLines(context).lines.length);

export const isWorthPrinting = (kind: string, context: ErpPrintContext) =>
  kind === OVERVIEW ||
  hasCorrections(kind, context) ||
  !(isEmptyReport(kind, context) || isEmptyRequest(kind, context));

const OVERVIEW = 'balance_overview';
const TAX_INVOICE = 'tax_invoice_summary';

/** Why a report isn't worth printing, where the period does hold something. */
export const nothingToClaim = ({ turn, finalBalance }: ErpPrintContext): string =>
  turn.later
    ? `아직 청구할 날이 아닙니다. ${tellTurn(turn, finalBalance).slice(1).join(', ')}. 먼저 청구하려면 문서 발행 기준일을 그날로 바꾸거나 일정을 완료로 표시해 주세요.`
    : '청구할 잔액이 없습니다. 모두 입금된 거래는 거래명세표로 발행해 주세요.';

/** "All data" fits the period to the chosen party, whose last day may lie before the others' payments. */
function isFittedPeriod({ startDate, endDate }: ReportRequest): boolean {
  const form = printForm.get();
  return form.preset === 'all' && form.startDate === startDate && form.endDate === endDate;
}

/**
 * The overview names everybody's debts, so it is about no party, whichever was chosen for the other kinds. "All data"
 * reaches to the day of a planned job, which isn't in the report yet: with an open end, the last row's date is printed.
 */
function requestFor(kind: string, request: ReportRequest): ReportRequest {
  const isFitted = isFittedPeriod(request);
  // The invoice of a sale that was deleted may be older than the rows that are left.
  const open = kind === OVERVIEW || kind === TAX_INVOICE ? { startDate: '', endDate: '' } : { endDate: '' };
  const fitted = isFitted ? { ...request, ...open } : request;
  return kind === OVERVIEW ? { ...fitted, scope: 'all', party: '' } : fitted;
}

/**
 * Whoever owes nothing yet may have agreed on a deposit for planned work: a request for payment is then that of the job, and
 * not of what is owed by today.
 */
export function forPlannedWork<Options extends ErpReportOptions>(kind: string, options: Options): Options {
  const { mode, scope, party, endDate } = completeOptions(options);
  const isRequest = kind === 'payment_request' && mode === 'sales' && scope === 'vendor';
  if (!isRequest || (endDate && endDate < today()) || isWorthPrinting(kind, collectErpPrintContext(options)))
    return options;
  const jobs = jobsWithDepositDue(claimOn(party));
  if (!jobs.length) return options;
  return { ...options, scope: 'selected', selectedIds: new Set(jobs.map(({ id }) => id)) };
}

/** Builds the report, and records it as the last document. */
export function recordReport(outlet: Outlet, kind: string, options: ErpReportOptions) {
  const request = requestFor(kind, completeOptions(options));
  const html = buildErpReportHtmlSmart(kind, request);
  const title = reportFileName(outlet, kind, collectErpPrintContext(request));
  lastDocument.set({ html, title });
  return { html, title };
}

interface ShownReport {
  kind: string;
  request: ReportRequest;
  built: ReportRequest;
  html: string;
  isOutdated?: boolean;
}

const shownReport = observable<ShownReport | undefined>(undefined);
holds([shownReport.keep]);

/** Shows a report with its top bar, whose other kinds keep this report's party and period. */
export function showErpReport(asked: string, options?: ErpReportOptions, title?: string): void {
  const request = completeOptions(options);
  const kind = kindOnSide(asked, request.mode === 'sales');
  const built = { ...requestFor(kind, request) };
  const report = prepareReport(built);
  const html = buildErpReportHtmlSmart(kind, built);
  shownReport.set({ kind, request, built, html });
  const onThemeChange = (theme: string) => {
    request.theme = theme;
  };
  // The new report replaces the frame, which must outlive the event of its own selector.
  const onKindChange = (next: string) => void setTimeout(() => showIfWorthPrinting(next, request));
  let isEdited = false;
  openInAppPrintableViewer(html, title ?? reportFileName('modal', kind, report.context), {
    showsMoney: true,
    hasSidebar: true,
    // Its sums are those of the books, and follow no edit.
    async mayGoOut() {
      const text = '금액을 고친 문서입니다. 합계와 잔액은 저절로 바뀌지 않으니 맞는지 확인해 주세요.';
      isEdited &&= !(await confirmAction({ text, confirmLabel: '이대로 내보내기' }));
      return !isEdited;
    },
    onLoad(page) {
      page.addEventListener('input', ({ target }) => {
        isEdited ||= (target as Element).matches('.num, .quantity, b');
      });
      return renderDocumentControls(
        page,
        <ReportControls
          {...{ page, kind, report, onThemeChange, onKindChange }}
          mayShare={kind !== OVERVIEW || !request.party}
        />,
      );
    },
  });
}

/** The firm's record of one delivery that it has bought. */
export function showPurchase({ id, client_name, start_date }: CalendarEvent): void {
  const issueDate = start_date > today() ? start_date : today();
  const selectedIds = new Set([id]);
  const purchase = {
    mode: 'purchase',
    scope: 'selected',
    party: client_name ?? '',
    selectedIds,
    issueDate,
  } as const;
  showErpReport('consolidated_statement', purchase);
}

function isRefused(kind: string, request: ReportRequest): boolean {
  const context = collectErpPrintContext(request);
  if (isWorthPrinting(kind, context)) return false;
  showToast(
    isEmptyReport(kind, context)
      ? isFittedPeriod(request)
        ? '출력할 거래 내역이 없습니다. 예정된 작업은 문서 발행 기준일을 작업일로 바꾸면 나오고, 청구 전 견적은 아직 나오지 않습니다.'
        : '선택한 조건/기간에 출력할 거래 내역이 없습니다. 기간을 [전체 자료] 또는 다른 달로 조정해 보세요!'
      : nothingToClaim(context),
    'warn',
  );
  return true;
}

function showIfWorthPrinting(kind: string, asked: ReportRequest): void {
  const request = forPlannedWork(kind, asked);
  if (!isRefused(kind, request)) showErpReport(kind, request);
}

function reportInViewer(): ShownReport | undefined {
  const report = shownReport.get();
  return shownDocument.get()?.html === report?.html ? report : undefined;
}

/** After the firm's profile has changed. Another document in the viewer stays. */
export function rebuildShownReport(): void {
  const report = reportInViewer();
  if (report) showErpReport(report.kind, report.request, shownDocument.get()?.title);
}

/** What a colleague books while a report is read isn't on it. The user may have edited the sheet, so it stays. */
export function tellOfChangedBooks(): void {
  const report = reportInViewer();
  if (!report || report.isOutdated || buildErpReportHtmlSmart(report.kind, report.built) === report.html)
    return;
  shownReport.set({ ...report, isOutdated: true });
  sayPaperIsOutdated();
}

/** With the print modal's choices. False previews, true saves a PDF. */
export const generateAndOpenErpReport = reportCommand(
  'generateAndOpenErpReport',
  async (kind: string = 'ledger_detail', output: boolean | 'kakao_pdf' = false) => {
    const request = forPlannedWork(kind, completeOptions());
    if (isRefused(kind, request)) return;
    if (!output) return showErpReport(kind, request);
    const { html, title } = recordReport('modal', kind, request);
    await (output === 'kakao_pdf' ? shareHtmlAsKakaoPdf(html, title) : exportErpHtmlToPdf(html, title));
  },
);
