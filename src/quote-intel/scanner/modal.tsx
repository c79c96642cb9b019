/*
 * Draws the dialog in which a quote or price list is read and its rows are corrected before they
 * are saved. A picture, PDF or text comes in by drop, chooser, paste or typing and goes to the
 * scan functions of the state module. The components keep no copy of the result: they draw what
 * scanner and pastedText hold, and edits go back through changeReview as new values. While a
 * review exists, its form stands below the intake, which stays in place for the next document.
 */
import './scanner.css';
import { useEffect } from 'preact/hooks';
import { formatWon } from '../../core/values/money';
import {
  Badge,
  Button,
  cx,
  DateInput,
  Field,
  FileButton,
  FormGrid,
  Hint,
  KEPT_HERE,
  Modal,
  ModalContent,
  MoneyInput,
  Notice,
  NumberInput,
  type Option,
  picturesIn,
  quietEmoji,
  runAction,
  Section,
  Segmented,
  SmallButton,
  Spacer,
  Stack,
  TextArea,
  TextInput,
  Toolbar,
  useFileDrop,
  useObservable,
  usePasteInModal,
} from '../../ui';
import type { DocType } from '../readers/extraction';
import {
  captureFile,
  changeReview,
  commitLearningOcrToDb,
  EMPTY_ROW,
  pastedText,
  pasteFromClipboard,
  type Review,
  type ReviewRow,
  resetLearningOcrModal,
  SCANNER_MODAL,
  scanLearningOcrFile,
  scanner,
  scanPastedText,
  scanTypedText,
} from './state';

/** A shorter text was hardly pasted to be read. */
const LEAST_PASTE = 8;

/**
 * Leaves the paste to the browser unless it holds a picture or enough text to scan. Outside a
 * field the picture goes before the text, so cells copied with both are scanned as a picture.
 */
function takePaste(event: ClipboardEvent): void {
  const [picture] = picturesIn(event.clipboardData);
  // Trimmed, so that blank text beside a picture doesn't count as text meant for the focused
  // field: the picture is still scanned.
  const text = event.clipboardData?.getData('text').trim() ?? '';
  // A spreadsheet adds a picture of the cells to their text.
  const isForField = text && document.activeElement?.matches('input, textarea');
  // Text of 7 characters pasted outside a field starts nothing, 8 are scanned. A picture has no
  // such limit.
  if (event.defaultPrevented || isForField || (!picture && text.length < LEAST_PASTE)) return;
  // Must come before the scan starts: once the handler has returned, the browser's own paste can't
  // be stopped.
  event.preventDefault();
  void runAction(() => (picture ? scanLearningOcrFile(captureFile(picture)) : scanPastedText(text)));
}

/**
 * Of several files only the first is read. An empty list gives undefined and starts no scan.
 */
const scanFirst = ([file]: File[]) => file && scanLearningOcrFile(file);

/** The whole area opens the chooser, for whoever takes it for a button. */
function chooseFile({ target, currentTarget }: MouseEvent): void {
  // Clicks on the buttons inside bubble up to the area, and without this test the paste button
  // would open the chooser too. The click sent to the file input bubbles up the same way, hence
  // "input" in the list.
  if (!(target as Element).closest('button, input, label'))
    (currentTarget as Element).querySelector<HTMLElement>('#qlo-file-inp')?.click();
}

function togglePastedText(): void {
  const isOpen = !pastedText.get().isOpen;
  pastedText.patch({ isOpen });
  // The field isn't in the page until PastedText has been drawn again with isOpen, so the focus
  // has to wait. Closing leaves the typed text in pastedText.
  if (isOpen) setTimeout(() => document.getElementById('qlo-rawtxt-inp')?.focus(), 40);
}

/** A button's name, or the client: "[🧠 AI 학습 DB에 저장하기]". */
const BRACKETED = /(\[[^\]]+\])/;

function PastedText() {
  const { isOpen, text } = useObservable(pastedText);
  // Stands after useObservable, since a hook has to run on every render, also while the box is
  // closed.
  if (!isOpen) return null;
  return (
    <Stack id="qlo-rawtxt-box" gap={2}>
      <Field id="qlo-rawtxt-inp" label="💬 카톡 견적 대화나 문자 견적 내용을 붙여넣고 [AI 분석]을 누르세요">
        <TextArea
          rows={4}
          placeholder="예: 500x700 5T 아크릴 다보현판 2개 9만원입니다 / 스텐 오사이 채널 600각 개당 35,000원..."
          value={text}
          onChange={(value) => pastedText.patch({ text: value })}
        />
      </Field>
      <Toolbar>
        <SmallButton id="qlo-run-txt-btn" onClick={scanTypedText}>
          🧠 텍스트 AI 단가 분석
        </SmallButton>
      </Toolbar>
    </Stack>
  );
}

