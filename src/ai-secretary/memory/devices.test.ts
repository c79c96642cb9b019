/*
 * Opens browser pages as the devices of one firm, tells the assistant facts on some and reads on
 * the others what has arrived. The pages share a cloud that runs for the whole file, and each test
 * founds a firm under its own code. Changes travel in the background, so expectations are polled
 * until they hold. One test follows facts that belong to administrators, the other a renamed
 * customer.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { foundFirm, logIn, openDevice, startFirmCloud, stopFirmCloud } from '../../../test/firm-devices';
import { aClient, USERS } from '../../../test/fixtures';
import { rowsOn, run } from '../../../test/page';
import type { aiSecretaryMemory } from './memory';

beforeAll(startFirmCloud);
afterAll(stopFirmCloud);

/**
 * The memory module puts this object on globalThis, where code that runs inside the page can reach
 * it.
 */
type Memory = { aiSecretaryMemory: typeof aiSecretaryMemory };

/**
 * Reads what the page's user may see, not what the device stores. Sorted, because the memory lists
 * the newest first.
 */
const factsOn = (page: Page) =>
  page.evaluate(() =>
    (window as unknown as Memory).aiSecretaryMemory
      .getAll()
      .map(({ fact }) => fact)
      .sort(),
  );
/**
 * The keyword is handed over as an argument: the inner function runs in the page and can't see
 * variables of the test.
 */
const removeOn = (page: Page, keyword: string) =>
  page.evaluate(
    (text) => (window as unknown as Memory).aiSecretaryMemory.removeByKeyword(text)?.fact,
    keyword,
  );
const tell = (page: Page, fact: string) => run(page, 'handleUserCommand', `기억해: ${fact}`);

test('what an administrator has told reaches administrators’ devices alone, also what an earlier version has left on others', async () => {
  const code = 'firm-memory';
  const time = '2026-03-01T00:00:00.000Z';
  // There is no authorId, so whose a fact is can be told by the author's name alone. mem_1 bears
  // the administrator's name and has to move; mem_2 bears an employee's and stays for everybody.
  const left = { category: '일반', createdAt: time, updatedAt: time };
  const items = [
    { ...left, id: 'mem_1', fact: '박경리 연봉 협상 중', author: USERS.admin.name },
    { ...left, id: 'mem_2', fact: '열쇠는 화분 밑', author: USERS.staff.name },
  ];
  const device = (user: { id: string }, storage = {}, isPhone = false) =>
    openDevice({ zodaz_workspace_id: code, zodaz_current_user_id: user.id, ...storage }, '', isPhone);
  const office = await foundFirm(code);
  const home = await device(USERS.admin);
  await logIn(home, USERS.admin.id, '1111');
  // Stands in the phone's storage under the key that the memory reads for this workspace.
  const stored = { [`ai_sec_memories_v1_${code}`]: JSON.stringify({ version: 1, items, deletedIds: {} }) };
  const phone = await device(USERS.staff, stored, true);
  await tell(office, '박경리 3월에 해고 예정');
  await tell(phone, '월요일은 실측부터');

  const forAll = ['열쇠는 화분 밑', '월요일은 실측부터'];
  for (const page of [office, home])
    await expect
      .poll(() => factsOn(page))
      .toEqual(['박경리 3월에 해고 예정', '박경리 연봉 협상 중', ...forAll]);
  await expect.poll(() => factsOn(phone)).toEqual(forAll);
  // Looks into the raw rows and the stored copy. The list of facts would hide an administrator's
  // fact even if it were still on the phone.
  const copies = () =>
    phone.evaluate(`JSON.stringify(state.memos) + localStorage['ai_sec_memories_v1_${code}']`);
  await expect.poll(copies).not.toContain('박경리');

  // Told at the office and removed at home, so administrators' facts can be deleted from either
  // device.
  expect(await removeOn(home, '해고')).toBe('박경리 3월에 해고 예정');
  expect(await removeOn(office, '실측')).toBe('월요일은 실측부터');
  await expect.poll(() => factsOn(office)).toEqual(['박경리 연봉 협상 중', '열쇠는 화분 밑']);
  await expect.poll(() => factsOn(phone)).toEqual(['열쇠는 화분 밑']);
});

test('a party that one employee renames is called so in what each has told, once', async () => {
  const code = 'firm-renames';
  const office = await foundFirm(code, undefined, { clients: [aClient()] });
  const device = (user: { id: string }) =>
    openDevice({ zodaz_workspace_id: code, zodaz_current_user_id: user.id });
  const [pc, phone] = [await device(USERS.manager), await device(USERS.staff)];
  await logIn(pc, USERS.manager.id, '2222');
  for (const page of [pc, phone]) await expect.poll(() => rowsOn(page, 'clients')).toHaveLength(1);
  await tell(phone, '하늘카페 사장님은 오전에만 통화');
  // The first fact has to be on the PC before the second is told there, so both devices start the
  // rename with both facts.
  await expect.poll(() => factsOn(pc)).toHaveLength(1);
  await tell(pc, '하늘카페 주차는 뒤편');
  await expect.poll(() => factsOn(phone)).toHaveLength(2);
  const [client] = await rowsOn(pc, 'clients');
  // Sends the whole client row with another name. Each device then renames in the facts that its
  // user may change, and the result must hold the new name once.
  await run(pc, 'batchUpsertToCloud', 'cal_clients', [{ ...client, client_name: '푸른카페' }]);
  for (const page of [office, pc, phone])
    await expect
      .poll(() => factsOn(page))
      .toEqual(['푸른카페 사장님은 오전에만 통화', '푸른카페 주차는 뒤편']);
});
