/** Public notices and bills with a due date: tolls, fines, taxes, insurance, utilities. */
import type { GiroCategory } from '../../books/documents/giro-categories';
import { isMisread } from '../../books/party/whose-paper';
import { withoutSpaces } from '../../core/values/text';
import { findOnlyAmount } from './amounts';
import { type OcrParsedDocument, unique } from './document';
import {
  FILLER,
  findAccount,
  findDate,
  findDateOfBill,
  findDueDate,
  MONEY,
  parseMoney,
  stripNonMoneyCodes,
} from './text';

const CARRIERS = ['KT', 'SK브로드밴드', 'SK텔레콤', 'LG유플러스', '코웨이', '청호나이스'];
/** Of a logo in two colours, an engine may see only the end. */
const TELECOM =
  /(?<![A-Za-z])KT|(?:SK ?)?브로드밴드|(?:(?<![가-힣A-Za-z])|SK ?)텔레콤|(?:LG ?)?유플러스|코웨이|청호나이스/i;
const carrierIn = (text: string) => {
  const read = withoutSpaces(text.match(TELECOM)?.[0]).toUpperCase();
  return read && CARRIERS.find((name) => name.endsWith(read));
};

const giroMatchRules: readonly { category: GiroCategory; issuer: string; words: RegExp }[] = [
  {
    category: 'highway_toll',
    issuer: '한국도로공사',
    words: /한국도로공사|미납통행료|하이패스|통행료\s*납부|고속도로\s*통행|민자고속도로/,
  },
  {
    category: 'fine_penalty',
    issuer: '경찰청(교통과태료)',
    words: /범칙금|과태료|위반사실\s*통지|속도위반|신호위반|주정차\s*위반|경찰청|경찰서장|이파인/,
  },
  {
    category: 'health_insurance',
    issuer: '국민건강보험공단',
    words:
      /국민건강보험|건강보험료|장기요양보험|국민연금|고용보험|산재보험|4대\s*사회보험|사회보험\s*통합징수/,
  },
  {
    category: 'tax_national_local',
    issuer: '국세청/지자체세무과',
    words:
      /납세고지서|국세청|세무서장|지방세\s*고지|자동차세|주민세|재산세|취득세|면허세|종합소득세|부가가치세\s*고지|위택스|홈택스\s*납부/,
  },
  {
    category: 'utility_power_gas',
    issuer: '한국전력공사',
    words: /한국전력|전기요금|한전|도시가스|상하수도|수도요금\s*고지/,
  },
  {
    category: 'telecom_rental',
    issuer: '통신·렌탈청구',
    words: new RegExp(
      `(?:${TELECOM.source})[\\s\\S]{0,80}?(?:청구서|납부기한|지로|전자납부)|(?:통신|인터넷|휴대폰|이동전화)\\s?(?:이용\\s?)?요금`,
      'i',
    ),
  },
  {
    category: 'dues_maint',
    issuer: '관리단·협회',
    words: /관리비\s*고지서|옥외광고협회|협회비\s*고지|조합비\s*청구/,
  },
];
const GIRO_WORDS =
  /지로번호|지로영수증|납부마감일|전자납부번호|납부기한|납기내|납기후|납입 ?기[한일]|납부할 ?금액|고지금액|가상계좌/;
/** What a bill of any tax says. */
const TAX_WORDS = /세무서|납부할?\s*세액|[가-힣]{2}세\s*(?:예정|확정|중간예납)?\s*(?:고지|납부)/;
/** Between firms, whatever the goods are for. */
const TRADE_PAPER =
  /거래\s*명\s*세\s*[표서]|세\s*금\s*계\s*산\s*서|^[^\n]{0,12}(?:견\s?적\s?서|발\s?주\s?서|주\s?문\s?서|납\s?품\s?서|의\s?뢰\s?서|계\s?약\s?서)/m;

/** By which an authority or a utility knows who has paid. */
const PAYER_NUMBER = /(?:지로|전자납부|고지서|납부|고객관리)번호|지로영수증/;
/** What the paper calls itself. */
const NOTICE_TITLE = /(?:고지서?|통지서|납부서|납부\s?안내문?)(?![가-힣])/;
const FEE =
  /통행료|과태료|범칙금|보험료|연금|(?:전기|가스|수도|통신|이용)\s?요금|렌탈료|관리비|회비|조합비|(?:자동차|주민|재산|취득|소득|지방|면허)세/;
