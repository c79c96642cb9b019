/*
 * Checks what parseKoreanReceiptText makes of Korean business papers and messages: whose paper it
 * is, its dates, tax and payment state, sums and rows. The cases share one context, a firm with
 * one client, no known suppliers and a fixed day, and a small helper lays a case's own fields over
 * it before parsing. Tables of texts run through one assertion each, and single tests cover what
 * needs two readings or a changed firm. The texts keep tabs, gaps and misread letters, since the
 * parser has to work from those, so tidying a sample changes what it tests.
 */
import { expect, test } from 'vitest';
import type { KnownPurchaseVendor, OcrParsedDocument, OcrPartyProfile, ReadingContext } from './document';
import { linesLeftOut } from './items';
import { parseKoreanReceiptText } from './parser';

/**
 * Builds a supplier record with each field empty unless the case sets it, so that a match can only
 * come from what the case names. `more` is spread last and therefore wins over the defaults.
 */
const vendor = (name: string, more: Partial<KnownPurchaseVendor> = {}): KnownPurchaseVendor => ({
  name,
  bizNumber: '',
  ceoName: '',
  phone: '',
  address: '',
  bizType: '',
  bankAccount: '',
  statementCount: 0,
  ...more,
});
/**
 * The client has no number, so only its name can identify it. The day lies just after New Year on
 * purpose: a paper that says 12/30 without a year must land in 2026, and one that says 납기 1월 31일
 * in 2027. Moving `today` breaks the expected dates below.
 */
const context: ReadingContext = {
  firm: { companyName: '누브라 사인', bizNo: '220-81-62517', email: 'me@nubra.test' },
  clients: [{ name: '하늘카페', bizNumber: '' }],
  vendors: [],
  today: '2027-01-03',
};
/**
 * The merge is shallow: a case that passes `firm` replaces the whole firm, and one that passes
 * `vendors` keeps the firm and the client.
 */
const read = (text: string, more: Partial<ReadingContext> = {}) =>
  parseKoreanReceiptText(text, { ...context, ...more });

/**
 * Tabs part the columns, and the second row has an empty 규격 cell that must stay, or its numbers
 * would move one column to the left. The figures agree: 2 × 15,000 + 50 × 1,200 = 90,000, and
 * 9,000 VAT makes 99,000. The last line is an old balance and larger than the total, to tempt a
 * reader that takes the biggest amount.
 */
const STATEMENT = `거 래 명 세 표
거래일자: 2026-03-05
상호: 예시자재상사
등록번호: 135-00-24685
성명: 김예시
TEL 02-555-3579 FAX 02-555-3580
주소: 서울특별시 예시구 예시로 1
품목명\t규격\t수량\t단가\t공급가액
1\t아크릴 3T\t600x900\t2\t15,000\t30,000
2\tLED 모듈\t\t50\t1,200\t60,000
공급가액 90,000
부가세(10%) 9,000
합계금액 99,000
전미수액 3,000,000`;

// Rows end at the sum line: 4 × 65,000 = 260,000 is what 계 states, so 출장비 below it doesn't become
// an item. linesLeftOut compares the text with the items found and returns such a line, so that
// its 80,000 isn't lost unnoticed.
test('a line with a price that became no row is left to the user', () => {
  const text =
    '상호: 가나자재\n유도등\t4\t65,000\t260,000\t부가세 별도\n계\t260,000\n출장비\t1\t80,000\t80,000\n전미수액 3,000,000';
  const { items } = read(text);
  expect(items.map(({ name }) => name)).toEqual(['유도등']);
  // An array in toMatchObject must agree in length too, so this also demands that the balance line
  // of 3,000,000 is not offered as a forgotten item.
  expect(linesLeftOut(text, items)).toMatchObject([{ name: '출장비', unitPrice: 80_000 }]);
});

test('a whole statement', () => {
  // The phone is the TEL number and not the FAX beside it, and the row numbers 1 and 2 stay out of
  // the names. detectedAmounts is checked in full and in order: total, then supply, without the
  // VAT or the old balance.
  expect(read(STATEMENT)).toMatchObject({
    docCategory: 'purchase',
    vendorName: '예시자재상사',
    bizNumber: '135-00-24685',
    ceoName: '김예시',
    phone: '02-555-3579',
    address: '서울특별시 예시구 예시로 1',
    date: '2026-03-05',
    taxStatus: 'unissued',
    supplyAmount: 90_000,
    vatAmount: 9_000,
    totalAmount: 99_000,
    items: [
      { name: '아크릴 3T', spec: '600x900', qty: 2, unitPrice: 15_000 },
      { name: 'LED 모듈', spec: '', qty: 50, unitPrice: 1_200 },
    ],
    detectedAmounts: [99_000, 90_000],
  });
});

