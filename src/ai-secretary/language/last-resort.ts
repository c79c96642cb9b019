/** What is offered when neither a rule nor a model knows what a sentence wants: better than advice on how to speak. */

import { hasInvoice } from '../../books/titles/payment-note';
import { isForLater } from '../../books/titles/planned';
import { hasProduct } from '../../books/titles/priced-parts';
import { addMonths, formatTimeHM, monthOf, now } from '../../core/values/dates';
import { IN_PAST, PAST } from '../../korean/looking';
import { isTooLong } from '../../korean/read-once';
import { isSupply } from '../../korean/trade-words';
import { isOfMoney } from '../../korean/verbs';
import { intent, type ParsedIntent, sayOnly } from '../intent';
import { SMALL_TALK_REPLY } from '../parts';
import { CORRECTS } from './corrections';
import { isToBook, newEventOf, readTitledJob, TELLS } from './events/new-event';
import { isWord } from './facts';
import { askFor, openMoney, readMoney } from './ledger/orders';
import { billsOffered, correctionOf } from './ledger/refusals';
import { ASKS_FOR_MONEY, readInvoice, shareCentre, VAT } from './questions/answers';
import { IS_VISIT, isTask } from './questions/rule';
import { isAsking, type Reading, readSentence } from './reading';
import { openStudioInstead } from './rules';
import { asWork } from './work-done';
import { YES_WORD } from './yes-and-no';

/** 고마워 수고했어, and a yes while no card waits for one. */
const SMALL_TALK = new RegExp(
  `^(?:(?:고마워|고맙|감사해|감사합|땡큐|수고|잘했|안녕|굿|최고)\\S*(?:\\s\\S+)?|${YES_WORD}[.!~]*)$`,
  'i',
);
export const isSmallTalk = (text: string) => SMALL_TALK.test(text);
/** Asks back behind a past form: 지난주에 하늘카페 갔었지, but not 시트지. */
const ASKS_BACK = new RegExp(`[${PAST}]지[.!~]*$`);

/** 지난달보다 매출 어때 */
const compareMonths = ({ text, party }: Reading) =>
  /(?:(?:지난|저번)\s?달|전월).*(?:보다|대비|비교)/.test(text) && !party.name
    ? intent('query_monthly_summary', { period: 'prev_month', isCompared: true })
    : undefined;

/** What the words themselves allow, where a model would find out more. Of a long text that is nothing. */
export const readWithoutModel = (reading: Reading): ParsedIntent | undefined =>
  isTooLong(reading.text) ? undefined : readShort(reading);

const readShort = (reading: Reading): ParsedIntent | undefined =>
  compareMonths(reading) ??
  readVat(reading) ??
  correctionOf(reading) ??
  readDueWork(reading) ??
  readMoney(reading) ??
  readTitledJob(reading) ??
  openStudioInstead(reading) ??
  invoiceTold(reading) ??
  openMoney(reading) ??
  readLastResort(reading);

/** Whatever is named with a day to come is to be done then: an order with all of it that was understood. A pasted paper has many days. */
function readDueWork(reading: Reading): ParsedIntent | undefined {
  const { text, facts } = reading;
  const isOther =
    isAsking(reading) ||
    text.includes('\n') ||
    facts.senses.has('instead') ||
    // 10만원 주고 나머지는 말일, where 서준이 보내 sends somebody
    (facts.amounts.length > 0 && facts.verbs.some((verb) => isOfMoney(verb) && verb.mood !== 'order')) ||
    isToBook(reading);
  return isForLater(reading.text, reading.today) && !isOther ? newEventOf(reading) : undefined;
}

/** VAT is declared for half-years, and in advance for the first quarter of one: 2기 확정, 2기 예정. */
const TAX_TERM = /([12])\s?기(\s?예정)?(?![가-힣])/;

/** It is paid by half-years: in January and July for the one that has just ended. */
function taxTermPaidIn(month: string): [from: string, to: string] {
  const [year = '', number = ''] = addMonths(month, -1).split('-');
  return Number(number) > 6 ? [`${year}-07-01`, `${year}-12-31`] : [`${year}-01-01`, `${year}-06-30`];
}

/** 얼마, 알려줘, 신고 자료 뽑아줘; "25일 부가세 자료 준비" is a task. */
const ASKS_VAT =
  /얼마|알려|보여|세액?[는은]?\??$|(?<![가-힣])(?:자료|내역|금액|합계)(?:\s(?:좀\s)?(?:뽑|정리|준비|만들)\S*\s?(?:줘|주세요)\S*)?[.?!~]*$/;
/** 이번 달 부가세 얼마나 나와, 작년 2기 부가세 얼마야 */
function readVat(reading: Reading): ParsedIntent | undefined {
  const { text, party, facts, today } = reading;
  if (!VAT.test(text) || party.name || facts.amounts.length || !ASKS_VAT.test(text) || isTask(reading))
    return undefined;
  const asked = text.replace(TAX_TERM, (_, half, isAdvance) =>
    isAdvance ? `${half * 2 - 1}분기` : `${' 상하'[half]}반기`,
  );
  const [day] = readSentence(asked, reading).factsFor('back').days;
  // 1월 25일까지 낼 부가세: a single day is when it is paid.
  const [startDate, endDate] =
    day && day.from !== day.to ? [day.from, day.to] : taxTermPaidIn(monthOf(day?.to ?? today));
  return intent('query_monthly_summary', { startDate, endDate, isVat: true });
}

/** 간판 비싸대, 좋대: what somebody thinks is nothing to do, where 불이 안 들어온대 is. A reported verb has ㄴ or ㅆ before 대. */
const THINKS = new RegExp('(?<![ᆫᆻ])대(?:요)?[.!~]*$'.normalize('NFD'));

