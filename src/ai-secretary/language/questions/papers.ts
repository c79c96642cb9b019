/** The statements, the ledger and the saved quotes of a party. */

import { collapseSpaces } from '../../../korean/text';
import { intent } from '../../intent';
import type { DocType } from '../../types';
import { isToDo } from '../events/titled-job';
import { PRINTS_AGAIN } from '../reading';
import { anyOf, replaceBySpaces } from '../words';
import { askedMonth, isThisMonth } from './asked-days';
import type { Rule } from './rule';

export const SALES_LEDGER = '📒 매출 · 미수 거래처 원장을 열어드립니다.';
export const PURCHASE_LEDGER = '📦 매입 · 미지급 거래처 원장을 열어드립니다.';

function docTypeOf(text: string): DocType {
  if (text.includes('청구서')) return 'payment_request';
  const [isLedger, isStatement] = [text.includes('원장'), text.includes('명세')];
  if (isLedger === isStatement) return 'combined_ledger_statement';
  return isLedger ? 'ledger_detail' : 'consolidated_statement';
}

const PRINTS = anyOf('띄워, 보여, 열어, 뽑아, 출력, pdf, 인쇄, 미리보기', 'i');
const PAPERS = anyOf('거래명세, 명세표, 명세서, 청구서, 원장');
/** 하늘카페 명세서, 하늘카페 청구서 보내줘: it is sent from its window. */
const WANTS_PAPER = /(?:거래명세|명세표|명세서|청구서)(?:\s*(?:좀\s*)?보내\s*(?:줘|주|라)\S*)?[.!~]*$/;
/** 하늘카페 청구서 만들어줘. With a sum it is a new sale, that isn't in the books yet. */
const MAKES_PAPER =
  /(?<!견적\s?)(?:거래명세서?|명세표|명세서|청구서)[를을]?\s*(?:좀\s*)?(?:만들어|작성|발행|끊어|떼어?)\s?(?:해\s?)?(?:줘|주|라)\S*$/;

/** The papers are those of sales. */
export const partyDocument: Rule = (reading) => {
  const { text, rest, party, isVendor } = reading;
  if (!party.name || isVendor?.(party.name) || !PAPERS.test(text)) return undefined;
  const isMade = MAKES_PAPER.test(text) && !reading.facts.amounts.length;
  if (!isMade && !PRINTS.test(text) && !WANTS_PAPER.test(text) && !WANTS_PAPER.test(rest.trim()))
    return undefined;
  const month = askedMonth(reading);
  const isPast = !isThisMonth(reading);
  if (!month) return undefined;
  const sum = reading.facts.amounts[0]?.value;
  return intent(
    'open_statement',
    { vendorName: party.name, docType: docTypeOf(text), ...(isPast && { month }), ...(sum && { sum }) },
    `🧾 [${party.name}] ${isPast ? `${Number(month.slice(5))}월 ` : ''}문서를 바로 열어드립니다.`,
  );
};

/** In the ledger, where every month stands. */
export const partyLedger: Rule = ({ text, rest, party: { name }, isVendor }) =>
  Boolean(name) &&
  (/(?:원장|장부|(?<!견적서?\s*)내역)(?:\s*좀)?[.!?]*$/.test(text) ||
    /^(?:세금\s*)?계산서[은는]?[.!?]*$/.test(rest.trim()) ||
    (anyOf('거래명세, 명세표, 명세서, 청구서, 원장, 거래 내역, 장부').test(text) && PRINTS.test(text))) &&
  (isVendor?.(name)
    ? intent('open_modal', { modalKey: 'purchase', vendorName: name }, PURCHASE_LEDGER)
    : intent('open_modal', { modalKey: 'sales', vendorName: name }, SALES_LEDGER));

const NOT_SAVED_QUOTES = anyOf(
  '열어, 작성, 창 열, 만들, 써줘, 뽑아, 짜줘, 초안, 대신, 일정, 스케줄, 달력, 캘린더, 잡아, 등록, 추가, 넣어, 올려, 포스트잇, 메모',
);
const ASKS_FOR_QUOTES = anyOf(
  '목록, 리스트, 보관함, 저장된, 저장한, 최근, 조회, 찾아, 보여, 알려, 내역, 현황, 확인, 있어, 있나, 뭐야',
);
const QUOTE_QUESTION = new RegExp(
  `(?:${
    anyOf(
      '최근, 저장된, 저장한, 보관함, 보관된, 전체, 모든, 우리, 회사, 견적서, 견적, 목록, 리스트, 내역, 현황, 알려줘, 알려, 보여줘, ' +
        '보여, 조회해줘, 조회, 찾아줘, 찾아, 있어, 있나, 뭐야, 확인, 해줘, 보내줘, 보낸거, 보낸, 언제, 보냈지, 보냈어, 보냈나, 얼마였지, 얼마',
    ).source
  }|(?<=^|\\s)(?:[좀다]|(?:몇|\\d+)\\s*[개건장])(?=\\s|$))[.?!]*\\s*`,
  'g',
);

export const savedQuotes: Rule = (reading) => {
  const { party, isQuoteDraftRequest, isExplicitScheduleCreate, isAnalyticalOrCreative } = reading;
  const text = reading.text.replace(PRINTS_AGAIN, '보여줘');
  if (!text.includes('견적') || isQuoteDraftRequest || isExplicitScheduleCreate || isAnalyticalOrCreative)
    return undefined;
  // 내일 3시 하늘카페 견적: he is to go there.
  const { days, times } = reading.factsFor('ahead');
  const isAppointment =
    days.some(({ from, isRough }) => from > reading.today && !isRough) || times.length > 0;
  if (
    (isAppointment && !ASKS_FOR_QUOTES.test(text)) ||
    isToDo(reading) ||
    NOT_SAVED_QUOTES.test(text) ||
    !(ASKS_FOR_QUOTES.test(text) || text.length <= 18)
  )
    return undefined;
  // 우리 is a word of the question, but not that of 우리약국.
  const [before = '', ...after] = party.said ? text.split(party.said) : [text];
  const asked = [before, after.join(' ')].map((part) => replaceBySpaces(part, QUOTE_QUESTION));
  const words = collapseSpaces(asked.join(` ${party.isCertain ? party.name : party.said} `));
  return intent(
    'query_saved_quotes',
    { keyword: words || party.name, vendorName: party.name },
    words ? `🧾 [${words}] 저장된 견적 조회 결과입니다.` : '🧾 저장된 견적 보관함 최신 목록입니다.',
  );
};
