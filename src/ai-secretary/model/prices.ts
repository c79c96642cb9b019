/** What the firm has charged and paid so far, as text for a model: saved quotes, sales and purchases. */
import {
  isGiroBillEvent,
  isPurchaseStatementEvent,
  isSavedQuoteVaultEvent,
  isSettlementVoucher,
} from '../../books/rules/classify';
import { type EventList, eventsWhere, perEvent } from '../../core/data/event-views';
import { getEventQuoteData } from '../../core/data/quote-data';
import { slot } from '../../core/slot';
import type { CalendarEvent, QuoteItem } from '../../core/types';
import { bestOf } from '../../core/values/best';
import { formatWon } from '../../core/values/money';
import { forEachInSlices, nextTask } from '../../core/values/slices';
import { savedQuotes, vaultDataOf } from '../../quotes/vault/saved-quote';
import { dayOfQuote, totalOfQuote } from '../actions/figures';
import { tellableEvents } from '../schedule';

/** The price statistics of past quotes, for a question; begins with an empty line, or is empty. */
export const quoteKnowledge = slot<(text: string) => string>('buildTekvoQuoteAiContext');

/** Sizes are written in many ways: "500 × 700" and "500*700" are the same. */
const normAiSearch = (text: string) =>
  text
    .toLowerCase()
    .replace(/[×*✕]/g, 'x')
    .replace(/(\d)\s*x\s*(?=\d)/g, '$1x')
    .replace(/[^가-힣a-z0-9.\s]/g, ' ')
    .replace(/\s+/g, ' ')
    .trim();

const extractNormTokens = (text: string, stops: ReadonlySet<string>) => [
  ...new Set(
    normAiSearch(text)
      .split(' ')
      .filter((token) => token.length >= 2 && !stops.has(token)),
  ),
];

/** Words are looked for across spaces: "채널 간판" holds "채널간판". */
const solid = (text: string) => normAiSearch(text).replaceAll(' ', '');

const amountOf = ({ qty, unitPrice, supply, total }: QuoteItem) =>
  Number(unitPrice) || Math.round((Number(supply) || Number(total) || 0) / (Number(qty) || 1));

const itemText = (item: QuoteItem) =>
  `${item.name}${item.spec ? ` (${item.spec})` : ''} ${item.qty || 1}×${formatWon(amountOf(item))}`;

const QUOTE_STOPS = new Set(
  '최근 저장된 저장 견적 견적서 목록 리스트 알려줘 보여줘 찾아줘 조회 내역 현황 있어 전체 모두 단가 얼마 얼마야 얼마였지'.split(
    ' ',
  ),
);

const searchedQuote = perEvent((quote) => {
  const { quoteNo, items } = vaultDataOf(quote);
  return {
    client: normAiSearch(quote.client_name ?? ''),
    items: solid(items.map(({ name, spec, note }) => `${name} ${spec ?? ''} ${note ?? ''}`).join(' ')),
    head: solid(`${quoteNo} ${quote.client_name ?? ''} ${quote.title}`),
  };
});

/** The 20 that fit the question best, the newest first among equals. */
export async function savedQuoteLines(text: string): Promise<string[]> {
  const isTellable = tellableEvents();
  const tokens = extractNormTokens(text, QUOTE_STOPS);
  const found = bestOf<{ quote: CalendarEvent; score: number }>(20, (a, b) => b.score - a.score);
  const quotes = savedQuotes();
  await nextTask();
  await forEachInSlices(quotes, (quote) => {
    if (!isTellable(quote)) return;
    const { client, items, head } = searchedQuote(quote);
    let score = 0;
    for (const token of tokens)
      score += client.includes(token) ? 90 : items.includes(token) ? 55 : head.includes(token) ? 30 : 0;
    found.offer({ quote, score });
  });
  if (!found.count) return [];
  return [
    `[저장된 견적 보관함 (총 ${found.count}건 중 관련/최신 ${found.list.length}건 · 규격 기호 정규화 매칭)]`,
    ...found.list.map(({ quote }) => {
      const { quoteNo, quoteStage, version, items } = vaultDataOf(quote);
      const lines = items.slice(0, 15).map(itemText).join(', ');
      return (
        `- [${quoteNo || '견적'} | ${quoteStage} | v${version} | ${dayOfQuote(quote)}] 거래처:${quote.client_name || '-'}` +
        ` | 건명:${quote.title || '-'} | 합계:${formatWon(totalOfQuote(quote))}${lines && ` | 품목: ${lines}`}`
      );
    }),
  ];
}

const PRICE_WORDS =
  /견적|단가|원가|매입|마진|하청|자재|시공|제작|설치|품목|작성|써줘|만들어|초안|얼마|비교|추천|자동|보통|평균/;
const PRICE_STOPS = new Set(
  (
    '최근 저장된 저장 견적 견적서 써줘 작성 작성해 작성해줘 만들어 만들어줘 초안 대신 포함 기존 데이터 기준 으로 자동 ' +
    '자동작성 단가 원가 얼마 얼마야 얼마였지 알려줘'
  ).split(' '),
);

const isPriced = ({ name, unitPrice, supply, total }: QuoteItem) =>
  Boolean(name?.trim()) && (Number(unitPrice) > 0 || Number(supply) > 0 || Number(total) > 0);