// A row holds a title, the text and the fields it is about. Where only one sum is given, VAT
// counts as a tenth of the supply: 1,100,000 gives 1,000,000 + 100,000, while wages, insurance and
// tax-free supply keep 0. A total that includes old debts gives way to supply plus VAT: 170,000 +
// 17,000 = 187,000, not 687,000. A VAT of 200 on 1,850,000 can't be right, so the total becomes
// 2,035,000 and isSumAssumed is set. Returned goods leave totalAmount at 0 and carry their
// negative sums in `returned`.
test.each<[string, string, Partial<OcrParsedDocument>]>([
  [
    'nothing',
    '',
    { docCategory: 'purchase', taxStatus: 'unissued', vendorName: '', totalAmount: 0, items: [] },
  ],
  [
    'only a total',
    '합계금액 1,100,000',
    {
      supplyAmount: 1_000_000,
      vatAmount: 100_000,
      items: [{ name: '거래명세표 매입 품목', spec: '1식', qty: 1, unitPrice: 1_000_000 }],
    },
  ],
  ['supply and VAT', '공급가액 1,000,000\n부가세 100,000', { totalAmount: 1_100_000 }],
  ['only supply', '공급가액 1,000,000', { vatAmount: 100_000, totalAmount: 1_100_000 }],
  ['tax-free supply', '면세 공급가액 100,000', { vatModeHint: 'none', vatAmount: 0, totalAmount: 100_000 }],
  [
    'a sheet of wages, which have no VAT',
    '노무비 지급명세\n12/11 한강현장\n김철수 용접공 250,000\n박영호 조공 170,000\n합계 420,000',
    { vatAmount: 0, totalAmount: 420_000 },
  ],
  [
    'an amended invoice without rows',
    '수정세금계산서\n공급가액 -50,000\n세액 -5,000\n합계금액 -55,000',
    {
      isReturn: true,
      totalAmount: 0,
      returned: expect.objectContaining({ vatAmount: -5_000, totalAmount: -55_000 }),
    },
  ],
  [
    'the payroll',
    '2026년 12월 급여대장\n이기사 2,800,000\n정하윤 2,500,000\n합계 5,300,000',
    { vatModeHint: 'none', vatAmount: 0, totalAmount: 5_300_000 },
  ],
  [
    'an insurance',
    '한마음손해보험\n자동차 납입보험료 964,320원\n신용카드 일시불',
    { vatModeHint: 'none', vatAmount: 0, totalAmount: 964_320 },
  ],
  [
    'a machine that is named by its weight',
    '25톤 카고크레인 1일 700,000',
    { items: [{ name: '25톤 카고크레인 1일', spec: '', qty: 1, unitPrice: 700_000 }] },
  ],
  ['a rate is no VAT', '공급가액 50,000\n부가세 10% 5,000', { vatAmount: 5_000 }],
  ['VAT after a word that ends like a phone mark', '공급가액 1000000\nVAT 100000', { vatAmount: 100_000 }],
  [
    'a subtotal line',
    '소계 합계 500,000 50,000',
    { supplyAmount: 500_000, vatAmount: 50_000, totalAmount: 550_000 },
  ],
  ['a sum line', '합계\t500,000\t50,000', { supplyAmount: 500_000, vatAmount: 50_000, totalAmount: 550_000 }],
  [
    'a total with its VAT',
    '합계 550,000 50,000',
    { supplyAmount: 500_000, vatAmount: 50_000, totalAmount: 550_000 },
  ],
  [
    "the day's sum, and not what was owed before",
    '소계 170,000\n당일합계 187,000\n전일미수 500,000\n합계 687,000',
    { totalAmount: 187_000, detectedItems: [] },
  ],
  [
    "the month's sum, and not what was owed before",
    '전월미수 1,000,000\n당월매출 2,500,000\n부가세 250,000\n당월합계 2,750,000\n현재잔액 3,250,000',
    { supplyAmount: 2_500_000, totalAmount: 2_750_000, detectedItems: [] },
  ],
  [
    'a total with old debts',
    '공급가액 170,000\n부가세 17,000\n합계 687,000 (전미수 포함)',
    { totalAmount: 187_000 },
  ],
  [
    'a rent with its VAT inside',
    '월세 1,100,000 (VAT 포함)',
    { supplyAmount: 1_000_000, totalAmount: 1_100_000 },
  ],
  ['a parking ticket', '주차요금 7,500원\n카드 승인번호 11223344', { totalAmount: 7_500 }],
  [
    'a quote of one sum',
    '견적서\n하늘카페 귀하\n합계금액 3,500,000 VAT별도',
    { docCategory: 'sales', totalAmount: 3_850_000, items: [] },
  ],
  ['a total in words', '일금 오십만원정 (₩500,000)\n크레인 작업비', { totalAmount: 500_000 }],
  [
    "a card's own number, and its holder",
    '[Web발신]\n신한카드(1234)승인\n김*시\n55,000원(일시불)\n12/30 14:02\n가나철물\n누적1,234,567원',
    { vendorName: '가나철물', totalAmount: 55_000 },
  ],
  [
    'a withdrawal',
    '농협 출금 350,000원\n12/29 09:11 302-****-5678\n김기사크레인\n잔액 3,200,000원',
    { vendorName: '김기사크레인', totalAmount: 350_000 },
  ],
  [
    'a deposit',
    '[농협] 입금 350,000원\n12/24 14:22\n하늘카페',
    { vendorName: '하늘카페', totalAmount: 350_000 },
  ],
  ['a name that holds a title', '가맹점명 이사장님집\n합계 15,000', { vendorName: '이사장님집' }],
  ['a day is no name', '크레인 반일 35만원\n12월 24일', { vendorName: '', date: '2026-12-24' }],
  [
    'rows below a heading that ends with the VAT',
    '거래명세표\n월/일 품목 수량 단가 공급가액 세액\n12/28 모듈 500 450 225,000 22,500\n공급가액 225,000\n세액 22,500\n합계금액 247,500',
    { vatAmount: 22_500, detectedItems: ['모듈'] },
  ],
  [
    'goods that went back',
    '거래명세서\n반품 아크릴 -2 50,000 -100,000\n합계금액 -110,000',
    {
      totalAmount: 0,
      items: [],
      returned: {
        items: [expect.objectContaining({ qty: 2, unitPrice: -50_000 })],
        supplyAmount: -100_000,
        vatAmount: -10_000,
        totalAmount: -110_000,
      },
    },
  ],
  [
    "a card company's message",
    '[신한카드] 승인\n12/20 12:31\n55,000원 일시불\n가나철물\n누적 1,234,567원',
    { vendorName: '가나철물', totalAmount: 55_000, taxStatus: 'card', payStatusHint: 'paid_card' },
  ],
  [
    'a message whose first line names only the card company',
    '[신한카드]\n12/17 14:22 승인\n강변주유소\n85,000원 일시불\n누적 1,240,300원',
    { vendorName: '강변주유소', totalAmount: 85_000, payStatusHint: 'paid_card' },
  ],
  [
    'a statement of the firm itself',
    '거래명세서\n공급자 220-81-62517 누브라 사인\n공급받는자 상호 하늘카페\n합계 495,000',
    { docCategory: 'sales', vendorName: '하늘카페', taxStatus: 'unissued' },
  ],
  [
    "a supplier's statement with his number behind his name",
    '거래명세표\n공급자: 한솔목재 (등록번호 617-20-84301) 대표 홍길동\n공급받는자: 누브라 사인\n합판 10 28,000 280,000\n합계 308,000',
    { docCategory: 'purchase', vendorName: '한솔목재', bizNumber: '617-20-84301', ceoName: '홍길동' },
  ],
  [
    'a statement of the firm that names only the customer as such',
    '거래명세서\n누브라 사인\n하늘카페 사장님 귀하\n메뉴판 3 120,000 360,000',
    { docCategory: 'sales', vendorName: '하늘카페' },
  ],
  [
    "a shop's card slip",
    '[매출전표]\n가맹점명 한솔식당\n합계 55,000\n승인번호 12345678',
    { docCategory: 'purchase', vendorName: '한솔식당' },
  ],
  ['a tax invoice', '전자세금계산서\n승인번호 20260310-1234\n합계금액 110,000', { taxStatus: 'issued' }],
  [
    'a statement whose invoice is to come',
    '거래명세표\n합계금액 110,000\n세금계산서는 월말 합산 발행',
    { taxStatus: 'unissued' },
  ],
  [
    'a tax invoice whose title was misread',
    '전자세금계산ㅅ\n태양상사\n크레인 1 900,000 900,000\n합계금액\t현금\t수표\t어음\t외상미수금\n990,000',
    { taxStatus: 'issued', totalAmount: 990_000 },
  ],
  [
    'an order that asks for an invoice later',
    '발주서\n수신 누브라 사인\n입간판 2 165,000 330,000\n합계 363,000\n※ 세금계산서는 납품 후 발행 바랍니다',
    { taxStatus: 'unissued' },
  ],
  [
    'a quote for printed invoice forms',
    '견적서\n태양인쇄\n세금계산서 양식 인쇄 10 9,000 90,000\n합계 99,000',
    { taxStatus: 'unissued' },
  ],
  [
    'a cash receipt with its owner',
    '현금영수증\n가맹점명 안양철물\n대표자명\t용석진\n합계 33,000',
    { taxStatus: 'cash_receipt', ceoName: '용석진' },
  ],
  [
    'a VAT that was misread',
    '거래명세표\n태양상사\n간판 1 1,850,000 1,850,000\n공급가액 1,850,000\n세액 200',
    { totalAmount: 2_035_000, isSumAssumed: true },
  ],
  [
    'a card slip that takes the place of an invoice',
    '신용카드매출전표\n승인번호 30012345\n합계 55,000\n이 전표는 세금계산서 대용입니다',
    { taxStatus: 'card' },
  ],
  [
    'a handwritten receipt',
    '간이영수증\n마바철물\n못 2 5,000 10,000\n합계 10,000',
    { totalAmount: 10_000, payStatusHint: 'paid_cash', taxStatus: 'unissued' },
  ],
  [
    'a pasted line',
    '3/10 하늘카페 아크릴 3T 2장 30,000원 매입',
    {
      vendorName: '하늘카페',
      totalAmount: 30_000,
      items: [{ name: '아크릴 3T', spec: '', qty: 2, unitPrice: 15_000 }],
    },
  ],
  [
    'a statement in thousands',
    '거래명세서 (단위: 천원)\n품명 수량 단가 금액\n각관 30 15 450\n철판 2 100 200\n공급가액 650\n세액 65\n합계 715',
    {
      totalAmount: 715_000,
      items: [
        { name: '각관', spec: '', qty: 30, unitPrice: 15_000 },
        { name: '철판', spec: '', qty: 2, unitPrice: 100_000 },
      ],
    },
  ],
  ['a balance is no amount', '전미수액 3,000,000\n합계금액 1,100,000', { totalAmount: 1_100_000 }],
  ['points for commas', '합계금액 2.345.678', { totalAmount: 2_345_678 }],
  ['a phone with points', '전화 031.123.4567', { phone: '031-123-4567' }],
  ['only a fax number', 'FAX 02-123-4568', { phone: '' }],
  [
    'a card receipt',
    '신용카드매출전표\n승인번호 30012345\n합계 55,000',
    {
      docCategory: 'purchase',
      taxStatus: 'card',
      payStatusHint: 'paid_card',
      totalAmount: 55_000,
      detectedItems: [],
    },
  ],
  ['a sales slip', '매출전표\n장부명: 387 하늘카페', { docCategory: 'sales', vendorName: '하늘카페' }],
  [
    'a till receipt, read with gaps and bars',
    '여 스 즈\n태양공구백화점\n사업자번 호617-20-84301\n부산사상구 감전로37\n절단석4인치\t10 15,000\n안전 장갑\t5 16,000|\n과세 물품가액\t28,182\n면세물품가액\t0\n부가세\t2,818\n합계금액\t31,000\n신 용카드\t31,000\n승인 번호\t30294417',
    {
      vendorName: '태양공구백화점',
      taxStatus: 'card',
      payStatusHint: 'paid_card',
      vatModeHint: '',
      totalAmount: 31_000,
      detectedItems: ['절단석4인치', '안전 장갑'],
    },
  ],
  [
    'a receipt that was paid in cash',
    '시골밥상\n305-16-72290\n합계금액 60,000\n현금영수증 60,000\n승인번호 30294417',
    { vendorName: '시골밥상', taxStatus: 'cash_receipt', payStatusHint: 'paid_cash' },
  ],
  [
    'a tax invoice with its sums in columns',
    '전자세금계산서\n태공구백화점\t성명 유태양\n업태\n작성일자\t공급가액\t|세액|\t수정사유\n2026-03-06\t474,000|\t47,400|\n품목\t단가\t공급가액\t세액\n집성목\t4\t57,000\t228,000\t22,800',
    { vendorName: '태공구백화점', bizType: '', supplyAmount: 474_000, totalAmount: 521_400 },
  ],
  [
    'a sum that was misread as an item',
    '현수막\t5\t32,000\t160,000\n거치대\t3\t15,000\t45,000\n할계\t205,000\t20,500\n합계금액 225,500',
    { totalAmount: 225_500, items: [{ qty: 5 }, { qty: 3 }] as OcrParsedDocument['items'] },
  ],
  [
    'rows that begin with the day, and a subtotal',
    '상호: 가나자재\n12/24\t아크릴 5T\t4x8\t2\t85,000\t170,000\n12월 24일 재단비 10,000\n소계 180,000\nTOTAL 198,000',
    { totalAmount: 198_000, detectedItems: ['아크릴 5T', '재단비'] },
  ],
  [
    'a chat message whose total lacks the VAT',
    '빛나엘이디 12/20\n모듈 200개 x 350원 = 70,000원\n합계: 70,000원 (부가세별도)\n농협 302-1234-5678-91',
    {
      vendorName: '빛나엘이디',
      phone: '',
      totalAmount: 77_000,
      items: [{ name: '모듈', spec: '', qty: 200, unitPrice: 350 }],
    },
  ],
  [
    'a chat message that names the price of each',
    '후렉스 원단 3롤 단가 62000원\n실사 잉크 2개 개당 35,000원\n총 256,000원',
    {
      totalAmount: 256_000,
      items: [
        { name: '후렉스 원단', spec: '', qty: 3, unitPrice: 62_000 },
        { name: '실사 잉크', spec: '', qty: 2, unitPrice: 35_000 },
      ],
    },
  ],
  [
    'a receipt with what each row comes to',
    '은평철물\n앵커볼트 50개 15,000\n실리콘 4개 20,000\n합계 35,000',
    {
      totalAmount: 35_000,
      items: [
        { name: '앵커볼트', spec: '', qty: 50, unitPrice: 300 },
        { name: '실리콘', spec: '', qty: 4, unitPrice: 5_000 },
      ],
    },
  ],
  [
    'such a receipt with its columns apart',
    '은평철물\n실리콘\t10\t35,000\n방수액\t2\t48,000\n합계\t83,000',
    {
      totalAmount: 83_000,
      items: [
        { name: '실리콘', spec: '', qty: 10, unitPrice: 3_500 },
        { name: '방수액', spec: '', qty: 2, unitPrice: 24_000 },
      ],
    },
  ],
  [
    'a chat message that begins with a greeting',
    '안녕하세요\n태양상회 입니다\n시트지 5 20,000 100,000\n부가세 별도',
    { vendorName: '태양상회', totalAmount: 110_000 },
  ],
  [
    'a chat message without a name',
    '어제 크레인 작업비 총 350,000원 입니다',
    { vendorName: '', totalAmount: 350_000 },
  ],
  [
    'sums under their headings',
    '세금계산서\n작성일자\t공급가액\t세액\n2026-12-20\t225,000\t22,500',
    { supplyAmount: 225_000, vatAmount: 22_500, totalAmount: 247_500 },
  ],
  ['sales and purchase words', '외상매출 매입전표', { docCategory: 'purchase' }],
  [
    'a quote of the firm',
    '견 적 서\n하늘카페 귀하\n상호: 누브라 사인',
    {
      docCategory: 'sales',
      vendorName: '하늘카페',
      profiles: [{ vendorName: '하늘카페' }, { vendorName: '누브라 사인' }] as OcrPartyProfile[],
      taxStatus: 'unissued',
    },
  ],
  [
    "the firm's own number is nobody else's",
    '거래명세표\n상호: 가나자재\n220-81-62517\n135-00-24685',
    { vendorName: '가나자재', bizNumber: '135-00-24685' },
  ],
  [
    "the firm's name as the addressee above the supplier's number",
    '거래명세표\n누브라 사인 귀중\n등록번호 135-00-24685\n상호 가나자재(주)\n합계 55,000',
    { vendorName: '가나자재(주)', bizNumber: '135-00-24685' },
  ],
  ['a name whose letters stand apart', '거래명세표\n상호 : 대 명 아크릴', { vendorName: '대명 아크릴' }],
  [
    'a quote for a company, which is addressed as such',
    '견적서\n수신: 금강건설 귀중\n합계 2,420,000',
    { vendorName: '금강건설' },
  ],
  [
    "a till's amount that holds the VAT",
    '주유소\n금액 69,000\n부가세 6,273\n합계 69,000',
    { supplyAmount: 62_727, vatAmount: 6_273, totalAmount: 69_000 },
  ],
  ['an amount in ten thousands', '김기사입니다\n크레인 반일 총 35만원', { totalAmount: 350_000 }],
  ['a price to which the VAT comes', '스카이 작업비 450,000+부가세', { totalAmount: 495_000 }],
  ['the name on a business card', '(주)가나자재\n대표이사 한 지 민\nTEL 063-222-3344', { ceoName: '한지민' }],
  ["a name that ends like a label isn't one", '상호: 가나자재\n김대표\n받주소 서울', { ceoName: '' }],
  ['an account', '입금계좌: 국민은행 123-456-789012 홍길동', { bankAccount: '국민은행 123-456-789012' }],
  [
    'a toll notice',
    '미납통행료 납부 안내\n상호: 다른이름\n납부기한: 2026.4.30\n납기내 금액 45,000원\n납기후 금액 46,350원\n차량 34나 5678',
    {
      docCategory: 'giro',
      giroCategory: 'highway_toll',
      vendorName: '한국도로공사',
      dueDate: '2026-04-30',
      totalAmount: 45_000,
      supplyAmount: 45_000,
      vatAmount: 0,
      afterDueAmount: 46_350,
      vehicleNo: '34나5678',
    },
  ],
  [
    'a parking fine',
    '과태료 사전통지서\n서대문구청\n주정차 위반\n과태료 금액 40,000원',
    { giroCategory: 'fine_penalty', vendorName: '서대문구청', totalAmount: 40_000 },
  ],
  [
    'a tax notice as the device reads it',
    '자동차세 납부서\n남기내 금액\t182,600 원\n남기후 금액\t188,070 원\n남 부 기 한\t2027.1.5\n2026-12-10',
    { totalAmount: 182_600, afterDueAmount: 188_070, dueDate: '2027-01-05' },
  ],
  ['a notice with one amount', '하이패스 통행료\n서울-대전 8,200원', { totalAmount: 8_200 }],
  ['a notice that names no amount', '주민세 안내\n세대주 12,500\n교육세 1,250', { totalAmount: 0 }],
  ['an amount before a year is no plate', '자동차세 납기내 182,600원 2026.12.31', { vehicleNo: '' }],
  ['a gas bill', '도시가스 요금 납부기한 2026-05-01', { vendorName: '도시가스 요금청구' }],
  [
    'a local tax whose payer is named before its office',
    '자동차세 고지서\n납세자\t정대표 (정간판)\n납기내 금액\t167,700원\n부산광역시 사상구\t세무과',
    { vendorName: '사상구' },
  ],
  ['a local tax', '자동차세 이천시청 고지금액 120,000', { vendorName: '이천시청', totalAmount: 120_000 }],
  [
    'a table with what the work costs the firm in front',
    '견적서\n품명\t수량\t실행단가\t실행금액\t견적단가\t견적금액\n타일\t30\t41,000\t1,230,000\t55,000\t1,650,000\n합계\t\t\t1,230,000\t\t1,650,000',
    { items: [{ name: '타일', spec: '', qty: 30, unitPrice: 55_000 }] },
  ],
  [
    'a table whose heads name the unit',
    '견적서\n품목\t수량\t단가(만원)\t금액(만원)\n채널간판\t2\t150\t300\n철거\t1\t40\t40\n합계\t340',
    { totalAmount: 3_400_000, detectedItems: ['채널간판', '철거'] },
  ],
  ['a statement with a due date', '거래명세표\n납부기한 2026-05-01', { docCategory: 'purchase' }],
])('%s', (_, text, expected) => {
  // Fields that a row doesn't name are not checked, but a named array must have the same length:
  // `items: []` means no rows at all, and two `{ qty }` entries mean exactly two. Units are
  // resolved before this comparison: under 단위: 천원 the row 30 15 450 is 30 pieces at 15,000 and the
  // total 715 is 715,000, while heads in 만원 turn 340 into 3,400,000.
  expect(read(text)).toMatchObject(expected);
});

