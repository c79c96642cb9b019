/** Whatever is pasted into a field that reads its text, the window answers. Its thread's own time is measured, whatever else runs. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { startTiming } from '../scripts/bench/shared/busy';
import { aClient } from './fixtures';
import { openPage, run } from './page';

/** A title and an order are read up to 500 characters, other fields read all. */
const LENGTHS = [490, 8000];
/** A slow machine needs twice the half second that a user may wait. A pattern that goes back again and again needs minutes. */
const MOST_MS = 1000;

const GOODS = ['현수막', 'LED 채널간판', '유리시트'];
/** A day above the lines: what follows it is searched for what governs it. */
const dated = (at: number, day: string) => (at ? '' : `${day}\n`);
const LINES: Record<string, (at: number) => string> = {
  chat: (at) =>
    `${dated(at, '2026년 12월 14일 월요일')}[김도호 과장] [오후 ${(at % 12) + 1}:30] 하늘카페 ${GOODS[at % 3]} ${(at % 7) + 1}개 ${(at % 30) + 3}만원에 내일까지 부탁드려요\n`,
  table: (at) =>
    `${dated(at, '삼진자재 거래명세표 2026-12-14')}${GOODS[at % 3]}\t${at + 1}00x900\t2\t${at + 11},000\t${at * 2 + 22},000\t2,200\n`,
  prices: (at) => `${(at % 9) + 1}만원 `,
  days: (at) => ['내일 ', '다음주 월요일 ', '15일 ', '오후 2시 ', '모레부터 '][at % 5]!,
  'no spaces': (at) => '가나다라마바사아자차카타파하'[at % 14]!,
  'nothing but spaces': (at) => (at ? ' ' : '현수막'),
  sums: () => '만십',
  commas: () => '1,',
};
const textOf = (line: (at: number) => string, length: number) =>
  Array.from({ length }, (_, at) => line(at))
    .join('')
    .slice(0, length);

const type = (field: string) => `
  const input = document.querySelector('${field}');
  input.focus();
  input.value = text;
  input.dispatchEvent(new Event('input', { bubbles: true }));
  await painted();
`;
interface Field {
  phone?: true;
  open: (page: Page) => Promise<unknown>;
  /** With `text` in scope. */
  enter: string;
}
const FIELDS: Record<string, Field> = {
  'a title': { open: (page) => run(page, 'openEventModal'), enter: type('#evt-title') },
  'the phone’s line': {
    phone: true,
    open: (page) => page.tap('.day-cell.today'),
    enter: type('#m-quick-evt-input'),
  },
  'a quote’s memo': {
    open: (page) => run(page, 'openQuoteStatementManagerModal', '', ''),
    enter: type('#qsm-memo'),
  },
  'a paper’s text': {
    open: (page) => run(page, 'openOcrReceiptModal'),
    enter: `${type('#ocr-raw-text')} parseOcrRawTextManual(); await painted();`,
  },
  'the assistant': { open: async () => {}, enter: 'await handleUserCommand(text); await painted();' },
};

test.each(Object.entries(FIELDS))('%s takes a long text at once', async (_, { phone, open, enter }) => {
  const page = await openPage({ phone, clients: [aClient({ client_name: '하늘카페' })] });
  await open(page);
  const time = await startTiming(page);
  const timed = (text: string) => time(`const text = ${JSON.stringify(text)}; ${enter}`);
  // The first text of all also compiles the readers.
  await timed('하늘카페 현수막 3만원');
  const slow: string[] = [];
  for (const length of LENGTHS)
    for (const [kind, line] of Object.entries(LINES)) {
      const ms = await timed(textOf(line, length));
      if (ms > MOST_MS) slow.push(`${length} characters of ${kind}: ${Math.round(ms)} ms`);
    }
  expect(slow).toEqual([]);
});
