/** The cloud's tables: their names, and which fields of a row are uploaded. */
import { command } from '../../command';
import { isCloudImageSyncEnabled, saveLocalImageCache } from '../../device/local-images';
import { mapTexts } from '../../device/media';
import {
  CLIENT_COLUMNS,
  type Memo,
  type QuoteAttachment,
  SYNCED_TABLES,
  type SyncedTable,
} from '../../types';
import { isValidUuidStr } from '../../values/ids';
import { isRecord } from '../../values/json';
import { INLINE_LIMIT, stripUnuploadedBase64FromImageField } from './image-sources';

export const TQ_TABLE_MAP: Readonly<Record<string, string>> = {
  cal_users: 'tq_users',
  cal_events: 'tq_events',
  cal_memos: 'tq_memos',
  cal_email_logs: 'tq_email_logs',
  cal_audit_logs: 'tq_audit_logs',
  cal_backups: 'tq_backups',
  cal_clients: 'tq_clients',
  tq_workspaces: 'tq_workspaces',
};

export const cloudTable = (name: string) => TQ_TABLE_MAP[name] ?? name;
export const syncedTable = (name: string) =>
  SYNCED_TABLES.find((table) => table === name || TQ_TABLE_MAP[table] === name);

/** Logs grow for ever: the device holds their newest rows only. */
export const isLog = (table: SyncedTable) => table === 'cal_email_logs' || table === 'cal_audit_logs';
/** An entry of the change history is never changed, so it carries no time of its last change. */
export const hasChangeTime = (table: SyncedTable) => table !== 'cal_audit_logs';

/**
 * Rows of the audit table that are no history: records of AI calls, the firm's AI keys, usage counters, and what
 * the maker and the firm write to each other. They are read by their own queries, and are never listed, saved on
 * a device or backed up. `cloud/schema.sql` names the same.
 */
const NO_HISTORY = [
  'gemini_ai_usage',
  'multi_ai_key',
  'ocr_ai_key',
  'member_usage_stats',
  'admin_direct_note',
  'admin_note_reply',
  'app_update_popup_config',
];
export const isHistory = (entry: { target_type?: unknown }) =>
  !NO_HISTORY.includes(String(entry.target_type));
export const NO_HISTORY_LIST = `(${NO_HISTORY.join(',')})`;

/** The scope of memos that the cloud hands to administrators alone: what they have told the assistant. */
export const ADMINISTRATORS_ALONE = 'admin_memory';
/** Messages reach every device of the firm, and not everybody who may send them may change these: they come by the database. */
const BY_DATABASE_ALONE = [
  'supplier_cfg',
  'statement_letter',
  'firm_lists',
  'ai_memory',
  ADMINISTRATORS_ALONE,
];
export const comesByDatabaseAlone = (row: object | undefined) =>
  BY_DATABASE_ALONE.includes((row as Partial<Memo> | undefined)?.scope ?? '');

const columns = (text: string) => new Set(text.trim().split(/\s+/));

export const TQ_EVENTS_VALID_COLS = columns(`
  id workspace_id title description scope category color start_date end_date start_time end_time all_day
  owner_id owner_name attendees recurrence_type recurrence_interval recurrence_days recurrence_until
  excluded_dates alert_minutes_before email_alert_enabled pc_alert_enabled is_deleted created_at updated_at
  is_done is_starred show_dday location contact_phone client_name amount payment_status work_folder subtasks
  attached_image attached_images image_data reminder_minutes email_alert paid_amount expense_amount
  tax_invoice_status payment_method vat_included paid_at quote_data
`);

export const TQ_CLIENTS_VALID_COLS = columns(`id workspace_id ${CLIENT_COLUMNS.join(' ')} updated_at`);

const VALID_COLS: Readonly<Record<string, ReadonlySet<string>>> = {
  tq_events: TQ_EVENTS_VALID_COLS,
  tq_clients: TQ_CLIENTS_VALID_COLS,
  tq_users: columns(`
    id workspace_id name email pin_code role department color morning_mail_enabled morning_mail_time
    pre_alert_mail_enabled is_active created_at updated_at
  `),
  tq_memos: columns(`
    id workspace_id scope title content owner_id owner_name color image_data is_pinned is_done is_deleted
    custom_height created_at updated_at
  `),
};

