/*
 * Checks which money entry is offered first for what somebody tells in Korean chat wording. The
 * say functions each build a random sentence together with the kind, party and sum expected for
 * every matter in it. The sentence goes through mattersIn, and the first of moneyOptions for each
 * matter is compared with those expectations. Fixed sentences at the end check party and sum
 * alone. Both groups need the clock and the books set up beforehand.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { openBooks } from '../../../test/assistant-rules';
import { TODAY } from '../../../test/fixtures';
import { dice } from '../../../test/said';
import { moneyOptions } from './money';
import { mattersIn } from './several-matters';

beforeAll(() => {
  // Only Date is faked, so real timers keep running.
  vi.useFakeTimers({ now: new Date(`${TODAY}T14:00:00`), toFake: ['Date'] });
  openBooks();
});

type Pick = ReturnType<typeof dice>;
const SUMS = {
  '4만5천원': 45_000,
  '4만4천원': 44_000,
  '3만 5천원': 35_000,
  '82,000원': 82_000,
  '7만원': 70_000,
};
const sumFrom = (pick: Pick) => pick(Object.entries(SUMS));
const CLIENTS = ['하늘카페', '가람학원', '단비꽃집', '누리안경', '소담분식'];

/** Each matter with what is offered first for its money. */
type Told = [text: string, ...first: [kind: string, party: string, sum: number][]];

/** What each costs is told in a clause of its own. */
function sayCounted(pick: Pick): Told {
  const [party, [said, sum]] = [pick(CLIENTS), sumFrom(pick)];
  // The count multiplies the sum: "세 장" at 7만원 each must give 210,000.
  const [counted, count] = pick([['두 개', 2] as const, ['2장', 2] as const, ['세 장', 3] as const]);
  const done = pick(['해줬어', '보냈어요.', '달아줬고', '납품했습니다.', '만들어줬는데']);
  const each = `${pick(['개당', '장당', '하나에', '한 장에'])} ${said}${pick(['', '이야', '입니다.'])}`;
  return [
    `${party}${pick(['', '에'])} ${pick(['배너', '현수막', '메뉴판'])} ${counted} ${done} ${each}`,
    ['billed', party, sum * count],
  ];
}

/** Goods that have come from who sells them. */
function sayDelivered(pick: Pick): Told {
  const [party, [said, sum]] = [pick(['대광자재', '삼우아크릴', '한길철물', '대한아크릴']), sumFrom(pick)];
  const come = pick(['들어왔어요', '왔어', '도착했습니다', '입고됐어요']);
  // With 어치 the figure is the worth of the whole delivery, so it is expected as it stands.
  const goods = `${party}에서 ${pick(['아크릴판', '합판', '시트지', '각관'])} ${said}어치 ${come}`;
  return [goods, ['spent', party, sum]];
}

/** Who has worked by the day is called by his trade, and whoever has no name is nobody. */
function sayWages(pick: Pick): Told {
  const [said, sum] = sumFrom(pick);
  // The expected party has neither space nor 님: "김 기사님" becomes 김기사.
  const [worker, name] = pick([
    ['박기공', '박기공'],
    ['김 기사님', '김기사'],
    ['최반장', '최반장'],
    ['이조공', '이조공'],
  ]);
  const paid = pick(['줬어', '보냈어', '드렸어요']);
  const [other, otherSum] = sumFrom(pick);
  return pick<Told>([
    [`${worker} ${pick(['', '7월 '])}일당 ${said} ${paid}`, ['spent', name!, sum]],
    [`어제 일당 박기공 ${said} 조공 ${other} ${paid}`, ['spent', '박기공', sum], ['spent', '', otherSum]],
  ]);
}

/** Two clients, of whom the second one is next door. */
function sayNeighbours(pick: Pick): Told {
  const [one, [said, sum], [next, nextSum]] = [pick(CLIENTS), sumFrom(pick), sumFrom(pick)];
  // Leaves out the first client, so the two matters never share a party; their sums may still be
  // equal.
  const other = pick(CLIENTS.filter((name) => name !== one));
  // The ending speaks of both clients, so it sets the kind of both matters.
  const [ending, kind] = pick([
    ['', 'billed'],
    [' 둘다 현금 받음', 'paid'],
  ]);
  return [
    `${pick(['', '오늘 두 군데 했어 ', '오늘 세 곳 돌았어 '])}${one} 시트 ${said}이랑 ${pick(['', '옆에 ', '그 옆에 ', '건너편 '])}${other} 배너 ${next}${ending}`,
    [kind!, one, sum],
    [kind!, other, nextSum],
  ];
}

test.each(Object.entries({ sayCounted, sayDelivered, sayWages, sayNeighbours }))(
  '%s: the first choice has its party and sum',
  (_, say) => {
    const pick = dice(2026);
    const wrong: unknown[] = [];
    for (let count = 0; count < 100; count++) {
      const [line, ...wanted] = say(pick);
      const first = mattersIn(line).map((matter) => {
        const [option] = moneyOptions(matter);
        return [option?.kind, option?.party, option?.sum];
      });
      // Comparing the whole lists also catches a missing, additional or swapped matter. Mismatches
      // are collected, so one run shows them all.
      if (JSON.stringify(first) !== JSON.stringify(wanted)) wrong.push([line, first]);
    }
    expect(wrong).toEqual([]);
  },
);

// The lamps come to 6 × 25,000 + 30,000 for the call-out = 180,000 in a single matter.
test.each([
  ['옆 가게 소문난김밥 배너도 하나 해줬어 5만5천원', '소문난김밥', 55_000],
  ['오 소장님이 소개해준 한결치과 간판 220만원 계약', '한결치과', 2_200_000],
  ['명함 500장 3만원에 해드렸어요 별빛안경', '별빛안경', 30_000],
  ['조은빌라 LED등 6개 갈아줬어요. 개당 2만5천원, 출장비 3만원이에요.', '조은빌라', 180_000],
  ['거래처 돌릴 달력 맞췄어. 14만원 냈음', '', 140_000],
])('"%s" is the money of "%s"', (line, party, sum) => {
  // The one-element array demands exactly one matter; its kind isn't checked.
  expect(mattersIn(line).map((matter) => moneyOptions(matter)[0])).toMatchObject([{ party, sum }]);
});
