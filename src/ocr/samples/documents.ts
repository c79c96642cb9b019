/** The made-up documents. Firms, people and numbers don't exist; the amounts add up. */

const item = (name: string, spec: string, qty: number, unitPrice: number) => ({ name, spec, qty, unitPrice });

/**
 * The rows come to 200 × 1,800 = 360,000, 4 × 65,000 = 260,000 and 3 × 56,000 = 168,000, together
 * the supply of 788,000; a tenth of it is the VAT. Change a row and all three sums must follow,
 * since the drawing prints them as they stand here. Apart from number, stamp and items, the fields
 * are spread into the parsed document under these very names.
 */
export const PURCHASE = {
  number: 'TS-2026-0842',
  vendorName: '예시자재상사',
  stamp: '예시자재',
  bizNumber: '135-00-24685',
  ceoName: '김예시',
  phone: '02-000-3579',
  bizType: '도소매 / 간판·아크릴·LED자재',
  address: '서울특별시 예시구 예시로 1, 1층',
  supplyAmount: 788_000,
  vatAmount: 78_800,
  totalAmount: 866_800,
  items: [
    item('고휘도 LED 모듈 (3구 백색 방수)', '12V 국산정품', 200, 1_800),
    item('광확산 폴리카보네이트 (PC)', '4x8 (3T 백색)', 4, 65_000),
    item('방수형 SMPS 파워서플라이', '12V 400W', 3, 56_000),
  ],
};

/**
 * Shown in turn, one for each run. The first slip's rows make 150,000 + 150,000 + 3 × 20,000 +
 * 30,000 = 390,000. Its four rows are also as many as the drawn frame can hold.
 */
export const SALES = [
  {
    code: '387',
    customerName: '예시복지재단',
    summary: '차량 현수막 외 3건',
    slipNo: '17092',
    supplyAmount: 390_000,
    vatAmount: 39_000,
    totalAmount: 429_000,
    items: [
      item('차량 현수막', '6000*1000', 1, 150_000),
      item('차량모형 전달판 (폼보드)', '1600*950', 1, 150_000),
      item('차량 현수막 (시안 3종)', '1400*500', 3, 20_000),
      item('전달식 현수막', '1식', 1, 30_000),
    ],
  },
  {
    code: '214',
    customerName: '예시내과의원',
    summary: '전면 LED 채널간판 및 실내 아크릴 사인물 출고',
    slipNo: '17108',
    supplyAmount: 1_450_000,
    vatAmount: 145_000,
    totalAmount: 1_595_000,
    items: [
      item('전면 갈바프레임 + LED 채널간판', '4500*950', 1, 1_100_000),
      item('진료안내 골드스텐 아크릴 현판', '600*900', 1, 230_000),
      item('실내 피난안내·실과명 표찰 세트', '세트', 4, 30_000),
    ],
  },
];

/**
 * An afterDueAmount equal to amount means that paying late costs nothing more, and the drawing
 * then leaves that line out. An empty vehicleNo drops its line too. The color must be a six-digit
 * hex value, because the drawing appends two digits of opacity to it.
 */
export const NOTICES = [
  {
    color: '#0369a1',
    badge: '미납통행료',
    title: '고속도로 미납통행료 납부 안내',
    vendorName: '한국도로공사',
    giroCategory: 'highway_toll',
    vehicleNo: '12가3456',
    electronicPayNo: '0123-4567-8901-0234',
    virtualAccount: '농협 000-1234-5678-90 (한국도로공사)',
    amount: 14_600,
    afterDueAmount: 14_600,
    memo: '하이패스 미납통행료 3건',
  },
  {
    color: '#b91c1c',
    badge: '과태료',
    title: '교통법규 위반 과태료 사전통지서',
    vendorName: '경찰청(교통과태료)',
    giroCategory: 'fine_penalty',
    vehicleNo: '34나5678',
    electronicPayNo: '0234-5678-9012-0345',
    virtualAccount: '국민 000-12-3456-789 (예시경찰서)',
    amount: 32_000,
    afterDueAmount: 40_000,
    memo: '속도위반 과태료 (사전납부 감경)',
  },
  {
    color: '#047857',
    badge: '사회보험',
    title: '사업장 4대 사회보험료 통합고지서',
    vendorName: '국민건강보험공단',
    giroCategory: 'health_insurance',
    vehicleNo: '',
    electronicPayNo: '0345-6789-0123-0456',
    virtualAccount: '기업 000-123456-78-901 (국민건강보험공단)',
    amount: 684_300,
    afterDueAmount: 704_820,
    memo: '사업장 4대보험 정기분',
  },
];
