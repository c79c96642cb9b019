import { useMemo } from 'preact/hooks';
import { sumOf } from '../../books/rules/amounts';
import { LeftOutList } from '../../smartinput/lists/left-out-rows';
import { useObservable } from '../../ui';
import { linesLeftOut } from '../reading/items';
import { isNear } from '../reading/sums';
import { addOcrExtractedItemRow } from '../studio/fill';
import { lineSum } from '../studio/form';
import { ocrDraft, studio } from '../studio/state';

/**
 * Lines of the document that no row was made of. What is added leaves the list. Where the rows come to the printed sum,
 * none is missing: the rest is what a shop prints below its receipt.
 */
export function LinesLeftOut() {
  const { rawText, items, supply, total } = useObservable(ocrDraft);
  const { hidesLeftOut, doubts } = useObservable(studio);
  const rows = useMemo(() => linesLeftOut(rawText, items), [rawText, items]);
  const isPrinted = ocrDraft.originOf('total') === 'document' && !doubts?.isSumAssumed;
  const sum = sumOf(items, lineSum);
  if (hidesLeftOut || (isPrinted && [supply, total].some((printed) => isNear(printed, sum)))) return null;
  return (
    <LeftOutList
      rows={rows}
      from="문서에서"
      onAdd={addOcrExtractedItemRow}
      onClose={() => studio.patch({ hidesLeftOut: true })}
    />
  );
}
