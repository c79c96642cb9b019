/**
 * A note, as people type it into the calendar: "옥상방수 이정호 170만". What its money is, the reader of titles says, so that the
 * same words give the same entry wherever they are typed. Whole sentences are read by the rules for the ledger.
 */

import { type MoneyOption, moneyOptions, readMoney } from '../../books/titles/money';
import { namesGoods } from '../../books/titles/priced-parts';
import type { PricedTitle } from '../../books/titles/smart-title';
import { withoutNames } from '../../books/titles/title-client';
import type { Span } from '../../korean/span';
import { collapseSpaces, wordsLeft } from '../../korean/text';
import type { Verb, VerbSpan } from '../../korean/verbs';
import { intent, type ParsedIntent } from '../intent';
import type { AiLedgerSpec, EntryType } from '../types';
import { newEventOf } from './events/new-event';
import { ASKS, TELLS } from './events/titled-job';
import { isWord, type Sense } from './facts';
import { methodOf } from './ledger/entry';
import { goodsOf } from './ledger/goods';
import { DOUBTS, IS_TO_DO, LENDS, SENDS_WORDS } from './ledger/refusals';
import { isAsking, type Reading } from './reading';

const OTHER_SENSES: readonly Sense[] = [
  'instead',
  'mistake',
  'question',
  'order',
  'paper',
  'calendar',
  'partial',
];
const OTHER_VERBS: readonly Verb[] = [
  'refund',
  'discount',
  'cancel',
  'correct',
  'move',
  'show',
  'send',
  'remember',
];
/** 달라고 해, 떼였어, 두번 들어가있네, 받은 줄 알았는데: told of money, and nothing that was done with it */
const REPORTED =
  /(?<![가-힣])(?:아직|안|못)\s|[라다냐자]고(?:\s|$)|달래|떼[였이]|줄\s?알|기로\s?[했함]|있[네더]|(?<![가-힣])(?:두|세)\s?번/;

/** It may be about money that has moved, is owed or was spent. */
function mayBeMoney(reading: Reading): boolean {
  const { text, today, seesMoney } = reading;
  const { verbs, senses, amounts, days } = reading.facts;
  const [sum, ...others] = amounts;
  return (
    seesMoney !== false &&
    // 하늘카페 간판 62
    (sum ? !others.length && sum.value > 0 && !sum.per && sum.role !== 'discount' : isNote(reading)) &&
    days.every(({ from, to }) => from === to && to <= today) &&
    !isAsking(reading) &&
    !OTHER_SENSES.some((sense) => senses.has(sense)) &&
    !verbs.some(
      ({ verb, mood, isNegated }) =>
        isNegated || mood === 'coming' || mood === 'condition' || OTHER_VERBS.includes(verb),
    ) &&
    ![DOUBTS, LENDS, IS_TO_DO, SENDS_WORDS, REPORTED].some((pattern) => pattern.test(text))
  );
}

/** As it would be noted, and no sentence that tells or orders: 받음, 입금, 완료, but not 받았어. */
const isNote = ({ text, facts, isAgreed }: Reading) =>
  !isAgreed &&
  !TELLS.test(text) &&
  !ASKS.test(text) &&
  !/[있없][어다음네]\S*$/.test(text) &&
  !['book', 'calendar'].some((sense) => facts.senses.has(sense as Sense)) &&
  facts.verbs.every(
    ({ verb, mood }) => verb !== 'add' && (mood === 'noun' || mood === 'done' || mood === 'modifier'),
  );

export const ENTRY_TYPES: Record<MoneyOption['kind'], EntryType> = {
  billed: 'sales',
  offered: 'sales',
  paid: 'sales',
  carried: 'sales',
  received: 'collection',
  repaid: 'payment',
  spent: 'purchase',
};

const booksAs = (found: ParsedIntent | undefined) =>
  found?.action === 'create_ledger_entry' && !found.params.missing && !found.params.options
    ? found.params.ledgerEntry.entryType
    : undefined;

