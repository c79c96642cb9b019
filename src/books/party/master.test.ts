/*
 * Checks how a client card, whose memo carries its settings as bracketed tags, is read, merged,
 * saved, numbered and renamed, and how the party's books and directory entry follow from it. Tests
 * assign a fresh array to the shared `state.clients` and then ask again, so the cached lookups
 * have to notice the replacement. Before each test one card is put back, with the number 1005 and
 * the purchase marker, and several expectations rest on it.
 */
import { beforeEach, expect, test } from 'vitest';
import { aClient, anEvent, USERS } from '../../../test/fixtures';
import { aDocument, booksOf, PARTY } from '../../../test/ledger';
import { cloudReloaded } from '../../core/app-events';
import { announceRows } from '../../core/data/derived';
import { state } from '../../core/state';
import { showConnection } from '../../core/sync/transfer/status';
import type { ClientRecord } from '../../core/types';
import { formatBizNumber } from '../../core/values/text';
import { collectErpPartyItems } from '../../smartinput/history/parties';
import { computePartySignedBalance } from '../rules/ledger/ledgers';
import { readClient } from './client-record';
import { buildClientRecord, saveClient } from './clients';
import { getClientDirectoryMap } from './directory';
import { getNextErpPartyCode, getPartyMasterConfig, pickLedgerBook } from './master';
import { readMemoTags, withoutMemoTags, writeMemoTags } from './memo-tags';
import { renamedEvent, replaceName } from './rename';
import { withAllSettings } from './vendor-meta';

beforeEach(() => {
  booksOf();
  state.clients = [
    aClient({ memo: '[장부번호: 1005] [세금: no_vat] [매입거래처] 월말 결제 [계좌: 기업 123-456] [중요]' }),
  ];
});

test("the memo's tags beat the defaults, and a party is found by the name of its book", () => {
  // `[중요]` is no known setting and stays in the memo as text, while the tags around it are cut
  // out. The card has no tag for the trade method, so `외상거래` comes from the defaults.
  expect(getPartyMasterConfig(PARTY)).toMatchObject({
    role: 'purchase',
    vatCalc: 'none',
    bankAccount: '기업 123-456',
    memo: '월말 결제 [중요]',
    tradeMethod: '외상거래',
  });
  // `본사` is no client's name, only the book name in this tag. The lookup has to go through it to
  // the card and answer with the card's own name.
  state.clients = [aClient({ memo: '[거래구분: sales] [세금: vat_exclusive] [장부명: 본사]' })];
  expect(getPartyMasterConfig('본사')).toMatchObject({ name: PARTY, role: 'sales', vatCalc: 'exclusive' });
});

// `recordMemo` is the card's memo as it was when the settings were kept, which makes this a
// three-way comparison. A setting missing from both memos is added as a tag. One that the card now
// states itself stays as the card has it. One that stood in `recordMemo` but is gone from the card
// was removed on purpose and must not come back.
test.each([
  ['what only the device knew', '월말', '월말', '[대표자: 강하늘] [팩스: 02-9] 월말'],
  [
    'what was typed on another device since',
    '[대표자: 이하늘] 월말',
    '월말',
    '[팩스: 02-9] [대표자: 이하늘] 월말',
  ],
  ['what was taken out on another device since', '월말', '[팩스: 02-9] 월말', '[대표자: 강하늘] 월말'],
])('a card and the settings that an earlier version kept beside it: %s', (_, memo, recordMemo, expected) => {
  const settings = { ceo: '강하늘', fax: '02-9', tradeMethod: '외상거래', userMemo: '월말', recordMemo };
  const all = new Map([[PARTY, settings]]);
  const [card] = withAllSettings([aClient({ memo })], all);
  expect(card?.memo).toBe(expected);
  // A second pass has to return the very same object, not an equal copy, so a card that is already
  // complete doesn't count as changed.
  expect(withAllSettings([card!], all)[0]).toBe(card);
});

