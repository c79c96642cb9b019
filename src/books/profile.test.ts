/*
 * Checks that 내 달력 counts as no name, and that customers then see the user's name, or 담당자 where
 * the user is called 관리자.
 */
import { expect, test } from 'vitest';
import { aUser } from '../../test/fixtures';
import { state } from '../core/state';
import { firmName, knownFirmName } from './profile';

test.each([
  ['한빛광고', '김대표', '한빛광고', '한빛광고'],
  ['내 달력', '김대표', '', '김대표'],
  ['내 달력', '관리자', '', '담당자'],
])('the calendar "%s" of %s is known as "%s", and to customers as %s', (workspace, user, known, name) => {
  state.workspaceName = workspace;
  state.currentUser = aUser({ name: user });
  expect([knownFirmName(), firmName()]).toEqual([known, name]);
});
