/** Endings that are typed wrong again and again. */
const TYPOS = Object.entries({
  '.coim': '.com',
  '.con': '.com',
  '.cmo': '.com',
  '.cm': '.com',
  '@navr.com': '@naver.com',
  '@nvaer.com': '@naver.com',
  '@naevr.com': '@naver.com',
  '@gmial.com': '@gmail.com',
  '@gamil.com': '@gmail.com',
  '@gmal.com': '@gmail.com',
  '@duam.net': '@daum.net',
  '@hanmial.net': '@hanmail.net',
});

/** The first mistyped address in a text that may hold several. */
export function detectEmailTypo(text: string): { bad: string; fixed: string } | undefined {
  for (const bad of text.split(/[,;\s]+/)) {
    const typo = TYPOS.find(([ending]) => bad.toLowerCase().endsWith(ending));
    if (typo) return { bad, fixed: bad.slice(0, -typo[0].length) + typo[1] };
  }
  return undefined;
}

export function withoutTypo(text: string): string {
  const typo = detectEmailTypo(text);
  return typo ? text.replace(typo.bad, () => typo.fixed) : text;
}
