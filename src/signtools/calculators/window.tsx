/** Material calculators, and the register of what was installed. */
import './window.css';
import type { ComponentChildren } from 'preact';
import { userChanged } from '../../core/app-events';
import { hasFinancePermission } from '../../core/user/rights';
import {
  Card,
  Field,
  FormGrid,
  Icon,
  Modal,
  ModalContent,
  MoneyInput,
  NumberInput,
  quietEmoji,
  Segmented,
  Select,
  SmallButton,
  useEmitter,
  useObservable,
} from '../../ui';
import { PermitPane, usePermitRows } from '../permits/pane';
import { countPermits } from '../permits/register';
import {
  BOARDS,
  CALCULATOR_MODAL,
  type CalcKind,
  calcForm,
  closeSignCalcPermitModal,
  FINISHES,
  onScBannerPresetChange,
  pushCalcResultToQuote,
  recalcAllSignCalculators,
  shownTab,
  switchSignCalcPermitTab,
} from './calculator';
import { type CalcResult, KERF, type Nesting } from './formulas';

/**
 * What the three calculators have in common: a form as children and a result below it.
 */
interface CalculatorProps {
  title: string;
  /**
   * Tells the insertion which of the three results to take, so it must match the result that is
   * shown.
   */
  kind: CalcKind;
  resultId: string;
  result: CalcResult;
  children: ComponentChildren;
}

/**
 * Shared by plain figures and prices, which differ in their input and in who sees them.
 */
interface FigureProps {
  id: string;
  label: string;
  /**
   * Finish and board size are left out because they are chosen from lists, not typed as numbers.
   */
  of: Exclude<keyof ReturnType<typeof calcForm.get>, 'finish' | 'shBoard'>;
}

/**
 * The field keeps no value of its own; the shared form supplies it through the binding.
 */
const Figure = ({ id, label, of }: FigureProps) => (
  <Field id={id} label={label}>
    <NumberInput {...calcForm.bind(of)} />
  </Field>
);

/** What the firm pays and asks for is for those with the finance right. */
const Price = ({ id, label, of }: FigureProps) =>
  hasFinancePermission() && (
    <Field id={id} label={label}>
      <MoneyInput {...calcForm.bind(of)} />
    </Field>
  );

/**
 * The finance right decides twice: whether the button appears, and whether the result shows its
 * priced lines or only the materials. Paragraphs are keyed by their first six characters, so two
 * lines of one result must not begin alike.
 */
const Calculator = ({ title, kind, resultId, result, children }: CalculatorProps) => (
  <Card
    class="calculator"
    title={title}
    actions={
      hasFinancePermission() && (
        <SmallButton onClick={() => pushCalcResultToQuote(kind)}>🧾 견적서에 넣기</SmallButton>
      )
    }
  >
    {children}
    <div id={resultId} class="calc-result" aria-live="polite">
      {(hasFinancePermission() ? result.lines : result.materials).map((line) => (
        <p key={line.slice(0, 6)}>{quietEmoji(line)}</p>
      ))}
    </div>
  </Card>
);

/** One pattern in place of the pieces, of which there may be thousands. */
function CuttingPlan({ long, short, columns, rows, pieceW, pieceH }: Nesting) {
  // One tile is a piece with the saw cut to its right and below: 600×400 repeats every 605×405.
  // The filled area may reach past the board by one cut at most, where no piece is drawn, and the
  // margin of 6 around the board leaves room for it.
  const [stepX, stepY] = [pieceW + KERF, pieceH + KERF];
  // The drawing uses the board's own millimetres, so every board size fits without converting.
  // Tiles start at the board's corner. When no piece fits, the product of columns and rows is 0
  // and the empty board remains.
  return (
    <svg
      id="sc-sh-canvas"
      viewBox={`-6 -6 ${long + 12} ${short + 12}`}
      role="img"
      aria-label={`재단 배치도 ${columns}열×${rows}행`}
    >
      <defs>
        <pattern id="cut-piece" width={stepX} height={stepY} patternUnits="userSpaceOnUse">
          <rect class="piece" x="2" y="2" width={pieceW - 4} height={pieceH - 4} />
        </pattern>
      </defs>
      <rect class="board" width={long} height={short} />
      {columns * rows > 0 && <rect width={columns * stepX} height={rows * stepY} fill="url(#cut-piece)" />}
    </svg>
  );
}

/**
 * Shows the three calculators on one shared form and keeps no results: each change draws
 * everything anew from freshly calculated figures.
 */
