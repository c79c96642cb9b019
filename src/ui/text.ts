const REFERENCES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};

export const escapeHtml = (text: string) => text.replace(/[&<>"']/g, (character) => REFERENCES[character]!);

/** For the few documents that are built as text. Screens are TSX and escape by themselves. */
export const esc = (value: unknown) => escapeHtml(String(value ?? ''));
