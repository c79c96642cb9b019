/*
 * Runs parseKoreanReceiptText over the text of Korean business papers, such as invoices, receipts,
 * bank messages, bills and chats, and compares what it returns with what a bookkeeper would write
 * down. The texts go in as strings with \n between lines and \t between cells, together with one
 * shared context that says who the firm is and whom it knows. Tests that need other clients,
 * suppliers or firm data spread that context into a new object, so no test changes it for the next
 * one and their order does not matter. Two small helpers turn a parsed document into the values
 * that are compared: one settles its side, the other asks the form's own check whether its sums
 * agree.
 */
import { expect, test } from 'vitest';
import { BLANK_FORM, sumsInDoubt } from '../studio/form';
import type { KnownPurchaseVendor, OcrParsedDocument, ReadingContext } from './document';
import { parseKoreanReceiptText } from './parser';

/**
 * The spread of more comes last, so a field given there wins over the default of the same name.
 * That is how one supplier in the shared context gets its phone number and how a later test gives
 * another its business number, while the rest of the record stays the same.
 */
const vendor = (name: string, more: Partial<KnownPurchaseVendor> = {}): KnownPurchaseVendor => ({
  name,
  bizNumber: '',
  ceoName: '',
  phone: '',
  address: '',
  bizType: '',
  bankAccount: '',
  statementCount: 3,
  ...more,
});
/**
 * The papers below are written against these lists, so a change here can alter the outcome of many
 * rows. One name stands among both the clients and the vendors, which makes the side of its papers
 * depend on the text rather than on the lists. A bank is a client too, so that a bank's message
 * about a payment to somebody else can show that the bank is not taken for the party. The fixed
 * value of today keeps the results from depending on the day of the run.
 */
const context: ReadingContext = {
  firm: { companyName: '누브라 사인', bizNo: '220-81-62517', email: 'me@nubra.test' },
  clients: ['하늘카페', '금강건설', '신한은행', '대한아크릴', '바다식당'].map((name) => ({
    name,
    bizNumber: '',
  })),
  vendors: [vendor('(주)가나자재'), vendor('대한아크릴'), vendor('빛나엘이디', { phone: '031-777-8888' })],
  today: '2027-01-03',
};

/**
 * The order of the conditions matters. A public bill stays 'giro' even when a known supplier was
 * matched; otherwise a matched supplier or isSoldToFirm turns the paper into a purchase, whatever
 * docCategory says. An expected 'sales' therefore asks more than the right category: both of the
 * other fields must be falsy as well. The firm's quote to a party that is also a known supplier
 * passes only if the parser leaves that match out.
 */
function sideOf({ docCategory, matchedPurchaseVendor, isSoldToFirm }: OcrParsedDocument) {
  return docCategory !== 'giro' && (matchedPurchaseVendor || isSoldToFirm) ? 'purchase' : docCategory;
}
/**
 * Renames the parsed amounts to the fields of the form and lays them over BLANK_FORM, so
 * sumsInDoubt gets a whole form in which just the sums and the rows come from the paper. The side
 * is fixed to 'purchase', which suits the papers of the one table that uses this, as they name a
 * seller and not the firm. otherTotal is no field of the form here and goes in as an argument of
 * its own.
 */
const doubtOf = ({
  supplyAmount: supply,
  vatAmount: vat,
  totalAmount: total,
  items,
  otherTotal,
}: OcrParsedDocument) => sumsInDoubt({ ...BLANK_FORM, supply, vat, total, items }, 'purchase', otherTotal);

