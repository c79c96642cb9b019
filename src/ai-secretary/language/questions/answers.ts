/** What answers a question, by the thing that is asked for. */
import { wordsLeft } from '../../../korean/text';
import type { Verb } from '../../../korean/verbs';
import { intent, type ParsedIntent } from '../../intent';
import type { DocType, ScreenKey } from '../../types';
import { monthRange, rangeOf, type ScheduleRange } from '../ranges';
import type { Reading } from '../reading';
import { askedDays, askedPeriod, isOpenToday, monthAsked, type Rule } from './rule';
import { type Thing, thingAsked } from './things';

type Answer = (reading: Reading) => ParsedIntent | undefined;

// ---- the calendar

/** The jobs of these days, of this party, or both. */
export function jobsOf({ party }: Reading, range: ScheduleRange | undefined, whose = party.name) {
  return {
    ...(range && { startDate: range.startDate, endDate: range.endDate }),
    date: range?.dates.length === 1 ? range.startDate : '',
    ...(party.name && { vendorName: party.name, keyword: party.name }),
    label: range ? [whose, range.label].filter(Boolean).join(' · ') : `[${party.name}] 관련 일정`,
  };
}

const jobs: Answer = (reading) => {
  const { party, today } = reading;
  const params = jobsOf(
    reading,
    askedDays(reading) ?? (party.name ? undefined : rangeOf(today, today, today)),
  );
  const reply = party.name ? `[${party.name}] 일정` : params.label;
  return intent('query_schedule', params, `📅 ${reply} 조회 결과입니다.`);
};

// ---- the books

/** How a party stands today. Of other days its ledger tells. */
export function standingOf(reading: Reading, others: readonly string[] = []): ParsedIntent {
  const { name: vendorName } = reading.party;
  if (isOpenToday(reading))
    return intent(
      'query_vendor',
      { vendorName, ...(others.length && { others }) },
      `💰 [${vendorName}] 거래·미수 현황입니다.`,
    );
  return intent(
    'open_modal',
    { modalKey: reading.isVendor?.(vendorName) ? 'purchase' : 'sales', vendorName },
    `📒 [${vendorName}]의 기간별 내역은 원장에서 보실 수 있어요. 바로 열어드립니다.`,
  );
}

/** The sums of the whole firm, of this month where no days are named. */
export function sumsOfFirm(reading: Reading): ParsedIntent {
  const { startDate, endDate } = askedPeriod(reading) ?? monthRange(reading.today, 0);
  return intent('query_monthly_summary', { startDate, endDate });
}

export const owedToFirm = (isOldestFirst = false) =>
  intent('query_top_unpaid', { isOldestFirst }, '🚨 현재 미수금 상위 거래처 현황입니다.');
export const OWED_BY_FIRM = intent('query_top_unpaid', { isPayable: true });

export const PROFIT_OF_JOB = intent(
  'none',
  {},
  '💎 공사 한 건의 순이익은 달력에서 그 일정을 열면 [매출 · 수금 장부]에 나옵니다. 회사 전체는 "이번 달 이익 얼마야"라고 물어보세요.',
);

/** What was sold to a party or bought from it in a month that is over. */
const goodsOf =
  (isSales: boolean): Answer =>
  (reading) => {
    const { party, today, isVendor } = reading;
    const days = askedPeriod(reading);
    if (!party.name) return sumsOfFirm(reading);
    if (!days || days.startDate === monthRange(today, 0).startDate) return standingOf(reading);
    const { startDate, endDate } = days;
    return intent('query_items', {
      isSales: isSales && !isVendor?.(party.name),
      vendorName: party.name,
      ...{ startDate, endDate },
    });
  };

/** What was spent on a client's jobs, or paid to a vendor. */
const costs: Answer = (reading) => {
  const { party, isVendor } = reading;
  if (!party.name) return sumsOfFirm(reading);
  if (isVendor?.(party.name)) return standingOf(reading);
  const days = askedPeriod(reading);
  return intent('query_items', {
    isSales: false,
    site: party.name,
    ...(days && { startDate: days.startDate, endDate: days.endDate }),
  });
};

// ---- windows and papers

export const SCREEN_REPLIES: Partial<Record<ScreenKey, string>> = {
  hometax: '🏛️ 홈택스 전자세금계산서 일괄등록 엑셀(59컬럼) 창을 열어드립니다.',
  email_history: '📊 거래명세표 메일 발송 내역 화면을 열어드립니다.',
  batch_email: '📧 거래명세표 네이버 메일 일괄 발송 창을 열어드립니다.',
  new_event: '➕ 새 일정 등록 창을 바로 열어드립니다.',
  ocr: '📸 명세표·영수증·지로 AI OCR 스캔 화면을 열어드립니다.',
  quote: '🧾 견적서·거래명세서 통합 관리 센터를 열어드립니다.',
  giro: '🏛️ 지로·공과금 통합 관리 창을 열어드립니다.',
  users:
    '👥 직원별 수신 이메일 추가 및 매출·견적 열람권한 설정은 [직원 · 열람권한] 메뉴에서 하실 수 있습니다. 바로 열어드립니다!',
  sales: '📒 매출 · 미수 거래처 원장을 열어드립니다.',
  purchase: '📦 매입 · 미지급 거래처 원장을 열어드립니다.',
  photo_report: '📸 시공 사진대지 보고서 작성 창을 열어드립니다.',
  settings: '⚙️ 설정 화면을 열어드립니다.',
};

