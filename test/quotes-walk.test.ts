/**
 * A random walk through the quote centre by ordinary steps: quotes and jobs are written, loaded, written over for the next
 * client, saved, booked, printed, ordered again, repriced and paid by colleagues, deleted, and gone on with the next day.
 * Whatever the order, only the sale and the quote that the user means change, and get the price that the studio shows.
 * `QUOTES_SEED=7` repeats one walk.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type DocumentSource, priceDocument, sumOfItems } from '../src/books/documents/totals';
import { isSavedQuoteVaultEvent } from '../src/books/rules/classify';
import { computePartySignedBalance } from '../src/books/rules/ledger/ledgers';
import { togglePayment } from '../src/books/rules/settlement/payment-badge';
import { deleteEvent } from '../src/calendar/actions/delete-event';
import { eventDraft } from '../src/calendar/event-modal/draft';
import { openEventModal } from '../src/calendar/event-modal/open';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import { applyQuoteTotalToLedger, updateQuoteItemField } from '../src/calendar/quote-panel/quote-draft';
import { dayChanged } from '../src/core/app-events';
import { announceRows } from '../src/core/data/derived';
import { findRow } from '../src/core/data/rows';
import { state } from '../src/core/state';
import type { CalendarEvent } from '../src/core/types';
import { today } from '../src/core/values/dates';
import { bindStudioAutomatics } from '../src/quotes/studio/automatics';
import { onQsmClientInput } from '../src/quotes/studio/client';
import { readStudio, studioDraft } from '../src/quotes/studio/draft';
import { loadEventIntoQsmStudio, resetQsmStudio } from '../src/quotes/studio/open';
import { printFromQsmStudio } from '../src/quotes/studio/outputs';
import {
  addQsmItemRow,
  chooseStudioVatMode,
  removeQsmItemRow,
  updateQsmItemField,
} from '../src/quotes/studio/rows';
import { saveQsmStudioToCalendar } from '../src/quotes/studio/save';
import {
  deleteVaultQuote,
  loadSavedQuoteFromVault,
  promoteVaultQuoteToCalendar,
  restorePreviousVaultVersion,
  saveQsmToQuoteVault,
} from '../src/quotes/vault/commands';
import { keepNumbersApart } from '../src/quotes/vault/own-number';
import { clientOf, formOfQuote, nextVersion, vaultDataOf } from '../src/quotes/vault/saved-quote';
import { openModals } from '../src/ui/modal/modal-stack';
import { aClient } from './fixtures';
import { applyRows } from './ledger';
import { openFirm } from './no-page';
import { randomOf, walksOf } from './random';

type Answer = 'update' | 'new' | undefined;
const user = vi.hoisted(() => ({
  answer: (): Answer => undefined,
  printed: '',
}));
vi.mock('../src/ui/modal/dialogs', async (original) => ({
  ...(await original<typeof import('../src/ui/modal/dialogs')>()),
  confirmAction: async () => true,
  askWhichWay: async () => user.answer(),
}));
vi.mock('../src/papers/print', async (original) => ({
  ...(await original<typeof import('../src/papers/print')>()),
  renderPrintableQuoteWindow: async ({ client, ...paper }: DocumentSource & { client: string }) => {
    user.printed = `${client} ${priceDocument(paper).grandTotal}`;
  },
}));
// Whoever is typed here is meant, also when a longer name begins like it.
vi.mock('../src/calendar/actions/party-question', () => ({
  partyQuestion: () => undefined,
  payerOf: async (party: string) => party,
}));
vi.mock('../src/calendar/actions/deposit-question', async (original) => ({
  ...(await original<typeof import('../src/calendar/actions/deposit-question')>()),
  askAboutDeposit: async ({ typed }: { typed: number }) => ({ received: typed, usesCredit: false }),
}));
vi.mock('../src/core/store', async (original) => ({
  ...(await original<typeof import('../src/core/store')>()),
  saveChangesNow: async () => undefined,
}));
vi.mock('../src/core/toast', async (original) => ({
  ...(await original<typeof import('../src/core/toast')>()),
  showToast: () => undefined,
}));

const WALKS = walksOf('QUOTES', 30);
const STEPS = 60;
const CLIENTS = ['하늘카페', '하늘', '금강건설'];

bindStudioAutomatics();
keepNumbersApart();
beforeEach(() => {
  openFirm(
    [
      aClient({ client_name: '하늘카페' }),
      aClient({ client_name: '금강건설', memo: '[세금: vat_exclusive] 월말 결제' }),
    ],
    '2026-03-10T10:00:00',
  );
  resetQsmStudio();
});
afterEach(() => void vi.useRealTimers());

const rowOf = (id: string) => findRow('cal_events', id)!;
const isLive = (id: string) => Boolean(id) && !rowOf(id).is_deleted;
const textsOf = (isWanted: (event: CalendarEvent) => boolean, text: (event: CalendarEvent) => string) =>
  new Map(
    state.events
      .filter((event) => !event.is_deleted && isWanted(event))
      .map((event) => [event.id, text(event)]),
  );
const sales = () =>
  textsOf(
    (event) => !isSavedQuoteVaultEvent(event),
    ({ client_name, amount }) => `${client_name} ${amount}`,
  );
const quotes = () =>
  textsOf(isSavedQuoteVaultEvent, (quote) => `${clientOf(quote)} ${vaultDataOf(quote).totalAmount}`);
const changedIn = (before: Map<string, string>, after: Map<string, string>) =>
  [...new Set([...before.keys(), ...after.keys()])].filter((id) => before.get(id) !== after.get(id));
const balances = () =>
  Object.fromEntries(CLIENTS.map((name) => [name, computePartySignedBalance(name, true)]));
/** What is only offered is no debt. */
const billedOn = (id: string) =>
  isLive(id) && rowOf(id).payment_status !== 'none' ? Number(rowOf(id).amount) : 0;
