/** The event that words make: ordered, or named as its title would name it. */

import { daysOfJob, firstDayOf, isInTitle } from '../../../books/titles/appointment';
import { withDiscount } from '../../../books/titles/discount';
import { certainMoney, moneyOptions, priceIn } from '../../../books/titles/money';
import { daysToRemind } from '../../../books/titles/money-to-come';
import { hasProduct, isNoSale, namesGoods } from '../../../books/titles/priced-parts';
import type { PricedTitle } from '../../../books/titles/smart-title';
import { clientOfTitle, withoutNames } from '../../../books/titles/title-client';
import { unsaidSum } from '../../../books/titles/unsaid-sum';
import { spokenDay } from '../../../core/values/dates';
import { withToParticle } from '../../../core/values/hangul';
import { formatWon, withVat } from '../../../core/values/money';
import { orderInMessage, withoutTalk } from '../../../korean/chat';
import type { DaySpan } from '../../../korean/days';
import { IN_PAST } from '../../../korean/looking';
import { hasSum } from '../../../korean/money/amounts';
import { isAppointment } from '../../../korean/own-verbs';
import type { Span } from '../../../korean/span';
import { collapseSpaces, withoutSpans, wordsLeft } from '../../../korean/text';
import { PART } from '../../../korean/times';
import { likelihood } from '../../../korean/usage/usage';
import { findVerbs, isOfMoney, type VerbSpan } from '../../../korean/verbs';
import { intent, type ParsedIntent } from '../../intent';
import { type Facts, hasSense, isUnread, isVerb, isWord, OF_BOOKS, type Sense } from '../facts';
import { paymentOf, tellsOfMoney } from '../ledger/kinds';
import { isAsking, isCalendarOrder, MAY_ASK, OPENS_WINDOW, type Reading, readSentence } from '../reading';
import { asItem } from '../work-done';
import { CHANGES, isFollowed, isOrdered, isWork, ONE_EVENT_AT_A_TIME } from './which-event';

function factsOfJob({ facts }: Reading): Facts {
  // Beside an exact time, a part of the day names the occasion: the 점심 of "12시 하늘카페 사장님이랑 점심".
  const exact = facts.times.filter(({ isRough }) => !isRough);
  const times = exact.length ? exact : facts.times;
  return { ...facts, times };
}

const tellsOfPayment = ({ verbs }: Facts) => verbs.some((verb) => isOfMoney(verb) && verb.mood === 'done');

function isNewEvent(reading: Reading, facts: Facts): boolean {
  const { text, today } = reading;
  const { senses, verbs, days, times, spans } = facts;
  if (OPENS_WINDOW.test(text)) return false;
  if (isCalendarOrder(reading.facts)) return true;
  if (reading.isQuoteDraftRequest) return false;
  // 14일에 주차비 2만원 쓴 거 적어줘, 어제 그 집 30만원 적어줘: money, and nothing to be done.
  const namesJob = verbs.some(isWork) || namesGoods(withoutNames(wordsLeft(text, facts.amounts)));
  if (facts.amounts.length && (!namesJob || likelihood('income', text) < 0.1)) return false;
  if (hasSense(facts, 'sale', 'purchase', 'credit', 'order', 'book', 'offCalendar')) return false;
  // Notes, photos and prices are no jobs: 하늘카페 시공 사진 올려줘.
  if (/포스트잇|메모에|메모로|사진|얼마/.test(text)) return false;
  // 하늘카페 지난달 미수금 80만원 등록해줘: a debt belongs into the books.
  if (senses.has('debt') && reading.facts.amounts.length) return false;
  const last = verbs.at(-1);
  // 어제 하늘카페 30만원 넣었더라 tells of money.
  const adds = isOrdered(last) && last.verb === 'add' && !(last.mood === 'done' && tellsOfMoney(reading));
  if (adds && (verbs.some(isWork) || days.length || times.some(({ isRough }) => !isRough))) return true;
  // Work behind its day and time needs no order: 하늘카페 금요일 3시 미팅. Nor does 월요일 2시 최부장 수금, which names no sum.
  const end = spans.at(-1);
  const isErrand = (verb: VerbSpan) =>
    isOfMoney(verb) && verb.mood === 'noun' && !facts.amounts[0] && days.some(({ from }) => from > today);
  const isJob = end !== undefined && isVerb(end) && (isWork(end) || isErrand(end));
  // 오늘 3시에 호출벨 봐달래. Of 내일 10시 도배 있어, the calendar may know already.
  const isAhead = () =>
    !facts.amounts[0] &&
    // 나머지 오늘 아침에 다 들어왔어
    !tellsOfPayment(facts) &&
    !/있\S*$/.test(text) &&
    days.some(({ to }) => to >= today) &&
    !isAsking(reading) &&
    likelihood('ahead', text) > 0.9;
  return days.length > 0 && times.length > 0 && (isJob || isAhead()) && !text.endsWith('?');
}

