/** The bars of a shown report. They change the sheet in place, so that the user's edits stay. */
import { formatAmount } from '../../core/values/money';
import { downloadCurrentInAppViewerPdf } from '../../output/pdf';
import {
  Button,
  Checkbox,
  closeInAppPrintableViewer,
  copyWithFeedback,
  Icon,
  printShownDocument,
  quietEmoji,
  Select,
  showAlert,
  useDraft,
  viewerActions,
} from '../../ui';
import { setErpPrintTheme } from '../options';
import { COMBINED_KIND, kindOf, REPORT_KINDS } from './build';
import { kindOnSide, type Report } from './report';
import { taxInvoiceOf } from './tax-sheet';
import { REPORT_THEMES } from './themes';

/**
 * What the bars need from the viewer: the live page they change, the report it was built from, and
 * callbacks for what they can't do in place.
 */
interface Props {
  /** The page in the viewer's frame. */
  page: Document;
  /**
   * Either a key of REPORT_KINDS or COMBINED_KIND, which needs its own title and option.
   */
  kind: string;
  /**
   * The state at the time of building. Its theme, logo and stamp settings are the starting values
   * of the switches and aren't updated by them.
   */
  report: Report;
  /**
   * Called last, when the page already has the new look and the choice has been passed to
   * setErpPrintTheme.
   */
  onThemeChange: (theme: string) => void;
  /**
   * The bar itself does nothing to the page here: another kind needs other sheets, so the change
   * is left to the owner.
   */
  onKindChange: (kind: string) => void;
  /** False for everybody's debts while one party is chosen: they aren't to be sent to that party. */
  mayShare: boolean;
}

const COMBINED_TITLE = '거래원장 + 거래명세표 합본';

function TopBar({ page, kind, report, onThemeChange, onKindChange, mayShare }: Props) {
  // Holds what the page shows now, which can differ from the report after the first click.
  const switches = useDraft(() => ({
    theme: report.theme,
    logo: report.showsLogo,
    seal: report.context.includeStamp,
  }));
  const { theme, logo, seal } = switches.get();
  const isCombined = kind === COMBINED_KIND;
  const { isSales } = report.context;
  // A kind is offered if kindOnSide maps it to itself, which leaves out those that have a
  // counterpart on this side.
  const kinds = [...REPORT_KINDS]
    .filter(([value]) => kindOnSide(value, isSales) === value)
    .map(([value, { label }]) => ({ value, label }));
  // Added only while the combined report is open, so that the selector has an option for its
  // current value.
  if (isCombined) kinds.push({ value: kind, label: `📑 ${COMBINED_TITLE}` });

  // A combined report has each of these once per sheet.
  function show(selector: string, isShown: boolean) {
    // The second argument forces the state instead of flipping it, so repeated calls do no harm.
    // An id normally finds one element, but querySelectorAll returns every match, and an empty
    // result, as for a firm without a logo, is simply skipped.
    for (const element of page.querySelectorAll(selector)) element.toggleAttribute('hidden', !isShown);
  }
  // The old class has to be swapped before the draft is set: classList.replace does nothing unless
  // the class it looks for is there, and the draft is what still knows the old name.
  function changeErpDocTheme(next: string) {
    for (const sheet of page.querySelectorAll('.erp-lux-sheet'))
      sheet.classList.replace(`theme-${switches.get().theme}`, `theme-${next}`);
    switches.set({ theme: next });
    setErpPrintTheme(next);
    onThemeChange(next);
  }
  // Works on an element that the header contains even when the logo is switched off, merely
  // hidden, provided that the profile has one.
  function toggleErpLogoDisplay(isShown: boolean) {
    switches.set({ logo: isShown });
    show('#erp-sheet-logo-wrap', isShown);
  }
  // Affects the seal's image alone. The letterhead lines and the bank account were decided by
  // includeStamp when the sheet was rendered and stay as they are.
  function toggleErpStampDisplay(isShown: boolean) {
    switches.set({ seal: isShown });
    show('#erp-sheet-stamp-img', isShown);
  }

  // Without mayShare the two sharing buttons are missing, while printing and saving as PDF remain.
  return (
    <div class="viewer-topbar no-print">
      <div class="viewer-topbar-title">
        <Icon emoji="🖨️" /> {isCombined ? COMBINED_TITLE : kindOf(kind).viewerTitle(report)}
        <small>(문서 안의 모든 글자·숫자는 클릭하여 바로 수정 후 인쇄·PDF 저장할 수 있습니다)</small>
      </div>
      <div class="viewer-controls">
        <label for="erp-live-kind-sel">
          <span>{quietEmoji('📑 양식 전환:')}</span>
          <Select id="erp-live-kind-sel" options={kinds} value={kind} onChange={onKindChange} />
        </label>
        <label for="erp-live-theme-sel">
          <span>{quietEmoji('🎨 양식 테마:')}</span>
          <Select
            id="erp-live-theme-sel"
            options={REPORT_THEMES}
            value={theme}
            onChange={changeErpDocTheme}
          />
        </label>
        <Checkbox value={logo} onChange={toggleErpLogoDisplay}>
          🖼️ 로고
        </Checkbox>
        <Checkbox value={seal} onChange={toggleErpStampDisplay}>
          🔴 도장
        </Checkbox>
        <div class="sidebar-actions">
          <Button onClick={() => viewerActions.editSupplier()}>🏢 로고·도장 설정</Button>
          {mayShare && (
            <>
              <Button onClick={() => viewerActions.sharePdf()}>💬 카톡 PDF공유</Button>
              <Button onClick={() => viewerActions.shareImage()}>🖼️ 이미지복사</Button>
            </>
          )}
          <Button variant="primary" onClick={printShownDocument}>
            🖨️ A4 인쇄
          </Button>
          <Button class="wide" onClick={() => downloadCurrentInAppViewerPdf()}>
            📥 PDF 저장
          </Button>
          <Button onClick={() => closeInAppPrintableViewer()}>✕ 닫기</Button>
        </div>
      </div>
    </div>
  );
}

