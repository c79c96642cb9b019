/** Orders about events of the calendar: delete, complete, move and create. */

import { INSTALLS, NO_SALE } from '../../books/titles/priced-parts';
import { addDays } from '../../core/values/dates';
import { intent, type ParsedIntent } from '../intent';
import { AMOUNT_WORDS, countAmounts } from './amounts';
import {
  COMING_DAY,
  DATE_WORDS,
  parseKoreanDateFromText,
  parseKoreanTimeFromText,
  TIME_WORDS,
} from './dates';
import { countAndSum, VAT_WORDS, vatModeOf } from './ledger-orders';
import { parseSpan } from './ranges';
import { isOffCalendar, OPENS_WINDOW, type Reading } from './reading';
import { anyOf, blankOut, endsWith, showName, squeeze } from './words';

const WORK = anyOf('시공, 납품, 미팅, 방문, 설치, 실측, 상담, 철거, 회의');
/** What else stands in a calendar. To make an event of such a word, the order must name the calendar or a day. */
const OTHER_WORK = anyOf('점검, 수리, 시안, 디자인, 제작, 출력, 휴가, 약속');
const ENDS_IN_WORK = new RegExp(`(?:${WORK.source}|${OTHER_WORK.source}|회식|집합|출발)[.!]*$`);
/** A day or a time to which something is moved: 4시로 바꿔줘, 모레로 미뤄. */
const MOVED_TO = new RegExp(
  `(?:${DATE_WORDS.source}|${TIME_WORDS.source})\\s*(?:으로|로)\\s*(?:옮|미뤄|변경|바꿔|이동|연기)`,
);
const POLITE = '해 줘, 해줘, 해, 줘';

/** Words of an order, to be cut out of what the event is called. Particles go only from the end of a word. */
const orderWords = (list: string, particles = '') =>
  new RegExp(
    `(?:${anyOf(list).source})[.!?]*${particles && `|(?:${anyOf(particles).source})(?=\\s|$)`}`,
    'g',
  );

const hasDate = (text: string) => text.search(DATE_WORDS) >= 0;

/** What the event is called: the words that are left, or the party. */
function keywordOf({ rest, party }: Reading, words: RegExp): string {
  const left = squeeze(blankOut(rest, DATE_WORDS, words).replace(/[.,!?]+/g, ' '));
  return squeeze(showName(left, party.said)) || party.name;
}

const targetOf = (reading: Reading, words: RegExp) => ({
  keyword: keywordOf(reading, words),
  vendorName: reading.party.name,
  isLastCreated: reading.text.includes('방금'),
});

const dateIfNamed = ({ rest, today }: Reading) => (hasDate(rest) ? parseKoreanDateFromText(rest, today) : '');

/** Whether the sentence can be about an event that stands in the calendar. */
const isAboutEvent = ({ text, rest, isLedgerOnlyRequest }: Reading) =>
  !isLedgerOnlyRequest &&
  !anyOf('기억, 메모리, 포스트잇, 메모').test(text) &&
  [WORK, OTHER_WORK, anyOf('일정, 스케줄'), MOVED_TO].some((cue) => cue.test(rest));

const DELETES = endsWith('삭제, 지워, 취소', POLITE);
const DELETE_WORDS = orderWords(
  '방금, 아까, 등록한, 잡은, 잡아둔, 추가한, 일정, 스케줄, 삭제해줘, 삭제해, 삭제, 지워줘, 지워, 취소해줘, 취소해, 취소',
  '좀',
);

const NO_JOB =
  /매출|매입|미수|미지급|외상|선금|선입|입금|수금|지급|거래|원장|장부|견적|명세|계산서|메모|포스트잇|기억|예약|발송|\d\s*원|만\s*원/;

export function readDeleteOrder(reading: Reading): ParsedIntent | undefined {
  const { text } = reading;
  // 행복약국 썬팅 취소
  const isPartysJob = reading.party.name !== '' && !NO_JOB.test(reading.rest);
  if (!(isAboutEvent(reading) || isPartysJob) || !DELETES.test(text)) return undefined;
  if (/예약\s*발송|완료\s*(?:처리\s*)?취소/.test(text)) return undefined;
  return intent('delete_event', { date: dateIfNamed(reading), ...targetOf(reading, DELETE_WORDS) });
}

/** An order, or a report at the end of the sentence: 완료 처리해줘, 실측 끝났어, 시공 완료. */
const COMPLETES =
  /(?:완료|끝났|마감|체크)\s*(?:처리|표시|로\s*바꿔|해\s*줘|해|됐어|취소)|(?:완료|끝)\s*(?:(?:했|됐|되었|났|냈)(?:어요?|음|다|습니다)|함|됨|남|냄)?[.!]*$/;
