/*
 * Drives the shared voucher draft through the same commands as the form's controls and checks what
 * its rules make of the values. The first test follows memo, party and VAT mode up to the computed
 * tax; the second saves an existing document under two parties and compares the messages.
 */
import { expect, test } from 'vitest';
import { aClient, anEvent, TODAY } from '../../../test/fixtures';
import { booksOf } from '../../../test/ledger';
import { completeForm } from '../../books/documents/document';
import { BLANK_FORM } from '../../books/documents/form-rules';
import { formForDocument } from '../../books/documents/form-values';
import { findLedgerRow } from '../../books/rules/ledger/ledgers';
import { announceRows } from '../../core/data/derived';
import { state } from '../../core/state';
import type { VatMode } from '../../core/types';
import {
  onErpVoucherManualTotalInput,
  onErpVoucherPartyChanged,
  recalcAllErpVoucherRows,
  voucherDraft,
} from './draft';
import { saveVoucher } from './save';

test.each<['purchase' | 'sales', string, string, VatMode | undefined, number]>([
  ['purchase', '박기사', '하늘카페 일당 2명', undefined, 0],
  ['purchase', '한빛자재', '하늘카페 페인트', undefined, 30_000],
  ['purchase', '박기사', '하늘카페 인건비', 'inclusive', 30_000],
  ['sales', '하늘카페', '계약 취소 위약금', undefined, 0],
  ['sales', '하늘카페', '현수막', undefined, 30_000],
])(
  'wages and penalties hold no VAT, unless it is chosen: %s %s, %s, %s',
  (direction, party, memo, chosen, vat) => {
    booksOf();
    // The draft outlives each case, so the reset also makes this direction and the blank party the
    // starting point that its listeners compare with.
    voucherDraft.reset({ ...BLANK_FORM, direction });
    onErpVoucherManualTotalInput('total', 330_000);
    voucherDraft.set({ memo });
    // Set before the party, because the party change runs the VAT rule again and must leave a
    // chosen mode alone.
    if (chosen) recalcAllErpVoucherRows(chosen);
    onErpVoucherPartyChanged(party);
    // With VAT included, 330,000 splits into 300,000 and 30,000; without VAT the typed total stays
    // whole.
    expect(voucherDraft.get()).toMatchObject({ party, total: 330_000, vat });
  },
);

test("a job that is given to another client says that it keeps the former one's phone, which the form doesn't show", () => {
  const contact_phone = '02-111-1111';
  const job = anEvent({
    ...{ client_name: '하늘카페', contact_phone, start_date: TODAY },
    ...{ amount: 90_000, payment_status: 'unpaid' },
  });
  state.clients = [aClient({ contact_phone }), aClient({ client_name: '미소약국' })];
  announceRows('cal_clients', 'local');
  booksOf(job);
  const form = formForDocument(findLedgerRow(job.id)!, false);
  const messageFor = (party: string) => saveVoucher(completeForm({ ...form, party })).message;
  // The unchanged party goes first, since each call really saves and the second moves the job.
  expect(messageFor('하늘카페')).not.toContain('현장');
  expect(messageFor('미소약국')).toContain('현장 연락처는 [하늘카페]의 것 그대로입니다');
});
