/** The words of the trade, by which goods and work are told from a party's name. */

import { isWordFor, wordsFor } from './vocabulary';

/** 갈바, but not 대성간판, which is a firm's name. */
export const isProductWord = isWordFor('sold');
export const isTrait = isWordFor('trait');
const SPEC_STARTER_REGEX = /^(?:\d+(?:\.\d+)?T|\d+\s*[*x×]\s*\d+|\d+(?:mm|cm|m|평|자|호|층|동))$/i;
/** But 폐간판 is rubbish. */
const PRODUCT_ENDING = new RegExp(`^(?!폐).*${wordsFor('soldAtEnd')}$`);

/** 간판청소, 누수공사, 천장공사, 간판실측 */
const WORK_ON_THING = new RegExp(`^(.+)${wordsFor('act', 'appointment')}$`);

const LAID_TOGETHER = new RegExp(`^${wordsFor('craft', 'laid')}${wordsFor('craft', 'laid')}$`);

export const BRANCH_SUFFIX_REGEX = new RegExp(`${wordsFor('branch')}$`);

export function isProductOrSpecWord(typed: string): boolean {
  const word = typed.replace(/^[([+·-]+|[)\],.]+$/g, '').trim();
  if (!word || isProductWord(word) || SPEC_STARTER_REGEX.test(word)) return true;
  // 도배장판
  if (LAID_TOGETHER.test(word)) return true;
  // But not 한빛공사
  const thing = WORK_ON_THING.exec(word)?.[1];
  if (thing && (isProductWord(thing) || isPlace(thing) || isMaterial(thing))) return true;
  return PRODUCT_ENDING.test(word) && !BRANCH_SUFFIX_REGEX.test(word) && !CALLED_BY_TRADE.test(word);
}

const BY_PIECE = new RegExp(`${wordsFor('byPiece')}$`, 'i');
export const isSoldByPiece = (word: string) => BY_PIECE.test(word) && isProductOrSpecWord(word);

const isOneMaterial = isWordFor('material');
const FOR_MATERIAL = new RegExp(`^${wordsFor('material', 'laid', 'craft')}${wordsFor('material')}$`);
/** 본드, 타일본드 */
export const isMaterial = (word: string) => isOneMaterial(word) || FOR_MATERIAL.test(word);
export const isLaid = isWordFor('laid');
export const isStock = isWordFor('stock');
/** 양면테이프, LED모듈: what was bought for stock is for no job that has it in its title. */
const isAnyGoods = isWordFor('stock', 'anyJob');
const ENDS_FOR_ANY_JOB = new RegExp(`${wordsFor('anyJob')}$`);
/** Also 배너거치대 and LED투광기. */
export const isForAnyJob = (word: string) => isAnyGoods(word) || ENDS_FOR_ANY_JOB.test(word);
/** What a job takes. The firm buys or hires it, and may charge for it as well. */
const isOtherSupply = isWordFor('hired', 'labour', 'wage', 'worker', 'outsourced');
export const isSupply = (word: string) => isMaterial(word) || isOtherSupply(word);

export const FAMILY = '[김이박최정강조윤장임한오서신권황안송류홍전고문손양배백허남노하곽성]';
/** With the rarer ones, which are also how many a word begins: only where a whole name follows. */
export const ANY_FAMILY = `[${FAMILY.slice(1, -1)}경계공구국기길나도마명민방변봉석선설소심엄여연염예용우원위유육은인주지진차채천추탁표함현형]`;
const WORK = new RegExp(`${wordsFor('workAtEnd')}$`);
/** 최미장 and 오철거 are who does it. */
const CALLED_BY_TRADE = new RegExp(`^${FAMILY}${wordsFor('craft')}$`);
export const isWorkWord = (word: string) => WORK.test(word) && !CALLED_BY_TRADE.test(word);

const ACT = new RegExp(`^(?:재|추가)?${wordsFor('act')}비?$`);
export const isAct = (word: string) => ACT.test(word);

