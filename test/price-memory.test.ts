/** A folder of past quotes is learned by the running program, and the next quote knows their prices. */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import * as XLSX from '@e965/xlsx';
import iconv from 'iconv-lite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { HOST_ID } from '../main/host';
import { type ModelServer, startModelServer } from './model-server';
import { type Program, startProgram } from './program';
import { says } from './toasts';

const home = fs.mkdtempSync(path.join(os.tmpdir(), 'prices-'));
const folder = path.join(home, '과거 견적서');
let models: ModelServer;
let program: Program;

const table = (client: string, price: number) => [
  ['수신', client],
  ['품목', '단가'],
  ['LED 채널간판', price],
];
/**
 * Prices stay plain numbers such as 1000000: a thousands separator would be a comma and split the
 * cell in two.
 */
const csv = (client: string, price: number) =>
  table(client, price)
    .map((row) => row.join())
    .join('\n');

function workbook(bookType: XLSX.BookType, client: string): Buffer {
  const book = XLSX.utils.book_new();
  XLSX.utils.book_append_sheet(book, XLSX.utils.aoa_to_sheet(table(client, 1_000_000)), '견적');
  return XLSX.write(book, { type: 'buffer', bookType });
}

/**
 * The reply, 4만5천원 or 45,000 won apiece, is a supplier's price, so it counts as a subcontract
 * price and not as a customer's quote.
 */
const CHAT = `--------------- 2024년 3월 5일 화요일 ---------------
[김대표] [오전 9:10] 500*700 5T 다보현판 얼마예요?
[대한아크릴] [오전 9:12] 개당 4만5천원입니다`;

function put(name: string, content: string | Buffer): void {
  const file = path.join(folder, name);
  fs.mkdirSync(path.dirname(file), { recursive: true });
  fs.writeFileSync(file, content);
}

beforeAll(async () => {
  models = await startModelServer();
  const excel = workbook('xlsx', '하늘카페');
  // The same bytes go under two names: one is learned, the other is the single duplicate in the
  // scan's report.
  put('2024/간판.xlsx', excel);
  put('보관/간판 사본.xlsx', excel);
  // A workbook is a zip archive with its directory at the end, so the first 900 bytes alone can't
  // be opened. This is the one error in the report.
  put('깨진.xlsx', excel.subarray(0, 900));
  put('옛날.xls', workbook('biff8', '금강건설'));
  put('견적.csv', csv('미소치과', 1_000_000));
  put('옛날.csv', iconv.encode(csv('행복약국', 1_000_000), 'euc-kr'));
  put('카톡.txt', CHAT);
  put('스캔.pdf', '%PDF-1.4 a scan');
  program = await startProgram({
    // Runs before the program does, so the folder is in its settings from the first start.
    init(userDataDir) {
      const data = path.join(userDataDir, 'nv_data');
      fs.mkdirSync(data, { recursive: true });
      const config = path.join(data, `zodaz_config_${HOST_ID}.json`);
      fs.writeFileSync(config, JSON.stringify({ quoteLearnFolder: folder }));
    },
  });
});
afterAll(async () => {
  await program?.stop();
  await models?.stop();
  fs.rmSync(home, { recursive: true, force: true });
});

/**
 * Reads `program` at each call, so it still works after a restart has replaced it. Duplicates are
 * kept, which lets a count reveal a quote that was learned twice.
 */
const clients = () =>
  program.page.evaluate('__TEKVO_QUOTE_MASTER__.map(({ client }) => client).sort()') as Promise<string[]>;

test('every kind of file is learned, and one that comes later by itself', async () => {
  const { page } = program;
  await models.redirectPage(page.context());
  await page.evaluate(`multiAiProviders.verifyAndSaveAnyKey('AIza${'c'.repeat(35)}')`);
  // 한솔문구 stands in no file: it is the scripted answer for the PDF, which has no text to read.
  models.script('gemini', {
    json: {
      ...{ is_quote: true, doc_type: 'customer_quote', client: '한솔문구' },
      items: [{ name: 'LED 채널', unit_price: 1_000_000 }],
    },
  });
  await page.evaluate('openQuoteStatementManagerModal()');
  await page.getByRole('button', { name: 'AI 견적학습' }).click();
  await page.getByRole('button', { name: '지금 스캔' }).click();
  // The five are one of the two equal workbooks, the old .xls, both CSV files and the PDF; the
  // chat gives the subcontract price.
  await says(page, '신규 견적 +5건, 하청단가 +1건 반영 (중복 스킵 1개, 오류 1개)');
  expect(await clients()).toEqual(['금강건설', '미소치과', '하늘카페', '한솔문구', '행복약국']);

  put('2025/새 견적.csv', csv('라임아울렛', 1_000_000));
  await expect.poll(clients).toContain('라임아울렛');
  await page.locator('.qsm-inp-name').first().fill('LED 채널');
  // Learned without VAT, and offered with it, as a new quote's prices are.
  await page.getByRole('button', { name: '참고단가 1,100,000원 적용' }).waitFor();
});