// All three settings claim 1001. The first card gets it, the second keeps its own 7, and the third
// goes without a number because the first now has 1001. The role is taken over in all three cases.
test('a number that an earlier version kept beside the cards is taken over, but never one that another card has', () => {
  const names = ['가람', '나루', '다온'];
  const settings = new Map(names.map((name) => [name, { code: '1001', role: 'purchase' }]));
  const cards = names.map((name) =>
    aClient({ client_name: name, memo: name === '나루' ? '[장부번호: 7]' : '' }),
  );
  expect(withAllSettings(cards, settings).map(({ memo }) => memo)).toEqual([
    '[장부번호: 1001] [거래구분: purchase]',
    '[거래구분: purchase] [장부번호: 7]',
    '[거래구분: purchase]',
  ]);
});

// The phone of the record with id 1 wins over the other, and the address, which only the second
// record has, fills the gap. Array order must not matter, since devices may hold the rows
// differently.
test('two records that offline devices made for one client are one card, in whatever order a device has them', async () => {
  const [first, second] = [
    aClient({ id: '1', contact_phone: '02-1', memo: '' }),
    aClient({ id: '2', contact_phone: '02-2', location: '마포', memo: '' }),
  ];
  for (const clients of [
    [first, second],
    [second, first],
  ]) {
    state.clients = clients;
    expect(getPartyMasterConfig(PARTY)).toMatchObject({ phone: '02-1', location: '마포' });
    expect(getClientDirectoryMap().get(PARTY)).toMatchObject({ phone: '02-1', location: '마포' });
  }
  // An address cleared on purpose has to stay empty; the second record's `마포` must not fill it
  // again.
  await saveClient({ name: PARTY, location: '' });
  expect(getPartyMasterConfig(PARTY)).toMatchObject({ phone: '02-1', location: '' });
});

// Both names are inherited members of every ordinary object, so a lookup in a plain object would
// find something there. For an unknown party the side asked for decides the role and thereby the
// credit book.
test.each(['__proto__', 'constructor'])('a party named %s is unknown until it is saved', (name) => {
  expect(getPartyMasterConfig(name, 'sales')).toMatchObject({ exists: false, ledgerBook: '외상매출' });
  expect(getPartyMasterConfig(name, 'purchase').ledgerBook).toBe('외상매입');
  state.clients = [aClient({ client_name: name, memo: '[장부번호: 7]' })];
  expect(getPartyMasterConfig(name)).toMatchObject({ exists: true, code: '7' });
});

test("a statement never lands in the other side's credit book", () => {
  // The card is marked as a purchase party, so its own default is the purchase credit book, yet a
  // sales statement must go to the sales one. A book that was set by tag, as below, is kept.
  expect([pickLedgerBook(PARTY, true), pickLedgerBook('모르는 곳', true)]).toEqual(['외상매출', '외상매출']);
  state.clients = [aClient({ memo: '[결제장부: 국민은행]' })];
  expect(pickLedgerBook(PARTY, true)).toBe('국민은행');
});

test('the next code follows the highest numeric one', () => {
  expect(getNextErpPartyCode()).toBe('1006');
  const numbered = (...codes: string[]) => {
    state.clients = codes.map((code) => aClient({ client_name: code, memo: `[장부번호: ${code}]` }));
  };
  // `A9999` isn't all digits and is passed over, so 1010 is the highest and 1011 follows.
  numbered('1010', 'A9999');
  expect(getNextErpPartyCode()).toBe('1011');
  // Another device may be giving 1011 to somebody else.
  showConnection('failed');
  const offline = getNextErpPartyCode();
  expect(offline).toMatch(/^1011-\d{3}$/);
  // The offline ending is stripped before comparing: 1011 with an ending counts as 1011, and the
  // next number is 1012.
  numbered(offline);
  showConnection('online');
  expect(getNextErpPartyCode()).toBe('1012');
});

