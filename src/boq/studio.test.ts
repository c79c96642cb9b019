/*
 * Drives the studio in a browser page and checks both what the screen shows and what the work
 * records hold. A test opens the page, usually through openStudio, acts on labels and visible
 * texts as a user would, and then reads figures from the screen or records through stored.
 * Workbooks travel between the tests' pages as real files: some are downloaded from one page and
 * loaded into another, some are built here cell by cell. Each test opens its own page, so none
 * relies on what another has left.
 */
import fs from 'node:fs';
import { read, utils, write } from '@e965/xlsx';
import type { Frame, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { WORKSPACE } from '../../test/fixtures';
import { reload } from '../../test/loading';
import { openPage, run, says, takeErrors, toastsOn } from '../../test/page';
import type { BoqMasterDb, BoqProject } from './model/types';

/**
 * These names serve twice: as keys of the localStorage seeds and as names of the records that
 * stored reads.
 */
const ACTIVE = 'zodaz_boq_active_project_v1';
const MASTER = 'zodaz_boq_master_db_v1';

/** A seed in localStorage stands for a device that was used before the records had a safer place. */
const stored = <T>(page: Page, name: string) => run<T>(page, 'readWorkRecord', WORKSPACE, name);
/**
 * A part of the label is enough, but it must fit one box only, since Playwright refuses to read a
 * text from several matches.
 */
const figure = (page: Page, label: string) =>
  page.locator('.nb-kpi', { hasText: label }).locator('b').textContent();
const showTab = (page: Page, tab: string) => page.click(`[data-nbtab=${tab}]`);
/**
 * Reads the saved record, not the screen, and always from the first section. It counts rows from
 * 0, as data-index does, while the labels of the cells count from 1: '수량 1' is the quantity of
 * item 0.
 */
const item = async (page: Page, at = 0) => (await stored<BoqProject>(page, ACTIVE)).sections[0]!.items[at]!;

/**
 * Opens through the same function that the page calls. Without a tab the studio stays on the one
 * it starts with.
 */
async function openStudio(options?: Parameters<typeof openPage>[0], tab?: string) {
  const page = await openPage(options);
  await run(page, 'openZodazBoqStudioModal', tab);
  return page;
}

test('the search fills the bill by keyboard alone', async () => {
  const page = await openStudio();
  await page.fill('#nb-quick-search', '석고');
  // The proposals are noted before a key is pressed, because the expected rows are the second and
  // then the first of them.
  const [first, second] = await page.locator('.nb-candidate-name b').allTextContents();
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  // Typed without another click, so this works only if the focus has stayed in the search after
  // the first choice.
  await page.keyboard.insertText('석고');
  await page.keyboard.press('Enter');
  expect([(await item(page)).name, (await item(page, 1)).name]).toEqual([second, first]);
  // The list that opens by itself proposes nothing.
  await page.keyboard.press('Enter');
  // A third Enter must not add a row.
  expect(await page.locator('#nb-body tbody [data-index]').count()).toBe(2);
});

test('a bill is written from the search, follows its prices, and survives a restart', async () => {
  const page = await openPage();
  // The page's own screens keep the title bar in reach, and the studio opens in front of them.
  await run(page, 'openPurchaseStatementManagerModal', '', 'sales');
  // This click fails if the purchase window covers the button, and the next steps fail if the
  // studio opens behind that window.
  await page.click('#btn-zodaz-boq-top');
  await page.fill('#nb-project-title', '시청 별관');
  // The search takes initial consonants: these three stand for 강마루.
  await page.fill('#nb-quick-search', 'ㄱㅁㄹ');
  await page.locator('.nb-candidate', { hasText: '강마루 깔기' }).click();
  await page.fill('[aria-label="수량 1"]', '1,200');
  // The click that leaves the edited cell is the one that adds the next row.
  await page.getByText('+ 빈 품목 직접추가').click();
  // The separator is read as part of the number, and changing only the quantity leaves the row
  // tied to its analysis.
  expect(await item(page)).toMatchObject({ name: '강마루 깔기', qty: 1200, manualOverride: false });
  // The new row takes what is typed next.
  await page.keyboard.insertText('안전망');
  await page.keyboard.press('Tab');
  expect((await item(page, 1)).name).toBe('안전망');
  // Leaving the cell by Tab saves the name without adding a third row.
  expect(await page.locator('#nb-body tbody [data-index]').count()).toBe(2);
  expect(await page.locator('[data-index="1"] [title=삭제] svg').isVisible()).toBe(true);

  await page.locator('[data-index="0"]').getByText('일위').click();
  // The row's own button has led to its analysis, where the price of the first component is
  // changed.
  await page.fill('[aria-label="재료단가 1"]', '50000');
  await page.keyboard.press('Enter');
  await showTab(page, 'boq');
  // Nothing was typed in the bill itself. At the 1.05 that the vault test reads for this first
  // component, 50,000 gives 52,500, and the other 2,880 come from the rest of the analysis.
  const followed = await page.inputValue('[aria-label="재료비단가 1"]');
  expect(followed).toBe('55,380');

  // A price typed by hand keeps its decimals and marks the row as overridden. Tab has to reach the
  // next price cell although saving redraws the table.
  await page.fill('[aria-label="재료비단가 1"]', '10.5');
  await page.keyboard.press('Tab');
  expect(await page.evaluate(() => document.activeElement?.getAttribute('aria-label'))).toBe('노무비단가 1');
  expect(await item(page)).toMatchObject({ matUnit: 10.5, manualOverride: true });
  // Korean number words are understood: 1만2천 is 10,000 + 2,000, and -5천 is -5,000. Filling the
  // next cell leaves this one and so saves it; the last cell needs the Tab.
  await page.fill('[aria-label="노무비단가 1"]', '1만2천');
  await page.fill('[aria-label="경비단가 1"]', '-5천');
  await page.keyboard.press('Tab');
  expect(await item(page)).toMatchObject({ matUnit: 10.5, labUnit: 12_000, expUnit: -5000 });

  const total = await figure(page, '총 공사비');
  // Pressed while the page still asks which firm it belongs to.
  await page.addInitScript(() => {
    // Answers after 300 ms with an empty configuration. The script is installed before the reload,
    // so it is in place when the page's own code starts.
    const getConfig = () => new Promise((resolve) => setTimeout(resolve, 300, {}));
    Object.assign(window, { calendarApp: { getConfig } });
  });
  // Returns as soon as the navigation is committed. Waiting for the full load would let the 300 ms
  // pass before the click.
  await page.reload({ waitUntil: 'commit' });
  await page.click('#btn-zodaz-boq-top');
  // The early click must still end in the saved bill, with the same total and title, and not in an
  // empty one.
  expect([await figure(page, '총 공사비'), await page.inputValue('#nb-project-title')]).toEqual([
    total,
    '시청 별관',
  ]);
});

test('without the finance right the studio opens after the PIN', async () => {
  const page = await openPage({ role: 'staff' });
  await page.click('#btn-zodaz-boq-top');
  // The reason shown is the text that openZodazBoqStudioModal hands to the prompt.
  await page.locator('#finance-pin-reason', { hasText: '내역서' }).waitFor();
  // Nothing of the bill may be drawn behind the question.
  expect(await page.locator('#nb-body').count()).toBe(0);
  await run(page, 'closeModal', 'finance-pin-modal');
  // Stands for a PIN entered correctly; the studio is then opened by a call of its own.
  await page.evaluate(() => sessionStorage.setItem('zodaz_finance_session_unlocked', 'true'));
  await run(page, 'openZodazBoqStudioModal');
  await page.locator('#nb-body').waitFor();
});

test('a syllable in a cell survives a redraw, and its Enter commits nothing', async () => {
  const page = await openStudio();
  await page.getByText('+ 빈 품목 직접추가').click();
  await page.fill('[aria-label="품명 1"]', '');
  // Only the browser's debugging protocol can hold a syllable in composition; ordinary typing
  // would finish it at once.
  const session = await page.context().newCDPSession(page);
  const compose = (text: string) =>
    session.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
  await compose('가');
  // Jumping to a section redraws the studio in the middle of the syllable. If the cell were
  // replaced, the composition would be lost with it.
  await run(page, '__zodazJumpSec', 0);
  await compose('간');
  // An input method sends such an Enter to finish a syllable, so it must not count as the Enter
  // that saves the cell.
  await page.dispatchEvent('[aria-label="품명 1"]', 'keydown', { key: 'Enter', isComposing: true });
  // The record still has the name that the new row was given, although the cell was emptied and
  // half filled since.
  expect((await item(page)).name).toBe('새 품목');
  await page.keyboard.insertText('간');
  await page.keyboard.insertText('판');
  await page.keyboard.press('Enter');
  expect((await item(page)).name).toBe('간판');
});

test('sections and analyses: questions answered with nothing change nothing', async () => {
  const page = await openStudio();
  // Opens a question and answers it: null leaves by Escape, a list fills the inputs in order and
  // presses the main button. An empty list therefore confirms without typing.
  const answer = async (open: string, texts: string[] | null) => {
    await page.getByRole('button', { name: open, exact: true }).click();
    const dialog = page.getByRole('alertdialog');
    if (!texts) return page.keyboard.press('Escape');
    for (const [at, text] of texts.entries()) await dialog.locator('input').nth(at).fill(text);
    await dialog.locator('.nb-main').click();
  };
  await answer('+ 공종', null);
  await answer('+ 공종', ['  ']);
  // Neither Escape nor a name of blanks may add to the nine sections of a new bill.
  expect((await stored<BoqProject>(page, ACTIVE)).sections).toHaveLength(9);
  await answer('+ 공종', [' 타일공사 ']);
  // The blanks around the name are gone, and the new section stands last.
  expect((await stored<BoqProject>(page, ACTIVE)).sections[9]).toMatchObject({
    code: '010110',
    name: '타일공사',
  });
  // Deletes the section just added, as it is the open one; the studio then shows the one before
  // it.
  await answer('공종 삭제', []);
  await page.getByRole('heading', { name: '0105 작업부산물' }).waitFor();

  await showTab(page, 'ilwi');
  // The unit is left empty here, and the record is expected to have M2.
  await answer('+ 신규', ['간판 청소', '', '']);
  await page.getByText('+ 구성 자재/노무 추가', { exact: true }).click();
  // 1000.7 × 0.333 is about 333.23, of which the bill shows 333원.
  await page.fill('[aria-label="노무단가 1"]', '1000.7');
  await page.fill('[aria-label="수량 1"]', '0.333');
  await page.getByText('+ 현재 공종에 바로 넣기').click();
  const [made] = (await stored<BoqMasterDb>(page, MASTER)).unitCosts;
  expect(made).toMatchObject({ name: '간판 청소', unit: 'M2' });
  await page.getByText('규격: - | 단위: M2 | 합계단가: 333원').waitFor();
});

test('a material’s price reaches the bill; a target price is solved; a fixed line replaces its rate', async () => {
  const page = await openStudio({}, 'io');
  await page.getByText('어린이집 샘플 복원').click();
  // Taken before the price changes, since the check after it is only that the figure has moved.
  const before = await figure(page, '직접공사비');
  await showTab(page, 'danga');
  await page.getByText('단가는 예시입니다').waitFor();
  await page.fill('[aria-label="단가대비표 검색"]', 'ㄱㅁㄹ');
  // Changed in the price list alone: the bill must follow through the analysis that uses the
  // material.
  await page.fill('[aria-label="강마루 재료 적용단가"]', '99,000');
  await showTab(page, 'cost');
  expect(await figure(page, '직접공사비')).not.toBe(before);

  await page.getByText('목표 도급금액 역산').click();
  // The amount may be typed with separators and the currency sign.
  await page.getByRole('alertdialog').locator('input').fill('120,000,000원');
  await page.keyboard.press('Enter');
  // The result may miss the target by a few won, because rates and cuts work in whole steps: from
  // 119,999,990 to 120,000,009 passes.
  expect(await figure(page, '순공사비 합계')).toMatch(/^(120,000,00\d|119,999,99\d)원$/);
  await page.getByText('목표 도급금액 역산').click();
  // A target below what the bill can reach is refused with a message, and the result of the
  // earlier one stays.
  await page.getByRole('alertdialog').locator('input').fill('1000');
  await page.keyboard.press('Enter');
  await says(page, '원으로 목표 금액보다 높습니다');
  expect(await figure(page, '순공사비 합계')).toMatch(/^(120,000,00\d|119,999,99\d)원$/);

  const health = page.locator('tr', { hasText: '건강보험료' }).first();
  await health.getByText('고정').click();
  await health.locator('[aria-label="건강보험료 고정 금액"]').fill('777000');
  // Changing the tab takes the focus from the field, so the amount must have been saved by then.
  await showTab(page, 'summary');
  expect((await stored<BoqProject>(page, ACTIVE)).rates).toMatchObject({
    healthInsFixed: true,
    healthInsFixedVal: 777_000,
  });
  // The same words stand in the figures at the top, so the last match is taken: the row of the
  // summary, which leads to its section in the bill.
  await page.getByText('관급자재비', { exact: true }).last().click();
  await page.getByRole('heading', { name: '0103 관급자재비' }).waitFor();
});

test('an exported workbook teaches another device its prices and opens as its bill', async () => {
  const page = await openStudio({}, 'io');
  await page.getByText('어린이집 샘플 복원').click();
  await showTab(page, 'cost');
  // The rate, the cut and the fixed amount are changed so that the totals agree later only if the
  // workbook carries these settings too.
  await page.fill('[aria-label="간접노무비 요율"]', '12.7');
  await page.getByText('천원미만 절사').click();
  await page.locator('tr', { hasText: '건강보험료' }).first().getByText('고정').click();
  await page.fill('[aria-label="건강보험료 고정 금액"]', '777000');
  await showTab(page, 'boq');
  // A name that begins with digits, as the headings of sections do in the workbook, must still
  // come back as an item.
  await page.fill('[aria-label="품명 1"]', '1200 강화유리문');
  // The wait starts together with the click; started after it, it could miss the download.
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByText('📊 A4 7시트 .xlsx').click(),
  ]);
  expect(download.suggestedFilename()).toBe('햇살어린이집 리모델링 공사_2026-03-10.xlsx');
  await says(page, '단가와 조사가격은 예시입니다');
  const figures = await page.locator('.nb-kpi b').allTextContents();
  const bytes = fs.readFileSync(await download.path());

  // The second device begins without prices, so the counts reported below come from the workbook
  // alone.
  const empty = JSON.stringify({ materials: [], unitCosts: [], sources: [] });
  const other = await openStudio({ storage: { [MASTER]: empty } }, 'io');
  await other.getByText('불러온 엑셀을 현재 내역서로 바로 열기').click();
  const file = (name: string, buffer: Buffer) => ({ name, mimeType: '', buffer });
  // The unreadable file goes first, to show that it is reported by name and doesn't keep the next
  // one from being learned.
  await other.setInputFiles('#nb-xlsx-files', [
    file('메모.xlsx', Buffer.from('not a workbook')),
    file('작년.xlsx', bytes),
  ]);
  await says(other, '✅ 엑셀 1개 학습 완료! 신규 자재 +68건, 신규 일위대가 +30건 추가됨!');
  expect(await toastsOn(other)).toContain('❌ 메모.xlsx 읽기 오류: 유효한 .xlsx(ZIP) 파일이 아닙니다.');
  // All five totals must agree, which covers the rows as well as the rates.
  expect(await other.locator('.nb-kpi b').allTextContents()).toEqual(figures);
  expect(await other.inputValue('#nb-project-title')).toBe('햇살어린이집 리모델링 공사');

  // Its analyses went along, so that the bill can be handed in from there, too.
  const [again] = await Promise.all([
    other.waitForEvent('download'),
    other.getByText('📊 A4 7시트 .xlsx').click(),
  ]);
  // Compares the sheets by their cells and formulas. The bytes of two files could differ without
  // any difference in content.
  const sheetsOf = (file: Buffer) =>
    Object.entries(read(file).Sheets).map(([name, sheet]) => [name, utils.sheet_to_formulae(sheet)]);
  expect(sheetsOf(fs.readFileSync(await again.path()))).toEqual(sheetsOf(bytes));

  const [taught, learned] = await Promise.all([page, other].map((each) => stored<BoqMasterDb>(each, MASTER)));
  // The bill's own prices: the rest of the firm's list is nothing for whom the workbook is for.
  const codes = new Set(learned!.materials.map(({ code }) => code));
  // Cuts each list down to the codes that the second device has learned, and to names and prices,
  // so that ids and notes don't count.
  const prices = ({ materials }: BoqMasterDb) =>
    materials
      .filter(({ code }) => codes.has(code))
      .map(({ name, matPps, matTrade, matDist, matInfo, matUnit, labUnit, expUnit }) => ({
        name,
        matPps,
        matTrade,
        matDist,
        matInfo,
        matUnit,
        labUnit,
        expUnit,
      }));
  expect(prices(learned!)).toEqual(prices(taught!));
  // Learning the same file again adds no material and doesn't list the source twice.
  await other.setInputFiles('#nb-xlsx-files', file('작년.xlsx', bytes));
  await says(other, '신규 자재 +0건');
  expect((await stored<BoqMasterDb>(other, MASTER)).sources).toEqual(['작년.xlsx']);
});

