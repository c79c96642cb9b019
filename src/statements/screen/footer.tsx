/** While rows are ticked, what can be done with them; otherwise the ways to the neighbouring screens. */
import { formatWon } from '../../core/values/money';
import {
  batchDeleteSelectedPurchaseStatements,
  batchSettleSelectedPurchaseStatements,
} from '../../ledger/row-actions';
import { ledgerView } from '../../ledger/view-state';
import { kindOnSide } from '../../reports/documents/report';
import {
  ActionMenu,
  closeModal,
  type MenuItem,
  quietEmoji,
  Select,
  SmallButton,
  useObservable,
  usePhoneLayout,
} from '../../ui';
import { nounsOf } from '../nouns';
import { onPsmQuickDocTypeChange } from '../quick-share';
import { MANAGER_ID, QUICK_DOC_TYPES, quickDocType } from '../state';
import { summarizeTicks } from '../ticks';
import { ItemButtons } from './banner';
import { footerItems, selectionOutputItems } from './menus';

/**
 * The same items serve as buttons on a wide screen and as the first entries of the menu on a
 * phone, so both layouts offer the same actions.
 */
function batchItems(isSales: boolean): MenuItem[] {
  // The default for `rows` follows the side. Deleting passes its own word and so reads the same on
  // both sides.
  const label = (icon: string, action: string, rows = isSales ? '전표' : '명세표') => (
    <>
      {icon} <span class="psm-batch-scope">선택 {rows} 일괄 </span>
      {action}
    </>
  );
  // Returns a handler, so the mode is fixed now and the settling waits for the click. Without the
  // second arrow it would run while the footer is being drawn.
  const mark = (mode: 'paid' | 'unpaid' | 'tax_issued') => () => batchSettleSelectedPurchaseStatements(mode);
  return [
    { id: 'psm-btn-batch-pay', label: label('✅', nounsOf(isSales).paid), onClick: mark('paid') },
    {
      id: 'psm-btn-batch-unpay',
      label: label('🚨', isSales ? '미수처리' : '미지급처리'),
      onClick: mark('unpaid'),
    },
    { id: 'psm-btn-batch-tax', label: label('🧾', '계산서 완료'), onClick: mark('tax_issued') },
    { label: label('🗑️', '삭제', '전표'), danger: true, onClick: batchDeleteSelectedPurchaseStatements },
  ];
}

export function Footer({ isSales }: { isSales: boolean }) {
  // The result is not kept. The subscription draws the footer again when the ticks change, which
  // is what makes `summarizeTicks` below count anew.
  useObservable(ledgerView, (view) => view.psmSelectedStatementIds);
  const psmSelectedVendor = useObservable(ledgerView, (view) => view.psmSelectedVendor);
  const docType = useObservable(quickDocType);
  const isPhone = usePhoneLayout();
  const { count, amount } = summarizeTicks();
  // An empty list while nothing is ticked; `count` then decides below which set of items is shown.
  const batch = count ? batchItems(isSales) : [];
  // On a phone the buttons move into the menu, so each action is offered in one place only. The
  // document select lists a type only if `kindOnSide` leaves it unchanged for this side, and the
  // stored choice goes through the same function, so that a type picked on the other side is
  // translated before it is shown.
  return (
    <>
      <span id="psm-checked-summary" role="status">
        {count > 0 && quietEmoji(`✔ ${count}건 선택됨 (${formatWon(amount)})`)}
      </span>
      {!count && !psmSelectedVendor && (
        <span id="psm-footer-hint" class="hint truncate">
          {quietEmoji('💡 줄 돈과 받을 돈은 두 탭에서 따로 관리됩니다.')}
        </span>
      )}
      {!isPhone && (
        <ItemButtons items={count ? batch : footerItems(isSales)} variant={count ? undefined : 'ghost'} />
      )}
      {(count > 0 || psmSelectedVendor) && (
        <>
          {!count && <span class="psm-shared hint">{quietEmoji('💬 공유할 문서')}</span>}
          <Select
            id="psm-quick-doc-type"
            aria-label="공유할 문서"
            value={kindOnSide(docType, isSales)}
            options={QUICK_DOC_TYPES.filter(({ value }) => kindOnSide(value, isSales) === value)}
            onChange={onPsmQuickDocTypeChange}
          />
        </>
      )}
      <ActionMenu
        size="sm"
        label={count ? (isPhone ? '선택 처리' : '인쇄·공유') : undefined}
        items={
          count ? [...(isPhone ? batch : []), ...selectionOutputItems()] : isPhone ? footerItems(isSales) : []
        }
      />
      {!count && (
        <SmallButton data-close={MANAGER_ID} onClick={() => closeModal(MANAGER_ID)}>
          닫기
        </SmallButton>
      )}
    </>
  );
}