/** 매주월수금, 매일아침; but 매일신문 is a name. */
const REPEATS = new RegExp(`(?<![가-힣])(?:매주|매월|매달|격주|매일(?=$|[^가-힣]|마다|에|${PART}))`);
const RECURRENCES: Record<string, string> = {
  매주: 'weekly',
  매월: 'monthly',
  매달: 'monthly',
  매일: 'daily',
};

/** What multiplies a price, and has to stay beside it: 5만원*2, 2장 5만원 씩. */
const COUNTS = /^(?:씩|각|[*x×])$/;

/** That it is to be remembered is the order itself. */
const NOT_TO_FORGET = /(?<=\S)\s(?:잊|까먹|깜[빡박]하?)지\s?(?:말|마|않)\S*(?:\s것)?$/;

/** What the job is called; with `isPrice`, also what its price is counted by. */
function titleOf(reading: Reading, facts: Facts, cut: readonly Span[], isPrice = false): string {
  const { text, party } = reading;
  const order = facts.verbs.at(-1);
  // 간판 달러 가기
  const isOrder = order?.verb === 'add' && order.mood !== 'done' && order.mood !== 'coming';
  // 일정표 보드, 달력 거치대: there it names the goods.
  const isOfGoods = (span: Facts['spans'][number]) =>
    text.slice(span.start, span.end) !== '일정' && isUnread(facts.spans[facts.spans.indexOf(span) + 1]);
  const calendar = facts.spans.filter(
    (span) =>
      isWord(span) &&
      ((span.sense === 'calendar' && !isOfGoods(span)) ||
        (span.sense === 'filler' &&
          !(isPrice && COUNTS.test(span.text)) &&
          span.start > (facts.amounts[0]?.start ?? text.length))),
  );
  const days = facts.days.filter((day) => !isInTitle(text, day));
  const gone = [...days, ...facts.times, ...cut, ...calendar, ...(isOrder ? [order] : [])];
  const left = withoutSpans(text, gone).replace(/[\uE000\s]+/g, ' ');
  // 사장님이 "메뉴판 스티커 좀 붙여주세요" 하셔서: the work is what was asked for.
  // But "문을 닫아주세요" 스티커 has these words on it.
  const [, before = '', wish, behind = ''] =
    /^(.*?)["“]([^"”]*\s[^"”]*[주줘][^\s"”]{0,4})["”](.*)/.exec(left) ?? [];
  const said = wish && !hasProduct(behind) ? `${party.name || before.trim()} ${orderInMessage(wish)}` : left;
  const title = said
    // What joined the rest to its day, its price or the order: 이번 주 | 안에, 2장에 | 5만원, 실측 좀 | 잡아줘
    .replace(/^\s*(?:중에|안에|이따가?)\s|(?<!\S)(?:[~.,]|\(\s*\)|으?로|[을를]|이?고)(?!\S)|(?<!\S)@/g, ' ')
    .replace(/(?:(?<!\S)에|(?<=\d[개장대])에|좀|(?<!\S)(?:다\s)?해서)(?!\S)/g, ' ')
    .replace(/\s+/g, ' ')
    .replace(/[\s.!?,]+$/, '')
    // 부가세 신고 잊지 말기
    .replace(NOT_TO_FORGET, '')
    // Nor is it part of the title that it was agreed or asked for: 간판 하기로 했어, 실측 잡았어, 메뉴판 하나 더 해달래.
    .replace(/\s해\s?달[래라]\S*/, '')
    // 필름 시공 하기로 | 작업해
    .replace(/\s하기로(\s.*)$/, (_, when: string) =>
      hasProduct(when) || when.split(' ').some(isAppointment) ? when : '',
    )
    .replace(
      /(?:\s*(?:하기로|해\s?(?:주|드리)기로?|(?<!\S)[받가]기로)|(?<=기)로(?=\s?[했함됐]|$)|\s잡[았혔])\S*(?:\s[했함됐하정확]\S*)?$/,
      '',
    )
    .trim();
  // 14일 | 시공이고 | 65만원이요. With a price, the title is printed as the item: 간판 고쳐줬어 is 간판 수리.
  return (
    withoutTalk(facts.amounts.length ? asItem(title) : title).replace(/(?<=\s[가-힣]{2,})이고$/, '') ||
    (party.name ? `${party.name} 업무` : '새 일정')
  );
}

