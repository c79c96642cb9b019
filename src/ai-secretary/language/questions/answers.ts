/** What answers a question, by the thing that is asked for. */
import { wordsLeft } from '../../../korean/text';
import { intent, type ParsedIntent } from '../../intent';
import type { DocType, ScreenKey } from '../../types';
import type { Reading } from '../reading';
import { askedDays, askedPeriod, isOpenToday, monthAround, monthAsked, type Rule } from './rule';
import { type Thing, thingAsked } from './things';

type Answer = (reading: Reading) => ParsedIntent | undefined;

// ---- the calendar

const jobs: Answer = (reading) => {
  const { party, today } = reading;
  const days = askedDays(reading) ?? (!party.name && { startDate: today, endDate: today });
  return intent('query_schedule', { ...days, vendorName: party.name });
};

// ---- the books

/** How a party stands today. Of other days its ledger tells. */
export function standingOf(reading: Reading): ParsedIntent {
  const { name: vendorName } = reading.party;
  const others = reading.facts.parties.flatMap(({ name, isCertain }) =>
    isCertain && name !== vendorName ? name : [],
  );
  if (isOpenToday(reading)) return intent('query_vendor', { vendorName, others });
  return intent(
    'open_modal',
    { modalKey: reading.isVendor?.(vendorName) ? 'purchase' : 'sales', vendorName },
    `📒 [${vendorName}]의 기간별 내역은 원장에서 보실 수 있어요. 바로 열어드립니다.`,
  );
}

/** The sums of the whole firm, of this month where no days are named. */
export const sumsOfFirm = (reading: Reading) =>
  intent('query_monthly_summary', askedPeriod(reading) ?? monthAround(reading.today));

export const owedToFirm = (isOldestFirst = false) => intent('query_top_unpaid', { isOldestFirst });
export const OWED_BY_FIRM = intent('query_top_unpaid', { isPayable: true });

export const PROFIT_OF_JOB = intent(
  'none',
  {},
  '💎 공사 한 건의 순이익은 달력에서 그 일정을 열면 [매출 · 수금 장부]에 나옵니다. 회사 전체는 "이번 달 이익 얼마야"라고 물어보세요.',
);

const BANK_BALANCE = intent(
  'none',
  {},
  '🏦 통장 잔액은 은행에서만 확인하실 수 있습니다. 장부에 적힌 들어온 돈과 나간 돈은 "이번 달 정산"이라고 물어보세요.',
);

/** What was sold to a party or bought from it in a month that is over. */
const goodsOf =
  (isSales: boolean): Answer =>
  (reading) => {
    const { party, today, isVendor } = reading;
    const days = askedPeriod(reading);
    if (!party.name) return sumsOfFirm(reading);
    if (!days || days.startDate === monthAround(today).startDate) return standingOf(reading);
    return intent('query_items', {
      isSales: isSales && !isVendor?.(party.name),
      vendorName: party.name,
      ...days,
    });
  };

/** What was spent on a client's jobs, or paid to a vendor. */
const costs: Answer = (reading) => {
  const { party, isVendor } = reading;
  if (!party.name) return sumsOfFirm(reading);
  if (isVendor?.(party.name)) return standingOf(reading);
  return intent('query_items', { isSales: false, site: party.name, ...askedPeriod(reading) });
};

// ---- windows and papers

export const screen =
  (modalKey: ScreenKey): Answer =>
  ({ facts, party }) => {
    const month = monthAsked(facts);
    return intent('open_modal', { modalKey, vendorName: party.name, ...(month && { month }) });
  };
const salesLedger = screen('sales');
const purchaseLedger = screen('purchase');
export const ledgerOf: Answer = (reading) =>
  reading.isVendor?.(reading.party.name) ? purchaseLedger(reading) : salesLedger(reading);

