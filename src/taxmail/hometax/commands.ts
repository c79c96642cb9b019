/** Opening the tax-invoice export, and its two ways out: the workbook and the clipboard. */

import { getQuoteSupplierConfig } from '../../books/profile';
import type { Ledger } from '../../books/rules/ledger/ledgers';
import { command } from '../../core/command';
import { changeRows, findRow } from '../../core/data/rows';
import { showToast, type ToastKind } from '../../core/toast';
import { requireFinance } from '../../core/user/rights';
import { safeFileName } from '../../core/values/file-names';
import { isValidKoreanBizNoChecksum } from '../../korean/codes';
import { clearPsmCheckedSelection } from '../../statements/ticks';
import { closeModal, copyTextSafe, showModal, withPresentAnswers } from '../../ui';
import { isInvoiced } from '../months';
import { buildRowsMatrix, exportWarnings } from '../workbook/invoice-rows';
import { checkItems } from '../workbook/item-check';
import { downloadBiff8Xls } from '../workbook/upload-workbook';
import { buildInvoices } from './invoices';
import { baseStatements, exportChoice, resetExportChoice, tickedVendors, vendorCatalog } from './selection';

/**
 * The id ties three places together: showModal and closeModal here, and the Modal component that
 * renders under it.
 */
export const HOMETAX_MODAL = 'psm-hometax-excel-modal';

const PURPOSE = '홈택스 세금계산서 엑셀 생성';

/**
 * The callback handed to requireFinance repeats this call with the same month, so a retry opens
 * the month first asked for. The choice is reset before the modal shows, which keeps an earlier
 * export's ticks and switches out of the new one.
 */
export const openPsmHometaxExcelModal = command('openPsmHometaxExcelModal', (month: string = ''): void => {
  if (!requireFinance(PURPOSE, () => openPsmHometaxExcelModal(month))) return;
  resetExportChoice(month);
  showModal(HOMETAX_MODAL);
});

/**
 * Names the file after period, parties and grouping. With three parties listed, two ticked ones
 * give "A외1곳" and three give "전체3곳"; a single ticked party is named itself, even when it is the
 * only one listed.
 */
function fileNameOf(statementCount: number): string {
  const { scope, month, onlyUnpaid, groupByVendor } = exportChoice.get();
  const catalog = vendorCatalog();
  const names = tickedVendors(catalog);
  const period = { all: '전체기간', month, selected: `선택${statementCount}건`, current: '조회전체' }[scope];
  const several =
    names.length < catalog.length ? `${names[0]}외${names.length - 1}곳` : `전체${names.length}곳`;
  const parties = names.length === 1 ? names[0] : several;
  return safeFileName(
    `홈택스_세금계산서_${period}${onlyUnpaid ? '_미수' : ''}_${parties}_${groupByVendor ? '월합산' : '건별'}.xls`,
  );
}

/**
 * Reads the choice and the ledger at one moment and returns what both exports need, or tells why
 * there is nothing and returns undefined. The toast differs by cause: parties are ticked but have
 * no statement here, or none is ticked.
 */
function collectPsmHometaxPayload() {
  const choice = exportChoice.get();
  const statements = baseStatements().filter(({ vendorName }) => choice.ticked.has(vendorName));
  if (statements.length) {
    return {
      statements,
      exportRows: buildInvoices(statements, choice),
      supplier: getQuoteSupplierConfig(),
      fileName: fileNameOf(statements.length),
    };
  }
  showToast(
    choice.ticked.size
      ? '선택한 거래처/조건에 해당하는 매출·거래 전표가 없습니다. 다른 월이나 거래처를 선택해 주세요!'
      : '내보낼 거래처를 1곳 이상 체크해 주세요!',
    'warn',
  );
  return undefined;
}

/** What is exported, once its user has read what it calls the goods. */
const payloadToExport = () =>
  withPresentAnswers(async () => {
    // Collected once, before the question is asked: rows, file name and the statements to mark
    // later come from this same payload, so they can't drift apart while the user reads.
    const payload = collectPsmHometaxPayload();
    return payload && (await checkItems(payload.exportRows)) ? payload : undefined;
  });

