/** The text of a statement mail. Mail readers drop style sheets and drawn icons, so styles are inline and emoji plain. */

import { renderToString } from 'preact-render-to-string';
import { nameOnPapers } from '../../books/party/namesakes';
import { closingsForCustomer, tellClosings } from '../../books/rules/ledger/details';
import type { LedgerSide } from '../../books/rules/types';
import { withObjectParticles } from '../../core/values/hangul';
import { formatAmount, formatWon } from '../../core/values/money';
import type { PartyFigures } from './figures';
import { firmLetter, type StatementMailTemplate } from './letter';

const FONT = "'Malgun Gothic', 'Apple SD Gothic Neo', sans-serif";

/**
 * The amounts are written with 원 right behind the token because the fuller wordings, such as a
 * refund or an advance, replace token and 원 together. A text that leaves out the 원 gets the bare
 * number. The bracketed phone number needs its exact form, with the space before it, to disappear
 * when the firm has none.
 */
const DEFAULT_TEMPLATES: Record<LedgerSide, StatementMailTemplate> = {
  sales: {
    subject: '[{회사명}] {기간} {문서명} 전달드립니다 ({거래처명} 귀하)',
    body: `안녕하세요, {회사명}입니다.

항상 거래해 주셔서 감사드립니다.
{기간} {문서명}을(를) PDF 파일로 첨부하여 보내드립니다.

• 거래처명: {거래처명}
• 거래기간: {기간}
• 전기이월 미수금: {전기이월}원
• 당기({기간}) 발생: {합계금액}원 ({건수}건)
• 입금하신 금액: {입금액}원
• 최종 청구(미수) 잔액: {미수잔액}원
• 입금계좌: {입금계좌}

내용 확인 후 문의사항이나 수정이 필요하시면 언제든 편하게 연락 부탁드립니다.
감사합니다.

{회사명} 드림 ({연락처})`,
  },
  purchase: {
    subject: '[{회사명}] {기간} 매입 내역 확인 요청드립니다 ({거래처명} 귀하)',
    body: `안녕하세요, {회사명}입니다.

늘 좋은 자재와 서비스를 공급해 주셔서 감사드립니다.
귀사에서 매입한 {기간} 내역({문서명})을 PDF 파일로 첨부하여 보내드립니다.

• 공급처명: {거래처명}
• 거래기간: {기간}
• 전기이월 미지급금: {전기이월}원
• 당기({기간}) 매입: {합계금액}원 ({건수}건)
• 지급한 금액: {입금액}원
• 지급할 잔액: {미수잔액}원

귀사 장부와 다른 내역이 있으면 알려 주시기 바랍니다.
감사합니다.

{회사명} 드림 ({연락처})`,
  },
};

/** To a supplier the firm writes as the buyer. */
export function loadBatchEmailTemplate(side: LedgerSide): StatementMailTemplate {
  const { subject, body } = firmLetter(side);
  const standard = DEFAULT_TEMPLATES[side];
  // Each field falls back on its own, and an empty text counts as none: a firm that changed only
  // the subject still gets the standard body.
  return { subject: subject || standard.subject, body: body || standard.body };
}

/**
 * The figures of a party without those that no token shows. `since` and `asked` come back below as
 * optional, so a letter can be filled without them.
 */
export interface StatementMailData
  extends Omit<PartyFigures, 'name' | 'requested' | 'asked' | 'unfinished' | 'unpriced' | 'since'> {
  companyName: string;
  vendorName: string;
  periodLabel: string;
  docLabel: string;
  since?: PartyFigures['since'];
  /**
   * Ready wording for the part of a contract whose turn it is. It is put in brackets behind the
   * balance.
   */
  asked?: string;
  bankAccount?: string;
  telFax?: string;
  pdfFileName: string;
}

/** "1,100,000원 (상계 50,000원 · 이후 2027-01-04까지 330,000원 추가)", "0원 (환불 550,000원)" */
function paidText({ paid, closings, since }: StatementMailData): string {
  // Both lists, the period's and the later one, pass the selection for customers before they are
  // worded.
  const tell = (list: typeof closings) => tellClosings(closingsForCustomer(list));
  // With -40,000 paid, the first note reads "환불 40,000원" and the amount before the brackets is 0.
  // Notes on later payments come last, with their own day.
  const notes = [
    ...(paid < 0 ? [`환불 ${formatWon(-paid)}`] : []),
    ...tell(closings),
    ...(since
      ? [
          `이후 ${since.day}까지 ${[...(since.paid ? [formatWon(since.paid)] : []), ...tell(since.closings)].join(' · ')} 추가`,
        ]
      : []),
  ];
  return `${formatWon(Math.max(0, paid))}${notes.length ? ` (${notes.join(' · ')})` : ''}`;
}

