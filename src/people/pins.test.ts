/*
 * Checks which typed PINs open a login, the finance screens and the master PIN change. The rules
 * read `settings`, `state.users` and local storage at the moment of the call, so a test arranges
 * those three and then asks. Settings and storage start afresh before each test, but `state.users`
 * stays as the previous test left it, so a test that depends on members assigns its own.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { settings } from '#settings';
import { aUser } from '../../test/fixtures';
import { state } from '../core/state';
import { hashPin } from './pin';
import {
  canUnlockFinance,
  isAdministratorsPin,
  isLoginPin,
  isMasterPin,
  isValidFinanceAdminPin,
  pinRefusal,
  storeMasterPin,
} from './pins';

beforeEach(() => {
  const storage = new Map<string, string>();
  // Map methods throw without their Map as `this`, hence the binding.
  vi.stubGlobal('localStorage', { getItem: storage.get.bind(storage), setItem: storage.set.bind(storage) });
  Object.assign(settings, { defaultUserPin: 'user', defaultAdminPin: 'boss', initialFinancePin: '' });
});

test.each([
  ['a hashed PIN', { pin_code: hashPin('4821') }, '4821', true],
  ['an old PIN in the clear', { pin_code: '4821' }, '4821', true],
  ['the default of the role', { pin_code: '' }, 'user', true],
  ['the administrators’ default', { pin_code: '', role: 'admin' }, 'boss', true],
  ['the other role’s default', { pin_code: '', role: 'admin' }, 'user', false],
  ['a default beside an own PIN', { pin_code: hashPin('4821'), role: 'admin' }, 'boss', false],
] as const)('login with %s', (_, fields, pin, isAccepted) => {
  expect(isLoginPin(aUser(fields), pin)).toBe(isAccepted);
});

test('the hash, which every device holds, is no PIN', () => {
  const pin_code = hashPin('4821');
  // A stored hash goes through bcrypt; plain equality, kept for old clear PINs, would accept it
  // here.
  expect(isLoginPin(aUser({ pin_code }), pin_code)).toBe(false);
});

test('any finance holder’s own PIN unlocks, but only the first administrator’s changes the master PIN', () => {
  state.users = [
    aUser({ role: 'manager', pin_code: hashPin('1111') }),
    aUser({ role: 'admin', pin_code: hashPin('1111') }),
    aUser({ role: 'manager', pin_code: hashPin('2222') }),
    aUser({ role: 'viewer', can_view_finance: true, pin_code: '3333' }),
    aUser({ role: 'staff', pin_code: hashPin('4444') }),
    aUser({ role: 'manager', pin_code: hashPin('5555'), is_active: false }),
    aUser({ role: 'manager', pin_code: hashPin('user') }),
  ];
  // Spaces are trimmed before matching. 4444 lacks the right, 5555 is inactive, 'user' is the
  // default and so left out, and 'boss' doesn't count because the administrator has an own PIN.
  const tried = [' 1111 ', '2222', '3333', '4444', '5555', 'user', 'boss', ''];
  expect(tried.filter((pin) => isValidFinanceAdminPin(pin))).toEqual([' 1111 ', '2222', '3333']);
  expect(['1111', '2222'].filter(isMasterPin)).toEqual(['1111']);
  // Of two people with the same PIN, the administrator is meant.
  expect(['1111', '2222'].filter(isAdministratorsPin)).toEqual(['1111']);
});

test.each([
  ['a colleague with the same rights', 'staff', false],
  ['somebody with other rights', 'manager', true],
] as const)('the PIN of %s is refused as a new one: %s', (_, role, isRefused) => {
  state.users = [aUser({ id: 'other', role, pin_code: hashPin('4821') })];
  // Four digits pass the length check, so the role alone decides.
  expect(Boolean(pinRefusal('4821', aUser({ id: 'own', role: 'staff' })))).toBe(isRefused);
  // The account's own id is skipped, so keeping one's PIN is no clash.
  expect(pinRefusal('4821', state.users[0]!)).toBeUndefined();
});

test('default PINs unlock nothing, and the initial master PIN counts until the device has its own', () => {
  state.users = [aUser({ role: 'admin' }), aUser({ role: 'manager', pin_code: hashPin('user') })];
  expect(canUnlockFinance()).toBe(false);
  settings.initialFinancePin = 'init';
  expect([canUnlockFinance(), isValidFinanceAdminPin('init')]).toEqual([true, true]);
  // The administrator has no own PIN, so the device's value is read, and it comes before 'init'.
  storeMasterPin(hashPin('9999'));
  expect(['init', '9999'].filter((pin) => isValidFinanceAdminPin(pin))).toEqual(['9999']);
});
