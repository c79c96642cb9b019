/*
 * Drives the capture studio in a page the way a user would: a paper is read, usually from pasted
 * text, fields are corrected, a save or apply button is pressed, and questions are answered or
 * cancelled. What counts is then checked in the stored rows, in computed balances and in what the
 * form shows. Each test opens its own page with the books it needs; within a test the order
 * matters, because later papers are compared with what earlier ones booked. Saving goes on after a
 * click has returned, so many steps wait for a message, a hidden window or a polled value before
 * they look at the rows.
 */
import { expect, test } from 'vitest';
import { aClient, anEvent, TODAY } from '../../test/fixtures';
import { aDocument, booksOf } from '../../test/ledger';
import { openPage, rowsOn, run, says } from '../../test/page';
import { getGiroBillDetails } from '../books/documents/giro-bill';
import { readClient } from '../books/party/client-record';
import { isPurchaseStatementEvent, isSalesStatementEvent } from '../books/rules/classify';
import { getPurchaseStatementDetails } from '../books/rules/ledger/details';
import { uuid } from '../core/values/ids';

/**
 * Two pieces at 15,000 make 30,000 net, and 3,000 VAT brings it to 33,000. It carries no date.
 * Several tests derive other papers from it with `replace`, which changes nothing when its text
 * isn't found, so a new wording here has to be carried over to them.
 */
const STATEMENT = `거래명세표
상호: 가나자재
등록번호: 135-00-24685
아크릴 3T 2개 15,000 30,000
공급가액 30,000
부가세 3,000
합계금액 33,000`;

/**
 * The first click toggles the raw text, so it must be folded when this is called. Tests that read
 * a second text in the same studio fill the field directly, or fold it first.
 */
async function readText(page: Awaited<ReturnType<typeof openPage>>, text: string) {
  await page.getByText('추출된 원본 텍스트 보기').click();
  await page.fill('#ocr-raw-text', text);
  await page.getByText('위 텍스트로 항목 다시 추출').click();
}

// Goes the whole way once: reading, correcting, booking, recognising the supplier again and being
// stopped at a duplicate.
test('a statement is read, corrected, booked once, and its supplier known the next time', async () => {
  const page = await openPage();
  await run(page, 'openOcrReceiptModal');
  await readText(page, STATEMENT);
  expect(await page.inputValue('#ocr-total-amount')).toBe('33,000');
  // The total has to follow the corrected quantity: 4 × 15,000 = 60,000, plus 6,000 VAT, gives the
  // 66,000 on the button below.
  await page.locator('.ocr-item [aria-label="수량"]').fill('4');
  // A double click, because an impatient user must not book the paper twice.
  await page.getByRole('button', { name: '66,000원 매입 등록' }).dblclick();
  await page.locator('#purchase-statement-manager-modal').getByText('아크릴 3T').first().waitFor();
  const events = await rowsOn(page, 'events');
  // `toMatchObject` on an array compares its length too, so this also proves that there is exactly
  // one row.
  expect(events).toMatchObject([{ client_name: '가나자재', expense_amount: 66_000 }]);

  await run(page, 'openOcrReceiptModal');
  // Empty again after reopening, so the name that is expected next can't be a leftover of the
  // first paper.
  expect(await page.inputValue('#ocr-vendor-name')).toBe('');
  // Two letters of the name are misread, while the registration number is still the one that was
  // saved with the supplier. The known name has to replace the misread one.
  await readText(page, STATEMENT.replace('가나자재', '기나지재'));
  expect(await page.inputValue('#ocr-vendor-name')).toBe('가나자재');
  await page.locator('#ocr-matched-vendor-badge').getByText('기존 명세표 1건').waitFor();

  // Brings the sum to that of the booked purchase, so that the save ends in the question about a
  // duplicate.
  await page.fill('#ocr-total-amount', '66000');
  await page.locator('#btn-ocr-save-standalone').click();
  await page.locator('#app-confirm-cancel').click();
  expect(await rowsOn(page, 'events'), 'the same paper a second time').toHaveLength(1);
});

// Minus figures must survive the reading, land on the paper's date and leave the earlier purchase
// as it was.
test('a paper with minus figures is a return on its own day, and the purchase stays', async () => {
  const bought = aDocument('purchase', 330_000, { party: '가나자재', date: '2026-02-10' });
  const page = await openPage({ events: booksOf(bought) });
  const paper =
    '거래명세표\n상호: 가나자재\n2026-03-09\n반품 아크릴 3T -2 15,000 -30,000\n공급가액 -30,000\n부가세 -3,000\n합계금액 -33,000';
  // The same return is entered twice. The first is booked; the second leads to a question, which
  // is cancelled below.
  for (const _ of [1, 2]) {
    await run(page, 'openOcrReceiptModal');
    await readText(page, paper);
    expect(await page.inputValue('#ocr-total-amount')).toBe('-33,000');
    await page.locator('#btn-ocr-save-standalone').click();
    await says(page, '반품');
  }
  await page.locator('#app-confirm-cancel').click();
  // 330,000 bought less 33,000 returned leaves 297,000. A second booking of the return would make
  // it 264,000.
  expect(await run(page, 'computePartySignedBalance', '가나자재', false)).toBe(297_000);
  const sums = (await rowsOn(page, 'events')).map(({ start_date, expense_amount }) => [
    start_date,
    expense_amount,
  ]);
  // Without a comparer the pairs are sorted as text, so the date decides and the order of booking
  // doesn't matter.
  expect(sums.sort()).toEqual([
    ['2026-02-10', 330_000],
    ['2026-03-09', -33_000],
  ]);
});

