/**
 * The browser writes localStorage to disk late: after a power cut, a PC that an employee had taken over would open as
 * its owner's. The host's file is written at once.
 */
import { readLocal, removeLocal, writeLocal } from '../core/device/local-storage';
import type { StoredKey } from '../core/device/stored';
import { isDesktop, saveHostConfig } from '../core/host';
import { state } from '../core/state';
import { LOCK_MODE } from '../core/user/rights';
import { CURRENT } from './device-user';

const put = (key: StoredKey, text: string) => (text ? writeLocal(key, text) : removeLocal(key));

export function restoreLogin(): void {
  const { login } = state.config;
  if (!login) return;
  put(CURRENT, login.userId);
  put(LOCK_MODE, login.lockMode);
}

export function keepLogin(): void {
  const login = { userId: readLocal(CURRENT) ?? '', lockMode: readLocal(LOCK_MODE) ?? '' };
  if (!isDesktop() || JSON.stringify(login) === JSON.stringify(state.config.login)) return;
  state.config = { ...state.config, login };
  void saveHostConfig({ login });
}
