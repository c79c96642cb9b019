/** A quarter's books kept through the screens of two PCs, partly offline, against sums on paper. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Cloud, startCloud } from '../cloud/server/index.ts';
import type { LedgerSide } from '../src/books/rules/types';
import { askHost } from './bridge';
import { layLine } from './devices';
import { anOpeningBalance } from './ledger';
import { reload } from './loading';
import { run, says } from './page';
import { type Program, startProgram } from './program';

/**
 * Two names are traps: `__proto__` is no ordinary key in a plain object, and the third would turn
 * into an image if it were put into the page as HTML.
 */
const [CAFE, PROTO, MARKUP, SUPPLIER] = ['하늘카페', '__proto__', '<img src=x>', '대성아크릴'];

let cloud: Cloud;
const pcs: { line: Awaited<ReturnType<typeof layLine>>; program: Program }[] = [];
/**
 * Asked anew each time, because the restart at the end replaces each program and its page.
 */
const pages = () => pcs.map(({ program }) => program.page) as [Page, Page];

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const openBooks = (page: Page, side: LedgerSide, party = '') =>
  run(page, 'openPurchaseStatementManagerModal', party, side);

async function save(page: Page, name: string): Promise<void> {
  await button(page, name).click();
  // The button goes when its form closes. Going on earlier would open the books while the form is
  // still saving.
  await button(page, name).waitFor({ state: 'detached' });
}

async function addParty(page: Page, name: string, vatCalc: string): Promise<void> {
  await openBooks(page, 'sales');
  await page.click('#psm-btn-add-party');
  await page.fill('#erp-p-name', name);
  await page.selectOption('#erp-p-vat-calc', vatCalc);
  await save(page, '✅ 확인 (장부 저장)');
}

async function rename(page: Page, side: LedgerSide, from: string, to: string): Promise<void> {
  await openBooks(page, side, from);
  await page.hover('.psm-party.active');
  await button(page, '장부/세금 설정 수정').click();
  await page.fill('#erp-p-name', to);
  await save(page, '✅ 확인 (장부 저장)');
}

async function enterStatement(page: Page, side: LedgerSide, party: string, date: string, amount: number) {
  await openBooks(page, side);
  // The form may still be open from the statement before, and is then used as it is.
  if (!(await page.isVisible('#psm-quick-form-box'))) await page.click('#psm-btn-quick-top');
  await page.fill('#psm-q-date', date);
  await page.fill('#psm-q-vendor', party);
  await page.fill('#psm-q-items', '간판');
  await page.fill('#psm-q-total', String(amount));
  await page.click('#btn-psm-q-submit');
  // The new row is found by its date; then the button must be idle again, so that two entries in a
  // row don't overlap.
  await page.waitForSelector(`tr.erp-row-focused:has-text("${date}")`);
  await page.waitForSelector('#btn-psm-q-submit:not([aria-busy])');
}

async function enterPayment(
  page: Page,
  side: LedgerSide,
  party: string,
  date: string,
  amount: number,
  as = 'collect',
) {
  await openBooks(page, side, party);
  // `as` picks the button: 'collect' for a payment on what is open, 'prepaid' for an advance.
  await page.click(`#psm-btn-${as}-top`);
  await page.fill('#erp-v-date', date);
  await page.fill('#erp-v-paid-amount', String(amount));
  await save(page, '✅ 확인 (저장)');
}

/**
 * Keeps digits and minus signs: '1,600,000원' gives 1600000. An advance is marked by a word, so '선입
 * 100,000원' gives -100000.
 */
const amountIn = (text: string) => Number(text.replace(/[^\d-]/g, '')) * (/선입|선지급/.test(text) ? -1 : 1);

const partiesOn = (page: Page) =>
  page
    .locator('.psm-party-pick')
    .evaluateAll((nodes) => nodes.map((node) => node.getAttribute('title')).sort());

/** Each party's balance as the party list shows it, and as the last row of its ledger does. */
async function balancesOn(page: Page, side: LedgerSide) {
  await openBooks(page, side);
  const balances: [string, number, number][] = [];
  for (const node of await page.locator('.psm-party-pick').all()) {
    await node.click();
    const listed = await node.locator('b').last().innerText();
    const running = await page.locator('tr[data-st-id] .psm-col-balance').last().innerText();
    balances.push([(await node.getAttribute('title'))!, amountIn(listed), amountIn(running)]);
  }
  return balances.sort();
}