// Three papers of one supplier meet a purchase that was noted without a paper: one for other work,
// one for the noted work, and one for that work after its note has been replaced.
test('the bill of what was noted from words takes its place, unless it is for other work or that had a paper', async () => {
  const note = aDocument('purchase', 2_750_000, { party: '가나자재', date: '2026-03-06' });
  // The title takes the form of a spoken note with work and sum, and it is what the later papers
  // are compared with.
  const page = await openPage({ events: booksOf({ ...note, title: '가나자재 채널간판 275만원 외상' }) });
  const enter = async (work: string, sum: number) => {
    await run(page, 'openOcrReceiptModal');
    // Splits a sum that includes VAT: 3,080,000 becomes 2,800,000 and 280,000. Dividing by 1.1 can
    // miss the whole number by a tiny fraction, which the rounding removes before the text is
    // made.
    const [supply, vat, total] = [sum / 1.1, sum / 11, sum].map((each) => Math.round(each).toLocaleString());
    await readText(
      page,
      `거래명세표\n상호: 가나자재\n2026-03-09\n${work} 1 ${supply} ${supply}\n공급가액 ${supply}\n부가세 ${vat}\n합계 ${total}`,
    );
    await page.locator('#btn-ocr-save-standalone').click();
  };
  const booked = async () => (await rowsOn(page, 'events')).map((event) => event.expense_amount);
  // A different piece of work, so it is booked beside the note and no question is answered here.
  await enter('배너 거치대', 220_000);
  await expect.poll(booked).toContain(220_000);
  await enter('채널간판 제작', 3_080_000);
  // The same work at another price: the user lets the paper take the place of the note, after
  // which 2,750,000 must be gone.
  await page.getByRole('button', { name: '이 문서로 바꾸기' }).click();
  await expect.poll(booked).toContain(3_080_000);
  expect(await booked()).not.toContain(2_750_000);
  // The same work again, but the entry now rests on a paper. This one is therefore a purchase of
  // its own, booked without an answer.
  await enter('채널간판 제작', 1_100_000);
  await expect.poll(booked).toContain(1_100_000);
  // 220,000 + 3,080,000 + 1,100,000 = 4,400,000; the replaced 2,750,000 is no longer part of it.
  expect(await run(page, 'computePartySignedBalance', '가나자재', false)).toBe(4_400_000);
});

// Starts from one purchase that is already paid, then tries a cancellation whose sum matches
// nothing and one that matches it.
test('a card payment that was called off takes back its purchase, and nothing that the books lack', async () => {
  const bought = aDocument('purchase', 154_000, { party: '대성철물', date: '2026-03-05', payStatus: 'paid' });
  const page = await openPage({ events: booksOf(bought) });
  await run(page, 'openOcrReceiptModal');
  // The message prints its sum without a sign. It is the word for cancelling that has to turn
  // 154,000 into -154,000 in the form.
  const cancel = async (sum: string) => {
    await readText(page, `[Web발신]\n삼성카드 취소\n김*수\n${sum}원 일시불\n03/09 14:22\n대성철물`);
    expect(await page.inputValue('#ocr-total-amount')).toBe(`-${sum}`);
    await page.locator('#btn-ocr-save-standalone').click();
  };
  // No purchase of 200,000 is in the books, so the save must end in a message and add no row.
  await cancel('200,000');
  await says(page, '취소할 것이 없습니다');
  expect(await rowsOn(page, 'events')).toHaveLength(1);
  // Folds the raw text again, which the first reading left open; the click in `readText` would
  // otherwise close it and hide the field.
  await page.getByText('추출된 원본 텍스트 보기').click();
  await cancel('154,000');
  await says(page, '반품');
  // The purchase was paid, so nothing was owed before. Taking it back must not leave a credit of
  // 154,000 either.
  expect(await run(page, 'computePartySignedBalance', '대성철물', false)).toBe(0);
  const sums = (await rowsOn(page, 'events')).map((event) => event.expense_amount);
  // Sorted as text, where the minus sign comes before the digits, so the negative sum is first.
  expect(sums.sort()).toEqual([-154_000, 154_000]);
});

// Covers papers that don't say whose they are: a statement without a supplier, and a bank message
// whose payer is not in the books.
test('without a name the books are asked, too: for the same purchase, and for who still owes the money', async () => {
  const events = booksOf(
    aDocument('purchase', 33_000, { party: '대성목재', date: '2026-03-08' }),
    aDocument('sales', 330_000, { date: '2026-02-20' }),
  );
  const page = await openPage({ events });
  const message = '[Web발신]\n[KB]03/10 14:02\n123401**890\n박정민\n전자금융입금\n330,000\n잔액 1,204,550';
  const press = (button: string) => page.locator(button).click();
  await run(page, 'openOcrReceiptModal');
  // Taking the name line out leaves sum and date as the clues. The booked purchase has the same
  // 33,000 and lies two days earlier, which is near enough to be asked about.
  await readText(page, `${STATEMENT.replace('상호: 가나자재', '')}\n2026-03-10`);
  await press('#btn-ocr-save-standalone');
  await page.getByText('장부에 [대성목재] 2026-03-08 매입 33,000원이 있습니다').waitFor();
  await press('#app-confirm-cancel');

  await page.fill('#ocr-raw-text', message);
  await page.getByText('위 텍스트로 항목 다시 추출').click();
  await press('#btn-ocr-save-standalone');
  // The deposit of 330,000 equals what one customer still owes, so he is offered first, and a new
  // sale remains possible.
  await expect
    .poll(() => page.locator('#app-choice option').allTextContents())
    .toEqual(['하늘카페 · 받을 돈 330,000원', '새 매출로 등록']);
  // Confirms without choosing, which takes the option that is selected already: the customer with
  // the open sum.
  await press('#app-choice-ok');
  await says(page, '[하늘카페] 수금 330,000원을 장부에 적었습니다. 남은 받을 돈 0원');
  // Rows without a sale amount are filtered out, so a payment that is recorded on its own doesn't
  // count as a sale.
  const sums = async () => (await rowsOn(page, 'events')).map(({ amount }) => amount).filter(Boolean);
  // Still one sale of 330,000: the deposit has settled it and has not become a second one.
  expect(await sums()).toEqual([330_000]);

  // A colleague takes the same message into the form of a new job.
  await run(page, 'closeModal', 'purchase-statement-manager-modal');
  // The same money now arrives by another door, through the form of a new event, where the check
  // for duplicates has to work as well.
  await run(page, 'openEventModal', null, TODAY);
  await run(page, 'openOcrReceiptModal', { source: 'event' });
  await readText(page, message);
  // Until the footer is drawn anew, this button is the one for a purchase.
  await page.getByRole('button', { name: '전체 적용' }).click();
  // The first entry stands in the books under the message's date, and the question names it.
  await page.getByText('장부에 [하늘카페] 2026-03-10 수금 330,000원이 있습니다').waitFor();
  await press('#app-confirm-cancel');
  expect(await sums()).toEqual([330_000]);
});

