/** The batch, the rules and their dialogs, with a host that records what it is asked to send. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { PdfMailRequest } from '../../main/channels';
import type { PageOptions } from '../../test/browser';
import { aClient, WORKSPACE } from '../../test/fixtures';
import { aDocument, booksOf } from '../../test/ledger';
import { openPage, rowsOn, run, says, toastsOn } from '../../test/page';
import type { StatementScheduleRule as Rule } from './schedule/rule';

/**
 * Must equal what storageKey in the store builds from the workspace's id. Otherwise the seeded
 * rules would go unread, and rulesOn would look in the wrong place.
 */
const RULES_KEY = `psm_auto_stmt_schedules_v1_${WORKSPACE}`;
const MINUTE = 60_000;

/**
 * What the page asked of its host, in the order of the calls. A refusal is looked up by the whole
 * `to` text, so an entry for one address doesn't match a mail that goes to two.
 */
interface FakeHost {
  requests: PdfMailRequest[];
  notices: string[];
  /** By recipient. */
  refusals: Record<string, { error: string; maybeSent?: true }>;
}
/**
 * evaluate hands back a serialised copy. One taken before a send doesn't grow with it, so every
 * look has to fetch it anew.
 */
const hostOf = (page: Page) => page.evaluate(() => (window as unknown as { fakeHost: FakeHost }).fakeHost);
const recipientsOf = async (page: Page) => (await hostOf(page)).requests.map(({ to }) => to);
/**
 * Reads the stored text without readRule, so seeded rules lack their defaults here until a save
 * writes the list back in full.
 */
const rulesOn = (page: Page): Promise<Rule[]> =>
  page.evaluate((key) => JSON.parse(localStorage.getItem(key)!).rules, RULES_KEY);

/**
 * Opens the app at 10:00 Korean time on 10 March 2026. Unless a test says otherwise, a rule falls
 * on day 10 at the default 09:00, so it is due at the first check.
 */
async function openOffice(
  rules: Partial<Rule>[],
  refusals: FakeHost['refusals'] = {},
  options?: PageOptions,
) {
  // A test's own fields come last and win. A rule that names no party belongs to the one with a
  // card and gets no `recipient`, so it mails to the card's address. A rule that names its party
  // takes its `email` as the address typed for it alone.
  const stored = rules.map((rule, index) => ({
    id: `r${index}`,
    vendorName: '하늘카페',
    sendMode: 'auto',
    dayOfMonth: '10',
    // The others have no card.
    ...(rule.vendorName && { recipient: rule.email }),
    ...rule,
  }));
  // The party with the card owes 220,000 − 20,000 = 200,000 from February and 530,000 with March's
  // sale. The second owes 110,000 from March, the third 55,000 from January. The options are
  // spread last, so a test that passes `clients` replaces the card.
  const page = await openPage({
    now: '2026-03-10T10:00:00+09:00',
    events: booksOf(
      aDocument('sales', 220_000, { date: '2026-02-10' }),
      aDocument('collection', 20_000, { date: '2026-02-20' }),
      aDocument('sales', 330_000, { date: '2026-03-02' }),
      aDocument('sales', 110_000, { party: 'A/B<상사>', date: '2026-03-03' }),
      // Planned ahead: not yet to be mailed.
      aDocument('sales', 77_000, { party: 'A/B<상사>', date: '2026-04-03' }),
      aDocument('sales', 55_000, { party: '이월상회', date: '2026-01-15' }),
      aDocument('purchase', 987_654, { party: 'A/B<상사>', date: '2026-03-04' }),
    ),
    clients: [aClient({ client_name: '하늘카페', email: 'cafe@sky.kr || 음식점 / 카페' })],
    storage: { [RULES_KEY]: JSON.stringify({ updatedAt: '2026-03-01T00:00:00Z', rules: stored }) },
    ...options,
  });
  // The fake is put on `window` once the page is open. The tests start their own checks after
  // that, so their mails end up in its lists.
  await page.evaluate((refusals) => {
    const { state } = window as unknown as { state: { config: object } };
    const fakeHost: FakeHost = { requests: [], notices: [], refusals };
    Object.assign(state.config, {
      smtpHost: 'smtp.naver.com',
      smtpUser: 'me@naver.com',
      smtpPass: 'hunter2',
      smtpFromName: '한빛 알림',
    });
    const calendarApp = {
      saveConfig: async (change: object) => ({ ...state.config, ...change }),
      notifyNative: async ({ body }: { body: string }) => fakeHost.notices.push(body),
      async sendHtmlPdfEmail(request: PdfMailRequest) {
        // Noted before the refusal is looked up, so a refused mail counts among the requests too.
        fakeHost.requests.push(request);
        const refusal = refusals[request.to];
        return refusal ? { ok: false, ...refusal } : { ok: true, pdfSizeKB: 42 };
      },
    };
    Object.assign(window, { fakeHost, calendarApp });
  }, refusals);
  return page;
}

