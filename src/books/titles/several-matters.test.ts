/*
 * Checks how mattersIn cuts one Korean line into separate matters, each a line that can be read
 * alone. Tables of fixed lines come first and pin the exact wording of each result. Then lines are
 * composed at random: every say function returns both the words and the facts those words should
 * yield, and readBack turns the matters found back into such facts for comparison. The last tests
 * look at the sums moneyOptions offers for such lines. All of them share a fixed clock and the
 * books opened before the first test, so expected dates and some expected sums depend on both.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { openBooks } from '../../../test/assistant-rules';
import { aClient, TODAY } from '../../../test/fixtures';
import { dice } from '../../../test/said';
import { announceAllRows } from '../../core/data/derived';
import { state } from '../../core/state';
import { today } from '../../core/values/dates';
import { findDays } from '../../korean/days';
import { findAmounts } from '../../korean/money/amounts';
import { moneyOptions } from './money';
import { mattersIn } from './several-matters';

// Runs once, not before each test, so whatever a test changes in the state stays changed for those
// below it.
beforeAll(() => {
  // A date and time without a zone is read as local time, so today is the same date wherever the
  // tests run. Only Date is faked; real timers go on working.
  vi.useFakeTimers({ now: new Date(`${TODAY}T14:00:00`), toFake: ['Date'] });
  openBooks();
});

// The first string of a row is the line, the rest are the matters expected of it. A shared day,
// verb or label has to turn up in each matter: 어제 stands in front of both halves, and 5만원씩 gives
// each party its own 5만원.
test.each([
  ['한솔 100 하늘카페 20 입금', '한솔 100 입금', '하늘카페 20 입금'],
  ['김반장 일당 15만원 최반장 일당 18만원 줌', '김반장 일당 15만원 줌', '최반장 일당 18만원 줌'],
  // What is paid to one says nothing of another's bill.
  ['하늘카페 간판 100만원 김반장 일당 15만원 지급', '하늘카페 간판 100만원', '김반장 일당 15만원 지급'],
  ['하늘카페 현수막 5만, 새봄분식 배너 3만 외상', '하늘카페 현수막 5만 외상', '새봄분식 배너 3만 외상'],
  ['하늘카페 50만 받고 대한아크릴에 40만 보냈어', '하늘카페 50만 받았어', '대한아크릴에 40만 보냈어'],
  ['하늘카페랑 한빛상사 5만원씩 입금', '하늘카페 5만원 입금', '한빛상사 5만원 입금'],
  ['김씨 이씨 일당 20만원씩 줬어', '김씨 일당 20만원 줬어', '이씨 일당 20만원 줬어'],
  ['하늘카페 30만 받아서 대한아크릴에 20만 보냈어', '하늘카페 30만 받았어', '대한아크릴에 20만 보냈어'],
  ['어제 하늘카페 50만 한빛상사 30만 입금', '어제 하늘카페 50만 입금', '어제 한빛상사 30만 입금'],
  ['하늘카페 50만 한빛상사 30만 어제 입금', '하늘카페 50만 어제 입금', '한빛상사 30만 어제 입금'],
  ['어제 자재 30만 오늘 인건비 40만 나감', '어제 자재 30만 나감', '오늘 인건비 40만 나감'],
  ['김씨 18만 식대 3만 줬어', '김씨 18만 줬어', '식대 3만 줬어'],
  ['월세 88만원이랑 관리비 12만원 어제 나갔어', '월세 88만원 어제 나갔어', '관리비 12만원 어제 나갔어'],
  ['하늘카페는 3시 청담은 내일 11시로 변경', '하늘카페는 3시로 변경', '청담은 내일 11시로 변경'],
  ['하늘카페는 취소하고 한빛상사는 모레로 미뤄줘', '하늘카페는 취소해줘', '한빛상사는 모레로 미뤄줘'],
  ['하늘카페 시공이랑 한빛상사 실측 완료', '하늘카페 시공 완료', '한빛상사 실측 완료'],
  ['하늘카페랑 한빛상사 둘다 입금됐어 30만원 45만원', '하늘카페 30만원 입금됐어', '한빛상사 45만원 입금됐어'],
  ['김씨 이씨 일당 18만원 16만원 줬어', '김씨 일당 18만원 줬어', '이씨 일당 16만원 줬어'],
  ['오늘 두명 썼어 이씨 18만원 최씨 16만원 둘다 줬어', '오늘 이씨 18만원 줬어', '오늘 최씨 16만원 줬어'],
  ['금요일 하늘카페 시공 월요일 한빛상사 실측', '금요일 하늘카페 시공', '월요일 한빛상사 실측'],
  [
    '하늘카페랑 한빛상사 배너 달았어 각각 6만원씩',
    '하늘카페 배너 달았어 6만원',
    '한빛상사 배너 달았어 6만원',
  ],
  [
    '목수 이씨랑 박씨 하루씩 했는데 28만원씩 둘 다 입금해줬어',
    '목수 이씨 하루 했는데 28만원 입금해줬어',
    '목수 박씨 하루 했는데 28만원 입금해줬어',
  ],
  [
    '오늘 결제 쫙 했어 대한아크릴 42만 종로조명 65만 다 보냈다',
    '오늘 대한아크릴 42만 다 보냈다',
    '오늘 종로조명 65만 다 보냈다',
  ],
  [
    '정우빌라 101호 누수 15만, 302호 실리콘 8만 현금',
    '정우빌라 101호 누수 15만 현금',
    '정우빌라 302호 실리콘 8만 현금',
  ],
  [
    '모레 10시 하늘카페 점검이고 끝나면 한빛상사 가야 돼',
    '모레 10시 하늘카페 점검이고',
    '모레 끝나면 한빛상사 가야 돼',
  ],
])('"%s" tells of two matters', (line, ...matters) => {
  // Order counts: matters come out as the line tells them.
  expect(mattersIn(line)).toEqual(matters);
});

// Near misses that look like several matters. 점심 2만원 저녁 3만원 총 5만원 stays whole because withCosts
// sees that one sum is the total of the others: all three make 10, and 5 * 2 is 10. In 하늘카페랑 한빛상사
// 10만원 입금 there is one sum and no 씩, so nothing tells whose it is.
test.each([
  '대한아크릴에서 하늘카페 아크릴 30만원 샀어',
  '하늘카페 말고 한빛상사 30만원 입금',
  '김목수 일당 18만원 하늘카페 현장 3일',
  '하늘카페 김반장 외 2명 18만원씩',
  '하늘카페 간판 300만원 크레인 30만원',
  '하늘카페랑 한빛상사 10만원 입금',
  '대한아크릴 남은 60만원은 다음주 화요일에 줄 거야',
  '하늘카페랑 한빛상사 둘다 입금됐어 75만원',
  '모란빌라 욕실타일 240만 계약금 100만 받음',
  '모란빌라 욕실타일 240만 100만 받음',
  '점심 2만원 저녁 3만원 총 5만원',
  '월세 88만원 중에 50만원만 보냈어',
  '하늘카페 현장 주차비 5천원 톨비 4천원',
  '하늘카페 계약 취소됐어 계약금 100만원 돌려줬어',
  '모레 목수 두 명 불렀어 아침 8시 별빛아파트 1203호로',
  '동해방수 베란다 방수 380만원에 맡기고 선금 100만원 보냄 푸르지오 204동 1103호',
])('"%s" tells of one', (line) => {
  // The line itself must come back, with its own spacing and punctuation, and not the tidied text
  // that toldOfEach works on.
  expect(mattersIn(line)).toEqual([line]);
});

// Here the matters are reworded, and sums may be worked out: half of 120만원 is 60만원, 40 received
// and 30 to come make 70만원, 20 sheets at 28,000 make 56만원. Where 50만 is received and 250만원 is
// still to come, the line names no total, so the 300만원 behind it rests on the opened books.
test.each([
  [
    '한빛상사 간판 120만원 반은 받았고 반은 다음달에 준대',
    '한빛상사 간판 120만원 중에 60만원은 받았어',
    '한빛상사 다음달에 60만원 받기로 함',
  ],
  ['하늘카페 50만 받았고 나머지는 20일에 준대', '하늘카페 50만 받았어', '하늘카페 20일에 250만원 받기로 함'],
  [
    '대한아크릴 아크릴 20만 외상 3/20 결제',
    '대한아크릴 아크릴 20만 외상',
    '대한아크릴한테 3/20 20만원 보내야 함',
  ],
  ['한빛상사 다음주 수요일 실측 금요일 시공', '한빛상사 다음주 수요일 실측', '한빛상사 3월 20일 시공'],
  [
    '하늘카페 간판 달기로 했고 계약금 30만원 받았어',
    '하늘카페 간판 달기로 했어',
    '하늘카페 계약금 30만원 받았어',
  ],
  ['하늘카페 50만원 받았고 한빛상사는 아직이야', '하늘카페 50만원 받았어'],
  ['하늘카페 도배 끝났고 180만원이야', '하늘카페 도배 끝났어 180만원'],
  [
    '하늘카페 간판 떼주고 25만원 받았고 폐기물 버리는데 7만원 줬다',
    '하늘카페 간판 떼주고 25만원 받았어',
    '폐기물 버리는데 7만원 줬다',
  ],
  [
    '대한아크릴에서 아크릴 38만원어치 샀는데 20만원만 주고 왔어',
    '대한아크릴에서 아크릴 샀어 38만원 중에 20만원 보냈어',
  ],
  [
    '김씨 사흘치 51만원인데 30만원만 줬다. 21만원은 금욜에 준다 했다',
    '김씨 사흘치 51만원 중에 30만원 보냈어',
    '김씨한테 금욜에 21만원 보내야 함',
  ],
  [
    '15일 2시에 하늘카페 실측 가고 다음날 견적서 보내야 돼',
    '15일 2시에 하늘카페 실측하기로 함',
    '하늘카페 3월 16일 견적서 보내야 돼',
  ],
  [
    '미소치과 썬팅 끝 38만 담주 금욜 입금예정',
    '미소치과 썬팅 끝 38만원',
    '미소치과 담주 금욜 38만원 받기로 함',
  ],
  [
    '새봄분식 썬팅 40만 (20만 입금, 20만 15일)',
    '새봄분식 썬팅 40만원 중에 20만원 받았어',
    '새봄분식 15일 20만원 받기로 함',
  ],
  [
    '월욜 오전에 새봄분식 썬팅하러 가고 오후엔 다온빌딩 안내판 실측',
    '월욜 오전에 새봄분식 썬팅',
    '월욜 오후엔 다온빌딩 안내판 실측',
  ],
  [
    '소담한정식 메뉴판 12개 만들어서 보냈습니다. 42만원이고 월말에 입금해 주신대요',
    '소담한정식 메뉴판 12개 만들어서 보냈습니다 42만원 미수',
    '소담한정식 월말에 42만원 받기로 함',
  ],
  [
    '태성철판 갈바 열 장 68만원 들어왔고 돈은 다음달 15일에 주기로 했어',
    '태성철판 갈바 열 장 68만원 입고 미지급',
    '태성철판한테 다음달 15일에 68만원 보내야 함',
  ],
  [
    '출력기 수리비 27만5천 나왔다 담주 월욜 주기로',
    '출력기 수리비 27만5천 나왔다 미지급',
    '담주 월욜 수리비 275,000원 보내야 함',
  ],
  ['대한철강 17만원 못 부쳤네 금요일에 이체해야 돼', '대한철강 17만원 못 부쳤네 금요일에 이체해야 돼'],
  ['용달 7만 내일 입금해주기로', '용달 7만 미지급', '내일 용달 대금 7만원 보내야 함'],
  [
    '새봄분식 간판등 갈아줬음 6만 담주월욜에준대',
    '새봄분식 간판등 갈아줬음 6만원',
    '새봄분식 담주월욜에 6만원 받기로 함',
  ],
  [
    '대한아크릴 포맥스 12장 39만원 입고됐습니다. 결제는 29일입니다.',
    '대한아크릴 포맥스 12장 39만원 입고됐습니다 미지급',
    '대한아크릴한테 29일 39만원 보내야 함',
  ],
  [
    '하늘카페 화장실 공사 4월 5일 시작, 420만원에 계약했고 계약금 100만원 방금 받음',
    '하늘카페 화장실 공사 4월 5일 시작 420만원 선금 100만원 받음',
  ],
  [
    '하늘카페 간판 530만원에 계약했어! 시공은 4월 6일이고 계약금 200만원 들어왔어',
    '4월 6일 하늘카페 간판 시공 530만원 선금 200만원 받음',
  ],
  [
    '새봄빌라 101호 도배 끝났고 65만원 입금은 내일 해준대',
    '새봄빌라 101호 도배 끝났어 65만원',
    '새봄빌라 101호 내일 65만원 받기로 함',
  ],
  ['새봄분식 배너 금요일 1시로 잡아줘 6만원 받기로 했어', '새봄분식 배너 금요일 1시로 잡아줘 6만원'],
  ['정하늘씨네 화장실 공사 320만원으로 얘기 끝났고 12일에 시작해', '3월 12일 정하늘씨네 화장실 공사 320만원'],
  [
    '하늘카페 사장님이 세 번에 나눠서 준대. 20일, 30일, 다음달 10일에 100만원씩',
    '하늘카페 20일 100만원 받기로 함',
    '하늘카페 30일 100만원 받기로 함',
    '하늘카페 다음달 10일에 100만원 받기로 함',
  ],
  [
    '대한아크릴 자재값 반은 오늘 보냈고 반은 말일에 보내기로 했어',
    '대한아크릴 자재값 150만원은 오늘 보냈어',
    '대한아크릴한테 말일에 150만원 보내야 함',
  ],
  [
    '구반장 품삯 60만원인데 20만 드리고 남은 건 18일, 25일에 20만씩 주기로 했어',
    '구반장 품삯 60만원 중에 20만원 보냈어',
    '구반장한테 18일 20만원 보내야 함',
    '구반장한테 25일에 20만원 보내야 함',
  ],
  [
    '하늘카페 잔금 300만원 이번 주 금요일에 100, 4월 5일에 200 준대요',
    '하늘카페 이번 주 금요일에 100만원 받기로 함',
    '하늘카페 4월 5일에 200만원 받기로 함',
  ],
  [
    '하늘카페 500만원 중에 200은 저번에 받았고 나머지 300은 다음주 수요일에 넣어준대',
    '하늘카페 다음주 수요일에 300만원 받기로 함',
  ],
  [
    '25일 새봄분식 선반 제작 들어가. 총 180에 계약금 60 받았고 잔금 120은 설치하고 받기로 했어',
    '3월 25일 새봄분식 선반 제작 들어가 180만원 선금 60만원 받음',
  ],
  [
    '새봄미용실에서 선금 30만원 받았어 총 90만원이고 25일에 거울이랑 선반 달아주러 가',
    '새봄미용실 3월 25일 거울이랑 선반 달아주러 90만원 선금 30만원 받음',
  ],
  [
    '한빛상사 대금 300만원 오늘 100 내일 200 들어온대',
    '한빛상사 오늘 100만원 받기로 함',
    '한빛상사 내일 200만원 받기로 함',
  ],
  ['어제 두 군데서 30만원, 45만원 들어왔어', '어제 30만원 들어왔어', '어제 45만원 들어왔어'],
  [
    '오늘 두 군데 수금했어 하늘카페 30만원 새봄분식 55만원',
    '오늘 수금했어 하늘카페 30만원',
    '오늘 수금했어 새봄분식 55만원',
  ],
  ['오늘 배너 두 건 했어 6만원 8만원', '오늘 배너 했어 6만원', '오늘 배너 했어 8만원'],
  [
    '하늘카페 문짝 고쳐주고 9만원 받았는데 경첩값이 2만원 들었네',
    '하늘카페 문짝 고쳐주고 9만원 받았어',
    '경첩값이 2만원 들었네',
  ],
  [
    '대한아크릴에서 합판 20장 장당 2만8천원에 가져왔어 돈은 25일에 주기로',
    '대한아크릴에서 합판 20장 장당 2만8천원에 가져왔어 미지급',
    '대한아크릴한테 25일에 56만원 보내야 함',
  ],
  [
    '하늘카페 선반 짜줬어. 오늘 40 받았고 나머지 30은 다음주 화요일에 준대',
    '하늘카페 선반 짜줬어 70만원 중에 40만원 받았어',
    '하늘카페 다음주 화요일에 30만원 받기로 함',
  ],
  [
    '김반장 나흘치 팔십만원인데 반은 오늘 줬고 반은 25일에 주기로 했어',
    '김반장 나흘치 80만원 중에 40만원 보냈어',
    '김반장한테 25일에 40만원 보내야 함',
  ],
  ['차 기름 넣고 7만원 썼고 점심은 3만6천원', '차 기름 넣고 7만원 썼어', '점심은 3만6천원'],
  ['복사용지 28,000원 토너 65,000원 구입', '복사용지 28,000원 구입', '토너 65,000원 구입'],
  ['하늘카페 금요일 간판 95만 선금 30만 받음', '하늘카페 3월 13일 간판 95만원 선금 30만원 받음'],
  [
    '새봄분식에서 세 번에 나눠서 준대. 20일, 30일, 다음달 10일에 40만원씩',
    '새봄분식 20일 40만원 받기로 함',
    '새봄분식 30일 40만원 받기로 함',
    '새봄분식 다음달 10일에 40만원 받기로 함',
  ],
  [
    '다음 주 월요일하고 목요일에 새봄분식 외벽 청소',
    '3월 16일 새봄분식 외벽 청소',
    '3월 19일 새봄분식 외벽 청소',
  ],
  [
    '내일 새봄분식 바닥 철거 들어가고 모레 타일 붙여',
    '내일 새봄분식 바닥 철거하기로 함',
    '새봄분식 모레 타일 붙여',
  ],
  [
    '하늘카페 시공 취소됐어 계약금 100만원 돌려줬어',
    '하늘카페 시공 취소됐어',
    '하늘카페 계약금 100만원 돌려줬어',
  ],
  ['내일 새봄분식이랑 다온빌딩 실측', '내일 새봄분식 실측', '내일 다온빌딩 실측'],
  ['내일 이대리랑 새봄분식 실측', '내일 이대리랑 새봄분식 실측'],
])('"%s" is told in statements', (line, ...matters) => {
  expect(mattersIn(line)).toEqual(matters);
});

// ---- A line is a row of statements. This composes them at random, and knows which matters they make.

interface Told {
  /**
   * Spelled exactly as in CLIENTS or SUPPLIERS, since readBack searches the text for those names.
   */
  party: string;
  /** In 만원 */
  sums: number[];
  /**
   * An ISO date, left out where the matter names no day. It comes last, as in readBack, because
   * the two are compared as JSON, where the order of keys counts.
   */
  day?: string;
}
/** It ends in the past, so that any ending may follow: 들어왔 | 고, 는데, 어. */
type Said = { said: string; told: Told[] };
type Pick = ReturnType<typeof dice>;

