/*
 * Checks which action the assistant's local rules choose for a Korean sentence, and which
 * parameters they read from it. Tables of sentences go through `read`, and the result is compared
 * with the expected action and a part of its parameters. Where the rules are to leave a sentence
 * alone, `undefined` is expected, and later tables take such sentences through `readSentence` to
 * `readWithoutModel`. Expected dates are written out for a fixed `today`, Wednesday 2025-03-05, so
 * moving that day breaks rows throughout. The books have to be open before the first sentence is
 * read.
 */
import { beforeAll, expect, test } from 'vitest';
import { openBooks, parties, read, today } from '../../../test/assistant-rules';
import { completeQuestion } from './follow-up';
import { readWithoutModel } from './last-resort';
import { readSentence } from './reading';
import { parseLocalKoreanCommand } from './rules';

// Runs once before the first test, and a promise it returns is awaited. The tables below are built
// earlier, while the tests are being collected, so a row can use an imported value such as `today`
// but nothing that first comes into being when the books are opened.
beforeAll(openBooks);

// Each row is a sentence, its action and the parameters worth checking. An empty object checks the
// action alone, while an empty string, as in `vendorName: ''`, demands that no party was read. The
// action `none` is still an answer from the rules, unlike the `undefined` that is expected where a
// model should take over. 한빛상사 간판값 반 들어왔어 names no sum, so its 1,500,000 depends on the test data
// and changes with it.
test.each([
  ['기억 목록 보여줘', 'list_memories', {}],
  ['메모리 목록 보여줘', 'list_memories', {}],
  ['오늘 브리핑 해줘', 'boss_briefing', {}],
  ['OCR 열어줘', 'open_modal', { modalKey: 'ocr' }],
  ['새 일정 등록 창 열어줘', 'open_modal', { modalKey: 'new_event' }],
  ['매주 월요일 8시반 회의 일정 잡아줘', 'open_modal', { modalKey: 'new_event' }],
  ['매일아침 8시 현장 조회 등록해줘', 'open_modal', { modalKey: 'new_event' }],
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
  ['미수 TOP5', 'query_top_unpaid', {}],
  ['수금할데 어디어디고', 'query_top_unpaid', {}],
  ['받을 돈 전부', 'query_top_unpaid', { isAll: true }],
  ['줄 돈 싹 다 보여줘', 'query_top_unpaid', { isPayable: true, isAll: true }],
  ['아크릴 5T 3천원 올랐대', 'none', {}],
  ['미수금 있는 업체 알려줘', 'query_top_unpaid', {}],
  ['하늘카페 현수막값 받았나?', 'query_vendor', { vendorName: '하늘카페' }],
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
  ['하늘카페 2월에 얼마 입금했어', 'query_vendor', { vendorName: '하늘카페', startDate: '2025-02-01' }],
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
  ['한빛상사 현장 인건비 20만원 줬어', 'create_ledger_entry', { ledgerEntry: { memo: '한빛상사' } }],
  ['카드값 얼마 나왔어', 'query_items', { isSales: false, method: '카드' }],
  ['월세 얼마야', 'query_items', { isSales: false, thing: '월세' }],
  ['한빛상사에 돈 보냈어', 'settle_party', { vendorName: '한빛상사', role: 'payee' }],
  ['한빛상사에서 돈 보냈어', 'settle_party', { vendorName: '한빛상사', role: 'payer' }],
  ['한빛상사한테 돈 받음', 'settle_party', { vendorName: '한빛상사', role: 'payer' }],
  ['달력 백업해줘', 'back_up', {}],
  ['백업 화면 보여줘', 'open_modal', { modalKey: 'backups' }],
  ['백업 받아줘', 'back_up', {}],
  ['자료 백업 좀 떠놔', 'back_up', {}],
  ['사이즈 재는거 어디있어', 'open_modal', { modalKey: 'mesuro' }],
  ['채널간판 LED 몇개 들어가', 'open_modal', { modalKey: 'sign_calc' }],
  ['달력 공유해줘', 'open_modal', { modalKey: 'calendar_pdf' }],
  ['사용법 알려줘', 'open_modal', { modalKey: 'manual' }],
  ['휴대폰 연결 어떻게해', 'open_modal', { modalKey: 'invite' }],
  ['직원들한테 쪽지 보내줘', 'open_modal', { modalKey: 'chat' }],
  ['오늘 동선 짜줘', 'open_modal', { modalKey: 'route' }],
  ['누가 지웠어', 'open_modal', { modalKey: 'audit' }],
  ['새봄분식 거래처 등록', 'open_modal', { modalKey: 'new_client', vendorName: '새봄분식' }],
  [
    '새봄분식 새 거래처로 넣어주세요 전화는 02-555-0142고 담당은 박선영 과장님이에요',
    'query_contact',
    { vendorName: '새봄분식', told: { phone: '02-555-0142', manager: '박선영 과장님' } },
  ],
  ['하늘카페 나머지 50만원 달라고 문자 써줘', 'kakao_center', { vendorName: '하늘카페' }],
  ['하늘카페에 잔금 보내달라고 말해줘', 'kakao_center', { vendorName: '하늘카페' }],
  ['하늘카페한테 돈 달라고 해', 'kakao_center', { vendorName: '하늘카페' }],
  ['하늘카페 견적서 보내달래', 'query_saved_quotes', { vendorName: '하늘카페' }],
  ['하늘카페 명세서 보내달라는데', 'open_statement', { vendorName: '하늘카페' }],
  ['내일 9시에 스카이 예약하라고 알려줘', 'create_event', { date: '2025-03-06', title: '스카이 예약' }],
  ['갈바 5장 주문해야 된다고 적어놔', 'create_memo', { title: '갈바 5장 주문해야 된다' }],
  ['한빛상사 대금 다 보냈어', 'settle_party', { vendorName: '한빛상사', isAll: true }],
  ['한빛상사 이번달 대금 다 보냈어', 'settle_party', { vendorName: '한빛상사', isAll: false }],
  ['한빛상사 12월분 결제함', 'settle_party', { vendorName: '한빛상사', isAll: false }],
  ['전액 한빛상사 12월분 결제함', 'settle_party', { vendorName: '한빛상사', isAll: true }],
  ['한빛상사 돈 드러왔어', 'settle_party', { vendorName: '한빛상사', isAll: false }],
  ['한빛상사 청구서 보내줘', 'open_statement', { docType: 'payment_request' }],
  ['내일 한빛상사 시공', 'query_schedule', { otherwise: { action: 'create_event' } }],
  // Checked on the spot then, where what the program keeps is asked for.
  ['내일 2시 한빛상사 시안 확인', 'create_event', { title: '한빛상사 시안 확인', startTime: '14:00' }],
  ['내일 확인', 'query_schedule', { startDate: '2025-03-06' }],
  ['내일 일정 확인', 'query_schedule', { startDate: '2025-03-06' }],
  ['내일 동선 확인', 'query_schedule', { startDate: '2025-03-06' }],
  ['내일 한빛상사 입금 확인', 'query_vendor', { vendorName: '한빛상사' }],
  ['한빛상사 간판 350만 계약금 100 받음', 'create_event', { amount: 3_500_000, receipt: { sum: 1_000_000 } }],
  [
    '한빛상사간판백오십만원에하기로했고선금오십만원받았어',
    'create_event',
    { title: '한빛상사 간판', amount: 1_500_000, receipt: { sum: 500_000 } },
  ],
  [
    '한빛상사 간판 120만원 반은 받았어',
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
  ['한빛상사 내일 일정', 'query_schedule', { startDate: '2025-03-06', vendorName: '한빛상사' }],
  ['한빛상사 어제 실측 치수 알려줘', 'query_schedule', { startDate: '2025-03-04', hasNotes: true }],
  ['한빛상사 실측 사이즈 얼마였지', 'query_schedule', { vendorName: '한빛상사', hasNotes: true }],
  ['한빛상사 사진 보여줘', 'query_schedule', { vendorName: '한빛상사', hasNotes: true }],
  ['한빛상사 실측 메모 좀 보여줘', 'query_schedule', { vendorName: '한빛상사', hasNotes: true }],
  ['어제 실측한 거 치수', 'query_schedule', { startDate: '2025-03-04', hasNotes: true }],
  ['내일디자인 일정', 'query_schedule', { vendorName: '내일디자인' }],
  ['최근 LED 간판 견적 찾아줘', 'query_saved_quotes', { keyword: 'LED 간판' }],
  ['한빛상사에 견적 보낸거 있나', 'query_saved_quotes', { keyword: '한빛상사' }],
  ['한빛상사 견적서 보내줘', 'query_saved_quotes', { keyword: '한빛상사' }],
  ['한빛상사 견적서 다시 뽑아줘', 'query_saved_quotes', { vendorName: '한빛상사' }],
  ['한빛상사 견적 언제 보냈지?', 'query_saved_quotes', { keyword: '한빛상사' }],
  ['최근 견적 5개 보여줘', 'query_saved_quotes', { keyword: '' }],
  ['견적 보관함', 'query_saved_quotes', { keyword: '' }],
  ['한빛상사 2월 명세서 보여줘', 'open_statement', { vendorName: '한빛상사', month: '2025-02' }],
  ['지난달 거래명세서 한빛상사', 'open_statement', { vendorName: '한빛상사', month: '2025-02' }],
  ['한빛상사 2월 청구서', 'open_statement', { docType: 'payment_request', month: '2025-02' }],
  ['한빛상사 지난달 거래내역 보여줘', 'open_modal', { modalKey: 'sales', vendorName: '한빛상사' }],
  ['한빛상사', 'query_vendor', { vendorName: '한빛상사' }],
  ['한빛상사 입금됐나', 'query_vendor', { vendorName: '한빛상사' }],
  ['한빛상사에서 50 보냈다는데 확인해줘', 'query_vendor', { vendorName: '한빛상사' }],
  ['한빛상사 간판값 반 들어왔어', 'settle_party', { vendorName: '한빛상사', amount: 1_500_000 }],
  ['한빛상사 미수 얼마야?', 'query_vendor', { vendorName: '한빛상사' }],
  ['한솔문구 전화번호 알려줘', 'query_contact', { vendorName: '한솔문구' }],
  ['법무법인정도 담당자 누구', 'query_contact', { vendorName: '법무법인 정도' }],
  ['청담시공 미수 얼마야', 'query_vendor', { vendorName: '청담시공' }],
  ['저번달 매출 얼마야', 'query_monthly_summary', { startDate: '2025-02-01', endDate: '2025-02-28' }],
  ['상계동 아파트 이익 얼마야', 'none', {}],
  ['우리 회사 이익 얼마야', 'query_monthly_summary', {}],
  ['대출 얼마 남았어', 'none', {}],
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
  ['하늘카페 공사 이익 얼마야', 'query_vendor', { vendorName: '하늘카페' }],
  ['공사 이익 얼마야', 'none', {}],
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
  ['하늘카페랑 한빛상사 5만원 입금', 'none', {}],
  ['하늘카페 20만원 입금처리하고 명세표 보여줘', 'none', {}],
  ['하늘카페 매출 10만원, 한빛상사 매출 20만원 추가해줘', 'none', {}],
  ['하늘카페에 내일 전화하라고 메모해줘', 'create_memo', { title: '하늘카페에 내일 전화하라고' }],
  ['이번 달 매출이랑 매입 합계 알려줘', 'query_monthly_summary', { startDate: '2025-03-01' }],
  ['3월 10일부터 6월 15일까지 일정', 'query_schedule', { startDate: '2025-03-10', endDate: '2025-06-15' }],
  ['이번주에 하늘카페 갈 일 있나', 'query_schedule', { startDate: '2025-03-02', vendorName: '하늘카페' }],
  ['하늘카페 어디야', 'query_contact', { vendorName: '하늘카페' }],
  ['하늘카페미수얼마야', 'query_vendor', { vendorName: '하늘카페' }],
  ['오늘 어디부터 가', 'query_schedule', { startDate: today, endDate: today }],
  ['지금 어디 가야돼', 'query_schedule', { startDate: today, endDate: today }],
  ['오전에 일정 있나', 'query_schedule', { startDate: today, endDate: today }],
  ['지난주 금요일 어디갔었지', 'query_schedule', { startDate: '2025-02-28', endDate: '2025-02-28' }],
  ['아직 안끝난거 뭐 있어', 'query_schedule', { isOpen: true, endDate: today }],
  ['내일 일정 카톡으로 복사해줘', 'copy_schedule', { startDate: '2025-03-06', endDate: '2025-03-06' }],
  ['이번주 일정 단톡에 올리게 복사', 'copy_schedule', { startDate: '2025-03-02', endDate: '2025-03-08' }],
  ['이번주 일정', 'query_schedule', { startDate: '2025-03-02', endDate: '2025-03-08' }],
  ['아니 화요일 일정', 'query_schedule', { startDate: '2025-03-11', endDate: '2025-03-11' }],
  ['직원한테 매출 금액 숨기고 싶어', 'open_modal_tip', { modalKey: 'users' }],
  ['직원한테 매출 숨기기', 'open_modal_tip', { modalKey: 'users' }],
  ['네이버 메일 설정', 'open_modal_tip', { modalKey: 'batch_email' }],
])('%s → %s', (text, action, params) => {
  // Matches in part, so a parameter that a row leaves out may have any value. The weeks run from
  // Sunday to Saturday: 이번주 is 2025-03-02 to 2025-03-08. A bare weekday means the next one, so 화요일
  // is (2 - 3 + 7) % 7 = 6 days after Wednesday, 2025-03-11. With a week named it is counted from
  // that week's Sunday: 지난주 금요일 is 2025-03-02 less 7 plus 5 days, 2025-02-28.
  expect(read(text)).toMatchObject({ action, params });
});

// A name said in part must not be settled on the wrong party. Two departments of 마포구청 are both
// listed for the user to choose from, and the `$` in that pattern makes sure that no third one
// follows. The `s` flag lets `.*` run across the line breaks of the reply. A part that fits just
// one party, such as 부평역점, finds it.
test.each([
  ['마포구청 미수금 얼마야?', /거래처가 2곳입니다.*마포구청 홍보과\n• 마포구청 공원녹지과$/s],
  ['마포구청 홍보과 미수금', '마포구청 홍보과'],
  ['미수금 얼마야?', 'query_top_unpaid'],
  ['10단지 얼마 남았어?', /\[10단지\].*등록된 이름으로 다시 말씀해 주세요/],
  ['11단지 미수금 얼마야?', /\[11단지\].*등록된 이름으로 다시 말씀해 주세요/],
  ['부평역점 미수금', '우리커피 부평역점'],
  ['우리커피 부평역점 견적서 보내줘', '우리커피 부평역점'],
])('"%s" is answered for nobody else', (text, told) => {
  // A new array, so the push below leaves the shared `parties` as they are for the other tests.
  // 미수금상사 is there as a trap: its name starts with the word for unpaid money, and 미수금 얼마야? must
  // still ask about everybody.
  const departments = ['마포구청 홍보과', '마포구청 공원녹지과', '미수금상사', ...parties];
  // 10단지 stands inside both 한빛마을10단지 관리사무소 and 한빛마을110단지, so comparing letters alone would find
  // two parties. Neither may be taken, and the reply has to ask for the registered name. 11단지 is
  // in no name at all and gets the same kind of reply.
  departments.push('한빛마을10단지 관리사무소', '한빛마을110단지', '우리커피 부평역점');
  // Calls the parser directly, with nothing but the day and these names as surroundings. The `!`
  // only quiets the type checker: if the rules gave `undefined`, taking the result apart would
  // throw and the row would fail here.
  const { action, params, reply } = parseLocalKoreanCommand(text, { today, parties: departments })!;
  // Compares the reply if there is one, then the party, then the action. An empty reply falls
  // through because of `||`, but an empty `vendorName` does not fall through to the action, so 미수금
  // 얼마야? passes only if its parameters have no such key. A string given to `toMatch` need only be
  // contained in the value, so a row naming a party would also pass on a reply that mentions it.
  expect(reply || ('vendorName' in params ? params.vendorName : action)).toMatch(told);
});

// Sentences that the rules must not answer by themselves, because a half-understood one could book
// or plan something wrong. Some ask for judgement or writing: 원가 and 정중하게 are among the words that
// set `isAnalyticalOrCreative`, and 견적서 써줘 sets `isQuoteDraftRequest`. Others look much like
// sentences that the rules do take, so a wider rule tends to show up here first. Greetings, an
// empty text and bare punctuation must get through without an error.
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
  // Demands `undefined` itself. An answer with the action `none` would fail, since it is an answer
  // and the sentence would then not be left for a model.
  expect(read(text)).toBeUndefined();
});

