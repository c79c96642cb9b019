/*
 * Pins down which action a whole Korean sentence leads to, and for the harder ones also the party,
 * date, sum and payment status. Each sentence runs through read, which puts the rule parser and
 * its fallback behind one call, so a case doesn't tell which of the two answered. The expected
 * dates hang on the shared today: 내일 is 2025-03-06, so today is 2025-03-05, a Wednesday. Sentences
 * that differ by a word or two stand in different tables on purpose of contrast, so a rule widened
 * for one can break another.
 */
import { beforeAll, expect, test } from 'vitest';
import { openBooks, parties, today } from '../../../test/assistant-rules';
import { readWithoutModel } from './last-resort';
import { readSentence } from './reading';
import { parseLocalKoreanCommand } from './rules';

// Runs once before the first test, but after the tables below are built. The today in their rows
// is therefore read before openBooks has run.
beforeAll(openBooks);

/**
 * The fallback gets a sentence only when the rules return null or undefined. An intent with the
 * action none is an answer too and stops there.
 */
const read = (text: string) => {
  const around = { today, parties };
  return parseLocalKoreanCommand(text, around) ?? readWithoutModel(readSentence(text, around));
};

// The sum expected is the price of the whole job: 280만 is 2,800,000 although 80만 of it is named as
// a deposit, and 180 and 100 are not taken in place of their total, 280만원. A weekday is the coming
// one, so 금요일 gives 2025-03-07.
test.each([
  ['내일 하늘카페 기존 간판 제거', '2025-03-06', 0],
  ['하늘카페 낙서 삭제 작업 10만원', today, 100_000],
  ['하늘카페 준공 완료 현수막 5만원', today, 50_000],
  ['하늘카페 영업시간 변경 스티커 2장 금요일 2만4천', '2025-03-07', 24_000],
  ['하늘카페 공연 연기 안내 배너 월욜까지 4만5천', '2025-03-10', 45_000],
  ['다음주 월요일 하늘카페 간판 전원 스위치 이동 9만', '2025-03-10', 90_000],
  ['하늘카페 유리창 글자 지우기 7만', today, 70_000],
  ['하늘카페 주소 표지판 3만원', today, 30_000],
  ['하늘카페 입금 완료 도장 3만원', today, 30_000],
  ['하늘카페 금 매입 배너 5만원', today, 50_000],
  ['하늘카페 원장실 블라인드시트 12만 금요일 시공', '2025-03-07', 120_000],
  ['하늘카페 명세서 봉투 500매 5만원', today, 50_000],
  ['하늘카페 정산소 간판 다음주 월욜 38만', '2025-03-10', 380_000],
  ['하늘카페 영수증 이벤트 배너 5만원', today, 50_000],
  ['하늘카페 거래명세서 용지 10권 5만원', today, 50_000],
  ['하늘카페 예약취소 불가 안내판 3개 9만원', today, 90_000],
  ['하늘카페 월요일에 실측했고 금요일 간판 시공 30만원', '2025-03-07', 300_000],
  // Whatever is told of its money and of who wants it
  ['10일 하늘카페 간판 싹 바꾸는거 280만 계약금 80만은 먼저 받기로', '2025-03-10', 2_800_000],
  ['하늘카페 네온 나간거 고쳐달라네 15만', today, 150_000],
  ['10일 아침 9시 하늘카페 셔터 도색 55만 계약금은 아직', '2025-03-10', 550_000],
  ['10일 하늘카페 간판 280만 선금 80은 7일에 준대요', '2025-03-10', 2_800_000],
  ['하늘카페 간판 10일 설치 확정 130만원 계약금은 없고 설치날 다 받기로', '2025-03-10', 1_300_000],
  ['10일 하늘카페 확장공사 철거 180 마무리 100 해서 280만원이에요', '2025-03-10', 2_800_000],
  // Several steps of one job
  ['하늘카페 메뉴 하나 빼고 다시 뽑아달라심 금요일까지 6만', '2025-03-07', 60_000],
  ['금요일 하늘카페 로고 바꾸고 다시 출력 30만', '2025-03-07', 300_000],
])('"%s" is an order', (text, date, amount) => {
  // Fields not listed here may differ. A sum of 0 is falsy, so the first row, which names no
  // price, expects none and not unpaid.
  expect(read(text)).toMatchObject({
    action: 'create_event',
    params: { vendorName: '하늘카페', date, amount, paymentStatus: amount ? 'unpaid' : 'none' },
  });
});

test('what was agreed on money that is still to come stands in the memo of the job', () => {
  expect(read('10일 하늘카페 간판 280만 계약금 80만은 먼저 받기로')).toMatchObject({
    params: { title: '하늘카페 간판', amount: 2_800_000, note: '계약금 80만은 먼저 받기로' },
  });
});

test('what is done after another job may be for somebody else', () => {
  // The empty vendorName is the point: 하늘카페 is a known party, but here it only tells when the work
  // starts.
  expect(read('내일 하늘카페 끝나고 옆집 창문 시트지 제거 6만')).toMatchObject({
    action: 'create_event',
    params: { vendorName: '', title: '옆집 창문 시트지 제거', date: '2025-03-06', amount: 60_000 },
  });
});

// Written as one word, the state counts as payment. 입금 완료 도장 in the table above, with a space,
// stays unpaid.
test.each(['입금완료', '결제완료', '카드결제'])('of a %s banner the price is paid', (state) => {
  const ledgerEntry = { vendorName: '하늘카페', amount: 50_000, paymentStatus: 'paid' };
  expect(read(`하늘카페 ${state} 현수막 5만원`)).toMatchObject({ params: { ledgerEntry } });
});