/**
 * No name here or in SUPPLIERS may contain another, or readBack would find two parties in one
 * matter.
 */
const CLIENTS = ['하늘카페', '한빛상사', '청담시공', '새봄분식', '초롱안경', '나루횟집', '다온빌딩'];
/**
 * Paired with CLIENTS by position, so both lists need the same length.
 */
const SUPPLIERS = ['대한아크릴', '서울목재', '종로조명', '대박철물', '삼정유리', '한길상사', '태산자재'];
/**
 * What each phrase means on the faked today; these dates have to move along if TODAY does. Two
 * phrases fall on the same day on purpose of the wording alone: 20일에 and 다음주 금요일에 must be read
 * alike.
 */
const DAYS = {
  '20일에': '2026-03-20',
  '다음주 금요일에': '2026-03-20',
  '3/25에': '2026-03-25',
  말일에: '2026-03-31',
};
const dayFrom = (pick: Pick) => pick(Object.entries(DAYS));
/**
 * Each completes a past stem and ends in a space, so that the next statement can follow directly:
 * 들어왔 + 고 gives 들어왔고.
 */
const ENDINGS = ['고 ', '는데 ', '어. ', '어 ', '어 그리고 '];

/** Work, its price, what has come of that, and the rest that is promised. */
function sayJob(party: string, pick: Pick): Said {
  // The lowest price, 60, is above the highest payment, 35, so a promised rest is never zero or
  // negative. The 0 stands twice so that jobs without a payment come up more often.
  const [price, paid] = [pick([60, 85, 120, 340]), pick([0, 0, 20, 35])];
  const work = pick(['간판 다 달았', '주방 타일 시공 끝냈', '현수막 설치했', '대기실 도배 마쳤']);
  const cost = pick([`${price}만원인데`, `금액은 ${price}만원이고`, `총 ${price}만원,`]);
  // Also worded when paid is 0, but then parts leaves it out.
  const come = pick([`그중 ${paid}만원은 현금으로 받았`, `${paid}만원 먼저 들어왔`]);
  const [when, day] = dayFrom(pick);
  const rest = pick([`나머지는 ${when} 준다고 했`, `남은 돈은 ${when} 받기로 했`, `${when} 보내주기로 했`]);
  const isPromised = pick([true, false]);
  const parts = [
    `${party} ${work}${pick(ENDINGS)}${cost}`,
    ...(paid ? [come] : []),
    ...(isPromised ? [rest] : []),
  ];
  // The cost alone ends in 인데, 이고 or a comma, to which no ending can be joined. So a job with
  // neither payment nor promise gets a sentence of its own that ends in a past stem.
  if (!paid && !isPromised)
    return { said: `${party} ${work}고 ${price}만원 청구했`, told: [{ party, sums: [price] }] };
  // Payment and promise are first joined by a space, which is then replaced by an ending; where
  // one of them is missing, nothing matches and the text stays. With a price of 85, 35 paid and a
  // rest promised for 3/25, the job has the sums 85 and 35, and a second matter has 50 and that
  // day.
  return {
    said: parts.join(' ').replace(`${come} ${rest}`, `${come}${pick(ENDINGS)}${rest}`),
    told: [
      { party, sums: [price, ...(paid ? [paid] : [])] },
      ...(isPromised ? [{ party, sums: [price - paid], day }] : []),
    ],
  };
}