/** On a line of its own, or in the brackets of a message. "작업장소 국민연금공단" is a site. */
const AUTHORITY =
  /^\[?(?!\S*(?:장소|현장|[처명신자지])\s)(?:[가-힣]{2,14} |[A-Z]{2,8} )?[가-힣]{2,14}(?:공사|공단|협회|조합|관리단|번영회|상인회|대표회의|관리사무소|사업소|사업본부|(?:시청|군청|구청|세무서|경찰서)장?|도시가스(?:\(주\))?)(?=\]|$|\t|\s[가-힣]+(?:본부|지사|지점|지부|센터)$)/m;

/** A toll that was paid at the gate; a licence, which the tax office issues too. */
const NO_BILL = /영수증|승인\s*번호|사업자\s?등록증/;

/** 납부확인증, 지로납부 확인증 */
const SAYS_PAID = /납부\s?(?:확인[증서]|완료)/;

/** "납기내 2027.1.10" is a day. */
const AMOUNT = `${FILLER.replace('[ ', '[\\s')}${MONEY}(?![\\d,]|\\s*[년./-]\\s*\\d)`;
const DUE_AMOUNT = new RegExp(
  '(?:납기내\\s*(?:금액)?|납부(?:할|하실)?\\s*(?:금액|총액)|납부세액|고지금액|미납통행료\\s*(?:합계)?|과태료\\s*금액|범칙금\\s*금액|당월\\s*청구요금)' +
    AMOUNT,
);
/** A fine costs less when it is paid before it is imposed. */
const REDUCED_AMOUNT = new RegExp(
  `(?:(?:사전|자진)\\s*납부|감경|경감)[^\\d\\n]{0,12}(?:\\(?\\d+\\s*%[^\\d\\n]{0,8})?${AMOUNT}`,
);
const LATE_AMOUNT = new RegExp(`(?:납기후\\s*(?:금액)?|가산금\\s*포함)${AMOUNT}`);
/** Its day isn't the one until which the fine is to be paid. */
const OFFENCE = /(?:위반|적발|통행)\s?일[시자]/;
const PAY_NUMBER = /(?:전자납부번호|납부번호|지로번호|고객관리번호|고지서번호)\s*[:：|\t]?\s*([\d-]{6,25})/;
/** "182,600원 2026" is none. */
const VEHICLE = /(?<![\w가-힣,])(\d{2,3} ?(?![원년월일])[가-힣] ?\d{4})(?!\w)/;

/** A line that is nothing but the name of a body that bills. */
const ORGANISATION =
  /^(?:(?:\(주\)|㈜|주식회사)\s?[가-힣]{2,14}|(?:[가-힣]{2,14} )?[가-힣A-Za-z]{0,14}(?:\(주\)|㈜|공사|공단|협회|조합|관리단|번영회|상인회|대표회의|관리사무소|사업소|사업본부))(?=장?(?:$|\t)|\s[가-힣]+(?:본부|지사|지점|지부|센터)(?=$|\t|\s*\d)|\s[가-힣]*(?:회비|관리비|요금)(?:\s|$))/m;
const LOCAL_OFFICE = /[가-힣]{1,6}(?:시청|군청|구청|[시군구](?=\s세[무정]\S?과))/;

const POLICE_STATION = /(?<=^|\s)[가-힣]{2,10}경찰서(?=장?[^\w가-힣]*$)/m;

/** The issuer by the notice's words. An office that the text names holds over everything read before. */
function issuerOf(rule: (typeof giroMatchRules)[number], text: string, read: string): string {
  const named = text.match(ORGANISATION)?.[0];
  if (rule.category === 'utility_power_gas') {
    if (text.includes('도시가스'))
      return (
        read || named || (text.match(/[가-힣A-Za-z]{2,10}도시가스(?![가-힣])/)?.[0] ?? '도시가스 요금청구')
      );
    if (/수도요금|상하수도/.test(text)) return named || read || '상하수도사업본부';
  }
  if (rule.category === 'tax_national_local') {
    if (/지방(?:소득)?세|자동차세|주민세|재산세|취득세|면허세/.test(text))
      return text.match(LOCAL_OFFICE)?.[0] ?? (read || '지방세(시·군·구청)');
    if (/국세|세무서|종합소득세/.test(text))
      return text.match(/[가-힣]{2,5}세무서/)?.[0] ?? (read || '국세청(세무서)');
  }
  if (rule.category === 'telecom_rental') return carrierIn(text) || read;
  // Parking fines come from the town, not from the police.
  const isTowns = rule.category === 'fine_penalty' && !text.includes('경찰');
  const office = text.match(isTowns ? LOCAL_OFFICE : POLICE_STATION)?.[0];
  return (rule.category === 'fine_penalty' && office) || (named ?? rule.issuer);
}

