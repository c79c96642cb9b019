/*
 * Checks learned prices from end to end in a browser page: how they are suggested in quotes,
 * imported from files, backed up, stored and taught by a scan. Most data enters through seeded
 * storage, chosen files or pasted text, and is read back from the page's dialogs, messages and
 * global variables. One model server serves the whole file and is reset before each test; tests
 * that need the assistant redirect their page to it and script its answers before asking. Amounts
 * in the seeded memory are without VAT, so quotes that include it expect a tenth more.
 */
import fs from 'node:fs';
import * as XLSX from '@e965/xlsx';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { aClient, WORKSPACE } from '../../test/fixtures';
import { reload } from '../../test/loading';
import { type ModelServer, startModelServer } from '../../test/model-server';
import { openPage, run, says, toastsOn } from '../../test/page';

let server: ModelServer;
beforeAll(async () => {
  server = await startModelServer();
});
afterAll(() => server.stop());
beforeEach(() => server.reset());

const GOOGLE = `AIza${'c'.repeat(35)}`;

/**
 * The client doubles as source_hash, so quotes of different clients count as different sources.
 * The quantity is 1, which makes the amount equal to the unit price.
 */
const aQuote = (client: string, items: readonly (readonly [string, number])[]) => ({
  date: '2026-01-05',
  client,
  source_hash: client,
  items: items.map(([name, unit_price]) => ({ name, unit_price, qty: 1, amount: unit_price })),
});
/**
 * The storage key carries the workspace, and the value is JSON text, as browser storage holds only
 * strings.
 */
const memory = (quotesMaster: unknown[], subcontract: unknown[] = []) => ({
  [`quote_learn_db_v1_${WORKSPACE}`]: JSON.stringify({ quotesMaster, subcontract }),
});
/**
 * The expected numbers below come from here: a sign at 1,000,000 and a crane at 300,000 in one
 * quote, and a supplier's reply of 60,000 apiece for the acrylic plate.
 */
const MEMORY = memory(
  [
    aQuote('하늘카페', [
      ['LED 채널간판', 1_000_000],
      ['크레인', 300_000],
    ]),
  ],
  [{ date: '2025-01-05', request_context: '아크릴 현판 500x700', vendor_reply: '개당 6만원입니다' }],
);

/** With the learned prices on it. */
async function openWithMemory(options: Parameters<typeof openPage>[0] = {}) {
  // The options are spread last, so a test can replace the seeded storage.
  const page = await openPage({ storage: MEMORY, ...options });
  // The learner has to exist on the window before its reload can be called.
  await page.waitForFunction(() => (window as never as { quoteAutoLearner: object }).quoteAutoLearner);
  await page.evaluate('quoteAutoLearner.reload()');
  return page;
}

