/*
 * Draws the form in which the firm's details, logo, seal and paper design are edited. Every input
 * is bound to the shared supplierDraft, and the buttons call commands that change that draft or
 * store it, so the components keep no profile data of their own. A change to the draft draws the
 * form again, which is how a chosen, pasted or generated picture reaches its preview. Nothing
 * typed here is stored until the save button is pressed; a first generated seal is the exception.
 */
import './profile.css';
import type { ComponentChildren } from 'preact';
import { useRef } from 'preact/hooks';
import type { SupplierConfig } from '../books/profile';
import type { ThemeKey } from '../books/quotes/themes';
import {
  BizNumberInput,
  Button,
  CloseButton,
  EmailInput,
  Field,
  FormGrid,
  Modal,
  ModalContent,
  quietEmoji,
  Select,
  SmallButton,
  Spacer,
  TextArea,
  TextInput,
  Toolbar,
  useObservable,
  usePictureIntake,
} from '../ui';
import {
  clearQuoteSupplierImage,
  generateElectronicStampForQuote,
  onQuoteSupplierLogoFileChange,
  onQuoteSupplierStampFileChange,
  pasteQuoteSupplierImage,
  resetQuoteSupplierConfigToDefault,
  SUPPLIER_MODAL_ID,
  type SupplierImage,
  saveQuoteSupplierModalForm,
  supplierDraft,
  takePastedSupplierImage,
} from './supplier-form';

/**
 * The type demands a label for each theme key, so a new theme doesn't compile until it is named
 * here. The order of the entries is the order written for the choices.
 */
const THEME_LABELS: Record<ThemeKey, string> = {
  orange: '🟧 테마 1 : 모던 오렌지 포인트 (깔끔한 표준형)',
  minimal_black: '⬛ 테마 2 : 미니멀 블랙 & 화이트 (심플 모노톤)',
  classic_gold: '🏛️ 테마 3 : 클래식 네이비 & 골드 (품격 명조체)',
  corporate_slate: '🟦 테마 4 : 비즈니스 다크블루 실선 (정통 기업형)',
  soft_blue: '💎 테마 5 : 소프트 로열블루 라운드 (스마트 블루)',
  emerald_trust: '🌿 테마 6 : 에메랄드 포레스트 그린',
  burgundy_rose: '🍷 테마 7 : 프리미엄 버건디 와인',
};

/**
 * The keys are what the profile stores as defaultVatMode; the texts are only shown, so they can be
 * reworded without touching saved profiles.
 */
const VAT_MODES = {
  exclusive: '➕ 부가세 별도 (품목합계 + 부가세 10% 별도가산)',
  inclusive: '✅ 부가세 포함 (합계금액 내 공급가·부가세 10% 자동분리)',
  none: '➖ 부가세 미적용 (부가세 0원 표기)',
};

/**
 * The two boxes differ only in these texts and in the command that takes the chosen file. Each
 * command already knows its kind, so the input can hand over its bare change event.
 */
const IMAGE_BOXES = {
  logo: {
    title: '🖼️ 회사/업체 로고 이미지 (우측 상단 표기)',
    empty: '로고 이미지 없음 (파일선택 또는 Ctrl+V)',
    choose: '📁 파일선택',
    onFile: onQuoteSupplierLogoFileChange,
  },
  stamp: {
    title: '🔴 확인 / 직인 도장 이미지 (하단 날인)',
    empty: '도장 이미지 없음',
    choose: '📁 도장첨부',
    onFile: onQuoteSupplierStampFileChange,
  },
};

/**
 * One picture with its preview and buttons. The data-kind on the outer element is what a paste
 * looks for to tell the seal from the logo, and the preview's tabIndex of -1 lets a click give it
 * the focus without adding a stop for the Tab key.
 */
function ImageBox({
  kind,
  source,
  children,
}: {
  kind: SupplierImage;
  /**
   * A data URL, or '' for no picture, in which case the box shows its empty text.
   */
  source: string;
  /**
   * Extra buttons, placed between paste and clear; the seal's box uses this for its generator.
   */
  children?: ComponentChildren;
}) {
  const { title, empty, choose, onFile } = IMAGE_BOXES[kind];
  // The file input is hidden, so the visible button opens the file dialog by clicking it through
  // this ref.
  const input = useRef<HTMLInputElement>(null);
  return (
    <div class="supplier-image" data-kind={kind}>
      <b>{quietEmoji(title)}</b>
      <div id={`qs-${kind}-preview-box`} class="supplier-preview" tabIndex={-1}>
        {source ? <img src={source} alt={kind === 'logo' ? '로고' : '직인'} /> : empty}
      </div>
      <input ref={input} id={`qs-${kind}-file-input`} type="file" accept="image/*" hidden onChange={onFile} />
      <Toolbar>
        <SmallButton onClick={() => input.current!.click()}>{choose}</SmallButton>
        <SmallButton onClick={() => pasteQuoteSupplierImage(kind)}>📋 붙여넣기</SmallButton>
        {children}
        <SmallButton variant="ghost" onClick={() => clearQuoteSupplierImage(kind)}>
          ✕ 비우기
        </SmallButton>
      </Toolbar>
    </div>
  );
}

