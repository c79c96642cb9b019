/** The connection of this device to the firm's cloud: client, sign-in, admission to a workspace. */

import {
  createClient,
  isAuthRetryableFetchError,
  type RealtimeChannel,
  type SupabaseClient,
} from '@supabase/supabase-js';
import { settings } from '#settings';
import { command } from '../../command';
import { readLocal, removeLocal, writeLocal } from '../../device/local-storage';
import { copySettings } from '../../device/settings-copy';
import type { StoredKey } from '../../device/stored';
import { emitter } from '../../emitter';
import { saveHostConfig } from '../../host';
import { pageValue } from '../../observable';
import { state } from '../../state';
import { currentSession } from '../../store';
import { showNews } from '../../toast';

const DEFAULT_SB_URL = settings.supabaseUrl;
const DEFAULT_SB_KEY = settings.supabaseAnonKey;

export type RawTable = ReturnType<SupabaseClient['from']>;
export type Write = (
  rows: object | readonly object[],
  options?: object,
) => Promise<{ data: unknown; error: { message: string } | null }>;

/** Reads, updates and deletes return the library's query builders; writes of whole rows return a promise. */
export interface ScopedTable {
  select: RawTable['select'];
  update: RawTable['update'];
  delete: RawTable['delete'];
  upsert: Write;
  insert: Write;
}

/** The cloud as features see it: the rows of one workspace only. */
export interface ScopedClient {
  storage: SupabaseClient['storage'];
  channel: SupabaseClient['channel'];
  removeChannel: SupabaseClient['removeChannel'];
  from(name: string): ScopedTable;
}

export const cloud = {
  raw: null as SupabaseClient | null,
  /** None while the page has no cloud; what it offers is limited to the present workspace. */
  scoped: null as ScopedClient | null,
  channel: null as RealtimeChannel | null,
  /** The workspace session for which the cloud has admitted this device. */
  admitted: undefined as ReturnType<typeof currentSession>,
};

/** The names under which other features and the console find the connection. */
pageValue('rawSupabaseClient', () => cloud.raw);
pageValue('supabaseClient', () => cloud.scoped);
pageValue('realtimeChannel', () => cloud.channel);

/**
 * The workspace session in which rows may be sent and received now, or none. Capture it before an `await` and
 * compare it afterwards: a reply that arrives after a switch belongs to another firm.
 */
export function connectedSession() {
  const session = currentSession();
  return cloud.raw && session && session === cloud.admitted ? session : undefined;
}

/** Rewrites stored URLs of a retired backend to the current one. */
const _migrateOldSupabaseConfigOnce = command('_migrateOldSupabaseConfigOnce', () => {
  const retired = settings.retiredBackendHost;
  if (!retired) return;
  try {
    for (const [key, value] of Object.entries({ ...localStorage })) {
      if (!value.includes(retired)) continue;
      writeLocal(key as StoredKey, value.replaceAll(`https://${retired}`, DEFAULT_SB_URL));
      if (key === 'zodaz_sb_url') writeLocal('zodaz_sb_key', DEFAULT_SB_KEY);
    }
  } catch {
    // localStorage is switched off.
  }
});
_migrateOldSupabaseConfigOnce();

const firstText = (...values: unknown[]) =>
  values.map((value) => (typeof value === 'string' ? value.trim() : '')).find(Boolean) ?? '';

export const chooseBackend = () => ({
  url: firstText(state.config.supabaseUrl, readLocal('zodaz_sb_url'), DEFAULT_SB_URL),
  key: firstText(state.config.supabaseAnonKey, readLocal('zodaz_sb_key'), DEFAULT_SB_KEY),
});

/**
 * `fetch` with a timeout, so that a dead connection doesn't block the queue. A device with a slow clock may
 * send an expired access token: on a 401 it refreshes the token and retries once.
 */
const cloudFetch: typeof fetch = async (input, init) => {
  const send = (headers = init?.headers) => {
    const limit = AbortSignal.timeout(
      init?.body instanceof Blob || String(input).includes('/storage/v1/') ? 300_000 : 30_000,
    );
    const signal = init?.signal ? AbortSignal.any([init.signal, limit]) : limit;
    return fetch(input, { ...init, headers, signal });
  };
  const answer = await send();
  if (answer.status !== 401 || String(input).includes('/auth/v1/')) return answer;
  const { data } = await cloud.raw!.auth.refreshSession();
  if (!data.session) return answer;
  const headers = new Headers(init?.headers);
  headers.set('Authorization', `Bearer ${data.session.access_token}`);
  return send(headers);
};

