/** The firm's main facts on the settings tab. */
import { holds } from '../core/user/desk';
import './profile.css';
import { getQuoteSupplierConfig } from '../books/profile';
import { userChanged } from '../core/app-events';
import { command } from '../core/command';
import { requireProvenFinance } from '../core/sync/transfer/owner';
import { showToast } from '../core/toast';
import { financePrompt, hasFinancePermission, requireFinance } from '../core/user/rights';
import { useUnsavedNotice } from '../shell/unsaved-notice';
import {
  Badge,
  BizNumberInput,
  Button,
  Card,
  createDraft,
  EmailInput,
  Field,
  FormGrid,
  Hint,
  ModalZoomSetting,
  Spacer,
  TextInput,
  Toolbar,
  useEmitter,
} from '../ui';
import { openQuoteSupplierModal, supplierFormSaved, trimmed } from './supplier-form';
import { PROFILE_PURPOSE, profileChanged, saveQuoteSupplierConfig } from './sync';

const FIELDS = [
  { id: 'cfg-sup-company', key: 'companyName', label: '🏢 상호 / 법인명 (공급자)' },
  { id: 'cfg-sup-bizno', key: 'bizNo', label: '🧾 사업자등록번호' },
  { id: 'cfg-sup-ceo', key: 'ceoName', label: '👤 대표자 성명' },
  { id: 'cfg-sup-tel', key: 'telFax', label: '📞 대표 전화 / 팩스' },
  { id: 'cfg-sup-email', key: 'email', label: '✉️ 세금계산서·견적 이메일' },
  { id: 'cfg-sup-addr', key: 'address', label: '📍 사업장 주소' },
  { id: 'cfg-sup-bank', key: 'bankAccount', label: '🏦 기본 입금계좌 안내 (견적·명세서 하단 자동표기)' },
] as const;
/**
 * Fields that aren't listed here fall back to TextInput.
 */
const INPUTS: { [key: string]: typeof TextInput } = { bizNo: BizNumberInput, email: EmailInput };
/**
 * Counts from the top of FIELDS, so order matters there: indexes 0 to 3 keep the normal width, and
 * the e-mail at index 4 and all after it take the full row.
 */
const SHORT_FIELDS = 4;

/** Only what the user has typed; the other fields follow the profile, which another device may change. */
const typed = createDraft<{ [K in (typeof FIELDS)[number]['key']]?: string }>({});

/**
 * With the draft empty, the card shows the stored profile again.
 */
const syncSettingsSupplierQuickForm = command('syncSettingsSupplierQuickForm', (): void => typed.reset());

/**
 * Puts the typed text in the desk's care and keeps it in step with the modal. Call it once at
 * start, as each call adds another listener.
 */
export function keepTypedProfile(): void {
  holds([typed.keep], { storedAs: 'firm-profile-card', name: '회사 정보', isUnsaved: typed.isDirty });
  // What the modal has changed is newer than what was typed here.
  supplierFormSaved.on(({ before, after }) => {
    // A typed field survives only if the modal left its stored value alone. With a name and an
    // account typed here, a modal save that changes the name keeps just the account.
    const kept = FIELDS.filter(({ key }) => key in typed.get() && before[key] === after[key]);
    const texts = Object.fromEntries(kept.map(({ key }) => [key, typed.get()[key]]));
    // The draft is emptied first, because set adds to what is there and would leave the dropped
    // fields in place.
    typed.reset();
    typed.set(texts);
  });
}

/**
 * Lays the trimmed typed fields over the profile as it is now, so fields that weren't touched keep
 * what another device may have changed. The draft is emptied only after the save has succeeded; a
 * refused save leaves the text on the card.
 */
const saveSettingsSupplierQuickForm = command('saveSettingsSupplierQuickForm', (): void => {
  if (!requireFinance(PROFILE_PURPOSE, () => saveSettingsSupplierQuickForm()) || !requireProvenFinance())
    return;
  if (!saveQuoteSupplierConfig({ ...getQuoteSupplierConfig(), ...trimmed(typed.get()) })) return;
  syncSettingsSupplierQuickForm();
  showToast('🏢 우리 회사(공급자) 기본 사업자정보 및 입금계좌가 저장되었습니다!', 'success');
});

/**
 * An empty source means that there is no picture, so the chip turns grey and shows the missing
 * text.
 */
const ImageChip = ({ source, present, missing }: { source: string; present: string; missing: string }) => (
  <Badge tone={source ? 'success' : 'muted'}>
    {source && <img src={source} alt="" />}
    {source ? present : missing}
  </Badge>
);

/**
 * Draws anew when the draft, the profile or the user changes; the last matters because the finance
 * right decides whether the inputs are read-only and which buttons appear.
 */
export function SupplierCard() {
  useEmitter(typed, profileChanged, userChanged);
  const mayEdit = hasFinancePermission();
  useUnsavedNotice(typed, '🏢 우리 회사 기본정보');
  // Typed text wins over the stored profile, field by field.
  const profile = { ...getQuoteSupplierConfig(), ...typed.get() };
  return (
    <Card
      id="settings-supplier-card"
      title="🏢 우리 회사(공급자) 기본 사업자정보 · 로고 · 직인(도장) & 글자크기 설정"
    >
      {!mayEdit && (
        <Hint>🔒 업체정보와 입금계좌는 대표·관리자 및 매출·견적 권한이 있는 직원만 바꿀 수 있습니다.</Hint>
      )}
      <FormGrid>
        {FIELDS.map(({ id, key, label }, index) => {
          const Input = INPUTS[key] ?? TextInput;
          return (
            <Field key={id} id={id} label={label} span={index >= SHORT_FIELDS ? 'full' : undefined}>
              <Input
                readOnly={!mayEdit}
                value={profile[key]}
                onChange={(text) => typed.set({ [key]: text })}
              />
            </Field>
          );
        })}
      </FormGrid>
      <Toolbar id="cfg-sup-preview-box">
        <ImageChip source={profile.logoDataUrl} present="로고 등록됨" missing="🖼️ 로고 미등록" />
        <ImageChip source={profile.stampDataUrl} present="직인(도장) 등록됨" missing="🔴 직인(도장) 미등록" />
      </Toolbar>
      <ModalZoomSetting />
      {mayEdit ? (
        <Toolbar>
          <Button onClick={openQuoteSupplierModal}>🏢 로고·직인(도장)·견적테마 상세 설정창 열기</Button>
          <Spacer />
          <Button variant="primary" onClick={saveSettingsSupplierQuickForm}>
            💾 우리 회사 기본정보 즉시 저장
          </Button>
        </Toolbar>
      ) : (
        <Toolbar>
          <Button onClick={() => financePrompt(PROFILE_PURPOSE)}>🔑 대표/관리자 권한 해제</Button>
        </Toolbar>
      )}
    </Card>
  );
}
