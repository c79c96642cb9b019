/**
 * What doesn't fit a colleague's work in the books. At the shared PC an employee may sit there when it comes out: such a
 * warning is a row, and waits until somebody who may see money has read it, on whichever device.
 */
import { findClient } from '../books/party/master';
import { readable } from '../books/readable';
import { ledgerSideOf } from '../books/rules/classify';
import { invoiceToCorrect, tellCorrection } from '../books/rules/issued-papers';
import { isVoucherRow } from '../books/rules/ledger/details';
import {
  computePartySignedBalance,
  findLedgerRow,
  getPartyLedger,
  ledgerRowOf,
} from '../books/rules/ledger/ledgers';
import { billOf, paymentOf, repeatsOf } from '../books/rules/repeats';
import { setPaymentByHand } from '../books/rules/settlement/booking';
import { paymentsOf } from '../books/rules/settlement/part-payments';
import { noteOnPaymentsLeft } from '../books/rules/settlement/payments-left';
import { noteOnSurplus } from '../books/rules/settlement/surplus';
import type { EnrichedStatement } from '../books/rules/types';
import { canViewEvent, viewerKey } from '../books/visibility';
import {
  cloudReloaded,
  rowsChanged,
  schedulerTicked,
  userChanged,
  workspaceEntered,
} from '../core/app-events';
import { mayChangeRow } from '../core/data/editing';
import { commitRows, findRow, removeRows } from '../core/data/rows';
import { state } from '../core/state';
import { _fnv1aHex } from '../core/sync/merge/image-sources';
import { dropLastingToast, dropLastingToasts, showToast, type ToastAction, warningRead } from '../core/toast';
import type { CalendarEvent, Memo } from '../core/types';
import { hasFinancePermission } from '../core/user/rights';
import { now } from '../core/values/dates';
import { formatWon } from '../core/values/money';
import { quickDeleteEventById } from './actions/quick-actions';

/** An event is named by its id, and looked at when the warning is read: it may have been put right meanwhile. */
export interface Kinds {
  /** Only one of two values can hold. */
  overwritten: { id: string; values: string };
  /** Both have noted money from this client: the sum that each noted, or 0. */
  paidByBoth: { id: string; client: string; sum: number };
  /** Each has noted another payment on the event itself, which has received so much in all. */
  addedUp: { id: string; received: number };
  /** Each has noted the same sum on the event itself, which has received so much in all: it counts as one payment. */
  countedOnce: { id: string; sum: number; received: number };
  enteredTwice: { entries: { id: string; otherId: string; isBill: boolean }[] };
  paymentsLeft: { id: string; former: string };
  surplus: { id: string; amountBefore: number; received: number };
  /** One has issued the invoice while the other changed what it is about. */
  invoiced: { id: string };
}
type Kind = keyof Kinds;
type MoneyWarning = { [K in Kind]: { kind: K } & Kinds[K] }[Kind];

const visible = (id: string): CalendarEvent | undefined => {
  const event = findRow('cal_events', id);
  return canViewEvent(event) ? event : undefined;
};

const receivedOn = (event: CalendarEvent): number => ledgerRowOf(event)?.receivedAmount ?? 0;

function tellEntry(event: CalendarEvent, isBill: boolean): string {
  const row = ledgerRowOf(event);
  if (!row) return '';
  const isSales = ledgerSideOf(event) === 'sales';
  const { date, sum } = isBill ? billOf(row) : paymentOf(row);
  const kind = isBill ? (isSales ? '매출' : '매입') : isSales ? '수금' : '지급';
  return `[${row.vendorName}] ${date.slice(0, 10)} ${kind} ${formatWon(sum)}`;
}

const MOST_NAMED = 4;