/** Work that was agreed on, what has come of it, and its day, which is told by itself. */
function sayAgreed(party: string, pick: Pick): Said {
  const [price, paid, [when, day]] = [pick([95, 240, 700]), pick([30, 50]), dayFrom(pick)];
  const work = pick(['간판', '화장실 공사', '현수막', '도배']);
  const come = `계약금 ${paid}만원 ${pick(['받았', '들어왔'])}`;
  const start = `${pick(['시공은', '공사는', '설치는'])} ${when} 하기로 했`;
  const agreed = `${work} ${price}만원에 ${pick(['계약했', '하기로 했'])}${pick(ENDINGS)}${come}`;
  // With a price, the deal, its deposit and its day are one matter: 240 and 30 on 3/25. Without
  // one, the deposit is a matter of money and the start another, with a day and no sum.
  return pick([
    { said: `${party} ${agreed}${pick(ENDINGS)}${start}`, told: [{ party, sums: [price, paid], day }] },
    {
      said: `${party} ${work} ${come}${pick(ENDINGS)}${start}`,
      told: [
        { party, sums: [paid] },
        { party, sums: [], day },
      ],
    },
  ]);
}

/** Sums that are promised, each for its day. */
function sayInstalments(party: string, pick: Pick): Said {
  // Both sums can be 50; the two instalments must still stay apart by their days.
  const [sum, other] = [pick([50, 120]), pick([50, 80])];
  return {
    said: `${party} ${pick(['공사비', '간판값', '잔금'])} 3/18에 ${sum}만원${pick([', ', ' ', ' 주고 '])}말일에 ${other}만원 ${pick(['주기로 했', '나눠서 준다고 했', '보내주기로 했'])}`,
    told: [
      { party, sums: [sum], day: '2026-03-18' },
      { party, sums: [other], day: '2026-03-31' },
    ],
  };
}

