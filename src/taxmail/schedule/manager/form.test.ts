import { expect, test } from 'vitest';
import { aClient } from '../../../../test/fixtures';
import { announceAllRows } from '../../../core/derived';
import { state } from '../../../core/state';
import { chooseParty, ruleDraft } from './form';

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
  expect(chosen('간판나라')).toMatchObject({ vendorName: '(주)간판나라', email: 'nara@sign.kr' });
  ruleDraft.set({ email: 'boss@sign.kr' });
  expect(chosen('간판나라').email).toBe('boss@sign.kr');
  expect(chosen('미소치과').email).toBe('');
});