/** A statement as the firm wrote them before: its own columns, compressed, with shared texts. */
function pastStatement(): Buffer {
  // Makes a sheet with the given number of heading rows and then one row for each object, whose
  // keys are column letters. With 4 rows above, the first object lands in row 5; columns not named
  // stay empty.
  const rows = (above: number, ...cells: Record<string, string | number>[]) => {
    const sheet = utils.aoa_to_sheet(Array.from({ length: above }, () => ['머리글']));
    for (const [index, row] of cells.entries())
      for (const [column, value] of Object.entries(row))
        utils.sheet_add_aoa(sheet, [[value]], { origin: `${column}${above + index + 1}` });
    return sheet;
  };
  const book = utils.book_new();
  // The same board is used twice below, the second time with a small t in its specification;
  // together with the row without a name, this must still count as one new material.
  const board = { A: 'C1', B: '시멘트보드', C: 'T=6', D: '매' };
  utils.book_append_sheet(
    book,
    rows(
      4,
      { ...board, E: 100, G: 200, I: 300, K: 400, M: 500, O: 90.323, P: 7, Q: 8, V: 0, Y: 'B' },
      { ...board, B: '시멘트보드', C: 't=6', O: 1 },
      { B: '', O: 5 },
    ),
    '단가대비표',
  );
  utils.book_append_sheet(
    book,
    rows(3, { B: '보드 붙임', C: '벽', E: 1000, F: 2000, G: 30 }),
    '일위대가목록',
  );
  // Covers the kinds of row a bill can have: one before any heading, headings with uneven spaces,
  // an item with a price written as text, a note, a subtotal, and an item with quantity 0. Only
  // the two items that stand under a heading are expected back.
  const bill = rows(
    3,
    { A: '앞선 행', C: '식', D: 1 },
    { A: '010101  목 공사' },
    { A: '보드 붙임', B: '벽', C: 'M2', D: 12.5, E: '1,000', G: 2000, I: 30 },
    { A: '메모' },
    { A: '[ 소   계 ]', D: 1 },
    { A: '0102 안전 관리비' },
    { A: '안전모', C: '개', D: 0 },
  );
  utils.book_append_sheet(book, bill, '공종별내역서');
  // Shared texts and compression change how the file is packed, so the reader is tested on more
  // than the plainest form.
  return write(book, { type: 'buffer', bookType: 'xlsx', bookSST: true, compression: true });
}