// A day without a year is placed near `today`, so December means 2026. With several rows the
// latest day counts: 12-24 and 12-28 give the 28th. A day to pay by, 1/10까지, is not the day of the
// paper. 2026.18.03 has no such month, and 4월 5일 would be nine months back or three ahead, so both
// give an empty date. The pipe size 1/2 is a trap, as 2 January would be a plausible day here.
test.each([
  ['거래명세표\n2026-12-30', '2026-12-30'],
  ['영수증\n26/12/30 17:20', '2026-12-30'],
  ['승인\n55,000원(일시불)12/30 14:02', '2026-12-30'],
  ['대한아크릴 12/29 납품\n1/10까지 입금 부탁드립니다', '2026-12-29'],
  ['12월 24일 거래내역', '2026-12-24'],
  ['12/28 모듈 500 450 225,000', '2026-12-28'],
  ['12-24\t드릴\t1\t50,000\n12-28\t볼트\t1\t5,000', '2026-12-28'],
  ['일자 2026.18.03', ''],
  ['4월 5일 시공 견적', ''],
  ['파이프 1/2 20개 50,000', ''],
])('on 3 January, the day of "%s" is %s', (text, date) => {
  // An empty string is the answer for no date; the parser must not fall back on `today`, or a
  // guess would look like something read from the paper.
  expect(read(text).date).toBe(date);
});