// What becomes the price and what stays in the title is the hard part here. 100만원 부가세별도 gives
// 1,000,000 plus 10%, 1,100,000. 5장 각 4만원 gives 5 × 40,000 = 200,000, and 30만원 with 9만원 adds up to
// 390,000 while both sums stay in the title. 30~40만원 is no single price, so the amount is 0. A
// deposit of 20만원 is kept in the title and leaves both the 500,000 and the unpaid status as they
// are.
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
  ['내일 하늘카페 시공 50만원 외상으로 일정 잡아줘', { title: '하늘카페 시공', amount: 500_000 }],
  ['하늘카페 미수금 안내 현수막 5만원 일정 잡아줘', { title: '하늘카페 미수금 안내 현수막', amount: 50_000 }],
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
  // Stands for a party that has only ever sold to the firm, and is true for 대한아크릴 alone. The 30만원
  // for its goods is money that the firm pays and not the price of a job, so that row expects an
  // amount of 0 with the sum kept in the title.
  const isVendor = (party: string) => party === '대한아크릴';
  // An amount of 0 in a row checks that no price was taken, while a row without an amount says
  // nothing about it. 다음주에 with no weekday is put on Monday, 2025-03-10, although the week itself
  // is counted from Sunday. An hour without 오전 or 오후 is read as working time: 2시 is 14:00 and 10시
  // stays 10:00.
  expect(read(text, { isVendor })).toMatchObject({ action: 'create_event', params });
});