test.each([
  ['하늘카페 취소 현수막 5만원', 'delete_event'],
  ['브리핑룸 표찰', 'create_memo'],
  ['홈택스 안내문', 'create_memo'],
  ['공과금 수납함', 'create_memo'],
  ['잔고장 수리', 'create_memo'],
  ['취소됐대 하늘카페 현수막', 'delete_event'],
  ['하늘카페 현수막 빼버려', 'delete_event'],
  ['하늘카페 시공취소해줘', 'delete_event'],
  ['하늘카페 현수막 8일로', 'update_event'],
  ['하늘카페 시공 끝난 거 체크해줘', 'update_event'],
  ['하늘카페 시공 다 끝냈어 돈은 담주에 준대', 'update_event'],
  ['하늘카페 뒷문 비번 4821 적어놔', 'create_memo'],
  ['하늘카페 시공 금요일로 변경', 'update_event'],
  ['하늘카페 금액 수정 30만원', 'update_event'],
  ['하늘카페 명세서 출력', 'open_statement'],
  ['하늘카페 원장열어줘', 'open_statement'],
  ['원장열어줘', 'open_modal'],
  ['하늘카페 실측 변경', 'none'],
  ['홈택스 열어줘', 'open_modal'],
  ['하늘카페 300만원 금요일에 넣어준대', 'create_event'],
  ['하늘카페 잔금은 이달 29일에 보내주신다고 합니다', 'create_event'],
  ['하늘카페 잔금 들어온거 확인했습니다', 'settle_party'],
  ['하늘카페 잔금 어제 받았는데 깜빡했다', 'settle_party'],
  ['하늘카페 배관 터진거 고쳐줌. 24만 계좌로 받았구', 'create_ledger_entry'],
  ['오늘 3시에 하늘카페 시안 보여주러 간다', 'create_event'],
  ['하늘카페 아직 300만원 안 줬어', 'explain_ledger'],
  ['대한아크릴 300만원 월요일에 보내야 돼', 'create_event'],
  ['하늘카페 사장님이 선금 30 주고 감 간판 90', 'create_ledger_entry'],
])('"%s": %s', (text, action) => {
  // A sentence that nobody reads gives undefined, which fails the comparison with the action
  // instead of throwing.
  expect(read(text)?.action).toBe(action);
});

test.each([
  '견적서 써줘 하늘카페 욕실 타일 교체 150만원',
  '하늘카페 욕실 타일 교체 150만원 견적서 써줘',
  '하늘카페 욕실 타일 교체 견적 150만으로 하나 써줘',
])('"%s" puts all of it into the quote', (text) => {
  // Arrays must match in length, so a second item split off from the words or the price would
  // fail.
  const items = [{ name: '욕실 타일 교체', unitPrice: 1_500_000 }];
  expect(read(text)).toMatchObject({
    action: 'draft_quote',
    params: { quoteDraft: { client: '하늘카페', items } },
  });
});

test('a finished job with a price is the one of this price, or a new one', () => {
  // The price is expected twice: as sum, to find the job by, and in otherwise, for a new one.
  expect(read('하늘카페 간판 설치 완료 15만원')).toMatchObject({
    action: 'update_event',
    params: { mode: 'complete', sum: 150_000, otherwise: { params: { amount: 150_000 } } },
  });
});

// As the manual, the buttons and the hints of the assistant say it
test.each([
  ['내일 오후 2시 하늘카페 시공 50만원 일정 잡아줘', 'create_event'],
  ['하늘카페 시공 하루 미뤄줘', 'update_event'],
  ['내일 하늘카페 일정 모레로 옮겨줘', 'update_event'],
  ['오늘 일정 모두 완료 처리해줘', 'update_event'],
  ['방금 넣은 거 취소해줘', 'delete_event'],
  ['오늘 일정 정리해줘', 'query_schedule'],
  ['하늘카페 거래내역에 현수막 5만원 추가해줘', 'create_ledger_entry'],
  ['하늘카페 선입금 50만원 등록해줘', 'create_ledger_entry'],
  ['하늘카페 5만원 입금', 'create_ledger_entry'],
  ['대한아크릴 자재 5만원 매입', 'create_ledger_entry'],
  ['하늘카페 현수막 금액 6만원으로 바꿔줘', 'update_event'],
  ['하늘카페 미수금 얼마야?', 'query_vendor'],
  ['하늘카페 거래명세표 띄워줘', 'open_statement'],
  ['하늘카페 전화번호 알려줘', 'query_contact'],
  ['이번 달 매출이랑 매입 합계 알려줘', 'query_monthly_summary'],
  ['미수금 제일 많은 거래처 5곳 알려줘', 'query_top_unpaid'],
  ['포스트잇에 갈바 주문 적어줘', 'create_memo'],
  ['오늘 사장님 브리핑 해줘', 'boss_briefing'],
  ['기억 목록 보여줘', 'list_memories'],
  ['카톡 전송 센터 열어줘', 'kakao_center'],
  ['거래명세서 예약발송 관리 열어줘', 'open_schedule'],
  ['거래명세표 메일 일괄발송 열어줘', 'open_modal'],
  ['발송 내역 보여줘', 'open_modal'],
  ['홈택스 엑셀 열어줘', 'open_modal'],
  ['견적서 관리 열어줘', 'open_modal'],
  ['새 일정 등록 창 열어줘', 'open_modal'],
  ['명세표 스캔 열어줘', 'open_modal'],
  ['매출원장 열어줘', 'open_modal'],
])('"%s" is a command: %s', (text, action) => {
  expect(read(text)?.action).toBe(action);
});

test('a dinner on a day to come is planned, and nothing is asked about its costs', () => {
  // 18일 is still ahead of the 5th, so it falls in the same month.
  expect(read('18일 회식')).toMatchObject({
    action: 'create_event',
    params: { title: '회식', date: '2025-03-18', amount: 0 },
  });
});