// Due days may lie ahead, unlike the day of a paper: 1/25 is 2027-01-25. 12월 31일 still means the
// one three days ago, not the one almost a year away. In the last case the day of the offence
// stands first, and only the day after 의견제출기한 is the due one.
test.each([
  ['납기일 1/25', '2027-01-25'],
  ['납기 1월 31일', '2027-01-31'],
  ['납부기한: 27.01.31', '2027-01-31'],
  ['납부기한 12월 31일', '2026-12-31'],
  ['위반일시 2026.12.02\n의견제출기한 2027.01.08', '2027-01-08'],
])('a bill is due on its next "%s"', (due, dueDate) => {
  // The sum is checked along with the day, so that digits of a date are not taken for the amount.
  expect(read(`전기요금 386,420원\n${due}`)).toMatchObject({ dueDate, totalAmount: 386_420 });
});

// In the first case the days are a period of use and a due day, so none is left for the document's
// date. The second adds the day of a meter reading, and only the one labelled 작성일자 counts.
test.each([
  ['사용기간 2026.10.15 ~ 2026.11.14\n납기일 2026.12.25', ''],
  ['검침일 2026년 11월 14일\t사용기간 10월 15일 ~ 11월 14일\n작성일자 2026년 12월 3일', '2026-12-03'],
])('a bill wasn’t written in the period that it is for: %s', (days, date) => {
  expect(read(`전기요금 청구서\n${days}\n청구금액 386,420원`)).toMatchObject({ docCategory: 'giro', date });
});