test.each([
  ['qsm', 'inclusive', 'openQuoteStatementManagerModal', 'qsmItems'],
  ['evt', 'exclusive', 'openEventModal', 'pendingQuoteItems'],
])(
  'a quote shows the firm’s prices and offers the forgotten crane once (%s, VAT %s)',
  async (mode, vatMode, open, items) => {
    // Learned prices are without VAT.
    const inQuote = (price: number) => (vatMode === 'inclusive' ? (price * 11) / 10 : price);
    // With VAT included 1,000,000 reads as 1,100,000. Multiplying by 11 before dividing by 10
    // keeps these sums whole, where a factor of 1.1 could leave a fraction.
    const won = (price: number) => `${inQuote(price).toLocaleString('ko-KR')}원`;
    const page = await openWithMemory();
    await run(page, open);
    const modal = page.locator('[role=dialog]');
    // The event form keeps its quote in a folded panel, so it must be opened before the VAT mode
    // can be chosen.
    if (vatMode === 'exclusive') {
      await modal.locator('#quote-panel-box > summary').click();
      await modal.locator('#evt-quote-vat-mode').selectOption(vatMode);
    }
    // The sign has no price and so gets an offer. The plate has one, worth 100,000 without VAT,
    // from which the margin can be worked out.
    await page.evaluate(
      `${items} = [{ name: 'LED 채널간판', qty: 1, unitPrice: '' }, { name: '아크릴 현판 500x700', qty: 1, unitPrice: ${inQuote(100_000)} }]`,
    );
    await modal.getByRole('button', { name: `참고단가 ${won(1_000_000)} 적용` }).click();
    await modal.getByText('평균 적정 범위 (+0%)').waitFor();
    // The plate sells for 100,000 and costs 60,000, which leaves 40,000 or 40%. The text is the
    // same in both modes, so a price of 110,000 with VAT must be compared without it.
    await modal.getByText('예상 마진 약 +40,000원 (40%)').waitFor();

    await modal.getByRole('button', { name: `크레인 추가 (${won(300_000)})` }).click();
    // The added row is called '크레인/스카이 장비비', not '크레인', and still has to silence the offer.
    await expect.poll(() => modal.getByRole('button', { name: /크레인 추가/ }).count()).toBe(0);
    // The seeded memory has no such item, and its sum is the same in both modes, unlike that of
    // the crane.
    await modal.getByRole('button', { name: '시공비 추가 (200,000원)' }).waitFor();
    // Loading the past quote appends both of its items, even though a sign and a crane are already
    // there: three rows become five.
    await modal.getByRole('button', { name: '품목 불러오기' }).click();
    const rows = (await page.evaluate(items)) as { name: string; unitPrice: number }[];
    expect(rows.map(({ name, unitPrice }) => [name, unitPrice])).toEqual([
      ['LED 채널간판', inQuote(1_000_000)],
      ['아크릴 현판 500x700', inQuote(100_000)],
      ['크레인/스카이 장비비', inQuote(300_000)],
      ['LED 채널간판', inQuote(1_000_000)],
      ['크레인', inQuote(300_000)],
    ]);

    const context = await run<string>(page, 'buildTekvoQuoteAiContext', '지금 이 견적 마진 괜찮아?');
    expect(context).toContain(
      `단가 ${inQuote(1_000_000).toLocaleString('ko-KR')}원 (소계 ${inQuote(1_000_000).toLocaleString('ko-KR')}원) | 카테고리:LED간판/채널, 과거평균 ${inQuote(1_000_000).toLocaleString('ko-KR')}원 (+0%)`,
    );
    expect(context).toContain('하청답변: "개당 6만원입니다" (추정단가 약 60,000원)');
    expect(mode).toBe(await page.locator('.qhi-price-guide-slot').first().getAttribute('data-mode'));
  },
);

test('a learned price keeps its worth when the VAT mode changes, with the client or by hand', async () => {
  // This client has a business number, and choosing it is expected to switch the quote to prices
  // without VAT.
  const page = await openWithMemory({
    clients: [aClient({ client_name: '세금상사', biz_number: '123-45-67890' })],
  });
  await run(page, 'openQuoteStatementManagerModal');
  await page.evaluate(
    `qsmItems = [{ name: 'LED 채널간판', qty: 1, unitPrice: '' }, { name: '현수막', qty: 1, unitPrice: 50000 }]`,
  );
  await page.getByRole('button', { name: '참고단가 1,100,000원 적용' }).click();
  // Changing the quantity in between must not make the row forget that its price was learned.
  await page.locator('.qsm-inp-qty').first().fill('2');
  await run(page, 'onQsmClientInput', '세금상사', true);
  expect(await page.inputValue('#qsm-vat-mode')).toBe('exclusive');
  const prices = () => page.evaluate('qsmItems.map(({ unitPrice }) => unitPrice)');
  // The applied price goes from 1,100,000 to 1,000,000 with the mode. The 50,000 typed by hand is
  // the user's own figure and stays.
  expect(await prices()).toEqual([1_000_000, 50_000]);
  await page.selectOption('#qsm-vat-mode', 'inclusive');
  expect(await prices()).toEqual([1_100_000, 50_000]);
});

