/** Asks the public procurement price service on behalf of the page, which the service itself turns away. */
import https from 'node:https';
import { text } from 'node:stream/consumers';
import { settings } from '#settings';
import type { PpsPriceRequest } from './channels';
import { errorText, type Handlers } from './handlers';
import { trustedRoots } from './trusted-roots';

/**
 * The name becomes part of the address's path, so only an exact match is let through; something
 * like "../" can't lead to another service.
 */
const OPERATIONS = new Set([
  'getPriceInfoListFcltyCmmnMtrilBildng',
  'getPriceInfoListFcltyCmmnMtrilEngrk',
  'getPriceInfoListFcltyCmmnMtrilMchnEqp',
  'getPriceInfoListFcltyCmmnMtrilElctyIrmc',
  'getPriceInfoListMrktCnstrctPcBildng',
  'getPriceInfoListMrktCnstrctPcEngrk',
  'getPriceInfoListMrktCnstrctPcMchnEqp',
  'getCnsttyClsfcInfoList',
  'getStdMarkUprcinfoList',
  'getNetRsceinfoList',
  'getPriceInfoListFcltyCmmnMtrilTotal',
]);

/**
 * Builds the query with the key first. `ServiceKey` and `type` are taken out of the caller's
 * parameters, because `others` is spread last and would override the fixed values.
 */
function queryFor(serviceKey: string, params: PpsPriceRequest['params']): string {
  const { pageNo, numOfRows, ServiceKey: _key, type: _type, ...others } = params ?? {};
  // The portal shows each key in both forms; one that is encoded already must not be encoded again.
  const key = /%[0-9a-f]{2}/i.test(serviceKey) ? serviceKey : encodeURIComponent(serviceKey);
  // `||` also replaces 0, so page 0 asks for page 1 and 0 rows for 30. Values are trimmed before
  // the empty ones are dropped, so ' ' is not sent.
  const pairs = Object.entries({ type: 'json', pageNo: pageNo || 1, numOfRows: numOfRows || 30, ...others })
    .map(([name, value]) => [name, String(value ?? '').trim()] as const)
    .filter(([, value]) => value)
    .map(([name, value]) => `${encodeURIComponent(name)}=${encodeURIComponent(value)}`);
  return [`ServiceKey=${key}`, ...pairs].join('&');
}

function get(address: string): Promise<{ status: number; raw: string }> {
  // The first outcome settles the promise and later ones have no effect. A body that breaks off
  // makes `text` fail, so half an answer is not resolved.
  return new Promise((resolve, reject) => {
    const agent = new https.Agent({ secureContext: trustedRoots() });
    // The timeout counts the time without traffic on the socket and only emits an event; ending
    // the request is left to the listener below.
    const request = https.get(address, { agent, timeout: 15_000 }, (response) => {
      text(response).then((raw) => resolve({ status: response.statusCode ?? 0, raw }), reject);
    });
    request.on('error', reject);
    request.on('timeout', () => {
      // Rejected before the request is destroyed, as the destruction raises an error of its own
      // that would otherwise be the one reported.
      reject(new Error('조달청 서버 응답 시간 초과 (15초)'));
      request.destroy();
    });
  });
}

/**
 * The reply has three forms: an `error` alone when nothing was asked or the connection failed,
 * `ok: true` with the status and text for 200 to 299, and `ok: false` with both for other
 * statuses.
 */
export const priceHandlers = {
  async fetchPpsPriceApi({ operation, serviceKey, params }) {
    const name = operation?.trim();
    const key = serviceKey?.trim();
    // A missing operation is undefined here, which is not in the set either, so it is refused in
    // the same way.
    if (!OPERATIONS.has(name)) return { ok: false, error: '허용되지 않은 조달청 오퍼레이션입니다.' };
    if (!key) return { ok: false, error: '공공데이터포털 인증키가 비어 있습니다.' };
    if (!settings.priceServiceHost) {
      return { ok: false, error: '조달청 가격정보 서비스의 주소가 설정되지 않았습니다.' };
    }
    const service = `https://${settings.priceServiceHost}/1230000/ao/PriceInfoService/`;
    try {
      const { status, raw } = await get(`${service}${name}?${queryFor(key, params)}`);
      return { ok: status >= 200 && status < 300, status, raw };
    } catch (error) {
      return { ok: false, error: errorText(error) };
    }
  },
} satisfies Partial<Handlers>;