// An empty 상호 must not take the next label, 연락처, or the contact 이과장 as the name. 누브라사인물 differs
// from the firm's name in its last letter only and has to be seen as the firm itself. The third
// case shows that a real name beside its label is still taken.
test.each([
  ['거래일자\t2026.12.01\n담당자\t이과장\n상호\n연락처\t02-123-4567', ''],
  ['거래처\n누브라사인물\t2026-12-01\n거래일자\t전표번호\n20261201-3', ''],
  ['거래일자\t2026.12.01\n상호\t대명아크릴', '대명아크릴'],
])('a field’s label is nobody, and neither is the firm’s own misread name: %s', (head, vendorName) => {
  // The firm has no number here, so its name alone has to give it away.
  const firm = { companyName: '누브라사인몰', bizNo: '', email: '' };
  // The table below the head is the same in each case and adds up, 3 × 56,000 = 168,000, so that
  // only the head decides the result.
  const text = `거래명세표\n${head}\n품목\t수량\t단가\t금액\nSMPS\t3\t56,000\t168,000\n합계금액\t168,000`;
  expect(read(text, { firm }).vendorName).toBe(vendorName);
});

// The product shows which numbers are quantity and price. In 포맥스 100 12 12000 144000, 12 × 12,000
// = 144,000, so 100 is neither. With one sum only, it is divided: 540,000 / 1,200 = 450. A
// quantity misread as 51 is corrected by 160,000 / 32,000 = 5. Since 1,000 × 45 fits in both
// orders, the sum alone can't settle 아일렛, and quantity first is expected; for 김밥 the heading puts
// the price first.
test.each([
  ['LED 모듈 50개 1,200 60,000', 50, 1_200],
  ['간판 6000*1000 1식 850,000', 1, 850_000],
  ['아크릴 재단 3개 30,000', 3, 10_000],
  ['포맥스 3T 10 12000 120000', 10, 12_000],
  ['SMPS 1000W 3 56,000 168,000', 3, 56_000],
  ['포맥스 100 12 12000 144000', 12, 12_000],
  ['LED 모듈 1200개 540,000', 1200, 450],
  ['아일렛\t#25\t1,000\t45\t45,000', 1000, 45],
  ['현수막\t600×90\t51\t32,000\t160,000\t16,000\n함계\t160,000\t16,000', 5, 32_000],
  ['제육볶음 9,000 3 27,000', 3, 9_000],
  ['상품명 단가 수량 금액\n김밥 3,500 12 42,000', 12, 3_500],
])('a row of a price list: %s', (line, qty, unitPrice) => {
  // Exactly one item may come out, so a sum line below the row must not become a second one. The
  // empty detectedBizNos makes sure that digits of a row aren't read as a business number.
  expect(read(line)).toMatchObject({ items: [{ qty, unitPrice }], detectedBizNos: [] });
});

