/**
 * What somebody types is what is entered: by the first button, the same kind, party and sum in the job form, on the phone's
 * line and at the assistant.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { pressButton } from '../src/ai-secretary/button-actions';
import { buttonsOn, clearConversation, conversation } from '../src/ai-secretary/conversation';
import { handleUserCommand } from '../src/ai-secretary/pipeline';
import { findLedgerRow } from '../src/books/rules/ledger/ledgers';
import { bindEventAutomatics } from '../src/calendar/automatics/event-form';
import { openMoney, takeMoney, voucherOf } from '../src/calendar/automatics/open-money';
import { eventDraft } from '../src/calendar/event-modal/draft';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import { openMoneyIn, saveMobileQuickEvent } from '../src/calendar/phone/quick-add';
import { state } from '../src/core/state';
import { saveErpVoucher } from '../src/ledger/voucher/commands';
import { openModals } from '../src/ui/modal/modal-stack';
import { aClient, TODAY } from './fixtures';
import { openJob } from './job-form';
import { aDocument, booksOf } from './ledger';
import { openFirm } from './no-page';

// There is no disk in this process.
vi.mock('../src/core/store', async (original) => ({
  ...(await original<typeof import('../src/core/store')>()),
  saveChangesNow: () => Promise.resolve(),
}));

vi.mock('../src/ui/modal/dialogs', async (original) => ({
  ...(await original<typeof import('../src/ui/modal/dialogs')>()),
  confirmAction: async () => true,
}));

beforeAll(() => {
  vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => null });
  bindEventAutomatics();
});

const WAYS: Record<string, (text: string) => Promise<unknown>> = {
  async form(title) {
    openJob('', TODAY);
    eventDraft.set({ title });
    const [first] = openMoney(eventDraft.get());
    if (first && !eventDraft.get().amount) takeMoney(first);
    if (!first || !voucherOf(first, TODAY)) return saveEventFromModal();
    openModals.set(['erp-voucher-modal']);
    await saveErpVoucher();
  },
  phone: (line) => saveMobileQuickEvent(line, undefined, openMoneyIn(line)[0]),
  async assistant(said) {
    clearConversation();
    await handleUserCommand(said);
    const card = conversation.get().messages.at(-1)!;
    const [first] = buttonsOn(card);
    if (first?.action === 'bookEntry' || first?.action === 'commitEvent') await pressButton(card.id, first);
  },
};

/** 푸른마트, 삼진자재 and 한솔한의원 are invoiced, 하늘카페 owes 230,000, and the firm owes 두솔시트 1,210,000. */
function openBooks(): Set<string> {
  const invoiced = ['푸른마트', '삼진자재', '한솔한의원'];
  openFirm([
    ...invoiced.map((client_name) => aClient({ client_name, biz_number: '123-45-67890' })),
    ...['한빛상사', '하늘카페', '두솔시트'].map((client_name) => aClient({ client_name })),
  ]);
  state.selectedDate = TODAY;
  const rows = booksOf(
    aDocument('sales', 230_000, { party: '하늘카페', date: '2026-03-02' }),
    aDocument('purchase', 1_210_000, { party: '두솔시트', date: '2026-03-02' }),
  );
  return new Set(rows.map(({ id }) => id));
}

test.each([
  ['푸른마트 배너 시공 8만원 완료', 'sales 푸른마트 88000, 0 paid'],
  ['푸른마트 배너 8만원 시공 완료', 'sales 푸른마트 88000, 0 paid'],
  ['푸른마트 배너 8만원 입금 완료', 'sales 푸른마트 80000, 80000 paid'],
  ['삼진자재 시트지 11만원 외상으로 샀어', 'purchase 삼진자재 110000, 0 paid'],
  ['두솔시트 외상매입 대금 30만원 지급 처리해줘', 'payment 두솔시트 0, 300000 paid'],
  ['두솔시트 외상매입 대금 30만원 송금', 'payment 두솔시트 0, 300000 paid'],
  ['두솔시트 30만원 지급 처리해줘', 'payment 두솔시트 0, 300000 paid'],
  ['하늘카페 12월분 77만원 청구', 'sales 하늘카페 770000, 0 paid'],
  ['하늘카페 12월 매출 165만원 세금계산서 발행했어요', 'sales 하늘카페 1650000, 0 paid'],
  ['하늘카페 2월분 10만원', 'collection 하늘카페 0, 100000 paid'],
  // Just that is in the books.
  ['하늘카페 23만원 세금계산서 발행', undefined],
  ['하늘카페 밀린 돈 23만원 청구', undefined],
  ['하늘카페 2월분 관리비 23만원 청구', 'sales 하늘카페 230000, 0 paid'],
  ['하늘카페 23만원 추가 청구', 'sales 하늘카페 230000, 0 paid'],
  ['하늘카페 배너 23만원 계산서 발행', 'sales 하늘카페 230000, 0 paid'],
  ['하늘카페 시공 12만원 미입금', 'sales 하늘카페 120000, 0 paid'],
  ['하늘카페 LED 12만 안줌', 'sales 하늘카페 120000, 0 paid'],
  ['한빛상사 배너 3만원 미입금 처리해줘', 'sales 한빛상사 30000, 0 paid'],
  ['한솔한의원 계약금 440만 청구', 'sales 한솔한의원 4840000, 0 paid'],
  ['한솔한의원 계약금 440만 세금계산서 발행', 'sales 한솔한의원 4840000, 0 paid'],
  ['한솔한의원 계약금 440만', 'collection 한솔한의원 0, 4400000 paid'],
  ['한빛상사 간판 1.5백 계약금 50 받았다', 'sales 한빛상사 1500000, 500000 paid'],
  ['한빛상사 졸업현수막 5m x 90', undefined],
  ['한빛상사 간판 50만원 세 별도', 'sales 한빛상사 550000, 0 paid'],
  ['한빛상사 간판수리 12만우너', 'sales 한빛상사 120000, 0 paid'],
  ['배너거치대 떼온거 4만', 'purchase 미지정 매입처 40000, 40000 paid'],
  ['박기사 주유 7만원 카드', 'purchase 미지정 매입처 70000, 70000 paid, VAT 6364'],
])('"%s" books: %s', async (text, booked) => {
  for (const [name, way] of Object.entries(WAYS)) {
    const before = openBooks();
    await way(text);
    const rows = state.events.flatMap(({ id }) => (before.has(id) ? [] : (findLedgerRow(id) ?? [])));
    const told = rows.map(
      ({ voucherType, vendorName, totalAmount, receivedAmount, vatAmount }) =>
        `${voucherType} ${vendorName} ${totalAmount}, ${receivedAmount} paid${text.includes('주유') ? `, VAT ${vatAmount}` : ''}`,
    );
    expect(told, name).toEqual(booked ? [booked] : []);
  }
});
