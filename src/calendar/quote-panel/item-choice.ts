/** The event modal's title and quote rows as forms of the item lists: what a chosen item writes into them. */

import { isFilledItem } from '../../books/quotes/rows';
import { showToast } from '../../core/toast';
import type { QuoteItem } from '../../core/types';
import { pickedToast } from '../../core/values/picked-toast';
import {
  BASIS_OF,
  convertedPrice,
  declareItemForm,
  type ItemChoice,
  newRow,
  withRow,
} from '../../smartinput/lists/item-forms';
import { choices, PICKED, quotedTotal } from '../automatics/given';
import { recognized } from '../automatics/title-reading';
import { eventDraft } from '../event-modal/draft';

const splitTitleTag = (title: string) => {
  const tag = /^\[[^\]]+\]\s*/.exec(title)?.[0] ?? '';
  return { tag, text: title.slice(tag.length).trim() };
};

const isListed = (name: string) => eventDraft.get().quoteItems.some((row) => row.name === name);

const party = () => eventDraft.get().client.trim();

declareItemForm('evt', {
  draft: eventDraft,
  context: () => ({ party: party(), basis: BASIS_OF[eventDraft.get().vatMode], isPurchase: false }),
  addItem(item) {
    if (!eventDraft.get().amount || !isListed(item.name)) return addPastItem({ item });
    showToast(`[${item.name}] 품목은 이미 있습니다. 더 넣으려면 그 줄의 수량을 바꿔 주세요.`, 'info');
  },
  takeRows(rows, name, isPriced) {
    if (isPriced) setEventRows(rows, 'user');
    else eventDraft.set({ quoteItems: rows });
    nameEmptyTitle(name);
  },
});

declareItemForm('evt_title', {
  draft: eventDraft,
  context: () => ({ party: party(), basis: 'gross', isPurchase: false }),
  queryOf: (title) => splitTitleTag(title).text,
  // A title with its own price needs no suggestion, and the list would cover what was read from it.
  isSettled: (query) => Boolean(recognized.get().title) || (!query && !party()),
});

function nameEmptyTitle(name: string): void {
  const { tag, text } = splitTitleTag(eventDraft.get().title);
  if (!text) eventDraft.set({ title: tag + name });
}

/** Whom the title has named stays when an item takes the place of its words; whom the user has chosen stays anyway. */
function keepClient(client: string): void {
  if (eventDraft.originOf('client') !== 'user') eventDraft.set({ client }, PICKED);
}

/** The prices in the rows mean what the present VAT mode says, so neither title nor client may change it now. */
function setEventRows(quoteItems: QuoteItem[], origin: string, fallbackAmount = 0): void {
  const { vatMode, client } = eventDraft.get();
  if (choices.get().taken) eventDraft.set({ userManualVat: true }, PICKED);
  eventDraft.set({ vatMode }, PICKED);
  keepClient(client);
  eventDraft.set({ quoteItems }, origin);
  const amount = quotedTotal(eventDraft.get()) || fallbackAmount;
  if (amount) eventDraft.set({ amount }, PICKED);
}

const sayFilled = pickedToast(
  showToast,
  (count) => `⚡ 거래내역 ${count}건의 단가·청구액이 자동 입력되었습니다!`,
);

function addPastItem(choice: ItemChoice, origin = 'user'): void {
  const { name } = choice.item;
  const { quoteItems: rows, vatMode } = eventDraft.get();
  setEventRows(
    isListed(name) ? rows : withRow(rows, newRow(choice, BASIS_OF[vatMode])),
    origin,
    convertedPrice(choice, 'gross'),
  );
  nameEmptyTitle(name);
  sayFilled(`⚡ [${name}] 거래내역 단가·청구액(미수금)이 원클릭 자동 입력되었습니다!`);
}

export function pickForTitle(choice: ItemChoice): void {
  const { name, lastClient } = choice.item;
  if (party()) keepClient(party());
  // Whose it was the last time says nothing about today: the client is only offered.
  else if (lastClient) choices.patch({ picked: { name, client: lastClient } });
  eventDraft.set({ title: splitTitleTag(eventDraft.get().title).tag + name });
  // Naming a job doesn't change a price that was typed or stored.
  if (eventDraft.get().amount && ['user', 'initial'].includes(eventDraft.originOf('amount'))) return;
  const isTyped =
    eventDraft.originOf('quoteItems') !== PICKED && eventDraft.get().quoteItems.some(isFilledItem);
  // The row stands for the title, so a price that is typed after it replaces the row.
  addPastItem(choice, isTyped ? 'user' : PICKED);
}
