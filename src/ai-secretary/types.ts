/**
 * The assistant's conversation as plain data. The rules write messages, components draw them, and a press on one of
 * their buttons goes to `pressButton` (button-actions.ts).
 */
import type { Whose } from '../books/party/whose';
import type { MoneyKind } from '../books/titles/money';
import type { LessOwedVoucher } from '../books/titles/settled-debt';
import type { Receipt } from '../books/titles/smart-title';
import type { VatMode } from '../core/types';
import type { VatBreakdown } from '../core/values/money';
import type { Tone } from '../ui/classes';
import type { SavedMemory } from './memory/memory';
import type { AiQuoteDraft } from './quotes/draft';

/** The face beside an answer, and in the drawer's header as long as it is the last one. */
export type Mood = 'idle' | 'wink' | 'hero' | 'guide' | 'cal' | 'memo' | 'think';

// ---- text

export interface Span {
  text: string;
  bold?: boolean;
  tone?: Tone;
}
/** Line feeds are line breaks. */
export type RichText = string | readonly (string | Span)[];

// ---- buttons

export type ScreenKey =
  | 'hometax'
  | 'batch_email'
  | 'auto_schedule'
  | 'email_history'
  | 'sales'
  | 'purchase'
  | 'quote'
  | 'giro'
  | 'photo_report'
  | 'new_event'
  | 'ocr'
  | 'users'
  | 'backups'
  | 'settings'
  | 'new_client'
  | 'invite'
  | 'ai_key'
  | 'chat'
  | MenuScreen;

/** Opened as from the program's menu. */
export const MENU_SCREENS = [
  ...(['mesuro', 'design_proof', 'sign_calc', 'designer_hub', 'clients'] as const),
  ...(['manual', 'calendar_pdf', 'route', 'audit', 'email'] as const),
] as const;
type MenuScreen = (typeof MENU_SCREENS)[number];

export type DocType =
  'combined_ledger_statement' | 'consolidated_statement' | 'ledger_detail' | 'payment_request';

/** Of a client's card. */
export interface ContactDetails {
  manager?: string;
  phone?: string;
  location?: string;
}

/** What was said, and whom its name may mean. */
export interface OpenName {
  text: string;
  whose: Whose;
  /** The message that asks. */
  messageId?: string;
  /** The cards that the words correct. */
  cards?: { waiting: WaitingCard | null; ledgerDraft: AiLedgerSpec | null };
}

/**
 * What the buttons do, with their arguments. Where a message has a field `party` and the button names no party, the
 * chosen one is meant.
 */
export interface ButtonActions {
  openScreen: { screen: ScreenKey; party?: string };
  openDocument: { party: string; docType: DocType; month?: string };
  shareDocument: { party?: string; docType: DocType; as: 'pdf' | 'image' };
  remindUnpaid: { party?: string };
  openShareCentre: { party: string };
  openScheduledMail: { party: string };
  /** Opens the client's card to be edited, with these already in it. */
  editClient: { party: string; details: ContactDetails };
  shareCalendar: object;
  copySchedule: { mode: 'day' | 'week' | 'today'; date?: string };
  copyText: { text: string; toast: string };

  openEvent: { id: string };
  addEvent: { date: string };
  showDate: { date: string };
  /** What the user has changed in the card's fields holds over these. */
  commitMemo: { text: string };
  commitEvent: { event: ProposedEvent; otherDate?: string };
  /** Of a card with a memo or an event. */
  cancelCard: object;
  updateEvent: { id: string; order: EventOrder };
  undoUpdate: ChangedEvent;
  askDelete: { id: string };
  deleteEvent: { id: string };
  deleteEvents: { ids: readonly string[] };
  restoreEvents: { ids: readonly string[] };
  changeEvents: { ids: readonly string[]; order: EventOrder };
  undoChanges: { changed: readonly ChangedEvent[] };

