/** The manager's rarer actions, most of which lead to other features. */

import { quickDailyBackupNow } from '../../backups/save';
import { openClientHistoryModal } from '../../clients/history/view';
import { openSettlementModal } from '../../clients/settlement/open';
import { callCommand } from '../../core/command';
import { openGiroBillManagerModal } from '../../giro/centre';
import { isSalesSideShown } from '../../ledger/view-state';
import { openErpPrintModal } from '../../reports/modal/commands';
import { closeModal, type MenuItem } from '../../ui';
import { openOcrReceiptForSelectedVendor } from '../manager';
import { quickCopyPsmImage, quickSharePsmKakaoPdf } from '../quick-share';
import { MANAGER_ID } from '../state';
import { exportVendorPurchaseStatementsCsv } from '../statements-csv';

/**
 * The manager is closed before `open` runs, so the other feature does not start with the manager
 * still in front of it. What `open` returns is passed back to whoever runs the item.
 */
const leaveFor = (open: () => unknown, label: string): MenuItem => ({
  label,
  onClick() {
    closeModal(MANAGER_ID);
    return open();
  },
});

/**
 * Without a scope, `openErpPrintModal` is called with undefined, as the header's item does;
 * 'selected' is the scope for the ticked rows. The item does not close the manager itself, unlike
 * those built by `leaveFor`.
 */
export const printItem = (
  label: string,
  scope?: Parameters<typeof openErpPrintModal>[0],
  id?: string,
): MenuItem => ({ id, label, onClick: () => openErpPrintModal(scope) });

/**
 * The handler is handed over as it is, so it receives whatever the menu passes to `onClick`.
 */
export const ocrItem = (label: string, id?: string): MenuItem => ({
  id,
  label,
  onClick: openOcrReceiptForSelectedVendor,
});

/** For what is listed: one party, or all of them. */
export const exportItems = (isParty: boolean): MenuItem[] => [
  {
    label: '📊 엑셀(CSV) 저장',
    title: '현재 조회된 거래 내역을 엑셀(CSV) 파일로 저장',
    // The arrow drops any arguments of the click, so none of them can end up as a parameter of the
    // export.
    onClick: () => exportVendorPurchaseStatementsCsv(),
  },
  // The invoices of purchases are written by the suppliers.
  ...(isSalesSideShown()
    ? [
        {
          label: '🏛️ 홈택스 엑셀(월별)',
          title: '월별·거래처별·선택전표 국세청 홈택스 일괄발급용 엑셀(.xls) 생성',
          // The modal is reached by its command name, a plain string: renaming the command has to
          // be done here by hand too.
          onClick: () => callCommand('openPsmHometaxExcelModal'),
        },
      ]
    : []),
  {
    label: '📧 메일 일괄발송',
    title: `선택한 ${isParty ? '' : '여러 '}거래처에 거래명세표·원장 PDF를 네이버 메일로 일괄 발송`,
    onClick: () => callCommand('openPsmBatchEmailModal'),
  },
  {
    label: isParty ? '💬 카톡PDF' : '💬 카톡 PDF공유',
    title: isParty
      ? '현재 거래처(또는 체크한 달) A4 PDF 변환 후 카톡 공유'
      : '현재 장부 PDF를 카카오톡으로 바로 공유',
    onClick: () => quickSharePsmKakaoPdf(),
  },
  {
    label: '🖼️ 이미지복사',
    title: isParty
      ? '현재 거래처(또는 체크한 달) 원본 고화질 이미지 복사 (카톡방 Ctrl+V)'
      : '현재 장부를 고화질 이미지로 복사 (카톡 Ctrl+V)',
    onClick: () => quickCopyPsmImage(),
  },
];

/**
 * Only the print item passes the scope 'selected'. Sharing and copying make the same calls,
 * without arguments, as the items in `exportItems`, so the choice of rows is not made here.
 */
export const selectionOutputItems = (): MenuItem[] => [
  printItem('🖨️ 기간/선택 PDF·청구서', 'selected', 'psm-btn-print-selected'),
  {
    id: 'psm-btn-selected-kakao-pdf',
    label: '💬 선택 카톡PDF',
    onClick: () => quickSharePsmKakaoPdf(),
  },
  { id: 'psm-btn-selected-img-copy', label: '🖼️ 선택 이미지복사', onClick: () => quickCopyPsmImage() },
];

/**
 * `isSales` picks the wording here, but `exportItems` asks `isSalesSideShown` itself whether to
 * add the Hometax item. Pass the side that is shown, or labels and items will disagree.
 */
export const headerItems = (isSales: boolean) => [
  printItem(
    isSales ? '🖨️ 기간별 거래보고 · 청구서 · PDF' : '🖨️ 기간별 매입보고 · 정산서 · PDF',
    undefined,
    'psm-btn-print-top',
  ),
  ...exportItems(false),
  ocrItem(isSales ? '📸 매출전표 사진 (OCR)' : '📸 매입명세표 사진 (OCR)', 'psm-btn-ocr-top'),
  leaveFor(openGiroBillManagerModal, '🏛️ 지로·공과금 별도관리 ↗'),
  { label: '💾 오늘 날짜 백업', onClick: () => quickDailyBackupNow() },
];

export const footerItems = (isSales: boolean) => [
  leaveFor(openGiroBillManagerModal, '🏛️ 지로·공과금 센터'),
  leaveFor(openClientHistoryModal, '🏢 전체 거래처 원장 열기'),
  leaveFor(openSettlementModal, '💰 통합 장부·미수 열기'),
  ocrItem(`📸 새 ${isSales ? '매출전표' : '매입명세표'} 사진 찍어 등록(OCR)`, 'psm-btn-ocr-bottom'),
];