// `date` says where the job stands now and `newDate` where it goes, and the place of the day in
// the sentence decides between them. 내일 하늘카페 시공 3시로 looks for the job on 2025-03-06 and changes
// its time, whereas 하늘카페 시공 내일 3시로 moves it to that day and leaves `date` empty. Shifts carry a
// sign: 일주일 당겨 is -7 days, 30분 땡겨 is -30 minutes. Sentences with two orders, or with a new week
// but no day, get `none`.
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
  ['내일 말고 모레 하늘카페 실측', 'update_event', { date: '2025-03-06', newDate: '2025-03-07' }],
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
  ['아까 하늘카페 8만원 아니고 9만원이야', 'update_event', { mode: 'amount', sum: 80_000 }],
  ['하늘카페 간판 45에서 50으로 올렸어', 'update_event', { mode: 'amount', sum: 450_000, newPrice: 500_000 }],
  ['하늘카페 간판 커져서 50만원으로 변경', 'update_event', { mode: 'amount', newPrice: 500_000 }],
  ['하늘카페 간판 다음주 금요일 말고 수요일에 달기로 했어', 'update_event', { newDate: '2025-03-12' }],
  ['내일 하늘카페 시공 10시에서 1시로 늦춰졌어', 'update_event', { newTime: '13:00', isOrdered: false }],
  [
    '금요일 현장 두 군데 다 토요일로 옮겨줘',
    'update_event',
    { keyword: '', isAll: true, newDate: '2025-03-08' },
  ],
  ['새봄식당 8만원 아니고 9만원이야', 'update_event', { mode: 'amount', sum: 80_000 }],
  [
    '별빛어린이집 메뉴판 3개 9만원 주문하심 목요일 납품',
    'create_event',
    { amount: 90_000, date: '2025-03-06' },
  ],
  ['하늘카페 도배 모레로 미루기로 했어', 'update_event', { newDate: '2025-03-07', isOrdered: false }],
])('%s → %s', (text, action, params) => {
  // `isOrdered` is false where the sentence tells of a change instead of asking for it, as in 하루
  // 밀렸대. `sum` is the price that finds the job and `newPrice` the one it gets: 45에서 50으로 gives
  // 450,000 and 500,000. In 다음주 금요일 말고 수요일에 the week holds for the second weekday too, which makes
  // it 2025-03-12. The one `create_event` row is an order told by the firm, and `readSentence`
  // turns its 주문하심 into 해달래 before the rules see it.
  expect(read(text)).toMatchObject({ action, params });
});