// Five papers tell of the same goods: two deliveries, the statement of the month, its invoice
// twice, and later a second page. New money may come from the deliveries and from the second
// page's own rows.
test("a month's invoice adds nothing to its deliveries, nor a second page to the first", async () => {
  const page = await openPage();
  // Puts the supplier's name below the text, so the papers differ just in what each test step
  // writes out.
  const enter = async (text: string) => {
    await run(page, 'openOcrReceiptModal');
    await readText(page, `${text}\n상호: 가나자재`);
    await page.locator('#btn-ocr-save-standalone').click();
  };
  const booked = async () =>
    (await rowsOn(page, 'events')).map((event) => [event.expense_amount, event.tax_invoice_status]);
  await enter('거래명세표\n2026-02-03\n합판 1 30,000 30,000\n공급가액 30,000\n부가세 3,000');
  // The next paper is compared with the booked ones, so this one has to be saved before another is
  // opened.
  await page.locator('#ocr-receipt-modal').waitFor({ state: 'hidden' });
  await enter('거래명세표\n2026-02-10\n각재 1 50,000 50,000\n공급가액 50,000\n부가세 5,000');
  await page.locator('#ocr-receipt-modal').waitFor({ state: 'hidden' });
  await enter('거래명세서 2월분\n2026-02-28\n합판 외 80,000\n공급가액 80,000\n부가세 8,000\n합계금액 88,000');
  // 33,000 + 55,000 = 88,000, the total of the month's statement. That match is what the question
  // is built on.
  await page.getByText('매입 2건을 더하면').waitFor();
  await page.locator('#app-confirm-cancel').click();
  // Cancelling the question leaves the paper in the form. It is cleared and the studio closed, so
  // that the next paper starts from an empty one.
  await page.getByText('판독 내용 지우기').click();
  await page.locator('#ocr-receipt-modal').getByText('취소', { exact: true }).click();
  await page.locator('#ocr-receipt-modal').waitFor({ state: 'hidden' });
  expect(await booked(), 'the statement of the month').toHaveLength(2);
  await enter('세금계산서\n206-14-58825\n2026-02-28\n공급가액 80,000\n세액 8,000\n합계금액 88,000');
  // The invoice only changes the state of the deliveries that it covers; no amount is added.
  await page.getByRole('button', { name: '계산서만 표시' }).click();
  await page.locator('#ocr-receipt-modal').waitFor({ state: 'hidden' });
  // The number was printed on the invoice alone, so it must have reached the supplier's record
  // although no purchase was booked.
  expect(readClient((await rowsOn(page, 'clients'))[0]).bizNumber).toBe('206-14-58825');
  expect(await booked()).toEqual([
    [55_000, 'issued'],
    [33_000, 'issued'],
  ]);
  // The deliveries are marked by now, and the same invoice, this time without its number, still
  // has to end in a question.
  await enter('세금계산서\n2026-02-28\n공급가액 80,000\n세액 8,000\n합계금액 88,000');
  await page.locator('#app-confirm-cancel').click();
  expect(await booked(), 'the same invoice once more').toHaveLength(2);
  await page.getByText('판독 내용 지우기').click();
  await page.locator('#ocr-receipt-modal').getByText('취소', { exact: true }).click();
  await page.locator('#ocr-receipt-modal').waitFor({ state: 'hidden' });

  // The second page prints the sum of both pages: 77,000 less the 55,000 of the first leaves
  // 22,000, which is its own row of 20,000 with VAT.
  await enter(
    '거래명세표 (2/2)\n2026-02-10\n피스 2 10,000 20,000\n공급가액 70,000\n부가세 7,000\n합계 77,000',
  );
  await page.getByRole('button', { name: '22,000원만 등록' }).click();
  await page.locator('#ocr-receipt-modal').waitFor({ state: 'hidden' });
  // Three rows with 110,000 in all: the two deliveries and the rest from the second page.
  expect((await booked()).map(([sum]) => sum)).toEqual([22_000, 55_000, 33_000]);
});

// The first text has a registration number, a date and a card approval, none of which the second
// one has. What the user typed must stay, and what was merely read must go.
test('a second text takes nothing over from the first but what the user wrote', async () => {
  const page = await openPage();
  await run(page, 'openOcrReceiptModal');
  await readText(page, '영수증\n태양공구\n617-20-84301\n2026-02-28\n합계 55,000\n승인번호 12345678');
  // Typed between the two readings; this is the one thing that has to outlive the second.
  await page.fill('#ocr-project-memo', '둔산점');
  await page.fill('#ocr-raw-text', '거래명세표\n상호: 다라철물\n못 2 5,000 10,000\n합계금액 11,000');
  await page.getByText('위 텍스트로 항목 다시 추출').click();
  await page.locator('#btn-ocr-save-standalone').click();
  await page.locator('#ocr-receipt-modal').waitFor({ state: 'hidden' });
  // Today's date and nothing paid show that neither the date nor the card approval of the first
  // text was kept. The typed memo is found in the title.
  expect(await rowsOn(page, 'events')).toMatchObject([
    {
      client_name: '다라철물',
      start_date: TODAY,
      paid_amount: 0,
      title: expect.stringContaining('(둔산점)'),
    },
  ]);
  // A number here would be that of the other shop, stored with the wrong supplier.
  expect(readClient((await rowsOn(page, 'clients'))[0]).bizNumber).toBe('');
});

// Runs with a priced and an unpriced job. The second is the harder case: without a sale amount,
// the booked cost could make the event look like a purchase.
test.each([
  ['priced', 500_000],
  ['unpriced', 0],
])("a receipt is the cost of a customer's %s job, which stays a sale", async (_, amount) => {
  const job = anEvent({ client_name: '하늘카페', amount, payment_status: amount ? 'unpaid' : 'none' });
  const page = await openPage({ events: [job] });
  await run(page, 'openEventModal', job.id);
  // The same paper is added twice. The second time a question comes up, and the answer says that
  // it really is one more.
  for (const isAnother of [false, true]) {
    await run(page, 'openOcrReceiptModal', { source: 'event' });
    await readText(page, STATEMENT);
    await page.click('#btn-ocr-mode-purchase');
    await page.click('#btn-ocr-apply-event-expense');
    if (isAnother) await page.getByRole('button', { name: '한 장 더 등록' }).click();
    await page.locator('#ocr-receipt-modal').waitFor({ state: 'hidden' });
  }
  await page.locator('#event-modal').getByRole('button', { name: '저장', exact: false }).last().click();
  await page.locator('#event-modal').waitFor({ state: 'hidden' });
  const [saved] = await rowsOn(page, 'events');
  // 33,000 twice gives 66,000 of cost, while the job's own amount and its customer stay as they
  // were.
  expect(saved).toMatchObject({ amount, expense_amount: 66_000, client_name: '하늘카페' });
  expect(isSalesStatementEvent(saved)).toBe(true);
});

