/** Every time the firm sold, bought or quoted an item, by the item's key. */

import { DEFAULT_SPEC } from '../../books/documents/totals';
import { toNumber, toWon, vatModeOf } from '../../books/rules/amounts';
import { getLedgerData, isOpeningBalance, isPurchaseStatementEvent } from '../../books/rules/classify';
import { derived } from '../../core/data/derived';
import { type EventList, eventsBy, perEvent, perList } from '../../core/data/event-views';
import type { CalendarEvent, QuoteItem } from '../../core/types';
import { compactName } from '../../core/values/text';
import { hasSum } from '../../korean/money/amounts';
import { cleanScheduleTitleToItemName, dateOf, isTrade, partyNameOf, workInTitle } from './events';

/** One piece, without and with VAT; both 0 when no price is known. */
export interface UnitPrices {
  supply: number;
  gross: number;
}

export interface ItemUse extends UnitPrices {
  key: string;
  name: string;
  spec: string;
  date: string;
  client: string;
}

const NO_ITEM = new Set(['', '매출 내역', '매입 내역', '일정', '새 일정']);
const SUMMARY = /외\s*\d+\s*건$/;
const FAMILIES =
  '현수막 배너 간판 채널 시트 실사 폼보드 아크릴 스카시 어닝 갈바 크레인 스카이 철거 시공비 명함 전단지 포스터 표찰 현판'.split(
    ' ',
  );

/** The family by which an item brings its siblings into a list. */
function extractPatternTag(itemName: string): string {
  const name = itemName.replace(/\s/g, '');
  if (name.length < 2) return '';
  const family = FAMILIES.find((word) => name.includes(word));
  if (family) return family;
  if (/[홀룸실점동층관호]$/.test(name)) return `~${name.slice(-1)}`;
  return name.length >= 4 ? name.slice(-2) : '';
}

type ItemFigures = Omit<QuoteItem, 'name'>;

/** `vatFactor` is 1.1, or 1 without VAT. */
function unitPricesOf(item: ItemFigures, vatFactor: number, isVatOnTop: boolean): UnitPrices {
  // Half a square metre at 5,000 is 10,000 a piece.
  const qty = toNumber(item.qty) > 0 ? toNumber(item.qty) : 1;
  const [unit, supply, total] = [toWon(item.unitPrice), toWon(item.supply), toWon(item.total)];
  if (total) return { supply: (supply || total / vatFactor) / qty, gross: total / qty };
  if (supply) {
    const tax = vatFactor === 1 ? 0 : toWon(item.tax) || Math.round(supply / 10);
    return { supply: supply / qty, gross: (supply + tax) / qty };
  }
  return isVatOnTop ? { supply: unit, gross: unit * vatFactor } : { supply: unit / vatFactor, gross: unit };
}

/** The ledger's quick entry knows one sum for all names of its line, and writes it into the first row. */
const sharesOneSum = ([first, ...others]: QuoteItem[]) =>
  others.length > 0 &&
  [first!, ...others].every(({ spec, qty }) => spec === DEFAULT_SPEC && toNumber(qty) === 1) &&
  others.every(({ unitPrice, supply, total }) => !(unitPrice || supply || total));

export const readItems = perEvent((event: CalendarEvent) => {
  const data = getLedgerData(event);
  const client = partyNameOf(event);
  const vatMode = vatModeOf(data);
  const hasNoVat = vatMode === 'none';
  const isVatOnTop = vatMode === 'exclusive' || !!event.vat_included;
  const total = toWon(data.totalAmount || event.amount || event.expense_amount);
  const whole = { total, supply: total && toWon(data.supplyAmount) };

  function usesOf(item: ItemFigures, name: string): ItemUse[] {
    if (NO_ITEM.has(name)) return [];
    const { supply, gross } = unitPricesOf(item, hasNoVat ? 1 : 1.1, isVatOnTop);
    const spec = String(item.spec ?? '').trim() || DEFAULT_SPEC;
    const prices = { supply: toWon(supply), gross: toWon(gross) };
    return [{ key: compactName(name), name, spec, ...prices, date: dateOf(event), client }];
  }

  const isStock = isTrade(event) && !isOpeningBalance(event);
  const rows = isStock ? data.items.filter(Boolean) : [];
  const takesTotal = (item: QuoteItem) => rows.length === 1 && !(item.unitPrice || item.supply || item.total);
  const unpriced = { unitPrice: 0, supply: 0, tax: 0, total: 0 };
  const items = rows.flatMap((item) =>
    usesOf(
      { ...item, ...(takesTotal(item) && whole), ...(sharesOneSum(rows) && unpriced) },
      cleanScheduleTitleToItemName(item.name, client),
    ),
  );
  // "현수막 외 2건" only repeats the rows, and "현수막 2개 3만원 완납" is no item's name.
  const namesItem = ({ name }: ItemUse) => !hasSum(name) && !(items.length && SUMMARY.test(name));
  // The ledger makes a document's title from its rows, and its memo says what they were for.
  const isNamedByRows = items.length > 0 && Boolean(data.voucherType);
  // "중도금 720 들어옴" tells of money that has a voucher of its own.
  const namesWork = isStock && !isNamedByRows && !data.isMoneyElsewhere;
  const phrases = (
    namesWork ? [cleanScheduleTitleToItemName(data.projectMemo, client), workInTitle(event)] : []
  )
    .flatMap((name) => usesOf(rows.length <= 1 ? whole : {}, name))
    .filter(namesItem);
  const isPurchase = isPurchaseStatementEvent(event) || event.payment_status === 'expense';
  return { items, phrases, isPriced: total > 0, isPurchase };
});

