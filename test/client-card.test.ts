/** What is typed for a job is that job's. Its client's card gets what it lacks, and keeps what it says. */
import { expect, test } from 'vitest';
import { type PartyDetails, readClient } from '../src/books/party/client-record';
import { findDirectoryEntry } from '../src/books/party/directory';
import { findClient } from '../src/books/party/master';
import { buildAllEnrichedPsmStatements } from '../src/books/rules/ledger/ledgers';
import { duplicateEvent } from '../src/calendar/actions/quick-actions';
import { eventDraft } from '../src/calendar/event-modal/draft';
import { applyClientAutoFill, openEventModal } from '../src/calendar/event-modal/open';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import { openMoneyIn, saveMobileQuickEvent } from '../src/calendar/phone/quick-add';
import { saveClientProfileFromEditor, toggleClientProfileEditor } from '../src/clients/history/profile';
import { state } from '../src/core/state';
import { openErpVoucherModal, saveErpVoucher } from '../src/ledger/voucher/commands';
import { voucherDraft } from '../src/ledger/voucher/draft';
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
  location: '전주시 완산구 홍산로 12',
};
const OF_CARD: Details = {
  manager: '강하늘',
  email: 'office@a.kr',
  bizType: '음식점',
  phone: '02-1111-1111',
  location: '서울시 종로구 본사로 1',
};
/**
 * The order of OF_SITE's keys is the order in which the first test leaves fields out. A detail
 * that is added there must be added to OF_CARD and firmWith, too.
 */
const DETAILS = Object.keys(OF_SITE) as (keyof Details)[];

/**
 * The details are left to applyClientAutoFill, so after this call the draft holds what the card
 * says, and the first test reads it in that state. The client has to be set before the fill.
 */
function chooseInJob(): void {
  openEventModal('', TODAY);
  eventDraft.set({ title: '간판 교체', client: CLIENT, amount: 110_000 });
  applyClientAutoFill(CLIENT);
}

/**
 * The details go over what the draft already holds. Called without any, it saves what the card or
 * the stored job put there.
 */
async function saveJob(details: Partial<Details> = {}): Promise<void> {
  openModals.set(['event-modal']);
  eventDraft.set(details);
  await saveEventFromModal();
}

async function jobForm(details?: Partial<Details>): Promise<void> {
  chooseInJob();
  await saveJob(details);
}

function chooseInStudio(): void {
  resetQsmStudio();
  studioDraft.set({
    client: CLIENT,
    title: '간판 교체',
    items: [{ name: '간판', qty: 1, unitPrice: 110_000 }],
  });
  onQsmClientInput(CLIENT);
}

/**
 * Takes the save and gives back an entry for PLACES. The typed details are set after the client is
 * chosen, as the fill from the card would otherwise come last.
 */
const studio = (save: () => unknown) => async (details: Details) => {
  chooseInStudio();
  studioDraft.set(details);
  await save();
};

const PLACES: Record<string, (details: Details) => Promise<unknown>> = {
  'the job form': jobForm,
  // The first save carries only what the card itself gave, so the site's details reach the card
  // through the correction alone.
  async 'a job that is corrected later'(details) {
    await jobForm();
    openEventModal(state.events[0]!.id);
    await saveJob(details);
  },
  // The copy waits in the draft until saveJob stores it, with the site's details typed over what
  // it took along.
  async 'a copied job'(details) {
    await jobForm();
    duplicateEvent(state.events[0]!.id);
    await saveJob(details);
  },
  // The voucher changes nothing but the memo. Its save runs over a job that already holds the
  // site's details, and the card must come out the same as without it.
  async 'a job that is opened in the voucher'(details) {
    await jobForm(details);
    openErpVoucherModal(state.events[0]!.id);
    voucherDraft.set({ memo: '월말 결제' });
    await saveErpVoucher();
  },
  'the quote centre': studio(() => saveQsmStudioToCalendar()),
  'a saved quote': studio(() => saveQsmToQuoteVault()),
  "the phone's line": ({ phone, location }) =>
    saveMobileQuickEvent(`${CLIENT} 간판 11만원 ${phone} ${location}`),
};