/** Days and numbers that a form has left open: the cloud refuses an empty text for them. */
const NEVER_EMPTY_TEXT = columns(`
  start_date end_date recurrence_until recurrence_interval amount paid_amount expense_amount
`);

/** The database refuses a whole row for a zero character, or for half an emoji where a text was cut short. */
export const withoutBrokenCharacters = <T>(value: T) =>
  mapTexts(value, (text) => text.replaceAll('\0', '').replace(/\p{Surrogate}/gu, ''));

type Payload = Record<string, unknown>;
const isInlineImage = (value: unknown): value is string =>
  typeof value === 'string' && value.includes('data:image/');

/** A post-it or message with defaults for the fields that the device has left empty. */
function completeMemo(memo: Payload): Payload {
  return {
    ...memo,
    scope: memo['scope'] || 'work',
    title: memo['title'] || '',
    content: memo['content'] || '',
    owner_id: isValidUuidStr(memo['owner_id']) ? memo['owner_id'] : null,
    owner_name: memo['owner_name'] || '관리자',
    color: memo['color'] || '#fef08a',
    image_data: memo['image_data'] || '',
    is_pinned: Boolean(memo['is_pinned']),
    is_done: Boolean(memo['is_done']),
    is_deleted: Boolean(memo['is_deleted']),
    custom_height: Number(memo['custom_height']) || null,
  };
}

function withoutLargeFiles(quote: unknown): unknown {
  if (!isRecord(quote) || !Array.isArray(quote['files']) || isCloudImageSyncEnabled()) return quote;
  const isLarge = (file: Partial<QuoteAttachment> | null) =>
    file?.dataUrl?.startsWith('data:') && file.dataUrl.length > INLINE_LIMIT;
  const files = quote['files'].map((file) => (isLarge(file) ? { ...file, dataUrl: '' } : file));
  return { ...quote, files };
}

/** The copy of a row that may go to a cloud table. Marks and settings of this device stay here. */
export const sanitizeCloudPayload = command(
  'sanitizeCloudPayload',
  <T>(row: T, table: string, workspaceId: string): T => {
    if (!isRecord(row)) return row;
    const valid = VALID_COLS[table];
    let copy: Payload = {};
    for (const [key, value] of Object.entries(row)) {
      if (value === undefined || !(valid ? valid.has(key) : !key.startsWith('_'))) continue;
      copy[key] = value === '' && NEVER_EMPTY_TEXT.has(key) ? null : withoutBrokenCharacters(value);
    }
    copy['workspace_id'] = workspaceId;
    if (table === 'tq_memos') copy = completeMemo(copy);
    if (table === 'tq_events') {
      copy['owner_id'] = isValidUuidStr(copy['owner_id']) ? copy['owner_id'] : null;
      copy['end_date'] ||= copy['start_date'];
      if (copy['quote_data']) copy['quote_data'] = withoutLargeFiles(copy['quote_data']);
    }
    if ((table === 'tq_events' || table === 'tq_memos') && isInlineImage(copy['image_data'])) {
      saveLocalImageCache(String(copy['id'] ?? ''), copy['image_data']);
      copy['image_data'] = stripUnuploadedBase64FromImageField(copy['image_data']);
    }
    if (table === 'tq_audit_logs') {
      for (const side of ['before_data', 'after_data']) {
        if (copy[side]) copy[side] = withoutInlineMedia(copy[side]);
      }
    }
    return copy as T;
  },
);

/**
 * The change history holds the addresses of pictures and files. Where one has none, pictures leave a mark, so that
 * putting the event back keeps those that it has then.
 */
export const IMAGE_LEFT_OUT = 'image-left-out';
export function withoutInlineMedia(data: unknown): unknown {
  if (!isRecord(data)) return data;
  const copy = isInlineImage(data['image_data']) ? { ...data, image_data: IMAGE_LEFT_OUT } : data;
  const quote = copy['quote_data'];
  if (!isRecord(quote) || !Array.isArray(quote['files'])) return copy;
  const files = quote['files'].map((file: Partial<QuoteAttachment> | null) =>
    file?.dataUrl?.startsWith('data:') ? { ...file, dataUrl: '' } : file,
  );
  return { ...copy, quote_data: { ...quote, files } };
}
