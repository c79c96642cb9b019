/** The controls beside the sheet. They change it without building it again, so that edits made in place stay. */

import { useLayoutEffect } from 'preact/hooks';
import { type PricedDocument, withLineSum } from '../books/documents/totals';
import {
  type DocType,
  docTypeName,
  fileNameOf,
  type QuoteDocument,
  rowsShownForType,
  textsOfAmounts,
  textsOfType,
} from '../books/quotes/document';
import { DOCUMENT_THEMES } from '../books/quotes/themes';
import type { stillToInvoice } from '../books/rules/issued-papers';
import type { VatMode } from '../core/types';
import { formatWon } from '../core/values/money';
import {
  Button,
  Checkbox,
  closeInAppPrintableViewer,
  copyWithFeedback,
  type Observable,
  printShownDocument,
  quietEmoji,
  Select,
  showAlert,
  useDraft,
  useObservable,
  viewerActions,
} from '../ui';
import { followFigures, writeTexts } from './live-sums';

const DOC_TYPES = { quote: '📄 견적서 (Quotation)', statement: '🧾 거래명세서 (Transaction Statement)' };

const VAT_MODES = {
  inclusive: '부가세 포함 (합계에서 10% 자동분리)',
  exclusive: '부가세 별도 (공급가 + 10% 가산)',
  none: '부가세 미적용 (세액 0원)',
};

interface Props {
  /** The page in the viewer's frame. */
  page: Document;
  /**
   * The document as it was built. File names and the recipient's details are read from here, so
   * text edited in the sheet doesn't change them.
   */
  doc: QuoteDocument;
  /** As the paper stands, with what was edited in it. */
  priced: Observable<PricedDocument>;
  onTypeChange: (type: DocType) => void;
  /** What the paper comes to with another VAT mode or other figures. */
  onTotalChange: (total: number) => void;
  /** What of the paper's total a tax invoice is still to be issued for, if that isn't all of it. */
  toInvoice: (total: number) => ReturnType<typeof stillToInvoice>;
}

/**
 * The flag is forced, not flipped, so a repeated call changes nothing. An id that isn't on the
 * page is skipped, as the user may have deleted that element while editing.
 */
function showElements(page: Document, shown: Record<string, boolean>) {
  for (const [id, isShown] of Object.entries(shown))
    page.getElementById(id)?.toggleAttribute('hidden', !isShown);
}

function TopBar({ page, doc, priced, onTypeChange, onTotalChange }: Props) {
  // The VAT mode isn't kept here: it is part of `priced`, which the edited rows update too, and a
  // second copy could disagree with it.
  const switches = useDraft(() => ({
    type: doc.type,
    theme: doc.theme as string,
    showsSeal: true,
  }));
  const { type, theme, showsSeal } = switches.get();
  const { vatMode } = useObservable(priced);
  // This adds listeners to the sheet's table and never removes them, so the empty list matters:
  // run after each render, it would handle a single edit several times.
  useLayoutEffect(() => followFigures(page, doc.priced, priced, onTotalChange), []);

  // Changes the page by element id: its title, the texts that depend on the type, then the rows
  // that type shows. The caller hears last and keeps the type for building the paper again.
  function changeDocType(type: DocType) {
    switches.set({ type });
    page.title = fileNameOf(doc, type);
    writeTexts(page, textsOfType(doc, type));
    showElements(page, rowsShownForType(doc, type));
    onTypeChange(type);
  }
  function changeSheetTheme(next: string) {
    // `replace` does nothing unless the old class is present, so the draft must name the theme the
    // sheet has now. That is why the draft is set only afterwards.
    page
      .getElementById('quote-sheet-root')
      ?.classList.replace(`theme-${switches.get().theme}`, `theme-${next}`);
    switches.set({ theme: next });
  }
  function recalcLiveVat(vatMode: VatMode) {
    // The line sum comes from `priced`, where edits to the rows have left it; the sum in
    // `doc.priced` would undo them. The texts and the reported total are read back from `priced`,
    // so it has to be set first.
    priced.set(withLineSum(doc.priced, priced.get().rawSum, vatMode));
    writeTexts(page, textsOfAmounts(priced.get()));
    onTotalChange(priced.get().grandTotal);
  }
  function toggleStampDisplay(showsSeal: boolean) {
    switches.set({ showsSeal });
    showElements(page, { 'sheet-stamp-img': showsSeal });
  }

  const { editSupplier, sharePdf, shareImage } = viewerActions;
  return (
    <div class="viewer-topbar">
      <div class="viewer-topbar-title">
        <span id="viewer-top-title">{`${type === 'quote' ? '📐' : '🧾'} ${docTypeName(type)} 전체 보기`}</span>
        <small>(문서 안의 모든 글자·숫자는 마우스로 클릭하여 직접 수정할 수 있습니다)</small>
      </div>
      <div class="viewer-controls">
        <label for="live-doctype-sel">
          <span>{quietEmoji('📑 문서 종류:')}</span>
          <Select id="live-doctype-sel" options={DOC_TYPES} value={type} onChange={changeDocType} />
        </label>
        <label for="live-theme-sel">
          <span>{quietEmoji('🎨 양식 테마:')}</span>
          <Select id="live-theme-sel" options={DOCUMENT_THEMES} value={theme} onChange={changeSheetTheme} />
        </label>
        <label for="live-vat-sel">
          <span>{quietEmoji('🧾 부가세:')}</span>
          <Select id="live-vat-sel" options={VAT_MODES} value={vatMode} onChange={recalcLiveVat} />
        </label>
        <Checkbox id="live-stamp-chk" value={showsSeal} onChange={toggleStampDisplay}>
          🔴 도장 표시
        </Checkbox>
        <div class="sidebar-actions">
          <Button onClick={() => editSupplier()}>🏢 우리 회사·로고·도장 설정</Button>
          <Button onClick={() => sharePdf()}>💬 카톡 PDF공유</Button>
          <Button onClick={() => shareImage()}>🖼️ 이미지복사</Button>
          <Button id="btn-top-print-doc" variant="primary" onClick={printShownDocument}>
            {`🖨️ ${docTypeName(type)} 인쇄 / PDF 저장`}
          </Button>
          <Button onClick={() => closeInAppPrintableViewer()}>✕ 미리보기 닫기</Button>
        </div>
      </div>
    </div>
  );
}

