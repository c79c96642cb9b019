/*
 * Checks in an opened page which party a typed name comes to, and how registering a party or
 * settings kept on the device bear on that. Each test opens its own page, and its steps build on
 * each other: a card saved midway changes what later calls find.
 */
import { expect, test } from 'vitest';
import { aClient, anEvent, WORKSPACE } from '../../../test/fixtures';
import { openPage, rowsOn, run } from '../../../test/page';

test('a typed name gets the first stored spelling, also by the name of its book', async () => {
  const page = await openPage({
    clients: ['바다 인쇄', '(주)한빛', '하늘', '(주)하늘', '사회복지법인 한마음요양원']
      .map((client_name) => aClient({ client_name }))
      .concat(aClient({ client_name: '문닫은집', is_deleted: true })),
    events: ['바다인쇄', ' GS 마트', '미지정 고객'].map((client_name) => anEvent({ client_name })),
  });
  const resolve = (name: string) => run(page, 'resolveCanonicalVendorName', name);
  // The card and an event differ only in a space and share one key; cards are entered first, so
  // the card's spelling wins.
  expect(await resolve('바다인쇄')).toEqual({ name: '바다 인쇄', exists: true });
  // No card has this name: it comes from an event, trimmed.
  expect(await resolve('gs마트')).toEqual({ name: 'GS 마트', exists: true });
  for (const [typed, name] of [
    ['한빛 ㈜', '(주)한빛'],
    ['한마음요양원', '사회복지법인 한마음요양원'],
    ['하늘', '하늘'],
    ['(주) 하늘', '(주)하늘'],
    ['주식회사 하늘', '(주)하늘'],
  ])
    expect(await resolve(typed!)).toEqual({ name, exists: true });
  // These stay new: a legal form that the stored name lacks, a deleted card, a placeholder that an
  // event carries, and the empty name.
  for (const name of ['주식회사 바다인쇄', '재단법인 하늘', '문닫은집', '미지정 고객', '별빛장부', '']) {
    expect(await resolve(` ${name} `)).toEqual({ name, exists: false });
  }
  // 별빛장부 was unknown in the loop above; the book name in this memo now leads it to the card.
  await run(page, 'batchUpsertToCloud', 'cal_clients', [
    aClient({ client_name: '별빛상회', memo: '[장부명: 별빛 장부]' }),
  ]);
  expect(await resolve('별빛장부')).toEqual({ name: '별빛상회', exists: true });
});

test('a new sales party is registered once, with the next ledger code, and is known at once', async () => {
  const page = await openPage({ clients: [aClient({ memo: '[장부번호: 1007]' })] });
  const title = '다온 상사 간판 50만원';
  expect(await run(page, 'parseScheduleSmartTitle', title)).toMatchObject({ vendorName: '다온 상사' });

  const [bizNo, details] = ['123-45-67890', { email: 'a@daon.example', bizType: '도매', vatCalc: 'none' }];
  const register = (name: string) => run(page, 'ensureSalesVendorRegistered', name, { bizNo, ...details });
  expect(await register(' 다온상사 ')).toEqual({ name: '다온상사', createdNew: true });
  // Without its space the name has the key of the card just saved, so no second one is made.
  expect(await register('다온 상사')).toEqual({ name: '다온상사', createdNew: false });
  expect(await register(' ')).toEqual({ name: '', createdNew: false });

  expect(await rowsOn(page, 'clients')).toHaveLength(2);
  expect(await run(page, 'getPartyMasterConfig', '다온상사')).toMatchObject({
    ...details,
    bizNumber: bizNo,
    code: '1008',
    role: 'sales',
    ledgerBook: '외상매출',
  });
  expect(await run(page, 'parseScheduleSmartTitle', title)).toMatchObject({ vendorName: '다온상사' });
});

test('what an earlier version has kept of a client here parts it from nobody whom a colleague has merged it with', async () => {
  // 하늘 has settings here but no card: it is only another spelling on the card of 구름.
  const kept = JSON.stringify({
    하늘: { ceo: '강하늘', code: '1007' },
    구름: { ceo: '구대표', fax: '02-9' },
  });
  const page = await openPage({
    storage: { [`zodaz_vendor_meta_v1_${WORKSPACE}`]: kept },
    clients: [aClient({ client_name: '구름', memo: '[다른이름: 하늘]' })],
  });
  expect(await run(page, 'resolveCanonicalVendorName', '하늘')).toEqual({ name: '구름', exists: true });
  // The settings reach the card through an asynchronous save, so this asks until they are there.
  await expect
    .poll(() => run(page, 'getPartyMasterConfig', '구름'))
    .toMatchObject({ ceo: '구대표', fax: '02-9' });
});
