/**
 * Records of a workspace, as they are in `state`, in the saved store and (without the sync marks) in the
 * cloud.
 */

/** What every synchronised row carries. */
export interface Row {
  id: string;
  workspace_id?: string;
  created_at?: string;
  updated_at?: string;
  is_deleted?: boolean;
  /**
   * Set while the cloud has not taken this version of the row. The value names the version: a change made
   * while a push runs gets a new one, and only the push of exactly that version clears it.
   */
  _pendingSync?: number;
  /** While pending: the cloud's version that this device's changes are based on. */
  _base?: Row;
  /** While pending: the versions sent or broadcast since. Others may have built on them. */
  _sent?: Row[];
  /** Made by the program for an empty workspace; it goes when the workspace turns out to have rows. */
  _isSeed?: true;
}

export type Role = 'admin' | 'manager' | 'staff' | 'viewer';

export interface WorkspaceUser extends Row {
  name: string;
  email?: string;
  pin_code?: string;
  role: Role;
  department?: string;
  color?: string;
  morning_mail_enabled?: boolean;
  morning_mail_time?: string;
  pre_alert_mail_enabled?: boolean;
  is_active?: boolean;
  /** On this device only; never leaves it. */
  can_view_finance?: boolean;
}

export interface Subtask {
  text: string;
  done: boolean;
}

export interface QuoteItem {
  name: string;
  spec?: string;
  /** Missing means 1; the empty text is a field that the user has emptied. */
  qty?: number | '';
  /** With VAT in an inclusive document, without it in an exclusive one; the empty text is no price yet. */
  unitPrice?: number | '';
  note?: string;
  /** The price without VAT, not rounded, where it is known: see `pricedInMode`. */
  supplyPrice?: number;
  /** What the ledger booked for this line. Where present it holds over quantity × unit price. */
  supply?: number;
  tax?: number;
  total?: number;
  /** One price was agreed on for several rows, and another of them holds it. */
  isIncluded?: boolean;
}

export interface QuoteAttachment {
  id: string;
  name: string;
  type?: string;
  ext?: string;
  size?: number;
  dataUrl?: string;
  localPath?: string;
}

/** One line with its price, wherever it is read, written or printed. */
export interface PricedLine {
  name: string;
  spec: string;
  qty: number;
  unitPrice: number;
  note: string;
}

/** The amount includes VAT, VAT is added on top of it, or there is none. */
export type VatMode = 'inclusive' | 'exclusive' | 'none';

export interface QuoteData {
  items: readonly QuoteItem[];
  files: readonly QuoteAttachment[];
  memo: string;
  vatMode?: VatMode;
  /** The program has put the VAT on top, as of a job whose proof is an invoice: it says nothing of the client's next prices. */
  isVatProposed?: boolean;
  /** The work is given for free, whatever its rows come to. Counts as long as the job has no amount. */
  isFree?: boolean;
  theme?: string;
  clientManager?: string;
  clientBizNo?: string;
  clientEmail?: string;
  clientBizType?: string;
  /** Which expiry dates of the installed sign are tracked. */
  permitAsTrack?: string;
  /** Whom a job's title names in place of its client, as long as nobody has said who is right. */
  otherClient?: string;
  /** The sum in the title isn't this job's. Who has said so isn't asked again. */
  isMoneyElsewhere?: boolean;
  /** Which of the event's pictures are cards of design proofs, by `pictureKey`. */
  proofCards?: readonly string[];
  /** A stage or follow-up of another job: a price in the title that it inherited is booked there. */
  isFollowOn?: boolean;
  supplyAmount?: number;
  vatAmount?: number;
  showOnCalendar?: boolean;
  isSalesStatement?: boolean;
  isPurchaseStatement?: boolean;
  isCollectionVoucher?: boolean;
  isPaymentVoucher?: boolean;
  isSavedQuoteVault?: boolean;
  /** A saved quote that was kept by itself when it went out, while nobody had said whose its client's name is. */
  isClientOpen?: boolean | undefined;
  isGiroBill?: boolean;
  [key: string]: unknown;
}

