/*
 * Lists the unit cost analyses of the master database beside the one that is selected, whose
 * components can be edited. The selection and the filter live in `studio`, so they outlast a
 * redraw and other screens can set them. The shown analysis may belong to the master database or
 * to the open bill; edits go through `changeUnitCost`, which finds the owner, marks the analysis
 * as changed, saves that record and draws again. Components are changed in place, so the object on
 * screen must be the one in the record.
 */
import { cx } from '../../ui/classes';
import { Icon } from '../../ui/quiet-emoji';
import { NO_PRICES, rollUp, totalOf } from '../model/engine';
import { fmt, won } from '../model/numbers';
import { matchesFilter } from '../model/search';
import type { BoqComponent, BoqUnitCost } from '../model/types';
import { askFields } from './dialogs';
import { Button, Input, RemoveButton } from './fields';
import { PricedCells } from './priced-cells';
import {
  addItem,
  changeMasterDb,
  changeUnitCost,
  itemFrom,
  recordOf,
  removeRow,
  renderStudioBody,
  studio,
} from './studio';
import { type Head, numberHead, VirtualTable, writeIntoLastRow } from './virtual-table';

/**
 * The widths given to `numberHead` are minimums. If the longest price is 1234567, its 7 characters
 * need ceil(57.4) + 24 = 82 px, and the column grows from 80 to 82; with 6 characters it would
 * need 74 and stays at 80.
 */
const headsFor = (components: readonly BoqComponent[]): Head[] => [
  { name: '구성 품명' },
  { name: '규격' },
  { name: '단위', width: 52 },
  numberHead('수량', 62, components, 'qty'),
  numberHead('재료단가', 80, components, 'matUnit'),
  numberHead('노무단가', 80, components, 'labUnit'),
  numberHead('경비단가', 80, components, 'expUnit'),
  { name: '소계', width: 90, isNumber: true },
  { name: '삭제', width: 44 },
];

async function addUnitCost() {
  const answers = await askFields('새 일위대가', [
    { label: '새 일위대가 품명 (예: 석고보드 2겹 벽체 설치):' },
    { label: '규격 (예: T=9.5, 양면):' },
    { label: '단위 (예: M2, 개소, 식):', initial: 'M2' },
  ]);
  // Missing answers become an empty list, so they end at the same check as a blank name, before
  // anything is changed.
  const [name, spec = '', unit] = answers ?? [];
  if (!name?.trim()) return;
  changeMasterDb(({ unitCosts }) => {
    // The code number is taken before the entry joins the list: with 41 analyses present the new
    // one becomes ZODAZ-42.
    const unitCost: BoqUnitCost = {
      id: `U_${Date.now().toString(36)}`,
      code: `ZODAZ-${unitCosts.length + 1}`,
      name: name.trim(),
      spec,
      unit: unit || 'M2',
      ...NO_PRICES,
      totalUnit: 0,
      components: [],
      _dirty: true,
    };
    unitCosts.unshift(unitCost);
    // Selected inside the change because `changeMasterDb` draws as soon as this callback returns;
    // later it would miss that drawing.
    studio.selectedUcId = unitCost.id;
    studio.isSavedUcShown = false;
  });
}

/**
 * The given fields are spread last, so they win over these defaults.
 */
const newComponent = (fields: Partial<BoqComponent> = {}): BoqComponent => ({
  name: '자재/노무 항목',
  spec: '',
  unit: 'EA',
  qty: 1,
  ...NO_PRICES,
  refMatId: '',
  refUcId: '',
  ...fields,
});

/** From its first component on, an analysis costs what they add up to: the price that it had becomes one of them. */
function addComponent({ components, unit, matUnit, labUnit, expUnit }: BoqUnitCost): void {
  // Looks at the three price parts, not at `totalUnit`. An analysis without components, priced
  // 10,000 for material and 5,000 for labour, first gets a row with those prices and quantity 1,
  // so the 15,000 stays in the sum once the components decide it.
  const hadPrice = totalOf({ matUnit, labUnit, expUnit }) !== 0;
  if (!components.length && hadPrice)
    components.push(newComponent({ name: '기존 단가', unit, matUnit, labUnit, expUnit }));
  components.push(newComponent());
}

/**
 * `index` must point at an existing component. The fields are written into that same object, and
 * both editing and removing pass through `changeUnitCost`, so either one makes the analysis follow
 * its components from then on.
 */
function ComponentCells({ unitCost, index }: { unitCost: BoqUnitCost; index: number }) {
  const component = unitCost.components[index]!;
  return (
    <>
      <PricedCells
        row={component}
        position={index + 1}
        labels={['구성 품명', '재료단가', '노무단가', '경비단가']}
        ownPrice={{ refMatId: '', refUcId: '' }}
        onChange={(fields) => changeUnitCost(unitCost, () => Object.assign(component, fields))}
      />
      <td class="nb-num nb-strong">{fmt(totalOf(rollUp([component])))}</td>
      <td class="nb-actions">
        <RemoveButton
          look="quiet"
          title="삭제"
          aria-label={`${component.name} 삭제`}
          onRemove={() =>
            removeRow(unitCost.components, component, recordOf(unitCost), (edit) =>
              changeUnitCost(unitCost, edit),
            )
          }
        >
          ✕
        </RemoveButton>
      </td>
    </>
  );
}

