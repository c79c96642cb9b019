/** What is asked. As with all rules, the first that fits answers. */

import { isShop } from '../../books/titles/new-client';
import { hasProduct } from '../../books/titles/priced-parts';
import { addDays, lastDayOf, monthOf } from '../../core/values/dates';
import { isFullName } from '../../korean/names/residents';
import { collapseSpaces, withoutSpans, wordsLeft } from '../../korean/text';
import { isNobody, isProductOrSpecWord, isSupply, PERSON } from '../../korean/trade-words';
import { wordsFor } from '../../korean/vocabulary';
import { type IntentOf, intent, type ParsedIntent } from '../intent';
import type { DocType } from '../types';
import { askWhichClient, JOB_MONEY, NO_THING, readBought } from './bought';
import { isToDo, readTitledJob } from './events/titled-job';
import { type Facts, isWord } from './facts';
import { monthRange, rangeOf, type ScheduleRange } from './ranges';
import { isAsking, isToShow, PRINTS_AGAIN, type Reading, readSentence } from './reading';
import { askWhichParty } from './which-party';
import { anyOf, OPEN_MONEY, replaceBySpaces } from './words';

export type Rule = (reading: Reading) => ParsedIntent | undefined | false;

export const CONTACT = anyOf(
  '전화, 전번, 핸드폰, 휴대폰, 연락처, 번호, 이메일, 메일 주소, 주소, 위치, 담당자, 사업자, 길 안내, 길 찾기, 네비, 내비',
);
export const ASKS_HOW = anyOf('방법, 어떻게, 사용법');
export const SALES_LEDGER = '📒 매출 · 미수 거래처 원장을 열어드립니다.';
export const PURCHASE_LEDGER = '📦 매입 · 미지급 거래처 원장을 열어드립니다.';

/** 오늘 매출 정리해줘, 이번 주 일정 좀 정리해줘: to be told. Of a party it may mean that its debt is settled. */
const ASKS_FOR_OVERVIEW =
  /(?:매출|매입|지출|비용|경비|수입|수금|입금|돈|미수금?|일정|스케줄|내역)[을를은]?\s+(?:좀\s+)?정리(?:\s?좀)?\s?해\s?(?:줘|주|봐|라)\S*$/;

/** An answer to a question would look as if the order had been carried out. */
const isChange = (reading: Reading) =>
  !(ASKS_FOR_OVERVIEW.test(reading.text) && !reading.party.name && !reading.facts.amounts.length) &&
  isOrdered(reading);
const isOrdered = ({ facts, text }: Reading) =>
  facts.senses.has('order') ||
  // 현판 언제 달아
  (!/(?:언제|몇\s?시에?)\s+\S+$/.test(text) &&
    facts.verbs.some(
      ({ verb, mood }) =>
        (['add', 'cancel', 'correct', 'move', 'finish', 'handle', 'refund', 'discount'].includes(verb) &&
          ['order', 'noun', 'done'].includes(mood)) ||
        (['receive', 'pay'].includes(verb) && mood === 'order'),
    ));

/** 월요일에 뭐 했지, but not 월요일에 뭐 하기로 했지 */
const IS_PAST = /(?<!기로\s?)(?:했|갔|왔|다녔|달았|팔았)(?:었)?[지나니냐어더노]\S*[?.!~]*$/;

/** The days that a question asks about; nothing when it names none. */
export function askedDays({ factsFor, text, today }: Reading): ScheduleRange | undefined {
  const [day] = factsFor(IS_PAST.test(text) ? 'back' : 'around').days;
  return day && rangeOf(day.from, day.to, today);
}

/** 이번 주 받을 돈, 내일 받을 돈: whatever is open may come then. */
function isStillToCome(reading: Reading): boolean {
  const days = askedDays(reading);
  return days !== undefined && days.endDate >= reading.today;
}

/** 외상으로 산 거 얼마야: that is what the firm owes. */
const BOUGHT_ON_CREDIT = /외상(?:으로|에)?\s*(?:산|샀|사\s?온|가져온|가져왔)|갚(?:을|아야)/;
/** 누가 제일 많이 안 줬어, 제일 오래 밀린 데 어디야, 누구한테 얼마 받아야 해, 누가 우리한테 돈 줘야 해 */
const ASKS_WHO_OWES =
  /(?:누구|어디)\S*\s*얼마나?\s*받아야|누가\s*(?:우리\S*\s*)?(?:돈|얼마)\S*\s*줘야|(?:누가|누구|어디).*(?:(?:안|덜|못)\s*(?:[줬준냈낸]|갚)|밀[렸린])|(?:(?:안|덜)\s*[준낸]|밀린)\s*(?:데|곳|사람|거래처|업체|집)/;

const OWED = anyOf(
  '미수, 외상, 연체, 받을 돈, 돈 받을, 돈 받아야, 돈 안 준, 돈 안 줬, 돈 안 줫, 돈 안 낸, 돈 안 냈, 돈 안 보낸, 돈 안 보냈, 입금 안 한, 입금 안 했, 돈 못 받, 못 받은 돈, 안 받은 돈',
);

