/** Turns names that the page gives into valid Windows file names. */

export const safeFileName = (name: string) => name.replace(/[\\/:*?"<>|]/g, '_');

/** The name of a document that becomes a PDF: the ending is added by whoever writes it. */
export const pdfBaseName = (name: string) => name.replace(/[\\/:*?"<>|]+/g, '_').replace(/\.pdf$/i, '');

/** Chat programs cut long names, so a shared document keeps to 72 characters. */
export const sharedPdfBaseName = (name: string) =>
  [...pdfBaseName(name).trim()].slice(0, 72).join('') || '문서';

/** A path that somebody typed or pasted: the file manager copies it with quotes around it. */
export const unquotedPath = (text = '') => text.trim().replace(/^["']/, '').replace(/["']$/, '');