/** 철물점, 대리점: a shop by what it sells, and no branch of whoever stands before it. */
export const SHOP_OF_GOODS = '(?:안경|편의|문구|정육|음식|전문|판매|대리|잡화|가구|양복|제과|철물|백화)점';
const RETAILERS = '다이소|이마트|홈플러스|롯데마트|코스트코|쿠팡|편의점|문구점|카센터';
/** Nobody buys there on credit. */
export const isRetailer = (name: string) => new RegExp(`^(?:${RETAILERS})`).test(name);
const SELLS_TO_ANYBODY = new RegExp(`^${wordsFor('retail')}|${wordsFor('retail')}(?:\\s\\S+점)?$`);
/** 하늘카페 강남점, 카페소소, 김밥천국 */
export const sellsToAnybody = (name: string) => SELLS_TO_ANYBODY.test(name);
const SUPPLIER = new RegExp(
  `(?:(?:철물|철강|철재|강재|스틸|볼트|레이저|도금|절곡|건재|목재|공구|페인트|자재|타일|벽지|지물|조명|아크릴|중기)(?:점|소|상|사|상사|상회|마트|나라|백화점)?|출력소|^(?:${RETAILERS})|^${wordsFor('craft', 'hired')}(?:업체|업자|팀))$`,
);
const isGoods = isWordFor('goods');
/** 자재, and 전기자재 by the trade that stands before it, where 한길자재 is a shop */
export const isGoodsWord = (word: string) =>
  isGoods(word) || isOfTrade(/^(.+)(?:자재|공구)$/.exec(word)?.[1] ?? '?');
const CALLED_BY_SUPPLY = new RegExp(
  `^([가-힣A-Z]{2,})(?!폐기물)(?:레미콘|LED|엘이디|${wordsFor('hired', 'rent')})$`,
);
/** 한일레미콘, 한양크레인, 한들렌탈 and 세광LED, but neither 대형크레인 nor 외부LED */
function isCalledBySupply(word: string): boolean {
  const name = CALLED_BY_SUPPLY.exec(word)?.[1];
  return name !== undefined && !isOfTrade(name);
}
/** 욕실타일, 외벽페인트: where it is laid, and nobody's name. */
const LAID_AT_PLACE = new RegExp(`^${wordsFor('place')}${wordsFor('material', 'laid', 'stock')}$`);
/** 을지로조명, but not 조명, and no 중도금, which ends like a place that plates metal */
export const isSupplyShop = (word: string) =>
  (SUPPLIER.test(word) || isCalledBySupply(word)) &&
  !LAID_AT_PLACE.test(word) &&
  ![isProductWord, isSupply, isStock, isBookWord, isGoodsWord].some((isKind) => isKind(word));

/** 유리집, 샷시집: whoever works or sells in that trade. 꽃집 is a customer. */
const isTradeShop = (word: string) =>
  isSupplyShop(word) || isOfTrade(/^(.+)(?:집|가게)$/.exec(word)?.[1] ?? '?');
/** "강화도어 110만원 유리집 송금", "도배 220만원 한반장 외상": whose money that is, so that it is none for the work that the firm has sold. */
export const paysTradesman = (text: string): boolean =>
  Array.from(text.matchAll(/([가-힣]{2,}?)(?:에|한테|으로)?\s?(?:송금|이체|지급|입금|외상|미지급)/g)).some(
    ([, word]) => isTradeShop(word!) || HIRED_PERSON.test(word!),
  );

/** Where a sign hangs, or a room is done up. "화장실 표지판" is one thing, and no sign for a firm of that name. */
const PLACE = new RegExp(`^${wordsFor('place')}(?:용|쪽)?$`);
export const isPlace = (word: string) => PLACE.test(word);
/** 주방, 현장사무실. In a longer text, there are too many ways to part it. */
export const ARE_PLACES = new RegExp(`^(?=.{1,30}$)${wordsFor('place')}+$`);

