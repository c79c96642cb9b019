/*
 * Renders the party editor, a modal whose inputs are bound by field key to one shared draft, so
 * the components keep no copies of the values. The body reads from that draft the name the party
 * was opened with, and puts the registration card beside the card of bookkeeping defaults, under
 * the number, display name and role. Confirming hands over to the save command, and cancelling
 * closes the modal by its id. The option tables pair stored values with the labels that users
 * read.
 */
import { PAYMENT_METHODS } from '../../korean/money/payment-methods';
import { BookInput } from '../../smartinput/lists/party-list';
import {
  BizNumberInput,
  Button,
  Card,
  Columns,
  closeModal,
  EmailInput,
  Field,
  FormGrid,
  Modal,
  ModalContent,
  Select,
  TextArea,
  TextInput,
  useObservable,
} from '../../ui';
import { isSalesSideShown } from '../view-state';
import { partyDraft as draft, PARTY_MODAL, saveErpPartyModal } from './editor-commands';

/**
 * The keys are stored and compared elsewhere: completing the form tests for 'sales' when it fits
 * the credit book, and saving gives 'purchase' the grade 'partner'. Only the labels can change
 * freely.
 */
const ROLES = {
  sales: '💰 매출처 (고객 · 납품/시공)',
  purchase: '📦 매입처 (자재 · 외주 · 크레인)',
  other: '🏢 기타거래처',
};

/**
 * By these labels, a price of 110,000 contains 10,000 of VAT under the first rule, gets 11,000 on
 * top under the second, and carries none under the third.
 */
const VAT_RULES = {
  inclusive: '✅ 부가세 포함 — 합계에서 세액 10% 자동 역산',
  exclusive: '➕ 세액 별도 — 공급가 + 부가세 10% 별도 가산',
  none: '🚫 세금 미적용 — 세금계산서 미처리 (세액 0원 기장)',
};

/**
 * A plain string is both value and label. Payment methods are stored with the suffix 거래, except
 * 계좌이체, so a stored value doesn't equal its entry in PAYMENT_METHODS otherwise.
 */
const TRADE_METHODS = [
  '외상거래',
  { value: '세금계산서', label: '세금계산서 발행' },
  ...PAYMENT_METHODS.map((method) => (method === '계좌이체' ? method : `${method}거래`)),
];

/**
 * A closed party is a third value of the same field, so it can't also be set to print or hide its
 * balance.
 */
const BALANCE_REPORTS = { print: '출력 (원장 잔액 표시)', hide: '안함', closed: '거래종료' };

/**
 * The other names are a single text here, which saving splits into a list. Some gaps are filled
 * later: an empty contact takes the owner on completion, and an empty phone takes the mobile
 * number on saving.
 */
const Registration = () => (
  <Card title="🏢 사업자 등록 정보">
    <FormGrid>
      <Field id="erp-p-name" label="거래처명 (상호)" required span="full">
        <TextInput {...draft.bind('name')} autofocus />
      </Field>
      <Field
        id="erp-p-spellings"
        label="다른 이름"
        span="full"
        hint="제목·전표에 이렇게 적어도 이 거래처로 알아듣습니다. 다른 곳이면 지워 주세요."
      >
        <TextInput {...draft.bind('spellings')} placeholder="예: 한결치과의원, 한결치과 본점" />
      </Field>
      <Field id="erp-p-bizno" label="사업자등록번호">
        <BizNumberInput {...draft.bind('bizNumber')} placeholder="000-00-00000" />
      </Field>
      <Field id="erp-p-ceo" label="대표자">
        <TextInput {...draft.bind('ceo')} />
      </Field>
      <Field id="erp-p-biztype" label="업 태">
        <TextInput {...draft.bind('bizType')} placeholder="예: 제조·도소매" />
      </Field>
      <Field id="erp-p-bizitem" label="종 목">
        <TextInput {...draft.bind('bizItem')} placeholder="예: 간판자재·광고물" />
      </Field>
      <Field id="erp-p-address" label="사업장 주소" span="full">
        <TextInput {...draft.bind('location')} />
      </Field>
      <Field id="erp-p-phone1" label="전화1">
        <TextInput type="tel" {...draft.bind('phone')} />
      </Field>
      <Field id="erp-p-mobile" label="핸드폰">
        <TextInput type="tel" {...draft.bind('mobile')} />
      </Field>
      <Field id="erp-p-fax" label="팩 스">
        <TextInput type="tel" {...draft.bind('fax')} />
      </Field>
      <Field id="erp-p-manager" label="담당자">
        <TextInput {...draft.bind('manager')} />
      </Field>
      <Field id="erp-p-email" label="E-메일 (세금계산서용)" span="full">
        <EmailInput {...draft.bind('email')} />
      </Field>
    </FormGrid>
  </Card>
);

