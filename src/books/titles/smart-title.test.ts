/*
 * Pins down how a job title typed in Korean is read as a sale, with its client, VAT mode, items
 * and sum, and when the parser must refuse to see a price. Most tests are tables of titles and
 * expected results, run through parseScheduleSmartTitle; the last table asks priceToConfirm
 * instead. Whether a client counts as known depends on state.clients, which is filled afresh
 * before each test. Where a price is expected throughout, titles go through read, which fails on a
 * refusal; tables that mix sums and refusals call the parser directly and turn a refusal into
 * undefined.
 */
import { beforeEach, expect, test } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { announceAllRows } from '../../core/derived';
import { state } from '../../core/state';
import { parseScheduleSmartTitle, priceToConfirm } from './smart-title';

// The names are picked to collide with other readings: 하늘 is the beginning of 하늘카페, 면세농원 and 미수건설
// contain words about VAT and unpaid money, and 아크릴 365 카페 holds a material and a number. Renaming
// or dropping one takes the point out of the rows that use it, or turns their "known" into "new".
beforeEach(() => {
  state.clients = [
    '하늘',
    '하늘카페',
    '가나상사',
    '바다 인쇄',
    'GS마트',
    '(주)바다식당',
    '면세농원',
    '미수건설',
    '아크릴 365 카페',
  ].map((name) => ({
    id: name,
    client_name: name,
  }));
});

/**
 * Narrows the result to a priced title, so that tests can use vendorName and the other fields
 * without checking hasPrice. The error quotes the title, because a refusal would otherwise show up
 * only as a missing field. Don't use it for titles that may rightly be refused.
 */
function read(...args: Parameters<typeof parseScheduleSmartTitle>) {
  const parse = parseScheduleSmartTitle(...args);
  if (!parse.hasPrice) throw new Error(`No price in "${args[0]}"`);
  return parse;
}

// The 3만원 is the price of both pieces, so the unit price is 30,000 / 2 = 15,000. The VAT words set
// only the hint: rawSupplySum stays at the typed 30,000, with no tax added.
test('a whole title gives client, VAT mode and item', () => {
  expect(read('[시공/설치] [급함] 하늘카페 현수막 600x900 2개 3만원 (VAT 별도)')).toEqual({
    hasPrice: true,
    vendorName: '하늘카페',
    isExistingVendor: true,
    isNewVendor: false,
    vatHint: 'exclusive',
    rawSupplySum: 30_000,
    items: [{ name: '현수막', spec: '600x900', qty: 2, unitPrice: 15_000, lineSupply: 30_000, note: '' }],
    isPaid: false,
  });
});

// Money that is missing, given back, or spent by the firm itself on wages, material, meals or
// tolls must not be booked as a sale. Some of these titles name a shop and goods just as a sale
// would, so only the wording tells them apart.
test.each([
  '',
  '[실측]',
  '하늘카페 현수막 600x900 2개',
  '사탕 50원',
  '하늘카페 3만원 돌려줌',
  '유리집 유리 12만원 줬어',
  '목수 인건비 100만원',
  '박반장 노임 36만원',
  '철물점 실리콘 3만원 카드',
  '철물점에서 7만원 씀',
  '김밥천국 점심 2만4천원',
  '톨비 3천원',
])('"%s" has no price', (title) => {
  expect(parseScheduleSmartTitle(title)).toEqual({ hasPrice: false });
});

