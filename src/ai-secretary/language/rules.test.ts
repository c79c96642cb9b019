import { beforeAll, expect, test } from 'vitest';
import { entriesOf } from '../../../test/entry-cards';
import { aClient, USERS } from '../../../test/fixtures';
import { aDocument, booksOf } from '../../../test/ledger';
import { announceAllRows } from '../../core/data/derived';
import { state } from '../../core/state';
import type { ParsedIntent } from '../intent';
import { readBankMessage } from './bank-message';
import { readTitledJob } from './events/new-event';
import { readLastResort, readWithoutModel } from './last-resort';
import { readSentence } from './reading';
import { parseLocalKoreanCommand } from './rules';

/** A Wednesday. */
const today = '2025-03-05';
const parties = ['법무법인 정도', '내일디자인', '대한아크릴', '한빛상사', '한솔문구', '청담시공', '하늘카페'];
beforeAll(() => {
  Object.assign(state, {
    currentUser: USERS.admin,
    clients: parties.map((client_name) => aClient({ client_name })),
  });
  booksOf(
    aDocument('sales', 3_000_000),
    aDocument('sales', 3_000_000, { party: '한빛상사' }),
    aDocument('purchase', 3_000_000, { party: '대한아크릴' }),
  );
  announceAllRows();
});
interface Read {
  action: string;
  params: Record<string, string> & { ledgerEntry?: Record<string, unknown> };
}
const read = (text: string, more = {}) =>
  parseLocalKoreanCommand(text, { today, parties, ...more }) as Read | undefined;
/** What the card can book, without a model's help. Where it is certain, that is one entry. */
const cardsOf = (text: string, more = {}) => {
  const around = { today, parties, ...more };
  return entriesOf(parseLocalKoreanCommand(text, around) ?? readWithoutModel(readSentence(text, around)));
};