let builtFor = '';

/** The client for the chosen cloud; none when no cloud is set. */
export function buildClient(): SupabaseClient | null {
  const { url, key } = chooseBackend();
  if (!url || !key) return null;
  if (cloud.raw && builtFor === `${url} ${key}`) return cloud.raw;
  void cloud.raw?.removeAllChannels();
  cloud.channel = null;
  cloud.admitted = undefined;
  cloud.raw = createClient(url, key, {
    // The key stands for the cloud, wherever its address moves; another cloud doesn't know this device.
    auth: { detectSessionInUrl: false, storageKey: `zodaz_session_${key}` },
    // Rows of a failed request stay pending, and the next flush sends them again.
    db: { retry: false },
    global: { fetch: cloudFetch },
  });
  // The browser writes localStorage to disk minutes late: after a power cut the host knows who this device is.
  cloud.raw.auth.onAuthStateChange((_, session) => {
    const kept = session && `${key} ${session.refresh_token}`;
    if (kept && kept !== state.config.cloudSession) void saveHostConfig({ cloudSession: kept });
    void copySettings();
  });
  builtFor = `${url} ${key}`;
  return cloud.raw;
}

/**
 * For a device that was asleep or offline for longer than its access token lasts: the client answers for another minute with
 * the refresh that has failed, whether the network is back or not. A new one tries again.
 */
export async function renewClientAfterFailedRefresh(): Promise<void> {
  const { raw } = cloud;
  const { error } = (await raw?.auth.getSession()) ?? {};
  if (!raw || raw !== cloud.raw || !isAuthRetryableFetchError(error)) return;
  await raw.auth.dispose();
  builtFor = '';
  buildClient();
}

/** Each device signs in anonymously, once, and keeps that identity. */
export async function signIn(client: SupabaseClient): Promise<void> {
  const { data, error } = await client.auth.getSession();
  if (data.session) return;
  // A network error must not lead to a new identity, which would cost the device its memberships.
  if (error && isAuthRetryableFetchError(error)) throw error;
  const [key, refresh_token] = state.config.cloudSession?.split(' ') ?? [];
  if (refresh_token && key === chooseBackend().key) {
    const known = await client.auth.refreshSession({ refresh_token });
    if (known.data.session) return;
    if (isAuthRetryableFetchError(known.error)) throw known.error;
  }
  const made = await client.auth.signInAnonymously();
  if (made.error) throw made.error;
}

/** What the cloud tells a member device of itself. One whose schema is older leaves some of it out. */
export interface Standing {
  /** Whether the device is an owner's, whatever it asked for. */
  role?: 'owner' | 'staff';
  /** What it may do now: what the person for whom it acts may do. A guest has a PIN that wasn't entered here. */
  rights?: 'guest' | 'viewer' | 'staff' | 'manager' | 'admin';
  /** For whom it acts. */
  user_id?: string | null;
  /** Whether it may set the passcode and the administrators' PINs. */
  holds_keys?: boolean;
}

export interface Admission extends Standing {
  status: 'opened' | 'created' | 'wrong_passcode' | 'not_found' | 'too_many_tries';
  name?: string;
  has_passcode?: boolean;
  /** Refused, the device was in before: a new passcode has shut it out, or the removal of its user. */
  was_closed?: boolean;
  /** For whom the device acted until he was removed. */
  removed_user_id?: string | null;
}

/** The cloud has shut this device out with its user, before it could hear that he was removed. The value is his id. */
export const userWasRemoved = emitter<string>();

export const isStaffDevice = () => readLocal('zodaz_member_role') === 'staff';

/** Set when no invitation made this a staff device, but the cloud's answer about the present workspace. */
export const STAFF_BY_CLOUD = 'zodaz_staff_role_by_cloud';

/** Such a device stays a staff device in every workspace, until an admin link is confirmed. */
export const isInvitedStaff = () => isStaffDevice() && readLocal(STAFF_BY_CLOUD) === null;