test('parties that two devices gave the same number show two, and a chosen number stays', () => {
  const numbered = (id: string, name: string, tags = '') =>
    aClient({ id, client_name: name, memo: `[장부번호:1007] ${tags}` });
  const codesOf = (...clients: ClientRecord[]) => {
    state.clients = clients;
    return ['푸른약국', '별빛학원'].map((name) => getPartyMasterConfig(name).code);
  };
  // The endings come from the card's id: `b` has character code 98, which gives 100 + 98 = 198,
  // and `a` gives 197. The two cards of `푸른약국` count as one party, so on their own they don't
  // clash.
  const [first, again, second] = [
    numbered('a', '푸른약국'),
    numbered('c', '푸른약국'),
    numbered('b', '별빛학원'),
  ];
  expect(codesOf(first, again)[0]).toBe('1007');
  expect(codesOf(first, again, second)).toEqual(['1007', '1007-198']);
  // The party with the smaller id keeps the plain number. In this order too, `푸른약국` must be judged
  // by its id `a` and not by `c`, or `별빛학원` with `b` would keep 1007 on some devices only.
  expect(codesOf(second, again, first)).toEqual(['1007', '1007-198']);
  const chosen = numbered('b', '별빛학원', '[장부명: 별빛]');
  // A book name marks the number as chosen, which beats the smaller id, so now `a` gets the
  // ending. Where both are chosen, neither number is altered, even though they are the same.
  expect(codesOf(first, chosen)).toEqual(['1007-197', '1007']);
  expect(codesOf(numbered('a', '푸른약국', '[장부명: 푸른]'), chosen)).toEqual(['1007', '1007']);
});

test('a bracket in a setting stays out of the memo', () => {
  // Brackets delimit the tags, so those inside a value become parentheses, and the line break
  // becomes a space. The empty category and the role `sales` leave nothing to read back.
  const memo = writeMemoTags({ bankAccount: '기업 [주]한빛\n123', category: '' }, 'sales', '월말');
  expect([readMemoTags(memo), withoutMemoTags(memo)]).toEqual([{ bankAccount: '기업 (주)한빛 123' }, '월말']);
});

// The stored email may carry the business type after `||`, and number and email may share a field
// or sit in each other's. Each part is recognised by its form, so an email alone in the number's
// field leaves the number empty.
test.each([
  [{ biz_number: '1', email: 'a@b.kr || 제조' }, ['1', 'a@b.kr', '제조']],
  [{ biz_number: 'a@b.kr / 123-45-67890', email: 'a@b.kr / 123-45-67890' }, ['123-45-67890', 'a@b.kr', '']],
  [{ biz_number: 'a@b.kr', email: 'a@b.kr' }, ['', 'a@b.kr', '']],
  [{ biz_number: '123', email: '123' }, ['123', '', '']],
  [{ biz_number: '123/a@b.kr' }, ['123', 'a@b.kr', '']],
  [{ biz_no: '123 || a@b.kr || 도매' }, ['123', 'a@b.kr', '도매']],
])('the business fields of %j', (record, expected) => {
  const { bizNumber, email, bizType } = readClient(record);
  expect([bizNumber, email, bizType]).toEqual(expected);
});

test('a business number is grouped as far as it is typed', () => {
  expect(['123', '1234', '123-45-678901x23'].map(formatBizNumber)).toEqual(['123', '123-4', '123-45-67890']);
});

test('saving some fields of a client keeps its tags, folder and business type', () => {
  state.clients = [
    {
      id: 'old',
      name: PARTY,
      phone: '02-1',
      email: 'old@b.kr || 제조',
      work_folder: 'D:/하늘',
      memo: '[세금: no_vat] 옛 메모',
    },
  ];
  expect(buildClientRecord({ name: PARTY, email: 'new@b.kr', memo: '새 메모' })).toMatchObject({
    id: 'old',
    client_name: PARTY,
    contact_phone: '02-1',
    email: 'new@b.kr || 제조',
    work_folder: 'D:/하늘',
    memo: '[세금: no_vat] 새 메모',
  });
});

