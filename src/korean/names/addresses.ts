/** The address of a site as people write it beside its name: "권선구 세권로 45 하늘카페 실측". */
import { findForms, type Span } from '../span';
import { oneOf } from '../text';

export interface Address extends Span<'address'> {
  value: string;
}

const PROVINCE = `${oneOf(`
  서울 부산 대구 인천 광주 대전 울산 세종 경기 강원 충북 충남 전북 전남 경북 경남 제주
  충청북 충청남 전라북 전라남 경상북 경상남
`)}(?:특별시|광역시|특별자치시|특별자치도|시|도)?`;
/** 권선구, 중구, but not 대성가구, the 출입구 of a shop or 열두시. */
const DISTRICT = `(?:[가-힣]{2,4}(?<![한두세네섯곱덟홉열])[시군]|[동서남북중]구|[가-힣]{2,4}(?<!비상|[가공기문완입창출])구)`;
const TOWN = '[가-힣]{1,4}[읍면]';
/** 세권로 45, 은하로12번길 5-1, but not 가로 300 or 현관으로 2. */
const ROAD = String.raw`(?:[가-힣]{2,8}(?<!으)로|[가-힣]{2,8}길)(?:\s?\d+번?길)?\s?\d+(?:-\d+)?`;
const LOT = String.raw`[가-힣]{1,4}\d?(?:동|리|가)\s?\d+(?:-\d+|번지)`;
const ADDRESS = new RegExp(
  String.raw`(?<![가-힣\d])((?:${PROVINCE}\s+)?(?:${DISTRICT}\s+){1,2}(?:${TOWN}\s+)?(?:${ROAD}|${LOT})(?:,?\s(?:지하\s?)?\d+(?:층|호))*)(?:에서?)?(?=[\s,)]|$)`,
  'g',
);

/** Only one with its district counts: without it, "가로 300" would be a road. */
export const addressIn = (text: string): Address | undefined =>
  findForms<Address, { pattern: RegExp }>(text, [{ pattern: ADDRESS }], ([, value = '']) => ({
    kind: 'address',
    value,
  }))[0];