const MAKER = new RegExp(`^([가-힣]{2,})(?:출력|인쇄|실사|현수막|채널|잔넬|${wordsFor('craft')})$`);
/** 대한출력, 대한현수막 and 한빛도배 work for other firms; 현수막출력, 전면채널 and 욕실도배 are work. */
export function mayNameMaker(word: string): boolean {
  const name = MAKER.exec(word)?.[1];
  return name !== undefined && !isPlace(name) && !isOfTrade(name);
}

export const FIRM_KIND = wordsFor('firm');
export const isFirmKind = isWordFor('firm');
/** A word of the books or of money: nobody is called so. */
export const isBookWord = isWordFor('office');

/** A word that many firms have in their names, so that it stands for none of them. */
export const isCommonWord = (word: string) =>
  isBookWord(word) || isFirmKind(word) || isProductWord(word) || isSupply(word);

const isThing = isWordFor('thing', 'ownBill', 'pointer');
/** Goods, a place, a kind of firm, a word of the books, 그쪽: nobody is called that. */
export const isNobody = (word: string) => isCommonWord(word) || isPlace(word) || isThing(word);

/** How or how soon a job is done, or what a banner says, not whom it is for. */
const HOW =
  /^(?:(?:문자|전화|(?:카|단)?톡방?|이?메일|팩스|인터넷|네이버)(?:으?로|에서)|지금|방금|아까|금방|이따가?|당장|매?월|매달|전체|부분|일부|추가|긴급|급|급함|재작업|재시공|재제작|신규|신축|구축|추후|확인|서비스|기존|임대|매매|분양|개업|오픈|축하|환영|모집|행사|[가-힣]*(?:잔치|대회|축제|운동회|야유회|발표회|박람회|기념)|홍보|이벤트|세일|할인|졸업|입학|합격|승진|취임|결혼|환갑|칠순|창립|신년|송년|연말|선거|바자회|휴가|야간|공용|금연|금지|출입금지|주차금지|접근금지|주의|경고|위험|안전|휴무|휴업|폐업|비상)$/;
export const saysHow = (word: string) => HOW.test(word);

/** It tells of the work, and not of who is meant. */
export const isOfTrade = (word: string) =>
  [isNobody, isProductOrSpecWord, isSupply, isWorkWord, isAct, saysHow].some((isKind) => isKind(word));

/** 김타일, 박전기. Before a thing, some surnames mean something else: 백타일, 정전기, 신설비. */
export const TRADESMAN = `(?![백정신안전고문손양배하]${wordsFor('material', 'thing')}(?![가-힣]))${FAMILY}${wordsFor('craft')}`;
/** 김목수, 동네목수, 박반장, 박기공, 김타일, 김반장팀: whom a firm hires by the day. 전기공 is anybody of that trade. */
export const HIRED_PERSON = new RegExp(
  `^(?!${wordsFor('worker')}$)(?:[가-힣]{1,3}(?:목수|반장|기사|도배사|타일공|조공|잡부)|${FAMILY}${wordsFor('worker')}|${TRADESMAN})(?:님|네|팀)?$`,
);
export const isWorker = isWordFor('worker');
export const isTrade = isWordFor('craft');

const JOB_TITLE = '사장|대표|실장|소장|부장|과장|팀장|점장';
/** 박사장, 김실장님 */
export const PERSON = new RegExp(`^[가-힣]{1,3}(?:${JOB_TITLE}|원장|이사|반장|기사|목수)님?$`);
const APART = new RegExp(
  `(?<![가-힣\\d])(${ANY_FAMILY}) (?=(?:${JOB_TITLE}|원장|차장|선생|여사|대리|주임|반장|기사|${wordsFor('worker')})님?(?:한테|에게|께서?|에서|이?랑|하고|[꺼이가은는와과])?(?![가-힣]))`,
  'g',
);
/** 김 기사님 is 김기사님. */
export const withNamesJoined = (text: string) => text.replace(APART, '$1');
/** 이대리, 정경리: so employees are called. */
export const EMPLOYEE = /^[가-힣]{1,3}(?:대리|주임|사원|인턴|경리)$/;
/** How somebody is addressed. 하늘이사 is a mover, and no director of 하늘; 하늘카페 원장 is its ledger, and 미소치과 원장님 its dentist. */
export const TITLE = String.raw`(?:\s?(?:(?:${JOB_TITLE}|대리|주임|여사|고객)님?|원장(?:님|(?=이\s|한테|에게|께)))|\s이사|\s?이사님|\s?님|\s?씨)?`;

