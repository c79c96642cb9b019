/** Completes a party's name after an "@" in the command. */
import { getKoreanChosung } from '../../core/values/hangul';

const MOST = 12;
/** The "@" begins a word, and the caret stands at the end of it. */
const MENTION = /(^|\s)@([^\s@]*)$/;

/** The parties whose name or initial consonants contain what follows the "@"; none when there is no "@". */
export function suggestParties(beforeCaret: string, parties: readonly string[]): readonly string[] {
  const query = MENTION.exec(beforeCaret)?.[2]?.toLowerCase();
  if (query === undefined) return [];
  const found: string[] = [];
  for (const name of parties) {
    const isMatch =
      name.toLowerCase().includes(query) || getKoreanChosung(name).toLowerCase().includes(query);
    if (isMatch && found.push(name) === MOST) break;
  }
  return found;
}

/** The text before the caret with the name in the place of the "@" and what follows it. */
export const completeParty = (beforeCaret: string, name: string) =>
  beforeCaret.replace(MENTION, (_, blank: string) => `${blank}${name} `);
