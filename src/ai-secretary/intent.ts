/** What a sentence asks for. The rules make these records, and so does a model, whose answer is outside input. */

import { isObject } from '../ai-engine/api';
import { toWon } from '../books/rules/amounts';
import { plainText } from '../core/values/text';
import type { DocType, ScreenKey } from './types';

const ACTIONS = [
  'boss_briefing',
  'create_ledger_entry',
  'draft_quote',
  'open_modal',
  'open_modal_tip',
  'kakao_center',
  'open_schedule',
  'open_statement',
  'query_saved_quotes',
  'query_vendor',
  'query_top_unpaid',
  'query_monthly_summary',
  'query_contact',
  'query_memos',
  'query_schedule',
  'create_memo',
  'update_event',
  'delete_event',
  'create_event',
  'list_memories',
  'delete_memory',
  'save_memory',
  'none',
] as const;
export type ActionName = (typeof ACTIONS)[number];

export interface MemoryToSave {
  fact: string;
  category: string;
  replaceId: string;
}

/** A ledger entry as a sentence or a model names it, before it is checked. */
export type LedgerRequest = Record<string, unknown>;

export interface IntentParams {
  date?: string;
  startDate?: string;
  endDate?: string;
  period?: string;
  label?: string;
  keyword?: string;
  eventId?: string;
  isLastCreated?: boolean;
  mode?: string;
  newDate?: string;
  newTime?: string;
  newTitle?: string;
  isDone?: boolean;
  startTime?: string;
  allDay?: boolean;
  title?: string;
  vendorName?: string;
  amount?: number;
  paymentStatus?: string;
  docType?: DocType;
  modalKey?: ScreenKey;
  btnLabel?: string;
  copyText?: string;
  saveMemory?: MemoryToSave;
  fact?: string;
  category?: string;
  replaceId?: string;
  memoryId?: string;
  ledgerEntry?: LedgerRequest;
  quoteDraft?: Record<string, unknown>;
}

export interface ParsedIntent {
  action: ActionName;
  params: IntentParams;
  /** Plain text. Often empty: the action then has words of its own. */
  reply: string;
}

export const intent = (action: ActionName, params: IntentParams = {}, reply = ''): ParsedIntent => ({
  action,
  params,
  reply,
});

const flag = (value: unknown) => (typeof value === 'boolean' ? value : undefined);

const TEXT_PARAMS = [
  'date',
  'startDate',
  'endDate',
  'period',
  'label',
  'keyword',
  'eventId',
  'mode',
  'newDate',
  'newTime',
  'newTitle',
  'startTime',
  'title',
  'vendorName',
  'paymentStatus',
  'docType',
  'modalKey',
  'copyText',
  'fact',
  'category',
  'replaceId',
  'memoryId',
] as const satisfies readonly (keyof IntentParams)[];

function readMemory(value: unknown): MemoryToSave | undefined {
  if (!isObject(value) || !plainText(value['fact'])) return undefined;
  return {
    fact: plainText(value['fact']),
    category: plainText(value['category']),
    replaceId: plainText(value['replaceId']),
  };
}

/** A model's answer with the fields that have the right types; an unknown action does nothing. */
export function readModelIntent(data: Record<string, unknown>): ParsedIntent {
  const given = isObject(data['params']) ? data['params'] : {};
  const params: Record<string, unknown> = {};
  for (const key of TEXT_PARAMS) if (plainText(given[key])) params[key] = plainText(given[key]);
  const record = (key: string) => [given[key], data[key]].find(isObject);
  const amount = toWon(given['amount']);
  const saveMemory = readMemory(given['saveMemory'] ?? data['saveMemory']);
  const action = ACTIONS.find((name) => name === data['action']);
  return {
    // The tips are the program's own texts, so no model opens one.
    action: action && action !== 'open_modal_tip' ? action : 'none',
    params: {
      ...params,
      ...(amount > 0 && { amount }),
      ...(flag(given['isDone']) !== undefined && { isDone: flag(given['isDone']) }),
      ...(flag(given['allDay']) !== undefined && { allDay: flag(given['allDay']) }),
      ...(saveMemory && { saveMemory }),
      ...(record('ledgerEntry') && { ledgerEntry: record('ledgerEntry') }),
      ...(record('quoteDraft') && { quoteDraft: record('quoteDraft') }),
    } as IntentParams,
    reply: typeof data['reply'] === 'string' ? data['reply'].trim() : '',
  };
}