/** The page's own tick may be in the middle of a check, which makes this one return at once. */
const checkUntil = (page: Page, read: () => Promise<unknown>) =>
  expect.poll(() => run(page, 'checkAndRunScheduledStatementEmails').then(read));

// The third party's mail is refused, which lets one run show both outcomes: what was sent loses
// its tick, and what failed keeps it for another try.
test('a batch keeps to its ledger side, unticks what was sent and keeps what failed', async () => {
  const page = await openOffice([], { 'old@carry.kr': { error: '550 no such user' } });
  await run(page, 'openPurchaseStatementManagerModal', '', 'sales');
  await run(page, 'openPsmBatchEmailModal');
  const emailOf = (party: string) => page.getByLabel(`${party} 이메일`);
  await emailOf('하늘카페').fill('cafe@sky.kr, boss@sky.kr');
  await emailOf('A/B<상사>').fill('ab@firm.kr');
  await emailOf('이월상회').fill('old@carry.kr');
  await page.click('#psm-batch-email-modal >> text=전체선택');
  await page.fill('#pbe-search', '하늘');
  // The search hides two rows but leaves them ticked, so all three still count. 440,000 is 330,000
  // + 110,000 of March; 695,000 is 530,000 + 110,000 + 55,000. The 77,000 dated in April is in
  // neither sum.
  expect(await page.textContent('#pbe-summary')).toBe(
    '선택 3곳 (이메일 발송가능 3곳) · 당기 440,000원 · 총미수 695,000원',
  );
  await page.click('#pbe-send-btn');
  await page.click('#app-confirm-ok');
  // The screen turns to purchases right after the batch was confirmed. The mails must keep to the
  // side it was opened with.
  await run(page, 'switchPsmLedgerMode', 'purchase');
  expect(await page.textContent('#app-alert-modal')).toContain('• 이월상회 (old@carry.kr): 550 no such user');

  const [cafe, firm] = (await hostOf(page)).requests;
  expect(cafe!.to).toBe('cafe@sky.kr, boss@sky.kr');
  expect(cafe!.html).toMatch(/전기이월 미수금: 200,000원.*330,000원 \(1건\).*잔액: 530,000원/);
  // The slash and both angle brackets each become an underscore. The last of them meets the
  // separator before the month, hence the double one.
  expect(firm!.pdfFileName).toBe('거래원장·거래명세표_A_B_상사__2026년3월.pdf');
  // Unescaped, this part of the name would be read as a tag and disappear from the mail's text.
  expect(firm!.html).not.toContain('<상사>');
  expect(firm!.pdfHtml).toContain('110,000');
  // 987,654 was bought from this same party, so it would turn up if the two ledger sides were
  // mixed.
  expect(firm!.pdfHtml).not.toMatch(/987,654|하늘카페/);
  expect(await page.textContent('#pbe-summary')).toContain('선택 1곳');
  const logs = await rowsOn(page, 'emailLogs');
  const batch = logs.filter(({ mail_type }) => mail_type === 'statement_batch');
  expect(batch.map(({ status }) => status).sort()).toEqual(['failed', 'sent', 'sent']);
  const client = (await rowsOn(page, 'clients')).find(({ client_name }) => client_name === '하늘카페');
  // Only the address in front of the `||` is replaced; what the card holds behind it has to
  // survive the batch.
  expect(client!.email).toBe('cafe@sky.kr, boss@sky.kr || 음식점 / 카페');
  // All of localStorage is searched as one text, so the password would be found under whichever
  // key it was kept.
  expect(await page.evaluate(() => JSON.stringify({ ...localStorage }))).not.toContain('hunter2');
  // What signs the firm's reminders is set elsewhere.
  await run(page, 'switchTab', 'settings');
  expect(await page.inputValue('#cfg-smtp-from')).toBe('한빛 알림');

  // The next day, or on another PC, nothing on the screen remembers who had the mail.
  await page.click('#app-alert-ok');
  await run(page, 'closeModal', 'psm-batch-email-modal');
  await run(page, 'switchPsmLedgerMode', 'sales');
  await run(page, 'openPsmBatchEmailModal');
  await page.click('#psm-batch-email-modal >> text=전체선택');
  await page.click('#pbe-send-btn');
  // Two mails went through with the same figures. The refused one was logged as well, but it
  // doesn't count as sent.
  expect(await page.textContent('#app-fork-modal')).toContain('그중 2곳에는 똑같은 메일을 이미 보냈습니다');
  await page.click('text=아직 안 보낸 1곳만');
  await page.waitForSelector('#app-alert-modal');
  // The refused address stands here twice because the host notes every attempt. The other two
  // stand once, since neither was mailed again.
  expect(await recipientsOf(page)).toEqual([
    'cafe@sky.kr, boss@sky.kr',
    'ab@firm.kr',
    'old@carry.kr',
    'old@carry.kr',
  ]);
  expect(await page.textContent('#pbe-summary')).toContain('선택 1곳');
});