test('a statement of the past is learned by its own columns', async () => {
  const page = await openStudio({}, 'io');
  await page.getByText('불러온 엑셀을 현재 내역서로 바로 열기').click();
  await page.setInputFiles('#nb-xlsx-files', {
    name: '2024 학교.XLSX',
    mimeType: '',
    buffer: pastStatement(),
  });
  await says(page, '신규 자재 +1건, 신규 일위대가 +1건');
  const { materials, unitCosts } = await stored<BoqMasterDb>(page, MASTER);
  // The first spelling is kept, 'T=6', and the decimals of 90.323 are not cut. The note tells
  // which file the price came from.
  expect(materials.at(-1)).toMatchObject({
    ...{ code: 'C1', name: '시멘트보드', spec: 'T=6', unit: '매', kind: 'B', note: '2024 학교.XLSX' },
    ...{ matPps: 100, matTrade: 200, matDist: 300, matInfo: 400, matSurvey: 500 },
    ...{ matUnit: 90.323, labUnit: 7, expUnit: 8 },
  });
  // 1,000 + 2,000 + 30 make 3,030. The list has no unit and no components for it, so it gets '식'
  // and an empty list.
  expect(unitCosts.at(-1)).toMatchObject({ name: '보드 붙임', unit: '식', totalUnit: 3030, components: [] });
  const { title, sections } = await stored<BoqProject>(page, ACTIVE);
  // The title is the file name without its ending, which here is in capitals. The row before the
  // first heading, the note and the subtotal are not items.
  expect([
    title,
    ...sections.map(({ code, name, secType, items }) => [code, name, secType, items.length]),
  ]).toEqual(['2024 학교', ['010101', '목 공사', 'normal', 1], ['0102', '안전 관리비', 'safety', 1]]);
  // 12.5 × 3,030 is 37,875; the helmet with quantity 0 adds nothing.
  expect(await figure(page, '직접공사비')).toBe('37,875원');

  // A readable workbook without the sheet of the bill must give a message and leave the open bill
  // alone.
  const list = utils.book_new();
  utils.book_append_sheet(list, utils.aoa_to_sheet([['간판', '', '식', 1]]), '물량');
  const buffer = write(list, { type: 'buffer', bookType: 'xlsx' });
  await page.setInputFiles('#nb-xlsx-files', { name: '물량표.xlsx', mimeType: '', buffer });
  await says(page, '물량표.xlsx에 [공종별내역서] 시트의 공종이 없어');
  expect((await stored<BoqProject>(page, ACTIVE)).title).toBe('2024 학교');

  // Its first component doesn't take the place of the price that it was learned with.
  await showTab(page, 'ilwi');
  await page.fill('[aria-label="일위대가 검색"]', '보드 붙임');
  // The labour price picks out the card that was learned from the statement.
  await page.locator('.nb-card', { hasText: '노 2,000' }).click();
  await page.getByText('+ 구성 자재/노무 추가', { exact: true }).click();
  await page.getByText('합계단가: 3,030원').waitFor();
});