// The columns are title, client field, expected client, its kind and the item's name. A chosen
// client wins over the title, and only that client's name is taken out of the item: with 다온상사
// chosen, 하늘카페 stays in "하늘카페 현수막". "미지정 고객" counts as no choice. A longer name is not cut down to
// a known one, so 하늘나라 is new although 하늘 is known. When no work is named, the item is called 매출
// 내역.
test.each([
  ['하늘 현수막 3만원', '', '하늘', 'known', '현수막'],
  ['하늘카페현수막 3만원', '', '하늘카페', 'known', '현수막'],
  ['바다인쇄 - 명함 2만원', '', '바다 인쇄', 'known', '명함'],
  ['gs 마트 배너 2만원', '', 'GS마트', 'known', '배너'],
  ['바다인쇄소 명함 2만원', '', '바다인쇄소', 'new', '명함'],
  ['다온상사 강남점 간판 50만원', '', '다온상사 강남점', 'new', '간판'],
  ['다온상사 강남점 50만원', '', '다온상사', 'new', '강남점'],
  ['다온상사 50만원', '', '다온상사', 'new', '매출 내역'],
  ['led 교체 2만원', '', '', 'none', 'led 교체'],
  ['팻말 12개 3만원', '', '', 'none', '팻말'],
  ['오전 9시 30분 하늘카페 현수막 5만원', '', '하늘카페', 'known', '현수막'],
  ['1/15 다온상사 간판 100만원', '', '다온상사', 'new', '간판'],
  ['12월 24일(목) 오후 2시 다온상사 간판 100만원', '', '다온상사', 'new', '간판'],
  ['하늘카페 현수막 3장 90만원 내일 오후 2시', '', '하늘카페', 'known', '현수막'],
  ['하늘카페 12/24 14:30 간판 시공 50만원', '', '하늘카페', 'known', '간판 시공'],
  ['다온상사 010-2222-3333 어닝 교체 120만원', '', '다온상사', 'new', '어닝 교체'],
  ['24시 동물병원 간판 100만원', '', '24시 동물병원', 'new', '간판'],
  ['현수막 9만원 하늘카페', '', '하늘카페', 'known', '현수막'],
  ['하늘나라 현수막 3만원', '', '하늘나라', 'new', '현수막'],
  ['하늘까페 현수막 3만원', '', '하늘카페', 'known', '현수막'],
  ['하늘카페에 현수막 3만원', '', '하늘카페', 'known', '현수막'],
  ['다온상사님 현수막 3만원', '', '다온상사', 'new', '현수막'],
  ['천원샵 배너 3만원', '', '천원샵', 'new', '배너'],
  ['설날 현수막 3만원', '', '', 'none', '설날 현수막'],
  ['하늘카페 12/30~1/2 간판 시공 50만원', '', '하늘카페', 'known', '간판 시공'],
  ['바다식당 메뉴판 12만원', '', '(주)바다식당', 'known', '메뉴판'],
  ['주식회사 하늘카페 메뉴판 12만원', '', '하늘카페', 'known', '메뉴판'],
  ['면세농원 현수막 5만원', '', '면세농원', 'known', '현수막'],
  ['미수건설 안전표지판 20장 44만원', '', '미수건설', 'known', '안전표지판'],
  ['아크릴 365 카페 배너 1개 4만원', '', '아크릴 365 카페', 'known', '배너'],
  ['화장실 표지판 5만원', '', '', 'none', '화장실 표지판'],
  ['금연 스티커 3만원', '', '', 'none', '금연 스티커'],
  ['2천원마트 배너 3만원', '', '2천원마트', 'new', '배너'],
  ['만원 김밥집 메뉴판 5만원', '', '만원 김밥집', 'new', '메뉴판'],
  ['하늘카페 간판 300만원 3회 분납', '', '하늘카페', 'known', '간판'],
  ['하늘카페 간판 300만원 부가세별도 카드 3개월', '', '하늘카페', 'known', '간판'],
  ['(옥외간판) 2만원', '', '', 'none', '(옥외간판)'],
  ['3만원', '', '', 'none', '매출 내역'],
  ['현수막 3만원', '가나 상사', '가나상사', 'known', '현수막'],
  ['하늘카페 현수막 3만원', '다온상사', '다온상사', 'new', '하늘카페 현수막'],
  ['하늘카페 교회 현수막 3만원', '하늘카페(4444)', '하늘카페(4444)', 'new', '교회 현수막'],
  ['하늘카페 현수막 3만원', '미지정 고객', '하늘카페', 'known', '현수막'],
])('"%s" with the client "%s" is for "%s" (%s): %s', (title, client, vendorName, kind, name) => {
  // The kind "none" leaves both flags false, which is how a title without a client is told from
  // one with a new client. The items array must have exactly one entry, though only its name is
  // compared.
  expect(read(title, client)).toMatchObject({
    vendorName,
    isExistingVendor: kind === 'known',
    isNewVendor: kind === 'new',
    items: [{ name }],
  });
});

