/** 원 and 만원 as a hurried hand types them: 12만우너, 12마넌, 5천언. */
import { WORD_END } from '../text';

const SLIPS = [
  ['마[넌눤]', '만원'],
  ['우너', ' 원'],
  [String.raw`(?<=[천만억]|\d{4}|,\d{3})[언운워]`, '원'],
].map(
  ([typed, meant]) =>
    [new RegExp(String.raw`(?<=\d[\d,.]*[십백천만억]*)${typed}${WORD_END}`, 'g'), meant!] as const,
);

/** The text with the unit that was meant. The length stays. */
export const withoutSlips = (text: string) =>
  SLIPS.reduce((plain, [typed, meant]) => plain.replace(typed, meant), text);