/**
 * What the lines above it come to, where the label of a bill's sum wasn't read. A line may name the same sum twice, as
 * charged and as due.
 */
function findSumOfLines(text: string): number {
  const figures = stripNonMoneyCodes(text)
    .split('\n')
    .flatMap((line) => unique((line.match(FIGURE) ?? []).map(parseMoney)));
  return (
    figures.findLast((sum, at) => {
      let rest = sum;
      let first = at;
      while (rest > 0 && first > 0) rest -= figures[--first]!;
      return rest === 0 && at - first > 1;
    }) ?? 0
  );
}
const FIGURE = new RegExp(`(?<![\\d,.-])${MONEY}(?![\\d,-])`, 'g');

/** 11월분, 2026.11, 1개월 */
const MONTHS = '(?:(?:20)?\\d\\d\\s?[년./-]\\s?)?\\d{1,2}(?:\\s?(?:개?월분?|건|회))?';
const UNPAID = new RegExp(
  `(?:미납|체납)[^\\d\\n]{0,16}(?:\\d[^)\\n]*\\)[^\\d\\n]{0,4}|${MONTHS}[\\s:]+)?${MONEY}(?![\\d,])`,
  'g',
);
/** 11월분 관리비 220,000원 (미납), 11월분 220,000 미납 */
const SAID_UNPAID = new RegExp(
  `(?<![\\d,.-])${MONEY} ?원?이? ?(?:\\((?:미납|체납)\\)|(?:미납|체납)(?:되었|됐|[ \\t]*$))`,
  'gm',
);
/** "220,000원", "2026년 11월 220,000": no label of its own. */
const LONE_SUM = new RegExp(
  `^\\s*(?:(?:'?\\d{2}|20\\d\\d)\\s?[년./-]\\s?)?(?:\\d{1,2}\\s?(?:월분?)?[\\s:]+)?${MONEY}\\s?원?\\s*$`,
);

/** What stands in the column 미납 of the rows below a heading of labels. A sentence has no columns. */
function sumsInUnpaidColumn(heading: string, below: readonly string[]): number[] {
  const gap = heading.includes('\t') ? '\t' : /\s+/;
  const labels = heading.trim().split(gap);
  const at = labels.findIndex((label) => /미\s?납|체\s?납/.test(label));
  // "미납 시 이용이 정지될 수 있습니다"
  if (/납\s?(?:시|되|하|된)(?![가-힣]*액)|[다요][.\s]*$/.test(heading)) return [];
  if (at < 0 || new RegExp(FIGURE.source).test(heading.replace(/(?:20\d\d\s?[년./-]\s?)?\d{1,2}월/g, '')))
    return [];
  // "전월 미납액" or "미납내역", and then "220,000" or "11월 220,000"
  const [, alone] = LONE_SUM.exec(below[0] ?? '') ?? [];
  if (alone) return [parseMoney(alone)];
  const sums: number[] = [];
  for (const line of below) {
    const cells = line.trim().split(gap);
    // The row's own name may have no label above it.
    const hasColumns =
      cells.length === labels.length || (labels.length > 1 && cells.length === labels.length + 1);
    // "당월 관리비 전월 미납액 납부할 금액": labels with spaces tell no column.
    if (!hasColumns && !sums.length && /^[\d,원\s]+$/.test(line)) return cells.map(parseMoney);
    if (!hasColumns || /[가-힣]{2}/.test(cells.slice(1).join())) break;
    sums.push(parseMoney(cells.at(at - labels.length)));
    if (labels.length === 1) break;
  }
  return sums;
}

/**
 * What a bill may ask for again of earlier ones: "미납요금(1월) 139,180", or a figure in a column of that name, which makes the
 * total with another one.
 */
export function unpaidBefore(raw: string, total: number): number[] {
  const text = raw.replace(/(?<=[가-힣]) +(?=[가-힣])/g, '');
  const labelled = [UNPAID, SAID_UNPAID].flatMap((named) =>
    Array.from(text.matchAll(named), ([, sum]) => parseMoney(sum)),
  );
  const figures = (text.match(FIGURE) ?? []).map(parseMoney);
  const lines = raw.split('\n');
  const inColumns = lines.flatMap((heading, at) => sumsInUnpaidColumn(heading, lines.slice(at + 1)));
  return unique([...labelled, ...inColumns.filter((sum) => figures.includes(total - sum))]).filter(
    (sum) => sum > 0 && sum < total,
  );
}