/** 아직 안 끝났어 */
const IS_OPEN = /(?<![가-힣])(?:안|못|덜)\s*(?:끝|완료)|완료\s*(?:안|못)/;
const COMPLETE_WORDS = orderWords(
  '방금, 아까, 등록한, 잡은, 일정, 스케줄, 미완료, 완료, 끝났어, 끝냈어, 체크, 처리해줘, 처리해, 처리, 표시해줘, 표시, 바꿔줘, 취소, 해줘',
  '으로, 로, 해, 좀, 했어요, 했어, 했음, 했습니다, 됐어, 됐음, 됨, 함, 끝났음, 끝났습니다, 끝남, 끝냄, 끝, 요',
);

export function readCompleteOrder(reading: Reading): ParsedIntent | undefined {
  const { text } = reading;
  // "Is it done?" must not mark it as done.
  const isAboutWork = isAboutEvent(reading) || (reading.party.name !== '' && !reading.isLedgerOnlyRequest);
  if (!isAboutWork || !COMPLETES.test(text) || text.endsWith('?') || IS_OPEN.test(text)) return undefined;
  if (anyOf('미수, 외상, 수금, 입금, 지급, 결제, 납부, 계산서, 포스트잇, 메모').test(text)) return undefined;
  return intent('update_event', {
    mode: 'complete',
    date: dateIfNamed(reading),
    isDone: !anyOf('미완료, 취소, 해제').test(text),
    ...targetOf(reading, COMPLETE_WORDS),
  });
}

const MOVES = endsWith('옮겨, 미뤄, 변경, 바꿔, 이동, 연기', POLITE);
/** Showing the schedule in answer would look as if it had been changed. */
export const isEventOrder = (text: string) => DELETES.test(text) || MOVES.test(text);
const MOVE_WORDS = orderWords(
  '방금, 아까, 등록한, 잡은, 일정, 스케줄, 옮겨줘, 옮겨, 미뤄줘, 미뤄, 변경해줘, 변경해, 변경, 바꿔줘, 바꿔, 이동해줘, 이동, ' +
    '연기해줘, 연기',
  '으로, 로, 에서, 에, 를, 을, 좀',
);

/** "내일 시공 3시로" names the day on which the job stands, "시공 내일 3시로" the one to which it moves. */
const TARGET_DAY = new RegExp(
  `(?:${DATE_WORDS.source})\\s*에?\\s*(?:${TIME_WORDS.source})?\\s*(?:으로|로)?\\s*(?:옮|미뤄|변경|바꿔|이동|연기)`,
);

const ASKS_FOR_OTHER_TIME = /시간[을만]?\s*(?:좀\s*)?(?:변경|바꿔|옮겨|이동)/;

export function readMoveOrder(reading: Reading): ParsedIntent | undefined {
  const { text, rest, today } = reading;
  if (!isAboutEvent(reading) || !MOVES.test(text)) return undefined;
  // "내일 시공 시간 바꿔줘" doesn't say to which time, and tomorrow is the day on which the job stands.
  if (ASKS_FOR_OTHER_TIME.test(rest) && rest.search(TIME_WORDS) < 0) return undefined;
  // 3일 뒤로 미뤄줘 counts from the job's own day, and 다음주로 names none.
  if (/(?:(?:일|주)\s*(?:뒤|후)로?|(?:[주달월]|주말)로)\s*\S+$/.test(rest)) return undefined;
  const dates = (rest.match(DATE_WORDS) ?? []).map((words) =>
    parseKoreanDateFromText(words, today, COMING_DAY),
  );
  // 3시에서 4시로
  const newTime = parseKoreanTimeFromText(rest.match(TIME_WORDS)?.at(-1) ?? '');
  if (!dates.length && !newTime) return undefined;
  const keepsDay = dates.length === 1 && newTime !== '' && !TARGET_DAY.test(rest);
  const withoutTime = { ...reading, rest: blankOut(rest, DATE_WORDS, TIME_WORDS) };
  return intent('update_event', {
    mode: 'reschedule',
    date: dates.length > 1 || keepsDay ? dates[0]! : '',
    newDate: keepsDay ? '' : (dates.at(-1) ?? ''),
    newTime,
    ...targetOf(withoutTime, MOVE_WORDS),
  });
}