/** What the firm hasn't entered isn't promised: neither the line of its account nor the brackets of its number. */
function withoutUnknown(template: string, { bankAccount, telFax }: StatementMailData): string {
  const text = telFax ? template : template.replaceAll(' ({연락처})', '');
  // Removes the line with its newline, so no gap stays in the list. It matches only if no other
  // token stands before the account and nothing follows it; any other line stays and shows "-" for
  // the account.
  return bankAccount ? text : text.replace(/^[^\n{]*\{입금계좌\}[ \t]*(?:\n|$)/m, '');
}

/**
 * Replaces one token after another in the order in which the object lists them, so moving an entry
 * can change the result.
 */
export function fillTemplateTokens(template: string, data: StatementMailData): string {
  // A carry-over of -40,000 becomes "-40,000원 (선금)". The balance has two special wordings under
  // one key: if both a credit and an asked part exist, the later entry, the asked part, wins. An
  // entry whose condition fails adds nothing, and the plain token further down does the work.
  const values = {
    // Before the tokens alone, which they contain.
    ...(data.carried < 0 && { '{전기이월}원': `${formatAmount(data.carried)}원 (선금)` }),
    ...(data.credit > 0 && { '{미수잔액}원': `0원 (차기이월 선금 ${formatAmount(data.credit)}원)` }),
    ...(data.asked && {
      '{미수잔액}원': `${formatAmount(data.unpaid)}원 (${data.asked})`,
    }),
    '{회사명}': data.companyName,
    '{거래처명}': nameOnPapers(data.vendorName),
    '{기간}': data.periodLabel,
    '{문서명}': data.docLabel,
    '{건수}': String(data.count),
    '{합계금액}': formatAmount(data.total),
    '{전기이월}': formatAmount(data.carried),
    '{입금액}원': paidText(data),
    '{입금액}': formatAmount(data.paid),
    '{미수잔액}': formatAmount(data.unpaid),
    '{입금계좌}': data.bankAccount || '-',
    '{연락처}': data.telFax ?? '',
  };
  // The particles come last, since the right one depends on the word that was filled in before it.
  // The values are passed as functions because `replaceAll` would read a `$&` or `$$` in a plain
  // text, say in a firm's name, as a pattern.
  return withObjectParticles(
    Object.entries(values).reduce(
      (text, [token, value]) => text.replaceAll(token, () => value),
      withoutUnknown(template, data),
    ),
  );
}

const CARD = {
  maxWidth: '620px',
  margin: '0 auto',
  overflow: 'hidden',
  border: '1px solid #e2e8f0',
  borderRadius: '12px',
  background: '#ffffff',
};
const ATTACHMENT_NOTE = {
  margin: '0 24px 24px',
  padding: '12px 14px',
  border: '1px solid #bbf7d0',
  borderRadius: '8px',
  background: '#f0fdf4',
  color: '#166534',
  fontSize: '13px',
};

/** Where the mail log finds again which statement a mail was. */
const PAPER_KEY = 'statement';
/**
 * Expects the tag just as the mail below renders it, with the name before the content and in
 * double quotes. Mails in the log keep the form they were sent with, so a changed tag would no
 * longer be found in them. Without a match it gives undefined, and the caller compares the words
 * instead.
 */
export const paperKeyIn = (html: string) =>
  new RegExp(`<meta name="${PAPER_KEY}" content="([^"]+)"`).exec(html)?.[1];

/**
 * The letter is plain text: rendering escapes it, so typed markup shows as characters. Its
 * newlines would vanish in HTML, hence a break before each line but the first. The paper key sits
 * in the head, where the reader doesn't see it but the logged HTML keeps it.
 */
export const buildEmailHtmlBody = (text: string, data: StatementMailData, paperKey: string) =>
  `<!DOCTYPE html>${renderToString(
    <html lang="ko">
      <head>
        <meta charset="UTF-8" />
        <meta name={PAPER_KEY} content={paperKey} />
      </head>
      <body style={{ margin: 0, padding: '24px 12px', background: '#f1f5f9', fontFamily: FONT }}>
        <div style={CARD}>
          <div style={{ padding: '20px 24px', background: '#0f172a', color: '#ffffff' }}>
            <div style={{ color: '#cbd5e1', fontSize: '12px' }}>{data.companyName} · 전자문서 자동 발송</div>
            <div style={{ marginTop: '4px', fontSize: '19px', fontWeight: 700 }}>
              {data.periodLabel} {data.docLabel} 안내
            </div>
          </div>
          <div style={{ padding: '24px', color: '#1e293b', fontSize: '14px', lineHeight: '1.75' }}>
            {text.split(/\r?\n/).map((line, index) => [index > 0 && <br key={index} />, line])}
          </div>
          <div style={ATTACHMENT_NOTE}>
            <b>📎 첨부파일:</b> {data.pdfFileName} (PDF 문서를 열어 상세 내역을 확인해 주세요)
          </div>
        </div>
      </body>
    </html>,
  )}`;

/**
 * Without a paper key, as it belongs to no statement.
 */
export const buildTestMailBody = (user: string) =>
  renderToString(
    <div style={{ fontFamily: FONT }}>
      <h3>✅ 네이버 메일 연결 성공!</h3>
      <p>
        이제 <b>{user}</b> 계정으로 거래처별 거래명세표 PDF를 1클릭 일괄 발송할 수 있습니다.
      </p>
    </div>,
  );
