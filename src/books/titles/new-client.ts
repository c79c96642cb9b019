/** Whom a title is for when the firm knows nobody in it: its first words, as far as they can be a name. */
import { today } from '../../core/values/dates';
import { endsInConsonant } from '../../core/values/hangul';
import { BANK } from '../../korean/codes';
import { findDays, isHolidayName } from '../../korean/days';
import { hasSum } from '../../korean/money/amounts';
import { COUNT } from '../../korean/money/numerals';
import { districtsBefore } from '../../korean/names/districts';
import { isPractice, withoutLegalForm } from '../../korean/names/parties';
import {
  FORM_OF_ADDRESS,
  isCalledLikePerson,
  isFullName,
  personAt,
  residentOf,
} from '../../korean/names/residents';
import { findQuantities } from '../../korean/quantities';
import { findSizes } from '../../korean/sizes';
import { wordsLeft } from '../../korean/text';
import { findTimes } from '../../korean/times';
import {
  BRANCH_SUFFIX_REGEX,
  FAMILY,
  FIRM_KIND,
  isAct,
  isFirmKind,
  isNobody,
  isOfTrade,
  isPlace,
  isProductOrSpecWord,
  isStock,
  isSupply,
  isSupplyShop,
  PERSON,
  SHOP_OF_GOODS,
  saysHow,
  withNamesJoined,
} from '../../korean/trade-words';
import { endsClause, findVerbs, isPredicate, saysWhich } from '../../korean/verbs';
import { isWordFor } from '../../korean/vocabulary';

/** 다온상사님, 다온상사에, 다온상사네 */
const PARTICLE = new RegExp(
  `(?:님(?:이랑|한테서?|에게서?|께)?|에서|에게서?|한테서?|에|께|(?<=${FIRM_KIND})네)$`,
);

/** 우림전기가, 하나약국은, 미리내스튜디오랑, 오복정육점네 */
const TOLD_OF = /^(.{2,}?)(이랑|랑|하고|와|이|가|은|는|네|도)$/;
/** Others stand behind a vowel: 박도은 and 한우본가 end so by themselves. */
const BEHIND_CONSONANT = /^(?:이랑|하고|이|은|네|도)$/;
const BEHIND_VOWEL = /^(?:랑|하고|와|가|는|네|도)$/;

/** A name without the particle that hangs on it. What may as well be its end stays: 멍멍이, 한사랑, 둘리네. */
export function withoutParticle(typed: string): string {
  const word = typed.replace(PARTICLE, '');
  const [, name = '', particle = ''] = TOLD_OF.exec(word) ?? [];
  const isParticle = (endsInConsonant(name) ? BEHIND_CONSONANT : BEHIND_VOWEL).test(particle);
  if (word !== typed || !isParticle || isFullName(word) || HOUSEHOLD.test(word)) return word;
  if (soundsLikeCustomer(name)) return name;
  const isClear =
    /^[가은는]$/.test(particle) ||
    (/^[이네]$/.test(particle) && name.length > 2) ||
    // But 안면도
    (particle === '도' && name.length > 3);
  return isClear && !soundsLikeCustomer(word) ? name : word;
}

/** How a client was found is said before the name: "새 손님 김영수", "새로 생긴 하나약국", "네이버 예약 정수진님", "김대리 소개 망원동 카페". */
const INTRODUCTION = new RegExp(
  `^(?:${[
    '(?:(?:새|첫|신규|현금|단골|동네|[가-힣]+던|(?:처음|새로)\\s?온)\\s?)?(?:손님|고객|거래처)(?:님|분)?',
    '[가-힣]+던 (?:분|사람|아저씨|아주머니)',
    '(?:새로|이번에|최근에?|얼마\\s?전에?)\\s?[가-힣]*[긴한온연된]',
    '(?:네이버|카카오|카톡|숨고|당근|인스타(?:그램)?|블로그|오늘의집)(?: (?:예약|문의|견적|상담|고객|손님))?',
    '(?:[가-힣]{1,3}(?:사장|실장|소장|부장|과장|대리|팀장|반장)님?|[가-힣]+(?:부동산|중개사))(?:에서|이|가)? 소개(?:로|받은|한|해준)?',
  ].join('|')})[\\s:,]+(\\S+)(?= \\S|$)`,
);
/** "손님 대기실 간판" says where the sign hangs. */
export const withoutIntroduction = (title: string) =>
  title.trimStart().replace(INTRODUCTION, (typed, next: string) => (isPlace(next) ? typed : next));

