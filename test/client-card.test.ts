/** What is typed for a job is that job's. Its client's card gets what it lacks, and keeps what it says. */
import { expect, test } from 'vitest';
import { type PartyDetails, readClient } from '../src/books/party/client-record';
import { findDirectoryEntry } from '../src/books/party/directory';
import { findClient } from '../src/books/party/master';
import { buildAllEnrichedPsmStatements } from '../src/books/rules/ledger/ledgers';
import { eventDraft } from '../src/calendar/event-modal/draft';
import { applyClientAutoFill, openEventModal } from '../src/calendar/event-modal/open';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import { openMoneyIn, saveMobileQuickEvent } from '../src/calendar/phone/quick-add';
import { saveClientProfileFromEditor, toggleClientProfileEditor } from '../src/clients/history/profile';
import { state } from '../src/core/state';
import { onQsmClientInput } from '../src/quotes/studio/client';
import { studioDraft } from '../src/quotes/studio/draft';
import { resetQsmStudio } from '../src/quotes/studio/open';
import { saveQsmStudioToCalendar } from '../src/quotes/studio/save';
import { saveQsmToQuoteVault } from '../src/quotes/vault/commands';
import { invoiceOf } from '../src/taxmail/hometax/invoices';
import { openModals } from '../src/ui/modal/modal-stack';
import { aClient, TODAY } from './fixtures';
import { openFirm } from './no-page';

const CLIENT = '하늘카페';
type Details = Omit<PartyDetails, 'bizNumber'>;
const OF_SITE: Details = {
  manager: '박반장',
  email: 'site@a.kr',
  bizType: '건설',
  phone: '02-2222-2222',
  location: '전주시 신축현장 302호',
};
const OF_CARD: Details = {
  manager: '강하늘',
  email: 'office@a.kr',
  bizType: '음식점',
  phone: '02-1111-1111',
  location: '서울시 종로구 본사로 1',
};
const DETAILS = Object.keys(OF_SITE) as (keyof Details)[];

async function jobForm(details: Partial<Details>): Promise<void> {
  openEventModal('', TODAY);
  openModals.set(['event-modal']);
  eventDraft.set({ title: '간판 교체', client: CLIENT, amount: 110_000 });
  applyClientAutoFill(CLIENT);
  eventDraft.set(details);
  await saveEventFromModal();
}

const studio = (save: () => Promise<unknown>) => async (details: Partial<Details>) => {
  resetQsmStudio();
  studioDraft.set({
    client: CLIENT,
    title: '간판 교체',
    items: [{ name: '간판', qty: 1, unitPrice: 110_000 }],
  });
  onQsmClientInput(CLIENT);
  studioDraft.set(details);
  await save();
};

const PLACES = {
  'the job form': jobForm,
  'the quote centre': studio(() => saveQsmStudioToCalendar()),
  'a saved quote': studio(() => saveQsmToQuoteVault()),
};

const card = () => {
  const client = readClient(findClient(CLIENT));
  return Object.fromEntries(DETAILS.map((detail) => [detail, client[detail]]));
};

const firmWith = ({ bizType = '', email = '', ...known }: Partial<Details>) =>
  openFirm([
    aClient({
      client_name: CLIENT,
      biz_number: '111-11-11111',
      manager_name: known.manager,
      contact_phone: known.phone,
      location: known.location,
      email: bizType ? `${email} || ${bizType}` : email,
    }),
  ]);

test.each(Object.entries(PLACES))(
  '%s fills each empty field of the card, and replaces none',
  async (_, save) => {
    for (const detail of DETAILS) {
      const { [detail]: _lacking, ...known } = OF_CARD;
      firmWith(known);
      await save(OF_SITE);
      expect(card()).toEqual({ ...known, [detail]: OF_SITE[detail] });
    }
  },
);

test("what is bought for a customer gives the supplier none of the customer's details", async () => {
  const supplier = { client_name: '대성전기', grade: 'partner', memo: '[매입거래처]' };
  const customer = { client_name: '박지영', contact_phone: '010-2222-2222', location: '봉천동 1' };
  const line = '대성전기 전기공사 160만 외상 박지영 현장';
  for (const typed of [line, `${line} 010-2222-2222`]) {
    openFirm([aClient(supplier), aClient(customer)]);
    await saveMobileQuickEvent(
      typed,
      undefined,
      openMoneyIn(typed).find(({ kind }) => kind === 'spent'),
    );
    expect(state.events).toMatchObject([{ client_name: '대성전기', expense_amount: 1_600_000 }]);
    expect(findDirectoryEntry('대성전기')).toMatchObject({ phone: '', location: '' });
  }
});

const invoice = () => {
  const { cManager = '', cAddr = '' } = invoiceOf(buildAllEnrichedPsmStatements(true)[0]!);
  return [cManager, cAddr];
};

test("a tax invoice names no job's contact and site, until the card was saved with them", async () => {
  firmWith({});
  await jobForm(OF_SITE);
  expect(invoice()).toEqual(['', '']);
  toggleClientProfileEditor(true, CLIENT);
  await saveClientProfileFromEditor();
  expect(invoice()).toEqual([OF_SITE.manager, OF_SITE.location]);
});
