/** Where a stretch of the ledger becomes a report: the choices at the left, the kinds at the right. */
import { tellClosings } from '../../books/rules/ledger/details';
import './print-modal.css';
import { tellTurn } from '../../books/rules/claims/instalments';
import { today } from '../../core/values/dates';
import { formatAmount, formatWon } from '../../core/values/money';
import { ledgerView } from '../../ledger/view-state';
import { MissingDetails } from '../../profile/missing';
import { openQuoteSupplierModal } from '../../profile/supplier-form';
import {
  Button,
  Checkbox,
  closeModal,
  cx,
  DateInput,
  Field,
  Hint,
  Modal,
  ModalContent,
  quietEmoji,
  Segmented,
  SmallButton,
  Spacer,
  useObservable,
  useRows,
} from '../../ui';
import type { ErpPrintContext } from '../context';
import { generateAndOpenErpReport } from '../dispatch';
import { COMBINED_KIND } from '../documents/build';
import { kindOnSide } from '../documents/report';
import { REPORT_THEMES } from '../documents/themes';
import { collectErpPrintContext, printForm, setErpPrintTheme } from '../options';
import { PRESET_ROWS } from '../periods';
import { applyErpPrintPeriodPreset, PRINT_MODAL_ID } from './commands';
import { ScopeFields } from './party-field';

/**
 * The order here is the order on screen. A `kind` goes unchanged to `generateAndOpenErpReport` and
 * into `data-kind`, by which the tests find a card. A card needs no mark for its side: `PrintForm`
 * shows it only when `kindOnSide` gives back the same kind for the present side, so a kind that
 * would be turned into another one there is left out.
 */
const CARDS = [
  {
    kind: 'ledger_detail',
    title: '📄 기간별 거래원장 — 상세 (품목전체)',
    text: '일자·구분·품목·수량·단가·공급가·세액·결제액·누적잔액 및 정산 요약표',
  },
  {
    kind: 'ledger_simple',
    title: '📋 거래처 장부 인쇄 — 요약 (한줄)',
    text: '전표당 1줄 핵심 요약 인쇄 (공급가·세액·거래합계·결제액·누적잔액)',
  },
  {
    kind: 'consolidated_statement',
    title: '🧾 합산 거래명세표 발행 (기간·선택)',
    text: '선택 기간·체크 자료의 모든 품목을 1장의 고급 정식 거래명세표로 합산',
  },
  {
    kind: 'payment_request',
    title: '💳 공식 대금 청구서 발행 (Payment Request)',
    text: '회사 로고·직인 · 품목별 청구내역 · 이월미수/당기청구/입금계좌 공식 청구서',
  },
  {
    kind: 'item_summary',
    title: '📦 품목별 거래집계 및 비중 분석표',
    text: '기간 내 품목별 총수량 · 평균단가 · 공급가/세액 합계 및 매출 비중(%) 분석',
  },
  {
    kind: 'tax_invoice_summary',
    title: '🏛️ 합산 전자세금계산서 발행 명세표',
    text: '월합계 전자세금계산서 발행용 공급가액·세액·품목 명세표 및 홈택스 복사',
  },
  {
    kind: COMBINED_KIND,
    title: '📑 기간별 거래원장 + 합산 거래명세표 합본 (2종 1파일 묶음)',
    text: '1페이지 거래원장(이월·누적잔액) + 2페이지 정식 합산 거래명세표를 한 번에 묶어 PDF/카톡 전송',
  },
  {
    kind: 'balance_overview',
    title: '📊 전체 거래처 미수·미지급 총괄 잔액표 및 결제장부 시재 리포트',
    text: '전체 거래처 전기이월 · 당기발생 · 당기결제 · 현잔액 · 장기미수 경과일(D+일) 및 은행/카드/현금 장부별 집계',
  },
];

/**
 * The three buttons differ only in the second argument: `false` previews, `true` saves a PDF and
 * `'kakao_pdf'` shares one. None of them passes on any of the form's choices. Whether sharing is
 * offered at all is decided by the parent, which knows the chosen party.
 */