test('a program that is killed while it learns has lost nothing that it knew', async () => {
  // With the six clients known so far, these 80 files (10 to 89) make 86.
  for (let n = 10; n < 90; n++) put(`많이/${n}.csv`, csv(`손님 ${n}`, 1_000_000 + n));
  const known = await program.page.evaluate(async () => {
    const learner = window as unknown as { __TEKVO_QUOTE_MASTER__: unknown[] } & {
      quoteAutoLearner: { scanNow(): void };
    };
    learner.quoteAutoLearner.scanNow();
    // At 26 about twenty of the 80 are learned, so the kill falls in the middle of the scan.
    while (learner.__TEKVO_QUOTE_MASTER__.length < 26) await new Promise((next) => setTimeout(next, 1));
    // A busy machine may take its time to kill it: until then the page gets no further.
    setTimeout(() => {
      for (;;);
    });
    // The endless loop runs as a later task, so this number still gets out before the page
    // freezes.
    return learner.__TEKVO_QUOTE_MASTER__.length;
  });
  await program.kill();

  program = await startProgram({ userDataDir: program.userDataDir });
  await program.page.evaluate('quoteAutoLearner.reload()');
  const kept = (await clients()).length;
  // Every second file is saved, and two are read at a time.
  expect(kept).toBeGreaterThanOrEqual(known - 3);
  // Had all 86 been kept, the scan would have finished before the kill and the test would prove
  // nothing.
  expect(kept).toBeLessThan(86);
  await program.page.evaluate('quoteAutoLearner.scanNow()');
  // Waits for 86 different clients; the next line then makes sure that none of them is in the list
  // twice.
  await expect.poll(async () => new Set(await clients()).size).toBe(86);
  expect(await clients()).toHaveLength(86);
});

test('whoever founds another calendar at this PC sees none of these prices, and they are there again afterwards', async () => {
  const { page } = program;
  const enter = (code: string) => page.evaluate(`applyWorkspaceSwitch('${code}', '새 회사')`);
  // Kept for the way back at the end. The next test relies on 'another-firm' having been entered
  // here.
  const firm = (await page.evaluate('state.workspaceId')) as string;
  const learned = await clients();
  await enter('another-firm');
  expect(await clients()).toEqual([]);
  await page.evaluate('quoteAutoLearner.reload()');
  expect(await clients()).toEqual([]);
  // Nor does it learn from the firm's folder.
  await page.evaluate('quoteAutoLearner.scanNow()');
  expect(await clients()).toEqual([]);
  await enter(firm);
  await expect.poll(clients).toEqual(learned);
});

test('prices that an earlier version had learned stay with every calendar that this PC had, and reach no later one', async () => {
  const enter = (code: string) => program.page.evaluate(`applyWorkspaceSwitch('${code}')`);
  const store = path.join(program.userDataDir, 'nv_data/quote_learning');
  const firm = (await program.page.evaluate('state.workspaceId')) as string;
  await program.stop();
  // Subfolders and workspace.json go, so the next start has only the loose files of the store to
  // work from. The program is stopped first, or it could write to the store meanwhile.
  for (const entry of fs.readdirSync(store, { withFileTypes: true }))
    if (entry.isDirectory() || entry.name === 'workspace.json')
      fs.rmSync(path.join(store, entry.name), { recursive: true });

  program = await startProgram({ userDataDir: program.userDataDir });
  await expect.poll(clients).toHaveLength(86);
  await enter('another-firm');
  await expect.poll(clients).toHaveLength(86);
  // Unlike 'another-firm', this calendar was not entered before the restart, so it gets none of
  // the 86.
  await enter('founded-later');
  await program.page.evaluate('quoteAutoLearner.reload()');
  expect(await clients()).toEqual([]);
  await enter(firm);
  await expect.poll(clients).toHaveLength(86);
});