/** "서울역 앞 커피나무 간판": nobody knows the place, and what is named behind it has the work done. */
const BESIDE_PLACE =
  /^\S{2,} (?:(?:[정후]문|\d+번 ?출구) ?)?(?:(?:옆|앞|뒤|건너편|맞은편|근처|입구)(?:에(?: 있는)?)?|(?<=출구 ?)) (\S+)(?= \S)/;

/** "옆 가게 소문난김밥 배너": who is there has a name, where an 옆집 alone has none. */
const NEXT_DOOR = /^(?:바로 )?([옆앞뒷윗]|같은) ?(집|가게|건물)(?: \d+층)?(?:(?:에|은|는)? (\S+)(?= \S))?/;

/** "여름 현수막", but "봄 간판" and "봄 카페 메뉴판" are for a shop called so. */
const isSeasonOf = (word: string, next: string) =>
  /^(?:봄|여름|가을|겨울)(?:맞이)?$/.test(word) && !/(?:간판|명함)$/.test(next) && !isFirmKind(next);

/** How a thing is, or what it is for: "새 간판", "깨진 유리", "돌릴 달력". "큰 마트" is called so. */
const DESCRIBES =
  /^(?:[새헌큰긴옛첫흰뜬]|옛날|(?:깨|찢어|떨어|부서|부러|망가|벗겨|갈라|휘어|빠|꺼)진|고장난|오래된|녹슨|[낡작넓좁높낮얇짧젖썩삭검붉밝]은|(?:두꺼|어두|무거|가벼)운|하얀|까만|빨간|파란|노란|고급|미니|임시|벽걸이|이동식|접이식|[가-힣]*(?:[돌올내버드뿌]릴|시킬|붙일|쓸|[가-힣][줄할]))$/;

/** 현수막 for "현수막2개", "현수막(2개)" and "현수막600x900"; nothing for "12개". */
const withoutMeasures = (word: string) =>
  wordsLeft(word, [...findQuantities(word), ...findSizes(word)]).replace(/[\s()]/g, '');

/** "3단 메뉴판", "4인용 식탁": how large a thing is. */
const COUNTS_PARTS = /^\d+(?:[가-힣]|[가-힣]용|[가-힣]짜리)$/;

/** 이장님댁, 김씨네 */
export const HOUSEHOLD = /(?:.댁|[님씨장니]네)$/;
/** 정자동, 금곡리, but not 늘봄갤러리 */
export const VILLAGE = /(?:(?<![가-힣]{4})[동읍면리]|마을|단지|역)$/;
/** 302호, B02호, 705-1203, and a plot's number */
const DOOR = /^(?:B?\d+호실?|\d{1,4}-\d{1,4}호?)$/;
const HOUSE_NUMBER = /\d동$/;
const IS_FIRM = new RegExp(`${FIRM_KIND}$`);
const HAS_TENANTS = /(?:아파트|빌딩)$/;
export const DWELLING = /(?:빌라|맨션|주택|다세대|다가구|연립|원룸|오피스텔|아파트)$/;
/** 보성빌라, but not 옆빌라 and 신축빌라 */
const NAMED_DWELLING = /[가-힣]{2}(?<![신구]축)(?:빌라|맨션|원룸|오피스텔)$/;
/** 행운빌라, 효성상가, but not 지하상가 and 단독주택 */
const NAMED_BUILDING = new RegExp(`${NAMED_DWELLING.source}|[가-힣]{2}(?<!지하)(?:상가|타워|[플프]라자)$`);

/** 한솔주택관리: who looks after the homes pays for what is repaired in them. */
const LOOKS_AFTER_HOMES = /[가-힣]{2}관리$/;

/** 3층 할머니, 윗집 아저씨 */
export const NEIGHBOUR = /(?:집|\d층)$/;
/** What many private customers are called, so that only the place before it tells them apart. */
export const CALLED =
  /^(?:[가-힣]{1,3}씨|(?:이모|고모|삼촌|할머니|할아버지|할매|할배|아주머니|아줌마|아저씨|어르신|어머니?|아버지?|형|누나|언니|새댁)님?|\d+호실?)네?$/;
