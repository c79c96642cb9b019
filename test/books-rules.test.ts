/**
 * The books against a model of a few lines: a party's balance is what was billed less what was received. Two devices
 * change the same documents, each for a while on its own.
 */
import { expect, test } from 'vitest';
import { withoutChange } from '../src/backups/revert';
import {
  DIRECTION_LABELS,
  isAdvance,
  isSalesDirection,
  isSettlement,
  type VoucherDirection,
} from '../src/books/documents/directions';
import { buildDocument, completeForm } from '../src/books/documents/document';
import { formForDocument } from '../src/books/documents/form-values';
import { getClientDirectoryMap } from '../src/books/party/directory';
import { sumOf } from '../src/books/rules/amounts';
import { getLedgerData, withLedgerData } from '../src/books/rules/classify';
import {
  closingsIn,
  isPayable,
  isVoucherRow,
  isWriteOff,
  moneyIn,
  sumOfClosings,
} from '../src/books/rules/ledger/details';
import {
  computePartySignedBalance,
  findLedgerRow,
  getDatedLedger,
  getPartyLedger,
  type Ledger,
} from '../src/books/rules/ledger/ledgers';
import {
  bookDocument,
  deleteWithSettlement,
  restoreWithSettlement,
  revertWithSettlement,
  saveWithSettlement,
  setPaymentByHand,
} from '../src/books/rules/settlement/booking';
import { tallyOf } from '../src/clients/settlement/query';
import { announceRows } from '../src/core/data/derived';
import { findRow } from '../src/core/data/rows';
import { state } from '../src/core/state';
import { combineVersions } from '../src/core/sync/merge/combine';
import type { CalendarEvent } from '../src/core/types';
import { today } from '../src/core/values/dates';
import { buildPrintContext } from '../src/reports/context';
import { partyFigures } from '../src/statements/model/party-figures';
import { buildUnpaidKakaoMessage } from '../src/statements/unpaid/reminder-message';
import { ALL_MONTHS, figuresOf, periodOf } from '../src/taxmail/mail/figures';
import { aDocument, applyRows } from './ledger';
import { randomOf } from './random';

/**
 * `step` picks one random change, enters its expected figures in a model and returns the rows that
 * the booking rules produce for it; the tests apply these to the global `state`. `expectModel`
 * then derives balances from the model and compares them with the ledgers, the allocations of each
 * payer and every reader of a client's debt. One test checks after each step. The other plays two
 * devices in turn from the same starting rows, merges their results and checks only the merged
 * books. `remember` has to run between steps, as reverting needs two noted versions of a document.
 */
const WHOLE_LEDGER = {
  mode: 'sales',
  scope: 'vendor',
  selectedIds: new Set<string>(),
  startDate: '',
  endDate: '',
  issueDate: today(),
  includeCarry: true,
  includeMemo: true,
  includeStamp: true,
  includeLogo: true,
  theme: 'orange',
} as const;

/**
 * A name like '__proto__' finds the prototype when it is looked up in a plain object. Code that
 * groups by party in that way would show wrong sums here.
 */
const PARTIES = ['하늘카페', '__proto__'];
const DIRECTIONS = Object.keys(DIRECTION_LABELS) as VoucherDirection[];

/**
 * Replaces all books at once and announces the rows as a remote change, so what was derived from
 * the former rows isn't used further. The list is copied, which leaves the caller's array alone.
 */
function load(events: readonly CalendarEvent[]): void {
  state.events = [...events];
  announceRows('cal_events', 'remote');
}

interface Fact {
  party: string;
  isSales: boolean;
  billed: number;
  /** By hand on a statement; the whole amount of a voucher. */
  received: number;
  isDeleted?: boolean;
  /** No money came: it closes what it was noted for, as far as that is open. */
  isWriteOff?: boolean;
  /** As it was before an earlier change, and after it. */
  before?: Version;
  after?: Version;
}
/**
 * The stored event together with the model's figures of the same moment, so both can be taken back
 * to the same point.
 */
interface Version {
  event: CalendarEvent;
  fact: Fact;
}
type Model = Map<string, Fact>;

