/** The bar under the studio, which nothing scrolls behind: the sum, and where the document goes. */
import { getEventLedgerNums } from '../../books/rules/ledger/event-figures';
import { ActionMenu, Button, type Option, Select, useObservable, useRows } from '../../ui';
import { saveQsmToQuoteVault } from '../vault/commands';
import { findSavedQuote, vaultDataOf } from '../vault/saved-quote';
import { type StudioPayment, studioDraft, studioTotalLabel } from './draft';
import { findLiveEvent } from './form-of';
import { foldItem } from './mode';
import { beginDocument } from './open';
import { copyFromQsmStudioKakao, copyFromQsmStudioTax, printFromQsmStudio } from './outputs';
import { saveQsmStudioToCalendar } from './save';
import { useField } from './use-field';

/**
 * PaymentSelect swaps the first entry for another label and keeps the rest by slice(1), so 'none'
 * has to stay at the top.
 */
const PAYMENTS: Option<StudioPayment>[] = [
  { value: 'none', label: '📐 견적/청구전' },
  { value: 'unpaid', label: '🚨 미수금(청구)' },
  { value: 'billed', label: '🧾 청구완료' },
  { value: 'paid', label: '✅ 수금완료(완납)' },
];

/** States that the books know and nobody chooses here. "None" leaves the job as it is, so it shows them. */
const OTHER_STATES: Partial<Record<string, string>> = {
  partial: '🌓 부분입금',
  expense: '💸 지출/매입 내역',
};

/**
 * Shows the payment choice of the draft. The status that the books work out for the linked job is
 * looked up in OTHER_STATES. For a partly paid job the first option then reads "부분입금" but still
 * has the value 'none', so a save that leaves it alone changes no payment. Without a match, the
 * plain list is used.
 */
function PaymentSelect() {
  const label = OTHER_STATES[getEventLedgerNums(findLiveEvent(useField('eventId').value)).status];
  return (
    <Select
      id="qsm-payment-status"
      title="수금 상태"
      aria-label="수금 상태"
      options={label ? [{ value: 'none', label }, ...PAYMENTS.slice(1)] : PAYMENTS}
      {...useField('paymentStatus')}
    />
  );
}

/**
 * The subscription's result isn't used. It is there for the redraw, because studioTotalLabel()
 * takes no argument and nothing else here would tell this component that the draft has changed.
 */
function Total() {
  useObservable(studioDraft);
  const { before, total, after } = studioTotalLabel();
  return (
    <p id="qsm-total-summary">
      {before && <small>{before}</small>}
      <strong>{total}</strong>
      {after && <small>{after}</small>}
    </p>
  );
}

export function StudioBar() {
  // The two lookups below are plain calls on the stored rows. This subscription draws the bar
  // again when a row changes, which keeps the version number and the label of the vault button
  // current.
  useRows('cal_events');
  const quote = findSavedQuote(useField('vaultId').value);
  const job = findLiveEvent(useField('eventId').value);
  const isCollapsed = useField('isCollapsed').value;
  // Used while no saved quote is linked. Beside a linked job the label speaks of a separate save,
  // as the quote is stored next to that job. With a linked quote of version 3, the button reads v4
  // instead.
  const firstSave = job ? '📥 견적 보관함 별도저장' : '📥 견적 보관함 저장';
  return (
    <>
      <Total />
      <PaymentSelect />
      <Button onClick={() => printFromQsmStudio('quote')}>📄 A4 견적서 인쇄/PDF</Button>
      <Button
        id="btn-qsm-save-vault"
        title="달력 일정을 어지럽히지 않고 아래 [저장된 견적 보관함]에 버전별(v1, v2...)로 깔끔하게 저장합니다"
        onClick={() => saveQsmToQuoteVault()}
      >
        {quote ? `📥 보관함 수정저장 (v${vaultDataOf(quote).version + 1})` : firstSave}
      </Button>
      <Button id="btn-qsm-save-calendar" variant="primary" onClick={saveQsmStudioToCalendar}>
        💾 달력·장부에 저장
      </Button>
      <ActionMenu
        class="studio-more"
        items={[
          { label: '🧾 A4 거래명세서 인쇄/PDF', onClick: () => printFromQsmStudio('statement') },
          { id: 'btn-qsm-copy-kakao', label: '💬 카톡 복사', onClick: () => copyFromQsmStudioKakao() },
          { id: 'btn-qsm-copy-tax', label: '🏛️ 홈택스 복사', onClick: () => copyFromQsmStudioTax() },
          '📤 파일로 공유',
          { label: '💬 견적 카톡PDF', onClick: () => printFromQsmStudio('quote', 'kakao_pdf') },
          { label: '🖼️ 견적 이미지복사', onClick: () => printFromQsmStudio('quote', 'image') },
          { label: '💬 명세서 카톡PDF', onClick: () => printFromQsmStudio('statement', 'kakao_pdf') },
          '-',
          quote && {
            id: 'btn-qsm-save-vault-new',
            label: '➕ 새 견적 별도저장',
            title: '불러온 견적을 덮어쓰지 않고 새로운 견적번호(v1)로 별도 저장합니다',
            // The argument true asks for a new quote in place of a further version of the loaded
            // one. The entry is in the menu only while a saved quote is linked, since without one
            // the plain save makes a new quote anyway.
            onClick: () => saveQsmToQuoteVault(true),
          },
          { label: '↺ 입력창 비우기(새 문서)', onClick: () => beginDocument(true) },
          !isCollapsed && foldItem,
        ]}
      />
    </>
  );
}