test('both documents are shown, with the project’s texts as texts', async () => {
  const page = await openStudio({}, 'io');
  await page.getByText('어린이집 샘플 복원').click();
  // As markup the tags would vanish from the page; the next check looks for them letter by letter.
  await page.fill('#nb-project-title', '<b>별관</b> 공사');
  const sheet = page.frameLocator('#inapp-a4-viewer-iframe');
  await page.getByText('A4 정식 PDF').click();
  await sheet.getByText('공사명 : <b>별관</b> 공사').waitFor();
  expect(await sheet.locator('.a4-sheet').count()).toBe(4);
  const fileName = async () =>
    (await run<{ safeTitle: string }>(page, 'extractCurrentViewerCleanHtml')).safeTitle;
  // Characters that file names can't take become underscores, and a run such as '</' becomes one:
  // '</b>' turns into '_b_'.
  expect(await fileName()).toBe('_b_별관_b_ 공사 관급 내역서');
  // Not awaited here, as the promise is settled only by the click below. The frame's print is
  // replaced, so no print dialog can stop the test.
  const printed = page.evaluate(
    () =>
      new Promise((done) => {
        const frame = document.querySelector<HTMLIFrameElement>('#inapp-a4-viewer-iframe')!;
        frame.contentWindow!.print = () => done(true);
      }),
  );
  await sheet.getByText('A4 인쇄 / PDF 저장').click();
  expect(await printed).toBe(true);
  await page.keyboard.press('Escape');
  await page.getByText('민간 견적서').click();
  await sheet.getByText('총 견적금액 (VAT 포함)').waitFor();
  // The quotation for private clients leaves out the materials that a public client supplies.
  expect(await sheet.getByText('관급자재비').count()).toBe(0);
  expect(await fileName()).toBe('_b_별관_b_ 공사 민간 견적서');
});