const shown = () => `${readStudio().client} ${readStudio().priced.grandTotal}`;

test.each(WALKS)('walk %i through the quote centre books what is meant, as it is shown', async (seed) => {
  state.workspaceId = `quotes ${seed}`;
  const random = randomOf(seed * 7919 + 3);
  const pick = <T>(list: readonly T[]): T => list[random(list.length)]!;
  const price = () => 11_000 * (1 + random(90));
  const log: string[] = [];
  const fail = () => `seed ${seed}\n${log.join('\n')}`;

  /** The sale that the user has before them in the studio; empty for one that is still to be booked. */
  let meant = '';
  const jobOfQuote = new Map<string, string>();
  /** A colleague has changed the open document. It comes in with the next save, and is shown from then on. */
  let isStale = false;
  let isPaymentChosen = false;

  function begin(job: string) {
    meant = job;
    [isStale, isPaymentChosen] = [false, false];
  }

  function noteColleague(id: string) {
    const { eventId, vaultId } = studioDraft.get();
    if ([eventId, vaultId, jobOfQuote.get(vaultId)].includes(id)) isStale = true;
  }

  async function book(save: () => unknown, offer = shown) {
    const [jobsBefore, quotesBefore, owed] = [sales(), quotes(), balances()];
    const [read, client] = [offer(), offer().split(' ')[0]!];
    const present = isLive(meant) && rowOf(meant).client_name === client ? meant : '';
    const billed = billedOn(present);
    let answer: Answer | 'unasked' = 'unasked';
    user.answer = () => {
      answer = random(6) ? (present ? 'update' : 'new') : undefined;
      log.push(`  asked: ${answer}`);
      return answer;
    };
    const isPaid = offer === shown && studioDraft.get().paymentStatus === 'paid';
    await save();
    if (!answer) {
      expect([sales(), quotes()], fail()).toEqual([jobsBefore, quotesBefore]);
      return;
    }
    const [job = present, ...others] = changedIn(jobsBefore, sales());
    log.push(`  ${present ? 'the same' : 'a new'} sale: ${jobsBefore.get(job)} → ${sales().get(job)}`);
    expect(others, fail()).toEqual([]);
    if (present) expect(job, fail()).toBe(present);
    else expect(job && !jobsBefore.has(job), fail()).toBe(true);
    expect(sales().get(job), fail()).toBe(isStale ? shown() : read);
    for (const id of changedIn(quotesBefore, quotes())) {
      expect(quotesBefore.get(id)?.split(' ')[0], fail()).toBe(client);
      expect(quotes().get(id), fail()).toBe(sales().get(job));
    }
    const isPaidNow = isPaid && !present && (isPaymentChosen || answer === 'unasked');
    const more = isPaidNow ? 0 : billedOn(job) - billed;
    const expected = { ...owed, [client]: owed[client]! + more };
    if (present && isPaymentChosen) expected[client] = balances()[client]!;
    expect(balances(), fail()).toEqual(expected);
    begin(job);
    const { vaultId } = studioDraft.get();
    if (vaultId) jobOfQuote.set(vaultId, job);
  }

  /** No sale changes, and no quote but one of the studio's client. */
  async function keep(save: () => unknown) {
    const [before, jobs, owed, read] = [quotes(), sales(), balances(), shown()];
    await save();
    expect([sales(), balances()], fail()).toEqual([jobs, owed]);
    const [id, ...others] = changedIn(before, quotes());
    expect(others, fail()).toEqual([]);
    if (!id) return;
    log.push(`  quote: ${before.get(id)} → ${quotes().get(id)}`);
    const client = read.split(' ')[0]!;
    expect(quotes().get(id), fail()).toBe(isStale ? shown() : read);
    expect(before.get(id)?.split(' ')[0] || client, fail()).toBe(client);
    if (isLive(meant) && rowOf(meant).client_name === client) jobOfQuote.set(id, meant);
    // After a quote for the next client, the first one typed again may be a third order.
    else if (!studioDraft.get().eventId) meant = '';
  }

  const withJob = (act: (id: string) => unknown) => () => {
    const id = pick([...sales().keys()]);
    log.push(`  ${sales().get(id)}`);
    return id && act(id);
  };
  const withQuote = (act: (id: string, quote: CalendarEvent) => unknown) => () => {
    const id = pick([...quotes().keys()]);
    log.push(`  ${quotes().get(id)}`);
    return id && act(id, rowOf(id));
  };
  function typeClient() {
    const client = pick(CLIENTS);
    studioDraft.set({ client });
    onQsmClientInput(client);
    log.push(`  ${client}`);
  }
  async function onCalendar(id: string, fill: () => void) {
    openEventModal(id, today());
    openModals.set(['event-modal']);
    fill();
    await saveEventFromModal();
    openModals.set([]);
  }

  const STEPS_OF: Record<string, () => unknown> = {
    'new document'() {
      resetQsmStudio();
      begin('');
      // Who has only asked for a price is named later.
      if (random(3)) typeClient();
      updateQsmItemField(0, 'name', '간판');
      updateQsmItemField(0, 'unitPrice', price());
    },
    'another client': typeClient,
    'another price': () => updateQsmItemField(0, 'unitPrice', price()),
    'a row more': () => addQsmItemRow(`시트 ${log.length}`, 1 + random(3), price()),
    'a row less': () => studioDraft.get().items.length > 1 && removeQsmItemRow(1),
    discount: () => readStudio().priced.grandTotal > 50_000 && addQsmItemRow('할인', 1, -10_000),
    'VAT mode': () => chooseStudioVatMode(pick(['inclusive', 'exclusive', 'none'])),
    payment() {
      isPaymentChosen = true;
      studioDraft.set({ paymentStatus: pick(['unpaid', 'billed', 'paid']) });
    },
    'to the vault': () => keep(() => saveQsmToQuoteVault()),
    async 'to the vault as a new quote'() {
      const { vaultId } = studioDraft.get();
      if (!vaultId) return;
      meant = '';
      await keep(() => saveQsmToQuoteVault(true));
      if (studioDraft.get().vaultId !== vaultId) begin('');
    },
    async print() {
      const read = shown();
      const docType = pick(['quote', 'statement'] as const);
      // A statement asks for what was booked, when a quote that was saved since offers another price.
      const isBillOfQuote = docType === 'statement' && studioDraft.get().vaultId;
      const texts = isBillOfQuote ? [read, sales().get(meant)] : [read];
      user.printed = '';
      await keep(() => printFromQsmStudio(docType));
      if (user.printed && !isStale) expect(texts, fail()).toContain(user.printed);
    },
    'to the calendar': () =>
      readStudio().client && readStudio().priced.grandTotal && book(saveQsmStudioToCalendar),
    'load quote': withQuote(async (id) => {
      await loadSavedQuoteFromVault(id);
      begin(jobOfQuote.get(id) ?? '');
      expect(shown(), fail()).toBe(quotes().get(id));
    }),
    'earlier version': withQuote(async (id, quote) => {
      if (!vaultDataOf(quote).versionHistory.length) return;
      await restorePreviousVaultVersion(id);
      begin(jobOfQuote.get(id) ?? '');
    }),
    'book quote': withQuote(async (id, quote) => {
      if (!clientOf(quote)) return;
      begin(jobOfQuote.get(id) ?? '');
      await book(
        async () => promoteVaultQuoteToCalendar(id),
        () => quotes().get(id)!,
      );
    }),
    'load job': withJob(async (id) => {
      await loadEventIntoQsmStudio(id);
      begin(id);
      expect(shown(), fail()).toBe(sales().get(id));
    }),
    'order again': withJob(async (id) => {
      if (rowOf(id).start_date >= today()) return;
      await loadEventIntoQsmStudio(id);
      studioDraft.set({ date: today() });
      begin('');
      if (random(2)) await keep(() => saveQsmToQuoteVault());
      await book(saveQsmStudioToCalendar);
    }),
    'a job on the calendar': () =>
      onCalendar('', () => eventDraft.set({ title: '배너', client: pick(CLIENTS), amount: price() })),
    'a colleague reprices a job': withJob(async (id) => {
      noteColleague(id);
      await onCalendar(id, () => {
        updateQuoteItemField(0, 'unitPrice', price());
        applyQuoteTotalToLedger();
      });
    }),
    'a colleague reprices a quote': withQuote((id, quote) => {
      const form = formOfQuote(quote);
      const items = form.items.with(0, { ...form.items[0]!, unitPrice: price() });
      const source = { items, total: sumOfItems(items, form.vatMode), vatMode: form.vatMode };
      if (source.total <= 0) return;
      noteColleague(id);
      applyRows([
        nextVersion(quote, { ...form, ...source, booked: undefined, priced: priceDocument(source) }),
      ]);
    }),
    'the client pays': withJob((id) => billedOn(id) && applyRows(togglePayment(id))),
    'delete job': withJob((id) => random(2) && deleteEvent(id)),
    'delete quote': withQuote((id) => {
      if (random(2)) return;
      noteColleague(id);
      return deleteVaultQuote(id);
    }),
    'next day'() {
      vi.setSystemTime(Date.now() + 86_400_000);
      dayChanged.emit();
    },
  };

  for (let step = 0; step < STEPS; step++) {
    const [name, take] = pick(Object.entries(STEPS_OF));
    log.push(name);
    vi.setSystemTime(Date.now() + 60_000);
    await take();
  }
});