/** "302호 명패" is a sign, whoever orders it. */
export const SIGN = /(?:판|패|표찰?|스티커|시트지?|사인|현수막|배너|번호|메뉴|글씨|함)$/;

/** A business by its kind, as people call a shop whose name they don't know. */
const SHOP_KIND = [
  FIRM_KIND,
  '슈퍼|경로당|태권도|합기도|필라테스|요가|헬스|독서실|사진관|체육관|고시텔|떡볶이|족발',
  SHOP_OF_GOODS,
  '(?:서|꽃|옷)점',
  '(?:태권도|합기도|검도|당구|볼링|골프|탁구|헬스|연습|세차|예식|수영)장',
  '(?:빨래|만화|피씨|PC|키즈|찜질|공부)방|(?:요가|요양|고시|조리|미술|한의)원',
  '[내외안]과|피부과|소아과|산부인과|이비인후과|비뇨기과',
].join('|');
const SHOP = new RegExp(`(?:${SHOP_KIND}|[가-힣](?:집|가게|회관|샵|숍))$`);
export const isShop = (word: string) => SHOP.test(word);
const ANY_SHOP = new RegExp(`^(?:${SHOP_KIND}|.)?(?:집|가게|샵|숍)?$`);
/** 미용실 and 네일샵, but not 나래미용실: only who or what it is next to tells which. */
export const isAnyShop = (word: string) => ANY_SHOP.test(word);

const isHomeNumber = (word: string) => DOOR.test(word) || /^\d+(?:동|단지|차)$/.test(word);

/** "구청 홍보과 배너": each department orders and pays for itself. */
const OFFICE = /(?:[시군구도]청|교육청|사무소|주민센터|보건소|공단|대학교?)$/;
const DEPARTMENT = /[가-힣]{2}[과팀]$/;

const isLegalForm = (word: string) => word !== '' && !withoutLegalForm(word).trim();
const IS_BANK = new RegExp(`^${BANK}$`);
/** 한솔주택관리 pays for what is done in all of its houses: the 302호 behind it is no customer of its own. */
const isFirm = (word: string) =>
  (IS_FIRM.test(word) && !HAS_TENANTS.test(word)) || LOOKS_AFTER_HOMES.test(word) || IS_BANK.test(word);

/** Only where somebody is: 역삼, 정자동, 은행사거리. */
const isWhere = (name: readonly string[], last: string) =>
  districtsBefore(name) === name.length || (VILLAGE.test(last) && !isFirm(last));

/** Whether a word still belongs to the name before it: the 1203호 of a home, the shop of a district, the branch of a firm. */
function goesOn(name: readonly string[], typed: string, next = ''): boolean {
  const word = withoutParticle(typed);
  const last = name.at(-1)!;
  if (isLegalForm(word)) return true;
  if (isLegalForm(last) || isPractice(last)) return !isProductOrSpecWord(word) && !/[료비세금]$/.test(word);
  // 래미안 101동 1203호, 보성상가 202호; but "김영희 1차 기성" is a stage of the work.
  if (isHomeNumber(word)) return !isFirm(last) && !(word.endsWith('차') && (personAt(last) || isStage(next)));
  // "분당 김영희 사다리차 2차" were two lorries.
  if (isHomeNumber(next)) return !isFirm(last) && !isProductOrSpecWord(word) && !isSupply(word);
  if (NEIGHBOUR.test(last) && CALLED.test(word)) return true;
  if (isHomeNumber(last)) return personAt(`${typed} ${next}`) !== '';
  // So short a word is mostly a place, or begins a name of two words.
  const isPlaceOrPart = /^[가-힣]{1,3}$/.test(last) && !soundsLikeCustomer(last);
  if (!next)
    return (
      endsName(typed, word) &&
      !isWhole(last) &&
      (isShop(word) || (isPlaceOrPart && !isOfTrade(last) && isUnknownWord(word)))
    );
  if (isWhere(name, last)) return isShop(word) || isUnknownWord(word);
  // 카페 온기, 미용실 하루, 24시 해장국, but not 동네 꽃집 화분
  if ((isFirmKind(last) && districtsBefore(name) === name.length - 1) || last === '24시')
    return isUnknownWord(word) && !isAct(next);
  if (OFFICE.test(last) && DEPARTMENT.test(word)) return true;
  if (BRANCH_SUFFIX_REGEX.test(word) && !(isFirm(last) && isShop(word))) return !isProductOrSpecWord(word);
  if (isFirm(last) || BRANCH_SUFFIX_REGEX.test(last) || PERSON.test(last) || personAt(last)) return false;
  // "별난만두 인테리어 시공": 인테리어 is a firm's trade only where its own goods follow.
  if (word === '인테리어') return isProductOrSpecWord(next) && !isAct(next);
  // 대한타일 한남카페: who sells the tiles, and where they are laid.
  if (isShop(word)) return !(isSupplyShop(last) && isNamedShop(word));
  // 풍암 족발야시장, 금당 낚시
  return isPlaceOrPart && isUnknownWord(word) && isProductOrSpecWord(next);
}
/** Right before a sum: "달빛 카페 50만원 입금", "소담 국수 50만원 입금", but neither "보성빌라 인테리어 4400만원" nor "용접 김반장 10만원". */
const endsName = (typed: string, word: string) =>
  /^[가-힣A-Za-z&][가-힣A-Za-z\d&]*$/.test(word) &&
  !isStock(word) &&
  !/인테리어|[료비세금]$/.test(word) &&
  ![IS_ADDRESSED, PERSON, CALLED].some((other) => other.test(typed)) &&
  !findVerbs(word)[0];