/** The day, or where only a week or a month is named the first one that can be meant. */
function dayOf(
  [day]: readonly DaySpan[],
  today: string,
): { date: string; doubt: string; otherDate?: string | undefined } {
  if (!day) return { date: today, doubt: '날짜 말씀이 없어 오늘로 적었습니다.' };
  const { from, otherDay: otherDate } = day;
  if (from === day.to)
    return {
      date: from,
      doubt: otherDate
        ? `${withToParticle(from.slice(5))} 적었습니다. ${spokenDay(otherDate)}이면 그 버튼을 눌러 주세요.`
        : '',
      otherDate,
    };
  const date = firstDayOf(day, today);
  return { date, doubt: `날짜가 정확하지 않아 ${withToParticle(date.slice(5))} 적었습니다.` };
}

const PLEASE = /(?<=\s)해\s?(?:줘요?|주세요|주라)[.!~]*$/;

/** 철판값 30만원 미리 넣었어 물건은 담주에 온대: it tells of money that has moved, whatever day stands there. */
export const isToBook = ({ text, facts }: Reading): boolean =>
  facts.amounts.length === 1 &&
  !facts.senses.has('calendar') &&
  likelihood('booked', text) > 0.9 &&
  !priceIn(text).hasPrice;

export function readNewEvent(typed: Reading): ParsedIntent | undefined {
  const { text, facts } = typed;
  if (isToBook(typed)) return undefined;
  const isJob = facts.verbs.some(isWork) || hasProduct(text);
  const isOther = facts.senses.has('calendar') || facts.senses.has('paper');
  // 금요일 미소치과 간판 설치 해줘: what is to be done on a day is put on the calendar.
  const isDue = PLEASE.test(text) && facts.days.length > 0 && isJob && !isOther;
  const reading = isDue ? readSentence(text.replace(PLEASE, '등록해줘'), typed) : typed;
  return isNewEvent(reading, factsOfJob(reading)) ? newEventOf(reading) : undefined;
}

/** 금요일에 100만원 넣어준대, 월요일에 50만원 보내야 돼: no money has moved, so the calendar reminds of it, and the books know nothing. */
export function reminderOf(reading: Reading): ParsedIntent {
  const facts = factsOfJob(reading);
  const days = daysOfJob(reading.text, facts.days, reading.today);
  const later = daysToRemind(days, reading.today);
  const { date, doubt } = dayOf(later[0] ? later : days, reading.today);
  const orders = facts.verbs.filter(({ verb, mood }) => verb === 'add' && mood === 'order');
  const said = collapseSpaces(wordsLeft(reading.text, [...facts.days, ...orders]));
  // 간판값 10일에 준대: what is open of it is to be remembered, too.
  const sum = facts.amounts[0] ? undefined : unsaidSum(said, reading.party.name);
  const { start = said.length } = findVerbs(said).findLast(isOfMoney) ?? {};
  const title = sum ? collapseSpaces(`${said.slice(0, start)} ${formatWon(sum)} ${said.slice(start)}`) : said;
  const reply = '📅 아직 오가지 않은 돈이라 장부에는 적지 않고, 잊지 않으시도록 달력에만 적어 둡니다.';
  return intent(
    'create_event',
    { date, title, vendorName: reading.party.name, amount: 0 },
    [reply, doubt].filter(Boolean).join(' '),
  );
}

