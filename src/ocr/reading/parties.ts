/** Who the other party of a paper is: a label beats a mention. */

import { isFirm, type PaperParty, type RoleOf, whosePaper } from '../../books/party/whose-paper';
import { digitsOf, withoutSpaces } from '../../core/values/text';
import { isProductWord } from '../../korean/trade-words';
import {
  isTillSlip,
  type OcrParsedDocument,
  overlap,
  type OcrPartyProfile as Party,
  type ReadingContext,
  unique,
} from './document';
import {
  ADDRESSEE,
  capturesOf,
  cleaned,
  FIRM_NAME,
  findAccountHolders,
  findAddresses,
  findCeoNames,
  findContacts,
  findIntroduced,
  findPayees,
  findSender,
  findSenders,
  findSignatures,
  findSignedOff,
  findUnlabelledName,
  introducedBy,
  NAME,
  namesAtLabels,
  namesBesideOwner,
} from './names';
import { partyInNotice } from './notice-party';
import { splitSides } from './sides';
import { COMPANY_FORM, findBizNumbers } from './text';

/** Its writer, who may be either side. */
const QUOTE = /견적|납품내역/;
const SALES_SLIP = /거래명세|세금계산서|영수증|승인\s*번호/;
const PURCHASE_PAPER = new RegExp(`${SALES_SLIP.source}|명세|전표|매입|입고|고지|납부`);
/** A customer's message. */
const REQUEST =
  /(?:발주|주문|의뢰)\s?(?:드[립려릴]|합니다|할게|해요)|(?:더|제작|견적|설치|시공)[^\n]{0,12}(?:부탁|해\s?주세요)/;
const ORDER =
  /^(?:[^\t\n]*\t)?[^\n]{0,12}(?:발주서|주문서|의뢰서|(?:구매|제작|제조|납품)\s?요청서)|^(?:[^\n]*\n){1,2}[가-힣 ]{0,8}(?:발주|주문|(?:구매|제작)\s?(?:의뢰|요청))서(?=\n)/;
/** What tells an order whose title wasn't read, or a letter that orders something. */
const FIELD_OF_ORDER =
  /^(?:\[\S+\] )?(?:(?:발주|주문)(?:일|번호)|수주[처자])|(?:아래와|다음과) 같이 (?:발주|주문)/m;
const ORDERED_BY = new RegExp(
  `(?:발주[처자]명?|(?:발주|주문|구매)기관|주문자|(?:요청|의뢰|주문|발주)(?:회사|업체|처)|주문하[는신]\\s?[곳분]|발신(?:처|인)?)[ \\t]*[:：|]?[ \\t]*(${NAME}{2,24})`,
  'g',
);
const RECIPIENT = new RegExp(
  `(?:수신(?:처|인|자)?[ \\t]*[:：|]|^(?:수 ?신(?: ?[처자인])?|받는\\s?곳)[ \\t:：])[ \\t]*(${NAME}{2,24})`,
  'gm',
);

/** A statement calls its buyer so, and the firm's own list of purchases its supplier. */
const CUSTOMER = new RegExp(
  `(?:^[^\\w가-힣]{0,2}|[ \\t])(?:거래처명?|고객(?:명|사|\\s?상호)?|납품처|받는\\s?분)[ \\t]*[:：|\\t ][ \\t]*(${NAME}{2,24})`,
  'gm',
);
const NAMES_CUSTOMER = /^(?![\s\S]*(?:매입|입고))[\s\S]*(?:거래명세|견적서)/;

/** On a form the seller's box is the first, and this is the copy for whoever has bought. */
const BUYERS_COPY = /공급받는자\s?(?:보관)?용/;
/** Whoever sends or gets a parcel has sold nothing: its carrier's name stands on top. */
const OF_PARCEL = /^보내[는신]\s?분[\s\S]*^받[는으신]+\s?분/m;

const MERCHANT = new RegExp(`가맹점명?[ \\t:：|]*(${NAME}{2,24})`, 'g');

const paperParty = ({ vendorName: name, bizNumber }: Party): PaperParty => ({ name, bizNumber });

