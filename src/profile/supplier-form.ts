/** The commands of the supplier modal. It edits a copy of the profile, which the save button stores. */

import { asVatMode } from '../books/documents/totals';
import { getDefaultQuoteSupplierConfig, getQuoteSupplierConfig, type SupplierConfig } from '../books/profile';
import { asThemeKey } from '../books/quotes/themes';
import { command } from '../core/command';
import { emitter } from '../core/emitter';
import { requireProvenFinance } from '../core/sync/transfer/owner';
import { showToast } from '../core/toast';
import { holds } from '../core/user/desk';
import { requireFinance } from '../core/user/rights';
import {
  closeModal,
  confirmAction,
  createDraft,
  readClipboardPicture,
  readPictures,
  showCustomInputModal,
  showModal,
} from '../ui';
import { generateAutoStampDataUrl, sealName } from './seal';
import { clearSupplierProfile, PROFILE_PURPOSE, saveQuoteSupplierConfig } from './sync';

export const SUPPLIER_MODAL_ID = 'quote-supplier-modal';
/**
 * Holds the defaults only until the modal is opened, which loads the stored profile into it.
 */
export const supplierDraft = createDraft(getDefaultQuoteSupplierConfig());
holds([supplierDraft.keep], { storedAs: 'firm-profile' });
/**
 * Fires only after the modal has been saved. It carries both states so that the settings card can
 * tell which fields have changed.
 */
export const supplierFormSaved = emitter<{ before: SupplierConfig; after: SupplierConfig }>();

export type SupplierImage = 'logo' | 'stamp';

const IMAGES = {
  logo: {
    field: 'logoDataUrl',
    maxDim: 600,
    chosen: '🖼️ 회사 로고 이미지가 적용되었습니다.',
    pasted: '📋 클립보드 이미지가 회사 로고로 설정되었습니다!',
  },
  stamp: {
    field: 'stampDataUrl',
    maxDim: 400,
    chosen: '🔴 직인/도장 이미지가 적용되었습니다.',
    pasted: '📋 클립보드 이미지가 직인/도장으로 설정되었습니다!',
  },
} as const;

/**
 * Any kind but 'logo' gives the seal, so the lookup can't come back undefined.
 */
const imageOf = (kind: SupplierImage) => IMAGES[kind === 'logo' ? 'logo' : 'stamp'];

/**
 * Turns every value into text, with null and undefined as '', so it suits only objects whose
 * fields are all text.
 */
export const trimmed = <T extends object>(texts: T) =>
  Object.fromEntries(Object.entries(texts).map(([key, text]) => [key, String(text ?? '').trim()])) as T;

/**
 * Loads the stored profile anew each time, which replaces whatever the draft held. Theme and VAT
 * mode pass through their own checks first, since the selects offer only fixed keys.
 */
export const openQuoteSupplierModal = command('openQuoteSupplierModal', (): void => {
  if (!requireFinance(PROFILE_PURPOSE, () => openQuoteSupplierModal()) || !requireProvenFinance()) return;
  const profile = getQuoteSupplierConfig();
  supplierDraft.reset({
    ...profile,
    defaultTheme: asThemeKey(profile.defaultTheme),
    defaultVatMode: asVatMode(profile.defaultVatMode),
  });
  showModal(SUPPLIER_MODAL_ID);
});

export const saveQuoteSupplierModalForm = command('saveQuoteSupplierModalForm', (): void => {
  // Read before the save, as the listeners of supplierFormSaved compare it with the new state.
  const before = getQuoteSupplierConfig();
  const defaults = getDefaultQuoteSupplierConfig();
  // A form that was left open must not bring back what another device has changed meanwhile.
  const after = { ...before, ...trimmed(supplierDraft.typed()) };
  // Runs after the trimming, so a period or prefix of mere spaces also falls back to its default.
  // Other fields may be saved empty.
  after.validPeriod ||= defaults.validPeriod;
  after.quotePrefix ||= defaults.quotePrefix;
  // On a refused save the modal stays open with all that was typed.
  if (!saveQuoteSupplierConfig(after)) return;
  closeModal(SUPPLIER_MODAL_ID);
  showToast('🏢 견적서 공급자 정보·로고·도장·테마 설정이 저장되었습니다!', 'success');
  supplierFormSaved.emit({ before, after });
});

/**
 * Checks the right before it asks, so nobody confirms a reset that would then be refused.
 */
export const resetQuoteSupplierConfigToDefault = command('resetQuoteSupplierConfigToDefault', async () => {
  if (!requireFinance('업체정보·로고·도장 초기화', resetQuoteSupplierConfigToDefault)) return;
  if (!requireProvenFinance()) return;
  const text =
    '업체정보·로고·도장을 모두 비우시겠습니까?\n함께 쓰는 모든 PC·휴대폰의 견적서와 거래명세서에서도 사라집니다.';
  if (!(await confirmAction({ text, danger: true }))) return;
  const outcome = clearSupplierProfile();
  // The form is loaded again without waiting for the outcome; only the toast waits, and it stays
  // away if clearing has failed.
  openQuoteSupplierModal();
  if ((await outcome) !== 'failed')
    showToast('🗑️ 업체정보·로고·도장 설정이 초기 상태(빈칸)로 비워졌습니다.', 'info');
});