/**
 * Ways to end a polite request, appended straight to the verb. The leading space in some of them
 * is part of the case: it gives 입금 바랍니다, while the first gives 입금부탁드립니다 in one word.
 */
const PLEAS = [
  '부탁드립니다',
  '부탁드려요',
  ' 바랍니다',
  '해 주세요',
  '해주시면 감사하겠습니다',
  ' 요청드립니다',
];
// A request for payment holds the same words as a report of one, and reading it as a report would
// put money into the books that nobody has paid. Five verbs with six endings make 30 wordings, and
// each is tried in three sentences.
test.each(['입금', '송금', '결제', '납부', '이체'])(
  'whoever is asked for a %s has paid nothing yet',
  (verb) => {
    // The endings share one test for each verb, so the first one that fails hides those after it.
    for (const please of PLEAS) {
      // A sum with no known party is entered as unpaid, and the options leave open whether the
      // firm spends it or bills it. Arrays must agree in length and order even in a partial match,
      // so exactly these two options are allowed. The second argument of `expect` names the ending
      // that failed.
      expect(read(`임대료 110만원 ${verb}${please}`), please).toMatchObject({
        action: 'create_ledger_entry',
        params: {
          ledgerEntry: { paymentStatus: 'unpaid' },
          options: [{ kind: 'spent' }, { kind: 'billed' }],
        },
      });
      // The sender gives his own name and no sum, so there is nothing to enter. His account is
      // shown, and `settle_party`, the action for a payment that was made, would be wrong.
      expect(read(`안녕하세요 하늘카페입니다. ${verb}${please}`)).toMatchObject({
        action: 'query_vendor',
        params: { vendorName: '하늘카페' },
      });
      // With neither a party nor a sum, what remains is the list of those who owe the most. The
      // `?.` makes a missing answer fail the comparison instead of throwing.
      expect(read(`잔금 ${verb}${please}`)?.action).toBe('query_top_unpaid');
    }
  },
);

