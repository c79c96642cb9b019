/*
 * Types Korean titles into a new or stored event form and checks which notice about money comes
 * back. Most cases first set the user and the books, because the notices read rights and open
 * claims from shared state and not from their arguments. A new form is either judged directly by
 * its title, or turned into a record first, as when it is saved. Expected texts are mostly
 * fragments, so a sum or a phrase around them may change without breaking a case.
 */
import { expect, test } from 'vitest';
import { aClient, anEvent, USERS } from '../../../test/fixtures';
import { aDocument, booksOf } from '../../../test/ledger';
import { payeeIn } from '../../books/titles/spending';
import { announceAllRows } from '../../core/derived';
import { state } from '../../core/state';
import { eventDraft } from '../event-modal/draft';
import { formOf, newForm } from '../event-modal/form';
import { openedForm } from '../event-modal/open';
import { recordOf } from '../event-modal/record';
import { differingPrice, unbookedMoney, unbookedPrice } from './unbooked-price';

const [PAYMENT, SECOND_PURCHASE] = ['이미 적은 매입의 대금이면', '새 매입으로 적었습니다'];

// With a cost of 1,320,000 the saved event would stand beside the purchase of the same sum that is
// in the books already, so the text must name the second purchase. The 50,000 for parts matches no
// debt and stays without a notice.
test.each([
  ['하도급비 132만원 송금 완료', 0, PAYMENT],
  ['잔금 132만원 송금', 0, PAYMENT],
  ['하도급비 132만원 송금 완료', 1_320_000, SECOND_PURCHASE],
  ['외상값 132만원 송금 완료', 1_320_000, SECOND_PURCHASE],
  ['부속 5만원 현금 결제', 50_000, undefined],
])('"%s" to a subcontractor who is owed 1,320,000, with a cost of %i', (title, expenseAmount, said) => {
  state.currentUser = USERS.admin;
  booksOf(aDocument('purchase', 1_320_000, { party: '대명전기' }));
  // The client has to be the party of the booked document, since the claim is looked up by the
  // client's name on the record.
  const form = { ...newForm('2026-03-10'), title: `대명전기 ${title}`, client: '대명전기', expenseAmount };
  // Amount, receipts and cost are read from the record but the title partly from the form, so both
  // must come from the same form.
  const note = unbookedMoney(form, recordOf(form, undefined, true));
  if (said) expect(note).toContain(said);
  else expect(note).toBeUndefined();
});

// With the price booked and no cost, the costs in the title are added up: 200,000 + 100,000 gives
// 300,000. A cost that is filled in silences the notice, and a margin (마진) is no cost. In "중 40
// 받음" the bare 40 stands right before the verb, so the sum counts as unknown and the text says
// 얼마가.
test.each([
  ['간판 110만원 외주비 20만원', 0, '제목의 원가 200,000원은 지출에 적지 않았습니다.'],
  ['간판 110만원 외주비 20만원', 200_000, undefined],
  ['간판 110만원 재료비 20만원 인건비 10만원', 0, '제목의 원가 300,000원은 지출에 적지 않았습니다.'],
  ['간판 110만원 마진 20만원', 0, undefined],
  ['간판 110만원 중 40 받음', 0, '얼마가 들어왔는지 제목만으로는 알 수 없어 받은 금액에 넣지 않았습니다.'],
])('"%s" with a cost of %i', (title, expenseAmount, said) => {
  state.currentUser = USERS.admin;
  const form = { ...newForm('2026-03-10'), title, client: '하늘카페', amount: 1_100_000, expenseAmount };
  // The notices on payment and on cost are joined into one string, so comparing the whole text
  // also proves that the other one kept silent.
  expect(unbookedMoney(form, recordOf(form, undefined, true))).toBe(said);
});

// Without the finance permission only the title counts: any sum in it brings the advice to tell
// the office, whatever the record holds.
test('an employee, for whom nothing is booked, is told to pass a sum on', () => {
  state.currentUser = USERS.staff;
  const noteOn = (title: string) => {
    const form = { ...newForm('2026-03-10'), title, client: '하늘카페' };
    return unbookedMoney(form, recordOf(form, undefined, true));
  };
  expect(noteOn('하늘카페 배너 5만원 받음')).toContain('사무실에 알려 주세요');
  expect(noteOn('하늘카페 배너 설치')).toBeUndefined();
});

// Figures without a clear unit, ranges and changed prices may be money and must not be dropped
// silently. Numbers of buildings, rooms, sizes and pieces must not raise a notice.
test.each([
  ['간판 3백', '청구액으로 잡지 않았습니다'],
  ['창고 4500 중 1500 입금', '청구액으로 잡지 않았습니다'],
  ['간판 350~400만', '청구액으로 잡지 않았습니다'],
  ['목수 일당 25', '청구액으로 잡지 않았습니다'],
  ['추가 120', '청구액으로 잡지 않았습니다'],
  ['관리비에서 200 들어옴', '청구액으로 잡지 않았습니다'],
  ['간판 330에서 300으로', '청구액으로 잡지 않았습니다'],
  ['총공사비 2600으로 증액', '새로 청구하지 않았습니다'],
  ['105동 1203호 방문', undefined],
  ['H빔 200x200 12개 도착', undefined],
])('"%s", of which nothing is booked, says so: %s', (title, said) => {
  state.currentUser = USERS.admin;
  const text = unbookedPrice({
    ...newForm('2026-03-10'),
    title: `하늘카페 ${title}`,
    client: '하늘카페',
  })?.text;
  if (said) expect(text).toContain(said);
  else expect(text).toBeUndefined();
});

