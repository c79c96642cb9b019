/** The capture studio: a picture on the left, the document that was read from it on the right. */
import './studio.css';
import { KeyGuide, OcrEngineBadge, useKeyGuideItem } from '../../ai-engine/screens/key-guide';
import { command } from '../../core/command';
import { formatAmount } from '../../core/values/money';
import { openGiroBillManagerModal } from '../../giro/centre';
import { openPurchaseStatementManagerModal } from '../../statements/manager';
import {
  ActionMenu,
  Button,
  Columns,
  closeModal,
  Modal,
  ModalContent,
  openModals,
  quietEmoji,
  useObservable,
  usePhoneLayout,
} from '../../ui';
import { runSampleOcrGiroDemo, runSampleOcrReceiptDemo, runSampleOcrSalesDemo } from '../samples/run';
import { applyOcrResultAndPrint, applyOcrResultToTarget, openQsmStudioFromOcrSales } from '../save/apply';
import { saveOcrResultAsGiroBill } from '../save/giro';
import { saveOcrResultAsSalesStatement, saveOcrResultAsStandaloneExpense } from '../save/statements';
import { resetOcrStudioForm } from '../studio/open';
import { OCR_MODAL, ocrDraft, studio } from '../studio/state';
import { applyButtonsOf } from './apply-buttons';
import { DocumentForm } from './form';
import { PicturePane } from './picture';
import { TEXTS } from './texts';

/**
 * Gives back a handler instead of acting at once, so MORE can be built while the module loads. The
 * studio is closed before the other window opens, which keeps the two from lying on top of each
 * other.
 */
const leaveFor = (open: () => unknown) => () => {
  closeModal(OCR_MODAL);
  open();
};

/**
 * The centres go through `leaveFor`, while the samples are run without closing the studio first.
 * `as const` keeps '-' a literal type; as a plain string it would no longer say that it is the
 * separator.
 */
const MORE = [
  {
    label: '📦 매입처·명세표 센터',
    onClick: leaveFor(() => openPurchaseStatementManagerModal('', 'purchase')),
  },
  { label: '💰 매출처·전표 센터', onClick: leaveFor(() => openPurchaseStatementManagerModal('', 'sales')) },
  { label: '🏛️ 지로·공과금 센터', onClick: leaveFor(() => openGiroBillManagerModal()) },
  '-' as const,
  { label: '🧪 샘플 매입', onClick: () => runSampleOcrReceiptDemo() },
  { label: '💰 샘플 매출', onClick: () => runSampleOcrSalesDemo() },
  { label: '🏛️ 샘플 지로', onClick: () => runSampleOcrGiroDemo() },
];

/**
 * Offered by the footer just for a sale that belongs to an event. The two entries differ in the
 * paper that is named to `applyOcrResultAndPrint`.
 */
const PRINTS = [
  {
    id: 'btn-ocr-apply-print-quote',
    label: '🖨️ 적용 & 견적서 인쇄',
    onClick: () => applyOcrResultAndPrint('quote'),
  },
  {
    id: 'btn-ocr-apply-print-statement',
    label: '🧾 적용 & 거래명세서 인쇄',
    onClick: () => applyOcrResultAndPrint('statement'),
  },
];

/**
 * Sends the one save button to the ledger of the current mode. A purchase is what remains after
 * bill and sale, so a further mode would be booked as an expense unless it gets its own branch
 * here.
 */
const saveOcrResultFromStudioPrimary = command('saveOcrResultFromStudioPrimary', (): Promise<unknown> => {
  // Read at the press and not taken from the last drawing, so a mode that was switched a moment
  // ago counts.
  const { mode } = studio.get();
  if (mode === 'giro') return saveOcrResultAsGiroBill();
  return mode === 'sales' ? saveOcrResultAsSalesStatement() : saveOcrResultAsStandaloneExpense();
});

/**
 * Decides which ways out are offered, from the mode, where the studio was opened from, the windows
 * that are open and the sign of the total.
 */
function Footer() {
  const { mode, source, image } = useObservable(studio);
  // Observed, not read once, so the apply buttons follow when a window opens or closes behind the
  // studio.
  const open = useObservable(openModals);
  // Picks the total alone out of the draft; the other fields of the form play no part in the
  // footer.
  const total = useObservable(ocrDraft, () => ocrDraft.get().total);
  const isPhone = usePhoneLayout();
  // Zero is no return. For a return the list of open windows is passed on as empty, which leaves
  // no form there to apply it to.
  const isReturn = total < 0;
  // No job and no quote takes one.
  const { isForEvent, expense, full } = applyButtonsOf(mode, source, isReturn ? [] : open);
  // The save label follows the total: 66,000 in purchase mode gives "66,000원 매입 등록", -33,000 gives
  // "33,000원 반품 등록" in whichever mode, and 0 gives the mode's longer text without a sum. On a
  // phone the clear button appears for a positive total without a picture, because the picture's
  // own menu is missing then.
  return (
    <>
      {/* On a phone the ✕ and the picture's menu do. */}
      {!isPhone && <Button onClick={() => closeModal(OCR_MODAL)}>취소</Button>}
      {(!isPhone || (total > 0 && !image)) && (
        <Button onClick={() => resetOcrStudioForm()}>🗑️ 판독 내용 지우기</Button>
      )}
      {mode === 'sales' && !isForEvent && !isReturn && (
        <Button id="btn-ocr-open-qsm-sales" onClick={() => openQsmStudioFromOcrSales()}>
          🧾 정식 명세서·견적서 양식으로 열기
        </Button>
      )}
      {expense && (
        <Button
          id="btn-ocr-apply-event-expense"
          variant={expense.isMain ? 'primary' : 'default'}
          onClick={() => applyOcrResultToTarget('expense')}
        >
          {quietEmoji(expense.label)}
        </Button>
      )}
      {mode === 'sales' && isForEvent && <ActionMenu label="🖨️ 적용 & 인쇄" items={PRINTS} />}
      {full && (
        <Button
          id="btn-ocr-apply-full"
          variant={full.isMain ? 'primary' : 'default'}
          onClick={() => applyOcrResultToTarget(full.mode)}
        >
          {quietEmoji(full.label)}
        </Button>
      )}
      {!isForEvent && (
        <Button id="btn-ocr-save-standalone" variant="primary" onClick={saveOcrResultFromStudioPrimary}>
          {total
            ? `${formatAmount(Math.abs(total))}원 ${isReturn ? '반품 등록' : TEXTS[mode].saveSum}`
            : TEXTS[mode].save}
        </Button>
      )}
    </>
  );
}

/**
 * The key guide's entry comes from a hook, so the menu is put together here at each drawing, with
 * a separator before the fixed entries of MORE.
 */
function Studio() {
  const keyGuideItem = useKeyGuideItem();
  return (
    <ModalContent
      title="📸 매입명세표 · 매출전표 · 지로(통행료/범칙금/세금/건보) 사진 OCR 자동판독 스튜디오"
      subtitle={<OcrEngineBadge />}
      actions={<ActionMenu size="sm" label="🧪 샘플·센터" items={[keyGuideItem, '-', ...MORE]} />}
      footer={<Footer />}
    >
      <KeyGuide />
      <Columns grow template="minmax(280px, 2fr) 3fr">
        <PicturePane />
        <DocumentForm />
      </Columns>
    </ModalContent>
  );
}

/**
 * The id is the one that the cancel button and `leaveFor` close; all of them take it from
 * OCR_MODAL.
 */
export const OcrStudioModal = () => (
  <Modal id={OCR_MODAL} size="xl" width="1360px" class="modal-dense ocr-studio">
    <Studio />
  </Modal>
);
