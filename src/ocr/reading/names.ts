/**
 * Names on a paper: a cell that a label names, a signature, or a line of the head. A name is a whole cell, or its
 * beginning up to what tells more of the party, and never what is left of a line without its figures.
 */
import { titleIn } from '../../books/party/printed-words';
import { withoutSpaces } from '../../core/values/text';
import { BANK } from '../../korean/codes';
import {
  ANY_FAMILY,
  FIRM_KIND,
  isAct,
  isBookWord,
  isNobody,
  isProductWord,
  isWorkWord,
} from '../../korean/trade-words';
import { unique } from './document';
import { PHONE, splitAtCodes } from './text';

/** What follows a name in its cell: its owner, its number, an honorific, a seal, or a field of its own. */
const BEHIND_NAME =
  /\s*(?:성명|대표(?!회의)자?|사업자|등록번호|전화|연락처|주소|업태|종목|귀[하중]|(?<=\S{2}\s?)[사실과팀부원점]장님|고객님|(?<=\S{3}\s)[가-힣]{2,4}님|님(?:에게|께)|[([]\s*(?:인|서명|직인|날인)\s*[)\]]|[([]\s*(?:\d{6}\s*-|담당)|적요|거래구분|전표번호|결제방법|결제장부|T[:.]|F[:.]|\s\/\s|TEL|FAX|\d{3}-\d{2}).*$/is;

/** Who ordered for the firm: "온담 구매팀 정유리", "세움금속 이 과장님". */
const STAFF =
  /\s+(?:(?:구매|자재|총무|관리|영업|시설|경영지원|회계|재무|마케팅|홍보|행정|운영|개발|공무|인사|기획)\s?\d*(?:팀|부|과|실|본부)(?:\s.*)?|[가-힣]{1,3}\s?(?:대리|과장|(?<!주)차장|부장|팀장|실장|주임|매니저|이사님|소장님|대표님|사장님)님?|(?:현장\s?)?(?:소장|대리|과장|차장|부장|팀장|실장|원장|점장|회장|이사장|주임|매니저|담당자?)\s[가-힣]{2,4})$/;

export const withoutStaff = (name: string) => name.replace(STAFF, '');

const ignoreVendorWords = new Set(
  (
    '공급자 공급받는자 거래명세표 거래명세서 거래내역서 세금계산서 견적서 견적내역서 견적금액 수신 사업자등록번호 등록번호 ' +
    '합계금액 공급가액 세액 부가세 품목 품목명 규격 수량 단가 금액 비고 인수자 납품처 담당자 전화 팩스 전미수액 당기매매액 ' +
    '총미수액 계좌정보 외상매출 외상매입 출고 입고 상호 상호명 법인명 성명 소득자 근로자 대표자 주소 사업장 사업장주소 업태 종목 일자 적요 작성일자'
  ).split(' '),
);

/** Behind these stands a name. */
const NAME_LABELS =
  '장부명|매출처명?|발주[처자]명?|수주[처자]명?|견적처|고객명|상호\\(법인명\\)|상호|법인명\\(단체명\\)|법인명|가맹점명?|업체명|' +
  '상호명|매장명|(?<![가-힣])이름|사원명|직원명|소득자명?|업체|거래처명?|발신(?:처|인)?|판매자|보내는\\s?곳|받는\\s?(?:분|사람)|수령[인자]';
/** What a printed field is called: 거래처, 거래일자, 고객번호, 청구금액, 결제방법. Nobody's name is, or ends, so. */
const IS_FIELD = new RegExp(
  `^(?:${NAME_LABELS})$|(?:일자|일시|날짜|내용|장소|번호|금액|가액|수량|단가|기간|기한|구분|방법|연락처|(?:발주|주문|청구|견적|작성|거래|납품|발행)일|담당자|납세(?:의무)?자|납부(?:의무)?자|(?:^|[자인]\\s?)(?:확인|서명|날인))$`,
);

/** 받으시는 분, 보내는 사람 */
const IS_PART = /^(?:받|보내|맡기|드리)[가-힣]{0,3}\s?(?:분|사람|이|곳)$/;

/** 입금일, 작업일: the day of an act, which 김성일 is none of. */
const isDayOfAct = (name: string) => {
  const [, act = ''] = /^(\S{2,4})일$/.exec(name) ?? [];
  return isAct(act) || isWorkWord(act) || isBookWord(act);
};

const badCeoWords = new Set(
  (
    '상호 주소 업태 종목 번호 공급 받는 공급자 공급받는자 서울 경기 경기도 경기도이 인천 강원 충북 충남 전북 전남 경북 ' +
    '경남 제주 담당자 인수자 귀하 등록번호'
  ).split(' '),
);

/** "12 (주)가나" begins with the row's number. */
export const withoutRowNumber = (name: string) => name.replace(/^\s*\d{1,6}\s+(?=[가-힣A-Za-z(㈜])/, '');

/** "대 명 아크릴", as it is printed to fill the cell. */
const LETTERS_APART = /(?<!\S)([가-힣])\s+(?=[가-힣](?!\S))/g;

/** "동부용달 김종수" */
const OWNER_BEHIND = new RegExp(`^(\\S{3,}) (${ANY_FAMILY}[가-힣](?!점)[가-힣])$`);
const IS_FIRM = new RegExp(`${FIRM_KIND}$`);
const withoutOwner = (name: string) => {
  const [, firm, owner = ''] = OWNER_BEHIND.exec(name) ?? [];
  return firm && !isNobody(owner) && !isProductWord(owner) && !IS_FIRM.test(owner) ? firm : name;
};
/** "무등싸인산업 서정한 대표님", "첨단하우징 탁영선)" before a seal. */
const TITLED = /^([^(]*[^\s(.])[\s.]*(?:(?:대표|사장|이사|[원점소회]장)님(?:\s?귀[하중])?|\))$/;
const withoutTitled = (text: string) => {
  const [, name] = TITLED.exec(text.trim()) ?? [];
  return name ? withoutOwner(name) : text;
};

export function cleanVendorCand(raw: string): string {
  const name = withoutStaff(
    withoutRowNumber(
      withoutTitled(raw).replace(/^[:：|.…·\s-]+|^\S\s+상호\s+|^(?:수신|임대인|청구인)\s+/, ''),
    ).replace(BEHIND_NAME, ''),
  )
    .replace(LETTERS_APART, '$1')
    .replace(/\s\([^)]*$|[\s(/,]+$/, '')
    .replace(/^([^[]*)\]$/, '$1')
    // "하늘카페 외상"
    .replace(/(?<=\S)\s+(\S+)$/, (behind, word: string) => (isBookWord(word) ? '' : behind))
    .trim();
  const { length } = withoutSpaces(name);
  return length >= 2 &&
    length <= 24 &&
    /[가-힣]/.test(name) &&
    !ignoreVendorWords.has(name) &&
    !titleIn(name) &&
    !IS_FIELD.test(name) &&
    !IS_PART.test(name) &&
    !isDayOfAct(name) &&
    !isBookWord(name)
    ? name
    : '';
}

export const NAME = '[가-힣A-Za-z0-9()㈜·& -]';
export const ADDRESSEE = new RegExp(
  `(?:^|[\\t|]|수신[ \\t]*[:：]?)[ \\t]*(${NAME}{2,24}?)[ \\t]*귀[ \\t]*[하중]`,
  'gm',
);
/** 행복요양원(이하 "갑"이라 한다)과 누브라 사인(이하 "을"이라 한다) */
const NAMED_IN_CONTRACT = new RegExp(`(?:^|[과와및,] )(${NAME}{2,24}?) ?\\(이하`, 'gm');
const LABELLED_NAME = new RegExp(
  `(?:${NAME_LABELS})(?:\\s?\\([갑을]\\))?(?:[ \\t]*[:：|][ \\t]*|[ \\t]+)(?:\\d{1,6}[ \\t]+)?(${NAME}{2,24})`,
  'g',
);
/** Each label begins a line, so that no name runs on into the next one's. */
const LABEL_INSIDE =
  /[ \t|]+(?=(?:상호|법인명|성명|대표자|등록번호|사업자|주소|업태|종목|수신)(?:\([^)]*\))?[\s:：|])/g;
export const namesAtLabels = (text: string) => [
  ...cleaned(capturesOf(text.replace(LABEL_INSIDE, '\n'), LABELLED_NAME)),
  ...cleaned(capturesOf(text, NAMED_IN_CONTRACT)),
];

const TRADES =
  '에코|아크릴|LED|엘이디|사인|간판|자재|상사|기획|애드|디자인|산업|금속|철강|전기|조명|목재|유리|실사|출력|물산|유통|테크|' +
  '크레인|스카이|특수|레이저|채널|스카시|천막|어닝|네온|현수막';
export const FIRM_NAME = new RegExp(
  `\\(주\\)[가-힣A-Za-z0-9]{2,14}|주식회사\\s*[가-힣A-Za-z0-9]{2,14}|㈜[가-힣A-Za-z0-9]{2,14}|[가-힣A-Za-z0-9]{2,12}(?:${TRADES})(?![가-힣])`,
  'g',
);
export const capturesOf = (text: string, pattern: RegExp) =>
  [...text.matchAll(pattern)].map((found) => found[1] ?? found[0]);
export const cleaned = (names: readonly string[]) => unique(names.map(cleanVendorCand).filter(Boolean));

const NO_NAME =
  /단위[:：]|(?:단가|가격|요금)(?:표|안내)|요금$|(?:매장|고객|회원|가맹점|주방|배달|포장|보관)용\]?$|[가-힣][읍면동리로길]\d|지급|소득|영수증|계약서|알림|주문|배송|전표|명세|내역|원장$|확인서|(?:요청|의뢰|신청)서|(?:출고|인수|납품|수령)증|납품서|발주서|주문서|계산서|견적|고지|청구|안내|납부|합계|금액|번호|상품|일시|승인|발신|부가세|완료|기간|사용량|계[근량]|(?:뱅크|은행|페이)\]?$|니다|[세어]요/;

/** "[판매] 2026-12-14", on a till's receipt. */
const IS_ACT = /^(?:판매|반품|취소|영수|재발행|정상|승인)$/;
const IS_BANK = new RegExp(`^${BANK}(?:입금|출금|이체|송금)?$`, 'i');
/** It sends the message, and is nobody whom the firm bought from. */
const CARD_COMPANY =
  /^\[?(?:신한|삼성|현대|롯데|(?:KB)?국민|하나|우리|비씨|BC|(?:NH)?농협|씨티)(?:법인|기업|체크)?카드\]?$/;

/** A message puts the time before the shop: "12/30 14:22 대성철물". */
const TIME_BEFORE = /^(?:\d{1,2}[/-]\d{1,2}\s+)?\d{1,2}:\d{2}\s+/;

/** More words are a sentence. */
const isShort = (name: string) => name.split(/\s+/).length <= 3;

/** Of a line like "근로일수\t3일" the first cell is a label, and of "인건비 250,000원" what was paid for. */
const HOLDS_VALUE = /^[^\t]+\t\s*[₩\d]|\*|\d{5}|\d[,.:/월-]\d|\d[년월만]|\d일(?![가-힣])/;
const LABEL = /^[^:：]{1,6}\s*[:：]\s*/;

/** "이지커팅\t서울 금천구 시흥대로 97" */
const ADDRESS_BEHIND = /\t[^\t]*[가-힣][읍면동리로길] ?\d.*$/;

/** "한울전기통신\t공사대금 청구서", "발주서\t테라스커피(주)" */
const TITLE_BESIDE =
  /\t(?:20\d\d\s?년\s?)?(?:\d{1,2}\s?월분?\s?)?[^\t\d]*(?:청구서|명세[서표]|견적서|계산서|영수증|발주서|주문서|납품서|전표|고지서)$|^(?:거래명세[서표]|청구서|견적서|발주서|주문서|납품서)\t/;

/** The first cell that may be a name: a number, a day or a balance ends the one before it. */
function nameOnLine(line: string): string {
  const untitled = line.replace(TITLE_BESIDE, '');
  const told = untitled.replace(BEHIND_NAME, '').replace(ADDRESS_BEHIND, '');
  // 홍길순 (850505-2******)
  if (HOLDS_VALUE.test(untitled.replace(/\([^)]*\)/g, '').replaceAll(' ', ''))) return '';
  if ([NO_NAME, CARD_COMPANY, IS_BANK].some((words) => words.test(withoutSpaces(told)))) return '';
  const cells = told.split('\t').map((cell) => cell.replace(LABEL, '').trim());
  // Letters that stand apart are a misread title.
  const name = cells.find((cell) => cell.split(/\s+/).some((word) => /[가-힣A-Za-z]{2}/.test(word))) ?? '';
  // "현수막 3장", above what it costs
  return isProductWord(name.split(/\s+/)[0]!) ? '' : name;
}

/** "가나자재 성명 박민수", where 상호 stands on a line of its own. */
export const namesBesideOwner = (text: string) =>
  cleaned(capturesOf(text, new RegExp(`(${NAME}{2,24}?)[ \\t|_,]*성명`, 'g')));

/** On a form the firm stands before its owner; a till prints the shop's name on top. */
export function findUnlabelledName(header: string, mayBeName = isShort): string[] {
  const besideOwner = namesBesideOwner(header);
  if (besideOwner.length) return besideOwner;
  const lines = splitAtCodes(header)
    .split('\n')
    .map((line) => line.replace(TIME_BEFORE, ''))
    .map(nameOnLine)
    .filter(Boolean);
  return cleaned(lines.slice(0, 3)).filter(mayBeName).slice(0, 1);
}

/** "[송정빌딩] 12월분 임대료": who has sent the message. A bank and a card company tell of others. */
export const findSenders = (text: string) =>
  cleaned(
    capturesOf(
      text,
      /(?<=^\[)[^\]\n]{2,20}(?=\])|(?<=^\()[^)\n]{2,20}(?=\))|(?<=^<)[^>\n]{2,20}(?=>)/gm,
    ).filter(
      (name) =>
        !isNobody(name) &&
        !/[:：]/.test(name) &&
        ![NO_NAME, CARD_COMPANY, IS_BANK, IS_ACT].some((words) => words.test(withoutSpaces(name))),
    ),
  );

