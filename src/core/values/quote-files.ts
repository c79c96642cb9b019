/** Which files may hold the prices of past quotes: in the host's learning folder, or given to the page. */

const KINDS: Record<string, 'excel' | 'pdf' | 'txt' | 'image'> = {
  '.xlsx': 'excel',
  '.xls': 'excel',
  '.csv': 'excel',
  '.pdf': 'pdf',
  '.txt': 'txt',
  '.jpg': 'image',
  '.jpeg': 'image',
  '.png': 'image',
  '.webp': 'image',
};
/** For a file chooser. */
export const QUOTE_FILE_TYPES = Object.keys(KINDS).join();
const MOST_BYTES = 18 * 1024 * 1024;

export const extensionOf = (name: string) => /\.[^./\\]*$/.exec(name)?.[0].toLowerCase() ?? '';
export const quoteKindOf = (name: string) => KINDS[extensionOf(name)]!;

/** Office programs leave a lock file, "~$" and the name, beside each open document. */
export const isHiddenFile = (name: string) => name.startsWith('.') || name.startsWith('~$');
export const isQuoteFile = (name: string) => !isHiddenFile(name) && extensionOf(name) in KINDS;
export const hasQuoteSize = ({ size }: { size: number }) => size > 0 && size <= MOST_BYTES;
