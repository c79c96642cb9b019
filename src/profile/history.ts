/** What the change history tells about the firm's profile: customers pay into the account that it names. */
import type { SupplierConfig } from '../books/profile';
import { recordAudit } from '../core/sync';

/**
 * The order of these keys is the order in which changes are told. A field without a label here,
 * such as defaultTheme, is neither compared nor recorded, so a change of theme alone leaves no
 * entry.
 */
const LABELS = {
  bankAccount: '입금계좌',
  companyName: '상호',
  bizNo: '사업자등록번호',
  ceoName: '대표자',
  address: '주소',
  telFax: '전화·팩스',
  email: '이메일',
  website: '홈페이지',
  authorName: '작성자',
  validPeriod: '유효기간',
  quotePrefix: '견적번호 접두어',
  defaultVatMode: '부가세 표기',
  footerGreeting: '인사말',
  noticeLines: '안내사항',
  logoDataUrl: '로고',
  stampDataUrl: '직인',
} as const satisfies Partial<Record<keyof SupplierConfig, string>>;
type Field = keyof typeof LABELS;

const isPicture = (field: Field) => field === 'logoDataUrl' || field === 'stampDataUrl';

/**
 * A picture goes into the history as the word '(이미지)' instead of its long data URL. An empty one
 * stays empty, so an entry still shows whether a picture was there.
 */
const excerpt = (profile: SupplierConfig, fields: readonly Field[]) =>
  Object.fromEntries(
    fields.map((field) => [field, isPicture(field) && profile[field] ? '(이미지)' : profile[field]]),
  );

const changedFields = (before: SupplierConfig, after: SupplierConfig) =>
  (Object.keys(LABELS) as Field[]).filter((field) => before[field] !== after[field]);

/**
 * The account shows its old and new text, the other fields only their labels: "입금계좌 '국민 1-1' → '신한
 * 2-2', 상호".
 */
export const tellProfileChange = (before: SupplierConfig, after: SupplierConfig): string =>
  changedFields(before, after)
    .map((field) =>
      field === 'bankAccount' ? `입금계좌 '${before[field]}' → '${after[field]}'` : LABELS[field],
    )
    .join(', ');

export function recordProfileChange(before: SupplierConfig, after: SupplierConfig): void {
  const changed = changedFields(before, after);
  if (!changed.length) return;
  const title = `업체정보 변경: ${tellProfileChange(before, after)}`;
  void recordAudit('UPDATE', 'system', 'profile', title, excerpt(before, changed), excerpt(after, changed));
}

/**
 * A reset has no state after it, so the entry holds the former value of every labelled field.
 */
export const recordProfileReset = (before: SupplierConfig) =>
  void recordAudit(
    'DELETE',
    'system',
    'profile',
    '업체정보·로고·도장 초기화',
    excerpt(before, Object.keys(LABELS) as Field[]),
  );