// A row without a sum is one where nothing may be offered as spent: a debt being paid, a refund,
// or a price per head or piece whose total isn't said. VAT that is named as extra is added, so
// 120,000 becomes 132,000. A fourth value that is left out stands for an empty seller.
test.each([
  ['한국유통', '한국유통 포맥스 10장 12만원 매입', 120_000, '한국유통'],
  ['한국유통', '한국유통 포맥스 10장 12만원 부가세 별도 외상', 132_000, '한국유통'],
  ['한국유통', '한국유통 포맥스 10장 12만원 외상', 120_000, '한국유통'],
  ['한국유통', '한국유통 포맥스 10장 12만원', 120_000, '한국유통'],
  ['', '하늘카페 방수 하자 무상 우레탄 12만원 외상 한국유통', 120_000, '한국유통'],
  ['정우전기', '정우전기 지난달 외상 45만원 송금함', undefined],
  ['한국유통', '한국유통 외상값 18만원', undefined],
  ['정우전기', '정우전기 외상값 14만원 입금함', undefined],
  ['한국유통', '한국유통 18만원 이체', undefined],
  ['한국유통', '한국유통 18만원 카드', undefined],
  ['정우전기', '정우전기 배선 12만원 카드', 120_000, '정우전기'],
  ['', '태산스카이 크레인 35만원 현금 지급', 350_000, '태산스카이'],
  ['', '동양아크릴에서 아크릴판 8만원 구입', 80_000, '동양아크릴'],
  ['한국유통', '한국유통 포맥스 반품 5만원 환불받음', undefined],
  ['', '관리비 12만원 이체', 120_000, ''],
  ['', '옥외광고협회 회비 10만원', 100_000, '옥외광고협회'],
  ['', '월 임대료 50만원', 500_000, ''],
  ['', '점심 24000 카드', 24_000, ''],
  ['', '래미안 1203호 폐기물 처리비 45만원 지출', 450_000],
  ['하늘카페', '하늘카페 주차비 1만원', 10_000, '하늘카페'],
  ['하늘카페', '하늘카페 잔금 50만원 결제', undefined],
  ['', '지게차 임대 3일 60만원', 600_000, ''],
  ['', '크레인 25톤 70만원', 700_000, ''],
  ['', '동양철강 각파이프 396만원', 3_960_000, '동양철강'],
  ['', '새한건재 방수액 5통 30만원 외상', 300_000, '새한건재'],
  ['', '미장 김반장 25만원 현금', 250_000, ''],
  ['', '목수 2명 일당 25만원씩', undefined],
  ['', '목수 일당 25만원 2명 지급', undefined],
  ['', '조명 4개 개당 3만원 구입', undefined],
  ['한국유통', '한국유통 아크릴 12만원, 본드 3만원 구입', undefined],
])('with the party "%s", "%s" offers %s as what the firm has spent', (client, title, sum, seller = '') => {
  state.currentUser = USERS.admin;
  // The 180,000 owed to 한국유통 is what makes "18만원 이체" the payment of a debt, while 12만원 for goods
  // from the same shop is a new purchase.
  booksOf(aDocument('purchase', 180_000, { party: '한국유통' }), aDocument('sales', 500_000));
  state.clients = [aClient({ client_name: '정우전기', grade: 'partner' })];
  // The clients are assigned straight to the state, so this comes after both they and the books
  // are in place.
  announceAllRows();
  const unbooked = unbookedPrice({ ...newForm('2026-03-10'), title, client });
  expect(unbooked?.text).toBeTruthy();
  // An undefined sum makes the expected value undefined as a whole, but the text is required in
  // every row.
  expect(unbooked?.spent).toEqual(sum && { sum, seller });
});

