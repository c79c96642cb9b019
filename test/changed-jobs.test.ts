/**
 * What each way to change a stored job does to its money, its month and the name of its item. What was received follows no
 * price, and a month that is over changes only after its user has read the sums.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { changeAll } from '../src/ai-secretary/actions/events/many-events';
import type { EventOrder, Message } from '../src/ai-secretary/types';
import { getLedgerData } from '../src/books/rules/classify';
import { computePartySignedBalance } from '../src/books/rules/ledger/ledgers';
import { scheduleFollowUpByPeriod } from '../src/calendar/actions/follow-up';
import { moveEventToDate } from '../src/calendar/actions/move-event';
import { duplicateEvent, toggleEventDone } from '../src/calendar/actions/quick-actions';
import { openMoney, takeMoney } from '../src/calendar/automatics/open-money';
import { carryOverAllOverdueToToday } from '../src/calendar/day-panel/overdue';
import { eventDraft } from '../src/calendar/event-modal/draft';
import type { EventForm } from '../src/calendar/event-modal/form';
import { applyClientAutoFill } from '../src/calendar/event-modal/open';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import {
  applyQuoteTotalToLedger,
  onAmountTyped,
  onLedgerVatCheckboxChange,
  updateQuoteItemField,
} from '../src/calendar/quote-panel/quote-draft';
import { findRow } from '../src/core/data/rows';
import { state } from '../src/core/state';
import { monthOf, today } from '../src/core/values/dates';
import { formatWon } from '../src/core/values/money';
import { studioDraft } from '../src/quotes/studio/draft';
import { loadEventIntoQsmStudio, resetQsmStudio } from '../src/quotes/studio/open';
import { chooseStudioVatMode, updateQsmItemField } from '../src/quotes/studio/rows';
import { saveQsmStudioToCalendar } from '../src/quotes/studio/save';
import { promoteVaultQuoteToCalendar, saveQsmToQuoteVault } from '../src/quotes/vault/commands';
import { openModals } from '../src/ui/modal/modal-stack';
import { facts, openJob } from './job-form';
import { aDocument, booksOf, PARTY } from './ledger';

const user = vi.hoisted(() => ({ asked: '', isWilling: true }));
vi.mock('../src/ui/modal/dialogs', async (original) => ({
  ...(await original<typeof import('../src/ui/modal/dialogs')>()),
  confirmAction: async ({ text }: { text: string }) => {
    user.asked += text;
    return user.isWilling;
  },
  askWhichWay: async ({ text, choices }: { text: string; choices: { value: string }[] }) => {
    if (choices.some(({ value }) => value === 'update')) return 'update';
    user.asked += text;
    return user.isWilling ? choices[0]!.value : undefined;
  },
}));
vi.mock('../src/core/store', async (original) => ({
  ...(await original<typeof import('../src/core/store')>()),
  saveChangesNow: async () => undefined,
}));

const saveForm = async () => {
  openModals.set(['event-modal']);
  await saveEventFromModal();
};
const inForm = (change: () => void) => async (id: string) => {
  openJob(id);
  change();
  await saveForm();
};
const retitled = (title: string) => inForm(() => eventDraft.set({ title }));
const inStudio = (change: () => void) => async (id: string) => {
  await loadEventIntoQsmStudio(id);
  change();
  await saveQsmStudioToCalendar();
};
const told = (order: EventOrder) => (id: string) => changeAll({ ids: [id], order }, { id: '' } as Message);

const LATER = '2026-03-12';
interface Law {
  billed?: number;
  day?: string;
  name?: string;
}

/** Of "하늘카페 현수막 2장 6만원". What a law doesn't name stays as it is. */
const WAYS: [string, (id: string) => unknown, Law?][] = [
  ['VAT on top in the form', inForm(() => onLedgerVatCheckboxChange(true)), { billed: 66_000 }],
  ['more pieces in the form', inForm(() => updateQuoteItemField(0, 'qty', 4)), { billed: 120_000 }],
  [
    'another price of a piece',
    inForm(() => updateQuoteItemField(0, 'unitPrice', 40_000)),
    { billed: 80_000 },
  ],
  ['another amount', inForm(() => onAmountTyped(50_000)), { billed: 50_000 }],
  ['more pieces in the title', retitled('하늘카페 현수막 4장 12만원'), { billed: 120_000 }],
  ['a remark in the title', retitled('하늘카페 현수막 2장 6만원 (먼저것도 안줌)')],
  [
    'another client, whose VAT comes on top',
    inForm(() => {
      eventDraft.set({ client: '금강건설' });
      applyClientAutoFill('금강건설');
    }),
  ],
  ['other work in the title', retitled('하늘카페 배너 2장 6만원'), { name: '배너' }],
  [
    "the form's quote",
    inForm(() => {
      updateQuoteItemField(0, 'unitPrice', 40_000);
      applyQuoteTotalToLedger(true);
    }),
    { billed: 80_000 },
  ],
  ['the studio', inStudio(() => updateQsmItemField(0, 'unitPrice', 40_000)), { billed: 80_000 }],
  ['VAT on top in the studio', inStudio(() => chooseStudioVatMode('exclusive')), { billed: 66_000 }],
  [
    'a quote of the vault',
    async (id) => {
      await loadEventIntoQsmStudio(id);
      updateQsmItemField(0, 'unitPrice', 40_000);
      const quote = await saveQsmToQuoteVault();
      await promoteVaultQuoteToCalendar(quote!.id);
    },
    { billed: 80_000 },
  ],
  [
    'a follow-up',
    async (id) => {
      scheduleFollowUpByPeriod('1m', id);
      await saveForm();
    },
  ],
  [
    'a copy',
    async (id) => {
      duplicateEvent(id);
      await saveForm();
    },
  ],
  ['dragged', (id) => moveEventToDate(id, LATER), { day: LATER }],
  ['carried over', () => carryOverAllOverdueToToday()],
  ['ticked off', (id) => toggleEventDone(id)],
  ['renamed by the assistant', told({ newTitle: '하늘카페 배너' }), { name: '배너' }],
  ['moved by the assistant', told({ mode: 'reschedule', newDate: LATER }), { day: LATER }],
];