// 얼마 남았어 can mean what a customer still owes or what the firm has earned. These cases fix when the
// party of the last command fills the gap and when it must keep out.
test('what is left, asked before a customer, is what the one just spoken of owes', () => {
  // Stands for a talk in which 하늘카페 was the party of the last command.
  const talk = { lastVendor: '하늘카페' };
  // Completes the sentence from the talk first and then reads it, with the same `more` given to
  // both steps so that they agree on the surroundings. `more` is spread last, so its `parties`, if
  // it has any, replace the shared list.
  const ask = (text: string, more = talk) =>
    read(completeQuestion(text, '', { today, parties, ...more }), more);
  // None of these wordings names a party, a period or the business, so the last party is meant.
  // The sentence is passed to `expect` as well, to tell which of them failed.
  for (const text of ['얼마 남았죠?', '이제 얼마 남았어', '잔금 얼마예요?', '잔액은?', '얼마 더 주면 되죠?'])
    expect(ask(text, talk), text).toMatchObject({
      action: 'query_vendor',
      params: { vendorName: '하늘카페' },
    });
  // 이번 달 and 장사 turn the same words into a question about the firm's own earnings, and the last
  // party must not be put in.
  for (const text of ['이번 달 얼마 남았어', '장사 얼마 남았어'])
    expect(ask(text, talk)?.action, text).toBe('query_monthly_summary');
  // A party named in the sentence goes before the one remembered from the talk.
  expect(ask('한빛상사 얼마 남았죠?', talk)?.params.vendorName).toBe('한빛상사');
  // Keeps 하늘카페 as the last party but makes 스마일치과 의원 the only known name.
  const clinic = { ...talk, parties: ['스마일치과 의원'] };
  // The user says only the first part of the name. It has to be found as the full 스마일치과 의원, and a
  // miss must not fall back to 하늘카페.
  expect(ask('스마일치과 얼마 남았지?', clinic)?.params.vendorName).toBe('스마일치과 의원');
});

