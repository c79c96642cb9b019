/**
 * Whom the firm pays, what for, how much and how much of it already: a table that knows nothing of the code. The same words
 * make the same entry in the job form, on the phone's line, at the assistant and in a chat that is pasted there.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { bookFromCard } from '../src/ai-secretary/actions/ledger/book';
import { cardOf, choicesFor } from '../src/ai-secretary/actions/ledger/entry-card';
import { clearConversation, conversation } from '../src/ai-secretary/conversation';
import { handleUserCommand } from '../src/ai-secretary/pipeline';
import { findLedgerRow } from '../src/books/rules/ledger/ledgers';
import { costOfJob } from '../src/books/site-costs';
import { bindEventAutomatics } from '../src/calendar/automatics/event-form';
import { openMoney, takeMoney } from '../src/calendar/automatics/open-money';
import { eventDraft } from '../src/calendar/event-modal/draft';
import { leaveRestToNextForm } from '../src/calendar/event-modal/next-form';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import { openMoneyIn, saveMobileQuickEvent } from '../src/calendar/phone/quick-add';
import { announceRows } from '../src/core/data/derived';
import { findRow } from '../src/core/data/rows';
import { state } from '../src/core/state';
import { saveErpVoucher } from '../src/ledger/voucher/commands';
import { isModalOpen } from '../src/ui';
import { aClient, anEvent, TODAY } from './fixtures';
import { openJob } from './job-form';
import { aDocument, booksOf } from './ledger';
import { withoutPage } from './no-page';
import { CLIENTS_WHO_SELL, DEALERS, incomesOf, NOBODY, payoutsOf, SITES, WORKERS } from './payout-sentences';

// There is no disk in this process.
vi.mock('../src/core/store', async (original) => ({
  ...(await original<typeof import('../src/core/store')>()),
  saveChangesNow: () => Promise.resolve(),
}));

vi.mock('../src/ui/modal/dialogs', async (original) => ({
  ...(await original<typeof import('../src/ui/modal/dialogs')>()),
  confirmAction: async () => true,
  askWhichWay: async ({ choices }: { choices: readonly { value: string }[] }) => choices[0]!.value,
}));

const [FLAT, SHOP, DEALER, WORKER] = ['푸르지오 204동 1103호', '하늘카페', '대림도기', '김반장'] as const;
const CUSTOMERS = Object.keys(SITES);

beforeAll(() => {
  const nothing = () => null;
  vi.stubGlobal('localStorage', { getItem: nothing, setItem: nothing, removeItem: nothing });
  withoutPage(`${TODAY}T09:00:00+09:00`);
  bindEventAutomatics();
});

/** Customers with a job each, who still owe for it, dealers and a worker whom the firm owes something. */
function openBooks(): Set<string> {
  clearConversation();
  state.selectedDate = TODAY;
  state.clients = [...CUSTOMERS, ...CLIENTS_WHO_SELL, ...DEALERS, ...WORKERS].map((client_name) =>
    aClient({ client_name }),
  );
  announceRows('cal_clients', 'remote');
  const job = { payment_status: 'unpaid', start_date: TODAY } as const;
  const rows = booksOf(
    ...CUSTOMERS.map((name, at) =>
      anEvent({ ...job, id: name, client_name: name, title: `${name} 인테리어`, amount: 12_000_000 + at }),
    ),
    ...DEALERS.map((party) => aDocument('purchase', 500_000, { party })),
    ...WORKERS.map((party) => aDocument('purchase', 400_000, { party })),
  );
  return new Set(rows.map(({ id }) => id));
}

async function takeFirst(): Promise<void> {
  takeMoney(openMoney(eventDraft.get())[0]);
  await (isModalOpen('erp-voucher-modal') ? saveErpVoucher() : saveEventFromModal());
}

/** The first button has to be the right one. */
const WAYS: Record<string, (words: string) => Promise<unknown>> = {
  async 'job form'(title) {
    openJob('', TODAY);
    eventDraft.set({ title });
    // As when the title is left.
    leaveRestToNextForm();
    await takeFirst();
  },
  'phone’s line': (line) => saveMobileQuickEvent(line, undefined, openMoneyIn(line)[0]),
  assistant: tell,
  'pasted chat': (words) => tell(`[이실장] [오후 2:10] ${words}`),
};

async function tell(said: string): Promise<void> {
  await handleUserCommand(said);
  const { ledgerDraft } = conversation.get();
  const card = ledgerDraft && cardOf(ledgerDraft);
  if (card) await bookFromCard(choicesFor(ledgerDraft)[0]!, card);
}

