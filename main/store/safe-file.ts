/** Files that must survive a crash, a full disk and a locked network drive. */
import fs from 'node:fs';
import path from 'node:path';

/** A virus scanner or an office program may hold a file for a moment: what fails then is tried again. */
const WAITS = [20, 60, 150];
const pause = (ms: number) => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms);
const errorCode = (error: unknown) => (error as NodeJS.ErrnoException).code;

export function withPatience<T>(step: () => T, isFinal: (error: unknown) => boolean = () => false): T {
  for (const wait of WAITS) {
    try {
      return step();
    } catch (error) {
      if (isFinal(error)) throw error;
      pause(wait);
    }
  }
  return step();
}

const temporaryOf = (file: string) => `${file}.tmp`;

/** Windows refuses to make the root of a drive, such as a USB stick's, even though it is there. */
function makeFolderFor(file: string): void {
  const folder = path.dirname(file);
  if (!fs.existsSync(folder)) fs.mkdirSync(folder, { recursive: true });
}

/** Writes through a temporary file and a rename, so that the file is always the old or the new one. */
export function writeFileSafely(file: string, content: string | Uint8Array): void {
  makeFolderFor(file);
  const temporary = temporaryOf(file);
  try {
    fs.writeFileSync(temporary, content, { flush: true });
  } catch (error) {
    fs.rmSync(temporary, { force: true });
    throw error;
  }
  putInPlace(temporary, file);
}

/** The same for a large file: the window stays responsive while the disk works. */
export async function writeLargeFileSafely(
  file: string,
  content: string | Uint8Array | Iterable<string>,
): Promise<void> {
  makeFolderFor(file);
  const temporary = temporaryOf(file);
  try {
    await fs.promises.writeFile(temporary, content, { flush: true });
  } catch (error) {
    await fs.promises.rm(temporary, { force: true });
    throw error;
  }
  putInPlace(temporary, file);
}

function putInPlace(temporary: string, file: string): void {
  try {
    withPatience(() => fs.renameSync(temporary, file));
  } catch {
    // Some programs hold a file so that it can be written but not replaced.
    overwrite(file, temporary);
  }
}

/**
 * Writes onto the file itself. What needs new room on the disk goes first, so that a full disk leaves the
 * old text whole; if the rest is cut short, the complete temporary file stays for the next read.
 */
function overwrite(file: string, temporary: string): void {
  const content = fs.readFileSync(temporary);
  const oldSize = fs.statSync(file, { throwIfNoEntry: false })?.size ?? 0;
  try {
    fs.appendFileSync(file, content.subarray(oldSize), { flush: true });
  } catch (error) {
    fs.rmSync(temporary);
    if (fs.statSync(file).size > oldSize) fs.truncateSync(file, oldSize);
    throw error;
  }
  const handle = fs.openSync(file, 'r+');
  try {
    fs.writeFileSync(handle, content.subarray(0, oldSize));
    fs.ftruncateSync(handle, content.length);
    fs.fsyncSync(handle);
  } finally {
    fs.closeSync(handle);
  }
  fs.rmSync(temporary);
}

export type JsonRead =
  | { state: 'read'; value: unknown }
  | { state: 'missing' }
  /** The text is no sound record: the file is set aside before anything new is written in its place. */
  | { state: 'damaged'; error: Error }
  /** The file is there but can't be read now (locked, no rights, drive away): not the same as no file. */
  | { state: 'unreadable'; error: Error };

/** Whether a value is what the file should hold, a list or a record of some kind. */
type Soundness = (value: unknown) => boolean;
const isRecordOrList: Soundness = (value) => typeof value === 'object' && value !== null;

export function readJsonFile(file: string, isSound = isRecordOrList): JsonRead {
  const read = readOnce(file, isSound);
  if (read.state !== 'damaged') return read;
  // A write that was cut short has left its complete text beside the file: it takes the file's place now,
  // before the next write uses that name.
  const unfinished = readOnce(temporaryOf(file), isSound);
  if (unfinished.state !== 'read') return read;
  putInPlace(temporaryOf(file), file);
  return unfinished;
}

function readOnce(file: string, isSound: Soundness): JsonRead {
  let text: string;
  try {
    text = withPatience(
      () => fs.readFileSync(file, 'utf8'),
      (error) => errorCode(error) === 'ENOENT',
    );
  } catch (error) {
    return errorCode(error) === 'ENOENT'
      ? { state: 'missing' }
      : { state: 'unreadable', error: error as Error };
  }
  try {
    const value: unknown = JSON.parse(text.replace(/^\uFEFF/, ''));
    if (isSound(value)) return { state: 'read', value };
  } catch {
    // The parser's own message quotes the text, which may hold a password.
  }
  return { state: 'damaged', error: new Error(`${path.basename(file)} holds no sound JSON`) };
}

/**
 * Replaces a JSON file: a damaged one is kept aside, one that can't be read now is left alone, and one that
 * says the same already is spared the wait for the disk.
 */
export function writeJsonSafely(file: string, value: object, isSound = isRecordOrList): void {
  const read = readJsonFile(file, isSound);
  if (read.state === 'unreadable') throw read.error;
  const text = JSON.stringify(value, null, 2);
  if (read.state === 'read' && JSON.stringify(read.value, null, 2) === text) return;
  if (read.state === 'damaged') setDamagedFileAside(file);
  writeFileSafely(file, text);
}

/** Keeps a damaged file beside the new one, for whoever can still read something out of it. */
export function setDamagedFileAside(file: string): string {
  let aside = `${file}.damaged`;
  for (let n = 2; fs.existsSync(aside); n++) aside = `${file}.damaged${n}`;
  withPatience(() => fs.renameSync(file, aside));
  return aside;
}
