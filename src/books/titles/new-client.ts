/** Whom a title is for when the firm knows nobody in it: its first words, as far as they can be a name. */
import { today } from '../../core/values/dates';
import { findCodes } from '../../korean/codes';
import { findDays, isHolidayName } from '../../korean/days';
import { districtsBefore } from '../../korean/names/districts';
import { isPractice, withoutLegalForm } from '../../korean/names/parties';
import {
  FAMILY,
  FORM_OF_ADDRESS,
  isCalledLikePerson,
  isFullName,
  personAt,
  residentOf,
} from '../../korean/names/residents';
import { findQuantities } from '../../korean/quantities';
import { findSizes } from '../../korean/sizes';
import { wordsLeft } from '../../korean/text';
import {
  BRANCH_SUFFIX_REGEX,
  FIRM_KIND,
  isAct,
  isFirmKind,
  isNobody,
  isPlace,
  isProductOrSpecWord,
  isProductWord,
  isSupply,
  isWorkWord,
  PERSON,
  saysHow,
} from '../../korean/trade-words';
import { findVerbs } from '../../korean/verbs';
import { isWordFor } from '../../korean/vocabulary';

/** 다온상사님, 다온상사에, 다온상사네 */
export const PARTICLE = new RegExp(`(?:님|에서|에게|한테|에|께|(?:^|(?<=${FIRM_KIND}))네)$`);

const INTRODUCTION = /^(?:새|첫|신규)\s?(?:손님|고객|거래처)(?:님|분)?[\s:,]+/;

/** "새로 생긴 하나약국", "이번에 오픈한 하나약국" */
const SINCE_WHEN = /^(?:새로|이번에|최근에?|얼마\s?전에?)\s?[가-힣]*[긴한온연된](?= \S+ \S)/;
/** "네이버 예약 정수진님 방수": where somebody has found the firm is nobody's name. */
const FOUND_BY =
  /^(?:네이버|카카오|카톡|숨고|당근|인스타(?:그램)?|블로그|오늘의집) (?:(?:예약|문의|견적|상담|고객|손님)\s+)?(\S+)/;

/** "김대리 소개 망원동 카페 바닥"; but "원장님 소개 현수막" is about him. */
const INTRODUCED_BY =
  /^(?:[가-힣]{1,3}(?:사장|실장|소장|부장|과장|대리|팀장|반장)님?|[가-힣]+(?:부동산|중개사)) 소개(?:로|받은|한)? (\S+)(?= \S)/;

/** "새 손님 김영수 도배", "손님 명함 3만원"; but "손님 대기실 간판" says where the sign hangs. */
export const withoutIntroduction = (title: string) =>
  title
    .replace(INTRODUCTION, '')
    .replace(SINCE_WHEN, '')
    .trimStart()
    .replace(INTRODUCED_BY, (typed, next: string) => (isProductOrSpecWord(next) ? typed : next))
    .replace(FOUND_BY, (typed, next: string) => (isNobody(next) || isProductOrSpecWord(next) ? typed : next))
    .replace(/^(?:현금|단골|동네|[가-힣]+던|(?:처음|새로)\s?온)?\s?손님\s+(\S+)/, (typed, next: string) =>
      isProductWord(next) ? next : typed,
    );

/** "여름 현수막", but "봄 간판" and "봄 카페 메뉴판" are for a shop called so. */
const isSeasonOf = (word: string, next: string) =>
  /^(?:봄|여름|가을|겨울)(?:맞이)?$/.test(word) && !/(?:간판|명함)$/.test(next) && !isFirmKind(next);

/** How a thing is: "새 간판", "깨진 유리". "큰 마트" is called so. */
const DESCRIBES =
  /^(?:[새헌큰긴옛첫흰뜬]|옛날|(?:깨|찢어|떨어|부서|부러|망가|벗겨|갈라|휘어|빠|꺼)진|고장난|오래된|녹슨|[낡작넓좁높낮얇짧젖썩삭검붉밝]은|(?:두꺼|어두|무거|가벼)운|하얀|까만|빨간|파란|노란|고급|미니|임시|벽걸이|이동식|접이식)$/;

/** 현수막 for "현수막2개", "현수막(2개)" and "현수막600x900"; nothing for "12개". */
const withoutMeasures = (word: string) =>
  wordsLeft(word, [...findQuantities(word), ...findSizes(word)]).replace(/[\s()]/g, '');

