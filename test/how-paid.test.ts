/** Wherever a line or form says how it was paid, the same follows for what is owed. */
import { expect, test } from 'vitest';
import { buildDocument, completeForm } from '../src/books/documents/document';
import { withParty, withPayMethod } from '../src/books/documents/form-rules';
import { formForDocument, formForNewDocument } from '../src/books/documents/form-values';
import { quickLedgerEntry } from '../src/books/documents/quick-entry';
import { bookEntry } from '../src/books/entries';
import { getStatementDetails, notedBookOfMoney } from '../src/books/rules/ledger/details';
import { findLedgerRow } from '../src/books/rules/ledger/ledgers';
import { isMarkedPaid } from '../src/books/rules/settlement/replaced-payment';
import { eventDraft } from '../src/calendar/event-modal/draft';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import { quickChangePaymentStatus } from '../src/clients/settlement/payments';
import { buildLedgerEntry, entryDraft } from '../src/clients/settlement/quick-entry';
import { commitRows } from '../src/core/data/rows';
import { state } from '../src/core/state';
import type { CalendarEvent } from '../src/core/types';
import { today } from '../src/core/values/dates';
import { giroDraft, submitQuickGiroBill } from '../src/giro/quick-entry';
import { methodInJob, methodInTitle, storedMethod } from '../src/korean/money/payment-methods';
import {
  onErpVoucherPaidAmountInput,
  onErpVoucherPayMethodChange,
  voucherDraft,
} from '../src/ledger/voucher/draft';
import { entryOf } from '../src/ocr/save/statements';
import { ocrDraft, readForm } from '../src/ocr/studio/state';
import { LAST_LINE, quickDraft } from '../src/statements/quick-entry/form';
import { aClient } from './fixtures';
import { openJob } from './job-form';

const PARTY = '하늘카페';
const owed = (event: CalendarEvent, isSales: boolean) => getStatementDetails(event, isSales).unpaidAmount;
/**
 * A refused entry throws its problem, so that the test fails with the reason and not later on a
 * missing event.
 */
const booked = (entry: Parameters<typeof bookEntry>[0]) => {
  const result = bookEntry(entry);
  if ('problem' in result) throw new Error(result.problem);
  return result.event;
};

type Proof = 'unissued' | 'issued' | 'card' | 'cash_receipt';
/**
 * A way to enter one bill: `open` starts it, `choose` may follow several times, and `save` returns
 * the event. The drafts are shared by all tests in this file, so `open` has to clear what the last
 * one left.
 */
interface Place {
  open(isSales: boolean): void;
  choose(proof: Proof): void;
  save(isSales: boolean): CalendarEvent | Promise<CalendarEvent>;
}
/**
 * Every place enters the same 110,000 for the same party, so that one table of cases can be held
 * against all of them.
 */
const PLACES: Record<string, Place> = {
  'the job form': {
    open(isSales) {
      openJob();
      eventDraft.set({ title: '간판', client: PARTY });
      // A purchase has its sum in another field and a status of its own; a sale keeps the status
      // that the form opened with.
      eventDraft.set(isSales ? { amount: 110_000 } : { paymentStatus: 'expense', expenseAmount: 110_000 });
    },
    choose: (taxInvoiceStatus) => eventDraft.set({ taxInvoiceStatus }),
    async save() {
      await saveEventFromModal();
      // Relies on the new job being the last of the events.
      return state.events.at(-1)!;
    },
  },
  "the settlement's line": {
    open: (isSales) => {
      entryDraft.reset();
      entryDraft.set({ client: PARTY, title: '간판', amount: 110_000, kind: isSales ? 'unpaid' : 'expense' });
    },
    choose: (proof) => entryDraft.set({ proof }),
    save: () => buildLedgerEntry(entryDraft.get()),
  },
  "the ledger's line": {
    // The side isn't known to this draft: it enters with `save`, as it does for the scanned paper.
    open: () => {
      quickDraft.reset();
      quickDraft.set({ date: today(), party: PARTY, items: '간판', amount: 110_000 });
    },
    // A cash receipt is entered as a card here, so both proofs test the same choice in this place.
    choose: (proof) => quickDraft.set({ taxStatus: proof === 'cash_receipt' ? 'card' : proof }),
    save: (isSales) => booked(quickLedgerEntry(quickDraft.get(), isSales, '')),
  },
  'a scanned paper': {
    open: () => {
      ocrDraft.reset();
      ocrDraft.set({ vendorName: PARTY, date: today(), total: 110_000 });
    },
    choose: (taxStatus) => ocrDraft.set({ taxStatus }),
    save: (isSales) => booked(entryOf(readForm(), isSales, { cards: [], showOnCalendar: true, photo: '' })),
  },
  'the voucher form': {
    // The three sums are given together and have to agree: 100,000 and 10,000 of tax make 110,000.
    open: (isSales) =>
      voucherDraft.reset({
        ...formForNewDocument(isSales ? 'sales' : 'purchase', PARTY, today()),
        ...{ total: 110_000, supply: 100_000, vat: 10_000 },
      }),
    // This form is asked for the method instead of the proof, so each proof stands for one: an
    // issued invoice for the bank, an unissued one for credit.
    choose: (proof) =>
      onErpVoucherPayMethodChange(
        ({ card: '카드', cash_receipt: '현금', issued: '은행', unissued: '외상' } as const)[proof],
      ),
    save: () => buildDocument(completeForm(voucherDraft.get()), undefined),
  },
};