/** The price of a job that was spoken of before: 공사 480만원이야, 480만원입니다. */
const TELLS_PRICE = /[원만천]\s?(?:이야|이에요|예요|이래|입니다|임|으로\s?(?:했|정했|하기로)\S*)[.!~]*$/;

const WITH_FORM =
  '🗓️ 반복되거나 여러 날에 걸친 일정은 등록 창에서 정확히 정하실 수 있어요. 말씀하신 내용으로 창을 열어드립니다!';
/** Work that is repeated, or goes on for days, is set in the job's form. */
function inForm(reading: Reading, facts: Facts, days: readonly DaySpan[], often = ''): ParsedIntent {
  const [time] = facts.times;
  const recurrence = RECURRENCES[often];
  const [startDate] = days.map(({ from }) => from).sort();
  const endDate = days
    .map(({ to }) => to)
    .sort()
    .at(-1);
  const title = titleOf(reading, facts, []);
  // The form reads the price there: 전부 320만원이에요.
  const [sum] = facts.amounts.length === 1 && !hasSum(title) ? facts.amounts : [];
  const job = {
    title: sum ? `${title} ${formatWon(sum.value)}` : title,
    ...(recurrence && { recurrence }),
    ...(startDate && { startDate, endDate }),
    ...(time &&
      !time.isRough && { startTime: time.from, ...(time.to !== time.from && { endTime: time.to }) }),
  };
  return intent('open_modal', { modalKey: 'new_event', job }, WITH_FORM);
}

/** A title leaves out words that tell whose money it is. */
function priceOfTitle({ text }: Reading, title: string, client: string) {
  const price = priceIn(text, client);
  return price.hasPrice ? price : priceIn(title, client);
}

/** The job's price as its form reads the same words, and else what the money most likely is, for the card to show. */
function priceOf(reading: Reading, facts: Facts, client: string, date: string, known?: PricedTitle) {
  const read = known ?? priceOfTitle(reading, titleOf(reading, facts, [], true), client);
  if (read.hasPrice) {
    const { rawSupplySum: sum, vatHint: vatMode } = read;
    const { isUnclear: _, ...payment } = paymentOf(read, date > reading.today);
    // What the client owes holds the VAT.
    const amount = vatMode === 'exclusive' ? withVat(sum) : sum;
    return { price: { amount, ...(vatMode && { hasVat: true, vatMode }), ...payment }, note: '' };
  }
  // 간판 옮겨달라함 80만 부가세별도
  const { amounts, days, times } = facts;
  // 간판 230, but not 30~40만원
  const isShort = !amounts[0] && !/\d\s?[천만원]/.test(reading.text);
  const options =
    amounts.length === 1 || isShort ? moneyOptions(wordsLeft(reading.text, [...days, ...times]), client) : [];
  const likeliest = certainMoney(reading.text, options) ?? options[0];
  return likeliest?.kind === 'billed'
    ? {
        price: {
          amount: likeliest.sum,
          hasVat: true,
          vatMode: 'inclusive' as const,
          paymentStatus: 'unpaid',
        },
        note: '금액은 분명하지 않아 받을 돈으로 적었습니다.',
      }
    : {
        price: { amount: 0, paymentStatus: 'none' },
        note: amounts[0] && !isNoSale(reading.text) ? '금액은 분명하지 않아 제목에만 적었습니다.' : '',
      };
}