/** 이장님댁, 김씨네 */
const HOUSEHOLD = /(?:.댁|[님씨장니]네)$/;
export const VILLAGE = /(?:동|읍|면|리|마을|단지|역)$/;
/** 302호, B02호, 705-1203, and a plot's number */
const DOOR = /^(?:B?\d+호실?|\d{1,4}-\d{1,4}호?)$/;
const IS_FIRM = new RegExp(`${FIRM_KIND}$`);
const HAS_TENANTS = /(?:아파트|빌딩)$/;
export const DWELLING = /(?:빌라|맨션|주택|다세대|다가구|연립|원룸|오피스텔|아파트)$/;
/** Here every door has an owner who pays for himself. The flats of a 빌라 may all be one landlord's. */
export const APARTMENTS = /(?:아파트|단지|캐슬|래미안|푸르지오|자이|힐스테이트|아이파크|편한세상)$/;
/** 보성빌라, but not 옆빌라 and 신축빌라 */
const NAMED_DWELLING = /[가-힣]{2}(?<![신구]축)(?:빌라|맨션|원룸|오피스텔)$/;
/** 행운빌라, 효성상가, but not 지하상가 and 단독주택 */
const NAMED_BUILDING = new RegExp(`${NAMED_DWELLING.source}|[가-힣]{2}(?<!지하)(?:상가|타워|[플프]라자)$`);
const CROSSING = /(?:[사오삼]거리|로터리|시장)$/;

/** 한솔주택관리: who looks after the homes pays for what is repaired in them. */
const LOOKS_AFTER_HOMES = /[가-힣]{2}관리$/;
/** 까치산역 3번출구 앞 */
const WHERE = /^(?:[앞옆뒤안]|근처|건너편|맞은편|\d{1,2}번|(?:\d{1,2}번)?출구)에?$/;

/** 3층 할머니, 윗집 아저씨 */
export const NEIGHBOUR = /(?:집|\d층)$/;
/** What many private customers are called, so that only the place before it tells them apart. */
export const CALLED =
  /^(?:[가-힣]{1,3}씨|(?:이모|고모|삼촌|할머니|할아버지|할매|할배|아주머니|아줌마|아저씨|어르신|어머니?|아버지?|형|누나|언니|새댁)님?|\d+호실?)네?$/;
/** "302호 명패" is a sign, whoever orders it. */
const SIGN = /(?:판|패|표찰|스티커|시트지?|사인|현수막|배너|번호)$/;

/** A business by its kind, as people call a shop whose name they don't know. */
const SHOP_KIND = [
  FIRM_KIND,
  '슈퍼|경로당|태권도|합기도|필라테스|요가|헬스|독서실|사진관|체육관|고시텔|떡볶이|족발',
  '(?:안경|편의|문구|정육|음식|전문|판매|대리|잡화|가구|양복|제과|서|꽃|옷)점',
  '(?:태권도|합기도|검도|당구|볼링|골프|탁구|헬스|연습|세차|예식|수영)장',
  '(?:빨래|만화|피씨|PC|키즈|찜질|공부)방|(?:요가|요양|고시|조리|미술|한의)원',
  '[내외안]과|피부과|소아과|산부인과|이비인후과|비뇨기과',
].join('|');
const IS_SHOP_KIND = new RegExp(`^(?:${SHOP_KIND})$`);
export const isShopKind = (word: string) => IS_SHOP_KIND.test(word);
const SHOP = new RegExp(`(?:${SHOP_KIND}|[가-힣](?:집|가게|회관|샵|숍))$`);
export const isShop = (word: string) =>
  SHOP.test(word) && !isPlace(word) && !isProductOrSpecWord(word) && !isSupply(word);
const ANY_SHOP = new RegExp(`^(?:${SHOP_KIND}|.)?(?:집|가게|샵|숍)?$`);
/** 미용실 and 네일샵, but not 나래미용실: only who or what it is next to tells which. */
export const isAnyShop = (word: string) => ANY_SHOP.test(word);

/** "래미안 101동 1203호 김민정님 도배": the name belongs to the address, so that later either of them is enough. */
const withResident = (words: readonly string[], end: number) =>
  [...words.slice(0, end), personAt(words.slice(end).join(' '))].join(' ').trimEnd();