// What a bookkeeper would write down: the side, the party, the total, and how many rows there are.
test.each<[string, string, string, string, number, number?]>([
  [
    'a customer in a row',
    '거래명세표\n2026-12-20\n상호: 태양상사\n등록번호: 617-20-84301\n품목 수량 단가 금액\n하늘카페 간판용 아크릴 2 50,000 100,000\n공급가액 100,000\n부가세 10,000\n합계 110,000',
    'purchase',
    '태양상사',
    110000,
    1,
  ],
  [
    "the firm's letterhead, and below the rows who signs",
    '거래명세서\t누브라 사인\n220-81-62517\t김누브\n합계금액 VAT 포함)\n거래일자\t2026-12-20\t금액 (부가세 별도)\t200,000\n수 신 처\t은행나무빌딩\n부 가 세 (10%)\t20,000\nNo.\t품목명\t규격\t수량\t단가\t금액\n1\t안내판\t3 식\t40,000\t120,000\n2\t현판\t1 식\t100,000\t100,000\n합 계 VAT 별도)\t200,000\n부 가 세 (10%)\t20,000\n합 계 금 액 VAT 포함)\t220,000\n인수자 확인\t공급자 확인 (인)\n김누브',
    'sales',
    '은행나무빌딩',
    220000,
    2,
  ],
  [
    "the firm's own fields below its customer, without their label",
    '거래명세표\n공급받는자\t은행나무빌딩 귀하\n등록번호\t220-81-62517\n상호\t누브라 사인\n품목\t수량\t단가\t금액\n안내판\t2\t50,000\t100,000\n합계 110,000',
    'sales',
    '은행나무빌딩',
    110000,
    1,
  ],
  [
    'strokes above its parties, whose names stand below their labels',
    '세금계산서\n[공급자] 고그\n[공급자] 등록번호\t220-81-62517\n[공급자] 상호\n[공급자] 누브라 사인\t성명\t김누브\n[공급받는자] 과요\n[공급받는자] 등록번호\t123-82-11903\n[공급받는자] 상호\n[공급받는자] 서해요양병원\t성명\t권도형\n품목\t수량\t단가\t금액\n안내판\t2\t50,000\t100,000\n합계 110,000',
    'sales',
    '서해요양병원',
    110000,
    1,
  ],
  [
    'the order of a web shop, whose goods stand above their sums',
    '주문상세\n주문번호 20261206-3391022\n주문일 2026.12.06\n충전드릴 배터리 18V\n2개\t138,000원\n비트 세트 32종\n1개\t23,000원\n총 결제금액\t161,000원\n결제수단\t신용카드(일시불)\n판매자 (주)온누리공구몰\n사업자등록번호 110-81-66540',
    'purchase',
    '(주)온누리공구몰',
    161000,
    2,
  ],
  [
    'the buyer’s copy of a form whose labels for the sides were not read',
    '거래명세표\n거래일자 :2026-12-07_\t공급받는자용)\n등록번호 _409-81-29159\n상호\t호남철강(주)\t성명 천경수\n등록번호 220-81-62517\n상호\t누브라 사인\t성명 김누브\n품목\t규격\t수량\t단가\t공급가액\t세액\n평철\t6T\t8\t14,500\t116,000\t11,600\n합계금액\t127,600',
    'purchase',
    '호남철강(주)',
    127600,
    1,
  ],
  [
    'the receipt for a parcel, whose sender and receiver sell nothing',
    '한마음택배 용봉점\n사업자 409-26-77140\n접수일 2026-12-17 15:10\n보내는분 누브라 사인\n받는분 전주 카페온\n택배요금(소형)\t5,500\n택배요금(중형)\t7,000\n합계\t12,500\n현금 결제',
    'purchase',
    '한마음택배 용봉점',
    12500,
    2,
  ],
  [
    'a telephone bill without its payer’s number',
    'SK브로드밴드\t2026년 12월 청구서\n누브라 사인 고객님\n납부하실 금액\t55,000원\n납기일\t2026년 12월 28일\n이용내역\t금액\n인터넷\t33,000\n인터넷전화\t17,000\n부가가치세\t5,000',
    'giro',
    'SK브로드밴드',
    55000,
  ],
  [
    'a bill that its sender signs at the foot, with a seal in which little was seen',
    '청구서\tNo. 2612-118\n누브라 사인 귀중\n아래와 같이 청구합니다. 2026. 12. 4.\n품목\t규격\t수량\t단가\t금액\n수성 페인트\t18L\t5\t74,000\t370,000\n공급가액\t370,000\t세액\t37,000\t청구금액\t407,000\n주)바른도료 대표 고병수.)\n409-81-66213ㆍ062-571-3003\n국민 551201-04-118822',
    'purchase',
    '(주)바른도료',
    407000,
    1,
  ],
  [
    'a signature whose seal was not read',
    '견적서\n누브라 사인 귀하\n방염필름 10 16,000 160,000\n합계 176,000\n모아필름 대표 석주원',
    'purchase',
    '모아필름',
    176000,
    1,
  ],
  [
    'an order in whose title nothing was recognised',
    '[공급자] 바즈 르서\n[공급자] 주)새한목재 귀중\n[공급자] 발주일 2026-12-17\n[공급받는자] 등록번호\t220-81-62517\n품명\t수량\t단가\t금액\n합판\t10\t24,000\t240,000\n합계 264,000',
    'purchase',
    '(주)새한목재',
    264000,
    1,
  ],
  [
    'words of a letter instead of labels',
    '대금 청구서\n[공급자] 보내는 사람\n[공급자] 누브라 사인\n[공급자] 220-81-62517\n[공급받는자] 받으시는 분\n[공급받는자] 참조은이비인후과\n[공급받는자] 원장님 귀하\n내용\t수량\t단가\t금액\n안개시트\t9\t32,000\t288,000\n공급가액 288,000\n세액 28,800\n합계 316,800',
    'sales',
    '참조은이비인후과',
    316800,
    1,
  ],
  [
    'an owner and his title behind the name of who is to sell',
    '발주서\n수신 : 새빛엘이디 문종철 사장님\n발신 : 누브라 사인\n발주일 : 2026. 12. 11.\n품목\t수량\t단가\t금액\nLED모듈\t300\t420\t126,000\n합계 138,600',
    'purchase',
    '새빛엘이디',
    138600,
    1,
  ],
  [
    "an order behind its writer's name, which calls the firm its supplier",
    '(주)오늘치킨본사\t구매발주서\nPO No.\tTC-261203-07\t발주일자\t2026-12-03\n공급업체\t누브라 사인\t납품기한\t2026-12-18\n담당자\t마케팅팀 엄다은\n품목\t발주수량\t단가\t공급가액\n배너\t40\t19,500\t780,000\n공급가액 합계 780,000\nVAT 78,000\n발주 총액 858,000',
    'sales',
    '(주)오늘치킨본사',
    858000,
    1,
  ],
  [
    'words for who gives and who gets it',
    '거래명세표\n받는분 온누리교회 (담당 집사님)\n드리는 곳\t누브라 사인 / 김누브 /220-81-62517\n합계금액 374,000원 (부가세 포함)\n내역\t수량\t단가\t공급가액\t부가세\n시트시공\t1\t340,000\t340,000\t34,000',
    'sales',
    '온누리교회',
    374000,
    1,
  ],
  [
    'an owner before a seal',
    '임대료청구서\n청구일: 2026년 12월 5일\n내역\t구분\t금액\n점포 월 임대료\t12월분\t850,000\n부가가치세\t85,000\n청구금액 합계\t935,000\n임대인 첨단하우징 탁영선)\n사업자등록번호 409-55-38120',
    'purchase',
    '첨단하우징',
    935000,
    1,
  ],
  [
    'its sum in words alone',
    '영 수 증\n금 액 : 일금 삼십이만원정\n내 역 : 간판 철거 인건비 2일 (160,000 × 2)\n2026년 12월 12일\n영수인 : 변상철\n누브라 사인 귀하',
    'purchase',
    '변상철',
    320000,
    1,
  ],
  [
    'what was and what will be billed beside its own sum',
    '기성청구서\n우진종합건설(주) 귀중\n구분\t금액(원)\t비율\n계약금액\t33,000,000\n전회까지 기성\t13,200,000\n금회 기성 청구액\t9,900,000\n잔여금액\t9,900,000\n금회 청구 내역 : 공급가액\t원 / 부가세 9000,000원\n2026년 12월 10일\n누브라 사인\n220-81-62517',
    'sales',
    '우진종합건설(주)',
    9900000,
    0,
  ],
  [
    "a school's order, whose office stands in brackets",
    '물품 구매 주문서\n주문기관: 광주신용초등학교 (행정실 062-570-1200)\n납품업체: 누브라 사인 귀하\n주문일자: 2026. 12. 2.\n연번\t품명\t규격\t수량\t단가\t금액\n1 교실명판\tA5 아크릴\t36\t14,000\t504,000\n합계\t554,400',
    'sales',
    '광주신용초등학교',
    554400,
    1,
  ],
  [
    'a writer beside the title, and the owner of an account',
    '한울전기통신\t공사대금 청구서\n받는곳: 누브라 사인\n청구일자: 2026년 12월 3일\n공사내역\t수량\t단가\t금액\n배선공사\t1\t1,250,000\t1,250,000\n합계 (부가세 별도)\t1,250,000\n부가세 125,000원 포함 입금액: 1,375,000원\n농협 351-0998-2210-03 주영광',
    'purchase',
    '한울전기통신',
    1375000,
    1,
  ],
  [
    'the holder of the account to which money was sent',
    '계좌이체 결과\n이체일자\t2026.12.14\n출금계좌\t광주은행 1107-021-3344**\n입금계좌\t351-0998-2210-03\n예금주\t한울전기통신\n이체금액\t1,542,200원\n내 통장 메모\t전기공사',
    'purchase',
    '한울전기통신',
    1542200,
  ],
  [
    "the slip of the firm's own card terminal",
    '신용카드 매출전표 (가맹점용)\n가맹점명 누브라 사인\n사업자번호 220-81-62517\n거래일시\t2026-12-12 15:40\n공급가액\t200,000\n부가세\t20,000\n합계\t220,000\n승인번호\t12093377',
    'sales',
    '',
    220000,
  ],
  [
    'a unit of money above its title',
    '(단위: 천원)\n견적서\n[공급받는자] 누브라 사인귀중\n항목\t수량\t단가\t금액\n컨트롤러\t4\t300\t1,200\n공급가액\t1,200\n부가세\t120\n합계\t1,320\n주)글로우네온 113-87-72460',
    'purchase',
    '(주)글로우네온',
    1320000,
    1,
  ],
  [
    'a greeting to its customer, signed by the firm',
    '거래명세서\n미소꽃집 사장님\n거래일자: 2026-12-07\n품목\t비고\t수량\t단가\t금액\n현관 매트\t로고 인쇄\t2\t95,000\t190,000\n합계 209,000\n감사합니다. 누브라 사인 드림 (02-571-8804)',
    'sales',
    '미소꽃집',
    209000,
    1,
  ],
  [
    'an owner above its business number',
    '누브라 사인 귀하\n일금 십오만원정 W150\n단, 사다리차 사용료 (용봉동 5층)\n위 금액을 영수함\n2026년 12월 11일\n번개사다리차 기승현\n409-77-88199',
    'purchase',
    '번개사다리차',
    150000,
  ],
  [
    'the fees of a network, which are due',
    'SK브로드밴드\n12월 이용요금 안내서\n누브라 사인 고객님\n기업인터넷\t38,000\n부가세\t3,800\n납부하실 금액\t41,800원\n납부기한\t2026.12.21',
    'giro',
    'SK브로드밴드',
    41800,
  ],
  [
    'a signature beside a number that was misread',
    '노무비 청구서\n누브라 사인 귀중\n직종\t기간\t인원\t단가\t금액\n보통인부\t12/8~12/9\t4\t165,000\t660,000\n부가세\t66,000\n청구합계\t726,000\n2026년 12월 10일\n바른인력개발 (4109-88-60163) 구본철( )',
    'purchase',
    '바른인력개발',
    726000,
    1,
  ],
  [
    'a utility behind its Latin name',
    'KEPCO 한국전력공사\t2026년 12월 청구서\n고객명 누브라 사인\t고객번호 0911223344\n당월요금\t98,700\n미납요금(11월)\t65,500\n납부하실 금액: 164,200\t납부기한 : 2027년 1월 5일',
    'giro',
    '한국전력공사',
    164200,
  ],
  [
    'its writer behind the title of an order',
    '발주서\t테라스커피(주)\n광주 동구 서석로 51\n공급업체 : 누브라 사인 귀중\n발주일 : 2026년 12월 3일\n품명\t수량\t단가\t금액\n메뉴보드\t3\t130,000\t390,000\nVAT\t39,000\n총계\t429,000',
    'sales',
    '테라스커피(주)',
    429000,
    1,
  ],
  [
    'the firm below what it offers, and a part of a seal',
    '견 적 서\n[공급자] 건명 옥상간판 철거\n[공급받는자] 대인시장상인회 회장님 귀하\n내용\t수량\t단가\t금액\n옥상 간판 철거\t1\t1,200,000\t1,200,000\n부가가치세\t120,000\n견적금액\t1,320,000\n누브라 사인\n대표 김누브)',
    'sales',
    '대인시장상인회',
    1320000,
    1,
  ],
  [
    'money from a customer, and the fee of the bank in a sum of both',
    '이체확인증\n이체일\t2026-12-15\n출금인\t청년다방 전대점\n받는분\t누브라 사인\n이체금액\t770,000원\n수수료\t500원\n합계\t770,500원\n하나은행',
    'sales',
    '청년다방 전대점',
    770000,
  ],
  [
    'copied chat messages of a known supplier',
    '[대한아크릴] [오전 9:12] 5T 투명 20장 820,000원 출고했습니다\n[대한아크릴] [오전 9:13] 부가세 별도입니다',
    'purchase',
    '대한아크릴',
    902000,
    1,
  ],
  [
    'a known supplier in a remark',
    '거래명세표\n상호: 태양상사\n현수막천 1 100,000 100,000\n비고: 대한아크릴 대납분\n합계 110,000',
    'purchase',
    '태양상사',
    110000,
    1,
  ],
  [
    "a supplier's quote to the firm",
    '견적서\n누브라 사인 귀중\n태양상사\nTEL 042-111-2222\n알루미늄바 10 12,000 120,000\n합계 132,000',
    'purchase',
    '태양상사',
    132000,
    1,
  ],
  [
    'a quote to the firm from nobody',
    '견적서\n누브라 사인 귀중\n알루미늄바 10 12,000 120,000\n합계 132,000',
    'purchase',
    '',
    132000,
    1,
  ],
  [
    "the firm's quote to a supplier",
    '견적서\n대한아크릴 귀중\n상호: 누브라 사인\n간판 1 1,000,000 1,000,000\n공급가액 1,000,000 부가세 100,000 합계금액 1,100,000',
    'sales',
    '대한아크릴',
    1100000,
    1,
  ],
  [
    "the firm's statement, both sides in columns",
    '거래명세서\n공급자\t공급받는자\n등록번호 220-81-62517\t등록번호 206-14-58825\n상호 누브라 사인\t상호 하늘카페\n성명 김누브\t성명 박하늘\n메뉴판 3 100,000 300,000\n합계 330,000',
    'sales',
    '하늘카페',
    330000,
    1,
  ],
  [
    'an invoice to the firm, both sides in columns',
    '세금계산서\n공급자\t공급받는자\n등록번호 617-20-84301\t등록번호 220-81-62517\n상호 태양상사\t상호 누브라 사인\n성명 유태양\t성명 김누브\n작성일자\t공급가액\t세액\n2026-12-20\t1,000,000\t100,000\n12 20 하늘카페 간판 자재 1 1,000,000 1,000,000 100,000',
    'purchase',
    '태양상사',
    1100000,
  ],
  [
    "the firm's statement, its sides marked",
    '거래명세표\n[공급자] 상호 누브라 사인\n[공급자] 220-81-62517\n[공급받는자] 상호 바다식당\n[공급받는자] 전화 041-222-3333\n품목명\t수량\t단가\t공급가액\n간판\t1\t500,000\t500,000\n합계\t500,000\t50,000',
    'sales',
    '바다식당',
    550000,
    1,
  ],
  [
    'a sum that is just called 계',
    '거래명세표\n상호 태양상사\n시트지 3 85,000 255,000\n배너 4 20,000 80,000\n계 335,000',
    'purchase',
    '태양상사',
    335000,
    2,
  ],
  [
    "an approval's number",
    '카드매출전표\n한솔식당\n승인금액 55,000원\n승인 55001234',
    'purchase',
    '한솔식당',
    55000,
  ],
  [
    'a discount among the rows',
    '견적서\n하늘카페 귀하\n누브라 사인\n간판 1 1,000,000 1,000,000\n할인 -100,000\n공급가액 900,000\n부가세 90,000\n합계 990,000',
    'sales',
    '하늘카페',
    990000,
    2,
  ],
  [
    'a discount of a tenth',
    '거래명세서\n상호 태양상사\n아크릴 10 110,000 1,100,000\n합계 1,100,000\n할인 110,000\n결제금액 990,000',
    'purchase',
    '태양상사',
    990000,
  ],
  [
    'shipping beside the VAT',
    '거래명세서\n상호 태양상사\n아크릴 10 10,000 100,000\n공급가액 100,000\n부가세 10,000\n배송비 3,000\n합계 113,000',
    'purchase',
    '태양상사',
    113000,
  ],
  [
    'shipping on an order without VAT',
    '주문상세내역\n판매자 태양상사\nLED 모듈 4 38,500원 154,000원\nSMPS 2 41,000원 82,000원\n상품합계 236,000원 배송비 3,000원\n총 결제금액 239,000원\n결제수단 신한카드 일시불',
    'purchase',
    '태양상사',
    239000,
  ],
  [
    'taxed and tax-free goods',
    '계산서\n상호 태양상사\n과세금액 100,000\n면세금액 50,000\n부가세 10,000\n합계 160,000',
    'purchase',
    '태양상사',
    160000,
  ],
  [
    'tax-free goods',
    '계산서\n상호 꽃마을\n화분 2 50,000 100,000\n공급가액 100,000\n합계 100,000\n(면세)',
    'purchase',
    '꽃마을',
    100000,
    1,
  ],
  [
    'what was owed before and is owed now',
    '거래명세표\n상호: 태양상사\n누브라 사인 귀하\n모듈 100 1,000 100,000\n전잔액 500,000\n공급가액 100,000 세액 10,000\n당일합계 110,000\n입금 200,000\n총잔액 410,000',
    'purchase',
    '태양상사',
    110000,
    1,
  ],
  [
    'a deposit',
    '견적서\n금강건설 귀중\n누브라 사인\n외벽간판 1 3,000,000 3,000,000\n합계 3,300,000\n계약금 1,000,000\n잔금 2,300,000',
    'sales',
    '금강건설',
    3300000,
    1,
  ],
  [
    'goods that are named like a label',
    '거래명세서\n상호 태양상사\n신한은행 간판 2 300,000 600,000\n전화번호 스티커 10 3,000 30,000\n공급가액 630,000\n부가세 63,000\n합계 693,000',
    'purchase',
    '태양상사',
    693000,
    2,
  ],
  [
    'two columns in one cell',
    '거래명세서\n상호 태양상사\n품목\t수량\t단가 금액\n현수막\t10\t20,000 200,000\n합계 220,000',
    'purchase',
    '태양상사',
    220000,
    1,
  ],
  [
    'no party at all',
    '거래명세서\n2026-12-01\n하늘카페 간판 1 300,000 300,000\n합계 330,000\n비고 대한아크릴',
    'purchase',
    '',
    330000,
    1,
  ],
  [
    "an account's holder",
    '거래명세서\n상호 태양상사\n시트 1 100,000 100,000\n합계 110,000\n입금계좌 국민은행 123-456-789012 대한아크릴',
    'purchase',
    '태양상사',
    110000,
    1,
  ],
  [
    'a site',
    '거래명세서\n공급자: 태양상사\n납품처: 하늘카페\n시트 1 100,000 100,000\n합계 110,000',
    'purchase',
    '태양상사',
    110000,
    1,
  ],
  [
    'rows that were not all read',
    '거래명세서\n상호: 태양상사\n시트 1 100,000 100,000\n공급가액 5,000,000\n부가세 500,000\n합계 5,500,000',
    'purchase',
    '태양상사',
    5500000,
    1,
  ],
  [
    'a phone number in place of a name',
    '거래명세서\nTEL 031-777-8888\n누브라 사인 귀하\n모듈 100 500 50,000\n합계 55,000',
    'purchase',
    '빛나엘이디',
    55000,
    1,
  ],
  [
    'the buyer first',
    '거래명세표\n공급받는자\n상호 누브라 사인\n등록번호 220-81-62517\n공급자\n상호 태양상사\n등록번호 617-20-84301\n시트 1 100,000 100,000\n합계 110,000',
    'purchase',
    '태양상사',
    110000,
    1,
  ],
  [
    'subtotals',
    '거래명세서\n상호: 태양상사\n시트 1 100,000 100,000\n소계 100,000\n아크릴 1 200,000 200,000\n소계 200,000\n합계 300,000\n부가세 30,000\n총합계 330,000',
    'purchase',
    '태양상사',
    330000,
    2,
  ],
  [
    'a fine that costs less at first',
    '주정차위반 과태료 사전통지서\n대전광역시 서구청\n과태료 금액 40,000원\n사전납부 시 32,000원\n납부기한 2027-01-20\n12가3456',
    'giro',
    '서구청',
    32000,
  ],
  [
    'an order to the firm',
    '발주서\n수신: 누브라 사인\n발주처: 금강건설\n간판 1 1,000,000 1,000,000\n합계 1,100,000',
    'sales',
    '금강건설',
    1100000,
    1,
  ],
  [
    'a misread name of the firm',
    '견적서\n누브러 싸인 귀하\n상호: 태양상사\n등록번호 617-20-84301\n시트 1 100,000 100,000\n합계 110,000',
    'purchase',
    '태양상사',
    110000,
    1,
  ],
  [
    'a misread supply',
    '거래명세서\n상호 태양상사\n시트 1 470,000 470,000\n공급가액 170,000\n부가세 47,000\n합계 517,000',
    'purchase',
    '태양상사',
    517000,
    1,
  ],
  [
    'won that are taken off in the end',
    '견적서\n하늘카페 귀하\n상호 누브라 사인\n간판 1 1,234,500 1,234,500\n공급가액 1,234,500\n부가세 123,450\n합계 1,357,950\n절사 -7,950\n최종금액 1,350,000',
    'sales',
    '하늘카페',
    1350000,
    2,
  ],
  [
    'a known name below the shop on top',
    '거래명세서\n태양상사\n대전 서구 둔산로 12\n하늘카페\n시트 1 100,000 100,000\n합계 110,000',
    'purchase',
    '태양상사',
    110000,
    1,
  ],
  [
    'what a till prints after its goods',
    '한마음마트\n305-11-22334\n생수 2L 6 1,000 6,000\n사과 1 17,000 17,000\n커피믹스 1 11,000 11,000\n면세물품 17,000\n과세물품 15,455\n부가세 1,545\n합계 34,000\n카드결제 34,000',
    'purchase',
    '한마음마트',
    34000,
    3,
  ],
  [
    'prices, and no sum per row',
    '거래명세표\n상호 남도판넬\n복합판넬 4T 15 38,000\n코너몰딩 10 6,500\n합계 635,000\n부가세 63,500\n총계 698,500',
    'purchase',
    '남도판넬',
    698500,
    2,
  ],
  [
    'the firm as the last of its labels',
    '거래처원장 (2026-12-01 ~ 2026-12-31)\n공급자: 태양상사\n거래처: 누브라 사인\n일자 적요 매출 입금 잔액\n12/03 아크릴 110,000 0 110,000\n12/10 포맥스 55,000 0 165,000\n12/20 통장입금 0 100,000 65,000\n합계 165,000 100,000 65,000',
    'purchase',
    '태양상사',
    0,
    0,
  ],
  [
    "a supplier's account, which lists what was booked already",
    '2026년 3월 거래내역\n거래처: 누브라 사인 귀하\n태양상사 135-00-24685\n일자 적요 매출 입금 잔액\n전기이월 1,200,000\n03/23 아크릴 5T 외 412,500 0 1,612,500\n03/25 아크릴 반품 -93,500 0 1,519,000\n월계 319,000 0\n청구잔액 1,519,000',
    'purchase',
    '태양상사',
    0,
    0,
  ],
  [
    'the writer of a fax',
    '발 주 서\n수 신 : 누브라 사인\n발 신 : 라임아울렛\n층별안내판 4 180,000 720,000\n합계 720,000 (VAT 별도)',
    'sales',
    '라임아울렛',
    792000,
    1,
  ],
  [
    "a customer's name in the title",
    '금강건설 발주서\n수신 누브라 사인\n현장: 둔산동 상가\n채널간판 1식 2,800,000\nVAT별도',
    'sales',
    '금강건설',
    3080000,
    1,
  ],
  [
    'an issuer other than the usual one',
    '미납통행료 납부 안내\n한밭민자고속도로(주)\n미납통행료 합계 12,400원\n납부기한 2027-01-20',
    'giro',
    '한밭민자고속도로(주)',
    12400,
  ],
  [
    'a due date where its amount might stand',
    '국민건강보험공단 12월분 고지\n건강보험료 312,400\n장기요양 40,450\n합계 352,850원 납기내 2027.1.10 납기후 357,000',
    'giro',
    '국민건강보험공단',
    352850,
  ],
  [
    'sums in thousands',
    '거래명세서 (단위: 천원)\n공급자 태양상사\n각관 40x40 30본 429\n공급가액 643\n세액 64\n합계 707\n전미수액 1,284',
    'purchase',
    '태양상사',
    707000,
    1,
  ],
  [
    "its writer's greeting",
    '사장님 안녕하세요 대한아크릴입니다\n투명아크릴 5T 4장 86,000 344,000\n합계 344,000 (부가세 별도)',
    'purchase',
    '대한아크릴',
    378400,
    1,
  ],
  [
    'both firms on one line',
    '거래명세서 (1/2)\n2026-12-03 동신페인트 누브라 사인 귀하\n수성페인트 4 45,000 180,000\n합계 198,000',
    'purchase',
    '동신페인트',
    198000,
    1,
  ],
  [
    'a department and a name behind its writer',
    '발주서\n수신: 누브라 사인 김누브 대표님\n발신: 주식회사 온담 구매팀 정유리\n칸막이 1식 2,300,000\n합계 2,300,000 (부가세 별도)',
    'sales',
    '주식회사 온담',
    2530000,
    1,
  ],
  [
    "a workman's own sum",
    '김철수 미장\n12월 17일~18일 2일\n일당 25만원 x 2 = 50만원\n현금 받음 김철수',
    'purchase',
    '김철수 미장',
    500000,
    1,
  ],
  [
    'a card payment that was taken back',
    '신용카드 매출전표(취소)\n가맹점명 다모아철물\n2026-12-15\n합계 -44,000\n승인번호 41112224',
    'purchase',
    '다모아철물',
    0,
    0,
  ],
  [
    'how to take a payment back',
    '다모아철물\n2026-12-15\n피스 1 44,000 44,000\n합계 44,000\n결제 취소시 영수증 지참\n승인번호 41112224',
    'purchase',
    '다모아철물',
    44000,
    1,
  ],
  [
    "an account's movements",
    '국민은행 거래내역\n거래일 적요 출금 입금 잔액\n2026-12-05 대성목재 880,000 0 4,540,000\n2026-12-10 한국전력 213,450 0 4,326,550',
    'purchase',
    '',
    0,
    0,
  ],
  [
    "a card's month, whose purchases were entered one by one",
    '태양카드 이용대금 명세서\n결제일 2027-01-14\n12/06 대성목재 550,000\n12/15 강변주유소 80,000\n이번달 결제금액 630,000원',
    'purchase',
    '',
    0,
    0,
  ],
  [
    'both sides read one after the other',
    '거래명세서\n공급자\n등록번호\n상호\n공급받는자\n등록번호\n상호\n617-20-84301\n태양상사\n220-81-62517\n누브라 사인\n시트지 12 23.500 282.000\n공급가액 282.000\n세액 28.200\n합계금액 310.200',
    'purchase',
    '태양상사',
    310200,
    1,
  ],
  [
    "the firm's own sale, its sides one after the other below their labels",
    '거래명세표\n공급자\t공급받는자\n등록번호 220-81-62517\n상호 누브라 사인\n등록번호 617-20-84301\n상호 이룸학원\n시트 4 50,000 200,000\n합계 200,000 20,000',
    'sales',
    '이룸학원',
    220000,
    1,
  ],
  [
    'the firm as its customer, spelt as a company',
    '태양상사 거래명세표\n거래처: 누브라사인(주)\n모듈 200 450 90,000\n소계 90,000\nVAT 9,000\n금일합계 99,000',
    'purchase',
    '태양상사',
    99000,
    1,
  ],
  [
    'a progress billing beside the price of the whole',
    '기성청구서 (2회)\n수신: 금강건설\n계약금액 33,000,000\n전회기성 11,000,000\n금회기성 9,900,000 (VAT포함)\n누계 20,900,000\n누브라 사인 대표 김누브',
    'sales',
    '금강건설',
    9900000,
  ],
  [
    'an old balance in its only sum',
    '거래명세서\n태양상사\n누브라 사인 귀하\n본드 4 11,000 44,000\n전잔 308,000\n입금 100,000\n합계 252,000',
    'purchase',
    '태양상사',
    44000,
    1,
  ],
  [
    'the letter O for 0',
    '신탄진셀프주유소\n2O26-12-18\n휘발유 3O.12 L 1,66O\n판매금액 50,OOO 원\n신한카드 일시불',
    'purchase',
    '신탄진셀프주유소',
    50000,
    1,
  ],
  [
    'a card payment that was taken back, by message',
    '[Web발신]\n[신한카드] 승인취소 김*룸님 33,000원 12/24 10:11 다모아철물',
    'purchase',
    '다모아철물',
    0,
    0,
  ],
  [
    'a toll that was paid at the gate',
    '한국도로공사\n대전TG 영수증\n2026-12-15 07:21\n통행료 2,300원\n카드 후불하이패스',
    'purchase',
    '한국도로공사',
    2300,
    1,
  ],
  [
    'a licence that a tax office has issued',
    '사업자등록증\n등록번호 : 135-00-24685\n법인명(단체명) : 주식회사 푸른숲\n대표자 : 윤푸름\n북대전세무서장',
    'purchase',
    '주식회사 푸른숲',
    0,
  ],
  [
    'a price and then the sum',
    '둔산동 목공 3일 했습니다\n일당 28만원씩 84만원이에요',
    'purchase',
    '',
    840000,
    1,
  ],
  [
    'litres of fuel',
    '오일뱅크 유성점\n상품명 단가 수량 금액\n경유 1,588 31.486 50,000\n합계 50,000\n현대카드 승인번호 00112233',
    'purchase',
    '오일뱅크 유성점',
    50000,
    1,
  ],
  [
    "the firm's own order",
    '발주서\n수신: 대한아크릴 귀중\n발주처: 누브라 사인\n아크릴 3 86,000 258,000\n합계 258,000 (VAT별도)',
    'purchase',
    '대한아크릴',
    283800,
    1,
  ],
  [
    'an order that names who is to sell',
    '발주서\n발주자 (주)세종 구매팀 박성민\n수주자 누브라 사인\n표지판 20 18,000 360,000\n공급가액 360,000\n부가세 36,000\n합계 396,000',
    'sales',
    '(주)세종',
    396000,
    1,
  ],
  [
    "a year's end balance",
    '거래잔액 확인서\n누브라 사인 귀중\n채권 잔액은 1,364,000원입니다\n대한아크릴',
    'purchase',
    '대한아크릴',
    0,
    0,
  ],
  [
    'a reminder of what is owed',
    '안녕하세요 대한아크릴입니다. 12월말 기준 미수금 308,000원 입금 부탁드립니다.',
    'purchase',
    '대한아크릴',
    0,
    0,
  ],
  [
    'spaces for commas, and its day in cells',
    '거래명세표\n상호 태양상사\n년 월 일\n26 12 22\n합판 10 24 500 245 000\n공급가액 245 000\n부가세 24 500\n합계 269 500',
    'purchase',
    '태양상사',
    269500,
    1,
  ],
  [
    'a bill with the part that stays with its payer',
    'CNCITY 도시가스 지로영수증(고객용)\n가스요금 31,200\n부가세 3,120\n청구금액 34,320원\n납부마감일 2026-12-31',
    'giro',
    '도시가스 요금청구',
    34320,
  ],
  [
    'who was paid, at the label of his name',
    '일용직 노임 지급명세서\n성명 최만수\n주민번호 660707-1******\n12/21~12/22 하늘카페 철거\n지급액 400,000원',
    'purchase',
    '최만수',
    400000,
  ],
  [
    'who has received the money, and what it was for above him',
    '영 수 증\n금 액 : 250,000원\n국민약국 간판 설치 인건비\n위 금액을 정히 영수합니다.\n영수자 : 김도현 (서명)',
    'purchase',
    '김도현',
    250000,
  ],
  [
    'a number in the cell beside a label',
    '일용근로자 노임 영수증\n현장명 국민약국\n근로일수\t3일\n성 명\t오세영\n지급액\t540,000',
    'purchase',
    '오세영',
    540000,
  ],
  [
    'the sides of a lease',
    '12월 임대료 청구서\n임차인 누브라 사인 귀하\n임대인 송정빌딩 (대표 최송정)\n공급가액 1,000,000\n부가세 100,000\n합계 1,100,000원',
    'purchase',
    '송정빌딩',
    1100000,
  ],
  [
    'the sides of a contract',
    '공사도급계약서\n공사명 : 약국 인테리어 공사\n발주자(갑) : 국민약국 대표 이국민\n수급인(을) : 누브라 사인 대표 김누브',
    'sales',
    '국민약국',
    0,
  ],
  [
    'its writer in brackets',
    '[Web발신]\n[송정빌딩] 12월분 임대료 1,100,000원 납부 부탁드립니다.',
    'purchase',
    '송정빌딩',
    1100000,
  ],
  [
    'its writer below the rows',
    '납 품 서\n누브라 사인 귀중\n현장명 : 국민약국\n강화유리 10T\t4\t90,000\t360,000\n부가세 36,000\n합계 396,000\n대덕유리 (인)\n인수자 김누브',
    'purchase',
    '대덕유리',
    396000,
    1,
  ],
  [
    'a phone number beside its writer, and a site for its title',
    '청구서\n하늘카페 현장\n시트지 1 350,000 350,000\n합계 350,000\n이정호 010-3344-5566',
    'purchase',
    '이정호',
    350000,
    1,
  ],
  [
    'a balance beside who has paid',
    '[Web발신]\n농협 입금1,650,000원\n12/29 11:02 352-****-1234-12\n행운마트 잔액3,456,000원',
    'sales',
    '행운마트',
    1650000,
  ],
  [
    'a number and an owner behind the supplier',
    '세금계산서\n공급자: 대왕스카이 (305-22-81234) 대표 조성환\n공급받는자: 누브라 사인 (220-81-62517)\n공급가액 350,000 세액 35,000 합계금액 385,000',
    'purchase',
    '대왕스카이',
    385000,
  ],
  [
    'its sides in a sentence',
    '간판 제작 계약서\n행복요양원(이하 "갑"이라 한다)과 누브라 사인(이하 "을"이라 한다)은 다음과 같이 계약한다.',
    'purchase',
    '행복요양원',
    0,
  ],
  [
    "a card's number behind its approval",
    '[Web발신]\n[삼성카드]승인 1234\n김*브\n27,900원 일시불\n12/28 09:01 다모아\n누적 512,000원',
    'purchase',
    '다모아',
    27900,
  ],
  [
    'labels whose letters stand apart',
    '세 금 계 산 서\n공 급 자\t공 급 받 는 자\n상 호 대림상사\t상 호 누브라 사인\n공급가액 100,000 세액 10,000\n합계금액 110,000',
    'purchase',
    '대림상사',
    110000,
  ],
  [
    'its writer in a greeting',
    '[Web발신]\n안녕하세요. 둔산상가번영회입니다. 간판 조명 전기료 55,000원 납부 바랍니다.',
    'purchase',
    '둔산상가번영회',
    55000,
  ],
  [
    'who claims the money, with his own number',
    '용역비 청구서\n누브라 사인 대표 귀하\n청구인: 홍길순 (850505-2******)\n용역비 500,000원',
    'purchase',
    '홍길순',
    500000,
  ],
  [
    'tax that was withheld from a fee',
    '원천징수영수증\n소득자 성명: 박상훈\n지급일: 2026-12-28\n용역대가 1,000,000\n원천징수 3.3% 33,000\n실지급액 967,000',
    'purchase',
    '박상훈',
    1000000,
    1,
  ],
  [
    'what is taken off a wage',
    '급여명세서\n성명: 최민호\n기본급 2,800,000\n식대 400,000\n지급합계 3,200,000\n국민연금 135,000\n건강보험 106,350\n소득세 108,780\n공제합계 350,130\n실수령액 2,849,870',
    'purchase',
    '최민호',
    3200000,
    2,
  ],
  [
    'its rows and then the sum with VAT',
    '안녕하세요\n전면간판 1,000,000원\n철거 200,000원\n부가세 포함 1,320,000원입니다',
    'purchase',
    '',
    1320000,
    2,
  ],
  [
    'a price that was lowered in the end',
    '한빛레이저\n타공판 5장 75만원\n절곡비 12만원\n합계 87만원인데 80만원에 해드릴게요 부가세 별도',
    'purchase',
    '한빛레이저',
    880000,
    2,
  ],
  [
    "a bank's message in one line, and the bank a known party",
    '[신한은행] 12/29 15:40 110-***-123456 출금 660,000 세움금속 잔액 1,233,000',
    'purchase',
    '세움금속',
    660000,
  ],
  [
    'a card payment that was refused',
    '[삼성카드] 승인거절 홍*동님 330,000원 12/29 11:00 하이마트 한도초과',
    'purchase',
    '하이마트',
    0,
  ],
  [
    'its writer behind the last sentence, and goods above their price',
    '현수막 3장\n부가세 별도 120,000원입니다 진영광고',
    'purchase',
    '진영광고',
    132000,
  ],
  [
    'a won sign that was read as a digit of its supply',
    '카페온\n305-11-22334\n아메리카노 2 3,500 7,000\n공급가액 66,364\n부가세 636\n신용카드 7,000\n승인번호 30294417',
    'purchase',
    '카페온',
    7000,
    1,
  ],
  [
    'wages, on a receipt',
    '영수증\n누브라 사인 귀하\n금액 : 760,000원\n내역 : 타일공사 노무비\n영수인 : 박상철 (서명)',
    'purchase',
    '박상철',
    760000,
  ],
  [
    'prices of which nothing was bought',
    '제품 단가표\n태양상사\nTEL 042-111-2222\n시트지 8,500원\n아크릴 86,000원',
    'purchase',
    '태양상사',
    0,
    0,
  ],
  [
    'who has sent money, and who has received it',
    '입금확인증\n보내는분 바다식당\n입금계좌 예금주 누브라 사인\n이체금액 330,000원\n수수료 500원',
    'sales',
    '바다식당',
    330000,
    0,
  ],
])('a paper with %s', (_, text, side, party, total, rows) => {
  // The first column only fills the title of the test, hence the unused parameter. The other
  // columns are the text, the side, the party, the total and, where it matters, the number of
  // rows. The same context serves the whole table, so a row can differ from its neighbour by a
  // single line of the paper, such as a remark, a site or the holder of an account that must not
  // be taken for the party.
  const doc = parseKoreanReceiptText(text, context);
  // Totals are in won and hold the VAT even where the paper keeps it apart: 720,000 with "VAT 별도"
  // is expected as 792,000. Under "단위: 천원" a printed 1,320 counts as 1,320,000. Old debts stay
  // out: 44,000 of goods, 308,000 owed before and 100,000 paid give the printed 252,000, yet
  // 44,000 is expected. Fees and wages count before deductions, so 1,000,000 stays although 33,000
  // was withheld. Statements of account, price lists and payments that were taken back or refused
  // come to 0.
  expect([sideOf(doc), doc.vendorName, doc.totalAmount]).toEqual([side, party, total]);
  // The comparison is with undefined and not a test for truth, because 0 is a real expectation: an
  // account statement or a list of prices must give no rows at all. A paper without a sixth column
  // leaves its rows unchecked. Reductions count as rows, subtotals do not: 1,234,500 plus 123,450
  // VAT less 7,950 gives 1,350,000 from two rows, whereas two goods with a 소계 below each are still
  // two.
  if (rows !== undefined) expect(doc.items).toHaveLength(rows);
});