/** What is open today: 미수금, 이번 달 미수금, 오늘 받을 돈. Of an earlier month, its figures are asked for. */
const topUnpaid: Rule = (reading) => {
  const { text, party, facts, isAnalyticalOrCreative } = reading;
  if (isAnalyticalOrCreative || isChange(reading)) return undefined;
  if (BOUGHT_ON_CREDIT.test(text)) return undefined;
  if (!ASKS_WHO_OWES.test(text) && !OWED.test(text)) return undefined;
  const isList = anyOf('많, 순위, top, 탑, 목록, 리스트, 전체, 어디', 'i').test(text);
  const isAll =
    !party.name &&
    (isThisMonth(reading) || isStillToCome(reading)) &&
    !anyOf('매출, 매입').test(text) &&
    (/(?:미수금?|받을\s*돈|외상값?)[은는]?[.!?~]*$/.test(text) ||
      anyOf('총, 얼마, 알려, 보여, 정리, 조회, 현황, 누구, 누가, 사람, 있').test(text));
  return (
    (isList || isAll) &&
    !facts.amounts.length &&
    intent(
      'query_top_unpaid',
      { isOldestFirst: /오래|묵은/.test(text) },
      '🚨 현재 미수금 상위 거래처 현황입니다.',
    )
  );
};

/** 하늘카페 입금됐나, 입금 확인해줘, 돈 아직 못 받았어, but not 간판 불이 안 들어왔어 */
const ASKS_IF_PAID =
  /(?:입금|수금|완납|정산|결제|송금)\s*(?:확인|(?:다\s*)?(?:됐|되었|했|해줬|끝났)(?:나|니|냐|지|는지|어\?|어요\?))|(?:돈|다|통장에)\s*(?:다\s*)?(?:들어왔|받았|줬|냈|보냈)(?:나|니|냐|는지|어\?|어요\?)|(?<!(?:불|간판|조명|LED|전기|전원)[이가은는도]?\s*|[가-힣])(?:안|못|덜)\s*(?:들어왔|받았|줬|냈)/;
/** 하늘카페 밀린 돈, 외상 있어?, 받을 거 있나; but not 배너 외상 */
const ASKS_WHAT_IS_OPEN =
  /^(?:한테|에서?)?\s*(?:(?:돈\s*)?(?:받을|줄|갚을|밀린|남은)\s*(?:돈|거|것|금액)|외상값?)[은는이가]?(?:\s*(?:좀|있|없|남|얼마)\S*)?[?.!~]*$/;
const PARTY_MONEY = new RegExp(`${OPEN_MONEY}|매출`);

/** 하늘카페 어디야, but not 하늘카페 사진 어디 있어 */
const IS_WHERE = /^어디(?:야|지|고|예요|에요|에?\s*있\S*)?[?.!~]*$/;
/** 금요일 3시 바른약국 전화하기 asks for no number. */
const ASKS_FOR_MAIL = /^메일[은이]?(?:\s*(?:좀|뭐|알려)\S*)*[?.!~]*$/;
const isCallToMake = ({ days, times }: Facts, text: string) =>
  /전화\s*(?:하기|해야|드리기|걸기)/.test(text) ||
  (days.length + times.length > 0 && /전화\s*(?:하|해|드|걸)/.test(text));

const contact: Rule = ({ text, rest, facts, party: { name }, isAnalyticalOrCreative }) =>
  Boolean(name) &&
  !facts.amounts.length &&
  !isAnalyticalOrCreative &&
  !isCallToMake(facts, text) &&
  // 하늘카페 전화번호 010-1234-5678이야 tells one.
  !facts.spans.some(({ kind }) => kind === 'code') &&
  !anyOf('바꿔, 변경, 수정, 등록, 추가, 저장').test(text) &&
  (CONTACT.test(text) || IS_WHERE.test(rest.trim()) || ASKS_FOR_MAIL.test(rest.trim())) &&
  intent('query_contact', { vendorName: name }, `📞 [${name}] 거래처 연락처 정보입니다.`);

const ENDS_TELLING =
  /\s*(?:(?:으로|로)?\s*(?:저장|등록|변경|수정|추가|바꿔|고쳐|적어|넣어)\S*(?:\s(?:줘|놔|둬)\S*)?|이?야|입니다|이?에요|이?예요|이래|임)?[.!~]*$/;
