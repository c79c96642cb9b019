/** Asks the public procurement price service, through the desktop host or straight from the page. */

import { settings } from '#settings';
import { matchesFilter } from '../model/search';
import type { PpsPriceItem } from '../model/types';
import { type PpsAnswer, page } from '../page';
import { type Failure, normalizePpsItem, parsePpsResponse, reasonOf } from './answers';

export const OPERATIONS = [
  { value: 'getPriceInfoListFcltyCmmnMtrilBildng', label: '🏗️ 시설공통자재 (건축)' },
  { value: 'getPriceInfoListMrktCnstrctPcBildng', label: '🔨 시장시공가격 (건축 · 재료/노무/경비)' },
  { value: 'getPriceInfoListFcltyCmmnMtrilEngrk', label: '🛣️ 시설공통자재 (토목)' },
  { value: 'getPriceInfoListFcltyCmmnMtrilMchnEqp', label: '⚙️ 시설공통자재 (기계설비)' },
  { value: 'getPriceInfoListFcltyCmmnMtrilElctyIrmc', label: '⚡ 시설공통자재 (전기·통신)' },
  { value: 'getStdMarkUprcinfoList', label: '📊 표준시장단가 및 시장시공가격' },
];
/** Lists a period instead of taking a search word, so its rows are searched here. */
const STANDARD_PRICES = 'getStdMarkUprcinfoList';

export const SEARCH_FIELDS = [
  { value: 'prdctClsfcNoNm', label: '품명 검색' },
  { value: 'krnPrdctNm', label: '규격명 검색' },
];

const SERVICE_PATH = '/1230000/ao/PriceInfoService';
export const SERVICE_ADDRESS = `https://${settings.priceServiceHost}${SERVICE_PATH}`;

type Params = Record<string, string | number>;

const DAY = 86_400_000;
const compactDay = (time: number) => new Date(time).toISOString().slice(0, 10).replaceAll('-', '');

function paramsFor(operation: string, keyword: string, fieldMode: string): Params {
  if (operation === STANDARD_PRICES) {
    const now = Date.now();
    return {
      pageNo: 1,
      numOfRows: 100,
      inqryDiv: '1',
      inqryBgnDate: compactDay(now - 365 * DAY),
      inqryEndDate: compactDay(now),
    };
  }
  return { pageNo: 1, numOfRows: 40, ...(keyword && { [fieldMode]: keyword }) };
}

/** The service refuses other origins, so this only works where something in between allows them. */
async function askDirectly(operation: string, key: string, params: Params): Promise<PpsAnswer> {
  // The portal shows each key in both forms; one that is encoded already must not be encoded again.
  const encodedKey = /%[0-9a-f]{2}/i.test(key) ? key : encodeURIComponent(key);
  const pairs = Object.entries({ type: 'json', ...params })
    .filter(([, value]) => value !== '')
    .map(([name, value]) => `${encodeURIComponent(name)}=${encodeURIComponent(value)}`);
  try {
    const response = await fetch(
      `${SERVICE_ADDRESS}/${operation}?${[`ServiceKey=${encodedKey}`, ...pairs].join('&')}`,
    );
    return { ok: response.ok, status: response.status, raw: await response.text() };
  } catch (error) {
    return {
      ok: false,
      error: `브라우저 CORS 제한 또는 네트워크 오류입니다. Windows PC 설치판 앱에서는 CORS 제한 없이 즉시 조회됩니다! (${reasonOf(error)})`,
    };
  }
}

async function ask(operation: string, serviceKey: string, params: Params): Promise<PpsAnswer> {
  const viaHost = page.calendarApp?.fetchPpsPriceApi;
  if (!viaHost) return askDirectly(operation, serviceKey, params);
  try {
    return await viaHost({ operation, serviceKey, params });
  } catch (error) {
    return { ok: false, error: reasonOf(error) };
  }
}

export type PpsResult = { ok: true; totalCount: number; items: PpsPriceItem[] } | Failure;

/** The first page of matches. Never throws, and no error text holds the key. */
export async function queryPpsApi(
  serviceKey: string,
  operation: string,
  keyword: string,
  fieldMode = 'prdctClsfcNoNm',
): Promise<PpsResult> {
  if (!serviceKey) {
    return { ok: false, error: '먼저 위 입력칸에 공공데이터포털 일반 인증키를 저장해 주세요.' };
  }
  const answer = await ask(operation, serviceKey, paramsFor(operation, keyword, fieldMode));
  if (!answer.ok) {
    const error =
      answer.error ||
      `HTTP ${answer.status || '오류'} — 인증키 반영 대기(발급 후 최대 1시간) 또는 파라미터 확인 필요`;
    return { ok: false, error: withoutKey(error, serviceKey) };
  }
  const parsed = parsePpsResponse(answer.raw ?? '');
  if (!parsed.ok) return { ok: false, error: withoutKey(parsed.error, serviceKey) };
  const items = parsed.items.map(normalizePpsItem);
  const isSearchedHere = operation === STANDARD_PRICES && keyword !== '';
  return {
    ok: true,
    totalCount: parsed.totalCount,
    items: isSearchedHere ? items.filter(matchesFilter(keyword)) : items,
  };
}

/** A service or a browser may quote the address that it was asked for. */
function withoutKey(text: string, key: string): string {
  return text.replaceAll(key, '***').replaceAll(encodeURIComponent(key), '***');
}

const MOST_NEW_ITEMS = 50;

/** The cache with a search's items in front, one after another; an item that it has keeps its old prices. */
export function cacheItems(cached: readonly PpsPriceItem[], found: readonly PpsPriceItem[]): PpsPriceItem[] {
  const keyOf = ({ name, spec }: PpsPriceItem) => `${name}|${spec}`;
  const known = new Set(cached.map(keyOf));
  const fresh: PpsPriceItem[] = [];
  for (const item of found.slice(0, MOST_NEW_ITEMS)) {
    if (known.has(keyOf(item))) continue;
    known.add(keyOf(item));
    fresh.unshift(item);
  }
  return [...fresh, ...cached];
}
