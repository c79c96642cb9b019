/** What the statement manager shows, to the messenger in one click. */
import { command } from '../core/command';
import { readLocal, writeLocal } from '../core/device/local-storage';
import { showToast } from '../core/toast';
import { requireFinance } from '../core/user/rights';
import { today } from '../core/values/dates';
import { getPsmDateWindow } from '../ledger/view-rows';
import { ledgerView } from '../ledger/view-state';
import { copyHtmlAsKakaoImage } from '../output/share-image';
import { shareHtmlAsKakaoPdf } from '../output/share-pdf';
import {
  forPlannedWork,
  isEmptyReport,
  isWorthPrinting,
  nothingToClaim,
  recordReport,
} from '../reports/dispatch';
import { COMBINED_KIND } from '../reports/documents/build';
import { scopeOfView } from '../reports/modal/commands';
import { collectErpPrintContext, type ErpReportOptions } from '../reports/options';
import { monthAround, periodOfWindow } from '../reports/periods';
import { quickDocType } from './state';
import { clearPsmCheckedSelection } from './ticks';

/**
 * Names the stored choice on this device. Under another string the old choice would not be found,
 * and restoring would fall back to the combined kind.
 */
const QUICK_DOC_TYPE_KEY = 'psm_quick_doc_type_v1';

const getPsmQuickDocType = command('getPsmQuickDocType', () => quickDocType.get());

/**
 * An empty kind becomes the combined one. What gets stored is read back from quickDocType, so the
 * stored and the current choice agree.
 */
export const onPsmQuickDocTypeChange = command('onPsmQuickDocTypeChange', (kind: string = '') => {
  quickDocType.set(kind || COMBINED_KIND);
  writeLocal(QUICK_DOC_TYPE_KEY, quickDocType.get());
});

export const restoreQuickDocType = () => quickDocType.set(readLocal(QUICK_DOC_TYPE_KEY) || COMBINED_KIND);

/**
 * Turns the current view into report options. A selected vendor comes before a selected book, and
 * callers add the dates themselves.
 */
function optionsOfView(): ErpReportOptions {
  const { psmActiveLedgerMode: mode, psmSelectedVendor, psmSelectedBook } = ledgerView.get();
  return { mode, scope: scopeOfView(), party: psmSelectedVendor || psmSelectedBook, issueDate: today() };
}

const PURPOSE = '거래 보고서 공유';
const SEND = { pdf: shareHtmlAsKakaoPdf, image: copyHtmlAsKakaoImage };

async function shareView(
  outlet: 'pdf' | 'image',
  preferredKind: string,
  nothingToShare: string,
): Promise<unknown> {
  // The second argument repeats this same call with the same arguments, so the request need not be
  // made again by hand once the right is granted.
  if (!requireFinance(PURPOSE, () => shareView(outlet, preferredKind, nothingToShare))) return;
  const hasTicks = ledgerView.get().psmSelectedStatementIds.size > 0;
  // Order matters in this spread: the blank dates come first, so they remain only where the shown
  // period supplies none.
  const options = { ...optionsOfView(), startDate: '', endDate: '', ...periodOfWindow(getPsmDateWindow()) };
  if (hasTicks) options.scope = 'selected';
  // A kind named by the caller wins. Otherwise ticked rows or a single vendor use the remembered
  // kind, and wider views get the balance overview.
  const kind =
    preferredKind || (hasTicks || options.scope === 'vendor' ? getPsmQuickDocType() : 'balance_overview');
  // The adjusted options feed both the check and the recorded report, so what was checked is what
  // is sent.
  const asked = forPlannedWork(kind, options);
  const context = collectErpPrintContext(asked);
  if (!isWorthPrinting(kind, context))
    return showToast(isEmptyReport(kind, context) ? nothingToShare : nothingToClaim(context), 'warn');
  const { html, title } = recordReport(outlet, kind, asked);
  try {
    // The await keeps the finally block from running until sending has ended.
    return await SEND[outlet](html, title);
  } finally {
    // Ticks are dropped even if sending throws, but the earlier returns for missing rights or
    // nothing to share leave them in place.
    if (hasTicks) clearPsmCheckedSelection();
  }
}

export const quickSharePsmKakaoPdf = command('quickSharePsmKakaoPdf', (kind: string = '') =>
  shareView(
    'pdf',
    kind,
    '현재 화면에 PDF로 공유할 거래 내역이 없습니다. 거래처나 조회 기간을 확인해 주세요!',
  ),
);

export const quickCopyPsmImage = command('quickCopyPsmImage', (kind: string = '') =>
  shareView('image', kind, '현재 화면에 복사할 거래 내역이 없습니다. 월이나 전표를 선택해 주세요!'),
);

/** One month of the shown party or book. Ticked rows play no part. */
export const sharePsmMonthDirect = command(
  'sharePsmMonthDirect',
  async (month: string, mode: 'kakao_pdf' | 'image' = 'kakao_pdf', click?: Event): Promise<unknown> => {
    // Keeps the click from also reaching handlers on enclosing elements. The repeat call below
    // leaves the event out, as it has already been dealt with.
    click?.stopPropagation();
    if (!requireFinance(PURPOSE, () => sharePsmMonthDirect(month, mode))) return;
    // Needs four digits, a dash and two digits: 2024-05 goes on, while 2024-5 ends here without a
    // message.
    if (!/^\d{4}-\d\d$/.test(month)) return;
    const options = { ...optionsOfView(), ...monthAround(month) };
    if (isEmptyReport(getPsmQuickDocType(), collectErpPrintContext(options)))
      return showToast(`${month} 월에 해당하는 거래 내역이 없습니다.`, 'warn');
    const { html, title } = recordReport('month', getPsmQuickDocType(), options);
    // Only the exact word image picks the image; any other mode is sent as a PDF.
    return SEND[mode === 'image' ? 'image' : 'pdf'](html, title);
  },
);