/** 하늘카페 세금계산서 50만원 발행했어: no money has moved. With the goods beside it, it tells of a sale. */
const invoiceTold = (reading: Reading) =>
  /^\s*(?:(?:세금\s?)?계산서|현[금찰]\s?영수증)/.test(reading.rest) && !hasInvoice(reading.text)
    ? readInvoice(reading)
    : undefined;

function askedOfParty(reading: Reading): ParsedIntent | undefined {
  const { rest, party } = reading;
  if (!party.isCertain || isTask(reading)) return undefined;
  // 하늘카페에 정중하게 독촉 문구 써줘: the share centre has such texts ready.
  if (/(?:문자|문구|메시지|독촉).*(?:써|작성|만들|보내)/.test(rest) || ASKS_FOR_MONEY.test(rest))
    return shareCentre({ party });
  // 하늘카페 이름 하늘베이커리로 바꿔줘
  const reply = '🏢 거래처 이름은 원장에서 그 거래처의 [✏️ 장부·세금 수정]을 눌러 바꾸실 수 있어요.';
  return /^\s*(?:이름|상호)[을를은]?\s+\S+로\s/.test(rest)
    ? intent('explain_ledger', { vendorName: party.name, isPurchase: false }, reply)
    : undefined;
}

/** 입간판 수리 무상으로 해줌 */
const IS_FREE = /(?<![가-힣])(?:무상|무료|공짜|서비스)(?:으?로)?(?![가-힣])/;

function readLastResort(reading: Reading): ParsedIntent | undefined {
  const { text, rest, facts, party, seesMoney, isVendor } = reading;
  if (isSmallTalk(text)) return sayOnly(SMALL_TALK_REPLY);
  if (facts.amounts.length || CORRECTS.test(text)) return undefined;
  const other = seesMoney === false ? undefined : askedOfParty(reading);
  if (other) return other;
  const isClient = party.isCertain && !isVendor?.(party.name);
  if (!reading.isMessage && (isAsking(reading) || ASKS_BACK.test(text))) {
    if (!party.isCertain || seesMoney === false) return undefined;
    // 하늘카페 간판 얼마에 했지, 도배 끝났나: each of his jobs stands there with its day and price.
    if (isClient && hasProduct(rest)) return intent('query_schedule', { vendorName: party.name });
    const reply = `🔎 그 질문에는 바로 답해 드리지 못하지만, [${party.name}]의 거래와 계산서는 원장에 모두 있습니다.`;
    return intent('explain_ledger', { vendorName: party.name, isPurchase: !isClient }, reply);
  }
  // Of money, nothing is written where everybody reads it: 하늘카페 50 중에 30 들어옴, 하늘카페 간판 고쳐줬어
  const hasCome = facts.verbs.some(
    ({ verb, mood, isNegated, start }) =>
      verb === 'receive' &&
      mood === 'done' &&
      !isNegated &&
      // 스티커 잘 받았어요: a customer who writes so has got his goods.
      !(reading.isMessage && text.startsWith('받', start)),
  );
  const isWorkDone = isClient && asWork(text) !== text && !IS_FREE.test(text);
  if (party.isCertain && seesMoney !== false && (hasCome || isWorkDone))
    return intent(
      'create_ledger_entry',
      { ledgerEntry: { vendorName: party.name }, missing: 'amount' },
      askFor(party.name),
    );
  // 한길조명 모듈 150개로 바꿔줘: how many were bought stands in a voucher.
  const isCount = facts.quantities.length > 0 && facts.verbs.some(({ verb }) => verb === 'correct');
  const bills = isCount && party.isCertain && seesMoney !== false ? billsOffered('', party.name) : [];
  if (bills[0])
    return intent(
      'explain_ledger',
      { vendorName: party.name, isPurchase: !isClient, bills },
      '📒 장부에 등록한 거래의 수량은 그 전표를 열어 고쳐 주세요.',
    );
  // An order that no rule has read is none that the assistant could carry out.
  const isOrder = !reading.isMessage && (facts.senses.has('order') || facts.verbs.at(-1)?.mood === 'order');
  if (hasCome || isOrder || !/\S\s+\S/.test(text)) return undefined;
  // 새말슈퍼 간판 불 안들어온대 낼 3시 가봐야됨: a note reminds nobody at 3.
  const { days, times } = reading.factsFor('ahead');
  const isAppointment =
    (IS_VISIT.test(text) && !days[1]) ||
    (days.length === 1 && (days[0]!.from > reading.today || times.some(({ isRough }) => !isRough)));
  // Trouble with a client's sign is work to come: 미소치과 간판 불이 안 들어온대.
  const isTrouble = party.isCertain && hasProduct(rest) && !THINKS.test(text.normalize('NFD'));
  // 오늘 3시 시트 붙이러 감, said in the morning
  const isAhead = times.some(({ from, isRough }) => !isRough && from > formatTimeHM(now()));
  const hasBeen = new RegExp(IN_PAST).test(text) || (TELLS.test(text) && !isAhead);
  if ((isAppointment || isTrouble) && !hasBeen)
    return newEventOf({ ...reading, facts: reading.factsFor('ahead') });
  // What is to be done or kept in mind: 갈바 5장 주문해야 돼, 사다리차 예약, 박사장 010-1234-5678.
  const isNote =
    party.isCertain ||
    hasProduct(text) ||
    facts.spans.some((span) => span.kind === 'code' || (isWord(span) && isSupply(span.text))) ||
    facts.verbs.some(({ mood, isNegated }) => mood === 'coming' && !isNegated);
  return isNote
    ? intent('create_memo', { title: text }, '📌 잊지 않으시도록 공용 포스트잇에 적어 둘까요?')
    : undefined;
}
