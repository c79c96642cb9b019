/** Reminds of the crane and the workers that a quote for a sign has forgotten. */
import './guides.css';
import { hasFinancePermission } from '../../core/user/rights';
import { formatWon } from '../../core/values/money';
import type { Regions } from '../../shell/feature';
import { Notice, quietEmoji, SmallButton, Toolbar, useObservable } from '../../ui';
import { published } from '../database/published';
import { missingCosts } from '../memory/price-guide';
import { addQhiMissingCostRow } from './actions';

/**
 * Both subscriptions come before the early return, so the hooks run in the same order whether or
 * not there is anything to show.
 */
export function MissingCosts({ editor }: Regions['quote-items']) {
  const { items, vatMode } = useObservable(editor);
  // The value isn't needed here: missingCosts receives only the rows and the VAT mode, so this
  // subscription is what draws the tip again after a publication.
  useObservable(published);
  // Without the finance right the list stays empty, and neither names nor prices are shown.
  const missing = hasFinancePermission() ? missingCosts(items, vatMode) : [];
  if (!missing.length) return null;
  return (
    <Notice id={`${editor.key}-missing-cost-tip`} class="qhi-missing-tip" tone="warn">
      <span>
        <b>{quietEmoji('⚠️ 누락 부대비용 체크:')}</b>
        {` 간판/화면교체 품목에 ${missing.map(({ category }) => category).join(' · ')} 항목이 빠져 있습니다! 필요 시 바로 추가하세요.`}
      </span>
      <Toolbar>
        {missing.map(({ name, label, price, isRecorded }) => (
          <SmallButton key={name} onClick={() => addQhiMissingCostRow(editor.key, name, price, isRecorded)}>
            {`+ ${label} 추가 (${formatWon(price)})`}
          </SmallButton>
        ))}
      </Toolbar>
    </Notice>
  );
}
