/** A sale or an expense booked in one line. */

import { areCarriedOver, usualVatMode } from '../../books/documents/carry-over';
import { followProof } from '../../books/documents/proof';
import { DEFAULT_SPEC } from '../../books/documents/totals';
import { bookEntry } from '../../books/entries';
import { withJobMoney } from '../../books/jobs';
import { getPartyMasterConfig, pickLedgerBook } from '../../books/party/master';
import { followRenames } from '../../books/party/rename';
import { resolveParty } from '../../books/party/vendors';
import { getQuoteSupplierConfig } from '../../books/profile';
import { applyVatMode, fromTotal, toWon } from '../../books/rules/amounts';
import { QUICK_ENTRY } from '../../books/rules/classify';
import { noteOnRepeatedBill, noteOnRepeatedPayment } from '../../books/rules/repeats';
import { bookDocument } from '../../books/rules/settlement/booking';
import { provesPayment } from '../../books/rules/settlement/payment';
import { saysOwedByUs } from '../../books/titles/payout';
import { mayWriteInScope } from '../../books/visibility';
import { billingQuestion } from '../../calendar/actions/billing-question';
import { askAboutDeposit, mayHoldDeposit } from '../../calendar/actions/deposit-question';
import { askAboutCost } from '../../calendar/actions/double-costs';
import { partyMeant } from '../../calendar/actions/party-question';
import { newEvent } from '../../core/data/new-event';
import { commitRows } from '../../core/data/rows';
import { toastWhenSaved } from '../../core/outcome';
import { showToast } from '../../core/toast';
import type { CalendarEvent, VatMode } from '../../core/types';
import { holds } from '../../core/user/desk';
import { today } from '../../core/values/dates';
import { inBrackets } from '../../core/values/text';
import { methodIn, methodInJob } from '../../korean/money/payment-methods';
import {
  createDraft,
  followToday,
  holdsUnreadNumber,
  inBackground,
  isProposed,
  singleFlight,
  withPresentAnswers,
} from '../../ui';
import { SETTLEMENT_MODAL, settlementCommand } from './query';

const BLANK = {
  date: '',
  kind: 'unpaid' as 'unpaid' | 'partial' | 'paid' | 'expense',
  client: '',
  title: '',
  amount: 0,
  received: 0,
  vatMode: 'inclusive' as VatMode,
  proof: 'none',
  /** The supplier whose scanned statement filled the line and isn't paid yet. Others are, unless the title says 외상. */
  owedTo: '',
};

export type LedgerEntry = typeof BLANK;

export const entryDraft = createDraft(BLANK);
const isLineEmpty = () => {
  const { title, amount, received } = entryDraft.get();
  return !title.trim() && !amount && !received;
};
holds([entryDraft.keep], {
  storedAs: 'settlement-line',
  name: '정산 장부 입력',
  isUnsaved: () => !isLineEmpty(),
  modalId: SETTLEMENT_MODAL,
});
followRenames(entryDraft, 'client');
followToday(entryDraft, 'date', () => isProposed(entryDraft, 'date') || isLineEmpty());

/** The VAT select takes the rule of the party and of what is paid for, unless it was set by hand. */
export function followUsualVat(): void {
  if (entryDraft.originOf('vatMode') === 'user') return;
  const { client, kind, title } = entryDraft.get();
  entryDraft.set({ vatMode: usualVatMode(client, kind !== 'expense', [title].filter(Boolean)) }, 'usual');
}
entryDraft.on(({ keys, origin }) => {
  if (origin !== 'user') return;
  // The last line's proof, such as the card that paid an expense, says nothing about a line of another kind.
  if (keys.includes('kind') && entryDraft.originOf('proof') === 'last')
    entryDraft.set({ proof: 'none' }, 'last');
  if (keys.includes('title') || keys.includes('kind')) followUsualVat();
});

followProof(entryDraft, ['proof', 'kind'], { open: 'unpaid', paid: () => 'paid' });

export function buildLedgerEntry(entry: LedgerEntry): CalendarEvent {
  const { kind, vatMode } = entry;
  const [client, title] = [resolveParty(entry.client).name, entry.title.trim()];
  const [typed, received] = [toWon(entry.amount), toWon(entry.received)];
  const isSale = kind !== 'expense';
  // An expense may be entered only as what was paid.
  const figures = typed || isSale ? applyVatMode(typed, vatMode) : fromTotal(received, vatMode);
  const { total } = figures;
  // "시트지 외상", but "외상값" is what was paid.
  const saysOwed = saysOwedByUs(title) && !/외상[값대금]/.test(title);
  const isOwed =
    client !== '' && (client === resolveParty(entry.owedTo).name || saysOwed) && !provesPayment(entry.proof);
  // What was typed as paid leaves the rest owed to the supplier.
  const spent = typed && received ? received : isOwed ? 0 : total;
  // As the party mostly pays, or is paid. What is owed to it hasn't been.
  const usual = isSale || spent ? methodIn(getPartyMasterConfig(client).tradeMethod) : undefined;
  const method = entry.proof === 'card' ? '카드' : usual;
  const item = {
    name: title || `${client || '고객'} 견적 품목`,
    spec: DEFAULT_SPEC,
    qty: 1,
    note: '',
    total,
  };
  const event = newEvent({
    title: title || `${client} ${isSale ? '매출' : '지출'} 기장`,
    description: QUICK_ENTRY,
    category: isSale ? '계약/결제' : '기타',
    color: isSale ? '#10b981' : '#f43f5e',
    start_date: entry.date || today(),
    alert_minutes_before: [],
    pc_alert_enabled: false,
    client_name: client,
    contact_phone: '',
    tax_invoice_status: entry.proof,
    payment_method: method ? methodInJob(method) : '',
    subtasks: [],
    quote_data: {
      ledgerBook: pickLedgerBook(client, isSale),
      memo: '',
      items: isSale && total > 0 ? [item] : [],
      files: [],
      theme: getQuoteSupplierConfig().defaultTheme || 'orange',
    },
  });
  const money = isSale
    ? { total, received, status: received ? 'partial' : kind }
    : { cost: total, received: spent, status: kind };
  const booked = withJobMoney(event, { ...money, vatMode, figures });
  return { ...booked, is_done: !isSale || booked.payment_status === 'paid' };
}

