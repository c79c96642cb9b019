import { findVat } from '../../korean/money/vat';
import { findParties } from '../../korean/names/parties';
import { wordsLeft } from '../../korean/text';
import type { OcrParsedDocument, ReadingContext } from './document';
import { knownNames } from './known-vendors';

const TRADE_WORD = /(?<![가-힣])(?:외상\s?)?(?:매입|구매|구입|지출)(?:함|했음|완료)?(?![가-힣])/g;

/**
 * A line such as "가나자재 아크릴 2장 30,000원 매입" has no labels: a known party is one of its words, and what is left
 * are the goods, which it returns.
 */
export function readPastedLine(doc: OcrParsedDocument, line: string, context: ReadingContext): string {
  // 김영희(신대방) stays as it is written: whose it is, the user says.
  const parties = findParties(line, knownNames(context)).filter(
    ({ isCertain, written }) => isCertain || written,
  );
  const [party] = parties;
  if (party && !doc.vendorName) {
    doc.vendorName = party.written ?? party.name;
    doc.isPartyInDoubt = parties.length > 1;
  }
  return wordsLeft(line, [...parties.slice(0, 1), ...findVat(line)])
    .replace(TRADE_WORD, ' ')
    .trim();
}
