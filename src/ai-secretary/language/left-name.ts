/** Whoever a text most likely names is never left out of what is booked for it. */
import { isNoParty } from '../../books/party/vendors';
import { withoutParticle } from '../../books/titles/new-client';
import { withNewName } from '../../korean/names/parties';
import { likelyNames } from '../../korean/usage/usage';
import type { ParsedIntent } from '../intent';
import type { Surroundings } from './reading';
import { parseLocalKoreanCommand } from './rules';

const isOfNobody = ({ action, params }: ParsedIntent) =>
  action === 'create_ledger_entry' &&
  !params.missing &&
  [String(params.ledgerEntry['vendorName'] ?? ''), ...(params.options ?? []).map(({ party }) => party)].every(
    (party) => !party || isNoParty(party),
  );

/** 새벽인력 두 명 썼고 36만원 아직 안 줬어, read as nobody's: the card then names who is new. */
export function withNamed(text: string, order: ParsedIntent, around: Surroundings): ParsedIntent {
  const [first, next] = isOfNobody(order)
    ? likelyNames(text).filter(({ likelihood }) => likelihood > 0.9)
    : [];
  if (!first) return order;
  const end = next?.start === first.end + 1 ? next.end : first.end;
  const name = withoutParticle(text.slice(first.start, end));
  const named = parseLocalKoreanCommand(text, { ...around, parties: withNewName(name, around.parties) });
  return named?.action === 'create_ledger_entry' && !isOfNobody(named) ? named : order;
}
