/**
 * Whom a text names when the firm knows nobody in it. The one place that finds somebody new: what surely marks a name holds, and else it is
 * the word that people would the likeliest call somebody.
 */
import { today } from '../../core/values/dates';
import { endsInConsonant } from '../../core/values/hangul';
import { TITLE_TAG } from '../../korean/chat-message';
import { BANK } from '../../korean/codes';
import { findDays } from '../../korean/days';
import { COUNT } from '../../korean/money/numerals';
import { districtsBefore, isDistrict } from '../../korean/names/districts';
import { isPractice, withoutLegalForm } from '../../korean/names/parties';
import {
  FORM_OF_ADDRESS,
  isCalledLikePerson,
  isFullName,
  personAt,
  residentOf,
} from '../../korean/names/residents';
import { isMeal } from '../../korean/own-costs';
import { isAppointment } from '../../korean/own-verbs';
import { readText } from '../../korean/read';
import { readOnce } from '../../korean/read-once';
import { findTimes } from '../../korean/times';
import {
  ANY_FAMILY,
  ARE_PLACES,
  BRANCH_SUFFIX_REGEX,
  EMPLOYEE,
  FAMILY,
  FIRM_KIND,
  HIRED_PERSON,
  isAct,
  isBookWord,
  isFirmKind,
  isNobody,
  isOfTrade,
  isPlace,
  isProductOrSpecWord,
  isStock,
  isSupply,
  isSupplyShop,
  isWorker,
  mayNameMaker,
  PERSON,
  SHOP_OF_GOODS,
  saysHow,
  withNamesJoined,
  withoutEffort,
} from '../../korean/trade-words';
import { COUNTER } from '../../korean/units';
import { likelyNames } from '../../korean/usage/usage';
import { endsClause, findVerbs, isPredicate, saysWhich } from '../../korean/verbs';
import { isWordFor, wordsFor } from '../../korean/vocabulary';

/** 다온상사님, 다온상사에, 다온상사꺼, 다온상사네, 한결세무회계로, but not 꼬마손님 */
const PARTICLE = new RegExp(
  `(?:(?<=...)(?:이야|이에요|예요|입니다|이고)|(?<!손)님(?:이랑|한테서?|에게서?|께)?|에서|에게서?|한테서?|에|께|꺼|(?<=${FIRM_KIND})네|(?<=${FIRM_KIND}|세무사?|회계)으?로)$`,
);

/** 우림전기가, 하나약국은, 미리내스튜디오랑, 오복정육점네, 미리내농장서 */
const TOLD_OF = /^(.{2,}?)(이랑|랑|하고|와|이|가|은|는|네|도|서)$/;
/** Others stand behind a vowel: 박도은 and 한우본가 end so by themselves. */
const BEHIND_CONSONANT = /^(?:이랑|하고|이|은|네|도|서)$/;
const BEHIND_VOWEL = /^(?:랑|하고|와|가|는|네|도|서)$/;

