/*
 * Checks the trash from both ends: the order of trashItems directly on the state, and the delete,
 * restore and empty commands in a real page. The page tests seed rows, run commands by name, and
 * then read the toasts and the stored rows. They cover what becomes of money already received,
 * which sales outlast an emptying, what staff may restore, and how a client card returns.
 */
import { expect, test } from 'vitest';
import { aClient, anEvent, USERS } from '../../../test/fixtures';
import { aDocument, booksOf } from '../../../test/ledger';
import { openPage, rowsOn, run, runAgreed, says, toastsOn } from '../../../test/page';
import { announceAllRows } from '../../core/data/derived';
import { state } from '../../core/state';
import { trashItems } from './trash';

test('the trash begins with what was deleted last', () => {
  // The three differ only in their hour and are put into the state out of order, so the expected
  // order can come only from the sort.
  const deleted = (id: string, hour: string) =>
    anEvent({ id, is_deleted: true, updated_at: `2026-12-29T${hour}:00:00Z` });
  state.currentUser = USERS.admin;
  state.events = [deleted('noon', '12'), deleted('evening', '18'), deleted('morning', '08')];
  // The state was filled by direct assignment, so the derived lists have to be told that their
  // rows are new.
  announceAllRows();
  expect(trashItems().event.map(({ id }) => id)).toEqual(['evening', 'noon', 'morning']);
});

test('a deleted job says which money goes with it; what a voucher paid stays', async () => {
  // Part of the price is noted as paid on the job itself, 200,000 of 440,000, with no collection
  // row of its own. That money leaves the books with the job, whereas the collection of 100,000
  // for the sale is a separate row and stays.
  const paidAlone = { amount: 440_000, paid_amount: 200_000, payment_status: 'partial' };
  const job = anEvent({ client_name: '행복마트', ...paidAlone });
  const invoiced = anEvent({ client_name: '행복마트', ...paidAlone, tax_invoice_status: 'issued' });
  const sale = aDocument('sales', 300_000);
  const page = await openPage({
    events: [job, invoiced, ...booksOf(sale, aDocument('collection', 100_000))],
  });
  // Only the toasts that speak of received money, so that others appearing meanwhile do not
  // disturb the count.
  const tells = async () => (await toastsOn(page)).filter((toast) => toast.includes('받은 돈'));
  await run(page, 'quickDeleteEventById', sale.id, null, true);
  await says(page, '삭제되었습니다');
  // Deleting the sale must not claim that received money went with it, since its collection is
  // still booked.
  expect(await tells()).toEqual([]);
  await says(page, '따로 등록한 수금 100,000원은 그대로 남아');
  await run(page, 'quickDeleteEventById', job.id, null, true);
  const told = expect.stringContaining('받은 돈 200,000원도 장부에서 빠졌습니다');
  await expect.poll(tells).toEqual([told]);
  await runAgreed(page, 'deletePurchaseStatementById', invoiced.id);
  // The second deletion goes through another command and must give the same message once more,
  // hence two equal entries.
  await expect.poll(tells).toEqual([told, told]);
  await says(page, '수정세금계산서를 발행해 주세요');
  // An offer to book money is over when its matter is.
  await page.locator('.toast', { hasText: '받은 돈 남기기' }).first().waitFor();
  // The page's clock is moved on by a minute instead of waiting; by then no toast with a button
  // may be left.
  await page.clock.fastForward('01:00');
  await expect.poll(() => page.locator('.toast:has(button)').count()).toBe(0);
});

test('emptying the trash keeps a sale whose invoice the tax office has', async () => {
  const invoiced = anEvent({ id: 'invoiced', amount: 110_000, tax_invoice_status: 'issued' });
  const page = await openPage({ events: [invoiced, anEvent({ id: 'visit', is_deleted: true })] });
  await run(page, 'quickDeleteEventById', 'invoiced', null, true);
  await runAgreed(page, 'emptyAllTrash');
  await says(page, '세금계산서를 발행했던 매출 1건은');
  // The visit was in the trash from the start and is gone; the invoiced sale was deleted just
  // before and is still stored.
  expect((await rowsOn(page, 'events')).map(({ id }) => id)).toEqual(['invoiced']);
});

test('an employee brings a job back, but none with a price', async () => {
  const deleted = { is_deleted: true, client_name: '행복마트' };
  const page = await openPage({
    role: 'staff',
    events: [
      anEvent({ ...deleted, title: '실측' }),
      anEvent({ ...deleted, title: '시공', amount: 440_000, payment_status: 'unpaid' }),
    ],
  });
  await run(page, 'openTrashModal');
  const restore = (title: string) =>
    page.locator('.trash-row', { hasText: title }).getByText('1초 복구').click();
  await restore('실측');
  await says(page, "'실측' 일정이 복구되었습니다!");
  await restore('시공');
  await page.getByText('금액이 있는 일정 복구').waitFor();
  // The job without a price is back. The priced one only brought up the question about the finance
  // right, so it is still marked as deleted.
  expect((await rowsOn(page, 'events')).map(({ is_deleted }) => is_deleted)).toEqual([false, true]);
});

test('a deleted client card comes back from the trash, also onto the one that the next job has made', async () => {
  const card = aClient({ biz_number: '123-45-67890', contact_phone: '010-1' });
  const page = await openPage({
    clients: [card],
    events: [anEvent({ client_name: '하늘카페' }), anEvent({ title: '전에 지운 일', is_deleted: true })],
  });
  const deleteCard = async () => {
    await run(page, 'openClientHistoryModal', '하늘카페');
    await run(page, 'toggleClientProfileEditor', true, '하늘카페');
    await runAgreed(page, 'deleteClientProfile');
    await expect.poll(() => rowsOn(page, 'clients')).toEqual([]);
  };
  const restoreCard = async () => {
    await run(page, 'openTrashModal');
    // A locator is looked up anew at each use, so this means whichever row is on top at that
    // moment. Once the card is restored, the event deleted earlier moves up, and waiting for its
    // title shows that the card has left the list.
    const last = page.locator('.trash-row').first();
    expect(await last.textContent()).toContain('[거래처 카드] 하늘카페');
    await last.getByText('1초 복구').click();
    await last.getByText('전에 지운 일').waitFor();
    return (await rowsOn(page, 'clients')).map((each) => [each.biz_number, each.contact_phone]);
  };
  await deleteCard();
  expect(await restoreCard()).toEqual([['123-45-67890', '010-1']]);
  await deleteCard();
  // Stands for the row that a new job makes while the old card is in the trash. The restored card
  // then has the old business number 123-45-67890 but keeps the newer phone 010-2.
  await run(page, 'batchUpsertToCloud', 'cal_clients', [aClient({ contact_phone: '010-2' })]);
  expect(await restoreCard()).toEqual([['123-45-67890', '010-2']]);
  const history = (await rowsOn(page, 'auditLogs')).filter(({ target_type }) => target_type === 'client');
  // The newest entry comes first: two rounds of deleting and restoring, read backwards.
  expect(history.map(({ action_type }) => action_type)).toEqual(['RESTORE', 'DELETE', 'RESTORE', 'DELETE']);
});