test.each([
  ['하늘카페 잔금 5만원 입금', 50_000, '[수금 등록]'],
  ['하늘카페 잔금 5만원 입금 예정', 50_000, '들어오면 수금으로'],
  ['하늘카페 잔금 완납', 50_000, '[수금 등록]'],
  ['하늘카페 간판값 받음', 50_000, '[수금 등록]'],
  ['하늘카페 5만원 입금', 0, '받은 금액에'],
  ['하늘카페 목수 인건비 30만원 현금', 300_000, '쓴 돈이면'],
  ['하늘카페 간판 하자 공제 5만원', 300_000, '청구액을 고쳐'],
  ['하늘카페 목공 인건비 40만원 보냄', 0, '쓴 돈이면'],
  ['하늘카페 전기이월 120만원', 0, '[3초 수기 등록]'],
  ['하늘카페 예전 미수금 120만원', 0, '[3초 수기 등록]'],
  ['하늘카페 이월금 120만원', 0, '[3초 수기 등록]'],
  ['하늘카페 작년 간판 120만원', 0, '[3초 수기 등록]'],
  ['하늘카페 지난해 공사비 120만원', 0, '[3초 수기 등록]'],
])('"%s" of a client who owes %i is told where it belongs: %s', (title, owed, said) => {
  state.currentUser = USERS.admin;
  booksOf(...(owed ? [aDocument('sales', owed, { party: '하늘카페' })] : []));
  const text = unbookedPrice({ ...newForm('2026-03-10'), title, client: '하늘카페' })?.text;
  expect(text).toContain(said);
  // The button for booking a receipt may be named only where money has come in against a claim;
  // for "입금 예정" it would book money that is still to come.
  expect(text?.includes('[수금 등록]')).toBe(said === '[수금 등록]');
});

// Last year's word alone doesn't make an old debt. Here it belongs to the sign, unit price or
// draft that today's work builds on, unlike "작년 간판 120만원" above.
test.each([
  '하늘카페 작년 간판 수리 12만원',
  '하늘카페 간판 작년 단가로 12만원',
  '하늘카페 현수막 작년 시안 5만원',
])('"%s" is work of today', (title) => {
  state.currentUser = USERS.admin;
  booksOf();
  expect(unbookedPrice({ ...newForm('2026-03-10'), title, client: '하늘카페' })).toBeUndefined();
});

// The same form is judged twice. Beside a plain open job each title is a sale; once the job's
// title names 1000만원 and 3400만원, together its 44,000,000, ladder truck and waste may be costs of
// that contract. Extra work (추가공사) remains a sale.
test.each([
  ['사다리차 12만원', '쓴 돈이면'],
  ['폐기물 처리 45만원', '쓴 돈이면'],
  ['추가공사 45만원', undefined],
])('"하늘카페 %s" has its price; while a contract goes on there: %s', (goods, said) => {
  state.currentUser = USERS.admin;
  const form = { ...newForm('2026-03-10'), title: `하늘카페 ${goods}`, client: '하늘카페' };
  const job = { client_name: '하늘카페', amount: 44_000_000, payment_status: 'unpaid' };
  booksOf(anEvent({ ...job, title: '하늘카페 인테리어' }));
  expect(unbookedPrice(form)).toBeUndefined();
  booksOf(anEvent({ ...job, title: '하늘카페 인테리어 계약금 1000만원 잔금 3400만원' }));
  const text = unbookedPrice(form)?.text;
  if (said) expect(text).toContain(said);
  else expect(text).toBeUndefined();
});

// Both receipts add up to 3,300,000, which is reported only while it exceeds the received amount.
// In the last row the balance has no verb and doesn't count; "(급함)" makes the title differ from
// the stored one, as an unchanged title would be silent anyway.
test.each([
  ['계약금 100만원 입금 잔금 230만원 입금', 1_000_000, '받은 돈이 3,300,000원, 받은 금액에는 1,000,000원'],
  ['계약금 100만원 입금 잔금 230만원 입금', 3_300_000, undefined],
  ['계약금 100만원 입금 잔금 230만원 (급함)', 1_000_000, undefined],
])(
  'of a stored job that is retitled "%s", with %i received, the form says %s',
  (terms, paid_amount, said) => {
    state.currentUser = USERS.admin;
    const sums = {
      amount: 3_300_000,
      paid_amount,
      payment_status: paid_amount < 3_300_000 ? 'partial' : 'paid',
    };
    const title = '하늘카페 간판 330만원 계약금 100만원 입금 잔금 230만원';
    const [job] = booksOf(anEvent({ client_name: '하늘카페', title, ...sums }));
    const form = formOf(job!);
    eventDraft.set(form);
    // The notice needs a stored job behind the form and compares the new title with the opened
    // one, so both are set before the call.
    openedForm.set(form);
    const text = differingPrice({ ...form, title: `하늘카페 간판 330만원 ${terms}` });
    if (said) expect(text).toContain(said);
    else expect(text).toBeUndefined();
  },
);

// A seller is found whether the books know it or only the wording names it. The client is never
// the payee, and goods such as 조명 or 자재 alone give an empty name.
test.each([
  ['성우타일 하늘카페 타일 96만원 외상', '성우타일'],
  ['을지로조명 하늘카페 등기구 15만원 외상', '을지로조명'],
  ['하늘카페 조명 15만원 외상', ''],
  ['하늘카페 목수 최반장 일당 5일 140만원', '최반장'],
  ['하늘카페 한국유통 몰딩 12만원', '한국유통'],
  ['하늘카페 자재 30만원', ''],
])('for "%s" the firm pays "%s"', (title, payee) => {
  state.clients = [aClient({ client_name: '하늘카페' })];
  booksOf(aDocument('purchase', 50_000, { party: '한국유통' }));
  announceAllRows();
  expect(payeeIn(title)).toBe(payee);
});