const partyCalled = (vendorName: string, bizNumber = ''): Party => ({
  vendorName,
  bizNumber,
  ceoName: '',
  address: '',
});

/** A side that the paper describes without a name, or not at all, is who is named elsewhere. */
const called = (party: Party | undefined, vendorName = ''): Party | undefined =>
  vendorName && !party?.vendorName ? { ...(party ?? partyCalled('')), vendorName } : party;

const roleIn =
  ({ clients, vendors }: ReadingContext): RoleOf =>
  ({ name, bizNumber }) => {
    const isMeant = (known: { name: string; bizNumber: string }) =>
      (bizNumber && digitsOf(known.bizNumber) === digitsOf(bizNumber)) ||
      plainName(known.name) === plainName(name);
    const [sells, buys] = [vendors.some(isMeant), clients.some(isMeant)];
    return sells ? 'supplier' : buys ? 'client' : undefined;
  };

/** "(주)누브라" and "누브라 주식회사" are one firm. */
const plainName = (name: string) => withoutSpaces(name).replace(COMPANY_FORM, '');

const factsOf = (text: string) => ({
  bizNumber: findBizNumbers(text)[0] ?? '',
  ceoName: findCeoNames(text)[0] ?? '',
  address: findAddresses(text)[0] ?? '',
});

/** On a form the name's row follows the number's, and its labels stand before what they name, however they were read. */
const NAME_BELOW_NUMBER = new RegExp(
  `\\d{3}-\\d{2}-\\d{5}[^\\n]*\\n[^\\t\\n]{1,5}\\t(${NAME}{2,24})\\t[^\\t\\n]{1,4}\\t[가-힣]{2,4}(?=\\n|$)`,
  'g',
);

/** "가나자재 귀중", but not "성명 김민정 귀하" */
const addresseesOf = (text: string) =>
  cleaned(capturesOf(text.replace(/^.*(?:성명|대표).*$/gm, ''), ADDRESSEE));

/** "삼성공구상사 안양 공구상가 114호": behind a known name its address may follow in the same cell. */
const knownBefore = (text: string, { clients, vendors }: ReadingContext) =>
  [...vendors, ...clients]
    .map(({ name }) => name)
    .filter((name) => name.length > 3 && text.split(/[\n\t]/).some((cell) => cell.startsWith(`${name} `)));

/** The firm that one side's part of the paper describes. What stands beside "공급자" is its name. */
function partyOf(text: string, isAddressed: boolean, context: ReadingContext): Party | undefined {
  const [first = ''] = text.split('\n');
  const [vendorName = ''] = [
    ...namesAtLabels(first),
    ...(isAddressed ? addresseesOf(text) : []),
    // Above the fields of a form, only strokes of its lines are read as a name.
    ...(/(?<![가-힣])상호(?![가-힣])/.test(text) ? [...namesAtLabels(text), ...namesBesideOwner(text)] : []),
    // 래미안 101동 1203호 김민정
    ...findUnlabelledName(first, () => true),
    ...namesAtLabels(text),
    ...cleaned(capturesOf(text, NAME_BELOW_NUMBER)),
    ...knownBefore(text, context),
    ...findUnlabelledName(text),
  ];
  const party = { vendorName, ...factsOf(text) };
  return vendorName || party.bizNumber || party.ceoName ? party : undefined;
}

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
  const others = unique([
    ...cleaned(capturesOf(head, FIRM_NAME)).filter((name) => !isProductWord(name)),
    ...findUnlabelledName(head),
  ]);
  // A till prints its own name first, however well another one below it is known.
  const isBelow = others[0] && head.indexOf(known[0] ?? '') > head.indexOf(others[0]);
  return unique(isBelow ? [...others, ...known] : [...known, ...others]);
}

const withoutCellsOf = (names: readonly string[], text: string) =>
  text
    .split('\n')
    .map((line) => {
      const cells = line.split('\t');
      return cells.filter((cell) => !names.some((name) => cell.includes(name))).join('\t');
    })
    .filter(Boolean)
    .join('\n');

