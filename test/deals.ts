/** Titles of jobs as owners type them, put together from parts whose meaning is known. */

type Part<Meaning> = readonly [typed: string, meaning: Meaning];

/** Days after 1 April 2026, a Wednesday. */
const WHEN: readonly Part<string>[] = [
  ...Array.from({ length: 4 }, () => ['', '2026-04-01'] as const),
  ['내일 2시 ', '2026-04-02'],
  ['4/10 ', '2026-04-10'],
  ['다음주 월 ', '2026-04-06'],
];

const NOBODY = '미지정 매출처';
/**
 * Each typed part brings its own space, as the parts are joined without any. A form of address or
 * a particle falls away from the name, but a branch or a flat number stays.
 */
const WHO: readonly Part<string>[] = [
  ['', NOBODY],
  ['하늘카페 ', '하늘카페'],
  ['하늘카페 사장님 ', '하늘카페'],
  ['송정식당 2호점에서 ', '송정식당 2호점'],
  ['시민교회 ', '시민교회'],
  ['다온상사, ', '다온상사'],
  ['[나래미용실] ', '나래미용실'],
  ['(둘리분식) ', '둘리분식'],
  ['대성간판 ', '대성간판'],
  ['정자동 이사장님댁에 ', '정자동 이사장님댁'],
  ['행복빌라 302호에서 ', '행복빌라 302호'],
];

/**
 * The price is for the whole line: three stickers at 20,000 make 60,000. Measures don't multiply:
 * 900x600 is a size, so four menu boards at 15,000 make 60,000, too.
 */
const WORK: readonly Part<{ price: number; work: string }>[] = [
  ['현수막 9만원', { price: 90_000, work: '현수막' }],
  ['배너2개 7만원', { price: 70_000, work: '배너' }],
  ['스티커 3장 장당 2만원', { price: 60_000, work: '스티커' }],
  ['시트지 5m 4.5만원x2', { price: 90_000, work: '시트지 5m' }],
  ['현판 60,000x10', { price: 600_000, work: '현판' }],
  ['메뉴판 900x600 4개 @1만5천원', { price: 60_000, work: '메뉴판' }],
  ['현수막 2장, 배너 1개 합 150,000', { price: 150_000, work: '현수막 2장, 배너 1개' }],
  ['선팅 35만', { price: 350_000, work: '선팅' }],
  ['도배 견적 확정 120만원', { price: 1_200_000, work: '도배' }],
  ['간판 설치 1.2백만원', { price: 1_200_000, work: '간판 설치' }],
];

/**
 * The blank stands four times among eight entries, so about half of the titles say nothing about
 * the tax, and their price is taken as it stands.
 */
const VAT: readonly Part<number>[] = [
  ...[...Array.from({ length: 4 }, () => ''), ' VAT포함'].map((typed) => [typed, 1] as const),
  ...['+부가세', ' (부가세 별도)', ' 부가세별도 계산서'].map((typed) => [typed, 1.1] as const),
];

/** Which part of the price has come in. */
const PAID: readonly Part<number>[] = [
  ...['', ' 외상', ' (미수)', ' 월말 결제', ' 25일 입금', ' 카드결제 예정', ' 아직 못받음', ' 선금 없음'].map(
    (typed) => [typed, 0] as const,
  ),
  ...[' 입금완료', ' (현금)', ' 다 받음', ' 카드결제', ' 오늘 입금', ' 선입금', ' 통장으로 받음'].map(
    (typed) => [typed, 1] as const,
  ),
  ...[' 절반 입금', ' 선금 50% 받음'].map((typed) => [typed, 0.5] as const),
];

/** For the firm itself: they change nothing, and are on no paper. */
const NOTES = ['', '', '', ' 010-1234-5678', ' (급함)', ' 2명', ' (문래동)'];

/** The same ones on every run. */
export function somebodysTitles(count: number) {
  // Set anew on each call, so a shorter list is the beginning of a longer one. It must not be 0,
  // which would stay 0 forever. The products stay far below 2^53, so the remainder is exact.
  let seed = 7;
  const pick = <T>(list: readonly T[]): T => {
    seed = (seed * 48_271) % 2_147_483_647;
    return list[seed % list.length]!;
  };
  return Array.from({ length: count }, () => {
    // Every pick moves the seed on, so the order of the picks is part of the result. Another
    // order, or one more entry in a list, gives other titles.
    const [when, day] = pick(WHEN);
    const [who, client] = pick(WHO);
    const [goods, { price, work }] = pick(WORK);
    const [vat, factor] = pick(VAT);
    const [payment, share] = pick(PAID);
    // Without rounding, 90,000 × 1.1 comes out a hair above 99,000. The share is then taken from
    // the sum with tax: half of it is 49,500.
    const total = Math.round(price * factor);
    const title = when + who + goods + vat + payment + pick(NOTES);
    return { title, client, total, received: Math.round(total * share), work, day };
  });
}
