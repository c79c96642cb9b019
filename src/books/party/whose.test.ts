/*
 * Pins down whom `whoseName` takes a written name for, against a made-up list of clients, and what
 * changes once `keepSpelling` has been given an answer. Clients and events are put straight into
 * the shared `state`, so `announceAllRows` has to follow before anything is asked, or a derived
 * view could still answer from the earlier rows. `tell` turns an answer into one string in the
 * order of its choices, so the ranking is tested along with the names.
 */
import { beforeEach, expect, test } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { announceAllRows } from '../../core/data/derived';
import { state } from '../../core/state';
import { keepSpelling, whoseName } from './whose';

/**
 * Replaces the whole list instead of adding to it, so a test that calls it again has none of the
 * clients below.
 */
const know = (...names: string[]) => {
  state.clients = names.map((name) => ({ id: name, client_name: name }));
  announceAllRows();
};

beforeEach(() =>
  know(
    '김영희',
    '(주)대명',
    '재단법인 대명',
    '(주)금강',
    '한결치과',
    '청담시공',
    '하늘카페 강남점',
    '하늘카페 홍대점',
    '래미안 101동 1203호 김민정',
    '푸른필라테스',
    '법무법인 서한',
    '한빛빌라 302호',
    '푸른빌라 302호',
    '한빛자동차공업사',
  ),
);

/**
 * 🏢 stands for a party in the books and 🆕 for a new one. Without choices the answer is settled,
 * and its single mark comes from `isKnown`.
 */
const tell = (written: string) => {
  const { party, isKnown, choices } = whoseName(written);
  return choices[0]
    ? choices.map(({ name, isNew }) => (isNew ? '🆕' : '🏢') + name).join(' ')
    : `${isKnown ? '🏢' : '🆕'}${party}`;
};

test.each([
  ['김영희', '🏢김영희'],
  ['김영희 님', '🏢김영희'],
  ['김영희(신대방)', '🏢김영희 🆕김영희(신대방)'],
  ['김영희2', '🏢김영희 🆕김영희2'],
  ['김영희 신대방', '🏢김영희 🆕김영희 신대방'],
  ['김영희(4444)', '🏢김영희 🆕김영희(4444)'],
  ['김영이', '🆕김영이'],
  ['대명', '🏢(주)대명 🏢재단법인 대명 🆕대명'],
  ['주식회사 대명', '🏢(주)대명'],
  ['금강', '🏢(주)금강'],
  ['재단법인 금강', '🏢(주)금강 🆕재단법인 금강'],
  ['한결치과의원', '🏢한결치과 🆕한결치과의원'],
  ['청담', '🏢청담시공 🆕청담'],
  ['하늘카페', '🏢하늘카페 강남점 🏢하늘카페 홍대점 🆕하늘카페'],
  ['하늘카페 홍대점', '🏢하늘카페 홍대점'],
  ['김민정', '🏢래미안 101동 1203호 김민정'],
  ['김민정 1203호', '🏢래미안 101동 1203호 김민정 🆕김민정 1203호'],
  ['필라테스', '🏢푸른필라테스 🆕필라테스'],
  ['서한', '🏢법무법인 서한 🆕서한'],
  ['다온상사', '🆕다온상사'],
  ['한빛공업사', '🏢한빛자동차공업사 🆕한빛공업사'],
  ['302호', '🏢한빛빌라 302호 🏢푸른빌라 302호 🆕302호'],
  ['한빛 302호', '🏢한빛빌라 302호 🆕한빛 302호'],
  ['대림건축 302호', '🏢한빛빌라 302호 🏢푸른빌라 302호 🆕대림건축 302호'],
  ['서초빌라 302호', '🆕서초빌라 302호'],
])('%s: %s', (written, whose) => expect(tell(written)).toBe(whose));