/**
 * Neither of these two names is the firm or stands in the lists of the context, so the paper is a
 * deal between strangers, and nothing on it can tell which of them the firm has to do with.
 */
const OTHERS = '공급자 상호 태양상사\n공급받는자 상호 한솔문구';
// The last two columns are the doubt about the party and the doubt about the side, and they are
// independent. The party is in doubt just where both sides are labelled and neither is the firm.
// The side is in doubt in those rows too, but also where a mere customer seems to sell, where a
// note about a debt names no known supplier, or where two firms stand under 상호 without a word on
// who has sold. A till's approval number beside a customer's name leaves no doubt.
test.each([
  ['a paper between two others', OTHERS, true, true],
  [
    'a known supplier who has sold to another number',
    '공급자 상호 대한아크릴\n공급받는자 상호 한솔문구\n등록번호 617-20-84301',
    true,
    true,
  ],
  ['a customer who has never sold anything', '상호: 하늘카페', false, true],
  [
    'the same at a label that may be misread',
    '공급자 상호 하늘카페\n공급받는자 상호 누브라 사인',
    false,
    true,
  ],
  ['a note about a debt', '하늘카페 외상', false, true],
  ["a stranger's debt, or the firm's", '새한분식 외상', false, true],
  ["the firm's debt to a supplier", '대한아크릴 외상', false, false],
  ["a customer's till", '하늘카페\n승인번호 00112233', false, false],
  ["the firm's own card terminal", '가맹점명 누브라 사인\n승인번호 40112233', false, false],
  ['a supplier at a label', '상호: 태양상사', false, false],
  [
    "a form's line that was read as a letter",
    '거래명세표\n공급자\n상호\tㅇ 태양상사\n공급받는자\n상호\t누브라 사인',
    false,
    false,
  ],
  [
    'two firms, and no label that says who has sold',
    '거래명세표\n상호\t태양상사\n상호\t누브라 사인',
    false,
    true,
  ],
])('the doubts that are left by %s', (_, head, party, side) => {
  // Every head gets the same goods and the same sum, 100,000 and with a tenth of VAT 110,000, so a
  // difference in the doubts can come only from the head.
  const text = `${head}\n시트지 1 100,000 100,000\n합계 110,000`;
  // Both doubts are read from one parse of the paper, since the parser settles them together with
  // the party and the side.
  const { isPartyInDoubt, isSideInDoubt } = parseKoreanReceiptText(text, context);
  // Boolean is needed because toEqual tells undefined from false: a flag that the parser leaves
  // unset counts here as no doubt. Tests further down that compare these flags directly are
  // stricter and ask for the value itself.
  expect({ party: Boolean(isPartyInDoubt), side: Boolean(isSideInDoubt) }).toEqual({ party, side });
});