test('a batch that was stopped says so', async () => {
  const page = await openOffice([]);
  await run(page, 'openPurchaseStatementManagerModal', '', 'sales');
  await run(page, 'openPsmBatchEmailModal');
  for (const party of ['A/B<상사>', '이월상회']) await page.getByLabel(`${party} 이메일`).fill('ab@firm.kr');
  await page.click('#psm-batch-email-modal >> text=전체선택');
  await page.click('#pbe-send-btn');
  await page.click('#app-confirm-ok');
  await page.click('#pbe-stop-btn');
  // How many mails get through before the stop takes hold depends on timing, so the pattern
  // accepts any digit as the count.
  await expect.poll(() => toastsOn(page)).toContainEqual(expect.stringMatching(/^⏹️ 발송 중지됨 — 성공 \d건/));
  expect((await toastsOn(page)).join()).not.toContain('발송이 완료되었습니다');
});

test('nobody is asked for money that a colleague has noted as received before the batch begins', async () => {
  const page = await openOffice([]);
  await run(page, 'openPurchaseStatementManagerModal', '', 'sales');
  await run(page, 'openPsmBatchEmailModal');
  await page.selectOption('#pbe-doc-type', 'payment_request');
  await page.getByLabel('A/B<상사> 이메일').fill('ab@firm.kr');
  await page.click('#psm-batch-email-modal >> text=전체선택');
  await page.click('#pbe-send-btn');
  await page.getByText('이메일이 없는 [이월상회]에는 보내지 않습니다').waitFor();
  // 530,000 is the whole debt of the party with the card. It arrives while the confirmation is
  // open, so the balance has to be worked out again after the click; the one read for the dialog
  // would still ask for the money.
  const [theirs] = booksOf(aDocument('collection', 530_000, { date: '2026-03-10' }));
  await run(page, 'applyIncomingEventDelta', { eventType: 'INSERT', new: theirs });
  await page.click('#app-confirm-ok');
  await expect.poll(() => recipientsOf(page)).toEqual(['ab@firm.kr']);
  expect(await toastsOn(page)).toContainEqual(expect.stringContaining('[하늘카페] 그 사이 입금이 끝나'));
});

test('a rule mails to the address in the card, and not again what the batch has sent', async () => {
  // The rule is one day late and may catch up without asking. Its `email` differs from the card,
  // but no other rule of the party names a different one, so it isn't taken for a typed recipient.
  const page = await openOffice([{ email: 'old@sky.kr', dayOfMonth: '9', missedPolicy: 'auto_catchup' }]);
  await checkUntil(page, () => recipientsOf(page)).toEqual(['cafe@sky.kr']);

  await run(page, 'openPurchaseStatementManagerModal', '', 'sales');
  await run(page, 'openPsmBatchEmailModal');
  await page.getByLabel('A/B<상사> 이메일').fill('ab@firm.kr, ab@firm');
  await page
    .locator('#pbe-vendor-list')
    .getByRole('row', { name: 'A/B<상사>' })
    .getByRole('checkbox')
    .check();
  await page.click('#pbe-send-btn');
  // One incomplete address in the list holds back the whole mail, the complete one beside it
  // included.
  expect((await toastsOn(page)).at(-1)).toBe('[A/B<상사>] 이메일 주소를 확인해 주세요: ab@firm');
  await page.getByLabel('A/B<상사> 이메일').fill('ab@firm.kr');
  await page.click('#pbe-send-btn');
  await page.click('#app-confirm-ok');
  await expect.poll(() => recipientsOf(page)).toEqual(['cafe@sky.kr', 'ab@firm.kr']);
  const prefillVendors = [{ name: 'A/B<상사>', email: 'ab@firm.kr' }];
  await run(page, 'openPsmAutoScheduleModal', { ledgerMode: 'sales', prefillVendors });
  await page.selectOption('#pas-dayOfMonth', '10');
  await page.selectOption('#pas-periodMode', 'current_month');
  await page.selectOption('#pas-scheduleType', 'once');
  await page.fill('#pas-onceDate', '2026-03-09');
  await page.click('#pas-save-btn');
  // The clock stands at 10 March, so the 9th is refused and the form stays open for the monthly
  // schedule chosen next.
  expect((await toastsOn(page)).at(-1)).toContain('지난 날짜에는 예약할 수 없습니다');
  await page.selectOption('#pas-scheduleType', 'monthly');
  await page.click('#pas-save-btn');
  // The new rule's slot covers the same statement that the batch has just mailed. It is marked as
  // handled with that result, and the count of requests stays at two.
  await checkUntil(page, () => rulesOn(page)).toMatchObject([
    { vendorName: 'A/B<상사>', lastResult: '✅ 2026년 3월 명세서는 이미 보냄' },
    {},
  ]);
  expect(await recipientsOf(page)).toHaveLength(2);

  // Another paper is no repetition, nor is the same one once its figures have changed.
  const mailedOnce = async (docType: string) => {
    // Counted first, because the requests of the earlier steps stay in the host's list.
    const before = (await hostOf(page)).requests.length;
    await run(page, 'openPsmAutoScheduleModal', { ledgerMode: 'sales', prefillVendors });
    await page.selectOption('#pas-docType', docType);
    await page.selectOption('#pas-scheduleType', 'once');
    await page.selectOption('#pas-sendMode', 'auto');
    // 09:00 has passed, so the next check finds the slot due. The exception for rules made after
    // their send time holds for monthly ones only.
    await page.selectOption('#pas-hour', { label: '09시' });
    await page.click('#pas-save-btn');
    await checkUntil(page, () => recipientsOf(page)).toHaveLength(before + 1);
    return (await hostOf(page)).requests.at(-1)!.pdfFileName;
  };
  expect(await mailedOnce('payment_request')).toBe('대금청구서_A_B_상사__2026년3월.pdf');
  // Another 5,000 changes the month's figures, so the statement is no longer the one that was
  // mailed before.
  const [sale] = booksOf(aDocument('sales', 5000, { party: 'A/B<상사>', date: '2026-03-09' }));
  await run(page, 'applyIncomingEventDelta', { eventType: 'INSERT', new: sale });
  expect(await mailedOnce('combined_ledger_statement')).toContain('거래원장·거래명세표');
});