/** "하늘카페입니다 계약금 방금 보냈습니다" */
const findKnownSender = (text: string, { clients, vendors }: ReadingContext): string[] =>
  unique([...clients, ...vendors].map(({ name }) => name)).filter((name) =>
    ['입니다', '이에요', '예요', '인데요'].some((ending) =>
      ` ${text}`.replaceAll('\n', ' ').includes(` ${name}${ending}`),
    ),
  );

/** Of two firms that are described one after the other, the one whose number this is. */
function namesBesideNumber(text: string, isNumber: (number: string) => boolean): string[] {
  const described = text
    .split(/(?=(?:사업자)?등록번호|사업자번호)/)
    .filter((part) => findBizNumbers(part).length);
  return described.length < 2
    ? []
    : described
        .filter((part) => findBizNumbers(part).some(isNumber))
        .flatMap((part) => namesAtLabels(part)[0] ?? []);
}

const DAY_BEFORE = /^20\d{2}\s*[년./-]\s*\d{1,2}\s*[월./-]\s*\d{1,2}\s*일?\s+/;
const PARTY_LABEL = /(?:수신|받는\s?분|상호|법인명\)?|공급받는자|임차인|거래처|고객명?|[:：|])$/;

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

/** Whom a paper names beside a label or addresses, and what of it is the firm itself. */
function findNamed(
  text: string,
  lines: readonly string[],
  isTransfer: boolean | undefined,
  context: ReadingContext,
) {
  const firm = { name: context.firm.companyName, bizNumber: context.firm.bizNo };
  const full = withoutSpaces(firm.name);
  const own = plainName(full);
  const parts = splitSides(
    lines.flatMap((line) => apartFromOwn(line, full)).flatMap((line) => apartFromOwn(line, own)),
    isTransfer,
  );
  const ownNumber = digitsOf(firm.bizNumber);
  const isOwnNumber = (number: string) => Boolean(ownNumber) && digitsOf(number) === ownNumber;
  // However its name was read, the firm is who stands beside its number.
  const ownNames = namesBesideNumber(parts.unsided, isOwnNumber);
  const isOwnName = (name: string) => isFirm({ name, bizNumber: '' }, firm) || ownNames.includes(name);
  const isOther = (name: string) => !isOwnName(name);

  const everywhere = [parts.unsided, parts.supplier, parts.buyer].join('\n');
  const addressees = cleaned([
    ...capturesOf(everywhere, ADDRESSEE),
    ...capturesOf(everywhere, RECIPIENT),
    ...(NAMES_CUSTOMER.test(text) ? capturesOf(everywhere, CUSTOMER) : []),
  ]);
  const names = namesAtLabels(parts.unsided).filter((name) => !addressees.includes(name));
  return {
    text,
    lines,
    isTransfer,
    context,
    firm,
    own,
    ownNumber,
    isOwnNumber,
    isOwnName,
    isOther,
    parts,
    everywhere,
    addressees,
    names,
    labelled: names.filter(isOther),
    numbers: unique(findBizNumbers(parts.unsided)),
    isOrder: ORDER.test(text) || (FIELD_OF_ORDER.test(text) && !SALES_SLIP.test(text) && !QUOTE.test(text)),
  };
}
type Paper = ReturnType<typeof findNamed>;

interface Placed {
  supplier?: Party | undefined;
  buyer?: Party | undefined;
}

/** Whom the paper's labels and its address put on a side. */
function findPlaced({ text, parts, addressees, names, isOrder, context }: Paper): Placed {
  const [addressee] = addressees;
  const supplier = parts.supplier ? partyOf(parts.supplier, isOrder, context) : undefined;
  const buyer = parts.buyer ? partyOf(parts.buyer, !isOrder, context) : undefined;
  if (!isOrder) return { supplier, buyer: called(buyer, addressee) };
  // An order is addressed to the one who is to sell.
  const orderedBy = [...cleaned(capturesOf(text, ORDERED_BY)), ...names, ...findSignatures(parts.unsided)];
  return { supplier: called(supplier, addressee), buyer: called(buyer, orderedBy[0]) };
}

