/*
 * Feeds Korean sentences about money to the assistant's readers and checks the ledger entry,
 * calendar event or plain reply that comes out. Most cases go through `read` or `cardsOf` with a
 * small set of facts about who is a vendor, who is owed and who has an open sale; where `read`
 * finds nothing, `readWithoutModel` gets the same sentence as a parsed reading. Bank messages are
 * checked one step earlier, as the sentence they are turned into. The tests share one set of
 * books, opened before the first of them, so a test that replaces clients or documents has to open
 * the books again. Relative days count from the shared `today`, unless a case passes its own.
 */
import { beforeAll, expect, test } from 'vitest';
import { cardsOf, openBooks, parties, type Read, read, today } from '../../../../test/assistant-rules';
import { entriesOf } from '../../../../test/entry-cards';
import { aClient } from '../../../../test/fixtures';
import { aDocument, booksOf } from '../../../../test/ledger';
import { announceRows } from '../../../core/data/derived';
import { state } from '../../../core/state';
import { bankMovesIn } from '../../../korean/bank-message';
import type { ParsedIntent } from '../../intent';
import { readTitledJob } from '../events/new-event';
import { readWithoutModel } from '../last-resort';
import { readSentence } from '../reading';
import { parseLocalKoreanCommand } from '../rules';

// The books are module state that the readers look into, so they must be there before the first
// sentence is read. The tests don't open them again one by one.
beforeAll(openBooks);