test.each([
  ['기억 목록 보여줘', 'list_memories', {}],
  ['오늘 브리핑 해줘', 'boss_briefing', {}],
  ['OCR 열어줘', 'open_modal', { modalKey: 'ocr' }],
  ['새 일정 등록 창 열어줘', 'open_modal', { modalKey: 'new_event' }],
  ['매주 월요일 8시반 회의 일정 잡아줘', 'open_modal', { modalKey: 'new_event' }],
  [
    '24일부터 26일까지 하늘카페 시공 잡아줘',
    'open_modal',
    {
      modalKey: 'new_event',
      job: { title: '하늘카페 시공', startDate: '2025-03-24', endDate: '2025-03-26' },
    },
  ],
  [
    '매월 25일 하늘카페 점검 반복 일정 등록해줘',
    'open_modal',
    { job: { title: '하늘카페 점검 반복', recurrence: 'monthly', startDate: '2025-03-25' } },
  ],
  ['16일 10시 하늘카페 철거하고 17일 간판시공', 'none', {}],
  ['한빛상사 매출원장 열어줘', 'open_modal', { modalKey: 'sales', vendorName: '한빛상사' }],
  ['직원 추가', 'open_modal', { modalKey: 'users' }],
  ['거래명세표 메일 일괄발송 열어줘', 'open_modal', { modalKey: 'batch_email' }],
  [
    '한빛상사 1월 거래명세서 메일로 보내줘',
    'open_modal',
    { modalKey: 'batch_email', vendorName: '한빛상사', month: '2025-01' },
  ],
  ['거래명세서 예약발송 관리 열어줘', 'open_schedule', { vendorName: '' }],
  ['발송 내역 보여줘', 'open_modal', { modalKey: 'email_history' }],
  ['홈택스 엑셀 열어줘', 'open_modal', { modalKey: 'hometax' }],
  ['견적서 관리 열어줘', 'open_modal', { modalKey: 'quote' }],
  ['카톡 전송 센터 열어줘', 'kakao_center', { vendorName: '' }],
  ['카톡으로 어떻게 보내?', 'none', {}],
  ['하늘카페에 미수 문자 보내줘', 'kakao_center', { vendorName: '하늘카페' }],
  ['포스트잇에 내일 자재 주문 적어줘', 'create_memo', { title: '내일 자재 주문' }],
  ['포스트잇에 시트지 재고 확인 적어줘', 'create_memo', { title: '시트지 재고 확인' }],
  ['메모 1/11(월) 시트 두 장 주문', 'create_memo', { title: '1/11(월) 시트 두 장 주문' }],
  ['메모 LED 모듈 재고 확인', 'create_memo', { title: 'LED 모듈 재고 확인' }],
  ['포스트잇 뭐 있어', 'query_memos', {}],
  ['메모 전체 다 확인', 'query_memos', {}],
  ['미수금 제일 많은 거래처 5곳 알려줘', 'query_top_unpaid', {}],
  ['미수 총 얼마야', 'query_top_unpaid', {}],
  ['미수금 있는 업체 알려줘', 'query_top_unpaid', {}],
  ['누가 돈 안 냈어?', 'query_top_unpaid', {}],
  ['입금 안 한 사람', 'query_top_unpaid', {}],
  ['오늘 번 돈', 'query_monthly_summary', { startDate: today, endDate: today }],
  ['오늘 매출 정리해줘', 'query_monthly_summary', { startDate: today, endDate: today }],
  ['오늘 일정 좀 정리해줘', 'query_schedule', { startDate: today, endDate: today }],
  ['오늘 얼마 들어왔어', 'query_monthly_summary', { startDate: today, endDate: today }],
  ['오늘 돈 누구한테 받았지?', 'query_monthly_summary', { startDate: today, endDate: today }],
  ['오늘 들어온 돈', 'query_monthly_summary', { startDate: today, endDate: today }],
  ['누가 제일 오래 안 줬어', 'query_top_unpaid', { isOldestFirst: true }],
  ['외상으로 산 거 얼마야', 'query_top_unpaid', { isPayable: true }],
  ['하늘카페 2월에 얼마 입금했어', 'open_modal', { modalKey: 'sales', vendorName: '하늘카페' }],
  ['새봄분식 얼마 남았어', 'none', {}],
  ['금요일 하늘카페 잔금', 'query_vendor', { vendorName: '하늘카페' }],
  ['세금계산서 안 끊은 거 있어', 'open_modal', { modalKey: 'hometax' }],
  ['매입 세금계산서 못 받은 거 알려줘', 'explain_ledger', { isPurchase: true }],
  ['하늘카페 견적', 'query_saved_quotes', { vendorName: '하늘카페' }],
  ['한빛상사 입금 요청 문자 보내줘', 'kakao_center', { vendorName: '한빛상사' }],
  ['오늘 수입 얼마야', 'query_monthly_summary', { startDate: today, endDate: today }],
  ['이번 달 미수금', 'query_top_unpaid', {}],
  ['오늘 받을 돈 얼마야', 'query_top_unpaid', {}],
  ['이번달 지출 알려줘', 'query_monthly_summary', { startDate: '2025-03-01', endDate: '2025-03-31' }],
  ['오늘 얼마 썼어?', 'query_monthly_summary', { startDate: today, endDate: today }],
  ['이번달 지출 얼마야', 'query_monthly_summary', { startDate: '2025-03-01', endDate: '2025-03-31' }],
  ['하늘카페에 계좌번호 보내줘', 'kakao_center', { vendorName: '하늘카페' }],
  ['누가 돈 안줬지', 'query_top_unpaid', {}],
  ['연체된 거래처 알려줘', 'query_top_unpaid', {}],
  ['한빛상사 완납', 'settle_party', { vendorName: '한빛상사', isAll: true }],
  ['한빛상사 나머지 다 입금됐어', 'settle_party', { vendorName: '한빛상사', isAll: true }],
  [
    '한빛상사 잔금 다 받았어 현금으로',
    'settle_party',
    { vendorName: '한빛상사', isAll: true, paymentMethod: '현금' },
  ],
  ['한빛상사 남은 돈 다 받음', 'settle_party', { vendorName: '한빛상사', isAll: true }],
  ['한빛상사 일당 줬어', 'settle_party', { vendorName: '한빛상사', isAll: false }],
  ['한빛상사 대금 다 보냈어', 'settle_party', { vendorName: '한빛상사', isAll: true }],
  ['한빛상사 이번달 대금 다 보냈어', 'settle_party', { vendorName: '한빛상사', isAll: false }],
  ['한빛상사 돈 드러왔어', 'settle_party', { vendorName: '한빛상사', isAll: false }],
  ['한빛상사 청구서 보내줘', 'open_statement', { docType: 'payment_request' }],
  ['내일 한빛상사 시공', 'query_schedule', { otherwise: { action: 'create_event' } }],
  ['한빛상사 간판 300만 계약금 100 받음', 'create_event', { amount: 3_000_000, receipt: { sum: 1_000_000 } }],
  [
    '한빛상사간판백오십만원에하기로했고선금오십만원받았고나머지는월말에준대',
    'create_event',
    { title: '한빛상사 간판', amount: 1_500_000, receipt: { sum: 500_000 } },
  ],
  [
    '한빛상사 간판 120만원 반은 받았고 반은 다음달에 준대',
    'create_event',
    { title: '한빛상사 간판', amount: 1_200_000, receipt: { share: 0.5 } },
  ],
  ['2월 미수 얼마야', 'query_monthly_summary', { startDate: '2025-02-01', endDate: '2025-02-28' }],
  ['2월 매출 얼마였지', 'query_monthly_summary', { startDate: '2025-02-01', endDate: '2025-02-28' }],
  ['한빛상사 전화번호', 'query_contact', { vendorName: '한빛상사' }],
  ['한빛상사 전화번호 010-3333-2222로 바꿔줘', 'query_contact', { told: { phone: '010-3333-2222' } }],
  ['한빛상사 사장님 번호 01033332222', 'query_contact', { told: { phone: '01033332222' } }],
  [
    '한빛상사 주소는 서울 마포구 성산로 10이야',
    'query_contact',
    { told: { location: '서울 마포구 성산로 10' } },
  ],
  [
    '한빛상사 주소 마포구 월드컵로 50으로 바꿔줘',
    'query_contact',
    { told: { location: '마포구 월드컵로 50' } },
  ],
  ['한빛상사 길안내 해줘', 'query_contact', { vendorName: '한빛상사' }],
  ['한빛상사 네비 찍어줘', 'query_contact', { vendorName: '한빛상사' }],
  ['한빛상사 거래명세표 띄워줘', 'open_statement', { docType: 'consolidated_statement' }],
  ['한빛상사 청구서 만들어줘', 'open_statement', { vendorName: '한빛상사' }],
  ['한빛상사 거래원장 보여줘', 'open_statement', { docType: 'ledger_detail' }],
  ['한빛상사 내일 일정', 'query_schedule', { startDate: '2025-03-06', keyword: '한빛상사' }],
  ['한빛상사 어제 실측 치수 알려줘', 'query_schedule', { startDate: '2025-03-04', hasNotes: true }],
  ['한빛상사 실측 사이즈 얼마였지', 'query_schedule', { keyword: '한빛상사', hasNotes: true }],
  ['한빛상사 사진 보여줘', 'query_schedule', { keyword: '한빛상사', hasNotes: true }],
  ['한빛상사 실측 메모 좀 보여줘', 'query_schedule', { keyword: '한빛상사', hasNotes: true }],
  ['어제 실측한 거 치수', 'query_schedule', { startDate: '2025-03-04', hasNotes: true }],
  ['내일디자인 일정', 'query_schedule', { label: '[내일디자인] 관련 일정' }],
  ['최근 LED 간판 견적 찾아줘', 'query_saved_quotes', { keyword: 'LED 간판' }],
  ['한빛상사에 견적 보낸거 있나', 'query_saved_quotes', { keyword: '한빛상사' }],
  ['한빛상사 견적서 보내줘', 'query_saved_quotes', { keyword: '한빛상사' }],
  ['한빛상사 견적서 다시 뽑아줘', 'query_saved_quotes', { keyword: '한빛상사' }],
  ['한빛상사 견적 언제 보냈지?', 'query_saved_quotes', { keyword: '한빛상사' }],
  ['최근 견적 5개 보여줘', 'query_saved_quotes', { keyword: '' }],
  ['한빛상사 2월 명세서 보여줘', 'open_statement', { vendorName: '한빛상사', month: '2025-02' }],
  ['지난달 거래명세서 한빛상사', 'open_statement', { vendorName: '한빛상사', month: '2025-02' }],
  ['한빛상사 2월 청구서', 'open_statement', { docType: 'payment_request', month: '2025-02' }],
  ['한빛상사 지난달 거래내역 보여줘', 'open_modal', { modalKey: 'sales', vendorName: '한빛상사' }],
  ['한빛상사', 'query_vendor', { vendorName: '한빛상사' }],
  ['한빛상사 입금됐나', 'query_vendor', { vendorName: '한빛상사' }],
  ['한빛상사 미수 얼마야?', 'query_vendor', { vendorName: '한빛상사' }],
  ['한솔문구 전화번호 알려줘', 'query_contact', { vendorName: '한솔문구' }],
  ['법무법인정도 담당자 누구', 'query_contact', { vendorName: '법무법인 정도' }],
  ['청담시공 미수 얼마야', 'query_vendor', { vendorName: '청담시공' }],
  ['저번달 매출 얼마야', 'query_monthly_summary', { startDate: '2025-02-01', endDate: '2025-02-28' }],
  ['상계동 아파트 이익 얼마야', 'none', {}],
  ['우리 회사 이익 얼마야', 'query_monthly_summary', {}],
  ['지난 분기 매입 얼마야', 'query_monthly_summary', { startDate: '2024-10-01', endDate: '2024-12-31' }],
  ['12월 매출', 'query_monthly_summary', { startDate: '2024-12-01', endDate: '2024-12-31' }],
  ['4분기 매출', 'query_monthly_summary', { startDate: '2024-10-01', endDate: '2024-12-31' }],
  ['상반기 매출', 'query_monthly_summary', { startDate: '2025-01-01', endDate: '2025-06-30' }],
  ['2월 세금계산서 안 끊은 거', 'open_modal', { modalKey: 'hometax', month: '2025-02' }],
  ['세금계산서 안 끊은 거래처', 'open_modal', { modalKey: 'hometax' }],
  ['12월 매출 세금계산서 발행한 거 합계', 'explain_ledger', { isPurchase: false }],
  ['작년에 못 받은 돈 얼마야', 'query_monthly_summary', { startDate: '2024-01-01', endDate: '2024-12-31' }],
  ['작년 12월 세금계산서 엑셀 만들어줘', 'open_modal', { modalKey: 'hometax', month: '2024-12' }],
  ['오늘 매출', 'query_monthly_summary', { startDate: today, endDate: today }],
  ['올해 매출 얼마야', 'query_monthly_summary', { startDate: '2025-01-01', endDate: '2025-12-31' }],
  ['한빛상사 2월 매출 얼마야', 'query_items', { vendorName: '한빛상사', startDate: '2025-02-01' }],
  ['하늘카페 공사 이익 얼마야', 'none', {}],
  ['하늘카페 이번달 얼마 나왔어', 'query_vendor', { vendorName: '하늘카페' }],
  ['하늘카페 인건비 얼마 나갔어', 'query_items', { isSales: false, site: '하늘카페', thing: '인건비' }],
  ['줄 돈 얼마야', 'query_top_unpaid', { isPayable: true }],
  ['줄 돈 남은 거 있어?', 'query_top_unpaid', { isPayable: true }],
  ['한빛상사랑 33만원 상계해줘', 'explain_ledger', { vendorName: '한빛상사' }],
  ['한빛상사 33만원 상계', 'explain_ledger', { vendorName: '한빛상사' }],
  ['한빛상사 철판값 110만원 빼고 865만원 입금됐어', 'explain_ledger', { vendorName: '한빛상사' }],
  ['한빛상사 유보금 50만원 남겨두고 입금', 'explain_ledger', { vendorName: '한빛상사' }],
  ['아직 줘야 할 돈이 누구한테 얼마야?', 'query_top_unpaid', { isPayable: true }],
  ['이번 주에 어디부터 줘야 할까?', 'query_top_unpaid', { isPayable: true }],
  ['한빛상사에서 지난달에 뭐 샀어?', 'query_items', { isSales: false, vendorName: '한빛상사' }],
  ['메모 갈바 5장 주문', 'create_memo', { title: '갈바 5장 주문' }],
  ['24일 25일 휴무 등록', 'open_modal', { modalKey: 'new_event' }],
  ['하늘카페랑 한빛상사 매출 5만원 등록', 'none', {}],
  ['하늘카페 한빛상사 5만원씩 입금', 'none', {}],
  ['하늘카페 20만원 입금처리하고 명세표 보여줘', 'none', {}],
  ['하늘카페 매출 10만원, 한빛상사 매출 20만원 추가해줘', 'none', {}],
  ['하늘카페에 내일 전화하라고 메모해줘', 'create_memo', { title: '하늘카페에 내일 전화하라고' }],
  ['이번 달 매출이랑 매입 합계 알려줘', 'query_monthly_summary', { startDate: '2025-03-01' }],
  ['3월 10일부터 6월 15일까지 일정', 'query_schedule', { startDate: '2025-03-10', endDate: '2025-06-15' }],
  ['이번주에 하늘카페 갈 일 있나', 'query_schedule', { startDate: '2025-03-02', keyword: '하늘카페' }],
  ['하늘카페 어디야', 'query_contact', { vendorName: '하늘카페' }],
  ['하늘카페미수얼마야', 'query_vendor', { vendorName: '하늘카페' }],
  ['오늘 어디부터 가', 'query_schedule', { date: today }],
  ['지금 어디 가야돼', 'query_schedule', { date: today }],
  ['오전에 일정 있나', 'query_schedule', { date: today }],
  ['지난주 금요일 어디갔었지', 'query_schedule', { date: '2025-02-28' }],
  ['아직 안끝난거 뭐 있어', 'query_schedule', { isOpen: true, endDate: today }],
  ['내일 일정 카톡으로 복사해줘', 'copy_schedule', { startDate: '2025-03-06', endDate: '2025-03-06' }],
  ['이번주 일정 단톡에 올리게 복사', 'copy_schedule', { startDate: '2025-03-02', endDate: '2025-03-08' }],
  ['이번주 일정', 'query_schedule', { startDate: '2025-03-02', endDate: '2025-03-08', date: '' }],
  ['아니 화요일 일정', 'query_schedule', { date: '2025-03-11' }],
  ['직원한테 매출 금액 숨기고 싶어', 'open_modal_tip', { modalKey: 'users' }],
  ['네이버 메일 설정', 'open_modal_tip', { modalKey: 'batch_email' }],
])('%s → %s', (text, action, params) => {
  expect(read(text)).toMatchObject({ action, params });
});