function sayReceipt(party: string, pick: Pick): Said {
  const sum = pick([15, 40, 90]);
  return {
    said: `${party}에서 ${sum}만원 ${pick(['들어왔', '입금됐', '보내줬'])}`,
    told: [{ party, sums: [sum] }],
  };
}

function sayVisit(party: string, pick: Pick): Said {
  const [when, day] = dayFrom(pick);
  // The hour is said but not kept in told, so only party and day are compared.
  return {
    said: `${when} 3시 ${party} ${pick(['실측', '상담', '미팅'])} 잡았`,
    told: [{ party, sums: [], day }],
  };
}

/** What was bought is owed until its day. */
function sayPurchase(client: string, pick: Pick): Said {
  // Holds only for a name out of CLIENTS: for another, indexOf gives -1 and there is no supplier.
  const party = SUPPLIERS[CLIENTS.indexOf(client)]!;
  const [sum, [when, day]] = [pick([18, 27, 64]), dayFrom(pick)];
  const bought = `${party}에서 자재 ${sum}만원 외상으로 샀`;
  const bill = { party, sums: [sum] };
  // A purchase with a day for payment names its sum twice: 27 as the bill, and 27 again as what is
  // to be sent on that day.
  return pick([
    { said: bought, told: [bill] },
    { said: `${bought}${pick(ENDINGS)}${when} 보내주기로 했`, told: [bill, { ...bill, day }] },
  ]);
}