  /** Whose name it is, of an order that waits for it. */
  chooseParty: { open: OpenName; party: string };
  /**
   * `kind`: on a card that leaves open what the money is, where each kind has its button. `isForDebt`: offered since the
   * user has named a party that owes money.
   */
  bookEntry: {
    entry: AiLedgerSpec;
    kind?: MoneyKind;
    received?: number;
    cost?: number;
    isRest?: true;
    isForDebt?: boolean;
  };
  dropEntry: { entry: AiLedgerSpec };
  /** The public bill that the money of the entry was for. */
  payBill: { id: string; entry: AiLedgerSpec };
  openVoucher: { id: string; voucher?: LessOwedVoucher };
  switchCalendar: { id: string };
  cancelEntry: { id: string; entry: AiLedgerSpec };
  checkDoubleCosts: { from: string; to: string };

  loadQuote: { id: string };
  saveQuote: object;
  printQuote: object;
  copyQuote: { draft: AiQuoteDraft };
  refillQuote: { draft: AiQuoteDraft };
  undoQuote: object;

  saveMemory: { fact: string; category: string; replaceId: string };
  forgetMemory: { id: string };
  undoMemory: Pick<SavedMemory, 'id' | 'before'>;
  showMemories: object;
  openMemoryPanel: object;

  buyCredit: { provider: 'openai' | 'claude' };
  checkCredit: { provider: 'openai' | 'claude' };
}
export type ButtonAction = {
  [Name in keyof ButtonActions]: { action: Name; args: ButtonActions[Name] };
}[keyof ButtonActions];

export type MessageButton = ButtonAction & {
  label: string;
  /** Main action when left out. `confirm` is green, `kakao` belongs to the messenger, `ghost` is secondary. */
  look?: 'confirm' | 'kakao' | 'ghost' | 'danger';
  /** The label while it works. */
  busyLabel?: string;
};

// ---- blocks of a message, drawn one below the other

export interface Pill {
  text: string;
  tone?: Tone;
}

export interface CardRow {
  text: RichText;
  /** Smaller, in a line of its own below the text. */
  note?: RichText;
  /** At the right end. */
  aside?: RichText;
  /** Before the text: a category. */
  chip?: string;
  buttons?: readonly MessageButton[];
  /** The whole row can be pressed, as an event in a list. */
  press?: ButtonAction;
  tooltip?: string;
  /** Opens a group, such as a day. */
  isHeading?: boolean;
  /** What it showed is gone. */
  isDimmed?: boolean;
}

/** A bordered box. Needs nothing but its rows. */
export interface Card {
  kind: 'card';
  /** Above everything else, side by side. */
  pills?: readonly Pill[];
  /** At the right end of the line with the pills. */
  aside?: RichText;
  title?: RichText;
  rows: readonly CardRow[];
  /** Dashed lines between the rows: a list of things rather than the facts of one. */
  isList?: boolean;
  /** Colours the border. */
  tone?: Tone;
}

/** An input. Its value stands in the message's `values`, and is changed with `editField` (button-actions.ts). */
export interface CardField {
  name: string;
  type: 'text' | 'date' | 'time' | 'select';
  label: string;
  options?: readonly { value: string; label: string }[];
}

export type Block =
  | { kind: 'text'; text: RichText }
  | Card
  /** The sections of the briefing: two columns where there is room. */
  | { kind: 'grid'; cards: readonly Card[] }
  /** Inputs of a confirmation or of a choice, inside a box as the cards. */
  | { kind: 'fields'; title?: RichText; fields: readonly CardField[]; rows?: readonly CardRow[] }
  /** The lines of a drafted quote, amounts right-aligned. `note` stands small below the name. */
  | {
      kind: 'quoteItems';
      items: readonly {
        name: string;
        spec: string;
        note: string;
        qty: number;
        unitPrice: number;
        sum: number;
      }[];
      total: RichText;
    }
  /** On a phone: the call and the way there. */
  | { kind: 'contacts'; phone: string; place: string }
  /** Text to copy: selectable, scrolls when long. */
  | { kind: 'copy'; text: string }
  | { kind: 'buttons'; buttons: readonly MessageButton[] }
  /** One quiet line in the place of buttons that have done their work. */
  | { kind: 'status'; text: RichText; buttons?: readonly MessageButton[] }
  | { kind: 'picture'; dataUrl: string }
  /** While a model works. Elapsed time and bar are drawn from these; the message goes when the answer comes. */
  | { kind: 'progress'; title: string; seconds: number; percent: number; note: string }
  /** A message of a stored conversation, as the markup that it had. It is cleaned where it is drawn. */
  | { kind: 'stored'; html: string };