// Each row holds a sentence and the fields that matter in its entry; the rest of the entry is left
// unchecked. Sums may have to be worked out: 목수 2명 일당 25만원씩 3일 is 2 × 250,000 × 3 = 1,500,000, and
// 3일치 일당 22만원씩 is 660,000. Where a total is said as well, as in 25만원씩 50만원, that total stands and
// isn't multiplied again.
test.each([
  // What has changed hands was the whole sum.
  ['대한아크릴 포맥스 85만원 카드', { entryType: 'purchase', paymentStatus: 'paid', vatMode: 'inclusive' }],
  ['대한아크릴 자재비 40만원 입금', { entryType: 'payment' }],
  ['대한아크릴 타일 85만원 들어옴', { entryType: 'purchase', itemName: '타일' }],
  ['대한아크릴 25만원어치 주문', { entryType: 'purchase' }],
  // Neither the supplier nor the site is known yet.
  ['종로타일 한남카페 타일 220만원 외상', { vendorName: '종로타일', itemName: '한남카페 타일' }],
  ['하늘카페 바닥공사 330만원 계약했고 계약금 99만원 받았어', { itemName: '바닥공사' }],
  ['대한목재에 합판값 87만원 보냈어', { vendorName: '대한목재', itemName: '합판값' }],
  ['용달비 4만원', { entryType: 'purchase', vendorName: '미지정 매입처', paymentStatus: 'paid' }],
  ['종로타일에 50만원 입금', { entryType: 'purchase', vendorName: '종로타일', paymentStatus: 'paid' }],
  ['한빛상사에서 아크릴 33만원 외상으로 샀어', { entryType: 'purchase', paymentStatus: 'unpaid' }],
  ['어제 한빛상사에서 아크릴 33만원 매입했어', { entryType: 'purchase', date: '2025-03-04' }],
  ['하늘카페 간판 33만원 시공 완료 외상', { entryType: 'sales', paymentStatus: 'unpaid' }],
  ['하늘카페 간판 33만원 작업 완료 미수', { entryType: 'sales', paymentStatus: 'unpaid' }],
  ['하늘카페 간판 미수금 33만원 처리 완료', { entryType: 'collection' }],
  // The first word is what for, and no name.
  ['하도급 정전기공사 200만원 보냈어', { vendorName: '정전기공사' }],
  ['정전기공사 전기공사 외주비 550만원 외상으로 적어줘', { entryType: 'purchase', paymentStatus: 'unpaid' }],
  ['한빛상사에서 현수막을 5만원에 주문했어', { entryType: 'sales' }],
  ['남대문조명에서 전선 15만원 구매', { entryType: 'purchase', vendorName: '남대문조명' }],
  ['대한아크릴에서 수금 와서 10만원 줬어', { entryType: 'payment', vendorName: '대한아크릴' }],
  ['설비 박사장 30만원 줌', { entryType: 'purchase', vendorName: '박사장' }],
  // On the day that says what it was for, no money has moved.
  ['월요일에 온 대한아크릴 자재값 50만원 송금함', { vendorName: '대한아크릴', date: '2025-03-05' }],
  ['월요일에 산 철물점 볼트 5만원 어제 보냈어', { date: '2025-03-04' }],
  ['철물점에서 7만원 썼어', { entryType: 'purchase', vendorName: '철물점', paymentStatus: 'paid' }],
  ['최기사 3일치 10만원 입금했어', { entryType: 'purchase', vendorName: '최기사', paymentStatus: 'paid' }],
  ['윤반장 철거 일당 22만원 줬음', { vendorName: '윤반장', itemName: '철거 일당', vatMode: 'none' }],
  ['한솔문구 일당 25만원', { entryType: 'purchase', paymentStatus: 'paid', vatMode: 'none' }],
  [
    '한빛상사에서 배너 2개 3만 외상으로 뽑음',
    { vendorName: '한빛상사', amount: 30_000, paymentStatus: 'unpaid' },
  ],
  ['3월 4일 윤반장 일당 22만 이체', { vendorName: '윤반장', amount: 220_000, date: '2025-03-04' }],
  ['하늘카페 외상 30만원 갚음', { entryType: 'collection' }],
  ['하늘카페 외상 30만원 갚으러 오심', { entryType: 'collection' }],
  ['하늘카페 30만원 어음으로 받음', { entryType: 'collection', paymentMethod: '어음' }],
  ['동양철물 5T 3장 21만원 외상', { entryType: 'purchase', paymentStatus: 'unpaid' }],
  ['하늘카페 사장님이 50만원 보내주심', { entryType: 'collection' }],
  ['하늘카페 계약금 100만원', { entryType: 'collection' }],
  ['한빛상사 선금 30만원', { entryType: 'prepaid_in' }],
  // Nothing is open there that the money could settle.
  ['한빛상사 입주청소 35만원 받음', { entryType: 'sales', paymentStatus: 'paid', vatMode: 'inclusive' }],
  ['하늘카페 중도금 8만원 입금됐어', { entryType: 'collection', itemName: '중도금' }],
  ['하늘카페 8만원 입금 확인', { entryType: 'collection', vendorName: '하늘카페' }],
  ['중앙약국에서 8만원 입금', { entryType: 'collection', vendorName: '중앙약국' }],
  // What the firm fetched on credit it owes for.
  ['새한타일 타일 45만원 외상으로 사왔어', { entryType: 'purchase', paymentStatus: 'unpaid' }],
  ['새한타일 타일 45만원 외상으로 가져옴', { entryType: 'purchase', paymentStatus: 'unpaid' }],
  ['하늘카페 현수막 5만원 외상으로 가져갔어', { entryType: 'sales', paymentStatus: 'unpaid' }],
  // Neither goods nor a place is anybody's name.
  ['실리콘 3만원 샀음', { vendorName: '미지정 매입처', paymentStatus: 'paid' }],
  ['타일 30만원 카드로 샀어', { vendorName: '미지정 매입처', paymentStatus: 'paid' }],
  ['타일 30만원 외상으로 샀어', { vendorName: '' }],
  ['사다리차 15만원 줬어', { vendorName: '미지정 매입처', itemName: '사다리차', paymentStatus: 'paid' }],
  ['목수 2명 일당 25만원씩 줬어', { vendorName: '미지정 매입처', amount: 500_000, vatMode: 'none' }],
  ['인부 2명 노무비 36만원 지급', { vendorName: '미지정 매입처', amount: 360_000, vatMode: 'none' }],
  ['목수 2명 일당 25만원씩 3일 줬어', { vendorName: '미지정 매입처', amount: 1_500_000, vatMode: 'none' }],
  ['목수 2명 일당 25만원씩 50만원 줬어', { itemName: '목수 2명 일당', amount: 500_000 }],
  ['윤반장 일당 22만원 3일 66만원 이체', { vendorName: '윤반장', amount: 660_000 }],
  ['윤반장 3일치 일당 22만원씩 줬어', { vendorName: '윤반장', amount: 660_000 }],
  ['하늘카페 미장 김반장 25만원 현금', { entryType: 'purchase', vendorName: '김반장', vatMode: 'none' }],
  ['타일 박기사 30만원 줬어', { vendorName: '박기사', itemName: '타일', vatMode: 'none' }],
  ['정하윤 1월 급여 248만원 세후 이체', { vendorName: '정하윤', amount: 2_480_000, vatMode: 'none' }],
  ['이대리 12월 급여 280만원 이체했어', { vendorName: '이대리', amount: 2_800_000, vatMode: 'none' }],
  ['하늘카페 인부 3명 54만원 보냈어', { entryType: 'purchase', amount: 540_000 }],
  ['부가세 410만원 납부했어', { entryType: 'purchase', amount: 4_100_000, vatMode: 'none' }],
  ['신한카드에 180만원 이체했어', { entryType: 'purchase', vatMode: 'none' }],
  ['차량 보험료 96만원 카드', { vendorName: '미지정 매입처', paymentStatus: 'paid', vatMode: 'none' }],
  ['장갑 2만원 샀어', { vendorName: '미지정 매입처', paymentStatus: 'paid' }],
  // Whoever gave credit is owed the money, and got none yet.
  ['폐기물처리비 99만원 외상', { vendorName: '' }],
  ['입찰보증금 240만원 납부', { vendorName: '미지정 매입처' }],
  ['성진창호 선금 100만원 지급', { entryType: 'prepaid_out', vendorName: '성진창호' }],
  ['박기사 36만원 줌', { entryType: 'purchase', vatMode: 'none' }],
  // For three days, and not on the 3rd
  ['김목수 3일 84만원 줬어', { vendorName: '김목수', date: today }],
  // No 대성설비 is a fee.
  ['대성설비 배관 220만원 줬어', { entryType: 'purchase', vendorName: '대성설비' }],
  ['대박철물 2만원 샀어', { vendorName: '대박철물' }],
  [
    '대한실사에 줄 돈 45만원 있어',
    { vendorName: '대한실사', entryType: 'purchase', paymentStatus: 'unpaid' },
  ],
  ['원룸 도배 25만원 매출', { vendorName: '' }],
])('as it is typed in a hurry: "%s"', (text, entry) => {
  // One party plays each role: 대한아크릴 sells to the firm and is owed money, 하늘카페 has an open sale.
  // For other names these three answer no. That is why 입금 from 하늘카페 is a collection, while 한빛상사
  // 입주청소 35만원 받음 is a new paid sale.
  const books = {
    isVendor: (party: string) => party === '대한아크릴',
    isOwed: (party: string) => party === '대한아크릴',
    hasOpenSale: (party: string) => party === '하늘카페',
  };
  // A sentence may offer several cards when its meaning is open. This asks that the expected one
  // be among them, whatever its place, so a change in the order of cards doesn't show here. The
  // tests that take `[0]` or a slice do check the order.
  expect(cardsOf(text, books)).toContainEqual(expect.objectContaining(entry));
});