test('figures in the billions are cut neither on the screen nor on paper', async () => {
  const item = { name: '외벽', spec: '', unit: '식', refUcId: '', refMatId: '', manualOverride: true };
  // The quantity times the prices gives about 1.5 billion for material and 15.2 billion for
  // labour, with long decimals in the factors. The second row has large unit prices instead, so
  // both kinds of column are strained.
  const small = { qty: 12345.678, matUnit: 123456.5, labUnit: 1_234_567, expUnit: 0 };
  const lump = { qty: 1, matUnit: 1_125_000_000, labUnit: 145_000_000, expUnit: 125_000_000 };
  const section = { code: '010101', name: '가설공사', secType: 'normal' };
  const items = [small, lump].map((numbers) => ({ ...item, ...numbers }));
  const project = { id: 'np_1', title: '', sections: [{ ...section, items }], rates: {} };
  const page = await openStudio({ storage: { [ACTIVE]: JSON.stringify(project) } });
  // A cell whose content is wider than its box is cut. Returning the texts, not a count, lets a
  // failure name the figures.
  const cut = (root: Page | Frame) =>
    root.evaluate(() =>
      [...document.querySelectorAll<HTMLElement>('td.number, .nb-table .nb-num')]
        .filter(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth)
        .map((cell) => (cell instanceof HTMLInputElement ? cell.value : cell.textContent)),
    );
  expect(await cut(page)).toEqual([]);
  for (const [button, text] of [
    ['A4 정식 PDF', '공 종 별 내 역 서'],
    ['민간 견적서', '견 적 서'],
  ] as const) {
    await page.getByText(button).click();
    await page.frameLocator('#inapp-a4-viewer-iframe').getByText(text, { exact: true }).waitFor();
    // The viewer's frame is the newest, hence the last in the list. It is measured after its
    // heading has appeared.
    expect(await cut(page.frames().at(-1)!)).toEqual([]);
    await page.keyboard.press('Escape');
  }
});