// A business number is strong evidence of who a party is, but only for the block in which it
// stands. Here the number of a known supplier is printed below 공급받는자, so it must not replace the
// name at 공급자. One of the two names is in the list of suppliers and the other is not, because the
// label has to hold in both cases.
test.each(['대림창호', '대한아크릴'])("%s holds over a known number, which is the customer's", (name) => {
  // The supplier with this number is added to a copy of the list. Pushing it onto context.vendors
  // would leave it there for the tests that follow, where it could match other papers.
  const vendors = [...context.vendors, vendor('삼성조명', { bizNumber: '123-45-67890' })];
  const text = `거래명세표\n공급자 ${name}\n공급받는자 누브라 사인\n등록번호 123-45-67890\n창호 2 450,000 900,000\n합계 990,000`;
  // The firm's own number is overridden, so the parser cannot explain the printed number by
  // comparing it with the firm's. What remains is the clash that the test is about: the number
  // points to a known supplier and the label to another name.
  const firm = { ...context.firm, bizNo: '' };
  // The spread of context comes first and the changed firm and vendors after it; the other way
  // round the shared values would win and the clash would vanish. Clients and today stay as they
  // are.
  expect(parseKoreanReceiptText(text, { ...context, firm, vendors }).vendorName).toBe(name);
});

