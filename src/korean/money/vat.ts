import { findBeside } from '../read-once';
import { findForms, type Span } from '../span';
import { oneOf, WORD_END, withoutSpans, withPlainSigns } from '../text';

export type VatMode = 'exclusive' | 'inclusive' | 'none';

/** What is said about a price's VAT: it comes on top, it is inside, there is none. */
export interface Vat extends Span<'vat'> {
  mode: VatMode;
}

const TAX = String.raw`(?:부가\s?가치세|부가세?|V\.?A\.?T\.?|세금|세액|세(?=\s?(?:별도|포함))|TAX)(?:\s?\(?\s?10\s?%\s?\)?)?(?:은|는|이|가|도|를|까지)?`;
const SAID = String.raw`(?:${TAX}\s?[:：]?\s?)`;

/** VAT별도금액, 부가세 추가됩니다, 부가세 별도야 */
const TAIL =
  '(?:금액|가격|견적|단가|조건|됩니다|돼요|되요|됨|이?[야요]|이에요|예요|입니다|임|인데|이?[고구]요?)?';

/** A wording holds where it ends a word. */
const WORDINGS: [VatMode, string][] = [
  ['inclusive', String.raw`(?:${SAID}별도?|[부세]별)\s?아(?:님|니\S*)`],
  [
    'exclusive',
    `${SAID}${oneOf('별도 별도가 별 별도로 따로 미포함 미포함가 불포함 제외 제외하고 제외한 비포함 추가 별개 더해 더해서 얹어서 빼고 뺀 붙음 붙어요 붙습니다')}${TAIL}`,
  ],
  ['exclusive', String.raw`${SAID}(?:안\s?포함|포함\s?(?:안\s?[됨된함한]|아님|X))`],
  [
    'exclusive',
    String.raw`(?:\+|플러스|더하기)\s?${TAX}(?!\s?(?:₩|\d{1,3},\d|\d{4}|\d[\d.]*\s?[%십백천만억원]))`,
  ],
  // "세금계산서 별도", but not "계산서 별도 발행"
  ['exclusive', String.raw`(?:세금\s?)?계산서\s?(?:별도|미포함)${TAIL}(?!\s?(?:발[행급송]|청구|요청|끊))`],
  ['exclusive', String.raw`[부세]별(?!로)|V\s?별도?|세전|\+\s?(?:V|세|10\s?%)`],
  // "10% 빼고" and "10% 추가 할인" are discounts.
  ['exclusive', String.raw`10\s?%\s?(?:별도|따로|미포함)`],
  ['inclusive', String.raw`10\s?%\s?포함`],
  [
    'inclusive',
    `${SAID}${oneOf('포함 포함가 포함해서 포함된 포함한 포함금액 포 내포 들어간 넣어서 넣은 합쳐서 합한 얹은')}${TAIL}`,
  ],
  ['inclusive', '부포|V\\s?포함?|세후'],
  ['inclusive', String.raw`(?:부가세|VAT|세금)\s?까지(?=\s?(?:총\s?)?\d)`],
  ['none', `${TAX}\\s?${oneOf('없음 없이 없는 없어요 없습니다 안받음 면제 미적용 무')}`],
  ['none', String.raw`${TAX}\s?안\s?(?:받|붙|함|내)[가-힣]{0,3}`],
  ['none', String.raw`면세(?!\s?(?:물품|가액|금액))|비과세|영세율|무과세|무자료|노부가세`],
  // Behind the only sum the word alone is enough: "5만원 별도". "운반비 별도" and "60만원 시공비 10만원 별도" mean another cost,
  // "330만원 별도 청구" another bill.
  [
    'exclusive',
    String.raw`(?<=(?:[원만천]|,\d{3})씩?\s?\(?)(?<!(?:[가-힣]비|\d\s?[천백만억원]+.*[가-힣)])\s*₩?[\d,.]+\s?[십백천만억]*원?\s?\(?)별도(?!\s?(?:청구|정산|계약|견적))`,
  ],
];
const PATTERNS = WORDINGS.map(([mode, wording]) => ({
  mode,
  pattern: new RegExp(
    `(?:(?<![가-힣A-Za-z])|(?<=\\d[십백천만억]?원?)|(?=\\+))(?:${wording})${WORD_END}`,
    'gi',
  ),
}));

export const findVat = findBeside(
  (typed, seen): Vat[] =>
    findForms(withoutSpans(withPlainSigns(typed), seen), PATTERNS, (_, { mode }) => ({ kind: 'vat', mode })),
  () => [],
);