// 하늘스카이 and 철물명가 end in syllables that are also subject particles. Read as particles, they would
// make the party the one who paid, and turn a payment into a collection.
test('a name that ends in 이 or 가 says by itself nothing of who paid', () => {
  const known = ['하늘스카이', '철물명가(주)', '하늘카페', '삼원아크릴'];
  // This replaces the shared client list for the names of this test, and `announceRows` tells
  // whatever is derived from the clients that the rows are new. The documents that follow use the
  // same names.
  state.clients = known.map((client_name) => aClient({ client_name }));
  announceRows('cal_clients', 'remote');
  // 삼원아크릴 gets a document on both sides, purchase and sales. The other two vendors have bought
  // nothing, and 하늘카페 has sold nothing, so 삼원아크릴 is the one party whose role the books alone can't
  // settle.
  booksOf(
    ...['하늘스카이', '철물명가(주)', '삼원아크릴'].map((party) => aDocument('purchase', 250_000, { party })),
    ...['하늘카페', '삼원아크릴'].map((party) => aDocument('sales', 250_000, { party })),
  );
  // 삼원아크릴 is no vendor here, though `isSupplier` below says yes to it: a party that both buys and
  // sells. The goods in the sentence then have to decide.
  const isVendor = (party: string) => party !== '하늘카페' && party !== '삼원아크릴';
  const typesOf = (text: string) =>
    cardsOf(text, {
      ...{ parties: known, isVendor },
      isSupplier: (party: string) => party === '삼원아크릴',
    }).map(({ entryType }) => entryType);
  // Four verbs with two names make eight sentences, none with a particle after the name. 철물명가 is
  // also said without its (주), so the short form must still find the party.
  for (const paid of ['이체했어', '송금', '보냈어', '줬어'])
    for (const party of ['하늘스카이', '철물명가'])
      expect(typesOf(`${party} 25만원 ${paid}`)).toContain('payment');
  // Here a real 가 follows the full name 하늘스카이, which makes it the sender. The same verb without
  // that particle was a payment in the loop above.
  expect(typesOf('하늘스카이가 25만원 보냈어')).toContain('collection');
  expect(typesOf('하늘카페가 25만원 보냈어')).toContain('collection');
  // Nor is a supplier's name the sign for which somebody has paid, if the supplier buys signs too.
  expect(typesOf('삼원아크릴 25만원 이체했어')).toContain('payment');
  // 현수막 is what the firm makes, so the money is for a sale, although the sentence without goods
  // was read as a payment. The next two lines show the same with credit: 실사 원단 is material and
  // gives a purchase, finished 현수막 gives a sale.
  expect(typesOf('삼원아크릴 현수막 25만원 이체했어')).toContain('sales');
  expect(typesOf('실사 원단 2롤 26만원 삼원아크릴 외상')).toContain('purchase');
  expect(typesOf('현수막 2장 6만원 삼원아크릴 외상')).toContain('sales');
  // Puts back the shared books, since the tests below expect the usual clients and not the four
  // names of this one.
  openBooks();
});

