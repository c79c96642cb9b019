/** One deal in the same words, as the job form's title, in the phone's line and told to the assistant: one entry. */
import { beforeAll, expect, test, vi } from 'vitest';
import { clearConversation, conversation } from '../src/ai-secretary/conversation';
import { handleUserCommand } from '../src/ai-secretary/pipeline';
import { findLedgerRow } from '../src/books/rules/ledger/ledgers';
import { bindEventAutomatics } from '../src/calendar/automatics/event-form';
import { eventDraft } from '../src/calendar/event-modal/draft';
import { leaveRestToNextForm } from '../src/calendar/event-modal/next-form';
import { openEventModal } from '../src/calendar/event-modal/open';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import { saveMobileQuickEvent } from '../src/calendar/phone/quick-add';
import { announceRows } from '../src/core/data/derived';
import { state } from '../src/core/state';
import { today } from '../src/core/values/dates';
import { openModals } from '../src/ui/modal/modal-stack';
import { somebodysTitles } from './deals';
import { aClient, USERS } from './fixtures';
import { aDocument, booksOf } from './ledger';

// There is no disk in this process.
vi.mock('../src/core/store', async (original) => ({
  ...(await original<typeof import('../src/core/store')>()),
  saveChangesNow: () => Promise.resolve(),
}));

/** Whose work it is, where that is asked. */
let meant = '';
vi.mock('../src/ui/modal/dialogs', async (original) => ({
  ...(await original<typeof import('../src/ui/modal/dialogs')>()),
  askWhichWay: async ({ choices }: { choices: readonly { value: string }[] }) =>
    choices.find(({ value }) => value === meant)?.value,
}));

const TODAY = '2026-04-01';
const [CARD, TAXED, ON_TOP, AHEAD] = ['하늘카페', '(주)정우건설', '금강인테리어', '새봄분식'] as const;

beforeAll(() => {
  vi.useFakeTimers({ now: new Date(`${TODAY}T09:00:00+09:00`), toFake: ['Date'] });
  const nothing = () => null;
  vi.stubGlobal('localStorage', { getItem: nothing, setItem: nothing, removeItem: nothing });
  vi.stubGlobal('document', { getElementById: nothing, querySelector: nothing, body: { dataset: {} } });
  vi.stubGlobal('window', { addEventListener: nothing });
  Object.assign(state, { currentUser: USERS.admin, selectedDate: TODAY });
  state.clients = [
    aClient({ client_name: CARD }),
    aClient({ client_name: TAXED, biz_number: '111-11-11111' }),
    aClient({ client_name: ON_TOP, memo: '[세금: vat_exclusive]' }),
    aClient({ client_name: AHEAD }),
    aClient({ client_name: '별빛아파트 관리사무소' }),
    aClient({ client_name: '송정식당 2호점' }),
    aClient({ client_name: '대성간판' }),
  ];
  announceRows('cal_clients', 'remote');
  bindEventAutomatics();
});

const WAYS: Record<string, (deal: string) => Promise<unknown>> = {
  async form(title) {
    openEventModal('', TODAY);
    openModals.set(['event-modal']);
    eventDraft.set({ title });
    // As when the title is left.
    leaveRestToNextForm();
    await saveEventFromModal();
  },
  phone: (line) => saveMobileQuickEvent(line),
  async assistant(said) {
    await handleUserCommand(said);
    if (conversation.get().openName) await handleUserCommand(meant);
    await handleUserCommand('반영해');
  },
};

/** The rows that the deal has added to the books. */
async function rowsBy(way: (deal: string) => Promise<unknown>, deal: string) {
  clearConversation();
  const before = new Set(booksOf(aDocument('prepaid_in', 100_000, { party: AHEAD })).map(({ id }) => id));
  await way(deal);
  const added = state.events.filter(({ id }) => !before.has(id));
  return added.flatMap(({ id }) => findLedgerRow(id) ?? []);
}

/** Client, billed, received, the VAT in it, and its work on paper. */
const entryBy = async (way: (deal: string) => Promise<unknown>, deal: string) =>
  (await rowsBy(way, deal)).map((row) => [
    row.vendorName,
    row.totalAmount,
    row.receivedAmount,
    row.vatAmount,
    row.items[0]?.name,
  ]);

