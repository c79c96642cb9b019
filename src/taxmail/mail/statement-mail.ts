/** One party's statement as a mail with its PDF. The batch and the scheduled rules both send through here. */

import { firmName, getQuoteSupplierConfig } from '../../books/profile';
import { derived } from '../../core/data/derived';
import { hostBridge } from '../../core/host';
import { showToast } from '../../core/toast';
import type { EmailLog } from '../../core/types';
import { today } from '../../core/values/dates';
import { uuidFromText } from '../../core/values/ids';
import type { MailAccount } from '../../mail/account';
import { getMailLog, isStatementMail, MAILS, type MailRequest, type MailType } from '../../mail/log';
import { showErpReport } from '../../reports/dispatch';
import { buildErpReportHtmlSmart } from '../../reports/documents/build';
import { docLabelOf, statementFileName } from './documents';
import { figuresOf, reportOptions, type StatementOrder } from './figures';
import { buildEmailHtmlBody, fillTemplateTokens, type StatementMailTemplate } from './template';

/** Mail providers lock an account that sends without a break. */
export const PAUSE_BETWEEN_MAILS_MS = 1100;

export function previewStatement(order: StatementOrder): void {
  const { docType, party, side, period } = order;
  try {
    showErpReport(
      docType,
      reportOptions(order),
      `${docLabelOf(docType, side)}_${party}_${period.periodLabel}`,
    );
  } catch (error) {
    console.error('[statement mail]', error);
    showToast('미리보기 문서를 생성할 수 없습니다.', 'warn');
  }
}

function composeText(order: StatementOrder, template: StatementMailTemplate) {
  const { party, docType, side, period } = order;
  const { bankAccount, telFax } = getQuoteSupplierConfig();
  const docLabel = docLabelOf(docType, side);
  const pdfFileName = statementFileName(docType, side, party, period.periodLabel);
  const data = {
    ...figuresOf(order),
    companyName: firmName(),
    vendorName: party,
    periodLabel: period.periodLabel,
    docLabel,
    bankAccount,
    telFax,
    pdfFileName,
  };
  const subject = fillTemplateTokens(template.subject, data);
  return { subject, html: buildEmailHtmlBody(fillTemplateTokens(template.body, data), data), pdfFileName };
}

const LANES = [
  { start: 2_166_136_261, offset: 0, factor: 16_777_619 },
  { start: 84_696_351, offset: 7, factor: 16_777_619 },
];
/** The same on every device for the same words to the same address. */
const contentKey = (to: string, subject: string, html: string) =>
  uuidFromText(JSON.stringify([to.trim(), subject, html]), LANES);

const sentMails = derived([MAILS], () => {
  const byContent = new Map<string, EmailLog[]>();
  for (const mail of getMailLog()) {
    if (!isStatementMail(mail) || mail.status !== 'sent') continue;
    const { recipient_email = '', subject = '', body_html = '' } = mail;
    const key = contentKey(recipient_email, subject, body_html);
    byContent.set(key, [...(byContent.get(key) ?? []), mail]);
  }
  return byContent;
});

/** The mails by which the address has had the same paper before, with the same figures in it. */
export function sentAlready(order: StatementOrder, to: string, template: StatementMailTemplate) {
  const { subject, html } = composeText(order, template);
  return sentMails().get(contentKey(to, subject, html)) ?? [];
}

/** Text and document are made in the same moment, so they tell of the same ledger. */
export function composeStatementMail(
  order: StatementOrder,
  to: string,
  account: MailAccount,
  template: StatementMailTemplate,
) {
  const { party, docType } = order;
  const { subject, html, pdfFileName } = composeText(order, template);
  const pdfHtml = buildErpReportHtmlSmart(docType, reportOptions(order));
  return {
    pdfHtml,
    contentKey: contentKey(to, subject, html),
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
