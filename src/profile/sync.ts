/** Saves the firm's profile, and keeps this device's copy and the workspace's memo row alike. */

import {
  getCloudSupplierConfigFromMemos,
  getQuoteSupplierConfig,
  hasQuoteSupplierMeaningfulData as isMeaningful,
  memoTime,
  QUOTE_SUPPLIER_STORAGE_KEY,
  readLocalProfile,
  SUPPLIER_MEMO_SCOPE,
  type SupplierConfig,
  supplierMemos,
  writeLocalProfile,
} from '../books/profile';
import { command } from '../core/command';
import { changeRows, type SaveOutcome } from '../core/data/rows';
import { saveSettingsRow } from '../core/data/settings-row';
import { removeLocal } from '../core/device/local-storage';
import { emitter } from '../core/emitter';
import { refuse } from '../core/refuse';
import { state } from '../core/state';
import { hasProvenFinance } from '../core/sync/transfer/owner';
import { requireFinance } from '../core/user/rights';
import { instant, now } from '../core/values/dates';
import { uuidFromText } from '../core/values/ids';
import { recordProfileChange, recordProfileReset } from './history';

export const PROFILE_PURPOSE = '우리 회사 업체정보·입금계좌 설정';

export const profileChanged = emitter();

/** Derived from the workspace id, so that all devices write the same row. */
const getSupplierCfgCloudMemoId = command('getSupplierCfgCloudMemoId', (): string =>
  uuidFromText(state.workspaceId || 'tekvo_default_supplier_v1', [
    { start: 0x811c9dc5, offset: 0, factor: 0x01000193 },
    { start: 0x12345678, offset: 31, factor: 0x85ebca77 },
    { start: 0x9abcdef0, offset: 73, factor: 0xc2b2ae3d },
    { start: 0x55aa55aa, offset: 127, factor: 0x27d4eb2f },
  ]),
);

const pushQuoteSupplierConfigToCloud = command(
  'pushQuoteSupplierConfigToCloud',
  (profile: SupplierConfig): Promise<SaveOutcome> => {
    const updatedAt = profile.updatedAt || now();
    return saveSettingsRow({
      id: getSupplierCfgCloudMemoId(),
      scope: SUPPLIER_MEMO_SCOPE,
      title: '__QUOTE_SUPPLIER_CONFIG__',
      content: JSON.stringify({ ...profile, updatedAt }),
      color: '#fef08a',
    });
  },
);

function keepLocally(profile: SupplierConfig): boolean {
  if (!writeLocalProfile(profile)) return false;
  profileChanged.emit();
  return true;
}

function forgetLocally() {
  removeLocal(QUOTE_SUPPLIER_STORAGE_KEY);
  profileChanged.emit();
}

/** False, after an error message, when the device has no room for it; nothing has changed then. */
export const saveQuoteSupplierConfig = command(
  'saveQuoteSupplierConfig',
  (profile: SupplierConfig, { skipCloud = false, at = Date.now() } = {}): boolean => {
    if (!requireFinance(PROFILE_PURPOSE)) return false;
    const before = getQuoteSupplierConfig();
    // Another device's clock may be ahead of ours; this save must still count as the later one.
    const sharedTime = instant(getCloudSupplierConfigFromMemos()?.cfg.updatedAt);
    const saved = { ...profile, updatedAt: new Date(Math.max(at, sharedTime + 1)).toISOString() };
    if (!keepLocally(saved))
      return refuse(
        '저장 공간이 부족해 업체정보를 저장하지 못했습니다. 로고·도장을 더 작은 이미지로 바꾼 뒤 다시 저장해 주세요.',
        'error',
      );
    recordProfileChange(before, saved);
    if (!skipCloud && hasProvenFinance()) void pushQuoteSupplierConfigToCloud(saved);
    return true;
  },
);

/** Empties the profile here and, through the deleted memo row, on the workspace's other devices. */
export function clearSupplierProfile(): Promise<SaveOutcome> {
  recordProfileReset(getQuoteSupplierConfig());
  const ids = supplierMemos().flatMap((memo) => (memo.is_deleted ? [] : [memo.id]));
  const outcome = changeRows('cal_memos', ids, { is_deleted: true, deleted_at: now() });
  forgetLocally();
  return outcome;
}

/** The newer meaningful copy wins, the workspace's on a tie. Returns the profile that holds, if there is one. */
export const syncQuoteSupplierConfigWithCloud = command(
  'syncQuoteSupplierConfigWithCloud',
  (): SupplierConfig | null => {
    const local = readLocalProfile();
    const { cfg: shared, memo } = getCloudSupplierConfigFromMemos() ?? {};
    const isLocalNewerThan = (time?: string) =>
      hasProvenFinance() && isMeaningful(local) && instant(local?.updatedAt) > instant(time);

    // An earlier profile may have been brought back since.
    const isOlder = isLocalNewerThan(shared?.updatedAt) && isLocalNewerThan(memo && memoTime(memo));
    if (shared && isMeaningful(shared) && !isOlder) {
      if (JSON.stringify(local) !== JSON.stringify(shared)) keepLocally(shared);
      return shared;
    }
    if (!local || !isMeaningful(local)) return null;

    const [newest] = supplierMemos();
    if (newest?.is_deleted && !isLocalNewerThan(memoTime(newest))) {
      forgetLocally();
      return null;
    }
    if (!hasProvenFinance()) return local;
    const settled = { ...local, updatedAt: local.updatedAt || now() };
    keepLocally(settled);
    void pushQuoteSupplierConfigToCloud(settled);
    return settled;
  },
);
