/** A party's papers of a month, on screen or to the messenger. */
import { claimOn, getDatedLedger } from '../../books/rules/ledger/ledgers';
import { showToast } from '../../core/toast';
import { spokenDay, thisMonth } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { copyHtmlAsKakaoImage } from '../../output/share-image';
import { shareHtmlAsKakaoPdf } from '../../output/share-pdf';
import { openInAppPrintableViewer } from '../../output/viewer';
import { requestedSum } from '../../reports/context';
import { forPlannedWork, isEmptyReport, isWorthPrinting, nothingToClaim } from '../../reports/dispatch';
import { buildErpReportHtmlSmart } from '../../reports/documents/build';
import { collectErpPrintContext } from '../../reports/options';
import { monthAround } from '../../reports/periods';
import { openPurchaseStatementManagerModal } from '../../statements/manager';
import { listMonths } from '../../taxmail/months';
import { lastDocument } from '../../ui';
import { say } from '../conversation';
import type { IntentOf } from '../intent';
import { canAccessFinanceForAi } from '../money/rights';
import { bold, button, buttons, paragraph } from '../parts';
import { drawer } from '../screen/panel';
import type { DocType } from '../types';

/**
 * Besides naming the files, these words carry logic: isDocType takes the keys as the valid types,
 * and usualMonth compares the word "거래명세표". Rewording one statement type here also changes which
 * month is picked for it.
 */
const FILE_WORDS: Record<DocType, string> = {
  combined_ledger_statement: '거래명세표',
  consolidated_statement: '거래명세표',
  ledger_detail: '거래원장',
  payment_request: '대금청구서',
};

/**
 * hasOwn looks at the table's own keys alone. With the in operator, inherited names such as
 * toString would pass as document types.
 */
const isDocType = (kind: string | undefined): kind is DocType =>
  kind !== undefined && Object.hasOwn(FILE_WORDS, kind);

/**
 * Cuts the spoken day after its month, so a text like "3월 1일" becomes "3월". The current month is
 * named in words instead.
 */
const nameOf = (month: string) =>
  month === thisMonth() ? '이번 달' : spokenDay(`${month}-01`).replace(/(월).*/, '$1');

/** Which month a paper is about that was asked for without one. A statement lists work, and the others money as well. */
function usualMonth(party: string, docType: DocType): string {
  // Both statement types take the first month that listMonths gives for the ledger. Other papers
  // get an empty list here, so they fall through to the current month, as does a party without any
  // listed month.
  const [latest] = FILE_WORDS[docType] === '거래명세표' ? listMonths(getDatedLedger(party, true)) : [];
  return latest?.ym ?? thisMonth();
}

/**
 * The check for emptiness, the requested sum and the finished document all take their options from
 * here. That keeps what was checked and what is printed the same.
 */
const optionsFor = (party: string, docType: DocType, month: string) =>
  forPlannedWork(docType, { scope: 'vendor', party, mode: 'sales', ...monthAround(month) });

/** Nobody is sent a bill over nothing, such as for a job that is still to come. */
function whyEmpty(party: string, docType: DocType, month: string): string | undefined {
  // Undefined means that the paper can be made. Otherwise the text is the reason, ready to be
  // shown to the user, and the callers stop or take another way.
  const context = collectErpPrintContext(optionsFor(party, docType, month));
  if (isWorthPrinting(docType, context)) return undefined;
  // A bill with nothing to claim now, though the party has planned money, gets its own hint about
  // the date of issue instead of the general reasons below.
  if (docType === 'payment_request' && !context.turn.later && claimOn(party).planned)
    return '지금 청구할 잔액이 없습니다. 예정된 작업의 계약금은 매출 원장의 [기간보고서]에서 문서 발행 기준일을 작업일로 바꾸면 청구할 수 있습니다.';
  // Two cases are told apart: a month without any dealings, and a paper that has content but
  // leaves nothing to claim.
  return isEmptyReport(docType, context)
    ? `${nameOf(month)}에 나간 거래가 없습니다. 예정된 작업과 청구 전 견적은 아직 나오지 않습니다.`
    : nothingToClaim(context);
}

const buildVendorDocHtmlForAi = (party: string, docType: DocType, month: string) => ({
  html: buildErpReportHtmlSmart(docType, optionsFor(party, docType, month)),
  fileName: `${party}_${FILE_WORDS[docType]}_${month}`,
});

/**
 * Shows the toast itself when it refuses, so callers just stop and needn't explain.
 */
