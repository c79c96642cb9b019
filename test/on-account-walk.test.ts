/**
 * Months of an interior firm, in which money comes before its bill, goes back after it, and invoices are issued in between. What
 * each client is asked for by every paper, and what the tax office is told, are compared with a model of four sums.
 * `DEPOSITS_SEED=7` repeats one life.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { bookFromCard } from '../src/ai-secretary/actions/ledger/book';
import { cardOf, choicesFor } from '../src/ai-secretary/actions/ledger/entry-card';
import { clearConversation, conversation } from '../src/ai-secretary/conversation';
import { handleUserCommand } from '../src/ai-secretary/pipeline';
import { sumOf } from '../src/books/rules/amounts';
import { getLedgerData } from '../src/books/rules/classify';
import { asCorrected, correctionOf, salesToCorrect } from '../src/books/rules/issued-papers';
import { buildAllEnrichedPsmStatements, claimOn, findLedgerRow } from '../src/books/rules/ledger/ledgers';
import { bookDocument } from '../src/books/rules/settlement/booking';
import { taxedOf } from '../src/books/rules/tax-periods';
import type { MoneyOption } from '../src/books/titles/money';
import { returnIn } from '../src/books/titles/settled-debt';
import { saidOption } from '../src/calendar/automatics/money-choice';
import { openMoney, paymentOfForm, takeMoney } from '../src/calendar/automatics/open-money';
import { eventDraft } from '../src/calendar/event-modal/draft';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import { openMoneyIn, saveMobileQuickEvent } from '../src/calendar/phone/quick-add';
import { changeRows, commitRows, findRow } from '../src/core/data/rows';
import { state } from '../src/core/state';
import { addDays, today } from '../src/core/values/dates';
import { formatWon } from '../src/core/values/money';
import { openErpVoucherModal, saveErpVoucher, type VoucherPresets } from '../src/ledger/voucher/commands';
import { studioDraft } from '../src/quotes/studio/draft';
import { resetQsmStudio } from '../src/quotes/studio/open';
import { saveQsmStudioToCalendar } from '../src/quotes/studio/save';
import { buildInvoices } from '../src/taxmail/hometax/invoices';
import { baseStatements, exportChoice } from '../src/taxmail/hometax/selection';
import { openModals } from '../src/ui/modal/modal-stack';
import { aClient } from './fixtures';
import { openJob } from './job-form';
import { aDocument } from './ledger';
import { openFirm } from './no-page';
import { toldOf } from './payment-places';
import { randomOf, walksOf } from './random';

const user = vi.hoisted(() => ({ asked: [] as string[], choose: (values: string[]) => values[0] }));
vi.mock('../src/ui/modal/dialogs', async (original) => ({
  ...(await original<typeof import('../src/ui/modal/dialogs')>()),
  confirmAction: async ({ title = '', text }: { title?: string; text: string }) => {
    user.asked.push(`${title} ${text}`);
    return true;
  },
  askWhichWay: async ({
    title,
    text,
    choices,
  }: {
    title: string;
    text: string;
    choices: readonly { value: string }[];
  }) => {
    const answer = user.choose(choices.map(({ value }) => value));
    user.asked.push(`${title} ${text} → ${answer}`);
    return answer;
  },
}));
vi.mock('../src/core/store', async (original) => ({
  ...(await original<typeof import('../src/core/store')>()),
  saveChangesNow: async () => undefined,
}));

const LIVES = walksOf('DEPOSITS', 8);
const STEPS = 40;
/** Prices for it are named without their VAT. */
const FIRM = '하늘상사';
const CLIENTS = ['박지영', '누리한의원', '다래빌라', FIRM];
const WORKERS = ['한목수', '정타일'];
/** All else is known without a question. */
const MAY_ASK = /^(?:반품한 물건값은|일도 취소되었나요|이미 적어 둔 돈인가요|지난 달 장부가)/;

beforeEach(() => {
  const nothing = () => null;
  vi.stubGlobal('localStorage', { getItem: nothing, setItem: nothing, removeItem: nothing });
  openFirm(
    CLIENTS.map((client_name) =>
      aClient({ client_name, memo: client_name === FIRM ? '[세금: vat_exclusive]' : '' }),
    ),
    '2026-03-02T09:00:00+09:00',
  );
  clearConversation();
  exportChoice.patch({ scope: 'all' });
});
afterEach(() => void vi.useRealTimers());

interface Sale {
  client: string;
  price: number;
  work: string;
  /** The price of what came back of it, and what was let off. */
  returned: number;
}

const uploadNow = () =>
  sumOf(
    buildInvoices(baseStatements(), { month: '', groupByVendor: true, mergeAllMonths: false }),
    ({ supply, vat }) => supply + vat,
  );