test('one row tells the order of price and quantity for all, when the heading is unreadable', () => {
  // 그애 stands where 금액 would, so the heading can't be relied on. 650 × 40 = 26,000 holds in either
  // order, and it takes the other row, with 4,500 and 6, to show that the price comes first.
  const { items } = read('상품명 단가 그애\n앵커볼트 650 40 26,000\n실리콘 4,500 6 27,000');
  expect(items).toMatchObject([
    { qty: 40, unitPrice: 650 },
    { qty: 6, unitPrice: 4_500 },
  ]);
});

// When only the firm's own details are on the paper, the party's fields must stay empty; filled
// in, they would be stored as the customer's.
test("where the customer's name wasn't read, the firm's own number and trade are none of his", () => {
  // telFax holds two numbers in one string, and the 전화 on the paper matches just the first part of
  // it. Spreading context.firm keeps the name and number by which the firm is recognised.
  const firm = { ...context.firm, telFax: 'TEL 051-311-7788 / FAX 051-311-7789' };
  const paper =
    '거래명세서\n등록번호\t220-81-62517\n상호\t누브라 사인\n전화\t051-311-7788\n업태\t제조 / 간판\n합계 132,000';
  expect(read(paper, { firm })).toMatchObject({ vendorName: '', phone: '', bizType: '' });
  // The firm's number is passed over and the search goes on: with a second number further down,
  // that one is the customer's phone.
  expect(read(`${paper}\n담당 051-700-1234`, { firm }).phone).toBe('051-700-1234');
});