test('a statement waits while its client has no address, and the list of rules says so', async () => {
  const card = aClient({ client_name: '하늘카페', email: '' });
  // The rule's own `email` is only what the form once showed. It must not step in for the card's
  // empty address.
  const page = await openOffice([{ email: 'former@sky.kr' }], {}, { clients: [card] });
  await run(page, 'checkAndRunScheduledStatementEmails', true);
  await says(page, '[하늘카페] 거래처에 이메일 주소가 없어 발송을 기다립니다');
  await run(page, 'openPsmAutoScheduleModal');
  await page.waitForSelector('#pas-rules-list >> text=이메일 주소가 없어');
  expect(await recipientsOf(page)).toEqual([]);
  // The slot was left open while it waited, so the address alone is enough for the next check to
  // send it.
  await run(page, 'batchUpsertToCloud', 'cal_clients', [{ ...card, email: 'new@sky.kr' }]);
  await run(page, 'checkAndRunScheduledStatementEmails', true);
  await expect.poll(() => recipientsOf(page)).toEqual(['new@sky.kr']);
});

test('a rule follows its client to a new name', async () => {
  const page = await openOffice([{}]);
  await run(page, 'openErpPartyModal', '하늘카페');
  await page.fill('#erp-p-name', '구름카페');
  await run(page, 'saveErpPartyModal');
  // A rule holds no id of its client, only vendorName. The new name therefore has to be written
  // into the stored rules themselves.
  expect(await rulesOn(page)).toMatchObject([{ vendorName: '구름카페' }]);
});

test('an address corrected in the rules manager or by a colleague is not undone by the open batch', async () => {
  const page = await openOffice([]);
  const addresses = async () =>
    Object.fromEntries((await rowsOn(page, 'clients')).map(({ client_name, email }) => [client_name, email]));
  await run(page, 'switchPsmLedgerMode', 'sales');
  await run(page, 'openPsmBatchEmailModal');
  await page.getByLabel('하늘카페 이메일').fill('boss@sky.kr');
  await page.getByLabel('하늘카페 이메일').blur();
  await page.click('text=✉️ 이메일OK만');
  await page.click('text=🗓️ 선택 거래처 예약 등록');
  await page.click('#pas-save-btn');
  await page.waitForSelector('#pas-rules-list');
  await run(page, 'closeModal', 'psm-auto-schedule-modal');
  const field = page.getByLabel('이월상회 이메일');
  await field.fill('old@carry.net');
  await field.blur();
  const typed = (await rowsOn(page, 'clients')).find(({ client_name }) => client_name === '이월상회');
  // Leaving the field has already created this party's card. The colleague's row is a copy of it
  // with another address, and the open batch has to show that one in place of its own text.
  await run(page, 'batchUpsertToCloud', 'cal_clients', [{ ...typed, email: 'old@carry.kr' }]);
  expect(await field.inputValue()).toBe('old@carry.kr');
  // Left half typed, and left empty.
  for (const text of ['new@car', '']) {
    // Neither text is a complete address, so leaving the field must not write it over the
    // colleague's correction.
    await field.fill(text);
    await field.blur();
  }
  // Closing is the last chance for the dialog to write back what it holds, which by now is older
  // than the cards.
  await run(page, 'closeModal', 'psm-batch-email-modal');
  await expect
    .poll(addresses)
    .toMatchObject({ 하늘카페: 'boss@sky.kr || 음식점 / 카페', 이월상회: 'old@carry.kr' });
});