async function copyTextQuick(value: string, name: string, button: HTMLElement) {
  // An empty value never reaches the clipboard; the alert names the field that is missing instead.
  if (value) await copyWithFeedback(value, { button, flash: '✅ 복사완료!' });
  else await showAlert(`${name} 정보가 아직 입력되지 않았습니다.`);
}

/**
 * Reads the figures off the sheet at the moment of copying, so sums typed over by hand count as
 * well. A deleted element reads as 0.
 */
function sumsForInvoice({ page, toInvoice }: Props): string {
  const shown = (id: string) => page.getElementById(id)?.textContent ?? '0';
  const total = shown('bot-grand-val');
  // Drops everything but digits and minus signs: "1,100,000원" becomes 1100000.
  const rest = toInvoice(Number(total.replace(/[^\d-]/g, '')));
  // A result means that the amount to invoice differs from the paper's total, and its note goes
  // along to say why. Otherwise the sheet's own texts are used; the total gets no 원 added, unlike
  // supply and VAT.
  return rest
    ? `• 공급가액: ${formatWon(rest.supply)} / 세액: ${formatWon(rest.vat)} / 합계: ${formatWon(rest.total)} (${rest.note})`
    : `• 공급가액: ${shown('bot-supply-val')}원 / 세액: ${shown('bot-vat-val')}원 / 합계: ${total}`;
}

async function copyAllTaxSummary(props: Props) {
  const { name, bizNumber, manager, email, bizType, location } = props.doc.recipient;
  const lines = [
    '[세금계산서 발행 정보]',
    `• 상호: ${name}`,
    `• 사업자번호: ${bizNumber}`,
    `• 대표/담당자: ${manager}`,
    `• 이메일: ${email}`,
    `• 업태/종목: ${bizType}`,
    `• 주소: ${location}`,
    sumsForInvoice(props),
  ];
  // The confirmation depends on the copy's result, so a failed copy isn't announced as done.
  if (await copyWithFeedback(lines.join('\n')))
    await showAlert('📋 세금계산서 발행용 전체 정보가 클립보드에 복사되었습니다!');
}

function TaxQuickBar(props: Props) {
  const { recipient } = props.doc;
  // The captions are shown, while `name` serves both as the list key and in the alert, so it must
  // differ between chips. Only the business type is left out when empty; the others stay and read
  // 미입력.
  const chips = [
    { caption: '🔢 사업자번호', name: '사업자등록번호', value: recipient.bizNumber },
    { caption: '🏢 상호', name: '상호(법인명)', value: recipient.name },
    { caption: '👤 대표/담당', name: '대표/담당자', value: recipient.manager },
    { caption: '✉️ 이메일', name: '세금계산서 이메일', value: recipient.email },
    ...(recipient.bizType ? [{ caption: '🏷️ 업태/종목', name: '업태/종목', value: recipient.bizType }] : []),
  ];
  return (
    <div class="tax-quick-bar">
      <b>{quietEmoji('🏛️ 홈택스 전자세금계산서 1클릭 복사:')}</b>
      {chips.map(({ caption, name, value }) => (
        <Button key={name} title={value} onClick={(click) => copyTextQuick(value, name, click.currentTarget)}>
          {`${caption}: ${value || '미입력'}`}
        </Button>
      ))}
      <Button class="copy-all" onClick={() => copyAllTaxSummary(props)}>
        📋 세금계산서 전체정보 복사
      </Button>
    </div>
  );
}

/**
 * The tax bar needn't follow `priced`: it reads the sheet's sums only when its copy button is
 * clicked.
 */
export const LiveControls = (props: Props) => (
  <div class="viewer-sidebar">
    <TopBar {...props} />
    <TaxQuickBar {...props} />
  </div>
);