const isWhole = (name: string) => isFirm(name) || PERSON.test(name) || isFullName(name) || name.endsWith(',');
/** But 12월 is no name, and 맛있는 is said of one. */
const isUnknownWord = (word: string) => !isOfTrade(word) && !/^\d{1,2}[월일]|[가-힣]는$/.test(word);

/** "태성건업 1차 기성" */
const isStage = isWordFor('stage', 'deposit');

const IS_ADDRESSED = new RegExp(`^${FORM_OF_ADDRESS}$`);
/** "사장님이랑 통화함 간판 150만원": whoever that is, he isn't called so. */
const IS_TALKED_TO = /^(?:사장|대표|원장|실장|점장|소장|사모|고객|손)님(?:이?랑|하고|[과와])$/;
/** "커피믹스랑 휴지", but not "노랑 통닭" */
const JOINS_GOODS = /[가-힣]{2}(?:랑|하고)$/;
/** "급하다 해서", "애들이랑": whatever is told before the matter itself, nobody is called so. */
export const isBeside = (word: string) => endsClause(word) || JOINS_GOODS.test(word);
/** 완료 현수막, 변경 스티커, 잡았어 */
const isDeed = (word: string) =>
  isPredicate(word) ||
  saysWhich(word) ||
  findVerbs(word).some(
    ({ verb, end }) => ['finish', 'cancel', 'correct', 'move'].includes(verb) && end === word.length,
  );
/** "최반장이랑 보람빌라 번호판", "김기사 불러서 하늘빌라 간판": who only comes along. */
const HELPER =
  /^[가-힣]{1,3}(?:반장|기사|목수|씨)님?(?:(?:이?랑|하고|[과와])(?: (?:같이|함께|둘이))?| (?:불러서?|데리고)) (?=\S)(?![가-힣]{1,3}(?:반장|기사|목수|[씨군])님?(?: |$))/;
const IS_SUBJECT = /(?<=..)(?:에서|[이가은는])$/;
/** "쉬는날인데 급하다 해서 명동분식 배너": whom the work is for is named in its own clause, unless the one before names somebody. */
function ownClause(words: readonly string[]): string[] {
  const isOfMatter = (word: string) =>
    isProductOrSpecWord(word) || soundsLikeCustomer(word.replace(IS_SUBJECT, ''));
  const matter = words.findIndex(isOfMatter);
  const before = matter < 0 ? words : words.slice(0, matter);
  return words.slice(before.findLastIndex(endsClause) + 1);
}

