/** The item field with its list of past items, and the chips of a party's own. */
import './lists.css';
import { useMemo } from 'preact/hooks';
import { toggleFavoriteItem } from '../../books/quotes/favorites';
import { hasFinancePermission } from '../../core/user/rights';
import { shortDay } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import {
  Badge,
  ComboBox,
  quietEmoji,
  SmallButton,
  type TextInputProps,
  type Tone,
  useObservable,
  useRevision,
  useRows,
} from '../../ui';
import type { PriceSample, QuoteItemCandidate } from '../history/item-candidates';
import {
  buildQuoteItemAutocompleteCandidates,
  type ItemChoice,
  type ItemMode,
  isAskedFor,
  isByInitials,
  itemFormOf,
} from './item-forms';

/**
 * Only null or undefined falls back to the trimmed text. An empty string from the form stays
 * empty, and so counts as a field without a query.
 */
const queryOf = (mode: ItemMode, text: string) => itemFormOf(mode).queryOf?.(text) ?? text.trim();

/**
 * The one source of the field's suggestions. A settled text or a user without the finance right
 * ends it before any past item is ranked, so neither names nor prices reach the list then.
 */
function findItems(mode: ItemMode, text: string): QuoteItemCandidate[] {
  const form = itemFormOf(mode);
  const query = queryOf(mode, text);
  if (form.isSettled?.(query) || !hasFinancePermission()) return [];
  const { party, basis } = form.context();
  // The basis is passed on although the builder could ask the form itself, so party and basis come
  // from the same reading of the context.
  return buildQuoteItemAutocompleteCandidates(query, party, { mode, priceBasis: basis });
}

/**
 * The query decides first, then the party. With 5 found for '간판', 2 of them the party's own, it
 * ends in "(5건 · ⭐별빛 2건 우선)"; with none of its own, the part after the dot is left out.
 */
function heading(found: readonly QuoteItemCandidate[], query: string, party: string): string {
  const own = found.filter((item) => item.isSameClient).length;
  if (query)
    return `🔍 '${query}' 초성·패턴 매칭 (${found.length}건${own ? ` · ⭐${party} ${own}건 우선` : ''})`;
  if (party) return `🏢 [${party}] 기존 거래내역 ${own}건 & 자주 쓰는 품목`;
  return '⚡ 최근 거래 · 고정단가 품목 (초성 예: ㅅㅇㅎ, ㄷㅇㅁㄷ, ㅎㅅㅁ)';
}

/**
 * One badge at most, and the order decides: a similar pattern wins over the party's own history,
 * and that over a pinned price. A pinned item that the party has had therefore shows the party's
 * badge, and only the star tells that it is pinned.
 */
function badgeOf(item: QuoteItemCandidate): [Tone, string] | undefined {
  if (item.isPatternRecommend)
    return ['info', `🧩 ${item.isSameClient ? '이 거래처 ' : ''}유사패턴 (${item.patternTag})`];
  if (item.isSameClient)
    return ['success', item.clientMatchedPrice ? '⭐ 이 거래처 직전단가' : '⭐ 이 거래처 거래내역'];
  return item.isFav ? ['warn', '📌 고정단가'] : undefined;
}

/**
 * The party's own deals replace the general history and are never shown beside it: 3 deals give
 * "거래 3회" with their last day, and the count over all clients is dropped. Parts that are empty,
 * undefined or 0 fall out in the filter, so a count of 0 prints nothing.
 */
function factsOf(item: QuoteItemCandidate, party: string): string {
  const { clientMatchedCount, clientMatchedDate, count, lastClient, lastDate, costRef } = item;
  const history = clientMatchedCount
    ? [
        `${party} 거래 ${clientMatchedCount}회${clientMatchedDate ? ` (최근 ${shortDay(clientMatchedDate)})` : ''}`,
      ]
    : [
        count && `과거 거래 ${count}회`,
        lastClient && `최근: ${lastClient}${lastDate ? ` (${shortDay(lastDate)})` : ''}`,
      ];
  const cost = costRef && `📦 참고 매입원가 ${formatWon(costRef.price)}`;
  const facts = [item.spec && `규격: ${item.spec}`, ...history, cost, item.isPreset && '기본 품목 프리셋'];
  return facts.filter(Boolean).join(' · ');
}

function Price({ unitPrice, supplyPrice, grossPrice, priceBasis }: QuoteItemCandidate) {
  if (!unitPrice) return <small>단가 직접입력</small>;
  // The second amount is the other side of the VAT. On the basis 'gross', a price of 110,000 with
  // a supply of 100,000 adds "(공급가 100,000)"; on 'supply' the total is added instead. Equal
  // amounts are shown once.
  const other = priceBasis === 'supply' ? grossPrice : supplyPrice;
  return (
    <>
      <b>{formatWon(unitPrice)}</b>
      {other > 0 && other !== unitPrice && (
        <small>{`(${priceBasis === 'supply' ? '합계' : '공급가'} ${formatWon(other)})`}</small>
      )}
    </>
  );
}

interface RowProps {
  item: QuoteItemCandidate;
  party: string;
  onPin: () => void;
  onSample: (sample: PriceSample) => void;
}

