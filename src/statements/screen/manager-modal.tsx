/** The statement manager: one side of the ledger, party by party and period by period. */
import './manager.css';
import './party-pane.css';
import './statement-list.css';
import { useLayoutEffect, useMemo, useState } from 'preact/hooks';
import { ledgerView } from '../../ledger/view-state';
import {
  openErpQuickPrepaidVoucher,
  openErpQuickSettlementVoucher,
  openErpVoucherModal,
} from '../../ledger/voucher/commands';
import { setActiveStudioMenu } from '../../shell/navigation';
import {
  ActionMenu,
  Button,
  Modal,
  ModalContent,
  quietEmoji,
  Segmented,
  Spacer,
  Toolbar,
  useObservable,
  usePhoneLayout,
} from '../../ui';
import { resetPsmSearchAndFilters, switchPsmLedgerMode } from '../manager';
import { getListing, type Listing } from '../model/listing';
import { isQuickFormShown, toggleQuickPurchaseStatementForm } from '../quick-entry/form';
import { QuickForm } from '../quick-entry/quick-form';
import { newestRequested, scrollByKey } from '../scrolling';
import { MANAGER_ID } from '../state';
import { Banner } from './banner';
import { Figures } from './figures';
import { FilterBar, RowSearch } from './filter-bar';
import { Footer } from './footer';
import { headerItems } from './menus';
import { brief, useLedgerRevision } from './parts';
import { PartyPane } from './party-pane';
import { StatementList } from './statement-list';

/**
 * Braces mark the part of a text that `brief` treats separately, so a text containing them has to
 * go through it before it is shown. The subtitle and `prepay` have none and are used as they are.
 */
const SIDES = {
  sales: {
    tab: '💰 매출{ · 미수금}',
    title: '💰 매출거래처별 {출고·매출전표 통합 관리 & 외상(미수금) }원장',
    subtitle: '거래처별 원장 · 미수금 수금관리 · 기간별 거래보고/청구서 PDF 완벽 지원',
    settle: '💵 {미수금 }수금 등록',
    prepay: '💰 선입금 등록',
  },
  purchase: {
    tab: '📦 매입{ · 미지급}',
    title: '📦 매입거래처별 {거래명세표 통합 관리 & 외상(미지급금) }원장',
    subtitle: '자재상 · 외주공장 · 외상지급 관리 & 기간별 거래보고 PDF 완벽 지원',
    settle: '💸 {외상대금 }지급 등록',
    prepay: '💸 선지급 등록',
  },
};

function MainActions({ isPhone }: { isPhone: boolean }) {
  // Read without subscribing: the tabs follow a change of side when something else, such as the
  // parent, draws this again.
  const side = ledgerView.get().psmActiveLedgerMode;
  const isQuickShown = useObservable(isQuickFormShown);
  // Kept as one list because the layouts place it differently: a wide screen shows buttons in the
  // bar, a phone puts the same entries at the top of the menu.
  const frequent = [
    {
      id: 'psm-btn-quick-top',
      label: brief('✍️ {전표 }3초 수기 등록'),
      onClick: toggleQuickPurchaseStatementForm,
      active: isQuickShown,
    },
    {
      id: 'psm-btn-collect-top',
      label: brief(SIDES[side].settle),
      // The arrow keeps the click event from arriving as an argument of the command.
      onClick: () => openErpQuickSettlementVoucher(),
    },
    { id: 'psm-btn-prepaid-top', label: SIDES[side].prepay, onClick: () => openErpQuickPrepaidVoucher() },
  ];
  return (
    <Toolbar id="psm-modal-header-bar">
      <Segmented
        class="psm-sides"
        value={side}
        onChange={switchPsmLedgerMode}
        options={(['sales', 'purchase'] as const).map((value) => ({
          value,
          id: `btn-psm-tab-${value}`,
          label: brief(SIDES[value].tab),
          ...(value === side && { class: `active-${value}` }),
        }))}
      />
      <Spacer />
      {!isPhone &&
        frequent.map(({ label, ...button }) => (
          <Button key={button.id} {...button}>
            {label}
          </Button>
        ))}
      <Button variant="primary" onClick={() => openErpVoucherModal()}>
        ＋ 새 전표 입력
      </Button>
      <ActionMenu items={[...(isPhone ? frequent : []), ...headerItems(side === 'sales')]} />
    </Toolbar>
  );
}

const Ledger = ({ listing }: { listing: Listing }) => (
  <div class="psm-ledger">
    <Banner listing={listing} />
    <StatementList listing={listing} />
  </div>
);

