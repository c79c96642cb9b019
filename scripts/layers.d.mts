export function refusalOf(from: string, to: string): string | undefined;
export function findLayerFaults(): string[];
