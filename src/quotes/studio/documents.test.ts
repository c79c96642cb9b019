import { expect, test } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { state } from '../../core/state';
import { addDays, today } from '../../core/values/dates';
import { addUp, allDocuments, filterDocuments } from './documents';

test('what is planned for tomorrow is listed, and owed by nobody yet', () => {
  const job = (client_name: string, day: number, amount: number) =>
    anEvent({ client_name, amount, start_date: addDays(today(), day), payment_status: 'unpaid' });
  state.events = [job('하늘카페', 1, 3_300_000), job('바다횟집', 0, 110_000)];
  const documents = allDocuments();
  expect(addUp(documents)).toMatchObject({ unpaid: 110_000, unpaidCount: 1, planned: 3_300_000 });
  const unpaid = filterDocuments(documents, { tab: 'unpaid', period: 'all', client: '', query: '' });
  expect(unpaid.map(({ event }) => event.client_name)).toEqual(['바다횟집']);
});
