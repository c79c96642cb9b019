/** Who or what the list is about, and what can be done with it. */

import type { ComponentChildren } from 'preact';
import { pickLedgerBook } from '../../books/party/master';
import type { VatMode } from '../../core/types';
import { formatWon } from '../../core/values/money';
import { openErpPartyModal } from '../../ledger/party/editor-commands';
import { settleAllUnpaidForVendor } from '../../ledger/row-actions';
import { ledgerView } from '../../ledger/view-state';
import {
  openErpQuickPrepaidVoucher,
  openErpQuickSettlementVoucher,
  openErpVoucherModal,
} from '../../ledger/voucher/commands';
import { ActionMenu, Badge, Icon, type MenuItem, quietEmoji, SmallButton, usePhoneLayout } from '../../ui';
import type { Listing } from '../model/listing';
import type { PsmPartyEntry } from '../model/parties';
import { nounsOf } from '../nouns';
import { selectPsmTreeNode } from '../period';
import { OverdueBadge, openUnpaidKakaoReminderModal } from '../unpaid/reminder-modal';
import { exportItems, printItem } from './menus';
import { balanceTone } from './parts';

const VAT_NOTES: Record<VatMode, string> = {
  none: '🚫 세금계산서 미처리 (세액 0원 기장)',
  exclusive: '➕ 세액 별도 (+10% 별도가산)',
  inclusive: '🧾 부가세 포함 (10% 자동역산)',
};

/**
 * False is allowed so that callers can write a condition in front of an action and keep the list
 * in one expression.
 */
type Items = readonly (MenuItem | false)[];

/**
 * Entries that are false draw nothing. A dangerous item takes the danger look over the variant
 * passed in, and each handler is called without arguments, so the click event never lands in an
 * optional parameter.
 */
export const ItemButtons = ({ items, variant }: { items: Items; variant?: 'ghost' }) => (
  <>
    {items.map(
      (item, index) =>
        item && (
          <SmallButton
            key={index}
            id={item.id}
            title={item.title}
            variant={item.danger ? 'danger' : variant}
            onClick={() => item.onClick()}
          >
            {item.label}
          </SmallButton>
        ),
    )}
  </>
);

/** On a phone only the first of the `front` actions stays out of the menu. */
function Frame(props: {
  heading: ComponentChildren;
  front: Items;
  more: Items;
  children: ComponentChildren;
}) {
  // The count includes entries that are false, so the first front action should be an
  // unconditional one, or a phone could show no button at all. With the party banner's four
  // entries, a phone keeps the settlement button and moves the other three to the top of the menu;
  // on a wide screen the menu holds only the `more` items.
  const inFront = usePhoneLayout() ? 1 : props.front.length;
  return (
    <section id="psm-selected-vendor-banner">
      <h3>{props.heading}</h3>
      <div class="psm-banner-actions">
        <ItemButtons items={props.front.slice(0, inFront)} />
        <ActionMenu size="sm" items={[...props.front.slice(inFront), ...props.more]} />
      </div>
      <p class="psm-facts">{props.children}</p>
    </section>
  );
}

/**
 * Returns a fixed pair, settlement first and advance second, which the party banner takes apart by
 * position. Without a party the vouchers are opened with an empty name, as the banner for a whole
 * side does.
 */
const moneyItems = (isSales: boolean, party = ''): [MenuItem, MenuItem] => [
  { label: isSales ? '💵 수금 등록' : '💸 지급 등록', onClick: () => openErpQuickSettlementVoucher(party) },
  { label: isSales ? '💰 선입 등록' : '💸 선지급 등록', onClick: () => openErpQuickPrepaidVoucher(party) },
];