// 지난달 may say which debt is meant or when the money came. In 지난달 잔금 it belongs to the debt, so the
// entry is dated today. In 지난달에 ... 받았어 it is the time of receipt, and a month without a day
// becomes its last day, 2025-02-28.
test.each([
  ['하늘카페 지난달꺼 20만원 들어왔어', today],
  ['하늘카페 지난달 잔금 20만원 들어왔어', today],
  ['지난달 하늘카페 20만원 오늘 받았어', today],
  ['지난달에 하늘카페 20만원 받았어', '2025-02-28'],
])('"%s" is money that came in on %s', (text, date) => {
  // `read` may leave a sentence unread, and then `readWithoutModel` has to find the entry. The
  // test accepts either way, as long as the kind and the date are right.
  const found = read(text) ?? readWithoutModel(readSentence(text, { today, parties }));
  expect((found as Read | undefined)?.params.ledgerEntry).toMatchObject({ entryType: 'collection', date });
});

test.each([
  ['하늘카페 공사 중단됐어 2200만원으로 정산하기로 했어', 'explain_ledger'],
  ['하늘카페 공사 700만원에 타절하기로 했어', 'explain_ledger'],
  ['하늘카페한테 받은 돈 20만원 아니고 25만원이야', 'explain_ledger'],
  ['하늘카페 타절 정산금 700만원 입금됐어', 'create_ledger_entry'],
])('what is in the books already is no second job: "%s"', (text, action) => {
  // An open sale is one condition of `changesContract`; another is that no verb tells of money.
  // With both, a settled price is a change to what is booked, and the answer is `explain_ledger`.
  // In the last row 입금됐어 says that the money has come, so it is booked.
  expect(read(text, { hasOpenSale: () => true })?.action).toBe(action);
});

test('what is still to be collected is no payment, and 5만원*2 is the price of both', () => {
  const sale = { hasOpenSale: () => true };
  // The closing 받기 matches `IS_TO_DO`, so `isMoneyAlone` is false: somebody still has to collect
  // this. Any answer but a ledger entry passes, no answer included.
  expect(read('금요일 하늘카페 중도금 200만원 받기', sale)?.action).not.toBe('create_ledger_entry');
  // `readTitledJob` is called directly, on a reading made by hand. The event has to carry 50,000 ×
  // 2 = 100,000 and not the price of one piece.
  const job = readTitledJob(readSentence('하늘카페 현수막 5만원*2', { today, parties }));
  expect(job).toMatchObject({ action: 'create_event', params: { amount: 100_000 } });
});

test.each(['박씨랑 김씨 일당 20만원 줌', '하늘카페랑 한빛상사 20만원 입금'])(
  'what two have together is divided by nobody: "%s"',
  (text) => {
    // 박씨 is added to the known parties, so a name that the books know must not win over the pair.
    // `FOR_SEVERAL` looks at the text alone and finds 박씨랑 김씨. The other sentence is caught in
    // `isOfSeveral`, where the text before the second party ends in 랑.
    const around = { today, parties: [...parties, '박씨'] };
    const found = read(text, around) ?? readWithoutModel(readSentence(text, around));
    expect(found).toMatchObject({ action: 'none', reply: expect.stringContaining('한 건씩') });
  },
);

test('what the firm has spent was paid, and needs no shop', () => {
  // Goes straight to `readWithoutModel`, with 김밥천국 as the one known party. Any other name in the
  // result must therefore come out of the sentence itself.
  const cost = (text: string) =>
    readWithoutModel(readSentence(text, { today, parties: ['김밥천국'] })) as Read | undefined;
  // Of a shop that the books don't know the kind is left open, and the purchase comes first.
  const likeliest = (text: string) => entriesOf(cost(text) as ParsedIntent)[0];
  // In `readCost` no party leaves `shop` empty, which turns into `NO_SUPPLIER`, 미지정 매입처. The cost
  // counts as paid although no verb says so, and `autoExecute: false` leaves the card for the user
  // to confirm.
  expect(cost('점심값 3만원')?.params.ledgerEntry).toMatchObject({
    ...{ entryType: 'purchase', vendorName: '미지정 매입처', itemName: '점심값' },
    ...{ amount: 30_000, paymentStatus: 'paid', autoExecute: false },
  });
  expect(cost('알바 일당 12만원 줬어')?.params.ledgerEntry).toMatchObject({
    ...{ entryType: 'purchase', vendorName: '미지정 매입처', amount: 120_000, paymentStatus: 'paid' },
  });
  // 박군 isn't among the known parties, yet he is named as the one who was paid and not replaced by
  // 미지정 매입처: a worker's name is found by its form.
  expect(cost('박군 일당 15만원 줬어')?.params.ledgerEntry).toMatchObject({
    ...{ entryType: 'purchase', vendorName: '박군', amount: 150_000, paymentStatus: 'paid' },
  });
  expect(likeliest('철물점 자재 23500원 카드')).toMatchObject({
    ...{
      entryType: 'purchase',
      vendorName: '미지정 매입처',
      itemName: '철물점 자재',
      amount: 23_500,
      autoExecute: false,
    },
  });
  // This is the form that `readShopping` takes: one sum, no day, no verb and no debt. The first
  // word loses its 에서 and becomes the shop, and what is left of the goods, 실리콘, becomes the item.
  expect(cost('철물점에서 실리콘 8천원')?.params.ledgerEntry).toMatchObject({
    ...{ entryType: 'purchase', vendorName: '철물점', itemName: '실리콘', amount: 8_000 },
  });
  // The same lunch as above, but at a place that is known: the party becomes the vendor, and its
  // name stays out of the item.
  expect(cost('김밥천국 점심값 3만원')?.params.ledgerEntry).toMatchObject({
    ...{ entryType: 'purchase', vendorName: '김밥천국', itemName: '점심값' },
    ...{ amount: 30_000, paymentStatus: 'paid', autoExecute: false },
  });
});