// A notice of a fine often prints several days, and taking the wrong one as the due date would
// make the bill look overdue or due too early.
test('the day of an offence is not the one until which its fine is to be paid', () => {
  // The text holds two traps and no label of a due date. The day of the offence follows 위반일시, and
  // the number for electronic payment contains the word 납부 and ends in digits with dashes that
  // resemble a year and a month.
  const text =
    '주정차위반 과태료 사전통지서\n성동구청\n위반일시 2026-12-09 14:11\n과태료 금액 40,000원\n전자납부번호 11200-3-26-12';
  expect(parseKoreanReceiptText(text, context).dueDate).toBe('');
});

// Rows are then one cell shorter than the heading, so counting cells from the left would put the
// price under the quantity. The arithmetic of the row shows what is missing.
test('where a quantity was not read, the printed price and amount of its row tell it', () => {
  // Each row has four cells under five headings. 132,000 / 13,200 gives 10 and 39,600 / 3,300
  // gives 12, and both amounts together are the printed 171,600. The figures in the cells 3T and
  // 20mm are sizes, and a reader that takes the first number after the name would return 3 and 20.
  const text =
    '거래명세표\n상호\t태양상사\n품명\t규격\t수량\t단가\t금액\n포맥스\t3T\t13,200\t132,000\n양면테이프\t20mm\t3,300\t39,600\n합계\t171,600';
  // An array in toMatchObject has to agree in length, so this also proves that the sum line did
  // not become a third row. Fields of a row that are not listed here may hold anything.
  expect(parseKoreanReceiptText(text, context).items).toMatchObject([
    { qty: 10, unitPrice: 13_200 },
    { qty: 12, unitPrice: 3_300 },
  ]);
});

// Two syllables of the printed name differ from the client's, while the number was read right. The
// name from the list is to win over what is printed, so that the paper is booked on the client it
// belongs to and no second one is made up.
test('a customer whose name was misread is known by the number beside it', () => {
  const text =
    '거래명세표\n공급자 상호 누브라 사인\n공급받는자 상호 하눌까패\n등록번호 206-14-58825\n간판 1 500,000 500,000\n합계 550,000';
  // The clients of the shared context would not do, as this test turns on the number. The
  // replacement has the same name with the number that the paper prints.
  const clients = [{ name: '하늘카페', bizNumber: '206-14-58825' }];
  expect(parseKoreanReceiptText(text, { ...context, clients }).vendorName).toBe('하늘카페');
});

// The paper has two blocks of 등록번호 and 상호 without saying which is the seller. Since the firm's
// name is misread, only its number shows that the first block is its own, and with the block go
// the owner and the address that stand in it.
test('the firm’s own data on a paper that leaves the sides open is never the customer’s, however its name was read', () => {
  // The second block gives a number and a name and nothing more. A parser that fills the gaps from
  // anywhere on the page would hand the customer the firm's owner or street, because those are the
  // only ones printed.
  const text =
    '거래명세서\n등록번호\t220-81-62517\n상호\t누부라 씨인\t성명\t김누브\n주소\t서울 중구 을지로 120\n등록번호\t201-11-22336\n상호\t하늘카페\n품목\t수량\t단가\t금액\n현수막\t2\t50,000\t100,000\n합계 110,000';
  // Name and number must come from the second block together. The two fields below them guard
  // against a mix, in which the right customer is saved with data that belong to the firm.
  expect(parseKoreanReceiptText(text, context)).toMatchObject({
    vendorName: '하늘카페',
    bizNumber: '201-11-22336',
    ceoName: '',
    address: '',
  });
});

// This is a request for a quote, written as a sentence, with an amount that nobody has charged
// yet.
test("a customer's budget is no purchase, and no price", () => {
  // 50만원 means 500,000, which the parser does read as money in other messages. Here the words
  // around it make it a budget, so the amount must not end up in the total.
  const text = '예산 50만원 정도로 생각하고 있어요. 하늘카페 판교점 간판 견적 부탁드립니다.';
  const { totalAmount, isSideInDoubt } = parseKoreanReceiptText(text, context);
  // The side has to be flagged as open, and with the value true itself, since toEqual is applied
  // to the raw flag. The user is then asked instead of getting a purchase that never took place.
  expect([totalAmount, isSideInDoubt]).toEqual([0, true]);
});

// The second column is what the warning must mention. 100,000 and 10,000 make 110,000 and not
// 150,000, so the odd total is named. In the third row the printed sums agree, 5,000,000 plus
// 500,000 being 5,500,000, but the only row comes to 100,000. In the fourth the addition is right
// as well, yet the VAT is ten times the supply and breaks the rate of 10%. The last row agrees in
// every way and must raise nothing.
test.each([
  ['공급가액 100,000\n부가세 10,000\n합계 150,000', '150,000'],
  ['공급가액 100,000\n합계 150,000', '150,000'],
  ['시트 1 100,000 100,000\n공급가액 5,000,000\n부가세 500,000\n합계 5,500,000', '100,000'],
  ['공급가액 10,000\n부가세 100,000\n합계 110,000', '10%'],
  ['시트 1 100,000 100,000\n공급가액 100,000\n부가세 10,000\n합계 110,000', ''],
])('sums that disagree are named: %s', (text, named) => {
  // The title and the seller are put in front so that the sums stand on an ordinary purchase. The
  // texts go through the parser first, so the parser must pass on figures that disagree instead of
  // quietly mending them.
  const doubt = doubtOf(parseKoreanReceiptText(`거래명세서\n상호: 태양상사\n${text}`, context));
  // This tells a paper with a doubt from one without, and it is the check that counts for the last
  // row of the table. The next one looks at the wording.
  expect(Boolean(doubt)).toBe(Boolean(named));
  expect(doubt).toContain(named);
});

// The columns after the text are the side, the hint about payment and whether the paper is itself
// a transfer. A request such as "입금 부탁드립니다" is no payment, although it has the word 입금 and an
// account. Nor is a part of the sum: of 121,000 the customer has paid 50,000 and owes 71,000, so
// no hint is expected, and the remark on card fees must not turn it into a card payment. With
// 10,000 in cash for 4,000 and 6,000 in change, the paper is paid in cash.
test.each<[string, string, OcrParsedDocument['payStatusHint'], boolean]>([
  [
    '[Web발신]\n[KB]12/22 14:02\n123401**890\n하늘카페\n전자금융입금\n2,530,000\n잔액 11,204,550',
    'sales',
    'paid_transfer',
    true,
  ],
  ['이체확인증\n2026-12-21\n받는분 빛나엘이디\n이체금액 1,096,700원', 'purchase', 'paid_transfer', true],
  ['카카오뱅크\n최민수님에게\n300,000원을 보냈어요', 'purchase', 'paid_transfer', true],
  [
    '안녕하세요 대한아크릴입니다\n자재대 506,440원 입금 부탁드립니다\n농협 301-0123-4567-11',
    'purchase',
    undefined,
    false,
  ],
  [
    '거래명세표\n상호 태양상사\n합계 121,000\n금일입금 50,000\n잔액 71,000\n카드결제시 수수료 별도',
    'purchase',
    undefined,
    false,
  ],
  ['둔산공영주차장\n주차요금 6,000원\n신용카드 승인 30214455', 'purchase', 'paid_card', false],
  [
    '다모아철물\n테이프 2 2,000 4,000\n합계 4,000\n현금 10,000\n거스름돈 6,000',
    'purchase',
    'paid_cash',
    false,
  ],
])('money that has gone already: %s', (text, side, paid, isTransfer) => {
  // Side, hint and transfer come from the same parse and belong together: the same words about
  // money that has moved mean a sale when it came in and a purchase when it went out.
  const doc = parseKoreanReceiptText(text, context);
  // An undefined hint in the table is a statement of its own, namely that the paper does not say
  // whether it was paid. isTransfer is compared as it is, so the parser has to return a real false
  // and may not leave the field out.
  expect([sideOf(doc), doc.payStatusHint, doc.isTransfer]).toEqual([side, paid, isTransfer]);
});

// Korean invoices close with a line in which 영수 says that the money was received and 청구 that it is
// asked for. Where both words are printed, the mark decides: a filled box, or an O or V in the
// brackets. Without any mark the pair counts as unpaid, which is the careful choice, since a bill
// wrongly taken as paid would be forgotten.
test.each([
  ['(영수)', 'paid_cash'],
  ['영수', 'paid_cash'],
  ['(청구)', 'unpaid'],
  ['영수/청구', 'unpaid'],
  ['■영수 □청구', 'paid_cash'],
  ['□영수 ■청구', 'unpaid'],
  ['영수(O) 청구( )', 'paid_cash'],
  ['영수( ) 청구(V)', 'unpaid'],
])('an invoice that ends with "이 금액을 %s 함" is %s', (act, status) => {
  // The headings 현금 and 외상미수금 stand in every one of these texts with no amount of their own, while
  // the expected status changes from row to row. So it must come from the closing line, and not
  // from the mere presence of a word for cash or for credit.
  const text = `세금계산서\n공급자\t상호\t태양상사\n합계금액\t현금\t외상미수금\t이 금액을 ${act} 함\n121,000`;
  expect(parseKoreanReceiptText(text, context).payStatusHint).toBe(status);
});