/**
 * The star and the price samples are left out of the Tab order, so that Tab goes from the field to
 * the next field and not through the list. Samples appear from two on, and three at most.
 */
function ItemRow({ item, party, onPin, onSample }: RowProps) {
  const [tone, badge] = badgeOf(item) ?? [];
  return (
    <div class="quote-ac-item">
      <button
        class="quote-ac-star"
        title="클릭하여 자주 쓰는 고정단가 품목으로 즐겨찾기 고정"
        aria-pressed={item.isFav}
        tabIndex={-1}
        onClick={onPin}
      >
        {item.isFav ? '⭐' : '☆'}
      </button>
      <div>
        <strong>{item.name}</strong> {badge && <Badge tone={tone}>{badge}</Badge>}
        <small>{factsOf(item, party)}</small>
      </div>
      <div class="quote-ac-price">
        <Price {...item} />
      </div>
      {item.priceSamples.length > 1 && (
        <div class="quote-ac-samples">
          {item.priceSamples.slice(0, 3).map((sample, index) => (
            <button
              key={index}
              title={`${sample.client} ${sample.date} 단가로 적용`}
              tabIndex={-1}
              onClick={() => onSample(sample)}
            >
              {`${sample.client.slice(0, 7)} ${formatWon(sample.price)}`.trim()}
            </button>
          ))}
        </div>
      )}
    </div>
  );
}

interface ItemInputProps extends Omit<TextInputProps, 'type' | 'list'> {
  mode: ItemMode;
  onPick: (choice: ItemChoice) => void;
  /** False where Enter mustn't take the first suggestion. */
  autoHighlight?: boolean;
}

export function ItemInput({ mode, onPick, autoHighlight = true, ...field }: ItemInputProps) {
  // Pinning changes the favourites, which are no state of this component, so it has to ask for the
  // redraw itself.
  const [, redraw] = useRevision();
  // A function, so that the heading and the rows name the party the draft holds when the list is
  // drawn.
  const party = () => itemFormOf(mode).context().party;
  return (
    <ComboBox<QuoteItemCandidate>
      {...field}
      listId="quote-item-ac-popover"
      // A title may be worded like another client's item, whose name and price it would bring along.
      autoHighlight={({ name }, typed) =>
        autoHighlight &&
        (mode === 'evt_title' ? isByInitials : isAskedFor.bind(null, name))(queryOf(mode, typed))
      }
      items={(text) => findItems(mode, text)}
      header={(found, text) => (
        <>
          <span class="truncate">{heading(found, queryOf(mode, text), party())}</span>
          <kbd>↑↓ · Enter 선택 · Esc</kbd>
        </>
      )}
      renderItem={(item, close) => (
        <ItemRow
          item={item}
          party={party()}
          onPin={() => {
            toggleFavoriteItem(item);
            redraw();
          }}
          onSample={(sample) => {
            // A sample's button isn't the list's own way of picking, so the list is closed by
            // hand. The sample goes along with the item because its price and size win over the
            // item's when a row is filled.
            close();
            onPick({ item, sample });
          }}
        />
      )}
      onPick={(item) => onPick({ item })}
    />
  );
}

const MAX_CHIPS = 8;

/**
 * The modes that have chips, each with the beginning of its bar's id: 'erp_voucher' gives
 * "erp-client-history-chips-bar".
 */
const CHIP_BARS = { evt: 'evt', qsm: 'qsm', erp_voucher: 'erp' };

export function ClientChips({ mode }: { mode: keyof typeof CHIP_BARS }) {
  const form = itemFormOf(mode);
  // As text, the context compares by its content. It stays equal while the draft changes
  // elsewhere, and so can serve as a key for the memo below.
  const context = useObservable(form.draft, () => JSON.stringify(form.context()));
  // Changes with the calendar's events, so that a sale entered meanwhile gets into the chips.
  const revision = useRows('cal_events');
  const { party, basis } = form.context();
  // Without a party there is nothing to offer, and the builder isn't asked. The party and the
  // basis need no keys of their own, as the context's text holds both.
  const items = useMemo(() => {
    const options = { mode, priceBasis: basis, ownOnly: true };
    const found = party ? buildQuoteItemAutocompleteCandidates('', party, options) : [];
    return found.filter((item) => item.isSameClient);
  }, [context, revision]);
  // Stands after the hooks, which must run in the same order at each render.
  if (!items.length) return null;
  return (
    <div id={`${CHIP_BARS[mode]}-client-history-chips-bar`} class="client-chips">
      <span class="hint">{quietEmoji(`⚡ [${party}] 기존 거래 1클릭 자동완성:`)}</span>
      {items.slice(0, MAX_CHIPS).map((item) => {
        // What a press enters: with VAT only where the prices hold it.
        const price = item.unitPrice || item.grossPrice;
        return (
          <SmallButton
            key={item.normKey}
            title="클릭 시 품목명·규격·단가·금액이 즉시 자동 입력됩니다"
            onClick={() => form.addItem?.(item)}
          >
            <span class="truncate">⭐ {item.name}</span>
            {price > 0 && ` · ${formatWon(price)}`}
          </SmallButton>
        );
      })}
    </div>
  );
}
