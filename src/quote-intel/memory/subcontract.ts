/** What subcontractors have asked for similar work. */
import { command } from '../../core/command';
import { hasFinancePermission } from '../../core/user/rights';
import { compactName, searchWords } from '../../core/values/text';
import { collapseSpaces } from '../../korean/text';
import { isMaterial, isProductWord, isStock } from '../../korean/trade-words';
import { fromPublished } from '../database/published';
import type { SubcontractRecord } from '../database/types';
import { NO_REQUEST_TEXT } from '../readers/chat-log';
import { inferSubcontractCategory, isAcrylicSubcontractRelated, OTHER_ACRYLIC } from './categories';
import {
  extractDimensionsFromText,
  extractThicknessFromText,
  isAboutFiles,
  parseKoreanSubcontractPrice,
  type Size,
} from './measures';

/** Whether the request was more than a picture. */
export const hasRequestText = ({ cleanReq }: CleanSubcontractRecord) =>
  cleanReq !== '' && cleanReq !== NO_REQUEST_TEXT;

/**
 * A digit or one of 만, 천 and 원 is enough to pass, so a reply can get through and still have an
 * estUnitPrice of 0.
 */
const isPriceReply = (reply: string) => !isAboutFiles(reply) && /[\d만천원]/.test(reply);

export type CleanSubcontractRecord = ReturnType<typeof clean>;

/**
 * Sizes and thicknesses are read from the recorded fields together with both texts, so one that
 * stands only in the chat is found too. The search text is in lower case.
 */
function clean(record: SubcontractRecord) {
  const { category, request_context: request, sizes, thickness, vendor_reply: reply } = record;
  return {
    ...record,
    // A chat export has this character in the place of a picture.
    cleanReply: reply.replaceAll('\ufffc', '').trim(),
    cleanReq: collapseSpaces(request),
    parsedDims: extractDimensionsFromText([...sizes, request, reply].join(' ')),
    parsedThick: extractThicknessFromText([...thickness, request, reply].join(' ')),
    /** 0 when no price is read. */
    estUnitPrice: parseKoreanSubcontractPrice(reply),
    searchText: [category, request, sizes.join(' '), thickness.join(' '), reply].join(' ').toLowerCase(),
  };
}

export const getCleanSubcontractRecords = fromPublished(({ cases }) =>
  cases.filter(({ vendor_reply }) => isPriceReply(vendor_reply)).map(clean),
);

const STOPS = new Set(
  '아크릴 하청 원가 단가 얼마 얼마쯤 줬었지 알려줘 마진 견적 제작 가공 사장님 지금 쓰는 빼면 남아'.split(' '),
);

/**
 * From 0 to 1 whatever the order: 80 and 100 give 0.8 either way.
 */
const ratio = (a: number, b: number) => Math.min(a, b) / Math.max(a, b);

/**
 * The best pair counts, not the sum, so a record with many sizes has no advantage. 300×400 against
 * 300×450 has an area ratio of 0.89 and a side ratio of 0.94, which gives 150. 100×900 against
 * 300×300 has the same area but sides of only 0.33, so it drops to 85.
 */
function sizePoints(wanted: readonly Size[], known: readonly Size[]): number {
  let best = 0;
  for (const [short, long] of wanted) {
    for (const [knownShort, knownLong] of known) {
      const area = ratio(short * long, knownShort * knownLong);
      const sides = (ratio(short, knownShort) + ratio(long, knownLong)) / 2;
      const points =
        area >= 0.95 && sides >= 0.95
          ? 220
          : area >= 0.78 && sides >= 0.8
            ? 150
            : area >= 0.55
              ? 85
              : area >= 0.35
                ? 35
                : 0;
      best = Math.max(best, points);
    }
  }
  return best;
}

/**
 * A date that doesn't begin with a number gives the second argument. Callers pass their base year
 * there, so that such a record gets no points for being recent.
 */
export const yearOf = (date: string, otherwise: number) => Number.parseInt(date.slice(0, 4), 10) || otherwise;

/** The best first. Equally good ones keep their order. */
export function bestScored<T>(records: readonly T[], scoreOf: (record: T) => number, limit: number): T[] {
  // A score of 0 means unrelated and drops the record, so the result can be shorter than the
  // limit, or empty.
  const scored = records.flatMap((record) => {
    const score = scoreOf(record);
    return score > 0 ? [{ record, score }] : [];
  });
  scored.sort((a, b) => b.score - a.score);
  return scored.slice(0, limit).map(({ record }) => record);
}

const isGoods = (word: string) => isMaterial(word) || isStock(word) || isProductWord(word);

/** A steel dealer's pipe is no acrylic work, whatever its size, and whatever had been asked for. */
function isOtherWork({ cleanReply, searchText }: CleanSubcontractRecord): boolean {
  const goodsIn = (text: string) => searchWords(text, STOPS).filter(isGoods);
  // The goods named in the reply decide. Only when it names none is the whole text looked at,
  // which includes the request. If that names none either, the record isn't ruled out.
  const goods = [cleanReply, searchText].map(goodsIn).find((named) => named.length);
  return goods !== undefined && !goods.some(isAcrylicSubcontractRelated);
}

/** What suppliers have asked for goods of this very name, the latest first. */
export function costsOfItem(name: string): CleanSubcontractRecord[] {
  // An empty key would be the beginning of every request, so names of fewer than two characters
  // find nothing.
  const key = compactName(name);
  if (key.length < 2 || !hasFinancePermission()) return [];
  // The name has to open the request; a size or quantity may follow it.
  return getCleanSubcontractRecords()
    .filter(({ cleanReq }) => compactName(cleanReq).startsWith(key))
    .toSorted((a, b) => b.date.localeCompare(a.date))
    .slice(0, 3);
}

export const findSubcontractAcrylicCases = command(
  'findSubcontractAcrylicCases',
  (query: string, limit: number = 3): CleanSubcontractRecord[] => {
    if (!hasFinancePermission()) return [];
    const category = inferSubcontractCategory(query);
    const sizes = extractDimensionsFromText(query);
    const thicknesses = extractThicknessFromText(query);
    const tokens = searchWords(query, STOPS);
    // A small start for a query that says 아크릴 but fits no narrower group. It goes to every record
    // not ruled out below, so that such a query still finds something.
    const anyAcrylic = category === OTHER_ACRYLIC && query.includes('아크릴') ? 25 : 0;
    const isAcrylicWork = isAcrylicSubcontractRelated(query);
    return bestScored(
      getCleanSubcontractRecords(),
      (record) => {
        // Comes before any points, since a matching size alone could otherwise lift a steel pipe
        // into the list.
        if (isAcrylicWork && isOtherWork(record)) return 0;
        // At most one of the two applies: anyAcrylic is 0 whenever the query has a narrower group.
        let score = category !== OTHER_ACRYLIC && category === record.category ? 140 : anyAcrylic;
        score += sizePoints(sizes, record.parsedDims);
        // Counted once, however many thicknesses agree.
        if (thicknesses.some((each) => record.parsedThick.includes(each))) score += 70;
        for (const token of tokens) if (record.searchText.includes(token)) score += 45;
        // The points below don't depend on the query. Without this return, a record that matches
        // nothing would be listed for having a request text or a recent date.
        if (!score) return 0;
        if (hasRequestText(record)) score += 24;
        if (record.sizes.length) score += 14;
        // A record of 2023 gains 10 points; one of 2019, or without a readable year, gains none.
        return score + Math.max(0, (yearOf(record.date, 2019) - 2019) * 2.5);
      },
      limit,
    );
  },
);
