/*
 * Checks what statement mails and their documents say, which parties are listed for them, and when
 * a paper counts as sent already. Each test puts a few entries in the books, composes a mail or
 * lists the parties, and looks for the sums in the text. Nothing is sent: the tests read the
 * composed HTML and log entries and never call `deliver`. Books, configuration and mail log are
 * shared state, so a test sets up what it depends on. A change to the mail log has to be announced
 * before it is asked about, because the lookup by paper is derived from the mail rows.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { aDocument, booksOf, PARTY } from '../../../test/ledger';
import { QUOTE_SUPPLIER_STORAGE_KEY } from '../../books/profile';
import { announceRows } from '../../core/data/derived';
import { state } from '../../core/state';
import type { QuoteItem } from '../../core/types';
import { newMail } from '../../mail/log';
import { type BatchState, listParties } from '../batch/session';
import { orderOf, wasMailed } from '../schedule/dispatch';
import { DEFAULT_SETTINGS, newRule, type StatementScheduleRule } from '../schedule/rule';
import { loadBatchSmtpConfig, persistBatchSmtpConfig } from './account';
import type { DocType } from './documents';
import { periodOf } from './figures';
import { composeStatementMail, sentAlready } from './statement-mail';
import { loadBatchEmailTemplate } from './template';

// There is no canvas in this process.
vi.mock('../../profile/seal', () => ({ generateAutoStampDataUrl: () => '' }));

/**
 * Host and password can stay empty, since the account is used only on delivery.
 */
const account = { host: '', port: 465, user: 'office@firm.kr', pass: '', fromName: '한빛' };
/**
 * The letter is loaded anew at each call, so the mail has the wording that holds at that moment.
 */
const compose = (ym: string, docType: DocType = 'ledger_detail') =>
  composeStatementMail(
    { party: PARTY, side: 'sales', docType, period: periodOf(ym), unpaidOnly: false },
    'client@example.com',
    account,
    loadBatchEmailTemplate('sales'),
  );
/**
 * The log entry holds the same HTML that delivery would hand over, so checking it checks the mail
 * itself.
 */
const mailOf = (ym: string) => compose(ym).logEntry('statement_batch', '').html;

// 220,000 sold in February, 110,000 in March, and 220,000 received in March: 110,000 stays open
// overall. A later call of `booksOf` in a test replaces these books instead of adding to them.
beforeEach(() => {
  booksOf(
    aDocument('sales', 220_000, { date: '2026-02-10' }),
    aDocument('sales', 110_000, { date: '2026-03-02' }),
    aDocument('collection', 220_000, { date: '2026-03-05' }),
  );
});

// February reads 0 although its money came only in March, because a later payment still counts
// towards the month it settles. March carries over the 220,000 that was open when it began. Over
// all time, 330,000 sold less 220,000 received leaves 110,000.
test.each([
  ['2026-02', '잔액: 0원'],
  ['2026-03', '전기이월 미수금: 220,000원'],
  ['__ALL__', '잔액: 110,000원'],
])('the mail of %s says "%s"', (ym, text) => {
  expect(mailOf(ym)).toContain(text);
});

// The line with the account disappears as a whole when none is entered, so its label is what has
// to be missing, not just the number.
test('the mail of a firm without an account names none', () => {
  expect(mailOf('2026-03')).not.toContain('입금계좌');
  const profile = JSON.stringify({ bankAccount: '기업은행 012-34' });
  const getItem = (key: string) => (key === QUOTE_SUPPLIER_STORAGE_KEY ? profile : null);
  vi.stubGlobal('localStorage', { getItem });
  expect(mailOf('2026-03')).toContain('입금계좌: 기업은행 012-34');
  vi.unstubAllGlobals();
});

// February alone is settled by the payment in March, so it gets a statement but no request. Over
// all months 110,000 is open, and the same party is listed for a request.
test('a payment request goes only to whoever owes something', () => {
  const view = { side: 'sales', unpaidOnly: false, includeCarryOnly: true } as BatchState;
  const listed = (docType: DocType, ym: string) => listParties({ ...view, docType, ym }).length;
  expect(listed('consolidated_statement', '2026-02')).toBe(1);
  expect(listed('payment_request', '2026-02')).toBe(0);
  expect(listed('payment_request', '__ALL__')).toBe(1);
});

