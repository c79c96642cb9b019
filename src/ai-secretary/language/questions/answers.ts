/** What answers a question, by the thing that is asked for. */
import { hasProduct } from '../../../books/titles/priced-parts';
import type { Span } from '../../../korean/span';
import { isProductOrSpecWord, isSupply } from '../../../korean/trade-words';
import { isOfMoney } from '../../../korean/verbs';
import { wordsFor } from '../../../korean/vocabulary';
import { intent, type ParsedIntent, sayOnly } from '../../intent';
import type { DocType, ScreenKey } from '../../types';
import { keywordOf } from '../events/which-event';
import { isWord } from '../facts';
import type { Reading } from '../reading';
import { askedDays, askedPeriod, isOpenToday, monthAround, monthAsked, type Rule, wantsAnswer } from './rule';
import { type Thing, thingNamed } from './things';

type Answer = (reading: Reading) => ParsedIntent | undefined;

export const VAT = /부가(?:가치)?세|[출입]\s?세액/;

// ---- the books

/** How a party stands today, or what it has bought and paid on earlier days. */
function standingOf(reading: Reading): ParsedIntent {
  const { name: vendorName } = reading.party;
  const others = reading.facts.parties.flatMap(({ name, isCertain }) =>
    isCertain && name !== vendorName ? name : [],
  );
  return intent('query_vendor', { vendorName, others, ...(!isOpenToday(reading) && askedDays(reading)) });
}

const COST = new RegExp(`^${wordsFor('ownBill', 'labour', 'wage', 'materialCost', 'outsourced')}`);
const isOneThing = (span: Span) =>
  isWord(span) && (COST.test(span.text) || isProductOrSpecWord(span.text) || isSupply(span.text));

/**
 * The sums of the whole firm, of this month where no days are named. They are of all together, and have no VAT in them: 이번 달 인건비
 * 얼마 나갔어, 간판 매출 얼마야.
 */
const sumsOfFirm: Answer = (reading) =>
  VAT.test(reading.text) || reading.facts.spans.some(isOneThing)
    ? undefined
    : intent('query_monthly_summary', askedPeriod(reading) ?? monthAround(reading.today));

// ---- windows and papers

export const screen =
  (modalKey: ScreenKey): Answer =>
  (reading) => {
    const month = monthAsked(reading);
    return intent('open_modal', { modalKey, vendorName: reading.party.name, ...(month && { month }) });
  };
const ledgerOf: Answer = (reading) => {
  const isPurchase = reading.isVendor?.(reading.party.name) === true || /매입처?\s?[원장]/.test(reading.rest);
  return screen(isPurchase ? 'purchase' : 'sales')(reading);
};

/** A paper is of one month. What a vendor has delivered stands in the ledger. */
const paper =
  (docType: DocType): Answer =>
  (reading) => {
    const { facts, party, isVendor } = reading;
    const month = monthAsked(reading);
    if (isVendor?.(party.name) || (facts.days.length && !month)) return ledgerOf(reading);
    const [sum] = facts.amounts;
    return intent('open_statement', {
      vendorName: party.name,
      docType,
      ...(month && { month }),
      ...(sum && { sum: sum.value }),
    });
  };

/** Words that say which quotes are meant, but stand in none. */
const OF_QUOTES =
  /^(?:견적|최근|지난번|저번|예전|마지막|(?:이?메일|카톡|문자)로|저장|보관|전체|모든|우리$|회사|목록|리스트|내역|현황|다시|있|없|총)/;

/** 하늘카페 견적, 최근 LED 간판 견적 찾아줘, 한빛상사 견적 언제 보냈지; but 내일 하늘카페 견적 and 5시에 하늘카페 견적 있어 are jobs. */
function quotes(reading: Reading): ParsedIntent | undefined {
  const { party, facts, today, isQuoteDraftRequest, isMessage } = reading;
  const isJob = reading.factsFor('ahead').days.some(({ from, to }) => from > today && from === to);
  // 하늘카페 타일 견적 120만원 얘기함 tells of one.
  const isTold = facts.amounts.length > 0 && !wantsAnswer(reading);
  const isVisit = facts.times.some(({ isRough }) => !isRough) || (isJob && !wantsAnswer(reading));
  if (isQuoteDraftRequest || isMessage || isTold || isVisit) return undefined;
  const spans = facts.spans.filter(
    (span) => span.kind !== 'quantity' && !(isWord(span) && OF_QUOTES.test(span.text)),
  );
  const keyword = keywordOf(reading, { ...facts, spans });
  return intent('query_saved_quotes', { keyword, vendorName: party.name });
}