/** A phone has room for one of the panes: the parties or the filters are called up, and a pick returns to the list. */
function PhonePanes({ listing }: { listing: Listing }) {
  // The filters open above the ledger, which stays visible so that their effect can be seen, while
  // the parties take its place. The figures are shown with the plain list only.
  const [pane, setPane] = useState<'list' | 'parties' | 'filters'>('list');
  const { psmTreeNode, period, payFilter, taxFilter, search } = ledgerView.get();
  // 'all' is the neutral value of the three selects, so one other value or any search text puts
  // the mark on the button. It tells the user of a filter while the pane is closed.
  const isFiltered = search !== '' || [period, payFilter, taxFilter].some((filter) => filter !== 'all');
  // Looks at the pane as it is when called, not as it was when drawn. The subscription below is
  // made once and keeps the function of the first render, in which `pane` would stay 'list' for
  // good. An open filter pane is left alone.
  const leaveParties = () => setPane((shown) => (shown === 'parties' ? 'list' : shown));
  // What `on` returns becomes the effect's cleanup.
  useLayoutEffect(() => newestRequested.on(leaveParties), []);
  // Also runs at the first drawing, where the pane is already 'list' and nothing changes.
  useLayoutEffect(leaveParties, [listing.party?.name, psmTreeNode]);
  // Pressing the button of the open pane goes back to the list; pressing the other one switches
  // over directly.
  const toggle = (name: typeof pane) => ({
    active: pane === name,
    onClick: () => setPane(pane === name ? 'list' : name),
  });
  return (
    <>
      <div class="psm-phone-panes">
        <Button {...toggle('parties')}>🏢 {listing.party?.name || listing.book || '거래처 선택'}</Button>
        <Button {...toggle('filters')}>🔍 기간·검색{isFiltered && ' ✔'}</Button>
      </div>
      {pane === 'filters' && (
        <FilterBar isSales={listing.isSales}>
          <RowSearch />
        </FilterBar>
      )}
      {pane === 'list' && <Figures listing={listing} />}
      {pane === 'parties' ? <PartyPane listing={listing} /> : <Ledger listing={listing} />}
    </>
  );
}

function Manager() {
  // `getListing` takes no arguments, so the revision is what tells that the ledger or its view
  // calls for a new listing. The hook sits inside the dependency list but still runs at every
  // render, as hooks must. All panes get this one object, which keeps figures, parties and rows
  // consistent.
  const listing = useMemo(getListing, [useLedgerRevision()]);
  const { isSales } = listing;
  const texts = SIDES[isSales ? 'sales' : 'purchase'];
  const isPhone = usePhoneLayout();
  useLayoutEffect(() => setActiveStudioMenu(isSales ? 'settlement' : 'purchase'), [isSales]);
  useLayoutEffect(() => {
    // With `true` the window hears the key in the capture phase, before the focused element does.
    // Removal needs the same function and the same flag, or the listener would live on after
    // closing.
    window.addEventListener('keydown', scrollByKey, true);
    return () => window.removeEventListener('keydown', scrollByKey, true);
  }, []);
  // The actions belong to the title bar on a wide screen and to the body on a phone. Only the
  // phone hands RowSearch to its filter bar.
  return (
    <ModalContent
      title={<span id="psm-modal-main-title">{quietEmoji(brief(texts.title))}</span>}
      subtitle={<span id="psm-modal-sub-badge">{texts.subtitle}</span>}
      actions={!isPhone && <MainActions isPhone={false} />}
      footer={<Footer isSales={isSales} />}
    >
      {isPhone && <MainActions isPhone />}
      <QuickForm isSales={isSales} />
      {isPhone ? (
        <PhonePanes listing={listing} />
      ) : (
        <>
          <FilterBar isSales={isSales} />
          <Figures listing={listing} />
          <div class="psm-panes">
            <PartyPane listing={listing} />
            <Ledger listing={listing} />
          </div>
        </>
      )}
    </ModalContent>
  );
}

/** A form that is still open would cover the ledger with its lists at the next visit. What it holds stays. */
function startAnew(): void {
  // The filters live in the shared view and not in these components, so taking the modal down
  // would not clear them.
  resetPsmSearchAndFilters();
  isQuickFormShown.set(false);
}

/** What was typed into its entry line is still there at the next visit. */
export const StatementManagerModal = () => (
  <Modal id={MANAGER_ID} size="xl" width="1760px" class="psm modal-dense" closesUnasked onClose={startAnew}>
    <Manager />
  </Modal>
);