/** Who lives there, not the place, which many customers share: "정자동 이사장님댁", "래미안 105동 1204호". */
function residentIn([place = '', ...words]: readonly string[]): string {
  if (LOOKS_AFTER_HOMES.test(place) || (IS_FIRM.test(place) && !HAS_TENANTS.test(place))) return '';
  const [next = ''] = words;
  const isPerson = PERSON.test(next) || (CALLED.test(next) && !DOOR.test(next));
  if (HOUSEHOLD.test(next) || ((VILLAGE.test(place) || NEIGHBOUR.test(place)) && isPerson))
    return `${place} ${next}`;
  const door = words.findIndex((word) => DOOR.test(word));
  const isAddress = words
    .slice(0, Math.max(0, door))
    .every(
      (word) =>
        /^\d/.test(word) ||
        word === '상가' ||
        DWELLING.test(word) ||
        !(isNobody(word) || isProductOrSpecWord(word)),
    );
  if (door >= 0 && door < 4 && isAddress) return withResident([place, ...words], door + 2);
  // Of "래미안 305동 도배" the block at least: 래미안 has hundreds of customers. A factory or a university has only one payer.
  const isBlock = DWELLING.test(place) ? /^\d+동$/ : /^\d{3,4}동$/;
  if (isBlock.test(next) && !/대(?:학교?)?$/.test(place)) return withResident([place, ...words], 2);
  // 은행사거리 수학학원, 까치산역 3번출구 미용실, 서초동 삼성빌라
  const at = words.findIndex((word) => !WHERE.test(word));
  const called = words[at] ?? '';
  return (VILLAGE.test(place) || CROSSING.test(place)) && (isShop(called) || NAMED_DWELLING.test(called))
    ? [place, ...words.slice(0, at + 1)].join(' ')
    : '';
}

/** A customer who is known by nothing but the door: "302호", "201동 1103호", "3층 할머니". */
function behindDoor(words: readonly string[]): string {
  const [first = ''] = words;
  if (!/^\d+(?:층|동|호실?)$/.test(first) || words.some((word) => SIGN.test(word))) return '';
  return residentIn(words) || (DOOR.test(first) ? first : '');
}

const IS_ADDRESSED = new RegExp(`^${FORM_OF_ADDRESS}$`);
/** 래미안 101동 1203호 김민정, also for "김민정님 래미안 101동 1203호 도배". */
function namedBeforeDoor(words: readonly string[]): string {
  const person = personAt(words.join(' '));
  const home = person && residentIn(words.slice(IS_ADDRESSED.test(words[1] ?? '') ? 2 : 1));
  return home && /\d(?:동|호)실?$/.test(home) ? `${home} ${person}` : '';
}

const isLegalForm = (word: string) => word !== '' && !withoutLegalForm(word).trim();
/** "법무법인 한길 명판", but "세무법인 기장료" is what the firm pays there. */
const namesPractice = (first: string, second: string) => isPractice(first) && !/[료비세금]$/.test(second);
/** "주식회사 다온상사", "다온상사 주식회사": the form belongs to the name, on either side. */
function firmWithForm([first = '', second = '']: readonly string[]): string {
  const name = isLegalForm(first) || namesPractice(first, second) ? second : isLegalForm(second) ? first : '';
  return name && !isNobody(name) && !isProductOrSpecWord(name) ? `${first} ${second}` : '';
}

/** "구청 홍보과 배너": each department orders and pays for itself. */
const OFFICE = /(?:[시군구도]청|교육청|사무소|주민센터|보건소|공단|대학교?)$/;
const DEPARTMENT = /[가-힣]{2}[과팀]$/;
export const isOffice = (name: string) => OFFICE.test(name);

/** Who orders for his own customers: "새봄기획 하나약국 간판" is paid by 새봄기획, and 하나약국 is where it hangs. */
const ORDERS_FOR_OTHERS = /(?:기획|광고사?|애드|디자인|건설|인테리어)$/;
const isSite = (first: string, second: string) =>
  ORDERS_FOR_OTHERS.test(withoutLegalForm(first).trim()) && isShop(second) && !isAnyShop(second);

/** "원조 곱창", "옛날 통닭": a shop praises its dish, and is called by both words. */
const PRAISE = /^(?:원조|소문난|옛날)$/;