/**
 * Empty text is passed over without a message, and the confirmation waits until copying has
 * succeeded.
 */
async function copyQuickTxt(text: string, label: string) {
  if (text && (await copyWithFeedback(text))) await showAlert(`[${label}] 복사되었습니다: ${text}`);
}

function TaxQuickBar({ report }: { report: Report }) {
  // Read from the report, not from the page, so figures the user has edited in the sheet don't
  // reach these buttons.
  const { buyer, itemTitle, supply } = taxInvoiceOf(report);
  // The value is what gets copied, the text what the button shows. A supply of 1,100,000 is shown
  // with commas but copied as 1100000. Turned into a string, a supply of 0 still counts as text
  // and can be copied.
  const buttons = [
    { label: '사업자번호', value: buyer.bizNumber, text: `🔢 사업자번호: ${buyer.bizNumber}` },
    { label: '상호', value: buyer.name, text: `🏢 상호: ${buyer.name}` },
    { label: '이메일', value: buyer.email, text: `✉️ 이메일: ${buyer.email}` },
    { label: '품목요약', value: itemTitle, text: `📦 1줄 품목: ${itemTitle}` },
    { label: '공급가액', value: String(supply), text: `💰 공급가: ${formatAmount(supply)}` },
  ];
  return (
    <div class="tax-quick-bar no-print">
      <b>{quietEmoji('🏛️ 홈택스 1클릭 복사:')}</b>
      {buttons.map(({ label, value, text }) => (
        <Button key={label} onClick={() => copyQuickTxt(value, label)}>
          {text}
        </Button>
      ))}
    </div>
  );
}

/**
 * The copy buttons appear for the tax summary alone, as their values come from its invoice
 * figures.
 */
export const ReportControls = (props: Props) => (
  <div class="viewer-sidebar">
    <TopBar {...props} />
    {props.kind === 'tax_invoice_summary' && <TaxQuickBar report={props.report} />}
  </div>
);
