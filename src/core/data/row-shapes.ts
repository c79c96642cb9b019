/**
 * Rows from the cloud, a file or an older version are outside input. One broken field must not keep a whole
 * screen from being drawn, so each field gets the type that the screens rely on where the row enters.
 */
import { CLIENT_COLUMNS, type Row, type StoreLists } from '../types';
import { isRecord } from '../values/json';

type ListName = keyof StoreLists;
type Fix = (value: unknown) => unknown;

/** Each returns the value itself where nothing is wrong with it. */
const text: Fix = (value) =>
  value == null || typeof value === 'string' ? value : isPlain(value) ? `${value}` : '';
const isPlain = (value: unknown) => typeof value === 'number' || typeof value === 'boolean';

const listOf =
  (isEntry: (entry: unknown) => boolean): Fix =>
  (value) => {
    if (value == null) return value;
    if (!Array.isArray(value)) return [];
    return value.every(isEntry) ? value : value.filter(isEntry);
  };
const records = listOf(isRecord);
const texts = listOf((entry) => typeof entry === 'string');
const plainValues = listOf((entry) => typeof entry === 'string' || typeof entry === 'number');

const fields = (fix: Fix, names: string) =>
  names
    .trim()
    .split(/\s+/)
    .map((name) => [name, fix] as const);

const QUOTE_FIELDS = new Map([
  ...fields(
    records,
    'items files settledAllocations writtenOff voucherPayments partPayments refunds versionHistory',
  ),
  ...fields(texts, 'deniedWriteOffs'),
  ...fields(
    text,
    `memo vatMode taxMode theme clientManager clientBizNo clientEmail clientBizType voucherType voucherNo
     ledgerBook projectMemo dueDate paymentMethod bankAccount salesPayStatus vendorPayStatus vendorName
     permitAsTrack otherClient quoteNo quoteStage linkedEventId issuerName giroCategory vehicleNo`,
  ),
]);

function withFixed<T extends object>(record: T, shape: ReadonlyMap<string, Fix>): T {
  let fixed: Record<string, unknown> | undefined;
  // A start checks every row of the store, and nearly all that it meets are texts.
  for (const name in record) {
    const value: unknown = record[name];
    const fix = shape.get(name);
    if (!fix || value == null || (fix === text && typeof value === 'string')) continue;
    const sound = fix(value);
    if (sound !== value) fixed = { ...(fixed ?? record), [name]: sound };
  }
  return (fixed as T) ?? record;
}

/** The quote data of an event as an object; a text is read, and shaped, by `getEventQuoteData`. */
export const shapeQuoteData: Fix = (quote) => (isRecord(quote) ? withFixed(quote, QUOTE_FIELDS) : quote);

const SHAPES: Record<ListName, ReadonlyMap<string, Fix>> = {
  events: new Map([
    ...fields(
      text,
      `title description scope category color start_date end_date start_time end_time owner_id owner_name
       recurrence_type recurrence_until location contact_phone client_name payment_status work_folder
       image_data tax_invoice_status payment_method paid_at created_at updated_at`,
    ),
    ...fields(texts, 'attendees excluded_dates'),
    ...fields(plainValues, 'recurrence_days alert_minutes_before'),
    ...fields(records, 'subtasks'),
    ...fields(shapeQuoteData, 'quote_data'),
  ]),
  memos: new Map(
    fields(text, 'scope title content owner_id owner_name color image_data created_at updated_at'),
  ),
  clients: new Map(fields(text, `${CLIENT_COLUMNS.join(' ')} name notes created_at updated_at`)),
  users: new Map(fields(text, 'name email pin_code role department color morning_mail_time')),
  emailLogs: new Map(
    fields(text, 'dedupe_key mail_type recipient_name recipient_email subject body_html target_date status'),
  ),
  auditLogs: new Map(fields(text, 'actor_name action_type target_type target_id target_title created_at')),
};

/** The row itself where it is sound, else a copy with its broken fields mended. */
export const withSoundFields = <T extends Row>(list: ListName, row: T): T => withFixed(row, SHAPES[list]);

export const withSoundLists = (lists: StoreLists): StoreLists =>
  Object.fromEntries(
    Object.entries(lists).map(([name, rows]) => [
      name,
      (rows as Row[]).map((row) => withSoundFields(name as ListName, row)),
    ]),
  ) as unknown as StoreLists;
