import { expect, test } from 'vitest';
import { booksOf } from '../../../test/ledger';
import { BLANK_FORM } from '../../books/documents/form-rules';
import type { VatMode } from '../../core/types';
import {
  onErpVoucherManualTotalInput,
  onErpVoucherPartyChanged,
  recalcAllErpVoucherRows,
  voucherDraft,
} from './draft';

test.each<[string, VatMode | undefined, number]>([
  ['하늘카페 일당 2명', undefined, 0],
  ['하늘카페 페인트', undefined, 30_000],
  ['하늘카페 인건비', 'inclusive', 30_000],
])("a worker's days are owed without VAT, unless it is chosen: %s, %s", (memo, chosen, vat) => {
  booksOf();
  voucherDraft.reset({ ...BLANK_FORM, direction: 'purchase' });
  onErpVoucherManualTotalInput('total', 330_000);
  voucherDraft.set({ memo });
  if (chosen) recalcAllErpVoucherRows(chosen);
  onErpVoucherPartyChanged('박기사');
  expect(voucherDraft.get()).toMatchObject({ party: '박기사', total: 330_000, vat });
});
