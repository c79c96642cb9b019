/** The studio's form: for whom and when, the rows, and below them what fills them and the document's details. */

import { captureDocument } from '../../books/capture';
import { STUDIO_STAGES } from '../../books/work-kinds';
import { QuotePresetButtons } from '../../calendar/quote-panel/preset-bars';
import { formatWon } from '../../core/values/money';
import { Region } from '../../shell/contributions';
import { ClientChips } from '../../smartinput/lists/item-list';
import { ItemRows } from '../../smartinput/lists/item-rows';
import { MemoTable } from '../../smartinput/lists/memo-table';
import { NamesakeNotice } from '../../smartinput/lists/namesake-notice';
import { ClientInput } from '../../smartinput/lists/party-list';
import {
  BizNumberInput,
  DateInput,
  Disclosure,
  EmailInput,
  Field,
  FormGrid,
  Hint,
  Notice,
  pastedText,
  quietEmoji,
  Select,
  SmallButton,
  Spacer,
  Stack,
  TextArea,
  TextInput,
  Toolbar,
  useObservable,
  useRows,
} from '../../ui';
import { onQsmClientInput, saveQsmClientToCrm } from './client';
import { formerAgreedTotal, studioDraft } from './draft';
import { findLiveEvent } from './form-of';
import { keepsItsMoney } from './job';
import { UnfoldButton } from './mode';
import {
  addQsmItemRow,
  appendPastedCells,
  chooseStudioVatMode,
  clearQsmItems,
  moveTableOfMemo,
  pasteExcelIntoQsmStudio,
  studioQuote,
  tookUnreadTable,
  triggerQsmPreset,
} from './rows';
import { useField } from './use-field';

/**
 * The keys are what the draft's vatMode holds. With 'exclusive' the tax comes on top of the rows:
 * 707,005 gives 70,701 of VAT, rounded from 70,700.5, and a total of 777,706. With 'inclusive' the
 * sum of the rows is the total, and the tax is split out of it.
 */
const VAT_MODES = {
  inclusive: '부가세 포함 (역산분리)',
  exclusive: '부가세 별도 (+10% 가산)',
  none: '부가세 미적용 (0원)',
};

/**
 * The draft's theme field holds the key. The label is for the select alone and can be reworded
 * freely.
 */
const THEMES = {
  orange: '🟠 모던 오렌지 테마',
  minimal_black: '⚫ 미니멀 블랙 테마',
  classic_gold: '🏛️ 클래식 네이비·골드',
  corporate_slate: '🟦 비즈니스 다크블루',
  soft_blue: '💠 소프트 로열블루',
  emerald_trust: '🌿 에메랄드 포레스트',
  burgundy_rose: '🍷 프리미엄 버건디',
};

/**
 * The keys are stored in the saved quote as its quoteStage, so changing one would part the select
 * from quotes that are saved already. The labels may differ from them, as "보류/검토" does for 보류.
 */
const STAGES = { 상담중: '💬 상담중', 견적발송: '📨 견적발송', 계약확정: '✅ 계약확정', 보류: '⏸️ 보류/검토' };

/**
 * Typing goes into the draft through useField. What follows from a client's name waits for
 * onCommit, so that a short name on the way to a longer one doesn't fill in another client's
 * details.
 */
const ClientField = () => (
  <ClientInput placeholder="상호 입력 또는 선택" {...useField('client')} onCommit={onQsmClientInput} />
);

/**
 * The choice goes through chooseStudioVatMode and not straight into the field, unlike the other
 * selects of this form. The data attribute shows in the page whether the draft counts the mode as
 * chosen by hand: '1' if so, otherwise empty.
 */
const VatField = () => (
  <Select
    data-user-manual-vat={useField('userManualVat').value ? '1' : ''}
    options={VAT_MODES}
    value={useField('vatMode').value}
    onChange={chooseStudioVatMode}
  />
);

/** All that a quote needs besides its rows. */
const Recipient = () => (
  <div class="recipient">
    <Field id="qsm-client" label="거래처/수신처">
      <ClientField />
    </Field>
    <Field id="qsm-date" label="발행·작업 일자">
      <DateInput {...useField('date')} />
    </Field>
    <Field id="qsm-title" label="건명">
      <TextInput placeholder="비워 두면 품목으로 자동 작성" {...useField('title')} />
    </Field>
    <Field id="qsm-vat-mode" label="부가세">
      <VatField />
    </Field>
  </div>
);

/** Phones can't read the clipboard at a button's press, but they can paste into a row. */
function pasteCells(paste: ClipboardEvent) {
  const text = pastedText(paste);
  // Text without a tab or a line break is a plain word and goes into the cell as usual. A table is
  // first offered to appendPastedCells, and to tookUnreadTable only if that took nothing. The
  // browser's own paste is stopped once one of them has taken the text, or it would land in the
  // cell as well.
  if (/[\t\n]/.test(text) && (appendPastedCells(text) || tookUnreadTable(text))) paste.preventDefault();
}

/**
 * A paste into a cell bubbles up to this div, so one handler serves the cells of the present rows
 * and of those added later.
 */
const Rows = () => (
  <div onPaste={pasteCells}>
    <ItemRows editor={studioQuote} />
  </div>
);

