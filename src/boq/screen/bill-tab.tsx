/*
 * Shows the bill of the selected section as an editable table, beside a list of all the sections.
 * Everything is read from the shared studio: its computed summaries supply the amounts, and its
 * selected index decides which section is open. Edits go through changeProject, directly or by way
 * of the studio's helpers, and change the project's own objects. The index has to be moved along
 * whenever a section is added or removed, since the list, the table and its heads all depend on
 * it.
 */
import { cx } from '../../ui/classes';
import { type BoqSectionSummary, NO_PRICES, typeOf } from '../model/engine';
import { fmt, won } from '../model/numbers';
import type { BoqItem, BoqSection } from '../model/types';
import { toast } from '../page';
import { askText, confirm } from './dialogs';
import { Button, RemoveButton } from './fields';
import { PricedCells } from './priced-cells';
import { QuickSearch } from './quick-search';
import { addItem, changeProject, itemFrom, removeRow, showTab, studio } from './studio';
import { type Head, numberHead, VirtualTable, writeIntoLastRow } from './virtual-table';

/**
 * Ten columns, in the order in which a row fills them. The row itself draws the number, the amount
 * and the buttons, which leaves the seven from name to unit prices to PricedCells. The total is
 * taken from the calculations, as the items don't hold it.
 */
const headsFor = ({ sec: { items }, itemCalcs }: BoqSectionSummary): Head[] => [
  { name: 'No', width: 34 },
  { name: '품명' },
  { name: '규격' },
  { name: '단위', width: 48 },
  numberHead('수량', 66, items, 'qty'),
  numberHead('재료비단가', 82, items, 'matUnit'),
  numberHead('노무비단가', 82, items, 'labUnit'),
  numberHead('경비단가', 74, items, 'expUnit'),
  numberHead('합계금액', 106, itemCalcs, 'tAmt'),
  { name: '연동/관리', width: 76 },
];

async function addSection() {
  const name = (await askText('추가할 공종 이름을 입력하세요 (예: 타일공사, 전기공사):'))?.trim();
  // Covers both a cancelled question and a name of nothing but spaces.
  if (!name) return;
  changeProject(({ sections }) => {
    // Counted before the new section is added: with four sections present the fifth gets 010105,
    // and the tenth gets 010110.
    const code = `0101${String(sections.length + 1).padStart(2, '0')}`;
    sections.push({ code, name, secType: 'normal', items: [] });
    // After the push the last index is that of the new section, which opens it at once.
    studio.selectedSecIdx = sections.length - 1;
  });
}

async function removeSection(section: BoqSection) {
  // Checked before the question, so nobody is asked to confirm a removal that would then be
  // refused.
  if (studio.activeProject.sections.length <= 1) {
    toast('최소 1개 공종이 필요합니다.', 'warn');
    return;
  }
  if (!(await confirm(`[${section.name}] 공종을 삭제할까요?`))) return;
  changeProject(({ sections }) => {
    // Looked up by identity at the time of the change, since the list may have changed while the
    // question was open. If the section is no longer there, nothing is cut out; splice with -1
    // would take the last one.
    const at = sections.indexOf(section);
    if (at >= 0) sections.splice(at, 1);
    // Selects the section before the removed one: after index 2 goes, 1 is open. Removing the
    // first keeps 0, which is then the one that followed it.
    studio.selectedSecIdx = Math.max(0, at - 1);
  });
}

function addBlankItem() {
  // The item has to be in the section before the cursor can be sent to its row, so the order of
  // these two calls matters.
  addItem(itemFrom({ name: '새 품목', spec: '', unit: '', ...NO_PRICES }, { manualOverride: true }));
  writeIntoLastRow();
}

