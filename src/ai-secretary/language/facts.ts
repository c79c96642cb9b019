/** What a sentence names: every word of it is a fact, a word of the books or the calendar, or left over. */
import { isSaidTwice, namesThing } from '../../books/titles/priced-parts';
import { findCustomers } from '../../books/titles/title-client';
import { type DaySpan, findDays } from '../../korean/days';
import { lengthsIn } from '../../korean/lengths';
import type { Looking } from '../../korean/looking';
import type { Amount } from '../../korean/money/amounts';
import type { VatMode } from '../../korean/money/vat';
import type { PartyNames, PartySpan } from '../../korean/names/parties';
import { ownVerbs, verbsInNames } from '../../korean/own-verbs';
import type { Quantity } from '../../korean/quantities';
import { readText } from '../../korean/read';
import { type Span, withoutOverlaps } from '../../korean/span';
import { UNDERSTOOD, withoutSpans } from '../../korean/text';
import { findTimes, type TimeSpan } from '../../korean/times';
import { isSupply } from '../../korean/trade-words';
import type { VerbSpan } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';

/** Words with a meaning of their own in an order for the books or the calendar. The first that fits holds. */
const SENSES = {
  sale: '매출 외상매출 출고 판매',
  purchase: '매입 외상매입 입고 사입 구매 구입 썼어 썼음 썼다 썼네 씀',
  debt: `${wordsFor('owed', 'rest')} 미수잔액 밀린 밀린거 밀린것 밀린돈`,
  payable: wordsFor('owedByUs'),
  credit: wordsFor('credit'),
  advance: `${wordsFor('advanceIn')} 선입`,
  advanceOut: wordsFor('advanceOut'),
  part: wordsFor('deposit'),
  /** The one before it isn't meant: 하늘카페 말고 한빛상사. */
  instead: '말고 아니라 아니고',
  just: '방금 아까 금방 방금거 방금꺼 방금것 아까거 아까꺼 아까것',
  all: '전액 전부 모두 다 전체 싹 몽땅',
  book: '장부 거래내역 거내내역 거래장부 매출장부 매입장부 매출내역 매입내역 원장 거래원장 매출원장 매입원장 전기이월 이월미수 이월미수금 이월잔액 기초잔액',
  calendar: '달력 캘린더 일정 일정표 스케줄',
  /** A part of a sum that isn't named: 일부 입금. */
  partial: '반값 부분 일부 분할 분납 할부 반 반만 절반 절반만',
  /** Something that stands in the books already isn't as it should be. */
  mistake: '잘못 틀렸어 틀렸네 중복 중복으로',
  /** What a job has besides its day. */
  field: '제목 금액 가격 시간 날짜 이름',
  /** 송금 20만원 왔어. Whatever its ending: 왔대, 왔다던데. */
  came: '옴',
  paid: `${wordsFor('receiveAll', 'cash')} 어음 수표 자기앞수표 당좌수표 카드 법인카드 체크카드 신용카드 법카 통장 계좌 계좌이체`,
  paper: '견적 견적서 계산서 세금계산서 명세서 명세표 거래명세서 거래명세표 청구서 영수증 메모 포스트잇',
  question: '왜',
  filler:
    '에 좀 와서 가서 들러서 아직 바로 먼저 그냥 해서 다해서 합쳐서 님 사장님 대표님 사모님 여사님 고객님 돈 돈은 돈을 돈이 대금 값 값을 값으로 어치 짜리 씩 꺼 거 건 것 각 만 중 중에 중에서 나머지 \\* x × 부탁해 부탁해요 부탁드려요',
} as const;
export type Sense = keyof typeof SENSES | 'onCalendar' | 'offCalendar' | 'order';

/** Whoever uses one of these speaks of what is owed, sold, bought or paid. */
export const OF_BOOKS: readonly Sense[] = [
  ...(['sale', 'purchase', 'debt', 'payable', 'credit', 'advance', 'advanceOut', 'part', 'book'] as const),
];