function PartyBanner({ party, isSales }: { party: PsmPartyEntry; isSales: boolean }) {
  // The sign of the balance steers the banner: above 0 is still unpaid and offers settling
  // everything, below 0 is credit, and 0 offers neither. A balance of -50,000 is shown as the
  // credit noun followed by 50,000, since the amount itself is printed without its sign.
  const { name, card, rawNetBalance: balance } = party;
  const nouns = nounsOf(isSales);
  const [settle, prepay] = moneyItems(isSales, name);
  return (
    <Frame
      heading={
        <>
          <Badge tone="primary">✔ 선택된 {nouns.party}</Badge>
          {card.code && <small>#{card.code}</small>}
          <span class="psm-banner-name truncate">{quietEmoji(`🏢 ${name}`)}</span>
        </>
      }
      front={[
        settle,
        { label: '➕ 내역 추가', onClick: () => openErpVoucherModal('', { party: name }) },
        balance > 0 && { label: '✅ 미정산 일괄완납', onClick: () => settleAllUnpaidForVendor(name) },
        { label: '전체 보기', onClick: () => selectPsmTreeNode('all') },
      ]}
      more={[
        prepay,
        { label: '✏️ 장부·세금 수정', onClick: () => openErpPartyModal(name) },
        isSales &&
          balance > 0 && {
            label: '💬 정산안내 카톡복사',
            // Offered only on the sales side and only while something is owed, the same condition
            // under which the overdue badge appears below.
            onClick: () => openUnpaidKakaoReminderModal(name),
          },
        printItem('🖨️ 기간별 거래보고·PDF', 'vendor'),
        ...exportItems(true),
      ]}
    >
      <span class="psm-banner-balance">
        <Icon emoji="💰" /> 누적 {nouns.unpaid} 잔액:{' '}
        <b class={balanceTone(balance)}>
          {balance < 0 && `${nouns.credit} `}
          {formatWon(Math.abs(balance))}
        </b>{' '}
        {balance > 0 && isSales && <OverdueBadge party={name} />}
      </span>
      <span>{VAT_NOTES[card.vatCalc]}</span>
      <span>{quietEmoji(`📒 기본장부: ${pickLedgerBook(name, isSales)} (${card.tradeMethod})`)}</span>
      <span>
        <Icon emoji="🏦" /> {isSales ? '입금/결제메모' : '입금계좌'}: {party.bankAccount || '미등록'}
      </span>
      {card.bizNumber && <span>{quietEmoji(`🔢 ${card.bizNumber}`)}</span>}
      {card.ceoName && <span>{quietEmoji(`👤 ${card.ceoName}`)}</span>}
      {card.phone && <a href={`tel:${card.phone}`}>{quietEmoji(`📞 ${card.phone}`)}</a>}
      {card.location && <span>{quietEmoji(`📍 ${card.location}`)}</span>}
    </Frame>
  );
}

/**
 * The count and both sums come from the listing passed in, so they describe the rows listed for
 * this book and are not looked up separately. A voucher added from here starts with the book
 * already filled in.
 */
const BookBanner = ({ listing: { book, rows, sums } }: { listing: Listing }) => (
  <Frame
    heading={
      <>
        <Badge tone="primary">✔ 선택된 결제장부</Badge>
        <span class="truncate">{quietEmoji(`💳 [${book}] 입출금 결제장부 조회 중`)}</span>
      </>
    }
    front={[
      { label: '➕ 이 장부 전표 추가', onClick: () => openErpVoucherModal('', { ledgerBook: book }) },
      { label: '전체 원장 보기', onClick: () => selectPsmTreeNode('all') },
    ]}
    more={[printItem('🖨️ 장부 기간보고서·PDF', 'book')]}
  >
    기록된 전표 {rows.length}건 · 출고/입고 {formatWon(sums.total)} · 입출금 {formatWon(sums.paid)}
  </Frame>
);

/**
 * Shown when neither a party nor a book is selected. Its two front buttons change only the payment
 * filter, whereas the button with the same "전체 보기" label in the party banner goes back to the
 * whole tree. The voucher and the money actions open without a party.
 */
function SideBanner({ isSales }: { isSales: boolean }) {
  const nouns = nounsOf(isSales);
  return (
    <Frame
      heading={<span class="truncate">{quietEmoji(`🏢 전체 ${nouns.party} 통합 원장 보기`)}</span>}
      front={[
        { label: `🚨 ${nouns.unpaid}만`, onClick: () => ledgerView.patch({ payFilter: 'unpaid' }) },
        { label: '전체 보기', onClick: () => ledgerView.patch({ payFilter: 'all' }) },
      ]}
      more={[
        { label: '➕ 새 전표 입력', onClick: () => openErpVoucherModal() },
        ...moneyItems(isSales),
        printItem('🖨️ 기간별 거래보고·미수표 PDF', 'all'),
        ...exportItems(false),
      ]}
    >
      <span class="psm-side-hint">
        좌측 거래처 검색창 또는 트리에서 거래처·월별 기간을 선택하면 가장 최근 거래가 바로 표시됩니다.
      </span>
    </Frame>
  );
}

/**
 * A party is checked before a book, so a listing that has both gets the party's banner. With
 * neither, the banner speaks for the whole sales or purchase side.
 */
export function Banner({ listing }: { listing: Listing }) {
  const { party, book, isSales } = listing;
  if (party) return <PartyBanner party={party} isSales={isSales} />;
  return book ? <BookBanner listing={listing} /> : <SideBanner isSales={isSales} />;
}