// The first job has one item with a price and one without, so the latter is named. In the second
// no item has a price, only the job has its 50,000, and neither item is named.
test('work without a price is named before its bill is mailed', () => {
  const job = (items: QuoteItem[]) =>
    anEvent({
      ...{ client_name: PARTY, amount: 50_000, payment_status: 'unpaid', start_date: '2026-04-02' },
      quote_data: { items, files: [], memo: '' },
    });
  booksOf(
    job([{ name: '배너', unitPrice: 50_000 }, { name: '현수막' }]),
    job([{ name: '간판' }, { name: '시트' }]),
  );
  const view = { side: 'sales', ym: '2026-04', docType: 'ledger_detail' } as BatchState;
  expect(listParties(view)).toMatchObject([{ unpriced: ['현수막'] }]);
});

/**
 * Style elements go first, together with their contents: the tag pattern alone would leave the
 * rules behind as text. Each tag becomes a space, so the words of neighbouring cells don't run
 * together, and a pattern can count on single spaces.
 */
const textsOf = (html: string) => html.replace(/<style.*?<\/style>|<[^>]*>/gs, ' ').replace(/\s+/g, ' ');

// The second document names no party and gets the usual one of the fixtures. The first bears the
// placeholder for an unassigned supplier and must not show up in the list.
test('costs without a supplier are nobody to whom a mail could go', () => {
  booksOf(aDocument('purchase', 50_000, { party: '미지정 매입처' }), aDocument('purchase', 50_000));
  const view = { side: 'purchase', ym: '__ALL__', docType: 'ledger_detail', includeCarryOnly: true };
  expect(listParties(view as BatchState).map(({ name }) => name)).toEqual([PARTY]);
});

// 150,000 received for 110,000 leaves 40,000 in advance. April starts with that as a negative
// carry-over, and its sale of 30,000 brings it down to 10,000. The patterns can span several lines
// of the letter because the mail joins them with break tags, not with newlines.
test('whoever has paid too much reads all that came in, and what is left of it', () => {
  booksOf(
    aDocument('sales', 110_000, { date: '2026-03-02' }),
    aDocument('collection', 150_000, { date: '2026-03-05' }),
    aDocument('sales', 30_000, { date: '2026-04-02' }),
  );
  expect(mailOf('2026-03')).toMatch(/입금하신 금액: 150,000원.*잔액: 0원 \(차기이월 선금 40,000원\)/);
  expect(mailOf('2026-04')).toMatch(
    /미수금: -40,000원 \(선금\).*입금하신 금액: 0원.*잔액: 0원 \(차기이월 선금 10,000원\)/,
  );
});

// Of the 150,000 received in March, 40,000 went back in April, which leaves the 110,000 of the
// changed document. April's payments thus sum up to -40,000, and the mail turns that into 0 with a
// note.
test('whoever got money back reads of a refund, not of a payment below 0', () => {
  const paid = aDocument('collection', 150_000, { date: '2026-03-05' });
  const refund = { date: '2026-04-02', sum: 40_000 };
  booksOf(paid, aDocument('collection', 110_000, { date: '2026-03-05', refund }, paid));
  expect(mailOf('2026-04')).toContain('입금하신 금액: 0원 (환불 40,000원)');
  expect(textsOf(compose('2026-04').pdfHtml)).toContain(' 환불 입금액 환불 ');
});

test('a ledger asks only whoever owes something to pay', () => {
  const asks = (ym: string) => compose(ym).pdfHtml.includes('입금해 주시면');
  expect([asks('2026-02'), asks('2026-03')]).toEqual([false, true]);
});

// The title splits 33,000,000 into 10,000,000, 10,000,000 and 13,000,000. The first part is paid,
// so the second is asked for now and the last is announced as the rest. The balance in the mail is
// both together, 23,000,000.
test('the mail and the request for a contract in parts ask for the part whose turn it is', () => {
  const title = '인테리어 3300만원 계약금 1000만 중도금 1000만 잔금 1300만';
  const job = { title, client_name: PARTY, payment_status: 'unpaid', start_date: '2026-03-02' };
  booksOf(
    anEvent({ ...job, amount: 33_000_000 }),
    aDocument('collection', 10_000_000, { date: '2026-03-05' }),
  );
  expect(textsOf(compose('__ALL__', 'payment_request').pdfHtml)).toMatch(
    /중도금 청구금액 \(VAT 포함\) ₩ 10,000,000 다음에 청구할 계약 잔액 ₩ 13,000,000/,
  );
  expect(mailOf('__ALL__')).toContain(
    '잔액: 23,000,000원 (이번에 청구하는 금액: 중도금 10,000,000원 · 다음에 청구할 계약 잔액: 13,000,000원)',
  );
});