const ADDS = '잡아, 등록, 추가, 넣어, 올려, 만들어';
const ENDS_IN_ADDING = endsWith('등록, 추가, 잡아, 넣어, 올려', POLITE);
const ADD_VERB = '(?:잡아|넣어|올려|만들어|등록|추가|기록)(?:\\s*해)?(?:\\s*(?:줘|주세요))?\\s*[.!?]*$';
const CALENDAR_AND_VERB = new RegExp(`(?:달력|캘린더|일정|스케줄)(?:에|으로|로)?\\s*${ADD_VERB}`);
const LAST_PARTICLE =
  /\s*(?:달력에|캘린더에|일정으로|일정에|스케줄로|스케줄에|미수로|외상으로|완납으로|(?<=\s)(?:에|으로|로))$/;

function isNewEvent({
  text,
  rest,
  isExplicitScheduleCreate,
  isLedgerOnlyRequest,
  isQuoteDraftRequest,
}: Reading): boolean {
  if (isExplicitScheduleCreate) return true;
  if (isLedgerOnlyRequest || isQuoteDraftRequest || isOffCalendar(text)) return false;
  if (anyOf('포스트잇, 메모에, 메모로, 매출, 매입, 외상, 사진').test(text) || OPENS_WINDOW.test(text))
    return false;
  if (WORK.test(text) && anyOf(ADDS).test(text)) return true;
  // 하늘카페 금요일 3시 미팅
  if (hasDate(rest) && rest.search(TIME_WORDS) >= 0 && ENDS_IN_WORK.test(text)) return true;
  const hasTime = /(?:오전|오후|새벽|아침|저녁|밤)\s*\d{1,2}\s*시|\d:\d{2}/.test(rest);
  return (hasDate(rest) || hasTime) && ENDS_IN_ADDING.test(text);
}

const AMOUNT = AMOUNT_WORDS.map(({ source }) => source).join('|');
const PARTS = '계약금|선금|선입금|착수금|중도금|잔금';
/** 계약금 20만원 is not what the job costs. */
const PART_OF_PRICE = new RegExp(`(?:${PARTS})\\s*(?:${AMOUNT})`, 'gi');
const PRICE = new RegExp(
  `(${PART_OF_PRICE.source})|(?:(?<=\\s)각각?\\s*)?(?:${AMOUNT})(?:으로|에|씩|짜리|정도?)?`,
  'gi',
);

/** 다음 주에, 1월 중순: a time without its day. */
const SPAN =
  /(?<!\S)(?:(?:다다음|다음|이번)\s*[주달]|(?:내년\s*)?\d{1,2}\s*월)\s*(?:초순?|중순?|하순|쯤|안|내|[첫둘셋넷]째\s*주)?(?:에|으로|로)?(?=\s)/;

function titleOf({ rest, party }: Reading, hasPrice: boolean): string {
  const withoutDays = blankOut(
    rest,
    new RegExp(
      `(?:${DATE_WORDS.source})(?:날|에|까지|으로|로|\\s*전에|\\s*전까지)*(?=\\s|$|[^가-힣])|${DATE_WORDS.source}`,
      'g',
    ),
    new RegExp(`(?:${TIME_WORDS.source})(?:에서?|으로|로|부터|까지|쯤)?(?=\\s|$)|${TIME_WORDS.source}`, 'g'),
    ...(hasDate(rest) ? [] : [SPAN]),
  );
  const withoutFacts = hasPrice
    ? blankOut(withoutDays, VAT_WORDS).replace(PRICE, (_, part?: string) => part ?? ' ')
    : withoutDays;
  const withoutOrder = squeeze(withoutFacts.replace(/(?<!\S)(?:[~.,]|\(\s*\))(?!\S)/g, ' '))
    .replace(CALENDAR_AND_VERB, '')
    .replace(new RegExp(ADD_VERB), '')
    .trim()
    .replace(LAST_PARTICLE, '');
  const title = squeeze(showName(withoutOrder, party.said));
  return title || (party.name ? `${party.name} 업무` : '새 일정');
}

/** Money that has come for a part, or is still to come, doesn't settle the job. */
const NOT_ALL_PAID = new RegExp(`${PARTS}|예정|미입금|입금\\s*(?:전|대기|요청)`);

function paymentStatusOf(text: string, amount: number): string {
  if (/미수|외상/.test(text)) return 'unpaid';
  if (/완납|입금|결제\s*완료/.test(text) && !NOT_ALL_PAID.test(text)) return 'paid';
  return amount > 0 ? 'unpaid' : 'none';
}

/** A card takes one day only. */
const NEEDS_FORM =
  /매주|매월|매달|매일|격주|일\s*부터.*까지|\d\s*일(?:간(?!판)|\s*동안)|(?<!:\d)\d\s*일?\s*~\s*\d(?!\d*\s*[만천])/;