/** Notes the version of each event that a later step may bring back. */
function remember(model: Model): void {
  // The first call fills only `after`; the second moves that to `before`. A document can therefore
  // be reverted only once it has been noted twice. Deleted ones are passed over, so a noted
  // version is always of a living document.
  for (const [id, fact] of model) {
    const event = findRow('cal_events', id);
    if (!event || event.is_deleted) continue;
    fact.before = fact.after;
    // The fact is copied because steps change the model's object in place; without the copy, the
    // noted figures would move along with it.
    fact.after = { event, fact: { ...fact } };
  }
}

/**
 * Only for ids that stand in the ledger: the assertion hides a missing row from the type checker,
 * and callers have dealt with deleted documents before.
 */
const row = (id: string) => findLedgerRow(id)!;
const creditOf = (party: string, isSales: boolean) =>
  sumOf(getPartyLedger(party, isSales), (each) => each.unallocatedCredit);

/** One change as a user makes it, on paper and in the books. `claim` refuses a fact that the other device changes. */
function step(random: (below: number) => number, model: Model, claim: (id: string, fact: string) => boolean) {
  const pick = <T>(list: readonly T[]): T => list[random(list.length)]!;
  // In the test with two devices the model also holds documents that the other one has just made.
  // Only those stored here can be changed. If there are none, `fact` stays undefined and the step
  // creates one.
  const ids = [...model.keys()].filter((id) => findRow('cal_events', id));
  const id = ids.length ? pick(ids) : '';
  const fact = model.get(id);
  const stored = findRow('cal_events', id);
  const amount = 1 + random(99_999);
  const action = pick([
    'new',
    'new',
    'delete',
    'reprice',
    'received',
    'paid',
    'unpaid',
    'party',
    'form',
    'revert',
  ] as const);

  if (action === 'new' || !fact || !stored) {
    const [direction, party] = [pick(DIRECTIONS), pick(PARTIES)];
    const typedAsPaid = pick([0, 0, random(amount), amount]);
    // The model never loses an entry, and both devices share it, so its size gives an id that
    // neither has used.
    const newId = `row ${model.size}`;
    // Days are drawn at random, so documents are often booked out of date order and payments may
    // be dated before the bills they pay.
    const date = `2026-03-0${1 + random(9)}`;
    const isSales = isSalesDirection(direction);
    const open = sumOf(getPartyLedger(party, isSales), ({ unpaidAmount }) => unpaidAmount);
    // A write-off needs something open to close. The model notes no sum for it, because how much
    // it really closes changes with later payments and deletions.
    if (open && isSettlement(direction) && !isAdvance(direction) && random(2)) {
      model.set(newId, { party, isSales, billed: 0, received: 0, isWriteOff: true });
      claim(newId, 'created');
      const fields = { id: newId, party, date, ledgerBook: '대손' };
      // Limited to what is open: with 30,000 open and 50,000 picked, 30,000 is written off.
      return bookDocument(aDocument(direction, Math.min(open, amount), fields)).rows;
    }
    const isVoucher = isSettlement(direction);
    model.set(newId, {
      party,
      isSales,
      billed: isVoucher ? 0 : amount,
      received: isVoucher ? amount : typedAsPaid,
    });
    claim(newId, 'created');
    return bookDocument(aDocument(direction, amount, { id: newId, party, paid: typedAsPaid, date })).rows;
  }
  if (action === 'revert') {
    // A revert can touch all four facts, so each must be this device's own. Claims are asked for
    // last, after the checks that need none, and those granted before a refusal stay taken.
    const claimsAll = () => ['deleted', 'party', 'billed', 'received'].every((each) => claim(id, each));
    if (!fact.before || fact.isWriteOff || !claimsAll()) return [];
    const [before, after] = [fact.before, random(2) ? fact.after : undefined];
    // Only what the change touched is taken back; what came later stays.
    const undone = <K extends keyof Fact>(key: K) =>
      after && after.fact[key] !== before.fact[key] ? before.fact[key] : fact[key];
    // With `after`, a price noted as 10,000 and then 15,000 goes back to 10,000, while one equal
    // in both versions keeps its present value. Without `after`, all three figures stay and only a
    // deletion is undone.
    const kept = { party: undone('party'), billed: undone('billed'), received: undone('received') };
    model.set(id, { ...fact, ...kept, isDeleted: false });
    return revertWithSettlement(withoutChange(before.event, after?.event), after?.event);
  }
  if (stored.is_deleted || action === 'delete') {
    if (!claim(id, 'deleted')) return [];
    fact.isDeleted = !stored.is_deleted;
    return stored.is_deleted ? restoreWithSettlement([id]) : deleteWithSettlement([id]);
  }
  const before = row(id);
  const column = fact.isSales ? 'amount' : 'expense_amount';
  // Opening a document in its form and saving it untouched must change nothing, so the model is
  // left alone and no claim is needed.
  if (action === 'form') {
    const form = formForDocument(before, fact.isSales);
    return bookDocument(buildDocument(completeForm(form), stored)).rows;
  }
  if (action === 'party') {
    if (isVoucherRow(before) || !claim(id, 'party')) return [];
    fact.party = pick(PARTIES);
    return saveWithSettlement({ ...before.rawEvent, client_name: fact.party });
  }
  if (!isPayable(before)) return [];
  if (action === 'reprice') {
    if (!claim(id, 'billed')) return [];
    fact.billed = amount;
    // The price stands in two places, the event's own column and its ledger data, and both have to
    // be set to the same sum.
    return saveWithSettlement(
      withLedgerData({ ...before.rawEvent, [column]: amount }, { totalAmount: amount }),
    );
  }
  if (!claim(id, 'received')) return [];
  if (action === 'unpaid') {
    fact.received = 0;
    return setPaymentByHand([id], 'unpaid');
  }
  if (action === 'received') {
    // The field shows what came in altogether. Less than vouchers have paid denies them, and they become credit.
    const byHand = amount - before._allocatedByVoucher;
    fact.received = byHand < 0 ? amount : byHand;
    // The payment command and a plain save with a new paid amount are two ways to the same result,
    // and the model makes no difference between them.
    return random(2)
      ? setPaymentByHand([id], amount)
      : saveWithSettlement({ ...before.rawEvent, paid_amount: amount });
  }
  // Marking as paid first uses the party's credit, and only the rest is new money. With 50,000
  // unpaid and a credit that falls from 20,000 to 0, 30,000 is added by hand. The rows are applied
  // here because the credit used shows only afterwards; the caller applies the same rows again.
  const credit = creditOf(before.vendorName, fact.isSales);
  const rows = setPaymentByHand([id], 'paid');
  applyRows(rows);
  const used = credit - creditOf(before.vendorName, fact.isSales);
  fact.received += before.unpaidAmount - used;
  expect(row(id).isPaid).toBe(true);
  return rows;
}

