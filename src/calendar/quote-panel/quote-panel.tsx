/** The quote inside the event modal. */
import './quote-panel.css';
import { ATTACHABLE_TYPES, isImageAttachment } from '../../books/attachment';
import { captureDocument } from '../../books/capture';
import { isFilledItem } from '../../books/quotes/rows';
import { DOCUMENT_THEMES } from '../../books/quotes/themes';
import { formatWon } from '../../core/values/money';
import { openQuoteSupplierModal } from '../../profile/supplier-form';
import { Region } from '../../shell/contributions';
import { ClientChips } from '../../smartinput/lists/item-list';
import { ItemRows } from '../../smartinput/lists/item-rows';
import { MemoTable } from '../../smartinput/lists/memo-table';
import {
  Field,
  FileButton,
  FormGrid,
  Notice,
  quietEmoji,
  Select,
  SmallButton,
  Spacer,
  Stack,
  TextArea,
  Toolbar,
  useObservable,
} from '../../ui';
import { AttachmentList } from '../attachments/attachment-list';
import { eventDraft } from '../event-modal/draft';
import { Fold } from '../event-modal/fold';
import { openedForm } from '../event-modal/open';
import {
  clearAllQuoteFiles,
  pasteClipboardIntoQuote,
  processAndAttachQuoteFiles,
  removeQuoteAttachmentAt,
  runOcrFromQuoteAttachment,
} from './attach';
import { QuotePresetBar } from './preset-bars';
import {
  applyQuoteTotalToLedger,
  chooseVatMode,
  clearAllQuoteItems,
  eventQuote,
  getActiveQuoteVatMode,
  moveTableOfMemo,
  noteOnAgreedAmount,
  onQuoteThemeSelectChange,
  priceDraftQuote,
  quoteTotalLabel,
} from './quote-draft';

/**
 * The keys are the VAT modes themselves. Select hands the chosen key to chooseVatMode, and
 * quoteTotalLabel picks its text by the same three keys, so a key that is renamed here must change
 * there too.
 */
const VAT_OPTIONS = {
  exclusive: '➕ 부가세 별도 (공급가 + VAT 10% 별도가산)',
  inclusive: '✅ 부가세 포함 (입력금액 내 VAT 10% 포함분리)',
  none: '➖ 부가세 미적용 (VAT 0원 / 면세·단순합계)',
};

/**
 * quoteTotalLabel ignores what it is handed and reads the draft itself through priceDraftQuote. A
 * total of zero or less gets the same short text in each VAT mode.
 */
const Total = () => <strong id="evt-quote-total-label">{useObservable(eventDraft, quoteTotalLabel)}</strong>;

function AgreedNotice() {
  // Compares the draft with the form as openedForm holds it, both totals taken in the present VAT
  // mode. Say it opened with 500,000 billed and rows worth 500,000, and a new row brings them to
  // 600,000: the note appears. Applying the total sets the amount to 600,000, which no longer
  // equals the opened one, so the note goes away again.
  const note = useObservable(eventDraft, () => noteOnAgreedAmount(openedForm.get()));
  if (!note) return null;
  return (
    <Notice id="evt-agreed-amount" tone="warn">
      {note} 합계대로 청구하려면 아래 버튼으로 반영해 주세요.
    </Notice>
  );
}

/** An emptied amount books nothing, and gives nothing away either. */
function FreeNotice() {
  // Follows the whole draft, not just these three fields: priceDraftQuote below reads rows, memo
  // and VAT mode without subscribing, so a narrower selector could leave an old total in the text.
  const { amount, isFree, paymentStatus } = useObservable(eventDraft);
  const { rawSum, grandTotal } = priceDraftQuote();
  // Needs an empty or zero amount, rows that come to something, and no expense. With rows worth
  // 300,000 and amount 0 the notice shows; any amount hides it, even while isFree is set. The
  // button only flips isFree and leaves the amount alone.
  if (amount || !rawSum || paymentStatus === 'expense') return null;
  return (
    <Notice id="evt-free-of-charge">
      <span>
        {isFree
          ? '무상으로 제공하는 일입니다. 견적서와 안내문에 합계 0원(무상 제공)으로 적힙니다.'
          : `청구액이 비어 있어 장부에는 올리지 않습니다. 견적서에는 품목 합계 ${formatWon(grandTotal)}이 적힙니다.`}
      </span>
      <SmallButton onClick={() => eventDraft.set({ isFree: !isFree })}>
        {isFree ? '무상 취소' : '무상으로 제공'}
      </SmallButton>
    </Notice>
  );
}

