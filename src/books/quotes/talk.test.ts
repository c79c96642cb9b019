/** What two people have agreed on in a chat is what a quote's rows come to. */
import { beforeEach, expect, test } from 'vitest';
import { aClient } from '../../../test/fixtures';
import { openFirm } from '../../../test/no-page';
import { pastedInQuote } from './pasted-rows';
import { saysUnread } from './talk';

// The client has the name that both forms of chat give to the even turns. `void` drops what
// openFirm returns, since vitest would call a returned function as a cleanup.
beforeEach(() => void openFirm([aClient({ client_name: '하늘카페' })], '2026-03-10T09:00:00+09:00'));

const FORMS = {
  // The turn's place is the last digit of the minute, 2:10 to 2:14 for five turns, so a talk of
  // more than ten would get times that don't exist.
  copied: (turn: string, at: number) => `[${at % 2 ? '나' : '하늘카페'}] [오후 2:1${at}] ${turn}`,
  labelled: (turn: string, at: number) => `${at % 2 ? '나' : '하늘카페'}: ${turn}`,
};

/**
 * One message with several sums, which come to its own total. If no other turn names a sum, its
 * lines are read as rows; "24만원에 해주세요" after it makes one row of all of them.
 */
const LIST = '현수막 2장 60,000원\n배너 3개 90,000원\n설치비 100,000원\n총 250,000원입니다';
/** Each with the names and the sum of its rows; 0 where nothing holds. */
const TALKS: readonly [turns: string[], names: string, sum: number][] = [
  [
    ['간판 견적이요', '330만원입니다 부가세 별도', '네 330만원에 진행해주세요', '네 감사합니다'],
    '간판',
    3_300_000,
  ],
  [['어닝 얼마예요', '88만원입니다', '80만원에 안될까요', '네 80만원에 해드릴게요'], '어닝', 800_000],
  [
    ['배너 2개랑 현수막 3장이요', '배너 개당 5만원, 현수막 장당 4만원입니다', '네 해주세요'],
    '배너 현수막',
    220_000,
  ],
  [['견적 부탁드려요', LIST, '네 진행해주세요'], '현수막 배너 설치비', 250_000],
  [['견적 부탁드려요', LIST, '24만원에 해주세요', '네 알겠습니다'], '현수막 2장, 배너 3개, 설치비', 240_000],
  // What a quote is written for
  [['간판 얼마예요?', '68만원입니다'], '간판', 680_000],
  [['간판 얼마예요?', '68만원입니다', '네 68만원에 해주세요', '네', '죄송한데 취소할게요'], '', 0],
  [['간판 얼마예요?', '68만원입니다', '68만원이면 다음에 할게요'], '', 0],
  [
    ['간판 얼마예요?', '68만원입니다', '취소하면 위약금 있나요?', '아니요', '68만원에 해주세요'],
    '간판',
    680_000,
  ],
];

// `write` stands last so that the title's placeholders take the form and the turns.
test.each(
  Object.entries(FORMS).flatMap(([form, write]) => TALKS.map((talk) => [form, ...talk, write] as const)),
)('a %s chat: %j', (_, turns, names, sum, write) => {
  const text = turns.map(write).join('\n');
  const { rows } = pastedInQuote(text, 'exclusive');
  expect(rows.map(({ name }) => name).join(' ')).toBe(names);
  expect(rows.reduce((all, { qty, unitPrice }) => all + Number(qty) * Number(unitPrice), 0)).toBe(sum);
  // A sum of 0 marks a talk without rows, and just there the user must be told why.
  expect(Boolean(saysUnread(text))).toBe(!sum);
});

// Lines such as "품명: 간판" have the shape of a labelled turn, with a sender in front of the colon.
test.each(['품명: 간판\n수량: 2\n단가: 30만원\n금액: 60만원', '현수막: 50만원\n배너: 10만원'])(
  'a labelled list is no chat: %s',
  (text) => {
    const { rows } = pastedInQuote(text, 'exclusive');
    expect(rows.reduce((all, { qty, unitPrice }) => all + Number(qty) * Number(unitPrice), 0)).toBe(600_000);
  },
);
