/** What a sentence asks for. The rules make these records, and so does a model, whose answer is outside input. */

import type { Whose } from '../books/party/whose';
import type { MoneyOption } from '../books/titles/money';
import type { LessOwedVoucher } from '../books/titles/settled-debt';
import type { Receipt } from '../books/titles/smart-title';
import type { VatMode } from '../core/types';
import { today } from '../core/values/dates';
import { isRecord } from '../core/values/json';
import { plainText as text } from '../core/values/text';
import { readDay, readTime, readWon } from './language/values';
import type { ContactDetails, DocType, EventOrder, ScreenKey } from './types';

export interface MemoryToSave {
  fact: string;
  category: string;
  replaceId: string;
  /** The model found it worth keeping, and the user didn't ask for it: a button saves it. */
  isOffer?: boolean;
}

/** A ledger entry as a sentence or a model names it, before it is checked. */
type LedgerRequest = Record<string, unknown>;

/** Which event of the calendar is meant. */
export interface WantedEvent {
  date?: string;
  /** The last day, where events of several days are meant. */
  endDate?: string;
  keyword?: string;
  vendorName?: string;
  eventId?: string;
  isLastCreated?: boolean;
  /** The day on which it was entered, whatever day it stands on: 어제 넣은 거. */
  enteredOn?: string;
  /** Only what the calendar shows, and no entry of the books. */
  isOnCalendar?: boolean;
  /** Also entries of the books that the calendar doesn't show. */
  isInBooks?: boolean;
  /** Only the day's jobs before noon, or after it. */
  partOfDay?: 'morning' | 'afternoon';
  /** Every event that fits, and not the one that fits best. */
  isAll?: boolean;
  /** Only what has this sum. */
  sum?: number;
}

interface NewJob {
  title: string;
  recurrence?: string;
  startDate?: string;
  endDate?: string | undefined;
  startTime?: string;
  endTime?: string;
  allDay?: boolean;
}

/**
 * Which job of the calendar a price may be for: of one without a price, or, where it is told as the price of something
 * known, of any. With a day or a time, only an unpriced one of that day.
 */
export type MayPrice = 'unpriced' | 'any' | 'thatDay';