/**
 * "올리브 헤어", "더 키친", "역삼 하나약국": the first word by itself is no name. "박사장 카페 간판" is for 박사장, and
 * "이정호님 아파트 창호" for 이정호.
 */
function nameBehind([first = '', second = '', third]: readonly string[]): string {
  const isOther =
    IS_FIRM.test(first) || PERSON.test(first) || personAt(first) !== '' || isSite(first, second);
  if (!third || isOther || isProductOrSpecWord(second) || isSupply(second)) return '';
  const isEatery = DISH.test(second) && isProductOrSpecWord(third);
  // "별난만두 인테리어 시공": 인테리어 is a firm's trade only where its own goods follow.
  const isWork = second === '인테리어' && (isAct(third) || !isProductOrSpecWord(third));
  return ((isFirmKind(second) || isShop(second)) && !isWork) ||
    isEatery ||
    PRAISE.test(first) ||
    /^(?:[가-힣]|\d+시)$/.test(first)
    ? `${first} ${second}`
    : '';
}

/** 신축빌라, but not 도배 and the 사는 of "일산 사는 처남" */
const mayBeName = (word: string) =>
  !(isNobody(word) || isProductOrSpecWord(word) || isSupply(word) || isWorkWord(word) || saysHow(word)) &&
  !/[가-힣]는$/.test(word);

/** "연남동 수제버거 간판", "수원 영통 빵굽는마을 간판": where a shop is is never its whole name, and alone no name at all. */
function nameInDistrict(words: readonly string[]): string | undefined {
  const at = districtsBefore(words);
  if (!at) return undefined;
  const [name = '', next, work] = words.slice(at);
  if (!next || !mayBeName(name) || isSeasonOf(name, next)) return '';
  // 제주 감귤창고 카페
  const kind = work && (isFirmKind(next) || (PRAISE.test(name) && mayBeName(next))) ? [next] : [];
  return [...words.slice(0, at), name.replace(PARTICLE, ''), ...kind].join(' ');
}

/** 왕돈까스 is lunch as well, so the word by itself names no shop. */
const DISH =
  /.(?:돈까스|국수|냉면|만두|짬뽕|곱창|순대국?|보쌈|통닭|해장국|설렁탕|감자탕|막걸리|파스타|버거|토스트)$/;
/** Shops that are often called by their kind first: 카페 온기, 미용실 하루. */
const isFirstOfName = isWordFor('firmFirst');
/**
 * "성수동 카페 온기 간판": 온기 may be the shop's name or what the sign is like. On an account of 성수동 카페 the debts of all
 * the cafés there would come together.
 */
export function mayBeNamedBehindKind(words: readonly string[]): boolean {
  const at = words.findIndex((word) => isFirstOfName(word));
  const where = words.slice(0, Math.max(0, at)).filter((word) => !WHERE.test(word));
  const [name = '', work = ''] = words.slice(at + 1);
  const isInDistrict = where.length > 0 && districtsBefore(where) === where.length;
  const isKnown =
    isNoName(name) ||
    // 전기 공사
    isProductWord(name + work) ||
    [DESCRIBES, WHERE, PERSON, CALLED].some((kind) => kind.test(name)) ||
    findDays(name, { today: today() }).length > 0;
  return isInDistrict && !isKnown && !isAct(work) && (isTask(work) || isSupply(work));
}

