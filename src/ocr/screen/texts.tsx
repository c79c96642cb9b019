/** What the studio's labels say for each kind of document. */
import type { ComponentChildren } from 'preact';
import { GIRO_CATEGORIES, type GiroCategory } from '../../books/documents/giro-categories';
import { Icon, type Option } from '../../ui';
import type { DocMode } from '../reading/document';

/**
 * Each mode has to supply the whole set, so the form can look a label up by mode without a
 * fallback. A field that is added here fails to compile until purchase and sales have it; the bill
 * inherits it from purchase.
 */
interface Texts {
  panelTitle: string;
  vendor: string;
  vendorExample: string;
  date: string;
  bizType: string;
  /**
   * The keys are the values of the select and stay the same in all modes; just the words change.
   * Renaming a key changes what the form holds, not only what it shows.
   */
  taxStatus: Record<'unissued' | 'issued' | 'card' | 'cash_receipt', string>;
  payment: string;
  /**
   * One unpaid state and three ways of having paid. The keys say nothing about the direction of
   * the money: that comes from the mode.
   */
  payStatus: Record<'unpaid' | 'paid_transfer' | 'paid_cash' | 'paid_card', string>;
  bankAccount: string;
  items: string;
  total: string;
  saveClient: string;
  /**
   * Shown on the save button while the total is zero; with a sum, `saveSum` stands there instead.
   */
  save: string;
  /** After the sum, on the same button. */
  saveSum: string;
  /**
   * Explains a mode and what it is for, while `detected` announces that the reading has switched
   * to it.
   */
  chosen: ComponentChildren;
  detected: ComponentChildren;
}

/**
 * The explicit `{' '}` is needed because JSX drops white space that contains a line break; without
 * it the bold title and the text would run together.
 */
const noteOf = (emoji: string, title: string, text: string) => (
  <>
    <b>
      <Icon emoji={emoji} /> {title}
    </b>{' '}
    {text}
  </>
);

/**
 * Serves as the base of the bill's texts as well. A change to `bizType`, `taxStatus`, `payStatus`,
 * `bankAccount`, `items` or `saveClient` therefore shows in giro mode too, since that set doesn't
 * replace them.
 */
const purchase: Texts = {
  panelTitle: '2️⃣ 매입거래처 · 명세표 품목 · 결제/미지급 정산 정보',
  vendor: '🏢 매입 거래처(공급자 상호)',
  vendorExample: '예: 가나아크릴 (선택/입력)',
  date: '📅 거래명세표 일자',
  bizType: '🏷️ 매입분류/종목',
  taxStatus: {
    unissued: '⏳ 계산서미수취(월말합산)',
    issued: '✅ 세금계산서수취완료',
    card: '💳 카드결제전표',
    cash_receipt: '🧾 지출증빙현금영수증',
  },
  payment: '💳 대금 지급 상태(외상/결제)',
  payStatus: {
    unpaid: '🚨 미지급 (외상매입·월말결제)',
    paid_transfer: '✅ 지급완료 (계좌이체)',
    paid_cash: '💵 지급완료 (현금)',
    paid_card: '💳 지급완료 (법인/사업자카드)',
  },
  bankAccount: '🏦 매입처 입금계좌 (선택)',
  items: '📦 거래명세표 세부 품목 내역 (수량×단가 자동계산)',
  total: '💰 총 매입 합계금액 (원)',
  saveClient: '🏢 이 매입처를 [📦 매입처·명세표 관리 센터] 및 거래처 원장에 자동 등록/업데이트',
  save: '🚀 매입처별 거래명세표 원장에 즉시 등록',
  saveSum: '매입 등록',
  chosen: noteOf(
    '📦',
    '[매입처 · 매입명세표 모드]',
    '— 자재상·외주공장·크레인 등 매입처별 거래명세표 품목과 미지급 외상(줄 돈) 잔액을 관리합니다.',
  ),
  detected: noteOf(
    '🎯',
    '기존 매입처(또는 매입명세표)가 자동 감지되어 [매입전표]로 전환되었습니다!',
    '자재상·외주공장 등 매입처별 외상·원가 내역으로 처리됩니다.',
  ),
};

/**
 * Written out in full, without falling back on purchase, because the same keys mean the other
 * direction here: `unpaid` is money still to come in, and `unissued` is an invoice that the firm
 * has yet to issue, not one it waits for.
 */
