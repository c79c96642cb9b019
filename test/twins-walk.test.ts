/**
 * Customers whose names differ by a place, a number, a legal form, a word or a branch, billed in every way of entering work.
 * Each sum ends at the customer who was meant, or at a question. `WALK=7` repeats one walk.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { clearConversation } from '../src/ai-secretary/conversation';
import { handleUserCommand } from '../src/ai-secretary/pipeline';
import { whoseName } from '../src/books/party/whose';
import { sumOf } from '../src/books/rules/amounts';
import { buildAllEnrichedPsmStatements, computePartySignedBalance } from '../src/books/rules/ledger/ledgers';
import { bindEventAutomatics } from '../src/calendar/automatics/event-form';
import { eventDraft } from '../src/calendar/event-modal/draft';
import { applyClientAutoFill, openEventModal } from '../src/calendar/event-modal/open';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import { saveMobileQuickEvent } from '../src/calendar/phone/quick-add';
import { addQuickLedgerEntry, entryDraft } from '../src/clients/settlement/quick-entry';
import { state } from '../src/core/state';
import { today } from '../src/core/values/dates';
import { ledgerView } from '../src/ledger/view-state';
import { openErpVoucherModal, saveErpVoucher } from '../src/ledger/voucher/commands';
import { onErpVoucherManualTotalInput, voucherDraft } from '../src/ledger/voucher/draft';
import { saveOcrResultAsSalesStatement, saveOcrResultAsStandaloneExpense } from '../src/ocr/save/statements';
import { askWhosePayment } from '../src/ocr/save/transfer';
import { readTextIntoForm } from '../src/ocr/studio/fill';
import { clearOcrExtractedFieldsOnly, ocrDraft } from '../src/ocr/studio/state';
import { quickDraft, submitQuickPurchaseStatement } from '../src/statements/quick-entry/form';
import { openModals } from '../src/ui/modal/modal-stack';
import { aClient } from './fixtures';
import { aDocument, booksOf } from './ledger';
import { openFirm } from './no-page';
import { randomOf } from './random';

/** Whom the user means; nobody when he doesn't answer. */
let meant = '';
vi.mock('../src/ui/modal/dialogs', async (original) => ({
  ...(await original<typeof import('../src/ui/modal/dialogs')>()),
  confirmAction: async () => true,
  // A paper is for another deal than what was noted before.
  askWhichWay: async ({ choices }: { choices: readonly { value: string }[] }) =>
    choices.find(({ value }) => value === meant || value === 'new')?.value,
  chooseAction: async ({ options }: { options: readonly string[] }) =>
    options.find((option) => option.startsWith(`${meant} ·`)) ?? null,
}));
// There is no disk in this process.
vi.mock('../src/core/store', async (original) => ({
  ...(await original<typeof import('../src/core/store')>()),
  saveChangesNow: () => Promise.resolve(),
}));
bindEventAutomatics();

const KNOWN = [
  '김영희',
  '(주)대명',
  '재단법인 대명',
  '한결치과',
  '하늘카페 강남점',
  '래미안 101동 1203호 김민정',
];
/** As they are written, and who is meant. */
const WRITTEN: readonly [string, string][] = [
  ...KNOWN.map((name): [string, string] => [name, name]),
  ['김영희 님', '김영희'],
  ['김영희2', '김영희2'],
  ['김영희(신대방)', '김영희(신대방)'],
  ['김영희(봉천)', '김영희'],
  ['대명', '(주)대명'],
  ['대명', '재단법인 대명'],
  ['주식회사 대명', '(주)대명'],
  ['사단법인 대명', '사단법인 대명'],
  ['한결치과의원', '한결치과의원'],
  ['하늘카페', '하늘카페'],
  ['하늘카페 홍대점', '하늘카페 홍대점'],
  ['김민정', '래미안 101동 1203호 김민정'],
  ['푸르지오 101동 1203호 김민정', '푸르지오 101동 1203호 김민정'],
  ['다온상사', '다온상사'],
];

async function tellAssistant(name: string, order: readonly string[]): Promise<void> {
  clearConversation();
  const answers = !meant ? [] : whoseName(name).choices[0] ? [meant, '반영해'] : ['반영해'];
  const count = state.events.length;
  for (const said of [...order, ...answers]) if (state.events.length === count) await handleUserCommand(said);
}