/** None for what has been put right, and for what the reader may not see. */
const TEXTS: { [K in Kind]: (warning: Kinds[K]) => string } = {
  overwritten({ id, values }) {
    const event = visible(id);
    return event
      ? `⚠️ '${readable(event).title}' 일정을 두 기기에서 다르게 입력했습니다. 저장된 값: ${values}. 맞는 쪽을 확인해 주세요.`
      : '';
  },
  paidByBoth({ id, client, sum }) {
    const surplus = -computePartySignedBalance(client, true);
    const isTwice =
      getPartyLedger(client, true)
        .flatMap(paymentsOf)
        .filter((one) => one.sum === sum).length > 1;
    if (!visible(id) || (surplus <= 0 && !(sum && isTwice))) return '';
    const what =
      surplus > 0
        ? `수금을 두 기기에서 각각 기록해 받은 돈이 ${formatWon(surplus)} 더 많습니다.`
        : `수금 ${formatWon(sum)}을 두 기기에서 각각 기록했습니다.`;
    return `⚠️ [${client}] ${what} 같은 입금을 두 번 적었다면 하나를 취소해 주세요.`;
  },
  addedUp({ id, received }) {
    const event = visible(id);
    // Somebody has changed it since.
    if (!event || receivedOn(event) !== received) return '';
    const what = ledgerSideOf(event) === 'sales' ? '받은 돈' : '준 돈';
    return `⚠️ '${readable(event).title}' 일정에 ${what}을 두 기기에서 각각 적어, 모두 ${formatWon(received)}입니다. 같은 돈을 다르게 적었다면 금액을 고쳐 주세요.`;
  },
  countedOnce({ id, sum, received }) {
    const event = visible(id);
    if (!event || receivedOn(event) !== received) return '';
    const what = ledgerSideOf(event) === 'sales' ? '받은 돈' : '준 돈';
    return `⚠️ '${readable(event).title}' 일정에 ${what} ${formatWon(sum)}을 두 기기에서 각각 적어, 한 번만 계산했습니다. 따로 오간 돈이면 하나 더 더해 주세요.`;
  },
  enteredTwice({ entries }) {
    const told = entries.flatMap(({ id, otherId, isBill }) => {
      const event = visible(otherId) && visible(id);
      // One of them may have been corrected since: it must not be cancelled for the other.
      const isRepeated = event && repeatsOf(event, isBill).some((row) => row.id === otherId);
      return (isRepeated && tellEntry(event, isBill)) || [];
    });
    const rest = told.length - MOST_NAMED;
    const named = told.slice(0, MOST_NAMED).join(', ') + (rest > 0 ? ` 외 ${rest}건` : '');
    return named
      ? `⚠️ ${named}: 다른 기기에서도 같은 날짜에 같은 금액을 등록했습니다. 같은 거래를 두 번 적었다면 하나를 취소해 주세요.`
      : '';
  },
  paymentsLeft({ id, former }) {
    const job = visible(id);
    return (job && findClient(former) && noteOnPaymentsLeft(job, job.client_name ?? '')) || '';
  },
  surplus({ id, amountBefore, received }) {
    const job = visible(id);
    const note = job && noteOnSurplus({ amount: amountBefore }, job, received);
    return note ? `⚠️ '${readable(job).title}' 금액과 수금을 두 기기에서 각각 고쳤습니다.${note}` : '';
  },
  invoiced({ id }) {
    const sale = visible(id);
    return sale && invoiceToCorrect(sale)
      ? `🧾 세금계산서를 발행하는 사이 다른 기기에서 매출을 고쳤습니다. ${tellCorrection(sale)}: 수정세금계산서를 발행해 주세요.`
      : '';
  },
};

const isPaymentOf = (row: EnrichedStatement, sum: number) => isVoucherRow(row) && paymentOf(row).sum === sum;

/**
 * Of what was entered twice, the entry that can go: a payment by itself, never the job that it has paid. Two people who tap
 * at the same time mean the same one.
 */
const TWICE: { [K in Kind]?: (warning: Kinds[K]) => readonly EnrichedStatement[] } = {
  paidByBoth({ client, sum }) {
    const paid = sum || -computePartySignedBalance(client, true);
    return getPartyLedger(client, true).filter((row) => isPaymentOf(row, paid));
  },
  enteredTwice({ entries }) {
    const [entry, ...more] = entries;
    if (!entry || more.length) return [];
    const rows = [entry.id, entry.otherId].flatMap((id) => findLedgerRow(id) ?? []);
    return entry.isBill ? rows : rows.filter(isVoucherRow);
  },
};