/** The words from the name on, up to a price: without how the customer was found, and where he is. */
function wordsFromName(text: string): string[] {
  const said = withoutIntroduction(text)
    .replace(HELPER, '')
    // 김민정님 소개 최유나님
    .replace(/^\S+님 소개(?:로|받은|한)? (?=\S+ \S)/, '')
    .replace(BESIDE_PLACE, (typed, next: string) => (isOfTrade(next) ? typed : next))
    .replace(NEXT_DOOR, (_, side: string, house: string, next = '') =>
      isNamedShop(withoutParticle(next)) ? next : `${side}${house} ${next}`.trim(),
    )
    // 나래미용실/간판, (나래미용실) 간판
    .replace(/(?<=[가-힣])[/·|](?=[가-힣])/g, ' ')
    .replace(/^\(([가-힣]{2,})\)/, '$1')
    // 천호대로 123 신축공사 가림막
    .replace(/^[가-힣]{2,}(?:로|길) \d[\d-]*(?: |$)/, '')
    .split(' ');
  const words = ownClause(said);
  while (saysHow(words[0] ?? '') || isDeed(words[0] ?? '')) words.shift();
  const price = words.findIndex((word, at) => at > 0 && hasSum(word));
  if (price > 0) words.length = price;
  // "김사장 대성건설 간판" is for the firm, and "박정호님 힐스테이트 205동 1702호" for who lives there.
  const [person = '', firm = ''] = words;
  if (PERSON.test(withoutParticle(person)) && (isNamedShop(firm) || withoutLegalForm(firm) !== firm))
    words.shift();
  const door = words.findLastIndex(isHomeNumber);
  const resident = door > 1 && personAt(words.join(' '));
  if (resident) {
    words.splice(door + 1, 0, resident);
    words.splice(0, IS_ADDRESSED.test(words[1]!) ? 2 : 1);
  }
  return words;
}

/** 302호, (주), 법무법인, 3층 할머니: a name begins so, whatever it sounds like. */
const beginsName = (first: string, second: string) =>
  isHomeNumber(first) ||
  isLegalForm(first) ||
  isPractice(first) ||
  (NEIGHBOUR.test(first) && CALLED.test(second));

/** 12, 두 군데 */
const IS_NUMBER = new RegExp(`^(?:[\\d.,]*|${COUNT})$`);
/** Goods, a day, a figure, or what is said of them. */
function isNoCustomer(first: string, second: string): boolean {
  const isDay = findDays(first.replace(/분$/, ''), { today: today() })[0] || isHolidayName(first);
  if (isDay || isSeasonOf(first, second)) return true;
  if (beginsName(first, second)) return SIGN.test(second);
  const [goods = ''] = withoutMeasures(first).split(/(?:하고|이?랑|들)$/);
  if (IS_NUMBER.test(first) || isProductOrSpecWord(goods) || isNobody(goods)) return true;
  if (IS_TALKED_TO.test(first) || JOINS_GOODS.test(first)) return true;
  if (DESCRIBES.test(first) && isProductOrSpecWord(second)) return true;
  // What is counted or worked on right behind its name is a thing: "팻말 12개", "욕조 철거".
  const isThing = second !== '' && (!withoutMeasures(second) || isAct(second));
  return isThing && !(soundsLikeCustomer(first) || NAMED_BUILDING.test(first) || WITH_ROLE.test(first));
}

/** "어제 | 다온상사 간판", "4월 6일 오전에 | 다온상사 간판", but "추석 현수막" */
function withoutWhen(text: string): string {
  const whens = [...findDays(text, { today: today() }), ...findTimes(text)];
  const when = whens.find(({ start }) => !text.slice(0, start).trim());
  if (!when || isHolidayName(text.slice(when.start, when.end).trim())) return text;
  return withoutWhen(text.slice(when.end).trimStart());
}

