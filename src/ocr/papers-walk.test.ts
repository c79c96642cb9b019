/**
 * Photographed papers of all kinds, misread as engines do. What the capture studio proposes is what the paper says, or the
 * form shows its doubt beside it. `PAPERS=5000` reads more of them, `PAPERS_FROM=17 PAPERS=1` repeats one.
 */
import { h } from 'preact';
import { render } from 'preact-render-to-string';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { aClient } from '../../test/fixtures';
import { aDocument, booksOf } from '../../test/ledger';
import {
  type Acquaintances,
  type MadePaper,
  makePaper,
  type Party,
  strangerOf,
} from '../../test/made-papers';
import { openFirm } from '../../test/no-page';
import { randomOf } from '../../test/random';
import { announceRows } from '../core/data/derived';
import { state } from '../core/state';
import type { Memo } from '../core/types';
import { reconstructTableTextFromPaddleBoxes } from './reading/table-text';
import { DocumentForm } from './screen/form';
import { readTextIntoForm } from './studio/fill';
import { clearOcrExtractedFieldsOnly, ocrDraft, studio } from './studio/state';

const FROM = Number(process.env['PAPERS_FROM'] ?? 0);
const MANY = Number(process.env['PAPERS'] ?? 300);
const TODAY = '2026-03-10';

/**
 * One seeded generator makes our firm, then the clients, then the suppliers. Adding or moving a
 * name can therefore change the parties after it.
 */
const random = randomOf(4711);
const called = (...names: string[]): Party[] => names.map((name) => strangerOf(random, name));
const known: Acquaintances = {
  us: { ...strangerOf(random, '한빛광고기획'), bizNo: '214-87-30519' },
  clients: called(
    ...[
      '하늘카페',
      '금강건설',
      '푸른솔치과',
      '서한빌딩',
      '(주)세종유통',
      '바다식당',
      '온누리약국',
      '주식회사 라임',
    ],
    ...['대성교회', '행복요양원', '김영희'],
  ),
  suppliers: called(
    ...['대명아크릴', '(주)가나자재', '동아철강', '우리실사출력', '한솔목재상사', '신광페인트', '빛나엘이디'],
    ...['(주)하나스카이', '태양공구백화점'],
  ),
};

beforeEach(() => {
  const clientOf = ({ name, bizNo }: Party) => aClient({ client_name: name, biz_number: bizNo });
  openFirm(
    [
      ...known.clients.map(clientOf),
      ...known.suppliers.map((party) => ({ ...clientOf(party), grade: 'partner' as const })),
    ],
    `${TODAY}T09:00:00+09:00`,
  );
  const { name: companyName, bizNo } = known.us;
  const profile = { id: 'profile', scope: 'supplier_cfg', content: JSON.stringify({ companyName, bizNo }) };
  state.memos = [profile as Memo];
  announceRows('cal_memos', 'remote');
  // Only the first five suppliers have a purchase in the books; the others are known as partners
  // without any history.
  booksOf(...known.suppliers.slice(0, 5).map(({ name }) => aDocument('purchase', 33_000, { party: name })));
});
afterEach(() => void vi.useRealTimers());

/** A legal form that an engine lost changes nothing for a known party. */
const plain = (name: string) => name.replace(/주식회사|\(주\)|\s/g, '');
/**
 * Compares rows by their amounts alone, in any order: 2 x 5,000 equals 1 x 10,000. An empty cell
 * counts as 0. Sorting as text is enough, since both sides are sorted alike.
 */
const amountsOf = (rows: readonly { qty: number | ''; price: number | '' }[]) =>
  rows
    .map(({ qty, price }) => Number(qty) * Number(price))
    .sort()
    .join();