// The title weighs on what the end of a slip means. 영 수 증 makes a slip paid even where "영수(청구)"
// below is unmarked, and even with letters set apart. A cash line on a slip without a title means
// paid, but the same line below 거래명세표 or 납품서 leaves the status open. Credit goes first: 20,000 in
// cash and 3,100 on credit cover the 23,100, and the slip is unpaid because a part is still owed.
test.each([
  ['간 이 영 수 증', '', 'paid_cash'],
  ['No. 12\t영 수 증\t(공급받는자용)', '위 금액을 영수(청구)함', 'paid_cash'],
  ['', '현금 23,100', 'paid_cash'],
  ['', '신한카드 23,100원', 'paid_card'],
  ['영수증', '외상', 'unpaid'],
  ['', '현금 20,000\n외상 3,100', 'unpaid'],
  ['거래명세표', '현금 23,100', undefined],
  ['납품서', '현금 23,100', undefined],
])('a slip that begins with "%s" and ends with "%s" is %s', (title, end, status) => {
  // Goods and sum stay the same, 20,000 plus 3,100 being 23,100, so the payment lines in the table
  // can match the sum in full or in part. With no title the text starts with an empty line, which
  // must not disturb the reading of the shop's name and the rest.
  const text = `${title}\n대성철물\n2027-01-02\n각관 2 10,000 20,000\n피스 1 3,100 3,100\n합계 23,100\n${end}`;
  expect(parseKoreanReceiptText(text, context).payStatusHint).toBe(status);
});

// Engines lose the dots of a date or turn them into commas. That is risky because a space may also
// stand for a lost comma in an amount: another paper above has 245 000 for 245,000. Here the same
// kind of gap separates year, month and day.
test.each(['2027 1 2', '2027 1. 2', '2027. 1 2', '2027, 1 2'])('%s is a day, and no sum', (day) => {
  // The day stands alone below a row of headings, one of which is 공급대가총액, and the amount follows
  // on a line of its own. A reader that fills the headings from left to right, line by line, could
  // take the figures of the day for the total.
  const text = `영수증\n대성철물\n작성년월일\t공급대가총액\t비고\n${day}\n35,000\n각관\t\t35,000`;
  // Both fields are checked at once, because the mistake would show in either: the day might be
  // missing, or its digits might have become the sum.
  expect(parseKoreanReceiptText(text, context)).toMatchObject({ date: '2027-01-02', totalAmount: 35_000 });
});

// The two endings share the same haggling, so only the last lines decide. An offer is not yet a
// deal; the customer's answer makes it one or ends it.
test.each([
  ['나: 80만원에 해드릴게요\n하늘카페: 네 진행해주세요', 800_000],
  ['나: 80만원에 해드릴게요\n하늘카페: 죄송해요 취소할게요', 0],
])('of a chat holds what both sides have agreed on: %s', (end, total) => {
  // First 88만원 is named, then the customer asks for 80만원, and the ending brings the reply. With
  // consent the total is 800,000, and neither 880,000 nor the sum of the offers. After the
  // cancellation no amount may remain, though three are still in the text.
  const text = `하늘카페: 어닝 얼마예요\n나: 88만원입니다\n하늘카페: 80만원에 안될까요\n${end}`;
  const { totalAmount, isSideInDoubt } = parseKoreanReceiptText(text, context);
  // The side stays open even when the price is settled, since a chat has no labels for who sells.
  // The flag is expected to be true in both endings.
  expect([totalAmount, isSideInDoubt]).toEqual([total, true]);
});

// Replacing a printed name by a known one is only right when both mean the same firm. A wrong
// match would book the paper on somebody else without anyone noticing, whereas a name left as
// printed can still be put right by the user.
test('more or less than a known name stays as it is printed, for the user to say whose it is', () => {
  // The label 상호 makes the name the clear party of the paper, and goods and sums are constant.
  // What comes back therefore shows only how this name is compared with the known ones.
  const readParty = (name: string) =>
    parseKoreanReceiptText(`거래명세서\n상호: ${name}\n시트지 1 100,000 100,000\n합계 110,000`, context);
  // These come close to a known supplier without being it: a branch in brackets, a digit at the
  // end, another legal form, (유) in place of (주), and a name that is just the start of a longer
  // one. A comparison by "contains" or "begins with" would wrongly join several of them.
  for (const name of ['대한아크릴(신대방)', '대한아크릴2', '(유)가나자재', '대한'])
    expect(readParty(name)).toMatchObject({ vendorName: name });
  // Only the mark of the company differs here: it is missing, followed by a space, or written as
  // the single sign ㈜ behind the name. These do mean the same firm, so the spelling from the list
  // is returned, and matchedPurchaseVendor must say that it was found there.
  for (const name of ['가나자재', '(주) 가나자재', '가나자재㈜'])
    expect(readParty(name)).toMatchObject({
      vendorName: '(주)가나자재',
      matchedPurchaseVendor: '(주)가나자재',
    });
});

// Words like 납부기한, 과태료, 도시가스 or the name of a road authority are typical of public bills, but they
// also turn up in goods, sites and customers of ordinary papers. A sign that reads "과태료 안내판" is
// something the firm sells. The last rows are the counterpart: dues, tolls and building fees that
// must still be 'giro', so loosening or tightening the rule shows up on one side or the other.
test.each([
  [
    'purchase',
    '청구서\n누브라 사인 귀하\n인건비 2 250,000 500,000\n합계 550,000\n납부기한 2027-01-10\n대흥도장 (인)',
  ],
  [
    'purchase',
    '납품서\n누브라 사인 귀중\n현장명 한빛도시가스 사옥\n강화유리 4 90,000 360,000\n합계 396,000\n대덕유리 (인)',
  ],
  [
    'sales',
    '발주서\n수신 누브라 사인\n발신 한국도로공사 성남지사\n하이패스 안내표지 4 250,000 1,000,000\n합계 1,100,000',
  ],
  ['sales', '견적서\n성동경찰서 귀중\n누브라 사인\n교통 과태료 안내판 2 150,000 300,000\n합계 330,000'],
  [
    'sales',
    '청구서\n금강건설 귀중\n안내판 2 50,000 100,000\n합계 110,000\n납부기한 2027-01-15\n누브라 사인 대표 김누브 (인)',
  ],
  ['giro', '협회비 납부 안내\n한국옥외광고협회 성동지부\n2027년 회비 120,000원\n계좌 농협 301-0000-1234-11'],
  ['giro', '[한국도로공사] 12가3456 차량 미납 4,800원 납부기한 12/31'],
  // The building is a client, too.
  ['giro', '12월분 관리비 고지서\n금강건설\t203호 누브라 사인\n납기내 금액\t287,450원\n납부기한 2026-12-31'],
])('a paper is a public notice by its form, and not for a word in it: %s, %s', (side, text) => {
  // Only the side is compared. Party and total of such papers are covered by the other tables, so
  // a failure here points to the sorting into public and private papers.
  expect(sideOf(parseKoreanReceiptText(text, context))).toBe(side);
});