const ruleIn = (text: string) => giroMatchRules.find(({ words }) => words.test(text));

/**
 * What the firm has to pay to an authority, a utility or its building. Its form says so: the payer's number, its title or
 * its sender. Sign makers work for all of these, so their names stand on trade papers too, and so does a day of payment.
 */
function isNotice(doc: OcrParsedDocument, text: string, isDue: boolean): boolean {
  if (TRADE_PAPER.test(text)) return false;
  const [first = '', ...next] = text
    .split('\n')
    .filter((line) => /(?:[가-힣]\s*){3}/.test(line) && !/^\[?Web/.test(line));
  // The building's management may be a client, too.
  const isForFees = [first, ...next.slice(0, 2)].some((line) => FEE.test(line) && NOTICE_TITLE.test(line));
  if (doc.isSoldByFirm && !isForFees) return false;
  const title = [first, ...next.slice(0, 2)].join('\n');
  const isSent =
    (AUTHORITY.test(text) && (isDue || ruleIn(text) !== undefined)) ||
    (TELECOM.test(first) && /청구서|요금/.test(title));
  // A firm that lets a copier sends a bill, and its VAT counts.
  const isFirms = !isDue && doc.bizNumber !== '' && /공급\s?가액/.test(text);
  return (
    PAYER_NUMBER.test(text) ||
    NOTICE_TITLE.test(title) ||
    (FEE.test(isDue ? title : first) && !isFirms) ||
    isSent
  );
}

/** Turns the document into a notice when the text is one. */
export function readGiroNotice(
  doc: OcrParsedDocument,
  text: string,
  hasNamedAmount: boolean,
  today: string,
): void {
  const isBill = GIRO_WORDS.test(text);
  const head = text.split('\n').slice(0, 2).join('\n');
  const rule =
    ruleIn(head) ??
    ruleIn(text) ??
    (isBill && TAX_WORDS.test(text)
      ? giroMatchRules.find(({ category }) => category === 'tax_national_local')
      : undefined);
  if (!isNotice(doc, text, isBill) || (!isBill && NO_BILL.test(text))) return;
  // Whom it is addressed to has to pay it.
  const read = doc.isSoldByFirm ? '' : doc.vendorName;
  doc.docCategory = 'giro';
  doc.giroCategory = rule?.category ?? 'other_giro';
  doc.vendorName = rule
    ? issuerOf(rule, text, read)
    : ((text.match(ORGANISATION) ?? text.match(LOCAL_OFFICE))?.[0] ?? read);
  doc.vendorName =
    giroMatchRules.find(({ issuer }) => isMisread(doc.vendorName, issuer))?.issuer ?? doc.vendorName;
  Object.assign(doc, { isPartyInDoubt: false, isSideInDoubt: false, isSumAssumed: false });
  doc.dueDate = findDueDate(text, today) || (OFFENCE.test(text) ? '' : doc.date);
  // A payment has its own day.
  if (!doc.isTransfer && doc.date === findDate(text, today)) doc.date = findDateOfBill(text, today);
  // The only day on a bill is when it is due, not when it was written.
  if (doc.date > today) doc.date = '';
  const full = parseMoney(text.match(DUE_AMOUNT)?.[1]);
  const less = doc.giroCategory === 'fine_penalty' ? parseMoney(text.match(REDUCED_AMOUNT)?.[1]) : 0;
  const reduced = less * 2 < full ? 0 : less;
  const amount = reduced || full || (hasNamedAmount ? 0 : findOnlyAmount(text) || findSumOfLines(text));
  // Its lines are years, rates and fees as well: their sum is nobody's bill.
  if (amount || !hasNamedAmount)
    Object.assign(doc, { totalAmount: amount, supplyAmount: amount, vatAmount: 0 });
  doc.afterDueAmount = parseMoney(text.match(LATE_AMOUNT)?.[1]) || (reduced && full > reduced ? full : 0);
  if (SAYS_PAID.test(head)) doc.payStatusHint ??= 'paid_transfer';
  doc.electronicPayNo = text.match(PAY_NUMBER)?.[1] ?? '';
  doc.virtualAccount = findAccount(text, '가상계좌|입금전용계좌|전용계좌') || doc.bankAccount;
  doc.vehicleNo = withoutSpaces(text.match(VEHICLE)?.[1]);
}