/** A debt from earlier books is no sale or expense of today, whichever line it is typed into. */
async function addOpeningBalance({ kind, client, date, title, amount }: LedgerEntry): Promise<void> {
  const name = title.trim();
  const isSale = kind !== 'expense';
  const booked = bookEntry({
    direction: isSale ? 'sales' : 'purchase',
    party: client,
    date,
    amount: toWon(amount),
    items: [{ name }],
    showOnCalendar: false,
  });
  if ('problem' in booked) return showToast(booked.problem, 'warn');
  entryDraft.set({ title: '', amount: 0, received: 0, owedTo: '' });
  await toastWhenSaved(
    booked.outcome,
    `⚡ 장부에 ${inBrackets(booked.event.title)} 항목이 즉시 기장되었습니다!${isSale ? '' : ' 아직 줄 돈으로 적었으니, 이미 주셨으면 매입 원장의 [지급 등록]에도 적어 주세요.'}`,
  );
}

/** What the line is to be booked as; nothing when the user goes back to it. */
async function askBeforeSaving() {
  const entry = { ...entryDraft.get() };
  if (holdsUnreadNumber('[id^="ql-"]')) return undefined;
  if (!entry.title.trim() && !entry.client.trim())
    return void showToast('적요/항목명 또는 거래처명을 입력해주세요.', 'warn');
  if (!toWon(entry.amount) && !toWon(entry.received)) return void showToast('금액을 입력해주세요.', 'warn');
  // Booked without it, a deposit that was typed as the total would be demanded from the client.
  if (entry.kind === 'partial' && !toWon(entry.received))
    return void showToast('받은 선금을 [받은돈] 칸에 입력해주세요. 총금액은 공사 전체 금액입니다.', 'warn');
  const client = await partyMeant(entry.client);
  if (client === undefined) return undefined;
  if (client !== entry.client) entryDraft.set({ client });
  entry.client = client;
  const isOwed = entry.kind === 'unpaid' || (entry.kind === 'expense' && entry.client.trim() !== '');
  if (isOwed && !toWon(entry.received) && areCarriedOver([entry.title])) return { entry };
  const typed = buildLedgerEntry(entry);
  const bill = {
    party: entry.client,
    text: entry.title,
    amount: toWon(typed.amount),
    date: typed.start_date,
    received: toWon(typed.paid_amount),
  };
  const ask = billingQuestion(bill);
  if (ask && !(await ask())) return undefined;
  const money = { party: entry.client, before: 0, typed: toWon(typed.paid_amount) };
  const answered =
    entry.kind !== 'expense' && mayHoldDeposit(money) ? await askAboutDeposit(money) : undefined;
  if (answered === null) return undefined;
  const event = answered?.usesCredit
    ? buildLedgerEntry({ ...entry, kind: 'unpaid', received: answered.received })
    : typed;
  return { entry, event, isAsked: Boolean(ask || answered) };
}

async function add(): Promise<void> {
  if (!mayWriteInScope('shared')) return;
  const answered = await withPresentAnswers(askBeforeSaving);
  if (!answered) return;
  const { entry, event, isAsked } = answered;
  if (!event) return addOpeningBalance(entry);
  const saved = commitRows(
    { cal_events: bookDocument(event).rows },
    { audit: `[장부기장] ${event.title}`, append: true },
  );
  // Emptied before the wait, so that a second press finds nothing to book.
  entryDraft.set({ title: '', amount: 0, received: 0, owedTo: '' });
  // The VAT mode was chosen for this line only.
  entryDraft.set({ vatMode: usualVatMode(entry.client, entry.kind !== 'expense', []) }, 'usual');
  entryDraft.set({ proof: entry.proof }, 'last');
  // The last line's day stays for the next one, whose row the list of this month may not show.
  const day = event.start_date === today() ? '' : ` (${event.start_date})`;
  const note = isAsked ? '' : noteOnRepeatedBill(event) || noteOnRepeatedPayment(undefined, event);
  const text = `⚡ 장부에 ${inBrackets(event.title)} 항목이 즉시 기장되었습니다!${day}${note}`;
  inBackground(() => toastWhenSaved(saved, text).then(() => askAboutCost(event)));
}

export const addQuickLedgerEntry = settlementCommand('addQuickLedgerEntry', singleFlight(add));
