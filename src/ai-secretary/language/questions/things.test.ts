/** Everything that can be asked for by its name, times each way to ask for it: the way changes no answer. */
import { expect, test } from 'vitest';
import { parseLocalKoreanCommand } from '../rules';

/** A Wednesday. */
const today = '2025-03-05';
const parties = ['대한아크릴', '하늘카페', '제일학원'];
/**
 * Every sentence is read on the same day with the same three parties. Only 대한아크릴 counts as a
 * vendor, so 하늘카페 stands for a customer, and its ledger is expected on the sales side.
 */
const read = (text: string) =>
  parseLocalKoreanCommand(text, { today, parties, isVendor: (party) => party === '대한아크릴' });

/**
 * The leading bar gives an empty first way, so each name is also tried alone, as in 미수금. These are
 * plain words and no pattern: the question mark in 어때? is typed as it stands.
 */
const WAYS = '|보여줘|좀 보여줘|알려줘|알려주세요|정리해줘|어때?|확인|확인해줘|뭐야|목록 보여줄래'.split('|');
const SUMS = [...WAYS, '얼마야', '얼마야?', '얼마지', '얼마나 돼?', '얼마였지'];
const LISTS = [...WAYS, '있어?', '뭐 있어', '뭐있나'];
const OPENS = [...WAYS, '열어줘', '띄워줘'];
const SENDS = [...OPENS, '보내줘', '써줘', '만들어줘'];

/**
 * What 지난달 means on the fixed day, 2025-03-05. If that day is moved, these dates must move with
 * it.
 */
const february = { startDate: '2025-02-01', endDate: '2025-02-28' };
const PARTY = { vendorName: '하늘카페' };
const standing = ['query_vendor', PARTY] as const;
/**
 * Only the start is compared, so the end of the running month is left open here.
 */
const sums = ['query_monthly_summary', { startDate: '2025-03-01' }] as const;
const sumsThen = ['query_monthly_summary', february] as const;
const ledger = ['open_modal', { modalKey: 'sales' }] as const;
const ledgerOfParty = ['open_modal', { modalKey: 'sales', ...PARTY }] as const;
/**
 * The params are those that must be found at least; further ones in the answer do no harm, and an
 * empty object checks the action alone.
 */
type Answer = readonly [action: string, params: object];

// A row multiplies out: 4 names for the calendar, 14 ways and 3 openings make 168 sentences. An
// answer left out, or undefined as for 매입 with a party, is not tried.
test.each<[names: string, ways: readonly string[], alone: Answer, ofParty?: Answer, ofFebruary?: Answer]>([
  [
    '일정|스케줄|할 일|할일',
    LISTS,
    ['query_schedule', { startDate: today, endDate: today }],
    ['query_schedule', PARTY],
    ['query_schedule', february],
  ],
  ['원장|거래처 원장', OPENS, ledger, ['open_statement', { ...PARTY, docType: 'ledger_detail' }], ledger],
  ['장부|거래장부|거래내역|거래처 장부|거래처', OPENS, ledger, ledgerOfParty, ledger],
  ['매출원장|매출 장부', OPENS, ledger, ledgerOfParty, ledger],
  ['매입원장|매입 장부', OPENS, ['open_modal', { modalKey: 'purchase' }]],
  ['미수금|미수|외상|외상값|받을 돈|못 받은 돈|미수금액', SUMS, ['query_top_unpaid', {}], standing, sumsThen],
  ['잔금|잔액', SUMS, ['query_top_unpaid', {}], standing],
  ['미지급금|미지급|줄 돈|갚을 돈', SUMS, ['query_top_unpaid', { isPayable: true }], standing],
  ['매출|매출액', SUMS, sums, standing, sumsThen],
  ['매입|매입액', SUMS, sums, undefined, sumsThen],
  ['수금액|입금액|들어온 돈|받은 돈|수금 내역', SUMS, sums, standing, sumsThen],
  ['비용|경비|지출액|쓴 돈|나간 돈', SUMS, sums, ['query_items', { site: '하늘카페' }], sumsThen],
  ['이익|순이익|순수익|수익|번 돈|손익', SUMS, sums, standing, sumsThen],
  ['남은 돈', SUMS, sums, standing, sumsThen],
  ['정산|결산', SUMS, sums, standing, sumsThen],
  ['통장 잔액|계좌 잔고|법인통장 잔액|통장에 돈', SUMS, ['none', {}]],
  ['독촉 문자|미수 문자|입금 요청 문자|카톡', SENDS, ['kakao_center', {}], ['kakao_center', PARTY]],
  [
    '명세서|거래명세서|거래 명세표',
    SENDS,
    ['open_statement', {}],
    ['open_statement', { ...PARTY, docType: 'consolidated_statement' }],
    ['open_statement', { month: '2025-02' }],
  ],
  ['청구서', SENDS, ['open_statement', {}], ['open_statement', { ...PARTY, docType: 'payment_request' }]],
  ['견적서|견적', WAYS, ['query_saved_quotes', {}], ['query_saved_quotes', PARTY]],
  ['포스트잇|메모', LISTS, ['query_memos', {}]],
  ['홈택스', OPENS, ['open_modal', { modalKey: 'hometax' }]],
  ['메일 발송 내역|보낸 메일', OPENS, ['open_modal', { modalKey: 'email_history' }]],
  ['지로|공과금', OPENS, ['open_modal', { modalKey: 'giro' }]],
  ['사진대지', OPENS, ['open_modal', { modalKey: 'photo_report' }]],
  ['직원 관리', OPENS, ['open_modal', { modalKey: 'users' }]],
  ['설정', OPENS, ['open_modal', { modalKey: 'settings' }]],
])('%s', (names, ways, alone, ofParty, ofFebruary) => {
  // Misses are gathered and compared once at the end, so that one run shows all failing sentences
  // of a row with what was read instead.
  const wrong: unknown[] = [];
  for (const name of names.split('|'))
    for (const way of ways)
      for (const [whose, answer] of [
        ['', alone],
        ['하늘카페', ofParty],
        ['지난달', ofFebruary],
      ] as const) {
        if (!answer) continue;
        // Empty parts are dropped before joining, so 지난달, 매출 and 얼마야 give "지난달 매출 얼마야", and a bare
        // name has no stray blanks around it.
        const text = [whose, name, way].filter(Boolean).join(' ');
        const found = read(text);
        const [action, params] = answer;
        // When nothing was read the action differs, and the params of a missing answer are not
        // touched. Values are compared by identity, so an expected param has to be a plain string
        // or boolean, not an object.
        const isRight =
          found?.action === action &&
          Object.entries(params).every(
            ([key, value]) => (found.params as Record<string, unknown>)[key] === value,
          );
        if (!isRight) wrong.push([text, found?.action, found?.params]);
      }
  expect(wrong).toEqual([]);
});