test('what was bought is not booked for the customer who was spoken of', () => {
  // `lastVendor` is the party of the command before. It may complete a sentence about that party's
  // money, but a card bill, material bought or a hired machine is the firm's own cost, so `read`
  // must give nothing here.
  expect(read('카드대금 96만원 이체', { lastVendor: '하늘카페' })).toBeUndefined();
  expect(read('갈바 12만원 샀어', { lastVendor: '하늘카페', isVendor: () => false })).toBeUndefined();
  for (const hired of ['덤프트럭 2대 50만원', '포크레인 임대료 45만원', '스카이 35만원'])
    expect(read(`${hired} 외상`, { lastVendor: '하늘카페' })).toBeUndefined();
});

test('money of a firm that isn’t known yet is not booked for the party of the last command', () => {
  const talk = { lastVendor: '하늘카페' };
  const order = '달빛상사 선입금 50만원 등록해줘';
  // 달빛상사 is named but may be unknown to `read`. Falling back on `lastVendor` would book its
  // deposit for 하늘카페, so no entry may come from this step.
  expect(read(order, talk)?.action).not.toBe('create_ledger_entry');
  const incomplete = (text: string, more = {}) =>
    readWithoutModel(readSentence(text, { today, parties, ...more })) as Read | undefined;
  // 하늘카페 is the one known party here, and the last one spoken of. The entry must still go to 달빛상사,
  // whose name is taken from the sentence.
  expect(incomplete(order, { parties: ['하늘카페'], ...talk })?.params.ledgerEntry).toMatchObject({
    vendorName: '달빛상사',
    entryType: 'prepaid_in',
  });
  // Whoever is new owes nothing, so a tradesman got what was sent.
  expect(read('철거 박사장 60만 이체함', talk)).toBeUndefined();
  // `PAYS_TRADE` doesn't match a 사장 with a bare 이체, because such money may also have come from
  // him. So the purchase is looked for among the entries, and not required to be the first.
  const sent = incomplete('철거 박사장 60만 이체함', { ...talk, isOwed: () => false });
  expect(entriesOf(sent as ParsedIntent)).toContainEqual(
    expect.objectContaining({ entryType: 'purchase', vendorName: '박사장' }),
  );
  // A word that tells of the money is nobody's name.
  for (const text of ['50만원 입금됨', '8만원 돈 받았어'])
    expect(incomplete(text)?.params, text).toMatchObject({ missing: 'party' });
  // Without an entry this gives undefined, which isn't the empty string. A case that expects ''
  // therefore asks for an entry whose party is left open.
  const partyOf = (text: string) => incomplete(text)?.params.ledgerEntry?.['vendorName'];
  // Both the polite 님 and the particle 한테 are dropped, so the same man isn't kept under two names.
  expect(partyOf('김사장님한테 외주비 30만원 보냈어')).toBe('김사장');
  expect(partyOf('갈바 5장 23만원 매입 등록')).toBe('');
  // A firm's name may end in what it sells.
  for (const order of [
    '우리아크릴 거래내역에 아크릴판 44만원 추가해줘',
    '우리아크릴에서 아크릴판 44만원 매입',
  ]) {
    // The rules are asked first and the fallback after them, both with 하늘카페 as the last party.
    // 우리아크릴 must stay whole as the vendor, and 아크릴판 must be the item, though both contain 아크릴.
    const found = parseLocalKoreanCommand(order, { today, parties, ...talk }) ?? incomplete(order, talk);
    expect(entriesOf(found as ParsedIntent)).toContainEqual(
      expect.objectContaining({ vendorName: '우리아크릴', itemName: '아크릴판', autoExecute: false }),
    );
  }
  expect(partyOf('간판 거래내역에 5만원 추가해줘')).toBe('');
  // 거기 points back to somebody, but no `lastVendor` is passed here, so the party stays empty. With
  // `talk`, as in the next case, 그 거래처 becomes 하늘카페.
  expect(partyOf('거기 거래내역에 배너 3만원 추가해줘')).toBe('');
  expect(read('그 거래처 장부에 배너 3만원 추가해줘', talk)?.params.ledgerEntry).toMatchObject({
    vendorName: '하늘카페',
    itemName: '배너',
    autoExecute: false,
  });
  expect(read('선입금 50만원 등록해줘', talk)?.params.ledgerEntry).toMatchObject({ vendorName: '하늘카페' });
});