/** "안녕하세요 대명아크릴입니다" */
const INTRODUCTION =
  /^(?:.*안녕하(?:세요|십니까)[\s,.!~^]*)?(\S.*?)\s*(?:입니다|이에요|예요|인데요)(?:[\s,.!~^]*$|[,.!~^]+\s.*$)/;
/** "이룸 사장님 금강건설 박부장입니다" greets one, and names another. */
export const introducedBy = (line: string) => {
  const name = line.match(INTRODUCTION)?.[1];
  return name ? withoutStaff(name.replace(/^.*님[\s,!~]+/, '')) : line;
};
/** Who greets says his name in the first lines. */
export const findIntroduced = (lines: readonly string[]) =>
  cleaned(
    lines
      .slice(0, 3)
      .filter((line) => introducedBy(line) !== line)
      .map(introducedBy)
      .filter((name) => !/\d/.test(name) && !NO_NAME.test(withoutSpaces(name))),
  ).filter(isShort);

/** "대덕유리 (인)", "예쁜꽃집 드림", "모아필름 대표 석주원": who has written the paper. */
const SIGNED = new RegExp(
  `(?:^|(?<!성명|대표자?)\\t) *(${NAME}{2,24}?) *(?:\\(?\\d{3}-\\d{2}-\\d{5}\\)?)?(?: *대표(?:자|이사)? *[가-힣]{2,4})? *(?:[([] *(?:인|직인|서명|날인) *[)\\]]|드림|올림|배상|(?<=\\S +대표(?:자|이사)? [가-힣]{2,4})[ .,]*\\)?) *(?=$|\\t)`,
  'gm',
);
/** "… 발행할게요\n- 으뜸현수막", "55만원입니다 진영광고": a message ends with who sends it. */
const LAST_WORD =
  /(?:\n\s*[-–—]\s*|\s[-–—]\s+|(?:니다|[세에예게어아]요)[.!~^]*[ \t]+|[.!~]\s+)([가-힣A-Za-z()㈜&]{2,14})\s*$/;
