/** The giro centre: the firm's bills, issuer by issuer, apart from its purchases. */
import { callCommand } from '../../core/command';
import './giro.css';
import { useLayoutEffect } from 'preact/hooks';
import { type GiroBillDetails, isUrgent, totalOf } from '../../books/documents/giro-bill';
import {
  GIRO_CATEGORIES,
  GIRO_CATEGORY_META,
  type GiroCategory,
} from '../../books/documents/giro-categories';
import { sumOf } from '../../books/rules/amounts';
import { closeMobileDaySheet } from '../../calendar/phone/day-sheet';
import { redrawRequested } from '../../core/app-events';
import { formatKRWShort, formatWon } from '../../core/values/money';
import { setActiveStudioMenu } from '../../shell/navigation';
import {
  ActionMenu,
  Button,
  closeModal,
  FoldedOnPhone,
  Hint,
  Kpi,
  KpiRow,
  Modal,
  ModalContent,
  quietEmoji,
  Segmented,
  Select,
  SmallButton,
  Spacer,
  TextInput,
  Toolbar,
  useEmitter,
  useObservable,
  usePhoneLayout,
  useRows,
} from '../../ui';
import { giroRedrawRequested, openOcrForGiroBill, setGbmCategoryFilter } from '../centre';
import {
  chosenPlate,
  GIRO_MODAL,
  getFilteredGbmBills,
  giroView,
  groupByIssuer,
  listPlates,
  PAY_FILTERS,
  PERIODS,
  unpaidOf,
} from '../listing';
import { exportGiroBillsCsv, printGiroBillReport } from '../outputs';
import { isGiroFormShown, toggleQuickGiroBillForm } from '../quick-entry';
import { BillList } from './bill-list';
import { IssuerBanner, IssuerPane } from './issuers';
import { QuickForm } from './quick-form';

/**
 * Built once, when the module loads. other_giro gets no tab of its own; the dues_maint tab carries
 * a wider label that names other bills too. Each value is repeated as data-gcat, so that the tab's
 * element can be told by its category.
 */
const TABS = [
  { value: 'all', label: '📚 전체 지로·공과금' },
  ...GIRO_CATEGORIES.filter((key) => key !== 'other_giro').map((value) => ({
    value,
    label: value === 'dues_maint' ? '🏢 관리비·협회비·기타' : GIRO_CATEGORY_META[value].label,
  })),
].map((tab) => ({ ...tab, 'data-gcat': tab.value }));

/**
 * Each control patches just its own key of giroView and keeps nothing locally. Centre observes
 * giroView, so a patch redraws the figures, the issuers and the cards together.
 */
function Filters() {
  const { period, payFilter, search } = giroView.get();
  // The selected plate comes from chosenPlate and not straight from giroView, unlike the other
  // three filters. The empty string stands for all vehicles, as in the first option.
  const [plates, plate] = [listPlates(), chosenPlate()];
  // Only decides the ✔ in the fold's title, which tells a phone user that a folded filter is at
  // work. Category and issuer don't count here, as they are chosen outside this fold. The result
  // may be a string, for instance the search text, so use it only as a condition.
  const isFiltered = period !== 'all' || payFilter !== 'all' || plate || search;
  return (
    <FoldedOnPhone title={`🔍 기간·상태·검색${isFiltered ? ' ✔' : ''}`}>
      <Toolbar class="filter-row">
        <label for="gbm-period-filter" class="hint">
          {quietEmoji('📅 기간/상태:')}
        </label>
        <Select
          id="gbm-period-filter"
          value={period}
          options={PERIODS}
          onChange={(period) => giroView.patch({ period })}
        />
        <Select
          id="gbm-pay-filter"
          aria-label="납부상태"
          value={payFilter}
          options={PAY_FILTERS}
          onChange={(payFilter) => giroView.patch({ payFilter })}
        />
        <Select
          id="gbm-vehicle-filter"
          aria-label="차량"
          value={plate}
          options={[
            { value: '', label: `🚛 전체 차량 (${plates.length}대)` },
            ...plates.map((value) => ({ value, label: `🚛 ${value}` })),
          ]}
          onChange={(plate) => giroView.patch({ plate })}
        />
        <TextInput
          id="gbm-search-input"
          type="search"
          placeholder="🔍 청구기관(상호) · 차량번호 · 전자납부번호 · 사유 검색..."
          value={search}
          onChange={(search) => giroView.patch({ search })}
        />
      </Toolbar>
    </FoldedOnPhone>
  );
}

