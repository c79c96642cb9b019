/** Who the other party of a paper is: a label beats a mention. */
import { digitsOf, withoutSpaces } from '../../core/values/text';
import {
  isOnlyCustomer,
  type OcrParsedDocument,
  type OcrPartyProfile,
  overlap,
  type ReadingContext,
  unique,
} from './document';
import { splitSides } from './sides';
import { COMPANY_FORM, findBizNumbers, isValidKoreanBizNoChecksum, stripNonMoneyCodes } from './text';

const STOP_WORDS =
  /\s*(?:성명|대표자?|사업자|등록번호|전화|연락처|주소|업태|종목|귀[하중]|(?<=\S{2}\s?)[사실과팀부원점]장님|고객님|님(?:에게|께)|\(인\)|적요|거래구분|전표번호|결제방법|결제장부|T:|F:|TEL|FAX|\d{3}-\d{2}).*$/is;

/** Who ordered for the firm: "온담 구매팀 정유리", "세움금속 이 과장님". */
const STAFF =
  /\s+(?:(?:구매|자재|총무|관리|영업|시설|경영지원|회계|재무|마케팅|홍보|행정|운영|개발|공무|인사|기획)\s?\d*(?:팀|부|과|실|본부)(?:\s.*)?|[가-힣]{1,3}\s?(?:대리|과장|(?<!주)차장|부장|팀장|실장|주임|매니저|이사님|소장님|대표님|사장님)님?)$/;

export const withoutStaff = (name: string) => name.replace(STAFF, '');

const ignoreVendorWords = new Set(
  (
    '공급자 공급받는자 거래명세표 거래명세서 거래내역서 세금계산서 견적서 견적내역서 견적금액 수신 사업자등록번호 등록번호 ' +
    '합계금액 공급가액 세액 부가세 품목 품목명 규격 수량 단가 금액 비고 인수자 납품처 담당자 전화 팩스 전미수액 당기매매액 ' +
    '총미수액 계좌정보 외상매출 외상매입 출고 입고 상호 상호명 법인명 성명 대표자 주소 사업장 사업장주소 업태 종목 일자 적요 작성일자'
  ).split(' '),
);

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

function cleanVendorCand(raw: string): string {
  const name = withoutStaff(withoutRowNumber(raw.replace(/^[:：|\s-]+|^수신\s+/, '')).replace(STOP_WORDS, ''))
    .replace(LETTERS_APART, '$1')
    .replace(/[\s(]+$/, '')
    .trim();
  const { length } = withoutSpaces(name);
  return length >= 2 && length <= 24 && /[가-힣]/.test(name) && !ignoreVendorWords.has(name) ? name : '';
}

const NAME = '[가-힣A-Za-z0-9()㈜·& -]';
const ADDRESSEE = new RegExp(
  `(?:^|[\\t|]|수신[ \\t]*[:：]?)[ \\t]*(${NAME}{2,24}?)[ \\t]*귀[ \\t]*[하중]`,
  'gm',
);
const LABELLED_NAME = new RegExp(
  '(?:장부명|매출처명?|발주[처자]명?|수주[처자]명?|견적처|고객명|상호\\(법인명\\)|상호|법인명\\(단체명\\)|법인명|가맹점명?|업체명|' +
    `매장명|거래처명?|발신(?:처|인)?|판매자|받는\\s?분)(?:[ \\t]*[:：|][ \\t]*|[ \\t]+)(?:\\d{1,6}[ \\t]+)?(${NAME}{2,24})`,
  'g',
);
const TRADES =
  '에코|아크릴|LED|엘이디|사인|간판|자재|상사|기획|애드|디자인|산업|금속|철강|전기|조명|목재|유리|실사|출력|물산|유통|테크|' +
  '크레인|스카이|특수|레이저|채널|스카시|천막|어닝|네온|현수막';
const FIRM_NAME = new RegExp(
  `\\(주\\)[가-힣A-Za-z0-9]{2,14}|주식회사\\s*[가-힣A-Za-z0-9]{2,14}|㈜[가-힣A-Za-z0-9]{2,14}|[가-힣A-Za-z0-9]{2,12}(?:${TRADES})(?![가-힣])`,
  'g',
);
const capturesOf = (text: string, pattern: RegExp) =>
  [...text.matchAll(pattern)].map((found) => found[1] ?? found[0]);
const cleaned = (names: readonly string[]) => unique(names.map(cleanVendorCand).filter(Boolean));

const NO_NAME =
  /영수증|전표|명세|내역|원장$|확인서|납품서|발주서|주문서|계산서|견적|고지|청구|안내|납부|합계|금액|번호|상품|일시|승인|발신|부가세|완료|기간|사용량|계[근량]|(?:뱅크|은행)\]?$|니다|[세어]요|\d[년월]|\*|\d{5}|\d[,.:/월-]\d/;