// Both titles name the same vendor and the same 35만원, so the wording alone decides. In mayBeSpent,
// asksForWork is asked first and ends the search for spending, which lets a firm that usually gets
// paid be a customer too. The expense has to be in state.events and announced before the first
// title is read.
test('what a vendor is paid is no sale, unless something is installed there', () => {
  const bought = { items: [], files: [], memo: '', isPurchaseStatement: true, totalAmount: 50_000 };
  state.events = [anEvent({ client_name: '우진철강', payment_status: 'expense', quote_data: bought })];
  announceAllRows();
  expect(parseScheduleSmartTitle('우진철강 갈바 5장 35만원')).toEqual({ hasPrice: false });
  expect(read('우진철강 간판 시공 35만원').vendorName).toBe('우진철강');
});

// The option replaces the field with an empty string, the same value as when no client is passed,
// so the tags and the title decide again.
test('the client field can be disregarded', () => {
  expect(read('하늘카페 현수막 3만원', '다온상사', { ignoreExplicitClient: true }).vendorName).toBe(
    '하늘카페',
  );
});

// A total is split only if it divides evenly: 3장 for 90,000 gives 3 × 30,000, while 3장 for 100,000
// stays one lot and the count moves into the spec. A price per piece is multiplied instead, 20 ×
// 5,000. Numbers that are neither a usable count nor a size, such as 0개, 501 or 5 x 2, stay in the
// name with a quantity of 1.
test.each([
  ['전면간판 120만원', '전면간판', '1식', 1, 1_200_000],
  ['배너 1개 3만원', '배너', '1개', 1, 30_000],
  ['현수막 3장 9만원', '현수막', '장', 3, 30_000],
  ['현수막 3장 10만원', '현수막', '3장', 1, 100_000],
  ['현수막 600 * 900 3장 10만원', '현수막', '600*900 · 3장', 1, 100_000],
  ['개당 5천원 스티커 20장', '스티커', '1장', 20, 5000],
  ['전단지 1,000장 장당 120원', '전단지', '1장', 1000, 120],
  ['포맥스 3t 2만원 10', '포맥스 3t', '3T', 10, 2000],
  ['현판 3T 1200x300x5mm 2개 7만원', '현판 3T', '1200x300x5mm', 2, 35_000],
  ['1200x600 3만원', '1200x600', '1200x600', 1, 30_000],
  ['현수막 501 2만원', '현수막 501', '1식', 1, 20_000],
  ['현수막 5 x 2 2만원', '현수막 5 x 2', '1식', 1, 20_000],
  ['배너 0개 3만원', '배너 0개', '1식', 1, 30_000],
  ['현수막 5만원 + 설치', '현수막 + 설치', '1식', 1, 50_000],
])('"%s" is %s, %s, %i × %i', (title, name, spec, qty, unitPrice) => {
  // Quantity times unit price must give back the sum to the won; rounding a unit price would break
  // this.
  expect(read(title)).toMatchObject({
    items: [{ name, spec, qty, unitPrice }],
    rawSupplySum: qty * unitPrice,
  });
});

// The sum is 50,000 + 2 × 30,000 = 110,000. The last part, "+ VAT", has no price of its own and
// becomes a hint instead of a third item.
test('priced parts between plus signs are items of their own, without the repeated client', () => {
  expect(read('가나상사 현수막 5만원 + 가나상사 배너 2개 개당 3만원 + VAT')).toMatchObject({
    vendorName: '가나상사',
    vatHint: 'exclusive',
    rawSupplySum: 110_000,
    items: [{ name: '현수막' }, { name: '배너', qty: 2 }],
  });
});