/** A name without the particle that hangs on it. What may as well be its end stays: 멍멍이, 한사랑, 둘리네. */
export function withoutParticle(typed: string): string {
  const word = typed.replace(PARTICLE, '');
  const [, name = '', particle = ''] = TOLD_OF.exec(word) ?? [];
  const isParticle = (endsInConsonant(name) ? BEHIND_CONSONANT : BEHIND_VOWEL).test(particle);
  if (word !== typed || !isParticle || isFullName(word) || HOUSEHOLD.test(word)) return word;
  if (soundsLikeCustomer(name) || isOfTrade(name)) return name;
  const isClear =
    /^[가은는]$/.test(particle) ||
    (/^[이네서]$/.test(particle) && name.length > 2) ||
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
  /^\S{2,} (?:(?:[정후]문|\d+번 ?출구) ?)?(?:(?:옆|앞|뒤|건너편|맞은편|근처|입구)(?:에(?: 있는)?)?|(?<=출구 ?)) (\S{2,})(?= \S)/;

/** 이장님댁, 김씨네, 미정이네 */
export const HOUSEHOLD = /(?:.댁|[님씨장니이]네)$/;
/** 정자동, 금곡리, but not 늘봄갤러리 */
export const VILLAGE = /(?:(?<![가-힣]{4})[동읍면리]|마을|단지|역|사거리)$/;
/** 302호, B02호, 705-1203, and a plot's number */
const DOOR = /^(?:B?\d+호실?|\d{1,4}-\d{1,4}호?)$/;
const HOUSE_NUMBER = /\d동$/;
const IS_FIRM = new RegExp(`${FIRM_KIND}$`);
const HAS_TENANTS = /(?:아파트|빌딩)$/;
export const DWELLING = /(?:빌라|맨션|주택|다세대|다가구|연립|원룸|오피스텔|아파트)$/;
/** 연남동 빌라, 문래동 공장: with its quarter it tells whose it is. */
const IS_BUILDING = new RegExp(`^(?:상가|점포|가게|공장|창고|사무실|건물|${DWELLING.source.slice(3, -2)})$`);
/** 보성빌라, but not 옆빌라 and 신축빌라 */
const NAMED_DWELLING = /[가-힣]{2}(?<![신구]축)(?:빌라|맨션|원룸|오피스텔)$/;

/** 한솔주택관리: who looks after the homes pays for what is repaired in them. */
const LOOKS_AFTER_HOMES = /[가-힣]{2}관리$/;

/** 3층 할머니, 윗집 아저씨 */
export const NEIGHBOUR = /(?:집|\d층)$/;
const SOMEBODY =
  '(?:이모|고모|삼촌|처남|매형|매제|형부|사촌|할머니|할아버지|할매|할배|아주머니|아줌마|아저씨|어르신|어머니?|아버지?|형|누나|언니|새댁)님?';
const KIN = new RegExp(`^(?:${SOMEBODY}|손님?)$`);
/** What many private customers are called, so that only the place before it tells them apart. */
export const CALLED = new RegExp(`^(?:[가-힣]{1,3}(?<!글)씨|${SOMEBODY}|\\d+호실?)네?$`);
/** "302호 명패" is a sign, whoever orders it. */
export const SIGN = /(?:판|패|표찰?|스티커|시트지?|사인|현수막|배너|번호|메뉴|글씨|함)$/;

/** A business by its kind, as people call a shop whose name they don't know. */
const SHOP_KIND = [
  FIRM_KIND,
  '슈퍼|경로당|태권도|합기도|필라테스|요가|헬스|독서실|사진관|체육관|고시텔|떡볶이|족발',
  SHOP_OF_GOODS,
  '(?:서|꽃|옷)점',
  '(?:태권도|합기도|검도|당구|볼링|골프|탁구|헬스|연습|세차|예식|수영)장',
  // 매탄동 주민센터, 산들고 동창회
  '주민센터|관리사무소|(?:동창|동문|상인|번영|노인|부녀|청년|학부모)회',
  '(?:빨래|만화|피씨|PC|키즈|찜질|공부)방|(?:요가|요양|고시|조리|미술|한의)원',
  '(?:정형|성형|신경)?외과|[내안]과|피부과|소아과|산부인과|이비인후과|비뇨기과',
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
  if (OFFICE.test(last) && DEPARTMENT.test(word)) return true;
  if (!next)
    return (
      endsName(typed, word) &&
      !isWholeName(last) &&
      (isShop(word) || (isPlaceOrPart && !isOfTrade(last) && isUnknownWord(word)))
    );
  if (isWhere(name, last)) return isShop(word) || IS_BUILDING.test(word) || isUnknownWord(word);
  // 카페 온기, 미용실 하루, 24시 해장국, but not 동네 꽃집 화분
  if ((isFirmKind(last) && districtsBefore(name) === name.length - 1) || last === '24시')
    return isUnknownWord(word) && !isAct(next);
  if (BRANCH_SUFFIX_REGEX.test(word) && !(isFirm(last) && isShop(word))) return !isProductOrSpecWord(word);
  if (isFirm(last) || BRANCH_SUFFIX_REGEX.test(last) || isCalledByRank(last) || personAt(last)) return false;
  // 대한타일 한남카페: who sells the tiles, and where they are laid.
  if (isNamedShop(word)) return isPlaceOrPart;
  return isShop(word);
}
/** Right before a sum: "달빛 카페 50만원 입금", "소담 국수 50만원 입금", but neither "보성빌라 인테리어 4400만원" nor "용접 김반장 10만원". */
const endsName = (typed: string, word: string) =>
  /^[가-힣A-Za-z&][가-힣A-Za-z\d&]*$/.test(word) &&
  !isStock(word) &&
  !/인테리어|[료비세금]$/.test(word) &&
  ![IS_ADDRESSED, PERSON, CALLED].some((other) => other.test(typed)) &&
  !findVerbs(word)[0];
const isWholeName = (name: string) => isFirm(name) || isCalledByRank(name) || isFullName(name);
/** But 12월 is no name, and 맛있는 is said of one. */
const isUnknownWord = (word: string) => !isOfTrade(word) && !/^\d{1,2}[월일]|[가-힣]는$/.test(word);

/** "태성건업 1차 기성" */
const isStage = isWordFor('stage', 'deposit');

const IS_ADDRESSED = new RegExp(`^${FORM_OF_ADDRESS}$`);
/** "커피믹스랑 휴지", but not "노랑 통닭" */
const JOINS_GOODS = /[가-힣]{2}(?:랑|하고)$/;
/** "급하다 해서", "애들이랑": whatever is told before the matter itself, nobody is called so. */
const isBeside = (word: string) => endsClause(word) || JOINS_GOODS.test(word);

/** A shop or a person whom only the words beside it tell from others: 미용실, 할머니, 302호. */
const isAnybody = (called: string) => isAnyShop(called) || CALLED.test(called) || isHomeNumber(called);
/** 주문한, which sounds like 주문한 of the 주 family */
const isVerb = (called: string) =>
  findVerbs(called).some(({ start, end }) => !start && end === called.length);
const isThing = (called: string) =>
  isNobody(called) ||
  (isProductOrSpecWord(called) && !isSupplyShop(called)) ||
  saysWhich(called) ||
  isPredicate(called) ||
  isVerb(called) ||
  isWorker(called) ||
  ARE_PLACES.test(called) ||
  !withoutEffort(called)[0] ||
  // 12세대, 운반비 별도
  /^\d|^별도/.test(called);

/** 새봄마트, 종로타일, but 시청 주차, 실크벽지 and 후광채널 are called alike: how it is said decides. */
const CALLED_LIKE_FIRM = 1.25;
/** 박부장, 이대리, but neither 점검기사 nor 세무대리 */
const isCalledByRank = (called: string) =>
  (PERSON.test(called) || EMPLOYEE.test(called)) &&
  new RegExp(`^${ANY_FAMILY}`).test(called) &&
  !isOfTrade(called.slice(0, -2));
/** 꼬마손님, 시청사거리, 마을회의 */
const NAMES_NOBODY = /(?:손님|[사삼오]거리|로터리|공원|광장|회의)$/;
/** 두건, 세장 */
const IS_COUNT = new RegExp(`^(?:${COUNT})${COUNTER}$`);
/** What is known of a word, in favour of a name or against one: as likelihoods are counted, by the logarithm of its odds. */
function knownOf(word: string): number {
  const called = withoutParticle(word);
  const hasForm = isPractice(called) || withoutLegalForm(called) !== called;
  // Of 2천원마트 nothing is learned, since figures may be any.
  if (hasForm || isCalledByRank(called) || (/^\d+\D+$/.test(called) && IS_FIRM.test(called))) return 5;
  // 커피, 국밥, and the 상부장, which is a cupboard
  const isKind = isAnyShop(called) && called.length > 1;
  const isNone = saysHow(called) || isPlace(called) || NAMES_NOBODY.test(called) || IS_COUNT.test(called);
  if (!called.replace(DWELLING, '') || (isKind && isMeal(called)) || isNone) return -7;
  if (isSupply(called)) return -3.5;
  if (isKind && !isSupplyShop(called)) return 0;
  const kinds = [soundsLikeCustomer, isSupplyShop, mayNameMaker, (name: string) => IS_BANK.test(name)];
  if (kinds.some((isAlike) => isAlike(called))) return CALLED_LIKE_FIRM;
  // 한빛실사, 정우출력: of goods some are called.
  return isThing(called) ? (isProductOrSpecWord(called) ? -2 : -5) : 0;
}
const isTransfer = isWordFor('transfer');
const SAYS_DAY_OFF = new RegExp(`${wordsFor('dayOff')}$`);
/** Whatever stands before a bare 미용실 or 1203호 belongs to it, unless nobody at all would be called so. */
const HARDLY = -7;
const SURELY = 3;
/** 아중리, 중화산동 */
const IS_QUARTER = /^[가-힣]{1,4}(?:동|(?<!거)리)$/;
/** A name may begin with it, though by itself it names nobody: 상동 스시나라, 카페 온기. */
const isPlaceBefore = (word: string) =>
  isDistrict(word) ||
  word === '24시' ||
  isLegalForm(word) ||
  isPractice(word) ||
  isFirmKind(word) ||
  OFFICE.test(word) ||
  // LH 남양주사업단
  (/^[A-Z]{2,}$/.test(word) && !isThing(word));

interface Candidate {
  word: string;
  start: number;
  end: number;
  /** What likelihood says of it, as the logarithm of its odds. */
  learned: number;
  /** With what is known of it. */
  odds: number;
}
/** How surely each word of a text names somebody, by all that speaks for it and against it. */
const wordsWithOdds = readOnce((text: string, day: string): readonly Candidate[] => {
  const words = likelyNames(text).map((one) => ({
    ...one,
    learned: Math.log(one.likelihood / (1 - one.likelihood)),
  }));
  const said = words.map(({ word }) => word);
  // 3만원, 별도라, 여덟시
  const spans = [
    ...readText(text).filter(({ kind }) => kind === 'amount' || kind === 'vat'),
    ...findDays(text, { today: day }),
    ...findTimes(text),
  ];
  const isUnderstood = (at: number) =>
    spans.some(({ start, end }) => words[at]!.start >= start && words[at]!.start < end);
  // 국민은행 이체: by what it was paid
  const isWay = (at: number) => IS_BANK.test(said[at]!) && isTransfer(said[at + 1] ?? '');
  // 올리브 헤어: only both together are called so.
  const isShopCalled = (at: number) =>
    said[at]!.length > 1 &&
    isAnyShop(said[at]!) &&
    (words[at - 1]?.learned ?? -9) > -3.5 &&
    words[at - 1]!.learned + knownOf(said[at - 1]!) < 0 &&
    !isThing(said[at - 1]!);
  // 김영수 고객님, 알바 준호
  const isAddressed = (at: number) =>
    /^(?:씨|님|고객님)/.test(said[at + 1] ?? '') ||
    (said[at]!.length > 1 && /^(?:알바생?|직원)$/.test(said[at - 1] ?? ''));
  // 박실장 연차, 이준호 휴가: who works for the firm is none of its customers.
  const isColleague = (at: number) =>
    SAYS_DAY_OFF.test(text) &&
    [isCalledByRank, isFullName, (word: string) => CALLED.test(word)].some((isPerson) => isPerson(said[at]!));
  const known = (at: number) => (isShopCalled(at) ? 5 : knownOf(said[at]!)) + (isAddressed(at) ? 3 : 0);
  return words.map((one, at) => ({
    ...one,
    odds:
      isUnderstood(at) || isWay(at) || isColleague(at) || !/[가-힣A-Za-z]/.test(one.word)
        ? -Infinity
        : one.learned + known(at),
  }));
});
/** Whether a text may call somebody by this word. `before` is what else speaks for it, as with `likelihood`. */
export function namedIn(text: string, before = 0): (word: string) => boolean {
  const odds = new Map(wordsWithOdds(text, today()).map((one) => [withoutParticle(one.word), one.odds]));
  return (word) => (odds.get(withoutParticle(word)) ?? 1) + before > 0;
}

// How likely a word is learned to be somebody's name, as the logarithm of its odds:
/** Neighbours that are both above it are one name: 카페 모퉁이. */
const JOINED = -0.4;
/** Above it, a word goes on with the name, though the one before seems to end in a particle: 우리동네 플라워클래스. */
const CLEAR = 1.5;
/** Below it, a word belongs to no name, whatever stands beside it: the 졸업축하 of 화학과 졸업축하. */
const BESIDE = -2.9;
const TAG = new RegExp(`^${TITLE_TAG}`);
/** "다온상사 강남점 간판", "현수막 9만원 김영수": the word that is the likeliest to be a name, with those beside it that belong to it. */
export const guessNewClient = (typed: string): string => likeliestName(typed, today());
const likeliestName = readOnce((typed: string, day: string): string => {
  // [실측/견적] 하늘카페: a kind of job names nobody, as long as somebody stands behind it.
  const [tag = ''] = TAG.exec(typed) ?? [];
  const named = tag && guessNewClient(typed.slice(tag.length));
  if (named) return named;
  // 천호대로 123 신축공사 가림막
  const text = withResidentBehindDoor(
    withNamesJoined(withoutIntroduction(typed.replace(/[[\]]/g, ' ').trim())),
  ).replace(/^[가-힣]{2,}(?:로|길) \d[\d-]*(?: |$)/, '');
  // Of a bare 부동산 only the place tells which.
  const [placed = '', shop = ''] = BESIDE_PLACE.exec(text) ?? [];
  if (isAnyShop(shop) && !isPlace(shop) && !isProductOrSpecWord(shop)) return placed;
  if (shop && !isOfTrade(shop)) return guessNewClient(text.slice(placed.length - shop.length));
  const words = wordsWithOdds(text, day);
  const said = words.map(({ word }) => word);
  const odds = words.map(({ learned }) => learned);
  const all = words.map((one) => one.odds);
  // Of "대한타일 한남카페 타일" the first, but of "김기사 불러서 보람빌라 간판" the house.
  const certain = all.findIndex(
    (one, at) => one > 4 && !PERSON.test(withoutParticle(said[at]!)) && !isDistrict(said[at]!),
  );
  // Of "래미안 201호 도배 120만원 김반장" the house: he is sent there.
  const others = all.map((one, at) => (HIRED_PERSON.test(said[at]!) ? -1 : one));
  const likeliest = Math.max(...others) > 0 ? others : all;
  const best = certain < 0 ? likeliest.indexOf(Math.max(...likeliest)) : certain;
  // 고양이 병원, 조기축구 6시: without money and work, hardly any client is meant.
  const isOfWork = said.some(
    (word, at) => at !== best && (isOfTrade(word) || isAct(word) || isAppointment(word)),
  );
  const isOfFirm = isOfWork || readText(text).some(({ kind }) => kind === 'amount');
  if (!(all[best]! > (isOfFirm ? 0 : SURELY))) return '';
  /** 하늘카페에서 | 미소치과; but 우리동네 플라워클래스 only seems to end so. */
  const isWhole = (at: number) =>
    isBeside(said[at]!) ||
    said[at]!.replace(PARTICLE, '') !== said[at] ||
    (withoutParticle(said[at]!) !== said[at] && !(odds[at + 1]! > CLEAR));
  // 카페 달그락
  const isKindOf = (at: number) => isFirmKind(said[at - 1]!) && odds[at]! > 0;
  // 새봄) 하나약국: one pays, the other has it.
  const isParted = (at: number) => /[,:)]/.test(text.slice(words[at - 1]!.end, words[at]!.start));
  /** 카페 | 모퉁이, 감골 | 최씨네: both are what somebody would be called. */
  const joins = (at: number) =>
    all[at]! > -Infinity &&
    Math.min(odds[at - 1]!, odds[at]!) > JOINED &&
    !isNamedShop(said[at]!) &&
    (isFirmKind(said[at - 1] ?? '') || !isWholeName(said[at - 1] ?? ''));
  const endFrom = (from: number) => {
    let end = from + 1;
    const isBelow = (at: number) =>
      [at - 1, at].some((one) => isHomeNumber(said[one] ?? '')) ||
      isAnyShop(said[at + 1] ?? '?') ||
      isLegalForm(said[at]!) ||
      IS_BUILDING.test(said[at]!) ||
      BRANCH_SUFFIX_REGEX.test(said[at]!) ||
      // 정자동 이모, 구청 위생과
      CALLED.test(said[at]!) ||
      DEPARTMENT.test(said[at]!) ||
      IS_QUARTER.test(said[at]!) ||
      odds[at]! > BESIDE;
    while (
      end < said.length &&
      !isParted(end) &&
      !isWhole(end - 1) &&
      (joins(end) || (isBelow(end) && goesOn(said.slice(from, end), said[end]!, said[end + 1])))
    )
      end++;
    return end;
  };
  // 이말숙 of "봉선동 이말숙씨댁": where she is tells her from nobody.
  const standsAlone = (at: number) => isNameByItself(withoutParticle(said[at]!));
  const mayBegin = (at: number) =>
    all[at]! > -Infinity &&
    !((isDistrict(said[at]!) || IS_QUARTER.test(said[at]!)) && standsAlone(at + 1)) &&
    ((odds[at]! > JOINED && !isWholeName(said[at]!)) ||
      (odds[at]! > (standsAlone(at + 1) ? 0.5 : -3.5) && !isThing(said[at]!)) ||
      isPlaceBefore(said[at]!) ||
      (isAnybody(withoutParticle(said[at + 1]!)) &&
        !isKindOf(at + 2) &&
        odds[at]! > HARDLY &&
        said[at]!.length > 1 &&
        !isBookWord(said[at]!) &&
        !findVerbs(said[at]!)[0]));
  let from = best;
  while (from > 0 && mayBegin(from - 1) && endFrom(from - 1) > best) from--;
  const end = endFrom(from);
  if (districtsBefore(said.slice(from, end)) === end - from) return '';
  const last = words[end - 1]!;
  const name = text.slice(words[from]!.start, last.start) + withoutParticle(last.word);
  // 하늘카페(강남점
  const called = /\([^)]*$/.test(name) ? `${name})` : name;
  if ((DOOR.test(called) && SIGN.test(said[end] ?? '')) || KIN.test(called)) return '';
  return ADDRESSED_NAME.exec(called)?.[1] ?? called;
});

