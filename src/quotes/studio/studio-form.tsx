/** The studio's form. Each part follows only the fields of the draft that it shows. */
import type { ComponentChildren } from 'preact';
import { captureDocument } from '../../books/capture';
import { formatBizNumber } from '../../books/party/client-record';
import type { ThemeKey } from '../../books/quotes/themes';
import { QuotePresetButtons } from '../../calendar/quote-panel/preset-bars';
import type { VatMode } from '../../core/types';
import { Region } from '../../shell/contributions';
import { ClientChips } from '../../smartinput/lists/item-list';
import { ItemRows } from '../../smartinput/lists/item-rows';
import { ClientInput } from '../../smartinput/lists/party-list';
import {
  ActionMenu,
  Badge,
  Button,
  Card,
  DateInput,
  Disclosure,
  Field,
  FormGrid,
  Hint,
  Icon,
  Notice,
  type Option,
  Select,
  Spacer,
  Stack,
  TextArea,
  TextInput,
  Toolbar,
  useObservable,
  useRows,
} from '../../ui';
import { saveQsmToQuoteVault } from '../vault/commands';
import { findSavedQuote, vaultDataOf } from '../vault/saved-quote';
import { onQsmClientInput, saveQsmClientToCrm } from './client';
import { type StudioForm, type StudioPayment, studioDraft, studioTotalLabel } from './draft';
import { findLiveEvent } from './form-of';
import { pickForStudioRow, studioQuote } from './item-choice';
import { keepsItsMoney } from './job';
import { resetQsmStudio, toggleQsmStudioBody } from './open';
import { copyFromQsmStudioKakao, copyFromQsmStudioTax, printFromQsmStudio } from './outputs';
import {
  addQsmItemRow,
  appendPastedCells,
  chooseStudioVatMode,
  clearQsmItems,
  pasteExcelIntoQsmStudio,
  removeQsmItemRow,
  triggerQsmPreset,
  updateQsmItemField,
} from './rows';
import { saveQsmStudioToCalendar } from './save';

const CATEGORIES = ['실측/견적', '시공/설치', '출력/제작', '디자인/시안', '수금/완료', 'A/S·점검'];

const VAT_MODES: Option<VatMode>[] = [
  { value: 'inclusive', label: '부가세 포함 (역산분리)' },
  { value: 'exclusive', label: '부가세 별도 (+10% 가산)' },
  { value: 'none', label: '부가세 미적용 (0원)' },
];

const THEMES: Option<ThemeKey>[] = [
  { value: 'orange', label: '🟠 모던 오렌지 테마' },
  { value: 'minimal_black', label: '⚫ 미니멀 블랙 테마' },
  { value: 'classic_gold', label: '🏛️ 클래식 네이비·골드' },
  { value: 'corporate_slate', label: '🟦 비즈니스 다크블루' },
  { value: 'soft_blue', label: '💠 소프트 로열블루' },
  { value: 'emerald_trust', label: '🌿 에메랄드 포레스트' },
  { value: 'burgundy_rose', label: '🍷 프리미엄 버건디' },
];

const STAGES: Option<string>[] = [
  { value: '상담중', label: '💬 상담중' },
  { value: '견적발송', label: '📨 견적발송' },
  { value: '계약확정', label: '✅ 계약확정' },
  { value: '보류', label: '⏸️ 보류/검토' },
];

const PAYMENTS: Option<StudioPayment>[] = [
  { value: 'none', label: '📐 견적/청구전' },
  { value: 'unpaid', label: '🚨 미수금(청구)' },
  { value: 'billed', label: '🧾 청구완료' },
  { value: 'paid', label: '✅ 수금완료(완납)' },
];

function useField<K extends keyof StudioForm>(key: K) {
  useObservable(studioDraft, (form) => form[key]);
  return studioDraft.bind(key);
}

const ClientField = () => (
  <ClientInput placeholder="상호 입력 또는 선택" {...useField('client')} onCommit={onQsmClientInput} />
);

