/** What the phone's line books when nobody presses anything but 저장: the law, as a table that knows nothing of the code. */
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { aClient } from '../../../test/fixtures';
import { aDocument, booksOf } from '../../../test/ledger';
import { openFirm } from '../../../test/no-page';
import { state } from '../../core/state';
import { saidOption } from '../automatics/money-choice';
import { describeQuickEvent, openMoneyIn } from './quick-add';

/**
 * Each name serves as both id and client_name. A party in neither list comes out as "(새 거래처)",
 * while 정우건설 must still find (주)정우건설, and 김영희님댁 must find 김영희.
 */
const CUSTOMERS = ['하늘카페', '미소치과', '(주)정우건설', '김영희', '달빛분식', '한솔어린이집'];
const SUPPLIERS = ['대한아크릴', '종로타일', '한빛조명'];

// Every row below shares these clients and books. That works because the rows only describe a line
// and book nothing, so no row shifts the balances of the next.
beforeAll(() => {
  const clients = [
    ...CUSTOMERS.map((client_name) => aClient({ id: client_name, client_name, memo: '[매출거래처]' })),
    ...SUPPLIERS.map((client_name) => aClient({ id: client_name, client_name, memo: '[매입거래처]' })),
  ];
  // The expected days count from this Wednesday: 금요일 is 3/13, 토욜 3/14 and 담주토 3/21.
  openFirm(clients, '2026-03-11T09:00:00+09:00');
  // With no day selected, quickEvent falls back to today, so a line that names no day lands on the
  // 11th.
  state.selectedDate = '';
  // The balances after the arrows start here: 대한아크릴 is owed 500,000, so paying 200,000 leaves
  // 300,000, and 달빛분식 goes from 100,000 to 300,000 paid ahead.
  booksOf(
    aDocument('sales', 300_000, { party: '하늘카페' }),
    aDocument('prepaid_in', 100_000, { party: '달빛분식' }),
    aDocument('purchase', 500_000, { party: '대한아크릴' }),
  );
});
afterAll(() => void vi.useRealTimers());

const ASKS = '';
/**
 * Each key names a group, and each row pairs a typed line with a fragment of its description. A
 * row without a day leaves the day unchecked.
 */
