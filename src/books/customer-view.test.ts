/*
 * Checks what a customer gets to read of a job: a title without prices, payment notes and remarks,
 * the memo of the quote, and a phone number that isn't another client's. The tests build events
 * and read them through `customerViewOf`. The phone test needs clients in state as well, and the
 * last one first sends the job through the sales ledger.
 */
import { expect, test } from 'vitest';
import { aClient, anEvent } from '../../test/fixtures';
import { aDocument } from '../../test/ledger';
import { announceRows } from '../core/data/derived';
import { state } from '../core/state';
import { customerViewOf } from './customer-view';
import { BLANK_ROW } from './documents/item-rows';
import { applyAutoSalesLedgerAndStrictUnpaid } from './titles/sale-of-title';

test('a customer reads what was written for them, and none of the notes on their job', () => {
  // The same words stand in the description, the checklist and the ledger's memo, so one search at
  // the end finds a leak from these.
  const secret = '사장님 깐깐하심, 외주 마진 주의';
  const job = anEvent({
    title: '[시공/설치] 하늘카페 간판 (복제)',
    description: secret,
    subtasks: [{ text: secret, done: false }],
    quote_data: { items: [], files: [], memo: '설치 후 1년 보증' },
  });
  expect(customerViewOf(job)).toMatchObject({ title: '하늘카페 간판', memo: '설치 후 1년 보증' });
  const items = [{ ...BLANK_ROW, name: '채널간판', supply: 100_000, tax: 10_000, total: 110_000 }];
  const sale = aDocument('sales', 110_000, { memo: secret, items });
  expect(customerViewOf(sale).title).toBe('채널간판');
  const priced = anEvent({
    title: '하늘카페 간판 30만원 계약금 10만원 부가세 별도',
    quote_data: { items: [{ name: '간판', qty: 1, unitPrice: 300_000 }], files: [], memo: '' },
  });
  expect(customerViewOf(priced).title).toBe('간판');
  // A summary of these rows would begin with 철거; with several rows and a price in the title, the
  // work named there comes first.
  const rows = ['철거', '목공', '도장'].map((name) => ({ name, qty: 1, unitPrice: 1_000_000 }));
  const interior = anEvent({
    title: '하늘카페 인테리어 3300만원',
    client_name: '하늘카페',
    quote_data: { items: rows, files: [], memo: '' },
  });
  expect(customerViewOf(interior).title).toBe('인테리어');
  // As the cloud gives an event that was entered without a client, and as the ledger does.
  for (const client_name of [null, '미지정 매출처'])
    expect(customerViewOf({ ...priced, client_name }).client).toBe('');
  expect(JSON.stringify([customerViewOf(job), customerViewOf(sale)])).not.toContain(secret);
});

// A bracket goes when it holds a remark and stays when it says where, as (2층 전면) does; 12/24 stays
// because it dates the occasion, while 12/28 goes with the payment. A title that is the client's
// name alone is kept, since the name is cut off just when a space follows it.
test.each([
  ['하늘카페 간판 교체 (급함, 사장님 깐깐함)', '간판 교체'],
  ['[시공/설치] 하늘카페 2호점 창문 시트 (2층 전면)', '2호점 창문 시트 (2층 전면)'],
  ['하늘카페 도어락 교체 비번 1004*', '도어락 교체'],
  ['하늘카페', '하늘카페'],
  ['하늘카페 돌출간판 견적', '돌출간판'],
  ['하늘카페 견적', '견적'],
  ['하늘카페 현수막 6만원 5만원에 해줌', '현수막'],
  ['하늘카페 어닝 80만원 12/28 선금 30만원 입금', '어닝'],
  ['하늘카페 인테리어 3300만원 계약금 1000만원 12/1 받음 잔금 12/20', '인테리어'],
  ['하늘카페 12/24 행사 현수막 8만원', '12/24 행사 현수막'],
])('하늘카페 reads of "%s": %s', (title, work) => {
  expect(customerViewOf(anEvent({ title, client_name: '하늘카페' })).title).toBe(work);
});

test.each(['간판 월말정산', '간판 외상', '간판 (완납)'])(
  'of the job "%s" a customer reads the work',
  (title) => {
    // The title has no sum in it; as the event has an `amount`, its title still passes through the
    // removal of money notes.
    const job = anEvent({ title: `하늘카페 ${title}`, client_name: '하늘카페', amount: 80_000 });
    expect(customerViewOf(job).title).toBe('간판');
  },
);

test("the phone number on a client's paper isn't that of the client whose job it was before", () => {
  const [former, present] = ['010-1111-1111', '010-2222-2222'];
  state.clients = [
    aClient({ client_name: '하늘카페', contact_phone: former }),
    aClient({ client_name: '미소치과', contact_phone: present }),
    aClient({ client_name: '새봄상사' }),
  ];
  // `phoneOwners` is derived from this table and has to hear of the change, or it could go by
  // former clients.
  announceRows('cal_clients', 'remote');
  const phoneOf = (client_name: string, contact_phone: string) =>
    customerViewOf(anEvent({ client_name, contact_phone })).phone;
  expect(phoneOf('미소치과', former)).toBe(present);
  // Owners are looked up by digits, so the missing hyphens don't hide that the number is another
  // client's.
  expect(phoneOf('새봄상사', '01011111111')).toBe('');
  expect(phoneOf('하늘카페', former)).toBe(former);
  // A number that belongs to no client in the list stays as it was typed.
  expect(phoneOf('미소치과', '010-3333-3333')).toBe('010-3333-3333');
});

test.each(['', ' -', ' /', ',', '.', ' →', ' *'])(
  'what stands behind a price and "%s" is on no paper, unless it belongs to the work',
  (sign) => {
    const read = (title: string) => {
      const job = anEvent({ title: `하늘카페 ${title}`, client_name: '하늘카페', amount: 800_000 });
      const { title: work, items } = customerViewOf(applyAutoSalesLedgerAndStrictUnpaid(job));
      // Item names are read along with the title, since a remark could reach a paper by either.
      return [work, ...items.map(({ name }) => name)];
    };
    for (const note of ['진상', '우리가 손해', '지난번 오타 사과할것', '사장님 까다로움', '진상 원가 9만원'])
      expect(read(`간판 교체 80만원${sign} ${note}`), note).toEqual(['간판 교체', '간판 교체']);
    // The 철거 that the price includes belongs to the work and stays, though its own sum and the
    // remark behind it go.
    for (const name of read('간판 80만원 (철거 20만원 포함) 진상'))
      expect(name).toMatch(/^간판 \(철거 포함\)$/);
  },
);
