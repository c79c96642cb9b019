/** Who a text names: candidates for both sides of the document, scored for being the one that isn't the firm. */
import { digitsOf, withoutSpaces } from '../../core/values/text';
import {
  type OcrParsedDocument,
  type OcrPartyProfile,
  overlap,
  type ReadingContext,
  unique,
} from './document';
import { findBizNumbers, isValidKoreanBizNoChecksum } from './text';

const STOP_WORDS =
  /\s*(?:성명|대표자?|사업자|등록번호|전화|연락처|주소|업태|종목|귀[하중]|(?<=\S{2}\s?)[사실과팀부원점]장님|적요|거래구분|전표번호|결제방법|결제장부|T:|F:|TEL|FAX|\d{3}-\d{2}).*$/is;

const ignoreVendorWords = new Set(
  (
    '공급자 공급받는자 거래명세표 거래명세서 거래내역서 세금계산서 견적서 견적내역서 견적금액 수신 사업자등록번호 등록번호 ' +
    '합계금액 공급가액 세액 부가세 품목 품목명 규격 수량 단가 금액 비고 인수자 납품처 담당자 전화 팩스 전미수액 당기매매액 ' +
    '총미수액 계좌정보 외상매출 외상매입 출고 입고'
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
  const name = withoutRowNumber(raw.replace(/^[:：|\s-]+/, ''))
    .replace(STOP_WORDS, '')
    .replace(LETTERS_APART, '$1')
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
  '(?:장부명|매출처명?|발주처명?|납품처명?|수주처명?|수신|견적처|고객명|상호\\(법인명\\)|상호|법인명|가맹점명?|업체명|' +
    `매장명|거래처명?)[ \\t]*[:：|]?[ \\t]*(?:\\d{1,6}[ \\t]+)?(${NAME}{2,24})`,
  'g',
);
const TRADES =
  '에코|아크릴|LED|엘이디|사인|간판|자재|상사|기획|애드|디자인|산업|금속|철강|전기|조명|목재|유리|실사|출력|물산|유통|테크|' +
  '크레인|스카이|특수|레이저|채널|스카시|천막|어닝|네온|현수막';
const FIRM_NAME = new RegExp(
  `\\(주\\)[가-힣A-Za-z0-9]{2,14}|주식회사\\s*[가-힣A-Za-z0-9]{2,14}|㈜[가-힣A-Za-z0-9]{2,14}|[가-힣A-Za-z0-9]{2,12}(?:${TRADES})`,
  'g',
);
const SUMMARY_LINE = /(?:적\s*요|건\s*명|현\s*장\s*명).*$/gm;

const capturesOf = (text: string, pattern: RegExp) =>
  [...text.matchAll(pattern)].map((found) => found[1] ?? found[0]);
const cleaned = (names: readonly string[]) => unique(names.map(cleanVendorCand).filter(Boolean));

function findKnownClients(header: string, { clients, firm }: ReadingContext): string[] {
  const own = withoutSpaces(firm.companyName);
  const solid = withoutSpaces(header);
  return clients.flatMap(({ name }) => {
    const key = withoutSpaces(name);
    return key.length >= 2 && key !== own && solid.includes(key) ? [name] : [];
  });
}

const NO_NAME =
  /영수증|전표|명세|계산서|견적|고지|청구|안내|납부|합계|금액|번호|상품|일시|승인|발신|부가세|완료|니다|세요|\*|\d{5}|\d[,.:/월-]\d/;

/** More words are a sentence, and letters that stand apart a misread title. */
const looksLikeName = (text: string) =>
  text.split(/\s+/).length <= 3 && text.split(/\s+/).some((word) => word.length > 1);

/** On a form the firm stands before its owner; a till prints the shop's name on top. */
function findUnlabelledName(header: string): string[] {
  const besideOwner = cleaned(capturesOf(header, new RegExp(`(${NAME}{2,24}?)[\\s|_,]*성명`, 'g')));
  if (besideOwner.length) return besideOwner;
  const lines = header.split('\n').filter((line) => !NO_NAME.test(withoutSpaces(line)));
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
    /(?:성명|(?<![가-힣])대표자?)\s*[:：|\t]?\s*([가-힣]{2,4})(?=\s|$|[()[\]|,])/g,
  );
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

/** The first row whose word occurs in an address names its area code. */
const AREA_CODES: readonly [code: string, words: RegExp][] = [
  ['02', /서울/],
  ['062', /광주광역시|^광주\s/],
  [
    '031',
    /경기|이천|수원|성남|용인|고양|부천|안산|안양|남양주|화성|평택|의정부|시흥|파주|김포|광명|광주|군포|오산|양주|구리|안성|포천|의왕|하남|여주|양평|동두천|과천|가평|연천/,
  ],
  ['032', /인천|부평/],
  ['033', /강원|춘천|원주|강릉|속초|홍천/],
  ['041', /충남|천안|아산|서산|당진|논산|공주/],
  ['042', /대전/],
  ['043', /충북|청주|충주|제천/],
  ['044', /세종/],
  ['051', /부산/],
  ['052', /울산/],
  ['053', /대구/],
  ['054', /경북|포항|구미|경주|안동|김천/],
  ['055', /경남|창원|김해|진주|양산|거제|통영/],
  ['061', /전남|여수|순천|목포|광양/],
  ['063', /전북|전주|익산|군산|정읍/],
  ['064', /제주/],
];

export const getAreaCodeForKoreanAddress = (address: string) =>
  AREA_CODES.find(([, words]) => words.test(address))?.[0] ?? '';

const SALES_SLIP = /거래명세|세금계산서|영수증|승인\s*번호/;

interface Evidence {
  context: ReadingContext;
  addressees: readonly string[];
  areaCode: string;
  isQuote: boolean;
  /** Every profile has a number of its own. */
  numbersSuffice: boolean;
}

function scored(profile: Omit<OcrPartyProfile, 'score'>, evidence: Evidence): OcrPartyProfile {
  const { firm, clients } = evidence.context;
  const name = withoutSpaces(profile.vendorName);
  const number = digitsOf(profile.bizNumber);
  const own = withoutSpaces(firm.companyName);
  const ownNumber = digitsOf(firm.bizNo);
  const isOwnNumber =
    ownNumber && number === ownNumber && (evidence.numbersSuffice || !name || !own || overlap(name, own));
  const client = clients.find(
    (known) =>
      (name && withoutSpaces(known.name) === name) || (number && digitsOf(known.bizNumber) === number),
  );
  const addressArea = getAreaCodeForKoreanAddress(profile.address);

  let score = 0;
  if (overlap(own, name)) score -= 20;
  if (isOwnNumber) score -= 20;
  if (evidence.isQuote && evidence.addressees.includes(profile.vendorName)) score += 18;
  if (isValidKoreanBizNoChecksum(number)) score += 6;
  if (/\(주\)|주식회사|㈜/.test(profile.vendorName)) score += 3;
  if (evidence.areaCode && evidence.areaCode === addressArea) score += 8;
  if (client) score += 12;
  return { ...profile, vendorName: profile.vendorName || (client?.name ?? ''), score };
}

/** A seller prints its own number; without the firm's on it, the firm has bought. Notes and licences say nothing. */
function isSellersNumber(numbers: readonly string[], text: string, ownNumber: string): boolean {
  const isOwn = (number: string) => digitsOf(number) === ownNumber;
  return Boolean(ownNumber && numbers.length) && !numbers.some(isOwn) && SALES_SLIP.test(text);
}

/** Sets both parties and the lists to choose from. `header` is the text without the marked buyer block. */
export function readParties(
  doc: OcrParsedDocument,
  text: string,
  header: string,
  context: ReadingContext,
): void {
  const numbers = unique(findBizNumbers(header));
  const addressees = cleaned(capturesOf(header, ADDRESSEE));
  const found = unique([
    ...addressees,
    ...cleaned(capturesOf(header, LABELLED_NAME)),
    ...cleaned(capturesOf(header.replace(SUMMARY_LINE, ''), FIRM_NAME)),
    ...findKnownClients(header, context),
  ]);
  const own = withoutSpaces(context.firm.companyName);
  const isOther = (name: string) => !overlap(own, withoutSpaces(name));
  const names = found.some(isOther)
    ? found
    : unique([...findUnlabelledName(header).filter(isOther), ...found]);
  const ceos = findCeoNames(header);
  const addresses = findAddresses(header);

  const count = Math.min(2, Math.max(1, numbers.length, names.length, addresses.length));
  const pick = (list: readonly string[], at: number) => list[at] ?? (names.length <= 1 ? list[0] : '') ?? '';
  const evidence: Evidence = {
    context,
    addressees,
    areaCode: doc.phone.split('-')[0]!,
    isQuote: /견적서|견적내역|견적금액|총견적/.test(text),
    numbersSuffice: numbers.length >= count,
  };
  doc.profiles = Array.from({ length: count }, (_, at) =>
    scored(
      {
        vendorName: names[at] ?? names[0] ?? '',
        bizNumber: pick(numbers, at),
        ceoName: pick(ceos, at),
        address: pick(addresses, at),
      },
      evidence,
    ),
  ).sort((a, b) => b.score - a.score);

  const [best, other] = doc.profiles as [OcrPartyProfile, OcrPartyProfile?];
  const { score: _, ...chosen } = best;
  Object.assign(doc, chosen);
  const ownNumber = digitsOf(context.firm.bizNo);
  // The firm's own statement, as it lies signed in its files.
  const supplier = text.match(/공급자([\s\S]*?)공급받는자/)?.[1] ?? '';
  const isFirms = own && withoutSpaces(supplier).includes(own);
  if (isFirms || (ownNumber && digitsOf(supplier).includes(ownNumber)))
    Object.assign(doc, { isSoldByFirm: true, docCategory: 'sales' });
  else if (!addressees.every(isOther)) doc.isSoldToFirm = true;
  else if (
    own &&
    withoutSpaces(text).includes(own) &&
    findKnownClients(addressees.join('\n'), context).length
  )
    doc.docCategory = 'sales';
  else if (doc.docCategory === 'purchase') doc.isSoldToFirm = isSellersNumber(numbers, text, ownNumber);
  const isFirmItself = own && withoutSpaces(doc.vendorName).includes(own);
  if (ownNumber && digitsOf(doc.bizNumber) === ownNumber && !isFirmItself)
    doc.bizNumber = numbers.find((number) => digitsOf(number) !== ownNumber) ?? '';

  if (other?.vendorName && other.vendorName !== doc.vendorName) {
    doc.counterpartyAltName = other.vendorName;
    doc.counterpartyAltBizNo = other.bizNumber;
  } else if (other?.bizNumber && other.bizNumber !== doc.bizNumber)
    doc.counterpartyAltBizNo = other.bizNumber;

  // The only number stands below the firm's own name, as the addressee's.
  const isAddressee = overlap(own, withoutSpaces(doc.counterpartyAltName)) && doc.docCategory === 'purchase';
  if (isAddressee && !doc.bizNumber && digitsOf(doc.counterpartyAltBizNo) !== ownNumber)
    Object.assign(doc, { bizNumber: doc.counterpartyAltBizNo, counterpartyAltBizNo: '' });

  doc.detectedVendors = unique([doc.vendorName, ...names]).filter(Boolean);
  doc.detectedBizNos = unique([doc.bizNumber, ...numbers, ...findBizNumbers(text)]).filter(Boolean);
}