interface Params {
  back_up: object;
  boss_briefing: object;
  create_ledger_entry: {
    ledgerEntry: LedgerRequest;
    /** What the words lack, whatever was spoken of before. */
    missing?: 'party' | 'amount';
    /** Several known parties of whom the words may tell. */
    whose?: Whose | undefined;
    /** What the money may be, the likeliest first, where only the user can say so. */
    options?: readonly MoneyOption[];
  };
  /** Money has come or gone, and no sum was said. `isAll`: 완납, 잔금 받았어. */
  settle_party: {
    vendorName: string;
    isAll: boolean;
    /** What it comes to by the words: 간판값 반 들어왔어. */
    amount?: number;
    date?: string;
    paymentMethod?: string;
    /** What the party is by the user's words. */
    role?: 'payer' | 'payee';
  };
  /** An order that the ledger's own screen must carry out. */
  /** `bills`: those that the user may mean, each with a button. `voucher`: a return or a loss that the form can begin with. */
  explain_ledger: {
    vendorName: string;
    isPurchase: boolean;
    bills?: readonly { id: string; name: string }[];
    voucher?: LessOwedVoucher;
  };
  /** `isOffer`: nobody asked for a quote, so the studio's form stays as it is. */
  draft_quote: { quoteDraft: Record<string, unknown>; isOffer?: boolean };
  /** `job`: what the form of a new event begins with. */
  open_modal: { modalKey: ScreenKey | ''; vendorName?: string; month?: string; job?: NewJob };
  open_modal_tip: { modalKey: ScreenKey; btnLabel: string };
  kakao_center: { vendorName?: string };
  open_schedule: { vendorName?: string };
  /** Of this month, unless another is named: `YYYY-MM`. `sum`: what the client is to be asked for, where the order says so. */
  open_statement: { vendorName?: string; docType?: DocType; month?: string; sum?: number };
  query_saved_quotes: { keyword?: string; vendorName?: string };
  /**
   * `others`: 하늘카페랑 바다카페 미수. `place`: whose job was called by its place, as in 래미안 공사비. With days, what was billed
   * and paid on them.
   */
  query_vendor: {
    vendorName?: string;
    others?: readonly string[];
    place?: string;
    startDate?: string;
    endDate?: string;
  };
  /** The largest debts first, or those that are open for the longest time; what clients owe, or the firm itself. */
  query_top_unpaid: { isOldestFirst?: boolean; isPayable?: boolean; isAll?: boolean };
  /** A month, or the days from one to another. `isCompared`: this month's, too. */
  query_monthly_summary: {
    period?: string;
    startDate?: string;
    endDate?: string;
    isVat?: boolean;
    isCompared?: boolean;
  };
  /** What was sold or bought; without days, whenever it was. */
  query_items: {
    isSales: boolean;
    startDate?: string;
    endDate?: string;
    thing?: string;
    vendorName?: string;
    /** For whose job it was bought, as its title or one of its lines says. */
    site?: string;
    /** The site is called by its place or its work, and not by its client. */
    isPlace?: boolean;
    /** 현금 or 카드 */
    method?: string;
  };
  /** `told`: what is to go onto the client's card. */
  query_contact: { vendorName?: string; told?: ContactDetails };
  query_memos: object;
  query_schedule: {
    date?: string;
    startDate?: string;
    endDate?: string;
    period?: string;
    label?: string;
    keyword?: string;
    vendorName?: string;
    /** Only what isn't done. */
    isOpen?: boolean;
    /** Only the jobs of this member of the firm. */
    person?: string;
    /** 내일 누가 나가: each job with who does it. */
    isWho?: boolean;
    /** 어제 실측 치수 뭐였지: each job with its memo. */
    hasNotes?: boolean;
    /** Without purchases and payments, which the calendar shows on their days, too. */
    isJobs?: boolean;
    /** "내일 하늘카페 시공" asks for a job, or orders it when there is none. */
    otherwise?: IntentOf<'create_event'>;
  };
  /** The schedule as a message for the messenger. */
  copy_schedule: { startDate: string; endDate: string };
  create_memo: { title: string };
  /**
   * `isOrdered`: the user's own words ordered it, so that it needs no question. `week`: 수요일로 옮겨줘 means the
   * Wednesday nearest to the job's own day, 미뤄줘 one after it and 당겨줘 one before. `otherwise`: the job that the words name, where the calendar has none of them.
   */
  update_event: WantedEvent &
    EventOrder & {
      isOrdered?: boolean;
      week?: 'after' | 'before' | 'nearest';
      otherwise?: IntentOf<'create_event'>;
    };
  /** `otherwise`: 간판 지워줘 may order work on the sign as well. */
  delete_event: WantedEvent & { otherwise?: IntentOf<'create_event'> };
  create_event: {
    whose?: Whose | undefined;
    date?: string;
    startTime?: string;
    endTime?: string;
    title?: string;
    vendorName?: string;
    amount?: number;
    hasVat?: boolean;
    vatMode?: VatMode;
    paymentStatus?: string;
    receipt?: Receipt;
    mayPrice?: MayPrice;
    /** 44만원에서 40만원으로: what it was to cost before. */
    priceBefore?: number | undefined;
    /** Goes into the job's memo. */
    note?: string;
    /** The other day that may be meant: 28일 시공 완료, two days before the 28th. */
    otherDate?: string | undefined;
    editedId?: string;
  };
  list_memories: object;
  delete_memory: { memoryId?: string; keyword?: string };
  save_memory: Partial<MemoryToSave>;
  none: { copyText?: string; vendorName?: string; date?: string };
}
export type ActionName = keyof Params;

export type ParsedIntent = {
  [Name in ActionName]: {
    action: Name;
    params: Params[Name];
    /** Plain text. Often empty: the action then has words of its own. */
    reply: string;
    /** A fact that comes along with any answer. */
    memory?: MemoryToSave;
  };
}[ActionName];
export type IntentOf<Name extends ActionName> = Extract<ParsedIntent, { action: Name }>;

export const intent = <Name extends ActionName>(action: Name, params: Params[Name], reply = '') =>
  ({ action, params, reply }) as IntentOf<Name>;
/** The assistant answers, and does nothing. */
export const sayOnly = (reply: string) => intent('none', {}, reply);

// ---- a model's answer

/** The values that a model gave, each in its right form; what it left out or can't be read is left out. */
function reader(given: Record<string, unknown>) {
  const some = <Key extends string, Value>(key: Key, value: Value | '' | 0 | undefined) =>
    (value === '' || value === 0 || value === undefined ? {} : { [key]: value }) as { [K in Key]?: Value };
  return {
    text: <Key extends string>(key: Key) => some(key, text(given[key])),
    day: <Key extends string>(key: Key) => some(key, readDay(text(given[key]), today(), 'around')),
    time: <Key extends string>(key: Key) => some(key, readTime(text(given[key]))),
    won: <Key extends string>(key: Key) => some(key, readWon(given[key])),
    flag: <Key extends string>(key: Key) =>
      some(key, typeof given[key] === 'boolean' ? (given[key] as boolean) : undefined),
  };
}
type Reader = ReturnType<typeof reader>;