/** What the form says otherwise than the paper, without a doubt beside it. */
function wrongInSilence({ boxes, truth }: MadePaper): { wrong: string[]; asked: boolean; text: string } {
  // The boxes are put together into text as for a real recognition, so the layout step is tested
  // too. Each box is given by two opposite corners, with the same confidence.
  const text = reconstructTableTextFromPaddleBoxes(
    boxes.map(({ text, left, right, top, bottom }) => ({
      text,
      mean: 0.9,
      box: [
        [left, top],
        [right, bottom],
      ],
    })),
  );
  // The draft and the studio are shared by all papers, so what the paper before left in the fields
  // has to go first.
  clearOcrExtractedFieldsOnly();
  // Every paper starts as a purchase, and the opener chose that. For a sale or a giro bill the
  // reading itself must change the side.
  studio.patch({ image: 'data:,', source: 'purchase_ledger', mode: 'purchase', modeBy: 'opener' });
  readTextIntoForm(text);
  // Rendered only after the reading, because the doubts are looked for in the markup that the form
  // shows for this draft.
  const html = render(h(DocumentForm, {}));
  const { mode } = studio.get();
  const form = ocrDraft.get();
  const wrong: string[] = [];
  let asked = false;
  // A difference is excused when the form has no total or when an attribute value in the markup
  // begins with one of the named doubts. A check without doubts, such as payment, is excused only
  // by a missing total.
  const check = (what: string, isRight: boolean, ...doubts: string[]) => {
    if (isRight) return;
    // Nothing can be saved without its sum.
    if (!form.total || doubts.some((doubt) => html.includes(`"${doubt}`))) asked = true;
    else wrong.push(what);
  };
  // A price list has no sum to pay, so any total read from it is an error unless the sums note
  // shows.
  if (truth.kind === '가격표') {
    check('total', !form.total, 'ocr-sums-note');
    return { wrong, asked, text };
  }
  const { side, party, kind } = truth;
  const isNamed = form.vendorName === party || plain(form.vendorName) === plain(party);
  check('side', side === mode, 'ocr-side-note');
  check('party', side === 'none' || side === 'giro' || isNamed, 'ocr-party-note');
  // A form in giro mode keeps the paper's date as its due date.
  check('date', (mode === 'giro' ? form.dueDate : form.date) === truth.date, 'ocr-date-note');
  check('total', form.total === truth.total, 'ocr-sums-note');
  // For these papers neither VAT, payment nor rows are compared.
  if (side === 'giro' || kind === '입금증') return { wrong, asked, text };
  // One won of difference is left for rounding.
  check('VAT', Math.abs(form.vat - truth.vat) <= 1, 'ocr-sums-note');
  // Where the paper doesn't say whether it was paid, receipts and card slips count as paid and
  // other kinds as unpaid.
  const { isPaid = kind === '영수증' || kind === '카드전표' } = truth;
  check('payment', isPaid === form.payStatus.startsWith('paid'));
  const rows = form.items.map(({ qty, unitPrice: price }) => ({ qty, price }));
  // A paper whose truth lists no rows accepts whatever rows the form proposes.
  const isRead = !truth.rows.length || amountsOf(rows) === amountsOf(truth.rows);
  check('rows', isRead, 'ocr-sums-note', 'notice warn left-out-rows');
  return { wrong, asked, text };
}

test('a paper is read as it says, or with a doubt that shows', () => {
  const failures: string[] = [];
  // Counts papers with at least one excused difference. With 300 papers it must stay below 101;
  // the added 1 lets a single repeated paper ask, as 1 is less than 1.33.
  let asked = 0;
  for (let seed = FROM; seed < FROM + MANY; seed++) {
    const paper = makePaper(seed, known, TODAY);
    const read = wrongInSilence(paper);
    if (read.asked) asked++;
    // The draft still holds this paper here, since it is cleared only when the next one is read.
    // Its raw text is blanked because the text is printed after it.
    if (read.wrong.length)
      failures.push(
        `paper ${seed}: ${read.wrong}\n${JSON.stringify(paper.truth)}\n${paper.tags}\n${JSON.stringify({ ...ocrDraft.get(), rawText: '' })}\n${read.text}`,
      );
  }
  // Joined into one string, so that a failing run prints every wrong paper and not just the first.
  expect(failures.join('\n\n')).toBe('');
  // A form that asked about every paper would be no help.
  expect(asked).toBeLessThan(1 + MANY / 3);
}, 600_000);