/** It sends the message, and is nobody whom the firm bought from. */
const CARD_COMPANY =
  /^\[?(?:신한|삼성|현대|롯데|(?:KB)?국민|하나|우리|비씨|BC|(?:NH)?농협|씨티)(?:법인|기업|체크)?카드\]?$/;

/** A message puts the time before the shop: "12/30 14:22 대성철물". */
const TIME_BEFORE = /^(?:\d{1,2}[/-]\d{1,2}\s+)?\d{1,2}:\d{2}\s+/;

/** More words are a sentence, and letters that stand apart a misread title. */
const looksLikeName = (text: string) =>
  text.split(/\s+/).length <= 3 && text.split(/\s+/).some((word) => word.length > 1);

/** On a form the firm stands before its owner; a till prints the shop's name on top. */
function findUnlabelledName(header: string): string[] {
  const besideOwner = cleaned(capturesOf(header, new RegExp(`(${NAME}{2,24}?)[\\s|_,]*성명`, 'g')));
  if (besideOwner.length) return besideOwner;
  const lines = stripNonMoneyCodes(header)
    .split('\n')
    .map((line) => line.replace(TIME_BEFORE, ''))
    .filter((line) => ![NO_NAME, CARD_COMPANY].some((words) => words.test(withoutSpaces(line))));
  const tops = lines.slice(0, 3).map((line) =>
    line
      .split('\t')[0]!
      .replace(/^[^:：]{1,6}[:：]/, '')
      .trim(),
  );
  return cleaned(tops.filter(looksLikeName)).slice(0, 1);
}

function findCeoNames(header: string): string[] {
  const names = capturesOf(
    header,
    // A card spaces the name out: 대표이사 한 지 민.
    /(?:성명|(?<![가-힣])대표(?:자|\s?이사)?)\s*[:：|\t]?\s*([가-힣]{2,4}|[가-힣](?: [가-힣]){1,3})(?=\s|$|[()[\]|,])/g,
  ).map((name) => name.replaceAll(' ', ''));
  return unique(names.filter((name) => !badCeoWords.has(name)));
}

function findAddresses(header: string): string[] {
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

/** Its writer, who may be either side. */
const QUOTE = /견적|납품내역/;
const SALES_SLIP = /거래명세|세금계산서|영수증|승인\s*번호/;
const PURCHASE_PAPER = new RegExp(`${SALES_SLIP.source}|명세|전표|매입|입고|고지|납부`);
/** A customer's message. */
const REQUEST =
  /(?:발주|주문|의뢰)\s?(?:드[립려릴]|합니다|할게|해요)|(?:더|제작|견적|설치|시공)[^\n]{0,12}(?:부탁|해\s?주세요)/;
const ORDER = /^[^\n]{0,12}(?:발주서|주문서|작업\s*의뢰서)/;
/** Each label begins a line, so that no name runs on into the next one's. */
const LABEL_INSIDE =
  /[ \t|]+(?=(?:상호|법인명|성명|대표자|등록번호|사업자|주소|업태|종목|수신)(?:\([^)]*\))?[\s:：|])/g;