/**
 * The status is split by a pattern with a capturing group, which keeps the bracketed parts at odd
 * places: "누르세요 [저장] 지금" gives "누르세요 ", "[저장]", " 지금", and only the second becomes bold. A text
 * that begins with a bracket gets an empty first part, so the count still holds.
 */
function Intake() {
  const { shown, status } = useObservable(scanner);
  const { isOver, dropProps } = useFileDrop((files) => runAction(() => scanFirst(files)));
  usePasteInModal(takePaste);
  return (
    <>
      <div id="qlo-dropzone" class={cx(isOver && 'over')} onClick={chooseFile} {...dropProps}>
        <p>
          {quietEmoji('📷 사진 · PDF를 끌어다 놓거나, 카톡/화면 캡처 후 바로 ')}
          <kbd>Ctrl+V</kbd> 하세요!
        </p>
        <Hint>
          종이 견적서 · 하청 단가표 · 거래처 카톡 견적 캡처/텍스트를 AI가 읽어 <b>품목·규격·단가</b>만
          깔끔하게 학습 DB에 저장합니다.
        </Hint>
        <Toolbar>
          <FileButton
            id="qlo-pick-file-btn"
            inputId="qlo-file-inp"
            accept="image/*,.pdf"
            variant={scanner.get().review ? 'default' : 'primary'}
            onFiles={scanFirst}
          >
            📂 사진 · PDF 선택
          </FileButton>
          <Button id="qlo-paste-clip-btn" onClick={pasteFromClipboard}>
            📋 클립보드 캡처 붙여넣기
          </Button>
          <Button id="qlo-toggle-txt-btn" onClick={togglePastedText}>
            💬 카톡·문자 텍스트 붙여넣기
          </Button>
        </Toolbar>
        {shown && (
          <div id="qlo-thumb-wrap">
            {shown.picture ? (
              <img src={shown.picture} alt={shown.name} />
            ) : (
              <Badge>{`📄 ${shown.name}`}</Badge>
            )}
          </div>
        )}
      </div>
      <PastedText />
      {status && (
        <Notice id="qlo-status" role="status" tone={status.tone ?? 'info'}>
          {status.text.split(BRACKETED).map((part, at) => (at % 2 ? <b key={at}>{part}</b> : part))}
        </Notice>
      )}
    </>
  );
}

/**
 * The values go into the review's docType as they are, and ReviewForm compares with
 * 'subcontract_quote' to word the client field.
 */
const TARGETS: readonly Option<DocType>[] = [
  {
    value: 'customer_quote',
    id: 'qlo-type-cust',
    label: '🧾 고객 견적 단가 DB로 학습',
    note: '우리 회사 고객 청구 단가 · 추천단가 · 견적 자동작성에 반영',
  },
  {
    value: 'subcontract_quote',
    id: 'qlo-type-sub',
    label: '🔧 하청 매입 원가 DB로 학습',
    note: '제작처·하청 매입 원가 · 순수익/마진 계산기에 반영',
  },
];

/**
 * An empty or zero quantity counts as one and an unreadable price as nothing: no quantity at
 * 35,000 and 2 at 45,000 come to 125,000. The rows themselves stay as typed.
 */
const sumOf = (items: readonly ReviewRow[]) =>
  items.reduce((sum, { qty, unit_price }) => sum + (Number(qty) || 1) * (Number(unit_price) || 0), 0);

/**
 * Rows are known by their place alone. After the second of three is deleted, the third moves into
 * its table row, which works because each input takes its value from items.
 */
