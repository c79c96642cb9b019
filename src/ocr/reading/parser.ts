import { titleIn } from '../../books/party/printed-words';
import { readTalk } from '../../books/quotes/talk';
import { withDiscount } from '../../books/titles/discount';
import { addDays } from '../../core/values/dates';
import { formatAmount } from '../../core/values/money';
import { digitsOf, withoutSpaces } from '../../core/values/text';
import { readChatMessage } from '../../korean/chat-message';
import { findDays } from '../../korean/days';
import { FIRM_KIND } from '../../korean/trade-words';
import { completeAmounts, findOnlyAmount, readLabelledAmounts, sumOf, withoutLimits } from './amounts';
import { emptyDocument, hasCustomerSold, type OcrParsedDocument, type ReadingContext } from './document';
import { readGiroNotice } from './giro';
import { NEGATIVE } from './items';
import { normalizeOcrPartyCoreName, resolveKnownPurchaseVendorForOcr } from './known-vendors';
import { partyInNotice } from './notice-party';
import { readParties } from './parties';
import { readPastedLine } from './pasted-line';
import { findPrintedSums } from './sums';
import { collapseHangulSpaces, findAccount, findDate, PHONE, parseMoney } from './text';
import { isWithheldRow, readEarned } from './withheld';

const SALES_WORDS =
  /거래구분\s*[:：|\t]?\s*(?:출고|매출)|외상매출|(?<!카드\s*)매출전표|출고전표|매출거래처|견적서|견적내역|견적금액|총견적|납품내역서/;

/** A tax invoice has it as its title. A remark announces one, asks for one, or says what takes its place. */
const TAX_INVOICE =
  /(?:세금|전자)계산서(?!\s*(?:[은는을를도]\s*)?(?:별도|추후|차후|월말|월\s*합산|익월|미|요청|필요|문의|용|로|대[용체]|교부|(?:이)?메일|(?:발행|발급)(?!\s*(?:일|번호))))/;

/** The invoice for goods without VAT. A restaurant's bill is called so too, but names no two sides. */
const TAX_FREE_INVOICE = /^[^\w가-힣]*(?:전자\s?)?계\s?산\s?서(?![가-힣])[\s\S]*공급받는자/m;

/** How it is to be paid stands on no other form, whose title may have been misread. */
const INVOICE_FORM = /현금\s+수표\s+어음/;

/** A quote, an order or a statement that speaks of an invoice, or is for printing some, is none. */
const OTHER_TITLE =
  /^(?!(?:[^\n]*\n){0,2}[^\n]*계산서 *(?:\(|\t|\n|$))(?:[^\n]*\n){0,2}[^\n]{0,20}(?:견적서|발주서|주문서|요청서|납품서|청구서|거래명세[서표])/;
const isInvoice = (text: string) =>
  (TAX_INVOICE.test(text) || INVOICE_FORM.test(text)) &&
  (!OTHER_TITLE.test(text) || /계산서\s?(?:발행|발급)\s?(?:일|번호)/.test(text));

const isStatement = (text: string) => isInvoice(text) || text.includes('거래명세');

/** A shop's card terminal calls its slip a sale too, and prints the approval's number on it. */
const isSale = (text: string) =>
  SALES_WORDS.test(/승인\s*번호/.test(text) ? text.replaceAll('매출전표', '') : text) &&
  !/외상매입|매입전표/.test(text);

/** The slip or message of a card payment that was taken back, and not a till's note on how to do that. */
const CANCELLED =
  /(?<![가-힣])취소(?<=카드[^\n]*\n?[^\n]*취소)\s?\d[\d,]*\s?원|(?:승인|결제)\s?거절|매출\s?취소\s?전표|(?:매출전표|영수증|승인|결제|거래)\s*[([]?\s*취소(?:(?=\s*(?:[)\]]|$|금액|전표|일시?|번호|[:：]))|(?=\s[^\n]*\d\s?원))/m;

/** "삼성카드 취소", "승인취소 접수": a message names the card, or comes from its company, and says no more of it. */
const CALLED_OFF =
  /(?:(?<![가-힣])|(?<=승인|결제|매출|이용|전체|부분|일부))취소(?:접수|승인|완료|처리|됨|되었습니다)?(?![가-힣]|\s시)/;
const isCancelled = (text: string) =>
  CANCELLED.test(text) || (/카드|Web발신/i.test(text) && !FORM_WORDS.test(text) && CALLED_OFF.test(text));

/** 합계금액 -55,000: an amended invoice, often without rows. */
const CREDITED = /합\s?계(?:금액)?[ \t:：₩\\]*[-−△▲]\s?\d[\d,]{2,}/;
const BILLED = /합\s?계(?:금액)?[ \t:：₩\\]*\d[\d,]{2,}/;

/** As a title, in a cell of its own. */
const QUOTE_TITLE =
  /(?:^(?:\[공급(?:받는)?자\] )?|(?<=^[^\t\n]{1,24})\t)[^\w가-힣]*(?:[가-힣]{2,6}\s)?견\s*적\s*(?:서|내역서?)(?:\s*\([^)]*\)|\s+[A-Za-z]+)?[^\w가-힣\t]*(?:\t|$)/m;