function Terms() {
  // The same getter that prices the draft, not the raw field, so the select can't show another
  // mode than the total is reckoned in.
  const vatMode = useObservable(eventDraft, () => getActiveQuoteVatMode());
  const theme = useObservable(eventDraft, (draft) => draft.theme);
  // The memo is more than print: getQuoteCalculatedTotal passes it on to rawQuoteTotal, so typing
  // here can change the total. When MemoTable moves its table into the rows, moveTableOfMemo
  // replaces the memo with the remaining notes only if the paste succeeded; otherwise the text
  // stays as it was.
  const memo = useObservable(eventDraft, (draft) => draft.quoteMemo);
  return (
    <FormGrid>
      <Field id="evt-quote-vat-mode" label="부가세">
        <Select value={vatMode} options={VAT_OPTIONS} onChange={chooseVatMode} />
      </Field>
      <Field id="evt-quote-theme-select" label="양식 테마">
        <Select value={theme} options={DOCUMENT_THEMES} onChange={onQuoteThemeSelectChange} />
      </Field>
      <Field id="evt-quote-memo" label="견적 메모 (견적서에 인쇄)" span="full">
        <TextArea
          rows={2}
          placeholder="품목 대신 메모로 적어도 합계가 계산됩니다 (예: 전면간판 120만 + 유리시트 30만)"
          value={memo}
          onChange={(quoteMemo) => eventDraft.set({ quoteMemo })}
        />
      </Field>
      <MemoTable memo={memo} vatMode={vatMode} onMove={moveTableOfMemo} />
    </FormGrid>
  );
}

const AttachButtons = () => (
  <Toolbar>
    <FileButton
      inputId="evt-quote-file-input"
      size="sm"
      accept={ATTACHABLE_TYPES}
      multiple
      onFiles={processAndAttachQuoteFiles}
    >
      📎 견적서 파일·이미지 첨부
    </FileButton>
    <SmallButton onClick={pasteClipboardIntoQuote}>📋 클립보드 붙여넣기(Ctrl+V)</SmallButton>
    <SmallButton onClick={() => captureDocument({ source: 'event_quote' })}>
      📸 견적·명세서 OCR 자동입력
    </SmallButton>
    <SmallButton variant="ghost" onClick={openQuoteSupplierModal}>
      🏢 업체정보·로고·도장 설정
    </SmallButton>
  </Toolbar>
);

/** The files of the quote, and the drawings and other papers of the job. */
export function Attachments() {
  const files = useObservable(eventDraft, (draft) => draft.quoteFiles);
  // One image among the files is enough. It brings the button in the heading, which names no file,
  // and the scan action that the list receives; without an image both are left out.
  const canScan = files.some(isImageAttachment);
  // Keeps the element with this id in the page, hidden, while there are no files.
  if (!files.length) return <div id="evt-quote-files-wrap" hidden />;
  return (
    <Stack id="evt-quote-files-wrap" gap={2}>
      <Toolbar>
        <b class="files-heading">{quietEmoji(`📎 첨부된 견적서 파일 · 캡처 이미지 (${files.length}건)`)}</b>
        <Spacer />
        {canScan && (
          <SmallButton
            title="첨부된 견적서/명세서 이미지를 OCR로 읽어 거래처·품목·청구금액을 자동 채웁니다"
            onClick={() => runOcrFromQuoteAttachment()}
          >
            🤖 첨부 이미지 OCR로 거래처·품목·청구액 자동채우기
          </SmallButton>
        )}
        <SmallButton variant="ghost" onClick={clearAllQuoteFiles}>
          전체 삭제
        </SmallButton>
      </Toolbar>
      <AttachmentList
        files={files}
        onRemove={removeQuoteAttachmentAt}
        onScan={canScan ? runOcrFromQuoteAttachment : undefined}
      />
    </Stack>
  );
}

/**
 * The line on the fold's heading. Rows that aren't filled in don't count, and parts that come to
 * nothing turn false and are filtered out. Two filled rows, no files and a total of 330,000 give
 * the row count and the total with a dot between; if nothing is left, the fallback word stands
 * there.
 */
function summary(): string {
  const { quoteItems, quoteFiles } = eventDraft.get();
  const items = quoteItems.filter(isFilledItem).length;
  const { grandTotal } = priceDraftQuote();
  return (
    [
      items > 0 && `품목 ${items}개`,
      quoteFiles.length > 0 && `파일 ${quoteFiles.length}개`,
      grandTotal > 0 && formatWon(grandTotal),
    ]
      .filter(Boolean)
      .join(' · ') || '없음'
  );
}

/** Each part follows only the fields of the draft that it shows. */
export function QuotePanel({ hasFiles }: { hasFiles: boolean }) {
  const held = useObservable(eventDraft, summary);
  // A new event has an empty id until it is stored, and the client chips are drawn only for a
  // stored one.
  const isStored = useObservable(eventDraft, ({ id }) => id !== '');
  return (
    <Fold
      id="quote-panel-box"
      class="quote-panel"
      title="📐 견적 · 품목 내역"
      summary={held}
      fields={['quoteItems', 'quoteFiles', 'quoteMemo']}
    >
      {isStored && <ClientChips mode="evt" />}
      <QuotePresetBar />
      <ItemRows
        editor={eventQuote}
        empty="위의 빠른 품목 버튼을 누르거나, [⚙️ 업종·품목버튼 설정]에서 내 업종(보험·교육·부동산 등)을 골라 보세요."
      />
      <AgreedNotice />
      <FreeNotice />
      <Toolbar class="quote-total">
        <SmallButton variant="ghost" onClick={clearAllQuoteItems}>
          🗑️ 품목비우기
        </SmallButton>
        <Total />
        <SmallButton onClick={() => applyQuoteTotalToLedger(true)}>⬇️ 청구액에 반영</SmallButton>
      </Toolbar>
      <Terms />
      <AttachButtons />
      {hasFiles && <Attachments />}
      <Region name="quote-help" editor={eventQuote} />
    </Fold>
  );
}