test('a quote that the assistant is to check stays as it is', async () => {
  // Requests to the model have to reach the test server before the key is verified, as that may
  // already ask it something.
  const page = await openWithMemory({ setUp: (context) => server.redirectPage(context) });
  await page.evaluate(`multiAiProviders.verifyAndSaveAnyKey('${GOOGLE}')`);
  server.script('gemini', {
    json: { reply: '• LED 채널간판 1식: 1,000,000원 권장', action: 'none', params: {} },
  });
  await run(page, 'openQuoteStatementManagerModal');
  // The price is two and a half times the learned one, so the assistant has a reason to object.
  // Its advice of 1,000,000 must appear in the drawer and leave the row at 2,500,000.
  await page.evaluate(`qsmItems = [{ name: 'LED 채널간판', qty: 1, unitPrice: 2500000 }]`);
  await page.getByRole('button', { name: '단가 검수받기' }).click();
  await page.locator('#ai-secretary-drawer').getByText('1,000,000원 권장').waitFor();
  expect(await page.evaluate('qsmItems')).toMatchObject([{ unitPrice: 2_500_000 }]);
});

test('past items stand in the list of a quote row, in the quote’s own kind of price', async () => {
  const page = await openWithMemory();
  // The search text holds only the first consonants of 채널간판, so a match also shows that searching
  // by initials works.
  const find = (options: object) =>
    run<{ name: string; unitPrice: number }[]>(
      page,
      'buildQuoteItemAutocompleteCandidates',
      'ㅊㄴㄱㅍ',
      '하늘카페',
      options,
    );
  // A gross basis turns the learned 1,000,000 into 1,100,000. In the other mode below, the past
  // item must not be offered at all.
  const [first] = await find({ mode: 'qsm', priceBasis: 'gross' });
  expect(first).toMatchObject({ name: 'LED 채널간판', unitPrice: 1_100_000, isSameClient: true });
  expect((await find({ mode: 'psm_quick' })).map(({ name }) => name)).not.toContain('LED 채널간판');
});

test('without the finance right nobody sees a learned price', async () => {
  // The page holds the same learned prices as in the other tests, so empty results come from the
  // role and not from missing data. The text for the assistant, the search and the form are each
  // checked.
  const page = await openWithMemory({ role: 'staff' });
  await run(page, 'openEventModal');
  expect(await run(page, 'buildTekvoQuoteAiContext', '현수막 얼마')).toBe('');
  expect(await run(page, 'findSimilarHistoricalQuotes', { client: '하늘카페' })).toEqual([]);
  expect(await page.locator('.qhi-similar').count()).toBe(0);
});

const CSV = '수신,하늘카페\n품목,단가\n현수막,45000\n';
const EUC_KR = Buffer.from('c7b0b8f12cb4dcb0a10ac7f6bcf6b8b72c34353030300a', 'hex');

/**
 * The sheet has prices but names no client, so the import can't tell whose they are and has to
 * ask.
 */
function workbook(): Buffer {
  const book = XLSX.utils.book_new();
  XLSX.utils.book_append_sheet(
    book,
    XLSX.utils.aoa_to_sheet([
      ['품명', '단가'],
      ['LED 채널', 500_000],
    ]),
    'a',
  );
  return XLSX.write(book, { type: 'buffer', bookType: 'xlsx' });
}