// The columns are those of the first table without the count of rows. Most of these papers have a
// flaw of reading or an unusual place for the party: at the foot beside a seal, in the cell next
// to the addressee, above its own number or after an account.
test.each<[string, string, string, string, number]>([
  [
    "an order's title that was read as a label",
    '발주자\n2026-12-16\n누브라 사인 귀중\n등록번호\t123-91-62030\n상호\t미래학원\n안내판 2 50,000 100,000\n합계 110,000',
    'sales',
    '미래학원',
    110_000,
  ],
  [
    'a misread title behind other words',
    '도시가스 요금 겅구서\n삼천리도시가스\n청구금액\t88,210원\n납부기한 2026년 12월 31일',
    'giro',
    '삼천리도시가스',
    88_210,
  ],
  [
    'the lower half of a page, which names only who is to be paid',
    '안내판 2 50,000 100,000\n합계금액 110,000원\n입금계좌 기업은행 049-031822-04-017 (주)가나자재',
    'purchase',
    '(주)가나자재',
    110_000,
  ],
  [
    'the battery above a screen',
    '2:41\tLTE 6839%\n이용내역 상세\n안양주유소\n77,000원\n승인번호\t55120983\n공급가액\t70,000원\n부가세\t7,000원',
    'purchase',
    '안양주유소',
    77_000,
  ],
  [
    'the VAT that a sum holds',
    '명가설렁탕\n설렁탕\t4 48,000\n합계\t48,000\n부가세포함\t4,364\n농협카드\t48,000\n승인번호\t11408830',
    'purchase',
    '명가설렁탕',
    48_000,
  ],
  [
    'whoever signs at the foot, behind whose owner more cells stand',
    '거래명세서\n거래처명\t: 누브라 사인\n벽돌타일\t180\t850\t153,000\n합계 168,300\n모던타일상사 대표 여운택\t사업자번호 137-26-44106',
    'purchase',
    '모던타일상사',
    168_300,
  ],
  [
    'an owner in the cell before his seal',
    '견적서\n누브라 사인 귀하\n상호\n안양인쇄문화사\t성명\t국영수 (인)\n봉투 인쇄\t1,000\t95\t95,000\n합계 104,500',
    'purchase',
    '안양인쇄문화사',
    104_500,
  ],
  [
    'a supplier beside its addressee',
    '거래명세서\n누브라 사인 귀하\t(주)가나자재 TEL 031-469-2200)\n톱날\t3\t38,000\t114,000\n합계 125,400',
    'purchase',
    '(주)가나자재',
    125_400,
  ],
  [
    'the shop above the holder of its account',
    '청구서\n누브라 사인 귀하\n전기공사 380,000\n합계 418,000원\n국민 284702-04-118834 김덕수\n대한전업사 138-04-99179',
    'purchase',
    '대한전업사',
    418_000,
  ],
  [
    'a day in the same cell as its addressee',
    '간이 거래명세서\n2026.12.8누브라 사인 귀하\n만물앵글 /138-08-33554 / 노상구\n앵글선반\t3\t87,000\t261,000\n합계 287,100',
    'purchase',
    '만물앵글',
    287_100,
  ],
  [
    'an account without dashes',
    '신화철재\n-851,400원\n거래유형\t이체\n받는 분\t신화철재\n받는 계좌\t04903182204017\n거래 후 잔액\t12,408,220원',
    'purchase',
    '신화철재',
    851_400,
  ],
  [
    "a firm's rent, whose VAT counts",
    '렌탈료 청구서\n오피스렌탈 1588-2299\n고객명\t누브라 사인\t사업자번호\t214-88-00913\n항목\t수량\t공급가액\t부가세\t합계\n복합기 임대료\t1\t88,000\t8,800\t96,800\n청구금액 96,800원',
    'purchase',
    '오피스렌탈',
    96_800,
  ],
  [
    'a sum whose first comma was lost',
    '거래명세표\n상호 태양상사\n간판\t1\t2,470,000\t2,470,000\n합계금액 2717,000원',
    'purchase',
    '태양상사',
    2_717_000,
  ],
  [
    'who has paid, below what a screen shows on top',
    '브므\n1,273,800원\n보낸 사람\t하늘카페\n입금일시\t2026.12.15 10:42\n거래 후 잔액\t8,220,410원',
    'sales',
    '하늘카페',
    1_273_800,
  ],
  [
    'who has signed above his number',
    '납품서\n누브라 사인 귀하\n받침대\t4\t65,000\t260,000\n합계 286,000\n태성용접 김태성\n138-04-02295',
    'purchase',
    '태성용접',
    286_000,
  ],
  [
    'a firm at the foot, behind a wide space and before its owner',
    '청구서\n누브라 사인 귀중\n천막 교체\t1\t520,000\t520,000\n합계 572,000\n대양천막 _138-09-00889\t대표 조대양',
    'purchase',
    '대양천막',
    572_000,
  ],
  [
    'a colon that was misread',
    '발주서\n수신 : 누브라 사인\n발신 ; 평촌아카데미 (138-22-99815)\n안내사인\t12\t45,000\t540,000\n합계 594,000',
    'sales',
    '평촌아카데미',
    594_000,
  ],
  [
    'a payee beside the sum that he gets',
    '계좌이체 결과 확인증\n출금계좌번호\t123401-04-556677\n입금은행\t하나은행\n받는분\t(주)가나자재\t이체금액\t706,200원',
    'purchase',
    '(주)가나자재',
    706_200,
  ],
  [
    'a bank that tells of a payment',
    '12월 16일 수요일\n국민은행 입금\n2,090,000원\n12/16 11:02\n제일부동산\n잔액 10,310,410원',
    'sales',
    '제일부동산',
    2_090_000,
  ],
  [
    'a waterworks above the number of its customer',
    '수도요금 납입고지서\n안양시 상하수도사업소장\n수용가번호 0412281\n납기내금액\t27,310원\n납부기한 2027.1.5',
    'giro',
    '안양시 상하수도사업소',
    27_310,
  ],
  [
    'a letter that orders',
    '안양시립도서관\n수신자 누브라 사인 대표\n제목 게시대 제작\n아래와 같이 발주하오니 납품하여 주시기 바랍니다.\n게시대\t2\t1,150,000\t2,300,000\n합계 2,530,000원',
    'sales',
    '안양시립도서관',
    2_530_000,
  ],
  [
    'who sends a bill, and not what the line is called',
    '청구서\n받는 곳\t누브라 사인\t청구일\t2026-12-07\n보내는 곳\t오성방수\t연락처\t010-4427-8800\n실링 보수\t1\t540,000\t540,000\n합계 594,000',
    'purchase',
    '오성방수',
    594_000,
  ],
  [
    'a worker who has signed with his name',
    '노무비 지급영수증\n성명 : 송기철\n작업일 2026-12-17\n노무비 180,000원\n위 금액을 정히 영수함\n누브라 사인 귀하',
    'purchase',
    '송기철',
    180_000,
  ],
  [
    'a copy for the shop',
    '[매장용]\n착한커피 안양점\n138-21-70092\t031-388-1212\n쿠키\t2\t3,800\n결제금액\t3,800\nKB카드\t3,800',
    'purchase',
    '착한커피 안양점',
    3_800,
  ],
  [
    'a till whose bracket says what it did, and which sums up what is taxed',
    '문구센터 안양역점\n138-25-10093\n[판매] 2026-12-14\nA4용지\t1\t22,900\n유성매직\t4\t4,800\n과세\t25,182\n부가세\t2,518\n합계\t27,700\n승인번호\t10029934',
    'purchase',
    '문구센터 안양역점',
    27_700,
  ],
  [
    'a sheet whose customer is the firm',
    '작업 확인서\n작업내용\t간판 설치\n작업금액\t300,000\t부가세\t30,000\n합계금액\t330,000\n고객 상호\t누브라 사인\t서명\n수리산스카이 사업자 123-22-04183',
    'purchase',
    '수리산스카이',
    330_000,
  ],
  [
    "a police station's fine",
    '과태료 사전통지서\n안양동안경찰서장\n과태료\t40,000원\t사전납부시\t32,000원\n의견제출 기한 : 2027년 1월 11일까지',
    'giro',
    '안양동안경찰서',
    32_000,
  ],
  [
    'the fee beside a transfer',
    '이체확인증\n받는분\t(주)가나자재\n보내는분\t누브라 사인\n입금금액\t387,200원\n수수료\t1,000원',
    'purchase',
    '(주)가나자재',
    387_200,
  ],
])('%s', (_, text, side, party, total) => {
  // These papers run against the same context as the first table, so a known supplier may be
  // matched by sideOf while a stranger's side rests on the text alone.
  const doc = parseKoreanReceiptText(text, context);
  // Damaged or misleading sums are mended or passed over. 2717,000 lacks its first comma and is
  // 2,717,000, which 2,470,000 plus a tenth confirms. The 4,364 of VAT inside 48,000 is not added
  // again. A transfer shown as -851,400 counts as 851,400, as the minus there only says that the
  // money left the account, unlike a receipt with a negative sum, which is expected as 0 in the
  // first table.
  expect([sideOf(doc), doc.vendorName, doc.totalAmount]).toEqual([side, party, total]);
});

// Several prices are worked out from the amounts. With 50 bolts for 12,500 the price is 250. A
// lost price in "3x = 81,000" becomes 27,000, and 54,000 plus 81,000 with a tenth of VAT is the
// printed 148,500. Where + was read for 4, 4 × 47,000 gives the printed 188,000. At the pump,
// 21,600 for a litre cannot be right: 53.12 × 1,600 comes to 84,992, close to the 85,000 that was
// paid.
test.each([
  [
    'their amount, and the sum holds the VAT',
    '태광볼트\n품목\t수량\t금액\n볼트 M8\t50\t12,500\n와샤 M8\t50\t2,500\n드릴비트\t3\t27,000\n부가세 10%\t4,200\n합계\t46,200',
    ['50 × 250', '50 × 50', '3 × 9000'],
  ],
  [
    'a form as what is printed',
    '견적서\n품명\t규격\t수량\t단가\t공급가액\n세금계산서 양식 인쇄\tA4 50매\t10\t9,000\t90,000\n봉투 인쇄\t\t1,000\t95\t95,000\n합계 203,500',
    ['10 × 9000', '1000 × 95'],
  ],
  [
    'a bag among them that costs next to nothing',
    '씨스토어\n삼각김밥\t3\t3,900\n캔커피\t3\t5,300\n비닐봉투\t1\t100\n합계\t9,300\n체크카드\t9,300\n승인번호\t00219938',
    ['3 × 1300', '3 × 1767'],
  ],
  [
    'a 4 that was taken for a plus',
    '거래명세서\n품명\t규격\t수량\t단가\t금액\n스피커\t10W\t+\t+7,000\t188,000\n앰프\t60W\t1\t168,000\t168,000\n합계 : 391,600',
    ['4 × 47000', '1 × 168000'],
  ],
  [
    'what was filled in by the litre',
    '셀프주유소\n경유\t51.447L\t1,555\n결제금액\t80,000\n공급가액\t72,727\n부가세\t7,273\n승인번호\t22810093',
    ['51.447 × 1555'],
  ],
  [
    'what was filled in at a price whose @ was taken for a 2',
    '용봉주유소\n경유\t53.12L\t(21,600\n공급가액\t77,273\n부가세\t7,727\n승인금액\t85,000원\n승인번호\t40118273',
    ['53.12 × 1600'],
  ],
  [
    'a price that was not read, and the quantity under its heading',
    '영수증\n월일\t품목\t수량\t단가\t공급대가(금액)\n12/15\t앵커볼트\t40\t350\t14,000\n12/15\t실리콘 투명\t10\t38,000\n합계\t52,000',
    ['40 × 350', '10 × 3800'],
  ],
  [
    'safety shoes, in which stands the word for a telephone',
    '주문 명세서\n상품\t수량\t판매가\t주문금액\n비트세트\t2\t23,900\t47,800\n안전화 270\t1\t42,000\t42,000\n상품금액\t89,800\n배송비\t3,000\n결제금액\t92,800원\n결제수단\t현대카드',
    ['2 × 23900', '1 × 42000', '1 × 3000'],
  ],
  [
    'their name on the line above',
    '거래명세표\n2026-12-11\nPVC 시트 백색 1270*50\n3X ×92,000\t276,000\n공급가\t276,000\n부가세\t27,600',
    ['3 × 92000'],
  ],
  [
    "their name above the goods' number",
    '오피스존 광주점\n상품\t단가\t수량\t금액\n잉크 카트리지\n8801234567\t38,000\t1\t38,000\n바인더\n8801234567\t3,200\t6\t19,200\n결제대상금액\t57,200\n승인번호\t30771120',
    ['1 × 38000', '6 × 3200'],
  ],
  [
    'a reduction below them',
    '주차요금 영수증\n주차요금\t8,000원\n감면\t2,000원\n결제금액\t6,000원\nBC카드\t승인 77102938',
    ['1 × 8000', '1 × -2000'],
  ],
  [
    'a unit behind their quantity',
    '일곡돌판구이\n국내산 삼겹살\t6개\t90,000\n된장찌개\t2개\t6,000\n총합계\t96,000\n승인번호\t90117723',
    ['6 × 15000', '2 × 3000'],
  ],
  [
    'a sign whose name a till has for its bonus',
    '세금계산서\n월\t일\t품목\t규격\t수량\t단가\t공급가액\t세액\n12\t07 포인트 간판\t스텐 골드\t1\t1,480,000\t1,480,000\t148,000\n합계금액 1,628,000원',
    ['1 × 1480000'],
  ],
  [
    'a day above them',
    '세금계산서\n작성일자\t공급가액\t세액\n2026년 12월 17일\t450,000\t45,000\n월\t일\t품목\t수량\t단가\t공급가액\t세액\n12\t17 스카이 45M\t1\t450,000\t450,000\t45,000\n합계금액 495,000원',
    ['1 × 450000'],
  ],
  [
    'how it was paid below them',
    '로스터리문\n드립백\t1\t15,000\n콜드브루\t2\t12,500\n공급가\t25,000\n부가세\t2,500\n결제금액\t27,500\n카카오페이\t27,500',
    ['1 × 15000', '2 × 6250'],
  ],
  [
    'their price between × and =, also where it was lost',
    '청구서\n배관공사 2×27,000 = 54,000\n누전차단기 3x = 81,000\n합계 148,500원',
    ['2 × 27000', '3 × 27000'],
  ],
  [
    'the cards that paid them',
    '카드 매출전표\n공구마트\n줄자\t8,500 2 17,000\n합계\t17,000\n1. 국민카드 4579-**\t10,000\n2. 현금\t7,000',
    ['2 × 8500'],
  ],
  [
    'a sum behind the litres that has faded',
    '현대주유소\n314-08-11920\n휘발유(무연)\n1,638원 x 57.998L\t95 .\n공급가액\n합계금액\n승인 00917823 일시불',
    ['57.998 × 1638'],
  ],
  [
    'advertising below what was paid',
    '공구마트\n줄자\t8,500 2 17,000\n커터날\t2,200 5\n합계\t28,000\n승인번호\t40917722\n충전드릴 세트 129,000원',
    ['2 × 8500', '1 × 2200'],
  ],
])('rows with %s', (_, text, rows) => {
  // Only the rows are taken from the document, so these texts may lack a clear party or side.
  // Lines for payment, approval, VAT and advertising must be gone from items by now.
  const { items } = parseKoreanReceiptText(text, context);
  // Rows become short strings so that a failure shows quantity and price side by side, and toEqual
  // also checks their order and number. Prices are whole won, so three cans for 5,300 give 1767
  // and not 1766.67. Litres keep their three decimals. A reduction of 2,000 is one unit at -2000,
  // which takes 8,000 down to the 6,000 that was paid.
  expect(items.map(({ qty, unitPrice }) => `${qty} × ${unitPrice}`)).toEqual(rows);
});