// An empty mode means that the title says nothing about VAT; "운반비 별도" is about the delivery cost,
// so it sets none. A typed VAT sum is checked against the price within 1 won: 5,000 is a tenth of
// 50,000, hence exclusive, while 4,545 is about 50,000 / 11, hence inclusive.
test.each([
  ['현수막 5만원 [세금 포함]', 'inclusive', '현수막'],
  ['현수막 5만원+VAT별도', 'exclusive', '현수막'],
  ['현수막 5만원 부가세 미포함', 'exclusive', '현수막'],
  ['현수막 5만원 + 부가세', 'exclusive', '현수막'],
  ['현수막 5만원 부가세는 별도', 'exclusive', '현수막'],
  ['현수막 5만원 VAT 10% 별도', 'exclusive', '현수막'],
  ['현수막 5만원 별도', 'exclusive', '현수막'],
  ['현수막 5만원 부별', 'exclusive', '현수막'],
  ['현수막 5만원 운반비 별도', '', '현수막 운반비 별도'],
  ['현수막 5만원 10% 별도', 'exclusive', '현수막'],
  ['현수막 5만원 부가세 더해서', 'exclusive', '현수막'],
  ['현수막 5만원 + 부가세 5천원', 'exclusive', '현수막'],
  ['현수막 공급가 45,455원 부가세 4,545원 합계 5만원', 'inclusive', '현수막'],
  ['현수막 5만원 부가세 없음', 'none', '현수막'],
  ['현수막 5만원(면세)', 'none', '현수막'],
  ['공항면세점 현수막 5만원', '', '현수막'],
])('"%s" names the VAT mode "%s"', (title, vatHint, name) => {
  // The sum is 50,000 whatever the mode, since VAT is not applied here.
  expect(read(title)).toMatchObject({ vatHint, rawSupplySum: 50_000, items: [{ name }] });
});

