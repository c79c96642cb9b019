/** Files that may hold prices: those that the host finds in the learning folder, and those given to the page. */
import type { Outcome, QuoteFileContent, QuoteLearnFile } from '../../../main/channels';
import { readFileAsDataUrl } from '../../core/device/images';
import { hostBridge } from '../../core/host';
import { extensionOf, hasQuoteSize, isQuoteFile, quoteKindOf } from '../../core/values/quote-files';
import { decodeKorean } from '../readers/korean-text';

export interface LearnFileTask extends Omit<QuoteLearnFile, 'fullPath' | 'ext'> {
  sha256: string;
  read(): Promise<Outcome<QuoteFileContent>>;
}

export const isLearnable = (file: File) => isQuoteFile(file.name) && hasQuoteSize(file);

export const hostTask = (file: QuoteLearnFile): LearnFileTask => ({
  ...file,
  sha256: file.sha256 ?? '',
  read: async () => (await hostBridge()?.readQuoteLearnFile?.(file.fullPath)) ?? { ok: false },
});

async function contentOf(file: File): Promise<QuoteFileContent> {
  const ext = extensionOf(file.name);
  if (ext === '.txt' || ext === '.csv')
    return { ext, kind: ext === '.txt' ? 'txt' : 'csv', text: decodeKorean(await file.arrayBuffer()) };
  const dataUrl = await readFileAsDataUrl(file);
  const base64 = dataUrl.slice(dataUrl.indexOf(',') + 1);
  if (quoteKindOf(ext) === 'excel') return { ext, kind: 'excel', base64 };
  if (ext === '.pdf')
    return { ext, kind: 'pdf', mimeType: 'application/pdf', isScannedPdf: true, extractedText: '', base64 };
  return { ext, kind: 'image', mimeType: file.type || 'image/jpeg', base64 };
}

/** Phones open the page over plain HTTP, where the browser offers no digest. */
export async function sha256WebFile(file: File): Promise<string> {
  try {
    const digest = await crypto.subtle.digest('SHA-256', await file.arrayBuffer());
    return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('');
  } catch {
    return `web_${file.name}_${file.size}_${file.lastModified}`;
  }
}

export const pageTask = (file: File, sha256: string): LearnFileTask => ({
  // A name alone says nothing: every customer's file may be called 견적서.xlsx.
  relPath: file.webkitRelativePath,
  name: file.name,
  size: file.size,
  mtimeMs: file.lastModified || 0,
  kind: quoteKindOf(file.name),
  sha256,
  read: async () => ({ ok: true, ...(await contentOf(file)) }),
});