test('the vault gives back what it was given, and a full device refuses loudly', async () => {
  const page = await openStudio({}, 'io');
  await page.getByText('어린이집 샘플 복원').click();
  await page.getByText('💾 보관함 저장', { exact: true }).click();
  const total = await figure(page, '총 공사비');
  await page.getByText('🆕 새 내역서').click();
  // A new bill replaces the open one, so the studio asks first; the 0원 shows that it has really
  // begun anew.
  await page.getByRole('alertdialog').getByText('확인').click();
  expect(await figure(page, '총 공사비')).toBe('0원');
  await showTab(page, 'danga');
  await page.fill('[aria-label="단가대비표 검색"]', 'ㄱㅁㄹ');
  // The price list changes while the saved bill lies in the vault, which is what the next check
  // depends on.
  await page.fill('[aria-label="강마루 재료 적용단가"]', '99,000');
  await showTab(page, 'io');
  await page.getByText('불러오기', { exact: true }).click();
  // It was submitted at these prices.
  expect(await figure(page, '총 공사비')).toBe(total);
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByText('📊 A4 7시트 .xlsx').click(),
  ]);
  const book = read(fs.readFileSync(await download.path()));
  // The workbook needs the analyses of the bill as it was saved, not only its rows.
  expect(utils.sheet_to_csv(book.Sheets['일위대가']!)).toContain('강마루 깔기');
  // The analysis behind a row is the one that it was saved with, and a change there is the bill's own.
  await showTab(page, 'boq');
  await page.locator('.nb-card', { hasText: '목공사' }).click();
  // Index 4 is the fifth row of the open section.
  await page.locator('[data-index="4"]').getByText('일위').click();
  await page.getByText('이 내역서를 저장할 때의 일위대가입니다').waitFor();
  expect(await page.inputValue('[aria-label="재료단가 1"]')).not.toBe('99,000');
  // The total must move with this quantity, while the firm's own analysis, read below, keeps its
  // 1.05.
  await page.fill('[aria-label="수량 1"]', '3');
  await page.keyboard.press('Tab');
  expect(await figure(page, '총 공사비')).not.toBe(total);
  const dear = (await stored<BoqMasterDb>(page, MASTER)).unitCosts.find(
    ({ name }) => name === '강마루 깔기',
  )!;
  expect(dear.components[0]!.qty).toBe(1.05);
  // Moves the bill to the prices of today, after which there is nothing left to replace and the
  // button goes away.
  await page.getByText('현재 단가로 바꾸기').click();
  expect(await figure(page, '총 공사비')).not.toBe(total);
  expect(await page.getByText('현재 단가로 바꾸기').count()).toBe(0);
  await page.evaluate(() => {
    // Makes each write to IndexedDB fail as on a full device. The user must be told, since the
    // save would otherwise seem to have worked.
    IDBObjectStore.prototype.put = () => {
      throw new DOMException('full', 'QuotaExceededError');
    };
  });
  await page.getByText('💾 보관함 저장', { exact: true }).click();
  await says(page, '보관함에 저장하지 못했습니다. 이 기기의 저장 공간이 부족합니다');
  takeErrors(page);
});

