/*
 * Searches the public procurement service for prices and carries what it finds into the price
 * table or straight into the bill. Search terms, results and status live in `studio`: the fields
 * write the terms there, `runPpsSearch` reads them from there, puts results and status back and
 * redraws. The service key is edited as a local draft, and takes effect only when it is saved.
 */
import { useState } from 'preact/hooks';
import { Icon } from '../../ui/quiet-emoji';
import { fmt } from '../model/numbers';
import { newMaterial } from '../model/projects';
import { saveMasterDb } from '../model/storage';
import type { PpsPriceItem } from '../model/types';
import { toast } from '../page';
import { OPERATIONS, SEARCH_FIELDS, SERVICE_ADDRESS } from '../prices/client';
import { currentServiceKey, isKeyKept, saveServiceKey } from '../prices/service-key';
import { Button, Input, Select } from './fields';
import { runPpsSearch } from './procurement-search';
import { addItem, itemFrom, renderStudioBody, studio } from './studio';
import { type Head, VirtualTable } from './virtual-table';

/**
 * One head for each cell of a result row in `ProcurementTab`, in the same order; a column has to
 * be added or moved in both places.
 */
const HEADS: Head[] = [
  { name: '구분', width: 90 },
  { name: '품명' },
  { name: '규격' },
  { name: '단위', width: 58 },
  { name: '조달청가격', width: 100, isNumber: true },
  { name: '재료비', width: 92, isNumber: true },
  { name: '노무비', width: 92, isNumber: true },
  { name: '경비', width: 84, isNumber: true },
  { name: '게시일', width: 96 },
  { name: '바로 반영', width: 150 },
];

/**
 * Turns a search result into a material of the master DB and puts it at the top of the table.
 */
function addToPrices(item: PpsPriceItem) {
  const { name, spec, unit, matUnit, labUnit, expUnit } = item;
  // The current time in milliseconds, written in base 36. Unit costs and bill rows refer to a
  // material by its id, so it must stay as it is once given.
  const id = `MPPS_${Date.now().toString(36)}`;
  // A result without a code of its own gets "PPS", and the note keeps the date that the service
  // gave for the price.
  const own = { id, code: item.code || 'PPS', name, spec, unit, note: `조달청 ${item.date}`, kind: '조달청' };
  studio.masterDb.materials.unshift(newMaterial({ ...own, matPps: matUnit, matUnit, labUnit, expUnit }));
  void saveMasterDb(studio.masterDb);
  toast(`✅ [${name}] 단가대비표에 추가 완료!`, 'success');
}

function ServiceKey() {
  // The function is called for the first draw only, and later draws keep the draft. That is why
  // `ProcurementTab` uses the current key as this component's `key`: a changed key mounts it anew,
  // with that key in the field.
  const [text, setText] = useState(currentServiceKey);
  const save = async () => {
    const isSaved = await saveServiceKey(text);
    // Where keys can't be kept at all, a save that returns false is no surprise, and the notice in
    // the tab already says so. It counts as an error only where the key could have been kept.
    if (isSaved || !isKeyKept()) toast('🔑 조달청 공공데이터포털 인증키가 저장되었습니다!', 'success');
    else toast('인증키를 이 기기에 저장하지 못했습니다. 창을 닫기 전까지만 사용할 수 있습니다.', 'error');
    // Needed for the registered mark beside the button and for the tab's `key`, as both are read
    // from the current key while drawing.
    renderStudioBody();
  };
  return (
    <div class="nb-row">
      <Input
        live
        type="password"
        label="공공데이터포털 인증키"
        placeholder="공공데이터포털 일반 인증키 입력 후 [인증키 저장] 클릭"
        value={text}
        onChange={setText}
        onEnter={save}
      />
      <Button onClick={save}>🔑 인증키 저장</Button>
      <span>{currentServiceKey() ? '✅ 인증키 등록됨' : '⚠️ 인증키 미등록'}</span>
    </div>
  );
}

/**
 * The query field is live, so `studio` already holds the last keystroke when Enter starts the
 * search. An item sent to the bill goes without a link to the master DB and with `manualOverride`
 * set, unlike the hits picked in `QuickSearch`.
 */
export function ProcurementTab() {
  const { ppsSearch, ppsResults, ppsStatus } = studio;
  const change = (fields: Partial<typeof ppsSearch>) => {
    // Replaces only the given terms: a typed query leaves operation and search field as they were.
    // A search under way has read its terms at its start, so a change made meanwhile counts for
    // the next one.
    studio.ppsSearch = { ...studio.ppsSearch, ...fields };
    renderStudioBody();
  };
  return (
    <section class="nb-panel nb-main-panel">
      <header>
        <h3>
          <Icon emoji="🌐" /> 조달청 나라장터 가격정보현황서비스 실시간 API 연동 (v1.1 공식 규격)
        </h3>
        <small>Endpoint: {SERVICE_ADDRESS}</small>
      </header>
      <ServiceKey key={currentServiceKey()} />
      {!isKeyKept() && (
        <p class="nb-notice">
          이 접속 방식에서는 인증키를 안전하게 보관할 수 없어, 화면을 닫으면 지워집니다. PC 앱에서 저장하면
          유지됩니다.
        </p>
      )}
      <div class="nb-row">
        <Select
          label="조회 종류"
          value={ppsSearch.operation}
          options={OPERATIONS}
          onChange={(operation) => change({ operation })}
        />
        <Select
          label="검색 항목"
          value={ppsSearch.fieldMode}
          options={SEARCH_FIELDS}
          onChange={(fieldMode) => change({ fieldMode })}
        />
        <Input
          live
          type="search"
          label="조달청 검색어"
          placeholder="검색어 입력 (예: 각재, 합판, 석고보드, 판넬, 모래, 창호)"
          value={ppsSearch.query}
          onChange={(query) => change({ query })}
          onEnter={runPpsSearch}
        />
        <Button onClick={runPpsSearch}>🔍 조달청 실시간 조회</Button>
      </div>
      <p class="nb-hint" role="status">
        {ppsStatus}
      </p>
      <VirtualTable
        rows={ppsResults}
        heads={HEADS}
        empty="위에서 검색어를 입력하고 [🔍 조달청 실시간 조회]를 누르면 나라장터 최신 가격정보가 바로 표시됩니다."
      >
        {(item) => (
          <>
            <td>{item.divNm || '조달청'}</td>
            <td title={item.name}>{item.name}</td>
            <td title={item.spec}>{item.spec}</td>
            <td class="nb-center">{item.unit}</td>
            <td class="nb-num nb-strong">{fmt(item.prce)}</td>
            <td class="nb-num">{fmt(item.matUnit)}</td>
            <td class="nb-num">{fmt(item.labUnit)}</td>
            <td class="nb-num">{fmt(item.expUnit)}</td>
            <td class="nb-center">{item.date}</td>
            <td class="nb-actions">
              <Button onClick={() => addToPrices(item)}>+ 단가표</Button>
              <Button
                onClick={() =>
                  addItem(
                    { ...itemFrom(item), unit: item.unit, manualOverride: true },
                    (section) => `✅ [${item.name}] → [${section}] 공종에 바로 추가 완료!`,
                  )
                }
              >
                + 공종
              </Button>
            </td>
          </>
        )}
      </VirtualTable>
    </section>
  );
}