const target = ({ text, day }: Reader): WantedEvent => ({
  ...text('eventId'),
  ...day('date'),
  ...text('keyword'),
  ...text('vendorName'),
});
const party = ({ text }: Reader) => text('vendorName');

/** The tips and the ledger's refusals are the program's own texts, so no model has them. */
type ModelAction = Exclude<
  ActionName,
  | 'open_modal_tip'
  | 'back_up'
  | 'copy_schedule'
  | 'explain_ledger'
  | 'settle_party'
  | 'create_ledger_entry'
  | 'draft_quote'
  | 'query_items'
>;
const READERS: { [Name in ModelAction]: (read: Reader) => Params[Name] } = {
  boss_briefing: () => ({}),
  open_modal: (read) => ({ modalKey: (read.text('modalKey').modalKey ?? '') as ScreenKey, ...party(read) }),
  kakao_center: party,
  open_schedule: party,
  open_statement: (read) => ({ ...party(read), ...(read.text('docType') as { docType?: DocType }) }),
  query_saved_quotes: (read) => ({ ...read.text('keyword'), ...party(read) }),
  query_vendor: party,
  query_top_unpaid: () => ({}),
  query_monthly_summary: (read) => ({
    ...read.text('period'),
    ...read.day('startDate'),
    ...read.day('endDate'),
  }),
  query_contact: party,
  query_memos: () => ({}),
  query_schedule: (read) => ({
    ...read.day('date'),
    ...read.day('startDate'),
    ...read.day('endDate'),
    ...read.text('period'),
    ...read.text('label'),
    ...read.text('keyword'),
    ...party(read),
  }),
  create_memo: (read) => ({ title: read.text('title').title ?? '' }),
  update_event: (read) => ({
    ...target(read),
    ...read.text('mode'),
    ...read.day('newDate'),
    ...read.time('newTime'),
    ...read.text('newTitle'),
    ...read.flag('isDone'),
  }),
  delete_event: (read) => target(read),
  create_event: (read) => ({
    ...read.day('date'),
    ...read.time('startTime'),
    ...read.text('title'),
    ...party(read),
    ...read.won('amount'),
    ...read.text('paymentStatus'),
  }),
  list_memories: () => ({}),
  delete_memory: (read) => ({ ...read.text('memoryId'), ...read.text('keyword') }),
  save_memory: (read) => {
    const { fact = read.text('title').title } = read.text('fact');
    return { ...(fact && { fact }), ...read.text('category'), ...read.text('replaceId') };
  },
  none: (read) => ({ ...read.text('copyText'), ...party(read), ...read.day('date') }),
};
const isModelAction = (name: unknown): name is ModelAction =>
  typeof name === 'string' && Object.hasOwn(READERS, name);

function readMemory(value: unknown): MemoryToSave | undefined {
  if (!isRecord(value) || !text(value['fact'])) return undefined;
  return {
    fact: text(value['fact']),
    category: text(value['category']),
    replaceId: text(value['replaceId']),
  };
}

/** A model's answer with the fields that its action has; an unknown action does nothing. */
export function readModelIntent(data: Record<string, unknown>): ParsedIntent {
  const given = isRecord(data['params']) ? data['params'] : {};
  const record = (key: string) => [given[key], data[key]].find(isRecord);
  const reply = text(data['reply']);
  const saveMemory = readMemory(given['saveMemory'] ?? data['saveMemory']);
  const memory = saveMemory && { memory: saveMemory };
  const name = data['action'];
  // Some name the entry or the quote and forget the action.
  const ledgerEntry = record('ledgerEntry');
  const quoteDraft = record('quoteDraft');
  if (name === 'draft_quote' || (name === 'none' && quoteDraft))
    return { ...intent('draft_quote', { quoteDraft: quoteDraft ?? given }, reply), ...memory };
  if (name === 'create_ledger_entry' || (name === 'none' && ledgerEntry))
    // No model changes what is booked.
    return {
      ...intent('create_ledger_entry', { ledgerEntry: { ...(ledgerEntry ?? given), editedId: '' } }, reply),
      ...memory,
    };
  const action = isModelAction(name) ? name : 'none';
  return { action, params: READERS[action](reader(given)), reply, ...memory } as ParsedIntent;
}