test('an address that was typed into the wrong row and removed again leaves the card as it was', async () => {
  const page = await openOffice([]);
  await run(page, 'openPsmBatchEmailModal');
  const type = async (party: string, text: string) => {
    await page.getByLabel(`${party} 이메일`).fill(text);
    await page.getByLabel(`${party} 이메일`).blur();
  };
  const emails = async () =>
    Object.fromEntries((await rowsOn(page, 'clients')).map(({ client_name, email }) => [client_name, email]));
  for (const party of ['하늘카페', '이월상회']) await type(party, 'ab@firm.kr');
  expect(await emails()).toEqual({ 하늘카페: 'ab@firm.kr || 음식점 / 카페', 이월상회: 'ab@firm.kr' });
  // An unfinished address counts as taking the wrong one back: the card returns to what it had
  // before this dialog, not to the last complete text.
  await type('하늘카페', 'ab@');
  // This field gets no blur of its own. Filling the next one moves the focus and so ends the edit
  // here.
  await page.getByLabel('이월상회 이메일').fill('');
  await type('A/B<상사>', 'ab@firm.kr');
  await run(page, 'closeModal', 'psm-batch-email-modal');
  // The third party had no address before the dialog, so undoing leaves an empty one on the card
  // that the typing created.
  expect(await emails()).toEqual({
    하늘카페: 'cafe@sky.kr || 음식점 / 카페',
    이월상회: '',
    'A/B<상사>': 'ab@firm.kr',
  });
});

// Three rules fail in three ways: the host refuses the first, the second times out and may have
// arrived, and the third has a recipient list with a part that is no address.
test('a failing rule tries three times, then once a day, and tells of it; what may have arrived is not repeated', async () => {
  const page = await openOffice(
    [
      { vendorName: '이월상회', email: 'refused@sky.kr' },
      { vendorName: 'A/B<상사>', email: 'slow@sky.kr' },
      { vendorName: '이월상회', email: 'refused@sky.kr, none' },
    ].map((rule) => ({ ...rule, missedPolicy: 'auto_catchup' })),
    {
      'refused@sky.kr': { error: '535 wrong password' },
      'slow@sky.kr': { error: '시간 초과', maybeSent: true },
    },
  );
  const counts = async () => {
    const { requests, notices } = await hostOf(page);
    return [requests.length, notices.length];
  };
  // Two requests for three rules, as the one with the faulty list never reaches the host. A second
  // check right away adds neither a mail nor a notice.
  await checkUntil(page, counts).toEqual([2, 1]);
  await checkUntil(page, counts).toEqual([2, 1]);
  // The refused mail is tried at 0, 1 and 6 minutes. The fourth try comes at 6 + 60 + 23 × 60 =
  // 1,446 minutes, a full day after the third. Notices come with the first check, the third try
  // and the daily one.
  for (const [minutes, expected] of [
    [1, [3, 1]],
    [4, [3, 1]],
    [1, [4, 2]],
    [60, [4, 2]],
    [23 * 60, [5, 3]],
    [60, [5, 3]],
  ] as const) {
    await page.clock.fastForward(minutes * MINUTE);
    await checkUntil(page, counts).toEqual(expected);
  }
  const told = (await toastsOn(page)).join();
  for (const reason of ['[이월상회] 535', '[이월상회] 수신 이메일', '[A/B<상사>] 시간 초과'])
    expect(told).toContain(reason);
  // After a timeout the mail may be with the client already, so none of the later automatic checks
  // repeats it.
  expect((await recipientsOf(page)).filter((to) => to === 'slow@sky.kr')).toHaveLength(1);
  // A failure leaves the slot open. Were the key set, the rule would no longer be due and could
  // not be tried again.
  expect((await rulesOn(page))[0]).toMatchObject({
    lastResult: '❌ 실패: 535 wrong password',
    lastSentPeriodKey: '',
  });
  // The log's button sends reminders alone; a check by hand sends them again.
  await run(page, 'switchTab', 'email');
  const before = (await recipientsOf(page)).length;
  await page.click('#btn-retry-failed-all');
  await says(page, '재전송할 실패/대기 메일이 없습니다. 실패한 예약 거래명세표는 [⚡ 지금 예약 점검]');
  await checkUntil(page, () => recipientsOf(page)).toHaveLength(before);
  await expect
    .poll(async () => {
      // The page's own tick may be in the middle of a check, which lets no other begin.
      await run(page, 'checkAndRunScheduledStatementEmails', true);
      // Each round of the poll may send both mails again, so the count can pass two more before it
      // is read.
      return (await recipientsOf(page)).length;
    })
    .toBeGreaterThanOrEqual(before + 2);
});

