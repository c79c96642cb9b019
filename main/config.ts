/** The configuration of this PC: read from disk each time, merged and written whole. */
import { app, safeStorage } from 'electron';
import { settings } from '#settings';
import { isRecord } from '../src/core/values/json';
import type { AppConfig } from './config-types';
import type { Handlers } from './handlers';
import { HOST_ID } from './host';
import { CONFIG_FILE, SHARED_CONFIG_FILE } from './store/data-folder';
import { type JsonRead, readJsonFile, writeJsonSafely } from './store/safe-file';

type Stored = Record<string, unknown>;

const DEFAULT_CONFIG: AppConfig = {
  bounds: { width: 1180, height: 820 },
  opacity: 0.92,
  isPinned: false,
  supabaseUrl: settings.supabaseUrl,
  supabaseAnonKey: settings.supabaseAnonKey,
  smtpHost: settings.smtpHost,
  smtpPort: 465,
  smtpUser: '',
  smtpPass: '',
  smtpFromName: '누브라 AI 비서 일정알림',
};

const MAIL_ACCOUNT = ['smtpHost', 'smtpPort', 'smtpUser', 'smtpPass', 'smtpFromName'] as const;
/** What a PC takes over from the shared file until it has its own. */
const CONNECTION = ['supabaseUrl', 'supabaseAnonKey', ...MAIL_ACCOUNT] as const;

export function mergeConfig(shared: Stored, own: Stored): AppConfig {
  const inherited = Object.fromEntries(
    CONNECTION.filter((key) => shared[key]).map((key) => [key, shared[key]]),
  );
  const { supabaseUrl, supabaseAnonKey, ...settingsOfPc } = own;
  // Each PC has saved that it had no cloud; the firm may have got one since.
  const cloud = supabaseUrl ? { supabaseUrl, ...(supabaseAnonKey !== undefined && { supabaseAnonKey }) } : {};
  return { ...DEFAULT_CONFIG, ...inherited, ...settingsOfPc, ...cloud } as AppConfig;
}

/**
 * The mail account belongs to the firm for which it was entered, or one firm's statements would go out in another's name. It
 * is put away when another is entered, and comes back with its own.
 */
function withMailAccountOf(firm: string | undefined, config: AppConfig): AppConfig {
  const { workspaceId: former, mailAccounts = {} } = config;
  if (!firm || !former || firm === former) return config;
  const fields = [...MAIL_ACCOUNT, 'smtpOfStaff'] as const;
  const accountIn = (source: Stored) => Object.fromEntries(fields.map((field) => [field, source[field]]));
  const { [firm]: own, ...others } = mailAccounts;
  return {
    ...config,
    ...accountIn(own ?? { ...DEFAULT_CONFIG }),
    mailAccounts: { ...others, [former]: accountIn(config) },
  };
}

/** Stored addresses of a cloud that has been given up lead to the present one. */
export function leaveRetiredBackend(stored: Stored, retiredHost = settings.retiredBackendHost): Stored {
  if (!retiredHost || !String(stored['supabaseUrl'] ?? '').includes(retiredHost)) return stored;
  const { supabaseUrl, supabaseAnonKey } = DEFAULT_CONFIG;
  return { ...stored, supabaseUrl, supabaseAnonKey };
}

/** A credential as it lies on disk; only this user of this PC can open it. */
interface Sealed {
  sealed: string;
}
const isSealed = (value: unknown): value is Sealed => isRecord(value) && typeof value['sealed'] === 'string';

/** Without the system's protection a credential never reaches the disk: it lasts as long as this run. */
const keptForThisRun = new Map<string, unknown>();
const recall = (value: unknown, name: string) => value ?? keptForThisRun.get(name);

const told = new Set<string>();
function tellOnce(notice: string): void {
  if (!told.has(notice)) console.warn(notice);
  told.add(notice);
}

