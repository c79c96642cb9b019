/** The firm's prices as text, for the assistant's model to answer from. */

import { isFilledItem } from '../books/quotes/rows';
import { EVENT_MODAL } from '../calendar/event-modal/draft';
import { command } from '../core/command';
import { hasFinancePermission } from '../core/user/rights';
import { formatAmount, formatWon } from '../core/values/money';
import { quoteEditors } from '../quotes/editors';
import { STUDIO_MODAL } from '../quotes/studio/draft';
import type { ItemEditor } from '../smartinput/lists/quote-editor';
import { isModalOpen } from '../ui/modal/modal-stack';
import { getPricingSummary } from './database/published';
import { newOnes } from './database/records';
import { EQUIPMENT, isAcrylicSubcontractRelated, LABOUR, OTHER_ITEMS } from './memory/categories';
import { analyzeMissingIncidentalCosts, getItemPricingGuide, signed } from './memory/price-guide';
import { type CleanHistoricalQuote, getCleanHistoricalQuotes } from './memory/quotes';
import { findSimilarHistoricalQuotes } from './memory/similar';
import { type CleanSubcontractRecord, findSubcontractAcrylicCases } from './memory/subcontract';

/** The quote that is being written; nothing when no editor is open or it is blank. */
const getActiveDraftQuoteSnapshotForAi = command('getActiveDraftQuoteSnapshotForAi', () => {
  // The studio is asked about first, so with both windows open its draft is the one described.
  // With neither open the mode stays undefined and no editor is read.
  const mode: ItemEditor | undefined = isModalOpen(STUDIO_MODAL)
    ? 'qsm'
    : isModalOpen(EVENT_MODAL)
      ? 'evt'
      : undefined;
  if (!mode || !hasFinancePermission()) return undefined;
  const written = quoteEditors[mode].get();
  const client = written.client.trim();
  const title = written.title.trim();
  const { vatMode } = written;
  const rows = written.items.filter(isFilledItem);
  // A client or a title alone is enough for a draft. Its items are then empty and its total is 0,
  // and draftSection prints a placeholder in place of the lines.
  if (!rows.length && !client && !title) return undefined;
  const items = rows.map((row) => {
    // An empty, zero or unreadable quantity counts as 1, but such a price counts as 0. A row with
    // quantity '' and price '45000' therefore has a subtotal of 45000, while one without a price
    // stays listed at 0.
    const qty = Number(row.qty) || 1;
    const unitPrice = Number(row.unitPrice) || 0;
    // The VAT mode goes along because draftSection tells the model that in an inclusive draft both
    // the price and the past average include VAT. Without a guide the row falls under OTHER_ITEMS
    // with an average of 0 and no deviation.
    const guide = getItemPricingGuide(row.name ?? '', unitPrice, vatMode, row.spec);
    return {
      name: row.name,
      spec: row.spec ?? '',
      qty,
      unitPrice,
      subtotal: qty * unitPrice,
      category: guide?.cat ?? OTHER_ITEMS,
      catAvg: guide?.avg ?? 0,
      devPct: guide?.devPct,
    };
  });
  const total = items.reduce((sum, { subtotal }) => sum + subtotal, 0);
  return { mode, client, title, vatMode, total, items, missing: analyzeMissingIncidentalCosts(rows) };
});

/**
 * Derived from the snapshot, so a field added there reaches the section builders without a second
 * declaration.
 */
type DraftQuote = NonNullable<ReturnType<typeof getActiveDraftQuoteSnapshotForAi>>;

/** The average of what fits no group is nobody's price. */
const statistics = () =>
  Object.entries(getPricingSummary()).flatMap(([category, prices]) => {
    if (category === OTHER_ITEMS) return [];
    // A missing or zero average for the last year drops this part, so that the model isn't told of
    // a price of 0.
    const recent = prices.recent_1yr_avg
      ? ` / 최근1년평균 ${formatWon(prices.recent_1yr_avg)}(${prices.recent_1yr_count}건)`
      : '';
    const range = `${formatAmount(prices.min_unit_price)}~${formatWon(prices.max_unit_price)}`;
    return `- ${category}: 전체평균 ${formatWon(prices.avg_unit_price)}${recent} / 중앙값 ${formatWon(prices.median_unit_price)} / 범위 ${range} (${prices.count}건)`;
  });