test('what was typed since a quote was saved stays when its client is named, who gets VAT on top', async () => {
  updateQsmItemField(0, 'name', '간판');
  updateQsmItemField(0, 'unitPrice', 1_000_000);
  await saveQsmToQuoteVault();
  updateQsmItemField(0, 'unitPrice', 2_000_000);
  studioDraft.set({ client: '금강건설' });
  onQsmClientInput('금강건설');
  const read = shown();
  await printFromQsmStudio('quote');
  expect([read, user.printed, ...quotes().values()]).toEqual(Array(3).fill('금강건설 2200000'));
});

test.each(['new', 'update', undefined] as const)(
  'the deleted job in the studio comes back only when it is updated: %s',
  async (answer) => {
    studioDraft.set({ client: '하늘카페' });
    updateQsmItemField(0, 'unitPrice', 500_000);
    await saveQsmStudioToCalendar();
    await deleteEvent([...sales().keys()][0]!);
    vi.setSystemTime(Date.now() + 10 * 86_400_000);
    updateQsmItemField(0, 'unitPrice', 300_000);
    user.answer = () => answer;
    await saveQsmStudioToCalendar();
    expect([...sales().values()]).toEqual(answer ? ['하늘카페 300000'] : []);
  },
);

test('of two quotes that two PCs gave the same number, the later gets another', async () => {
  const save = async (client: string) => {
    resetQsmStudio();
    studioDraft.set({ client });
    updateQsmItemField(0, 'unitPrice', 500_000);
    return (await saveQsmToQuoteVault())!;
  };
  const own = await save('하늘카페');
  const theirs = (id: string, created_at: string) => ({ ...own, id, client_name: '금강건설', created_at });
  const hearOf = (quote: CalendarEvent) => {
    applyRows([quote]);
    announceRows('cal_events', 'remote', [quote.id]);
  };
  const numbers = () => [own.id, 'earlier', 'later'].map((id) => vaultDataOf(rowOf(id)).quoteNo.slice(-4));
  hearOf(theirs('later', '2026-03-10T23:00:00Z'));
  hearOf(theirs('earlier', '2026-03-01T00:00:00Z'));
  expect(numbers()).toEqual(['0002', '0001', '0001']);
});