export function findSender(text: string): string[] {
  const name = text.match(LAST_WORD)?.[1] ?? '';
  // "- 간판" is a row among others, and 부탁드려요 no name.
  const isListed = (text.match(/^\s*[-–—]/gm)?.length ?? 0) > 1;
  return isListed || NO_NAME.test(name) || /[요님다]$/.test(name) || isNobody(name) ? [] : cleaned([name]);
}
export const findSignatures = (text: string) =>
  cleaned(capturesOf(text, SIGNED).map(withoutOwner)).filter(isShort);

/** "감사합니다. 누브라 사인 드림" */
export const findSignedOff = (text: string) =>
  cleaned(capturesOf(text, new RegExp(`(${NAME}{2,24}?) *(?:드림|올림|배상)(?![가-힣])`, 'g')));

/** "대한전업사 138-04-99179", "이정호 010-1234-5678": who has sold, or whom to call, stands below the rows. */
const CONTACT = new RegExp(
  `^(${NAME}{2,24}?)(?:[ \\t(/]+(?:\\d{3,4}-\\d{2}-\\d{5}|${PHONE})|\\s*\\n\\d{3}-\\d{2}-\\d{5})\\)?(?=$|[ \\t/])`,
  'gm',
);
export const findContacts = (text: string) =>
  cleaned(capturesOf(text, CONTACT).map(withoutOwner)).filter(
    (name) => isShort(name) && !NO_NAME.test(withoutSpaces(name)),
  );