test.each([
  ['마포구청 미수금 얼마야?', /거래처가 2곳입니다.*마포구청 홍보과\n• 마포구청 공원녹지과$/s],
  ['마포구청 홍보과 미수금', /\[마포구청 홍보과\]/],
  ['미수금 얼마야?', /상위 거래처/],
  ['10단지 얼마 남았어?', /\[10단지\].*등록된 이름으로 다시 말씀해 주세요/],
  ['11단지 미수금 얼마야?', /\[11단지\].*등록된 이름으로 다시 말씀해 주세요/],
  ['부평역점 미수금', /\[우리커피 부평역점\]/],
  ['우리커피 부평역점 견적서 보내줘', /\[우리커피 부평역점\]/],
])('"%s" is answered for nobody else', (text, reply) => {
  const departments = ['마포구청 홍보과', '마포구청 공원녹지과', '미수금상사', ...parties];
  departments.push('한빛마을10단지 관리사무소', '한빛마을110단지', '우리커피 부평역점');
  expect(parseLocalKoreanCommand(text, { today, parties: departments })?.reply).toMatch(reply);
});

test.each([
  '12일에 44000원 산 거 카드야 현금이야?',
  '이번 분기 매입세액 얼마야',
  '합판 원가 얼마였지',
  '견적서 써줘',
  '한빛상사 현수막 견적 얼마에 넣을까',
  '포스트잇에 적어줘',
  '한빛상사 간판 중도금 300만원 청구했어',
  '한빛상사 간판 선급금 300만원 청구했어',
  '하늘카페에 정중하게 미수 독촉 문구 써줘',
  '브리핑 메일 발송 설정',
  '아크릴 현판 접착 방법 알려줘',
  '아크릴 얼마야',
  '한빛상사 시안 보냈어',
  '담주 월욜 간판 달기',
  '2명 2일 25만원씩',
  '스카이차 예약해줘',
  '24일 스카이차 불러',
  '하늘카페 실측 안 끝났어',
  '하늘카페 실측 끝나면 문자 보내줘',
  '하늘카페 간판 불이 안 들어왔어',
  '하늘카페 현수막 매출 언제 등록했지?',
  '하늘카페 이름 하늘베이커리로 바꿔줘',
  '오늘 스카이차 55만원 매입 등록해줘',
  '안녕',
  '',
  '?!',
])('"%s" is for a model', (text) => {
  expect(read(text)).toBeUndefined();
});

test.each([
  [
    '내일 오후 2시 하늘카페 시공 5만원 일정 잡아줘',
    {
      date: '2025-03-06',
      startTime: '14:00',
      title: '하늘카페 시공',
      amount: 50_000,
      paymentStatus: 'unpaid',
    },
  ],
  ['금요일 하늘카페 실측 일정 잡아줘', { date: '2025-03-07', amount: 0 }],
  ['금요일 하늘카페 실측 해줘', { date: '2025-03-07', title: '하늘카페 실측' }],
  // No dinner
  ['금요일 저녁 7시 하늘카페 도배 95만원 넣어줘', { startTime: '19:00', amount: 950_000 }],
  ['담주 화욜 2시 하늘카페 미팅 잡아줘', { date: '2025-03-11', startTime: '14:00', title: '하늘카페 미팅' }],
  ['낼 두시반 하늘카페 미팅 잡아줘', { date: '2025-03-06', startTime: '14:30', title: '하늘카페 미팅' }],
  ['내년 1월 5일 하늘카페 시공 잡아줘', { date: '2026-01-05', title: '하늘카페 시공' }],
  ['낼까지 하늘카페 시안 보내기 추가', { date: '2025-03-06', title: '하늘카페 시안 보내기' }],
  ['24일 하늘카페 방문 등록', { date: '2025-03-24', title: '하늘카페 방문' }],
  [
    '내일 오전 9시부터 12시까지 하늘카페 시공 100만원 부가세별도 등록',
    { startTime: '09:00', title: '하늘카페 시공', amount: 1_100_000 },
  ],
  ['금욜 10시 하늘카페 실측좀 잡아줄래?', { date: '2025-03-07', startTime: '10:00', title: '하늘카페 실측' }],
  ['금요일 3시 하늘카페 미팅', { date: '2025-03-07', startTime: '15:00', title: '하늘카페 미팅' }],
  [
    '４월 ５일 하늘카페 시공 ５０만원 잡아줘',
    { date: '2025-04-05', title: '하늘카페 시공', amount: 500_000 },
  ],
  ['25.3.17(월) 하늘카페 시공 잡아줘', { date: '2025-03-17', title: '하늘카페 시공' }],
  [
    '내일모레 새벽 6시 하늘카페 시공 잡아줘',
    { date: '2025-03-07', startTime: '06:00', title: '하늘카페 시공' },
  ],
  ['내일 오후 2:30 하늘카페 시공 잡아줘', { startTime: '14:30', title: '하늘카페 시공' }],
  ['내일 하늘카페 시공 30~40만원 잡아줘', { title: '하늘카페 시공 30~40만원', amount: 0 }],
  ['다음주에 하늘카페 시공 잡아줘', { date: '2025-03-10', title: '하늘카페 시공' }],
  ['25일 회식 7시 등록', { startTime: '19:00', title: '회식' }],
  ['25일 부가세 신고 등록', { date: '2025-03-25', title: '부가세 신고' }],
  ['내일 하늘카페 현수막 5장 각 4만원 시공 잡아줘', { title: '하늘카페 현수막 5장 시공', amount: 200_000 }],
  [
    '내일 하늘카페 시공 50만원 계약금 20만원 입금 일정 등록',
    { title: '하늘카페 시공 계약금 20만원 입금', amount: 500_000, paymentStatus: 'unpaid' },
  ],
  [
    '내일 하늘카페 간판 30만원 썬팅 9만원 시공 잡아줘',
    { title: '하늘카페 간판 30만원 썬팅 9만원 시공', amount: 390_000 },
  ],
  ['내일 대한아크릴 자재 입고 30만원 일정 등록', { title: '대한아크릴 자재 입고 30만원', amount: 0 }],
  ['10일 월세 80만원 일정 등록', { title: '월세 80만원', amount: 0, paymentStatus: 'none' }],
  ['내일 하늘카페 배너 설치 15만원 현금 일정 등록', { amount: 150_000, paymentStatus: 'unpaid' }],
  ['@하늘카페 시공 일정 잡아줘', { title: '하늘카페 시공', vendorName: '하늘카페' }],
  ['내일디자인 시공 일정 잡아줘', { date: today, title: '내일디자인 시공', vendorName: '내일디자인' }],
  [
    '3/15 하늘카페 철거 3천만원 달력에 추가해줘',
    { date: '2025-03-15', title: '하늘카페 철거', amount: 30_000_000 },
  ],
  ['한빛상사 견적서 작성 미팅 일정 추가해줘', { title: '한빛상사 견적서 작성 미팅' }],
  ['내일 한빛상사 일정 등록', { title: '한빛상사' }],
  ['내일 9시 한빛상사 간판 하기로 했어 일정 등록', { title: '한빛상사 간판' }],
  [
    '24일 하늘카페 수금 30만원 일정 등록',
    { title: '하늘카페 수금 30만원', amount: 0, paymentStatus: 'none' },
  ],
])('%s → a new event', (text, params) => {
  const isVendor = (party: string) => party === '대한아크릴';
  expect(read(text, { isVendor })).toMatchObject({ action: 'create_event', params });
});