/** What each screen, paper, mail and text says that a client owes. */
function readersOf(party: string, ledger: Ledger) {
  const events = ledger.map(({ id }) => findRow('cal_events', id)!);
  const report = (unpaidOnly: boolean) =>
    buildPrintContext({ ...WHOLE_LEDGER, party, unpaidOnly }, getDatedLedger(party, true)).finalBalance;
  // The sum is read out of the finished text. If the text names none, the result is NaN and the
  // comparison fails, even where nothing is owed.
  const asked = /정산 요청 금액: ([\d,]+)원/.exec(buildUnpaidKakaoMessage(party, 'polite'))?.[1];
  const billed = sumOf(ledger, (each) => Math.max(0, each.totalAmount));
  return {
    history: getClientDirectoryMap().get(party)?.totalUnpaid ?? 0,
    dashboard: tallyOf(events).remaining.sum,
    manager: partyFigures(ledger, { window: { startDate: '', endDate: '', monthOnly: '' } }).unpaidAmount,
    paper: report(false),
    openItems: report(true),
    mail: figuresOf({ party, side: 'sales', period: periodOf(ALL_MONTHS), unpaidOnly: false }).unpaid,
    message: Number(asked?.replaceAll(',', '')),
    csv: Math.max(0, billed - sumOf(ledger, moneyIn) - sumOfClosings(closingsIn(ledger))),
  };
}