/** "아래와 같이 견적 드립니다" */
const QUOTE_LETTER = /같이 ?견적 ?(?:을 ?)?(?:드[립리]|합니다|하)|^견적 ?합계/m;

/** The heading of an account's movements. */
const BANK_PAGE = /^(?=.*(?:출금|찾으신))(?=.*(?:입금|맡기신))(?=.*잔액)\D*$/m;

/** 신한카드 이용대금 명세서: all that was bought by card in a month. */
const CARD_STATEMENT =
  /^[^\w가-힣]*(?:[가-힣A-Z]{0,8}카드\s*)?(?:(?:이용|사용|결제|청구)\s?대금|(?<=카드\s*)(?:이용|사용)\s?내역)\s*(?:명세서?|청구서?|내역서?|서)?\s*$/m;

/** What things cost, of which nothing was bought yet. */
const PRICE_LIST = /^.{0,16}(?:(?:단가|가격|요금|시세)(?:표|안내|리스트)|pricelist)[^\w가-힣]*$/i;
const isPriceList = (line: string) => {
  const words = withoutSpaces(line);
  return (
    PRICE_LIST.test(titleIn(words) ?? words) || /^(?:단가|가격|요금)표$/.test(titleIn(words.slice(-3)) ?? '')
  );
};

/** 거래처원장, or the heading of one: what was delivered and paid on many days, with the balance. */
const ACCOUNT =
  /^[^\w가-힣]*(?:(?:거래처?|매[출입]처?|외상|미수금?)\s?원장(?![가-힣])|[가-힣·/ ]{0,8}잔[액고]\s?(?:확인|조회|통지|안내|증명)|(?=.*(?:일자|날짜|월일|적요))(?=.*(?:입금|수금|결제))(?=.*잔[액고])\D*$)/m;

/** "카드결제 가능", "카드결제시 10% 추가": nobody has paid yet. */
const CARD_OFFER =
  /(?:(?:신용|체크)?카드\s*(?:결제)?|카드\s*단말기)\s*(?:가능|시(?![가-힣])|불가|환영|문의|수수료)[^\n]*/g;

/** Money that went from one account to another: a bank's message, or the proof of a transfer. */
const TRANSFER =
  /^[^\w가-힣]*(?:[가-힣A-Z]{2,8}\s)?(?:계좌)?(?:이체|송금|입금|출금)\s?(?:확인[증서]?|결과|내역서?|완료)|보냈(?:어요|습니다)|(?:입금|송금|이체)\s?(?:했|하였|드렸)|^(?=[\s\S]*잔액)[\s\S]*(?:입금|출금|이체|송금)|^\S*(?:은행|뱅크|농협|\])\s*(?:입금|출금|이체|송금)\s*[\d,]+\s*원|^(?=[\s\S]*(?:이체|송금|입금)\s?(?:금액|일시|결과))[\s\S]*(?:보[내낸][는신]*\s?분|받[는으신]+\s?분|예금주)/m;
/** The title of its proof, which may add a fee to a 합계. */
const TRANSFER_TITLE = /^[^\w가-힣]*(?:계좌 ?)?(?:이체|송금|입금) ?확인[증서][^\w가-힣]*$/m;
/** 입금표: who was paid gives it to who has paid. */
const DEPOSIT_SLIP = /^[^\w가-힣]*(?:[가-힣] )?입\s?금\s?표(?![가-힣])/m;
/** The bank says so, or the customer who has paid. */
const MONEY_IN =
  /(?:입금|송금|이체)\s?(?:했|하였|드렸)|^(?![\s\S]*(?:(?<!입)출금|이체|송금|보냈))[\s\S]*입금(?!\s*(?:은행|계좌|인|금액|통장))/;

