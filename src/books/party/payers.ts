/**
 * Who may have sent money under a name. Banks write the firm's name with its owner's, "소담국수윤지혜", or only one of them, and cut
 * off what is too long: "주식회사하늘카".
 */
import { derived } from '../../core/data/derived';
import { state } from '../../core/state';
import { compactName } from '../../core/values/text';
import { isCalledLikePerson, isFullName, personAt } from '../../korean/names/residents';
import { FAMILY } from '../../korean/trade-words';
import { readClient } from './client-record';
import { readMemoTags } from './memo-tags';
import { firmOf, partyNames } from './vendors';

/** The owner and the contact on each client's card, without their titles: "윤지혜 실장". */
const peopleOnCards = derived(['cal_clients'], (): ReadonlyMap<string, readonly string[]> => {
  const people = new Map<string, string[]>();
  for (const card of state.clients) {
    if (card.is_deleted) continue;
    const { name, manager, memo } = readClient(card);
    const named = [manager, readMemoTags(memo).ceo ?? ''].map(
      (typed) => personAt(typed) || typed.split(' ')[0]!,
    );
    people.set(
      name,
      named.filter((person) => person.length > 2 && person !== name),
    );
  }
  return people;
});

/** Short firms are the beginning of too many words. */
const SHORTEST = 3;
const CUT_NAME = new RegExp(`^${FAMILY}[가-힣]?$`);

export function whoPayAs(written: string): string[] {
  const [name, isFirm] = [firmOf(written), firmOf(written) !== compactName(written)];
  if (name.length < SHORTEST) return [];
  return partyNames().filter((party) => {
    const firm = firmOf(party);
    const people = peopleOnCards().get(party) ?? [];
    const isPerson = (said: string) => people.includes(said) || isFullName(said) || isCalledLikePerson(said);
    if (people.includes(name) || (isFirm && firm.startsWith(name))) return true;
    if (firm.length < 2 || name === firm || /\s/.test(written.trim())) return false;
    if (name.endsWith(firm)) return isPerson(name.slice(0, -firm.length));
    const behind = name.startsWith(firm) ? name.slice(firm.length) : '';
    return isPerson(behind) || (firm.length >= SHORTEST && CUT_NAME.test(behind));
  });
}