function SectionList() {
  const { computed, selectedSecIdx } = studio;
  return (
    <aside class="nb-panel nb-side">
      <header>
        <h3>공종 목록 ({computed.sectionSummaries.length})</h3>
        <Button onClick={addSection}>+ 공종</Button>
      </header>
      <div class="nb-cards">
        {computed.sectionSummaries.map(({ sec, sTot }, index) => (
          <button
            key={index}
            class={cx('nb-card', index === selectedSecIdx && 'active')}
            aria-pressed={index === selectedSecIdx}
            onClick={() => {
              // The index is that of the computed summaries, the same list from which the tab
              // takes the open section.
              studio.selectedSecIdx = index;
              showTab('boq');
            }}
          >
            <b>{sec.name}</b>
            <span>
              <small>{sec.items.length}건</small>
              <span class="nb-num">{won(sTot)}</span>
            </span>
          </button>
        ))}
      </div>
    </aside>
  );
}

/**
 * The changed fields are copied into the existing item, not into a new one. It stays the same
 * object in the section's list, which is how the remove button refers to it.
 */
function ItemCells({ item, position, amount }: { item: BoqItem; position: number; amount: number }) {
  return (
    <>
      <td class="nb-center">{position}</td>
      <PricedCells
        row={item}
        position={position}
        labels={['품명', '재료비단가', '노무비단가', '경비단가']}
        ownPrice={{ manualOverride: true, hasSavedPrices: undefined }}
        onChange={(fields) => changeProject(() => void Object.assign(item, fields))}
      />
      <td class="nb-num nb-strong">{fmt(amount)}</td>
      <td class="nb-actions">
        {item.refUcId && (
          <Button
            title="일위대가 보기"
            onClick={() => {
              // The target is set before the tab is switched, so the other tab already finds the
              // right entry selected.
              studio.selectedUcId = item.refUcId;
              studio.isSavedUcShown = true;
              showTab('ilwi');
            }}
          >
            일위
          </Button>
        )}
        <RemoveButton
          look="quiet"
          title="삭제"
          aria-label={`${item.name} 삭제`}
          onRemove={() => {
            const { activeProject: project } = studio;
            // The row isn't told which section its item belongs to, so the list of each section is
            // handed to the removal in turn.
            for (const { items } of project.sections) removeRow(items, item, project, changeProject);
          }}
        >
          ✕
        </RemoveButton>
      </td>
    </>
  );
}

export function BillTab() {
  const { computed, selectedSecIdx } = studio;
  // Undefined when the index points past the last section; then only the list is drawn. The index
  // is also the table's key, so choosing another section builds a fresh table and no state of the
  // old one is carried over.
  const summary = computed.sectionSummaries[selectedSecIdx];
  return (
    <div class="nb-columns">
      <SectionList />
      {summary && (
        <section class="nb-panel nb-main-panel">
          <header>
            <h3>
              {summary.sec.code} {summary.sec.name}
            </h3>
            <span class="nb-figures">
              소계: <b>{won(summary.sTot)}</b> (재료 {fmt(summary.sMat)} / 노무 {fmt(summary.sLab)} / 경비{' '}
              {fmt(summary.sExp)})
            </span>
            <span class="nb-spacer" />
            <Button onClick={addBlankItem}>+ 빈 품목 직접추가</Button>
            <Button onClick={() => removeSection(summary.sec)}>공종 삭제</Button>
          </header>
          {typeOf(summary.sec) === 'byproduct' && (
            <p class="nb-notice">고철 등을 팔아 공사비에서 빼는 금액은 수량을 −로 입력하세요. (예: −180)</p>
          )}
          <QuickSearch />
          <VirtualTable
            key={selectedSecIdx}
            rows={summary.itemCalcs}
            heads={headsFor(summary)}
            followsEnd
            empty="위 검색창에서 첫 글자나 초성(예: ㅅㄱ, 자작, 도배)을 입력해 품목을 바로 추가해 보세요!"
          >
            {({ tAmt }, index) => (
              <ItemCells item={summary.sec.items[index]!} position={index + 1} amount={tAmt} />
            )}
          </VirtualTable>
        </section>
      )}
    </div>
  );
}