test.each([
  ['내일 하늘카페 시공 삭제해줘', 'delete_event', { date: '2025-03-06', keyword: '하늘카페 시공' }],
  ['방금 등록한 일정 취소해줘', 'delete_event', { isLastCreated: true, date: '', isOnCalendar: true }],
  ['방금꺼 취소', 'delete_event', { isLastCreated: true, isOnCalendar: false }],
  ['하늘카페 어제 넣은거 지워', 'delete_event', { enteredOn: '2025-03-04', keyword: '하늘카페' }],
  [
    '하늘카페 시공 완료 처리해줘',
    'update_event',
    { mode: 'complete', isDone: true, keyword: '하늘카페 시공' },
  ],
  ['내일 하늘카페 시공 모레로 옮겨줘', 'update_event', { date: '2025-03-06', newDate: '2025-03-07' }],
  ['하늘카페 시공 하루 미뤄줘', 'update_event', { moveDays: 1, keyword: '하늘카페 시공' }],
  ['하늘카페 시공 끝나는 날 하루 미뤄줘', 'none', {}],
  ['24일 하늘카페 시공 일주일 당겨줘', 'update_event', { date: '2025-03-24', moveDays: -7 }],
  ['하늘카페 시공 금액 50만원으로 바꿔줘', 'update_event', { mode: 'amount' }],
  ['하늘카페 시공 다음주로 미뤄줘', 'none', {}],
  ['오늘 일정 전부 삭제해줘', 'delete_event', { isAll: true, date: today }],
  ['하늘카페 철거 끝', 'update_event', { isDone: true, keyword: '하늘카페 철거' }],
  ['하늘카페 시공 거의 끝났어', 'update_event', { keyword: '하늘카페 시공 거의' }],
  ['하늘카페 시공 취소하고 다시 잡아줘', 'none', {}],
  ['모두 완료 처리해줘', 'update_event', { isAll: true, date: today }],
  ['오늘꺼 다했다', 'update_event', { isAll: true, isDone: true, date: today, endDate: today }],
  ['오늘 일정 전부 내일로 미뤄줘', 'update_event', { isAll: true, date: today, newDate: '2025-03-06' }],
  [
    '오늘 오후꺼 내일로',
    'update_event',
    { date: today, partOfDay: 'afternoon', newDate: '2025-03-06', newTime: '' },
  ],
  ['내일 오전 일정 다 빼줘', 'delete_event', { isAll: true, date: '2025-03-06', partOfDay: 'morning' }],
  ['내일꺼 다 모레로', 'update_event', { isAll: true, date: '2025-03-06', newDate: '2025-03-07' }],
  ['전부 내일로 미뤄줘', 'update_event', { isAll: true, date: today, newDate: '2025-03-06' }],
  ['내일두시하늘카페시공삭제해줘', 'delete_event', { date: '2025-03-06', keyword: '하늘카페 시공' }],
  ['하늘카페 시공 30분 땡겨줘', 'update_event', { moveMinutes: -30, keyword: '하늘카페 시공' }],
  ['하늘카페 시공 한시간만 늦춰줘', 'update_event', { moveMinutes: 60, keyword: '하늘카페 시공' }],
  ['하늘카페 시공 모레로 미루고 한빛상사 내일로 당겨', 'none', {}],
  ['24일 프로젝트 회의 26일로 미뤄줘', 'update_event', { date: '2025-03-24', keyword: '프로젝트 회의' }],
  ['하늘카페 시공 오후 3시로 바꿔줘', 'update_event', { date: '', newDate: '', newTime: '15:00' }],
  ['하늘카페 네온 점검 4시로 바꿔줘', 'update_event', { newTime: '16:00', keyword: '하늘카페 네온 점검' }],
  ['내일 하늘카페 시공 3시로 바꿔줘', 'update_event', { date: '2025-03-06', newDate: '', newTime: '15:00' }],
  ['하늘카페 시공 3시에서 4시로 바꿔줘', 'update_event', { newTime: '16:00', keyword: '하늘카페 시공' }],
  ['하늘카페 간판 다 달았어', 'update_event', { isDone: true, keyword: '하늘카페 간판' }],
  ['하늘카페 실측 갔다왔어', 'update_event', { isDone: true, isOrdered: false }],
  ['하늘카페 썬팅 취소', 'delete_event', { date: '', keyword: '하늘카페 썬팅' }],
  ['하늘카페 실측 끝났어', 'update_event', { isDone: true, keyword: '하늘카페 실측' }],
  ['하늘카페 메뉴보드 완료처리', 'update_event', { isDone: true, keyword: '하늘카페 메뉴보드' }],
  ['하늘카페 시공 완료 취소해줘', 'update_event', { isDone: false, keyword: '하늘카페 시공' }],
  ['하늘카페 시공 내일 3시로 바꿔줘', 'update_event', { date: '', newDate: '2025-03-06' }],
  ['내일 하늘카페 현수막 모레로 미뤄줘', 'update_event', { date: '2025-03-06', newDate: '2025-03-07' }],
  ['하늘카페 도배 금요일로 바뀌었어', 'update_event', { newDate: '2025-03-07', isOrdered: false }],
  ['하늘카페 도배 하루 밀렸대', 'update_event', { moveDays: 1, isOrdered: false }],
  // The sum says which job it is, or what it is to cost.
  ['하늘카페 간판 30만원 금요일로 밀렸어', 'update_event', { newDate: '2025-03-07', sum: 300_000 }],
  ['하늘카페 간판 30만원으로 바꿔줘', 'update_event', { mode: 'amount' }],
  ['하늘카페 도배 모레로 미루기로 했어', 'update_event', { newDate: '2025-03-07', isOrdered: false }],
])('%s → %s', (text, action, params) => {
  expect(read(text)).toMatchObject({ action, params });
});

test.each([
  [
    '한빛상사 거래내역에 현수막 50,000원 추가해줘',
    {
      entryType: 'sales',
      amount: 50_000,
      itemName: '현수막',
      qty: 1,
      spec: '1식',
      vatMode: 'auto',
      date: today,
    },
  ],
  [
    '한빛상사 매입 장부에 자재 3개 12만원 등록',
    { entryType: 'purchase', amount: 120_000, itemName: '자재', qty: 3, spec: '3EA' },
  ],
  ['한빛상사 50만원 선입금 등록해줘', { entryType: 'prepaid_in', itemName: '선입금 (선수금)' }],
  ['한빛상사 매출 5만원 장부에 넣어줄 수 있어?', { entryType: 'sales' }],
  ['한빛상사 현수막 5만원 부별 매출 등록해줘', { vatMode: 'exclusive' }],
  ['한빛상사 현수막 10만원 세금 별도 매출 등록해줘', { vatMode: 'exclusive' }],
  ['한빛상사 50만원 입금 처리해줘', { entryType: 'collection', itemName: '외상매출 대금 입금' }],
  ['한빛상사 장부에 30만원 받음 등록해줘', { entryType: 'collection' }],
  ['한빛상사 수금 30만원 장부에 기장해줘', { entryType: 'collection', amount: 300_000 }],
  ['한빛상사 미수금 30만원 입금 처리해줘', { entryType: 'collection', amount: 300_000 }],
  ['한빛상사 전기이월 30만원 등록해줘', { entryType: 'sales', itemName: '전기이월' }],
  ['한빛상사 전기이월 매입 미지급금 30만원 등록', { entryType: 'purchase', itemName: '전기이월' }],
  ['한빛상사 외상값 30만원 받았어 처리해줘', { entryType: 'collection' }],
  ['한빛상사 선금 30만원 받았어 등록해줘', { entryType: 'prepaid_in', paymentStatus: 'prepaid' }],
  ['한빛상사 자재 선금 30만원 기장해줘', { entryType: 'prepaid_out' }],
  ['한빛상사 선급금 30만원 등록해줘', { entryType: 'prepaid_out' }],
  ['한빛상사 선급금 30만원 입금 등록해줘', { entryType: 'prepaid_in' }],
  [
    '한빛상사 매출 50,000원 부가세 별도 달력에도 표시해서 추가',
    { vatMode: 'exclusive', showOnCalendar: true },
  ],
  [
    '한빛상사 매출 50,000원 달력에 등록하지 말고 장부에만 추가해줘',
    { showOnCalendar: false, itemName: '출고·납품' },
  ],
  ['한빛상사 아크릴 500*700 현판 8만원 매출 등록', { itemName: '아크릴 500*700 현판' }],
  ['내일디자인 매출 현수막 5만원 추가', { date: today, itemName: '현수막', vendorName: '내일디자인' }],
  ['지난달 28일 한빛상사 매출 5만원 추가해줘', { date: '2025-02-28' }],
  ['한빛상사 매출 삼십만원 3일날로 등록', { date: '2025-03-03', amount: 300_000, itemName: '출고·납품' }],
  ['한빛상사 매출 5만원 2/28일자로 등록', { date: '2025-02-28', itemName: '출고·납품' }],
  ['월요일 한빛상사 현수막 5만원 외상으로 달아줘', { date: '2025-03-03', itemName: '현수막' }],
  ['한빛상사 배너 5만원+부가세 매출 등록해주세요~', { vatMode: 'exclusive', itemName: '배너' }],
  ['한빛상사 불 안 들어오는 간판 수리 5만원 매출 등록', { itemName: '불 안 들어오는 간판 수리' }],
  ['한빛상사 배너 만 5천원 매출 등록', { amount: 15_000, itemName: '배너' }],
  ['한빛상사 배너 20 만원 매출 등록', { amount: 200_000 }],
  ['한빛상사 배너 삼십만 오천원 매출 등록', { amount: 305_000, itemName: '배너' }],
  [
    '한빛상사 배너 5만원 현금 받았어 매출 등록',
    { entryType: 'sales', paymentStatus: 'paid', paymentMethod: '현금' },
  ],
  ['한빛상사 50만원 현금으로 입금 처리해줘', { entryType: 'collection', paymentMethod: '현금' }],
])('%s is booked at once', (text, entry) => {
  expect(read(text)).toMatchObject({
    action: 'create_ledger_entry',
    params: { ledgerEntry: { ...entry, autoExecute: true } },
  });
});

test.each(['중도금', '선급금'])(
  '%s pays the job that is in the books, and is a deposit before there is one',
  (part) => {
    const kindOf = (more: object) =>
      read(`하늘카페 ${part} 300만원 받음`, more)?.params.ledgerEntry?.['entryType'];
    expect([kindOf({ hasOpenSale: () => true }), kindOf({})]).toEqual(['collection', 'prepaid_in']);
  },
);

test.each([
  ['2차 기성', ''],
  ['1차중도금', ''],
  ['공사대금', ''],
  ['가나다', '📒 "가나다"은(는) 알아듣지 못했습니다. 맞는지 확인해 주세요!'],
])('a client pays %s: %s', (part, note) => {
  expect(read(`하늘카페 ${part} 300만원 입금`, { hasOpenSale: () => true })).toMatchObject({ reply: note });
});

test("what a shop sold for a client's job names the client, also when no word says that it was bought", () => {
  const known = { today, parties, isCustomer: (party: string) => party === '하늘카페' };
  const said = readSentence('하늘카페 우리철물 시멘트 30만원 카드', known);
  expect(readWithoutModel(said)?.params).toMatchObject({
    ledgerEntry: { entryType: 'purchase', vendorName: '우리철물', itemName: '하늘카페 시멘트' },
  });
});