const TOLD_PHONE =
  /^(?:(?:사장|대표|담당자|실장)님?\s*)?(?:전화|전번|핸드폰|휴대폰|연락처|번호)(?:\s*번호)?[은는를]?\s*([\d(][\d\s().-]{7,}\d)$/;
const TOLD_ADDRESS = /^주소[은는를]?\s+(\S.*\d.*)$/;

/** 하늘카페 전화번호 010-1234-5678 저장해줘, 하늘카페 주소는 서울 마포구 성산로 10이야 */
const toldContact: Rule = (reading) => {
  const { rest, party } = reading;
  if (!party.isCertain || isAsking(reading) || isToDo(reading)) return undefined;
  const said = rest.trim().replace(ENDS_TELLING, '');
  const [phone, location] = [TOLD_PHONE, TOLD_ADDRESS].map((form) => form.exec(said)?.[1]);
  const told = phone ? { phone } : location ? { location } : undefined;
  return told && intent('query_contact', { vendorName: party.name, told });
};

function docTypeOf(text: string): DocType {
  if (text.includes('청구서')) return 'payment_request';
  const [isLedger, isStatement] = [text.includes('원장'), text.includes('명세')];
  if (isLedger === isStatement) return 'combined_ledger_statement';
  return isLedger ? 'ledger_detail' : 'consolidated_statement';
}

/** The days whose figures are asked for. Those to come have none, so 12월 is the last one. */
function askedPeriod({ facts, today }: Reading): ScheduleRange | undefined {
  const [day] = facts.days;
  return day && rangeOf(day.from, day.to, today);
}

const PRINTS = anyOf('띄워, 보여, 열어, 뽑아, 출력, pdf, 인쇄, 미리보기', 'i');
const PAPERS = anyOf('거래명세, 명세표, 명세서, 청구서, 원장');
/** 하늘카페 명세서, 하늘카페 청구서 보내줘: it is sent from its window. */
const WANTS_PAPER = /(?:거래명세|명세표|명세서|청구서)(?:\s*(?:좀\s*)?보내\s*(?:줘|주|라)\S*)?[.!~]*$/;
/** 하늘카페 청구서 만들어줘. With a sum it is a new sale, that isn't in the books yet. */
const MAKES_PAPER =
  /(?<!견적\s?)(?:거래명세서?|명세표|명세서|청구서)[를을]?\s*(?:좀\s*)?(?:만들어|작성|발행|끊어|떼어?)\s?(?:해\s?)?(?:줘|주|라)\S*$/;
/** A party's card is that of this month. */
function isThisMonth(reading: Reading): boolean {
  const period = askedPeriod(reading);
  const month = monthRange(reading.today, 0);
  return !period || (period.startDate === month.startDate && period.endDate === month.endDate);
}

/** The one whole month that is asked for: 지난달, 12월. */
function askedMonth(reading: Reading): string | undefined {
  const period = askedPeriod(reading);
  if (!period) return monthOf(reading.today);
  const month = monthOf(period.startDate);
  return period.startDate === `${month}-01` && period.endDate === lastDayOf(month) ? month : undefined;
}

/** The papers are those of sales. */
const partyDocument: Rule = (reading) => {
  const { text, rest, party, isVendor } = reading;
  if (!party.name || isVendor?.(party.name) || !PAPERS.test(text)) return undefined;
  const isMade = MAKES_PAPER.test(text) && !reading.facts.amounts.length;
  if (!isMade && !PRINTS.test(text) && !WANTS_PAPER.test(text) && !WANTS_PAPER.test(rest.trim()))
    return undefined;
  const month = askedMonth(reading);
  const isPast = !isThisMonth(reading);
  if (!month) return undefined;
  const sum = reading.facts.amounts[0]?.value;
  return intent(
    'open_statement',
    { vendorName: party.name, docType: docTypeOf(text), ...(isPast && { month }), ...(sum && { sum }) },
    `🧾 [${party.name}] ${isPast ? `${Number(month.slice(5))}월 ` : ''}문서를 바로 열어드립니다.`,
  );
};

/** In the ledger, where every month stands. */
const partyLedger: Rule = ({ text, rest, party: { name }, isVendor }) =>
  Boolean(name) &&
  (/(?:원장|장부|(?<!견적서?\s*)내역)(?:\s*좀)?[.!?]*$/.test(text) ||
    /^(?:세금\s*)?계산서[은는]?[.!?]*$/.test(rest.trim()) ||
    (anyOf('거래명세, 명세표, 명세서, 청구서, 원장, 거래 내역, 장부').test(text) && PRINTS.test(text))) &&
  (isVendor?.(name)
    ? intent('open_modal', { modalKey: 'purchase', vendorName: name }, PURCHASE_LEDGER)
    : intent('open_modal', { modalKey: 'sales', vendorName: name }, SALES_LEDGER));

const SCHEDULE_WORDS = anyOf(
  '일정, 스케줄, 스케쥴, 뭐, 할 일, 할 거, 정리, 알려, 브리핑, 보여, 확인, 있어, 있나, 있노, 몇, 바빠, 비어, 어디, 언제, ' +
    '일하, 쉬나, 쉬는, 현장 주소, 누가, 누구',
);
/** But not 시안 보여주기로 했어: what somebody is to be shown is a task. */
const asksForSchedule = ({ text, facts }: Reading) =>
  SCHEDULE_WORDS.test(withoutSpans(text, facts.verbs.filter(isToShow)));
/** 지금 어디 가야 돼, 다음 현장 어디야, but not 어디가 좋아 */
const ASKS_WHERE_TO_GO = /어디(?:로|부터|에)?\s+(?:가|갈)|어디(?:로|부터)?(?:가야|갈)|현장\S*\s*어디/;
/** 밀린 일 있어?, 아직 안 끝난 거 뭐 있어, 오늘 남은 일 */
const IS_OPEN =
  /밀린\s*(?:일|거|것|작업|시공)|남은\s*(?:일정?|작업|시공)(?![가-힣]{2})|(?:안|못)\s*끝[난낸]|미완료/;
const ENDS_OPEN = /남은\s*(?:일정?|작업|시공)[은는]?[.?!~]*$/;
const OPEN_DAYS = 60;

const openJobs: Rule = (reading) => {
  const { text, facts, today, isAnalyticalOrCreative } = reading;
  if (isAnalyticalOrCreative || !IS_OPEN.test(text) || isChange(reading) || facts.amounts.length)
    return undefined;
  // 밀린 거 얼마야 asks for money.
  if (text.includes('얼마')) return undefined;
  if (!isAsking(reading) && !asksForSchedule(reading) && !ENDS_OPEN.test(text)) return undefined;
  const { startDate, endDate } = askedDays(reading) ?? rangeOf(addDays(today, -OPEN_DAYS), today, today);
  const days = { startDate, endDate, isOpen: true, label: '아직 끝나지 않은 일정' };
  return intent('query_schedule', { ...days, vendorName: reading.party.name });
};

/** 하늘카페 언제 가기로 했지, 현판 언제 달아, 지난번에 뭐 했지; but not 언제 입금했어 */
const WHEN = /언제|몇\s?시|며칠|(?:몇\s?[번건]|(?:뭐|뭘|무슨)\s?.*(?:했|해\s?줬))\S*(?:\s\S+)?$/;
const NO_JOB = new RegExp(
  `돈|${wordsFor('receive', 'transfer')}|계산서|매출|매입|등록|견적|명세|전화|연락|통화|샀|(?<!해)줬|냈|보[내냈]`,
);
export const asksForJobs = (text: string) => WHEN.test(text) && !NO_JOB.test(text);

/** What is noted at a job: 실측 사이즈 얼마였지, 현장 사진 보여줘 */
export const NOTED =
  /(?:치수|사이즈|규격|사진(?!대지)|(?:실측|현장|일정|작업|시공|철거)\s*(?:한\s*(?:거|것)|사진|메모|내용|결과|자료|기록))/;
const ASKS_FOR_NOTES = new RegExp(
  `${NOTED.source}(?:[은는이가을를도]|\\s*(?:좀|다시|얼마\\S*|어떻게\\S*|뭐\\S*|알려\\S*|보여\\S*|찾아\\S*|불러\\S*|있\\S*|줘))*[?.!~]*$`,
);

/** 은혜교회 어제 실측 치수 알려줘, but not 은혜교회 치수 4200x900 */
const jobNotes: Rule = (reading) => {
  const { rest, party, facts } = reading;
  const range = askedDays(reading);
  if (!ASKS_FOR_NOTES.test(rest) || (!party.isCertain && !range) || facts.amounts.length) return undefined;
  if (/견적|추천/.test(rest) || facts.senses.has('order') || isToDo(reading)) return undefined;
  const days = range && { startDate: range.startDate, endDate: range.endDate };
  const label = [party.name, range?.label ?? '지금까지의 작업'].filter(Boolean).join(' · ');
  const whose = party.isCertain && { vendorName: party.name, keyword: party.name };
  return intent('query_schedule', { ...days, ...whose, label, isJobs: true, hasNotes: true });
};

/** 하늘카페 내일 4시 미팅 있어: where there is none yet, it tells of one. */
function appointmentTold({ text, ...around }: Reading): IntentOf<'create_event'> | undefined {
  if (!/\s있(?:어|음|습니다)[.!~]*$/.test(text)) return undefined;
  const told = readSentence(text.replace(/\s있\S*$/, ''), around);
  const job = readTitledJob(told);
  return job?.action === 'create_event' ? job : undefined;
}

const partySchedule: Rule = (reading) => {
  const { text, rest, party, isAnalyticalOrCreative } = reading;
  const { name } = party;
  if (!name || isAnalyticalOrCreative) return undefined;
  const isWho = /누가\s*(?:가|와|오|하|나가|달|시공|설치)/.test(rest);
  if (!anyOf('일정, 스케줄, 시공, 방문').test(text) && !asksForJobs(rest) && !isWho) return undefined;
  // 청담시공 미수 얼마야
  if (ASKS_HOW.test(text) || isChange(reading) || PARTY_MONEY.test(rest) || rest.includes('얼마'))
    return undefined;
  const range = askedDays(reading);
  const days = range && { startDate: range.startDate, endDate: range.endDate };
  const label = range ? `${name} · ${range.label}` : `[${name}] 관련 일정`;
  const job = range && (asksForSchedule(reading) ? appointmentTold(reading) : readTitledJob(reading));
  // 16일 철거하고 17일 시공
  if (job?.action === 'none') return job;
  return intent(
    'query_schedule',
    {
      ...days,
      vendorName: name,
      keyword: name,
      label,
      ...(isWho && { isWho }),
      ...(job?.action === 'create_event' && { otherwise: job }),
    },
    `📅 [${name}] 일정 조회 결과입니다.`,
  );
};

const NOT_SAVED_QUOTES = anyOf(
  '열어, 작성, 창 열, 만들, 써줘, 뽑아, 짜줘, 초안, 대신, 일정, 스케줄, 달력, 캘린더, 잡아, 등록, 추가, 넣어, 올려, 포스트잇, 메모',
);
const ASKS_FOR_QUOTES = anyOf(
  '목록, 리스트, 보관함, 저장된, 저장한, 최근, 조회, 찾아, 보여, 알려, 내역, 현황, 확인, 있어, 있나, 뭐야',
);
const QUOTE_QUESTION = new RegExp(
  `(?:${
    anyOf(
      '최근, 저장된, 저장한, 보관함, 보관된, 전체, 모든, 우리, 회사, 견적서, 견적, 목록, 리스트, 내역, 현황, 알려줘, 알려, 보여줘, ' +
        '보여, 조회해줘, 조회, 찾아줘, 찾아, 있어, 있나, 뭐야, 확인, 해줘, 보내줘, 보낸거, 보낸, 언제, 보냈지, 보냈어, 보냈나, 얼마였지, 얼마',
    ).source
  }|(?<=^|\\s)(?:[좀다]|(?:몇|\\d+)\\s*[개건장])(?=\\s|$))[.?!]*\\s*`,
  'g',
);

const savedQuotes: Rule = (reading) => {
  const { party, isQuoteDraftRequest, isExplicitScheduleCreate, isAnalyticalOrCreative } = reading;
  const text = reading.text.replace(PRINTS_AGAIN, '보여줘');
  if (!text.includes('견적') || isQuoteDraftRequest || isExplicitScheduleCreate || isAnalyticalOrCreative)
    return undefined;
  // 내일 3시 하늘카페 견적: he is to go there.
  const { days, times } = reading.factsFor('ahead');
  const isAppointment =
    days.some(({ from, isRough }) => from > reading.today && !isRough) || times.length > 0;
  if (
    (isAppointment && !ASKS_FOR_QUOTES.test(text)) ||
    isToDo(reading) ||
    NOT_SAVED_QUOTES.test(text) ||
    !(ASKS_FOR_QUOTES.test(text) || text.length <= 18)
  )
    return undefined;
  // 우리 is a word of the question, but not that of 우리약국.
  const [before = '', ...after] = party.said ? text.split(party.said) : [text];
  const asked = [before, after.join(' ')].map((part) => replaceBySpaces(part, QUOTE_QUESTION));
  const words = collapseSpaces(asked.join(` ${party.isCertain ? party.name : party.said} `));
  return intent(
    'query_saved_quotes',
    { keyword: words || party.name, vendorName: party.name },
    words ? `🧾 [${words}] 저장된 견적 조회 결과입니다.` : '🧾 저장된 견적 보관함 최신 목록입니다.',
  );
};

const BALANCE = new RegExp(`${OPEN_MONEY}|외상|남`);
/** 하늘카페 배너 얼마야 asks for its price, and not for what is open. */
const asksForPrice = (rest: string) =>
  /얼마(?:야|지|예요|에요|였\S*)?[?.!~]*$/.test(rest) && hasProduct(rest) && !BALANCE.test(rest);

/** With half a name, "아크릴 얼마야" asks for a price and not for what 대한아크릴 owes. */
function asksForFigures(reading: Reading): boolean {
  const { text, rest, party, isAnalyticalOrCreative } = reading;
  if (!party.name || isAnalyticalOrCreative || isChange(reading) || isToDo(reading)) return false;
  if (anyOf('방법, 어떻게, 사용법, 언제, 누가, 왜').test(rest) || asksForPrice(rest)) return false;
  return (
    text === party.said ||
    PARTY_MONEY.test(rest) ||
    ASKS_WHAT_IS_OPEN.test(rest.trim()) ||
    ASKS_FOR_REST.test(text.replace(party.said, '').trim()) ||
    ASKS_IF_PAID.test(rest) ||
    ((party.isNamed || party.branch !== '') && anyOf('얼마, 현황, 조회, 알려').test(rest))
  );
}

/** 하늘카페랑 미소치과 미수 */
function othersNamed({ text, party, facts }: Reading): string[] {
  const named = facts.parties.filter(({ isCertain }) => isCertain);
  const isJoined = named.every(
    ({ end }, at) =>
      !named[at + 1] || /(?:랑|하고|[와과,])\s*$/.test(text.slice(0, named[at + 1]!.start).slice(end - 2)),
  );
  return isJoined ? named.flatMap(({ name }) => (name === party.name ? [] : [name])) : [];
}

const partyFigures: Rule = (reading) => {
  const { party } = reading;
  if (!asksForFigures(reading) && !asksOfPayments(reading)) return undefined;
  const others = othersNamed(reading);
  return intent(
    'query_vendor',
    { vendorName: party.name, ...(others.length && { others }) },
    `💰 [${party.name}] 거래·미수 현황입니다.`,
  );
};

const MONEY_WORD = new RegExp(
  String.raw`돈|얼마|${wordsFor('receive', 'transfer', 'means')}|[금값당](?=\s|[은는이가을를도])|다\s?[냈줬받]`,
);
/** 하늘카페 언제 돈 줬지, 계약금 들어왔나, 카드로 냈나 현금으로 냈나, 지금까지 얼마 줬어: the card lists what came in. */
function asksOfPayments(reading: Reading): boolean {
  const { text, rest, party, facts, today } = reading;
  const days = askedPeriod(reading);
  return (
    party.isNamed &&
    !facts.amounts.length &&
    !isChange(reading) &&
    (isAsking(reading) ||
      /(?:(?:[았었였했줬냈났왔]지|얼마|언제)\S*|(?:들어온|받은)\s?돈)[.?!~]*$/.test(text)) &&
    (!days || days.startDate === today || isThisMonth(reading)) &&
    facts.verbs.some(({ verb, mood }) => (verb === 'receive' || verb === 'pay') && mood !== 'coming') &&
    MONEY_WORD.test(rest) &&
    !/계산서|명세|견적|매출|매입|팔았|샀/.test(rest)
  );
}

/** 얼마 남았죠?, 잔금 얼마예요? while standing before a customer; but 이번 달 얼마 남았어 asks for the profit. */
const ASKS_FOR_REST = new RegExp(
  '^(?:(?:그럼|그러면|이제|지금|아직|여기|총)\\s*)*(?:' +
    [
      `(?:${wordsFor('rest', 'balance')}|남은\\s*(?:돈|금액))(?:[은는이가]|\\s*얼마\\S*|[은는이가]\\s*얼마\\S*)?`,
      '얼마나?\\s*(?:더\\s*)?남\\S*',
      '얼마\\s*(?:더\\s*)?(?:받|주|드리|내|보내)으?면\\s*(?:되|돼|될|됩)\\S*',
      '얼마\\s*(?:더\\s*)?(?:줘야|받아야|보내야|내야)\\s*(?:되|돼|될|됩|하|해)\\S*',
      `${JOB_MONEY.source}[은는이가도]?\\s*(?:지금까지\\s*)?얼마나?\\s*(?:더\\s*)?(?:남|${wordsFor('came')})\\S*`,
    ].join('|') +
    ')[?.!~]*$',
);

export const VAT = /부가(?:가치)?세|[출입]\s?세액/;

/** 래미안 공사비 얼마 받았지, 래미안 공사 얼마 남았어: a job is called by its place, which is no party's name. */
const placeFigures: Rule = ({ text, party, facts, partiesAt, seesMoney }) => {
  const [place] = facts.spans;
  if (party.name || facts.amounts.length || seesMoney === false || !place || !isWord(place)) return undefined;
  if (place.start > 0 || place.sense || isNobody(place.text)) return undefined;
  if (NO_THING.test(place.text) || VAT.test(place.text)) return undefined;
  const asked = text.slice(place.end).trim();
  if (isProductOrSpecWord(place.text) || !ASKS_FOR_REST.test(asked)) return undefined;
  const [name, ...others] = partiesAt?.(place.text) ?? [];
  // 통장에 얼마 남았어 is about no job.
  if (!name && !JOB_MONEY.test(asked)) return undefined;
  if (name && !others.length) return intent('query_vendor', { vendorName: name, place: place.text });
  if (name) return askWhichClient(place.text, others.length + 1);
  const reply = `🔍 [${place.text}] 거래처나 공사를 장부에서 찾지 못했습니다. 등록된 이름으로 다시 말씀해 주세요.`;
  return intent('none', {}, reply);
};

/** Without a name it is the one just spoken of. The firm's figures would show the customer what others paid. */
const lastPartyFigures: Rule = ({ text, party, lastVendor }) =>
  !party.name &&
  Boolean(lastVendor) &&
  ASKS_FOR_REST.test(text) &&
  intent('query_vendor', { vendorName: lastVendor }, `💰 [${lastVendor}] 거래·미수 현황입니다.`);

/** The party's card tells of this month and of what is open today. In the ledger stands every day. */
const partyOtherSpan: Rule = (reading) => {
  const { rest, party, facts, isAnalyticalOrCreative, isVendor, today } = reading;
  if (!party.name || isAnalyticalOrCreative || isChange(reading)) return undefined;
  // 어제 대한아크릴에서 아크릴 33만원 매입했어 tells of it.
  if (facts.amounts.length && !isAsking(reading)) return undefined;
  if (asksOfPayments(reading)) return undefined;
  if (!/매출|매입|팔았|샀|구[매입]/.test(rest) && !asksForFigures(reading)) return undefined;
  // 지금까지 얼마 팔았어
  const isSoFar = /지금까지|여태|그동안|이제까지/.test(rest) && !BALANCE.test(rest);
  const isOfCard =
    (isThisMonth(reading) && !isSoFar) ||
    (askedPeriod(reading)?.startDate ?? '') > today ||
    (isStillToCome(reading) && BALANCE.test(rest));
  const isPurchase = /매입|샀|구[매입]/.test(rest) || isVendor?.(party.name) === true;
  const period = askedPeriod(reading);
  // 작년에 하늘카페에 얼마 팔았어: the ledger would open with the sum of all years.
  if (!isOfCard && period && /매출|매입|팔았|샀|구[매입]/.test(rest)) {
    const { startDate, endDate } = period;
    return intent('query_items', { isSales: !isPurchase, vendorName: party.name, startDate, endDate });
  }
  return (
    !isOfCard &&
    intent(
      'open_modal',
      { modalKey: isPurchase ? 'purchase' : 'sales', vendorName: party.name },
      `📒 [${party.name}]의 기간별 내역은 원장에서 보실 수 있어요. 바로 열어드립니다.`,
    )
  );
};

/** 이번 주에 어디부터 줘야 할까, 누구한테 얼마 줘야 해, 돈 줄 데 어디야 */
const ASKS_WHOM_TO_PAY =
  /(?:어디|누구)(?:부터|에게|한테|에|다)?\s*(?:먼저\s*)?(?:(?:돈|얼마나?)\s*)*(?:줘야|줄까|보내야|갚아야)|돈\s*줄\s*(?:데|곳)/;

/** But not 한솔아크릴에 줄 돈 80만원 있어: that tells of it. */
const payables: Rule = (reading) => {
  const { text, party, facts, isAnalyticalOrCreative } = reading;
  if (party.name || isAnalyticalOrCreative || (facts.amounts.length && !isAsking(reading))) return undefined;
  return (
    (ASKS_WHOM_TO_PAY.test(text) ||
      ((BOUGHT_ON_CREDIT.test(text) ||
        anyOf('미지급, 줄 돈, 갚을 돈, 낼 돈, 줘야 할 돈, 내야 할 돈, 매입처 잔액').test(text)) &&
        (anyOf('얼마, 알려, 보여, 어디, 누구, 총, 많, 남은, 남았, 있어, 있나').test(text) ||
          /돈[은는]?[.!?~]*$/.test(text)))) &&
    intent('query_top_unpaid', { isPayable: true })
  );
};

/** 새봄분식 얼마 남았어: the firm's own figures are no answer for somebody who isn't in the books. */
const unknownParty: Rule = (reading) => {
  const { text, party, facts } = reading;
  const [said = ''] = text.split(' ');
  const name = said.replace(/(?:한테서?|에게서?|에서|[은는이가])$/, '').replace(/[님씨]$/, '');
  return (
    !party.name &&
    !facts.amounts.length &&
    isAsking(reading) &&
    !isNobody(name) &&
    (PERSON.test(name) || isShop(name) || isFullName(name)) &&
    (PARTY_MONEY.test(text) || BALANCE.test(text)) &&
    intent('none', {}, `🔍 [${name}] 거래처를 장부에서 찾지 못했습니다. 등록된 이름으로 다시 말씀해 주세요.`)
  );
};

const OF_THE_FIRM = /^(?:우리|회사|총|전체|모든|현재|지금|요즘|대충|실제|진짜|올해|순|영업|얼마.*)$/;

/** 상계동 아파트 이익 얼마야: the month's figures are no answer. */
const jobProfit: Rule = ({ text, party, facts: { spans } }) => {
  const at = spans.findIndex(({ start, end }) => /^순?(?:이익|수익)|^마진/.test(text.slice(start, end)));
  const before = spans[at - 1];
  return (
    before !== undefined &&
    (party.isNamed || (!party.name && isWord(before) && !before.sense && !OF_THE_FIRM.test(before.text))) &&
    anyOf('얼마, 알려, 보여').test(text) &&
    intent(
      'none',
      {},
      '💎 공사 한 건의 순이익은 달력에서 그 일정을 열면 [매출 · 수금 장부]에 나옵니다. 회사 전체는 "이번 달 이익 얼마야"라고 물어보세요.',
    )
  );
};

/** 오늘 들어온 돈 얼마야, 오늘 수금 얼마 했어, 오늘 누구한테 돈 받았지 */
const ASKS_WHAT_CAME = new RegExp(
  String.raw`(?:들어온|받은)\s*(?:돈|거|것)|(?:입금|수금)(?:된|한|액|\s*내역|\s*얼마)|(?:얼마|뭐|누구\S*|누가)\s*(?:돈\s*)?${wordsFor('came', 'receive')}|누가\s*(?:\S+\s+)?(?:돈\s*)?(?:입금|줬|냈|보냈|넣었|부쳤)|(?:보낸|준|낸|입금한|수금한)\s*(?:사람|데|곳|집)`,
);
const asksWhatCame = ({ text, party, facts }: Reading) =>
  !party.name &&
  !facts.amounts.length &&
  ASKS_WHAT_CAME.test(text) &&
  (anyOf('얼마, 뭐, 누구, 누가, 있, 알려, 보여, 내역, 정리').test(text) ||
    /(?:돈|[거것]|액)[.?!~]*$/.test(text)) &&
  !/(?:안|못|덜)\s*(?:들어|받|입금|한|된)/.test(text);

/** 이번 달 비용, 월요일에 얼마 팔았어; but 철거 비용 얼마야 asks for a price. */
const OF_PERIOD =
  /^(?:에|에는|은|는|동안)?\s*(?:우리\s*)?(?:회사\s*)?(?:총\s*)?(?:(?:비용|경비|지출|수입)(?:[은이])?(?:\s*(?:얼마|알려|보여)\S*(?:\s*줘\S*)?)?|얼마(?:나|치)?\s*(?:팔|했)\S*)[?.!~]*$/;

/** 카드값 얼마야, 카드 얼마 긁었어, 현금으로 쓴 거 */
const BY_METHOD = /(?:카드|현금)(?:값|로|으로)?(?:[은는]?\s*(?:얼마|쓴|사용|긁|나간)|[은는][?]?$)/;

const COST = new RegExp(`^${wordsFor('ownBill', 'labour', 'wage', 'materialCost', 'outsourcedCost')}`);
const isOneThing = (word: string) => COST.test(word) || isProductOrSpecWord(word) || isSupply(word);

const periodFigures: Rule = (reading) => {
  const { text, facts, today, isAnalyticalOrCreative } = reading;
  if (isAnalyticalOrCreative || isChange(reading) || anyOf('숨기, 보안, 잠금, 직원').test(text))
    return undefined;
  if (
    !asksWhatCame(reading) &&
    !(BY_METHOD.test(text) && !reading.party.name && !facts.amounts.length) &&
    !OF_PERIOD.test(wordsLeft(text, facts.days).trim()) &&
    // 작년에 못 받은 돈 얼마야
    !(OWED.test(text) && isAsking(reading) && !facts.amounts.length) &&
    !anyOf(
      '매출, 매입, 정산, 수익, 이익, 합계, 벌었, 번 돈, 수입 얼마, 수입이 얼마, 지출 얼마, 지출이 얼마, 지출 알려, 지출 보여, 쓴 돈, 나간 돈, 얼마 썼, 얼마 나갔, 장사, 미수, 얼마 남, 남은 돈',
    ).test(text)
  )
    return undefined;
  // 하늘카페 작년 미수금 80만원 tells of it.
  if (facts.amounts.length && !isAsking(reading)) return undefined;
  // The summary has no VAT in it.
  if (/매[출입]\s?세액|부가(?:가치)?세/.test(text)) return undefined;
  const period = askedPeriod(reading);
  if (!period && !asksWhatCame(reading) && !anyOf('얼마, 요약, 정리, 알려').test(text)) return undefined;
  // 이번 달 인건비 얼마 나갔어, 간판 매출 얼마야: the summary is of all together.
  if (facts.spans.some((span) => isWord(span) && isOneThing(span.text))) return undefined;
  const { startDate, endDate } = period ?? monthRange(today, 0);
  return intent('query_monthly_summary', { startDate, endDate });
};

/** 12일에 산 거 카드야 현금이야?, 44,000원 어디서 썼지? */
const isAboutMoney = ({ facts: { amounts, verbs } }: Reading) =>
  amounts.length > 0 || verbs.some(({ verb }) => ['buy', 'sell', 'pay', 'receive'].includes(verb));

/** 토요일 비나, 다음 주 빈 날, 언제 시간 돼 */
const ASKS_FOR_FREE_DAY =
  /(?:빈|비는|한가한)\s*(?:날|시간|때)|비(?:나|냐|어|었\S*)(?:요)?[?.!~]*$|(?<!\d)시간\s*(?:되|돼|됩|있|나)(?:나|니|냐|노|지|어|니까|을까)?요?[?.!~]*$/;
const FREE_DAYS = 14;
/** 다음 시공 언제야, 간판 시공 언제 있어 */
const ASKS_FOR_NEXT =
  /^다음\s?(?:일정|시공|작업|현장|실측|미팅)(?![가-힣]).*(?:언제|어디|뭐)|(?:시공|작업|실측|철거)\s*언제/;
const ASKS_HOW_MANY = /몇\s*(?:건|개|군데|곳)/;

const schedule: Rule = (reading) => {
  const { text, facts, isAnalyticalOrCreative, isLedgerOnlyRequest } = reading;
  if (isAnalyticalOrCreative || isLedgerOnlyRequest || isChange(reading)) return undefined;
  if (isAboutMoney(reading) && !facts.senses.has('calendar')) return undefined;
  if (anyOf('매출, 매입, 미수, 정산, 세금계산서, 이익, 남은 돈, 얼마, 수금, 입금, 거래처').test(text))
    return undefined;
  // 오후 일정
  const isTitle = facts.spans.every(
    (span) => span.kind === 'time' || (isWord(span) && span.sense === 'calendar'),
  );
  const isNow =
    !reading.party.name &&
    (isAsking(reading) || isTitle || /[있없][나노어]/.test(text)) &&
    (facts.senses.has('calendar') || ASKS_WHERE_TO_GO.test(text));
  const { today } = reading;
  const asksForFreeDay = ASKS_FOR_FREE_DAY.test(text);
  const asksForNext = !reading.party.name && ASKS_FOR_NEXT.test(text);
  const days =
    askedDays(reading) ??
    ((asksForFreeDay || asksForNext) && !reading.party.name
      ? rangeOf(today, addDays(today, FREE_DAYS), today)
      : isNow
        ? rangeOf(today, today, today)
        : undefined);
  if (!days) return undefined;
  // 이번 달 몇 건 했지: until today
  const isCount = ASKS_HOW_MANY.test(text);
  const range =
    isCount && IS_PAST.test(text) && days.endDate > today && days.startDate <= today
      ? rangeOf(days.startDate, today, today)
      : days;
  // 그럼 내일은? With more words it tells of something on that day.
  const isBare = facts.spans.every(
    (span) =>
      span.kind === 'day' || /^(?:그게|아니라?|말고|그럼|저기)?$/.test(text.slice(span.start, span.end)),
  );
  if (!isBare && !text.endsWith('?') && !asksForFreeDay && !asksForNext && !asksForSchedule(reading))
    return undefined;
  const { startDate, endDate } = range;
  // 이번 주에 하늘카페 갈 일 있나, 이실장 내일 어디 가
  const { name, isCertain } = reading.party;
  const person = reading.people?.find((one) => one.length > 1 && text.includes(one));
  const whose = isCertain ? name : person;
  const label = whose ? `${whose} · ${range.label}` : range.label;
  const job = !asksForFreeDay && startDate === endDate ? appointmentTold(reading) : undefined;
  return intent(
    'query_schedule',
    {
      ...{ startDate, endDate, date: startDate === endDate ? startDate : '', label },
      ...(isCertain && { vendorName: name, keyword: name }),
      ...(isCount && { isJobs: true }),
      ...(person && { person }),
      ...(/누가|누구/.test(text) && { isWho: true }),
      ...(asksForNext && { isOpen: true }),
      ...(job && { otherwise: job }),
    },
    `📅 ${label} 조회 결과입니다.`,
  );
};

export const QUESTIONS: readonly Rule[] = [
  askWhichParty,
  unknownParty,
  placeFigures,
  topUnpaid,
  toldContact,
  contact,
  jobNotes,
  readBought,
  partyDocument,
  partyLedger,
  openJobs,
  jobProfit,
  partySchedule,
  savedQuotes,
  partyOtherSpan,
  partyFigures,
  lastPartyFigures,
  payables,
  periodFigures,
  schedule,
];