// VAT is counted by half-years: 1기 is January to June and 2기 July to December, and 예정 covers only
// the first three months of a half. Seen from March 2025, 2기 without a year is the one that ended
// in 2024, and a question with no period means the half now running. What is due by 25 January
// belongs to the half before it, 2024-07-01 to 2024-12-31.
test.each([
  ['작년 2기 부가세 얼마야', '2024-07-01', '2024-12-31'],
  ['2기 확정 부가세', '2024-07-01', '2024-12-31'],
  ['1기 예정 부가세 얼마야', '2025-01-01', '2025-03-31'],
  ['지난달 부가세 얼마야', '2025-02-01', '2025-02-28'],
  ['작년 하반기 매출세액', '2024-07-01', '2024-12-31'],
  ['작년 4분기 매출 매입 부가세', '2024-10-01', '2024-12-31'],
  ['부가세 얼마 내야 돼', '2025-01-01', '2025-06-30'],
  ['작년 하반기 부가세 신고 자료 뽑아줘', '2024-07-01', '2024-12-31'],
  ['1월 25일까지 낼 부가세 얼마야', '2024-07-01', '2024-12-31'],
])('%s: of the tax year', (text, startDate, endDate) => {
  // Either reader may answer, and the test doesn't say which. `??` goes on to the second only when
  // the first gives nothing, so a wrong answer from the rules is not covered up by it. Both get
  // the same day and names.
  const asked = read(text, { today, parties }) ?? readWithoutModel(readSentence(text, { today, parties }));
  // `isVat` matters as much as the dates, because without it the same period would pass as a plain
  // question about sales.
  expect(asked).toMatchObject({
    action: 'query_monthly_summary',
    params: { startDate, endDate, isVat: true },
  });
});

