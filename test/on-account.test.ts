/**
 * Money that comes or goes before its bill, by every way in, and the bill that follows by every way in: the party owes the
 * rest, the bill alone was sold or bought, and nobody is asked.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { bookFromCard } from '../src/ai-secretary/actions/ledger/book';
import { cardOf, choicesFor } from '../src/ai-secretary/actions/ledger/entry-card';
import { clearConversation, conversation } from '../src/ai-secretary/conversation';
import { handleUserCommand } from '../src/ai-secretary/pipeline';
import { sumOf } from '../src/books/rules/amounts';
import { turnoverOf } from '../src/books/rules/ledger/details';
import { buildAllEnrichedPsmStatements, claimOn, findLedgerRow } from '../src/books/rules/ledger/ledgers';
import { bookDocument } from '../src/books/rules/settlement/booking';
import { returnIn } from '../src/books/titles/settled-debt';
import { saidOption } from '../src/calendar/automatics/money-choice';
import { eventDraft } from '../src/calendar/event-modal/draft';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import {
  answersInLine,
  openMoneyIn,
  openNameIn,
  saveMobileQuickEvent,
} from '../src/calendar/phone/quick-add';
import { commitRows } from '../src/core/data/rows';
import { state } from '../src/core/state';
import { addDays } from '../src/core/values/dates';
import { openErpVoucherModal, saveErpVoucher } from '../src/ledger/voucher/commands';
import { studioDraft } from '../src/quotes/studio/draft';
import { resetQsmStudio } from '../src/quotes/studio/open';
import { saveQsmStudioToCalendar } from '../src/quotes/studio/save';
import { openModals } from '../src/ui/modal/modal-stack';
import { aClient, anEvent, TODAY } from './fixtures';
import { openJob } from './job-form';
import { aDocument, booksOf } from './ledger';
import { openFirm } from './no-page';

vi.mock('../src/core/store', async (original) => ({
  ...(await original<typeof import('../src/core/store')>()),
  saveChangesNow: () => Promise.resolve(),
}));

const user = vi.hoisted(() => ({ asked: [] as string[] }));
vi.mock('../src/ui/modal/dialogs', async (original) => ({
  ...(await original<typeof import('../src/ui/modal/dialogs')>()),
  confirmAction: async ({ title = '', text }: { title?: string; text: string }) => {
    user.asked.push(`${title} ${text}`);
    return true;
  },
  askWhichWay: async ({ title, choices }: { title: string; choices: readonly { value: string }[] }) => {
    user.asked.push(title);
    return choices[0]!.value;
  },
}));

beforeEach(() => {
  const nothing = () => null;
  vi.stubGlobal('localStorage', { getItem: nothing, setItem: nothing, removeItem: nothing });
  openFirm([aClient({ client_name: '박지영' })], `${TODAY}T09:00:00+09:00`);
  clearConversation();
  state.selectedDate = TODAY;
  user.asked = [];
});

async function inForm(title: string, fields: object = {}): Promise<void> {
  openJob('', TODAY);
  eventDraft.set({ title });
  eventDraft.set(fields);
  await saveEventFromModal();
  openModals.set([]);
}
const onPhone = (line: string) => saveMobileQuickEvent(line, undefined, saidOption(line, openMoneyIn(line)));

async function tell(said: string): Promise<void> {
  await handleUserCommand(said);
  const { ledgerDraft } = conversation.get();
  const card = ledgerDraft && cardOf(ledgerDraft);
  if (card) await bookFromCard(choicesFor(ledgerDraft)[0]!, card);
}
const book = (...document: Parameters<typeof aDocument>) =>
  commitRows({ cal_events: bookDocument(aDocument(...document)).rows });

const WAYS = { form: inForm, phone: onPhone, assistant: tell };

const CONTRACTS: Record<string, (party: string) => Promise<unknown>> = {
  form: (party) => inForm(`${party} 인테리어 600만원`),
  'form with fields': (client) => inForm('인테리어 공사', { client, amount: 6_000_000 }),
  phone: (party) => onPhone(`${party} 인테리어 600만원`),
  voucher: (party) => book('sales', 6_000_000, { party }),
  async 'quote studio'(client) {
    resetQsmStudio();
    studioDraft.set({
      ...{
        title: '인테리어',
        client,
        date: TODAY,
        items: [{ name: '인테리어', qty: 1, unitPrice: 6_000_000 }],
      },
    });
    studioDraft.set({ vatMode: 'inclusive', paymentStatus: 'unpaid' });
    await saveQsmStudioToCalendar();
  },
};

const told = (party: string, isSales = true) => {
  const rows = buildAllEnrichedPsmStatements(isSales).filter(({ vendorName }) => vendorName === party);
  return { owed: claimOn(party, isSales).total, turnover: sumOf(rows, turnoverOf) };
};

const DEPOSITS = [
  ['form', '서가람 계약금 200만 받음'],
  ['form', '서가람 욕실 공사 선금 200만원 입금'],
  ['phone', '서가람 계약금 200만 받음'],
  ['phone', '서가람 인테리어 착수금 200만원 입금'],
  ['assistant', '서가람 계약금 200만원 받았어'],
] as const;
test.each(
  DEPOSITS.flatMap((deposit) => Object.keys(CONTRACTS).map((contract) => [...deposit, contract] as const)),
)('on the %s "%s", then the contract by %s', async (way, said, contract) => {
  booksOf();
  await WAYS[way](said);
  expect(told('서가람')).toEqual({ owed: 0, turnover: 0 });
  await CONTRACTS[contract]!('서가람');
  expect([told('서가람'), user.asked]).toEqual([{ owed: 4_000_000, turnover: 6_000_000 }, []]);
});

test.each([
  ['form', '한목수 목공 선금 100만 지급 박지영 현장', '한목수'],
  ['phone', '한목수 목공 선금 100만 지급 박지영 현장', '한목수'],
  ['phone', '정타일 선금 100만원 송금', '정타일'],
  ['assistant', '정타일 선금 100만원 송금했어', '정타일'],
] as const)('on the %s "%s", then his bill', async (way, said, party) => {
  booksOf();
  await WAYS[way](said);
  expect(told(party, false)).toEqual({ owed: 0, turnover: 0 });
  await book('purchase', 3_500_000, { party });
  expect([told(party, false), user.asked]).toEqual([{ owed: 2_500_000, turnover: 3_500_000 }, []]);
});

test.each(['form', 'phone'] as const)(
  'on the %s, with work of a later day that is priced then',
  async (way) => {
    booksOf();
    const later = addDays(TODAY, 9);
    state.selectedDate = later;
    if (way === 'form') openJob('', later);
    const title = '서가람 욕실 공사 계약금 200만 받음';
    if (way === 'form') eventDraft.set({ title });
    await (way === 'form' ? saveEventFromModal() : onPhone(title));
    const job = state.events.find(({ start_date }) => start_date === later)!;
    expect([claimOn('서가람').balance, Number(job.amount ?? 0)]).toEqual([-2_000_000, 0]);
    openJob(job.id);
    eventDraft.set({ client: '서가람', amount: 6_000_000 });
    await saveEventFromModal();
    expect([claimOn('서가람').planned, told('서가람').turnover, user.asked]).toEqual([
      4_000_000,
      6_000_000,
      [],
    ]);
  },
);

test('a client with several open bills says which one a deposit is for', async () => {
  const [party, line] = ['박지영', '박지영 계약금 200만 받음'];
  booksOf(
    aDocument('sales', 3_000_000, { id: 'sign', party, date: addDays(TODAY, -1) }),
    aDocument('sales', 5_000_000, { id: 'kitchen', party, date: TODAY }),
  );
  const options = openMoneyIn(line);
  expect(saidOption(line, options)).toBeUndefined();
  expect(options.slice(0, 3).map(({ kind, bill }) => [kind, bill?.id])).toEqual([
    ['received', 'sign'],
    ['received', 'kitchen'],
    ['prepaid_in', undefined],
  ]);
  await saveMobileQuickEvent(line, undefined, options[1]);
  expect([findLedgerRow('kitchen')!.unpaidAmount, claimOn(party).total]).toEqual([3_000_000, 6_000_000]);
});

// Billed with VAT on top, or within
test.each([
  ['sales', 66_000, '안내판 6만 반품', 0],
  ['sales', 66_000, '안내판 66,000원 반품', 0],
  ['sales', 660_000, '안내판 3만 반품', 630_000],
  ['sales', 660_000, '안내판 2개 반품 개당 3만원 별도', 594_000],
  ['purchase', 66_000, '합판 6만원 반품', 0],
] as const)('of %s over %i "%s" leaves %i', async (direction, billed, said, left) => {
  const party = direction === 'sales' ? '박지영' : '대성목재';
  booksOf(aDocument(direction, billed, { party, date: TODAY, vatMode: 'exclusive' }));
  openErpVoucherModal('', returnIn(`${party} ${said}`, party));
  openModals.set(['erp-voucher-modal']);
  await saveErpVoucher();
  expect(claimOn(party, direction === 'sales').total).toBe(left);
  const rows = buildAllEnrichedPsmStatements(direction === 'sales');
  expect(sumOf(rows, ({ vatAmount }) => vatAmount)).toBe(left - Math.round(left / 1.1));
});

test('what was typed into the calendar is called without its VAT as well', () => {
  booksOf(anEvent({ client_name: '대성목재', expense_amount: 66_000, payment_status: 'expense' }));
  const returned = (sum: number) => returnIn(`대성목재 합판 ${sum}원 반품`, '대성목재').sum;
  expect([60_000, 66_000, 50_000].map(returned)).toEqual([-66_000, -66_000, -50_000]);
});

test('a deposit that goes back leaves nothing owing, also of work that was called off with it', async () => {
  const refund = async (party: string) => {
    openErpVoucherModal('', { direction: 'payment', party, sum: 1_500_000, isRefund: true });
    openModals.set(['erp-voucher-modal']);
    await saveErpVoucher();
    return [claimOn(party).balance, told(party).turnover];
  };
  booksOf();
  await onPhone('서가람 계약금 150만 받음');
  expect([await refund('서가람'), user.asked]).toEqual([[0, 0], []]);
  await onPhone('박지영 인테리어 600만 계약금 150만 받음');
  expect([await refund('박지영'), user.asked]).toEqual([[0, 0], ['일도 취소되었나요?']]);
});

test('what was paid to day labourers holds no VAT', async () => {
  booksOf();
  const line = '일용직 2명 36만 지급';
  await saveMobileQuickEvent(line, undefined, openMoneyIn(line)[0]);
  expect(buildAllEnrichedPsmStatements(false)).toMatchObject([{ totalAmount: 360_000, vatAmount: 0 }]);
});

test('a payment that is more than a small bill is for the contract', async () => {
  booksOf();
  await onPhone('박지영 샤워부스 45만');
  await onPhone(`박지영 인테리어 600만 ${Number(addDays(TODAY, 5).slice(8))}일`);
  await onPhone('박지영 중도금 200만 입금');
  const { total, planned } = claimOn('박지영');
  expect([total, planned]).toEqual([450_000, 4_000_000]);
});

test('whose the money is, the phone asks once', async () => {
  openFirm([aClient({ client_name: '수내동 고은서' })], `${TODAY}T09:00:00+09:00`);
  const line = '고은서님 계약금 100만 받음';
  answersInLine.answer(openNameIn(line)!, '수내동 고은서');
  await onPhone(line);
  expect(openNameIn('고은서님 중도금 100만 받음')).toBeUndefined();
});