test('what one click removes is put back by another, and a bill that a restore laid into the vault shows its sum', async () => {
  const page = await openStudio({}, 'io');
  await page.getByText('어린이집 샘플 복원').click();
  const total = await figure(page, '순공사비 합계');
  const vault = 'zodaz_boq_projects_v1';
  // Takes off the time of saving and writes two copies past the studio, as a restored backup would
  // lay them there.
  const { savedAt: _, ...open } = await stored<BoqProject>(page, ACTIVE);
  await run(page, 'saveWorkRecord', WORKSPACE, vault, [open, { ...open, id: 'other', title: '다른 공사' }]);
  // Opening again reads the records anew; the studio has no other way here to learn of the two
  // copies.
  await run(page, 'openZodazBoqStudioModal', 'io');
  const rows = page.locator('.nb-vault-row');
  const listed = await rows.allTextContents();
  expect(listed[0]).toContain(`순공사비 ${total}`);
  await rows.first().getByText('삭제').click();
  await expect.poll(() => rows.count()).toBe(1);
  await page.getByText('되돌리기').click();
  // The whole list is compared, so the bill must return to its old place and not merely to the
  // vault.
  await expect.poll(() => rows.allTextContents()).toEqual(listed);
  expect(await stored<BoqProject[]>(page, vault)).toHaveLength(2);

  await showTab(page, 'boq');
  const { name } = await item(page);
  await page.getByLabel(`${name} 삭제`).first().click();
  // The removal must show in the sum first; otherwise the equal sum after the undo would prove
  // nothing.
  expect(await figure(page, '순공사비 합계')).not.toBe(total);
  await page.getByText('되돌리기').click();
  expect(await figure(page, '순공사비 합계')).toBe(total);
  expect((await item(page)).name).toBe(name);
});

test('a full vault names the project that it gives up for the new one', async () => {
  const vault = 'zodaz_boq_projects_v1';
  // Forty projects fill the vault, so that saving one more has to push one out.
  const projects = Array.from({ length: 40 }, (_, at) => ({
    id: `np_${at}`,
    title: `공사 ${at}`,
    sections: [],
  }));
  const page = await openStudio({ storage: { [vault]: JSON.stringify(projects) } });
  const answer = async (button: string) => {
    await page.getByText('💾 보관함 저장', { exact: true }).click();
    // The question is found by its name, so it must say which project would be lost: the last of
    // the list.
    const question = page.getByRole('alertdialog', { name: '[공사 39] 내역서가 보관함에서 삭제됩니다' });
    await question.getByText(button).click();
  };
  await answer('취소');
  // Declining changes nothing at all: neither is the old project removed nor the new one added.
  expect(await stored(page, vault)).toEqual(projects);
  await answer('확인');
  // The new project comes in at the front and moves the others by one, so 공사 38 now holds the last
  // place.
  await expect.poll(async () => (await stored<BoqProject[]>(page, vault))[39]!.title).toBe('공사 38');
  // Its own copy is only replaced.
  await page.getByText('💾 보관함 저장', { exact: true }).click();
  expect(await page.getByRole('alertdialog').count()).toBe(0);
});

/** What the service answers to each search word. */
const ANSWERS: Record<string, { status?: number; body: string }> = {
  합판: {
    body: JSON.stringify({
      response: {
        header: { resultCode: '00' },
        body: {
          totalCount: 57,
          items: [
            {
              prdctClsfcNoNm: '합판',
              krnPrdctNm: 'T=12',
              unit: '매',
              prce: '31000',
              nticeDt: '2026-02-01 00:00',
            },
          ],
        },
      },
    }),
  },
  미장: {
    body: '<r xmlns="urn:x"><body><items><item><prdnm>미장</prdnm><lbrcst>9000.4</lbrcst></item></items></body></r>',
  },
  막힘: {
    body: '<r><cmmMsgHeader><returnAuthMsg>SERVICE KEY IS NOT REGISTERED</returnAuthMsg></cmmMsgHeader></r>',
  },
  초과: { body: '{"response":{"header":{"resultCode":"22","resultMsg":"LIMIT"}}}' },
  고장: { status: 500, body: 'broken' },
  깨짐: { body: '<r><item>' },
  점검: { body: '<!DOCTYPE html><html><body>서비스 점검 중입니다</body></html>' },
  없음: { body: '{"response":{"header":{"resultCode":"00"},"body":{"items":""}}}' },
};