/**
 * Expects bills that are already filtered, so the figures follow the period, search and issuer in
 * force. The breakdown names four categories only; dues_maint and other_giro are in none of its
 * sums, and its two amounts need not add up to the total.
 */
function Figures({
  bills,
  issuer,
  issuerCount,
}: {
  bills: GiroBillDetails[];
  issuer: string;
  /**
   * Used only when no issuer is selected; otherwise the card says 1, because the groups counted
   * here are then made from a different list than `bills`.
   */
  issuerCount: number;
}) {
  // The paid figures are what is left after taking these away, so this must be a subset of
  // `bills`. Ten bills of 500,000 won with four unpaid ones of 200,000 give six paid ones of
  // 300,000.
  const unpaid = unpaidOf(bills);
  // Summed over unpaid bills alone: a surcharge can't be saved on a bill that has been settled.
  const surcharge = sumOf(unpaid, (bill) => bill.surchargeDiff);
  // Adds up the bills of any of the given categories. The fallback covers a formatter result that
  // is empty, so the card never shows a label without an amount.
  const shortSum = (...keys: GiroCategory[]) =>
    formatKRWShort(totalOf(bills.filter(({ giroCategory }) => keys.includes(giroCategory)))) || '0원';
  return (
    <KpiRow>
      <Kpi
        id="gbm-kpi-count"
        label="🏛️ 청구기관(상호) / 고지서 건수"
        value={`${issuer ? 1 : issuerCount}개 기관 · ${bills.length}건`}
        noteId="gbm-kpi-count-sub"
        note={issuer ? `[${issuer}] 단독 조회 중` : '📦 매입자료와 100% 분리 집계'}
      />
      <Kpi
        id="gbm-kpi-unpaid"
        label="🚨 미납 지로 총액 (납부 대기)"
        tone={unpaid.length > 0 && 'danger'}
        value={formatWon(totalOf(unpaid))}
        noteId="gbm-kpi-unpaid-sub"
        note={`미납 ${unpaid.length}건 · 기한경과/임박 ${unpaid.filter(isUrgent).length}건`}
      />
      <Kpi
        id="gbm-kpi-paid"
        label="✅ 납부완료 합계"
        tone="success"
        value={formatWon(totalOf(bills) - totalOf(unpaid))}
        noteId="gbm-kpi-paid-sub"
        note={`납부완료 ${bills.length - unpaid.length}건`}
      />
      <Kpi
        id="gbm-kpi-breakdown"
        label="🛣️ 통행료·범칙금 / 🏥 세금·4대보험"
        value={`통행료/과태료 ${shortSum('highway_toll', 'fine_penalty')} · 세금/건보 ${shortSum('tax_national_local', 'health_insurance')}`}
        noteId="gbm-kpi-surcharge-sub"
        note={
          surcharge > 0
            ? `⚠️ 납기내 납부 시 가산금 ${formatWon(surcharge)} 절약!`
            : '✨ 기한 내 납부로 연체 가산금 0원 유지'
        }
      />
    </KpiRow>
  );
}

/**
 * Closes this modal before opening the other one. The purchase centre is reached by its command
 * name rather than an import, so renaming that command breaks this call without a type error at
 * the name.
 */
function switchToPurchases() {
  closeModal(GIRO_MODAL);
  callCommand('openPurchaseStatementManagerModal', '', 'purchase');
}

/**
 * One list for two layouts: a row of buttons on a wide screen, an ActionMenu on a phone. The print
 * and export calls are wrapped so that the click event isn't passed on; printGiroBillReport takes
 * an issuer name as its first argument. Labels serve as keys and must stay distinct.
 */
const TOOLS = [
  { label: '📦 매입처·명세표 센터로 전환', onClick: switchToPurchases },
  { label: '🖨️ 상호별 지로 내역서 인쇄', onClick: () => printGiroBillReport() },
  { label: '📊 엑셀(CSV) 저장', onClick: () => exportGiroBillsCsv() },
];

