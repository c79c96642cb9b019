/*
 * Checks the sign calculators at two levels. The first tests call the banner, LED, board and
 * preset functions directly and compare their texts and amounts with sums worked out by hand. The
 * later ones open a page, run commands by name, click through the calculator window, and read the
 * quote back from its inputs and from `qsmItems` on the window. Within such a test the steps build
 * on each other: what is typed or inserted early decides which row, quote or message is expected
 * later, so their order matters.
 */
import { expect, test } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { openPage, run, says } from '../../../test/page';
import { calculateBanner, calculateBoards, calculateLedSign } from './formulas';
import { onSignCalcPresetChange } from './presets';

/**
 * Fixed rates of 3,500 cost and 12,000 sale per square metre keep the sums below easy to follow.
 */
const banner = (w: number, h: number, qty = 1) =>
  calculateBanner({ name: '현수막', w, h, qty, costPerSqm: 3500, sellPerSqm: 12_000 });

test('a banner is billed for half a square metre at least, and its price is rounded', () => {
  // Each piece has 0.54㎡, so 6,480 won is rounded to 6,000. The cost isn't rounded to thousands:
  // 1.08㎡ × 3,500 = 3,780.
  expect(banner(900, 600, 2)).toMatchObject({
    lines: [
      '• 1장 면적: 0.54㎡ (총 1.08㎡) · 추천폭: 900mm 원단',
      '• 예상 원가합계: 약 3,780원',
      '💰 권장 공급가: 장당 6,000원 / 합계 12,000원',
    ],
    snapshot: { name: '현수막', spec: '900×600mm (0.54㎡)', qty: 2, unitPrice: 6000 },
  });
  // Only 0.09㎡ is measured, but 0.5㎡ is billed: the total shows 0.50, and 0.5 × 12,000 makes
  // 6,000.
  const small = banner(300, 300);
  expect(small.lines[0]).toContain('0.09㎡ (총 0.50㎡)');
  expect(small.snapshot.unitPrice).toBe(6000);
  // The shorter side counts for the roll, and 1,900 is wider than the widest one of 1,800.
  expect(banner(5000, 1900).lines[0]).toContain('분할 미싱');
});

// In the first row 153W at three quarters load asks for 204W, which one 300W supply covers. In the
// second, 372W asks for 496W, more than any single supply gives, so two share it.
test.each([
  [450, 5, '300W 방수 SMPS × 1대', '약 213개 (글자당 ~37개 · 소비전력 153W)'],
  [600, 8, '300W 방수 SMPS × 2대 분산배선', '496W'],
])('%i mm × %i characters need a %s', (characterHeight, characters, supply, modules) => {
  const { lines, snapshot } = calculateLedSign({
    characterHeight,
    characters,
    pricePerCharacter: 60_000,
    frameW: 3000,
    frameH: 600,
    installation: 250_000,
  });
  expect(lines[1]).toContain(supply);
  if (characters === 5) expect(lines[0]).toContain(modules);
  // The middle amount is the frame: 3000×600 is 1.8㎡, times 95,000 is 171,000, rounded to 170,000.
  expect(snapshot.unitPrice).toBe(characters * 60_000 + 170_000 + 250_000);
});

/**
 * Board price and size are fixed, so each case differs only by its piece and quantity.
 */
const cut = (w: number, h: number, qty = 1) =>
  calculateBoards({ w, h, qty, boardPrice: 30_000, board: '1220x2440' });

test('pieces are turned on the board only when more of them fit', () => {
  // Both ways give 12 pieces, 4×3 straight and 6×2 turned, and a tie stays straight. Thirty pieces
  // take three boards: 90,000 × 2.1 / 30 = 6,300, which rounds to 6,500.
  const { lines, snapshot } = cut(600, 400, 30);
  expect(lines[0]).toBe('• 원판 1장당 최대 12장 재단 (4열×3행) · 로스율 3%');
  expect(lines[1]).toContain('3장 (자재원가 90,000원)');
  expect(snapshot.unitPrice).toBe(6500);
  // Straight it would be 23×2 = 46 pieces, turned it is 5×11 = 55.
  expect(cut(100, 450).lines[0]).toContain('최대 55장 재단 (5열×11행 · 90°회전 최적배치)');
  // Neither way fits even one piece, so the price stays 0 instead of a guess.
  expect(cut(1300, 2500).snapshot).toMatchObject({ spec: '1300×2500mm (분할제작)', unitPrice: 0 });
});

test('a sign is priced from its type alone', () => {
  // 37 × 10 LEDs × 0.58 gives 215. The price is 5.4㎡ × 180,000 plus 250,000 for the installation,
  // and VAT adds a tenth.
  expect(onSignCalcPresetChange('led_channel')).toMatchObject({
    spec: '4500×1200mm (5.40㎡ / 가로 15.0자)',
    ledCount: 215,
    smpsLabel: '12V 200W × 1대',
    totalSupplyAmt: 1_222_000,
    totalWithVat: 1_344_200,
  });
});