/**
 * The deviation is compared with undefined, not tested for truth, because 0 means exactly at the
 * average and still has to be shown.
 */
const draftLine = (line: DraftQuote['items'][number], index: number) =>
  `  ${index + 1}. ${line.name} (${line.spec || '1식'}) x ${line.qty} | 단가 ${formatWon(line.unitPrice)} (소계 ${formatWon(line.subtotal)})` +
  ` | 카테고리:${line.category}, 과거평균 ${formatWon(line.catAvg)}${line.devPct === undefined ? '' : ` (${signed(line.devPct)})`}`;

const EDITOR_NAMES = { qsm: '견적서 스튜디오', evt: '일정 견적패널' };

function draftSection(draft: DraftQuote | undefined): string[] {
  if (!draft) return [];
  const { mode, client, title, vatMode, total, items, missing } = draft;
  // A flag that is set becomes its category name and the rest are filtered out. With only the
  // crane missing, the warning names EQUIPMENT alone.
  const forgotten = [missing.missingCrane && EQUIPMENT, missing.missingLabor && LABOUR].filter(Boolean);
  return [
    '',
    `[현재 화면에서 작성 중인 견적서 초안 (${EDITOR_NAMES[mode]})]`,
    `- 거래처: ${client || '미입력'} | 건명: ${title || '미입력'} | 현재 품목 합계: ${formatWon(total)}`,
    ...(items.length ? items.map(draftLine) : ['  (아직 입력된 품목 없음)']),
    ...(vatMode === 'inclusive' ? ['  ※ 이 초안의 단가와 과거평균은 부가세 포함 금액'] : []),
    ...(forgotten.length ? [`  ※ 누락 주의: ${forgotten.join(', ')} 항목 없음`] : []),
  ];
}

function quoteLine(quote: CleanHistoricalQuote, index: number): string {
  const { date, client, quote_no, total_supply_amount, items } = quote;
  // Six items at most are named, but the total printed beside them is the whole quote's, so the
  // two need not add up.
  const named = items
    .slice(0, 6)
    .map(({ name, qty, unit_price }) => `${name} ${qty}개@${formatWon(unit_price)}`);
  return `${index + 1}. [${date || '날짜미상'}] ${client} (견적#${quote_no || '-'} · 합계 ${formatWon(total_supply_amount)}): ${named.join(', ')}`;
}

/**
 * The word for margin stands in both patterns: such a question opens the search for costs and
 * also, when the draft has acrylic lines, puts their cases first.
 */
const ASKS_ABOUT_COST = /하청|원가|마진/;
const ASKS_ABOUT_DRAFT = /지금|현재|쓰는|작성|초안|마진|이\s*견적/;

function subcontractCases(question: string, draft: DraftQuote | undefined): CleanSubcontractRecord[] {
  // Name and spec are tested together, so a row whose material appears only in its spec still
  // counts.
  const lines = (draft?.items ?? [])
    .map(({ name, spec }) => `${name} ${spec}`)
    .filter(isAcrylicSubcontractRelated);
  const isAcrylicQuestion = isAcrylicSubcontractRelated(question);
  if (!isAcrylicQuestion && !ASKS_ABOUT_COST.test(question) && !lines.length) return [];
  const ofLines = lines.slice(0, 3).flatMap((line) => findSubcontractAcrylicCases(line, 3));
  // Empty and undefined texts are dropped before joining, so a draft without a title, or no draft
  // at all, adds nothing to the search text.
  const search = (...texts: (string | undefined)[]) =>
    findSubcontractAcrylicCases(texts.filter(Boolean).join(' '), 5);
  // The order decides what survives: newOnes keeps the first of equal records and the cut below
  // leaves five. A question about the draft puts the cases of its lines first; otherwise an
  // acrylic question's own matches lead.
  const found =
    lines.length && ASKS_ABOUT_DRAFT.test(question)
      ? [...ofLines, ...search(lines.join(' '), question)]
      : [
          ...(isAcrylicQuestion ? search(question) : []),
          ...ofLines,
          ...search(question, lines.join(' '), draft?.title),
        ];
  // The line searches and the joined search can find the same case twice. These four fields
  // together tell whether two records are the same one.
  const keyOf = ({ date, category, cleanReply, cleanReq }: CleanSubcontractRecord) =>
    [date, category, cleanReply, cleanReq].join('|');
  return newOnes(found, keyOf).slice(0, 5);
}

