/**
 * Gives TypeScript callers the types of the layer rules; `undefined` means allowed.
 */
export function refusalOf(from: string, to: string): string | undefined;
export function readsAllEvents(text: string): boolean;
export function findFaults(): string[];
