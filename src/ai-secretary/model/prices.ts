/** What the firm has charged and paid so far, as text for a model: saved quotes, sales and purchases. */
import {
  isGiroBillEvent,
  isPurchaseStatementEvent,
  isSavedQuoteVaultEvent,
  isSettlementVoucher,
} from '../../books/rules/classify';
import { perEvent } from '../../core/event-views';
import { getEventQuoteData } from '../../core/quote-data';
import { slot } from '../../core/slot';
import { state } from '../../core/state';
import type { CalendarEvent, QuoteItem } from '../../core/types';
import { formatWon } from '../../core/values/money';
import { forEachInSlices } from '../../core/values/slices';
import { savedQuotes, vaultDataOf } from '../../quotes/vault/saved-quote';
import { dayOfQuote, totalOfQuote } from '../actions/figures';
import { tellableEvents } from '../schedule';

/** The price statistics of past quotes, for a question; begins with an empty line, or is empty. */
export const quoteKnowledge = slot<(text: string) => string>('buildTekvoQuoteAiContext');

/** Sizes are written in many ways: "500 × 700" and "500*700" are the same. */
export const normAiSearch = (text: string) =>
  text
    .toLowerCase()
    .replace(/[×*✕]/g, 'x')
    .replace(/(\d)\s*x\s*(?=\d)/g, '$1x')
    .replace(/[^가-힣a-z0-9.\s]/g, ' ')
    .replace(/\s+/g, ' ')
    .trim();

const tokensOf = (text: string, stops: ReadonlySet<string>) => [
  ...new Set(
    normAiSearch(text)
      .split(' ')
      .filter((token) => token.length >= 2 && !stops.has(token)),
  ),
];

const holds = (text: string, token: string) =>
  text.includes(token) || text.replaceAll(' ', '').includes(token);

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
    items: normAiSearch(items.map(({ name, spec, note }) => `${name} ${spec ?? ''} ${note ?? ''}`).join(' ')),
    head: normAiSearch(`${quoteNo} ${quote.client_name ?? ''} ${quote.title}`),
  };
});

/** The 20 that fit the question best, the newest first among equals. */
export function savedQuoteLines(text: string): string[] {
  const isTellable = tellableEvents();
  const quotes = savedQuotes().filter(isTellable);
  if (!quotes.length) return [];
  const tokens = tokensOf(text, QUOTE_STOPS);
  const scoreOf = (quote: CalendarEvent) => {
    const { client, items, head } = searchedQuote(quote);
    return tokens.reduce((score, token) => {
      if (client.includes(token)) return score + 90;
      if (holds(items, token)) return score + 55;
      return score + (holds(`${head} ${items}`, token) ? 30 : 0);
    }, 0);
  };
  const shown = quotes
    .map((quote) => ({ quote, score: scoreOf(quote) }))
    .sort((a, b) => b.score - a.score)
    .slice(0, 20)
    .map(({ quote }) => quote);
  return [
    `[저장된 견적 보관함 (총 ${quotes.length}건 중 관련/최신 ${shown.length}건 · 규격 기호 정규화 매칭)]`,
    ...shown.map((quote) => {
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
  if (!event.quote_data) return undefined;
  const items = getEventQuoteData(event).items.filter(isPriced);
  if (!items.length || isGiroBillEvent(event) || isSavedQuoteVaultEvent(event) || isSettlementVoucher(event))
    return undefined;
  const client = normAiSearch(event.client_name ?? '');
  const names = items.map(({ name, spec }) => `${name} ${spec ?? ''}`).join(' ');
  return { event, items, client, words: `${client} ${normAiSearch(`${event.title} ${names}`)}` };
});
type Trade = NonNullable<ReturnType<typeof tradeOf>>;

const tradeLine = ({ event, items }: Trade, isPurchase: boolean) => {
  const { start_date, client_name, title, expense_amount = 0, amount = 0 } = event;
  const head = isPurchase
    ? `매입처:${client_name || '미지정'} | 합계 ${formatWon(expense_amount)} | 품목원가`
    : `${client_name || '미지정'} | ${title || '-'} | 합계 ${formatWon(amount)} | 품목`;
  return `- [${start_date || '-'}] ${head}: ${items.slice(0, 8).map(itemText).join(', ')}`;
};

/** For a question about prices: the sales and purchases that fit it best. */
export async function pastPrices(text: string): Promise<string[]> {
  if (!PRICE_WORDS.test(text)) return [];
  const tokens = tokensOf(text, PRICE_STOPS);
  const isTellable = tellableEvents();
  const found: Record<'sales' | 'purchases', { trade: Trade; score: number }[]> = {
    sales: [],
    purchases: [],
  };
  await forEachInSlices(state.events, (event) => {
    const trade = event.is_deleted ? undefined : tradeOf(event);
    if (!trade || !isTellable(event)) return;
    const score = tokens.reduce((sum, token) => {
      if (trade.client.includes(token)) return sum + 80;
      return sum + (holds(trade.words, token) ? 40 : 0);
    }, 1);
    found[isPurchaseStatementEvent(event) ? 'purchases' : 'sales'].push({ trade, score });
  });
  const best = (side: keyof typeof found, count: number) =>
    found[side]
      .sort((a, b) => b.score - a.score || (a.trade.event.start_date < b.trade.event.start_date ? 1 : -1))
      .slice(0, count)
      .map(({ trade }) => tradeLine(trade, side === 'purchases'));
  const [sales, purchases] = [best('sales', 15), best('purchases', 12)];
  return [
    ...(sales.length
      ? [
          `[기존 매출·거래명세서 실거래 품목 단가 이력 (전체 ${found.sales.length}건 중 관련/최신 ${sales.length}건)]`,
          ...sales,
        ]
      : []),
    ...(purchases.length
      ? [
          `[실제 매입명세표 자재·외주 원가 이력 (전체 ${found.purchases.length}건 중 관련/최신 ${purchases.length}건 · 마진 검증 참고)]`,
          ...purchases,
        ]
      : []),
  ];
}