/** The first word, or the first two when the second is a branch and an item follows: "다온상사 강남점 간판". */
export function guessNewClient(text: string): string {
  // 만원 김밥집
  const priced = findCodes(text).find(({ code, start }) => code === 'name' && start === 0);
  if (priced) return text.slice(0, priced.end);
  // 나래미용실/간판, (나래미용실) 간판, 정자동 이사장님댁에, 행복빌라 302호에서
  const separate = withoutIntroduction(text)
    // 다온식당 사장님 소개로 별빛식당
    .replace(/^(?:\S+(?: \S+님)? 소개(?:로|받은|한)|\S+님 소개) (?=\S+ \S)/, '')
    .replace(/(?<=[가-힣])[/·|](?=[가-힣])/g, ' ')
    .replace(/^\(([가-힣]{2,})\)/, '$1');
  const words = separate.split(' ').map((word) => {
    const bare = word.replace(PARTICLE, '');
    return HOUSEHOLD.test(bare) || DOOR.test(bare) ? bare : word;
  });
  while (saysHow(words[0] ?? '')) words.shift();
  // 천호대로 123 신축공사 가림막
  if (STREET.test(words[0] ?? '') && /^\d[\d-]*$/.test(words[1] ?? '')) words.splice(0, 2);
  // "김사장 대성건설 간판" is for the firm, "최사장 주방 리모델링" and "박사장 잔넬 교체" for the person.
  const [person = '', firm = '', work] = words;
  const isNamed = (isShop(firm) || BRANCH_SUFFIX_REGEX.test(firm)) && !isNobody(firm);
  const isFirm = isNamed || withoutLegalForm(firm) !== firm;
  if (PERSON.test(person) && work && isFirm && !isProductOrSpecWord(firm)) words.shift();
  const called = firmWithForm(words) || behindDoor(words) || namedBeforeDoor(words);
  if (called) return called;
  const [typed = '', second = '', third] = words;
  const first = typed.replace(/,$/, '');
  // 현수막, 화장실 표지판, 식당 간판, "장판하고 도배"
  const [goods = ''] = withoutMeasures(first).split(/(?:하고|이?랑)$/);
  if (isProductOrSpecWord(goods) || isNobody(goods)) return '';
  if (DESCRIBES.test(first) && (isProductOrSpecWord(second) || isSupply(second))) return '';
  // What is counted right after its name is an item: "팻말 12개".
  if (second && !withoutMeasures(second)) return '';
  // "감사패 제작", "욕조 철거", "초대장 인쇄 200매": the first word is the thing, unless it is surely somebody.
  const others = words.slice(1).map(withoutMeasures).filter(Boolean);
  const isDoneTo =
    isAct(others[0] ?? '') && !others.some((word) => isProductOrSpecWord(word) && !isAct(word));
  const isSomebody = soundsLikeCustomer(first) || NAMED_BUILDING.test(first) || WITH_ROLE.test(first);
  if (isDoneTo && !isSomebody) return '';
  // 설날 현수막
  if (findDays(first, { today: today() })[0] || isHolidayName(first) || isSeasonOf(first, second)) return '';
  if (mayBeNamedBehindKind(words)) return '';
  const resident = residentIn(words);
  if (resident) return resident;
  // 공사 is a kind of work.
  const isBranch =
    third &&
    BRANCH_SUFFIX_REGEX.test(second) &&
    !second.endsWith('공사') &&
    !isProductOrSpecWord(second) &&
    !isSite(first, second);
  const isDepartment = third && OFFICE.test(first) && DEPARTMENT.test(second);
  if (isBranch || isDepartment) return `${first} ${second}`;
  const shop = nameBehind(words) || nameInDistrict(words);
  return shop ?? ADDRESSED_NAME.exec(first)?.[1] ?? first.replace(PARTICLE, '');
}

const HOME = new RegExp(`${HOUSEHOLD.source}|[가-힣]집$`);
const ROLE = '(?:사장|대표|원장|실장|점장|소장)';
/** 최영호사장님 */
const ADDRESSED_NAME = new RegExp(`^(${FAMILY}[가-힣]{2})${ROLE}님?$`);

function isPrivate(name: string, isPerson: (name: string) => boolean): boolean {
  const called = name.trim().split(/\s+/).at(-1) ?? '';
  const whole = name.replace(/\([^()]*\)$| 고객님?$/, '').trim();
  return CALLED.test(called) || HOME.test(called) || isPerson(whole) || residentOf(whole) !== undefined;
}

/** 정자동 이모, 302호, 빨간대문집, 김영수: nobody there is in charge of anything. */
export const isPrivateCustomer = (party: string): boolean => isPrivate(party, isCalledLikePerson);

const TITLED = `${FAMILY}(?:사장|대표|원장|실장|점장|소장|과장|부장|차장|팀장|이사|선생|여사)`;
const HAS_TITLE = new RegExp(`(?:^|\\s)${TITLED}$`);
const IS_TITLED = new RegExp(`^${TITLED}님?$`);
/** 박사장, 이사장님: as many are called so as 박씨. */
export const isCalledByTitle = (name: string) => IS_TITLED.test(name);
/** How a message speaks to a client: "하늘카페 담당자님", but "광교 김사장님" and "2층 사모님" by their name alone. */
export function addressOf(name: string, otherwise: string): string {
  if (/[가-힣]{2}님$/.test(name)) return name;
  return `${name}${HAS_TITLE.test(name) ? '님' : otherwise}`;
}