const ReportCard = ({ kind, title, text, mayShare }: (typeof CARDS)[number] & { mayShare: boolean }) => (
  <article class="report-card" data-kind={kind}>
    <h3>{quietEmoji(title)}</h3>
    <p>{text}</p>
    <div>
      <SmallButton class="preview" onClick={() => generateAndOpenErpReport(kind, false)}>
        👁️ 미리보기
      </SmallButton>
      <SmallButton onClick={() => generateAndOpenErpReport(kind, true)}>📥 PDF저장</SmallButton>
      {mayShare && (
        <SmallButton
          title={
            kind === COMBINED_KIND
              ? undefined
              : 'A4 PDF 변환 후 카톡 공유 (PC: Ctrl+V / 모바일: 카톡 바로전송)'
          }
          onClick={() => generateAndOpenErpReport(kind, 'kakao_pdf')}
        >
          💬 카톡PDF
        </SmallButton>
      )}
    </div>
  </article>
);

/**
 * Typing either date empties `preset`, so no button stays marked and a new day doesn't overwrite
 * what was typed. An entry with a `title` is an arrow, which gets its own class instead of
 * `active`. Day and week arrows move both dates, but the month arrows look only at the start and
 * give a whole month: from 2026-03-05 ~ 2026-03-20, one month back is 2026-02-01 ~ 2026-02-28.
 */
function Period() {
  const { startDate, endDate, preset } = printForm.get();
  return (
    <div class="report-period">
      <Field id="erp-pr-start" label="🗓️ 보고 기간:">
        <DateInput value={startDate} onChange={(typed) => printForm.set({ startDate: typed, preset: '' })} />
        부터
        <DateInput
          id="erp-pr-end"
          aria-label="보고 기간 끝"
          value={endDate}
          onChange={(typed) => printForm.set({ endDate: typed, preset: '' })}
        />
        까지
      </Field>
      {PRESET_ROWS.map((row, index) => (
        <div key={index} class="segmented">
          {row.map(({ key, label, title }) => (
            <button
              key={key}
              title={title}
              data-preset={key}
              class={cx(title ? 'arrow' : key === preset && 'active')}
              onClick={() => applyErpPrintPeriodPreset(key)}
            >
              {title ? label : quietEmoji(label)}
            </button>
          ))}
        </div>
      ))}
    </div>
  );
}

/**
 * When `since` has entries, the balance at the end of the period comes first and the final one
 * follows in brackets; otherwise the final balance stands alone. For the tests' March that is
 * 110,000 carried over + 330,000 sold - 60,000 paid = 380,000. The `{' '}` pieces are needed
 * because JSX drops the line breaks between elements, and a test compares the whole sentence. The
 * last part appears only while instalments are still to come.
 */
const LiveSummary = ({ context }: { context: ErpPrintContext }) => (
  <p id="erp-pr-live-summary" role="status">
    <span>
      대상 <b>{formatAmount(context.rows.length)}</b>건
    </span>{' '}
    ·{' '}
    <span>
      거래합계 <b>{formatWon(context.totalSum)}</b>
    </span>{' '}
    ·{' '}
    <span>
      결제 <b>{[formatWon(context.paidSum), ...tellClosings(context.closings)].join(' · ')}</b>
    </span>{' '}
    ·{' '}
    <span>
      잔액{' '}
      <b class="tone-danger">
        {formatWon(context.since.length ? context.periodBalance : context.finalBalance)}
      </b>
      {context.since.length > 0 && ` (기간 이후 결제까지 ${formatWon(context.finalBalance)})`}
      {context.creditInBalance > 0 && ` (선금 ${formatWon(context.creditInBalance)} 뺀 금액)`}
    </span>
    {context.turn.later > 0 && (
      <span>
        {tellTurn(context.turn, context.finalBalance).join(' · ')}. 잔액 전체는 일정을 완료로 표시하면
        청구됩니다.
      </span>
    )}
  </p>
);

/**
 * Built once when the module loads, not on each render. `rule` is the colour of the swatch before
 * the name.
 */
const THEME_CHIPS = REPORT_THEMES.map(({ value, chip, rule }) => ({
  value,
  label: (
    <>
      <i style={{ background: rule }} />
      {chip}
    </>
  ),
}));

/**
 * The boxes hold no state of their own: `bind` ties each one to its field in `printForm`. The
 * theme goes through `setErpPrintTheme` instead, because it must also be written to local storage,
 * where the next opening of the modal finds it. The hidden input carries the current theme under
 * the field's own id, as the chips have another.
 */