/** The cloud gives null for what was left out of a row, so a default in a parameter or pattern doesn't stand in for it. */
export interface CalendarEvent extends Row {
  title: string;
  description?: string;
  /** "shared", or anything else for a personal event. */
  scope?: string;
  category?: string;
  color?: string;
  start_date: string;
  end_date?: string;
  start_time?: string;
  end_time?: string;
  all_day?: boolean;
  owner_id?: string | null;
  owner_name?: string;
  attendees?: string[];
  recurrence_type?: string;
  recurrence_interval?: number;
  recurrence_days?: (number | string)[];
  recurrence_until?: string | null;
  excluded_dates?: string[];
  alert_minutes_before?: number[];
  email_alert_enabled?: boolean;
  pc_alert_enabled?: boolean;
  is_done?: boolean | null;
  is_starred?: boolean | null;
  show_dday?: boolean | null;
  location?: string | null;
  contact_phone?: string | null;
  client_name?: string | null;
  /** What the customer owes, VAT inside. */
  amount?: number | null;
  payment_status?: string | null;
  work_folder?: string | null;
  subtasks?: Subtask[] | null;
  image_data?: string | null;
  paid_amount?: number | null;
  expense_amount?: number | null;
  tax_invoice_status?: string | null;
  payment_method?: string | null;
  /** True when its prices were entered without VAT; `amount` holds the VAT all the same. */
  vat_included?: boolean | null;
  paid_at?: string | null;
  quote_data?: QuoteData | string | null;
  /** Copies of the quote data's client fields; they stay on the device that wrote them. */
  client_manager?: string;
  client_biz_no?: string;
  client_email?: string;
  client_biz_type?: string;
}

export interface Memo extends Row {
  /**
   * "work" or "personal" post-its, "chat" and "dm" messages, "supplier_cfg", "statement_letter", "firm_lists" and
   * "ai_memory" settings, what an administrator has told the assistant ("admin_memory"), a "permit_site" in the register of permits, a member's "put_away" mark of a note, and what
   * waits: "money_warning", or a deleted "client_card".
   */
  scope: string;
  title?: string;
  content?: string;
  owner_id?: string | null;
  owner_name?: string;
  color?: string;
  is_pinned?: boolean;
  is_done?: boolean;
  image_data?: string;
  deleted_at?: string | null;
  custom_width?: number;
  [key: string]: unknown;
}

/**
 * What a client's card stores, all of it text. A new field begins here: the compiler and the tests ask for its other
 * places.
 */
export const CLIENT_COLUMNS = [
  'client_name',
  'manager_name',
  'contact_phone',
  'email',
  'biz_number',
  'location',
  'grade',
  'memo',
  'work_folder',
] as const;
export type ClientColumn = (typeof CLIENT_COLUMNS)[number];

export interface ClientRecord extends Row, Partial<Record<ClientColumn, string>> {
  name?: string;
  [key: string]: unknown;
}

export interface EmailLog extends Row {
  /** A key is mailed once, however many rows or devices carry it. */
  dedupe_key?: string;
  mail_type?: string;
  recipient_user_id?: string | null;
  recipient_name?: string;
  recipient_email?: string;
  subject?: string;
  body_html?: string;
  event_id?: string | null;
  /** The day that the mail concerns. */
  target_date?: string;
  status?: 'pending' | 'sending' | 'sent' | 'failed';
  attempt_count?: number;
  max_attempts?: number;
  next_retry_at?: string;
  last_error?: string;
  sent_at?: string | null;
}

export interface AuditLog extends Row {
  actor_id?: string | null;
  actor_name?: string;
  action_type: string;
  target_type: string;
  target_id?: string;
  target_title?: string;
  before_data?: unknown;
  after_data?: unknown;
}

export interface StoreLists {
  users: WorkspaceUser[];
  events: CalendarEvent[];
  memos: Memo[];
  clients: ClientRecord[];
  emailLogs: EmailLog[];
  auditLogs: AuditLog[];
}

/** Logical names of the synchronised tables, and the list of `state` that holds each one's rows. */
export const LIST_OF_TABLE = {
  cal_users: 'users',
  cal_events: 'events',
  cal_memos: 'memos',
  cal_clients: 'clients',
  cal_email_logs: 'emailLogs',
  cal_audit_logs: 'auditLogs',
} as const satisfies Record<string, keyof StoreLists>;
export type SyncedTable = keyof typeof LIST_OF_TABLE;
export const SYNCED_TABLES = Object.keys(LIST_OF_TABLE) as SyncedTable[];
export type RowOf<T extends SyncedTable> = StoreLists[(typeof LIST_OF_TABLE)[T]][number];

/** A row deleted for good here that the cloud still has. */
export interface PendingDelete {
  table: SyncedTable;
  id: string;
}

export interface StoreHead {
  workspaceId: string;
  workspaceName: string;
  lastAutoBackupDate: string;
  pendingDeletes?: PendingDelete[];
  /** Grows with every save: of two copies of a store, the one with the higher count is the later. */
  saveCount?: number;
}

export interface StoreSnapshot extends StoreHead, StoreLists {
  /** The rows whose pictures and files are stored separately, by list and index. */
  mediaApart?: [list: keyof StoreLists, place: number][];
}
