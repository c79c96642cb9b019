/** Finds the quote files of a folder that haven't been learned yet. */
import { createHash } from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import {
  extensionOf,
  hasQuoteSize,
  isHiddenFile,
  isQuoteFile,
  quoteKindOf,
} from '../../src/core/values/quote-files';
import type { QuoteLearnDb, QuoteLearnFile } from '../channels';
import { readJsonSafe, writeJsonSafe } from './store';

/**
 * The root has depth 0, so files up to six folders down are found.
 */
const DEEPEST = 6;
/**
 * Written in lower case, because the walk lowers a folder's name before it looks here.
 */
const SYSTEM_FOLDERS = new Set(['node_modules', '$recycle.bin', 'system volume information']);

async function describe(root: string, fullPath: string): Promise<QuoteLearnFile | undefined> {
  // Uses lstat and not stat, so a link put in place since the listing is still not followed. A
  // file that has vanished meanwhile gives undefined and is left out.
  const details = await fs.promises.lstat(fullPath).catch(() => undefined);
  if (!details?.isFile() || !hasQuoteSize(details)) return;
  // The relative path has forward slashes on every system and the time is a whole number, so that
  // both compare equal to what the history holds.
  return {
    fullPath,
    relPath: path.relative(root, fullPath).replaceAll(path.sep, '/'),
    name: path.basename(fullPath),
    ext: extensionOf(fullPath),
    kind: quoteKindOf(fullPath),
    size: details.size,
    mtimeMs: Math.round(details.mtimeMs),
  };
}

/** Folders and files that can't be read are left out; links are not followed. */
export async function walkQuoteLearnFiles(root: string): Promise<QuoteLearnFile[]> {
  const found: QuoteLearnFile[] = [];
  const visit = async (folder: string, depth: number): Promise<void> => {
    const entries = await fs.promises.readdir(folder, { withFileTypes: true }).catch(() => []);
    // Promise.all keeps the order of its input, so files[index] below belongs to entries[index].
    const files = await Promise.all(
      entries.map((entry) =>
        entry.isFile() && isQuoteFile(entry.name) ? describe(root, path.join(folder, entry.name)) : undefined,
      ),
    );
    for (const [index, entry] of entries.entries()) {
      const file = files[index];
      if (file) found.push(file);
      const isOpen = entry.isDirectory() && !isHiddenFile(entry.name);
      if (isOpen && depth < DEEPEST && !SYSTEM_FOLDERS.has(entry.name.toLowerCase())) {
        // Subfolders are visited one after another, so the files of just one folder are looked up
        // at the same time.
        await visit(path.join(folder, entry.name), depth + 1);
      }
    }
  };
  if (root) await visit(root, 0);
  return found;
}

/**
 * Streams the file instead of loading it whole, and rejects when reading fails.
 */
async function sha256File(file: string): Promise<string> {
  const hash = createHash('sha256');
  await pipeline(fs.createReadStream(file), hash);
  return hash.digest('hex');
}

type PathSignature = Pick<QuoteLearnFile, 'relPath' | 'size' | 'mtimeMs'>;
/**
 * A file a.xlsx of 6 bytes gives "a.xlsx|6|" and its time. An entry without size and time gives
 * "undefined" in their places, which matches no file from the walk.
 */
const signatureOf = ({ relPath, size, mtimeMs }: Partial<PathSignature>) => `${relPath}|${size}|${mtimeMs}`;

/** Digests of this run: a file that waits to be learned, or is there twice, is read once and not in each scan. */
const digests = new Map<string, string>();

async function digestOf(file: QuoteLearnFile): Promise<string | undefined> {
  // The full path keeps equal relative paths of different folders apart, and a changed size or
  // time leads to a fresh digest.
  const key = `${file.fullPath}|${signatureOf(file)}`;
  const known = digests.get(key);
  if (known) return known;
  // A failure is not remembered, so the next scan tries the file again.
  const digest = await sha256File(file.fullPath).catch(() => undefined);
  if (digest) digests.set(key, digest);
  return digest;
}

type History = QuoteLearnDb['history'];
/**
 * An entry with no status at all counts as learned too; just the status error sends a file back to
 * the learner.
 */
const isLearned = (entry: History[string] | undefined) => entry !== undefined && entry['status'] !== 'error';

/**
 * Sorts the files of the folder into learned and pending. Path, size and time are compared first,
 * which needs no reading; the rest are recognised by digest, so a renamed or moved file is still
 * known. It rejects when the history is there but can't be read.
 */
export async function scanQuoteFolder(folder: string, historyFile: string) {
  const history = readJsonSafe<History>(historyFile, {});
  const learnedPaths = new Set(Object.values(history).filter(isLearned).map(signatureOf));

  const files = await walkQuoteLearnFiles(folder);
  const pendingFiles: QuoteLearnFile[] = [];
  const moved = new Map<string, PathSignature>();
  let skippedCount = 0;
  for (const file of files) {
    if (learnedPaths.has(signatureOf(file))) {
      skippedCount++;
      continue;
    }
    const sha256 = await digestOf(file);
    // A file that can't be read now counts in totalFiles, but neither as skipped nor as pending.
    if (!sha256) continue;
    if (isLearned(history[sha256])) {
      const { relPath, size, mtimeMs } = file;
      // If a learned file lies in several new places, the last one found is kept.
      moved.set(sha256, { relPath, size, mtimeMs });
      skippedCount++;
    } else {
      pendingFiles.push({ ...file, sha256 });
    }
  }
  rememberPaths(historyFile, moved);
  return { totalFiles: files.length, skippedCount, pendingFiles };
}

/** The learner may have saved new entries during the scan, so the paths go into the history of now. */
function rememberPaths(historyFile: string, moved: Map<string, PathSignature>): void {
  if (!moved.size) return;
  // From here to the write nothing is awaited, so no other code of this process can save an entry
  // in between.
  const history = readJsonSafe<History>(historyFile, {});
  for (const [sha256, place] of moved) {
    // An entry that was removed during the scan is not brought back. For the others just the place
    // changes, and the status stays.
    if (history[sha256]) Object.assign(history[sha256], place);
  }
  writeJsonSafe(historyFile, history);
}
