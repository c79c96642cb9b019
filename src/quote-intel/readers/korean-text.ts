/** Old Korean Windows programs don't write UTF-8. */
export function decodeKorean(bytes: ArrayBuffer): string {
  const text = new TextDecoder().decode(bytes);
  const unreadable = text.split('\ufffd').length - 1;
  return unreadable > 3 ? new TextDecoder('euc-kr').decode(bytes) : text;
}