export interface Message {
  id: string;
  role: 'user' | 'bot';
  mood: Mood;
  blocks: readonly Block[];
  /** What the user has typed or chosen in the message's fields, by their names. */
  values: Readonly<Record<string, string>>;
  /** The button whose work is under way. The others of the message wait. */
  busy?: MessageButton | undefined;
  /** Its buttons have done their work, so its fields only show what they were used with. */
  isClosed?: boolean;
  /** Not stored: it is about this moment. */
  isPassing?: boolean;
  /** From a stored conversation: its buttons and fields do nothing any more. */
  isRestored?: boolean;
  /** Restored, and it waited for an answer or a press when it was stored. */
  wasOpen?: boolean;
}

// ---- what waits for the user's word

export type EntryType = 'sales' | 'purchase' | 'collection' | 'payment' | 'prepaid_in' | 'prepaid_out';

/** An entry of the ledger as it was ordered, complete and checked. */
export interface AiLedgerSpec {
  entryType: EntryType;
  vendorName: string;
  date: string;
  itemName: string;
  spec: string;
  qty: number;
  /** Whole won, as it was said. */
  amount: number;
  /** No sum was said but all that is open, so the amount is the party's balance. */
  paysAll?: boolean;
  vatMode: 'auto' | VatMode;
  paymentStatus: 'unpaid' | 'paid' | 'prepaid';
  /** What has been paid of an unpaid one. */
  paid?: number;
  memo: string;
  paymentMethod: string;
  showOnCalendar: boolean;
  /** Book it without asking. */
  autoExecute: boolean;
  /** The booked entry that this one corrects. */
  editedId?: string;
  /** Read from the text of a bill or a receipt. */
  hasPaper?: boolean;
  /** Its amounts there, some of which may hold no VAT. Another amount or VAT mode takes their place. */
  printed?: VatBreakdown;
  /** A bank's message or list has shown the money on that day. */
  isProven?: boolean;
}

export interface ProposedEvent {
  date: string;
  time: string;
  /** An hour after the start when left out. */
  endTime?: string;
  isAllDay: boolean;
  title: string;
  party: string;
  /** As it was said. */
  amount: number;
  /** What the work costs the firm itself, where the title names it beside the price. */
  cost?: number;
  /** The words name VAT, and `amount` holds it. */
  hasVat?: boolean;
  /** As the words say; without it as the client's prices are meant. */
  vatMode?: VatMode;
  paymentStatus: string;
  /** What has come in of it, where the words name a part. */
  receipt?: Receipt;
  /** Goes into the job's memo. */
  note?: string;
  /** The job that was just entered, and that this one corrects. */
  editedId?: string;
}

/** A job of the calendar or an entry of the books, as its card had it. */
export interface Entered {
  id: string;
  job?: ProposedEvent;
  entry?: AiLedgerSpec;
}

/** What is to become of an event, as it was said. */
export interface EventOrder {
  mode?: string;
  /** From the event's own day: less than 0 is earlier. */
  moveDays?: number;
  moveMinutes?: number;
  isDone?: boolean;
  newDate?: string;
  newTime?: string;
  newTitle?: string;
  newPrice?: number;
}

/** The fields of an event that an order changes. */
export interface EventChange {
  start_date?: string;
  end_date?: string;
  excluded_dates?: string[];
  start_time?: string;
  end_time?: string;
  all_day?: boolean;
  title?: string;
  is_done?: boolean;
}

export interface ChangedEvent {
  id: string;
  before: EventChange;
  after: EventChange;
}

/** The newest card that a typed yes or no answers. */
export interface WaitingCard {
  /** `change`: a question about what stands in the calendar. Only the next words answer it. */
  type: 'memo' | 'event' | 'change';
  messageId: string;
}

export interface AttachedPicture {
  mimeType: string;
  /** Without the head of the data address. */
  base64: string;
  /** A small copy to look at: the conversation keeps it, and every change sends it to the pop-out. */
  dataUrl: string;
  name: string;
}

// ---- what models and later sentences get to know

export interface HistoryLine {
  role: 'user' | 'bot';
  text: string;
}

export interface LastContext {
  lastVendor: string;
  lastDate: string;
  /** Kept for stored conversations. */
  lastAction: string;
}