/** "12월말 기준 미수금 308,000원 입금 부탁드립니다" */
const REMINDER = /미수[^\n\d]{0,10}\d[\d,]*\s?원?[^\n]*(?:부탁|바랍|요청|해\s?주)/;

/** "12월 청구서", "당월매출", "각관 외 12월분" */
const MONTHS =
  /당월\s?(?:매출|거래|합계|청구)|월\s?(?:합계|합산\s?청구|청구서|거래\s?(?:명세|내역))|(?<!\d)1?\d월\s?분(?![가-힣])/;

function taxStatusOf(text: string): string {
  const isCash = text.includes('현금영수증');
  const isCard = isCash
    ? text.includes('카드')
    : /카드|승인\s*번호|할부|신용|[가-힣]{2,3}페이[ \t]*\d/.test(text);
  if (isCard && !isStatement(text)) return 'card';
  if (isCash) return 'cash_receipt';
  // The invoice for a delivery mostly comes at the month's end.
  return isInvoice(text) || TAX_FREE_INVOICE.test(text) ? 'issued' : 'unissued';
}

/** "이 금액을 (영수) 함". Of a form that prints "영수/청구", only a mark says which it is. */
const ACKNOWLEDGED = /금액을[ \t]*([^\n]{2,24}?)[ \t]*(?:함|합니다)(?![가-힣])/;
const MARKED_AS_RECEIVED =
  /[■☑☒✓✔√●◉][ \t]*영수|[([][ \t]*[^\s()[\]가-힣][ \t]*[)\]][ \t]*영수|영수[ \t]*[([][ \t]*[^\s()[\]가-힣][ \t]*[)\]]/;
function isAcknowledged(text: string): boolean {
  const [, act = ''] = ACKNOWLEDGED.exec(text) ?? [];
  return act.includes('청구') ? MARKED_AS_RECEIVED.test(act) : /영수(?!증)/.test(act);
}

/** 간이영수증, "No. 12 영수증 (공급받는자용)": as a title, in a cell of its own. */
const RECEIPT = /(?:^|\t)[^가-힣\t\n]*(?:간 ?이 ?)?영수증(?!\s?(?:번호|첨부|발[행급]|요청))/m;

/** "현금 23,100", "신한카드 38,400원", "받은돈 50,000": how a till says that it was paid. */
const TENDERED =
  /(?:^|\t)[^\w가-힣]*(현금|(?:[가-힣A-Z]{2,4} ?)?카드(?: ?결제)?|[가-힣]{2,4}페이|(?:받은|내신) ?(?:금액|돈))[ \t:：₩]*(\d{1,3}(?:,\d{3})+) ?원?(?=[ \t]*$)/gm;
function tenderOn(text: string, total: number): OcrParsedDocument['payStatusHint'] {
  const tendered = Array.from(text.matchAll(TENDERED), ([, means = '', sum]) => ({
    means,
    sum: parseMoney(sum),
  }));
  const isCovered = total > 0 && tendered.reduce((sum, one) => sum + one.sum, 0) >= total;
  if (!isCovered || isStatement(text) || OTHER_TITLE.test(text)) return undefined;
  return /카드|페이/.test(tendered[0]!.means) ? 'paid_card' : 'paid_cash';
}

/** "현금 받음", "현금 결제완료", but neither "잔금 현금 받음" nor "입금 완료 후 출고". */
const SAYS_PAID =
  /^(?!.*(?:선금|계약금|중도금|잔금|일부)).*(?:현금\s*(?:받음|수령|받았)|완납|(?:결제|지급|입금|송금)\s?완료(?!\s?(?:[후시]|되면|예정|바랍|부탁)))/m;

function payStatusOf(text: string, taxStatus: string): OcrParsedDocument['payStatusHint'] {
  // The same form has a column for what is owed.
  if (isAcknowledged(text) && taxStatus !== 'card') return 'paid_cash';
  if (/외상(?! ?(?:사절|금지))|미수|미지급/.test(text)) return 'unpaid';
  // A till prints an approval number for a cash receipt too.
  if (text.includes('현금영수증') && !isStatement(text)) return 'paid_cash';
  // The tax office gives each electronic invoice an approval number, whether it is paid or not.
  if (
    /카드결제|일시불|결제\s?(?:방법|수단).*카드/.test(text) ||
    (/승인\s*번호/.test(text) && !isInvoice(text))
  )
    return 'paid_card';
  if (taxStatus === 'card' && /승인|할부|후불|(?:신용|체크|법인)\s?카드/.test(text)) return 'paid_card';
  if (/거스름|잔돈/.test(text)) return 'paid_cash';
  if (SAYS_PAID.test(text)) return 'paid_cash';
  // A receipt says that the money was received.
  return RECEIPT.test(text) && !isStatement(text)
    ? text.includes('카드')
      ? 'paid_card'
      : 'paid_cash'
    : undefined;
}