/** Several words with one meaning. They are read before the verbs in them. */
const PHRASES: readonly [Sense, RegExp][] = [
  // But 짜장면 네 그릇
  ['filler', /^(?:네|응)(?=[\s,.!~]|$)/g],
  // 33만원이 두 개 들어가 있네, 두 번 적혔어
  ['mistake', /(?:두|2)\s?[번개건]\s?(?:들어가|적[혀혔었]|올라가|입력|등록|중복)\S*(?:\s있\S*)?/g],
  // 다는 아니고 일부만: nobody else is meant.
  ['partial', /(?<![가-힣])(?:다|전부|모두|전액)[는은]?\s아니고/g],
  ['debt', /(?<![가-힣])받을\s?(?:돈(?=[이은]?(?:\s|$))|[거것게](?=\s?(?:있|남|\d)))/g],
  [
    'debt',
    /(?<![가-힣]|계산서를?\s|명세[서표]를?\s|영수증을?\s)(?:아직\s)?못\s?받은\s?(?:돈|거|것|게)(?=[이은]?(?:\s|$))/g,
  ],
  ['payable', /(?<![가-힣])줄\s?돈(?=[이은]?(?:\s|$))/g],
  [
    'book',
    /(?<![가-힣])(?:(?:거래|거내|매출)\s내역|(?:거래|거내|매출|매입)\s(?:장부|원장))(?:에서|에다가?|에만?|[을를은도의])?(?![가-힣])/g,
  ],
  // 본드 3만원 달아놨어: and a sign that hangs is to be paid as well.
  ['credit', /(?<=[원만천]\s|외상(?:으로)?\s|장부에\s)달아\s?(?:놨|놓[았고]|뒀)\S*(?:\s왔\S*)?/g],
  [
    'offCalendar',
    /(?:달력|캘린더|일정)\s*에?(?:는|도)?\s*(?:일정\s*(?:으로)?\s*)?(?:(?:등록|표시|추가)\s*하|넣|올리)지\s*말(?:고|아)?/g,
  ],
  ['onCalendar', /달력\s*에?도?\s*(?:함께|같이)?\s*(?:표시|넣어|등록|올려)(?:해서|하고|해|서)?(?=\s)/g],
];
/** Whatever hangs on them: 어디부터, 몇시에, 뭐하기로. 언제나 asks nothing. */
const ASKED = /^(?:(?:어디|언제|누구|얼마|뭐)(?!나|든|전)|누가|무슨|무엇|뭘|어느|어떤|어떻|어때|어떨|몇)/;
/** An order of which only the ending is known: 번역해줘, 청구해줘. */
const ORDER = /(?:줘요?|주세요|주십시오|주시겠어요|줄래요?|하세요|바랍니다|부탁드립니다)$/;

const PARTICLE =
  '(?:에서만|에서|에만|에다가?|에도|에|으로만|으로|로만|로|을|를|은|는|이|가|도|만|의|과|와|랑|이랑|이야|이에요|예요|입니다|임)?';
const PATTERNS = (Object.entries(SENSES) as [Sense, string][]).map(
  ([sense, words]) =>
    [
      sense,
      // 거의 is no 거 with a particle.
      new RegExp(`^(?:${words.replaceAll(' ', '|')})${sense === 'filler' ? '' : PARTICLE}$`),
    ] as const,
);
const knownSense = (word: string): Sense | undefined =>
  PATTERNS.find(([, pattern]) => pattern.test(word))?.[0];
const senseOf = (word: string): Sense | undefined =>
  knownSense(word) ??
  (/^왔(?!다\s?갔)/.test(word) ? 'came' : undefined) ??
  (ASKED.test(word) ? 'question' : ORDER.test(word) ? 'order' : undefined);

export interface Word extends Span<'word'> {
  text: string;
  sense?: Sense | undefined;
}
export const isWord = (span: Span): span is Word => span.kind === 'word';
/** A word that no reader and no table knows: goods, somebody new, or anything else. */
export const isUnread = (span: Span | undefined): span is Word =>
  span !== undefined && isWord(span) && !span.sense;
export const isVerb = (span: Span): span is VerbSpan => span.kind === 'verb';

export interface Facts {
  parties: PartySpan[];
  days: readonly DaySpan[];
  times: readonly TimeSpan[];
  amounts: Amount[];
  vat: VatMode[];
  quantities: Quantity[];
  verbs: VerbSpan[];
  /** Also of the words in an amount's label and in a verb: the 미수금 of "미수금 30만원", the 입고 of 입고했어. */
  senses: ReadonlySet<Sense>;
  /** All that was found, and the words between, in the order of the text. */
  spans: (Span | Word)[];
}

export const hasSense = ({ senses }: Facts, ...wanted: readonly Sense[]) =>
  wanted.some((sense) => senses.has(sense));

