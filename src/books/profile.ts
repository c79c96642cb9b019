/** The firm's identity on its documents: a copy in localStorage, and one in a memo row of the workspace. */
import { command } from '../core/command';
import { derived } from '../core/data/derived';
import { ownsPlainKeys, readLocal, removeLocal, writeLocal } from '../core/device/local-storage';
import { state } from '../core/state';
import type { Memo, VatMode } from '../core/types';
import { instant } from '../core/values/dates';
import { isRecord, parseJson } from '../core/values/json';

export const QUOTE_SUPPLIER_STORAGE_KEY = 'zodaz_quote_supplier_config_v2';
/** The firm whose profile that is: another one on this device has nothing of it. */
const OWNER_STORAGE_KEY = 'zodaz_quote_supplier_workspace';
const OBSOLETE_STORAGE_KEY = 'tekvo_quote_supplier_config_v1';
export const SUPPLIER_MEMO_SCOPE = 'supplier_cfg';

export interface SupplierConfig {
  companyName: string;
  address: string;
  telFax: string;
  email: string;
  website: string;
  bizNo: string;
  ceoName: string;
  authorName: string;
  bankAccount: string;
  validPeriod: string;
  quotePrefix: string;
  footerGreeting: string;
  /** One notice per line. */
  noticeLines: string;
  defaultTheme: string;
  defaultVatMode: VatMode;
  logoDataUrl: string;
  stampDataUrl: string;
  updatedAt?: string;
}

export const getDefaultQuoteSupplierConfig = command(
  'getDefaultQuoteSupplierConfig',
  (): SupplierConfig => ({
    companyName: '',
    address: '',
    telFax: '',
    email: '',
    website: '',
    bizNo: '',
    ceoName: '',
    authorName: '',
    bankAccount: '',
    validPeriod: '견적일로부터 30일',
    quotePrefix: 'QT-2026',
    footerGreeting: '견적 요청에 감사드리며, 귀사의 무궁한 발전을 기원합니다.',
    noticeLines: [
      '상기 견적은 부가세 포함 금액입니다.',
      '견적 유효기간 이후 변동될 수 있습니다.',
      '발주 후 제작이 진행되며, 제작 기간은 별도 협의입니다.',
      '기타 문의사항은 상단 연락처로 연락 부탁드립니다.',
    ].join('\n'),
    defaultTheme: 'orange',
    defaultVatMode: 'inclusive',
    logoDataUrl: '',
    stampDataUrl: '',
  }),
);

/** What stands below the firm's name on its papers, line by line. */
export const letterheadOf = ({ address, telFax, email, website, bizNo, ceoName }: SupplierConfig) =>
  [[address], [telFax], [email && `E-mail. ${email}`, website && `Web. ${website}`], [bizNo, ceoName]].map(
    (line) => line.filter(Boolean),
  );

const IDENTIFYING_FIELDS = [
  'companyName',
  'bizNo',
  'ceoName',
  'address',
  'telFax',
  'bankAccount',
  'logoDataUrl',
  'stampDataUrl',
] as const;

export const hasQuoteSupplierMeaningfulData = command(
  'hasQuoteSupplierMeaningfulData',
  (profile: Partial<SupplierConfig> | null | undefined): boolean =>
    IDENTIFYING_FIELDS.some((field) => String(profile?.[field] ?? '').trim()),
);

/** The defaults under a stored record's texts; nothing when the JSON is not a record. */
function parseProfile(json: string | null | undefined): SupplierConfig | undefined {
  const stored = parseJson(json);
  if (!isRecord(stored)) return undefined;
  const texts = Object.entries(stored).filter(([, value]) => typeof value === 'string');
  return { ...getDefaultQuoteSupplierConfig(), ...Object.fromEntries(texts) };
}

/** With logo and seal the text is about 100 KB, and lists ask for the default VAT mode row by row. */
let lastRead: { json: string | null; profile?: SupplierConfig } = { json: null };

function isOfThisFirm(): boolean {
  const owner = readLocal(OWNER_STORAGE_KEY);
  return owner ? owner === state.workspaceId : ownsPlainKeys(state.workspaceId);
}

export function readLocalProfile(): SupplierConfig | undefined {
  if (!isOfThisFirm()) return undefined;
  const json = readLocal(QUOTE_SUPPLIER_STORAGE_KEY);
  if (json !== lastRead.json) lastRead = { json, profile: parseProfile(json) };
  return lastRead.profile && { ...lastRead.profile };
}

let writes = 0;

export function writeLocalProfile(profile: SupplierConfig): boolean {
  writes++;
  if (!writeLocal(QUOTE_SUPPLIER_STORAGE_KEY, JSON.stringify(profile))) return false;
  writeLocal(OWNER_STORAGE_KEY, state.workspaceId);
  return true;
}

export const memoTime = (memo: Memo) => memo.updated_at || memo.created_at || '';

/** The profile's memo rows, newest first, deleted ones included. */
export const supplierMemos = (memos: readonly Memo[] = state.memos) =>
  memos
    .filter((memo) => memo.scope === SUPPLIER_MEMO_SCOPE)
    .sort((a, b) => instant(memoTime(b)) - instant(memoTime(a)));

/** The profile that these memos hold. */
export function profileIn(memos: readonly Memo[]): { cfg: SupplierConfig; memo: Memo } | null {
  for (const memo of supplierMemos(memos)) {
    const cfg = memo.is_deleted ? undefined : parseProfile(memo.content);
    if (cfg) return { cfg: { ...cfg, updatedAt: cfg.updatedAt || memoTime(memo) }, memo };
  }
  return null;
}

export const getCloudSupplierConfigFromMemos = command('getCloudSupplierConfigFromMemos', () =>
  profileIn(state.memos),
);

/** The current profile with its defaults filled in. A device without one takes the workspace's. */
export const getQuoteSupplierConfig = command('getQuoteSupplierConfig', (): SupplierConfig => {
  removeLocal(OBSOLETE_STORAGE_KEY);
  const local = readLocalProfile();
  if (local && hasQuoteSupplierMeaningfulData(local)) return local;
  const shared = getCloudSupplierConfigFromMemos()?.cfg;
  if (!shared || !hasQuoteSupplierMeaningfulData(shared)) return local ?? getDefaultQuoteSupplierConfig();
  writeLocalProfile(shared);
  return shared;
});

/** The firm's own account, as it stands on its papers. Lists ask for it row by row. */
export const firmAccount = derived(
  ['cal_memos'],
  () => getQuoteSupplierConfig().bankAccount,
  () => writes,
);

/** How the firm writes its prices where nothing else is known. */
export const firmVatMode = derived(
  ['cal_memos'],
  () => getQuoteSupplierConfig().defaultVatMode,
  () => writes,
);

/** A calendar that nobody has named yet. */
const UNNAMED = '내 달력';

/** Empty until somebody has named it. */
export const knownFirmName = (): string =>
  [getQuoteSupplierConfig().companyName, state.workspaceName]
    .map((name) => name?.trim())
    .find((name) => name && name !== UNNAMED) ?? '';

/** Who hasn't given a name is called 관리자 here, which tells a customer nothing. */
const userName = () => (state.currentUser?.name === '관리자' ? '' : state.currentUser?.name?.trim());

/** As every paper and mail names the firm. As long as it has no name, a customer knows it by who works there. */
export const firmName = () => knownFirmName() || userName() || '담당자';

/** Heads a schedule that is copied for a customer or the crew: whom it is from, or what has written it. */
export const scheduleSender = () => knownFirmName() || '누브라 AI 비서';

/** Who writes a message. */
export const senderName = () => userName() || firmName();