// The event is opened for a day in December and the receipt is from February; the receipt's date
// has to win for both start and end.
test('a receipt in a new event is booked on its own day and with its own rows', async () => {
  const page = await openPage();
  await run(page, 'openEventModal', null, '2026-12-17');
  await run(page, 'openOcrReceiptModal', { source: 'event' });
  await readText(
    page,
    '영수증\n태양공구\n617-20-84301\n2026-02-10\n욕실타일 300각 10박스 180,000\n백시멘트 3포 21,000\n합계 201,000원\n신용카드 승인',
  );
  // Sets the side by hand, so the test doesn't depend on which one the reading picks.
  await page.click('#btn-ocr-mode-purchase');
  await page.click('#btn-ocr-apply-event-expense');
  await page.locator('#ocr-receipt-modal').waitFor({ state: 'hidden' });
  await page.getByText('💾 일정 저장').click();
  await page.locator('#event-modal').waitFor({ state: 'hidden' });
  const [saved] = await rowsOn(page, 'events');
  expect(saved).toMatchObject({ start_date: '2026-02-10', end_date: '2026-02-10', expense_amount: 201_000 });
  // A discount of the VAT would be made up, were they read as net prices.
  expect(saved!.quote_data).toMatchObject({ items: [{}, {}], vatMode: 'inclusive', vatAmount: 18_273 });
});

// Two papers are joined in one event although they differ in VAT and in payment, so neither can be
// worked out from the total alone.
test('receipts of two shops in one new event stay a purchase, each with its VAT and payment', async () => {
  const page = await openPage();
  await run(page, 'openEventModal');
  // The second shop's paper has no VAT, so its total falls to 30,000. The registration number is
  // removed as well; otherwise two shops would carry the same one.
  const taxFree = STATEMENT.replace('가나자재', '다라철물')
    .replace('135-00-24685', '')
    .replace('부가세 3,000', '부가세 0')
    .replace('33,000', '30,000');
  for (const receipt of [STATEMENT, taxFree]) {
    await run(page, 'openOcrReceiptModal', { source: 'event' });
    // Keeps both shops out of the stored clients, so the outcome rests on the event alone.
    await page.uncheck('#ocr-chk-save-client');
    await readText(page, receipt);
    await page.click('#btn-ocr-mode-purchase');
    // Just the second paper is paid by card; the first stays open. It is set after the reading, on
    // the form as the paper has filled it.
    if (receipt === taxFree) await page.selectOption('#ocr-pay-status', 'paid_card');
    await page.click('#btn-ocr-apply-event-expense');
    await page.locator('#ocr-receipt-modal').waitFor({ state: 'hidden' });
  }
  await page.getByText('💾 일정 저장').click();
  await page.locator('#event-modal').waitFor({ state: 'hidden' });
  const [saved] = await rowsOn(page, 'events');
  expect(isPurchaseStatementEvent(saved)).toBe(true);
  // Supply is 30,000 + 30,000, VAT is 3,000 + 0, and unpaid is the first paper's 33,000 alone. One
  // rate for the whole event would give 6,000 VAT.
  expect(getPurchaseStatementDetails(saved!)).toMatchObject({
    vendorName: '가나자재',
    supplyAmount: 60_000,
    vatAmount: 3_000,
    unpaidAmount: 33_000,
  });
});

// The name is spelled a little differently from the known client, so it isn't settled until the
// save. The question about the side has to come after that, not be skipped because the form was in
// purchase mode.
test('who has only ever bought sells by an answer alone, whenever his name is settled', async () => {
  const page = await openPage({ clients: [aClient({ client_name: '하늘카페' })] });
  await run(page, 'openOcrReceiptModal');
  // Nobody doubts a stranger's label.
  await readText(page, '상호: 하늘까페\n현수막 5장 150,000\n배너 2개 70,000\n합계 220,000');
  // While the name is still a stranger's, no doubt about the side is shown.
  await page.locator('#ocr-side-note').waitFor({ state: 'detached' });
  await page.getByRole('button', { name: '220,000원 매입 등록' }).click();
  // First whose paper it is, then which side it is on: the second question depends on the answer
  // to the first.
  await page.getByRole('button', { name: '하늘카페', exact: true }).last().click();
  await page.getByRole('button', { name: '판 것 (매출)' }).click();
  await page.locator('#ocr-receipt-modal').waitFor({ state: 'hidden' });
  // The sum is in `amount`, the field for sales, although the button that was pressed said
  // purchase.
  expect(await rowsOn(page, 'events')).toMatchObject([{ client_name: '하늘카페', amount: 220_000 }]);
});

