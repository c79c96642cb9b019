import type { Span } from './span';

const WON_SIGNS = /[￦\\]/g;
const FULL_WIDTH = /[！-～]/g;
/** Won have no decimals: 12.500원. */
const POINTS_FOR_COMMAS = /(?<![\d.])[1-9]\d{0,2}(?:\.\d{3})+(?=\s?원)/g;

/** Full-width letters and figures as plain ones. The length stays, so places found in it hold for the text as typed. */
export const withPlainSigns = (text: string) =>
  text
    .replace(FULL_WIDTH, (sign) => String.fromCharCode(sign.charCodeAt(0) - 0xfee0))
    .replace(WON_SIGNS, '₩')
    .replace(POINTS_FOR_COMMAS, (sum) => sum.replaceAll('.', ','))
    .replace(/\u00a0/g, ' ');

/** No letter, figure, space or punctuation mark, so no pattern runs across it. */
export const UNDERSTOOD = '\uE000';

/** The text with what was understood before out of sight. The length stays. */
export function withoutSpans(text: string, spans: readonly Pick<Span, 'start' | 'end'>[]): string {
  let [rest, at] = ['', 0];
  for (const { start, end } of spans.toSorted((a, b) => a.start - b.start)) {
    if (end <= at) continue;
    rest += text.slice(at, start) + UNDERSTOOD.repeat(end - Math.max(at, start));
    at = end;
  }
  return rest + text.slice(at);
}

/** What was not understood, with spaces for the rest. */
export const wordsLeft = (text: string, spans: readonly Span[]) =>
  withoutSpans(text, spans).replaceAll(UNDERSTOOD, ' ');

export const collapseSpaces = (text: string) => text.replace(/\s+/g, ' ').trim();

/** "아니다 7만원 ㅋㅋ" without what only says how it is meant; not ㅇㅋ, which says yes. */
export const withoutLaughter = (text: string) =>
  text.replace(/[^\S\n]*(?<![ㄱ-ㅣ])[ㅋㅎㅠㅜ]+(?![ㄱ-ㅣ])/g, '').trim() || text;

/** The words of a list as one pattern; the longest first, so that 개소 isn't read as 개. */
export const oneOf = (words: string) =>
  `(?:${words
    .trim()
    .split(/\s+/)
    .sort((a, b) => b.length - a.length)
    .join('|')})`;

/**
 * A part of a pattern that is matched in one way only (an atomic group). Where it is repeated and ends with its word, a text that doesn't fit is
 * refused at once, and not after all ways to part its words. There may be one in a pattern.
 */
export const atomic = (part: string) => `(?=(?<atom>${part}))\\k<atom>`;

/** What is tacked onto a sum or a number of things: 30만원에, 3장만, 2개씩, 만원씩이요. */
const PARTICLES = `(?:씩)?${oneOf(`
  에 에요 예요 에서 으로 로 은 는 이 가 을 를 도 만 의 이고 이랑 랑 하고 과 와 이나 나 까지 까지만 부터 씩 정도 쯤 가량 안팎
  중 중에 중에서 이요 이에요 입니다 이다 이야 이래 이래요 이네 임 인데 이며 이라 이라고 라고 이면 이라면 짜리 내외 선 만요 요 이?[었였엿](?:어요?|네요?|음|다|는데) 대 어치 으로만 에만
`)}`;
/** A particle that ends its word. */
export const PARTICLE_END = `${PARTICLES}(?![가-힣A-Za-z0-9])`;
/** The end of a word, with or without a particle. In "3개x45000" the x is a sign of its own. */
export const WORD_END = `(?=${PARTICLES}?(?![가-힣A-Za-z0-9])|[xX]\\s?[\\d${UNDERSTOOD}])`;