const sales: Texts = {
  panelTitle: '2️⃣ 매출거래처(장부명/고객사) · 출고 품목 · 수금/미수금 정보',
  vendor: '🏢 매출 거래처(장부명/공급받는자)',
  vendorExample: '예: 하늘카페 (선택/입력)',
  date: '📅 출고 / 매출 전표일자',
  bizType: '🏷️ 매출분류/업종',
  taxStatus: {
    unissued: '⏳ 계산서미발행(월말청구)',
    issued: '✅ 세금계산서발행완료',
    card: '💳 카드매출결제',
    cash_receipt: '🧾 현금영수증발행',
  },
  payment: '💰 대금 수금 상태(미수/입금)',
  payStatus: {
    unpaid: '🚨 미수금 (외상매출·추후수금)',
    paid_transfer: '✅ 수금완료 (계좌입금)',
    paid_cash: '💵 수금완료 (현금)',
    paid_card: '💳 수금완료 (카드결제)',
  },
  bankAccount: '🏦 입금계좌/결제장부 메모 (선택)',
  items: '💰 출고 · 매출전표 세부 품목 내역 (수량×단가 자동계산)',
  total: '💰 총 매출 합계금액 (원)',
  saveClient: '🏢 이 매출처를 [💰 매출처·전표 원장] 및 고객사 거래처 허브에 자동 등록/업데이트',
  save: '💰 매출처별 출고·매출전표 원장에 즉시 등록',
  saveSum: '매출 등록',
  chosen: noteOf(
    '💰',
    '[매출처 · 출고/매출전표 모드]',
    '— 전산 출고 캡처·수기 매출전표·납품서를 고객사별 매출·미수금(받을 돈) 원장에 따로 저장합니다.',
  ),
  detected: noteOf(
    '🎯',
    'AI가 [출고·외상매출 전표]를 자동 감지했습니다!',
    '매입자료와 섞이지 않고 [💰 매출처·전표 원장] 및 [미수금 장부]로 따로 저장됩니다.',
  ),
};

/**
 * In the bill's set the spread has to come first: later keys win, so placed last it would put the
 * purchase labels back over the bill's own.
 */
export const TEXTS: Record<DocMode, Texts> = {
  purchase,
  sales,
  giro: {
    ...purchase,
    panelTitle: '2️⃣ 청구기관(상호) · 납부기한 · 가상계좌 · 차량번호 정보',
    vendor: '🏛️ 청구기관(상호명)',
    vendorExample: '예: 한국도로공사 / 경찰청 / 국민건강보험공단',
    date: '📅 고지서 발행일',
    payment: '💳 고지서 납부 상태',
    total: '💰 납기내 고지금액 (원)',
    save: '🏛️ 상호별 지로·공과금 전용 원장에 즉시 등록',
    saveSum: '고지서 등록',
    chosen: noteOf(
      '🏛️',
      '[지로·공과금 전용 모드]',
      '— 고속도로 통행료·범칙금·세금·건강보험·한전 고지서를 매입자료와 100% 분리해 상호별로 관리합니다.',
    ),
    detected: noteOf(
      '🎯',
      'AI가 [지로·고지서] 양식을 자동 감지했습니다!',
      '매입·매출자료와 섞이지 않고 [🏛️ 지로·공과금 센터]의 상호별로 분리 보관됩니다.',
    ),
  },
};

/**
 * The ids are how the page tests press a mode and read whether it is pressed, so they are more
 * than decoration. The notes tell in a few words which way the money goes.
 */
export const MODES: readonly Option<DocMode>[] = [
  {
    value: 'purchase',
    id: 'btn-ocr-mode-purchase',
    label: '📦 매입처 · 매입명세표',
    note: '자재·외주 (줄 돈/매입원장)',
  },
  {
    value: 'sales',
    id: 'btn-ocr-mode-sales',
    label: '💰 매출처 · 출고/매출전표',
    note: '납품·외상매출 (받을 돈/미수)',
  },
  {
    value: 'giro',
    id: 'btn-ocr-mode-giro',
    label: '🏛️ 지로 · 통행료 · 세금',
    note: '과태료·건보 (납기일 자동연동)',
  },
];

/**
 * As a Record over the category type, it doesn't compile while a category lacks its label.
 */
const BILLS: Record<GiroCategory, string> = {
  highway_toll: '🛣️ 고속도로 통행료 · 하이패스',
  fine_penalty: '🚔 교통 범칙금 · 주정차 과태료',
  tax_national_local: '🏛️ 세금 (국세·지방세·자동차세·부가세)',
  health_insurance: '🏥 건강보험 · 국민연금 · 4대보험',
  utility_power_gas: '⚡ 전기 · 상하수도 · 도시가스',
  telecom_rental: '📡 통신비 · 정수기/복합기 렌탈',
  dues_maint: '🏢 건물관리비 · 협회비 · 조합비',
  other_giro: '📄 기타 지로 · 고지서',
};
/**
 * The order of the choices is that of GIRO_CATEGORIES; the order of the keys in BILLS has no
 * effect.
 */
export const GIRO_CHOICES = GIRO_CATEGORIES.map((value) => ({ value, label: BILLS[value] }));

/**
 * Shortcuts for five of the eight categories; telecom, dues and other bills have none. `label` is
 * the short text of the button, while `issuer` holds the fuller name that goes with the category.
 */
export const GIRO_PRESETS: readonly { label: string; issuer: string; category: GiroCategory }[] = [
  { label: '🛣️ 도로공사', issuer: '한국도로공사', category: 'highway_toll' },
  { label: '🚔 과태료/범칙금', issuer: '경찰청(교통과태료)', category: 'fine_penalty' },
  { label: '🏥 건강보험', issuer: '국민건강보험공단', category: 'health_insurance' },
  { label: '🏛️ 세금', issuer: '국세청/지자체세무과', category: 'tax_national_local' },
  { label: '⚡ 한전/가스', issuer: '한국전력공사', category: 'utility_power_gas' },
];