// Follows one memo through three readers: the office, the customer's quote, and staff who may not
// see money.
test('what a job has cost stays in its memo, and with those who may see money', async () => {
  const job = anEvent({ title: '하늘카페 간판', amount: 500_000, description: '후문으로 진입' });
  const profile = { companyName: '한빛광고', bizNo: '214-87-30519' };
  const stamps = { created_at: job.created_at, updated_at: job.updated_at };
  // The firm's own profile is stored as a memo row whose content is JSON text; the time stamps are
  // borrowed from the job.
  const memos = [{ id: uuid(), scope: 'supplier_cfg', content: JSON.stringify(profile), ...stamps }];
  const page = await openPage({ events: [job], memos });
  await run(page, 'openEventModal', job.id);
  await run(page, 'openOcrReceiptModal', { source: 'event' });
  await readText(page, STATEMENT);
  expect(await page.getAttribute('#btn-ocr-mode-purchase', 'aria-pressed')).toBe('true');
  await page.getByText('현재 일정 [매입·지출원가]로 자동 반영').click();
  await page.getByText('💾 일정 저장').click();
  await page.locator('#event-modal').waitFor({ state: 'hidden' });
  const events = await rowsOn(page, 'events');
  const memo = events[0]!.description!;
  // The typed line comes first, then a blank line, then the cost. The `s` flag lets the dots run
  // across line breaks.
  expect(memo).toMatch(/^후문으로 진입\n\n.*매입 내역.*가나자재.*33,000원/s);
  await run(page, 'openQuoteStatementManagerModal', '', job.id);
  // The job's memo is the firm's own, and no part of what the customer gets.
  expect(await page.inputValue('#qsm-memo')).toBe('');

  // A second page with the rows as they were saved, opened in the role of staff.
  const fitter = await openPage({ events, role: 'staff' });
  await run(fitter, 'openEventModal', job.id);
  // Just the typed line is shown; the part with the cost is withheld.
  expect(await fitter.inputValue('#evt-desc')).toBe('후문으로 진입');
  await fitter.fill('#evt-desc', '정문으로 진입');
  await fitter.getByText('💾 일정 저장').click();
  await fitter.locator('#event-modal').waitFor({ state: 'hidden' });
  // Saving from the shortened view must not lose what it didn't show: the typed word has changed
  // and the cost is still there.
  expect((await rowsOn(fitter, 'events'))[0]!.description).toBe(memo.replace('후문', '정문'));
});

// The note about the purchase may stand in the form's memo, where the user can read it, but must
// not reach the printed paper.
test("a quote that was filled from a supplier's statement doesn't print what that said", async () => {
  const page = await openPage();
  await run(page, 'openQuoteStatementManagerModal');
  await run(page, 'openOcrReceiptModal', { source: 'qsm' });
  await readText(page, STATEMENT);
  await run(page, 'applyOcrResultToTarget', 'full');
  expect(await page.inputValue('#qsm-memo')).toContain('매입 내역');
  await run(page, 'printFromQsmStudio');
  const paper = page.frameLocator('#inapp-a4-viewer-iframe').locator('body');
  // Waits until the row is on the paper. On a page that is still empty, the check for the missing
  // word would pass without proving anything.
  await paper.getByText('아크릴 3T').first().waitFor();
  expect(await paper.innerText()).not.toContain('매입');
});

// The first name is a known supplier and also the beginning of the second, so it exists for a
// moment while someone types the longer one.
test('what a name filled in goes with it, and only a name that stands makes a sale a purchase', async () => {
  const supplier = aClient({ client_name: '하늘', grade: 'partner', biz_number: '135-00-24685' });
  const page = await openPage({ clients: [supplier] });
  await run(page, 'openOcrReceiptModal', { source: 'settlement' });
  await page.click('#btn-ocr-mode-sales');
  const number = () => page.inputValue('#ocr-biz-no');
  await page.fill('#ocr-vendor-name', '하늘');
  // Leaving the field is what settles the name and fills in the number that belongs to it.
  await page.press('#ocr-vendor-name', 'Tab');
  expect(await number()).toBe('135-00-24685');
  await page.fill('#ocr-vendor-name', '하늘카페');
  await page.press('#ocr-vendor-name', 'Tab');
  // The number came with the earlier name and not from the user, so it goes when the name changes.
  expect(await number()).toBe('');
  expect(await page.getAttribute('#btn-ocr-mode-sales', 'aria-pressed')).toBe('true');
});

// The receipt has no rows for goods, so its booking leans on the shop's name. The corrected name
// has to be used there, not the one that was read.
test('a receipt that names no goods is booked under the name that the user has corrected', async () => {
  const page = await openPage();
  await run(page, 'openOcrReceiptModal');
  await readText(page, '5(주유소 연희점\n등록번호: 135-00-24685\n합계 50,000원\n신용카드 승인');
  await page.fill('#ocr-vendor-name', 'SK주유소 연희점');
  await page.getByRole('button', { name: '50,000원 매입 등록' }).click();
  await page.locator('#ocr-receipt-modal').waitFor({ state: 'hidden' });
  const [event] = await rowsOn(page, 'events');
  expect(JSON.stringify(event)).toContain('SK주유소');
  // The description is blanked out before the search, so the misread name is ruled out in all the
  // other fields and not there.
  expect(JSON.stringify({ ...event, description: '' })).not.toContain('5(주유소');
});

// The party is graded as a partner, which could speak for a purchase; where the studio was opened
// from has to weigh more.
test("opened from a customer's sales, the form stays a sale, and begins with today", async () => {
  const both = aClient({ client_name: '하늘사인', grade: 'partner' });
  const page = await openPage({ clients: [both] });
  await run(page, 'openOcrReceiptModal');
  await run(page, 'closeModal', 'ocr-receipt-modal');
  // Moves the calendar to another day than today, so that a date taken from there would be
  // noticed.
  await page.evaluate(() => {
    (window as unknown as { state: { selectedDate: string } }).state.selectedDate = '2026-01-15';
  });
  await run(page, 'openOcrReceiptModal', { source: 'psm_sales', party: '하늘사인' });
  expect(await page.inputValue('#ocr-date')).toBe(TODAY);
  // Enters the name field and leaves it unchanged. Merely passing through must not switch the
  // side.
  await page.click('#ocr-vendor-name');
  await page.click('#ocr-right-panel-title');
  expect(await page.getAttribute('#btn-ocr-mode-sales', 'aria-pressed')).toBe('true');
});

// The type that a file claims and what it holds are set apart here: the first two claim to be a
// JPEG and can't be decoded, the third is refused with advice to capture the pages.
test.each([
  ['a text file named like a photo', 'not a photo', 'image/jpeg', '사진 로드 중 오류가 발생했습니다'],
  ['an empty file', '', 'image/jpeg', '사진 로드 중 오류가 발생했습니다'],
  ['a PDF', '%PDF-1.7', 'application/pdf', '한 쪽씩 화면을 캡처'],
])('%s ends in a message', async (_, content, mimeType, message) => {
  const page = await openPage();
  await run(page, 'openOcrReceiptModal');
  const file = { name: 'photo.jpg', mimeType, buffer: Buffer.from(content) };
  await page.setInputFiles('#ocr-file-input', file);
  await says(page, message);
  // The progress box must go after a failure too, or the studio would look busy for good.
  await page.locator('#ocr-progress-box').waitFor({ state: 'detached' });
});

