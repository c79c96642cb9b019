/*
 * Holds the learned weights to sentences with known readings, with the cut at 0.5. One test puts a
 * question to `likelihood` for whole sentences, the other asks `likelyNames` about single words.
 * Both gather their results in a list, so a failure shows the very sentences or words concerned.
 */
import { expect, test } from 'vitest';
import { likelihood, likelyNames, type Question } from './usage';

/** None of these sentences was learned. */
const JUDGED: [Question, yes: string[], no: string[]][] = [
  [
    'income',
    [
      '보라매안경 시트 갈아드리고 7만원 받았어요',
      '서진태권도에서 배너값 보내주셨네 12만',
      '대림교회 십자가 조명 교체 45만 미수',
    ],
    ['동명목재에서 각재 들여왔어 22만원', '현장 커피 9천원', '도배사 강씨 어제 일당 23만 챙겨드림'],
  ],
  [
    'later',
    ['보라매안경 잔금 40만원 다음주 월요일에 넣어주신대요', '동명목재 22만 말일까지 보내줘야 해'],
    ['보라매안경 잔금 40만원 방금 들어왔어요', '동명목재 22만 보냈음'],
  ],
  ['paid', ['보라매안경 시트 7만 현금'], ['보라매안경 시트 7만 아직 못 받음']],
  [
    'ahead',
    ['20일에 서진태권도 간판 달러 가요', '9일 10시 대림교회 실측'],
    ['20일에 서진태권도 간판 달았어요', '9일 주유 7만'],
  ],
  [
    'change',
    ['자재가 안 와서 목요일에 하재요', '앗 7만8천원이래요', '그거 빼줘요 딴 데 맡겼대'],
    ['목요일 2시 실측 잡혔어요', '계단 논슬립 7만8천원 받음', '잔금은 목요일에 넣어준대요'],
  ],
];

test('how sentences are usually meant', () => {
  // A text without any learned feature scores 1 / (1 + e^0) = 0.5, which counts as a no.
  const wrong = JUDGED.flatMap(([question, yes, no]) =>
    [...yes, ...no].filter((text) => likelihood(question, text) > 0.5 !== yes.includes(text)),
  );
  expect(wrong).toEqual([]);
});

test('which words are names', () => {
  const namesOf = (text: string) =>
    likelyNames(text).flatMap(({ word, likelihood: isName }) => (isName > 0.5 ? word : []));
  expect(namesOf('비가 와서 보라매안경 간판은 내일 달기로 했어')).toEqual(['보라매안경']);
  expect(namesOf('현수막 거치대 2개 서진태권도 8만')).toEqual(['서진태권도']);
  expect(namesOf('죄송합니다 9만원이 맞습니다')).toEqual([]);
});