/** Ctrl+V with a picture sets the logo, or the seal while the focus is in the seal's box. */
const takePasted = ([picture]: File[]) =>
  takePastedSupplierImage(
    document.activeElement?.closest('[data-kind="stamp"]') ? 'stamp' : 'logo',
    picture!,
  );

/**
 * Lives inside the modal and takes pasted pictures through takePasted.
 */
function SupplierForm() {
  // The subscription keeps the previews current, and also the author's placeholder, which shows
  // the representative's name as it is being typed.
  const profile = useObservable(supplierDraft);
  usePictureIntake(takePasted);
  // A plain function that returns markup, not a component. A component defined in here would be a
  // new type at every drawing, and its input would be rebuilt and lose the focus. The VAT mode is
  // excluded because it has fixed choices and needs a Select.
  const text = (
    id: string,
    key: Exclude<keyof SupplierConfig, 'defaultVatMode'>,
    label: string,
    span?: 2 | 3,
  ) => (
    <Field id={id} label={label} span={span}>
      <TextInput {...supplierDraft.bind(key)} />
    </Field>
  );
  // The six columns are shared out by span: two fields of 3 or three fields of 2 fill a row, and
  // 'full' takes a whole one.
  return (
    <ModalContent
      title="🏢 견적서 공급자 정보 · 회사 로고 · 직인/도장 · 디자인 테마 설정"
      footer={
        <>
          <Button variant="ghost" onClick={resetQuoteSupplierConfigToDefault}>
            ↺ 초기 기본값으로 초기화
          </Button>
          <Spacer />
          <CloseButton />
          <Button variant="primary" onClick={saveQuoteSupplierModalForm}>
            💾 업체정보·로고·도장 저장
          </Button>
        </>
      }
    >
      <div class="supplier-images">
        <ImageBox kind="logo" source={profile.logoDataUrl} />
        <ImageBox kind="stamp" source={profile.stampDataUrl}>
          <SmallButton onClick={generateElectronicStampForQuote}>🔴 전자도장 자동생성</SmallButton>
        </ImageBox>
      </div>
      <FormGrid columns={6}>
        <Field id="qs-default-theme" label="선호 견적서 디자인 테마 (7종)" span={3}>
          <Select options={THEME_LABELS} {...supplierDraft.bind('defaultTheme')} />
        </Field>
        <Field id="qs-default-vat-mode" label="기본 부가세(VAT) 표기 방식" span={3}>
          <Select options={VAT_MODES} {...supplierDraft.bind('defaultVatMode')} />
        </Field>
        {text('qs-company-name', 'companyName', '🏢 상호 / 회사명 (영문·한글)', 2)}
        <Field id="qs-biz-no" label="🧾 사업자등록번호" span={2}>
          <BizNumberInput {...supplierDraft.bind('bizNo')} />
        </Field>
        {text('qs-ceo-name', 'ceoName', '👤 대표자 표기', 2)}
        {text('qs-address', 'address', '📍 사업장 주소', 3)}
        {text('qs-tel-fax', 'telFax', '📞 전화 / 팩스 (TEL · FAX)', 3)}
        <Field id="qs-email" label="✉️ 이메일 (E-mail)" span={2}>
          <EmailInput {...supplierDraft.bind('email')} />
        </Field>
        {text('qs-website', 'website', '🌐 홈페이지 / 웹 주소 (Web)', 2)}
        <Field id="qs-author-name" label="✍️ 하단 작성자란 표기 이름" span={2}>
          <TextInput
            {...supplierDraft.bind('authorName')}
            placeholder={profile.ceoName || '비우면 대표자 이름'}
          />
        </Field>
        <Field id="qs-quote-prefix" label="🔢 견적번호 접두어 & 유효기간" span={3}>
          <TextInput {...supplierDraft.bind('quotePrefix')} />
          <TextInput id="qs-valid-period" aria-label="유효기간" {...supplierDraft.bind('validPeriod')} />
        </Field>
        {text('qs-bank-account', 'bankAccount', '🏦 하단 입금계좌 안내 문구', 3)}
        <Field id="qs-footer-greeting" label="💝 최하단 감사 인사말" span="full">
          <TextInput {...supplierDraft.bind('footerGreeting')} />
        </Field>
        <Field
          id="qs-notice-lines"
          label="📌 기타 안내사항 기본 문구 (줄바꿈으로 구분 — 1번 줄은 부가세 옵션에 따라 자동 전환 가능)"
          span="full"
        >
          <TextArea rows={4} {...supplierDraft.bind('noticeLines')} />
        </Field>
      </FormGrid>
    </ModalContent>
  );
}

/**
 * Receives isDirty as a function, so the modal can ask for the state at the moment of closing and
 * have unsaved changes confirmed first.
 */
export const SupplierModal = () => (
  <Modal id={SUPPLIER_MODAL_ID} size="lg" class="supplier-modal" hasChanges={supplierDraft.isDirty}>
    <SupplierForm />
  </Modal>
);