/**
 * The proofs are chosen one after another and the last one decides: a card that is taken back for
 * `unissued` leaves the bill open again, while a card changed for a cash receipt keeps it paid.
 */
const CASES: [proofs: Proof[], paid: boolean][] = [
  [['card'], true],
  [['cash_receipt'], true],
  [['issued'], false],
  [['card', 'unissued'], false],
  [['card', 'cash_receipt'], true],
  [['issued', 'card', 'issued'], false],
];
// Each place is tried for both sides with each case, which makes 5 × 2 × 6 = 60 tests.
test.each(
  Object.keys(PLACES).flatMap((place) =>
    [true, false].flatMap((isSales) =>
      CASES.map(([proofs, isPaid]) => [place, isSales ? 'sale' : 'purchase', proofs, isPaid] as const),
    ),
  ),
)('%s: a %s with the proof %j', async (name, side, proofs, isPaid) => {
  const [place, isSales] = [PLACES[name]!, side === 'sale'];
  // What the firm spends is paid there, whatever proves it.
  const isAlwaysPaid = name === "the settlement's line" && !isSales;
  // There the method is chosen, by which a bill may still be to be paid.
  const isProof = name !== 'the voucher form';
  place.open(isSales);
  for (const proof of proofs) place.choose(proof);
  // Either the whole sum is owed or nothing. For a card, the ledger's line gives 0 and the voucher
  // form 110,000; a purchase in the settlement's line gives 0 even with an issued invoice.
  expect(owed(await place.save(isSales), isSales)).toBe((isPaid && isProof) || isAlwaysPaid ? 0 : 110_000);
});

test('a deposit, and what is chosen after the proof, stay', () => {
  for (const name of ["the settlement's line", "the ledger's line", 'a scanned paper']) {
    const place = PLACES[name]!;
    place.open(true);
    place.choose('card');
    // All three drafts are set to unpaid, though only the one of this round is saved. The others
    // do no harm, since each place resets its own draft when it opens.
    entryDraft.set({ kind: 'unpaid' });
    quickDraft.set({ payStatus: 'unpaid' });
    ocrDraft.set({ payStatus: 'unpaid' });
    // The name is compared too, so that a failure tells which place it was.
    expect([name, owed(place.save(true) as CalendarEvent, true)]).toEqual([name, 110_000]);
  }
  PLACES['the voucher form']!.open(true);
  // 30,000 of 110,000 is a part payment, and neither the card nor credit chosen afterwards may
  // turn it into all or nothing.
  onErpVoucherPaidAmountInput(30_000);
  for (const method of ['카드', '외상'] as const) {
    onErpVoucherPayMethodChange(method);
    expect(voucherDraft.get()).toMatchObject({ paid: 30_000, payStatus: 'partial' });
  }
});

// An issued invoice that was paid stays paid after a card is chosen and taken back, as it was paid
// before the card. Where the line began with the card, the payment came from the card and goes
// with it.
test('the line after one that was paid by transfer is so again when a card is taken back', () => {
  quickDraft.reset();
  for (const [taxStatus, before, after] of [
    ['issued', 'paid', 'paid'],
    ['card', 'paid', 'unpaid'],
  ] as const) {
    // `LAST_LINE` marks these values as carried over from the line before, not as chosen by the
    // user in this one.
    quickDraft.set({ taxStatus, payStatus: before }, LAST_LINE);
    // The second case starts with the card, so there is nothing to choose before it is taken back.
    if (taxStatus !== 'card') quickDraft.set({ taxStatus: 'card' });
    quickDraft.set({ taxStatus: 'issued' });
    expect(quickDraft.get().payStatus).toBe(after);
  }
});

