/** What a firm has beside its rows and takes along in its backups. Each feature names its own. */

export interface Restoring {
  /** Of what both have, the later version counts: the other PC may go on working. */
  isMerge: boolean;
  /** Whether what has this name, and no time of its own, comes in place of what is here. */
  isLater(name: string): boolean;
  /** What a party of the backup is called now. */
  nameOf(party: string): string;
}

interface BackupPart {
  read(): unknown;
  /** The copy is outside input; undefined in backups that lack it. */
  restore(copy: unknown, how: Restoring): unknown;
  /** Makes it exactly this, in the form in which it is read; undefined for nothing. */
  put(value: unknown): unknown;
}

const parts = new Map<string, BackupPart>();

/** The name stands in the backups. */
export const backsUp = (name: string, part: BackupPart): void => void parts.set(name, part);

export async function readParts(): Promise<Record<string, unknown>> {
  const copies: Record<string, unknown> = {};
  for (const [name, part] of parts) copies[name] = await part.read();
  return copies;
}

export async function restoreParts(copies: unknown, how: Restoring): Promise<void> {
  for (const [name, part] of parts) {
    const copy = Object(copies)[name];
    if (copy !== undefined) await part.restore(copy, how);
  }
}

export async function putParts(values: Readonly<Record<string, unknown>>): Promise<void> {
  for (const [name, value] of Object.entries(values)) await parts.get(name)?.put(value);
}