/** "입금계좌 기업은행 049-031822-04-017 (주)서울아크릴": who is to be paid, on a page that names nobody else. */
const ACCOUNT_HOLDER = new RegExp(
  `(?:${BANK})(?:은행)?[ \\t:]*\\d[\\d-]{8,}[ \\t]*(?:\\(?예금주[ \\t:：]*)?(${NAME}{2,24}?)\\)?$`,
  'gim',
);
/** "예금주\t한울전기통신", on the proof of a transfer. */
export const findPayees = (text: string) =>
  cleaned(capturesOf(text, new RegExp(`예금주[ \\t:：|]*(${NAME}{2,24})`, 'g'))).filter(isShort);
export const findAccountHolders = (text: string) => cleaned(capturesOf(text, ACCOUNT_HOLDER)).filter(isShort);

export function findCeoNames(header: string): string[] {
  const names = capturesOf(
    header,
    // A card spaces the name out: 대표이사 한 지 민.
    /(?:성명|(?<![가-힣])대표(?:자명?|\s?이사)?)\s*[:：|\t]?\s*([가-힣]{2,4}|[가-힣](?: [가-힣]){1,3})(?=\s|$|[()[\]|,])/g,
  ).map((name) => name.replaceAll(' ', ''));
  return unique(names.filter((name) => !badCeoWords.has(name)));
}

export function findAddresses(header: string): string[] {
  const raw = capturesOf(
    header,
    /(?:주소|사업장소재지|소재지)\s*[:：|\t]?\s*(.+?)(?=\t+(?:주소|상호|성명|업태|종목|공급)|$)/gm,
  );
  const addresses = raw.map((text) =>
    text
      .replace(/\s*(?:업태|종목|전화|성명|상호|공급받는자|공급자).*$/, '')
      .replaceAll('\t', ' ')
      .trim(),
  );
  return unique(addresses.filter((text) => text.length >= 5 && /[시군구읍면동로길도]/.test(text)));
}
