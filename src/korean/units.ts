import { oneOf } from './text';

/** What a price or a number is counted in. All that is sold by the piece is one measure. */
export type Measure = '개' | 'm' | '㎡' | '평' | '명' | '일' | '시간' | '층' | '톤';

// 김씨 18만 식대 3만: a meal, and no 180,000 sets
const SPELLINGS: Record<Measure, string> = {
  개: `개 장 매 세트 식(?!대) 대 건 부 권 롤 박스 타 줄 켤레 조 짝 피스 통 벌 판 폭 묶음 곳 개소 군데 루베 ㎥ 봉 포 본 쌍 회 글자 자 종 창 틀
    EA PCS SET`,
  m: 'm 미터 메타 메다',
  '㎡': '㎡ m2 m² 헤베 해베 회베 회배 헤배 제곱미터 평방미터',
  평: '평',
  명: '명 인 품 공수',
  일: '일 일간 일치 하루',
  시간: '시간',
  층: '층 개층',
  톤: '톤 ton',
};

const MEASURES = new Map(
  (Object.keys(SPELLINGS) as Measure[]).flatMap((measure) =>
    SPELLINGS[measure].split(/\s+/).map((unit) => [unit.toLowerCase(), measure] as const),
  ),
);

export const measureOf = (unit: string): Measure => MEASURES.get(unit.toLowerCase()) ?? '개';

/** Of a price list's row: what of a size its price is for. Nothing where it is that of a piece. */
export function sizeUnitOf(spec: string): Measure | undefined {
  const measure = measureOf(spec.trim().replace(/^1\s?/, ''));
  return ['m', '㎡', '평'].includes(measure) ? measure : undefined;
}

/** Every unit, as in "3만원/장" and "헤베당". */
export const UNIT = oneOf(Object.values(SPELLINGS).join(' '));
/** What a number before it counts. "3일" and "3층" name a day and a place. */
export const COUNTER = oneOf(Object.values({ ...SPELLINGS, 일: '일간 일치', 층: '개층' }).join(' '));

const IS_UNIT = new RegExp(`^${UNIT}$`);
/** 칸당 5만원, 한 칸에 5만원, 한쪽 4만원 */
const PRICED_BY =
  /(?<![가-힣\d])(?:(?:1\s?)?([가-힣]{1,2})당|1\s?([가-힣]{1,2})에|한\s?([가-힣]{1,2}?)에?)(?=\s*₩?\d)/;
/** 3칸, 두쪽 */
const SEVERAL = '(?:\\d|(?<![가-힣])(?:두|세|네|다섯|여섯|일곱|여덟|아홉|열))';
/**
 * "롤스크린 3칸 칸당 5만5천": what is counted and priced by the same word is sold by the piece, whatever that is called. The
 * length stays.
 */
export function withKnownUnits(text: string): string {
  const unit = PRICED_BY.exec(text)?.slice(1).find(Boolean);
  if (!unit || IS_UNIT.test(unit) || !new RegExp(`${SEVERAL}\\s?${unit}(?![가-힣])`).test(text)) return text;
  const counted = new RegExp(
    `(?<=(?:${SEVERAL}|한)\\s?)${unit}(?![가-힣]{2})|(?<![가-힣])${unit}(?=당)`,
    'g',
  );
  return text.replace(counted, unit.length > 1 ? '묶음' : '개');
}
