/** The statements, the ledger and the saved quotes of a party. */

import { intent, type ParsedIntent } from '../../intent';
import type { DocType } from '../../types';
import { isToDo } from '../events/new-event';
import { keywordOf } from '../events/which-event';
import { isWord } from '../facts';
import { isAsking, type Reading } from '../reading';
import { ledgerOf, paper } from './answers';
import { monthAsked, type Rule, wantsAnswer } from './rule';

const DOC_TYPES: readonly (readonly [RegExp, DocType])[] = [
  [/청구서/, 'payment_request'],
  [/원장.*명세|명세.*원장/, 'combined_ledger_statement'],
  [/원장/, 'ledger_detail'],
  [/명세/, 'consolidated_statement'],
];
const OF_ALL_MONTHS = /장부|(?<!견적서?\s*)내역|계산서[은는]?[.!?]*$/;

/** 하늘카페 2월 명세서, 하늘카페 청구서 보내줘, 하늘카페 장부: nothing is told of it, so it is to be shown. */
export const partyPapers: Rule = (reading) => {
  const { rest, party, facts } = reading;
  const isTold = facts.verbs.some(
    ({ verb, mood }) => verb === 'add' || (mood !== 'order' && mood !== 'noun'),
  );
  // A paper to be seen to is a task: 하늘카페 명세서 챙기기, 명세서 팩스로 보내달래.
  if (!party.name || isTold || isToDo(reading) || /(?:기|달래)[.!~]*$/.test(rest)) return undefined;
  const [, docType] = DOC_TYPES.find(([words]) => words.test(rest)) ?? [];
  if (docType) return paper(docType)(reading);
  // With a sum it tells of one deal: 하늘카페 인테리어 350만원 세금계산서.
  return !facts.amounts.length && OF_ALL_MONTHS.test(rest) && ledgerOf(reading);
};

/** Words that say which quotes are meant, but stand in none. */
const OF_QUOTES = /^(?:견적|최근|저장|보관|전체|모든|우리$|회사|목록|리스트|내역|현황|다시|있|없)/;

/** 하늘카페 견적, 최근 LED 간판 견적 찾아줘, 한빛상사 견적 언제 보냈지 */
export const savedQuotes: Rule = (reading) => {
  const { text, party, facts, isQuoteDraftRequest, isExplicitScheduleCreate, isAnalyticalOrCreative } =
    reading;
  if (!text.includes('견적') || isQuoteDraftRequest || isExplicitScheduleCreate || isAnalyticalOrCreative)
    return undefined;
  // 하늘카페 간판 견적 95만원 tells of one.
  if (facts.amounts.length && !isAsking(reading)) return undefined;
  // 내일 하늘카페 견적, 내일 견적서 보내야 돼: that is to be done.
  const isAhead = reading.factsFor('ahead').days.some(({ from }) => from > reading.today);
  if (isAhead && !wantsAnswer(reading)) return undefined;
  const spans = facts.spans.filter(
    (span) => span.kind !== 'quantity' && !(isWord(span) && OF_QUOTES.test(span.text)),
  );
  const keyword = keywordOf(reading, { ...facts, spans });
  return intent('query_saved_quotes', { keyword, vendorName: party.name });
};

/** 세금계산서 안 끊은 거 있어?, 하늘카페 세금계산서 발행해줘, 매입 계산서 못 받은 거 알려줘, 현금영수증 발행했어 */
export function readInvoice({ text, party, facts, isVendor }: Reading): ParsedIntent | undefined {
  if (!/계산서|현금\s?영수증/.test(text)) return undefined;
  const isPurchase = /받/.test(text) || isVendor?.(party.name) === true;
  const month = monthAsked(facts);
  if (
    !isPurchase &&
    /[안못]\s?[끊한했발보]|미발행|계산서.*(?:발행|발급|끊어)\s?(?:해\s?)?(?:줘|주|라)/.test(text)
  )
    return intent(
      'open_modal',
      { modalKey: 'hometax', ...(month && { month }) },
      '🏛️ 세금계산서는 홈택스에서 발행합니다. 아직 발행하지 않은 것은 이 창에 달마다 나오고, 홈택스에 올리실 엑셀도 여기서 만드실 수 있어요.',
    );
  return intent(
    'explain_ledger',
    { vendorName: party.name, isPurchase },
    '🧾 원장의 증빙상태에서 계산서를 발행했거나 아직 받지 못한 거래만 골라 보실 수 있고, 거래의 [계산서 미발행]이나 [계산서 미수취]를 누르시면 표시가 바뀝니다. 현금영수증은 일정의 [🧾 결제수단 · 증빙]에서 고르시면 됩니다.',
  );
}