type Entry = readonly [payee: string, billed: number, paid: number];
const CASES: [words: string, entry: Entry, site?: string][] = [
  // Wages
  [`목수 이씨 노임 56만원 외상 ${FLAT}`, ['이씨', 56, 0], FLAT],
  [`${SHOP} 목수 이씨 노임 56만원 송금`, ['이씨', 56, 56], SHOP],
  ['목수 이씨 노임 56만원 아직 못 줬어', ['이씨', 56, 0]],
  [`타일공 최씨 3일 일당 30만원씩 90만원인데 50만원 먼저 줌 ${FLAT}`, ['최씨', 90, 50], FLAT],
  [`${WORKER} 일당 25만원 ${SHOP}`, [WORKER, 25, 25], SHOP],
  ['목수 2명 28만원씩 56만원 지급', [NOBODY, 56, 56]],
  ['알바 둘 하루 12만원씩 줬음', [NOBODY, 24, 24]],
  [`${WORKER} 밀린 일당 40만원 송금`, [WORKER, 0, 40]],
  ['지난주에 못 준 박씨 노임 32만원 오늘 보냄', ['박씨', 32, 32]],
  // Work that is given to others
  [`동해방수 베란다 방수 380만원에 맡기고 선금 100만원 보냄 ${FLAT}`, ['동해방수', 380, 100], FLAT],
  [`${SHOP} 동해방수 옥상 방수 외주 380만원 아직 안 줌`, ['동해방수', 380, 0], SHOP],
  [`동해방수 방수 하청 200만원 ${SHOP}`, ['동해방수', 200, 0], SHOP],
  [`${WORKER} 미장 하청 120만원 중 30만원 줌`, [WORKER, 120, 30]],
  ['대한전기 한테 하청 300만원 줬고 나머지 100만원은 담달', ['대한전기', 400, 300]],
  // Material
  [`${DEALER} 양변기 세면대 186만원 외상 ${FLAT}`, [DEALER, 186, 0], FLAT],
  [`페인트 삼화대리점 31만 5천원 카드결제 ${FLAT}`, ['삼화대리점', 31.5, 31.5], FLAT],
  [`${DEALER} 외상값 50만원 송금`, [DEALER, 0, 50]],
  [`${DEALER} 안정기 12만원 외상 ${SHOP}`, [DEALER, 12, 0], SHOP],
  [`세광LED 안정기 12만원 외상 래미안 1204호`, ['세광LED', 12, 0], '연수동 래미안 103동 1204호'],
  ['현수막 원단 두 롤 동방상사 19만원 외상', ['동방상사', 19, 0]],
  // Machines with their driver
  [`스카이 불렀음 30만원 ${SHOP}현장`, [NOBODY, 30, 30], SHOP],
  [`한양스카이 사다리차 15만원 송금 ${SHOP}`, ['한양스카이', 15, 15], SHOP],
  ['한양스카이 사다리차 15만원 외상', ['한양스카이', 15, 0]],
  [`${SHOP} 크레인 기사님 35만원 아직 못 드림`, [NOBODY, 35, 0], SHOP],
];

/** What one way has added to the purchase ledger, and what each job has cost by it. */
async function bookedBy(way: (words: string) => Promise<unknown>, words: string) {
  const before = openBooks();
  await way(words);
  const rows = state.events.flatMap(({ id }) => (before.has(id) ? [] : (findLedgerRow(id) ?? [])));
  const entries = rows.map((row) => [
    row.vendorName,
    row.voucherType === 'payment' ? 0 : row.totalAmount / 10_000,
    row.receivedAmount / 10_000,
  ]);
  const costs = CUSTOMERS.map((id) => [id, costOfJob(findRow('cal_events', id)!) / 10_000] as const);
  return { entries, costs: Object.fromEntries(costs.filter(([, cost]) => cost)) };
}

test.each(CASES)('"%s" is %j in the purchase ledger, wherever it is said', async (words, entry, site) => {
  const [, billed] = entry;
  for (const [name, way] of Object.entries(WAYS))
    expect(await bookedBy(way, words), name).toEqual({
      entries: [entry],
      costs: site && billed ? { [site]: billed } : {},
    });
});