/** The priced items of a sale or purchase, and the words by which it is found; nothing for other events. */
const tradeOf = perEvent((event) => {
  if (!event.quote_data || event.is_deleted) return undefined;
  const items = getEventQuoteData(event).items.filter(isPriced);
  if (!items.length || isGiroBillEvent(event) || isSavedQuoteVaultEvent(event) || isSettlementVoucher(event))
    return undefined;
  const names = items.map(({ name, spec }) => `${name} ${spec ?? ''}`).join(' ');
  return {
    event,
    items,
    isPurchase: isPurchaseStatementEvent(event),
    client: normAiSearch(event.client_name ?? ''),
    words: solid(`${event.client_name ?? ''} ${event.title} ${names}`),
  };
});
type Trade = NonNullable<ReturnType<typeof tradeOf>>;

const tradeLine = ({ event, items, isPurchase }: Trade) => {
  const { start_date, client_name, title, expense_amount, amount } = event;
  const head = isPurchase
    ? `매입처:${client_name || '미지정'} | 합계 ${formatWon(expense_amount ?? 0)} | 품목원가`
    : `${client_name || '미지정'} | ${title || '-'} | 합계 ${formatWon(amount ?? 0)} | 품목`;
  return `- [${start_date || '-'}] ${head}: ${items.slice(0, 8).map(itemText).join(', ')}`;
};

/**
 * All trades, the newest first. What every search looks at lies side by side: their words are one text, and whether
 * a trade is a purchase or somebody's own is a number in a row.
 */
interface TradeIndex {
  trades: readonly Trade[];
  kinds: Uint8Array;
  text: string;
  /** Where each trade's words end in the text. */
  ends: readonly number[];
}

const PURCHASE = 1;
const PRIVATE = 2;

const withQuoteData = eventsWhere((event) => Boolean(event.quote_data) && !event.is_deleted);
const indexes = new WeakMap<EventList, TradeIndex>();

async function indexOfTrades(): Promise<TradeIndex> {
  const events = withQuoteData();
  const known = indexes.get(events);
  if (known) return known;
  await nextTask();
  // Sorting all of them in one go would hold up the page.
  const byDay = new Map<string, Trade[]>();
  await forEachInSlices(events, (event) => {
    const trade = tradeOf(event);
    if (!trade) return;
    const sameDay = byDay.get(event.start_date);
    if (sameDay) sameDay.push(trade);
    else byDay.set(event.start_date, [trade]);
  });
  const trades = [...byDay.keys()]
    .sort()
    .reverse()
    .flatMap((day) => byDay.get(day)!);
  const kindOf = ({ isPurchase, event }: Trade) =>
    (isPurchase ? PURCHASE : 0) | (event.scope === 'shared' ? 0 : PRIVATE);
  const kinds = new Uint8Array(trades.length);
  const ends: number[] = [];
  const texts: string[] = [];
  let end = 0;
  await forEachInSlices(trades, (trade) => {
    kinds[ends.length] = kindOf(trade);
    texts.push(trade.words);
    end += trade.words.length + 1;
    ends.push(end);
  });
  const index = { trades, ends, text: texts.join('\n'), kinds };
  indexes.set(events, index);
  return index;
}

/** 80 for each word in the party's name, 40 for one elsewhere. */
function scoresOf({ trades, text, ends }: TradeIndex, tokens: readonly string[]): Uint16Array {
  const scores = new Uint16Array(trades.length).fill(1);
  for (const token of tokens) {
    let at = text.indexOf(token);
    for (let i = 0; at >= 0; at = text.indexOf(token, ends[i++]!)) {
      while (ends[i]! <= at) i++;
      scores[i]! += trades[i]!.client.includes(token) ? 80 : 40;
    }
  }
  return scores;
}

/** For a question about prices: the sales and purchases that fit it best. */
export async function pastPrices(text: string): Promise<string[]> {
  if (!PRICE_WORDS.test(text)) return [];
  const isTellable = tellableEvents();
  const index = await indexOfTrades();
  await nextTask();
  const scores = scoresOf(index, extractNormTokens(text, PRICE_STOPS));
  const byScore = (a: number, b: number) => scores[b]! - scores[a]!;
  const sales = bestOf(15, byScore);
  const purchases = bestOf(12, byScore);
  index.kinds.forEach((kind, i) => {
    if (kind & PRIVATE && !isTellable(index.trades[i]!.event)) return;
    (kind & PURCHASE ? purchases : sales).offer(i);
  });
  const linesOf = ({ list }: typeof sales) => list.map((i) => tradeLine(index.trades[i]!));
  const [sold, bought] = [linesOf(sales), linesOf(purchases)];
  return [
    ...(sold.length
      ? [
          `[기존 매출·거래명세서 실거래 품목 단가 이력 (전체 ${sales.count}건 중 관련/최신 ${sold.length}건)]`,
          ...sold,
        ]
      : []),
    ...(bought.length
      ? [
          `[실제 매입명세표 자재·외주 원가 이력 (전체 ${purchases.count}건 중 관련/최신 ${bought.length}건 · 마진 검증 참고)]`,
          ...bought,
        ]
      : []),
  ];
}