test('around the turn of the year a day without a year is the one that can be meant', () => {
  // The day sits in different fields: in the ledger entry, or as the start or the date of a
  // calendar action. A sentence that can't be read makes this throw, and so fails the test.
  const dateOf = (text: string, today: string) => {
    const { params } = read(text, { today })!;
    return params.ledgerEntry?.['date'] ?? params.startDate ?? params.date;
  };
  expect(dateOf('3월 2일 하늘카페 시공 잡아줘', '2025-12-16')).toBe('2026-03-02');
  expect(dateOf('1월 일정 알려줘', '2025-12-16')).toBe('2026-01-01');
  // Money booked looks to the nearest such day: on January 5, December 30 is the one six days ago.
  // On December 29, January 2 is four days ahead, and the year goes up.
  expect(dateOf('12월 30일 하늘카페 매출 5만원 등록', '2026-01-05')).toBe('2025-12-30');
  expect(dateOf('1월 2일 하늘카페 매출 5만원 등록', '2025-12-29')).toBe('2026-01-02');
  // For an entry, 31일 said on January 2 is the December 31 just past. For work to be planned, as
  // in the next case, it lies ahead, and since February has no 31st it becomes March 31.
  expect(dateOf('31일 하늘카페 매출 5만원 등록', '2026-01-02')).toBe('2025-12-31');
  expect(dateOf('31일 하늘카페 시공 잡아줘', '2026-02-10')).toBe('2026-03-31');
  // One month after January 31 would be February 31, so the day is cut to the last of the month,
  // the 28th, and doesn't run over into March.
  expect(dateOf('한 달 뒤 하늘카페 점검 일정 등록', '2026-01-31')).toBe('2026-02-28');
  expect(dateOf('12월 30일 일정 알려줘', '2026-01-02')).toBe('2025-12-30');
  // Even work to be registered may lie in the past: three days back is meant here, and not a day
  // almost a year ahead.
  expect(dateOf('12월 30일 하늘카페 시공 등록', '2026-01-02')).toBe('2025-12-30');
  expect(dateOf('1월에 하늘카페 시공 잡아줘', '2025-07-31')).toBe('2026-01-01');
});

test('a short approval books the draft that waits, and only that', () => {
  // The draft holds just the fields that this test looks at; the cast lets it stand for a full
  // one. Its `autoExecute: false` marks it as waiting.
  const ledgerDraft = { vendorName: '한빛상사', amount: 1000, autoExecute: false } as never;
  for (const yes of [
    '반영해',
    '응 추가해줘',
    '네 바로 등록',
    'OK 등록',
    '네, 등록해줘',
    '저장해 주세요',
    '기장해줘!',
  ]) {
    // Approval keeps the draft's own sum and turns `autoExecute` to true. A bare 응 names no
    // booking, and 지금 반영해 isn't taken for approval either, so neither may book the draft.
    expect(read(yes, { ledgerDraft })?.params.ledgerEntry).toMatchObject({ amount: 1000, autoExecute: true });
  }
  for (const other of ['응', '지금 반영해']) {
    expect(read(other, { ledgerDraft })?.action).not.toBe('create_ledger_entry');
  }
});

const toldIn = (text: string) => bankMovesIn(text).map(({ told }) => told);

// A message becomes a sentence like one the user might type. Of its numbers just the moved sum is
// kept: in the first row 20,000,000, and neither the balance of 35,120,000 nor the account. 출금 is
// told as 이체했어 and a card approval as 카드로 샀어. A request to pay, a cancelled approval and the
// user's own short sentences tell of no move.
test.each([
  [
    '[Web발신] [KB]12/28 14:22 123456**123 박정민 전자금융입금 20,000,000 잔액35,120,000',
    '12/28 박정민 20,000,000원 입금',
  ],
  [
    '[Web발신] 농협 입금20,000,000원 12/28 14:22 352-****-1234 박정민 잔액35,120,000원',
    '12/28 박정민 20,000,000원 입금',
  ],
  [
    '[Web발신] 우리 12/28 14:22 *123456 출금 870,000원 대한목재 잔액 1,000,000원',
    '12/28 대한목재에 870,000원 이체했어',
  ],
  [
    '[Web발신] 신한카드(1234)승인 김*빛 320,000원(일시불)12/28 10:11 대한목재 누적1,230,000원',
    '12/28 대한목재에서 320,000원 카드로 샀어',
  ],
  ['[Web발신]신한12/28 14:22110-***-123456입금 330,000잔액 1,230,000윤지혜', '12/28 윤지혜 330,000원 입금'],
  [
    '[Web발신] 우리 12/28 14:22 *123456 출금 870,000원 국민건강보험 잔액 1,000,000원',
    '12/28 국민건강보험 870,000원 이체했어',
  ],
  ['입금 330,000원 소담국수 → 내 입출금통장(1234) 잔액 1,000,000원', '소담국수 330,000원 입금'],
  ['입금 330,000원 소담국수윤지혜', '소담국수윤지혜 330,000원 입금'],
  ['하늘카페 간판 1,500,000원 잔액 500,000원 입금', undefined],
  ['[Web발신] 계약금 500,000원 입금 부탁드립니다', undefined],
  ['[Web발신] 신한카드 승인취소 김*빛 320,000원 12/28 10:11 대한목재', undefined],
  ['하늘카페 카드 승인 10만원', undefined],
])('the bank message "%s" tells: %s', (message, told) => {
  // The whole list is compared, so a message that tells its move twice would fail, and one without
  // a move must give an empty list.
  expect(toldIn(message)).toEqual(told ? [told] : []);
});

