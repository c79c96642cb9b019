import { expect, test, vi } from 'vitest';
import { anEvent, aUser, TODAY } from '../../../test/fixtures';
import { aDocument, booksOf, PARTY } from '../../../test/ledger';
import { withoutPage } from '../../../test/no-page';
import { contractOf, offerAsWhole, openBillFor } from '../../books/titles/contracts';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import { toggleEventDone } from './quick-actions';

// There is neither a disk nor a screen in this process.
vi.mock('../../core/store', async (original) => ({
  ...(await original<typeof import('../../core/store')>()),
  saveChangesNow: () => Promise.resolve(),
}));
vi.mock('../../core/toast', async (original) => ({
  ...(await original<typeof import('../../core/toast')>()),
  showToast: vi.fn(),
}));

test.each([
  ['사무실 인테리어 중도금', 11_000_000, 'contract'],
  ['2차 기성 청구', 11_000_000, 'contract'],
  ['교실 수선 선급금', 11_000_000, 'contract'],
  ['인테리어 1차 30% 청구', 11_000_000, 'contract'],
  ['인테리어 중간정산', 11_000_000, 'contract'],
  // More than is open, other work, and a word that only begins like a stage.
  ['잔금', 44_000_000, undefined],
  ['추가 붙박이장', 1_000_000, undefined],
  ['기성품 문짝', 1_000_000, undefined],
])('%s of %d won belongs to %s', (text, amount, id) => {
  booksOf(anEvent({ id: 'contract', client_name: PARTY, title: '인테리어', amount: 33_000_000 }));
  expect(contractOf({ party: PARTY, text, amount })?.id).toBe(id);
});

test.each([
  // Money of the contract, in words that no list can hold.
  ['마루 변경으로 30만원', true],
  ['변기 1개 빼고 427만원', true],
  ['옥상 하자보수비 30만원 에이스방수 부담', true],
  // Sold, or bought for the work?
  ['석고보드 40장 30만원', true],
  ['우레탄 20kg 5통 30만원', true],
  ['베란다 도배 35만원', false],
  ['오픈 이벤트 현수막 30만원', false],
  ['추가 붙박이장 손잡이 12만원', false],
  ['지하주차장 우레탄 방수 30만원', false],
  ['처마 빗물받이 30만원', true],
])('"%s" may be about the contract that goes on: %s', (text, isAsked) => {
  withoutPage(`${TODAY}T09:00:00+09:00`);
  const contract = { client_name: PARTY, title: '리모델링', amount: 33_000_000, payment_status: 'unpaid' };
  booksOf(anEvent({ ...contract, id: 'contract', start_date: TODAY }));
  const bill = { party: PARTY, text: `${PARTY} ${text}`, amount: 300_000 };
  expect(openBillFor(bill)?.id).toBe(isAsked ? 'contract' : undefined);
  booksOf(anEvent({ ...contract, amount: 330_000 }));
  expect(openBillFor(bill), 'small work').toBeUndefined();
});

test.each([
  ['간판 300만원에 해주기로', 3_000_000, true],
  ['간판 350인데 300으로 해주기로 함', 3_000_000, true],
  ['간판이랑 썬팅 합쳐서 360만원', 3_600_000, true],
  ['배너 2장 합쳐서 10만원', 100_000, false],
  ['화장실 리모델링 최종 450만원', 4_500_000, true],
  ['간판 300만원', 3_000_000, false],
  ['배너 10만원에 해주기로', 100_000, true],
  ['어닝 300만원에 해주기로', 3_000_000, true],
  ['추가 간판 300만원에 해주기로', 3_000_000, false],
])('"%s" of %d won may be the new price of a sign for 3,300,000: %s', (text, amount, isAsked) => {
  withoutPage(`${TODAY}T09:00:00+09:00`);
  const sign = { client_name: PARTY, title: '간판', amount: 3_300_000, start_date: TODAY };
  booksOf(anEvent({ ...sign, id: 'sign', payment_status: 'unpaid' }));
  expect(openBillFor({ party: PARTY, text, amount })?.id).toBe(isAsked ? 'sign' : undefined);
  booksOf(anEvent({ ...sign, payment_status: 'paid', paid_amount: 3_300_000 }));
  expect(openBillFor({ party: PARTY, text, amount }), 'paid').toBeUndefined();
});

