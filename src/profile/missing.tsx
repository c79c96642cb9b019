/** What the firm's own papers still lack, above the forms that print them. */
import { getQuoteSupplierConfig } from '../books/profile';
import { Notice, quietEmoji, SmallButton, useEmitter } from '../ui';
import { openQuoteSupplierModal } from './supplier-form';
import { profileChanged } from './sync';

export function MissingDetails() {
  // The profile is read afresh at each drawing, so this subscription is what makes the notice
  // vanish once both details are saved.
  useEmitter(profileChanged);
  const { companyName, bankAccount } = getQuoteSupplierConfig();
  // An account of nothing but spaces counts as missing. Without a company name, the wider message
  // wins.
  if (companyName && bankAccount.trim()) return null;
  return (
    <Notice tone="warn" class="notice-with-action">
      <p>
        {quietEmoji(
          companyName
            ? '🏦 우리 회사 입금계좌가 아직 없어 문서에 계좌번호가 나오지 않습니다.'
            : '🏢 우리 회사 정보가 아직 없어 문서의 공급자 칸과 입금계좌가 비어 있습니다.',
        )}
      </p>
      <SmallButton onClick={openQuoteSupplierModal}>회사 정보 넣기</SmallButton>
    </Notice>
  );
}
