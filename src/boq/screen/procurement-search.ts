import { savePpsCache } from '../model/storage';
import { cacheItems, queryPpsApi } from '../prices/client';
import { currentServiceKey } from '../prices/service-key';
import { renderStudioBody, showTab, studio } from './studio';

function showStatus(text: string) {
  studio.ppsStatus = text;
  renderStudioBody();
}

/** When several searches overlap, the one that ends last decides what is shown. */
export async function runPpsSearch(): Promise<void> {
  const { operation, fieldMode, query } = studio.ppsSearch;
  showStatus('⏳ 조달청 나라장터 서버에서 최신 가격정보를 실시간 조회 중입니다...');
  const answer = await queryPpsApi(currentServiceKey(), operation, query.trim(), fieldMode);
  if (!answer.ok) {
    showStatus(`❌ ${answer.error}`);
    return;
  }
  const { items, totalCount } = answer;
  if (items.length) {
    studio.ppsCachedItems = cacheItems(studio.ppsCachedItems, items);
    savePpsCache(studio.ppsCachedItems);
  }
  studio.ppsResults = items;
  showStatus(
    `✅ 조달청 조회 완료! 전체 ${totalCount}건 중 ${items.length}건 표시 (자동완성 캐시에도 저장됨)`,
  );
}

/** From a row of the comparison table: today's official price of the same thing. */
export function lookUp(name: string): Promise<void> {
  studio.ppsSearch = { ...studio.ppsSearch, query: name };
  showTab('pps');
  return runPpsSearch();
}
