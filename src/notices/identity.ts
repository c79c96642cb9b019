/** Whom this copy of the program stands for, in what it reports to the maker and hears from him. */
import { readLocal } from '../core/device/local-storage';
import { isDesktop } from '../core/host';
import { state } from '../core/state';
import { formatDateYMD, formatTimeHM } from '../core/values/dates';

export interface Identity {
  workspaceId: string;
  email: string;
  phoneDigits: string;
  communityId: string;
  userName: string;
  deviceType: string;
  /** Devices with the same key share one usage row. */
  usageKey: string;
}

export const digitsOf = (text: unknown) => String(text ?? '').replace(/\D/g, '');
export const plainId = (text: unknown) =>
  String(text ?? '')
    .trim()
    .toLowerCase();

export function getIdentity(): Identity {
  const workspaceId = (state.workspaceId ?? '').trim();
  const email = plainId(readLocal('zodaz_member_email'));
  const name = readLocal('zodaz_member_name') || state.currentUser?.name || state.workspaceName || '';
  return {
    workspaceId,
    email,
    phoneDigits: digitsOf(readLocal('zodaz_member_phone')),
    communityId: plainId(readLocal('zodaz_pelmo_id')),
    userName: name.trim(),
    deviceType: isDesktop() ? '누브라AI비서 PC' : '누브라AI비서 모바일/웹',
    usageKey: email ? `email:${email}` : workspaceId && `ws:${workspaceId}`,
  };
}

/** The same id on every device for the same text, in the form of a UUID. */
export function deterministicUuid(seed: string): string {
  const lanes = [0xdeadbeef ^ seed.length, 0x41c6ce57 ^ seed.length, 0x9e3779b9, 0x85ebca6b];
  const factors = [2654435761, 1597334677, 2246822519, 3266489917];
  for (let i = 0; i < seed.length; i++) {
    lanes.forEach((lane, k) => {
      lanes[k] = Math.imul(lane ^ seed.charCodeAt(i), factors[k]!);
    });
  }
  const hex = lanes.map((lane) => (lane >>> 0).toString(16).padStart(8, '0')).join('');
  return [
    hex.slice(0, 8),
    hex.slice(8, 12),
    `4${hex.slice(13, 16)}`,
    `8${hex.slice(17, 20)}`,
    hex.slice(20),
  ].join('-');
}

/** `YYYY-MM-DD HH:MM`; nothing for a moment that can't be read. */
export function fmtDt(iso: unknown): string {
  const date = new Date(typeof iso === 'string' && iso ? iso : Number.NaN);
  return Number.isNaN(date.getTime()) ? '' : `${formatDateYMD(date)} ${formatTimeHM(date)}`;
}