test('a form whose labels and headings were misread keeps its party, its prices and its sizes', () => {
  // Builds the two number lines of a tax invoice, each marked with its side. Which side carries
  // the firm's number decides between sale and purchase.
  const sides = (seller: string, buyer: string) =>
    `전자세금계산서\n[공급자] 등록번호\t${seller}\n[공급받는자] 등록번호\t${buyer}`;
  // `own` brings a second line with it, the seller's name row, so that it lands between the two
  // number lines. 청호 stands in the place of the name label and 성령 in that of 성명, so neither word
  // can be found as a label.
  const [own, other] = ['220-81-62517\n[공급자] 청호\t누브라 사인\t성령\t김대표', '617-81-55995'];
  const sold = `${sides(own, other)}\n[공급받는자] 홈삼호\t미소치과의원\t성령\t한미소\n합계금액 2,200,000 원`;
  // The firm's number on the seller's side makes this a sale, and the buyer is the name after the
  // unreadable label: neither 홈삼호, the label itself, nor 한미소, the person.
  expect(read(sold)).toMatchObject({ docCategory: 'sales', vendorName: '미소치과의원' });

  // 규격 and 수량 were read as one heading, so that the quantity stands under 단가.
  const shifted =
    '월일\t품목\t수로.\t단가\t공급가액\t세액\n12-09\t갈바 채널\t3600*700\t1\t620,000\t620,000\t62,000';
  // The row has seven cells under six headings. Taken by position, the price would be 1; the sums
  // show that 1 is the quantity and 620,000 the price, and the size goes to `spec`.
  expect(read(`거래명세표\n${shifted}\n합계\t620,000\t62,000`).items).toMatchObject([
    { name: '갈바 채널', spec: '3600*700', qty: 1, unitPrice: 620_000 },
  ]);
  // Here no heading names the goods, and their name stands under 규격.
  const nameless = '월일\t규격\t수량\t단가\t공급가액\t세액\n12-17\t갈바 채널간판\t1\t50,000\t50,000\t5,000';
  // The text has to move to `name` and leave `spec` empty, not appear in both.
  expect(read(`거래명세표\n${nameless}\n합계\t50,000\t5,000`).items).toMatchObject([
    { name: '갈바 채널간판', spec: '' },
  ]);
});

