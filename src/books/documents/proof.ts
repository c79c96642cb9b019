/** What the proof of a sale or purchase says about its payment. */
import type { Form } from '../party/rename';
import { provesPayment } from '../rules/settlement/payment';

/** Who set a payment state that nobody but the proof has chosen. */
const BY_PROOF = 'proof';

/**
 * A form's line that is open becomes a paid one when its user chooses a proof of payment, and is open again when he takes
 * that back. A state that he chooses afterwards holds. `lastLine` wrote the fields that have stayed from the line before.
 */
export function followProof<T extends Record<P | S, string>, P extends keyof T, S extends keyof T>(
  form: Form<T>,
  [proofField, stateField]: readonly [P, S],
  states: { open: T[S]; paid: (form: T) => T[S] },
  lastLine = '',
): void {
  let before = { proof: form.get()[proofField] as string, origin: '' };
  form.on(({ keys, origin }) => {
    const { proof: formerProof, origin: formerOrigin } = before;
    const values = form.get();
    const [proof, state] = [values[proofField], values[stateField]];
    before = { proof, origin: form.originOf(proofField) };
    if (origin !== 'user' || !keys.includes(proofField) || keys.includes(stateField)) return;
    const stateOrigin = form.originOf(stateField);
    const wasProven = provesPayment(formerProof);
    const isOfLastLine = wasProven && [stateOrigin, formerOrigin].every((by) => by === lastLine);
    const isOfProof = stateOrigin === BY_PROOF || isOfLastLine;
    const isProven = provesPayment(proof);
    if (isProven ? state === states.open || isOfProof : isOfProof)
      form.set(
        { [stateField]: isProven ? states.paid(values) : states.open } as unknown as Partial<T>,
        BY_PROOF,
      );
  });
}
