/** An owner's PC and other devices that share a firm on one cloud. */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { connect } from '../cloud/server/devices.ts';
import { type Cloud, startCloud } from '../cloud/server/index.ts';
import type { StoreLists } from '../src/core/types';
import { hashPin } from '../src/people/pin';
import { anEvent, USERS } from './fixtures';
import { openPage, rowsOn, run } from './page';

type FirmRows = Partial<Pick<StoreLists, 'users' | 'events' | 'clients'>>;

let cloud: Cloud;
export const startFirmCloud = async () => {
  cloud = await startCloud();
};
export const stopFirmCloud = () => cloud.stop();

/** Passes all rules of the cloud. */
export const operatorsKey = () => connect({ url: cloud.url, anonKey: cloud.serviceKey });

export const seesMoney = (page: Page) => run<boolean>(page, 'hasFinancePermission');
export const shows = (page: Page, name: string, role: string) =>
  page.locator('#user-chip', { hasText: name }).filter({ hasText: role }).waitFor();
export const stored = (page: Page, key: string) => page.evaluate((name) => localStorage.getItem(name), key);

export const openDevice = (storage: Record<string, string> = {}, search = '', isPhone = false) =>
  openPage({
    now: 'real',
    search,
    phone: isPhone,
    storage: { zodaz_sb_url: cloud.url, zodaz_sb_key: cloud.anonKey, ...storage },
  });

export const openNewDevice = (search = '') =>
  openDevice({ zodaz_workspace_id: '', zodaz_current_user_id: '' }, search);

/** A firm with one job, whose owner has the PIN 1111 and whose manager has 2222. */
export async function foundFirm(code: string, ownerPin = hashPin('1111'), more: FirmRows = {}) {
  const users = [
    { ...USERS.admin, pin_code: ownerPin },
    { ...USERS.manager, pin_code: hashPin('2222') },
    USERS.staff,
    ...(more.users ?? []),
  ];
  const day = new Date().toLocaleDateString('sv', { timeZone: 'Asia/Seoul' });
  const events = [
    anEvent({
      title: '바다식당',
      client_name: '바다식당',
      start_date: day,
      end_date: day,
      amount: 1_234_000,
    }),
    anEvent(),
    ...(more.events ?? []),
  ];
  const owner = await openDevice({
    zodaz_workspace_id: code,
    [`zodaz_calendar_db_${code}`]: JSON.stringify({
      saveCount: 1,
      workspaceId: code,
      ...more,
      users,
      events,
    }),
  });
  await owner.waitForSelector('#sync-badge.online');
  return owner;
}

/** By name: the cloud may list them in another order. */
export const userOn = async (page: Page, name: string) =>
  (await rowsOn(page, 'users')).find((user) => user.name === name)!;

/** What the page shows at once, the cloud hears a moment later: wait for that before the line is cut. */
export const isKnownToWork = (page: Page, code: string, id: string) =>
  expect
    .poll(() => stored(page, `zodaz_device_person_${code}`), { message: 'the cloud knows of the login' })
    .toBe(id);

export async function logIn(page: Page, id: string, pin: string) {
  await run(page, 'openLoginModal');
  await page.selectOption('#login-user-select', id);
  await page.fill('#login-pin-input', pin);
  await page.click('#btn-do-login');
}
