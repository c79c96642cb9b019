/** Past quotes like the one that is being written. */
import './guides.css';
import { useEffect, useMemo, useState } from 'preact/hooks';
import { hasFinancePermission } from '../../core/user/rights';
import { formatAmount, formatWon } from '../../core/values/money';
import type { Regions } from '../../shell/feature';
import type { ItemEditor, QuoteEditor, WrittenQuote } from '../../smartinput/lists/quote-editor';
import { cx, quietEmoji, SmallButton, useObservable } from '../../ui';
import { published } from '../database/published';
import { type CleanHistoricalQuote, getCleanHistoricalQuotes } from '../memory/quotes';
import { findSimilarHistoricalQuotes } from '../memory/similar';
import { askAiAboutCurrentDraftQuote, loadHistoricalQuoteItemsIntoEditor } from './actions';

/**
 * A past quote with 5 items lists the first 3 and then "... 외 2품목"; one with 3 items or fewer gets
 * no such line.
 */
const SHOWN_ITEMS = 3;
const PAUSE_MS = 120;

/**
 * Missing names become empty strings and are dropped together with blank ones, so a row without a
 * name never reaches the search.
 */
const namesOf = ({ items }: WrittenQuote) => items.map(({ name }) => name?.trim() ?? '').filter(Boolean);

/** Every past quote is compared, so the search waits for a pause in the typing. */
function useSettledQuote(editor: QuoteEditor): WrittenQuote {
  const written = useObservable(editor);
  const [settled, settle] = useState(written);
  // Each change clears the pending timer and starts another, so the quote settles only once 120 ms
  // have passed without a change. The first render already returns the current quote, because the
  // state starts from it.
  useEffect(() => {
    const timer = setTimeout(() => settle(written), PAUSE_MS);
    return () => clearTimeout(timer);
  }, [written]);
  return settled;
}

const PastQuote = ({ quote, mode }: { quote: CleanHistoricalQuote; mode: ItemEditor }) => (
  <li class="qhi-past-quote">
    <header>
      <b class="truncate" title={quote.client}>
        {quietEmoji(`🏢 ${quote.client}`)}
      </b>
      <span>{quote.date || '날짜미상'}</span>
    </header>
    <p>
      {`공급가 합계 ${formatWon(quote.total_supply_amount)} `}
      <small>{`(${quote.items.length}품목)`}</small>
    </p>
    {quote.items.slice(0, SHOWN_ITEMS).map(({ name, unit_price }, index) => (
      <p key={index} class="qhi-past-item">
        <span class="truncate" title={name}>{`• ${name}`}</span>
        <span>{formatWon(unit_price)}</span>
      </p>
    ))}
    {quote.items.length > SHOWN_ITEMS && <small>{`... 외 ${quote.items.length - SHOWN_ITEMS}품목`}</small>}
    <SmallButton onClick={() => loadHistoricalQuoteItemsIntoEditor(mode, quote.idx)}>
      📥 품목 불러오기
    </SmallButton>
  </li>
);

export function SimilarQuotes({ editor }: Regions['quote-help']) {
  // Read only as a dependency of the search below: newly published data runs it again even when
  // the draft stays as it is.
  const source = useObservable(published);
  const written = useSettledQuote(editor);
  const isAllowed = hasFinancePermission();
  const { client, title } = written;
  const itemNames = namesOf(written);
  // Without the finance right the list is empty and the panel disappears. The names are joined
  // into one string for the dependencies because namesOf builds a new array on each render, which
  // would defeat the memo.
  const found = useMemo(
    () => (isAllowed ? findSimilarHistoricalQuotes({ client, title, itemNames }) : []),
    [source, isAllowed, client, title, itemNames.join('\n')],
  );
  if (!found.length) return null;
  // The heading names the trimmed client, or else the first item name. With a blank client and
  // items '' and ' 간판 ' it shows 간판; with neither, the heading speaks of recent quotes instead.
  const searched = client.trim() || itemNames[0];
  return (
    <section
      id={`${editor.key}-similar-quotes-panel`}
      class={cx('qhi-similar', editor.key === 'evt' && 'compact')}
    >
      <header>
        <h4>
          {quietEmoji(
            searched
              ? `📚 현재 입력(${searched}) 유사 과거 견적 TOP ${found.length}`
              : `📚 최근 우리 회사 과거 견적 참고 TOP ${found.length} (전체 ${formatAmount(getCleanHistoricalQuotes().length)}건 DB 연동)`,
          )}
        </h4>
        <SmallButton onClick={() => askAiAboutCurrentDraftQuote()}>
          🤖 AI 비서에게 이 견적 단가 검수받기
        </SmallButton>
      </header>
      <ul>
        {found.map((quote) => (
          <PastQuote key={quote.idx} quote={quote} mode={editor.key} />
        ))}
      </ul>
    </section>
  );
}
