/** Files that must survive a crash, a full disk and a locked network drive. */
import fs from 'node:fs';
import path from 'node:path';

const pause = (ms: number) => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms);

/**
 * Writes through a temporary file and a rename, so that the file is always the old or the new text.
 * A virus scanner or an office program may hold the file for a moment: the rename is tried again, and
 * only with a complete temporary file beside it is the text written straight onto the file.
 */
export function writeFileSafely(file: string, content: string | Uint8Array): void {
  fs.mkdirSync(path.dirname(file), { recursive: true });
  const temporary = `${file}.tmp`;
  const handle = fs.openSync(temporary, 'w');
  try {
    fs.writeFileSync(handle, content);
    fs.fsyncSync(handle);
  } catch (error) {
    fs.closeSync(handle);
    fs.rmSync(temporary, { force: true });
    throw error;
  }
  fs.closeSync(handle);
  for (const wait of [20, 60, 150]) {
    try {
      fs.renameSync(temporary, file);
      return;
    } catch {
      pause(wait);
    }
  }
  fs.writeFileSync(file, content);
  fs.rmSync(temporary, { force: true });
}

export type JsonRead =
  | { state: 'read'; value: unknown }
  | { state: 'missing' }
  /** The text is no JSON: the file is set aside before anything new is written in its place. */
  | { state: 'damaged'; error: Error }
  /** The file is there but can't be read now (locked, no rights, drive away): not the same as no file. */
  | { state: 'unreadable'; error: Error };

export function readJsonFile(file: string): JsonRead {
  let text: string;
  try {
    text = fs.readFileSync(file, 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return { state: 'missing' };
    return { state: 'unreadable', error: error as Error };
  }
  try {
    return { state: 'read', value: JSON.parse(text.replace(/^\uFEFF/, '')) };
  } catch (error) {
    return { state: 'damaged', error: error as Error };
  }
}

/** Keeps a damaged file beside the new one, for whoever can still read something out of it. */
export function setDamagedFileAside(file: string): string {
  let aside = `${file}.damaged`;
  for (let n = 2; fs.existsSync(aside); n++) aside = `${file}.damaged${n}`;
  fs.renameSync(file, aside);
  return aside;
}