const correctionsNow = () => sumOf(salesToCorrect(), (event) => correctionOf(event)!.total);

test.each(LIVES)('life %i: whoever pays ahead, or gets money back, owes the rest', async (seed) => {
  state.workspaceId = `on account ${seed}`;
  const random = randomOf(seed * 6007 + 11);
  const pick = <T>(list: readonly T[]): T => list[random(list.length)]!;
  const log: string[] = [];
  const where = () => `life ${seed}\n${log.join('\n')}`;
  user.choose = pick;

  const sales = new Map<string, Sale>();
  /** What came from each client, less what went back. */
  const received = new Map<string, number>();
  const writtenOff = new Map<string, number>();
  const offered = new Set<string>();
  const discounted = new Set<string>();
  const handedBack = new Set<string>();
  /** Written off before the goods came back: that closes again what a refund would open. */
  const lossesReplaced = new Set<string>();
  /** What each worker is owed. */
  const owedTo = new Map<string, number>();
  let invoiced = 0;
  const add = (sums: Map<string, number>, name: string, sum: number) =>
    sums.set(name, (sums.get(name) ?? 0) + sum);
  const soldTo = (client: string) =>
    sumOf([...sales.values()], (sale) => (sale.client === client ? sale.price - sale.returned : 0));
  const owedBy = (client: string) =>
    soldTo(client) - (received.get(client) ?? 0) - (writtenOff.get(client) ?? 0);

  /** The bills that the advance may be for, or the next one. */
  const placesOf = (line: string, options: readonly MoneyOption[]) =>
    options.filter(
      ({ isAhead, kind }) =>
        isAhead && (kind === 'repaid' || kind === 'prepaid_out') === line.endsWith('지급'),
    );
  const say = {
    async phone(line: string) {
      const options = openMoneyIn(line);
      const choice = saidOption(line, options) ?? pick(placesOf(line, options));
      await saveMobileQuickEvent(line, undefined, choice);
    },
    async form(title: string) {
      openJob('', today());
      eventDraft.set({ title });
      const form = eventDraft.get();
      const open = pick(placesOf(title, openMoney(form)));
      if (open && !paymentOfForm(form)) {
        takeMoney(open);
        openModals.set(['event-modal', 'erp-voucher-modal']);
        await saveErpVoucher();
      }
      // Money alone has closed the form of the job.
      if (openModals.get().includes('event-modal')) await saveEventFromModal();
    },
    async assistant(said: string) {
      clearConversation();
      await handleUserCommand(
        said.replace(/(?:받음|지급)$/, (end) => (end === '지급' ? '송금했어' : '받았어')),
      );
      const { ledgerDraft } = conversation.get();
      const card = ledgerDraft && cardOf(ledgerDraft);
      if (card) await bookFromCard(choicesFor(ledgerDraft)[0]!, card);
    },
  };
  const voucher = async (presets: VoucherPresets, id = '', change?: () => void) => {
    openErpVoucherModal(id, presets);
    change?.();
    openModals.set(['erp-voucher-modal']);
    await saveErpVoucher();
  };

  const bills: Record<string, (client: string, work: string, sum: number) => Promise<unknown>> = {
    form: (client, work, sum) => say.form(`${client} ${work} ${sum / 10_000}만원`),
    phone: (client, work, sum) => say.phone(`${client} ${work} ${sum / 10_000}만원`),
    voucher: (party, memo, sum) => voucher({ direction: 'sales', party, memo, sum }),
    async 'quote studio'(client, name, unitPrice) {
      resetQsmStudio();
      studioDraft.set({ title: name, client, date: today(), items: [{ name, qty: 1, unitPrice }] });
      studioDraft.set({ vatMode: 'inclusive', paymentStatus: 'unpaid' });
      await saveQsmStudioToCalendar();
    },
  };

  const MOVES: Record<string, () => Promise<unknown>> = {
    async deposit() {
      const [way, client, sum] = [
        pick(['phone', 'form', 'assistant'] as const),
        pick(CLIENTS),
        1 + random(400),
      ];
      const line = `${client} ${pick(['계약금', '선금', '착수금'])} ${sum}만원 받음`;
      log.push(`  ${way}: ${line}`);
      add(received, client, sum * 10_000);
      await say[way](line);
    },
    async contract() {
      const [way, client, named] = [pick(Object.keys(bills)), pick(CLIENTS), 10_000 * (5 + random(900))];
      const price =
        client === FIRM && way !== 'quote studio' && way !== 'voucher' ? (named * 11) / 10 : named;
      log.push(`  ${way}: ${client} ${price}`);
      const known = new Set(state.events.map(({ id }) => id));
      const work = pick(['인테리어 공사', '욕실 공사', '간판 제작']);
      await bills[way]!(client, work, named);
      const job = state.events.find(({ id, amount }) => !known.has(id) && amount);
      sales.set(job?.id ?? `${known.size}`, { client, price, work, returned: 0 });
    },
    async 'contract with its deposit'() {
      const [way, client] = [pick(['phone', 'form'] as const), pick(CLIENTS.filter((name) => name !== FIRM))];
      const [price, sum] = [500 + random(400), 1 + random(400)];
      // It may be the work of a quote, or at the price of another job about that one.
      const rows = [...sales.keys()].flatMap((id) => findLedgerRow(id) ?? []);
      const known = rows.flatMap(({ totalAmount, unpaidAmount }) => [totalAmount, unpaidAmount]);
      if (known.includes(price * 10_000) || offered.has(client)) return;
      const line = `${client} 주방 공사 ${price}만원 계약금 ${sum}만원 받음`;
      log.push(`  ${way}: ${line}`);
      const before = new Set(state.events.map(({ id }) => id));
      await say[way](line);
      // The deposit may be a part of what was noted by itself before.
      const noted = user.asked.find((asked) => asked.endsWith('→ included')) ?? '';
      const credit = Number(/선입금 ([\d,]+)원/.exec(noted)?.[1]?.replaceAll(',', '') ?? 0);
      add(received, client, Math.max(0, sum * 10_000 - credit));
      const job = state.events.find(({ id, amount }) => !before.has(id) && amount)!;
      sales.set(job.id, { client, price: price * 10_000, work: '주방 공사', returned: 0 });
    },
    async 'advance to a worker'() {
      const [way, worker, sum] = [
        pick(['phone', 'form', 'assistant'] as const),
        pick(WORKERS),
        1 + random(100),
      ];
      const line = `${worker} 선금 ${sum}만원 지급`;
      log.push(`  ${way}: ${line}`);
      add(owedTo, worker, -sum * 10_000);
      await say[way](line);
    },
    async "a worker's bill"() {
      const [party, sum] = [pick(WORKERS), 10_000 * (1 + random(300))];
      log.push(`  ${party} ${sum}`);
      add(owedTo, party, sum);
      await commitRows({
        cal_events: bookDocument(aDocument('purchase', sum, { party, date: today() })).rows,
      });
    },
    async 'called off, and all money back'() {
      const client = pick(CLIENTS);
      const sum = received.get(client) ?? 0;
      log.push(`  ${client} ${sum}`);
      if (sum <= 0 || lossesReplaced.has(client)) return;
      const prices = new Map([...sales.keys()].map((id) => [id, findRow('cal_events', id)!.amount]));
      await voucher({ direction: 'payment', party: client, sum, isRefund: true });
      add(received, client, -sum);
      const calledOff = user.asked.find((asked) => asked.endsWith('→ cancelled'));
      if (!calledOff) return;
      const gone = [...sales].filter(([id]) => findRow('cal_events', id)!.amount !== prices.get(id));
      expect(calledOff, where()).toContain(`청구액 ${formatWon(sumOf(gone, ([, { price }]) => price))}이`);
      for (const [id] of gone) sales.delete(id);
    },
    async 'goods came back'() {
      const sale = pick([...sales.values()].filter(({ price, returned }) => price > returned));
      if (!sale) return;
      const { client, work, price, returned } = sale;
      // All of it is called by its price without VAT, and a part by what it comes to.
      const isWhole = client === FIRM && !returned && random(2) > 0;
      const sum = isWhole
        ? price
        : Math.min(price - returned, 10_000 * random((price - returned) / 10_000) + 1000);
      const said = isWhole ? Math.round(price / 1.1) : sum;
      log.push(`  ${client} ${work} ${said} of ${price} − ${returned}`);
      const before = new Map([...sales.keys()].map((id) => [id, findLedgerRow(id)]));
      const known = new Set(state.events.map(({ id }) => id));
      await voucher(returnIn(`${client} ${work} ${said}원 반품`, client));
      const { lowersSale = '' } = getLedgerData(state.events.find(({ id }) => !known.has(id)));
      expect(sales.get(lowersSale)?.client, where()).toBe(client);
      sales.get(lowersSale)!.returned += sum;
      if (user.asked.some((asked) => asked.endsWith('→ paid'))) {
        add(received, client, -sum);
        handedBack.add(client);
        return;
      }
      // What came back needn't be written off any more.
      const { _closings: closings, unpaidAmount } = before.get(lowersSale)!;
      const lost = sumOf(closings, (closing) => (closing.name === '대손' ? closing.sum : 0));
      const replaced = Math.min(lost, Math.max(0, sum - unpaidAmount));
      add(writtenOff, client, -replaced);
      if (replaced) lossesReplaced.add(client);
    },
    async 'another price'() {
      const [id, sale] =
        pick(
          [...sales].filter(
            ([, { client, price }]) => price > 0 && !writtenOff.has(client) && !discounted.has(client),
          ),
        ) ?? [];
      if (!id || !sale) return;
      const price = Math.max(10_000, sale.returned, sale.price + 10_000 * (random(40) - 20));
      log.push(`  ${sale.client} ${sale.price} → ${price}`);
      openJob(id);
      eventDraft.set({ amount: price });
      await saveEventFromModal();
      sale.price = price;
    },
    async 'written off'() {
      const client = pick(CLIENTS);
      const owed = owedBy(client);
      log.push(`  ${client} ${owed}`);
      if (owed <= 0) return;
      const sum = 10_000 * (1 + random(owed / 10_000));
      await voucher({ direction: 'collection', party: client, sum: Math.min(sum, owed), ledgerBook: '대손' });
      add(writtenOff, client, Math.min(sum, owed));
    },
    async discount() {
      const client = pick(CLIENTS);
      const owed = owedBy(client);
      log.push(`  ${client} ${owed}`);
      // What was handed back for goods that nobody had paid is a debt, and no sale.
      if (owed <= 0 || handedBack.has(client)) return;
      const known = new Set(state.events.map(({ id }) => id));
      const sum = Math.min(10_000 * (1 + random(owed / 10_000)), owed);
      await voucher({ direction: 'collection', party: client, sum, ledgerBook: '할인' });
      const { id } = state.events.find((event) => !known.has(event.id))!;
      for (const paid of findLedgerRow(id)!._paidStatements) sales.get(paid.id)!.returned += paid.amount;
      discounted.add(client);
    },
    async 'only an offer'() {
      const [id, sale] = pick([...sales].filter(([, { price, returned }]) => price > 0 && !returned)) ?? [];
      if (!id || !sale) return;
      log.push(`  ${sale.client} ${sale.price}`);
      openJob(id);
      // What money has come for was agreed on.
      if (findLedgerRow(id)!.receivedAmount) return;
      eventDraft.set({ paymentStatus: 'offer' });
      await saveEventFromModal();
      sales.delete(id);
      offered.add(sale.client);
    },
    async 'invoices uploaded'() {
      const rows = baseStatements();
      invoiced += uploadNow();
      log.push(`  ${rows.length} ${uploadNow()}`);
      await changeRows(
        'cal_events',
        rows.map(({ id }) => id),
        { tax_invoice_status: 'issued' },
      );
    },
    async 'corrections issued'() {
      log.push(`  ${correctionsNow()}`);
      invoiced += correctionsNow();
      await commitRows({ cal_events: salesToCorrect().map(asCorrected) });
    },
    async 'another day'() {
      vi.setSystemTime(new Date(`${addDays(today(), 1 + random(9))}T09:00:00+09:00`));
      state.selectedDate = today();
    },
  };

  state.selectedDate = today();
  for (let step = 0; step < STEPS; step++) {
    const [name, take] = pick(Object.entries(MOVES).slice(0, step < 5 ? 3 : undefined));
    log.push(`${step} ${today()} ${name}`);
    user.asked = [];
    await take();
    openModals.set([]);
    for (const text of user.asked) log.push(`    ? ${text.replaceAll('\n', ' ')}`);
    expect(
      user.asked.filter((text) => !MAY_ASK.test(text)),
      where(),
    ).toEqual([]);
    for (const client of CLIENTS) {
      const owed = owedBy(client);
      expect(claimOn(client).balance, `${client}\n${where()}`).toBe(owed);
      if (!state.events.some(({ client_name }) => client_name === client)) continue;
      const told = toldOf(client).owed;
      const asked = Object.fromEntries(Object.keys(told).map((place) => [place, Math.max(0, owed)]));
      expect(told, `${client}\n${where()}`).toEqual(asked);
    }
    for (const worker of WORKERS)
      expect(claimOn(worker, false).balance, `${worker}\n${where()}`).toBe(owedTo.get(worker) ?? 0);
    const sold = sumOf(CLIENTS, soldTo);
    const taxed = taxedOf(buildAllEnrichedPsmStatements(true), true, () => true);
    expect([invoiced + uploadNow() + correctionsNow(), taxed.supply + taxed.vat], where()).toEqual([
      sold,
      sold,
    ]);
  }
});