beforeEach(() => Object.assign(user, { asked: '', isWilling: true }));

const jobOf = (id: string) => {
  const { billed, received, date } = facts()[id]!;
  const { name } = getLedgerData(findRow('cal_events', id)!).items[0]!;
  return { billed, received, day: date, name };
};

describe.each(['2026-03-05', '2026-02-20'])('a job of %s', (day) => {
  describe.each([0, 20_000, 60_000])('of which %i has come in', (received) => {
    const before = { billed: 60_000, received, day, name: '현수막' };
    test.each(WAYS)('%s', async (_, change, law: Law = {}) => {
      openJob('', day);
      eventDraft.set({ title: '하늘카페 현수막 2장 6만원' });
      if (received) eventDraft.set({ paidAmount: received });
      await saveEventFromModal();
      const { id } = state.events[0]!;
      const isOfFormerMonth = monthOf(day) < monthOf(today()) && Boolean(law.billed || law.day);
      if (isOfFormerMonth) {
        Object.assign(user, { asked: '', isWilling: false });
        await change(id);
        expect(user.asked).toContain(formatWon(law.billed ? Math.abs(law.billed - 60_000) : 60_000));
        expect(jobOf(id)).toEqual(before);
        user.isWilling = true;
      }
      openModals.set([]);
      await change(id);
      expect(jobOf(id)).toEqual({ ...before, ...law });
    });
  });
});

const copied = (change: Partial<EventForm>) => async (id: string) => {
  duplicateEvent(id);
  eventDraft.set(change);
  await saveForm();
};
test.each<[string, string, (id: string) => unknown, string]>([
  ['이기사 일당 15만원 이체', 'of another sum', retitled('이기사 일당 30만원 이체'), '300000, 300000 paid'],
  ['사다리차 12만원 지출', 'of another sum', retitled('사다리차 15만원 지출'), '150000, 150000 paid'],
  ['이기사 일당 15만원 미지급', 'of another sum', retitled('이기사 일당 20만원 미지급'), '200000, 0 paid'],
  // The first sum still stands there.
  [
    '삼진자재 합판 57만원 외상',
    'with a note',
    retitled('삼진자재 합판 57만원 외상 잔액 120만원'),
    '570000, 0 paid',
  ],
  ['사다리차 12만원 지출', 'copied', copied({}), '120000, 120000 paid'],
  ['삼진자재 모듈 21만원 외상', 'of another sum', retitled('삼진자재 모듈 25만원 외상'), '250000, 0 paid'],
  ['이기사 일당 15만원 이체', 'copied', copied({ title: '이기사 일당 30만원 이체' }), '300000, 300000 paid'],
  ['이기사 일당 15만원 이체', 'copied', copied({ expenseAmount: 300_000 }), '300000, 300000 paid'],
])('the cost "%s", %s, is %4$s', async (title, _, change, booked) => {
  openJob('', '2026-03-05');
  eventDraft.set({ title });
  takeMoney(openMoney(eventDraft.get())[0]);
  await saveForm();
  const { id } = state.events[0]!;
  await change(id);
  const row = state.events.find((event) => event.id !== id) ?? state.events[0]!;
  expect(`${row.expense_amount}, ${row.paid_amount} paid`).toBe(booked);
});

test.each(['sales', 'purchase'] as const)(
  'a return (%s) whose money was handed back stays one',
  async (kind) => {
    const handedBack = aDocument(kind, -66_000, { id: 'returned', payStatus: 'paid' });
    booksOf(aDocument(kind, 330_000), handedBack);
    await inForm(() => eventDraft.set({ title: '안정기 반품함' }))('returned');
    expect(findRow('cal_events', 'returned')!.title).toBe('안정기 반품함');
    expect(computePartySignedBalance(PARTY, kind === 'sales')).toBe(330_000);
  },
);

test('the size of a row from the studio is still there after its job was saved in the form', async () => {
  resetQsmStudio();
  const sign = { name: '채널간판', spec: '4000x900', qty: 1, unitPrice: 850_000 };
  studioDraft.set({ client: '하늘카페', items: [sign], paymentStatus: 'unpaid' });
  await saveQsmStudioToCalendar();
  const { id } = state.events[0]!;
  for (const change of [() => undefined, () => onAmountTyped(800_000), () => undefined])
    await inForm(change)(id);
  expect(getLedgerData(findRow('cal_events', id)!).items).toMatchObject([sign]);
});