test("a day's wage is the cost of one day, and what a payer unknown to the books did is asked", () => {
  const isOwed = () => false;
  expect(read('한빛상사 일당 18만원 지급', { isOwed })?.params.ledgerEntry).toMatchObject({
    entryType: 'purchase',
    paymentStatus: 'paid',
    itemName: '일당',
    amount: 180_000,
    vatMode: 'none',
  });
  const worked = readSentence('목수 김반장 일당 25만원 3일 하늘카페 현장', { today, parties });
  expect(readWithoutModel(worked)).toMatchObject({
    params: { ledgerEntry: { entryType: 'purchase', vendorName: '김반장', amount: 750_000, date: today } },
  });
  // For each of them, or for both?
  expect(read('목수 2명 일당 50만원 줬어')?.params.ledgerEntry).toBeUndefined();
  expect(read('한빛상사 일당 18만원 3일 지급', { isOwed })?.params.ledgerEntry?.['amount']).toBeUndefined();
  const paid = readSentence('을지로타일 타일 85만원 카드로 결제', { today, parties });
  for (const entryType of ['purchase', 'sales'])
    expect(entriesOf(readWithoutModel(paid))).toContainEqual(
      expect.objectContaining({ entryType, vendorName: '을지로타일', paymentStatus: 'paid' }),
    );
});

test('of a worker and the site where he was, the worker is owed; his next day is, while an earlier one is open', () => {
  const isOwed = (party: string) => party === '한빛상사';
  for (const text of ['한빛상사 일당 18만원 하늘카페 현장', '하늘카페 현장 한빛상사 일당 18만원']) {
    const found = readWithoutModel(readSentence(text, { today, parties, isOwed })) as Read;
    expect(found.params.ledgerEntry).toMatchObject({
      ...{ entryType: 'purchase', vendorName: '한빛상사', amount: 180_000, paymentStatus: 'unpaid' },
      itemName: expect.stringContaining('하늘카페'),
    });
  }
  const unknown = readSentence('하늘카페 현장 김씨 일당 18만원', { today, parties });
  const found = readWithoutModel(unknown) as Read;
  expect(found.params.ledgerEntry).toMatchObject({ vendorName: '김씨', itemName: '하늘카페 일당' });
});

test.each([
  ['은하수빌 현장에 자재 145만원 한솔문구에서 외상 구입', '은하수빌 1동 201호 현장 자재'],
  ['한솔문구에서 은하수빌 벽지 80만원 외상', '은하수빌 1동 201호 벽지'],
  ['한솔문구에서 강남 벽지 80만원 외상', '강남 벽지'],
])('"%s" keeps whose job it was bought for, which is asked for by the same name', (text, itemName) => {
  const clients = ['은하수빌 1동 201호', '강남치과'];
  const isCustomer = (party: string) => clients.includes(party);
  const isVendor = (party: string) => party === '한솔문구';
  const around = { parties: [...clients, '한솔문구'], isCustomer, isVendor };
  expect(read(text, around)?.params.ledgerEntry).toMatchObject({ vendorName: '한솔문구', itemName });
  expect(read('은하수빌 자재비 얼마 썼어', around)?.params).toMatchObject({
    site: clients[0],
    thing: '자재비',
  });
});

test.each([
  ['한빛상사 추가공사 120만원 매출 등록해줘', '추가공사'],
  ['한빛상사 목공 추가 50만원 외상', '목공'],
])('%s names the work on the paper', (text, itemName) => {
  expect(read(text)?.params.ledgerEntry).toMatchObject({ entryType: 'sales', itemName });
});

test('wages are a cost where nothing was owed, and may be a payment where something was', () => {
  const typesWith = (party: string, owed: number) =>
    cardsOf(`${party} 인건비 150만원 줬어`, { owedTo: () => owed }).map(({ entryType }) => entryType);
  expect(typesWith('한빛상사', 0)).toEqual(['purchase']);
  // The tax that was withheld from the wage before.
  expect(typesWith('한빛상사', 29_700)).toEqual(['purchase']);
  expect(typesWith('대한아크릴', 3_000_000)).toEqual(expect.arrayContaining(['purchase', 'payment']));
});

test.each([
  ['시공 매출 5만원 추가해줘', { vendorName: '하늘카페', itemName: '시공' }],
  ['한빛상사 미지급금 20만원 지급 처리해줘', { entryType: 'payment' }],
  ['한빛상사 미수금 30만원 추가해줘', { entryType: 'sales', paymentStatus: 'unpaid' }],
  ['한빛상사 자재대 30만원 송금했어 지급 처리해줘', { entryType: 'purchase', itemName: '자재대' }],
  ['한빛상사 간판 50만원 중 20만원 입금 등록해줘', { entryType: 'collection', amount: 200_000 }],
  ['한빛상사 이월 미수금 30만원 장부에 등록', { entryType: 'sales', itemName: '전기이월' }],
  ['한빛상사 이월 미수금 30만원 입금 등록해줘', { entryType: 'collection' }],
  ['한빛상사 외상값 30만원 갚았어 등록해줘', { entryType: 'collection' }],
  ['현수막 5만원 장부에 추가해줘', { vendorName: '하늘카페' }],
  ['한빛상사 간판 매출 50만원 입금완료로 추가해줘', {}],
  ['한빛상사 매출 5만원 추가해줘 아니 잠깐만', {}],
  ['한빛상사 배너 3개 5만원씩 매출 등록', { amount: 150_000, qty: 3, itemName: '배너' }],
  ['한빛상사 거래내역에 배너 50만 2개 추가해줘', { amount: 500_000, qty: 2, itemName: '배너' }],
  ['한빛상사 배너 2장 각 5만원 매출 등록', { amount: 100_000, itemName: '배너' }],
  ['입금 한빛상사 30만원', { entryType: 'collection', itemName: '외상매출 대금 입금' }],
  ['한빛상사 배너 50,000원*3 매출 등록', { amount: 150_000, qty: 3, itemName: '배너' }],
  ['24일 한빛상사 수금 30만원 등록', { date: '2025-03-24' }],
  ['한빛상사 미수금 30만원 처리해줘', { entryType: 'collection' }],
  ['한빛상사 외상 30만원 처리해줘', {}],
  ['한빛상사 30만원 입금됐어', { entryType: 'collection', amount: 300_000 }],
  ['한빛상사 30만원 송금했어', { entryType: 'payment' }],
  ['한빛상사에서 30만원 송금했어', { entryType: 'collection' }],
  ['한빛상사 30만원 송금받았어', { entryType: 'collection' }],
  ['한빛상사 간판 수리비 13만원 받았어', { entryType: 'collection', itemName: '간판 수리비' }],
  ['한빛상사 현수막 12만원 매출', { entryType: 'sales', itemName: '현수막' }],
  ['한빛상사 1,980,000 입금처리', { entryType: 'collection', amount: 1_980_000 }],
  ['한빛상사 현수막 12장x55000원 매출 등록', { amount: 660_000, qty: 12, itemName: '현수막' }],
  ['한빛상사 현수막 5m 3장 장당 4만원 매출 등록', { amount: 120_000, qty: 3 }],
  ['2월 한빛상사 매출 5만원 등록', { date: '2025-02-28' }],
  ['한빛상사 5월 행사 현수막 5만원 매출 등록', { date: today, itemName: '5월 행사 현수막' }],
  ['한빛상사 강남점 매출 5만원 등록', { vendorName: '한빛상사' }],
  ['한빛상사 10만원 받고 매출 등록', {}],
  ['한빛상사 현수막 5만원 하늘카페 매출로 등록', {}],
  ['한빛상사 매출 5만원 3.4 등록', {}],
  ['한빛상사 매출 1 50만원 등록', {}],
  ['한빛상사 매출 3천 등록', {}],
  ['한빛상사 매출 5만원 체크해줘', {}],
  ['한빛상사 30만원 입금해줘', {}],
  ['"한빛상사 매출 5만원 등록해줘"', {}],
  ['한빛상사 1월 매출 5만원 입금 처리해줘', { entryType: 'collection' }],
  ['한빛상사 키링 5만원 매출 등록', { itemName: '키링' }],
  ['한빛상사 광복절 행사 현수막 5만원 매출 등록', { date: today }],
  ['[Web발신] 03/04 한빛상사 300,000원 입금 잔액 1,234,567원', { amount: 300_000, date: '2025-03-04' }],
  ['한빛상사 매출 150,000만원 등록', {}],
  ['한빛상사 시트 5미터 미터당 2만원 매출 등록', { amount: 100_000, itemName: '시트', spec: '5미터' }],
  ['대한아크릴 30만원 이체', { entryType: 'payment' }],
  ['한솔문구에 계약금 30만원 보냈어', { entryType: 'prepaid_out' }],
  ['한솔문구에서 싱크대 들어왔어 210만원', { entryType: 'purchase', itemName: '싱크대' }],
  ['대한아크릴에 30만원 입금했어', { entryType: 'payment', amount: 300_000 }],
  ['대한아크릴에서 아크릴판 매입 44만원', { entryType: 'purchase', amount: 440_000, itemName: '아크릴판' }],
  ['대한아크릴 아크릴 10장 들어왔어 33만원', { entryType: 'purchase', amount: 330_000 }],
  ['한빛상사 강남점 매출 5만원', { itemName: '출고·납품' }],
  ['대한아크릴 5T 10장 외상 50만원 추가', { entryType: 'purchase', itemName: '5T' }],
])('%s shows its card first', (text, entry) => {
  const more = { lastVendor: '하늘카페', isVendor: (party: string) => party === '대한아크릴' };
  expect(cardsOf(text, more)).toContainEqual(expect.objectContaining({ ...entry, autoExecute: false }));
});