/** The firm's own side, where something else than its label tells it. */
function withOwnSide(paper: Paper, { supplier, buyer }: Placed): Placed {
  const { text, everywhere, addressees, numbers, isOrder, firm, isOwnName, isOwnNumber, isOther } = paper;
  const [addressee] = addressees;
  // "공급받는자 하늘카페 귀하", and below it the fields of the firm, whose own label wasn't read.
  if (!isOrder && !supplier && buyer && isOwnNumber(buyer.bizNumber) && addressee && isOther(addressee))
    return { supplier: { ...buyer, vendorName: firm.name }, buyer: partyCalled(addressee) };
  if (supplier || buyer) return { supplier, buyer };
  // "거래처 누브라 사인": whoever writes it has sold to the firm.
  if (cleaned(capturesOf(everywhere, CUSTOMER)).some(isOwnName)) return { buyer: partyCalled(firm.name) };
  if (numbers.length === 2 && isOwnNumber(numbers[1]!) && BUYERS_COPY.test(text))
    return { buyer: partyCalled(firm.name, paper.ownNumber) };
  // The slip of the firm's own card terminal, or a letter that it has signed.
  const writers = [...cleaned(capturesOf(text, MERCHANT)), ...(isOrder ? [] : findSignedOff(text))];
  return writers.some(isOwnName) ? { supplier: partyCalled(firm.name) } : {};
}

/** The firm's letterhead may stand above the other party's fields, so that both sides seem to be the firm. */
function belowLetterhead(
  { parts, firm, isOwnNumber, isOther, isOrder, context }: Paper,
  placed: Placed,
): Placed {
  if (![placed.supplier, placed.buyer].every((party) => party && isFirm(paperParty(party), firm)))
    return placed;
  const [ofBuyer, ofSupplier] = [parts.buyer, parts.supplier].map((part) =>
    namesAtLabels(part).some(isOther)
      ? withoutCellsOf([firm.name, ...findBizNumbers(part).filter(isOwnNumber)], part)
      : '',
  );
  if (ofBuyer) return { ...placed, buyer: partyOf(ofBuyer, !isOrder, context) };
  return ofSupplier ? { ...placed, supplier: partyOf(ofSupplier, isOrder, context) } : placed;
}

/** Who stands on the paper's head, who has written it, and whether the firm is named anywhere. */
function findUnlabelled(paper: Paper, { supplier, buyer }: Placed) {
  const { text, lines, parts, isTransfer, addressees, names, numbers, own, isOwnName, isOwnNumber } = paper;
  // The proof of a transfer labels both, and its head is the bank's.
  const isLabelled = isTransfer && (supplier ?? buyer) !== undefined;
  const head = isLabelled ? [] : findNameInHead(withoutCellsOf(addressees, parts.head), paper.context);
  const written = isTransfer
    ? [...findSignatures(parts.unsided), ...findPayees(text)]
    : [...findSenders(text), ...findSignatures(parts.unsided), ...findIntroduced(lines)];
  const isFirmNamed =
    [...names, ...addressees, ...head, ...written].some(isOwnName) ||
    numbers.some(isOwnNumber) ||
    Boolean(own && withoutSpaces(parts.head).includes(own)) ||
    // Below what it has written to somebody.
    (buyer !== undefined &&
      parts.unsided.split(/[\n\t]/).some((cell) => plainName(cell) === own && own !== ''));
  return { head, written, isFirmNamed };
}
type Unlabelled = ReturnType<typeof findUnlabelled>;

/** A party without a side. What else the paper says there is its own, unless the firm is described there. */
function unsidedParty({ parts, names, numbers, isOwnName, isOwnNumber }: Paper, vendorName: string): Party {
  const { ceoName, address } = names.some(isOwnName) ? partyCalled('') : factsOf(parts.unsided);
  const bizNumber = numbers.find((number) => !isOwnNumber(number)) ?? '';
  return { vendorName, bizNumber, ceoName, address };
}