test('of rows that were copied out of an account’s list, each tells who paid or was paid', () => {
  // Which of the two amount columns is filled gives the direction: 330,000 under 출금액 was paid out,
  // 133,210 under 입금액 came in. The other column may hold 0 or nothing. The 합계 row must not become
  // a fourth move.
  const list = [
    '거래일시\t적요\t보낸분/받는분\t출금액(원)\t입금액(원)\t잔액(원)',
    '2027-01-05 09:12\t타행이체\t김하영(마포세무)\t0\t133,210\t3,133,210',
    '2027-01-05 11:02\t인터넷이체\t대한필름\t330,000\t0\t2,803,210',
    '2027-01-05 13:20\t하늘카페\t\t\t100,000\t2,903,210',
    '합계\t\t\t330,000\t233,210\t',
  ];
  const told = [
    '2027-01-05 김하영(마포세무) 133,210원 입금',
    '2027-01-05 대한필름에 330,000원 이체했어',
    '2027-01-05 하늘카페 100,000원 입금',
  ];
  expect(toldIn(list.join('\n'))).toEqual(told);
  // As the field of one line gives them
  for (const border of ['', ' ']) expect(toldIn(list.slice(0, -1).join(border))).toEqual(told);
  // A heading with 입금액 isn't enough to make a table a bank list: this quote has no account rows,
  // so it tells nothing.
  const quote = ['품목\t수량\t입금액', '현수막\t2\t50,000'];
  expect(toldIn(quote.join('\n'))).toEqual([]);
});

test.each([
  ['하늘카페 싱크대 280만원 계약금 80만원 입금', '하늘카페', 2_800_000, 800_000],
  ['현대아파트 105동 1203호 장판 120만원 계약금 20만원 받음', '현대아파트 105동 1203호', 1_200_000, 200_000],
  // Another flat of that house is known.
  ['래미안 302호 타일 90만원 선금 30만원 받았어', '래미안 302호', 900_000, 300_000],
])('"%s" is work that a client has made a deposit for, whatever it is', (text, vendorName, amount, sum) => {
  // `amount` is the price of the whole job and `receipt.sum` the part that has come in: 2,800,000
  // and 800,000 in the first row. 래미안 1105호 is known here, and must not take the place of 302호.
  const found = read(text, { parties: [...parties, '래미안 1105호'] });
  expect(found).toMatchObject({ action: 'create_event', params: { vendorName, amount, receipt: { sum } } });
});

test.each(['새한도기 변기 90만원 선금 30만원 입금', '대한아크릴 싱크대 90만원 선금 30만원 보냄'])(
  'a deposit that the firm may have paid itself is no sale: %s',
  (text) => {
    // 대한아크릴 is a known vendor, 새한도기 isn't, and neither deposit may become a client's job. Just
    // that one action is ruled out, so no answer at all passes too.
    expect(read(text, { isVendor: (party: string) => party === '대한아크릴' })?.action).not.toBe(
      'create_event',
    );
  },
);

test("what a client's job takes wasn't bought from that client", () => {
  const isCustomer = (party: string) => party === '하늘카페';
  const bought = { entryType: 'purchase', vendorName: '미지정 매입처', memo: '하늘카페' };
  // In `readCost` a known customer without a particle of place or receipt is where the money was
  // spent, not who got it. So the vendor stays 미지정 매입처, and the client is kept in the memo.
  expect(cardsOf('사다리차 8만원 현금 하늘카페', { isCustomer })[0]).toMatchObject(bought);
});