/**
 * "김씨 전등", "3층 할머니 수전": what somebody at home pays for is work, also without a word of the trade. `text` has no
 * sums.
 */
export function isWorkAtHome(text: string): boolean {
  const words = text.trim().split(/\s+/);
  const name = words.slice(0, 2).findLastIndex((word) => CALLED.test(word) || HOME.test(word));
  return (
    name >= 0 && words.slice(name + 1).some((word) => word && (isSupply(word) || isProductOrSpecWord(word)))
  );
}

const ADDRESSED = new RegExp(`\\s${ROLE}님?$`);
/** 김도윤 실장님, 한지수님 */
const WITH_ROLE = new RegExp(`^${FAMILY}(?!${ROLE})[가-힣]{2}(?:\\s?(?:${ROLE}|고객)님?|님)(?![가-힣])`);
/** "현수막 9만원 다온상사", "현수막 9만원 (김영수)": what stands behind the price is a customer only as a whole name. */
export const clientBehind = (text: string): string =>
  [text, ...(text.match(/\([^()]+\)/g) ?? [])].map(wholeNameIn).find(Boolean) ?? '';

function wholeNameIn(text: string): string {
  const said = text.replace(/^[\s,(/]+|[\s,)]+$/g, '').replace(ADDRESSED, '');
  const called = said.split(' ').at(-1)!.replace(PARTICLE, '');
  const isName =
    (isShop(called) && !isAnyShop(called)) ||
    (isFullName(called) && !VILLAGE.test(called)) ||
    HOUSEHOLD.test(called) ||
    (said.includes(' ') && DOOR.test(called));
  const name = isName ? guessNewClient(said) : '';
  return name === said.replace(PARTICLE, '') ? name : '';
}

/** What nobody would take for goods, even if nothing else is said. */
export const soundsLikeCustomer = (name: string): boolean =>
  [SHOP, IS_FIRM, PERSON, VILLAGE, BRANCH_SUFFIX_REGEX, NAMED_DWELLING].some((kind) =>
    kind.test(name.split(' ').at(-1)!),
  ) ||
  withoutLegalForm(name) !== name ||
  isPrivate(name, isFullName);

const STREET = /^[가-힣]{2,}(?:로|길)$/;
const ADDRESS = /^\d[\d-]*$|(?:[가-힣]{2}[시구군읍면]|[가-힣]{2,}(?:로|길))$/;
/** What a visit is for, and never a name. */
const isTask = (word: string) =>
  (isProductOrSpecWord(word) && word !== '예약') ||
  /^(?:견적|문의|시안)/.test(word) ||
  findVerbs(word)[0]?.start === 0;
const isNoName = (word: string) =>
  isTask(word) ||
  isNobody(word) ||
  isSupply(word) ||
  saysHow(word) ||
  ADDRESS.test(word) ||
  /^(?:예약|통화|연락|소개)/.test(word);

/**
 * Whom a job without a price is for, wherever the name stands: "실측 온누리약국", "최영호 사장님 미팅". No debt asks for a
 * name here, so only what nobody takes for anything else is one. `text` has no days, times and numbers.
 */
export function newVisitedClient(text: string): string {
  const words = text.split(' ').filter(Boolean);
  if (!words.some((word) => isTask(word) || isSupply(word))) return '';
  for (const [at, word] of words.entries()) {
    if (isNoName(word)) continue;
    const rest = words.slice(at);
    if (mayBeNamedBehindKind(rest)) return '';
    // As before the goods of a priced title, so that both find the same name.
    const name = guessNewClient([...rest, '간판'].join(' '));
    const last = name.split(' ').at(-1)!;
    const isPart = last !== name;
    if (
      (isShop(last) && (isPart || !isAnyShop(last))) ||
      NAMED_DWELLING.test(last) ||
      (isPart && (BRANCH_SUFFIX_REGEX.test(last) || /\d호$/.test(last))) ||
      residentOf(name) ||
      withoutLegalForm(name) !== name ||
      WITH_ROLE.test(rest.join(' '))
    )
      return name;
  }
  return '';
}
