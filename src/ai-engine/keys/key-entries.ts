/**
 * How a key reaches the firm's other devices: as an entry of the cloud's audit table. Such an entry never enters
 * the change history that is loaded, shown and backed up. Each device notes since when it has its key, so that
 * a renewed one is taken over, and whether its own change still has to be sent.
 */

import { getCurrentUser } from '../../core/state';
import { cloud, connectedSession, messageOf } from '../../core/sync';
import { isValidUuidStr, uuid } from '../../core/values/ids';
import { parseJson } from '../../core/values/json';
import { aiKeysChanged } from '../health';
import { PROV_META, PROVIDER_IDS, type ProviderId } from '../models/providers';
import { forgetReleased, isReleased, loadRawConfig, saveRawConfig } from './config';
import { isValidOcrGeminiKey, keepFirmsGoogleKey, keptGoogleKey, sanitizeOcrGeminiKey } from './google-key';
import { type KeyMark, markChanged, markKey, readMarks, workspaceName } from './key-marks';

const GOOGLE_ENTRY = 'ocr_ai_key';
const PAID_ENTRY = 'multi_ai_key';
const FETCHED_ENTRIES = 60;

interface KeyEntry {
  provider: ProviderId;
  key: string;
  created_at: string;
}

function keyEntryOf(row: Record<string, unknown>): KeyEntry[] {
  const data = row['after_data'];
  const { key, provider } = Object(typeof data === 'string' ? parseJson(data) : data);
  const whose = row['target_type'] === GOOGLE_ENTRY ? 'gemini' : provider;
  const isForHere = !row['target_id'] || row['target_id'] === workspaceName();
  if (typeof key !== 'string' || !isForHere || !PROVIDER_IDS.includes(whose)) return [];
  return [{ provider: whose, key, created_at: String(row['created_at'] ?? '') }];
}

/** The workspace's entries, newest first; undefined when the cloud can't tell. */
async function fetchEntries(): Promise<KeyEntry[] | undefined> {
  const session = connectedSession();
  if (!session || !cloud.scoped) return undefined;
  const { data, error } = await cloud.scoped
    .from('cal_audit_logs')
    .select('target_type, target_id, after_data, created_at')
    .in('target_type', [GOOGLE_ENTRY, PAID_ENTRY])
    .order('created_at', { ascending: false })
    .limit(FETCHED_ENTRIES);
  if (error) console.warn('AI key lookup warning:', messageOf(error));
  return data && session === connectedSession()
    ? (data as Record<string, unknown>[]).flatMap(keyEntryOf)
    : undefined;
}

const keyHere = (provider: ProviderId) =>
  provider === 'gemini' ? keptGoogleKey() : loadRawConfig()[`${provider}Key`];

function entryRow(provider: ProviderId, key: string, since: string) {
  const user = getCurrentUser();
  const isGoogle = provider === 'gemini';
  return {
    id: uuid(),
    actor_id: isValidUuidStr(user?.id) ? user!.id : null,
    actor_name: user?.name || '관리자',
    action_type: isGoogle ? 'ocr_ai_key_save' : 'multi_ai_key_save',
    target_type: isGoogle ? GOOGLE_ENTRY : PAID_ENTRY,
    target_id: workspaceName(),
    target_title: isGoogle ? 'Gemini API Key' : PROV_META[provider].label,
    before_data: null,
    after_data: isGoogle ? { key } : { provider, key },
    created_at: since,
  };
}

async function sendChanges(): Promise<void> {
  const session = connectedSession();
  for (const [provider, { since, isUnsent }] of Object.entries(readMarks()) as [ProviderId, KeyMark][]) {
    if (!isUnsent || !session) continue;
    // An entry without a key makes the cloud blank the earlier ones.
    const entry = entryRow(provider, keyHere(provider), since);
    const { error } = await cloud.scoped!.from('cal_audit_logs').insert(entry);
    if (session !== connectedSession()) return;
    if (error) console.warn('AI key sharing warning:', error.message);
    else if (readMarks()[provider]?.since === since) markKey(provider, { since });
  }
}

/** Takes an entry's key for this device; false when it stays with what it has. */
function adopt({ provider, key, created_at }: KeyEntry): boolean {
  const isGoogle = provider === 'gemini';
  // Whoever released a provider here doesn't get it back from a colleague.
  if (isGoogle ? !isValidOcrGeminiKey(key) : !key || isReleased(provider)) return false;
  markKey(provider, { since: created_at, isFirms: true });
  if (isGoogle) keepFirmsGoogleKey(sanitizeOcrGeminiKey(key));
  else saveRawConfig({ ...loadRawConfig(), [`${provider}Key`]: key });
  return true;
}

async function takeOver(): Promise<void> {
  const entries = await fetchEntries();
  if (!entries) return;
  const marks = readMarks();
  const adopted = PROVIDER_IDS.filter((provider) => {
    const newest = entries.find((entry) => entry.provider === provider);
    const since = Date.parse(marks[provider]?.since ?? '') || 0;
    return newest && !marks[provider]?.isUnsent && Date.parse(newest.created_at) > since && adopt(newest);
  });
  if (adopted.length) aiKeysChanged.emit();
}

let running = Promise.resolve();

/** Sends this device's changes of keys and takes over newer ones. Never rejects. */
export function syncKeyEntries(): Promise<void> {
  running = running
    .then(sendChanges)
    .then(takeOver)
    .catch((error) => console.warn('AI key sharing warning:', messageOf(error)));
  return running;
}

/** The user has saved or released a key here. Resolves when the cloud knows, or can't be reached. */
export async function shareKeyChange(provider: ProviderId): Promise<void> {
  if (provider !== 'gemini' && keyHere(provider)) forgetReleased(provider);
  markChanged(provider, true);
  await syncKeyEntries();
}