// 하늘카페윤 leaves 윤 behind the firm's name, which may be a person's name cut short. 하늘카페트 leaves 트,
// which is none, so it is another shop.
test.each([
  ['하늘카페윤지혜', '🏢하늘카페 🆕하늘카페윤지혜'],
  ['하늘카페윤', '🏢하늘카페 🆕하늘카페윤'],
  ['윤지혜하늘카페', '🏢하늘카페 🆕윤지혜하늘카페'],
  ['윤지혜', '🏢하늘카페 🆕윤지혜'],
  ['최은정', '🏢대성 🆕최은정'],
  ['주식회사하늘카', '🏢하늘카페 🆕주식회사하늘카'],
  ['(주)정우건', '🏢정우건설(주) 🆕(주)정우건'],
  // Other shops
  ['하늘카페트', '🆕하늘카페트'],
  ['(주)하늘', '🆕(주)하늘'],
  ['대성철물', '🆕대성철물'],
])('who has sent money as %s: %s', (written, whose) => {
  know('하늘카페', '대성', '정우건설(주)');
  const [shop, firm] = state.clients;
  Object.assign(shop!, { memo: '[대표자: 윤지혜]' });
  Object.assign(firm!, { manager_name: '최은정 실장' });
  announceAllRows();
  expect(tell(written)).toBe(whose);
});

test('what a user has said holds until somebody else may be called so too', async () => {
  for (const [written, party] of [
    ['김영희(신대방)', '김영희'],
    ['한결치과의원', '한결치과'],
    ['청담', '청담시공'],
  ] as const) {
    await keepSpelling(whoseName(written), party);
    expect(tell(written)).toBe(`🏢${party}`);
  }
  // From here 청담 fits two clients, so the kept answer no longer settles it and moves the one who
  // was meant to the front.
  state.clients = [...state.clients, { id: 'other', client_name: '청담공업' }];
  announceAllRows();
  expect(tell('청담')).toBe('🏢청담시공 🏢청담공업 🆕청담');
  await keepSpelling(whoseName('청담'), '청담공업');
  expect(tell('청담')).toBe('🏢청담공업 🏢청담시공 🆕청담');

  know('헬리오 803호 김철수', '파크리오 803호 김철수');
  const choices = '🏢파크리오 803호 김철수 🏢헬리오 803호 김철수 🆕김철수';
  await keepSpelling(whoseName('김철수'), '파크리오 803호 김철수');
  expect(tell('김철수')).toBe(choices);
  expect(tell('헬리오시티 803호 김철수')).toBe(
    '🏢헬리오 803호 김철수 🏢파크리오 803호 김철수 🆕헬리오시티 803호 김철수',
  );
});

test('a site may be that of a customer who is called otherwise', async () => {
  state.events = [
    anEvent({ title: '[시공] 서초빌라 302호 욕실', client_name: '김영희' }),
    anEvent({ title: '합판 (서초빌라 401호)', client_name: '대성목재', payment_status: 'expense' }),
  ];
  announceAllRows();
  expect(tell('서초빌라 302호')).toBe('🏢김영희 🆕서초빌라 302호');
  expect(tell('서초빌라 401호')).toBe('🆕서초빌라 401호');

  const job = { client_name: '김민수', title: '김민수 분당 카페 인테리어 2200만원 계약금 입금' };
  const name = (fields: object) => {
    state.events = [anEvent({ ...job, ...fields })];
    announceAllRows();
    return ['분당카페', '분당', '입금', '인테리어'].map(tell);
  };
  const open = ['🏢김민수 🆕분당카페', '🏢김민수 🆕분당', '🆕입금', '🆕인테리어'];
  expect(name({ payment_status: 'partial' })).toEqual(open);
  // Nothing is stored here: 분당카페 is a site of 김민수's current job and no part of his name. Had it
  // been kept, it would still point to him once the job is paid, where it has to be new again.
  await keepSpelling(whoseName('분당카페'), '김민수');
  expect(tell('분당카페')).toBe('🏢김민수 🆕분당카페');
  expect(name({ payment_status: 'paid' })).toEqual(['🆕분당카페', '🆕분당', '🆕입금', '🆕인테리어']);
  name({ title: '김민수 A3 코팅 실측', payment_status: 'unpaid' });
  expect(['A3', '실측'].map(tell)).toEqual(['🆕A3', '🆕실측']);
});

test('two customers of one name are both offered, wherever their places stand, each time', async () => {
  know('박영희(수원)', '분당 박영희');
  const choices = '🏢박영희(수원) 🏢분당 박영희 🆕박영희';
  expect(tell('박영희')).toBe(choices);
  // Even then 분당 박영희 stays on offer, as `openBetween` adds the parties that end with a person's
  // name.
  await keepSpelling(whoseName('박영희'), '박영희(수원)');
  expect(tell('박영희')).toBe(choices);
});
