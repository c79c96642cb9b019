/** A sale or an expense booked in one line. */

import { DEFAULT_SPEC } from '../../books/documents/totals';
import { getPartyMasterConfig, pickLedgerBook } from '../../books/party/master';
import { followRenames } from '../../books/party/rename';
import { resolveParty } from '../../books/party/vendors';
import { getQuoteSupplierConfig } from '../../books/profile';
import { applyTaxMode, fromTotal, TAX_MODE_OF, toWon, VAT_MODE_OF } from '../../books/rules/amounts';
import { bookDocument } from '../../books/rules/booking';
import { mayWriteInScope } from '../../books/visibility';
import { command } from '../../core/command';
import { newEvent } from '../../core/new-event';
import { toastWhenSaved } from '../../core/outcome';
import { requireFinance } from '../../core/rights';
import { commitRows } from '../../core/rows';
import { showToast } from '../../core/toast';
import type { CalendarEvent, VatMode } from '../../core/types';
import { today } from '../../core/values/dates';
import { createDraft } from '../../ui/forms/draft';
import { SETTLEMENT_PURPOSE } from './query';

const BLANK = {
  date: '',
  kind: 'unpaid' as 'unpaid' | 'partial' | 'paid' | 'expense',
  client: '',
  title: '',
  amount: 0,
  received: 0,
  vatMode: 'inclusive' as VatMode,
  proof: 'none',
  /** The supplier whose scanned statement filled the line and isn't paid yet. Any other expense is paid. */
  owedTo: '',
};

export type LedgerEntry = typeof BLANK;

export const entryDraft = createDraft(BLANK);
followRenames(entryDraft, 'client');

function vatModeOfParty(client: string): VatMode | undefined {
  const { exists, vatCalc } = getPartyMasterConfig(client);
  return exists ? VAT_MODE_OF[vatCalc] : undefined;
}

/** When the client has been entered, the VAT select takes that party's rule. */
export function followPartyVat(): void {
  const vatMode = vatModeOfParty(entryDraft.get().client);
  if (vatMode) entryDraft.set({ vatMode }, 'party');
}

/** A typed amount says more than the kind. What came in before there is a price is a deposit. */
function statusOf({ kind }: LedgerEntry, received: number, billed: number) {
  if (kind === 'expense' || !received) return kind;
  return billed && received >= billed ? 'paid' : 'partial';
}

export function buildLedgerEntry(entry: LedgerEntry): CalendarEvent {
  const [client, title] = [resolveParty(entry.client).name, entry.title.trim()];
  const vatMode = entry.vatMode === 'inclusive' ? (vatModeOfParty(client) ?? 'inclusive') : entry.vatMode;
  const [typed, received] = [toWon(entry.amount), toWon(entry.received)];
  const taxMode = TAX_MODE_OF[vatMode];
  const isOnlyPaid = entry.kind === 'expense' && !typed;
  const { supply, vat, total } = isOnlyPaid ? fromTotal(received, taxMode) : applyTaxMode(typed, taxMode);
  const status = statusOf(entry, received, total);
  const isSale = status !== 'expense';
  const name = title || `${client || '고객'} 견적 품목`;
  const item = { name, spec: DEFAULT_SPEC, qty: 1, unitPrice: typed, supply, tax: vat, total, note: '' };
  const isOwed = client !== '' && client === resolveParty(entry.owedTo).name;
  const money = isSale
    ? { amount: total, expense_amount: 0, paid_amount: received || (status === 'paid' ? total : 0) }
    : { amount: 0, expense_amount: total, paid_amount: 0 };
  return newEvent({
    title: title || `${client} ${isSale ? '매출' : '지출'} 기장`,
    description: '[장부 빠른 기장]',
    category: isSale ? '계약/결제' : '기타',
    color: isSale ? '#10b981' : '#f43f5e',
    start_date: entry.date || today(),
    alert_minutes_before: [],
    pc_alert_enabled: false,
    is_done: status === 'paid' || !isSale,
    client_name: client,
    contact_phone: '',
    ...money,
    payment_status: status,
    tax_invoice_status: entry.proof,
    vat_included: vatMode === 'exclusive',
    paid_at: status === 'paid' ? today() : '',
    payment_method: getPartyMasterConfig(client).tradeMethod,
    subtasks: [],
    quote_data: {
      isSalesStatement: isSale,
      isPurchaseStatement: !isSale,
      ...(isSale ? { salesPayStatus: status } : { vendorPayStatus: isOwed ? 'unpaid' : 'paid' }),
      ledgerBook: pickLedgerBook(client, isSale),
      taxMode,
      supplyAmount: supply,
      vatAmount: vat,
      totalAmount: total,
      memo: '',
      items: isSale && total > 0 ? [item] : [],
      files: [],
      vatMode,
      theme: getQuoteSupplierConfig().defaultTheme || 'orange',
    },
  });
}

export const addQuickLedgerEntry = command('addQuickLedgerEntry', async (): Promise<void> => {
  if (!requireFinance(SETTLEMENT_PURPOSE, addQuickLedgerEntry) || !mayWriteInScope('shared')) return;
  const entry = entryDraft.get();
  if (!entry.title.trim() && !entry.client.trim())
    return showToast('적요/항목명 또는 거래처명을 입력해주세요.', 'warn');
  if (!toWon(entry.amount) && !toWon(entry.received)) return showToast('금액을 입력해주세요.', 'warn');
  const event = buildLedgerEntry(entry);
  const saved = commitRows(
    { cal_events: bookDocument(event).rows },
    { audit: `[장부기장] ${event.title}`, append: true },
  );
  // Emptied before the wait, so that a second press finds nothing to book.
  entryDraft.set({ title: '', amount: 0, received: 0, owedTo: '' });
  await toastWhenSaved(saved, `⚡ 장부에 [${event.title}] 항목이 즉시 기장되었습니다!`);
});
