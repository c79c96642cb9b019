/** What a document's text and name say about the file that it becomes. */

import { safeFileName } from '../core/values/file-names';

export const withoutExtension = (name: string) => name.replace(/\.(pdf|png)$/i, '');
export const firstCharacters = (text: string, count: number) => [...text].slice(0, count).join('');

export const pdfName = (name: string) => safeFileName(name).replace(/\.pdf$/i, '') || '문서';

/** Chat programs cut long names. */
export const shareTitle = (name: string) =>
  firstCharacters(withoutExtension(safeFileName(name)).trim(), 72) || '문서';

export const isLandscape = (html: string, asked?: boolean) => asked ?? /@page[^}]*landscape/i.test(html);

export function sizeLabel(bytes: number): string {
  const kilobytes = Math.max(1, Math.round(bytes / 1024));
  return kilobytes >= 1024 ? `${(kilobytes / 1024).toFixed(1)} MB` : `${kilobytes} KB`;
}