/** Calls a database function as this device. Throws when the cloud isn't set up, can't be reached or refuses. */
export async function callCloud<T>(name: string, args: object): Promise<T> {
  const client = buildClient();
  if (!client) throw new Error('연결할 클라우드 주소가 설정되어 있지 않습니다.');
  await signIn(client);
  const { data, error } = await client.rpc(name, args);
  if (error) throw error;
  return data as T;
}

/** Inserts a row that is too large to serialise in one go, which the client library would. Throws on failure. */
export async function insertJson(table: string, row: Blob): Promise<void> {
  const { url, key } = chooseBackend();
  const { data } = await cloud.raw!.auth.getSession();
  const answer = await cloudFetch(`${url.replace(/\/$/, '')}/rest/v1/${table}`, {
    method: 'POST',
    headers: {
      apikey: key,
      Authorization: `Bearer ${data.session?.access_token}`,
      'Content-Type': 'application/json',
    },
    body: row,
  });
  if (!answer.ok) throw new Error(await answer.text());
}

/** Asks the cloud to let this device into a workspace, whatever workspace is open here: the first step of a join. */
export async function openWorkspace(
  code: string,
  { passcode = '', name = '', asStaff = isInvitedStaff(), mayCreate = false } = {},
) {
  const admission = await callCloud<Admission>('open_workspace', {
    code,
    passcode,
    workspace_name: name,
    as_staff: asStaff,
    may_create: mayCreate && !asStaff,
  });
  const { removed_user_id: removed } = admission;
  if (removed && code === state.workspaceId) userWasRemoved.emit(removed);
  return admission;
}

/** Earlier versions drew a new device's code without asking whether a firm has it, and noted it here. */
const UNCHECKED_CODE = 'zodaz_unchecked_workspace_id';

const codeIsTaken = (code: string) =>
  `⚠️ 전용코드 '${code}'를 쓰는 회사가 이미 있어 클라우드에 연결하지 않았습니다. 우리 회사라면 [회사 전용코드 설정]에서 이 코드로 연결해 주세요. 아니면 [백업 · 변경이력]에서 파일로 내보내고, 새 캘린더를 만들어 그 파일을 불러와 주세요.`;

/**
 * Whether the cloud has ended this device's membership, as it does when the person is removed who works there. Throws when
 * the device was never in and the workspace may be another firm's.
 */
async function wasShutOut(code: string): Promise<boolean> {
  const client = buildClient();
  if (!client) return false;
  await signIn(client);
  // A line that is down is noticed at once, as by the calls that follow.
  const { data, error, status } = await client
    .from('tq_members')
    .select('ended_at')
    .eq('workspace_id', code)
    .retry(false);
  if (error && !status) throw error;
  if (data?.length) removeLocal(UNCHECKED_CODE);
  else if (readLocal(UNCHECKED_CODE) === code && (await callCloud('workspace_exists', { code }))) {
    showNews('workspace-code', codeIsTaken(code), 'lasting');
    throw new Error('another firm may have this code');
  }
  return Boolean(data?.[0]?.ended_at);
}

/**
 * The way back into the workspace that is open here. A device that is in needs no passcode, and for one that was shut out
 * somebody has to enter it, or that there is none: the stored one is for a cloud that has lost the device.
 */
export async function reopenWorkspace(
  code: string,
  wishes: NonNullable<Parameters<typeof openWorkspace>[1]>,
): Promise<Admission> {
  // Where there is no passcode, to ask would be to come in.
  if (!wishes.passcode && (await wasShutOut(code))) return { status: 'wrong_passcode', was_closed: true };
  const admission = await openWorkspace(code, { name: wishes.name });
  return admission.status === 'opened' || admission.was_closed ? admission : openWorkspace(code, wishes);
}

/** The channel of a firm that was left stays open until the next one's. */
export const isLive = () =>
  connectedSession() !== undefined &&
  cloud.channel?.state === 'joined' &&
  cloud.raw?.realtime.isConnected() === true;

const MAX_BROADCAST_LENGTH = 200_000;

/** Sends a realtime broadcast to the workspace's other devices; nothing is stored. */
export function broadcastToWorkspace(event: string, payload: Record<string, unknown>): void {
  if (!isLive() || JSON.stringify(payload).length > MAX_BROADCAST_LENGTH) return;
  cloud
    .channel!.send({ type: 'broadcast', event, payload })
    .catch((error) => console.warn('[broadcast]', error));
}