/** The portal refuses an invoice unless both business numbers are right, and what was proven by card or cash stays so. */
function issuableNow(statements: Ledger): Ledger {
  // An invalid number of our own firm bars the whole export, so nothing gets marked, whatever the
  // buyers' numbers are.
  if (!isValidKoreanBizNoChecksum(getQuoteSupplierConfig().bizNo)) return [];
  const numbered = new Set(
    vendorCatalog().flatMap(({ name, hasBizNo, hasTypo }) => (hasBizNo && !hasTypo ? name : [])),
  );
  return statements.filter((row) => !isInvoiced(row) && numbered.has(row.vendorName));
}

/** What was marked as invoiced, and what wasn't, in words. The store reports a failure itself. */
async function markHometaxExportedStmtsIssued(statements: Ledger): Promise<string[]> {
  // The row is looked up in the store again, because the statements were collected before the
  // user's answer and one may have been deleted since.
  const ids = issuableNow(statements).flatMap(({ id }) => (findRow('cal_events', id)?.is_deleted ? [] : id));
  // With five open statements of which two can be issued, three are told as left.
  const left = statements.filter((row) => !isInvoiced(row)).length - ids.length;
  // Without ids this is 0 and the store isn't touched; the message below therefore tests the count
  // as well as the outcome.
  const outcome = ids.length && (await changeRows('cal_events', ids, { tax_invoice_status: 'issued' }));
  return [
    ids.length > 0 && outcome !== 'failed' ? `🧾 계산서 완료 ${ids.length}건 자동반영` : '',
    left > 0 ? `사업자번호가 없거나 틀려 발행할 수 없는 ${left}건은 미발행 그대로` : '',
  ];
}

/**
 * Order matters: an async function runs at once up to its first await, so the marking reads the
 * catalog and picks its ids before the ticks are cleared on the next line. The modal closes
 * without waiting for the store; the toast does wait, as its text depends on the outcome.
 */
async function finishExport(statements: Ledger, report: (marked: readonly string[]) => [string, ToastKind]) {
  const marking = exportChoice.get().markIssued ? markHometaxExportedStmtsIssued(statements) : [];
  exportChoice.patch({ ticked: new Set() });
  clearPsmCheckedSelection();
  closeModal(HOMETAX_MODAL);
  showToast(...report(await marking));
}

const joined = (remarks: readonly string[]) => remarks.filter(Boolean).join(' · ');

export const copyPsmHometaxTsv = command('copyPsmHometaxTsv', async (): Promise<void> => {
  if (!requireFinance(PURPOSE, () => copyPsmHometaxTsv())) return;
  const payload = await payloadToExport();
  if (!payload) return;
  const { exportRows, supplier } = payload;
  // A failed copy returns before finishExport, so no statement is marked and the modal stays open
  // with its ticks for another try.
  if (!(await copyTextSafe(buildRowsMatrix(exportRows, supplier).tsvText)))
    return showToast('클립보드 복사에 실패했습니다. 정식 엑셀(.xls) 다운로드 버튼을 이용해 주세요.', 'warn');
  await finishExport(payload.statements, (marked) => {
    const warnings = exportWarnings(exportRows, supplier, false);
    const remarks = joined([...marked, ...warnings]);
    const done = `📋 홈택스 59열(A7~BG) 데이터 ${exportRows.length}건 복사 완료! 공식 양식 A7셀에 Ctrl+V 하세요.`;
    // The tone follows the workbook's warnings alone. Statements left unissued are told in the
    // text, but don't turn a success into a warning.
    return [remarks ? `${done} (${remarks})` : done, warnings.length ? 'warn' : 'success'];
  });
});

export const runPsmHometaxExcelDownload = command('runPsmHometaxExcelDownload', async (): Promise<void> => {
  if (!requireFinance(PURPOSE, () => runPsmHometaxExcelDownload())) return;
  const payload = await payloadToExport();
  if (!payload) return;
  const { exportRows, supplier, fileName } = payload;
  const written = downloadBiff8Xls(exportRows, supplier, fileName);
  // Without a written file nothing is marked or cleared.
  if (!written) return;
  await finishExport(payload.statements, (marked) => {
    const warnings = exportWarnings(exportRows, supplier, true);
    const remarks = joined([...marked, ...warnings]);
    return [
      `🏛️ [${fileName}] 정식 BIFF8 엑셀(${written.count}건 · 59열) 생성 완료! (${remarks || '사업자번호 100% 매칭!'})`,
      warnings.length ? 'warn' : 'success',
    ];
  });
});