// After the sentence and the client, a row holds any number of name and price pairs. A discount is
// a line of its own with a negative price: 10% of 2,500,000 gives -250,000, and 할인 5만원 gives
// -50,000. 부가세별도 leaves the price at 2,500,000 here, whereas a calendar entry has the tax added.
test.each([
  [
    '한빛상사 타일 시공 120만원, 조명 80만원으로 견적 내줘',
    '한빛상사',
    ['타일 시공', 1_200_000],
    ['조명', 800_000],
  ],
  ['루나헤어 간판 250만원 부가세별도 견적서 만들어줘', '루나헤어', ['간판', 2_500_000]],
  ['루나헤어 간판 250만원, 10% 할인 견적서 써줘', '루나헤어', ['간판', 2_500_000], ['할인', -250_000]],
  ['루나헤어 간판 250만원 할인 5만원 견적서 써줘', '루나헤어', ['간판', 2_500_000], ['할인', -50_000]],
])('without a model, "%s" puts into the quote what was said', (text, client, ...items) => {
  // The rules must leave the sentence alone first, since the fallback is meant for what they don't
  // answer. Each of these has 견적 and a word for making one, which is what `readSentence` looks for
  // when it sets `isQuoteDraftRequest`.
  expect(read(text)).toBeUndefined();
  // The pairs are turned into objects to compare them with the draft. The list must have the same
  // length and order, so an extra line, for instance one for the tax, would fail.
  expect(readWithoutModel(readSentence(text, { today, parties }))).toMatchObject({
    action: 'draft_quote',
    params: { quoteDraft: { client, items: items.map(([name, unitPrice]) => ({ name, unitPrice })) } },
  });
});

// What the fallback makes of sentences when no model can be asked. Two of them also stand in the
// table of sentences left for a model. Small differences decide: 세금계산서 50만원 발행했어 names no work and
// is only explained, but with 간판 before the sum it becomes an entry. 모레 한빛상사 현장 확인 is a visit to
// be planned, since its day lies ahead and a party is named.
test.each([
  ['하늘카페에 정중하게 미수 독촉 문구 써줘', 'kakao_center'],
  ['하늘카페에 입금해 달라고 써줘', 'kakao_center'],
  ['하늘카페 이름 하늘베이커리로 바꿔줘', 'explain_ledger'],
  ['하늘카페 세금계산서 50만원 발행했어', 'explain_ledger'],
  ['하늘카페 간판 50만원 세금계산서 발행했어', 'create_ledger_entry'],
  ['사다리차 예약', 'create_memo'],
  ['4월 5일 하늘카페 시공 견적', 'create_event'],
  ['하늘카페에 내일 전화하라고', 'create_event'],
  ['모레 한빛상사 현장 확인', 'create_event'],
  ['하늘카페가 간판 비싸대', 'create_memo'],
  ['하늘카페 간판 수리 무상으로 해줌', 'create_memo'],
  ['대한아크릴 아크릴 15장으로 바꿔줘', 'explain_ledger'],
  ['하늘카페가 간판 불이 안 들어온대', 'create_event'],
  // 22일 거 asks for that day's jobs.
  ['22일 하늘카페 철거', 'create_event'],
])('without a model, "%s" gives %s', (text, action) => {
  // Only the action is compared, and the rules are not asked first, so a row here doesn't claim
  // that they would leave its sentence alone.
  expect(readWithoutModel(readSentence(text, { today, parties }))?.action).toBe(action);
});
