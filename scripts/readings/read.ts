/** What the program makes of typed texts: in the job form, on the phone's line and at the assistant. */
import fs from 'node:fs';
import path from 'node:path';
import { readWithoutModel } from '../../src/ai-secretary/language/last-resort';
import { parseLocalKoreanCommand } from '../../src/ai-secretary/language/rules';
import { readTold } from '../../src/ai-secretary/language/told-clauses';
import { surroundingsNow } from '../../src/ai-secretary/surroundings';
import { bindEventAutomatics } from '../../src/calendar/automatics/event-form';
import { openMoney } from '../../src/calendar/automatics/open-money';
import { eventDraft } from '../../src/calendar/event-modal/draft';
import { openEventModal } from '../../src/calendar/event-modal/open';
import { openMoneyIn, quickEvent } from '../../src/calendar/phone/quick-add';
import { announceRows } from '../../src/core/data/derived';
import { state } from '../../src/core/state';
import { today } from '../../src/core/values/dates';
import { aClient, USERS } from '../../test/fixtures';
import { aDocument, booksOf } from '../../test/ledger';
import { textsOfTables } from '../../test/table-texts';
import { testFiles } from '../test-kinds.mjs';

/** Customers and suppliers, some of whom owe or are owed. */
function openBooks() {
  const names = ['하늘카페', '미소치과', '(주)정우건설', '한빛상사', '김영희', '대한아크릴', '종로타일'];
  state.currentUser = USERS.admin;
  state.clients = names.map((client_name) => aClient({ client_name }));
  announceRows('cal_clients', 'remote');
  booksOf(
    aDocument('purchase', 500_000, { party: '대한아크릴' }),
    aDocument('sales', 300_000, { party: '하늘카페' }),
    aDocument('sales', 1_500_000, { party: '(주)정우건설' }),
  );
}

function inForm(title: string) {
  openEventModal('', today());
  eventDraft.set({ title });
  const { client, amount, paidAmount, expenseAmount, quoteItems } = eventDraft.get();
  const items = quoteItems.map(({ name, qty }) => `${name} ${qty}`);
  return { client, amount, paidAmount, expenseAmount, items, options: openMoney(eventDraft.get()) };
}

function onPhone(line: string) {
  const { client_name, amount, paid_amount, expense_amount, start_date } = quickEvent(line);
  return { client_name, amount, paid_amount, expense_amount, start_date, options: openMoneyIn(line) };
}

function toAssistant(said: string) {
  const around = surroundingsNow();
  return parseLocalKoreanCommand(said, around) ?? readWithoutModel(readTold(said, around)) ?? 'nothing';
}

const READERS = { 'job form': inForm, 'phone’s line': onPhone, assistant: toAssistant };

/** An id is another one in each run. */
const ID = /[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}/g;

const COMMENT = /\/\*[\s\S]*?\*\/|^\s*\/\/.*/gm;
/** The code of a folder's readers. */
function sourcesIn(folder: string): string[] {
  const at = path.join(import.meta.dirname, '../../src', folder);
  const files = fs.readdirSync(at, { recursive: true, encoding: 'utf8' });
  const readers = files.filter((file) => /(?<!\.test)\.ts$/.test(file));
  return readers.map((file) => fs.readFileSync(path.join(at, file), 'utf8'));
}

/** What the comments name as an example is why a condition is there: "간판 60 계약금 20". */
const textsOfComments = (): string[] =>
  ['korean', 'books', 'ai-secretary', 'calendar']
    .flatMap(sourcesIn)
    .flatMap((code) => code.match(COMMENT) ?? [])
    .flatMap((comment) =>
      Array.from(comment.replace(/\n\s*\*/g, '').matchAll(/"([^"]*)"/g), ([, text = '']) => text),
    )
    .filter((text) => /[가-힣]/.test(text));

/** Each word that the readers know, among others: before a price and behind it. */
function textsOfWords(): string[] {
  const words = sourcesIn('korean').flatMap((source) => {
    const code = source.replace(COMMENT, '');
    // What is longer is a list of letters.
    return code.match(/(?<![가-힣])[가-힣]{2,7}(?![가-힣])/g) ?? [];
  });
  return [...new Set(words)].flatMap((word) => [`하늘카페 ${word} 간판 30만원`, `하늘카페 30만원 ${word}`]);
}

/** Every Korean text of this checkout's tests and comments, and some with each word of the vocabulary, by reader. One of several parts. */
export default function readAll(part: number, parts: number): Record<string, string> {
  const tables = testFiles().flatMap((file) => /(.+)\.test\.ts$/.exec(file)?.[1] ?? []);
  const all = new Set([...textsOfTables(tables), ...textsOfComments(), ...textsOfWords()]);
  const texts = [...all].filter((_, at) => at % parts === part);
  const nothing = () => null;
  const document = { getElementById: nothing, querySelector: nothing, body: { dataset: {} } };
  Object.assign(globalThis, { document, window: { addEventListener: nothing } });
  openBooks();
  bindEventAutomatics();
  return Object.fromEntries(
    Object.entries(READERS).flatMap(([where, read]) =>
      texts.map((text) => [`${where}: ${text}`, JSON.stringify(read(text)).replace(ID, 'id')]),
    ),
  );
}