function expectModel(model: Model, where: string) {
  for (const party of PARTIES) {
    for (const isSales of [true, false]) {
      const facts = [...model.values()].filter(
        (fact) => !fact.isDeleted && fact.party === party && fact.isSales === isSales,
      );
      const ledger = getPartyLedger(party, isSales);
      const writeOffs = ledger.filter(isWriteOff);
      // The amount comes from the books, not from the model. The loop below sets its limit: a
      // write-off may close no more of a document than was noted for it, and nothing of one
      // without a note.
      const writtenOff = sumOf(writeOffs, ({ paidAmount }) => paidAmount);
      const balance = sumOf(facts, ({ billed, received }) => billed - received) - writtenOff;
      for (const { rawEvent, settledAllocations } of writeOffs)
        for (const { id, appliedAmt } of settledAllocations) {
          const noted = getLedgerData(rawEvent).writtenOff!.find((each) => each.id === id);
          expect(appliedAmt, where).toBeLessThanOrEqual(noted?.appliedAmt ?? 0);
        }
      expect(computePartySignedBalance(party, isSales), where).toBe(balance);
      // The running balance of the last row must end at the same figure; an empty ledger counts as
      // 0.
      expect(ledger.at(-1)?._vendorRunningBalance ?? 0, where).toBe(balance);
      if (isSales && ledger.some(isPayable)) {
        const readers = readersOf(party, ledger);
        const owed = Math.max(0, balance);
        // The expected record is built from the readers' own names, so a reader added to
        // `readersOf` is checked without a change here.
        expect(readers, where).toEqual(Object.fromEntries(Object.keys(readers).map((name) => [name, owed])));
      }
      for (const payer of ledger.filter((each) => each.funds && !isWriteOff(each))) {
        // No money may get lost or be used twice: a payer with 50,000 that has 30,000 allocated
        // must have 20,000 of credit left.
        const allocated = sumOf(payer.settledAllocations, ({ appliedAmt }) => appliedAmt);
        expect(allocated + payer.unallocatedCredit, where).toBe(payer.funds);
      }
    }
  }
}

test('on one device', () => {
  for (let seed = 1; seed <= 25; seed++) {
    const [random, model]: [ReturnType<typeof randomOf>, Model] = [randomOf(seed), new Map()];
    load([]);
    for (let at = 0; at < 60; at++) {
      // Step 0 finds an empty model, step 7 notes the first versions and step 14 the second, so
      // reverts begin to take effect from there.
      if (at % 7 === 0) remember(model);
      applyRows(step(random, model, () => true));
      expectModel(model, `seed ${seed}, step ${at}`);
      // The engine's own rows must be right, with nothing left for reconciling to correct.
      for (const { id, is_deleted } of state.events)
        if (!is_deleted) expect(row(id).rawEvent).toBe(findRow('cal_events', id));
    }
  }
});

test('on two devices, each offline for a while', () => {
  for (let seed = 1; seed <= 25; seed++) {
    const [random, model]: [ReturnType<typeof randomOf>, Model] = [randomOf(seed), new Map()];
    let cloud: readonly CalendarEvent[] = [];
    for (let phase = 0; phase < 10; phase++) {
      if (phase % 2) remember(model);
      const claims = new Map<string, number>();
      const versions = [0, 1].map((device) => {
        // Both devices run in the same global state, one after the other. Loading the cloud's rows
        // again hides the first device's changes from the second, though the shared model already
        // has them.
        load(cloud);
        for (let at = 0; at < 4; at++) {
          const claim = (id: string, fact: string) => {
            const key = `${id} ${fact}`;
            if (!claims.has(key)) claims.set(key, device);
            return claims.get(key) === device;
          };
          applyRows(step(random, model, claim));
        }
        return new Map(state.events.map((event) => [event.id, event]));
      });
      const [mine, theirs] = versions as [Map<string, CalendarEvent>, Map<string, CalendarEvent>];
      const base = new Map(cloud.map((event) => [event.id, event]));
      cloud = [...new Set([...mine.keys(), ...theirs.keys()])].map((id) => {
        const [own, other, before] = [mine.get(id), theirs.get(id), base.get(id)];
        // Compared by identity: a row that is still the cloud's own object wasn't touched on that
        // device, so the other's version is taken. A row that only one device has was made there
        // and is kept as it is.
        if (!own || !other || own === before || other === before)
          return (own === before ? other : own) ?? other!;
        // Both devices changed different facts of this row. The last argument is drawn at random,
        // and the merged books must match the model with either value.
        return combineVersions('cal_events', { ...own, _base: before! }, other, random(2) === 1);
      });
      load(cloud);
      expectModel(model, `seed ${seed}, phase ${phase}`);
    }
  }
});