test('a result becomes a row of the quote, with VAT where its prices have it inside', async () => {
  const page = await openPage();
  // One size given on opening fills the width of all three calculators.
  await run(page, 'openSignCalcPermitModal', 'calc', { w: 2400, h: 800 });
  for (const id of ['sc-ban-w', 'sc-led-bg-w', 'sc-sh-w'])
    expect(await page.inputValue(`#${id}`)).toBe('2,400');
  await page.fill('#sc-ban-qty', '3');
  // 2.4 × 0.8 = 1.92㎡ comes to 23,040, rounded to 23,000 a piece, three times.
  expect(await page.locator('#sc-ban-result').innerText()).toContain('합계 69,000원');
  await page.locator('.calculator', { hasText: '현수막' }).getByText('견적서에 넣기').click();
  await run(page, 'openSignCalcPermitModal');
  await page.locator('.calculator', { hasText: 'LED' }).getByText('견적서에 넣기').click();
  // Calculated again, it corrects its row.
  await run(page, 'openSignCalcPermitModal');
  await page.fill('#sc-ban-qty', '4');
  await page.locator('.calculator', { hasText: '현수막' }).getByText('견적서에 넣기').click();
  const rows = await page.evaluate(
    () => (window as unknown as { qsmItems: { name: string; qty: number; unitPrice: number }[] }).qsmItems,
  );
  // The prices hold VAT: 23,000 becomes 25,300 and 730,000 becomes 803,000. There are two rows,
  // not three, because the second banner replaced the first.
  expect(rows.map(({ name, qty, unitPrice }) => [name, qty, unitPrice])).toEqual([
    ['현수막 열재단', 4, 25_300],
    ['전면 LED 채널간판 (5자 + 갈바바탕)', 1, 803_000],
  ]);
  await says(page, '있던 [현수막 열재단] 품목을 새 수량과 단가로 고쳤습니다');
  // Nothing has changed since the last insertion, so the user is told so instead of getting a
  // second row.
  await run(page, 'pushCalcResultToQuote', 'banner');
  await says(page, '이미 견적서에 있습니다');
  await run(page, 'openSignCalcPermitModal');
  // An emptied width must stop the insertion with a message.
  await page.fill('#sc-ban-w', '');
  await page.locator('.calculator', { hasText: '현수막' }).getByText('견적서에 넣기').click();
  await says(page, '가로와 세로 크기(mm)를 모두 입력해 주세요');
});

test('a size that was measured for a job is priced in that job’s quote, whatever is open in the studio', async () => {
  // The cast lets a bare list of items stand for a whole stored quote.
  const row = (name: string) => ({ items: [{ name, qty: 1, unitPrice: 1000 }] }) as never;
  const page = await openPage({
    events: [
      anEvent({ id: 'other', client_name: '금강건설', quote_data: row('남의 품목') }),
      anEvent({ id: 'job', client_name: '하늘카페', quote_data: row('채널간판') }),
    ],
  });
  // The studio shows one job while the calculator is opened for another. The result must follow
  // the calculator's job.
  await run(page, 'openQuoteStatementManagerModal', '', 'other');
  await run(page, 'openSignCalcPermitModal', 'calc', { w: 2400, h: 800 }, 'job');
  await run(page, 'pushCalcResultToQuote', 'banner');
  expect(await page.inputValue('#qsm-client')).toBe('하늘카페');
  const names = await page.evaluate(() =>
    (window as unknown as { qsmItems: { name: string }[] }).qsmItems.map(({ name }) => name),
  );
  expect(names).toEqual(['채널간판', '현수막 열재단']);

  // From a job's form, for that job, once the user gives up what isn't saved.
  await run(page, 'openEventModal', 'other');
  await page.click('#evt-permit-fold >> text=허가 · A/S 만기');
  await page.click('text=만기 대장 보기');
  await page.click('#sign-calc-permit-modal >> text=자재·원가');
  await page.locator('.calculator', { hasText: '현수막' }).getByText('견적서에 넣기').click();
  // The quote on screen holds a row that isn't saved, so moving to the other job has to be
  // confirmed first.
  await page.click('#app-confirm-ok');
  await page.waitForFunction(() => (window as unknown as { qsmItems: unknown[] }).qsmItems.length === 2);
  // Client and first row both belong to the job whose form was open, so the quotes weren't mixed.
  expect(await page.inputValue('#qsm-client')).toBe('금강건설');
  expect(await page.inputValue('.qsm-inp-name >> nth=0')).toBe('남의 품목');
});

test('the stored quote of a former customer gets no rows of the next one by itself', async () => {
  const quote_data = { items: [{ name: '채널간판', qty: 1, unitPrice: 1000 }] } as never;
  const page = await openPage({ events: [anEvent({ id: 'job', client_name: '하늘카페', quote_data })] });
  await run(page, 'openQuoteStatementManagerModal', '', 'job');
  await run(page, 'openSignCalcPermitModal');
  // Inside this test the name means a locator and hides the price helper above.
  const banner = page.locator('.calculator', { hasText: '현수막' });
  await banner.getByText('견적서에 넣기').click();
  await page.getByRole('button', { name: '새 견적에 넣기' }).click();
  await page.waitForSelector('#qsm-client', { state: 'visible' });
  // An empty client shows that the row went into a new quote and not into the stored one.
  expect(await page.inputValue('#qsm-client')).toBe('');
  expect(await page.inputValue('.qsm-inp-name >> nth=0')).toBe('현수막 열재단');
  // The next one belongs to this quote, which isn't stored.
  await run(page, 'openSignCalcPermitModal');
  await page.locator('.calculator', { hasText: 'LED' }).getByText('견적서에 넣기').click();
  // The row arrives some time after the click, so the count is polled. Two rows without another
  // question mean that the unsaved quote was simply continued.
  await expect.poll(() => page.locator('.qsm-inp-name').count()).toBe(2);
});