async function expectOnBoth(side: LedgerSide, ...onPaper: [party: string, balance: number][]) {
  // Each balance stands twice, for the party list and for the ledger's last row, which must agree.
  // Both sides are sorted the same way, so the order on screen doesn't matter.
  const expected = onPaper.map(([party, balance]) => [party, balance, balance]).sort();
  for (const page of pages()) {
    await openBooks(page, side);
    // A name that changes while the list is walked through is waited for in vain.
    await expect.poll(() => partiesOn(page)).toEqual(expected.map(([party]) => party));
    // Polled, since the other PC's entries arrive through the cloud some time later.
    await expect.poll(() => balancesOn(page, side)).toEqual(expected);
  }
}

async function offline(work: () => Promise<void>): Promise<void> {
  for (const { line } of pcs) line.cut();
  await work();
  for (const { line } of pcs) line.mend();
  // Two rounds: the office syncs first, when the cloud may still lack what the other PC did
  // offline, and can fetch that in its second turn.
  for (const page of [...pages(), ...pages()])
    await expect.poll(() => run(page, 'manualCloudSyncNow')).toBe(true);
}

beforeAll(async () => {
  cloud = await startCloud();
  while (pcs.length < 2) {
    const pc = { line: await layLine(cloud.url), program: await startProgram() };
    // Listed before it is connected, so that the clean-up also ends a PC whose setup fails
    // halfway.
    pcs.push(pc);
    const { page } = pc.program;
    // The address is that of the PC's own line, not of the cloud, so cutting the line takes just
    // this PC offline. The page is reloaded to start with it.
    await askHost(page, 'saveConfig', { supabaseUrl: pc.line.url, supabaseAnonKey: cloud.anonKey });
    await reload(page);
    await page.waitForSelector('#sync-badge.online');
    await page.click('#workspace-chip');
    for (const [field, text] of Object.entries({
      code: 'books',
      name: '한빛',
      passcode: '1111',
      username: '김대표',
    }))
      await page.fill(`#ws-input-${field}`, text);
    await page.click('#btn-ws-apply');
    // The first one founds it.
    if (pcs.length === 1) await page.click('#app-confirm-ok');
    await says(page, '회사 캘린더에 연결되었습니다!');
  }
});

afterAll(async () => {
  for (const { program, line } of pcs) {
    await program.stop();
    line.close();
  }
  await cloud.stop();
});

