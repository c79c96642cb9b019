/*
 * Draws the window in which a voucher is typed, with title, badge and fields taken from one shared
 * draft. Saving, deleting and opening the calendar go to commands that are not handed the form. A
 * settlement has no goods, so it does without the VAT badge and the item table and gets a narrower
 * window.
 */
import './voucher.css';
import { isSettlement, SETTLEMENT_KINDS } from '../../books/documents/directions';
import type { VoucherForm } from '../../books/documents/form-rules';
import { findLedgerRow } from '../../books/rules/ledger/ledgers';
import {
  Badge,
  Button,
  closeModal,
  Modal,
  ModalContent,
  quietEmoji,
  Spacer,
  useObservable,
  useRows,
} from '../../ui';
import { deleteErpVoucherFromModal, openLinkedEventFromErpVoucher, saveErpVoucher } from './commands';
import { VOUCHER_MODAL, voucherDraft } from './draft';
import { Details, MainFields } from './fields';
import { ITEM_POPUP } from './item-popup';
import { ItemTable } from './item-table';
import { VAT_MODES } from './vat-modes';

function titleOf({ id, party, direction }: VoucherForm): string {
  // The ledger's name for the party goes before the draft's, which stands in when no row is found
  // for the id.
  if (id) return `🧾 [${findLedgerRow(id)?.vendorName ?? party}] 거래전표 상세 · 수정`;
  return isSettlement(direction) ? SETTLEMENT_KINDS[direction].formTitle : '🧾 매입매출 거래전표 입력 · 수정';
}

/**
 * Deleting and opening the calendar need a stored document, so they show just for a form with an
 * id. `click.detail` counts clicks in quick succession: the second of a double click has 2 and is
 * dropped.
 */
const Footer = ({ isEditing }: { isEditing: boolean }) => (
  <>
    {isEditing && (
      <>
        <Button id="erp-v-btn-delete" variant="danger" onClick={() => deleteErpVoucherFromModal()}>
          전표 삭제
        </Button>
        <Button id="erp-v-btn-open-event" onClick={() => openLinkedEventFromErpVoucher()}>
          📅 달력 상세창 열기
        </Button>
      </>
    )}
    <Spacer />
    <Button onClick={() => closeModal(VOUCHER_MODAL)}>취소</Button>
    {/* The next collection opens with the remaining balance filled in: a double click would book that too. */}
    <Button onClick={(click) => click.detail < 2 && saveErpVoucher(true)}>🔄 연속 등록</Button>
    <Button variant="primary" onClick={() => saveErpVoucher()}>
      ✅ 확인 (저장)
    </Button>
  </>
);

function Voucher() {
  const form = useObservable(voucherDraft);
  // The title reads the ledger, which isn't part of the draft, so the form also follows the rows
  // of events and clients.
  useRows('cal_events', 'cal_clients');
  const isPayment = isSettlement(form.direction);
  const { badge, tone } = VAT_MODES[form.vatMode];
  const title = (
    <>
      <span id="erp-v-modal-title">{quietEmoji(titleOf(form))}</span>{' '}
      {!isPayment && (
        <Badge id="erp-v-party-vat-badge" tone={tone}>
          {quietEmoji(badge)}
        </Badge>
      )}
    </>
  );
  return (
    <ModalContent title={title} footer={<Footer isEditing={Boolean(form.id)} />}>
      <input type="hidden" id="erp-v-id" value={form.id} />
      <MainFields form={form} />
      {!isPayment && <ItemTable />}
      <Details form={form} />
    </ModalContent>
  );
}

export function VoucherModal() {
  // The frame needs just this flag: 680px for a settlement, 1080px where the item table has to
  // fit.
  const isPayment = useObservable(voucherDraft, ({ direction }) => isSettlement(direction));
  return (
    <Modal
      id={VOUCHER_MODAL}
      size="lg"
      width={isPayment ? '680px' : '1080px'}
      class="voucher"
      savesByKey
      hasChanges={voucherDraft.isDirty}
      onClose={() => closeModal(ITEM_POPUP)}
    >
      <Voucher />
    </Modal>
  );
}