test('without the finance right automatic rules send and skip, and the confirmation waits', async () => {
  // The third party has only a January sale, so with includeCarryOnly off its March counts as
  // empty. The last rule is two days late and skips what it missed.
  const page = await openOffice(
    [
      { sendMode: 'confirm' },
      { scheduleType: 'once', onceDate: '2026-03-10' },
      { vendorName: '이월상회', email: 'old@carry.kr', includeCarryOnly: false },
      { dayOfMonth: '8', missedPolicy: 'skip' },
    ],
    {},
    { role: 'staff' },
  );
  await checkUntil(page, async () => (await rulesOn(page)).map(({ lastResult }) => lastResult)).toEqual([
    '',
    '✅ 2026-03-10 2026년 3월 발송완료 (42KB)',
    '⏭️ 2026년 3월 거래/미수 0원 자동 건너뜀',
    '⏭️ 미발송(2026-03-08) 건너뜀',
  ]);
  // slotDone switches off the once rule alone; the monthly ones stay on for the next month.
  expect((await rulesOn(page)).map(({ enabled }) => enabled)).toEqual([true, false, true, true]);
  expect(await recipientsOf(page)).toEqual(['cafe@sky.kr']);
  expect(await page.isVisible('#psm-due-confirm-modal')).toBe(false);
});

test('the confirmation is put off for an hour, sends the ticked rows, and offers the others again', async () => {
  // The first rule is automatic, but two days late, and the default policy asks before it catches
  // up. The last party has no entries and is skipped as zero, which leaves three rows to confirm.
  const page = await openOffice([
    { dayOfMonth: '8' },
    { vendorName: 'A/B<상사>', email: 'ab@firm.kr', sendMode: 'confirm' },
    { vendorName: '이월상회', email: 'old@carry.kr', sendMode: 'confirm' },
    { vendorName: '거래없음', email: 'zero@none.kr', sendMode: 'confirm' },
  ]);
  const dialog = page.locator('#psm-due-confirm-modal');
  const shown = () => checkUntil(page, () => dialog.textContent());
  await shown().toContain('⏰ 보충 (예정 2026-03-08)');
  await dialog.getByText('✕ 나중에').click();
  await shown().toBe('');
  // One minute more than the hour for which the dialog was put off.
  await page.clock.fastForward(61 * MINUTE);
  await shown().toContain('(3건)');
  // Booked by a colleague while it waits.
  const sale = aDocument('sales', 5000, { party: '이월상회', date: '2026-03-09' });
  await run(page, 'applyIncomingEventDelta', { eventType: 'INSERT', new: sale });
  // The open dialog has to take up the new sale: the party had no entry in March until now.
  await shown().toContain('당기 1건 (5,000원)');
  await dialog.getByRole('row', { name: '이월상회' }).getByRole('checkbox').uncheck();
  await dialog.getByRole('button', { name: '🚀 선택 항목 지금 발송' }).click();
  await expect.poll(() => toastsOn(page)).toContain('🗓️ 예약 거래명세표 발송 완료 — 성공 2건');
  // Only the unticked row comes back, since the slots of the two that were sent are marked.
  await shown().toContain('확인 (1건)');
  expect(await recipientsOf(page)).toEqual(['cafe@sky.kr', 'ab@firm.kr']);
  await dialog.getByText('⏭️ 이번 회차 건너뛰기').click();
  // Sent, skipped by hand or skipped as zero, all four rules end with the same key, so none is due
  // again this month.
  expect((await rulesOn(page)).every(({ lastSentPeriodKey }) => lastSentPeriodKey === '2026-03')).toBe(true);
});