/** A day on which money is to move is no sale: billing it again would raise what the party owes. */
const isMoneyDay = (rest: string) =>
  (/입금|송금/.test(rest) || NO_SALE.test(blankOut(rest, PART_OF_PRICE))) && !WORK.test(rest);

/** What a vendor delivers is no sale either, nor is what a quote says or 30~40만원. */
const isNoSale = ({ rest, party, isVendor }: Reading) =>
  isMoneyDay(rest) ||
  /\d\s*[~-]\s*\d+\s*[만천]/.test(rest) ||
  (!INSTALLS.test(rest) &&
    (/^(?!.*납품).*견적/.test(rest) || (party.name !== '' && isVendor?.(party.name) === true)));

/** 1,200,000 is money, where a shorter number may be a size. */
function spellOutJob(rest: string): string {
  const text = rest
    .replace(/(?<![^\s₩])(?:\d{3}|\d{1,3},\d{3}),\d{3}(?!\S)/, '$&원')
    .replace(/(이번|다음)\s*주말(?=에|\s)/, '$1 주 토요일')
    .replace(/(?<!\S)주말(?=에|\s)/, '토요일');
  // A staff dinner at 7 is in the evening.
  return text.includes('회식') ? text.replace(/(?<![전후벽침낮녁밤]\s*|\d)(?=[5-9]시)/, '저녁 ') : text;
}

const NTH_WEEK = /[첫둘셋넷]째\s*주/;

/** The day, or where only a week or a month is named the first one that can be meant. */
function dayOf({ rest, today }: Reading): { date: string; isGuess: boolean } {
  const isNamed = hasDate(rest) && !NTH_WEEK.test(rest);
  const span = isNamed ? undefined : parseSpan(blankOut(rest, DATE_WORDS), today);
  if (!span) return { date: parseKoreanDateFromText(rest, today, COMING_DAY), isGuess: false };
  const isWeek = span.dates.length === 7;
  const first = isWeek ? addDays(span.startDate, 1) : span.startDate;
  if (first > today) return { date: first, isGuess: true };
  // In July, a job in January is one of next year.
  const isPastMonth = span.endDate < today && /\d\s*월/.test(rest);
  return { date: isPastMonth ? `${Number(first.slice(0, 4)) + 1}${first.slice(4)}` : today, isGuess: true };
}

export function readNewEvent(said: Reading): ParsedIntent | undefined {
  if (!isNewEvent(said)) return undefined;
  const reading = { ...said, rest: spellOutJob(said.rest) };
  const { text, rest, today, party } = reading;
  const days = new Set(
    rest.match(DATE_WORDS)?.map((words) => parseKoreanDateFromText(words, today, COMING_DAY)),
  );
  if (days.size > 1 || NEEDS_FORM.test(rest)) {
    const reply =
      '🗓️ 반복되거나 여러 날에 걸친 일정은 등록 창에서 정확히 정하실 수 있어요. 창을 열어드립니다!';
    return intent('open_modal', { modalKey: 'new_event' }, reply);
  }
  if (/[,고]\s/.test(rest) && (rest.match(TIME_WORDS) ?? []).length > 1) {
    return intent('none', {}, '📅 일정은 한 번에 한 건씩 등록해 드려요. 한 건씩 나누어 말씀해 주세요!');
  }
  const time = parseKoreanTimeFromText(rest);
  const priced = blankOut(rest, PART_OF_PRICE);
  const amounts = countAmounts(priced);
  const isSale = amounts === 1 && !isNoSale(reading);
  const price = isSale ? countAndSum(priced, priced).amount : 0;
  // What the client owes holds the VAT.
  const amount = vatModeOf(rest) === 'exclusive' ? Math.round(price * 1.1) : price;
  const { date, isGuess } = dayOf(reading);
  const doubts = [
    ...(isGuess ? [`날짜가 정확하지 않아 ${date.slice(5)}로 적었습니다. `] : []),
    ...(amounts > 1 ? ['금액이 여럿이라 제목에만 적었습니다. '] : []),
  ];
  return intent(
    'create_event',
    {
      date,
      startTime: time || '09:00',
      allDay: !time,
      vendorName: party.name,
      title: titleOf(reading, isSale),
      amount,
      paymentStatus: isNoSale(reading) ? 'none' : paymentStatusOf(text, amount),
    },
    `📅 ${doubts.join('')}아래 내용으로 캘린더 일정을 등록할까요?`,
  );
}
