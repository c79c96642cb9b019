/** What the program makes of typed texts: in the job form, on the phone's line and at the assistant. */
import { readWithoutModel } from '../../src/ai-secretary/language/last-resort';
import { parseLocalKoreanCommand } from '../../src/ai-secretary/language/rules';
import { readTold } from '../../src/ai-secretary/language/told-clauses';
import { surroundingsNow } from '../../src/ai-secretary/surroundings';
import { bindEventAutomatics } from '../../src/calendar/automatics/event-form';
import { openMoney } from '../../src/calendar/automatics/open-money';
import { eventDraft } from '../../src/calendar/event-modal/draft';
import { openEventModal } from '../../src/calendar/event-modal/open';
import { openMoneyIn, quickEvent } from '../../src/calendar/phone/quick-add';
import { announceRows } from '../../src/core/data/derived';
import { state } from '../../src/core/state';
import { today } from '../../src/core/values/dates';
import { aClient, USERS } from '../../test/fixtures';
import { aDocument, booksOf } from '../../test/ledger';
import { textsOfTables } from '../../test/table-texts';
import { testFiles } from '../test-kinds.mjs';

/** Customers and suppliers, some of whom owe or are owed. */
function openBooks() {
  const names = ['하늘카페', '미소치과', '(주)정우건설', '한빛상사', '김영희', '대한아크릴', '종로타일'];
  state.currentUser = USERS.admin;
  state.clients = names.map((client_name) => aClient({ client_name }));
  announceRows('cal_clients', 'remote');
  booksOf(
    aDocument('purchase', 500_000, { party: '대한아크릴' }),
    aDocument('sales', 300_000, { party: '하늘카페' }),
    aDocument('sales', 1_500_000, { party: '(주)정우건설' }),
  );
}

function inForm(title: string) {
  openEventModal('', today());
  eventDraft.set({ title });
  const { client, amount, paidAmount, expenseAmount, quoteItems } = eventDraft.get();
  const items = quoteItems.map(({ name, qty }) => `${name} ${qty}`);
  return { client, amount, paidAmount, expenseAmount, items, options: openMoney(eventDraft.get()) };
}

function onPhone(line: string) {
  const { client_name, amount, paid_amount, expense_amount, start_date } = quickEvent(line);
  return { client_name, amount, paid_amount, expense_amount, start_date, options: openMoneyIn(line) };
}

function toAssistant(said: string) {
  const around = surroundingsNow();
  return parseLocalKoreanCommand(said, around) ?? readWithoutModel(readTold(said, around)) ?? 'nothing';
}

const READERS = { 'job form': inForm, 'phone’s line': onPhone, assistant: toAssistant };

/** An id is another one in each run. */
const ID = /[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}/g;

/** Every Korean text of this checkout's tests, by reader. */
export default function readAll(): Record<string, string> {
  const texts = textsOfTables(testFiles().flatMap((file) => /(.+)\.test\.ts$/.exec(file)?.[1] ?? []));
  const nothing = () => null;
  const document = { getElementById: nothing, querySelector: nothing, body: { dataset: {} } };
  Object.assign(globalThis, { document, window: { addEventListener: nothing } });
  openBooks();
  bindEventAutomatics();
  return Object.fromEntries(
    Object.entries(READERS).flatMap(([where, read]) =>
      texts.map((text) => [`${where}: ${text}`, JSON.stringify(read(text)).replace(ID, 'id')]),
    ),
  );
}