export const DAYS_IN_WORDS = '하루|이틀|사흘|나흘|닷새';
/** How long, how many or when: 2일, 이틀간, 3명, 1/6~7 */
const EFFORT = new RegExp(`^(?:\\d.*|${DAYS_IN_WORDS}|반나절)(?:간|치|동안)?$`);
export const withoutEffort = (words: string) =>
  words.split(/\s+/).filter((word) => word && !EFFORT.test(word));

/** 이씨, 최군: who is called by his family's name alone. */
const BY_FAMILY = new RegExp(`^(?:${ANY_FAMILY}씨|${FAMILY}군)$`);
export const isCalledByFamily = (word: string) => BY_FAMILY.test(word);
/** 이씨, 김사장, 박반장 */
const isCalledSo = (word: string) => [PERSON, HIRED_PERSON, BY_FAMILY].some((name) => name.test(word));
/** "이씨랑 최군 10만원씩" are two. */
export const peopleNamedIn = (text: string): number =>
  text.split(/[\s,]+/).filter((word) => isCalledSo(word.replace(/(?:이?랑|하고|[와과])$/, ''))).length;
const isLabour = isWordFor('labour', 'wage');
/** 박씨, 최군, 박반장: within a text, who works by the day. */
export const DAY_WORKER = `(?<![가-힣])(?:[가-힣]씨|${FAMILY}군|[가-힣]{1,3}(?:반장|목수|기사))`;
/** "박씨 이틀 50만원", "박반장 이번주 4일 100만원" */
const HIRED_FOR_DAYS = new RegExp(
  `(${DAY_WORKER})(?:한테|에게)? (?:이번\\s?주 )?(?:\\d+일|${DAYS_IN_WORDS}|반나절)(?:간|치)?(?![가-힣])`,
);
export const isHiredForDays = (text: string) => HIRED_FOR_DAYS.test(text);
/**
 * "미장 김반장", "목수 이씨한테", "칸막이 시공비 김사장", "박씨 노임": who is named behind his trade, or beside what his work costs.
 */
export function tradesmanIn(words: string): string {
  const said = withoutEffort(words).map((word) => word.replace(/(?:한테|에게|께)$/, ''));
  const isTradeWord = (word = '') => isTrade(word) || isWorker(word) || /[가-힣]{2}비$/.test(word);
  const isHis = (word: string, at: number) =>
    isCalledSo(word) && (isTradeWord(said[at - 1]) || (BY_FAMILY.test(word) && isLabour(said[at + 1] ?? '')));
  return said.find(isHis) ?? HIRED_FOR_DAYS.exec(words)?.[1] ?? '';
}

/** "미장 김반장", "최목수 목공 이틀", "전기 이실장 전기공사": who does the work, and not for whom it is done. */
export function isByTradesman(words: string): boolean {
  const said = withoutEffort(words);
  const isHe = (word: string, at: number) => {
    const [trade = '', behind] = [said[at - 1], said.slice(at + 1)];
    // "칸막이 시공비 김사장 80만원"
    const isNamed = isCalledSo(word) && (isTrade(trade) || /[가-힣]{2}비$/.test(trade));
    return isNamed && (!behind[0] || behind.some((work) => work.startsWith(trade)));
  };
  // "분당카페 김반장 철거", but "김반장" alone only where nobody else is named
  const isHired = (word: string, at: number) =>
    HIRED_PERSON.test(word) && (!at || at < said.length - 1) && said.slice(at + 1).every(isTrade);
  return said.some(isHe) || said.some(isHired);
}