// Three rules that have the surroundings of a number in common: which of several days counts,
// which of several sums, and how far damaged digits may be mended.
test('the day of a paper is when it was written, its sum what is due in time, and a price has one comma', () => {
  // The delivery day stands above the day of the order, so taking the first date on the page would
  // be wrong. The label 발주일 has to decide.
  const order = '발주서\n납기 2026-12-24\n발주일 2026-12-11\n안내판 2 50,000 100,000\n합계 110,000';
  expect(parseKoreanReceiptText(order, context).date).toBe('2026-12-11');
  // Here the time of printing comes first and is a day later than the deal. It even has hours and
  // minutes, which makes it look more exact, but 거래일자 names the day that belongs in the books.
  const printed = '거래명세서\n담당: 홍지원\t출력: 2026-12-04 09:11\n거래일자\t2026-12-03\n합계 110,000';
  expect(parseKoreanReceiptText(printed, context).date).toBe('2026-12-03');
  // Four groups of digits can be split into a year, month and day in more than one way. No day is
  // better than a guessed one, because a wrong date looks just like a right one to the user.
  expect(parseKoreanReceiptText('계산서\t2026.12. 12.10\n합계 110,000', context).date).toBe('');
  // Electronic invoices may print the day as eight digits without separators. It stands under
  // 작성일자, in the same line as two amounts, and must be told from them by its heading.
  const invoice = '전자세금계산서\n작성일자\t공급가액\t세액\n20261202\t100,000\t10,000';
  expect(parseKoreanReceiptText(invoice, context).date).toBe('2026-12-02');
  // The syllable for month was misread in two ways, the dots became commas, and the year got a
  // digit too many. The intended day can be told in each case, so the result has to be the same
  // for all four.
  for (const day of ['2026년 12윌 02일', '2026년 12걸 2일', '2026, 12, 2', '20226-12-02'])
    expect(parseKoreanReceiptText(`거래명세표\n${day}\n합계 110,000`, context).date).toBe('2026-12-02');
  // A bracket inside the day is a misread 1, so "1]" is the eleventh. Dropping the sign would give
  // the first of the month, which is a valid day and hence a mistake that nobody would see.
  expect(parseKoreanReceiptText('견적서\n2026년 12월 1]일\n합계 110,000', context).date).toBe('2026-12-11');
  // The price has a comma and a dot side by side where one comma belongs. Read as 14,800 it fits
  // its row, as 10 × 14,800 is 148,000; a dot taken for a decimal point would not.
  const row = parseKoreanReceiptText(
    '거래명세서\n품목\t수량\t단가\t금액\n앵글\t10\t14,.800\t148,000\n합계 148,000',
    context,
  );
  expect(row.items).toMatchObject([{ qty: 10, unitPrice: 14_800 }]);
  // Of the three sums, 250,000 is only a part of the bill and 293,200 is what it costs after the
  // due date. The one in between is the amount for whoever pays in time.
  const bill = '관리비 고지서\n관리비 250,000\n금액\t287,450원\t납기후 금액\t293,200원\n납부기한 2026-12-31';
  expect(parseKoreanReceiptText(bill, context).totalAmount).toBe(287_450);
});

test('a quote that leaves no doubt about its writer, whose firm stands beside the title', () => {
  // The word 공급자 near the end is a misread label of the supply: 72,000 plus 7,200 VAT is the
  // printed 79,200. It must not open a block for the seller. The real writer stands beside the
  // title, with his number on the line below, and a person's name follows the firm's in the line
  // of the addressee.
  const text =
    '동명레이저테크\t견적서\nTEL\t사업자번호 410-28-15567\n수신: 누브라 사인 서정한 대표님\n납기: 발주 후 3일\n내역\t수량\t단가\t합계\n절곡\t12\t6,000\t72,000\n공급자\t72,000\nVAT\t7,200\n합계\t79,200원';
  // Both doubts must be false itself, for toMatchObject does not accept a missing flag in place of
  // false. A parser that finds the right name but still asks the user about it fails here.
  const quote = { vendorName: '동명레이저테크', isQuote: true, isPartyInDoubt: false, isSideInDoubt: false };
  expect(parseKoreanReceiptText(text, context)).toMatchObject(quote);
});

// For bills whose printed sum is damaged, the rest of the page helps. 271,830 and 180,000 make the
// 451,830 behind the misread label, and 68,000, 18,000 and 25,000 make 111,000, while 113,200 is
// the price for paying late. The early payment of 32,000 is 40,000 less a fifth, so the 2096
// beside it is the misread rate and no amount. Two rows expect the full name of an issuer of whom
// only a logo, or its end, was read.
test.each([
  [
    'whose label was misread',
    '국민건강보험공단\n납부고지서\n건강\t271,830\t0\t271,830\n국민연금\t180,000\t0\t180,000\n남부하실 종액\t451,830원\n납부기한\t2027년 1월 10일',
    '국민건강보험공단',
    451_830,
  ],
  [
    'that its lines come to',
    '관리비 납입고지서\n하서프라자 관리사무소 062-571-0011\n일반관리비\t68,000\t수도료\t18,000\n청소비\t25,000\t당월부과액\t111,000\n미납액\t0\t납기내\t납기후\t113,200\n납부기한 12월 28일까지',
    '하서프라자 관리사무소',
    111_000,
  ],
  [
    'that is less when paid early, by a rate that was misread',
    '주정차위반 과태료 부과 사전통지서\n광산구청 교통지도과 062-960-8500\n과태료금액\t40,000원\t자진납부 (2096감경) 」32,000원\n자진납부 기한: 2026년 12월 27일까지',
    '광산구청',
    32_000,
  ],
  [
    'from who is named by a logo',
    'kt\n2026년 12월 통신요금 명세서\n누브라 사인 님\n인터넷\t33,000\n일반전화 062-571-8804\t12,100\n납부하실 금액 45,100원\n납부기한 2026.12.26',
    'KT',
    45_100,
  ],
  [
    'from who is named by the end of a logo',
    '텔레콤\t이동전화 요금 청구서\n누브라 사인 님\n납부기한\t2026년 12월 21일\n납부하실 금액\t87,450원\n월정액\t79,500\n부가가치세\t7,950',
    'SK텔레콤',
    87_450,
  ],
])('a bill with a sum %s', (_, text, vendorName, totalAmount) => {
  // docCategory is compared directly here, without sideOf, so the parser must itself call the
  // paper a public bill. The total is checked along with it, because both rest on the same damaged
  // lines.
  expect(parseKoreanReceiptText(text, context)).toMatchObject({
    docCategory: 'giro',
    vendorName,
    totalAmount,
  });
});

test('who gives a deposit slip was paid, and a quote is known by a title that more stands beside', () => {
  // The slip is the copy that the supplier keeps, and the firm's own number stands on it. So the
  // firm is the one who got the money, and the party addressed with 귀하 has paid it. The stray
  // syllables around the title are remains of the form's lines and must not hide it.
  const slip =
    '이 입 금 표 그\n(공급자 보관용)\n하늘카페 귀하\n등록번호\t220-81-62517\n상호\t누브라 사인\n작성일\t2026년 12월 16일\t금액\t500,000';
  // isTransfer is expected along with 'sales', since a deposit slip records money that has moved
  // and not goods that were sold. The 500,000 stands in a cell beside the day and is the whole
  // total.
  const paid = { isTransfer: true, docCategory: 'sales', vendorName: '하늘카페', totalAmount: 500_000 };
  expect(parseKoreanReceiptText(slip, context)).toMatchObject(paid);
  // The title is spaced out and shares its line with an English word and a part of an address. A
  // check for a line that consists of the title alone would miss it.
  const quote =
    '누브라 사인\n견 적 서 QUOTATION\t서울 성동구\n고객: 하늘카페\n간판\t1\t50,000\t50,000\n합계 55,000';
  // This one has no title at all. That it is a quote follows only from the sentence "견적 드립니다", and
  // it goes the other way, from a supplier to the firm.
  const letter =
    '주)한반도석재\n수신 : 누브라 사인\n아래와 같이 견적 드립니다.\n명판\t1\t50,000\t50,000\n합계 55,000';
  // Only isQuote is asked for, as the two papers differ in side and party. One is written by the
  // firm and the other is addressed to it, and both must be known as quotes, so that an offer is
  // not booked as a deal.
  for (const text of [quote, letter])
    expect(parseKoreanReceiptText(text, context)).toMatchObject({ isQuote: true });
});

// A corrected invoice with negative sums takes an earlier purchase back. Counting it as a new
// purchase would book the goods twice.
test('what went back is no purchase, also where the minus of its row was lost', () => {
  // The row has one cell less than the headings: the quantity is missing and the price is
  // positive, so the row taken alone could pass for a normal one. The minus survives in the supply
  // and the VAT, and -88,000 with -8,800 gives the -96,800 at the bottom.
  const text =
    '수정세금계산서\n[공급자] 상호\t대명아크릴\n[공급받는자] 상호\t누브라 사인\n품목\t규격\t수량\t단가\t공급가액\t세액\n아크릴 5T\t1220*2440\t88,000\t-88,000\t-8,800\n합계금액 -96,800';
  // The return is reported by its flag while the total is 0 and the rows are dropped, so no part
  // of it can add to the purchases. An empty array in toMatchObject matches nothing but an empty
  // array.
  expect(parseKoreanReceiptText(text, context)).toMatchObject({ isReturn: true, totalAmount: 0, items: [] });
});

// Each text has noise where the party is looked for: the header of a fax with digits like a year
// and a time, a phone number without a label behind a name, a seller's block that holds only a
// number, and a misread syllable that happens to be the Korean word for debt. In the last case the
// name itself is to be mended, as no list contains it, and the paper must not turn into a note
// about money owed.
test.each([
  [
    'an order below the line of a fax',
    '2026 15 09:13 FROM1 042\n자재구매요청서\n요청회사\t하늘카페\t수신\t누브라 사인\n표지판\t20\t12,500\t250,000\n합계 275,000',
    'sales',
    '하늘카페',
  ],
  [
    'an order with other words for its sides',
    '주문서\n받는 곳: 누브라 사인\n주문하는 곳: 하늘카페 256-4171\n간판\t1\t250,000\n합계 275,000',
    'sales',
    '하늘카페',
  ],
  [
    'a supplier above the title, whose number stands beside it',
    '신우사무기기\n청구서\n[공급자] 314-19-22074\n[공급받는자] 누브라 사인 귀하\n임대료\t60,000\t6,000\t66,000\n합계 66,000',
    'purchase',
    '신우사무기기',
  ],
  [
    'a name with the light that an engine takes for a debt',
    '거래명세서\n[공급자] 상호\t빚고을조명\n[공급받는자] 상호\t누브라 사인\n투광기\t6\t34,000\t204,000\n합계 224,400',
    'purchase',
    '빛고을조명',
  ],
])('%s', (_, text, docCategory, vendorName) => {
  // docCategory is taken as it is, without sideOf. For these purchases the parser has to name the
  // category itself, and a matched supplier or isSoldToFirm cannot make up for a wrong one.
  expect(parseKoreanReceiptText(text, context)).toMatchObject({ docCategory, vendorName });
});