/** The job that the words name, whether they order it or not. `known`: what a note's money is. */
export function newEventOf(said: Reading, known?: PricedTitle): ParsedIntent {
  // 매월 25일: the first one is on the next 25th.
  const [often] = REPEATS.exec(said.text) ?? [];
  const reading = often ? readSentence(said.text.replace(often, ''), said) : said;
  const facts = factsOfJob(reading);
  const { text, today } = reading;
  const { times, amounts } = facts;
  // 작년 현수막 또 해달래, 4월 10일 납품: when the earlier one was isn't when this one is.
  const days = daysOfJob(
    text,
    facts.days.filter(({ to, isRough }) => !isRough || to >= today),
    today,
  );
  const isPeriod = days.some(({ from, to, isRough }) => from !== to && !isRough);
  const isSeveralDays = new Set(days.map(({ from }) => from)).size > 1;
  // Several steps, which no one card holds: 취소하고 다시 잡아줘; 16일 철거하고 17일 시공.
  const isTold = TELLS.test(wordsLeft(text, amounts).trim());
  const isSeveralSteps = facts.verbs.some(
    (verb) =>
      isFollowed(text, verb) &&
      // 간판 불 나간 거 고쳐주고 왔어: that was work.
      ((CHANGES.includes(verb.verb) && !isTold) || (verb.verb === 'work' && isSeveralDays)),
  );
  if (isSeveralSteps || (times.length > 1 && !isPeriod && !isSeveralDays)) return ONE_EVENT_AT_A_TIME;
  if (isSeveralDays || isPeriod || often) return inForm(reading, facts, days, often);
  // 하늘카페 끝나고 | 옆집 시트지: in the title, the name would make it their job.
  const jobBefore = facts.parties.flatMap((party) => {
    const [behind] = /^\s?끝나고/.exec(text.slice(party.end)) ?? [];
    return behind ? { ...party, end: party.end + behind.length } : [];
  });
  // 하늘카페랑 미소치과 실측: for whom, only the card can say.
  const isForTwo =
    new Set(facts.parties.filter(({ isCertain }) => isCertain).map(({ name }) => name)).size > 1 ||
    jobBefore.length > 0;
  const party = isForTwo ? '' : reading.party.name;
  const { date, doubt, otherDate } = dayOf(days, today);
  const { price, note } = priceOf(reading, facts, party, date, known);
  const prices = amounts.filter(({ role }) => role !== 'deposit' && role !== 'balance');
  const owed = amounts.filter(({ role }) => role === 'balance');
  // 시공 50만원 외상으로, 미수로: all of the price is owed. The 1000 of "명함 1000 2만원 외상" is none.
  const isAllOwed = prices.every(({ isBare, value }) => isBare && owed[0] && value < owed[0].value);
  const [cost, other] = isAllOwed ? owed : prices;
  // The card has fields for these. But 미수금 안내 현수막 5만원 is the job's own name.
  const besidePrice = facts.spans.filter(
    (span) =>
      span.kind === 'vat' ||
      (isWord(span) &&
        ['credit', 'debt'].includes(span.sense ?? '') &&
        (span.text.endsWith('로') || span.start >= (cost?.end ?? 0))),
  );
  const priced = cost && price.amount && !other ? [cost, ...besidePrice] : [];
  const title = titleOf(reading, facts, [...priced, ...jobBefore]);
  const client = party || isForTwo || !price.amount ? { name: party } : clientOfTitle(title, '');
  const isPartyOpen = price.amount > 0 && reading.seesMoney !== false && !client.name;
  const doubts = [doubt, isPartyOpen && '누구에게 받을 금액인지 거래처를 말씀해 주세요.', note].filter(
    Boolean,
  );
  const [time] = times;
  return intent(
    'create_event',
    {
      ...{ date, otherDate },
      ...(time?.from && { startTime: time.from }),
      ...(time && time.to !== time.from && { endTime: time.to }),
      vendorName: client.name,
      ...('open' in client && { whose: client.open }),
      title,
      ...(price.amount > 0 && {
        mayPrice: days.length || time ? 'thatDay' : TELLS_PRICE.test(text) ? 'any' : 'unpriced',
      }),
      ...price,
      ...(said.moneyToCome && { note: said.moneyToCome }),
    },
    `📅 ${doubts.map((text) => `${text} `).join('')}아래 내용으로 캘린더 일정을 등록할까요?`,
  );
}