/** The sides that only the paper's head names. */
function namedByHead(paper: Paper, { supplier, buyer }: Placed, { head, isFirmNamed }: Unlabelled): Placed {
  const name = head.find(paper.isOther);
  return {
    // Its name may stand above the title, and its number beside that.
    supplier: supplier && !paper.isOwnNumber(supplier.bizNumber) ? called(supplier, name) : supplier,
    // Another firm's letterhead above an order: it has bought, however its name was read.
    buyer:
      paper.isOrder && supplier && !buyer && !isFirmNamed && paper.numbers.length
        ? unsidedParty(paper, name ?? '')
        : buyer,
  };
}

/** The most likely of the other parties that are named without a side. */
function findUnsided(paper: Paper, { head, written, isFirmNamed }: Unlabelled): Party {
  const { text, lines, parts, isTransfer, context, addressees, numbers, isOwnName } = paper;
  const contacts = findContacts(parts.unsided);
  const first = [
    ...[partyInNotice(text)].filter(Boolean),
    ...(!isTransfer && OF_PARCEL.test(text) ? head : []),
    ...paper.labelled,
    ...written,
    ...findKnownSender(text, context),
    ...head,
    ...(lines.length < 7 ? findSender(text) : []),
    ...contacts,
    ...(isTransfer ? [] : findAccountHolders(text)),
  ].find(paper.isOther);
  // "번개사다리차 기승현", above its number.
  const named = contacts.find((name) => first?.startsWith(`${name} `)) ?? first;
  // Who works for himself is called by his own name: 성명 박춘식.
  const isHisOwn = !numbers.length && (addressees.some(isOwnName) || !isFirmNamed);
  return unsidedParty(paper, named ?? (isHisOwn ? factsOf(parts.unsided).ceoName : ''));
}

interface Parties extends Placed {
  unsided: Party;
  /** The names on the paper's head. */
  head: readonly string[];
}
type Side = ReturnType<typeof whosePaper>;

/** Notes whether the firm has sold or bought. Returns the other party, and what of the paper describes it. */
function findOther(
  doc: OcrParsedDocument,
  { text, parts, ownNumber, numbers, isOwnNumber, isOrder }: Paper,
  parties: Parties,
  { side, other = 'unsided' }: Side,
): readonly [Party, string] {
  const { supplier, buyer, unsided } = parties;
  const party = parties[other] ?? unsided;
  const isPlaced = Boolean(supplier || buyer);
  if (side === 'ours') {
    Object.assign(doc, { isSoldByFirm: true, docCategory: 'sales' });
    return [party, parts[other]];
  }
  if (side === 'bought' && isPlaced) {
    const isQuote = doc.isQuote || (isOrder && !isTillSlip(doc));
    Object.assign(doc, { isSoldToFirm: true, docCategory: 'purchase', isQuote });
    return [party, `${parts.supplier}\n${parts.unsided}`];
  }
  if (isPlaced) {
    // Between two others. Before the firm's data is filled in, either may be the firm itself.
    if (buyer && !ownNumber && doc.docCategory === 'sales') return [buyer, parts.unsided];
    doc.docCategory = 'purchase';
  } else if (
    doc.docCategory === 'purchase' &&
    ownNumber &&
    numbers.length === 1 &&
    !isOwnNumber(numbers[0]!) &&
    SALES_SLIP.test(text)
  )
    // A seller prints its own number; without the firm's on it, the firm has bought. Notes and licences say nothing.
    doc.isSoldToFirm = true;
  return [party, parts.unsided];
}

/** Whether nothing on the paper says if the firm has bought or sold. */
function isSideOpen(
  doc: OcrParsedDocument,
  paper: Paper,
  { supplier, buyer }: Placed,
  party: Party,
): boolean {
  const { text, names, labelled, isOwnName, context } = paper;
  if (doc.docCategory === 'sales') return !buyer && QUOTE.test(text);
  const isOwnAlone = names.some(isOwnName) && !labelled.length;
  // A message or a note that names no supplier and no kind of paper may be a customer's as well, and a contract may be for either.
  const isSupplier = roleIn(context)(paperParty(party)) === 'supplier';
  const isRequest =
    REQUEST.test(text) ||
    /계\s?약\s?서/.test(text) ||
    (!isSupplier && !labelled.length && !party.bizNumber && !PURCHASE_PAPER.test(text));
  return !supplier && (isOwnAlone || (!isTillSlip(doc) && isRequest));
}