test.each([
  '한빛상사 미수 입금 안 됐는데 왜 그래',
  '한빛상사 거래내역에 추가해줘',
  '현수막 5만원 장부에 추가해줘',
  '한빛상사 현수막 10만원, 배너 5만원 매출 등록',
  '한빛상사 30만원 입금됐어?',
  '한빛상사 30만원 아직 안 들어왔어',
  '한빛상사 30~40만원 매출 등록',
  '한빛상사 매출 5만원 취소 처리해줘',
  '한빛상사 어닝 200만원 계약 해지',
  '한빛상사 매출 45만원으로 정정 처리해줘',
  '한빛상사 미입금 30만원 처리해줘',
  '한빛상사 30만원 입금 안 했어 처리해줘',
  '한빛상사 매출 5만원 등록 안 해도 돼',
  '한빛상사 매출 5만원 등록하지 말고 기다려',
  '한빛상사 내일 30만원 준대',
  '한빛상사에 30만원 보내야 돼',
  '한빛상사 매출 3만원 할인 처리해줘',
  '한빛상사 매출 36만원 반품 처리해줘',
  '한빛상사 외상 상계 처리해줘 9만원',
  '한빛상사 매출 9만원 매입이랑 상계해줘',
  '영어로 번역해줘: 한빛상사 귀하, 300만원 입금 처리 부탁드립니다',
  '이 메일에 답장 써줘: 한빛상사입니다. 30만원 입금 처리 부탁드립니다',
  '한빛상사 30만원 입금 처리 부탁드립니다 이 문장 정중하게 고쳐줘',
  '한빛상사 매출 5만원 중복 등록',
  '한빛상사 매출 5만원 등록했어',
  '한빛상사 5만원 배너 시안 보내줘',
  '한빛상사 매출 1,50,000원 등록',
  '한빛상사 20만원 입금요청 등록',
  '한빛상사 삼사십만원 매출 등록',
])('"%s" books nothing', (text) => {
  expect(read(text)?.action).not.toBe('create_ledger_entry');
});

test.each([
  ['하늘카페 현수막 3만5천', { vendorName: '하늘카페', title: '하늘카페 현수막', amount: 35_000 }],
  ['화장실 표지판 5만원', { vendorName: '', amount: 50_000 }],
  ['하늘카페 현수막 5만원 배너 3만원', { amount: 80_000 }],
  ['담주 월욜 하늘카페 간판 달기', { date: '2025-03-10', title: '하늘카페 간판 달기', amount: 0 }],
  ['하늘카페 간판 고쳤어 8만원', { title: '하늘카페 간판 수리', amount: 80_000 }],
  ['하늘카페 배너 달아줬어 3만원', { title: '하늘카페 배너 설치', amount: 30_000 }],
  ['하늘카페 전등 교체했어 4만원', { title: '하늘카페 전등 교체', amount: 40_000 }],
  ['내일 3시 하늘카페 견적', { date: '2025-03-06', startTime: '15:00' }],
  ['하늘카페 인건비 2명 2일 25만원씩', undefined],
  ['장갑 5만원', undefined],
  ['수고했어 오늘', undefined],
  ['내일 날씨 어때', undefined],
  ['하늘카페 작년 현수막 또 해달래. 4월 10일 납품', { date: '2025-04-10', vendorName: '하늘카페' }],
  ['하늘카페 시안 보내기 낼까지', { date: '2025-03-06', title: '하늘카페 시안 보내기' }],
  ['낼 3시 하늘카페 시안 보여주기로 했어', { date: '2025-03-06', title: '하늘카페 시안 보여주기' }],
  ['하늘카페 시트지 60만원 하기로 확정', { date: '2025-03-05', title: '하늘카페 시트지' }],
  ['금요일 3시 하늘카페 전화하기', { date: '2025-03-07', startTime: '15:00' }],
  ['내일 하늘카페 견적서 보내야 돼', { date: '2025-03-06', amount: 0 }],
  ['지난주에 하늘카페 갔었지', undefined],
  ['하늘카페 간판 50만원?', undefined],
  ['하늘카페 30만원 입금', undefined],
])('without a model, "%s" is proposed as the job %o', (text, job) => {
  const found = readTitledJob(readSentence(text, { today, parties })) as Read | undefined;
  if (job) expect(found).toMatchObject({ action: 'create_event', params: job });
  else expect(found).toBeUndefined();
});

test('goods that came in with their invoice are a purchase', () => {
  const said = '대한아크릴 아크릴 200만원 세금계산서 받고 외상으로 들여왔어';
  const isVendor = (party: string) => party === '대한아크릴';
  expect(parseLocalKoreanCommand(said, { today, parties, isVendor })?.params).toMatchObject({
    ledgerEntry: { entryType: 'purchase', amount: 2_000_000, paymentStatus: 'unpaid' },
  });
});

test('a vendor’s price is what the firm pays', () => {
  const isVendor = (party: string) => party === '대한아크릴';
  const found = (text: string) =>
    readWithoutModel(readSentence(text, { today, parties, isVendor })) as Read | undefined;
  for (const text of ['대한아크릴 아크릴 5장 35만원', '아크릴 다섯장 주문 대한아크릴 35만원'])
    expect(found(text)?.params.ledgerEntry).toMatchObject({
      ...{ entryType: 'purchase', amount: 350_000, autoExecute: false },
    });
  expect(found('내일 대한아크릴 아크릴 5장 35만원')?.action).not.toBe('create_ledger_entry');
});

test.each([
  ['시트지 떨어졌다', 'create_memo'],
  ['하늘카페 50 중에 30 들어옴', 'create_ledger_entry'],
  ['갈바 5장 주문해야돼', 'create_memo'],
  ['하늘카페 간판 불이 안 들어온대', 'create_event'],
  ['하늘카페 세금계산서 끊었나', 'explain_ledger'],
  ['하늘카페 세금계산서 발행했어', 'explain_ledger'],
  ['하늘카페 세금계산서 50만원 발행했어', undefined],
  ['하늘카페 간판 50만원 세금계산서 발행했어', undefined],
  ['하늘카페에 정중하게 미수 독촉 문구 써줘', undefined],
  ['하늘카페 세금계산서 발행해줘', 'open_modal'],
  ['하늘카페 현금영수증 발행했어', 'explain_ledger'],
  ['드릴 어디 뒀지', undefined],
  ['현수막 5만원 떼였어', undefined],
])('what nobody understands is not lost: "%s" → %s', (text, action) => {
  expect(readLastResort(readSentence(text, { today, parties }))?.action).toBe(action);
});