const countBoth = ({ id, sum, received }: Kinds['countedOnce']): ToastAction => ({
  label: `${formatWon(sum)} 하나 더하기`,
  run() {
    const event = findRow('cal_events', id);
    // Both may tap at the same time.
    if (!event || receivedOn(event) !== received) return undefined;
    return commitRows({ cal_events: setPaymentByHand([id], received + sum) }, { audit: event.title });
  },
});

function actionOn({ content }: Memo): ToastAction | undefined {
  const { kind, ...warning } = JSON.parse(content ?? '') as MoneyWarning;
  if (kind === 'countedOnce') return countBoth(warning as Kinds['countedOnce']);
  const rows = (TWICE[kind] as ((warning: unknown) => readonly EnrichedStatement[]) | undefined)?.(warning);
  const second = rows?.toSorted((a, b) => a.createdAt - b.createdAt || a.id.localeCompare(b.id)).at(-1);
  return (
    second && {
      label: `${formatWon(second.totalAmount || second.funds)} 하나 취소`,
      run: () => quickDeleteEventById(second.id, null, true),
    }
  );
}

const SCOPE = 'money_warning';

function textOf({ content }: Memo): string {
  try {
    const { kind, ...warning } = JSON.parse(content ?? '') as MoneyWarning;
    return (TEXTS[kind] as (warning: unknown) => string)(warning);
  } catch {
    // A later version may know other kinds.
    return '';
  }
}

/** A warning can come before the entries that it is about. */
let isWaiting = false;
/** By the id of the row. Two devices that come back online together warn of the same in two rows. */
const shown = new Map<string, string>();
const isShown = (text: string) => [...shown.values()].includes(text);
/** The same with those that have been put right, perhaps by the warning's own button: it is read only then. */
const told = new Map<string, string>();

function showWarnings(): void {
  const waiting = hasFinancePermission()
    ? state.memos.filter(({ scope, is_deleted }) => scope === SCOPE && !is_deleted)
    : [];
  // One of the two may have been cancelled since.
  const ids = new Set(waiting.filter((memo) => textOf(memo)).map(({ id }) => id));
  isWaiting = ids.size < waiting.length;
  for (const [id, text] of shown) {
    if (ids.has(id)) continue;
    shown.delete(id);
    if (!isShown(text)) dropLastingToast(text);
  }
  for (const memo of waiting) {
    const text = shown.has(memo.id) ? '' : textOf(memo);
    if (!text) continue;
    const isNew = !isShown(text);
    shown.set(memo.id, text);
    told.set(memo.id, text);
    if (isNew) showToast(text, 'lasting', actionOn(memo));
  }
}

/** Changes are combined again when they are sent, if the cloud has changed meanwhile. */
const noted = new Set<string>();

export function warnOfMoney(warning: MoneyWarning): void {
  const content = JSON.stringify(warning);
  // Two windows of one device notice the same.
  const id = `${SCOPE}_${_fnv1aHex(content, 1)}${_fnv1aHex(content, 2)}`;
  if (noted.has(id)) return;
  noted.add(id);
  const memo = { id, scope: SCOPE, title: '', content, created_at: now() };
  if (mayChangeRow('cal_memos', memo)) void commitRows({ cal_memos: [memo] });
}

export function followMoneyWarnings(): void {
  warningRead.on((read) => {
    const ids = [...told].flatMap(([id, text]) => (text === read && findRow('cal_memos', id) ? id : []));
    for (const id of ids) shown.delete(id);
    void removeRows('cal_memos', ids);
  });
  const startAnew = () => {
    dropLastingToasts();
    shown.clear();
    told.clear();
  };
  workspaceEntered.on(startAnew);
  let viewer = viewerKey();
  userChanged.on(() => {
    if (viewer === viewerKey()) return;
    viewer = viewerKey();
    startAnew();
    showWarnings();
  });
  rowsChanged.on(({ table, ids }) => {
    // Until the user is known, everybody may see money.
    if ((table === 'cal_memos' && ids) || (table === 'cal_events' && (shown.size || isWaiting)))
      showWarnings();
  });
  // A warning can come before the rows that it is about.
  cloudReloaded.on(showWarnings);
  schedulerTicked.on(showWarnings);
}