const ORDERED_BY = new RegExp(`(?:발주[처자]명?|발신(?:처|인)?)[ \\t]*[:：|]?[ \\t]*(${NAME}{2,24})`, 'g');
const RECIPIENT = new RegExp(`(?:수신(?:처|인)?[ \\t]*[:：|]|^수신[ \\t])[ \\t]*(${NAME}{2,24})`, 'gm');

type Party = Omit<OcrPartyProfile, 'score'>;

const isSimilar = (a: string, b: string) =>
  Boolean(a) && (a === b || (Math.min(a.length, b.length) >= 3 && overlap(a, b)));

/** "(주)누브라" and "누브라 주식회사" are one firm. */
const plainName = (name: string) => withoutSpaces(name).replace(COMPANY_FORM, '');

const namesAtLabels = (text: string) => cleaned(capturesOf(text.replace(LABEL_INSIDE, '\n'), LABELLED_NAME));

const factsOf = (text: string) => ({
  bizNumber: findBizNumbers(text)[0] ?? '',
  ceoName: findCeoNames(text)[0] ?? '',
  address: findAddresses(text)[0] ?? '',
});

/** "가나자재 (등록번호 123-45-67890)" */
const NUMBER_BEHIND = /\s*\(?\s*(?:사업자\s?)?(?:등록\s?)?번호.*$/;

/** The firm that one side's part of the paper describes. What stands beside "공급자" is its name. */
function partyOf(text: string): Party | undefined {
  const plain = stripNonMoneyCodes(text);
  const first = plain.split('\n')[0]!.replace(NUMBER_BEHIND, '');
  const vendorName =
    [first, plain].flatMap((part) => [...namesAtLabels(part), ...findUnlabelledName(part)])[0] ?? '';
  const party = { vendorName, ...factsOf(text) };
  return vendorName || party.bizNumber ? party : undefined;
}

/** "안녕하세요 대명아크릴입니다" */
const INTRODUCTION =
  /^(?:.*안녕하(?:세요|십니까)[\s,.!~^]*)?(\S.*?)\s*(?:입니다|이에요|예요|인데요)(?:[\s,.!~^]*$|[,.!~^]+\s.*$)/;
/** "이룸 사장님 금강건설 박부장입니다" greets one, and names another. */
const introducedBy = (line: string) => {
  const name = line.match(INTRODUCTION)?.[1];
  return name ? withoutStaff(name.replace(/^.*님[\s,!~]+/, '')) : line;
};
const TITLE = /(?:거래명세[서표]|계산서|견적서|발주서|주문서|납품서|청구서|영수증)$/;

/** "[동아타일] 12월 10일 출고", "동아타일 12월 10일": a message's first line. */
const beforeDay = (line: string) =>
  line.replace(/^\[([^\]]+)\].*$/, '$1').replace(/\s+\d{1,2}(?:월|[/.]\d).*$/, '');

/** A known party's name that stands alone above the rows, a name on a till's head, or a word that only a firm's name holds. */
function findNameInHead(head: string, { clients, vendors }: ReadingContext): string[] {
  const cells = head.split(/[\n\t]/).map((cell) => introducedBy(cell.trim()));
  const known = unique([...clients, ...vendors].map(({ name }) => name)).filter((name) =>
    cells.some((cell) => withoutSpaces(beforeDay(cell).replace(TITLE, '')) === withoutSpaces(name)),
  );
  const others = unique([...cleaned(capturesOf(head, FIRM_NAME)), ...findUnlabelledName(head)]);
  // A till prints its own name first, however well another one below it is known.
  const isBelow = others[0] && head.indexOf(known[0] ?? '') > head.indexOf(others[0]);
  return unique(isBelow ? [...others, ...known] : [...known, ...others]);
}

const DAY_BEFORE = /^20\d{2}\s*[년./-]\s*\d{1,2}\s*[월./-]\s*\d{1,2}\s*일?\s+/;
const PARTY_LABEL = /(?:수신|받는\s?분|상호|법인명\)?|공급받는자|거래처|고객명?|[:：|])$/;

