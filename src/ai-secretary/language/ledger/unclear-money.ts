/** A sum that was told in words which say neither yes nor no about the money: a press tells, and nothing is guessed. */

import { isUntaxedCost, isWages } from '../../../books/documents/carry-over';
import { NO_SUPPLIER } from '../../../books/party/vendors';
import { hasProduct } from '../../../books/titles/priced-parts';
import { payeeIn } from '../../../books/titles/spending';
import type { Span } from '../../../korean/span';
import { wordsLeft } from '../../../korean/text';
import type { Verb, VerbSpan } from '../../../korean/verbs';
import { intent, type ParsedIntent } from '../../intent';
import { isWord, type Sense } from '../facts';
import { isAsking, type Reading } from '../reading';
import { asWork } from '../work-done';
import { methodOf } from './entry';
import { DOUBTS, IS_TO_DO, LENDS, SENDS_WORDS } from './refusals';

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
    sum !== undefined &&
    !others.length &&
    sum.value > 0 &&
    !sum.per &&
    sum.role !== 'discount' &&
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

/** What the words name besides the party, its day and the money. */
function thingIn({ text, facts }: Reading): string {
  const { spans, parties, amounts, days, times } = facts;
  const isOfMoney = (span: Span) =>
    isWord(span)
      ? ['paid', 'filler', 'credit', 'purchase'].includes(span.sense ?? '')
      : span.kind === 'vat' ||
        (span.kind === 'verb' &&
          ['pay', 'write', 'add', 'receive', 'finish'].includes((span as VerbSpan).verb));
  const left = wordsLeft(text, [...parties, ...amounts, ...days, ...times, ...spans.filter(isOfMoney)]);
  return (
    asWork(` ${left}`)
      // 주유소에서
      .replace(/(?<=\S{2})에서(?=\s|$)/g, '')
      .replace(/\s+/g, ' ')
      .replace(/[\s.!~]+$/, '')
      .trim()
  );
}

/** 하늘카페 50만원: has it come, or is it owed? 주유소에서 8만원 넣음: was it spent? */
export function askWhatMoney(reading: Reading): ParsedIntent | undefined {
  if (!mayBeMoney(reading)) return undefined;
  const { text, facts, party, today } = reading;
  const itemName = thingIn(reading);
  const paymentMethod = methodOf(text, facts);
  const [vatMode] = facts.vat;
  const entry = {
    date: facts.days[0]?.from ?? today,
    ...(itemName && { itemName }),
    ...(paymentMethod && { paymentMethod }),
    ...(vatMode && { vatMode }),
    amount: facts.amounts[0]!.value,
    autoExecute: false,
  };
  if (party.isCertain && !party.isSite && facts.parties.length === 1) {
    const isSales = reading.isVendor?.(party.name) !== true;
    const hasOpen = isSales ? reading.hasOpenSale?.(party.name) : reading.isOwed?.(party.name);
    const entryType = isSales ? 'sales' : 'purchase';
    return intent('create_ledger_entry', {
      ledgerEntry: { ...entry, entryType, vendorName: party.name, paymentStatus: 'unpaid' },
      missing: hasOpen ? 'payment' : 'status',
    });
  }
  const isIncome =
    facts.senses.has('debt') || facts.verbs.some(({ verb }) => verb === 'receive' || verb === 'sell');
  if (party.name || facts.parties.length || !itemName || isIncome || hasProduct(itemName)) return undefined;
  const usualMode = isWages(text) || isUntaxedCost(itemName) ? 'none' : 'inclusive';
  // 푸른환경 폐기물 처리비 35만원 카드결제, but 세차 is nobody.
  const payee = payeeIn(itemName);
  const isNamed = itemName.startsWith(`${payee} `);
  const isOwed = facts.senses.has('credit');
  // Nobody can be owed.
  if (isOwed && !isNamed) return undefined;
  const vendorName = isNamed ? payee : NO_SUPPLIER;
  const paymentStatus = isOwed ? 'unpaid' : 'paid';
  return intent('create_ledger_entry', {
    ledgerEntry: {
      ...entry,
      entryType: 'purchase',
      vendorName,
      vatMode: vatMode ?? usualMode,
      paymentStatus,
    },
    missing: 'cost',
  });
}
