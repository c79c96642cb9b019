const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&apos;',
};

// biome-ignore lint/suspicious/noControlCharactersInRegex: these are what XML forbids
const FORBIDDEN = /[\0-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]|\p{Surrogate}/gu;
/** Most texts are plain letters, which need no look at each character. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: see above
const SPECIAL = /[&<>"'\0-\x1f\ud800-\udfff\ufffe\uffff]/;

/** One pasted control character would make a workbook that no program opens: those are left out. */
export function escXml(value: unknown): string {
  const text = String(value ?? '');
  if (!SPECIAL.test(text)) return text;
  return text.replace(FORBIDDEN, '').replace(/[&<>"']/g, (character) => ENTITIES[character]!);
}

export const XML_DECLARATION = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';
const OPEN_XML = 'http://schemas.openxmlformats.org';
export const MAIN_NAMESPACE = `${OPEN_XML}/spreadsheetml/2006/main`;
export const RELATIONSHIP_TYPES = `${OPEN_XML}/officeDocument/2006/relationships`;
export const PACKAGE_RELATIONSHIPS = `${OPEN_XML}/package/2006/relationships`;
export const CONTENT_TYPES = `${OPEN_XML}/package/2006/content-types`;