/** What a printed form says, and a note by hand doesn't. */
const FORM_WORDS =
  /명세|계산서|견적|영수증|전표|발주|주문|납품|공급|청구|등록번호|사업자|품\s?[목명]|단\s?가|수\s?량|합\s?계|VAT|부가세/i;

/** 1/2, 3/4 and 5/16 are inches or pages. */
const MAY_BE_SIZE = /^\d+\/(?:\d|1[0-26])$/;
/** "어제 보냈습니다", "스카이 12/26 2시간" */
const daySaid = (text: string, today: string) =>
  findDays(text, { today, looking: 'back' })
    // 12월 거래분 is a month.
    .filter(({ start, end, from, to }) => from === to && !MAY_BE_SIZE.test(text.slice(start, end)))
    .map(({ from }) => from)
    .filter((day) => day <= today && day >= addDays(today, -92))
    .at(-1) ?? '';

function findPhone(header: string, own = ''): string {
  const withoutFax = header.replace(new RegExp(`(?:FAX|팩스|F)\\s*[:：.=]?\\s*\\(?${PHONE}`, 'gi'), ' ');
  const ownDigits = digitsOf(own);
  const numbers = [`(?:TEL|전화|연락처)\\s*[:：.=]?\\s*\\(?${PHONE}`, PHONE].flatMap((pattern) =>
    Array.from(withoutFax.matchAll(new RegExp(pattern, 'gi')), (found) => found.slice(1, 4).join('-')),
  );
  return numbers.find((number) => !ownDigits.includes(digitsOf(number))) ?? '';
}

function findEmail(header: string, own = ''): string {
  const addresses = header.match(/[\w.%+-]+@[A-Za-z0-9.-]+\.[A-Za-z]{2,}/g) ?? [];
  return addresses.find((address) => address.toLowerCase() !== own.trim().toLowerCase()) ?? '';
}

/** Single letters that an engine sees in the lines of a form: "상호 ㅇ 우진아크릴". A ㄱ자 앵글 is goods. */
const STRAY_LETTERS = / ?[ㅇㅏ-ㅣ]+ ?/g;

const IS_FIRM = new RegExp(`${FIRM_KIND}$`);

/** The heads of chat messages are no goods, and name the party where it is a firm, or known by that name. */
function withoutChatHeads(text: string, { vendors, clients }: ReadingContext): string {
  const coreOf = (name: string) => normalizeOcrPartyCoreName(name).core;
  const nameOf = (sender: string) =>
    [...vendors, ...clients].find(({ name }) => coreOf(name) === coreOf(sender))?.name ??
    (IS_FIRM.test(sender) ? sender : undefined);
  return text
    .split('\n')
    .flatMap((line) => {
      const message = readChatMessage(line.trim());
      if (!message) return line;
      const name = nameOf(message.sender);
      return [message.day, name && `발신: ${name}`, message.text].filter(Boolean);
    })
    .join('\n');
}

/** Of a conversation about a price, who it was with, on which day, and what both sides have agreed on. */
function withoutTalk(text: string): string {
  const talk = TRANSFER.test(text) ? undefined : readTalk(text);
  if (!talk) return text;
  const day = text.split('\n').findLast((line) => readChatMessage(line.trim())?.day);
  return [talk.isOffer && '견적서', day && readChatMessage(day.trim())!.day, talk.party, talk.table]
    .filter(Boolean)
    .join('\n');
}

const linesIn = (text: string) =>
  text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);

/** No two columns are farther apart, and more empty rows say no more. */
const MOST_SPACES = 100;
const WIDE_GAP = new RegExp(`\\s{${MOST_SPACES},}`, 'g');
const withoutWideGaps = (text: string) =>
  text
    .replaceAll('\r', '')
    .replace(WIDE_GAP, (gap) => (gap.includes('\n') ? '\n' : gap.slice(0, MOST_SPACES)));