test("a utility bill isn't paid because another issuer's was", async () => {
  // The issuer is set in a step of its own, so that `chosen` comes after whatever follows from the
  // issuer. The second call chooses no status, and so shows what the draft takes over from the
  // first bill.
  const enter = async (issuer: string, chosen = {}) => {
    giroDraft.set({ issuer });
    giroDraft.set({ amount: 185_000, ...chosen });
    await submitQuickGiroBill();
    return isMarkedPaid(state.events.find((event) => event.client_name === issuer)!);
  };
  expect(await enter('한국전력공사', { payStatus: 'paid' })).toBe(true);
  expect(await enter('국민건강보험공단')).toBe(false);
});

test('a supplier who is always paid by card is owed nothing; a customer who mostly pays so may still owe', () => {
  // Both clients have the same card terms and differ in the side they trade on, which has to
  // decide the outcome.
  const memo = '[거래방식: 카드거래]';
  state.clients = [
    aClient({ client_name: '카드자재', grade: 'partner', memo: `[거래구분: purchase] ${memo}` }),
    aClient({ client_name: '카드손님', memo: `[거래구분: sales] ${memo}` }),
  ];
  // Each party is taken twice: in a form opened for it, and in one opened for the card supplier
  // and then changed to it. The second way shows that the supplier's `paid` doesn't stick to the
  // next party, also to one without a card.
  const states = (['카드자재', '카드손님', '카드자재', PARTY] as const).map((party) => {
    const opened = formForNewDocument('purchase', party, today()).payStatus;
    return [opened, withParty(formForNewDocument('purchase', '카드자재', today()), party).payStatus];
  });
  expect(states.map(([, state]) => state)).toEqual(['paid', 'unpaid', 'paid', 'unpaid']);
  expect(states[0]![0]).toBe('paid');
  expect(withPayMethod(formForNewDocument('sales', PARTY, today()), '카드').payStatus).toBe('paid');
});

// One payment has three names: the job's method, the voucher's shorter one and the book where the
// money is entered. Each row holds the three that belong together.
test.each([
  ['카드결제', '카드', '신용카드'],
  ['현금', '현금', '현금출납부'],
  ['계좌이체', '은행', '보통예금'],
  ['어음/기타', '어음', '받을어음'],
])('a job that was paid by %s opens in its voucher as %s', async (inJob, inVoucher, book) => {
  openJob();
  eventDraft.set({
    title: '간판',
    client: PARTY,
    amount: 110_000,
    paymentStatus: 'paid',
    paidAmount: 110_000,
  });
  // The method is chosen after the job was marked as paid, in a step of its own.
  eventDraft.set({ paymentMethod: inJob });
  await saveEventFromModal();
  const row = findLedgerRow(state.events.at(-1)!.id)!;
  expect([formForDocument(row, true).payMethod, row.ledgerBook]).toEqual([inVoucher, book]);
  // And back, whichever form has stored it.
  expect([inJob, inVoucher].map((stored) => methodInJob(storedMethod(stored)!))).toEqual([inJob, inJob]);
});

// The proof goes before the client's terms: with a card the money is in the card book although the
// client buys on credit. Without a proof, cash terms lead to the cash book, and the other terms
// note no book.
test.each([
  ['', '외상거래', undefined],
  ['card', '외상거래', '신용카드'],
  ['', '현금거래', '현금출납부'],
  ['', '세금계산서', undefined],
])(
  'a sale with the proof "%s" to a client of the terms %s came into the book %s',
  async (proof, terms, book) => {
    state.clients = [aClient({ client_name: PARTY, memo: `[거래방식: ${terms}]` })];
    PLACES["the settlement's line"]!.open(true);
    entryDraft.set({ proof: proof || 'none' });
    const sale = buildLedgerEntry(entryDraft.get());
    // The sale is stored first, because the change of status finds it by its id.
    await commitRows({ cal_events: [sale] });
    await quickChangePaymentStatus(sale.id, 'paid');
    expect(notedBookOfMoney(findLedgerRow(sale.id)!)).toBe(book);
  },
);

// The word for card may also name the goods: 200 cards for 50,000 say nothing of the payment, and
// with cash at the end they were paid in cash. The short form for a company card counts as a card.
test.each([
  ['카드 다이소 3만원', '카드'],
  ['법카 주유 5만원', '카드'],
  ['철물점 실리콘 카드 7,700원', '카드'],
  ['점심 김밥 현금 1만2천원', '현금'],
  ['카드 200장 5만원', undefined],
  ['카드 200장 5만원 현금', '현금'],
  ['간판 33만원 어음', '어음'],
])('%s was paid by %s', (title, method) => {
  expect(methodInTitle(title)).toBe(method);
});
