/** Private customers, whom a firm knows by their door and their name: 래미안 101동 1203호 김민정. */
import { ANY_FAMILY, FAMILY, isNobody, isProductOrSpecWord } from '../trade-words';

const GIVEN =
  '가건경광권규균근기길나남동란람래만명미민범병본빈상서석선섭성솔수숙순승식아애연열영예옥완용우욱웅유윤율은인일자재정종주준지진찬창채철태택하향헌혁현형혜호화환효훈희';
/** Rarer families, as long as few words begin like them. */
const RARER = '[구길민변심엄염우유육주진천추]';
/** 김영수 and 천지영, but neither 구미동 nor 천정은. Firms rarely consist of a family name and two syllables of given names only. */
const FULL_NAME = new RegExp(`^(?:${FAMILY}[${GIVEN}]{2}|${RARER}[${GIVEN}]{2}(?<![가기동만서은]))$`);
export const isFullName = (name: string) => FULL_NAME.test(name) && !isNobody(name);

const ANY_FULL_NAME = new RegExp(
  `^(?:${FAMILY}|${RARER})(?:[${GIVEN}다도보세소시원][${GIVEN}]|[${GIVEN}](?<!이용)원)$`,
);
/** Also 김소영 and 박지원, whose syllables shops and goods have too: only of a party, never of a word in a text. */
export const isCalledLikePerson = (party: string) => ANY_FULL_NAME.test(party) && !isNobody(party);

/** Without 점장 and 주방장. */
const NAME = `${ANY_FAMILY}[가-힣](?!장)[가-힣]`;
/** What is said behind a name: 이수진 고객님, 박영수 사장님, 김민정 집주인. */
export const FORM_OF_ADDRESS = '(?:고객님?|[가-힣]{2,3}님|집주인|건물주|세입자)';
/** 김민정님, 이수진 고객님, 정하늘씨: whoever is addressed so has a name. */
const ADDRESSED = new RegExp(`^(${NAME})(?:\\s?${FORM_OF_ADDRESS}|님|씨)네?(?![가-힣])`);
export const withoutAddressee = (text: string) => text.replace(ADDRESSED, '').trimStart();

/** The person whose name a text begins with. Behind a door 이중창 and 신발장 are goods. */
export function personAt(text: string): string {
  const addressed = ADDRESSED.exec(text)?.[1];
  if (addressed) return addressed;
  const word = /^[가-힣]+/.exec(text)?.[0] ?? '';
  return isFullName(word) && !isProductOrSpecWord(word) ? word : '';
}

/** 래미안 101동 1203호 for 래미안101동1203호, but not 하늘카페 2호점 for 하늘카페2호점 */
export const withSpacedDoors = (text: string) =>
  text.replace(/(?<=[가-힣A-Za-z])(?=\d{3,4}(?:동|호)(?![점선]))/g, ' ').replace(/(?<=\d호)(?=현장)/g, ' ');

const RESIDENT = new RegExp(`^(?<home>\\S.*\\d(?:동|호)실?) (?<person>${NAME})$`);

/** Which door a party lives behind, and its name there; either alone tells who is meant while nobody else has it. */
export function residentOf(party: string): { home: string; person: string } | undefined {
  const { home = '', person = '' } = RESIDENT.exec(party.trim())?.groups ?? {};
  return person && !isNobody(person) && !isProductOrSpecWord(person) ? { home, person } : undefined;
}
