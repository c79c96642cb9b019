/*
 * Shows the parties with open sums on the side of the books that is in view, and leads from there
 * to a party's ledger or voucher. The figures come from one overview; search and order are applied
 * to its parties for the table, while the badges at the top, copying and printing keep to the
 * whole list. The search text belongs to the window's content and the order to the module, which
 * is why they last for different times. Clicks change nothing here but hand over to the commands.
 */
import { useMemo, useState } from 'preact/hooks';
import { sumOf } from '../../books/rules/amounts';
import { formatWon } from '../../core/values/money';
import { isSalesSideShown } from '../../ledger/view-state';
import {
  Badge,
  Button,
  type Column,
  DataTable,
  Modal,
  ModalContent,
  type Option,
  observable,
  Select,
  SmallButton,
  Spacer,
  TextInput,
  Toolbar,
  useObservable,
} from '../../ui';
import { getOverview } from '../model/listing';
import { overdueDays, type PsmPartyEntry } from '../model/parties';
import { nounsOf } from '../nouns';
import { useLedgerRevision } from '../screen/parts';
import { UNPAID_MODAL_ID } from '../state';
import {
  closePsmUnpaidVendorsModal,
  copyPsmUnpaidVendorsList,
  jumpToUnpaidVendorFromModal,
  openUnpaidVendorSettleModal,
  printPsmUnpaidVendorsList,
  showAllUnpaidRowsInPsmTable,
} from './commands';
import { contactOf, findUnpaidParties, type UnpaidOrder } from './list';

/**
 * The order of the options is that of the menu. The wording of the second follows the side, but
 * the values don't, so a chosen order stays valid when the side changes.
 */
const ordersOf = (isSales: boolean): Option<UnpaidOrder>[] => [
  { value: 'amount_desc', label: '💰 금액 큰 순' },
  { value: 'oldest_asc', label: `⏳ 오래된 ${nounsOf(isSales).open}순` },
  { value: 'name_asc', label: '🔤 가나다순' },
];

/** Outlives the modal, unlike the search text. */
const chosenOrder = observable<UnpaidOrder>('amount_desc');

/**
 * Rebuilt for the side on show, as headings and the label of the payment button depend on it. The
 * first column numbers the rows as found and sorted, so a party's number changes with the search.
 */
const columnsOf = (isSales: boolean): Column<PsmPartyEntry>[] => [
  { header: 'No', width: 46, card: 'hidden', cell: (_, index) => index + 1 },
  {
    header: '거래처명 / 연락처',
    card: 'title',
    // The badge is left out at 0 days, and the second line holds whatever contact details the
    // party has.
    cell: (party) => (
      <>
        <b>{party.name}</b> {overdueDays(party) > 0 && <Badge tone="warn">D+{overdueDays(party)}</Badge>}
        <small>{contactOf(party, ' · ')}</small>
      </>
    ),
  },
  {
    header: `${nounsOf(isSales).open} 건수 · 주요 내역`,
    card: 'plain',
    cell: (party) => (
      <>
        <Badge>{party.unpaidCount}건</Badge> {party.sampleItem}
      </>
    ),
  },
  {
    header: `최초 ${nounsOf(isSales).open}일`,
    width: 96,
    // Falls back from the first unpaid date to the party's last date, and to a dash if there is
    // neither. The printed sheet doesn't use the last date, so the two can differ for such a
    // party.
    cell: (party) => party.oldestUnpaidDate || party.lastDate || '-',
  },
  {
    header: `${nounsOf(isSales).unpaidLong} 금액`,
    width: 120,
    align: 'right',
    card: 'amount',
    cell: (party) => <b class="tone-danger">{formatWon(party.unpaidAmount)}</b>,
  },
  {
    header: '바로가기',
    width: 176,
    align: 'right',
    card: 'actions',
    // The first button does the same as a click on the row. The second also goes to the ledger,
    // and then opens the voucher on top of it.
    cell: ({ name }) => (
      <>
        <SmallButton onClick={() => jumpToUnpaidVendorFromModal(name)}>📂 원장</SmallButton>
        <SmallButton onClick={() => openUnpaidVendorSettleModal(name)}>
          {isSales ? '💵 수금등록' : '💸 지급등록'}
        </SmallButton>
      </>
    ),
  },
];