test('what may have arrived is offered again without a tick, and says why', async () => {
  const page = await openOffice(
    [{ sendMode: 'confirm' }, { vendorName: 'A/B<상사>', email: 'ab@firm.kr', sendMode: 'confirm' }],
    { 'cafe@sky.kr': { error: '시간 초과', maybeSent: true }, 'ab@firm.kr': { error: '535' } },
  );
  const dialog = page.locator('#psm-due-confirm-modal');
  const shown = () => checkUntil(page, () => dialog.textContent());
  await shown().toContain('(2건)');
  await dialog.getByRole('button', { name: '🚀 선택 항목 지금 발송' }).click();
  await expect.poll(() => toastsOn(page)).toContainEqual(expect.stringContaining('실패 2건'));
  // A day later both slots are still open and within the seven days of catching up, so they are
  // offered as missed.
  await page.clock.fastForward(24 * 60 * MINUTE);
  await shown().toContain('이미 전달되었을 수 있습니다');
  const isTicked = (name: string) => dialog.getByRole('row', { name }).getByRole('checkbox').isChecked();
  // The refused mail surely didn't arrive and is ticked again. The one that timed out needs the
  // user's own decision.
  expect([await isTicked('하늘카페'), await isTicked('A/B<상사>')]).toEqual([false, true]);
});

test('the manager asks about a typo before it saves, and a send by hand marks no slot', async () => {
  const page = await openOffice([]);
  const manager = page.locator('#psm-auto-schedule-modal');
  await run(page, 'openPsmAutoScheduleModal', {
    ledgerMode: 'sales',
    prefillVendors: [{ name: '하늘카페' }],
  });
  // Leaving the party's name brings its stored address.
  await page.focus('#pas-email');
  await page.fill('#pas-email', 'a@sky.kr, b@sky.con');
  await page.click('#pas-save-btn');
  await page.click('#app-confirm-cancel');
  // Cancelling the question about the typo must leave the card untouched, as nothing has been
  // saved yet.
  expect((await rowsOn(page, 'clients'))[0]!.email).toBe('cafe@sky.kr || 음식점 / 카페');
  await manager.getByText('🔧 자동 수정').click();
  await manager.getByText('🌅 오전').click();
  await page.selectOption('#pas-hour', { label: '12시' });
  await page.click('#pas-save-btn');
  await manager.getByText('🚀 즉시발송').click();
  await page.click('#app-confirm-ok');
  // The result of the send by hand is shown on the rule, but the empty key keeps March's slot open
  // for the schedule.
  await expect
    .poll(() => rulesOn(page))
    .toMatchObject([
      { sendTime: '12:00', lastSentPeriodKey: '', lastResult: expect.stringContaining('발송완료') },
    ]);
  expect(await recipientsOf(page)).toEqual(['a@sky.kr, b@sky.com']);

  const prefillVendors = [
    { name: '하늘카페' },
    { name: '이월상회', email: 'old@carry.kr' },
    { name: '주소없음' },
  ];
  await run(page, 'openPsmAutoScheduleModal', { ledgerMode: 'sales', prefillVendors });
  await page.click('#pas-save-btn');
  expect(await toastsOn(page)).toContain(
    '🗓️ 총 2곳 거래처 예약 발송 규칙이 저장되었습니다! (이메일 미입력 1곳 제외)',
  );
  // The party with the card already has this mailing, so its rule is edited and, its schedule
  // being changed, goes to revision 2. The other one is new and comes first.
  expect((await rulesOn(page)).map(({ vendorName, rev }) => `${vendorName} ${rev}`)).toEqual([
    '이월상회 1',
    '하늘카페 2',
  ]);

  // Deleted while it is being edited.
  await manager.getByRole('button', { name: '✏️ 수정' }).first().click();
  await manager.getByLabel('예약 규칙 삭제').first().click();
  await page.click('#app-confirm-ok');
  // The rule that the form was opened for is gone. What the user typed must not be lost, so saving
  // creates it again beside the other one.
  await page.click('#pas-save-btn');
  await expect
    .poll(() => rulesOn(page))
    .toMatchObject([{ vendorName: '이월상회' }, { vendorName: '하늘카페' }]);
});