const CASES: Record<string, [line: string, booked: string][]> = {
  'Work with a day to come, whatever words stand in its names': [
    ['미수다카페 유리문 로고시트 17일 15만원', '3/17 · 🏢 미수다카페 (새 거래처) · 💰 150,000원 미수'],
    ['새봄이사 무료견적 현수막 15일 90,000원', '3/15 · 🏢 새봄이사 (새 거래처) · 💰 90,000원 미수'],
    ['알림장문구 셔터그림 담주토 55만', '3/21 · 🏢 알림장문구 (새 거래처) · 💰 550,000원 미수'],
    ['미소치과 보증금환급 안내 현수막 16일 7만', '3/16 · 🏢 미소치과 · 💰 70,000원 미수'],
    [
      '김영희님댁 창틀에 백업재 넣고 실리콘 다시 쏘는 거 토욜 25만원이요',
      '3/14 · 🏢 김영희 · 💰 250,000원 미수',
    ],
    ['정우건설 25일 공사완료 현수막 2장 9만', '3/25 · 🏢 (주)정우건설 · 💰 90,000원 미수'],
    ['박반장 14일 10시 점검', '3/14 10:00'],
    ['대호조명 14일 상담', '3/14'],
    ['금요일 한빛조명 18만 주기', ASKS],
    ['내일 종로타일 30만 보내기', ASKS],
    ['20일 하늘카페 간판 견적 95만원', ASKS],
  ],
  'Work that was done for somebody': [
    ['메모카페 창문글씨 해주고 8만 현금받음', '🏢 메모카페 (새 거래처) · 💰 새 매출 80,000원 받음'],
    ['행복부동산 창문글씨 지워줌 3만 아직 못받음', '🏢 행복부동산 (새 거래처) · 💰 30,000원 미수'],
    ['보라네일 손톱그림 붙여줬다 6만', '🏢 보라네일 (새 거래처) · 💰 60,000원 미수'],
    ['소라식당 물 새는거 잡아드림 8만', '🏢 소라식당 (새 거래처) · 💰 80,000원 미수'],
    ['달빛분식 배너거치대 갖다줌 4만 현금받음', '🏢 달빛분식 · 💰 새 매출 40,000원 받음'],
    ['대한아크릴 20만 줌', '💵 대한아크릴 지급 200,000원 → 남은 미지급 300,000원'],
    ['최반장 실리콘 쏴줌 20만', '💸 최반장 지출 200,000원'],
    ['김영희 사다리 빌려줌 10만', ASKS],
  ],
  'Goods from somebody who supplies': [
    ['대한아크릴 아크릴판 5장 외상 12만5천', '💸 대한아크릴 지출 125,000원 (아직 안 준 돈)'],
    [
      '어제 대한아크릴에서 아크릴판 22만원어치 외상으로 들여왔어요',
      '💸 대한아크릴 지출 220,000원 (아직 안 준 돈)',
    ],
    ['대성크레인 45만 하늘카페 간판 올린거 담달 10일 결제', '💸 대성크레인 지출 450,000원 (아직 안 준 돈)'],
    ['종로타일서 백시멘트 84,000 카드긁음', '💸 종로타일 지출 84,000원'],
    ['종로타일에서 타일 30만원어치 사고 바로 계좌이체했어요', '💸 종로타일 지출 300,000원'],
    ['대한아크릴 아크릴판 50만원 이체', '💵 대한아크릴 지급 500,000원 → 남은 미지급 0원'],
    ['종로타일 7만', ASKS],
    // What came is the paper, and no money.
    ['대한아크릴 거래명세서 22만원 받음', ASKS],
    ['종로타일 타일 30만원 청구서 받음', ASKS],
  ],
  'What the firm has eaten, fuelled or used up': [
    ['트럭기름 6만', '💸 지출 60,000원'],
    ['트럭에 기름 5만원 넣었어요 카드로', '💸 지출 50,000원'],
    ['셋이 점심 먹고 36,000원 현금으로 냈어요', '💸 지출 36,000원'],
    ['국밥 먹음 2만7천원', '💸 지출 27,000원'],
    ['점심값 3만2천 아직 안 줌', '💸 지출 32,000원 (아직 안 준 돈)'],
    ['하늘카페 주차비 3천원', ASKS],
    // A reminder, as in the assistant, until it is paid.
    ['25일 카드값 142만원', ASKS],
  ],
  'A name and a sum, which may be anything': [
    ['박사장 30만', ASKS],
    ['새봄분식 30만원', ASKS],
    ['김영희 30만', ASKS],
    ['금요일 박사장 30만', '3/13 · 🏢 박사장 (새 거래처) · 💰 300,000원 미수'],
  ],
  'Money that comes before the work': [
    ['달빛분식에서 선불로 20만원 더 보내셨어요', '💵 달빛분식 선입금 200,000원 → 선입금 300,000원'],
  ],
  'A place behind a name is theirs': [
    ['정우건설현장사무실 일정표보드 30일설치 19만원', '3/30 · 🏢 (주)정우건설 · 💰 190,000원 미수'],
    ['하늘카페주방 선반 달기 3만', '🏢 하늘카페 · 💰 30,000원 미수'],
  ],
};

describe.each(Object.entries(CASES))('%s', (_, cases) => {
  test.each(cases)('"%s" books: %s', (line, booked) => {
    // Nobody presses anything here: whatever saidOption makes of the open options goes on as if
    // the user had chosen it.
    const money = saidOption(line, openMoneyIn(line));
    // Without a chosen category, the line's own words decide it, or else the first kind does.
    const said = describeQuickEvent(line, undefined, money);
    // Containing the fragment is enough, so '3/14' alone proves nothing about money. An ASKS row
    // must show none of the three money signs; without the u flag, half of another emoji such as 📍
    // would match too.
    if (booked) expect(said).toContain(booked);
    else expect(said).not.toMatch(/[💰💸💵]/u);
  });
});