// The saved quote adds neither to the count nor to the revenue, but its date and address still
// reach the entry. The giro payee gets no entry at all. Collecting 120,000 on a sale of 100,000
// leaves 0 unpaid, not a negative sum.
test('the directory counts collected money once, and neither saved quotes nor giro bills', () => {
  booksOf(
    aDocument('sales', 100_000),
    aDocument('collection', 120_000),
    anEvent({
      client_name: PARTY,
      amount: 5,
      payment_status: 'quote_draft',
      start_date: '2026-12-01',
      location: '성수동',
    }),
    anEvent({ client_name: '한국전력', amount: 80_000, payment_status: 'giro' }),
    anEvent({ client_name: '새 손님' }),
  );
  const directory = getClientDirectoryMap();
  expect([...directory.keys()]).toEqual([PARTY, '새 손님']);
  expect(directory.get(PARTY)).toMatchObject({
    count: 2,
    totalRevenue: 100_000,
    totalPaid: 120_000,
    totalUnpaid: 0,
    lastDate: '2026-12-01',
    location: '성수동',
  });
  expect(collectErpPartyItems('any').find(({ name }) => name === PARTY)?.code).toBe('1005');
});

// `$&` as the new name shows that it is inserted literally: in a plain string replacement it would
// expand to the matched text.
test.each([
  ['[출고·매출] 간판 · 전면간판 (간판)', '간판', '[출고·매출] $& · 전면간판 ($&)'],
  ['(주)한빛 / (주)한빛광고', '(주)한빛', '$& / (주)한빛광고'],
])('renaming in "%s" leaves longer words alone', (title, former, expected) => {
  expect(replaceName(title, former, '$&')).toBe(expected);
});

// Replacing blindly in the first case would give `하늘아파트 관리사무소 관리사무소 안내판`, with the added word
// twice.
test.each([
  ['하늘아파트', '하늘아파트 관리사무소', '하늘아파트 관리사무소 안내판'],
  ['하늘아파트 관리사무소', '하늘아파트', '하늘아파트 안내판'],
])('a name that gains or loses a word stands once in the title: %s', (former, name, expected) => {
  expect(replaceName('하늘아파트 관리사무소 안내판', former, name)).toBe(expected);
});

// Both titles already contain the new client's name, so only `client_name` changes. Replacing the
// former name would lose the flat in the first title and turn the city hall into the client in the
// second.
test.each([
  ['한솔관리 신정빌라 302호', '한솔관리', '한솔관리 신정빌라 302호 수전 교체'],
  ['시청', '커피나무', '시청 앞 커피나무 간판'],
])('a job keeps its place when %s turns out to be %s', (former, name, title) => {
  expect(renamedEvent(anEvent({ title, client_name: former }), former, name)).toMatchObject({
    title,
    client_name: name,
  });
});

test('what a device has entered before it hears that a colleague renamed the client moves along', async () => {
  state.currentUser = USERS.admin;
  booksOf(aDocument('sales', 100_000, { party: '새이름' }), aDocument('collection', 40_000));
  const hear = (client_name: string) => {
    state.clients = [aClient({ id: 'renamed', client_name })];
    announceRows('cal_clients', 'remote', ['renamed']);
    cloudReloaded.emit({ mayHaveMissed: true });
  };
  // The same id has to be heard under the old name first, since only then does the second call
  // show a rename. The 40,000 collected under the old name then moves over: 100,000 - 40,000 =
  // 60,000, and nothing remains under the old name.
  hear(PARTY);
  expect(computePartySignedBalance('새이름', true)).toBe(100_000);
  hear('새이름');
  expect([computePartySignedBalance('새이름', true), computePartySignedBalance(PARTY, true)]).toEqual([
    60_000, 0,
  ]);
});