const WAYS: Record<string, (name: string, sum: number) => Promise<unknown>> = {
  async 'title of a job'(name, sum) {
    openEventModal('', '');
    openModals.set(['event-modal']);
    eventDraft.set({ title: `${name} 간판 ${sum}원` });
    await saveEventFromModal();
  },
  async 'client of a job'(name, sum) {
    openEventModal('', '');
    openModals.set(['event-modal']);
    eventDraft.set({ client: name });
    applyClientAutoFill(name);
    eventDraft.set({ title: '간판', amount: sum });
    await saveEventFromModal();
  },
  "phone's line": (name, sum) => saveMobileQuickEvent(`${name} 간판 ${sum}원`),
  async voucher(name, sum) {
    openErpVoucherModal('', { direction: 'sales' });
    openModals.set(['erp-voucher-modal']);
    voucherDraft.set({ party: name });
    onErpVoucherManualTotalInput('total', sum);
    await saveErpVoucher();
  },
  async 'quick statement'(name, sum) {
    ledgerView.patch({ psmActiveLedgerMode: 'sales' });
    quickDraft.set({ party: name, items: '간판', amount: sum });
    await submitQuickPurchaseStatement();
  },
  async 'settlement line'(name, sum) {
    entryDraft.set({ kind: 'unpaid', client: name, title: '간판', amount: sum, vatMode: 'inclusive' });
    await addQuickLedgerEntry();
  },
  async capture(name, sum) {
    clearOcrExtractedFieldsOnly();
    readTextIntoForm(`거래명세서\n공급받는자: ${name}\n간판 1 ${sum} ${sum}\n합계금액 ${sum}원`);
    expect(whoseName(ocrDraft.get().vendorName)).toMatchObject({ party: whoseName(name).party });
    await saveOcrResultAsSalesStatement();
  },
  assistant: (name, sum) => tellAssistant(name, [`${name} 간판 ${sum}원 매출 등록`]),
  "answer to the assistant's question": (name, sum) => tellAssistant(name, [`간판 ${sum}원 매출 등록`, name]),
};

beforeEach(() => {
  openFirm(KNOWN.map((client_name) => aClient({ id: client_name, client_name })));
  return () => void vi.useRealTimers();
});

/** What each customer was billed. */
const billed = () => {
  const sums: Record<string, number> = {};
  for (const { vendorName, totalAmount } of buildAllEnrichedPsmStatements(true))
    sums[vendorName] = (sums[vendorName] ?? 0) + totalAmount;
  return sums;
};

const WALKS = process.env['WALK'] ? [Number(process.env['WALK'])] : Array.from({ length: 8 }, (_, n) => n);
test.each(WALKS)('walk %i: nobody gets the bill of somebody who is called alike', async (seed) => {
  const random = randomOf(seed * 7919 + 1);
  const pick = <T>(list: readonly T[]): T => list[random(list.length)]!;
  const expected: Record<string, number> = {};
  for (let step = 1; step <= 40; step++) {
    const [written, party] = pick(WRITTEN);
    const way = pick(Object.keys(WAYS));
    const isAnswered = random(5) > 0;
    meant = isAnswered ? party : '';
    const sum = 10_000 * step + 1000 * random(10);
    const before = sumOf(Object.values(billed()), (each) => each);
    await WAYS[way]!(written, sum);
    const isBooked = sumOf(Object.values(billed()), (each) => each) > before;
    if (isAnswered) expect(isBooked, `${way}: ${written} for ${party}`).toBe(true);
    if (isBooked) expected[party] = (expected[party] ?? 0) + sum;
    expect(billed(), `${step}. ${way}: ${written} for ${party}, ${isAnswered ? '' : 'not '}answered`).toEqual(
      expected,
    );
  }
});

test.each(['대성철물', '대성철물(4301)'])(
  'a paper with another business number is from %s once the user has said so, and only then',
  async (party) => {
    const shop = {
      client_name: '대성철물',
      biz_number: '135-00-24685',
      grade: 'partner',
      memo: '[매입거래처]',
    };
    openFirm([aClient(shop)]);
    const buy = (sum: number) => {
      clearOcrExtractedFieldsOnly();
      const seller = '상호: 대성철물\n등록번호: 617-20-84301';
      readTextIntoForm(`거래명세서\n${seller}\n피스 1 ${sum} ${sum}\n합계금액 ${sum}원`);
      return saveOcrResultAsStandaloneExpense();
    };
    meant = '';
    expect(await buy(22_000)).toBe(false);
    meant = party;
    expect(await buy(22_000)).toBe(true);
    expect(computePartySignedBalance(party, false)).toBe(22_000);
    meant = '';
    expect(await buy(33_000), 'the answer is remembered').toBe(true);
  },
);

test("a bank's slip has only the name, and not what the firm has written beside it", async () => {
  booksOf(aDocument('sales', 80_000, { party: '김영희(신대방)' }));
  meant = '김영희(신대방)';
  const transfer = { party: '김영희', isSales: true, date: today(), total: 80_000 };
  expect(await askWhosePayment(transfer)).toMatchObject({ payer: meant });
  booksOf(aDocument('sales', 80_000, { party: '김영희' }));
  expect(await askWhosePayment(transfer)).toMatchObject({ payer: '김영희' });
});