const screen =
  (modalKey: ScreenKey): Answer =>
  ({ facts, party }) => {
    const month = monthAsked(facts);
    return intent(
      'open_modal',
      { modalKey, ...(party.name && { vendorName: party.name }), ...(month && { month }) },
      SCREEN_REPLIES[modalKey],
    );
  };
const salesLedger = screen('sales');
const purchaseLedger = screen('purchase');
export const ledgerOf: Answer = (reading) =>
  reading.isVendor?.(reading.party.name) ? purchaseLedger(reading) : salesLedger(reading);

export const paperOf = (reading: Reading, docType: DocType, sum?: number): ParsedIntent => {
  const { facts, party } = reading;
  const month = monthAsked(facts);
  return intent(
    'open_statement',
    { vendorName: party.name, docType, ...(month && { month }), ...(sum && { sum }) },
    party.name && `🧾 [${party.name}] 문서를 바로 열어드립니다.`,
  );
};
/** What a vendor has delivered stands in the ledger; its papers are its own. */
const paper =
  (docType: DocType): Answer =>
  (reading) =>
    reading.isVendor?.(reading.party.name) ? purchaseLedger(reading) : paperOf(reading, docType);

export const quotesFor = (vendorName: string, keyword: string) =>
  intent(
    'query_saved_quotes',
    { keyword, vendorName },
    keyword ? `🧾 [${keyword}] 저장된 견적 조회 결과입니다.` : '🧾 저장된 견적 보관함 최신 목록입니다.',
  );
/** 내일 하늘카페 견적 is an appointment, and 견적서 열어줘 asks for the window. */
const quotes: Answer = (reading) => {
  const { party, text, today } = reading;
  const isAhead = (askedDays(reading)?.startDate ?? today) > today;
  return isAhead || (!party.name && /열어|띄워|창/.test(text))
    ? undefined
    : quotesFor(party.name, party.name);
};

export const shareCentre = ({ party: { name } }: Pick<Reading, 'party'>) =>
  intent(
    'kakao_center',
    { vendorName: name },
    name
      ? `💬 [${name}] 카톡 1초 전송 센터를 열었습니다!`
      : '💬 자주 쓰는 카톡 1초 전송 센터입니다. 거래처를 고르고 바로 전송해 보세요!',
  );

export const NOTES = intent('query_memos', {}, '📌 현재 등록된 공용 포스트잇 메모 목록입니다.');

// ---- by name

/** Nothing where a rule for longer sentences knows better. */
const ANSWERS: Readonly<Record<Thing, Answer>> = {
  jobs,
  // 하늘카페 시공 may name a new job.
  work: (reading) => (reading.party.name ? undefined : jobs(reading)),
  ledgerSheet: (reading) => (reading.party.name ? paper('ledger_detail')(reading) : salesLedger(reading)),
  ledger: ledgerOf,
  salesLedger,
  purchaseLedger,
  owed: (reading) =>
    reading.party.name ? standingOf(reading) : isOpenToday(reading) ? owedToFirm() : sumsOfFirm(reading),
  // Asked before a customer: the firm's list would show him what others owe.
  rest: (reading) =>
    reading.party.name ? standingOf(reading) : reading.lastVendor ? undefined : owedToFirm(),
  payable: (reading) => (reading.party.name ? standingOf(reading) : OWED_BY_FIRM),
  sales: goodsOf(true),
  purchases: goodsOf(false),
  receipts: (reading) => (reading.party.name ? standingOf(reading) : sumsOfFirm(reading)),
  costs,
  profit(reading) {
    if (!reading.party.name) return sumsOfFirm(reading);
    // What is left of a client's money is what the client still has to pay.
    return /남은\s?돈/.test(reading.text) ? standingOf(reading) : PROFIT_OF_JOB;
  },
  settlement: (reading) => (reading.party.name ? standingOf(reading) : sumsOfFirm(reading)),
  message: shareCentre,
  statement: paper('consolidated_statement'),
  bill: paper('payment_request'),
  quotes,
  notes: ({ party, facts }) => (party.name || facts.days.length ? undefined : NOTES),
  taxInvoices: screen('hometax'),
  sentMails: screen('email_history'),
  bills: screen('giro'),
  photoReport: screen('photo_report'),
  staff: screen('users'),
  settings: screen('settings'),
};

const MOVES: readonly Verb[] = ['receive', 'pay'];
const NOBODY = { name: '', said: '', branch: '', isCertain: false, isNamed: false, isSite: false };

/** 오늘 할 일, 하늘카페 원장 보여줘: every word names the thing, its day or its party, or asks for it. */
export const askedByName: Rule = (reading) => {
  const { text, facts } = reading;
  const last = facts.verbs.at(-1);
  // 하늘카페 입금 tells of money. 오늘 입금 and 하늘카페 입금 확인 ask for it.
  const isTold =
    facts.parties.length > 0 &&
    last?.mood === 'noun' &&
    MOVES.includes(last.verb) &&
    last.end === text.length;
  // 하늘카페 일정 내일로 moves it.
  const isMove = facts.days.some(({ start, end }) => /로$/.test(text.slice(start, end)));
  if (isTold || isMove || facts.amounts.length || facts.days.length > 1) return undefined;
  // A word of the question may begin a party's name, too.
  for (const parties of [facts.parties.filter(({ isCertain }) => isCertain), facts.parties]) {
    const thing =
      parties.length < 2 ? thingAsked(wordsLeft(text, [...parties, ...facts.days]).trim()) : undefined;
    if (thing) return ANSWERS[thing](parties[0] ? reading : { ...reading, party: NOBODY });
  }
  return undefined;
};