// Each line is a word followed by a number, just like a short item row, but the number is a year,
// phone, card or terminal number, payment, measure or number plate.
test.each([
  '작업 2024',
  '사무실 031-123-4567',
  '금액 50,000',
  '승인번호 30012345',
  '카드번호 1234-56**-****-7890',
  '단말기번호 70012345',
  '가맹점번호 90012345',
  '(서 명) 12,000',
  '받을금액 35,000',
  '신용카드 35,000',
  '수량 45.395 L',
  '차량번호 82가 1234',
])('no item: %s', (line) => {
  // detectedItems is checked rather than `items`, because a paper with only a total can still get
  // one general row there, as the case 'only a total' shows.
  expect(read(line).detectedItems).toEqual([]);
});

/**
 * A supplier that can be recognised by number, account or name. The cases write the name without
 * (주), so the comparison has to ignore that mark.
 */
const gana = vendor('(주)가나자재', {
  bizNumber: '135-00-24685',
  bankAccount: '기업 123-456-7890',
  statementCount: 3,
});

// A number or an account is enough even if the name is misread, as 기나자제 is. A name inside a longer
// one is not: 새가나자재 contains 가나자재 but comes with another number, and the two letters 가나 would fit
// many firms. A public notice gets no supplier even when a known number is on it.
test.each<[string, KnownPurchaseVendor[], string, string | undefined]>([
  ['its number, however the name was read', [gana], '상호: 기나자제\n135-00-24685', '(주)가나자재'],
  ['its account', [gana], '입금계좌 기업 123-456-7890', '(주)가나자재'],
  ['its name in another spelling', [gana], '상호: 가나 자재', '(주)가나자재'],
  [
    'its name before the day of a message',
    [vendor('동아타일')],
    '[동아타일] 12월 10일 출고\n타일 2 5,000',
    '동아타일',
  ],
  ['no part of a name, on a paper with another number', [gana], '상호: 새가나자재\n206-14-58825', undefined],
  ['no two letters', [vendor('가나')], '상호: 가나다라상사', undefined],
  ['no mark in place of a name', [vendor('-')], '상호: 가나다라상사', undefined],
  ['nothing, on a public notice', [gana], '과태료 납부 135-00-24685', undefined],
])('a supplier is known by %s', (_, vendors, text, expected) => {
  // The result is the name as recorded, not as spelled on the paper; undefined means that no
  // supplier was recognised.
  expect(read(text, { vendors }).matchedPurchaseVendor).toBe(expected);
});

// The counterpart of the next test: a known supplier makes a paper a purchase, unless the paper
// itself puts the firm on the seller's side. Then the supplier is simply the customer.
test('a sale to a supplier stays a sale when the paper names the firm as the seller', () => {
  const text = '거래명세서\n공급자 누브라 사인\n공급받는자 상호 (주)가나자재\n합계 495,000';
  expect(read(text, { vendors: [gana] })).toMatchObject({ docCategory: 'sales', vendorName: '(주)가나자재' });
});

// 매출전표 alone reads as a sale, as the table above shows for a client, so the purchase can only come
// from the match. The paper holds nothing but the name; number and account are filled in from the
// record.
test("a known supplier's record completes the document and makes it a purchase", () => {
  expect(read('매출전표\n상호: 가나자재', { vendors: [gana] })).toMatchObject({
    docCategory: 'purchase',
    vendorName: '(주)가나자재',
    bizNumber: '135-00-24685',
    bankAccount: '기업 123-456-7890',
  });
});

// A leading number is dropped only if it counts rows. In 2층 도배 the digit belongs to the name, in 1
// 2층 도배 just the 1 goes, and in 3 합판 2 150,000 the 3 goes while 2 × 150,000 = 300,000 confirms the
// quantity.
test.each([
  ['2층 도배 1 300,000 300,000', '2층 도배'],
  ['1 2층 도배\t1식\t1\t300,000\t300,000', '2층 도배'],
  ['3 합판 2 150,000 300,000', '합판'],
])('the row "%s" is for %s', (row, name) => {
  // The total is the row's 300,000 plus a tenth, so the sums agree with the row. If no item is
  // found, reading `name` throws and the test fails.
  expect(parseKoreanReceiptText(`거래명세서\n${row}\n합계 330,000`, context).items[0]!.name).toBe(name);
});

// Card slips carry a 승인번호 as well, and there it goes with paid_card. On an electronic tax invoice
// the same label says nothing about payment, so the hint stays undefined until the text itself
// mentions a card payment.
test('an electronic invoice has an approval number, and is not paid by card for that', () => {
  const paid = (more: string) => read(`전자세금계산서\n승인번호 20260310-1234\n합계금액 110,000${more}`);
  expect(paid('').payStatusHint).toBeUndefined();
  expect(paid('\n카드결제').payStatusHint).toBe('paid_card');
});
