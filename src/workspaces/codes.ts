/** Workspace codes: how a typed one is read, and how a new one is drawn. */
import { readLocal } from '../core/device/local-storage';
import { state } from '../core/state';
import { buildClient } from '../core/sync';
import { workspaceExists } from './cloud';

export const cleanCode = (text: string) => text.trim().replace(/\s+/g, '-');

/** No two of them sound alike in Korean or look alike. */
const SIGNS = 'cdhkmprwxy23456789';

/** A firm without a password opens to whoever has its code: these are 50 random bits, which nobody else draws or guesses. */
export function drawCode(prefix: 'nv-' | 'my-'): string {
  const drawn = Array.from(
    crypto.getRandomValues(new Uint32Array(12)),
    (number) => SIGNS[number % SIGNS.length],
  );
  return prefix + drawn.join('').replace(/(.{4})(?!$)/g, '$1-');
}

/** Whether a code may be found by trying, as those of earlier versions. */
export const isShortCode = (code: string) => code.length < 12;

/** Whoever leaves a firm, or founds one after some days of use, needs the code to get back. */
export const FORMER_CODE = 'zodaz_former_workspace_id';

export const isSameCode = (first: string | null, second: string) =>
  first?.toLowerCase() === second.toLowerCase();

/** The typed code as the firm has it. Phones begin with a capital; a firm's own code may have some from earlier. */
export async function codeAsFounded(typed: string): Promise<string> {
  const code = cleanCode(typed);
  const small = code.toLowerCase();
  const isKnown = [small, state.workspaceId, readLocal(FORMER_CODE)].includes(code);
  return isKnown || (buildClient() && (await workspaceExists(code))) ? code : small;
}