/** A paper is of one month. What a vendor has delivered stands in the ledger. */
export const paper =
  (docType: DocType): Answer =>
  (reading) => {
    const { facts, party, isVendor } = reading;
    const month = monthAsked(facts);
    if (isVendor?.(party.name) || (facts.days.length && !month)) return ledgerOf(reading);
    const [sum] = facts.amounts;
    return intent('open_statement', {
      vendorName: party.name,
      docType,
      ...(month && { month }),
      ...(sum && { sum: sum.value }),
    });
  };

/** 내일 하늘카페 견적 is an appointment, and 견적서 열어줘 asks for the window. */
const quotes: Answer = (reading) => {
  const { party, text, today } = reading;
  const isAhead = (askedDays(reading)?.startDate ?? today) > today;
  return isAhead || (!party.name && /열어|띄워|창/.test(text))
    ? undefined
    : intent('query_saved_quotes', { vendorName: party.name });
};

export const shareCentre = ({ party }: Pick<Reading, 'party'>) =>
  intent('kakao_center', { vendorName: party.name });

export const NOTES = intent('query_memos', {});

// ---- by name

const standingOr =
  (ofFirm: Answer): Answer =>
  (reading) =>
    reading.party.name ? standingOf(reading) : ofFirm(reading);

/** Nothing where a rule for longer sentences knows better. */
const ANSWERS: Readonly<Record<Thing, Answer>> = {
  jobs,
  // 하늘카페 시공 may name a new job.
  work: (reading) => (reading.party.name ? undefined : jobs(reading)),
  ledgerSheet: (reading) => (reading.party.name ? paper('ledger_detail')(reading) : salesLedger(reading)),
  ledger: ledgerOf,
  salesLedger,
  purchaseLedger,
  owed: standingOr((reading) => (isOpenToday(reading) ? owedToFirm() : sumsOfFirm(reading))),
  rest: standingOr(() => owedToFirm()),
  payable: standingOr(() => OWED_BY_FIRM),
  sales: goodsOf(true),
  purchases: goodsOf(false),
  receipts: standingOr(sumsOfFirm),
  costs,
  profit(reading) {
    if (!reading.party.name) return sumsOfFirm(reading);
    // What is left of a client's money is what the client still has to pay.
    return /남은\s?돈/.test(reading.text) ? standingOf(reading) : PROFIT_OF_JOB;
  },
  settlement: standingOr(sumsOfFirm),
  bankBalance: () => BANK_BALANCE,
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
  where: ({ party }) => (party.name ? intent('query_contact', { vendorName: party.name }) : undefined),
  standing(reading) {
    const { text, party, facts } = reading;
    // 아크릴 얼마야 is no question about 대한아크릴, and 24일 하늘카페 is a job.
    const isMeant = text === party.said || (party.isNamed && !facts.days.length);
    return party.name && isMeant ? standingOf(reading) : undefined;
  },
};

/** 오늘 할 일, 하늘카페 원장 보여줘: every word names the thing, its day or its party, or asks for it. */
export const askedByName: Rule = (reading) => {
  const { text, facts } = reading;
  const last = facts.verbs.at(-1);
  // 하늘카페 입금 tells of money. 오늘 입금 and 하늘카페 입금 확인 ask for it.
  const isTold =
    facts.parties.length > 0 &&
    last?.mood === 'noun' &&
    ['receive', 'pay'].includes(last.verb) &&
    last.end === text.length;
  // 하늘카페 일정 내일로 moves it.
  const isMove = facts.days.some(({ start, end }) => /로$/.test(text.slice(start, end)));
  if (isTold || isMove || facts.amounts.length || facts.days.length > 1) return undefined;
  // A word of the question may begin a party's name, too.
  for (const parties of [facts.parties.filter(({ isCertain }) => isCertain), facts.parties]) {
    const thing =
      parties.length < 2 ? thingAsked(wordsLeft(text, [...parties, ...facts.days]).trim()) : undefined;
    if (thing)
      return ANSWERS[thing](parties[0] ? reading : { ...reading, party: { ...reading.party, name: '' } });
  }
  return undefined;
};