/**
 * The book input follows the side that the ledger shows, while the role can still change in the
 * editor, so completing the form fits the book to the chosen role.
 */
const Defaults = () => (
  <Card title="🧾 계산서 · 부가세 · 결제 기본 설정">
    <FormGrid>
      <Field
        id="erp-p-vat-calc"
        label="⭐ 입출고시 부가세(세금) 계산 여부"
        span="full"
        hint="이 거래처의 전표는 이 설정에 따라 부가세 10%가 자동 계산되거나 세액 0원으로 기장됩니다."
      >
        <Select {...draft.bind('vatCalc')} options={VAT_RULES} />
      </Field>
      <Field id="erp-p-trade-method" label="주된 거래 방식">
        <Select {...draft.bind('tradeMethod')} options={TRADE_METHODS} />
      </Field>
      <Field id="erp-p-ledger-book" label="주 결제 장부">
        <BookInput
          isSales={isSalesSideShown()}
          {...draft.bind('ledgerBook')}
          placeholder="예: 기업은행 / 외상매출"
        />
      </Field>
      <Field id="erp-p-bank" label="🏦 계좌번호 / 입금메모" span="full">
        <TextInput {...draft.bind('bankAccount')} />
      </Field>
      <Field id="erp-p-balance-report" label="보고서 잔액 출력" span="full">
        <Select {...draft.bind('balanceReport')} options={BALANCE_REPORTS} />
      </Field>
      <Field id="erp-p-memo" label="비 고" span="full">
        <TextArea {...draft.bind('memo')} rows={6} placeholder="거래 조건 · 월말결제일 등 메모" />
      </Field>
    </FormGrid>
  </Card>
);

/**
 * An empty former name means a new party and selects the other title. No visible input is bound to
 * it, so it keeps the opening name while the user edits the name, and saving compares the two to
 * detect a rename.
 */
function PartyEditor() {
  const { formerName } = useObservable(draft);
  return (
    <ModalContent
      title={
        formerName ? `📒 [${formerName}] 장부 수정 및 세무 설정` : '📒 거래처 원장 · 장부 추가 및 세무 설정'
      }
      footer={
        <>
          <Button onClick={() => closeModal(PARTY_MODAL)}>취소</Button>
          <Button variant="primary" onClick={() => saveErpPartyModal()}>
            ✅ 확인 (장부 저장)
          </Button>
        </>
      }
    >
      <input type="hidden" id="erp-p-orig-name" value={formerName} />
      <FormGrid columns={5}>
        <Field id="erp-p-code" label="장부번호">
          <TextInput {...draft.bind('code')} placeholder="1555" />
        </Field>
        <Field id="erp-p-book-name" label="장부명 (표시명)" span={2}>
          <TextInput {...draft.bind('bookName')} placeholder="비워두면 거래처명과 동일" />
        </Field>
        <Field id="erp-p-role" label="거래처 구분" required span={2}>
          <Select {...draft.bind('role')} options={ROLES} />
        </Field>
      </FormGrid>
      <Columns>
        <Registration />
        <Defaults />
      </Columns>
    </ModalContent>
  );
}

export const PartyModal = () => (
  <Modal id={PARTY_MODAL} size="lg" hasChanges={draft.isDirty}>
    <PartyEditor />
  </Modal>
);