/**
 * Whose paper a file of the firm is, and who the other party is. Without a side where the paper leaves it open. Before
 * the firm's name is filled in, it is taken for the writer.
 */
export function readWhosePaper(raw: string, context: ReadingContext) {
  const text = collapseHangulSpaces(withoutWideGaps(raw));
  const doc = emptyDocument();
  if (isSale(text) || !context.firm.companyName) doc.docCategory = 'sales';
  readParties(doc, text, linesIn(text), context);
  const { vendorName: party, isPartyInDoubt, isSoldByFirm, isSoldToFirm, isSideInDoubt } = doc;
  const side = isSoldByFirm ? 'ours' : isSoldToFirm ? 'bought' : undefined;
  return { party, isPartyInDoubt, side: isSideInDoubt ? undefined : side } as const;
}

/**
 * A paper over returned goods says the same as one over a delivery, with a minus before its figures, and the slip of a payment that
 * was called off the same as its approval.
 */
function returnedIn(text: string, context: ReadingContext): Partial<OcrParsedDocument> {
  const asDelivery = text
    .replace(NEGATIVE, '')
    .replace(/(?:승인|결제|매출)?\s?취소(?:접수|완료|승인)?(?!\s?시)/g, ' 승인 ');
  if (asDelivery === text) return {};
  const { items, supplyAmount, vatAmount, totalAmount, isReturn, vendorName } = parseKoreanReceiptText(
    asDelivery,
    context,
  );
  if (isReturn || !totalAmount) return {};
  const returned = {
    items: items.map((item) => ({ ...item, unitPrice: -item.unitPrice })),
    supplyAmount: -supplyAmount,
    vatAmount: -vatAmount,
    totalAmount: -totalAmount,
  };
  return { returned, vendorName };
}