test.each([
  ['간판 교체', 1_815_000, 'offer'],
  ['간판 교체', 150_000, undefined],
  // Its visit bills nothing when it is done.
  ['간판 실측', 1_815_000, undefined],
  ['간판 교체', 1_815_000, undefined, 'in the trash'],
])('a job of 1,815,000 won may be that of the quote "%s" over %d', (title, amount, id, place?: string) => {
  const items = [{ name: '간판', qty: 1, unitPrice: amount }];
  const quote_data = { items, files: [], memo: '' };
  const offer = { client_name: PARTY, title, amount, payment_status: 'none', quote_data };
  booksOf(anEvent({ ...offer, id: 'offer', is_deleted: Boolean(place) }));
  expect(offerAsWhole({ party: PARTY, text: '간판 시공', amount: 1_815_000 })?.id).toBe(id);
});

test('who bills each stage by itself is asked nothing', () => {
  booksOf(aDocument('sales', 11_000_000, { memo: '1차 기성', date: TODAY }));
  expect(contractOf({ party: PARTY, text: '2차 기성', amount: 11_000_000 })).toBeUndefined();
});

test.each([
  ['바닥 공사 계약금액 3300만원', 33_000_000, true],
  ['칸막이 990만원 계약금 300만원', 9_900_000, true],
  ['칸막이 990만원 (계약금 300만원, 잔금 690만원)', 9_900_000, true],
  ['칸막이 900만원 부가세 별도 계약금 300만원', 9_900_000, true],
  ['칸막이 990만원 계약금 50% 잔금 50%', 9_900_000, true],
  ['칸막이 990만원 1차 기성 500만원 2차 기성 490만원', 9_900_000, true],
  ['칸막이 990만원 유보금 10%', 9_900_000, true],
  ['칸막이 990만원 (선급금 30%, 1차 기성 40%, 준공금 30%)', 9_900_000, true],
  ['칸막이 선급금 30% 기성 40% 잔금 30%', 9_900_000, true],
  ['칸막이 900만원 VAT별도 선급금 30% 잔금 70%', 9_900_000, true],
  ['칸막이 990만원 선급금 70%', 9_900_000, true],
  ['칸막이 1차 기성 30% 2차 기성 30%', 9_900_000, false],
  ['칸막이 990만원 기성 30%', 9_900_000, false],
  ['칸막이 중도금 500만원 부가세 별도', 5_500_000, false],
  ['중도금 30% 990만원', 9_900_000, false],
  ['1차 기성 990만원 계약금 300만원 공제', 9_900_000, false],
])('%s: with %d won, of which a stage may be a part: %s', (title, amount, isWhole) => {
  booksOf(anEvent({ id: 'contract', client_name: PARTY, title, amount }));
  const contract = contractOf({ party: PARTY, text: '중도금 청구', amount: 3_000_000 });
  expect(contract?.id).toBe(isWhole ? 'contract' : undefined);
});

test.each([
  [PARTY, true],
  ['금강건설', false],
])('a stage that is ticked off brings no money, which is said while %s owes any', async (client, owes) => {
  withoutPage(`${TODAY}T09:00:00+09:00`);
  const stage = anEvent({ id: 'stage', title: '중도금 100만원', client_name: client });
  booksOf(aDocument('sales', 3_000_000), stage);
  await toggleEventDone('stage');
  vi.useRealTimers();
  const said = String(vi.mocked(showToast).mock.lastCall?.[0]);
  expect(said).toContain('완료 처리했습니다');
  expect(said.includes('[수금 등록]')).toBe(owes);
});

test('an employee who ticks off a visit that took the sizes reads that nothing is billed, without the price', async () => {
  withoutPage(`${TODAY}T09:00:00+09:00`);
  const quote_data = { items: [{ name: '간판', qty: 1, unitPrice: 1_815_000 }], files: [], memo: '' };
  booksOf(
    anEvent({ id: 'visit', title: '간판 실측', amount: 1_815_000, payment_status: 'none', quote_data }),
  );
  state.currentUser = aUser({ role: 'staff' });
  await toggleEventDone('visit');
  state.currentUser = null;
  vi.useRealTimers();
  expect(vi.mocked(showToast).mock.lastCall?.[0]).toMatch(/청구하지 않았습니다(?!.*1,815,000)/);
});
