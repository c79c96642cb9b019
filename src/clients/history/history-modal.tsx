/** The client history: the address book, and everything about one client. */
import { callCommand } from '../../core/command';
import './history.css';
import { useLayoutEffect } from 'preact/hooks';
import type { ClientDirectoryEntry } from '../../books/party/directory';
import { eventDraft } from '../../calendar/event-modal/draft';
import { applyClientAutoFill, mayLeaveForm, openEventModal } from '../../calendar/event-modal/open';
import { closeMobileDaySheet } from '../../calendar/phone/day-sheet';
import { userChanged } from '../../core/app-events';
import { perRecord } from '../../core/data/event-views';
import { hasFinancePermission } from '../../core/user/rights';
import { formatKRWShort } from '../../core/values/money';
import { openQuoteStatementManagerModal } from '../../quotes/studio/open';
import { setActiveStudioMenu } from '../../shell/navigation';
import {
  ActionMenu,
  Button,
  closeModal,
  Modal,
  ModalContent,
  Segmented,
  Select,
  Spacer,
  TextInput,
  Toolbar,
  useEmitter,
  useObservable,
  usePhoneLayout,
  useRows,
} from '../../ui';
import { openSettlementModal } from '../settlement/open';
import { Lists } from './lists';
import { copyClientTaxInvoiceInfo, openClientLedgerQuotePrint } from './money';
import { chooseClient, gradeOf, registerClient } from './profile';
import { ProfileEditor } from './profile-editor';
import { rankedClients } from './search';
import { Summary } from './summary';
import { HISTORY_MODAL, historyView, switchClientModalSubTab } from './view';

/**
 * Unpaid money takes the place of the sales total: a client with both shows 미수 alone, and one with
 * neither shows just the count. Without the finance right the label keeps the count and leaves out
 * either sum.
 */
const optionWith = (showsMoney: boolean) =>
  perRecord(({ name, grade, count, totalUnpaid, totalRevenue }: ClientDirectoryEntry) => {
    const sales = totalRevenue > 0 ? ` · 누적 ${formatKRWShort(totalRevenue)}` : '';
    const money = totalUnpaid > 0 ? ` · 🚨미수 ${formatKRWShort(totalUnpaid)}` : sales;
    return {
      value: name,
      label: `${gradeOf(grade)?.icon ?? '🏢'} ${name} (${count}건${showsMoney ? money : ''})`,
    };
  });

/**
 * Both variants are made once for the module, so TopRow picks one of two lasting functions instead
 * of building a new one at each drawing.
 */
const [optionWithMoney, plainOption] = [optionWith(true), optionWith(false)];

/**
 * The returned handler reads the client at the click, because MONEY_ITEMS is built once, long
 * before a client is chosen. It reads historyView after closing the modal, so closing must leave
 * the chosen client in place.
 */
const leaveFor = (open: (client: string) => unknown) => () => {
  closeModal(HISTORY_MODAL);
  return open(historyView.get().client);
};

/**
 * The question about an unsaved form comes first, and a refusal leaves the history open as it was.
 * With no client chosen, the new form opens blank; otherwise the name is put into the draft after
 * opening, and the autofill runs last with the same name.
 */
async function newEventFor(client: string) {
  if (!(await mayLeaveForm())) return;
  closeModal(HISTORY_MODAL);
  openEventModal();
  if (!client) return;
  eventDraft.set({ client });
  applyClientAutoFill(client);
}

/**
 * The first three entries leave the modal open and pass no client: their commands take it from
 * historyView. The arrow functions keep the click's own argument from arriving as a document type
 * or a name. The last three go through leaveFor and close the history first.
 */
const MONEY_ITEMS = [
  { label: '📐 이 거래처 견적서 발행', onClick: () => openClientLedgerQuotePrint('quote') },
  { label: '🧾 이 거래처 거래명세서 발행', onClick: () => openClientLedgerQuotePrint('statement') },
  { label: '📋 세금계산서 정보 복사', onClick: () => copyClientTaxInvoiceInfo() },
  '-',
  {
    label: '📦 매입처·명세표 관리',
    onClick: leaveFor((client) => callCommand('openPurchaseStatementManagerModal', client, 'purchase')),
  },
  { label: '🧾 견적·거래명세서 센터', onClick: leaveFor(openQuoteStatementManagerModal) },
  { label: '💰 통합 장부·정산소', onClick: leaveFor(openSettlementModal) },
];

