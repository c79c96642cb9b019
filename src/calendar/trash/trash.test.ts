import { expect, test } from 'vitest';
import { anEvent, USERS } from '../../../test/fixtures';
import { aDocument, booksOf } from '../../../test/ledger';
import { openPage, run, runAgreed, says, toastsOn } from '../../../test/page';
import { announceAllRows } from '../../core/data/derived';
import { state } from '../../core/state';
import { trashItems } from './trash';

test('the trash begins with what was deleted last', () => {
  const deleted = (id: string, hour: string) =>
    anEvent({ id, is_deleted: true, updated_at: `2026-12-29T${hour}:00:00Z` });
  state.currentUser = USERS.admin;
  state.events = [deleted('noon', '12'), deleted('evening', '18'), deleted('morning', '08')];
  announceAllRows();
  expect(trashItems().event.map(({ id }) => id)).toEqual(['evening', 'noon', 'morning']);
});

test('a deleted job says which money goes with it; what a voucher paid stays', async () => {
  const paidAlone = { amount: 440_000, paid_amount: 200_000, payment_status: 'partial' };
  const job = anEvent({ client_name: '행복마트', ...paidAlone });
  const invoiced = anEvent({ client_name: '행복마트', ...paidAlone, tax_invoice_status: 'issued' });
  const sale = aDocument('sales', 300_000);
  const page = await openPage({
    events: [job, invoiced, ...booksOf(sale, aDocument('collection', 100_000))],
  });
  const tells = async () => (await toastsOn(page)).filter((toast) => toast.includes('받은 돈'));
  await run(page, 'quickDeleteEventById', sale.id, null, true);
  await says(page, '삭제되었습니다');
  expect(await tells()).toEqual([]);
  await says(page, '따로 등록한 수금 100,000원은 그대로 남아');
  await run(page, 'quickDeleteEventById', job.id, null, true);
  const told = expect.stringContaining('받은 돈 200,000원도 장부에서 빠졌습니다');
  await expect.poll(tells).toEqual([told]);
  await runAgreed(page, 'deletePurchaseStatementById', invoiced.id);
  await expect.poll(tells).toEqual([told, told]);
  await says(page, '수정세금계산서를 발행해 주세요');
});
