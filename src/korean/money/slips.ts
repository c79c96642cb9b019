/** 원 and what is written with it, as a hurried hand types it: 12만우너, 12마넌, 12만언, 120000우너. */
import { WORD_END } from '../text';
import { COUNTER } from '../units';

const VOWELS = 'ㅏ ㅐ ㅑ ㅒ ㅓ ㅔ ㅕ ㅖ ㅗ ㅗㅏ ㅗㅐ ㅗㅣ ㅛ ㅜ ㅜㅓ ㅜㅔ ㅜㅣ ㅠ ㅡ ㅡㅣ ㅣ'.split(' ');
const CONSONANTS = 'ㄱㄲㄴㄷㄸㄹㅁㅂㅃㅅㅆㅇㅈㅉㅊㅋㅌㅍㅎ';
const FINALS =
  ' ㄱ ㄲ ㄱㅅ ㄴ ㄴㅈ ㄴㅎ ㄷ ㄹ ㄹㄱ ㄹㅁ ㄹㅂ ㄹㅅ ㄹㅌ ㄹㅍ ㄹㅎ ㅁ ㅂ ㅂㅅ ㅅ ㅆ ㅇ ㅈ ㅊ ㅋ ㅌ ㅍ ㅎ'.split(
    ' ',
  );

/** The keys that were pressed: ㅇㅜㅓㄴ for 원. */
const keysOf = (word: string) =>
  Array.from(word, (sign) => {
    const code = sign.charCodeAt(0) - 0xac00;
    if (code < 0 || code > 11_171) return VOWELS.includes(sign) || CONSONANTS.includes(sign) ? sign : '?';
    return `${CONSONANTS[Math.floor(code / 588)]}${VOWELS[Math.floor((code % 588) / 28)]}${FINALS[code % 28]}`;
  }).join('');

/** Whether one key more, or two in another order, make the word of what was typed. */
function isSlipOf(keys: string, word: string): boolean {
  return Array.from(word).some(
    (key, at) =>
      word.slice(0, at) + word.slice(at + 1) === keys ||
      word.slice(0, at) + word.charAt(at + 1) + key + word.slice(at + 2) === keys,
  );
}

const WORDS = ['원', '십원', '백원', '천원', '만원', '십만원', '백만원', '천만원', '억원'];
/** Also as it is heard: the ㅇ of 만원 is silent. */
const SPELLINGS = WORDS.flatMap((word) => {
  const keys = keysOf(word);
  return [keys, keys.replace(/(?<=[ㄱ-ㅎ])ㅇ(?=ㅜㅓㄴ$)/, '')].map((spelling) => ({ word, spelling }));
});

function wordFor(typed: string): string {
  const keys = keysOf(typed);
  return SPELLINGS.find(({ spelling }) => spelling === keys || isSlipOf(keys, spelling))?.word ?? '';
}

/** Without 천 or 만 only a large figure is money: "12월" is a month. */
const BEHIND_FIGURE = new RegExp(
  String.raw`(?<=(?<![\d.,:/-])(\d[\d,.]*))(?!${COUNTER}${WORD_END})([가-힣ㄱ-ㅣ]{1,4}?)${WORD_END}`,
  'g',
);
const LEAST_FIGURE = 1000;

/** The text with the unit that was meant. The length stays. */
export const withoutSlips = (text: string) =>
  text.replace(BEHIND_FIGURE, (typed: string, figure: string) => {
    const word = typed.includes('원') ? '' : wordFor(typed);
    const isMoney = word && (word !== '원' || Number(figure.replaceAll(',', '')) >= LEAST_FIGURE);
    return isMoney && word.length <= typed.length
      ? `${word.slice(0, -1)}${' '.repeat(typed.length - word.length)}원`
      : typed;
  });
