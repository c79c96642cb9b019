/** What is typed for a job is that job's. Its client's card gets what it lacks, and keeps what it says. */
import { expect, test } from 'vitest';
import { type PartyDetails, readClient } from '../src/books/party/client-record';
import { findClient } from '../src/books/party/master';
import { buildAllEnrichedPsmStatements } from '../src/books/rules/ledger/ledgers';
import { eventDraft } from '../src/calendar/event-modal/draft';
import { applyClientAutoFill, openEventModal } from '../src/calendar/event-modal/open';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import { saveClientProfileFromEditor, toggleClientProfileEditor } from '../src/clients/history/profile';
import { onQsmClientInput } from '../src/quotes/studio/client';
import { studioDraft } from '../src/quotes/studio/draft';
import { resetQsmStudio } from '../src/quotes/studio/open';
import { saveQsmStudioToCalendar } from '../src/quotes/studio/save';
import { saveQsmToQuoteVault } from '../src/quotes/vault/commands';
import { invoiceOf } from '../src/taxmail/hometax/invoices';
import { openModals } from '../src/ui/modal/modal-stack';
import { aClient, TODAY } from './fixtures';
import { openFirm } from './no-page';
import { openPage, rowsOn, run } from './page';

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

test.each([
  ['openEventModal', 'evt', '#evt-client-manager', '#btn-save-event'],
  ['openQuoteStatementManagerModal', 'qsm', '#qsm-manager', '#btn-qsm-save-calendar'],
])(
  '%s offers a new contact to the card once it is saved, and never the site',
  async (open, form, manager, save) => {
    const { location, manager_name } = { location: OF_CARD.location, manager_name: OF_CARD.manager };
    const page = await openPage({ clients: [aClient({ client_name: CLIENT, location, manager_name })] });
    await run(page, open);
    await page.fill(`#${form}-title`, '간판 교체');
    await page.fill(`#${form}-client`, CLIENT);
    await page.press(`#${form}-client`, 'Tab');
    await page.evaluate(
      (id) => document.querySelector(id)!.closest('details')?.setAttribute('open', ''),
      manager,
    );
    await page.fill(`#${form}-location`, OF_SITE.location);
    await page.fill(manager, OF_SITE.manager);
    await page.click(save);
    await page.click('.toast >> text=카드도 바꾸기');
    await expect
      .poll(async () => (await rowsOn(page, 'clients'))[0])
      .toMatchObject({ location, manager_name: OF_SITE.manager });
  },
);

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