test.each([
  // What has changed hands was the whole sum.
  ['대한아크릴 포맥스 85만원 카드', { entryType: 'purchase', paymentStatus: 'paid', vatMode: 'inclusive' }],
  ['대한아크릴 자재비 40만원 입금', { entryType: 'payment' }],
  ['대한아크릴 타일 85만원 들어옴', { entryType: 'purchase', itemName: '타일' }],
  ['대한아크릴 25만원어치 주문', { entryType: 'purchase' }],
  ['용달비 4만원', { entryType: 'purchase', vendorName: '미지정 매입처', paymentStatus: 'paid' }],
  ['종로타일에 50만원 입금', { entryType: 'purchase', vendorName: '종로타일', paymentStatus: 'paid' }],
  ['한빛상사에서 아크릴 33만원 외상으로 샀어', { entryType: 'purchase', paymentStatus: 'unpaid' }],
  ['어제 한빛상사에서 아크릴 33만원 매입했어', { entryType: 'purchase', date: '2025-03-04' }],
  ['하늘카페 간판 33만원 시공 완료 외상', { entryType: 'sales', paymentStatus: 'unpaid' }],
  ['하늘카페 간판 33만원 작업 완료 미수', { entryType: 'sales', paymentStatus: 'unpaid' }],
  ['하늘카페 간판 미수금 33만원 처리 완료', { entryType: 'collection' }],
  // The first word is what for, and no name.
  ['하도급 정전기공사 200만원 보냈어', { vendorName: '' }],
  ['정전기공사 전기공사 외주비 550만원 외상으로 적어줘', { entryType: 'purchase', paymentStatus: 'unpaid' }],
  ['한빛상사에서 현수막을 5만원에 주문했어', { entryType: 'sales' }],
  ['남대문조명에서 전선 15만원 구매', { entryType: 'purchase', vendorName: '남대문조명' }],
  ['설비 박사장 30만원 줌', { entryType: 'purchase', vendorName: '박사장' }],
  ['철물점에서 7만원 썼어', { entryType: 'purchase', vendorName: '철물점', paymentStatus: 'paid' }],
  ['윤반장 철거 일당 22만원 줬음', { vendorName: '윤반장', itemName: '철거 일당', vatMode: 'none' }],
  ['한솔문구 일당 25만원', { entryType: 'purchase', paymentStatus: 'paid', vatMode: 'none' }],
  [
    '한빛상사에서 배너 2개 3만 외상으로 뽑음',
    { vendorName: '한빛상사', amount: 30_000, paymentStatus: 'unpaid' },
  ],
  ['3월 4일 윤반장 일당 22만 이체', { vendorName: '윤반장', amount: 220_000, date: '2025-03-04' }],
  ['하늘카페 외상 30만원 갚음', { entryType: 'collection' }],
  ['하늘카페 외상 30만원 갚으러 오심', { entryType: 'collection' }],
  ['하늘카페 30만원 어음으로 받음', { entryType: 'collection', paymentMethod: '어음' }],
  ['동양철물 5T 3장 21만원 외상', { entryType: 'purchase', paymentStatus: 'unpaid' }],
  ['하늘카페 사장님이 50만원 보내주심', { entryType: 'collection' }],
  ['하늘카페 계약금 100만원', { entryType: 'collection' }],
  ['한빛상사 선금 30만원', { entryType: 'prepaid_in' }],
  // Nothing is open there that the money could settle.
  ['한빛상사 입주청소 35만원 받음', { entryType: 'sales', paymentStatus: 'paid', vatMode: 'inclusive' }],
  ['중앙약국에서 8만원 입금', { entryType: 'collection', vendorName: '중앙약국' }],
  // What the firm fetched on credit it owes for.
  ['새한타일 타일 45만원 외상으로 사왔어', { entryType: 'purchase', paymentStatus: 'unpaid' }],
  ['새한타일 타일 45만원 외상으로 가져옴', { entryType: 'purchase', paymentStatus: 'unpaid' }],
  ['하늘카페 현수막 5만원 외상으로 가져갔어', { entryType: 'sales', paymentStatus: 'unpaid' }],
  // Neither goods nor a place is anybody's name.
  ['실리콘 3만원 샀음', { vendorName: '' }],
  ['타일 30만원 카드로 샀어', { vendorName: '' }],
  ['사다리차 15만원 줬어', { vendorName: '미지정 매입처', itemName: '사다리차', paymentStatus: 'paid' }],
  ['목수 2명 일당 25만원씩 줬어', { vendorName: '미지정 매입처', amount: 500_000, vatMode: 'none' }],
  ['인부 2명 노무비 36만원 지급', { vendorName: '미지정 매입처', amount: 360_000, vatMode: 'none' }],
  ['목수 2명 일당 25만원씩 50만원 줬어', { itemName: '목수 2명 일당', amount: 500_000 }],
  ['윤반장 일당 22만원 3일 66만원 이체', { vendorName: '윤반장', amount: 660_000 }],
  ['윤반장 3일치 일당 22만원씩 줬어', { vendorName: '윤반장', amount: 660_000 }],
  ['하늘카페 미장 김반장 25만원 현금', { entryType: 'purchase', vendorName: '김반장', vatMode: 'none' }],
  ['타일 박기사 30만원 줬어', { vendorName: '박기사', itemName: '타일', vatMode: 'none' }],
  ['정하윤 1월 급여 248만원 세후 이체', { vendorName: '정하윤', amount: 2_480_000, vatMode: 'none' }],
  ['부가세 410만원 납부했어', { entryType: 'purchase', amount: 4_100_000, vatMode: 'none' }],
  ['차량 보험료 96만원 카드', { vendorName: '미지정 매입처', paymentStatus: 'paid', vatMode: 'none' }],
  ['장갑 2만원 샀어', { vendorName: '' }],
  // Whoever gave credit is owed the money, and got none yet.
  ['폐기물처리비 99만원 외상', { vendorName: '' }],
  ['입찰보증금 240만원 납부', { vendorName: '' }],
  ['성진창호 선금 100만원 지급', { entryType: 'prepaid_out', vendorName: '성진창호' }],
  ['박기사 36만원 줌', { entryType: 'purchase', vatMode: 'none' }],
  // For three days, and not on the 3rd
  ['김목수 3일 84만원 줬어', { vendorName: '김목수', date: today }],
  // No 대성설비 is a fee.
  ['대성설비 배관 220만원 줬어', { entryType: 'purchase', vendorName: '대성설비' }],
  ['대박철물 2만원 샀어', { vendorName: '대박철물' }],
  [
    '대한실사에 줄 돈 45만원 있어',
    { vendorName: '대한실사', entryType: 'purchase', paymentStatus: 'unpaid' },
  ],
  ['원룸 도배 25만원 매출', { vendorName: '' }],
])('as it is typed in a hurry: "%s"', (text, entry) => {
  const books = {
    isVendor: (party: string) => party === '대한아크릴',
    isOwed: (party: string) => party === '대한아크릴',
    hasOpenSale: (party: string) => party === '하늘카페',
  };
  expect(cardsOf(text, books)).toContainEqual(expect.objectContaining(entry));
});

test('a name that ends in 이 or 가 says by itself nothing of who paid', () => {
  const known = ['하늘스카이', '철물명가(주)', '하늘카페', '삼원아크릴'];
  const isVendor = (party: string) => party !== '하늘카페' && party !== '삼원아크릴';
  const typesOf = (text: string) =>
    cardsOf(text, {
      ...{ parties: known, isVendor },
      isSupplier: (party: string) => party === '삼원아크릴',
    }).map(({ entryType }) => entryType);
  for (const paid of ['이체했어', '송금', '보냈어', '줬어'])
    for (const party of ['하늘스카이', '철물명가'])
      expect(typesOf(`${party} 25만원 ${paid}`)).toContain('payment');
  expect(typesOf('하늘스카이가 25만원 보냈어')).toContain('collection');
  expect(typesOf('하늘카페가 25만원 보냈어')).toContain('collection');
  // Nor is a supplier's name the sign for which somebody has paid, if the supplier buys signs too.
  expect(typesOf('삼원아크릴 25만원 이체했어')).toContain('payment');
  expect(typesOf('삼원아크릴 현수막 25만원 이체했어')).toContain('collection');
  expect(typesOf('실사 원단 2롤 26만원 삼원아크릴 외상')).toContain('purchase');
  expect(typesOf('현수막 2장 6만원 삼원아크릴 외상')).toContain('sales');
});

test.each([
  ['하늘카페 지난달꺼 20만원 들어왔어', today],
  ['하늘카페 지난달 잔금 20만원 들어왔어', today],
  ['지난달 하늘카페 20만원 오늘 받았어', today],
  ['지난달에 하늘카페 20만원 받았어', '2025-02-28'],
])('"%s" is money that came in on %s', (text, date) => {
  const found = read(text) ?? readWithoutModel(readSentence(text, { today, parties }));
  expect((found as Read | undefined)?.params.ledgerEntry).toMatchObject({ entryType: 'collection', date });
});

test.each([
  ['하늘카페 공사 중단됐어 2200만원으로 정산하기로 했어', 'explain_ledger'],
  ['하늘카페 공사 700만원에 타절하기로 했어', 'explain_ledger'],
  ['하늘카페 타절 정산금 700만원 입금됐어', 'create_ledger_entry'],
])('a contract that was stopped is no second job: "%s"', (text, action) => {
  expect(read(text, { hasOpenSale: () => true })?.action).toBe(action);
});

test('what is still to be collected is no payment, and 5만원*2 is the price of both', () => {
  const sale = { hasOpenSale: () => true };
  expect(read('금요일 하늘카페 중도금 200만원 받기', sale)?.action).not.toBe('create_ledger_entry');
  const job = readTitledJob(readSentence('하늘카페 현수막 5만원*2', { today, parties }));
  expect(job).toMatchObject({ action: 'create_event', params: { amount: 100_000 } });
});

test.each(['박씨랑 김씨 일당 20만원씩 줌', '김씨 이씨 일당 20만원씩 줬어'])(
  'the wages of one are not those of both: "%s"',
  (text) => {
    const around = { today, parties: ['박씨'] };
    const found = read(text, around) ?? readWithoutModel(readSentence(text, around));
    expect(found).toMatchObject({ action: 'none', reply: expect.stringContaining('한 건씩') });
  },
);

test('what the firm has spent was paid, and needs no shop', () => {
  const cost = (text: string) =>
    readWithoutModel(readSentence(text, { today, parties: ['김밥천국'] })) as Read | undefined;
  // Of a shop that the books don't know the kind is left open, and the purchase comes first.
  const likeliest = (text: string) => entriesOf(cost(text) as ParsedIntent)[0];
  expect(cost('점심값 3만원')?.params.ledgerEntry).toMatchObject({
    ...{ entryType: 'purchase', vendorName: '미지정 매입처', itemName: '점심값' },
    ...{ amount: 30_000, paymentStatus: 'paid', autoExecute: false },
  });
  // Who was paid for his work is asked.
  expect(cost('알바 일당 12만원 줬어')?.params).toMatchObject({ missing: 'party' });
  expect(cost('박군 일당 15만원 줬어')?.params.ledgerEntry).toMatchObject({
    ...{ entryType: 'purchase', vendorName: '박군', amount: 150_000, paymentStatus: 'paid' },
  });
  expect(likeliest('철물점 자재 23500원 카드')).toMatchObject({
    ...{ entryType: 'purchase', vendorName: '철물점', itemName: '자재', amount: 23_500, autoExecute: false },
  });
  expect(cost('철물점에서 실리콘 8천원')?.params.ledgerEntry).toMatchObject({
    ...{ entryType: 'purchase', vendorName: '철물점', itemName: '실리콘', amount: 8_000 },
  });
  expect(cost('김밥천국 점심값 3만원')?.params.ledgerEntry).toMatchObject({
    ...{ entryType: 'purchase', vendorName: '김밥천국', itemName: '점심값' },
    ...{ amount: 30_000, paymentStatus: 'paid', autoExecute: false },
  });
});

test('what was bought is not booked for the customer who was spoken of', () => {
  expect(read('카드대금 96만원 이체', { lastVendor: '하늘카페' })).toBeUndefined();
  expect(read('갈바 12만원 샀어', { lastVendor: '하늘카페', isVendor: () => false })).toBeUndefined();
  for (const hired of ['덤프트럭 2대 50만원', '포크레인 임대료 45만원', '스카이 35만원'])
    expect(read(`${hired} 외상`, { lastVendor: '하늘카페' })).toBeUndefined();
});