/**
 * Reads a matter with the same finders that the splitting uses. Only the first day counts. Two
 * parties in one matter are joined by a comma and none gives an empty name, so either differs from
 * what was told.
 */
function readBack(text: string): Told {
  const [day] = findDays(text, { today: today() });
  return {
    party: [...CLIENTS, ...SUPPLIERS].filter((party) => text.includes(party)).join(),
    sums: findAmounts(text).map(({ value }) => value / 10_000),
    ...(day && { day: day.from }),
  };
}

test('whatever statements a line is made of, each matter has its own party, sums and day', () => {
  const pick = dice(2025);
  const wrong: unknown[] = [];
  for (let count = 0; count < 400; count++) {
    const party = pick(CLIENTS);
    // The second party is another client, and because of the pairing by position its supplier
    // differs as well.
    const others = pick([[], [pick(CLIENTS.filter((other) => other !== party))]]);
    // sayJob is listed twice, so it is drawn twice as often as each of the others.
    const rows = [party, ...others].map((each) =>
      pick([sayJob, sayJob, sayAgreed, sayInstalments, sayReceipt, sayVisit, sayPurchase])(each, pick),
    );
    // Every statement stops at a past stem: endings join them, and the final 어 closes the last
    // one.
    const line = `${rows.map(({ said }) => said).reduce((line, said) => line + pick(ENDINGS) + said)}어`;
    const matters = mattersIn(line);
    // All matters but the first, put together again with commas, must split into the very same
    // lines, so a matter's wording has to survive a second reading.
    const left = matters.slice(1);
    if (JSON.stringify(matters.map(readBack)) !== JSON.stringify(rows.flatMap(({ told }) => told)))
      wrong.push([line, matters]);
    // The phone's line goes on with what is left.
    else if (left[0] && mattersIn(left.join(', ')).join() !== left.join())
      wrong.push([left, mattersIn(left.join(', '))]);
  }
  // Failures are gathered, not thrown at the first, so one run shows every line that went wrong
  // beside its matters.
  expect(wrong).toEqual([]);
});