// The name may come from the general settings or from what was saved for statements. The reminder
// signature counts in neither place, and the firm's name takes over; a name that someone chose for
// statements stays.
test('a customer gets a statement from the firm, not from what signs its reminders', async () => {
  const kept = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => void kept.set(key, text),
  });
  const sender = (inSettings: string, inStatements = '') => {
    Object.assign(state.config, { smtpUser: 'office@firm.kr', smtpFromName: inSettings });
    kept.set('psm_batch_smtp_cfg_v1', JSON.stringify({ fromName: inStatements }));
    return loadBatchSmtpConfig().fromName;
  };
  state.workspaceName = '한빛광고';
  expect(sender('누브라 AI 비서 일정알림')).toBe('한빛광고');
  // A statement that went out before the firm had a name has kept this one.
  expect(sender('', '누브라 AI 비서 일정알림')).toBe('한빛광고');
  expect(sender('', '한빛 경리부')).toBe('한빛 경리부');

  // The account is saved with the name that the form has filled in.
  sender('');
  // Saving the filled-in name must not pin it: once the firm is renamed, the new name has to come
  // through.
  await persistBatchSmtpConfig(loadBatchSmtpConfig());
  state.workspaceName = '새빛광고';
  expect(loadBatchSmtpConfig().fromName).toBe('새빛광고');
});

// The letter sent here has other words than the one asked about, so only the paper key can match
// them. February has other figures and another period, hence another key.
test('a statement that was sent is known again, however another PC words its letter, until its figures change', () => {
  const order = { party: PARTY, side: 'sales', docType: 'ledger_detail', unpaidOnly: false } as const;
  const march = { ...order, period: periodOf('2026-03') };
  const sent = composeStatementMail(march, 'client@example.com', account, { subject: '가', body: '나' });
  state.emailLogs = [{ ...newMail(sent.logEntry('statement_batch', 'key')), status: 'sent' }];
  announceRows('cal_email_logs', 'local');
  const isKnown = (asked: typeof march) =>
    sentAlready(asked, 'client@example.com', loadBatchEmailTemplate('sales')).length > 0;
  expect([isKnown(march), isKnown({ ...order, period: periodOf('2026-02') })]).toEqual([true, false]);
  // The open sum stays at 110,000, but carry-over and payments both drop from 220,000 to 0. The
  // key covers those too, so the paper counts as a new one.
  booksOf(aDocument('sales', 110_000, { date: '2026-03-02' }));
  expect(isKnown(march)).toBe(false);
});

// The rule's run is due on the tenth. An equal statement from two days earlier makes it needless,
// but a request for money counts only if it went out that same day. A wish to repeat that is
// younger than the mail outweighs it.
test.each<[string, Partial<StatementScheduleRule>, string, boolean]>([
  ['a statement of two days before', {}, '2026-03-08', true],
  ['a request for money of two days before', { docType: 'payment_request' }, '2026-03-08', false],
  ['a request for money of the same morning', { docType: 'payment_request' }, '2026-03-10', true],
  ['a statement that is to go out once more', { repeatedAt: '2026-03-09T00:00:00Z' }, '2026-03-08', false],
])('whether a rule has nothing to add to %s', (_, fields, sentOn, isEnough) => {
  const settings = { ...DEFAULT_SETTINGS, vendorName: PARTY, recipient: 'client@example.com' };
  const rule = { ...newRule(settings), ...fields };
  const periodInfo = periodOf('2026-03');
  const words = { subject: '가', body: '나' };
  // Composed from the rule's own order, so the paper key matches in each case and only the kind of
  // paper and the times decide.
  const mail = composeStatementMail(orderOf(rule, periodInfo), rule.recipient, account, words);
  const sent_at = `${sentOn}T03:00:00Z`;
  state.emailLogs = [{ ...newMail(mail.logEntry('statement_auto', 'key')), status: 'sent', sent_at }];
  announceRows('cal_email_logs', 'local');
  expect(wasMailed({ rule, runSlotKey: '2026-03', triggerYmd: '2026-03-10', periodInfo })).toBe(isEnough);
});