/** 세금계산서 안 끊은 거 있어?, 12월분 계산서 발행할 거, 하늘카페 세금계산서 발행해줘, 매입 계산서 못 받은 거 알려줘, 현금영수증 발행했어 */
export function readInvoice(reading: Reading): ParsedIntent {
  const { text, party, isVendor } = reading;
  const isPurchase = /받/.test(text) || isVendor?.(party.name) === true;
  const month = monthAsked(reading);
  if (
    !isPurchase &&
    /[안못]\s?[끊한했발보]|미발행|(?:발행|발급)할|끊을|계산서.*(?:발행|발급|끊어)\s?(?:해\s?)?(?:줘|주|라)/.test(
      text,
    )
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

/** 잔금 보내달라고 말해줘, 돈 달라고 문자 써줘: the share centre has such texts ready. */
export const ASKS_FOR_MONEY = new RegExp(
  String.raw`(?:${wordsFor('transfer', 'rest', 'owed')}|정산|대금|돈|[\d백천만]원).*(?:달라|주시?라|하라|내라|갚으라)고\s?(?:좀\s?)?(?:(?:써|적|작성|보내|전해|말|얘기|연락|문자|카톡|독촉)|해(?:\s?[줘라봐])?[.!~]*$)`,
);

export const shareCentre = ({ party }: Pick<Reading, 'party'>) =>
  intent('kakao_center', { vendorName: party.name });

// ---- by name

const standingOr =
  (ofFirm: Answer): Answer =>
  (reading) =>
    reading.party.name ? standingOf(reading) : ofFirm(reading);

/** 받을 돈 전부, 미수금 있는 곳 다 알려줘 */
const ASKS_FOR_ALL =
  /(?<![가-힣])(?:전부|모두|전체|싹\s?다?|다(?=\s(?:알려|보여|뽑아|불러)|[.!?~]*$))(?![가-힣])/;

const allIn = ({ text }: Reading) => ASKS_FOR_ALL.test(text) && { isAll: true };

/** Nothing where a rule for longer sentences knows better. */
const ANSWERS: Readonly<Record<Thing, Answer>> = {
  ledgerSheet: (reading) => (reading.party.name ? paper('ledger_detail')(reading) : ledgerOf(reading)),
  ledger: ledgerOf,
  // `schedule` tells of them.
  jobs: () => undefined,
  ledgerOfSide: ledgerOf,
  owed: standingOr((reading) =>
    isOpenToday(reading)
      ? intent('query_top_unpaid', {
          isOldestFirst: /오래|묵은/.test(reading.text),
          ...allIn(reading),
        })
      : sumsOfFirm(reading),
  ),
  payable: standingOr((reading) => intent('query_top_unpaid', { isPayable: true, ...allIn(reading) })),
  sums: standingOr(sumsOfFirm),
  profit: standingOr(
    (reading) =>
      sumsOfFirm(reading) ??
      sayOnly('💎 어느 현장의 이익인가요? "하늘카페 이익 얼마야"처럼 이름과 함께 말씀해 주세요.'),
  ),
  message: shareCentre,
  statement: paper('consolidated_statement'),
  bill: paper('payment_request'),
  ledgerAndStatement: paper('combined_ledger_statement'),
  quotes,
  invoices: readInvoice,
  // 하늘카페 배너 얼마야 asks for its price, and 아크릴 얼마야 for that of no party's. 하늘카페 배너값 받았나 is about his money.
  standing(reading) {
    const { text, rest, party, facts } = reading;
    const asksForPayment = facts.verbs.some((verb) => isOfMoney(verb) && verb.mood === 'question');
    const isPrice = hasProduct(rest) && !facts.amounts.length && !asksForPayment;
    const isMeant = text === party.said || (party.isNamed && !isPrice);
    return party.name && isMeant ? standingOf(reading) : undefined;
  },
};

/** 오늘 할 일, 미수금 제일 많은 데, 이번 달 수금액 얼마야 */
export const askedByName: Rule = (reading) => {
  const { text, rest, party, facts } = reading;
  const found = text === party.said ? { thing: 'standing' as const, isAlone: true } : thingNamed(rest);
  if (!found || reading.isAnalyticalOrCreative) return undefined;
  // 하늘카페 매출, 12월 매출, where 하늘카페 입금 and "12월에 외상값 30 들어왔어" tell of money.
  const last = facts.verbs.at(-1);
  const namesPayment = party.name !== '' && last?.mood === 'noun' && isOfMoney(last);
  const isTold =
    last?.end === text.length &&
    !last.isNegated &&
    (namesPayment || last.mood === 'done' || last.mood === 'coming');
  const isTopic =
    found.isAlone ||
    found.thing === 'quotes' ||
    party.name !== '' ||
    facts.days.length > 0 ||
    last?.mood === 'order';
  return (wantsAnswer(reading) || (isTopic && !isTold)) && ANSWERS[found.thing](reading);
};