function TopRow({ client, isEditing }: { client: string; isEditing: boolean }) {
  // The right is asked at each drawing. History listens to userChanged, so a change of user
  // redraws this row with the fitting labels and with or without the money menu.
  const showsMoney = hasFinancePermission();
  const entries = rankedClients();
  return (
    <Toolbar class="cli-top">
      <Select
        id="client-history-select"
        aria-label="거래처"
        value={client}
        options={[
          { value: '', label: `📋 전체 거래처 목록 (${entries.length}개 업체)` },
          ...entries.map(showsMoney ? optionWithMoney : plainOption),
        ]}
        onChange={chooseClient}
      />
      <Button onClick={registerClient}>➕ 신규/정보등록</Button>
      <Spacer />
      {showsMoney && <ActionMenu label="🧾 발행·장부" items={MONEY_ITEMS} />}
      <Button
        id="btn-new-evt-for-client"
        variant={isEditing ? 'default' : 'primary'}
        onClick={() => newEventFor(historyView.get().client)}
      >
        + 이 거래처 일정·장부 등록
      </Button>
    </Toolbar>
  );
}

/**
 * The values are what Lists compares with: 'photos' shows the pictures, and any other value falls
 * through to the cards and rows. A new tab needs a branch there too.
 */
const TABS = [
  { value: 'history', id: 'cli-tab-history', label: '📋 거래·일정 원장 내역' },
  { value: 'photos', id: 'cli-tab-photos', label: '🖼️ 첨부사진·이미지 모아보기' },
];

function SubBar() {
  // The typed text lives in historyView and not in this component, because Lists reads the same
  // field to filter. Each keystroke is patched in and comes back as the value of the input.
  const { tab, search } = useObservable(historyView);
  return (
    <Toolbar>
      <Segmented<string> value={tab} options={TABS} onChange={switchClientModalSubTab} />
      <Spacer />
      <TextInput
        id="client-history-search"
        type="search"
        placeholder="🔍 거래처명, 담당자, 일정 제목 검색..."
        value={search}
        onChange={(search) => historyView.patch({ search })}
      />
    </Toolbar>
  );
}

/** Typing in the search redraws only the bar and the lists, not the select of every client. */
function History() {
  // Both hooks subscribe this component, and their sum goes to Lists as one number. Lists keeps
  // its search results in memos that can't see changed rows or rights by themselves, so without
  // this number it would go on showing old results.
  const revision = useRows('cal_events', 'cal_clients') + useEmitter(userChanged);
  const client = useObservable(historyView, (view) => view.client);
  const isEditing = useObservable(historyView, (view) => view.isEditing);
  const isPhone = usePhoneLayout();
  // The empty dependency list runs this once when the history is mounted, before the browser
  // paints. Later redraws don't close the day sheet or set the menu again.
  useLayoutEffect(() => {
    closeMobileDaySheet();
    setActiveStudioMenu('clients');
  }, []);
  return (
    <ModalContent
      title={isPhone ? '🏢 거래처' : '🏢 거래처·고객 CRM 주소록 · 통합 원장(미수금) · 사진 보관함'}
    >
      <TopRow client={client} isEditing={isEditing} />
      {isEditing ? <ProfileEditor /> : <Summary client={client} />}
      <SubBar />
      <div id="client-history-list">
        <Lists revision={revision} />
      </div>
    </ModalContent>
  );
}

/**
 * The check is a function, so it reads the state at the moment of closing. While a card is being
 * edited it answers false, and typed details are not dropped without a question.
 */
export const ClientHistoryModal = () => (
  <Modal
    id={HISTORY_MODAL}
    size="xl"
    class="client-history modal-dense"
    closesUnasked={() => !historyView.get().isEditing}
  >
    <History />
  </Modal>
);