/** Filled in from the firm's records, so the items come first. */
function RecipientDetails() {
  const summary = useObservable(studioDraft, (form) =>
    [form.manager, form.bizNumber, form.phone, form.email, form.location].filter(Boolean).join(' · '),
  );
  return (
    <Disclosure
      id="qsm-client-details"
      title={
        <>
          사업자 정보 · 연락처 <span class="recipient-summary">{summary}</span>
        </>
      }
    >
      <FormGrid columns={6}>
        <Field id="qsm-bizno" label="사업자번호">
          <TextInput
            inputMode="numeric"
            placeholder="000-00-00000"
            value={useField('bizNumber').value}
            onChange={(typed) => studioDraft.set({ bizNumber: formatBizNumber(typed) })}
          />
        </Field>
        <Field id="qsm-manager" label="대표자/담당자">
          <TextInput {...useField('manager')} />
        </Field>
        <Field id="qsm-email" label="세금계산서 이메일" span={2}>
          <TextInput inputMode="email" {...useField('email')} />
        </Field>
        <Field id="qsm-biztype" label="업태/종목">
          <TextInput {...useField('bizType')} />
        </Field>
        <Field id="qsm-phone" label="연락처">
          <TextInput type="tel" {...useField('phone')} />
        </Field>
        <Field id="qsm-location" label="사업장·현장 주소" span="full">
          <TextInput {...useField('location')} />
        </Field>
      </FormGrid>
    </Disclosure>
  );
}

const RecipientFields = () => (
  <FormGrid columns={6} class="recipient">
    <Field
      id="qsm-client"
      label="거래처/수신처"
      span={2}
      aside={
        <button
          type="button"
          class="text-link"
          title="입력한 사업자번호·담당자·이메일·주소를 거래처 원장에 저장합니다"
          onClick={() => saveQsmClientToCrm(true)}
        >
          거래처 정보 저장
        </button>
      }
    >
      <ClientField />
    </Field>
    <Field id="qsm-title" label="건명" span={2}>
      <TextInput placeholder="비워 두면 품목으로 자동 작성" {...useField('title')} />
    </Field>
    <Field id="qsm-date" label="발행·작업 일자">
      <DateInput {...useField('date')} />
    </Field>
    <Field id="qsm-category" label="업무 단계">
      <Select options={CATEGORIES} {...useField('category')} />
    </Field>
    <RecipientDetails />
    <Field id="qsm-memo" label="특이사항 메모" span={3}>
      <TextArea
        rows={1}
        placeholder="품목 없이 금액만 적어도 계산됩니다 (예: 간판 120만)"
        {...useField('memo')}
      />
    </Field>
  </FormGrid>
);

/** Phones can't read the clipboard at a button's press, but they can paste into a row. */
function pasteCells(paste: ClipboardEvent) {
  const text = paste.clipboardData?.getData('text/plain') ?? '';
  if (text.includes('\t') && appendPastedCells(text)) paste.preventDefault();
}

const Rows = () => (
  <div onPaste={pasteCells}>
    <ItemRows
      editor={studioQuote}
      items={useField('items').value}
      vatMode={useField('vatMode').value}
      onChange={updateQsmItemField}
      onRemove={removeQsmItemRow}
      onPick={pickForStudioRow}
    />
  </div>
);

const Items = () => (
  <Stack gap={2} class="studio-items">
    <ClientChips mode="qsm" />
    <Toolbar class="preset-bar">
      <span class="hint">
        <Icon emoji="⚡" /> 빠른 품목 추가:
      </span>
      <QuotePresetButtons id="qsm-preset-tags" onPick={triggerQsmPreset} />
    </Toolbar>
    <Rows />
    <Toolbar>
      <Button size="sm" onClick={() => addQsmItemRow()}>
        ➕ 빈 품목 줄 추가
      </Button>
      <Button size="sm" onClick={pasteExcelIntoQsmStudio}>
        📊 엑셀 표 붙여넣기
      </Button>
      <Button size="sm" onClick={() => captureDocument({ source: 'qsm' })}>
        📸 명세서·영수증 사진 OCR 자동입력
      </Button>
      <Button size="sm" variant="ghost" onClick={clearQsmItems}>
        🗑️ 비우기
      </Button>
      <Spacer />
      <Hint>품목명은 초성으로도 찾습니다 · ⭐ 별표 클릭 시 내 고정단가 등록</Hint>
    </Toolbar>
  </Stack>
);

const Total = () => <strong id="qsm-total-summary">{useObservable(studioDraft, studioTotalLabel)}</strong>;

const Terms = () => (
  <Toolbar class="studio-terms">
    <Select
      id="qsm-vat-mode"
      aria-label="부가세"
      data-user-manual-vat={useField('userManualVat').value ? '1' : ''}
      options={VAT_MODES}
      value={useField('vatMode').value}
      onChange={chooseStudioVatMode}
    />
    <Select id="qsm-theme" aria-label="양식 테마" options={THEMES} {...useField('theme')} />
    <Total />
  </Toolbar>
);

