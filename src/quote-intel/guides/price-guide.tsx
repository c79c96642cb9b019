/** Under each row of a quote: what the firm usually charges for it, and what a subcontractor has asked. */
import './guides.css';
import { useMemo, useState } from 'preact/hooks';
import { supplyInQuote } from '../../books/documents/supply-price';
import type { QuoteItem, VatMode } from '../../core/types';
import { hasFinancePermission } from '../../core/user/rights';
import { formatWon } from '../../core/values/money';
import type { Regions } from '../../shell/feature';
import type { WrittenQuote } from '../../smartinput/lists/quote-editor';
import { Badge, quietEmoji, SmallButton, useObservable } from '../../ui';
import { hasLearned, published } from '../database/published';
import { inferSubcontractCategory, isAcrylicSubcontractRelated } from '../memory/categories';
import { costOf } from '../memory/cost';
import {
  getItemPricingGuide,
  type PricingGuide,
  SIMILAR_ITEMS,
  shortWon,
  signed,
} from '../memory/price-guide';
import {
  type CleanSubcontractRecord,
  costsOfItem,
  findSubcontractAcrylicCases,
  hasRequestText,
} from '../memory/subcontract';
import { applyQhiSuggestedPrice } from './actions';

/** Two averages that are nearly the same say nothing new. */
const NOTEWORTHY = 30_000;

/**
 * The average of similar items is added only when it is more than 30,000 won away: 150,000 beside
 * 100,000 is shown, 130,000 is not. A kwAvg of 0 stands for none and would otherwise count as a
 * large difference.
 */
function averagesOf({ avg, min, max, cnt, kwAvg, kwCnt }: PricingGuide, vatMode: VatMode): string {
  const vat = vatMode === 'inclusive' ? ' · VAT 포함' : '';
  const all = `전체평균 ${formatWon(avg)} (범위 ${shortWon(min)}~${shortWon(max)} · 참고 ${cnt}건${vat})`;
  const differs = kwAvg > 0 && Math.abs(kwAvg - avg) > NOTEWORTHY;
  return differs ? `${all} · 유사품목 평균 ${formatWon(kwAvg)}(${kwCnt}건)` : all;
}

/**
 * The three judged states give a badge. Whatever remains has no judgement, and offers the last
 * price as a button instead, provided there is one. A low price is a warning only when the guide
 * has no basis; with one it is plain information.
 */
function Deviation({ guide, onApply }: { guide: PricingGuide; onApply: (price: number) => void }) {
  const { devStatus, devPct = 0, basis, last, lastPer } = guide;
  if (devStatus === 'ok') return <Badge tone="success">{`✅ 평균 적정 범위 (${signed(devPct)})`}</Badge>;
  if (devStatus === 'high') return <Badge tone="info">{`📈 평균 대비 +${devPct}% 높음`}</Badge>;
  if (devStatus === 'low')
    return basis ? (
      <Badge tone="info">{`📉 평균 대비 ${devPct}% 낮음`}</Badge>
    ) : (
      <Badge tone="warn">{`📉 평균 대비 ${devPct}% 낮음 (저가 주의)`}</Badge>
    );
  // The price of something else is none for this item.
  if (!last) return null;
  // The button hands over exactly the amount in its label; the row is changed by onApply, not
  // here.
  return (
    <SmallButton title="클릭 시 참고 단가 바로 입력" onClick={() => onApply(last)}>
      {`💡 ${lastPer ? `${lastPer}당 ` : ''}참고단가 ${formatWon(last)} 적용`}
    </SmallButton>
  );
}

interface GuideProps {
  guide: PricingGuide;
  onApply: (price: number) => void;
}

/**
 * Similar items speak only for a row that couldn't be judged. Otherwise the average of the last
 * year goes before the overall one. Label and amount test the same recent1YrAvg, so 0 switches
 * both together and the text never names one average while showing the other.
 */
function usualPriceOf({ basis, avg, recent1YrAvg, kwAvg, devStatus }: PricingGuide): string {
  if (devStatus === 'none' && kwAvg) return `${SIMILAR_ITEMS} 평균 ${formatWon(kwAvg)}`;
  const average = recent1YrAvg ? '최근1년 평균' : basis ? '평균' : '전체평균';
  // An empty basis would leave a space in front, which trim removes.
  return `${basis} ${average} ${formatWon(recent1YrAvg || avg)}`.trim();
}

/** What there is room for beside a row: the usual price, and how far the row's own is from it. */
const Guide = ({ guide, onApply }: GuideProps) => (
  <>
    {(guide.devStatus !== 'none' || guide.basis) && <span class="qhi-usual">{usualPriceOf(guide)}</span>}
    <Deviation guide={guide} onApply={onApply} />
  </>
);

const Averages = ({ guide, vatMode }: { guide: PricingGuide; vatMode: VatMode }) => (
  <p class="qhi-averages">
    <b>{quietEmoji(`📊 ${guide.cat}`)}</b>
    {guide.recent1YrAvg > 0 && (
      <span>{quietEmoji(`📅 최근1년 평균 ${formatWon(guide.recent1YrAvg)} (${guide.recent1YrCnt}건)`)}</span>
    )}
    <span>{averagesOf(guide, vatMode)}</span>
  </p>
);

/**
 * Expects both amounts without VAT. The share is of the price, not of the cost: 100,000 against
 * 70,000 gives +30,000 and 30%, and against 120,000 it gives -20,000 and -20%.
 */