const searchTextOf = (use: ItemUse) => compactName(use.client) + use.key;

export const newHistory = (use: ItemUse) => ({
  key: use.key,
  name: use.name,
  /** The last client and the key: what a query is matched against. */
  searchText: searchTextOf(use),
  patternTag: extractPatternTag(use.name),
  lastDate: use.date,
  lastClient: use.client,
  uses: [use],
});
export type ItemHistory = ReturnType<typeof newHistory>;

function historyOf(uses: readonly ItemUse[]): ItemHistory {
  const history = { ...newHistory(uses[0]!), uses: [...uses] };
  for (const use of uses.slice(1)) {
    if (use.date < history.lastDate) continue;
    history.lastDate = use.date;
    if (use.client) Object.assign(history, { lastClient: use.client, searchText: searchTextOf(use) });
  }
  return history;
}

/** What was sold by name: the rows, and the title of a job without any. */
const itemsIn = (events: EventList, isForAll = false): ItemUse[] =>
  events
    .map(readItems)
    .flatMap(({ items, phrases, isPriced }) => (items.length ? items : isPriced || !isForAll ? phrases : []));

/** A title beside rows names an item only where no row does. */
function usesIn(events: EventList, key?: string, isForAll = false): ItemUse[] {
  const isWanted = (use: ItemUse) => key === undefined || use.key === key;
  const uses = itemsIn(events, isForAll);
  const known = new Set(uses.map((use) => use.key));
  for (const { items, phrases, isPriced } of events.map(readItems)) {
    for (const use of items.length && (isPriced || !isForAll) ? phrases : []) {
      if (!known.has(use.key)) uses.push(use);
      known.add(use.key);
    }
  }
  return uses.filter(isWanted);
}

function indexOf(isPurchase: boolean) {
  const isOfSide = (event: CalendarEvent) => !event.is_deleted && readItems(event).isPurchase === isPurchase;
  const eventsOfItem = eventsBy((event) => {
    if (!isOfSide(event)) return undefined;
    const { items, phrases, isPriced } = readItems(event);
    return (isPriced ? [...items, ...phrases] : items).map(({ key }) => key);
  });
  const readItem = perList((events, key: string) => historyOf(usesIn(events, key, true)));
  return {
    /** All that `items` needs, in small steps. */
    *prepare(): Iterable<() => unknown> {
      yield* eventsOfItem.prepare();
      for (const [key, events] of eventsOfItem.all()) yield () => readItem(events, key);
      yield this.items;
    },
    /** What the firm has sold, or bought, by the item's key. */
    items: derived(
      [eventsOfItem.all],
      (): ReadonlyMap<string, ItemHistory> =>
        new Map(Array.from(eventsOfItem.all(), ([key, events]) => [key, readItem(events, key)])),
    ),
    /** Also the titles of a party's jobs without a price, which are offered for that party alone. */
    usesOfParty: perList((events) => usesIn(events.filter(isOfSide))),
    /** Without the titles of jobs that have rows. */
    itemsOfParty: perList((events) => itemsIn(events.filter(isOfSide))),
    /** One item, without reading the others. */
    item(key: string): ItemHistory | undefined {
      const events = eventsOfItem(key);
      return events.length ? readItem(events, key) : undefined;
    },
  };
}

export const SOLD = indexOf(false);
export const BOUGHT = indexOf(true);