// Covers the way of a picture from the clipboard to the preview, then a turn that is made in the
// enlarged view.
test('a picture that is pasted outside the fields is taken in, and shown turned when it was turned', async () => {
  const page = await openPage();
  await run(page, 'openOcrReceiptModal');
  // Makes a real PNG of 300 × 100 within the page and wraps it in a paste event. The event starts
  // at the body, outside any field, and bubbles up to listeners above.
  await page.evaluate(async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 300, height: 100 });
    canvas.getContext('2d')!.fillRect(0, 0, 10, 10);
    const blob = await new Promise<Blob>((resolve) => canvas.toBlob((made) => resolve(made!)));
    const clipboardData = new DataTransfer();
    clipboardData.items.add(new File([blob], 'capture.png', { type: 'image/png' }));
    document.body.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }));
  });
  // Measures the proportion of the decoded image, not of its box, so styling has no influence.
  // Turning shows as 3 becoming 1/3.
  const shape = () =>
    page
      .locator('#ocr-preview-img')
      .evaluate((image: HTMLImageElement) => image.naturalWidth / image.naturalHeight);
  await expect.poll(shape).toBe(3);
  await page.click('#ocr-preview-zoom-btn');
  // The turn is made in the enlarged view, and yet the preview in the studio has to follow.
  await run(page, 'rotateCurrentLightboxImage');
  await expect.poll(shape).toBeCloseTo(1 / 3);
});

// The studio holds the old name while the record behind it changes.
test('a supplier that a colleague renames meanwhile is not booked as a second one', async () => {
  const supplier = aClient({ client_name: '한빛자재' });
  const page = await openPage({ clients: [supplier] });
  await run(page, 'openOcrReceiptModal', { source: 'purchase_ledger', party: '한빛자재' });
  // The spread keeps the client's id and replaces the name alone, so this is a renaming and not a
  // new client.
  await run(page, 'batchUpsertToCloud', 'cal_clients', [{ ...supplier, client_name: '한빛상사' }]);
  await page.fill('#ocr-total-amount', '55000');
  await run(page, 'saveOcrResultAsStandaloneExpense');
  // Booked under the new name; a lookup by the old name alone would have found nobody and made a
  // second client.
  expect((await rowsOn(page, 'events')).map(({ client_name }) => client_name)).toEqual(['한빛상사']);
  expect(await rowsOn(page, 'clients')).toHaveLength(1);
});

// The paper names both supplier and buyer, and neither is known, so the form can't tell which one
// is the other party.
test('a party and a side that are in doubt are asked about until the user has answered', async () => {
  const page = await openPage();
  await run(page, 'openOcrReceiptModal');
  const sides = '공급자 상호 태양상사\n공급받는자 상호 한솔문구';
  await readText(page, `거래명세표\n${sides}\n시트지 1 100,000 100,000\n합계 110,000`);
  await page.locator('#ocr-party-note').getByText('한솔문구').waitFor();
  // Pressing a mode, even the one that is already set, counts as the answer about the side and
  // takes that note away.
  await page.click('#btn-ocr-mode-purchase');
  await page.locator('#ocr-side-note').waitFor({ state: 'detached' });
  // Swaps the two names, which settles the other doubt: the buyer on the paper is now the party.
  await page.click('#btn-ocr-swap-party');
  await page.locator('#ocr-party-note').waitFor({ state: 'detached' });
  expect(await page.inputValue('#ocr-vendor-name')).toBe('한솔문구');
});

// The message is in everyday words, with the sum written as 255만원, which is 2,550,000. It equals
// the open sale of the customer who is named in it.
test("a customer's word that he has paid is no purchase: which side it is on is asked before it is booked", async () => {
  const page = await openPage({ events: booksOf(aDocument('sales', 2_550_000, { party: '김영희' })) });
  await run(page, 'openOcrReceiptModal');
  await readText(page, '욕실 공사 잔금 보냈어요 255만원 확인해주세요 - 리센츠 김영희');
  // Three steps in a row: the save button, which still says purchase, then the answer that the
  // money came in, then the confirmation. `last()` takes the hindmost match where a name fits
  // several buttons.
  for (const button of ['매입 등록', '받은 돈', '확인'])
    await page.getByRole('button', { name: button }).last().click();
  await says(page, '[김영희] 수금 2,550,000원을 장부에 적었습니다');
  // 2,550,000 sold less 2,550,000 received leaves nothing open.
  expect(await run(page, 'computePartySignedBalance', '김영희', true)).toBe(0);
});

// The printed name contains a known one and goes on, which may be the same customer or another.
// The answer has to be remembered beyond this paper.
test('whose a name is that is longer than a known one, one tap answers, for the next paper too', async () => {
  const page = await openPage({
    clients: [aClient({ client_name: '한결치과', contact_phone: '02-777-1234' })],
  });
  const paper = (sum: string) =>
    `거래명세서\n공급받는자: 한결치과의원\n간판 1 ${sum} ${sum}\n합계금액 ${sum}원`;
  await run(page, 'openOcrReceiptModal');
  await page.click('#btn-ocr-mode-sales');
  await readText(page, paper('50,000'));
  // The name stays as printed until the user answers; a guess would book it to somebody else
  // without a word.
  expect(await page.inputValue('#ocr-vendor-name')).toBe('한결치과의원');
  await page.locator('#ocr-party-note').getByText('🏢 한결치과').click();
  expect(await page.inputValue('#ocr-vendor-name')).toBe('한결치과');
  // Taking the known client brings the details along, here the phone number, which isn't on the
  // paper.
  expect(await page.inputValue('#ocr-phone')).toBe('02-777-1234');
  await page.locator('#btn-ocr-save-standalone').click();
  await page.locator('#ocr-receipt-modal').waitFor({ state: 'hidden' });

  await run(page, 'openOcrReceiptModal');
  await page.click('#btn-ocr-mode-sales');
  // The same long name again, and this time it is saved without a tap on the suggestion.
  await readText(page, paper('70,000'));
  await page.locator('#btn-ocr-save-standalone').click();
  // Both sales stand under the known name, so the earlier answer was used for the second paper.
  await expect
    .poll(async () => (await rowsOn(page, 'events')).map(({ client_name }) => client_name))
    .toEqual(['한결치과', '한결치과']);
});

