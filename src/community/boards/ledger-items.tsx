/*
 * Offers the firm's own priced items in a select and writes the chosen one into the lounge form's
 * draft through `prefillFrom`.
 */
import { useMemo } from 'preact/hooks';
import { formatWon } from '../../core/values/money';
import { Select } from '../../ui';
import type { Compose } from './compose';
import { ownItems, prefillFrom } from './lounge';

/** Fills the form from an item that the firm has quoted or bought, without the party's name. */
export function LedgerItems({ compose }: { compose: Compose }) {
  // Read once per mount: option values are indexes into this list, so it must stay the same while
  // the options are shown.
  const items = useMemo(ownItems, []);
  if (!items.length) return null;
  const options = [
    { value: '', label: '📋 내 견적/매입 품목에서 1초 불러오기 (거래처명 제외)' },
    ...items.map(({ name, spec, unitPrice, isPurchase }, i) => ({
      value: String(i),
      label: `${isPurchase ? '[매입단가]' : '[견적품목]'} ${name} (${spec}) — ${formatWon(unitPrice)}`,
    })),
  ];
  // The placeholder's '' becomes -1, which finds no item, so `prefillFrom` does nothing. The first
  // item's '0' is a non-empty string and still gives index 0.
  return (
    <Select<string>
      id="dph-lounge-prefill-ledger"
      aria-label="내 품목 불러오기"
      value=""
      options={options}
      onChange={(index) => prefillFrom(compose, items[Number(index || -1)])}
    />
  );
}