/** Whether the order makes the claim that this option says. */
function isSameClaim(found: ParsedIntent, { kind, sum, party }: MoneyOption): boolean {
  const claim =
    found.action === 'create_event'
      ? found.params
      : found.action === 'create_ledger_entry'
        ? found.params.ledgerEntry
        : {};
  const { amount, paymentStatus, vendorName = '' } = claim as Partial<AiLedgerSpec>;
  return (
    ENTRY_TYPES[kind] === 'sales' &&
    amount === sum &&
    (paymentStatus === 'paid') === (kind === 'paid') &&
    [party, ''].includes(vendorName)
  );
}

/** 장부에, 등록해줘: the order to write it down, which no title has. */
const isOrderToBook = (span: Span) =>
  (span.kind === 'verb' && ['add', 'handle'].includes((span as VerbSpan).verb)) ||
  (isWord(span) && span.sense === 'book' && /장부|내역|원장/.test(span.text));
const asTitle = ({ text, facts }: Reading) =>
  collapseSpaces(wordsLeft(text, facts.spans.filter(isOrderToBook)));

/** Only the user knows what the money is. `vendorName` is whoever the words may name, known or not. */
export function askWhatMoney(reading: Reading, vendorName = '', options = optionsFor(reading, vendorName)) {
  const { text, facts, today } = reading;
  const paymentMethod = methodOf(text, facts);
  const goods = goodsOf(text, facts);
  return intent('create_ledger_entry', {
    ledgerEntry: {
      date: facts.days[0]?.from ?? today,
      itemName: collapseSpaces(
        (goods.name || goods.unread.join(' ')).replace(vendorName || options[0]!.party, ''),
      ),
      ...(facts.senses.has('credit') && { paymentStatus: 'unpaid' }),
      ...(paymentMethod && { paymentMethod }),
    },
    options,
  });
}

function optionsFor(reading: Reading, vendorName: string): MoneyOption[] {
  const client = reading.parties.includes(vendorName) ? vendorName : '';
  return moneyOptions(asTitle(reading), client).map((option) =>
    option.party || option.kind === 'spent' ? option : { ...option, party: vendorName },
  );
}

/** "하늘카페 30만원" and "하얀나비 간판 30만원 현금": for what, or for whom, only the user knows. */
const readPrice = (reading: Reading, price: PricedTitle) =>
  isNote(reading) && !price.isNewVendor && namesGoods(withoutNames(reading.text))
    ? newEventOf(reading, price)
    : askWhatMoney(reading);

/** What a note's money is, or a question about it. */
export function readNote(reading: Reading): ParsedIntent | undefined {
  if (!mayBeMoney(reading)) return undefined;
  const { price, options } = readMoney(reading.text);
  if (price) return readPrice(reading, price);
  return options[0] && askWhatMoney(reading, '', options);
}

/** Told with its verb, the rules for sentences know better who has paid whom. */
const isTold = ({ facts }: Reading) =>
  facts.verbs.some(({ verb }) => ['pay', 'buy', 'receive', 'refund'].includes(verb));

/**
 * What the rules for sentences have made of a note, unless its words say something else: "용달비 4만원 하늘카페" is no claim, and
 * "아크릴 4개 @ 15,000" no purchase from 아크릴.
 */
export function asNoted(reading: Reading, found: ParsedIntent): ParsedIntent {
  const type = booksAs(found);
  const isClaim = (found.action === 'create_event' && found.params.amount) || type === 'sales';
  // For several parties, each has to be told by itself.
  const isRefused = found.action === 'none' && reading.facts.parties.length < 2;
  if (!(isClaim || isRefused || type) || reading.seesMoney === false || !isNote(reading)) return found;
  const { price, options } = readMoney(reading.text);
  if (price) return isClaim || isTold(reading) ? found : readPrice(reading, price);
  const [likeliest] = options;
  if (!likeliest || (type && !isClaim)) return found;
  // A payment of open money is told as one.
  const isSame = isClaim && (ENTRY_TYPES[likeliest.kind] === 'collection' || isSameClaim(found, likeliest));
  return isSame ? found : askWhatMoney(reading, '', options);
}