/** Reads the plain text of a statement, invoice, quote, receipt or notice. Never fails: empty text, empty document. */
export function parseKoreanReceiptText(raw: unknown, context: ReadingContext): OcrParsedDocument {
  const text = collapseHangulSpaces(
    withoutChatHeads(withoutTalk(withoutWideGaps(String(raw ?? ''))), context).replace(STRAY_LETTERS, ' '),
  );
  const lines = linesIn(text);

  const isMessage = lines.length < 7;

  const doc = emptyDocument();
  if (BANK_PAGE.test(text) || CARD_STATEMENT.test(text)) return { ...doc, isBankPage: true };
  const paidText = text.replace(CARD_OFFER, ' ');
  doc.taxStatus = taxStatusOf(paidText);
  doc.isQuote = (QUOTE_TITLE.test(text) || QUOTE_LETTER.test(text)) && !isStatement(text);
  doc.date = findDate(text, context.today) || (isMessage ? daySaid(text, context.today) : '');
  doc.bankAccount = findAccount(text, '계좌정보|계좌번호|입금계좌|계좌|은행');
  if (isSale(text)) doc.docCategory = 'sales';
  doc.isMonths = MONTHS.test(text);
  const isNotified = /입금|출금|이체|송금/.test(text) && partyInNotice(text) !== '';
  doc.isTransfer =
    TRANSFER_TITLE.test(text) || ((TRANSFER.test(text) || isNotified) && !FORM_WORDS.test(text));
  if (doc.isTransfer && MONEY_IN.test(text)) doc.docCategory = 'sales';
  const summary = text.match(/(?:적\s*요|건\s*명|현\s*장\s*명)\s*[:：|\t]?\s*([^\n\t]{2,48})/)?.[1]?.trim();
  if (summary) doc.rawSummary = summary;
  const payStatus = payStatusOf(paidText, doc.taxStatus);
  if (payStatus || doc.isTransfer) doc.payStatusHint = payStatus ?? 'paid_transfer';
  const about = readParties(doc, text, lines, context);
  // It is written for the money, and holds no goods.
  if (DEPOSIT_SLIP.test(text)) doc.isTransfer = true;
  if ((ACCOUNT.test(text) || REMINDER.test(text)) && !isStatement(text)) {
    delete doc.rawSummary;
    return resolveKnownPurchaseVendorForOcr({ ...doc, isAccount: true }, context);
  }
  doc.phone = findPhone(about, context.firm.telFax);
  doc.bizType = about.match(/(?:업태|종목)[ \t]*[:：|/]?[ \t]*([^\n\t]{2,28})/)?.[1]?.trim() ?? '';
  doc.email = findEmail(about, context.firm.email);

  const goods = lines.length === 1 ? [readPastedLine(doc, lines[0]!, context)] : lines;
  const priced = goods.map(withoutLimits).map((line) => (isMessage && withDiscount(line)?.title) || line);
  readLabelledAmounts(doc, text, priced);
  if (doc.isTransfer) doc.items = doc.items.filter(({ name }) => !/^수수|수수료$/.test(name));
  const earned = readEarned(text);
  if (earned) doc.vatModeHint = 'none';
  if (earned?.gross) {
    Object.assign(doc, { supplyAmount: earned.gross, vatAmount: 0, totalAmount: earned.gross });
    delete doc.otherTotal;
    doc.items = doc.items.filter(({ name }) => !isWithheldRow(name));
  }
  const hasNamedAmount = doc.totalAmount + doc.supplyAmount > 0;
  if (!hasNamedAmount && lines.some(isPriceList))
    return resolveKnownPurchaseVendorForOcr({ ...doc, items: [], isPriceList: true }, context);
  if (!hasNamedAmount && !doc.items.length) doc.totalAmount = findOnlyAmount(priced.join('\n'));
  // Who writes "아크릴 2장 30,000원", a receipt or a bill of one sum means just that, where the rows of a paper are mostly without VAT.
  const isSaid =
    (RECEIPT.test(text) ||
      ((lines.length === 1 || findOnlyAmount(text) > 0 || !FORM_WORDS.test(text)) && /\d\s?원/.test(text))) &&
    !doc.vatModeHint;
  if (!hasNamedAmount && isSaid && !doc.totalAmount) {
    doc.totalAmount = sumOf(doc.items);
    doc.isSumAssumed = doc.items.length > 1;
  }
  completeAmounts(doc);
  doc.payStatusHint ??= tenderOn(text, doc.totalAmount);
  // A row may name its VAT and what both come to.
  const isPrinted = (amount: number) => text.split(/[^\d,]/).includes(formatAmount(amount));
  if (doc.isSumAssumed && doc.vatAmount && [doc.vatAmount, doc.totalAmount].every(isPrinted))
    doc.isSumAssumed = false;
  doc.isCancelled = isCancelled(text);
  if (doc.isCancelled || (CREDITED.test(text) && (!doc.totalAmount || !BILLED.test(text))))
    Object.assign(doc, { isReturn: true, items: [], supplyAmount: 0, vatAmount: 0, totalAmount: 0 });
  // What was refused was never paid.
  if (doc.isReturn && !/거절/.test(text)) Object.assign(doc, returnedIn(text, context));
  if (doc.isCancelled) doc.payStatusHint = 'paid_card';
  // A wage slip names the insurances, too.
  if (!earned?.gross) readGiroNotice(doc, text, hasNamedAmount, context.today);
  return resolveKnownPurchaseVendorForOcr(doc, context);
}

/**
 * A pasted text that is a supplier's bill or offer, a receipt or a public notice, or the message of a payment that was called off; nothing for a conversation,
 * an offer or an order.
 */
export function readPastedPaper(raw: string, context: ReadingContext): OcrParsedDocument | undefined {
  const text = collapseHangulSpaces(withoutWideGaps(raw));
  const lines = linesIn(text);
  const roles = findPrintedSums(lines).flatMap(({ role, value }) => (value > 0 ? role : []));
  const names = (...sums: typeof roles) => sums.every((sum) => roles.includes(sum));
  if (!isCancelled(text) && !names('supply', 'vat') && lines.length < 3) return undefined;
  const doc = parseKoreanReceiptText(raw, context);
  const isOwnQuote = doc.isQuote && !doc.matchedPurchaseVendor;
  const isOther = isOwnQuote || doc.isTransfer || hasCustomerSold(doc, context);
  if (isOther || !(doc.totalAmount || doc.returned)) return undefined;
  // In one line, a customer may be billed as well.
  if (lines.length < 3) return doc.isCancelled || doc.matchedPurchaseVendor ? doc : undefined;
  const isPaid = doc.payStatusHint !== undefined && doc.payStatusHint !== 'unpaid';
  const isForm = isStatement(text) || RECEIPT.test(text) || names('vat', 'total');
  const isNotice = doc.docCategory === 'giro' && doc.electronicPayNo !== '';
  return isForm || isNotice || doc.isCancelled || (isPaid && names('total')) ? doc : undefined;
}