// An undefined sum means refusal: when figures allow two readings, none is guessed. A stated total
// beats its parts, so 총 270만원 stands although 250 + 30 is 280. In "24일 철거 2명 25만원씩" the 24일 is a
// date and the sum is 2 × 250,000, but "2명 2일 25만원씩" could be multiplied by days as well and is
// refused. Contradicting VAT words also leave no price, because vatHintOf then returns undefined.
test.each([
  ['간판 250만원, 철거 30만원', 2_800_000],
  ['간판 1,200만원 철거 30만원 / 크레인 200,000원', 12_500_000],
  ['간판 250만원, 철거 30만원, 총 270만원', 2_700_000],
  ['간판 250만원 (계약금 50만원 입금)', 2_500_000],
  ['현수막 2개 6만원 (개당 3만원)', 60_000],
  ['현수막 5,000 x 900 5만원', 50_000],
  ['썬팅 12.5평 평당 3만원', 375_000],
  ['총 270만원 (간판 250만원 철거 30만원)', 2_700_000],
  ['현수막 2개 합계 3만 5천원', 35_000],
  ['현수막 총 3개 3만원, 배너 2만원', 50_000],
  ['현수막 2개 각 3만원', 60_000],
  ['현수막 3만원 x 2개', 60_000],
  ['현수막 3만원 x 2', 60_000],
  ['현수막2개 개당 3만원', 60_000],
  ['현수막(2개) 단가 3만원', 60_000],
  ['전단지 4천장 장당 120원', 480_000],
  ['전단지 10,000장 장당 120원', 1_200_000],
  ['전단지 4천 장 80,000원', 80_000],
  ['팻말 12개 x 9,000원', 108_000],
  ['명패 8장 * 7천원', 56_000],
  ['아크릴 4개 @ 15,000', 60_000],
  ['시트지 12m m당 8천원', 96_000],
  ['간판 20자 자당 5만원', 1_000_000],
  ['썬팅 15헤베 헤베당 3만원', 450_000],
  ['스티커 300장 1장당 500원', 150_000],
  ['철거 2명 x 25만원', 500_000],
  ['명함 500매 x 2건 4만원', 40_000],
  ['간판 150만원 선금 50% 받음', 1_500_000],
  ['하늘카페 현수막 5만원 입금완료', 50_000],
  // What one piece costs is no sum without their number.
  ['현수막 1장당 3만원', undefined],
  ['썬팅 헤베당 3만원', undefined],
  ['간판 예산 300만원', undefined],
  // Money that moves without a new sale
  ['간판 잔금 100만원', undefined],
  ['하늘카페 50만원 잔금', undefined],
  ['하늘카페 계약금 30만원 입금', undefined],
  ['[수금/완료] 하늘카페 간판 50만원', undefined],
  ['하늘카페 수금 50만원', undefined],
  ['하늘카페 50만원 입금', undefined],
  ['부가세 납부 120만원', undefined],
  ['직원 식대 지급 10만원', undefined],
  ['자재구입 30만원', undefined],
  ['시트지 매입 20만원', undefined],
  ['김대리 가불 30만원', undefined],
  ['사무실 월세 80만원', undefined],
  ['전기요금 38만원', undefined],
  ['부가세 신고 120만원', undefined],
  ['하늘카페 주차비 안내판 15만원', 150_000],
  ['하늘카페 전기 세팅 15만원', 150_000],
  ['현수막 공급가 50만원 부가세 5만원 합계 55만원', 550_000],
  ['하늘카페 30만원 받기', undefined],
  ['메뉴판 25,000원*4', 100_000],
  ['인건비 2명 25만원씩', 500_000],
  ['24일 철거 2명 25만원씩', 500_000],
  ['2명 2일 25만원씩', undefined],
  ['철거 2명 25만원씩 2일', undefined],
  ['철거 2명 이틀 25만원씩', undefined],
  ['알바 2명 3시간 시급 1만원', undefined],
  ['매장 3곳 배너 2개씩 5만원', undefined],
  ['천원 마트 간판', undefined],
  ['1000원마트 간판', undefined],
  ['커피 5천원 메뉴판', undefined],
  ['300만원 3회 분납', 3_000_000],
  ['간판 300만원 세번에 나눠 받기로', 3_000_000],
  ['현수막 501 2만원', 20_000],
  ['간판 250만원에 하기로', 2_500_000],
  // What can't be told isn't booked.
  ['현수막 5만원 vat포함 부가세별도', undefined],
  ['전면 4500x900, 돌출 1200x600', undefined],
  ['현관 비번 1004', undefined],
  ['간판 80만~100만원', undefined],
  ['현수막 5만원 배너 2,3만원', undefined],
  ['하늘카페 아메리카노 2,500원 메뉴판 교체 8만원', undefined],
  ['하늘카페 세트 9,900원 현수막 제작', undefined],
  ['하늘카페 국민 123456-04-123456 30만원', undefined],
  ['현수막 5,000 x 900', undefined],
  ['현수막 5,000 x 90', undefined],
  ['현수막 900 x 5,000', undefined],
  ['전단지 2,000 장', undefined],
  ['현수막 2개 개당 3만원 운반비 2만원', undefined],
  ['간판 100만원 볼트 개당 1천원', undefined],
  ['간판 250만원 할인 10만원', undefined],
  ['간판 250만원 아니면 300만원', undefined],
])('of the figures in "%s" the price is %s', (title, sum) => {
  const parse = parseScheduleSmartTitle(title);
  expect(parse.hasPrice ? parse.rawSupplySum : undefined).toBe(sum);
});

