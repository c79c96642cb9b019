/*
 * Shows the price comparison table, filters it, and lets the user add materials and change their
 * prices. Table and filter text live in `studio`, not in the component, so every change is made
 * there and followed by a redraw. Changes to materials go through `changeMasterDb`, and a changed
 * price also flags the unit costs that are built on the material.
 */
import { num } from '../model/numbers';
import { newMaterial } from '../model/projects';
import { matchesFilter } from '../model/search';
import type { BoqMaterial } from '../model/types';
import { page } from '../page';
import { askFields } from './dialogs';
import { Button, Input, MoneyField } from './fields';
import { lookUp } from './procurement-search';
import { changeMasterDb, renderStudioBody, studio } from './studio';
import { type Head, numberHead, VirtualTable } from './virtual-table';

/**
 * With 1,200 matches the first 250 are shown and a hint below the table gives both numbers; with
 * exactly 250 there is no hint.
 */
const MOST_ROWS = 250;

type PriceField = 'matPps' | 'matTrade' | 'matDist' | 'matInfo' | 'matUnit' | 'labUnit' | 'expUnit';

/**
 * Heads and cells both run through this list, so its order is the order of the columns, and a
 * price added here gets its head and its field together.
 */
const PRICES: [field: PriceField, name: string][] = [
  ['matPps', '조달청가격'],
  ['matTrade', '거래가격'],
  ['matDist', '유통물가'],
  ['matInfo', '물가자료'],
  ['matUnit', '재료 적용단가'],
  ['labUnit', '노무비 단가'],
  ['expUnit', '경비 단가'],
];

/**
 * Three text columns, the prices, then the look-up button: the cells in `PriceTab` must keep this
 * order.
 */
const headsFor = (materials: readonly BoqMaterial[]): Head[] => [
  { name: '품명' },
  { name: '규격' },
  { name: '단위', width: 50 },
  ...PRICES.map(([field, name]) => numberHead(name, 90, materials, field)),
  { name: '조달청', width: 76 },
];

/**
 * Asks for the four texts in one dialog, and changes nothing when it is cancelled or the name is
 * blank.
 */
async function addMaterial() {
  const answers = await askFields('새 자재/노임', [
    { label: '자재 또는 노무 품명 (예: 석고보드 9.5T):' },
    { label: '규격:' },
    { label: '단위 (예: M2, 매, 인, EA):', initial: 'EA' },
    { label: '재료비 적용단가(원):', initial: '0' },
  ]);
  // The names follow the order of the fields above. A cancelled dialog gives null, hence an empty
  // list, and the missing name ends the function on the next line.
  const [name, spec = '', unit, price = ''] = answers ?? [];
  if (!name?.trim()) return;
  // "1,200원" is stripped to "1200" before it is read as a number.
  const matUnit = num(price.replace(/[,\s₩원]/g, ''));
  changeMasterDb(({ materials }) => {
    const code = `ZODAZ-M-${materials.length + 1}`;
    const own = { code, name: name.trim(), spec, unit: unit || 'EA', note: '직접등록', kind: '자재' };
    // Put first, so that without a filter it is among the rows shown. The one typed price serves
    // as both trade price and applied price.
    materials.unshift(newMaterial({ ...own, matTrade: matUnit, matUnit }));
  });
}

/**
 * Sets the price and flags the dependent unit costs within the same change, whichever of the seven
 * fields it was.
 */
function changePrice(material: BoqMaterial, field: PriceField, price: number) {
  changeMasterDb(({ unitCosts }) => {
    material[field] = price;
    for (const unitCost of unitCosts) {
      // One component that refers to the material is enough. If A uses materials X and Y, and B
      // only Z, a new price for X flags A and leaves B alone.
      if (unitCost.components.some(({ refMatId }) => refMatId === material.id)) unitCost._dirty = true;
    }
  });
}

export function PriceTab() {
  const { materials, sources } = studio.masterDb;
  // Filtered before it is cut, so a search also reaches materials beyond the first 250.
  const matching = studio.dangaFilter ? materials.filter(matchesFilter(studio.dangaFilter)) : materials;
  const shown = matching.slice(0, MOST_ROWS);
  const isSample = sources?.[0] === page.__ZODAZ_SEED_DB__?.meta.sourceFile;
  return (
    <section class="nb-panel nb-main-panel">
      <header>
        <Input
          live
          type="search"
          class="nb-filter"
          label="단가대비표 검색"
          placeholder={`🔍 단가대비표 초성·자재명 검색 (${materials.length}건)`}
          value={studio.dangaFilter}
          onChange={(text) => {
            // Assigning to `studio` draws nothing by itself; the list follows the typed text only
            // through the redraw after it.
            studio.dangaFilter = text;
            renderStudioBody();
          }}
        />
        <Button onClick={addMaterial}>+ 새 자재/노임 추가</Button>
        <p class="nb-hint">💡 적용단가 수정 시 연결된 모든 일위대가·내역서·원가계산서가 즉시 재계산됩니다!</p>
      </header>
      {isSample && (
        <p class="nb-notice">
          기본으로 들어 있는 자재와 일위대가의 단가는 예시입니다. 제출하기 전에 실제 단가로 바꿔 주세요.
        </p>
      )}
      <VirtualTable rows={shown} heads={headsFor(shown)} empty="검색 결과가 없습니다.">
        {(material) => (
          <>
            <td title={material.name}>{material.name}</td>
            <td title={material.spec}>{material.spec}</td>
            <td class="nb-center">{material.unit}</td>
            {PRICES.map(([field, label]) => (
              <td key={field}>
                <MoneyField
                  label={`${material.name} ${label}`}
                  class={field === 'matUnit' ? 'nb-applied' : undefined}
                  value={material[field]}
                  onChange={(price) => changePrice(material, field, price)}
                />
              </td>
            ))}
            <td class="nb-actions">
              <Button onClick={() => lookUp(material.name)}>🌐 조회</Button>
            </td>
          </>
        )}
      </VirtualTable>
      {matching.length > MOST_ROWS && (
        <p class="nb-hint">
          {matching.length}건 중 {MOST_ROWS}건을 표시합니다. 검색어를 더 입력하면 나머지도 나옵니다.
        </p>
      )}
    </section>
  );
}