function UnpaidParties() {
  // Called for its effect alone: the overview below is read by a plain function call, which by
  // itself wouldn't make the component render again.
  useLedgerRevision();
  const order = useObservable(chosenOrder);
  const [typed, setTyped] = useState('');
  // Spaces around the text and capitals make no difference to the search. The field itself keeps
  // showing what was typed.
  const query = typed.trim().toLowerCase();
  const isSales = isSalesSideShown();
  const { unpaidLong: noun, partyLong, open } = nounsOf(isSales);
  // These totals cover all unpaid parties, whereas the sum in the footer covers those found. With
  // parties owing 500,000 and 200,000 and a search that finds the second, the top says 700,000 and
  // the footer 200,000.
  const { unpaidParties, totalUnpaid, unpaidRowCount } = getOverview();
  // Searches and sorts again when the list, the query or the order is another one. The sorting
  // works on a filtered copy, so the overview's own list keeps its order.
  const found = useMemo(() => findUnpaidParties(unpaidParties, query, order), [unpaidParties, query, order]);
  // `overdueDays` serves as the test itself, so a party counts when its result is anything but 0.
  const overdueCount = unpaidParties.filter(overdueDays).length;
  return (
    <ModalContent
      title={`🚨 ${noun} ${partyLong} 목록 및 잔액 현황`}
      subtitle={`클릭 시 해당 ${partyLong}의 상세 원장 내역으로 바로 이동합니다.`}
      footer={
        <>
          <b id="psm-uvm-footer-sum">
            조회된 {found.length}곳 합계: {formatWon(sumOf(found, (party) => party.unpaidAmount))}
          </b>
          <Spacer />
          <Button onClick={showAllUnpaidRowsInPsmTable}>{`📊 전체 ${open}전표 통합표로 보기`}</Button>
          <Button onClick={closePsmUnpaidVendorsModal}>닫기</Button>
        </>
      }
    >
      <Toolbar id="psm-uvm-summary-pills">
        <Badge tone="danger">
          총 {noun}: {formatWon(totalUnpaid)}
        </Badge>
        <Badge>
          거래처 {unpaidParties.length}곳 · 총 {unpaidRowCount}건
        </Badge>
        {overdueCount > 0 && <Badge tone="warn">30일+ 경과 {overdueCount}곳</Badge>}
      </Toolbar>
      <Toolbar>
        <TextInput
          type="search"
          id="psm-uvm-search"
          placeholder="🔍 거래처명 · 초성 · 연락처 검색..."
          autofocus
          value={typed}
          onChange={setTyped}
        />
        <Select
          id="psm-uvm-sort"
          aria-label="정렬"
          value={order}
          options={ordersOf(isSales)}
          onChange={chosenOrder.set}
        />
        <Spacer />
        <Button onClick={copyPsmUnpaidVendorsList}>📋 목록 복사</Button>
        <Button onClick={printPsmUnpaidVendorsList}>🖨️ 현황표 인쇄</Button>
      </Toolbar>
      <DataTable
        grow
        id="psm-uvm-body"
        rows={found}
        rowKey={({ name }) => name}
        columns={columnsOf(isSales)}
        scrollKey={query + order}
        onRowClick={({ name }) => jumpToUnpaidVendorFromModal(name)}
        empty={
          unpaidParties.length
            ? `'${query}' 검색 조건에 맞는 거래처가 없습니다.`
            : `현재 남아있는 ${noun} 거래처가 없습니다.`
        }
      />
    </ModalContent>
  );
}

/**
 * The content is a component of its own, so its hooks and its search text live and die with it and
 * not with this wrapper.
 */
export const UnpaidPartiesModal = () => (
  <Modal id={UNPAID_MODAL_ID} size="xl" width="900px" class="psm-unpaid" closesUnasked closeOnBackdrop>
    <UnpaidParties />
  </Modal>
);
