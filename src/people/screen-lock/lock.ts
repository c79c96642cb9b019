/** The optional password in front of this device's page. It is a privacy screen: nothing of it leaves the device. */

import { command } from '../../core/command';
import { readLocalJson, removeLocal, writeLocal } from '../../core/device/local-storage';
import { hashHalves } from '../../core/device/media';
import { emitter } from '../../core/emitter';
import { showToast } from '../../core/toast';
import { now } from '../../core/values/dates';
import { resetRequest } from '../reset-request';

const CONFIG = 'zodaz_personal_cal_lock_v1';
/** When somebody asked to remove the lock without knowing its password. */
const RESET_ASKED = 'zodaz_personal_cal_lock_reset_v1';
const WINDOW_UNLOCK = 'zodaz_personal_cal_lock_unlocked_v1';
/** When this device was last locked: the browser tells its other windows of the change. */
export const LOCKED_AT = 'zodaz_personal_cal_locked_at_v1';
const SALT = 'vtor_mist_8351::';

interface PersonalLockConfig {
  enabled: boolean;
  hash: string;
  hint: string;
  updatedAt?: string;
}

/** A lock was set or removed, or this window was locked or unlocked. */
export const screenLockChanged = emitter();

/** 53 bits for the salted password. Stored locks depend on this exact form. */
export function simpleHash(password: string): string {
  const text = SALT + password;
  const [low, high] = hashHalves(text, text.length);
  return (2 ** 32 * (high & 0x1fffff) + low).toString(36);
}

export function loadCfg(): PersonalLockConfig {
  const stored = readLocalJson<Partial<PersonalLockConfig> | null>(CONFIG);
  const hash = String(stored?.hash || '');
  return { enabled: Boolean(stored?.enabled && hash), hash, hint: String(stored?.hint || '') };
}

export const hasScreenLock = () => loadCfg().enabled;
export const isScreenLocked = () => hasScreenLock() && sessionStorage.getItem(WINDOW_UNLOCK) !== '1';

/** Another window may have removed the lock meanwhile: then anything opens this one. */
export const isLockPassword = (typed: string) => !hasScreenLock() || simpleHash(typed) === loadCfg().hash;

export function setWindowUnlocked(isUnlocked: boolean): void {
  if (isUnlocked) sessionStorage.setItem(WINDOW_UNLOCK, '1');
  else sessionStorage.removeItem(WINDOW_UNLOCK);
  screenLockChanged.emit();
}

export const emptyLockForm = () => ({ password: '', confirmation: '', hint: loadCfg().hint });

const LOCK_ERRORS = {
  length: { icon: '🔑', text: '비밀번호는 2~30자로 입력해 주세요.' },
  mismatch: { icon: '⚠️', text: '비밀번호 확인이 일치하지 않습니다.' },
  hint: {
    icon: '💡',
    text: '힌트에 비밀번호가 들어 있습니다. 잠금 화면에서 누구나 볼 수 있으니 다른 힌트를 적어 주세요.',
  },
  storage: { icon: '⚠️', text: '이 기기에 비밀번호를 저장하지 못했습니다. 저장 공간을 확인해 주세요.' },
};

const bare = (text: string) => text.replace(/\s/g, '').toLowerCase();
const tells = (hint: string, password: string) =>
  hint.includes(password) || bare(hint).includes(bare(password));

/** Sets or replaces the lock and leaves this window open. Returns the error when it stored nothing. */
export function saveCfg({ password, confirmation, hint }: ReturnType<typeof emptyLockForm>) {
  if (password.length < 2 || password.length > 30) return LOCK_ERRORS.length;
  if (password !== confirmation) return LOCK_ERRORS.mismatch;
  if (tells(hint, password)) return LOCK_ERRORS.hint;
  const config: PersonalLockConfig = {
    enabled: true,
    hash: simpleHash(password),
    hint: hint.trim(),
    updatedAt: now(),
  };
  if (!writeLocal(CONFIG, JSON.stringify(config))) return LOCK_ERRORS.storage;
  setWindowUnlocked(true);
  return undefined;
}

export function removeScreenLock(): void {
  removeLocal(CONFIG);
  removeLocal(RESET_ASKED);
}

/** To remove the lock without its password. */
export const lockReset = resetRequest(() => RESET_ASKED);

export const lockPersonalCalendarNow = command('lockPersonalCalendarNow', () => {
  if (!hasScreenLock()) return showToast('먼저 환경설정에서 개인 달력 비밀번호를 설정해 주세요.', 'warn');
  setWindowUnlocked(false);
  writeLocal(LOCKED_AT, String(Date.now()));
});