test.each([
  ['철거 인부 2명 일당 18만원 줬어', [360_000, 180_000]],
  ['하청 전기 250만원', [2_500_000]],
  ['하청비 250만원', [2_500_000]],
  ['하청업체에 250만원 보냈어', [2_500_000]],
  ['하늘카페 전기 하청 250만원 보냈어', [2_500_000]],
])('what the firm pays to those who work for it is offered first as that: "%s"', (text, sums) => {
  // As many cards are taken as there are sums, and they must come in that order. 인부 2명 일당 18만원
  // offers 2 × 180,000 = 360,000 first and the bare 180,000 second, since the sum may be meant for
  // one or for both.
  const costs = cardsOf(text).slice(0, sums.length);
  expect(costs).toMatchObject(sums.map((amount) => ({ entryType: 'purchase', amount })));
});

test.each([
  [
    '쉬는날인데 급하다 해서 다온분식 배너 하나 해주고 6만원 받음',
    { entryType: 'sales', vendorName: '다온분식' },
  ],
  [
    '지난주에 해준 다온분식 시트 15만원 오늘 들어왔네',
    { entryType: 'sales', vendorName: '다온분식', date: today },
  ],
  ['다온학원 시트 교체 22만원 끝내고 왔어 돈은 아직', { entryType: 'sales', paymentStatus: 'unpaid' }],
  ['차 고쳤는데 45만원 나왔어 카드로 했어', { entryType: 'purchase', paymentStatus: 'paid' }],
  ['다온분식 메뉴판 6개 9만원인데 7만원만 받았어', { entryType: 'sales', amount: 90_000 }],
  ['고려철강 각관 56만원 외상으로 들어왔어', { entryType: 'purchase', paymentStatus: 'unpaid' }],
  ['고려철강 각관값 56만원 월말에 주기로 했어', { entryType: 'purchase', paymentStatus: 'unpaid' }],
  ['대한아크릴 자재 34만원 어제 들어왔어', { entryType: 'purchase', vendorName: '대한아크릴' }],
  ['오늘 점심 애들이랑 국밥 4만2천원 카드로 긁음', { entryType: 'purchase', paymentStatus: 'paid' }],
  ['목수 박반장한테 선금 50만원 보냈어 담주에 일할거', { entryType: 'prepaid_out', vendorName: '박반장' }],
  ['현수 오늘 일당 17만원 계좌로 보내줬어', { entryType: 'purchase', vendorName: '현수' }],
  ['백소아과 간판 계약금 100만원 방금 입금됐어', { entryType: 'prepaid_in', vendorName: '백소아과' }],
  [
    '대성도장에서 청구서 왔어 하늘카페 현장꺼 180만원',
    { entryType: 'purchase', vendorName: '대성도장', paymentStatus: 'unpaid', memo: '하늘카페' },
  ],
  ...[
    '정우전기에서 하늘카페 현장 전기공사비 120만원 청구 들어왔어 아직 안 줬음',
    '정우전기가 하늘카페 배선 해준거 120만원 달래',
    '하늘카페 현장 정우전기 공사비 120만원 청구 들어옴 미지급',
  ].map((text): [string, object] => [
    text,
    { entryType: 'purchase', vendorName: '정우전기', paymentStatus: 'unpaid', memo: '하늘카페' },
  ]),
  [
    '2월 28일에 새한철물 볼트 산거 9만원 안적었네 카드로 했어',
    { vendorName: '새한철물', paymentStatus: 'paid', date: '2025-02-28' },
  ],
  ['새한철물에서 볼트 산거 안적었네 9만4천원 카드', { vendorName: '새한철물', paymentStatus: 'paid' }],
  ['어제 준다던 하늘카페 300만원 오늘 들어왔어', { entryType: 'collection', date: today }],
])('the clause of the money says whose it is, when it moved and what for: "%s"', (text, entry) => {
  const isVendor = (party: string) => party === '대한아크릴';
  // The first card is the one that counts here, unlike in the long table above. Of two sums the
  // price is the entry's amount: 9만원인데 7만원만 받았어 gives 90,000. Where one firm bills for work at a
  // client's site, the firm is the vendor and the client goes into the memo.
  expect(cardsOf(text, { isVendor })[0]).toMatchObject(entry);
});

test.each([
  ['하늘카페 오늘 준다던 20만원 12일에 준대', '2025-03-12'],
  // Just that is owed, so it is no second sale.
  ['하늘카페 간판 300만원 말일에 준다고 했어', '2025-03-31'],
  ['하늘카페 20일까지 80만원 입금해준다고 문자왔어', '2025-03-20'],
  ['하늘카페 20일에 잔금 25만원 정리해준대', '2025-03-20'],
  ['대한아크릴에 금요일까지 32만원 보내준다고 했어', '2025-03-07'],
])('a promise is remembered on its own day, and books nothing: "%s"', (text, date) => {
  // With two days in a sentence the promised one counts: 오늘 준다던 ... 12일에 준대 gives March 12. 말일 is
  // March 31, and 금요일 the next Friday, March 7. The event carries an amount of 0, so the promised
  // sum doesn't stand in the calendar as the price of a job.
  expect(read(text)).toMatchObject({ action: 'create_event', params: { date, amount: 0 } });
});
