/** Mails of the page, sent with the account in the request or else the one of this PC. */
import type { Failure, MailRequest } from '../channels';
import { loadConfig } from '../config';
import { pdfBaseName } from '../files/file-names';
import { errorText, type Handlers } from '../handlers';
import { addToHead, renderPdf, TOOLBARS } from '../paper';
import { GMAIL_SMTP_HOST, NAVER_SMTP_HOST, sendSmtpEmail, UnconfirmedMailError } from './smtp';

/** Leaves the paper alone of a document that was made to be looked at. */
const PAPER_STYLE = `<style>
  ${TOOLBARS} { display: none !important; }
  body { margin: 0 !important; padding: 0 !important; background: #fff !important; }
  .page-wrap { margin: 0 !important; padding: 0 !important; }
  .quote-sheet, .statement-sheet, .a4-sheet, .sheet, .page { margin: 0 auto !important; box-shadow: none !important; }
</style>`;

/**
 * Each value comes from the request, else from the configuration, else from the caller's default.
 * Because of `||`, an empty text or a port of 0 counts as not given.
 */
function accountFor(request: MailRequest, defaultHost: string, defaultName: string) {
  const config = loadConfig();
  const host = config.smtpHost || defaultHost;
  // The saved password is for the server for which it was entered.
  const saved = !request.host || request.host === host ? config.smtpPass : '';
  return {
    host: request.host || host,
    port: request.port || config.smtpPort,
    user: request.user || config.smtpUser,
    pass: request.pass || saved,
    fromName: request.fromName || config.smtpFromName || defaultName,
  };
}

async function pdfOf(html: string, landscape: boolean): Promise<Buffer> {
  try {
    return await renderPdf(addToHead(html, PAPER_STYLE), {
      landscape,
      width: landscape ? 1140 : 840,
      height: 1180,
      settleMs: 340,
      prefix: 'erp_mailpdf_',
      margin: 0,
    });
  } catch (error) {
    // The prefix tells the user that the document failed and not the mail; `errorText` has already
    // turned system codes into Korean.
    throw new Error(`PDF 생성 실패: ${errorText(error)}`);
  }
}

/**
 * Meant for `catch` on a sending promise: an unclear outcome becomes an answer with `maybeSent`,
 * so that the page can tell it from a plain failure. Any other error is thrown on and rejects the
 * handler's promise.
 */
function asUnconfirmed(error: unknown): Failure {
  if (error instanceof UnconfirmedMailError) return { ok: false, error: error.message, maybeSent: true };
  throw error;
}

export const mailHandlers = {
  sendEmail(request) {
    const { to, subject, html } = request;
    const account = accountFor(request, GMAIL_SMTP_HOST, '누브라 AI 비서 일정알림');
    return sendSmtpEmail({ ...account, to, subject, html }).catch(asUnconfirmed);
  },

  async sendHtmlPdfEmail(request) {
    const { to, subject, html, pdfHtml, landscape } = request;
    // A name that is missing, or blank once cleaned, gives way to the default, so the file is
    // never called just ".pdf".
    const pdfFileName = `${pdfBaseName(request.pdfFileName ?? '').trim() || '거래명세표'}.pdf`;
    // The PDF is finished before sending starts, so a failure here keeps the whole mail back.
    // Blank HTML means a mail without a document.
    const pdf = pdfHtml?.trim() ? await pdfOf(pdfHtml, landscape === true) : null;
    // A copy, so that adding the PDF leaves the request's own list unchanged.
    const attachments = [...(request.attachments ?? [])];
    if (pdf) attachments.push({ filename: pdfFileName, contentBase64: pdf.toString('base64') });
    const sent = await sendSmtpEmail({
      ...accountFor(request, NAVER_SMTP_HOST, '거래명세표 발송'),
      to,
      subject: subject || '거래명세표 전달드립니다.',
      html: html || '<p>첨부된 PDF 문서를 확인해 주세요.</p>',
      attachments,
    }).catch(asUnconfirmed);
    if (!sent.ok) return sent;
    // A PDF of 300 bytes would round to 0, which stands for "no PDF"; it is therefore reported as
    // 1.
    const pdfSizeKB = pdf ? Math.max(1, Math.round(pdf.length / 1024)) : 0;
    return { ok: true, pdfSizeKB, pdfFileName, messageId: sent.messageId };
  },
} satisfies Partial<Handlers>;
