/** The groups under which prices are learned. */

type Rules = readonly (readonly [category: string, words: RegExp])[];

/** `more`: words that also lead to a group. */
export const firstMatch = (
  rules: Rules,
  text: string,
  otherwise: string,
  more: Record<string, RegExp> = {},
) => rules.find(([category, words]) => words.test(text) || more[category]?.test(text))?.[0] ?? otherwise;

/**
 * These names are also data: quotes store them as their category and the price summary is keyed by
 * them, so a changed name no longer matches what is stored.
 */
export const EQUIPMENT = '장비비(크레인/스카이)';
export const LABOUR = '인건비/시공비';
export const OTHER_ITEMS = '기타품목';

/**
 * The first matching row wins, so the order is part of the rule. An acrylic sign's 설치비 is labour,
 * not a sign. 시공 counts only at the end of a name: '현수막 시공' is labour, '시공 현수막' a banner.
 */
export const ITEM_RULES: Rules = [
  [EQUIPMENT, /크레인|스카이|고소작업|사다리차|장비비|바가지|리프트/],
  [LABOUR, /인건비|시공비|설치비|철거비|기능공|기공|출장비|작업비|시공$/],
  ['화면교체/천갈이', /화면교체|천갈이|플렉스|후렉스|판갈이|면교체/],
  ['현수막/배너', /현수막|배너|게릴라|족자|에어간판|어깨띠/],
  ['실사출력/메뉴판', /실사|출력|썬팅|시트|메뉴판|스티커|포스터|게시판|코팅/],
  ['LED간판/채널', /led|채널|전면간판|돌출간판|후광|에폭시|네온|조명간판/i],
  ['입체/스카시간판', /스카시|아크릴|입체|갈바|포맥스|표찰|현판|명판|레이저|신주|스텐|간판/],
];

/** A group that the source has named holds, unless it says nothing. */
export function inferCategoryUniversal(name: string, given = ''): string {
  const stated = given.trim();
  // A stated group longer than 24 characters is tried against the rules first, but is still
  // returned when none of them matches.
  if (stated && stated !== '기타' && stated !== OTHER_ITEMS && stated.length <= 24) return stated;
  return firstMatch(ITEM_RULES, name.trim(), stated || OTHER_ITEMS);
}

export const SUBCONTRACT_RULES: Rules = [
  ['아크릴다보현판', /다보|샌드위치|현판/],
  ['고무/아크릴스카시', /스카시|고무|밀러|글씨|입체문자/],
  ['아크릴박스/큐브/모금함', /큐브|박스|모금함/],
  ['아크릴포켓/표찰/명패', /포켓|표찰|명패|키홀더/],
  ['광확산PC재단', /광확산|피씨|pc/i],
  ['등신대/피켓/칸막이', /등신대|피켓|핏켓|칸막이/],
  ['포맥스재단/가공', /포맥스|포매스|포맷스|폼보드/],
];

export const inferSubCatUniversal = (text: string) => firstMatch(SUBCONTRACT_RULES, text, '기타하청가공');