function Actions({ isFormShown }: { isFormShown: boolean }) {
  const isPhone = usePhoneLayout();
  return (
    <Toolbar class="gbm-actions">
      {!isPhone &&
        TOOLS.map(({ label, onClick }) => (
          <Button key={label} onClick={onClick}>
            {quietEmoji(label)}
          </Button>
        ))}
      <Spacer />
      <Button onClick={() => openOcrForGiroBill()}>📸 지로·고지서 사진 찍어 등록 (OCR)</Button>
      <Button
        variant={isFormShown ? 'default' : 'primary'}
        active={isFormShown}
        onClick={() => toggleQuickGiroBillForm()}
      >
        ✍️ 지로 3초 수기 등록
      </Button>
      {isPhone && <ActionMenu items={TOOLS} />}
    </Toolbar>
  );
}

/**
 * Centre leaves this out on phones, so nothing may be reachable from here alone; the switch to
 * purchases and the photo entry are also in Actions.
 */
const Footer = () => (
  <>
    <Hint>
      💡 지로 카드에서 [📋 가상계좌 복사] · [📋 전자납부번호 복사] · [🌐 납부사이트 열기] · [🚨 미납 ↔ ✅
      납부완료]를 원클릭으로 처리할 수 있습니다.
    </Hint>
    <SmallButton onClick={switchToPurchases}>📦 매입처·명세표 센터 열기</SmallButton>
    <SmallButton onClick={() => openOcrForGiroBill()}>📸 새 지로·고지서 사진 찍어 등록</SmallButton>
    <SmallButton onClick={() => closeModal(GIRO_MODAL)}>닫기</SmallButton>
  </>
);

/**
 * Works out the bills and groups once per redraw and hands them down, so the figures, pane, banner
 * and cards describe the same moment. The children read giroView without subscribing and rely on
 * the subscriptions made here.
 */
function Centre() {
  // Called for the redraw it brings when these rows change; the result isn't used. Without this
  // and the two emitters below, a bill settled or deleted from a card could stay on screen as it
  // was.
  useRows('cal_events');
  useEmitter(redrawRequested, giroRedrawRequested);
  const { gbmSelectedIssuer: issuer, gbmSelectedCategory } = useObservable(giroView);
  const isFormShown = useObservable(isGiroFormShown);
  const isPhone = usePhoneLayout();
  // Runs once, when the content mounts, and before the browser paints, so the phone's day sheet
  // isn't seen lying about next to the centre.
  useLayoutEffect(() => {
    closeMobileDaySheet();
    setActiveStudioMenu('giro');
  }, []);
  const bills = getFilteredGbmBills();
  // With an issuer selected, `bills` is narrowed to it, and grouping that would leave a single
  // entry in the pane. A second list, fetched with `true`, keeps the others there to switch to.
  // The banner looks its group up by name in this result and falls back to the general one when
  // the filters leave that issuer out.
  const groups = groupByIssuer(issuer ? getFilteredGbmBills(true) : bills);
  return (
    <ModalContent
      title="🏛️ 상호별 지로 · 고속도로 통행료 · 범칙금 · 세금 · 건강보험 통합 관리 센터"
      subtitle="📦 매입자료와 100% 분리 · 납부기한 D-Day · 가상계좌 1초 복사"
      footer={!isPhone && <Footer />}
    >
      <Actions isFormShown={isFormShown} />
      {isFormShown && <QuickForm />}
      <Segmented
        id="gbm-category-tabs"
        variant="tabs"
        value={gbmSelectedCategory}
        onChange={setGbmCategoryFilter}
        options={TABS}
      />
      <Filters />
      <Figures bills={bills} issuer={issuer} issuerCount={groups.length} />
      <div class="gbm-panes">
        <IssuerPane groups={groups} selected={issuer} />
        <div class="gbm-bills">
          <IssuerBanner group={groups.find(({ name }) => name === issuer)} />
          <BillList bills={bills} />
        </div>
      </div>
    </ModalContent>
  );
}

/**
 * The id must be the GIRO_MODAL that the close buttons pass to closeModal. Centre is a component
 * of its own so that its subscriptions and mount effect belong to the content, not to this
 * wrapper.
 */
export const GiroCentreModal = () => (
  <Modal id={GIRO_MODAL} size="xl" width="1360px" class="gbm modal-dense" closesUnasked>
    <Centre />
  </Modal>
);