// The third column is the client, empty both for a refusal and for a price without one. An amount
// marked 포함 is already in the price and isn't added, so 280만원 stays; the same 40만원 marked 별도 makes
// the title refused. Rates need their own count: "500매 건당 2만원" is refused, while "500매 2건 건당 2만원"
// gives 40,000.
test.each([
  ['간판 280만원(철거 40만원 포함)', 2_800_000, ''],
  ['합계 330,000원 배너', 330_000, ''],
  ['간판 100만원 10% 할인', undefined, ''],
  ['견적서 발송 간판 300만원', undefined, ''],
  ['차량 수리 45만원', undefined, ''],
  ['예산군청 현수막 20만원', 200_000, '예산군청'],
  ['주정리 마을회 마을회관 보수공사 5,748,909원', 5_748_909, '주정리 마을회'],
  ['별빛아파트 관리사무소 옥상방수 300만원', 3_000_000, '별빛아파트 관리사무소'],
  ['김사장 별빛건설 간판 30만원', 300_000, '별빛건설'],
  ['최사장 주방 리모델링 1200만원', 12_000_000, '최사장'],
  ['욕실 타일 시공 50만원', 500_000, ''],
  ['긴급 배너 3만원', 30_000, ''],
  ['하늘카페 50만원 들어옴', undefined, ''],
  ['하늘카페 간판값 50만원 받음', undefined, ''],
  ['하늘카페 간판 견적 300만원', undefined, ''],
  ['하늘카페 간판 100만원 정도', undefined, ''],
  ['하늘카페 간판 100에서 120만원', undefined, ''],
  ['하늘카페 간판 280 철거 40만원', undefined, ''],
  ['하늘카페 간판 280만원 철거 40만원 별도', undefined, ''],
  ['하늘카페 배너 서비스(3만원)', undefined, ''],
  ['하늘카페 명함 500매 건당 2만원', undefined, ''],
  ['하늘카페 명함 500매 2건 건당 2만원', 40_000, '하늘카페'],
  ['명함 500매 2명 3만원씩', undefined, ''],
  ['입간판 4만원 3개', undefined, ''],
  ['유리시트 2면 면당 8만원', undefined, ''],
  ['간판 1천5백', undefined, ''],
  ['하늘카페 명함 3만원 500매', 30_000, '하늘카페'],
  ['6짝 짝당 12만원 하늘카페 유리시트', 720_000, '하늘카페'],
  ['현수막 600x90 5만원, 500x90 4만원', 90_000, ''],
  ['하늘카페 간판 할인가 90만원', 900_000, '하늘카페'],
  ['[하늘카페] 현수막 5만원', 50_000, '하늘카페'],
  ['하나자동차정비 간판 100만원', 1_000_000, '하나자동차정비'],
  ['별빛건설 공사 간판 30만원', 300_000, '별빛건설'],
  ['임대 현수막 5만원', 50_000, ''],
  // Neighbours are no one client.
  ['정자동 이사장님댁 도배 30만원', 300_000, '정자동 이사장님댁'],
  ['수내동 최사장 중문 95만원', 950_000, '수내동 최사장'],
  ['래미안 105동 1204호 도배 120만원', 1_200_000, '래미안 105동 1204호'],
  ['푸른마을 신성아파트 303호 도배 120만원', 1_200_000, '푸른마을 신성아파트 303호'],
  ['별빛부동산 302호 도배 40만원', 400_000, '별빛부동산'],
])('"%s" is %s for "%s"', (title, sum, client) => {
  const parse = parseScheduleSmartTitle(title);
  // A refusal is compared as undefined with an empty client, so a refused row must leave its
  // client column empty.
  expect(parse.hasPrice ? [parse.rawSupplySum, parse.vendorName] : [undefined, '']).toEqual([sum, client]);
});

// The proposal is the title with 원 put right behind the bare figure, leaving later words such as
// 내일 in place. Nothing is proposed when a price is already written, or when the figure is a door
// code, a size or the firm's own fuel cost.
test.each([
  ['하늘카페 현수막 35000', '하늘카페 현수막 35000원'],
  ['현수막 35000 내일', '현수막 35000원 내일'],
  ['현수막 3만원', undefined],
  ['현관 비번 1004', undefined],
  ['현수막 900 x 5000', undefined],
  ['주유비 50000', undefined],
])('the figure in "%s" becomes a price only when the user says so: %s', (title, marked) => {
  expect(priceToConfirm(title)?.title).toBe(marked);
});