/** "동신페인트 누브라 사인 귀하" is two firms on one line. */
function apartFromOwn(line: string, own: string): string[] {
  const end = line.search(/\s*귀\s*[하중]/);
  let at = end;
  while (at > 0 && withoutSpaces(line.slice(at, end)).length < own.length) at--;
  const before = line.slice(0, Math.max(0, at)).trim();
  const isOwn = own.length > 1 && withoutSpaces(line.slice(at, end)) === own && /\s/.test(line[at - 1] ?? '');
  return isOwn && /[가-힣A-Za-z]{2}/.test(before) && !PARTY_LABEL.test(before)
    ? [before.replace(DAY_BEFORE, ''), line.slice(at)]
    : [line];
}

/**
 * Sets the other party, and which side it is on. Only a name beside a label counts, or one on the paper's head; the
 * firm itself is one side, so the other is the party. Returns the text that describes the party.
 */
export function readParties(
  doc: OcrParsedDocument,
  text: string,
  lines: readonly string[],
  context: ReadingContext,
): string {
  const full = withoutSpaces(context.firm.companyName);
  const own = plainName(full);
  const sides = splitSides(
    lines.flatMap((line) => apartFromOwn(line, full)).flatMap((line) => apartFromOwn(line, own)),
  );
  const ownNumber = digitsOf(context.firm.bizNo);
  const isOwnNumber = (number: string) => Boolean(ownNumber) && digitsOf(number) === ownNumber;
  const isOwnName = (name: string) => isSimilar(own, plainName(name));
  const isOwn = (party?: Party) =>
    Boolean(party) && (isOwnName(party!.vendorName) || isOwnNumber(party!.bizNumber));
  const isOther = (name: string) => !isOwnName(name);

  const everywhere = [sides.unsided, sides.supplier, sides.buyer].join('\n');
  const addressees = cleaned([...capturesOf(everywhere, ADDRESSEE), ...capturesOf(everywhere, RECIPIENT)]);
  const names = namesAtLabels(sides.unsided).filter((name) => !addressees.includes(name));
  const numbers = unique(findBizNumbers(sides.unsided));
  const unsidedFacts = factsOf(sides.unsided);
  const labelled = names.filter(isOther);
  const isFirmNamed = [...names, ...addressees].some(isOwnName) || numbers.some(isOwnNumber);
  const loose = (vendorName: string): Party => {
    const isOnly = !names.some(isOwnName);
    return {
      vendorName,
      bizNumber: numbers.find((number) => !isOwnNumber(number)) ?? '',
      ceoName: isOnly ? unsidedFacts.ceoName : '',
      address: isOnly ? unsidedFacts.address : '',
    };
  };

  let supplier = sides.supplier ? partyOf(sides.supplier) : undefined;
  let buyer = sides.buyer ? partyOf(sides.buyer) : undefined;
  if (addressees[0] && !buyer?.vendorName)
    buyer = { ...(buyer ?? { bizNumber: '', ceoName: '', address: '' }), vendorName: addressees[0] };
  // An addressee that stands inside the supplier's part.
  if (supplier && buyer && supplier.vendorName === buyer.vendorName) supplier = undefined;
  const head = findNameInHead(
    sides.head
      .split('\n')
      .filter((line) => !addressees.some((name) => line.includes(name)))
      .join('\n'),
    context,
  );
  const isFirmInHead =
    isFirmNamed || head.some(isOwnName) || Boolean(own && withoutSpaces(sides.head).includes(own));
  const nameless = loose(labelled[0] ?? head.find(isOther) ?? '');
  const seller = supplier && !isOwn(supplier) ? supplier : nameless;

  const isFirmOnASide = isOwn(supplier) || isOwn(buyer);
  const isBetweenOthers = Boolean(buyer && seller.vendorName) && !isFirmOnASide && !isFirmInHead;
  let party: Party;
  let about = sides.unsided;
  const sell = (to: Party, described = sides.buyer) => {
    party = to;
    about = described;
    Object.assign(doc, { isSoldByFirm: true, docCategory: 'sales' });
  };
  const buy = () => {
    party = seller;
    about = `${sides.supplier}\n${sides.unsided}`;
    Object.assign(doc, { isSoldToFirm: true, docCategory: 'purchase' });
  };
  party = seller;
  const isOrder = ORDER.test(text);
  const isOrderedByFirm = capturesOf(text, ORDERED_BY).some((name) => isOwnName(cleanVendorCand(name)));
  if (isOwn(supplier)) sell(buyer && !isOwn(buyer) ? buyer : nameless);
  // An order is addressed to the one who is to sell.
  else if (isOrder && (isOrderedByFirm || (buyer && !isOwn(buyer) && isFirmNamed))) {
    buy();
    doc.isQuote = true;
    party = buyer && !isOwn(buyer) ? buyer : seller;
  } else if (isOrder && (isOwn(buyer) || (!buyer && isFirmNamed && seller.vendorName)))
    sell(seller, `${sides.supplier}\n${sides.unsided}`);
  else if (isOwn(buyer)) buy();
  else if (buyer) {
    // Between two others: the firm's own name was misread, or isn't known yet.
    const isSellersOwn = ownNumber && isValidKoreanBizNoChecksum(seller.bizNumber);
    if (isBetweenOthers && (isSellersOwn || doc.docCategory !== 'sales')) buy();
    else sell(buyer);
  } else if (supplier) buy();
  else if (
    doc.docCategory === 'purchase' &&
    ownNumber &&
    numbers.length &&
    !numbers.some(isOwnNumber) &&
    SALES_SLIP.test(text)
  )
    // A seller prints its own number; without the firm's on it, the firm has bought. Notes and licences say nothing.
    doc.isSoldToFirm = true;

  if (isOwnName(party.vendorName)) party = { ...party, vendorName: '' };
  if (isOwnNumber(party.bizNumber)) party = { ...party, bizNumber: '' };
  Object.assign(doc, party);
  const isTill = doc.taxStatus === 'card' || doc.taxStatus === 'cash_receipt';
  const isNamedByHead = party === nameless && !labelled.length;
  doc.isPartyInDoubt = isBetweenOthers || (isNamedByHead && !isTill && head.filter(isOther).length > 1);
  const isOwnAlone = names.some(isOwnName) && !labelled.length;
  // A message that names nobody and no kind of paper may be a customer's as well.
  const isRequest =
    REQUEST.test(text) || (!party.vendorName && !party.bizNumber && !PURCHASE_PAPER.test(text));
  const isSideOpen =
    doc.docCategory === 'sales'
      ? !buyer && QUOTE.test(text)
      : !supplier && (isOwnAlone || (!isTill && (isOnlyCustomer(party.vendorName, context) || isRequest)));
  doc.isSideInDoubt = isBetweenOthers || (!isFirmOnASide && isSideOpen);
  const others = unique([
    ...[supplier, buyer].flatMap((side) => side?.vendorName || []),
    ...addressees,
    ...names,
    ...(party.vendorName ? [] : head),
  ]).filter((name) => name !== party.vendorName);
  const numberOf = (name: string) =>
    [supplier, buyer].find((side) => side?.vendorName === name)?.bizNumber ??
    (isOwnName(name) ? (numbers.find(isOwnNumber) ?? '') : '');
  doc.counterpartyAltName = others[0] ?? '';
  doc.counterpartyAltBizNo = others[0] ? numberOf(others[0]) : '';
  doc.profiles = [
    party,
    ...others.map((vendorName) => ({
      vendorName,
      bizNumber: numberOf(vendorName),
      ceoName: '',
      address: '',
    })),
  ].map((profile, at) => ({ ...profile, score: -at }));
  doc.detectedVendors = [party.vendorName, ...others.filter(isOther)].filter(Boolean);
  doc.detectedBizNos = unique([doc.bizNumber, ...findBizNumbers(everywhere)]).filter(Boolean);
  return about;
}