test.each([
  ['국세청 부가세 예정고지 85만원 3/25까지', 0],
  ['부가세 예정고지 85만원 3월 25일까지 납부', 0],
  ['자동차세 납기 3/31 85만원', 0],
  ['과태료 85만원 3/25까지 납부 완료', 85],
  ['과태료 85만원 납부', 85],
])('of "%s", %i are paid today: what is due later is owed until then', async (words, paid) => {
  const isSpent = ({ kind }: { kind: string }) => kind === 'spent';
  const ways: typeof WAYS = {
    async 'job form'(title) {
      openJob('', TODAY);
      eventDraft.set({ title });
      takeMoney(openMoney(eventDraft.get()).find(isSpent));
      await saveEventFromModal();
    },
    'phone’s line': (line) => saveMobileQuickEvent(line, undefined, openMoneyIn(line).find(isSpent)),
  };
  for (const [name, way] of Object.entries(ways))
    expect((await bookedBy(way, words)).entries, name).toEqual([[NOBODY, 85, paid]]);
});

test.each([
  ['국세청 부가세 예정고지 85만원 3/25까지', '2026-03-25'],
  ['전기요금 85만원 3/25까지 납부', '2026-03-25'],
  ['합판 85만원 3/25까지 송금', TODAY],
])('"%s" is owed on %s, on the phone’s line and at the assistant', async (words, day) => {
  for (const name of ['phone’s line', 'assistant']) {
    const before = openBooks();
    await WAYS[name]!(words);
    const added = state.events.filter(({ id }) => !before.has(id));
    expect(added, name).toMatchObject([{ start_date: day, expense_amount: 850_000, paid_amount: 0 }]);
  }
});

/** `PAYOUTS_SEED=7 PAYOUTS=1000` tries as many others. */
const [SEED, COUNT] = [Number(process.env['PAYOUTS_SEED'] ?? 1), Number(process.env['PAYOUTS'] ?? 60)];

test('whatever the words for a payment, it is the same entry wherever it is said', async () => {
  const next = payoutsOf(SEED);
  const wrong: string[] = [];
  for (let count = 0; count < COUNT; count++) {
    const { said, payee, billed, paid, site } = next();
    const truth = { entries: [[payee, billed, paid]], costs: site && billed ? { [site]: billed } : {} };
    for (const [name, way] of Object.entries(WAYS)) {
      const booked = await bookedBy(way, said);
      if (JSON.stringify(booked) !== JSON.stringify(truth))
        wrong.push(`${said} | ${name}: ${JSON.stringify(booked)}`);
    }
  }
  expect(wrong).toEqual([]);
});

test('money that has come in costs nothing', async () => {
  const next = incomesOf(SEED);
  const wrong: string[] = [];
  for (let count = 0; count < COUNT / 2; count++) {
    const { said, party } = next();
    for (const [name, way] of Object.entries(WAYS)) {
      const { entries, costs } = await bookedBy(way, said);
      const isSpent = state.events.some(
        ({ expense_amount, title = '' }) => expense_amount && title.includes(party),
      );
      if (isSpent || Object.keys(costs)[0]) wrong.push(`${said} | ${name}: ${JSON.stringify(entries)}`);
    }
  }
  expect(wrong).toEqual([]);
});

test.each([
  ['새봄약국 간판 150만원 재료비 60만원', 60],
  ['새봄약국 간판 LED 교체 150만원 모듈값 12만원', 12],
  ['새봄약국 간판 150만원 자재값 70만원 들어감', 70],
  ['새봄약국 유리문 교체 150만원 부품대 20만원', 20],
])('"%s" is a job with its price and its cost, wherever it is said', async (words, cost) => {
  for (const [name, way] of Object.entries(WAYS)) {
    const before = openBooks();
    await way(words);
    const added = state.events.filter(({ id }) => !before.has(id));
    expect(added, name).toMatchObject([{ amount: 1_500_000, expense_amount: cost * 10_000 }]);
  }
});

test.each([
  [`목수 이씨 노임 56만원 외상 ${SHOP}`, '이씨', 56],
  [`${SHOP} 동해방수 옥상 방수 외주 380만원 아직 안 줌`, '동해방수', 380],
])(
  '"%s", saved without its money, is owed to %s once the job is opened again',
  async (title, payee, owed) => {
    const before = openBooks();
    openJob('', TODAY);
    eventDraft.set({ title });
    await saveEventFromModal();
    const { id } = state.events.find((event) => !before.has(event.id))!;
    openJob(id);
    await takeFirst();
    expect(findLedgerRow(id)).toMatchObject({ vendorName: payee, unpaidAmount: owed * 10_000 });
    expect(costOfJob(findRow('cal_events', SHOP)!)).toBe(owed * 10_000);
  },
);
