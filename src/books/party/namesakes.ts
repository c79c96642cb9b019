/** Two people may have one name. Since a party is known by its name, they need two. */

import { digitsOf } from '../../core/values/text';
import type { PartyDetails } from './client-record';
import { knownDetails } from './known-details';
import { resolveParty } from './vendors';

export interface Namesake {
  name: string;
  /** What is known of the party that has this name. */
  known: string;
  /** A name for the other one. */
  distinctName: string;
}

const DISTINCTION = /\((\d{4})\)$/;

/** A party's name as it writes it itself: the digits that tell two of one name apart are for the firm alone. */
export function nameOnPapers(party: string): string {
  const name = party.replace(DISTINCTION, '');
  return name !== party && resolveParty(name).exists ? name : party;
}

const MOBILE = /^01\d{8,9}$/;
const BIZ_NUMBER = /^\d{10}$/;

/**
 * The known party of this name, if what was typed belongs to somebody else: another registration number or another
 * mobile phone. Any other phone may be that of a site or a branch.
 */
export function namesakeOf(
  typed: string,
  { phone = '', bizNumber = '' }: Partial<PartyDetails>,
): Namesake | undefined {
  const { name, exists } = resolveParty(typed);
  if (!exists) return undefined;
  const known = knownDetails(name);
  const facts = [
    { label: '사업자번호', typed: bizNumber, stored: known.bizNumber, form: BIZ_NUMBER },
    { label: '연락처', typed: phone, stored: known.phone, form: MOBILE },
  ];
  for (const { label, typed: text, stored, form } of facts) {
    const digits = digitsOf(text);
    const isOther =
      digits !== digitsOf(stored) && [digits, digitsOf(stored)].every((each) => form.test(each));
    if (isOther) return { name, known: `${label} ${stored}`, distinctName: `${name}(${digits.slice(-4)})` };
  }
  return undefined;
}