// ---- no order, but a job as its title would name it: 하늘카페 현수막 3만원, 담주 월욜 간판 달기

const NO_JOB: readonly Sense[] = [
  ...OF_BOOKS,
  ...(['question', 'order', 'paper', 'instead', 'mistake', 'paid', 'partial'] as const),
];
const JOB_VERBS: readonly VerbSpan['verb'][] = ['work', 'finish', 'sell', 'buy', 'add'];

export const TELLS = new RegExp(
  `(?<!(?:기로|야)\\s?)(?:${IN_PAST}\\S*|[줌음됨남감옴네]|(?<![포명]|견적서?\\s?보관)함|[준한된]대|달래|더라(?:[고구]요?)?)[.!~]*$`,
);

/** What a model would find out: whether the words that name a job are to be put on the calendar. */
export function readTitledJob(reading: Reading): ParsedIntent | undefined {
  const facts = factsOfJob(reading);
  const { verbs, days, times, spans } = facts;
  // "아니 4시로" and "그중에 10만원은 미소치과꺼" are about what was said before.
  if (isAsking(reading) || /^(?:아니|아냐|ㄴㄴ|말고|그\s?중|나머지)/.test(reading.text)) return undefined;
  const title = titleOf(reading, facts, []);
  const isOther = verbs.some(({ verb, isNegated }) => isNegated || !JOB_VERBS.includes(verb));
  if (isOther || isToBook(reading) || reading.isAnalyticalOrCreative || hasSense(facts, ...NO_JOB))
    return undefined;
  const hasGoods = spans.some(
    (span) => isVerb(span) || (isUnread(span) && !/^(?:더|또|다시|추가로)$/.test(span.text)),
  );
  const isNamed = hasGoods || spans.some(({ kind }) => kind === 'party');
  if (MAY_ASK.test(title) || REPORTS.test(title)) return undefined;
  // 수고했어 오늘, 어제 갔다왔지, 간판값 30만원 떼였어: it tells of what has been, and of money that isn't known.
  const isTold = TELLS.test(title) || TELLS.test(reading.text);
  // 아침에 기름 넣었어 | 8만원
  const isDone = isTold || TELLS.test(wordsLeft(reading.text, facts.amounts).trim());
  const isPlanned =
    (times.length > 0 && !isDone) ||
    days.some(
      ({ from, to, isRough }) => from > reading.today || (!isTold && to >= reading.today && !isRough),
    );
  if (isNamed && isPlanned) return newEventOf(reading);
  if (isTold || !hasGoods) return undefined;
  // Without anybody or anything that the firm sells, it may be a cost: 장갑 5만원.
  if (!reading.party.name && !hasProduct(title)) return undefined;
  const hasPrice = (text: string) => priceOfTitle(reading, text, reading.party.name).hasPrice;
  if (hasPrice(titleOf(reading, facts, [], true))) return newEventOf(reading);
  // 메뉴판 44만원에서 40만원으로 해주기로 함: the job may stand in the books with its first price.
  const lowered = withDiscount(reading.text);
  const job = lowered && hasPrice(lowered.title) && newEventOf(readSentence(lowered.title, reading));
  return job && job.action === 'create_event'
    ? { ...job, params: { ...job.params, priceBefore: lowered.before } }
    : undefined;
}

/** 300만원 달라고 해, 비싸다고 하네: what somebody says or is to be told is no job. */
const REPORTS = /[가-힣](?:[라다냐]고\s?(?:[해했함하그]\S*)?|(?<![원만천])(?:이야|이에요|입니다))[.!~]*$/;
