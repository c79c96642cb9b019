/** The statements, the ledger and the saved quotes of a party. */

import { intent } from '../../intent';
import type { DocType } from '../../types';
import { isToDo } from '../events/titled-job';
import { keywordOf } from '../events/which-event';
import { isWord } from '../facts';
import { isAsking } from '../reading';
import { askedMonth, isThisMonth } from './asked-days';
import { type Rule, wantsAnswer } from './rule';

export const SALES_LEDGER = '📒 매출 · 미수 거래처 원장을 열어드립니다.';
export const PURCHASE_LEDGER = '📦 매입 · 미지급 거래처 원장을 열어드립니다.';

function docTypeOf(text: string): DocType {
  if (text.includes('청구서')) return 'payment_request';
  const [isLedger, isStatement] = [text.includes('원장'), text.includes('명세')];
  if (isLedger === isStatement) return 'combined_ledger_statement';
  return isLedger ? 'ledger_detail' : 'consolidated_statement';
}

const PAPERS = /명세|청구서|원장|장부|(?<!견적서?\s*)내역|계산서[은는]?[.!?]*$/;
/** They are of no single month. */
const OF_ALL_MONTHS = /장부|내역|계산서/;

/** 하늘카페 2월 명세서, 하늘카페 청구서 보내줘, 하늘카페 장부: nothing is told of it, so it is to be shown. */
export const partyPapers: Rule = (reading) => {
  const { rest, party, facts, isVendor } = reading;
  const isOther = facts.verbs.some(
    ({ verb, mood }) => verb === 'add' || (mood !== 'order' && mood !== 'noun'),
  );
  if (!party.name || !PAPERS.test(rest) || isOther || isToDo(reading)) return undefined;
  // 하늘카페 명세서 챙기기, 명세서 팩스로 보내달래: that is to be done.
  const isOrdered = facts.senses.has('order') || facts.verbs.some(({ mood }) => mood === 'order');
  const isMore = facts.spans.some((span) => isWord(span) && !span.sense && !PAPERS.test(span.text));
  if (isMore && !isOrdered && !wantsAnswer(reading)) return undefined;
  const isOfAllMonths = OF_ALL_MONTHS.test(rest);
  // 하늘카페 인테리어 350만원 세금계산서
  if (facts.amounts.length && isOfAllMonths) return undefined;
  if (isVendor?.(party.name))
    return intent('open_modal', { modalKey: 'purchase', vendorName: party.name }, PURCHASE_LEDGER);
  const month = askedMonth(reading);
  if (!month || isOfAllMonths)
    return intent('open_modal', { modalKey: 'sales', vendorName: party.name }, SALES_LEDGER);
  const isPast = !isThisMonth(reading);
  const sum = facts.amounts[0]?.value;
  return intent(
    'open_statement',
    { vendorName: party.name, docType: docTypeOf(rest), ...(isPast && { month }), ...(sum && { sum }) },
    `🧾 [${party.name}] ${isPast ? `${Number(month.slice(5))}월 ` : ''}문서를 바로 열어드립니다.`,
  );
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
  const isOrdered = facts.verbs.some(
    ({ verb, mood }) => mood === 'order' && !['show', 'send', 'pay'].includes(verb),
  );
  // 내일 3시 하늘카페 견적: he is to go there.
  const { days, times } = reading.factsFor('ahead');
  const isAppointment =
    days.some(({ from, isRough }) => from > reading.today && !isRough) || times.length > 0;
  if (isOrdered || isToDo(reading) || (isAppointment && !wantsAnswer(reading))) return undefined;
  const spans = facts.spans.filter(
    (span) => span.kind !== 'quantity' && !(isWord(span) && OF_QUOTES.test(span.text)),
  );
  const keyword = keywordOf(reading, { ...facts, spans });
  return intent(
    'query_saved_quotes',
    { keyword, vendorName: party.name },
    keyword ? `🧾 [${keyword}] 저장된 견적 조회 결과입니다.` : '🧾 저장된 견적 보관함 최신 목록입니다.',
  );
};