function Margin({ price, cost }: { price: number; cost: number }) {
  // A row without a price would divide by zero, and without a cost the whole price would look like
  // profit.
  if (price <= 0 || cost <= 0) return null;
  const margin = price - cost;
  const share = Math.round((margin / price) * 100);
  // Breaking even counts as a gain and shows +0.
  return margin >= 0 ? (
    <Badge tone="success">{`💰 예상 마진 약 +${formatWon(margin)} (${share}%)`}</Badge>
  ) : (
    <Badge tone="danger">{`⚠️ 예상 마진 약 ${formatWon(margin)} (${share}%)`}</Badge>
  );
}

function Case({ record }: { record: CleanSubcontractRecord }) {
  const { date, category, sizes, thickness, cleanReq, cleanReply } = record;
  // Two sizes and one thickness at most, so that a long record keeps to its line. With neither,
  // the text is empty and the brackets are left out too.
  const measures = [...sizes.slice(0, 2), ...thickness.slice(0, 1)].join(' · ');
  // The ellipsis is added only when something was cut: 56 characters stay whole, 57 lose the last.
  const request = cleanReq.length > 56 ? `${cleanReq.slice(0, 56)}…` : cleanReq;
  return (
    <li>
      {`[${date}] `}
      {measures && <b>{`(${measures}) `}</b>}
      {hasRequestText(record) ? request : `[${category}] 사진/도면 문의`}
      <span class="qhi-reply">{quietEmoji(`💬 ${cleanReply}`)}</span>
    </li>
  );
}

const SubcontractCases = ({ text, cases }: { text: string; cases: CleanSubcontractRecord[] }) => (
  <>
    <p>
      <b>{quietEmoji('🏭 하청원가 참고 · 하청/매입 학습DB')}</b>{' '}
      {`[${isAcrylicSubcontractRelated(text) ? inferSubcontractCategory(text) : text}] 유사 사례 ${cases.length}건`}
    </p>
    <ul>
      {cases.map((record, index) => (
        <Case key={index} record={record} />
      ))}
    </ul>
  </>
);

/**
 * Either part may be absent; trim keeps a lone name free of the joining space, so the text is the
 * same with an empty spec as with none.
 */
const textOf = ({ name, spec }: QuoteItem) => `${name ?? ''} ${spec ?? ''}`.trim();
/**
 * Defined outside the component, so each render passes useObservable the same function.
 */
const vatModeOf = ({ vatMode }: WrittenQuote) => vatMode;

/**
 * Brings together two independent answers for a row: the firm's usual price and subcontractors'
 * cases. Either alone is enough for the bar. All hooks stand before the first return, as their
 * order must not change when rights or learned data do.
 */
export function PriceGuide({ editor, index, item }: Regions['quote-item']) {
  const source = useObservable(published);
  const vatMode = useObservable(editor, vatModeOf);
  const [isOpen, setOpen] = useState(false);
  const isAllowed = hasFinancePermission();
  // An empty text stands for both a missing right and a missing name, and keeps costOf and
  // getItemPricingGuide from being asked.
  const text = isAllowed && item.name?.trim() ? textOf(item) : '';
  // `source` isn't read inside, but it belongs to the dependencies: without it a row would keep
  // its old cases after new prices are published.
  const { known, cases } = useMemo(() => {
    const known = text ? costOf(text) : undefined;
    // Acrylic work is searched by name and spec together, anything else by its name alone.
    const similar = isAcrylicSubcontractRelated(text)
      ? findSubcontractAcrylicCases(text)
      : costsOfItem(item.name ?? '');
    // Compared by identity, so the record behind the known cost isn't listed twice.
    const others = similar.filter((record) => record !== known?.record);
    // The record that the margin is based on comes first, followed by at most two others. Without
    // a known cost the similar cases stay as they were found.
    return { known, cases: known ? [known.record, ...others].slice(0, 3) : others };
  }, [text, source]);
  // The column beside the rows stands before the first name is typed, so that the cells keep their width.
  if (!isAllowed || !hasLearned(source)) return null;
  // Worked out on each render, outside the memo, since it also depends on the row's price and the
  // VAT mode.
  const guide = text ? getItemPricingGuide(item.name, item.unitPrice, vatMode, item.spec) : undefined;
  // Undefined when there are no cases, so it also serves as the test for having any.
  const [best] = cases;
  return (
    <div class="qhi-price-guide-slot" data-mode={editor.key} data-idx={index}>
      {(guide || best) && (
        <div class="qhi-guide-bar">
          <div class="qhi-facts">
            {guide && (
              <Guide
                guide={guide}
                onApply={(suggested) => applyQhiSuggestedPrice(editor.key, index, suggested)}
              />
            )}
            {best && !guide && <span>{`하청원가 유사 사례 ${cases.length}건`}</span>}
            {known && (
              // The VAT in it is no earning.
              <Margin price={supplyInQuote(Number(item.unitPrice) || 0, vatMode)} cost={known.cost} />
            )}
          </div>
          <SmallButton
            icon={isOpen ? '▲' : '▼'}
            title="과거 단가와 하청원가 자세히"
            aria-expanded={isOpen}
            onClick={() => setOpen(!isOpen)}
          />
        </div>
      )}
      {isOpen && (guide || best) && (
        <div class="qhi-guide-more">
          {guide && <Averages guide={guide} vatMode={vatMode} />}
          {best && <SubcontractCases text={text} cases={cases} />}
        </div>
      )}
    </div>
  );
}