test('what is left, asked before a customer, is what the one just spoken of owes', () => {
  const talk = { lastVendor: '하늘카페' };
  for (const text of [
    '얼마 남았죠?',
    '그럼 이제 얼마 남았어',
    '잔금 얼마예요?',
    '잔액은?',
    '얼마 더 주면 되죠?',
  ])
    expect(read(text, talk), text).toMatchObject({
      action: 'query_vendor',
      params: { vendorName: '하늘카페' },
    });
  for (const text of ['이번 달 얼마 남았어', '장사 얼마 남았어'])
    expect(read(text, talk)?.action, text).toBe('query_monthly_summary');
  expect(read('한빛상사 얼마 남았죠?', talk)?.params.vendorName).toBe('한빛상사');
  const clinic = { ...talk, parties: ['스마일치과 의원'] };
  expect(read('스마일치과 얼마 남았지?', clinic)?.params.vendorName).toBe('스마일치과 의원');
});

test('money of a firm that isn’t known yet is not booked for the party of the last command', () => {
  const talk = { lastVendor: '하늘카페' };
  const order = '달빛상사 선입금 50만원 등록해줘';
  expect(read(order, talk)?.action).not.toBe('create_ledger_entry');
  const incomplete = (text: string, more = {}) =>
    readWithoutModel(readSentence(text, { today, parties, ...more })) as Read | undefined;
  expect(incomplete(order, { parties: ['하늘카페'], ...talk })?.params.ledgerEntry).toMatchObject({
    vendorName: '달빛상사',
    entryType: 'prepaid_in',
  });
  // Whoever is new owes nothing, so a tradesman got what was sent.
  expect(read('철거 박사장 60만 이체함', talk)).toBeUndefined();
  const sent = incomplete('철거 박사장 60만 이체함', { ...talk, isOwed: () => false });
  expect(entriesOf(sent as ParsedIntent)).toContainEqual(
    expect.objectContaining({ entryType: 'purchase', vendorName: '박사장' }),
  );
  // A word that tells of the money is nobody's name.
  for (const text of ['50만원 입금됨', '8만원 돈 받았어'])
    expect(incomplete(text)?.params, text).toMatchObject({ missing: 'party' });
  const partyOf = (text: string) => incomplete(text)?.params.ledgerEntry?.['vendorName'];
  expect(partyOf('김사장님한테 외주비 30만원 보냈어')).toBe('김사장');
  expect(partyOf('갈바 5장 23만원 매입 등록')).toBe('');
  // A firm's name may end in what it sells.
  for (const order of [
    '우리아크릴 거래내역에 아크릴판 44만원 추가해줘',
    '우리아크릴에서 아크릴판 44만원 매입',
  ]) {
    const found = parseLocalKoreanCommand(order, { today, parties, ...talk }) ?? incomplete(order, talk);
    expect(entriesOf(found as ParsedIntent)).toContainEqual(
      expect.objectContaining({ vendorName: '우리아크릴', itemName: '아크릴판', autoExecute: false }),
    );
  }
  expect(partyOf('간판 거래내역에 5만원 추가해줘')).toBe('');
  expect(partyOf('거기 거래내역에 배너 3만원 추가해줘')).toBe('');
  expect(read('그 거래처 장부에 배너 3만원 추가해줘', talk)?.params.ledgerEntry).toMatchObject({
    vendorName: '하늘카페',
    itemName: '배너',
    autoExecute: false,
  });
  expect(read('선입금 50만원 등록해줘', talk)?.params.ledgerEntry).toMatchObject({ vendorName: '하늘카페' });
});

test('around the turn of the year a day without a year is the one that can be meant', () => {
  const dateOf = (text: string, today: string) => {
    const { params } = read(text, { today })!;
    return params.ledgerEntry?.['date'] ?? params.startDate ?? params.date;
  };
  expect(dateOf('3월 2일 하늘카페 시공 잡아줘', '2025-12-16')).toBe('2026-03-02');
  expect(dateOf('1월 일정 알려줘', '2025-12-16')).toBe('2026-01-01');
  expect(dateOf('12월 30일 하늘카페 매출 5만원 등록', '2026-01-05')).toBe('2025-12-30');
  expect(dateOf('1월 2일 하늘카페 매출 5만원 등록', '2025-12-29')).toBe('2026-01-02');
  expect(dateOf('31일 하늘카페 매출 5만원 등록', '2026-01-02')).toBe('2025-12-31');
  expect(dateOf('31일 하늘카페 시공 잡아줘', '2026-02-10')).toBe('2026-03-31');
  expect(dateOf('한 달 뒤 하늘카페 점검 일정 등록', '2026-01-31')).toBe('2026-02-28');
  expect(dateOf('12월 30일 일정 알려줘', '2026-01-02')).toBe('2025-12-30');
  expect(dateOf('12월 30일 하늘카페 시공 등록', '2026-01-02')).toBe('2025-12-30');
  expect(dateOf('1월에 하늘카페 시공 잡아줘', '2025-07-31')).toBe('2026-01-01');
});

test('a short approval books the draft that waits, and only that', () => {
  const ledgerDraft = { vendorName: '한빛상사', amount: 1000, autoExecute: false } as never;
  for (const yes of [
    '반영해',
    '응 추가해줘',
    '네 바로 등록',
    'OK 등록',
    '네, 등록해줘',
    '저장해 주세요',
    '기장해줘!',
  ]) {
    expect(read(yes, { ledgerDraft })?.params.ledgerEntry).toMatchObject({ amount: 1000, autoExecute: true });
  }
  for (const other of ['응', '지금 반영해']) {
    expect(read(other, { ledgerDraft })?.action).not.toBe('create_ledger_entry');
  }
});

test.each([
  [
    '[Web발신] [KB]12/28 14:22 123456**123 박정민 전자금융입금 20,000,000 잔액35,120,000',
    '12/28 박정민 20,000,000원 입금',
  ],
  [
    '[Web발신] 농협 입금20,000,000원 12/28 14:22 352-****-1234 박정민 잔액35,120,000원',
    '12/28 박정민 20,000,000원 입금',
  ],
  [
    '[Web발신] 우리 12/28 14:22 *123456 출금 870,000원 대한목재 잔액 1,000,000원',
    '12/28 대한목재에 870,000원 이체했어',
  ],
  [
    '[Web발신] 신한카드(1234)승인 김*빛 320,000원(일시불)12/28 10:11 대한목재 누적1,230,000원',
    '12/28 대한목재에서 320,000원 카드로 샀어',
  ],
  ['[Web발신] 신한카드 승인취소 김*빛 320,000원 12/28 10:11 대한목재', undefined],
  ['하늘카페 카드 승인 10만원', undefined],
])('the bank message "%s" tells: %s', (message, told) => {
  expect(readBankMessage(message)).toBe(told);
});

test.each([
  ['작년 2기 부가세 얼마야', '2024-07-01', '2024-12-31'],
  ['2기 확정 부가세', '2024-07-01', '2024-12-31'],
  ['1기 예정 부가세 얼마야', '2025-01-01', '2025-03-31'],
  ['지난달 부가세 얼마야', '2025-02-01', '2025-02-28'],
  ['작년 하반기 매출세액', '2024-07-01', '2024-12-31'],
  ['부가세 얼마 내야 돼', '2025-01-01', '2025-06-30'],
  ['1월 25일까지 낼 부가세 얼마야', '2024-07-01', '2024-12-31'],
])('%s: of the tax year', (text, startDate, endDate) => {
  const asked = readLastResort(readSentence(text, { today, parties }));
  expect(asked).toMatchObject({
    action: 'query_monthly_summary',
    params: { startDate, endDate, isVat: true },
  });
});

test.each([
  [
    '한빛상사 타일 시공 120만원, 조명 80만원으로 견적 내줘',
    '한빛상사',
    ['타일 시공', 1_200_000],
    ['조명', 800_000],
  ],
  ['루나헤어 간판 250만원 부가세별도 견적서 만들어줘', '루나헤어', ['간판', 2_500_000]],
])('without a model, "%s" puts into the quote what was said', (text, client, ...items) => {
  expect(read(text)).toBeUndefined();
  expect(readWithoutModel(readSentence(text, { today, parties }))).toMatchObject({
    action: 'draft_quote',
    params: { quoteDraft: { client, items: items.map(([name, unitPrice]) => ({ name, unitPrice })) } },
  });
});

test.each([
  ['하늘카페 싱크대 280만원 계약금 80만원 입금', '하늘카페', 2_800_000, 800_000],
  ['현대아파트 105동 1203호 장판 120만원 계약금 20만원 받음', '현대아파트 105동 1203호', 1_200_000, 200_000],
  // Another flat of that house is known.
  ['래미안 302호 타일 90만원 선금 30만원 받았어', '래미안 302호', 900_000, 300_000],
])('"%s" is work that a client has made a deposit for, whatever it is', (text, vendorName, amount, sum) => {
  const found = read(text, { parties: [...parties, '래미안 1105호'] });
  expect(found).toMatchObject({ action: 'create_event', params: { vendorName, amount, receipt: { sum } } });
});

test.each(['새한도기 변기 90만원 선금 30만원 입금', '대한아크릴 싱크대 90만원 선금 30만원 보냄'])(
  'a deposit that the firm may have paid itself is no sale: %s',
  (text) => {
    expect(read(text, { isVendor: (party: string) => party === '대한아크릴' })?.action).not.toBe(
      'create_event',
    );
  },
);