function caseLine(record: CleanSubcontractRecord, index: number): string {
  const { date, category, sizes, thickness, cleanReq, cleanReply, estUnitPrice } = record;
  // With neither sizes nor thickness this is an empty string, and the brackets around it in the
  // line below disappear too.
  const measures = [...sizes, ...thickness].join('/');
  const estimate = estUnitPrice > 0 ? ` (추정단가 약 ${formatWon(estUnitPrice)})` : '';
  return `${index + 1}. [${date}] [${category}]${measures && ` (${measures})`} 요청: ${cleanReq} → 하청업체 하청답변: "${cleanReply}"${estimate}`;
}

function caseSection(cases: readonly CleanSubcontractRecord[]): string[] {
  if (!cases.length) return [];
  return [
    '',
    `[아크릴·포맥스 하청 매입 원가 실사례 TOP ${cases.length} (업체: 하청/매입 학습DB · 로컬 학습 하청 DB)]`,
    ...cases.map(caseLine),
    '※ 하청 단가·마진 질문 시 위 실제 하청 답변 금액(원가)과 고객 청구 단가(현재 초안 또는 과거 고객견적)를 비교해 예상 마진과 마진율(%)을 명확히 안내하세요.',
    '※ 품목과 규격이 같은 사례의 원가만 비교하세요. 같은 사례가 없으면 마진을 계산하지 말고 원가를 확인해야 한다고 답하세요.',
  ];
}

/** Begins with an empty line; empty while nothing has been learned, or for a user without the finance right. */
export const buildTekvoQuoteAiContext = command(
  'buildTekvoQuoteAiContext',
  (question: string = ''): string => {
    const prices = statistics();
    // Either source is enough. When all learned prices fall under OTHER_ITEMS the statistics are
    // empty, yet the past quotes still make a context.
    if (!hasFinancePermission() || (!prices.length && !getCleanHistoricalQuotes().length)) return '';
    const draft = getActiveDraftQuoteSnapshotForAi();
    // Without a draft the client, title and names are blank, so the question is the only thing
    // left to search by.
    const quotes = findSimilarHistoricalQuotes({
      client: draft?.client ?? '',
      title: draft?.title ?? '',
      itemNames: draft?.items.map(({ name }) => name) ?? [],
      rawQuery: question,
      limit: 5,
    });
    // Joined by newlines, the two empty strings put two line breaks in front, so the text can be
    // appended straight to a prompt and still stand apart.
    return [
      '',
      '',
      '[우리 회사 과거 견적 카테고리별 단가 통계 (pricing_summary.json)]',
      ...prices,
      '※ 통계와 과거 견적의 단가는 부가세 별도 금액 (이 단가로 쓰는 견적의 vatMode는 exclusive)',
      ...draftSection(draft),
      '',
      `[질문/작성 견적 관련 과거 견적서 TOP ${quotes.length} (quotes_master.json 검색)]`,
      ...(quotes.length ? quotes.map(quoteLine) : ['(일치하는 과거 견적 없음)']),
      ...caseSection(subcontractCases(question, draft)),
    ].join('\n');
  },
);