const Look = () => (
  <>
    <div class="report-options">
      <Checkbox id="erp-pr-opt-carry" {...printForm.bind('includeCarry')}>
        전기 이월잔액 합산
      </Checkbox>
      <Checkbox id="erp-pr-opt-memo" {...printForm.bind('includeMemo')}>
        적요·참고메모 표시
      </Checkbox>
      <Checkbox id="erp-pr-opt-logo" {...printForm.bind('includeLogo')}>
        회사 로고 표시
      </Checkbox>
      <Checkbox id="erp-pr-opt-stamp" {...printForm.bind('includeStamp')}>
        사업자정보 · 직인(도장) · 계좌 표시
      </Checkbox>
    </div>
    <Field
      id="erp-pr-theme"
      label="🎨 양식 디자인 테마:"
      aside={
        <SmallButton variant="ghost" onClick={() => openQuoteSupplierModal()}>
          🏢 회사 로고·직인·계좌 설정
        </SmallButton>
      }
    >
      <input id="erp-pr-theme" type="hidden" value={printForm.get().theme} />
      <Segmented
        id="erp-pr-theme-chips"
        variant="chips"
        options={THEME_CHIPS}
        value={printForm.get().theme}
        onChange={setErpPrintTheme}
      />
    </Field>
  </>
);

/**
 * The one place in this form that subscribes. `ScopeFields`, `Period` and `Look` read
 * `printForm.get()` directly and are redrawn only because this component is, so a subscription
 * that is dropped here leaves them stale.
 */
function PrintForm() {
  const { namedParty } = useObservable(printForm);
  // The results of this call and the next aren't used; they are there for the redraw. The context
  // below depends on the manager's side, party and ticks, and on the event rows.
  useObservable(ledgerView);
  useRows('cal_events');
  // Called without options, so scope, dates and switches come from the form. It runs on each
  // render, which keeps the summary in step with the typing.
  const context = collectErpPrintContext();
  // Takes `namedParty`, not `party`, so a name that is still being typed doesn't show up in the
  // title.
  const subject = namedParty ? `[${namedParty}]` : context.isSales ? '매출처' : '매입처';
  // The date field stores today as an empty string. If 2026-03-10 is picked on that very day, the
  // paper is dated 2026-03-11 once the day has changed, whereas any other day stays as picked.
  return (
    <ModalContent
      title={`🖨️ ${subject} 장부 출력기간 및 기간별 거래보고${context.isSales ? ' · 청구서' : ''} PDF 발행`}
      subtitle={`기간별 상세/간단 원장 · 품목집계 · 합산 거래명세표 · ${context.isSales ? '청구서(Payment Request) · 미수' : '미지급'}잔액표를 A4 인쇄 또는 PDF 파일로 즉시 정리합니다.`}
      footer={
        <>
          <Hint>
            💡 <b>[📥 PDF저장]</b> 클릭 시 지정한 기간의 보고서가 A4 규격 PDF 문서로 깔끔하게 생성·저장됩니다.
          </Hint>
          <Spacer />
          <Button onClick={() => closeModal(PRINT_MODAL_ID)}>닫기</Button>
        </>
      }
    >
      {context.isSales && <MissingDetails />}
      <div class="report-layout">
        <div class="report-choices">
          <ScopeFields scope={context.scope} />
          <Field id="erp-pr-issue-date" label="📅 문서 발행 기준일" inline>
            <DateInput
              value={context.issueDate}
              onChange={(day) => printForm.set({ issueDate: day === today() ? '' : day })}
            />
          </Field>
          <Period />
          <Look />
        </div>
        <div class="report-cards">
          <LiveSummary context={context} />
          {CARDS.filter(({ kind }) => kindOnSide(kind, context.isSales) === kind).map((card) => (
            <ReportCard
              key={card.kind}
              {...card}
              // Everybody's debts aren't for the party that is chosen.
              mayShare={card.kind !== 'balance_overview' || !context.resolvedParty}
            />
          ))}
        </div>
      </div>
    </ModalContent>
  );
}

/**
 * The id has to be the one that `showModal`, `closeModal` and `isModalOpen` are given, hence the
 * shared constant.
 */
export const PrintModal = () => (
  <Modal id={PRINT_MODAL_ID} size="xl" class="report-modal" closesUnasked>
    <PrintForm />
  </Modal>
);