/**
 * Changes the draft alone, so the picture reaches the papers only with the save button. If no
 * picture could be read, the draft keeps the one it had.
 */
async function takeImage(kind: SupplierImage, source: Blob | string, from: 'chosen' | 'pasted') {
  const image = imageOf(kind);
  const [picture] = await readPictures([source], image.maxDim);
  if (!picture) return;
  supplierDraft.set({ [image.field]: picture });
  showToast(image[from], 'success');
}

export const takePastedSupplierImage = (kind: SupplierImage, picture: Blob | string) =>
  takeImage(kind, picture, 'pasted');

const fileChangeCommand = (name: string, kind: SupplierImage) =>
  command(name, async (source: Event | HTMLInputElement): Promise<void> => {
    // Takes either the change event or the input element itself.
    const input = (source instanceof Event ? source.target : source) as HTMLInputElement;
    const file = input.files?.[0];
    // Emptying the input lets the same file be chosen twice in a row, as the browser fires no
    // change event for an equal choice. The file must be taken out first, because this clears the
    // list.
    input.value = '';
    if (file) await takeImage(kind, file, 'chosen');
  });

export const onQuoteSupplierLogoFileChange = fileChangeCommand('onQuoteSupplierLogoFileChange', 'logo');
export const onQuoteSupplierStampFileChange = fileChangeCommand('onQuoteSupplierStampFileChange', 'stamp');

export const pasteQuoteSupplierImage = command('pasteQuoteSupplierImage', async (kind: SupplierImage) => {
  const picture = await readClipboardPicture();
  if (picture) return takePastedSupplierImage(kind, picture);
  showToast(
    '클립보드에 복사된 이미지가 없습니다. 로고나 도장 이미지를 캡처(Win+Shift+S)한 뒤 눌러주세요.',
    'warn',
  );
});

/**
 * Empties the picture in the draft; the stored one stays until the form is saved.
 */
export const clearQuoteSupplierImage = command('clearQuoteSupplierImage', (kind: SupplierImage): void =>
  supplierDraft.set({ [imageOf(kind).field]: '' }),
);

/**
 * The name of the last seal drawn, by which a second press is recognised. It outlives the modal,
 * but not a reload of the page.
 */
let lastAutoStampSeed = '';

/** On the papers at once where the firm had no seal; the one that it had goes only when the form is saved. */
function drawSeal(name: string, done: string): void {
  lastAutoStampSeed = name;
  const stampDataUrl = generateAutoStampDataUrl(name);
  const profile = getQuoteSupplierConfig();
  // The origin 'drawn' marks a seal that this form has stored itself, so drawing again may replace
  // it directly. Any other stored seal is left alone until the user saves.
  if (profile.stampDataUrl && supplierDraft.originOf('stampDataUrl') !== 'drawn') {
    supplierDraft.set({ stampDataUrl });
    showToast(
      `🔴 [${name}] 전자 사각 직인을 만들었습니다. 아래 [저장]을 눌러야 지금 도장을 대신합니다. (문구를 바꾸려면 버튼을 한 번 더 누르세요)`,
      'success',
    );
    return;
  }
  const isStored = saveQuoteSupplierConfig({ ...profile, stampDataUrl });
  // If the device refused the save, the seal counts as the user's own unsaved change instead of
  // one already stored.
  supplierDraft.set({ stampDataUrl }, isStored ? 'drawn' : 'user');
  if (isStored) showToast(`🔴 [${name}] 전자 사각 직인이 ${done}`, 'success');
}

/** The first press draws the seal from the name in the form; a second one asks what it should say. */
export const generateElectronicStampForQuote = command('generateElectronicStampForQuote', async () => {
  const { ceoName, authorName, companyName, stampDataUrl } = trimmed(supplierDraft.get());
  // The first filled field of the three gives the name, without title and spaces: '대표 김한빛' becomes
  // '김한빛'.
  const name = sealName(ceoName || authorName || companyName);
  // Draws without asking if the form has no seal, or if its last one came from another name. With
  // no name at all, the question below is the only way.
  if (name && (!stampDataUrl || lastAutoStampSeed !== name))
    return drawSeal(name, '즉시 생성·적용되었습니다! (문구를 바꾸려면 버튼을 한 번 더 누르세요)');
  const answer = await showCustomInputModal(
    '🔴 전자 사각 직인(도장) 자동 생성',
    '도장에 새길 성함 또는 상호(2~4글자)를 입력하면 실시간으로 미리보기가 표시됩니다.\n(3글자 성함 입력 시 끝에 자동으로 "인"이 붙습니다)',
    name || '홍길동',
    { isStampPreview: true },
  );
  const wording = answer?.trim();
  // A cancelled or blank answer changes nothing.
  if (!wording) return;
  // Fills an empty representative's name with the wording, so the next press starts from it. A
  // name already typed is left as it is.
  if (!ceoName) supplierDraft.set({ ceoName: wording });
  drawSeal(wording, '생성·적용되었습니다!');
});
