/*
 * Draws one row per section from the sums already in `studio.computed`, with the totals of the
 * direct costs below them. It computes no money itself, so it is as fresh as the last
 * `renderStudioBody`. A click on a row or on its name selects that section and switches to the
 * bill.
 */
import { typeOf } from '../model/engine';
import { fmt, won } from '../model/numbers';
import { showTab, studio } from './studio';
import { type Head, VirtualTable } from './virtual-table';

/**
 * The foot spans the first four columns, so that its four sums stand under the last four; a column
 * added or moved here needs the same change there.
 */
const HEADS: Head[] = [
  { name: '코드', width: 84 },
  { name: '공종명' },
  { name: '구분', width: 96 },
  { name: '항목수', width: 72, isNumber: true },
  { name: '재료비', width: 128, isNumber: true },
  { name: '노무비', width: 128, isNumber: true },
  { name: '경비', width: 128, isNumber: true },
  { name: '합계', width: 144, isNumber: true },
];

/**
 * The index is a position in the project's `sections`. It is set first because `showTab` draws at
 * once.
 */
export function jumpToSection(index: number): void {
  studio.selectedSecIdx = index;
  showTab('boq');
}

export function SummaryTab() {
  const { sectionSummaries, directMat, directLab, directExp, directTotal } = studio.computed;
  return (
    <section class="nb-panel nb-main-panel">
      <VirtualTable
        rows={sectionSummaries}
        heads={HEADS}
        onRowClick={(_, index) => jumpToSection(index)}
        foot={
          <tr>
            <td colSpan={4}>직접공사비 합계 (순공사 공종)</td>
            <td class="nb-num">{fmt(directMat)}</td>
            <td class="nb-num">{fmt(directLab)}</td>
            <td class="nb-num">{fmt(directExp)}</td>
            <td class="nb-num">{won(directTotal)}</td>
          </tr>
        }
      >
        {({ sec, sMat, sLab, sExp, sTot }, index) => (
          <>
            <td>{sec.code}</td>
            <td>
              <button class="nb-link" onClick={() => jumpToSection(index)}>
                {sec.name}
              </button>
            </td>
            <td>{typeOf(sec) === 'normal' ? '순공사' : sec.secType}</td>
            <td class="nb-num">{sec.items.length}건</td>
            <td class="nb-num">{fmt(sMat)}</td>
            <td class="nb-num">{fmt(sLab)}</td>
            <td class="nb-num">{fmt(sExp)}</td>
            <td class="nb-num nb-strong">{fmt(sTot)}</td>
          </>
        )}
      </VirtualTable>
    </section>
  );
}