/** Notes what the user has to be asked. */
function noteDoubts(
  doc: OcrParsedDocument,
  paper: Paper,
  parties: Parties,
  side: Side['side'],
  party: Party,
) {
  const { names, labelled, numbers, firm, isOther } = paper;
  const placed = [parties.supplier, parties.buyer].filter((party) => party !== undefined);
  const isPlaced = placed.length > 0;
  const isBetweenOthers = isPlaced && !side;
  // "(주)안심경비" and "(주)안심경비 안양지사" are one.
  const inHead = parties.head.filter(isOther);
  const isNamedTwice = inHead.some((name) => !inHead.every((other) => overlap(name, other)));
  const isNamedByHead = party === parties.unsided && !labelled.length;
  // Two firms are described, and the label that says who has sold wasn't read.
  const described = labelled.length + (names.length > labelled.length ? 1 : 0);
  const isPairOpen = !isPlaced && !side && Math.max(described, numbers.length) > 1;
  const isFirmOnASide = placed.some((party) => isFirm(paperParty(party), firm));
  doc.isBetweenOthers = isBetweenOthers;
  doc.isPartyInDoubt = isBetweenOthers || (isNamedByHead && !isTillSlip(doc) && isNamedTwice);
  doc.isSideInDoubt =
    isBetweenOthers ||
    isPairOpen ||
    (!isFirmOnASide && side !== 'ours' && isSideOpen(doc, paper, parties, party));
}

/** The party, and whom else the paper names: the user may choose among them. */
function profilesOf(
  { addressees, names, numbers, isOwnName, isOwnNumber }: Paper,
  { supplier, buyer, head }: Parties,
  party: Party,
): Party[] {
  const placed = [supplier, buyer];
  const others = unique([
    ...placed.flatMap((side) => side?.vendorName || []),
    ...addressees,
    ...names,
    ...(party.vendorName ? [] : head),
  ]).filter((name) => name !== party.vendorName);
  const numberOf = (name: string) =>
    placed.find((side) => side?.vendorName === name)?.bizNumber ??
    (isOwnName(name) ? numbers.find(isOwnNumber) : '');
  return [party, ...others.map((name) => partyCalled(name, numberOf(name)))];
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
  const paper = findNamed(text, lines, doc.isTransfer, context);
  const { firm, isOwnName, isOwnNumber } = paper;
  const labelled = belowLetterhead(paper, withOwnSide(paper, findPlaced(paper)));
  // An addressee that stands inside the supplier's part.
  const isTwice = labelled.buyer && labelled.supplier?.vendorName === labelled.buyer.vendorName;
  const placed = isTwice ? { buyer: labelled.buyer } : labelled;
  const unlabelled = findUnlabelled(paper, placed);
  const { supplier, buyer } = namedByHead(paper, placed, unlabelled);
  const unsided = findUnsided(paper, unlabelled);
  const parties = { supplier, buyer, unsided, head: unlabelled.head };
  const side = whosePaper(
    {
      supplier: supplier && paperParty(supplier),
      buyer: buyer && paperParty(buyer),
      unsided: unsided.vendorName || unsided.bizNumber ? paperParty(unsided) : undefined,
      isFirmNamed: unlabelled.isFirmNamed,
    },
    firm,
    roleIn(context),
  );

  const [other, about] = findOther(doc, paper, parties, side);
  let party = other;
  if (isOwnName(party.vendorName)) party = { ...party, vendorName: '' };
  if (isOwnNumber(party.bizNumber)) party = { ...party, bizNumber: '' };
  Object.assign(doc, party);
  noteDoubts(doc, paper, parties, side.side, party);
  doc.profiles = profilesOf(paper, parties, party);
  doc.detectedBizNos = unique([doc.bizNumber, ...findBizNumbers(paper.everywhere)]).filter(Boolean);
  // Its own trade, where the paper describes it beside a party that has only a name.
  const isOwnDescribed = about === paper.parts.unsided && paper.names.some(isOwnName);
  return isOwnDescribed ? about.replace(/(?:업태|종목).*$/gm, '') : about;
}