test.each([
  ['하늘카페 현수막 5만원', CARD, 50_000, 0, 4545, '현수막'],
  ['하늘카페에 현수막 5만원', CARD, 50_000, 0, 4545, '현수막'],
  ['하늘카페 현수막 5만원 부가세 포함', CARD, 50_000, 0, 4545, '현수막'],
  ['하늘카페 현수막 5만원 이체 완료', CARD, 50_000, 50_000, 4545, '현수막'],
  // Who is invoiced gets the VAT on top, unless the words say otherwise or the money has come.
  ['정우건설 현수막 5만원', TAXED, 55_000, 0, 5000, '현수막'],
  ['정우건설 현수막 5만원 부가세포함', TAXED, 50_000, 0, 4545, '현수막'],
  ['정우건설 현수막 총 55,000원', TAXED, 55_000, 0, 5000, '현수막'],
  ['정우건설 현수막 5만원 면세', TAXED, 50_000, 0, 0, '현수막'],
  ['정우건설 간판 120만원 부가세 12만원', TAXED, 1_320_000, 0, 120_000, '간판'],
  // A number that only the firm needs is on no paper.
  ['하늘카페 입간판 12만원 010-1234-5678', CARD, 120_000, 0, 10_909, '입간판'],
  ['정우건설 현수막 55,000원 받음', TAXED, 55_000, 55_000, 5000, '현수막'],
  ['금강인테리어 유리문 시트 20만원', ON_TOP, 220_000, 0, 20_000, '유리문 시트'],
  ['금강인테리어 유리문 시트 20만원 입금됨', ON_TOP, 200_000, 200_000, 18_182, '유리문 시트'],
  // A known client may only help to find the customer.
  ['하늘카페 2층 학원 간판 50만원', '하늘카페 2층 학원', 500_000, 0, 45_455, '간판'],
  ['하늘카페 소개 둘리분식 메뉴판 8만원', '둘리분식', 80_000, 0, 7273, '메뉴판'],
  ['하늘카페 2층 간판 50만원', CARD, 500_000, 0, 45_455, '2층 간판'],
  // Nor one whose name only begins alike.
  ['별빛아파트 302호 도배 60만원', '별빛아파트 302호', 600_000, 0, 54_545, '도배'],
  // The word alone means that it has happened.
  ['하늘카페 현수막 9만원 카드결제', CARD, 90_000, 90_000, 8182, '현수막'],
  ['하늘카페 현수막 9만원 (현금)', CARD, 90_000, 90_000, 8182, '현수막'],
  ['정우건설 현판 60만원 입금', TAXED, 600_000, 600_000, 54_545, '현판'],
  ['하늘카페 문틀 보수 9만원 바로 입금해주심', CARD, 90_000, 90_000, 8182, '문틀 보수'],
  ['하늘카페 문틀 보수 9만원 정산 끝', CARD, 90_000, 90_000, 8182, '문틀 보수'],
  // Of a part the whole price is billed.
  ['하늘카페 간판 120만원 선금 50% 받음', CARD, 1_200_000, 600_000, 109_091, '간판'],
  ['하늘카페 간판 120만원 중 50만원 받음', CARD, 1_200_000, 500_000, 109_091, '간판'],
  ['금강인테리어 간판 100만원 절반 입금', ON_TOP, 1_100_000, 550_000, 100_000, '간판'],
  ['하늘카페 간판 60만원 부가세 빼고 받음', CARD, 660_000, 600_000, 60_000, '간판'],
  // How much came, or whether, isn't said.
  ['하늘카페 간판 120만원 일부 입금', CARD, 1_200_000, 0, 109_091, '간판'],
  ['하늘카페 현수막 5만원 월말 결제', CARD, 50_000, 0, 4545, '현수막'],
  ['하늘카페 현수막 9만원 설치 후 입금', CARD, 90_000, 0, 8182, '현수막 설치'],
  ['하늘카페 현수막 9만원 현금 주기로 함', CARD, 90_000, 0, 8182, '현수막'],
  ['하늘카페 현수막 9만원 카드결제 예정', CARD, 90_000, 0, 8182, '현수막'],
  // What was paid ahead pays it.
  ['새봄분식 간판 교체 100만원', AHEAD, 1_000_000, 100_000, 90_909, '간판 교체'],
])('"%s" is the same entry wherever it is said', async (deal, ...entry) => {
  meant = entry[0];
  for (const [name, way] of Object.entries(WAYS)) expect(await entryBy(way, deal), name).toEqual([entry]);
});

const TYPED = [WAYS['form']!, WAYS['phone']!];

test('whatever words are put together, what was meant is booked', async () => {
  const wrong: unknown[] = [];
  for (const { title, day, ...meant } of somebodysTitles(150)) {
    for (const way of TYPED) {
      const [row] = await rowsBy(way, title);
      const booked = row && {
        client: row.vendorName,
        total: row.totalAmount,
        received: row.receivedAmount,
        work: row.items[0]?.name,
      };
      // Of a visit to come, 현금 says how it will be paid.
      const isToCome = day > today() && title.includes('(현금)');
      const expected = isToCome ? { ...meant, received: 0 } : meant;
      if (row?.date !== day || JSON.stringify(booked) !== JSON.stringify(expected))
        wrong.push({ title, booked, expected });
    }
  }
  expect(wrong).toEqual([]);
});

test.each([
  // Sold as well, or what the job takes? The user says so with a tap.
  ['하늘카페 배너 15만원, 페인트 3만원 외상', []],
  // Equal sums needn't say one price twice.
  ['하늘카페 배너 3개 각 1만원 + 족자 3만원', [60_000]],
  ['하늘카페 현판 45,000x10, 간판 30만원', [750_000]],
  ['하늘카페 간판 견적 30만원', []],
  // Whatever a piece is called, it is counted and priced by the same word.
  ['하늘카페 롤스크린 3칸 칸당 5만5천', [165_000]],
  ['하늘카페 유리창 시트 한칸에 3만원 5칸', [150_000]],
  ['하늘카페 간판 미확정 30만원', []],
  ['하늘카페 간판 설치일 미정 30만원', [300_000]],
  ['하늘카페 간판 잔금 60만원 입금', []],
  ['하늘카페 간판 수리 무상 A/S 5만원', []],
  ['현수막 원단 주문 12만원', []],
  ['시트지 사옴 9만원', []],
  ['크레인 35만원 결제', []],
  ['컴퓨터 120만원', []],
  ['화장실 공사 입찰 500만원', []],
  // A firm's name is no work that was sold.
  ['대성간판 25만원 입금', []],
  ['하늘카페에 30만원 보내기', []],
  ['하늘카페 - 간판 - 30만원', [300_000]],
  ['하늘카페 도배 30만원 자재비 포함', [300_000]],
])('"%s" is billed as %o', async (title, billed) => {
  for (const way of TYPED) expect((await rowsBy(way, title)).map((row) => row.totalAmount)).toEqual(billed);
});
