/** The list of issuers, and the banner of the selected one. */

import { sumOf } from '../../books/rules/amounts';
import { formatKRWShort, formatWon } from '../../core/values/money';
import { EmptyState, Hint, Icon, quietEmoji, SmallButton, Toolbar } from '../../ui';
import { selectGbmIssuer } from '../centre';
import type { IssuerGroup } from '../listing';
import { settleAllUnpaidForGiroIssuer } from '../operations';
import { printGiroBillReport } from '../outputs';
import { CategoryBadge, Copyable, PortalButton } from './parts';

/**
 * The name is the issuer's identity: it is the key in the list, the value handed to
 * selectGbmIssuer and what `selected` is compared with. Two groups of one name would both look
 * pressed. The red line depends on the unpaid amount alone, so a group with 0 unpaid reads as
 * settled.
 */
const IssuerEntry = ({ group, isSelected }: { group: IssuerGroup; isSelected: boolean }) => (
  <button aria-pressed={isSelected} onClick={() => selectGbmIssuer(group.name)}>
    <span class="gbm-issuer-head">
      <strong class="truncate">{group.name}</strong>
      <CategoryBadge of={group.giroCategory}>
        {group.catMeta.shortLabel} · {group.count}건
      </CategoryBadge>
    </span>
    <small>누적 {formatWon(group.totalAmount)}</small>
    {group.unpaidAmount > 0 ? (
      <b class="tone-danger">{quietEmoji(`🚨 미납 ${formatWon(group.unpaidAmount)}`)}</b>
    ) : (
      <b class="tone-success">{quietEmoji('✅ 납부완료')}</b>
    )}
    {group.virtualAccount && (
      <small class="gbm-account truncate">{quietEmoji(`🏦 ${group.virtualAccount}`)}</small>
    )}
  </button>
);

/**
 * An empty `selected` means all issuers, which presses the first button; calling selectGbmIssuer
 * without a name returns to that state. That button stays even when there are no groups, showing 0
 * bills above the empty state.
 */
export function IssuerPane({ groups, selected }: { groups: readonly IssuerGroup[]; selected: string }) {
  // Covers every group given, whichever is selected: 120,000, 0 and 30,000 give 150,000 in the top
  // entry.
  const unpaid = sumOf(groups, (group) => group.unpaidAmount);
  return (
    <nav class="gbm-issuers">
      <header>
        <h3>{quietEmoji('🏛️ 청구기관(상호)별 목록')}</h3>
        <SmallButton variant="ghost" onClick={() => selectGbmIssuer()}>
          전체보기
        </SmallButton>
      </header>
      <div id="gbm-issuer-sidebar-list">
        <button aria-pressed={!selected} onClick={() => selectGbmIssuer()}>
          <strong class="gbm-all">{quietEmoji(`🏛️ 전체 청구기관 통합 (${groups.length}곳)`)}</strong>
          <small>
            고지서 {sumOf(groups, (group) => group.count)}건 · 총{' '}
            {formatKRWShort(sumOf(groups, (group) => group.totalAmount)) || '0원'}
          </small>
          {unpaid > 0 ? (
            <b class="tone-danger">{quietEmoji(`🚨 미납 ${formatKRWShort(unpaid)}`)}</b>
          ) : (
            <b class="tone-success">{quietEmoji('✅ 완납')}</b>
          )}
        </button>
        {groups.map((group) => (
          <IssuerEntry key={group.name} group={group} isSelected={group.name === selected} />
        ))}
        {groups.length === 0 && (
          <EmptyState>
            등록된 지로·공과금 고지서가 없습니다.
            <br />
            상단 [📸 지로·고지서 사진 찍어 등록]을 눌러보세요!
          </EmptyState>
        )}
      </div>
    </nav>
  );
}

/**
 * The four portals are fixed and don't depend on the bills. Each button's text replaces the portal
 * label that PortalButton would otherwise take from the category.
 */
const GeneralBanner = () => (
  <>
    <h3>{quietEmoji('🏛️ 상호(청구기관)별 지로·통행료·범칙금·세금·건강보험 전용 원장')}</h3>
    <Hint>
      매입자료(거래명세표)와 섞이지 않으며, 목록에서 한국도로공사·국민건강보험공단 등 기관별로 모아 봅니다.
    </Hint>
    <Toolbar>
      <PortalButton of="highway_toll">🛣️ 하이패스</PortalButton>
      <PortalButton of="fine_penalty">🚔 이파인(과태료)</PortalButton>
      <PortalButton of="tax_national_local">🏛️ 위택스</PortalButton>
      <PortalButton of="other_giro">💳 인터넷지로</PortalButton>
    </Toolbar>
  </>
);

/**
 * Takes the group's fields directly as props, so it reads what groupByIssuer worked out and sums
 * nothing again. The settling button appears only with an amount unpaid. It passes just the name,
 * so the bills it settles are picked in the operations module and not from the cards on screen.
 * Without an account the hint takes the place of the copy button.
 */
const GroupBanner = ({ name, giroCategory, count, unpaidAmount, virtualAccount }: IssuerGroup) => (
  <>
    <h3>
      <Icon emoji="🏛️" /> {name} <CategoryBadge of={giroCategory} />
      <small>
        총 {count}건 · 미납{' '}
        <b class={unpaidAmount > 0 ? 'tone-danger' : 'tone-success'}>{formatWon(unpaidAmount)}</b>
      </small>
    </h3>
    {virtualAccount ? (
      <Copyable caption="🏦 최근 가상계좌" text={virtualAccount} label="가상계좌번호" button="📋 계좌복사" />
    ) : (
      <Hint>💡 고지서 사진을 찍으면 가상계좌·전자납부번호·납부기한이 자동 기록됩니다.</Hint>
    )}
    <Toolbar>
      <PortalButton of={giroCategory} />
      {unpaidAmount > 0 && (
        <SmallButton onClick={() => settleAllUnpaidForGiroIssuer(name)}>
          ✅ 미납({formatWon(unpaidAmount)}) 일괄 납부완료
        </SmallButton>
      )}
      <SmallButton onClick={() => printGiroBillReport(name)}>🖨️ 이 기관 지로 내역서 인쇄</SmallButton>
    </Toolbar>
  </>
);

/**
 * `group` is undefined when no issuer is selected, and also when the selected one has no bills
 * under the current filters. Both cases show the general banner, and the class follows the same
 * test so that style and content agree.
 */
export const IssuerBanner = ({ group }: { group?: IssuerGroup }) => (
  <div id="gbm-selected-issuer-banner" class={group ? undefined : 'general'}>
    {group ? <GroupBanner {...group} /> : <GeneralBanner />}
  </div>
);