function Analysis({ unitCost, isSaved }: { unitCost: BoqUnitCost; isSaved: boolean }) {
  return (
    <section class="nb-panel nb-main-panel">
      <header>
        <div>
          <h3>
            <Icon emoji="🧩" /> {unitCost.name}
          </h3>
          <span class="nb-figures">
            규격: {unitCost.spec || '-'} | 단위: {unitCost.unit || '-'} | 합계단가:{' '}
            <b>{won(totalOf(unitCost))}</b>
          </span>
        </div>
        <span class="nb-spacer" />
        <Button
          onClick={() =>
            addItem(
              itemFrom(unitCost, { refUcId: unitCost.id }),
              (section) => `✅ [${unitCost.name}] 일위대가가 [${section}] 공종에 추가되었습니다!`,
            )
          }
        >
          + 현재 공종에 바로 넣기
        </Button>
        <Button
          onClick={() => {
            changeUnitCost(unitCost, () => addComponent(unitCost));
            // Relies on `addComponent` appending: the lookup waits for a microtask and then takes
            // the last drawn row, while `followsEnd` makes a long table scroll there.
            writeIntoLastRow();
          }}
        >
          + 구성 자재/노무 추가
        </Button>
      </header>
      <p class="nb-hint">
        {isSaved
          ? '💡 이 내역서를 저장할 때의 일위대가입니다. 여기서 수정하면 이 내역서에만 반영됩니다.'
          : '💡 아래 구성품의 수량이나 단가를 수정하면 일위대가목록 → 공종별내역서 → 원가계산서까지 실시간 자동 반영됩니다.'}
      </p>
      <VirtualTable
        key={unitCost.id}
        rows={unitCost.components}
        heads={headsFor(unitCost.components)}
        followsEnd
        empty="세부 구성품이 없습니다. [+ 구성 자재/노무 추가]로 조합하거나 단가를 직접 입력하세요."
      >
        {(_, index) => <ComponentCells unitCost={unitCost} index={index} />}
      </VirtualTable>
    </section>
  );
}

export function UnitCostTab() {
  const { unitCosts } = studio.masterDb;
  const listed = studio.ilwiFilter ? unitCosts.filter(matchesFilter(studio.ilwiFilter)) : unitCosts;
  // Fills in the first listed analysis only while none is selected, so typing in the filter later
  // doesn't move the selection.
  studio.selectedUcId ||= listed[0]?.id ?? '';
  const isSelected = ({ id }: BoqUnitCost) => id === studio.selectedUcId;
  const saved = studio.isSavedUcShown ? studio.activeProject.prices?.unitCosts.find(isSelected) : undefined;
  // The bill's saved copy comes first if it was asked for and has this id, then the master's
  // analysis, then the first in the list. The second search runs over all analyses, not the
  // filtered ones, so the open one stays on screen when the filter hides its card.
  const shown = saved ?? unitCosts.find(isSelected) ?? listed[0];
  return (
    <div class="nb-columns">
      <aside class="nb-panel nb-side nb-side-wide">
        <header>
          <Input
            live
            type="search"
            label="일위대가 검색"
            placeholder={`🔍 일위대가 초성·품명 검색 (${unitCosts.length}건)`}
            value={studio.ilwiFilter}
            onChange={(text) => {
              studio.ilwiFilter = text;
              renderStudioBody();
            }}
          />
          <Button onClick={addUnitCost}>+ 신규</Button>
        </header>
        <VirtualTable rows={listed} rowHeight={78} class="nb-card-list" empty="검색 결과가 없습니다.">
          {(unitCost) => (
            <td>
              <button
                class={cx('nb-card', unitCost === shown && 'active')}
                aria-pressed={unitCost === shown}
                onClick={() => {
                  studio.selectedUcId = unitCost.id;
                  // The cards stand for the master's analyses. Without this reset, a saved copy
                  // with the same id would go on being shown after the click.
                  studio.isSavedUcShown = false;
                  renderStudioBody();
                }}
              >
                <b>{unitCost.name}</b>
                <small>
                  {unitCost.spec} ({unitCost.unit})
                </small>
                <small class="nb-figures">
                  재 {fmt(unitCost.matUnit)} · 노 {fmt(unitCost.labUnit)} · 경 {fmt(unitCost.expUnit)} ={' '}
                  <b>{won(totalOf(unitCost))}</b>
                </small>
              </button>
            </td>
          )}
        </VirtualTable>
      </aside>
      {shown && <Analysis unitCost={shown} isSaved={shown === saved} />}
    </div>
  );
}