/**
 * Cuts a record down to the compared details, so that toEqual doesn't fail over the other fields
 * of a draft or a card.
 */
const detailsIn = (from: Details) => Object.fromEntries(DETAILS.map((detail) => [detail, from[detail]]));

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

/**
 * Reads the first statement without checking that there is one, so something must have been booked
 * before. The phone isn't among what it returns.
 */
const invoice = () => {
  const { cManager, cAddr, cEmail, cBizType } = invoiceOf(buildAllEnrichedPsmStatements(true)[0]!);
  return { manager: cManager, location: cAddr, email: cEmail, bizType: cBizType };
};

test.each(Object.entries(PLACES))(
  '%s fills each empty field of the card and replaces none, and what follows says what the card does',
  async (place, save) => {
    // The quick line is typed with a phone and a place only, so no other gap of the card could be
    // filled from it.
    const typed = place === "the phone's line" ? (['phone', 'location'] as const) : DETAILS;
    // The round with undefined has a complete card, where nothing may change. With the five
    // details that makes six rounds for a form, and three for the phone's line.
    for (const lacking of [undefined, ...typed]) {
      // In the round with undefined the key becomes "undefined", which OF_CARD doesn't have, so
      // the whole card is known.
      const { [lacking!]: _lacking, ...known } = OF_CARD;
      firmWith(known);
      await save(OF_SITE);
      const card = { ...OF_CARD, ...(lacking && { [lacking]: OF_SITE[lacking] }) };
      expect(detailsIn(readClient(findClient(CLIENT)))).toEqual(card);
      // A new job and a new quote for the same client must be filled from the card, not from what
      // was typed for the job before.
      chooseInJob();
      expect(detailsIn(eventDraft.get())).toEqual(card);
      chooseInStudio();
      expect(detailsIn(studioDraft.get())).toEqual(card);
      // Neither who is at the site nor where that is concerns the tax office.
      const { phone: _phone, ...registered } = {
        ...card,
        ...((lacking === 'manager' || lacking === 'location') && { [lacking]: '' }),
      };
      // A place that leaves no statement has nothing to compare, and invoice() would fail on the
      // empty list.
      if (buildAllEnrichedPsmStatements(true).length) expect(invoice()).toEqual(registered);
    }
  },
);

// The firm starts without cards, so both values on the card came from this job. That is why its
// correction replaces them, whereas a value the card had of its own stays.
test('a slip in what a job gave to the card is corrected there', async () => {
  openFirm([]);
  await jobForm({ phone: '010-1111-1112', location: '본사로 11' });
  const corrected = { phone: '010-1111-1111', location: '본사로 1' };
  openEventModal(state.events[0]!.id);
  await saveJob(corrected);
  expect(readClient(findClient(CLIENT))).toMatchObject(corrected);
});

test("what is bought for a customer gives the supplier none of the customer's details", async () => {
  const supplier = { client_name: '대성전기', grade: 'partner', memo: '[매입거래처]' };
  const customer = { client_name: '박지영', contact_phone: '010-2222-2222', location: '봉천동 1' };
  // The supplier stands first and the customer after the sum, so a phone at the end of the line
  // belongs to the customer. 160만 is 1,600,000.
  const line = '대성전기 전기공사 160만 외상 박지영 현장';
  for (const typed of [line, `${line} 010-2222-2222`]) {
    // Each round gets a firm of its own, because the check below allows exactly one event.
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

test("a tax invoice names no job's contact and site, until the card was saved with them", async () => {
  firmWith({});
  await jobForm(OF_SITE);
  // Saving the job has filled the empty card by now, yet the invoice leaves these two blank.
  expect(invoice()).toMatchObject({ manager: '', location: '' });
  // No field is changed between opening the editor and saving it: the save alone makes the manager
  // and the location count for the invoice.
  toggleClientProfileEditor(true, CLIENT);
  await saveClientProfileFromEditor();
  expect(invoice()).toMatchObject({ manager: OF_SITE.manager, location: OF_SITE.location });
});
