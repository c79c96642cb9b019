/*
 * Tests the rule form through its state, without drawing it. Each test puts values into
 * `ruleDraft`, lets `chooseParty`, `editRule` or `saveRuleForm` work on them, and looks at the
 * draft or the stored rules. Clients, draft and rules are shared and outlast a test, so each test
 * sets up what it depends on. After `state.clients` is replaced, `announceAllRows` has to follow
 * before parties are looked up.
 */
import { expect, test } from 'vitest';
import { aClient } from '../../../../test/fixtures';
import { announceAllRows } from '../../../core/data/derived';
import { state } from '../../../core/state';
import { recipientOf } from '../recipient';
import { newRule, type StatementScheduleRule } from '../rule';
import { loadPsmAutoSchedules, savePsmAutoSchedules } from '../store';
import { chooseParty, editRule, managerView, ruleDraft, saveRuleForm } from './form';

test('an address leaves the form with its party, whether it was found or typed', () => {
  state.clients = [
    aClient({ client_name: '하늘카페', email: 'sky@cafe.kr' }),
    aClient({ client_name: '(주)간판나라', email: 'nara@sign.kr' }),
    aClient({ client_name: '미소치과' }),
  ];
  announceAllRows();
  const chosen = (name: string) => {
    chooseParty(name);
    return ruleDraft.get();
  };
  expect(chosen('하늘카페').email).toBe('sky@cafe.kr');
  // The short name finds the client, and the draft takes over the name as it stands on the card.
  expect(chosen('간판나라')).toMatchObject({ vendorName: '(주)간판나라', email: 'nara@sign.kr' });
  ruleDraft.set({ email: 'boss@sign.kr' });
  // Choosing the same party again keeps the typed address. The next choice is another party
  // without an address, and the field must be empty then, not show the former party's.
  expect(chosen('간판나라').email).toBe('boss@sign.kr');
  expect(chosen('미소치과').email).toBe('');
});

test('an address that is corrected after a bounce gets the slot again that failed', async () => {
  state.clients = [aClient({ client_name: '하늘카페', email: 'typo@cafe.kr' })];
  announceAllRows();
  const settings = { ...ruleDraft.get(), vendorName: '하늘카페', email: 'typo@cafe.kr' };
  // A fixed moment in the past, so that a save which sets `createdAt` anew would fail the test.
  const rule = { ...newRule(settings), createdAt: '2026-03-01T00:00:00Z' };
  savePsmAutoSchedules([rule]);
  editRule(rule);
  ruleDraft.set({ email: 'sky@cafe.kr' });
  await saveRuleForm();
  // Its mails are new ones, and what is open of the last days is still its own.
  expect(loadPsmAutoSchedules()).toMatchObject([{ rev: 2, createdAt: rule.createdAt, email: 'sky@cafe.kr' }]);
});

test('an address that was typed for a rule stays its own; one from the client’s card follows the card', async () => {
  const hasEmail = (email: string) => {
    state.clients = [aClient({ client_name: '하늘카페', email })];
    announceAllRows();
  };
  const save = (email?: string) => {
    // Without a party in the draft, the next choice counts as a new one and fetches the card's
    // address. Otherwise the address of the previous save would stay.
    ruleDraft.set({ vendorName: '' });
    chooseParty('하늘카페');
    if (email) ruleDraft.set({ email });
    return saveRuleForm();
  };
  savePsmAutoSchedules([]);
  hasEmail('sky@cafe.kr');
  await save();
  await save('boss@cafe.kr');
  const recipients = () => loadPsmAutoSchedules().map(recipientOf);
  expect(recipients()).toEqual(['boss@cafe.kr', 'sky@cafe.kr']);
  hasEmail('new@cafe.kr');
  // Only the rule saved without typing moves with the card. The later rule stands first in the
  // list.
  expect(recipients()).toEqual(['boss@cafe.kr', 'new@cafe.kr']);
  hasEmail('');
  expect(recipients()).toEqual(['boss@cafe.kr', '']);
  // The card gets the address that is typed now, and takes it away again.
  savePsmAutoSchedules([]);
  await save('sky@cafe.kr');
  expect(recipients()).toEqual(['sky@cafe.kr']);
  hasEmail('');
  expect(recipients()).toEqual(['']);
  hasEmail('new@cafe.kr');

  // Earlier versions noted no recipient, and had written the last address into the card.
  const stored = ['boss@cafe.kr', 'tax@office.kr'].map((email) => {
    const { recipient: _, ...rule } = newRule({ ...ruleDraft.get(), vendorName: '하늘카페', email });
    return rule as StatementScheduleRule;
  });
  savePsmAutoSchedules(stored);
  expect(recipients()).toEqual(['boss@cafe.kr', 'tax@office.kr']);
  savePsmAutoSchedules(stored.slice(0, 1));
  // Alone, the rule without a noted recipient follows the card. Beside a second one with another
  // address, each kept its own.
  expect(recipients()).toEqual(['new@cafe.kr']);
});

test('a rule for the first days of a month proposes the month before, until another one is chosen', () => {
  ruleDraft.reset({ ...ruleDraft.get(), dayOfMonth: 'last', periodMode: 'current_month' });
  managerView.patch({ editing: undefined });
  const monthOn = (dayOfMonth: string) => {
    ruleDraft.set({ dayOfMonth });
    return ruleDraft.get().periodMode;
  };
  // Days 5 and 10 propose the month before, 25 and the last day the current one. The mixed order
  // shows that a proposal doesn't count as a choice and is replaced by the next.
  expect(['5', '25', '10', 'last'].map(monthOn)).toEqual([
    'prev_month',
    'current_month',
    'prev_month',
    'current_month',
  ]);
  ruleDraft.set({ periodMode: 'all_unpaid' });
  // Day 5 gave `prev_month` above, but now the mode was set by hand and has to stay.
  expect(monthOn('5')).toBe('all_unpaid');
});