const WORDS = new RegExp(`[^\\s${UNDERSTOOD}]+`, 'g');
const MARKS_AROUND = /^[,.!?~"'“”‘’()[\]:;/|·-]+|[,.!?~"'“”‘’()[\]:;/|·-]+$/g;
const wordsIn = (text: string, pattern: RegExp, sense?: Sense): Word[] =>
  Array.from(text.matchAll(pattern), ({ 0: said, index }) => {
    const word = said.replace(MARKS_AROUND, '');
    const start = index + said.indexOf(word);
    const end = start + word.length;
    return { kind: 'word' as const, start, end, text: word, sense: sense ?? senseOf(word) };
  }).filter((word) => word.text);

/** 매입 장부 names both the ledger and its side. */
const sensesOf = ({ text, sense }: Word): (Sense | undefined)[] => {
  const side = text.startsWith('매입') ? 'purchase' : text.startsWith('매출') ? 'sale' : undefined;
  return sense === 'book' ? [sense, side] : [sense];
};

interface Known {
  today: string;
  parties: PartyNames;
  looking?: Looking | undefined;
}

export function readFacts(text: string, { today, parties: names, looking }: Known): Facts {
  // 김영희(신대방) is a party's name, whosever it is: that is asked once the order is read.
  const found = findCustomers(text, names).map((party) =>
    party.written ? { ...party, isCertain: true } : party,
  );
  const certain = found.filter(({ isCertain }) => isCertain);
  const spans: Span[] = [...certain];
  const add = <S extends Span>(more: readonly S[]): readonly S[] => {
    spans.push(...more);
    return more;
  };
  const rest = () => withoutSpans(text, spans);
  // The 3일 of "일당 25만원 3일" counts what is paid for.
  const worked = add(
    lengthsIn(text).map((span): Quantity => ({ ...span, kind: 'quantity', unit: '일', measure: '일' })),
  );
  const days = add(findDays(rest(), { today, looking }));
  const phrases = add(PHRASES.flatMap(([sense, pattern]) => wordsIn(rest(), pattern, sense)));
  const times = add(findTimes(rest()));
  const mayBeNamed = rest();
  const verbs = ownVerbs(mayBeNamed);
  // 금 매입 배너: no purchase
  const inNames = verbsInNames(mayBeNamed);
  const read = add(readText(rest()));
  const isFree = (span: Span) => !spans.some(({ start, end }) => span.start < end && span.end > start);
  add(verbs.filter(isFree));
  // 바로 and 모두 have a meaning of their own, whoever is called 바로인쇄.
  const parts = add(found.filter((party) => isFree(party) && !knownSense(party.part ?? '')));
  const isThing = (word: string) => namesThing(word) || isSupply(word);
  // 명세서 봉투, 영수증 이벤트 배너, 달력 납품
  const isPaperOfGoods = ({ text: word, end }: Word) => {
    const [next = '', other = ''] = text.slice(end).trim().split(/\s+/, 2);
    if (word === '달력') return /^(?:납품|배달|제작)/.test(next);
    return /^(?:거래)?명세서|^청구서|^영수증/.test(word) && [next, other].some(isThing);
  };
  const words = wordsIn(rest(), WORDS).map((word) =>
    // 시트 22만원 끝내고 왔어: nothing has come.
    (word.sense === 'came' && /[가-힣]고\s$/.test(text.slice(0, word.start))) ||
    isPaperOfGoods(word) ||
    inNames.some(({ start, end }) => word.start < end && word.end > start)
      ? { ...word, sense: undefined }
      : word,
  );
  const amounts = read.filter((span) => span.kind === 'amount');
  // The price of one is repeated in the sum of all, which counts: 일당 25만원 2일 50만원.
  const isSummedUp = isSaidTwice(text, [...read, ...worked], amounts);
  const vats = read.filter((span) => span.kind === 'vat');
  // 현수막 금요일 출고: on a day to come that is a plan, and no sale yet.
  const isPlanned = days.some(({ from }) => from > today);
  const isOfBooks = (word: string) => !(isPlanned && /^(?:출고|판매|입고|구매)/.test(word));
  const labels = [...amounts, ...verbs].flatMap(({ start, end }) =>
    (text.slice(start, end).match(/[가-힣]+/g) ?? []).filter(isOfBooks).map(knownSense),
  );
  return {
    parties: [...certain, ...parts].sort((a, b) => a.start - b.start),
    days,
    times,
    amounts: isSummedUp ? amounts.filter(({ per }) => !per) : amounts,
    vat: vats.map(({ mode }) => mode),
    quantities: [...worked, ...read.filter((span) => span.kind === 'quantity')],
    // 부가세 빼고 takes nothing back.
    verbs: verbs.filter((verb) => !vats.some(({ start, end }) => verb.start < end && verb.end > start)),
    senses: new Set(
      [...[...phrases, ...words].flatMap(sensesOf), ...labels].filter((sense) => sense !== undefined),
    ),
    spans: withoutOverlaps([...spans, ...words]),
  };
}
