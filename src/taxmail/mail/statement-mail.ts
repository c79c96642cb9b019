/** One party's statement as a mail with its PDF. The batch and the scheduled rules both send through here. */

import type { MailAccount } from '../../../main/channels';
import { findClient } from '../../books/party/master';
import { firmName, getQuoteSupplierConfig } from '../../books/profile';
import { derived } from '../../core/data/derived';
import { hostBridge } from '../../core/host';
import { showToast } from '../../core/toast';
import type { EmailLog } from '../../core/types';
import { today } from '../../core/values/dates';
import { groupBy } from '../../core/values/groups';
import { uuidFromText } from '../../core/values/ids';
import {
  getMailLog,
  isAbandoned,
  isStatementMail,
  MAILS,
  type MailRequest,
  type MailType,
} from '../../mail/log';
import { showErpReport } from '../../reports/dispatch';
import { buildErpReportHtmlSmart } from '../../reports/documents/build';
import { docLabelOf, statementFileName } from './documents';
import { figuresOf, type PartyFigures, reportOptions, type StatementOrder } from './figures';
import type { StatementMailTemplate } from './letter';
import { buildEmailHtmlBody, fillTemplateTokens, paperKeyIn } from './template';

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

function composeText(order: StatementOrder, to: string, template: StatementMailTemplate) {
  const { party, docType, side, period } = order;
  const { bankAccount, telFax } = getQuoteSupplierConfig();
  const docLabel = docLabelOf(docType, side);
  const pdfFileName = statementFileName(docType, side, party, period.periodLabel);
  const figures = figuresOf(order);
  const paperKey = paperKeyOf(order, to, figures);
  const data = {
    ...figures,
    companyName: firmName(),
    vendorName: party,
    periodLabel: period.periodLabel,
    docLabel,
    bankAccount,
    telFax,
    pdfFileName,
  };
  const subject = fillTemplateTokens(template.subject, data);
  const html = buildEmailHtmlBody(fillTemplateTokens(template.body, data), data, paperKey);
  return { subject, html, paperKey, pdfFileName };
}

const LANES = [
  { start: 2_166_136_261, offset: 0, factor: 16_777_619 },
  { start: 84_696_351, offset: 7, factor: 16_777_619 },
];
/**
 * The same on every device for the same paper of a party to the same address, with the same figures in it: how the
 * letter is worded tells no mail from another.
 */
function paperKeyOf(order: StatementOrder, to: string, figures: PartyFigures): string {
  const { party, side, docType, period, unpaidOnly } = order;
  const { count, total, carried, paid, unpaid, credit, since, asked } = figures;
  const sums = [count, total, carried, paid, unpaid, credit, since?.paid ?? 0, asked];
  const client = findClient(party)?.id ?? party;
  return uuidFromText(
    JSON.stringify([to.trim(), client, side, docType, period.ym, unpaidOnly, ...sums]),
    LANES,
  );
}

const mailsByPaper = derived([MAILS], () =>
  groupBy(
    getMailLog().filter(
      (mail) => isStatementMail(mail) && (mail.status === 'sent' || mail.status === 'sending'),
    ),
    (mail) => paperKeyIn(mail.body_html ?? '') ?? wordsOf(mail),
  ),
);

/** What earlier versions have sent is known by its words alone. */
const wordsOf = ({ recipient_email = '', subject = '', body_html = '' }: EmailLog) =>
  [recipient_email.trim(), subject, body_html.replace(/<meta name[^>]*>/, '')].join('\n');

/**
 * The mails by which the address has had the same paper before, with the same figures in it, or gets it right now. Whoever
 * mails a statement asks this first.
 */
export function sentAlready(order: StatementOrder, to: string, template: StatementMailTemplate) {
  const { subject, html, paperKey } = composeText(order, to, template);
  const words = wordsOf({ id: '', recipient_email: to, subject, body_html: html });
  return [paperKey, words]
    .flatMap((key) => mailsByPaper().get(key) ?? [])
    .filter((mail) => !isAbandoned(mail));
}

/** Text and document are made in the same moment, so they tell of the same ledger. */
export function composeStatementMail(
  order: StatementOrder,
  to: string,
  account: MailAccount,
  template: StatementMailTemplate,
) {
  const { party, docType } = order;
  const { subject, html, paperKey, pdfFileName } = composeText(order, to, template);
  const pdfHtml = buildErpReportHtmlSmart(docType, reportOptions(order));
  return {
    pdfHtml,
    paperKey,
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