test('official prices come in JSON and XML, errors are told, and the key stays hidden', async () => {
  const asked: string[] = [];
  const page = await openStudio(
    {
      // The route is set on the context before the page opens, so no request can reach the real
      // service.
      setUp: (context) =>
        context.route('https://*/1230000/ao/PriceInfoService/**', (route) => {
          const address = new URL(route.request().url());
          asked.push(address.search);
          const { status = 200, body } = ANSWERS[address.searchParams.get('prdctClsfcNoNm')!]!;
          return route.fulfill({ status, body, headers: { 'Access-Control-Allow-Origin': '*' } });
        }),
    },
    'pps',
  );
  // Waiting for the outcome's text before going on keeps one answer from being taken for the next.
  const search = async (word: string, outcome: string) => {
    await page.fill('[aria-label="조달청 검색어"]', word);
    await page.keyboard.press('Enter');
    await page.locator('[role=status]', { hasText: outcome }).waitFor();
  };
  await search('합판', '❌ 먼저 위 입력칸에');
  // Without a key no request may go out at all.
  expect(asked).toEqual([]);
  // Has blanks around it and characters with a meaning in addresses. They must be trimmed and
  // encoded once: '/' as %2F, '+' as %2B and '=' as %3D.
  await page.fill('[aria-label="공공데이터포털 인증키"]', ' se/cret+key== ');
  await page.getByText('🔑 인증키 저장').click();
  await page.getByText('✅ 인증키 등록됨').waitFor();
  await search('합판', '✅ 조달청 조회 완료! 전체 57건 중 1건 표시');
  expect(asked[0]).toBe(
    `?ServiceKey=se%2Fcret%2Bkey%3D%3D&type=json&pageNo=1&numOfRows=40&prdctClsfcNoNm=${encodeURIComponent('합판')}`,
  );
  await page.getByText('+ 단가표').click();
  await page.getByText('+ 공종', { exact: true }).click();
  // The price arrives as text and is stored as a number. The row is marked as overridden, as there
  // is no analysis for it to follow.
  expect(await item(page)).toMatchObject({ name: '합판', matUnit: 31_000, manualOverride: true });
  // Of the time stamp '2026-02-01 00:00' only the day goes into the note.
  expect((await stored<BoqMasterDb>(page, MASTER)).materials[0]).toMatchObject({
    matPps: 31_000,
    note: '조달청 2026-02-01',
  });

  // Only one of these answers has a failing HTTP status; the others come with 200, and the error
  // has to be found in the body.
  for (const [word, outcome] of [
    ['막힘', '❌ 조달청 인증/요청 오류: SERVICE KEY IS NOT REGISTERED'],
    ['초과', '❌ [코드 22] LIMIT'],
    ['고장', '❌ HTTP 500 — 인증키 반영 대기'],
    ['깨짐', '❌ XML 파싱 실패:'],
    ['점검', '❌ 조달청 서비스가 단가 대신 오류 화면을 보냈습니다'],
  ] as const)
    await search(word, outcome);
  // The rows of the last good search are still there after five failures.
  await page.getByRole('cell', { name: 'T=12' }).waitFor();
  // This answer is XML with a namespace and other field names than the JSON one.
  await search('미장', '1건 표시');
  await search('없음', '전체 0건 중 0건');
  await showTab(page, 'boq');
  // The bill's search offers what the service has given, even after a later search without a hit.
  // The 9000.4 is shown as 9,000원.
  await page.fill('#nb-quick-search', '미장');
  await page.locator('.nb-candidate', { hasText: '조달청' }).getByText('9,000원').waitFor();

  // Looks for a piece of the key that encoding leaves unchanged, so an encoded copy would be found
  // as well.
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain('cret');
  // The key must outlast a reload although localStorage doesn't hold it.
  await reload(page);
  await run(page, 'openZodazBoqStudioModal', 'pps');
  await page.getByText('✅ 인증키 등록됨').waitFor();
});

test('over plain HTTP the key lasts as long as the page, and the tab says so', async () => {
  // The phone view has its own way in, through the tools menu, so this test covers that path as
  // well.
  const page = await openPage({ phone: true });
  await page.tap('#m-btn-tools');
  await page.locator('.m-tools').getByText('🏗️ 누브라 내역서').tap();
  await page.locator('[data-nbtab=pps]').tap();
  // The notice must be there before the key is typed, not only after it is saved.
  await page.getByText('화면을 닫으면 지워집니다').waitFor();
  await page.fill('[aria-label="공공데이터포털 인증키"]', 'secret');
  await page.getByText('🔑 인증키 저장').tap();
  await page.getByText('✅ 인증키 등록됨').waitFor();
  // Registered for this page, yet not written to localStorage in readable form.
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain('secret');
});