// Two kinds of disagreement: sums that don't fit together, and a registration number that differs
// from the one on record.
test('what disagrees is named before it is saved, and a touched name changes no number of a known party', async () => {
  const customer = aClient({ client_name: '바다식당', biz_no: '135-00-24685' });
  const page = await openPage({ clients: [customer] });
  await run(page, 'openOcrReceiptModal');
  const sums = '공급가액 100,000\n합계 150,000';
  await readText(page, `거래명세서\n상호: 바다식당\n등록번호: 206-14-58825\n간판 1 100,000 100,000\n${sums}`);
  // 100,000 net can't come to 150,000 with VAT, so the note names the printed total. With 110,000
  // typed, net and 10,000 VAT agree and the note goes.
  await page.locator('#ocr-sums-note').getByText('150,000원').waitFor();
  await page.fill('#ocr-total-amount', '110000');
  await page.locator('#ocr-sums-note').waitFor({ state: 'detached' });
  // Taking the name from the list of what was read must not bring the paper's number along into
  // the client's record.
  await page.locator('#ocr-detected-chips-list').getByText('상호: 바다식당').click();
  await page.locator('#btn-ocr-save-standalone').click();
  await page.getByText('산 것 (매입)').click();
  await page.locator('#ocr-receipt-modal').waitFor({ state: 'hidden' });
  // The number on record has stayed; the paper's was 206-14-58825.
  expect(readClient((await rowsOn(page, 'clients'))[0]).bizNumber).toBe('135-00-24685');

  await run(page, 'openOcrReceiptModal');
  await page.click('#btn-ocr-mode-sales');
  // A fresh studio starts from the default and keeps nothing of the paper before.
  expect(await page.inputValue('#ocr-tax-status')).toBe('unissued');
});

// One delivery of 33,000 is booked, and the month's bill comes to 88,000. The sums don't match, so
// month and party have to be enough to raise the question.
test("a month's bill asks about the deliveries of that month that are booked", async () => {
  const page = await openPage();
  await run(page, 'openOcrReceiptModal');
  await readText(page, `${STATEMENT}\n2026-03-05\n입금 10,000`);
  // The paper also mentions 10,000 already paid, which is pointed out in a note of its own.
  await page.locator('#ocr-payment-note').getByText('10,000원').waitFor();
  await page.locator('#btn-ocr-save-standalone').click();
  await page.locator('#ocr-receipt-modal').waitFor({ state: 'hidden' });
  await run(page, 'openOcrReceiptModal');
  await readText(
    page,
    '3월 청구서\n상호: 가나자재\n2026-03-09\n당월매출 80,000\n부가세 8,000\n청구금액 88,000',
  );
  await page.locator('#btn-ocr-save-standalone').click();
  // The question names number and sum of the deliveries that the bill may hold. Cancelling adds
  // nothing.
  await page.getByText('매입 1건 33,000원이 이 문서에도').waitFor();
  await page.locator('#app-confirm-cancel').click();
  expect(await rowsOn(page, 'events')).toHaveLength(1);
});

// A proof of transfer looks like a paper with a sum, but here it pays part of a purchase that is
// booked.
test('money that was sent for what is owed already is no second purchase', async () => {
  const page = await openPage();
  await run(page, 'openOcrReceiptModal');
  await readText(page, STATEMENT);
  await page.locator('#btn-ocr-save-standalone').click();
  await page.locator('#ocr-receipt-modal').waitFor({ state: 'hidden' });
  await run(page, 'openOcrReceiptModal');
  await readText(page, '이체확인증\n2026-03-09\n받는분 가나자재\n이체금액 20,000원');
  await page.locator('#ocr-sums-note').getByText('돈을 보내거나 받은 내역').waitFor();
  await page.locator('#btn-ocr-save-standalone').click();
  // 33,000 owed less 20,000 sent leaves 13,000.
  await says(page, '[가나자재] 지급 20,000원을 장부에 적었습니다. 남은 줄 돈 13,000원');
  // The payment may have a row of its own without an expense; the filter drops it, and one
  // purchase remains.
  expect((await rowsOn(page, 'events')).map((event) => event.expense_amount).filter(Boolean)).toEqual([
    33_000,
  ]);
});

// Nothing is owed here, so the transfer can't settle a debt. With an advance in the books it may
// complete that deal instead.
test('money that was sent after an advance may be the rest of that deal', async () => {
  const advance = aDocument('prepaid_out', 1_000_000, { party: '동서타일', date: '2026-03-01' });
  const page = await openPage({ events: booksOf(advance) });
  await run(page, 'openOcrReceiptModal');
  await readText(page, '이체확인증\n2026-03-09\n받는분 동서타일\n이체금액 600,000원');
  await page.locator('#btn-ocr-save-standalone').click();
  await page.getByRole('button', { name: '나머지 돈으로 적기' }).click();
  await says(page, '지급 600,000원을 장부에 적었습니다');
  // The deal of 1,600,000 is covered by 1,000,000 in advance and 600,000 now, so the balance is
  // zero.
  expect(await run(page, 'computePartySignedBalance', '동서타일', false)).toBe(0);
  expect((await rowsOn(page, 'events')).map((event) => event.expense_amount)).toContain(1_600_000);
});

