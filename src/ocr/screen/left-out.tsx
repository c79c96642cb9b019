import { useMemo } from 'preact/hooks';
import { LeftOutList } from '../../smartinput/lists/left-out-rows';
import { useObservable } from '../../ui';
import { linesLeftOut } from '../reading/items';
import { addOcrExtractedItemRow } from '../studio/fill';
import { ocrDraft, studio } from '../studio/state';

/** Lines of the document that no row was made of. What is added leaves the list. */
export function LinesLeftOut() {
  const { rawText, items } = useObservable(ocrDraft);
  const { hidesLeftOut } = useObservable(studio);
  const rows = useMemo(() => linesLeftOut(rawText, items), [rawText, items]);
  if (hidesLeftOut) return null;
  return (
    <LeftOutList
      rows={rows}
      from="문서에서"
      onAdd={addOcrExtractedItemRow}
      onClose={() => studio.patch({ hidesLeftOut: true })}
    />
  );
}