/** The first word that can be a name, with those that go on with it: "다온상사 강남점 간판", "래미안 101동 1203호 김민정님 도배". */
export function guessNewClient(typed: string): string {
  const text = withoutWhen(withNamesJoined(typed));
  // Of a bare 부동산 only the place tells which.
  const [placed = '', shop = ''] = BESIDE_PLACE.exec(text) ?? [];
  if (isAnyShop(shop) && !isPlace(shop) && !isProductOrSpecWord(shop)) return placed;
  const words = wordsFromName(text);
  const [said = '', second = ''] = words;
  const whole = said.replace(/,$/, '');
  // 동아어닝에 is a name, where 동아어닝 may be goods.
  const first = PARTICLE.test(whole) ? whole : withoutParticle(whole);
  if (isNoCustomer(first, second)) return '';
  let end = 1;
  while (end < words.length && goesOn(words.slice(0, end), words[end]!, words[end + 1])) end++;
  const name = words.slice(0, end);
  if (districtsBefore(name) === end) return '';
  const called = withoutParticle(name.join(' ')).replace(/,$/, '');
  if (COUNTS_PARTS.test(called) && !beginsName(first, second)) return '';
  return ADDRESSED_NAME.exec(called)?.[1] ?? called;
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

/** Whoever has no firm is wished no growth of it. */
export const greetingFor = (party: string, greeting: string): string =>
  isPrivateCustomer(party) ? greeting.replace('귀사의 무궁한 발전', '고객님의 건강과 행복') : greeting;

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

const ADDRESSED = new RegExp(`\\s${ROLE}님?$`);
/** 김도윤 실장님, 한지수님 */
const WITH_ROLE = new RegExp(`^${FAMILY}(?!${ROLE})[가-힣]{2}(?:\\s?(?:${ROLE}|고객)님?|님)(?![가-힣])`);
/** "현수막 9만원 다온상사", "현수막 9만원 (김영수)": what stands behind the price is a customer only as a whole name. */
export const clientBehind = (text: string): string =>
  [text, ...(text.match(/\([^()]+\)/g) ?? [])].map(wholeNameIn).find(Boolean) ?? '';

const isNamedShop = (word: string) => isShop(word) && !isAnyShop(word);
function wholeNameIn(text: string): string {
  const said = text
    .replace(/^[\s,(/]+|[\s,)]+$/g, '')
    .replace(ADDRESSED, '')
    // 명함 3만원에 해드렸어요 별빛안경
    .replace(/^(\S+) (?=\S)/, (typed, word: string) => (isPredicate(word) ? '' : typed));
  const called = withoutParticle(said.split(' ').at(-1)!);
  const isName =
    isNamedShop(called) ||
    NAMED_BUILDING.test(called) ||
    isFullName(called) ||
    (said.includes(' ') && DOOR.test(called));
  const name = guessNewClient(said);
  return isName && said.startsWith(name) && name.endsWith(called) ? name : '';
}

/** What nobody would take for goods, even if nothing else is said. */
export const soundsLikeCustomer = (name: string): boolean =>
  [SHOP, IS_FIRM, PERSON, LOOKS_AFTER_HOMES, BRANCH_SUFFIX_REGEX, NAMED_DWELLING, HOUSE_NUMBER].some((kind) =>
    kind.test(name.split(' ').at(-1)!),
  ) ||
  withoutLegalForm(name) !== name ||
  isPrivate(name, isFullName);

/** What a visit is for, and never a name. */
const isTask = (word: string) =>
  isProductOrSpecWord(word) || /^(?:견적|문의|시안)/.test(word) || findVerbs(word)[0]?.start === 0;
const isNoName = (word: string) => /^[\d-]+$/.test(word) || isTask(word) || isOfTrade(word);

/** What may be a name at the beginning, for the user to confirm or correct: 진한별 of "진한별 계약금". `text` has no days and sums. */
export function wordsBeforeTrade(text: string): string {
  const words = text.split(' ').filter(Boolean);
  const end = words.findIndex((word) => isNoName(word) || isStage(word));
  return withoutParticle(words.slice(0, end < 0 ? words.length : end).join(' '));
}

/**
 * Whom a job without a price is for, wherever the name stands: "실측 온누리약국", "최영호 사장님 미팅". No debt asks for a
 * name here, so only what nobody takes for anything else is one. `text` has no days, times and numbers.
 */
export function newVisitedClient(text: string): string {
  const words = text.split(' ').filter(Boolean);
  if (!words.some((word) => isTask(word) || isSupply(word))) return '';
  const isCustomer = (name: string, rest: string) =>
    WITH_ROLE.test(rest) ||
    withoutLegalForm(name) !== name ||
    (name.includes(' ') ? soundsLikeCustomer(name) : NAMED_DWELLING.test(name) || isNamedShop(name));
  for (const [at, word] of words.entries()) {
    const rest = words.slice(at).join(' ');
    // As before the goods of a priced title, so that both find the same name.
    const name = isNoName(word) ? '' : guessNewClient(`${rest} 간판`);
    if (name && isCustomer(name, rest)) return name;
  }
  return '';
}