test("a quarter's books agree with the sums on paper, on both devices", async () => {
  // The office is the first PC, which founded the calendar. Both variables hold good only until
  // the restart at the end.
  const [office, home] = pages();
  const openings = [
    anOpeningBalance('sales', 500_000, CAFE),
    anOpeningBalance('purchase', 200_000, SUPPLIER),
  ];
  await run(office, 'batchUpsertToCloud', 'cal_events', openings);
  // 'exclusive' adds 10% to the amount typed, 'none' adds nothing. The café gets no setting here,
  // and its amounts include the tax.
  await addParty(office, PROTO, 'exclusive');
  await addParty(office, MARKUP, 'none');

  // January: the three VAT modes, which the second PC knows only from the cloud.
  await enterStatement(office, 'sales', CAFE, '2026-01-10', 1_100_000);
  await expect.poll(() => run(home, 'computePartySignedBalance', CAFE, true)).toBe(1_600_000);
  await enterStatement(home, 'sales', PROTO, '2026-01-15', 200_000);
  await enterStatement(home, 'sales', MARKUP, '2026-01-20', 150_000);
  await enterStatement(office, 'purchase', SUPPLIER, '2026-01-25', 550_000);
  await expectOnBoth('sales', [CAFE, 1_600_000], [PROTO, 220_000], [MARKUP, 150_000]);
  await openBooks(home, 'sales');
  // Supply is 1,000,000 + 200,000 + 150,000, tax is 100,000 + 20,000 + 0. The café's opening
  // balance of 500,000 is in neither.
  expect(await home.innerText('#psm-kpi-supply-vat')).toBe('공급가 1,350,000원 / 세액 120,000원');

  // February: part payments, and an advance that the next sale uses up.
  await enterPayment(office, 'sales', CAFE, '2026-02-05', 800_000);
  await enterPayment(home, 'purchase', SUPPLIER, '2026-02-06', 400_000);
  await enterPayment(home, 'sales', PROTO, '2026-02-07', 100_000, 'prepaid');
  await enterStatement(home, 'sales', PROTO, '2026-02-10', 300_000);
  const others: [string, number][] = [
    [PROTO, 220_000 - 100_000 + 330_000],
    [MARKUP, 150_000],
  ];
  await expectOnBoth('sales', [CAFE, 800_000], ...others);

  // The collection is corrected on the other PC, deleted from the calendar, and taken out of the trash.
  await openBooks(home, 'sales', CAFE);
  const collection = home.locator('tr:has(.erp-type-collect)');
  // Read before the deletion, which takes the row out of the ledger; the calendar and the trash
  // are then asked for the entry by this id.
  const id = await collection.getAttribute('data-st-id');
  await collection.locator('.psm-col-date').click();
  await home.fill('#erp-v-paid-amount', '700000');
  await save(home, '✅ 확인 (저장)');
  // 1,600,000 - 700,000. Deleting the collection leads back to 1,600,000, and restoring it must
  // bring the corrected 700,000, not the first 800,000.
  await expectOnBoth('sales', [CAFE, 900_000], ...others);
  await run(office, 'closeStudioWorkspaceModals');
  await run(office, 'openEventModal', id);
  await office.click('#btn-delete-event');
  // By then its month is over.
  await office.click('#app-confirm-ok');
  await expectOnBoth('sales', [CAFE, 1_600_000], ...others);
  await run(home, 'studioSidebarNav', 'trash');
  await home.locator(`[data-key="${id}"]`).getByText('1초 복구').click();
  await home.click('#app-confirm-ok');
  await run(home, 'closeStudioWorkspaceModals');
  await expectOnBoth('sales', [CAFE, 900_000], ...others);

  // March, offline: both PCs collect on the same statement, together more than it has open.
  await offline(async () => {
    // 900,000 is open and 600,000 + 400,000 is collected, so the café ends 100,000 in advance.
    // Neither PC can see the other's entry meanwhile.
    await enterPayment(office, 'sales', CAFE, '2026-03-03', 600_000);
    await enterPayment(home, 'sales', CAFE, '2026-03-04', 400_000);
    await enterStatement(home, 'sales', MARKUP, '2026-03-05', 50_000);
    await rename(office, 'purchase', SUPPLIER, '대성산업');
  });
  await expectOnBoth('sales', [CAFE, -100_000], [PROTO, 450_000], [MARKUP, 200_000]);
  await rename(home, 'sales', CAFE, '구름카페');
  await expectOnBoth('sales', ['구름카페', -100_000], [PROTO, 450_000], [MARKUP, 200_000]);
  // The advance is used up by this sale: 330,000 - 100,000 leaves 230,000.
  await enterStatement(office, 'sales', '구름카페', '2026-03-20', 330_000);

  // One PC corrects a purchase while the other, later, pays what it knows to be open.
  await expectOnBoth('purchase', ['대성산업', 200_000 + 550_000 - 400_000]);
  await offline(async () => {
    // The check above has left this supplier's ledger open on the office PC, so its statement can
    // be clicked directly.
    await office.locator('tr:has(.erp-type-in) .psm-col-date').click();
    await office.fill('.erp-v-inp-price', '660000');
    await save(office, '✅ 확인 (저장)');
    // This PC still sees 350,000 open and pays it. As the purchase went from 550,000 to 660,000,
    // 110,000 stays open once both changes have met.
    await enterPayment(home, 'purchase', '대성산업', '2026-03-25', 350_000);
  });

  for (const pc of pcs) {
    await pc.program.stop();
    // Each PC starts on its own folder again, so its settings and books must come back without
    // being entered anew. From here on `office` and `home` are pages of ended programs.
    pc.program = await startProgram({ userDataDir: pc.program.userDataDir });
  }
  await expectOnBoth('sales', ['구름카페', 230_000], [PROTO, 450_000], [MARKUP, 200_000]);
  await expectOnBoth('purchase', ['대성산업', 200_000 + 660_000 - 400_000 - 350_000]);
});