/** "박정호님 힐스테이트 205동 1702호 싱크대" is for 힐스테이트 205동 1702호 박정호. */
function withResidentBehindDoor(text: string): string {
  const person = personAt(text);
  const [, home = '', rest = ''] =
    (person && /^\S+ (?:\S{2,3}님 )?((?:\S+ )+?(?:\d+동 )?\d+호)(?= |$)(.*)/.exec(text)) || [];
  return home ? `${home} ${person}님${rest}` : text;
}

const HOME = new RegExp(`${HOUSEHOLD.source}|[가-힣]집$`);
const ROLE = '(?:사장|대표|원장|실장|점장|소장)';
/** 최영호사장님, 윤재호씨 */
const ADDRESSED_NAME = new RegExp(
  `^(${ANY_FAMILY}[가-힣]{2})(?:${ROLE}님?|(?<!글)씨|님(?=댁|네))(?:댁|네)?$`,
);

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

const isNamedShop = (word: string) => isShop(word) && !isAnyShop(word);
/** 맑은샘의원, 보성빌라, 이말숙씨댁 */
function isNameByItself(word: string): boolean {
  const person = word.replace(/(?<=...)(?:[씨님]?[댁네]|[씨님])$/, '');
  return isNamedShop(word) || NAMED_DWELLING.test(word) || (isFullName(person) && !isCalledByTitle(person));
}

/** What nobody would take for goods, even if nothing else is said. */
export const soundsLikeCustomer = (name: string): boolean =>
  [SHOP, IS_FIRM, PERSON, LOOKS_AFTER_HOMES, BRANCH_SUFFIX_REGEX, NAMED_DWELLING, HOUSE_NUMBER].some((kind) =>
    kind.test(name.split(' ').at(-1)!),
  ) ||
  withoutLegalForm(name) !== name ||
  isPrivate(name, isFullName);