test('notes that are built alike name as many parties, though nobody knows them', () => {
  const pick = dice(7);
  const names = ['소담반찬', '참숯골', '별내음', '온새미로', '다올', '나루횟집', '하늘카페'];
  for (let count = 0; count < 60; count++) {
    const ending = pick(['입금', '받음', '송금', '현금']);
    const first = pick(names);
    // Both notes share one ending and differ in name. In likelyIn a word right before a sum needs
    // a likelihood of only 0.05, not 0.5, once a word in such a place seems to be a name.
    const notes = [first, pick(names.filter((name) => name !== first))].map(
      (name) => `${name} ${pick([8, 25, 120])}만 ${ending}`,
    );
    expect(mattersIn(notes.join(pick([' / ', ', ', ' '])))).toEqual(notes);
  }
});

test('the money of two clients is offered as nobody’s', () => {
  expect(moneyOptions('하늘카페 100만 한빛상사 20만 입금')).toEqual([]);
});

test('what a client has paid and will pay is the price with its VAT, also where that comes on top', () => {
  // Replaces the whole client list and doesn't put it back, so tests that need the clients of the
  // opened books belong above this one.
  state.clients = [aClient({ client_name: '새봄의원', biz_number: '220-81-62517' })];
  announceAllRows();
  const told = ['간판 끝냈고 33만원은 금요일에 준대', '간판 20만원 받았고 나머지 13만원은 금요일에 준대'];
  for (const text of told) {
    const [job = ''] = mattersIn(`새봄의원 ${text}`);
    // 33 promised, or 20 received and 13 promised, both make 330,000: what is paid counts as the
    // full amount, and no VAT is added to it.
    expect(moneyOptions(job)[0]).toMatchObject({ kind: 'billed', sum: 330_000 });
  }
  // The second matter is the promise. Here 22만원 is the price agreed on, so a tenth comes on top:
  // 220,000 + 22,000 = 242,000.
  expect(mattersIn('새봄의원 간판 22만원에 했고 말일에 준대')[1]).toContain('242,000원');
});