function mayShow(): boolean {
  if (canAccessFinanceForAi()) return true;
  showToast('🔒 대표/관리자 권한이 필요한 문서입니다.', 'warn');
  return false;
}

/**
 * The order of the parameters matters: the default month is worked out from the party and the type
 * before it.
 */
export function openVendorDocPdf(
  party: string,
  docType: DocType = 'combined_ledger_statement',
  month = usualMonth(party, docType),
) {
  if (!mayShow()) return;
  const reason = whyEmpty(party, docType, month);
  if (reason) return showToast(`문서를 생성할 수 없습니다. ${reason}`, 'warn');
  const { html, fileName } = buildVendorDocHtmlForAi(party, docType, month);
  openInAppPrintableViewer(html, fileName);
  drawer.makeRoom();
}

export function shareVendorDocKakao(party: string, docType: DocType, as: 'pdf' | 'image'): unknown {
  if (!mayShow()) return undefined;
  if (!party) return showToast('전송할 거래처를 먼저 선택해 주세요!', 'warn');
  // The month isn't a choice here; it comes from the ledger or the calendar, as for a paper opened
  // without one.
  const month = usualMonth(party, docType);
  const reason = whyEmpty(party, docType, month);
  if (reason) return showToast(`전송할 거래 내역 문서를 생성할 수 없습니다. ${reason}`, 'warn');
  const { html, fileName } = buildVendorDocHtmlForAi(party, docType, month);
  // The viewer's own buttons then mean this document.
  lastDocument.set({ html, title: fileName });
  return as === 'image' ? copyHtmlAsKakaoImage(html, fileName) : shareHtmlAsKakaoPdf(html, fileName);
}

export function openStatement({ params, reply }: IntentOf<'open_statement'>): void {
  const { vendorName: party, sum } = params;
  if (!party) {
    say('idle', [paragraph(['어느 거래처의 거래명세표를 열까요? 예: ', bold('"OO업체 거래명세표 띄워줘"')])]);
    return;
  }
  // An unknown or missing type opens the combined statement.
  const docType = isDocType(params.docType) ? params.docType : 'combined_ledger_statement';
  const month = params.month ?? usualMonth(party, docType);
  // False without finance rights, so the reason isn't told and the branches below are passed over.
  // openVendorDocPdf then refuses with its own toast.
  const reason = canAccessFinanceForAi() && whyEmpty(party, docType, month);
  // The ledger itself holds every month.
  if (reason && docType === 'ledger_detail') {
    // An empty month doesn't stop this type: the user gets the reason and then the full ledger in
    // place of the paper.
    say('idle', [paragraph([bold(`[${party}] `), `${reason} 전체 원장을 열어드립니다.`])]);
    openPurchaseStatementManagerModal(party, 'sales');
    drawer.makeRoom();
    return;
  }
  if (reason) {
    say('idle', [paragraph([bold(`[${party}] `), reason])]);
    return;
  }
  const args = { party, docType, month };
  // The sum the bill would really ask for, worked out from the same options as the document.
  const asked = requestedSum(collectErpPrintContext(optionsFor(party, docType, month)));
  // "2차 기성 2640만원 청구서 보내줘": the client must not get a bill over something else.
  if (sum && !params.month && docType === 'payment_request' && canAccessFinanceForAi() && sum !== asked) {
    // Nothing is opened yet. Told 26,400,000 while the bill comes to 11,000,000, the user sees
    // both sums and has to press the button to get the bill over the second. With a month named,
    // the comparison isn't made.
    say('guide', [
      paragraph(
        `🧾 [${party}] 대금청구서는 ${formatWon(sum)}이 아니라 지금 받을 ${formatWon(asked)}으로 나옵니다. 나눠 청구하시려면 공사 일정의 제목에 "계약금 1000만 중도금 1000만 잔금 1300만"처럼 차례대로 적어 주세요.`,
      ),
      buttons(button(`🧾 ${formatWon(asked)} 청구서 열기`, 'openDocument', args)),
    ]);
    return;
  }
  say('idle', [
    paragraph(reply || `🧾 [${party}] ${nameOf(month)} ${FILE_WORDS[docType]}입니다.`),
    buttons(
      button('🧾 PDF 다시 열기', 'openDocument', args),
      button('👁️ 거래처 원장', 'openScreen', { screen: 'sales', party }, 'ghost'),
    ),
  ]);
  // Checks rights and content again by itself. The month is passed on so that it matches the one
  // in the message.
  openVendorDocPdf(party, docType, month);
}
