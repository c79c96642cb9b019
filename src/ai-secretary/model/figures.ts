/** Sums of the books in a model's words: what the books don't hold is said to be the model's own. */
import { computePartyCurrentUnpaid, getPartyLedger } from '../../books/rules/ledger/ledgers';
import { formatWon } from '../../core/values/money';
import { findAmounts } from '../../korean/money/amounts';
import { findParties } from '../../korean/names/parties';
import { canAccessFinanceForAi } from '../money/rights';

/**
 * Only sentences with one of these words are checked. Sums in other sentences, such as a suggested
 * price, pass without a note.
 */
const IS_OF_BOOKS = /미수|미지급|외상|잔액|잔금|받을\s?돈|줄\s?돈|매출|매입|수금|입금/;
const LEAST = 1000;

/** `known` is all that the model was told. */
export function noteOnFigures(words: string, known: string, parties: readonly string[]): string {
  // Commas go, so that 1,500,000 in the context matches the value 1500000.
  const told = known.replaceAll(',', '');
  // The sum must stand alone as a number: 500000 isn't found inside 1500000, because a digit comes
  // before it.
  const isTold = (sum: number) => new RegExp(`(?<!\\d)${sum}(?!\\d)`).test(told);
  const invented = words
    .split(/(?<=[.!?])\s+|\n+/)
    .filter((sentence) => IS_OF_BOOKS.test(sentence))
    .map((sentence) => ({
      sentence,
      sums: findAmounts(sentence).flatMap(({ value }) => (value < LEAST || isTold(value) ? [] : [value])),
    }))
    .filter(({ sums }) => sums.length);
  if (!invented.length) return '';
  // A sum repeated in several sentences is named once.
  const sums = [...new Set(invented.flatMap((each) => each.sums))].map(formatWon).join(', ');
  const named = invented.flatMap(({ sentence }) => findParties(sentence, parties));
  // Uncertain name matches are dropped, so no balance is given for a party that may not be meant.
  // The balance also needs the finance right and a sales ledger with rows.
  const names = new Set(named.flatMap(({ name, isCertain }) => (isCertain ? [name] : [])));
  const balances = [...names]
    .filter((name) => canAccessFinanceForAi() && getPartyLedger(name, true).length)
    .map((name) => ` 장부의 [${name}] 미수잔액은 ${formatWon(computePartyCurrentUnpaid(name, true))}입니다.`);
  return `⚠️ ${sums}은 장부에 있는 금액이 아니라 AI가 적은 금액입니다.${balances.join('')}`;
}