test('files are learned in a browser, each once, and their backup restores in another', async () => {
  const page = await openPage();
  await run(page, 'openQuoteStatementManagerModal');
  // One good file, the same bytes under a second name, two files that name nobody, a workbook cut
  // off after 900 bytes and a file whose name starts with '~$'.
  const files = [
    { name: '견적.csv', mimeType: 'text/csv', buffer: Buffer.from(CSV) },
    { name: '사본.csv', mimeType: 'text/csv', buffer: Buffer.from(CSV) },
    { name: '옛날.csv', mimeType: 'text/csv', buffer: EUC_KR },
    { name: '간판.xlsx', mimeType: '', buffer: workbook() },
    { name: '깨진.xlsx', mimeType: '', buffer: workbook().subarray(0, 900) },
    { name: '~$간판.xlsx', mimeType: '', buffer: Buffer.from('x') },
  ];
  await page.setInputFiles('#qhi-web-file-inp', files);
  // Only the first file counts as new at once. The copy is skipped and the cut workbook is the
  // error; the two without a client wait for an answer, and the last file appears in none of the
  // counts.
  await says(page, '신규 견적 +1건 반영 (중복 스킵 1개, 오류 1개)');
  // The waiting files count as already seen too, so all four are skipped.
  await page.setInputFiles('#qhi-web-file-inp', files.slice(0, 4));
  await says(page, '새로 학습할 파일이 없습니다! (이미 학습 완료 건너뜀 4개)');

  // Two of them name nobody.
  await page.getByRole('button', { name: 'AI 견적학습 · 확인 2' }).click();
  const answer = (file: string, whose: string) =>
    page.getByRole('listitem').filter({ hasText: file }).getByRole('button', { name: whose }).click();
  await answer('간판.xlsx', '고객에게 받는 단가');
  await answer('옛날.csv', '거래처에 주는 원가');
  // The wait for the download starts before the click, or a quick download could be missed.
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('button', { name: 'DB 백업' }).click(),
  ]);
  const backup = JSON.parse(fs.readFileSync(await download.path(), 'utf8'));
  // The answers make the workbook a second quote and the old file the one cost record.
  expect(backup.stats).toMatchObject({
    learnedQuotesCount: 2,
    learnedSubRecordsCount: 1,
    historyFilesCount: 4,
  });
  // Two damaged entries are added, one with a number for a name and one that is null. The import
  // must leave both out and still take the rest, so it reports 2 quotes.
  backup.quotesMaster.push({ items: [{ name: 5 }] }, null);

  const other = await openPage();
  // The inner stringify makes the text of the backup, the outer one a string literal that can
  // stand in the evaluated code.
  const result = await other.evaluate(
    `quoteAutoLearner.importLearnedDbJson(${JSON.stringify(JSON.stringify(backup))})`,
  );
  expect(result).toEqual({ ok: true, addedQ: 2, addedS: 1, addedH: 4 });
  // Loading the page anew shows that the import was stored and not only held in memory.
  await reload(other);
  await other.evaluate('quoteAutoLearner.reload()');
  expect(await other.evaluate('__TEKVO_QUOTE_MASTER__.map(({ client }) => client).sort()')).toEqual([
    '간판',
    '하늘카페',
  ]);
});

test('a workbook with a quote for each customer teaches all of them, each with its own price', async () => {
  const page = await openPage();
  await run(page, 'openQuoteStatementManagerModal');
  const book = XLSX.utils.book_new();
  const clients = ['하늘카페', '미소치과', '참좋은분식', '금강건설', '바른약국', '새봄학원'];
  for (const [at, client] of clients.entries()) {
    // The prices run from 40,000 to 45,000, so a price given to the wrong customer would show.
    const price = 40_000 + 1000 * at;
    const rows = [
      [`${client} 귀하`],
      ['품목', '수량', '매입단가', '단가', '금액'],
      ['현수막', 2, 9000, price, 2 * price],
    ];
    XLSX.utils.book_append_sheet(book, XLSX.utils.aoa_to_sheet(rows), client);
  }
  const buffer = XLSX.write(book, { type: 'buffer', bookType: 'xlsx' });
  await page.setInputFiles('#qhi-web-file-inp', [{ name: '견적모음.xlsx', mimeType: '', buffer }]);
  await says(page, '신규 견적 +6건 반영');
  const learned = await page.evaluate(
    '__TEKVO_QUOTE_MASTER__.map(({ client, items }) => [client, items[0].unit_price].join(" ")).sort()',
  );
  expect(learned).toEqual(clients.map((client, at) => `${client} ${40_000 + 1000 * at}`).sort());
});