function Rows({ items }: { items: readonly ReviewRow[] }) {
  // Builds on the items of this render: of two changes made before the next one, the later would
  // undo the earlier.
  const change = (index: number, fields: Partial<ReviewRow>) =>
    changeReview({ items: items.map((row, at) => (at === index ? { ...row, ...fields } : row)) });
  // Called as a function, not used as a component: a component defined in here would be a new one
  // on each render, and its input would be remounted and lose the focus while typing.
  const text = (index: number, key: 'name' | 'specs' | 'category', label: string) => (
    <td>
      <TextInput
        placeholder={label}
        aria-label={label}
        value={items[index]![key]}
        onChange={(value) => change(index, { [key]: value })}
      />
    </td>
  );
  return (
    <table class="table qlo-items">
      <thead>
        <tr>
          <th>품목명</th>
          <th>규격/사양</th>
          <th class="number">수량</th>
          <th class="number">단가(원)</th>
          <th>분류</th>
          <th aria-label="삭제" />
        </tr>
      </thead>
      <tbody id="qlo-items-tbody">
        {items.map(({ qty, unit_price: price }, index) => (
          <tr key={index}>
            {text(index, 'name', '품목명')}
            {text(index, 'specs', '규격')}
            <td data-label="수량">
              <NumberInput
                aria-label="수량"
                value={qty}
                onChange={(value) => change(index, { qty: value })}
              />
            </td>
            <td data-label="단가(원)">
              <MoneyInput
                aria-label="단가"
                value={price}
                onChange={(unit_price) => change(index, { unit_price })}
              />
            </td>
            {text(index, 'category', '분류')}
            <td>
              <Button
                icon="✕"
                title="이 품목 삭제"
                onClick={() => changeReview({ items: items.filter((_, at) => at !== index) })}
              />
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}

const showReview = () => document.getElementById('qlo-status')?.scrollIntoView({ block: 'start' });

/**
 * The scroll depends on rawHash, which the edits made here don't pass to changeReview, so typing
 * in a row doesn't move the page.
 */
function ReviewForm({ review }: { review: Review }) {
  const { docType, client, date, items, rawHash, hadVat } = review;
  // The text that was pasted may fill the window.
  useEffect(showReview, [rawHash]);
  // Also false while docType is unset, so the customer's wording shows until a target is chosen.
  const isCost = docType === 'subcontract_quote';
  return (
    <Stack id="qlo-review-box">
      <Section
        title="1) 어디로 학습할지 선택하세요"
        hint={docType ? '(AI가 자동 판별했습니다 · 클릭해 변경 가능)' : '(누구의 단가인지 문서에 없습니다)'}
      >
        <Segmented
          class="qlo-targets"
          variant="cards"
          value={docType}
          onChange={(docType) => changeReview({ docType })}
          options={TARGETS}
        />
        <FormGrid>
          <Field
            id="qlo-client-inp"
            label={isCost ? '🏭 하청업체 / 매입 제작처명' : '🏢 고객 거래처 / 수신처명'}
          >
            <TextInput
              placeholder={isCost ? '예: 대한아크릴' : '예: 하늘카페'}
              value={client}
              onChange={(value) => changeReview({ client: value })}
            />
          </Field>
          <Field id="qlo-date-inp" label="📅 문서 날짜">
            <DateInput value={date} onChange={(value) => changeReview({ date: value })} />
          </Field>
        </FormGrid>
      </Section>
      <Section
        title="2) 추출된 품목 · 단가 검수"
        {...(hadVat && { hint: '(부가세 포함 문서라 단가에서 부가세를 뺐습니다)' })}
        actions={
          <>
            <span id="qlo-total-lbl">
              {`(총 ${items.length}개 품목 · 공급가 합계 ${formatWon(sumOf(items))})`}
            </span>
            <SmallButton id="qlo-add-row-btn" onClick={() => changeReview({ items: [...items, EMPTY_ROW] })}>
              + 품목 추가
            </SmallButton>
          </>
        }
      >
        <Rows items={items} />
      </Section>
    </Stack>
  );
}

/**
 * The save button goes once the review is saved, while the one for another document stays as long
 * as there is a review.
 */
function Scanner() {
  const { review } = useObservable(scanner);
  return (
    <ModalContent
      title="📸 AI 학습용 견적·하청단가 OCR 스캐너"
      subtitle="장부 미등록 · 순수 AI 단가학습 전용"
      footer={
        <>
          <Hint>
            {quietEmoji('🔒 매출·매입 장부나 달력 일정에는 등록되지 않고, ')}
            <b>AI 단가 학습 DB</b>에만 안전하게 누적됩니다. {KEPT_HERE}
          </Hint>
          <Spacer />
          {review && (
            <Button id="qlo-reset-btn" onClick={resetLearningOcrModal}>
              📷 다른 문서 스캔
            </Button>
          )}
          {review && !review.isSaved && (
            <Button id="qlo-save-btn" variant="primary" onClick={commitLearningOcrToDb}>
              🧠 AI 학습 DB에 저장하기
            </Button>
          )}
        </>
      }
    >
      <Intake />
      {review && <ReviewForm review={review} />}
    </ModalContent>
  );
}

/**
 * An unsaved review gives false, whatever the text box holds; with || in place of ?? an empty box
 * would let it close unasked. Only where isSaved has no value, as without a review, does the
 * pasted text decide, even if its box is folded away.
 */
export const LearningScanner = () => (
  <Modal
    id={SCANNER_MODAL}
    size="lg"
    class="learning-scanner"
    closesUnasked={() => scanner.get().review?.isSaved ?? !pastedText.get().text.trim()}
  >
    <Scanner />
  </Modal>
);