function seal(value: unknown, name: string): unknown {
  keptForThisRun.delete(name);
  if (!value || isSealed(value)) return value;
  if (safeStorage.isEncryptionAvailable()) {
    return { sealed: safeStorage.encryptString(String(value)).toString('base64') };
  }
  tellOnce('Config notice: this system protects no passwords; they are forgotten when the program ends');
  keptForThisRun.set(name, value);
  return undefined;
}

function open(value: unknown, name: string): unknown {
  if (!isSealed(value)) return value;
  try {
    return safeStorage.decryptString(Buffer.from(value.sealed, 'base64'));
  } catch {
    // Before the program is ready the system opens nothing, and nobody needs it.
    if (app.isReady())
      tellOnce(`Config notice: ${name} was protected by another user or PC and can't be opened`);
    return '';
  }
}

/** Passwords and service keys, wherever they lie in the configuration. */
function eachCredential(stored: Stored, change: (value: unknown, name: string) => unknown): Stored {
  const changed = { ...stored };
  const apply = (record: Stored, key: string) => {
    const value = change(record[key], key);
    if (value === undefined) delete record[key];
    else record[key] = value;
  };
  apply(changed, 'smtpPass');
  apply(changed, 'cloudSession');
  apply(changed, 'ocrGeminiKey');
  apply(changed, 'ppsServiceKey');
  if (isRecord(changed['multiAiCfg'])) {
    const services = { ...changed['multiAiCfg'] };
    apply(services, 'openaiKey');
    apply(services, 'claudeKey');
    changed['multiAiCfg'] = services;
  }
  if (isRecord(changed['mailAccounts'])) {
    const accounts = Object.entries(changed['mailAccounts']).map(([firm, account]) => {
      const { smtpPass, ...rest } = account as Stored;
      return [firm, { ...rest, smtpPass: change(smtpPass, `smtpPass of ${firm}`) }];
    });
    changed['mailAccounts'] = Object.fromEntries(accounts);
  }
  return changed;
}

function recordIn(read: JsonRead, notice: string): Stored {
  if (read.state === 'read') return read.value as Stored;
  if (read.state !== 'missing') console.error(notice, read.error);
  return {};
}

const ownSettings = (read: JsonRead) => eachCredential(recordIn(read, 'Host config load error:'), recall);
const readShared = () =>
  leaveRetiredBackend(recordIn(readJsonFile(SHARED_CONFIG_FILE, isRecord), 'Shared config load error:'));
const writeOwn = (stored: Stored) => writeJsonSafely(CONFIG_FILE, eachCredential(stored, seal), isRecord);

export function loadConfig(): AppConfig {
  const stored = ownSettings(readJsonFile(CONFIG_FILE, isRecord));
  const own = leaveRetiredBackend(stored);
  if (own !== stored) {
    try {
      writeOwn(own);
    } catch (error) {
      console.error('Config save error:', error);
    }
  }
  return opened(mergeConfig(readShared(), own));
}

/** For use: the other firms' passwords stay closed. */
function opened({ mailAccounts: _, ...config }: AppConfig): AppConfig {
  return eachCredential(config, open) as AppConfig;
}

/** Merges the given keys into the configuration of this PC; null when it can't be written. */
export function saveConfig(partial: Partial<AppConfig>): AppConfig | null {
  try {
    const read = readJsonFile(CONFIG_FILE, isRecord);
    // A file that another program holds is not an empty one: writing now would lose its settings.
    if (read.state === 'unreadable') throw read.error;
    const own = leaveRetiredBackend(ownSettings(read));
    const present = withMailAccountOf(partial.workspaceId, mergeConfig(readShared(), own));
    const merged = { ...present, ...partial, hostId: HOST_ID };
    writeOwn(merged);
    return opened(merged);
  } catch (error) {
    console.error('Config save error:', error);
    return null;
  }
}

export const configHandlers = {
  getConfig: loadConfig,
  saveConfig,
} satisfies Partial<Handlers>;