test("a sale to the neighbour, written over an open quote, isn't that quote's", async () => {
  const [first, next] = ['하늘카페', '하늘'];
  studioDraft.set({ client: first });
  updateQsmItemField(0, 'name', '간판');
  updateQsmItemField(0, 'unitPrice', 500_000);
  await saveQsmToQuoteVault();
  vi.setSystemTime(Date.now() + 86_400_000);
  studioDraft.set({ client: next, paymentStatus: 'unpaid' });
  await saveQsmStudioToCalendar();
  expect(rowOf([...sales().keys()][0]!).start_date).toBe(today());
  await promoteVaultQuoteToCalendar([...quotes().keys()][0]!);
  expect([...sales().values()].sort()).toEqual([`${next} 500000`, `${first} 500000`].sort());
});

test('the rest of a quote that is ordered a week later is a sale of its own', async () => {
  studioDraft.set({ client: '하늘카페' });
  const rows = { A동: 1_000_000, B동: 2_000_000, 간판: 500_000 };
  Object.entries(rows).forEach(([name, price], at) => {
    if (at) addQsmItemRow();
    updateQsmItemField(at, 'name', name);
    updateQsmItemField(at, 'unitPrice', price);
  });
  await saveQsmToQuoteVault();
  removeQsmItemRow(1);
  await saveQsmToQuoteVault();
  const [quote = ''] = quotes().keys();
  await promoteVaultQuoteToCalendar(quote);
  vi.setSystemTime(Date.now() + 7 * 86_400_000);
  await restorePreviousVaultVersion(quote);
  removeQsmItemRow(2);
  removeQsmItemRow(0);
  user.answer = () => 'new';
  await saveQsmStudioToCalendar();
  expect([...sales().values()].sort()).toEqual(['하늘카페 1500000', '하늘카페 2000000']);

  const [first = ''] = [...sales()].find(([, text]) => text.endsWith(' 1500000'))!;
  await loadEventIntoQsmStudio(first);
  updateQsmItemField(0, 'name', '어닝');
  updateQsmItemField(1, 'name', '시트지');
  updateQsmItemField(1, 'unitPrice', 100_000);
  await saveQsmStudioToCalendar();
  expect(sales().get(first), 'written over last month’s').toBe('하늘카페 1500000');
});
