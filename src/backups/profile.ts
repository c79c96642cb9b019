/** The firm's profile in a backup: papers name its account, and bear its seal and logo. */

import {
  getQuoteSupplierConfig,
  hasQuoteSupplierMeaningfulData as isMeaningful,
  profileIn,
  SUPPLIER_MEMO_SCOPE,
  type SupplierConfig,
} from '../books/profile';
import { isSettingsRow } from '../core/device/stored';
import { showToast } from '../core/toast';
import type { Memo } from '../core/types';
import { instant } from '../core/values/dates';
import { saveQuoteSupplierConfig } from '../profile/sync';

/** Without the firm's profile, which `restoreProfile` brings back; of another firm's backup, without any settings. */
export function withoutSettings<T extends { memos?: Memo[] }>(lists: T, areOurs: boolean): T {
  const isLeftOut = (memo: Memo) => (areOurs ? memo.scope === SUPPLIER_MEMO_SCOPE : isSettingsRow(memo));
  return lists.memos ? { ...lists, memos: lists.memos.filter((memo) => !isLeftOut(memo)) } : lists;
}

const isSameProfile = (a: SupplierConfig, b: SupplierConfig) =>
  (Object.keys(a) as (keyof SupplierConfig)[]).every(
    (key) => key === 'updatedAt' || (a[key] ?? '') === (b[key] ?? ''),
  );

const isEarlier = (a: SupplierConfig, b: SupplierConfig) => instant(a.updatedAt) < instant(b.updatedAt);

/** The later of the two, with its empty fields filled from the earlier one. */
function combined(own: SupplierConfig, copy: SupplierConfig): SupplierConfig {
  const [former, later] = isEarlier(copy, own) ? [copy, own] : [own, copy];
  return { ...former, ...Object.fromEntries(Object.entries(later).filter(([, value]) => value)) };
}

/**
 * Of the same firm's backup a restore brings the profile back as it was then, and a merge only adds to it. Another
 * firm's comes in where there is nothing yet.
 */
export function restoreProfile(
  memos: readonly Memo[],
  from: { isOwnFirm: boolean; isNewCalendar: boolean; isMerge: boolean },
): void {
  const copy = profileIn(memos)?.cfg;
  const own = getQuoteSupplierConfig();
  if (!copy || !isMeaningful(copy) || isSameProfile(copy, own)) return;
  const isForHere = from.isOwnFirm || (!isMeaningful(own) && (from.isNewCalendar || !from.isMerge));
  if (!isForHere) {
    const name = copy.companyName ? `'${copy.companyName}'의 ` : '';
    showToast(`백업에 있는 ${name}업체정보·계좌·도장은 가져오지 않았습니다.`, 'info');
    return;
  }
  const profile = from.isMerge ? combined(own, copy) : copy;
  if (!isSameProfile(profile, own)) saveQuoteSupplierConfig(profile);
}