test('a customer gets his bill, also when the form is opened right after the start and he supplies the firm too', async () => {
  // The seeded rule has no isSideMeant, which readRule takes as false. Its party buys from the
  // firm as well, so the purchase side is in doubt.
  const page = await openOffice([
    // As an earlier version saved them.
    { ledgerMode: 'purchase', vendorName: 'A/B<상사>', email: 'ab@firm.kr' },
  ]);
  const manager = page.locator('#psm-auto-schedule-modal');
  await run(page, 'openPsmAutoScheduleModal', {
    prefillVendors: [{ name: '하늘카페', email: 'cafe@sky.kr' }],
  });
  await manager.getByText('우리가 판 내역의 거래원장·거래명세표').waitFor();
  await page.selectOption('#pas-dayOfMonth', '10');
  await page.selectOption('#pas-periodMode', 'current_month');
  await page.selectOption('#pas-hour', { label: '11시' });
  await page.click('#pas-save-btn');
  // From 10:00 to 11:10, past the hour chosen for the new rule.
  await page.clock.fastForward(70 * MINUTE);
  // The seeded rule is automatic and due as well, yet it has to wait for an answer about its side.
  await checkUntil(page, () => recipientsOf(page)).toEqual(['cafe@sky.kr']);
  expect((await hostOf(page)).requests[0]!.pdfFileName).toContain('거래원장·거래명세표_하늘카페');

  // Nothing goes out unasked while it isn't known which paper was meant.
  const due = page.locator('#psm-due-confirm-modal');
  // The answer turns the rule to sales and raises its `rev`, so the row stays in the dialog and
  // now describes the other paper.
  await due.getByRole('button', { name: '매출 거래명세서로 바꾸기' }).click();
  await due.getByText('우리가 판 내역의').waitFor();
  await due.getByRole('button', { name: '🚀 선택 항목 지금 발송' }).click();
  await expect.poll(() => recipientsOf(page)).toEqual(['cafe@sky.kr', 'ab@firm.kr']);
  expect((await hostOf(page)).requests[1]!.pdfHtml).not.toContain('987,654');
});

test('whichever way a statement was mailed, no rule mails it again, unless the user has it wait once more', async () => {
  // Both rules stand for the same mailing. They were created before the 10th, so at 11:00 they are
  // due as usual and not as made too late.
  const twice = { sendTime: '11:00', email: 'cafe@sky.kr', createdAt: '2026-03-01T00:00:00Z' };
  const page = await openOffice([twice, twice]);
  const manager = page.locator('#psm-auto-schedule-modal');
  await run(page, 'openPsmAutoScheduleModal');
  await manager.getByText('🚀 즉시발송').first().click();
  await page.click('#app-confirm-ok');
  await expect.poll(() => recipientsOf(page)).toHaveLength(1);
  await page.clock.fastForward(70 * MINUTE);
  // The mail sent by hand marked no slot, so both rules do come due. Each then finds the statement
  // already mailed and closes its slot without sending.
  await checkUntil(page, async () => (await rulesOn(page)).map(({ lastResult }) => lastResult)).toEqual([
    '✅ 2026년 3월 명세서는 이미 보냄',
    '✅ 2026년 3월 명세서는 이미 보냄',
  ]);
  expect(await recipientsOf(page)).toHaveLength(1);
  await manager.getByText('🚀 즉시발송').first().click();
  await page.getByText('똑같은 메일을 이미 보냈습니다').waitFor();
  await page.click('#app-confirm-cancel');
  // Only the first rule waits once more and mails again. The second keeps its mark, so the total
  // is two.
  await manager.getByText('🔄 재대기').first().click();
  await checkUntil(page, () => recipientsOf(page)).toHaveLength(2);
});

test('a mistyped address in the list is neither mailed nor kept unasked, and an emptied one gets no mail', async () => {
  const page = await openOffice([]);
  await run(page, 'openPsmBatchEmailModal');
  const field = (party: string) => page.getByLabel(`${party} 이메일`);
  const emailOf = async (party: string) =>
    (await rowsOn(page, 'clients')).find(({ client_name }) => client_name === party)?.email;
  await field('하늘카페').fill('');
  await field('이월상회').fill('kim@navr.com');
  await field('A/B<상사>').fill('ab@gmial.com');
  await page.click('#psm-batch-email-modal >> text=전체선택');
  await page.click('#pbe-send-btn');
  await page.getByText('추천 수정: kim@naver.com').waitFor();
  await page.click('#app-confirm-cancel');
  // Cancelling at the first suspect address stops the whole batch. `undefined` means that no card
  // was created for that party either.
  expect([await recipientsOf(page), await emailOf('이월상회')]).toEqual([[], undefined]);
  await page.getByRole('row', { name: '이월상회' }).getByText('🔧 자동 수정').click();
  await page.click('#pbe-send-btn');
  // The other one is meant as it stands.
  await page.getByText('현재 입력: ab@gmial.com').waitFor();
  // Confirming keeps the address as typed, although it looks like a typo.
  await page.click('#app-confirm-ok');
  await page.getByText('이메일이 없는 [하늘카페]에는 보내지 않습니다').waitFor();
  await page.click('#app-confirm-ok');
  await expect.poll(() => recipientsOf(page)).toEqual(['ab@gmial.com', 'kim@naver.com']);
  // Emptying a field only keeps that party out of this batch; its card still has the former
  // address. The other two addresses are stored once they have been confirmed or corrected.
  expect(await Promise.all(['하늘카페', '이월상회', 'A/B<상사>'].map(emailOf))).toEqual([
    'cafe@sky.kr || 음식점 / 카페',
    'kim@naver.com',
    'ab@gmial.com',
  ]);
});
