/** The firm's profile in a backup: papers name its account, and bear its seal and logo. */

import {
  getQuoteSupplierConfig,
  hasQuoteSupplierMeaningfulData as isMeaningful,
  profileIn,
  type SupplierConfig,
} from '../books/profile';
import type { Memo } from '../core/types';
import { instant } from '../core/values/dates';
import { saveQuoteSupplierConfig } from '../profile/sync';
import type { Way } from './arriving';

export function profileOf(memos: readonly Memo[]): SupplierConfig | undefined {
  const profile = profileIn(memos)?.cfg;
  return profile && isMeaningful(profile) ? profile : undefined;
}

const isSameProfile = (a: SupplierConfig, b: SupplierConfig) =>
  (Object.keys(a) as (keyof SupplierConfig)[]).every(
    (key) => key === 'updatedAt' || (a[key] ?? '') === (b[key] ?? ''),
  );

/** The later of the two, with its empty fields filled from the earlier one. */
function combined(own: SupplierConfig, copy: SupplierConfig): SupplierConfig {
  const isOwnLater = isMeaningful(own) && instant(own.updatedAt) >= instant(copy.updatedAt);
  const [former, later] = isOwnLater ? [copy, own] : [own, copy];
  return { ...former, ...Object.fromEntries(Object.entries(later).filter(([, value]) => value)) };
}

/** A restore brings the firm's own profile back as it was then; a merge takes the later one. */
export function restoreProfile(memos: readonly Memo[], way: Way): void {
  const copy = profileOf(memos);
  const own = getQuoteSupplierConfig();
  if (!copy) return;
  const profile = way === 'merge' ? combined(own, copy) : copy;
  if (!isSameProfile(profile, own)) saveQuoteSupplierConfig(profile, { at: instant(profile.updatedAt) });
}
