/** Whom this copy of the program stands for, in what it reports to the maker and hears from him. */

import { readLocal } from '../core/device/local-storage';
import { isDesktop } from '../core/host';
import { state } from '../core/state';
import { uuidFromText } from '../core/values/ids';
import { digitsOf } from '../core/values/text';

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

/** The same id on every device for the same text. */
export const deterministicUuid = (seed: string) =>
  uuidFromText(seed, [
    { start: 0xdeadbeef ^ seed.length, offset: 0, factor: 2654435761 },
    { start: 0x41c6ce57 ^ seed.length, offset: 0, factor: 1597334677 },
    { start: 0x9e3779b9, offset: 0, factor: 2246822519 },
    { start: 0x85ebca6b, offset: 0, factor: 3266489917 },
  ]);
