import { useMemo } from 'preact/hooks';
import { isTooLongForPrice } from '../../books/quotes/memo-amount';
import { tableInMemo } from '../../books/quotes/pasted-rows';
import type { VatMode } from '../../core/types';
import { Notice, SmallButton } from '../../ui';

interface MemoTableProps {
  memo: string;
  vatMode: VatMode;
  /** Takes the memo's rows into the quote, and leaves these notes in their place. */
  onMove(notes: string): void;
}

/** Of a table in the memo, no sum is read: as rows it has one. */
export function MemoTable({ memo, vatMode, onMove }: MemoTableProps) {
  const table = useMemo(() => tableInMemo(memo, vatMode), [memo, vatMode]);
  if (!table)
    return isTooLongForPrice(memo) ? (
      <Notice class="span-full">긴 메모에서는 금액을 읽지 않습니다. 금액은 품목에 적어 주세요.</Notice>
    ) : null;
  return (
    <Notice tone="warn" class="span-full">
      <span>{`메모에 적힌 품목 ${table.count}건은 합계에 들어가지 않습니다.`}</span>
      <SmallButton onClick={() => onMove(table.notes)}>품목으로 옮기기</SmallButton>
    </Notice>
  );
}
