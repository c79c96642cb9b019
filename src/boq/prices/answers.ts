/** Reads what the procurement price service answers, in JSON or in XML. */
import { num } from '../model/numbers';
import type { PpsPriceItem } from '../model/types';

type Row = Record<string, unknown>;
export type Failure = { ok: false; error: string };
/**
 * A failure is handed back as a value with a text for the user, so callers have to test `ok`
 * before they read `items`.
 */
type Parsed = { ok: true; totalCount: number; items: Row[] } | Failure;

const fail = (error: string): Failure => ({ ok: false, error });
const NO_ANSWER = fail('조달청 서비스가 단가 대신 오류 화면을 보냈습니다. 잠시 후 다시 조회해 주세요.');
const refused = (code: unknown, message: unknown) => fail(`[코드 ${code}] ${message || '오류'}`);
export const reasonOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

interface JsonAnswer {
  response?: {
    header?: { resultCode?: unknown; resultMsg?: unknown };
    body?: { items?: unknown; totalCount?: unknown };
  };
}

function parseJson(text: string): Parsed {
  let answer: JsonAnswer;
  try {
    answer = JSON.parse(text);
  } catch (error) {
    return fail(`JSON 파싱 실패: ${reasonOf(error)}`);
  }
  const { header, body } = answer.response ?? {};
  if (!header && !body) return NO_ANSWER;
  // Only the text '00' passes, so a numeric 0 would be refused. An answer that has a body but no
  // code goes on to its rows.
  if (header?.resultCode !== undefined && header.resultCode !== '00') {
    return refused(header.resultCode, header.resultMsg);
  }
  // Rows may sit in `items.item` or in `items` itself, and a single row may come without an array.
  // All of these end as one list, from which anything but a non-empty object is dropped.
  const found = (body?.items as { item?: unknown } | undefined)?.item ?? body?.items;
  const items = (Array.isArray(found) ? found : [found]).filter(
    (row): row is Row => typeof row === 'object' && row !== null && Object.keys(row).length > 0,
  );
  // A total that reads as zero gives way to the number of rows that were kept.
  return { ok: true, totalCount: num(body?.totalCount) || items.length, items };
}

function parseXml(text: string): Parsed {
  // Has to come before the XML parser, which would report a web page as a syntax error or, if it
  // is well formed, search it for rows.
  if (/^<(?:!doctype\s+)?html\b/i.test(text)) return NO_ANSWER;
  const doc = new DOMParser().parseFromString(text, 'application/xml');
  // Matches by local name in any namespace, so a prefix on the tags makes no difference.
  const all = (name: string) => [...doc.getElementsByTagNameNS('*', name)];
  const first = (name: string) => all(name)[0]?.textContent?.trim() ?? '';
  // `DOMParser` doesn't throw on malformed XML: it returns a document that holds a `parsererror`
  // element.
  const broken = doc.querySelector('parsererror');
  if (broken) return fail(`XML 파싱 실패: ${broken.querySelector('div')?.textContent?.trim() ?? ''}`);
  // Looked for before the result code: without one, such an answer would end as NO_ANSWER and its
  // own reason would be lost.
  const gateway = first('returnAuthMsg') || first('errMsg');
  if (gateway) return fail(`조달청 인증/요청 오류: ${gateway}`);
  const code = first('resultCode');
  if (code && code !== '00') return refused(code, first('resultMsg'));
  if (!code && !all('items').length && !all('item').length) return NO_ANSWER;
  const items = all('item').map((item) =>
    Object.fromEntries([...item.children].map((field) => [field.localName, field.textContent ?? ''])),
  );
  // Unlike in JSON, a stated total of zero stands; the rows are counted only where the total is
  // missing or empty.
  return { ok: true, totalCount: first('totalCount') ? num(first('totalCount')) : items.length, items };
}

export function parsePpsResponse(rawText: string): Parsed {
  const text = rawText.trim();
  if (!text) return fail('빈 응답을 받았습니다.');
  return text.startsWith('{') ? parseJson(text) : parseXml(text);
}

/** The operations name the same thing differently: the first field that holds something counts. */
const FIELDS = {
  code: ['prdctIdntNo', 'qtyCalcCtyclcd', 'prdctClsfcNo', 'netRsceCd'],
  name: ['prdctClsfcNoNm', 'prdnm', 'rsceNm'],
  spec: ['krnPrdctNm', 'spec', 'rsceSpecNm'],
  unit: ['unit'],
  prce: ['prce'],
  matUnit: ['mtrlcst', 'mtrlcstUprc'],
  labUnit: ['lbrcst', 'lbrcstUprc'],
  expUnit: ['gnrlexpns', 'gnrexpnsUprc'],
  date: ['nticeDt', 'pblctDate'],
  divNm: ['bsnsDivNm', 'uprcDivNm', 'cnstwkDivCdNm'],
  region: ['splyJrsdctRgnNm', 'dlvryCndtnNm'],
} satisfies Record<keyof PpsPriceItem, string[]>;

export function normalizePpsItem(row: Row): PpsPriceItem {
  const value = (field: keyof typeof FIELDS) => {
    // The order of the names in FIELDS decides. With `mtrlcst` 0 and `mtrlcstUprc` 800, the zero
    // is passed over and `matUnit` becomes 800.
    const key = FIELDS[field].find(
      (name) => row[name] !== undefined && row[name] !== null && row[name] !== '' && row[name] !== 0,
    );
    return key ? row[key] : '';
  };
  const text = (field: keyof typeof FIELDS) => String(value(field)).trim();
  const price = (field: keyof typeof FIELDS) => num(value(field));
  const spec = text('spec');
  const item: PpsPriceItem = {
    code: text('code'),
    name: text('name') || spec,
    spec,
    unit: text('unit') || 'EA',
    prce: price('prce'),
    matUnit: price('matUnit'),
    labUnit: price('labUnit'),
    expUnit: price('expUnit'),
    date: text('date').slice(0, 10),
    divNm: text('divNm'),
    region: text('region'),
  };
  // A price that isn't broken down is that of a material.
  if (!item.matUnit && !item.labUnit && !item.expUnit && item.prce > 0) item.matUnit = item.prce;
  // Fills in only a missing total: parts of 1200, 300 and 0 give 1500, while a stated price stays
  // even if its parts add up to something else.
  item.prce ||= item.matUnit + item.labUnit + item.expUnit;
  return item;
}