test('a browser without room keeps what it learned and says so once', async () => {
  const page = await openPage();
  // Here the import gets an object, not text as in the backup test; both forms are accepted.
  const learn = (client: string) =>
    page.evaluate(
      `quoteAutoLearner.importLearnedDbJson(${JSON.stringify({ quotesMaster: [aQuote(client, [['현수막', 5000]])] })})`,
    );
  // Only writes of the learned prices fail, while other keys are stored as usual. The page keeps
  // the real function, so that makeRoom can put it back.
  await page.evaluate(`
    const { setItem } = Storage.prototype;
    Storage.prototype.setItem = function (key, text) {
      if (key.startsWith('quote_learn')) throw new Error('full');
      setItem.call(this, key, text);
    };
    window.makeRoom = () => { Storage.prototype.setItem = setItem; };`);
  await learn('가');
  await learn('나');
  const toasts = await toastsOn(page);
  // Two failed writes give one warning between them, and neither import may claim to be complete.
  expect(toasts.filter((text) => text.includes('저장하지 못했습니다'))).toHaveLength(1);
  expect(toasts.filter((text) => text.includes('복원 완료'))).toEqual([]);
  await run(page, 'makeRoom');
  await learn('다');
  await reload(page);
  await page.evaluate('quoteAutoLearner.reload()');
  // The third import stores all that is in memory, so the two quotes that found no room are there
  // as well after the reload.
  expect(await page.evaluate('__TEKVO_QUOTE_MASTER__.length')).toBe(3);
});

test('a pasted price is read, corrected and saved as a cost; an overtaken answer is dropped', async () => {
  const page = await openPage({ setUp: (context) => server.redirectPage(context) });
  await page.evaluate(`multiAiProviders.verifyAndSaveAnyKey('${GOOGLE}')`);
  const answer = (name: string) => ({
    json: { doc_type: 'subcontract_quote', client: name, items: [{ name, unit_price: 30_000 }] },
  });
  // Answers go out in the order in which requests reach the server. The first paste is held back,
  // so the second one gets '아크릴 현판' and the first gets '늦은 답'.
  server.script('gemini', answer('아크릴 현판'), answer('늦은 답'));
  let answerFirst = () => {};
  const isReleased = new Promise<void>((resolve) => {
    answerFirst = resolve;
  });
  // Only the first request is caught. Once released, it falls through to the redirect that was set
  // up with the page.
  await page.route(
    '**/*:generateContent*',
    async (route) => {
      await isReleased;
      await route.fallback();
    },
    { times: 1 },
  );
  await page.evaluate('quoteAutoLearner.openLearningOcrModal()');
  const scanner = page.locator('#qhi-learn-ocr-modal');
  for (const text of ['다른 문서', '현판 3만원']) {
    await scanner.locator('.modal-body').evaluate((body, text) => {
      const clipboardData = new DataTransfer();
      clipboardData.setData('text', `${text} 붙여넣은 견적`);
      body.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
    }, text);
  }
  await scanner.getByText('AI OCR 추출 완료! (1개 품목 인식').waitFor();
  // The listener is in place before the release, and the body is awaited as well, so the late
  // answer has arrived before the form is used.
  const late = page.waitForResponse(/generateContent/);
  answerFirst();
  await (await late).finished();

  const price = scanner.getByRole('textbox', { name: '단가' });
  await price.fill('35,000');
  await page.click('#qlo-save-btn');
  // The client's name shows that the late answer didn't replace the review.
  await says(page, '[아크릴 현판] 1개 품목 → 하청 매입 원가 DB 반영됨');
  await price.fill('36,000');
  await page.click('#qlo-save-btn');
  const cases = '__TEKVO_SUBCONTRACT_ACRYLIC__.all_records.map((record) => record.vendor_reply)';
  // One record remains after two saves, because the correction takes the place of the first price.
  await expect.poll(() => page.evaluate(cases)).toEqual(['36,000원']);
  // What the browser had stored before the correction doesn't come back.
  await page.evaluate('quoteAutoLearner.reload()');
  expect(await page.evaluate(cases)).toEqual(['36,000원']);
  expect(await page.evaluate('__TEKVO_QUOTE_MASTER__.length')).toBe(0);
});