const Outputs = () => (
  <Toolbar class="studio-outputs">
    <Button onClick={() => printFromQsmStudio('quote')}>📄 A4 견적서 인쇄/PDF</Button>
    <Button onClick={() => printFromQsmStudio('statement')}>🧾 A4 거래명세서 인쇄/PDF</Button>
    <Button id="btn-qsm-copy-kakao" onClick={() => copyFromQsmStudioKakao()}>
      💬 카톡 복사
    </Button>
    <Button id="btn-qsm-copy-tax" onClick={() => copyFromQsmStudioTax()}>
      🏛️ 홈택스 복사
    </Button>
    <ActionMenu
      label="📤 파일로 공유"
      items={[
        {
          label: '💬 견적 카톡PDF',
          onClick: () => printFromQsmStudio('quote', 'kakao_pdf'),
        },
        {
          label: '🖼️ 견적 이미지복사',
          onClick: () => printFromQsmStudio('quote', 'image'),
        },
        {
          label: '💬 명세서 카톡PDF',
          onClick: () => printFromQsmStudio('statement', 'kakao_pdf'),
        },
      ]}
    />
  </Toolbar>
);

function Saves() {
  useRows('cal_events');
  const quote = findSavedQuote(useField('vaultId').value);
  const job = findLiveEvent(useField('eventId').value);
  const firstSave = job ? '📥 견적 보관함 별도저장' : '📥 견적 보관함 저장';
  return (
    <>
      {job && keepsItsMoney(job) && (
        <Notice tone="warn">
          이 전표의 금액과 품목은 여기서 바뀌지 않습니다. 장부의 전표 입력창에서 수정해 주세요.
        </Notice>
      )}
      <Toolbar class="studio-saves">
        <Select
          id="qsm-quote-stage"
          title="견적 보관함 진행 상태"
          aria-label="견적 보관함 진행 상태"
          options={STAGES}
          {...useField('stage')}
        />
        <Button
          id="btn-qsm-save-vault"
          title="달력 일정을 어지럽히지 않고 아래 [저장된 견적 보관함]에 버전별(v1, v2...)로 깔끔하게 저장합니다"
          onClick={() => saveQsmToQuoteVault()}
        >
          {quote ? `📥 보관함 수정저장 (v${vaultDataOf(quote).version + 1})` : firstSave}
        </Button>
        {quote && (
          <Button
            id="btn-qsm-save-vault-new"
            title="불러온 견적을 덮어쓰지 않고 새로운 견적번호(v1)로 별도 저장합니다"
            onClick={() => saveQsmToQuoteVault(true)}
          >
            ➕ 새 견적 별도저장
          </Button>
        )}
        <Spacer />
        <Select
          id="qsm-payment-status"
          title="수금 상태"
          aria-label="수금 상태"
          options={PAYMENTS}
          {...useField('paymentStatus')}
        />
        <Button id="btn-qsm-save-calendar" variant="primary" onClick={saveQsmStudioToCalendar}>
          💾 달력·장부에 저장
        </Button>
      </Toolbar>
    </>
  );
}

function Mode() {
  const { mode, text, tone } = useField('badge').value;
  return (
    <>
      <Badge id="qsm-studio-mode-badge" data-mode={mode} tone={tone}>
        {text}
      </Badge>
      <input type="hidden" id="qsm-loaded-event-id" value={useField('eventId').value} />
      <input type="hidden" id="qsm-loaded-vault-id" value={useField('vaultId').value} />
    </>
  );
}

function Frame({ children }: { children: ComponentChildren }) {
  const isCollapsed = useField('isCollapsed').value;
  return (
    <Card class="studio">
      <Toolbar class="studio-head">
        <h3>
          <Icon emoji="⚡" /> 3초 즉시 작성 스튜디오
        </h3>
        <Mode />
        <Spacer />
        <Button size="sm" variant="ghost" onClick={() => resetQsmStudio(true)}>
          ↺ 입력창 비우기(새 문서)
        </Button>
        <Button id="btn-toggle-qsm-studio" size="sm" variant="ghost" onClick={() => toggleQsmStudioBody()}>
          {isCollapsed ? '🔽 스튜디오 펼치기' : '🔼 스튜디오 접기'}
        </Button>
      </Toolbar>
      <Stack id="qsm-studio-body" class={isCollapsed ? 'hidden' : undefined}>
        {children}
      </Stack>
    </Card>
  );
}

export const Studio = () => (
  <Frame>
    <Region name="studio-form" />
    <RecipientFields />
    <Items />
    <Stack gap={2} class="studio-foot">
      <Terms />
      <Outputs />
      <Saves />
    </Stack>
  </Frame>
);