/** Below the rows, where the next one comes. */
const RowSources = () => (
  <Stack gap={2} class="row-sources">
    <Toolbar>
      <SmallButton onClick={() => addQsmItemRow()}>➕ 빈 품목 줄 추가</SmallButton>
      <SmallButton onClick={pasteExcelIntoQsmStudio}>📊 엑셀 표 붙여넣기</SmallButton>
      <SmallButton onClick={() => captureDocument({ source: 'qsm' })}>
        📸 명세서·영수증 사진 OCR 자동입력
      </SmallButton>
      <SmallButton variant="ghost" onClick={clearQsmItems}>
        🗑️ 비우기
      </SmallButton>
      <Spacer />
      <Hint>품목명은 초성으로도 찾습니다 · ⭐ 별표 클릭 시 이 기기의 고정단가로 등록</Hint>
    </Toolbar>
    <Toolbar class="preset-bar">
      <span class="hint">{quietEmoji('⚡ 빠른 품목 추가:')}</span>
      <QuotePresetButtons id="qsm-preset-tags" onPick={triggerQsmPreset} />
    </Toolbar>
    <ClientChips mode="qsm" />
    <Region name="studio-form" />
  </Stack>
);

/** Filled in from the firm's records. */
function RecipientDetails() {
  // Empty fields are dropped before joining, so a manager and a phone number alone give two parts
  // with one dot between them. The business type has a field below but no place in this summary.
  const summary = useObservable(studioDraft, (form) =>
    [form.manager, form.bizNumber, form.phone, form.email, form.location].filter(Boolean).join(' · '),
  );
  // The summary is part of the title, so the details can be read without unfolding the fields.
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
          <BizNumberInput placeholder="000-00-00000" {...useField('bizNumber')} />
        </Field>
        <Field id="qsm-manager" label="대표자/담당자">
          <TextInput {...useField('manager')} />
        </Field>
        <Field id="qsm-email" label="세금계산서 이메일" span={2}>
          <EmailInput {...useField('email')} />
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
      <NamesakeNotice draft={studioDraft} follow={onQsmClientInput} />
      <SmallButton
        title="입력한 사업자번호·담당자·이메일·주소를 거래처 원장에 저장합니다"
        onClick={() => saveQsmClientToCrm(true)}
      >
        거래처 정보 저장
      </SmallButton>
    </Disclosure>
  );
}

/**
 * The two stages are separate fields. The category belongs to the work and goes into the title of
 * the job, as in "[시공/설치]", while the stage belongs to the saved quote. MemoTable gets the memo
 * and the VAT mode as values, and hands a table found in the memo to moveTableOfMemo.
 */
const Details = () => (
  <div class="studio-details">
    <Field id="qsm-memo" label="특이사항 메모 (견적서에 인쇄)">
      <TextArea
        rows={1}
        placeholder="품목 없이 금액만 적어도 계산됩니다 (예: 간판 120만)"
        {...useField('memo')}
      />
    </Field>
    <Field id="qsm-category" label="업무 단계">
      <Select options={STUDIO_STAGES} {...useField('category')} />
    </Field>
    <Field id="qsm-quote-stage" label="견적 보관함 진행 상태">
      <Select title="견적 보관함 진행 상태" options={STAGES} {...useField('stage')} />
    </Field>
    <Field id="qsm-theme" label="양식 테마">
      <Select options={THEMES} {...useField('theme')} />
    </Field>
    <MemoTable memo={useField('memo').value} vatMode={useField('vatMode').value} onMove={moveTableOfMemo} />
    <RecipientDetails />
  </div>
);

/** Its money is changed in the ledger's own form. */
function MoneyNotice() {
  // findLiveEvent is a plain lookup. Without this subscription the notice would miss a change that
  // reaches the job while the studio is open.
  useRows('cal_events');
  const job = findLiveEvent(useField('eventId').value);
  if (!job || !keepsItsMoney(job)) return null;
  return (
    <Notice tone="warn">
      이 전표의 금액과 품목은 여기서 바뀌지 않습니다. 장부의 전표 입력창에서 수정해 주세요.
    </Notice>
  );
}

/**
 * formerAgreedTotal works as the selector on the draft, and an empty or zero result means no
 * notice. Take a job agreed at 900,000 whose row says 1,000,000: once the row is changed to
 * 1,100,000, the rows count and the notice names the 900,000. After the next save it is gone.
 */
function AgreedNotice() {
  const agreed = useObservable(studioDraft, formerAgreedTotal);
  if (!agreed) return null;
  return (
    <Notice tone="warn">
      {`품목을 고쳐 합의 금액 ${formatWon(agreed)} 대신 품목 합계로 계산합니다. 할인이 그대로면 [할인] 줄을 추가해 주세요.`}
    </Notice>
  );
}

/**
 * Folding hides the body by a class and doesn't unmount it, so its fields keep their state and can
 * still be found by their ids. The two hidden inputs show which job and which saved quote the
 * draft is linked to. They stand outside the body.
 */
export function Studio() {
  const isCollapsed = useField('isCollapsed').value;
  return (
    <section class="studio">
      <input type="hidden" id="qsm-loaded-event-id" value={useField('eventId').value} />
      <input type="hidden" id="qsm-loaded-vault-id" value={useField('vaultId').value} />
      {isCollapsed && (
        <Toolbar>
          <h3>{quietEmoji('⚡ 3초 즉시 작성 스튜디오')}</h3>
          <UnfoldButton />
        </Toolbar>
      )}
      <Stack id="qsm-studio-body" class={isCollapsed ? 'hidden' : undefined}>
        <Recipient />
        <MoneyNotice />
        <div class="studio-items">
          <Rows />
        </div>
        <AgreedNotice />
        <RowSources />
        <Details />
      </Stack>
    </section>
  );
}
