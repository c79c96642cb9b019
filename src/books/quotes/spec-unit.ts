/** A row has no field for what its quantity counts, so the spec names it at its end: "3mm / ㎡", "장". */
import { COUNTER } from '../../korean/units';
import { DEFAULT_SPEC } from '../documents/totals';

const WITH_UNIT = new RegExp(`^(?:(.*\\S) ?/ ?)?(?:1 ?)?(${COUNTER})$`, 'i');
const COUNTED = new RegExp(`\\d\\s*(${COUNTER})$`, 'i');

/** "명함 2통" was read as a spec of 통: what stands alone is a unit, too. */
export function splitSpec(spec: string): { size: string; unit: string } {
  const [isCounted, size = '', unit = ''] = WITH_UNIT.exec(spec) ?? [];
  return isCounted ? { size, unit } : { size: spec, unit: '' };
}

export const joinSpec = (size: string, unit = ''): string =>
  [...new Set([size, unit])].filter(Boolean).join(' / ') || DEFAULT_SPEC;

/** The spec once "80㎡" was typed as the quantity. */
export function specCountedIn(typed: string, spec: string): string {
  const unit = COUNTED.exec(typed.trim())?.[1];
  return unit ? joinSpec(splitSpec(spec.trim()).size, unit) : spec;
}
