/** One party's statement as a mail with its PDF. The batch and the scheduled rules both send through here. */

import { getQuoteSupplierConfig } from '../../books/profile';
import { getPartyLedger } from '../../books/rules/ledgers';
import type { LedgerSide } from '../../books/rules/types';
import { hostBridge } from '../../core/host';
import { showToast } from '../../core/toast';
import { today } from '../../core/values/dates';
import { safeFileName } from '../../core/values/file-names';
import type { MailAccount } from '../../mail/account';
import type { MailRequest, MailType } from '../../mail/log';
import { showErpReport } from '../../reports/dispatch';
import { buildErpReportHtmlSmart } from '../../reports/documents/build';
import { collectErpPrintContext, type ErpReportOptions } from '../../reports/options';
import { figuresByParty, noFigures, type StatementPeriod } from './figures';
import { buildEmailHtmlBody, fillTemplateTokens, type StatementMailTemplate } from './template';

const DOC_LABELS = {
  combined_ledger_statement: '거래원장·거래명세표',
  consolidated_statement: '거래명세표',
  ledger_detail: '기간별 거래원장',
  payment_request: '대금청구서',
};
export type DocType = keyof typeof DOC_LABELS;
export const DEFAULT_DOC_TYPE: DocType = 'combined_ledger_statement';

/** Mail providers lock an account that sends without a break. */
export const PAUSE_BETWEEN_MAILS_MS = 1100;

export const docLabelOf = (kind: DocType) => DOC_LABELS[kind] ?? DOC_LABELS.consolidated_statement;

export interface StatementOrder {
  party: string;
  side: LedgerSide;
  docType: DocType;
  period: StatementPeriod;
  unpaidOnly: boolean;
}

export const figuresOf = ({ party, side, period, unpaidOnly }: StatementOrder) =>
  figuresByParty(getPartyLedger(party, side === 'sales'), period, unpaidOnly).get(party) ?? noFigures(party);

/** What is left out comes from the statement manager and the print modal, which the user may change meanwhile. */
const reportOptions = ({ party, side, period, unpaidOnly }: StatementOrder): ErpReportOptions => ({
  mode: side,
  scope: 'vendor',
  party,
  startDate: period.startDate,
  endDate: period.endDate,
  issueDate: today(),
  includeCarry: true,
  unpaidOnly,
});

export function previewStatement(order: StatementOrder): void {
  const { docType, party, period } = order;
  try {
    showErpReport(docType, reportOptions(order), `${docLabelOf(docType)}_${party}_${period.periodLabel}`);
  } catch (error) {
    console.error('[statement mail]', error);
    showToast('미리보기 문서를 생성할 수 없습니다.', 'warn');
  }
}

/** The text tells what is open today, the document what was open on its days: a later payment sets them apart. */
function tellsOtherBalances(order: StatementOrder, text: string): boolean {
  const { carryUnpaid, unpaid } = figuresOf(order);
  const { carry, finalBalance } = collectErpPrintContext(reportOptions(order));
  return (
    (text.includes('{전기이월}') && carryUnpaid !== carry.unpaid) ||
    (text.includes('{미수잔액}') && unpaid !== finalBalance)
  );
}

/** Text and document are made in the same moment, so they tell of the same ledger. */
export function composeStatementMail(
  order: StatementOrder,
  to: string,
  account: MailAccount,
  template: StatementMailTemplate,
) {
  const { party, docType, period } = order;
  const { companyName, bankAccount, telFax } = getQuoteSupplierConfig();
  const docLabel = docLabelOf(docType);
  const pdfFileName = `${docLabel}_${safeFileName(party)}_${period.periodLabel.replace(/\s/g, '')}.pdf`;
  const data = {
    ...figuresOf(order),
    companyName: companyName || account.fromName || '당사',
    vendorName: party,
    periodLabel: period.periodLabel,
    docLabel,
    bankAccount,
    telFax,
    pdfFileName,
    balancesOf: tellsOtherBalances(order, template.body) ? today() : undefined,
  };
  const subject = fillTemplateTokens(template.subject, data);
  const html = buildEmailHtmlBody(fillTemplateTokens(template.body, data), data);
  const pdfHtml = buildErpReportHtmlSmart(docType, reportOptions(order));
  return {
    /** For a caller that has checked `canSendPdfMail`. */
    deliver: () =>
      hostBridge()!.sendHtmlPdfEmail!({
        ...account,
        to,
        subject,
        html,
        pdfHtml,
        pdfFileName,
        landscape: false,
      }),
    logEntry: (mailType: MailType, dedupeKey: string): MailRequest => ({
      dedupeKey,
      mailType,
      user: { name: party, email: to },
      subject,
      html,
      targetDate: today(),
    }),
  };
}