function Calculators() {
  // The finance right is read while drawing, so another user must cause a new drawing, or prices
  // would stay as they were for the former one.
  useEmitter(userChanged);
  // Only the finish is read from this value, but the subscription is also what updates the results
  // when a bound field changes.
  const form = useObservable(calcForm);
  // Text and cutting plan of the sheet come from the same calculation, so the drawn grid agrees
  // with the count above it.
  const { banner, led, sheet } = recalcAllSignCalculators();
  return (
    <div id="scp-pane-calc">
      <Calculator title="🎏 현수막 · 실사출력" kind="banner" resultId="sc-ban-result" result={banner}>
        <FormGrid>
          <Field id="sc-ban-finish" label="마감 종류">
            <Select value={form.finish} onChange={onScBannerPresetChange} options={FINISHES} />
          </Field>
          <Figure id="sc-ban-qty" label="수량 (장)" of="banQty" />
          <Figure id="sc-ban-w" label="가로 (mm)" of="banW" />
          <Figure id="sc-ban-h" label="세로 (mm)" of="banH" />
          <Price id="sc-ban-cost-sqm" label="㎡당 원가 (원)" of="banCost" />
          <Price id="sc-ban-sell-sqm" label="㎡당 판매가 (원)" of="banSell" />
        </FormGrid>
      </Calculator>
      <Calculator title="💡 전면 LED 채널간판" kind="led" resultId="sc-led-result" result={led}>
        <FormGrid>
          <Figure id="sc-led-ch-h" label="글자 높이 (mm)" of="ledCharH" />
          <Figure id="sc-led-cnt" label="글자 수 (자)" of="ledChars" />
          <Figure id="sc-led-bg-w" label="바탕 가로 (mm)" of="ledFrameW" />
          <Figure id="sc-led-bg-h" label="바탕 세로 (mm)" of="ledFrameH" />
          <Price id="sc-led-unit-price" label="글자당 단가 (원)" of="ledCharPrice" />
          <Price id="sc-led-install" label="시공비 (원)" of="ledInstall" />
        </FormGrid>
      </Calculator>
      <Calculator title="📐 판재 재단" kind="sheet" resultId="sc-sh-result" result={sheet}>
        <FormGrid>
          <Figure id="sc-sh-w" label="재단 가로 (mm)" of="shW" />
          <Figure id="sc-sh-h" label="재단 세로 (mm)" of="shH" />
          <Figure id="sc-sh-qty" label="수량 (개)" of="shQty" />
          <Price id="sc-sh-price" label="원판 단가 (원)" of="shPrice" />
          <Field id="sc-sh-board" label="원판 크기" span="full">
            <Select {...calcForm.bind('shBoard')} options={BOARDS} />
          </Field>
        </FormGrid>
        <CuttingPlan {...sheet.nesting} />
      </Calculator>
    </div>
  );
}

/**
 * A component of its own, so that changed permits redraw the label and not the whole window. The
 * tabs show it even while the calculators are open.
 */
function PermitBadge() {
  const rows = usePermitRows();
  const { due } = countPermits(rows);
  // Entries about to expire take precedence over the total: two of ten show as 2 with the alarm,
  // and 10 appears only when none is due.
  return <span id="scp-permit-badge">{due ? `(🚨만기임박 ${due})` : `(${rows.length}건)`}</span>;
}

/**
 * The constant type keeps the two values literal instead of any string. The list is made once; the
 * badge inside it still updates through its own hook.
 */
const TABS = [
  { value: 'calc', id: 'scp-tab-calc', label: '🧮 자재·원가' },
  {
    value: 'permit',
    id: 'scp-tab-permit',
    label: (
      <>
        <Icon emoji="🏛️" /> 허가·A/S 만기 <PermitBadge />
      </>
    ),
  },
] as const;

/**
 * Only the pane of the chosen tab exists. Typed sizes outlast a change of tab because the form
 * lives outside the components.
 */
function Content() {
  const tab = useObservable(shownTab);
  return (
    <>
      <Segmented variant="tabs" value={tab} onChange={switchSignCalcPermitTab} options={TABS} />
      {tab === 'calc' ? <Calculators /> : <PermitPane />}
    </>
  );
}

/**
 * The id comes from the calculator module, so that the commands there and this window mean the
 * same modal. Closing is wrapped in a function to keep the click event from being passed on as an
 * argument.
 */
export const CalculatorWindow = () => (
  <Modal id={CALCULATOR_MODAL} size="xl" class="sign-calculators" keepsDraft>
    <ModalContent
      title="🧮 간판 자재 · 원가 계산기와 사후관리 대장"
      close={{ label: '달력으로 ✕', onClick: () => closeSignCalcPermitModal() }}
    >
      <Content />
    </ModalContent>
  </Modal>
);