// Tries three open forms, a quote, an event and a settlement, each with something typed in it that
// the paper would replace.
test('a paper takes no typed row, client or line out of an open form without a question', async () => {
  const page = await openPage();
  const read = async (source: string, mode: string) => {
    await run(page, 'openOcrReceiptModal', { source });
    await readText(page, STATEMENT);
    // The `void` keeps the command's promise from being returned. `evaluate` would otherwise wait
    // for it, while the command waits for an answer that the test gives only afterwards.
    return page.evaluate((mode) => {
      void (window as unknown as { applyOcrResultToTarget(mode: string): unknown }).applyOcrResultToTarget(
        mode,
      );
    }, mode);
  };
  // Reads the rows from the arrays that the page keeps on `window`, as name and unit price, and so
  // sees what the form holds and not how it is drawn.
  const rows = (name: string) =>
    page.evaluate(
      (name) =>
        (window as unknown as Record<string, { name: string; unitPrice: number }[]>)[name]!.map(
          (row) => `${row.name} ${row.unitPrice}`,
        ),
      name,
    );
  await run(page, 'openQuoteStatementManagerModal');
  await page.fill('#qsm-client', '하늘카페');
  await run(page, 'updateQsmItemField', 0, 'name', '전면간판');
  await run(page, 'updateQsmItemField', 0, 'unitPrice', 700_000);
  await read('qsm', 'full');
  // Takes the paper's rows alone: the typed row stays in front of them, and the customer is not
  // replaced by the supplier.
  await page.getByRole('button', { name: '품목만 추가' }).click();
  await page.locator('#ocr-receipt-modal').waitFor({ state: 'hidden' });
  // The paper's prices are without VAT, and the quote's hold it.
  expect(await rows('qsmItems')).toEqual(['전면간판 700000', '아크릴 3T 16500']);
  expect(await page.inputValue('#qsm-client')).toBe('하늘카페');
  await run(page, 'closeModal', 'quote-statement-manager-modal');

  await run(page, 'openEventModal');
  await run(page, 'addQuoteItemRow', '돌출간판', 1, 400_000);
  await read('event_quote', 'full');
  await page.getByRole('button', { name: '품목만 추가' }).click();
  await page.locator('#ocr-receipt-modal').waitFor({ state: 'hidden' });
  expect(await rows('pendingQuoteItems')).toEqual(['돌출간판 400000', '아크릴 3T 16500']);
  // 400,000 + 2 × 16,500 = 433,000, so the total counts the quantity of the added row too.
  expect(await page.inputValue('#evt-amount')).toBe('433,000');
  await run(page, 'closeModal', 'event-modal');

  await run(page, 'openSettlementModal');
  await page.fill('#ql-title', '간판 수리');
  await read('settlement', 'expense');
  // The settlement has a single line instead of rows to add to, so the question is cancelled, and
  // the typed title has to be there still.
  await page.click('#app-confirm-cancel');
  expect(await page.inputValue('#ql-title')).toBe('간판 수리');
});

// Sum and issuer are taken away in turn: with both missing the bill is refused, with the issuer
// alone it is kept.
test('a bill is saved without its sum, which can be added later, but not without sum and issuer', async () => {
  const page = await openPage();
  await run(page, 'openOcrReceiptModal');
  await readText(page, '국민건강보험공단\n납부고지서\n납부기한 2026-03-20');
  // The missing sum is pointed out before saving, but doesn't by itself prevent it.
  await page.locator('#ocr-sums-note').waitFor();
  await page.fill('#ocr-vendor-name', '');
  await page.locator('#btn-ocr-save-standalone').click();
  await says(page, '청구기관(상호명)과 납부금액을 확인해 주세요');
  expect(await rowsOn(page, 'events')).toEqual([]);
  await page.fill('#ocr-vendor-name', '국민건강보험공단');
  await page.locator('#btn-ocr-save-standalone').click();
  await page.locator('#ocr-receipt-modal').waitFor({ state: 'hidden' });
  expect(await rowsOn(page, 'events')).toMatchObject([{ client_name: '국민건강보험공단', paid_amount: 0 }]);
});

// The second bill repeats the unpaid sum of the first: 162,180 + 139,180 = 301,360. Booked in
// full, it would count the 139,180 twice.
test("a bill that holds an earlier one's sum counts that once, and one proof of payment closes both", async () => {
  const page = await openPage();
  const bill = (issued: string, period: string, due: string, sums: string) =>
    `한국전력공사 전기요금 청구서\n사용기간 ${period}\n고지일 ${issued}\n${sums}\n납기일 ${due}`;
  const enter = async (text: string) => {
    await run(page, 'openOcrReceiptModal');
    await readText(page, text);
    await page.locator('#btn-ocr-save-standalone').click();
  };
  // Reduces each row to due date, issue date, sum and day of payment. Sorted as text, the earlier
  // due date comes first.
  const bills = async () =>
    (await rowsOn(page, 'events'))
      .map((event) => {
        const { dueDate, issueDate, totalAmount } = getGiroBillDetails(event);
        return [dueDate, issueDate, totalAmount, event.paid_at];
      })
      .sort();
  await enter(bill('2026-01-12', '2025-12-05 ~ 2026-01-04', '2026-01-31', '청구금액 139,180원'));
  await page.locator('#ocr-receipt-modal').waitFor({ state: 'hidden' });
  await enter(
    bill(
      '2026-02-12',
      '2026-01-05 ~ 2026-02-04',
      '2026-02-28',
      '당월요금 162,180원\n미납요금 139,180원\n청구금액 301,360원',
    ),
  );
  await page.locator('#ocr-receipt-modal').waitFor({ state: 'hidden' });
  // The second bill stands with its own month alone, 162,180, and both are still unpaid.
  expect(await bills()).toEqual([
    ['2026-01-31', '2026-01-12', 139_180, ''],
    ['2026-02-28', '2026-02-12', 162_180, ''],
  ]);
  // The transfer equals neither booked sum, just the two together, and so has to be matched
  // against both.
  await enter('이체확인증\n2026-03-05\n받는분 한국전력공사\n이체금액 301,360원');
  await page.getByRole('button', { name: '납부완료로 바꾸기' }).click();
  await says(page, '고지서 2건을 납부완료로');
  // The sums are unchanged, and both bills carry the day of the transfer as their day of payment.
  expect(await bills()).toEqual([
    ['2026-01-31', '2026-01-12', 139_180, '2026-03-05'],
    ['2026-02-28', '2026-02-12', 162_180, '2026-03-05'],
  ]);
});

// The row's 48,000 equals the printed total, and 43,636 + 4,364 gives the same, so the unit price
// holds its VAT.
test('a price that is corrected on a receipt still holds its VAT', async () => {
  const page = await openPage();
  await run(page, 'openOcrReceiptModal');
  await readText(
    page,
    '영수증\n다온철물\n2026-03-09\n실리콘 2 24,000 48,000\n과세물품가액 43,636\n부가세 4,364\n합계 48,000',
  );
  expect(await page.inputValue('#ocr-total-amount')).toBe('48,000');
  await page.locator('.ocr-item [aria-label="단가"]').fill('29000');
  // 2 × 29,000 = 58,000. Were the new price taken as net, the VAT would be added once more and
  // give 63,800.
  expect(await page.inputValue('#ocr-total-amount')).toBe('58,000');
});
